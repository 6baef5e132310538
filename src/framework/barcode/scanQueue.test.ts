import { connection } from '@/core/connection';
import { data } from '@/core/data';
import { webservice } from '@/core/webservice';
import { createScanEntry, DEFAULT_MODES } from './scanModes';
import { ScanQueue } from './scanQueue';

jest.useFakeTimers();
const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms));

test('200 codes at five a second reach a server that takes 300 ms: all, once, in order', async () => {
  const taken: string[] = [];
  let open = 0;
  const queue = new ScanQueue(async (_kind, [entry]) => {
    open++;
    expect(open).toBe(1);
    await wait(300);
    taken.push(entry!.no!);
    open--;
    return true;
  });
  const codes = Array.from({ length: 200 }, (_, i) => `869${i % 150}`);
  for (const no of codes) {
    queue.add('multi_barcode', { no });
    await jest.advanceTimersByTimeAsync(200);
  }
  await jest.advanceTimersByTimeAsync(60_000);
  await queue.waitUntilSent();
  expect(taken).toEqual(codes);
  expect(queue.codes.get()).toEqual([]);
});

test('a failed code stays with its quantity while the others go on, and can be sent again', async () => {
  const sent: string[] = [];
  let known = false;
  const queue = new ScanQueue(async (_kind, [entry]) => {
    sent.push(entry!.no!);
    if (entry!.no === 'c') throw new Error('broken');
    return entry!.no !== 'b' || known || 'Kod bulunamadı.';
  });
  for (const no of ['a', 'b', 'c', 'd']) queue.add('multi_barcode', { no, miktar: '3' });
  await queue.waitUntilSent();
  expect(queue.failedCodes).toMatchObject([
    { entry: { no: 'b', miktar: '3' }, reason: 'Kod bulunamadı.' },
    { entry: { no: 'c', miktar: '3' } },
  ]);
  known = true;
  queue.retry(queue.failedCodes[0]!.id);
  queue.remove(queue.failedCodes.at(-1)!.id);
  await queue.waitUntilSent();
  expect(queue.codes.get()).toEqual([]);
  expect(sent).toEqual(['a', 'b', 'c', 'd', 'b']);
});

test('once the user has removed a code that wasn’t found, only he knows whether a number is for the product on the screen', async () => {
  const queue = new ScanQueue(async (_kind, [entry]) => {
    if (entry!.no === '???') return 'Kod bulunamadı.';
    if (!entry!.corrects) queue.writeLog({ name: 'Bardak', code: entry!.no, amount: '1', of: 7 as never });
    return true;
  });
  queue.add('multi_barcode', { no: 'glass' });
  queue.add('multi_barcode', { no: '???' });
  await queue.waitUntilSent();
  queue.remove(queue.failedCodes[0]!.id);
  expect([queue.lastScan?.name, queue.lastCodeState]).toEqual(['Bardak', 'removed']);
});

test('what was refused as a barcode or a serial is made good by the same code read as a lot, one by one', async () => {
  const queue = new ScanQueue(async (_kind, [entry]) => entry!.turu === 'L');
  const read = async (key: string, text: string) => {
    const mode = DEFAULT_MODES.find(one => one.key === key)!;
    queue.add(mode.codeKind, createScanEntry(mode, text, '')!);
    await queue.waitUntilSent();
    return queue.failedCodes.map(({ entry }) => entry.no);
  };
  await read('123B', 'PEY-3');
  await read('123S', 'PEY-3');
  expect(await read('123B', 'PEY-4')).toEqual(['PEY-3', 'PEY-3', 'PEY-4']);
  expect(await read('123L', 'PEY-3')).toEqual(['PEY-3', 'PEY-4']);
  expect(await read('123L', 'PEY-3')).toEqual(['PEY-4']);
  // Two of them are missing.
  expect(await read('123B', 'PEY-4')).toEqual(['PEY-4', 'PEY-4']);
});

