/** Invents the hotel's rooms, agencies, guests, stays and what happened in the rooms; also finds stays and guests. */
import { type Db, decimal, type Row } from '../core.ts';
import { identityNumber, itemInTurn, personName } from '../inventedNames.ts';
import { rateOf } from '../system/company.ts';
import { addRowsFromText } from '../system/systemDefinitions.ts';
import { nightPrices } from './roomPrices.ts';

/** Returns all reservations and stays, past ones included. */
export const allStays = (db: Db) => db.table('ote_rezervasyonkarti');
/** Returns the stay of the guests who live in a room now. Undefined if the room is free. */
export const currentStayIn = (db: Db, room: Row): Row | undefined =>
  allStays(db).find(stay => stay.durum === 'K' && stay._key_ote_oda === room._key);

/** Returns the names of a stay's guests: "Ahu Ilgın, Mert Ilgın". */
export const guestNames = (stay: Row | undefined): string =>
  (stay?.m_misafirler ?? []).map((guest: Row) => `${guest.adi} ${guest.soyadi}`).join(', ');

/** Stores the card with which a guest has the restaurant charge his room. */
export const addGuestCard = (db: Db, stay: Row) =>
  db.add('ote_poskarti', {
    kartno: String(7000 + db.table('ote_poskarti').length),
    _key_ote_rezervasyonkarti: stay._key,
    _key_ote_misafirkarti: stay.m_misafirler[0]?._key_ote_misafirkarti ?? 0,
    durum: 'A',
  });

/**
 * Each entry has a table, its field names, and rows divided by "|" whose last field may have
 * several words. The order of the rows counts: seedRooms picks types, blocks, views and positions
 * by index, and a new row in front would shift them.
 */
const definitions: [table: string, names: string, rows: string][] = [
  ['ote_oda_tipi', 'tipkodu aciklama', 'STD Standart Oda|DLX Deluxe Oda|AILE Aile Odası|SUIT Köşe Süit'],
  ['ote_otel_blok', 'kodu adi', 'A Deniz Bloğu|B Bahçe Bloğu'],
  ['ote_oda_konum', 'kodu adi', 'KON1 Alt Katlar|KON2 Üst Katlar'],
  ['ote_oda_manzara', 'kodu adi', 'DNZ Deniz Manzarası|BHC Bahçe Manzarası'],
  ['ote_oda_ozellik', 'ozellikkodu aciklama', 'BLK Balkon|JAK Jakuzi|ENG Engelli Dostu|ARA Ara Kapı'],
  [
    'ote_pansiyon',
    'pansiyonkodu aciklama',
    'OK Oda Kahvaltı|YP Yarım Pansiyon|TP Tam Pansiyon|HD Her Şey Dâhil',
  ],
  ['ote_market', 'kodu aciklama', 'IC İç Pazar|AVR Avrupa|KURUM Kurumsal'],
  ['ote_kaynak', 'kodu aciklama', 'TEL Telefon|WEB Web Sitesi|ACE Acente|KAPI Kapıdan Gelen'],
  ['ote_vipkarti', 'kodu aciklama', 'V1 Sürekli Misafir|V2 Özel Davetli|V3 Balayı Çifti'],
  ['ote_gazete', 'kodu aciklama', 'SABAH Sabah Postası|LIMAN Liman Haber|EKO Ekonomi Defteri'],
  ['ote_depozito', 'kodu aciklama', 'HAVLU Plaj Havlusu|KASA Kasa Anahtarı|TERLIK Spa Terliği'],
  [
    'ote_arizabakimkodlari',
    'kodu aciklama',
    'ELK Elektrik|SU Su Tesisatı|KLM Klima|MOB Mobilya|KAPI Kapı ve Kilit',
  ],
];

/**
 * The number is the tax in percent, which seedRoomRecords takes out of the charged amount. "ODA"
 * has to stay first, because the packages are tied to the first department.
 */
