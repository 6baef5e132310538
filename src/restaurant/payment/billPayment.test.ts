/*
 * Runs BillPayment from tap to stored payment against a scripted server and scripted answers of
 * the waiter. A helper builds the object under test with defaults that make a bill of 145.00 for
 * one table, and a test overrides only what its case needs. Tests tap payment methods by their
 * caption, save, close or reopen the screen, and then compare what reached the server, what the
 * bill shows and what the waiter was told. Scripted answers are used up in order, so the sequence
 * of calls inside a test matters.
 */
import type { CallOutcome } from '@/core/webservice';
import { createTestServices, delayAnswers } from '@/framework/form/testing';
import type { PendingRequest } from '@/framework/sending/sendOnce';
import type { OrderLine } from '@/restaurant/order/orderLine';
import { tableLine, testHall, testRestaurantData, testTable } from '@/restaurant/shared/testing';
import type { Row } from '@/restaurant/shared/types';
import { UNRESOLVED_CODE } from '@/ui/lookup/lookup';
import { advanceClockByMinute } from '../../../demo-server/testing.ts';
import { BillPayment } from './billPayment';
import type { PaymentParams } from './billToPay';

const done = (more: Row = {}): CallOutcome => ({ state: 'done', reply: { code: 200, ...more } });
const unknown: CallOutcome = { state: 'unknown' };
/**
 * Has the same price as the default bill's only line. In a list of open lines it means that the
 * table hasn't been closed yet.
 */
const salad = tableLine('Salata', 145);

/**
 * The script of one test. Of `saves`, `open`, `cards`, `customers` and `accounts` the last entry
 * stays and answers later calls too; `typed` runs out, and then the proposed amount is accepted.
 */
interface Till {
  /**
   * Laid over the defaults. A key that is given as undefined removes its default, which is how a
   * sale without a table is made.
   */
  screenParams?: Partial<PaymentParams>;
  /**
   * Answers to the calls that store a payment.
   */
  saves?: CallOutcome[];
  /** What is still open on the table when somebody looks. */
  open?: (Row[] | undefined)[];
  /** Whom the waiter picks, one after the other. */
  cards?: Row[];
  /** The same of customers. */
  customers?: Row[];
  /** A method whose answers come when the test says so. */
  slow?: string;
  /** Amounts in place of the proposed ones. */
  typed?: string[];
  /** The guest of the picked card. */
  stay?: Row;
  /**
   * The button that is pressed, by the title of the question.
   */
  answers?: Record<string, string>;
  /** What comes of looking for the table's account. */
  accounts?: CallOutcome[];
}

/**
 * Builds the payment and its surroundings. Doesn't call `load`: a test that needs the account's
 * discount or a running fetch does so itself.
 */
