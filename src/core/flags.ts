/** The server writes yes and no as booleans, numbers and letters. */
const FLAGS: [yes: unknown, no: unknown][] = [
  [true, false],
  [1, 0],
  ['1', '0'],
  ['t', 'f'],
  ['E', 'H'],
  ['true', 'false'],
  ['True', 'False'],
];
const [YES, NO] = [0, 1].map(at => new Set(FLAGS.map(pair => pair[at]))) as [Set<unknown>, Set<unknown>];

/**
 * Returns whether a flag of the server says yes (true, 1, "1", "t", "E", "True"…). `fallback` is returned if it says
 * neither yes nor no.
 */
export const isYes = (flag: unknown, fallback = false): boolean => (fallback ? !NO.has(flag) : YES.has(flag));

/** Returns whether two flags both say yes or both say no, however each is written. False if one says neither. */
export const sameFlag = (one: unknown, other: unknown): boolean =>
  [YES, NO].some(flags => flags.has(one) && flags.has(other));

/** Returns yes or no in the spelling of `example`: "f" for an example "t" and `isOn` false. Changes nothing. */
export const writeFlagLike = (example: unknown, isOn: boolean): unknown =>
  (FLAGS.find(pair => pair.includes(example)) ?? FLAGS[0]!)[isOn ? 0 : 1];
