/*
 * Checks the restaurant board without a real server: how orders are laid over halls and tables,
 * and how tables are moved, cancelled, searched and opened. Most tests build a `Board` on test
 * services, set `restaurantData` and `halls` by hand in place of `load()`, and then run an action.
 * The simulated server often answers from a variable that the test changes midway, or holds its
 * answer back, so that something happens between a read, a question and the request that follows.
 * What counts is then read from the recorded calls, the messages or the texts of the questions.
 * The remaining tests call the plain functions directly.
 */
import { data } from '@/core/data';
import { correctClock } from '@/core/days';
import { navigation } from '@/core/navigation';
import type { OpenOrder } from '@/core/records/restaurant';
import type { CallOutcome } from '@/core/webservice';
import { askUserWith, createTestServices, delayAnswers } from '@/framework/form/testing';
import { OpenTable, type OpenTableParams } from '@/restaurant/openTable/openTable';
import type { OrderPlace } from '@/restaurant/order/orderEntry';
import { confirmAndCloseUnpayable } from '@/restaurant/payment/sendPayment';
import { NO_ANSWER_TEXT } from '@/restaurant/shared/restaurantCalls';
import { fetchRestaurantData, preloadParts } from '@/restaurant/shared/restaurantData';
import { tableLine, testRestaurantData, testTable } from '@/restaurant/shared/testing';
import type { Hall, Row, Table } from '@/restaurant/shared/types';
import { Board } from './board';
import { boardActions, confirmAndCancelTable, confirmAndMoveTable, onTablePressed } from './boardActions';
import { billsOfPersons, createBoardHalls, formatCoverTotal, withOrders } from './boardTables';
import { matchesSearch, type TableSearch } from './tableSearch';

/**
 * Gives every table the number "1", so tables of different halls can be told apart by `_key` but
 * not by `masano`. The cast is needed because only the fields that these tests use are filled in.
 */
const hall = (_key: number, tables: number[]) =>
  ({
    _key,
    salonadi: `H${_key}`,
    __masalar: tables.map(key => ({ _key: key, masano: '1' })),
  }) as unknown as Hall;
/**
 * Derives the order's key from the table's: `order(21)` has the key 210 and owes 95. `more` is
 * spread last, so it can replace any of these, even the key.
 */
const order = (table: number, more: Row = {}) =>
  ({ _key: table * 10, _key_rst_masa: table, siparistutari: '95', ...more }) as OpenOrder;

test('only the tables that changed are drawn again', () => {
  const [empty] = createBoardHalls([hall(1, [11, 12, 13])]) as [Hall];
  // Table 13 has no order in the list and so stays free. Table 12 is active in both respects,
  // because its order has a key in `_key_rst_odenmez`.
  const first = withOrders(empty, [order(11), order(12, { _key_rst_odenmez: 4 })]);
  expect(first.__masalar.map(table => [table.status, table.odenmezStatus])).toEqual([
    ['active', 'passive'],
    ['active', 'active'],
    ['passive', 'passive'],
  ]);
  // The orders are new objects with equal fields, as after another fetch. They are compared field
  // by field, and `hasLoadedOrders` is already true, so the very same hall must come back; a copy
  // would make everything be drawn again.
  expect(withOrders(first, [order(11), order(12, { _key_rst_odenmez: 4 })])).toBe(first);
  // Only the amount of table 11 differs, 95 against 190. Its table is replaced, while 12 and 13
  // must remain the same objects as in `first`.
  const next = withOrders(first, [order(11, { siparistutari: '190' }), order(12, { _key_rst_odenmez: 4 })]);
  expect(next.__masalar.map((table, at) => table === first.__masalar[at])).toEqual([false, true, true]);
  // The list still has an order for table 11, as an answer may that was read before the table was
  // emptied. The third argument overrules it.
  expect(withOrders(first, [order(11)], 11).__masalar[0]!.order).toBeUndefined();
});

