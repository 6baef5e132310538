/**
 * Stores what is sent with one tap at a table, a till, a shelf or a door while calls fail in all ways, against the demo
 * company.
 */

import { saveVisit } from '@/accounts/routes/visitRequests';
import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { sameKey } from '@/core/keys';
import { methods, shelfSlipKinds, shelfSlipSources, shelfSlipStates } from '@/core/methods';
import { type CallOutcome, type ServerCall, webservice } from '@/core/webservice';
import { type AppServices, appServices } from '@/framework/appServices';
import { scanTransport } from '@/framework/barcode/scanCalls';
import type { ScanQueue } from '@/framework/barcode/scanQueue';
import { createTestServices } from '@/framework/form/testing';
import { storage } from '@/platform/storage';
import { OpenCompletion } from '@/production/completion/openCompletion';
import { type CounterSale, createOrder } from '@/restaurant/order/counterSale';
import type { OrderPlace } from '@/restaurant/order/orderEntry';
import { BillPayment } from '@/restaurant/payment/billPayment';
import { fetchRestaurantData, preloadParts, type RestaurantData } from '@/restaurant/shared/restaurantData';
import type { Row } from '@/restaurant/shared/types';
import { MovementRecorder } from '@/shelves/slips/movementRecorder';
import { OpenShelfSlip } from '@/shelves/slips/openShelfSlip';
import { OpenStocktake } from '@/warehouse/stocktakes/openStocktake';
import { REPLY_VARIANTS } from '../demo-server/replyVariants.ts';
import { createDemoCompany, keepClockRunning, saveFaults } from '../demo-server/testing.ts';

// Every attempt at a lock succeeds. A test can begin the same work again while the former object
// is still alive, and a real lock could stay with that one.
jest.mock('@/platform/nameLocks', () => ({ nameLocks: { tryLock: async () => true, unlock: () => {} } }));
// As in a browser, where the network can send a call twice.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  systemMayResend: true,
}));

// The panel would go on changing its colours after the tests.
jest.spyOn(infoPanel, 'updatePanel').mockReturnValue();

keepClockRunning();
const demo = createDemoCompany();
demo.setLoggedInUser();
// The same 1 and 2 by which `shelved` asks for the movements further down; the two places have to
// agree.
Object.assign(data, { firma_kodu: 1, donem_kodu: 2 });
let serial = 0;
beforeEach(async () => {
  // Drafts and notes of earlier calls would make the next work look like one that was already
  // sent.
  for (const name of await storage.keys()) await storage.remove(name);
  demo.clearFaults();
  // The number comes with the new minute and goes into slip numbers and amounts, so that they
  // differ between tests.
  serial = demo.advanceToNextMinute();
});

/**
 * One thing that a user stores with a tap. The tests call `begin`, read `count`, call `go` and
 * read `count` again; they look only at the difference, so `begin` may store what it needs as long
 * as that comes before the first count.
 */
interface Work {
  name: string;
  /** The method that stores it. */
  method: string;
  /** Prepares the work; `go` then sends it. `scans`: the queue in whose log the user reads of doubled codes. */
  begin(
    app: AppServices,
  ): Promise<{ go: () => Promise<unknown>; problem: () => string; scans?: ScanQueue<any> }>;
  /** Returns how often the server has stored it. */
  count(): number;
  /** If the network sends the call twice, the server stores it twice. */
  doubles?: true;
  /** If the call didn't arrive, it is sent again by itself once there is a connection. */
  waits?: true;
  /** The device notes that it was sent, although it has no draft. */
  isMarked?: true;
}

/**
 * Prepares what orders and payments share. The first waiter is chosen, the first hall is used, and
 * the dish is the first one with a fiyat1 above 0, so that the bill has something to pay.
 */
const restaurant = async (
  app: AppServices,
): Promise<{ restaurantData: RestaurantData; hall: RestaurantData['halls'][0]; dish: any }> => {
  const restaurantData = (await fetchRestaurantData(app))!;
  await preloadParts(restaurantData);
  restaurantData.waiter.set(restaurantData.waiters[0]!._key);
  const dishes = restaurantData.menu.flatMap(heading => heading.__urunler);
  return {
    restaurantData,
    hall: restaurantData.halls[0]!,
    dish: dishes.find(one => Number(one.fiyat1) > 0)!,
  };
};
/** Returns a table without orders. */
const freeTable = ({ __masalar }: RestaurantData['halls'][0]): any =>
  __masalar.find(table => !linesAt(table._key).length);
