export type MemberKind = 'kurulus' | 'sahis';
export interface NewMember {
  uyekodu: string;
  firmaunvan: string;
  kind: MemberKind;
  vergino: string;
}

export const TAX_NUMBERS = {
  kurulus: { label: 'Vergi No', length: 10 },
  sahis: { label: 'TCKN', length: 11 },
};

/** The first thing that stands in the way of a new member. `taken`: the server knows the code already. */
export function findProblem(
  entry: NewMember,
  isCodeTaken: boolean,
  userMailAddress: unknown,
): string | undefined {
  const { uyekodu, firmaunvan, kind, vergino } = entry;
  const { label, length } = TAX_NUMBERS[kind];
  const rules: [holds: boolean, otherwise: string][] = [
    // A server that is asked for no code at all lists every member.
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

/** As a member code leads to a server, it is plain letters: "I" is "i" and not "ı". */
export const toMemberCode = (typed: string): string => typed.toLowerCase();
