import type { Choice, ListOption } from '@/framework/list/types';

/**
 * Returns a list option that says which vouchers count in the balances: official ones, the company's own ones, or both.
 * `names`: the texts of these choices, in this order; without a third one "both" isn't offered. Until the user chooses,
 * the server decides.
 */
export const createVoucherStateOption = (...names: string[]): ListOption => ({
  key: 'muhfisdurum',
  title: 'Fiş Durumu',
  choices: names.map((name, i): Choice => [String(i + 1), name]),
  requestPart: muhfisdurum => (muhfisdurum ? { params: { muhfisdurum } } : {}),
});
