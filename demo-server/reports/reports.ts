/** What each report asks for, and what it says: always from the company's own records and bookings. */
import Big from 'big.js';
import { type Ctx, fail, type Row, refuse } from '../core.ts';
import { type Kind, kinds, sub } from '../documents/kinds.ts';
import { keyOf, writeJson } from '../json.ts';
import type { Paper } from './paper.ts';

export type Report = {
  title: string;
  /** The parameter page's fields, after the design; further pages. */
  fields: (ctx: Ctx) => Row[];
  pages?: (ctx: Ctx) => Row[];
  /** Names the functions that fill branch and warehouse choices on the client. */
  functions?: string;
  make: (param: Row, ctx: Ctx) => Paper;
};

const money = new Intl.NumberFormat('tr-TR', { minimumFractionDigits: 2, maximumFractionDigits: 2 });
export const amount = (value: unknown): string =>
  money.format(new Big(String(value || 0)).toFixed(2) as unknown as number);
export const day = (value: unknown) =>
  String(value ?? '')
    .slice(0, 10)
    .split('-')
    .reverse()
    .join('.');

export const field = (name: string, title: string, widgettype: string, more: Row = {}): Row => ({
  fieldname: `param.${name}`,
  title,
  widgettype,
  show: true,
  mandatory: false,
  readonly: false,
  ...more,
});
const choice = (name: string, title: string, options: [unknown, string][], first = options[0][0]) =>
  field(name, title, 'combo', { widgetinit: writeJson(options), default: first });
const yesNo = (name: string, title: string, first: 'True' | 'False') =>
  choice(
    name,
    title,
    [
      ['True', 'Evet'],
      ['False', 'Hayır'],
    ],
    first,
  );
export const record = (title: string, targetscreenid: string, targetresultkey: string) =>
  field('_key', title, 'lookup', { targetscreenid, targetresultkey, infofields: [], filter: [] });

export const wanted = ({ db }: Ctx, key: unknown, text: string): Row => {
  const row = db.find(key);
  if (!row) throw refuse(text);
  return row;
};

const document = (
  kind: Kind,
  list: string,
  more: Row[] = [],
  { title, number }: Pick<NonNullable<Kind['report']>, 'title' | 'number'> = kind.report!,
): Report => ({
  title,
  fields: () => [record(title, list, number), ...more],
  make(param, ctx) {
    const doc = wanted(ctx, keyOf(param._key), 'Lütfen belge seçiniz!');
    const account = ctx.db.find(doc._key_scf_carikart);
    const currency = ctx.db.find(doc._key_sis_doviz)?.adi ?? 'TL';
    const own = String(param.faturabaslikkullan) === 'True' ? param.faturabaslik_unvan : '';
    const priced = doc.net !== undefined;
    return {
      title: `${sub(kind, doc.turu)?.name ?? kind.title} ${doc[kind.number]}`,
      facts: [
        ['Tarih', day(doc.tarih)],
        ['Fiş No', String(doc.fisno ?? '')],
        ...((account || own ? [['Ünvan', String(own || account?.unvan)]] : []) as [string, string][]),
        ...((account ? [['Vergi No', String(account.verginumarasi ?? '')]] : []) as [string, string][]),
      ],
      columns: [
        ['Kodu', 14],
        ['Açıklama', 34],
        ['Miktar', 10, 'right'],
        ['Fiyat', 12, 'right'],
        ['Tutar', 14, 'right'],
      ],
      rows: doc.m_kalemler.map((line: Row) => {
        const card = ctx.db.find(line[kind.card]);
        return [
          String(card?.stokkartkodu ?? card?.hizmetkartkodu ?? ''),
          String(card?.aciklama ?? line.aciklama ?? ''),
          amount(line.miktar),
          amount(line.birimfiyati),
          amount(line.tutari),
        ];
      }),
      totals: priced
        ? [
            ['Toplam İndirim', amount(doc.toplamindirim)],
            ['Toplam', amount(doc.toplam)],
            ['Toplam KDV', amount(doc.toplamkdv)],
            [`Net Tutar ${currency}`, amount(doc.net)],
          ]
        : [],
    };
  },
});

