/**
 * Evenings at random: three phones in one hall, each an app of its own with a slow and forgetful network. Whatever
 * happens, each dish that was typed is cooked once and paid once, or somebody was told. One seed is always the same
 * evening; `SEEDS=1-500 TELL=<folder>` plays many, and writes down what happened on the bad ones.
 */

import { writeFileSync } from 'node:fs';
import type { CallOutcome } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { createDemoCompany, createRandom, type Random } from '../../demo-server/testing.ts';
import type { Board } from './board/board';
import type { Deliveries } from './delivery/deliveries';
import type { CounterPlace, CounterSale } from './order/counterSale';
import type { PendingOrder } from './order/pendingOrder';
import type { BillPayment } from './payment/billPayment';
import type { PaymentParams } from './payment/billToPay';
import { runUnlessBusy } from './shared/runUnlessBusy';
import type { Row, Table } from './shared/types';

// As in a browser: only there the network doubles anything.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  systemMayResend: true,
}));

/** Each of them once ended badly. */
const BAD = [4, 6, 12, 17, 22, 28, 30, 36, 40, 69, 230, 252, 388, 451, 471, 515, 693, 714, 793, 917];
/**
 * Without SEEDS the split gives one empty text, which becomes 0, so `first` is falsy and the list
 * below is played. "7" plays seed 7 alone, since `last` falls back to `first`, and "3-5" plays 3,
 * 4 and 5.
 */
const [first, last = first] = (process.env.SEEDS ?? '').split('-').map(Number) as [number, number?];
const SEEDS = first ? Array.from({ length: last! - first + 1 }, (_, i) => first + i) : BAD;

/**
 * One server for all seeds, so `play` has to reset its data and faults before each evening.
 */
const demo = createDemoCompany();
/**
 * Lets work that needs no network run on: each `setImmediate` comes only after the promise
 * callbacks that are already due. Three rounds also cover short chains that start an immediate of
 * their own.
 */
const settled = async () => {
  for (let i = 0; i < 3; i++) await new Promise(setImmediate);
};
const tableNo = (text: string) => /Masa (\d+):/.exec(text)?.[1];
const sumSaid = (text: string) => /Tahsil edildi: (.+?) TL/.exec(text)?.[1];

const WRITES = /_ekle$|_iptal$/;
/**
 * Decides which list of mishaps a call draws from: a name with one of the two endings counts as a
 * write, and so does any call with `masatasi` among its params.
 */
const isWrite = (method: string, args: any) => WRITES.test(method) || !!args?.params?.masatasi;

/** A dish as it was typed. */
interface Dish {
  /**
   * Travels with the line as `digersiparisnotlari`; by this text the dish is found again in the
   * kitchen, in the books and in the log.
   */
  tag: string;
  /** What it is looked for by. Over the counter one of two equal sales can stand for the other. */
  like: string;
  phone: Phone;
  /**
   * Left undefined for a sale over the counter.
   */
  masano?: string;
  /** What was open there when it was typed. */
  bill: string;
  /** So much had been told on that phone when it began to type for this bill. */
  heard: number;
}

/**
 * What the three phones share: one die, one queue of network events and one clock. Calls only
 * queue events, and nothing is served or answered until `arrive` takes one out.
 */
class Evening {
  readonly die: Random;
  readonly log: string[] = [];
  readonly dishes: Dish[] = [];
  /** Tags of what the kitchen has. */
  readonly cooked = new Set<string>();
  /** The same, where the network has sent it twice. */
  readonly doubled = new Set<string>();
  /** What is on its way through the network. */
  readonly events: { name: string; run: () => void }[] = [];
  /**
   * While true, calls go through as 'fine' without a draw, and no question is dismissed.
   */
  isWell = false;
  now = Date.now();
  /**
   * Counts seconds past 10:00:00 on the server's clock, whatever the name says: at 75 the server
   * reads 10:01:15.
   */
  minute = 0;

  constructor(readonly seed: number) {
    // Every choice of the evening comes from this one sequence. One draw more or less anywhere
    // shifts all that follow, and the seeds listed above then stand for other evenings.
    this.die = createRandom(seed);
  }

  tell(text: string): void {
    this.log.push(text);
  }

