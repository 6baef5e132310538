import { type Depo, data, defaultBranch, defaultWarehouseIn, warehouseNameWithBranch } from '@/core/data';
import { findRowByKey, hasKey, keyOf, sameKey } from '@/core/keys';
import { branchOrWarehouseName } from '@/framework/form/template';
import type { Values } from '@/framework/form/types';
import { BRANCH, DEPOTS } from './header';

export const LEAVES = 'Malzemenin çıktığı depo';
/** The one that the parts leave; the other has the device. */
const [, USED] = DEPOTS as [string, string];

/** The one in which the user's new forms begin. Who has none of his own and works in several begins just anywhere. */
const ownDepot = (): Depo | undefined =>
  hasKey(data.ontanimli__key_sis_depo) || data.depoListIslem.length === 1
    ? findRowByKey(data.depolar, defaultWarehouseIn(defaultBranch()))
    : undefined;

/** Which warehouse a form's parts leave, and the user's own if that is another one. */
export function partsLeave(values: Values): { name: string; own?: Depo } {
  const used = findRowByKey(data.depolar, keyOf(values[USED]));
  const own = ownDepot();
  return {
    name: used ? warehouseNameWithBranch(used) : (branchOrWarehouseName(values[USED]) ?? ''),
    ...(!sameKey(own?._key, keyOf(values[USED])) && { own }),
  };
}

/** A form has one warehouse for all its parts: those that were stored before move to another one, too. */
export const isMoved = (stored: Values, values: Values): boolean =>
  !sameKey(keyOf(stored[USED]), keyOf(values[USED]));

/** What is set for them to leave the user's own. A branch brings its warehouse along. */
export const toOwn = (values: Values): [field: string, key: unknown] => {
  const branch = defaultBranch();
  return sameKey(branch, keyOf(values[BRANCH])) ? [USED, defaultWarehouseIn(branch)] : [BRANCH, branch];
};
