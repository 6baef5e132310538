/*
 * Runs orders against a scripted server and checks what is sent, what stays among the order's
 * lines and what is kept as a draft. Most tests get their order from `take`, which hands out the
 * prepared answers one by one and records the lists of lines sent and the drafts saved. A test
 * then adds dishes, sends, and compares the results with these records. Sales that share a store
 * are tested through `userOrders` instead. The global `data` and `connection` are changed in
 * place, so a value set by one test can still be there in the next.
 */
import { connection } from '@/core/connection';
import { data } from '@/core/data';
import { methods } from '@/core/methods';
import { type CallOutcome, webservice } from '@/core/webservice';
import { answeringNumbers } from '@/framework/barcode/testing';
import { createTestServices } from '@/framework/form/testing';
import { pendingSales } from '@/framework/payment/pendingSales';
import type { RestaurantParameters } from '@/restaurant/shared/restaurantParameters';
import { dish, LIRA, tableLine, testHall, testRestaurantData, testTable } from '@/restaurant/shared/testing';
import type { Row, TableInfo } from '@/restaurant/shared/types';
import { type CounterSale, createOrder } from './counterSale';
import type { OrderPlace } from './orderEntry';
import { userOrders } from './orderStore';
import type { OrderDraft } from './pendingOrder';

/**
 * Fields in `more` stand beside the code in the reply, so `done({ result })` is read as
 * `answer.reply.result`. Without an argument the call has succeeded but brings no result.
 */
const done = (more: Row = {}): CallOutcome => ({ state: 'done', reply: { code: 200, ...more } });
const refused: CallOutcome = { state: 'refused', reply: { code: 202 }, reasons: ['Masa kapalı.'] };
/**
 * Without `unsent: true` nobody can tell whether the server has carried out the call. An order
 * that gets this answer must be looked for before it is sent again.
 */
const unknown: CallOutcome = { state: 'unknown' };

/** What the server shows to prove that it searches by time. */
const OLD = [{ _key: 4, _cdate: '2026-03-01 12:00:00' }];

/**
 * The script of one test. `codes`, `saves` and `table` are queues that `take` shortens as it
 * answers, so one array can't serve two orders.
 */
interface Kitchen {
  /** What codes bring, one after the other. */
  codes?: CallOutcome[];
  /**
   * Draft that the new order finds on the device. A test hands over `before.kept.at(-1)` to play
   * the next run of the app.
   */
  left?: OrderDraft;
  par?: Partial<RestaurantParameters>;
  /**
   * Spread over the defaults, so an explicit `table: undefined` takes the test table away, as a
   * sale over the counter needs.
   */
  opening?: Partial<OrderPlace>;
  /** One answer after the other; the last one stays. */
  saves?: CallOutcome[];
  /** What stands on the table when somebody looks; undefined: nobody answers. */
  table?: (Row[] | undefined)[];
  /**
   * Answer to the question for a price. Undefined stands for a waiter who gives none.
   */
  price?: string;
  guests?: string;
  rights?: string[];
  /** More of the order as it is stored. */
  order?: Row;
}

/**
 * Creates an order with its own server. By default the table is read as empty, and saving succeeds
 * with table order key 77.
 */
