import { type Depo, data, defaultBranch, defaultWarehouseIn, warehouseNameWithBranch } from '@/core/data';
import { findRowByKey, hasKey, keyOf, sameKey } from '@/core/keys';
import { branchOrWarehouseName } from '@/framework/form/template';
import type { Values } from '@/framework/form/types';
import { BRANCH, PARTS_WAREHOUSE } from '../fields';

export const PARTS_LEAVE_FROM = 'Malzemenin çıktığı depo';

/**
 * Returns the warehouse that the user's new forms name. Undefined if he works in several and none is his default: then
 * none of them counts as his own.
 */
const defaultWarehouseOfUser = (): Depo | undefined =>
  hasKey(data.ontanimli__key_sis_depo) || data.depoListIslem.length === 1
    ? findRowByKey(data.depolar, defaultWarehouseIn(defaultBranch()))
    : undefined;

/**
 * Returns the name of the warehouse that a form's parts leave, '' if none is chosen. `userWarehouse`: the user's own,
 * if that is another one.
 */
export function partsWarehouse(values: Values): { name: string; userWarehouse?: Depo } {
  const chosenWarehouse = findRowByKey(data.depolar, keyOf(values[PARTS_WAREHOUSE]));
  const userWarehouse = defaultWarehouseOfUser();
  return {
    name: chosenWarehouse
      ? warehouseNameWithBranch(chosenWarehouse)
      : (branchOrWarehouseName(values[PARTS_WAREHOUSE]) ?? ''),
    ...(!sameKey(userWarehouse?._key, keyOf(values[PARTS_WAREHOUSE])) && { userWarehouse }),
  };
}

/**
 * Returns whether the parts leave another warehouse than in the stored form. The warehouse counts for all parts of a
 * form, so that changes the stored parts, too.
 */
export const hasWarehouseChanged = (stored: Values, values: Values): boolean =>
  !sameKey(keyOf(stored[PARTS_WAREHOUSE]), keyOf(values[PARTS_WAREHOUSE]));

/**
 * Returns the field to change, and its new key, so that the parts leave the user's own warehouse: the warehouse, or the
 * branch if that is another one. The form sets the warehouse when the branch changes. Changes nothing itself.
 */
export const changeToUserWarehouse = (values: Values): [field: string, key: unknown] => {
  const branch = defaultBranch();
  return sameKey(branch, keyOf(values[BRANCH]))
    ? [PARTS_WAREHOUSE, defaultWarehouseIn(branch)]
    : [BRANCH, branch];
};
