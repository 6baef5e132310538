import { Platform } from 'react-native';
import { navigation } from '@/core/navigation';
import { layers } from '@/ui/dialogs/layers';
import { HIDDEN_SCAN_INPUT, TEXT_INPUTS } from '@/ui/fields/editing';
import { isPageLoading } from '@/ui/page/NuvSpinner';
import { showRefusal } from './codeHandling';
import { type KeyListener, KeyStream } from './keyStream';

/** A scanner's return key comes so soon behind its code; a person's comes later and means a button. */
const RETURN_KEY_MS = 500;
/** How long after its last code a screen may still get a place for them, once it is there and nothing is asked. */
const WAIT_FOR_TARGET_MS = 5000;
const DIALOG = '[role="dialog"]';

/** Where codes and quantities go that are typed on a scanner's own keys. */
export interface CodeTarget {
  screen?: string;
  keys: KeyStream;
  listener: KeyListener;
  /** A field of the usual kind: keys that nobody else takes lead into it. */
  focus?: () => void;
  /** Of what stands above the screens: all keys that are pressed there are meant for it, also a return key alone. */
  ownsKeysOf?: (target: HTMLElement) => boolean;
}
const codeTargets: CodeTarget[] = [];
const findFrontTarget = (isSuitable: (place: CodeTarget) => unknown = () => true): CodeTarget | undefined => {
  const front = navigation.currentComponentId();
  return codeTargets.findLast(place => (place.ownsKeysOf || place.screen === front) && isSuitable(place));
};

/** By its element in a browser: the stream that a field's keys belong to. And the other way round. */
export const keyStreamOfField = new WeakMap<object, KeyStream>();
const fieldOfKeyStream = new WeakMap<KeyStream, HTMLElement>();

export function registerCodeField(element: object, keys: KeyStream): void {
  keyStreamOfField.set(element, keys);
  fieldOfKeyStream.set(keys, element as HTMLElement);
}

/** In a browser: who has touched a button scans on. What is inserted at once is only heard where the focus is in a text. */
export function focusCodeField(): void {
  const now = document.activeElement;
  const keys = findFrontTarget()?.keys;
  if (keys && !now?.matches(`${TEXT_INPUTS}, :focus-visible`) && !now?.closest(DIALOG))
    fieldOfKeyStream.get(keys)?.focus({ preventScroll: true });
}

// ---- before there is a place ----------------------------------------------------------------------

/** What was typed for a screen that has no place for it yet, in its order. */
class EarlyInput implements KeyListener {
  readonly keys = new KeyStream(this);
  private events: ((to: KeyListener) => void)[] = [];
  codes: string[] = [];
  private expiry?: ReturnType<typeof setTimeout>;

  constructor(readonly screen: string | undefined) {}

  onTyping(): void {
    clearTimeout(this.expiry);
    const isComing = () => layers.isOpen() || isPageLoading();
    this.expiry = setTimeout(() => (isComing() ? this.onTyping() : this.refuseCodes()), WAIT_FOR_TARGET_MS);
  }
  onTyped(text: string, isReturned: boolean): void {
    this.events.push(to => to.onTyped(text, isReturned));
  }
  onScanned(code: string, before: string): void {
    this.onTyping();
    this.codes.push(code);
    this.events.push(to => to.onScanned(code, before));
    codePageOpeners.get(this.screen)?.();
  }

  replayTo({ keys, listener }: CodeTarget): void {
    for (const tell of this.events) tell(listener);
    keys.continueFrom(this.keys);
  }

  discard(): void {
    clearTimeout(this.expiry);
    earlyInput = undefined;
  }

  /** No screen has a place for them: whoever looks at the shelf hears it. */
  refuseCodes(): void {
    this.discard();
    if (!this.codes.length) return;
    showRefusal(`${this.codes.join(', ')}:`, 'Bu ekran barkod okumuyor, kod işlenmedi.');
  }
}
let earlyInput: EarlyInput | undefined;

function earlyInputFor(screen: string | undefined): EarlyInput {
  if (earlyInput?.screen !== screen) earlyInput?.refuseCodes();
  earlyInput ??= new EarlyInput(screen);
  return earlyInput;
}
function takeEarlyInput(screen: string | undefined): EarlyInput | undefined {
  const taken = earlyInput?.screen === screen ? earlyInput : undefined;
  taken?.discard();
  return taken;
}

/** The codes that were scanned for this screen, where only codes count. Once. */
export const takeEarlyCodes = (screen: string | undefined): readonly string[] =>
  takeEarlyInput(screen)?.codes ?? [];

/** By screen: shows its page with the field for codes, which takes them as it comes. */
const codePageOpeners = new Map<string | undefined, () => void>();

/** While a screen shows another page than the one with its field for codes. */
export function registerCodePage(screen: string | undefined, openCodePage: () => void): () => void {
  codePageOpeners.set(screen, openCodePage);
  // Read while it was opening.
  if (earlyInput?.screen === screen && earlyInput?.codes.length) openCodePage();
  return () => codePageOpeners.delete(screen);
}

/** Keeps a code for the place that a screen may still have. */
export const holdCodeForScreen = (screen: string | undefined, code: string): void =>
  earlyInputFor(screen).onScanned(code, '');

/** Gives a code to the page that takes them. False: the screen has none. */
export function openCodePageWith(screen: string | undefined, code: string): boolean {
  if (!codePageOpeners.has(screen)) return false;
  holdCodeForScreen(screen, code);
  return true;
}

