/*
 * Opens the exchange form, plays the edits of a user and compares what is saved or shown
 * afterwards. The first tests use a small template with fixed replies and rates. Most of the later
 * ones run against a demo company, where a rate arrives as a step of its own, so that it can come
 * before or after what is typed. That company is created once, so a row saved by one test is still
 * there for the next.
 */
import { data } from '@/core/data';
import { field, page } from '@/framework/form/template';
import { openWithSlowRates, type Steps, saveInTest, type TestSetup } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { ExchangeForm } from './exchangeForm';

const [LIRA, DOLLAR, EURO] = [1, 1835, 1837];
const names = ['tutari', 'tutari2', 'dovizkuru', 'dovizkuru2'];
/**
 * The currencies of both sides come in as defaults of the template, so a test can start with them
 * chosen without counting them among the user's edits.
 */
const template = (incoming: number, outgoing: number) => [
  page('İşlem', [
    ...names.map(name => field(`scf_doviz_islem.${name}`, name, 'numeric')),
    field('scf_doviz_islem._key_sis_doviz', 'Alınan', 'combo', { default: incoming }),
    field('scf_doviz_islem._key_sis_doviz2', 'Verilen', 'combo', { default: outgoing }),
    field('scf_doviz_islem._key_scf_kasa', 'Kasa', 'lookup'),
    field('scf_doviz_islem._key_scf_carikart', 'Cari', 'lookup'),
    field('scf_doviz_islem.tarih', 'Tarih', 'date'),
    field('scf_doviz_islem.fisno', 'Fiş No', 'text'),
  ]),
];
const cashBoxAndAccount = { _key_scf_kasa: { _key: 3 }, _key_scf_carikart: { _key: 8 } };

/**
 * `more` is spread last and replaces whole entries: a test that passes its own `replies` or
 * `rates` loses the ones given here. The edits likewise come after the cash box and the account,
 * which are required for saving.
 */
async function saveExchange(incoming: number, outgoing: number, edits: Values, more: TestSetup = {}) {
  const around = {
    replies: { sis_dinamik_ekran_getir: template(incoming, outgoing), scf_doviz_islem_ekle: 'Eklendi' },
    rates: { [DOLLAR]: '40', [EURO]: '50' },
    ...more,
  };
  return saveInTest(ExchangeForm.def, { mod: 'New' }, around, { ...cashBoxAndAccount, ...edits });
}

// The amounts are compared as text, so decimals count: a computed one has three, a typed one stays
// as it was entered. For dollars against euros, 100 × 40 / 50 gives 80.000. In the last case 4000
// lira first make 100 dollars; once euros are chosen, the lira stay and 4000 / 50 gives 80.000.
test.each<[string, number, number, Values, Values]>([
  [
    'dollars bought',
    DOLLAR,
    LIRA,
    { tutari: '100' },
    { dovizkuru: '40', tutari2: '4000.000', dovizkuru2: '1' },
  ],
  ['dollars sold, lira entered', LIRA, DOLLAR, { tutari: '4000' }, { tutari2: '100.000', dovizkuru2: '40' }],
  [
    'dollars sold, dollars entered',
    LIRA,
    DOLLAR,
    { tutari2: '100' },
    { tutari: '4000.000', dovizkuru2: '40' },
  ],
  ['dollars for euros', DOLLAR, EURO, { tutari: '100' }, { tutari2: '80.000', dovizkuru2: '50' }],
  [
    'another currency is given, worth the same',
    LIRA,
    DOLLAR,
    { tutari: '4000', _key_sis_doviz2: EURO },
    { tutari: '4000', tutari2: '80.000', dovizkuru2: '50' },
  ],
])('%s', async (_, incoming, outgoing, edits, expected) => {
  expect((await saveExchange(incoming, outgoing, edits)).body).toMatchObject(expected);
});

