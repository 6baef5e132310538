import { keyOf, type Row, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import { type CallOutcome, rowsOf, withRetries } from '@/core/webservice';
import { type EditContext, sendCodes } from '@/framework/session/editContext';
import { quantityWithoutLot, stockOrServiceOf } from '@/framework/session/lineInfo';
import type { LineId } from '../session/editingSession';
import { BARCODE } from './modes';

export interface RefusedCode {
  entry: Row;
  reason: string;
}

interface Entered {
  outcome: CallOutcome<any>;
  /** The record's lines as they were before these codes were sent. */
  before: Map<LineId, Row>;
  /** As far as we know none of the codes has reached the server: they are sent again when there is a connection. */
  unsent?: boolean;
  /** Of many codes whose answer was lost those that aren't in. */
  missing?: RefusedCode[];
}

/** Codes without an answer, by the first of them. */
const unheard = new WeakMap<Row, Entered>();
/** Whether a code can be in although nobody has said so. */
export const isUnanswered = (entry: Row): boolean => unheard.has(entry);

/**
 * Sends codes into a record. Where they went out before without an answer, the record is looked at first: they can be in.
 * Undefined: the user doesn't go on.
 */
export async function enterCodes(
  context: EditContext,
  kind: string,
  rows: Row[],
  line?: LineId,
): Promise<Entered | undefined> {
  const entered = await send(context, kind, rows, line);
  const isLost = entered?.outcome.state === 'unknown' && kind === BARCODE.kind && rows.length > 1;
  return isLost ? { ...entered, missing: await missingOf(context, rows, entered.before) } : entered;
}

/**
 * Lots that were read without a quantity take what their lines lack lots for, beside those that have one: 3,12 kilos of cheese, a
 * box of ten. Answers the line of a single one.
 */
async function placeLots(
  { session, app }: EditContext,
  rows: Row[],
  line?: LineId,
): Promise<LineId | undefined> {
  const isOpen = ({ turu, miktar }: Row) => turu === 'L' && miktar === undefined;
  if (!rows.some(isOpen)) return line;
  const lacking = [...session.linesById()]
    .filter(([id]) => line === undefined || id === line)
    .map(([id, one]) => ({ id, stock: keyOf(stockOrServiceOf(one)), lacks: quantityWithoutLot(one) }))
    .filter(({ lacks }) => lacks.gt(0));
  const stocksOf = async ({ no }: Row) => {
    const filters = [{ field: 'numarasi', operator: '=', value: no }];
    const args = { filters, sorts: [], params: {}, limit: 50, offset: 0 };
    const lots =
      lacking.length && rowsOf<Row>(await app.callServer('scf_lot_listele', args, { silent: true }));
    return (lots || []).map(lot => keyOf(lot._key_kalemturu));
  };
  const read = await Promise.all(rows.map(async row => ({ row, stocks: await stocksOf(row) })));
  let place = line;
  for (const { row, stocks } of read.toSorted((a, b) => Number(isOpen(a.row)) - Number(isOpen(b.row)))) {
    const own = lacking.find(({ stock, lacks }) => lacks.gt(0) && stocks.some(one => sameKey(one, stock)));
    row.miktar ??= own?.lacks.toFixed() ?? '1';
    if (!own) continue;
    own.lacks = own.lacks.minus(toBigOrZero(row.miktar));
    place = own.id;
  }
  return rows.length === 1 ? place : line;
}

async function send(
  context: EditContext,
  kind: string,
  rows: Row[],
  line?: LineId,
): Promise<Entered | undefined> {
  const { session } = context;
  const [first] = rows as [Row];
  const last = unheard.get(first);
  if (last) {
    if (!(await context.ensureSession())) return undefined;
    // The record can't be read now, so nothing is sent. `before` is the record as it stands: what colleagues have
    // added since the first try isn't taken for these codes.
    if (!(await session.refresh())) return { ...last, before: session.linesById(), unsent: true };
    unheard.delete(first);
    if (session.wasCarriedOut(last.outcome)) return { ...last, unsent: false };
  }
  const own = await placeLots(context, rows, line);
  const entered = await sendCodes(context, kind, rows, own);
  if (entered?.outcome.state !== 'unknown' || session.wasCarriedOut(entered.outcome)) return entered;
  unheard.set(first, entered);
  // After the first try without an answer the codes go again by themselves; after the second the user has to look.
  return { ...entered, unsent: !last || entered.outcome.unsent };
}

/** Those whose goods are on no line that has changed. A code that is in must not be named: it would be billed twice. */
async function missingOf(
  { app, session }: EditContext,
  rows: Row[],
  before: Map<LineId, Row>,
): Promise<RefusedCode[]> {
  const lines = session.linesChangedSince(before).map(({ line }) => line);
  // All of them go out again.
  if (!lines.length) return [];
  const isIn = async ({ no, miktar }: Row): Promise<boolean | undefined> => {
    if (toBigOrZero(miktar).lt(0) || lines.some(({ barkodListesi }) => barkodListesi?.includes(no)))
      return true;
    const args = { barkodtipi: 'BARKOD', barkodlist: [no] };
    const found = rowsOf<Row>(await withRetries(app.callServer)(methods.barkodOku, args, { silent: true }));
    return found && lines.some(line => sameKey(stockOrServiceOf(line)._key, found[0]?.stokkart?._key));
  };
  const are = await Promise.all(rows.map(isIn));
  const unread = rows.filter((_, at) => are[at] === undefined).map(({ no }) => no);
  const look = translate._('Yanıt alınamadı. Bu kodlar eklenmiş mi, satırlara bakın:');
  if (unread.length) await app.askUser('Uyarı!', [look, ...unread].join('\n'), ['Tamam'], 'Warning');
  return rows
    .filter((_, at) => are[at] === false)
    .map(entry => ({ entry, reason: `${entry.no}: ${translate._('Satırlarda yok.')}` }));
}
