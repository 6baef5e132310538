import { zxcommon } from '@/core/zxcommon';
import type { Right, Rights } from './types';

/** Whether the user has the right. `true` is everybody's, undefined nobody's. */
export const hasRight = (right: Right): boolean =>
  right === true || (Boolean(right) && zxcommon.getAuth(right as string));

/** Returns which of a list's rights the user has. */
export const checkRights = (rights: Rights): Record<keyof Rights, boolean> => ({
  list: hasRight(rights.list),
  view: hasRight(rights.view),
  add: hasRight(rights.add),
  change: hasRight(rights.change),
  remove: hasRight(rights.remove),
});
