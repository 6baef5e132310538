import { ACCEPTED, type SifType } from '@/core/documentKinds';
import { isYes } from '@/core/flags';
import { hasKey } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import type {
  AnyDocumentRow,
  DeliverySlipRow,
  DispatchNoteRow,
  DocumentLineRow,
  OrderRow,
} from '@/core/records/documents';
import type { ListContext, Row } from '@/framework/list/types';
import { type Conversion, type KindQuestion, saleKindQuestion } from '@/framework/records/documentConversion';
import { selectedTotal } from '@/framework/records/selectedTotal';

/** Kinds (`turu`) of orders and delivery slips: the company buys from a supplier, or sells to a customer. */
const TO_SUPPLIER = '1';
const FROM_CUSTOMER = '2';

/**
 * Returns a function that finds the kind (`turu`) of invoice or dispatch note for an order or delivery slip: '1' for a
 * purchase; for a sale the question whether it is wholesale or retail, which the caller asks.
 */
const purchaseOrSaleKind =
  (into: 'IRS' | 'FAT') =>
  ({ turu }: Pick<OrderRow, 'turu'>): ReturnType<Conversion['kindFor']> =>
    String(turu) === TO_SUPPLIER ? '1' : String(turu) === FROM_CUSTOMER ? saleKindQuestion(into) : undefined;

