import { hasKey, keyOf, type Row, sameKey } from '@/core/keys';
import { amount, Big, showNumber, total } from '@/core/numbers';
import { chosenOf, offeredBy } from '../form/offered';
import type { Detail } from './journal';

/** The goods or the service that a line is about. */
export const cardOf = (line: Row): Row => {
  const card = hasKey(keyOf(line._key_kalemturu)) ? line._key_kalemturu : line._key_scf_stokkart;
  return card && typeof card === 'object' ? card : { _key: card };
};

/** Of two equal devices in a service form only their serial numbers tell which is which. */
export function cardName(line: Row): string {
  const card = cardOf(line);
  const serials: Row[] = Array.isArray(line.serikeys) ? line.serikeys : [];
  const name = card.aciklama ?? card.stokkartkodu ?? card.hizmetkartkodu;
  return [name, ...serials.map(numberOf)].filter(Boolean).join(' ');
}

/** The units that a line can be counted in, the key of its own, and what that is called. */
export function unitsOf(line: Row): { units: [key: any, name: string][]; chosen: any; unit: string } {
  const list = line._key_scf_kalem_birimleri || line._key_scf_stokkart_birimleri;
  const [units, chosen] = [offeredBy(list), keyOf(chosenOf(list))];
  return { units, chosen, unit: units.find(([key]) => sameKey(key, chosen))?.[1] ?? '' };
}

/** How many main units a unit of a card holds: a box of 12 is 12 pieces. */
export const mainUnitsIn = (unit: Row | undefined): Big => {
  const factor = amount(unit?.miktar);
  if (!unit || String(unit.anabirim) === '1' || factor.lte(0)) return new Big(1);
  return unit.oranlama === 'BL' ? new Big(1).div(factor) : factor;
};

const numberOf = (row: Row): string => row._key_scf_serilot?.numarasi ?? row.numarasi ?? '';

/** "XL-Kırmızı": the values of the variant's properties. */
const variantName = (row: Row): string =>
  [1, 2, 3, 4, 5, 6, 7, 8, 9]
    .map(n => row[`_key_scf_stokkart_ozellik${n}`]?.aciklama ?? row[`vdegeriuzunack${n}`])
    .filter(Boolean)
    .join('-');

/** What a serial, a lot or a variant is called. */
export const detailName = (row: Row): string => numberOf(row) || variantName(row);

/** A size, a serial or a lot of a line, and how much there is of it, in the main unit. */
export interface Part extends Pick<Detail, 'list' | 'name'> {
  many: Big;
}

export const partsOf = (line: Row = {}): Part[] =>
  (['m_varyantlar', 'm_seriler'] as const).flatMap(list =>
    ((line[list] ?? []) as Row[]).map(part => ({ list, name: detailName(part), many: amount(part.miktar) })),
  );

/** Serials and lots are counted in the main unit: a box of ten takes ten of a lot. */
export const unitOfNumbers = (line: Row): string => unitsOf(line).units[0]?.[1] ?? '';

/** The serials or lots of a line; a service form's has serials only. */
const numbersOf = (line: Row): Row[] | undefined => [line.m_seriler, line.serikeys].find(Array.isArray);

/** How much of a line has its serials or lots, and how much lacks them. */
export function numbered(line: Row): { entered: Big; lacks: Big } {
  const numbers = numbersOf(line) ?? [];
  const entered = cardOf(line).takip === 'S' ? amount(numbers.length) : total(numbers, 'miktar');
  return { entered, lacks: amount(line.anamiktar ?? line.miktar).minus(entered) };
}

/** Whether a line could have serials or lots that nobody has entered. */
export const isUnnumbered = (line: Row): boolean =>
  (cardOf(line).takip === 'S' || (cardOf(line).takip === 'L' && !!line.m_seriler)) &&
  !!numbersOf(line) &&
  numbered(line).lacks.gt(0);

/** So much of a line has no lot yet; 0 where it needs none. */
export const lotsLackedBy = (line: Row): Big => {
  const { lacks } = numbered(line);
  return cardOf(line).takip === 'L' && lacks.gt(0) ? lacks : new Big(0);
};

/**
 * Whether a line's pieces are told apart: by variants, serials or lots. While some of its numbers are missing, `entered` says
 * how many are in. `isOrder`: its lots are chosen later, so that none is missing.
 */
export function trackingOf(
  line: Row,
  isOrder = false,
): { mark: 'V' | 'S' | 'L'; entered?: string } | undefined {
  if (line.m_varyantlar?.length) return { mark: 'V' };
  const { takip: mark } = cardOf(line);
  if (mark !== 'S' && mark !== 'L') return undefined;
  const { entered, lacks } = numbered(line);
  const isPart = numbersOf(line) && lacks.gt(0) && (mark === 'S' || !isOrder || entered.gt(0));
  return isPart ? { mark, entered: showNumber(entered) } : { mark };
}
