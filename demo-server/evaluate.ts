/** Filters, search, sorts and paging of every list. */
import { writeJson } from './json.ts';

export type Row = Record<string, any>;
/**
 * Reads one field of a row. Every filter and sort goes through it, so a caller of `evaluate` can
 * supply fields that aren't stored in the row under that name.
 */
type Cell = (row: Row, field: string) => unknown;
type Test = (row: Row) => boolean;

const collator = new Intl.Collator('tr', { numeric: true });
const letters: Record<string, string> = {
  ı: 'i',
  ş: 's',
  ğ: 'g',
  ü: 'u',
  ö: 'o',
  ç: 'c',
  â: 'a',
  î: 'i',
  û: 'u',
};

/** Turkish letters, accents and case alike: "ISPARTA", "ısparta" and "isparta" are one word. */
export const fold = (value: unknown): string =>
  String(value ?? '')
    .toLocaleLowerCase('tr')
    .replace(/[ışğüöçâîû]/g, c => letters[c]!)
    .trim();

/**
 * 0 and false don't count as empty, so a filter for 0 still restricts.
 */
const empty = (v: unknown) =>
  v === undefined || v === null || v === '' || (Array.isArray(v) && v.length === 0);
const numeric = (v: unknown) =>
  typeof v === 'number' || typeof v === 'bigint' || (typeof v === 'string' && /^-?\d+([.,]\d+)?$/.test(v));
/** A decimal as a whole number of ten places, since a double can't hold 20 digits. */
function digits(value: unknown): bigint {
  // "3,5" and 3.5 both become 35000000000n, and 12 becomes 120000000000n. Decimals after the tenth
  // are cut off, not rounded.
  const [whole, part = ''] = String(value).replace(',', '.').split('.');
  return BigInt(whole + part.slice(0, 10).padEnd(10, '0'));
}
/**
 * Of the texts, only those with a decimal part count: "12.50" does, "12" doesn't.
 */
const isNumber = (v: unknown) => typeof v !== 'string' || /^-?\d+[.,]\d+$/.test(v);
const date = /^\d{4}-\d{1,2}-\d{1,2}/;

/**
 * Brings a typed day into the form of the stored ones: "1.3.2024" becomes "2024-03-01". What
 * follows the day is kept, and text that isn't a full date, such as "2024-03", comes back as it
 * is.
 */
function typedDate(value: unknown): string {
  const [, y, m, d, rest] =
    /^(\d{4})-(\d{1,2})-(\d{1,2})(.*)$/.exec(
      String(value).replace(
        /^(\d{1,2})\.(\d{1,2})\.(\d{4})/,
        (_, day, month, year) => `${year}-${month}-${day}`,
      ),
    ) ?? [];
  return y ? `${y}-${m!.padStart(2, '0')}-${d!.padStart(2, '0')}${rest}` : String(value);
}

/**
 * For filters: texts that fold alike are equal. Sorts pass `textOrder` instead, which keeps them
 * apart.
 */
const sameText = (a: unknown, b: unknown) => (fold(a) === fold(b) ? 0 : textOrder(a, b));
/**
 * Never returns 0, not even for identical texts, so callers must deal with equality first. The
 * collator finds "0012" and "12" equal, and the plain comparison then puts "0012" first.
 */
const textOrder = (a: unknown, b: unknown) =>
  collator.compare(String(a), String(b)) || (String(a) < String(b) ? -1 : 1);

function compare(cell: unknown, value: unknown, texts = sameText): number {
  // Two texts of digits only are codes: "0012" is not "12".
  if (numeric(cell) && numeric(value) && (isNumber(cell) || isNumber(value))) {
    const [a, b] = [digits(cell), digits(value)];
    return a < b ? -1 : a > b ? 1 : 0;
  }
  if (typeof cell === 'string' && date.test(cell)) {
    const day = typedDate(value);
    // The cell is cut to the length of the typed value, so "2024-03-01 18:00:00" equals
    // "2024-03-01". Thus "<=" includes that whole day, ">" leaves all of it out, and "2024-03"
    // equals any day of the month.
    const own = cell.slice(0, day.length);
    return own < day ? -1 : own > day ? 1 : 0;
  }
  return texts(cell, value);
}

