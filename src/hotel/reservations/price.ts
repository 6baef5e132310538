import { dateOf } from '@/core/days';
import { hasKey, keyOf } from '@/core/keys';
import { Big, sumField as sumOf, toBigOrZero } from '@/core/numbers';
import type { NightPrice, Reservation } from '@/core/records/hotel';
import type { Decimal } from '@/core/records/values';
import { isSameFieldValue } from '@/framework/form/template';
import type { Form, FormValues, Values } from '@/framework/form/types';
import { contractKey } from './contracts';

export const GUESTS = 'm_misafirler';

/** The price of all nights together, as the reservation's form shows it. */
export interface StayPrice {
  /** Before discounts on the total, in the reservation's currency. */
  hesaplananToplam: Decimal;
  /** The same in the main currency. */
  hesaplananToplamDoviz: Decimal;
  /** After discounts, in the reservation's currency. */
  toplamodafiyatiyerel: Decimal;
  /** The same in the main currency. */
  toplamodafiyatidvz: Decimal;
}

const whole = (value: unknown): number => Math.trunc(Number(value) || 0);

/** What the price of a stay depends on. */
const AS_HELD: (keyof Reservation)[] = [
  'gelistarihi',
  'ayrilistarihi',
  'reztarihi',
  'indirimyuzde',
  'konaklamatipi',
  'durum',
  'yetiskinindirimorani',
  'cocukindirimorani',
  'odaturu',
  'aksiyonlaridahilet',
  'balayiindirimiuygula',
  'grupindirimiuygula',
  'eruygulanabilir',
  'aksuygulanabilir',
  'uzunkalisindirimiuygulanabilir',
  'bayramindirimiuygulanabilir',
  'ozelindirim1uygulanabilir',
  'ozelindirim2uygulanabilir',
  'ozelindirim3uygulanabilir',
  'ozelindirim4uygulanabilir',
];
const KEYS: (keyof Reservation)[] = ['_key_ote_pansiyon', '_key_ote_oda_tipi', '_key_sis_doviz'];
const COUNTS: (keyof Reservation)[] = [
  'kisisayisi',
  'ucretlicocuksayisi',
  'ucretsizcocuksayisi',
  'artigun',
  'ucretsizgun',
  'aksiyonfiyattipi',
];

const pick = <Name extends string>(names: readonly Name[], read: (name: Name) => unknown) =>
  Object.fromEntries(names.map(name => [name, read(name)]));

/** The question for the price of every night. */
export const priceRequest = ({ values, lines }: Pick<Form<Reservation>, 'values' | 'lines'>): Values => ({
  ...pick(AS_HELD, name => values[name]),
  ...pick(KEYS, name => keyOf(values[name])),
  ...pick(COUNTS, name => whole(values[name])),
  _key_ote_acenta_kontrat: contractKey(values),
  _key_ote_oda: hasKey(keyOf(values._key_ote_oda)) ? keyOf(values._key_ote_oda) : null,
  odafiyati: toBigOrZero(values.odafiyati).toNumber(),
  misafiryaslari: lines(GUESTS)
    .map(guest => guest.yasi ?? ageOn(guest.dogumtarihi, values.gelistarihi))
    .filter(age => age !== undefined && age !== '')
    .map(whole),
});

/** What the totals follow from once the nights are priced. */
export const FOLLOWED: (keyof Reservation)[] = [
  'dovizkuru',
  'altindirim1',
  'altindirim2doviztutar',
  'altindirim3',
  'altindirim4',
];

/** All that the shown totals hold for, in whatever state the stay is. What single nights of a stored one cost isn't known. */
export const pricedAs = (
  f: Pick<Form<Reservation>, 'values' | 'lines'>,
  nights = f.values.$nights,
): Values => ({
  ...priceRequest(f),
  durum: undefined,
  ...(!nights && pick(FOLLOWED, name => f.values[name])),
});

/** Until a stay is priced here its totals are those that were stored, by whoever agreed on them, and hold for what was stored with them. */
export function isPriced(form: Form<Reservation>): boolean {
  const { values, record, mode }: Form = form;
  const stored = pick(
    Object.keys(values).filter(name => name in record),
    name => record[name],
  );
  const before =
    mode !== 'New' && pricedAs({ values: { ...values, ...stored }, lines: tag => record[tag] ?? [] });
  return isSameFieldValue(values.$priced ?? before, pricedAs(form));
}

/** Whole years on a day, by the calendar: the price depends on a birthday. */
export function ageOn(birth: unknown, day: unknown): number | undefined {
  const [born, now] = [birth, day].map(one => dateOf(String(one ?? '')));
  if (!born || !now) return undefined;
  const ahead = now.getMonth() - born.getMonth() || now.getDate() - born.getDate();
  return now.getFullYear() - born.getFullYear() - (ahead < 0 ? 1 : 0);
}

const less = (total: Big, percent: unknown) => total.minus(total.times(toBigOrZero(percent)).div(100));
const more = (total: Big, percent: unknown) => total.plus(total.times(toBigOrZero(percent)).div(100));

const cents = (value: Big) => value.round(2, Big.roundHalfUp).toFixed();

/** All nights together, and what the reservation's own discounts leave of it. */
export function totalsOf(nights: readonly NightPrice[], v: FormValues<Reservation>): StayPrice {
  const total = sumOf(nights, 'netodafiyati');
  const net = [v.altindirim1, v.altindirim3, v.altindirim4].reduce<Big>(
    less,
    total.minus(toBigOrZero(v.altindirim2doviztutar)),
  );
  const rate = toBigOrZero(v.dovizkuru);
  return {
    hesaplananToplam: cents(total),
    hesaplananToplamDoviz: cents(total.times(rate)),
    toplamodafiyatiyerel: cents(net),
    toplamodafiyatidvz: cents(net.times(rate)),
  };
}

/** The total before discounts, as a stored reservation tells it. */
export function storedTotals(record: Partial<Reservation>): Partial<StayPrice> {
  const total = [record.altindirim1, record.altindirim3, record.altindirim4].reduce<Big>(
    more,
    toBigOrZero(record.toplamodafiyatiyerel).plus(toBigOrZero(record.altindirim2doviztutar)),
  );
  return {
    hesaplananToplam: total.toFixed(),
    hesaplananToplamDoviz: total.times(toBigOrZero(record.dovizkuru)).toFixed(),
  };
}
