import { zxcommon } from '@/core/zxcommon';
import type { Right, Rights } from './types';

export const can = (right: Right): boolean =>
  right === true || (Boolean(right) && zxcommon.getAuth(right as string));

export const rightsOf = (rights: Rights): Record<keyof Rights, boolean> => ({
  list: can(rights.list),
  view: can(rights.view),
  add: can(rights.add),
  change: can(rights.change),
  remove: can(rights.remove),
});
