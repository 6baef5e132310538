/**
 * Returns the number after this one, for the next cheque of a cheque book: "A0100" for "A0099", "A100" for "A99". Adds
 * "000001" to a text that doesn't end with digits; "" if it is empty. Doesn't check whether the number is used already.
 */
export function nextChequeNumber(chequeNumber: unknown): string {
  const text = String(chequeNumber ?? '');
  const [digits] = /\d+$/.exec(text) ?? [];
  if (!digits) return text && `${text}000001`;
  return text.slice(0, -digits.length) + String(BigInt(digits) + 1n).padStart(digits.length, '0');
}
