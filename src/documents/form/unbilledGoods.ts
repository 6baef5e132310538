import { Big, divideOrZero, sumField, toBig, toBigOrZero } from '@/core/numbers';
import type { AnyDocumentLine, DispatchNoteLineRow } from '@/core/records/documents';
import { translate } from '@/core/translate';
import { listArguments, rowsOf } from '@/core/webservice';
import { type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import { quantityWithUnit } from '@/framework/session/lineInfo';
import type { DocumentContext } from '../documentContext';
import { keyTextOf, listFilter, sameRef } from '../documentSetup';
import { MAIN_UNIT, returnableQuantity } from '../returns/returnableQuantity';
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

/** Kinds of dispatch notes for goods on consignment. What comes back of these isn't billed, so no invoice credits it. */
const CONSIGNMENTS = ['4', '5'];

/** Returns how many main units are in one unit of a dispatch note's line. */
function mainUnitsIn({ anamiktar, miktar }: DispatchNoteLineRow): Big {
  const units = divideOrZero(toBigOrZero(anamiktar), toBigOrZero(miktar));
  return units.gt(0) ? units : new Big(1);
}

/** Returns how much came back of goods on consignment, in the unit of their line. 0 for all other dispatch notes. */
function returnedQuantity(row: DispatchNoteLineRow): Big {
  if (!CONSIGNMENTS.includes(row.turu) || !toBig(row.iadekalanmiktar)) return new Big(0);
  const { quantity, unit } = returnableQuantity(row);
  return toBigOrZero(row.miktar).minus(unit === MAIN_UNIT ? quantity.div(mainUnitsIn(row)) : quantity);
}

/**
 * Returns how much of a dispatch note's line is still with the buyer and billed neither by the open invoice nor by an
 * earlier one, in the line's unit. Below 0 if they bill more than he has.
 */
function unbilledQuantity({ session }: DocumentContext, row: DispatchNoteLineRow): Big {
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
    .div(mainUnitsIn(row))
    .minus(returnedQuantity(row))
    .round(3);
}

/** Returns a text such as "4 Adet Vida". */
const goodsInWords = ({ birim, stokaciklama }: DispatchNoteLineRow, quantity: Big): string =>
  `${quantityWithUnit(quantity.round(3), birim)} ${stokaciklama}`;

type InvoiceOfNotes = DocumentContext & {
  billedNoteLines: Promise<readonly DispatchNoteLineRow[] | undefined>;
};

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
 * Returns a warning with the goods on consignment that came back, if the invoice bills them all the same. Undefined if
 * the lines of its dispatch notes couldn't be read.
 */
export async function returnedConsignmentWarning(context: InvoiceOfNotes): Promise<RuleAnswer> {
  const rows = await context.billedNoteLines;
  const goods = rows?.flatMap(row => {
    const returned = returnedQuantity(row);
    return returned.gt(0) && unbilledQuantity(context, row).lt(0) ? goodsInWords(row, returned) : [];
  });
  return !!goods?.length && warning(`${translate._('Konsinyeden geri gelen')}: ${joinFirstNames(goods)}`);
}
