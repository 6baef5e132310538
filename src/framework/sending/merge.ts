import { keyOf, keyText, type Row } from '@/core/keys';
import { isSameValue } from './compare';

/**
 * Returns the groups, with those joined that have a field in common, also through a third one: `[['amount', 'rate'],
 * ['rate', 'lira']]` becomes one group of three. Each field is in one group only.
 */
export function joinGroups(groups: readonly (readonly string[])[]): string[][] {
  let result: Set<string>[] = [];
  for (const link of groups) {
    const overlapping = result.filter(group => link.some(name => group.has(name)));
    result = [
      ...result.filter(group => !overlapping.includes(group)),
      new Set([link, ...overlapping].flatMap(one => [...one])),
    ];
  }
  return result.map(group => [...group]);
}

/**
 * Returns the selected keys after two people have changed the same list: what either has added to `base` is in, what
 * either has removed isn't. With A B as `base`, A B C as `mine` and B as `theirs` that is B C. Asks nobody. A value
 * that isn't a list counts as empty.
 */
export function mergeSelections(base: unknown, mine: unknown, theirs: unknown): unknown[] {
  const toList = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
  const isIn = (value: unknown, key: unknown) =>
    toList(value).some(one => keyText(keyOf(one)) === keyText(keyOf(key)));
  return [
    ...toList(theirs).filter(key => isIn(mine, key) || !isIn(base, key)),
    ...toList(mine).filter(key => !isIn(base, key) && !isIn(theirs, key)),
  ];
}

/**
 * A record before (`base`) and after (`mine`) the user has changed it. `groups`: changed fields, together with those
 * that they only make sense with.
 */
interface EditedRecord {
  base: Row;
  mine: Row;
  groups: readonly (readonly string[])[];
  /** Returns whether a field is never a conflict, whoever has changed it. */
  isNeverAsked?(name: string): boolean;
}

/** Something that the user and a colleague have both changed. */
export interface Conflict {
  /** Where it is: "m_kalemler/17/" for a line, empty for the record's own fields. */
  path: string;
  /** Fields that only make sense together. Empty for a whole line that one of the two has removed. */
  names: readonly string[];
  mine?: Row;
  theirs?: Row;
}

/**
 * Returns the groups in which a colleague has changed a field since `base`, to another value than the user has. `now`:
 * the stored record.
 */
export function findConflicts({ base, mine, groups, isNeverAsked }: EditedRecord, now: Row): string[][] {
  const isConflict = (name: string) =>
    !isNeverAsked?.(name) && !isSameValue(now[name], base[name]) && !isSameValue(now[name], mine[name]);
  return groups.filter(group => group.some(isConflict)).map(group => [...group]);
}
