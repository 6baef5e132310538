/*
 * Checks that the hotel's forms end up with the right day, rate, price and amounts when answers
 * come late or get lost, or when a colleague changes the record meanwhile. Most tests share one
 * demo company, which keeps what is written to it; those that compare exact stored rows create
 * their own. Where the order of answers matters, `world` holds them back, `opened` loads a form on
 * top of that, and `does` mixes what the user types with the moment an answer arrives. Many others
 * run a whole save with a server function that alters or drops single answers.
 */
import { addDays } from '@/core/days';
import { hasKey, keyOf } from '@/core/keys';
import { formatNumber } from '@/core/numbers';
import type { CallOutcome } from '@/core/webservice';
import { FormModel } from '@/framework/form/formModel';
import { createDoneOutcome } from '@/framework/form/openedRecord';
import { OpenForm } from '@/framework/form/openForm';
import { OpenLine } from '@/framework/form/openLine';
import { createTestServices, delayAnswers, saveInTest } from '@/framework/form/testing';
import type { FormDefinition, Values } from '@/framework/form/types';
import { ruleConfirmationTexts } from '@/framework/question/testing';
import { createDemoCompany } from '../../demo-server/testing.ts';
import { PAYMENTS } from './checkOut/balances';
import { CheckOutForm } from './checkOut/checkOutForm';
import { CheckOutPaymentForm } from './checkOut/paymentForm';
import { DepositSlipForm } from './folio/depositSlips';
import { FolioEntryForm } from './folio/folioEntryForm';
import { VirtualRoomSlipForm } from './folio/virtualRoomSlips';
import { ReservationForm } from './reservations/reservationForm';

// As in a browser: only there the network doubles anything.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  systemMayResend: true,
}));

const [TL, USD] = ['9223365439785136625', '1835'];
/** The phone's clock is three days behind the night auditor's. */
const DAY = '2026-03-04';
/**
 * These three names serve twice: as methods of the server, and as steps that let the held answer
 * of that method arrive.
 */
const PROGRAM = 'ote_programtarihi_getir';
const PRICE = 'ote_rezervasyonkarti_fiyat_hesapla';
const CONTRACTS = 'ote_acente_kontrat_listele';

const { callServer, fetchResult, setLoggedInUser, fetchLoginData } = createDemoCompany();
// Jest runs this after it has built the tables of `test.each`. So what reads rows for a test, such
// as `room` and `contract`, is a function that is called inside the test.
beforeAll(fetchLoginData);

/**
 * The name of a held answer, an event that starts with `press:`, or a field. Only a field uses the
 * second part, its new value.
 */
type Step = [string, any?];

/** The demo company on a slow day: the hotel's day, the rates and the prices come when a step says so. */
function world() {
  const app = createTestServices({
    defaults: { currency: TL, today: '2026-03-01' },
    server: (method, args) =>
      method === PROGRAM ? { state: 'done', reply: { code: 200, result: DAY } } : callServer(method, args),
  });
  // Only the hotel's day has the rate 41.2498. If a form asked for the rate of the phone's day, 99
  // would show up in its amounts.
  app.fetchRate = async (_, day) => (day === DAY ? '41.2498' : '99');
  // The result has both sets of services: the immediate ones at the top level and the slow ones in
  // `app`, next to `letAnswer`, which lets a held answer through.
  return { ...app, ...delayAnswers(app, 'rate', PROGRAM, PRICE, CONTRACTS) };
}

async function does(form: FormModel, comes: (name: string) => Promise<void>, steps: Step[]) {
  for (const [name, value] of steps) {
    if (['rate', PROGRAM, PRICE, CONTRACTS].includes(name)) await comes(name);
    else if (name.startsWith('press:')) form.emit(name);
    else form.setAsUser(name, value);
  }
}

async function opened(def: FormDefinition, slow = true) {
  // What remains in `now` are the immediate services. With `slow` false the form gets these, and
  // no step has to release an answer.
  const { app: late, letAnswer, ...now } = world();
  const io = slow ? late : now;
  const open = new OpenForm(def, { mod: 'New' }, io, () => {});
  // Not awaited, because loading may itself wait for an answer that only a later step lets
  // through. The loop gives pending promises a turn until the form exists; the extra turn is for
  // work that starts right after that.
  void open.load();
  while (!open.form) await new Promise(setImmediate);
  await new Promise(setImmediate);
  return {
    open,
    form: open.form,
    calls: now.calls,
    does: (...steps: Step[]) => does(open.form!, letAnswer, steps),
  };
}

