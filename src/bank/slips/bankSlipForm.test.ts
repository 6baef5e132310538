/*
 * Tests the forms for bank slips and their lines by playing a user's steps and looking at what is
 * locked, asked, calculated and sent. The first tests answer each call with fixed replies;
 * `saveStoredSlip` opens an existing slip that way and `addLine` enters a single line. Later ones
 * run against a demo company that stores slips, so that they can read back what the server made of
 * them. That company is shared between tests, which is why each finds its slip by a number of its
 * own. Exchange rates often arrive as a step of the test, since their order relative to the
 * amounts matters.
 */
import { data } from '@/core/data';
import { today } from '@/core/days';
import type { BankSlip } from '@/core/records/bank';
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
import { ruleConfirmationTexts } from '@/framework/question/testing';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { BankSlipForm, BankSlipLineForm } from './bankSlipForm';
import { isLineComplete } from './slipKinds';

/**
 * Keys of the currencies in the fixed replies. The demo company has another key for the lira,
 * `LIRA_KEY`, but the same one for the dollar.
 */
const [LIRA, DOLLAR, EURO] = [1, 1835, 1837];
/**
 * Turns `{ text: 'turu fisno' }` into one text field for each name, such as `bcs_banka_fisi.turu`.
 * Only `_key_sis_doviz` gets a default, the lira.
 */
const createFields = (table: string, kinds: Record<string, string>) =>
  Object.entries(kinds).flatMap(([kind, names]) =>
    names
      .split(' ')
      .map(name => field(`${table}.${name}`, name, kind, name === '_key_sis_doviz' ? { default: LIRA } : {})),
  );
/**
 * What the server answers when asked for the form's layout: a page for the slip and a list page
 * for its lines. The list's tag has to be the name of the record's field with the lines.
 */
const template = [
  page(
    'Genel',
    createFields('bcs_banka_fisi', {
      text: 'turu fisno aciklama saat',
      date: 'tarih',
      lookup: '_key_prj_proje',
      combo: '_key_sis_doviz_raporlama',
      numeric: 'raporlamadovizkuru',
    }),
  ),
  {
    ...page(
      'Kalemler',
      createFields('bcs_banka_fisi_kalemi', {
        lookup: '_key_bcs_bankahesabi _key_scf_cari _key_scf_satiselemani _key_prj_proje',
        combo: '_key_sis_doviz detay _key_sis_doviz_cari _key_sis_doviz_raporlama',
        numeric: 'borc alacak borc_cari alacak_cari dovizkuru raporlamadovizkuru',
        text: 'aciklama',
      }),
    ),
    pagetype: 'Liste',
    tagname: 'm_kalemler',
  },
];
/**
 * A bank account as the user picks it from the list, with its currency as a nested record.
 */
const account = (_key: number, currency = LIRA) => ({
  _key,
  hesapkodu: `B${_key}`,
  _key_sis_doviz: { _key: currency },
});
/**
 * A stored line with no amount on either side, so that a test names only the side it is about.
 * `more` comes last and replaces what stands here.
 */
const line = (_key: number, more: Values = {}): Values => ({
  _key,
  _key_bcs_bankahesabi: account(1),
  _key_sis_doviz: { _key: LIRA },
  dovizkuru: '1',
  borc: '0',
  alacak: '0',
  raporlamadovizkuru: '40',
  ...more,
});
/**
 * Only the dollar has a rate here, 40. Tests spread this object and must not change it.
 */
const defaultSetup: TestSetup = {
  replies: {
    sis_dinamik_ekran_getir: template,
    bcs_banka_fisi_ekle: 'Eklendi',
    bcs_banka_fisi_guncelle: 'Güncellendi',
  },
  rates: { [DOLLAR]: '40' },
};
/**
 * The 0 states that no cheque slip made this one. It can't be left out: a row that doesn't say so
 * keeps the form closed, as one of the cases below expects.
 */
const stored = { _key: 77, _key_bcs_cs_bordro: 0 };
/**
 * Opens a slip from its row in a list, applies the edits and saves. `data` is that row, `record`
 * replaces fields of the slip that the server then returns. `more` replaces whole properties of
 * the opening, so `parameters` given there must repeat `fisTur`.
 */
