import { data } from '@/core/data';
import { field, page } from '@/framework/form/template';
import { openWithSlowRates, type Steps, saveInTest, type TestSetup } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { recordConfirmationTexts } from '@/framework/question/testing';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { CashSlipForm } from './cashSlipForm';

const [LIRA, DOLLAR, EURO] = [1, 1835, 1837];
const createField = (kind: string) => (name: string) =>
  field(`scf_kasaislemleri.${name}`, name, kind, name === '_key_sis_doviz' ? { default: LIRA } : {});
const template = [
  page('Fiş', [
    ...['turu', 'fisno', 'belgeno', 'aciklama', 'kdvdurum', 'tevkifatorani', 'saat'].map(createField('text')),
    ...['_key_scf_kasa', '_key_scf_carikart', '_key_scf_hizmetkart'].map(createField('lookup')),
    ...['_key_sis_doviz', '_key_sis_doviz_cari', '_key_sis_sube'].map(createField('combo')),
    ...'borc alacak borc_cari dovizkuru matrah kdvoran kdvtutari stopajorani ovtutari'
      .split(' ')
      .map(createField('numeric')),
    createField('date')('tarih'),
  ]),
];
const defaultSetup: TestSetup = {
  replies: {
    sis_dinamik_ekran_getir: template,
    scf_kasakart_getir: { kasakartkodu: 'K01', adi: 'Merkez Kasa', _key_sis_sube: { _key: 9 } },
    scf_kasaislemleri_ekle: 'Eklendi',
  },
  rates: { [DOLLAR]: '40.5' },
  parameters: {
    'sis.ondalik.para': '',
    'scf.kasafisi.giderfisi_ontanimlikdv_orani': '20',
    'scf.belgeno.kasafisi': 'H',
  },
};
const saveNewSlip = (parameters: Values, edits: Values, more: TestSetup = {}) =>
  saveInTest(CashSlipForm.def, { mod: 'New', parameters }, { ...defaultSetup, ...more }, edits);

type Find = ReturnType<typeof createDemoCompany>['findRow'];

beforeEach(() => {
  data.ontanimli__key_scf_kasakart = 4142;
  data.dovizKurList = [{ _key: DOLLAR, adi: 'USD' }];
  data.anadovizadi = 'TL';
});
const customer = { _key: 77, unvan: 'Işık Market', _key_sis_doviz: LIRA, note: 'Kapıda öder' };

test.each<[string, string, (find: Find) => Values, string[]]>([
  [
    'bank account, amount and cash box of a deposit',
    'YAT',
    find => ({
      _key_scf_kasa: find('scf_kasakart', 'kasakartkodu', 'K01'),
      _key_bcs_bankahesabi: find('bcs_bankahesabi', 'hesapkodu', 'B03'),
      alacak: '100',
    }),
    ['Dolar Hesabı', 'Fiş Türü: Bankaya Yatırılan', 'Tutar: 100,00 $', 'Merkez Kasa'],
  ],
  [
    'both amounts, if lira go to a dollar account',
    'YAT',
    find => ({
      _key_scf_kasa: find('scf_kasakart', 'kasakartkodu', 'K01'),
      _key_bcs_bankahesabi: find('bcs_bankahesabi', 'hesapkodu', 'B03'),
      _key_sis_doviz: LIRA_KEY,
      alacak: '4000',
      alacak_cari: '100',
    }),
    ['Dolar Hesabı', 'Tutar: 4 000,00 TL', 'Tutar (Banka): 100,00 $'],
  ],
  [
    'both amounts, if an account in lira is paid in dollars',
    'ODM',
    find => ({
      _key_scf_kasa: find('scf_kasakart', 'kasakartkodu', 'K03'),
      _key_scf_carikart: find('scf_carikart', 'carikartkodu', '120.001'),
      alacak: '100',
      alacak_cari: '4000',
    }),
    ['Fiş Türü: Cari Hesap Ödeme', 'Tutar: 100,00 $', 'Tutar (Cari): 4 000,00 TL', 'Dolar Kasası'],
  ],
])('the question before a save names %s', async (_, fisTuru, edits, facts) => {
  const { findRow, callServer: server } = createDemoCompany();
  const props = { mod: 'New', parameters: { fisTuru } };
  const { open } = await saveInTest(CashSlipForm.def, props, { server }, edits(findRow));
  expect(await recordConfirmationTexts(open)).toEqual(expect.arrayContaining(facts));
});

