import {
  data,
  defaultBranch,
  defaultWarehouseIn,
  type UserWarehouse,
  warehouseNameWithBranch,
} from '@/core/data';
import { findRowByKey, hasKey, type Key, keyOf, sameKey } from '@/core/keys';
import { branchOrWarehouseName } from '@/framework/form/template';
import type { FormValues } from '@/framework/form/types';
import { BRANCH, PARTS_WAREHOUSE, type ServiceFormValues } from '../fields';

export const PARTS_LEAVE_FROM = 'Malzemenin çıktığı depo';

/**
 * Returns the warehouse that counts as the user's own: his default one, or the only one in which he may work. Undefined
 * if he works in several and none is his default.
 */
const defaultWarehouseOfUser = (): UserWarehouse | undefined =>
  hasKey(data.ontanimli__key_sis_depo) || data.depoListIslem.length === 1
    ? findRowByKey(data.depolar, defaultWarehouseIn(defaultBranch()))
    : undefined;

/** The fields of a form that say which warehouse its parts leave. */
type WarehouseValues = Pick<FormValues<ServiceFormValues>, typeof PARTS_WAREHOUSE | typeof BRANCH>;

/**
 * Returns the name of the warehouse that a form's parts leave, with its branch; '' if none is chosen. `userWarehouse`:
 * the user's own, only if he has one and it isn't the chosen one.
 */
export function partsWarehouse(values: WarehouseValues): { name: string; userWarehouse?: UserWarehouse } {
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
 * Whether the parts leave another warehouse than in the stored form. It counts for all parts of a form, so a save then
 * moves the stored parts, too.
 */
export const hasWarehouseChanged = (stored: WarehouseValues, values: WarehouseValues): boolean =>
  !sameKey(keyOf(stored[PARTS_WAREHOUSE]), keyOf(values[PARTS_WAREHOUSE]));

/**
 * Returns what to set so that the parts leave the user's own warehouse: the name of the field and its new key. That is
 * the warehouse, or the branch if the form is in another one: the form then sets the branch's warehouse by itself.
 * Changes nothing; the caller sets the value.
 */
export const changeToUserWarehouse = (
  values: WarehouseValues,
): [field: typeof PARTS_WAREHOUSE | typeof BRANCH, key: Key | undefined] => {
  const branch = defaultBranch();
  return sameKey(branch, keyOf(values[BRANCH]))
    ? [PARTS_WAREHOUSE, defaultWarehouseIn(branch)]
    : [BRANCH, branch];
};
