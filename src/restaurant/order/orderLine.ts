import { data, isStoredByUser } from '@/core/data';
import { findRowByKey, hasKey, type Key, keyNumber, keyOf, keyText, sameKey } from '@/core/keys';
import { FIXED_CAMPAIGN_PRICE } from '@/core/methods';
import { type Big, toBigOrZero } from '@/core/numbers';
import type {
  Dish,
  DishCampaign,
  LeftOutIngredient,
  TableOrderLine,
  WaiterRow,
} from '@/core/records/restaurant';
import type { Product } from '@/core/records/stock';
import type { Decimal, Linked } from '@/core/records/values';
import type { SearchResult } from '@/framework/sending/sendOnce';
import {
  amountBeforeDiscount,
  discountAmount,
  formatCount,
  listPrice,
  mainCurrencyKey,
  taxStateOfPrice,
  totalAmount,
} from '@/restaurant/shared/amounts';
import type { CurrencyWithRate, Row } from '@/restaurant/shared/types';

/** A line that the server hasn't stored yet. Amounts are texts. Stored in drafts: its field names stay. */
export interface OrderLine {
  /** Number of the line within its order. */
  kalemid: number;
  _key_scf_stokkart: Key;
  stokaciklamasi: string;
  yiyecekicecek: string;
  kdv: string;
  kdvdurumu: string;

  miktar: string;
  porsiyon: string;
  /** Price of a portion in the line's own currency. The amounts below are in the main one. */
  birimfiyati: string;
  _key_sis_doviz: Key;
  dovizkuru: string;
  /** Discount in percent; 100 for a treat. */
  indirimorani: string;
  indirimtutari: string;
  tutari: string;
  kdvtutari: string;

  _key_rst_garson: Key;
  /** Number of the person on whose bill it stands. */
  kisino: string;
  /** Ö: before the others, S: after them, N: as it comes. */
  siparisgeliszamani: string;
  mars: string;
  _key_rst_kampanya: Key;
  kampanyaadi: string;
  _key_rst_siparisnotu: Key[];
  __cikarilacakurunler: LeftOutIngredient[];
  digersiparisnotlari: string;
  /** The notes to the kitchen, in words. */
  notlar?: string;
}

const withTwoDecimals = (value: Big) => value.toFixed(2);

/** A line of a stored order, as several calls answer it. */
export interface StoredLine {
  _key: Key;
  /** The order that it stands on now. */
  _key_rst_siparis: Key;
  kalemturu?: TableOrderLine['kalemturu'];
  stokadi?: string;
  _key_scf_stokkart?: Key | Linked<Product>;
  _key_rst_garson?: Key | Linked<WaiterRow>;
  miktar: Decimal;
  porsiyon?: Decimal;
  kisino?: string;
}

/**
 * Returns a copy of the line with new amounts: discount, what is to be paid with VAT, and the VAT in it. They are for
 * the whole quantity, in the main currency, with two decimals.
 */
export function withAmounts(line: OrderLine): OrderLine {
  const base = amountBeforeDiscount(line);
  const discount = discountAmount(base, line.indirimorani);
  const net = base.minus(discount);
  const tax = net.minus(net.div(toBigOrZero(line.kdv).div(100).plus(1)));
  return {
    ...line,
    indirimtutari: withTwoDecimals(discount),
    tutari: withTwoDecimals(net),
    kdvtutari: withTwoDecimals(tax),
  };
}

/** Returns the total of the lines' amounts in the main currency: "385.00". */
export const totalText = (lines: readonly { tutari: string }[]): string =>
  withTwoDecimals(totalAmount(lines));

/** Returns the lines with a quantity above 0. */
export const linesToSend = (lines: readonly OrderLine[]): OrderLine[] =>
  lines.filter(line => toBigOrZero(line.miktar).gt(0));

/** Returns 3 for "fiyat3". */
const priceNumber = (price: string) => Number(price.replace('fiyat', '')) || 1;

/** A price and its currency. */
export interface DishPrice {
  birimfiyati: string;
  _key_sis_doviz: Key;
}

/**
 * Returns what a portion of a dish costs, and the key of the currency, 0 if none is set. The branch's own price comes
 * first, then that of the price list, such as "fiyat2"; "0" if it has neither. VAT isn't added.
 */
