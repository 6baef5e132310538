import type { ListFilterEntry, ListSortEntry } from '@/core/data';
import { addDays, parseDay } from '@/core/days';
import { Big } from '@/core/numbers';
import type { FieldTypeMap } from '@/framework/rows/listFields';
import { parseAmount } from '@/ui/fields/numberTyping';
import {
  type Choice,
  type Condition,
  type Dialect,
  type ListOption,
  NO_RESTRICTION,
  type Params,
  type RequestPart,
  type SearchTree,
} from './types';

/** Rows that are read at a time. */
export const PAGE_SIZE = 25;

/** What is sent to the server's list methods, apart from limit and offset. */
export interface ListRequest {
  filters: ListFilterEntry[];
  sorts: ListSortEntry[] | '';
  params: Params;
  donem_kodu?: number;
}

/** Returns a condition as the object that is sent: `{ field, operator, value }`, with the members of `extra`. */
export const toFilterEntry = <Operator extends string>([field, operator, value, extra]: readonly [
  field: string,
  operator: Operator,
  value: unknown,
  extra?: Params,
]) => ({
  field,
  operator,
  value,
  ...extra,
});

/** Returns a list of trees from one condition or several; `[]` for none. */
const toTrees = (value: unknown): SearchTree[] =>
  !value ? [] : Array.isArray(value) && typeof value[0] !== 'string' ? value : [value as SearchTree];

/** Whether a node is a condition, and no tree of several. */
const isCondition = Array.isArray as (node: SearchTree) => node is unknown[];
/** Returns one tree that holds if any of the given ones does. */
const orTree = (trees: SearchTree[]): SearchTree =>
  trees.length === 1 && !isCondition(trees[0]!)
    ? trees[0]!
    : { OR: trees.map(tree => (isCondition(tree) ? { AND: [tree] } : tree)) };

/**
 * Returns nodes that all have to hold, as the server takes them. Conditions alone stay as they are; if there are trees
 * of several conditions, joins everything into one tree: `[{ AND: [...] }]`.
 */
function andTrees(nodes: SearchTree[]): SearchTree[] {
  const trees = nodes.filter(node => !isCondition(node));
  if (!trees.length) return nodes;
  const conditions = nodes.filter(isCondition);
  const all = conditions.length ? [{ AND: conditions }, ...trees] : trees;
  return all.length > 1 ? [{ AND: all }] : all;
}

/**
 * Returns the request in which the conditions of all parts have to hold; undefined if one part matches nothing. Of
 * several fiscal periods, and of `params` with the same name, the last one counts. Sends nothing.
 */
export function mergeParts(parts: (RequestPart | undefined)[], dialect: Dialect): ListRequest | undefined {
  const present = parts.filter(part => part !== undefined);
  if (present.some(part => part.matchesNothing)) return undefined;
  const params: Params = Object.assign({}, ...present.map(part => part.params));
  const where = present.flatMap(part => [...toTrees(part.params?.__where), ...(part.searchTrees ?? [])]);
  const alternatives = present.map(part => toTrees(part.params?.__whereOR)).filter(trees => trees.length);
  if (alternatives.length > 1) {
    // The server takes only one list of alternatives. Of several lists each has to hold, so they become trees.
    delete params.__whereOR;
    where.push(...alternatives.map(orTree));
  }
  if (where.length) params.__where = andTrees(where);
  const period = present.map(part => part.fiscalPeriod).findLast(value => value !== undefined);
  if (period === 'all') params.__tumdonemler = true;
  const sorts = present.flatMap(part => part.sorts ?? []).map(({ field, sorttype }) => ({ field, sorttype }));
  return {
    filters: present.flatMap(part => part.filters ?? []).map(toFilterEntry),
    sorts: dialect === 'functional' && !sorts.length ? '' : sorts,
    params,
    ...(typeof period === 'number' && { donem_kodu: period }),
  };
}

const OPERATOR = /^(>=|<=|>|<|!)?([\s\S]*)$/;

/**
 * Returns a typed day or amount as the server writes it: "1.3.2026" → "2026-03-01", "1.234,5" → "1234.5". Other texts
 * stay.
 */
const toServerValue = (text: string, type: string | undefined): string =>
  (type === 'date' && parseDay(text)) || (type === 'numeric' && parseAmount(text)) || text;