  /**
   * Moves both clocks by one second: `now`, which the apps read through `Date.now`, and the
   * server's own.
   */
  tick(): void {
    this.now += 1000;
    this.minute++;
    const at = new Date(2030, 0, 1, 10, 0, this.minute);
    demo.setClock(`2030-01-01 ${at.toTimeString().slice(0, 8)}`);
  }

  /** Something arrives: not always what was sent first. */
  async arrive(): Promise<void> {
    // The oldest event in six of ten cases, otherwise one from further back: with 10 waiting, 0.7
    // takes index 7. The factor stays below 1, so the index is within the queue.
    const at = this.die.chance(0.6)
      ? 0
      : Math.floor(this.die.pick([0.1, 0.3, 0.5, 0.7, 0.9]) * this.events.length);
    // Taken out before it runs, because a request adds its answer to the same queue. From an empty
    // queue nothing comes, and only time passes.
    const [event] = this.events.splice(at, 1);
    this.tick();
    event?.run();
    await settled();
  }
}

class Phone {
  app!: App;
  /** Stays when the app is killed. */
  readonly storage = new Map<string, string>();
  /** All that this person has read: questions, and what the bar says. */
  readonly heard: string[] = [];
  /** Payments of this phone that the server has booked. */
  readonly booked: string[] = [];
  /**
   * Goes up with each opening. A call remembers the number it was made under, so answers meant for
   * a killed app can be told apart.
   */
  private run = 0;

  constructor(
    readonly evening: Evening,
    readonly name: string,
    readonly user: string,
    readonly waiter: number,
  ) {}

  hear(text: string): void {
    this.heard.push(text);
    this.evening.tell(`${this.name} reads: ${text}`);
  }

  /**
   * A call crosses the network in two events, the request and then its answer, and others may
   * overtake either. What will go wrong is drawn here, when the call is made, so calls already
   * under way keep their mishap after `isWell` is set.
   */
  call(method: string, args: any, serial: { renew(): void }): Promise<CallOutcome> {
    const { evening, run } = this;
    const { die } = evening;
    const write = isWrite(method, args);
    // Six of twelve writes go well, and nine of ten reads; a read can only be 'silent'.
    const kind = evening.isWell
      ? 'fine'
      : write
        ? die.pick([
            'fine',
            'fine',
            'fine',
            'fine',
            'fine',
            'fine',
            'cut',
            'silent',
            'closed',
            'refused',
            'unsent',
            'lost',
          ] as const)
        : die.pick([
            'fine',
            'fine',
            'fine',
            'fine',
            'fine',
            'fine',
            'fine',
            'fine',
            'fine',
            'silent',
          ] as const);
    const what = `${this.name} ${method} ${args?.params ? Object.keys(args.params)[0] : ''}`;
    // Lets the server do the work, as this phone's user. It runs once for each time the request
    // gets through, so a doubled request is logged and booked for each time it succeeds.
    const serve = (): CallOutcome => {
      const outcome = demo.callAsColleague(method, args, this.user);
      if (outcome.state === 'done')
        for (const one of args?.kart?.__siparisler ?? []) evening.cooked.add(one.digersiparisnotlari);
      // The final check reads these lines back: it looks for "server" at the start, the tags, and
      // the digits after " done ". Keep that form when changing the text.
      if (write)
        evening.tell(
          `server: ${what} [${kind}] ${outcome.state} ${outcome.state === 'refused' ? outcome.reasons : ((outcome as any).reply?.key ?? '')}${args?.kart?.__siparisler ? ` ${args.kart.__siparisler.map((one: Row) => one.digersiparisnotlari)}` : ''}`,
        );
      // Two decimals as text, so that it can be compared with the sums read on the phone: 10 and
      // 2.5 become "12.50".
      if (method === 'rst_selfservis_ekle' && outcome.state === 'done')
        this.booked.push(
          args.kart.__tahsilatlar._odemeler.reduce((all: number, one: Row) => all + one.tutar, 0).toFixed(2),
        );
      return outcome;
    };
    return new Promise(resolve => {
      // The run is compared on arrival, not on sending. After a kill the promise stays open for
      // good, and whatever awaited it in the old app goes no further.
      const answer = (outcome: CallOutcome) =>
        evening.events.push({ name: what, run: () => void (run === this.run && resolve(outcome)) });
      evening.events.push({
        name: what,
        run: () => {
          // The server gets nothing, and the phone is told so. With 'silent', below, the server
          // gets nothing either, but the phone can't know.
          if (kind === 'unsent') return answer({ state: 'unknown', unsent: true });
          if (kind !== 'fine' && kind !== 'cut' && kind !== 'closed') evening.tell(`${what}: ${kind}`);
          if (kind === 'silent') return answer({ state: 'unknown' });
          if (kind === 'refused')
            return answer({ state: 'refused', reply: { code: 202 }, reasons: ['Kayıt reddedildi.'] } as any);
          // The login number changes before the answer sets out, and the server never sees the
          // request.
          if (kind === 'lost') {
            serial.renew();
            return answer({
              state: 'refused',
              reply: { code: 401 },
              reasons: ['Oturum'],
              isLoginLost: true,
            } as any);
          }
          // The same request is served twice, and the phone gets the outcome of the second one.
          // Its dishes are noted as doubled, which the final count may forgive.
          if (kind === 'closed') {
            serve();
            for (const one of args?.kart?.__siparisler ?? []) evening.doubled.add(one.digersiparisnotlari);
          }
          const outcome = serve();
          // With 'cut' the server has done the work but the phone hears 'unknown', the same as for
          // 'silent', where nothing was done. The app has to cope with both.
          answer(kind === 'cut' ? { state: 'unknown' } : outcome);
        },
      });
    });
  }

