import { addDays, type Day, dateOf, dayOf, formatMinutes, minuteOfDay, twoDigits } from '@/core/days';
import { findRowByKey, hasKey, type Key, keyNumber, keyText, sameKey } from '@/core/keys';
import { parseMobileNumber } from '@/core/mobileNumber';
import type { CalendarEntryRow, UserRow } from '@/core/records/system';
import { translate } from '@/core/translate';
import type { ConvertedRecord, FormValues } from '@/framework/form/types';

/** Codes of the reminders that are sent to a mail address or mobile number. */
export const [MAIL, SMS] = [2, 3];

/** How the server calls an entry without times, in `mod_txt`. */
export const ALL_DAY = 'Tüm Gün';
/** Green, the colour of new entries. */
export const DEFAULT_COLOR = '#00aa00';

export type CalendarView = 'week' | 'month';

/** Returns the weekday as a number: 0 for Monday, 6 for Sunday. */
const weekdayIndex = (day: Day): number => (dateOf(day)!.getDay() + 6) % 7;
export const isWeekend = (day: Day): boolean => weekdayIndex(day) > 4;
const firstOfMonth = (day: Day): Day => `${day.slice(0, 7)}-01`;
export const mondayOf = (day: Day): Day => addDays(day, -weekdayIndex(day));
/** Returns the month as a number: 0 for January. */
export const monthIndex = (day: Day): number => Number(day.slice(5, 7)) - 1;
export const yearOf = (day: Day): number => Number(day.slice(0, 4));

/** Returns the first day of a month `count` months later, or earlier if it is below 0. */
export const firstOfOtherMonth = (day: Day, count: number): Day =>
  dayOf(new Date(yearOf(day), monthIndex(day) + count, 1, 12));

/** Returns the seven days of the day's week, from Monday on. */
export const daysOfWeek = (day: Day): Day[] => Array.from({ length: 7 }, (_, i) => addDays(mondayOf(day), i));

/**
 * Returns the weeks of the day's month, each with seven days from Monday to Sunday. Days of other months are undefined:
 * for March 2026 the first week has only its Sunday, '2026-03-01'.
 */
export function weeksOfMonth(day: Day): (Day | undefined)[][] {
  const weeks: (Day | undefined)[][] = [];
  for (
    let monday = mondayOf(firstOfMonth(day));
    monday < firstOfOtherMonth(day, 1);
    monday = addDays(monday, 7)
  )
    weeks.push(daysOfWeek(monday).map(one => (monthIndex(one) === monthIndex(day) ? one : undefined)));
  return weeks;
}

/**
 * Returns the first and last day whose entries are fetched to show a day: its whole month, with the rest of the first
 * and last week.
 */
export const daysToFetch = (day: Day): [Day, Day] => [
  mondayOf(firstOfMonth(day)),
  `${firstOfOtherMonth(day, 1).slice(0, 8)}06`,
];

/**
 * Returns the day that is shown after `by` steps ahead, or back if it is below 0: the first of another month, or the
 * Monday of another week.
 */
export const moveDay = (day: Day, view: CalendarView, by: number): Day =>
  view === 'month' ? firstOfOtherMonth(day, by) : addDays(mondayOf(day), 7 * by);

/**
 * Returns the day from which on entries are listed when the view changes to the month: the first of the month if the
 * day is in its first, incomplete week, else the day itself.
 */
export const dayForMonthView = (day: Day): Day =>
  mondayOf(day) < firstOfMonth(day) ? firstOfMonth(day) : day;

/**
 * Returns the entries from this day to the end of its month, grouped by day: [{ day: '2026-03-05', entries }, …]. Days
 * without entries are left out. The order stays that of `entries`.
 */
export function agendaFrom(
  entries: readonly CalendarEntryRow[],
  day: Day,
): { day: Day; entries: CalendarEntryRow[] }[] {
  const days = new Map<Day, CalendarEntryRow[]>();
  for (const entry of entries) {
    const on = entry.tarih.slice(0, 10);
    if (on >= day && on.slice(0, 7) === day.slice(0, 7)) days.set(on, [...(days.get(on) ?? []), entry]);
  }
  return [...days].map(([on, those]) => ({ day: on, entries: those }));
}

/** Returns the name of the entry's calendar: "SAT-Satış ekibi" gives "Satış ekibi". "" for the user's own entries. */
export const calendarName = ({ takvimaciklama }: Partial<CalendarEntryRow>): string =>
  takvimaciklama?.slice(takvimaciklama.indexOf('-') + 1) ?? '';

