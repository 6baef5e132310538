/*
 * Exercises a hotel stay from booking to check-out: lists and search, prices and ages, edits by
 * two desks at once, payments, closing of balances, and transfers between folios. Many tests open
 * a form, act on it as a user would and save, then compare what was sent, what was asked or what
 * the server now holds. Their server is either the shared demo company, which keeps real state
 * between calls, or a small map of canned replies when an exact sequence of answers matters. The
 * check-out tests often call on a colleague, who changes the same stay between two steps of the
 * form. The demo company is put back before each test, so a test may change its rows freely but
 * has to find them again by number.
 */
import { data } from '@/core/data';
import { formatDay } from '@/core/days';
import { sumField } from '@/core/numbers';
import { type CallOutcome, type ServerCall, webservice } from '@/core/webservice';
import { editLine, type LineFormParams } from '@/framework/form/formSteps';
import { OpenForm } from '@/framework/form/openForm';
import {
  askUserWith,
  createTestServices,
  lineScreen,
  openWithSlowRates,
  type Steps,
  saveInTest,
} from '@/framework/form/testing';
import type { Form, Values } from '@/framework/form/types';
import { changeToGive, createMovements, parseBalances, totalOpen } from '@/hotel/checkOut/balances';
import { CheckOutForm } from '@/hotel/checkOut/checkOutForm';
import { CheckOutPaymentForm } from '@/hotel/checkOut/paymentForm';
import { showUnbookedBalances } from '@/hotel/checkOut/pendingCheckOuts';
import { fetchChargesToMove, fetchTransferProblem } from '@/hotel/folio/FolioTransferScreen';
import { openListTabs } from '../../../demo-server/openLists.ts';
import { REPLY_VARIANTS } from '../../../demo-server/replyVariants.ts';
import type { Fault } from '../../../demo-server/serverSettings.ts';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { ReservationForm, ReservationGuestForm } from './reservationForm';
import { ReservationList } from './reservationList';
import { RoomMoveForm } from './roomMoveForm';
import { ageOn, computeStayPrice, GUESTS, priceRequest, totalsBeforeDiscounts } from './stayPrice';

// As in a browser: only there the network doubles anything.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  systemMayResend: true,
}));

/**
 * One instance serves the whole run. Login data is fetched once, while faults, rows and the
 * logged-in user are put back before each test, so the amounts expected below (880 for a guest,
 * 500 for his agency) hold in whatever order the tests run.
 */
const demo = createDemoCompany();
beforeAll(async () => {
  await demo.fetchLoginData();
});
beforeEach(() => {
  demo.clearFaults();
  demo.resetData();
  demo.setLoggedInUser();
});

// Both parameters arrive with the opening, so the user has typed nothing when he leaves. The form
// must still count as unsaved. The question is answered with cancel, and the empty list of calls
// to close shows that the form then stayed open.
test('the record of a guest’s move isn’t left without a question, though the app has filled it in', async () => {
  const { _key, _key_ote_oda } = demo.findRow('ote_rezervasyonkarti', 'rezno', '10003');
  const parameters = { misafirAdiSoyadi: { _key }, yeniOdaNo: { _key: _key_ote_oda } };
  const app = createTestServices({
    server: demo.callServer,
    answers: { 'Değişiklik Kaydedilmedi': 'Vazgeç' },
  });
  const close = jest.fn();
  const open = new OpenForm(RoomMoveForm.def, { mod: 'New', parameters }, app, close);
  await open.load();
  await open.leave();
  expect([app.questionTitles, close.mock.calls]).toEqual([['Değişiklik Kaydedilmedi'], []]);
});

test.each([
  ['Rezervasyon Listesi', 'gelistarihi'],
  ['Konaklama Listesi', 'ayrilistarihi'],
])('a day finds whom the desk awaits then, whenever that was booked: %s by %s', async (title, field) => {
  // No server is handed to openListTabs, so calls made through webservice are redirected to the
  // demo company here. The spy has to be restored at the end, or later tests would inherit it.
  const calls = jest
    .spyOn(webservice, 'call')
    .mockImplementation(async (name, args) => demo.callServer(name, args));
  const [list] = await openListTabs('Ote1000', ReservationList.def, { title });
  await list!.options.setValues({ gosterim: title });
  const before = list!.state.rows;
  const day = before[0]![field];
  // Only the first five characters of the formatted day are typed, so the list has to recognise a
  // day from its beginning, not just from a full date.
  list!.searchFor(formatDay(day).slice(0, 5));
  // Nothing here returns a promise for the search, so one turn of the event loop lets its pending
  // calls settle before the rows are read.
  await new Promise(setImmediate);
  expect(list!.state.rows.length).toBeGreaterThan(0);
  // The expected numbers come from the rows loaded before the search, filtered by the one field
  // that this list is about. Both sides are sorted because the order of the hits isn't part of
  // this test.
  expect(list!.state.rows.map(row => row.rezno).sort()).toEqual(
    before.flatMap(row => (row[field] === day ? row.rezno : [])).sort(),
  );
  calls.mockRestore();
});

test('a number finds whoever is in that room, before all whose reservation has it in its number', async () => {
  // The key is dropped so that each copy made below is stored as a stay of its own. The number is
  // kept in guest, as it must come first among the hits.
  const { _key, ...guest } = demo.findRow('ote_rezervasyonkarti', 'odano', '105');
  // Makes 30 stays numbered 20105 to 49105. Each has 105 in its number but no room, so only the
  // original guest matches by room. He makes it 31 different hits.
  for (let i = 0; i < 30; i++)
    demo.callServer('ote_rezervasyonkarti_ekle', {
      kart: { ...guest, _key_ote_oda: 0, durum: 'R', rezno: `${20 + i}105` },
    });
  const calls = jest
    .spyOn(webservice, 'call')
    .mockImplementation(async (name, args) => demo.callServer(name, args));
  const title = 'Rez + Kon + Ayrıldı Listesi';
  const [list] = await openListTabs('Ote1000', ReservationList.def, { title });
  await list!.options.setValues({ gosterim: title });
  list!.searchFor('105');
  await new Promise(setImmediate);
  // More rows are requested before counting, so that hits beyond the first batch are included too.
  await list!.loadMore();
  const found = list!.state.rows.map(row => row.rezno);
  expect([found[0], new Set(found).size]).toEqual([guest.rezno, 31]);
  calls.mockRestore();
});

// A year counts only once the birthday is reached: on the day itself the child is 1, a day earlier
// still 0. Someone born on 29 February hasn't had his birthday on 28 February, hence 13 and not
// 14. An empty birthday gives undefined, which mustn't be mistaken for age 0.
test.each([
  ['2020-03-01', '2021-03-01', 1],
  ['2020-03-01', '2021-02-28', 0],
  ['2012-02-29', '2026-02-28', 13],
  ['', '2026-02-28', undefined],
])('born on %s, a guest is on %s: %s', (birth, day, age) => expect(ageOn(birth, day)).toBe(age));