/** Returns the question for the kind of consignment note. `explanations` spells out the buttons' abbreviations. */
const consignmentQuestion = (explanations: string, kinds: KindQuestion['kinds']): KindQuestion => ({
  text: `Konsinye işlem türünü seçiniz: \n ${explanations}`,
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

/**
 * Returns why nothing can be made from an order: it isn't accepted, or all of it was shipped. Undefined if something
 * can. The text is for the user; the caller shows it.
 */
function orderRefusal(row: OrderRow): string | undefined {
  if (row.onay !== ACCEPTED) return 'scf02096';
  return row.siparisdurum === '- Tamamı Sevk Edilmiş' ? 'scf02129' : undefined;
}

/** Returns whether an order has delivery slips. */
const hasDeliverySlips = (row: Pick<Partial<OrderRow>, 'bagliteslimatfisleri'>): boolean =>
  hasKey(row.bagliteslimatfisleri);

/**
 * Returns the `pick` part of a list in which the user selects documents or lines to transfer into an open document. It
 * shows the selected rows' total. `refusalFor` returns why a row can't be selected for that; it isn't asked when the
 * list is opened for something else.
 */
export const transferSelection = <R extends Row>(refusalFor: (row: R) => string | undefined) => ({
  refusalReason: (row: R, list: ListContext) =>
    list.screenParams.props.isTransfer ? refusalFor(row) : undefined,
  describeSelection: selectedTotal('net'),
});

/**
 * Returns why an order, or one of its lines, can't be transferred: it has delivery slips. Its goods are transferred
 * from those, or they would leave the warehouse twice. Undefined if it has none.
 */
export const deliverySlipRefusal = (
  row: Pick<Partial<OrderRow>, 'bagliteslimatfisleri'>,
): string | undefined => (hasDeliverySlips(row) ? 'scf03647' : undefined);

const CANCELLED = 'scf02334';
/** Returns why a cancelled document can't be transferred. Undefined if it isn't cancelled. */
export const cancelledRefusal = (row: Pick<AnyDocumentRow, 'iptal'>): string | undefined =>
  row.iptal === 'X' ? CANCELLED : undefined;

/**
 * Returns how an order becomes another type of document. By default only accepted ones can that aren't wholly shipped
 * and have no delivery slips.
 */
const orderConversion = (
  into: SifType,
  kindFor: Conversion<OrderRow>['kindFor'],
  more: Partial<Conversion<OrderRow>> = {},
): Conversion<OrderRow> => ({
  from: 'SIP',
  into,
  method: 'siparisfisi',
  refusalFor: row => deliverySlipRefusal(row) ?? orderRefusal(row),
  kindFor,
  ...more,
});

/** What can be made from an order. */
export const orderConversions = {
  dispatch: orderConversion('IRS', purchaseOrSaleKind('IRS')),
  invoice: orderConversion('FAT', purchaseOrSaleKind('FAT')),
  consign: orderConversion('IRS', row => (String(row.turu) === TO_SUPPLIER ? CONSIGNED_IN : CONSIGNED_OUT), {
    method: 'siparisfisikarsi',
  }),
  /** Orders from a supplier what a customer has ordered, and the other way round. */
  counterOrder: orderConversion(
    'SIP',
    row => ({ [TO_SUPPLIER]: FROM_CUSTOMER, [FROM_CUSTOMER]: TO_SUPPLIER })[String(row.turu)],
    { refusalFor: orderRefusal },
  ),
  /** A delivery slip for what no earlier slip delivers. */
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

/** Returns why nothing can be made from a delivery slip: it has a dispatch note already. Undefined if it can. */
const shippedRefusal = (
  row: Partial<Pick<DeliverySlipRow, 'irsaliyefisno'> & Pick<DocumentLineRow, '_key_scf_irsaliye'>>,
): string | undefined =>
  hasKey(row.irsaliyefisno) || hasKey(row._key_scf_irsaliye) ? 'scf03641' : undefined;

/** Returns how a delivery slip becomes another type of document. */
const deliverySlipConversion = (
  into: SifType,
  kindFor: Conversion<DeliverySlipRow>['kindFor'],
): Conversion<DeliverySlipRow> => ({
  from: 'TSL',
  into,
  method: 'teslimatfisi',
  refusalFor: shippedRefusal,
  kindFor,
});

/** What can be made from a delivery slip. */
export const deliverySlipConversions = {
  dispatch: deliverySlipConversion('IRS', purchaseOrSaleKind('IRS')),
  invoice: deliverySlipConversion('FAT', purchaseOrSaleKind('FAT')),
  consign: deliverySlipConversion('IRS', () => CONSIGNED_IN),
};

/** Kinds (`turu`) of invoices, by the kind of the dispatch note. */
const INVOICE_KIND_OF_NOTE: Record<string, string> = {
  ...{ 1: '1', 4: '1', 12: '1', 15: '15', 6: '6', 9: '6' },
  ...{ 2: '2', 3: '3', 5: '3', 7: '7', 8: '8' },
};

/** Makes an invoice from a dispatch note, unless that is invoiced, cancelled, booked in the ledger or rejected. */
export const noteToInvoice: Conversion<DispatchNoteRow> = {
  from: 'IRS',
  into: 'FAT',
  method: 'irsaliye',
  refusalFor(row, parameter) {
    const turu = String(row.turu);
    if (row.__fatura === 'F') return 'scf02157';
    if (row.iptal === 'X') return CANCELLED;
    if (row.muhasebelesme === 'M') return 'scf02158';
    if (turu === '13') return 'Teknik servisten faturalandırmayı deneyin.';
    if (row.eirsaliye_cevap === 'RED') return 'Reddedilen e-irsaliyeler faturalandırılamaz!';
    const isElectronic = (row.eirsaliye_durum_txt ?? '-') !== '-';
    if (isElectronic && !hasKey(row.eirs_cevap_key) && !isYes(parameter('efa.eirsaliye.faturalama'), true))
      return 'E-irsaliye yanıtı içeri alınmamış irsaliyeler faturalandırılamaz!';
    return turu === '11' ? 'scf02159' : undefined;
  },
  kindFor: row => INVOICE_KIND_OF_NOTE[String(row.turu)] ?? '',
};

/** Makes an invoice from the order that a line belongs to, by the rules for dispatch notes. */
export const orderLineToInvoice: Conversion<DispatchNoteRow> = {
  ...noteToInvoice,
  from: 'SIP',
  method: 'siparis',
};

/**
 * Returns the same conversion for a list of lines. It converts the whole document to which the line belongs, not only
 * the line. `keyField`: the row's field with the document's key.
 */
export const conversionFromLine = <R extends Row>(
  conversion: Conversion<any>,
  keyField: keyof R & string,
): Conversion<R> => ({
  ...conversion,
  documentOfLine: row => ({ ...row, _key: row[keyField] }),
});
