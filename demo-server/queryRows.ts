/** Filters, searches, sorts and pages the rows of every list. */
import { writeJson } from './json.ts';

export type Row = Record<string, any>;
/** Returns a row's column, also one that the row takes from a linked record. */
type ReadCell = (row: Row, field: string) => unknown;
type Condition = (row: Row) => boolean;

const collator = new Intl.Collator('tr', { numeric: true });
const plainLetters: Record<string, string> = {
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

/** Returns a text without accents, Turkish letters and capitals: "ISPARTA", "ısparta" and "isparta" give the same. */
export const normalizeText = (value: unknown): string =>
  String(value ?? '')
    .toLocaleLowerCase('tr')
    .replace(/[ışğüöçâîû]/g, c => plainLetters[c]!)
    .trim();

const isEmpty = (v: unknown) =>
  v === undefined || v === null || v === '' || (Array.isArray(v) && v.length === 0);
const looksNumeric = (v: unknown) =>
  typeof v === 'number' || typeof v === 'bigint' || (typeof v === 'string' && /^-?\d+([.,]\d+)?$/.test(v));
/** Returns a decimal as an integer with ten more digits, because a number can't hold 20 digits. */
function scaledInteger(value: unknown): bigint {
  const [whole, part = ''] = String(value).replace(',', '.').split('.');
  return BigInt(whole + part.slice(0, 10).padEnd(10, '0'));
}
const isNumber = (v: unknown) => typeof v !== 'string' || /^-?\d+[.,]\d+$/.test(v);
const datePattern = /^\d{4}-\d{1,2}-\d{1,2}/;

/** Returns a typed date as "2026-03-01": of "1.3.2026" or "2026-3-1". Returns other texts unchanged. */
function normalizeDate(value: unknown): string {
  const [, y, m, d, rest] =
    /^(\d{4})-(\d{1,2})-(\d{1,2})(.*)$/.exec(
      String(value).replace(
        /^(\d{1,2})\.(\d{1,2})\.(\d{4})/,
        (_, day, month, year) => `${year}-${month}-${day}`,
      ),
    ) ?? [];
  return y ? `${y}-${m!.padStart(2, '0')}-${d!.padStart(2, '0')}${rest}` : String(value);
}

/** Returns 0 if two texts differ only in case or accents. */
const compareIgnoringCase = (a: unknown, b: unknown) =>
  normalizeText(a) === normalizeText(b) ? 0 : compareTexts(a, b);
const compareTexts = (a: unknown, b: unknown) =>
  collator.compare(String(a), String(b)) || (String(a) < String(b) ? -1 : 1);

/**
 * Compares a column with a value as numbers, dates or texts, by what the column holds. Texts of digits are codes:
 * "0012" isn't "12".
 */
function compare(cell: unknown, value: unknown, compareText = compareIgnoringCase): number {
  if (looksNumeric(cell) && looksNumeric(value) && (isNumber(cell) || isNumber(value))) {
    const [a, b] = [scaledInteger(cell), scaledInteger(value)];
    return a < b ? -1 : a > b ? 1 : 0;
  }
  if (typeof cell === 'string' && datePattern.test(cell)) {
    const day = normalizeDate(value);
    const own = cell.slice(0, day.length);
    return own < day ? -1 : own > day ? 1 : 0;
  }
  return compareText(cell, value);
}

const lowerCase = (value: unknown) =>
  String(value ?? '')
    .toLocaleLowerCase('tr')
    .trim();

/**
 * Returns whether a column contains a text in any case. "s" and "ş" are different letters, as in a database with
 * Turkish collation.
 */
const contains = (cell: unknown, value: unknown) =>
  typeof cell === 'string' && datePattern.test(cell)
    ? cell.startsWith(normalizeDate(value))
    : lowerCase(cell).includes(lowerCase(value));
/** Returns the values that a list such as "1,2" names, and the text itself, as a name can contain a comma. */
const valuesIn = (value: unknown): unknown[] =>
  Array.isArray(value)
    ? value
    : [
        value,
        ...String(value)
          .split(',')
          .map(part => part.trim()),
      ];
const isOneOf = (cell: unknown, value: unknown) =>
  valuesIn(value).some(part => compare(cell ?? '', part) === 0);

/**
 * Returns whether a column matches what a user types into a filter: ">=5", "!A", "100:200" (without 200), or a part of
 * its text.
 */
function matchesTypedFilter(cell: unknown, value: unknown): boolean {
  const text = String(value);
  const [, operator, rest] = /^(>=|<=|!=|=|>|<|!)(.+)$/.exec(text) ?? [];
  if (operator) return isConditionMet(cell, operator, rest!.trim());
  const [, from, to] = /^([^:]+):([^:]+)$/.exec(text) ?? [];
  if (from && !/^\d\d:\d\d$/.test(text))
    return isConditionMet(cell, '>=', from) && isConditionMet(cell, '<', to);
  return typeof cell === 'number' || typeof cell === 'bigint'
    ? compare(cell, value) === 0
    : contains(cell, value);
}

/** Returns whether a column meets a condition. Throws on an unknown operator. */
function isConditionMet(cell: unknown, operator: string, value: unknown): boolean {
  // An empty column is neither less nor more than anything.
  if (/^[<>]/.test(operator) && isEmpty(cell)) return false;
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
    // With texts it means "doesn't contain": the app finds open orders by `siparisdurum` "!" "-".
    case '!':
      return isNumber(cell ?? '') ? compare(cell, value) !== 0 : !contains(cell, value);
    case 'IN':
      return isOneOf(cell, value);
    case 'NOT IN':
      return !isOneOf(cell, value);
    case 'ANY':
      return (Array.isArray(cell) ? cell : [cell]).some(one => isOneOf(one, value));
    case 'LIKE':
      return contains(cell, String(value).replace(/^%|%$/g, ''));
    case '':
      return matchesTypedFilter(cell, value);
    default:
      throw new Error(`Bilinmeyen işleç: ${operator}`);
  }
}

