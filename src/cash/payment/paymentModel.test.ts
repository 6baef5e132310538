/*
 * Runs a `PaymentModel` from loading to handing over its payments, against a scripted server and a
 * mocked payment device. `openPayment` sets up one invoice and returns the loaded model together
 * with `open`, which loads a further model over the same session, as when the user comes back to
 * the payment. `document` is the server's record, so changing it between two visits acts like an
 * edit of the invoice. `closed` gets the result once the payment is settled; where payment must
 * stop, the tests check that it wasn't called. Pending sales are kept in storage, which is how two
 * separate `openPayment` calls can affect each other.
 */
import { serverKind } from '@/core/backgroundData';
import { data } from '@/core/data';
import { methods } from '@/core/methods';
import { Observable } from '@/core/observable';
import type { Invoice, InvoiceLine } from '@/core/records/documents';
import type { CallOutcome, ServerCall } from '@/core/webservice';
import { createTestServices, type TestSetup } from '@/framework/form/testing';
import { pendingSales } from '@/framework/payment/pendingSales';
import { EditingSession, type Row } from '@/framework/session/editingSession';
import type { SessionProtocol } from '@/framework/session/sessionProtocol';
import { paymentTerminal } from '@/platform/paymentTerminal';
import { storage } from '@/platform/storage';
import type { PaymentMethod } from './paymentMethods';
import { PaymentModel, type PaymentProps } from './paymentModel';

// Jest moves this call above the imports, so the model gets the fake device too. `deleteAnswer` is
// a plain function, as no test looks at its calls; the other two are mocks that `beforeEach` gives
// a default answer.
jest.mock('@/platform/paymentTerminal', () => ({
  paymentTerminal: { requestPayment: jest.fn(), readAnswer: jest.fn(), deleteAnswer: async () => {} },
}));
const requestPayment = jest.mocked(paymentTerminal.requestPayment);
// Set once for the whole file: `beforeEach` resets only the two mocks of the device.
jest.spyOn(serverKind, 'ensureLoaded').mockResolvedValue(true);
const readAnswer = jest.mocked(paymentTerminal.readAnswer);

/**
 * The names are arbitrary, but `change` must match the fake server in `openPayment`, which writes
 * a field into the document for it. Other methods are answered with the document as it stands.
 */
const protocol: SessionProtocol = {
  sessionKeyField: 'tsifm_key',
  openKeyField: 'key',
  linesField: 'm_kalemler',
  saveAction: 'save',
  discardAction: 'forget',
  openMethod: 'open',
  endMethod: 'end',
  changeHeaderMethod: 'change',
  lineActionMethod: 'line',
  changeLineMethod: 'lineChange',
  changeLineDetailMethod: 'lineDetail',
  addLinesMethod: 'addLines',
  scanMethod: 'scan',
  lineIdentityFields: [],
  methodsWithCompany: [],
  bulkCodeType: '',
};

/**
 * The first test shows where these fields end up: `Id` is handed on as `uuid`, `InvoiceNo` is
 * written to `belgeno2` and `DocumentNo` to `ontanimli_uuid`. `TotalPrice` has to match the
 * invoice: 249.99 for 250 stops the payment.
 */
const answerOfDevice = (TotalPrice: number) =>
  JSON.stringify({ TotalPrice, Id: 'sale-1', FinancialDocuments: [{ InvoiceNo: 'PVA1', DocumentNo: 'D1' }] });

/**
 * First row of the list of payments: the invoice itself, with its stored total in `borc`. Rows
 * made by `booked` follow and carry what was paid in `alacak`. The key 77 is the `storedKey` of a
 * corrected invoice and ties the rows to it.
 */
const INVOICE = { tip: 'FATURA', borc: '250', _key_scf_fatura: 77 };
/** A row of the list of an invoice's payments: so much by this plan, 0 for cash without a plan. */
const booked = (fisturu: string, alacak: string, _key_scf_odeme_plani: unknown, more: Row = {}): Row => ({
  tip: 'KASAISLEM',
  fisturu,
  alacak,
  _key_scf_odeme_plani,
  _key_scf_fatura: 77,
  ...more,
});

/**
 * An open invoice of 250 for a cash customer, with a device that takes cards. If it `isStored`, it was paid by card
 * before.
 */
