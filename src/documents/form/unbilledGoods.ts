import type { ListFilterEntry } from '@/core/data';
import { Big, divideOrZero, sumField, toBigOrZero } from '@/core/numbers';
import type { AnyDocumentLine, DispatchNoteLineRow } from '@/core/records/documents';
import { translate } from '@/core/translate';
import { listArguments, rowsOf } from '@/core/webservice';
import { type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import { quantityWithUnit } from '@/framework/session/lineInfo';
import type { DocumentContext } from '../documentContext';
import { keyTextOf, listFilter, sameRef } from '../documentSetup';
import { joinFirstNames } from '../save/documentDraft';

/** A line of a dispatch note that an invoice bills. */
export interface BilledNoteLine extends DispatchNoteLineRow {
  /** How much came back of goods on consignment, in the main unit. No invoice credits that. Missing for other goods. */
  returned?: Big;
}

/** Kinds of dispatch notes for goods on consignment. */
const CONSIGNMENTS = ['4', '5'];

/**
 * Fetches all lines of the dispatch notes that an invoice bills, also those that it leaves out. [] if it bills none, or
 * the user may not list them. Undefined without an answer within 3 seconds, which isn't shown.
 */
export async function fetchBilledNoteLines({
  session,
  app,
}: DocumentContext): Promise<BilledNoteLine[] | undefined> {
  const fetchLines = async (...filters: ListFilterEntry[]) => {
    const query = listArguments({ filters, params: { __tumdonemler: true } });
    const options = { silent: true, ms: 3000 };
    const read = await app.callServer<DispatchNoteLineRow[]>(
      'scf_irsaliye_listele_ayrintili',
      query,
      options,
    );
    return read.state === 'refused' ? [] : rowsOf<DispatchNoteLineRow>(read);
  };
  const notes = new Set(
    session.lines.map(line => keyTextOf(line._key_scf_irsaliye_kalemi?._key_scf_irsaliye)).filter(Boolean),
  );
  if (!notes.size) return [];
  const rows = await fetchLines(listFilter('_key_scf_irsaliye', 'IN', [...notes].join()));
  const consigned = rows?.filter(({ turu }) => CONSIGNMENTS.includes(turu)) ?? [];
  if (!consigned.length) return rows;
  const returns = await fetchLines(
    listFilter('_key_scf_irsaliye_kalemi_iade', 'IN', consigned.map(keyTextOf).join()),
    listFilter('iptal', '=', '-'),
  );
  const returnedOf = (row: DispatchNoteLineRow) =>
    sumField(
      returns!.filter(one => sameRef(one._key_scf_irsaliye_kalemi_iade, row)),
      'anamiktar',
    );
  return returns && rows!.map(row => ({ ...row, returned: returnedOf(row) }));
}

/**
 * Returns how much of a dispatch note's line neither the open invoice nor an earlier one bills, without what came back,
 * in the main unit. Below 0 if they bill more than that.
 */
function unbilledQuantity({ session }: DocumentContext, row: BilledNoteLine): Big {
  const billedIn = (lines: readonly Partial<AnyDocumentLine>[] = []) =>
    sumField(
      lines.filter(line => sameRef(line._key_scf_irsaliye_kalemi, row)),
      'anamiktar',
    );
  // If the open invoice is stored already, the server has counted it.
  const earlier = toBigOrZero(row.faturaedilenmiktar).minus(billedIn(session.documentAtOpen?.m_kalemler));
  return toBigOrZero(row.anamiktar)
    .minus(earlier.gt(0) ? earlier : 0)
    .minus(billedIn(session.lines))
    .minus(row.returned ?? 0);
}

/** Returns a quantity of the line's goods in its own unit: "4 Adet Vida". `quantity`: in the main unit. */
function goodsInWords(row: BilledNoteLine, quantity: Big): string {
  const mainUnits = divideOrZero(toBigOrZero(row.anamiktar), toBigOrZero(row.miktar));
  const inUnit = quantity.div(mainUnits.gt(0) ? mainUnits : new Big(1)).round(3);
  return `${quantityWithUnit(inUnit, row.birim)} ${row.stokaciklama}`;
}

type InvoiceOfNotes = DocumentContext & { billedNoteLines: Promise<readonly BilledNoteLine[] | undefined> };

/**
 * Returns a warning for the question before a save with the goods of an invoice's dispatch notes that it doesn't bill:
 * a note that was billed in part may not be offered again. Says so, too, if their lines couldn't be read.
 */
export async function unbilledGoodsWarning(context: InvoiceOfNotes): Promise<RuleAnswer> {
  const rows = await context.billedNoteLines;
  if (!rows) return warning('İrsaliye kalemleri okunamadı, kontrol edin');
  const goods = rows.flatMap(row => {
    const quantity = unbilledQuantity(context, row);
    return quantity.gt(0) ? goodsInWords(row, quantity) : [];
  });
  return (
    goods.length > 0 && warning(`${translate._('İrsaliyede olup faturalanmayan')}: ${joinFirstNames(goods)}`)
  );
}

/**
 * Returns a warning with the goods on consignment that came back, if the invoice bills them all the same. Nothing if the
 * lines of its dispatch notes couldn't be read.
 */
export async function returnedConsignmentWarning(context: InvoiceOfNotes): Promise<RuleAnswer> {
  const rows = (await context.billedNoteLines) ?? [];
  const goods = rows.flatMap(row =>
    row.returned?.gt(0) && unbilledQuantity(context, row).lt(0) ? goodsInWords(row, row.returned) : [],
  );
  return goods.length > 0 && warning(`${translate._('Konsinyeden geri gelen')}: ${joinFirstNames(goods)}`);
}
