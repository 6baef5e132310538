import { dateOf } from '@/core/days';
import { hasKey, keyOf } from '@/core/keys';
import { Big, sumField as sumOf, toBigOrZero } from '@/core/numbers';
import type { NightPrice, Reservation } from '@/core/records/hotel';
import type { Decimal } from '@/core/records/values';
import { isSameFieldValue } from '@/framework/form/template';
import type { Form, FormValues, Values } from '@/framework/form/types';
import { contractKey } from './contractChoices';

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

/** Returns a value as a number without decimals, 0 if it is none. */
const toInteger = (value: unknown): number => Math.trunc(Number(value) || 0);

/** Fields on which the price of a night depends, sent as they are. */
const PRICE_FIELDS: (keyof Reservation)[] = [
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
/** Those that hold a linked record. Its key is sent. */
const KEY_FIELDS: (keyof Reservation)[] = ['_key_ote_pansiyon', '_key_ote_oda_tipi', '_key_sis_doviz'];
/** Those that hold a number. */
const COUNT_FIELDS: (keyof Reservation)[] = [
  'kisisayisi',
  'ucretlicocuksayisi',
  'ucretsizcocuksayisi',
  'artigun',
  'ucretsizgun',
  'aksiyonfiyattipi',
];

/** Returns an object with the value that `read` gives for each name. */
const valuesByName = <Name extends string>(names: readonly Name[], read: (name: Name) => unknown) =>
  Object.fromEntries(names.map(name => [name, read(name)]));

/**
 * Returns what the server needs to compute the price of every night: fields of the reservation, and the guests' ages on
 * the day of arrival. Ages that aren't known are left out.
 */
export const priceRequest = ({ values, lines }: Pick<Form<Reservation>, 'values' | 'lines'>): Values => ({
  ...valuesByName(PRICE_FIELDS, name => values[name]),
  ...valuesByName(KEY_FIELDS, name => keyOf(values[name])),
  ...valuesByName(COUNT_FIELDS, name => toInteger(values[name])),
  _key_ote_acenta_kontrat: contractKey(values),
  _key_ote_oda: hasKey(keyOf(values._key_ote_oda)) ? keyOf(values._key_ote_oda) : null,
  odafiyati: toBigOrZero(values.odafiyati).toNumber(),
  misafiryaslari: lines(GUESTS)
    .map(guest => guest.yasi ?? ageOn(guest.dogumtarihi, values.gelistarihi))
    .filter(age => age !== undefined && age !== '')
    .map(toInteger),
});

/** Fields from which the totals are computed once the price of each night is known. */
export const TOTAL_SOURCES: (keyof Reservation)[] = [
  'dovizkuru',
  'altindirim1',
  'altindirim2doviztutar',
  'altindirim3',
  'altindirim4',
];

/**
 * Returns all values on which the shown totals depend. Comparing two of them tells whether the price has to be computed
 * again. `nights`: the prices of single nights; without them the rate and the discounts count, too.
 */
export const priceBasis = (
  form: Pick<Form<Reservation>, 'values' | 'lines'>,
  nights = form.values.$nights,
): Values => ({
  ...priceRequest(form),
  durum: undefined,
  ...(!nights && valuesByName(TOTAL_SOURCES, name => form.values[name])),
});

/**
 * Returns whether the shown price still fits the reservation: nothing on which it depends (days, room type, guests,
 * discounts) has changed since it was computed or stored. False for a new reservation until its price is computed.
 */
export function isPriceCurrent(form: Form<Reservation>): boolean {
  const { values, record, mode }: Form = form;
  const stored = valuesByName(
    Object.keys(values).filter(name => name in record),
    name => record[name],
  );
  const before =
    mode !== 'New' && priceBasis({ values: { ...values, ...stored }, lines: tag => record[tag] ?? [] });
  return isSameFieldValue(values.$priced ?? before, priceBasis(form));
}

/**
 * Returns how many whole years old somebody is on a day; on his birthday one more than the day before. Undefined if one
 * of the two days is missing.
 */
export function ageOn(birth: unknown, day: unknown): number | undefined {
  const [born, now] = [birth, day].map(one => dateOf(String(one ?? '')));
  if (!born || !now) return undefined;
  const ahead = now.getMonth() - born.getMonth() || now.getDate() - born.getDate();
  return now.getFullYear() - born.getFullYear() - (ahead < 0 ? 1 : 0);
}

const subtractPercent = (total: Big, percent: unknown) =>
  total.minus(total.times(toBigOrZero(percent)).div(100));
const addPercent = (total: Big, percent: unknown) => total.plus(total.times(toBigOrZero(percent)).div(100));

/** Returns the amount as text, rounded to two decimals. */
const roundToCents = (value: Big) => value.round(2, Big.roundHalfUp).toFixed();

/**
 * Returns the price of a stay, rounded to two decimals. `values`: the reservation, with the discounts on the whole stay
 * and its exchange rate. Without a rate the totals in the main currency are "0".
 */
export function computeStayPrice(nights: readonly NightPrice[], values: FormValues<Reservation>): StayPrice {
  const total = sumOf(nights, 'netodafiyati');
  const net = [values.altindirim1, values.altindirim3, values.altindirim4].reduce<Big>(
    subtractPercent,
    total.minus(toBigOrZero(values.altindirim2doviztutar)),
  );
  const rate = toBigOrZero(values.dovizkuru);
  return {
    hesaplananToplam: roundToCents(total),
    hesaplananToplamDoviz: roundToCents(total.times(rate)),
    toplamodafiyatiyerel: roundToCents(net),
    toplamodafiyatidvz: roundToCents(net.times(rate)),
  };
}

/**
 * Returns the totals before discounts of a stored reservation, which has only those after them. They aren't rounded.
 * They are estimated, too: each discount is added in percent of the lower total, so 90 after 10 percent gives 99.
 */
export function totalsBeforeDiscounts(record: Partial<Reservation>): Partial<StayPrice> {
  const total = [record.altindirim1, record.altindirim3, record.altindirim4].reduce<Big>(
    addPercent,
    toBigOrZero(record.toplamodafiyatiyerel).plus(toBigOrZero(record.altindirim2doviztutar)),
  );
  return {
    hesaplananToplam: total.toFixed(),
    hesaplananToplamDoviz: total.times(toBigOrZero(record.dovizkuru)).toFixed(),
  };
}
