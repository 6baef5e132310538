import { addDays, type Day, dateOf, dayOf } from '@/core/days';
import type { HotelChartBar } from '@/core/records/hotel';

/** What the charts are filtered by, under the server's names, such as `acentakeys`. */
export type ChartFilters = Record<string, unknown>;

/** A switch that shows or hides some of the counted things. */
interface SeriesSwitch {
  key: string;
  label: string;
  color: string;
  isOffAtFirst?: true;
}

/** A kind of chart, such as rooms by day. */
export interface ChartKind {
  code: string;
  label: string;
  daysAfterFirst: number;
  /**
   * Returns the day after a step ahead (1) or back (-1). Called for the first and the last shown day; `end` is the last
   * one.
   */
  moveDay: (day: Day, way: 1 | -1, end: Day) => Day;
  /** The fields of a bar that are drawn, from the bottom up. */
  series: readonly (keyof HotelChartBar)[];
  colors: readonly string[];
  switches: readonly SeriesSwitch[];
  /** The fields are drawn side by side, not one upon the other. */
  isGrouped?: true;
}

/**
 * Returns the same day so many months later, or earlier if `count` is negative. In a shorter month its last day: 31
 * January and 1 give 28 February.
 */
export function addMonths(day: Day, count: number): Day {
  const date = dateOf(day);
  if (!date) return day;
  const last = new Date(date.getFullYear(), date.getMonth() + count + 1, 0, 12);
  return dayOf(new Date(last.getFullYear(), last.getMonth(), Math.min(date.getDate(), last.getDate()), 12));
}

/** Returns a step by this many days, for `moveDay`. */
const moveByDays = (count: number) => (day: Day, way: 1 | -1) => addDays(day, way * count);
const [SOLD, HELD, EXPECTED] = ['#adcbe3', '#63ace5', '#f9f1ab'];
const [ADULT, PAYING, FREE, BABY] = ['#f6a5b2', '#ccade1', '#8db6c6', '#e1ab02'];
const [AGENCY, GUEST, EXTRA] = ['#6689a2', '#d5b0b5', '#f7c73f'];

export const chartKinds: readonly ChartKind[] = [
  {
    code: '0',
    label: 'Oda Grafik',
    daysAfterFirst: 9,
    moveDay: moveByDays(10),
    series: ['satilanoda', 'garantidenkalanlariekle', 'onforecasttankalan'],
    colors: [SOLD, HELD, EXPECTED],
    switches: [
      { key: 'satilanoda', label: 'Sold', color: SOLD },
      { key: 'odapansiyonucretsiz', label: 'Comp', color: SOLD },
      { key: 'tamucretsiz', label: 'H/Use', color: SOLD },
      { key: 'garantidenkalanlariekle', label: 'Garanti +', color: HELD },
      { key: 'onforecasttankalanlariekle', label: 'Forecast +', color: EXPECTED },
    ],
  },
  {
    code: '1',
    label: 'Kişi Grafik',
    daysAfterFirst: 9,
    moveDay: moveByDays(10),
    series: ['kisi', 'ucretlicocuk', 'ucretsizcocuk', 'bebek'],
    colors: [ADULT, PAYING, FREE, BABY],
    switches: [
      { key: 'kg_kisigoster', label: 'Kişi', color: ADULT },
      { key: 'kg_c1goster', label: 'Ücretli Çocuk', color: PAYING },
      { key: 'kg_c2goster', label: 'Ücretsiz Çocuk', color: FREE },
      { key: 'kg_bebekgoster', label: 'Bebek', color: BABY },
    ],
  },
  {
    code: '2',
    label: 'Gelir Grafiği',
    daysAfterFirst: 6,
    moveDay: moveByDays(7),
    series: ['geliroda', 'gelirodaextra', 'gelirekstra'],
    colors: [AGENCY, GUEST, EXTRA],
    switches: [
      { key: 'gg_geliroda', label: 'O.Gel(Acente)', color: AGENCY },
      { key: 'gg_gelirodaextra', label: 'O.Gel(Müşteri)', color: GUEST },
      { key: 'gg_gelirekstra', label: 'Eks.Gel.', color: EXTRA, isOffAtFirst: true },
    ],
    isGrouped: true,
  },
  {
    code: '3',
    label: 'Haftalık Grafik',
    daysAfterFirst: 29,
    moveDay: moveByDays(35),
    series: ['geceleme'],
    colors: [EXTRA],
    switches: [],
  },
  {
    code: '4',
    label: 'Aylık Grafik',
    daysAfterFirst: 30,
    // These days mostly lie in two months. After October and November come November and December, not December and
    // January.
    moveDay: (day, way, end) => addMonths(day, way < 0 ? -2 : dateOf(end)?.getMonth() === 10 ? 1 : 2),
    series: ['geceleme'],
    colors: [EXTRA],
    switches: [],
  },
];
