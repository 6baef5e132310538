import { createQueuedQuantity, QUANTITY_KIND } from './queuedQuantity';
import { ScanQueue } from './scanQueue';

/** Goods that are in hand once their code has been read; "?" is none. `book` puts them where they belong. */
function hand() {
  const all: { no: string; many: string }[] = [];
  let answer = () => {};
  let booking: Promise<void> | undefined;
  const queue: ScanQueue = new ScanQueue(async (kind, [entry]) => {
    if (kind === QUANTITY_KIND) {
      await booking;
      return counted.applyQueuedQuantity(entry!);
    }
    await new Promise<void>(done => (answer = done));
    if (entry!.no === '?') return 'Barkod bulunamadı';
    all.unshift({ no: entry!.no!, many: '1' });
    return true;
  });
  const counted = createQueuedQuantity(
    queue,
    () => all.length > 0,
    many => {
      if (booking) return 'Ekleniyor';
      all[0]!.many = many || '1';
      return true;
    },
  );
  const scan = (no: string) => queue.add('barkod', { no });
  const turn = () => new Promise(done => setTimeout(done));
  const come = () =>
    turn()
      .then(() => answer())
      .then(turn);
  const book = (takes?: Promise<void>) => {
    booking = takes?.then(() => {
      booking = undefined;
      all.shift();
    });
    if (!takes) all.shift();
  };
  return { all, queue, counted, scan, come, turn, book };
}

test('digits wait for the goods behind whose scan they were typed', async () => {
  const { all, counted, scan, come } = hand();
  scan('a');
  for (const many of ['1', '12']) counted.typeQuantity(many);
  scan('b');
  await come();
  await come();
  counted.typeQuantity('5');
  expect(all).toEqual([{ no: 'b', many: '5' }, { no: 'a', many: '12' }]); // biome-ignore format: a pair
});

test('digits behind a code that nobody knows change no other goods, and are refused once', async () => {
  const { all, queue, counted, scan, come } = hand();
  scan('a');
  await come();
  scan('?');
  for (const many of ['2', '24']) counted.typeQuantity(many);
  await come();
  expect([all, queue.failedCodes.map(({ entry }) => entry.no)]).toEqual([
    [{ no: 'a', many: '1' }],
    ['?', '24'],
  ]);
});

test('digits that turn out to be a code when nothing is in hand any more hold up nothing', async () => {
  const { queue, counted, scan, come, book } = hand();
  scan('a');
  await come();
  book();
  counted.typeQuantity('');
  expect([counted.acceptsQuantity, queue.codes.get()]).toEqual([false, []]);
});

test('digits that come too late, while their goods are being booked, are refused once, and not one by one', async () => {
  const { queue, counted, scan, come, turn, book } = hand();
  scan('a');
  await come();
  let end = () => {};
  book(new Promise(done => (end = done)));
  for (const many of ['2', '24', '240']) {
    counted.typeQuantity(many);
    await turn();
  }
  end();
  await turn();
  expect(queue.failedCodes.map(({ entry }) => entry.no)).toEqual(['240']);
});
