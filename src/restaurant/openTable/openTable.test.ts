/*
 * Runs `OpenTable` and the actions on it against a scripted server, which answers `rst_menu_getir`
 * with the orders of a hall and other calls with the lines of a table. The tests read the table
 * first, and several then change what the server answers, to play a colleague at another device.
 * What was sent is looked up in `app.calls`, where a move is known by its parameter
 * `sipariskalemitasi`.
 */
import { Observable } from '@/core/observable';
import type { CallOutcome } from '@/core/webservice';
import { createTestServices } from '@/framework/form/testing';
import { tableLine, testHall, testRestaurantData, testTable } from '@/restaurant/shared/testing';
import type { Row } from '@/restaurant/shared/types';
import * as dialogs from '@/ui/dialogs/dialogs';
import { OpenTable, type OpenTableParams } from './openTable';
import { callNextCourse, movePickedToPerson, movePickedToTable, printBill } from './tableActions';

/** What a screen is opened with for table 5, with this open order. */
const tableToOpen = (order?: Parameters<typeof testTable>[0]): OpenTableParams => ({
  restaurantData: testRestaurantData(),
  hall: testHall,
  table: testTable(order),
  title: '',
  halls: [],
});

test('a bill and a course are printed where this device prints', async () => {
  const done = (result: unknown): CallOutcome => ({ state: 'done', reply: { code: 200, result } });
  // `refresh` finds the table's order by `_key_rst_masa`. Without a match it would take the order
  // for gone.
  const order = { _key: 77, _key_rst_masa: 21 };
  const app = createTestServices({
    server: method =>
      done(method === 'rst_menu_getir' ? { __siparisler: [order] } : [tableLine('Pide', 275)]),
  });
  const restaurantData = testRestaurantData({}, { printer: new Observable({ _key: 8, name: 'Bar' }) });
  const open = new OpenTable({ ...tableToOpen(order), restaurantData }, app, jest.fn());
  await open.reload();
  await printBill(open);
  await callNextCourse(open);
  // Keeps the calls that name the order itself, which leaves out the readings. The comparison
  // below also fails if one of the two is sent twice.
  const orders = app.calls.flatMap(({ args }) => (args.params._key === 77 ? [args.params] : []));
  const print = { fromMobile: true, printFromMobile: true, printerClient: 8 };
  expect(orders).toMatchObject([
    { hesapal: true, ...print },
    { marsyazdir: true, ...print },
  ]);
});

test('a bill that a colleague has taken meanwhile gets no more dishes', async () => {
  // The server hands out a copy of this, so a later change to it reaches the screen only through
  // another reading.
  const order: Row = { _key: 77, _key_rst_masa: 21, hesapalindi1: 'H', hesapalindi2: 'H' };
  const pide = tableLine('Pide', 275);
  const app = createTestServices({
    server: method => ({
      state: 'done',
      reply: { code: 200, result: method === 'rst_menu_getir' ? { __siparisler: [{ ...order }] } : [pide] },
    }),
  });
  const open = new OpenTable(tableToOpen(order), app, jest.fn());
  await open.reload();
  open.togglePicked(pide);
  // The colleague takes the second bill after the table was read. Only the reading at the start of
  // `movePickedToPerson` can notice it.
  order.hesapalindi2 = 'E';
  await movePickedToPerson(open, 2);
  expect([app.messages, app.calls.some(({ args }) => args.params.sipariskalemitasi)]).toEqual([
    [expect.stringContaining('Hesabı alınmış')],
    false,
  ]);
});

test('what a colleague has taken back while it was picked doesn’t move to another bill', async () => {
  const pide = tableLine('Pide', 275);
  // The server function reads this variable at each call, so a new value shows from the next
  // reading on.
  let there = [pide, tableLine('Ayran', 165, { miktar: '3' })];
  const app = createTestServices({
    server(method) {
      const result =
        method === 'rst_menu_getir' ? { __siparisler: [{ _key: 77, _key_rst_masa: 21 }] } : there;
      return { state: 'done', reply: { code: 200, result } };
    },
  });
  const open = new OpenTable(tableToOpen(), app, jest.fn());
  await open.reload();
  for (const line of there) open.togglePicked(line);
  // The Ayran is gone and the Pide has changed. As its quantity is 1, the waiter isn't asked how
  // much to move.
  there = [{ ...pide, miktar: '1', tutari: '250' }];
  await movePickedToPerson(open, 2);
  const moved = app.calls.flatMap(({ args }) => args.params.aktarilacakkalemler ?? []);
  // The line goes out as it was last read, with 250, not as it was when it was picked.
  expect(moved).toMatchObject([{ eskikalem: { _key: pide._key, tutari: '250' }, aktarilanmiktar: 1 }]);
});