const usd: Step = ['_key_sis_doviz', USD];
const day: Step = [PROGRAM];
const rate: Step = ['rate'];

// The steps run in the order given. In the first row 100 dollars at 41.2498 are 4124.98 lira, and
// the 10% contained in them is 4124.98 × 10 / 110 = 375.00. In the second the lira were typed, so
// the dollars follow: 6400 / 41.2498 = 155.152. For the deposit, 2.5 × 41.2498 = 103.1245 becomes
// 103.12 in one rounding; going through 103.125 first would give 103.13.
test.each<[string, FormDefinition, Step[], Values]>([
  [
    'a charge is of the hotel’s day, and its dollars are worth what they are on that day',
    FolioEntryForm.def,
    [['kdvorani', '10'], usd, ['borc', '100'], day, rate],
    { tarih: DAY, borc: '100', yereltutar: '4124.980', kdvtutari: '375.00' },
  ],
  [
    'lira that are typed before day and rate are there stay',
    FolioEntryForm.def,
    [usd, ['yereltutar', '6400'], day, ['kdvorani', '20'], rate],
    { borc: '155.152', yereltutar: '6400', kdvtutari: '1066.67' },
  ],
  [
    'so do a date and a rate',
    FolioEntryForm.def,
    [['tarih', '2026-03-02'], usd, ['borc', '2.5'], ['dovizkuru', '40'], day, rate],
    { tarih: '2026-03-02', dovizkuru: '40', yereltutar: '100.000' },
  ],
  [
    'a deposit of 2,50 dollars is rounded once',
    DepositSlipForm.def,
    [['tutar', '2.5'], usd, day, rate],
    { tutar: '2.5', toplamtutar: '103.120' },
  ],
  [
    'a deposit in lira',
    DepositSlipForm.def,
    [usd, day, ['toplamtutar', '6400'], rate],
    { tutar: '155.152', toplamtutar: '6400' },
  ],
  [
    'a virtual room: the rate is corrected, and the lira stay',
    VirtualRoomSlipForm.def,
    [usd, day, rate, ['toplamtutar', '6400'], ['dovizkuru', '40']],
    { gunluktutar: '160.000', toplamtutar: '6400' },
  ],
  [
    'nights that are typed before the first day stay',
    VirtualRoomSlipForm.def,
    [
      ['geceleme', '3'],
      ['baslangictarihi', '2026-04-29'],
    ],
    { geceleme: '3', bitistarihi: '2026-05-02' },
  ],
  [
    'also in a reservation whose day comes late',
    ReservationForm.def,
    [['geceleme', '3'], day],
    { gelistarihi: DAY, ayrilistarihi: '2026-03-07', geceleme: '3', reztarihi: DAY },
  ],
  [
    'an arrival that was typed doesn’t get today’s departure',
    ReservationForm.def,
    [['gelistarihi', '2026-06-10'], day, ['ayrilistarihi', '2026-06-12'], ['gelistarihi', '2026-06-11']],
    { gelistarihi: '2026-06-11', ayrilistarihi: '2026-06-12', geceleme: '1' },
  ],
  [
    'who comes tomorrow for a night leaves the day after, not today',
    ReservationForm.def,
    [day, ['gelistarihi', '2026-03-05'], ['geceleme', '1']],
    { gelistarihi: '2026-03-05', ayrilistarihi: '2026-03-06', geceleme: '1' },
  ],
])('%s', async (_, def, steps, expected) => {
  const { form, does } = await opened(def);
  await does(...steps);
  expect(form.values).toMatchObject(expected);
});

