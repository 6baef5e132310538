/*
 * Checks the core helpers for days, numbers, JSON, keys, Turkish text, translation and the info
 * bar, largely as tables of input and expected result. Tests that depend on time run on Jest's
 * fake timers and return to real ones at the end. The login test goes through `userRecord` with a
 * mocked `webservice.call`, so it covers loading and the comparison of names together. `data` and
 * `infoPanel` keep their state between tests.
 */
import { userRecord } from './backgroundData';
import { data, isStoredByUser } from './data';
import {
  addDays,
  correctClock,
  currentTime,
  daysBetween,
  formatDay,
  formatTime,
  parseDay,
  today,
} from './days';
import { infoPanel, showWhileSending } from './infoPanel';
import { deepCopy, parseJson, toJson } from './json';
import { sameKey } from './keys';
import { formatNumber, parseNumber } from './numbers';
import { isValidEmailFormat, normalizeForSearch, turkishToUpperCase } from './text';
import { translate } from './translate';
import { webservice } from './webservice';

// The order of the days doesn't matter. February 2024 has 29 days, so the 27th to 3 March is 2 + 3
// = 5.
test.each([
  ['2024-02-27', '2024-03-03', 5],
  ['2024-03-03', '2024-02-27', 5],
  ['2024-03-30', '2024-04-01', 2],
  ['2024-03-30', '2024-03-30', 0],
  ['', '2024-04-01', undefined],
])('from %s to %s: %s days', (from, to, nights) => expect(daysBetween(from, to)).toBe(nights));

// The key is above 2^53 - 1, where a plain number would be rounded, so a changed last digit has to
// make `sameKey` fail. A key as text equals the same bigint, and 0 equals a missing key.
test('64-bit keys survive reading, copying and writing to the last digit', () => {
  const text = '{"_key":9223365439785136625,"code":200,"oran":18.123456789012345678}';
  const read = parseJson(text) as { _key: bigint; code: number };
  expect(read.code).toBe(200);
  expect(toJson(deepCopy(read))).toContain('"_key":9223365439785136625');
  expect(sameKey(read._key, '9223365439785136625')).toBe(true);
  expect(sameKey(read._key, 9223365439785136626n)).toBe(false);
  expect(sameKey(0, undefined)).toBe(true);
});

// 9007199254740991 is the largest safe integer and stays a number; 9007199254740993 can't be held
// exactly and becomes a bigint. Digits inside a text must stay, even after an escaped quote or
// beside brackets that look like JSON.
test('only long integers become bigints, wherever they stand and whatever texts look like', () => {
  const long = 9223365439785136625n;
  const cases: [text: string, value: unknown][] = [
    ['{"a": 9223365439785136625, "b":[{"c":-9223365439785136625}]}', { a: long, b: [{ c: -long }] }],
    ['{"a":[9223365439785136625,1],"_key":9223365439785136625}', { a: [long, 1], _key: long }],
    ['[[9223365439785136625,"Adet"],[ -9223365439785136625 ]]', [[long, 'Adet'], [-long]]],
    ['{"a":"x],[9223365439785136625,","b":9223365439785136625}', { a: 'x],[9223365439785136625,', b: long }],
    ['{"a b ":9223365439785136625}', { 'a b ': long }],
    ['9223365439785136625', long],
    ['{"a":9007199254740991,"b":9007199254740993}', { a: 9007199254740991, b: 9007199254740993n }],
    ['{"a":1234567890123456.5,"b":1e3}', { a: 1234567890123456.5, b: 1000 }],
    [
      String.raw`{"a":"x\":9223365439785136625,","b":":9223365439785136625"}`,
      { a: 'x":9223365439785136625,', b: ':9223365439785136625' },
    ],
    [
      String.raw`{"a":"\u007f9223365439785136625","_key":9223365439785136625}`,
      { a: '\x7f9223365439785136625', _key: long },
    ],
  ];
  for (const [text, value] of cases) expect(parseJson(text)).toEqual(value);
  expect(() => parseJson('<html>')).toThrow();
  expect(() => parseJson('{"a":9223365439785136625')).toThrow();
});

// The result is text, not a number. With two kinds of separator the last one marks the decimals; a
// point that occurs twice only groups, so `1.234.567` is 1234567.
test.each([
  ['12,5', '12.5'],
  ['1.234,56', '1234.56'],
  ['1,234.56', '1234.56'],
  ['1.234.567', '1234567'],
  [' 1 234,5 ', '1234.5'],
  ['-0,05', '-0.05'],
  [',5', '0.5'],
  ['12a', undefined],
  ['', undefined],
])('a typed %s is the number %s', (typed, number) => expect(parseNumber(typed)).toBe(number));

// -0.001 rounds to zero and must lose its minus sign. The value with ten decimals has 20 digits,
// more than a number can hold, so it has to be formatted from its text.
test.each([
  ['1234567.891', 2, '1 234 567,89'],
  ['-123.4', 2, '-123,40'],
  ['-0.001', 2, '0,00'],
  ['9999999999.9999999999', 10, '9 999 999 999,9999999999'],
  ['yok', 2, ''],
])('%s with %s decimals reads %s', (value, decimals, text) =>
  expect(formatNumber(value, decimals)).toBe(text),
);

test.each([
  ['1.3.2026', '2026-03-01'],
  ['01/03/26', '2026-03-01'],
  ['01032026', '2026-03-01'],
  ['31.02.2026', undefined],
  ['14.02.85', '1985-02-14'],
  ['14.02.60', '2060-02-14'],
])('a typed %s is the day %s', (typed, day) => expect(parseDay(typed)).toBe(day));