  /** The app is opened; what ran before is gone, with all that it waited for. */
  async open(tries = 0): Promise<void> {
    // Reads can fail during an opening too, so it is tried again with a fresh app, up to 21 times
    // in all.
    if (tries > 20) throw new Error('It never opens.');
    // Has to come before the new app is loaded: from here on, answers to the old one are dropped.
    this.run++;
    this.app = load(this);
    const { board, readRest } = this.app;
    const opened = board.load().then(() => board.restaurantData && readRest(board.restaurantData));
    let isOpen = false;
    void opened.then(() => {
      isOpen = true;
    });
    // The opening waits for answers that only arrive from the queue, so awaiting it directly would
    // hang. With an empty queue the app may still be busy with its storage, and gets time for
    // that.
    while (!isOpen) {
      if (!this.evening.events.length) await settled();
      else await this.evening.arrive();
    }
    if (this.app.board.stage.get() !== 'open' || !this.app.board.restaurantData.paymentPlans.length)
      return this.open(tries + 1);
    // Phones A and B both work as waiter 1001, under different users, and C as 1003.
    this.app.board.restaurantData.waiter.set(
      demo.findRow('rst_garson', 'kodu', String(1001 + this.waiter))._key,
    );
  }
}

/**
 * The parts of one loaded app. They are kept here because each phone has its own copies of the
 * modules; importing a store at the top would give one that belongs to no phone.
 */
interface App {
  board: Board;
  app: AppServices;
  orders: typeof import('./order/orderStore').userOrders;
  readRest: typeof import('./shared/restaurantData').preloadParts;
  questions: typeof import('./order/waiterQuestions').waiterQuestions;
  tills: typeof import('./payment/paymentStore').userPayments;
  steps: typeof import('./openTable/tableActions');
  isComplete: typeof import('./order/confirmLeaving').confirmCompleteBill;
  deliveries: Deliveries;
  boardSteps: typeof import('./board/boardActions');
  OpenTable: typeof import('./openTable/openTable').OpenTable;
  /** The screen in front. */
  screen: { name: string; pay?: (screenParams: PaymentParams) => Promise<boolean> };
  /**
   * Answers laid ready for the next menus, first in, first out. When it is empty the first option
   * is picked.
   */
  choices: string[];
}

/** All that was typed there, for the tables and for the guests at the counter. */
const ordersOf = (app: App): PendingOrder[] => {
  const { ordersByPlace, counterSales } = app.orders() as any;
  return [...ordersByPlace.values(), ...counterSales.get()];
};

