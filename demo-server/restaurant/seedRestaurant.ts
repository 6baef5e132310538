/** Invents the restaurant's halls, tables, waiters and menu. */
import { companyOf } from '../companies.ts';
import { type Db, decimal, type Row } from '../core.ts';
import { itemInTurn, personName } from '../inventedNames.ts';
import { addProduct } from '../stock/seedProducts.ts';
import { addRowsFromText } from '../system/systemDefinitions.ts';

/**
 * The last element overrides the defaults in seedRestaurant, since it is spread last there: BHC
 * gets kuverotomatikuygula "E" instead of "H".
 */
const halls: [kodu: string, salonadi: string, tables: number, values: Row][] = [
  ['SAL', 'Salon', 18, {}],
  ['BHC', 'Bahçe', 24, { kuverotomatikuygula: 'E' }],
  ['TRS', 'Teras', 9, { uygulanacakfiyat: '2' }],
];

/** Group, heading's code and name, and its dishes with their prices. "10.1" is a heading below "10". */
const menu: [ustgrup: string, kodu: string, aciklama: string, dishes: string][] = [
  ['Mutfak', '10', 'Başlangıçlar', ''],
  ['Mutfak', '10.1', 'Çorbalar', 'Mercimek Çorbası 95, Ezogelin Çorbası 95, İşkembe Çorbası 140'],
  ['Mutfak', '10.2', 'Mezeler', 'Haydari 110, Acılı Ezme 105, Şakşuka 120, Humus 115, Cevizli Çökelek 130'],
  ['Mutfak', '10.3', 'Salatalar', 'Çoban Salata 145, Gavurdağı Salatası 175, Roka Salatası 150'],
  [
    'Mutfak',
    '20',
    'Izgaralar',
    'Adana Kebap 385, Urfa Kebap 385, Kuzu Şiş 460, Tavuk Kanat 320, Izgara Köfte 345, Karışık Izgara 690',
  ],
  ['Mutfak', '30', 'Pideler', 'Kuşbaşılı Pide 310, Kıymalı Pide 275, Kaşarlı Pide 250, Lahmacun 110'],
  ['Mutfak', '40', 'Tatlılar', 'Künefe 220, Fırın Sütlaç 140, Kabak Tatlısı 155, Günün Tatlısı 0'],
  ['Bar', '50', 'Sıcak İçecekler', 'Çay 30, Türk Kahvesi 85, Filtre Kahve 95'],
  ['Bar', '60', 'Soğuk İçecekler', 'Ayran 55, Şalgam 60, Kola 75, Maden Suyu 45, Su 25, Limonata 90'],
];

function seedMenu(db: Db) {
  let i = 0;
  for (const [ustgrup, kodu, aciklama, dishes] of menu) {
    // A heading is a main one if another code starts with its own code and a dot: "10" gets "E"
    // because of "10.1", while "20" gets "H". The dot keeps a code like "100" from counting as a
    // child of "10".
    const anamenu = menu.some(([, other]) => other.startsWith(`${kodu}.`)) ? 'E' : 'H';
    const _user = db.table('sis_kullanici')[0]!._key;
    const heading = db.add('rst_menugrubu', { kodu, aciklama, ustgrup, anamenu, durum: 'A', _user });
    // Splitting an empty text gives one empty string. The filter drops it, so heading "10" gets no
    // dishes.
    for (const dish of dishes.split(', ').filter(Boolean)) {
      // The greedy first group takes everything up to the last space, so "Mercimek Çorbası 95"
      // splits into the name and 95. Prices must be whole numbers here, and an entry without one
      // makes seeding fail.
      const [, name, price] = /^(.+) (\d+)$/.exec(dish)!;
      // The counter rises while the arguments are evaluated from left to right, so the code below
      // already sees the new value: the first dish passes 5 and gets YMK-001, the second passes 9
      // and gets YMK-002. It runs on across the headings, which keeps the codes unique.
      addProduct(
        db,
        4 * ++i + 1,
        {
          stokkartkodu: `YMK-${String(i).padStart(3, '0')}`,
          aciklama: name,
          _key_rst_menugrubu: heading._key,
          yiyecekicecek: ustgrup === 'Bar' ? 'I' : 'Y',
        },
        Number(price),
        10,
      );
    }
  }
  const notes = 'Az Pişmiş 0|Çok Pişmiş 0|Acısız 0|Bol Acılı 0|Kaşarlı 35|Ekstra Lavaş 12.5';
  for (const note of notes.split('|')) {
    // Unlike the dishes, notes may have a decimal price, as in "Ekstra Lavaş 12.5". The price is
    // handed to decimal as text.
    const [, aciklama, price] = /^(.+) ([\d.]+)$/.exec(note)!;
    db.add('rst_siparisnotu', { aciklama, ekmalzemefiyat: decimal(price!), durum: 'A' });
  }
}

