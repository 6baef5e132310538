import { toJson } from '@/core/json';
import { keyOf, type Row } from '@/core/keys';
import { type Big, toBigOrZero } from '@/core/numbers';
import { isSameValue } from '@/framework/sending/compare';
import type { DetailChange, EditStep, LineId } from './editLog';
import { detailName } from './lineInfo';
import type { SessionProtocol } from './sessionProtocol';

/**
 * What the user saw of the lines and footer items that he had edited one by one. The edit log alone can't tell it:
 * after a lost answer nobody knows whether an edit was committed or undone. Devices have stored its field names.
 */
export interface EditedItems {
  lines: EditedLine[];
  /** All footer items, if he has edited any. */
  footers?: { shown: Row[]; atOpen: Row[] };
  /** `EditedItemNotes.linesWithLots`. Missing in drafts of earlier releases. */
  withLots?: { id: LineId; wanted: string; entered: string }[];
  /** `EditedItemNotes.uncheckedLots`. Missing in drafts of earlier releases. */
  uncheckedLots?: string[];
}
interface EditedLine {
  id: LineId;
  /** The edited fields, and the line's serials, lots and variants. Undefined if the line was deleted. */
  shown?: Row;
  /** The same when the record was opened. Undefined for a new line. */
  atOpen?: Row;
}

/** A record that is edited or rebuilt, as far as it is compared. */
interface ComparedRecord {
  protocol: SessionProtocol;
  footers: Row[];
  documentAtOpen?: Row;
  findLine(id: LineId): Row | undefined;
  findLineAtOpen(id: LineId): Row | undefined;
}

const DETAIL_LISTS = ['m_varyantlar', 'm_seriler'] as const;
/** Returns whether a field holds one value, and not a line's serials, lots or variants. */
const isPlainField = (name: string): boolean => !DETAIL_LISTS.some(list => list === name);

/**
 * Returns a line's values for these fields, references as their keys, and the quantities of its serials, lots and
 * variants by name: `{ birimfiyati: '12.5', m_seriler: { A17: '1' } }`. Leaves out lists without any.
 */
export const pickEdited = (line: Row, fields: Iterable<string>): Row => ({
  ...Object.fromEntries([...fields].filter(isPlainField).map(name => [name, keyOf(line[name])])),
  ...Object.fromEntries(
    DETAIL_LISTS.flatMap(list => (line[list]?.length ? [[list, quantitiesOf(line[list])]] : [])),
  ),
});
/** Returns the fields of a footer item that a user can enter. */
export const pickFooterFields = (item: Row, { footerFields = [] }: SessionProtocol): Row =>
  Object.fromEntries(footerFields.map(name => [name, keyOf(item[name])]));

/** A line as it was when its serials or lots were last entered, in the main unit. */
export interface LineWithLots {
  /** The line's quantity before the first of them. */
  wanted: Big;
  /** Their quantity. */
  entered: Big;
}

/** Notes which lines and footer items (discounts and costs) the user edits one by one, and what their lots lack. */
export class EditedItemNotes {
  /** How much lines were to have that the server can have reduced to their serials or lots. `noteLots` writes it. */
  readonly linesWithLots = new Map<LineId, LineWithLots>();
  /** Numbers of lots that have got all that their line lacked, as the server didn't say how much the warehouse holds. */
  readonly uncheckedLots = new Set<string>();
  /** The fields that he has changed in single lines, the latest last. Also for lines that he has deleted. */
  private readonly fieldsByLine = new Map<LineId, Set<string>>();
  private hasFooters = false;

  /** Notes what the user edits with this step. Ignores changes of lines that the app makes by itself. */
  add({ method, fields, line, quiet }: EditStep, protocol: SessionProtocol): void {
    const { changeLineMethod, footerActionMethod, changeFooterMethod } = protocol;
    this.hasFooters ||= method === footerActionMethod || method === changeFooterMethod;
    if (line === undefined || quiet) return;
    // Its quantity can also change by codes that are scanned meanwhile.
    const edited = this.fieldsByLine.get(line) ?? new Set(['miktar']);
    this.fieldsByLine.set(line, edited);
    if (method !== changeLineMethod) return;
    edited.delete(fields.veri_key);
    edited.add(fields.veri_key);
  }

  /** Adds what was noted for the same record before, as in a draft. */
  addAll({ lines, footers, withLots = [], uncheckedLots = [] }: EditedItems): void {
    for (const { id, shown = {} } of lines)
      if (!this.fieldsByLine.has(id)) this.fieldsByLine.set(id, new Set(Object.keys(shown)));
    this.hasFooters ||= !!footers;
    for (const { id, wanted, entered } of withLots)
      this.linesWithLots.set(id, { wanted: toBigOrZero(wanted), entered: toBigOrZero(entered) });
    for (const no of uncheckedLots) this.uncheckedLots.add(no);
  }

  /** Returns the noted lines and footer items with the values that the record has now, and had when it was opened. */
  itemsIn(record: ComparedRecord): EditedItems {
    const { protocol, footers, documentAtOpen } = record;
    const pick = (line: Row | undefined, fields: Set<string>) => line && pickEdited(line, fields);
    const pickFooters = (items: Row[] = []) => items.map(item => pickFooterFields(item, protocol));
    return {
      lines: [...this.fieldsByLine].map(([id, fields]) => ({
        id,
        shown: pick(record.findLine(id), fields),
        atOpen: pick(record.findLineAtOpen(id), fields),
      })),
      footers: this.hasFooters
        ? { shown: pickFooters(footers), atOpen: pickFooters(documentAtOpen?.[protocol.footersField!]) }
        : undefined,
      withLots: [...this.linesWithLots].map(([id, { wanted, entered }]) => ({
        id,
        wanted: wanted.toFixed(),
        entered: entered.toFixed(),
      })),
      uncheckedLots: [...this.uncheckedLots],
    };
  }
}

