import type { Product } from '@/core/records/stock';

/** The kinds of products: key in the menu, text, the right to add one, and the value of `stokkartturu`. */
export const PRODUCT_KINDS: [
  key: string,
  text: string,
  right: string,
  stokkartturu: Product['stokkartturu'],
][] = [
  ['ticari_mal', 'Ticari Mal', 'scf.scf2100.02.00', 'TCR'],
  ['hammadde', 'Hammadde', 'scf.scf2100.02.02', 'HMD'],
  ['yari_mamul', 'Yarı Mamül', 'scf.scf2100.02.03', 'YMML'],
  ['mamul', 'Mamül', 'scf.scf2100.02.04', 'MML'],
  ['depozitolu_mal', 'Depozitolu Mal', 'scf.scf2100.02.05', 'DPZ'],
  ['karma_koli', 'Karma Koli', 'scf.scf2100.02.06', 'KK'],
];
