import { type CurrencyRateRow, data } from './data';
import { type Key, sameKey } from './keys';

export const isMainCurrency = (currency: Key): boolean => sameKey(currency, data.anadovizkey);

/** The rates that the server has for a day. The main currency is worth 1 on any, also before the others are published. */
export function withMainCurrency(rows: CurrencyRateRow[]): CurrencyRateRow[] {
  if (rows.some(row => isMainCurrency(row._key))) return rows;
  const main = { _key: data.anadovizkey, adi: data.anadovizadi };
  return [{ ...main, kur1: '1', kur2: '1', kur3: '1', kur4: '1' }, ...rows];
}
