import { Big } from '@/core/numbers';
import type { CallOutcome } from '@/core/webservice';
import { systemMayResend } from '@/platform/network';

/** Reads sums from the server by their names. Undefined if they can't be read now. */
type FetchSums = (names: readonly string[]) => Promise<ReadonlyMap<string, Big> | undefined>;

const ZERO = new Big(0);
const addUp = (quantities: readonly Big[]): Big => quantities.reduce((sum, one) => sum.plus(one), ZERO);
/** A slow server can still carry out a call so long after it was given up. */
const MAX_DELAY_MS = 60_000;

/** A quantity that the server adds to one of its sums. */
interface Addition {
  /** Name of the sum. */
  name: string;
  quantity: Big;
  /** Stores on the device what the sum was, before the quantity is sent. */
  notePending(sumBefore: Big | undefined): Promise<void>;
  /** Sends the quantity to the server. */
  send(): Promise<CallOutcome>;
}
interface SentAdditions {
  quantities: readonly Big[];
  /** The sum with these quantities. */
  expectedSum: Promise<Big | undefined>;
}
export interface AdditionResult {
  outcome: CallOutcome;
  /**
   * Whether the quantity is in the sum, if the answer doesn't tell: a refused one can be, by an earlier call. Undefined
   * if the sum doesn't tell either.
   */
  isAdded?: boolean;
  /** The quantity may be in the sum or not. */
  isUnsure?: boolean;
}

/**
 * Sends quantities that the server adds to a sum, such as counted pieces. Such calls can't be told from each other, so
 * the sum shows whether one without an answer was carried out, or one was carried out twice. Colleagues may add to the
 * same sums; what can't be explained is left to the user.
 */
export class AdditionSender {
  /** A colleague adds to the same sums, so growth by the right quantity can be his. */
  othersAddToo = false;
  /** What each sum should be by now. */
  private expectedSums = new Map<string, Promise<Big | undefined>>();
  private sumsAtLastCheck: typeof this.expectedSums = new Map();
  /** What was added to each sum since `checkForDoubled`. */
  private readonly sentSinceCheck = new Map<string, SentAdditions>();
  /** When the last call without an answer was given up, by sum. */
  private readonly unansweredAt = new Map<string, number>();
  private lastCheck: Promise<unknown> = Promise.resolve();

  /**
   * Prepares the sending; nothing is sent or read yet. `onDoubled` is called with a sum that has grown by more than was
   * sent, if the network can have sent a quantity twice; nothing is corrected by itself.
   */
  constructor(
    private readonly fetchSums: FetchSums,
    private readonly onDoubled: (name: string, sent: Big, surplus: Big) => void,
  ) {}

  /** Reads one sum from the server. Undefined if it can't be read now. */
  private fetchSum = async (name: string): Promise<Big | undefined> => {
    const sums = await this.fetchSums([name]);
    return sums && (sums.get(name) ?? ZERO);
  };

  /** Reads a sum, and notes whether a colleague has added to it since it was `earlierSum`. */
  private async fetchSumAgain(name: string, earlierSum?: Promise<Big | undefined>): Promise<Big | undefined> {
    const [now, before] = [await this.fetchSum(name), await earlierSum];
    this.othersAddToo ||= !!before && !!now?.gt(before);
    return now;
  }

  /**
   * Returns what a sum on the server, such as the counted pieces of a product, is before the next addition. Asks the
   * server only if that doesn't follow from what was sent. Undefined if it can't be read now; the user isn't told. Call
   * it early to save him the wait.
   */
  fetchExpectedSum(name: string): Promise<Big | undefined> {
    const earlierSum = this.sumsAtLastCheck.get(name);
    const expected =
      this.expectedSums.get(name) ?? this.lastCheck.then(() => this.fetchSumAgain(name, earlierSum));
    this.expectedSums.set(name, expected);
    return expected;
  }

  /**
   * Notes in memory that the server has added a quantity to a sum, so that a larger one is expected from now on. Sends
   * nothing. Does nothing if the sum isn't known.
   */
  private noteAdded(name: string, quantity: Big): void {
    const expected = this.expectedSums.get(name);
    if (!expected) return;
    const more = (sum: typeof expected) => sum.then(one => one?.plus(quantity));
    const { quantities = [], expectedSum = expected } = this.sentSinceCheck.get(name) ?? {};
    this.sentSinceCheck.set(name, { quantities: [...quantities, quantity], expectedSum: more(expectedSum) });
    this.expectedSums.set(name, more(expected));
  }

