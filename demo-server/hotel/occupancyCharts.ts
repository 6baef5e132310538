/** Charts of the hotel's occupancy and income, day by day. */
import { type CallContext, type Db, decimal, type Method, type Row } from '../core.ts';
import { keyOf } from '../json.ts';
import { allStays } from './seedHotel.ts';

/**
 * Bed capacity is reckoned from the number of rooms alone, whatever their type: 50 rooms give 100
 * beds.
 */
const BEDS_PER_ROOM = 2;

/** Returns all days from the first to the last, both included, but 70 at most. */
function daysBetween(from: string, to: string): string[] {
  const days: string[] = [];
  // Starts at noon UTC and steps with the UTC methods, so neither the server's time zone nor a
  // clock change can skip or repeat a day. setUTCDate carries over at the end of a month.
  for (const day = new Date(`${from}T12:00:00Z`); days.length < 70; day.setUTCDate(day.getUTCDate() + 1)) {
    const text = day.toISOString().slice(0, 10);
    // Text in the form YYYY-MM-DD sorts like the dates themselves. If the last day lies before the
    // first, the result is empty.
    if (text > to) break;
    days.push(text);
  }
  return days;
}

/** Returns whether a switch of the chart is on; `byDefault` counts if the request doesn't name the switch. */
const isChosen = (filters: Row, key: string, byDefault = true) =>
  key in filters ? filters[key] === 'True' : byDefault;
const sumOf = (rows: Row[], getValue: (row: Row) => number) =>
  rows.reduce((sum, row) => sum + getValue(row), 0);

/**
 * Each pair ties a list in the request to the stay's field. A missing or empty list lets every
 * stay pass, and a stay must satisfy all four.
 */
const listFilters: [keys: string, field: string][] = [
  ['odatipikeys', '_key_ote_oda_tipi'],
  ['pansiyonkeys', '_key_ote_pansiyon'],
  ['uyrukkeys', '_key_sis_uyruk'],
  ['acentakeys', '_key_ote_acenta'],
];
/**
 * One match is enough here, unlike in listFilters. Without `usual` a state is shown by default; B
 * needs an explicit 'True'. A state not listed, such as the cancelled İ, never reaches a chart.
 */
const stateFilters: [letter: string, key: string, usual?: false][] = [
  ['K', 'konaklama'],
  ['R', 'rezervasyon'],
  ['A', 'ayrilan'],
  ['N', 'noshow'],
  ['B', 'bekleme', false],
];

/** Returns the stays that the chart's filters let through. */
const filteredStays = (db: Db, filters: Row): Row[] =>
  allStays(db).filter(
    stay =>
      stateFilters.some(([letter, key, usual]) => stay.durum === letter && isChosen(filters, key, usual)) &&
      listFilters.every(
        ([keys, field]) => !filters[keys]?.length || filters[keys].map(keyOf).includes(stay[field]),
      ) &&
      (!filters.pax || stay.kisisayisi === Number(filters.pax)),
  );

/** Returns whether a stay counts on a day, by kind of chart: occupancy, arrivals, departures. */
const chartKinds: Record<string, (stay: Row, day: string) => boolean> = {
  // The day of departure is not counted: a stay from the 10th to the 12th counts on the 10th and
  // the 11th.
  doluluk: (stay, day) => stay.gelistarihi <= day && day < stay.ayrilistarihi,
  girisler: (stay, day) => stay.gelistarihi === day,
  cikislar: (stay, day) => stay.ayrilistarihi === day,
};