const departments: [kodu: string, aciklama: string, kdvorani: number][] = [
  ['ODA', 'Oda Geliri', 10],
  ['REST', 'Restoran', 10],
  ['BAR', 'Bar', 20],
  ['SPA', 'Spa', 20],
  ['CAM', 'Çamaşırhane', 20],
];

function seedDefinitions(db: Db) {
  // The table of users must have a row before the hotel is seeded; its first user becomes the
  // author of these records.
  const _user = db.table('sis_kullanici')[0]!._key;
  for (const [table, names, told] of definitions)
    for (const row of addRowsFromText(db, table, names, told, { _user, _date: db.day(-40) })) {
      // The tables name the same thing differently, so the missing names are filled in from those
      // present. A room type "STD" gets `adi` "Standart Oda" and `kodu` "STD". `??=` leaves
      // existing values alone.
      row.aciklama ??= row.adi;
      row.adi ??= row.aciklama;
      row.kodu ??= row.tipkodu ?? row.pansiyonkodu ?? row.ozellikkodu;
    }
  for (const [kodu, aciklama, kdvorani] of departments)
    db.add('ote_departman', {
      kodu,
      aciklama,
      kdvorani: decimal(kdvorani),
      hizmetkodu: `HZ-${kodu}`,
      durum: 'A',
    });
  // The numbers 50 to 53 given to personName are used again in seedRoomRecords: 52, the
  // technician's here, is also the number for who mended a fault.
  for (const [i, gorevi] of ['Kat Görevlisi', 'Kat Görevlisi', 'Teknik Servis', 'Resepsiyon'].entries())
    db.add('ote_personel', { kodu: `OP${i + 1}`, adisoyadi: personName(i + 50), gorevi, durum: 'A', _user });
}

/**
 * Needs the currencies and the current accounts to be there already, as each agency takes one of
 * both.
 */
function seedAgencies(db: Db) {
  const currencies = db.table('sis_doviz');
  for (const [i, [kodu, adi]] of [
    ['GOK', 'Gökserpin Turizm'],
    ['KAV', 'Kavakönlü Seyahat'],
    ['DAG', 'Dağserpen Tur'],
  ].entries()) {
    const account = itemInTurn(db.table('scf_carikart'), i + 3);
    const currency = itemInTurn(currencies, i);
    const agency = db.add('ote_acente', {
      kodu,
      adi,
      aciklama: adi,
      _key_scf_carikart: account._key,
      _key_sis_doviz: currency._key,
      odemesekli: i ? 'Acente' : 'Misafir',
      doviz1: currency.adi,
      durum: 'A',
    });
    // Year 0 runs from 90 days ago to 180 days ahead and is active ("A"). Year 1 runs from 270 to
    // 20 days ago and gets "P". Storing the active one first puts the agencies' active contracts
    // at the even indexes, on which seedStays relies.
    for (const year of [0, 1])
      db.add('ote_acente_kontrat', {
        kontratno: `KNT-${kodu}-${year + 1}`,
        aciklama: year ? 'Kış Dönemi' : 'Yaz Dönemi',
        _key_ote_acenta: agency._key,
        _key_sis_doviz: currency._key,
        baslangictarihi: db.day(-90 - 180 * year),
        bitistarihi: db.day(180 - 200 * year),
        durum: year ? 'P' : 'A',
      });
  }
}

/**
 * Makes 50 rooms, "101" to "510". The definitions must be stored before, because types, blocks,
 * views and positions are read by index.
 */