/** Returns the keys of the colleagues who see the entry, without the user's own. */
const colleaguesOf = ({ kullanicikeys }: CalendarEntryRow, user: unknown): string[] =>
  String(kullanicikeys ?? '')
    .split(',')
    .filter(key => keyText(key) && !sameKey(key, user));

/**
 * Returns a translated text that says from whom else an entry disappears if it is deleted: from a shared calendar, or
 * from colleagues, by name or, if the user may not list them, by their number. Undefined if only he has the entry.
 */
export function describeOtherOwners(
  entry: CalendarEntryRow,
  user: unknown,
  users: readonly Partial<UserRow>[],
): string | undefined {
  const calendar = calendarName(entry);
  if (calendar) return `${translate._('Ortak takvimden silinir')}: ${calendar}`;
  const others = colleaguesOf(entry, user);
  if (!others.length) return undefined;
  const names = others.map(key => findRowByKey(users, key)).map(one => one?.gercekadi || one?.kullaniciadi);
  const who = names.every(Boolean) ? names.join(', ') : `${others.length} ${translate._('kişi')}`;
  return `${translate._('Şu kişilerde de silinir')}: ${who}`;
}

/** Returns beginning and end of an entry as texts: ["23:00", "25:00"] for one that ends after midnight. */
export const formatTimes = ({ baslangic, sure }: CalendarEntryRow): [string, string] => [
  formatMinutes(Number(baslangic)),
  formatMinutes(Number(baslangic) + Number(sure)),
];

/** Returns a minute since midnight as a time: 90 gives "01:30". After midnight it begins anew: 1500 gives "01:00". */
const formatMinute = (minutes: number): string =>
  `${twoDigits(Math.floor(minutes / 60) % 24)}:${twoDigits(minutes % 60)}`;

/** Returns the time this many minutes later, which may be on the next day. */
const addMinutes = (time: string | null | undefined, length: number): string =>
  formatMinute(parseMinutes(time) + length);

const MINUTES_OF_DAY = 24 * 60;
/** Returns the minutes from one time to the next time that the clock shows the other: 60 from "23:30" to "00:30". */
const minutesBetween = (from: string | null | undefined, to: string | null | undefined): number =>
  (parseMinutes(to) - parseMinutes(from) + MINUTES_OF_DAY) % MINUTES_OF_DAY;
/** Returns a time as minutes since midnight: 90 for "01:30". 0 if there is none. */
const parseMinutes = (time: string | null | undefined): number => {
  const [hours, minutes] = (time ?? '').split(':').map(Number);
  return (hours || 0) * 60 + (minutes || 0);
};

/** Returns the times of a new entry: from now on, `length` minutes long. If the length is 0 the entry lasts all day. */
export function initialTimes(now: Date, length: number): { tumgun: boolean; bas: string; bit: string } {
  const minute = minuteOfDay(now);
  const start = length ? minute : Math.ceil(minute / 15) * 15;
  return { tumgun: !length, bas: formatMinute(start), bit: formatMinute(start + length) };
}

/** An entry as its form has it. Times are texts such as "09:30". */
export interface CalendarEntryValues {
  _key: Key;
  /** The day of the entry. */
  tarih: Day;
  /** What it is about. */
  metin: string;
  /** Colour, "#00aa00". */
  renk: string;
  /** All day: without beginning and end. */
  tumgun: boolean;
  /** Beginning, "09:30". */
  bas: string;
  /** End, "10:00". An earlier one than the beginning is on the next day. */
  bit: string;
  /** Length of the stored entry, in minutes. */
  sure: number | string;
  /** Keys of the colleagues who see it as well. */
  paylas: string[];
  /** Key of the calendar that it is in, "" if it is the user's own. */
  _key_sis_takvim: string;
  /** 0: no reminder, 1: in the app, 2: mail, 3: SMS, 4: push message. */
  hatirlatmatipi1: number;
  /** How long before it the reminder comes. */
  hatirlatmazamani1: string | number;
  /** Unit of that time. 0: minutes, 1: hours, 2: days, 3: weeks, 4: months. */
  hatirlatmazamanicinsi1: number;
  /** The mail address or mobile number that is reminded. */
  hatirlatmaprm1: string;
  /** It is entered several times, one every `tekrarperyodu` days, weeks, months or years. */
  cogalt: boolean;
  tekrarperyodu: string | number;
  /** 0: days, 1: weeks, 2: months, 3: years. */
  tekrarperyoduturu: number;
  /** How many entries are made. */
  tekrarsayisi: string | number;
  /** Button for a new calendar. */
  takvimekle?: never;
}
/** Values of the form, as far as they are known. */
export type EntryFormValues = FormValues<CalendarEntryValues>;

