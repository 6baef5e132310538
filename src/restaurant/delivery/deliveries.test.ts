/*
 * Checks which tab an order belongs on, and how Deliveries behaves when answers are missing,
 * refused or late. Most of the tests build their services with `board`, whose fake server answers
 * from a list of orders and records the calls; two use the demo server, where sorting and dates
 * matter. The user's keys must be in `data` before a Deliveries is created, since it copies them
 * on construction. Several tests change the server's orders between two calls, to play another
 * courier or a change whose answer got lost.
 */
import { data } from '@/core/data';
import { addDays, today } from '@/core/days';
import { keyOf } from '@/core/keys';
import type { RestaurantOrderLine, RestaurantOrderRow } from '@/core/records/restaurant';
import type { CallOutcome } from '@/core/webservice';
import { createTestServices } from '@/framework/form/testing';
import type { Row } from '@/restaurant/shared/types';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { Deliveries } from './deliveries';
import { addSlipNumber, FINISHED, isOnTab, MINE, WAITING } from './deliveryOrder';

// Beyond what a double can hold.
const ME = 9223365439785136701n;
/**
 * `order` adds its second argument to this. Doubles of this size are 1024 apart, so most of ten
 * neighbouring keys would become equal if they were ever turned into plain numbers.
 */
const KEY = 9223365439785136800n;
/**
 * An order of the house that waits: nobody's, not cancelled and not paid. Tests only name what
 * differs from this.
 */
const own = { durum: 'A', _key_rst_garson: 0, siparisturu: 'P', paketsiparisodemesialindi: 'H' };
const order = (more: Row = {}, at = 0) =>
  ({ _key: KEY + BigInt(at), fisno: `P${at}`, ...own, ...more }) as RestaurantOrderRow;
const YS = { yemeksepetimi: 'E', yemeksepetisiparisno: 'YS-1' };
const GY = { getiryemekmi: 'E', getiryemeksiparisno: 'GY-1' };

// For orders of the house `durum` decides; for those of a platform `kuryedurum` does. So a paid
// order without a courier is on no tab if it is the house's own, but still waits if it came
// through a platform with `kuryedurum` "B".
test.each<[string, Row, number[]]>([
  ['waits', {}, [WAITING]],
  ['is another’s', { _key_rst_garson: 9223365439785130005n }, []],
  ['is mine', { _key_rst_garson: ME }, [MINE]],
  ['own, paid, without a courier', { durum: 'P' }, []],
  ['platform’s, paid, waits', { ...YS, durum: 'P', kuryedurum: 'B' }, [WAITING]],
  ['platform’s, on its way with nobody', { ...GY, durum: 'P', kuryedurum: 'Y' }, []],
  ['platform’s, on its way with me', { ...GY, durum: 'P', kuryedurum: 'Y', _key_rst_garson: ME }, [MINE]],
  ['platform’s, delivered', { ...YS, durum: 'P', kuryedurum: 'T', _key_rst_garson: ME }, [FINISHED]],
  ['cancelled', { durum: 'İ', _key_rst_garson: ME }, [FINISHED]],
])('an order that %s', (_, values, tabs) => {
  // The order is tried on all three tabs and the whole result compared, so a case also fails if
  // the order shows up on a tab too many.
  expect([WAITING, MINE, FINISHED].filter(tab => isOnTab(order(values), tab as 0, ME))).toEqual(tabs);
});

test('a slip that is scanned twice stands once in the list', () => {
  // Step by step the list is ["3"], then ["1", "3"]; " 3x" is read as the 3 that is already there,
  // and a blank adds nothing.
  expect(['3', '1', ' 3x', ' '].reduce(addSlipNumber, [] as readonly string[])).toEqual(['1', '3']);
});

const done = (result?: unknown): CallOutcome => ({ state: 'done', reply: { code: 200, result } });
const refused: CallOutcome = { state: 'refused', reply: { code: 202 }, reasons: ['Olmaz'] };
/**
 * No answer came, so the change may or may not have been carried out; Deliveries has to look at
 * the orders to find out.
 */
const unknown: CallOutcome = { state: 'unknown' };

