import Big from 'big.js';
import { data } from './data';

export { Big };

/** Never exponents: the server reads plain decimals. */
Big.PE = 40;
Big.NE = -40;

/**
 * What a user types or pastes as a number, as plain decimal text with a point: "1.234,56", "1 234,5" and
 * "12,5" alike. The last mark is the decimal one; a mark that stands several times can only group.
 */
export function parseNumber(text: string): string | undefined {
  const t = text.replace(/[\s\u00a0']/g, '');
  const lastMark = Math.max(t.lastIndexOf(','), t.lastIndexOf('.'));
  const mark = t[lastMark];
  const isGrouping = mark !== undefined && t.indexOf(mark) !== lastMark;
  const integerPart = (lastMark < 0 || isGrouping ? t : t.slice(0, lastMark)).replace(/[.,]/g, '');
  const fraction = lastMark < 0 || isGrouping ? '' : t.slice(lastMark + 1);
  const plain = `${integerPart}${fraction ? `.${fraction}` : ''}`;
  return /^[+-]?(\d+(\.\d+)?|\.\d+)$/.test(plain)
    ? plain.replace(/^\+/, '').replace(/^(-?)\./, '$10.')
    : undefined;
}

export function toBig(value: unknown): Big | undefined {
  if (value === null || value === undefined || value === '') return undefined;
  try {
    return new Big(String(value).trim());
  } catch {
    return undefined;
  }
}

/** An amount to reckon with: one that is empty or no number counts as nothing. */
export const toBigOrZero = (value: unknown): Big => toBig(value) ?? new Big(0);

/** What a column of amounts comes to. */
export const sumField = <R extends object>(rows: readonly R[], field: keyof R & string): Big =>
  rows.reduce<Big>((sum, row) => sum.plus(toBigOrZero(row[field])), new Big(0));

/** Without its fraction. */
export const integerPart = (value: unknown): Big => toBigOrZero(value).round(0, Big.roundDown);

/** A share of nothing is nothing. */
export const divideOrZero = (value: Big, divisor: Big): Big =>
  divisor.eq(0) ? new Big(0) : value.div(divisor);

/** Cut after so many decimals, not rounded: what the books do with taxes. */
export const truncateDecimals = (value: Big, decimals: number): string =>
  value.round(decimals, Big.roundDown).toFixed(decimals);

export const decimalMark = (): ',' | '.' => (data.lang === 'tr' ? ',' : '.');

/** The decimals to show of a value: `most` of them, where those beyond `least` aren't all 0. */
export function decimalsToShow(value: unknown, max: number | undefined, min = max): number | undefined {
  if (max === undefined || min === undefined) return max;
  const [, fraction = ''] = toBigOrZero(value).round(max).toFixed().split('.');
  return Math.max(min, fraction.length);
}

/** The server keeps no more decimals: what a double has beyond them is noise. */
const MAX_DECIMALS = 10;
export const roundAsStored = (value: Big): Big => value.round(MAX_DECIMALS);

interface NumberFormat {
  /** Between groups of three digits; "" for none. */
  groupSeparator?: string;
  decimalMark?: ',' | '.';
}

/**
 * A number as people read it, in lists, fields and sums alike: "1 234,50", rounded half up to the decimals; all of its own
 * without them. "" for what is no number.
 */
export function formatNumber(
  value: unknown,
  decimals?: number,
  { groupSeparator = ' ', decimalMark: mark = decimalMark() }: NumberFormat = {},
): string {
  const big = toBig(value);
  if (!big) return '';
  const text = decimals === undefined ? roundAsStored(big).toFixed() : big.toFixed(decimals);
  const [integerDigits, fraction] = text.replace('-', '').split('.');
  const grouped = integerDigits!.replace(/\B(?=(\d{3})+$)/g, groupSeparator);
  const negative = text.startsWith('-') && /[1-9]/.test(text);
  return `${negative ? '-' : ''}${grouped}${fraction ? mark + fraction : ''}`;
}

/** A sum in the company's main currency, whatever that is called: "1 234,50 TL". */
export const formatInMainCurrency = (value: unknown): string =>
  `${formatNumber(value, 2)} ${data.anadovizadi}`;

/** EAN-8, UPC, EAN-13 and box codes end with a digit that is computed from the others. Nothing but zeros is a round number's end. */
export function isRetailBarcode(text: string): boolean {
  if (!/^(?!0+$)(\d{8}|\d{12,14})$/.test(text)) return false;
  const sum = [...text].reduce((all, digit, at) => all + Number(digit) * ((text.length - at) % 2 ? 1 : 3), 0);
  return sum % 10 === 0;
}

/** How many there are, as it is typed. What is longer belongs to a code: a lot can be called by its day, 240115. */
export const looksLikeQuantity = (text: string): boolean => /^\d{1,5}([.,]\d{0,4})?$/.test(text);

/**
 * A scanner types into whatever field has the focus. Gives the code that was typed where a quantity belongs, and
 * the quantity that stood before it: "58690123456789" is five of 8690123456789, as is "5 8690123456789". "10 adet" is ten.
 */
export function findScannedCode(typed: string): { code: string; quantity?: string } | undefined {
  const text = typed.trim();
  const [, quantityText = '', code] = /^(\S+) +((?=.*\p{L})(?=.*\d)\S{4,}|\d{8,})$/u.exec(text) ?? [];
  if (code && looksLikeQuantity(quantityText)) return { code, quantity: parseNumber(quantityText) };
  if (isRetailBarcode(text) || /^\d{12,13}$/.test(text)) return { code: text };
  for (const length of [13, 14, 12, 8]) {
    const quantity = text.slice(0, -length);
    if (isRetailBarcode(text.slice(-length)) && looksLikeQuantity(quantity))
      return { code: text.slice(-length), quantity: parseNumber(quantity.replace(/[.,]$/, '')) };
  }
  // A letter pressed by mistake makes no code of "4a,5".
  return /^(\d{12,}|(?=.*\p{L})[^\s,]{4,})$/u.test(text) ? { code: text } : undefined;
}
