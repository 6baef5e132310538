/** Two waiters and a cashier at one table, each with a device and a network of its own, against the demo company. */

import { data } from '@/core/data';
import { sameKey } from '@/core/keys';
import { sumField, toBigOrZero } from '@/core/numbers';
import type { CallOutcome } from '@/core/webservice';
import { createTestServices } from '@/framework/form/testing';
import type { Fault } from '../../demo-server/serverSettings.ts';
import { advanceClockByMinute, createDemoCompany } from '../../demo-server/testing.ts';
import { createBoardHalls, withOrders } from './board/boardTables';
import { fetchTableLines } from './openTable/unpaidLines';
import { type CounterSale, createOrder } from './order/counterSale';
import { ORDER_METHODS } from './order/findSentSale';
import { type OrderDraft, PendingOrder } from './order/pendingOrder';
import { BillPayment } from './payment/billPayment';
import { totalAmount } from './shared/amounts';
import { restaurantCalls } from './shared/restaurantCalls';
import { fetchRestaurantData, preloadParts, type RestaurantData } from './shared/restaurantData';
import type { Hall, Row, Table } from './shared/types';

// As in a browser: only there the network doubles anything.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  systemMayResend: true,
}));

/**
 * One company serves the whole file, so orders and payments of earlier tests stay in it. Tests
 * therefore compare with counts taken before, use a table of their own, or pay at the end so that
 * the next one finds the table closed.
 */
const demo = createDemoCompany();
demo.setLoggedInUser();
Object.assign(data, { anadovizkey: demo.findRow('sis_doviz', 'adi', 'TL')._key, anadovizadi: 'TL' });
let minute = 0;
/**
 * Sets the company's clock one minute further on. Date carries minutes above 59 into the hour, so
 * the 61st call gives 11:01:00; the day in the text is fixed.
 */
const nextMinute = () => {
  const at = new Date(2030, 0, 1, 10, ++minute);
  demo.setClock(`2030-01-01 ${at.toTimeString().slice(0, 8)}`);
};
// A fault that a test added but didn't use up would otherwise hit the next test's calls. The new
// minute keeps records of different tests apart in time.
beforeEach(() => {
  demo.clearFaults();
  nextMinute();
});

/** A phone in the hall. `answers`: whether anything comes back to it. */
async function device(place: number) {
  const network = { answers: true };
  // With `answers` off a call ends as unknown without reaching the company, so it stores nothing
  // either. A question titled "Uyarı!" is answered with "Gönder", and its title is kept in
  // questionTitles, which the tests count.
  const app = createTestServices({
    server: (method, args): CallOutcome =>
      network.answers ? demo.callServer(method, args) : { state: 'unknown' },
    answers: { 'Uyarı!': 'Gönder' },
  });
  const restaurantData = (await fetchRestaurantData(app)) as RestaurantData;
  await preloadParts(restaurantData);
  // `place` is a position in the list of waiters. Two devices with the same place are two phones
  // of one waiter, or his app before and after a restart.
  restaurantData.waiter.set(restaurantData.waiters[place]!._key);
  return { io: app, restaurantData, network };
}
type Device = Awaited<ReturnType<typeof device>>;

/** What the board shows of a table now. */
async function tableOf(
  { io: app, restaurantData }: Device,
  masano: string,
): Promise<{ hall: Hall; table: Table }> {
  // Builds a new hall from the first one at each call, so a table got earlier is a snapshot that
  // doesn't follow later orders. Without an answer the list counts as empty, and the table looks
  // free.
  const [hall] = createBoardHalls(restaurantData.halls) as [Hall];
  const now = await restaurantCalls(app).fetchHallOrders(hall._key);
  const orders = now.state === 'done' ? now.reply.result!.__siparisler : [];
  const shown = withOrders(hall, orders);
  return { hall, table: shown.__masalar.find(table => table.masano === masano)! };
}

/** All that stands there goes to another table, as that was before. */
async function moveTable(on: Device, from: string, to: string): Promise<Table> {
  // Both tables are read before the move. The returned one therefore still has its earlier
  // `order`; use it for its key, as booksOf does, and not to see what stands there now.
  const [{ table }, { table: next }] = [await tableOf(on, from), await tableOf(on, to)];
  await restaurantCalls(on.io).moveTable(table._key, next._key);
  return next;
}

const dishOf = ({ restaurantData }: Device, name: string) =>
  restaurantData.menu.flatMap(heading => heading.__urunler).find(dish => dish.aciklama === name)!;

/** Somebody who answers nothing. */
const unanswered = async () => undefined;
/**
 * Each question ends as if it was left, and no draft is found. Tests spread this first and then
 * replace the questions that they want answered.
 */
const nobody = {
  askForPrice: unanswered,
  askForGuestCount: unanswered,
  askWhichRecord: unanswered,
  loadDraft: unanswered,
  pickAccount: unanswered,
  pickGuestCard: unanswered,
};

/**
 * Types dishes for a table and leaves the sending to the caller, so that a test can change the
 * table or add a fault in between. The order remembers the table as it was at this moment. `kept`
 * gives the draft saved last, undefined when there is none any more.
 */