/** Both days included; an empty end is open. */
export const within =
  ({ tarihbaslangic: from, tarihbitis: to }: Row) =>
  (row: Row) =>
    (!from || String(row.tarih) >= String(from)) && (!to || String(row.tarih).slice(0, 10) <= String(to));
const period = ({ tarihbaslangic: from, tarihbitis: to }: Row): [string, string] => [
  'Dönem',
  `${day(from)} - ${day(to)}`,
];

export const dates = ({ db }: Ctx) => [
  field('tarihbaslangic', 'Başlangıç Tarihi', 'date', { default: `${db.day().slice(0, 4)}-01-01` }),
  field('tarihbitis', 'Bitiş Tarihi', 'date', { default: db.day() }),
];

const listPage = (pagename: string, tagname: string, modelname: string, alanlar: Row[]): Row => ({
  pagename,
  pagetype: 'Liste',
  tagname,
  modelname,
  showbarcode: 0,
  subpages: [],
  alanlar: alanlar.map(one => ({
    ...one,
    fieldname: `${modelname}.${String(one.fieldname).slice(6)}`,
    show: true,
  })),
});
const COLUMNS: [string, string][] = [
  ['fisno', 'Fiş No'],
  ['turuack', 'Türü'],
  ['aciklama', 'Açıklama'],
];
const filterTypes: [string, string][] = [
  ['aralik', 'Aralık'],
  ['denbuyuk', "'den büyük"],
  ['denkucuk', "'den küçük"],
  ['serbest', 'Serbest Filtre'],
];
const listPages = () => [
  listPage('Filtreler', 'filtreler', 'filter', [
    choice('filtreadi', 'Filtre Adı', COLUMNS),
    choice('filtreturu', 'Filtre Türü', filterTypes),
    field('ilkdeger', 'İlk Değer', 'text'),
    field('sondeger', 'Son Değer', 'text'),
    field('serbest', 'Serbest Filtre', 'text'),
  ]),
  listPage('Gruplama', 'gruplama', 'group', [choice('fieldname', 'Gruplama Alanı', COLUMNS)]),
  listPage('Sıralama', 'siralama', 'sort', [
    choice('fieldname', 'Sıralama Türü', COLUMNS),
    choice('sorttype', 'Sıralama Şekli', [
      ['ASC', 'Artan'],
      ['DESC', 'Azalan'],
    ]),
  ]),
];

function passes(row: Row, filters: Row[]): boolean {
  return filters.every(({ filtreadi, filtreturu, ilkdeger, sondeger, serbest }) => {
    const value = String(row[filtreadi] ?? '');
    const is = (to: unknown) => value.localeCompare(String(to ?? ''), 'tr', { numeric: true });
    if (filtreturu === 'serbest')
      return value.toLocaleLowerCase('tr').includes(String(serbest ?? '').toLocaleLowerCase('tr'));
    if (filtreturu === 'denbuyuk') return is(ilkdeger) > 0;
    if (filtreturu === 'denkucuk') return is(ilkdeger) < 0;
    return is(ilkdeger) >= 0 && is(sondeger) <= 0;
  });
}

function arranged(rows: Row[], param: Row): Row[] {
  const left = rows.filter(row => passes(row, param.filtreler ?? []));
  // What belongs to one group stands together.
  for (const { fieldname, sorttype } of [...(param.gruplama ?? []), ...(param.siralama ?? [])].reverse())
    left.sort((a, b) => {
      const order = String(a[fieldname]).localeCompare(String(b[fieldname]), 'tr', { numeric: true });
      return sorttype === 'DESC' ? -order : order;
    });
  return left;
}

