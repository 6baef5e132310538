/** The company itself: users, branches, warehouses, fiscal periods and exchange rates. */
import { type CurrencyName, companyOf, workplaceOf } from '../companies.ts';
import { type CallContext, type Db, dayOf, decimal, type Row } from '../core.ts';
import { roles } from './rights.ts';

const users = [
  ['demo', 'Nilay Taşılgaz', 'yonetici'],
  ['satis', 'Oğuz Narsöken', 'satis'],
  ['depo', 'Şule Ovakesen', 'depo'],
  ['garson', 'İlker Gülbükmez', 'garson'],
  ['onburo', 'Çağla Tuzkavak', 'onburo'],
  ['muhasebe', 'Ümit Harmankuran', 'muhasebe', 't'],
  ['eski', 'Işıl Bademçatan', 'satis', 'f', 'P'],
  ['kat', 'Güneş Ilgıncı', 'kat'],
  ['personel', 'Özge Ösünbey', 'personel'],
  ['uretim', 'Tuğrul Taşılgaz', 'uretim'],
  ['teknisyen', 'Pınar Narsöken', 'teknisyen'],
  ['bayi', 'Mert Ovakesen', 'bayi'],
  ['sef', 'Yiğit Çınarsezen', 'sef'],
];

const currencies: [CurrencyName, adi: string, uzunadi: string, kur: number][] = [
  ['lira', '', 'Türk Lirası', 1],
  ['dollar', 'USD', 'Amerikan Doları', 41.2],
  ['euro', 'EUR', 'Euro', 48.1],
  ['pound', 'GBP', 'İngiliz Sterlini', 55.4],
];

/** Stores invented users until there are this many. */
export function addManyUsers(db: Db, count: number) {
  const rows = db.table('sis_kullanici');
  for (let i = rows.length + 1; i <= count; i++)
    db.add('sis_kullanici', {
      ...rows[1]!,
      _key: undefined,
      kullaniciadi: `kisi${i}`,
      gercekadi: `Kişi ${i}`,
    });
}

/** Stores currencies, users, branches, warehouses, departments and two fiscal periods. */
export function seedCompany(db: Db) {
  const { branches, mainCurrencyName } = companyOf(db);
  for (const [money, adi, uzunadi, kur] of currencies)
    db.add('sis_doviz', {
      _key: db[money],
      adi: adi || mainCurrencyName,
      uzunadi,
      kur: decimal(kur),
      durum: 'A',
    });
  // Both companies have the same users.
  const unknown = db.table('sis_kullanici').length ? [] : users;
  for (const [i, [kullaniciadi, gercekadi, rol, ikiadimli = 'f', durum = 'A']] of unknown.entries())
    db.add('sis_kullanici', {
      kullaniciadi,
      gercekadi,
      aciklama: roles[rol!]!.title,
      rol,
      ikiadimli,
      durum,
      eposta: `${kullaniciadi}@yelduran.example`,
      ceptel: `0500 000 00 ${String(i + 1).padStart(2, '0')}`,
      secimgrupyetkikodu: '',
      chat_durum: 0,
      chat_durum_mesaj: '',
      aws_url: '',
    });
  let places = 0;
  for (const [subekodu, subeadi, depolar] of branches) {
    const sube = db.add('sis_sube', { subekodu, subeadi, durum: 'A' });
    for (const [j, depoadi] of depolar.entries())
      db.add('sis_depo', {
        depokodu: `${Number(subekodu)}${j + 1}`,
        depoadi,
        _key_sis_sube: sube._key,
        // In the warehouse for returns nobody may book. Two warehouses have shelves.
        islem: depoadi === 'İade Deposu' ? 'f' : 't',
        rafyeritakibi: [0, 3].includes(places++) ? 't' : 'f',
        durum: 'A',
      });
  }
  for (const [kodu, aciklama] of [
    ['PRK', 'Perakende'],
    ['TOP', 'Toptan'],
    ['IHR', 'İhracat'],
  ])
    db.add('sis_ust_islem_turu', { kodu, adi: aciklama, aciklama, _key_sis_doviz: db.lira, durum: 'A' });
  for (const [kodu, aciklama] of [
    ['YON', 'Yönetim'],
    ['SAT', 'Satış'],
    ['URE', 'Üretim'],
  ])
    db.add('sis_departman', { kodu, aciklama, durum: 'A' });

  // A new fiscal period becomes the default only after three months, so that lists aren't empty before.
  const begin = firstDayOfYear(db, db.day(-90));
  const [year, ...rest] = begin.split('-');
  for (const [i, [from, to]] of [
    [[Number(year) - 1, ...rest].join('-'), begin],
    [begin, firstDayOfYear(db, db.day(), 1)],
  ].entries())
    db.add('sis_donem', {
      donemkodu: i + 1,
      baslangictarihi: from,
      bitistarihi: dayBefore(to!),
      ontanimli: i ? 't' : 'f',
    });
}

