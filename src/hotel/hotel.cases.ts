import type { FormCase } from '@/framework/form/testing';

const numbered: [form: string, number: string][] = [
  ['Ote1071', 'Fiş No'],
  ['Ote1081', 'Fiş No'],
  ['Ote3201', 'Fiş No'],
  ['Ote1101', 'Kodu'],
];
const slips: [form: string, amount: string][] = [
  ['Ote1071', 'tutar'],
  ['Ote1081', 'gunluktutar'],
];

export const cases: FormCase[] = [
  ...numbered.map(
    ([form, number]): FormCase => ({
      form,
      does: 'has another number than the record that it is a copy of',
      mode: 'Copy',
      expectedMessage: `${number} alanlarını doldurunuz!`,
    }),
  ),
  ...slips.map(
    ([form, amount]): FormCase => ({
      form,
      does: 'keeps the lira that were typed, whatever the rate divides them into',
      mode: 'Modify',
      edits: { dovizkuru: '41.2041', toplamtutar: '880' },
      body: { toplamtutar: '880', [amount]: '21.357' },
    }),
  ),
  {
    form: 'Ote3201',
    does: 'what broke again waits to be mended, also as a copy of what was mended before',
    mode: 'Copy',
    record: row => row.durum === 'Ç',
    edits: { fisno: 'ARZ-9' },
    body: { durum: 'B', tarih: '2026-03-01', cozumtarihi: null, cozenpersonel: '' },
  },
  {
    form: 'Ote3101',
    does: 'something like what was handed back is still there',
    mode: 'Copy',
    record: row => row.durum === 'T',
    body: { durum: 'B', bildirimtarihi: '2026-03-01', teslimtarihi: null, teslimeden: '' },
  },
  {
    form: 'Ote2201',
    does: 'for another agency doesn’t stop the sales of the first one’s contract',
    mode: 'Copy',
    edits: { kodu: 'SD-9', _key_ote_acenta: { _key: 7 } },
    body: { _key_ote_acenta: 7, _key_ote_acenta_kontrat: 0 },
  },
  {
    form: 'Ote1001',
    does: 'has its price for a single night, too',
    mode: 'Modify',
    edits: { geceleme: '1', kisisayisi: '2' },
    body: { toplamodafiyatiyerel: '3200' },
  },
  {
    form: 'Ote1701',
    does: 'a note about another stay goes to the room of that one',
    mode: 'New',
    parameters: { keyNo: '5', misafiradisoyadi: 'Şule', odaKey: '3', odaNo: '101' },
    edits: {
      _key_ote_rezervasyonkarti: { _key: '6', rezno: 'R6', _key_ote_oda: '7', odano: '105' },
      aciklama: 'Yastık',
    },
    body: { _key_ote_rezervasyonkarti: '6', _key_ote_oda: '7' },
  },
];
