import type { Key } from '@/core/keys';
import { report } from '@/framework/list/entries';
import type { Action, Ctx } from '@/framework/list/types';
import { CASH_BOXES } from '@/framework/records/amounts';

export interface CashBox {
  _key: Key;
  kasakartkodu: string;
  adi: string;
}

/** Whoever holds it sees what goes in and out of a box. */
export const MOVEMENTS = 'scf.scf3000.05';

const reports = (
  [
    ['scf3010a', 'Kasa Hesap Ekstresi'],
    ['scf3010b', 'Kasa Hesap Ekstresi (Dövizli)'],
  ] as const
).map(
  ([code, text]): Action<CashBox> =>
    report(code, text, ({ _key, kasakartkodu }) => ({ kasakartkodu: { _key, kasakartkodu } }), MOVEMENTS),
);

/** They tell nothing but amounts. */
export const statements = (_row: unknown, c: Ctx): Action<CashBox>[] => (c.can(CASH_BOXES) ? reports : []);
