/** What the desk prints. */
import { companyOf } from '../companies.ts';
import { decimal, type Report, type Row } from '../core.ts';
import { keyOf } from '../json.ts';
import { amount, day, field, wanted } from '../reports/reports.ts';
import { listReport, recordReport } from '../reports/standardReports.ts';
import { local, owed, postings } from './desk.ts';
import { guestNames } from './house.ts';
import { text } from './prices.ts';

/**
 * Lists a guest's postings by date with their totals. All amounts are converted first, so postings
 * in different currencies can be added up.
 */
const statement: Report = {
  title: 'Konaklama Ekstresi',
  // The name 'rezno' given here is the one under which createContent reads the choice from
  // `param`.
  parameterFields: () => [
    field('rezno', 'Rezervasyon', 'lookup', {
      targetscreenid: 'ote1000',
      targetresultkey: 'rezno',
      infofields: [],
      filter: [],
    }),
  ],
  createContent(param, ctx) {
    // Inside this method `stay` is the chosen record and hides the text of column names that has
    // the same name further down. The steps below rely on it being present.
    const stay = wanted(ctx, keyOf(param.rezno), 'Lütfen rezervasyon seçiniz!');
    // What the agency owes is not the guest's business.
    const rows = postings(ctx.db, stay, 'E').sort((a, b) => text(a, 'tarih').localeCompare(text(b, 'tarih')));
    const { mainCurrencyName } = companyOf(ctx.db);
    // Uses the same conversion as the rows, so the totals match the printed columns. The balance
    // is debit minus credit: 500 charged and 200 paid leave 300, and a guest who paid more gets a
    // negative balance.
    const sum = (side: string) => rows.reduce((all, row) => all + local(row, side), 0);
    return {
      title: `Konaklama Ekstresi ${stay.rezno}`,
      details: [
        ['Misafir', guestNames(stay)],
        ['Oda', text(ctx.db.find(stay._key_ote_oda), 'odano')],
        ['Konaklama', `${day(stay.gelistarihi)} - ${day(stay.ayrilistarihi)}`],
      ],
      columns: [
        ['Tarih', 12],
        ['Fiş No', 14],
        ['Açıklama', 28],
        [`Borç (${mainCurrencyName})`, 14, 'right'],
        [`Alacak (${mainCurrencyName})`, 14, 'right'],
      ],
      rows: rows.map(row => [
        day(row.tarih),
        text(row, 'fisno'),
        text(ctx.db.find(row._key_ote_departman), 'aciklama') || text(row, 'aciklama') || 'Tahsilat',
        amount(local(row, 'borc')),
        amount(local(row, 'alacak')),
      ]),
      totals: [
        ['Toplam Borç', amount(sum('borc'))],
        ['Toplam Alacak', amount(sum('alacak'))],
        ['Kalan', amount(sum('borc') - sum('alacak'))],
      ],
    };
  },
};

/**
 * Column names separated by spaces, shared by several papers. Changing this text changes all of
 * them; papers that need more columns append theirs after a space.
 */
const stay = 'rezno odano misafiradsoyadlari acenteadi gelistarihi ayrilistarihi';
/**
 * For papers about one day: `on` decides, for each row and the chosen day, whether the row is
 * printed. Passing `columns` replaces the usual ones instead of adding to them.
 */
const stays = (title: string, on: (row: Row, day: string) => boolean, columns = stay) =>
  listReport(title, 'ote1000', columns, { on });
/**
 * Compares the state alone, without a day, so a list holds all stays in that state whenever they
 * took place.
 */
const inState = (title: string, state: string) =>
  listReport(title, 'ote1000', `${stay} toplamodafiyatiyerel`, { where: row => row.durum === state });
/**
 * The night of arrival counts and the day of departure does not: from the 10th to the 12th means
 * the 10th and the 11th. Unlike the occupancy chart, it accepts only stays in state K, so a
 * reservation for that night is left out.
 */
const sleepsHere = (row: Row, night: string) =>
  row.durum === 'K' && row.gelistarihi <= night && night < row.ayrilistarihi;

/**
 * The helpers above are called while this object is being built, when the module loads. They are
 * constants, so they must stay above it.
 */
