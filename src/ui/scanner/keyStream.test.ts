/*
 * Plays keys with exact times into a key stream and checks which scans and typed texts its
 * listener is told of, and in what order. Most cases are rows for `hear`, which presses the keys
 * part by part, lets the stream's timers run in between and turns the listener's calls into short
 * strings. Most later tests call the stream or its `TypedKeys` directly, for held keys, changes of
 * a whole field, late devices and a scan that moves between streams.
 */
import { KeyStream, TypedKeys } from './keyStream';

// Replaces `performance.now()` too, so key times and the stream's timeouts share one clock that
// moves only when a test advances it.
jest.useFakeTimers();

/** Keys, so many ms apart; "←" is Backspace and "\n" the return key. With 0 they are inserted at once, as some scanners do. */
type Keys = readonly [text: string, ms: number, pauseBefore?: number];
/**
 * 12 ms is within the 50 ms a scanner's key may take; 180 ms is beyond the 100 ms that end a run,
 * so a hand's keys don't add up to a scan.
 */
const [SCANNER, HAND, INSERTED] = [12, 180, 0];
/** Before a hand goes on to the keys, or to the trigger. */
const PAUSE = 500;

/** What was heard: `code` for a scan, `12 + code` behind what a hand has left there, `= 12` and `= 12⏎` for what it has ended. */
async function hear(parts: readonly Keys[]): Promise<string[]> {
  const heard: string[] = [];
  const stream = new KeyStream({
    onTyping() {},
    onTyped: (text, isReturned, _, shortScan) =>
      void heard.push(`= ${text}${isReturned ? '⏎' : ''}${shortScan && ` or ${shortScan}`}`),
    // `unclear` is tested first, as `slice(-0)` would give the whole of `before`. With "122", 1
    // and "40116" this makes "122 + 40116 or 240116".
    onScanned: (code, before, unclear) =>
      void heard.push(
        (before ? `${before} + ${code}` : code) + (unclear ? ` or ${before.slice(-unclear)}${code}` : ''),
      ),
  });
  for (const [text, ms, pause = PAUSE] of parts) {
    // Comes on top of the first key's own time: 200 with `SCANNER` is a gap of 212 ms. The default
    // outlasts the 340 ms after which a scan is finished by its timer.
    await jest.advanceTimersByTimeAsync(pause);
    const keys = text.replace('\n', '');
    if (ms === INSERTED) stream.applyFieldText(stream.text, stream.text + keys, performance.now());
    // Behind an inserted text only the return key is left to press, so "\n" has to be its last
    // character.
    for (const key of ms === INSERTED ? text.slice(keys.length) : text) {
      await jest.advanceTimersByTimeAsync(ms);
      stream.pressKey({ '\n': 'Enter', '←': 'Backspace' }[key] ?? key, performance.now());
    }
  }
  // Lets the timer finish a scan that had no return key. What still stands there afterwards is a
  // hand's, and is reported by the next call.
  await jest.advanceTimersByTimeAsync(PAUSE);
  stream.finishInput();
  return heard;
}