async function take(
  on: Device,
  masano: string,
  dishes: string[],
): Promise<{ order: PendingOrder; kept: () => OrderDraft }> {
  let kept: OrderDraft | undefined;
  const order = new PendingOrder(
    { restaurantData: on.restaurantData, kind: 'table', ...(await tableOf(on, masano)) },
    on.io,
    {
      ...nobody,
      saveDraft: async typed => {
        kept = typed;
      },
    },
  );
  for (const name of dishes) await order.addDish(dishOf(on, name));
  return { order, kept: () => kept! };
}

/** The kitchen has it, but neither that is heard nor whether it is there. */
async function sendUnheard(order: PendingOrder): Promise<void> {
  // "cut" lets the order reach the company but loses the answer; "silent" loses the look that
  // follows. Both are needed: with the look answered, the order would be found at once and the
  // state wouldn't stay unknown.
  demo.addFault({ kind: 'cut', method: 'rst_masa_siparis_ekle' });
  demo.addFault({ kind: 'silent', method: 'rst_masa_siparis_listele' });
  expect(await order.send()).toBe(false);
}

/**
 * Opens the till for the whole bill of a table. The table must have an open order, or reading its
 * key throws. Whatever amount is proposed is accepted unchanged, so choosing a method pays the
 * full rest.
 */
async function tillOf(on: Device, masano: string): Promise<BillPayment> {
  const { hall, table } = await tableOf(on, masano);
  const now = await restaurantCalls(on.io).fetchBill(table.order!._key);
  const lines = now.state === 'done' ? now.reply.result!.__kalemler : [];
  const opening = { restaurantData: on.restaurantData, hall, table, order: table.order!, person: 0, lines };
  return new BillPayment(opening, on.io, { ...nobody, askForAmount: async (_, value) => value });
}

/**
 * Enters the whole sum as paid by card but doesn't book it: the caller has to call save() on the
 * till. What happens between the two is what several tests are about.
 */
async function pay(on: Device, masano: string): Promise<BillPayment> {
  const till = await tillOf(on, masano);
  await till.enterPayment(till.entry.bill.get().methods.find(method => method.aciklama === 'KREDİ KARTI')!);
  return till;
}

/** A guest at the counter, ready to pay by card. `guests`: those who were there before him. */
async function serve(
  on: Device,
  dish: string,
  guests: CounterSale[] = [],
): Promise<{ order: CounterSale; till: BillPayment }> {
  const opening = { restaurantData: on.restaurantData, hall: on.restaurantData.halls[0]! };
  // The list is read each time it is asked for, so guests who come later are seen too, and an
  // order never gets itself. It mentions `order` before that exists, which works as long as nobody
  // calls it during createOrder.
  const asks = { ...nobody, saveDraft: unanswered, otherSales: () => guests.filter(one => one !== order) };
  const order: CounterSale = createOrder({ ...opening, kind: 'counter' }, on.io, asks);
  guests.push(order);
  await order.addDish(dishOf(on, dish));
  return { order, till: await tillFor(on, order) };
}

/**
 * Prepares what the order holds now as a sale and enters the card payment for it. Also used for
 * the next guest on the same order, whose dishes need a new till.
 */
async function tillFor(on: Device, order: CounterSale): Promise<BillPayment> {
  const opening = {
    restaurantData: on.restaurantData,
    hall: on.restaurantData.halls[0]!,
    person: 0,
    sale: await order.prepareSale(),
  };
  const till = new BillPayment(opening, on.io, { ...nobody, askForAmount: async (_, all) => all });
  await till.enterPayment(till.entry.bill.get().methods.find(method => method.aciklama === 'KREDİ KARTI')!);
  return till;
}

test('a board that opens on a bad network takes credit cards all the same', async () => {
  // Two requests go unanswered, so the plans can be there only if they are asked for a third time.
  demo.addFault({ kind: 'silent', method: 'scf_odeme_plani_listele', times: 2 });
  expect((await device(0)).restaurantData.paymentPlans.map(plan => plan.aciklama)).toContain('KREDİ KARTI');
});

/** All that was ever cooked for a table, and what was paid for it. */
function booksOf(table: Table): { cooked: string[]; due: string; paid: string } {
  // Asks the company directly, so it works while a device has no network. Closed orders are
  // included, which is why the figures of a table grow from test to test. An order that was moved
  // counts for the table where it ended.
  const all: Row[] = demo.fetchResult('rst_siparis_listele', { limit: 500 });
  const own = all.filter(order => sameKey(order._key_rst_masa, table._key));
  const lines = own.flatMap(order => demo.fetchResult('rst_siparis_getir', { key: order._key }).m_kalemler);
  const paid: Row[] = demo.fetchResult('rst_tahsilat_listele', { limit: 500 });
  return {
    cooked: lines.map((line: Row) => `${Number(line.miktar)} ${line.stokadi}`).sort(),
    due: totalAmount(lines).toFixed(2),
    paid: sumField(
      paid.filter(one => own.some(order => sameKey(order._key, one._key_rst_siparis))),
      'tutar',
    ).toFixed(2),
  };
}

