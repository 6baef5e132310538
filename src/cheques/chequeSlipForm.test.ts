/*
 * Runs the cheque slip, its line form and the form of a single cheque against simulated servers,
 * and compares what they send, store or hold afterwards. The first tests use a small template and
 * fixed replies, mostly through `saveChequeSlip`, which enters the lines, lets a test change the
 * slip and then saves. The tests below `demo` share one demo company, so a row that one of them
 * saves stays visible to the next. With `openWithSlowRates`, the steps also say when an exchange
 * rate arrives, because the amounts must come out right in whatever order that happens.
 */
import { data } from '@/core/data';
import type { FormModel } from '@/framework/form/formModel';
import { editLine } from '@/framework/form/formSteps';
import { OpenForm } from '@/framework/form/openForm';
import { field, page } from '@/framework/form/template';
import {
  createTestServices,
  lineScreen,
  openWithSlowRates,
  type Steps,
  saveInTest,
  type TestSetup,
} from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { recordConfirmationTexts } from '@/framework/question/testing';
import { createDemoCompany } from '../../demo-server/testing.ts';
import { ChequeForm } from './chequeForm';
import { ChequeSlipForm, ChequeSlipLineForm } from './chequeSlipForm';

const [LIRA, DOLLAR, EURO] = [1, 1835, 1837];
/**
 * The pairs remain an array at run time; the cast only satisfies the type checker.
 */
const choices = [LIRA, DOLLAR, EURO].map(key => [key, String(key)]) as unknown as string;
/**
 * Combos start with lira, so a test line that names no currency is a cheque in lira.
 */
const createFields = (table: string, kind: string, names: string) =>
  names
    .split(' ')
    .map(name =>
      field(`${table}.${name}`, name, kind, kind === 'combo' ? { widgetinit: choices, default: LIRA } : {}),
    );
/**
 * The computed amounts are left out on purpose: `addMissingFields` puts `toplamtutar` after
 * `dovizkuru_iliski` and `tutar_cari` after `_key_sis_doviz_cari`. Without these two fields, or
 * with another `tagname`, the amounts that the tests expect would be missing.
 */
const template = [
  page('Bordro', [
    ...createFields('bcs_cs_bordro', 'lookup', '_key_kodu'),
    ...createFields('bcs_cs_bordro', 'date', 'bordrotarihi'),
    ...createFields('bcs_cs_bordro', 'combo', '_key_sis_doviz_raporlama'),
    ...createFields('bcs_cs_bordro', 'numeric', 'raporlamadovizkuru'),
  ]),
  {
    ...page('Çekler', [
      ...createFields('bcs_ceksenet', 'keyedit', 'serino'),
      ...createFields('bcs_ceksenet', 'date', 'vade'),
      ...createFields('bcs_ceksenet', 'text', 'borclu bankaadi subekodu hesapno iban'),
      ...createFields('bcs_ceksenet', 'lookup', '_key_bcs_bankahesabi'),
      ...createFields('bcs_ceksenet', 'numeric', 'tutar'),
      ...createFields('bcs_ceksenet', 'combo', '_key_sis_doviz'),
      ...createFields('bcs_cs_bordro_iliski', 'numeric', 'dovizkuru_iliski'),
      ...createFields('bcs_cs_bordro_iliski', 'combo', '_key_sis_doviz_cari'),
    ]),
    pagetype: 'Liste',
    tagname: 'm_ceksenet',
  },
];
/**
 * Rates are found by currency key. There is none for key 9, which a test below relies on.
 */
const around: TestSetup = {
  replies: { sis_dinamik_ekran_getir: template, bcs_cs_bordro_ekle: { _key: 70 } },
  rates: { [DOLLAR]: '41.2', [EURO]: '48.1' },
  parameters: { 'sis.ondalik.doviz': 4 },
};
const customer = { _key: 77, carikartkodu: '120.077', unvan: 'Işık Market', _key_sis_doviz: LIRA };

