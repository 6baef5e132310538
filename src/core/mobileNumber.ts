/**
 * A Turkish mobile number as the SMS service wants it, "+905321234567", from any of its spellings: 0532…, 532…, +90…,
 * 0090…, with blanks, brackets and hyphens. Undefined for all others: a code sent there would reach a stranger.
 */
export function parseMobileNumber(typed: string): string | undefined {
  const digits = /^(?:(?:\+|00)?90|0)?(5\d{9})$/.exec(typed.replace(/[\s().\-/]/g, ''))?.[1];
  return digits && `+90${digits}`;
}