/**
 * Shared by both directions of the price test below: a rate of 2, percentages of 10 and 20, and
 * one of 0 that must change nothing.
 */
const discounts = { dovizkuru: '2', altindirim1: '10', altindirim3: '0', altindirim4: '20' };

// Forwards, 100.9 + 200.2 = 301.1. Taking off 50 and then 10 % and 20 % gives 251.1 × 0.9 × 0.8 =
// 180.792, so 180.79, and twice that in the other currency. The 50 is taken from the amount at
// rate 1, not from the converted one.
test('all nights count to the cent; the discounts follow one another', () => {
  const nights = [{ netodafiyati: '100.9' }, { netodafiyati: '200.2' }];
  expect(computeStayPrice(nights, { ...discounts, altindirim2doviztutar: '50' })).toEqual({
    hesaplananToplam: '301.1',
    hesaplananToplamDoviz: '602.2',
    toplamodafiyatiyerel: '180.79',
    toplamodafiyatidvz: '361.58',
  });
  // Going back from a stored 180, the percentages are added on rather than divided out: (180 + 50)
  // × 1.2 × 1.1 = 303.6, and 607.2 at the rate of 2. The result therefore differs from the 300
  // that would exactly undo computeStayPrice.
  const stored = { ...discounts, altindirim2doviztutar: '50', toplamodafiyatiyerel: '180' };
  expect(totalsBeforeDiscounts(stored)).toEqual({
    hesaplananToplam: '303.6',
    hesaplananToplamDoviz: '607.2',
  });
});

test('the price is asked with exact keys, 0 for what is empty, and the ages that are known', () => {
  // The room's key is above 2^53 and would lose digits as a number, so it has to stay a string. A
  // word in place of a key and a field that is absent both become 0. Of the guests, the first has
  // a stored age of 7, the second turns 6 one day after the arrival and so counts as 5, and the
  // third has neither and is left out.
  const kart = priceRequest({
    values: {
      gelistarihi: '2026-05-01',
      _key_ote_oda: { _key: '9223365439785136626' },
      _key_ote_acenta_kontrat: 'elle' as any,
    },
    lines: (): any[] => [{ yasi: '7' }, { dogumtarihi: '2020-05-02' }, {}],
  });
  expect(kart).toMatchObject({
    _key_ote_oda: '9223365439785136626',
    _key_ote_acenta_kontrat: 0,
    ucretsizgun: 0,
    misafiryaslari: [7, 5],
  });
});

/**
 * Born on 2 May 2019, the child is 6 on the booking day used below, 7 at the first arrival and 8
 * at the postponed one. A price worked out with the wrong day therefore shows up as a wrong age.
 */
const child: Steps = [
  ['adi', 'Ece'],
  ['soyadi', 'Narsöken'],
  ['dogumtarihi', '2019-05-02'],
];
/**
 * Builds the step that chooses a guest card. The name is always the child's, so the cases differ
 * only in the key and in whether the card brings a birthday.
 */
const cardOf = (values: Values): Steps[number] => [
  '_key_ote_misafirkarti',
  { adi: 'Ece', soyadi: 'Narsöken', ...values },
];

// The columns are the steps that enter the guest, later steps on the same guest, steps on the stay
// itself, and the ages expected in the price request. A card without a birthday leaves a typed one
// alone, so the age stays 7. A birthday that came from an earlier card goes with that card: the
// last case expects no age at all, not that of someone born in 1980.
test.each<[string, Steps, Steps, Steps, number[]]>([
  ['booked before its birthday', child, [], [], [7]],
  ['whose stay is put off until then', child, [], [['gelistarihi', '2027-06-01']], [8]],
  ['whose card, chosen later, doesn’t know its birthday', child, [cardOf({ _key: 2 })], [], [7]],
  [
    'whose card was that of its father at first',
    [cardOf({ _key: 1, dogumtarihi: '1980-01-01' }), cardOf({ _key: 2 })],
    [],
    [],
    [],
  ],
])('a child %s is priced by its own age at the arrival', async (_, guest, later, then, ages) => {
  const { form, act, line } = await openWithSlowRates(
    ReservationForm.def,
    { mod: 'New' },
    { server: demo.callServer, defaults: { today: '2026-03-01' } },
  );
  await act(['gelistarihi', '2026-07-01'], ['ayrilistarihi', '2026-07-08']);
  // An undefined index enters a new guest, and a number reopens the one at that position. The
  // later steps therefore change the same guest instead of adding a second one.
  await line(ReservationGuestForm.line, GUESTS, undefined, ...guest);
  if (later.length) await line(ReservationGuestForm.line, GUESTS, 0, ...later);
  await act(...then);
  expect(priceRequest(form).misafiryaslari).toEqual(ages);
});

test('of two guests who are entered now one leaves earlier, though the stay was made longer before: so it is stored', async () => {
  const { act, line, save, app } = await openWithSlowRates(
    ReservationForm.def,
    { mod: 'New' },
    { server: demo.callServer },
  );
  // The order of the steps is the point. The stay begins with one night, both guests are entered,
  // the stay is extended to the 29th, and only then does the second guest get the 27th. The first
  // must have followed the extension, and the second must keep his own day when it is saved.
  await act(['rezno', '777'], ['gelistarihi', '2026-12-25'], ['ayrilistarihi', '2026-12-26']);
  await act(['kisisayisi', '2'], ['rate', '1']);
  for (const adi of ['Hans', 'Eva'])
    await line(ReservationGuestForm.line, GUESTS, undefined, ['adi', adi], ['soyadi', 'Weber']);
  await act(['ayrilistarihi', '2026-12-29']);
  await line(ReservationGuestForm.line, GUESTS, 1, ['ayrilistarihi', '2026-12-27']);
  await save();
  expect(app.questionTitles).toContain('Uyarı');
  // The stay is looked up and read back from the server, so the dates checked are the stored ones
  // and not those the form still shows.
  const { _key: key } = demo.findRow('ote_rezervasyonkarti', 'rezno', '777');
  const guests: Values[] = demo.fetchResult('ote_rezervasyonkarti_getir', { key }).m_misafirler;
  expect(guests.map(guest => guest.ayrilistarihi)).toEqual(['2026-12-29', '2026-12-27']);
});

test('while all guests of a stay get its new dates, nobody types others for one of them', async () => {
  const data = demo.findRow('ote_rezervasyonkarti', 'rezno', '10002');
  const { form, act } = await openWithSlowRates(
    ReservationForm.def,
    { mod: 'Modify', data },
    { server: demo.callServer },
  );
  // The guest line is given nothing but its parent form, so the lock has to follow from the state
  // of the stay. It is worked out afresh at each call, which lets the same function be compared
  // before and after the nights are changed.
  const isLocked = () =>
    ReservationGuestForm.line.fieldStates!({ parentForm: form } as unknown as Form).ayrilistarihi?.locked;
  expect(isLocked()).toBe(false);
  await act(['geceleme', '6']);
  expect(isLocked()).toBe(true);
});

