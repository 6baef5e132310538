import { type Key, keyText, type Row, sameKey } from '@/core/keys';
import { Big, toBig, toBigOrZero } from '@/core/numbers';
import type { AccountRow } from '@/core/records/accounts';
import type {
  LabelBarcode,
  LabelBarcodes,
  LabelDesign,
  ProductRow,
  VariantStockLevel,
} from '@/core/records/stock';
import { canBeLabel } from '@/framework/barcode/weightBarcodes';

const unitField = (unitKey: unknown): `birim_${string}` => `birim_${keyText(unitKey)}`;
/** Returns the barcodes of a unit, each with its number of labels. */
export const barcodesOfUnit = (all: LabelBarcodes | undefined, unitKey: unknown): LabelBarcode[] =>
  all?.[unitField(unitKey)] ?? [];

/** Returns a copy in which the barcodes of each unit are replaced by what `change` returns for them. */
const changeEachUnit = (
  all: LabelBarcodes,
  change: (rows: LabelBarcode[], unit: Key) => LabelBarcode[],
): LabelBarcodes => ({
  ...all,
  ...Object.fromEntries(
    all.__birimcombo.map(([unit]) => [unitField(unit), change(barcodesOfUnit(all, unit), unit)]),
  ),
});

/**
 * Returns the computed numbers of labels, but keeps those that the user has typed while they were computed. `before`:
 * all numbers when that began.
 */
export const keepTypedCounts = (
  computed: LabelBarcodes,
  current: LabelBarcodes,
  before: LabelBarcodes,
): LabelBarcodes =>
  changeEachUnit(computed, (rows, unit) =>
    rows.map((row, at) => {
      const currentRow = barcodesOfUnit(current, unit)[at]!;
      return currentRow === barcodesOfUnit(before, unit)[at] ? row : currentRow;
    }),
  );

/** Returns a copy in which every barcode of every unit gets this number of labels. */
export const withSameCount = (all: LabelBarcodes, adedi: number): LabelBarcodes =>
  changeEachUnit(all, rows => rows.map(row => ({ ...row, adedi })));

/** Returns a copy in which one barcode gets this number of labels. `index`: its place among the unit's barcodes. */
export const withCount = (
  all: LabelBarcodes,
  unitKey: unknown,
  index: number,
  adedi: string,
): LabelBarcodes => ({
  ...all,
  [unitField(unitKey)]: barcodesOfUnit(all, unitKey).map((row, n) => (n === index ? { ...row, adedi } : row)),
});

/**
 * Returns a copy that also has the code of a scales label, with its weight, behind the barcodes of its unit. `all`
 * itself for any other code.
 */
export const withScalesLabel = (all: LabelBarcodes, code: string): LabelBarcodes =>
  !canBeLabel(code) || findBarcode(all, code)
    ? all
    : changeEachUnit(all, rows => {
        const product = rows.find(({ barkod }) => barkod && code.startsWith(barkod));
        return product ? [...rows, { ...product, barkod: code, adedi: 0 }] : rows;
      });

/** Returns a number without its decimals; 0 for an empty text. */
const integerOf = (value: unknown): number => Math.floor(Number(toBigOrZero(value))) || 0;

/**
 * Returns how many labels will be printed for the other units than the one in view, with their names. Units without
 * labels are left out.
 */
export const labelsOfOtherUnits = (
  all: LabelBarcodes | undefined,
  unitKey: unknown,
  units: readonly [Key, string][],
) =>
  units
    .filter(([key]) => !sameKey(key, unitKey))
    .map(([key, name]) => ({ name, many: countLabels(barcodesOfUnit(all, key)) }))
    .filter(({ many }) => many);

export const countLabels = (rows: readonly LabelBarcode[]): number =>
  rows.reduce((sum, row) => sum + integerOf(row.adedi), 0);

/** Returns how many whole units a quantity fills: 2 boxes of 12 for 30 pieces. Never less than 0. */
const countWholeUnits = (quantity: Big, factor: unknown): number => {
  const size = toBig(factor) ?? new Big(1);
  return size.gt(0) ? Math.max(0, Math.floor(Number(quantity.div(size)))) : 0;
};

/**
 * Returns the variants in a box with their numbers: [['Mavi S', 2], ['Mavi M', 1]] for "[Mavi S x 2 adet] - [Mavi M x 1
 * adet]".
 */
function parseAssortment(text: string): [variant: string, count: number][] {
  return text
    .replace(/^\[|\]$/g, '')
    .split('] - [')
    .map(part => {
      const [, variant = part, count = '0'] = /^(.*) x (\d+)(?: adet)?$/.exec(part) ?? [];
      return [variant, Number(count)];
    });
}
/** Whether a barcode stands for a box with several variants. */
const isAssortment = (text: string | undefined): text is string => !!text?.startsWith('[');

/**
 * Returns how many boxes with these variants can be filled from `remaining` (quantities by variant), and subtracts what
 * they take from it.
 */
function takeAssortments(text: string, remaining: Map<string, number>): number {
  const needed = new Map<string, number>();
  for (const [variant, count] of parseAssortment(text))
    needed.set(variant, (needed.get(variant) ?? 0) + count);
  const counts = [...needed].filter(([, count]) => count > 0);
  if (!counts.length) return 0;
  const possible = Math.min(
    ...counts.map(([variant, count]) => Math.floor((remaining.get(variant) ?? 0) / count)),
  );
  for (const [variant, count] of counts)
    remaining.set(variant, (remaining.get(variant) ?? 0) - possible * count);
  return possible;
}

