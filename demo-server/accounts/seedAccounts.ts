/** Invents customers, suppliers and prospects, and a few slips about them. */
import { type Db, decimal, type Row } from '../core.ts';
import { firmName, identityNumber, itemInTurn, personName, taxNumber } from '../inventedNames.ts';
import { addRowsFromText } from '../system/systemDefinitions.ts';

/**
 * Districts with the place of their city in the table, latitude and longitude. They are few, so that a route makes
 * sense.
 */
const districts = [
  ['Kadıköy', 8, 40.9905, 29.0291],
  ['Üsküdar', 8, 41.0255, 29.0156],
  ['Çankaya', 1, 39.9032, 32.8597],
  ['Muratpaşa', 2, 36.8841, 30.7056],
  ['Konak', 9, 38.4189, 27.1287],
] as const;

/** Returns an invented address. Every sixth one has no position on the map. */
function createAddress(db: Db, i: number, name: string, isMain: boolean): Row {
  const [ilce, city, latitude, longitude] = itemInTurn(districts, i);
  const located = i % 6 !== 5;
  return {
    adresadi: name,
    anaadres: isMain ? '1' : '0',
    adrestipi: isMain ? 'F' : 'S',
    adres1: `${itemInTurn(['Ihlamur', 'Gülbükmez', 'Ovakesen', 'Çınarlı'], i)} Mah.`,
    adres2: `${itemInTurn(['Şelale', 'İğde', 'Üzüm', 'Işık'], i)} Sok. No: ${i + 1}`,
    ilce,
    _key_sis_sehirler: db.table('sis_sehirler')[city]!._key,
    _key_sis_ulkeler: db.table('sis_ulkeler')[0]!._key,
    _key_dag_bolge: itemInTurn(db.table('dag_bolge'), i)._key,
    postakodu: '',
    telefon1: `0212 000 00 ${String(i).padStart(2, '0')}`,
    telefon2: '',
    ceptel: `05000000${String(i).padStart(3, '0')}`,
    fax: '',
    koordinat_latitude: located ? (latitude + i / 2000).toFixed(6) : '0.0',
    koordinat_longitude: located ? (longitude + i / 2000).toFixed(6) : '0.0',
  };
}

/** People and firms who may become customers: name, kind, and what is known about them. */
const prospects = [
  ['Ovakesen Kahvaltı Evi', 'KRLS', 'Haftada 40 kg peynir alıyor'],
  ['Tuzkavak Balık Lokantası', 'KRLS', 'Yeni şube açıyor, mutfak malzemesi soruyor'],
  ['Ilgıncı Anaokulu', 'KRLS', 'Kırtasiye için üç teklif topluyor'],
  ['Ahu Çınarsezen', 'SHS', 'Evden pasta satıyor, fuarda tanıştık'],
  ['Gülbükmez Apart Otel', 'KRLS', 'Sezon başında aranacak'],
] as const;

/**
 * Stores regions, salespeople, groups of companies, 65 accounts and their slips. Accounts 5 to 9 differ in one thing
 * each that the app has a rule for.
 */
