/** Reports about an account: statements, and the forms on which both sides agree on a balance. */
import Big from 'big.js';
import type { CallContext, Report, Row } from '../core.ts';
import { keyOf } from '../json.ts';
import {
  choiceField,
  formatAmount,
  formatDay,
  isInPeriod,
  oldestFirst,
  parameterField,
  periodDetail,
  periodFields,
  recordField,
  requireRecord,
  sumField,
  yesNoField,
} from '../reports/reportParts.ts';
import { listReport } from '../reports/standardReports.ts';

/** Returns a page of report parameters on which the user can add several lines. */
const createLinesPage = (pagename: string, tagname: string, modelname: string, alanlar: Row[]): Row => ({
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
/**
 * Each pair holds a field name of a ledger row and its title. The filter, group and sort pages all
 * offer these pairs, and the chosen name is later used directly as an index into the row, so an
 * entry here must name a field that the ledger rows of 'cari' have.
 */
const STATEMENT_COLUMNS: [string, string][] = [
  ['fisno', 'Fiş No'],
  ['turuack', 'Türü'],
  ['aciklama', 'Açıklama'],
];
/**
 * The first values must match the cases in matchesFilters. 'aralik' has no test of its own there:
 * it is what remains after the three others, so a new type without a test would be treated as a
 * range.
 */
const filterTypes: [string, string][] = [
  ['aralik', 'Aralık'],
  ['denbuyuk', "'den büyük"],
  ['denkucuk', "'den küçük"],
  ['serbest', 'Serbest Filtre'],
];
/** Returns the pages on which the user chooses filters, groups and order. */
const filterAndSortPages = () => [
  createLinesPage('Filtreler', 'filtreler', 'filter', [
    choiceField('filtreadi', 'Filtre Adı', STATEMENT_COLUMNS),
    choiceField('filtreturu', 'Filtre Türü', filterTypes),
    parameterField('ilkdeger', 'İlk Değer', 'text'),
    parameterField('sondeger', 'Son Değer', 'text'),
    parameterField('serbest', 'Serbest Filtre', 'text'),
  ]),
  createLinesPage('Gruplama', 'gruplama', 'group', [
    choiceField('fieldname', 'Gruplama Alanı', STATEMENT_COLUMNS),
  ]),
  createLinesPage('Sıralama', 'siralama', 'sort', [
    choiceField('fieldname', 'Sıralama Türü', STATEMENT_COLUMNS),
    choiceField('sorttype', 'Sıralama Şekli', [
      ['ASC', 'Artan'],
      ['DESC', 'Azalan'],
    ]),
  ]),
];

/** Returns whether a row fits all filters that the user has entered. */
function matchesFilters(row: Row, filters: Row[]): boolean {
  // With no filters `every` is true, so all rows stay. Several filters must all fit.
  return filters.every(({ filtreadi, filtreturu, ilkdeger, sondeger, serbest }) => {
    const value = String(row[filtreadi] ?? '');
    // The comparison is Turkish and reads digits as numbers, so 'F9' comes before 'F10'. The
    // result is above 0 if the row's value comes after the limit, and 0 if they are equal.
    const is = (to: unknown) => value.localeCompare(String(to ?? ''), 'tr', { numeric: true });
    // Both sides are put in lower case by Turkish rules, under which 'I' becomes 'ı' and 'İ'
    // becomes 'i'. An empty search text is contained in every value and so drops no row.
    if (filtreturu === 'serbest')
      return value.toLocaleLowerCase('tr').includes(String(serbest ?? '').toLocaleLowerCase('tr'));
    // Strictly greater: a value equal to the limit is left out, as it is in the next case.
    if (filtreturu === 'denbuyuk') return is(ilkdeger) > 0;
    if (filtreturu === 'denkucuk') return is(ilkdeger) < 0;
    // A range includes both its ends: from 12 to 15 keeps 12 and 15.
    return is(ilkdeger) >= 0 && is(sondeger) <= 0;
  });
}

/** Returns the rows that fit the user's filters, in his groups and order. */
function filterAndSort(rows: Row[], param: Row): Row[] {
  // `filter` makes a new array, so the sorting below doesn't reorder the caller's rows.
  const left = rows.filter(row => matchesFilters(row, param.filtreler ?? []));
  // Groups come first, so that their rows stand together.
  for (const { fieldname, sorttype } of [...(param.gruplama ?? []), ...(param.siralama ?? [])].reverse())
    left.sort((a, b) => {
      // Sorting is stable, and the reversed loop applies the most important field last. With a
      // group on turuack and an order on fisno, rows are first sorted by fisno and then by
      // turuack, which leaves fisno in order within each turuack. Lines of the group page have no
      // sorttype and so sort ascending.
      const order = String(a[fieldname]).localeCompare(String(b[fieldname]), 'tr', { numeric: true });
      return sorttype === 'DESC' ? -order : order;
    });
  // Without groups and sort fields the rows keep the order in which the caller passed them.
  return left;
}

/**
 * Anything but an array gives an empty list, which the statement takes as "all branches".
 */
const keysOf = (value: unknown): bigint[] => (Array.isArray(value) ? value.map(keyOf) : []);

/**
 * The statement carries forward the balance from before the period and then lists the period's
 * bookings with the balance after each.
 */
const accountStatement: Report = {
  title: 'Cari Hesap Ekstresi',
  parameterFields: ctx => [
    recordField('Cari Kart', 'scf1100', 'carikartkodu'),
    ...periodFields(ctx),
    parameterField('subeler', 'Şubeler', 'mcombo', { widgetinit: '[]', default: '[]' }),
    yesNoField('irsaliyeleridahilet', 'İrsaliyeleri Dahil Et', 'True'),
    yesNoField('hareketler', 'Hareketler', 'True'),
  ],
  parameterPages: filterAndSortPages,
  clientFunctions: 'self.mcmb_subeler.zxInit(subeler);',
  // The account's bookings are split into those before the period, which are only summed, and
  // those within it, which become lines. The user's filters apply to the second part alone, so
  // they don't change the amount brought forward.
  createContent(param, ctx) {
    const account = requireRecord(ctx, keyOf(param._key), 'Lütfen cari kart seçiniz!');
    const branches = keysOf(param.subeler);
    // The ledger is filtered before it is sorted, so the sort works on a new array. Dispatch notes
    // drop out only if the parameter is exactly 'False'; a missing one keeps them.
    const all = ctx
      .ledger('cari')
      .filter(row => keyOf(row._key_scf_carikart) === account._key)
      // Orders aren't owed yet. Dispatch notes are, invoiced or not.
      .filter(
        row => !row.bekleyen || (row.bekleyen === 'IRS' && String(param.irsaliyeleridahilet) !== 'False'),
      )
      .filter(row => !branches.length || branches.includes(keyOf(row._key_sis_sube)))
      .sort(oldestFirst);
    // Without a start date nothing lies before the period, and the balance starts at 0. Dates are
    // compared as text, so both must be written in the same form, year first.
    const before = all.filter(
      row => param.tarihbaslangic && String(row.tarih) < String(param.tarihbaslangic),
    );
    const rows = filterAndSort(all.filter(isInPeriod(param)), param);
    let balance = sumField(before, 'borc').minus(sumField(before, 'alacak'));
    // Kept apart because `balance` is reassigned for each line below. A Big is immutable, so this
    // one keeps its value.
    const brought = balance;
    // This must run before the result is built: the map leaves the final balance in `balance`,
    // which the totals show. The balances follow the displayed order, including the user's own
    // sorting.
    const lines = rows.map(row => {
      // With 100 brought forward, a debit of 50 gives 150 and a credit of 30 then gives 120.
      balance = balance.plus(String(row.borc || 0)).minus(String(row.alacak || 0));
      return [
        formatDay(row.tarih),
        String(row.fisno ?? ''),
        String(row.turuack ?? row.aciklama ?? ''),
        formatAmount(row.borc),
        formatAmount(row.alacak),
        formatAmount(balance),
      ];
    });
    // Switching off the movements hides the lines but not the totals, which come from `rows` and
    // `balance`. The debit and credit totals leave out the amount brought forward, while the
    // balance includes it: 100 + 50 - 30 = 120.
    return {
      title: 'Cari Hesap Ekstresi',
      details: [
        ['Cari', `${account.carikartkodu} ${account.unvan}`],
        periodDetail(param),
        ['Devir', formatAmount(brought)],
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
        ['Toplam Borç', formatAmount(sumField(rows, 'borc'))],
        ['Toplam Alacak', formatAmount(sumField(rows, 'alacak'))],
        ['Bakiye', formatAmount(balance)],
      ],
    };
  },
};

/**
 * Prints one slip with its lines. Unlike the other reports written out here, it reads the stored
 * slip and not the ledger.
 */
const accountSlipReport: Report = {
  title: 'Cari Hesap Fişi',
  parameterFields: () => [recordField('Cari Hesap Fişi', 'scf1300', 'fisno')],
  createContent(param, ctx) {
    const slip = requireRecord(ctx, keyOf(param._key), 'Lütfen fiş seçiniz!');
    return {
      title: `Cari Hesap Fişi ${slip.fisno}`,
      details: [
        ['Tarih', formatDay(slip.tarih)],
        ['Açıklama', String(slip.aciklama ?? '')],
      ],
      columns: [
        ['Cari Kodu', 16],
        ['Ünvan', 40],
        ['Borç', 14, 'right'],
        ['Alacak', 14, 'right'],
      ],
      rows: slip.m_kalemler.map((line: Row) => {
        // Each line names its own account, so the card is looked up per line. If it isn't found,
        // code and name stay blank and the amounts are still printed.
        const account = ctx.db.find(line._key_scf_carikart);
        return [
          String(account?.carikartkodu ?? ''),
          String(account?.unvan ?? ''),
          formatAmount(line.borc),
          formatAmount(line.alacak),
        ];
      }),
      totals: [
        ['Toplam Borç', formatAmount(sumField(slip.m_kalemler, 'borc'))],
        ['Toplam Alacak', formatAmount(sumField(slip.m_kalemler, 'alacak'))],
      ],
    };
  },
};

/**
 * Shared by the reports on a single account; requireAccount reads the choice back from
 * `param._key`.
 */
const accountParameter = () => recordField('Cari Kart', 'scf1100', 'carikartkodu');
/** Returns the account that the user has chosen. Throws a refusal if he has chosen none. */
const requireAccount = (param: Row, ctx: CallContext) =>
  requireRecord(ctx, keyOf(param._key), 'Lütfen cari kart seçiniz!');
/**
 * Heading lines that the three reports below have in common.
 */
const accountDetails = (account: Row): [string, string][] => [
  ['Cari', `${account.carikartkodu} ${account.unvan}`],
  ['Vergi No', String(account.verginumarasi ?? '')],
];

/** Returns an account's bookings without orders. Dispatch notes count, invoiced or not. */
const bookingsOf = (account: Row, ctx: CallContext) =>
  ctx
    .ledger('cari')
    .filter(
      row => keyOf(row._key_scf_carikart) === account._key && (!row.bekleyen || row.bekleyen === 'IRS'),
    );
/** Returns debit minus credit: above 0 the account owes money. */
const balanceOf = (rows: Row[]) => sumField(rows, 'borc').minus(sumField(rows, 'alacak'));
/** Returns a balance with its side: "12,50 (B)" if the account owes it, "12,50 (A)" if the company does, "0,00". */
const formatBalance = (balance: Big) =>
  `${formatAmount(balance.abs())}${balance.eq(0) ? '' : balance.gt(0) ? ' (B)' : ' (A)'}`;

/**
 * States the totals and the balance up to and including a chosen day, for both sides to confirm.
 */
const balanceAgreement: Report = {
  title: 'Cari Hesap Mutabakat Formu',
  parameterFields: ({ db }) => [
    accountParameter(),
    parameterField('tarih', 'Mutabakat Tarihi', 'date', { default: db.day() }),
  ],
  createContent(param, ctx) {
    const account = requireAccount(param, ctx);
    // An empty date means today. The cut to ten characters leaves the bare day.
    const until = String(param.tarih || ctx.db.day()).slice(0, 10);
    // The row's date is cut as well, since a text with a time would compare as later than the same
    // bare day and the day's own bookings would be lost.
    const rows = bookingsOf(account, ctx).filter(row => String(row.tarih).slice(0, 10) <= until);
    return {
      title: 'Cari Hesap Mutabakat Formu',
      details: [...accountDetails(account), ['Tarih', formatDay(until)]],
      columns: [
        ['Açıklama', 40],
        ['Tutar', 18, 'right'],
      ],
      rows: [
        ['Borç toplamı', formatAmount(sumField(rows, 'borc'))],
        ['Alacak toplamı', formatAmount(sumField(rows, 'alacak'))],
      ],
      totals: [['Bakiye', formatBalance(balanceOf(rows))]],
    };
  },
};

/**
 * Sums the bookings by kind, with no limit on the date. Groups appear in the order in which their
 * first booking stands in the ledger, and bookings without a kind share a row with a blank title.
 */
const accountStatusReport: Report = {
  title: 'Cari Hesap Durumu',
  parameterFields: () => [accountParameter()],
  createContent(param, ctx) {
    const account = requireAccount(param, ctx);
    const rows = bookingsOf(account, ctx);
    return {
      title: 'Cari Hesap Durumu',
      details: accountDetails(account),
      columns: [
        ['İşlem', 30],
        ['Adet', 8, 'right'],
        ['Borç', 16, 'right'],
        ['Alacak', 16, 'right'],
      ],
      rows: [...Map.groupBy(rows, row => String(row.turuack ?? ''))].map(([kind, own]) => [
        kind,
        String(own.length),
        formatAmount(sumField(own, 'borc')),
        formatAmount(sumField(own, 'alacak')),
      ]),
      totals: [['Bakiye', formatBalance(balanceOf(rows))]],
    };
  },
};

const DAY_MS = 86_400_000;
/**
 * Lists bookings by due date, with the days since then and a running balance.
 */
const dueDateReport: Report = {
  title: 'Cari Vade Ekstre Raporu',
  parameterFields: ctx => [accountParameter(), ...periodFields(ctx)],
  createContent(param, ctx) {
    const account = requireAccount(param, ctx);
    // A booking without a due date is due on its own date. The text is cut to the day, so it can
    // be compared with `today`, sorted and parsed.
    const dueOf = (row: Row) => String(row.vade || row.tarih).slice(0, 10);
    // The order must be settled here, because the running balance below is built up row by row.
    const rows = bookingsOf(account, ctx)
      .filter(isInPeriod(param))
      .sort((a, b) => dueOf(a).localeCompare(dueOf(b)));
    const today = ctx.db.day();
    // Starts at 0: unlike in the statement, nothing from before the period is brought forward.
    let balance = new Big(0);
    return {
      title: 'Cari Vade Ekstre Raporu',
      details: [...accountDetails(account), ['Tarih', formatDay(today)]],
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
        // Above 0 the booking is overdue, below 0 it isn't due yet: due on the 1st and printed on
        // the 10th gives 9. Bare days are parsed as UTC, so changes of the clock don't shift the
        // count.
        const late = Math.round((Date.parse(today) - Date.parse(dueOf(row))) / DAY_MS);
        return [
          formatDay(dueOf(row)),
          String(row.fisno ?? ''),
          String(late),
          formatAmount(row.borc),
          formatAmount(row.alacak),
          formatAmount(balance),
        ];
      }),
      totals: [['Vadesi geçen', formatBalance(balanceOf(rows.filter(row => dueOf(row) < today)))]],
    };
  },
};

/**
 * The keys are the names under which index.ts hands the reports to the area. The last two entries
 * have no code of their own but are built from an existing list and the names of its columns.
 */
export const accountReports: Record<string, Report> = {
  scf1110a: accountStatement,
  scf1301a: accountSlipReport,
  scf1111a: balanceAgreement,
  scf1140a: accountStatusReport,
  scf9014b: dueDateReport,
  scf9012b: listReport('Form Ba-Bs Cari Mutabakat Formu', 'scf2220', 'tarih fisno turuack toplam', {
    chosenRecord: ['scf1100', 'carikartkodu', '_key_scf_carikart'],
  }),
  scf1700a: listReport(
    'Cari Grup Şirketi Bakiye Raporu',
    'scf1700',
    'grupsirketkodu grupsirketadi ba bakiye',
  ),
};