async function openPayment(
  more: TestSetup & {
    document?: Row;
    money?: Row;
    isOwed?: boolean;
    isStored?: boolean;
    isServerSilent?: () => boolean;
  } = {},
) {
  // `more.document` comes last and so overrides these defaults. The object stays in use after
  // opening: the fake server writes into it, and tests change `net` on it.
  const document: Row = {
    _key: 900,
    net: '250.00',
    efaturasenaryosu: '2',
    _key_scf_carikart: { _key: 8, unvan: 'Nihai Tüketici', tckimlikno: '11111111111' },
    m_kalemler: [],
    ...more.document,
  };
  // A silent server stores nothing and answers `unknown`. Otherwise the reply holds a shallow
  // copy, so a later `document.net = …` in a test reaches the session only with its next reply.
  const call: ServerCall = async (method, args: Row = {}): Promise<CallOutcome<any>> => {
    if (method === 'change') {
      if (more.isServerSilent?.()) return { state: 'unknown' };
      document[args.veri_key] = args.deger;
    }
    return { state: 'done', reply: { code: 200, result: { ...document } } };
  };
  const session = new EditingSession<Invoice, InvoiceLine>(protocol, call);
  await session.open({ key: '0' });
  // `...more` is spread last, so a test's own `replies` replace all of these and aren't merged
  // with them. Such a test has to list each answer it depends on, including the payment device
  // from `pos_tanimi_getir`.
  const app = createTestServices({
    replies: {
      pos_tanimi_getir: { posturu: 2008 },
      scf_odeme_plani_listele: [
        { _key: 3829, aciklama: 'Kredi Kartı' },
        { _key: 3840, aciklama: 'Nakit' },
      ],
      scf_odeme_plani_getir: { m_kalemler: [{ odemetipi: 'K' }] },
      scf_carikart_getir: { m_adresler: [{}] },
      scf_fatura_odeme_listele: [INVOICE, booked('Kredi Kartı', '250', 3829)],
    },
    ...more,
  });
  const closed = jest.fn();
  // Created outside `open`, so that the models of one test share it, just as they share the
  // session.
  const entered: PaymentProps['entered'] = new Observable(undefined);
  const open = async () => {
    // Read at each `open`, so a test can change its `money` object between two visits. `plan` is
    // taken out because it is passed on separately. The default applies only to `undefined`:
    // `plan: 0` stays 0 and opens an invoice without a plan.
    const { plan = 3829, ...money } = more.money ?? {};
    const parameters = { fromKasa: true, fisDovizi: 1, fisDovizkuru: '1', ...money };
    const payment = new PaymentModel(
      {
        selectedOdemePlani: plan,
        parameters,
        session,
        entered,
        isOwed: more.isOwed ?? true,
        storedKey: more.isStored ? 77 : undefined,
      },
      app,
      closed,
    );
    await payment.load();
    return payment;
  };
  return { payment: await open(), open, io: app, closed, session, document };
}

// Storage has to be emptied, since a sale left by one test would make the next one ask about a
// pending payment. `mockReset` also removes the promises that never resolve, which some tests give
// to the device.
beforeEach(async () => {
  Object.assign(data, { ontanimli_sube_key: 1, ontanimli__key_pos_pos_tanimi: 5, firma_kodu: 1 });
  Object.assign(data, { anadovizkey: '1', anadovizadi: 'TL' });
  for (const name of await storage.keys()) await storage.remove(name);
  requestPayment.mockReset().mockResolvedValue(answerOfDevice(250));
  readAnswer.mockReset().mockResolvedValue(undefined);
});

test('the device takes the money once, however often "Kaydet" is pressed, and its answer is written into the invoice', async () => {
  const { payment, closed, document, session } = await openPayment();
  // The second call starts before the first has its answer from the device, and must not send a
  // request of its own.
  await Promise.all([payment.finish(), payment.finish()]);
  expect(requestPayment).toHaveBeenCalledTimes(1);
  expect(document).toMatchObject({ belgeno2: 'PVA1', ontanimli_uuid: 'D1', _key_pos_pos_tanimi: 5 });
  // `_key_sis_doviz` is 1 and not 0 because the app has filled in the whole invoice by its own
  // plan. For such an amount `createPaymentLines` takes the invoice's currency; a plan's amount
  // typed by the user would get 0.
  expect(closed).toHaveBeenCalledWith({
    uuid: 'sale-1',
    _odemeler: [expect.objectContaining({ _key_scf_odeme_plani: 3829, tutar: 250, _key_sis_doviz: 1 })],
  });
  // The save itself was refused: the next one finds the money taken.
  await payment.finish();
  expect(requestPayment).toHaveBeenCalledTimes(1);
  expect(closed).toHaveBeenCalledTimes(2);
  // The record of the taken money must survive `closed`, or a repeated save would charge the
  // customer again. It is gone once it is deleted for this invoice.
  await pendingSales.deletePaymentsFor(session.document);
  expect(await pendingSales.list()).toEqual([]);
});

test('if the device’s answer couldn’t be written into the invoice, the next try only does that', async () => {
  // The fake server asks for this value at each `change`, so setting it to false later lets the
  // write through for the same model.
  let isServerSilent = true;
  const { payment, closed, io: app } = await openPayment({ isServerSilent: () => isServerSilent });
  await payment.finish();
  expect(closed).not.toHaveBeenCalled();
  expect(app.questionTitles).toEqual(['Ödeme Cihazı']);
  isServerSilent = false;
  await payment.finish();
  expect(requestPayment).toHaveBeenCalledTimes(1);
  expect(closed).toHaveBeenCalledTimes(1);
});

