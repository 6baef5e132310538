import type { CostCenter } from '@/core/records/accounting';
import { reportAction } from '@/framework/list/standardActions';
import type { ListAction, Right } from '@/framework/list/types';

/** What is known of the cost centre that a list or report is about. */
export type CostCenterName = Partial<Pick<CostCenter, '_key' | 'kodu' | 'aciklama'>>;

/** What was spent for a cost centre. */
export const createStatementReport = (right: Right): ListAction<CostCenterName> =>
  reportAction('muh1110a', 'Masraf Merkezi Ekstresi', ({ _key, kodu }) => ({ kodu: { _key, kodu } }), right);
