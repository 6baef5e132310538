import { Big, readNumber, showNumber, toBig } from '@/core/numbers';

export interface NumberRules {
  /** Digits after the decimal mark; not cut without it. */
  decimals?: number;
  /** Upper bound; 0 is none. */
  limit?: number;
  mark: ',' | '.';
}

/** Decimal text with a point for what a numeric field shows while it is edited; null when there is no number. */
export const typedValue = (text: string): string | null => readNumber(text.replace(/[.,]$/, '')) ?? null;

const cut = (text: string, { decimals, mark }: NumberRules): string => {
  const [whole = '', part] = text.split(mark);
  if (part === undefined) return whole;
  return decimals === 0 ? whole : `${whole}${mark}${part.slice(0, decimals)}`;
};

/**
 * The next text of a numeric field. A typed comma or point is the decimal mark and a second one is refused;
 * a pasted number may be grouped ("1.234,56"), so its last mark is the decimal one.
 */
export function typeNumber(before: string, next: string, rules: NumberRules): string {
  const { mark, limit } = rules;
  let text = next.replace(/[^\d.,-]/g, '').replace(/(?!^)-/g, '');
  if ((text.match(/[.,]/g)?.length ?? 0) > 1) {
    if (next.length - before.length === 1) return before;
    const plain = readNumber(text);
    if (plain === undefined) return before;
    text = plain;
  }
  text = cut(text.replace(/[.,]/, mark), rules);
  const value = toBig(typedValue(text));
  return limit && value?.gt(limit) ? before : text;
}

/** A stored number as it is edited: without grouping. */
export const editText = (value: unknown, { mark }: NumberRules): string =>
  showNumber(value, undefined, { separator: '', mark });

/** A stored number as it is read: "1 234,50"; more digits than the field keeps are cut, not rounded. */
export function viewText(value: unknown, { decimals, mark }: NumberRules): string {
  const number = toBig(value);
  if (!number) return '';
  const shown = decimals === undefined ? number : number.round(decimals, Big.roundDown);
  return showNumber(shown.toFixed(), decimals, { separator: decimals === 0 ? '' : ' ', mark });
}
