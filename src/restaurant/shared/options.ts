import type { Option } from '@/ui/fields/options';
import type { Row } from './types';

/** How many sit at a table. */
export const GUEST_COUNTS = Array.from(
  { length: 30 },
  (_, i): Option<string> => [String(i + 1), String(i + 1)],
);

/** The kinds of price that a dish or its line has: "fiyat1", "fiyat2" … */
export const priceOptions = (row: Row = {}): Option<string>[] =>
  Object.keys(row)
    .filter(name => /^fiyat\d+$/.test(name))
    .map(name => [name, `Fiyat ${name.replace('fiyat', '')}`]);
