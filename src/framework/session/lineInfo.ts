import { hasKey, type Key, keyOf, type Row, sameKey } from '@/core/keys';
import { Big, formatNumber, sumField, toBigOrZero } from '@/core/numbers';
import type { DocumentLine } from '@/core/records/documents';
import type { Product, ProductRow, ServiceItem } from '@/core/records/stock';
import { choicesIn, selectedKey } from '@/framework/form/optionEntries';
import type { DetailChange } from './editLog';

/** What a line says of its product or service. Ask the server for other fields. */
export type LineProduct = Pick<Product, '_key'> &
  Partial<
    Pick<Product, 'stokkartkodu' | 'aciklama' | 'takip' | 'durum'> &
      Pick<ServiceItem, 'hizmetkartkodu'> &
      Pick<ProductRow, 'ozelliksayisi'> &
      Pick<DocumentLine, 'kdvtevkifatkodu'>
  >;

/** Returns the product or service that a line is about, as far as the line has it: at least its `_key`. */
export const productOrServiceOf = (line: Row): LineProduct => {
  const card = hasKey(keyOf(line._key_kalemturu)) ? line._key_kalemturu : line._key_scf_stokkart;
  return card && typeof card === 'object' ? card : { _key: card };
};

/**
 * Returns the name of a line's product or service, its code if it has no name, "" if it has neither. In service forms
 * the serial numbers follow ("Ütü A17"), as only they tell two equal devices apart.
 */
export function lineName(line: Row): string {
  const card = productOrServiceOf(line);
  const serials: Row[] = Array.isArray(line.serikeys) ? line.serikeys : [];
  const name = card.aciklama ?? card.stokkartkodu ?? card.hizmetkartkodu;
  return [name, ...serials.map(serialOrLotNumber)].filter(Boolean).join(' ');
}

/** Returns the units that a line can have, and key and name of the selected one. */
export function lineUnits(line: Row): {
  units: [key: Key, name: string][];
  unitKey: Key | undefined;
  unitName: string;
} {
  const list = line._key_scf_kalem_birimleri || line._key_scf_stokkart_birimleri;
  const [units, unitKey] = [choicesIn(list), keyOf(selectedKey(list))];
  return { units, unitKey, unitName: units.find(([key]) => sameKey(key, unitKey))?.[1] ?? '' };
}

/** Returns how many main units are in this unit: 12 for a box of 12 pieces. 1 without a unit. */
export const mainUnitsPerUnit = (unit: Row | undefined): Big => {
  const factor = toBigOrZero(unit?.miktar);
  if (!unit || String(unit.anabirim) === '1' || factor.lte(0)) return new Big(1);
  return unit.oranlama === 'BL' ? new Big(1).div(factor) : factor;
};

/** Returns the number of a serial or lot. Empty for a variant. */
const serialOrLotNumber = (row: Row): string => row._key_scf_serilot?.numarasi ?? row.numarasi ?? '';

/** Returns a variant's properties as text: "XL-Kırmızı". */
const variantName = (row: Row): string =>
  [1, 2, 3, 4, 5, 6, 7, 8, 9]
    .map(n => row[`_key_scf_stokkart_ozellik${n}`]?.aciklama ?? row[`vdegeriuzunack${n}`])
    .filter(Boolean)
    .join('-');

/** Returns the number of a serial or lot, or the name of a variant. */
export const detailName = (row: Row): string => serialOrLotNumber(row) || variantName(row);

/** A serial, lot or variant of a line, with its quantity in the main unit. */
export interface LineDetail extends Pick<DetailChange, 'list' | 'name'> {
  quantity: Big;
}

/**
 * Returns a line's variants, then its serials and lots, each with its name or number and its quantity in the main unit,
 * also those with 0. [] if it has none.
 */
export const lineDetails = (line: Row = {}): LineDetail[] =>
  (['m_varyantlar', 'm_seriler'] as const).flatMap(list =>
    ((line[list] ?? []) as Row[]).map(detail => ({
      list,
      name: detailName(detail),
      quantity: toBigOrZero(detail.miktar),
    })),
  );

/**
 * Returns the variants of a line as text: "Ceviz-180x90", or with their quantities if there are several: "XL-Mavi (2),
 * M-Mavi (3)". Leaves out those with quantity 0. "" if there are none.
 */
