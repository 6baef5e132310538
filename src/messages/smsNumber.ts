export interface Recipient {
  cepTelNo?: string;
  /** "M": the customer, "T": the technician. */
  kime?: string;
  cepTelMusteri?: string;
  cepTelTeknisyen?: string;
}

/** Digits with the country in front, however the number was written: "0532 …", "+90 532 …", "0090…", "+49 170 …". */
export function formatSmsNumber(written: string | undefined): string {
  const text = (written ?? '').replace(/[^\d+]/g, '');
  const [, abroad] = /^(?:\+|00)(?!0*90)([1-9]\d+)$/.exec(text) ?? [];
  return abroad ?? `90${text.replace(/\D/g, '').replace(/^0*(90)?0*/, '')}`;
}

/** A number of another country stays as it was typed. */
export function formatTypedNumber(text: string): string {
  const digits = text.replace(/\D/g, '');
  // Without its country, a mobile number of ours begins with 5.
  const isOurs = /^(0090|0[^0]|90|5\d{9}$|\d{0,9}$)/.test(digits);
  return isOurs ? formatSmsNumber(digits) : digits;
}

export const numberOfRecipient = ({ kime, cepTelNo, cepTelMusteri, cepTelTeknisyen }: Recipient): string =>
  formatSmsNumber((kime === 'M' ? cepTelMusteri : kime === 'T' ? cepTelTeknisyen : '') || cepTelNo);
