import { Big, divideOrZero, formatNumber, sumField, toBigOrZero } from '@/core/numbers';
import type { AnyDocumentLine, AnyDocumentLineRow, VariantQuantity } from '@/core/records/documents';
import { translate } from '@/core/translate';
import type { Row } from '@/framework/list/types';
import { detailName } from '@/framework/session/lineInfo';

/** Unit in which a sold line is returned: the one it was sold in. The list doesn't tell units' keys. */
export const LINE_UNIT = 'satir';
/** The product's main unit. */
export const MAIN_UNIT = 'ana';

/** A sold line as its list shows it, with the quantity that the user has chosen to take back. */
export type SoldLineRow = Partial<AnyDocumentLineRow> & {
  selectedMiktar?: string;
  /** `LINE_UNIT`, `MAIN_UNIT`, or undefined as long as the user has to choose. */
  selectedBirim?: string;
  birimList?: [key: string, name: string][];
  /** Serials and lots that can still go back. Set when the line is taken over. */
  m_seriler?: Row[];
  /** Variants that can still go back. Set when the line is taken over. */
  m_varyantlar?: VariantQuantity[];
};

/** Returns how many main units are in one unit of the line. Undefined if the row doesn't tell. */
const mainUnitsPerUnit = (row: Pick<SoldLineRow, 'kalemturu' | 'anamiktar' | 'miktar'>): Big | undefined => {
  if (row.kalemturu === 'HZMT') return new Big(1);
  const factor = divideOrZero(toBigOrZero(row.anamiktar), toBigOrZero(row.miktar));
  return factor.gt(0) ? factor : undefined;
};

/**
 * Returns how much of a sold line can still be returned. The server doesn't say in which unit, so `unit` is found by
 * comparing quantities: the line's own, the product's main unit, or undefined if it could be both.
 */
export function returnableQuantity(row: SoldLineRow): {
  quantity: Big;
  unit?: typeof LINE_UNIT | typeof MAIN_UNIT;
} {
  const quantity = toBigOrZero(row.iadekalanmiktar);
  if (mainUnitsPerUnit(row)?.eq(1)) return { quantity, unit: LINE_UNIT };
  if (quantity.gt(toBigOrZero(row.miktar)))
    return { quantity, unit: mainUnitsPerUnit(row)?.lt(1) ? LINE_UNIT : MAIN_UNIT };
  return {
    quantity,
    unit: mainUnitsPerUnit(row) && quantity.gt(toBigOrZero(row.anamiktar)) ? LINE_UNIT : undefined,
  };
}

/**
 * Returns quantity and units that a sold line starts with when it is selected: all that can be returned, in the line's
 * own unit if that needs no more than these `decimals`. If `selectedBirim` is undefined, the user has to choose the
 * unit.
 */
export function initialSelection(row: SoldLineRow, decimals: number): Partial<SoldLineRow> {
  const { quantity, unit } = returnableQuantity(row);
  const factor = mainUnitsPerUnit(row);
  const name = row.birim || row.fatbirimi || translate._('Satılan birim');
  const birimList: SoldLineRow['birimList'] = factor?.eq(1)
    ? [[LINE_UNIT, name]]
    : [
        [LINE_UNIT, name],
        [MAIN_UNIT, translate._('Ana Birim')],
      ];
  const inLineUnit = unit === MAIN_UNIT && factor ? quantity.div(factor) : undefined;
  return inLineUnit?.round(decimals).eq(inLineUnit)
    ? { birimList, selectedBirim: LINE_UNIT, selectedMiktar: inLineUnit.toFixed() }
    : { birimList, selectedBirim: unit, selectedMiktar: quantity.toFixed() };
}

/** Returns the name of a sold line's product or service; its document's number if the row has no name. */
export const soldLineName = (row: SoldLineRow): string =>
  row.kartaciklama ?? row.stokaciklama ?? row.fisno ?? '';

/**
 * Returns why the quantity that is chosen in this row can't be returned, as a text for the user: no unit, no quantity,
 * or too much. Undefined if it can, or if the row doesn't tell how its units compare.
 */
export function selectionProblem(row: SoldLineRow): string | undefined {
  const name = soldLineName(row);
  const typed = toBigOrZero(row.selectedMiktar);
  if (!row.selectedBirim) return `${name}: ${translate._('birimi ve miktarı onaylayın.')}`;
  if (typed.lte(0)) return `${name}: ${translate._('miktar girin.')}`;
  const { quantity, unit = row.selectedBirim } = returnableQuantity(row);
  const factor = mainUnitsPerUnit(row);
  if (unit !== row.selectedBirim && !factor) return undefined;
  const maximum =
    unit === row.selectedBirim
      ? quantity
      : unit === MAIN_UNIT
        ? quantity.div(factor!)
        : quantity.times(factor!);
  return typed.gt(maximum) ? tooMuchText(name, maximum.round(4, 0)) : undefined;
}

/** Returns the text "at most … can be returned". */
const tooMuchText = (name: string, maximum: Big) =>
  `${name}: ${translate._('en fazla')} ${formatNumber(maximum)} ${translate._('iade edilebilir.')}`;

/** Returns variants and lots, without serials. Their quantities are in the main unit. */
const detailsWithQuantity = ({
  m_varyantlar = [],
  m_seriler = [],
}: Pick<SoldLineRow, 'm_varyantlar' | 'm_seriler'>): Row[] => [
  ...m_varyantlar,
  ...m_seriler.filter(({ turu }: Row) => turu !== 'S'),
];

/**
 * Returns why a variant or lot of the returned `line` is more than can be returned of the sold `row`, as a text for the
 * user. Undefined if none is, or the sold line has none. Doesn't look at serials.
 */
function detailProblem(row: SoldLineRow, line: Partial<AnyDocumentLine>): string | undefined {
  const sold = detailsWithQuantity(row);
  for (const one of sold.length ? detailsWithQuantity(line) : []) {
    const name = detailName(one);
    const maximum = sumField(
      sold.filter(it => detailName(it) === name),
      'miktar',
    );
    if (toBigOrZero(one.miktar).gt(maximum)) return tooMuchText(`${soldLineName(row)} ${name}`, maximum);
  }
  return undefined;
}

/**
 * Returns why a `line` of the return is more than can be returned of the sold line in `row`, as a text for the user: in
 * all, or of one variant or lot. Undefined if it isn't.
 */
export function returnedLineProblem(row: SoldLineRow, line: Partial<AnyDocumentLine>): string | undefined {
  const [sold, now] = [mainUnitsPerUnit(row), mainUnitsPerUnit(line)];
  const isInMainUnit = now && sold && !sold.eq(now);
  const problem = selectionProblem({
    ...row,
    selectedBirim: isInMainUnit ? MAIN_UNIT : LINE_UNIT,
    selectedMiktar: isInMainUnit ? line.anamiktar : line.miktar,
  });
  return problem ?? detailProblem(row, line);
}