/** Stores halls, tables, waiters, settings, the menu and what is cheaper in the happy hour. */
export function seedRestaurant(db: Db) {
  // Users, branches, cash boxes and service cards must be stored before this runs, because their
  // first rows are read here.
  const _user = db.table('sis_kullanici')[0]!._key;
  const branch = db.table('sis_sube')[0]!;
  for (const [kodu, salonadi, masasayisi, values] of halls) {
    const hall = db.add('rst_salon', {
      kodu,
      salonadi,
      aciklama: salonadi,
      masasayisi,
      _key_sis_sube: branch._key,
      uygulanacakfiyat: '0',
      kuverotomatikuygula: 'H',
      kuvercinsi: 'K',
      kuverdefaultdeger: decimal(20),
      kuveraciklama: 'Küver',
      durum: 'A',
      _user,
      ...values,
    });
    // Numbers start again at 1 in each hall, so a masano identifies a table only together with its
    // hall.
    for (let i = 1; i <= masasayisi; i++)
      db.add('rst_masa', { masano: String(i), aciklama: '', _key_rst_salon: hall._key, durum: 'A' });
  }
  // Codes run from 1001 to 1006. The phone number ends in the counter itself, so more than ten
  // waiters would make it one digit too long.
  for (let i = 0; i < 6; i++)
    db.add('rst_garson', {
      kodu: String(1001 + i),
      adisoyadi: personName(i + 24),
      ceptelefonu: `0500 000 07 0${i}`,
      _user: itemInTurn(db.table('sis_kullanici'), i)._key,
      durum: 'A',
    });
  addRowsFromText(
    db,
    'rst_iptalnedeni',
    'kodu aciklama',
    'VAZ Müşteri vazgeçti|YNL Yanlış girildi|BTT Ürün kalmadı|GEC Çok bekledi',
  );
  for (const [i, kodu] of ['PRS', 'PTR', 'TNT'].entries())
    db.add('rst_odenmez', {
      kodu,
      adisoyadi: itemInTurn(['Personel Yemeği', 'Patron Masası', 'Tanıtım'], i),
      _key_scf_carikart: 0n,
      durum: 'A',
      _user,
    });
  const service = (i: number) => itemInTurn(db.table('scf_hizmetkart'), i)._key;
  db.add('rst_restoran_parametleri', {
    _key_scf_kasakart: db.table('scf_kasakart')[0]!._key,
    _key_scf_hizmetkart_yiyecek: service(0),
    _key_scf_hizmetkart_icecek: service(1),
    _key_scf_hizmetkart_kuver: service(2),
    _key_scf_hizmetkart_muhtelif: service(3),
    dovizlitahsilat: 'E',
    tahsilattaacikhesap: 'E',
    tahsilattaindirim: 'E',
  });
  // Has to run before the loop below, which looks for the happy hour's dishes among the stored
  // stock cards.
  seedMenu(db);
  // Campaigns have the price list's price and currency, and don't always name the currency.
  const { inHappyHour } = companyOf(db);
  // The pattern comes from the company's data and is tested against the names of all stock cards,
  // not just the menu's dishes. Each match gets a campaign row with a discount rate of 10 and no
  // fixed price.
  for (const dish of db.table('scf_stokkart').filter(card => inHappyHour.test(card.aciklama)))
    db.add('rst_kampanya', {
      _key_scf_stokkart: dish._key,
      _key_rst_kampanya: db.nextKey(),
      aciklama: 'Mutlu saatler',
      fiyattipi: '1',
      sabitfiyat: decimal(0),
      dovizkey: 0,
      indirimorani: decimal(10),
    });
}
