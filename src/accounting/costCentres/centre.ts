import { report } from '@/framework/list/entries';
import type { Action, Right } from '@/framework/list/types';

/** What was spent for a cost centre. */
export const statement = (right: Right): Action =>
  report('muh1110a', 'Masraf Merkezi Ekstresi', ({ _key, kodu }) => ({ kodu: { _key, kodu } }), right);