/** Returns the first day of the fiscal year that a day belongs to, or of the one `later` years after it. */
function firstDayOfYear(db: Db, day: string, later = 0): string {
  const month = String(companyOf(db).firstMonthOfYear).padStart(2, '0');
  const year = Number(day.slice(0, 4)) + later - Number(day.slice(5, 7) < month);
  return `${year}-${month}-01`;
}
const dayBefore = (day: string) => dayOf(new Date(Date.parse(`${day}T12:00`) - 86400000));

/** Stores a calendar year as the new default fiscal period, and ends earlier ones before it. */
export function openFiscalYear(db: Db, year: number) {
  const all = db.table('sis_donem');
  for (const one of all) {
    one.ontanimli = 'f';
    if (one.bitistarihi >= `${year}-01-01`) one.bitistarihi = `${year - 1}-12-31`;
  }
  db.add('sis_donem', {
    donemkodu: all.length + 1,
    baslangictarihi: `${year}-01-01`,
    bitistarihi: `${year}-12-31`,
    ontanimli: 't',
  });
}

/**
 * Returns a currency's rate in lira on a day, "1.0000000000" for lira or no currency. It changes a little from day to
 * day.
 */
export function rateOf(db: Db, currency: unknown, day = db.day()): string {
  const row = db.find(currency);
  if (!row || row._key === db.lira) return decimal(1);
  const days = Date.parse(day.slice(0, 10)) / 86400000;
  return decimal((Number(row.kur) * (1 + Math.sin(days / 9) / 100)).toFixed(4));
}

/** Returns a currency with its four rates of a day. */
export function rateRow(db: Db, row: Row, day?: string): Row {
  const kur = Number(rateOf(db, row._key, day));
  const [kur1, kur2, kur3, kur4] = [1, 1.002, 0.998, 1.004].map(part =>
    decimal(kur === 1 ? 1 : (kur * part).toFixed(4)),
  );
  return {
    _key: row._key,
    _key_sis_doviz: row._key,
    adi: row.adi,
    aciklama: row.aciklama,
    kur1,
    kur2,
    kur3,
    kur4,
  };
}

/** Returns the rows by their keys, the oldest first. */
const sortedByKey = (rows: Row[]) => [...rows].sort((a, b) => (a._key < b._key ? -1 : 1));

/** Returns the branches in which a user works, with their warehouses and what he may do there. */
export function branchesOf(db: Db, user: Row): Row[] {
  const { onlyWarehouse, hidesQuantities } = workplaceOf(db, user);
  const his = sortedByKey(db.table('sis_sube')).slice(0, roles[user.rol]?.branches);
  return db
    .table('sis_sube')
    .filter(row => his.includes(row))
    .map(({ _key, subeadi }) => ({
      _key,
      subeadi,
      depolar: db
        .table('sis_depo')
        .filter(depo => depo._key_sis_sube === _key && (!onlyWarehouse || depo.depokodu === onlyWarehouse))
        .map(depo => ({
          _key: depo._key,
          depoadi: depo.depoadi,
          hareket_gorebilme: true,
          islem_yapabilme: depo.islem === 't',
          miktar_gorebilme: !hidesQuantities,
        })),
    }))
    .filter(({ depolar }) => depolar.length);
}