test('a collection in dollars from an account in lira goes to the user’s own cash box', async () => {
  const { body, closed, open } = await saveNewSlip(
    { fisTuru: 'TAH', cariData: customer, fromDagitim: true },
    { _key_sis_doviz: DOLLAR, borc: '100' },
  );
  expect(closed).toBeTruthy();
  expect(open.form!.descriptionTexts()).toContain('100 $');
  expect(body).toMatchObject({ turu: 'TAH', _key_scf_kasa: '4142', _key_sis_sube: '9', belgeno: '-' });
  expect(body).toMatchObject({
    _key_scf_carikart: 77,
    borc: '100',
    dovizkuru: '40.5',
    borc_cari: '4050.000',
  });
  expect(body).not.toHaveProperty('alacak');
});

test('the user’s own cash box is fetched again after calls without an answer', async () => {
  const answers = [{ state: 'unknown' }, { state: 'unknown' }, defaultSetup.replies!.scf_kasakart_getir];
  const replies = { ...defaultSetup.replies, scf_kasakart_getir: () => answers.shift() };
  const { body } = await saveNewSlip({ fisTuru: 'TAH', cariData: customer }, { borc: '100' }, { replies });
  expect(body).toMatchObject({ _key_scf_kasa: '4142', _key_sis_sube: '9' });
});

test('net amount and VAT of an expense are computed from what was paid', async () => {
  const { body } = await saveNewSlip(
    { fisTuru: 'HZMT' },
    { _key_scf_hizmetkart: { _key: 5, aciklama: 'Kargo' }, alacak: '120' },
  );
  expect(body).toMatchObject({ matrah: '100.00', kdvtutari: '20.00', alacak: '120' });
});

test.each<[string, Values, Values, TestSetup, string]>([
  ['a collection without an account', { fisTuru: 'TAH' }, { borc: '100' }, {}, '_key_scf_carikart'],
  ['an amount of 0', { fisTuru: 'TAH', cariData: customer }, { borc: '0' }, {}, 'Tutar'],
  ['a currency without a rate', { fisTuru: 'VRBO' }, { _key_sis_doviz: 9, borc: '100' }, {}, 'dovizkuru'],
])('%s can’t be saved', async (_, parameters, edits, more, missing) => {
  const { open, body } = await saveNewSlip(parameters, edits, more);
  expect(body).toBeUndefined();
  expect(open.problem.get()).toBe(`${missing} alanlarını doldurunuz!`);
});

test('a rate that couldn’t be fetched is fetched again before the save', async () => {
  const answers = [undefined, '40.5'];
  const rates = Object.defineProperty({}, DOLLAR, { get: () => answers.shift() });
  const edits = { _key_sis_doviz: DOLLAR, borc: '100' };
  const { body } = await saveNewSlip({ fisTuru: 'TAH', cariData: customer }, edits, { rates });
  expect(body).toMatchObject({ borc: '100', dovizkuru: '40.5', borc_cari: '4050.000' });
});

test.each([
  ['scf.scf3100.02.00.00', undefined],
  ['scf.scf3100.02.00.01', '-100'],
])('a negative collection needs the right to pay: with %s, %s is saved', async (right, borc) => {
  const { body } = await saveNewSlip(
    { fisTuru: 'TAH', cariData: customer },
    { borc: '-100' },
    { rights: [right] },
  );
  expect(body?.borc).toBe(borc);
});

test('the stored slip’s kind counts, not the name of the kind that a movement passes', async () => {
  const slip = { _key: 7, turu: 'YAT', alacak: '10' };
  const { open } = await saveInTest(
    CashSlipForm.def,
    { mod: 'View', data: { _key: 7 }, parameters: { fisTuru: 'Bankaya Yatırılan' } },
    { ...defaultSetup, replies: { ...defaultSetup.replies, scf_kasaislemleri_getir: slip } },
    {},
  );
  expect(open.form!.neverShownNames).toContain('_key_scf_carikart');
  expect(open.form!.neverShownNames).not.toContain('alacak');
});

