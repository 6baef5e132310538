import { amount, type Big, showNumber, total } from '@/core/numbers';

export const money = (value: unknown): string => showNumber(amount(value), 2);

/** How many, without places that say nothing. */
export const countText = (value: unknown): string => showNumber(amount(value).toFixed());

export const sumOf = (lines: readonly { tutari?: unknown }[] = []): Big => total(lines, 'tutari');

/** Given away: it stands on the bill and costs nothing. */
export const isTreat = (line: { indirimorani: string }): boolean => amount(line.indirimorani).eq(100);