function take({
  codes = [],
  par,
  opening,
  saves = [done({ key: 77, msg: 'İletildi' })],
  table = [[]],
  price,
  guests,
  left,
  rights,
  order: stored,
}: Kitchen = {}) {
  // Gets one entry for each attempt to save, also if the answer is a refusal or none at all. Its
  // length therefore counts attempts, not orders that arrived.
  const sent: Row[][] = [];
  // Takes answers off the front until one is left, which then stays. With `[unknown, done()]` the
  // first call gets `unknown`, and each later one gets `done()`.
  const next = <T>(answers: T[]) => (answers.length > 1 ? answers.shift()! : answers[0]!);
  const app = createTestServices({
    rights,
    server(method, args) {
      if (method === 'rst_masa_siparis_ekle') {
        sent.push(args.kart.__siparisler);
        return next(saves);
      }
      // An empty array is an answer, a table without dishes. Undefined is no answer, so the order
      // can't conclude anything from it.
      if (method === 'rst_masa_siparis_listele') {
        const result = next(table);
        return result ? done({ result }) : unknown;
      }
      // Reads the head of the queue without taking it, so looking at the single order doesn't use
      // up an answer meant for the table. `stored` comes last and can override the fields before
      // it.
      if (method === 'rst_siparis_getir')
        return done({
          result: { m_kalemler: table[0], siparisturu: 'S', tumsiparistutari: '95', ...stored },
        });
      if (method === methods.barkodOku) return next(codes);
      // The search limited to one row gets the old sale. Any other search finds a sale with key 5,
      // so a sale whose payment was interrupted turns out to be stored.
      if (method === 'rst_siparis_listele') return done({ result: args.limit === 1 ? OLD : [{ _key: 5 }] });
      if (method === 'sis_sistem_zamani_getir') return done({ result: '2026-03-05 10:05:00' });
      // The campaign's fixed price is 50, whatever the dish costs. It matters only where a test
      // turns `hasCampaigns` on.
      if (method === 'rst_stok_restoran_kampanyasi_listele')
        return done({ result: [{ fiyattipi: 'S', sabitfiyat: '50', dovizkey: LIRA, indirimorani: '0' }] });
      return done();
    },
  });
  // One entry for each save of the draft. Undefined as the last entry means that the draft was
  // removed, just as `DraftFile.save` removes it when it gets nothing.
  const kept: (OrderDraft | undefined)[] = [];
  const given = {
    restaurantData: testRestaurantData(par),
    hall: testHall,
    kind: 'table' as const,
    table: testTable(),
    ...opening,
  };
  const order = createOrder(given, app, {
    askForPrice: async () => price,
    askForGuestCount: async () => guests,
    loadDraft: async () => left,
    askWhichRecord: async () => ({}),
    saveDraft: async typed => void kept.push(typed),
  });
  return { order, io: app, sent, kept };
}
const soup = dish('Çorba', 95);
/**
 * The same dish, price and waiter as an order of `soup` by the test waiter, so that it can pass
 * for the order that was sent.
 */
const onTable = [tableLine('Çorba', 95, { _key_rst_garson: 3 })];

test('an order goes out once, in the order in which it was said, with exact keys', async () => {
  const { order, sent, kept } = take();
  await order.addDish(soup);
  await order.addDish(dish('Künefe', 220, { _key: LIRA + 1n }));
  // Both calls start before an answer is there. The second must give false instead of sending the
  // same lines again.
  const [first, second] = await Promise.all([order.send(), order.send()]);
  expect([first, second]).toEqual([true, false]);
  expect(sent).toHaveLength(1);
  // The order's lines have the newest first, but the kitchen gets the oldest first.
  expect(sent[0]!.map(line => line.stokaciklamasi)).toEqual(['Çorba', 'Künefe']);
  expect(sent[0]![1]).toMatchObject({ _key_scf_stokkart: LIRA + 1n, _key_rst_garson: 3n, tutari: 220 });
  expect(kept.at(-1)).toBeUndefined();
});

test('who has typed his code sells what he adds to a colleague’s order', async () => {
  const { order, sent } = take({ par: { asksForWaiterCode: true } });
  await order.addDish(soup);
  // The waiter changes while the order has a line, so `startIfEmpty` must leave that line alone.
  // The soup keeps waiter 3, and only what is added now gets waiter 4.
  order.place.restaurantData.waiter.set(4);
  order.startIfEmpty();
  await order.addDish(dish('Künefe', 220));
  await order.send();
  expect(sent[0]!.map(line => line._key_rst_garson)).toEqual([3n, 4n]);
});

test('whom the last slip was for isn’t charged with what is typed for the next one', async () => {
  const { order, io: app } = take({ opening: { kind: 'unpayable', table: undefined } });
  await order.addDish(soup);
  order.setChoices({ unpayable: '8' });
  await order.send();
  // Its screen was opened again before the answer came, so the order didn't begin anew.
  await order.addDish(dish('Künefe', 220));
  expect([await order.send(), app.messages.at(-1)]).toEqual([false, 'Ödenmez Seçilmeli!']);
});

