import { amount, type Big, showNumber, total } from '@/core/numbers';

/** On one line: broken behind the 2, "2 260,00" would be read as another amount. */
export const money = (value: unknown): string => showNumber(amount(value), 2).replace(/ /g, '\u00a0');

/** A quantity without needless decimals: "2", not "2,00". */
export const countText = (value: unknown): string => showNumber(amount(value).toFixed());

export const sumOf = (lines: readonly { tutari?: unknown }[] = []): Big => total(lines, 'tutari');

/** Whether a dish is given away: it stands on the bill and costs nothing. */
export const isTreat = (line: { indirimorani: string }): boolean => amount(line.indirimorani).eq(100);