/** As somebody does who reads what the screen says: tries again until it is there. */
async function until(step: () => Promise<boolean>): Promise<void> {
  // Four attempts are enough for one fault and the checks after it. Throwing afterwards keeps a
  // step that never succeeds from passing as done.
  for (let times = 0; times < 4; times++) if (await step()) return;
  throw new Error('It never got there.');
}

const FAULTS: Fault['kind'][] = ['cut', 'silent', 'refused', 'failed', 'lost'];
const STEPS = ['the first order', 'a second waiter’s', 'the payment'];
// Five faults at three steps give 15 cases. `at` is the index of the step that is hit, and the
// other two steps run undisturbed.
test.each(FAULTS.flatMap(kind => STEPS.map((step, at) => [kind, step, at] as const)))(
  'one answer is %s at %s: all is cooked once and paid once',
  async (kind, _, at) => {
    // The minute grows by one for each case, so neighbouring cases alternate: minute 2 gives table
    // 1, minute 3 gives table 2.
    const masano = String(1 + (minute % 2));
    const [first, second, cashier] = await Promise.all([device(0), device(1), device(2)]);
    const before = booksOf((await tableOf(first, masano)).table);
    // Adds the fault just before the call it is meant for, and only in the case whose step this
    // is. Otherwise it does nothing.
    const hits = (step: number, method: string) => step === at && demo.addFault({ kind, method });

    const one = await take(first, masano, ['Çay', 'Ayran']);
    hits(0, 'rst_masa_siparis_ekle');
    await until(() => one.order.send());
    const other = await take(second, masano, ['Çay']);
    hits(1, 'rst_masa_siparis_ekle');
    await until(() => other.order.send());
    const till = await pay(cashier, masano);
    hits(2, 'rst_selfservis_ekle');
    await until(() => till.save());

    const { table } = await tableOf(first, masano);
    const after = booksOf(table);
    // Three lines are the two teas and the ayran. A tea is 30 and an ayran 55, so 30 + 55 + 30 =
    // 115.00. An order sent again would raise the first figure, a payment booked again the second.
    expect(after.cooked.length - before.cooked.length).toBe(3);
    expect(toBigOrZero(after.paid).minus(toBigOrZero(before.paid)).toFixed(2)).toBe('115.00');
    // The table is free again, and over all its orders what was due equals what was paid. The
    // drafts must be gone too, or a later run of the app would take up dishes that are long
    // cooked.
    expect([table.order, after.due]).toEqual([undefined, after.paid]);
    expect([one.kept(), other.kept()]).toEqual([undefined, undefined]);
  },
);

// `left` is 1 if the order never arrived. It decides the rest: 2 × 1 = 2 lines are typed again and
// only the water was cooked, or 0 lines remain and three dishes were cooked.
test.each([
  ['arrived', 'cut', '5', 0],
  ['got lost', 'silent', '6', 1],
] as const)(
  'the waiter hears nothing, a colleague takes the money meanwhile: the order that %s is not cooked for the next guests',
  async (_, kind, masano, left) => {
    const [waiter, cashier] = await Promise.all([device(0), device(2)]);
    const drinks = await take(cashier, masano, ['Su']);
    await drinks.order.send();
    const { order } = await take(waiter, masano, ['Çay', 'Ayran']);
    demo.addFault({ kind, method: 'rst_masa_siparis_ekle' });
    // The original is kept and wrapped, so the order call itself still runs with the network on
    // and meets the fault. Switching off before it would keep the order from arriving in the "cut"
    // case.
    const { callServer } = waiter.io;
    waiter.io.callServer = async (method, args) => {
      const outcome = await callServer(method, args);
      // From here on the waiter is in the cellar.
      if (method === 'rst_masa_siparis_ekle') waiter.network.answers = false;
      return outcome;
    };
    expect([await order.send(), order.state.get()]).toEqual([false, 'unknown']);
    await order.checkSentOrder();
    expect(order.state.get()).toBe('unknown');

    // Taking the money closes the table, so the order can no longer be found among what stands
    // open there. The waiter's check has to tell from closed orders whether his arrived.
    await until(async () => (await pay(cashier, masano)).save());
    waiter.network.answers = true;
    advanceClockByMinute();
    await order.checkSentOrder();
    expect([order.state.get(), order.lines.get().length]).toEqual(['typing', 2 * left]);
    const { table } = await tableOf(cashier, masano);
    expect([table.order, booksOf(table).cooked.length]).toEqual([undefined, left ? 1 : 3]);
    // What really is left asks before it goes out.
    order.reopen({ ...order.place, table });
    // Forgets earlier questions, so that the next line counts just those of this send. With no
    // lines left there is nothing to send, and nobody is asked.
    waiter.io.questionTitles.length = 0;
    await order.send();
    expect(waiter.io.questionTitles).toEqual(left ? ['Uyarı!'] : []);
  },
);

