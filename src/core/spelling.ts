/**
 * Returns a text for comparing it with another one that may be spelt differently: without blanks around it, in small
 * letters, and with "i" for ı, İ and I, which people and servers write for each other. "ayse" and "ayşe" stay different.
 */
export const normalizeSpelling = (text: unknown): string =>
  String(text ?? '')
    .trim()
    .replace(/[İIı]/g, 'i')
    .toLowerCase();

/** Returns whether two codes or names differ only in capitals, the dots of "i", or blanks around them. */
export const isSameCode = (one: unknown, other: unknown): boolean =>
  normalizeSpelling(one) === normalizeSpelling(other);
