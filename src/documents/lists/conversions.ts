import { ACCEPTED, type SifType } from '@/core/documentKinds';
import { isYes } from '@/core/flags';
import { hasKey } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import type { ListContext, Row } from '@/framework/list/types';
import { type Conversion, type KindQuestion, saleKindQuestion } from '@/framework/records/documentConversion';
import { selectedTotal } from '@/framework/records/selectedTotal';

const TO_SUPPLIER = '1';
const FROM_CUSTOMER = '2';

/** What was ordered from a supplier comes in as a purchase, what a customer ordered is sold. */
const purchaseOrSaleKind =
  (into: 'IRS' | 'FAT') =>
  ({ turu }: Row) =>
    String(turu) === TO_SUPPLIER ? '1' : String(turu) === FROM_CUSTOMER ? saleKindQuestion(into) : undefined;

const consignmentQuestion = (words: string, kinds: KindQuestion['kinds']): KindQuestion => ({
  text: `Konsinye işlem türünü seçiniz: \n ${words}`,
  kinds,
});
const CONSIGNED_IN = consignmentQuestion('KG.(Konsinye Giriş), KCI.(Konsinye Çıkış İade)', {
  KG: '4',
  KCI: '11',
});
const CONSIGNED_OUT = consignmentQuestion('KC.(Konsinye Çıkış), KGI.(Konsinye Giriş İade)', {
  KC: '5',
  KGI: '9',
});

function orderRefusal(row: Row): string | undefined {
  if (row.onay !== ACCEPTED) return 'scf02096';
  return row.siparisdurum === '- Tamamı Sevk Edilmiş' ? 'scf02129' : undefined;
}

const hasDeliverySlips = (row: Row) => hasKey(row.bagliteslimatfisleri);

/** In lists that a document takes its lines from: why nothing of this one can be taken over. */
export const transferSelection = (refusalFor: (row: Row) => string | undefined) => ({
  refusalReason: (row: Row, list: ListContext) =>
    list.screenParams.props.isTransfer ? refusalFor(row) : undefined,
  describeSelection: selectedTotal('net'),
});
export const deliverySlipRefusal = (row: Row) => (hasDeliverySlips(row) ? 'scf03647' : undefined);
const CANCELLED = 'scf02334';
export const cancelledRefusal = (row: Row) => (row.iptal === 'X' ? CANCELLED : undefined);

const orderConversion = (
  into: SifType,
  kindFor: Conversion['kindFor'],
  more: Partial<Conversion> = {},
): Conversion => ({
  from: 'SIP',
  into,
  method: 'siparisfisi',
  // Goods that delivery slips announce go on from those, or they would leave twice.
  refusalFor: row => deliverySlipRefusal(row) ?? orderRefusal(row),
  kindFor,
  ...more,
});

export const orderConversions = {
  dispatch: orderConversion('IRS', purchaseOrSaleKind('IRS')),
  invoice: orderConversion('FAT', purchaseOrSaleKind('FAT')),
  consign: orderConversion('IRS', row => (String(row.turu) === TO_SUPPLIER ? CONSIGNED_IN : CONSIGNED_OUT), {
    method: 'siparisfisikarsi',
  }),
  /** What a customer ordered is ordered from a supplier, and the other way round. */
  counterOrder: orderConversion(
    'SIP',
    row => ({ [TO_SUPPLIER]: FROM_CUSTOMER, [FROM_CUSTOMER]: TO_SUPPLIER })[String(row.turu)],
    {
      refusalFor: orderRefusal,
    },
  ),
  deliver: orderConversion(
    'TSL',
    row => [TO_SUPPLIER, FROM_CUSTOMER].find(kind => kind === String(row.turu)),
    {
      refusalFor: row =>
        orderRefusal(row) ??
        (hasDeliverySlips(row) && toBigOrZero(row.toplammiktar).lte(toBigOrZero(row.teslimatmiktar))
          ? 'scf03707'
          : undefined),
    },
  ),
};

const shippedRefusal = (row: Row) =>
  hasKey(row.irsaliyefisno) || hasKey(row._key_scf_irsaliye) ? 'scf03641' : undefined;

const deliverySlipConversion = (into: SifType, kindFor: Conversion['kindFor']): Conversion => ({
  from: 'TSL',
  into,
  method: 'teslimatfisi',
  refusalFor: shippedRefusal,
  kindFor,
});

export const deliverySlipConversions = {
  dispatch: deliverySlipConversion('IRS', purchaseOrSaleKind('IRS')),
  invoice: deliverySlipConversion('FAT', purchaseOrSaleKind('FAT')),
  consign: deliverySlipConversion('IRS', () => CONSIGNED_IN),
};

/** Kinds of invoices, by the dispatch note's kind. */
const INVOICE_KIND_OF_NOTE: Record<string, string> = {
  ...{ 1: '1', 4: '1', 12: '1', 15: '15', 6: '6', 9: '6' },
  ...{ 2: '2', 3: '3', 5: '3', 7: '7', 8: '8' },
};

export const noteToInvoice: Conversion = {
  from: 'IRS',
  into: 'FAT',
  method: 'irsaliye',
  refusalFor(row, par) {
    const turu = String(row.turu);
    if (row.__fatura === 'F') return 'scf02157';
    if (row.iptal === 'X') return CANCELLED;
    if (row.muhasebelesme === 'M') return 'scf02158';
    if (turu === '13') return 'Teknik servisten faturalandırmayı deneyin.';
    if (row.eirsaliye_cevap === 'RED') return 'Reddedilen e-irsaliyeler faturalandırılamaz!';
    const isElectronic = (row.eirsaliye_durum_txt ?? '-') !== '-';
    if (isElectronic && !hasKey(row.eirs_cevap_key) && !isYes(par('efa.eirsaliye.faturalama'), true))
      return 'E-irsaliye yanıtı içeri alınmamış irsaliyeler faturalandırılamaz!';
    return turu === '11' ? 'scf02159' : undefined;
  },
  kindFor: row => INVOICE_KIND_OF_NOTE[String(row.turu)] ?? '',
};

/** A line of an order goes by the rules of dispatch notes. */
export const orderLineToInvoice: Conversion = { ...noteToInvoice, from: 'SIP', method: 'siparis' };

/** The same for a list of lines: it is the whole document that becomes another one. */
export const conversionFromLine = (conversion: Conversion, field: string): Conversion => ({
  ...conversion,
  documentOfLine: row => ({ ...row, _key: row[field] }),
});