test('a new table’s order without an answer went to another table with its guests, where the waiter has served them since: it is still found', async () => {
  const waiter = await device(0);
  const { order } = await take(waiter, '10', ['Çay']);
  await sendUnheard(order);
  await moveTable(waiter, '10', '11');
  // The later ayran makes the new table's order differ from what was sent, so a comparison of
  // whole orders wouldn't recognise the tea.
  await (await take(waiter, '11', ['Ayran'])).order.send();
  advanceClockByMinute();
  nextMinute();
  await order.checkSentOrder();
  // It may be this tea or a colleague's: the waiter is asked before it is sent again.
  expect(order.state.get()).toBe('unknown');
  // Frees table 11 again, since the next test starts with an order of its own there.
  await until(async () => (await pay(waiter, '11')).save());
});

test('two tables are joined and paid while a waiter waits for his answer: he is asked, not told to send it again', async () => {
  const waiter = await device(0);
  // Both tables have an order before the tea is sent, so the move joins two orders instead of
  // taking one to a free table.
  for (const masano of ['10', '11']) await (await take(waiter, masano, ['Su'])).order.send();
  const { order } = await take(waiter, '10', ['Çay']);
  await sendUnheard(order);
  await moveTable(waiter, '10', '11');
  await until(async () => (await pay(waiter, '11')).save());
  advanceClockByMinute();
  nextMinute();
  await order.checkSentOrder();
  // Unknown keeps the tea from being offered as unsent. It was cooked and paid for along with the
  // joined table, so a state of "typing" would invite the waiter to send it a second time.
  expect(order.state.get()).toBe('unknown');
});

// Each row has what stands on the table before the waiter types, what the colleague does
// meanwhile, and how many questions the send must ask. In the second row the table is occupied
// again, but by another order than the one the waiter saw, so he is asked as well.
test.each<[string, string[], (on: Device) => Promise<unknown>, number]>([
  ['pays the table', ['Su'], async on => until(async () => (await pay(on, '14')).save()), 1],
  [
    'pays the table, and other guests sit down,',
    ['Su'],
    async on => {
      await until(async () => (await pay(on, '14')).save());
      await (await take(on, '14', ['Su'])).order.send();
    },
    1,
  ],
  [
    'moves it away',
    ['Su'],
    async on => {
      return moveTable(on, '14', '13');
    },
    1,
  ],
  ['serves the same new guests', [], async on => (await take(on, '14', ['Su'])).order.send(), 0],
])(
  'a colleague %s while somebody types there: nothing is cooked for an empty table unasked',
  async (_, before, meanwhile, questions) => {
    const [waiter, colleague] = await Promise.all([device(0), device(2)]);
    // The last row starts with a free table: it was free when the waiter began, so a colleague's
    // first order there takes nothing away from him and no question is due.
    if (before.length) await (await take(colleague, '14', before)).order.send();
    const { order } = await take(waiter, '14', ['Çay']);
    await meanwhile(colleague);
    await order.send();
    expect(waiter.io.questionTitles).toHaveLength(questions);
    // There is something to pay in each case, because the question is answered with "Gönder" and
    // the tea goes out after all.
    await until(async () => (await pay(colleague, '14')).save());
  },
);

test.each(['silent', 'refused', 'failed'] as const)(
  'a table that can’t be looked at (%s): nothing goes to the kitchen unchecked',
  async kind => {
    const waiter = await device(0);
    const { order } = await take(waiter, '12', ['Çay']);
    // Added once the order is typed, so that it hits the look at the table which send() takes
    // first. It is used up by that, and the second send goes through with the line that was kept.
    demo.addFault({ kind, method: 'rst_menu_getir' });
    expect([await order.send(), order.problem.get(), order.lines.get().length]).toEqual([
      false,
      expect.stringContaining('Masa okunamadı'),
      1,
    ]);
    expect(await order.send()).toBe(true);
  },
);

test('the bill is taken while somebody still types for it: the guests’ next tea takes it back only when he says so', async () => {
  const [waiter, cashier] = await Promise.all([device(0), device(2)]);
  await (await take(waiter, '3', ['Su'])).order.send();
  const { order } = await take(waiter, '3', ['Çay']);
  const { _key } = (await tableOf(cashier, '3')).table.order!;
  // The bill is printed after the waiter's order was opened, so he learns of it from the first
  // send, which stops with the message. Sending again is his consent, and no dialog is involved.
  await restaurantCalls(cashier.io).printBill(_key, 0, {});
  expect([await order.send(), order.problem.get()]).toEqual([
    false,
    expect.stringContaining('Hesap alınmış'),
  ]);
  expect(await order.send()).toBe(true);
  await until(async () => (await pay(cashier, '3')).save());
});

test('dishes that are added while nobody knows go out alone, once the others are found', async () => {
  const waiter = await device(0);
  const { order } = await take(waiter, '17', ['Ayran']);
  await sendUnheard(order);
  // Taken before the two attempts below, which must have no effect on a line that is on its way:
  // it is still there with quantity 1 and locked.
  const [sent] = order.lines.get();
  // It is on its way and can't be changed; two more are another line.
  order.changeQuantity(sent!, 1);
  order.removeLine(sent!.kalemid);
  // The count applies to the dish added next. It becomes a line of its own above the locked one,
  // where merging would give 3 and lose sight of what was sent.
  order.count.set('2');
  await order.addDish(dishOf(waiter, 'Ayran'));
  expect(order.lines.get().map(line => [line.miktar, order.isLocked(line)])).toEqual([
    ['2', false],
    ['1', true],
  ]);
  // The send first finds the single ayran and then sends just the new line. Sending both lines
  // would leave a second "1 Ayran" in the books.
  expect(await order.send()).toBe(true);
  expect(booksOf((await tableOf(waiter, '17')).table).cooked).toEqual(['1 Ayran', '2 Ayran']);
});

