/*
 * Checks the filter functions on plain data, by applying a list of choices one after another to an
 * empty filter.
 */
import { filterValue, type RoomFilter, withFilterValue } from './roomFilter';

test('the filter has one value for a field; a new one moves to the end, and "" removes the field', () => {
  const choose = (steps: [string, string][]) =>
    steps.reduce<RoomFilter>((now, [field, value]) => withFilterValue(now, field, value), []);
  const steps: [string, string][] = [
    ['odamanzara', 'Deniz'],
    ['otelblok', 'A'],
    ['odamanzara', 'Bahçe'],
  ];
  expect(choose(steps)).toEqual([
    ['otelblok', 'A'],
    ['odamanzara', 'Bahçe'],
  ]);
  expect(choose([...steps, ['otelblok', '']])).toEqual([['odamanzara', 'Bahçe']]);
  // A field that was never chosen reads as '', the value of a combo's empty option.
  expect(filterValue(choose(steps), 'kat')).toBe('');
});
