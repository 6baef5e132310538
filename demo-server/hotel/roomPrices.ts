import { type Db, decimal, type Row } from '../core.ts';
import { keyOf } from '../json.ts';
import { rateOf } from '../system/company.ts';

/** Returns a field as text; "" if the row or the field isn't there. */
export const textOf = (row: Row | undefined, field: string) => String(row?.[field] ?? '');
/** Returns a value as a number, with its decimals; 0 if it isn't one. */
export const numberOf = (value: unknown) => Number(value) || 0;
/** Returns how many nights a reservation has. */
export const nightsOf = (kart: Row) =>
  Math.round(
    (Date.parse(textOf(kart, 'ayrilistarihi').slice(0, 10)) -
      Date.parse(textOf(kart, 'gelistarihi').slice(0, 10))) /
      86_400_000,
  );
const roomPrices: Record<string, number> = { STD: 3200, DLX: 4150, AILE: 5200, SUIT: 7600 };

/**
 * Returns the price of each night, in the reservation's currency: the one that the desk has typed, or with a contract
 * that of the room's type.
 */
export function nightPrices(db: Db, kart: Row): string[] {
  const rate = Number(
    rateOf(db, keyOf(kart._key_sis_doviz) || db.lira, textOf(kart, 'gelistarihi') || undefined),
  );
  const type = textOf(db.find(kart._key_ote_oda_tipi), 'tipkodu');
  const listed = Math.round((roomPrices[type] ?? 3200) / rate);
  const typed = keyOf(kart._key_ote_acenta_kontrat) ? 0 : numberOf(kart.odafiyati);
  const children = 1 + numberOf(kart.ucretlicocuksayisi) * 0.3;
  const price = (typed || listed) * children * (1 - numberOf(kart.indirimyuzde) / 100);
  const nights = nightsOf(kart) - numberOf(kart.ucretsizgun) + numberOf(kart.artigun);
  return Array.from({ length: Math.max(0, nights) }, () => decimal(price.toFixed(2)));
}
