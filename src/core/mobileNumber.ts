/**
 * Parses a Turkish mobile number in any spelling and returns it as "+905321234567". Undefined for all other numbers.
 */
export function parseMobileNumber(typed: string): string | undefined {
  const digits = /^(?:(?:\+|00)?90|0)?(5\d{9})$/.exec(typed.replace(/[\s().\-/]/g, ''))?.[1];
  return digits && `+90${digits}`;
}
