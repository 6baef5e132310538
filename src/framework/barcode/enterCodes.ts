import { keyOf, type Row, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { amount } from '@/core/numbers';
import { translate } from '@/core/translate';
import { insisting, type Outcome, rowsOf } from '@/core/webservice';
import type { LineId } from '../session/editingSession';
import { cardOf, lotsLackedBy } from '../session/lineCard';
import { type SessionRoad, scanInto } from '../session/road';
import { BARCODE } from './modes';

export interface RefusedCode {
  entry: Row;
  reason: string;
}

interface Entered {
  outcome: Outcome<any>;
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
export const isUnheard = (entry: Row): boolean => unheard.has(entry);

/**
 * Sends codes into a record. Where they went out before without an answer, the record is looked at first: they can be in.
 * Undefined: the user doesn't go on.
 */
export async function enterCodes(
  road: SessionRoad,
  kind: string,
  rows: Row[],
  line?: LineId,
): Promise<Entered | undefined> {
  const entered = await send(road, kind, rows, line);
  const isLost = entered?.outcome.state === 'unknown' && kind === BARCODE.kind && rows.length > 1;
  return isLost ? { ...entered, missing: await missingOf(road, rows, entered.before) } : entered;
}

/** A lot that was read without a quantity takes what its line lacks lots for: 3,12 kilos of cheese, a box of ten. */
async function placeOfLot(
  { session, io }: SessionRoad,
  row: Row,
  line?: LineId,
): Promise<LineId | undefined> {
  if (row.turu !== 'L' || row.miktar !== undefined) return line;
  const lines = [...session.linesById()].filter(([id]) => line === undefined || id === line);
  const lacking = lines.filter(([, one]) => lotsLackedBy(one).gt(0));
  const filters = [{ field: 'numarasi', operator: '=', value: row.no }];
  const args = { filters, sorts: [], params: {}, limit: 50, offset: 0 };
  const lots = lacking.length ? rowsOf<Row>(await io.call('scf_lot_listele', args, { silent: true })) : [];
  const [id, own] =
    lacking.find(([, one]) => lots?.some(lot => sameKey(keyOf(lot._key_kalemturu), keyOf(cardOf(one))))) ??
    [];
  row.miktar = own ? lotsLackedBy(own).toFixed() : '1';
  return id ?? line;
}

async function send(
  road: SessionRoad,
  kind: string,
  rows: Row[],
  line?: LineId,
): Promise<Entered | undefined> {
  const { session } = road;
  const [first] = rows as [Row];
  const last = unheard.get(first);
  if (last) {
    if (!(await road.renewed())) return undefined;
    // The record can't be read now, so nothing is sent. `before` is the record as it stands: what colleagues have
    // added since the first try isn't taken for these codes.
    if (!(await session.refresh())) return { ...last, before: session.linesById(), unsent: true };
    unheard.delete(first);
    if (session.wasDone(last.outcome)) return { ...last, unsent: false };
  }
  const own = await placeOfLot(road, first, line);
  const entered = await scanInto(road, kind, rows, own);
  if (entered?.outcome.state !== 'unknown' || session.wasDone(entered.outcome)) return entered;
  unheard.set(first, entered);
  // After the first try without an answer the codes go again by themselves; after the second the user has to look.
  return { ...entered, unsent: !last || entered.outcome.unsent };
}

/** Those whose goods are on no line that has changed. A code that is in must not be named: it would be billed twice. */
async function missingOf(
  { io, session }: SessionRoad,
  rows: Row[],
  before: Map<LineId, Row>,
): Promise<RefusedCode[]> {
  const lines = session.touchedSince(before).map(({ line }) => line);
  // All of them go out again.
  if (!lines.length) return [];
  const isIn = async ({ no, miktar }: Row): Promise<boolean | undefined> => {
    if (amount(miktar).lt(0) || lines.some(({ barkodListesi }) => barkodListesi?.includes(no))) return true;
    const args = { barkodtipi: 'BARKOD', barkodlist: [no] };
    const found = rowsOf<Row>(await insisting(io.call)(methods.barkodOku, args, { silent: true }));
    return found && lines.some(line => sameKey(cardOf(line)._key, found[0]?.stokkart?._key));
  };
  const are = await Promise.all(rows.map(isIn));
  const unread = rows.filter((_, at) => are[at] === undefined).map(({ no }) => no);
  const look = translate._('Yanıt alınamadı. Bu kodlar eklenmiş mi, satırlara bakın:');
  if (unread.length) await io.ask('Uyarı!', [look, ...unread].join('\n'), ['Tamam'], 'Warning');
  return rows
    .filter((_, at) => are[at] === false)
    .map(entry => ({ entry, reason: `${entry.no}: ${translate._('Satırlarda yok.')}` }));
}
