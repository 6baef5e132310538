import type { LedgerAccount } from '@/core/records/accounting';
import { reportAction } from '@/framework/list/standardActions';
import type { ListAction } from '@/framework/list/types';

/** What a list or report has to know of the account that it is about. */
export type AccountName = Pick<LedgerAccount, '_key' | 'hesapkodu' | 'aciklama'> &
  Partial<Pick<LedgerAccount, 'hesapturu'>>;

/** Creates a menu entry that opens a report about one account. */
const createAccountReport = (code: string, text: string): ListAction<AccountName> =>
  reportAction(code, text, ({ _key, hesapkodu }) => ({ hesapkodu: { _key, hesapkodu } }), 'muh.muh1000.01');

/** Opens the report with all bookings on an account. */
export const ledgerReport = createAccountReport('muh1010a', 'Muavin Defteri');
/** Opens the report with the totals of an account. */
export const trialBalanceReport = createAccountReport('muh1030a', 'Mizan Raporu');