/** Enters the lines one after the other, as somebody at the counter does, and saves. */
async function saveChequeSlip(
  kind: Values,
  lines: Values[],
  more: TestSetup = {},
  then?: (form: FormModel, app: ReturnType<typeof createTestServices>) => void,
) {
  // `more` replaces whole entries: a test that passes `rates` with dollars alone has no rate for
  // euros.
  const all = { ...around, ...more };
  // One prepared screen waits for each line, and opening the line form takes the next one. The
  // form must therefore be opened exactly once per line, in this order.
  const waiting = lines.map(line => lineScreen(ChequeSlipLineForm.line, line, all));
  const app = createTestServices({ ...all, screens: { Bcs2101Kalemler: (p: any) => waiting.shift()!(p) } });
  const open = new OpenForm(
    ChequeSlipForm.def,
    { mod: 'New', title: 'Çek Giriş', parameters: { cariData: customer, ...kind } },
    app,
    () => {},
  );
  await open.load();
  // Entered in sequence, because a new line takes its number and bank from the line before.
  for (const _ of lines) await editLine(app, open.form!, 'm_ceksenet');
  // Runs between the last line and the save. It isn't awaited, so rates that a change in here
  // still has to fetch must be in place by the time `save` sends the slip.
  then?.(open.form!, app);
  await open.save();
  // Undefined if a check stopped the save, because the adding method is then not called.
  const sent = app.calls.find(call => call.method === 'bcs_cs_bordro_ekle')?.args.kart;
  return { sent, entered: open.form!.lines('m_ceksenet'), problem: open.problem.get() };
}
const received = { turu: 'CG', kalemturu: 'CEK_MST' };
const issued = { turu: 'CC_CH', kalemturu: 'CEK_KND' };

test('the question before a save names customer, total, date and number of cheques', async () => {
  data.anadovizadi = 'TL';
  const asked: string[] = [];
  const lines = [{ tutar: '10000' }, { tutar: '2500.55' }];
  await saveChequeSlip(received, lines, {}, (form, app) => {
    form.setAsUser('bordrotarihi', '2026-01-31');
    // Replaced after the lines are entered, so that `asked` holds just the questions from here on.
    // The first choice is taken as the answer.
    app.askUser = async (_, text, choices) => {
      asked.push(text);
      return choices![0];
    };
  });
  // The total is 10000 + 2500.55. The pattern is tied to the end of the text, so nothing may
  // follow the number of cheques, while its beginning is left open.
  expect(asked.at(-1)).toMatch(
    /\nÇek Giriş\nIşık Market\nToplam: 12 500,55 TL\nTarih: 31\.01\.2026\nÇek-Senetler: 2$/,
  );
});

test('every own cheque has the currency of its bank account', async () => {
  const leaf = { tutar: '5', vade: '2026-09-01' };
  // `account` is defined further down. That works here because the test body runs after the whole
  // module has been evaluated.
  const own = { ...leaf, serino: '7', _key_bcs_bankahesabi: account(DOLLAR) };
  // The second cheque names no bank account. It passes the check for one because the line form
  // keeps the account and its currencies from the first cheque.
  const { sent } = await saveChequeSlip(issued, [own, leaf]);
  const money = { _key_sis_doviz: DOLLAR, bankahesapdovizi: DOLLAR };
  expect(sent.m_ceksenet).toMatchObject([money, money]);
});

