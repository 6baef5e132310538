import { Big } from '@/core/numbers';
import type { CallOutcome } from '@/core/webservice';
import { systemMayResend } from '@/platform/network';

/** Sums on the server, by what they are of; undefined when they can't be read now. */
type FetchSums = (names: readonly string[]) => Promise<ReadonlyMap<string, Big> | undefined>;

const ZERO = new Big(0);
const addUp = (amounts: readonly Big[]): Big => amounts.reduce((sum, one) => sum.plus(one), ZERO);
/**
 * For so long a slow server can still carry out a call that we have given up, even if the amount was sent again
 * since.
 */
const MAX_DELAY_MS = 60_000;

interface Addition {
  name: string;
  amount: Big;
  /** Has the device remember what is there now, before more goes out. */
  notePending(sumBefore: Big | undefined): Promise<void>;
  send(): Promise<CallOutcome>;
}
interface SentAdditions {
  amounts: readonly Big[];
  /** What the sum should be with these amounts. */
  expectedSum: Promise<Big | undefined>;
}
export interface AdditionResult {
  outcome: CallOutcome;
  /**
   * Whether the amount is in, as the sum shows it where the answer doesn't. Even a refused amount can be in, by an
   * earlier call.
   */
  isAdded?: boolean;
  /** It can be in, and the sum doesn't tell. */
  isUnsure?: boolean;
}

/**
 * Amounts that add up on the server, where no call can be told from another: only the sum shows whether one was carried
 * out, and whether the network has made two of it. Others add there too, so it is read before the first call and after
 * the last, and what fits nothing is left to the user.
 */
