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
      said: `${number} alanlarını doldurunuz!`,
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
    form: 'Ote1001',
    does: 'has its price for a single night, too',
    mode: 'Modify',
    edits: { geceleme: '1', kisisayisi: '2' },
    body: { toplamodafiyatiyerel: '3200' },
  },
];
