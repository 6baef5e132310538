import type { FormCase } from '@/framework/form/testing';

const slips = [
  ['Ote1071', 'tutar'],
  ['Ote1081', 'gunluktutar'],
] as const;

export const cases: FormCase[] = slips.flatMap(([form, amount]): FormCase[] => [
  {
    form,
    does: 'keeps the lira that were typed, whatever the rate divides them into',
    mode: 'Modify',
    edits: { dovizkuru: '41.2041', toplamtutar: '880' },
    body: { toplamtutar: '880', [amount]: '21.357' },
  },
  {
    form,
    does: 'has another number than the slip that it is a copy of',
    mode: 'Copy',
    said: 'Fiş No alanlarını doldurunuz!',
  },
]);
