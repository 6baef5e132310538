import type { Row } from '@/core/keys';
import { amount } from '@/core/numbers';
import { detailName } from './lineCard';
import type { SessionNames } from './sessionNames';

export type LineId = number;

/** How an answer goes into the local copy. 'unseen': it doesn't show what was done, and the record is read again. */
export type Takes =
  'document' | 'lines' | 'lists' | 'line' | 'deleted' | 'footers' | 'footer' | 'nothing' | 'unseen';

/** A line that came with a step, so that it is known again when the step is repeated. */
export type Made = [id: LineId, mark: string, name: string];

/** A change of one of a line's serials, lots or variants. Without a value it is deleted. */
export interface Detail {
  list: 'm_seriler' | 'm_varyantlar';
  name: string;
  value?: Row;
}

/**
 * The same as the server wants it. Its place and key are others once one before it is deleted, and in every repetition.
 */
export function detailIn(line: Row, { list, name, value }: Detail): Row {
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
export interface Step {
  method: string;
  fields: Row;
  takes: Takes;
  line?: LineId;
  detail?: Detail;
  made?: Made[];
  /** What stood there before one value was changed, and in which unit and currency. */
  was?: unknown[];
  /** By how much the quantities grew with it. */
  brought?: string;
  /** Not the user's doing. */
  quiet?: boolean;
}

/** All that it takes to build a record up again. */
export interface Journal {
  opening: Row;
  /** The lines that the record was opened with. */
  lines: Made[];
  steps: Step[];
}

/** As the device keeps it: each step stays the same object. */
export const entriesOf = ({ opening, lines, steps }: Journal): unknown[] => [opening, lines, ...steps];
export const journalOf = ([opening = {}, lines = [], ...steps]: any[]): Journal => ({
  opening,
  lines,
  steps,
});

/** How many codes a repetition sends in one step. */
const BATCH = 20;

export const CODES = 'barkod_seri_bilgisi';

/** Names a line or a footer item that is being edited. */
export const itemName = (line: LineId | undefined, footer: unknown) =>
  line === undefined ? `+${footer}` : `${line}`;

/** Writes the journal of one open record, so that it says no more than is needed to build the record up again. */
export class JournalWriter {
  journal: Journal = { opening: {}, lines: [], steps: [] };
  /** Lines and footer items that are being edited, with the step that began it: the server can still take that back. */
  private readonly held = new Map<string, Step>();

  constructor(private readonly names: SessionNames) {}

  begin(opening: Row, lines: Made[]): void {
    this.held.clear();
    this.journal = { opening, lines, steps: [] };
  }

  isOpen = (item: string): boolean => this.held.has(item);
  get openItems(): string[] {
    return [...this.held.keys()];
  }

  /** Adds a step that was carried out. Codes that were scanned one after the other become one step. */
  add(step: Step, indexOf: (id: LineId) => number): void {
    const { steps } = this.journal;
    const last = steps.at(-1);
    const codes = [last, step].flatMap(one =>
      one && this.isPlainScan(one) ? one.fields[CODES] : [undefined],
    );
    if (last && codes.length <= BATCH && !codes.includes(undefined)) {
      // In the order of the record, as the repetition will bring them.
      const made = [...(last.made ?? []), ...(step.made ?? [])].sort(([a], [b]) => indexOf(a) - indexOf(b));
      steps[steps.length - 1] = {
        ...last,
        fields: { ...last.fields, [CODES]: codes },
        made,
        brought: last.brought && amount(last.brought).plus(amount(step.brought)).toFixed(),
      };
    } else {
      // To open a line for editing changes nothing yet.
      const quiet = step.quiet || step.fields.islem_tipi === 'push_line';
      steps.push({ ...step, ...(quiet && { quiet }) });
    }
  }

  isPlainScan = ({ method, fields, line }: Step): boolean =>
    method === this.names.scan &&
    fields.islem_tipi === this.names.batch &&
    line === undefined &&
    !Object.keys(fields.params ?? {}).length;

  /**
   * Follows the editing of a line or footer item. When that ends, its steps are struck out if the user has taken them
   * back or has changed nothing. Of a line that was kept only the changes stay: nobody takes them back any more.
   */
  followItem({ method, fields, line }: Step, result: Row | undefined): void {
    const { names, held, journal } = this;
    if (method !== names.line && method !== names.footer) return;
    const name = itemName(line, fields.alt_index ?? result?.alt_index);
    const { steps } = journal;
    if (fields.islem_tipi === 'push_line') {
      held.set(name, steps.at(-1)!);
      return;
    }
    const first = held.get(name);
    held.delete(name);
    const from = first ? steps.indexOf(first) : -1;
    const isOwn = (step: Step, at: number) =>
      at === from || (at > from && itemName(step.line, step.fields.alt_index) === name);
    const isChanged = steps.filter(isOwn).length > 2 || first?.fields.alt_index === null;
    const isKept = isChanged && fields.islem_tipi === 'pop_n_forget_line';
    if (from < 0 || (isKept && line === undefined)) return;
    const isFrame = (_: Step, at: number) => at === from || at === steps.length - 1;
    const isNeedless = isKept ? isFrame : isOwn;
    journal.steps = steps.filter((step, at) => !isNeedless(step, at));
  }
}
