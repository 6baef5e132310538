import { type Row, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import { type CallOutcome, collectTexts, rowsOf, withRetries } from '@/core/webservice';
import { type EditContext, sendCodes } from '@/framework/session/editContext';
import type { LineId } from '@/framework/session/editingSession';
import { detailName, productOrServiceOf, serialsOrLots } from '@/framework/session/lineInfo';
import { fillLotQuantities, noteLots } from '@/framework/session/lotQuantities';
import { serialsAddedSince } from '@/framework/session/scanLog';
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
}

/** Calls without an answer, by the first of their codes. */
const unansweredCodes = new WeakMap<Row, SentCodes>();
/** Returns whether a code was sent without an answer, so that it may be stored. */
export const isUnanswered = (entry: Row): boolean => unansweredCodes.has(entry);

/**
 * Sends codes into the open record, or only into its `line`. If an earlier try had no answer, reads the record first,
 * and sends nothing if that try has added them. May ask the user about quantities of lots: 'declined' if he doesn't agree.
 * Undefined if the editing session can't be rebuilt, which he knows. The caller shows other failures; without an answer
 * `unsent` tells whether it may send the codes again. If only some of several codes were added, it keeps the
 * `refusedCodes`: the record's edit log no longer has them.
 */
export async function sendCodesOnce(
  context: EditContext,
  kind: string,
  entries: Row[],
  line?: LineId,
): Promise<(SentCodes & { refusedCodes: RefusedCode[] }) | 'declined' | undefined> {
  const sent = await sendUnlessStored(context, kind, entries, line);
  if (!sent || sent === 'declined') return sent;
  const refusedCodes = entries.length > 1 ? await findRefusedCodes(context, kind, entries, sent) : [];
  context.session.logWriter.removeCodes(refusedCodes.map(({ entry }) => entry));
  return { ...sent, refusedCodes };
}

/** Sends the codes as `sendCodesOnce` promises, and returns the same without `refusedCodes`. */
async function sendUnlessStored(
  context: EditContext,
  kind: string,
  entries: Row[],
  line?: LineId,
): Promise<SentCodes | 'declined' | undefined> {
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
  const filled = await fillLotQuantities(context, entries, line);
  if (!filled) return 'declined';
  const sent = await sendCodes(context, kind, entries, filled.line);
  const isSerialOrLot = ({ turu, miktar }: Row) =>
    turu === 'S' || (turu === 'L' && toBigOrZero(miktar).gt(0));
  // Only about lots was the user asked before his line gets smaller.
  if (sent && entries.every(isSerialOrLot))
    noteLots(session, sent.before, first.turu === 'L' ? line : undefined);
  if (sent?.outcome.state !== 'unknown' || session.wasCarriedOut(sent.outcome)) return sent;
  unansweredCodes.set(first, sent);
  // After the first try without an answer the codes are sent again by themselves; after the second the user has to
  // check.
  return { ...sent, unsent: !lastTry || sent.outcome.unsent };
}

/** Returns those of several codes that aren't in the record although others are. [] if nothing was added. */
async function findRefusedCodes(
  context: EditContext,
  kind: string,
  entries: Row[],
  { outcome, before }: SentCodes,
): Promise<RefusedCode[]> {
  const { session } = context;
  if (outcome.state === 'unknown')
    return kind === BARCODE_MODE.codeKind ? findMissingCodes(context, entries, before) : [];
  const isPartlyAdded =
    session.linesChangedSince(before).length > 0 || serialsAddedSince(context, before).length > 0;
  return isPartlyAdded ? findNamedCodes(session.lines, entries, collectTexts(outcome.reply.errors)) : [];
}

/**
 * Finds the code that the server's error text is about, and returns it with that text. If several are named, the
 * longest, as a short one can be part of another. Undefined if none is.
 */
function findNamedCode(entries: Row[], reason: string): RefusedCode | undefined {
  const named = entries.filter(({ no = '' }) => no.length > 2 && reason.includes(no));
  const [entry] = named.sort((a, b) => b.no.length - a.no.length);
  return entry && { entry, reason };
}

/**
 * Returns the codes of a call that the server has refused, each with its error text: those that the texts name and, if
 * one names none, all serials that aren't on the `lines`. Leaves out serials that are: they were read twice; and barcodes and
 * lots that no text names.
 */
function findNamedCodes(lines: Row[], entries: Row[], reasons: string[]): RefusedCode[] {
  const named = reasons.map(reason => findNamedCode(entries, reason)).filter(one => !!one);
  const unclear = reasons.find(reason => named.every(one => one.reason !== reason));
  const others = entries.filter(row => row.turu === 'S' && named.every(({ entry }) => entry !== row));
  const serials = new Set(lines.flatMap(line => serialsOrLots(line)?.map(detailName) ?? []));
  return [...named, ...(unclear ? others.map(entry => ({ entry, reason: unclear })) : [])].filter(
    ({ entry: { turu, no = '' } }) => turu !== 'S' || !serials.has(no),
  );
}

/**
 * Returns the codes whose products are on none of the lines changed since `linesBefore`, each with the text to show. []
 * if no line has changed, as all codes are sent again then. Asks the server for each product. Codes for which it
 * doesn't answer aren't returned: the user is told to look for them himself.
 */
async function findMissingCodes(
  { app, session }: EditContext,
  entries: Row[],
  linesBefore: Map<LineId, Row>,
): Promise<RefusedCode[]> {
  const lines = session.linesChangedSince(linesBefore).map(({ line }) => line);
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