// In "4 + 10042 or 410042" the gap of 212 ms begins a new run but is within 310 ms, so the 4 stays
// an unclear digit. A code with a right check digit rules that out. In "510317", then "12", the 1
// comes after 250 ms and at first joins the scan; the 2, another 180 ms later, shows that it was a
// hand's, and it is taken out again. "17" is a possible short scan only because its return key
// comes within 100 ms.
test.each<[what: string, keys: Keys[], heard: string[]]>([
  ['a scan', [['8690123456785\n', SCANNER]], ['8690123456785']],
  [
    'a scan without a return key, and the next one',
    [
      ['510317', SCANNER],
      ['510317', SCANNER],
    ],
    ['510317', '510317'],
  ],
  [
    'a code that is inserted at once, and one that begins like it',
    [
      ['1004', INSERTED],
      ['10042\n', INSERTED],
    ],
    ['1004', '10042'],
  ],
  // Together they have a right check digit.
  [
    'a quantity, and a label that would make a shop code with it',
    [
      ['18', HAND],
      ['510317\n', SCANNER],
    ],
    ['18 + 510317'],
  ],
  [
    'a quantity, and a code that is inserted',
    [
      ['12', HAND],
      ['PEY-3\n', INSERTED],
    ],
    ['12 + PEY-3'],
  ],
  ['a hand that ends with the return key', [['24\n', HAND]], ['= 24⏎']],
  ['a wrong digit that is taken back', [['5←89', HAND]], ['= 89']],
  ['all digits taken back', [['5←', HAND]], []],
  ['a hand that stops and goes on', [['3', HAND], ['6', HAND]], ['= 36']], // biome-ignore format: a line each
  ['a shop code that is typed by hand', [['8690123456785\n', 110]], ['= 8690123456785⏎']],
  ['a word of a quick hand', [['sip\n', 70]], ['= sip⏎']],
  ['two keys at once', [['12', 5]], ['= 12']],
  ['a shelf of two digits', [['17\n', SCANNER]], ['= 17⏎ or 17']],
  ['a quantity, and a shelf of two digits', [['3', HAND], ['17\n', SCANNER]], ['= 317⏎ or 17']], // biome-ignore format: a line each
  ['a company’s code with a blank in it', [['K 42\n', SCANNER]], ['K 42']],
  [
    'a scanner that is held up twice',
    [
      ['51031', SCANNER],
      ['724', SCANNER, 250],
      ['0517\n', SCANNER, 250],
    ],
    ['510317240517'],
  ],
  [
    'a quantity that is typed at once behind a code without a return key',
    [
      ['510317', SCANNER],
      ['12', HAND, 70],
    ],
    ['510317', '= 12'],
  ],
  [
    'a quantity, and a quick hand at the trigger',
    [
      ['4', HAND],
      ['10042\n', SCANNER, 200],
    ],
    ['4 + 10042 or 410042'],
  ],
  [
    'a quantity, and a quick hand at the trigger for a shop code',
    [
      ['4', HAND],
      ['8690123456789\n', SCANNER, 200],
    ],
    ['4 + 8690123456789'],
  ],
  [
    'a quantity, and a scanner that is held up after its first key',
    [
      ['12', HAND],
      ['2', SCANNER],
      ['40116\n', SCANNER, 200],
    ],
    ['122 + 40116 or 240116'],
  ],
])('%s', async (_, keys, heard) => {
  expect(await hear(keys)).toEqual(heard);
});

// Pause and key time together stay between 100 and 310 ms: 288 + 12 is 300, and so is 255 + 45.
test.each([
  ['8690123456789', '', SCANNER, 130],
  ['8690123456789', '', 45, 255],
  ['8690123456789', '\n', 45, 100],
  ['8690123456789', '\n', SCANNER, 288],
  ['PEY-2026-3', '\n', SCANNER, 200],
])(
  'a scanner that is held up gives the whole code, wherever that is (%s, %j, %i, %i)',
  async (code, end, ms, pause) => {
    // Each split takes its own way: one key before the gap is claimed by the check digit or as a
    // letter, two by their speed, and three or more are already a scan that goes on.
    for (let at = 1; at < code.length; at++) {
      const parts: Keys[] = [[code.slice(0, at), ms], [code.slice(at) + end, ms, pause]]; // biome-ignore format: a line
      expect([at, ...(await hear(parts))]).toEqual([at, code]);
    }
  },
);

test('digits of a lot belong to it if a scanner has typed them: only a single one can be a quantity', async () => {
  // Two digits 12 ms apart are within the 50 ms that prove a scanner; a single one has no such
  // time to measure.
  const read = (at: number) =>
    hear([['240116'.slice(0, at), SCANNER], [`${'240116'.slice(at)}\n`, SCANNER, 200]]); // biome-ignore format: a line
  expect([await read(1), await read(2), await read(3)]).toEqual([
    ['2 + 40116 or 240116'],
    ['240116'],
    ['240116'],
  ]);
});

test('an amount that a quick hand types in two parts is no code', () => {
  const keys = new TypedKeys();
  // The times are 0, 40, 80, 270 and 310. The first three pass for a scan, which the 4 continues
  // after 190 ms, but the count of keys starts anew there and reaches only 2 of the 5 needed.
  for (const [at, key] of [...'12345'].entries()) keys.addText(key, at * 40 + (at > 2 ? 150 : 0));
  expect(keys.surelyScannedCode(600)).toBe('');
});

test('a key that is held down repeats itself as fast as a scanner, and is a hand’s', () => {
  const onScanned = jest.fn();
  const onTyped = jest.fn();
  const stream = new KeyStream({ onTyping() {}, onTyped, onScanned });
  // Unheld, five keys in 120 ms would be a scan. Each repeat begins a new run instead, so the last
  // run is one key long.
  for (let at = 0; at < 5; at++) stream.pressKey('0', at * 30, at > 0);
  stream.pressKey('Enter', 160);
  expect([onTyped.mock.calls, onScanned.mock.calls]).toEqual([[['00000', true, [], '']], []]);
});