test('a waiter who is back from a dead spot sends his order at the first try', async () => {
  const { order, io: app, sent } = take();
  await order.addDish(soup);
  // Kept before the method is replaced, because the replacement passes calls on to it. Reading it
  // from `app` in there would make it call itself without end.
  const { callServer } = app;
  // What nobody waits for isn't sent before somebody has looked whether there is a connection again.
  app.callServer = async (method, args, options) =>
    options?.silent && connection.get().connectionLostFlag
      ? { state: 'unknown', unsent: true }
      : callServer(method, args, options);
  // Stands for a ping that finds the connection again. The flag has to be cleared before a silent
  // call is made, or that call comes back as `unsent`.
  jest
    .spyOn(webservice, 'pingWs')
    .mockImplementation(async () => connection.change({ connectionLostFlag: false }));
  connection.change({ connectionLostFlag: true });
  expect([await order.send(), order.problem.get(), sent.length]).toEqual([true, '', 1]);
});

test('what the server refuses stays, says why, and can be sent again', async () => {
  const { order, sent } = take({ saves: [refused, done()] });
  await order.addDish(soup);
  expect(await order.send()).toBe(false);
  expect(order.problem.get()).toBe('Masa kapalı.');
  expect(order.lines.get()).toHaveLength(1);
  // While an order is on its way its lines may not change. After a refusal they must be open
  // again, so that the waiter can correct them.
  expect(order.isLocked(order.lines.get()[0]!)).toBe(false);
  expect(await order.send()).toBe(true);
  expect(sent).toHaveLength(2);
});

// Each case has the answers to successive looks at the table, the number of attempts to save, and
// whether the order has arrived after at most two tries. With `[[], onTable]` the first look finds
// nothing and the second finds the soup, so it is saved once. With `[undefined]` nobody can look,
// and it isn't sent again, because it could then be served twice.
test.each<[string, Kitchen['table'], number, boolean]>([
  ['is there after all', [onTable], 1, true],
  ["isn't there", [[], []], 2, true],
  ['is there by the time of the next try', [[], onTable], 1, true],
  ['was out of sight, and is there', [undefined, onTable], 1, true],
  ['stays out of sight', [undefined], 1, false],
])('an order whose answer was lost: it %s', async (_, table, times, arrives) => {
  const { order, sent } = take({ saves: [unknown, done()], table });
  await order.addDish(soup);
  const first = await order.send();
  // Sends again only after a failure: an order that has arrived has no lines left, and sending it
  // would be refused.
  const second = first || (await order.send());
  expect(second).toBe(arrives);
  expect(sent).toHaveLength(times);
  expect(order.lines.get()).toHaveLength(arrives ? 0 : 1);
});

test('the app dies while an order is on its way: the next one looks before it sends', async () => {
  const before = take({ saves: [unknown], table: [undefined] });
  await before.order.addDish(soup);
  await before.order.send();
  const after = take({ table: [onTable], left: before.kept.at(-1) });
  // Nobody waits for the draft here, so `send` itself has to wait until it is loaded. It then
  // finds the soup on the table and succeeds without saving.
  expect(await after.order.send()).toBe(true);
  expect(after.sent).toHaveLength(0);
  // And should it die once more, it still knows.
  expect(before.kept.at(-1)).toMatchObject({
    isUnknown: true,
    sent: { lines: [{ stokaciklamasi: 'Çorba' }] },
  });
});

test.each([
  [false, ['Çay']],
  // He has an account of his own.
  [true, undefined],
])(
  'the app dies while a sale is paid by card: the next one looks before it sells, and isn’t paid by that card (asks each guest first: %p)',
  async (asksForInfoFirst, next) => {
    const opening = { kind: 'counter' as const, table: undefined };
    const before = take({ opening });
    await before.order.addDish(soup);
    const sale = await (before.order as CounterSale).prepareSale();
    // The session begins with the sale's `begunAt`, which ties this card payment to the sale. The
    // list must be empty at the end, so that the tea can't be paid by it.
    await pendingSales.save({ id: '1', session: `${sale!.begunAt}-0`, total: '90', at: '05.03.2026 10:04' });
    await sale!.notePending({ at: Date.now() });
    const order = take({ opening, left: before.kept.at(-1), par: { asksForInfoFirst } }).order as CounterSale;
    await order.addDish(dish('Çay', 30));
    expect((await order.prepareSale())?.lines.map(line => line.stokaciklamasi)).toEqual(next);
    // The sale before was found at the server and counts as stored. The one line left is the tea
    // of the next guest.
    expect([order.storedSales.get(), order.lines.get().length]).toEqual([1, 1]);
    expect(await pendingSales.list()).toEqual([]);
  },
);

