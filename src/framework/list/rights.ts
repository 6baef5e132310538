import { zxcommon } from '@/core/zxcommon';
import type { Right, Rights } from './types';

/** Whether the user has the right. `true` is everybody's, undefined nobody's. */
export const hasRight = (right: Right): boolean =>
  right === true || (Boolean(right) && zxcommon.getAuth(right as string));

/**
 * Returns for each right of a list whether the user has it: always true where the definition says `true` (everybody),
 * false where it names none. Shows nothing: the caller tells the user what he may not do.
 */
export const checkRights = (rights: Rights): Record<keyof Rights, boolean> => ({
  list: hasRight(rights.list),
  view: hasRight(rights.view),
  add: hasRight(rights.add),
  change: hasRight(rights.change),
  remove: hasRight(rights.remove),
});