test('an order that was thought lost and was changed since: only the difference goes out', async () => {
  const waiter = await device(0);
  const { order } = await take(waiter, '18', ['Ayran']);
  // Nothing reaches the company this time, so after the check a minute later the line can be
  // changed again.
  demo.addFault({ kind: 'silent', method: 'rst_masa_siparis_ekle' });
  await order.send();
  advanceClockByMinute();
  nextMinute();
  await order.checkSentOrder();
  const [line] = order.lines.get();
  // It arrives all the same, when everybody has looked already.
  const late = waiter.io.calls.findLast(call => call.method === 'rst_masa_siparis_ekle')!;
  // Hands the recorded call to the company with the same arguments, past the device, which
  // therefore knows nothing of its arrival.
  demo.callServer(late.method, late.args);
  order.changeQuantity(line!, 1);
  // The line is read anew because the first change may have replaced it; together they raise 1 to
  // 3. As 1 has arrived late, the send has to find it and add 3 - 1 = 2.
  order.changeQuantity(order.lines.get()[0]!, 1);
  expect(await order.send()).toBe(true);
  expect(booksOf((await tableOf(waiter, '18')).table).cooked).toEqual(['1 Ayran', '2 Ayran']);
});

test.each([
  ['at once', 0],
  // Nobody answers any more when it is looked for.
  ['by the next run of the app', 3],
])('an order that the network has sent twice is said so %s', async (_, times) => {
  // Both are the same waiter: the second device stands for his app after a restart.
  const [before, after] = await Promise.all([device(0), device(0)]);
  const { order, kept } = await take(before, '16', ['Künefe']);
  const { cooked } = booksOf(order.place.table!);
  // "closed" makes the network deliver the order twice while the app sends it once. In the second
  // case three looks go unanswered, so the first run can't notice and the task passes to the next
  // one through the draft.
  demo.addFault({ kind: 'closed', method: 'rst_masa_siparis_ekle' });
  if (times) demo.addFault({ kind: 'silent', method: 'rst_masa_siparis_listele', times });
  expect(await order.send()).toBe(true);
  // The send doesn't wait for the look at doubled orders. This lets that finish before the
  // questions are counted.
  await new Promise(setImmediate);
  const next = new PendingOrder(order.place, after.io, {
    ...nobody,
    loadDraft: async () => kept(),
    saveDraft: async () => {},
  });
  // The second visit shows that the same double isn't reported again: the two runs together ask
  // once, whichever notices it. Both copies stay in the books.
  for (let visits = 0; visits < 2; visits++) await next.checkSentOrder();
  expect(booksOf(order.place.table!).cooked.length - cooked.length).toBe(2);
  expect([before.io.questionTitles.length, after.io.questionTitles.length]).toEqual(times ? [0, 1] : [1, 0]);
  expect(next.lines.get()).toEqual([]);
});

// `times` is how often the app itself may send the sale. After "cut" it is found, so once is
// enough; after "silent" it has to be sent again; with "closed" the second copy comes from the
// network and not from the app.
test.each([
  ['cut', 1],
  ['silent', 2],
  ['closed', 1],
] as const)('a sale over the counter, when its answer is %s, is sold and paid once', async (kind, times) => {
  const on = await device(0);
  const sales = () =>
    demo.fetchResult('rst_siparis_listele', { limit: 500 }).filter((one: Row) => one.siparisturu === 'S');
  const before = sales().length;
  const { order, till } = await serve(on, 'Çay');
  demo.addFault({ kind, method: 'rst_selfservis_ekle' });
  await until(() => till.save());
  // The look for a doubled sale runs on after save() has returned, so it needs a turn before its
  // question can be counted.
  await new Promise(setImmediate);
  expect(order.lines.get()).toEqual([]);
  expect(on.io.calls.filter(call => call.method === 'rst_selfservis_ekle')).toHaveLength(times);
  // What the network has doubled is said, and only a person removes it.
  expect([sales().length - before, on.io.questionTitles.length]).toEqual(kind === 'closed' ? [2, 1] : [1, 0]);
});