const saveStoredSlip = (
  data: Values,
  lines: Values[],
  more: Values = {},
  edits: Values = {},
  record: Values = {},
) =>
  saveInTest(
    BankSlipForm.def,
    { mod: 'Modify', data, parameters: { fisTur: data.turu ?? 'BNK' }, ...more },
    {
      ...defaultSetup,
      replies: {
        ...defaultSetup.replies,
        bcs_banka_fisi_getir: {
          _key: 77,
          turu: data.turu ?? 'BNK',
          fisno: 'BF1',
          tarih: '2026-03-01',
          m_kalemler: lines,
          ...record,
        },
      },
    },
    edits,
  );

// The marks come from different places: the first four cases have them in the list's row, the last
// in the first line of the fetched slip. The explicit `undefined` is needed to override the 0 in
// `stored`.
test.each<[string, Values, Values, Values?]>([
  ['an exchange difference, even as a copy,', { turu: 'Kur Farkı Fişi (Banka)' }, { isDataCopy: true }],
  ['a slip that is in the books', { muhasebelesme: 'M' }, {}],
  ['a slip that was made by a cheque slip', { _key_bcs_cs_bordro: 5 }, {}],
  ['a slip that may have been made by a cheque slip', { _key_bcs_cs_bordro: undefined }, {}],
  ['a slip that is linked to an invoice', {}, {}, { m_borcalacakesleme_baglantilari: [{}] }],
])('%s can’t be changed', async (_, row, more, first = {}) => {
  const { open, app } = await saveStoredSlip({ ...stored, ...row }, [line(1, { borc: '5', ...first })], more);
  expect(open.form?.isReadOnly.get()).toBe(true);
  // Each lock is explained once, and no second question, such as one about saving, follows.
  expect(app.questionTitles).toHaveLength(1);
});

// The first slip has two marks that would each lock it, but a copy is a new slip. In the second
// case the opening screen itself allows the change.
test.each<[string, Values, Values]>([
  ['a copy of a locked slip', { muhasebelesme: 'M', _key_bcs_cs_bordro: 5 }, { isDataCopy: true }],
  [
    'a slip that was opened from the movements of its bank account',
    { _key_bcs_cs_bordro: 5 },
    { parameters: { fisTur: 'BNK', bcsfisiDuzenlenebilir: true } },
  ],
])('%s can be changed', async (_, row, more) => {
  // The description is edited as well, so that the test covers the save and not just an unlocked
  // field.
  const { closed } = await saveStoredSlip({ ...stored, ...row }, [line(1, { borc: '5' })], more, {
    aciklama: 'x',
  });
  expect(closed).toBeTruthy();
});

test('a movement opens its slip; all lines are sent, and a copy gets its own number', async () => {
  // The row's own key, 5, is that of the movement. The slip has to be fetched by the 77 in
  // `_key_bcs_banka_fisi`.
  const movement = { _key: 5, _key_bcs_banka_fisi: 77, _key_bcs_cs_bordro: 0 };
  const lines = [line(1, { borc: '5', _key_bcs_banka_fisi: 77 }), line(2, { alacak: '5' })];
  const { body, app } = await saveStoredSlip(movement, lines);
  expect(app.calls.find(call => call.method === 'bcs_banka_fisi_getir')?.args.key).toBe(77);
  // Neither line was edited, yet both are sent. The bank account goes as its key alone, and the
  // list of deleted lines is there even when empty.
  expect(body).toMatchObject({
    _key: 77,
    m_kalemler: [{ _key: 1, _key_bcs_bankahesabi: 1, _key_bcs_banka_fisi: 77 }, { _key: 2 }],
    m_silinecek_kalemler: [],
  });
  // The copy must lose the slip's key and the line's reference to that slip, or it would still
  // point to the original. The line's own key stays. The number is empty and, unlike that of a
  // stored slip, open for typing.
  const copy = await saveStoredSlip(movement, lines, { isDataCopy: true });
  expect(copy.body?._key).toBeUndefined();
  expect(copy.body?.m_kalemler[0]).toMatchObject({ _key: 1, borc: '5' });
  expect(copy.body?.m_kalemler[0]).not.toHaveProperty('_key_bcs_banka_fisi');
  expect(copy.body?.fisno ?? '').toBe('');
  expect(copy.open.form?.observableField('bcs_banka_fisi.fisno').get().field.readonly).toBe(false);
});