test('a device that is still busy with the first keys tells late of the others: they belong to the same scan', async () => {
  const onScanned = jest.fn();
  const stream = new KeyStream({ onTyping() {}, onTyped() {}, onScanned });
  let shown = '';
  for (const key of '240517') {
    stream.applyFieldText(shown, shown + key, performance.now());
    shown += key;
    // It draws for so long before it hears the next one.
    await jest.advanceTimersByTimeAsync(160);
    // Moves the run's times on by the same 160 ms, so the next key follows after 0 ms. Otherwise
    // each gap would exceed 100 ms and look like a hand's.
    stream.addDrawingTime(160);
  }
  stream.pressKey('Enter', performance.now());
  expect(onScanned).toHaveBeenCalledWith('240517', '', 0);
});

test('a device that still shows the code before tells of it with the first key of the next one', () => {
  const onScanned = jest.fn();
  const stream = new KeyStream({ onTyping() {}, onTyped() {}, onScanned });
  stream.applyFieldText('', '10042', 0);
  // Empties the text but keeps "10042" as what the field shows, so "100425" adds just the 5. That
  // holds for 150 ms after the change, and the clock stands still here.
  stream.pressKey('Enter', 1);
  for (const [at, text] of ['100425', '1004251', '10042510', '100425103'].entries())
    stream.applyFieldText('', text, 2 + at);
  stream.pressKey('Enter', 8);
  expect(onScanned.mock.calls).toEqual([['10042', '', 0], ['5103', '', 0]]); // biome-ignore format: a line
});

test('a code that is inserted behind a quantity keeps its first digits, also where they are the same', async () => {
  const onScanned = jest.fn();
  const stream = new KeyStream({ onTyping() {}, onTyped() {}, onScanned });
  // The quantity is shown where it counts, and not in this field.
  stream.applyFieldText('', '2', 0);
  // After more than 150 ms the empty given text counts as shown. If "2" still did, the code would
  // lose its first digit as already typed.
  await jest.advanceTimersByTimeAsync(1500);
  stream.applyFieldText('', '2000042000066', 1500);
  stream.pressKey('Enter', 1501);
  expect(onScanned.mock.calls).toEqual([['2000042000066', '2', 0]]);
});

test('a code that is scanned over a number that begins like it is whole', () => {
  const keys = new TypedKeys('510', true);
  for (const [at, text] of ['5', '51', '510', '5103', '51031', '510317'].entries())
    keys.applyFieldText(at ? text.slice(0, -1) : '510', text, at * 10);
  // With no time for the return key, the answer rests on the number of keys: six, where five are
  // needed. The selected "510" is replaced by the first "5", not shortened to it.
  expect([keys.surelyScannedCode(Number.NaN), keys.typedByHand]).toEqual(['510317', '']);
});

test('a code that is mended in its middle is no scan, also behind another one', () => {
  const onScanned = jest.fn();
  const stream = new KeyStream({ onTyping() {}, onTyped() {}, onScanned });
  for (const key of ['1', '0', '0', 'Enter']) stream.pressKey(key, 0);
  for (const [at, key] of [...'869912345'].entries()) stream.pressKey(key, 1000 + at * 200);
  // A change by one key replaces the text without starting a run. Taken as inserted at once, the
  // nine characters would pass for a scan.
  stream.applyFieldText('869912345', '86912345', 3000);
  stream.applyFieldText('86912345', '869012345', 3200);
  stream.leaveField();
  expect(onScanned.mock.calls).toEqual([['100', '', 0]]);
});

test('a code without a return key that began before its place was there, or goes on to the next one, is read once, and there', async () => {
  const heard: string[] = [];
  const streams = ['early', 'first', 'next'].map(
    name =>
      new KeyStream({ onTyping() {}, onTyped() {}, onScanned: code => void heard.push(`${name} ${code}`) }),
  );
  const [early, first, next] = streams as [KeyStream, KeyStream, KeyStream];
  for (const key of '510') early.pressKey(key, performance.now());
  // Stops the early stream's timer and takes its keys with their times, so "317" continues the
  // same run and nothing is read twice.
  first.continueFrom(early);
  for (const key of '317') first.pressKey(key, performance.now());
  // The page is busy with what comes to the front.
  await jest.advanceTimersByTimeAsync(150);
  // 150 ms is a pause, but "510317" is already a scan whose 340 ms aren't over, so it can still
  // move. The next stream starts its own timer, which reports it.
  first.handOverUnfinishedScan(() => next);
  await jest.advanceTimersByTimeAsync(1000);
  expect(heard).toEqual(['next 510317']);
});