test('payments aren’t rounded in companies whose lists show whole lira', async () => {
  const parameters = { 'sis.ondalik.listepara': '0' };
  // `isOwed: false` keeps the payment device out of this test. Rounded to whole lira, the
  // remainder of 20.52 − 20 would be 1, and 21 would be paid in all.
  const { payment, closed } = await openPayment({ document: { net: '20.52' }, isOwed: false, parameters });
  const [card, cash] = payment.paymentMethods as [PaymentMethod, PaymentMethod];
  payment.enterAmount(card, '20');
  expect(payment.remaining.toFixed()).toBe('0.52');
  payment.enterAmount(cash, payment.remainingFor(cash));
  await payment.finish();
  expect(closed.mock.lastCall[0]._odemeler).toMatchObject([{ tutar: 20 }, { tutar: 0.52 }]);
});

test('after a failed save the payments are as entered, and a text names what the device has taken', async () => {
  const { payment, open } = await openPayment();
  const [card, cash] = payment.paymentMethods as [PaymentMethod, PaymentMethod];
  payment.enterAmount(card, '200');
  payment.enterAmount(cash, '50');
  await payment.finish();
  const next = await open();
  // 200 is kept as typed, while 50 equals the remainder and is therefore stored as
  // `paymentOfRemainder` writes it, with two decimals. `amountOf` is passed on without its object,
  // here and in other tests, so it has to work without `this`.
  expect([card, cash].map(next.amountOf)).toEqual(['200', '50.00']);
  expect(next.takenPaymentText.get()).toContain('250,00');
});

test('two payments stay as entered if the total is lower now, and can be lowered one after the other', async () => {
  const { payment, open, document, closed, io: app } = await openPayment({ isOwed: false });
  const [card, cash] = payment.paymentMethods as [PaymentMethod, PaymentMethod];
  payment.enterAmount(card, '200');
  payment.enterAmount(cash, '50');
  // The 250 already entered now exceed the total by 160. Reopening must not shorten either amount
  // by itself, as the app can't know which of the two the user wants to lower.
  document.net = '90.00';
  const next = await open();
  const state = () => [...[card, cash].map(next.amountOf), next.remaining.toFixed()];
  expect(state()).toEqual(['200', '50.00', '-160']);
  // The card pays too much already, so that nothing is left for cash.
  expect(next.remainingFor(cash)).toBe('0');
  // Too much is paid, so nothing may be handed over yet.
  await next.finish();
  expect(closed).not.toHaveBeenCalled();
  // Raising cash from 50 to 60 is refused, because the card's 200 already exceed the 90. Lowering
  // it to 20 is accepted although the sum is still too high; without that exception in
  // `withPayment` the user could never get from 250 down to 90 step by step.
  next.enterAmount(cash, '60');
  expect(app.messages).toEqual(['Girilen tutar kalan tutardan fazla.']);
  next.enterAmount(cash, '20');
  next.enterAmount(card, '100');
  expect(state()).toEqual(['100', '20', '-30']);
  // An amount of 0 removes the method from the payments, so only the card's line is handed over
  // below.
  next.enterAmount(cash, '0');
  next.enterAmount(card, '90');
  await next.finish();
  expect(closed.mock.lastCall[0]._odemeler).toMatchObject([{ tutar: 90 }]);
});

// It opens with all of it by card, its own plan.
test.each<[string, [way: number, amount: string][], net: string, string[]]>([
  ['cash replaces the amount that the app has filled in', [[1, '250']], '250.00', ['0', '250.00']],
  ['a smaller amount of cash leaves the remainder to the card', [[1, '50']], '250.00', ['200.00', '50']],
  ['then a lower total only lowers the card’s amount', [[1, '50']], '90.00', ['40.00', '50']],
  [
    'more cash than a lower total stays, and the card’s remainder with it',
    [[1, '200']],
    '90.00',
    ['50.00', '200'],
  ],
  ['cash for all pays the lower total, too', [[1, '250']], '90.00', ['0', '90.00']],
  ['cash for all leaves the rest of a higher total open', [[1, '250']], '300.00', ['0', '250.00']],
  [
    'two typed amounts stay, even if they don’t pay all',
    [
      [1, '50'],
      [0, '100'],
    ],
    '250.00',
    ['100', '50'],
  ],
])('an invoice of 250: %s', async (_, entered, net, expected) => {
  const { payment, open, document } = await openPayment();
  // `way` is an index: 0 is the card, 1 is cash. The card holds all 250 at first, so an amount
  // that the app has filled in must give way before the new one is checked; otherwise any cash
  // would exceed the remainder of 0.
  for (const [way, value] of entered) payment.enterAmount(payment.paymentMethods[way]!, value);
  document.net = net;
  // Only the app's own share follows the new total. With 50 typed in cash, the card goes from 200
  // to 40 when 250 becomes 90. With 200 typed, no valid share is left for the card, so both
  // amounts stay and the user has to decide.
  const next = await open();
  expect(next.paymentMethods.map(next.amountOf)).toEqual(expected);
});

