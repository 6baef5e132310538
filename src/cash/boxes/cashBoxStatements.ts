import type { Key } from '@/core/keys';
import { reportAction } from '@/framework/list/standardActions';
import type { ListAction } from '@/framework/list/types';

export interface CashBoxSummary {
  _key: Key;
  kasakartkodu: string;
  adi: string;
}

/** Whoever holds it sees what goes in and out of a box. */
export const VIEW_MOVEMENTS_RIGHT = 'scf.scf3000.05';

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