test('a saved slip can’t be saved again, and its opener gets the answer before the user is asked about printing', async () => {
  jest.spyOn(jest.requireActual('@/core/screenRegistry'), 'isRegistered').mockReturnValue(true);
  const parameters = { fisTuru: 'TAH', cariData: customer, isCallbackActive: true };
  const { closed, heard, app, open } = await saveInTest(
    CashSlipForm.def,
    { mod: 'New', parameters },
    {
      ...defaultSetup,
      parameters: { ...defaultSetup.parameters, 'mob.yazdirma.kasafisi': 'E' },
      answers: { 'Rapor ekranına gidilsin mi?': null },
      replies: {
        ...defaultSetup.replies,
        scf_kasaislemleri_ekle: { state: 'done', reply: { code: 200, key: 500 } },
      },
    },
    { borc: '10' },
  );
  expect(heard?.key).toBe(500);
  expect(heard?.after).not.toContain('Rapor ekranına gidilsin mi?');
  expect(app.questionTitles.at(-1)).toBe('Rapor ekranına gidilsin mi?');
  expect(closed?.key).toBe(500);
  await open.save();
  expect(app.calls.filter(call => call.method === 'scf_kasaislemleri_ekle')).toHaveLength(1);
});

const LIRA_KEY = '9223365439785136625';
const demo = createDemoCompany();
const openSlip = (fisTuru: string, more: TestSetup = {}, props: Values = {}, userCashBox = 0) => {
  data.ontanimli__key_scf_kasakart = userCashBox;
  return openWithSlowRates(
    CashSlipForm.def,
    { mod: 'New', parameters: { fisTuru }, ...props },
    {
      server: demo.callServer,
      parameters: defaultSetup.parameters,
      defaults: { currency: LIRA_KEY },
      ...more,
    },
  );
};
const cashBox = (code: string) => demo.findRow('scf_kasakart', 'kasakartkodu', code);
const liraCustomer = () => demo.fetchResult('scf_carikart_listele', { limit: 5 })[1];

const chooseDollars: [string, any] = ['_key_sis_doviz', DOLLAR];
const dollarRateArrives: [string, any] = ['rate', [DOLLAR, '41.2498']];
const enterAmount = (value: string): [string, any] => ['borc', value];
const enterAmountForAccount = (value: string): [string, any] => ['borc_cari', value];

test.each<[string, Steps, Values]>([
  [
    'the rate arrives after the amount',
    [chooseDollars, enterAmount('100'), dollarRateArrives],
    { borc: '100', borc_cari: '4124.980' },
  ],
  [
    'the currency is chosen after the amount',
    [enterAmount('100'), chooseDollars, dollarRateArrives],
    { borc: '100', borc_cari: '4124.980' },
  ],
  [
    'the amount for the account is entered before the rate arrives',
    [chooseDollars, enterAmountForAccount('6400'), dollarRateArrives],
    { borc: '155.150', borc_cari: '6400' },
  ],
  [
    'the rate arrives while the amount for the account is being typed',
    [
      chooseDollars,
      enterAmount('150'),
      ['type', ['borc_cari', '6400']],
      dollarRateArrives,
      ['leave', 'borc_cari'],
    ],
    { borc: '150', borc_cari: '6400' },
  ],
  [
    'the user types another rate',
    [chooseDollars, dollarRateArrives, enterAmount('2.5'), ['dovizkuru', '41.25']],
    { borc_cari: '103.130' },
  ],
  [
    'the amount for the account is rounded only once',
    [chooseDollars, dollarRateArrives, enterAmount('2.5')],
    { borc_cari: '103.120' },
  ],
  [
    'the user chooses another date',
    [chooseDollars, dollarRateArrives, enterAmount('100'), ['tarih', '2026-02-01'], ['rate', [DOLLAR, '41']]],
    { borc_cari: '4100.000' },
  ],
  [
    'both amounts are entered, and stay',
    [chooseDollars, enterAmount('100'), enterAmountForAccount('4100'), dollarRateArrives],
    { borc: '100', borc_cari: '4100' },
  ],
  [
    'the user changes the currency back to lira',
    [chooseDollars, enterAmount('100'), ['_key_sis_doviz', LIRA_KEY], dollarRateArrives],
    { borc: '100', borc_cari: '100' },
  ],
  [
    'a cash box in dollars sets the currency',
    [['_key_scf_kasa', cashBox('K03')], dollarRateArrives, enterAmount('100')],
    { borc_cari: '4124.980' },
  ],
  [
    'a cash box in dollars doesn’t replace a chosen currency',
    [['_key_sis_doviz', LIRA_KEY], ['_key_scf_kasa', cashBox('K03')], enterAmount('100')],
    { dovizkuru: '1', borc: '100', borc_cari: '100' },
  ],
])('collection from an account in lira: %s', async (fisno, steps, expected) => {
  const { act, save, open } = await openSlip('TAH');
  await act(
    ['_key_scf_kasa', cashBox('K01')],
    ['_key_scf_carikart', liraCustomer()],
    ['fisno', fisno],
    ...steps,
  );
  await act(['rate', [DOLLAR, '39']]);
  await save();
  expect(open.problem.get()).toBe('');
  const stored = demo.findRow('scf_kasaislemleri', 'fisno', fisno);
  const read = demo.fetchResult('scf_kasaislemleri_getir', { key: stored._key });
  const plain = (values: Values) =>
    Object.fromEntries(Object.keys(expected).map(name => [name, Number(values[name])]));
  expect(plain(read)).toEqual(plain(expected));
});

