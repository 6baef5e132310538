import { findScannedCode, isRetailBarcode, looksLikeQuantity } from '@/core/numbers';

/** A scanner needs no more than this for a key. No hand types a whole number that fast. */
const SCANNER_KEY_MS = 50;
/** A scanner that nothing holds up never pauses longer between two keys. */
const PAUSE_MS = 100;
/** A slow connection or a busy page can hold up a scanner for 0.3 s within a code; the times of keys aren't exact. */
const MAX_SCAN_PAUSE_MS = 310;
/** What is shorter can also be two keys pressed at once. */
const MIN_SCAN_LENGTH = 3;
/** After more keys it is clear that a scan goes on behind a pause. */
const MAX_EARLY_KEYS = MIN_SCAN_LENGTH - 1;
/** No hand types so many keys in a row at this speed. */
const MIN_SCANNED_KEYS = 5;
/**
 * After so long without a key a scan is complete, also without a return key. A little longer than its pauses, as a key is
 * reported later than it was pressed.
 */
const SCAN_END_MS = MAX_SCAN_PAUSE_MS + 30;
/** A timer that comes so much too late has waited for a busy page, and keys may have waited, too. */
const LATE_TIMER_MS = 20;
/** For so long a device can still show a text that was taken out of its field. */
const STALE_TEXT_MS = 150;

const EAN_LENGTH = 13;

/** Returns whether a single key has changed the text, anywhere in it. */
function isChangedByOneKey(before: string, next: string): boolean {
  const at = [...next].findIndex((key, n) => key !== before[n]);
  const isWritten = [before.slice(at), before.slice(at + 1)].includes(next.slice(at + 1));
  return next.length > 1 && (isWritten || next.slice(at) === before.slice(at + 1));
}

/**
 * The text typed into one field, and which part at its end comes from a scanner. That is told by the times of the keys,
 * as a lot number can look like a quantity.
 */
export class TypedKeys {
  text: string;
  /** What the field shows, which can differ from what was typed. */
  private shownText: string;
  /**
   * The run: the last keys without a pause between them, or with pauses within a scanned code. Where it begins in the
   * text, and the times of its first and last key; the pauses are taken out of them.
   */
  private runStart = 0;
  private runBeganAt = Number.NaN;
  private lastKeyAt = Number.NEGATIVE_INFINITY;
  /** Number of keys or insertions in the run; if they are few, only of those after its last pause. */
  private inputsInRun = 0;
  /** Where the run goes on after its last pause. */
  private resumedAt?: number;
  /** Where the keys begin that were pressed so shortly before the run that they can belong to the same code. */
  private earlyKeysStart = 0;
  /** A scanner has typed the early keys, as there are two of them and no hand is so fast. */
  private areEarlyKeysScanned = false;
  /** The milliseconds before each key, as far as they are known. */
  private pauses: number[] = [];

  /** `initialText`: what the field showed when it got the focus. `isSelected`: the first key replaces it. */
  constructor(
    initialText = '',
    private isSelected = false,
  ) {
    this.text = initialText;
    this.shownText = initialText;
  }

  /** Returns whether a key pressed at this time begins a new run. */
  isAfterPause = (at: number): boolean => !(at - this.lastKeyAt <= PAUSE_MS);

  /** Returns whether only a single key has followed the last pause of a scan. */
  private get hasSingleKeyAfterPause(): boolean {
    return this.resumedAt === this.text.length - 1;
  }

  /** Returns whether a key pressed at this time, after a pause, goes on with the scanned code. */
  continuesScan = (at: number): boolean =>
    this.scannedCode !== '' && at - this.lastKeyAt <= MAX_SCAN_PAUSE_MS && !this.hasSingleKeyAfterPause;