test.each([true, false])(
  'the next guest isn’t charged for the sale before, which got lost: %p, or was refused',
  async isLost => {
    const app = createTestServices({
      server: (method, { limit }) =>
        done({
          result: method === 'sis_sistem_zamani_getir' ? '2026-03-05 10:05:00' : limit === 1 ? OLD : [],
        }),
    });
    const restaurantData = testRestaurantData();
    const none = async () => undefined;
    // Opens the counter for a guest. The store may return a sale that exists already, which is
    // what this test is about.
    const serve = (account: number) => {
      const info = { _key_scf_carikart: account, masanotu: '', kisisayisi: 1 } as TableInfo;
      const opening = { restaurantData, hall: testHall, kind: 'counter' as const, info };
      const order = userOrders().openOrder(opening, app, {
        askForPrice: none,
        askForGuestCount: none,
        askWhichRecord: none,
      });
      order.startIfEmpty();
      return order;
    };
    const before = serve(7);
    await before.addDish(soup);
    // He was only asked for his account again.
    expect(serve(7)).toBe(before);
    const sale = await before.prepareSale();
    const at = Date.now() - 600_000;
    // The payment began ten minutes ago and could last one minute, so its time is over. As the
    // server finds no such sale, it counts as lost.
    if (isLost) await sale!.notePending({ at, until: at + 60_000 });
    sale!.finishPaying(false, isLost ? '' : 'Kasa kapalı.');
    await before.checkSentOrder();
    expect(before.state.get()).toBe('typing');
    // The sale of guest 7 is back in `typing` with its lines. Only its `problem` keeps
    // `isBeingEntered` from choosing it, so it must be set in both cases, or guest 8 would get the
    // soup.
    expect(serve(8).lines.get()).toEqual([]);
    expect(before.place.info).toMatchObject({ _key_scf_carikart: 7 });
    // `userOrders` returns the same store in the next run, where these lines would still be among
    // its sales.
    before.deleteUnsentLines();
  },
);

test.each([
  [false, 9],
  [true, 3],
])(
  'a sale over the counter is booked on the company’s waiter, or on who has typed his code: %p',
  (asksForWaiterCode, waiter) => {
    data.ontanimli__key_rst_garson = 9;
    const { order } = take({ opening: { kind: 'counter', table: undefined }, par: { asksForWaiterCode } });
    expect(order.choices.get().waiter).toBe(waiter);
  },
);

test('what stood on the table before is no answer, whoever ordered it', async () => {
  // The argument is the table's open order. Since the table had one before, a soup found on it
  // proves nothing, and the order is sent a second time.
  const opening = { table: testTable({ _key: 77 }) };
  const { order, sent } = take({ opening, saves: [unknown, done()], table: [onTable] });
  await order.addDish(soup);
  expect(await order.send()).toBe(false);
  expect(await order.send()).toBe(true);
  expect(sent).toHaveLength(2);
});

test('two quick taps are two lines; a campaign that is answered later finds its own', async () => {
  const { order, sent } = take({ par: { hasCampaigns: true } });
  await Promise.all([order.addDish(soup), order.addDish(dish('Pide', 275))]);
  expect(order.lines.get().map(line => line.kalemid)).toEqual([1, 0]);
  await order.send();
  // Both dishes cost the campaign's 50 instead of 95 and 275, so each late answer has reached its
  // own line.
  expect(sent[0]!.map(line => line.tutari)).toEqual([50, 50]);
});

test('a dish without a price asks for it, and without an answer it isn’t ordered', async () => {
  const free = dish('Günün Tatlısı', 0);
  const named = take({ price: '150' });
  await named.order.addDish(free);
  expect(named.order.lines.get()).toMatchObject([{ tutari: '150.00' }]);
  const given = take();
  await given.order.addDish(free);
  expect(given.order.lines.get()).toHaveLength(0);
});

test('a dish whose price is still being asked for goes out with the others', async () => {
  const { order, sent } = take({ price: '150' });
  void order.addDish(soup);
  await Promise.resolve();
  void order.addDish(dish('Günün Tatlısı', 0));
  await Promise.resolve();
  // The question for the price is still open when this is called. `send` must wait for it, or only
  // the soup would go out.
  expect(await order.send()).toBe(true);
  expect(sent[0]).toHaveLength(2);
});

