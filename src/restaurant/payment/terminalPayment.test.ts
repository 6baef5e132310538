/*
 * Plays payments by card and in cash through `BillPayment` against a faked payment device and a
 * faked server, and checks how often the device charges, what is booked and what the waiter is
 * asked. `table` builds one till with a server of its own; both read the same `lines`, which some
 * tests change midway to act as a colleague. Tills share the device storage and the list in
 * `pendingSales`, so a second `table()` in a test acts as the app opened again or as another
 * table.
 */
import { serverKind } from '@/core/backgroundData';
import { data } from '@/core/data';
import { sameKey } from '@/core/keys';
import type { TableOrderLine } from '@/core/records/restaurant';
import type { AppServices } from '@/framework/appServices';
import { createTestServices } from '@/framework/form/testing';
import { pendingSales } from '@/framework/payment/pendingSales';
import * as network from '@/platform/network';
import { paymentTerminal } from '@/platform/paymentTerminal';
import { storage } from '@/platform/storage';
import { type CounterSale, createOrder } from '@/restaurant/order/counterSale';
import type { OrderDraft } from '@/restaurant/order/pendingOrder';
import { dish, tableLine, testHall, testRestaurantData, testTable } from '@/restaurant/shared/testing';
import { advanceClockByMinute } from '../../../demo-server/testing.ts';
import { BillPayment } from './billPayment';
import type { PaymentParams } from './billToPay';

jest.mock('@/platform/paymentTerminal', () => ({
  paymentTerminal: { requestPayment: jest.fn(), readAnswer: jest.fn(), deleteAnswer: async () => {} },
}));
const sell = jest.mocked(paymentTerminal.requestPayment);
const heard = jest.mocked(paymentTerminal.readAnswer);
jest.spyOn(serverKind, 'ensureLoaded').mockResolvedValue(true);
const taken = (TotalPrice: number) =>
  JSON.stringify({ TotalPrice, Id: 'sale-1', FinancialDocuments: [{ InvoiceNo: 'PVA1', DocumentNo: 'D1' }] });

const nobody = async () => undefined;
/**
 * The offered amount comes back unchanged, so a pressed payment method takes what the bill offers,
 * and the pickers choose nothing.
 */
const asked = {
  askForAmount: async (_: unknown, value: string) => value,
  pickAccount: nobody,
  pickGuestCard: nobody,
  askWhichRecord: nobody,
};

test('the payment device takes the money once, however often the bill is saved', async () => {
  for (const name of await storage.keys()) await storage.remove(name);
  Object.assign(data, { ontanimli__key_pos_pos_tanimi: 6, ontanimli_sube_key: 1 });
  const stored: any[] = [];
  const lines = [tableLine('Pide', 275), tableLine('Salata', 145)];
  const app = createTestServices({
    server(method, args) {
      if (method === 'pos_tanimi_getir')
        return { state: 'done', reply: { code: 200, result: { posturu: 2008 } } };
      if (method === 'scf_odeme_plani_getir')
        return { state: 'done', reply: { code: 200, result: { m_kalemler: [{ odemetipi: 'K' }] } } };
      if (method === 'rst_menu_getir')
        return { state: 'done', reply: { code: 200, result: { __kalemler: lines } } };
      // Nothing is open any more: what had no answer was booked.
      if (method === 'rst_masa_siparis_listele')
        return { state: 'done', reply: { code: 200, result: stored.length < 2 ? lines : [] } };
      // Refused attempts are kept here too, so `stored[1]` is the second attempt. `table` below
      // differs: its `stored` has just the payments that its server accepted.
      stored.push(args.kart);
      return stored.length === 1
        ? { state: 'refused', reply: { code: 202 }, reasons: ['Kasa kapalı.'] }
        : { state: 'unknown' };
    },
  });
  const collection = new BillPayment(
    {
      restaurantData: testRestaurantData(
        {},
        { services: { yiyecekHizmetAck: 'Yiyecek', yiyecekHizmetKdv: '10' } },
      ),
      hall: testHall,
      table: testTable(),
      order: { _key: 77, _key_rst_masa: 21, _key_scf_carikart: 0, _key_ote_poskarti: 0 },
      person: 0,
      lines,
    },
    app,
    asked,
  );
  await collection.load();
  expect(collection.entry.invoicing.get()).toBe('-');
  await collection.enterPayment(collection.entry.bill.get().methods.find(method => method.turu === 'X')!);
  sell.mockResolvedValue(taken(420));
  expect(await collection.save()).toBe(false);
  expect(await collection.leaveWarning()).toContain('Bu faturanın ödemesi cihazda alındı: 420,00');
  expect(await collection.save()).toBe(true);
  expect(sell).toHaveBeenCalledTimes(1);
  expect(JSON.parse(sell.mock.calls[0]![2])).toMatchObject({
    TotalPrice: 420,
    PaymentInformations: [{ Mediator: 2, Amount: 420 }],
  });
  expect(stored[1].__tahsilatlar).toMatchObject({ belgeno2: 'PVA1', uuid: 'sale-1' });
  // An empty storage shows that the note on the charge is gone once the payment counts as booked.
  expect(await storage.keys()).toEqual([]);
});

