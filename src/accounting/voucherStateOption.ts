import type { Choice, ListOption } from '@/framework/list/types';

/** Official and internal vouchers, as the company keeps them apart: balances count those of one state, or of all. */
export const createVoucherStateOption = (...names: string[]): ListOption => ({
  key: 'muhfisdurum',
  title: 'Fiş Durumu',
  choices: names.map((name, i): Choice => [String(i + 1), name]),
  requestPart: muhfisdurum => (muhfisdurum ? { params: { muhfisdurum } } : {}),
});