test('an agency that was chosen by mistake leaves the agreed price in its currency when it is taken away', async () => {
  const data = demo.findRow('ote_rezervasyonkarti', 'rezno', '10029');
  const euros = demo.findRow('ote_acente', 'kodu', 'DAG');
  const { form, act, save } = await openWithSlowRates(
    ReservationForm.def,
    { mod: 'Modify', data },
    { server: demo.callServer },
  );
  // The currency is remembered before the agency is chosen, since the test needs proof both that
  // it changed and that it came back.
  const { _key_sis_doviz: lira } = form.values;
  await act(['_key_ote_acenta', euros], ['rate', '48.2']);
  expect(form.values._key_sis_doviz).not.toBe(lira);
  // Taking the agency away must restore the currency without converting the agreed amount: a
  // detour over a rate of 48.2 and back to 1 still saves 16,000.
  await act(['_key_ote_acenta', null], ['rate', '1'], ['cinnotu', 'Geç gelir']);
  expect(form.values._key_sis_doviz).toBe(lira);
  expect(Number((await save())!.toplamodafiyatidvz)).toBe(16_000);
});

/** What two desks make of the same stay, one after the other; answers what the second is asked about the first one's changes. */
async function bothChange(theirs: Values, mine: Values): Promise<[total: number, asked: string[]]> {
  // Both forms load before either saves, so the second one works with values that are out of date
  // by the time it saves. If it loaded after the first save, there would be nothing to reconcile.
  const data = demo.findRow('ote_rezervasyonkarti', 'rezno', '10028');
  const asked: string[] = [];
  const app = createTestServices({ server: demo.callServer });
  app.askUser = askUserWith(async (title, text, choices) => {
    // The first two lines of the question are skipped. What remains is the name of the field, the
    // value here and the value on the server.
    if (title === 'Bu Arada Değişmiş') asked.push(...text.split('\n').slice(2));
    // Taking the first choice keeps this desk's own value. That is why the conflicting discount
    // below ends with 5 % and not with 10 %.
    return choices[0];
  });
  const [first, second] = [0, 1].map(
    () => new OpenForm(ReservationForm.def, { mod: 'Modify', data }, app, () => {}),
  );
  await Promise.all([first!.load(), second!.load()]);
  // The saves run strictly one after the other. An empty problem after each is a precondition:
  // otherwise the total read at the end could belong to a save that failed.
  for (const [open, edits] of [[first!, theirs] as const, [second!, mine] as const]) {
    for (const [name, value] of Object.entries(edits)) open.form!.setAsUser(name, value);
    await open.save();
    expect(open.problem.get()).toBe('');
  }
  const now = demo.fetchResult('ote_rezervasyonkarti_getir', { key: data._key });
  return [Number(now.toplamodafiyatiyerel), asked];
}

// Six nights with 10 % off cost 421.2, which is 468 before the discount or 78 a night. With 5 %
// off an unchanged length, 296.4 is 95 % of 312, four such nights. Totals are recalculated from
// the merged fields of both desks, so they raise no question. Only a field that both have changed
// does.
test.each<[string, Values, Values, number, string[]]>([
  ['a child comes along', { ucretlicocuksayisi: '2' }, { geceleme: '6' }, 748.8, []],
  ['they get a discount', { altindirim1: '10' }, { geceleme: '6' }, 421.2, []],
  [
    'they get another discount',
    { altindirim1: '10' },
    { altindirim1: '5' },
    296.4,
    ['Alt İndirim 1 %', 'Sizde: 5,00', 'Sunucuda: 10,00'],
  ],
])(
  '%s, as another desk has it: nobody is asked about totals, they follow',
  async (_, theirs, mine, total, asked) => expect(await bothChange(theirs, mine)).toEqual([total, asked]),
);

test('another desk agrees on a price for one more child: it stays when only a note is typed here', async () => {
  const data = demo.findRow('ote_rezervasyonkarti', 'rezno', '10028');
  const open = new OpenForm(
    ReservationForm.def,
    { mod: 'Modify', data },
    createTestServices({ server: demo.callServer }),
    () => {},
  );
  await open.load();
  // The colleague sets the number of children and the agreed price together. The 400 is no
  // calculated total, so a save that touches nothing but a note mustn't recalculate it.
  const kart = { _key: data._key, ucretlicocuksayisi: '2', toplamodafiyatiyerel: '400' };
  expect(demo.callAsColleague('ote_rezervasyonkarti_guncelle', { kart }, 'onburo').state).toBe('done');
  open.form!.setAsUser('cinnotu', 'Geç gelir');
  await open.save();
  const now = demo.fetchResult('ote_rezervasyonkarti_getir', { key: data._key });
  expect([now.cinnotu, Number(now.toplamodafiyatiyerel)]).toEqual(['Geç gelir', 400]);
});

test("a room's price in dollars doesn't become one in euros because another desk has entered it in euros", async () => {
  const data = demo.findRow('ote_rezervasyonkarti', 'rezno', '10028');
  // Reads the stay afresh at each call, so the values compared at the end are those stored after
  // both saves.
  const stay = () => demo.fetchResult('ote_rezervasyonkarti_getir', { key: data._key });
  const open = new OpenForm(
    ReservationForm.def,
    { mod: 'Modify', data },
    createTestServices({ server: demo.callServer }),
    () => {},
  );
  await open.load();
  open.form!.setAsUser('odafiyati', '120');
  const euro = demo.findRow('sis_doviz', 'adi', 'EUR');
  // The colleague changes currency, rate and price, while this desk has typed only the 120. An
  // amount means nothing without its currency, so the save must store dollars along with it.
  // Merging field by field would leave 120 euros.
  const kart = { _key: data._key, _key_sis_doviz: euro._key, dovizkuru: '48', odafiyati: '3' };
  expect(demo.callAsColleague('ote_rezervasyonkarti_guncelle', { kart }, 'onburo').state).toBe('done');
  await open.save();
  expect([Number(stay().odafiyati), stay()._key_sis_doviz.adi]).toEqual([120, 'USD']);
});

const TL = [{ dovizadi: 'TL', alt_borc: '150', alt_alacak: '0' }];
const TOTAL = [{ ekstrabakiyesi: '150', acentabakiyesi: '50' }];
const EUR = [{ dovizadi: 'EUR', alt_borc: '0', alt_alacak: '10' }];

// Undefined stands for a reading that failed. One failure is enough to make the whole result
// undefined, so that a check-out can't go on with a debt taken for 0. The totals count as unread
// when their list is empty too, whereas an empty list of extras is accepted, as the next test
// shows.
test.each([
  ['the extras', undefined, TOTAL, EUR],
  ['the sums', TL, [], EUR],
  ['the agency', TL, TOTAL, undefined],
])('an unread balance is no balance of 0: %s', (_, extras, totals, agency) =>
  expect(parseBalances(extras, totals, agency)).toBeUndefined(),
);

