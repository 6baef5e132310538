import { keyOf, keyText, type Row } from '@/core/keys';
import { isSameValue } from './compare';

/** Names that belong together, out of links between them: an amount, its rate and what it is in lira are one. */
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

/** Of several that two people have chosen what each has added or taken away holds. */
export function mergeSelections(base: unknown, mine: unknown, theirs: unknown): unknown[] {
  const toList = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
  const isIn = (value: unknown, key: unknown) =>
    toList(value).some(one => keyText(keyOf(one)) === keyText(keyOf(key)));
  return [
    ...toList(theirs).filter(key => isIn(mine, key) || !isIn(base, key)),
    ...toList(mine).filter(key => !isIn(base, key) && !isIn(theirs, key)),
  ];
}

/** What the user has changed of a record, and how it was then. */
interface EditedRecord {
  base: Row;
  mine: Row;
  groups: readonly (readonly string[])[];
  /** Whether nobody has to be asked about it, whoever has changed it. */
  isNeverAsked?(name: string): boolean;
}

/** What two people have changed. */
export interface Conflict {
  /** Where: "m_kalemler/17/"; empty for the record's own fields. */
  path: string;
  /** Fields that only make sense together; none for a whole line that one of the two has removed. */
  names: readonly string[];
  mine?: Row;
  theirs?: Row;
}

/** Groups in which somebody else has changed something since. */
export function findConflicts({ base, mine, groups, isNeverAsked }: EditedRecord, now: Row): string[][] {
  const isConflict = (name: string) =>
    !isNeverAsked?.(name) && !isSameValue(now[name], base[name]) && !isSameValue(now[name], mine[name]);
  return groups.filter(group => group.some(isConflict)).map(group => [...group]);
}