export class AdditionSender {
  /** A colleague adds to the same sums. When a sum has grown by the right amount, that can be his doing. */
  othersAddToo = false;
  /** What each sum should be by now. */
  private expectedSums = new Map<string, Promise<Big | undefined>>();
  /** The same at the last check. */
  private sumsAtLastCheck: typeof this.expectedSums = new Map();
  /** What was added since the last check for doubled amounts. */
  private readonly sentSinceCheck = new Map<string, SentAdditions>();
  /** When the last call was given up. */
  private readonly unansweredAt = new Map<string, number>();
  private lastCheck: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly fetchSums: FetchSums,
    /** Hears of a sum that has grown by more than was sent, when the network can have sent an amount twice. */
    private readonly onDoubled: (name: string, sent: Big, surplus: Big) => void,
  ) {}

  private fetchSum = async (name: string): Promise<Big | undefined> => {
    const sums = await this.fetchSums([name]);
    return sums && (sums.get(name) ?? ZERO);
  };

  private async fetchSumAgain(name: string, earlierSum?: Promise<Big | undefined>): Promise<Big | undefined> {
    const [now, before] = [await this.fetchSum(name), await earlierSum];
    this.othersAddToo ||= !!before && !!now?.gt(before);
    return now;
  }

  /** What the sum should be before the next amount. Ask early: then it is read by the time it is needed. */
  fetchExpectedSum(name: string): Promise<Big | undefined> {
    const earlierSum = this.sumsAtLastCheck.get(name);
    const expected =
      this.expectedSums.get(name) ?? this.lastCheck.then(() => this.fetchSumAgain(name, earlierSum));
    this.expectedSums.set(name, expected);
    return expected;
  }

  private noteAdded(name: string, amount: Big): void {
    const expected = this.expectedSums.get(name);
    if (!expected) return;
    const more = (sum: typeof expected) => sum.then(one => one?.plus(amount));
    const { amounts = [], expectedSum = expected } = this.sentSinceCheck.get(name) ?? {};
    this.sentSinceCheck.set(name, { amounts: [...amounts, amount], expectedSum: more(expectedSum) });
    this.expectedSums.set(name, more(expected));
  }

  /**
   * Whether the sum has grown by this amount since `before`. Undefined: it can't be read, or a colleague may have
   * added it.
   */
  async wasAdded(
    name: string,
    sumBefore: Big | undefined,
    amount: Big,
    isRefused = false,
  ): Promise<boolean | undefined> {
    const growth = sumBefore && (await this.fetchSum(name))?.minus(sumBefore);
    if (!growth) return undefined;
    if (growth.eq(0)) return false;
    const isExactly = growth.eq(amount);
    this.othersAddToo ||= !isExactly;
    // What was refused is in as a whole, or not at all.
    if (isRefused && growth.abs().lt(amount.abs())) return false;
    return (isExactly && !this.othersAddToo) || undefined;
  }

  /**
   * Adds an amount. If there is no answer, the sum tells whether it is in; if it isn't, it is sent once more, as the
   * connection is back by then.
   * An amount that the user sends again after a failure is always added, even if the sum has grown since: that can be
   * a colleague's amount, and ours would be lost if we took his for it. If both tries arrive, `check` finds out.
   */
  async send(addition: Addition, isRetry = false): Promise<AdditionResult> {
    const { name, amount, notePending, send } = addition;
    const before = await this.fetchExpectedSum(name);
    await notePending(before);
    const outcome = await send();
    if (outcome.state === 'done') this.noteAdded(name, amount);
    if (outcome.state === 'done' || (outcome.state === 'unknown' && outcome.unsent)) return { outcome };
    // A refused amount isn't in, unless an earlier call can have added it. What the sum has grown by is then a
    // colleague's.
    const canBeIn = outcome.state === 'unknown' || systemMayResend || this.unansweredAt.has(name);
    const isRefused = outcome.state === 'refused';
    const isAdded = canBeIn ? await this.wasAdded(name, before, amount, isRefused) : undefined;
    if (isAdded) this.noteAdded(name, amount);
    if (isAdded === false && outcome.state === 'unknown') {
      this.unansweredAt.set(name, Date.now());
      if (!this.sentSinceCheck.has(name))
        this.sentSinceCheck.set(name, { amounts: [], expectedSum: Promise.resolve(before) });
      if (!isRetry) return this.send(addition, true);
    }
    // We don't know what is in by now, so the next amount starts from the sum as it is read then.
    if (isAdded === undefined || isRefused)
      for (const sums of [this.expectedSums, this.sumsAtLastCheck]) sums.delete(name);
    return { outcome, isAdded, isUnsure: canBeIn && isAdded === undefined };
  }

  /** To be called when something else has changed the sums, such as a deleted line: they are read again. */
  forgetSums(): void {
    this.sentSinceCheck.clear();
    this.expectedSums.clear();
    this.sumsAtLastCheck.clear();
  }

  /** Looks whether the network has doubled an amount. The sums are read again before the next amount is added. */
  checkForDoubled(): Promise<unknown> {
    this.sumsAtLastCheck = new Map([...this.sumsAtLastCheck, ...this.expectedSums]);
    this.expectedSums = new Map();
    // Where the network can't have sent an amount twice, there is nothing to look for: more than expected is a
    // colleague's.
    for (const name of this.sentSinceCheck.keys())
      if (!systemMayResend && !this.unansweredAt.has(name)) this.sentSinceCheck.delete(name);
    if (this.sentSinceCheck.size) this.lastCheck = this.compareSums([...this.sentSinceCheck]).catch(() => {});
    return this.lastCheck;
  }

  /**
   * Sums that can't be read now are compared at the next check, and so are those whose given-up calls can still
   * arrive.
   */
  private async compareSums(sent: [string, SentAdditions][]): Promise<void> {
    const expectedSums = await Promise.all(sent.map(([, { expectedSum }]) => expectedSum));
    // One that couldn't be read before may never be: it keeps nobody from comparing the others.
    const names = sent.flatMap(([name], at) => (expectedSums[at] ? name : []));
    const sums = names.length ? await this.fetchSums(names) : new Map<string, Big>();
    for (const [at, [name, { amounts }]] of sums ? sent.entries() : []) {
      const expected = expectedSums[at];
      const surplus = expected ? (sums!.get(name) ?? ZERO).minus(expected) : ZERO;
      this.othersAddToo ||= surplus.gt(0);
      // Amounts can be negative: a doubled correction takes away too much.
      const sameDirection = addUp(amounts.filter(one => one.gt(0) === surplus.gt(0)));
      const isDoubled = !surplus.eq(0) && surplus.abs().lte(sameDirection.abs());
      if (!isDoubled && Date.now() - this.unansweredAt.get(name)! < MAX_DELAY_MS) continue;
      this.sentSinceCheck.delete(name);
      this.unansweredAt.delete(name);
      if (isDoubled) this.onDoubled(name, addUp(amounts), surplus);
    }
  }
}