test('what is refused before it is sent', async () => {
  const empty = take();
  await empty.order.addDish(soup);
  // One less than the quantity of 1 takes the line away, so an empty order is sent.
  empty.order.changeQuantity(empty.order.lines.get()[0]!, -1);
  await empty.order.send();
  expect(empty.io.messages).toEqual(['rst00023']);

  // The bill of person 2 is printed, and without rights the waiter can't have it cancelled. With
  // the default rights it is cancelled and the order goes out.
  const billed = take({ opening: { table: testTable({ _key: 77, hesapalindi2: 'E' }) }, rights: [] });
  await billed.order.addDish(soup);
  billed.order.setChoices({ person: '2' });
  await billed.order.send();
  expect(billed.io.messages).toEqual(['Hesap alınmış kişilere sipariş giremezsiniz! (Kişi: 2)']);

  // It would be sold for 0.
  const withoutRate = take({ opening: { table: testTable({ _key: 77, hesapalindi1: 'E' }) } });
  await withoutRate.order.addDish(dish('Viski', 12, { _key_sis_doviz_bilgi: [99] }));
  await withoutRate.order.send();
  expect(withoutRate.io.messages).toEqual(['Döviz kuru sıfır olamaz. Kontrol Ediniz!']);

  expect([...empty.sent, ...billed.sent, ...withoutRate.sent]).toEqual([]);
});

test('a bill that was taken is taken back for one more tea, by whoever may', async () => {
  const { order, io: app } = take({ opening: { table: testTable({ _key: 77, hesapalindi1: 'E' }) } });
  await order.addDish(soup);
  expect(await order.send()).toBe(true);
  const sent = app.calls.map(call => call.args.params ?? call.method);
  // Has to be checked before the order of the calls: if the bill were not cancelled, `findIndex`
  // would give -1, which is also less than the index of the save.
  expect(sent).toContainEqual(expect.objectContaining({ _key: 77, kisino: 1 }));
  expect(sent.findIndex(one => one.kisino === 1)).toBeLessThan(sent.indexOf('rst_masa_siparis_ekle'));
});

test.each([
  [undefined, 0, '-'],
  ['4', 2, '4'],
])('where guests are counted, two quick taps ask once; %p is answered', async (guests, lines, known) => {
  const { order, io: app } = take({ par: { needsGuestCount: true }, guests });
  // Both taps meet the same open question. Its answer decides for both: two lines with "4", none
  // without an answer.
  await Promise.all([order.addDish(soup), order.addDish(soup)]);
  expect(app.messages).toEqual(['Lütfen kişi sayısı giriniz.']);
  expect([order.lines.get().length, order.choices.get().guests]).toEqual([lines, known]);
});

const info = { _key_scf_carikart: 4, _key_ote_poskarti: 0, _key_rst_odenmez: 0, masanotu: '', kisisayisi: 3 };
const cover = { kuvercinsi: 'K', kuvermiktari: '20', kuveraciklama: 'Küver' };

test('a new table gets its information and its cover after the order, with its key', async () => {
  const { order, io: app } = take({ opening: { info, cover }, table: [onTable] });
  await order.addDish(soup);
  await order.send();
  // The array must match in length too, so one more call would fail the test. Key 77 is known only
  // from the reply to the save, which is why the information has to follow it.
  expect(app.calls.map(call => call.args.params ?? call.method)).toMatchObject([
    // Whether others sit there by now.
    { masalaritazele: true },
    'rst_masa_siparis_ekle',
    // Whether somebody else was faster.
    { __where: expect.any(Array) },
    { basitsiparisbilgisiekle: true, _key: 77, _key_scf_carikart: 4 },
    { kuveruygula: true, kisisayisi: 3, _key_rst_masa: 21, kuvercinsi: 'K' },
    // Whether the network has charged it twice.
    { __where: expect.any(Array) },
  ]);
});

