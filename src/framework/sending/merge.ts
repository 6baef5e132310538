import { keyOf, keyText, type Row } from '@/core/keys';
import { isSameValue } from './compare';

/** Names that belong together, out of links between them: an amount, its rate and what it is in lira are one. */
export function joined(links: readonly (readonly string[])[]): string[][] {
  let groups: Set<string>[] = [];
  for (const link of links) {
    const met = groups.filter(group => link.some(name => group.has(name)));
    groups = [
      ...groups.filter(group => !met.includes(group)),
      new Set([link, ...met].flatMap(one => [...one])),
    ];
  }
  return groups.map(group => [...group]);
}

/** Of several that two people have chosen what each has added or taken away holds. */
export function united(base: unknown, mine: unknown, theirs: unknown): unknown[] {
  const all = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
  const isIn = (value: unknown, key: unknown) =>
    all(value).some(one => keyText(keyOf(one)) === keyText(keyOf(key)));
  return [
    ...all(theirs).filter(key => isIn(mine, key) || !isIn(base, key)),
    ...all(mine).filter(key => !isIn(base, key) && !isIn(theirs, key)),
  ];
}

/** What the user has changed of a record, and how it was then. */
interface Edited {
  base: Row;
  mine: Row;
  groups: readonly (readonly string[])[];
  /** Whether nobody has to be asked about it, whoever has changed it. */
  isSpared?(name: string): boolean;
}

/** What two people have changed. */
export interface Clash {
  /** Where: "m_kalemler/17/"; empty for the record's own fields. */
  path: string;
  /** Fields that only make sense together; none for a whole line that one of the two has removed. */
  names: readonly string[];
  mine?: Row;
  theirs?: Row;
}

/** Groups in which somebody else has changed something since. */
export function clashesOf({ base, mine, groups, isSpared }: Edited, now: Row): string[][] {
  const isClash = (name: string) =>
    !isSpared?.(name) && !isSameValue(now[name], base[name]) && !isSameValue(now[name], mine[name]);
  return groups.filter(group => group.some(isClash)).map(group => [...group]);
}
