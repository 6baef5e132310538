import type { Row } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import { detailName } from './lineInfo';
import type { SessionProtocol } from './sessionProtocol';

export type LineId = number;

/**
 * Which part of the record a call's answer contains, and replaces in the local copy. "unseen": none, though the record
 * has changed, so it is read again.
 */
export type AnswerContent =
  'document' | 'lines' | 'lists' | 'line' | 'deleted' | 'footers' | 'footer' | 'nothing' | 'unseen';

/** A line with its id and what it is recognised by when it is created again in a new session. */
export type LineIdentity = [id: LineId, mark: string, name: string];

/** Changes one serial, lot or variant of a line. Deletes it if there is no `value`. */
export interface DetailChange {
  list: 'm_seriler' | 'm_varyantlar';
  name: string;
  value?: Row;
}

/**
 * Returns the server's arguments for changing a serial, lot or variant of a line, or for deleting it if there is no
 * `value`. Sends nothing. `line` must be the present one, as positions and keys change.
 */
export function detailArguments(line: Row, { list, name, value }: DetailChange): Row {
  const isSerial = list === 'm_seriler';
  const rows: Row[] = line[list] ?? [];
  const at = rows.findIndex(row => detailName(row) === name);
  return {
    islem_tipi: value ? 'update_line' : 'delete_line',
    detay_tipi: isSerial ? 'detay_seri' : 'detay_varyant',
    detay_index: isSerial && !value ? at : rows[at]?._key,
    detay_value: value && isSerial ? { ...value, detay_index: at } : (value ?? ''),
  };
}

/** One call that changed the record, as it is repeated in a new session. Devices have stored its field names. */
export interface EditStep {
  method: string;
  fields: Row;
  /** What the answer contains. */
  takes: AnswerContent;
  /** Id of the line that the call is about. Its position is looked up when the call is sent. */
  line?: LineId;
  detail?: DetailChange;
  /** Lines that the call created. */
  made?: LineIdentity[];
  /** For a change of one value: the value before, with its unit and currency. */
  was?: unknown[];
  /** By how much the call increased the lines' total quantity. */
  brought?: string;
  /** The app made the call by itself: it doesn't count as a change of the user. */
  quiet?: boolean;
}

/** All calls that are needed to rebuild the record in a new editing session. */
export interface EditLog {
  openArguments: Row;
  /** The lines that the record was opened with. */
  initialLines: LineIdentity[];
  steps: EditStep[];
}

/**
 * Returns the log as the list that is stored on the device. Steps stay the same objects, so that only new ones are
 * written.
 */
export const toDraftEntries = ({ openArguments, initialLines, steps }: EditLog): unknown[] => [
  openArguments,
  initialLines,
  ...steps,
];
/** Reads the log from a stored draft. */
export const fromDraftEntries = ([openArguments = {}, initialLines = [], ...steps]: any[]): EditLog => ({
  openArguments,
  initialLines,
  steps,
});

/** So many scanned codes are repeated in one call. */
const MAX_CODES_PER_STEP = 20;

export const CODES_FIELD = 'barkod_seri_bilgisi';

/** Returns the name under which a line, or a footer item by its position, is noted as being edited. */
export const editedItemId = (line: LineId | undefined, footer: unknown): string =>
  line === undefined ? `+${footer}` : `${line}`;

/** Writes the edit log of one open record, and keeps it short. */
export class EditLogWriter {
  log: EditLog = { openArguments: {}, initialLines: [], steps: [] };
  /**
   * Lines and footer items that are being edited, with the step that opened each: the server can still undo their
   * changes.
   */
  private readonly stepsThatOpened = new Map<string, EditStep>();

  constructor(private readonly protocol: SessionProtocol) {}

  /** Begins a new, empty log for a record that was just opened. */
  start(openArguments: Row, initialLines: LineIdentity[]): void {
    this.stepsThatOpened.clear();
    this.log = { openArguments, initialLines, steps: [] };
  }

  /** Returns whether a line or footer item is open for editing on the server. `item`: its `editedItemId`. */
  isBeingEdited = (item: string): boolean => this.stepsThatOpened.has(item);
  /** The `editedItemId` of all lines and footer items that are open for editing. */
  get itemsBeingEdited(): string[] {
    return [...this.stepsThatOpened.keys()];
  }

