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

/** How many labels each barcode gets, and how many pages they fill: without screen or network. */

const unitField = (unitKey: unknown): `birim_${string}` => `birim_${keyText(unitKey)}`;
export const barcodesOfUnit = (all: LabelBarcodes | undefined, unitKey: unknown): LabelBarcode[] =>
  all?.[unitField(unitKey)] ?? [];

const changeEachUnit = (
  all: LabelBarcodes,
  change: (rows: LabelBarcode[], unit: Key) => LabelBarcode[],
): LabelBarcodes => ({
  ...all,
  ...Object.fromEntries(
    all.__birimcombo.map(([unit]) => [unitField(unit), change(barcodesOfUnit(all, unit), unit)]),
  ),
});

/** Late counts, for those that nobody has typed since they were asked for. `before`: as it all stood then. */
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

/** Every barcode of every unit gets so many. */
export const withSameCount = (all: LabelBarcodes, adedi: number): LabelBarcodes =>
  changeEachUnit(all, rows => rows.map(row => ({ ...row, adedi })));

export const withCount = (
  all: LabelBarcodes,
  unitKey: unknown,
  index: number,
  adedi: string,
): LabelBarcodes => ({
  ...all,
  [unitField(unitKey)]: barcodesOfUnit(all, unitKey).map((row, n) => (n === index ? { ...row, adedi } : row)),
});

const integerOf = (value: unknown): number => Math.floor(Number(toBigOrZero(value))) || 0;

/** The labels of all units are printed, not only those of the one in view. */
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

const countWholeUnits = (quantity: Big, factor: unknown): number => {
  const size = toBig(factor) ?? new Big(1);
  return size.gt(0) ? Math.max(0, Math.floor(Number(quantity.div(size)))) : 0;
};

/** "[Mavi S x 2 adet] - [Mavi M x 1 adet]" as variants with their counts. */
function parseAssortment(text: string): [variant: string, count: number][] {
  return text
    .replace(/^\[|\]$/g, '')
    .split('] - [')
    .map(part => {
      const [, variant = part, count = '0'] = /^(.*) x (\d+)(?: adet)?$/.exec(part) ?? [];
      return [variant, Number(count)];
    });
}
const isAssortment = (text: string | undefined): text is string => !!text?.startsWith('[');

/** How many whole assortments the variants make up. What they take is gone for the next ones. */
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

/** One label for each piece that the warehouses hold. `variants`: how much there is of each variant, by its barcode. */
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
        // What no warehouse holds needs no label, whatever was scanned or typed before.
        const adedi = integerOf(levels[at]?.toplammiktar);
        remaining.set(row.varyantbilgi ?? '', adedi);
        return { ...row, adedi };
      });
    // The pieces without a variant are one lot, and get their labels once.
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

/** What says how many labels a page has. */
type PageLayout = Pick<LabelDesign, 'satirsayisi' | 'sutunsayisi'>;

export const labelsPerPage = (design: PageLayout | undefined): number =>
  design ? integerOf(design.satirsayisi) * integerOf(design.sutunsayisi) : 0;

/** `empty`: places on the first page whose labels have been used. */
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

interface LabelPrint {
  product: LabelProduct;
  barcodes?: LabelBarcodes;
  labels: number;
  fields: readonly string[];
  account?: Pick<AccountRow, '_key' | 'carikartkodu' | 'unvan'>;
  design?: Pick<LabelDesign, '_key'>;
  branch: unknown;
  usedLabels: string;
}

/** What the server lays out. */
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

/** The unit that a code belongs to, and its place there. */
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