test.each<[string, Steps, Values]>([
  ['types the rate', [['dovizkuru', '41']], { dovizkuru: '41', borc_cari: '4100.000' }],
  ['changes to lira', [['_key_sis_doviz', LIRA_KEY]], { dovizkuru: '1', borc_cari: '100' }],
])('no rate arrives, and the user %s: the save doesn’t wait for it', async (_, steps, expected) => {
  const { act, save } = await openSlip('TAH');
  await act(
    dollarRateArrives,
    ['_key_scf_kasa', cashBox('K01')],
    ['_key_scf_carikart', liraCustomer()],
    chooseDollars,
    enterAmount('100'),
    ...steps,
  );
  expect(await save()).toMatchObject(expected);
});

test.each<[string, Steps, Values, Values]>([
  [
    'the currency of a bank account that was chosen meanwhile stays',
    [['_key_bcs_bankahesabi', { _key: 3, _key_sis_doviz: DOLLAR }]],
    { _key_sis_doviz: LIRA },
    { _key_sis_doviz: DOLLAR, dovizkuru: '41.2498', _key_sis_sube: '9' },
  ],
  [
    'its currency gets the rate of the date that was chosen meanwhile',
    [['tarih', '2026-02-01']],
    { _key_sis_doviz: DOLLAR },
    { _key_sis_doviz: DOLLAR, dovizkuru: '41.2498', tarih: '2026-02-01' },
  ],
])('the user’s own cash box arrives late: %s', async (_, steps, box, expected) => {
  let arrives: (box: Values) => void = () => {};
  const replies = {
    ...defaultSetup.replies,
    scf_kasakart_getir: () => new Promise(done => (arrives = done)),
  };
  const { act, form } = await openSlip(
    'CEK',
    { server: undefined, replies, defaults: { currency: LIRA } },
    {},
    4142,
  );
  await act(...steps);
  arrives({ kasakartkodu: 'K01', adi: 'Merkez', _key_sis_sube: { _key: 9 }, ...box });
  await act(['leave', 'borc'], dollarRateArrives);
  expect(form.values).toMatchObject(expected);
});