test.each([
  // 32 274,55 euros at 48, and not at the day's 48,4409
  ['48', '32274.55', '1 EUR = 48 TL', '1549178.40'],
  ['48.4409', '31980.79', '1 EUR = 48,4409 TL', '31980.79'],
])(
  'an invoice in lira for goods in euros at %s is paid in as many euros',
  async (rate, euros, said, booked) => {
    // Two lines agree on the rate for euros. The lira line with its rate of 1 must not count as a
    // second rate.
    const line = { _key_sis_doviz: { _key: 3 }, dovizkuru: rate };
    const { payment, closed } = await openPayment({
      document: {
        net: '1549178.40',
        m_kalemler: [line, line, { _key_sis_doviz: { _key: 1 }, dovizkuru: '1' }],
      },
      isOwed: false,
      money: { plan: 0 },
      parameters: { 'scf.sif.hizlisatis.odemeplanikutulari': 'E' },
      replies: {
        scf_odeme_plani_listele: [],
        [methods.dovizKurlari]: [
          { _key: 1, adi: 'TL', kur1: '1' },
          { _key: 3, adi: 'EUR', kur1: '48.4409', kur2: '48.5' },
        ],
      },
    });
    const [, cash] = payment.paymentMethods as [PaymentMethod, PaymentMethod];
    // 1,549,178.40 ÷ 48 is exactly 32,274.55 euros. At the day's rate, 48.4409 from `kur1`, it
    // would be 31,980.79, so the customer would pay fewer euros than agreed.
    expect([payment.remainingFor(cash), cash.rateText]).toEqual([euros, said]);
    payment.enterAmount(cash, euros);
    await payment.finish();
    // At 48 the rate is negotiated, so the line is booked at its worth in lira. At the day's rate
    // `toplamtutar` repeats the amount in euros, as `createPaymentLines` does for an invoice in
    // the main currency.
    expect(closed.mock.lastCall[0]._odemeler).toMatchObject([{ tutar: Number(euros), toplamtutar: booked }]);
  },
);

test('a payment that was cancelled at the device isn’t shown any more', async () => {
  // One kuruş less than the invoice: the answer doesn't settle it, but the money was taken and
  // must stay visible until the user says that it was cancelled.
  requestPayment.mockResolvedValue(answerOfDevice(249.99));
  const answers = { 'Ödeme Cihazı': 'Tamam' };
  const { payment } = await openPayment({ answers });
  await payment.finish();
  expect(payment.takenPaymentText.get()).toContain('249,99');
  // The test services hold this same object, so the new answer applies to the next question of the
  // same model.
  answers['Ödeme Cihazı'] = 'Cihazda İptal Ettim';
  await payment.finish();
  expect(payment.takenPaymentText.get()).toBeUndefined();
});

test('the app was closed while the device took the money: the restored invoice gets the payment', async () => {
  // A promise that never resolves stands for an app that was closed while it waited for the
  // device.
  requestPayment.mockReturnValue(new Promise(() => {}));
  const before = await openPayment();
  void before.payment.finish();
  // Gives the first payment time to be stored and to reach the device. It can't be awaited,
  // because its `finish` never ends. `requireActual` makes sure that this is a real timer.
  await jest.requireActual('timers/promises').setTimeout(20);
  readAnswer.mockResolvedValue(answerOfDevice(250));
  // The restored invoice has another key, 901 instead of 900, so the model can't match the stored
  // payment by itself and has to ask. The one request counted below is that of the first model.
  const { payment, closed, io: app } = await openPayment({ document: { _key: 901 } });
  await payment.finish();
  expect(app.questionTitles).toEqual(['Bekleyen Ödeme']);
  expect(requestPayment).toHaveBeenCalledTimes(1);
  expect(closed).toHaveBeenCalledWith(expect.objectContaining({ uuid: 'sale-1' }));
});

test('a payment that the user has assigned to the wrong invoice still belongs to the other one', async () => {
  requestPayment.mockReturnValue(new Promise(() => {}));
  void (await openPayment()).payment.finish();
  await jest.requireActual('timers/promises').setTimeout(20);
  readAnswer.mockResolvedValue(answerOfDevice(250));
  const answers = { 'Bekleyen Ödeme': 'Evet', 'Ödeme Cihazı': 'Tamam' };
  // The user assigns the 250 of invoice 900 to this one of 90. The amounts differ, so the payment
  // stops there.
  const { payment, closed } = await openPayment({ document: { _key: 901, net: '90.00' }, answers });
  await payment.finish();
  expect(closed).not.toHaveBeenCalled();
  // Taking the assignment back must free invoice 901 for a payment of its own, without losing the
  // record for 900: both are still listed at the end.
  answers['Bekleyen Ödeme'] = 'Başka Faturanın';
  requestPayment.mockResolvedValue(answerOfDevice(90));
  await payment.finish();
  expect(closed).toHaveBeenCalledTimes(1);
  expect((await pendingSales.list()).map(sale => sale.session)).toEqual(['900', '901']);
});

test.each([
  ['Yalnız Kaydet', 0, ''],
  ['Ödeme Al', 1, 'sale-1'],
  [null, 0, undefined],
])('saving a corrected invoice asks whether the device takes money: "%s"', async (answer, times, uuid) => {
  // `null` stands for a question closed without an answer: nothing is charged and nothing is
  // saved. An empty `uuid` means that the invoice is saved without the device.
  const { payment, closed } = await openPayment({ isStored: true, answers: { 'Ödeme Cihazı': answer } });
  await payment.finish();
  expect(requestPayment).toHaveBeenCalledTimes(times);
  expect(closed.mock.calls.map(([split]) => split.uuid)).toEqual(uuid === undefined ? [] : [uuid]);
});

