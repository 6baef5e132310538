import { Observable } from '@/core/observable';
import { parameter } from '@/core/parameters';
import type { ShelfSlipDocumentLine } from '@/core/records/stock';
import type { Condition, RequestPart } from '@/framework/list/types';

/** What the lines of documents can be ordered by: as the company's parameters spell it, and as the lines do. */
interface LineField {
  code: string;
  label: string;
  column: keyof ShelfSlipDocumentLine | '';
  /** The list that offers its values, and the field of its rows that the lines carry. */
  list?: string;
  value?: string;
  filter?: { field: string; operator: '='; value: string }[];
}

type ProductCodeKind = 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9 | 10 | 11;
const special = (code: number, kind: ProductCodeKind, label: string): LineField => ({
  code: `ozelkod${code}`,
  label,
  column: `M${kind}`,
  list: 'sis3500',
  value: 'aciklama',
  filter: [{ field: 'turkodu', operator: '=', value: `M${kind}` }],
});

export const FIELDS: readonly LineField[] = [
  { code: '', label: '-', column: '' },
  { code: 'sonrafyeri', label: 'Son Raf Yeri', column: 'sonrafyeri', list: 'scf7000', value: 'aciklama' },
  special(2, 2, 'Stok Grup Kodu'),
  special(1, 1, 'Stok Özel Kod 1'),
  ...([3, 4, 5, 6, 7, 8, 9, 10, 11] as const).map(n => special(n, n, `Stok Özel Kod ${n - 1}`)),
  { code: 'marka', label: 'Marka', column: 'marka', list: 'scf2190', value: 'kod' },
];
export const fieldOf = (code: string): LineField => FIELDS.find(one => one.code === code) ?? FIELDS[0]!;

export interface Level {
  code: string;
  direction: 'ASC' | 'DESC';
  /** Only lines with one of these values are shown. */
  values: Record<string, any>[];
}
export interface Order {
  levels: readonly Level[];
  /** The user's own choice, not the company's. */
  chosen: boolean;
}
/** The order of a slip's lines. It is kept when the list is closed. */
export type Levels = Observable<Order>;

export function companyOrder(): Levels {
  const read = (name: string) => String(parameter(`scf.rafyeri.belgekalemleri.${name}`) ?? '');
  const level = (at: string): Level => ({
    code: fieldOf(read(`siralama${at}`)).code,
    direction: /^a/i.test(read(`siralamaturu${at}`)) ? 'ASC' : 'DESC',
    values: [],
  });
  return new Observable<Order>({ levels: [level(''), level('2')], chosen: false });
}

/** Shelves and brands order the lines only when the user asks for it. */
const ASKED = ['sonrafyeri', 'marka'];

export function partOf({ levels, chosen }: Order): RequestPart {
  const used = levels.map(level => ({ ...level, ...fieldOf(level.code) })).filter(({ column }) => column);
  return {
    sorts: used
      .filter(({ code }) => chosen || !ASKED.includes(code))
      .map(({ column, direction }) => ({ field: column, sorttype: direction })),
    filters: used
      .filter(({ values }) => values.length)
      .map(
        ({ column, value, values }): Condition => [column, 'IN', values.map(row => row[value!]).join(',')],
      ),
  };
}
