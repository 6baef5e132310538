import Big from 'big.js';

export { Big };

/** Never exponents: the server reads plain decimals. */
Big.PE = 40;
Big.NE = -40;

/**
 * What a user types or pastes as a number, as plain decimal text with a point: "1.234,56", "1 234,5" and
 * "12,5" alike. The last mark is the decimal one; a mark that stands several times can only group.
 */
export function readNumber(text: string): string | undefined {
  const t = text.replace(/[\s\u00a0']/g, '');
  const last = Math.max(t.lastIndexOf(','), t.lastIndexOf('.'));
  const mark = t[last];
  const repeated = mark !== undefined && t.indexOf(mark) !== last;
  const whole = (last < 0 || repeated ? t : t.slice(0, last)).replace(/[.,]/g, '');
  const part = last < 0 || repeated ? '' : t.slice(last + 1);
  const plain = `${whole}${part ? `.${part}` : ''}`;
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

export interface NumberLook {
  /** Between groups of three digits; "" for none. */
  separator?: string;
  mark?: ',' | '.';
}

/** A number as people read it: "1.234,50". "" for what is no number. */
export function showNumber(
  value: unknown,
  decimals?: number,
  { separator = '.', mark = ',' }: NumberLook = {},
): string {
  const big = toBig(value);
  if (!big) return '';
  const text = decimals === undefined ? big.toFixed() : big.toFixed(decimals);
  const [whole, part] = text.replace('-', '').split('.');
  const grouped = whole!.replace(/\B(?=(\d{3})+$)/g, separator);
  const negative = text.startsWith('-') && /[1-9]/.test(text);
  return `${negative ? '-' : ''}${grouped}${part ? mark + part : ''}`;
}
