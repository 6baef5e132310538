import { divideOrZero, toBigOrZero } from '@/core/numbers';
import type { HotelChart, HotelChartTotals } from '@/core/records/hotel';
import type { ChartKind } from './chartKinds';

/** Returns a divided by b with two decimals; "0.00" if b is 0. */
const average = (a: unknown, b: unknown): string => divideOrZero(toBigOrZero(a), toBigOrZero(b)).toFixed(2);
/** Returns a in percent of b with two decimals; `none` if b is 0. */
const percent = (a: unknown, b: unknown, none = '0.00'): string =>
  toBigOrZero(b).eq(0) ? none : toBigOrZero(a).times(100).div(toBigOrZero(b)).toFixed(2);
const times = (a: unknown, days: number) => toBigOrZero(a).times(days).toFixed();
const textOrZero = (value: unknown) => String(value ?? 0);

/** Returns the text above a chart that shows this many days. */
type SummaryText = (data: HotelChart, days: number) => string;

/** Returns how many of all rooms and beds were sold. */
const describeRooms: SummaryText = ({ ozet, otelOdaSayisi }, days) => {
  const [beds, roomsInAll] = [times(ozet.otelyataksayisi, days), times(otelOdaSayisi, days)];
  return `Doluluk Grafiği [Oda/Yatak:${textOrZero(otelOdaSayisi)}/${textOrZero(ozet.otelyataksayisi)},  Gün Sayısı: ${days}, Yatak Satışı: ${textOrZero(ozet.toplamyataksatisi)}/${beds} ( %${percent(ozet.toplamyataksatisi, beds)} ) , Oda Satışı: ${textOrZero(ozet.toplamodasatisi)}/${roomsInAll} ( %${percent(ozet.toplamodasatisi, roomsInAll, '100.00')} ) ]`;
};

/** Returns the averages of adults and children for a day, and how full the hotel is. */
const describePeople: SummaryText = ({ ozet, otelKisiKapasitesi }, days) => {
  const capacity = times(otelKisiKapasitesi, days);
  const children = toBigOrZero(ozet.toplamc1sayisi).plus(toBigOrZero(ozet.toplamc2sayisi)).toFixed();
  return `Doluluk Kişi Grafiği ( ${days} Gün):  Kişi: ${average(ozet.toplamkisisayisi, days)} Ç1: ${average(ozet.toplamc1sayisi, days)} Ç2: ${average(ozet.toplamc2sayisi, days)} Çck: ${average(children, days)} Bbk: ${average(ozet.toplambebeksayisi, days)}  Kişi Doluluk: ${textOrZero(ozet.toplamkisisayisi)}/${capacity} ( %${percent(ozet.toplamkisisayisi, capacity)} )`;
};

type IncomeFields = readonly (keyof HotelChartTotals)[];

const INCOME: IncomeFields = ['toplamodageliri', 'toplamextraodageliri', 'toplamextragelir'];
const COMPARED_INCOME: IncomeFields = [
  'toplamodagelirikarsilastirma',
  'toplamextraodagelirikarsilastirma',
  'toplamextragelirkarsilastirma',
];

/**
 * Returns income of rooms and of all else, each as total and as average for a day. `fields`: what agencies pay for
 * rooms, what guests pay for rooms, and what they pay for anything else.
 */
const describeIncome = (
  ozet: HotelChartTotals,
  days: number,
  [agency, guest, extra]: IncomeFields,
  format: (value: unknown) => string,
) =>
  `[Toplam Oda Geliri(Acente):  ${format(ozet[agency!])} , Ort. Oda Geliri(Acente):  ${average(ozet[agency!], days)}] [Toplam Oda Geliri(Müşteri): ${format(ozet[guest!])}, Ort. Oda Gelir(Müşteri): ${average(ozet[guest!], days)}] [Toplam Ekstra Gelir: ${format(ozet[extra!])}, Ort. Ekstra Gelir: ${average(ozet[extra!], days)}]`;

/** Returns a function for the text of a weekly or monthly chart: nights that are booked, of all that could be. */
const createForecastText =
  (name: string): SummaryText =>
  ({ ozet }) =>
    `${name} Forecast: ${textOrZero(ozet.toplamgeceleme)}/${textOrZero(ozet.toplamotelgeceleme ?? 1)} ( %${percent(ozet.toplamgeceleme, ozet.toplamotelgeceleme)} )`;

const textsByKind: Record<string, SummaryText> = {
  0: describeRooms,
  1: describePeople,
  2: ({ ozet }, days) => `Gelir Grafiği ...  ${describeIncome(ozet, days, INCOME, textOrZero)}`,
  3: createForecastText('Haftalık'),
  4: createForecastText('Aylık'),
};

/**
 * Returns the totals of a chart as Turkish text, for the caller to show above it. An income chart gets a second line
 * with the same income in another currency if the user compares them; `comparedCurrency` is its name.
 */
export function describeChart(kind: ChartKind, data: HotelChart, comparedCurrency?: string): string {
  const days = Number(data.ozet.gunsayisi ?? 0) + 1;
  const own = textsByKind[kind.code]!(data, days);
  if (kind.code !== '2' || !comparedCurrency) return own;
  return `${own}\nGelir Grafiği [KD] ${comparedCurrency} ${describeIncome(data.ozet, days, COMPARED_INCOME, value => toBigOrZero(value).toFixed(2))}`;
}
