import { decimalMark, decimalsToShow, formatNumber, parseNumber, toBig } from '@/core/numbers';
import { translate } from '@/core/translate';

export interface NumberRules {
  /** Digits after the decimal mark; any number of them without it. */
  decimals?: number;
  /** So many decimals are always shown, further ones only where they aren't 0; all of them if not given. */
  minDecimals?: number;
  /** Upper bound; 0 is none. */
  limit?: number | string;
  /** Lower bound. */
  min?: number;
  /** An amount or a price: "1.500" are one thousand five hundred, however many decimals it has. */
  isMoney?: boolean;
  decimalMark: ',' | '.';
}

export const MONEY_RULES = { decimals: 2, isMoney: true } as const;

/** What a numeric field shows while it is edited, and all that was typed for it, the points between groups of digits as well. */
export interface TypedNumber {
  text: string;
  typedText: string;
}

/** Decimal text with a point for what a numeric field shows while it is edited; null when there is no number. */
export const parseShownNumber = (text: string): string | null =>
  (/^-?\d*[.,]?\d*$/.test(text) && parseNumber(text.replace(/[.,]$/, ''))) || null;

const allowsThreeDecimals = ({ decimals, isMoney }: Omit<NumberRules, 'decimalMark'>): boolean =>
  !isMoney && (decimals === undefined || decimals > 2);

/**
 * What a quantity can stand for that was typed with the other mark before exactly three digits: "12.500" kilos are 12500 on every
 * delivery note, and 12.5 on a keyboard that has no comma. Nothing where it can only mean one: "12,500", "0.985", "1250.500".
 */
export function possibleMeanings(raw: string, rules: NumberRules): [whole: string, part: string] | undefined {
  const [, whole, mark, part] = /^(-?[1-9]\d{0,2})([.,])(\d{3})$/.exec(raw.trim()) ?? [];
  return mark && mark !== rules.decimalMark && allowsThreeDecimals(rules)
    ? [`${whole}${part}`, `${whole}.${part}`]
    : undefined;
}

/** Whole part and decimals (undefined without a mark); nothing for what can be no number. */
function splitAtDecimalMark(raw: string, rules: NumberRules): [whole: string, part?: string] | undefined {
  if (INVALID_CHARACTER.test(raw)) return undefined;
  const marks = raw.match(/[.,]/g) ?? [];
  const last = marks.at(-1);
  if (!last) return [raw];
  const at = raw.lastIndexOf(last);
  const whole = raw.slice(0, at);
  if (marks.length === 1) {
    const part = raw.slice(at + 1);
    const groups =
      last !== rules.decimalMark &&
      !allowsThreeDecimals(rules) &&
      part.length === 3 &&
      /^-?[1-9]\d{0,2}$/.test(whole);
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
function textToContinue({ text, typedText }: TypedNumber, added: string): string {
  const continuesShownText = /[.,]\d{3}[.,]\d{3}$/.test(typedText)
    ? /^\d/.test(added)
    : /[.,]000$/.test(typedText) && /^0/.test(added);
  return continuesShownText && !/[.,]/.test(text) ? text : typedText;
}

/** What people write beside a number: blanks between its groups, a unit, a currency. */
const IGNORED_CHARACTERS = /[\p{L}\s'’%₺$€£]/gu;
/** What can't stand where it does in a number. */
const INVALID_CHARACTER = /(?!^)-|[^\d.,-]/;

/**
 * The next text of a numeric field. The first comma or point typed is the decimal mark; but in "1.234,5", and in "10.000" for money
 * or where the field has no three decimals, typed or pasted, the point groups the digits. Nothing is left out that could make
 * another number: what can't be taken stands there, and `wrongIn` says why.
 */
export function applyTyping(previous: TypedNumber, newText: string, rules: NumberRules): TypedNumber {
  const appended = newText.startsWith(previous.text) ? newText.slice(previous.text.length) : undefined;
  // What is left after a wrong digit was deleted is still typed with its own mark.
  const isShortened =
    allowsThreeDecimals(rules) &&
    previous.text.length === previous.typedText.length &&
    previous.text.startsWith(newText);
  const left = isShortened ? previous.typedText.slice(0, newText.length) : newText;
  const added = appended === undefined ? left : textToContinue(previous, appended) + appended;
  // A mark that was pressed twice is one.
  const typedText = added.replace(IGNORED_CHARACTERS, '').replace(/([.,])[.,]+$/, '$1');
  const parts = splitAtDecimalMark(typedText, rules);
  if (!parts) return { text: typedText, typedText };
  const [whole, part] = parts;
  return { text: part === undefined ? whole : `${whole}${rules.decimalMark}${part}`, typedText };
}

/** What large keys show of it: they begin with a 0. */
export const formatForKeypad = (text: string): string =>
  text.replace(/^(-?)0+(?=\d)/, '$1').replace(/^(-?)(?=[.,]|$)/, '$10');

/** Why a text can't be taken as it was typed; undefined: it can. */
export function findNumberProblem(text: string, rules: NumberRules): string | undefined {
  const { decimals, limit, min, isMoney } = rules;
  const [sign] = (min !== undefined && min >= 0 ? /[^\d.,]/ : INVALID_CHARACTER).exec(text) ?? [];
  if (sign) return `${sign} ${translate._('burada olmaz.')}`;
  const number = toBig(parseShownNumber(text));
  if (!number) return /\d/.test(text) ? 'Sayı okunamıyor.' : undefined;
  const formatBound = (value: number | string) =>
    formatNumber(value, isMoney ? decimalsToShow(value, decimals ?? 2, 2) : undefined);
  if (Number(limit) && number.gt(limit!)) return `${translate._('En fazla')} ${formatBound(limit!)}`;
  if (min !== undefined && number.lt(min)) return `${translate._('En az')} ${formatBound(min)}`;
  if (decimals === undefined || number.eq(number.round(decimals))) return undefined;
  return decimals ? translate._('En fazla %s ondalık', { r: [decimals] }) : 'Yalnız tam sayı';
}

/** A stored number as it is edited: without grouping. */
export const formatForEditing = (value: unknown, { decimalMark }: NumberRules): string =>
  formatNumber(value, undefined, { groupSeparator: '', decimalMark });

/** The same as if it had just been typed. */
export function toTypedNumber(value: unknown): TypedNumber {
  const text = formatForEditing(value, { decimalMark: decimalMark() });
  return { text, typedText: text };
}

/** A stored number as it is read, by the same rule as in lists; a whole one is a name as often as an amount. */
export const formatForDisplay = (
  value: unknown,
  { decimals, minDecimals, decimalMark }: NumberRules,
): string =>
  formatNumber(value, decimalsToShow(value, decimals, minDecimals), {
    groupSeparator: decimals === 0 ? '' : ' ',
    decimalMark,
  });

/** A text that somebody typed elsewhere, read as a field with these rules does it. */
export const parseLikeField = (text: string, rules: NumberRules): string | undefined =>
  parseShownNumber(applyTyping({ text: '', typedText: '' }, text, rules).text) ?? undefined;

/** The same for an amount: "5.000" are five thousand. */
export const parseAmount = (text: string): string | undefined =>
  parseLikeField(text, { ...MONEY_RULES, decimalMark: decimalMark() });