function till({
  screenParams,
  saves = [done()],
  open = [[]],
  cards = [{ _key: 9 }],
  customers = [],
  slow = '',
  typed = [],
  stay,
  answers,
  accounts = [done({ result: [{ _key: 4, indirimorani: '10' }] })],
}: Till = {}) {
  // Filled before the answer is chosen, so refused and unanswered attempts count as well. Its
  // length tells how often money was booked or might have been.
  const sent: Row[] = [];
  // Takes answers from the front but never removes the last one: [unknown, done()] gives unknown
  // once and then done for every later call. The test's own array is shortened by this.
  const next = <T>(answers: T[]) => (answers.length > 1 ? answers.shift()! : answers[0]!);
  const world = createTestServices({
    answers,
    server(method, args) {
      if (method === 'rst_selfservis_ekle') {
        sent.push(args.kart);
        return next(saves);
      }
      // An undefined entry stands for a look that gets no answer, unlike an empty list, which says
      // that nothing is open.
      if (method === 'rst_masa_siparis_listele') {
        const result = next(open);
        return result ? done({ result }) : unknown;
      }
      // `given` is declared further down. That works because the server is first asked after
      // `till` has set it. The lines get person 2, the one who pays by default.
      if (method === 'rst_menu_getir')
        return done({ result: { __kalemler: given.lines?.map(line => ({ ...line, kisino: '2' })) } });
      if (method === 'ote_rezervasyonkarti_getir') return done({ result: stay });
      if (method === 'sis_sistem_zamani_getir') return done({ result: '2026-03-05 10:05:00' });
      if (method === 'rst_siparis_listele') return done({ result: [{ _key: 5 }] });
      // The total equals the sale over the counter in the test below, so this order can be
      // recognised as that sale.
      if (method === 'rst_siparis_getir')
        return done({ result: { _key: 5, siparisturu: 'S', tumsiparistutari: '145.0000000000' } });
      return method === 'scf_carikart_listele' ? next(accounts) : done({ result: [] });
    },
  });
  // Holds back the answers of the method named by `slow` until the test calls `comes`, to act
  // while a fetch is still running.
  const { app, letAnswer } = delayAnswers(world, slow);
  const given: PaymentParams = {
    restaurantData: testRestaurantData({ givesAccountDiscount: true }),
    hall: testHall,
    table: testTable(),
    order: { _key: 77, _key_rst_masa: 21, _key_scf_carikart: 0, _key_ote_poskarti: 0 },
    person: 2,
    lines: [tableLine('Salata', 145)],
    ...screenParams,
  };
  const collection = new BillPayment(given, app, {
    askForAmount: async (_, value) => typed.shift() ?? value,
    pickAccount: async () => next(customers),
    pickGuestCard: async () => next(cards),
    askWhichRecord: async ([one]) => one,
  });
  // Looks the method up at the moment of the tap, because the bill is replaced with each amount
  // and its method objects with it. A caption that isn't among the buttons gives undefined.
  const press = (name: string) =>
    collection.enterPayment(collection.entry.bill.get().methods.find(method => method.aciklama === name)!);
  return { collection, press, sent, app: world, comes: () => letAnswer(slow) };
}

test('a bill that isn’t settled isn’t saved; one that is goes out once', async () => {
  const { collection, press, sent } = till();
  expect(await collection.save()).toBe(false);
  await press('KREDİ KARTI');
  // The first call sets `isSaving` before it waits for anything, so the second one, started in the
  // same breath, returns false without sending.
  expect(await Promise.all([collection.save(), collection.save()])).toEqual([true, false]);
  expect(sent).toHaveLength(1);
  expect(sent[0]).toMatchObject({
    _key_rst_siparis: 77,
    __tahsilatlar: { secilikisi: 2, _odemeler: [{ turu: 'X', tutar: 145 }] },
  });
});

// Neither the sending nor the look afterwards gets an answer, so the request stays pending and the
// warning changes its text. With the amounts cleared, `leaveWarning` returns before it asks for a
// pending request.
test('whoever leaves is told of money that was entered, and what is known of it', async () => {
  const { collection, press } = till({ saves: [unknown], open: [undefined] });
  expect(await collection.leaveWarning()).toBeUndefined();
  await press('KREDİ KARTI');
  expect(await collection.leaveWarning()).toContain('Girilen ödemeler kaydedilmedi');
  await collection.save();
  expect(await collection.leaveWarning()).toContain('bilinmiyor');
  collection.entry.clearAmounts();
  expect(await collection.leaveWarning()).toBeUndefined();
});

// When refused, the dialog comes from `save` itself. When lost, the first look gets no answer and
// the payment stays pending; only the later check finds the salad still open and opens the dialog.
test.each<[string, CallOutcome, (Row[] | undefined)[]]>([
  ['refused', { state: 'refused', reply: { code: 202 }, reasons: ['Kasa kapalı.'] }, [[salad]]],
  ['lost', unknown, [undefined, [salad]]],
])(
  'a payment that is %s behind a closed till is told of, and stands there as it was entered, for what is due by now',
  async (_, save, open) => {
    const { collection, press, app } = till({ saves: [save], open });
    await press('KREDİ KARTI');
    const saving = collection.save();
    // The order in the array matters: the screen is closed while the payment is still being
    // stored, and only then is the outcome awaited. Without a terminal in use he may leave.
    expect([collection.closeScreen(), await saving]).toEqual([true, false]);
    advanceClockByMinute();
    await collection.checkPendingPayment();
    expect(app.questionTitles).toEqual(['Tahsilat kaydedilmedi']);
    // The tea raises the total from 145 to 175 while the 145 entered stay, so 30 are left.
    const now = { ...collection.screenParams, lines: [salad, tableLine('Çay', 30)] };
    expect(collection.reopenScreen(now)).toBe(true);
    expect(collection.entry.bill.get()).toMatchObject({ due: '175.00', paid: '145.00', remaining: '30.00' });
    // Who leaves it now has been asked, and has given it up.
    collection.closeScreen();
    // Nothing was being stored or pending at that second closing, so the payment isn't kept for a
    // return.
    expect(collection.reopenScreen(now)).toBe(false);
  },
);