test('the next guest at the counter waits for no look at the last sale, and what the network has doubled is said all the same', async () => {
  const on = await device(0);
  const sales = () =>
    demo.fetchResult('rst_siparis_listele', { limit: 500 }).filter((one: Row) => one.siparisturu === 'S');
  const before = sales().length;
  let answer = () => {};
  const later = new Promise<void>(resolve => {
    answer = resolve;
  });
  const { callServer } = on.io;
  on.io.callServer = async (method, ...rest) => {
    // Holds back the list of orders until answer() is called. If a sale waited for that list, the
    // first save below would never return.
    if (method === ORDER_METHODS.listMethod) await later;
    return callServer(method, ...rest);
  };
  demo.addFault({ kind: 'closed', method: 'rst_selfservis_ekle' });
  const first = await serve(on, 'Çay');
  for (let guest = 0; guest < 3; guest++) {
    // The first guest has his dish and till from serve(). The later ones use the same order, which
    // is empty again after each sale.
    if (guest) await first.order.addDish(dishOf(on, 'Çay'));
    const till = guest ? await tillFor(on, first.order) : first.till;
    expect(await till.save()).toBe(true);
    advanceClockByMinute();
    nextMinute();
  }
  answer();
  // The look has several calls to make once it is released, so it gets some real time.
  await new Promise(resolve => setTimeout(resolve, 50));
  // Three guests and one doubled sale make 4, and the double is asked about once, although two
  // more sales followed it.
  expect([sales().length - before, on.io.questionTitles.length]).toEqual([4, 1]);
});

test.each([
  ['cut', 0, 1],
  ['silent', 1, 0],
] as const)(
  'a sale whose till was left without an answer (%s) is looked up by itself',
  async (kind, left, sold) => {
    const on = await device(0);
    const { order, till } = await serve(on, 'Filtre Kahve');
    demo.addFault({ kind, method: 'rst_selfservis_ekle' });
    // The server's time stays unanswered too, so save() can't settle the matter itself and the
    // order is left as unknown for checkSentOrder to decide.
    demo.addFault({ kind: 'silent', method: 'sis_sistem_zamani_getir' });
    expect([await till.save(), order.state.get()]).toEqual([false, 'unknown']);
    advanceClockByMinute();
    nextMinute();
    await order.checkSentOrder();
    expect([order.state.get(), order.lines.get().length, order.storedSales.get()]).toEqual([
      'typing',
      left,
      sold,
    ]);
  },
);

// `left` is how many of the two guests still have their tea to pay. The last row stores three
// equal sales for two guests, so one is over.
test.each([
  ['both are stored', 'cut', 'cut', 0],
  ['the first one is stored', 'cut', 'silent', 1],
  ['the second one is stored', 'silent', 'cut', 1],
  ['none is stored', 'silent', 'silent', 2],
  ['the first one is stored twice', 'closed', 'cut', 0],
] as const)(
  'two guests pay for a tea each, and nobody hears whether it worked: %s',
  async (_, first, second, left) => {
    const on = await device(0);
    const guests: CounterSale[] = [];
    for (const kind of [first, second]) {
      // The shared list lets each order know of the other one. Without it both could claim the
      // same stored sale, as the two are alike in dish and sum.
      const { till } = await serve(on, 'Çay', guests);
      demo.addFault({ kind, method: 'rst_selfservis_ekle' });
      demo.addFault({ kind: 'silent', method: 'sis_sistem_zamani_getir' });
      await till.save();
    }
    advanceClockByMinute();
    nextMinute();
    // The second time it is known which sale is whose: then one that is there twice is told.
    for (const order of [...guests, ...guests]) await order.checkSentOrder();
    expect(guests.map(order => order.state.get())).toEqual(['typing', 'typing']);
    // Counts the orders that have lines and doesn't ask which: with one of two equal teas stored,
    // it is enough that exactly one guest still has his.
    expect(guests.filter(order => order.lines.get().length)).toHaveLength(left);
    expect(on.io.questionTitles).toHaveLength(first === 'closed' ? 1 : 0);
  },
);

test('a sale that never arrived isn’t found in the next guest’s equal one, whose answer is still on its way', async () => {
  const on = await device(0);
  const guests: CounterSale[] = [];
  const first = await serve(on, 'Çay', guests);
  demo.addFault({ kind: 'silent', method: 'rst_selfservis_ekle' });
  await first.till.save();
  advanceClockByMinute();
  nextMinute();
  const next = await serve(on, 'Çay', guests);
  const { callServer } = on.io;
  let answer = () => {};
  on.io.callServer = async (method, ...rest) => {
    // The company stores the sale first, and then its answer is held back. So the look below meets
    // a stored sale that nobody has claimed yet.
    const outcome = await callServer(method, ...rest);
    if (method === 'rst_selfservis_ekle')
      await new Promise<void>(resolve => {
        answer = resolve;
      });
    return outcome;
  };
  const paid = next.till.save();
  // Lets the save get as far as the held answer. Before that, answer() is still the empty
  // function, and calling it would release nothing.
  await new Promise(setImmediate);
  await first.order.checkSentOrder();
  // One equal sale is stored and two guests could own it, so the first one must neither take it
  // nor be called unsent. Once the next guest's answer is in, it is his, and the first tea is free
  // to be sent again.
  expect(first.order.state.get()).toBe('unknown');
  answer();
  expect(await paid).toBe(true);
  await first.order.checkSentOrder();
  expect([first.order.state.get(), first.order.lines.get().length]).toEqual(['typing', 1]);
});