test('all that failed goes out again at once, but for what only a person can decide', async () => {
  const sent: string[] = [];
  let isDown = true;
  const queue = new ScanQueue(async (_kind, [entry]) => {
    sent.push(`${entry!.miktar} ${entry!.no}`);
    return !isDown || { reason: 'Olmadı.', unsure: entry!.no === 'b' };
  });
  queue.add('multi_barcode', { no: '240116', miktar: '240115' });
  for (const no of ['a', 'b', 'c']) queue.add('multi_barcode', { no, miktar: '3' });
  await queue.waitUntilSent();
  isDown = false;
  queue.retryAll();
  await queue.waitUntilSent();
  expect(sent).toEqual(['3 a', '3 b', '3 c', '3 a', '3 c']);
  expect(queue.failedCodes).toMatchObject([{ asks: true }, { unsure: true }]);
  // Said to be right, it is usual from now on.
  queue.retry(queue.failedCodes[0]!.id);
  queue.add('multi_barcode', { no: 'd', miktar: '200000' });
  await queue.waitUntilSent();
  expect(sent.slice(-2)).toEqual(['240115 240116', '200000 d']);
});

test('what was refused only because the login was gone goes out by itself with the next one', async () => {
  let tries = 0;
  const queue = new ScanQueue(async () => ++tries > 1 || { reason: 'Oturum kapandı.', isLoginLost: true });
  queue.add('multi_barcode', { no: 'a' });
  await queue.waitUntilSent();
  connection.change({ missingCredential: 'password' });
  expect(tries).toBe(1);
  data.reloginNumber++;
  connection.change({ missingCredential: undefined });
  await queue.waitUntilSent();
  expect(queue.codes.get()).toEqual([]);
});

test.each<[when: string, isBack: (queue: ScanQueue) => unknown]>([
  ['there is a connection', () => jest.advanceTimersByTimeAsync(4000)],
  ['a save wants it', queue => queue.waitUntilSent()],
])('what never got there goes by itself when %s, in order', async (_, isBack) => {
  data.session_id = 'in';
  const ping = jest.spyOn(webservice, 'pingWs').mockResolvedValue();
  connection.change({ connectionLostFlag: true });
  let isDown = true;
  const taken: string[] = [];
  const queue = new ScanQueue(async (_kind, [entry]) => {
    if (!isDown) taken.push(entry!.no!);
    return !isDown || { unsent: true };
  });
  for (const no of ['a', 'b']) queue.add('multi_barcode', { no });
  await jest.advanceTimersByTimeAsync(60_000);
  expect(queue.failedCodes).toHaveLength(2);
  isDown = false;
  ping.mockImplementation(async () => connection.change({ connectionLostFlag: false }));
  await isBack(queue);
  await queue.waitUntilSent();
  expect(taken).toEqual(['a', 'b']);
  ping.mockRestore();
});

test.each([
  ['123B', ' 869 ', '2.5', 'K7', { no: '869', miktar: '2.5', kareBarkod: 'K7' }],
  ['123B', '869', '', '', { no: '869', kareBarkod: '' }],
  ['123B', '2,5 8690000000017', '', '', { no: '8690000000017', miktar: '2.5', kareBarkod: '' }],
  // Codes of a company's own.
  ['123B', '6201 2RS', '', '', { no: '6201 2RS', kareBarkod: '' }],
  ['123B', '24 0115', '', '', { no: '24 0115', kareBarkod: '' }],
  ['123B', '3 869', '', 'K7', { no: '3 869', kareBarkod: 'K7' }],
  ['123S', 'S1', '5', '', { no: 'S1', turu: 'S' }],
  ['123L', 'L1', '5', '', { no: 'L1', miktar: '5', turu: 'L' }],
  ['123L', '240115', '1', '', { no: '240115', miktar: '1', turu: 'L' }],
  ['123L', '24 117', '1', '', { no: '24 117', miktar: '1', turu: 'L' }],
  ['123KOB', 'X', '5', '', { no: 'X' }],
  ['123B', '   ', '5', '', undefined],
])('mode %s sends %j × %j', (key, code, quantity, definition, entry) => {
  expect(createScanEntry(DEFAULT_MODES.find(mode => mode.key === key)!, code, quantity, definition)).toEqual(
    entry,
  );
});
