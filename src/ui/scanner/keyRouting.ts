import { Platform } from 'react-native';
import { navigation } from '@/core/navigation';
import { looksLikeQuantity } from '@/core/numbers';
import { layers } from '@/ui/dialogs/layers';
import { HIDDEN_SCAN_INPUT, runAfterNumberAnswer, TEXT_INPUTS } from '@/ui/fields/editing';
import { isPageLoading } from '@/ui/page/NuvSpinner';
import { showRefusal } from './codeHandling';
import { type KeyListener, KeyStream } from './keyStream';

/** A return key so soon after another key comes from a scanner, not from a person who presses a button. */
const RETURN_KEY_MS = 500;
/** How long a scanned code waits for a screen that can take it. Loading and open dialogs don't count. */
const WAIT_FOR_TARGET_MS = 5000;
const DIALOG = '[role="dialog"]';

/** Receives what a hand scanner types while no text field has the focus. */
export interface CodeTarget {
  /** Id of its screen; it only receives codes while that is in front. */
  screen?: string;
  keys: KeyStream;
  listener: KeyListener;
  /** Only for ordinary text fields: puts the focus there, so that the field gets the keys by itself. */
  focus?: () => void;
  /**
   * Only for targets above the screens, such as dialogs: returns whether all keys pressed on this element are for it.
   */
  ownsKeysOf?: (target: HTMLElement) => boolean;
}
const codeTargets: CodeTarget[] = [];
/** Screens that are about to close, each with the one below it. */
const closingScreens = new Map<string, string>();
/** Returns the screen that gets what is scanned and typed now: the front one or, if that is closing, the one below. */
const findReceivingScreen = (): string | undefined => {
  const front = navigation.currentComponentId();
  return closingScreens.get(front ?? '') ?? front;
};

/** Returns whether this screen has its code field on another page, or can have one soon. */
const isCodeFieldComing = (screen: string | undefined): boolean =>
  codePageOpeners.has(screen) || isScreenComing(screen);
/** Returns whether this screen is still loading, or the one above it is about to close. */
const isScreenComing = (screen = ''): boolean =>
  isPageLoading() || (screen !== navigation.currentComponentId() && navigation.isOpen(screen));

/**
 * Returns whether a text that a hand types outside of text fields is a quantity for the screen's next or last code. On a
 * field with options, such as a date, and in a dialog it is rather meant for these.
 */
const isQuantityForScreen = (text: string): boolean =>
  looksLikeQuantity(text) &&
  !(Platform.OS === 'web' && document.activeElement?.closest(`${DIALOG}, [role="combobox"]`));

/** Finds the newest suitable target of the front screen, or above the screens. */
const findFrontTarget = (isSuitable: (place: CodeTarget) => unknown = () => true): CodeTarget | undefined => {
  const screen = findReceivingScreen();
  return codeTargets.findLast(place => (place.ownsKeysOf || place.screen === screen) && isSuitable(place));
};

/** Key streams of the code fields, by the field's element in a browser. */
export const keyStreamOfField = new WeakMap<object, KeyStream>();
const fieldOfKeyStream = new WeakMap<KeyStream, HTMLElement>();

/** Notes which key stream takes the keys pressed in a code field. Only in a browser. */
export function registerCodeField(element: object, keys: KeyStream): void {
  keyStreamOfField.set(element, keys);
  fieldOfKeyStream.set(keys, element as HTMLElement);
}

/**
 * Puts the focus back into the front screen's code field. Does nothing while a text field, a dialog or a control
 * reached by keyboard has it. Only in a browser.
 */
export function focusCodeField(): void {
  const now = document.activeElement;
  const keys = findFrontTarget()?.keys;
  if (keys && !now?.matches(`${TEXT_INPUTS}, :focus-visible`) && !now?.closest(DIALOG))
    fieldOfKeyStream.get(keys)?.focus({ preventScroll: true });
}

// ---- before there is a code target