/**
 * Returns a copy in which there is one label for each piece or box in stock. `stockLevel`: the product's quantity;
 * `variants`: the quantity of each variant, [] if the product has none. Of several barcodes of a unit only the first
 * one gets labels, unless they stand for variants.
 */
export function countForStockLevel(
  all: LabelBarcodes,
  stockLevel: unknown,
  variants: readonly Pick<VariantStockLevel, 'barkod' | 'toplammiktar'>[],
): LabelBarcodes {
  const quantity = toBigOrZero(stockLevel);
  if (!variants.length)
    return changeEachUnit(all, rows =>
      rows.map((row, at) => ({
        ...row,
        adedi: at ? 0 : countWholeUnits(quantity.round(0, Big.roundDown), row.carpan),
      })),
    );
  const remaining = new Map<string, number>();
  return changeEachUnit(all, rows => {
    const levels = rows.map(row => variants.find(one => one.barkod === row.barkod));
    if (levels.some(Boolean))
      return rows.map((row, at) => {
        // Variants that aren't in stock need no labels, even if some were scanned or typed.
        const adedi = integerOf(levels[at]?.toplammiktar);
        remaining.set(row.varyantbilgi ?? '', adedi);
        return { ...row, adedi };
      });
    // Units without variants share one quantity, so only the first barcode gets labels.
    const lastWithoutVariant = rows.findLast(row => !row.varyantbilgi);
    return rows.map((row, at) => {
      if (isAssortment(row.varyantbilgi))
        return { ...row, adedi: takeAssortments(row.varyantbilgi, remaining) };
      return at === 0 && lastWithoutVariant
        ? { ...row, adedi: countWholeUnits(quantity, lastWithoutVariant.carpan) }
        : row;
    });
  });
}

/** Rows and columns of labels on a page. */
type PageLayout = Pick<LabelDesign, 'satirsayisi' | 'sutunsayisi'>;

/** Returns how many labels fit on a page; 0 without a design. */
export const labelsPerPage = (design: PageLayout | undefined): number =>
  design ? integerOf(design.satirsayisi) * integerOf(design.sutunsayisi) : 0;

/**
 * Returns how many pages the labels fill; 0 without a design or labels. `usedLabels`: places on the first page whose
 * labels are gone.
 */
export function countPages(labels: number, design: PageLayout | undefined, usedLabels: unknown): number {
  const perPage = labelsPerPage(design);
  if (!perPage || labels <= 0) return 0;
  const freeOnFirstPage = perPage - integerOf(usedLabels);
  return labels <= freeOnFirstPage ? 1 : 1 + Math.ceil((labels - freeOnFirstPage) / perPage);
}

/** The product whose labels are printed. */
export interface LabelProduct extends Partial<ProductRow> {
  _key: Key;
  /** Number of prices that hold only for some customers or for a time. */
  fiyatkartsayisi?: string | number;
}

/** What is to be printed. */
interface LabelPrint {
  product: LabelProduct;
  barcodes?: LabelBarcodes;
  /** Number of labels, for a product without barcodes. */
  labels: number;
  /** Up to five texts that the user has entered for the labels. */
  fields: readonly string[];
  account?: Pick<AccountRow, '_key' | 'carikartkodu' | 'unvan'>;
  design?: Pick<LabelDesign, '_key'>;
  branch: unknown;
  /** Places on the first page whose labels are gone. */
  usedLabels: string;
}

/** Returns the parameters with which the server makes the labels. */
export function createPrintParams({
  product,
  barcodes,
  labels,
  fields,
  account,
  design,
  branch,
  usedLabels,
}: LabelPrint): Row {
  const card = {
    _key: product._key,
    aciklama: product.aciklama,
    adedi: 0,
    stokkartbirimi: product.birim_listesi,
    stokkodu: product.stokkartkodu,
  };
  const __birimcombo = barcodes?.__birimcombo ?? [];
  return {
    __ignoreYetkikodu: false,
    bosetiketsayisi: usedLabels,
    tasarim_key: design?._key ?? 0,
    subeKey: branch,
    etiketraporu: 'etk1202a',
    malzemeler: [
      {
        __barkodlar: {
          __barkodlar: { __birimcombo, ...card },
          __birimcombo,
          ...card,
          ...Object.fromEntries(
            __birimcombo.map(([unit]) => [unitField(unit), barcodesOfUnit(barcodes, unit)]),
          ),
        },
        _key: product._key,
        _key_scf_carikart: account?._key ?? 0,
        aciklama: product.aciklama,
        adedi: labels,
        ...Object.fromEntries([1, 2, 3, 4, 5].map(n => [`alan${n}`, fields[n - 1] ?? ''])),
        belgeno: '',
        carikartkodu: account?.carikartkodu ?? '',
        cariunvani: account?.unvan ?? '',
        fiskalemkey: '',
        fiskey: 0,
        fisno: '',
        fistarihi: null,
        fisturu: '',
        fiyatkartsayisi: product.fiyatkartsayisi,
        stokkartbirimi: product.anabirimkey,
        stokkodu: product.stokkartkodu,
      },
    ],
    etikettasarimi: design?._key ?? 0,
    format_type: 'pdf',
  };
}

/** Returns the first unit that has this barcode, and the barcode's place among the unit's. Undefined if none has it. */
export function findBarcode(all: LabelBarcodes, code: string): [unit: Key, at: number] | undefined {
  for (const [unit] of all.__birimcombo) {
    const at = barcodesOfUnit(all, unit).findIndex(row => row.barkod === code);
    if (at >= 0) return [unit, at];
  }
  return undefined;
}

export const isSameProduct = (
  a: Pick<LabelProduct, '_key'> | undefined,
  b: Pick<LabelProduct, '_key'>,
): boolean => !!a && sameKey(a._key, b._key);
