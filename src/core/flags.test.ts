/*
 * Checks that each spelling of yes and no is read regardless of the fallback and written back in
 * its own pair, and that empty values yield the fallback.
 */
import { isYes, writeFlagLike } from './flags';

test.each([
  ['t', 'f'],
  ['E', 'H'],
  [1, 0],
  [true, false],
  ['1', '0'],
  ['true', 'false'],
])('%p says yes and %p no, whatever holds otherwise', (yes, no) => {
  expect([isYes(yes), isYes(no), isYes(yes, true), isYes(no, true)]).toEqual([true, false, true, false]);
  expect([writeFlagLike(yes, false), writeFlagLike(no, true)]).toEqual([no, yes]);
});

test.each([undefined, null, ''])('%p says nothing', nothing =>
  expect([isYes(nothing), isYes(nothing, true)]).toEqual([false, true]),
);
