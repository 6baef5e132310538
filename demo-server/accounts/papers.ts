/** What is printed about accounts: statements, and the papers on which both sides agree. */
import Big from 'big.js';
import type { CallContext, Report, Row } from '../core.ts';
import { keyOf } from '../json.ts';
import {
  amount,
  byDay,
  choice,
  dates,
  day,
  field,
  period,
  record,
  total,
  wanted,
  within,
  yesNo,
} from '../reports/reports.ts';
import { listReport } from '../reports/standardReports.ts';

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

const keysOf = (value: unknown): bigint[] => (Array.isArray(value) ? value.map(keyOf) : []);

const statement: Report = {
  title: 'Cari Hesap Ekstresi',
  parameterFields: ctx => [
    record('Cari Kart', 'scf1100', 'carikartkodu'),
    ...dates(ctx),
    field('subeler', 'Şubeler', 'mcombo', { widgetinit: '[]', default: '[]' }),
    yesNo('irsaliyeleridahilet', 'İrsaliyeleri Dahil Et', 'True'),
    yesNo('hareketler', 'Hareketler', 'True'),
  ],
  parameterPages: listPages,
  clientFunctions: 'self.mcmb_subeler.zxInit(subeler);',
  createContent(param, ctx) {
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
      details: [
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

const accountSlip: Report = {
  title: 'Cari Hesap Fişi',
  parameterFields: () => [record('Cari Hesap Fişi', 'scf1300', 'fisno')],
  createContent(param, ctx) {
    const slip = wanted(ctx, keyOf(param._key), 'Lütfen fiş seçiniz!');
    return {
      title: `Cari Hesap Fişi ${slip.fisno}`,
      details: [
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

const accountField = () => record('Cari Kart', 'scf1100', 'carikartkodu');
const accountOf = (param: Row, ctx: CallContext) =>
  wanted(ctx, keyOf(param._key), 'Lütfen cari kart seçiniz!');
const factsOf = (account: Row): [string, string][] => [
  ['Cari', `${account.carikartkodu} ${account.unvan}`],
  ['Vergi No', String(account.verginumarasi ?? '')],
];

/** Orders move nothing yet; what was delivered is owed, with or without its invoice. */
const bookings = (account: Row, ctx: CallContext) =>
  ctx
    .ledger('cari')
    .filter(
      row => keyOf(row._key_scf_carikart) === account._key && (!row.bekleyen || row.bekleyen === 'IRS'),
    );
const balanceOf = (rows: Row[]) => total(rows, 'borc').minus(total(rows, 'alacak'));
/** "(B)": the account owes. */
const sided = (balance: Big) =>
  `${amount(balance.abs())}${balance.eq(0) ? '' : balance.gt(0) ? ' (B)' : ' (A)'}`;

const agreement: Report = {
  title: 'Cari Hesap Mutabakat Formu',
  parameterFields: ({ db }) => [
    accountField(),
    field('tarih', 'Mutabakat Tarihi', 'date', { default: db.day() }),
  ],
  createContent(param, ctx) {
    const account = accountOf(param, ctx);
    const until = String(param.tarih || ctx.db.day()).slice(0, 10);
    const rows = bookings(account, ctx).filter(row => String(row.tarih).slice(0, 10) <= until);
    return {
      title: 'Cari Hesap Mutabakat Formu',
      details: [...factsOf(account), ['Tarih', day(until)]],
      columns: [
        ['Açıklama', 40],
        ['Tutar', 18, 'right'],
      ],
      rows: [
        ['Borç toplamı', amount(total(rows, 'borc'))],
        ['Alacak toplamı', amount(total(rows, 'alacak'))],
      ],
      totals: [['Bakiye', sided(balanceOf(rows))]],
    };
  },
};

const status: Report = {
  title: 'Cari Hesap Durumu',
  parameterFields: () => [accountField()],
  createContent(param, ctx) {
    const account = accountOf(param, ctx);
    const rows = bookings(account, ctx);
    return {
      title: 'Cari Hesap Durumu',
      details: factsOf(account),
      columns: [
        ['İşlem', 30],
        ['Adet', 8, 'right'],
        ['Borç', 16, 'right'],
        ['Alacak', 16, 'right'],
      ],
      rows: [...Map.groupBy(rows, row => String(row.turuack ?? ''))].map(([kind, own]) => [
        kind,
        String(own.length),
        amount(total(own, 'borc')),
        amount(total(own, 'alacak')),
      ]),
      totals: [['Bakiye', sided(balanceOf(rows))]],
    };
  },
};

const DAY_MS = 86_400_000;
const dueDates: Report = {
  title: 'Cari Vade Ekstre Raporu',
  parameterFields: ctx => [accountField(), ...dates(ctx)],
  createContent(param, ctx) {
    const account = accountOf(param, ctx);
    const dueOf = (row: Row) => String(row.vade || row.tarih).slice(0, 10);
    const rows = bookings(account, ctx)
      .filter(within(param))
      .sort((a, b) => dueOf(a).localeCompare(dueOf(b)));
    const today = ctx.db.day();
    let balance = new Big(0);
    return {
      title: 'Cari Vade Ekstre Raporu',
      details: [...factsOf(account), ['Tarih', day(today)]],
      columns: [
        ['Vade', 10],
        ['Fiş No', 14],
        ['Gün', 6, 'right'],
        ['Borç', 14, 'right'],
        ['Alacak', 14, 'right'],
        ['Bakiye', 14, 'right'],
      ],
      rows: rows.map(row => {
        balance = balance.plus(balanceOf([row]));
        const late = Math.round((Date.parse(today) - Date.parse(dueOf(row))) / DAY_MS);
        return [
          day(dueOf(row)),
          String(row.fisno ?? ''),
          String(late),
          amount(row.borc),
          amount(row.alacak),
          amount(balance),
        ];
      }),
      totals: [['Vadesi geçen', sided(balanceOf(rows.filter(row => dueOf(row) < today)))]],
    };
  },
};

export const papers: Record<string, Report> = {
  scf1110a: statement,
  scf1301a: accountSlip,
  scf1111a: agreement,
  scf1140a: status,
  scf9014b: dueDates,
  scf9012b: listReport('Form Ba-Bs Cari Mutabakat Formu', 'scf2220', 'tarih fisno turuack toplam', {
    of: ['scf1100', 'carikartkodu', '_key_scf_carikart'],
  }),
  scf1700a: listReport(
    'Cari Grup Şirketi Bakiye Raporu',
    'scf1700',
    'grupsirketkodu grupsirketadi ba bakiye',
  ),
};