const lower = (value: unknown) =>
  String(value ?? '')
    .toLocaleLowerCase('tr')
    .trim();

/** As a database with Turkish collation has it: case makes no difference, "s" and "ş" are two letters. */
const contains = (cell: unknown, value: unknown) =>
  typeof cell === 'string' && date.test(cell)
    ? cell.startsWith(typedDate(value))
    : lower(cell).includes(lower(value));
/**
 * The uncut value stays among the parts, because a comma may also be a decimal sign: "3,5" finds
 * 3.5 as well as 3 and 5.
 */
const parts = (value: unknown): unknown[] =>
  Array.isArray(value)
    ? value
    : [
        value,
        ...String(value)
          .split(',')
          .map(part => part.trim()),
      ];
const oneOf = (cell: unknown, value: unknown) => parts(value).some(part => compare(cell ?? '', part) === 0);

/** What a user types into a filter box: >=5, !A, 100:200 (without the upper end), or a piece of the text. */
function typed(cell: unknown, value: unknown): boolean {
  const text = String(value);
  // The longer operators come first in the pattern, otherwise ">=5" would be read as ">" with
  // "=5". An operator with nothing after it is searched for as text.
  const [, operator, rest] = /^(>=|<=|!=|=|>|<|!)(.+)$/.exec(text) ?? [];
  if (operator) return holds(cell, operator, rest!.trim());
  const [, from, to] = /^([^:]+):([^:]+)$/.exec(text) ?? [];
  // "10:30" is a time of day, not a range from 10 to 30.
  if (from && !/^\d\d:\d\d$/.test(text)) return holds(cell, '>=', from) && holds(cell, '<', to);
  return typeof cell === 'number' || typeof cell === 'bigint'
    ? compare(cell, value) === 0
    : contains(cell, value);
}

/**
 * Tests one cell. An empty operator passes to `typed`, which calls back with the operator it found
 * in the text, so this goes only one level deep.
 */
function holds(cell: unknown, operator: string, value: unknown): boolean {
  // What isn't there is neither less nor more.
  if (/^[<>]/.test(operator) && empty(cell)) return false;
  switch (operator) {
    case '=':
      return compare(cell ?? '', value) === 0;
    case '!=':
      return compare(cell ?? '', value) !== 0;
    case '<':
      return compare(cell, value) < 0;
    case '<=':
      return compare(cell, value) <= 0;
    case '>':
      return compare(cell, value) > 0;
    case '>=':
      return compare(cell, value) >= 0;
    // On texts "!" leaves out what contains the value: open orders are asked for as `siparisdurum` "!" "-".
    case '!':
      return isNumber(cell ?? '') ? compare(cell, value) !== 0 : !contains(cell, value);
    case 'IN':
      return oneOf(cell, value);
    case 'NOT IN':
      return !oneOf(cell, value);
    case 'ANY':
      // For cells that hold a list: one shared element is enough.
      return (Array.isArray(cell) ? cell : [cell]).some(one => oneOf(one, value));
    case 'LIKE':
      // Only a "%" at either end is dropped. The text is then found anywhere in the cell, even if
      // just one end had it.
      return contains(cell, String(value).replace(/^%|%$/g, ''));
    case '':
      return typed(cell, value);
    default:
      throw new Error(`Bilinmeyen işleç: ${operator}`);
  }
}

const name = (field: unknown) => String(field).replace(/^filtre\./, '');

function filterTests(filters: unknown, cell: Cell): Test[] {
  if (Array.isArray(filters)) return filters.flatMap(entry => filterTests(entry, cell));
  if (!filters || typeof filters !== 'object') return [];
  const { field, operator, value } = filters as Row;
  // An object without `field` is a group, whose values are searched for conditions at any depth.
  // All conditions found must hold.
  if (!('field' in filters)) return Object.values(filters).flatMap(group => filterTests(group, cell));
  // A filter box left blank, or an empty list for "IN", restricts nothing.
  if (empty(field) || empty(value)) return [];
  const op = String(operator ?? '')
    .trim()
    .toUpperCase();
  return [row => holds(cell(row, name(field)), op, value)];
}