/** Returns the chart's numbers for one day. */
function countDay(day: string, all: Row[], filters: Row): Row {
  // grafikturu must be a key of chartKinds; if it is missing, occupancy is counted.
  const there = all.filter(stay => chartKinds[filters.grafikturu ?? 'doluluk']!(stay, day));
  const living = there.filter(stay => ['K', 'A'].includes(stay.durum));
  // Everything not in `living` lands here, so the two parts always add up to `there`. includes
  // compares the objects themselves, which works because both lists hold the same rows.
  const coming = there.filter(stay => !living.includes(stay));
  // odafiyati counts once for each day on which the stay counts. An income of 1000 is then split
  // into 600 and 400, with another 150 if gg_gelirekstra is switched on.
  const income = sumOf(there, stay => Number(stay.odafiyati));
  const people = (count: string) => sumOf(there, stay => stay[count]);
  const valueIfChosen = (key: string, value: number, byDefault?: boolean) =>
    isChosen(filters, key, byDefault) ? value : 0;
  // A switched-off figure becomes 0 rather than missing, so the sums still work. geceleme has no
  // switch. The label turns 2030-03-05 into "05.03", and combineDays relies on that form.
  return {
    tarih: `${day.slice(8)}.${day.slice(5, 7)}`,
    satilanoda: valueIfChosen('satilanoda', living.length),
    garantidenkalanlariekle: valueIfChosen('garantidenkalanlariekle', coming.length),
    onforecasttankalan: valueIfChosen('onforecasttankalanlariekle', Number(day.slice(8)) % 4),
    kisi: valueIfChosen('kg_kisigoster', people('kisisayisi')),
    ucretlicocuk: valueIfChosen('kg_c1goster', people('ucretlicocuksayisi')),
    ucretsizcocuk: valueIfChosen('kg_c2goster', people('ucretsizcocuksayisi')),
    bebek: valueIfChosen('kg_bebekgoster', people('bebeksayisi')),
    geliroda: valueIfChosen('gg_geliroda', Math.round(income * 0.6)),
    gelirodaextra: valueIfChosen('gg_gelirodaextra', Math.round(income * 0.4)),
    gelirekstra: valueIfChosen('gg_gelirekstra', Math.round(income * 0.15), false),
    geceleme: there.length,
  };
}

const months = 'Ocak Şubat Mart Nisan Mayıs Haziran Temmuz Ağustos Eylül Ekim Kasım Aralık'.split(' ');

/** Returns the chart's bars: one for each day, or for the forecasts one for each week ("3") or month ("4"). */
function combineDays(grafik: unknown, days: Row[]): Row[] {
  if (grafik !== '3' && grafik !== '4') return days;
  const bars = new Map<string, Row>();
  for (const [i, day] of days.entries()) {
    // Weeks run from the first day of the chart, not from Monday: day 9 belongs to the bar
    // labelled with day 7, and the last bar may cover fewer days. For months, "05.03" gives "03",
    // index 2, "Mart". With at most 70 days no month name can return a year later.
    const tarih = grafik === '3' ? days[i - (i % 7)]!.tarih : months[Number(day.tarih.slice(3)) - 1];
    // A Map keeps the place of a key's first entry, so the bars stay in order of time. They carry
    // only a label and the nights.
    bars.set(tarih, { tarih, geceleme: (bars.get(tarih)?.geceleme ?? 0) + day.geceleme });
  }
  return [...bars.values()];
}

/** Answers the bars of an occupancy chart and its summary. */
export const ote_grafik_getir: Method = (
  { grafik, baslangicTarihi, bitisTarihi, selectedFilters = {} },
  { db }: CallContext,
) => {
  const rooms = db.table('ote_oda').length;
  // The limit of 70 days applies to the summary too, since everything below is built from this
  // list.
  const days = daysBetween(baslangicTarihi, bitisTarihi);
  const all = filteredStays(db, selectedFilters);
  // The summary adds up these daily rows and not the combined bars, which lack the other figures.
  // It is therefore the same for days, weeks and months.
  const gunler = days.map(day => countDay(day, all, selectedFilters));
  const over = (key: string) => sumOf(gunler, row => row[key]);
  return {
    result: {
      gunler: combineDays(grafik, gunler),
      otelOdaSayisi: rooms,
      otelKisiKapasitesi: rooms * BEDS_PER_ROOM,
      ozet: {
        gunsayisi: days.length - 1,
        toplamodasatisi: over('satilanoda'),
        otelyataksayisi: rooms * BEDS_PER_ROOM,
        toplamyataksatisi: over('kisi'),
        toplamkisisayisi: over('kisi'),
        toplamc1sayisi: over('ucretlicocuk'),
        toplamc2sayisi: over('ucretsizcocuk'),
        toplambebeksayisi: over('bebek'),
        toplamodageliri: over('geliroda'),
        toplamextraodageliri: over('gelirodaextra'),
        toplamextragelir: over('gelirekstra'),
        toplamodagelirikarsilastirma: decimal(over('geliroda') / 41),
        toplamextraodagelirikarsilastirma: decimal(over('gelirodaextra') / 41),
        toplamextragelirkarsilastirma: decimal(over('gelirekstra') / 41),
        toplamgeceleme: over('geceleme'),
        toplamotelgeceleme: rooms * days.length,
      },
    },
  };
};