function seedRooms(db: Db) {
  const type = db.table('ote_oda_tipi');
  for (let floor = 1; floor <= 5; floor++)
    for (let door = 1; door <= 10; door++) {
      // Runs from 11 to 60 without repeats and spreads the room states. The multiples of 17 are
      // set to "A": 17, 34 and 51, which are rooms 107, 304 and 501.
      const i = floor * 10 + door;
      // On each floor doors 1 to 4 get the first type, 5 to 7 the second, 8 and 9 the third, and
      // 10 the fourth. Doors 6 to 10 are in the second block with the second view, floors 4 and 5
      // have the second position, and doors 3, 6 and 9 have twin beds.
      db.add('ote_oda', {
        odano: `${floor}${String(door).padStart(2, '0')}`,
        kat: String(floor),
        _key_ote_oda_tipi: type[door === 10 ? 3 : door > 7 ? 2 : door > 4 ? 1 : 0]!._key,
        _key_ote_otel_blok: db.table('ote_otel_blok')[door > 5 ? 1 : 0]!._key,
        _key_ote_oda_manzara: db.table('ote_oda_manzara')[door > 5 ? 1 : 0]!._key,
        _key_ote_oda_konum: db.table('ote_oda_konum')[floor > 3 ? 1 : 0]!._key,
        yataktipi: door % 3 ? 'Çift Kişilik' : 'İki Tek',
        odadurum: i % 17 === 0 ? 'A' : itemInTurn(['T', 'T', 'K', 'T', 'M', 'T', 'R'], i),
        durum: 'A',
      });
    }
}

/** Returns an object with the same value in each of these fields. */
const createFields = (names: string, value: unknown) =>
  Object.fromEntries(names.split(' ').map(name => [name, value]));

/**
 * Spread into a stay before its own values, so that those win over these. With no free or extra
 * nights and no discount, the price of an invented stay depends just on its nights, its type or
 * typed price, and the rate.
 */
const emptyStayFields = {
  ...createFields('gazetekeys', '{}'),
  ...createFields('odakat_te coutnotu iptalnedeni iptaleden', ''),
  ...createFields('ucretsizgun artigun', 0),
  ...createFields('aksiyonfiyattipi', '0'),
  ...createFields('indirimyuzde yetiskinindirimorani cocukindirimorani', decimal(0)),
  ...createFields('altindirim1 altindirim2doviztutar altindirim3 altindirim4', decimal(0)),
  ...createFields('aksiyonlaridahilet balayiindirimiuygula grupindirimiuygula', 'H'),
  ...createFields('ozelindirim1uygulanabilir ozelindirim2uygulanabilir', 'H'),
  ...createFields('ozelindirim3uygulanabilir ozelindirim4uygulanabilir', 'H'),
  ...createFields('uzunkalisindirimiuygulanabilir bayramindirimiuygulanabilir', 'E'),
  ...createFields('eruygulanabilir aksuygulanabilir', 'E'),
  iptaltarihi: null,
};

/** Stays to invent: state, how many, and the day on which the first one arrives, counted from today. */
const states: [string, number, number][] = [
  ['K', 22, -3],
  ['R', 14, 0],
  ['A', 12, -12],
  ['B', 3, 2],
  ['İ', 3, 1],
  ['N', 2, -1],
];

/**
 * Makes 56 stays with their guests. Rooms, contracts, boards and currencies have to exist by now.
 */