test('a transfer between own accounts needs no customer, even if the company requires one in each line', async () => {
  // Cloned because all tests share `template`: marking the field as mandatory in place would
  // change the tests after this one.
  const wanted = structuredClone(template);
  wanted[1]!.alanlar.find(one => one.fieldname.endsWith('._key_scf_cari'))!.mandatory = true;
  const replies = { ...defaultSetup.replies, sis_dinamik_ekran_getir: wanted };
  const props = { mod: 'New', parameters: { fisTur: 'VRM' } };
  const { form } = await openWithSlowRates(BankSlipForm.def, props, { ...defaultSetup, replies });
  // Enters nothing but the account and the amount. A truthy answer means that the form accepted
  // the line without a customer.
  const enters = lineScreen(
    BankSlipLineForm.line,
    { _key_bcs_bankahesabi: account(1), borc: '5' },
    defaultSetup,
  );
  expect(await enters({ parentForm: form, linesField: 'm_kalemler', mod: 'New', title: '' })).toBeTruthy();
});

// A difference of 0.0001 between the sides is refused, one of 0.00004 counts as rounding. An empty
// text means that the slip has no problem.
test.each<[string, string, Values[], string]>([
  ['a slip without lines', 'BNK', [], 'Kalemler boş bırakılamaz!!'],
  [
    'a transfer whose sides differ',
    'VRM',
    [line(1, { borc: '100' }), line(2, { alacak: '99.9999' })],
    'Virman fişindeki alacak ve borç miktarı eşit olmalıdır!',
  ],
  [
    'a transfer whose sides differ by rounding only',
    'VRM',
    [line(1, { borc: '100' }), line(2, { alacak: '99.99996' })],
    '',
  ],
])('%s', async (_, turu, lines, said) => {
  const { open } = await saveStoredSlip({ ...stored, turu }, lines);
  expect(open.problem.get()).toBe(said);
});

const [TL, USD, EUR] = [
  [LIRA, '1'],
  [DOLLAR, '41.2498'],
  [EURO, '48.1581'],
] as const;
test.each([
  ['transfer: dollars to euros at the day’s rates', USD, '1000', EUR, '856.55', true],
  ['transfer: more than a million', USD, '1234567.89', EUR, '1057468.61', true],
  ['transfer: at the bank’s own rate', USD, '10000', TL, '413500', true],
  [
    'transfer: lira to dollars, amounts as on the bank’s receipt',
    TL,
    '10000',
    [DOLLAR, '41.2948'],
    '242.16',
    true,
  ],
  [
    'transfer: an amount that doesn’t fit a typed rate can’t be saved',
    TL,
    '10000',
    [DOLLAR, '41.2948', 'typed'],
    '242.15',
    false,
  ],
  ['transfer: dollars to lira', USD, '242.16', TL, '9989.05', true],
] as const)('%s', async (_, from, alacak, to, borc, isStored) => {
  const props = { mod: 'New', parameters: { fisTur: 'VRM' } };
  const { line, open, save } = await openWithSlowRates(BankSlipForm.def, props, defaultSetup);
  // Enters a line in the order account, amount, arrival of the rate. If the third element is
  // given, the same rate is then also typed into `dovizkuru`, which makes it the user's own.
  const enter = ([currency, rate, typed]: readonly [number, string, string?], side: string, value: string) =>
    line(
      BankSlipLineForm.line,
      'm_kalemler',
      undefined,
      ['_key_bcs_bankahesabi', account(currency, currency)],
      [side, value],
      ['rate', [currency, rate]],
      ...(typed ? [['dovizkuru', rate] as [string, string]] : []),
    );
  // The outgoing side is entered first, because the lines are read back in that order below.
  await enter(from, 'alacak', alacak);
  await enter(to, 'borc', borc);
  const sent = await save();
  expect(open.problem.get()).toBe(isStored ? '' : 'Virman fişindeki alacak ve borç miktarı eşit olmalıdır!');
  // A refused slip has sent nothing that could be compared.
  if (!isStored) return;
  const [out, into] = sent!.m_kalemler;
  expect([out.alacak, into.borc]).toEqual([alacak, borc]);
  // The typed amounts go out unchanged, so the two sides can only balance if their amounts in lira
  // are made the same.
  expect(into.yerelborc).toBe(out.yerelalacak);
});