export const total = (rows: Row[], name: string) =>
  rows.reduce((sum, row) => sum.plus(String(row[name] || 0)), new Big(0));
const byDay = (a: Row, b: Row) => String(a.tarih).localeCompare(String(b.tarih));
const keysOf = (value: unknown): bigint[] => (Array.isArray(value) ? value.map(keyOf) : []);

const statement: Report = {
  title: 'Cari Hesap Ekstresi',
  fields: ctx => [
    record('Cari Kart', 'scf1100', 'carikartkodu'),
    ...dates(ctx),
    field('subeler', 'Şubeler', 'mcombo', { widgetinit: '[]', default: '[]' }),
    yesNo('irsaliyeleridahilet', 'İrsaliyeleri Dahil Et', 'True'),
    yesNo('hareketler', 'Hareketler', 'True'),
  ],
  pages: listPages,
  functions: 'self.mcmb_subeler.zxInit(subeler);',
  make(param, ctx) {
    const account = wanted(ctx, keyOf(param._key), 'Lütfen cari kart seçiniz!');
    const branches = keysOf(param.subeler);
    const all = ctx
      .ledger('cari')
      .filter(row => keyOf(row._key_scf_carikart) === account._key)
      // Orders move nothing yet; what was delivered is owed, with or without its invoice.
      .filter(
        row => !row.bekleyen || (row.bekleyen === 'IRS' && String(param.irsaliyeleridahilet) !== 'False'),
      )
      .filter(row => !branches.length || branches.includes(keyOf(row._key_sis_sube)))
      .sort(byDay);
    const before = all.filter(
      row => param.tarihbaslangic && String(row.tarih) < String(param.tarihbaslangic),
    );
    const rows = arranged(all.filter(within(param)), param);
    let balance = total(before, 'borc').minus(total(before, 'alacak'));
    const brought = balance;
    const lines = rows.map(row => {
      balance = balance.plus(String(row.borc || 0)).minus(String(row.alacak || 0));
      return [
        day(row.tarih),
        String(row.fisno ?? ''),
        String(row.turuack ?? row.aciklama ?? ''),
        amount(row.borc),
        amount(row.alacak),
        amount(balance),
      ];
    });
    return {
      title: 'Cari Hesap Ekstresi',
      facts: [
        ['Cari', `${account.carikartkodu} ${account.unvan}`],
        period(param),
        ['Devir', amount(brought)],
      ],
      columns: [
        ['Tarih', 10],
        ['Fiş No', 14],
        ['Türü', 22],
        ['Borç', 14, 'right'],
        ['Alacak', 14, 'right'],
        ['Bakiye', 14, 'right'],
      ],
      rows: String(param.hareketler) === 'False' ? [] : lines,
      totals: [
        ['Toplam Borç', amount(total(rows, 'borc'))],
        ['Toplam Alacak', amount(total(rows, 'alacak'))],
        ['Bakiye', amount(balance)],
      ],
    };
  },
};

const stockMovements: Report = {
  title: 'Malzeme Ekstresi',
  fields: ctx => [record('Stok Kartı', 'scf2300', 'stokkartkodu'), ...dates(ctx)],
  make(param, ctx) {
    const card = ctx.db.find(keyOf(param._key));
    const rows = ctx
      .ledger('stok')
      .filter(row => !card || keyOf(row._key_scf_stokkart) === card._key)
      .filter(within(param))
      .sort(byDay);
    const left = total(rows, 'giren').minus(total(rows, 'cikan'));
    return {
      title: 'Malzeme Ekstresi',
      facts: [['Stok', card ? `${card.stokkartkodu} ${card.aciklama}` : 'Tümü'], period(param)],
      columns: [
        ['Tarih', 10],
        ['Fiş No', 14],
        ['Stok', 30],
        ['Giren', 12, 'right'],
        ['Çıkan', 12, 'right'],
      ],
      rows: rows.map(row => [
        day(row.tarih),
        String(row.fisno ?? ''),
        String(ctx.db.find(row._key_scf_stokkart)?.aciklama ?? ''),
        amount(row.giren),
        amount(row.cikan),
      ]),
      totals: [
        ['Toplam Giren', amount(total(rows, 'giren'))],
        ['Toplam Çıkan', amount(total(rows, 'cikan'))],
        ['Kalan', amount(left)],
      ],
    };
  },
};