export function dishPrice(dish: Dish, price: string, branch: Key): DishPrice {
  const own = toBigOrZero(dish[`subefiyat_${keyText(branch)}`]);
  return {
    birimfiyati: (own.gt(0) ? own : listPrice(dish, price)).toFixed(),
    _key_sis_doviz: dish._key_sis_doviz_bilgi?.[priceNumber(price) - 1] ?? 0,
  };
}

/** Returns the exchange rate of a currency, "0" if it has none. */
export const currencyRate = (currencies: readonly CurrencyWithRate[], key: Key): string =>
  currencies.find(one => sameKey(one._key, key))?.kur ?? '0';

/** Returns the name of a currency, that of the main one if it is unknown. */
export const currencyName = (currencies: readonly CurrencyWithRate[], key: Key): string =>
  findRowByKey(currencies, key)?.adi ?? data.anadovizadi;

interface NewLine extends DishPrice {
  count: string;
  rate: string;
  /** Name of the kind of price. */
  price: string;
  waiter: Key;
  person: string;
}

/**
 * Returns a new line for one dish, with its amounts: a usual portion, without discount, campaign and notes. Its number
 * is 0 until `insertLine` adds it to an order.
 */
export const createOrderLine = (dish: Dish, wanted: NewLine): OrderLine =>
  withAmounts({
    kalemid: 0,
    _key_scf_stokkart: dish._key,
    stokaciklamasi: dish.aciklama,
    yiyecekicecek: dish.yiyecekicecek,
    kdv: String(dish.kdvsatis ?? 0),
    kdvdurumu: taxStateOfPrice(dish, wanted.price),
    miktar: wanted.count,
    porsiyon: '1',
    birimfiyati: wanted.birimfiyati,
    _key_sis_doviz: wanted._key_sis_doviz,
    dovizkuru: wanted.rate,
    indirimorani: '0',
    indirimtutari: '0',
    tutari: '0',
    kdvtutari: '0',
    _key_rst_garson: wanted.waiter,
    kisino: wanted.person,
    siparisgeliszamani: 'N',
    mars: '0',
    _key_rst_kampanya: 0,
    kampanyaadi: '',
    _key_rst_siparisnotu: [],
    __cikarilacakurunler: [],
    digersiparisnotlari: '',
  });

/**
 * Returns a product that isn't on the menu as a dish, with the prices of its main unit, or else of its first one.
 * `card`: the product with its units, as the server answers a barcode.
 */
export function createDish(card: Row): Dish {
  const units: Row[] = card.m_birimler ?? [];
  const unit = units.find(one => String(one.anabirim) === '1') ?? units[0];
  const currencies = Array.from({ length: 10 }, (_, i) => {
    const key = unit?.[`_key_sis_doviz${i + 1}`];
    return key?._key ?? key;
  });
  return { ...unit, ...card, _key_sis_doviz_bilgi: currencies } as Dish;
}

/**
 * Returns a copy of the line with the price, currency and discount of a campaign, and the amounts that follow. Quantity
 * and portion stay. Without a campaign, or if its currency has no exchange rate, returns the line itself.
 */
export function withCampaign(
  line: OrderLine,
  dish: Dish,
  campaign: DishCampaign | undefined,
  currencies: readonly CurrencyWithRate[],
): OrderLine {
  if (!campaign) return line;
  const kind = `fiyat${campaign.fiyattipi}`;
  const price =
    String(campaign.fiyattipi) === FIXED_CAMPAIGN_PRICE
      ? { birimfiyati: toBigOrZero(campaign.sabitfiyat).toFixed(), _key_sis_doviz: campaign.dovizkey }
      : { ...dishPrice(dish, kind, 0), kdvdurumu: taxStateOfPrice(dish, kind) };
  const _key_sis_doviz = hasKey(price._key_sis_doviz) ? price._key_sis_doviz : mainCurrencyKey();
  const dovizkuru = currencyRate(currencies, _key_sis_doviz);
  if (!toBigOrZero(dovizkuru).gt(0)) return line;
  return withAmounts({
    ...line,
    ...price,
    _key_sis_doviz,
    dovizkuru,
    _key_rst_kampanya: campaign._key_rst_kampanya,
    kampanyaadi: campaign.aciklama,
    indirimorani: toBigOrZero(campaign.indirimorani).toFixed(),
  });
}

/**
 * Returns a line in the form in which the server takes it with an order or a sale: amounts as numbers. Only
 * `ekmalzemetutari` is a text there; this app never charges for ingredients.
 */