function seedStays(db: Db) {
  const rooms = db.table('ote_oda');
  const [contracts, boards] = [db.table('ote_acente_kontrat'), db.table('ote_pansiyon')];
  const nation = db.table('sis_uyruk')[0]?._key ?? 0;
  // Counts on through the states while `n` starts again in each one. That gives the stays the
  // numbers 10001 to 10056 without repeats, and "K" comes first with 0 to 21.
  let i = 0;
  for (const [durum, count, first] of states)
    for (let n = 0; n < count; n++, i++) {
      // From 2 to 6 nights.
      const nights = 2 + (i % 5);
      // Stays in "K" arrived 3 to 1 days ago. Those in "A" arrived 15 to 12 days ago, so even 6
      // nights are over by today. The others come in groups of four a day: the 14 reservations
      // arrive from today to 3 days ahead.
      const came = first + (durum === 'K' ? i % 3 : durum === 'A' ? -(i % 4) : Math.floor(n / 4));
      // Reservations get the rooms between the occupied ones.
      const room = rooms[(durum === 'K' ? 2 * n : 2 * n + 1) % rooms.length];
      // An even `i` gives one guest, an odd one two, the second with a number 31 higher.
      const people = [i, i + 31].slice(0, 1 + (i % 2)).map(one => {
        const adisoyadi = personName(one + 60);
        // The first word is the first name; whatever follows goes into the surname.
        const [adi, ...rest] = adisoyadi.split(' ');
        // The card is stored before the stay, whose list of guests refers to its key. In the date
        // of birth `one % 9` gives months 01 to 09 and days 10 to 18, so the text has its two
        // digits everywhere: for 3 it is 1981-04-13.
        return db.add('ote_misafirkarti', {
          kodu: `MSF${String(one + 1).padStart(4, '0')}`,
          adi,
          soyadi: rest.join(' '),
          adisoyadi,
          cinsiyet: one % 2 ? 'E' : 'K',
          dogumtarihi: `${1960 + ((one * 7) % 45)}-0${1 + (one % 9)}-1${one % 9}`,
          tckimlikno: identityNumber(one + 400),
          telefon: `0500 000 06 ${String(one % 100).padStart(2, '0')}`,
          _key_sis_uyruk: nation,
          ...createFields(
            'babaadi eposta aciklama adres1 adres2 ilce faturaunvani faturaadres1 faturaadres2',
            '',
          ),
          ...createFields('verginumarasi karalistenedeni', ''),
          ...createFields('_key_sis_ulkeler _key_sis_sehirler _key_sis_vergidairesi', 0),
          faturaadresikullan: 'H',
          karaliste: 'H',
          karalistetarihi: null,
          begendigiodalar: one % 4 ? '{}' : `{${room!._key}}`,
          gazetekeys: one % 5 ? '{}' : `{${db.table('ote_gazete')[0]!._key}}`,
          durum: 'A',
        });
      });
      // One stay in three comes through an agency. Index 0 or 2 is the active contract of the
      // first or the second agency: `i` = 0 takes 0, `i` = 3 takes 2.
      const contract = i % 3 ? undefined : contracts[(i % 2) * 2];
      const currency = contract?._key_sis_doviz ?? db.lira;
      // The rate of the day of arrival, as in nightPrices, so that the price and its value in lira
      // rest on the same rate.
      const dovizkuru = rateOf(db, currency, db.day(came));
      // With a contract the typed price is 0, as nightPrices takes the type's price then; others
      // get 3200 to 4400. A stay in "B" has no room yet but does have a type, which the price
      // needs. Guests inside the stay aren't rows of a table, so they get their keys from
      // `nextKey` directly.
      const stay = db.add('ote_rezervasyonkarti', {
        ...emptyStayFields,
        rezno: String(10001 + i),
        voucherno: contract ? `V${4400 + i}` : '',
        durum,
        reztarihi: db.day(came - 20),
        gelistarihi: db.day(came),
        ayrilistarihi: db.day(came + nights),
        gelissaati: '14:00:00',
        ayrilissaati: '12:00:00',
        geceleme: decimal(nights),
        _key_ote_acenta: contract?._key_ote_acenta ?? 0,
        _key_ote_acenta_kontrat: contract?._key ?? 0,
        _key_sis_doviz: currency,
        dovizkuru,
        odafiyati: decimal(contract ? 0 : 3200 + 400 * (i % 4)),
        _key_ote_oda: durum === 'B' ? 0 : room!._key,
        _key_ote_oda_tipi: room!._key_ote_oda_tipi,
        _key_ote_pansiyon: itemInTurn(boards, i)._key,
        _key_sis_uyruk: nation,
        konaklamatipi: 'N',
        kontenjantipi: 'N',
        odaturu: people.length > 1 ? 'DBL' : 'SNG',
        kisisayisi: people.length,
        ucretlicocuksayisi: 0,
        ucretsizcocuksayisi: 0,
        bebeksayisi: 0,
        cinnotu: i % 9 === 0 ? 'Geç giriş yapacak, oda hazır tutulsun.' : '',
        m_misafirler: people.map(guest => ({
          _key: db.nextKey(),
          _key_ote_misafirkarti: guest._key,
          turu: 'Y',
          adi: guest.adi,
          soyadi: guest.soyadi,
          cinsiyet: guest.cinsiyet,
          dogumtarihi: guest.dogumtarihi,
          gelistarihi: db.day(came),
          ayrilistarihi: db.day(came + nights),
        })),
      });
      // Adds up the nights without their cents. Stay `i` = 1 has 3 nights at 3600 and no contract,
      // which makes 10800.
      const price = nightPrices(db, stay).reduce((sum, night) => sum + Math.trunc(Number(night)), 0);
      // Despite its name this holds the total in the reservation's currency; the next field has it
      // multiplied by the rate. The column titles, which call the second one "Yerel", agree with
      // that.
      stay.toplamodafiyatiyerel = decimal(price);
      stay.toplamodafiyatidvz = decimal((price * Number(dovizkuru)).toFixed(4));
      // Guests who are in the house from the start get the card that a check-in would give them.
      if (durum === 'K') addGuestCard(db, stay);
    }
}

