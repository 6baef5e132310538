import { Platform } from 'react-native';
import { navigation } from '@/core/navigation';
import { layers } from '../dialogs/layers';
import { HIDDEN_SCAN_INPUT, TEXT_INPUTS } from '../fields/editing';
import { isPageLoading } from '../page/NuvSpinner';
import { type Hears, KeyStream } from './keyStream';
import { refuse } from './read';

/** A scanner's return key comes so soon behind its code; a person's comes later and means a button. */
const CODE_MS = 500;
/** How long after its last code a screen may still get a place for them, once it is there and nothing is asked. */
const KEPT_MS = 5000;
const DIALOG = '[role="dialog"]';

/** Where codes and quantities go that are typed on a scanner's own keys. */
export interface Place {
  screen?: string;
  keys: KeyStream;
  to: Hears;
  /** A field of the usual kind: keys that nobody else takes lead into it. */
  focus?: () => void;
  /** Of what stands above the screens: all keys that are pressed there are meant for it, also a return key alone. */
  owns?: (target: HTMLElement) => boolean;
}
const places: Place[] = [];
const frontPlace = (isFor: (place: Place) => unknown = () => true): Place | undefined => {
  const front = navigation.currentComponentId();
  return places.findLast(place => (place.owns || place.screen === front) && isFor(place));
};

/** By its element in a browser: the stream that a field's keys belong to. And the other way round. */
export const codeFields = new WeakMap<object, KeyStream>();
const fieldsOf = new WeakMap<KeyStream, HTMLElement>();

export function addCodeField(element: object, keys: KeyStream): void {
  codeFields.set(element, keys);
  fieldsOf.set(keys, element as HTMLElement);
}

/** In a browser: who has touched a button scans on. What is inserted at once is only heard where the focus is in a text. */
export function awaitCode(): void {
  const now = document.activeElement;
  const keys = frontPlace()?.keys;
  if (keys && !now?.matches(`${TEXT_INPUTS}, :focus-visible`) && !now?.closest(DIALOG))
    fieldsOf.get(keys)?.focus({ preventScroll: true });
}

// ---- before there is a place ----------------------------------------------------------------------

/** What was typed for a screen that has no place for it yet, in its order. */
class Early implements Hears {
  readonly keys = new KeyStream(this);
  private heard: ((to: Hears) => void)[] = [];
  codes: string[] = [];
  private expiry?: ReturnType<typeof setTimeout>;

  constructor(readonly screen: string | undefined) {}

  typing(): void {
    clearTimeout(this.expiry);
    const isComing = () => layers.isOpen() || isPageLoading();
    this.expiry = setTimeout(() => (isComing() ? this.typing() : this.refuse()), KEPT_MS);
  }
  typed(text: string, isReturned: boolean): void {
    this.heard.push(to => to.typed(text, isReturned));
  }
  scanned(code: string, before: string): void {
    this.typing();
    this.codes.push(code);
    this.heard.push(to => to.scanned(code, before));
    pages.get(this.screen)?.();
  }

  handTo({ keys, to }: Place): void {
    for (const tell of this.heard) tell(to);
    keys.goOn(this.keys);
  }

  end(): void {
    clearTimeout(this.expiry);
    early = undefined;
  }

  /** No screen has a place for them: whoever looks at the shelf hears it. */
  refuse(): void {
    this.end();
    if (!this.codes.length) return;
    refuse(`${this.codes.join(', ')}:`, 'Bu ekran barkod okumuyor, kod işlenmedi.');
  }
}
let early: Early | undefined;

function earlyFor(screen: string | undefined): Early {
  if (early?.screen !== screen) early?.refuse();
  early ??= new Early(screen);
  return early;
}
function takeEarly(screen: string | undefined): Early | undefined {
  const taken = early?.screen === screen ? early : undefined;
  taken?.end();
  return taken;
}

/** The codes that were scanned for this screen, where only codes count. Once. */
export const takeEarlyCodes = (screen: string | undefined): readonly string[] =>
  takeEarly(screen)?.codes ?? [];

/** By screen: shows its page with the field for codes, which takes them as it comes. */
const pages = new Map<string | undefined, () => void>();

/** While a screen shows another page than the one with its field for codes. */
export function leadCodes(screen: string | undefined, show: () => void): () => void {
  pages.set(screen, show);
  // Read while it was opening.
  if (early?.screen === screen && early?.codes.length) show();
  return () => pages.delete(screen);
}

/** Keeps a code for the place that a screen may still have. */
export const keepCode = (screen: string | undefined, code: string): void =>
  earlyFor(screen).scanned(code, '');

/** Gives a code to the page that takes them. False: the screen has none. */
export function leadCode(screen: string | undefined, code: string): boolean {
  if (!pages.has(screen)) return false;
  keepCode(screen, code);
  return true;
}