// The lines add up to -1855, yet 500 is neither cut down nor refused: for money in advance there
// is no limit, and `paymentRefusal` asks only that something was entered.
test('a deposit is taken as it was typed, however little was ordered by then, and once more', async () => {
  const advance = tableLine('Ön Ödeme', -2000, { kalemturu: 'O' });
  const lines = [salad, advance];
  const { press, collection, sent } = till({ screenParams: { advance: true, lines }, typed: ['500'] });
  await press('KREDİ KARTI');
  expect(await collection.save()).toBe(true);
  expect(sent[0]!.__tahsilatlar).toMatchObject({ onodeme: true, _odemeler: [{ turu: 'X', tutar: 500 }] });
});

// 145 ordered less 200 paid in advance leaves -55. The refusal names the advance as the reason
// because 55 is within what was paid ahead, and it comes before anything is sent.
test('a party eats for less than it has paid in advance: the waiter reads how that is settled, and nothing is sent', async () => {
  const advance = tableLine('Ön Ödeme', -200, { kalemturu: 'O' });
  const screenParams = { lines: [tableLine('Salata', 145), advance], prepaid: [advance] };
  const { collection, sent, app } = till({ screenParams });
  expect(await collection.save()).toBe(false);
  const way = 'Ön ödeme 55,00 TL fazla: masada iptal edip hesabı tahsil edin.';
  expect([app.messages, sent]).toEqual([[way], []]);
});

// The number is how often the payment goes out. An empty table means that it was booked, a salad
// still there that it has to be sent again, and without a look nothing may be sent a second time.
test.each<[string, Till['open'], number, boolean]>([
  ['was booked', [[]], 1, true],
  ["wasn't", [[salad], [salad]], 2, true],
  ['can’t be seen', [undefined], 1, false],
])('a payment without an answer %s', async (_, open, times, isPaid) => {
  const { collection, press, sent } = till({ saves: [unknown, done()], open });
  await press('NAKİT - TL');
  // The second `save` runs only if the first returned false, like a waiter who tries again.
  expect((await collection.save()) || (await collection.save())).toBe(isPaid);
  expect(sent).toHaveLength(times);
});

test('a sale over the counter without an answer is found by its total, and nothing is sold twice', async () => {
  // `expect.anything()` doesn't match undefined, so both marks at the end have to carry a request.
  const marks: unknown[] = [];
  const ends: boolean[] = [];
  const sale = {
    begunAt: 1,
    lines: [{ tutari: '145.00' } as OrderLine],
    startPaying: () => {},
    notePending: async (sent?: PendingRequest) => void marks.push(sent),
    findStored: async () => ({ matches: [], candidates: [{ _key: 5 }] }),
    noteStored: () => {},
    finishPaying: (isPaid: boolean) => void ends.push(isPaid),
  };
  // Without an order there is no table whose closing could prove the payment; the candidates of
  // `findStored` take its place.
  const screenParams = { order: undefined, table: undefined, lines: undefined, sale };
  const { press, collection, sent } = till({ screenParams, saves: [unknown] });
  await press('NAKİT - TL');
  // The waiter says that it is this one.
  expect(await collection.save()).toBe(true);
  expect([sent.length, marks, ends]).toEqual([1, [expect.anything(), expect.anything()], [true]]);
});