test('another date changes the rate of the foreign currency, and saving needs the right', async () => {
  // Without rights the save is refused and there is no body, but the form stays open and is used
  // further below.
  const { open, app, body } = await saveExchange(LIRA, DOLLAR, { tutari: '4000' }, { rights: [] });
  expect(body).toBeUndefined();
  // A new exchange asks for the right to add cash slips, not for the one to view them.
  expect(open.problem.get()).toContain('scf.scf3100.02');
  // Replaced only after the form has looked up its first rate of 40, so the new rate can come only
  // from the change of date.
  app.fetchRate = async () => '50';
  open.form!.setAsUser('tarih', '2026-02-01');
  // The rate is fetched asynchronously; without waiting, the values would still be those of the
  // old date. Then 4000 / 50 gives 80 dollars, and the typed lira stay.
  await open.form!.waitForRules();
  expect(open.form!.values).toMatchObject({
    dovizkuru: '1',
    dovizkuru2: '50',
    tutari: '4000',
    tutari2: '80.000',
  });
});

test('in a fiscal period that has ended, the date is its last day', async () => {
  const { donem_bitis_tarihi } = data;
  data.donem_bitis_tarihi = '2025-12-31';
  const { body } = await saveExchange(LIRA, DOLLAR, { tutari: '4000' });
  // `data` is shared by the tests, so the old value is put back before the comparison, which would
  // skip this line if it failed.
  data.donem_bitis_tarihi = donem_bitis_tarihi;
  expect(body).toMatchObject({ tarih: '2025-12-31' });
});

test('a copy doesn’t take the number of its source', async () => {
  const stored = {
    _key: 7,
    fisno: 'DV1',
    ...cashBoxAndAccount,
    tutari: '100',
    dovizkuru: '40',
    tutari2: '4000',
    dovizkuru2: '1',
  };
  // A copy is opened in mode `Modify` but saved through the reply for adding, as a new exchange.
  const { body } = await saveInTest(
    ExchangeForm.def,
    { mod: 'Modify', isDataCopy: true, data: { _key: 7 } },
    {
      replies: {
        sis_dinamik_ekran_getir: template(DOLLAR, LIRA),
        scf_doviz_islem_getir: stored,
        scf_doviz_islem_ekle: 'Eklendi',
      },
    },
  );
  // The stored amounts go into the copy unchanged, without being computed or rounded again.
  expect(body).toMatchObject({ tutari: '100', tutari2: '4000' });
  // The number may be missing or empty; both mean that it wasn't taken over.
  expect(body?.fisno ?? '').toBe('');
});

const demo = createDemoCompany();
/**
 * Kept as text, since a JavaScript number can't hold this many digits exactly.
 */
const LIRA_KEY = '9223365439785136625';
/**
 * The incoming currency comes first, then the outgoing one. Tests below pick single steps by
 * index: 0 is what is received, 1 is what is given.
 */
const chooseCurrencies = (from: unknown, to: unknown): Steps => [
  ['_key_sis_doviz', from],
  ['_key_sis_doviz2', to],
];
/**
 * This step answers the lookup of a rate; until it is played, the form has to do without the
 * dollar rate.
 */
const dollarRateArrives: [string, any] = ['rate', [DOLLAR, '41.2498']];
const euroRateArrives: [string, any] = ['rate', [EURO, '48.1']];
const enter = (name: string, value: string): [string, any] => [name, value];
/**
 * Seen from the user: whoever sells dollars receives lira, whoever buys them gives lira.
 */
const [sellDollars, buyDollars] = [chooseCurrencies(LIRA_KEY, DOLLAR), chooseCurrencies(DOLLAR, LIRA_KEY)];

