import { hasKey, keyOf, type Row } from '@/core/keys';
import { amount, Big, showNumber, total } from '@/core/numbers';
import { chosenOf, offeredBy } from '../form/offered';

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

/** The units that a line can be counted in, and the key of its own. */
export function unitsOf(line: Row): { units: [key: any, name: string][]; chosen: any } {
  const list = line._key_scf_kalem_birimleri || line._key_scf_stokkart_birimleri;
  return { units: offeredBy(list), chosen: keyOf(chosenOf(list)) };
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

/**
 * Whether a line's pieces are told apart: by variants, serials or lots. While some of its numbers are missing, `entered` says
 * how many are in; of lots only once there are some. They are counted in the main unit, as their quantities are.
 */
export function trackingOf(line: Row): { mark: 'V' | 'S' | 'L'; entered?: string } | undefined {
  if (line.m_varyantlar?.length) return { mark: 'V' };
  const { takip: mark } = cardOf(line);
  if (mark !== 'S' && mark !== 'L') return undefined;
  const numbers: Row[] | undefined = line.m_seriler;
  const entered = mark === 'S' ? amount(numbers?.length) : total(numbers ?? [], 'miktar');
  const isPart = numbers && entered.lt(amount(line.anamiktar ?? line.miktar));
  return isPart && (mark === 'S' || entered.gt(0)) ? { mark, entered: showNumber(entered) } : { mark };
}