const chooseLira: [string, any] = ['_key_sis_doviz', LIRA_KEY];
test.each<[string, Steps, string, string[]]>([
  ['dollars', [chooseDollars, dollarRateArrives], 'Dolar Kasası', []],
  ['dollars, then lira again', [chooseDollars, dollarRateArrives, chooseLira], 'Merkez Kasa', []],
  [
    'euros, for which there is no cash box',
    [['_key_sis_doviz', EURO]],
    'Merkez Kasa',
    ['EUR, TL kasasına işlenecek: Merkez Kasa'],
  ],
  [
    'dollars, after the user has chosen a cash box',
    [['_key_scf_kasa', cashBox('K02')], chooseDollars, dollarRateArrives],
    'Sahil Kasa',
    ['USD, TL kasasına işlenecek: Sahil Kasa'],
  ],
])('the cash box follows the currency, or the user is warned: %s', async (_, steps, name, odd) => {
  const { act, form, open } = await openSlip('TAH', {}, {}, cashBox('K01')._key);
  data.dovizKurList = [
    { _key: DOLLAR, adi: 'USD' },
    { _key: EURO, adi: 'EUR' },
  ];
  await act(...steps, enterAmount('100'));
  expect(form.values._key_scf_kasa.adi).toBe(name);
  expect((await recordConfirmationTexts(open)).filter(line => line.includes('işlenecek'))).toEqual(odd);
});

test('if the account’s rate isn’t known, the amount for the account has to be typed', async () => {
  const all: Values[] = demo.fetchResult('scf_carikart_listele', { limit: 20 });
  const dollars = all.find(one => String(one._key_sis_doviz) === String(DOLLAR));
  const first = await openSlip('TAH');
  await first.act(
    ['_key_scf_kasa', cashBox('K01')],
    ['_key_scf_carikart', dollars],
    ['fisno', 'again'],
    enterAmount('100'),
    dollarRateArrives,
  );
  await first.save();
  const data = demo.findRow('scf_kasaislemleri', 'fisno', 'again');
  const { act, save, open } = await openSlip('TAH', {}, { mod: 'Modify', data });
  const unknown: [string, any] = ['rate', [DOLLAR, undefined]];
  await act(unknown, enterAmount('200'));
  const saved = save();
  // The save asks for the rate once more.
  await act(['leave', 'borc'], unknown);
  await saved;
  expect(open.problem.get()).toBe('Tutar (Cari) alanlarını doldurunuz!');
});

const BALANCE_ARRIVES = 'owed';
test.each<[string, Steps, string | undefined]>([
  [
    'the proposed amount is converted to the chosen currency',
    [[BALANCE_ARRIVES, '1000'], chooseDollars, dollarRateArrives],
    '24.25',
  ],
  [
    'also if the balance arrives last',
    [chooseDollars, dollarRateArrives, [BALANCE_ARRIVES, '1000']],
    '24.25',
  ],
  [
    'an amount that the user has typed stays',
    [[BALANCE_ARRIVES, '1000'], enterAmount('20'), chooseDollars, dollarRateArrives],
    '20',
  ],
  [
    'so does one that he has typed before the balance arrived',
    [chooseDollars, enterAmount('20'), dollarRateArrives, [BALANCE_ARRIVES, '1000']],
    '20',
  ],
  [
    'nothing is proposed if the balance can’t be read',
    [chooseDollars, dollarRateArrives, [BALANCE_ARRIVES, undefined]],
    undefined,
  ],
])('hotel payment: %s', async (_, steps, expected) => {
  let answer: (rows?: Values[]) => void = () => {};
  const replies = {
    ...defaultSetup.replies,
    ote_rezervasyonkarti_getir: { m_misafirler: [] },
    ote_rezervasyonkarti_bakiye_ozet: () =>
      new Promise(resolve => {
        answer = resolve;
      }),
  };
  const reservation = { _key: 12, rezlookupbilgi: 'R12' };
  const { act, form } = await openSlip('OTAH', { server: undefined, replies }, { data: reservation });
  for (const step of steps) {
    if (step[0] === BALANCE_ARRIVES) answer(step[1] && [{ alt_yerelbakiye: step[1] }]);
    await act(step[0] === BALANCE_ARRIVES ? ['leave', 'borc'] : step);
  }
  expect([form.values.borc, form.values.alacak]).toEqual([expected, expected]);
});

