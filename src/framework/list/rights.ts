import { hasRight } from '@/core/rights';
import type { Rights } from './types';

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
