import { type Day, today } from '@/core/days';
import type { QueuedCode, ScanLogEntry, SerialRange } from '@/framework/barcode/scanQueue';
import type { Draft, DraftState, StoredDraft } from '@/framework/drafts/draft';
import type { DraftInfo } from '@/framework/drafts/offerDrafts';
import { isUnchangedSinceSent } from '@/framework/form/sentForm';
import type { Values } from '@/framework/form/types';
import { isSameValue } from '@/framework/sending/compare';
import type { BulkEntryDraft } from './bulkEntry';
import type { EditedItems } from './editedItems';
import { type EditLog, type EditStep, fromDraftEntries, toDraftEntries } from './editLog';
import type { LineDraft } from './pendingLineEdits';
import type { SentRecord } from './sentRecord';
import type { SessionProtocol } from './sessionProtocol';
import type { SessionRecord } from './sessionRecord';

/** What the device stores of an open record, beside the edit log. Devices have stored its field names. */
export interface RecordDraft extends DraftInfo, BulkEntryDraft {
  /** The record that it was created from, see `sourceId`. */
  source?: string;
  /** Typed values that the server hasn't confirmed yet. */
  halfTyped?: Values;
  /** The same for the line or footer item that was open in its editor. */
  halfItem?: LineDraft;
  /** Descriptions of inputs that their fields couldn't accept. The user has to enter them again. */
  unfit?: readonly string[];
  /** Scanned codes that weren't in the record yet. */
  waiting: Omit<QueuedCode<any>, 'id'>[];
  /** The quantity that was typed for the next code. Missing in drafts of earlier releases. */
  nextQuantity?: string;
  /** `NextQuantity.isTypedFirst` */
  isTypedFirst?: boolean;
  /** `ScanQueue.chosenMode` */
  chosenMode?: string;
  /** What stood in the fields for a range of serials. */
  serialRange?: SerialRange;
  /** The newest entry of the scan log. Missing in drafts of earlier releases. */
  lastScan?: ScanLogEntry;
  sent?: SentRecord;
  /** What the user saw of the lines and footer items that he had edited. Missing in drafts of earlier releases. */
  edited?: EditedItems;
}

/**
 * Returns the calls to be repeated when a stored draft is restored, without changes of the header that the server
 * hadn't confirmed when it was stored. The caller enters those again from the draft's `halfTyped`, so that the user
 * gets their questions again. Sends nothing.
 */
export function editLogWithoutOpenQuestions(
  { head: { halfTyped = {} }, list }: Pick<StoredDraft<RecordDraft>, 'head' | 'list'>,
  { changeHeaderMethod }: SessionProtocol,
): EditLog {
  const { steps, ...journal } = fromDraftEntries(list as any[]);
  const isUnanswered = ({ method, quiet, fields: { veri_key: name, deger } }: EditStep) =>
    method === changeHeaderMethod && !quiet && name in halfTyped && isSameValue(deger, halfTyped[name]);
  return { ...journal, steps: steps.filter(step => !isUnanswered(step)) };
}

/** Stores on the device what the user enters in an open record, and knows whether he has changed it. */
export class DraftWriter<H extends RecordDraft> {
  /** The record's draft. Undefined while the record is being opened, and if it is read-only. */
  draft?: Draft<H>;
  /** Whether changes are stored: from the moment the record can be edited until it is closed or opened again. */
  isActive = false;
  /** Number of steps in the edit log that aren't the user's work. -1 for a restored draft, where all of them are. */
  private initialSteps = -1;
  /** The day on which the user first changed the record. */
  private firstEditDay?: Day;

  constructor(
    private readonly record: Pick<
      SessionRecord<any, H, any>,
      | 'session'
      | 'form'
      | 'scanQueue'
      | 'bulkEntry'
      | 'pendingLineEdits'
      | 'rebuilder'
      | 'isClosed'
      | 'hasUnsavedChanges'
      | 'unconfirmedSave'
      | 'storedKey'
      | 'fiscalPeriod'
      | 'sourceId'
      | 'describeForDraft'
    >,
  ) {}

  /** Takes the draft that the record is stored in from now on. `begun`: when the user first changed it. */
  use(draft: Draft<H> | undefined, begun?: Day): void {
    this.draft = draft;
    this.firstEditDay = begun;
  }

