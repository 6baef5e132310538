/** Visits to customers on the sales people's daily routes. */
import { type Area, type Db, type Row, refusal } from '../core.ts';
import { identityNumber, personName } from '../inventedNames.ts';

/**
 * The keys are also the list of allowed kinds: beforeStoring refuses a visit whose kind isn't
 * found here. The numbering has a gap, as there is no 9.
 */
const visitKinds: Record<string, string> = {
  0: 'Fatura',
  1: 'İrsaliye',
  2: 'Sipariş',
  3: 'Kasa Fişi',
  4: 'Görev',
  5: 'Görüşme Notu',
  6: 'Servis Formu',
  7: 'Güne Başla',
  8: 'Ziyarete Başla',
  10: 'Ziyareti Bitir',
  11: 'Günü Bitir',
  12: 'Teklif',
  13: 'Çek-Senet Bordrosu',
};
/** Kinds that belong to the day, not to a customer: its beginning and end. */
const kindsWithoutCustomer = ['7', '11'];

/**
 * Keyed by the province code as text. "06" and "07" need their quotes to keep the leading zero, so
 * a lookup with 6 finds nothing, while 16 and "16" are the same key.
 */
const districts: Record<string, string> = {
  '06': 'Çankaya|Keçiören|Mamak|Yenimahalle',
  '07': 'Alanya|Kepez|Konyaaltı|Muratpaşa',
  16: 'Nilüfer|Osmangazi|Yıldırım',
  34: 'Beşiktaş|Kadıköy|Maltepe|Şişli|Ümraniye|Üsküdar',
  35: 'Bornova|Buca|Karşıyaka|Konak',
};

/** Stores a vehicle, two routes and yesterday's visits. */
function seed(db: Db) {
  // Needs at least two users, because the second route belongs to the second one.
  const [demo, sales] = db.table('sis_kullanici') as [Row, Row];
  const vehicle = db.add('scf_sevkaraci', {
    _key_sis_sube: db.table('sis_sube')[0]!._key,
    kodu: 'AR1',
    plaka: '34 DNM 001',
    aciklama: 'Dağıtım aracı',
    surucuadi: personName(3),
    surucutelefon: '0500 000 03 01',
    surucutckimlikno: identityNumber(99),
    sonkm: 48210,
    durum: 'A',
  });
  const account = (i: number) => db.table('scf_carikart')[i];

  // The stops are positions in the table of accounts, so that must already hold enough rows for
  // the highest one, 16. The visiting times start at 09:30 and rise by an hour per stop.
  const addRoute = (kodu: string, aciklama: string, user: Row, stops: number[]) => {
    const route = db.add('dag_rota', {
      kodu,
      aciklama,
      _key_sis_kullanici: user._key,
      _key_scf_sevkaraci: vehicle._key,
      baslangictarihi: db.day(-60),
      bitistarihi: db.day(300),
      ...Object.fromEntries([1, 2, 3, 4, 5, 6, 7].map(day => [`gun${day}`, 't'])),
      durum: 'A',
      _user: demo._key,
      m_cariler: stops.map((who, i) => ({
        sirano: i + 1,
        surucunotu: i === 1 ? 'Arka kapıdan teslim' : '',
        ongorulensaat: `${String(9 + i).padStart(2, '0')}:30`,
        _key_scf_carikart: account(who)!._key,
        _key_scf_carikart_adresleri: account(who)!.m_adresler[0]._key,
      })),
    });
    // The route's key exists only once the route is stored, so the stops receive it afterwards.
    for (const stop of route.m_cariler) stop._key_dag_rota = route._key;
    return route;
  };

  // Yesterday's visits. Today has none yet.
  const addVisits = (route: Row, user: Row, km: number) => {
    // Fills in a complete row with zeros for whatever doesn't apply. The extra values are spread
    // last and replace these defaults.
    const addVisit = (islemturu: string, saat: string, more: Row = {}) =>
      db.add('dag_rota_ziyaret', {
        _key_dag_rota: route._key,
        _key_scf_sevkaraci: vehicle._key,
        _key_sis_kullanici: user._key,
        _key_scf_carikart: 0,
        _key_scf_carikart_adresleri: 0,
        islemturu,
        islemturuack: visitKinds[islemturu],
        _key_islem: 0,
        tarih: db.day(-1),
        saat,
        arackm: 0,
        note: '',
        latitude: 0,
        longitude: 0,
        durum: 'A',
        _user: user._key,
        ...more,
      });
    // The visits are added in the order of the day, because the list simply reverses the table to
    // show the newest first.
    addVisit('7', '08:30:00', { arackm: km });
    // Three of the five stops were visited, one per hour: 10:05 to 10:40, then 11:05 and 12:05.
    // Each gives a row for its beginning and one for its end.
    for (const [i, stop] of route.m_cariler.slice(0, 3).entries()) {
      const { _key_scf_carikart, _key_scf_carikart_adresleri } = stop;
      addVisit('8', `${10 + i}:05:00`, { _key_scf_carikart, _key_scf_carikart_adresleri });
      addVisit('10', `${10 + i}:40:00`, {
        _key_scf_carikart,
        _key_scf_carikart_adresleri,
        note: i === 2 ? 'Depoları dolu, haftaya uğranacak' : '',
      });
    }
    addVisit('11', '17:45:00', { arackm: km + 84 });
  };
  // Both routes use the same vehicle, and their readings join up: the first runs from 48042 to
  // 48126, the second from 48126 to 48210, which is the vehicle's sonkm. Changing the 84 km of a
  // day means changing both offsets.
  addVisits(addRoute('R1', 'Sahil turu', demo, [1, 2, 3, 11, 15]), demo, vehicle.sonkm - 168);
  addVisits(addRoute('R2', 'Anadolu yakası', sales, [11, 1, 13, 2, 16]), sales, vehicle.sonkm - 84);
}