// `_user` is who began the stored order, compared with the present user, 5. The last column counts
// the calls that carry a number of guests: 2 with information and cover, 1 without the cover, 0 if
// a colleague began the order or nobody knows who did.
test.each([
  ['a colleague, who charges its cover', 6, 'S', 0],
  ['this waiter, who charges its cover', 5, 'S', 2],
  ['this waiter, who has charged its cover', 5, 'K', 1],
  ['nobody knows whom: no cover is charged twice', undefined, 'S', 0],
])('two have ordered at a new table at once; it was begun by %s', async (_, _user, kalemturu, calls) => {
  data.kullaniciKey = 5;
  const both = [...onTable, tableLine('Çay', 30, { kalemturu })];
  const { order, io: app } = take({ opening: { info, cover }, table: [both], order: { _user } });
  await order.addDish(soup);
  await order.send();
  expect(app.calls.filter(({ args }) => args.params?.kisisayisi)).toHaveLength(calls);
});

test('a dish whose code was read without reception comes onto the order that is sent afterwards', async () => {
  jest.useFakeTimers();
  const { order, sent } = take({ codes: [unknown, done({ result: [{ stokkart: soup }] })] });
  order.scans.add('multi_barcode', { no: '869', miktar: '2' });
  await order.scans.waitUntilSent();
  expect(order.lines.get()).toEqual([]);
  // The code is still waiting after its first try. Sending must read it again first, and the
  // quantity of 2 given with the scan must survive.
  await order.send();
  expect(sent).toMatchObject([[{ _key_scf_stokkart: soup._key, miktar: 2 }]]);
  jest.useRealTimers();
});

test('the count that is set is that of the next dish, scanned or tapped', async () => {
  const { order } = take({ codes: [done({ result: [{ stokkart: soup }] })] });
  order.count.set('3');
  order.scans.add('multi_barcode', { no: '869' });
  // The next one is scanned before the first answer.
  order.scans.add('multi_barcode', { no: '869' });
  // The 3 belongs to the first scan alone and is used up before its answer comes. The second scan
  // counts 1, which makes 3 + 1 = 4 on one line, and the tapped dish gets 1.
  await order.scans.waitUntilSent();
  await order.addDish(dish('Künefe', 220));
  expect(order.lines.get().map(line => [line.stokaciklamasi, line.miktar])).toEqual([
    ['Künefe', '1'],
    ['Çorba', '4'],
  ]);
});

test.each([
  ['a treat', { indirimorani: '100' }],
  ['half a portion', { porsiyon: '0.5' }],
  ['another guest’s', { kisino: '2' }],
])('a scanned dish has a line of its own beside %s', async (_, other) => {
  const { order } = take({ codes: [done({ result: [{ stokkart: soup }] })] });
  const line = await order.addDish(soup);
  // Without this change the scan would be added to the line. The new line comes first in the list,
  // and the changed one stays as it is.
  order.changeLine(line!.kalemid, other);
  order.scans.add('multi_barcode', { no: '869' });
  await order.scans.waitUntilSent();
  expect(order.lines.get()).toMatchObject([{ miktar: '1', tutari: '95.00', kisino: '1' }, other]);
});

// Two cases of 12 make 24, and three make 36. Two scanned bags come to 3, so 1.5 each, but a
// corrected quantity of 3 is taken as the amount itself and not as three bags.
test.each([
  ['a case of 12 bottles', '2100042000049', 'case', '24', '36'],
  ['a bag with its weight from the scales', '2700042015006', 'kilo', '3', '3'],
])('%s is charged as what it holds, also when its quantity is corrected', async (_, no, unit, two, three) => {
  const units = [
    { _key: 'kilo', anabirim: '1', m_barkodlar: [{ barkod: '2700042', turu: 'M', ondalik: '3' }] },
    { _key: 'case', anabirim: '0', oranlama: 'CP', miktar: '12.0000000000' },
  ];
  const read = { stokkart: { ...soup, m_birimler: units }, _key_secilibirim: unit };
  const { order } = take({ codes: [done({ result: [read] })] });
  order.scans.add('multi_barcode', { no, miktar: '2' });
  await answeringNumbers(/ × /, order.scans.waitUntilSent());
  const [line] = order.lines.get();
  expect(line).toMatchObject({ miktar: two, tutari: (95 * Number(two)).toFixed(2) });
  // The correction replaces what the scan has added: the case line ends at 36, not at 24 + 36.
  order.scans.correctQuantity(order.scans.lastScan!, '3');
  await order.scans.waitUntilSent();
  expect(order.lines.get()).toMatchObject([{ miktar: three }]);
});