test('an opening slip is dated at the first moment of the fiscal period', async () => {
  const props = { mod: 'New', parameters: { fisTur: 'ACLS' } };
  const { open } = await saveInTest(BankSlipForm.def, props, defaultSetup);
  // The date is the first day of the test company's fiscal period, not today. Both fields are also
  // locked, as the loop checks.
  expect(open.form?.values).toMatchObject({ turu: 'ACLS', tarih: '2026-01-01', saat: '00:00:00' });
  for (const name of ['tarih', 'saat'])
    expect(open.form?.observableField(`bcs_banka_fisi.${name}`).get().field.readonly).toBe(true);
});

test('changing the reporting currency changes its rate in every line, opening the slip doesn’t', async () => {
  // The second line's rate differs from the first on purpose. If opening the slip wrote the
  // reporting rate into the lines, 39 would turn into 40.
  const lines = [line(1, { borc: '5' }), line(2, { borc: '5', raporlamadovizkuru: '39' })];
  const untouched = await saveStoredSlip(
    stored,
    lines,
    {},
    {},
    { _key_sis_doviz_raporlama: { _key: DOLLAR } },
  );
  const rates = (body?: Values) => body?.m_kalemler.map((one: Values) => one.raporlamadovizkuru);
  expect(rates(untouched.body)).toEqual(['40', '39']);
  // The lira is the company's own currency with the rate 1, which replaces both 40 and 39.
  const { body } = await saveStoredSlip(stored, lines, {}, { _key_sis_doviz_raporlama: LIRA });
  expect(rates(body)).toEqual(['1', '1']);
});

/** A line as its form hands it back, or what it says instead. */
async function addLine(fisTur: string, edits: Values, more: TestSetup = {}) {
  // Only serves to get an open slip, which the line's form needs as its parent. `more` applies to
  // the line's form alone, and its `replies` replace the default ones instead of adding to them.
  const { open } = await saveInTest(BankSlipForm.def, { mod: 'New', parameters: { fisTur } }, defaultSetup);
  const opening = { parentForm: open.form!, linesField: 'm_kalemler', mod: 'New' as const, title: '' };
  return lineScreen(BankSlipLineForm.line, edits, { ...defaultSetup, ...more })(opening);
}

test('an incoming transfer has the bank account’s currency and rate, and the customer’s salesperson', async () => {
  // The customer's account is in dollars like the bank account, so both sides get 250. In lira
  // that is 250 × 40 = 10000.
  const customer = { _key: 9, carikartkodu: 'C9', _key_sis_doviz: DOLLAR, _key_scf_satiselemani: 3 };
  const edits = { _key_bcs_bankahesabi: account(2, DOLLAR), _key_scf_cari: customer, borc: '250' };
  // The kind is given by its displayed name here, elsewhere by its code `GEHVL`. The forms have to
  // understand both.
  const answer = await addLine('Gelen Havale (Banka)', edits, {
    parameters: { 'scf.satiselemani.islem.sec': 'E' },
    replies: { scf_satiselemani_getir: { kodu: 'S3', aciklama: 'Oğuz' } },
  });
  expect(answer?.values).toMatchObject({
    _key_sis_doviz: DOLLAR,
    dovizkuru: '40',
    borc_cari: '250',
    yerelborc: '10000.000',
    _key_sis_doviz_cari: DOLLAR,
    _key_scf_satiselemani: { kodu: 'S3' },
  });
  // `next` is what the following line starts with, so the salesperson needn't be chosen again.
  expect(answer?.next?.$account).toMatchObject({ _key_scf_satiselemani: { kodu: 'S3' } });
});

// The salesperson's record has a description too, "Oğuz". In none of the cases may it end up as
// the line's description.
test.each<[string, Values, Values, string]>([
  ['a typed description stays', { aciklama: 'Kira' }, {}, 'Kira'],
  [
    'a typed description isn’t replaced by the customer’s',
    { aciklama: 'Kira' },
    { aciklama: 'Nakliyeci' },
    'Kira',
  ],
  ['without a typed description it is the customer’s', {}, { aciklama: 'Nakliyeci' }, 'Nakliyeci'],
])('choosing a customer with a salesperson: %s', async (_, typed, more, aciklama) => {
  const customer = { _key: 9, carikartkodu: 'C9', _key_scf_satiselemani: 3, ...more };
  // The customer is the last edit, so a typed description is already there when the customer's own
  // could replace it.
  const edits = { ...typed, _key_bcs_bankahesabi: account(2), borc: '250', _key_scf_cari: customer };
  const answer = await addLine('Gelen Havale (Banka)', edits, {
    parameters: { 'scf.satiselemani.islem.sec': 'E' },
    replies: { scf_satiselemani_getir: { kodu: 'S3', aciklama: 'Oğuz' } },
  });
  expect(answer?.values).toMatchObject({ aciklama });
});