test.each<[string, Steps, string]>([
  [
    'the amount, then the rate',
    [...buyDollars, enter('tutari', '100'), dollarRateArrives],
    '100 41.2498 4124.98 1',
  ],
  [
    'the lira, then the rate',
    [...buyDollars, enter('tutari2', '5000'), dollarRateArrives],
    '121.21 41.2498 5000 1',
  ],
  [
    'both amounts before the rate arrives: the rate is computed from them',
    [...buyDollars, enter('tutari', '100'), enter('tutari2', '4200'), dollarRateArrives],
    '100 42 4200 1',
  ],
  [
    'both amounts after the rate has arrived',
    [...buyDollars, dollarRateArrives, enter('tutari', '100'), enter('tutari2', '4200')],
    '100 42 4200 1',
  ],
  [
    'both amounts, then a rate: the lira are computed',
    [
      ...buyDollars,
      dollarRateArrives,
      enter('tutari', '100'),
      enter('tutari2', '4200'),
      enter('dovizkuru', '40'),
    ],
    '100 40 4000 1',
  ],
  [
    'a rate, then other lira for the same dollars',
    [
      ...buyDollars,
      dollarRateArrives,
      enter('tutari', '100'),
      enter('dovizkuru', '40'),
      enter('tutari2', '4200'),
    ],
    '100 42 4200 1',
  ],
  [
    'lira, a rate, then the dollars: the lira are computed',
    [
      ...sellDollars,
      dollarRateArrives,
      enter('tutari', '4200'),
      enter('dovizkuru2', '40'),
      enter('tutari2', '100'),
    ],
    '4000 1 100 40',
  ],
  [
    'an amount is corrected: the typed lira stay',
    [
      ...buyDollars,
      dollarRateArrives,
      enter('tutari', '1000'),
      enter('tutari2', '4100'),
      enter('tutari', '100'),
    ],
    '100 41 4100 1',
  ],
  [
    'dollars sold, both amounts typed: the rate is computed',
    [...sellDollars, dollarRateArrives, enter('tutari', '10000'), enter('tutari2', '240')],
    '10000 1 240 41.6666666667',
  ],
  [
    'also if the rate arrives last',
    [...sellDollars, enter('tutari', '10000'), enter('tutari2', '240'), dollarRateArrives],
    '10000 1 240 41.6666666667',
  ],
  [
    'dollars bought, both amounts typed: the rate is computed',
    [...buyDollars, dollarRateArrives, enter('tutari2', '10000'), enter('tutari', '240')],
    '240 41.6666666667 10000 1',
  ],
  [
    'two foreign amounts stay when both rates are typed after them',
    [
      ...chooseCurrencies(DOLLAR, EURO),
      euroRateArrives,
      dollarRateArrives,
      enter('tutari', '100'),
      enter('tutari2', '80'),
      enter('dovizkuru', '40'),
      enter('dovizkuru2', '48'),
    ],
    '100 38.4 80 48',
  ],
  [
    'dollars, then lira: the rate is computed',
    [...sellDollars, dollarRateArrives, enter('tutari2', '240'), enter('tutari', '10000')],
    '10000 1 240 41.6666666667',
  ],
  [
    'another rate: the lira are computed',
    [...buyDollars, dollarRateArrives, enter('tutari', '100'), enter('dovizkuru', '40')],
    '100 40 4000 1',
  ],
  ['lira, then the rate', [...sellDollars, enter('tutari', '4125'), dollarRateArrives], '4125 1 100 41.2498'],
  [
    'another date, which changes no typed amount',
    [
      ...sellDollars,
      dollarRateArrives,
      enter('tutari2', '100'),
      enter('tutari', '4000'),
      ['tarih', '2026-02-01'],
      ['rate', [DOLLAR, '39']],
    ],
    '4000 1 100 40',
  ],
  [
    'two foreign currencies, the rate of the first arrives last',
    [...chooseCurrencies(DOLLAR, EURO), enter('tutari', '100'), euroRateArrives, dollarRateArrives],
    '100 41.2498 85.76 48.1',
  ],
  [
    'two foreign currencies, both amounts typed',
    [
      ...chooseCurrencies(DOLLAR, EURO),
      euroRateArrives,
      enter('tutari', '100'),
      dollarRateArrives,
      enter('tutari2', '80'),
    ],
    '100 38.48 80 48.1',
  ],
  [
    'lira are given instead of dollars, after both amounts were typed',
    [
      ...chooseCurrencies(EURO, DOLLAR),
      euroRateArrives,
      dollarRateArrives,
      enter('tutari', '50'),
      enter('tutari2', '55'),
      ['_key_sis_doviz2', LIRA_KEY],
    ],
    '50 45.37478 2268.74 1',
  ],
  [
    'another currency is received',
    [...buyDollars, dollarRateArrives, enter('tutari', '100'), ['_key_sis_doviz', EURO], euroRateArrives],
    '100 48.1 4810 1',
  ],
])('both sides are worth the same: %s', async (fisno, steps, expected) => {
  const around = { server: demo.callServer, defaults: { currency: LIRA_KEY } };
  const { act, save, open } = await openWithSlowRates(ExchangeForm.def, { mod: 'New' }, around);
  const box = demo.findRow('scf_kasakart', 'kasakartkodu', 'K03');
  const [account] = demo.fetchResult('scf_carikart_listele', { limit: 1 });
  // The title of the case is saved as the number of the voucher, to find its row again below, so
  // titles must be unique. The dollar rate of 1 that arrives at the end must not show up in the
  // result of a case.
  await act(['_key_scf_kasa', box], ['_key_scf_carikart', account], ['fisno', fisno], ...steps, [
    'rate',
    [DOLLAR, '1'],
  ]);
  await save();
  // An empty problem shows that the save went through; otherwise the search below would have no
  // row to find.
  expect(open.problem.get()).toBe('');
  const stored = demo.findRow('scf_doviz_islem', 'fisno', fisno);
  const values = [stored.tutari, stored.dovizkuru, stored.tutari2, stored.dovizkuru2];
  // Turned into numbers first, so that trailing zeros of stored decimals make no difference.
  expect(values.map(Number).join(' ')).toBe(expected);
});