  /**
   * Adds a key pressed at this time, or a text that was inserted at once, to the end of the text. Tells no listener.
   * `isHeld`: the key is held down, and repeats itself as fast as a scanner types.
   */
  addText(more: string, time: number, isHeld = false): void {
    this.pauses[this.text.length] = Math.min(time - this.lastKeyAt, Number.MAX_VALUE);
    if (!isHeld && this.isAfterPause(time) && this.continuesScan(time)) {
      this.runBeganAt += time - this.lastKeyAt;
      this.resumedAt = this.text.length;
      // Fewer keys prove nothing, so they are counted anew.
      if (this.inputsInRun < MIN_SCANNED_KEYS) this.inputsInRun = 0;
    } else if (isHeld || this.isAfterPause(time)) {
      const isFirstRun = isHeld || !(time - this.lastKeyAt <= MAX_SCAN_PAUSE_MS);
      this.areEarlyKeysScanned =
        !isFirstRun &&
        this.text.length - this.runStart > 1 &&
        this.lastKeyAt - this.runBeganAt <= SCANNER_KEY_MS;
      if (this.areEarlyKeysScanned) this.earlyKeysStart = this.runStart;
      else if (isFirstRun) this.earlyKeysStart = this.isSelected ? 0 : this.text.length;
      this.resumedAt = undefined;
      // If the first key is the same digit as the selected text, nothing changes, and only the second key is reported.
      this.runStart = this.isSelected ? 0 : this.text.length;
      this.runBeganAt = time;
      this.inputsInRun = 0;
    }
    this.inputsInRun++;
    this.isSelected = false;
    this.lastKeyAt = time;
    this.text += more;
    this.shownText = this.text;
  }

  /** Replaces the whole text by one that doesn't come from a scanner. Tells no listener. */
  replaceText(text: string): void {
    this.text = text;
    this.pauses.length = Math.min(this.pauses.length, text.length);
    this.runStart = text.length;
    this.lastKeyAt = Number.NEGATIVE_INFINITY;
    this.isSelected = false;
  }

  /** Takes the first characters out of the text. Whether a scanner types the others stays known. Tells no listener. */
  removeStart(length: number): void {
    this.text = this.text.slice(length);
    this.pauses.splice(0, length);
    this.runStart -= length;
    this.earlyKeysStart -= length;
    if (this.resumedAt !== undefined) this.resumedAt -= length;
  }

  /** Notes what the field was given to show. */
  setShownText(text: string): void {
    if (!this.text) this.replaceText(text);
    this.shownText = text;
  }

  /**
   * Takes over the field's whole text after a change, and finds out which keys were typed at this time. `givenText` is
   * what the field was given to show.
   */
  applyFieldText(givenText: string, newText: string, time: number): void {
    const isReplaced = this.isSelected && newText.length === 1;
    const from = [this.shownText, givenText].find(
      text => newText.length > text.length && newText.startsWith(text),
    );
    if (from !== undefined) this.addText(newText.slice(from.length), time);
    else if (!isReplaced && newText.length < this.shownText.length && this.shownText.startsWith(newText))
      this.replaceText(this.text.slice(0, newText.length - this.shownText.length));
    else if (!this.isSelected && isChangedByOneKey(this.shownText, newText)) this.replaceText(newText);
    else {
      this.replaceText('');
      this.addText(newText, time);
    }
    this.shownText = newText;
  }

  /**
   * Takes the time for drawing the last key's change out of the pause that follows, because some devices report the
   * next key only after it.
   */
  addDrawingTime(ms: number): void {
    this.runBeganAt += ms;
    this.lastKeyAt += ms;
  }

  /**
   * Takes the last keys that were typed without a pause out of the text and returns them, if more can follow at this
   * time. Else undefined, and nothing changes.
   */
  takeUnfinishedRun(time: number): TypedKeys | undefined {
    if (!this.text || (this.isAfterPause(time) && !this.scannedCode)) return undefined;
    const { text, runStart, runBeganAt, lastKeyAt } = this;
    this.replaceText(text.slice(0, runStart));
    return Object.assign(new TypedKeys(text.slice(runStart)), { runBeganAt, lastKeyAt });
  }