test('choosing another customer removes salesperson and description of the one before', async () => {
  const customer = (_key: number, person: number, aciklama = '') => ({
    _key,
    aciklama,
    _key_scf_satiselemani: person,
  });
  const carrier = customer(9, 3, 'Nakliyeci');
  const { line, form } = await openWithSlowRates(
    BankSlipForm.def,
    { mod: 'New', parameters: { fisTur: 'GEHVL' } },
    {
      ...defaultSetup,
      parameters: { 'scf.satiselemani.islem.sec': 'E' },
      replies: {
        ...defaultSetup.replies,
        // The server knows salesperson 3 only. For any other key the answer stays unknown, as if
        // the connection had failed.
        scf_satiselemani_getir: ({ key }: Values) => (key === 3 ? { kodu: 'S3' } : { state: 'unknown' }),
      },
    },
  );
  // Adds a line in which the given customers are chosen one after the other, and returns the
  // salesperson's key and the description that remain.
  const books = async (...customers: Values[]) => {
    const chosen = customers.map((one): [string, Values] => ['_key_scf_cari', one]);
    const steps: Steps = [['_key_bcs_bankahesabi', account(2)], ['borc', '250'], ...chosen];
    await line(BankSlipLineForm.line, 'm_kalemler', undefined, ...steps);
    // All calls add to the same slip, so the line just entered is the last one.
    const { _key_scf_satiselemani: person, aciklama } = form.lines('m_kalemler').at(-1)!;
    return [person?._key, aciklama || ''];
  };
  expect(await books(carrier)).toEqual(['3', 'Nakliyeci']);
  // This customer has no salesperson. The one remembered from the line before must not stay
  // either.
  expect(await books(customer(8, 0))).toEqual([undefined, '']);
  expect(await books(carrier, customer(8, 0))).toEqual([undefined, '']);
  // Nobody could tell his name.
  expect(await books(carrier, customer(7, 5))).toEqual(['5', '']);
});

// Each kind wants its own amounts: a plain slip or a transfer between own accounts has one side
// per line, an incoming transfer needs `borc` and a customer, an outgoing one `alacak`. Negative
// amounts and keys of 0 don't count, and a line of an exchange difference is never complete here.
test.each<[BankSlip['turu'], Values, boolean]>([
  ['BNK', { borc: '5' }, true],
  ['VRM', { borc: '100', alacak: '100' }, false],
  ['ACLS', { alacak: '-5' }, false],
  ['BNK', { borc: '5', _key_bcs_bankahesabi: { _key: 0 } }, false],
  ['GEHVL', { borc: '5', _key_scf_cari: { _key: 9 } }, true],
  ['GEHVL', { borc: '5', _key_scf_cari: { _key: 0, carikartkodu: '' } }, false],
  ['GOHVL', { borc: '5', _key_scf_cari: { _key: 9 } }, false],
  ['KF', { borc: '5' }, false],
])('%s: %j is complete: %s', (code, edits, expected) => {
  expect(isLineComplete(code, line(0, edits))).toBe(expected);
});

// In a plain slip the amount typed last wins, but a typed 0 leaves the other side alone. In
// transfers within one currency, the bank's and the customer's amounts follow each other in both
// directions.
test.each<[string, Values, Values]>([
  ['BNK', { alacak: '7', borc: '50' }, { borc: '50', alacak: '0.00' }],
  ['BNK', { borc: '50', alacak: '0' }, { borc: '50', alacak: '0' }],
  ['GOHVL', { _key_scf_cari: { _key: 9 }, alacak: '50' }, { alacak: '50', alacak_cari: '50' }],
  ['GEHVL', { _key_scf_cari: { _key: 9 }, borc_cari: '50' }, { borc: '50', borc_cari: '50' }],
])('a new line of a %s slip with %j', async (kind, edits, expected) => {
  const answer = await addLine(kind, { _key_bcs_bankahesabi: account(1), ...edits });
  expect(answer?.values).toMatchObject(expected);
});

const LINES = 'm_kalemler';
/**
 * Keeps what is saved to it for the rest of the file, so later tests also see the slips of earlier
 * ones.
 */
