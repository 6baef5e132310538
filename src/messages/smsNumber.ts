/** Whom an SMS goes to, as the opening screen says it. */
export interface Recipient {
  cepTelNo?: string;
  /** "M": the customer (`cepTelMusteri`), "T": the technician (`cepTelTeknisyen`). */
  kime?: string;
  cepTelMusteri?: string;
  cepTelTeknisyen?: string;
}

/**
 * Returns a number as digits with the country's code: "0532 987 65 43" gives "905329876543", "+49 170 …" gives
 * "49170…". Without a number returns "90".
 */
export function formatSmsNumber(written: string | undefined): string {
  const text = (written ?? '').replace(/[^\d+]/g, '');
  const [, abroad] = /^(?:\+|00)(?!0*90)([1-9]\d+)$/.exec(text) ?? [];
  return abroad ?? `90${text.replace(/\D/g, '').replace(/^0*(90)?0*/, '')}`;
}

/**
 * Returns a number that the user has typed as digits with the country's code: "0532 123 45 67" gives "905321234567".
 * Digits that can't be a Turkish mobile number stay as they are: "4917012345678". Doesn't check whether the number is
 * complete.
 */
export function formatTypedNumber(text: string): string {
  const digits = text.replace(/\D/g, '');
  // Turkish mobile numbers begin with 5 if the country's code is missing.
  const isOurs = /^(0090|0[^0]|90|5\d{9}$|\d{0,9}$)/.test(digits);
  return isOurs ? formatSmsNumber(digits) : digits;
}

/** Returns the number of customer, technician or whoever else was given, with the country's code. */
export const numberOfRecipient = ({ kime, cepTelNo, cepTelMusteri, cepTelTeknisyen }: Recipient): string =>
  formatSmsNumber((kime === 'M' ? cepTelMusteri : kime === 'T' ? cepTelTeknisyen : '') || cepTelNo);