const plans = [
  { _key: 3829, aciklama: 'NAKIT', ilksatirodemetipi: 'N' },
  { _key: 3843, aciklama: 'AÇIK HESAP', ilksatirodemetipi: 'A' },
];
/**
 * Keys of the two plans above, which are also offered in this order: the first entry of `offered`
 * is for cash, the second for the open account.
 */
const [CASH, ON_ACCOUNT] = [3829, 3843];
// The new total of 310 is filled in only where the earlier payments fit the invoice's own plan
// completely: all in cash, or nothing paid and on account. For a mixture, another plan, an
// overpayment or an unreadable list both stay 0, and the user has to split the amount again. The
// bank transfer doesn't lower the 250 owed, because its row isn't tied to invoice 77.
test.each<[string, plan: number, paid: Row[] | 'unknown', text: string, offered: string[]]>([
  ['in cash', CASH, [booked('NAKIT', '250', CASH)], ': NAKIT 250,00 TL', ['310.00', '0']],
  ['on account', ON_ACCOUNT, [], ': Sonra Ödenecek 250,00 TL', ['0', '310.00']],
  [
    'on account, and by a bank transfer since',
    ON_ACCOUNT,
    [booked('Gelen Havale', '100', undefined, { tip: 'BANKA', _key_scf_fatura: 0 })],
    ': Sonra Ödenecek 250,00 TL',
    ['0', '310.00'],
  ],
  [
    'partly in cash',
    CASH,
    [booked('NAKIT', '100', CASH)],
    ': NAKIT 100,00 TL, Sonra Ödenecek 150,00 TL',
    ['0', '0'],
  ],
  ['on account, although it has the plan for cash', CASH, [], ': Sonra Ödenecek 250,00 TL', ['0', '0']],
  ['by card', CASH, [booked('KREDİ KARTI', '250', 3835)], ': KREDİ KARTI 250,00 TL', ['0', '0']],
  [
    'with more than it costs since an earlier correction',
    CASH,
    [booked('NAKIT', '297.5', CASH)],
    ': NAKIT 297,50 TL, Fazla Ödenen 47,50 TL',
    ['0', '0'],
  ],
  [
    'in two currencies',
    CASH,
    [
      booked('Nakit', '82', 0, { dovizalacak: '2', doviz: 'USD' }),
      booked('Nakit', '168', 0, { dovizalacak: '168', doviz: 'TL' }),
    ],
    ': Nakit 2,00 USD, Nakit 168,00 TL',
    ['0', '0'],
  ],
  [
    'in a way that the server doesn’t name',
    CASH,
    [booked('Tahsilat', '250', undefined)],
    ': Tahsilat 250,00 TL',
    ['0', '0'],
  ],
  ['in a way that can’t be read', CASH, 'unknown', ' okunamadı.', ['0', '0']],
])('a corrected invoice that was paid %s', async (_, plan, paid, text, offered) => {
  const { open, document } = await openPayment({
    isStored: true,
    document: { _key_sis_doviz: { _key: 1, adi: 'TL' } },
    money: { plan },
    replies: {
      scf_odeme_plani_listele: plans,
      scf_fatura_odeme_listele: () => (paid === 'unknown' ? { state: 'unknown' } : [INVOICE, ...paid]),
    },
  });
  // The correction raises the total after the invoice was stored. The text below must still name
  // 250, the amount from the list of payments, while the offered amounts follow the 310.
  document.net = '310.00';
  const { takenPaymentText, paymentMethods, amountOf } = await open();
  // Amounts are formatted with non-breaking spaces, which are replaced for the comparison. The
  // last line of the text is cut off and not checked here.
  expect(takenPaymentText.get()?.replaceAll('\u00a0', ' ').split('\n').slice(0, -1)).toEqual([
    'Bu faturanın kayıtlı tutarı: 250,00 TL',
    `Önceki dağılım${text}`,
    // Whoever has collected that since must not enter it a second time.
    ...(text.includes('Sonra Ödenecek')
      ? [expect.stringMatching(/^Ayrı fişle sonradan ödenen tutar kalır/)]
      : []),
  ]);
  expect(paymentMethods.map(amountOf)).toEqual(offered);
});

test('the device takes no money for purchases and returned goods', async () => {
  // The device and the card plan are still set up, so `isOwed` alone is what keeps the device from
  // being asked.
  const { payment, closed } = await openPayment({ isOwed: false });
  await payment.finish();
  expect(requestPayment).not.toHaveBeenCalled();
  expect(closed).toHaveBeenCalledWith(expect.objectContaining({ uuid: '' }));
});

