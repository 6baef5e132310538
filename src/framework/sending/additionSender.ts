import { Big } from '@/core/numbers';
import type { CallOutcome } from '@/core/webservice';
import { systemMayResend } from '@/platform/network';

/** Sums on the server, by what they are of; undefined when they can't be read now. */
type Read = (names: readonly string[]) => Promise<ReadonlyMap<string, Big> | undefined>;

const ZERO = new Big(0);
const sumOf = (amounts: readonly Big[]): Big => amounts.reduce((sum, one) => sum.plus(one), ZERO);
/**
 * For so long a slow server can still carry out a call that we have given up, even if the amount was sent again
 * since.
 */
const LATE_MS = 60_000;

interface Adding {
  name: string;
  amount: Big;
  /** Has the device remember what is there now, before more goes out. */
  mark(was: Big | undefined): Promise<void>;
  send(): Promise<CallOutcome>;
}
interface Sending {
  amounts: readonly Big[];
  /** What the sum should be with these amounts. */
  should: Promise<Big | undefined>;
}
export interface Added {
  outcome: CallOutcome;
  /**
   * Whether the amount is in, as the sum shows it where the answer doesn't. Even a refused amount can be in, by an
   * earlier call.
   */
  isIn?: boolean;
  /** It can be in, and the sum doesn't tell. */
  isUnsure?: boolean;
}

/**
 * Amounts that add up on the server, where no call can be told from another: only the sum shows whether one was carried
 * out, and whether the network has made two of it. Others add there too, so it is read before the first call and after
 * the last, and what fits nothing is left to the user.
 */
export class Tally {
  /** A colleague adds to the same sums. When a sum has grown by the right amount, that can be his doing. */
  isShared = false;
  /** What each sum should be by now. */
  private due = new Map<string, Promise<Big | undefined>>();
  /** The same at the last check. */
  private past: typeof this.due = new Map();
  /** What was added since the last check for doubled amounts. */
  private readonly sent = new Map<string, Sending>();
  /** When the last call was given up. */
  private readonly givenUp = new Map<string, number>();
  private checking: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly read: Read,
    /** Hears of a sum that has grown by more than was sent, when the network can have sent an amount twice. */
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

  /** What the sum should be before the next amount. Ask early: then it is read by the time it is needed. */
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

  /**
   * Whether the sum has grown by this amount since `before`. Undefined: it can't be read, or a colleague may have
   * added it.
   */
  async has(
    name: string,
    before: Big | undefined,
    amount: Big,
    isRefused = false,
  ): Promise<boolean | undefined> {
    const more = before && (await this.one(name))?.minus(before);
    if (!more) return undefined;
    if (more.eq(0)) return false;
    const isSo = more.eq(amount);
    this.isShared ||= !isSo;
    // What was refused is in as a whole, or not at all.
    if (isRefused && more.abs().lt(amount.abs())) return false;
    return (isSo && !this.isShared) || undefined;
  }

  /**
   * Adds an amount. If there is no answer, the sum tells whether it is in; if it isn't, it is sent once more, as the
   * connection is back by then.
   * An amount that the user sends again after a failure is always added, even if the sum has grown since: that can be
   * a colleague's amount, and ours would be lost if we took his for it. If both tries arrive, `check` finds out.
   */
  async add(adding: Adding, isAgain = false): Promise<Added> {
    const { name, amount, mark, send } = adding;
    const before = await this.expected(name);
    await mark(before);
    const outcome = await send();
    if (outcome.state === 'done') this.added(name, amount);
    if (outcome.state === 'done' || (outcome.state === 'unknown' && outcome.unsent)) return { outcome };
    // A refused amount isn't in, unless an earlier call can have added it. What the sum has grown by is then a
    // colleague's.
    const canBeIn = outcome.state === 'unknown' || systemMayResend || this.givenUp.has(name);
    const isRefused = outcome.state === 'refused';
    const isIn = canBeIn ? await this.has(name, before, amount, isRefused) : undefined;
    if (isIn) this.added(name, amount);
    if (isIn === false && outcome.state === 'unknown') {
      this.givenUp.set(name, Date.now());
      if (!this.sent.has(name)) this.sent.set(name, { amounts: [], should: Promise.resolve(before) });
      if (!isAgain) return this.add(adding, true);
    }
    // We don't know what is in by now, so the next amount starts from the sum as it is read then.
    if (isIn === undefined || isRefused) for (const sums of [this.due, this.past]) sums.delete(name);
    return { outcome, isIn, isUnsure: canBeIn && isIn === undefined };
  }

  /** To be called when something else has changed the sums, such as a deleted line: they are read again. */
  restart(): void {
    this.sent.clear();
    this.due.clear();
    this.past.clear();
  }

  /** Looks whether the network has doubled an amount. The sums are read again before the next amount is added. */
  check(): Promise<unknown> {
    this.past = new Map([...this.past, ...this.due]);
    this.due = new Map();
    // Where the network can't have sent an amount twice, there is nothing to look for: more than expected is a
    // colleague's.
    for (const name of this.sent.keys())
      if (!systemMayResend && !this.givenUp.has(name)) this.sent.delete(name);
    if (this.sent.size) this.checking = this.compare([...this.sent]).catch(() => {});
    return this.checking;
  }

  /**
   * Sums that can't be read now are compared at the next check, and so are those whose given-up calls can still
   * arrive.
   */
  private async compare(sent: [string, Sending][]): Promise<void> {
    const dues = await Promise.all(sent.map(([, { should }]) => should));
    // One that couldn't be read before may never be: it keeps nobody from comparing the others.
    const names = sent.flatMap(([name], at) => (dues[at] ? name : []));
    const sums = names.length ? await this.read(names) : new Map<string, Big>();
    for (const [at, [name, { amounts }]] of sums ? sent.entries() : []) {
      const due = dues[at];
      const more = due ? (sums!.get(name) ?? ZERO).minus(due) : ZERO;
      this.isShared ||= more.gt(0);
      // Amounts can be negative: a doubled correction takes away too much.
      const alike = sumOf(amounts.filter(one => one.gt(0) === more.gt(0)));
      const isDoubled = !more.eq(0) && more.abs().lte(alike.abs());
      if (!isDoubled && Date.now() - this.givenUp.get(name)! < LATE_MS) continue;
      this.sent.delete(name);
      this.givenUp.delete(name);
      if (isDoubled) this.tell(name, sumOf(amounts), more);
    }
  }
}
