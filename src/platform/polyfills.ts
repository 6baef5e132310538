/**
 * Collects replacement functions by the object they belong to and, on loading, defines those that
 * the object lacks. The list is exported whole, so a replacement can be called even where the
 * engine has its own. Methods that return a changed list work on a spread copy and leave the
 * original as it was.
 */
type Predicate = (value: unknown, at: number, list: unknown[]) => unknown;

/** Returns the position that an index means. Negative ones count from the end. */
const resolveIndex = (list: ArrayLike<unknown>, index: number) =>
  Math.trunc(index) + (index < 0 ? list.length : 0);

function at(this: ArrayLike<unknown>, index = 0) {
  // In a list of five, -1 becomes 4. -6 becomes -1, which is no element, so the result is
  // undefined.
  return this[resolveIndex(this, index)];
}

const arrayMethods = {
  at,
  findLast(this: unknown[], test: Predicate) {
    // Without a match the index is -1, and reading that gives undefined.
    return this[this.findLastIndex(test)];
  },
  findLastIndex(this: unknown[], test: Predicate) {
    for (let index = this.length - 1; index >= 0; index--) if (test(this[index], index, this)) return index;
    return -1;
  },
  toReversed(this: unknown[]) {
    return [...this].reverse();
  },
  toSorted(this: unknown[], compare?: (a: unknown, b: unknown) => number) {
    return [...this].sort(compare);
  },
  toSpliced(this: unknown[], ...change: [start: number, removed: number, ...added: unknown[]]) {
    const copy = [...this];
    // The arguments are passed on as they came, because `splice` goes by their count: with -2
    // alone it removes everything from there on, but an explicit undefined as second argument
    // would remove nothing.
    copy.splice(...change);
    return copy;
  },
  with(this: unknown[], index: number, value: unknown) {
    const place = resolveIndex(this, index);
    // Checked after resolving: in a list of five, -1 is place 4, while 5 throws. Without this, the
    // assignment would lengthen the copy or add a stray property.
    if (place < 0 || place >= this.length) throw new RangeError(`No place ${index} in ${this.length}`);
    const copy = [...this];
    copy[place] = value;
    return copy;
  },
};

/**
 * Standard functions that the app or its libraries use and the oldest browsers lack (the README names them). Phones
 * lack only `groupBy`. Importing this file adds them. `scripts/old-browsers.ts` finds what else would be missing.
 */
export const polyfills = [
  { to: Array.prototype, name: 'Array', members: arrayMethods },
  { to: String.prototype, name: 'String', members: { at } },
  {
    to: Object,
    name: 'Object',
    members: {
      // Looks at the object's own properties only, so an inherited `toString` gives false.
      hasOwn: (owner: object, key: PropertyKey) => Object.getOwnPropertyDescriptor(owner, key) !== undefined,
    },
  },
  {
    to: Map,
    name: 'Map',
    members: {
      // Groups stand in the order in which their keys first appear: 3, 1, 4, 1, 5 by evenness
      // gives false: [3, 1, 1, 5], then true: [4].
      groupBy<T, K>(values: Iterable<T>, keyOf: (value: T, at: number) => K) {
        const groups = new Map<K, T[]>();
        let index = 0;
        for (const value of values) {
          const key = keyOf(value, index++);
          const group = groups.get(key);
          if (group) group.push(value);
          else groups.set(key, [value]);
        }
        return groups;
      },
    },
  },
  {
    to: globalThis,
    name: 'Window',
    members: { structuredClone: (value: unknown) => require('@ungap/structured-clone').default(value) },
  },
];

// A member that exists already is kept. `defineProperty` leaves the new ones non-enumerable, so
// `for...in` over a list doesn't run into them.
for (const { to, members } of polyfills)
  for (const [name, value] of Object.entries(members))
    if (!(name in to)) Object.defineProperty(to, name, { value, writable: true, configurable: true });
