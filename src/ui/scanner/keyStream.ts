/** A scanner needs no more than this for a key, and never pauses longer. No hand keeps that up over a whole number. */
const KEY_MS = 50;
const PAUSE_MS = 100;
/** What is shorter can also be two keys pressed at once. */
const SHORTEST = 3;
/** So many keys in a row no hand types like that, whatever they are for. */
const SURELY = 5;
/** After so long without a key a scanner is done that ends its codes without a return key. */
const REST_MS = 300;
/** A timer that comes so much too late has waited for a busy page, and so may keys. */
const BUSY_MS = 20;
/** So long a device can still show a text that was taken out of its field. */
const SHOWN_MS = 150;

/** A single key has changed a text somewhere in it. */
function isMended(before: string, next: string): boolean {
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
  private shown: string;
  /** The keys that followed one another without a pause: where they begin, and their first and last time. */
  private from = 0;
  private began = Number.NaN;
  private last = Number.NEGATIVE_INFINITY;
  /** How often something came since then. */
  private times = 0;

  /** `stored`: what the field showed when it was entered; `marked`: the first key takes its place. */
  constructor(
    stored = '',
    private marked = false,
  ) {
    this.text = stored;
    this.shown = stored;
  }

  /** Whether a key that is pressed at this moment begins anew. */
  isPause = (at: number): boolean => !(at - this.last <= PAUSE_MS);

  /** `more`: a key, or all that was inserted at once. `isHeld`: a key that is held down repeats itself as fast as a scanner. */
  add(more: string, at: number, isHeld = false): void {
    if (isHeld || this.isPause(at)) {
      // Where the first key is the digit that was marked, nothing changes: it is heard of with the second one.
      this.from = this.marked ? 0 : this.text.length;
      this.began = at;
      this.times = 0;
    }
    this.times++;
    this.marked = false;
    this.last = at;
    this.text += more;
    this.shown = this.text;
  }

  /** Something else stands there now. */
  set(text: string): void {
    this.text = text;
    this.from = text.length;
    this.last = Number.NEGATIVE_INFINITY;
    this.marked = false;
  }

  /** What the field was given to show: a quantity is shown where it counts. */
  shows(text: string): void {
    if (!this.text) this.set(text);
    this.shown = text;
  }

  /** `next` is the whole text of a field. It goes on from what the device shows, or from what the field has made of it. */
  write(now: string, next: string, at: number): void {
    const isReplaced = this.marked && next.length === 1;
    const from = [this.shown, now].find(text => next.length > text.length && next.startsWith(text));
    if (from !== undefined) this.add(next.slice(from.length), at);
    else if (!isReplaced && next.length < this.shown.length && this.shown.startsWith(next))
      this.set(this.text.slice(0, next.length - this.shown.length));
    else if (!this.marked && isMended(this.shown, next)) this.set(next);
    else {
      this.set('');
      this.add(next, at);
    }
    this.shown = next;
  }

  /**
   * What the last key has changed was drawn, in so many ms. Some devices tell no other time of the next key than when it is heard,
   * and that is after this: the scanner has made no pause.
   */
  drawn(ms: number): void {
    this.began += ms;
    this.last += ms;
  }

  /** Takes out the keys that go on at this moment. The page can be too busy to hear a scanner's next one in time. */
  takeRun(at: number): TypedKeys | undefined {
    if (!this.text || (this.isPause(at) && !this.scanned)) return undefined;
    const { text, from, began, last } = this;
    this.set(text.slice(0, from));
    return Object.assign(new TypedKeys(text.slice(from)), { began, last });
  }

  /** What a scanner has typed at the end; "" for nothing. */
  get scanned(): string {
    const code = this.text.slice(this.from).trim();
    return code.length >= SHORTEST && this.last - this.began <= KEY_MS * (code.length - 1) ? code : '';
  }
  /**
   * The same in a field for people, where not all that comes at once is a scan: without a return key behind it an amount can have
   * been pasted, or a key held down.
   */
  scannedBy(at: number): string {
    const { scanned } = this;
    const isKeyed = this.times >= SURELY && new Set(scanned).size > 1 && !/[.,]/.test(scanned);
    return isKeyed || !this.isPause(at) ? scanned : '';
  }
  /** What a hand has typed, before that. */
  get byHand(): string {
    return this.scanned ? this.text.slice(0, this.from) : this.text;
  }
}

