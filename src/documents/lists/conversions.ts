import { ACCEPTED, type SifType } from '@/core/documentKinds';
import { isYes } from '@/core/flags';
import { hasKey } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import type { ListContext, Row } from '@/framework/list/types';
import { type Conversion, type KindQuestion, saleKindQuestion } from '@/framework/records/documentConversion';
import { selectedTotal } from '@/framework/records/selectedTotal';

const GIVEN = '1';
const RECEIVED = '2';

/** What was ordered from a supplier comes in as a purchase, what a customer ordered is sold. */
const trade =
  (into: 'IRS' | 'FAT') =>
  ({ turu }: Row) =>
    String(turu) === GIVEN ? '1' : String(turu) === RECEIVED ? saleKindQuestion(into) : undefined;

const consignment = (words: string, kinds: KindQuestion['kinds']): KindQuestion => ({
  text: `Konsinye işlem türünü seçiniz: \n ${words}`,
  kinds,
});
const CONSIGNED_IN = consignment('KG.(Konsinye Giriş), KCI.(Konsinye Çıkış İade)', { KG: '4', KCI: '11' });
const CONSIGNED_OUT = consignment('KC.(Konsinye Çıkış), KGI.(Konsinye Giriş İade)', { KC: '5', KGI: '9' });

function notReady(row: Row): string | undefined {
  if (row.onay !== ACCEPTED) return 'scf02096';
  return row.siparisdurum === '- Tamamı Sevk Edilmiş' ? 'scf02129' : undefined;
}

const hasSlips = (row: Row) => hasKey(row.bagliteslimatfisleri);

/** In lists that a document takes its lines from: why nothing of this one can be taken over. */
export const takenOver = (refuse: (row: Row) => string | undefined) => ({
  refusalReason: (row: Row, list: ListContext) =>
    list.screenParams.props.isTransfer ? refuse(row) : undefined,
  describeSelection: selectedTotal('net'),
});
export const goesOnBySlips = (row: Row) => (hasSlips(row) ? 'scf03647' : undefined);
const CANCELLED = 'scf02334';
export const wasCancelled = (row: Row) => (row.iptal === 'X' ? CANCELLED : undefined);

const fromOrder = (
  into: SifType,
  kindFor: Conversion['kindFor'],
  more: Partial<Conversion> = {},
): Conversion => ({
  from: 'SIP',
  into,
  method: 'siparisfisi',
  // Goods that delivery slips announce go on from those, or they would leave twice.
  refusalFor: row => goesOnBySlips(row) ?? notReady(row),
  kindFor,
  ...more,
});

export const order = {
  dispatch: fromOrder('IRS', trade('IRS')),
  invoice: fromOrder('FAT', trade('FAT')),
  consign: fromOrder('IRS', row => (String(row.turu) === GIVEN ? CONSIGNED_IN : CONSIGNED_OUT), {
    method: 'siparisfisikarsi',
  }),
  /** What a customer ordered is ordered from a supplier, and the other way round. */
  counterOrder: fromOrder('SIP', row => ({ [GIVEN]: RECEIVED, [RECEIVED]: GIVEN })[String(row.turu)], {
    refusalFor: notReady,
  }),
  deliver: fromOrder('TSL', row => [GIVEN, RECEIVED].find(kind => kind === String(row.turu)), {
    refusalFor: row =>
      notReady(row) ??
      (hasSlips(row) && toBigOrZero(row.toplammiktar).lte(toBigOrZero(row.teslimatmiktar))
        ? 'scf03707'
        : undefined),
  }),
};

const wasShipped = (row: Row) =>
  hasKey(row.irsaliyefisno) || hasKey(row._key_scf_irsaliye) ? 'scf03641' : undefined;

const fromSlip = (into: SifType, kindFor: Conversion['kindFor']): Conversion => ({
  from: 'TSL',
  into,
  method: 'teslimatfisi',
  refusalFor: wasShipped,
  kindFor,
});

export const deliverySlip = {
  dispatch: fromSlip('IRS', trade('IRS')),
  invoice: fromSlip('FAT', trade('FAT')),
  consign: fromSlip('IRS', () => CONSIGNED_IN),
};

/** Kinds of invoices, by the dispatch note's kind. */
const INVOICES: Record<string, string> = {
  ...{ 1: '1', 4: '1', 12: '1', 15: '15', 6: '6', 9: '6' },
  ...{ 2: '2', 3: '3', 5: '3', 7: '7', 8: '8' },
};

export const invoiceOfNote: Conversion = {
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
  kindFor: row => INVOICES[String(row.turu)] ?? '',
};

/** A line of an order goes by the rules of dispatch notes. */
export const invoiceOfOrderLine: Conversion = { ...invoiceOfNote, from: 'SIP', method: 'siparis' };

/** The same for a list of lines: it is the whole document that becomes another one. */
export const ofLine = (how: Conversion, field: string): Conversion => ({
  ...how,
  documentOfLine: row => ({ ...row, _key: row[field] }),
});