/**
 * Asks the server and not the app, so it shows what is really stored. Only lines that meet the
 * three conditions are returned; a table whose lines have been paid counts as free again.
 */
const linesAt = (table: unknown): Row[] =>
  demo.fetchResult('rst_masa_siparis_listele', {
    params: {
      __where: [
        ['_key_rst_masa', '=', table],
        ['durum', '=', 'A'],
        ['odemealindi', '=', 'H'],
      ],
    },
  }) ?? [];
/**
 * Stands in for the screen around an order. No draft is loaded or kept, so each order starts
 * empty, and the question for the number of guests is answered with 2.
 */
const taking = (app: AppServices, opening: any) =>
  createOrder(opening as OrderPlace, app, {
    askForPrice: async () => undefined,
    askForGuestCount: async () => '2',
    loadDraft: async () => undefined,
    saveDraft: async () => {},
    askWhichRecord: async () => undefined,
  });
/**
 * Answers for the payment screen: the proposed amount is taken as it is, and nothing is picked
 * where an account, a card or a record is asked for.
 */
const asked = {
  askForAmount: async (_: unknown, value: string) => value,
  pickAccount: async () => undefined,
  pickGuestCard: async () => undefined,
  askWhichRecord: async () => undefined,
};
/**
 * The limit caps what can be counted: beyond 1000 rows a new payment would no longer show.
 */
const payments = () => demo.fetchResult('rst_tahsilat_listele', { limit: 1000 }).length as number;

/**
 * Set by `begin` and read by `count`, so `begin` has to run first. The test about a table closed
 * by a colleague reads it too.
 */
let table: any;
const works: Work[] = [
  {
    name: 'an order at a table',
    method: 'rst_masa_siparis_ekle',
    doubles: true,
    async begin(app) {
      const { restaurantData, hall, dish } = await restaurant(app);
      table = freeTable(hall);
      const order = taking(app, { restaurantData, hall, table, kind: 'table' });
      await order.addDish(dish);
      return { go: () => order.send(), problem: () => order.problem.get() };
    },
    count: () => linesAt(table._key).length,
  },
  {
    name: 'the payment of a table',
    method: 'rst_selfservis_ekle',
    // The order is really sent here, before the test sets its fault, so that the fault meets only
    // the payment.
    async begin(app) {
      const { restaurantData, hall, dish } = await restaurant(app);
      table = freeTable(hall);
      const order = taking(app, { restaurantData, hall, table, kind: 'table' });
      await order.addDish(dish);
      await order.send();
      const lines = linesAt(table._key);
      // The key of the order is known only from its stored lines, which is why they are read after
      // sending.
      const [{ _key_rst_siparis: _key }] = lines as [Row];
      const collection = new BillPayment(
        {
          restaurantData,
          hall,
          table,
          order: { _key, _key_rst_masa: table._key } as any,
          person: 0,
          lines: lines as any,
        },
        app,
        asked,
      );
      // Enters the payment without saving it. The first method with turu X is used, and the demo
      // company must have one.
      await collection.enterPayment(collection.entry.bill.get().methods.find(way => way.turu === 'X')!);
      return { go: () => collection.save(), problem: () => collection.problem.get() };
    },
    count: payments,
  },
  {
    name: 'a sale over the counter',
    method: 'rst_selfservis_ekle',
    doubles: true,
    // Has no table, and the sale is handed to the payment directly. The server method is the same
    // as for a table, but here a call that arrives twice is stored twice.
    async begin(app) {
      const { restaurantData, hall, dish } = await restaurant(app);
      const order = taking(app, { restaurantData, hall, kind: 'counter' }) as CounterSale;
      await order.addDish(dish);
      const sale = (await order.prepareSale())!;
      const collection = new BillPayment({ restaurantData, hall, person: 0, sale }, app, asked);
      await collection.enterPayment(collection.entry.bill.get().methods.find(way => way.turu === 'X')!);
      return { go: () => collection.save(), problem: () => collection.problem.get() };
    },
    count: payments,
  },
];