/** A search tree: {OR: […]}, {AND: […]}, [field, text], [field, operator, value]. No test: it restricts nothing. */
function treeTest(node: unknown, cell: Cell, join: 'AND' | 'OR' = 'AND'): Test | undefined {
  if (Array.isArray(node)) {
    // Two or three entries starting with a text are one condition; any other array is a list of
    // nodes.
    if (typeof node[0] === 'string' && node.length >= 2 && node.length <= 3) {
      const [field, operator, value] = node.length === 2 ? [node[0], 'LIKE', node[1]] : node;
      return empty(value)
        ? undefined
        : row => holds(cell(row, name(field)), String(operator).toUpperCase(), value);
    }
    // Blank conditions drop out here. In an "OR" they would otherwise have to match every row or
    // none. `join` isn't passed on, so it applies to the direct entries only.
    const tests = node.map(entry => treeTest(entry, cell)).filter(test => test !== undefined);
    if (!tests.length) return undefined;
    return join === 'OR' ? row => tests.some(test => test(row)) : row => tests.every(test => test(row));
  }
  if (!node || typeof node !== 'object') return undefined;
  const branches = Object.entries(node).map(([word, list]) =>
    treeTest(list, cell, word === 'OR' ? 'OR' : 'AND'),
  );
  const tests = branches.filter(test => test !== undefined);
  return tests.length ? row => tests.every(test => test(row)) : undefined;
}

/** All of them hold: a list of conditions, or one tree. */
function whereTest(where: unknown, cell: Cell): Test | undefined {
  const nodes = Array.isArray(where) ? where : [];
  const conditions = nodes.filter(node => Array.isArray(node) && node.length === 3);
  // A list of several nodes must consist of triples only. Anything else throws, because a misread
  // condition would silently give wrong rows.
  if (conditions.length < nodes.length && nodes.length > 1)
    throw new Error(`__where anlaşılamadı: ${writeJson(where)}`);
  return treeTest(where, cell);
}

/**
 * Filters first, then sorts, then cuts out the page. The array passed in stays unchanged, but the
 * result holds the same row objects.
 */
export function evaluate(rows: Row[], args: Row, cell: Cell = (row, field) => row[field]): Row[] {
  const params = args.params && typeof args.params === 'object' ? args.params : {};
  const tests = [
    ...filterTests(args.filters, cell),
    whereTest(params.__where, cell),
    treeTest(params.__whereOR, cell, 'OR'),
  ].filter(test => test !== undefined);
  let found = tests.length ? rows.filter(row => tests.every(test => test(row))) : rows;

  const sorts = (Array.isArray(args.sorts) ? args.sorts.flat() : []).filter((s: Row) => s && !empty(s.field));
  if (sorts.length) {
    const orders = sorts.map((s: Row) => (/^desc/i.test(String(s.sorttype ?? '')) ? -1 : 1));
    // Reads the sort cells once per row instead of at every comparison.
    const keyed = found.map(row => ({ row, values: sorts.map((s: Row) => cell(row, name(s.field))) }));
    keyed.sort((a, b) => {
      for (const [i, order] of orders.entries()) {
        const [x, y] = [a.values[i] ?? '', b.values[i] ?? ''];
        // Identical values must be caught here, as `textOrder` would return 1 for them. On 0 the
        // next sort column decides, and after the last one the rows keep their previous order.
        const result = x === y ? 0 : compare(x, y, textOrder);
        if (result) return result * order;
      }
      return 0;
    });
    found = keyed.map(entry => entry.row);
  }
  const offset = Number(args.offset) || 0;
  const limit = Number(args.limit) || 0;
  // Offset 20 with limit 10 gives rows 20 to 29, counted from 0. Without a limit, or with 0, all
  // the remaining rows follow.
  return found.slice(offset, limit ? offset + limit : undefined);
}