test('with direct payment one tap settles and saves, and a discount alone never does', async () => {
  const order = { _key: 77, _key_rst_masa: 21, _key_scf_carikart: 4, _key_ote_poskarti: 0 };
  const { collection, press, sent } = till({ screenParams: { atOnce: true, order } });
  await collection.load();
  // 10 percent of 145 is 14.50, which leaves 130.50. Loading enters this discount but doesn't pass
  // through a tap, so nothing is saved even with `atOnce`.
  expect(collection.entry.bill.get().remaining).toBe('130.50');
  expect(sent).toHaveLength(0);
  expect(await press('KREDİ KARTI')).toBe(true);
  expect(sent[0]!.__tahsilatlar._odemeler.map((one: Row) => [one.turu, one.tutar])).toEqual([
    ['X', 130.5],
    ['İ', 14.5],
  ]);
});

test('a discount begins with nothing, and with the few kuruş that are left of a bill that is paid', async () => {
  const typed: string[] = [];
  const { collection, press } = till({ typed });
  await press('İNDİRİM');
  expect(collection.entry.bill.get().remaining).toBe('145.00');
  // `till` holds this same array, so an amount added now is used by the next tap. After 144.50 in
  // cash the discount is proposed as the 0.50 that are left.
  typed.push('144.50');
  await press('NAKİT - TL');
  await press('İNDİRİM');
  expect(collection.entry.bill.get().remaining).toBe('0.00');
});

test('with direct payment a discount is asked for: one tap gives nothing away, and the next one takes the rest', async () => {
  const { press, sent } = till({ screenParams: { atOnce: true }, typed: ['45'] });
  expect([await press('İNDİRİM'), sent]).toEqual([false, []]);
  expect(await press('NAKİT - TL')).toBe(true);
  expect(sent[0]!.__tahsilatlar._odemeler.map((one: Row) => [one.turu, one.tutar])).toEqual([
    ['P', 100],
    ['İ', 45],
  ]);
});

const ofAccount = { _key: 77, _key_rst_masa: 21, _key_scf_carikart: 4, _key_ote_poskarti: 0 };

test('no money is asked for before the table’s account and its discount are known', async () => {
  const { collection, press, sent, comes } = till({
    slow: 'scf_carikart_listele',
    screenParams: { order: ofAccount },
  });
  void collection.load();
  // Lets the load get as far as the answer that is held back.
  await new Promise(setImmediate);
  // The second tap comes while the first is still handled and is dropped, so no cash appears among
  // the payments below.
  const taps = [press('KREDİ KARTI'), press('NAKİT - TL')];
  await comes();
  await Promise.all(taps);
  expect(await collection.save()).toBe(true);
  expect(sent[0]!.__tahsilatlar).toMatchObject({
    _key_scf_carikart: 4n,
    _odemeler: [
      { turu: 'X', tutar: 130.5 },
      { turu: 'İ', tutar: 14.5 },
    ],
  });
});

test('one tap pays all, but nothing once the till was left before it could', async () => {
  const { collection, press, sent, comes } = till({
    slow: 'scf_carikart_listele',
    screenParams: { order: ofAccount, atOnce: true },
  });
  void collection.load();
  await new Promise(setImmediate);
  const paid = press('KREDİ KARTI');
  // Closing counts up `visitCount`. The tap remembers the old number, and gives up when the
  // account finally arrives.
  expect(collection.closeScreen()).toBe(true);
  await comes();
  expect([await paid, sent]).toEqual([false, []]);
});

test('dinner on the room names the guest’s card; without an account nothing goes on account', async () => {
  const { collection, press, sent } = till({ cards: [{ _key: 8 }, { _key: 9 }] });
  // The list of customers is empty, so none is picked and no amount is entered.
  await press('AÇIK HESAP');
  expect(collection.entry.bill.get().paid).toBe('0.00');
  await press('ODA KREDİ');
  // It was the guest of another room.
  collection.entry.clearAmounts();
  // Clearing has let go of card 8, so this tap can take card 9 for the whole bill.
  await press('ODA KREDİ');
  await collection.save();
  expect(sent[0]!.__tahsilatlar).toMatchObject({ _key_ote_poskarti: 9n, _odemeler: [{ turu: 'O' }] });
});