test('a payment of unknown origin is only deleted after a second question', async () => {
  requestPayment.mockReturnValue(new Promise(() => {}));
  void (await openPayment()).payment.finish();
  await jest.requireActual('timers/promises').setTimeout(20);
  readAnswer.mockResolvedValue(answerOfDevice(250));
  // The first answer would delete the stored payment, the second takes that back. The payment must
  // then still be listed, and this invoice can't go on: neither a new request nor a call of
  // `closed`.
  const answers = { 'Bekleyen Ödeme': 'Kapandı', 'Ödeme Kaydı Silinecek': 'Vazgeç' };
  const { payment, closed } = await openPayment({ document: { _key: 901 }, answers });
  await payment.finish();
  expect(await pendingSales.list()).toHaveLength(1);
  expect(requestPayment).toHaveBeenCalledTimes(1);
  expect(closed).not.toHaveBeenCalled();
});

// The number counts the requests to the device after two calls of `finish`; the boolean tells
// whether the first call already completes the payment. A second request is right only if no money
// can have been taken: the user says so, or the payment app never opened. A different amount or a
// confirmed receipt must not lead to another charge.
test.each<[string, () => void, TestSetup, number, boolean]>([
  [
    'the device takes another amount',
    () => requestPayment.mockResolvedValue(answerOfDevice(249.99)),
    {},
    1,
    false,
  ],
  [
    'no answer, and the user says that no money was taken: the next try starts again',
    () => requestPayment.mockResolvedValue(undefined),
    { answers: { 'Ödeme Cihazı': 'Alınmadı' } },
    2,
    false,
  ],
  [
    'no answer, but the user has a receipt',
    () => requestPayment.mockResolvedValue('garbage'),
    { answers: { 'Ödeme Cihazı': 'Alındı' }, typed: { 'Ödeme Cihazı': ['PVA7'] } },
    1,
    true,
  ],
  ['the payment app can’t be opened', () => requestPayment.mockRejectedValue(new Error()), {}, 2, false],
])('%s', async (_, device, more, started, goesOn) => {
  // Set here and not in the table, because `beforeEach` resets the mock before each case.
  device();
  const { payment, closed } = await openPayment(more);
  await payment.finish();
  expect(closed).toHaveBeenCalledTimes(goesOn ? 1 : 0);
  await payment.finish();
  expect(requestPayment).toHaveBeenCalledTimes(started);
});

test('nothing can be paid if the invoice can’t be read', async () => {
  const { payment, session, closed } = await openPayment();
  // Only this session is affected. The model was loaded successfully before, so `load` must also
  // replace a usable state by `failed`.
  jest.spyOn(session, 'rereadRecord').mockResolvedValue(false);
  await payment.load();
  expect(payment.stage.get()).toBe('failed');
  await payment.finish();
  expect(closed).not.toHaveBeenCalled();
});

test.each<CallOutcome>([
  { state: 'unknown' },
  { state: 'refused', reply: { code: 401 }, reasons: [], isLoginLost: true },
])('nothing can be paid while it isn’t known whether there is a payment device: $state', async answer => {
  // An answer that fails must not be taken for "there is no device": the invoice would be saved as
  // paid by card without the card being charged.
  const replies: TestSetup['replies'] = {
    pos_tanimi_getir: () => answer,
    scf_odeme_plani_listele: [{ _key: 3829, aciklama: 'Kredi Kartı' }],
  };
  const { payment, closed } = await openPayment({ replies });
  await payment.finish();
  expect(payment.stage.get()).toBe('failed');
  expect(closed).not.toHaveBeenCalled();
});

test('the invoice’s own plan is offered, although the app doesn’t offer it for others', async () => {
  const { payment, closed } = await openPayment({
    document: { _key_scf_odeme_plani: { _key: 3829, kodu: '05', aciklama: '30 Gün' } },
    replies: {
      pos_tanimi_getir: {},
      scf_odeme_plani_getir: {},
      scf_odeme_plani_listele: [{ _key: 3840, aciklama: 'Nakit' }],
    },
  });
  // Plan 3829 isn't in the list from the server, so its title comes from the invoice's own record.
  // It stands first and holds the whole amount.
  expect(payment.paymentMethods.map(box => [box.title, payment.amountOf(box)])).toEqual([
    ['30 Gün', '250.00'],
    ['Nakit', '0'],
  ]);
  await payment.finish();
  expect(closed.mock.lastCall[0]._odemeler).toMatchObject([{ _key_scf_odeme_plani: 3829, tutar: 250 }]);
});