test('charges in dollars are paid with the same amount of dollars, although the rate has changed', async () => {
  data.dovizKurList = [{ _key: DOLLAR, adi: 'USD' }];
  const charged = { dovizadi: 'USD', alt_borc: '37.45', alt_alacak: '0', alt_yerelbakiye: '1527.97' };
  const replies = {
    ...defaultSetup.replies,
    ote_rezervasyonkarti_getir: { m_misafirler: [] },
    ote_rezervasyonkarti_bakiye_ozet: [charged],
  };
  const { act, form } = await openSlip('OTAH', { server: undefined, replies }, { data: { _key: 12 } });
  await act(chooseDollars, dollarRateArrives);
  expect(form.values.borc).toBe('37.45');
});

test.each<[string, boolean, Values, string | undefined]>([
  ['an agency’s guest, without a payer', true, {}, undefined],
  ['an agency’s guest, paid by the agency', true, { odemeturu: 'A' }, 'A'],
  ['an agency’s guest who pays no more than his extras', true, { borc: '180' }, 'E'],
  ['a guest without an agency', false, {}, 'E'],
])('hotel payment for %s: only the payer’s balance changes', async (_, hasAgency, edits, payer) => {
  const { findRow, fetchResult, callServer: server } = createDemoCompany();
  const guest = fetchResult('ote_rezervasyonkarti_listele', { limit: 99 }).find(
    (row: Values) => row.durum === 'K' && !!row.acentaadi === hasAgency,
  );
  const balances = () =>
    ['E', 'A'].map(odemeturu =>
      Number(
        fetchResult('ote_rezervasyonkarti_bakiye_ozet', { params: { _key: guest._key, odemeturu } })[0]
          .alt_yerelbakiye,
      ),
    );
  const before = balances();
  const slip = {
    fisno: 'AV-1',
    borc: '10000',
    _key_scf_kasa: findRow('scf_kasakart', 'kasakartkodu', 'K01'),
  };
  const { open, body } = await saveInTest(
    CashSlipForm.def,
    {
      mod: 'New',
      parameters: { fisTuru: 'OTAH' },
      data: { _key: guest._key, rezlookupbilgi: guest.rezno },
    },
    { server, defaults: { currency: LIRA_KEY } },
    { ...slip, ...edits },
  );
  expect([body?.odemeturu, open.problem.get()]).toEqual([
    payer,
    payer ? '' : 'Ödeme Türü alanlarını doldurunuz!',
  ]);
  const paid = Number(body?.borc ?? 0);
  expect(balances()).toEqual([
    before[0]! - (payer === 'E' ? paid : 0),
    before[1]! - (payer === 'A' ? paid : 0),
  ]);
  if (payer !== 'A') return;

  // He has paid too much by now: that is what the company gets back.
  const back = await openWithSlowRates(
    CashSlipForm.def,
    { mod: 'New', parameters: { fisTuru: 'OODM' }, data: { _key: guest._key } },
    { server, defaults: { currency: LIRA_KEY } },
  );
  expect(back.form.values.odemeturu).toBeNull();
  await back.act(['odemeturu', 'A']);
  expect(Number(back.form.values.alacak)).toBe(-balances()[1]!);
});

test('a hotel payment after midnight gets the hotel’s day and the rate of that day, also if they arrive late', async () => {
  let comes: (day: string) => void = () => {};
  const replies = {
    ...defaultSetup.replies,
    ote_rezervasyonkarti_getir: { m_misafirler: [] },
    ote_rezervasyonkarti_bakiye_ozet: [],
    ote_programtarihi_getir: () => new Promise(resolve => (comes = resolve)),
  };
  const { act, form } = await openSlip('OTAH', { server: undefined, replies }, { data: { _key: 12 } });
  await act(chooseDollars, dollarRateArrives, enterAmount('100'));
  comes('2026-02-28');
  await act(['leave', 'borc'], ['rate', [DOLLAR, '41']]);
  expect(form.values).toMatchObject({ tarih: '2026-02-28', borc: '100', dovizkuru: '41' });
});

test.each([
  ['OTAH', '1000', '24.25'],
  ['OODM', '1000', undefined],
  ['OTAH', '-1000', undefined],
  ['OODM', '-1000', '24.24'],
])(
  '%s for a balance of %s: proposes the amount that settles it, or none',
  async (kind, balance, expected) => {
    const replies = {
      ...defaultSetup.replies,
      ote_rezervasyonkarti_getir: { m_misafirler: [] },
      ote_rezervasyonkarti_bakiye_ozet: [{ alt_yerelbakiye: balance }],
    };
    const { act, form } = await openSlip(kind, { server: undefined, replies }, { data: { _key: 12 } });
    await act(chooseDollars, dollarRateArrives);
    expect([form.values.borc, form.values.alacak]).toEqual([expected, expected]);
  },
);