interface Till {
  misses?: number;
  /** So often the server refuses the payment. */
  refuses?: number;
  /**
   * The button that the waiter chooses, by the title of the question.
   */
  answers?: Record<string, string>;
  /** All dishes of the restaurant that aren't paid; those of this table if not given. */
  open?: readonly TableOrderLine[];
}

/** A table that owes 275, and a waiter whose payment device the server names after `misses` lost answers. */
function table({ misses = 0, answers, refuses = 0, open, ...more }: Partial<PaymentParams> & Till = {}) {
  // Counts down with each request for the device: with `misses` 1 the first request gets no answer
  // and the second succeeds. The value 9 is more than a test here uses up, so that device stays
  // unknown.
  let lost = misses;
  let refusals = refuses;
  // A copy, so that a test can add or remove dishes without changing the array it passed in. The
  // server, the till and the returned object share this one array.
  const lines = [...(more.lines ?? [tableLine('Pide', 275)])];
  const order = { _key: 77, _key_rst_masa: 21, _key_scf_carikart: 0, _key_ote_poskarti: 0 };
  const stored: any[] = [];
  const world = createTestServices({
    answers,
    server(method, args) {
      // A request for another order gets the open dishes that aren't on this bill, compared by
      // object and not by key. With `lines` [otherBeers] and `open` [beers, otherBeers], the other
      // order's bill is [beers]. Fixtures must therefore use the same object in both lists.
      const isOwnBill = sameKey(args.params?._key, (more.order ?? order)._key);
      const bill = isOwnBill ? lines : (open ?? []).filter(line => !lines.includes(line));
      // Built anew for each call, so that a dish ordered in the meantime shows up in the next
      // answer.
      const results: Record<string, unknown> = {
        pos_tanimi_getir: { posturu: 2008 },
        scf_odeme_plani_getir: { m_kalemler: [{ odemetipi: 'K' }] },
        rst_menu_getir: { __kalemler: bill },
        rst_masa_siparis_listele: open ?? lines,
      };
      if (method === 'pos_tanimi_getir' && lost-- > 0) return { state: 'unknown' };
      // Comes before the payment is noted in `stored`, so a refused one leaves no trace there.
      if (method === 'rst_selfservis_ekle' && refusals-- > 0)
        return { state: 'refused', reply: { code: 202 }, reasons: ['Kasa kapalı.'] };
      if (method === 'rst_selfservis_ekle') stored.push(args.kart);
      return { state: 'done', reply: { code: 200, result: results[method] } };
    },
  });
  const callServer = (async (method, ...args) => {
    // Later than the cashier has entered the card.
    if (method === 'pos_tanimi_getir') await new Promise(resolve => setTimeout(resolve, 5));
    return world.callServer(method, ...args);
  }) as AppServices['callServer'];
  // `more` may set `order` and `table` to undefined, which makes this a sale over the counter.
  // `lines` has to come last: otherwise the array in `more` would replace the shared copy, and the
  // till would miss later changes.
  const opening = {
    restaurantData: testRestaurantData(),
    hall: testHall,
    table: testTable(),
    order,
    person: 0,
    ...more,
    lines,
  };
  const collection = new BillPayment(opening, { ...world, callServer }, asked);
  // Looks the method up at the time of the press, as the bill's methods can change after loading.
  // In these tests 'X' is the card and 'P' is cash.
  const press = (kind: string) =>
    collection.enterPayment(collection.entry.bill.get().methods.find(method => method.turu === kind)!);
  // `asked` has the titles of the questions that the waiter got, `questions` their texts.
  return {
    app: world,
    collection,
    press,
    stored,
    lines,
    asked: world.questionTitles,
    questions: world.questionTexts,
  };
}