  /** Begins to store changes. `isRestored`: the record has changes of the user already. */
  start({ isRestored }: { isRestored: boolean }): void {
    this.isActive = !!this.draft;
    this.initialSteps = isRestored ? -1 : this.userSteps;
  }

  /** Number of steps that the user has made. */
  get userSteps(): number {
    return this.record.session.editLogWithUnanswered.steps.filter(step => !step.quiet).length;
  }

  /** Whether the user has changed the record on the server. Always true for a restored draft. */
  get hasUserSteps(): boolean {
    return this.userSteps > this.initialSteps;
  }

  /** Whether the user has changed nothing in the record before today. */
  get isBegunToday(): boolean {
    return !this.record.hasUnsavedChanges || this.firstEditDay === today();
  }

  /**
   * Stores on the device, in the background, what the user has entered in the open record, so that it can be restored
   * if the app ends. Deletes the stored draft if there is nothing to restore. Does nothing while the record is being
   * opened, if it is read-only, and once it is saved or closed.
   */
  readonly save = (): void => {
    const { isClosed, session } = this.record;
    const { document, saved } = session.state;
    if (!this.isActive || isClosed || saved || !document) return;
    if (this.record.hasUnsavedChanges) this.firstEditDay ??= today();
    this.draft?.save(() => this.describeState());
  };

  /**
   * Returns what the device is to store of the open record: the calls that have changed it, values that the server
   * hasn't confirmed, and scanned codes that aren't in it yet. Undefined if the user has changed nothing. Stores
   * nothing itself.
   */
  private describeState(): DraftState<H> | undefined {
    const { record } = this;
    const { session, form, scanQueue, pendingLineEdits } = record;
    // Until the user has seen what was lost in rebuilding the record, its draft is what he had before.
    const before = record.rebuilder.stateBefore;
    const log = before?.editLog ?? session.editLogWithUnanswered;
    const { picks, ...bulkDraft } = record.bulkEntry.draft;
    const sent = record.unconfirmedSave.get();
    const halfTyped = form?.pendingValues ?? {};
    const hasHalfTyped = Object.keys(halfTyped).length > 0;
    const halfItem = pendingLineEdits.draft;
    const unfit = [...(form?.invalidInputs ?? []), ...pendingLineEdits.invalidInputs];
    const codes = scanQueue.codes.get();
    const serialRange = scanQueue.unfinishedRange;
    const hasPendingInput =
      unfit.length ||
      sent ||
      bulkDraft.collected ||
      bulkDraft.picked ||
      hasHalfTyped ||
      halfItem ||
      serialRange ||
      codes.length;
    if (!hasPendingInput && !(before ? before.hadUnsavedChanges : record.hasUnsavedChanges)) return undefined;
    const sentCodes = new Set(log.steps.flatMap(step => step.fields.barkod_seri_bilgisi ?? []));
    const waiting = codes
      .filter(scan => !sentCodes.has(scan.entry) && !scan.partly && !scan.add)
      .map(({ kind, entry, meant, leftOut, unsent }) => {
        const state = leftOut ? 'failed' : 'waiting';
        return { kind, entry, meant, leftOut, unsent: leftOut && unsent, state };
      });
    const head = {
      ...(before?.draftHead ?? record.describeForDraft()),
      source: record.sourceId,
      sent,
      isAhead: !!form && !!sent?.form && !isUnchangedSinceSent(form, sent.form),
      ...bulkDraft,
      ...(hasHalfTyped && { halfTyped }),
      halfItem,
      unfit,
      waiting,
      nextQuantity: scanQueue.nextQuantity.value.get(),
      isTypedFirst: scanQueue.nextQuantity.isTypedFirst,
      chosenMode: scanQueue.chosenMode.get(),
      serialRange,
      lastScan: scanQueue.log.get().find(one => !one.isRemark),
      edited: before?.editedItems ?? session.editedItems,
      period: record.fiscalPeriod,
      ...(!record.storedKey && { begun: this.firstEditDay }),
    };
    return { head: head as unknown as H, list: [...picks, ...toDraftEntries(log)] };
  }
}
