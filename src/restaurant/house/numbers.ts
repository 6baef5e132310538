import { amount, type Big, showNumber, total } from '@/core/numbers';

/** On one line: broken behind the 2, "2 260,00" would be read as another amount. */
export const money = (value: unknown): string => showNumber(amount(value), 2).replace(/ /g, '\u00a0');

/** How many, without places that say nothing. */
export const countText = (value: unknown): string => showNumber(amount(value).toFixed());

export const sumOf = (lines: readonly { tutari?: unknown }[] = []): Big => total(lines, 'tutari');

/** Given away: it stands on the bill and costs nothing. */
export const isTreat = (line: { indirimorani: string }): boolean => amount(line.indirimorani).eq(100);
