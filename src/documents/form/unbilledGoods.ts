import { Big, divideOrZero, sumField, toBigOrZero } from '@/core/numbers';
import type { AnyDocumentLine, DispatchNoteLineRow } from '@/core/records/documents';
import { translate } from '@/core/translate';
import { listArguments, rowsOf } from '@/core/webservice';
import { type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import { quantityWithUnit } from '@/framework/session/lineInfo';
import type { DocumentContext } from '../documentContext';
import { keyTextOf, listFilter, sameRef } from '../documentSetup';
import { joinFirstNames } from '../save/documentDraft';

/**
 * Fetches all lines of the dispatch notes that an invoice bills, also those that it leaves out. [] if it bills none, or
 * the user may not list them. Undefined without an answer within 3 seconds, which isn't shown.
 */
export async function fetchBilledNoteLines({
  session,
  app,
}: DocumentContext): Promise<DispatchNoteLineRow[] | undefined> {
  const notes = new Set(
    session.lines.map(line => keyTextOf(line._key_scf_irsaliye_kalemi?._key_scf_irsaliye)).filter(Boolean),
  );
  if (!notes.size) return [];
  const query = listArguments({
    filters: [listFilter('_key_scf_irsaliye', 'IN', [...notes].join())],
    params: { __tumdonemler: true },
  });
  const options = { silent: true, ms: 3000 };
  const read = await app.callServer<DispatchNoteLineRow[]>('scf_irsaliye_listele_ayrintili', query, options);
  return read.state === 'refused' ? [] : rowsOf(read);
}

/**
 * Returns how much of a dispatch note's line neither the open invoice nor an earlier one bills, as text: "4 Adet Vida".
 * Undefined if all is billed.
 */
function unbilledQuantity({ session }: DocumentContext, row: DispatchNoteLineRow): string | undefined {
  const billedIn = (lines: readonly Partial<AnyDocumentLine>[] = []) =>
    sumField(
      lines.filter(line => sameRef(line._key_scf_irsaliye_kalemi, row)),
      'anamiktar',
    );
  // If the open invoice is stored already, the server has counted it.
  const earlier = toBigOrZero(row.faturaedilenmiktar).minus(billedIn(session.documentAtOpen?.m_kalemler));
  const left = toBigOrZero(row.anamiktar)
    .minus(earlier.gt(0) ? earlier : 0)
    .minus(billedIn(session.lines));
  if (left.lte(0)) return undefined;
  const mainUnits = divideOrZero(toBigOrZero(row.anamiktar), toBigOrZero(row.miktar));
  const quantity = left.div(mainUnits.gt(0) ? mainUnits : new Big(1)).round(3);
  return `${quantityWithUnit(quantity, row.birim)} ${row.stokaciklama}`;
}

/**
 * Returns a warning for the question before a save with the goods of an invoice's dispatch notes that it doesn't bill:
 * a note that was billed in part may not be offered again. Says so, too, if their lines couldn't be read.
 */
export async function unbilledGoodsWarning(
  context: DocumentContext & { billedNoteLines: Promise<readonly DispatchNoteLineRow[] | undefined> },
): Promise<RuleAnswer> {
  const rows = await context.billedNoteLines;
  if (!rows) return warning('İrsaliye kalemleri okunamadı, kontrol edin');
  const goods = rows.flatMap(row => unbilledQuantity(context, row) ?? []);
  return (
    goods.length > 0 && warning(`${translate._('İrsaliyede olup faturalanmayan')}: ${joinFirstNames(goods)}`)
  );
}
