import { hasKey, keyOf, type Row, sameKey } from '@/core/keys';
import { Big, formatNumber, sumField, toBigOrZero } from '@/core/numbers';
import { choicesIn, selectedKey } from '@/framework/form/optionEntries';
import type { DetailChange } from './editLog';

/** The goods or the service that a line is about. */
export const productOrServiceOf = (line: Row): Row => {
  const card = hasKey(keyOf(line._key_kalemturu)) ? line._key_kalemturu : line._key_scf_stokkart;
  return card && typeof card === 'object' ? card : { _key: card };
};

/** Of two equal devices in a service form only their serial numbers tell which is which. */
export function lineName(line: Row): string {
  const card = productOrServiceOf(line);
  const serials: Row[] = Array.isArray(line.serikeys) ? line.serikeys : [];
  const name = card.aciklama ?? card.stokkartkodu ?? card.hizmetkartkodu;
  return [name, ...serials.map(serialOrLotNumber)].filter(Boolean).join(' ');
}

/** The units that a line can be counted in, the key of its own, and what that is called. */
export function lineUnits(line: Row): { units: [key: any, name: string][]; unitKey: any; unitName: string } {
  const list = line._key_scf_kalem_birimleri || line._key_scf_stokkart_birimleri;
  const [units, unitKey] = [choicesIn(list), keyOf(selectedKey(list))];
  return { units, unitKey, unitName: units.find(([key]) => sameKey(key, unitKey))?.[1] ?? '' };
}

/** How many main units a unit of a card holds: a box of 12 is 12 pieces. */
export const mainUnitsPerUnit = (unit: Row | undefined): Big => {
  const factor = toBigOrZero(unit?.miktar);
  if (!unit || String(unit.anabirim) === '1' || factor.lte(0)) return new Big(1);
  return unit.oranlama === 'BL' ? new Big(1).div(factor) : factor;
};

const serialOrLotNumber = (row: Row): string => row._key_scf_serilot?.numarasi ?? row.numarasi ?? '';

/** "XL-Kırmızı": the values of the variant's properties. */
const variantName = (row: Row): string =>
  [1, 2, 3, 4, 5, 6, 7, 8, 9]
    .map(n => row[`_key_scf_stokkart_ozellik${n}`]?.aciklama ?? row[`vdegeriuzunack${n}`])
    .filter(Boolean)
    .join('-');

/** What a serial, a lot or a variant is called. */
export const detailName = (row: Row): string => serialOrLotNumber(row) || variantName(row);

/** A size, a serial or a lot of a line, and how much there is of it, in the main unit. */
export interface LineDetail extends Pick<DetailChange, 'list' | 'name'> {
  quantity: Big;
}

export const lineDetails = (line: Row = {}): LineDetail[] =>
  (['m_varyantlar', 'm_seriler'] as const).flatMap(list =>
    ((line[list] ?? []) as Row[]).map(part => ({
      list,
      name: detailName(part),
      quantity: toBigOrZero(part.miktar),
    })),
  );

/** Serials and lots are counted in the main unit: a box of ten takes ten of a lot. */
export const mainUnitName = (line: Row): string => lineUnits(line).units[0]?.[1] ?? '';

/** The serials or lots of a line; a service form's has serials only. */
const serialsOrLots = (line: Row): Row[] | undefined => [line.m_seriler, line.serikeys].find(Array.isArray);

/** How much of a line has its serials or lots, and how much lacks them. */
export function serialOrLotQuantities(line: Row): { entered: Big; missing: Big } {
  const numbers = serialsOrLots(line) ?? [];
  const entered =
    productOrServiceOf(line).takip === 'S' ? toBigOrZero(numbers.length) : sumField(numbers, 'miktar');
  return { entered, missing: toBigOrZero(line.anamiktar ?? line.miktar).minus(entered) };
}

/** Whether a line could have serials or lots that nobody has entered. */
export const isMissingSerialsOrLots = (line: Row): boolean =>
  (productOrServiceOf(line).takip === 'S' || (productOrServiceOf(line).takip === 'L' && !!line.m_seriler)) &&
  !!serialsOrLots(line) &&
  serialOrLotQuantities(line).missing.gt(0);

/** So much of a line has no lot yet; 0 where it needs none. */
export const quantityWithoutLot = (line: Row): Big => {
  const { missing } = serialOrLotQuantities(line);
  return productOrServiceOf(line).takip === 'L' && missing.gt(0) ? missing : new Big(0);
};

/**
 * Whether a line's pieces are told apart: by variants, serials or lots. While some of its numbers are missing, `entered` says
 * how many are in. `isOrder`: its lots are chosen later, so that none is missing.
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
