export interface Recipient {
  cepTelNo?: string;
  /** "M": the customer, "T": the technician. */
  kime?: string;
  cepTelMusteri?: string;
  cepTelTeknisyen?: string;
}

/** Digits with the country in front, however the number was written: "0532 …", "+90 532 …", "0090…". */
export function smsNumber(written: string | undefined): string {
  const digits = (written ?? '').replace(/\D/g, '').replace(/^0+/, '');
  return digits.startsWith('90') ? digits : `90${digits}`;
}

export const numberFor = ({ kime, cepTelNo, cepTelMusteri, cepTelTeknisyen }: Recipient): string =>
  smsNumber((kime === 'M' ? cepTelMusteri : kime === 'T' ? cepTelTeknisyen : '') || cepTelNo);