test('a charge without an amount is refused at its field', async () => {
  const { open, form, calls, does } = await opened(FolioEntryForm.def, false);
  await does(['fisno', '77'], ['_key_ote_rezervasyonkarti', fetchResult('ote_rezervasyonkarti_listele')[0]]);
  // First the amount isn't touched, then a zero is typed. Both must be refused with the same
  // message and lead to the same field.
  for (const amount of [undefined, '0']) {
    if (amount) await does(['borc', amount]);
    await open.save();
    expect([open.problem.get(), form.fieldToReveal.get()]).toEqual([
      'Tutar alanlarını doldurunuz!',
      'ote_folyoislem.borc',
    ]);
  }
  await does(['borc', '250']);
  await open.save();
  expect(calls.findLast(({ args }) => 'kart' in args)).toMatchObject({
    method: 'ote_folyoislem_ekle',
    args: { kart: { tarih: DAY, borc: '250', yereltutar: '250.000' } },
  });
});

test.each<[string, number, Values, string | undefined]>([
  ['comes with the save', 1, {}, DAY],
  ['comes with the save, and another was typed', 1, { tarih: '2026-03-02' }, '2026-03-02'],
  ['doesn’t come at all: it is asked for', 9, {}, undefined],
])('the day of a charge %s', async (_, unanswered, typed, tarih) => {
  // Counts down how often the question for the day stays unanswered. With 1 the first call fails
  // and the next one succeeds, in time for the save; with 9 the day stays unknown, and the charge
  // must not get a date from elsewhere.
  let left = unanswered;
  const server = (method: string, args: Values): CallOutcome => {
    if (method !== PROGRAM) return callServer(method, args);
    return left-- > 0 ? { state: 'unknown' } : { state: 'done', reply: { code: 200, result: DAY } };
  };
  const stay = fetchResult('ote_rezervasyonkarti_listele')[0];
  const edits = { fisno: '77', borc: '250', _key_ote_rezervasyonkarti: stay, ...typed };
  const { body, open } = await saveInTest(
    FolioEntryForm.def,
    {},
    { server, defaults: { currency: TL } },
    edits,
  );
  expect(body?.tarih).toBe(tarih);
  expect(open.form!.fieldToReveal.get()).toBe(tarih ? undefined : 'ote_folyoislem.tarih');
});

test.each([
  ['of the hotel’s day', undefined, 'Kaydet'],
  ['of an older day', '2026-01-31', 'Uyarı!'],
])('a charge %s is asked about once', async (_, tarih, question) => {
  const stay = fetchResult('ote_rezervasyonkarti_listele')[0];
  const edits = { fisno: '77', borc: '250', _key_ote_rezervasyonkarti: stay, ...(tarih && { tarih }) };
  const { app } = await saveInTest(
    FolioEntryForm.def,
    {},
    { server: callServer, defaults: { currency: TL } },
    edits,
  );
  // Exactly one title: the warning about an older day takes the place of the usual question
  // instead of coming on top of it.
  expect(app.questionTitles).toEqual([question]);
});

const room = () => fetchResult('ote_oda_tipi_listele').find((row: Values) => row.tipkodu === 'STD');

test('the price that is shown is that of the stay as it was entered last, in lira and in its currency', async () => {
  const { form, does } = await opened(ReservationForm.def);
  await does(day, ['_key_ote_oda_tipi', room()], ['kisisayisi', '2'], ['geceleme', '2']);
  // A night is 3.200 lira. The stay grows while the price of two nights is on its way.
  await does(['press:fiyat'], ['geceleme', '3'], [PRICE]);
  // The answer that came was for two nights, 6400, but the stay has three by now. It must be
  // dropped, so no total is shown until the answer for three nights comes.
  expect(form.values.hesaplananToplam).toBe('0.0');
  await does([PRICE]);
  expect(form.values).toMatchObject({ hesaplananToplam: '9600', toplamodafiyatiyerel: '9600' });
  // No further price is let through after this, so the discount has to work on the total at hand:
  // 9600 × 0.9 = 8640.
  await does(['altindirim1', '10'], ['dovizkuru', '2']);
  expect(form.values).toMatchObject({ toplamodafiyatiyerel: '8640', toplamodafiyatidvz: '17280' });
});

