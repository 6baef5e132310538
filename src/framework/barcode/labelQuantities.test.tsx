/*
 * Checks what a typed number comes to when the label before it holds a weight in itself. The
 * shared tests run in two settings: a queue whose handler counts each label and applies
 * corrections itself, and a product in hand whose quantity is set through `createQueuedQuantity`.
 * Both hand out `counted`, the kilos booked for each label, so the same steps fit either: scan,
 * type a number, press a button of the question that `DialogHost` shows, compare `counted`.
 */
import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { toBigOrZero } from '@/core/numbers';
import { DialogHost } from '@/ui/dialogs/DialogHost';
import { layers } from '@/ui/dialogs/layers';
import { createQueuedQuantity, QUANTITY_KIND } from './queuedQuantity';
import { ScanQueue } from './scanQueue';

/** Labels of a bag of 3 kg and of a fish of 1,25 kg. */
const [BAG, FISH] = ['2700042030004', '2700043012507'] as const;

/** A record that counts at once, or has one product in hand whose quantity is typed. `counted`: the kilos of each label. */
const places = {
  'a record': () => {
    const counted: number[] = [];
    // A new label adds its kilos to `counted` and logs their index as `of`. A correction brings
    // that index back with the whole quantity, so it overwrites and isn't multiplied again: a bag
    // puts 3 at index 0, and a correction to 12 makes that entry 12, not 36.
    const queue: ScanQueue = new ScanQueue(async (_, [entry]) => {
      await null;
      const { no = '', miktar = '1', corrects } = entry!;
      const perLabel = no === BAG ? 3 : 1.25;
      const amount = corrects ? miktar : toBigOrZero(miktar).times(perLabel).toFixed();
      if (corrects) counted[corrects.of as number] = Number(amount);
      const of = corrects ? corrects.of : counted.push(Number(amount)) - 1;
      queue.writeLog({ name: no || corrects!.name, code: no, unit: 'kg', amount, of }, corrects?.id);
      return true;
    });
    return { counted, queue, typed: queue };
  },
  'a product in hand': () => {
    const counted: number[] = [];
    let label = { name: '', perLabel: '1', unit: 'kg' };
    // `typed` is declared below, so this handler may run only once `createQueuedQuantity` has
    // returned.
    const queue: ScanQueue = new ScanQueue(async (kind, [entry]) => {
      await null;
      if (kind === QUANTITY_KIND) return typed.applyQueuedQuantity(entry!);
      label = { ...label, name: entry!.no!, perLabel: entry!.no === BAG ? '3' : '1.25' };
      counted.push(Number(label.perLabel));
      return true;
    });
    const typed = createQueuedQuantity(queue, {
      findProduct: () => ({
        name: 'Mal',
        state: 'open',
        setQuantity: quantity => {
          // The product in hand is that of the newest scan, so its number replaces the last entry.
          counted[counted.length - 1] = Number(quantity);
          return () => {};
        },
        findLabel: () => label,
      }),
    });
    return { counted, queue, typed };
  },
};

beforeEach(() => render(<DialogHost />));

describe.each(Object.entries(places))('%s', (_, open) => {
  const start = () => {
    const place = open();
    const settle = () => act(() => new Promise(done => setTimeout(done, 10)));
    // With `isEarly` the number is typed while the label may still be on its way through the
    // queue.
    const scan = async (no: string, number: string, isEarly = false) => {
      place.queue.add('multi_barcode', { no });
      if (!isEarly) await settle();
      // The result is dropped so that `act` doesn't wait for it: the test answers the question
      // only after this.
      await act(() => void place.typed.setLastQuantity(number));
      await settle();
    };
    return { ...place, scan, settle };
  };
  // A button's name joins both texts of a choice, the resulting quantity first: "12" and "4 × 3
  // kg".
  const answer = async (name: string) => fireEvent.press(screen.getByRole('button', { name }));

  // The second number, 2, is asked about in neither case: it gives 2 × 3 = 6 after the first
  // answer and stays 2 after the other. The fish has another name, so it brings a question of its
  // own.
  test.each([
    ['12 4 × 3 kg', 12, 6],
    ['4 kg', 4, 2],
  ])(
    'what a number after a label of 3 kg means is asked once for each product: %s',
    async (meant, first, second) => {
      const { counted, scan, settle } = start();
      await scan(BAG, '4');
      await answer(meant);
      await settle();
      await scan(BAG, '2');
      expect(counted).toEqual([first, second]);
      await scan(FISH, '2', true);
      await answer('2,5 2 × 1,25 kg');
      await settle();
      expect(counted).toEqual([first, second, 2.5]);
    },
  );

  test('a number with decimals is the weight, as nobody counts parts of a label', async () => {
    const { counted, scan } = start();
    await scan(BAG, '2.8');
    await scan(BAG, '4');
    await answer('12 4 × 3 kg');
    await scan(BAG, '2.8');
    // Still 2 kg and not 6, although the user has just said that numbers count labels: the decimal
    // point decides before his answer is looked up.
    await scan(BAG, '2.000');
    expect(counted).toEqual([2.8, 12, 2.8, 2]);
  });

  test('whoever weighs an opened bag and then counts full ones is asked again, as more than a bag holds can’t be its weight', async () => {
    const { counted, scan, settle } = start();
    await scan(BAG, '2');
    await answer('2 kg');
    await settle();
    await scan(BAG, '5');
    await answer('15 5 × 3 kg');
    // Choosing labels here deletes the remembered answer, so the next 2 brings the question back.
    await settle();
    await scan(BAG, '2');
    await answer('2 kg');
    await settle();
    expect(counted).toEqual([2, 15, 2]);
  });

  test('whoever leaves the question has counted the one label', async () => {
    const { counted, scan, settle } = start();
    await scan(BAG, '4');
    await act(() => void layers.leaveTop());
    await settle();
    expect(counted).toEqual([3]);
  });
});

// The handler alone would make 8.4 of 2.8 and 12 of 4, so the first and last rows hold only if the
// number is taken as the weight.
test.each([
  ['2.8', undefined, 2.8],
  ['4', '12 4 × 3 kg', 12],
  ['4', '4 kg', 4],
])('a number typed before the label means the same: %s, %s', async (miktar, meant, expected) => {
  const { counted, queue } = places['a record']();
  const settle = () => act(() => new Promise(done => setTimeout(done, 10)));
  queue.add('multi_barcode', { no: BAG, miktar });
  await settle();
  if (meant) await fireEvent.press(screen.getByRole('button', { name: meant }));
  await settle();
  expect(counted).toEqual([expected]);
});

test('a number whose meaning wasn’t chosen isn’t lost: it can be sent again', async () => {
  const { counted, queue } = places['a record']();
  const settle = () => act(() => new Promise(done => setTimeout(done, 10)));
  queue.add('multi_barcode', { no: BAG });
  queue.typeQuantity('4');
  await settle();
  await act(() => queue.finishTyping());
  await settle();
  await act(() => void layers.leaveTop());
  await settle();
  await act(() => queue.retry(queue.failedCodes[0]!.id));
  await settle();
  await fireEvent.press(screen.getByRole('button', { name: '12 4 × 3 kg' }));
  await settle();
  // A single entry also shows that the retry hasn't counted the bag a second time.
  expect(counted).toEqual([12]);
});
