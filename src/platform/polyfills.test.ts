/*
 * Runs the members of `polyfills` directly, without going through the patched objects, and
 * compares each result with that of the method found on the owner itself. A table supplies the
 * calls, and a separate test covers cloning.
 */
import { polyfills } from './polyfills';

const even = (value: unknown) => Number(value) % 2 === 0;
const list = [3, 1, 4, 1, 5];
const cases: [owner: any, method: string, ...given: unknown[]][] = [
  ...[0, -1, 5, -6, 1.7, undefined].map(at => [list, 'at', at] as any),
  ['çağrı', 'at', -1],
  [list, 'findLast', even],
  [[1, 2, 4, 7], 'findLastIndex', even],
  [list, 'findLastIndex', () => false],
  [list, 'toReversed'],
  [list, 'toSorted'],
  [list, 'toSorted', (a: number, b: number) => b - a],
  [list, 'toSpliced', 1, 1],
  [list, 'toSpliced', -2],
  [list, 'toSpliced', 1, 0, 8, 9],
  [list, 'with', 2, 0],
  [list, 'with', -1, 0],
  [list, 'with', 5, 0],
  [Map, 'groupBy', list, even],
  [Object, 'hasOwn', { a: 1 }, 'a'],
  [Object, 'hasOwn', { a: 1 }, 'toString'],
];

/**
 * Turns a thrown error into its name, as the messages may differ. For `with` at 5 in a list of
 * five, both sides give "RangeError".
 */
const answer = (run: () => unknown) => {
  try {
    return run();
  } catch (error) {
    return (error as Error).name;
  }
};

test.each(cases)('%p: %s with %p gives what the engine itself gives', (owner, method, ...given) => {
  // `Map` and `Object` are targets themselves; a list or a string is found through its prototype.
  const { members } = polyfills.find(({ to }) => to === owner || to === Object.getPrototypeOf(owner))!;
  const before = Array.isArray(owner) && [...owner];
  expect(answer(() => (members as any)[method].apply(owner, given))).toEqual(
    answer(() => owner[method](...given)),
  );
  if (before) expect(owner).toEqual(before);
});

// The key is above 2 ** 53, so a detour through a plain number would round it.
test('a clone shares no lists with the original and keeps 64-bit keys exact', () => {
  const { structuredClone } = polyfills.find(({ name }) => name === 'Window')!.members as any;
  const pages = [{ key: 9223365439785000001n, texts: ['a'] }];
  const clone = structuredClone(pages);
  expect(clone).toEqual(pages);
  expect(clone[0].texts).not.toBe(pages[0]!.texts);
});
