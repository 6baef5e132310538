export type MemberKind = 'kurulus' | 'sahis';
export interface NewMember {
  uyekodu: string;
  firmaunvan: string;
  /** An organisation or a person. */
  kind: MemberKind;
  /** Tax number of an organisation, identity number of a person. */
  vergino: string;
}

/** Name and number of digits of the number that an organisation or a person has. */
export const TAX_NUMBERS = {
  kurulus: { label: 'Vergi No', length: 10 },
  sahis: { label: 'TCKN', length: 11 },
};

/**
 * Returns the first reason why a company can't become a member, as a text to show; undefined if there is none.
 * `isCodeTaken`: another member has its code, which is told before all else. `userMailAddress`: of the logged-in user,
 * who needs one.
 */
export function findProblem(
  entry: NewMember,
  isCodeTaken: boolean,
  userMailAddress: unknown,
): string | undefined {
  const { uyekodu, firmaunvan, kind, vergino } = entry;
  const { label, length } = TAX_NUMBERS[kind];
  const rules: [holds: boolean, otherwise: string][] = [
    // Without a code the server returns all members, which says nothing.
    [!isCodeTaken || !uyekodu, 'Bu üye kodu sistemde mevcuttur.'],
    [uyekodu.length >= 5 && uyekodu.length <= 15, "Üye kodu 5'ten az, 15'ten fazla karakter olamaz"],
    [!/[ığüşöçİĞÜŞÖÇ]/.test(uyekodu), 'Üye kodu Türkçe karakter içeremez.'],
    [!/^\d/.test(uyekodu), 'Üye kodu sayıyla başlayamaz'],
    [firmaunvan.length >= 3, "Firma Adı 3'ten az karakter olamaz"],
    [/^\d*$/.test(vergino), `${label} sadece sayılardan oluşmalıdır`],
    [vergino.length === length, `${label.replace('No', 'no')} ${length} haneli olmalıdır.`],
    [Boolean(userMailAddress), 'Bu kullanıcıya ait e-posta tanımlanmalıdır.'],
  ];
  return rules.find(([holds]) => !holds)?.[1];
}

/**
 * Returns the code in small letters. "I" becomes "i" and not the Turkish "ı", because the code is part of a server's
 * address.
 */
export const toMemberCode = (typed: string): string => typed.toLowerCase();
