/** Invents products, services, brands and a campaign. */
import { companyOf } from '../companies.ts';
import { type Db, decimal, type Row } from '../core.ts';
import { barcode, itemInTurn } from '../inventedNames.ts';
import { addRowsFromText } from '../system/systemDefinitions.ts';

/** Group's code, VAT, and lines with the first variety's price, the name and the varieties. */
const goods: [string, number, string][] = [
  [
    'KRT',
    20,
    `38 Defter: Çizgili 60 Yaprak, Kareli 80 Yaprak, Düz 100 Yaprak
     9 Kurşun Kalem: HB, 2B, 4H
     64 Klasör: Dar Mavi, Geniş Mavi, Geniş Kırmızı
     145 Fotokopi Kağıdı: A4, A3, A5
     22 Yapıştırıcı: Stick, Sıvı, Japon
     31 Zımba Teli: 24/6, 26/6, No 10`,
  ],
  [
    'GDA',
    1,
    `120 Çay: 500 gr, 1 kg, 5 kg
     48 Pirinç: Baldo 1 kg, Osmancık 1 kg, Baldo 5 kg
     32 Makarna: Burgu, Kalem, Şehriye
     210 Bal: Çiçek 450 gr, Çam 450 gr, Süzme 850 gr
     95 Zeytin: Yeşil, Siyah, Kırma
     27 Süt: Tam Yağlı, Yarım Yağlı, Laktozsuz`,
  ],
  [
    'HRD',
    20,
    `3.5 Vida: 4x40, 5x50, 6x80
     420 Boya: Beyaz 2,5 lt, Gri 2,5 lt, Beyaz 15 lt
     55 Ampul: 9 W, 12 W, 15 W
     42 Pil: AA, AAA, 9 V
     18 Kablo: 2x1,5, 3x2,5, 4x4
     260 Çekiç: Küçük, Orta, Büyük`,
  ],
  [
    'OTL',
    10,
    `175 Havlu: El, Yüz, Banyo
     390 Çarşaf: Tek Kişilik, Çift Kişilik, Lastikli
     14 Sabun: Lavanta, Gül, Zeytinyağlı
     36 Şampuan: 30 ml, 400 ml, 5 lt
     68 Terlik: 38-40, 41-43, 44-46`,
  ],
];

/** Returns a unit with its ten prices: 1 retail, 2 wholesale, 10 what the company pays itself. */
function createUnit(db: Db, name: string, prices: number[], currency: bigint, values: Row): Row {
  const { pricesIncludeVat } = companyOf(db);
  // A list with one price serves all ten, because a missing entry falls back to the first. The
  // fallback uses ??, so a price of 0 in the list stays 0.
  const price = (n: number) => prices[n] ?? prices[0];
  // A single price of 38 gives 38.00 as price 1, 34.20 as price 2, 26.60 as price 10 and 38.00 for
  // the rest. Only price 1 can be marked as including VAT. The caller's values are spread last, so
  // they replace defaults such as anabirim '0' and miktar 1. The unit name must already be in
  // sis_stok_birim_listesi, or reading its key throws.
  return {
    _key_sis_stok_birim_listesi: db.table('sis_stok_birim_listesi').find(row => row.birimadi === name)!._key,
    anabirim: '0',
    oranlama: 'CP',
    miktar: decimal(1),
    // 1: retail, 2: wholesale, 10: what the company itself pays.
    ...Object.fromEntries(
      Array.from({ length: 10 }, (_, n) => [
        [`fiyat${n + 1}`, decimal((n === 9 ? price(0)! * 0.7 : price(n)! * (n === 1 ? 0.9 : 1)).toFixed(2))],
        [`kdvdurumu${n + 1}`, n === 0 && pricesIncludeVat ? 'D' : 'H'],
        [`_key_sis_doviz${n + 1}`, currency],
      ]).flat(),
    ),
    ...values,
  };
}