test('the next cheque takes over the bank and gets the next number', async () => {
  data.firma_adi = 'Bizim A.Ş.';
  const bank = { _key: 900, bankakodu: '0010', bankaadi: 'Ihlamur Bankası', subekodu: '0142' };
  // The second line gives just an amount and takes over the rest, with 0100 following 0099. The
  // third picks another bank, so the rule on `bankaadi` empties the account number, which still
  // equals that of the line before.
  const { sent } = await saveChequeSlip(received, [
    { serino: '0099', tutar: '12500.55', bankaadi: bank, hesapno: '6299301' },
    { tutar: '12500.55' },
    { tutar: '12500.5', bankaadi: { ...bank, bankaadi: 'Çınar Bank', subekodu: '7' } },
  ]);
  expect(sent).toMatchObject({ turu: 'CG', _key_kodu: 77 });
  const common = { turu: 'CEK_MST', borclu: 'Işık Market', _key: 0, dovizkuru_iliski: '1' };
  const first = { ...common, bankaadi: 'Ihlamur Bankası', subekodu: '0142', hesapno: '6299301' };
  expect(sent.m_ceksenet).toMatchObject([
    { ...first, serino: '0099', toplamtutar: '12500.550', tutar_cari: '12500.55' },
    { ...first, serino: '0100' },
    // The account belongs to the other bank.
    { ...common, serino: '0101', bankaadi: 'Çınar Bank', subekodu: '7', hesapno: '' },
  ]);
});

/**
 * Must stand above the table that follows, which calls it while the module is being loaded.
 */
const account = (currency: number) => ({ _key: 5, hesapkodu: 'B01', _key_sis_doviz: currency });
// The number at the end of a case is how many lines get past the checks of the line form. A
// currency that the user has set isn't overwritten by that of the bank account, so dollars with a
// euro account are refused, while a line without a chosen currency becomes a dollar cheque. In the
// case with two currencies the first line stays and the second is refused, which leaves 1.
test.each<[string, Values, Values[], number]>([
  ['an own cheque without a bank account isn’t taken', issued, [{ tutar: '5' }], 0],
  [
    'an own cheque in another currency than its bank account isn’t taken',
    issued,
    [{ tutar: '5', _key_sis_doviz: DOLLAR, _key_bcs_bankahesabi: account(EURO) }],
    0,
  ],
  [
    'an own cheque in the currency of its bank account is taken',
    issued,
    [{ tutar: '5', _key_sis_doviz: DOLLAR, _key_bcs_bankahesabi: account(DOLLAR) }],
    1,
  ],
  [
    'an own cheque gets the currency of its bank account',
    issued,
    [{ tutar: '5', _key_bcs_bankahesabi: account(DOLLAR) }],
    1,
  ],
  [
    'all cheques of a slip have the same currency',
    received,
    [
      { tutar: '5', _key_sis_doviz: DOLLAR },
      { tutar: '5', _key_sis_doviz: LIRA },
    ],
    1,
  ],
  ['a cheque in a currency without a rate isn’t taken', received, [{ tutar: '5', _key_sis_doviz: 9 }], 0],
])('%s', async (_, kind, lines, taken) => {
  expect((await saveChequeSlip(kind, lines)).entered).toHaveLength(taken);
});

test('changing the customer changes debtor and amounts of the cheques, but no typed debtor', async () => {
  const other = { _key: 78, carikartkodu: '120.078', unvan: 'Çınar Gıda', _key_sis_doviz: DOLLAR };
  // The first debtor is filled in from the customer and equals the old name, so it follows the
  // change. The second differs from it and stays. At a rate of 41.2 the amounts become 412 / 41.2
  // = 10 and 82.4 / 41.2 = 2.
  const lines = [{ tutar: '412' }, { tutar: '82.4', borclu: 'Başkasının çeki' }];
  const { sent } = await saveChequeSlip(received, lines, {}, form =>
    form.setAsUser('_key_kodu', other, other),
  );
  expect(sent._key_kodu).toBe(78);
  expect(sent.m_ceksenet).toMatchObject([
    { borclu: 'Çınar Gıda', _key_sis_doviz_cari: '1835', toplamtutar: '412.000', tutar_cari: '10.000' },
    { borclu: 'Başkasının çeki', tutar_cari: '2.000' },
  ]);
});