/** Holds what was typed for a screen that has no code target yet. */
class EarlyInput implements KeyListener {
  readonly keys = new KeyStream(this);
  private events: ((to: KeyListener) => void)[] = [];
  /** The scanned codes among it. */
  codes: string[] = [];
  /** There is a code or a number among it: the user has to see at once what becomes of that. */
  needsCodePage = false;
  private expiry?: ReturnType<typeof setTimeout>;

  constructor(public screen: string | undefined) {}

  /**
   * Starts the time anew after which the input is refused. For a number that a hand is typing, opens the page with the code
   * field, where it goes on.
   */
  onTyping(text = '', isByHand = false): void {
    clearTimeout(this.expiry);
    const isComing = () => layers.isOpen() || isScreenComing(this.screen);
    this.expiry = setTimeout(() => (isComing() ? this.onTyping() : this.refuseCodes()), WAIT_FOR_TARGET_MS);
    if (isByHand && isQuantityForScreen(text)) this.openCodePage();
  }
  onTyped(...typed: Parameters<KeyListener['onTyped']>): void {
    this.events.push(to => to.onTyped(...typed));
    if (typed[0]) this.openCodePage();
  }
  onScanned(...scan: Parameters<KeyListener['onScanned']>): void {
    this.onTyping();
    this.codes.push(scan[0]);
    this.events.push(to => to.onScanned(...scan));
    this.openCodePage();
  }
  /** Opens the page registered for the screen, now or once there is one. */
  private openCodePage(): void {
    this.needsCodePage = true;
    codePageOpeners.get(this.screen)?.();
  }

  /** Gives everything to the target, in its order. */
  replayTo({ keys, listener }: CodeTarget): void {
    for (const tell of this.events) tell(listener);
    keys.continueFrom(this.keys);
  }

  /** Forgets the input without a message. */
  discard(): void {
    clearTimeout(this.expiry);
    earlyInput = undefined;
  }

  /** Forgets the input, and tells the user which scanned codes weren't processed. */
  refuseCodes(): void {
    this.discard();
    if (!this.codes.length) return;
    showRefusal(`${this.codes.join(', ')}:`, 'Bu ekran barkod okumuyor, kod işlenmedi.');
  }
}
let earlyInput: EarlyInput | undefined;

/** Returns what is held for this screen, at first nothing. Codes held for another screen are refused. */
function earlyInputFor(screen: string | undefined): EarlyInput {
  if (earlyInput?.screen !== screen) earlyInput?.refuseCodes();
  earlyInput ??= new EarlyInput(screen);
  return earlyInput;
}
/** Takes out what is held for this screen; undefined if nothing is. */
function takeEarlyInput(screen: string | undefined): EarlyInput | undefined {
  const taken = earlyInput?.screen === screen ? earlyInput : undefined;
  taken?.discard();
  return taken;
}

/**
 * Holds all that is scanned and typed outside of text fields for the screen below this one, which is about to close, until
 * the returned function is called. What was scanned just before belongs to that screen, too.
 */
export function holdInputForScreenBelow(screen: string): () => void {
  const screenBelow = navigation.screenBelow(screen);
  if (!screenBelow) return () => {};
  closingScreens.set(screen, screenBelow);
  if (earlyInput?.screen === screen) earlyInput.screen = screenBelow;
  return () => closingScreens.delete(screen);
}

/**
 * Takes out the scanned codes that are held for this screen, and forgets what was typed by hand. As long as there is no
 * code, forgets nothing: it can be the beginning of one.
 */
export const takeEarlyCodes = (screen: string | undefined): readonly string[] =>
  (earlyInput?.codes.length && takeEarlyInput(screen)?.codes) || [];

/** By screen: opens its page with the code field. */
const codePageOpeners = new Map<string | undefined, () => void>();

/**
 * Registers `openCodePage`, which shows the page of a screen that has the code field. It is called by itself when a
 * code is scanned or a number typed while that field isn't there, also for what came just before; the field then gets
 * it. Returns a function that ends this.
 */
export function registerCodePage(screen: string | undefined, openCodePage: () => void): () => void {
  codePageOpeners.set(screen, openCodePage);
  if (earlyInput?.screen === screen && earlyInput?.needsCodePage) openCodePage();
  return () => codePageOpeners.delete(screen);
}

