import { data } from '@/core/data';
import { field, page } from '@/framework/form/template';
import { openWithSlowRates, type Steps, saveInTest, type TestSetup } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { company } from '../../../demo-server/testing.ts';
import { ExchangeForm } from './exchangeForm';

const [LIRA, DOLLAR, EURO] = [1, 1835, 1837];
const names = ['tutari', 'tutari2', 'dovizkuru', 'dovizkuru2'];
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
const parties = { _key_scf_kasa: { _key: 3 }, _key_scf_carikart: { _key: 8 } };

async function exchange(incoming: number, outgoing: number, edits: Values, more: TestSetup = {}) {
  const around = {
    replies: { sis_dinamik_ekran_getir: template(incoming, outgoing), scf_doviz_islem_ekle: 'Eklendi' },
    rates: { [DOLLAR]: '40', [EURO]: '50' },
    ...more,
  };
  return saveInTest(ExchangeForm.def, { mod: 'New' }, around, { ...parties, ...edits });
}

test.each<[string, number, number, Values, Values]>([
  [
    'dollars bought',
    DOLLAR,
    LIRA,
    { tutari: '100' },
    { dovizkuru: '40', tutari2: '4000.000', dovizkuru2: '1' },
  ],
  ['dollars sold, by the lira', LIRA, DOLLAR, { tutari: '4000' }, { tutari2: '100.000', dovizkuru2: '40' }],
  ['dollars sold, by the dollar', LIRA, DOLLAR, { tutari2: '100' }, { tutari: '4000.000', dovizkuru2: '40' }],
  ['dollars for euros', DOLLAR, EURO, { tutari: '100' }, { tutari2: '80.000', dovizkuru2: '50' }],
  [
    'another currency goes out at the same value',
    LIRA,
    DOLLAR,
    { tutari: '4000', _key_sis_doviz2: EURO },
    { tutari: '4000', tutari2: '80.000', dovizkuru2: '50' },
  ],
])('%s', async (_, incoming, outgoing, edits, expected) => {
  expect((await exchange(incoming, outgoing, edits)).body).toMatchObject(expected);
});

test('another day brings the rate of the foreign side, whichever that is', async () => {
  const { open, app, body } = await exchange(LIRA, DOLLAR, { tutari: '4000' }, { rights: [] });
  expect(body).toBeUndefined();
  expect(open.problem.get()).toContain('scf.scf3100.02');
  app.fetchRate = async () => '50';
  open.form!.setAsUser('tarih', '2026-02-01');
  await open.form!.waitForRules();
  expect(open.form!.values).toMatchObject({
    dovizkuru: '1',
    dovizkuru2: '50',
    tutari: '4000',
    tutari2: '80.000',
  });
});

test('in last year’s books it is of their last day', async () => {
  const { donem_bitis_tarihi } = data;
  data.donem_bitis_tarihi = '2025-12-31';
  const { body } = await exchange(LIRA, DOLLAR, { tutari: '4000' });
  data.donem_bitis_tarihi = donem_bitis_tarihi;
  expect(body).toMatchObject({ tarih: '2025-12-31' });
});

test('a copy doesn’t take the number of its source', async () => {
  const stored = {
    _key: 7,
    fisno: 'DV1',
    ...parties,
    tutari: '100',
    dovizkuru: '40',
    tutari2: '4000',
    dovizkuru2: '1',
  };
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
  expect(body).toMatchObject({ tutari: '100', tutari2: '4000' });
  expect(body?.fisno ?? '').toBe('');
});

const demo = company();
const LIRA_KEY = '9223365439785136625';
const currencies = (from: unknown, to: unknown): Steps => [
  ['_key_sis_doviz', from],
  ['_key_sis_doviz2', to],
];
const usd: [string, any] = ['rate', [DOLLAR, '41.2498']];
const euro: [string, any] = ['rate', [EURO, '48.1']];
const typed = (name: string, value: string): [string, any] => [name, value];
const [sold, bought] = [currencies(LIRA_KEY, DOLLAR), currencies(DOLLAR, LIRA_KEY)];