test.each<[string, Values, boolean]>([
  ['unchanged: nothing is said of that', {}, false],
  ['longer than its price: the question says so', { geceleme: '30' }, true],
])('a stored stay whose price can’t be asked for is saved %s', async (_, edits, isSaid) => {
  const server = (method: string, args: Values): CallOutcome =>
    method === PRICE ? { state: 'unknown' } : callServer(method, args);
  const stay = fetchResult('ote_rezervasyonkarti_listele')[0];
  const { app } = await saveInTest(ReservationForm.def, { mod: 'Modify', data: stay }, { server }, edits);
  expect(app.questionTexts.join().includes('tutar önceki bilgilere ait')).toBe(isSaid);
});

test.each<[string, Values, boolean]>([
  ['stays what was agreed when only a note is typed', { coutnotu: 'Taksi 07:00' }, true],
  ['is today’s for another stay, and the question names it', { kisisayisi: '2' }, false],
])('prices have gone up: the total of a reservation %s', async (_, edits, isAgreed) => {
  const server = (method: string, args: Values): CallOutcome => {
    const outcome: any = callServer(method, args);
    // Raises each night in the answer to 10000 before the form gets it, while the total in the
    // stored reservation stays. So an agreed total and a recalculated one can be told apart.
    if (method === PRICE) for (const night of outcome.reply.result.__data) night.netodafiyati = '10000';
    return outcome;
  };
  const data = fetchResult('ote_rezervasyonkarti_listele')[0];
  const { body, open } = await saveInTest(ReservationForm.def, { mod: 'Modify', data }, { server }, edits);
  const total = isAgreed ? Number(data.toplamodafiyatiyerel) : 10_000 * Number(data.geceleme);
  expect(Number(body!.toplamodafiyatiyerel)).toBe(total);
  // The question must name the same total as the body that is sent. The pattern takes each date as
  // ten digits and dots, so the test doesn't depend on the demo company's days.
  expect(await ruleConfirmationTexts(ReservationForm.def.confirmationRules, open.form!)).toEqual([
    'Nilay Ovakesen',
    expect.stringContaining(formatNumber(total, 2)),
    'Oda: 101',
    expect.stringMatching(new RegExp(`^[\\d.]{10} - [\\d.]{10} \\(${Number(data.geceleme)} gece\\)$`)),
  ]);
});

const contract = () => fetchResult(CONTRACTS).find((row: Values) => String(row._key_sis_doviz) !== TL);
test.each<[string, Step[], (found: Values) => Values]>([
  [
    'and its currency',
    [],
    found => ({ _key_ote_acenta_kontrat: String(found._key), _key_sis_doviz: found._key_sis_doviz }),
  ],
  [
    'unless a price was typed meanwhile',
    [['odafiyati', '3000']],
    () => ({ _key_ote_acenta_kontrat: 0, _key_sis_doviz: TL, odafiyati: '3000' }),
  ],
])('an agency brings its contract %s', async (_, meanwhile, expected) => {
  const { form, does } = await opened(ReservationForm.def);
  const found = contract();
  // The steps in `meanwhile` fall between choosing the agency and the arrival of its contracts. A
  // price typed in that gap wins: the contract's key stays 0 and the currency stays lira.
  await does(['_key_sis_doviz', TL], ['_key_ote_acenta', found._key_ote_acenta], ...meanwhile, [CONTRACTS]);
  expect(form.values).toMatchObject(expected(found));
});

