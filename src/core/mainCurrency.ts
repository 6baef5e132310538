import { type CurrencyRateRow, data } from './data';
import { type Key, sameKey } from './keys';

/** Returns whether this is the key of the company's main currency. */
export const isMainCurrency = (currency: Key): boolean => sameKey(currency, data.anadovizkey);

/** Returns the rates with the main currency added at 1, if it isn't among them. */
export function withMainCurrency(rows: CurrencyRateRow[]): CurrencyRateRow[] {
  if (rows.some(row => isMainCurrency(row._key))) return rows;
  const main = { _key: data.anadovizkey, adi: data.anadovizadi };
  return [{ ...main, kur1: '1', kur2: '1', kur3: '1', kur4: '1' }, ...rows];
}