/**
 * The same values each time. Two visits made one after the other can't be told apart by their
 * content, which the test for 'the same once more' relies on.
 */
const visit = { islemturu: '7', latitude: 0, longitude: 0, note: '', _key_dag_rota: 3 };
works.push({
  name: 'a visit',
  method: 'dag_rota_ziyaret_ekle',
  doubles: true,
  isMarked: true,
  // saveVisit isn't given the app, so the shared webservice and appServices are redirected to it.
  // A later `begin` redirects them again to its own app.
  async begin(app) {
    jest.spyOn(webservice, 'call').mockImplementation(app.callServer as ServerCall);
    jest.spyOn(appServices, 'askUser').mockImplementation(app.askUser);
    let answer: Awaited<ReturnType<typeof saveVisit>> | undefined;
    // As on the screen, which sends it only once at a time.
    let sending: Promise<void> | undefined;
    const go = async () => {
      answer = await saveVisit(visit);
    };
    return {
      // The second of two taps gets the promise of the first. It is cleared once the call has
      // ended, with or without success, so that a later tap sends again.
      go: () => {
        sending ??= go().finally(() => {
          sending = undefined;
        });
        return sending;
      },
      // Empty as long as nothing was sent, and also when the answer carries no reason.
      problem: () => (answer && 'reason' in answer ? answer.reason : ''),
    };
  },
  count: () => demo.fetchResult('dag_rota_ziyaret_listele', { limit: 1000 }).length,
});

const [slip] = demo.fetchResult('scf_sayimfisi_listele', {
  filters: [{ field: 'durum', operator: '=', value: '1' }],
});
/**
 * An item that has a barcode, has '-' as its takip and has no ozelliksayisi, so that its code
 * alone is enough to count it.
 */
const [tea] = (demo.fetchResult('scf_stokkart_listele', { limit: 50 }) as Row[]).filter(
  one => one.barkodu && one.takip === '-' && !Number(one.ozelliksayisi),
);
/**
 * Adds up amounts and not rows. One scan counts 1, so the sum tells how often it was stored,
 * whether the server keeps it in rows of its own or not.
 */
const countedOf = (stock: unknown): number =>
  (demo.fetchResult('scf_sayimfisi_kalemi_listele', { limit: 1000 }) as Row[])
    .filter(row => sameKey(row._key_scf_sayimfisi, slip._key) && sameKey(row._key_scf_stokkart, stock))
    .reduce((sum, row) => sum + Number(row.sayimmiktari), 0);
works.push({
  name: 'a code in a count',
  method: 'scf_sayimfisi_kalemi_ekle',
  doubles: true,
  waits: true,
  async begin(app) {
    jest.spyOn(webservice, 'call').mockImplementation(app.callServer as ServerCall);
    // The pause between two attempts ends at once, so that repeated sending doesn't slow the tests
    // down.
    const open = new OpenStocktake(slip, { send: scanTransport.send, waitBeforeRetry: async () => {} });
    await open.load();
    let isAdded = false;
    return {
      // The first tap adds the code. isAdded is set before anything is awaited when nothing has
      // failed, so the second tap finds it set and only waits. After a failure a tap deals with
      // the failed code and doesn't add another.
      async go() {
        const [failed] = open.scans.failedCodes;
        // For a code without an answer the screen only offers to look whether it has arrived.
        if (failed?.unsure) await open.codeCounter.resolveUnansweredCode(failed);
        else if (failed) open.scans.retry(failed.id);
        else if (!isAdded) open.scans.add('multi_barcode', { no: tea!.barkodu, miktar: '1' });
        isAdded = true;
        await open.scans.waitUntilSent();
      },
      problem: () => open.scans.failedCodes[0]?.reason ?? '',
      scans: open.scans,
    };
  },
  count: () => countedOf(tea!._key),
});

const workOrder = demo.findRow('ure_is_emri', 'isemrikodu', 'IE-003');
/**
 * The name of the method goes into the params a second time, as wsName.
 */
const linesOf = ({ _key }: Row): Row[] =>
  demo.fetchResult(methods.tamamlamaGetir, {
    params: { _key, turu: 'ISEMRI', wsName: methods.tamamlamaGetir },
  }).__kalemler;