export function seedAccounts(db: Db) {
  const by = { _user: db.table('sis_kullanici')[0]!._key };
  addRowsFromText(
    db,
    'dag_bolge',
    'kodu aciklama',
    'B01 Anadolu Yakası|B02 Avrupa Yakası|B03 Ankara Merkez|B04 Sahil Şeridi',
    by,
  );
  for (let i = 0; i < 5; i++)
    db.add('scf_satiselemani', {
      kodu: `SE${i + 1}`,
      aciklama: personName(i + 4),
      adsoyad: personName(i + 4),
      carikodu: '',
      cariunvan: '',
      durum: 'A',
    });
  addRowsFromText(
    db,
    'scf_cari_grupsirket',
    'grupsirketkodu grupsirketadi',
    'G01 Gökserpin Grubu|G02 Kavakönlü Grubu',
    {
      grupsirketaciklama: 'Aynı ortaklara ait firmalar',
    },
  );

  const add = (i: number, values: Row) => {
    const company = values.carikayitturu === 'KRLS';
    const contact = db.add('sis_rehber_karti', {
      kayitturu: 'Y',
      aciklama: personName(i + 7),
      adsoyad: personName(i + 7),
      gorev: itemInTurn(['Satın Alma', 'Muhasebe', 'Mağaza Müdürü'], i),
      ceptelno: `0500 000 02 ${String(i).padStart(2, '0')}`,
      istelnobosluksuz: `0212000${String(i).padStart(4, '0')}`,
      eposta: `yetkili${i}@cari.example`,
    });
    const account = db.add('scf_carikart', {
      carikartkodu: `120.${String(i).padStart(3, '0')}`,
      kisaaciklama: '',
      tckimlikno: company ? '' : identityNumber(i),
      verginumarasi: company ? taxNumber(i) : '',
      _key_sis_vergidairesi: itemInTurn(db.table('sis_vergidairesi'), i)._key,
      _key_sis_sube: 0,
      _key_scf_satiselemani: itemInTurn(db.table('scf_satiselemani'), i)._key,
      _key_scf_cari_grupsirket: i % 10 === 4 ? itemInTurn(db.table('scf_cari_grupsirket'), i)._key : 0,
      _key_scf_odeme_plani: 0,
      _key_sis_seviyekodu: 0,
      _key_sis_doviz: db.lira,
      potansiyel: 'H',
      efatura: company && i % 2 ? 't' : 'f',
      eposta: `cari${i}@cari.example`,
      vadekontrolu: 'H',
      risklimiti: decimal(0),
      uyarinotu: '',
      durum: 'A',
      m_adresler: [
        createAddress(db, i, 'Fatura Adresi', true),
        ...(i % 12 === 3
          ? [createAddress(db, i + 1, 'Depo', false), createAddress(db, i + 2, 'Şube', false)]
          : []),
      ],
      m_yetkililer: company
        ? [{ _key_sis_rehber_karti: contact._key, kodu: `Y${i}`, note: '', durum: 'A' }]
        : [],
      m_bankahesaplari: company
        ? [
            {
              _key_sis_banka: itemInTurn(db.table('sis_banka'), i)._key,
              subeadi: 'Merkez',
              hesapno: `${1000 + i}`,
              iban: '',
            },
          ]
        : [],
      ...by,
      ...values,
    });
    contact.yetkili_cari_key_list = [account._key];
    return account;
  };

  add(0, { carikartkodu: 'NIHAI', unvan: 'Nihai Tüketici', carikayitturu: 'SHS', tckimlikno: '11111111111' });
  for (let i = 1; i < 44; i++) add(i, { unvan: firmName(i), carikayitturu: 'KRLS' });
  for (let i = 44; i < 60; i++) add(i, { unvan: personName(i), carikayitturu: 'SHS' });

  for (const [i, [unvan, carikayitturu, kisaaciklama]] of prospects.entries())
    add(60 + i, { carikartkodu: `P.00${i + 2}`, unvan, carikayitturu, kisaaciklama, potansiyel: 'E' });

  const account = (i: number) => db.table('scf_carikart')[i]!;
  Object.assign(account(5), { durum: 'P', kisaaciklama: 'Çalışılmıyor' });
  Object.assign(account(6), { potansiyel: 'E', carikartkodu: 'P.001' });
  Object.assign(account(7), { _key_sis_doviz: db.table('sis_doviz')[1]!._key });
  Object.assign(account(8), { risklimiti: decimal(5000), vadekontrolu: 'E' });
  Object.assign(account(9), { uyarinotu: 'Siparişleri yalnız Ömer Bey verir.' });

  const branch = db.table('sis_sube')[0]!._key;
  const slips: [string, number, number][] = [
    ['AF', 3, 12500],
    ['NT', 1, 1800],
    ['BD', 2, 640],
    ['AD', 4, 275.5],
    ['NÖ', 10, 3200],
    ['KK', 11, 990],
    ['BD', 8, 7300],
    ['NT', 12, 450],
  ];
  for (const [i, [turu, who, amount]] of slips.entries()) {
    const debit = ['AF', 'BD', 'NÖ', 'KI', 'SK'].includes(turu);
    db.add('scf_carihesap_fisi', {
      turu,
      fisno: `CH${String(i + 1).padStart(6, '0')}`,
      belgeno: `D-${i + 1}`,
      tarih: turu === 'AF' ? `${db.day().slice(0, 4)}-01-01` : db.day(-3 * i - 1),
      saat: turu === 'AF' ? '00:00:00' : '10:15:00',
      aciklama: '',
      _key_sis_sube: branch,
      _key_sis_ust_islem_turu: 0,
      _key_sis_seviyekodu: 0,
      _key_prj_proje: 0,
      _key_bcs_cs_bordro: 0,
      _key_scf_fatura_kdviade: 0,
      _key_bcs_cs_bordro_dovizfarki: 0,
      odemeplanikodu: i === 5 ? 'KKT3' : '',
      kilitli: i === 2 ? 't' : 'f',
      m_muhasebefisi_baglantilari: [],
      m_odemeislemleri_baglantilari: [],
      m_satiselemani_prim_baglantilari: [],
      m_kalemler: [
        {
          m_borcalacakesleme_baglantilari: [],
          _key_scf_carikart: account(who)._key,
          _key_sis_doviz: db.lira,
          dovizkuru: decimal(1),
          borc: decimal(debit ? amount : 0),
          alacak: decimal(debit ? 0 : amount),
          yerelborc: decimal(debit ? amount : 0),
          yerelalacak: decimal(debit ? 0 : amount),
          vade: db.day(30 - 3 * i),
          _key_scf_satiselemani: 0,
          _key_prj_proje: 0,
          aciklama: '',
        },
      ],
      ...by,
    });
  }
}