test('a customer in dollars is chosen while the first cheque is being entered', async () => {
  const other = { _key: 78, carikartkodu: '120.078', unvan: 'Çınar Gıda', _key_sis_doviz: DOLLAR };
  const { form, line } = await openWithSlowRates(
    ChequeSlipForm.def,
    { mod: 'New', parameters: received },
    around,
  );
  // The customer changes in the slip while the line is still open. The rate that arrives last must
  // count: 412.50 / 41.25 = 10, whereas the 41.2 from `around` would give 10.012.
  await line(
    ChequeSlipLineForm.line,
    'm_ceksenet',
    undefined,
    ['serino', '7'],
    ['above', ['_key_kodu', other]],
    ['tutar', '412.50'],
    ['rate', [DOLLAR, '41.25']],
  );
  expect(form.lines('m_ceksenet')).toMatchObject([
    { borclu: 'Çınar Gıda', _key_sis_doviz_cari: '1835', tutar: '412.50', tutar_cari: '10.000' },
  ]);
});

test('a cheque without a bank is sent with an empty bank name', async () => {
  const { sent } = await saveChequeSlip(received, [{ tutar: '5' }]);
  // An empty lookup yields the key 0, which `prepareBody` turns into an empty text.
  expect(sent.m_ceksenet).toMatchObject([{ bankaadi: '' }]);
});

test('a slip without cheques can’t be saved', async () => {
  const { sent, problem } = await saveChequeSlip(received, []);
  expect([sent, problem]).toEqual([undefined, 'Tüm kayıtların tutarı girilmelidir!']);
});

test.each([
  ['Tamam', '40.0000', '4000.000'],
  ['Vazgeç', '41.2', '4120.000'],
])('after another date was chosen, the user is asked about its rates: %s', async (answer, rate, total) => {
  // The entry with a date holds for that day, the one without it for other days.
  const rates = { [DOLLAR]: '41.2', [`${DOLLAR} 2026-02-01`]: '40.0000' };
  // The second amount has the integer part 0, so `dependsOnDate` is false for it. It keeps 41.2
  // and 0.5 × 41.2 = 20.6 whatever the answer is, while the first becomes 100 × 40 = 4000 if the
  // user agrees.
  const lines = ['100', '0.5'].map(tutar => ({ tutar, _key_sis_doviz: DOLLAR }));
  // Answers are found by the title of the question, so this text must match the title in the
  // slip's date rule.
  const answers = { 'Döviz Kur Değişikliği!': answer };
  const { sent } = await saveChequeSlip(received, lines, { rates, answers }, form => {
    form.setAsUser('bordrotarihi', '2026-02-01');
  });
  expect(sent.m_ceksenet).toMatchObject([
    { dovizkuru_iliski: rate, toplamtutar: total, tutar_cari: total },
    { dovizkuru_iliski: '41.2', toplamtutar: '20.600' },
  ]);
});

test('cheques in lira: another date changes the rate for reports without a question', async () => {
  const rates: Record<string, string> = { [DOLLAR]: '41.2' };
  let questionTitles: string[] = [];
  const { sent } = await saveChequeSlip(received, [{ tutar: '5' }], { rates }, (form, app) => {
    // Keeps a reference to the list, which goes on filling until the save is over.
    ({ questionTitles } = app);
    form.setAsUser('_key_sis_doviz_raporlama', DOLLAR);
    // `saveChequeSlip` copies just the outer object, so the test services see this change when the
    // new date makes the form ask again.
    rates[DOLLAR] = '40';
    form.setAsUser('bordrotarihi', '2026-02-01');
  });
  expect([sent.raporlamadovizkuru, questionTitles]).toEqual(['40', ['Kaydet']]);
});

const demo = createDemoCompany();
/**
 * A text, because a number of this size would lose its last digits.
 */
const LIRA_KEY = '9223365439785136625';
const chooseDollars: [string, any] = ['_key_sis_doviz', DOLLAR];
const dollarRateArrives: [string, any] = ['rate', [DOLLAR, '41.2498']];