/**
 * Returns the conditions for what the user has typed for a field: "A" (contains it), ">=5", "!A" (not A), or "100:200"
 * (from 100 to less than 200). Dates and amounts are converted for the server. Functional lists get operator and value
 * as one text.
 */
export function parseUserFilter(
  field: string,
  text: string,
  types: FieldTypeMap,
  dialect: Dialect,
): Condition[] {
  const type = types[field];
  const value = text.trim();
  const [from, to, tooMany] = value.split(':');
  const range = to !== undefined && tooMany === undefined && type !== 'time' && !/^[<>!]/.test(value);
  if (range) {
    const ends = [toServerValue(from!, type), toServerValue(to, type)] as const;
    if (dialect === 'functional') return [[field, '', ends.join(':')]];
    return [
      [field, '>=', ends[0]],
      [field, '<', ends[1]],
    ];
  }
  const [, operator = '', rest = ''] = OPERATOR.exec(value)!;
  const operand = toServerValue(rest, type);
  if (dialect === 'functional') return [[field, '', operator + operand]];
  return [[field, operator as ListFilterEntry['operator'], operand]];
}

/** Writes and reads conditions for "from … to …", both ends included, as they are typed in a filter. */
interface RangeFormat {
  /**
   * Returns the condition: "2026-03-01:2026-04-01" for March, ">=…" or "<…" for one end, "" for none. The server leaves
   * out the upper end, so it is moved up by one step.
   */
  format(from?: string | null, to?: string | null): string;
  /** Returns both ends of a condition, also of one that was typed. An open end is undefined. */
  parse(text: string): [from?: string, to?: string];
}

/** `parseValue` reads a typed value, undefined if it is invalid; `addSteps` moves a value up or down. */
const createRangeFormat = (
  parseValue: (text: string) => string | undefined,
  addSteps: (value: string, steps: number) => string,
): RangeFormat => ({
  format: (from, to) => {
    if (from && to) return `${from}:${addSteps(to, 1)}`;
    return from ? `>=${from}` : to ? `<${addSteps(to, 1)}` : '';
  },
  parse(text) {
    const [low = '', high] = text.split(':');
    const [, operator = '', rest = ''] = OPERATOR.exec(low.trim())!;
    const value = parseValue(rest);
    if (!value) return [];
    if (high !== undefined) return [value, addSteps(parseValue(high) ?? value, -1)];
    if (operator.startsWith('<')) return [undefined, operator === '<' ? addSteps(value, -1) : value];
    if (operator.startsWith('>')) return [operator === '>' ? addSteps(value, 1) : value];
    return operator ? [] : [value, value];
  },
});

export const dayRange = createRangeFormat(parseDay, addDays);
/** From one amount to another, in steps of 0.01. */
export const amountRange = createRangeFormat(parseAmount, (value, steps) =>
  new Big(value).plus(steps / 100).toFixed(),
);

/**
 * Returns the condition that one of the fields contains the whole text, not each of its words. A day can be typed as
 * "1.3.2026". `{}` without a text or without fields.
 */
export function createSearchPart(text: string, fields: string[], types: FieldTypeMap): RequestPart {
  const value = text.trim();
  if (!value || !fields.length) return {};
  const term = (field: string): SearchTree => {
    const isDay = field === 'tarih' || types[field] === 'date';
    return { AND: [[field, (isDay && parseDay(value)) || value]] };
  };
  return { params: { __whereOR: [{ OR: fields.map(term) }] } };
}

const joinValues = (values: unknown[]) => values.map(String).join(',');

/**
 * Returns the condition for an option without a `requestPart` of its own: its field has the chosen value or, for a list
 * of values, one of them. `{}` if nothing is chosen. For the choice "all" also `{}`; in functional lists a condition
 * with every choice.
 */
export function defaultOptionPart(
  option: ListOption,
  value: unknown,
  choices: Choice[],
  dialect: Dialect,
): RequestPart {
  if (value === undefined || value === null || value === '') return {};
  if (value === NO_RESTRICTION) {
    if (dialect === 'class') return {};
    const every = choices.map(([key]) => key).filter(key => key !== NO_RESTRICTION && key !== '');
    return every.length ? { filters: [[option.key, 'IN', joinValues(every)]] } : {};
  }
  if (Array.isArray(value)) return value.length ? { filters: [[option.key, 'IN', joinValues(value)]] } : {};
  const several = typeof value === 'string' && value.includes(',');
  return { filters: [[option.key, dialect === 'functional' || several ? 'IN' : '=', value]] };
}
