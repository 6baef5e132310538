import type { Row } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import { detailName } from './lineInfo';
import type { SessionProtocol } from './sessionProtocol';

export type LineId = number;

/** How an answer goes into the local copy. 'unseen': it doesn't show what was done, and the record is read again. */
export type AnswerContent =
  'document' | 'lines' | 'lists' | 'line' | 'deleted' | 'footers' | 'footer' | 'nothing' | 'unseen';

/** A line that came with a step, so that it is known again when the step is repeated. */
export type LineIdentity = [id: LineId, mark: string, name: string];

/** A change of one of a line's serials, lots or variants. Without a value it is deleted. */
export interface DetailChange {
  list: 'm_seriler' | 'm_varyantlar';
  name: string;
  value?: Row;
}

/**
 * The same as the server wants it. Its place and key are others once one before it is deleted, and in every repetition.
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

/** One call that made the record what it is. It names lines by id: positions are new in every repetition. */
export interface EditStep {
  method: string;
  fields: Row;
  takes: AnswerContent;
  line?: LineId;
  detail?: DetailChange;
  made?: LineIdentity[];
  /** What stood there before one value was changed, and in which unit and currency. */
  was?: unknown[];
  /** By how much the quantities grew with it. */
  brought?: string;
  /** Not the user's doing. */
  quiet?: boolean;
}

/** All that it takes to build a record up again. */
export interface EditLog {
  openArguments: Row;
  /** The lines that the record was opened with. */
  initialLines: LineIdentity[];
  steps: EditStep[];
}

/** As the device keeps it: each step stays the same object. */
export const toDraftEntries = ({ openArguments, initialLines, steps }: EditLog): unknown[] => [
  openArguments,
  initialLines,
  ...steps,
];
export const fromDraftEntries = ([openArguments = {}, initialLines = [], ...steps]: any[]): EditLog => ({
  openArguments,
  initialLines,
  steps,
});

/** How many codes a repetition sends in one step. */
const MAX_CODES_PER_STEP = 20;

export const CODES_FIELD = 'barkod_seri_bilgisi';

/** Names a line or a footer item that is being edited. */
export const editedItemId = (line: LineId | undefined, footer: unknown) =>
  line === undefined ? `+${footer}` : `${line}`;

/** Writes the journal of one open record, so that it says no more than is needed to build the record up again. */
export class EditLogWriter {
  log: EditLog = { openArguments: {}, initialLines: [], steps: [] };
  /** Lines and footer items that are being edited, with the step that began it: the server can still take that back. */
  private readonly stepsThatOpened = new Map<string, EditStep>();

  constructor(private readonly protocol: SessionProtocol) {}

  start(openArguments: Row, initialLines: LineIdentity[]): void {
    this.stepsThatOpened.clear();
    this.log = { openArguments, initialLines, steps: [] };
  }

  isBeingEdited = (item: string): boolean => this.stepsThatOpened.has(item);
  get itemsBeingEdited(): string[] {
    return [...this.stepsThatOpened.keys()];
  }

  /** Adds a step that was carried out. Codes that were scanned one after the other become one step. */
  addStep(step: EditStep, indexOf: (id: LineId) => number): void {
    const { steps } = this.log;
    const last = steps.at(-1);
    const joinedCodes = [last, step].flatMap(one =>
      one && this.isBulkScan(one) ? one.fields[CODES_FIELD] : [undefined],
    );
    if (last && joinedCodes.length <= MAX_CODES_PER_STEP && !joinedCodes.includes(undefined)) {
      // In the order of the record, as the repetition will bring them.
      const made = [...(last.made ?? []), ...(step.made ?? [])].sort(([a], [b]) => indexOf(a) - indexOf(b));
      steps[steps.length - 1] = {
        ...last,
        fields: { ...last.fields, [CODES_FIELD]: joinedCodes },
        made,
        brought: last.brought && toBigOrZero(last.brought).plus(toBigOrZero(step.brought)).toFixed(),
      };
    } else {
      // To open a line for editing changes nothing yet.
      const quiet = step.quiet || step.fields.islem_tipi === 'push_line';
      steps.push({ ...step, ...(quiet && { quiet }) });
    }
  }

  isBulkScan = ({ method, fields, line }: EditStep): boolean =>
    method === this.protocol.scanMethod &&
    fields.islem_tipi === this.protocol.bulkCodeType &&
    line === undefined &&
    !Object.keys(fields.params ?? {}).length;

  /**
   * Follows the editing of a line or footer item. When that ends, its steps are struck out if the user has taken them
   * back or has changed nothing. Of a line that was kept only the changes stay: nobody takes them back any more.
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
    const isDropped = isCommitted ? opensOrCloses : isOfItem;
    log.steps = steps.filter((step, at) => !isDropped(step, at));
  }
}