const inCurrency = (dovizadi: string, alt_borc: string) => ({ dovizadi, alt_borc, alt_alacak: '0' });
// A single currency with something open is named with its own amount, and a lira row of 0 beside
// it doesn't count. As soon as two currencies are open, no single amount fits, so the lira total
// of 2900 is used. When nothing is open, the amount is 0.
test.each<[string, ReturnType<typeof inCurrency>[], Values]>([
  ['euros alone', [inCurrency('TL', '0'), inCurrency('EUR', '50')], { name: 'EUR', amount: '50' }],
  ['lira and euros', [inCurrency('TL', '500'), inCurrency('EUR', '50')], { name: 'TL', amount: '2900' }],
  ['nothing', [inCurrency('USD', '0')], { name: 'USD', amount: '0' }],
])('all that an agency owes is closed: %s', (_, rows, agency) => {
  const totals = [{ ekstrabakiyesi: '0', acentabakiyesi: '2900' }];
  expect(parseBalances([], totals, rows)?.agency).toEqual(agency);
});

test("an agency's euros are booked as euros; the guest's balance only once it was closed", () => {
  // The agency's 10 euros are worth 481 lira in the totals, so the closing gets a rate of 481 / 10
  // = 48.1, written with ten decimals. That rate comes from the balance and not from the 41 at
  // which the guest's payment was taken.
  const owed = parseBalances(TL, [{ ekstrabakiyesi: '150', acentabakiyesi: '481' }], EUR)!;
  const paid = { tutar: '3', yereltutar: '123', dovizkuru: '41', _key_sis_doviz: '1835', _key_scf_kasa: '5' };
  const closing = { agencyCurrency: '77', closesGuestBalance: false, _key_scf_kasa: '6' };
  // The payment names no payer and is booked with E. Arrays must match in length as well, so these
  // two entries also prove that the guest's own balance isn't closed while closesGuestBalance is
  // false.
  expect(createMovements([paid], owed, closing)).toMatchObject([
    { ...paid, fisturu: 'OTAH', odemeturu: 'E' },
    {
      fisturu: 'K',
      odemeturu: 'A',
      tutar: '10',
      yereltutar: '481',
      dovizkuru: '48.1000000000',
      _key_sis_doviz: '77',
      _key_scf_kasa: '6',
    },
  ]);
  // Half of it was paid at the desk.
  const half = { ...paid, odemeturu: 'A' as const, yereltutar: '240.5' };
  // 240.5 of 481 lira is half, so half of the 10 euros is left to close. Amount and lira value
  // shrink together, which keeps the rate at 48.1.
  expect(createMovements([half], owed, closing)).toMatchObject([
    { fisturu: 'OTAH', odemeturu: 'A', yereltutar: '240.5' },
    { fisturu: 'K', tutar: '5', yereltutar: '240.5', dovizkuru: '48.1000000000' },
  ]);
  // Once the guest's balance is to be closed, its entry comes last, after the agency's, which is
  // why the tests pick it with at(-1).
  const closed = createMovements([], owed, { ...closing, closesGuestBalance: true });
  expect(closed.at(-1)).toMatchObject({
    aciklama: 'Ekstra Bakiye Kapatma',
    tutar: '150',
    dovizkuru: '1.0000000000',
  });
});

// The guest owes 150. Payments are added up by their lira value, so 100.5 leaves 49.5 although the
// amount in its own currency is 1. Paying 200 leaves 0 and never a negative closing, and the
// closing entry is still there when its amount is 0.
test.each([
  ['nothing', [], '150'],
  ['a part, in dollars', ['100.5'], '49.5'],
  ['all, in two payments', ['100', '50'], '0'],
  ['too much', ['200'], '0'],
])('the guest paid %s: the closing takes only the rest', (_, payments, rest) => {
  const owed = parseBalances(TL, TOTAL, TL)!;
  const lines = payments.map(yereltutar => ({ tutar: '1', yereltutar }));
  const moves = createMovements(lines, owed, {
    agencyCurrency: '',
    closesGuestBalance: true,
    _key_scf_kasa: 0,
  });
  expect(moves.at(-1)).toMatchObject({ aciklama: 'Ekstra Bakiye Kapatma', tutar: rest, yereltutar: rest });
});

const done = (result?: unknown): CallOutcome => ({ state: 'done', reply: { code: 200, result } });
const refused: CallOutcome = { state: 'refused', reply: { code: 202 }, reasons: ['zaten yapılmış'] };

/**
 * An unknown outcome says nothing about the server: the call may have been carried out and only
 * its answer lost. It has to be handled differently from a refusal, where the server did answer.
 */
const lost: CallOutcome = { state: 'unknown' };

/** A stay on a bad day: what each reading of it says, and what the server answers to the check-out. */
async function leave(readings: (string | CallOutcome)[], answer: CallOutcome) {
  // Answers only the calls that the check-out needs. A list of readings steers what the form
  // learns about the stay at each moment.
  const replies = {
    ote_rezervasyonkarti_getir: () => {
      // Each reading is used up in turn, except the last, which repeats for good. A list with a
      // single entry is therefore a stay that never changes.
      const next = readings.length > 1 ? readings.shift() : readings[0];
      return typeof next === 'string' ? done({ _key: 5, durum: next, rezno: '10003' }) : next;
    },
    scf_odeme_plani_listele: [],
    // The same method serves two kinds of summary: with a payer in the parameters it returns rows
    // by currency, without one the totals.
    ote_rezervasyonkarti_bakiye_ozet: ({ params }: any) => (params.odemeturu ? TL : TOTAL),
    ote_cout_yap: answer,
  };
  const paid = { m_odemeler: [{ tutar: '150', _key_scf_odeme_plani: '3840' }] };
  const opened = { mod: 'Modify', data: { _key: 5 } } as const;
  const { open, app } = await saveInTest(CheckOutForm.def, opened, { replies }, paid);
  const sent = () => app.calls.filter(call => call.method === 'ote_cout_yap').length;
  // Success is read from the message shown to the user, since an empty problem alone wouldn't
  // prove that he was told so.
  return { open, io: app, sent, left: () => app.messages.join().includes('başarılı') };
}

// The readings fall on the opening, the moment before sending and, if needed, the check after a
// doubtful answer. K, K, A with a lost answer therefore means that our call went through. After a
// refusal the same check counts as success, because a browser may have sent the call twice. K, A
// means that the guest was gone before anything was sent, so these payments mustn't be reported as
// booked.
test.each<[string, (string | CallOutcome)[], CallOutcome, boolean, number]>([
  ['the answer is lost, the guest has left', ['K', 'K', 'A'], lost, true, 1],
  ['a browser sent the lost call again, and that was refused', ['K', 'K', 'A'], refused, true, 1],
  ['the answer is lost, the guest is still here', ['K'], lost, false, 1],
  ['the server refuses', ['K'], refused, false, 1],
  ['a colleague was faster: these payments were never booked', ['K', 'A'], done(), false, 0],
  ['the stay cannot be read: nothing is sent', ['K', lost], done(), false, 0],
])('%s', async (_, readings, answer, isLeft, times) => {
  const { open, sent, left } = await leave(readings, answer);
  // A problem is shown exactly when success isn't reported, so the desk is never left without
  // either.
  expect([left(), sent(), Boolean(open.problem.get())]).toEqual([isLeft, times, !isLeft]);
});

