/** Projects: the slips, documents and tasks that belong to them, and their balance. */
import { type Area, type Db, decimal, type Row, refusal } from '../core.ts';
import { itemInTurn } from '../inventedNames.ts';
import { keyOf } from '../json.ts';
import { formatAmount, formatDay, recordField, requireRecord, sumField } from '../reports/reportParts.ts';

/** Tables whose records can belong to a project, and the number under which a project slip links to them. */
const linkableTables: [table: string, kind: number][] = [
  ['scf_teklif', 1],
  ['scf_siparis', 2],
  ['scf_irsaliye', 3],
  ['scf_fatura', 4],
  ['scf_malzeme_fisi', 5],
  ['scf_talep', 6],
  ['scf_carihesap_fisi', 7],
  ['scf_kasaislemleri', 8],
  ['bcs_banka_fisi', 9],
  ['bcs_cs_bordro', 10],
  ['shy_servisformu', 11],
  ['per_personel_puantaj', 12],
  ['dmr_amortisman', 13],
  ['miy_firsat', 14],
  ['gts_gorev', 15],
  ['gts_notlar', 16],
  ['rez_rezervasyonfisi', 17],
];
/**
 * The numbers must match those in `linkableTables`. The text serves twice: `kindName` looks up a
 * title in it, and `columnTitles` uses it as the choices for a slip's `belgeturu`.
 */
const kindNames =
  '0=Yok|1=Teklif|2=Sipariş|3=İrsaliye|4=Fatura|5=Malzeme Fişi|6=Talep|7=Cari Hesap Fişi|8=Kasa Fişi|9=Banka Fişi|10=Çek-Senet Bordrosu|11=Servis Formu|12=Personel Puantaj|13=Demirbaş Amortisman|14=Fırsat|15=Görev|16=Görüşme Notu|17=Rezervasyon Fişi';
/**
 * The "=" belongs to the search, or kind 1 would also fit "10=" and the later entries. Takes a
 * number or its text, as slips store the kind as text, and returns undefined for an unknown kind.
 */
const kindName = (kind: unknown) =>
  kindNames
    .split('|')
    .find(name => name.startsWith(`${kind}=`))
    ?.split('=')[1];

/**
 * The steps build on each other: projects come first, then other areas' records are assigned to
 * them, and the slips are made from the records so assigned. Accounts, depots and currencies must
 * already be there.
 */
function seed(db: Db): void {
  const accounts = db.table('scf_carikart');
  // Dates and budget grow with the index: the third project, i = 2, runs from day -80 to day 120
  // with a budget of 210000. Projects at an odd index have no account, and only the last one has
  // the state "P".
  const projects = [
    'Sahil Otel oda donanımı',
    'Kavaklı şubesi açılışı',
    'Merkez depo raf yenileme',
    'Okul kırtasiye ihalesi',
    'Eski fuar standı',
  ].map((aciklama, i) =>
    db.add('prj_proje', {
      kodu: `PRJ-${String(i + 1).padStart(3, '0')}`,
      aciklama,
      tarih_baslangic: db.day(-120 + 20 * i),
      tarih_bitis: db.day(60 + 30 * i),
      butce: decimal(120000 + 45000 * i),
      _key_scf_carikart: i % 2 ? 0 : itemInTurn(accounts, i + 1)._key,
      note: '',
      durum: i === 4 ? 'P' : 'A',
    }),
  );

  // Opening balances belong to no project.
  const isOpening = (row: Row) => /Açılış|devri/.test(row.aciklama);
  // Changes the stored records in place. Rows 0, 3, 6 and so on get a project, and the rest get 0,
  // the key for none. `i / 3` is used only where it is whole, so rows 0, 3 and 6 pass 0, 1 and 2.
  // The last project is left out of the turn and gets no records. A table that doesn't exist
  // counts as empty.
  for (const [table] of linkableTables)
    for (const [i, row] of (db.tables.get(table) ?? []).entries())
      row._key_prj_proje = i % 3 || isOpening(row) ? 0 : itemInTurn(projects.slice(0, 4), i / 3)._key;

  // The first depot gives a slip both its depot and its branch, so the two belong together.
  const [place] = db.table('sis_depo') as [Row];
  // Relies on the order of the currency table: the first record is used as the local currency with
  // rate 1, the second as the reporting currency.
  const [lira, dollar] = db.table('sis_doviz') as [Row, Row];
  // Takes at most four records from each table, so that no single kind fills the list. Records
  // without a `net` column drop out, because NaN isn't greater than 0. The remaining ones satisfy
  // the rule in `beforeStoring` that a slip has a project and a positive amount.
  const linked = linkableTables.flatMap(([table, belgeturu]) =>
    (db.tables.get(table) ?? [])
      .filter(row => row._key_prj_proje && Number(row.net) > 0)
      .slice(0, 4)
      .map(row => ({ row, belgeturu })),
  );
  // Slips 0, 3, 6 and so on are income ("A") and the others expense ("B"). Date, project and
  // amount come from the linked document, so the slip agrees with it.
  for (const [i, { row, belgeturu }] of linked.entries())
    db.add('prj_proje_fisi', {
      fisno: `PF${String(i + 1).padStart(6, '0')}`,
      tarih: row.tarih,
      saat: row.saat ?? '10:00:00',
      _key_sis_sube: place._key_sis_sube,
      _key_sis_depo: place._key,
      _key_prj_proje: row._key_prj_proje,
      belgeturu: String(belgeturu),
      _key_belge: row._key,
      turu: i % 3 ? 'B' : 'A',
      tutar: row.net,
      _key_sis_doviz: lira._key,
      dovizkuru: decimal(1),
      _key_sis_doviz_raporlama: dollar._key,
      raporlamadovizkuru: decimal(41.25),
      aciklama: itemInTurn(['Malzeme alımı', 'Ara hakediş', 'Nakliye ve montaj'], i),
      durum: 'A',
    });

  const centres = db.table('muh_masrafmerkezi');
  // The share's place in its list also picks the project, so a distribution with two shares covers
  // the first two projects. Without cost centres the key is 0.
  const share = (i: number, oran: number) => ({
    _key_prj_proje: projects[i]!._key,
    _key_muh_masrafmerkezi: centres.length ? itemInTurn(centres, i)._key : 0,
    oran: decimal(oran),
  });
  // The shares of each distribution add up to 100, as in 50 + 30 + 20. The first one covers one
  // branch and one depot, and each later one asks for one more of both.
  for (const [i, [aciklama, ...shares]] of (
    [
      ['Kira ve aidat', 50, 30, 20],
      ['Araç giderleri', 60, 40],
      ['Genel yönetim', 40, 30, 20, 10],
    ] as [string, ...number[]][]
  ).entries())
    db.add('prj_proje_dagitim', {
      kodu: `DAG-0${i + 1}`,
      aciklama,
      tarih_baslangic: db.day(-90),
      tarih_bitis: db.day(180),
      _key_sis_sube_list: db
        .table('sis_sube')
        .slice(0, i + 1)
        .map(row => row._key),
      _key_sis_depo_list: db
        .table('sis_depo')
        .slice(0, i + 1)
        .map(row => row._key),
      m_kalemler: shares.map((oran, n) => share(n, oran)),
      durum: 'A',
    });
}

