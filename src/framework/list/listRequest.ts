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

export const PAGE_SIZE = 25;

export interface ListRequest {
  filters: ListFilterEntry[];
  sorts: ListSortEntry[] | '';
  params: Params;
  donem_kodu?: number;
}

/** A condition as the server reads it. */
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

/** One condition, or a list of them. */
const toTrees = (value: unknown): SearchTree[] =>
  !value ? [] : Array.isArray(value) && typeof value[0] !== 'string' ? value : [value as SearchTree];

const isCondition = Array.isArray as (node: SearchTree) => node is unknown[];
const orTree = (trees: SearchTree[]): SearchTree =>
  trees.length === 1 && !isCondition(trees[0]!)
    ? trees[0]!
    : { OR: trees.map(tree => (isCondition(tree) ? { AND: [tree] } : tree)) };

/** All of them hold. The server reads a list of conditions, or one tree, and never both side by side. */
function andTrees(nodes: SearchTree[]): SearchTree[] {
  const trees = nodes.filter(node => !isCondition(node));
  if (!trees.length) return nodes;
  const conditions = nodes.filter(isCondition);
  const all = conditions.length ? [{ AND: conditions }, ...trees] : trees;
  return all.length > 1 ? [{ AND: all }] : all;
}

/** The sum of the parts, in the order given; `undefined` when one of them says that nothing can match. */
export function mergeParts(parts: (RequestPart | undefined)[], dialect: Dialect): ListRequest | undefined {
  const present = parts.filter(part => part !== undefined);
  if (present.some(part => part.matchesNothing)) return undefined;
  const params: Params = Object.assign({}, ...present.map(part => part.params));
  const where = present.flatMap(part => [...toTrees(part.params?.__where), ...(part.searchTrees ?? [])]);
  const alternatives = present.map(part => toTrees(part.params?.__whereOR)).filter(trees => trees.length);
  if (alternatives.length > 1) {
    // The server knows one choice of alternatives: several have to hold all.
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

/** A value as the server reads it: 1.3.2026 becomes 2026-03-01, 1.234,5 becomes 1234.5. */
const toServerValue = (text: string, type: string | undefined): string =>
  (type === 'date' && parseDay(text)) || (type === 'numeric' && parseAmount(text)) || text;

/**
 * A condition as a user types it: ">=5", "!A", "100:200" (the upper end excluded). Class lists want it taken
 * apart, functional ones take the text whole. A time holds a colon of its own and makes no range.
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

/** What lies from one value to another, both included. */
interface RangeFormat {
  /** As the server reads it: it leaves the upper end out. */
  format(from?: string | null, to?: string | null): string;
  /** The ends again, also out of a condition that was typed elsewhere. */
  parse(text: string): [from?: string, to?: string];
}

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
/** To the hundredth, as amounts are shown. */
export const amountRange = createRangeFormat(parseAmount, (value, steps) =>
  new Big(value).plus(steps / 100).toFixed(),
);

/** Any of the fields contains the text. */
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

/** What a chosen option asks for when its list says nothing of its own. */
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