const accountSlip: Report = {
  title: 'Cari Hesap Fişi',
  fields: () => [record('Cari Hesap Fişi', 'scf1300', 'fisno')],
  make(param, ctx) {
    const slip = wanted(ctx, keyOf(param._key), 'Lütfen fiş seçiniz!');
    return {
      title: `Cari Hesap Fişi ${slip.fisno}`,
      facts: [
        ['Tarih', day(slip.tarih)],
        ['Açıklama', String(slip.aciklama ?? '')],
      ],
      columns: [
        ['Cari Kodu', 16],
        ['Ünvan', 40],
        ['Borç', 14, 'right'],
        ['Alacak', 14, 'right'],
      ],
      rows: slip.m_kalemler.map((line: Row) => {
        const account = ctx.db.find(line._key_scf_carikart);
        return [
          String(account?.carikartkodu ?? ''),
          String(account?.unvan ?? ''),
          amount(line.borc),
          amount(line.alacak),
        ];
      }),
      totals: [
        ['Toplam Borç', amount(total(slip.m_kalemler, 'borc'))],
        ['Toplam Alacak', amount(total(slip.m_kalemler, 'alacak'))],
      ],
    };
  },
};

const cashSlip: Report = {
  title: 'Kasa Fişi',
  fields: () => [record('Kasa Fişi', 'scf3100', 'fisno')],
  make(param, ctx) {
    const slip = wanted(ctx, keyOf(param._key), 'Lütfen fiş seçiniz!');
    const [account, box, currency] = ['scf_carikart', 'scf_kasa', 'sis_doviz'].map(name =>
      ctx.db.find(slip[`_key_${name}`]),
    );
    const paid = amount(Number(slip.borc) ? slip.borc : slip.alacak);
    return {
      title: `${slip.turu === 'TAH' ? 'Tahsilat Makbuzu' : 'Kasa Fişi'} ${slip.fisno}`,
      facts: [
        ['Tarih', `${day(slip.tarih)} ${String(slip.saat ?? '').slice(0, 5)}`],
        ['Cari', account ? `${account.carikartkodu} ${account.unvan}` : ''],
        ['Kasa', String(box?.adi ?? '')],
        ['Açıklama', String(slip.aciklama ?? '')],
      ].filter(([, value]) => value) as Paper['facts'],
      columns: [
        ['Açıklama', 40],
        ['Tutar', 16, 'right'],
      ],
      rows: [[slip.turu === 'TAH' ? 'Nakit olarak tahsil edildi' : 'Kasa işlemi', paid]],
      totals: [['Toplam', `${paid} ${currency?.adi ?? ''}`]],
    };
  },
};

const boxStatement: Report = {
  title: 'Kasa Hesap Ekstresi',
  fields: ctx => [record('Kasa', 'scf3000', 'kasakartkodu'), ...dates(ctx)],
  make(param, ctx) {
    const box = wanted(ctx, keyOf(param._key), 'Lütfen kasa seçiniz!');
    const rows = ctx
      .ledger('kasa')
      .filter(row => keyOf(row._key_scf_kasakart) === box._key)
      .filter(within(param))
      .sort(byDay);
    return {
      title: 'Kasa Hesap Ekstresi',
      facts: [['Kasa', `${box.kasakartkodu} ${box.adi}`], period(param)],
      columns: [
        ['Tarih', 10],
        ['Fiş No', 14],
        ['Türü', 24],
        ['Giren', 14, 'right'],
        ['Çıkan', 14, 'right'],
      ],
      rows: rows.map(row => [
        day(row.tarih),
        String(row.fisno ?? ''),
        String(row.turuack ?? ''),
        amount(row.borc),
        amount(row.alacak),
      ]),
      totals: [
        ['Toplam Giren', amount(total(rows, 'borc'))],
        ['Toplam Çıkan', amount(total(rows, 'alacak'))],
        ['Kalan', amount(total(rows, 'borc').minus(total(rows, 'alacak')))],
      ],
    };
  },
};