test('one mark for each who has ordered', () => {
  // Any text in the field means that the person has ordered, and "E" that the bill is printed too.
  // Person 2 has an empty field and gets no mark, whereas "H" gives person 3 a mark that isn't
  // printed.
  const marks = billsOfPersons(order(1, { hesapalindi1: 'E', hesapalindi2: '', hesapalindi3: 'H' }));
  expect(marks).toEqual([
    { person: 1, isPrinted: true },
    { person: 3, isPrinted: false },
  ]);
});

test.each([
  ['its halls are those of his branch', 8, 'H2'],
  ['his branch has none', 9, 'H1'],
])(
  'a waiter of a chain sees his own tables first, and sells there over the counter: %s',
  async (_, branch, own) => {
    // Both settings live in the shared `data` object, not in the board, so they are set before the
    // board is built and asked for its actions.
    Object.assign(data, { ontanimli_sube_key: branch });
    data.firmaYetkiListesi = { [`${data.firma_kodu}.rst.rst1000.11`]: true };
    const halls = [hall(1, [11]), hall(2, [21]), hall(3, [31])];
    // The first hall belongs to branch 7, the other two to branch 8. For branch 8 both H2 and H3
    // qualify and the first of them is expected; for branch 9 none does, which leaves H1.
    const __salonlar = halls.map((one, at) => ({ ...one, _key_sis_sube: at ? 8 : 7 }));
    const board = new Board(createTestServices({ replies: { rst_menu_getir: { __salonlar } } }));
    await board.load();
    // The mock keeps a screen from being opened and records what it would have been given.
    const push = jest.spyOn(navigation, 'push').mockReturnValue();
    boardActions(board)
      .find(one => one.key === 'selfservis')!
      .onPress();
    // The second argument of `push` holds the parameters of the new screen. They are taken out
    // before `mockRestore`, which also clears the recorded calls.
    const sale = push.mock.lastCall![1] as OrderPlace;
    push.mockRestore();
    expect([board.shownHall, sale.hall]).toMatchObject([{ salonadi: own }, { salonadi: own }]);
  },
);

test('answers that overtake each other: a hall shows its own orders, and the newest', async () => {
  // Collects the open requests in the order in which they were sent. Each stays unanswered until
  // the test calls its `give`, so the answers can arrive in any order.
  const answers: { hall: number; give: (orders: OpenOrder[]) => void }[] = [];
  const app = createTestServices({
    server: ((_: string, { params }: Row) =>
      new Promise<CallOutcome>(resolve => {
        const give = (__siparisler: OpenOrder[]) =>
          resolve({ state: 'done', reply: { code: 200, result: { __siparisler } } });
        answers.push({ hall: params._key_rst_salon, give });
      })) as any,
  });
  const board = new Board(app);
  board.restaurantData = testRestaurantData();
  // Both halls have a table "1".
  board.halls.set(createBoardHalls([hall(1, [11]), hall(2, [21])]));
  const taken = () => board.halls.get().map(one => one.__masalar.map(table => table.order?.siparistutari));
  // Nothing is awaited between the two calls, yet `answers[0]` and `answers[1]` are used right
  // after them. `refresh` must therefore send its request before it first waits.
  const early = board.refresh();
  board.hallIndex.set(1);
  const other = board.refresh();
  // This answer was asked for while hall 1 was shown, but arrives when hall 2 is. It must still go
  // to hall 1: table 11 gets its 95, and table 21 stays without an order.
  answers[0]!.give([order(11)]);
  answers[1]!.give([]);
  await Promise.all([early, other]);
  expect(taken()).toEqual([['95'], [undefined]]);

  const slow = board.refresh();
  const fast = board.refresh();
  // The later request is answered first, with "2". The earlier one then brings "1", which is out
  // of date by now and must not replace it.
  answers[3]!.give([order(21, { siparistutari: '2' })]);
  await fast;
  answers[2]!.give([order(21, { siparistutari: '1' })]);
  await slow;
  expect(taken()[1]).toEqual(['2']);
});

/**
 * Another order at the same table: its key is 5, where `order(21)` has 210. The key tells new
 * guests from the same guests with a higher bill.
 */
