import { Observable } from '@/core/observable';
import { parameter } from '@/core/parameters';
import type { ShelfSlipDocumentLine } from '@/core/records/stock';
import type { Condition, RequestPart } from '@/framework/list/types';

/** What the lines of documents can be ordered by: as the company's parameters spell it, and as the lines do. */
interface SortField {
  parameterNumber: string;
  label: string;
  column: keyof ShelfSlipDocumentLine | '';
  /** The list that offers its values, and the field of its rows that the lines carry. */
  valuesScreen?: string;
  valueField?: string;
  valuesFilter?: { field: string; operator: '='; value: string }[];
}

type ProductCodeKind = 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9 | 10 | 11;
const productCodeField = (parameterNumber: number, kind: ProductCodeKind, label: string): SortField => ({
  parameterNumber: `ozelkod${parameterNumber}`,
  label,
  column: `M${kind}`,
  valuesScreen: 'sis3500',
  valueField: 'aciklama',
  valuesFilter: [{ field: 'turkodu', operator: '=', value: `M${kind}` }],
});

export const SORT_FIELDS: readonly SortField[] = [
  { parameterNumber: '', label: '-', column: '' },
  {
    parameterNumber: 'sonrafyeri',
    label: 'Son Raf Yeri',
    column: 'sonrafyeri',
    valuesScreen: 'scf7000',
    valueField: 'aciklama',
  },
  productCodeField(2, 2, 'Stok Grup Kodu'),
  productCodeField(1, 1, 'Stok Özel Kod 1'),
  ...([3, 4, 5, 6, 7, 8, 9, 10, 11] as const).map(n => productCodeField(n, n, `Stok Özel Kod ${n - 1}`)),
  { parameterNumber: 'marka', label: 'Marka', column: 'marka', valuesScreen: 'scf2190', valueField: 'kod' },
];
export const findSortField = (code: string): SortField =>
  SORT_FIELDS.find(one => one.parameterNumber === code) ?? SORT_FIELDS[0]!;

export interface SortLevel {
  code: string;
  direction: 'ASC' | 'DESC';
  /** Only lines with one of these values are shown. */
  values: Record<string, any>[];
}
export interface LineOrder {
  levels: readonly SortLevel[];
  /** The user's own choice, not the company's. */
  isChosenByUser: boolean;
}
/** The order of a slip's lines. It is kept when the list is closed. */
export type ObservableLineOrder = Observable<LineOrder>;

export function createLineOrder(): ObservableLineOrder {
  const companyParameter = (name: string) => String(parameter(`scf.rafyeri.belgekalemleri.${name}`) ?? '');
  const createLevel = (suffix: string): SortLevel => ({
    code: findSortField(companyParameter(`siralama${suffix}`)).parameterNumber,
    direction: /^a/i.test(companyParameter(`siralamaturu${suffix}`)) ? 'ASC' : 'DESC',
    values: [],
  });
  return new Observable<LineOrder>({ levels: [createLevel(''), createLevel('2')], isChosenByUser: false });
}

/** Shelves and brands order the lines only when the user asks for it. */
const ONLY_WHEN_CHOSEN = ['sonrafyeri', 'marka'];

export function requestPartOf({ levels, isChosenByUser }: LineOrder): RequestPart {
  const usedLevels = levels
    .map(level => ({ ...level, ...findSortField(level.code) }))
    .filter(({ column }) => column);
  return {
    sorts: usedLevels
      .filter(({ parameterNumber }) => isChosenByUser || !ONLY_WHEN_CHOSEN.includes(parameterNumber))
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