  /**
   * Takes the last key out of the text and returns it, if a hand has typed it soon after a scan: the next key, at this
   * time, comes after another pause. Else "", and nothing changes.
   */
  takeKeyAfterScan(time: number): string {
    if (!this.hasSingleKeyAfterPause || time - this.lastKeyAt > MAX_SCAN_PAUSE_MS) return '';
    const key = this.text.slice(-1);
    this.text = this.text.slice(0, -1);
    return key;
  }

  /**
   * Returns the place in the text where the scanned code begins: at the first key that came as fast as a scanner's, or
   * one or two keys before, if these were pressed shortly before it and surely belong to the code. Digits can also be a
   * quantity, so they only do if a scanner has typed them or the check digit says so.
   */
  private get codeStart(): number {
    const { runStart, earlyKeysStart } = this;
    if (this.areEarlyKeysScanned) return earlyKeysStart;
    const text = this.text.trimEnd();
    const eanStart = text.length - EAN_LENGTH;
    const isEan =
      eanStart < runStart &&
      eanStart >= Math.max(earlyKeysStart, runStart - MAX_EARLY_KEYS) &&
      isRetailBarcode(text.slice(eanStart)) &&
      !isRetailBarcode(text.slice(runStart));
    if (isEan) return eanStart;
    // A letter before which a hand has typed at most a number. With more letters it was writing a word.
    const [numberBefore] = /^[\d.,]*(?=[^\d.,\s]\S?$)/.exec(text.slice(earlyKeysStart, runStart)) ?? [];
    return numberBefore === undefined ? runStart : earlyKeysStart + numberBefore.length;
  }

  /**
   * Returns what a scanner has typed at the end of the text: at least three characters, faster than by hand. "" if
   * there is nothing of the kind. The text stays.
   */
  get scannedCode(): string {
    const { length } = this.text.slice(this.runStart).trim();
    const isScanned =
      length >= MIN_SCAN_LENGTH && this.lastKeyAt - this.runBeganAt <= SCANNER_KEY_MS * (length - 1);
    return isScanned ? this.text.slice(this.codeStart).trim() : '';
  }

  /**
   * Returns how many digits before the scanned code can belong to it, as their times don't tell: they can also be a
   * quantity that a quick hand has typed.
   */
  get unclearDigits(): number {
    const { text, scannedCode, earlyKeysStart, codeStart } = this;
    const digits = text.slice(Math.max(earlyKeysStart, codeStart - MAX_EARLY_KEYS), codeStart);
    const isUnclear = scannedCode && /^\d+$/.test(digits) && !isRetailBarcode(scannedCode);
    return isUnclear ? digits.length : 0;
  }

  /**
   * Returns the code that a scanner has typed into an ordinary field, asked at the time of the return key. Returns ""
   * if there is none, or if it can also have been pasted or typed by a held key.
   */
  surelyScannedCode(time: number): string {
    const { scannedCode } = this;
    const isKeyed =
      this.inputsInRun >= MIN_SCANNED_KEYS && new Set(scannedCode).size > 1 && !/[.,]/.test(scannedCode);
    return isKeyed || !this.isAfterPause(time) ? scannedCode : '';
  }

  /**
   * Returns the last characters if they are too few for `scannedCode`, but were typed as fast as by a scanner, with the
   * return key at this time. "" if they weren't. A hand's keys seem so, too, if a busy device reports them late.
   */
  shortScan(returnedAt: number): string {
    const code = this.text.slice(this.runStart);
    const isShort = code.length > 1 && code.length < MIN_SCAN_LENGTH;
    return isShort && returnedAt - this.runBeganAt <= SCANNER_KEY_MS * code.length ? code : '';
  }