/** Returns the quantity of each serial, lot or variant, by its name. */
const quantitiesOf = (details: readonly Row[] = []): Record<string, string> =>
  Object.fromEntries(
    details.flatMap(one =>
      toBigOrZero(one.miktar).eq(0) ? [] : [[detailName(one), toBigOrZero(one.miktar).toFixed()]],
    ),
  );

/** Returns the calls that give a line's serials, lots or variants the quantities that the user saw. */
const detailChanges = (list: DetailChange['list'], shown: Row = {}, now: Row = {}): DetailChange[] =>
  [...new Set([...Object.keys(now), ...Object.keys(shown)])]
    .filter(name => shown[name] !== now[name])
    .map(name => ({ list, name, value: name in shown ? { miktar: shown[name] } : undefined }));

/**
 * Returns the steps, to be sent by the caller, that bring a line of the rebuilt record back to what the user saw:
 * deletes it if he had deleted it; sets first its serials, lots and variants, then its fields. Leaves alone what a
 * colleague has changed. [] if nothing differs or the line is missing.
 */
function lineRepairs(record: ComparedRecord, { id, shown, atOpen }: EditedLine): EditStep[] {
  const { protocol } = record;
  const line = record.findLine(id);
  if (!line) return [];
  if (!shown)
    return [
      {
        method: protocol.lineActionMethod,
        fields: { islem_tipi: 'delete_line' },
        takes: 'deleted',
        line: id,
      },
    ];
  const theirs = record.findLineAtOpen(id);
  const isOthers = (name: string) => atOpen && theirs && !isSameValue(theirs[name], atOpen[name]);
  const now = pickEdited(line, Object.keys(shown));
  const hasOthersDetails = atOpen && theirs && toJson(pickEdited(theirs, [])) !== toJson(pickDetails(atOpen));
  const details = DETAIL_LISTS.flatMap(list => detailChanges(list, shown[list], now[list]));
  if (details.length && !hasOthersDetails)
    return details.map(detail => ({
      method: protocol.changeLineDetailMethod,
      fields: {},
      takes: 'line',
      line: id,
      detail,
    }));
  return Object.keys(shown)
    .filter(name => isPlainField(name) && !isSameValue(now[name], shown[name]) && !isOthers(name))
    .map(name => ({
      method: protocol.changeLineMethod,
      fields: { veri_key: name, deger: shown[name] },
      takes: 'line',
      line: id,
    }));
}
const pickDetails = (picked: Row): Row =>
  Object.fromEntries(DETAIL_LISTS.flatMap(list => (picked[list] ? [[list, picked[list]]] : [])));

/**
 * Returns the steps, to be sent by the caller, that bring discounts and costs below the lines closer to what the user
 * saw: they change the first item that differs, delete one that is too many or add a missing one. [] if nothing
 * differs, or if a colleague has changed any of these items.
 */
function footerRepair(
  record: ComparedRecord,
  { shown, atOpen }: NonNullable<EditedItems['footers']>,
): EditStep[] {
  const { protocol, footers, documentAtOpen } = record;
  const now = footers.map(item => pickFooterFields(item, protocol));
  const theirs: Row[] = documentAtOpen?.[protocol.footersField!] ?? [];
  const isSameItem = (one: Row = {}, other: Row = {}) =>
    Object.keys(one).every(name => isSameValue(one[name], other[name]));
  // A colleague has changed them: his and the user's are both in the record now.
  if (theirs.length !== atOpen.length || !atOpen.every((item, at) => isSameItem(item, theirs[at]))) return [];
  const action = (fields: Row): EditStep => ({
    method: protocol.footerActionMethod!,
    fields,
    takes: 'footers',
  });
  const at = now.findIndex((item, index) => !isSameItem(item, shown[index]));
  if (now.length > shown.length) return [action({ islem_tipi: 'delete_line', alt_index: at })];
  if (at >= 0)
    return Object.keys(now[at]!)
      .filter(name => !isSameValue(now[at]![name], shown[at]![name]))
      .map(name => ({
        method: protocol.changeFooterMethod!,
        fields: { alt_index: at, veri_key: name, deger: shown[at]![name] },
        takes: 'footer',
      }));
  return now.length < shown.length ? [action({ islem_tipi: 'push_line', alt_index: null })] : [];
}

/** Returns by what a step is known that was tried: the same one can be needed for the next footer item. */
export const repairKey = ({ footers }: ComparedRecord, step: EditStep): string =>
  toJson([step, footers.length]);

/**
 * Returns the next step that brings a rebuilt record back to what the user saw, first in its lines, then in the
 * discounts and costs below them. Sends nothing: the caller sends it and asks for the next one. Undefined if nothing
 * differs, or only what can't be mended. `tried`: the `repairKey` of each step sent so far; none is returned twice.
 */
export function findRepair(
  record: ComparedRecord,
  { lines, footers }: EditedItems,
  tried: ReadonlySet<string>,
): EditStep | undefined {
  const isNew = (step: EditStep) => !tried.has(repairKey(record, step));
  for (const line of lines) {
    const step = lineRepairs(record, line).find(isNew);
    if (step) return step;
  }
  return footers && footerRepair(record, footers).find(isNew);
}
