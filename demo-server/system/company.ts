/** The invented company: users, branches, warehouses, periods, currencies. */
import { type Ctx, type Db, decimal, type Row, TL_KEY } from '../core.ts';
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

const branches: [string, string[]][] = [
  ['Merkez', ['Merkez Depo', 'Mağaza', 'İade Deposu']],
  ['Sahil', ['Sahil Depo', 'Otel Ambarı']],
  ['Atölye', ['Üretim Deposu']],
  ['Havalimanı', ['Havalimanı Reyonu']],
];

/** The hotel's check-out names three of them by key. */
const currencies: [string, string, number, bigint][] = [
  ['TL', 'Türk Lirası', 1, TL_KEY],
  ['USD', 'Amerikan Doları', 41.2, 1835n],
  ['EUR', 'Euro', 48.1, 1837n],
  ['GBP', 'İngiliz Sterlini', 55.4, 1839n],
];

export function manyUsers(db: Db, count: number) {
  const rows = db.table('sis_kullanici');
  for (let i = rows.length + 1; i <= count; i++)
    db.add('sis_kullanici', {
      ...rows[1]!,
      _key: undefined,
      kullaniciadi: `kisi${i}`,
      gercekadi: `Kişi ${i}`,
    });
}

export function seedCompany(db: Db) {
  for (const [adi, uzunadi, kur, _key] of currencies)
    db.add('sis_doviz', {
      _key,
      adi,
      uzunadi,
      kur: decimal(kur),
      durum: 'A',
    });
  for (const [i, [kullaniciadi, gercekadi, rol, ikiadimli = 'f', durum = 'A']] of users.entries())
    db.add('sis_kullanici', {
      kullaniciadi,
      gercekadi,
      aciklama: roles[rol!]!.title,
      rol,
      ikiadimli,
      durum,
      eposta: `${kullaniciadi}@yelduran.example`,
      ceptel: `0500 000 00 ${String(i + 1).padStart(2, '0')}`,
    });
  for (const [i, [subeadi, depolar]] of branches.entries()) {
    const sube = db.add('sis_sube', { subekodu: `0${i + 1}`, subeadi, durum: 'A' });
    for (const [j, depoadi] of depolar.entries())
      db.add('sis_depo', {
        depokodu: `${i + 1}${j + 1}`,
        depoadi,
        _key_sis_sube: sube._key,
        // Goods come back here and may only be looked at; two warehouses keep shelf places.
        islem: depoadi === 'İade Deposu' ? 'f' : 't',
        rafyeritakibi: ['Merkez Depo', 'Sahil Depo'].includes(depoadi) ? 't' : 'f',
        durum: 'A',
      });
  }
  for (const [kodu, aciklama] of [
    ['PRK', 'Perakende'],
    ['TOP', 'Toptan'],
    ['IHR', 'İhracat'],
  ])
    db.add('sis_ust_islem_turu', { kodu, adi: aciklama, aciklama, _key_sis_doviz: TL_KEY, durum: 'A' });
  for (const [kodu, aciklama] of [
    ['YON', 'Yönetim'],
    ['SAT', 'Satış'],
    ['URE', 'Üretim'],
  ])
    db.add('sis_departman', { kodu, aciklama, durum: 'A' });

  // Before April last year's period is still the default one, else every list is bare in January.
  const [year, month] = db.day().split('-').map(Number);
  const current = month! < 4 ? year! - 1 : year;
  for (const [i, first] of [current! - 1, current].entries())
    db.add('sis_donem', {
      donemkodu: i + 1,
      baslangictarihi: `${first}-01-01`,
      bitistarihi: `${first === current ? year : first}-12-31`,
      ontanimli: first === current ? 't' : 'f',
    });
}

/** The books before end with their own year, also where those of an early day were the default for longer. */
export function openBooks(db: Db, year: number) {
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

/** The day's rate in lira: it wanders a little from day to day, the same for everybody who asks. */
export function rateOf(db: Db, currency: unknown, day = db.day()): string {
  const row = db.find(currency);
  if (!row || row._key === TL_KEY) return decimal(1);
  const days = Date.parse(day.slice(0, 10)) / 86400000;
  return decimal((Number(row.kur) * (1 + Math.sin(days / 9) / 100)).toFixed(4));
}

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

export function branchesOf(db: Db, user: Row): Row[] {
  const rows = db.table('sis_sube').slice(0, roles[user.rol]?.branches);
  return rows.map(({ _key, subeadi }) => ({
    _key,
    subeadi,
    depolar: db
      .table('sis_depo')
      .filter(depo => depo._key_sis_sube === _key)
      .map(depo => ({
        _key: depo._key,
        depoadi: depo.depoadi,
        hareket_gorebilme: true,
        islem_yapabilme: depo.islem === 't',
        miktar_gorebilme: true,
      })),
  }));
}

/** The addresses from which electronic documents go out. */
const senders = {
  gblist: ['urn:mail:yelduran-gb@yelduran.example', 'urn:mail:yelduran-sube-gb@yelduran.example'],
};

export function companyRow(db: Db, { user }: Ctx): Row {
  const first = (table: string) => db.table(table)[0]?._key ?? 0;
  const own = db.company === 1;
  const subeler = branchesOf(db, user);
  const ust = db.table('sis_ust_islem_turu')[0]!;
  return {
    firmakodu: db.company,
    firmaadi: own ? 'Yelduran Grup Ticaret ve Turizm A.Ş.' : 'Yelduran Deneme Ltd. Şti.',
    ontanimlifirmakodu: 1,
    donemler: db
      .table('sis_donem')
      .map(({ _cdate, ...donem }) => (own ? donem : { ...donem, ontanimli: 'f' })),
    ontanimliyetkikodlari: [],
    anadovizkey: TL_KEY,
    anadovizadi: 'TL',
    _key_sis_doviz_raporlama: db.table('sis_doviz')[1]!._key,
    subeler,
    aktifpasifsubeler: subeler.map(() => 1),
    // The country that new addresses start with.
    ulkeler: [db.table('sis_ulkeler')[0]!._key, db.table('sis_ulkeler')[0]!.ulkeadi],
    ontanimli__key_sis_sube: subeler[0]!._key,
    ontanimli__key_sis_depo: subeler[0]!.depolar[0]._key,
    ontanimli__key_scf_carikart: 0,
    ontanimli__key_scf_kasakart: first('scf_kasakart'),
    ontanimli__key_scf_satiselemani: first('scf_satiselemani'),
    // A department's lists start with its own records.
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
