import { zxcommon } from '@/core/zxcommon';
import type { Right, Rights } from './types';

export const hasRight = (right: Right): boolean =>
  right === true || (Boolean(right) && zxcommon.getAuth(right as string));

export const checkRights = (rights: Rights): Record<keyof Rights, boolean> => ({
  list: hasRight(rights.list),
  view: hasRight(rights.view),
  add: hasRight(rights.add),
  change: hasRight(rights.change),
  remove: hasRight(rights.remove),
});
