import { decimalMark, decimalsToShow, formatNumber, parseNumber, toBig } from '@/core/numbers';
import { translate } from '@/core/translate';

export interface NumberRules {
  /** Digits after the decimal mark; any number of them without it. */
  decimals?: number;
  /** So many decimals are always shown, further ones only where they aren't 0; all of them if not given. */
  least?: number;
  /** Upper bound; 0 is none. */
  limit?: number | string;
  /** Lower bound. */
  min?: number;
  /** An amount or a price: "1.500" are one thousand five hundred, however many decimals it has. */
  isMoney?: boolean;
  mark: ',' | '.';
}

export const MONEY = { decimals: 2, isMoney: true } as const;

/** What a numeric field shows while it is edited, and all that was typed for it, the points between groups of digits as well. */
export interface Typed {
  text: string;
  raw: string;
}

/** Decimal text with a point for what a numeric field shows while it is edited; null when there is no number. */
export const typedValue = (text: string): string | null =>
  (/^-?\d*[.,]?\d*$/.test(text) && parseNumber(text.replace(/[.,]$/, ''))) || null;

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
  if (SIGN.test(raw)) return undefined;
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

/** What people write beside a number: blanks between its groups, a unit, a currency. */
const BESIDE = /[\p{L}\s'’%₺$€£]/gu;
/** What can't stand where it does in a number. */
const SIGN = /(?!^)-|[^\d.,-]/;

/**
 * The next text of a numeric field. The first comma or point typed is the decimal mark; but in "1.234,5", and in "10.000" for money
 * or where the field has no three decimals, typed or pasted, the point groups the digits. Nothing is left out that could make
 * another number: what can't be taken stands there, and `wrongIn` says why.
 */
export function typeNumber(before: Typed, next: string, rules: NumberRules): Typed {
  const more = next.startsWith(before.text) ? next.slice(before.text.length) : undefined;
  // What is left after a wrong digit was deleted is still typed with its own mark.
  const isLeft = hasThree(rules) && before.text.length === before.raw.length && before.text.startsWith(next);
  const left = isLeft ? before.raw.slice(0, next.length) : next;
  const added = more === undefined ? left : typedBefore(before, more) + more;
  // A mark that was pressed twice is one.
  const raw = added.replace(BESIDE, '').replace(/([.,])[.,]+$/, '$1');
  const parts = split(raw, rules);
  if (!parts) return { text: raw, raw };
  const [whole, part] = parts;
  return { text: part === undefined ? whole : `${whole}${rules.mark}${part}`, raw };
}

/** What large keys show of it: they begin with a 0. */
export const padText = (text: string): string =>
  text.replace(/^(-?)0+(?=\d)/, '$1').replace(/^(-?)(?=[.,]|$)/, '$10');

/** Why a text can't be taken as it was typed; undefined: it can. */
export function wrongIn(text: string, rules: NumberRules): string | undefined {
  const { decimals, limit, min, isMoney } = rules;
  const [sign] = (min !== undefined && min >= 0 ? /[^\d.,]/ : SIGN).exec(text) ?? [];
  if (sign) return `${sign} ${translate._('burada olmaz.')}`;
  const number = toBig(typedValue(text));
  if (!number) return /\d/.test(text) ? 'Sayı okunamıyor.' : undefined;
  const least = (value: number | string) =>
    formatNumber(value, isMoney ? decimalsToShow(value, decimals ?? 2, 2) : undefined);
  if (Number(limit) && number.gt(limit!)) return `${translate._('En fazla')} ${least(limit!)}`;
  if (min !== undefined && number.lt(min)) return `${translate._('En az')} ${least(min)}`;
  if (decimals === undefined || number.eq(number.round(decimals))) return undefined;
  return decimals ? translate._('En fazla %s ondalık', { r: [decimals] }) : 'Yalnız tam sayı';
}

/** A stored number as it is edited: without grouping. */
export const editText = (value: unknown, { mark: decimalMark }: NumberRules): string =>
  formatNumber(value, undefined, { groupSeparator: '', decimalMark });

/** The same as if it had just been typed. */
export function typedAs(value: unknown): Typed {
  const text = editText(value, { mark: decimalMark() });
  return { text, raw: text };
}

/** A stored number as it is read, by the same rule as in lists; a whole one is a name as often as an amount. */
export const viewText = (value: unknown, { decimals, least, mark: decimalMark }: NumberRules): string =>
  formatNumber(value, decimalsToShow(value, decimals, least), {
    groupSeparator: decimals === 0 ? '' : ' ',
    decimalMark,
  });

/** A text that somebody typed elsewhere, read as a field with these rules does it. */
export const readTyped = (text: string, rules: NumberRules): string | undefined =>
  typedValue(typeNumber({ text: '', raw: '' }, text, rules).text) ?? undefined;

/** The same for an amount: "5.000" are five thousand. */
export const readAmount = (text: string): string | undefined =>
  readTyped(text, { ...MONEY, mark: decimalMark() });