/** Stores a product and returns it. `i` makes its barcode; every fourth one also comes in boxes of 12. */
export function addProduct(
  db: Db,
  i: number,
  values: Row,
  price: number,
  vat: number,
  currency = db.lira,
): Row {
  // The piece passes no range and the box passes 21, both with the same i. Callers must therefore
  // give every product its own i.
  const code = (n: number, range?: number) => [
    { barkod: barcode(n, range), turu: 'S', ondalik: '0.00', teraziyegonder: 'H' },
  ];
  const { withoutPrice } = companyOf(db);
  // The company's pattern is tested against the stock code, so values must hold stokkartkodu. A
  // match makes the price 0 for the piece and the box alike.
  const prices = (value: number) => [withoutPrice.test(values.stokkartkodu) ? 0 : value];
  // A box holds 12 pieces but costs 11.5 of them: at 9 a piece it is 103.50 instead of 108. The
  // caller's values are spread last, so takip, durum, stokkartturu or any of the lists can be
  // replaced; passing m_birimler would drop the units built here.
  return db.add('scf_stokkart', {
    stokkartturu: 'TCR',
    takip: '-',
    seriuretim: 'H',
    seriprefix: '',
    kdvsatis: decimal(vat),
    kdvsatistoptan: decimal(vat),
    kdvalis: decimal(vat),
    indirim1: decimal(0),
    kdvtevkifatkodu: '',
    kdvtevkifatorani: decimal(0),
    ov_uygulama: '-',
    ov_uygulama_satis: '-',
    _key_scf_marka: itemInTurn(db.table('scf_marka'), i)._key,
    _key_sis_ozelkod1: 0,
    _key_sis_ozelkod2: 0,
    _key_scf_magaza_urun_grubu: 0,
    _key_rst_menugrubu: 0,
    karebarkod: '',
    durum: 'A',
    _user: db.table('sis_kullanici')[0]!._key,
    m_birimler: [
      createUnit(db, 'Adet', prices(price), currency, { anabirim: '1', m_barkodlar: code(i) }),
      ...(i % 4 === 0
        ? [
            createUnit(db, 'Koli', prices(price * 11.5), currency, {
              miktar: decimal(12),
              m_barkodlar: code(i, 21),
            }),
          ]
        : []),
    ],
    m_varyantlar: [],
    m_tedarikciler: [],
    m_alternatifler: [],
    m_ekmalzemeler: [],
    m_kategoriler: [],
    ...values,
  });
}

/**
 * Stores brands, groups, products, serials, lots, services and a campaign. Products whose code begins with "OZL" differ
 * in one thing each that the app has a rule for.
 */
