/** What the menus of accounts and stock cards print beside their statements. */
import Big from 'big.js';
import type { Ctx, Row } from '../core.ts';
import { kinds } from '../documents/kinds.ts';
import { alive } from '../documents/ledger.ts';
import { keyOf } from '../json.ts';
import { listing, sheet } from './listed.ts';
import { amount, dates, day, field, type Report, record, total, wanted, within } from './reports.ts';

/**
 * Builds the reports on accounts and stock cards from the ledger and from the documents' lines.
 * The account reports share one path: `accountOf` finds the chosen account or refuses, `bookings`
 * picks its ledger rows, and `total` and `balanceOf` add them up. Reports on stock lines go
 * through `linesOf`, the plain lists through `listing` and `sheet`. `lists` joins them all under
 * their report codes.
 */
const accountField = () => record('Cari Kart', 'scf1100', 'carikartkodu');
const accountOf = (param: Row, ctx: Ctx) => wanted(ctx, keyOf(param._key), 'Lütfen cari kart seçiniz!');
const factsOf = (account: Row): [string, string][] => [
  ['Cari', `${account.carikartkodu} ${account.unvan}`],
  ['Vergi No', String(account.verginumarasi ?? '')],
];

/** Orders move nothing yet; what was delivered is owed, with or without its invoice. */
const bookings = (account: Row, ctx: Ctx) =>
  ctx
    .ledger('cari')
    .filter(
      row => keyOf(row._key_scf_carikart) === account._key && (!row.bekleyen || row.bekleyen === 'IRS'),
    );
/**
 * Debit minus credit, so a positive result means that the account owes: 500 and 200 give 300,
 * which `sided` prints as "300,00 (B)". With 200 and 500 it prints "300,00 (A)", and a balance of
 * zero gets no letter.
 */
const balanceOf = (rows: Row[]) => total(rows, 'borc').minus(total(rows, 'alacak'));
/** "(B)": the account owes. */
const sided = (balance: Big) =>
  `${amount(balance.abs())}${balance.eq(0) ? '' : balance.gt(0) ? ' (B)' : ' (A)'}`;