test.each<[string, Steps, string]>([
  ['the amount, then the rate', [...bought, typed('tutari', '100'), usd], '100 41.2498 4124.98 1'],
  ['the lira, then the rate', [...bought, typed('tutari2', '5000'), usd], '121.21 41.2498 5000 1'],
  [
    'both amounts while the rate is on its way: it follows from them',
    [...bought, typed('tutari', '100'), typed('tutari2', '4200'), usd],
    '100 42 4200 1',
  ],
  [
    'both amounts once it is there',
    [...bought, usd, typed('tutari', '100'), typed('tutari2', '4200')],
    '100 42 4200 1',
  ],
  [
    'then a rate: the dollars were counted, the lira follow',
    [...bought, usd, typed('tutari', '100'), typed('tutari2', '4200'), typed('dovizkuru', '40')],
    '100 40 4000 1',
  ],
  [
    'a rate, then other lira for the same dollars',
    [...bought, usd, typed('tutari', '100'), typed('dovizkuru', '40'), typed('tutari2', '4200')],
    '100 42 4200 1',
  ],
  [
    'lira, a rate, then the dollars that are wanted',
    [...sold, usd, typed('tutari', '4200'), typed('dovizkuru2', '40'), typed('tutari2', '100')],
    '4000 1 100 40',
  ],
  [
    'a miscounted amount is put right: the lira that were typed stay',
    [...bought, usd, typed('tutari', '1000'), typed('tutari2', '4100'), typed('tutari', '100')],
    '100 41 4100 1',
  ],
  [
    'dollars are sold for lira that were put down: both were counted',
    [...sold, usd, typed('tutari', '10000'), typed('tutari2', '240')],
    '10000 1 240 41.6666666667',
  ],
  [
    'also when the rate comes late',
    [...sold, typed('tutari', '10000'), typed('tutari2', '240'), usd],
    '10000 1 240 41.6666666667',
  ],
  [
    'and when they are bought',
    [...bought, usd, typed('tutari2', '10000'), typed('tutari', '240')],
    '240 41.6666666667 10000 1',
  ],
  [
    'two foreign ones stay, whichever rates are typed after them',
    [
      ...currencies(DOLLAR, EURO),
      euro,
      usd,
      typed('tutari', '100'),
      typed('tutari2', '80'),
      typed('dovizkuru', '40'),
      typed('dovizkuru2', '48'),
    ],
    '100 38.4 80 48',
  ],
  [
    'lira typed for the dollars set their rate',
    [...sold, usd, typed('tutari2', '240'), typed('tutari', '10000')],
    '10000 1 240 41.6666666667',
  ],
  ['another rate', [...bought, usd, typed('tutari', '100'), typed('dovizkuru', '40')], '100 40 4000 1'],
  ['lira first', [...sold, typed('tutari', '4125'), usd], '4125 1 100 41.2498'],
  [
    'another day, which moves no typed amount',
    [
      ...sold,
      usd,
      typed('tutari2', '100'),
      typed('tutari', '4000'),
      ['tarih', '2026-02-01'],
      ['rate', [DOLLAR, '39']],
    ],
    '4000 1 100 40',
  ],
  [
    'two foreign ones, the first rate last',
    [...currencies(DOLLAR, EURO), typed('tutari', '100'), euro, usd],
    '100 41.2498 85.76 48.1',
  ],
  [
    'two foreign ones agreed',
    [...currencies(DOLLAR, EURO), euro, typed('tutari', '100'), usd, typed('tutari2', '80')],
    '100 38.48 80 48.1',
  ],
  [
    'lira go out instead of the dollars that were agreed on',
    [
      ...currencies(EURO, DOLLAR),
      euro,
      usd,
      typed('tutari', '50'),
      typed('tutari2', '55'),
      ['_key_sis_doviz2', LIRA_KEY],
    ],
    '50 45.37478 2268.74 1',
  ],
  [
    'another currency comes in',
    [...bought, usd, typed('tutari', '100'), ['_key_sis_doviz', EURO], euro],
    '100 48.1 4810 1',
  ],
])('never out of balance: %s', async (fisno, steps, expected) => {
  const around = { server: demo.send, defaults: { currency: LIRA_KEY } };
  const { act, save, open } = await openWithSlowRates(ExchangeForm.def, { mod: 'New' }, around);
  const box = demo.find('scf_kasakart', 'kasakartkodu', 'K03');
  const [account] = demo.result('scf_carikart_listele', { limit: 1 });
  await act(['_key_scf_kasa', box], ['_key_scf_carikart', account], ['fisno', fisno], ...steps, [
    'rate',
    [DOLLAR, '1'],
  ]);
  await save();
  expect(open.problem.get()).toBe('');
  const stored = demo.find('scf_doviz_islem', 'fisno', fisno);
  const values = [stored.tutari, stored.dovizkuru, stored.tutari2, stored.dovizkuru2];
  expect(values.map(Number).join(' ')).toBe(expected);
});

test('an amount can be cleared, and the one that was typed beside it stays', async () => {
  const around = { server: demo.send, defaults: { currency: LIRA_KEY } };
  const { act, form } = await openWithSlowRates(ExchangeForm.def, { mod: 'New' }, around);
  await act(...sold, usd, typed('tutari', '10000'), typed('tutari2', '24'), ['tutari2', null]);
  expect(form.values).toMatchObject({ tutari: '10000', tutari2: null });
  await act(typed('tutari2', '240'));
  expect(form.values).toMatchObject({ tutari: '10000', tutari2: '240', dovizkuru2: '41.6666666667' });
});