/** An app with a memory of its own. */
function load(phone: Phone): App {
  let app!: App;
  const { die } = phone.evening;
  const screen: App['screen'] = { name: 'board' };
  const choices: string[] = [];
  // Stands in for the person at each dialog: notes the text as read and returns the button
  // pressed, or undefined when the dialog is dismissed.
  const answer = (text: string, offered: readonly string[] = ['Tamam', 'Vazgeç']): string | undefined => {
    phone.hear(`? ${text}`);
    // Whoever has time asks in the kitchen.
    if (offered[0]!.startsWith('Evet')) {
      // The answer comes from what was really cooked: the first choice if any line of the sent
      // order is there, else the second. Before all is well the question is left open. A text
      // without a table number gives undefined, and so matches an order that has no table.
      const masano = tableNo(text);
      const own: any = ordersOf(app).find(one => one.place.table?.masano === masano);
      const isThere = own?.sentOrder?.lines.some((line: Row) =>
        phone.evening.cooked.has(line.digersiparisnotlari),
      );
      return phone.evening.isWell && own ? offered[isThere ? 0 : 1] : undefined;
    }
    // A message with one button is always confirmed. Where there is a choice, 15 in 100 are
    // dismissed while the network is bad; otherwise the first button is pressed.
    return offered.length > 1 && !phone.evening.isWell && die.chance(0.15) ? undefined : offered[0];
  };
  // A module registry of its own is what makes this a separate app: stores and `data` are created
  // anew. The mocks must be set before the requires below, and `doMock` is used because, unlike
  // `jest.mock`, it isn't hoisted and can refer to `phone` and `screen`.
  jest.isolateModules(() => {
    const { storage } = phone;
    // Backed by the phone's map, so drafts written by a killed app are found by the next one.
    jest.doMock('@/platform/storage', () => ({
      storage: {
        get: async (key: string) => storage.get(key),
        set: async (key: string, text: string) => void storage.set(key, text),
        remove: async (key: string) => void storage.delete(key),
        keys: async () => [...storage.keys()],
      },
    }));
    jest.doMock('@/framework/drafts/deviceCipher');
    jest.doMock('@/ui/dialogs/dialogs', () => ({
      askUser: async ({ text, choices: offered }: any) => answer(text, offered),
      showWarningDialog: async (text: string) => answer(text),
      pickOption: async ({ options }: any) => choices.shift() ?? options[0][0],
      openDialog: async () => undefined,
    }));
    jest.doMock('@/ui/dialogs/numberKeypad', () => ({
      askForNumberOnKeypad: async ({ value }: any) => value,
    }));
    jest.doMock('@/core/navigation', () => ({
      navigation: {
        // The screen name doubles as component id, so the app's code sees it change as soon as the
        // person goes elsewhere.
        currentComponentId: () => screen.name,
        openScreen: (name: string, props: any) =>
          name === 'Rst1000Tahsilat' ? screen.pay!(props) : undefined,
        push: () => {},
        pop: () => {},
      },
    }));
    const { data } = require('@/core/data');
    const { grantRights } = require('@/core/testing');
    grantRights();
    Object.assign(data, { anadovizkey: demo.findRow('sis_doviz', 'adi', 'TL')._key, anadovizadi: 'TL' });
    data.kullaniciKey = demo.findRow('sis_kullanici', 'kullaniciadi', phone.user)._key;
    data.datalogin = { ...data.datalogin, uye_kodu: 'demo', user_name: phone.user, password: phone.user };
    data.ontanimli__key_rst_garson = demo.findRow('rst_garson', 'kodu', '1001')._key;
    data.ontanimli_sube_key = demo.fetchResult('rst_salon_listele', { limit: 5 })[0]._key_sis_sube;
    const { createTestServices } = require('@/framework/form/testing');
    const services: AppServices = {
      ...createTestServices(),
      callServer: ((method: string, args: any) =>
        phone.call(method, args, { renew: () => data.reloginNumber++ })) as any,
      showMessage: text => phone.hear([text].flat().join(' ')),
      askUser: async (_, text, offered) => answer(text, offered),
      openScreen: async (_, props) => screen.pay!(props as PaymentParams),
    };
    const { Board } = require('./board/board');
    app = {
      app: services,
      screen,
      choices,
      board: new Board(services),
      orders: require('./order/orderStore').userOrders,
      readRest: require('./shared/restaurantData').preloadParts,
      questions: require('./order/waiterQuestions').waiterQuestions,
      tills: require('./payment/paymentStore').userPayments,
      steps: require('./openTable/tableActions'),
      deliveries: new (require('./delivery/deliveries').Deliveries)(services),
      isComplete: require('./order/confirmLeaving').confirmCompleteBill,
      boardSteps: require('./board/boardActions'),
      OpenTable: require('./openTable/openTable').OpenTable,
    };
  });
  return app;
}

