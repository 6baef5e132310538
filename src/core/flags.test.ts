import { flagLike, isSet } from './flags';

test.each([
  ['t', 'f'],
  ['E', 'H'],
  [1, 0],
  [true, false],
  ['1', '0'],
  ['true', 'false'],
])('%p says yes and %p no, whatever holds otherwise', (yes, no) => {
  expect([isSet(yes), isSet(no), isSet(yes, true), isSet(no, true)]).toEqual([true, false, true, false]);
  expect([flagLike(yes, false), flagLike(no, true)]).toEqual([no, yes]);
});

test.each([undefined, null, ''])('%p says nothing', nothing =>
  expect([isSet(nothing), isSet(nothing, true)]).toEqual([false, true]),
);