/** Stores housekeeping, faults, charges, deposits, comments, notes and lost property. */
function seedRoomRecords(db: Db) {
  const rooms = db.table('ote_oda');
  const _user = db.table('sis_kullanici')[0]!._key;
  // The minus applies before the remainder, which keeps its sign: 7 gives -1, so the days run from
  // today back to 5 days ago. The hours run from 10 to 17.
  const when = (i: number) => ({ tarih: db.day(-i % 6), saat: `${10 + (i % 8)}:20:00`, _user });
  // A history alone: the rooms keep the state that seedRooms gave them, whatever is recorded here.
  for (let i = 0; i < 40; i++)
    db.add('ote_oda_durumtarihcesi', {
      ...when(i),
      fisno: `OD${String(i + 1).padStart(5, '0')}`,
      _key_ote_oda: itemInTurn(rooms, i * 3)._key,
      odadurum: itemInTurn(['K', 'T', 'M', 'A', 'R'], i),
      peryodikislemturu: i % 9 ? '' : 'Halı yıkama',
    });
  // The two numbers are 3 apart, so nobody's number stands on both lines of a slip.
  for (let i = 0; i < 6; i++)
    db.add('ote_hk_kontrolfisi', {
      ...when(i),
      hazirlayan: personName(i + 50),
      onaylayan: personName(i + 53),
    });
  const broken = [
    'Klima soğutmuyor',
    'Duş bataryası damlatıyor',
    'Balkon kapısı kapanmıyor',
    'Lamba yanmıyor',
  ];
  for (let i = 0; i < 16; i++) {
    // Picks 2, 7 and 12, exactly the faults that get "Ç" from the list of five states below.
    // Changing the length or the order of that list means changing this too.
    const isMended = i % 5 === 2;
    // A mended fault was solved on the day of its report. 19:05 is later than the latest report at
    // 17:20, so the times stay in order.
    db.add('ote_arizaformu', {
      ...when(i),
      fisno: `ARZ${String(i + 1).padStart(5, '0')}`,
      _key_ote_oda: itemInTurn(rooms, i * 5)._key,
      _key_ote_arizabakimkodlari: itemInTurn(db.table('ote_arizabakimkodlari'), i)._key,
      arizaaciklama: itemInTurn(broken, i),
      durum: itemInTurn(['B', 'B', 'Ç', 'B', 'X'], i),
      bildiren: 'kat',
      cozumtarihi: isMended ? when(i).tarih : null,
      cozumsaati: isMended ? '19:05:00' : null,
      cozenpersonel: isMended ? personName(52) : '',
    });
  }
  const living = allStays(db).filter(stay => stay.durum === 'K');
  // The stays get 1, 2 or 3 charges in turn. The third one is on the agency's part, so one stay in
  // three has both balances to show. Ten numbers are set aside for each stay, which keeps the slip
  // numbers apart.
  for (const [i, stay] of living.entries())
    for (let n = 0; n < 1 + (i % 3); n++) {
      const department = itemInTurn(db.table('ote_departman'), i + n);
      // From 180 to 500 in steps of 40, tax included.
      const spent = 180 + 40 * ((i * 3 + n) % 9);
      // The tax is taken out of the amount: 500 at 20 percent contains 500 - 50000 / 120 = 83.33.
      // With lira at rate 1, the local amounts equal the charge, and localAmount reads them first.
      db.add('ote_folyoislem', {
        fisno: `FLY${String(10 * i + n + 1).padStart(6, '0')}`,
        tarih: db.day(0),
        saat: '20:10:00',
        turu: 'F',
        odemeturu: n === 2 ? 'A' : 'E',
        _key_ote_poskarti: 0,
        _key_ote_rezervasyonkarti: stay._key,
        _key_ote_rezervasyonkarti_misafir: 0,
        _key_ote_departman: department._key,
        _key_sis_doviz: db.lira,
        dovizkuru: decimal(1),
        _key_sis_doviz_raporlama: db.lira,
        raporlamadovizkuru: decimal(1),
        kdvorani: department.kdvorani,
        kdvtutari: decimal((spent - (spent * 100) / (100 + Number(department.kdvorani))).toFixed(2)),
        borc: decimal(spent),
        alacak: decimal(0),
        yereltutar: decimal(spent),
        yerelborc: decimal(spent),
        yerelalacak: decimal(0),
        belgeno: '',
        aciklama: '',
      });
    }
  // Deposits and the slips for the first three stays have tables of their own, which folioPostings
  // doesn't read. They leave the balance of the stay alone.
  for (const [i, stay] of living.slice(0, 7).entries()) {
    const amounts = { _key_sis_doviz: db.lira, dovizkuru: decimal(1) };
    db.add('ote_depozito_fisi', {
      ...amounts,
      fisno: `DEP${String(i + 1).padStart(5, '0')}`,
      _key_ote_depozito: itemInTurn(db.table('ote_depozito'), i)._key,
      _key_ote_rezervasyonkarti: stay._key,
      adet: decimal(1 + (i % 2)),
      tutar: decimal(150),
      toplamtutar: decimal(150),
      aciklama: '',
      durum: itemInTurn(['B', 'B', 'İ', 'B'], i),
    });
    if (i < 3)
      db.add('ote_sanalodafisi', {
        ...amounts,
        fisno: `SNL${String(i + 1).padStart(5, '0')}`,
        _key_ote_rezervasyonkarti: stay._key,
        baslangictarihi: stay.gelistarihi,
        bitistarihi: stay.ayrilistarihi,
        geceleme: stay.geceleme,
        gunluktutar: decimal(900),
        toplamtutar: decimal(900),
        aciklama: '',
      });
  }
  const said = ['Kahvaltı çok zengindi', 'Klima gece ses yaptı', 'Resepsiyon ilgiliydi', 'Havuz kalabalıktı'];
  // The first ten stays are in "K", since seedStays begins with that state. Marks and comments go
  // through lists of equal length together, so the complaint about the noisy air conditioning
  // keeps its 2.
  for (const [i, stay] of allStays(db).slice(0, 10).entries()) {
    db.add('ote_misafiryorum', {
      _key_ote_rezervasyonkarti: stay._key,
      _key_ote_departman: itemInTurn(db.table('ote_departman'), i)._key,
      puan: decimal(itemInTurn([5, 2, 4, 3], i)),
      tarih: db.day(-i),
      yorumtext: itemInTurn(said, i),
    });
    db.add('ote_notlar', {
      ...when(i),
      _key_ote_oda: stay._key_ote_oda,
      _key_ote_rezervasyonkarti: stay._key,
      turu: i % 2 ? 'O' : 'M',
      kimden: personName(50),
      aciklama: itemInTurn(['Bebek yatağı istedi', 'Geç çıkış soruldu', 'Fıstık alerjisi var'], i),
      durum: 'A',
    });
  }
  // Takes the first two agencies by index, so seedAgencies must have stored them.
  for (const [i, aciklama] of ['Bahar Kongresi', 'Dağcılık Kulübü'].entries())
    db.add('ote_rezervasyon_grubu', {
      kodu: `GRP${i + 1}`,
      adi: aciklama,
      aciklama,
      rezno: String(10020 + i),
      reztarihi: db.day(-30),
      _key_ote_acenta: db.table('ote_acente')[i]!._key,
      toplamoda: 12 + i,
      toplamgeceleme: 36,
      gerceklestitext: i ? 'Bekliyor' : 'Gerçekleşti',
      odemesekli: 'Acente',
      doviz1: 'TL',
    });
  // The fields given last are the same for both packages: they run from 60 days ago to 120 days
  // ahead and belong to the first department, "ODA".
  addRowsFromText(
    db,
    'ote_paket',
    'kodu odemeturu aciklama',
    'BAL Acente Balayı Paketi|SPA Ekstra Spa Hafta Sonu',
    {
      baslangictarihi: db.day(-60),
      bitistarihi: db.day(120),
      _key_ote_departman: db.table('ote_departman')[0]!._key,
    },
  );
  const lost = ['Gözlük', 'Telefon şarjı', 'Çocuk ayakkabısı', 'Yüzük', 'Kitap'];
  for (let i = 0; i < 9; i++) {
    const stay = allStays(db)[i]!;
    // Reads the first guest without a check, which holds because seedStays gives each stay at
    // least one. The handover is filled in for 3 and 7, the items that get "T" from the list of
    // four states, so the two have to change together.
    db.add('ote_kayipesya', {
      ...when(i),
      bildirimtarihi: db.day(-i),
      bildirimsaati: '10:30:00',
      _key_ote_oda: stay._key_ote_oda,
      _key_ote_misafirkarti: stay.m_misafirler[0]._key_ote_misafirkarti,
      kayipesyabilgisi: itemInTurn(lost, i),
      nerede: itemInTurn(['Oda', 'Havuz', 'Restoran'], i),
      note: '',
      durum: itemInTurn(['K', 'B', 'K', 'T'], i),
      bulan: i % 2 ? personName(50) : '',
      teslimeden: i % 4 === 3 ? personName(51) : '',
      teslimtarihi: i % 4 === 3 ? db.day(-i) : null,
    });
  }
}

/** Stores the whole hotel. */
export function seedHotel(db: Db) {
  // The order matters: rooms point to the definitions, stays to rooms and contracts, and the
  // records at the end to stays, rooms and departments. Users, currencies, nationalities and
  // accounts come from elsewhere and must be stored before.
  seedDefinitions(db);
  seedAgencies(db);
  seedRooms(db);
  seedStays(db);
  // Five bookings of services, from 450 to 650, for the first stays, whose guests live in the
  // house.
  for (const [i, stay] of allStays(db).slice(0, 5).entries())
    db.add('ote_hizmetrezkarti', {
      fisno: `HRT${String(i + 1).padStart(5, '0')}`,
      _key_ote_oda: stay._key_ote_oda,
      _key_ote_rezervasyonkarti: stay._key,
      tutar: decimal(450 + 50 * i),
      notlar: itemInTurn(['Spa, iki kişi', 'Havalimanı transferi', 'Tekne turu'], i),
      durum: 'A',
    });
  seedRoomRecords(db);
}
