import type { BankAccountRow } from '@/core/records/bank';
import { reportAction } from '@/framework/list/standardActions';

/** What lists and reports need to know of a bank account. */
export type BankAccountSummary = Pick<BankAccountRow, '_key' | 'hesapkodu' | 'hesapadi'>;

export const VIEW_MOVEMENTS_RIGHT = 'bcs.bcs1000.05';

export const statementAction = reportAction<BankAccountSummary>(
  'bcs1010a',
  'Banka Hesap Ekstresi',
  ({ _key, hesapkodu }) => ({ hesapkodu: { _key, hesapkodu } }),
  VIEW_MOVEMENTS_RIGHT,
);
