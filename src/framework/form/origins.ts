import { toBigOrZero } from '@/core/numbers';
import { isSameFieldValue } from './template';
import type { Form, LinkedFields, Values } from './types';

/**
 * Which value counts if several have been set:
 * 1. The newer one. A rule's answer is as old as the user's action that caused it, so it doesn't replace what he has
 *    done since (`isSetAfter` in formModel.ts).
 * 2. Of linked values the one that was set last. The others are computed from it (`computeLinkedFields`).
 */

/** Who set a value, when, and what caused it. Values without an origin are as they were read, or as the form began. */
export interface Origin {
  /** 'tie': computed as one of `linkedFields`. */
  by: 'user' | 'rule' | 'tie';
  /**
   * Timestamp of the user's action that caused the value, however late the value came. 0: caused by opening the form;
   * negative: at an earlier visit.
   */
  at: number;
  /** What the user changed or pressed to cause the value. For a computed value: the value that it was computed from. */
  from?: string;
}
/** By value name. */
export type Origins = Map<string, Origin>;

/** Returns when the user caused this value; 0 if he didn't. See `Origin.at`. */
export const timeOfValue = (origins: Origins, name: string): number => origins.get(name)?.at ?? 0;

/**
 * Returns those of the names whose values the user has typed, the latest first. Also counts what he typed at an earlier
 * visit.
 */
export const typedByUser = <Name extends string>(origins: Origins, names: readonly Name[]): Name[] =>
  names
    .filter(name => origins.get(name)?.by === 'user')
    .sort((a, b) => timeOfValue(origins, b) - timeOfValue(origins, a));

const fieldsAndDependencies = ({ fields, dependsOn = [] }: LinkedFields): string[] => [
  ...fields,
  ...dependsOn,
];

/**
 * Returns the names of the linked values from which the others are computed, the latest first: those that the user or a
 * rule has set and, after them, those of a stored record that nobody has changed (`defaultSources`). [] if nothing is
 * set. Leaves out what was itself computed from these fields.
 */
function findSources(linked: LinkedFields, { record }: Form, origins: Origins): string[] {
  const { fields, defaultSources: defaults = [] } = linked;
  const isComputedHere = (name: string) => {
    const { by, from = '' } = origins.get(name) ?? {};
    return by === 'tie' && fieldsAndDependencies(linked).includes(from);
  };
  const timeOf = (name: string) => timeOfValue(origins, name);
  const stored = defaults.filter(name => !origins.has(name) && !toBigOrZero(record[name]).eq(0));
  const given = fields
    .filter(name => timeOf(name) && !isComputedHere(name))
    .sort((a, b) => timeOf(b) - timeOf(a));
  return [...given, ...stored];
}

interface ComputeOptions {
  linkedFields?: readonly LinkedFields[];
  origins: Origins;
  /** The record is just being opened, which alone computes nothing. */
  isOpening?: boolean;
  /** Whether the user is typing in this field. It isn't computed then. */
  isBeingTyped?(name: string): boolean;
}

/**
 * Computes the values that are linked to the `changed` ones and sets them in `form.values` and `origins`, without
 * running rules. Returns the names of those that have another value now; [] if there are none. A field in which the
 * user is typing stays.
 */
export function computeLinkedFields(
  form: Form,
  changed: readonly string[],
  { linkedFields = [], origins, isOpening, isBeingTyped }: ComputeOptions,
): string[] {
  const computedNames = new Set<string>();
  for (const linked of linkedFields.flatMap(() => linkedFields)) {
    const all = fieldsAndDependencies(linked);
    const cause = [...changed, ...computedNames].find(name => all.includes(name));
    const isDue = !isOpening || all.some(name => computedNames.has(name) || timeOfValue(origins, name) > 0);
    if (!cause || !isDue || linked.applies?.(form) === false) continue;
    const given = findSources(linked, form, origins);
    const [from = cause] = given;
    for (const [name, value] of Object.entries(linked.compute(form, given, origins) ?? {})) {
      if (isBeingTyped?.(name) || isSameFieldValue(form.values[name], value)) continue;
      form.values[name] = value;
      // The computed value is as old as the one that it follows from, which may be as it was read.
      origins.set(name, { by: 'tie', at: timeOfValue(origins, from) || -1, from });
      computedNames.add(name);
    }
  }
  return [...computedNames];
}

/**
 * Returns `{ $origins }`: which values of a line the user has set, and in what order. The caller stores that with the
 * line, so that its form knows next time which amount stays and which is computed. {} if there are no linked fields.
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

export const originsInDraft = (left: { origins?: Record<string, Origin> }): Origins =>
  toOrigins(left.origins);

/** Returns the origins that `originsForNextOpening` has put into a line. */
export const originsInLine = ({ $origins }: Values): Origins => toOrigins($origins);