test('a sale that never arrived isn’t found in the one before it, also by the next run of the app', async () => {
  const on = await device(0);
  const { order, till } = await serve(on, 'Çay');
  // This tea is stored and answered. The one after it on the same order is alike but gets lost, so
  // the earlier sale is the only one that could be mistaken for it.
  await till.save();
  await order.addDish(dishOf(on, 'Çay'));
  const next = await tillFor(on, order);
  demo.addFault({ kind: 'silent', method: 'rst_selfservis_ekle' });
  await next.save();
  // What the app remembers of the records ends with it.
  data.loginNumber++;
  advanceClockByMinute();
  nextMinute();
  await order.checkSentOrder();
  // The tea is back to be sent. Had the earlier sale been taken for it, no line would be left and
  // the second tea would go unpaid.
  expect([order.state.get(), order.lines.get().length]).toEqual(['typing', 1]);
});

test('a sale without an answer is found again when the house has sold sixty more', async () => {
  const on = await device(0);
  const { order, till } = await serve(on, 'Çay');
  demo.addFault({ kind: 'cut', method: 'rst_selfservis_ekle' });
  demo.addFault({ kind: 'silent', method: 'sis_sistem_zamani_getir' });
  await till.save();
  // The recorded call is repeated with the same arguments, so the sixty others are equal to the
  // lost one in content. They come after the clock was moved on, and push the sought sale far down
  // a list of recent ones.
  const { method, args } = on.io.calls.findLast(call => call.method === 'rst_selfservis_ekle')!;
  advanceClockByMinute();
  nextMinute();
  for (let others = 0; others < 60; others++) demo.callServer(method, args);
  await order.checkSentOrder();
  expect([order.lines.get().length, order.storedSales.get(), order.problem.get()]).toEqual([0, 1, '']);
});

test('a tea that a colleague adds while the till is open: nothing is paid before the new sum was seen', async () => {
  const [waiter, cashier] = await Promise.all([device(0), device(2)]);
  await (await take(waiter, '15', ['Ayran'])).order.send();
  const till = await pay(cashier, '15');
  await (await take(waiter, '15', ['Çay'])).order.send();
  // The till was filled for 55 and the bill is now 55 + 30 = 85. The save stops with the new sum,
  // keeps the 55 as entered and shows 30 as the rest; nothing has been sent to be booked.
  expect(await till.save()).toBe(false);
  expect(till.problem.get()).toContain('85,00');
  expect([till.entry.bill.get().paid, till.entry.bill.get().remaining]).toEqual(['55.00', '30.00']);
  expect(cashier.io.calls.map(call => call.method)).not.toContain('rst_selfservis_ekle');
  // The payment chosen now covers the missing 30, and with that the amounts match the bill again.
  await till.enterPayment(till.entry.bill.get().methods.find(method => method.aciklama === 'KREDİ KARTI')!);
  expect(await till.save()).toBe(true);
});

test('a till that stands open tells the guest what he owes by now, until a colleague has taken it', async () => {
  const [waiter, cashier] = await Promise.all([device(0), device(2)]);
  await (await take(waiter, '15', ['Ayran'])).order.send();
  // No payment is entered here, so the whole new sum is still owed: 55 + 30 = 85.00. A change of
  // the bill is no problem as such, and the text stays empty until the order is closed elsewhere.
  const till = await tillOf(cashier, '15');
  await (await take(waiter, '15', ['Çay'])).order.send();
  await till.refreshBill();
  expect([till.entry.bill.get().remaining, till.problem.get()]).toEqual(['85.00', '']);
  await until(async () => (await pay(waiter, '15')).save());
  await till.refreshBill();
  expect(till.problem.get()).toBe('Masada açık sipariş yok.');
});

test('all of a bill becomes a treat while the till is open: the money goes back, and the table closes', async () => {
  const [waiter, cashier] = await Promise.all([device(0), device(2)]);
  await (await take(waiter, '15', ['Ayran'])).order.send();
  const till = await pay(cashier, '15');
  const { table } = await tableOf(waiter, '15');
  const [line] = (await fetchTableLines(waiter.io, table._key))!;
  // A discount of 100 percent brings the only line from 55 to 0, while the till still holds a card
  // payment of 55.
  await restaurantCalls(waiter.io).changeLinePrice(line!, { fiyattipi: '1', fiyat: '55', indyuzde: '100' });
  // The blank before 0,00 matters: without it a text with 10,00 or 50,00 would match as well.
  expect([await till.save(), till.problem.get()]).toEqual([false, expect.stringContaining(' 0,00 TL')]);
  // Takes back the 55 that was entered. A bill of 0 then matches no payment at all, and saving
  // closes the table.
  till.entry.clearAmounts();
  expect([await till.save(), (await tableOf(waiter, '15')).table.order]).toEqual([true, undefined]);
});

test('two take the money for one bill at the same moment: the one who was refused isn’t told that it is booked', async () => {
  const [first, second] = await Promise.all([device(1), device(2)]);
  await (await take(first, '11', ['Su'])).order.send();
  // Both tills are filled before either saves, so each has seen the bill open. Filling the second
  // one after the first save would find no order to pay.
  const tills = await Promise.all([first, second].map(on => pay(on, '11')));
  await Promise.all(tills.map(till => till.save()));
  expect([first, second].map(({ io: app }) => app.messages.join())).toEqual([
    expect.stringContaining('Tahsil edildi'),
    expect.not.stringContaining('Tahsil edildi'),
  ]);
  expect(second.io.messages.join()).toContain('başkası');
});