/** What a person does with the app in his hand. Whoever is taken elsewhere leaves the screen to itself. */
class Person {
  /**
   * Makes each visit a name of its own: "order 3 5" and "order 3 9" are two visits to the same
   * table.
   */
  private serial = 0;
  /**
   * Never reset: for the rest of the evening the final checks expect less of this phone.
   */
  wasKilled = false;

  constructor(
    readonly phone: Phone,
    readonly evening: Evening,
  ) {}

  private get die(): Random {
    return this.evening.die;
  }

  /**
   * Puts a new screen in front and returns a test for whether it still is. Actions overlap, so
   * callers ask again after an await before they go on.
   */
  private goes(to: string): () => boolean {
    const { screen } = this.phone.app;
    const name = `${to} ${++this.serial}`;
    screen.name = name;
    screen.pay = screenParams => this.pays(screenParams);
    this.evening.tell(`${this.phone.name} goes to ${name}`);
    return () => screen.name === name;
  }

  private async types(order: PendingOrder, table?: Table): Promise<void> {
    const { restaurantData } = this.phone.app.board;
    const dishes = restaurantData.menu
      .flatMap(heading => heading.__urunler)
      .filter(one => Number(one.fiyat1) > 0);
    for (let i = this.die.pick([1, 1, 2]); i > 0; i--) {
      order.setChoices({ person: this.die.pick(['1', '1', '2']) });
      // Often the same ones: nobody may take one for another.
      const line = await order.addDish(this.die.pick(dishes.slice(0, 3)));
      if (!line) continue;
      // The phone's name and the count so far: A0, B1, A2. No await stands between here and the
      // push below, so no number is given twice.
      const tag = `${this.phone.name}${this.evening.dishes.length}`;
      order.changeLine(line.kalemid, { digersiparisnotlari: tag });
      const bill = String((order as any).table.initialOrder);
      const own = { phone: this.phone, masano: table?.masano, bill };
      // An earlier dish of the same phone, table and bill. Its `heard` is taken over, because a
      // warning given after the first dish also covers the later ones.
      const before = this.evening.dishes.find(one =>
        Object.entries(own).every(([name, value]) => one[name as keyof Dish] === value),
      );
      // Dishes at a table are counted by their own tag. At the counter phone and amount are used,
      // so two sales of the same sum count together.
      const like = table ? tag : `${this.phone.name}, ${line.tutari}`;
      this.evening.dishes.push({ ...own, tag, like, heard: before?.heard ?? this.phone.heard.length });
      this.evening.tell(`${this.phone.name} types ${tag} at ${table?.masano ?? 'the counter'} (${bill})`);
    }
  }

  /**
   * Draws anew at each read, so take it once and keep it. Only three tables are in play, which
   * makes the phones meet at them.
   */
  private get table(): Table {
    return this.die.pick(this.phone.app.board.shownHall.__masalar.slice(0, 3));
  }

  private order(table: Table): PendingOrder {
    const { board, app, orders, questions } = this.phone.app;
    const order = orders().openOrder(
      { restaurantData: board.restaurantData, hall: board.shownHall, table, kind: 'table' },
      app,
      questions,
    );
    order.startIfEmpty();
    return order;
  }

  async serves(): Promise<void> {
    const { table } = this;
    if (!this.phone.app.board.shownHall.hasLoadedOrders) return;
    const isHere = this.goes(`order ${table.masano}`);
    const order = this.order(table);
    await this.types(order, table);
    // Some walk off without sending. The lines then wait in the order, and count as waiting at the
    // end.
    if (isHere() && !this.die.chance(0.15)) await order.send();
  }