export const area: Area = {
  dependsOn: ['accounts'],
  lists: {
    dag1400: 'dag_rota_ziyaret',
  },
  rights: 'dag dag1400*:05',
  seed,
  sampleRows: {
    scf_sevkaraci: [
      2,
      '',
      { kodu: 'AR2|AR3', plaka: '34 DNM 002|34 DNM 003', aciklama: 'Soğuk zincir aracı|Servis aracı' },
    ],
  },
  tables: ['dag_rota', 'dag_rota_ziyaret'],
  beforeStoring: {
    dag_rota_ziyaret(row, { db, user }) {
      // The kind may arrive as a number. It must be text before the check for kinds without a
      // customer, since includes compares strictly and wouldn't find 7 among "7" and "11".
      row.islemturu = String(row.islemturu);
      if (!visitKinds[row.islemturu]) throw refusal('Ziyaret türü hatalı.');
      // The date must match as a whole, the time just at its start, so both 08:30 and 08:30:00
      // pass. Missing values fail the patterns as well. The patterns check the form, not whether
      // such a day exists.
      if (!/^\d{4}-\d\d-\d\d$/.test(row.tarih) || !/^\d\d:\d\d/.test(row.saat))
        throw refusal('Ziyaretin tarihi ve saati boş olamaz.');
      // A strict comparison, so the key must have the same type as the user's own key.
      if (row._key_sis_kullanici !== user._key) throw refusal('Başka kullanıcı adına ziyaret girilemez.');
      // Beginning and ending the day need no account; for every other kind it must exist.
      if (!kindsWithoutCustomer.includes(row.islemturu) && !db.find(row._key_scf_carikart))
        throw refusal('Ziyaret edilen cari bulunamadı.');
      // The name is derived from the kind and replaces any name the client sent, so the two can't
      // disagree.
      row.islemturuack = visitKinds[row.islemturu];
      row.durum ??= 'A';
    },
  },
  computedLists: {
    // Newest first, as documents are listed.
    dag_rota_ziyaret_listele: (_, { db }) => db.table('dag_rota_ziyaret').toReversed(),
  },
  methods: {
    // An unknown or missing province gives an empty list, because the filter drops the empty text
    // that split returns. The keys are positions that start at 1 for each province, so they don't
    // identify a district across provinces.
    sis_ilceler_listele: ({ params }) => ({
      result: (districts[params?.ilkodu] ?? '')
        .split('|')
        .filter(Boolean)
        .map((ilce, i) => ({ _key: i + 1, ilce })),
    }),
  },
  joinedColumns: {
    grupsirketkodu: ['_key_scf_cari_grupsirket.grupsirketkodu'],
    islemfisno: ['_key_islem.fisno'],
    kullanici: ['_key_sis_kullanici.kullaniciadi'],
    rota: ['_key_dag_rota.aciklama'],
  },
  columnTitles: `
    islemturuack     İşlem
    islemfisno       Fiş No
    arackm           Araç Km                 numeric:0
    kullanici        Kullanıcı
    rota             Rota
  `,
};
