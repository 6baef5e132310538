import Big from 'big.js';
import { data } from './data';

export { Big };

/** Format without exponents: the server reads plain decimals. */
Big.PE = 40;
Big.NE = -40;

/**
 * Parses a number as people type it ("1.234,56", "1 234,5", "12,5") and returns it as plain decimal text ("1234.56").
 * Undefined if it isn't a number. The last comma or point is the decimal mark, also in "1.234", unless it stands there
 * several times.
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

/** Returns a value as an exact decimal number, undefined if it is empty or no number. Takes "12.5", not "12,5". */
export function toBig(value: unknown): Big | undefined {
  if (value === null || value === undefined || value === '') return undefined;
  try {
    return new Big(String(value).trim());
  } catch {
    return undefined;
  }
}

/** Returns a value as an exact decimal number, 0 if it is empty or no number. */
export const toBigOrZero = (value: unknown): Big => toBig(value) ?? new Big(0);

/** Returns the sum of one field over all rows. Empty values count as 0. */
export const sumField = <R extends object>(rows: readonly R[], field: keyof R & string): Big =>
  rows.reduce<Big>((sum, row) => sum.plus(toBigOrZero(row[field])), new Big(0));

/** Returns a value without its decimals, not rounded. 0 if it is no number. */
export const integerPart = (value: unknown): Big => toBigOrZero(value).round(0, Big.roundDown);

/** Returns value divided by divisor, 0 if the divisor is 0. */
export const divideOrZero = (value: Big, divisor: Big): Big =>
  divisor.eq(0) ? new Big(0) : value.div(divisor);

/**
 * Returns a number as text with exactly this many decimals. Further ones are cut off, not rounded, as in bookings of
 * taxes.
 */
export const truncateDecimals = (value: Big, decimals: number): string =>
  value.round(decimals, Big.roundDown).toFixed(decimals);

/** Returns "," if the app runs in Turkish, else ".". */
export const decimalMark = (): ',' | '.' => (data.lang === 'tr' ? ',' : '.');

/**
 * Returns how many decimals to show for a value: those it has, but at least `min` and at most `max`. Undefined (all) if
 * `max` is undefined.
 */
export function decimalsToShow(value: unknown, max: number | undefined, min = max): number | undefined {
  if (max === undefined || min === undefined) return max;
  const [, fraction = ''] = toBigOrZero(value).round(max).toFixed().split('.');
  return Math.max(min, fraction.length);
}

const MAX_DECIMALS = 10;
/** Rounds to the 10 decimals that the server stores. */
export const roundAsStored = (value: Big): Big => value.round(MAX_DECIMALS);

interface NumberFormat {
  /** Stands between groups of three digits; "" for none. */
  groupSeparator?: string;
  decimalMark?: ',' | '.';
}

/**
 * Formats a number for the screen: "1 234,50", rounded to `decimals`, or with the decimals that it has, up to ten, if
 * undefined. The decimal mark is a point unless the app runs in Turkish. "" if the value is no number.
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

/** Formats an amount with two decimals and the company's main currency: "1 234,50 TL". */
export const formatInMainCurrency = (value: unknown): string =>
  `${formatNumber(value, 2)} ${data.anadovizadi}`;

/** Returns whether a text is an EAN-8, UPC, EAN-13 or carton code with a correct check digit. */
export function isRetailBarcode(text: string): boolean {
  if (!/^(?!0+$)(\d{8}|\d{12,14})$/.test(text)) return false;
  const sum = [...text].reduce((all, digit, at) => all + Number(digit) * ((text.length - at) % 2 ? 1 : 3), 0);
  return sum % 10 === 0;
}

/**
 * Returns whether a typed text can be a quantity: up to 5 digits and 4 decimals, also with a minus or as ",75". Anything
 * longer is rather a code.
 */
export const looksLikeQuantity = (text: string): boolean =>
  /^-?(\d{1,5}([.,]\d{0,4})?|[.,]\d{1,4})$/.test(text);

/**
 * Finds a barcode that a scanner has typed into a quantity field, and the quantity typed before it: "58690123456789" is
 * 5 of 8690123456789. `quantity` is missing if there is only the code. Undefined if the text contains no code.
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
  // "4a,5" is a mistyped quantity, not a code.
  return /^(\d{12,}|(?=.*\p{L})[^\s,]{4,})$/u.test(text) ? { code: text } : undefined;
}
