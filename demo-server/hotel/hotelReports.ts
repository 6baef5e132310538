/** The hotel's reports. */
import { companyOf } from '../companies.ts';
import { decimal, type Report, type Row } from '../core.ts';
import { keyOf } from '../json.ts';
import { formatAmount, formatDay, parameterField, requireRecord } from '../reports/reportParts.ts';
import { listReport, recordReport } from '../reports/standardReports.ts';
import { folioPostings, localAmount, owedAmount } from './reservations.ts';
import { textOf } from './roomPrices.ts';
import { guestNames } from './seedHotel.ts';

/**
 * Lists one stay's postings of kind E by date. Lines and totals come from the same rows through
 * localAmount, so they agree with each other.
 */
const stayStatement: Report = {
  title: 'Konaklama Ekstresi',
  // The first argument is the name under which createContent reads the choice from param, so both
  // have to change together.
  parameterFields: () => [
    parameterField('rezno', 'Rezervasyon', 'lookup', {
      targetscreenid: 'ote1000',
      targetresultkey: 'rezno',
      infofields: [],
      filter: [],
    }),
  ],
  // Loads the stay first, then sorts its postings by the text of tarih. That gives the order of
  // time as long as dates start with the year; postings of the same date keep their order.
  createContent(param, ctx) {
    const stay = requireRecord(ctx, keyOf(param.rezno), 'Lütfen rezervasyon seçiniz!');
    // Without the agency's part, which the guest doesn't see.
    const rows = folioPostings(ctx.db, stay, 'E').sort((a, b) =>
      textOf(a, 'tarih').localeCompare(textOf(b, 'tarih')),
    );
    // The name goes into the headings of the two amount columns, so these must show local amounts
    // and not those of the posting's own currency.
    const { mainCurrencyName } = companyOf(ctx.db);
    // Adds up one side, 'borc' or 'alacak', over all rows; without postings the result is 0.
    const sum = (side: string) => rows.reduce((all, row) => all + localAmount(row, side), 0);
    // A line is described by its department, then by its own text, and by 'Tahsilat' if both are
    // empty. The last total is what remains: 5000 borc and 3200 alacak leave 1800, and a negative
    // figure means that more was paid than charged.
    return {
      title: `Konaklama Ekstresi ${stay.rezno}`,
      details: [
        ['Misafir', guestNames(stay)],
        ['Oda', textOf(ctx.db.find(stay._key_ote_oda), 'odano')],
        ['Konaklama', `${formatDay(stay.gelistarihi)} - ${formatDay(stay.ayrilistarihi)}`],
      ],
      columns: [
        ['Tarih', 12],
        ['Fiş No', 14],
        ['Açıklama', 28],
        [`Borç (${mainCurrencyName})`, 14, 'right'],
        [`Alacak (${mainCurrencyName})`, 14, 'right'],
      ],
      rows: rows.map(row => [
        formatDay(row.tarih),
        textOf(row, 'fisno'),
        textOf(ctx.db.find(row._key_ote_departman), 'aciklama') || textOf(row, 'aciklama') || 'Tahsilat',
        formatAmount(localAmount(row, 'borc')),
        formatAmount(localAmount(row, 'alacak')),
      ]),
      totals: [
        ['Toplam Borç', formatAmount(sum('borc'))],
        ['Toplam Alacak', formatAmount(sum('alacak'))],
        ['Kalan', formatAmount(sum('borc') - sum('alacak'))],
      ],
    };
  },
};

/**
 * Column names parted by spaces. Several reports append their own to this text, so a change here
 * reaches all of them.
 */
const stayColumns = 'rezno odano misafiradsoyadlari acenteadi gelistarihi ayrilistarihi';
/** Creates the report about the stays of one day. */
const createStayReport = (
  title: string,
  isOnDay: (row: Row, day: string) => boolean,
  columns = stayColumns,
) => listReport(title, 'ote1000', columns, { isOnDay });
/** Creates the report about all stays in one state. */
const createStateReport = (title: string, state: string) =>
  listReport(title, 'ote1000', `${stayColumns} toplamodafiyatiyerel`, {
    // Looks at the state alone, so the day plays no part in these lists.
    isIncluded: row => row.durum === state,
  });
/** Returns whether a guest sleeps in the hotel in the night after this day. */
const isStaying = (row: Row, night: string) =>
  row.durum === 'K' && row.gelistarihi <= night && night < row.ayrilistarihi;

/**
 * The keys are report codes. For the reports that use isStaying, the day of arrival counts and the
 * day of departure doesn't: a stay from 1 to 3 May is listed on the 1st and 2nd, but not on the
 * 3rd. It compares dates as text, so they all need the same form with the year first.
 */