const demo = createDemoCompany();
/**
 * A string, because a JavaScript number of this size would lose its last digits.
 */
const LIRA_KEY = '9223365439785136625';
const dollarAccount = () => demo.findRow('bcs_bankahesabi', 'hesapkodu', 'B03');
/**
 * Picks a customer by the position in the company's list. The tests rely on 1 having an account in
 * lira and 7 one in dollars.
 */
const customer = (at: number) => demo.fetchResult('scf_carikart_listele', { limit: 50 })[at];
/**
 * No rate comes by itself in such a slip: the test decides with a `rate` step when it arrives.
 */
const openSlip = (fisTur: string, more: Values = {}) =>
  openWithSlowRates(
    BankSlipForm.def,
    { mod: 'New', parameters: { fisTur }, ...more },
    { server: demo.callServer, defaults: { currency: LIRA_KEY, today: today() } },
  );
/**
 * Not a field that is filled in, but the moment at which the server's rate for the dollar becomes
 * known.
 */
const dollarRateArrives: [string, any] = ['rate', [DOLLAR, '41.2498']];

/** What the customer's account says of a slip. */
const findAccountMovement = (fisno: string, key: unknown): Values =>
  demo
    .fetchResult('scf_carikart_hareket_listele', { params: { _key: key } })
    .find((row: Values) => row.fisno === fisno);

// Whatever the order, the customer must be credited with the amount in his own currency. An amount
// that the user typed is kept: 41000 stays, although 1000 × 41.2498 is 41249.80. Only an amount
// that wasn't typed is calculated, as in the last case: 6400 / 41.2498 = 155.15 dollars.
test.each<[string, Steps, Values, string]>([
  [
    'the rate arrives after the amount',
    [['borc', '1000'], dollarRateArrives],
    { borc: '1000', borc_cari: '41249.800' },
    '41249.80',
  ],
  [
    'both amounts before the rate arrives',
    [['borc', '1000'], ['borc_cari', '41000'], dollarRateArrives],
    { borc: '1000', borc_cari: '41000' },
    '41000.00',
  ],
  [
    'amounts after the rate has arrived, then another rate',
    [dollarRateArrives, ['borc', '1000'], ['borc_cari', '41000'], ['dovizkuru', '41']],
    { borc: '1000', borc_cari: '41000' },
    '41000.00',
  ],
  [
    'only the lira are entered',
    [['borc_cari', '6400'], dollarRateArrives],
    { borc: '155.150', borc_cari: '6400' },
    '6400.00',
  ],
])('transfer in dollars from a customer in lira: %s', async (name, steps, expected, credited) => {
  const { form, line, save, open, act } = await openSlip('GEHVL');
  // The first twelve characters differ in all four cases, so they serve as the slip's number and
  // lead to its movement later.
  await act(['fisno', name.slice(0, 12)]);
  const from = customer(1);
  const picked: Steps = [
    ['_key_bcs_bankahesabi', dollarAccount()],
    ['_key_scf_cari', from],
  ];
  await line(BankSlipLineForm.line, LINES, undefined, ...picked, ...steps);
  expect(form.lines(LINES)).toMatchObject([expected]);
  // The reporting currency is dollars too: its rate was on its way when the line was entered.
  expect((await save())?.m_kalemler).toMatchObject([{ raporlamadovizkuru: '41.2498' }]);
  expect(open.problem.get()).toBe('');
  // Read from the customer's account on the server: what is `borc` for the bank is `alacak` there.
  // Converted to a number first, so that the count of decimals doesn't matter.
  expect(Number(findAccountMovement(name.slice(0, 12), from._key).alacak).toFixed(2)).toBe(credited);
});

test('a line that is open while the rate of another date arrives gets that rate', async () => {
  const { form, line, act } = await openSlip('GEHVL');
  await line(
    BankSlipLineForm.line,
    LINES,
    undefined,
    ['_key_bcs_bankahesabi', dollarAccount()],
    ['_key_scf_cari', customer(1)],
    ['borc', '1000'],
    dollarRateArrives,
  );
  // The line above was calculated with 41.2498. The rate for the new date hasn't arrived when the
  // line is opened again.
  await act(['tarih', '2026-02-02']);
  // Both rates come in while the line is open, and the amount is typed after them: 2000 × 40 =
  // 80000 lira. The lira's rate is needed because the customer's account is in lira.
  await line(
    BankSlipLineForm.line,
    LINES,
    0,
    ['rate', [DOLLAR, '40']],
    ['rate', [LIRA_KEY, '1']],
    ['borc', '2000'],
  );
  // The reports count in dollars, too.
  expect(form.values.raporlamadovizkuru).toBe('40');
  expect(form.lines(LINES)).toMatchObject([
    { dovizkuru: '40', raporlamadovizkuru: '40', borc_cari: '80000.000', yerelborc: '80000.000' },
  ]);
});