test.each<[string, Steps, string]>([
  ['by its total', [['alacak', '100']], '83.33 16.67 100'],
  [
    'and another tax',
    [
      ['alacak', '100'],
      ['kdvoran', '10'],
    ],
    '90.90 9.10 100',
  ],
  [
    'by its net amount',
    [
      ['alacak', '100'],
      ['matrah', '100'],
    ],
    '100 20.00 120.00',
  ],
  [
    'and another tax',
    [
      ['matrah', '100'],
      ['kdvoran', '10'],
    ],
    '100 10.00 110.00',
  ],
])('an expense is entered %s', async (_, steps, expected) => {
  const { act, form } = await openSlip('HZMT');
  await act(...steps);
  const { matrah, kdvtutari, alacak } = form.values;
  expect([matrah, kdvtutari, alacak].join(' ')).toBe(expected);
});

test.each<[string, Steps, string]>([
  ['the VAT rate (then the total stays)', [['kdvoran', '20']], '916.66 183.34 1100'],
  ['the withheld part of the VAT', [['tevkifatorani', '5/10']], '1000 50.00 1050.00'],
  ['the withheld income tax', [['stopajorani', '20']], '1000 100.00 900.00'],
  ['a special tax', [['ovtutari', '50']], '1000 100.00 1150.00'],
  [
    'a special tax that is subject to VAT',
    [
      ['ovtutari', '50'],
      ['kdvdurum', 'E'],
    ],
    '1000 105.00 1155.00',
  ],
  [
    'the total, then the VAT rate (then the total stays)',
    [
      ['alacak', '2200'],
      ['kdvoran', '20'],
    ],
    '1833.33 366.67 2200',
  ],
  [
    'the VAT rate, then the withheld income tax',
    [
      ['kdvoran', '20'],
      ['stopajorani', '10'],
    ],
    '916.66 183.33 1008.33',
  ],
])('a stored expense keeps its net amount when somebody corrects %s', async (_, steps, expected) => {
  const slip = { _key: 7, turu: 'HZMT', matrah: '1000', kdvoran: '10', kdvtutari: '100', alacak: '1100' };
  const replies = { ...defaultSetup.replies, scf_kasaislemleri_getir: slip };
  const stored = { mod: 'Modify', data: { _key: 7 } };
  const { act, form } = await openSlip('HZMT', { server: undefined, replies }, stored);
  await act(...steps);
  const { matrah, kdvtutari, alacak } = form.values;
  expect([matrah, kdvtutari, alacak].join(' ')).toBe(expected);
});

test('a deposit has the bank account’s currency, whatever the cash box has', async () => {
  const { act, form } = await openSlip('YAT');
  await act(['_key_scf_kasa', cashBox('K03')], dollarRateArrives);
  // Without an account there is nothing to convert to.
  expect(form.missingFields().map(({ title }) => title)).not.toContain('Tutar (Banka)');
  await act(
    ['_key_scf_kasa', cashBox('K01')],
    ['_key_bcs_bankahesabi', { _key: 3, _key_sis_doviz: DOLLAR }],
    dollarRateArrives,
    ['alacak', '2000'],
    ['_key_scf_kasa', cashBox('K02')],
  );
  expect(form.values).toMatchObject({ _key_sis_doviz: DOLLAR, dovizkuru: '41.2498', alacak: '2000' });
});