// `owed` is expected as `dueLater`, `planned` as `withUnknownDueDates`. In the last case two parts
// of 30 % come later, so 60 % of 250 = 150 are owed. The first case has a payment at once but no
// details of the plan, so its 250 count as unknown instead of being shown as paid now.
test.each<[way: string, plan: Row, cash: string, owed: string, planned: string]>([
  [
    'a plan that begins with a payment at once has unknown due dates',
    { ilksatirodemetipi: 'K', elt: 't' },
    '0',
    '0',
    '250',
  ],
  ['a payment on account is due later', { ilksatirodemetipi: 'A', elt: 't' }, '0', '250', '0'],
  [
    'a payment on account is due later, without what is paid in cash',
    { ilksatirodemetipi: 'A', elt: 't' },
    '100',
    '150',
    '100',
  ],
  ['a plan that isn’t offered in the app is due later', {}, '0', '250', '0'],
  [
    'a plan with 40 % at once is due later except for these',
    {
      ilksatirodemetipi: 'N',
      elt: 't',
      m_kalemler: [
        { odemetipi: 'N', yuzde: '40', gun: 0 },
        { odemetipi: 'N', yuzde: '30', gun: 30 },
        { odemetipi: 'A', yuzde: '30', gun: 60 },
      ],
    },
    '0',
    '150',
    '0',
  ],
])('%s', async (_, { elt, m_kalemler, ...plan }, cash, owed, planned) => {
  // `elt` is no field of the plan: it only decides whether the list of offered plans contains it.
  // `m_kalemler` is returned by the request for a plan's details.
  const own = { _key: 3829, aciklama: 'Plan', ...plan };
  const { payment } = await openPayment({
    document: { _key_scf_odeme_plani: own },
    replies: {
      scf_odeme_plani_getir: { m_kalemler },
      scf_odeme_plani_listele: [
        { _key: 3840, aciklama: 'Nakit', ilksatirodemetipi: 'N' },
        ...(elt ? [own] : []),
      ],
    },
  });
  // "Nakit" is a payment plan here and not `cash`, so the 100 paid by it count as having unknown
  // due dates. Entering 0 leaves everything with the invoice's own plan.
  payment.enterAmount(payment.paymentMethods.find(({ title }) => title === 'Nakit')!, cash);
  expect([payment.remaining, payment.dueLater, payment.withUnknownDueDates].map(String)).toEqual([
    '0',
    owed,
    planned,
  ]);
});

const customer = { _key: 8, unvan: 'Ayşe Çınar', tckimlikno: '10364274601' };
// `paid` lists cash first, then the open account. A deposit of 100 moves 100 of the 250 to the
// open account and leaves 150 in cash; of a deposit of 400 only the 250 that the invoice costs are
// used.
test.each<[string, Row, TestSetup & { isStored?: boolean }, text: string | undefined, paid: string[]]>([
  ['a deposit', {}, {}, 'Müşterinin alacağı: 100,00 TL', ['150.00', '100']],
  ['more than it costs', { bakiye: '400' }, {}, 'Müşterinin alacağı: 400,00 TL', ['0', '250.00']],
  [
    'a deposit whose amount the user may not see',
    {},
    { rights: [] },
    'Müşterinin alacağı var',
    ['250.00', '0'],
  ],
  ['a debt', { ba: '(B)' }, {}, undefined, ['250.00', '0']],
  ['a deposit, but the invoice is being corrected', {}, { isStored: true }, undefined, ['250.00', '0']],
])('a sale of 250 to a customer with %s', async (_, account, more, text, paid) => {
  const { payment, io: app } = await openPayment({
    document: { _key_scf_carikart: customer },
    money: { sifTur: '2', fromKasa: false },
    replies: {
      scf_odeme_plani_listele: [
        { _key: 3829, aciklama: 'NAKIT', ilksatirodemetipi: 'N' },
        { _key: 3843, aciklama: 'AÇIK HESAP', ilksatirodemetipi: 'A' },
      ],
      scf_carikart_listele: [{ _key: 8, bakiye: '100', ba: '(A)', ...account }],
      scf_fatura_odeme_listele: [INVOICE, booked('NAKIT', '250', 3829)],
    },
    ...more,
  });
  // Compares only the beginning of the text. If none is expected, `slice` gets no end and keeps
  // the whole text, so an unexpected one still fails the test.
  expect(payment.customerCredit.text?.slice(0, text?.length)).toBe(text);
  // Also called where there is nothing to use: the amounts must then stay as they are, without a
  // message.
  payment.useCredit();
  expect(payment.paymentMethods.map(payment.amountOf)).toEqual(paid);
  // What was paid ahead isn't to be paid later, and is used once.
  expect([payment.remaining, payment.dueLaterAfterCredit].map(String)).toEqual(['0', '0']);
  expect(payment.canUseCredit).toBe(false);
  expect(app.messages).toEqual([]);
});

test('a deposit can’t be used if a payment device charges the whole invoice', async () => {
  const { payment } = await openPayment({
    document: { _key_scf_carikart: customer },
    money: { sifTur: '2' },
    replies: {
      pos_tanimi_getir: { posturu: 2008 },
      scf_odeme_plani_listele: [{ _key: 3843, aciklama: 'AÇIK HESAP', ilksatirodemetipi: 'A' }],
      scf_carikart_listele: [{ _key: 8, bakiye: '100', ba: '(A)' }],
    },
  });
  // With the payments cleared all 250 are open, so a missing remainder can't be the reason that
  // the deposit is refused.
  payment.clearPayments();
  expect([payment.customerCredit.text, payment.canUseCredit]).toEqual([
    'Müşterinin alacağı: 100,00 TL',
    false,
  ]);
});

test('cash in the main currency is offered although the day has no rates yet', async () => {
  const { payment } = await openPayment({
    money: { plan: 0 },
    parameters: { 'scf.sif.hizlisatis.odemeplanikutulari': 'E' },
    replies: { scf_odeme_plani_listele: [], [methods.dovizKurlari]: [] },
  });
  // The list of rates is empty, so the name of the currency can't come from there; `beforeEach`
  // sets the main currency in `data`.
  expect(payment.paymentMethods.map(box => `${payment.remainingFor(box)} ${box.currencyName}`)).toEqual([
    '250.00 TL',
  ]);
});

