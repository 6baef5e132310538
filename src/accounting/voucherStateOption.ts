import type { Choice, ListOption } from '@/framework/list/types';

/**
 * Creates an option for lists with balances: whether official vouchers count, the company's own ones, or both. `names`:
 * the choices in this order. Without a choice the server decides.
 */
export const createVoucherStateOption = (...names: string[]): ListOption => ({
  key: 'muhfisdurum',
  title: 'Fiş Durumu',
  choices: names.map((name, i): Choice => [String(i + 1), name]),
  requestPart: muhfisdurum => (muhfisdurum ? { params: { muhfisdurum } } : {}),
});
