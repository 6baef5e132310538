/** What a night costs, and for how many of them. */
import { type Db, decimal, type Row } from '../core.ts';
import { keyOf } from '../json.ts';
import { rateOf } from '../system/company.ts';

export const text = (row: Row | undefined, field: string) => String(row?.[field] ?? '');
export const whole = (value: unknown) => Number(value) || 0;
export const nightsOf = (kart: Row) =>
  Math.round(
    (Date.parse(text(kart, 'ayrilistarihi').slice(0, 10)) -
      Date.parse(text(kart, 'gelistarihi').slice(0, 10))) /
      86_400_000,
  );
const roomPrices: Record<string, number> = { STD: 3200, DLX: 4150, AILE: 5200, SUIT: 7600 };

/** A price for each night: the contract's for the type of room, or the one that the desk has typed. */
export function nightPrices(db: Db, kart: Row): string[] {
  const rate = Number(
    rateOf(db, keyOf(kart._key_sis_doviz) || db.lira, text(kart, 'gelistarihi') || undefined),
  );
  const type = text(db.find(kart._key_ote_oda_tipi), 'tipkodu');
  const listed = Math.round((roomPrices[type] ?? 3200) / rate);
  const typed = keyOf(kart._key_ote_acenta_kontrat) ? 0 : whole(kart.odafiyati);
  const children = 1 + whole(kart.ucretlicocuksayisi) * 0.3;
  const price = (typed || listed) * children * (1 - whole(kart.indirimyuzde) / 100);
  const nights = nightsOf(kart) - whole(kart.ucretsizgun) + whole(kart.artigun);
  return Array.from({ length: Math.max(0, nights) }, () => decimal(price.toFixed(2)));
}
