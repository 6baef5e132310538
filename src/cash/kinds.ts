/** Kinds of cash slips: the code that a slip carries as `turu`, its name, and the right to add one. */
export const slipKinds = [
  ['TAH', 'Cari Hesap Tahsilat', 'scf.scf3100.02.00.00'],
  ['ODM', 'Cari Hesap Ödeme', 'scf.scf3100.02.00.01'],
  ['YAT', 'Bankaya Yatırılan', 'scf.scf3100.02.01.00'],
  ['CEK', 'Bankadan Çekilen', 'scf.scf3100.02.01.01'],
  ['ACBO', 'Açılış (Borç)', 'scf.scf3100.02.02.00'],
  ['ACAL', 'Açılış (Alacak)', 'scf.scf3100.02.02.01'],
  ['VRBO', 'Virman (Borç)', 'scf.scf3100.02.02.02'],
  ['VRAL', 'Virman (Alacak)', 'scf.scf3100.02.02.03'],
  ['HZMT', 'Gider(Hizmet) Fişi', 'scf.scf3100.02.02.06'],
] as const;

export const slipNames: Record<string, string> = Object.fromEntries(
  slipKinds.map(([turu, name]) => [turu, name]),
);
