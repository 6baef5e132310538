import type { Key } from '@/core/keys';
import { reportAction } from '@/framework/list/standardActions';

export interface BankAccountSummary {
  _key: Key;
  hesapkodu: string;
  hesapadi?: string;
}

/** Whoever holds it sees what goes in and out of an account. */
export const VIEW_MOVEMENTS_RIGHT = 'bcs.bcs1000.05';

export const statementAction = reportAction<BankAccountSummary>(
  'bcs1010a',
  'Banka Hesap Ekstresi',
  ({ _key, hesapkodu }) => ({ hesapkodu: { _key, hesapkodu } }),
  VIEW_MOVEMENTS_RIGHT,
);
