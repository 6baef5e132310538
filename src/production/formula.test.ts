/*
 * Checks formulas against one line's dimensions, including those that must give undefined.
 */
import { quantityFromDimensions } from './formula';

/**
 * The empty third dimension makes 'A1*A3' undefined. As floats, 0.1 + 0.2 wouldn't give '0.3'.
 */
const line = {
  ozelalan1_gercek: '2.5',
  ozelalan2_gercek: '4 cm',
  ozelalan3_gercek: '',
  ozelalan4_gercek: '0,8',
  ozelalan5_gercek: '1.250,5 mm',
  ozelalan1_plan: 0.1,
  ozelalan2_plan: '0.2',
};

// '12/A2/3' proves that division goes from left to right: 12 / 4 / 3 is 1, while 12 / (4 / 3)
// would be 9.
test.each([
  ['A1*A2', 'gercek', '10'],
  ['a1 + a2', 'plan', '0.3'],
  ['-(A1 - 4) * 2', 'gercek', '3'],
  ['A1-A2-1', 'gercek', '-2.5'],
  ['12/A2/3', 'gercek', '1'],
  ['2 + 3 * A2', 'gercek', '14'],
  ['A4 * 150', 'gercek', '120'],
  ['A5', 'gercek', '1250.5'],
  ['A1*A3', 'gercek', undefined],
  ['A1/(A2-4)', 'gercek', undefined],
  ['A1 A2', 'gercek', undefined],
  ['(A1', 'gercek', undefined],
  ['constructor', 'gercek', undefined],
  ['alert(1)', 'gercek', undefined],
  ['A1;A2', 'gercek', undefined],
  ['', 'gercek', undefined],
] as const)('%s of the %s dimensions is %s', (formula, kind, expected) => {
  expect(quantityFromDimensions(formula, line, kind)).toBe(expected);
});