test.each<[string, Steps, Values]>([
  [
    'the rate arrives after the amount',
    [chooseDollars, ['tutar', '2.5'], dollarRateArrives],
    { tutar: 2.5, toplamtutar: 103.12, tutar_cari: 103.12 },
  ],
  [
    'the lira are entered before the rate arrives',
    [chooseDollars, ['toplamtutar', '5000'], dollarRateArrives],
    { tutar: 121.213, toplamtutar: 5000, tutar_cari: 5000 },
  ],
  [
    'the amount for the customer is typed, then another rate',
    [chooseDollars, ['tutar', '100'], ['tutar_cari', '4100'], dollarRateArrives, ['dovizkuru_iliski', '42']],
    { tutar: 100, toplamtutar: 4200, tutar_cari: 4100 },
  ],
  [
    'lira',
    [['tutar', '12500.55'], dollarRateArrives],
    { tutar: 12500.55, toplamtutar: 12500.55, tutar_cari: 12500.55 },
  ],
])('cheque of a customer in lira: %s', async (serino, steps, expected) => {
  // The name of the case serves as the cheque's number, which keeps the cases apart in the shared
  // demo company and lets the stored row be found.
  const parameters = { ...received, cariData: demo.fetchResult('scf_carikart_listele', { limit: 2 })[1] };
  const around = { server: demo.callServer, defaults: { currency: LIRA_KEY } };
  const { line, save, open } = await openWithSlowRates(
    ChequeSlipForm.def,
    { mod: 'New', parameters },
    around,
  );
  const first: Steps = [
    ['serino', serino],
    ['vade', '2026-09-01'],
    ['borclu', 'X'],
  ];
  await line(ChequeSlipLineForm.line, 'm_ceksenet', undefined, ...first, ...steps);
  await save();
  expect(open.problem.get()).toBe('');
  const stored = demo.findRow('bcs_ceksenet', 'serino', serino);
  // Compared as numbers, so the count of decimals in the stored values doesn't matter.
  expect(Object.keys(expected).map(name => Number(stored[name]))).toEqual(Object.values(expected));
});

const euroRateArrives: [string, any] = ['rate', [1837, '48.1']];
// The first steps belong to the line, the second ones to the slip afterwards. A lira cheque of a
// dollar customer depends on the date too: 4124.98 / 41.2498 = 100 becomes 4124.98 / 40 = 103.12.
// In the other case 5000 / 48.1 = 103.95 euros stay, but the 120 typed for the former customer
// gives way to 5000, as the new one has lira.
test.each<[string, Steps, Steps, Values]>([
  [
    'another date, also for a cheque in lira',
    [['tutar', '4124.98']],
    [
      ['bordrotarihi', '2026-02-01'],
      ['rate', [DOLLAR, '40']],
      ['rate', [DOLLAR, '40']],
    ],
    { tutar: '4124.98', toplamtutar: '4124.980', tutar_cari: '103.120' },
  ],
  [
    'another customer, for whom the typed amount doesn’t count',
    [['_key_sis_doviz', 1837], euroRateArrives, ['toplamtutar', '5000'], ['tutar_cari', '120']],
    [['_key_kodu', { _key: 9, carikartkodu: 'C9', _key_sis_doviz: LIRA_KEY }]],
    { tutar: '103.950', toplamtutar: '5000', tutar_cari: '5000.000' },
  ],
])(
  'after a cheque of a customer in dollars was entered, the user chooses %s',
  async (_, steps, then, expected) => {
    // The keys are compared as texts, because a key can be a number or a text.
    const all: Values[] = demo.fetchResult('scf_carikart_listele', { limit: 20 });
    const cariData = all.find(one => String(one._key_sis_doviz) === String(DOLLAR));
    const props = { mod: 'New', parameters: { ...received, cariData } };
    const { line, act, form } = await openWithSlowRates(ChequeSlipForm.def, props, {
      server: demo.callServer,
      defaults: { currency: LIRA_KEY },
    });
    await line(
      ChequeSlipLineForm.line,
      'm_ceksenet',
      undefined,
      ['serino', '1'],
      ['vade', '2026-09-01'],
      ['borclu', 'X'],
      ...steps,
      dollarRateArrives,
    );
    await act(...then);
    expect(form.lines('m_ceksenet')).toMatchObject([expected]);
  },
);

