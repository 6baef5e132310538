/** What guests pay and waiters read, however their company has set up its restaurant. */

import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { serverKind } from '@/core/backgroundData';
import { data } from '@/core/data';
import { correctClock } from '@/core/days';
import { parseJson } from '@/core/json';
import { keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import { toBigOrZero } from '@/core/numbers';
import type { Dish, RestaurantOrderLine, RestaurantOrderRow } from '@/core/records/restaurant';
import { grantRights } from '@/core/testing';
import { type CallOutcome, resultOf } from '@/core/webservice';
import { createTestServices } from '@/framework/form/testing';
import { paymentTerminal } from '@/platform/paymentTerminal';
import { DialogHost } from '@/ui/dialogs/dialogs';
import { createDemoCompany } from '../../demo-server/testing.ts';
import { createBoardHalls } from './board/boardTables';
import { DeliveryLines } from './delivery/DeliveryLines';
import { Deliveries } from './delivery/deliveries';
import { askForPrice } from './openTable/askForPrice';
import { createOrder } from './order/counterSale';
import { findDishes } from './order/menuHeadings';
import { type OrderLine, totalText } from './order/orderLine';
import { PendingOrder } from './order/pendingOrder';
import { waiterQuestions } from './order/waiterQuestions';
import { createBill, createPaymentMethods, remainingIn, withPayment } from './payment/billAmounts';
import { BillPayment } from './payment/billPayment';
import type { PaymentParams } from './payment/billToPay';
import { type BillLine, payWithTerminal } from './payment/terminalPayment';
import { restaurantCalls } from './shared/restaurantCalls';
import { fetchRestaurantData, preloadParts, refreshRestaurantData } from './shared/restaurantData';
import { readParameters } from './shared/restaurantParameters';
import { dish, LIRA, tableLine, testHall, testRestaurantData, testTable } from './shared/testing';
import type { Row, TableInfo } from './shared/types';
import { PAYER_KINDS, type PayerKind, payerName } from './tableInfo/payers';
import { TableInfoScreen } from './tableInfo/TableInfoScreen';

// Jest lifts this call above the imports, so `payWithTerminal` already gets the replaced device
// when its module loads. `requestPayment` has no behaviour of its own here: `receipt` sets it and
// then reads what it was called with.
jest.mock('@/platform/paymentTerminal', () => ({
  paymentTerminal: {
    requestPayment: jest.fn(),
    // No answer is kept from an earlier try, so a receipt has to come from a new request.
    readAnswer: async () => undefined,
    deleteAnswer: async () => {},
  },
}));
jest.spyOn(serverKind, 'ensureLoaded').mockResolvedValue(true);

/**
 * Wraps a result as the outcome of a successful call, which is what `resultOf` unwraps in the code
 * under test.
 */
const done = (result?: unknown): CallOutcome => ({ state: 'done', reply: { code: 200, result } });
const nobody = async () => undefined;

/**
 * Answers for the questions an order can put to its waiter. Only the number of guests gets one, as
 * a text; `guests` expects it as the number 4 in the call to the server.
 */
const asks = {
  askForPrice: nobody,
  askForGuestCount: async () => '4',
  loadDraft: nobody,
  saveDraft: nobody,
  askWhichRecord: nobody,
};

const KEBAB = dish('Adana Kebap', 385);
/**
 * Takes 10 % off: a kebab of 385 comes to 346.50. `FIXED` inherits this discount, so a typed price
 * of 300 comes to 270.00.
 */
const HAPPY_HOUR = { _key_rst_kampanya: 8, aciklama: 'Mutlu Saat', fiyattipi: '1', indirimorani: '10' };
/**
 * A fixed price of 0 counts as not set, so the waiter is asked for one. If he enters none, the
 * dish stays at 385.00, without the 10 % as well.
 */
const FIXED = { ...HAPPY_HOUR, fiyattipi: 'S', sabitfiyat: '0', dovizkey: 0 };

/** What one dish costs on its order. `typed`: the price that the waiter enters where he is asked for one. */
async function cost(of: Dish, campaign?: Row, typed?: string): Promise<string> {
  // Every call gets the same list with this one campaign, whatever its method is.
  const app = createTestServices({ server: () => done([campaign]) });
  const restaurantData = testRestaurantData({ hasCampaigns: !!campaign });
  const order = createOrder({ restaurantData, hall: testHall, kind: 'counter' }, app, {
    ...asks,
    askForPrice: async () => typed,
  });
  await order.addDish(of);
  const sale = await order.prepareSale();
  return sale!.lines[0]!.tutari;
}

/** A member with 10 % off pays in cash; `does` what he likes before. Answers what came in, and on whose account. */
async function paid(opening: Partial<PaymentParams>, does = (_: BillPayment) => {}, settings: Row = {}) {
  // Replies by the method's name: whatever has `cari` in it gets the member with key 4 and his 10
  // %, all else an empty list.
  const app = createTestServices({
    server: method => done(/cari/.test(method) ? [{ _key: 4, indirimorani: '10' }] : []),
  });
  const restaurantData = testRestaurantData({ givesAccountDiscount: true });
  // The settings are merged into a new object, so a case names only the one it changes.
  Object.assign(restaurantData, { settings: { ...restaurantData.settings, ...settings } });
  const info = { _key_scf_carikart: 4, _key_ote_poskarti: 0 };
  const till = new BillPayment({ restaurantData, hall: testHall, person: 0, info, ...opening }, app, {
    // Accepts the amount that is proposed, so the member pays all that is left after his discount:
    // 522,00 of 580.
    askForAmount: async (_, value) => value,
    pickAccount: nobody,
    pickGuestCard: nobody,
    askWhichRecord: nobody,
  });
  // Loading has to end before `does` runs, so that a case changes a till that is ready, as a
  // waiter would.
  await till.load();
  does(till);
  await till.enterPayment(till.entry.bill.get().methods.find(method => method.turu === 'P')!);
  await till.save();
  // Reads the arguments of the last call, which has to be the one that books the payment: another
  // call after it would be read instead. `__tahsilatlar` is a single object here, not a list.
  const { _key_scf_carikart: account } = app.calls.at(-1)!.args.kart.__tahsilatlar;
  return [app.messages[0], keyText(account)];
}
const FEAST = [tableLine('Ziyafet', 580)];
/**
 * Money paid in advance is a line with a negative amount. It doesn't lessen the discount: 10 % of
 * 580 is 58, and 580 - 58 - 50 leaves 472, whereas 10 % off the remaining 530 would leave 477.
 */
const ADVANCE = tableLine('Ön Ödeme', -50, { kalemturu: 'O' });

/** What a payment device prints for these lines, or why it doesn't. */
async function receipt(billing: string, services: Row, ...sold: BillLine[]) {
  // The reset drops the calls of earlier cases, so the first call found below belongs to this
  // receipt.
  const sell = jest.mocked(paymentTerminal.requestPayment).mockReset().mockResolvedValue(undefined);
  // The whole bill is put on the first card method, because `payWithTerminal` only passes on
  // methods of kind X with an amount above 0. The 500 needn't match the lines: only the printed
  // items are compared.
  const start = createBill('500', createPaymentMethods(testRestaurantData(), { mayRoom: false }));
  const bill = withPayment(start, start.methods.find(method => method.turu === 'X')!.id, '500');
  // Every call gets this payment plan. `fetchPlan` reads it, and a plan that is refused would end
  // the payment before the device is asked.
  const app = createTestServices({
    server: () => done({ m_kalemler: [{ odemetipi: 'K' }] }),
    answers: { 'Ödeme Cihazı': 'Alınmadı' },
  });
  await payWithTerminal(app, { id: '1', name: '', bill, lines: sold, billing, services });
  // The message is the third argument. There is no call at all if a line has no VAT rate; then the
  // texts of the questions are returned, which tell the waiter why.
  const [, , message] = sell.mock.calls[0] ?? [];
  const items: Row[] = message ? (parseJson(message) as Row).AddedSaleItems : [];
  return message
    ? items.map(item => `${item.Name} ${item.TaxGroupCode} ${item.TotalPriceAmount}`)
    : app.questionTexts;
}
const WINE = tableLine('Şarap', 300, { yiyecekicecek: 'I', kdv: '20' });
/**
 * A rate of 0 counts as not set, so `taxRateOf` goes on to the rate of the cover service: 10 where
 * `kuverHizmetKdv` is '10', and no receipt where it is missing. `WINE` keeps its own 20 whatever
 * its service has.
 */
const COVER = tableLine('Küver', 80, { kalemturu: 'K', kdv: '0' });

const parameters = (set: Row) => {
  // Replaces all parameters, under the names with the company's code in front. `beforeEach`
  // doesn't restore them, so a case that depends on a parameter has to set it itself.
  data.parameters = Object.fromEntries(
    Object.entries(set).map(([name, value]) => [`${data.firma_kodu}.rst.restoran.${name}`, value]),
  );
  return readParameters();
};

/** What a kebab costs where prices have their VAT on top: as its waiter reads it, and as its table has it. */
async function onTheTerrace(change: Partial<OrderLine> = {}): Promise<string[]> {
  const app = createTestServices({ server: createDemoCompany().callServer });
  const restaurantData = (await fetchRestaurantData(app))!;
  await preloadParts(restaurantData);
  const hall = createBoardHalls(restaurantData.halls).find(one => one.salonadi === 'Teras')!;
  const order = new PendingOrder(
    { restaurantData, hall, kind: 'table', table: hall.__masalar[0] },
    app,
    asks,
  );
  await order.addDish(findDishes(restaurantData.menu, 'Urfa Kebap')[0]!);
  // The discount is rounded, not the result: 10 % of 381.15 is 38.115, taken off as 38.12, which
  // leaves 343.03. Rounding 343.035 at the end would give 343.04, and the waiter and the server
  // would differ by a kuruş.
  order.changeLine(order.lines.get()[0]!.kalemid, change);
  const shown = totalText(order.lines.get());
  await order.send();
  // The order is read back from the demo server, so the second amount is the one the server has
  // worked out or stored, not the one held by `order`.
  const [there] = resultOf(await restaurantCalls(app).fetchHallOrders(hall._key))!.__siparisler;
  return [shown, toBigOrZero(there!.siparistutari).toFixed(2)];
}

/** How many sit at a table whose waiter has taken their number back before the order went out. */
async function guests(): Promise<unknown> {
  const app = createTestServices({ server: () => done([]) });
  const restaurantData = testRestaurantData({ needsGuestCount: true });
  const order = new PendingOrder(
    { restaurantData, hall: testHall, kind: 'table', table: testTable() },
    app,
    asks,
  );
  await order.addDish(KEBAB);
  // Takes the number back after the dish is in, so that `send` has to ask for it again and gets
  // the 4 from `asks`.
  order.setChoices({ guests: '-' });
  await order.send();
  return app.calls.find(({ method }) => method === 'rst_masa_siparis_ekle')?.args.kart.kisisayisi;
}

/** Whom a sale over the counter, or a new table, can be charged to. */
async function payers(kind: 'counter' | 'table'): Promise<boolean[]> {
  grantRights();
  const restaurantData = testRestaurantData();
  const place = { restaurantData, hall: testHall, kind, title: '' };
  const info = { kisisayisi: 1 } as TableInfo;
  await render(<TableInfoScreen componentId="1" title="" {...{ restaurantData, info, place }} />);
  // One answer for each kind of payer, in the order of `PAYER_KINDS`. The expected lists depend on
  // that order; the last one is who doesn't pay, which a sale over the counter doesn't offer.
  return PAYER_KINDS.map(({ title }) => !!screen.queryByRole('tab', { name: title }));
}

/** What a courier reads of half a kebab where prices have their VAT on top: the price that is paid at the door, and what is in the bag. */
async function atTheDoor(): Promise<boolean[]> {
  parameters({ porsiyongoster: 'E', '05porsiyon': '0,5', '05porsiyonlabel': 'Yarım' });
  // The amount has VAT and portion in it: 385 plus 10 % is 423.50, and half of that is 211.75.
  const half = { porsiyon: '0.5000000000', digersiparisnotlari: 'Soğansız', tutari: '211.75' };
  const line = {
    _key: 1,
    miktar: '1',
    birimfiyati: '385',
    kdv: '10',
    kdvdurumu: 'H',
    ...half,
  } as RestaurantOrderLine;
  const deliveries = new Deliveries(createTestServices());
  await render(<DeliveryLines {...{ deliveries, order: {} as RestaurantOrderRow, lines: [line] }} />);
  return ['1,00 X 211,75', 'Yarım · Soğansız'].map(text => !!screen.queryByText(text));
}

/** Whether the two places where a waiter enters a price say that it is without VAT. */
async function sayWithoutVat(kdvdurumu: string): Promise<boolean[]> {
  await render(<DialogHost>{null}</DialogHost>);
  const isShown = async (dialog: () => unknown, text: string) => {
    // The dialog's promise isn't awaited, since it stays open until a button is pressed; waiting
    // for it here would never end.
    await act(async () => void dialog());
    const found = !!screen.queryByText(text);
    // Closes the dialog, so that the next search can't find the text of this one.
    await fireEvent.press(screen.getByText('Vazgeç'));
    return found;
  };
  const [line, typed] = [tableLine('Künefe', 250, { kdvdurumu }), { kdvdurumu } as OrderLine];
  return [
    await isShown(() => askForPrice(line, false), 'Birim Fiyatı (KDV hariç)'),
    await isShown(() => waiterQuestions.askForPrice(typed), 'Fiyat Gir (KDV hariç)'),
  ];
}

/** How a bill of 385 euros can be paid in cash where a company reckons in euros, and what a waiter reads when a member has. */
async function inEuros(): Promise<unknown[]> {
  // The euro becomes the main currency until `beforeEach` sets the lira again. `paid` reads it as
  // well, hence its message in EUR.
  Object.assign(data, { anadovizkey: '2', anadovizadi: 'EUR' });
  const replies = {
    rst_menu_getir: {},
    [methods.dovizListele]: [
      { _key: LIRA, adi: 'TL' },
      { _key: 2, adi: 'EUR' },
    ],
    [methods.dovizKuru]: [{ _key_sis_doviz: LIRA, kur1: '0.02' }],
    rst_restoran_parametleri_getir: { dovizlitahsilat: 'E' },
  };
  const restaurantData = (await fetchRestaurantData(createTestServices({ replies })))!;
  await preloadParts(restaurantData);
  restaurantData.parameters = { ...restaurantData.parameters, takesCash: true };
  const bill = createBill('385', createPaymentMethods(restaurantData, { mayRoom: false }));
  // One lira is 0.02 euros here, so 385 euros are 385 / 0.02 = 19250 lira.
  const cash = bill.methods
    .filter(method => method.turu === 'P')
    .map(method => `${method.aciklama}: ${remainingIn(bill, method)}`);
  return [...cash, (await paid({ lines: [tableLine('Ziyafet', 385)] }))[0]];
}

/** On which day's rate a bar takes euros that never closes its board. On Sundays there are none, on Mondays from nine on. */
async function overnight(): Promise<(string | undefined)[]> {
  const demo = createDemoCompany('demo', 2);
  Object.assign(data, { anadovizkey: demo.findRow('sis_doviz', 'adi', 'TRY')._key, anadovizadi: 'TRY' });
  const app = createTestServices({ server: demo.callServer });
  const euro = (rows: Row[]) => rows.find(row => row.adi === 'EUR');
  // Both rates are fetched at ten on Monday the 14th, when that day already has its own. They have
  // to differ, or the result couldn't tell one day from the other.
  const rates = ['12', '14'].map(day => {
    demo.setClock('2026-12-14 10:00:00');
    return [day, euro(demo.fetchResult(methods.dovizKuru, { tarih: `2026-12-${day}` }))!.kur1];
  });
  const restaurantData = (await fetchRestaurantData(app))!;
  const days: (string | undefined)[] = [];
  for (const time of ['13 22:00', '14 00:01', '14 08:59', '14 09:01']) {
    demo.setClock(`2026-12-${time}:00`);
    // The app's clock is moved along with the server's, so that both agree on the day.
    correctClock(`2026-12-${time}:00`);
    // The same data is refreshed each time, as on a board that stays open. The 14th at 08:59 still
    // gives the rate of Saturday the 12th, and 09:01 the new one.
    await refreshRestaurantData(app, restaurantData);
    const now = euro(restaurantData.currencies)?.kur;
    days.push(rates.find(([, rate]) => String(rate) === now)?.[0]);
  }
  return days;
}

const [ACCOUNT, , UNPAYABLE] = PAYER_KINDS as [PayerKind, PayerKind, PayerKind];

// Undoes what `inEuros` and `overnight` do to the main currency. `void` is there because Jest
// accepts only a promise or undefined from a hook.
beforeEach(() => void Object.assign(data, { anadovizkey: String(LIRA), anadovizadi: 'TL' }));
// `overnight` leaves the app's clock in December 2026; later cases get the present time back.
afterEach(() => correctClock(new Date().toISOString()));

// What is tested stands in a function, so that it runs only after `beforeEach`. The result is
// awaited, which suits plain values and promises alike.
test.each<[says: string, what: () => unknown, is: unknown]>([
  [
    'a campaign without a currency is in lira',
    () => cost({ ...KEBAB, _key_sis_doviz_bilgi: [] }, HAPPY_HOUR),
    '346.50',
  ],
  ['a campaign without a price has it asked for', () => cost(KEBAB, FIXED, '300'), '270.00'],
  ['a dish keeps its own price where nobody enters one', () => cost(KEBAB, FIXED), '385.00'],
  [
    'a campaign in a currency without a rate gives nothing away',
    () => cost(KEBAB, { ...FIXED, sabitfiyat: '5', dovizkey: 9 }),
    '385.00',
  ],
  ['VAT on top of a price list is part of what a dish costs', () => onTheTerrace(), ['381.15', '381.15']],
  [
    'what is taken off is a whole number of kuruş, here and there',
    () => onTheTerrace({ indirimorani: '10' }),
    ['343.03', '343.03'],
  ],
  ['a courier reads it with the VAT, too, and how large it is', atTheDoor, [true, true]],
  ['a typed price says so if VAT comes on top', () => sayWithoutVat('H'), [true, true]],
  ['it doesn’t if VAT is in it', () => sayWithoutVat('D'), [false, false]],
  ['guests are counted before their order goes out', guests, 4],
  [
    'a member keeps his discount when the payment device is switched off',
    () => paid({ lines: FEAST }, till => till.entry.setUsesTerminal(false)),
    ['Tahsil edildi: 522,00 TL', '4'],
  ],
  [
    'he has it on what he paid in advance, too',
    () => paid({ lines: [...FEAST, ADVANCE], prepaid: [ADVANCE] }),
    ['Tahsil edildi: 472,00 TL', '4'],
  ],
  [
    'he is on the sale where no accounts are shown at the till',
    () => paid({ lines: FEAST }, undefined, { tahsilattaacikhesap: 'H' }),
    ['Tahsil edildi: 580,00 TL', '4'],
  ],
  ['somebody pays for a sale over the counter', () => payers('counter'), [true, true, false]],
  ['nobody may have to pay for a table', () => payers('table'), [true, true, true]],
  [
    'a receipt has the VAT of its lines, or of their service',
    () => receipt('O', { kuverHizmetKdv: '10', kuverHizmetAck: 'Servis' }, ...FEAST, WINE, COVER),
    ['Yiyecek KDV10 580', 'İçecek KDV20 300', 'Servis KDV10 80'],
  ],
  [
    'so has one with all its dishes',
    () => receipt('D', { kuverHizmetKdv: '10', yiyecekHizmetKdv: '1' }, WINE, COVER),
    ['Şarap KDV20 300', 'Küver KDV10 80'],
  ],
  [
    'nothing is sold without VAT because a card isn’t set',
    () => receipt('O', {}, COVER),
    ['Küver: KDV oranı tanımlı değil, fiş kesilemez.'],
  ],
  [
    'half a portion can be set with a comma, and has a name without one',
    () => parameters({ porsiyongoster: 'E', '05porsiyon': '0,5' }).portions,
    [{ factor: '0.5', label: '0,5 P' }],
  ],
  [
    'a list of users may have blanks',
    () => {
      data.datalogin = { ...data.datalogin, user_name: 'demo' };
      // The blank before `demo` must not count as part of the name: the user is on the list, so he
      // isn't asked for a waiter's code.
      const names = { garsondegistirmeistisnakullanicilar: 'sef, demo' };
      return parameters({ garsondegistirmeaktif: 'E', ...names }).asksForWaiterCode;
    },
    false,
  ],
  [
    'a bill in euros isn’t paid with as many lira',
    inEuros,
    ['NAKİT - TL: 19250.00', 'NAKİT - EUR: 385.00', 'Tahsil edildi: 346,50 EUR'],
  ],
  [
    'a day without rates has the last known ones until there are new ones',
    overnight,
    ['12', '12', '12', '14'],
  ],
  [
    'an account has its name',
    () => payerName(ACCOUNT, { unvan: 'Söğütpınarı' }, parameters({})),
    'Söğütpınarı',
  ],
  [
    'so has who doesn’t pay',
    () => payerName(UNPAYABLE, { adisoyadi: 'Patron Masası' }, parameters({})),
    'Patron Masası',
  ],
])('%s', async (_, what, is) => expect(await what()).toEqual(is));
