/** A hotel of fifty rooms: its forms, lists and rules. Reservations and check-out stand in reservations.ts. */
import { type Area, type Db, decimal, type Row, refusal, timeOf } from '../core.ts';
import { keyOf } from '../json.ts';
import { queryRows } from '../queryRows.ts';
import { nextNumber } from '../screenTemplates.ts';
import { hotelReports } from './hotelReports.ts';
import { ote_grafik_getir } from './occupancyCharts.ts';
import { addPayment, localAmount, reservations, storeKeysAsText } from './reservations.ts';
import { textOf } from './roomPrices.ts';
import { allStays, currentStayIn, guestNames, seedHotel } from './seedHotel.ts';

/**
 * Column getters meet rows of different tables, so a row is recognised by the fields it has. Both
 * fields are needed: the history rows that ote_oda_durumtarihcesi_guncelle adds are given an
 * odadurum but no odano, and the first test alone would take them for rooms.
 */
const isRoom = (row: Row) => 'odadurum' in row && 'odano' in row;
/**
 * Tests only that the fields are present, not their values, so an agency whose doviz1 is empty
 * still counts. koduadi and baglicarikodu give undefined for rows that fail here.
 */
const isAgency = (row: Row) => 'odemesekli' in row && '_key_scf_carikart' in row && 'doviz1' in row;
/**
 * The array test lets callers loop over m_misafirler without a check of their own. A row that
 * merely points to a stay by key fails here and takes the second path in fromStay.
 */
const isStay = (row: Row) => 'rezno' in row && Array.isArray(row.m_misafirler);
/** Creates the column that names the records whose keys a row has in `keys`: "STD, DLX". `name`: their field. */
const joinLinkedNames = (keys: string, name: string) => (row: Row, db: Db) =>
  row[keys]?.map((key: unknown) => textOf(db.find(key), name)).join(', ');
/** Creates a column that is taken from the stay that a row is or belongs to. Undefined for rows without a stay. */
const fromStay = (getValue: (stay: Row, db: Db) => unknown) => (row: Row, db: Db) => {
  // A stay is used as it is. Other rows, such as folio postings, lead to their stay through
  // _key_ote_rezervasyonkarti.
  const stay = isStay(row) ? row : db.find(row._key_ote_rezervasyonkarti);
  // The record found is tested as well, because db.find gets a bare key and no table name.
  // getValue therefore runs only with a row that has a guest list.
  return stay && isStay(stay) ? getValue(stay, db) : undefined;
};

/** Creates columns for guests, taken from the stay that a guest began last; "" if he has none. */
const fromLastStay = (fields: Record<string, (stay: Row, db: Db) => unknown>) =>
  Object.fromEntries(
    Object.entries(fields).map(([name, read]) => [
      name,
      [
        (row: Row, db: Db) => {
          // The presence of the field marks a guest card, so a guest without favourite rooms still
          // qualifies. Undefined stands for "not a guest" and must stay distinct from the "" of a
          // guest without stays.
          if (!('begendigiodalar' in row)) return undefined;
          // Nothing is sorted here: findLast takes the last match in the order of allStays, so the
          // result is the latest stay only while that list runs by arrival. Every person in
          // m_misafirler counts, not just the first one. The search is repeated for each column
          // and each row.
          const own = allStays(db).findLast(stay =>
            stay.m_misafirler.some((guest: Row) => guest._key_ote_misafirkarti === row._key),
          );
          return own ? read(own, db) : '';
        },
      ],
    ]),
  );

/** Rows for certain rooms: every other one names them by type, the rest one by one. */
const sampleRoomChoice = {
  // Odd rows get one type: i = 1, 3, 5 take the types at index 2, 1, 3. Even rows get an empty
  // list. At least four room types must be there before these rows are made.
  odatipikeys: (i: number, db: Db) => (i % 2 ? [db.table('ote_oda_tipi')[1 + (i % 3)]!._key] : []),
  // Even rows get two neighbouring rooms: i = 0 takes the rooms at index 0 and 1, i = 2 those at 6
  // and 7, i = 4 those at 12 and 13. No room comes up twice, and odd rows get an empty list.
  odakeys: (i: number, db: Db) => (i % 2 ? [] : [0, 1].map(next => db.table('ote_oda')[3 * i + next]!._key)),
};
/** Turns the keys of the chosen rooms and types into numbers. */
const parseRoomKeys = (row: Row) => {
  // Changes the row in place. A missing or null field becomes an empty list, so after storing both
  // fields hold arrays that joinLinkedNames can map over and look up key by key.
  for (const name of ['odatipikeys', 'odakeys']) row[name] = (row[name] ?? []).map(keyOf);
};

