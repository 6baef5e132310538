/*
 * Pins down which fiscal period and day a booking gets around the turn of a year, and when a new
 * day is noticed. The period tests pass dates in or freeze the clock; the last one moves a fake
 * clock while a mocked server answers relative to it. Each test starts from a fresh login in
 * period 2.
 */
import { data } from './data';
import { correctClock, dayOf, formatTimeWithSeconds, today } from './days';
import {
  bookingDay,
  canContinueInPeriod,
  findCurrentPeriod,
  formatFiscalPeriod,
  hasPeriodEndedSince,
} from './fiscalPeriod';
import { checkForNewDay, shownDay } from './newDay';
import { webservice } from './webservice';

const books = (donemkodu: number, from: string, to: string, ontanimli = 'f') => ({
  _key: donemkodu,
  donemkodu,
  baslangictarihi: from,
  bitistarihi: to,
  ontanimli,
});
const ALL = [
  books(1, '2025-01-01', '2025-12-31'),
  books(2, '2026-01-01', '2026-12-31'),
  books(3, '2027-01-01', '2027-12-31', 't'),
];

// The session_id matters for the last test: without one, checkForNewDay returns before it asks the
// server.
beforeEach(() => {
  data.setLogoutDefaultObject();
  Object.assign(data, {
    session_id: 'S',
    donem_kodu: 2,
    donem_baslangic_tarihi: '2026-01-01',
    donem_bitis_tarihi: '2026-12-31',
    donemler: ALL,
  });
});

// An undefined period means the login's, here 2. A day outside the period moves to its nearer end:
// 2027-01-04 becomes 2026-12-31.
test.each([
  ['today', undefined, '2026-05-02', '2026-05-02'],
  ['the last day of books that are over', undefined, '2027-01-04', '2026-12-31'],
  ['the first day of books that haven’t begun', 3, '2026-12-29', '2027-01-01'],
  ['within the books that a list shows', 1, '2026-05-02', '2025-12-31'],
])('what is booked is dated: %s', (_, period, now, day) => expect(bookingDay(period, now)).toBe(day));

test('a fiscal period is shown as its year, or as its first and last day', () => {
  expect(ALL.map(formatFiscalPeriod)).toEqual(['2025', '2026', '2027']);
  expect(formatFiscalPeriod(books(4, '2026-07-01', '2027-06-30'))).toBe('01.07.2026 - 30.06.2027');
  expect([findCurrentPeriod(ALL, '2026-12-29'), findCurrentPeriod(ALL, '2028-01-01')]).toEqual([
    ALL[1],
    undefined,
  ]);
});

// The period's last day still belongs to it: chosen on 2026-12-31 it has ended by 2027-01-01, but
// not yet on 2026-12-31 itself.
test.each([
  ['chosen last summer', '2026-07-01', '2027-01-02', true],
  ['on their last day', '2026-12-31', '2027-01-01', true],
  ['chosen on purpose in spring', '2027-03-01', '2027-03-02', false],
  ['not over yet', '2026-07-01', '2026-12-31', false],
])('books that have ended behind their user’s back: %s', (_, chosen, now, ended) =>
  expect(hasPeriodEndedSince(chosen, ALL[1], now)).toBe(ended),
);

// On 2027-01-04 period 2 is over. Work begun in it on 2026-12-30 may move on to 3; begun on
// 2027-01-03 it may not, as 2 had already ended by then.
test.each([
  ['its own books', { period: 2 }, 2, true],
  ['the next ones, when its own had ended behind it', { period: 2, begun: '2026-12-30' }, 3, true],
  ['not those of the year before', { period: 3, begun: '2027-01-02' }, 2, false],
  ['not other books than an accountant has chosen', { period: 2, begun: '2027-01-03' }, 3, false],
  ['not as a change of a stored record', { period: 2 }, 3, false],
])('what was begun goes on in %s', (_, begun, period, goesOn) => {
  jest.useFakeTimers({ now: new Date('2027-01-04T08:00:00') });
  expect(canContinueInPeriod(period, begun)).toBe(goesOn);
  jest.useRealTimers();
});

test('useOnNewDay is called once, and only if the day has begun on the server, too', async () => {
  jest.useFakeTimers({ now: new Date('2026-12-30T23:59:00') });
  let ahead = 0;
  const call = jest.spyOn(webservice, 'call').mockImplementation(async () => {
    const there = new Date(Date.now() + ahead);
    const result = `${dayOf(there)} ${formatTimeWithSeconds(there)}`;
    return ahead === Infinity ? { state: 'unknown' } : { state: 'done', reply: { code: 200, result } };
  });
  // Moves shownDay from the real date, read on import, to the fake 2026-12-30. The watcher is
  // added afterwards, so `told` doesn't contain this change.
  await checkForNewDay({ always: true });
  const told: string[] = [];
  const stop = shownDay.watch(() => told.push(shownDay.get()));
  const at = async (time: string) => {
    jest.setSystemTime(new Date(time));
    await checkForNewDay();
  };
  // Forgets the call made by the first check but keeps the mocked answer.
  call.mockClear();
  await at('2026-12-30T23:59:30');
  expect(call).not.toHaveBeenCalled();
  await at('2026-12-31T00:00:30');
  await at('2026-12-31T00:01:30');
  expect(told).toEqual(['2026-12-31']);
  expect(call).toHaveBeenCalledTimes(1);
  // Somebody sets the phone's clock a day ahead: for the server it is the same day.
  ahead = -24 * 3_600_000;
  // The server still says 2026-12-31 08:00, so today() is corrected back by a day and shownDay
  // keeps its value.
  await at('2027-01-01T08:00:00');
  expect([today(), told.length]).toEqual(['2026-12-31', 1]);
  // And puts it right again.
  ahead = 0;
  // The correction of minus one day is now itself wrong, which makes checkForNewDay ask again
  // although the device's clock is right.
  await at('2026-12-31T08:01:00');
  expect([today(), told.length]).toEqual(['2026-12-31', 1]);
  stop();
  correctClock(undefined);
  jest.restoreAllMocks();
  jest.useRealTimers();
});
