import type { Key } from '@/core/keys';
import { reportAction } from '@/framework/list/standardActions';
import type { ListAction } from '@/framework/list/types';

export interface LedgerAccount {
  _key: Key;
  hesapkodu: string;
  aciklama: string;
  hesapturu?: string;
}

const about = (code: string, text: string): ListAction<LedgerAccount> =>
  reportAction(code, text, ({ _key, hesapkodu }) => ({ hesapkodu: { _key, hesapkodu } }), 'muh.muh1000.01');

export const ledger = about('muh1010a', 'Muavin Defteri');
export const trialBalance = about('muh1030a', 'Mizan Raporu');