// The proposal is the balance of 1000 lira: 1000 / 41.2498 = 24.24 dollars. The lira stay at
// 1000.00 and aren't worked out again from the rounded dollars, which would give 999.90. A typed
// 20 gives 20 × 41.2498 = 825.00 lira, and 300 typed lira give 7.27 dollars.
test.each<[string, Step[], Step[], Values]>([
  ['a proposal follows the currency', [usd, day, rate], [], { tutar: '24.24', yereltutar: '1000.00' }],
  ['also when the payment is opened again', [], [usd, day, rate], { tutar: '24.24', yereltutar: '1000.00' }],
  ['a typed amount doesn’t', [['tutar', '20'], usd, day, rate], [], { tutar: '20.00', yereltutar: '825.00' }],
  ['lira stay', [usd, day, ['yereltutar', '300'], rate], [], { tutar: '7.27', yereltutar: '300.00' }],
])('a payment at the check-out: %s', async (_, steps, later, expected) => {
  const { app, letAnswer } = world();
  const parentForm = new FormModel(
    CheckOutForm.def,
    {
      mode: 'Modify',
      pages: CheckOutForm.def.template as any,
      record: { balances: { extra: '1000', total: '1000', extras: [], agency: { name: 'TL', amount: '0' } } },
    },
    app.userSettings(),
    () => app,
  );
  const lines = parentForm.lineList(PAYMENTS);
  async function enter(mod: 'New' | 'Modify', some: Step[]) {
    // On the first call the list is empty and `lineId` is undefined; on the second it is the
    // payment that was just added.
    const opening = { parentForm, linesField: PAYMENTS, mod, lineId: lines.list[0]?.id, title: 'Ödeme' };
    const open = new OpenLine(CheckOutPaymentForm.line, opening, app, line => {
      if (line && mod === 'New') lines.add(line);
      else if (line) lines.change(opening.lineId!, line);
    });
    await does(open.form, letAnswer, some);
    await open.saveAndClose();
    expect(open.problem.get()).toBe('');
  }
  await enter('New', [['_key_scf_odeme_plani', '3829'], ...steps]);
  // Also runs when `later` is empty: opening a payment again and saving it untouched must not
  // change its amounts.
  await enter('Modify', later);
  expect(lines.values).toMatchObject([expected]);
});

test('a stay that a colleague makes longer meanwhile is stored at the price of all its nights', async () => {
  const stay = fetchResult('ote_rezervasyonkarti_listele')[1];
  const stored = (args: Values) => (callServer('ote_rezervasyonkarti_getir', args) as any).reply.result;
  const args = { key: stay._key };
  const { geceleme, gelistarihi, toplamodafiyatiyerel } = stored(args);
  const longer = {
    geceleme: String(2 * Number(geceleme)),
    ayrilistarihi: addDays(gelistarihi, 2 * geceleme),
  };
  let readings = 0;
  // The first reading returns the stay as stored, each later one the stay with twice the nights,
  // as if a colleague had saved in between. `readings` goes up only for this method, because `&&`
  // stops at the first false part.
  const server = (method: string, asked: Values): CallOutcome =>
    method === 'ote_rezervasyonkarti_getir' && readings++
      ? { state: 'done', reply: { code: 200, result: { ...stored(args), ...longer } } }
      : callServer(method, asked);
  const { body } = await saveInTest(
    ReservationForm.def,
    { mod: 'Modify', data: stay },
    { server },
    { altindirim1: '10' },
  );
  // The discount typed here and the colleague's nights both count: a stored total of 6400 would
  // have to become 6400 × 2 × 0.9 = 11520.
  expect(body).toMatchObject({ ...longer, toplamodafiyatiyerel: String(2 * toplamodafiyatiyerel * 0.9) });
});

test('who arrives a day later leaves on the same day; who comes after that has to say when he leaves', async () => {
  const data = fetchResult('ote_rezervasyonkarti_listele')[1];
  const arrives = (days: number) =>
    saveInTest(
      ReservationForm.def,
      { mod: 'Modify', data },
      { server: callServer },
      { gelistarihi: addDays(data.gelistarihi, days) },
    );
  const { body } = await arrives(1);
  expect(body).toMatchObject({ ayrilistarihi: data.ayrilistarihi, geceleme: String(data.geceleme - 1) });
  // Thirty days later lies past the stored departure, so departure and nights are emptied rather
  // than guessed. The empty list of titles shows that the save stopped before its question.
  const { app, open } = await arrives(30);
  expect(open.form!.values).toMatchObject({ ayrilistarihi: null, geceleme: null });
  expect(app.questionTitles).toEqual([]);
});