// Only the first amount is typed, 100; the second tap accepts the 45 that are left. With card 9
// again that makes 145, with card 8 it is turned down and the first guest stays.
test.each([
  ['of another room pays nothing here, and the waiter reads why', 8, '100.00', ['Hesabı Böl']],
  ['who goes on paying is charged for both', 9, '145.00', []],
])('each amount on a room asks for its guest: one %s', async (_, second, paid, said) => {
  const { collection, press, app } = till({
    cards: [{ _key: 9 }, { _key: second }],
    typed: ['100'],
  });
  await press('ODA KREDİ');
  await press('ODA KREDİ');
  expect([collection.entry.bill.get().paid, collection.entry.guestCard.get()]).toEqual([paid, { _key: 9 }]);
  expect(app.messages).toEqual(said.map(text => expect.stringContaining(text)));
});

test('each amount on account asks for its customer: two pupils’ meals aren’t the first one’s', async () => {
  const { collection, press, app } = till({ customers: [{ _key: 4 }, { _key: 5 }], typed: ['45'] });
  await press('AÇIK HESAP');
  await press('AÇIK HESAP');
  expect([collection.entry.bill.get().paid, collection.entry.account.get()]).toEqual(['45.00', { _key: 4 }]);
  expect(app.messages).toEqual([expect.stringContaining('Hesabı Böl')]);
});

test('a customer whose own discount gives way to a campaign: the till says so', async () => {
  // The campaign on one line keeps the discount off the whole bill: 145 + 112.50 stays 257.50, the
  // salad's share included.
  const latte = tableLine('Latte', 112.5, { _key_rst_kampanya: { _key: 8 } });
  const { collection, app } = till({ screenParams: { order: ofAccount, lines: [salad, latte] } });
  await collection.load();
  expect([collection.entry.bill.get().remaining, app.messages]).toEqual([
    '257.50',
    [expect.stringContaining('kampanya')],
  ]);
});

test.each([
  ['Vazgeç', false],
  ['Devam Et', true],
])('dinner goes on the room of a guest who has checked out meanwhile: %s', async (answer, isPaid) => {
  const { collection, press, sent, app } = till({
    cards: [{ _key: 9, _key_ote_rezervasyonkarti: 12 }],
    stay: { durum: 'A' },
    answers: { 'Misafir Ayrılmış': answer },
  });
  await press('ODA KREDİ');
  // `Number(isPaid)` is the count of requests: none after a no, one after a yes. A no is the
  // waiter's own choice and leaves no problem on the screen.
  expect([await collection.save(), sent.length]).toEqual([isPaid, Number(isPaid)]);
  expect([app.questionTitles, collection.problem.get()]).toEqual([['Misafir Ayrılmış'], '']);
});

test('no money goes to the account that was there before a code that nobody has', async () => {
  const { collection, press, sent } = till();
  collection.entry.setAccount({ _key: 4 });
  await press('KREDİ KARTI');
  // The returned function is what the field calls: with a code while it has no record, and without
  // one once that is settled, which also clears the message. The amount that was entered survives
  // both.
  const typed = collection.onUnresolved('account');
  typed('120.99');
  expect([await collection.save(), sent, collection.problem.get()]).toEqual([false, [], UNRESOLVED_CODE]);
  typed();
  expect(collection.problem.get()).toBe('');
  expect(await collection.save()).toBe(true);
});

test('while nobody has said whom the table is charged to no money is taken: his discount would be missing', async () => {
  const order = { _key: 77, _key_rst_masa: 21, _key_scf_carikart: 4, _key_ote_poskarti: 0 };
  const accounts = [unknown, unknown, unknown, done({ result: [{ _key: 4, indirimorani: '10' }] })];
  const { collection, press, sent, app } = till({ screenParams: { order }, accounts });
  void collection.load();
  // This tap finds that the load has failed, enters nothing and starts a new load by itself. The
  // next tap waits for that one, so its amount already has the discount taken off.
  await press('NAKİT - TL');
  expect([collection.entry.hasPayments, app.messages.at(-1)]).toEqual([
    false,
    expect.stringContaining('okunamadı'),
  ]);
  await press('NAKİT - TL');
  expect(await collection.save()).toBe(true);
  const _odemeler = [
    { turu: 'P', tutar: 130.5 },
    { turu: 'İ', tutar: 14.5 },
  ];
  expect(sent[0]).toMatchObject({ __tahsilatlar: { _key_scf_carikart: 4n, _odemeler } });
});
