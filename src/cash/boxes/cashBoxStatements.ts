import type { CashBoxRow } from '@/core/records/cash';
import { reportAction } from '@/framework/list/standardActions';
import type { ListAction } from '@/framework/list/types';

/** What lists and reports need to know of a cash box. */
export type CashBoxSummary = Pick<CashBoxRow, '_key' | 'kasakartkodu' | 'adi'>;

export const VIEW_MOVEMENTS_RIGHT = 'scf.scf3000.05';

/** Menu entries that open a cash box's statement, in the main currency and in foreign ones. */
export const statementActions = (
  [
    ['scf3010a', 'Kasa Hesap Ekstresi'],
    ['scf3010b', 'Kasa Hesap Ekstresi (Dövizli)'],
  ] as const
).map(
  ([code, text]): ListAction<CashBoxSummary> =>
    reportAction(
      code,
      text,
      ({ _key, kasakartkodu }) => ({ kasakartkodu: { _key, kasakartkodu } }),
      VIEW_MOVEMENTS_RIGHT,
    ),
);