/** `answers` by method; for the many meanings of `rst_menu_getir`, by the field that says which. */
function board(
  orders: RestaurantOrderRow[],
  answers: Record<string, CallOutcome | (() => CallOutcome)> = {},
) {
  // Has to come before `new Deliveries` below, which reads courier and branch from `data` once,
  // when it is created.
  Object.assign(data, { ontanimli__key_rst_garson: ME, ontanimli_sube_key: 1 });
  const app = createTestServices({
    server(method, args) {
      // The first name that fits wins, either as the method or as a field with a truthy value in
      // `params`. `{ kuryeata: … }` thus answers only the requests that carry `kuryeata`, whatever
      // their method.
      const name = Object.keys(answers).find(one => one === method || args.params?.[one]);
      const answer = name && answers[name];
      // A function is run at the time of the call, so it can change the orders first and then
      // answer as if nothing was known of it.
      if (answer) return typeof answer === 'function' ? answer() : answer;
      // The array itself is handed out, not a snapshot from the start: a test that replaces
      // `orders[0]` changes what the next fetch returns. Other calls without a prepared answer
      // succeed with an empty list.
      return done(method === 'rst_siparis_listele' ? orders : []);
    },
    answers: { 'Sipariş İptal': 'Kapat' },
  });
  // Matches part of the method's name or a field of `params`. `sent('durum_guncelle')` therefore
  // finds the calls to both platforms, and `sent('kuryeata')` finds the assignments.
  const sent = (part: string) =>
    app.calls.filter(({ method, args }) => method.includes(part) || args.params?.[part]);
  return { deliveries: new Deliveries(app), io: app, sent };
}

test('a bag that waits is on the board, however many were brought before it', async () => {
  const demo = createDemoCompany();
  const at = (time: string) => demo.setClock(`2030-01-01 ${time}`);
  const known = demo
    .fetchResult('rst_siparis_listele', { limit: 500 })
    .find((one: Row) => one.siparisturu === 'P');
  // Key and number are taken off, so the rest can serve as a template for new orders with numbers
  // of their own.
  const { _key, fisno, ...delivery } = demo.fetchResult('rst_siparis_getir', { key: known._key });
  const brought = { ...delivery, durum: 'K', _key_rst_garson: ME };
  at('10:00:00');
  // These 500 fill a whole answer by themselves. The waiting order is created an hour later, so it
  // is only found if the newest orders are asked for first.
  for (let i = 0; i < 500; i++) demo.callServer('rst_siparis_ekle', { kart: { ...brought, fisno: `E${i}` } });
  at('11:00:00');
  demo.callServer('rst_siparis_ekle', {
    kart: { ...delivery, durum: 'A', _key_rst_garson: 0, fisno: 'YENI' },
  });
  // The branch must be that of the copied order, as the orders are fetched for one branch only.
  Object.assign(data, { ontanimli__key_rst_garson: ME, ontanimli_sube_key: keyOf(delivery._key_sis_sube) });
  const deliveries = new Deliveries(createTestServices({ server: demo.callServer }));
  await deliveries.refresh();
  expect(deliveries.orders.get()!.map(one => one.fisno)).toContain('YENI');
});

test('what was brought the day before yesterday is off the board', async () => {
  const demo = createDemoCompany();
  const known = demo.findRow('rst_siparis', 'siparisturu', 'P');
  // `_date` is taken off as well, since the finished tab is filtered by it and the copies
  // shouldn't bring along the date of their template.
  const { _key, fisno, _date, ...delivery } = demo.fetchResult('rst_siparis_getir', { key: known._key });
  const bring = (fisno: string) =>
    demo.callServer('rst_siparis_ekle', { kart: { ...delivery, fisno, durum: 'K', _key_rst_garson: ME } });
  // The limit is yesterday at the present time, so noon two days ago lies at least 12 hours before
  // it, at whatever hour the test runs.
  demo.setClock(`${addDays(today(), -2)} 12:00:00`);
  bring('ÖNCEKİ');
  demo.setClock('');
  bring('BUGÜNKÜ');
  Object.assign(data, { ontanimli__key_rst_garson: ME, ontanimli_sube_key: keyOf(delivery._key_sis_sube) });
  const deliveries = new Deliveries(createTestServices({ server: demo.callServer }));
  // Set directly and not through `showTab`, which would fetch the orders by itself.
  deliveries.tab.set(FINISHED);
  await deliveries.refresh();
  expect(deliveries.orders.get()!.map(one => one.fisno)).toEqual(['BUGÜNKÜ']);
});