  /** Also for one guest alone, and straight after a dish went out. */
  async collects(table = this.table, all = false): Promise<void> {
    const { board, app, OpenTable, isComplete, steps } = this.phone.app;
    if (!table.order) return;
    const isHere = this.goes(`table ${table.masano}`);
    let isFree = false;
    const opening = {
      restaurantData: board.restaurantData,
      hall: board.shownHall,
      table,
      title: 'Salon',
      halls: board.halls.get(),
    };
    const open = new OpenTable(opening, app, () => {
      isFree = true;
    });
    const order = this.order(table);
    // Set before the reload, so that the order gets the bill which the reload brings.
    open.table.watch(() => order.setTable(open.table.get()));
    await open.reload();
    if (isFree || !isHere() || open.stage.get() !== 'ready') return;
    // The sending isn't awaited: the way to the till begins while the dish is still going out.
    // With `all` set there is no new dish, and the whole table is paid.
    if (!all && this.die.chance(0.4)) {
      await this.types(order, table);
      void order.send();
    }
    if (!all && open.allLines.get().length && this.die.chance(0.5))
      open.showPerson(Number(this.die.pick(open.allLines.get()).kisino));
    // The reload comes last and only for a complete bill, so the till opens with what the server
    // has after the waiter's check.
    const isReady = await runUnlessBusy(
      open.isBusy,
      async () => (await isComplete(order)) && open.ensureReloaded(),
    );
    if (isReady && isHere()) await steps.openPaymentScreen(open);
  }

  /**
   * Reached through `screen.pay` when the app opens its payment screen, or straight from `sells`.
   * The result tells the opener whether the bill was paid.
   */
  private async pays(screenParams: PaymentParams): Promise<boolean> {
    const { app, tills, questions } = this.phone.app;
    const isHere = this.goes('till');
    const asked = {
      askForAmount: async (_: unknown, value: string) => value,
      pickAccount: async () => undefined,
      pickGuestCard: async () => undefined,
      askWhichRecord: questions.askWhichRecord,
    };
    const till: BillPayment = tills().openPayment(screenParams, app, asked);
    void till.load();
    // Up to three attempts, as a save can be refused or lose its answer. Going elsewhere ends them
    // too.
    for (let tries = 0; tries < 3 && isHere() && !till.isPaid.get(); tries++) {
      if (till.isSaving.get()) await till.isSaving.until(isSaving => !isSaving);
      // Too much was entered, for instance after the bill shrank. The amounts are cleared, and the
      // next line reads the remainder afresh.
      if (Number(till.entry.bill.get().remaining) < 0) till.entry.clearAmounts();
      if (Number(till.entry.bill.get().remaining) > 0)
        await till.enterPayment(till.entry.bill.get().methods.find(method => method.turu !== 'B')!);
      if (!isHere()) break;
      this.evening.tell(`${this.phone.name} pays ${till.entry.bill.get().paid} of ${screenParams.person}`);
      await till.save();
    }
    return till.isPaid.get();
  }

  async moves(): Promise<void> {
    const { board, boardSteps } = this.phone.app;
    // Two draws, which may give the same table; then nothing is moved.
    const [from, to] = [this.table, this.table];
    if (!from.order || from === to) return;
    this.goes(`moving ${from.masano} to ${to.masano}`);
    board.tableToMove.set(from);
    boardSteps.onTablePressed(board, to);
    // The press isn't awaited itself; its end is seen from `isBusy`. Only then may the marked
    // table be cleared.
    await board.isBusy.until(isBusy => !isBusy);
    board.tableToMove.set(undefined);
  }

  async cancels(): Promise<void> {
    const { board, boardSteps, choices } = this.phone.app;
    const { table } = this;
    if (!table.order) return;
    this.goes(`cancelling ${table.masano}`);
    // Must lie ready before the menu opens, or the menu's first option would be picked.
    choices.push('masaiptal');
    await boardSteps.showTableMenu(board, table);
  }

  async sells(): Promise<void> {
    const { board, app, orders, questions } = this.phone.app;
    const isHere = this.goes('counter');
    const [hall] = board.halls.get();
    const place: CounterPlace = { restaurantData: board.restaurantData, hall: hall!, kind: 'counter' };
    const order = orders().openOrder(place, app, questions);
    if (order.state.get() === 'sending') return;
    order.startIfEmpty();
    await this.types(order);
    // Read again, because the order may have begun to send while the dishes were typed.
    const isBusy = order.state.get() === 'sending';
    const sale = isHere() && !isBusy && (await order.prepareSale());
    if (sale && isHere())
      await this.pays({ restaurantData: board.restaurantData, hall: hall!, person: 0, sale });
  }

