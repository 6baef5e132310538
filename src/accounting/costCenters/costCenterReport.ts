import type { CostCenter } from '@/core/records/accounting';
import type { Right } from '@/core/rights';
import { reportAction } from '@/framework/list/standardActions';
import type { ListAction } from '@/framework/list/types';

/** What a list or report has to know of the cost centre that it is about. */
export type CostCenterName = Partial<Pick<CostCenter, '_key' | 'kodu' | 'aciklama'>>;

/** Creates a menu entry that opens the report with all costs of a cost centre. Only users with this right see it. */
export const createStatementReport = (right: Right): ListAction<CostCenterName> =>
  reportAction('muh1110a', 'Masraf Merkezi Ekstresi', ({ _key, kodu }) => ({ kodu: { _key, kodu } }), right);