  /**
   * Returns the places in the text where a pause suggests that a number has ended and a code begins: a long one, or one
   * that is much longer than those within the code.
   */
  get numberEnds(): readonly number[] {
    const { text, pauses } = this;
    return Array.from(pauses.keys()).filter(at => {
      const pause = pauses[at] ?? 0;
      const laterPauses = pauses.slice(at + 1).filter(Boolean);
      const isLonger = laterPauses.length >= MIN_SCAN_LENGTH - 1 && pause > 2 * Math.max(...laterPauses);
      const isLong = pause > MAX_SCAN_PAUSE_MS || isLonger;
      return isLong && looksLikeQuantity(text.slice(0, at));
    });
  }

  /** Returns what was typed by hand before the scanned code. */
  get typedByHand(): string {
    return this.scannedCode ? this.text.slice(0, this.codeStart) : this.text;
  }
}

/**
 * Returns where a barcode begins in the digits typed before a scan. If a scanner is held up several times, its first digits
 * look as if a hand had typed them. Undefined if the scan alone is a barcode, or both together aren't.
 */
export function startOfHeldUpBarcode(typedBefore: string, code: string): number | undefined {
  const barcode = findScannedCode(typedBefore + code)?.code ?? '';
  const isHeldUp = !isRetailBarcode(code) && isRetailBarcode(barcode) && barcode.length > code.length;
  return isHeldUp ? typedBefore.length + code.length - barcode.length : undefined;
}

/** Is told what a key stream has recognised. */
export interface KeyListener {
  /**
   * Called with the text so far after each change. `isByHand`: again after a pause, so it is no scan. `isLeaving`: the
   * user goes on elsewhere, and may come back.
   */
  onTyping(text: string, isByHand: boolean, isLeaving?: boolean): void;
  /**
   * Called when a text typed by hand is finished: by the return key, or because the user goes on. `numberEnds`:
   * where pauses suggest that a number at its beginning ends. `shortScan`: its last characters if a
   * scanner can have typed them.
   */
  onTyped(text: string, hasReturnKey: boolean, numberEnds?: readonly number[], shortScan?: string): void;
  /**
   * Called with a scanned code. `typedBefore`: what was typed by hand before it and not finished. Its last
   * `unclearDigits` can also belong to the code.
   */
  onScanned(code: string, typedBefore: string, unclearDigits?: number): void;
  /** Called when the user presses Backspace where nothing stands, not if he holds it down. */
  onBackspaceWhenEmpty?(): void;
}

/**
 * Divides keys into scanned codes and text typed by hand, and tells its listener. A scan ends with a pause or the
 * return key.
 */
export class KeyStream {
  private keys = new TypedKeys();
  private pauseTimer?: ReturnType<typeof setTimeout>;
  private changedAt = Number.NEGATIVE_INFINITY;

  constructor(private readonly listener: KeyListener) {}

  /** Returns what stands there unfinished. */
  get text(): string {
    return this.keys.text;
  }
  /** Returns whether the unfinished text ends with a scanned code. */
  get isScanned(): boolean {
    return this.keys.scannedCode !== '';
  }

  /**
   * Adds a key pressed at this time to the text, and tells the listener. Backspace deletes, the return key finishes the
   * text. `isHeld`: the key repeats itself.
   */
  pressKey(key: string, time: number, isHeld = false): void {
    if (key === 'Enter') {
      this.finishInput(true, time);
      return;
    }
    this.finishScanAfterPause(time);
    if (key === 'Backspace' && !this.text) {
      if (!isHeld) this.listener.onBackspaceWhenEmpty?.();
      return;
    }
    if (key === 'Backspace') this.keys.replaceText(this.text.slice(0, -1));
    else this.keys.addText(key, time, isHeld);
    this.reportTyping();
  }