// Declining keeps all rates. Accepting brings the 39 of the new date, except for a reporting rate
// that the user typed: his 42 stays on the slip and in the line, while the line's exchange rate
// still becomes 39.
test.each([
  ['Vazgeç', {}, '40', '40'],
  ['Tamam', {}, '39', '39'],
  ['Tamam', { raporlamadovizkuru: '42' }, '42', '39'],
])(
  'after another date was chosen, the user is asked about its rates: %s, %j',
  async (answer, typed, reports, rate) => {
    // A key with a date is the rate on that day, one without it the rate on other days.
    const rates = { [DOLLAR]: '40', [`${DOLLAR} 2026-02-01`]: '39' };
    const slip = { ...stored, tarih: '2026-03-01', _key_sis_doviz_raporlama: { _key: DOLLAR } };
    const m_kalemler = [line(1, { borc: '5', _key_sis_doviz: { _key: DOLLAR }, dovizkuru: '40' })];
    // The question about saving is answered with "Vazgeç", so that the form stays open for the
    // change of date below.
    const { open } = await saveInTest(
      BankSlipForm.def,
      { mod: 'Modify', data: stored, parameters: { fisTur: 'BNK' } },
      {
        rates,
        answers: { 'Döviz Kur Değişikliği!': answer, Kaydet: 'Vazgeç' },
        replies: { ...defaultSetup.replies, bcs_banka_fisi_getir: { ...slip, turu: 'BNK', m_kalemler } },
      },
      typed,
    );
    open.form!.setAsUser('tarih', '2026-02-01');
    // The rates and the question about them come asynchronously, so the values are settled only
    // after this.
    await open.form!.waitForRules();
    expect(open.form!.values.raporlamadovizkuru).toBe(reports);
    expect(open.form!.lines(LINES)).toMatchObject([{ dovizkuru: rate, raporlamadovizkuru: reports }]);
  },
);

test('a corrected transfer is found on the server after a lost answer, and isn’t sent twice', async () => {
  const from = customer(1);
  const added = await openSlip('GEHVL');
  await added.act(['fisno', 'LOST']);
  const picked: Steps = [
    ['_key_bcs_bankahesabi', dollarAccount()],
    ['_key_scf_cari', from],
  ];
  await added.line(BankSlipLineForm.line, LINES, undefined, ...picked, ['borc', '1000'], dollarRateArrives);
  await added.save();
  const row = demo.findRow('bcs_banka_fisi', 'fisno', 'LOST');
  let sent = 0;
  // Stores the corrected slip in the demo company but hides the success, as if the connection
  // broke after the server had done its work.
  const server: TestSetup['server'] = (method, args) => {
    const answer = demo.callServer(method, args);
    if (method !== 'bcs_banka_fisi_guncelle') return answer;
    sent++;
    return { state: 'unknown' };
  };
  // The 0 is added because a row that doesn't tell about cheque slips would open the form locked.
  const data = { ...row, _key_bcs_cs_bordro: 0 };
  const { line, save, open, act } = await openWithSlowRates(
    BankSlipForm.def,
    { mod: 'Modify', data, parameters: { fisTur: 'GEHVL' } },
    { server, defaults: { currency: LIRA_KEY, today: today() } },
  );
  await line(BankSlipLineForm.line, LINES, 0, ['rate', [LIRA_KEY, '1']], ['borc', '2000']);
  // The dollar's rate arrives only after the line was closed, so the slip has to bring it into the
  // line.
  await act(['rate', [DOLLAR, '41.2498']]);
  await save();
  // One call without a problem shows that the form looked the slip up and took it as saved,
  // instead of sending it again.
  expect([sent, open.problem.get()]).toEqual([1, '']);
});

