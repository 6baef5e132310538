import type { Key } from '@/core/keys';
import { reportAction } from '@/framework/list/standardActions';

export interface BankAccount {
  _key: Key;
  hesapkodu: string;
  hesapadi?: string;
}

/** Whoever holds it sees what goes in and out of an account. */
export const MOVEMENTS = 'bcs.bcs1000.05';

export const statement = reportAction<BankAccount>(
  'bcs1010a',
  'Banka Hesap Ekstresi',
  ({ _key, hesapkodu }) => ({ hesapkodu: { _key, hesapkodu } }),
  MOVEMENTS,
);