const others = [order(21, { _key: 5, siparistutari: '1570' })];
test.each<[says: string, first: OpenOrder[], then: OpenOrder[], isDone: boolean]>([
  ['the same guests with one more dish', [order(21)], [order(21)], true],
  ['others were seated there', others, others, false],
  ['others are seated there while the waiter is asked', [order(21)], others, false],
  ['nobody sits there any more', [], [], false],
])(
  'a table is cancelled or moved for the guests whom the waiter means: %s',
  async (_, first, then, isDone) => {
    // Each row is run for cancelling as well as for moving, since both must hold to the same rule.
    // The text is what the request is recognized by later.
    const steps: [method: string, step: (board: Board, seen: Table) => Promise<void>][] = [
      ['rst_masa_iptal', confirmAndCancelTable],
      [
        'masatasi',
        (board, seen) => {
          // The board remembers which table is to be moved; `confirmAndMoveTable` itself is given
          // only the target, here table 22.
          board.tableToMove.set(seen);
          return confirmAndMoveTable(board, board.shownHall.__masalar[1]!);
        },
      ],
    ];
    for (const [method, step] of steps) {
      // The server function reads this variable anew at each request, so assigning to it changes
      // what the next read finds.
      let __siparisler = first;
      const app = createTestServices({
        server: () => ({ state: 'done', reply: { code: 200, result: { __siparisler } } }),
      });
      // Swaps the orders at the moment the waiter agrees, so a check made only before the question
      // would miss the new guests.
      app.askUser = askUserWith(async () => {
        __siparisler = then;
        return 'Tamam';
      });
      const board = new Board(app);
      board.restaurantData = testRestaurantData();
      board.halls.set(createBoardHalls([hall(2, [21, 22])]));
      // The waiter has seen order 210 with 80 to pay. In the first row the server has the same key
      // with 95, which must not stop the action.
      await step(board, { ...board.shownHall.__masalar[0]!, order: order(21, { siparistutari: '80' }) });
      // Cancelling and moving name themselves in different places of a request, so both the method
      // and the names of the parameters are searched.
      expect(app.calls.some(call => call.method === method || call.args.params?.[method])).toBe(isDone);
      expect(app.messages.join().includes('bu arada değişti')).toBe(!isDone);
    }
  },
);

test.each<[how: string, method: string, step: (board: Board, table: Table) => Promise<void>]>([
  ['cancelled', 'rst_masa_iptal', confirmAndCancelTable],
  [
    'given away',
    'rst_selfservis_ekle',
    async ({ app, restaurantData, shownHall }, table) => {
      // Giving a table away starts from an opened table instead of the board, so one is built here
      // and its lines are read before the question.
      const open = new OpenTable(
        { restaurantData, hall: shownHall, table, title: '', halls: [] },
        app,
        () => {},
      );
      await open.reload();
      await confirmAndCloseUnpayable(open);
    },
  ],
])('a dish that comes in while the waiter is asked isn’t %s unseen', async (_, method, step) => {
  for (const isSure of [true, false]) {
    // Stands for the order on the server. It is changed in place later, which is why the server
    // and the table below are given copies: what was read earlier must keep its 80.
    const now = order(21, { siparistutari: '80' });
    const app = createTestServices({
      server: (name, { params }) => {
        const result = name === 'rst_menu_getir' ? { __siparisler: [{ ...now }] } : [];
        return {
          state: 'done',
          reply: { code: 200, result: params?.__where ? [tableLine('Çay', 80)] : result },
        };
      },
    });
    const asked: string[] = [];
    // Each question raises the bill to 355 before it is answered. `push` returns the new length,
    // so the first question gets 1 and is agreed to in both runs; the second is agreed to only if
    // `isSure`.
    app.askUser = askUserWith(async (_title, text, [yes]) => {
      now.siparistutari = '355';
      return asked.push(text) === 1 || isSure ? yes : 'Vazgeç';
    });
    const board = new Board(app);
    board.restaurantData = testRestaurantData();
    board.halls.set(createBoardHalls([hall(2, [21])]));
    await step(board, { ...board.shownHall.__masalar[0]!, order: { ...now } });
    // The whole list is compared, so there must be exactly two questions. The second is due
    // because 80 became 355; after it the amount is 355 again, and no third may follow.
    expect(asked).toEqual([expect.stringContaining('₺ 80,00'), expect.stringContaining('₺ 355,00')]);
    // `Number(isSure)` makes this one request if the waiter agreed to the new amount and none if
    // he declined.
    expect(app.calls.filter(call => call.method === method)).toHaveLength(Number(isSure));
  }
});

