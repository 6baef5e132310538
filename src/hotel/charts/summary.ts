/*
 * Turns the totals of a hotel chart into one or two lines of Turkish text. The code of the chart's
 * kind picks a function from a table, which gets the data and the number of days. Sums go through
 * decimal arithmetic and come back as strings, so missing figures count as 0 and no division by 0
 * takes place.
 */
import { divideOrZero, toBigOrZero } from '@/core/numbers';
import type { HotelChart, HotelChartTotals } from '@/core/records/hotel';
import type { Kind } from './kinds';

const of = (a: unknown, b: unknown): string => divideOrZero(toBigOrZero(a), toBigOrZero(b)).toFixed(2);
/**
 * Multiplies before it divides: 45 of 60 gives 75.00. `none` is the answer when there is nothing
 * to take a part of.
 */
const percent = (a: unknown, b: unknown, none = '0.00'): string =>
  toBigOrZero(b).eq(0) ? none : toBigOrZero(a).times(100).div(toBigOrZero(b)).toFixed(2);
const times = (a: unknown, days: number) => toBigOrZero(a).times(days).toFixed();
const text = (value: unknown) => String(value ?? 0);

type Summary = (data: HotelChart, days: number) => string;

const rooms: Summary = ({ ozet, otelOdaSayisi }, days) => {
  // Capacity for the whole period, not for one day: 20 rooms over 7 days are 140.
  const [beds, roomsInAll] = [times(ozet.otelyataksayisi, days), times(otelOdaSayisi, days)];
  return `Doluluk Grafiği [Oda/Yatak:${text(otelOdaSayisi)}/${text(ozet.otelyataksayisi)},  Gün Sayısı: ${days}, Yatak Satışı: ${text(ozet.toplamyataksatisi)}/${beds} ( %${percent(ozet.toplamyataksatisi, beds)} ) , Oda Satışı: ${text(ozet.toplamodasatisi)}/${roomsInAll} ( %${percent(ozet.toplamodasatisi, roomsInAll, '100.00')} ) ]`;
};

const people: Summary = ({ ozet, otelKisiKapasitesi }, days) => {
  const capacity = times(otelKisiKapasitesi, days);
  // Added up before averaging, so the text can differ from the sum of the two rounded averages: 1
  // and 1 over 3 days show 0.33 and 0.33, but 0.67 together.
  const children = toBigOrZero(ozet.toplamc1sayisi).plus(toBigOrZero(ozet.toplamc2sayisi)).toFixed();
  return `Doluluk Kişi Grafiği ( ${days} Gün):  Kişi: ${of(ozet.toplamkisisayisi, days)} Ç1: ${of(ozet.toplamc1sayisi, days)} Ç2: ${of(ozet.toplamc2sayisi, days)} Çck: ${of(children, days)} Bbk: ${of(ozet.toplambebeksayisi, days)}  Kişi Doluluk: ${text(ozet.toplamkisisayisi)}/${capacity} ( %${percent(ozet.toplamkisisayisi, capacity)} )`;
};

type Income = readonly (keyof HotelChartTotals)[];

/**
 * The order matters: `income` takes the fields by position as agency, guest and extra, so this
 * list and `compared` must stay in step.
 */
const incomes: Income = ['toplamodageliri', 'toplamextraodageliri', 'toplamextragelir'];
const compared: Income = [
  'toplamodagelirikarsilastirma',
  'toplamextraodagelirikarsilastirma',
  'toplamextragelirkarsilastirma',
];

const income = (
  ozet: HotelChartTotals,
  days: number,
  [agency, guest, extra]: Income,
  shown: (value: unknown) => string,
) =>
  `[Toplam Oda Geliri(Acente):  ${shown(ozet[agency!])} , Ort. Oda Geliri(Acente):  ${of(ozet[agency!], days)}] [Toplam Oda Geliri(Müşteri): ${shown(ozet[guest!])}, Ort. Oda Gelir(Müşteri): ${of(ozet[guest!], days)}] [Toplam Ekstra Gelir: ${shown(ozet[extra!])}, Ort. Ekstra Gelir: ${of(ozet[extra!], days)}]`;

/**
 * Ignores the number of days, because both figures already come as totals.
 */
const forecast =
  (name: string): Summary =>
  ({ ozet }) =>
    `${name} Forecast: ${text(ozet.toplamgeceleme)}/${text(ozet.toplamotelgeceleme ?? 1)} ( %${percent(ozet.toplamgeceleme, ozet.toplamotelgeceleme)} )`;

/**
 * Keyed by `kind.code`. A new kind needs an entry here, or the call in `summaryOf` fails at
 * runtime.
 */
const lines: Record<string, Summary> = {
  0: rooms,
  1: people,
  2: ({ ozet }, days) => `Gelir Grafiği ...  ${income(ozet, days, incomes, text)}`,
  3: forecast('Haftalık'),
  4: forecast('Aylık'),
};

/** What the chart comes to, in words. `other`: the currency that income is compared in. */
export function summaryOf(kind: Kind, data: HotelChart, other?: string): string {
  // The first day isn't in `gunsayisi`, so 6 means 7 days. A missing count gives 1, which keeps
  // the averages divisible.
  const days = Number(data.ozet.gunsayisi ?? 0) + 1;
  const own = lines[kind.code]!(data, days);
  if (kind.code !== '2' || !other) return own;
  // Compared totals are cut to two decimals, while those in the first line appear as they were
  // delivered.
  return `${own}\nGelir Grafiği [KD] ${other} ${income(data.ozet, days, compared, value => toBigOrZero(value).toFixed(2))}`;
}