  async delivers(): Promise<void> {
    const { deliveries } = this.phone.app;
    this.goes('deliveries');
    if (deliveries.stage.get() !== 'open') await deliveries.load();
    await deliveries.showTab(1);
    const order = deliveries.orders.get()?.find(one => one.paketsiparisodemesialindi === 'H');
    if (order) await deliveries.openPaymentScreen(order);
  }

  async looks(): Promise<void> {
    await this.phone.app.board.refresh({ silent: true });
  }

  /**
   * Does the killing, though it reads like a question: the app is replaced, while the phone's
   * storage stays.
   */
  async isKilled(): Promise<void> {
    this.evening.tell(`${this.phone.name} is killed`);
    this.wasKilled = true;
    await this.phone.open();
  }
}

/**
 * Repeats are weights: of 16 entries four serve, three collect, three look, and one kills the app.
 * Each name is a method of `Person`.
 */
const DOES = [
  'serves',
  'serves',
  'serves',
  'serves',
  'collects',
  'collects',
  'collects',
  'moves',
  'cancels',
  'sells',
  'sells',
  'delivers',
  'looks',
  'looks',
  'looks',
  'isKilled',
] as const;

/** All orders that the server has, with all their lines. */
const books = (): Row[] =>
  demo
    .fetchResult('rst_siparis_listele', { limit: 1000 })
    .map((one: Row) => demo.fetchResult('rst_siparis_getir', { key: one._key }));

/**
 * Turkish sums to the form used in `booked`: "1.234,50" loses its dot and becomes "1234.50".
 */
const plain = (sum: string) => sum.replace(/[^\d,]/g, '').replace(',', '.');
const counted = (all: readonly string[]) =>
  all.reduce((counts, one) => counts.set(one, (counts.get(one) ?? 0) + 1), new Map<string, number>());

