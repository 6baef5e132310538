/** A scanner needs no more than this for a key, and never pauses longer. No hand keeps that up over a whole number. */
const SCANNER_KEY_MS = 50;
const PAUSE_MS = 100;
/** What is shorter can also be two keys pressed at once. */
const MIN_SCAN_LENGTH = 3;
/** So many keys in a row no hand types like that, whatever they are for. */
const MIN_SCANNED_KEYS = 5;
/** After so long without a key a scanner is done that ends its codes without a return key. */
const SCAN_END_MS = 300;
/** A timer that comes so much too late has waited for a busy page, and so may keys. */
const LATE_TIMER_MS = 20;
/** So long a device can still show a text that was taken out of its field. */
const STALE_TEXT_MS = 150;

/** A single key has changed a text somewhere in it. */
function isChangedByOneKey(before: string, next: string): boolean {
  const at = [...next].findIndex((key, n) => key !== before[n]);
  const isWritten = [before.slice(at), before.slice(at + 1)].includes(next.slice(at + 1));
  return next.length > 1 && (isWritten || next.slice(at) === before.slice(at + 1));
}

/**
 * What was typed into one place, and which part of it a scanner has typed at its end. Only the times of the keys tell: a lot number
 * looks like a quantity, but no hand types it in a tenth of a second.
 */
export class TypedKeys {
  text: string;
  /** As the field shows it, which can be less than was typed, or more. */
  private shownText: string;
  /** The keys that followed one another without a pause: where they begin, and their first and last time. */
  private runStart = 0;
  private runBeganAt = Number.NaN;
  private lastKeyAt = Number.NEGATIVE_INFINITY;
  /** How often something came since then. */
  private inputsInRun = 0;

  /** `stored`: what the field showed when it was entered; `marked`: the first key takes its place. */
  constructor(
    initialText = '',
    private isSelected = false,
  ) {
    this.text = initialText;
    this.shownText = initialText;
  }

  /** Whether a key that is pressed at this moment begins anew. */
  isAfterPause = (at: number): boolean => !(at - this.lastKeyAt <= PAUSE_MS);

  /** `more`: a key, or all that was inserted at once. `isHeld`: a key that is held down repeats itself as fast as a scanner. */
  addText(more: string, at: number, isHeld = false): void {
    if (isHeld || this.isAfterPause(at)) {
      // Where the first key is the digit that was marked, nothing changes: it is heard of with the second one.
      this.runStart = this.isSelected ? 0 : this.text.length;
      this.runBeganAt = at;
      this.inputsInRun = 0;
    }
    this.inputsInRun++;
    this.isSelected = false;
    this.lastKeyAt = at;
    this.text += more;
    this.shownText = this.text;
  }

  /** Something else stands there now. */
  replaceText(text: string): void {
    this.text = text;
    this.runStart = text.length;
    this.lastKeyAt = Number.NEGATIVE_INFINITY;
    this.isSelected = false;
  }

  /** What the field was given to show: a quantity is shown where it counts. */
  setShownText(text: string): void {
    if (!this.text) this.replaceText(text);
    this.shownText = text;
  }

  /** `next` is the whole text of a field. It goes on from what the device shows, or from what the field has made of it. */
  applyFieldText(givenText: string, newText: string, at: number): void {
    const isReplaced = this.isSelected && newText.length === 1;
    const from = [this.shownText, givenText].find(
      text => newText.length > text.length && newText.startsWith(text),
    );
    if (from !== undefined) this.addText(newText.slice(from.length), at);
    else if (!isReplaced && newText.length < this.shownText.length && this.shownText.startsWith(newText))
      this.replaceText(this.text.slice(0, newText.length - this.shownText.length));
    else if (!this.isSelected && isChangedByOneKey(this.shownText, newText)) this.replaceText(newText);
    else {
      this.replaceText('');
      this.addText(newText, at);
    }
    this.shownText = newText;
  }

  /**
   * What the last key has changed was drawn, in so many ms. Some devices tell no other time of the next key than when it is heard,
   * and that is after this: the scanner has made no pause.
   */
  addDrawingTime(ms: number): void {
    this.runBeganAt += ms;
    this.lastKeyAt += ms;
  }

  /** Takes out the keys that go on at this moment. The page can be too busy to hear a scanner's next one in time. */
  takeUnfinishedRun(at: number): TypedKeys | undefined {
    if (!this.text || (this.isAfterPause(at) && !this.scannedCode)) return undefined;
    const { text, runStart, runBeganAt, lastKeyAt } = this;
    this.replaceText(text.slice(0, runStart));
    return Object.assign(new TypedKeys(text.slice(runStart)), { runBeganAt, lastKeyAt });
  }