// Here the rate field is `dovizkuru`, not the slip's `dovizkuru_iliski`. Nothing is saved, so the
// demo company's cheque stays as it is.
test.each<[string, Steps, string, string]>([
  [
    'the lira are entered before the rate arrives',
    [chooseDollars, ['toplamtutar', '5000'], dollarRateArrives],
    '121.213',
    '5000',
  ],
  [
    'another rate',
    [chooseDollars, dollarRateArrives, ['tutar', '100'], ['dovizkuru', '40']],
    '100',
    '4000.000',
  ],
])('correcting a cheque: %s', async (_, steps, tutar, toplamtutar) => {
  const { callServer: server } = demo;
  const card = demo.findRow('bcs_ceksenet', 'serino', '0048214');
  const { act, form } = await openWithSlowRates(
    ChequeForm.def,
    { mod: 'Modify', data: card },
    { server, defaults: { currency: LIRA_KEY } },
  );
  await act(...steps);
  expect(form.values).toMatchObject({ tutar, toplamtutar });
});

test('the question before a corrected cheque is saved names debtor and number', async () => {
  // Hides the imported `data` within this test.
  const data = demo.findRow('bcs_ceksenet', 'serino', '0048211');
  const { open } = await saveInTest(ChequeForm.def, { mod: 'Modify', data }, { server: demo.callServer });
  const facts = await recordConfirmationTexts(open);
  expect([facts[0], facts.at(-1)]).toEqual([data.borclu, data.serino]);
});

test('a cheque that is added after a lost answer is reported as missing on the server', async () => {
  demo.setLoggedInUser();
  let hasAnswer = false;
  // The slip is really added, but its answer is lost. Until `hasAnswer` is set, the list gives no
  // answer either, so the form can't find out whether the slip was stored.
  const server: TestSetup['server'] = (method, args) => {
    if (method === 'bcs_cs_bordro_listele' && !hasAnswer) return { state: 'unknown' };
    const outcome = demo.callServer(method, args);
    return method === 'bcs_cs_bordro_ekle' ? { state: 'unknown' } : outcome;
  };
  const cheque = (serino: string) => ({
    serino,
    vade: '2026-05-01',
    tutar: '4000',
    borclu: 'Işık Market',
    _key_sis_doviz: LIRA,
    dovizkuru_iliski: '1',
  });
  const { open, app } = await saveInTest(
    ChequeSlipForm.def,
    { mod: 'New', parameters: { turu: 'CG', kalemturu: 'CEK_MST' } },
    { server },
    { _key_kodu: demo.findRow('scf_carikart', 'carikartkodu', '120.001'), m_ceksenet: [cheque('A1')] },
  );
  expect(open.problem.get()).toContain('kayıt yapılmış olabilir');
  const values = cheque('A2');
  // Puts the second cheque straight into the slip, without the line form, after the server has
  // already stored the slip with A1 alone.
  open.form!.lineList('m_ceksenet').add({ values, names: Object.keys(values) });
  open.form!.markAsChanged('m_ceksenet');
  // From here the list answers, so the next save can discover the stored slip.
  hasAnswer = true;
  await open.save();
  // The form now shows what the server has, and the message tells the user that the latest changes
  // aren't part of it.
  expect(open.form!.lines('m_ceksenet').map(line => line.serino)).toEqual(['A1']);
  expect(open.problem.get()).toContain('son değişiklikleriniz içinde değil');
  expect(app.messages.join()).not.toContain('ekleniyor');
});