async function play(seed: number): Promise<{ faults: string[]; log: string[] }> {
  const evening = new Evening(seed);
  jest.spyOn(Date, 'now').mockImplementation(() => evening.now);
  const faults: string[] = [];
  demo.clearFaults();
  demo.resetData();
  // Another one who works here tonight.
  const cashier = demo.findRow('sis_kullanici', 'kullaniciadi', 'satis');
  demo.fetchResult('sis_kullanici_guncelle', { kart: { ...cashier, rol: 'garson' } });
  const phones = [
    new Phone(evening, 'A', 'demo', 0),
    new Phone(evening, 'B', 'garson', 0),
    new Phone(evening, 'C', 'satis', 2),
  ];
  evening.isWell = true;
  for (const phone of phones) await phone.open();
  evening.isWell = false;
  const people = phones.map(phone => new Person(phone, evening));
  const failed = (error: Error) => void faults.push(`thrown: ${error.stack}`);
  // Keeps the network moving until the work is done, since its answers come only from the queue.
  // After 3000 arrivals it notes a fault and goes on instead of hanging the test.
  const until = async (work: Promise<unknown>, most = 3000) => {
    let isDone = false;
    void work.catch(failed).finally(() => {
      isDone = true;
    });
    await settled();
    for (let i = 0; !isDone && i < most; i++) await evening.arrive();
    if (!isDone) faults.push('it never ends');
  };

  for (let step = 0; step < 250; step++) {
    // Person and deed are drawn at each step, even when only an event arrives. About one step in
    // five lets somebody act, some 50 in an evening.
    const person = evening.die.pick(people);
    const does = evening.die.pick(DOES);
    if (!evening.die.chance(0.2)) await evening.arrive();
    else if (does === 'isKilled') await person.isKilled();
    else {
      // Not awaited, so deeds of all phones overlap, also several on the same one.
      void person[does]().catch(failed);
      await settled();
    }
  }

  evening.tell('--- all is well again');
  evening.isWell = true;
  for (let i = 0; i < 400 && evening.events.length; i++) await evening.arrive();
  // A function, because the lists change while the evening is wound up.
  const left = () => phones.flatMap(phone => ordersOf(phone.app));
  for (const order of left()) await order.restored;
  for (let i = 0; i < 3; i++) {
    for (const { app } of phones) await until(app.board.refreshAll());
    while (evening.events.length) await evening.arrive();
  }
  // What nobody but the waiter can tell he is asked for.
  for (const order of left())
    if (order.state.get() === 'unknown')
      await until(order.place.kind === 'counter' ? (order as CounterSale).prepareSale() : order.send());
  for (const order of left())
    if (order.state.get() !== 'typing')
      faults.push(`${order.place.kind} ${order.place.table?.masano}: still ${order.state.get()}`);
  // The last guests leave.
  const last = people[2]!;
  await until(last.phone.app.board.refreshAll());
  // Phone C settles all tables of its hall, also those the other two opened.
  for (const table of last.phone.app.board.shownHall.__masalar) await until(last.collects(table, true));
  // What was answered last can tell what the network has doubled.
  for (const { app } of phones) await until(app.board.refreshAll());
  while (evening.events.length) await evening.arrive();

  const waiting = left().flatMap(order => order.lines.get().map(line => line.digersiparisnotlari));
  const all = books();
  // Every line in the server's books, paid or not. With those still waiting on the phones, each
  // typed dish should be found here once.
  const cooked = all.flatMap(order => order.m_kalemler.map((line: Row) => line.digersiparisnotlari));
  const found = [...cooked, ...waiting];
  for (const { tag, like, phone, masano, bill, heard } of evening.dishes) {
    const equal = evening.dishes.filter(one => one.like === like).map(one => one.tag);
    // Two equal sales with three lines found give 1, and a lost dish gives -1. Only a surplus can
    // be excused: it must not exceed what the network doubled, and the phone must have been told
    // or killed.
    const extra = found.filter(one => equal.includes(one)).length - equal.length;
    const told = phone.heard.slice(heard);
    // An app that was killed meanwhile can't say that the network has doubled it.
    const isTold =
      told.some(text => text.includes('iki kez')) || people.some(one => one.phone === phone && one.wasKilled);
    const doubled = equal.filter(one => evening.doubled.has(one)).length;
    if (extra && !(extra > 0 && extra <= doubled && isTold))
      faults.push(`${tag} at ${masano}: ${extra} more than were typed`);
    // The first time the server accepted this dish. The word boundaries keep A1 from matching A12.
    const landed = evening.log.find(
      line => line.startsWith('server') && line.includes('done') && new RegExp(`\\b${tag}\\b`).test(line),
    );
    // The key of the bill it landed on. If that isn't the one open when the dish was typed, the
    // phone must have read a notice naming the table.
    const on = landed && / done (\d+)/.exec(landed)?.[1];
    if (
      on &&
      bill &&
      on !== bill &&
      !told.some(text => text.includes(`Masa ${masano}:`) && /değişmiş|kapatılmış|ulaşmamış/.test(text))
    )
      faults.push(`${tag} at ${masano}: on a new bill, and nobody knows`);
  }
  for (const order of all)
    if (order.durum === 'A' && order.siparisturu === 'M') faults.push(`${order.fisno} is still open`);
  for (const { phone, wasKilled } of people) {
    const said = counted(phone.heard.flatMap(text => sumSaid(text) ?? []).map(plain));
    const booked = counted(phone.booked);
    // Messages that may stand for a payment without giving its sum. Each of them excuses one
    // unreported booking.
    const vague = phone.heard.filter(text => /arayı başkası|Önceki satış|iki kez/.test(text)).length;
    // A sum reported more often than it was booked is a fault, even on a phone that was killed.
    for (const [sum, times] of said)
      if (times > (booked.get(sum) ?? 0))
        faults.push(`${phone.name}: ${sum} reported ${times} times, booked ${booked.get(sum) ?? 0}`);
    // The other way round there is leeway: 25.00 booked twice and reported once passes with one
    // vague message, and a killed phone isn't held to it at all.
    for (const [sum, times] of booked)
      if (!wasKilled && times > (said.get(sum) ?? 0) + vague)
        faults.push(`${phone.name}: ${sum} booked ${times} times, reported ${said.get(sum) ?? 0}`);
  }
  return { faults, log: evening.log };
}

test.each(SEEDS)('evening %i: all is cooked once and paid once, or somebody knows', async seed => {
  const { faults, log } = await play(seed);
  const { TELL } = process.env;
  // Only evenings with faults are written, faults first. The folder must exist already, as
  // `writeFileSync` creates none.
  if (TELL && faults.length) writeFileSync(`${TELL}/${seed}.log`, [...faults, '', ...log].join('\n'));
  expect(faults).toEqual([]);
});
