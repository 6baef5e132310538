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

const toInteger = (value: unknown): number => Math.trunc(Number(value) || 0);

/** What the price of a stay depends on. */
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
const KEY_FIELDS: (keyof Reservation)[] = ['_key_ote_pansiyon', '_key_ote_oda_tipi', '_key_sis_doviz'];
const COUNT_FIELDS: (keyof Reservation)[] = [
  'kisisayisi',
  'ucretlicocuksayisi',
  'ucretsizcocuksayisi',
  'artigun',
  'ucretsizgun',
  'aksiyonfiyattipi',
];

const valuesByName = <Name extends string>(names: readonly Name[], read: (name: Name) => unknown) =>
  Object.fromEntries(names.map(name => [name, read(name)]));

/** The question for the price of every night. */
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

/** What the totals follow from once the nights are priced. */
export const TOTAL_SOURCES: (keyof Reservation)[] = [
  'dovizkuru',
  'altindirim1',
  'altindirim2doviztutar',
  'altindirim3',
  'altindirim4',
];

/** All that the shown totals hold for, in whatever state the stay is. What single nights of a stored one cost isn't known. */
export const priceBasis = (
  form: Pick<Form<Reservation>, 'values' | 'lines'>,
  nights = form.values.$nights,
): Values => ({
  ...priceRequest(form),
  durum: undefined,
  ...(!nights && valuesByName(TOTAL_SOURCES, name => form.values[name])),
});

/** Until a stay is priced here its totals are those that were stored, by whoever agreed on them, and hold for what was stored with them. */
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

/** Whole years on a day, by the calendar: the price depends on a birthday. */
export function ageOn(birth: unknown, day: unknown): number | undefined {
  const [born, now] = [birth, day].map(one => dateOf(String(one ?? '')));
  if (!born || !now) return undefined;
  const ahead = now.getMonth() - born.getMonth() || now.getDate() - born.getDate();
  return now.getFullYear() - born.getFullYear() - (ahead < 0 ? 1 : 0);
}

const subtractPercent = (total: Big, percent: unknown) =>
  total.minus(total.times(toBigOrZero(percent)).div(100));
const addPercent = (total: Big, percent: unknown) => total.plus(total.times(toBigOrZero(percent)).div(100));

const roundToCents = (value: Big) => value.round(2, Big.roundHalfUp).toFixed();

/** All nights together, and what the reservation's own discounts leave of it. */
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

/** The total before discounts, as a stored reservation tells it. */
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