  /**
   * Reads a sum, and returns whether this quantity has been added since it was `sumBefore`: true if it has grown by
   * exactly that, false if it hasn't changed. Undefined if that can't be told: a sum is missing, it has changed by
   * another quantity, or a colleague adds to it as well. `isRefused`: the server has refused the quantity, so less
   * growth than that isn't from it.
   */
  async fetchWasAdded(
    name: string,
    sumBefore: Big | undefined,
    quantity: Big,
    isRefused = false,
  ): Promise<boolean | undefined> {
    const growth = sumBefore && (await this.fetchSum(name))?.minus(sumBefore);
    if (!growth) return undefined;
    if (growth.eq(0)) return false;
    const isExactly = growth.eq(quantity);
    this.othersAddToo ||= !isExactly;
    if (isRefused && growth.abs().lt(quantity.abs())) return false;
    return (isExactly && !this.othersAddToo) || undefined;
  }

  /**
   * Notes a quantity on the device and adds it to its sum on the server. Without an answer reads the sum, and sends the
   * quantity once more if it isn't in (not with `isRetry`). Shows and asks nothing. `outcome` is "done" if it is in;
   * else `isAdded` tells whether it is in all the same, and `isUnsure` that nobody knows.
   */
  async send(addition: Addition, isRetry = false): Promise<AdditionResult> {
    const { name, quantity, notePending, send } = addition;
    const before = await this.fetchExpectedSum(name);
    await notePending(before);
    const outcome = await send();
    if (outcome.state === 'done') this.noteAdded(name, quantity);
    if (outcome.state === 'done' || (outcome.state === 'unknown' && outcome.unsent)) return { outcome };
    // A refused quantity isn't in, unless an earlier call can have added it. Otherwise a colleague has changed the sum.
    const canBeIn = outcome.state === 'unknown' || systemMayResend || this.unansweredAt.has(name);
    const isRefused = outcome.state === 'refused';
    const isAdded = canBeIn ? await this.fetchWasAdded(name, before, quantity, isRefused) : undefined;
    if (isAdded) this.noteAdded(name, quantity);
    if (isAdded === false && outcome.state === 'unknown') {
      this.unansweredAt.set(name, Date.now());
      if (!this.sentSinceCheck.has(name))
        this.sentSinceCheck.set(name, { quantities: [], expectedSum: Promise.resolve(before) });
      if (!isRetry) return this.send(addition, true);
    }
    // What the sum should be is unknown now, so it is read again before the next addition.
    if (isAdded === undefined || isRefused)
      for (const sums of [this.expectedSums, this.sumsAtLastCheck]) sums.delete(name);
    return { outcome, isAdded, isUnsure: canBeIn && isAdded === undefined };
  }

  /**
   * Call it when the sums were changed in another way, such as by a deleted line. They are read again before the next
   * addition.
   */
  forgetSums(): void {
    this.sentSinceCheck.clear();
    this.expectedSums.clear();
    this.sumsAtLastCheck.clear();
  }

  /**
   * Reads sums again to which the network can have added a quantity twice, and calls `onDoubled` for each where it has.
   * Corrects and shows nothing itself. Never fails: what can't be read is checked the next time.
   */
  checkForDoubled(): Promise<unknown> {
    this.sumsAtLastCheck = new Map([...this.sumsAtLastCheck, ...this.expectedSums]);
    this.expectedSums = new Map();
    // Where the network can't have sent a call twice there is nothing to find: a colleague has added what is more than
    // expected.
    for (const name of this.sentSinceCheck.keys())
      if (!systemMayResend && !this.unansweredAt.has(name)) this.sentSinceCheck.delete(name);
    if (this.sentSinceCheck.size) this.lastCheck = this.compareSums([...this.sentSinceCheck]).catch(() => {});
    return this.lastCheck;
  }

  /**
   * Reads these sums from the server, compares them with what was sent, and calls `onDoubled` for those that are too
   * large by no more than was sent. Corrects nothing. Sums that can't be read now, or can still change by a late call,
   * stay for the next check.
   */
  private async compareSums(sent: [string, SentAdditions][]): Promise<void> {
    const expectedSums = await Promise.all(sent.map(([, { expectedSum }]) => expectedSum));
    // Without an expected value there is nothing to compare.
    const names = sent.flatMap(([name], at) => (expectedSums[at] ? name : []));
    const sums = names.length ? await this.fetchSums(names) : new Map<string, Big>();
    for (const [at, [name, { quantities }]] of sums ? sent.entries() : []) {
      const expected = expectedSums[at];
      const surplus = expected ? (sums!.get(name) ?? ZERO).minus(expected) : ZERO;
      this.othersAddToo ||= surplus.gt(0);
      // Quantities can be negative: a doubled correction takes away too much.
      const sameDirection = addUp(quantities.filter(one => one.gt(0) === surplus.gt(0)));
      const isDoubled = !surplus.eq(0) && surplus.abs().lte(sameDirection.abs());
      if (!isDoubled && Date.now() - this.unansweredAt.get(name)! < MAX_DELAY_MS) continue;
      this.sentSinceCheck.delete(name);
      this.unansweredAt.delete(name);
      if (isDoubled) this.onDoubled(name, addUp(quantities), surplus);
    }
  }
}
