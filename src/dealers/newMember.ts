export type Kind = 'kurulus' | 'sahis';
export interface NewMember {
  uyekodu: string;
  firmaunvan: string;
  kind: Kind;
  vergino: string;
}

export const numberOf = { kurulus: { label: 'Vergi No', length: 10 }, sahis: { label: 'TCKN', length: 11 } };

/** The first thing that stands in the way of a new member. `taken`: the server knows the code already. */
export function problemOf(entry: NewMember, taken: boolean, eposta: unknown): string | undefined {
  const { uyekodu, firmaunvan, kind, vergino } = entry;
  const { label, length } = numberOf[kind];
  const rules: [holds: boolean, otherwise: string][] = [
    // A server that is asked for no code at all lists every member.
    [!taken || !uyekodu, 'Bu üye kodu sistemde mevcuttur.'],
    [uyekodu.length >= 5 && uyekodu.length <= 15, "Üye kodu 5'ten az, 15'ten fazla karakter olamaz"],
    [!/[ığüşöçİĞÜŞÖÇ]/.test(uyekodu), 'Üye kodu Türkçe karakter içeremez.'],
    [!/^\d/.test(uyekodu), 'Üye kodu sayıyla başlayamaz'],
    [firmaunvan.length >= 3, "Firma Adı 3'ten az karakter olamaz"],
    [/^\d*$/.test(vergino), `${label} sadece sayılardan oluşmalıdır`],
    [vergino.length === length, `${label.replace('No', 'no')} ${length} haneli olmalıdır.`],
    [Boolean(eposta), 'Bu kullanıcıya ait e-posta tanımlanmalıdır.'],
  ];
  return rules.find(([holds]) => !holds)?.[1];
}

/** As a member code leads to a server, it is plain letters: "I" is "i" and not "ı". */
export const memberCode = (typed: string): string => typed.toLowerCase();
