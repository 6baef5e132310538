import { decimalMark, decimalsOf, readNumber, showNumber, toBig } from '@/core/numbers';

interface NumberRules {
  /** Digits after the decimal mark; not cut without it. */
  decimals?: number;
  /** So many decimals are always shown, further ones only where they aren't 0; all of them if not given. */
  least?: number;
  /** Upper bound; 0 is none. */
  limit?: number;
  /** An amount or a price: "1.500" are one thousand five hundred, however many decimals it has. */
  isMoney?: boolean;
  mark: ',' | '.';
}

/** What a numeric field shows while it is edited, and all that was typed for it, refused digits as well. */
export interface Typed {
  text: string;
  raw: string;
}

/** Decimal text with a point for what a numeric field shows while it is edited; null when there is no number. */
export const typedValue = (text: string): string | null => readNumber(text.replace(/[.,]$/, '')) ?? null;

const hasThree = ({ decimals, isMoney }: Omit<NumberRules, 'mark'>): boolean =>
  !isMoney && (decimals === undefined || decimals > 2);

/**
 * What a quantity can stand for that was typed with the other mark before exactly three digits: "12.500" kilos are 12500 on every
 * delivery note, and 12.5 on a keyboard that has no comma. Nothing where it can only mean one: "12,500", "0.985", "1250.500".
 */
export function meaningsOf(raw: string, rules: NumberRules): [whole: string, part: string] | undefined {
  const [, whole, mark, part] = /^(-?[1-9]\d{0,2})([.,])(\d{3})$/.exec(raw.trim()) ?? [];
  return mark && mark !== rules.mark && hasThree(rules) ? [`${whole}${part}`, `${whole}.${part}`] : undefined;
}

/** Whole part and decimals (undefined without a mark); nothing for what can be no number. */
function split(raw: string, rules: NumberRules): [whole: string, part?: string] | undefined {
  const marks = raw.match(/[.,]/g) ?? [];
  const last = marks.at(-1);
  if (!last) return [raw];
  const at = raw.lastIndexOf(last);
  const whole = raw.slice(0, at);
  if (marks.length === 1) {
    const part = raw.slice(at + 1);
    const groups =
      last !== rules.mark && !hasThree(rules) && part.length === 3 && /^-?[1-9]\d{0,2}$/.test(whole);
    return groups ? [whole + part] : [whole, part];
  }
  // Several marks: all but the last group the digits by three, and the last one too if it is of the same kind.
  if (!/^-?\d{1,3}(\.\d{3})*$/.test(whole.replaceAll(',', '.')) || new Set(marks.slice(0, -1)).size > 1)
    return;
  const digits = whole.replace(/[.,]/g, '');
  if (marks[0] !== last) return [digits, raw.slice(at + 1)];
  return raw.length - at > 4 ? undefined : [digits + raw.slice(at + 1)];
}

/**
 * What was typed so far. A digit behind whole groups goes on from what is shown. Where a single point made the group, only
 * one more 0 does, behind round thousands: 10.000 become 100000, while 41.2498 is a number with four decimals.
 */
function typedBefore({ text, raw }: Typed, added: string): string {
  const goesOn = /[.,]\d{3}[.,]\d{3}$/.test(raw)
    ? /^\d/.test(added)
    : /[.,]000$/.test(raw) && /^0/.test(added);
  return goesOn && !/[.,]/.test(text) ? text : raw;
}

/**
 * The next text of a numeric field. The first comma or point typed is the decimal mark, and digits beyond the
 * field's precision are refused; but in "1.234,5", and in "10.000" for money or where the field has no three decimals,
 * typed or pasted, the point groups the digits.
 */
export function typeNumber(before: Typed, next: string, rules: NumberRules): Typed {
  const { decimals, limit, mark } = rules;
  const more = next.startsWith(before.text) ? next.slice(before.text.length) : undefined;
  // What is left after a wrong digit was deleted is still typed with its own mark.
  const isLeft = hasThree(rules) && before.text.length === before.raw.length && before.text.startsWith(next);
  const left = isLeft ? before.raw.slice(0, next.length) : next;
  const added = more === undefined ? left : typedBefore(before, more) + more;
  const raw = added.replace(/[^\d.,-]/g, '').replace(/(?!^)-/g, '');
  const parts = split(raw, rules);
  if (!parts) return before;
  const [whole, part] = parts;
  const text = part === undefined ? whole : `${whole}${mark}${part.slice(0, decimals)}`;
  return limit && toBig(typedValue(text))?.gt(limit) ? before : { text, raw };
}

/** A stored number as it is edited: without grouping. */
export const editText = (value: unknown, { mark }: NumberRules): string =>
  showNumber(value, undefined, { separator: '', mark });

/** A stored number as it is read, by the same rule as in lists; a whole one is a name as often as an amount. */
export const viewText = (value: unknown, { decimals, least, mark }: NumberRules): string =>
  showNumber(value, decimalsOf(value, decimals, least), { separator: decimals === 0 ? '' : ' ', mark });

/** A text that somebody typed elsewhere, read as a field with these rules does it. */
export const readTyped = (text: string, rules: NumberRules): string | undefined =>
  typedValue(typeNumber({ text: '', raw: '' }, text, rules).text) ?? undefined;

/** The same for an amount: "5.000" are five thousand. */
export const readAmount = (text: string): string | undefined =>
  readTyped(text, { decimals: 2, mark: decimalMark() });