/**
 * Joins the hotel's own parts with those of `reservations` by spreading. Where both define the
 * same name, the later entry replaces the earlier one entirely; hooks of the same name are not
 * chained. Own forms and hooks stand after the spread and win, whereas ote_grafik_getir stands
 * before `...reservations.methods` and would lose to a method of that name there. Keep this order
 * when adding entries.
 */
export const area: Area = {
  lists: {
    ote1010: 'ote_folyoislem_hareketleri',
    ote1050: 'ote_hk_oda',
    ote1060: 'ote_poskarti',
    ote1300: 'ote_paket',
    ote1400: 'ote_rezervasyon_grubu',
    ote2000: 'ote_acente',
    ote2100: 'ote_acente_kontrat',
    ote3010: 'ote_oda_durumtarihcesi',
    ote3020: 'ote_hk_kontrolfisi',
    ote3210: 'ote_arizabakimkodlari',
    ote3500: 'ote_personel',
    ote4010: 'ote_hizmetrezkarti',
    ote9000: 'ote_oda',
    ote9020: 'ote_oda_konum',
    ote9030: 'ote_oda_manzara',
    ote9040: 'ote_oda_tipi',
    ote9050: 'ote_otel_blok',
    ote9070: 'ote_pansiyon',
    ote9080: 'ote_market',
    ote9090: 'ote_oda_ozellik',
    ote9100: 'ote_departman',
    ote9130: 'ote_kaynak',
    ote9140: 'ote_vipkarti',
    ote9150: 'ote_gazete',
    ote9160: 'ote_depozito',
    ote1600: 'ote_odadegisim',
  },
  rights: `
    ote ote1000* ote1060* ote1070* ote1080* ote1100* ote1120* ote1200*:02.01-03,07 ote1210:01.01-02
      Ote1300* ote1700* ote2000* ote2100* ote2200* ote3020* ote3100* ote3200* ote3210*:- ote3400*
      ote3500* Ote4010* ote9000* ote9040* ote9070* ote9080* ote9090* Ote9100* ote9130* ote9140* ote9150*
      Ote9160* ote9160*
  `,
  reports: hotelReports,
  seed: seedHotel,
  parameters: reservations.parameters,
  forms: {
    ...reservations.forms,
    ote1071: [
      'ote_depozito_fisi',
      {
        'Depozito Fişi': `*fisno# *_key_ote_depozito *_key_ote_rezervasyonkarti adet _key_sis_doviz dovizkuru *tutar
          aciklama !durum`,
      },
    ],
    ote1081: [
      'ote_sanalodafisi',
      {
        'Sanal Oda Fişi': `*fisno# *_key_ote_rezervasyonkarti *baslangictarihi *bitistarihi geceleme _key_sis_doviz
          dovizkuru *gunluktutar aciklama`,
      },
    ],
    ote1201: [
      'ote_folyoislem',
      {
        'Folyo İşlemi': `*fisno# *tarih odemeturu turu _key_ote_poskarti *_key_ote_rezervasyonkarti
          _key_ote_rezervasyonkarti_misafir _key_ote_departman _key_sis_doviz dovizkuru kdvorani kdvtutari
          _key_sis_doviz_raporlama raporlamadovizkuru belgeno aciklama`,
        // Only for cash sales.
        Kasa: '*__private.kasa_key_scf_kasa __private.kasa_key_sis_sube',
      },
    ],
    ote1101: [
      'ote_misafirkarti',
      {
        'Kimlik Bilgileri': `*kodu# *adi *soyadi babaadi cinsiyet dogumtarihi tckimlikno telefon eposta
          _key_sis_uyruk aciklama durum`,
        Adres: 'adres1 adres2 ilce _key_sis_ulkeler _key_sis_sehirler',
        Fatura:
          'faturaadresikullan faturaunvani faturaadres1 faturaadres2 _key_sis_vergidairesi verginumarasi',
        Tercihler: 'begendigiodalar gazetekeys karaliste karalistetarihi karalistenedeni',
      },
    ],
    ote1121: [
      'ote_misafiryorum',
      { Yorum: '*_key_ote_rezervasyonkarti _key_ote_departman puan *tarih *yorumtext' },
    ],
    ote1701: [
      'ote_notlar',
      { Not: '_key_ote_oda _key_ote_rezervasyonkarti turu *tarih saat kimden *aciklama durum' },
    ],
    ote2201: [
      'ote_acente_kontrat_satisdurdurma',
      {
        Genel: `*kodu# islem _key_ote_acenta _key_ote_acenta_kontrat konaklamabaslangic konaklamabitis
          odatipikeys odakeys`,
      },
    ],
    ote3101: [
      'ote_kayipesya',
      {
        Genel: `*_key_ote_oda _key_ote_misafirkarti *kayipesyabilgisi nerede bildirimtarihi bildirimsaati durum bulan
          teslimeden teslimtarihi note`,
      },
    ],
    ote3201: [
      'ote_arizaformu',
      {
        Genel: `*fisno# tarih saat *_key_ote_oda _key_ote_arizabakimkodlari *arizaaciklama bildiren durum
          cozumtarihi cozumsaati cozenpersonel`,
      },
    ],
    ote3401: [
      'ote_oda_periyodikislemler',
      { Genel: '*kodu# *aciklama odatipikeys odakeys peryod baslangictarihi bitistarihi durum' },
    ],
  },
  sampleRows: {
    ote_odadegisim: [
      4,
      '',
      {
        // Takes the rooms at odd positions: i = 0, 1, 2, 3 gives index 1, 3, 5, 7. The rooms must
        // exist before these rows are made.
        _key_ote_oda_eski: (i: number, db: Db) => db.table('ote_oda')[2 * i + 1]!._key,
        // The new room is the one that stay number i has, so the move agrees with the room shown
        // on the stay. This needs the stays to be there already.
        _key_ote_oda_yeni: (i: number, db: Db) => allStays(db)[i]!._key_ote_oda,
        aciklama: 'Klima arızası|Deniz manzarası istedi|Gürültü',
      },
    ],
    ote_acente_kontrat_satisdurdurma: [
      6,
      '',
      {
        ...sampleRoomChoice,
        // The agency is read from contract number i, so each of these rows names an agency that
        // has a contract.
        _key_ote_acenta: (i: number, db: Db) => db.table('ote_acente_kontrat')[i]!._key_ote_acenta,
        // The argument falls by two from row to row: 3, 1, -1, -3, -5, -7. The rows thus get end
        // dates from offsets of both signs.
        konaklamabitis: (i: number, db: Db) => db.day(3 - 2 * i),
      },
    ],
    ote_oda_periyodikislemler: [
      6,
      '',
      {
        aciklama: 'Halı yıkama|Perde temizliği|Klima bakımı|Minibar sayımı',
        ...sampleRoomChoice,
        peryod: 'Aylık|Haftalık|Üç aylık',
      },
    ],
  },
  beforeStoring: {
    ...reservations.beforeStoring,
    ote_acente_kontrat_satisdurdurma: parseRoomKeys,
    ote_oda_periyodikislemler: parseRoomKeys,
    // Runs before each storing of a folio posting and fills in its amounts in local currency,
    // which replaces whatever the request sent for them. A changed amount is converted again the
    // next time the posting is stored.
    ote_folyoislem(row) {
      // The field name is put together from the side: borc fills yerelborc and alacak fills
      // yerelalacak. Rounding goes through text, so a converted 41.5 reaches decimal as "41.50".
      for (const side of ['borc', 'alacak']) row[`yerel${side}`] = decimal(localAmount(row, side).toFixed(2));
    },
    ote_misafirkarti(row) {
      // The full name is derived at every storing, so renaming a guest updates it: adi "Ali" and
      // soyadi "Kaya" give "Ali Kaya". The column misafiradisoyadi reads this field from the guest
      // card, and without this line it would miss new names.
      row.adisoyadi = `${row.adi} ${row.soyadi}`;
      storeKeysAsText(row, 'begendigiodalar', 'gazetekeys');
    },
  },
  afterStoring: {
    ...reservations.afterStoring,
    /** Stores the payment of a cash sale, or corrects the stored one if the posting was changed. */
    ote_folyoislem(row, ctx) {
      // The cash box comes from the tab "Kasa" of form ote1201, whose fields carry the prefix
      // kasa. The payment has its own field _key_scf_kasa for it.
      const { kasa_key_scf_kasa: box, borc, _key_ote_rezervasyonkarti, odemeturu, dovizkuru } = row;
      // A posting without a cash box is no cash sale and needs no payment, so it ends here before
      // anything is converted or looked up.
      if (!keyOf(box)) return;
      // Only the debit side is converted, since the payment covers what the sale charged.
      const yereltutar = decimal(localAmount(row, 'borc'));
      // These fields are shared by both branches below, so a corrected payment and a new one agree
      // in box, currency, rate and amounts. A field added here reaches both.
      const money = {
        _key_scf_kasa: keyOf(box),
        _key_sis_doviz: keyOf(row._key_sis_doviz),
        dovizkuru,
        borc,
        yereltutar,
      };
      // The posting remembers its payment in _key_scf_kasaislemleri. This lookup decides between
      // correcting and creating; without it, storing the same posting twice would add a second
      // payment.
      const paid = ctx.db.find(row._key_scf_kasaislemleri);
      // Changes the payment in place and keeps its key. The stay and the payment kind are copied
      // too, because either may have been changed in the posting.
      if (paid) Object.assign(paid, money, { _key_ote_rezervasyonkarti, odemeturu });
      else {
        // Needs a posting that names an existing stay, because addPayment is given the stay's
        // record and not its key.
        const stay = ctx.db.find(_key_ote_rezervasyonkarti)!;
        // The order of the spreads matters: `money` follows `row`, so its converted keys replace
        // the raw ones. The debit is passed a second time as tutar.
        const slip = addPayment(ctx, stay, { ...row, ...money, tutar: borc });
        // Keeps the link that the lookup above reads at the next storing. 0n stands for "no
        // payment" if addPayment returned nothing.
        row._key_scf_kasaislemleri = slip?._key ?? 0n;
      }
    },
  },
  methods: {
    ote_grafik_getir,
    ...reservations.methods,
    ote_yatak_tipi_listele: () => ({ result: [{ aciklama: 'Çift Kişilik' }, { aciklama: 'İki Tek' }] }),
    // Sets a room's state and records the change in the history, which list ote3010 shows. Both
    // belong together: a state set elsewhere without the second step would leave a gap in the
    // history.
    ote_oda_durumtarihcesi_guncelle({ kart }, ctx) {
      const room = ctx.db.find(kart._key_ote_oda);
      // Refuses before the first change, so an unknown room leaves neither a new state nor a
      // history entry.
      if (!room) throw refusal('Oda bulunamadı.');
      room.odadurum = kart.odadurum;
      // Day, time and user are taken from the call's context and not from the request. The empty
      // fisno and peryodikislemturu show that the change came neither from a slip nor from
      // periodic work.
      ctx.db.add('ote_oda_durumtarihcesi', {
        fisno: '',
        _key_ote_oda: room._key,
        odadurum: kart.odadurum,
        peryodikislemturu: '',
        tarih: ctx.today(),
        saat: timeOf(ctx.now()),
        _user: ctx.user._key,
      });
      return { msg: `${room.odano} numaralı odanın durumu değiştirildi.` };
    },
    // Answers the same day that the room history is stamped with, so the screens and the stored
    // entries share one calendar.
    ote_programtarihi_getir: (_, ctx) => ({ result: ctx.today() }),
    ote_depozito_fisi_iade_et({ kart }, { db }) {
      const slip = db.find(kart._key);
      // Only a waiting deposit (B) can be returned. The optional access covers an unknown slip as
      // well, since undefined differs from 'B'. A second request for the same slip is refused
      // because the first one left 'İ'.
      if (slip?.durum !== 'B') throw refusal('Yalnız bekleyen depozito iade edilebilir.');
      slip.durum = 'İ';
      return { msg: 'Depozito iade edildi.' };
    },
    // Moves the postings of one kind and period from one stay's folio to another's. Just the first
    // key in rezkeys is read as the source.
    ote_folyotransfer_islemi({ kart }, { db }) {
      const from = keyOf(kart.rezkeys[0]);
      const to = keyOf(kart.hedefrezkey);
      // Both keys have gone through keyOf, so === compares them in the same form. The target must
      // exist and differ from the source; otherwise postings would hang on no stay, or the answer
      // would report moves that changed nothing.
      if (!db.find(to) || from === to) throw refusal('Hedef folyo hatalı.');
      // Both limits are included, so an equal start and end move the postings of a single day. The
      // dates are compared as they are stored and must have the same form in the request. If
      // nothing matches, the answer reports 0 postings and no refusal follows.
      const moved = db
        .table('ote_folyoislem')
        .filter(
          row =>
            row._key_ote_rezervasyonkarti === from &&
            row.odemeturu === kart.odemeturu &&
            row.tarih >= kart.baslangic &&
            row.tarih <= kart.bitis,
        );
      // The filter has already built its own list, so changing the key it tested cannot make the
      // loop skip a row. Amounts and dates stay as they are.
      for (const row of moved) row._key_ote_rezervasyonkarti = to;
      return { msg: `${moved.length} folyo işlemi aktarıldı.` };
    },
    // Stores one fault form for each chosen room. The rest of the card, `fault`, is copied into
    // every form, so they differ only in number and room.
    ote_toplu_arizaformu_ekle({ kart: { odakeys, ...fault } }, ctx) {
      // Accepts one key or a list: 5 becomes [5], and [5, 6] stays as it is. Keys that come out as
      // zero or empty are dropped, so the count in the answer covers only usable keys.
      const rooms = [odakeys].flat().map(keyOf).filter(Boolean);
      if (!rooms.length) throw refusal('Oda seçilmedi.');
      const series = { table_name: 'ote_arizaformu', column_name: 'fisno' };
      // Each form goes through the ordinary ote_arizaformu_ekle, like a form entered by hand. The
      // number is drawn inside the loop, once per form, and stands after `...fault` so that it
      // replaces a fisno sent with the card.
      for (const _key_ote_oda of rooms)
        ctx.call('ote_arizaformu_ekle', { kart: { ...fault, fisno: nextNumber(ctx, series), _key_ote_oda } });
      return { msg: `${rooms.length} oda için arıza formu kaydedildi.` };
    },
  },
  computedLists: {
    // Only filterDefault is taken from the request; queryRows does the filtering on the whole
    // contract table.
    ote_acente_kontrat_listele: ({ filterDefault: filters }, { db }) =>
      queryRows(db.table('ote_acente_kontrat'), { filters }),
    // Without a key in params the postings of all stays are returned. With one, keyOf must convert
    // it first, since === would not match a key sent in another form.
    ote_folyoislem_hareketleri_listele: ({ params }, { db }) =>
      db
        .table('ote_folyoislem')
        .filter(row => !params?._key || row._key_ote_rezervasyonkarti === keyOf(params._key)),
  },
  joinedColumns: {
    depozitoadi: ['_key_ote_depozito.aciklama'],
    odatipleri: [joinLinkedNames('odatipikeys', 'tipkodu')],
    odalar: [joinLinkedNames('odakeys', 'odano')],
    rezmisafiradi: [fromStay(guestNames)],
    rezodano: [fromStay((stay, db) => textOf(db.find(stay._key_ote_oda), 'odano'))],
    rezayrilistarihi: [fromStay(stay => stay.ayrilistarihi)],
    kartno: ['_key_ote_poskarti.kartno'],
    odatipi: ['_key_ote_oda_tipi.tipkodu'],
    pansiyonadi: ['_key_ote_pansiyon.aciklama'],
    otelblok: ['_key_ote_otel_blok.adi'],
    odamanzara: ['_key_ote_oda_manzara.adi'],
    odano: ['_key_ote_oda.odano', fromStay((stay, db) => textOf(db.find(stay._key_ote_oda), 'odano'))],
    odakonum: ['_key_ote_oda_konum.adi'],
    ...Object.fromEntries(
      [
        ['kisisayisi', 'kisisayisi'],
        ['cocuksayisi', 'ucretlicocuksayisi'],
        ['bebeksayisi', 'bebeksayisi'],
        ['geceleme', 'geceleme'],
        ['gelistarihi', 'gelistarihi'],
        ['ayrilistarihi', 'ayrilistarihi'],
      ].map(([name, own]) => [
        name,
        [(row: Row, db: Db) => (isRoom(row) ? (currentStayIn(db, row)?.[own!] ?? '') : undefined)],
      ]),
    ),
    bosdolu: [(row, db) => (isRoom(row) ? (currentStayIn(db, row) ? 'D' : 'B') : undefined)],
    misafiradisoyadi: [
      (row, db) => db.find(row._key_ote_misafirkarti)?.adisoyadi,
      (row, db) => (isRoom(row) ? guestNames(currentStayIn(db, row)) : undefined),
      fromStay(guestNames),
    ],
    misafiradsoyadlari: [fromStay(guestNames)],
    misafirsoyadiadi: [fromStay(guestNames)],
    rezno: ['_key_ote_rezervasyonkarti.rezno'],
    departmanadi: ['_key_ote_departman.aciklama'],
    uyrukadi: ['_key_sis_uyruk.aciklama'],
    misafirbilgisi: [fromStay(guestNames)],
    ...fromLastStay({
      // This column and the four after it are read from the same stay, the one that fromLastStay
      // finds. The functions need no check for a missing stay, as they are not called without one.
      sonrezdurum: stay => stay.durum,
      sonodano: (stay, db) => textOf(db.find(stay._key_ote_oda), 'odano'),
      songelistarihi: stay => stay.gelistarihi,
      sonayrilistarihi: stay => stay.ayrilistarihi,
      toplamgecelemesayisi: stay => stay.geceleme,
    }),
    rezdurumu: [fromStay(stay => stay.durum)],
    uyrukadikisa: [fromStay((stay, db) => textOf(db.find(stay._key_sis_uyruk), 'uyrukkodu'))],
    kisicocukbebek: [
      fromStay(
        stay =>
          `${stay.kisisayisi}+${stay.ucretlicocuksayisi + stay.ucretsizcocuksayisi}+${stay.bebeksayisi}`,
      ),
    ],
    kontratdovizadi: [
      (row, db) => {
        // A room has no contract currency of its own, so the currency of the stay now in it is
        // shown.
        if (isRoom(row)) return textOf(db.find(currentStayIn(db, row)?._key_sis_doviz), 'adi');
        // Rows with a doviz1 field, such as agencies, name their currency themselves. The test is
        // again for the field's presence, whatever its value.
        return 'doviz1' in row ? textOf(db.find(row._key_sis_doviz), 'adi') : undefined;
      },
    ],
    kontratno: ['_key_ote_acenta_kontrat.kontratno'],
    acentaadi: ['_key_ote_acenta.adi'],
    acenteadi: ['_key_ote_acenta.adi'],
    acentakodu: ['_key_ote_acenta.kodu'],
    koduadi: [row => (isAgency(row) ? `${row.kodu} ${row.adi}` : undefined)],
    baglicarikodu: [
      (row, db) => (isAgency(row) ? textOf(db.find(row._key_scf_carikart), 'carikartkodu') : undefined),
    ],
  },
  lookups: `
    ote_acente_kontrat     Kontrat        kontratno aciklama
    ote_depozito           Depozito       kodu aciklama
    ote_arizabakimkodlari  Arıza Kodu     kodu aciklama
  `,
  columnTitles: `
    ${reservations.columnTitles}
    odano                 Oda No
    odatipi               Oda Tipi
    odadurum              Oda Durumu            T=Temiz|K=Kirli|M=Kontrole Hazır|A=Arızalı|R=Rahatsız Etmeyin
    bosdolu               Dolu/Boş              B=Boş|D=Dolu|L=Blokeli
    odamanzara            Manzara
    otelblok              Blok
    pansiyonadi           Pansiyon
    eskioda               Eski Oda
    yenioda               Yeni Oda
    misafiradsoyadlari    Misafir
    yataktipi             Yatak Tipi
    misafiradisoyadi      Misafir
    tipkodu               Tip Kodu
    pansiyonkodu          Pansiyon Kodu
    ozellikkodu           Özellik Kodu
    kdvorani              KDV Oranı             numeric:0
    hizmetkodu            Hizmet Kodu
    gorevi                Görevi
    kartno                Kart No
    kontratno             Kontrat No
    acentaadi             Acente
    acentakodu            Acente Kodu
    kontratdovizadi       Kontrat Dövizi
    odemesekli            Ödeme Şekli
    koduadi               Kodu ve Adı
    baglicarikodu         Bağlı Cari Kodu
    baslangictarihi       Başlangıç Tarihi
    bitistarihi           Bitiş Tarihi
    islem                 İşlem                 D=Devam Et|S=İşlemi Durdur
    odatipleri            Oda Tipleri
    odalar                Odalar
    odatipikeys           Oda Tipleri           mlookup:ote_oda_tipi
    odakeys               Odalar                mlookup:ote_oda
    konaklamabaslangic    Konaklama Başlangıcı  date
    konaklamabitis        Konaklama Bitişi      date
    acenteadi             Acente
    kayipesyabilgisi      Kayıp Eşya
    nerede                Nerede
    bildirimtarihi        Bildirim Tarihi
    bildirimsaati         Bildirim Saati
    bulan                 Bulan
    teslimeden            Teslim Eden
    teslimtarihi          Teslim Tarihi
    ote_kayipesya.durum   Durumu                K=Kayıp|B=Bulundu|T=Teslim Edildi
    ote_arizaformu.durum  Durumu                B=Bekliyor|Ç=Çözüldü|X=Çözülemiyor
    arizaaciklama         Arıza                 note
    bildiren              Bildiren
    cozumtarihi           Çözüm Tarihi
    cozumsaati            Çözüm Saati
    cozenpersonel         Çözen Personel
    peryod                Periyot
    peryodikislemturu     Periyodik İşlem
    hazirlayan            Hazırlayan
    onaylayan             Onaylayan
    soyadi                Soyadı
    babaadi               Baba Adı
    cinsiyet              Cinsiyet              E=Erkek|K=Kadın
    dogumtarihi           Doğum Tarihi
    adres1                Adres 1
    adres2                Adres 2
    ilce                  İlçe
    faturaadresikullan    Fatura Adresi Kullan  H=Hayır|E=Evet
    faturaunvani          Fatura Ünvanı
    faturaadres1          Fatura Adresi 1
    faturaadres2          Fatura Adresi 2
    begendigiodalar       Beğendiği Odalar      lookup:ote_oda
    gazetekeys            Gazeteler             lookup:ote_gazete
    karaliste             Kara Liste            H=Hayır|E=Evet
    karalistetarihi       Kara Liste Tarihi
    karalistenedeni       Kara Liste Nedeni
    yorumtext             Yorum                 note
    puan                  Puan                  numeric:0
    kimden                Kimden
    ote_notlar.turu       Türü                  O=Oda|M=Misafir
    ote_notlar.durum      Durumu                A=Açık|K=Kapandı
    adisoyadi             Adı Soyadı
    uyrukadi              Uyruk
    songelistarihi        Son Geliş
    sonayrilistarihi      Son Ayrılış
    sonodano              Son Oda
    toplamgecelemesayisi  Toplam Geceleme       numeric:0
    toplamoda             Toplam Oda            numeric:0
    toplamgeceleme        Toplam Geceleme       numeric:0
    gerceklestitext       Gerçekleşme
    rezno                 Rezervasyon No
    reztarihi             Rezervasyon Tarihi
    odemeturu             Ödeme Türü
    adet                  Adet                  numeric:0
    geceleme              Geceleme              numeric:0
    gunluktutar           Günlük Tutar
    toplamtutar           Toplam Tutar
    yereltutar            Yerel Tutar
    yerelborc             Tutar
    kdvtutari             KDV Tutarı
    ote_folyoislem.odemeturu  Ödeme Türü         A=Acente|E=Ekstra
    ote_folyoislem.turu   Türü                  F=Folyo İşlem|I=Folyo İade|K=Kredi Kapatma
    kasa_key_scf_kasa     Kasa                  lookup:scf_kasakart
    kasa_key_sis_sube     Kasa Şubesi           lookup:sis_sube
    ote_depozito_fisi.durum  Durumu             B=Bekliyor|İ=İade Edildi|X=İptal
    raporlamadovizkuru    Raporlama Kuru        numeric:4
    _key_ote_rezervasyonkarti_misafir  Misafir  0=Genel
    depozitoadi           Depozito
    rezmisafiradi         Misafir
    rezodano              Oda No
    rezayrilistarihi      Ayrılış
    misafiradsoyadlari    Misafirler
    rezdurumu             Rezervasyon Durumu
    notlar                Notlar
  `,
};