test('ten orders are taken over in one request, by their exact keys', async () => {
  const ten = Array.from({ length: 10 }, (_, at) => order({}, at));
  const { deliveries, sent } = board(ten);
  // Needed because `takeOverAll` looks the numbers up among the orders that are shown, not on the
  // server.
  await deliveries.refresh();
  // P3 exists and P99 doesn't. One unknown number stops the whole request, so P3 isn't assigned
  // either.
  expect(await deliveries.takeOverAll(['P3', 'P99'])).toBe(false);
  expect(sent('kuryeata')).toHaveLength(0);
  // The numbers go in backwards, yet the keys are expected in the order of the board. The
  // comparison with the original bigints would fail if a key had been rounded.
  expect(await deliveries.takeOverAll(ten.map(one => one.fisno).reverse())).toBe(true);
  expect(sent('kuryeata').map(call => call.args.params)).toEqual([
    { kuryeata: true, _key_rst_garson: ME, kayitlar: ten.map(one => [one._key]) },
  ]);
});

test('what is chosen while another order is on its way is done, too', async () => {
  const [one, two] = [order({}, 1), order({}, 2)] as [RestaurantOrderRow, RestaurantOrderRow];
  const { deliveries, sent } = board([one, two]);
  const line = { _key: 9223365439785130007n } as unknown as RestaurantOrderLine;
  // All four are started without waiting in between. Changes run in turn, so the later ones are
  // queued while the first is busy, and none is dropped.
  const all = [
    deliveries.takeOver(one),
    deliveries.takeOver(two),
    deliveries.returnLine(one, line, '1', ''),
    deliveries.markDelivered(one),
  ];
  expect(await Promise.all(all)).toEqual([true, true, true, true]);
  // A single order is sent as the row that was read, unlike the list of keys for several; that is
  // why `fisno` can be read from `kayitlar`.
  expect(sent('kuryeata').map(({ args }) => args.params.kayitlar.fisno)).toEqual(['P1', 'P2']);
});

test('an order that somebody else took meanwhile is refused', async () => {
  const orders = [order()];
  const { deliveries, io: app, sent } = board(orders);
  await deliveries.refresh();
  // Changed after the refresh: the board still shows the order as free, and only the new fetch
  // just before the assignment finds that it is gone.
  orders[0] = order({ _key_rst_garson: 9223365439785130005n });
  expect(await deliveries.takeOverAll(['P0'])).toBe(false);
  expect([app.questionTitles, sent('kuryeata')]).toEqual([['Uyarı!'], []]);
});

test.each([
  ['has lost its answer', unknown],
  ['the browser has sent twice', refused],
])('a take-over that %s counts when the orders are mine', async (_, answer) => {
  const orders = [order()];
  // The server carries the assignment out but doesn't confirm it. Deliveries then fetches the
  // courier's own orders and finds this one there, which counts as success.
  const kuryeata = () => {
    orders[0] = order({ _key_rst_garson: ME });
    return answer;
  };
  const { deliveries } = board(orders, { kuryeata });
  await deliveries.refresh();
  expect(await deliveries.takeOverAll(['P0'])).toBe(true);
});

test.each<[string, Row, CallOutcome, string | undefined, number]>([
  ['unpaid, is on its way', YS, done(), 'OnDelivery', 1],
  ['paid, counts as delivered', { ...YS, paketsiparisodemesialindi: 'E' }, done(), 'Delivered', 1],
  ['of GetirYemek, in its own words', GY, done(), 'siparisyolda', 1],
  ['that the platform refuses, stays', GY, refused, 'siparisyolda', 0],
  ['of the house, concerns no platform', {}, done(), undefined, 1],
])('an order %s', async (_, values, answer, state, times) => {
  const methods = ['rst_yemeksepeti_durum_guncelle', 'rst_getiryemek_durum_guncelle'];
  const one = order(values);
  // Both platforms get the same answer, so one table can serve both. An order of the house calls
  // neither.
  const { deliveries, sent } = board([one], Object.fromEntries(methods.map(name => [name, answer])));
  expect(await deliveries.takeOver(one)).toBe(times === 1);
  // The platform is told before the order is assigned. If it refuses, no assignment follows, hence
  // 0 calls of `kuryeata` although a state was sent.
  expect(sent('durum_guncelle')[0]?.args.kart.state).toBe(state);
  expect(sent('kuryeata')).toHaveLength(times);
});