/**
 * Returns a listener that holds its input until the screen has a code field, and opens the page registered for that if
 * there is a code or a number. If no field comes within five seconds, tells the user which codes weren't processed.
 */
export const holdInputFor = (screen: string | undefined): KeyListener => earlyInputFor(screen);

// ---- the keys -------------------------------------------------------------------------------------

/**
 * Makes what is scanned go to this target while its screen is in front, until the returned function is called. Of
 * several targets the newest gets it. Codes that were scanned on that screen before there was a target come at once.
 */
export function addCodeTarget(target: CodeTarget): () => void {
  codeTargets.push(target);
  if (!target.ownsKeysOf) takeEarlyInput(target.screen)?.replayTo(target);
  return () => {
    codeTargets.splice(codeTargets.indexOf(target), 1);
    if (!target.ownsKeysOf) target.keys.handOverUnfinishedScan(() => earlyInputFor(target.screen).keys);
  };
}

/** Asks the user about something that isn't finished. `goesOn`: the screen's record stays open. */
type AskBeforeLeaving = (goesOn: boolean) => void;
/** What has to be asked when the user saves or leaves a screen, by the object that the question is about. */
const openQuestions = new Map<object, { screen: string | undefined; ask: AskBeforeLeaving }>();

/**
 * Makes `enterTypedCode` call `ask` on this screen, until the returned function is called. Another call for the same
 * `subject` replaces the one before.
 */
export function askBeforeLeaving(
  subject: object,
  screen: string | undefined,
  ask: AskBeforeLeaving,
): () => void {
  const question = { screen, ask };
  openQuestions.set(subject, question);
  return () => {
    if (openQuestions.get(subject) === question) openQuestions.delete(subject);
  };
}

/**
 * Enters what stands unfinished in the front screen's code field, because the user saves or leaves. Then he can be asked
 * about numbers, so wait for the answer. `goesOn`: he only stores a part of the record, which stays open.
 */
export function enterTypedCode({ goesOn = false } = {}): void {
  findFrontTarget(({ ownsKeysOf }) => !ownsKeysOf)?.keys.finishInput();
  runAfterNumberAnswer(() => {
    for (const { screen, ask } of openQuestions.values())
      if (screen === navigation.currentComponentId()) ask(goesOn);
  }, true);
}

/**
 * Returns what gives the front screen a code that was scanned where it doesn't belong; it opens the screen's page for
 * codes if needed. Undefined if the screen takes no codes.
 */
export function findCodeTaker(): ((code: string) => void) | undefined {
  const target = findFrontTarget(({ ownsKeysOf, focus }) => !ownsKeysOf && !focus);
  const screen = findReceivingScreen();
  if (!target && !codePageOpeners.has(screen)) return undefined;
  return code => (target?.listener ?? earlyInputFor(screen)).onScanned(code, '');
}

/**
 * Gives the front screen a code that was scanned into a field where it doesn't belong. Returns false, without a
 * message, if the screen takes no codes. Doesn't take the code out of that field.
 */
export function passCodeToScreen(code: string): boolean {
  const takeCode = findCodeTaker();
  takeCode?.(code);
  return !!takeCode;
}

/** Time of the last key that has written something, and time at which a question last took the focus. */
let [lastKeyAt, lastQuestionAt] = [Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY];

/** Notes that a question has just taken the focus. */
export function noteQuestionFocused(): void {
  lastQuestionAt = performance.now();
}
/** Returns whether a return key pressed now is a person's answer to a question, not the end of a scan. */
export const isReturnKeyAnAnswer = (): boolean =>
  performance.now() - Math.max(lastKeyAt, lastQuestionAt) > RETURN_KEY_MS;

/** Returns whether a key writes a character. */
export const isTextKey = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean =>
  key.length === 1 && !ctrlKey && !altKey && !metaKey;

/**
 * Lets the user go on scanning into the screen while this dialog is open and has the focus, by a hidden field in it.
 * The dialog stays open. Does nothing if the screen takes no codes. Only in a browser.
 */