const columnName = (field: unknown) => String(field).replace(/^filtre\./, '');

/** Returns the conditions of `filters`. Entries without a field or value restrict nothing. */
function conditionsOfFilters(filters: unknown, readCell: ReadCell): Condition[] {
  if (Array.isArray(filters)) return filters.flatMap(entry => conditionsOfFilters(entry, readCell));
  if (!filters || typeof filters !== 'object') return [];
  const { field, operator, value } = filters as Row;
  if (!('field' in filters))
    return Object.values(filters).flatMap(group => conditionsOfFilters(group, readCell));
  if (isEmpty(field) || isEmpty(value)) return [];
  const op = String(operator ?? '')
    .trim()
    .toUpperCase();
  return [row => isConditionMet(readCell(row, columnName(field)), op, value)];
}

/**
 * Returns the condition of a search tree: {OR: […]}, {AND: […]}, [field, text] or [field, operator, value]. Undefined
 * if it restricts nothing.
 */
function conditionOfTree(
  node: unknown,
  readCell: ReadCell,
  join: 'AND' | 'OR' = 'AND',
): Condition | undefined {
  if (Array.isArray(node)) {
    if (typeof node[0] === 'string' && node.length >= 2 && node.length <= 3) {
      const [field, operator, value] = node.length === 2 ? [node[0], 'LIKE', node[1]] : node;
      return isEmpty(value)
        ? undefined
        : row => isConditionMet(readCell(row, columnName(field)), String(operator).toUpperCase(), value);
    }
    const tests = node.map(entry => conditionOfTree(entry, readCell)).filter(test => test !== undefined);
    if (!tests.length) return undefined;
    return join === 'OR' ? row => tests.some(test => test(row)) : row => tests.every(test => test(row));
  }
  if (!node || typeof node !== 'object') return undefined;
  const branches = Object.entries(node).map(([word, list]) =>
    conditionOfTree(list, readCell, word === 'OR' ? 'OR' : 'AND'),
  );
  const tests = branches.filter(test => test !== undefined);
  return tests.length ? row => tests.every(test => test(row)) : undefined;
}

/**
 * Returns the condition of `__where`: a list of conditions that must all be met, or one tree. Throws if it is a
 * mixture.
 */
function conditionOfWhere(where: unknown, readCell: ReadCell): Condition | undefined {
  const nodes = Array.isArray(where) ? where : [];
  const conditions = nodes.filter(node => Array.isArray(node) && node.length === 3);
  if (conditions.length < nodes.length && nodes.length > 1)
    throw new Error(`__where anlaşılamadı: ${writeJson(where)}`);
  return conditionOfTree(where, readCell);
}

/**
 * Returns the rows that match the filters and search trees of a list call, sorted and cut to a page as it asks. Without
 * `limit` all of them. Leaves `rows` as it is.
 */
export function queryRows(rows: Row[], args: Row, readCell: ReadCell = (row, field) => row[field]): Row[] {
  const params = args.params && typeof args.params === 'object' ? args.params : {};
  const conditions = [
    ...conditionsOfFilters(args.filters, readCell),
    conditionOfWhere(params.__where, readCell),
    conditionOfTree(params.__whereOR, readCell, 'OR'),
  ].filter(test => test !== undefined);
  let found = conditions.length ? rows.filter(row => conditions.every(test => test(row))) : rows;

  const sorts = (Array.isArray(args.sorts) ? args.sorts.flat() : []).filter(
    (s: Row) => s && !isEmpty(s.field),
  );
  if (sorts.length) {
    const orders = sorts.map((s: Row) => (/^desc/i.test(String(s.sorttype ?? '')) ? -1 : 1));
    const rowsWithValues = found.map(row => ({
      row,
      values: sorts.map((s: Row) => readCell(row, columnName(s.field))),
    }));
    rowsWithValues.sort((a, b) => {
      for (const [i, order] of orders.entries()) {
        const [x, y] = [a.values[i] ?? '', b.values[i] ?? ''];
        const result = x === y ? 0 : compare(x, y, compareTexts);
        if (result) return result * order;
      }
      return 0;
    });
    found = rowsWithValues.map(entry => entry.row);
  }
  const offset = Number(args.offset) || 0;
  const limit = Number(args.limit) || 0;
  return found.slice(offset, limit ? offset + limit : undefined);
}