test('with onlyPast a year of two digits gives no future day', () => {
  expect(parseDay('14.02.60', { onlyPast: true })).toBe('1960-02-14');
  expect(parseDay('14.02.2060', { onlyPast: true })).toBe('2060-02-14');
});

// Clocks in much of Europe skip an hour on 29 March 2026, between the two days; that mustn't shift
// the result.
test('days have no time zone', () => {
  expect(addDays('2026-03-28', 2)).toBe('2026-03-30');
  expect(formatDay('2026-03-01 00:00:00')).toBe('01.03.2026');
  expect(formatDay('0000-00-00 00:00:00')).toBe('');
});

test('Turkish letters', () => {
  expect(turkishToUpperCase('ışık istanbul')).toBe('IŞIK İSTANBUL');
  expect(turkishToUpperCase('istanbul', 'firstletter')).toBe('İstanbul');
  expect(normalizeForSearch('IĞDIR')).toBe(normalizeForSearch('ığdır'));
});

// Each case gives the typed name, the user found, and the spellings under which a stored record
// counts as his. `ali` and `ALİ` are equal in Turkish capitals, so an exact match must win there.
test.each([
  ['SATIS', 'satis', ['satis', 'SATİS']],
  ['satis ', 'satis', ['satis', 'SATİS']],
  // Two users whose names differ only in the dot.
  ['ALİ', 'ALİ', ['ALİ']],
  ['ali', 'ali', ['ali']],
])('who logs in as "%s" is %s, and has stored the records of %s', async (typed, name, storedBy) => {
  const names = ['satis', 'ali', 'ALİ'];
  const users = names.map((kullaniciadi, at) => ({ _key: at + 1, kullaniciadi }));
  const reply = { code: 200, result: users as any };
  jest.spyOn(webservice, 'call').mockResolvedValueOnce({ state: 'done', reply });
  data.datalogin.user_name = typed;
  // A new login number changes `loginAndPeriodId`; without it `ensureLoaded` would return the
  // promise of the case before and not ask the mock.
  data.loginNumber++;
  await userRecord.ensureLoaded();
  expect(data.kullaniciDict?.kullaniciadi).toBe(name);
  const isHis = (ekleyenkullaniciadi: string) => isStoredByUser({ ekleyenkullaniciadi });
  expect([...names, 'SATİS'].filter(isHis)).toEqual(storedBy);
});

// Commas separate several addresses, and one bad one spoils the whole text. The 10,000 characters
// of the last case would hang a pattern that backtracks heavily.
test.each([
  ['ali@firma.com.tr', true],
  ['ali@firma.info, veli@firma.online', true],
  ['ali@firma', false],
  ['ali@firma.com, veli', false],
  [`${'a.'.repeat(5000)}@`, false],
])('mail addresses: %.30s', (text, valid) => expect(isValidEmailFormat(text)).toBe(valid));

// `r` fills the places and `d` names text to remove. Plain objects inherit `constructor`, so a
// simple dictionary lookup would return a function.
test('values replace "%s" in order, and a "%s" within a value stays', () => {
  expect(translate._('%s ile %s <b>', { r: ['%s', 'B'], d: ['<b>'] })).toBe('%s ile B');
  expect(translate._('constructor')).toBe('constructor');
});

test('today comes from the server if the device’s clock is wrong by more than half a day, not for another time zone', () => {
  jest.useFakeTimers({ now: new Date('2015-01-01T10:00:00') });
  correctClock('2026-12-24 09:30:00');
  expect([today(), formatTime(currentTime())]).toEqual(['2026-12-24', '09:30']);
  jest.setSystemTime(new Date('2026-12-24T23:30:00'));
  // The server is two hours ahead here, less than half a day, so the device's own day stays.
  correctClock('2026-12-25 01:30:00');
  expect(today()).toBe('2026-12-24');
  correctClock(undefined);
  expect(today()).toBe('2026-12-24');
  jest.useRealTimers();
});

test('the text of a slow call comes back to the info bar when another message has disappeared', async () => {
  jest.useFakeTimers();
  let answer = () => {};
  const sent = showWhileSending(new Promise<void>(resolve => (answer = resolve)), 'Satırlar ekleniyor ...');
  await jest.advanceTimersByTimeAsync(600);
  infoPanel.updatePanel('Bağlantı Tekrar Kuruluyor...', 'Warning');
  infoPanel.removeMessage('Bağlantı Tekrar Kuruluyor...');
  expect(infoPanel.msg).toBe('Satırlar ekleniyor ...');
  answer();
  await sent;
  expect(infoPanel.msg).toBe('');
  jest.useRealTimers();
});

test('messages leave the info bar after a while, warnings when another screen is shown', () => {
  jest.useFakeTimers();
  infoPanel.updatePanel('Kaydedildi', 'Success');
  jest.advanceTimersByTime(9000);
  expect(infoPanel.msg).toBe('');
  // A screen change right after the warning leaves it, and one a minute later removes it. Time
  // alone doesn't, unlike with the success message.
  infoPanel.updatePanel('Kayıt bulunamadı', 'Warning');
  infoPanel.onScreenChanged();
  // Said while its screen closed.
  expect(infoPanel.msg).toBe('Kayıt bulunamadı');
  jest.advanceTimersByTime(60_000);
  expect(infoPanel.msg).toBe('Kayıt bulunamadı');
  infoPanel.onScreenChanged();
  expect(infoPanel.msg).toBe('');
  expect(infoPanel.state.get().logList.at(-1)!.msg).toContain('Kayıt bulunamadı');
  jest.useRealTimers();
});
