import type { Key } from '@/core/keys';
import { report } from '@/framework/list/entries';
import type { Action, Ctx } from '@/framework/list/types';
import { BANK_ACCOUNTS } from '@/framework/records/amounts';

export interface BankAccount {
  _key: Key;
  hesapkodu: string;
  hesapadi?: string;
}

/** Whoever holds it sees what goes in and out of an account. */
export const MOVEMENTS = 'bcs.bcs1000.05';

const statement = report<BankAccount>(
  'bcs1010a',
  'Banka Hesap Ekstresi',
  ({ _key, hesapkodu }) => ({ hesapkodu: { _key, hesapkodu } }),
  MOVEMENTS,
);

/** They tell nothing but amounts. */
export const statements = (_row: unknown, c: Ctx): Action<BankAccount>[] =>
  c.can(BANK_ACCOUNTS) ? [statement] : [];