test('emptying one amount leaves the other', async () => {
  const around = { server: demo.callServer, defaults: { currency: LIRA_KEY } };
  const { act, form } = await openWithSlowRates(ExchangeForm.def, { mod: 'New' }, around);
  // The 24 is a slip that the user clears at once. The form must not refill the field from the
  // 10000 lira and the rate while he is about to type.
  await act(...sellDollars, dollarRateArrives, enter('tutari', '10000'), enter('tutari2', '24'), [
    'tutari2',
    null,
  ]);
  expect(form.values).toMatchObject({ tutari: '10000', tutari2: null });
  await act(enter('tutari2', '240'));
  // Now both amounts are typed again and the rate follows: 10000 / 240.
  expect(form.values).toMatchObject({ tutari: '10000', tutari2: '240', dovizkuru2: '41.6666666667' });
});

test('with euros as the main currency, typed amounts of euros and lira both stay', async () => {
  const around = { server: demo.callServer, defaults: { currency: EURO } };
  const { act, form } = await openWithSlowRates(ExchangeForm.def, { mod: 'New' }, around);
  // One lira in euros, so the rate is far below 1 and its decimals matter: 200 / 0.0209202121
  // gives 9560.13 lira.
  const lira: [string, any] = ['rate', [LIRA_KEY, '0.0209202121']];
  await act(...chooseCurrencies(EURO, LIRA_KEY), lira, enter('tutari', '200'));
  expect(form.values).toMatchObject({ tutari2: '9560.130' });
  // With both amounts typed, the rate of the lira follows, 200 / 9500, while the euro rate stays
  // at 1.
  await act(enter('tutari2', '9500'));
  expect(form.values).toMatchObject({
    tutari: '200',
    dovizkuru: '1',
    tutari2: '9500',
    dovizkuru2: '0.0210526316',
  });
});

test('emptying the lira leaves the rate: nothing can be saved until they are computed from other dollars', async () => {
  const around = { server: demo.callServer, defaults: { currency: LIRA_KEY } };
  const { act, form, open } = await openWithSlowRates(ExchangeForm.def, { mod: 'New' }, around);
  // The 240 dollars have already filled in the lira before the user empties them; the dollars and
  // the rate stay as they are.
  await act(...sellDollars, dollarRateArrives, enter('tutari2', '240'), ['tutari', null]);
  await open.save();
  // The emptied amount is required, so the save is refused with a message that names its field.
  expect(open.problem.get()).toContain('Alınan Tutar');
  await act(enter('tutari2', '300'));
  // Other dollars bring the lira back at the rate that was kept: 300 × 41.2498.
  expect(form.values).toMatchObject({ tutari: '12374.940', dovizkuru2: '41.2498' });
});

