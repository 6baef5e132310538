/*
 * Checks the date and time rules behind the calendar and its entry form, without rendering
 * anything. The cases cover the grid and the range to fetch, the agenda, the start, end and length
 * of entries, what is sent to the server, and the wording about other owners. Most are tables of
 * inputs and results, built on a sample entry or on sample form values that a row changes in part.
 */
import type { CalendarEntryRow } from '@/core/records/system';
import {
  agendaFrom,
  createEntryToSend,
  dayForMonthView,
  daysOfWeek,
  daysToFetch,
  describeOtherOwners,
  entryLength,
  formatReminderNumber,
  formValuesOf,
  initialTimes,
  moveDay,
  valuesAfterNewStart,
  weeksOfMonth,
} from './days';

/**
 * Starts at minute 1380, which is 23:00, and lasts 120 minutes, so unless changed it ends at 01:00
 * on the next day.
 */
const entry = (change: Partial<CalendarEntryRow> = {}): CalendarEntryRow =>
  ({
    _key: 5n,
    tarih: '2024-03-15',
    baslangic: 1380,
    sure: 120,
    mod_txt: 'Normal',
    metin: 'Nöbet',
    ...change,
  }) as CalendarEntryRow;

// February 2021 begins on a Monday and has 28 days, which fill four rows exactly. September 2024
// begins on a Sunday: 6 blanks, 30 days and 6 blanks make 42 cells, or six rows. March 2024 has 4
// blanks and 31 days, thus 35 cells.
test.each([
  ['2021-02-10', 4, 0, 0],
  ['2024-09-01', 6, 6, 6],
  ['2024-03-31', 5, 4, 0],
])('the month of %s has %d weeks', (day, count, blankBefore, blankAfter) => {
  const weeks = weeksOfMonth(day);
  expect(weeks).toHaveLength(count);
  expect(weeks[0]!.filter(one => !one)).toHaveLength(blankBefore);
  expect(weeks.at(-1)!.filter(one => !one)).toHaveLength(blankAfter);
});

test('a week crosses the year', () => {
  expect(daysOfWeek('2026-01-02').map(day => day.slice(2))).toEqual([
    '25-12-29',
    '25-12-30',
    '25-12-31',
    '26-01-01',
    '26-01-02',
    '26-01-03',
    '26-01-04',
  ]);
});

// Moves land on the first day of the month or the Monday of the week, not on the same date further
// on. So the 31st of March can go back to February, which has no such day.
test.each([
  ['2024-03-31', 'month', 1, '2024-04-01'],
  ['2024-03-31', 'month', -1, '2024-02-01'],
  ['2024-03-01', 'week', 1, '2024-03-04'],
  ['2024-03-04', 'week', -1, '2024-02-26'],
  ['2025-12-31', 'month', 1, '2026-01-01'],
] as const)('from %s one %s on (%d) is %s', (day, view, by, expected) => {
  expect(moveDay(day, view, by)).toBe(expected);
});

test('the weeks at both ends of a month are read whole', () => {
  // The range starts on the Monday of the week that holds the 1st. It ends six days after the last
  // of the month, here 31 March, which reaches the end of the last week whatever weekday the month
  // closes on.
  expect(daysToFetch('2024-03-15')).toEqual(['2024-02-26', '2024-04-06']);
  expect(daysToFetch('2025-12-31')).toEqual(['2025-12-01', '2026-01-06']);
});

test('a week that began in the month before shows the new month from its first day', () => {
  expect([dayForMonthView('2024-02-02'), dayForMonthView('2024-02-14')]).toEqual([
    '2024-02-01',
    '2024-02-14',
  ]);
});

test('the agenda runs from the chosen day to the end of its month', () => {
  const days = ['2024-03-14', '2024-03-15', '2024-03-15', '2024-03-31', '2024-04-01'];
  const shown = agendaFrom(
    days.map(tarih => entry({ tarih })),
    '2024-03-15',
  );
  expect(shown.map(({ day, entries }) => [day, entries.length])).toEqual([
    ['2024-03-15', 2],
    ['2024-03-31', 1],
  ]);
});

// A usual length of 0 means an all-day entry, whose times are moved up to the next quarter of an
// hour: 10:07 gives 10:15, and 10:30 stays. With a length the start is kept to the minute, and the
// end may pass midnight.
test.each([
  ['10:07', 30, { tumgun: false, bas: '10:07', bit: '10:37' }],
  ['10:07', 0, { tumgun: true, bas: '10:15', bit: '10:15' }],
  ['10:30', 0, { tumgun: true, bas: '10:30', bit: '10:30' }],
  ['23:50', 30, { tumgun: false, bas: '23:50', bit: '00:20' }],
])('a new entry at %s with a usual length of %d', (time, length, expected) => {
  expect(initialTimes(new Date(`2024-03-15T${time}`), length)).toEqual(expected);
});

test('an entry past midnight can be changed without touching its times', () => {
  const record = formValuesOf(entry(), 7n);
  expect(record).toMatchObject({ bas: '23:00', bit: '01:00' });
  // The end reads earlier than the start, yet the length must stay 120 and not turn negative when
  // only the text changes.
  expect(entryLength({ ...record, metin: 'Başka' }, record)).toBe(120);
});

