import { addDays, type Day, dateOf, dayOf, formatMinutes, minuteOfDay, twoDigits } from '@/core/days';
import { findRowByKey, hasKey, type Key, keyNumber, keyText, sameKey } from '@/core/keys';
import { parseMobileNumber } from '@/core/mobileNumber';
import type { CalendarEntryRow, UserRow } from '@/core/records/system';
import { translate } from '@/core/translate';
import type { FormValues } from '@/framework/form/types';

/** Kinds of reminders that go to an address. */
export const [MAIL, SMS] = [2, 3];

export const ALL_DAY = 'Tüm Gün';
export const GREEN = '#00aa00';

export type View = 'week' | 'month';

/** A weekday's column: Monday is 0. */
const column = (day: Day): number => (dateOf(day)!.getDay() + 6) % 7;
export const isWeekend = (day: Day): boolean => column(day) > 4;
const firstOf = (day: Day): Day => `${day.slice(0, 7)}-01`;
export const mondayOf = (day: Day): Day => addDays(day, -column(day));
export const monthOf = (day: Day): number => Number(day.slice(5, 7)) - 1;
export const yearOf = (day: Day): number => Number(day.slice(0, 4));

/** The first day of another month. */
export const monthFrom = (day: Day, count: number): Day =>
  dayOf(new Date(yearOf(day), monthOf(day) + count, 1, 12));

export const weekOf = (day: Day): Day[] => Array.from({ length: 7 }, (_, i) => addDays(mondayOf(day), i));

/** The weeks of a month; cells of other months are empty. */
export function weeksOf(day: Day): (Day | undefined)[][] {
  const weeks: (Day | undefined)[][] = [];
  for (let monday = mondayOf(firstOf(day)); monday < monthFrom(day, 1); monday = addDays(monday, 7))
    weeks.push(weekOf(monday).map(one => (monthOf(one) === monthOf(day) ? one : undefined)));
  return weeks;
}

/** What is read for a day: its month, with the days that its first and last week borrow from others. */
export const rangeOf = (day: Day): [Day, Day] => [
  mondayOf(firstOf(day)),
  `${monthFrom(day, 1).slice(0, 8)}06`,
];

/** The day that is chosen after a step back or ahead. */
export const stepped = (day: Day, view: View, by: number): Day =>
  view === 'month' ? monthFrom(day, by) : addDays(mondayOf(day), 7 * by);

/** A week that began in the month before shows this month from its first day. */
export const dayInMonth = (day: Day): Day => (mondayOf(day) < firstOf(day) ? firstOf(day) : day);

