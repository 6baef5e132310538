/**
 * Definitions for all areas: countries, cities, tax offices, units, special codes, contacts. Also adds rows from a
 * text.
 */
import type { Db } from '../core.ts';

/**
 * Stores the rows that a text describes and returns them: names "kodu aciklama" and text "01 Adana Merkez|06 Ankara"
 * make two rows. The last column takes all remaining words.
 */
export function addRowsFromText(
  db: Db,
  table: string,
  names: string,
  text: string,
  more: Record<string, unknown> = {},
) {
  const columns = names.split(' ');
  // Line breaks separate rows just as "|" does, and the spaces around both are dropped, so a long
  // text can be wrapped and indented. An empty text still makes one row.
  return text
    .trim()
    .split(/\s*[|\n]\s*/)
    .map(line => {
      // Exactly one space separates columns. A second one would make an empty word and shift the
      // values after it.
      const words = line.split(' ');
      // With the columns "kodu orani adi", "603 0.7 Bakım ve onarım" gives "603", "0.7" and "Bakım
      // ve onarım". All values stay text, also those that look like numbers.
      const values = columns.map((_, i) => (i === columns.length - 1 ? words.slice(i).join(' ') : words[i]));
      // Later entries win: `more` can replace both `durum` and a column read from the text.
      return db.add(table, {
        ...Object.fromEntries(columns.map((name, i) => [name, values[i]])),
        durum: 'A',
        ...more,
      });
    });
}

/**
 * Users and depots must be in the database before this runs: the first user becomes the owner of
 * many rows, and the depot groups are made from the depots found. Nothing checks for rows that
 * exist already, so it is meant for a database without these definitions.
 */
export function seedSystemDefinitions(db: Db) {
  const demo = db.table('sis_kullanici')[0]!._key;
  const by = { _user: demo };
  const { kullaniciadi } = db.table('sis_kullanici')[0]!;
  // Rows come back in the order of the text. Turkey and Germany must stay the first two, because
  // the cities below refer to their keys.
  const [turkey, germany] = addRowsFromText(
    db,
    'sis_ulkeler',
    'isaret telefonkodu ulkeadi_en ulkeadi',
    `TR 90 Türkiye Türkiye|DE 49 Germany Almanya|GB 44 Britain İngiltere|NL 31 Netherlands Hollanda|IT 39 Italy İtalya`,
  );
  addRowsFromText(
    db,
    'sis_sehirler',
    'plaka sehiradi',
    `01 Adana|06 Ankara|07 Antalya|16 Bursa|20 Denizli|26 Eskişehir|27 Gaziantep|32 Isparta|34 İstanbul|35 İzmir
     38 Kayseri|42 Konya|48 Muğla|54 Sakarya|55 Samsun|61 Trabzon|63 Şanlıurfa|65 Van`,
    { _key_sis_ulkeler: turkey!._key, kullaniciadi, ...by },
  );
  addRowsFromText(db, 'sis_sehirler', 'plaka sehiradi', 'B Berlin|K Köln', {
    _key_sis_ulkeler: germany!._key,
    kullaniciadi,
    ...by,
  });
  // The index makes the codes: the first office gets "01" and "034200", the fifth "05" and
  // "034240". The fixed zero in `kod` keeps two digits for up to nine offices.
  for (const [i, daire] of ['Gökserpin', 'Kavakönlü', 'Söğütpınarı', 'Dağserpen', 'Ilgınlı'].entries())
    db.add('sis_vergidairesi', {
      kod: `0${i + 1}`,
      vdkod: `0342${i}0`,
      daire: `${daire} Vergi Dairesi`,
      aciklama: `${daire} Vergi Dairesi`,
      durum: 'A',
    });
  // Two units share the code C62, so only `birimkod` tells them apart.
  addRowsFromText(
    db,
    'sis_stok_birim_listesi',
    'birimkod efaturabirimkodu birimadi',
    'AD C62 Adet|KL BX Koli|KG KGM Kilogram|MT MTR Metre|LT LTR Litre|PK PK Paket|PRS C62 Porsiyon|SA HUR Saat',
  );
  addRowsFromText(
    db,
    'sis_banka',
    'bankakodu aciklama',
    '0901 Gökserpin Bankası|0902 Kavakönlü Yatırım Bankası|0903 Dağserpen Katılım',
  );
  addRowsFromText(
    db,
    'sis_uyruk',
    'uyrukkodu aciklama',
    'TR Türkiye Cumhuriyeti|DE Almanya|GB Birleşik Krallık|RU Rusya',
  );
  addRowsFromText(db, 'sis_seviyekodu', 'kod aciklama', 'GENEL Herkes görebilir|OZEL Yalnız yönetim', {
    turu: 11,
    turu_txt: 'Cari Kart',
  });
  // Each key becomes the `turkodu` of all rows in its text, which keeps the four groups of codes
  // apart in one table.
  for (const [turkodu, codes] of Object.entries({
    M2: 'KIRTASIYE Kırtasiye grubu|GIDA Gıda grubu|HIRDAVAT Hırdavat grubu',
    CHK2: 'BAYI Bayiler|PERAKENDE Perakende müşteriler|TEDARIK Tedarikçiler',
    SF: 'MAGAZA Mağaza satışı|SAHA Saha satışı',
    AF: 'ITHAL İthal alım|YERLI Yerli alım',
  }))
    addRowsFromText(db, 'sis_ozelkod', 'kod aciklama', codes, { turkodu, ...by });
  addRowsFromText(
    db,
    'sis_tevkifatkodu',
    'kodu orani adi',
    '601 0.4 Yapım işleri|603 0.7 Bakım ve onarım|624 0.2 Yük taşımacılığı',
  );
  addRowsFromText(
    db,
    'sis_istisnakodu',
    'kodu aciklama',
    '301 Mal ihracatı|302 Hizmet ihracatı|351 KDV istisna olmayan diğer',
  );
  addRowsFromText(db, 'sis_ozelmatrahkodu', 'kodu aciklama', '801 Milli piyango|805 Altından mamül eşya');

  // The keys are turned into text because a group stores its depots as one string joined by
  // commas.
  const depots = db.table('sis_depo').map(depo => String(depo._key));
  // The first group gets at most two depots, the second all of them, and the third an empty
  // string, which gives the case of a group without depots.
  for (const [i, [filtreadi, depolar]] of [
    ['Satış Depoları', depots.slice(0, 2)],
    ['Bütün Depolar', depots],
    ['Boş Grup', []],
  ].entries())
    db.add('sis_depo_grubu', {
      numarasi: String(i + 1),
      filtreadi,
      filtreAciklama: filtreadi,
      oncelik: String(i + 1),
      depolar: (depolar as string[]).join(','),
      durum: 'A',
    });

  // The index keeps the contacts distinct: dates go back 5, 35, 65 and 95 days, and the phone
  // numbers and mail addresses count up with it.
  for (const [i, adsoyad] of [
    'Güneş Çınarsezen',
    'Iraz Gülbükmez',
    'Ömer Ovakesen',
    'Şirin Taşılgaz',
  ].entries())
    db.add('sis_rehber_karti', {
      kayitturu: 'R',
      _date: db.day(-30 * i - 5),
      aciklama: adsoyad,
      adsoyad,
      ceptelno: `0500 000 01 0${i}`,
      istelnobosluksuz: `021200000${i}0`,
      eposta: `rehber${i + 1}@yelduran.example`,
      yetkili_cari_key_list: [],
      ...by,
    });
}
