import { isRetailCode, readNumber, scannedCode } from '@/core/numbers';

/** A scanner needs no more than this for a key, and never pauses longer. No hand keeps that up over a whole number. */
const KEY_MS = 50;
const PAUSE_MS = 100;
/** What is shorter can also be two keys pressed at once. */
const SHORTEST = 3;
const TRIGGER_MS = 300;
/** The digits of a day. */
const DATE = 8;

interface Run {
  began: number;
  /** When its last key came. */
  at: number;
}
const isScanned = (code: string, run: Run, at: number): boolean =>
  code.length >= SHORTEST && at - run.at <= PAUSE_MS && at - run.began <= KEY_MS * code.length;

/**
 * All that was typed into a number since it was entered, letters too, and how fast: a lot number looks like a quantity,
 * but only a scanner types it in a tenth of a second.
 */
export class TypedKeys {
  private all: string;
  private last: string;
  /** Before the last run of keys. */
  private pause = Number.NaN;
  /**
   * The keys that followed one another without a pause: where they begin in `all`, and their first and last time. What stood there
   * before is from long ago.
   */
  private run = { from: 0, began: Number.NaN, at: Number.NEGATIVE_INFINITY };

  /** `stored`: what the field showed when it was entered; `marked`: the first key takes its place. */
  constructor(
    stored = '',
    private marked = true,
  ) {
    this.all = stored;
    this.last = stored;
  }

  /** `next` goes on from what the device still shows, or from what the field has made of it. */
  add(shown: string, next: string, at: number): void {
    const from = [this.last, shown].find(text => next.length > text.length && next.startsWith(text));
    const before = from === undefined ? '' : this.all;
    const goesOn = at - this.run.at <= PAUSE_MS && this.run.from <= before.length;
    // Where the first key is the digit that was marked, nothing changes: it is heard of with the second one.
    if (!goesOn) this.pause = at - this.run.at;
    if (!goesOn) this.run = { from: this.marked ? 0 : before.length, began: at, at };
    this.run.at = at;
    this.all = from === undefined ? next : before + next.slice(from.length);
    this.last = next;
    this.marked = false;
  }

  /**
   * What the last key has changed was drawn, in so many ms. A device tells no other time of the next key than when it is
   * heard, and that is after this: the scanner has made no pause.
   */
  drawn(ms: number): void {
    this.run.at += ms;
  }

  /** After the return key: what a scanner has typed. */
  scanned(at: number): string | undefined {
    const code = this.all.slice(this.run.from).trim();
    return isScanned(code, this.run, at) ? code : undefined;
  }

  /**
   * What a hand has typed of this text before a scanner has gone on: it needs a moment to pull the trigger. A scanner's own first key
   * can come before the others, too, as it leads to the field.
   */
  byHand = (text: string, scanned = ''): string =>
    this.pause >= TRIGGER_MS && this.all.endsWith(text) ? text.slice(0, text.length - scanned.length) : '';

  /** What stood before a code, as it was typed. */
  before = (code: string): string => this.all.slice(0, this.all.lastIndexOf(code));

  /** The same, or what looks like a code of at least so many characters however it came, and the number typed before it. */
  code(at: number, least = 0): { code: string; quantity?: string } | undefined {
    const code = this.scanned(at);
    if (code) return { code, quantity: readNumber(this.all.slice(0, this.run.from)) };
    const found = scannedCode(this.all);
    return found && found.code.length >= least ? found : undefined;
  }
}

/**
 * Keys that no field takes. They are a code if a scanner has pressed them, or if they make up a whole shop code, however slowly:
 * people press other keys beside a field, too.
 */
export class StrayKeys {
  private all = '';
  private keys = new TypedKeys('', false);

  /** Gives the code that ends with this key. */
  add({ key, timeStamp: at }: Pick<KeyboardEvent, 'key' | 'timeStamp'>): string | undefined {
    const { all, keys } = this;
    if (key === 'Enter') {
      this.all = '';
      this.keys = new TypedKeys('', false);
      return keys.scanned(at) ?? (all.length > DATE && isRetailCode(all) ? all : undefined);
    }
    if (key.length !== 1) return undefined;
    this.all += key;
    keys.add(all, this.all, at);
    return undefined;
  }
}
