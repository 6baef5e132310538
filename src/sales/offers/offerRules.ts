import { currentTime } from '@/core/days';
import { ACCEPTED, type SifType } from '@/core/documentKinds';
import type { OfferRow } from '@/core/records/documents';
import { type Conversion, saleKindQuestion } from '@/framework/records/documentConversion';

/**
 * Returns why an offer can't become an order or an invoice: it isn't accepted, some of it was ordered, or all of it was
 * invoiced.
 */
function conversionRefusal(row: OfferRow): string | undefined {
  if (row.onay !== ACCEPTED) return 'Sadece onaylanmış tekliflere işlem yapılabilir!';
  if (row.siparisdurum !== '- Siparis Yok.') return 'Tamamı Sipariş Edilmiş!';
  if (row.faturadurum !== '+ Bekleyen Miktarlar Var') return 'Tamamı faturalandırılmış!';
  return undefined;
}

/** A given offer (1) becomes an order from a customer (2), a received one (2) an order to a supplier (1). */
const ORDER_KIND_BY_OFFER_KIND: Record<string, string> = { 1: '2', 2: '1' };

/**
 * Returns how an offer becomes another type of document. `kindFor` returns the new document's `turu`, or a question for
 * the user.
 */
const createConversion = (into: SifType, kindFor: Conversion<OfferRow>['kindFor']): Conversion<OfferRow> => ({
  from: 'TEK',
  into,
  method: 'tekliffisi',
  refusesWithDialog: true,
  refusalFor: conversionRefusal,
  kindFor,
});

/** An offer becomes an order, without a question. */
export const offerToOrder = createConversion('SIP', row => ORDER_KIND_BY_OFFER_KIND[row.turu]);
/** A given offer becomes a retail or wholesale invoice, as the user chooses; a received one a purchase invoice. */
export const offerToInvoice = createConversion('FAT', row =>
  String(row.turu) === '1' ? saleKindQuestion('FAT') : String(row.turu) === '2' ? '1' : undefined,
);

/** Returns why the offer's approval can't be changed any more: all of it was ordered. */
export const approvalRefusal = (row: OfferRow): string | undefined =>
  row.siparisdurum === '+ Siparis Tamam.'
    ? `Tamamı Sevk edilmiş tekliflerin Fiş No(${row.fisno})onay durumu değiştirilemez.`
    : undefined;

/**
 * Returns whether nobody has accepted or rejected the offer and its last day was in an earlier year. False for a day in
 * this year, even if it has passed, and without a last day.
 */
export const hasExpiredInEarlierYear = (
  row: Pick<OfferRow, 'onay' | 'sontarih'>,
  now = currentTime(),
): boolean =>
  ['TEKLIF', 'ANALIZ'].includes(row.onay) &&
  Number(String(row.sontarih).slice(0, 4) || 9999) < now.getFullYear();