  /** What a scanner has typed at the end; "" for nothing. */
  get scannedCode(): string {
    const code = this.text.slice(this.runStart).trim();
    return code.length >= MIN_SCAN_LENGTH &&
      this.lastKeyAt - this.runBeganAt <= SCANNER_KEY_MS * (code.length - 1)
      ? code
      : '';
  }
  /**
   * The same in a field for people, where not all that comes at once is a scan: without a return key behind it an amount can have
   * been pasted, or a key held down.
   */
  surelyScannedCode(at: number): string {
    const { scannedCode } = this;
    const isKeyed =
      this.inputsInRun >= MIN_SCANNED_KEYS && new Set(scannedCode).size > 1 && !/[.,]/.test(scannedCode);
    return isKeyed || !this.isAfterPause(at) ? scannedCode : '';
  }
  /** What a hand has typed, before that. */
  get typedByHand(): string {
    return this.scannedCode ? this.text.slice(0, this.runStart) : this.text;
  }
}

/** Who is told what the keys were. */
export interface KeyListener {
  /** The text so far. `isHand`: a pause has come, so no scanner is at it; `isLeft`: its user goes on with something else. */
  onTyping(text: string, isByHand: boolean, isLeaving?: boolean): void;
  /** A hand is done with it: by the return key, or as its user goes on with something else. */
  onTyped(text: string, hasReturnKey: boolean): void;
  /** `before`: what a hand has typed and not ended. */
  onScanned(code: string, typedBefore: string): void;
}

/** Cuts a stream of keys into scans and what a hand types. A pause ends a scan, with or without a return key behind it. */
export class KeyStream {
  private keys = new TypedKeys();
  private pauseTimer?: ReturnType<typeof setTimeout>;
  private changedAt = Number.NEGATIVE_INFINITY;

  constructor(private readonly listener: KeyListener) {}

  get text(): string {
    return this.keys.text;
  }
  get isScanned(): boolean {
    return this.keys.scannedCode !== '';
  }

  pressKey(key: string, at: number, isHeld = false): void {
    if (key === 'Enter') {
      this.finishInput(true);
      return;
    }
    this.finishScanAfterPause(at);
    if (key === 'Backspace') this.keys.replaceText(this.text.slice(0, -1));
    else this.keys.addText(key, at, isHeld);
    this.reportTyping();
  }

  /** The same, where only the changed text of a field is heard. `now`: what it was given to show. */
  applyFieldText(givenText: string, newText: string, at: number): void {
    if (performance.now() - this.changedAt > STALE_TEXT_MS) this.keys.setShownText(givenText);
    this.finishScanAfterPause(at);
    this.keys.applyFieldText(givenText, newText, at);
    this.reportTyping();
  }

  addDrawingTime(ms: number): void {
    this.keys.addDrawingTime(ms);
  }

  /** Whoever goes on with something else has typed what stands there, though he may come back to it. */
  leaveField(): void {
    clearTimeout(this.pauseTimer);
    if (this.isScanned) this.finishInput();
    else if (this.text) this.listener.onTyping(this.text, true, true);
  }

  /** It was typed for what comes now. */
  finishInput(hasReturnKey = false): void {
    const { text, typedByHand, scannedCode } = this.keys;
    this.takeText();
    if (scannedCode) this.listener.onScanned(scannedCode, typedByHand);
    else if (text || hasReturnKey) this.listener.onTyped(text, hasReturnKey);
  }

  /** Takes out what was typed. */
  takeText(): string {
    clearTimeout(this.pauseTimer);
    const { text } = this;
    this.keys.replaceText('');
    this.changedAt = performance.now();
    return text;
  }

  /** It stands there again. */
  putBack(text: string): void {
    this.keys.replaceText(text);
  }

  /** Goes on with what was typed before there was a place for it. */
  continueFrom(early: KeyStream): void {
    clearTimeout(early.pauseTimer);
    this.continueWith(early.keys);
    early.keys = new TypedKeys();
  }

  /** In the middle of a code its place has gone: the next one goes on with it. */
  handOverUnfinishedScan(next: () => KeyStream): void {
    const keys = this.keys.takeUnfinishedRun(performance.now());
    if (!keys) return;
    clearTimeout(this.pauseTimer);
    next().continueWith(keys);
  }

  private continueWith(keys: TypedKeys): void {
    this.keys = keys;
    if (keys.text) this.reportTyping();
  }

  private finishScanAfterPause(at: number): void {
    if (this.isScanned && this.keys.isAfterPause(at)) this.finishInput();
  }

  private reportTyping(): void {
    this.changedAt = performance.now();
    this.listener.onTyping(this.text, false);
    this.waitForPause();
  }

  private waitForPause(): void {
    clearTimeout(this.pauseTimer);
    const { isScanned } = this;
    const due = performance.now() + (isScanned ? SCAN_END_MS : PAUSE_MS);
    this.pauseTimer = setTimeout(() => {
      if (!isScanned) this.listener.onTyping(this.text, true);
      else if (performance.now() - due > LATE_TIMER_MS) this.waitForPause();
      else this.finishInput();
    }, due - performance.now());
  }
}
