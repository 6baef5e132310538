import { Big, divideOrZero, formatNumber, sumField, toBigOrZero } from '@/core/numbers';
import type { AnyDocumentLine, AnyDocumentLineRow, VariantQuantity } from '@/core/records/documents';
import { translate } from '@/core/translate';
import type { Row } from '@/framework/list/types';
import { detailName } from '@/framework/session/lineInfo';

/** Units in which a sold line goes back: its own, or the main unit, whose key a list doesn't tell. */
export const OWN = 'satir';
export const MAIN = 'ana';

/** A sold line as its list shows it, with the quantity that the user has chosen to take back. */
export type SoldLineRow = Partial<AnyDocumentLineRow> & {
  selectedMiktar?: string;
  /** `OWN`, `MAIN`, or undefined as long as the user has to choose. */
  selectedBirim?: string;
  birimList?: [key: string, name: string][];
  /** Serials and lots that can still go back. Set when the line is taken over. */
  m_seriler?: Row[];
  /** Variants that can still go back. Set when the line is taken over. */
  m_varyantlar?: VariantQuantity[];
};

/** Main units in one unit of the line; undefined where the row doesn't tell. */
const factorOf = (row: Pick<SoldLineRow, 'kalemturu' | 'anamiktar' | 'miktar'>): Big | undefined => {
  if (row.kalemturu === 'HZMT') return new Big(1);
  const factor = divideOrZero(toBigOrZero(row.anamiktar), toBigOrZero(row.miktar));
  return factor.gt(0) ? factor : undefined;
};

/**
 * What is left of a sold line, and in which unit. The server names none: more than was sold can only be the main unit, more
 * than that only the line's own. Anything else could be both, and `unit` is missing.
 */
export function leftOf(row: SoldLineRow): { left: Big; unit?: typeof OWN | typeof MAIN } {
  const left = toBigOrZero(row.iadekalanmiktar);
  if (factorOf(row)?.eq(1)) return { left, unit: OWN };
  if (left.gt(toBigOrZero(row.miktar))) return { left, unit: factorOf(row)?.lt(1) ? OWN : MAIN };
  return { left, unit: factorOf(row) && left.gt(toBigOrZero(row.anamiktar)) ? OWN : undefined };
}

/** What the quantity of a ticked line starts with: all that is left, in its own unit where that is a plain number. */
export function startOf(row: SoldLineRow, decimals: number): Partial<SoldLineRow> {
  const { left, unit } = leftOf(row);
  const factor = factorOf(row);
  const name = row.birim || row.fatbirimi || translate._('Satılan birim');
  const birimList: SoldLineRow['birimList'] = factor?.eq(1)
    ? [[OWN, name]]
    : [
        [OWN, name],
        [MAIN, translate._('Ana Birim')],
      ];
  const own = unit === MAIN && factor ? left.div(factor) : undefined;
  return own?.round(decimals).eq(own)
    ? { birimList, selectedBirim: OWN, selectedMiktar: own.toFixed() }
    : { birimList, selectedBirim: unit, selectedMiktar: left.toFixed() };
}

export const nameOf = (row: SoldLineRow): string => row.kartaciklama ?? row.stokaciklama ?? row.fisno ?? '';

/** Why the chosen quantity can't go back. */
export function refusalOf(row: SoldLineRow): string | undefined {
  const name = nameOf(row);
  const typed = toBigOrZero(row.selectedMiktar);
  if (!row.selectedBirim) return `${name}: ${translate._('birimi ve miktarı onaylayın.')}`;
  if (typed.lte(0)) return `${name}: ${translate._('miktar girin.')}`;
  const { left, unit = row.selectedBirim } = leftOf(row);
  const factor = factorOf(row);
  if (unit !== row.selectedBirim && !factor) return undefined;
  const most = unit === row.selectedBirim ? left : unit === MAIN ? left.div(factor!) : left.times(factor!);
  return typed.gt(most) ? atMost(name, most.round(4, 0)) : undefined;
}

const atMost = (name: string, most: Big) =>
  `${name}: ${translate._('en fazla')} ${formatNumber(most)} ${translate._('iade edilebilir.')}`;

/** Sizes and lots: each has a quantity of its own, always in the main unit. */
const countedOf = ({
  m_varyantlar = [],
  m_seriler = [],
}: Pick<SoldLineRow, 'm_varyantlar' | 'm_seriler'>): Row[] => [
  ...m_varyantlar,
  ...m_seriler.filter(({ turu }: Row) => turu !== 'S'),
];

function excessInDetail(row: SoldLineRow, line: Partial<AnyDocumentLine>): string | undefined {
  const sold = countedOf(row);
  for (const one of sold.length ? countedOf(line) : []) {
    const name = detailName(one);
    const most = sumField(
      sold.filter(it => detailName(it) === name),
      'miktar',
    );
    if (toBigOrZero(one.miktar).gt(most)) return atMost(`${nameOf(row)} ${name}`, most);
  }
  return undefined;
}

/** Why the line that was made from this row can't stay as it is now, in whichever unit that is. */
export function excessOf(row: SoldLineRow, line: Partial<AnyDocumentLine>): string | undefined {
  const [sold, now] = [factorOf(row), factorOf(line)];
  const inMain = now && sold && !sold.eq(now);
  const all = refusalOf({
    ...row,
    selectedBirim: inMain ? MAIN : OWN,
    selectedMiktar: inMain ? line.anamiktar : line.miktar,
  });
  return all ?? excessInDetail(row, line);
}