const [shelf] = demo.fetchResult('scf_rafyeri_listele', { limit: 1 });
const shelved = (): Row[] =>
  demo.fetchResult('scf_rafyeri_fisi_islemler_listele', { params: { __firma: 1, __donem: 2 } });
works.push({
  name: 'goods on a shelf',
  method: 'scf_rafyeri_fisi_guncelle',
  doubles: true,
  waits: true,
  async begin(app) {
    jest.spyOn(webservice, 'call').mockImplementation(app.callServer as ServerCall);
    const kart = {
      fisno: `RF${serial}`,
      tarih: '2026-12-31',
      saat: '18:00',
      turu: shelfSlipKinds.entry,
      belgeturu: shelfSlipSources.none,
      surec: shelfSlipStates.open,
      _key_scf_belgeler: [],
      _key_sis_depo: shelf._key_sis_depo,
      aciklama: '',
    };
    // The slip is made directly at the demo company, past the app, so that only the movement on it
    // meets a fault. Its key is needed for the recorder.
    const { key } = (demo.callServer('scf_rafyeri_fisi_ekle', { kart }) as any).reply;
    const recorder = new MovementRecorder(
      { ...kart, _key: key },
      [],
      { decimals: 2, proposesLotQuantity: true },
      { send: scanTransport.send, waitBeforeRetry: async () => {} },
    );
    // First the item, then the shelf. Both must be recognised before the quantity is set, hence
    // the wait.
    for (const no of [tea!.barkodu, shelf.kod]) recorder.scans.add('barkod', { no });
    await recorder.scans.waitUntilSent();
    recorder.input.setQuantity('5');
    // A movement that was sent and got no answer is still pending with `sent` set. It has to be
    // settled; adding it anew could put the goods on the shelf twice.
    const go = () =>
      recorder.input.pendingMovement.get()?.sent
        ? recorder.sender.settleUnansweredMovement()
        : recorder.sender.addMovement();
    return { go, problem: () => recorder.input.problem.get() ?? '', scans: recorder.scans };
  },
  // Each movement is of 5 pieces, so the sum divided by 5 is the number of movements: one that is
  // stored twice adds 10 / 5 = 2.
  count: () => shelved().reduce((sum, row) => sum + Number(row.miktar), 0) / 5,
});

/**
 * Counts the slips themselves, because a test can begin more than one within the same minute and
 * each needs a fisno of its own.
 */
let number = 0;
works.push({
  name: 'a shelf slip',
  method: 'scf_rafyeri_fisi_ekle',
  isMarked: true,
  async begin(app) {
    jest.spyOn(webservice, 'call').mockImplementation(app.callServer as ServerCall);
    jest.spyOn(appServices, 'askUser').mockImplementation(app.askUser);
    const open = new OpenShelfSlip({ mod: 'New', data: { turu: shelfSlipKinds.entry } });
    await open.load();
    open.changeHeader({
      fisno: `RY${++number}`,
      belgeturu: shelfSlipSources.none,
      _key_sis_depo: shelf._key_sis_depo,
    });
    let problem = '';
    // As on the screen, which sends it only once at a time.
    let starting: Promise<void> | undefined;
    const start = async () => {
      // startSlip returns a message or nothing; nothing becomes the empty text that the tests
      // expect after success.
      problem = (await open.startSlip()) ?? '';
    };
    return {
      // Two taps share one start, and the start is forgotten when it ends, so that the next tap
      // tries again.
      go: () => {
        starting ??= start().finally(() => {
          starting = undefined;
        });
        return starting;
      },
      problem: () => problem,
    };
  },
  count: () => demo.fetchResult('scf_rafyeri_fisi_listele', { limit: 1000 }).length,
});