test('dishes stay when their move is called off while the other table is being read', async () => {
  const pide = tableLine('Pide', 275);
  const app = createTestServices({
    server: method => ({
      state: 'done',
      reply: {
        code: 200,
        result: method === 'rst_menu_getir' ? { __siparisler: [{ _key: 77, _key_rst_masa: 21 }] } : [pide],
      },
    }),
  });
  // No order in the replies stands on table 22, so the waiter isn't asked whether the dishes may
  // join another bill.
  const to = { _key_rst_masa: 22, _key_rst_salon: 11, _key_sis_sube: 1 };
  const moves = [{ eskikalem: { _key: pide._key }, aktarilanmiktar: '1.00' }];
  jest.spyOn(dialogs, 'openDialog').mockResolvedValue({ to, moves });
  const open = new OpenTable(tableToOpen(), app, jest.fn());
  await open.reload();
  // The order of the two rounds matters: `app.calls` keeps growing, so a move sent in the first
  // round would still be found in the second.
  for (const isCalledOff of [true, false]) {
    open.togglePicked(pide);
    const moved = movePickedToTable(open);
    // Gives the move a turn to get past the mocked question. If the picked lines were cleared
    // before the call, it would end at its first check, not at the one after the other table is
    // read.
    await Promise.resolve();
    if (isCalledOff) open.pickedLines.set(undefined);
    await moved;
    expect(app.calls.some(({ args }) => args.params.sipariskalemitasi)).toBe(!isCalledOff);
  }
});

test.each([
  ['Vazgeç', false],
  ['Taşı', true],
] as const)(
  'dishes come on the bill of a table where others sit by now only if the waiter means them ("%s")',
  async (answer, isMoved) => {
    const pide = tableLine('Pide', 275);
    // Gives order 77 to the table that is open, 21, and order 78 to the target, 22.
    const orders = [21, 22].map(_key_rst_masa => ({
      _key: 56 + _key_rst_masa,
      _key_rst_masa,
      siparistutari: '190',
      odenmezadsoyad: 'Personel Yemeği',
    }));
    const app = createTestServices({
      server: method => ({
        state: 'done',
        reply: { code: 200, result: method === 'rst_menu_getir' ? { __siparisler: orders } : [pide] },
      }),
    });
    const to = { _key_rst_masa: 22, _key_rst_salon: 11, _key_sis_sube: 1 };
    const moves = [{ eskikalem: { _key: pide._key }, aktarilanmiktar: '1.00' }];
    jest.spyOn(dialogs, 'openDialog').mockResolvedValue({ title: 'Salon - Masa: 6', to, moves });
    // Stands in for the waiter's tap. Only "Taşı" counts as a yes.
    const asked = jest.spyOn(dialogs, 'askUser').mockResolvedValue(answer);
    const open = new OpenTable(tableToOpen(), app, jest.fn());
    await open.reload();
    open.togglePicked(pide);
    await movePickedToTable(open);
    // The question comes in both cases, and has to name the table and the bill that the dishes
    // would join.
    expect(asked.mock.lastCall![0].text).toContain('Salon - Masa: 6 (Personel Yemeği · ₺ 190,00)');
    expect(app.calls.some(({ args }) => args.params.sipariskalemitasi)).toBe(isMoved);
  },
);

test('each bill shows its own dishes, also while nobody answers; who has paid has none', async () => {
  const soup = tableLine('Çorba', 95);
  const pide = tableLine('Pide', 275, { kisino: '2' });
  const done = (result: unknown): CallOutcome => ({ state: 'done', reply: { code: 200, result } });
  // While this is undefined, the server gives no answer.
  let lines: object[] | undefined = [soup, pide];
  const app = createTestServices({
    server(method) {
      if (!lines) return { state: 'unknown' };
      return done(method === 'rst_menu_getir' ? { __siparisler: [{ _key: 77, _key_rst_masa: 21 }] } : lines);
    },
  });
  const open = new OpenTable(tableToOpen(), app, jest.fn());
  await open.reload();
  lines = undefined;
  open.showPerson(2);
  // Checked without waiting: the bill is chosen from the lines already there, before the reading
  // that `showPerson` starts has ended.
  expect(open.shownLines.get()).toEqual([pide]);
  // A reading that fails leaves the lines alone, so both are still there for person 0.
  await open.reload();
  open.showPerson(0);
  expect(open.shownLines.get()).toEqual([soup, pide]);
  // Also starts a reading, but the `reload` below raises the count, so the result of this one is
  // dropped.
  open.showPerson(2);
  lines = [soup];
  await open.reload();
  // Person 2 has no lines left, so the choice falls back to 0 and all lines are shown.
  expect([open.person.get(), open.shownLines.get()]).toEqual([0, [soup]]);
});

// A hall without orders may come as an empty list or as null. Both mean that the table is free,
// not that the reading failed. The extra brackets are there because jest spreads each row into
// arguments.
test.each([[[]], [null]])(
  'the last table of a hall was paid by a colleague: it closes (%p)',
  async __siparisler => {
    const app = createTestServices({
      server: method => {
        const result = method === 'rst_menu_getir' ? { __siparisler } : [];
        return { state: 'done', reply: { code: 200, result } };
      },
    });
    const onFree = jest.fn();
    await new OpenTable(tableToOpen(), app, onFree).reload();
    expect(onFree).toHaveBeenCalled();
  },
);
