import { connection } from '@/core/connection';
import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { formatNumber, isRetailBarcode, toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import { nextTimestamp } from '@/core/timestamp';
import { translate } from '@/core/translate';
import { type CallOutcome, failureReason, webservice } from '@/core/webservice';
import { playBeep, playErrorSound } from '@/platform/sound';
import { findQuantityInLabel, LabelQuantities, type LabelWithQuantity } from './labelQuantities';
import { isUnusuallyLarge, rememberAsConfirmed } from './largeQuantities';
import { isBeforeFirstCode, type LastCode, NextQuantity } from './numberOwner';
import { scanTransport } from './scanCalls';
import { BARCODE_MODE, RANGE_MODE, SERVICE_CODE_KIND } from './scanModes';

/** What is sent to the server for a code. Stored in drafts. */
export interface ScanEntry {
  /** The code. */
  no?: string;
  /** The quantity, as text, if somebody gave it one. Who stores the code decides what it counts otherwise. */
  miktar?: string;
  /** Set if this entry changes the quantity of a code that was stored before. */
  corrects?: ScanLogEntry;
  /**
   * Only for a typed quantity, if no further digit follows: behind a label with a quantity in itself it can also be the
   * number of labels. The user is asked before it counts.
   */
  mayCountLabels?: boolean;
  /** Only for a typed quantity: id of the code that it belongs to. */
  behind?: number;
  /**
   * `miktar` counts as it stands, such as for a code that was read so often: the user isn't asked whether it counts
   * labels.
   */
  listed?: boolean;
  [more: string]: unknown;
}

/**
 * What is sent for a range of serials. `check_digit`: they end in one; `sonhaneolustur`: the server computes it. Stored in
 * drafts.
 */
export type SerialRange = { start: string; end: string; check_digit: boolean; sonhaneolustur: boolean };

/** A code that isn't stored on the server yet. Kept in drafts, so its fields keep their names. */
export interface QueuedCode<Kind extends string = string> {
  /** Timestamp of the reading, unique within the queue. */
  readonly id: number;
  /** The `codeKind` of its mode. */
  readonly kind: Kind;
  readonly entry: ScanEntry;
  /**
   * `typed`: a changed quantity whose next digit may still come. `failed` codes stay until the user sends or removes
   * them.
   */
  readonly state: 'typed' | 'waiting' | 'sending' | 'failed';
  /** Why it failed, if known. */
  readonly reason?: string;
  /** It was sent without an answer and may be stored. The user has to check that before it is sent again. */
  readonly unsure?: boolean;
  /** Failed only because there was no connection; sent again by itself once there is one. */
  readonly unsent?: boolean;
  /** The user has gone on without it; only he sends it again. */
  readonly leftOut?: boolean;
  /** Its quantity is unusually large, and isn't sent before the user has confirmed it. */
  readonly asks?: boolean;
  /** Description to show in place of code and quantity. */
  readonly text?: string;
  /** The server has stored a part of it, so it can't be sent again. `reason` names the rest. */
  readonly partly?: boolean;
  /** Quantity that the user has typed for it before it was stored. */
  readonly meant?: string;
  /** What it would have got without `meant`, if its sender has stored it with that. */
  readonly ownQuantity?: string;
  /** Adds goods that weren't scanned, in place of the queue's sender. The queue's drafts don't contain such codes. */
  readonly add?: () => Promise<void>;
}

/**
 * Why a code wasn't stored. `isLoginLost`: only because the login had ended; the code is sent again after the next
 * login.
 */
export type ScanFailure = Pick<QueuedCode, 'reason' | 'unsure' | 'unsent' | 'text'> & {
  isLoginLost?: boolean;
};

/**
 * Returns the failure of a code that was only looked up, not stored. Without an answer it counts as unsent, so that it
 * is repeated once there is a connection.
 */
export const lookupFailure = (outcome: CallOutcome): ScanFailure =>
  outcome.state === 'refused'
    ? { reason: failureReason(outcome), isLoginLost: outcome.isLoginLost }
    : { unsent: outcome.state === 'unknown' };

/** Sends one code to the server. Returns true if it is stored, else false, the reason, or a `ScanFailure`. */
type SendScan<Kind extends string = string> = (
  kind: Kind,
  entries: ScanEntry[],
  /** When it was read. */
  scannedAt: number,
) => Promise<boolean | string | ScanFailure>;

/** What the log shows of a scanned code. */
export interface ScanLogText {
  /** Mostly the product's name. */
  name: string;
  amount?: string;
  unit?: string;
  /** What one label adds, if it has a weight or quantity in itself: "3" for a bag of 3 kg. */
  perLabel?: string;
  /** The number that was typed for the label, if that was scanned before the counted code, such as a lot. */
  typedForLabel?: string;
  /** Distinguishes codes of the same name: the code itself, a lot, a shelf. */
  detail?: string;
  /** The code as it was read. If it is read again, the log shows `name` before the server has answered. */
  code?: string;
  /** What the queue's owner needs to correct the quantity. Undefined: it can't be corrected. */
  of?: unknown;
}
export interface ScanLogEntry extends ScanLogText {
  readonly id: number;
  /** Id of the code that has led to this entry. */
  readonly scan?: number;
  /** What the code has added by itself, before the user has typed another quantity behind it. */
  readonly ownAmount?: string;
  /** A warning, not a scanned code. */
  readonly isRemark?: true;
  /** The code or its new quantity isn't stored yet. */
  readonly isComing?: boolean;
}

/** The quantity that the user is typing for the last code. */
interface TypedQuantity {
  text: string;
  /** Id of the queued code or the log entry that it is for. */
  scanId: number;
  /** Quantity that counts again if all digits are deleted; undefined: the one that the code brings. */
  previousQuantity?: string;
}

/** `reason` of a code that the user didn't want to add when he was asked. */
export const DECLINED = 'Eklemekten vazgeçtiniz.';

const TYPING_PAUSE_MS = 2000;

const isOnline = (): boolean => !connection.get().connectionLostFlag;

/** Older entries are dropped from the log. */
const MAX_LOG_ENTRIES = 500;

/** Returns the code as text; a range as "first – last". */
export const codeTextOf = ({ entry }: Pick<QueuedCode, 'entry'>): string =>
  String(entry.no ?? `${entry.start} – ${entry.end}`);

/**
 * Returns the text that the list of failed codes shows: the code with its quantity, or the description given by its
 * sender.
 */
export const describeCode = (scan: QueuedCode): string =>
  (!scan.meant && scan.text) || `${codeTextOf(scan)} × ${formatNumber(scan.meant ?? scan.entry.miktar ?? 1)}`;

/** Codes of these kinds stand for one piece if nobody gives them a quantity. */
const COUNTED_KINDS: readonly string[] = [BARCODE_MODE.codeKind, SERVICE_CODE_KIND];

/** Returns whether a code can stand for several pieces: a barcode, service or lot, not a serial. */
const canHaveQuantity = ({ kind, entry }: QueuedCode): boolean =>
  COUNTED_KINDS.includes(kind) || entry.turu === 'L' || isRetailBarcode(entry.no ?? '');

type ReadCode = Pick<QueuedCode, 'kind' | 'entry'>;

/**
 * Returns whether two codes have the same text but were read in different modes, such as a serial read as a
 * barcode.
 */
const isSameCodeOfOtherKind = (a: ReadCode, b: ReadCode): boolean =>
  codeTextOf(a) === codeTextOf(b) && (a.kind !== b.kind || a.entry.turu !== b.entry.turu);

const isCorrectionOf = (logEntry: ScanLogEntry, { entry }: QueuedCode): boolean =>
  entry.corrects?.id === logEntry.id;

/**
 * Holds the codes scanned into one record and sends them one after the other. A failed code plays a sound and stays,
 * while the others go on; one that failed for lack of a connection or login is sent again once it is back. A quantity
 * above 1000, and above all that the user has confirmed since the app was started, counts as failed until he confirms
 * it with `retry`. Belongs to the open record, not to the component that shows it.
 */
export class ScanQueue<Kind extends string = string> implements LastCode {
  /** Codes that aren't stored on the server yet, oldest first. */
  readonly codes = new Observable<readonly QueuedCode<Kind>[]>([]);
  /** What has been stored, newest first, with remarks between. */
  readonly log = new Observable<readonly ScanLogEntry[]>([]);
  /** Another queue can go on with it, such as that of a record which was still opening. */
  nextQuantity = new NextQuantity();
  /** The record can have codes from earlier visits, which `log` doesn't have. */
  hasUnseenCodes = false;
  /** Key of the mode or barcode definition that the user has chosen for this record's codes. */
  readonly chosenMode = new Observable<string | undefined>(undefined);
  /** The range of serials that stands in the fields for it. It becomes one of the `codes` when the user goes on. */
  readonly serialRange = new Observable<SerialRange>({
    start: '',
    end: '',
    check_digit: false,
    sonhaneolustur: false,
  });
  /** Undefined while no quantity is being typed on the keys beside the last code. */
  readonly typedQuantity = new Observable<TypedQuantity | undefined>(undefined);
  private typingTimer?: ReturnType<typeof setTimeout>;
  readonly labelQuantities = new LabelQuantities();
  /**
   * Set it if the log's entries have no `perLabel`, as only the server knows it. Returns an entry's label if that has a quantity
   * in itself; the promise can reject, with a text to show.
   */
  fetchLabel?: (of: unknown) => Promise<LabelWithQuantity | undefined>;
  /** Id of the code that was read last, or of the log entry that the user sees as the last one. 0 if none was read. */
  lastScanId = 0;
  /** See `LastCode`. */
  lastReadingId = 0;
  private sendingId?: number;
  private sending?: Promise<void>;
  private waitingForConnection?: Promise<void>;
  private isPaused = false;

  /** `playsSound`: a stored code plays a sound, too. */
  constructor(
    private readonly send: SendScan<Kind>,
    private readonly playsSound = false,
  ) {}

  /**
   * Adds a code, to be sent in the background after those before it. One with an unusually large quantity counts as
   * failed until the user confirms it by `retry`. `id`: if it was read before, such as a product that he had to confirm.
   */
  add(kind: Kind, entry: ScanEntry, id = nextTimestamp()): void {
    this.append(this.withSendState({ id, kind, entry, state: 'waiting' }));
  }

  /**
   * Call it when goods are in hand that don't go through this queue, such as from a list: they count as the code that is read
   * now. Returns its id.
   */
  noteGoodsWithoutCode(): number {
    this.noteReading(nextTimestamp());
    return this.lastScanId;
  }

  private noteReading(id: number): void {
    this.lastScanId = Math.max(this.lastScanId, id);
    this.lastReadingId = nextTimestamp();
  }

  /**
   * Runs `add`, which adds goods that the user has chosen without a scan, after the codes before them, and returns its
   * result. They count as a code that is read now: a quantity typed from now on belongs to the last entry that `add`
   * writes into the log. `entry`: what is shown until then. `add` gets the time of this call;
   * its error comes back from here.
   */
  async addWithoutScan<T>(kind: Kind, entry: ScanEntry, add: (chosenAt: number) => Promise<T>): Promise<T> {
    const id = nextTimestamp();
    const adding = new Promise<T>((resolve, reject) =>
      this.append({ id, kind, entry, state: 'waiting', add: () => add(id).then(resolve, reject) }),
    );
    await Promise.allSettled([adding]);
    await this.codes.until(() => !this.findCode(id));
    return adding;
  }

  /**
   * Puts a code at the end, as the newest one, and starts sending. Ends the typing of the last one's quantity. A quantity in
   * the queue belongs to the code before it, which stays the last one.
   */
  private append(scan: QueuedCode<Kind>): void {
    this.finishTyping();
    if (scan.entry.behind === undefined) this.noteReading(scan.id);
    this.codes.set([...this.codes.get(), scan]);
    this.startSending();
  }

  /**
   * Call it when products are taken over from a list that has shown the quantity for the next code beside the first of
   * them: it no longer waits.
   */
  useNextQuantity(): void {
    const { nextQuantity, lastCodeState } = this;
    if (!nextQuantity.value.get()) return;
    if (isBeforeFirstCode(lastCodeState)) nextQuantity.noteTypedFirst();
    nextQuantity.value.set('');
  }

  /**
   * Puts codes of a stored draft before the present ones and sends them in the background. Those that had failed, or whose
   * quantity is unusually large, aren't sent before `retry`. They keep their ids if the draft has these.
   */
  restore(codes: readonly (Omit<QueuedCode<Kind>, 'id'> & { id?: number })[]): void {
    const scans = codes.map(one => {
      const scan = { ...one, id: one.id ?? nextTimestamp() };
      return scan.state === 'failed' ? scan : this.withSendState(scan);
    });
    this.codes.set([...scans, ...this.codes.get()]);
    this.startSending();
  }

  /** Sends no further code until `resume`. A call under way is finished. */
  pause(): void {
    this.isPaused = true;
  }

  resume(): void {
    this.isPaused = false;
    this.startSending();
  }

  /**
   * Sends a failed code again in the background; does nothing for others. If it had failed for its large quantity, this
   * counts as the user's confirmation: he isn't asked.
   */
  retry(id: number): void {
    const scan = this.findCode(id);
    if (scan?.state !== 'failed') return;
    if (scan.asks) rememberAsConfirmed(scan.entry.miktar);
    this.updateCode(id, {
      state: 'waiting',
      reason: undefined,
      unsure: undefined,
      leftOut: undefined,
      asks: undefined,
      text: undefined,
    });
    this.startSending();
  }

  /** Marks codes as failed and left out: only `retry` and `retryAll` send them again. */
  leaveOut(codes: readonly QueuedCode<Kind>[]): void {
    for (const { id } of codes) this.updateCode(id, { state: 'failed', leftOut: true });
  }

  /** Returns the failed codes that can be sent again without a decision of the user about each. */
  get retryableCodes(): readonly QueuedCode<Kind>[] {
    return this.failedCodes.filter(scan => !scan.unsure && !scan.asks && !scan.partly);
  }

  /** Sends all `retryableCodes` again. */
  retryAll(): void {
    for (const { id } of this.retryableCodes) this.retry(id);
  }

  /**
   * Gives a quantity to the code that follows the one being sent, or else to the next one that the user reads. Does
   * nothing if he has typed another quantity for that.
   */
  giveToNextCode(quantity: string): void {
    const next = this.codes
      .get()
      .find(({ id, state, entry }) => id > this.sendingId! && state === 'waiting' && !entry.corrects);
    if (!next) this.nextQuantity.setIfEmpty(quantity);
    // Changed in place, because a sender that has the entry already reads it when its turn comes.
    else if (next.entry.behind === undefined) next.entry.miktar ??= quantity;
  }

  /**
   * Returns the quantity that the user has typed for a queued code. Its sender has to store it with the code, in place of
   * `ownQuantity`, which the code gets again if he takes the typed one back. Undefined if there is none, or if it isn't above 0
   * or has to be confirmed: such a one is sent after the code.
   */
  readonly takeTypedQuantity = (entry: ScanEntry, ownQuantity: string): string | undefined => {
    const { id = 0, meant } = this.codes.get().find(scan => scan.entry === entry) ?? {};
    if (!toBigOrZero(meant).gt(0) || isUnusuallyLarge(meant)) return undefined;
    this.updateCode(id, { ownQuantity });
    return meant;
  };

  /**
   * Gives a failed code the quantity that was typed for it, and returns a function that takes this back. Undefined, without
   * a change, if the code hasn't failed, or may be stored.
   */
  giveToFailedCode(id: number, miktar: string | undefined): (() => void) | undefined {
    const scan = this.findCode(id);
    if (scan?.state !== 'failed' || scan.unsure || scan.partly) return undefined;
    const { entry } = scan;
    // A new entry, as its sender has the old quantity for the old one.
    this.updateCode(id, { entry: { ...entry, miktar }, text: undefined });
    return () => void this.giveToFailedCode(id, entry.miktar);
  }

  /**
   * Returns the quantity that the user has typed for a queued code since it was read, and forgets it: the caller has to see to it
   * that the right goods get it. Undefined if there is none.
   */
  removeTypedQuantity(id: number): string | undefined {
    const meant = this.findCode(id)?.meant;
    this.updateCode(id, { meant: undefined });
    return meant;
  }

  /** Finds the same code if it was refused in another mode, with the quantity that it had. */
  findRefused(kind: Kind, entry: ScanEntry): { scan: QueuedCode<Kind>; quantity?: string } | undefined {
    const scan = this.retryableCodes.find(one => !one.unsent && isSameCodeOfOtherKind(one, { kind, entry }));
    return scan && { scan, quantity: scan.meant ?? scan.entry.miktar };
  }

  /**
   * Call it when codes were stored, also past the queue. Those of them that the user had declined before, such as a lot with
   * another quantity, are no longer missing.
   */
  forgetDeclined(stored: readonly ScanEntry[]): void {
    for (const scan of this.failedCodes)
      if (scan.reason === DECLINED && stored.some(({ no }) => no === scan.entry.no)) this.remove(scan.id);
  }

  /** The range of serials that stands in its fields, complete or not. Undefined if both are empty. */
  get unfinishedRange(): SerialRange | undefined {
    const range = this.serialRange.get();
    return range.start || range.end ? range : undefined;
  }

  /** Puts the range of a stored draft back into its fields, and chooses the mode that shows them. */
  restoreRange(range: SerialRange): void {
    this.serialRange.set(range);
    this.chosenMode.set(RANGE_MODE.key);
  }

  /** Takes a code out of the queue, unless it is being sent. */
  remove(id: number): void {
    this.codes.set(this.codes.get().filter(scan => scan.id !== id || scan.state === 'sending'));
    if (this.typedQuantity.get()?.scanId === id) this.typedQuantity.set(undefined);
    this.startSending();
  }

  /** Whether codes wait for their turn or an answer. */
  get isReading(): boolean {
    return this.codes.get().some(({ state }) => state !== 'failed');
  }

  /** The code that was read last, as long as it isn't stored. */
  get queuedLastCode(): QueuedCode<Kind> | undefined {
    return this.findCode(this.lastScanId);
  }

  /** Whether the code that was read last is in the queue or the log. The user can have removed it. */
  get hasLastCode(): boolean {
    return !!(this.queuedLastCode ?? this.findLogEntry(this.lastScanId));
  }

  get failedCodes(): readonly QueuedCode<Kind>[] {
    return this.codes.get().filter(scan => scan.state === 'failed');
  }

  /**
   * Returns what the screen shows of the code that was scanned last: name, quantity and unit. Made of the code itself
   * as long as it is queued or has failed; later with the quantity of a correction, unless that has failed. If the user has
   * removed it, the newest stored one. Undefined if there is none.
   */
  get lastScan(): ScanLogEntry | undefined {
    const id = this.typedQuantity.get()?.scanId ?? this.lastScanId;
    const scan = this.findCode(id);
    if (scan) {
      const no = codeTextOf(scan);
      const { name, detail, unit } = this.log.get().find(one => one.code === no) ?? { name: no };
      // A lot without a quantity can take all that is left. A quantity can still be typed for it.
      const usualQuantity = COUNTED_KINDS.includes(scan.kind) ? '1' : '';
      // A quantity in the queue is shown with its code.
      const queuedQuantity = this.codes.get().findLast(({ entry }) => entry.behind === id)?.entry.no;
      const enteredQuantity = queuedQuantity ?? scan.meant ?? scan.entry.miktar;
      const amount = canHaveQuantity(scan) ? (enteredQuantity ?? usualQuantity) : undefined;
      return { id, scan: id, name, detail, unit, amount, of: scan, isComing: true };
    }
    const logEntry = this.findLogEntry(id);
    return logEntry ? this.withCorrection(logEntry) : this.newestStored;
  }

  /** The goods that were stored last, as `lastScan` has them. Undefined if there are none. */
  private get newestStored(): ScanLogEntry | undefined {
    const newest = this.log.get().find(one => !one.isRemark);
    return newest && this.withCorrection(newest);
  }

  /** Returns a log entry with the quantity of a correction that is queued, unless that has failed. */
  private withCorrection(logEntry: ScanLogEntry): ScanLogEntry {
    const correction = this.codes.get().findLast(one => isCorrectionOf(logEntry, one));
    const hasFailed = correction?.state === 'failed';
    return {
      ...logEntry,
      isComing: !!correction,
      ...(correction && !hasFailed && { amount: correction.entry.miktar }),
    };
  }

  hasFailed = (id = this.lastScanId): boolean => this.findCode(id)?.state === 'failed';

  /** Whether a number that is typed now can be the last code's quantity. See `NumberSituation`. */
  get lastCodeState(): LastCode['lastCodeState'] {
    const { lastScan, lastScanId } = this;
    if (!lastScan && !lastScanId) return this.hasUnseenCodes ? 'unseen' : 'none';
    if (lastScanId > 0 && !this.hasLastCode && lastScan?.of !== undefined) return 'removed';
    return lastScan?.amount === undefined || lastScan.of === undefined ? 'done' : 'open';
  }

  /**
   * Sets the last code's quantity, and sends it in the background, at once or after that code. Returns a function that gives
   * the code its earlier quantity back.
   */
  setLastQuantity(quantity: string): () => void {
    this.finishTyping();
    return this.replaceQuantityOf(this.lastScan!, quantity);
  }

  /**
   * Sets the quantity of the goods that were stored last, before all codes that wait, and returns a function that gives them
   * their earlier quantity back. Undefined, without a change, if their quantity can't be corrected.
   */
  setNewestStoredQuantity(quantity: string): (() => void) | undefined {
    const { newestStored: newest } = this;
    if (newest?.of === undefined || newest.amount === undefined) return undefined;
    return this.replaceQuantityOf(newest, quantity, { sendsFirst: true });
  }

  /** Sets a typed quantity in place of the present one, and returns a function that brings that back. */
  private replaceQuantityOf(
    scanned: ScanLogEntry,
    quantity: string,
    options: { sendsFirst?: boolean } = {},
  ): () => void {
    const scan = this.findCode(scanned.id);
    const before = scan ? scan.meant : scanned.amount;
    // It was typed, too, and hasn't had its turn.
    const isTyped = this.codes.get().some(one => isCorrectionOf(scanned, one) && one.entry.mayCountLabels);
    this.setQuantityOf(scanned, quantity, { ...options, isTyped: true });
    // The code can have been stored since, with what it brings itself.
    return () => this.setQuantityOf(scanned, before ?? this.findLogEntry(scanned.id)?.ownAmount, { isTyped });
  }

  /**
   * Sets the last code's quantity while the user types it; it is sent after a pause of two seconds. An empty text
   * brings back the previous one. Does nothing if nothing was scanned. Tells the user if this code's quantity can't be
   * changed.
   */
  typeQuantity(text: string): void {
    const { lastScan } = this;
    if (!lastScan) return;
    const scan = this.findCode(lastScan.id);
    const { previousQuantity } = this.typedQuantity.get() ?? {
      previousQuantity: scan ? scan.meant : lastScan.amount,
    };
    this.typedQuantity.set(text ? { text, scanId: lastScan.id, previousQuantity } : undefined);
    clearTimeout(this.typingTimer);
    this.typingTimer = setTimeout(() => this.sendTypedQuantity(), TYPING_PAUSE_MS);
    this.setQuantityOf(lastScan, text || previousQuantity, { isTyped: !!text });
  }

  /** Whether the next digit belongs to the typed quantity. After a pause it begins a new one, but not after "1,". */
  get isTypingQuantity(): boolean {
    return this.typingTimer !== undefined || !!this.typedQuantity.get()?.text.endsWith('.');
  }

  /** Ends the typing of a quantity, and sends it without waiting for a pause. */
  finishTyping(): void {
    this.sendTypedQuantity();
    this.typedQuantity.set(undefined);
  }

  /** Changes the quantity of a scanned code and sends the change. Tells the user if this one can't be changed. */
  correctQuantity(logEntry: ScanLogEntry, quantity: string): void {
    this.finishTyping();
    this.setQuantityOf(logEntry, quantity);
  }

  /**
   * Sends the quantity that waits for further digits, if there is one, in the background. What is typed from now on begins a
   * new one.
   */
  private sendTypedQuantity(): void {
    clearTimeout(this.typingTimer);
    this.typingTimer = undefined;
    const scans = this.codes.get();
    if (scans.some(({ state }) => state === 'typed'))
      this.codes.set(scans.map(scan => (scan.state === 'typed' ? this.withSendState(scan) : scan)));
    this.startSending();
  }

  /**
   * Sets the quantity of a scanned code, in place of the present one. If the code is still queued, the quantity is
   * noted there and sent after it. If it is stored, queues a correction, which replaces an earlier one that isn't sent yet,
   * unless the quantity is the same or undefined; with `sendsFirst` before all other codes. Tells the user if this one
   * can't be changed. `isTyped`: after a label with a quantity in itself it can also be the number of labels.
   */
  private setQuantityOf(
    { id, name }: Pick<ScanLogEntry, 'id' | 'name'>,
    quantity: string | undefined,
    { isTyped = false, sendsFirst = false } = {},
  ): void {
    if (this.findCode(id)) {
      this.updateCode(id, { meant: quantity });
      return;
    }
    const logEntry = this.findLogEntry(id);
    const hasCorrection = logEntry && this.codes.get().some(scan => isCorrectionOf(logEntry, scan));
    const mayCountLabels = isTyped && !!(logEntry?.perLabel || this.fetchLabel);
    const isUnchanged = quantity === logEntry?.amount && !hasCorrection && !mayCountLabels;
    if (quantity === undefined || isUnchanged) return;
    if (logEntry?.of === undefined) {
      infoPanel.updatePanel(`${name}: ${translate._('Miktarı değiştirilemez.')}`, 'Warning');
      void playErrorSound();
      return;
    }
    const entry = {
      no: logEntry.name,
      miktar: quantity,
      corrects: logEntry,
      ...(mayCountLabels && { mayCountLabels }),
    };
    const scan: QueuedCode<Kind> = {
      id: nextTimestamp(),
      kind: BARCODE_MODE.codeKind as Kind,
      entry,
      state: 'typed',
    };
    const isTyping = this.isTypingQuantity && this.typedQuantity.get()?.scanId === logEntry.id;
    const otherCodes = this.codesWithoutCorrectionsOf(logEntry);
    this.codes.set(
      otherCodes.toSpliced(sendsFirst ? 0 : otherCodes.length, 0, isTyping ? scan : this.withSendState(scan)),
    );
    this.startSending();
  }

  /** Returns the code as waiting or, with a sound, as failed if its quantity is unusually large. */
  private withSendState(scan: QueuedCode<Kind>): QueuedCode<Kind> {
    if (!isUnusuallyLarge(scan.entry.miktar)) return { ...scan, state: 'waiting' };
    void playErrorSound();
    return { ...scan, state: 'failed', asks: true };
  }

  private findCode(id: number | undefined): QueuedCode<Kind> | undefined {
    return this.codes.get().find(scan => scan.id === id);
  }

  /** Finds a log entry by its own id, or by that of the code that has led to it. */
  private findLogEntry(id: number): ScanLogEntry | undefined {
    const entries = this.log.get();
    return entries.find(one => one.id === id) ?? entries.find(one => one.scan === id);
  }

  /**
   * Returns the queue without earlier corrections of this entry, which a newer one replaces. Keeps those that are being
   * sent or may be stored.
   */
  private codesWithoutCorrectionsOf(logEntry: ScanLogEntry): readonly QueuedCode<Kind>[] {
    return this.codes
      .get()
      .filter(scan => !isCorrectionOf(logEntry, scan) || scan.state === 'sending' || scan.unsure);
  }

  /**
   * Adds an entry to the log on the screen, as the newest, and returns its id. If `id` is that of an entry, changes
   * only the given fields of that one instead. Sends nothing. `scan`: the code that has led to it, if that isn't the
   * one being sent.
   */
  writeLog(text: Partial<ScanLogText & Pick<ScanLogEntry, 'scan'>>, id = nextTimestamp()): number {
    const entries = this.log.get();
    const before = entries.find(one => one.id === id);
    const scan = this.findCode(this.sendingId);
    // The text can also be that of a product before, as on shelves.
    const perLabel = scan && text.code === scan.entry.no && findQuantityInLabel(scan.entry, text.amount);
    const ownAmount = scan?.ownQuantity ?? text.amount;
    const now = {
      ...(before ?? { name: '', scan: this.sendingId, ownAmount, ...(perLabel && { perLabel }) }),
      ...text,
      id,
    };
    this.log.set(
      before ? entries.map(one => (one === before ? now : one)) : [now, ...entries].slice(0, MAX_LOG_ENTRIES),
    );
    // Waiting corrections start from the new entry, also if they are restored from a draft.
    for (const { entry } of this.codes.get()) if (entry.corrects?.id === id) entry.corrects = now;
    return id;
  }

  /** Adds a warning to the log, below the newest entry. It replaces an earlier one of the same name. */
  addRemark(name: string, detail: string): void {
    const entries = this.log.get().filter(one => !one.isRemark || one.name !== name);
    this.log.set(entries.toSpliced(1, 0, { id: nextTimestamp(), name, detail, isRemark: true }));
  }

  /**
   * Waits until every code is stored or has failed, without a message; `failedCodes` tells which have. Before that,
   * sends a quantity that is being typed, and tries codes again that failed without a connection.
   */
  async waitUntilSent(): Promise<void> {
    this.finishTyping();
    if (this.unsentCodes.length) await webservice.pingWs();
    if (isOnline()) for (const { id } of this.unsentCodes) this.retry(id);
    while (this.sending) await this.sending;
  }

  private updateCode(id: number, changes: Partial<QueuedCode<Kind>>): void {
    this.codes.set(this.codes.get().map(scan => (scan.id === id ? { ...scan, ...changes } : scan)));
  }

  /** Sends all waiting codes in the background, not the failed ones, unless that is under way or the queue is paused. */
  private startSending(): void {
    this.sending ??= this.sendAll().finally(() => {
      this.sending = undefined;
      // A code may have been added just as the last one was done.
      if (this.nextToSend) this.startSending();
    });
  }

  private canSend = ({ state, entry: { corrects } }: QueuedCode): boolean => {
    // The difference to send is only known once it is clear whether an earlier correction is stored.
    const isUnclear = corrects && this.codes.get().some(one => one.unsure && isCorrectionOf(corrects, one));
    return !this.isPaused && state === 'waiting' && !isUnclear;
  };

  private get nextToSend(): QueuedCode<Kind> | undefined {
    return this.codes.get().find(this.canSend);
  }

  /**
   * Waits until the codes that were read up to this time are stored or have failed. Sends nothing itself. Returns
   * undefined if there is nothing to wait for; codes that a paused queue holds back don't count.
   */
  waitForCodesBefore(time: number): Promise<void> | undefined {
    const areOlderCodesDone = () => {
      // Newer corrections don't count, as older codes can follow them in the queue.
      const scans = this.codes.get().filter(({ id, entry }) => id <= time || !entry.corrects);
      const first = scans.find(({ state }) => state === 'sending') ?? scans.find(this.canSend);
      return !first || first.id > time;
    };
    return areOlderCodesDone() ? undefined : this.codes.until(areOlderCodesDone);
  }

  /**
   * Sends waiting codes one after the other until none is left. One that can't be stored stays as failed, and the others go
   * on; without a connection or login it is sent again once that is back.
   */
  private async sendAll(): Promise<void> {
    for (;;) {
      const { nextToSend } = this;
      if (!nextToSend) return;
      if (nextToSend.entry.corrects && nextToSend.entry.mayCountLabels) {
        await this.replaceTypedNumber(nextToSend);
        continue;
      }
      this.updateCode(nextToSend.id, { state: 'sending' });
      const { reloginNumber } = data;
      const { id, kind, entry, add } = nextToSend;
      // What is stored while a typed quantity has its turn is what that stands behind.
      this.sendingId = entry.behind ?? id;
      const result = await (add ? add().then(() => true) : this.send(kind, [entry], id)).catch(() => false);
      if (result === true) {
        if (this.playsSound) void playBeep();
        this.completeCode(this.findCode(nextToSend.id)!);
      } else {
        void playErrorSound();
        const { isLoginLost, ...failure } =
          typeof result === 'object' ? result : { reason: result || undefined };
        const { corrects } = nextToSend.entry;
        // A failed correction is dropped if there is a newer one, which it would replace when sent again.
        const isReplaced =
          corrects &&
          this.codes.get().some(scan => scan.id > nextToSend.id && isCorrectionOf(corrects, scan));
        this.updateCode(nextToSend.id, { state: 'failed', unsent: undefined, ...failure });
        if (isReplaced && !failure.unsure) {
          this.remove(nextToSend.id);
          continue;
        }
        if (isLoginLost) this.retryAfterLogin(nextToSend.id, reloginNumber);
        if (failure.unsent) this.waitingForConnection ??= this.retryWhenOnline();
      }
    }
  }

  /**
   * A number typed for a label with a quantity in itself, such as 4 for a bag of 3 kg, can be the quantity or count the
   * labels. Asks the user, unless he has said it before, and puts the quantity that he means into the queued correction; drops
   * that if it changes nothing. If he closes the question, or the label can't be read, it counts as failed, and `retry` asks
   * again.
   */
  private async replaceTypedNumber(scan: QueuedCode<Kind>): Promise<void> {
    const { corrects, miktar: typed = '' } = scan.entry;
    const { name, unit, perLabel = '1', of } = corrects!;
    let reason = 'Miktarı seçilmedi.';
    const findMeant = async () => {
      const label = this.fetchLabel ? await this.fetchLabel(of) : { name, unit, perLabel };
      return label ? this.labelQuantities.askForQuantity(label, typed) : typed;
    };
    const miktar = await findMeant().catch((error: Error) => {
      reason = error.message;
      return undefined;
    });
    // The user has typed on meanwhile, or removed it.
    if (this.findCode(scan.id) !== scan) return;
    const entry = { ...scan.entry, miktar, mayCountLabels: undefined };
    if (miktar === undefined) this.updateCode(scan.id, { state: 'failed', reason });
    else if (miktar === scan.entry.corrects!.amount) this.remove(scan.id);
    else this.updateCode(scan.id, this.withSendState({ ...scan, entry }));
  }

  /**
   * Takes a stored code out of the queue, and with it the same code if it was refused before in another mode. If the
   * user has typed a quantity for it meanwhile, queues that as the next to be sent. A number typed before a label with a
   * quantity in itself was stored as the number of labels; it is queued, too, as the user may have to be asked what he means.
   */
  private completeCode(scan: QueuedCode<Kind>): void {
    const refused = this.findRefused(scan.kind, scan.entry)?.scan;
    this.codes.set(this.codes.get().filter(one => one !== scan && one !== refused));
    const logEntry = this.findLogEntry(scan.id);
    const typed = this.typedQuantity.get();
    if (typed?.scanId === scan.id) {
      const { of = undefined, id = 0, amount } = logEntry ?? {};
      this.typedQuantity.set(
        of === undefined
          ? undefined
          : { ...typed, scanId: id, previousQuantity: typed.previousQuantity ?? amount },
      );
    }
    const { corrects, miktar = logEntry?.typedForLabel, listed } = scan.entry;
    const typedBefore = logEntry?.perLabel && !corrects && !listed ? miktar : undefined;
    this.setQuantityOf(logEntry ?? { id: scan.id, name: codeTextOf(scan) }, scan.meant ?? typedBefore, {
      isTyped: true,
      sendsFirst: true,
    });
  }

  /** Returns the codes that failed for lack of a connection, without those that the user has left out. */
  private get unsentCodes(): readonly QueuedCode<Kind>[] {
    return this.failedCodes.filter(scan => scan.unsent && !scan.leftOut);
  }

  /**
   * Waits until there is a connection, three seconds at least, then sends `unsentCodes` again. If the queue is paused,
   * they wait for `resume`.
   */
  private async retryWhenOnline(): Promise<void> {
    do await scanTransport.waitBeforeRetry();
    while (!isOnline() && this.unsentCodes.length && !this.isPaused);
    this.waitingForConnection = undefined;
    for (const { id } of this.unsentCodes) this.retry(id);
  }

  /**
   * Sends a code again once there has been a new login, or now if there has been one already, unless the user has gone on
   * without it by then. Returns at once. `failedLoginSerial`: the login in which it failed.
   */
  private retryAfterLogin(id: number, failedLoginSerial: number): void {
    const retryIfLoggedIn = () => {
      if (data.reloginNumber === failedLoginSerial && !this.isPaused) return;
      stop();
      if (!this.findCode(id)?.leftOut) this.retry(id);
    };
    const stop = connection.watch(retryIfLoggedIn);
    retryIfLoggedIn();
  }
}