test('a move that was called off while its table was being read isn’t asked about any more', async () => {
  const board = new Board(createTestServices({ replies: { rst_menu_getir: { __siparisler: [order(21)] } } }));
  const ask = jest.spyOn(board.app, 'askUser').mockResolvedValue('Tamam');
  board.restaurantData = testRestaurantData();
  board.halls.set(createBoardHalls([hall(2, [21, 22])]));
  const [from, to] = board.shownHall.__masalar as [Table, Table];
  board.tableToMove.set({ ...from, order: order(21) });
  // Left unawaited on purpose: the next line withdraws the table while this call is still reading
  // its order. The move must look at `tableToMove` again after that read, before it asks.
  const moved = confirmAndMoveTable(board, to);
  board.tableToMove.set(undefined);
  await moved;
  expect(ask).not.toHaveBeenCalled();
});

test('who opens a table right after another was joined to it sees both bills', async () => {
  // Replaced by the resolver of the move request once that is sent; calling it lets the server
  // finish the move.
  let arrives = () => {};
  const soup = tableLine('Çorba', 95);
  let lines = [soup];
  // A request with `masatasi` is the move. It hangs until `arrives()` and only then adds the
  // second dish, so lines that are read earlier show the soup alone.
  const answer = async (params: Row): Promise<CallOutcome> => {
    if (params.masatasi) {
      await new Promise<void>(resolve => (arrives = resolve));
      lines = [soup, tableLine('Pide', 275)];
    }
    const result = params.__where ? lines : { __siparisler: [order(21), order(22)] };
    return { state: 'done', reply: { code: 200, result } };
  };
  const board = new Board(
    createTestServices({ server: ((_: string, { params }: Row) => answer(params)) as any }),
  );
  const push = jest.spyOn(navigation, 'push').mockReturnValue();
  board.restaurantData = testRestaurantData();
  board.halls.set(createBoardHalls([hall(2, [21, 22])]));
  await board.refresh();
  const [from, to] = board.shownHall.__masalar as [Table, Table];
  board.tableToMove.set(from);
  // The first press joins the tables, because one is waiting to be moved. The second, made while
  // that request is still open, opens the target.
  onTablePressed(board, to);
  // `setImmediate` fires after the promise callbacks that are already due, which lets the move get
  // as far as its unanswered request.
  await new Promise(setImmediate);
  onTablePressed(board, to);
  const open = new OpenTable(push.mock.calls[0]![1] as OpenTableParams, board.app, jest.fn());
  // Must wait for the move before it reads. The pause that follows gives it every chance to read
  // too early, which would leave one line instead of two.
  const isRead = open.loadAfterMove();
  await new Promise(setImmediate);
  arrives();
  await isRead;
  expect(open.allLines.get()).toHaveLength(2);
});

test('whoever moves a table reads that dishes wait there which the kitchen doesn’t have', async () => {
  const board = new Board(createTestServices({ replies: { rst_menu_getir: { __siparisler: [order(21)] } } }));
  // Declining keeps the move from being carried out, so the same move can be asked about twice:
  // first with an unsent order at table 21, then without.
  const ask = jest.spyOn(board.app, 'askUser').mockResolvedValue('Vazgeç');
  board.restaurantData = testRestaurantData();
  board.halls.set(createBoardHalls([hall(2, [21, 22])]));
  const [from, to] = board.shownHall.__masalar as [Table, Table];
  board.tableToMove.set({ ...from, order: order(21) });
  board.orders.pendingTables.set({ 21: 'unsent' });
  await confirmAndMoveTable(board, to);
  board.orders.pendingTables.set({});
  await confirmAndMoveTable(board, to);
  expect(ask.mock.calls.map(([, text]) => text.includes('Gönderilmemiş sipariş'))).toEqual([true, false]);
});