test('a user who may not list payment plans can check guests out', async () => {
  // Unlike the other canned replies, these have no entry for the list of payment plans. Check-out
  // has to get by without it.
  const replies = {
    ote_rezervasyonkarti_getir: { _key: 5, durum: 'K' },
    ote_rezervasyonkarti_bakiye_ozet: ({ params }: any) => (params.odemeturu ? TL : TOTAL),
    ote_cout_yap: {},
  };
  const { app } = await saveInTest(CheckOutForm.def, { mod: 'Modify', data: { _key: 5 } }, { replies });
  expect(app.messages.join()).toContain('başarılı');
});

test('a second try after a lost answer finds that the guest has checked out, and books nothing again', async () => {
  // The third reading fails as well, so after the lost answer nobody can tell what happened and
  // the form reports no success. The next save reads A first and reports it. The count stays at 1,
  // so nothing is booked twice.
  const { open, sent, left } = await leave(['K', 'K', lost, 'A'], lost);
  expect(left()).toBe(false);
  await open.save();
  expect([left(), sent()]).toEqual([true, 1]);
});

test('if the guest is still here after a lost answer, the next try sends again without new questions', async () => {
  const { open, io: app, sent } = await leave(['K'], lost);
  expect(open.problem.get()).toContain('yapılmış olabilir');
  await open.save();
  // The set merges repeated titles. What it proves is that the second attempt brings up no other
  // kind of question, while the count of 2 shows that the call really went out again.
  expect([sent(), new Set(app.questionTitles)]).toEqual([2, new Set(['Aktarılacak!'])]);
});

test('a guest who owes money can’t be checked out, if the hotel wants that, until nothing is open', async () => {
  const replies = {
    ote_rezervasyonkarti_getir: { _key: 5, durum: 'K' },
    scf_odeme_plani_listele: [],
    ote_rezervasyonkarti_bakiye_ozet: ({ params }: any) => (params.odemeturu ? TL : TOTAL),
  };
  const { open, app } = await saveInTest(
    CheckOutForm.def,
    { mod: 'Modify', data: { _key: 5 } },
    { replies, parameters: { 'ote.cout.alacakbakiyeuyari': 'E' } },
  );
  expect(open.problem.get()).toBe('Kalan bakiye 0 olmadan cout yapamazsınız!');
  expect(app.calls.some(call => call.method === 'ote_cout_yap')).toBe(false);
  // Closing the balances through the button brings the open total to 0. That must also clear the
  // message from the refused save, or the desk would be told to do what it has just done.
  open.form!.emit('press:kapat');
  await open.form!.waitForRules();
  expect([totalOpen(open.form!).toFixed(), open.problem.get()]).toEqual(['0', '']);
});

/** The guest of room 105 at the desk, on whatever day the server has. */
async function desk(app = createTestServices({ server: demo.callServer })) {
  // Rows are looked up anew at each call, so a second desk starts from what the server holds by
  // then and not from what the first one had loaded.
  const data = demo.findRow('ote_rezervasyonkarti', 'rezno', '10003');
  const open = new OpenForm(CheckOutForm.def, { mod: 'Modify', data }, app, () => {});
  await open.load();
  // The button only sets off the rules of the form. Waiting for them is necessary, because the
  // closing isn't reflected in the totals until they have finished.
  const press = async () => {
    open.form!.emit('press:kapat');
    await open.form!.waitForRules();
  };
  const sent = (method: string) =>
    app.calls.flatMap(call => (call.method === method ? [call.args.kart] : []));
  return { open, form: open.form!, io: app, press, sent };
}
/** A network that brings nothing back any more once this was done. */
function deafAfter(method: string) {
  // The server still carries out the named call. From that answer on, all answers are replaced by
  // an unknown outcome, so server and desk disagree about what was done.
  let isDeaf = false;
  return createTestServices({
    server(name, args) {
      const answer = demo.callServer(name, args);
      isDeaf ||= name === method;
      return isDeaf ? lost : answer;
    },
  });
}
/**
 * Posts an entry through a colleague, behind the back of any open form. It is dated on the arrival
 * and charged to the guest unless the extra fields say otherwise; a credit, for instance, passes
 * another type, an amount of 0 and its own sum. The check for done keeps a test from passing
 * because the entry never arrived.
 */
const posts = (borc: string, more = {}) => {
  const { _key, gelistarihi: tarih } = demo.findRow('ote_rezervasyonkarti', 'rezno', '10003');
  const charge = { turu: 'F', odemeturu: 'E', borc, dovizkuru: '1', tarih, fisno: `GEC-${borc}`, ...more };
  const kart = { ...charge, _key_ote_rezervasyonkarti: _key };
  expect(demo.callAsColleague('ote_folyoislem_ekle', { kart }, 'onburo').state).toBe('done');
};

// The guest owes 880 and his agency 500. A note of 1,000 gives 120 back, and so does an advance of
// 1,000 with no payment today. If that 1,000 was booked for the agency, its surplus is 1,000 − 500
// = 500 and belongs to the agency, while the guest still pays his 880 in full.
test.each([
  ['a note of 1.000 lira', '1000', '0', 'Para üstü: 120,00 TL'],
  ['what is owed', '880', '0', undefined],
  ['nothing, as he has paid 1.000 lira in advance', '0', '1000', 'Misafirin alacağı: 120,00 TL'],
  ['nothing, and his account is closed with the agency’s', '0', '1000', 'Misafirin alacağı: 120,00 TL', true],
  [
    'all, as 1.000 lira were booked on his agency’s account',
    '880',
    '1000',
    'Acentenin alacağı: 500,00 TL',
    false,
    'A',
  ],
])(
  'the guest of 105 gives %s: the last question says what is to be given back',
  async (_, tutar, paid, said, closes = false, odemeturu = 'E') => {
    posts('0', { turu: 'K', alacak: paid, odemeturu });
    const app = createTestServices({ server: demo.callServer });
    const texts: string[] = [];
    app.askUser = askUserWith(async (title, text, choices) => {
      if (title === 'Aktarılacak!') texts.push(text);
      return choices[0];
    });
    const { open, form, press } = await desk(app);
    const values = { tutar, yereltutar: tutar, _key_scf_odeme_plani: '3840' };
    form.lineList('m_odemeler').add({ values, names: Object.keys(values) });
    form.markAsChanged('m_odemeler');
    if (closes) await press();
    await open.save();
    // One text is expected, so the question came once. A text without any of the three phrases
    // yields undefined, which is the right answer when exactly what is owed is paid.
    expect(texts.map(text => /(Para üstü|(Misafirin|Acentenin) alacağı): .*/.exec(text)?.[0])).toEqual([
      said,
    ]);
  },
);

