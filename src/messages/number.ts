export interface Recipient {
  cepTelNo?: string;
  /** "M": the customer, "T": the technician. */
  kime?: string;
  cepTelMusteri?: string;
  cepTelTeknisyen?: string;
}

/** Digits with the country in front, however the number was written: "0532 …", "+90 532 …", "0090…". */
export function smsNumber(written: string | undefined): string {
  const digits = (written ?? '').replace(/\D/g, '');
  return `90${digits.replace(/^0*(90)?0*/, '')}`;
}

/** A number of another country stays as it was typed. */
export function typedNumber(text: string): string {
  const digits = text.replace(/\D/g, '');
  return digits.length > 10 && !/^(0090|0[^0]|90)/.test(digits) ? digits : smsNumber(digits);
}

export const numberFor = ({ kime, cepTelNo, cepTelMusteri, cepTelTeknisyen }: Recipient): string =>
  smsNumber((kime === 'M' ? cepTelMusteri : kime === 'T' ? cepTelTeknisyen : '') || cepTelNo);