export const papers: Record<string, Report> = {
  ote1010a: statement,
  ote1001a: recordReport(
    'Konaklama Belgesi',
    'ote1000',
    'rezno',
    `${stay} geceleme odatipi toplamodafiyatiyerel`,
  ),
  ote9000a: stays('Günlük Giriş Listesi', (row, today) => row.gelistarihi === today),
  ote9000b: stays('Günlük Çıkış Listesi', (row, today) => row.ayrilistarihi === today),
  ote9001a: stays(
    'Günlük Pansiyon Listesi',
    sleepsHere,
    'odano misafiradsoyadlari pansiyonadi kisicocukbebek',
  ),
  ote9006a: listReport('Müşteri Bakiye Kontrol Raporu', 'ote1000', `${stay} bakiye`, {
    // Leaves out reservations and departed guests, so that balances are worked out only for stays
    // in state K.
    where: row => row.durum === 'K',
    // Supplies the column bakiye named in the list above. owed is given the stored stay, found
    // again by key, and the same 'E' as the statement, so the agency's share stays out of the
    // balance.
    more: ({ _key }, { db }) => ({ bakiye: decimal(owed(db, db.find(_key)!, 'E')) }),
  }),
  ote9008a: stays('Maliye Listesi', sleepsHere, `${stay} toplamodafiyatiyerel`),
  ote1800a: stays('Polis Listesi', sleepsHere, `odano misafiradsoyadlari uyrukadi gelistarihi ayrilistarihi`),
  ote3000a: listReport(
    'Günlük Oda Listesi',
    'ote9000',
    'odano odatipi odadurum misafiradisoyadi ayrilistarihi',
  ),
  ote1000a: inState('Rezervasyon Listesi', 'R'),
  ote1000b: inState('Konaklayan Listesi', 'K'),
  ote1000c: inState('Ayrılan Listesi', 'A'),
  ote1000d: inState('İptal Listesi', 'İ'),
  ote1070a: listReport(
    'Depozito Raporu',
    'ote1070',
    'fisno odano misafiradisoyadi depozitoadi durum toplamtutar',
  ),
  ote1120a: listReport('Misafir Yorumları', 'ote1120', 'tarih odano misafiradisoyadi puan yorumtext', {
    by: 'tarih',
  }),
  ote1200a: listReport('Folyo İşlemleri Listesi', 'ote1200', 'tarih fisno departmanadi borc alacak doviz', {
    of: ['ote1000', 'rezno', '_key_ote_rezervasyonkarti'],
  }),
  ote1201a: recordReport(
    'Folyo İşlem Fişi',
    'ote1200',
    'fisno',
    'tarih odano misafiradisoyadi departmanadi borc alacak doviz',
  ),
  ote1600a: listReport('Oda Değişim Listesi', 'ote1600', 'tarih rezno misafiradisoyadi eskioda yenioda', {
    by: 'tarih',
    // A room change names two rooms, while the joined column odano follows the single key
    // _key_ote_oda. Both numbers are therefore looked up here under names of their own.
    more: (row, { db }) => ({
      eskioda: text(db.find(row._key_ote_oda_eski), 'odano'),
      yenioda: text(db.find(row._key_ote_oda_yeni), 'odano'),
    }),
  }),
  ote1700a: listReport('Not Listesi', 'ote1700', 'tarih odano kimden aciklama', { by: 'tarih' }),
  ote2020a: listReport('Acente Kredi Kapatma Fişleri', 'scf1110', 'tarih fisno turuack alacak', {
    of: ['scf1100', 'carikartkodu'],
    // Keeps only entries with a credit. Number makes the comparison numeric; a missing amount
    // becomes NaN, which is not above 0, so that entry drops out.
    where: row => Number(row.alacak) > 0,
  }),
  ote2101a: recordReport(
    'Acente Kontratı',
    'ote2100',
    'kontratno',
    'acenteadi aciklama baslangictarihi bitistarihi doviz',
  ),
  ote3021a: recordReport('Housekeeper Kontrol Formu', 'ote3020', 'tarih', 'tarih saat hazirlayan onaylayan'),
  ote3100a: listReport('Kayıp Bulundu Listesi', 'ote3100', 'tarih odano kayipesyabilgisi nerede durum', {
    by: 'tarih',
  }),
  ote3200a: listReport('Arıza Formları Listesi', 'ote3200', 'tarih fisno odano arizaaciklama durum', {
    by: 'tarih',
  }),
  ote3201a: recordReport('Arıza Formu', 'ote3200', 'fisno', 'tarih odano arizaaciklama bildiren durum'),
  ote9100a: listReport('Günlük Gelir Gider Raporu', 'ote1200', 'fisno odano departmanadi borc alacak doviz', {
    // Takes only postings dated exactly on the chosen day, so tarih must have the same form as
    // that day.
    on: (row, today) => row.tarih === today,
  }),
};