/** Returns the slips of one project, or of all, newest first, each with the balance after it. */
function listMovements(args: Row, { db }: { db: Db }): Row[] {
  const project = args.params?._key;
  // Runs on from row to row inside `map`, so the rows must be in order of time by then. Without a
  // project it runs across the slips of all projects.
  let balance = 0;
  // `filter` makes a new array, so sorting and reversing leave the stored table in its order. The
  // balance has to be built from the oldest slip on, and only afterwards is the list turned round.
  return db
    .table('prj_proje_fisi')
    .filter(row => !project || keyOf(row._key_prj_proje) === keyOf(project))
    .sort((a, b) => `${a.tarih} ${a.saat}`.localeCompare(`${b.tarih} ${b.saat}`))
    .map(row => {
      // Slips can be in different currencies, so each is converted by its own rate before it is
      // added: 100 at a rate of 41.25 counts as 4125.
      const local = Number(row.tutar) * Number(row.dovizkuru);
      // Expenses raise the balance and income lowers it. An expense of 500 followed by income of
      // 200 gives 500, then 300, and the returned list starts with the 300.
      balance += row.turu === 'B' ? local : -local;
      return {
        ...row,
        borc: row.turu === 'B' ? row.tutar : decimal(0),
        alacak: row.turu === 'B' ? decimal(0) : row.tutar,
        kbakiye_yerel: decimal(balance),
        turuack: kindName(row.belgeturu),
        belgeno2: db.find(row._key_belge)?.belgeno2 ?? '',
        vadetarihi: row.tarih,
        vadefarkgun: '',
      };
    })
    .reverse();
}

/**
 * `prj_proje_hareket` gets its rows from `listMovements` through `computedLists`. The other
 * entries of `lists` open the tables of `linkableTables`, one for each, so a new linkable table
 * needs an entry here as well.
 */