export function describeVariants(line: Row): string {
  const variants = lineDetails(line).filter(
    ({ list, quantity }) => list === 'm_varyantlar' && !quantity.eq(0),
  );
  return variants
    .map(({ name, quantity }) =>
      variants.length > 1 ? `${name} (${formatNumber(quantity.toFixed())})` : name,
    )
    .filter(Boolean)
    .join(', ');
}

/** Returns the name of the main unit, in which serials and lots are counted whatever the line's unit is. */
export const mainUnitName = (line: Row): string => lineUnits(line).units[0]?.[1] ?? '';

/** Returns the serials or lots of a line. Undefined if it can't have any. */
export const serialsOrLots = (line: Row): Row[] | undefined =>
  [line.m_seriler, line.serikeys].find(Array.isArray);

/**
 * Returns for how much of a line serials or lots were entered, and for how much they are missing, both in the main
 * unit. `missing` is below 0 if too many were entered. Without any, and for products that need none, `missing` is the
 * whole quantity. A lot in a service form has no quantity of its own: it is that of the whole line.
 */
export function serialOrLotQuantities(line: Row): { entered: Big; missing: Big } {
  const numbers = serialsOrLots(line) ?? [];
  const quantity = toBigOrZero(line.anamiktar ?? line.miktar);
  const ofLots = line.serikeys?.length ? quantity : sumField(numbers, 'miktar');
  const entered = productOrServiceOf(line).takip === 'S' ? toBigOrZero(numbers.length) : ofLots;
  return { entered, missing: quantity.minus(entered) };
}

/**
 * Returns the quantity, in the line's unit, that a line with more serials than pieces needs: a piece for each.
 * Undefined for other lines.
 */
export function quantityForSerials(line: Row): Big | undefined {
  const { entered, missing } = serialOrLotQuantities(line);
  // A quantity in boxes loses some decimals.
  if (entered.eq(0) || missing.gt(-0.001)) return undefined;
  const pieces = toBigOrZero(line.anamiktar);
  return pieces.eq(0) ? entered : toBigOrZero(line.miktar).times(entered).div(pieces);
}

/** Returns whether a line could have serials or lots that weren't entered. */
export const isMissingSerialsOrLots = (line: Row): boolean =>
  (productOrServiceOf(line).takip === 'S' || (productOrServiceOf(line).takip === 'L' && !!line.m_seriler)) &&
  !!serialsOrLots(line) &&
  serialOrLotQuantities(line).missing.gt(0);

/** Returns how much of a line has no lot yet. 0 if its product needs none, and in service forms. */
export const quantityWithoutLot = (line: Row): Big => {
  const { missing } = serialOrLotQuantities(line);
  return productOrServiceOf(line).takip === 'L' && line.m_seriler && missing.gt(0) ? missing : new Big(0);
};

/**
 * Returns how much of a line a further lot takes: what still has no lot, but no more than the lot holds. `held`:
 * undefined if that isn't known, or the goods come in.
 */
export function quantityOfLot(lacking: Big, held?: Big): Big {
  const quantity = held?.lt(lacking) ? held : lacking;
  return quantity.gt(0) ? quantity : new Big(0);
}

/** Returns a quantity with its unit, as the user reads it. */
export const quantityWithUnit = (quantity: Big | string, unit: string): string =>
  `${formatNumber(quantity)} ${unit}`.trim();

/**
 * Returns the letter that the line list shows for products with variants (V), serials (S) or lots (L); undefined for
 * others. `entered` is only set if some are missing: the number of serials, or the quantity that has lots. An order's
 * lots are chosen at delivery: with `isOrder` they count as missing only once some are entered.
 */
export function trackingBadge(
  line: Row,
  isOrder = false,
): { letter: 'V' | 'S' | 'L'; entered?: string } | undefined {
  if (line.m_varyantlar?.length) return { letter: 'V' };
  const { takip: letter } = productOrServiceOf(line);
  if (letter !== 'S' && letter !== 'L') return undefined;
  const { entered, missing } = serialOrLotQuantities(line);
  const isPart = serialsOrLots(line) && missing.gt(0) && (letter === 'S' || !isOrder || entered.gt(0));
  return isPart ? { letter, entered: formatNumber(entered) } : { letter };
}