// ---- the keys -------------------------------------------------------------------------------------

/** Whoever takes codes now, until the answer is called. */
export function hear(place: Place): () => void {
  places.push(place);
  if (!place.owns) takeEarly(place.screen)?.handTo(place);
  return () => {
    places.splice(places.indexOf(place), 1);
    if (!place.owns) place.keys.handTo(() => earlyFor(place.screen).keys);
  };
}

/** Whoever saves or leaves has typed what stands in the field for codes. */
export const enterTyped = (): void => frontPlace(({ owns }) => !owns)?.keys.end();

/** A code that was scanned where there is no place for one. False: neither is there on the screen. */
export function passCode(code: string): boolean {
  const place = frontPlace(({ owns, focus }) => !owns && !focus);
  if (!place) return leadCode(navigation.currentComponentId(), code);
  place.to.scanned(code, '');
  return true;
}

/** When the last key was heard that wrote something, and when a question took the focus last. */
let [heardAt, askedAt] = [Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY];

/** To be told when a question takes the focus. */
export function askedNow(): void {
  askedAt = performance.now();
}
/** Whether a return key that is heard now is a person's answer: it comes alone. */
export const isAnswer = (): boolean => performance.now() - Math.max(heardAt, askedAt) > CODE_MS;

export const isText = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean =>
  key.length === 1 && !ctrlKey && !altKey && !metaKey;

/** In a browser: a dialog that has the focus itself also hears what a scanner inserts at once, where codes are taken. */
export function hearIn(dialog: HTMLElement): void {
  const screen = navigation.currentComponentId();
  if (!frontPlace() && !pages.has(screen)) return;
  let ear: HTMLInputElement | undefined;
  dialog.addEventListener('focus', () => {
    if (!ear) {
      ear = document.createElement('input');
      Object.assign(ear, { inputMode: 'none', autocomplete: 'off', tabIndex: -1 });
      ear.style.cssText = 'position: absolute; width: 1px; opacity: 0; pointer-events: none; font-size: 16px';
      ear.setAttribute('aria-label', dialog.getAttribute('aria-label') ?? '');
      ear.addEventListener('input', () => {
        const text = ear!.value;
        ear!.value = '';
        if (!text.trim()) return;
        heardAt = performance.now();
        (frontPlace()?.keys ?? earlyFor(screen).keys).press(text, performance.now());
      });
      dialog.prepend(ear);
    }
    ear.focus({ preventScroll: true });
  });
}

/** A text is mended somewhere else than at its end. */
const isMended = ({ value, selectionStart: from, selectionEnd: to }: HTMLInputElement): boolean =>
  from !== to || from !== value.length;

/** In a browser: hears each key before any field, dialog or button does, and leaves them those that are theirs. */
export function hearKeys(): (() => void) | undefined {
  if (Platform.OS !== 'web') return undefined;
  const onKey = (event: KeyboardEvent) => {
    const { key, timeStamp: at } = event;
    const target = event.target as HTMLElement;
    const isReturn = key === 'Enter';
    const isWritten = isText(event);
    if (!isWritten && !isReturn && key !== 'Backspace') return;
    const isTyped = heardAt > askedAt;
    if (!isReturn) heardAt = performance.now();
    const field = target.closest?.<HTMLInputElement>(TEXT_INPUTS);
    const own = field && codeFields.get(field);
    if (field && (!own || isMended(field))) return;
    const isAsked = !!target.closest?.(DIALOG);
    const place = own ? undefined : frontPlace();
    if (place?.focus && !isAsked) {
      if (isWritten && key !== ' ') place.focus();
      return;
    }
    const screen = navigation.currentComponentId();
    const keys = own ?? place?.keys ?? earlyFor(screen).keys;
    const isOwn = own || place?.owns?.(target);
    // What somebody has typed before he was asked is no answer, nor does it wait for one.
    const isBehind = isOwn || !isAsked || isTyped;
    const isOurs = isOwn || (keys.text && isBehind && (place || keys.isScanned));
    if (isReturn && !isOurs) {
      if (!place) takeEarly(screen);
      return;
    }
    if (!isWritten || key === ' ') if (!keys.text && !isOwn) return;
    if (isReturn || place || own || target.matches(HIDDEN_SCAN_INPUT)) {
      event.preventDefault();
      event.stopPropagation();
    }
    if (!isReturn || !event.repeat) keys.press(key, at, event.repeat);
  };
  const onClick = () => setTimeout(awaitCode);
  document.addEventListener('keydown', onKey, true);
  document.addEventListener('click', onClick, true);
  return () => {
    document.removeEventListener('keydown', onKey, true);
    document.removeEventListener('click', onClick, true);
  };
}