  /**
   * Adds a call that was carried out to the log in memory. Barcodes scanned into the record are joined with those of
   * the step before, up to 20 in one step. `indexOf` gives a line's present position.
   */
  addStep(step: EditStep, indexOf: (id: LineId) => number): void {
    const { steps } = this.log;
    const last = steps.at(-1);
    const joinedCodes = [last, step].flatMap(one =>
      one && this.isBulkScan(one) ? one.fields[CODES_FIELD] : [undefined],
    );
    if (last && joinedCodes.length <= MAX_CODES_PER_STEP && !joinedCodes.includes(undefined)) {
      // In the order in which the lines will be created again.
      const made = [...(last.made ?? []), ...(step.made ?? [])].sort(([a], [b]) => indexOf(a) - indexOf(b));
      steps[steps.length - 1] = {
        ...last,
        fields: { ...last.fields, [CODES_FIELD]: joinedCodes },
        made,
        brought: last.brought && toBigOrZero(last.brought).plus(toBigOrZero(step.brought)).toFixed(),
      };
    } else {
      // Opening a line for editing changes nothing yet.
      const quiet = step.quiet || step.fields.islem_tipi === 'push_line';
      steps.push({ ...step, ...(quiet && { quiet }) });
    }
  }

  /** Takes codes out of the log that a step has sent but the server hasn't added, so that they aren't repeated with it. */
  removeCodes(codes: readonly Row[]): void {
    if (!codes.length) return;
    this.log.steps = this.log.steps.map(step => {
      const sent: Row[] | undefined = step.fields[CODES_FIELD];
      if (!sent?.some(code => codes.includes(code))) return step;
      const added = sent.filter(code => !codes.includes(code));
      return { ...step, fields: { ...step.fields, [CODES_FIELD]: added } };
    });
  }

  /** Returns whether a step only scans codes that can be sent together with others. */
  isBulkScan = ({ method, fields, line }: EditStep): boolean =>
    method === this.protocol.scanMethod &&
    fields.islem_tipi === this.protocol.bulkCodeType &&
    line === undefined &&
    !Object.keys(fields.params ?? {}).length;

  /**
   * Shortens the log after a step that has ended the editing of a line or footer item; does nothing after other steps.
   * Drops all its steps if it was undone or nothing was changed, all but the deletion if it was deleted, and only those
   * that opened and closed it if a line's changes were kept. `result`: the server's answer to the step.
   */
  trimItemSteps({ method, fields, line }: EditStep, result: Row | undefined): void {
    const { protocol, stepsThatOpened, log } = this;
    if (method !== protocol.lineActionMethod && method !== protocol.footerActionMethod) return;
    const itemId = editedItemId(line, fields.alt_index ?? result?.alt_index);
    const { steps } = log;
    if (fields.islem_tipi === 'push_line') {
      stepsThatOpened.set(itemId, steps.at(-1)!);
      return;
    }
    const openingStep = stepsThatOpened.get(itemId);
    stepsThatOpened.delete(itemId);
    const openedAt = openingStep ? steps.indexOf(openingStep) : -1;
    const isOfItem = (step: EditStep, at: number) =>
      at === openedAt || (at > openedAt && editedItemId(step.line, step.fields.alt_index) === itemId);
    const isChanged = steps.filter(isOfItem).length > 2 || openingStep?.fields.alt_index === null;
    const isCommitted = isChanged && fields.islem_tipi === 'pop_n_forget_line';
    if (openedAt < 0 || (isCommitted && line === undefined)) return;
    const opensOrCloses = (_: EditStep, at: number) => at === openedAt || at === steps.length - 1;
    // A new footer item is undone by deleting it. Whatever else is deleted was there before, so the deletion counts.
    const isDeleted = fields.islem_tipi === 'delete_line' && openingStep?.fields.alt_index !== null;
    const isDropped = (step: EditStep, at: number) =>
      isCommitted ? opensOrCloses(step, at) : isOfItem(step, at) && !(isDeleted && at === steps.length - 1);
    log.steps = steps.filter((step, at) => !isDropped(step, at));
  }
}