test.each<[string, string, string | null, Values, number]>([
  ['the user says dollars', 'K03', 'USD', { _key_sis_doviz: DOLLAR, alacak_cari: '164999.200' }, 1],
  ['the user says lira', 'K03', 'TL', { alacak: '4000', alacak_cari: '4000' }, 1],
  [
    'the user gives no answer, and the bank account’s currency stays',
    'K03',
    null,
    { alacak: '4000', alacak_cari: '4000' },
    1,
  ],
  ['both are in lira, so nothing is asked', 'K01', null, { alacak: '4000', alacak_cari: '4000' }, 0],
])('deposit from a cash box into a bank account in lira: %s', async (_, from, answer, expected, asked) => {
  const account = demo.findRow('bcs_bankahesabi', 'hesapkodu', 'B01');
  const { act, form, app } = await openSlip('YAT', { answers: { Döviz: answer } as TestSetup['answers'] });
  await act(
    ['_key_scf_kasa', cashBox(from)],
    ['_key_bcs_bankahesabi', account],
    dollarRateArrives,
    ['alacak', '4000'],
    dollarRateArrives,
  );
  expect(form.values).toMatchObject(expected);
  expect(app.questionTitles).toHaveLength(asked);
});

test.each<[string, Values, Steps, string]>([
  ['the amount is corrected', { mod: 'Modify' }, [['alacak', '7350.25']], 'B01 7350.25'],
  ['it is copied with another amount', { mod: 'Copy' }, [['alacak', '7350.25']], 'B01 7350.25'],
  [
    'it is copied for a bank account in dollars',
    { mod: 'Copy' },
    [
      ['_key_bcs_bankahesabi', demo.findRow('bcs_bankahesabi', 'hesapkodu', 'B03')],
      dollarRateArrives,
      ['alacak', '100'],
    ],
    'B03 100',
  ],
  [
    'it is copied with dollars, into a bank account in lira',
    { mod: 'Copy' },
    [chooseDollars, dollarRateArrives, ['alacak', '100'], ['leave', 'alacak'], dollarRateArrives],
    'B01 4124.98',
  ],
  [
    'lira that went to a dollar account are moved to a euro account',
    { mod: 'Modify' },
    [
      ['_key_bcs_bankahesabi', demo.findRow('bcs_bankahesabi', 'hesapkodu', 'B03')],
      dollarRateArrives,
      ['_key_sis_doviz', LIRA_KEY],
      ['_key_bcs_bankahesabi', demo.findRow('bcs_bankahesabi', 'hesapkodu', 'B04')],
      ['rate', [1837, '50']],
    ],
    'B04 200',
  ],
])('the bank account gets what a deposit is worth: %s', async (_, how, steps, expected) => {
  const own = createDemoCompany();
  const data = own.findRow('scf_kasaislemleri', 'fisno', 'KS000023');
  const { act, save, open } = await openSlip('YAT', { server: own.callServer }, { ...how, data });
  await act(['aciklama', 'bugünkü'], ...steps);
  const saved = save();
  await act(dollarRateArrives, dollarRateArrives);
  await saved;
  expect(open.problem.get()).toBe('');
  const [code, amount] = expected.split(' ');
  const { _key } = own.findRow('bcs_bankahesabi', 'hesapkodu', code);
  const movements: Values[] = own.fetchResult('bcs_bankahesap_hareket_listele', {
    params: { _key },
    limit: 500,
  });
  const [moved] = movements.filter(row => row.aciklama === 'bugünkü');
  expect(Number(moved?.dovizborc)).toBe(Number(amount));
});

test.each([
  ['Vazgeç', undefined],
  ['Devam Et', '640'],
])(
  'the guest’s balance changes while the user is asked whether to save, and he answers: %s',
  async (answer, borc) => {
    let alt_yerelbakiye = '640';
    const replies = {
      ...defaultSetup.replies,
      ote_rezervasyonkarti_getir: { m_misafirler: [] },
      ote_rezervasyonkarti_bakiye_ozet: () => [{ alt_yerelbakiye }],
    };
    const props = { mod: 'New' as const, parameters: { fisTuru: 'OTAH' }, data: { _key: 12 } };
    const answers = {
      get Kaydet() {
        alt_yerelbakiye = '0';
        return 'Tamam';
      },
      'Bu Arada Değişmiş': answer,
    };
    const { body, app } = await saveInTest(
      CashSlipForm.def,
      props,
      { ...defaultSetup, replies, answers },
      { borc: '640' },
    );
    expect(app.questionTitles.slice(0, 2)).toEqual(['Kaydet', 'Bu Arada Değişmiş']);
    expect(body?.borc).toBe(borc);
  },
);