/** A work order that is under way, with a line more than planned. */
works.push({
  name: 'new lines of a work order',
  method: 'ure_uretim_is_emri_tamamla',
  doubles: true,
  async begin(app) {
    const open = new OpenCompletion(
      'ISEMRI',
      workOrder._key,
      app,
      async () => true,
      () => {},
    );
    await open.load();
    // A copy of the last line with _key 0, which makes it a new one. The serial as miktar_gercek
    // gives it an amount that differs from test to test.
    open.lines.addLine({ ...open.lines.values.at(-1)!, _key: 0, miktar_gercek: String(serial) });
    // The draft goes only after a save without a problem. Otherwise it has to stay for the next
    // attempt.
    const go = async () => {
      await open.save();
      if (!open.problem.get()) await open.deleteDraft();
    };
    return { go, problem: () => open.problem.get() };
  },
  count: () => linesOf(workOrder).length,
});

const UNSENT: CallOutcome = { state: 'unknown', unsent: true };
/**
 * There are two ways to hear of a doubled record: the question 'Uyarı!', or a remark in the log of
 * the scan queue. Works without a queue can use only the first.
 */
const isTold = ({ questionTitles }: { questionTitles: string[] }, scans?: ScanQueue<any>): boolean =>
  questionTitles.includes('Uyarı!') || !!scans?.log.get().some(({ isRemark }) => isRemark);

describe.each(works)('$name', ({ method, begin, count, doubles, waits, isMarked }) => {
  test.each(saveFaults)('when its call is %s, it is stored once', async (day, arrives) => {
    // Work that waits for a connection repeats its call within the same `go`. On these three days
    // it is therefore expected to be stored at once, even if the first call didn't arrive.
    const stored = waits && ['offline', 'silent', 'html'].includes(day) ? 1 : arrives;
    // Unset while `begin` runs, so that calls made in preparation go through.
    let today: typeof day | undefined;
    const app = createTestServices({
      server(name, args) {
        // The fault is used up by the first call of the method. A repeated call then reaches a
        // server that works.
        const hit = name === method ? today : undefined;
        if (hit) today = undefined;
        if (hit === 'offline') return UNSENT;
        // Added just before the call that it is meant for, so that no earlier call can use it up.
        if (hit) demo.addFault({ kind: hit, method });
        return demo.callServer(name, args);
      },
    });
    const { go, problem, scans } = await begin(app);
    const before = count();
    today = day;
    // Two taps count once.
    await Promise.all([go(), go()]);
    const twice = day === 'closed' && doubles ? 1 : 0;
    // On the day 'closed' a work that doubles is stored 1 + 1 = 2 times with no problem shown. A
    // work that wasn't stored must show one, and only then is it sent again below.
    expect([count() - before, !problem()]).toEqual([stored + twice, !!stored]);
    if (!stored) await go();
    await new Promise(resolve => setTimeout(resolve));
    expect([count() - before, problem()]).toEqual([1 + twice, '']);
    // The user is told of what the network has doubled. It is never removed without him.
    expect(isTold(app, scans)).toBe(!!twice);
  });

  test('a server that spells everything otherwise stores it too', async () => {
    // Set before `begin`, so that the preparations read the changed spelling too.
    demo.setReplyVariants(...REPLY_VARIANTS);
    const { go, problem } = await begin(createTestServices({ server: demo.callServer }));
    const before = count();
    await go();
    expect([count() - before, problem()]).toEqual([1, '']);
  });

  test('when it was stored, and nothing could be read for a while, it isn’t sent again', async () => {
    // Starts 'well', so that `begin` can read what it needs. On 'last call' the server still works
    // until the tested method has been stored, and from then on, in the 'dark', nothing is
    // answered.
    let day: 'well' | 'last call' | 'dark' = 'well';
    const app = createTestServices({
      server(name, args) {
        // Remembered in a constant because `day` changes on the way: the call is carried out, and
        // yet its own answer is already lost.
        const isLast = day === 'last call' && name === method;
        if (isLast) demo.callServer(name, args);
        if (isLast) day = 'dark';
        return day === 'dark' ? { state: 'unknown' } : demo.callServer(name, args);
      },
    });
    const { go, problem } = await begin(app);
    const before = count();
    day = 'last call';
    await go();
    expect([count() - before, problem()]).toEqual([1, expect.stringMatching(/./)]);
    day = 'well';
    // A work without a draft is begun anew, as its user would do it, and the note on the device
    // has to lead back to the stored one. For a shelf slip this holds although the second `begin`
    // gives it another fisno. The others go on with the same object.
    const again = isMarked ? await begin(app) : { go, problem };
    await again.go();
    expect([count() - before, again.problem()]).toEqual([1, '']);
  });

  test('the same once more, later, is another one', async () => {
    const app = createTestServices({ server: demo.callServer });
    let stored = 0;
    let told = false;
    // The first is stored but its answer is lost, the others are answered slowly. The later ones
    // must not be mistaken for the earlier one.
    for (const day of ['cut', 'slow', 'slow'] as const) {
      const { go, scans } = await begin(app);
      // Read after `begin` in every round, so that each round adds exactly what its own `go` has
      // stored: 1 + 1 + 1 = 3.
      const before = count();
      demo.addFault({ kind: day, method });
      await go();
      stored += count() - before;
      told ||= isTold(app, scans);
      // Moves on to another minute, so that the next round happens later and not at the same time.
      serial = demo.advanceToNextMinute();
    }
    expect([stored, told]).toEqual([3, false]);
  });
});