test('whoever cancels a table reads what its guests have paid in advance', async () => {
  // The advance is stored as a negative amount with ten decimals. The question has to show it as
  // positive and rounded to two: ₺ 200,00.
  const paying = order(21, { onodemetutari: '-200.0000000000' });
  const app = createTestServices({ replies: { rst_menu_getir: { __siparisler: [paying] } } });
  const ask = jest.spyOn(app, 'askUser').mockResolvedValue('Vazgeç');
  const board = new Board(app);
  board.restaurantData = testRestaurantData();
  board.halls.set(createBoardHalls([hall(2, [21])]));
  await confirmAndCancelTable(board, { ...board.shownHall.__masalar[0]!, order: paying });
  expect(ask.mock.calls[0]![1]).toContain('Ön ödeme alınmış: ₺ 200,00');
});

/**
 * Shared by the next two tests, which call the board's own methods and so skip the questions that
 * `boardActions` puts before them.
 */
const changes: [string, (board: Board) => Promise<unknown>][] = [
  ['moved', board => board.moveTableTo(testTable())],
  ['cancelled', board => board.cancelTable(testTable(), '')],
];
test.each(changes)('a table that is %s waits for the dish on its way there', async (_, change) => {
  const app = createTestServices();
  const board = new Board(app);
  board.restaurantData = testRestaurantData();
  board.halls.set(createBoardHalls([hall(1, [21])]));
  board.tableToMove.set(testTable());
  // A dish for table 21 is on its way. Were the table moved or cancelled now, the dish could
  // arrive at a table that its guests have left.
  board.orders.pendingTables.set({ 21: 'sending' });
  const changed = change(board);
  // Gives the change time to send something if it doesn't wait; without this pause the check for
  // no calls would prove little.
  await new Promise(setImmediate);
  expect(app.calls).toEqual([]);
  board.orders.pendingTables.set({});
  await changed;
  expect(app.calls.length).toBeGreaterThan(0);
});

test.each(changes)(
  'a table that is %s without an answer: the board is read again, and says so',
  async (_, change) => {
    const app = createTestServices({
      // Only the request that reads the tables again is answered. The change itself ends as
      // "unknown": it may or may not have been carried out, so the board has to look.
      server: (_method, { params }) =>
        params?.masalaritazele
          ? { state: 'done', reply: { code: 200, result: { __siparisler: [] } } }
          : { state: 'unknown' },
    });
    const board = new Board(app);
    board.restaurantData = testRestaurantData();
    board.halls.set(createBoardHalls([hall(1, [21])]));
    board.tableToMove.set(testTable());
    await change(board);
    expect(app.messages).toEqual([NO_ANSWER_TEXT]);
  },
);

test('the tables wait for no other list; whoever needs one waits for that alone', async () => {
  const result = { __menugruplari: [], __salonlar: [hall(1, [21])], __siparisler: [] };
  const world = createTestServices({
    server: method => ({
      state: 'done',
      reply: { code: 200, result: method === 'rst_menu_getir' ? result : [{ _key: 4, aciklama: 'Bekledi' }] },
    }),
  });
  const REASONS = 'rst_iptalnedeni_listele';
  // Holds back the answers of these three lists. If `load()` waited for one of them, the test
  // would hang at that line.
  const { app, letAnswer } = delayAnswers(world, REASONS, 'scf_kasakart_listele', 'sis_doviz_listele');
  const board = new Board(app);
  await board.load();
  expect([board.stage.get(), board.shownHall.hasLoadedOrders]).toEqual(['open', true]);
  const reasons = board.restaurantData.loadPart('cancelReasons');
  // Only the reasons are let through, while the other two lists stay held. `loadPart` must finish
  // all the same, with the one reason from the server.
  await letAnswer(REASONS);
  expect([await reasons, board.restaurantData.cancelReasons.length]).toEqual([true, 1]);
});