const [CASH, CARD] = ['3840', '3829'];
// The numbers are what stays open, the change, and what is booked for guest and agency. A payment
// without an amount takes the next open balance: 880, then 500. A note of 1,000 settles the 880
// and returns 120, but by card the same sum leaves all 1,380 open, as do 1,200 and 1,380 in notes.
// An unpaid agency balance is closed with the check-out; an unpaid guest balance isn't, hence the
// 0.
test.each<[string, Values[], open: number, change: number, booked: [guest: number, agency: number]]>([
  ['all at once by card, and nobody says for whom', [{ tutar: '1380' }], 1380, 0, [0, 500]],
  ['all at once by card as the guest’s', [{ tutar: '1380', odemeturu: 'E' }], 1380, 0, [0, 500]],
  ['all at once by card as the agency’s', [{ tutar: '1380', odemeturu: 'A' }], 1380, 0, [0, 500]],
  ['the agency’s by card', [{ odemeturu: 'A' }], 880, 0, [0, 500]],
  ['both by card, one after the other', [{}, { odemeturu: 'A' }], 0, 0, [880, 500]],
  ['a note of 1.000', [{ tutar: '1000', odemeturu: 'E', _key_scf_odeme_plani: CASH }], 500, 120, [880, 500]],
  [
    'a note of 1.000, and nobody says for whom',
    [{ tutar: '1000', _key_scf_odeme_plani: CASH }],
    500,
    120,
    [880, 500],
  ],
  ['notes for both at once', [{ tutar: '1380', _key_scf_odeme_plani: CASH }], 1380, 0, [0, 500]],
  [
    '1.200 in notes, nearly enough for both',
    [{ tutar: '1200', _key_scf_odeme_plani: CASH }],
    1380,
    0,
    [0, 500],
  ],
  ['1.000 by card, and nobody says for whom', [{ tutar: '1000' }], 1380, 0, [0, 500]],
  ['both one after the other, and nobody says for whom', [{}, {}], 0, 0, [880, 500]],
])(
  'a guest owes 880 and his agency 500. The desk is given %s: neither pays for the other, and a card has no change',
  async (_, payments, left, change, booked) => {
    const { form, io: app, open, sent } = await desk();
    for (const payment of payments) {
      const edits = { _key_scf_odeme_plani: CARD, ...payment };
      const around = { server: demo.callServer, defaults: { currency: data.anadovizkey } };
      // Stands in for the payment screen: when the form opens it, the edits are applied as if
      // typed there. The payments thus pass through the rules of the line form instead of being
      // put into the list ready-made.
      app.openScreen = (_screen, opening) =>
        lineScreen(CheckOutPaymentForm.line, edits, around)(opening as LineFormParams);
      await editLine(app, form, 'm_odemeler');
    }
    expect([totalOpen(form), changeToGive(form)].map(Number)).toEqual([left, change]);
    await open.save();
    const [{ __hareketler }] = sent('ote_cout_yap') as [Values];
    const sumOf = (payer: string) =>
      sumField<Values>(
        __hareketler.filter((move: Values) => move.odemeturu === payer),
        'yereltutar',
      );
    // What nobody has paid for the agency is closed on its own account.
    expect([sumOf('E'), sumOf('A')].map(Number)).toEqual(booked);
  },
);

test('who has paid his extras reads that only the rest of his agency’s balance is closed', async () => {
  const app = createTestServices({ server: demo.callServer });
  const { form, press } = await desk(app);
  // The first payment names nobody and counts for the guest. His 1,000 exceed the 880, yet the
  // question shows 0,00 and not a surplus, and the extra 120 doesn't reduce the agency's part: 500
  // − 125 = 375.
  for (const values of [{ yereltutar: '1000' }, { yereltutar: '125', odemeturu: 'A' }])
    form.lineList('m_odemeler').add({ values, names: Object.keys(values) });
  let said = '';
  app.askUser = askUserWith(async (_title, text) => {
    said = text;
    return 'Vazgeç';
  });
  await press();
  expect(said).toContain('Ekstra Bakiye: 0,00 TL\nAcente Bakiye: 375,00 TL');
});

test('a guest has paid 1.000 in advance and owes 880: the rest pays nothing of what his agency owes', async () => {
  posts('0', { turu: 'K', alacak: '1000' });
  // The guest is 120 ahead, but the total remains 500 and not 380, because each payer's balance is
  // counted for itself.
  expect(totalOpen((await desk()).form).toFixed()).toBe('500');
});

// The agency charge is the same in both cases, and only the stay differs. Without an agency nobody
// will ever pay the amount, so the question needs an additional sentence. Answering no ends the
// save once the text has been caught.
test.each([
  ['nobody, as he has come without one', '10003', true],
  ['his agency', '10001', false],
])('what was charged to an agency is paid by %s: the last question says so', async (_, rezno, isUnpaid) => {
  const data = demo.findRow('ote_rezervasyonkarti', 'rezno', rezno);
  const charge = { turu: 'F', odemeturu: 'A', borc: '90', dovizkuru: '1', tarih: data.gelistarihi };
  const kart = { ...charge, fisno: `AC-${rezno}`, _key_ote_rezervasyonkarti: data._key };
  demo.callAsColleague('ote_folyoislem_ekle', { kart }, 'onburo');
  const app = createTestServices({ server: demo.callServer });
  let said = '';
  app.askUser = askUserWith(async (_title, text) => {
    said = text;
    return 'Hayır';
  });
  const open = new OpenForm(CheckOutForm.def, { mod: 'Modify', data }, app, () => {});
  await open.load();
  await open.save();
  expect(said).toContain('Acenta Bakiye Kapatma');
  expect(said.includes('Misafirin acentesi yok')).toBe(isUnpaid);
});

test('who closes a guest’s own balance reads that nobody has paid it, and what he has left at the desk', async () => {
  const data = demo.findRow('ote_rezervasyonkarti', 'rezno', '10002');
  const app = createTestServices({ server: demo.callServer });
  const open = new OpenForm(CheckOutForm.def, { mod: 'Modify', data }, app, () => {});
  await open.load();
  // Keeps only the warnings among the confirmation lines and asks for them anew, so the same
  // function shows them before and after the closing.
  const odd = async () =>
    (await open.confirmationLines()).flatMap(({ kind, text }) => (kind === 'warning' ? text : []));
  const deposit = 'Bekleyen depozito: Kasa Anahtarı 2 · toplam 150,00 TL';
  expect(await odd()).toEqual(['Kalan bakiye: 640,00 TL', deposit]);
  open.form!.emit('press:kapat');
  await open.form!.waitForRules();
  const unpaid = 'Misafir 640,00 TL ödemedi: kasaya girmiş sayılacak';
  expect(app.questionTexts[0]).toContain(unpaid);
  // After the closing the warning about 640 lira is replaced, not dropped: the total is 0, but no
  // money has come in. The deposit is unaffected by the closing and stays listed.
  expect(await odd()).toEqual([unpaid, deposit]);
});