export function listenInDialog(dialog: HTMLElement): void {
  const screen = findReceivingScreen();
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

/** Returns whether the user is editing within the text: something is selected, or the cursor isn't at its end. */
const isCursorInside = ({ value, selectionStart: from, selectionEnd: to }: HTMLInputElement): boolean =>
  from !== to || from !== value.length;

/** A pressed key, and all that decides who gets it. */
export interface KeySituation {
  /** `character`: writes something; `command`: space or Backspace, which can also press a button or go back. */
  key: 'character' | 'command' | 'return';
  /**
   * Who takes codes. `focused`: a code field that has the focus, or a dialog with codes of its own. `screen`: the front
   * screen's code field, also one that is coming or on another page. `textField`: an ordinary text field of the front
   * screen. `nobody`: no one.
   */
  receiver: 'focused' | 'screen' | 'textField' | 'nobody';
  /** What the receiver has got so far and not finished. */
  unfinished: 'nothing' | 'typed' | 'scanned';
  /** Whether a question has the focus, with keys typed before it (`older`) or also since then (`newer`). */
  question: 'none' | 'older' | 'newer';
}
/**
 * `take`: the receiver gets the key. `focusField`: its text field gets the focus, and then the key by itself. `leave`:
 * the key does what it always does. `forgetEarlyInput`: so it does, and what was typed for nobody is given up.
 */
export type KeyRoute = 'take' | 'focusField' | 'leave' | 'forgetEarlyInput';

/** The first line that fits decides. What a line doesn't name can be anything. */
const KEY_ROUTES: readonly [situation: { [F in keyof KeySituation]?: KeySituation[F][] }, route: KeyRoute][] =
  [
    [{ receiver: ['focused'] }, 'take'],
    [{ receiver: ['textField'], question: ['none'], key: ['character'] }, 'focusField'],
    [{ receiver: ['textField'], question: ['none'] }, 'leave'],
    [{ key: ['character'] }, 'take'],
    [{ key: ['command'], unfinished: ['nothing'] }, 'leave'],
    [{ key: ['command'] }, 'take'],
    // The return key ends a code. Else it answers the question, or presses the button that has the focus.
    [{ receiver: ['nobody'], question: ['older'] }, 'forgetEarlyInput'],
    [{ receiver: ['nobody'], unfinished: ['nothing', 'typed'] }, 'forgetEarlyInput'],
    [{ question: ['older'] }, 'leave'],
    [{ unfinished: ['nothing'] }, 'leave'],
    [{}, 'take'],
  ];
/** Returns what is done with a key that was pressed outside of ordinary text fields. */
export const routeOfKey = (situation: KeySituation): KeyRoute =>
  KEY_ROUTES.find(([row]) =>
    Object.entries(row).every(([name, values]) =>
      (values as string[]).includes(situation[name as keyof KeySituation]),
    ),
  )![1];

/**
 * Begins to give keys to the code target of the front screen, before any field or button gets them. Ordinary text
 * fields keep theirs. Returns a function that ends this; undefined on a device, where only fields get keys.
 */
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

    const codeTarget = fieldKeys ? undefined : findFrontTarget();
    const screen = findReceivingScreen();
    const keys = fieldKeys ?? codeTarget?.keys ?? earlyInputFor(screen).keys;
    const isFocused = fieldKeys || codeTarget?.ownsKeysOf?.(target);
    const isForScreen =
      codeTarget || (isCodeFieldComing(screen) && (!keys.text || isQuantityForScreen(keys.text)));
    const route = routeOfKey({
      key: isReturn ? 'return' : isText && key !== ' ' ? 'character' : 'command',
      receiver: isFocused ? 'focused' : codeTarget?.focus ? 'textField' : isForScreen ? 'screen' : 'nobody',
      unfinished: keys.isScanned ? 'scanned' : keys.text ? 'typed' : 'nothing',
      question: !target.closest?.(DIALOG) ? 'none' : isTypedAfterQuestion ? 'newer' : 'older',
    });
    if (route === 'focusField') codeTarget?.focus?.();
    if (route === 'forgetEarlyInput') takeEarlyInput(screen);
    if (route !== 'take') return;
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