test('a hotel keeps its books in euros: it gives a round sum of lira for those of a guest, and both stay', async () => {
  const around = { server: demo.send, defaults: { currency: EURO } };
  const { act, form } = await openWithSlowRates(ExchangeForm.def, { mod: 'New' }, around);
  const lira: [string, any] = ['rate', [LIRA_KEY, '0.0209202121']];
  await act(...currencies(EURO, LIRA_KEY), lira, typed('tutari', '200'));
  expect(form.values).toMatchObject({ tutari2: '9560.130' });
  await act(typed('tutari2', '9500'));
  expect(form.values).toMatchObject({
    tutari: '200',
    dovizkuru: '1',
    tutari2: '9500',
    dovizkuru2: '0.0210526316',
  });
});

test('lira that are cleared leave the rate alone: they follow from the next dollars, and nothing is stored before', async () => {
  const around = { server: demo.send, defaults: { currency: LIRA_KEY } };
  const { act, form, open } = await openWithSlowRates(ExchangeForm.def, { mod: 'New' }, around);
  await act(...sold, usd, typed('tutari2', '240'), ['tutari', null]);
  await open.save();
  expect(open.problem.get()).toContain('Alınan Tutar');
  await act(typed('tutari2', '300'));
  expect(form.values).toMatchObject({ tutari: '12374.940', dovizkuru2: '41.2498' });
});

test.each<[string, string, string]>([
  ['tutari', '600', '600 40 24000 1'],
  ['tutari2', '20500', '500 41 20500 1'],
  ['dovizkuru', '42', '500 42 21000 1'],
])('dollars that were bought are put right by %s', async (name, value, expected) => {
  const stored = { _key: 7, ...parties, _key_sis_doviz: DOLLAR, _key_sis_doviz2: LIRA, fisno: 'DV1' };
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

test.each<[string, Steps, string]>([
  ['before any money is named', [], 'K01'],
  ['dollars come in', bought, 'K03'],
  ['dollars go out', sold, 'K03'],
  ['they turn out to be lira', [...sold, ['_key_sis_doviz2', LIRA_KEY]], 'K01'],
  [
    'somebody has chosen another box',
    [['_key_scf_kasa', demo.find('scf_kasakart', 'kasakartkodu', 'K01')], ...sold],
    'K01',
  ],
])('the money is in the only drawer that the branch has for it: %s', async (_, steps, box) => {
  data.ontanimli__key_scf_kasakart = demo.find('scf_kasakart', 'kasakartkodu', 'K01')._key;
  const around = { server: demo.send, defaults: { currency: LIRA_KEY } };
  const { act, form } = await openWithSlowRates(ExchangeForm.def, { mod: 'New' }, around);
  await act(...steps);
  expect(form.values._key_scf_kasa?.kasakartkodu).toBe(box);
});

const drawer = (code: string): Steps[number] => [
  '_key_scf_kasa',
  demo.find('scf_kasakart', 'kasakartkodu', code),
];
test.each<[string, Steps, string]>([
  ['it comes in', [drawer('K03')], 'USD TL'],
  ['unless somebody has chosen what does', [bought[1]!, ['_key_sis_doviz', EURO], drawer('K03')], 'EUR TL'],
  ['it goes out where that is chosen afterwards', [drawer('K03'), sold[1]!], 'TL USD'],
  ['or before', [sold[1]!, drawer('K03')], 'TL USD'],
  ['a drawer of lira leaves the dollars that were chosen', [bought[0]!, drawer('K01')], 'USD TL'],
])('a drawer brings its currency: %s', async (_, steps, expected) => {
  const around = { server: demo.send, defaults: { currency: LIRA_KEY } };
  const { act, form } = await openWithSlowRates(ExchangeForm.def, { mod: 'New' }, around);
  await act(...steps);
  const sides = ['_key_sis_doviz', '_key_sis_doviz2'].map(
    name => demo.find('sis_doviz', '_key', form.values[name]).adi,
  );
  expect(sides.join(' ')).toBe(expected);
});

test('an amount that names its currency is enough: nobody reads EUR beside its €', async () => {
  const around = { server: demo.send, defaults: { currency: LIRA_KEY } };
  const { act, form } = await openWithSlowRates(ExchangeForm.def, { mod: 'New' }, around);
  await act(['_key_sis_doviz', demo.find('sis_doviz', 'adi', 'EUR')], typed('tutari', '3000'));
  expect(form.descriptionTexts()).toEqual(['3 000,00 €']);
});
