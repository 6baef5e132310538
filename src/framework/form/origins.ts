import { toBigOrZero } from '@/core/numbers';
import { isSameFieldValue } from './template';
import type { Form, LinkedFields, Values } from './types';

/**
 * Two rules say which value counts. First, the newer one: a rule's answer counts as old as what the user did to cause
 * it, so it doesn't replace what he has done since (`isNewer` in model.ts). Second, of values that are tied to one
 * another the one that was set last stays, and the tie computes the others from it (`follow`).
 */

/**
 * Who set a value, when, and what it follows from. A value without an origin is as it was read, or as the form began.
 */
export interface Origin {
  by: 'user' | 'rule' | 'tie';
  /**
   * The number of the user's action that has caused the value, however late the value came. 0: before his first
   * action; below 0: at an earlier visit.
   */
  at: number;
  /** What the user did to cause it: the field, tab or button. For a tie: the value that it was computed from. */
  from?: string;
}
export type Origins = Map<string, Origin>;

export const timeOfValue = (origins: Origins, name: string): number => origins.get(name)?.at ?? 0;

/** Those of the values that somebody has typed, also at an earlier visit, the latest first. */
export const typedByUser = (origins: Origins, names: readonly string[]): string[] =>
  names
    .filter(name => origins.get(name)?.by === 'user')
    .sort((a, b) => timeOfValue(origins, b) - timeOfValue(origins, a));

const fieldsAndDependencies = ({ fields, dependsOn = [] }: LinkedFields): string[] => [
  ...fields,
  ...dependsOn,
];

/**
 * The values of a tie that were set and not computed by this same tie, the latest first. Those that another tie has
 * computed count as set: an amount that was computed from lira leads on to the customer's amount.
 */
function findSources(tie: LinkedFields, { record }: Form, origins: Origins): string[] {
  const { fields, defaultSources: stands = [] } = tie;
  const isOwn = (name: string) => {
    const { by, from = '' } = origins.get(name) ?? {};
    return by === 'tie' && fieldsAndDependencies(tie).includes(from);
  };
  const at = (name: string) => timeOfValue(origins, name);
  const stored = stands.filter(name => !origins.has(name) && !toBigOrZero(record[name]).eq(0));
  const given = fields.filter(name => at(name) && !isOwn(name)).sort((a, b) => at(b) - at(a));
  return [...given, ...stored];
}

interface ComputeOptions {
  linkedFields?: readonly LinkedFields[];
  origins: Origins;
  /** The record is just being opened: that alone computes nothing. */
  isOpening?: boolean;
  /** Whether the user is typing in this field: then it isn't computed. */
  isBeingTyped?(name: string): boolean;
}

/**
 * Computes the values that are tied to the changed ones, and puts them into the form. One tie can lead to the next.
 * Answers the names of what has changed.
 */
export function computeLinkedFields(
  form: Form,
  changed: readonly string[],
  { linkedFields = [], origins, isOpening, isBeingTyped }: ComputeOptions,
): string[] {
  const moved = new Set<string>();
  for (const tie of linkedFields.flatMap(() => linkedFields)) {
    const all = fieldsAndDependencies(tie);
    const cause = [...changed, ...moved].find(name => all.includes(name));
    const isDue = !isOpening || all.some(name => moved.has(name) || timeOfValue(origins, name) > 0);
    if (!cause || !isDue || tie.applies?.(form) === false) continue;
    const given = findSources(tie, form, origins);
    const [from = cause] = given;
    for (const [name, value] of Object.entries(tie.compute(form, given, origins) ?? {})) {
      if (isBeingTyped?.(name) || isSameFieldValue(form.values[name], value)) continue;
      form.values[name] = value;
      // The computed value is as old as the one that it follows from, which may be as it was read.
      origins.set(name, { by: 'tie', at: timeOfValue(origins, from) || -1, from });
      moved.add(name);
    }
  }
  return [...moved];
}

/**
 * What a line keeps of its origins, for the next time it is opened: there they count as older than all that the user
 * does. Whatever he has given himself is still his then, such as a currency.
 */
export function originsForNextOpening(
  origins: Origins,
  linkedFields: readonly LinkedFields[] = [],
): { $origins?: Record<string, Origin> } {
  const members = new Set(linkedFields.flatMap(fieldsAndDependencies));
  const all = [...origins].filter(([name, { at, by }]) => at && (by === 'user' || members.has(name)));
  const last = Math.max(0, ...all.map(([, { at }]) => at));
  const $origins = Object.fromEntries(
    all.map(([name, origin]) => [name, { ...origin, at: origin.at - last - 1 }]),
  );
  return linkedFields.length ? { $origins } : {};
}

const toOrigins = (kept: Record<string, Origin> | undefined): Origins => new Map(Object.entries(kept ?? {}));

/** The origins that a copy on the device has kept. */
export const originsInDraft = (left: { origins?: Record<string, Origin> }): Origins =>
  toOrigins(left.origins);

/** What a line remembers. */
export const originsInLine = ({ $origins }: Values): Origins => toOrigins($origins);
