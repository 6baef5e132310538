import type { Option } from '@/ui/fields/options';
import type { Row } from './types';

/** Numbers of guests to choose from: 1 to 30. */
export const GUEST_COUNTS = Array.from(
  { length: 30 },
  (_, i): Option<string> => [String(i + 1), String(i + 1)],
);

/** Returns the prices that a dish or line has, to choose from: ["fiyat1", "Fiyat 1"], ["fiyat2", "Fiyat 2"] … */
export const priceOptions = (row: Row = {}): Option<string>[] =>
  Object.keys(row)
    .filter(name => /^fiyat\d+$/.test(name))
    .map(name => [name, `Fiyat ${name.replace('fiyat', '')}`]);