const agreement: Report = {
  title: 'Cari Hesap Mutabakat Formu',
  fields: ({ db }) => [accountField(), field('tarih', 'Mutabakat Tarihi', 'date', { default: db.day() })],
  make(param, ctx) {
    const account = accountOf(param, ctx);
    // An empty date counts as today. Cutting to ten characters leaves the bare day.
    const until = String(param.tarih || ctx.db.day()).slice(0, 10);
    // Days are compared as text, which works because the year comes first. The row's time is cut
    // off too, otherwise "2026-03-01 08:00" would be later than "2026-03-01" and the last day's
    // bookings would be lost.
    const rows = bookings(account, ctx).filter(row => String(row.tarih).slice(0, 10) <= until);
    return {
      title: 'Cari Hesap Mutabakat Formu',
      facts: [...factsOf(account), ['Tarih', day(until)]],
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

/**
 * Has no date field: it covers all of the account's bookings, grouped by `turuack`. Groups appear
 * in the order of their first booking, and bookings without a `turuack` share one group with an
 * empty name.
 */
const status: Report = {
  title: 'Cari Hesap Durumu',
  fields: () => [accountField()],
  make(param, ctx) {
    const account = accountOf(param, ctx);
    const rows = bookings(account, ctx);
    return {
      title: 'Cari Hesap Durumu',
      facts: factsOf(account),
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

/**
 * Turns the difference of two `Date.parse` results, which is in milliseconds, into days.
 */
const DAY_MS = 86_400_000;
const dueDates: Report = {
  title: 'Cari Vade Ekstre Raporu',
  fields: ctx => [accountField(), ...dates(ctx)],
  make(param, ctx) {
    const account = accountOf(param, ctx);
    // A booking without a due date is due on its own day.
    const dueOf = (row: Row) => String(row.vade || row.tarih).slice(0, 10);
    // The period limits the booking's `tarih`, not its due date; only the order follows the due
    // date. A booking of the period may therefore fall due after the period's end.
    const rows = bookings(account, ctx)
      .filter(within(param))
      .sort((a, b) => dueOf(a).localeCompare(dueOf(b)));
    const today = ctx.db.day();
    // Running balance, which the `map` below changes row by row; it is right only while the rows
    // are visited in their sorted order. It begins at zero, so bookings before the period are not
    // carried over.
    let balance = new Big(0);
    return {
      title: 'Cari Vade Ekstre Raporu',
      facts: [...factsOf(account), ['Tarih', day(today)]],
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
        // Days since the due date: with today 2026-03-10, a booking due on 2026-03-01 gives 9 and
        // one due on 2026-03-15 gives -5. The total "Vadesi geçen" takes only rows due before
        // today, so what is due today doesn't count yet.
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

/** Lines of a stock card in the documents of some kinds. */
const linesOf = (title: string, ...of: (keyof typeof kinds)[]): Report => ({
  title,
  fields: ctx => [record('Stok Kartı', 'scf2300', 'stokkartkodu'), ...dates(ctx)],
  make(param, ctx) {
    const card = wanted(ctx, keyOf(param._key), 'Lütfen stok kartı seçiniz!');
    // Each document travels with its kind, because `kind.card` names the field in which that
    // kind's lines hold their stock card. Documents are filtered and sorted before they are split
    // into lines, so the lines of one document stay together. A document that has the card in two
    // lines gives two rows.
    const lines = of
      .flatMap(name => ctx.db.table(kinds[name].tag).map(doc => ({ doc, kind: kinds[name] })))
      .filter(({ doc }) => alive(doc) && within(param)(doc))
      .sort((a, b) => String(a.doc.tarih).localeCompare(String(b.doc.tarih)))
      .flatMap(({ doc, kind }) =>
        doc.m_kalemler.flatMap((line: Row) => (keyOf(line[kind.card]) === card._key ? { doc, line } : [])),
      );
    // The amounts are printed per line, but only the quantities are added up. A document whose
    // account isn't found gets an empty cell.
    return {
      title,
      facts: [['Stok', `${card.stokkartkodu} ${card.aciklama}`]],
      columns: [
        ['Tarih', 10],
        ['Fiş No', 12],
        ['Cari', 32],
        ['Miktar', 12, 'right'],
        ['Tutar', 14, 'right'],
      ],
      rows: lines.map(({ doc, line }) => [
        day(doc.tarih),
        String(doc.fisno ?? ''),
        String(ctx.db.find(doc._key_scf_carikart)?.unvan ?? ''),
        amount(line.miktar),
        amount(line.tutari),
      ]),
      totals: [
        [
          'Toplam Miktar',
          amount(
            total(
              lines.map(({ line }) => line),
              'miktar',
            ),
          ),
        ],
      ],
    };
  },
});

/**
 * Columns that the two sheets of order and delivery lines have in common.
 */
const line = 'fisno tarih cariunvan kartaciklama miktar birimfiyati tutari';

/**
 * The keys are the codes by which a report is asked for, such as "scf1111a" for the agreement
 * form. A new report needs a code that no other has, as a later entry with the same code would
 * replace the earlier one.
 */
export const lists: Record<string, Report> = {
  scf1111a: agreement,
  scf1140a: status,
  scf9014b: dueDates,
  scf9012b: listing('Form Ba-Bs Cari Mutabakat Formu', 'scf2220', 'tarih fisno turuack toplam', {
    of: ['scf1100', 'carikartkodu', '_key_scf_carikart'],
  }),
  scf2270b: sheet('Sipariş Kalemi', 'scf2270', 'kartaciklama', line),
  scf2530b: sheet('Teslimat Kalemi', 'scf2530', 'kartaciklama', line),
  scf1700a: listing('Cari Grup Şirketi Bakiye Raporu', 'scf1700', 'grupsirketkodu grupsirketadi ba bakiye'),
  scf2150a: listing('Malzeme Depo Asgari Miktarları', 'scf2320', 'sube depoadi fiili_stok', {
    of: ['scf2300', 'stokkartkodu'],
  }),
  scf2110b: linesOf('Sipariş Hareketleri Listesi', 'SIP'),
  scf2110c: linesOf('İrsaliye-Fatura Kalemleri Listesi', 'IRS', 'FAT'),
};
