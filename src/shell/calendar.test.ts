/*
 * Checks when a reminder falls due, how it reads and which entries the badge counts, with one
 * standard entry that each case changes in a few fields. The times are passed in, so no result
 * depends on the real clock.
 */
import { countUnfinished, findDueReminders, formatReminder, type Reminder } from './calendar';

/**
 * Unchanged, it starts at 600 (10:00), ends at 645 (10:45) and falls due 15 minutes ahead, at
 * 9:45.
 */
const entry = (change: Partial<Reminder> = {}): Reminder => ({
  _key: 9223365439785130001n,
  tarih: '2026-03-05',
  baslangic: 600,
  sure: 45,
  metin: 'Toplantı',
  _key_sis_kullanicilar: [7],
  hatirlatmatipi1: 1,
  hatirlatmatarihsaat1: '2026-03-05',
  hatirlatmazamani1: 15,
  hatirlatmazamanicinsi1: 0,
  ...change,
});
const at = (time: string) => new Date(`2026-03-05T${time}`);

// Each row gives the change, the last check, the present time and the expected count. A due time
// equal to the last check is left out, one equal to now is included. For the evening before, 10 -
// 30 gives minute -20, which `Date` turns into 23:40 of the previous day.
test.each([
  ['in the pass of its minute', {}, '09:44:30', '09:45:30', 1],
  ['once only', {}, '09:45:30', '09:46:30', 0],
  ['in the next pass when one came late', {}, '09:43:59', '09:46:01', 1],
  ['hours before', { hatirlatmazamani1: 2, hatirlatmazamanicinsi1: 1 }, '07:59:10', '08:00:10', 1],
  [
    'at the start, on the day that the server names',
    { hatirlatmazamanicinsi1: 2 },
    '09:59:10',
    '10:00:10',
    1,
  ],
  [
    'the evening before',
    { tarih: '2026-03-06', baslangic: 10, hatirlatmazamani1: 30 },
    '23:39:10',
    '23:40:10',
    1,
  ],
  ['of what fell due while the app was closed', {}, '08:00', '20:00', 1],
  ['not for another day', { tarih: '2026-03-06' }, '09:44:30', '09:45:30', 0],
  ['not for another user', { _key_sis_kullanicilar: [8] }, '09:44:30', '09:45:30', 0],
  ['not when no reminder is wanted', { hatirlatmatipi1: 0 }, '09:44:30', '09:45:30', 0],
])('reminds %s', (_, change, last, now, count) => {
  // The user is the text '7' while the entry holds the number 7, so keys must match across types.
  expect(findDueReminders([entry(change)], '7', at(last), at(now))).toHaveLength(count);
});

test('the text names day, start and end', () => {
  expect(formatReminder(entry({ baslangic: 545 }))).toBe(
    '05.03.2026\u00a0\u00a0\u00a0\u00a09:05-9:50\n\nToplantı',
  );
});

// 540 + 60 ends at 600, and at 10:00 that is no longer later than now, so the entry is over.
test.each([
  ['still running', { baslangic: 540, sure: 60 }, '09:59', 1],
  ['over', { baslangic: 540, sure: 60 }, '10:00', 0],
  ['all day', { baslangic: 0, sure: 0 }, '23:59', 1],
  ['another day', { tarih: '2026-03-06' }, '08:00', 0],
])('the badge counts an entry that is %s', (_, change, time, count) => {
  expect(countUnfinished([entry(change)], at(time))).toBe(count);
});