export function seedProducts(db: Db) {
  // Users, units, currencies, warehouses, branches and at least five current accounts must be
  // stored before this runs, because their rows are read by position or name without a check.
  const by = { _user: db.table('sis_kullanici')[0]!._key };
  // Brands have to be there before the first product, as addProduct picks one from this table by
  // turn.
  addRowsFromText(
    db,
    'scf_marka',
    'kod marka',
    `ILGIN Ilgınlı|SOGUT Söğütpınarı|GOKSER Gökserpin|CINAR Çınarsezen|ISIL Işılkan|OVAKES Ovakesen
     UZUMLU Üzümbağı|SERPEN Dağserpen`,
    by,
  );
  // These four codes must match the ones in goods; the loop below looks up each group by code and
  // throws if it is missing.
  const groups = addRowsFromText(
    db,
    'scf_magaza_urun_grubu',
    'kodu renk aciklama',
    'KRT #1E8CCC Kırtasiye|GDA #00994C Gıda|HRD #FF6D00 Hırdavat|OTL #6361A7 Otel Malzemesi',
    { anamenu: 'E' },
  );
  addRowsFromText(
    db,
    'scf_iadenedeni',
    'kodu aciklama',
    'KUSUR Kusurlu ürün|YANLIS Yanlış ürün|FAZLA Fazla gönderim',
    by,
  );
  for (const [kodu, aciklama] of [
    ['GS1', 'Ürün ve lot'],
    ['ITS', 'İlaç takip'],
  ] as const)
    db.add('scf_karebarkod', {
      _key: companyOf(db).fixedKeys[kodu] ?? 0n,
      kodu,
      aciklama,
      durum: 'A',
      ...by,
    });

  // Special codes are matched to groups by position: the first 'M2' row goes to the first entry of
  // goods, and so on. If there are fewer codes than groups, the remaining products get 0.
  const codes = db.table('sis_ozelkod').filter(row => row.turkodu === 'M2');
  // One counter runs through all products, including the special ones further down. It decides the
  // barcode, the brand and whether there is a box, so adding a line to goods shifts these for
  // everything after it.
  let i = 0;
  for (const [group, vat, text] of goods)
    for (const line of text.split('\n')) {
      // The leading \s* takes the indentation of the template text. The name ends at the first
      // colon followed by a space. A line that doesn't fit the pattern gives null, and the
      // destructuring throws.
      const [, price, name, varieties] = /^\s*([\d.]+) (.+?): (.+)$/.exec(line)!;
      // A comma without a space behind it doesn't separate varieties, so "2x1,5" stays whole. The
      // index n sets the price step below.
      for (const [n, variety] of varieties!.split(/, (?!\d+ lt)/).entries()) {
        i++;
        // The number doesn't start again with each group: KRT ends at KRT-018 and the next product
        // is GDA-019.
        const values = {
          stokkartkodu: `${group}-${String(i).padStart(3, '0')}`,
          aciklama: `${name} ${variety}`,
          _key_scf_magaza_urun_grubu: groups.find(row => row.kodu === group)!._key,
          _key_sis_ozelkod2: codes[goods.findIndex(([one]) => one === group)]?._key ?? 0,
        };
        // Each further variety costs a quarter of the first one's price more: notebooks at 38 go
        // to 47.50 and 57.
        addProduct(db, i, values, Number(price) * (1 + n / 4), vat);
      }
    }

  // Each of these differs in one thing that the app has a rule for.
  const add = (code: string, aciklama: string, price: number, values: Row = {}, currency?: bigint) =>
    addProduct(db, ++i, { stokkartkodu: code, aciklama, ...values }, price, 20, currency);
  // The second currency in the table is put on all ten prices; products added without this
  // argument are priced in lira. The row is kept because the serial numbers below need its key and
  // takip.
  const reader = add('OZL-SERI', 'Barkod Okuyucu', 1850, { takip: 'S' }, db.table('sis_doviz')[1]!._key);
  // These replace what createUnit worked out from 1850, so they hold even where the company's
  // pattern had set the prices to 0.
  Object.assign(reader.m_birimler[0], { fiyat1: decimal(45), fiyat2: decimal(41), fiyat10: decimal(30) });
  const cheese = add('OZL-LOT', 'Beyaz Peynir', 240, { takip: 'L' });
  add('OZL-PASIF', 'Daktilo Şeridi', 75, { durum: 'P' });
  // Kept in a variable because the gift basket refers to its key twice, so the bag must be stored
  // first.
  const bag = add('OZL-POSET', 'Taşıma Poşeti', 0.5);
  // A product without a printed barcode has a short code, which is on a card at the till.
  bag.m_birimler[0].m_barkodlar.push({ ...bag.m_birimler[0].m_barkodlar[0], barkod: '10042' });
  const gift = add('OZL-EK', 'Hediye Sepeti', 520);
  gift.m_ekmalzemeler = [{ _key_scf_stokkart: bag._key, miktar: decimal(1) }];
  const weighed = add('OZL-TERAZI', 'Kuru İncir', 310);
  // The unit was created as 'Adet' and is switched to kilograms here. The whole barcode list is
  // then replaced, so the generated barcode doesn't remain beside the scale's one.
  weighed.m_birimler[0]._key_sis_stok_birim_listesi = db
    .table('sis_stok_birim_listesi')
    .find(row => row.birimadi === 'Kilogram')!._key;
  // "M": the digits behind the first seven are the weight in grams.
  weighed.m_birimler[0].m_barkodlar = [{ barkod: '2700042', turu: 'M', ondalik: '3', teraziyegonder: 'E' }];
  add('OZL-FIYAT', 'Fiyatı Girilmemiş Ürün', 0);

  // The path in ustler names the categories above, not the category itself. "Sepetler" under
  // "Hediyelik" gets the path "Hediyelik" and level 2; a child of it would get "Hediyelik >
  // Sepetler" and level 3. A top category has key 0 above it and an empty path, which
  // filter(Boolean) keeps out of its children's paths.
  const kategori = (aciklama: string, above?: Row) =>
    db.add('scf_malzeme_urun_agac_kategori', {
      aciklama,
      _key_ustler: above?._key ?? 0,
      ustler: above ? [above.ustler, above.aciklama].filter(Boolean).join(' > ') : '',
      altlar: '',
      kullaniciadi: db.table('sis_kullanici')[0]!.kullaniciadi,
      seviye: String(above ? Number(above.seviye) + 1 : 1),
      b2cgoster: 'E',
      b2bgoster: 'E',
      durum: 'A',
      ...by,
    });
  const [presents, food] = ['Hediyelik', 'Gıda'].map(name => kategori(name));
  // A parent has to be stored before its children, since they copy its key, path and level.
  const baskets = kategori('Sepetler', presents);
  for (const name of ['Kahvaltılık', 'Bakliyat']) kategori(name, food);
  // Filled in only now because it needs the category keys. The category entry names the upper
  // level first, then the lower one.
  Object.assign(gift, {
    m_tedarikciler: [
      { _key_scf_carikart: db.table('scf_carikart')[4]!._key, aciklama: 'Perşembe teslim eder' },
    ],
    m_alternatifler: [{ _key_scf_stokkart: bag._key, miktar: decimal(2) }],
    m_kategoriler: [
      { _key_scf_malzeme_kategori_1: presents!._key, _key_scf_malzeme_kategori_2: baskets._key },
    ],
  });

  const kinds = ['Renk', 'Beden'].map(aciklama => db.add('scf_malzeme_ozellik', { aciklama, durum: 'A' }));
  // The lists pair with kinds by position: the colours belong to 'Renk', the sizes to 'Beden'.
  // Changing the order of one means changing the other.
  const values = ['Kırmızı,Mavi', 'S,M,L'].map((list, n) =>
    list.split(',').map(deger =>
      db.add('scf_malzeme_ozellik_degeri', {
        deger,
        aciklama: deger,
        _key_scf_malzeme_ozellik: kinds[n]!._key,
      }),
    ),
  );
  // Two colours times three sizes make six variants. The barcode number is 10 * a + b, so blue in
  // L is 12; with more than ten sizes, numbers would repeat between colours. All nine property
  // fields are first set to empty, and the first two are filled afterwards, so that order must
  // stay.
  add('OZL-VARYANT', 'Personel Tişörtü', 190, {
    m_varyantlar: values[0]!.flatMap((colour, a) =>
      values[1]!.map((size, b) => ({
        asorti: b + 1,
        barkod: barcode(10 * a + b, 22),
        ...Object.fromEntries(Array.from({ length: 9 }, (_, n) => [`_key_scf_stokkart_ozellik${n + 1}`, ''])),
        _key_scf_stokkart_ozellik1: colour._key,
        _key_scf_stokkart_ozellik2: size._key,
      })),
    ),
  });
  // Some lot numbers look like a quantity.
  const numbers: [Row, string][] = [
    ...[1001, 1002, 1003].map((n): [Row, string] => [reader, `BO2026${n}`]),
    ...['PEY-3', 'PEY-4', '240115', '240116', '240117'].map((no): [Row, string] => [cheese, no]),
  ];
  // The kind is copied from the product's takip, giving 'S' for the reader and 'L' for the cheese.
  // The day offsets run from -40 to -33, so the dates follow the order of the list.
  for (const [n, [stock, numarasi]] of numbers.entries())
    db.add('scf_serilot', {
      turu: stock.takip,
      numarasi,
      aciklama: '',
      tarih: db.day(-40 + n),
      _key_kalemturu: stock._key,
      _key_sis_depo: db.table('sis_depo')[0]!._key,
      durum: 'A',
      ...by,
    });

  // Two rules depend on the position in this list: entry 3, Danışmanlık, is counted in hours, and
  // entry 7, İnternet, is passive. Inserting a service earlier moves both. Units are made with
  // createUnit directly, so the company's withoutPrice pattern isn't applied here.
  for (const [n, [hizmetkartkodu, aciklama, hizmetkartturu, price]] of (
    [
      ['NAK', 'Nakliye', 'V', 450],
      ['MON', 'Montaj', 'V', 600],
      ['BAK', 'Bakım', 'V', 800],
      ['DAN', 'Danışmanlık', 'V', 1500],
      ['KIR', 'Kira', 'A', 20000],
      ['ELK', 'Elektrik', 'A', 3200],
      ['TEM', 'Temizlik', 'A', 2400],
      ['INT', 'İnternet', 'A', 700],
    ] as const
  ).entries())
    db.add('scf_hizmetkart', {
      hizmetkartkodu,
      aciklama,
      hizmetkartturu,
      hizmetkartturuack: hizmetkartturu === 'V' ? 'Verilen Hizmet' : 'Alınan Hizmet',
      kdvsatis: decimal(20),
      kdvalis: decimal(20),
      kdvsatistoptan: decimal(20),
      indirim1: decimal(0),
      kdvtevkifatkodu: '',
      kdvtevkifatorani: decimal(0),
      ov_uygulama: '-',
      ov_uygulama_satis: '-',
      durum: n === 7 ? 'P' : 'A',
      m_birimler: [
        createUnit(db, n === 3 ? 'Saat' : 'Adet', [price], db.lira, { anabirim: '1', m_barkodlar: [] }),
      ],
      ...by,
    });

  // Products that the company makes itself.
  add('MML-SEPET', 'Kahvaltı Sepeti', 640, { stokkartturu: 'MML' });
  // The stokkartturu given here wins over the 'TCR' that addProduct sets by default.
  add('YMML-KUTU', 'Baskılı Kutu', 12, { stokkartturu: 'YMML' });
  add('KK-OKUL', 'Okul Başlangıç Kolisi', 480, { stokkartturu: 'KK' });

  const campaign = db.add('scf_kampanya', {
    kodu: 'K1',
    aciklama: 'Okula dönüş',
    bastarih: db.day(-10),
    bittarih: db.day(40),
    durum: 'A',
  });
  // This comes after the last product so that all matching cards are found, and after the campaign
  // because its key is needed. The offer is 80% of the first unit's retail price, so 38 becomes
  // 30.40. The VAT mark is copied along with that price, since both prices must be read the same
  // way.
  for (const offer of db
    .table('scf_stokkart')
    .filter(card => companyOf(db).onSpecialOffer.test(card.stokkartkodu)))
    db.add('scf_fiyatkart', {
      turu: 'MS',
      _key_scf_kampanya: campaign._key,
      _key_sis_sube: db.table('sis_sube')[0]!._key,
      _key_scf_carikart: 0,
      _key_scf_kart: offer._key,
      oncelik: 1,
      bastarih: db.day(-10),
      bittarih: db.day(40),
      fiyatturu: '1',
      fiyatartieksi: '-',
      fiyatyuzde: decimal(0),
      birimfiyat: offer.m_birimler[0].fiyat1,
      birimfiyatindirimli: decimal(Number(offer.m_birimler[0].fiyat1) * 0.8),
      kdv: offer.m_birimler[0].kdvdurumu1,
      _key_sis_doviz: db.lira,
      durum: 'A',
    });
  // Products are picked by their place in the table. If it was empty at the start, row 0 is the
  // first notebook and rows 3 to 5 are the three pencils, so reordering the first lines of goods
  // changes what the promotion is about.
  db.add('scf_promosyon', {
    kodu: 'P1',
    aciklama: '12 defter alana 1 kalem',
    _key_scf_stokkart: db.table('scf_stokkart')[0]!._key,
    sartmiktari: decimal(12),
    hediyeturu: 0,
    hediyemiktar: decimal(1),
    hediyebirimfiyat: decimal(0.01),
    hediyeindirimorani: decimal(0),
    hediyeindirimtutari: decimal(0),
    m_hediyeler: [3, 4, 5].map(n => ({ _key_scf_stokkart: db.table('scf_stokkart')[n]!._key })),
    durum: 'A',
  });
}