const heading = [
  yesNo('faturabaslikkullan', 'Fatura Başlığı Kullan', 'False'),
  field('faturabaslik_unvan', 'Ünvan', 'text', { default: '' }),
  field('faturabaslik_musteriadresi1', 'Adres 1', 'text', { default: '' }),
  field('faturabaslik_musteriadresi2', 'Adres 2', 'text', { default: '' }),
  field('faturabaslik_musteriadresi3', 'Adres 3', 'text', { default: '' }),
  field('faturabaslik_musterivergidairesi', 'Vergi Dairesi', 'lookup', {
    targetscreenid: 'sis9100',
    targetresultkey: 'daire',
  }),
  field('faturabaslik_musterivergitcno', 'Vergi-TC No', 'text', { default: '' }),
];

const salesContract: Report = {
  title: 'Taksitli Satış Sözleşmesi',
  fields: () => [
    choice('listeturu', 'Belge Türü', [
      ['fat', 'Fatura'],
      ['sip', 'Sipariş'],
    ]),
    record('Belge', 'scf2220', 'belgeno'),
  ],
  make(param, ctx) {
    const { db } = ctx;
    const doc = wanted(ctx, keyOf(param._key), 'Lütfen belge seçiniz!');
    const account = db.find(doc._key_scf_carikart);
    const rows = db.table('scf_taksit').filter(row => row._key_scf_carikart === doc._key_scf_carikart);
    return {
      title: `Taksitli Satış Sözleşmesi ${doc.fisno}`,
      facts: [
        ['Müşteri', String(account?.unvan ?? '')],
        ['Tarih', day(doc.tarih)],
        ['Tutar', amount(doc.net)],
      ],
      columns: [
        ['Taksit', 14],
        ['Vade', 12],
        ['Tutar', 14, 'right'],
      ],
      rows: rows.map(row => [String(row.numarasi), day(row.vade), amount(row.tutar)]),
      totals: [['Toplam Taksit', amount(total(rows, 'tutar'))]],
    };
  },
};

const reports: Record<string, Report> = {
  scf2201a: document(kinds.IRS, 'scf2210'),
  scf2201b: document(kinds.SIP, 'scf2200'),
  scf2201c: document(kinds.FAT, 'scf2220', heading),
  scf2201d: document(kinds.TEK, 'scf2500'),
  scf2701a: document(kinds.MAL, 'scf2700'),
  scf2521a: document(kinds.TSL, 'scf2520'),
  scf2251a: document(kinds.TLP, 'scf2250', [], { title: 'Talep Fişi', number: 'fisno' }),
  scf4320a: salesContract,
  scf1110a: statement,
  scf1301a: accountSlip,
  scf2110a: stockMovements,
  scf3101a: cashSlip,
  scf3010a: boxStatement,
  scf3010b: boxStatement,
};

/** For the papers of other areas. */
export const addReports = (more: Record<string, Report>) => void Object.assign(reports, more);

const DESIGNS: [number, string][] = [
  [1, 'Standart Tasarım'],
  [2, 'Karakter Tasarım'],
];
export const designField = () => choice('tasarim_key', 'Tasarım', DESIGNS);

export function reportOf(code: unknown): Report {
  const report = reports[String(code)];
  if (!report) throw fail(`${code}: bu rapor deneme sunucusunda yok.`);
  return report;
}
