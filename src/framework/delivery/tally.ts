import { Big } from '@/core/numbers';
import type { Outcome } from '@/core/webservice';
import { sendsAgain } from '@/platform/network';

/** Sums on the server, by what they are of; undefined when they can't be read now. */
type Read = (names: readonly string[]) => Promise<ReadonlyMap<string, Big> | undefined>;

const ZERO = new Big(0);
const sumOf = (amounts: readonly Big[]): Big => amounts.reduce((sum, one) => sum.plus(one), ZERO);
/** A slow server can still carry out what was given up, when it has gone out once more. */
const LATE_MS = 60_000;

interface Adding {
  name: string;
  amount: Big;
  /** Has the device remember what is there now, before more goes out. */
  mark(was: Big | undefined): Promise<void>;
  send(): Promise<Outcome>;
}
interface Sending {
  amounts: readonly Big[];
  /** What should be there by them. */
  should: Promise<Big | undefined>;
}
export interface Added {
  outcome: Outcome;
  /** What the sum says, where the answer doesn't: also what is refused can be in, by an earlier call. */
  isIn?: boolean;
}

/**
 * Amounts that add up on the server, where no call can be told from another: only the sum shows whether one was carried
 * out, and whether the network has made two of it. Others add there too, so it is read before the first call and after
 * the last, and what fits nothing is left to the user.
 */
export class Tally {
  /** Somebody else adds here as well: an amount that has come together since can be his. */
  isShared = false;
  /** What should be there by now. */
  private due = new Map<string, Promise<Big | undefined>>();
  /** The same at the last check. */
  private past: typeof this.due = new Map();
  /** Since it was last seen that nothing was doubled. */
  private readonly sent = new Map<string, Sending>();
  /** When the last call was given up. */
  private readonly givenUp = new Map<string, number>();
  private checking: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly read: Read,
    /** More has come together than was sent, and the network can have doubled it. */
    private readonly tell: (name: string, sent: Big, more: Big) => void,
  ) {}

  private one = async (name: string): Promise<Big | undefined> => {
    const sums = await this.read([name]);
    return sums && (sums.get(name) ?? ZERO);
  };

  private async anew(name: string, past?: Promise<Big | undefined>): Promise<Big | undefined> {
    const [now, before] = [await this.one(name), await past];
    this.isShared ||= !!before && !!now?.gt(before);
    return now;
  }

  /** Asked early, it makes nobody wait. */
  expected(name: string): Promise<Big | undefined> {
    const past = this.past.get(name);
    const due = this.due.get(name) ?? this.checking.then(() => this.anew(name, past));
    this.due.set(name, due);
    return due;
  }

  private added(name: string, amount: Big): void {
    const due = this.due.get(name);
    if (!due) return;
    const more = (sum: typeof due) => sum.then(one => one?.plus(amount));
    const { amounts = [], should = due } = this.sent.get(name) ?? {};
    this.sent.set(name, { amounts: [...amounts, amount], should: more(should) });
    this.due.set(name, more(due));
  }

  /** Whether so much more is there than before; undefined: nobody can tell. */
  async has(name: string, before: Big | undefined, amount: Big): Promise<boolean | undefined> {
    const now = before && (await this.one(name));
    if (!now) return undefined;
    if (now.eq(before)) return false;
    const isSo = now.eq(before.plus(amount));
    this.isShared ||= !isSo;
    return (isSo && !this.isShared) || undefined;
  }

  /**
   * Also after an earlier try that didn't get there: what is more by now can be others' work, and taken for the own it would
   * be lost. What comes twice is told. What never got there goes once more by itself: by now there is a connection.
   */
  async add(adding: Adding, isAgain = false): Promise<Added> {
    const { name, amount, mark, send } = adding;
    const before = await this.expected(name);
    await mark(before);
    const outcome = await send();
    if (outcome.state === 'done') this.added(name, amount);
    if (outcome.state === 'done' || (outcome.state === 'unknown' && outcome.unsent)) return { outcome };
    // Where no earlier call can have done it, a refusal is one: what has come together is a colleague's.
    const canBeIn = outcome.state === 'unknown' || sendsAgain || this.givenUp.has(name);
    const isIn = canBeIn ? await this.has(name, before, amount) : undefined;
    if (isIn) this.added(name, amount);
    if (isIn === false && outcome.state === 'unknown') {
      this.givenUp.set(name, Date.now());
      if (!this.sent.has(name)) this.sent.set(name, { amounts: [], should: Promise.resolve(before) });
      if (!isAgain) return this.add(adding, true);
    }
    // Whatever has become of it, what comes later is added to what is there by then.
    if (isIn === undefined) for (const sums of [this.due, this.past]) sums.delete(name);
    return { outcome, isIn };
  }

  /** Something else has changed the sums: they are read again. */
  restart(): void {
    this.sent.clear();
    this.due.clear();
    this.past.clear();
  }

  /** What is there is read anew for all that is added from now on. */
  check(): Promise<unknown> {
    this.past = new Map([...this.past, ...this.due]);
    this.due = new Map();
    // Where nothing else is doubled, only a colleague can have added more.
    for (const name of this.sent.keys()) if (!sendsAgain && !this.givenUp.has(name)) this.sent.delete(name);
    if (this.sent.size) this.checking = this.compare([...this.sent]).catch(() => {});
    return this.checking;
  }

  /** What can't be read now is compared the next time, and so is what can still double. */
  private async compare(sent: [string, Sending][]): Promise<void> {
    const sums = await this.read(sent.map(([name]) => name));
    for (const [name, { amounts, should }] of sums ? sent : []) {
      const due = await should;
      const more = due ? (sums!.get(name) ?? ZERO).minus(due) : ZERO;
      this.isShared ||= more.gt(0);
      // A correction can take away twice what it should.
      const alike = sumOf(amounts.filter(one => one.gt(0) === more.gt(0)));
      const isDoubled = !more.eq(0) && more.abs().lte(alike.abs());
      if (!isDoubled && Date.now() - this.givenUp.get(name)! < LATE_MS) continue;
      this.sent.delete(name);
      this.givenUp.delete(name);
      if (isDoubled) this.tell(name, sumOf(amounts), more);
    }
  }
}
