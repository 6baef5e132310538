import { Observable } from '@/core/observable';
import { parameter } from '@/core/parameters';
import type { ShelfSlipDocumentLine } from '@/core/records/stock';
import type { Condition, RequestPart } from '@/framework/list/types';

/** A field by which the lines of documents can be ordered and filtered. */
interface SortField {
  /** Its name in the company's parameters; "" for none. */
  code: string;
  label: string;
  /** The field of the line. */
  column: keyof ShelfSlipDocumentLine | '';
  /** The list in which the user picks values to filter by. */
  valuesScreen?: string;
  /** The field of that list's rows that the lines contain. */
  valueField?: string;
  /** Restricts that list. */
  valuesFilter?: { field: string; operator: '='; value: string }[];
}

type ProductCodeKind = 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9 | 10 | 11;
/**
 * Returns the field by which lines can be sorted and filtered for one of the codes with which the company groups products,
 * such as "Stok Grup Kodu". `parameterNumber`: how the company's parameters call it, 2 for `ozelkod2`. `kind`: which of these
 * codes it is, 2 for the column `M2` of a product.
 */
const productCodeField = (parameterNumber: number, kind: ProductCodeKind, label: string): SortField => ({
  code: `ozelkod${parameterNumber}`,
  label,
  column: `M${kind}`,
  valuesScreen: 'sis3500',
  valueField: 'aciklama',
  valuesFilter: [{ field: 'turkodu', operator: '=', value: `M${kind}` }],
});

export const SORT_FIELDS: readonly SortField[] = [
  { code: '', label: '-', column: '' },
  {
    code: 'sonrafyeri',
    label: 'Son Raf Yeri',
    column: 'sonrafyeri',
    valuesScreen: 'scf7000',
    valueField: 'aciklama',
  },
  productCodeField(2, 2, 'Stok Grup Kodu'),
  productCodeField(1, 1, 'Stok Özel Kod 1'),
  ...([3, 4, 5, 6, 7, 8, 9, 10, 11] as const).map(n => productCodeField(n, n, `Stok Özel Kod ${n - 1}`)),
  { code: 'marka', label: 'Marka', column: 'marka', valuesScreen: 'scf2190', valueField: 'kod' },
];
/** Returns the field with this code; the one for "none" if it is unknown. */
export const findSortField = (code: string): SortField =>
  SORT_FIELDS.find(one => one.code === code) ?? SORT_FIELDS[0]!;

export interface SortLevel {
  /** Code of a `SortField`; "" for none. */
  code: string;
  direction: 'ASC' | 'DESC';
  /** Rows that the user has picked: only lines with one of their values are shown. [] shows all. */
  values: Record<string, any>[];
}
export interface LineOrder {
  /** Two fields: the second one orders lines that are the same in the first. */
  levels: readonly SortLevel[];
  /** The user has changed it; otherwise it is the company's. */
  isChosenByUser: boolean;
}
/** The order of the lines. The slip's screen holds it, so it stays when the list of lines is closed. */
export type ObservableLineOrder = Observable<LineOrder>;

/**
 * Returns the order in which the documents' lines are listed at first: by two fields, each ascending or descending, as
 * the company's parameters say. The user can change it later.
 */
export function createLineOrder(): ObservableLineOrder {
  const companyParameter = (name: string) => String(parameter(`scf.rafyeri.belgekalemleri.${name}`) ?? '');
  const createLevel = (suffix: string): SortLevel => ({
    code: findSortField(companyParameter(`siralama${suffix}`)).code,
    direction: /^a/i.test(companyParameter(`siralamaturu${suffix}`)) ? 'ASC' : 'DESC',
    values: [],
  });
  return new Observable<LineOrder>({ levels: [createLevel(''), createLevel('2')], isChosenByUser: false });
}

/** By these fields the lines are only ordered if the user has chosen that himself. */
const ONLY_WHEN_CHOSEN = ['sonrafyeri', 'marka'];

/**
 * Returns the sorts and filters with which the server lists the lines in this order. Filters only for fields of which
 * the user has chosen some values; sorts not by fields that only count once he has chosen the order himself.
 */
export function requestPartOf({ levels, isChosenByUser }: LineOrder): RequestPart {
  const usedLevels = levels
    .map(level => ({ ...level, ...findSortField(level.code) }))
    .filter(({ column }) => column);
  return {
    sorts: usedLevels
      .filter(({ code }) => isChosenByUser || !ONLY_WHEN_CHOSEN.includes(code))
      .map(({ column, direction }) => ({ field: column, sorttype: direction })),
    filters: usedLevels
      .filter(({ values }) => values.length)
      .map(
        ({ column, valueField, values }): Condition => [
          column,
          'IN',
          values.map(row => row[valueField!]).join(','),
        ],
      ),
  };
}
