import { addDays, type Day, dateOf, dayOf, formatMinutes, minuteOfDay, twoDigits } from '@/core/days';
import { findRowByKey, hasKey, type Key, keyNumber, keyText, sameKey } from '@/core/keys';
import { parseMobileNumber } from '@/core/mobileNumber';
import type { CalendarEntryRow, UserRow } from '@/core/records/system';
import { translate } from '@/core/translate';
import type { FormValues } from '@/framework/form/types';

/** Kinds of reminders that go to an address. */
export const [MAIL, SMS] = [2, 3];

export const ALL_DAY = 'Tüm Gün';
export const DEFAULT_COLOR = '#00aa00';

export type CalendarView = 'week' | 'month';

/** A weekday's column: Monday is 0. */
const weekdayIndex = (day: Day): number => (dateOf(day)!.getDay() + 6) % 7;
export const isWeekend = (day: Day): boolean => weekdayIndex(day) > 4;
const firstOfMonth = (day: Day): Day => `${day.slice(0, 7)}-01`;
export const mondayOf = (day: Day): Day => addDays(day, -weekdayIndex(day));
export const monthIndex = (day: Day): number => Number(day.slice(5, 7)) - 1;
export const yearOf = (day: Day): number => Number(day.slice(0, 4));

/** The first day of another month. */
export const firstOfOtherMonth = (day: Day, count: number): Day =>
  dayOf(new Date(yearOf(day), monthIndex(day) + count, 1, 12));

export const daysOfWeek = (day: Day): Day[] => Array.from({ length: 7 }, (_, i) => addDays(mondayOf(day), i));

/** The weeks of a month; cells of other months are empty. */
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

/** What is read for a day: its month, with the days that its first and last week borrow from others. */
export const daysToFetch = (day: Day): [Day, Day] => [
  mondayOf(firstOfMonth(day)),
  `${firstOfOtherMonth(day, 1).slice(0, 8)}06`,
];

/** The day that is chosen after a step back or ahead. */
export const moveDay = (day: Day, view: CalendarView, by: number): Day =>
  view === 'month' ? firstOfOtherMonth(day, by) : addDays(mondayOf(day), 7 * by);

/** A week that began in the month before shows this month from its first day. */
export const dayForMonthView = (day: Day): Day =>
  mondayOf(day) < firstOfMonth(day) ? firstOfMonth(day) : day;

/** From the chosen day to the end of its month, by day. */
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

/** An entry's calendar, as people call it. */
export const calendarName = ({ takvimaciklama }: Partial<CalendarEntryRow>): string =>
  takvimaciklama?.slice(takvimaciklama.indexOf('-') + 1) ?? '';

/** Keys of the colleagues who see it as well. */
const colleaguesOf = ({ kullanicikeys }: CalendarEntryRow, user: unknown): string[] =>
  String(kullanicikeys ?? '')
    .split(',')
    .filter(key => keyText(key) && !sameKey(key, user));

/** Whoever deletes a shared entry takes it from these as well; undefined for one of his own. */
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
  // Not everybody may list the users.
  const who = names.every(Boolean) ? names.join(', ') : `${others.length} ${translate._('kişi')}`;
  return `${translate._('Şu kişilerde de silinir')}: ${who}`;
}

/** "9:05", also beyond midnight: "25:00". */
export const formatTimes = ({ baslangic, sure }: CalendarEntryRow): [string, string] => [
  formatMinutes(Number(baslangic)),
  formatMinutes(Number(baslangic) + Number(sure)),
];

/** Minutes as a time of day, which begins anew at midnight. */
const formatMinute = (minutes: number): string =>
  `${twoDigits(Math.floor(minutes / 60) % 24)}:${twoDigits(minutes % 60)}`;

const addMinutes = (time: string | null | undefined, length: number): string =>
  formatMinute(parseMinutes(time) + length);

const MINUTES_OF_DAY = 24 * 60;
const minutesBetween = (from: string | null | undefined, to: string | null | undefined): number =>
  (parseMinutes(to) - parseMinutes(from) + MINUTES_OF_DAY) % MINUTES_OF_DAY;
const parseMinutes = (time: string | null | undefined): number => {
  const [hours, minutes] = (time ?? '').split(':').map(Number);
  return (hours || 0) * 60 + (minutes || 0);
};

/** A new entry's times; a company whose entries have no usual length enters whole days. */
export function initialTimes(now: Date, length: number): { tumgun: boolean; bas: string; bit: string } {
  const minute = minuteOfDay(now);
  const start = length ? minute : Math.ceil(minute / 15) * 15;
  return { tumgun: !length, bas: formatMinute(start), bit: formatMinute(start + length) };
}

/** What the form holds of an entry. */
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
export type EntryFormValues = FormValues<CalendarEntryValues>;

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

/** Its length in minutes; what ends before it begins ends on the next day. A longer one keeps its length until its times are changed. */
export function entryLength(values: EntryFormValues, record: EntryFormValues): number {
  const isAsRead = !record.tumgun && values.bas === record.bas && values.bit === record.bit;
  if (isAsRead && Number(record.sure)) return Number(record.sure);
  return minutesBetween(values.bas, values.bit);
}

/**
 * What follows from another start: an appointment that is moved keeps its length. An end that somebody gave stays, unless
 * the start has moved behind it.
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

/** Whether the entry ends on another day than it begins. */
export const endsNextDay = ({ tumgun, bas, bit }: EntryFormValues): boolean =>
  !tumgun && parseMinutes(bit) < parseMinutes(bas);

const INTERVALS = ['gün', 'hafta', 'ay', 'yıl'];

/** What the server is sent. A stored entry keeps its day. */
export function createEntryToSend(
  values: EntryFormValues,
  record: EntryFormValues,
  user: unknown,
  isNew: boolean,
): Record<string, unknown> {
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

/** "+90 (532) 987 65 43" as reminders want it: 05329876543. Undefined for what is no cell phone's number. */
export function formatReminderNumber(text: unknown): string | undefined {
  const number = parseMobileNumber(String(text ?? ''))?.replace('+90', '0');
  return number && /^05(0[567]|[345])/.test(number) ? number : undefined;
}