// An end before the start counts as the next day: 60 + 1440 - 1380 = 120. Equal times give 0, not
// a whole day.
test.each([
  ['23:00', '01:00', 120],
  ['10:00', '10:45', 45],
  ['10:00', '10:00', 0],
])('from %s to %s: %s minutes', (bas, bit, length) => expect(entryLength({ bas, bit }, {})).toBe(length));

// An end that the user didn't give follows the start by the old length: 14:00 and 60 minutes make
// 15:00. A given end stays at 15:30 when the start is 13:00, but moves when the start passes it:
// 16:00 and 90 minutes make 17:30. In the last row 01:00 is kept as the time after midnight;
// adding 890 minutes to 23:00 would give 13:50.
test.each([
  ['moved to the afternoon', { bas: '14:00', bit: '11:00' }, 60, false, '15:00'],
  ['moved behind the end that was given', { bas: '16:00', bit: '15:30' }, 90, true, '17:30'],
  ['begun earlier than its given end', { bas: '13:00', bit: '15:30' }, 90, true, '15:30'],
  ['given its end after midnight before its start', { bas: '23:00', bit: '01:00' }, 890, true, '01:00'],
])('an appointment %s', (_, held, length, isEndGiven, end) =>
  expect({ ...held, ...valuesAfterNewStart(held, length, isEndGiven) }.bit).toBe(end),
);

/**
 * One more than 2 to the power of 53, which a number can't hold exactly. If a key were converted
 * to a number on the way, it would be rounded and the comparison would fail. The shared key, two
 * higher, does the same for texts.
 */
const me = 9007199254740993n;
const held = {
  tarih: '2024-03-15',
  bas: '09:00',
  bit: '10:00',
  metin: 'Toplantı',
  paylas: ['9007199254740995'],
  hatirlatmatipi1: 1,
  hatirlatmazamani1: '15',
  hatirlatmazamanicinsi1: 0,
  hatirlatmaprm1: 'kalan@ornek.com',
};
test.each([
  ['new and shared', held, true, { tarih: '2024-03-15', kullanicikeys: [me, me + 2n], _key_sis_takvim: '' }],
  ['changed', held, false, { tarih: undefined, sure: 60, baslangic: 540, _key_sis_takvim: 0 }],
  ['in a calendar', { ...held, _key_sis_takvim: '4' }, true, { kullanicikeys: [], _key_sis_takvim: 4n }],
  ['all day', { ...held, tumgun: true }, true, { baslangic: 0, sure: 0, mod: 2, mod_txt: 'Tüm Gün' }],
  ['with a reminder on the device', held, true, { hatirlatmazamani1: '15', hatirlatmaprm1: '' }],
  [
    'without a reminder',
    { ...held, hatirlatmatipi1: 0, hatirlatmazamanicinsi1: 3 },
    true,
    { hatirlatmazamani1: '', hatirlatmazamanicinsi1: 0 },
  ],
  [
    'repeated',
    { ...held, cogalt: true, tekrarperyodu: '2', tekrarperyoduturu: 1, tekrarsayisi: '3' },
    true,
    { cogalt: true, tekrarperyodu: '2', tekrarperyoduturu: 'hafta', tekrarsayisi: '3' },
  ],
  ['repeated without a count', { ...held, cogalt: true, tekrarperyodu: '2' }, true, { cogalt: undefined }],
])('an entry is sent %s', (_, values, isNew, expected) => {
  // toMatchObject wants an expected undefined property to exist. The two defaults let a property
  // that is left out pass just like one that is set to undefined.
  expect({ tarih: undefined, cogalt: undefined, ...createEntryToSend(values, {}, me, isNew) }).toMatchObject(
    expected,
  );
});

// Spaces, brackets, hyphens and the country code go, and a leading 0 is added if missing. The last
// number has ten digits including its 0, one too few.
test.each([
  ['5329876543', '05329876543'],
  ['0532 987 65 43', '05329876543'],
  ['+90 (506) 987-65-43', '05069876543'],
  ['5129876543', undefined],
  ['0532987654', undefined],
])('a reminder for %s goes to %s', (hatirlatmaprm1, number) => {
  expect(formatReminderNumber(hatirlatmaprm1)).toBe(number);
  const { hatirlatmaprm1: sent } = createEntryToSend(
    { ...held, hatirlatmatipi1: 3, hatirlatmaprm1 },
    {},
    me,
    true,
  );
  // A number that can't be formatted is sent as it was typed, not dropped.
  expect(sent).toBe(number ?? hatirlatmaprm1);
});

/**
 * Only key 7 has a name here. With owners 7, 8 and 5, the user's own key 5 doesn't count and 8 is
 * unknown, so the text gives the number 2 instead of names.
 */
const staff = [{ _key: 7n, gercekadi: 'Pınar Narsöken' }];
test.each<[string, Partial<CalendarEntryRow>, string | undefined]>([
  ['his own', { kullanicikeys: '5' }, undefined],
  ['one that a colleague has, too', { kullanicikeys: '5,7' }, 'Pınar Narsöken'],
  ['one of people whom he may not list', { kullanicikeys: '7,8,5' }, '2 kişi'],
  ['one of a calendar', { kullanicikeys: '', takvimaciklama: 'SAT-Satış ekibi' }, 'Satış ekibi'],
])('whoever deletes %s reads who loses it as well', (_, more, who) => {
  const text = describeOtherOwners(entry(more), 5n, staff);
  expect(who ? text?.endsWith(`: ${who}`) : text === undefined).toBe(true);
});