test('a number that another desk was given too goes to whoever saves first; what one has stored oneself is found', async () => {
  const ADD = 'ote_rezervasyonkarti_ekle';
  setLoggedInUser();
  let isLost = false;
  const server = (method: string, args: Values): CallOutcome => {
    // The company does its work first and only then is the answer withheld, so the reservation
    // exists although the form hears nothing. `isLost` stays true until the test clears it, so
    // calls after the write go unanswered too.
    const answer = callServer(method, args);
    // After the work was done nothing is heard until the next try.
    isLost ||= method === ADD;
    return isLost ? { state: 'unknown' } : answer;
  };
  const app = createTestServices({ server, defaults: { currency: TL } });
  const open = new OpenForm(ReservationForm.def, { mod: 'New' }, app, () => {});
  await open.load();
  const form = open.form!;
  const taken = fetchResult('ote_rezervasyonkarti_listele')[2].rezno;
  form.setAsForm('ote_rezervasyonkarti.rezno', taken);
  for (const [name, value] of [
    ['_key_ote_oda_tipi', room()],
    ['kisisayisi', '2'],
    ['geceleme', '2'],
  ] as Step[])
    form.setAsUser(name, value);
  await open.save();
  expect(open.problem.get()).toContain('yapılmış olabilir');
  isLost = false;
  await open.save();
  const writes = app.calls.filter(({ method }) => /_(ekle|guncelle)$/.test(method));
  // One write in both attempts: the second save must recognise the stored reservation and not add
  // another. `false` means that it was sent with a different number from the one already taken.
  // The question was asked once, too.
  expect(writes.map(({ method, args }) => [method, args.kart.rezno === taken])).toEqual([[ADD, false]]);
  expect([open.problem.get(), app.questionTitles]).toEqual(['', ['Kaydet']]);
});

// Amount, currency and total have to come from one side. With the first answer 20 lira make
// 20.000; mixing in the colleague's rate would give 20 × 40 = 800. With the second his currency,
// rate and total of 6000 stay.
test.each([
  ['Benimki Kalsın', { tutar: '20', _key_sis_doviz: TL, toplamtutar: '20.000' }],
  ['Sunucudaki Kalsın', { _key_sis_doviz: USD, dovizkuru: '40', toplamtutar: '6000' }],
])(
  'a colleague has put a deposit into dollars, and the amount was changed here: %s',
  async (answer, expected) => {
    const data = fetchResult('ote_depozito_fisi_listele')[0];
    const dollars = { _key_sis_doviz: { _key: USD, adi: 'USD' }, dovizkuru: '40', toplamtutar: '6000' };
    let readings = 0;
    const server = (method: string, args: Values): CallOutcome => {
      const read: any = callServer(method, args);
      // `readings++` gives 0 the first time, which counts as false: the form opens with the
      // deposit as stored and meets the dollars only when it reads again.
      const isNews = method === 'ote_depozito_fisi_getir' && readings++;
      return isNews ? createDoneOutcome({ ...read.reply.result, ...dollars }) : read;
    };
    const around = { server, defaults: { currency: TL }, answers: { 'Bu Arada Değişmiş': answer } };
    const { body } = await saveInTest(DepositSlipForm.def, { mod: 'Modify', data }, around, { tutar: '20' });
    expect({ ...body, _key_sis_doviz: String(body?._key_sis_doviz) }).toMatchObject(expected);
  },
);

test('a guest who pays in cash at once owes no more than before, and the money is in the box', async () => {
  setLoggedInUser();
  const data = fetchResult('ote_rezervasyonkarti_listele', { limit: 100 }).find(
    (row: Values) => row.durum === 'K',
  );
  const [box] = fetchResult('scf_kasakart_listele');
  const owed = () =>
    fetchResult('ote_rezervasyonkarti_bakiye_ozet', { params: { _key: data._key, odemeturu: 'E' } })[0]
      .alt_yerelbakiye;
  const slips = () => fetchResult('scf_kasaislemleri_listele', { limit: 1000 }).length;
  // Taken before the sale and compared afterwards, since the shared company may already hold slips
  // from other tests.
  const before = [owed(), slips()];
  const parameters = { selectedMenuItem: 'F', type: 'pesin_satis', keyNo: data._key, rezNo: data.rezno };
  const edits = { fisno: 'PS-1', borc: '100', odemeturu: 'E', kasa_key_scf_kasa: box };
  const defaults = { currency: TL };
  const { open } = await saveInTest(
    FolioEntryForm.def,
    { mod: 'New', parameters },
    { server: callServer, defaults },
    edits,
  );
  expect(open.problem.get()).toBe('');
  expect([owed(), slips()]).toEqual([before[0], Number(before[1]) + 1]);
});