/** From the chosen day to the end of its month, by day. */
export function agendaOf(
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
const sharedWith = ({ kullanicikeys }: CalendarEntryRow, user: unknown): string[] =>
  String(kullanicikeys ?? '')
    .split(',')
    .filter(key => keyText(key) && !sameKey(key, user));

/** Whoever deletes a shared entry takes it from these as well; undefined for one of his own. */
export function alsoGone(
  entry: CalendarEntryRow,
  user: unknown,
  users: readonly Partial<UserRow>[],
): string | undefined {
  const calendar = calendarName(entry);
  if (calendar) return `${translate._('Ortak takvimden silinir')}: ${calendar}`;
  const others = sharedWith(entry, user);
  if (!others.length) return undefined;
  const names = others.map(key => findRowByKey(users, key)).map(one => one?.gercekadi || one?.kullaniciadi);
  // Not everybody may list the users.
  const who = names.every(Boolean) ? names.join(', ') : `${others.length} ${translate._('kişi')}`;
  return `${translate._('Şu kişilerde de silinir')}: ${who}`;
}

/** "9:05", also beyond midnight: "25:00". */
export const timesOf = ({ baslangic, sure }: CalendarEntryRow): [string, string] => [
  formatMinutes(Number(baslangic)),
  formatMinutes(Number(baslangic) + Number(sure)),
];

/** Minutes as a time of day, which begins anew at midnight. */
const timeAt = (minutes: number): string =>
  `${twoDigits(Math.floor(minutes / 60) % 24)}:${twoDigits(minutes % 60)}`;

const timeAfter = (time: string | null | undefined, length: number): string =>
  timeAt(minutesOf(time) + length);

const DAY = 24 * 60;
const between = (from: string | null | undefined, to: string | null | undefined): number =>
  (minutesOf(to) - minutesOf(from) + DAY) % DAY;
const minutesOf = (time: string | null | undefined): number => {
  const [hours, minutes] = (time ?? '').split(':').map(Number);
  return (hours || 0) * 60 + (minutes || 0);
};

/** A new entry's times; a company whose entries have no usual length enters whole days. */
export function firstTimes(now: Date, length: number): { tumgun: boolean; bas: string; bit: string } {
  const minute = minuteOfDay(now);
  const start = length ? minute : Math.ceil(minute / 15) * 15;
  return { tumgun: !length, bas: timeAt(start), bit: timeAt(start + length) };
}

/** What the form holds of an entry. */
export interface CalendarForm {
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
export type Held = FormValues<CalendarForm>;

export const heldOf = (entry: CalendarEntryRow, user: unknown): Held => {
  const start = Number(entry.baslangic);
  return {
    ...entry,
    tumgun: entry.mod_txt === ALL_DAY,
    bas: timeAt(start),
    bit: timeAt(start + Number(entry.sure)),
    _key_sis_takvim: keyText(entry._key_sis_takvim),
    paylas: sharedWith(entry, user),
    hatirlatmatipi1: Number(entry.hatirlatmatipi1) || 0,
    hatirlatmazamanicinsi1: Number(entry.hatirlatmazamanicinsi1) || 0,
  };
};

/** Its length in minutes; what ends before it begins ends on the next day. A longer one keeps its length until its times are changed. */
export function lengthOf(held: Held, record: Held): number {
  const isAsRead = !record.tumgun && held.bas === record.bas && held.bit === record.bit;
  if (isAsRead && Number(record.sure)) return Number(record.sure);
  return between(held.bas, held.bit);
}

/**
 * What follows from another start: an appointment that is moved keeps its length. An end that somebody gave stays, unless
 * the start has moved behind it.
 */
export function movedTo({ bas, bit }: Held, length: number, isEndGiven: boolean): Held {
  const ranOver = minutesOf(bit) < length;
  const stays = isEndGiven && (ranOver || minutesOf(bas) < minutesOf(bit));
  return stays ? { $sure: between(bas, bit) } : { bit: timeAfter(bas, length), $sure: length };
}

/** Whether the entry ends on another day than it begins. */
export const runsOver = ({ tumgun, bas, bit }: Held): boolean => !tumgun && minutesOf(bit) < minutesOf(bas);

const REPEATS = ['gün', 'hafta', 'ay', 'yıl'];

/** What the server is sent. A stored entry keeps its day. */
export function cardOf(held: Held, record: Held, user: unknown, isNew: boolean): Record<string, unknown> {
  const calendar = keyNumber(held._key_sis_takvim);
  const kind = Number(held.hatirlatmatipi1);
  const repeats = held.cogalt && held.tekrarperyodu && held.tekrarsayisi;
  return {
    ...(isNew && { tarih: held.tarih }),
    metin: held.metin,
    baslangic: held.tumgun ? 0 : minutesOf(held.bas),
    sure: held.tumgun ? 0 : lengthOf(held, record),
    mod: held.tumgun ? 2 : 1,
    mod_txt: held.tumgun ? ALL_DAY : 'Normal',
    renk: held.renk,
    kullanicikeys: calendar ? [] : [user, ...(held.paylas ?? [])].filter(hasKey).map(keyNumber),
    _key_sis_takvim: calendar || (isNew ? '' : 0),
    hatirlatmatipi1: kind,
    hatirlatmazamani1: kind ? String(held.hatirlatmazamani1 || 0) : '',
    hatirlatmazamanicinsi1: kind ? Number(held.hatirlatmazamanicinsi1) : 0,
    hatirlatmaprm1:
      kind > 1 ? (kind === SMS && cellPhone(held.hatirlatmaprm1)) || (held.hatirlatmaprm1 ?? '') : '',
    ...(repeats && {
      cogalt: true,
      tekrarperyoduturu: REPEATS[Number(held.tekrarperyoduturu)] ?? REPEATS[0],
      tekrarperyodu: String(held.tekrarperyodu),
      tekrarsayisi: String(held.tekrarsayisi),
    }),
  };
}

/** "+90 (532) 987 65 43" as reminders want it: 05329876543. Undefined for what is no cell phone's number. */
export function cellPhone(text: unknown): string | undefined {
  const number = parseMobileNumber(String(text ?? ''))?.replace('+90', '0');
  return number && /^05(0[567]|[345])/.test(number) ? number : undefined;
}
