import { filterValue, type RoomFilter, withFilterValue } from './roomFilter';

test('a field is restricted once; chosen again it moves to the end, emptied it is gone', () => {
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
  expect(filterValue(choose(steps), 'kat')).toBe('');
});