/**
 * Spread into the options of `table` to get a second bill, order 78 at table 9, beside the default
 * order 77 at table 5.
 */
const otherTable = {
  order: { _key: 78, _key_rst_masa: 22, _key_scf_carikart: 0, _key_ote_poskarti: 0 },
  table: { ...testTable(), _key: 22, masano: '9' },
};

describe('a device', () => {
  // Notes on charges outlast a till, so they would raise questions in the next test. The fakes are
  // reset because some tests leave `sell` with a promise that never settles. By default the device
  // takes 275 and has no earlier answer to read.
  beforeEach(async () => {
    for (const name of await storage.keys()) await storage.remove(name);
    Object.assign(data, { ontanimli__key_pos_pos_tanimi: 6, ontanimli_sube_key: 1 });
    sell.mockReset().mockResolvedValue(taken(275));
    heard.mockReset().mockResolvedValue(undefined);
  });

  describe.each([
    ['in two steps', undefined],
    ['directly', true as const],
  ])('paid %s', (_name, atOnce) => {
    test.each<[device: string, misses: number, way: string, charged: number, booked: number]>([
      ['comes late', 0, 'X', 1, 1],
      ['comes late, and the guest pays in cash', 0, 'P', 0, 1],
      ['comes at the second try', 1, 'X', 1, 1],
      ['never comes', 9, 'X', 0, 0],
      ['never comes, and the guest pays in cash', 9, 'P', 0, 1],
    ])(
      'a card is booked once the device has charged it: what the server says of the device %s',
      async (...of) => {
        const [, misses, kind, charged, booked] = of;
        const { collection, press, stored } = table({ misses, atOnce });
        // Not awaited: the press comes while the device's definition is still on its way, which
        // `callServer` holds back by 5 ms.
        void collection.load();
        await press(kind);
        // With `atOnce` the press alone may complete the payment. Saving is then skipped, so the
        // counts below show what one payment does.
        const isPaid = collection.isPaid.get() || (await collection.save());
        expect([isPaid, sell.mock.calls.length, stored.length]).toEqual([booked > 0, charged, booked]);
      },
    );
  });

  test.each([
    ['while it takes the money', 0],
    ['before a refused payment is sent again', 1],
  ])('leaves a tea that is ordered %s to be paid in any way', async (_, refuses) => {
    const { collection, press, stored, lines, questions } = table({ refuses });
    // The server reads the same array, so the tea is on the bill the next time the till asks for
    // it.
    const orders = () => void lines.push(tableLine('Çay', 25));
    sell.mockImplementation(async () => {
      if (!refuses) orders();
      return taken(275);
    });
    await collection.load();
    await press('X');
    if (refuses) expect(await collection.save()).toBe(false);
    if (refuses) orders();
    expect([await collection.save(), sell.mock.calls.length]).toEqual([true, 1]);
    // The bill is now 275 + 25 = 300, but the device took 275. That sum is booked as an advance,
    // which keeps the bill open with 25 left, the amount the question names.
    expect(stored).toMatchObject([
      { __tahsilatlar: { onodeme: true, belgeno2: 'PVA1', _odemeler: [{ turu: 'X', tutar: 275 }] } },
    ]);
    expect(questions).toEqual([expect.stringMatching(/275,00 TL\n.*Kalan: 25,00 TL$/)]);
    // What the device took is settled: the tea is paid in cash, or there once more.
    for (const kind of ['P', 'X']) {
      // Same order and same storage as before: a leftover note on the 275 would show up here as a
      // question.
      const rest = table({ lines: [tableLine('Çay', 25)] });
      sell.mockResolvedValue(taken(25));
      await rest.collection.load();
      rest.collection.entry.setUsesTerminal(kind === 'X');
      await rest.press(kind);
      expect([await rest.collection.save(), rest.asked]).toEqual([true, []]);
    }
  });

  test('takes lira for a plan in dollars', async () => {
    const restaurantData = testRestaurantData();
    // At a rate of 40, 275 lira would be 6.875 dollars. The device must still be asked for 275.
    restaurantData.paymentPlans = [{ ...restaurantData.paymentPlans[0]!, _key_sis_doviz: 2, kur: '40' }];
    const { collection, press } = table({ restaurantData });
    await collection.load();
    await press('X');
    expect(await collection.save()).toBe(true);
    expect(JSON.parse(sell.mock.calls[0]![2]).PaymentInformations).toEqual([{ Mediator: 2, Amount: 275 }]);
  });

  test('doesn’t charge a card that was charged elsewhere, when the waiter comes back to the bill', async () => {
    const { collection, press } = table();
    await collection.load();
    // This choice has to survive the second `load`; if it were lost, saving would charge the card
    // again.
    collection.entry.setUsesTerminal(false);
    await press('X');
    // He has left the till, and the payment was refused.
    await collection.load();
    expect([await collection.save(), sell.mock.calls.length]).toEqual([true, 0]);
  });

  test.each([
    ['Vazgeç', false, 1],
    ['Devam Et', true, 0],
  ])(
    'took the money while the app was killed: the guest only pays in cash after "%s"',
    async (answer, isPaid, left) => {
      // The device never answers, so the first till stays in the middle of its payment as if the
      // app had been killed. Its `save` can't be awaited for the same reason.
      sell.mockReturnValue(new Promise(() => {}));
      const before = table();
      await before.collection.load();
      await before.press('X');
      void before.collection.save();
      // Gives the unfinished save time to reach the device and leave its note. Only then does the
      // device have an answer that the next till can read.
      await jest.requireActual('timers/promises').setTimeout(20);
      heard.mockResolvedValue(taken(275));
      const { collection, press, stored, ...world } = table({ answers: { 'Ödeme Cihazı': answer } });
      await collection.load();
      collection.entry.setUsesTerminal(false);
      await press('P');
      expect([await collection.save(), world.asked, stored.length]).toEqual([
        isPaid,
        ['Ödeme Cihazı'],
        Number(isPaid),
      ]);
      // Cancelling the question keeps the note, so the waiter can be asked again. Going on settles
      // it.
      expect(await pendingSales.list()).toHaveLength(left);
    },
  );

  describe.each([
    ['one guest', 1, 0],
    ['the whole table', 0, 1],
    ['one guest, whose dishes were moved to another bill', 2, 1],
  ])('has charged the card of %s, and the payment was refused', (_, charged, next) => {
    // 'Başka Misafir' lets this guest pay, but the note stays, as the charge belongs to somebody
    // else's payment. 'Cihazda İptal Edildi' removes it, since the money was given back at the
    // device.
    test.each([
      ['Vazgeç', false, 1],
      ['Başka Misafir', true, 1],
      ['Cihazda İptal Edildi', true, 0],
    ])('another split is paid in cash only after a question: %s', async (answer, isPaid, left) => {
      // Person 0 pays for the whole table and isn't a guest, so the dish then goes to guest 1.
      const lines = [tableLine('Pide', 275, { kisino: String(charged || 1) })];
      const before = table({ person: charged, lines, refuses: 1 });
      await before.collection.load();
      await before.press('X');
      expect(await before.collection.save()).toBe(false);
      // This till is never loaded by the test, so saving alone has to find the earlier charge and
      // ask about it.
      const { collection, press, ...world } = table({ person: next, answers: { 'Ödeme Cihazı': answer } });
      await press('P');
      expect([await collection.save(), world.questions, (await pendingSales.list()).length]).toEqual([
        isPaid,
        [expect.stringContaining('alındı: 275,00')],
        left,
      ]);
      // Nobody at another table is asked.
      const other = table({ ...otherTable, lines: [tableLine('Pide', 275, { _key: 1 })] });
      await other.press('P');
      expect([await other.collection.save(), other.asked]).toEqual([true, []]);
    });
  });

  describe('has charged table 5 for two beers, and the payment wasn’t stored before the app was closed', () => {
    // The charged line has key 1. If one beer is moved, key 1 keeps 137.50 and the moved one gets
    // key 2 with the other 137.50. `otherBeers` looks the same as `beers` except for its key, so
    // equal dishes and amounts alone must not link a bill to the charge.
    const beers = tableLine('Bira', 275, { _key: 1, miktar: '2' });
    const oneBeer = { ...beers, miktar: '1', tutari: '137.50' };
    const movedBeer = { ...oneBeer, _key: 2 };
    const tea = tableLine('Çay', 25, { _key: 3 });
    const otherBeers = { ...beers, _key: 4 };
    // Runs after the outer hook, so its note on the charge isn't wiped. The final reset also
    // clears the calls of `sell`: the tests below count from zero.
    beforeEach(async () => {
      sell.mockReturnValue(new Promise(() => {}));
      const { collection, press } = table({ lines: [beers] });
      await collection.load();
      await press('X');
      void collection.save();
      await jest.requireActual('timers/promises').setTimeout(20);
      heard.mockResolvedValue(taken(275));
      sell.mockReset().mockResolvedValue(taken(275));
    });

    test.each<[string, lines: TableOrderLine[], open: TableOrderLine[], isAsked: boolean]>([
      ['to which the beers were moved', [beers, tea], [beers, tea], true],
      ['to which one of them was moved', [movedBeer, tea], [oneBeer, movedBeer, tea], true],
      ['that has had as many', [otherBeers], [beers, otherBeers], false],
      ['that has had as many, when table 5 is closed', [otherBeers], [otherBeers], false],
    ])('table 9, %s, pays in cash', async (_, lines, open, isAsked) => {
      const { collection, press, ...world } = table({ ...otherTable, lines, open });
      await press('P');
      // No answer is given for this question, and the payment isn't made. The text has to name
      // table 5, where the card was charged, and not table 9, where the waiter stands.
      expect([await collection.save(), world.questions]).toEqual([
        !isAsked,
        isAsked ? [expect.stringMatching(/^Masa 5, Tüm Masa: .*alındı: 275,00/)] : [],
      ]);
    });

    // Table 9 owes 275 + 25 = 300. The 275 already taken are booked there as an advance without a
    // new charge, and 25 stay open for the tea.
    test('table 9 by card, where the beers are now: they aren’t charged again, and the rest stays open', async () => {
      const lines = [beers, tea];
      const { collection, press, stored, asked } = table({ ...otherTable, lines });
      await collection.load();
      await press('X');
      expect([await collection.save(), asked]).toEqual([true, ['Bu Arada Değişmiş']]);
      expect([sell.mock.calls.length, await pendingSales.list()]).toEqual([0, []]);
      expect(stored).toMatchObject([{ __tahsilatlar: { onodeme: true, _odemeler: [{ tutar: 275 }] } }]);
    });

    // Money paid in advance is a line with a negative amount. In `allOpen`, table 5 has 275 + 25 -
    // 275 = 25 left to pay.
    const advance = tableLine('Ön Ödeme', -275, { _key: 5, kalemturu: 'O' });
    const allOpen = [beers, tea, advance, otherBeers];
    test.each<[string, more: Partial<PaymentParams>, lines: TableOrderLine[], open: TableOrderLine[]]>([
      ['table 9 owes the same, and table 5 is closed', otherTable, [otherBeers], [otherBeers]],
      ['table 9 owes the same, and table 5 has got it in advance', otherTable, [otherBeers], allOpen],
      ['its guest has ordered two more since', {}, [otherBeers], [otherBeers]],
      ['it was stored in advance, as two more were ordered', {}, [beers, otherBeers, advance], [beers]],
    ])('its payment was stored after all, and closes no other bill: %s', async (_, more, lines, open) => {
      const { collection, press, stored, questions } = table({ ...more, lines, open });
      await collection.load();
      await press('X');
      // The earlier charge is already booked, so it can't pay for this bill: the device has to
      // charge once more. In the last case 275 + 275 - 275 = 275 are still owed.
      expect([await collection.save(), sell.mock.calls.length, stored.length]).toEqual([true, 1, 1]);
      expect(questions).toEqual([expect.stringMatching(/^Masa 5, Tüm Masa: .*alındı: 275,00\n/)]);
      expect(await pendingSales.list()).toEqual([]);
    });

    // In the second case the advance is on table 9: 275 + 275 - 275 = 275 are owed there. It must
    // not pass for the missing payment of table 5, whose beers are still open.
    test.each([
      ['', [otherBeers]],
      [', though table 9 has paid as much in advance', [otherBeers, { ...beers, _key: 6 }, advance]],
    ])('the question whether it pays table 9 names table 5, as long as that is open%s', async (_, lines) => {
      const answers = { 'Bekleyen Ödeme': 'Başka Faturanın' };
      const till = table({ ...otherTable, lines, open: [beers, ...lines], answers });
      await till.collection.load();
      await till.press('X');
      expect([await till.collection.save(), sell.mock.calls.length]).toEqual([true, 1]);
      expect(till.questions).toEqual([
        expect.stringMatching(/^Masa 5, Tüm Masa · .* · 275,00\n.*Bu faturaya mı ait/),
      ]);
    });
  });

  test.each([
    ['moved a dish away', 1, 'Yeni tutar: 275,00 TL'],
    ['took cash for the table', 0, 'kapatılmış'],
  ])(
    'has charged a card while a colleague %s: the waiter reads what it has taken',
    async (_, left, problem) => {
      const { collection, press, lines, stored, app } = table({
        lines: [tableLine('Pide', 275), tableLine('Salata', 145)],
      });
      // Shortens the shared bill while the device is charging 420. With one line left, 275 are
      // owed; with none, the bill is closed. Nothing may be booked in either case.
      sell.mockImplementation(async () => {
        lines.length = left;
        return taken(420);
      });
      await collection.load();
      await press('X');
      expect([await collection.save(), stored]).toEqual([false, []]);
      // The screen and the messages must both name the 420 taken. Neither may say that the payment
      // wasn't made, as the waiter could then charge the guest again.
      for (const text of [collection.problem.get(), app.messages.join('\n')]) {
        expect(text).toContain('cihazda alındı: 420,00');
        expect(text).toContain(problem);
        expect(text).not.toContain('yapılmadı');
      }
    },
  );

  test('has charged a card, and the server refuses the payment as a colleague has taken cash: the waiter is told to cancel it', async () => {
    // A browser may have sent it twice, so the app looks whether the bill is closed.
    const inBrowser = jest.replaceProperty(network, 'systemMayResend', true);
    // One refusal together with an empty list of open dishes means that somebody else has closed
    // the bill. Saving returns true, as nothing is left to pay, but the charge of 275 has to be
    // cancelled.
    const { collection, press, questions } = table({ refuses: 1, open: [] });
    await collection.load();
    await press('X');
    expect([await collection.save(), questions]).toEqual([
      true,
      [expect.stringMatching(/alındı: 275,00\n.*iptal edin/)],
    ]);
    expect(await pendingSales.list()).toEqual([]);
    inBrowser.restore();
  });

  test.each([
    ['the payment screen was left', false],
    ['the app was closed', true],
  ])(
    'has charged a guest at the counter, and the sale was refused: after %s he pays in cash only after a question',
    async (_, isClosed) => {
      // Outlives the order objects, as a stored draft would. A second `serve` loads it and so
      // continues the same sale, which ties the earlier charge to it.
      let draft: OrderDraft | undefined;
      const serve = (till: ReturnType<typeof table>) =>
        createOrder({ restaurantData: testRestaurantData(), hall: testHall, kind: 'counter' }, till.app, {
          askForPrice: nobody,
          askForGuestCount: nobody,
          askWhichRecord: nobody,
          loadDraft: async () => draft,
          saveDraft: async typed => {
            draft = typed;
          },
        });
      const pay = async (order: CounterSale, kind: string, till: Partial<PaymentParams> & Till = {}) => {
        // The undefined `order` and `table` override the defaults in `table`, so the till is paid
        // for `sale`.
        const at = { order: undefined, table: undefined, sale: await order.prepareSale() };
        const { collection, press, ...world } = table({ ...at, ...till });
        await collection.load();
        collection.entry.setUsesTerminal(kind === 'X');
        await press(kind);
        return [await collection.save(), world.asked];
      };
      const first = serve(table());
      await first.addDish(dish('Pide', 275));
      expect(await pay(first, 'X', { refuses: 1 })).toEqual([false, []]);
      const again = isClosed ? serve(table()) : first;
      expect(await pay(again, 'P')).toEqual([false, ['Ödeme Cihazı']]);
      // The next guest has nothing to do with it.
      again.deleteUnsentLines();
      advanceClockByMinute();
      // Same dish and same price as before, so the amount can't tell the two sales apart. The new
      // sale must still be paid without a question.
      await again.addDish(dish('Pide', 275));
      expect(await pay(again, 'P')).toEqual([true, []]);
    },
  );
});
