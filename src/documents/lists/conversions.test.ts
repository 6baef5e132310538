import { askUserWith } from '@/framework/form/testing';
import type { Row } from '@/framework/list/types';
import { askNewKind, type Conversion } from '@/framework/records/documentConversion';
import { deliverySlipConversions, noteToInvoice, orderConversions } from './conversions';

const given = { turu: 1, onay: 'KABUL', siparisdurum: '+ Bekleyen Miktarlar Var' };
const received = { ...given, turu: '2' };
const slips = (total: string, delivered: string) => ({
  ...received,
  bagliteslimatfisleri: 'TS000001',
  toplammiktar: total,
  teslimatmiktar: delivered,
});
const note = { turu: '3', __fatura: '-', iptal: '-', muhasebelesme: '-', eirsaliye_durum_txt: '-' };
const sent = { ...note, eirsaliye_durum_txt: 'Gönderildi', eirs_cevap_key: '0' };

/** The kind of the new document, the text that refused it, or "" when nothing came of it. */
async function become(how: Conversion, row: Row, answer?: string, faturalama = 'H'): Promise<string> {
  let told = '';
  const io = {
    askUser: askUserWith(async () => answer),
    showMessage: (text: string | readonly string[]) => {
      told = String(text);
    },
    userSettings: () => ({ parameter: () => faturalama }) as never,
  };
  return (await askNewKind(how, row, io)) ?? told;
}

test.each<[string, Conversion, Row, answer: string | undefined, becomes: string]>([
  ['given order: purchase note', orderConversions.dispatch, given, undefined, '1'],
  ['received order: the user says', orderConversions.dispatch, received, 'T. Satış', '3'],
  ['received order: retail', orderConversions.invoice, received, 'P. Satış', '2'],
  ['received order: question left', orderConversions.invoice, received, 'Vazgeç', ''],
  ['order of no known kind', orderConversions.invoice, { ...given, turu: 3 }, 'T. Satış', ''],
  [
    'not accepted comes before shipped',
    orderConversions.invoice,
    { siparisdurum: '- Tamamı Sevk Edilmiş' },
    '',
    'scf02096',
  ],
  ['shipped', orderConversions.dispatch, { ...given, siparisdurum: '- Tamamı Sevk Edilmiş' }, '', 'scf02129'],
  [
    'announced by slips',
    orderConversions.dispatch,
    { ...slips('5', '1'), onay: 'RET' },
    'T. Satış',
    'scf03647',
  ],
  ['consignment of a given order', orderConversions.consign, given, 'KCI', '11'],
  ['consignment of a received order', orderConversions.consign, received, 'KGI', '9'],
  ['counter order', orderConversions.counterOrder, received, undefined, '1'],
  ['delivery slip', orderConversions.deliver, received, undefined, '2'],
  ['half a unit is left to deliver', orderConversions.deliver, slips('10.5', '10'), undefined, '2'],
  ['nothing is left to deliver', orderConversions.deliver, slips('10.5', '10.5000'), undefined, 'scf03707'],
  [
    'slip of a received order',
    deliverySlipConversions.invoice,
    { turu: 2, irsaliyefisno: '' },
    'P. Satış',
    '2',
  ],
  [
    'slip that was shipped',
    deliverySlipConversions.dispatch,
    { turu: 2, irsaliyefisno: 'IR1' },
    '',
    'scf03641',
  ],
  [
    'line of a slip that was shipped',
    deliverySlipConversions.dispatch,
    { turu: 1, _key_scf_irsaliye: 5n },
    '',
    'scf03641',
  ],
  ['wholesale note', noteToInvoice, note, undefined, '3'],
  ['consigned goods', noteToInvoice, { ...note, turu: 4 }, undefined, '1'],
  ['returned consignment', noteToInvoice, { ...note, turu: '11' }, undefined, 'scf02159'],
  ['invoiced comes first', noteToInvoice, { ...note, __fatura: 'F', iptal: 'X' }, undefined, 'scf02157'],
  ['cancelled', noteToInvoice, { ...note, iptal: 'X', muhasebelesme: 'M' }, undefined, 'scf02334'],
  ['accounted', noteToInvoice, { ...note, muhasebelesme: 'M' }, undefined, 'scf02158'],
  [
    'rejected',
    noteToInvoice,
    { ...sent, eirsaliye_cevap: 'RED' },
    undefined,
    'Reddedilen e-irsaliyeler faturalandırılamaz!',
  ],
  [
    'unanswered',
    noteToInvoice,
    sent,
    undefined,
    'E-irsaliye yanıtı içeri alınmamış irsaliyeler faturalandırılamaz!',
  ],
  ['answered', noteToInvoice, { ...sent, eirs_cevap_key: 7n }, undefined, '3'],
])('%s', async (_, how, row, answer, becomes) => {
  expect(await become(how, row, answer)).toBe(becomes);
});

test('a company may invoice before the answer is in', async () => {
  expect(await become(noteToInvoice, sent, undefined, 'E')).toBe('3');
});
