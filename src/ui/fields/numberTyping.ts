import { decimalMark, decimalsToShow, formatNumber, parseNumber, toBig } from '@/core/numbers';
import { translate } from '@/core/translate';

export interface NumberRules {
  /** Most digits after the decimal mark; any number of them if not given. */
  decimals?: number;
  /** So many decimals are always shown, further ones only if they aren't 0; all of them if not given. */
  minDecimals?: number;
  /** Upper bound; 0 or nothing: none. */
  limit?: number | string;
  min?: number;
  /** An amount or a price: "1.500" means 1500, however many decimals it has. */
  isMoney?: boolean;
  decimalMark: ',' | '.';
}

export const MONEY_RULES = { decimals: 2, isMoney: true } as const;

/**
 * A number that is being typed: the text that its field shows, and all that was typed for it, including points between
 * groups of digits.
 */
export interface TypedNumber {
  text: string;
  typedText: string;
}

/** Returns the text that a number field shows as text with a decimal point. Null if it is empty or no number. */
export const parseShownNumber = (text: string): string | null =>
  (/^-?\d*[.,]?\d*$/.test(text) && parseNumber(text.replace(/[.,]$/, ''))) || null;

/** Returns whether a number can have three decimals under these rules. */
const allowsThreeDecimals = ({ decimals, isMoney }: Omit<NumberRules, 'decimalMark'>): boolean =>
  !isMoney && (decimals === undefined || decimals > 2);

/**
 * Returns the two quantities that a text such as "12.500" can mean: 12500, as on delivery notes, and 12.5, typed on a
 * keyboard without a comma. Both are texts with a decimal point. Undefined if the text can mean only one, such as
 * "0.985" or "1250.500".
 */
export function possibleMeanings(
  typedText: string,
  rules: NumberRules,
): [integer: string, withDecimals: string] | undefined {
  const [, whole, mark, part] = /^(-?[1-9]\d{0,2})([.,])(\d{3})$/.exec(typedText.trim()) ?? [];
  return mark && mark !== rules.decimalMark && allowsThreeDecimals(rules)
    ? [`${whole}${part}`, `${whole}.${part}`]
    : undefined;
}

/**
 * Returns the integer part and the decimals of a typed number, such as "1234" and "5" for "1.234,5"; only the integer
 * part if there is no decimal mark. Undefined if the text can't be a number.
 */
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
 * Returns the earlier text to which the newly typed characters (`added`) belong, without adding them. That is
 * `typedText`, but `text` once its groups of digits are complete: after "10.000" another 0 continues "10000" and makes
 * 100000.
 */
function textToContinue({ text, typedText }: TypedNumber, added: string): string {
  const continuesShownText = /[.,]\d{3}[.,]\d{3}$/.test(typedText)
    ? /^\d/.test(added)
    : /[.,]000$/.test(typedText) && /^0/.test(added);
  return continuesShownText && !/[.,]/.test(text) ? text : typedText;
}

/** What people write beside a number: spaces between groups, a unit, a currency. */
const IGNORED_CHARACTERS = /[\p{L}\s'’%₺$€£]/gu;
/** Finds what can't be in a number, such as a minus that isn't at its beginning. */
const INVALID_CHARACTER = /(?!^)-|[^\d.,-]/;

/**
 * Returns what a number field shows after its text has become `newText`. The first comma or point is the decimal mark;
 * but a point groups the digits in "1.234,5", and in "10.000" where three decimals aren't possible: 10000 is shown.
 * Invalid characters stay; `findNumberProblem` describes them.
 */
export function applyTyping(previous: TypedNumber, newText: string, rules: NumberRules): TypedNumber {
  const appended = newText.startsWith(previous.text) ? newText.slice(previous.text.length) : undefined;
  // After deleting a digit, the rest still has the decimal mark that the user typed.
  const isShortened =
    allowsThreeDecimals(rules) &&
    previous.text.length === previous.typedText.length &&
    previous.text.startsWith(newText);
  const left = isShortened ? previous.typedText.slice(0, newText.length) : newText;
  const added = appended === undefined ? left : textToContinue(previous, appended) + appended;
  // A decimal mark pressed twice counts once.
  const typedText = added.replace(IGNORED_CHARACTERS, '').replace(/([.,])[.,]+$/, '$1');
  const parts = splitAtDecimalMark(typedText, rules);
  if (!parts) return { text: typedText, typedText };
  const [whole, part] = parts;
  return { text: part === undefined ? whole : `${whole}${rules.decimalMark}${part}`, typedText };
}

/** Returns the text as the keypad shows it: with a 0 before the decimal mark, and for an empty text. */
export const formatForKeypad = (text: string): string =>
  text.replace(/^(-?)0+(?=\d)/, '$1').replace(/^(-?)(?=[.,]|$)/, '$10');

/**
 * Returns why the text of a number field is invalid, as a text for the user: a wrong character, above the limit, below
 * the minimum, or too many decimals. Undefined if it is valid or empty. Shows nothing.
 */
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

/** Formats a stored number for an input: with all decimals, and without spaces between groups. */
export const formatForEditing = (value: unknown, { decimalMark }: NumberRules): string =>
  formatNumber(value, undefined, { groupSeparator: '', decimalMark });

/** Returns a stored number as if the user had just typed it. */
export function toTypedNumber(value: unknown): TypedNumber {
  const text = formatForEditing(value, { decimalMark: decimalMark() });
  return { text, typedText: text };
}

/** Formats a stored number for reading. Groups its digits, except with `decimals` 0, because it may be a name. */
export const formatForDisplay = (
  value: unknown,
  { decimals, minDecimals, decimalMark }: NumberRules,
): string =>
  formatNumber(value, decimalsToShow(value, decimals, minDecimals), {
    groupSeparator: decimals === 0 ? '' : ' ',
    decimalMark,
  });

/**
 * Parses a text as an input with these rules would. Returns text with a decimal point; undefined if it is no number.
 */
export const parseLikeField = (text: string, rules: NumberRules): string | undefined =>
  parseShownNumber(applyTyping({ text: '', typedText: '' }, text, rules).text) ?? undefined;

/** Parses an amount of money: "5.000" means 5000. Returns text with a decimal point; undefined if it is no number. */
export const parseAmount = (text: string): string | undefined =>
  parseLikeField(text, { ...MONEY_RULES, decimalMark: decimalMark() });