test('a board that stays open overnight takes money at the new day’s rate', async () => {
  const app = createTestServices({
    server(method, args) {
      const result = {
        rst_menu_getir: { __menugruplari: [], __salonlar: [], __siparisler: [] },
        sis_doviz_listele: [{ _key: 2, adi: 'EUR' }],
        sis_doviz_kuru_getir: [{ _key_sis_doviz: 2, kur1: args.tarih === '2031-03-06' ? '41' : '40' }],
      }[method];
      return { state: 'done', reply: { code: 200, result: result ?? [] } };
    },
  });
  correctClock('2031-03-05 23:59:00');
  const board = new Board(app);
  board.restaurantData = (await fetchRestaurantData(app))!;
  board.halls.set(createBoardHalls([hall(1, [11])]));
  const { restaurantData } = board;
  await preloadParts(restaurantData);
  // Chosen before midnight, to show that reading the rates again doesn't sign the waiter out.
  restaurantData.waiter.set(31);
  const rates: string[] = [];
  for (const time of ['2031-03-05 23:59:30', '2031-03-06 00:01:00']) {
    correctClock(time);
    await board.refresh();
    // `refresh` may end before the new rate is there, so the callbacks still due are let through
    // before it is read.
    await new Promise(setImmediate);
    rates.push(restaurantData.currencies[0]!.kur);
  }
  expect([rates, restaurantData.waiter.get()]).toEqual([['40', '41'], 31]);
  // The corrected clock outlives this test, so it is set back to the real time for those that
  // follow.
  correctClock(new Date().toISOString());
});

test('a waiter’s code lets in and is told to nobody; a wrong one leaves no waiter', async () => {
  const app = createTestServices();
  const board = new Board(app);
  board.restaurantData = testRestaurantData(
    {},
    { waiters: [{ _key: 31, kodu: '1003', adisoyadi: '', ceptelefonu: '', kullaniciadi: '' }] },
  );
  board.asksForWaiterCode.set(true);
  // A wrong code gives an empty text and leaves the question open; the right one gives undefined,
  // closes it and sets the waiter's key 31, not his code.
  expect(await board.enterWaiterCode('1004')).toBe('');
  expect([board.asksForWaiterCode.get(), board.restaurantData.waiter.get()]).toEqual([true, '']);
  expect(await board.enterWaiterCode('1003')).toBeUndefined();
  expect([board.asksForWaiterCode.get(), board.restaurantData.waiter.get()]).toEqual([false, 31]);
  // "100" begins both 1003 and 1004, so this one check covers the right code and the wrong one.
  expect(app.messages.join()).not.toContain('100');
});

test.each<[TableSearch, boolean]>([
  [{ by: 'cariunvan', text: 'söğüt' }, true],
  [{ by: 'cariunvan', text: 'çınar' }, false],
  [{ by: 'carikartkodu', text: '120.002' }, true],
  [{ by: 'carikartkodu', text: '120' }, false],
])('an account’s table is looked for by %j', (wanted, isFound) => {
  // The name is matched by any part of it and regardless of case, the code only as a whole: "120"
  // doesn't find "120.002".
  const account = { carikartkodu: '120.002', cariunvan: 'SÖĞÜTPINARI Ltd. Şti.' };
  expect(matchesSearch(wanted, testTable(order(11, account)))).toBe(isFound);
});

test('the cover that is shown is the one that is sent', () => {
  const [{ __masalar }] = createBoardHalls([hall(1, [11])]) as [Hall];
  const table = { ...__masalar[0]!, order: order(11, { kisisayisi: 4, siparistutari: '250' }) };
  // K counts each guest: 15 × 4 = 60. S is charged once, and 12.5 is cut to 12, not rounded. Y is
  // a share of what is left to pay: 10 % of 250 = 25.
  expect(formatCoverTotal('K', '15', table)).toBe('60,00');
  expect(formatCoverTotal('S', '12.5', table)).toBe('12,00');
  expect(formatCoverTotal('Y', '10', table)).toBe('25,00');
});