// Both answers are refusals, but they don't mean the same. Without the right to see deposits there
// is nothing to tell. With a lost login a deposit may well exist, so the desk has to learn that
// this is unknown.
test.each<[string, CallOutcome, string[]]>([
  [
    'nothing of deposits that the user may not see',
    { state: 'refused', reply: { code: 403 }, reasons: [] },
    [],
  ],
  [
    'that deposits couldn’t be read, as the login had ended',
    { state: 'refused', reply: { code: 401 }, reasons: [], isLoginLost: true },
    ['Bekleyen depozito olup olmadığı okunamadı'],
  ],
])('the question before a check-out says %s', async (_, answer, expected) => {
  const data = demo.findRow('ote_rezervasyonkarti', 'rezno', '10002');
  const app = createTestServices({
    server: (method, args) =>
      method === 'ote_depozito_fisi_listele' ? answer : demo.callServer(method, args),
  });
  const open = new OpenForm(CheckOutForm.def, { mod: 'Modify', data }, app, () => {});
  await open.load();
  const texts = (await open.confirmationLines()).map(({ text }) => text);
  expect(texts.filter(text => text.includes('depozito'))).toEqual(expected);
});

test('a balance stays open on the server until the check-out, also after the user has agreed to close it', async () => {
  const { open, form, press, sent } = await desk();
  expect(totalOpen(form).toFixed()).toBe('1380');
  await press();
  expect(totalOpen(form).toFixed()).toBe('0');
  await open.leave();
  // Leaving the form throws the closing away: no closing call was sent, and a desk that opens the
  // stay afterwards finds the full 880 + 500 again.
  expect([sent('ote_bakiye_kapat'), totalOpen((await desk()).form).toFixed()]).toEqual([[], '1380']);
});

test('a server that writes numbers and keys in another way gets the same', async () => {
  // From here on the demo server writes its replies in other notations. The total and the booked
  // amounts must be the same as with the usual ones, with the agency's 500 before the guest's 880.
  demo.setReplyVariants(...REPLY_VARIANTS);
  const { open, form, press, sent } = await desk();
  const owed = totalOpen(form).toFixed();
  await press();
  await open.save();
  const [{ __hareketler }] = sent('ote_cout_yap') as [Values];
  expect([owed, open.problem.get(), __hareketler.map((move: Values) => move.yereltutar)]).toEqual([
    '1380',
    '',
    ['500', '880'],
  ]);
  demo.clearFaults();
});

test.each<[string, Fault['kind'] | undefined]>([
  ['the check-out is refused', 'refused'],
  ['the check-out gets lost', 'silent'],
  ['nobody hears that a balance was closed', undefined],
])('%s, and the desk gives it up: the next try books the same', async (_, kind) => {
  // Without a kind of fault, the network goes silent after the balance is closed, so the closing
  // itself is in doubt. With one, the fault is set only after the button was pressed and hits the
  // check-out alone.
  const first = await desk(kind ? undefined : deafAfter('ote_bakiye_kapat'));
  await first.press();
  if (kind) demo.addFault({ kind, method: 'ote_cout_yap' });
  await first.open.save();
  expect(first.open.problem.get()).not.toBe('');
  demo.clearFaults();
  await first.open.leave();
  const second = await desk();
  await second.open.save();
  const [{ __hareketler }] = second.sent('ote_cout_yap') as [Values];
  // The second desk knows nothing of the first one's form, yet must send both closings once and in
  // full. If a closing already made on the server were overlooked, the amounts would be missing;
  // if it were repeated, they would be doubled.
  expect([second.open.problem.get(), __hareketler.map((move: Values) => move.yereltutar)]).toEqual([
    '',
    ['500', '880'],
  ]);
});

test('what is posted while the last question stands is asked about, and closed with the rest', async () => {
  const app = createTestServices({ server: demo.callServer });
  const sums: string[] = [];
  app.askUser = askUserWith(async (title, text, choices) => {
    if (title !== 'Aktarılacak!') return choices[0];
    // Catches the digits and spaces before the decimal comma, so 1 130 keeps its thousands space.
    // The text has no such amount when the guest's balance isn't being closed.
    const closed = /Ekstra Bakiye Kapatma[^:]*: ([\d ]+)/.exec(text)?.[1];
    // Asked again with what is open now: the desk goes back and closes it.
    if (!closed) return 'Hayır';
    // The push returns the new length, so the 250 is posted only during the first such question.
    // That is after the user has read 880 but before his answer takes effect.
    if (sums.push(closed) === 1) posts('250');
    return choices[0];
  });
  const { open, form, press, sent } = await desk(app);
  await press();
  await open.save();
  // The late charge makes the total 880 + 250 + 500 = 1,630, and no closing may have been sent for
  // the outdated 880. After a second press the guest's part is asked about as 1 130.
  expect([totalOpen(form).toFixed(), sent('ote_bakiye_kapat')]).toEqual(['1630', []]);
  await press();
  await open.save();
  expect([sums, open.problem.get()]).toEqual([['880', '1 130'], '']);
});

test('what is posted in the moment in which an account is closed: the desk hears that nobody has paid for it', async () => {
  let isLate = true;
  const app = createTestServices({
    server(method, args) {
      // The charge lands just before the closing reaches the server, too late for any question to
      // mention it. The flag lets this happen once, and since posts calls the demo company
      // directly, it doesn't pass through this function again.
      if (method === 'ote_bakiye_kapat' && isLate) posts('250');
      if (method === 'ote_bakiye_kapat') isLate = false;
      return demo.callServer(method, args);
    },
  });
  const told: string[] = [];
  app.askUser = askUserWith(async (title, text, choices) => {
    if (title === 'Check Out') told.push(text);
    return choices[0];
  });
  const { open, press } = await desk(app);
  await press();
  await open.save();
  // The message can appear after the save has returned, so one more turn of the event loop is
  // needed before looking at it.
  await new Promise(setImmediate);
  expect(told).toEqual([expect.stringContaining('GEC-250: 250,00 TL')]);
});

test('a room to which others have posted since a closing without an answer: the desk says what it owes', async () => {
  // The first desk's closing is carried out but never confirmed, and the 250 is posted on top of
  // it. From the server's numbers alone nobody can tell how much of the old balance is still owed.
  const first = await desk(deafAfter('ote_bakiye_kapat'));
  await first.press();
  await first.open.save();
  posts('250');
  const offered: (readonly string[])[] = [];
  const app = createTestServices({ server: demo.callServer });
  app.askUser = askUserWith(async (title, _, choices) => {
    if (title !== 'Toplam Bakiye') return choices[0];
    offered.push(choices);
    // Two readings are offered: 250 + 500 = 750 if the guest's 880 is settled, or 1,630 if it
    // isn't. The last choice is taken, and the desk that opens the stay afterwards gets 1,630
    // without a question of its own.
    return choices.at(-1);
  });
  const { form } = await desk(app);
  expect([offered, totalOpen(form).toFixed()]).toEqual([[['750,00 TL', '1 630,00 TL']], '1630']);
  // It is asked once.
  expect(totalOpen((await desk()).form).toFixed()).toBe('1630');
});