export const area: Area = {
  dependsOn: [
    'accounting',
    'cheques',
    'documents',
    'listsWithoutForms',
    'payroll',
    'sales',
    'crm',
    'warehouse',
  ],
  lists: {
    prj1010: 'prj_proje_hareket',
    prj1010amortisman: 'dmr_amortisman',
    prj1010bankafisi: 'bcs_banka_fisi',
    prj1010carihesapfisi: 'scf_carihesap_fisi',
    prj1010ceksenetbordro: 'bcs_cs_bordro',
    prj1010fatura: 'scf_fatura',
    prj1010firsat: 'miy_firsat',
    prj1010gorevler: 'gts_gorev',
    prj1010gorusme: 'gts_notlar',
    prj1010irsaliye: 'scf_irsaliye',
    prj1010kasafisi: 'scf_kasaislemleri',
    prj1010malzemefisi: 'scf_malzeme_fisi',
    prj1010puantaj: 'per_personel_puantaj',
    prj1010rezervasyonfisi: 'rez_rezervasyonfisi',
    prj1010servis: 'shy_servisformu',
    prj1010siparis: 'scf_siparis',
    prj1010talep: 'scf_talep',
    prj1010teklif: 'scf_teklif',
  },
  rights: 'prj prj1000*:-,06 prj2000*:- prj3000*:-',
  reports: {
    prj1010a: {
      title: 'Proje Ekstresi',
      parameterFields: () => [recordField('Proje', 'prj1000', 'kodu')],
      createContent(param, ctx) {
        // The field `kodu` is a record picker and takes precedence. `_key` is used only if `kodu`
        // is null or undefined.
        const project = requireRecord(ctx, keyOf(param.kodu ?? param._key), 'Lütfen Proje Kodunu Giriniz!');
        // Turns the list back to oldest first, so that the balance column builds up down the page.
        // The array was made for this call, so reversing it in place changes nothing else.
        const rows = listMovements({ params: { _key: project._key } }, ctx).reverse();
        return {
          title: 'Proje Ekstresi',
          details: [['Proje', `${project.kodu} ${project.aciklama}`]],
          columns: [
            ['Tarih', 10],
            ['Fiş No', 10],
            ['Açıklama', 30],
            ['Borç', 14, 'right'],
            ['Alacak', 14, 'right'],
            ['Bakiye', 14, 'right'],
          ],
          rows: rows.map(row => [
            formatDay(row.tarih),
            row.fisno,
            row.aciklama,
            ...['borc', 'alacak', 'kbakiye_yerel'].map(column => formatAmount(row[column])),
          ]),
          totals: [
            ['Toplam Borç', formatAmount(sumField(rows, 'borc'))],
            ['Toplam Alacak', formatAmount(sumField(rows, 'alacak'))],
          ],
        };
      },
    },
  },
  seed,
  forms: {
    prj1001: [
      'prj_proje',
      { Genel: '*kodu# *aciklama *tarih_baslangic *tarih_bitis durum _key_scf_carikart butce note' },
    ],
    prj2001: [
      'prj_proje_dagitim',
      {
        Genel: '*kodu# aciklama *tarih_baslangic *tarih_bitis durum _key_sis_sube_list _key_sis_depo_list',
        'm_kalemler:prj_proje_dagitim_kalemi Kalemler': '*_key_prj_proje _key_muh_masrafmerkezi *oran',
      },
    ],
    prj3001: [
      'prj_proje_fisi',
      {
        Genel: `*fisno# *tarih saat *_key_prj_proje belgeturu _key_belge turu *tutar _key_sis_doviz dovizkuru
          aciklama _key_sis_sube _key_sis_depo _key_sis_doviz_raporlama raporlamadovizkuru durum`,
      },
    ],
  },
  columnTitles: `
    tarih_baslangic            Başlangıç Tarihi    date
    tarih_bitis                Bitiş Tarihi        date
    butce                      Bütçe               numeric
    oran                       Oran                numeric
    tutar                      Tutar               numeric
    belgeturu                  Belge Türü
    prj_proje_fisi.belgeturu   Belge Türü          ${kindNames}
    prj_proje_fisi._key_belge  Bağlı Belge         lookup:scf_fatura
    prj_proje_fisi.turu        Türü                B=Gider|A=Gelir
    prj_proje_dagitim._key_sis_sube_list   Şubeler   mcombo
    prj_proje_dagitim._key_sis_depo_list   Depolar   mcombo
  `,
  joinedColumns: { proje_aciklama: ['_key_prj_proje.aciklama'] },
  computedLists: {
    prj_proje_hareket_listele: listMovements,
    // Newest first.
    prj_proje_fisi_listele: (_, { db }) =>
      [...db.table('prj_proje_fisi')].sort((a, b) => b.tarih.localeCompare(a.tarih)),
  },
  beforeStoring: {
    prj_proje_fisi(row) {
      if (!keyOf(row._key_prj_proje)) throw refusal('Proje bilgisi girilmelidir!');
      // Written as a negated comparison so that a missing amount or a text that isn't a number is
      // refused too: both give NaN, for which `> 0` is false.
      if (!(Number(row.tutar) > 0)) throw refusal('Tutar sıfırdan büyük olmalıdır.');
    },
    prj_proje_dagitim(row) {
      // The choice "all" has no key.
      for (const name of ['_key_sis_sube_list', '_key_sis_depo_list'])
        row[name] = [row[name] ?? []].flat().map(keyOf).filter(Boolean);
      // Refuses both a missing and an empty list of shares.
      if (!row.m_kalemler?.length) throw refusal('Oran girilmelidir!');
    },
  },
};