export const hotelReports: Record<string, Report> = {
  ote1010a: stayStatement,
  ote1001a: recordReport(
    'Konaklama Belgesi',
    'ote1000',
    'rezno',
    `${stayColumns} geceleme odatipi toplamodafiyatiyerel`,
  ),
  ote9000a: createStayReport('Günlük Giriş Listesi', (row, today) => row.gelistarihi === today),
  ote9000b: createStayReport('Günlük Çıkış Listesi', (row, today) => row.ayrilistarihi === today),
  ote9001a: createStayReport(
    'Günlük Pansiyon Listesi',
    isStaying,
    'odano misafiradsoyadlari pansiyonadi kisicocukbebek',
  ),
  ote9006a: listReport('Müşteri Bakiye Kontrol Raporu', 'ote1000', `${stayColumns} bakiye`, {
    // Only stays in state K are listed, whatever their balance.
    isIncluded: row => row.durum === 'K',
    // The list's row is only a view of the stay, so the stored row is fetched by its key for
    // owedAmount. Kind E is the one that the statement above uses too. The name bakiye has to
    // match the column added to the list.
    addedColumns: ({ _key }, { db }) => ({ bakiye: decimal(owedAmount(db, db.find(_key)!, 'E')) }),
  }),
  ote9008a: createStayReport('Maliye Listesi', isStaying, `${stayColumns} toplamodafiyatiyerel`),
  ote1800a: createStayReport(
    'Polis Listesi',
    isStaying,
    `odano misafiradsoyadlari uyrukadi gelistarihi ayrilistarihi`,
  ),
  ote3000a: listReport(
    'Günlük Oda Listesi',
    'ote9000',
    'odano odatipi odadurum misafiradisoyadi ayrilistarihi',
  ),
  ote1000a: createStateReport('Rezervasyon Listesi', 'R'),
  ote1000b: createStateReport('Konaklayan Listesi', 'K'),
  ote1000c: createStateReport('Ayrılan Listesi', 'A'),
  ote1000d: createStateReport('İptal Listesi', 'İ'),
  ote1070a: listReport(
    'Depozito Raporu',
    'ote1070',
    'fisno odano misafiradisoyadi depozitoadi durum toplamtutar',
  ),
  ote1120a: listReport('Misafir Yorumları', 'ote1120', 'tarih odano misafiradisoyadi puan yorumtext', {
    periodColumn: 'tarih',
  }),
  ote1200a: listReport('Folyo İşlemleri Listesi', 'ote1200', 'tarih fisno departmanadi borc alacak doviz', {
    chosenRecord: ['ote1000', 'rezno', '_key_ote_rezervasyonkarti'],
  }),
  ote1201a: recordReport(
    'Folyo İşlem Fişi',
    'ote1200',
    'fisno',
    'tarih odano misafiradisoyadi departmanadi borc alacak doviz',
  ),
  ote1600a: listReport('Oda Değişim Listesi', 'ote1600', 'tarih rezno misafiradisoyadi eskioda yenioda', {
    periodColumn: 'tarih',
    // The rows hold only the keys of the two rooms. These names fill the columns eskioda and
    // yenioda, which the column text above asks for.
    addedColumns: (row, { db }) => ({
      eskioda: textOf(db.find(row._key_ote_oda_eski), 'odano'),
      yenioda: textOf(db.find(row._key_ote_oda_yeni), 'odano'),
    }),
  }),
  ote1700a: listReport('Not Listesi', 'ote1700', 'tarih odano kimden aciklama', { periodColumn: 'tarih' }),
  ote2020a: listReport('Acente Kredi Kapatma Fişleri', 'scf1110', 'tarih fisno turuack alacak', {
    chosenRecord: ['scf1100', 'carikartkodu'],
    // The amount is turned into a number first, so '0.00' is left out, and so is a row without an
    // amount.
    isIncluded: row => Number(row.alacak) > 0,
  }),
  ote2101a: recordReport(
    'Acente Kontratı',
    'ote2100',
    'kontratno',
    'acenteadi aciklama baslangictarihi bitistarihi doviz',
  ),
  ote3021a: recordReport('Housekeeper Kontrol Formu', 'ote3020', 'tarih', 'tarih saat hazirlayan onaylayan'),
  ote3100a: listReport('Kayıp Bulundu Listesi', 'ote3100', 'tarih odano kayipesyabilgisi nerede durum', {
    periodColumn: 'tarih',
  }),
  ote3200a: listReport('Arıza Formları Listesi', 'ote3200', 'tarih fisno odano arizaaciklama durum', {
    periodColumn: 'tarih',
  }),
  ote3201a: recordReport('Arıza Formu', 'ote3200', 'fisno', 'tarih odano arizaaciklama bildiren durum'),
  ote9100a: listReport('Günlük Gelir Gider Raporu', 'ote1200', 'fisno odano departmanadi borc alacak doviz', {
    // Compares the whole text, so tarih must hold just a day in the same form as today; with a
    // time behind it, no row would match.
    isOnDay: (row, today) => row.tarih === today,
  }),
};
