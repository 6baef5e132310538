import type { LedgerAccount } from '@/core/records/accounting';
import { reportAction } from '@/framework/list/standardActions';
import type { ListAction } from '@/framework/list/types';

/** What is known of the account that a list or report is about. */
export type AccountName = Pick<LedgerAccount, '_key' | 'hesapkodu' | 'aciklama'> &
  Partial<Pick<LedgerAccount, 'hesapturu'>>;

const createAccountReport = (code: string, text: string): ListAction<AccountName> =>
  reportAction(code, text, ({ _key, hesapkodu }) => ({ hesapkodu: { _key, hesapkodu } }), 'muh.muh1000.01');

export const ledgerReport = createAccountReport('muh1010a', 'Muavin Defteri');
export const trialBalanceReport = createAccountReport('muh1030a', 'Mizan Raporu');