test('a table that a colleague has closed meanwhile isn’t paid again', async () => {
  const app = createTestServices({ server: demo.callServer });
  const work = works.find(({ name }) => name === 'the payment of a table')!;
  // Sends the order and enters the payment, but leaves it unsaved. The colleague pays the same
  // line in between.
  const mine = await work.begin(app);
  const [line] = linesAt(table._key);
  const { restaurantData, hall } = await restaurant(app);
  const order = { _key: line!._key_rst_siparis, _key_rst_masa: table._key } as any;
  const theirs = new BillPayment(
    { restaurantData, hall, table, order, person: 0, lines: [line] as any },
    app,
    asked,
  );
  await theirs.enterPayment(theirs.entry.bill.get().methods.find(way => way.turu === 'X')!);
  expect(await theirs.save()).toBe(true);
  // Counted after the colleague's payment, so that the difference shows only what the late payment
  // would add.
  const before = work.count();
  // The payment must fail with a message that the table has no open order, and nothing may be
  // stored.
  expect(await mine.go()).toBe(false);
  expect([work.count() - before, mine.problem()]).toEqual([0, expect.stringContaining('açık sipariş yok')]);
});

test('a document whose slip was started late, and unheard, goes on with that slip', async () => {
  const note = demo.findRow('scf_irsaliye', 'fisno', 'IR000001');
  // Holds back the first call that starts a slip, so that the test can let it arrive later.
  let late: (() => unknown) | undefined;
  const app = createTestServices({
    server(name, args) {
      // Once `late` is set, calls of this method pass through as well, so only the first one is
      // withheld. The app is told 'unknown', although at that moment nothing is stored.
      if (late || name !== 'scf_rafyeri_fisi_ekle') return demo.callServer(name, args);
      late = () => demo.callServer(name, args);
      return { state: 'unknown' };
    },
  });
  jest.spyOn(webservice, 'call').mockImplementation(app.callServer as ServerCall);
  jest.spyOn(appServices, 'askUser').mockImplementation(app.askUser);
  // Opens a slip, adds the document and starts it, with a new fisno each time. The key in the
  // result tells which slip the app has ended up with.
  const start = async () => {
    const open = new OpenShelfSlip({ mod: 'New', data: { turu: shelfSlipKinds.exit } });
    await open.load();
    open.changeHeader({
      fisno: `RZ${++number}`,
      belgeturu: shelfSlipSources.IRS,
      _key_sis_depo: shelf._key_sis_depo,
    });
    const joined = await open.addFoundDocument([note as any]);
    return [joined, await open.startSlip(), open.header.get()._key];
  };
  // The document is accepted, but the start ends with a message and without a key.
  expect(await start()).toEqual([true, expect.stringContaining('yanıt alınamadı'), undefined]);
  // Only now does the first call reach the server, which stores the slip while the app knows
  // nothing of it.
  late!();
  // Read before the second start raises `number`, so this is still the fisno of the first slip.
  const { _key } = demo.findRow('scf_rafyeri_fisi', 'fisno', `RZ${number}`);
  // The second start comes with a fisno of its own, yet it has to return the key of the first
  // slip: the document already belongs to that one, and a second slip would split its goods.
  expect(await start()).toEqual([true, undefined, _key]);
});
