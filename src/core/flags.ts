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

/** Whether a flag says yes. `otherwise` holds where it says nothing: unless the company has said no, for example. */
export const isYes = (flag: unknown, fallback = false): boolean => (fallback ? !NO.has(flag) : YES.has(flag));

/** Whether two flags say the same, each in its own spelling. */
export const sameFlag = (one: unknown, other: unknown): boolean =>
  [YES, NO].some(flags => flags.has(one) && flags.has(other));

/** Writes on or off as the record spells its flags: 't' becomes 'f', and 1 becomes 0. */
export const writeFlagLike = (example: unknown, isOn: boolean): unknown =>
  (FLAGS.find(pair => pair.includes(example)) ?? FLAGS[0]!)[isOn ? 0 : 1];