test.each<[string, CallOutcome, string, number]>([
  ['done', done(), 'A', 1],
  ['refused', refused, 'A', 0],
  ['unanswered and not done', unknown, 'A', 0],
  ['unanswered but done', unknown, 'İ', 1],
  ['done, and refused when the browser sent it again', refused, 'İ', 1],
])('a cancel that was %s: the platform hears only what is true', async (_, answer, durum, times) => {
  const one = order(YS);
  // The order is only read again if the cancel wasn't confirmed. "İ" then shows that it was
  // carried out nevertheless, and the platform is told; with "A" it isn't.
  const { deliveries, sent } = board([one], { rst_masa_iptal: answer, rst_siparis_getir: done({ durum }) });
  expect(await deliveries.cancelOrder(one, { reason: 'Çok_bekledi' })).toBe(times === 1);
  expect(sent('durum_guncelle').map(({ args }) => [args.kart.state, args.kart.reason])).toEqual(
    times ? [['Cancelled', 'Çok_bekledi']] : [],
  );
});

test('two quick taps at the door open one till', async () => {
  const one = order();
  const { deliveries, io: app, sent } = board([one]);
  const open = jest.spyOn(app, 'openScreen');
  // Both calls wait until nothing is running. The first then starts reading, the second finds it
  // busy and ends without a message, so there is one fetch and one screen.
  await Promise.all([deliveries.openPaymentScreen(one), deliveries.openPaymentScreen(one)]);
  expect(open.mock.calls.map(([screen]) => screen)).toEqual(['Rst1000Tahsilat']);
  expect([sent('rst_siparis_getir').length, app.messages]).toEqual([1, []]);
});

test.each([done(), unknown])('a dish that went back at the door is seen no more: %j', async answer => {
  const one = order();
  const line = { _key: 9223365439785130007n, miktar: '1' } as unknown as RestaurantOrderLine;
  // Shared with the fake server below, which takes the dish away even when its answer is lost. It
  // hands out copies, so the lines already shown don't change until they are fetched again.
  const lines = [line];
  const { deliveries } = board([one], {
    rst_siparis_getir: () => done({ m_kalemler: [...lines] }),
    rst_satir_iade() {
      lines.pop();
      return answer;
    },
  });
  // The order must be shown first, because `returnLine` replaces the shown lines only if this very
  // order is still open.
  await deliveries.showLines(one);
  expect(deliveries.shownOrder.get()?.lines).toEqual([line]);
  await deliveries.returnLine(one, line, '1', '');
  expect(deliveries.shownOrder.get()?.lines).toEqual([]);
});

test('a courier who has left an order’s dishes isn’t taken back there when one of them is off the bill', async () => {
  const one = order();
  const line = { _key: 9223365439785130007n, miktar: '1' } as unknown as RestaurantOrderLine;
  const { deliveries } = board([one]);
  // With 0 the courier leaves right after the return has started, with 3 a little later, while it
  // is under way. In both cases the lines fetched at the end must not open the order again.
  for (const leavesAfter of [0, 3]) {
    await deliveries.showLines(one);
    const returned = deliveries.returnLine(one, line, '1', '');
    // Each turn lets the promise callbacks that are already waiting run, which moves the return on
    // without finishing it by a timer.
    for (let turn = 0; turn < leavesAfter; turn++) await Promise.resolve();
    deliveries.shownOrder.set(undefined);
    await returned;
    expect(deliveries.shownOrder.get()).toBeUndefined();
  }
});

test.each([
  ['2', []],
  ['1', ['Uyarı!']],
])(
  'of three pides one goes back, %s are left: the courier hears when it was one too many',
  async (left, asked) => {
    const one = order();
    const line = { _key: 9223365439785130007n, miktar: '3' } as unknown as RestaurantOrderLine;
    // This is what the server has after the return. Three less one makes 2 expected: 2 left is
    // fine, while 1 is below that and brings the warning.
    const { deliveries, io: app } = board([one], {
      rst_siparis_getir: done({ m_kalemler: [{ ...line, miktar: left }] }),
    });
    // Sets the shown lines without a fetch, which would already return the reduced quantity. The
    // expected rest is counted from these, so they have to hold the 3 from before.
    deliveries.shownOrder.set({ order: one, lines: [line] });
    await deliveries.returnLine(one, line, '1', '');
    expect(app.questionTitles).toEqual(asked);
  },
);
