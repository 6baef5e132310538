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

const fieldOf = (unit: unknown): `birim_${string}` => `birim_${keyText(unit)}`;
export const barcodesOf = (all: LabelBarcodes | undefined, unit: unknown): LabelBarcode[] =>
  all?.[fieldOf(unit)] ?? [];

const withUnits = (
  all: LabelBarcodes,
  change: (rows: LabelBarcode[], unit: Key) => LabelBarcode[],
): LabelBarcodes => ({
  ...all,
  ...Object.fromEntries(
    all.__birimcombo.map(([unit]) => [fieldOf(unit), change(barcodesOf(all, unit), unit)]),
  ),
});

/** Late counts, for those that nobody has typed since they were asked for. `before`: as it all stood then. */
export const unlessTyped = (late: LabelBarcodes, now: LabelBarcodes, before: LabelBarcodes): LabelBarcodes =>
  withUnits(late, (rows, unit) =>
    rows.map((row, at) => {
      const own = barcodesOf(now, unit)[at]!;
      return own === barcodesOf(before, unit)[at] ? row : own;
    }),
  );

/** Every barcode of every unit gets so many. */
export const allWith = (all: LabelBarcodes, adedi: number): LabelBarcodes =>
  withUnits(all, rows => rows.map(row => ({ ...row, adedi })));

export const withCount = (all: LabelBarcodes, unit: unknown, at: number, adedi: string): LabelBarcodes => ({
  ...all,
  [fieldOf(unit)]: barcodesOf(all, unit).map((row, n) => (n === at ? { ...row, adedi } : row)),
});

const whole = (value: unknown): number => Math.floor(Number(toBigOrZero(value))) || 0;

/** The labels of all units are printed, not only those of the one in view. */
export const alsoPrinted = (all: LabelBarcodes | undefined, unit: unknown, units: readonly [Key, string][]) =>
  units
    .filter(([key]) => !sameKey(key, unit))
    .map(([key, name]) => ({ name, many: totalOf(barcodesOf(all, key)) }))
    .filter(({ many }) => many);

export const totalOf = (rows: readonly LabelBarcode[]): number =>
  rows.reduce((sum, row) => sum + whole(row.adedi), 0);

const into = (quantity: Big, factor: unknown): number => {
  const size = toBig(factor) ?? new Big(1);
  return size.gt(0) ? Math.max(0, Math.floor(Number(quantity.div(size)))) : 0;
};

/** "[Mavi S x 2 adet] - [Mavi M x 1 adet]" as variants with their counts. */
function partsOf(text: string): [variant: string, count: number][] {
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
function assortments(text: string, pool: Map<string, number>): number {
  const needed = new Map<string, number>();
  for (const [variant, count] of partsOf(text)) needed.set(variant, (needed.get(variant) ?? 0) + count);
  const counts = [...needed].filter(([, count]) => count > 0);
  if (!counts.length) return 0;
  const many = Math.min(...counts.map(([variant, count]) => Math.floor((pool.get(variant) ?? 0) / count)));
  for (const [variant, count] of counts) pool.set(variant, (pool.get(variant) ?? 0) - many * count);
  return many;
}

/** One label for each piece that the warehouses hold. `variants`: how much there is of each variant, by its barcode. */
export function forStock(
  all: LabelBarcodes,
  stock: unknown,
  variants: readonly Pick<VariantStockLevel, 'barkod' | 'toplammiktar'>[],
): LabelBarcodes {
  const there = toBigOrZero(stock);
  if (!variants.length)
    return withUnits(all, rows =>
      rows.map((row, at) => ({ ...row, adedi: at ? 0 : into(there.round(0, Big.roundDown), row.carpan) })),
    );
  const pool = new Map<string, number>();
  return withUnits(all, rows => {
    const counted = rows.map(row => variants.find(one => one.barkod === row.barkod));
    if (counted.some(Boolean))
      return rows.map((row, at) => {
        // What no warehouse holds needs no label, whatever was scanned or typed before.
        const adedi = whole(counted[at]?.toplammiktar);
        pool.set(row.varyantbilgi ?? '', adedi);
        return { ...row, adedi };
      });
    // The pieces without a variant are one lot, and get their labels once.
    const plain = rows.findLast(row => !row.varyantbilgi);
    return rows.map((row, at) => {
      if (isAssortment(row.varyantbilgi)) return { ...row, adedi: assortments(row.varyantbilgi, pool) };
      return at === 0 && plain ? { ...row, adedi: into(there, plain.carpan) } : row;
    });
  });
}

/** What says how many labels a page has. */
type PageLayout = Pick<LabelDesign, 'satirsayisi' | 'sutunsayisi'>;

export const perPage = (design: PageLayout | undefined): number =>
  design ? whole(design.satirsayisi) * whole(design.sutunsayisi) : 0;

/** `empty`: places on the first page whose labels have been used. */
export function pagesOf(labels: number, design: PageLayout | undefined, empty: unknown): number {
  const size = perPage(design);
  if (!size || labels <= 0) return 0;
  const left = size - whole(empty);
  return labels <= left ? 1 : 1 + Math.ceil((labels - left) / size);
}

/** The product whose labels are printed. */
export interface LabelProduct extends Partial<ProductRow> {
  _key: Key;
  /** Number of prices that hold only for some customers or for a time. */
  fiyatkartsayisi?: string | number;
}

interface Print {
  stock: LabelProduct;
  barcodes?: LabelBarcodes;
  labels: number;
  fields: readonly string[];
  account?: Pick<AccountRow, '_key' | 'carikartkodu' | 'unvan'>;
  design?: Pick<LabelDesign, '_key'>;
  branch: unknown;
  empty: string;
}

/** What the server lays out. */
export function printOf({ stock, barcodes, labels, fields, account, design, branch, empty }: Print): Row {
  const card = {
    _key: stock._key,
    aciklama: stock.aciklama,
    adedi: 0,
    stokkartbirimi: stock.birim_listesi,
    stokkodu: stock.stokkartkodu,
  };
  const __birimcombo = barcodes?.__birimcombo ?? [];
  return {
    __ignoreYetkikodu: false,
    bosetiketsayisi: empty,
    tasarim_key: design?._key ?? 0,
    subeKey: branch,
    etiketraporu: 'etk1202a',
    malzemeler: [
      {
        __barkodlar: {
          __barkodlar: { __birimcombo, ...card },
          __birimcombo,
          ...card,
          ...Object.fromEntries(__birimcombo.map(([unit]) => [fieldOf(unit), barcodesOf(barcodes, unit)])),
        },
        _key: stock._key,
        _key_scf_carikart: account?._key ?? 0,
        aciklama: stock.aciklama,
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
        fiyatkartsayisi: stock.fiyatkartsayisi,
        stokkartbirimi: stock.anabirimkey,
        stokkodu: stock.stokkartkodu,
      },
    ],
    etikettasarimi: design?._key ?? 0,
    format_type: 'pdf',
  };
}

/** The unit that a code belongs to, and its place there. */
export function placeOf(all: LabelBarcodes, code: string): [unit: Key, at: number] | undefined {
  for (const [unit] of all.__birimcombo) {
    const at = barcodesOf(all, unit).findIndex(row => row.barkod === code);
    if (at >= 0) return [unit, at];
  }
  return undefined;
}

export const isSameStock = (
  a: Pick<LabelProduct, '_key'> | undefined,
  b: Pick<LabelProduct, '_key'>,
): boolean => !!a && sameKey(a._key, b._key);
