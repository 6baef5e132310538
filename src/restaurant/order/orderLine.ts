import { isStoredByUser } from '@/core/data';
import { hasKey, type Key, keyNumber, keyOf, keyText, sameKey } from '@/core/keys';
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

/** A line that the kitchen doesn't know yet. Amounts are texts, exact to the kuruş. */
export interface OrderLine {
  /** Tells it apart within its order. */
  kalemid: number;
  _key_scf_stokkart: Key;
  stokaciklamasi: string;
  yiyecekicecek: string;
  kdv: string;
  kdvdurumu: string;

  miktar: string;
  porsiyon: string;
  /** In the line's own currency; the amounts below are in the company's main one. */
  birimfiyati: string;
  _key_sis_doviz: Key;
  dovizkuru: string;
  /** Percent; 100 is a treat. */
  indirimorani: string;
  indirimtutari: string;
  tutari: string;
  kdvtutari: string;

  _key_rst_garson: Key;
  /** Whose bill it comes on. */
  kisino: string;
  /** Ö: before the others, S: after them, N: as it comes. */
  siparisgeliszamani: string;
  mars: string;
  _key_rst_kampanya: Key;
  kampanyaadi: string;
  _key_rst_siparisnotu: Key[];
  __cikarilacakurunler: LeftOutIngredient[];
  digersiparisnotlari: string;
  /** What the kitchen is told, in words. */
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

/** The amounts that follow from price, quantity, portion, rate and discount. */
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

export const totalText = (lines: readonly { tutari: string }[]): string =>
  withTwoDecimals(totalAmount(lines));

/** A line can be brought down to nothing; the kitchen needn't hear of that. */
export const linesToSend = (lines: readonly OrderLine[]): OrderLine[] =>
  lines.filter(line => toBigOrZero(line.miktar).gt(0));

/** "fiyat3" is the third price. */
const priceNumber = (price: string) => Number(price.replace('fiyat', '')) || 1;

export interface DishPrice {
  birimfiyati: string;
  _key_sis_doviz: Key;
}

/** What a dish costs: in this branch if it has a price of its own there, else by the kind of price that holds. */
export function dishPrice(dish: Dish, price: string, branch: Key): DishPrice {
  const own = toBigOrZero(dish[`subefiyat_${keyText(branch)}`]);
  return {
    birimfiyati: (own.gt(0) ? own : listPrice(dish, price)).toFixed(),
    _key_sis_doviz: dish._key_sis_doviz_bilgi?.[priceNumber(price) - 1] ?? 0,
  };
}

export const currencyRate = (currencies: readonly CurrencyWithRate[], key: Key): string =>
  currencies.find(one => sameKey(one._key, key))?.kur ?? '0';

interface NewLine extends DishPrice {
  count: string;
  rate: string;
  /** Name of the kind of price. */
  price: string;
  waiter: Key;
  person: string;
}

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

/** A stock card that stands on no menu, with the prices of its main unit. */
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
 * The price that a campaign gives, and its discount; without a currency it is in the main one. A dish without a campaign keeps the line
 * as it is, and so does one whose campaign has no rate today: it would cost nothing.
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

/** A line as the server takes it. */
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

const dishNameOf = (dish: StoredLine['_key_scf_stokkart']): string =>
  (typeof dish === 'object' && dish?.aciklama) || '';

const hasSameQuantity = (line: OrderLine, one: StoredLine): boolean =>
  toBigOrZero(one.miktar).eq(toBigOrZero(line.miktar)) &&
  toBigOrZero(one.porsiyon ?? 1).eq(toBigOrZero(line.porsiyon)) &&
  String(one.kisino ?? line.kisino) === line.kisino;

/**
 * Looks for an order whose answer was lost among the lines of its table. It is there if each of its dishes is there,
 * by the same waiter, on a line that wasn't there before. Orders are stored whole or not at all: if only some dishes
 * are there, a colleague may have changed it, and the waiter has to tell. `joined`: the lines are of another table,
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
  // If the table has more new dishes of this user than he has sent, it was joined with another one of his. Then
  // similar dishes may have come from there, and we can't be sure.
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