test('an invoice in dollars can be paid in dollars, or in lira at the rate', async () => {
  const { payment } = await openPayment({
    document: { _key_sis_doviz: { _key: 2, adi: 'USD' } },
    money: { fisDovizi: 2, fisDovizkuru: '40', plan: 0 },
    parameters: { 'scf.sif.hizlisatis.odemeplanikutulari': 'E' },
    replies: {
      scf_odeme_plani_listele: [{ _key: 3840, aciklama: 'Açık Hesap' }],
      [methods.dovizKurlari]: [
        { _key: 1, adi: 'TL', kur1: '1' },
        { _key: 2, adi: 'USD', kur1: '41' },
      ],
    },
  });
  expect(payment.currencyName).toBe('USD');
  // 250 dollars at the invoice's own rate of 40 are 10,000 lira; the day's rate of 41 would ask
  // for 10,250. The two entries in dollars are cash and the payment plan.
  expect(payment.paymentMethods.map(box => `${payment.remainingFor(box)} ${box.currencyName}`)).toEqual([
    '10000.00 TL',
    '250.00 USD',
    '250.00 USD',
  ]);
});

test('the payment device takes nothing for an invoice in dollars', async () => {
  const { payment, closed } = await openPayment({
    money: { fisDovizi: 2, fisDovizkuru: '40' },
    replies: {
      pos_tanimi_getir: { posturu: 2008 },
      scf_odeme_plani_listele: [{ _key: 3829, aciklama: 'Kredi Kartı' }],
      scf_odeme_plani_getir: { m_kalemler: [{ odemetipi: 'K' }] },
      [methods.dovizKurlari]: [{ _key: 2, adi: 'USD', kur1: '40' }],
    },
  });
  // Pays the whole invoice, so an open remainder can't be what stops `finish`. It must stop
  // instead of saving, as the card would otherwise count as charged.
  payment.enterAmount(payment.paymentMethods[0]!, '250');
  await payment.finish();
  expect(requestPayment).not.toHaveBeenCalled();
  expect(closed).not.toHaveBeenCalled();
});

test('cash in another currency isn’t kept if its rate has changed', async () => {
  const dollar = { _key: 2, adi: 'USD', kur1: '40' };
  const lira = { _key: 1, adi: 'TL', kur1: '1' };
  const { payment, open } = await openPayment({
    money: { plan: 0 },
    parameters: { 'scf.sif.hizlisatis.odemeplanikutulari': 'E' },
    replies: { scf_odeme_plani_listele: [], [methods.dovizKurlari]: [dollar, lira] },
  });
  // 6.25 dollars at 40 pay the 250 lira completely. The rate is part of the method's id, so after
  // the change to 20 this amount belongs to a method that is no longer offered, and all 250 are
  // open again: 12.50 dollars.
  payment.enterAmount(payment.paymentMethods[0]!, '6.25');
  expect(payment.remaining.toFixed()).toBe('0');
  dollar.kur1 = '20';
  const next = await open();
  expect([next.remaining.toFixed(), next.remainingFor(next.paymentMethods[0]!)]).toEqual(['250', '12.50']);
  // What was paid beside it stays.
  next.enterAmount(next.paymentMethods[0]!, '5');
  next.enterAmount(next.paymentMethods[1]!, '100');
  dollar.kur1 = '40';
  // At 40 again, neither the 5 dollars entered at 20 nor the 6.25 from the first visit come back.
  // The 100 in lira don't depend on that rate and stay.
  const last = await open();
  expect(last.paymentMethods.map(last.amountOf)).toEqual(['0', '100']);
});

test.each([
  ['payments aren’t kept if the invoice has another currency now', { fisDovizi: 1 }, '0'],
  ['payments aren’t kept if the invoice has another plan now, which pays all', { plan: 3840 }, '153.90'],
])('%s', async (_, change, byPlan) => {
  // The test changes this object later, and `open` reads it again, so the second visit sees the
  // other currency or plan.
  const money = { fisDovizi: 2, fisDovizkuru: '1', plan: 0 };
  const { payment, open, document } = await openPayment({
    document: { net: '3.73' },
    money,
    replies: {
      scf_odeme_plani_listele: [
        { _key: 3829, aciklama: 'Kredi Kartı' },
        { _key: 3840, aciklama: '30 Gün' },
      ],
      [methods.dovizKurlari]: [{ _key: 2, adi: 'USD', kur1: '40' }],
    },
  });
  // Pays all of the invoice by card. If this were kept, a payment meant for the old currency or
  // plan would be applied to the new one. In the second case the new plan takes over the full
  // 153.90 instead.
  payment.enterAmount(payment.paymentMethods[0]!, '3.73');
  Object.assign(money, change);
  document.net = '153.90';
  const next = await open();
  expect(next.paymentMethods.map(next.amountOf)).toEqual(['0', byPlan]);
});