/**
 * Returns a listed entry as its form has it: with beginning and end as times ("09:30"), and the colleagues with whom it
 * is shared. `user`: key of the user, who isn't among them.
 */
export const formValuesOf = (entry: CalendarEntryRow, user: unknown): EntryFormValues => {
  const start = Number(entry.baslangic);
  return {
    ...entry,
    tumgun: entry.mod_txt === ALL_DAY,
    bas: formatMinute(start),
    bit: formatMinute(start + Number(entry.sure)),
    _key_sis_takvim: keyText(entry._key_sis_takvim),
    paylas: colleaguesOf(entry, user),
    hatirlatmatipi1: Number(entry.hatirlatmatipi1) || 0,
    hatirlatmazamanicinsi1: Number(entry.hatirlatmazamanicinsi1) || 0,
  };
};

/**
 * Returns the length in minutes. An end before the beginning is on the next day. `record`: the stored entry, whose
 * length stays until its times are changed, because it can be longer than a day.
 */
export function entryLength(values: EntryFormValues, record: EntryFormValues): number {
  const isAsRead = !record.tumgun && values.bas === record.bas && values.bit === record.bit;
  if (isAsRead && Number(record.sure)) return Number(record.sure);
  return minutesBetween(values.bas, values.bit);
}

/**
 * Returns what changes when the beginning was changed: the end moves along, so that the entry keeps its length. An end
 * that the user has typed stays unless the beginning is after it; then the length changes. `$sure` is the length.
 */
export function valuesAfterNewStart(
  { bas, bit }: EntryFormValues,
  length: number,
  isEndGiven: boolean,
): EntryFormValues {
  const ranOver = parseMinutes(bit) < length;
  const stays = isEndGiven && (ranOver || parseMinutes(bas) < parseMinutes(bit));
  return stays ? { $sure: minutesBetween(bas, bit) } : { bit: addMinutes(bas, length), $sure: length };
}

export const endsNextDay = ({ tumgun, bas, bit }: EntryFormValues): boolean =>
  !tumgun && parseMinutes(bit) < parseMinutes(bas);

/** How the server calls the units in which entries are repeated. */
const INTERVALS = ['gün', 'hafta', 'ay', 'yıl'];

/**
 * Returns the entry as the server stores it. The day is only among its fields for a new one, so a change leaves it on
 * its day. An entry in a calendar names no colleagues, because everybody who sees the calendar sees it.
 */
export function createEntryToSend(
  values: EntryFormValues,
  record: EntryFormValues,
  user: unknown,
  isNew: boolean,
): ConvertedRecord<CalendarEntryRow & CalendarEntryValues> {
  const calendar = keyNumber(values._key_sis_takvim);
  const kind = Number(values.hatirlatmatipi1);
  const repeats = values.cogalt && values.tekrarperyodu && values.tekrarsayisi;
  return {
    ...(isNew && { tarih: values.tarih }),
    metin: values.metin,
    baslangic: values.tumgun ? 0 : parseMinutes(values.bas),
    sure: values.tumgun ? 0 : entryLength(values, record),
    mod: values.tumgun ? 2 : 1,
    mod_txt: values.tumgun ? ALL_DAY : 'Normal',
    renk: values.renk,
    kullanicikeys: calendar ? [] : [user, ...(values.paylas ?? [])].filter(hasKey).map(keyNumber),
    _key_sis_takvim: calendar || (isNew ? '' : 0),
    hatirlatmatipi1: kind,
    hatirlatmazamani1: kind ? String(values.hatirlatmazamani1 || 0) : '',
    hatirlatmazamanicinsi1: kind ? Number(values.hatirlatmazamanicinsi1) : 0,
    hatirlatmaprm1:
      kind > 1
        ? (kind === SMS && formatReminderNumber(values.hatirlatmaprm1)) || (values.hatirlatmaprm1 ?? '')
        : '',
    ...(repeats && {
      cogalt: true,
      tekrarperyoduturu: INTERVALS[Number(values.tekrarperyoduturu)] ?? INTERVALS[0],
      tekrarperyodu: String(values.tekrarperyodu),
      tekrarsayisi: String(values.tekrarsayisi),
    }),
  };
}

/**
 * Returns a mobile number as reminders need it: "+90 (532) 987 65 43" gives "05329876543". Undefined if it is no
 * Turkish mobile number.
 */
export function formatReminderNumber(text: unknown): string | undefined {
  const number = parseMobileNumber(String(text ?? ''))?.replace('+90', '0');
  return number && /^05(0[567]|[345])/.test(number) ? number : undefined;
}
