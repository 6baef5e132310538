import { type Depo, data, defaultBranch, defaultWarehouseIn, warehouseNameWithBranch } from '@/core/data';
import { findRowByKey, hasKey, keyOf, sameKey } from '@/core/keys';
import { branchOrWarehouseName } from '@/framework/form/template';
import type { Values } from '@/framework/form/types';
import { BRANCH, WAREHOUSES } from './formDefinition';

export const PARTS_LEAVE_FROM = 'Malzemenin çıktığı depo';
/** The one that the parts leave; the other has the device. */
const [, PARTS_WAREHOUSE] = WAREHOUSES as [string, string];

/** The one in which the user's new forms begin. Who has none of his own and works in several begins just anywhere. */
const defaultWarehouseOfUser = (): Depo | undefined =>
  hasKey(data.ontanimli__key_sis_depo) || data.depoListIslem.length === 1
    ? findRowByKey(data.depolar, defaultWarehouseIn(defaultBranch()))
    : undefined;

/** Which warehouse a form's parts leave, and the user's own if that is another one. */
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

/** A form has one warehouse for all its parts: those that were stored before move to another one, too. */
export const hasWarehouseChanged = (stored: Values, values: Values): boolean =>
  !sameKey(keyOf(stored[PARTS_WAREHOUSE]), keyOf(values[PARTS_WAREHOUSE]));

/** What is set for them to leave the user's own. A branch brings its warehouse along. */
export const changeToUserWarehouse = (values: Values): [field: string, key: unknown] => {
  const branch = defaultBranch();
  return sameKey(branch, keyOf(values[BRANCH]))
    ? [PARTS_WAREHOUSE, defaultWarehouseIn(branch)]
    : [BRANCH, branch];
};