test('if the user keeps his amount of a transfer instead of a colleague’s, the amount in lira is his, too', async () => {
  const added = await openSlip('GEHVL');
  await added.act(['fisno', 'BOTH']);
  const lira = demo.findRow('bcs_bankahesabi', 'hesapkodu', 'B01');
  const picked: Steps = [
    ['_key_bcs_bankahesabi', lira],
    ['_key_scf_cari', customer(1)],
  ];
  await added.line(BankSlipLineForm.line, LINES, undefined, ...picked, ['borc', '1000'], dollarRateArrives, [
    'rate',
    [LIRA_KEY, '1'],
  ]);
  await added.save();
  const row = demo.findRow('bcs_banka_fisi', 'fisno', 'BOTH');
  // The prepared answer keeps the user's version when the form says that the slip was changed in
  // the meantime.
  const { line, save } = await openWithSlowRates(
    BankSlipForm.def,
    { mod: 'Modify', data: { ...row, _key_bcs_cs_bordro: 0 }, parameters: { fisTur: 'GEHVL' } },
    {
      server: demo.callServer,
      defaults: { currency: LIRA_KEY, today: today() },
      answers: { 'Bu Arada Değişmiş': 'Benimki Kalsın' },
    },
  );
  // The user only changes the customer. The new account is in dollars, so its amount becomes 1000
  // / 41.2498 = 24.24.
  await line(
    BankSlipLineForm.line,
    LINES,
    0,
    ['_key_scf_cari', customer(7)],
    ['rate', [LIRA_KEY, '1']],
    dollarRateArrives,
  );
  const read = (): Values[] => demo.fetchResult('bcs_banka_fisi_getir', { key: row._key }).m_kalemler;
  const more = { borc: '1500', borc_cari: '1500', yerelborc: '1500' };
  const m_kalemler = read().map(one => ({ ...one, ...more }));
  // The colleague saves while the user's form is still open, so the two versions meet at the
  // `save` below.
  demo.callAsColleague('bcs_banka_fisi_guncelle', { kart: { _key: row._key, m_kalemler } }, 'demo');
  await save();
  const [after] = read();
  // The user never typed the amount in lira himself. If it were treated as untouched, the
  // colleague's 1500 would stand beside the user's 1000.
  expect(Object.keys(more).map(name => Number(after![name]))).toEqual([1000, 24.24, 1000]);
});

// The name of an outgoing transfer already tells the direction. That of a plain slip doesn't, so
// its amount is marked with "(A)".
test.each([
  ['GOHVL', [': 5,00', 'Gönderilen Havale']],
  ['BNK', [': 5,00 (A)', 'Banka Fişi']],
])('the question before a save says whether the money comes or goes: %s', async (turu, said) => {
  const { open } = await saveStoredSlip({ ...stored, turu }, [line(1, { alacak: '5' })]);
  expect(await ruleConfirmationTexts(BankSlipForm.def.confirmationRules, open.form!)).toEqual(said);
});

test('a transfer entered from a hotel stay warns that it isn’t on the guest’s bill, and its draft is offered anywhere', async () => {
  // Opens a new slip as a fresh visit with services of its own, so that questions are counted for
  // each visit alone. With a name, the slip is opened from a guest's stay.
  const visit = async (adi?: string) => {
    const app = createTestServices(defaultSetup);
    const parameters = { fisTur: 'GEHVL', ...(adi && { folyo: { adi } }) };
    const open = new OpenForm(BankSlipForm.def, { mod: 'New', parameters }, app, () => {});
    await open.load();
    return {
      open,
      io: app,
      said: await ruleConfirmationTexts(BankSlipForm.def.confirmationRules, open.form!),
    };
  };
  const { open, said } = await visit('A09 · S/Y Calypso');
  expect(said).toEqual(['A09 · S/Y Calypso folyosuna işlenmez']);
  open.form!.setAsUser('aciklama', 'Ocak');
  const { session_id } = data;
  // The session is missing only while the screen closes. It is put back at once, because `data` is
  // shared with the steps that follow.
  data.session_id = '';
  open.onScreenClosed('');
  data.session_id = session_id;
  // Opened without a stay, the form asks one question and then has the description again. The
  // warning is gone, because it depends on where the slip was opened and isn't part of the draft.
  const later = await visit();
  expect([later.io.questionTexts.length, later.open.form!.values.aciklama, later.said]).toEqual([
    1,
    'Ocak',
    [],
  ]);
  await later.open.leave();
});
