import { keyOf, type Row, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import { type CallOutcome, rowsOf, withRetries } from '@/core/webservice';
import { type EditContext, sendCodes } from '@/framework/session/editContext';
import type { LineId } from '@/framework/session/editingSession';
import { productOrServiceOf, quantityWithoutLot } from '@/framework/session/lineInfo';
import { BARCODE_MODE } from './scanModes';

/** A code that wasn't stored, with the text to show. */
export interface RefusedCode {
  entry: Row;
  reason: string;
}

interface SentCodes {
  outcome: CallOutcome<any>;
  /** The record's lines before these codes were sent. */
  before: Map<LineId, Row>;
  /** None of the codes has reached the server, as far as is known. They can be sent again. */
  unsent?: boolean;
  /** Only if many codes were sent without an answer: those that aren't on the record's lines. */
  missing?: RefusedCode[];
}

/** Calls without an answer, by the first of their codes. */
const unansweredCodes = new WeakMap<Row, SentCodes>();
/** Returns whether a code was sent without an answer, so that it may be stored. */
export const isUnanswered = (entry: Row): boolean => unansweredCodes.has(entry);

/**
 * Sends codes into the open record. If an earlier try had no answer, reads the record first, and sends nothing if that
 * try has stored them. The caller shows a refusal. Undefined if the editing session can't be restored, after telling
 * the user.
 */
export async function sendCodesOnce(
  context: EditContext,
  kind: string,
  entries: Row[],
  line?: LineId,
): Promise<SentCodes | undefined> {
  const sent = await sendUnlessStored(context, kind, entries, line);
  const isLost = sent?.outcome.state === 'unknown' && kind === BARCODE_MODE.codeKind && entries.length > 1;
  return isLost ? { ...sent, missing: await findMissingCodes(context, entries, sent.before) } : sent;
}

/**
 * Sets the missing quantities of lots in `entries`: as much as the product's line still lacks lots for, else 1. Asks
 * the server for the lots' products. Returns the line that a single lot belongs to, else `line`.
 */
async function fillLotQuantities(
  { session, app }: EditContext,
  entries: Row[],
  line?: LineId,
): Promise<LineId | undefined> {
  const lacksQuantity = ({ turu, miktar }: Row) => turu === 'L' && miktar === undefined;
  if (!entries.some(lacksQuantity)) return line;
  const linesWithoutLots = [...session.linesById()]
    .filter(([id]) => line === undefined || id === line)
    .map(([id, one]) => ({ id, stock: keyOf(productOrServiceOf(one)), lacks: quantityWithoutLot(one) }))
    .filter(({ lacks }) => lacks.gt(0));
  const fetchProductKeys = async ({ no }: Row) => {
    const filters = [{ field: 'numarasi', operator: '=', value: no }];
    const args = { filters, sorts: [], params: {}, limit: 50, offset: 0 };
    const lots =
      linesWithoutLots.length && rowsOf<Row>(await app.callServer('scf_lot_listele', args, { silent: true }));
    return (lots || []).map(lot => keyOf(lot._key_kalemturu));
  };
  const entriesWithProducts = await Promise.all(
    entries.map(async row => ({ row, stocks: await fetchProductKeys(row) })),
  );
  let lineOfLot = line;
  for (const { row, stocks } of entriesWithProducts.toSorted(
    (a, b) => Number(lacksQuantity(a.row)) - Number(lacksQuantity(b.row)),
  )) {
    const matchingLine = linesWithoutLots.find(
      ({ stock, lacks }) => lacks.gt(0) && stocks.some(one => sameKey(one, stock)),
    );
    row.miktar ??= matchingLine?.lacks.toFixed() ?? '1';
    if (!matchingLine) continue;
    matchingLine.lacks = matchingLine.lacks.minus(toBigOrZero(row.miktar));
    lineOfLot = matchingLine.id;
  }
  return entries.length === 1 ? lineOfLot : line;
}

/**
 * Sends the codes, unless the record shows that an earlier try without an answer has stored them. The caller shows a
 * refusal. Undefined if the editing session can't be restored, after telling the user.
 */
async function sendUnlessStored(
  context: EditContext,
  kind: string,
  entries: Row[],
  line?: LineId,
): Promise<SentCodes | undefined> {
  const { session } = context;
  const [first] = entries as [Row];
  const lastTry = unansweredCodes.get(first);
  if (lastTry) {
    if (!(await context.ensureSession())) return undefined;
    // Without reading the record nothing is sent. `before` gets its present lines, so that lines added by colleagues
    // since the first try aren't taken for these codes.
    if (!(await session.rereadRecord())) return { ...lastTry, before: session.linesById(), unsent: true };
    unansweredCodes.delete(first);
    if (session.wasCarriedOut(lastTry.outcome)) return { ...lastTry, unsent: false };
  }
  const lineOfLot = await fillLotQuantities(context, entries, line);
  const sent = await sendCodes(context, kind, entries, lineOfLot);
  if (sent?.outcome.state !== 'unknown' || session.wasCarriedOut(sent.outcome)) return sent;
  unansweredCodes.set(first, sent);
  // After the first try without an answer the codes are sent again by themselves; after the second the user has to
  // check.
  return { ...sent, unsent: !lastTry || sent.outcome.unsent };
}

/**
 * Returns the codes whose products are on none of the lines changed since `linesBefore`. [] if no line has changed, as
 * all codes are sent again then. Asks the server for each product; codes without an answer are only shown to the user.
 */
async function findMissingCodes(
  { app, session }: EditContext,
  entries: Row[],
  linesBefore: Map<LineId, Row>,
): Promise<RefusedCode[]> {
  const lines = session.linesChangedSince(linesBefore).map(({ line }) => line);
  // No line has changed, so none is stored and all are sent again.
  if (!lines.length) return [];
  const isOnLine = async ({ no, miktar }: Row): Promise<boolean | undefined> => {
    if (toBigOrZero(miktar).lt(0) || lines.some(({ barkodListesi }) => barkodListesi?.includes(no)))
      return true;
    const args = { barkodtipi: 'BARKOD', barkodlist: [no] };
    const found = rowsOf<Row>(await withRetries(app.callServer)(methods.barkodOku, args, { silent: true }));
    return found && lines.some(line => sameKey(productOrServiceOf(line)._key, found[0]?.stokkart?._key));
  };
  const results = await Promise.all(entries.map(isOnLine));
  const unansweredCodesText = entries.filter((_, at) => results[at] === undefined).map(({ no }) => no);
  const look = translate._('Yanıt alınamadı. Bu kodlar eklenmiş mi, satırlara bakın:');
  if (unansweredCodesText.length)
    await app.askUser('Uyarı!', [look, ...unansweredCodesText].join('\n'), ['Tamam'], 'Warning');
  return entries
    .filter((_, at) => results[at] === false)
    .map(entry => ({ entry, reason: `${entry.no}: ${translate._('Satırlarda yok.')}` }));
}