test('a cash sale that is copied or corrected stays one: the guest owes no more, and the box has what was paid', async () => {
  // A company of its own: the amounts in the box are compared as a complete list, which a cash
  // sale from another test would spoil.
  const { findRow, fetchResult, callServer: server } = createDemoCompany();
  const stay = findRow('ote_rezervasyonkarti', 'rezno', '10004');
  const owed = () =>
    Number(
      fetchResult('ote_rezervasyonkarti_bakiye_ozet', { params: { _key: stay._key, odemeturu: 'E' } })[0]
        .alt_yerelbakiye,
    );
  const paid = () =>
    fetchResult('scf_kasaislemleri_listele', { limit: 1000 })
      .filter((slip: Values) => slip.turu === 'OTAH')
      .map((slip: Values) => Number(slip.borc));
  const before = owed();
  const parameters = { selectedMenuItem: 'F', type: 'pesin_satis', keyNo: stay._key, rezNo: stay.rezno };
  const sale = {
    fisno: 'PS-1',
    borc: '100',
    kasa_key_scf_kasa: findRow('scf_kasakart', 'kasakartkodu', 'K02'),
  };
  const defaults = { currency: findRow('sis_doviz', 'adi', 'TL')._key };
  const { app } = await saveInTest(
    FolioEntryForm.def,
    { mod: 'New', parameters },
    { server, defaults },
    sale,
  );
  expect(app.questionTexts[0]).toContain('Sahil Kasa');

  const data = findRow('ote_folyoislem', 'fisno', 'PS-1');
  // With `isDataCopy` the record only serves as a model, so saving adds a second sale and a second
  // slip of 100 and leaves the first alone.
  const copy = { mod: 'Modify' as const, data, isDataCopy: true };
  await saveInTest(FolioEntryForm.def, copy, { server }, { fisno: 'PS-2' });
  expect([owed(), paid()]).toEqual([before, [100, 100]]);

  await saveInTest(FolioEntryForm.def, { mod: 'Modify', data }, { server }, { borc: '80' });
  // Correcting the sale turns its slip of 100 into one of 80 and leaves no extra one. `sort`
  // without a comparison orders numbers as texts, which puts 100 before 80.
  expect([owed(), paid().sort()]).toEqual([before, [100, 80]]);
});

const STAY = '_key_ote_rezervasyonkarti';
test.each(['Benimki Kalsın', 'Sunucudaki Kalsın'])(
  'a colleague gives a charge to another guest while it is corrected here: it is one guest’s, with his own card: %s',
  async answer => {
    const { findRow, callServer: server, callAsColleague } = createDemoCompany();
    const here = findRow('ote_rezervasyonkarti', 'rezno', '10002');
    const there = findRow('ote_rezervasyonkarti', 'rezno', '10009');
    const card = findRow('ote_poskarti', 'kartno', '7008');
    const booking: any = server('ote_rezervasyonkarti_getir', { key: here._key });
    const guest = booking.reply.result.m_misafirler[1]._key;
    const stored = () => findRow('ote_folyoislem', 'fisno', 'FLY000012');
    const data = stored();
    const kart = { _key: data._key, [STAY]: there._key, _key_ote_poskarti: card._key };
    const answers = {
      // A getter, so that the colleague's change is stored at the moment the answer is read: the
      // charge is already open here, but not yet written. The check of the card lets him write
      // only once, even if the question is asked again.
      get Kaydet() {
        if (!hasKey(keyOf(stored()._key_ote_poskarti)))
          callAsColleague('ote_folyoislem_guncelle', { kart }, 'onburo');
        return 'Tamam';
      },
      'Bu Arada Değişmiş': answer,
    };
    const edits = { [`${STAY}_misafir`]: guest };
    await saveInTest(FolioEntryForm.def, { mod: 'Modify', data }, { server, answers }, edits);
    const { [STAY]: stay, [`${STAY}_misafir`]: own, _key_ote_poskarti } = stored();
    // Stay, guest and card are kept from one side as a whole. If one's own version stays, the
    // colleague's card is gone, too. If his stays, the guest chosen here becomes 0, because he
    // belongs to the booking that the charge has left.
    const expected = answer === 'Benimki Kalsın' ? [here._key, guest, 0] : [there._key, 0, card._key];
    expect([stay, own, _key_ote_poskarti].map(String)).toEqual(expected.map(String));
  },
);
