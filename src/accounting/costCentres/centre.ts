import { reportAction } from '@/framework/list/standardActions';
import type { ListAction, Right } from '@/framework/list/types';

/** What was spent for a cost centre. */
export const statement = (right: Right): ListAction =>
  reportAction('muh1110a', 'Masraf Merkezi Ekstresi', ({ _key, kodu }) => ({ kodu: { _key, kodu } }), right);