/** Returns the warehouse that a user's new records start with. Undefined if the company has given him none. */
function defaultWarehouseOf(db: Db, user: Row): Row | undefined {
  const { ownWarehouse: own, onlyWarehouse } = workplaceOf(db, user);
  return own === ''
    ? undefined
    : sortedByKey(db.table('sis_depo')).find(
        row => !(own ?? onlyWarehouse) || row.depokodu === (own ?? onlyWarehouse),
      );
}

/** Returns the keys of the branch and warehouse that a user's new records start with. */
export function defaultPlaceFor(db: Db, user: Row): { branch: bigint; warehouse: bigint } {
  const warehouse = defaultWarehouseOf(db, user) ?? db.find(branchesOf(db, user)[0]!.depolar[0]._key)!;
  return { branch: warehouse._key_sis_sube, warehouse: warehouse._key };
}

/** Addresses that the company sends electronic documents from. */
const senders = {
  gblist: ['urn:mail:yelduran-gb@yelduran.example', 'urn:mail:yelduran-sube-gb@yelduran.example'],
};

/** Returns what a login is told about a company: its periods, branches, and the user's defaults. */
export function companyRow(db: Db, { user }: CallContext): Row {
  const first = (table: string) => db.table(table)[0]?._key ?? 0;
  const { name, mainCurrencyName, defaultCashBox } = companyOf(db);
  const subeler = branchesOf(db, user);
  const own = defaultWarehouseOf(db, user);
  const ust = db.table('sis_ust_islem_turu')[0]!;
  return {
    firmakodu: db.company,
    firmaadi: name,
    ontanimlifirmakodu: 1,
    donemler: db
      .table('sis_donem')
      // The second company has no default period: the user chooses one each time.
      .map(({ _cdate, ...donem }) => (db.company === 1 ? donem : { ...donem, ontanimli: 'f' })),
    ontanimliyetkikodlari: [],
    anadovizkey: db.lira,
    anadovizadi: mainCurrencyName,
    _key_sis_doviz_raporlama: db.dollar,
    subeler,
    aktifpasifsubeler: subeler.map(() => 1),
    // The default country of new addresses.
    ulkeler: [db.table('sis_ulkeler')[0]!._key, db.table('sis_ulkeler')[0]!.ulkeadi],
    ontanimli__key_sis_sube: own?._key_sis_sube ?? 0,
    ontanimli__key_sis_depo: own?._key ?? 0,
    ontanimli__key_scf_carikart: 0,
    ontanimli__key_scf_kasakart:
      (own && db.table('scf_kasakart').find(row => row.kasakartkodu === defaultCashBox)?._key) ?? 0,
    ontanimli__key_scf_satiselemani: first('scf_satiselemani'),
    // Lists start with the records of the user's department.
    ontanimli__key_sis_departman:
      (user.kullaniciadi === 'teknisyen' &&
        db.table('sis_departman').find(row => row.kodu === 'SRV')?._key) ||
      0,
    ontanimli__key_rst_garson: first('rst_garson'),
    ontanimli__key_sis_ust_islem_turu: ust._key,
    ontanimli__ustiskodu: ust.kodu,
    ontanimli__ustisaciklama: ust.aciklama,
    ontanimli__key_scf_sevkaraci: first('scf_sevkaraci'),
    ontanimli__key_ure_is_istasyonu: first('ure_is_istasyonu'),
    ontanimli__key_pos_pos_tanimi: user.kullaniciadi === 'satis' ? first('pos_tanimi') : 0,
    ontanimli__earsivxsltkey: 0,
    ontanimli__efaturaxsltkey: 0,
    ontanimli__eirsaliyexsltkey: 0,
    efatura_entegrator_gbpk: senders,
    eirsaliye_entegrator_gbpk: senders,
    tanimli__key_nuv_bayi: user.kullaniciadi === 'bayi' ? first('nuv_bayi') : 0,
  };
}
