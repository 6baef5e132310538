import { currentTime } from '@/core/days';
import { ACCEPTED, type SifType } from '@/core/documentKinds';
import type { OfferRow } from '@/core/records/documents';
import { type Conversion, saleKindQuestion } from '@/framework/records/documentConversion';

function conversionRefusal(row: OfferRow): string | undefined {
  if (row.onay !== ACCEPTED) return 'Sadece onaylanmış tekliflere işlem yapılabilir!';
  if (row.siparisdurum !== '- Siparis Yok.') return 'Tamamı Sipariş Edilmiş!';
  if (row.faturadurum !== '+ Bekleyen Miktarlar Var') return 'Tamamı faturalandırılmış!';
  return undefined;
}

/** By the offer's kind: given offers become orders that the company receives, and the other way round. */
const ORDER_KIND_BY_OFFER_KIND: Record<string, string> = { 1: '2', 2: '1' };

const createConversion = (into: SifType, kindFor: Conversion<OfferRow>['kindFor']): Conversion<OfferRow> => ({
  from: 'TEK',
  into,
  method: 'tekliffisi',
  refusesWithDialog: true,
  refusalFor: conversionRefusal,
  kindFor,
});

export const offerToOrder = createConversion('SIP', row => ORDER_KIND_BY_OFFER_KIND[row.turu]);
export const offerToInvoice = createConversion('FAT', row =>
  String(row.turu) === '1' ? saleKindQuestion('FAT') : String(row.turu) === '2' ? '1' : undefined,
);

export const approvalRefusal = (row: OfferRow): string | undefined =>
  row.siparisdurum === '+ Siparis Tamam.'
    ? `Tamamı Sevk edilmiş tekliflerin Fiş No(${row.fisno})onay durumu değiştirilemez.`
    : undefined;

/** The last day to accept it has passed: marked from the next year on. */
export const hasExpiredInEarlierYear = (
  row: Pick<OfferRow, 'onay' | 'sontarih'>,
  now = currentTime(),
): boolean =>
  ['TEKLIF', 'ANALIZ'].includes(row.onay) &&
  Number(String(row.sontarih).slice(0, 4) || 9999) < now.getFullYear();