// Stored lira give way more easily than lira typed just now: 600 dollars keep the rate of 40 and
// make 24000 lira. If the lira themselves are corrected, the dollars stay and the rate becomes
// 20500 / 500, which is 41.
test.each<[string, string, string]>([
  ['tutari', '600', '600 40 24000 1'],
  ['tutari2', '20500', '500 41 20500 1'],
  ['dovizkuru', '42', '500 42 21000 1'],
])('a stored purchase of dollars is corrected by %s', async (name, value, expected) => {
  const stored = {
    _key: 7,
    ...cashBoxAndAccount,
    _key_sis_doviz: DOLLAR,
    _key_sis_doviz2: LIRA,
    fisno: 'DV1',
  };
  const amounts = { tutari: '500', dovizkuru: '40', tutari2: '20000', dovizkuru2: '1' };
  const { body } = await saveInTest(
    ExchangeForm.def,
    { mod: 'Modify', data: { _key: 7 } },
    {
      replies: {
        sis_dinamik_ekran_getir: template(DOLLAR, LIRA),
        scf_doviz_islem_getir: { ...stored, ...amounts },
        scf_doviz_islem_guncelle: 'Güncellendi',
      },
    },
    { [name]: value },
  );
  const { tutari, dovizkuru, tutari2, dovizkuru2 } = body!;
  expect([tutari, dovizkuru, tutari2, dovizkuru2].map(Number).join(' ')).toBe(expected);
});

// K03 is expected where dollars are on one of the sides, and K01 otherwise. In the last case the
// user picked K01 himself, and the currencies chosen afterwards don't replace it.
test.each<[string, Steps, string]>([
  ['no currency chosen', [], 'K01'],
  ['dollars are received', buyDollars, 'K03'],
  ['dollars are given', sellDollars, 'K03'],
  ['dollars are changed to lira', [...sellDollars, ['_key_sis_doviz2', LIRA_KEY]], 'K01'],
  [
    'the user has chosen another cash box',
    [['_key_scf_kasa', demo.findRow('scf_kasakart', 'kasakartkodu', 'K01')], ...sellDollars],
    'K01',
  ],
])('the branch’s only cash box for the foreign currency is chosen: %s', async (_, steps, box) => {
  data.ontanimli__key_scf_kasakart = demo.findRow('scf_kasakart', 'kasakartkodu', 'K01')._key;
  const around = { server: demo.callServer, defaults: { currency: LIRA_KEY } };
  const { act, form } = await openWithSlowRates(ExchangeForm.def, { mod: 'New' }, around);
  await act(...steps);
  expect(form.values._key_scf_kasa?.kasakartkodu).toBe(box);
});

const chooseCashBox = (code: string): Steps[number] => [
  '_key_scf_kasa',
  demo.findRow('scf_kasakart', 'kasakartkodu', code),
];
// The box decides only what the user has left open. K03 brings dollars in, but a received currency
// he chose before stays. If dollars are given, before or after the box is chosen, lira are
// received instead.
test.each<[string, Steps, string]>([
  ['it is received', [chooseCashBox('K03')], 'USD TL'],
  [
    'unless the user has chosen what is received',
    [buyDollars[1]!, ['_key_sis_doviz', EURO], chooseCashBox('K03')],
    'EUR TL',
  ],
  ['it is given, if the user chooses that afterwards', [chooseCashBox('K03'), sellDollars[1]!], 'TL USD'],
  ['or before', [sellDollars[1]!, chooseCashBox('K03')], 'TL USD'],
  ['a cash box in lira leaves the chosen dollars', [buyDollars[0]!, chooseCashBox('K01')], 'USD TL'],
])('the exchange gets the cash box’s currency: %s', async (_, steps, expected) => {
  const around = { server: demo.callServer, defaults: { currency: LIRA_KEY } };
  const { act, form } = await openWithSlowRates(ExchangeForm.def, { mod: 'New' }, around);
  await act(...steps);
  // The form holds only keys, so the names are looked up to keep the expected text readable.
  const sides = ['_key_sis_doviz', '_key_sis_doviz2'].map(
    name => demo.findRow('sis_doviz', '_key', form.values[name]).adi,
  );
  expect(sides.join(' ')).toBe(expected);
});

test('the description names the currency only once, with the amount', async () => {
  const around = { server: demo.callServer, defaults: { currency: LIRA_KEY } };
  const { act, form } = await openWithSlowRates(ExchangeForm.def, { mod: 'New' }, around);
  await act(['_key_sis_doviz', demo.findRow('sis_doviz', 'adi', 'EUR')], enter('tutari', '3000'));
  // The whole list is compared, so a separate entry for the currency would fail; the euro sign
  // beside the amount is enough.
  expect(form.descriptionTexts()).toEqual(['3 000,00 €']);
});