// ---- the keys -------------------------------------------------------------------------------------

/** Whoever takes codes now, until the answer is called. */
export function addCodeTarget(target: CodeTarget): () => void {
  codeTargets.push(target);
  if (!target.ownsKeysOf) takeEarlyInput(target.screen)?.replayTo(target);
  return () => {
    codeTargets.splice(codeTargets.indexOf(target), 1);
    if (!target.ownsKeysOf) target.keys.handOverUnfinishedScan(() => earlyInputFor(target.screen).keys);
  };
}

/** Whoever saves or leaves has typed what stands in the field for codes. */
export const enterTypedCode = (): void =>
  findFrontTarget(({ ownsKeysOf }) => !ownsKeysOf)?.keys.finishInput();

/** A code that was scanned where there is no place for one. False: neither is there on the screen. */
export function passCodeToScreen(code: string): boolean {
  const target = findFrontTarget(({ ownsKeysOf, focus }) => !ownsKeysOf && !focus);
  if (!target) return openCodePageWith(navigation.currentComponentId(), code);
  target.listener.onScanned(code, '');
  return true;
}

/** When the last key was heard that wrote something, and when a question took the focus last. */
let [lastKeyAt, lastQuestionAt] = [Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY];

/** To be told when a question takes the focus. */
export function noteQuestionFocused(): void {
  lastQuestionAt = performance.now();
}
/** Whether a return key that is heard now is a person's answer: it comes alone. */
export const isReturnKeyAnAnswer = (): boolean =>
  performance.now() - Math.max(lastKeyAt, lastQuestionAt) > RETURN_KEY_MS;

export const isTextKey = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean =>
  key.length === 1 && !ctrlKey && !altKey && !metaKey;

/** In a browser: a dialog that has the focus itself also hears what a scanner inserts at once, where codes are taken. */
export function listenInDialog(dialog: HTMLElement): void {
  const screen = navigation.currentComponentId();
  if (!findFrontTarget() && !codePageOpeners.has(screen)) return;
  let hiddenField: HTMLInputElement | undefined;
  dialog.addEventListener('focus', () => {
    if (!hiddenField) {
      hiddenField = document.createElement('input');
      Object.assign(hiddenField, { inputMode: 'none', autocomplete: 'off', tabIndex: -1 });
      hiddenField.style.cssText =
        'position: absolute; width: 1px; opacity: 0; pointer-events: none; font-size: 16px';
      hiddenField.setAttribute('aria-label', dialog.getAttribute('aria-label') ?? '');
      hiddenField.addEventListener('input', () => {
        const text = hiddenField!.value;
        hiddenField!.value = '';
        if (!text.trim()) return;
        lastKeyAt = performance.now();
        (findFrontTarget()?.keys ?? earlyInputFor(screen).keys).pressKey(text, performance.now());
      });
      dialog.prepend(hiddenField);
    }
    hiddenField.focus({ preventScroll: true });
  });
}

/** A text is mended somewhere else than at its end. */
const isCursorInside = ({ value, selectionStart: from, selectionEnd: to }: HTMLInputElement): boolean =>
  from !== to || from !== value.length;

/** In a browser: hears each key before any field, dialog or button does, and leaves them those that are theirs. */
export function routeKeys(): (() => void) | undefined {
  if (Platform.OS !== 'web') return undefined;
  const onKey = (event: KeyboardEvent) => {
    const { key, timeStamp: at } = event;
    const target = event.target as HTMLElement;
    const isReturn = key === 'Enter';
    const isText = isTextKey(event);
    if (!isText && !isReturn && key !== 'Backspace') return;
    const isTypedAfterQuestion = lastKeyAt > lastQuestionAt;
    if (!isReturn) lastKeyAt = performance.now();
    const field = target.closest?.<HTMLInputElement>(TEXT_INPUTS);
    const fieldKeys = field && keyStreamOfField.get(field);
    if (field && (!fieldKeys || isCursorInside(field))) return;
    const isInDialog = !!target.closest?.(DIALOG);
    const codeTarget = fieldKeys ? undefined : findFrontTarget();
    if (codeTarget?.focus && !isInDialog) {
      if (isText && key !== ' ') codeTarget.focus();
      return;
    }
    const screen = navigation.currentComponentId();
    const keys = fieldKeys ?? codeTarget?.keys ?? earlyInputFor(screen).keys;
    const belongsToTarget = fieldKeys || codeTarget?.ownsKeysOf?.(target);
    // What somebody has typed before he was asked is no answer, nor does it wait for one.
    const mayContinue = belongsToTarget || !isInDialog || isTypedAfterQuestion;
    const isForKeys = belongsToTarget || (keys.text && mayContinue && (codeTarget || keys.isScanned));
    if (isReturn && !isForKeys) {
      if (!codeTarget) takeEarlyInput(screen);
      return;
    }
    if (!isText || key === ' ') if (!keys.text && !belongsToTarget) return;
    if (isReturn || codeTarget || fieldKeys || target.matches(HIDDEN_SCAN_INPUT)) {
      event.preventDefault();
      event.stopPropagation();
    }
    if (!isReturn || !event.repeat) keys.pressKey(key, at, event.repeat);
  };
  const onClick = () => setTimeout(focusCodeField);
  document.addEventListener('keydown', onKey, true);
  document.addEventListener('click', onClick, true);
  return () => {
    document.removeEventListener('keydown', onKey, true);
    document.removeEventListener('click', onClick, true);
  };
}