  /**
   * Takes over a change of the field's whole text, on devices that don't report the keys, and tells the listener.
   * `givenText` is what the field was given to show, `time` when the text changed.
   */
  applyFieldText(givenText: string, newText: string, time: number): void {
    if (performance.now() - this.changedAt > STALE_TEXT_MS) this.keys.setShownText(givenText);
    this.finishScanAfterPause(time);
    this.keys.applyFieldText(givenText, newText, time);
    this.reportTyping();
  }

  /** Notes how long it took to draw the last change, which is no pause of the scanner. */
  addDrawingTime(ms: number): void {
    this.keys.addDrawingTime(ms);
  }

  /**
   * Finishes a scanned code. A text typed by hand is reported and stays, as the user may come back to it. Does nothing if
   * the last key has just been pressed: it can be one of a scan that goes on.
   */
  leaveField(): void {
    if (!this.text || !this.keys.isAfterPause(performance.now())) return;
    clearTimeout(this.pauseTimer);
    if (this.isScanned) this.finishInput();
    else this.listener.onTyping(this.text, true, true);
  }

  /**
   * Gives the text to the listener as scanned or typed, and empties it. An empty text is only reported after a return
   * key. `returnedAt`: when that was pressed.
   */
  finishInput(hasReturnKey = false, returnedAt = Number.POSITIVE_INFINITY): void {
    const { text, typedByHand, scannedCode, unclearDigits, numberEnds } = this.keys;
    const shortScan = this.keys.shortScan(returnedAt);
    this.takeText();
    if (scannedCode) this.listener.onScanned(scannedCode, typedByHand, unclearDigits);
    else if (text || hasReturnKey) this.listener.onTyped(text, hasReturnKey, numberEnds, shortScan);
  }

  /** Returns the unfinished text and empties it, without telling the listener. */
  takeText(): string {
    clearTimeout(this.pauseTimer);
    const { text } = this;
    this.keys.replaceText('');
    this.changedAt = performance.now();
    return text;
  }

  /** Puts a text back without telling the listener. */
  putBack(text: string): void {
    this.keys.replaceText(text);
  }

  /** Takes the first characters out of the text, in the middle of typing or a scan, without telling the listener. */
  removeStart(length: number): void {
    this.keys.removeStart(length);
  }

  /** Takes over the text of another stream, which is empty afterwards. */
  continueFrom(early: KeyStream): void {
    clearTimeout(early.pauseTimer);
    this.continueWith(early.keys);
    early.keys = new TypedKeys();
  }

  /**
   * Moves the keys of a scan that is still going on to the `next` stream, which then gets the rest of the code. Tells
   * no listener. Does nothing if no scan is going on.
   */
  handOverUnfinishedScan(next: () => KeyStream): void {
    const keys = this.keys.takeUnfinishedRun(performance.now());
    if (!keys) return;
    clearTimeout(this.pauseTimer);
    next().continueWith(keys);
  }

  /** Goes on with these keys, and tells the listener if there are any. */
  private continueWith(keys: TypedKeys): void {
    this.keys = keys;
    if (keys.text) this.reportTyping();
  }

  /**
   * Reports a scanned code to the listener if a key pressed at this time comes too late to belong to it. If a hand has
   * typed a single key since the scan, that begins the next text. Does nothing if no code was scanned.
   */
  private finishScanAfterPause(at: number): void {
    if (!this.isScanned || !this.keys.isAfterPause(at) || this.keys.continuesScan(at)) return;
    const typedKey = this.keys.takeKeyAfterScan(at);
    this.finishInput();
    if (!typedKey) return;
    this.putBack(typedKey);
    this.listener.onTyping(typedKey, false);
  }

  /** Tells the listener the text so far, and waits for a pause. */
  private reportTyping(): void {
    this.changedAt = performance.now();
    this.listener.onTyping(this.text, false);
    this.waitForPause();
  }

  /**
   * Starts the timer for the next pause anew. After it a scanned code is finished and given to the listener; of any
   * other text the listener is told that a hand is typing it, and the text stays.
   */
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