test('an agency’s pounds are named, and worth what they were when they were closed', async () => {
  data.dovizKurList = [{ _key: 77, adi: 'GBP' }];
  // Shared by both sets of replies, so the second desk meets a server on which the balance is
  // closed already.
  let isClosed = false;
  const replies = (answer: CallOutcome) => ({
    ote_rezervasyonkarti_getir: { _key: 5, durum: 'K' },
    scf_odeme_plani_listele: [],
    ote_programtarihi_getir: '2026-03-01',
    // Before the closing the agency has 10 pounds worth 480 lira, and afterwards the rows are
    // empty and the totals 0. The guest himself owes nothing throughout.
    ote_rezervasyonkarti_bakiye_ozet: ({ params }: any) =>
      params.odemeturu === 'E'
        ? []
        : params.odemeturu
          ? isClosed
            ? []
            : EUR.map(row => ({ ...row, dovizadi: 'GBP' }))
          : [{ ekstrabakiyesi: '0', acentabakiyesi: isClosed ? '0' : '480' }],
    ote_bakiye_kapat() {
      isClosed = true;
    },
    ote_cout_yap: answer,
  });
  const opened = { mod: 'Modify', data: { _key: 5 } } as const;
  const desk = createTestServices({ replies: replies(refused), rates: { 77: '48' } });
  const texts: string[] = [];
  desk.askUser = askUserWith(async (_, text, choices) => {
    texts.push(text);
    return choices[0];
  });
  const first = new OpenForm(CheckOutForm.def, opened, desk, () => {});
  await first.load();
  first.form!.emit('press:kapat');
  await first.save();
  expect(texts.at(-1)).toContain('10,00 GBP (480,00 TL)');
  await first.leave();
  // The rate is now 50 and the server reports nothing open. The 10 pounds and their 480 lira can
  // then only come from what was kept at the closing; a fresh conversion would give 500.
  const { app } = await saveInTest(CheckOutForm.def, opened, {
    replies: replies(done()),
    rates: { 77: '50' },
  });
  const { kart } = app.calls.find(({ method }) => method === 'ote_cout_yap')!.args;
  expect(kart.__hareketler[0]).toMatchObject({ tutar: '10', _key_sis_doviz: '77', yereltutar: '480' });
});

test('another desk checks a guest out in the same second: whoever has taken his money here hears of it', async () => {
  const { _key } = demo.findRow('ote_rezervasyonkarti', 'rezno', '10003');
  const {
    io: app,
    open,
    press,
  } = await desk(
    createTestServices({
      server(method, args) {
        // The colleague's check-out, without any entries, goes through immediately before this
        // desk's own call. Every check made before sending has passed by then, so only the answer
        // can reveal it.
        if (method === 'ote_cout_yap')
          demo.callAsColleague(method, { kart: { _key, __hareketler: [] } }, 'demo');
        return demo.callServer(method, args);
      },
    }),
  );
  await press();
  await open.save();
  expect(app.questionTitles).toContain('Check Out');
});

test.each([
  ['in a browser', true],
  ['on a phone', false],
])(
  'another desk checks out a guest whose balances were closed %s: the next one there hears of it once',
  async (_, canSendTwice) => {
    // The whole run is otherwise set to the browser's behaviour. This swaps the flag for one case
    // and is restored at the end, so that both kinds of device are covered.
    const replaced = jest.replaceProperty(
      jest.requireMock('@/platform/network'),
      'systemMayResend',
      canSendTwice,
    );
    const { open, press } = await desk();
    await press();
    // A refused check-out after the closing leaves balances that are closed but not booked, which
    // is what showUnbookedBalances looks for.
    demo.addFault({ kind: 'refused', method: 'ote_cout_yap' });
    await open.save();
    const { _key } = open.form!.record;
    const app = createTestServices({ server: demo.callServer });
    await showUnbookedBalances(app);
    demo.callAsColleague('ote_cout_yap', { kart: { _key, __hareketler: [] } }, 'onburo');
    await showUnbookedBalances(app);
    await showUnbookedBalances(app);
    // Three looks, one message: the first comes while the guest is still there, the second after
    // the colleague's check-out, and the third must not repeat what was said.
    expect(app.questionTitles).toEqual(['Check Out']);
    replaced.restore();
  },
);

test.each([
  ['what the guest pays himself', 'E', ['Bar: 400,00 ₺', 'Spa: 60,00 ₺']],
  ['what his agency pays', 'A', ['Bar: 500,00 ₺']],
])('who moves %s to another folio reads what goes along', async (_, odemeturu, expected) => {
  const charge = { odemeturu: 'E', departmanadi: 'Bar', tarih: '2026-12-20' };
  // For the guest, the bar is 420 less the credit of 20 on the next day, so 400, and the spa 60.
  // The 500 belongs to the agency's list only. The 75 is dated the 24th, outside the period from
  // the 20th to the 21st, and appears in neither.
  const result = [
    { ...charge, yerelborc: '420' },
    { ...charge, yerelborc: '60', departmanadi: 'Spa' },
    { ...charge, yerelborc: '500', odemeturu: 'A' },
    { ...charge, yerelalacak: '20', tarih: '2026-12-21' },
    { ...charge, yerelborc: '75', tarih: '2026-12-24' },
  ];
  const call: ServerCall = async () => ({ state: 'done', reply: { code: 200, result } }) as never;
  const period = { baslangic: '2026-12-20', bitis: '2026-12-21' };
  const charges = await fetchChargesToMove(call, 1, { odemeturu, ...period });
  expect(charges!.map(text => text.trim())).toEqual(expected);
});

test('nothing is moved to or from the folio of a guest who has left meanwhile', async () => {
  const [here, gone] = ['10002', '10003'].map(no => demo.findRow('ote_rezervasyonkarti', 'rezno', no)._key);
  const call: ServerCall = async (method, args) => demo.callServer(method, args);
  // Undefined means that nothing stands in the way. It is checked before the check-out, so the
  // later messages can't be due to something else about these two stays.
  expect(await fetchTransferProblem(call, here, gone)).toBeUndefined();
  const kart = { _key: gone, __hareketler: [] };
  expect(demo.callAsColleague('ote_cout_yap', { kart }, 'onburo').state).toBe('done');
  expect(await fetchTransferProblem(call, here, gone)).toMatch('ayrılmış');
  // What he has paid would be owed once more, by somebody else.
  expect(await fetchTransferProblem(call, gone, here)).toMatch('ayrılmış');
  // An unreadable stay blocks the move as well, with a text of its own, because whether the guest
  // has left is then not known.
  expect(await fetchTransferProblem(async () => ({ state: 'unknown' }), here, gone)).toMatch('okunamadı');
});