test('a tea that arrives when its table was paid a moment ago: the waiter hears that nobody has paid for it', async () => {
  const [waiter, cashier] = await Promise.all([device(0), device(2)]);
  await (await take(waiter, '11', ['Su'])).order.send();
  const { order } = await take(waiter, '11', ['Çay']);
  const { callServer } = waiter.io;
  waiter.io.callServer = async (method, args) => {
    // The cashier books the money after the waiter's send has looked at the table and just before
    // the order reaches the company. No check made beforehand can notice this, so the warning has
    // to come afterwards.
    if (method === 'rst_masa_siparis_ekle') await (await pay(cashier, '11')).save();
    return callServer(method, args);
  };
  // The order did go out, so send() returns true; the one question is what tells the waiter. The
  // tea stands on an order of its own, which is paid below.
  expect([await order.send(), waiter.io.questionTitles]).toEqual([true, ['Uyarı!']]);
  await (await pay(cashier, '11')).save();
});

test('money without an answer, and the table is moved to others: it isn’t called paid while it stands open there', async () => {
  const [waiter, cashier] = await Promise.all([device(0), device(2)]);
  await (await take(waiter, '8', ['Su'])).order.send();
  await (await take(waiter, '9', ['Ayran'])).order.send();
  const till = await pay(cashier, '8');
  demo.addFault({ kind: 'silent', method: 'rst_selfservis_ekle' });
  const { callServer } = cashier.io;
  cashier.io.callServer = async (method, args) => {
    const outcome = await callServer(method, args);
    // The payment is lost, and before the till can look, its order goes to table 9. Table 8 is
    // then free, just as it would be after a payment, so a free table alone must not count as
    // proof.
    if (method === 'rst_selfservis_ekle') {
      await moveTable(waiter, '8', '9');
    }
    return outcome;
  };
  expect([await till.save(), till.isPaid.get()]).toEqual([false, false]);
  await until(async () => (await pay(waiter, '9')).save());
});

test('an order that got lost isn’t found in the same dish that was moved there from another table', async () => {
  const waiter = await device(0);
  await (await take(waiter, '8', ['Künefe'])).order.send();
  // Lets whatever the send left running finish before the same dish is typed for the other table.
  await new Promise(setImmediate);
  const { order } = await take(waiter, '10', ['Künefe']);
  demo.addFault({ kind: 'silent', method: 'rst_masa_siparis_ekle' });
  expect(await order.send()).toBe(false);
  // Table 10 now has a künefe that equals the lost one in all but its origin. Taking it for the
  // lost one would leave a guest without his dish, so the books must show two.
  const to = await moveTable(waiter, '8', '10');
  expect(await order.send()).toBe(true);
  expect(booksOf(to).cooked).toEqual(['1 Künefe', '1 Künefe']);
});

test('a dish is refused while its table is joined with one that has the same: it is still to be sent', async () => {
  // Both devices belong to the same waiter, so his name on the moved künefe can't tell it from the
  // refused one.
  const [waiter, other] = await Promise.all([device(0), device(0)]);
  await (await take(waiter, '7', ['Su'])).order.send();
  await (await take(other, '6', ['Künefe'])).order.send();
  const { order } = await take(waiter, '7', ['Künefe']);
  demo.addFault({ kind: 'refused', method: 'rst_masa_siparis_ekle' });
  const { callServer } = waiter.io;
  waiter.io.callServer = async (method, args) => {
    const outcome = await callServer(method, args);
    // The move comes after the refusal and before the order looks at its table again, where it
    // then finds the same dish.
    if (method === 'rst_masa_siparis_ekle') {
      await moveTable(other, '6', '7');
    }
    return outcome;
  };
  expect([await order.send(), order.lines.get().length]).toEqual([false, 1]);
  // Puts the plain call back, as the wrapper would move table 6 again with the next send.
  waiter.io.callServer = callServer;
  await until(() => order.send());
  const { cooked } = booksOf(order.place.table!);
  // One künefe came from table 6 and one was sent on the second attempt. The table also has water,
  // so just this dish is counted.
  expect(cooked.filter(dish => dish === '1 Künefe')).toHaveLength(2);
  await until(async () => (await pay(waiter, '7')).save());
});

test('an order without an answer, and its new table is moved: it isn’t called lost while it stands there', async () => {
  const [waiter, colleague] = await Promise.all([device(0), device(2)]);
  const { order } = await take(waiter, '4', ['Künefe']);
  await sendUnheard(order);
  // The order stood alone on its table, so the move leaves table 4 free, and looking there alone
  // would suggest that it never arrived.
  await moveTable(colleague, '4', '10');
  advanceClockByMinute();
  nextMinute();
  await order.checkSentOrder();
  // Only the waiter can say that it is this one.
  expect([order.state.get(), order.lines.get().length]).toEqual(['unknown', 1]);
  await until(async () => (await pay(colleague, '10')).save());
});