/** Who is told what the keys were. */
export interface Hears {
  /** The text so far. `isHand`: a pause has come, so no scanner is at it; `isLeft`: its user goes on with something else. */
  typing(text: string, isHand: boolean, isLeft?: boolean): void;
  /** A hand is done with it: by the return key, or as its user goes on with something else. */
  typed(text: string, isReturned: boolean): void;
  /** `before`: what a hand has typed and not ended. */
  scanned(code: string, before: string): void;
}

/** Cuts a stream of keys into scans and what a hand types. A pause ends a scan, with or without a return key behind it. */
export class KeyStream {
  private keys = new TypedKeys();
  private resting?: ReturnType<typeof setTimeout>;
  private changedAt = Number.NEGATIVE_INFINITY;

  constructor(private readonly to: Hears) {}

  get text(): string {
    return this.keys.text;
  }
  get isScanned(): boolean {
    return this.keys.scanned !== '';
  }

  press(key: string, at: number, isHeld = false): void {
    if (key === 'Enter') {
      this.end(true);
      return;
    }
    this.pause(at);
    if (key === 'Backspace') this.keys.set(this.text.slice(0, -1));
    else this.keys.add(key, at, isHeld);
    this.heard();
  }

  /** The same, where only the changed text of a field is heard. `now`: what it was given to show. */
  write(now: string, next: string, at: number): void {
    if (performance.now() - this.changedAt > SHOWN_MS) this.keys.shows(now);
    this.pause(at);
    this.keys.write(now, next, at);
    this.heard();
  }

  drawn(ms: number): void {
    this.keys.drawn(ms);
  }

  /** Whoever goes on with something else has typed what stands there, though he may come back to it. */
  settle(): void {
    clearTimeout(this.resting);
    if (this.isScanned) this.end();
    else if (this.text) this.to.typing(this.text, true, true);
  }

  /** It was typed for what comes now. */
  end(isReturned = false): void {
    const { text, byHand, scanned } = this.keys;
    this.take();
    if (scanned) this.to.scanned(scanned, byHand);
    else if (text || isReturned) this.to.typed(text, isReturned);
  }

  /** Takes out what was typed. */
  take(): string {
    clearTimeout(this.resting);
    const { text } = this;
    this.keys.set('');
    this.changedAt = performance.now();
    return text;
  }

  /** It stands there again. */
  put(text: string): void {
    this.keys.set(text);
  }

  /** Goes on with what was typed before there was a place for it. */
  goOn(early: KeyStream): void {
    clearTimeout(early.resting);
    this.begin(early.keys);
    early.keys = new TypedKeys();
  }

  /** In the middle of a code its place has gone: the next one goes on with it. */
  handTo(next: () => KeyStream): void {
    const keys = this.keys.takeRun(performance.now());
    if (!keys) return;
    clearTimeout(this.resting);
    next().begin(keys);
  }

  private begin(keys: TypedKeys): void {
    this.keys = keys;
    if (keys.text) this.heard();
  }

  private pause(at: number): void {
    if (this.isScanned && this.keys.isPause(at)) this.end();
  }

  private heard(): void {
    this.changedAt = performance.now();
    this.to.typing(this.text, false);
    this.rest();
  }

  private rest(): void {
    clearTimeout(this.resting);
    const { isScanned } = this;
    const due = performance.now() + (isScanned ? REST_MS : PAUSE_MS);
    this.resting = setTimeout(() => {
      if (!isScanned) this.to.typing(this.text, true);
      else if (performance.now() - due > BUSY_MS) this.rest();
      else this.end();
    }, due - performance.now());
  }
}
