import { infoPanel } from '@/core/infoPanel';
import { createQueuedQuantity, QUANTITY_KIND } from './queuedQuantity';
import { ScanQueue } from './scanQueue';

/**
 * Goods that are in hand once their code has been read; "?" is none. `book` puts them where they belong, where `stored` has
 * their quantities.
 */
function hand() {
  const stored: Record<string, string> = {};
  const all: { no: string; many: string }[] = [];
  let answer = () => {};
  let booking: Promise<void> | undefined;
  const queue: ScanQueue = new ScanQueue(async (kind, [entry]) => {
    if (kind === QUANTITY_KIND) {
      await booking;
      return counted.applyQueuedQuantity(entry!);
    }
    if (entry!.corrects) {
      stored[entry!.corrects.name] = entry!.miktar!;
      return true;
    }
    await new Promise<void>(done => (answer = done));
    if (entry!.no === '?') return 'Barkod bulunamadı';
    all.unshift({ no: entry!.no!, many: entry!.miktar ?? '1' });
    return true;
  });
  const counted = createQueuedQuantity(queue, {
    findProduct: () => {
      const [goods] = all;
      return (
        goods && {
          name: goods.no,
          state: 'inHand',
          setQuantity: many => {
            const before = goods.many;
            goods.many = many;
            return () => (goods.many = before);
          },
          findLabel: () => undefined,
        }
      );
    },
  });
  const scan = (no: string) => queue.add('barkod', { no });
  const turn = () => new Promise(done => setTimeout(done));
  const come = () =>
    turn()
      .then(() => answer())
      .then(turn);
  const book = (takes: Promise<void>) => {
    booking = takes.then(() => {
      booking = undefined;
      const { no, many } = all.shift()!;
      stored[no] = many;
      // Serials can't be corrected.
      queue.writeLog({ name: no, amount: many, of: no === 'serial' ? undefined : 1 });
    });
  };
  return { all, stored, queue, counted, scan, come, turn, book };
}

test('a number waits for the goods behind whose scan it was typed', async () => {
  const { all, counted, scan, come, turn } = hand();
  scan('a');
  counted.setLastQuantity('12');
  scan('b');
  await come();
  await come();
  const takeBack = counted.setLastQuantity('5');
  await turn();
  // biome-ignore format: a pair
  expect(all).toEqual([{ no: 'b', many: '5' }, { no: 'a', many: '12' }]);
  takeBack();
  expect(all[0]).toEqual({ no: 'b', many: '1' });
});

test('a number behind a code that nobody knows changes no other goods, and stays with that code', async () => {
  const { all, queue, counted, scan, come } = hand();
  scan('a');
  await come();
  scan('?');
  counted.setLastQuantity('24');
  await come();
  expect([all, queue.failedCodes.map(({ entry }) => entry)]).toEqual([
    [{ no: 'a', many: '1' }],
    [{ no: '?', miktar: '24' }],
  ]);
});

test('a number behind a code that may be stored isn’t dropped without a word', async () => {
  const told = jest.spyOn(infoPanel, 'updatePanel');
  const queue: ScanQueue = new ScanQueue(async () => ({ reason: 'Yanıt gelmedi.', unsure: true }));
  const typed = createQueuedQuantity(queue, { findProduct: () => undefined });
  queue.add('barkod', { no: 'a' });
  await queue.waitUntilSent();
  typed.setLastQuantity('24');
  expect(told).toHaveBeenCalledWith('Ürünü okunamadı, miktarı yazılmadı.', 'Warning');
});

test('a number that was taken back while its goods were being read counts for none', async () => {
  const { all, counted, scan, come } = hand();
  scan('a');
  counted.setLastQuantity('12')();
  await come();
  expect(all).toEqual([{ no: 'a', many: '1' }]);
});

test.each([true, false])(
  'a number whose goods are where they belong by its turn is theirs, also if others were read: %s',
  async isRead => {
    const { all, stored, queue, counted, scan, come, turn, book } = hand();
    scan('a');
    await come();
    let end = () => {};
    book(new Promise(done => (end = done)));
    queue.add(QUANTITY_KIND, { no: '240', behind: queue.lastScanId });
    if (isRead) scan('b');
    end();
    await turn();
    if (isRead) await come();
    expect([all, stored, queue.nextQuantity.value.get()]).toEqual([
      isRead ? [{ no: 'b', many: '1' }] : [],
      { a: '240' },
      '',
    ]);
    expect(counted.lastCodeState).toBe(isRead ? 'inHand' : 'open');
  },
);

test('a number that its goods can’t have any more is named', async () => {
  const { stored, queue, scan, come, turn, book } = hand();
  scan('serial');
  await come();
  book(Promise.resolve());
  queue.add(QUANTITY_KIND, { no: '5', behind: queue.lastScanId });
  await turn();
  expect([stored, queue.failedCodes]).toMatchObject([
    { serial: '1' },
    [{ entry: { no: '5' }, reason: 'Son okutulanın miktarı değiştirilemez.' }],
  ]);
});
