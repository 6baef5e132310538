import type { Key } from '@/core/keys';
import { report } from '@/framework/list/entries';

export interface BankAccount {
  _key: Key;
  hesapkodu: string;
  hesapadi?: string;
}

/** Whoever holds it sees what goes in and out of an account. */
export const MOVEMENTS = 'bcs.bcs1000.05';

export const statement = report<BankAccount>(
  'bcs1010a',
  'Banka Hesap Ekstresi',
  ({ _key, hesapkodu }) => ({ hesapkodu: { _key, hesapkodu } }),
  MOVEMENTS,
);