export const lineArguments = (line: OrderLine): Row => ({
  __cikarilacakurunler: line.__cikarilacakurunler,
  _key: 0,
  _key_rst_garson: keyNumber(line._key_rst_garson),
  _key_rst_kampanya: line._key_rst_kampanya,
  _key_rst_siparisnotu: line._key_rst_siparisnotu,
  _key_scf_stokkart: line._key_scf_stokkart,
  _key_sis_doviz: line._key_sis_doviz,
  birimfiyati: Number(line.birimfiyati),
  digersiparisnotlari: line.digersiparisnotlari,
  dovizkuru: Number(line.dovizkuru),
  ekmalzemetutari: '0',
  indirimorani: Number(line.indirimorani),
  indirimtutari: Number(line.indirimtutari),
  kalemid: line.kalemid,
  kampanyaadi: line.kampanyaadi,
  kdv: Number(line.kdv),
  kdvdurumu: line.kdvdurumu,
  kdvtutari: Number(line.kdvtutari),
  kisino: line.kisino,
  miktar: Number(line.miktar),
  porsiyon: Number(line.porsiyon),
  siparisgeliszamani: line.siparisgeliszamani,
  stokaciklamasi: line.stokaciklamasi,
  yiyecekicecek: line.yiyecekicecek,
  mars: line.mars,
  tutari: Number(line.tutari),
});

/** Returns the name of a linked product, "" if there is only its key. */
const dishNameOf = (dish: StoredLine['_key_scf_stokkart']): string =>
  (typeof dish === 'object' && dish?.aciklama) || '';

/** Returns whether a stored line has the same quantity, portion and person. */
const hasSameQuantity = (line: OrderLine, one: StoredLine): boolean =>
  toBigOrZero(one.miktar).eq(toBigOrZero(line.miktar)) &&
  toBigOrZero(one.porsiyon ?? 1).eq(toBigOrZero(line.porsiyon)) &&
  String(one.kisino ?? line.kisino) === line.kisino;

/**
 * Looks for a sent order among stored lines. `matches`: it is surely there, once for each match. `candidates`: some of
 * it is there, or a colleague may have ordered the same; the waiter has to tell. `joined`: the lines are of a table
 * with which this one may have been joined.
 */
export function findSentLines(
  { lines, known }: { lines: readonly OrderLine[]; known: readonly Key[] },
  there: readonly StoredLine[],
  joined = false,
): SearchResult {
  const isFor = (line: OrderLine, one: StoredLine) =>
    (hasKey(keyOf(one._key_scf_stokkart))
      ? sameKey(keyOf(one._key_scf_stokkart), line._key_scf_stokkart)
      : one.stokadi === line.stokaciklamasi) &&
    (one._key_rst_garson === undefined || sameKey(keyOf(one._key_rst_garson), line._key_rst_garson));
  // Several people can work under one waiter's name. Their logins tell them apart.
  const fresh = there.filter(
    one => !known.some(key => sameKey(key, one._key)) && isStoredByUser(one) !== false,
  );
  const like = fresh.filter(one => lines.some(line => isFor(line, one)));
  const left = [...like];
  const matches: Row[] = [];
  for (;;) {
    const found = lines.map(line => {
      const at = left.findIndex(one => isFor(line, one) && hasSameQuantity(line, one));
      return at < 0 ? undefined : left.splice(at, 1)[0]!;
    });
    if (!found.length || !found.every(Boolean)) break;
    matches.push({ _key: found.at(-1)!._key_rst_siparis, lines: found.map(one => one!._key) });
  }
  const used = matches.flatMap(one => one.lines as Key[]);
  // If the table has more new dishes of this user than he has sent, it was joined with another one of his, and similar
  // dishes may have come from there.
  const isJoined =
    joined ||
    fresh.some(
      one => one.kalemturu === 'S' && isStoredByUser(one) && !used.some(key => sameKey(key, one._key)),
    );
  const isSure = !isJoined && lines.every(line => hasKey(line._key_rst_garson));
  // The same dishes twice are no chance: the network has sent them again.
  if (matches.length && (isSure || (matches.length > 1 && lines.length > 1))) return { matches };
  const names = like.map(
    one => `${formatCount(one.miktar)} X ${one.stokadi ?? dishNameOf(one._key_scf_stokkart)}`,
  );
  return like.length
    ? { matches: [], candidates: [{ ...matches[0], urunler: names.join(', ') }] }
    : { matches: [] };
}
