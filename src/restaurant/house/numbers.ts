import { amount, type Big, showNumber, total } from '@/core/numbers';

export const money = (value: unknown): string => showNumber(amount(value), 2);

export const sumOf = (lines: readonly { tutari?: unknown }[] = []): Big => total(lines, 'tutari');

/** Given away: it stands on the bill and costs nothing. */
export const isTreat = (line: { indirimorani: string }): boolean => amount(line.indirimorani).eq(100);

/** What the number pad shows after a key; `limit` is the most that may be entered. */
export function padText(before: string, next: string, limit?: number | string): string {
  if (next.length < before.length) return next || '0';
  const key = next.slice(before.length);
  if (key === '.' && before.includes('.')) return before;
  const text = before === '0' && key !== '.' ? key : next;
  if (limit === undefined || amount(text).lte(amount(limit))) return text;
  return text.slice(0, -1) || '0';
}
