/** Invented names and numbers of people and companies. Nobody is really called so. */
const lastNames =
  'Taşılgaz Narsöken Gülbükmez Ovakesen Harmankuran Çınarsezen Tuzkavak Bademçatan Ilgıncı Ösünbey'.split(
    ' ',
  );
const firstNames =
  'Nilay Oğuz Şule İlker Çağla Ümit Işıl Güneş Ömer Şirin Iraz Kerem Özge Tuğrul Pınar Mert Gökçe Yiğit Ahu Cihan'.split(
    ' ',
  );
const towns = ['Gökserpin', 'Kavakönlü', 'Söğütpınarı', 'Dağserpen'];
const businesses = [
  'Kırtasiye, Büro Malz. Ltd. Şti.',
  'Gıda Pazarlama A.Ş.',
  'Hırdavat ve Yapı Ltd. Şti.',
  'Turizm İşletmeleri A.Ş.',
  'Market Zinciri A.Ş.',
  'Otomotiv Yedek Parça Ltd. Şti.',
  'Tekstil San. Tic. A.Ş.',
  'Lojistik Hizmetleri Ltd. Şti.',
  'İnşaat Taahhüt A.Ş.',
  'Eczacılık Ürünleri Ltd. Şti.',
  'Ağaç Ürünleri San. Ltd. Şti.',
];

/** Returns the item at this index, beginning again after the last one. */
export const itemInTurn = <T>(list: readonly T[], i: number): T => list[i % list.length]!;
/** Returns an invented name, first name first. */
export const personName = (i: number): string =>
  `${itemInTurn(firstNames, i)} ${itemInTurn(lastNames, i * 3 + Math.floor(i / 20))}`;
/** Returns an invented company name; there are 44 different ones. */
export const firmName = (i: number): string =>
  `${itemInTurn(towns, i)} ${itemInTurn(businesses, i + Math.floor(i / 44))}`;

/** Returns an identity number that belongs to nobody, because real ones end in an even digit. */
export const identityNumber = (i: number): string => `${10000000 + i * 7919}${i % 10}01`;

/** Returns a tax number with a wrong check digit, so that it belongs to nobody. */
export function taxNumber(i: number): string {
  const digits = String(340000000 + i * 104729);
  const sum = [...digits].reduce((total, digit, place) => {
    const moved = (Number(digit) + 9 - place) % 10;
    return total + (moved && ((moved * 2 ** (9 - place)) % 9 || 9));
  }, 0);
  return digits + ((10 - (sum % 10) + 1) % 10);
}

/** Returns a valid barcode with 13 digits. `range`: its first two digits; 20 is for a shop's own barcodes. */
export function barcode(i: number, range = 20): string {
  const digits = `${range}${String(4200000 + i).padStart(10, '0')}`;
  const sum = [...digits].reduce((total, digit, place) => total + Number(digit) * (place % 2 ? 3 : 1), 0);
  return digits + ((10 - (sum % 10)) % 10);
}
