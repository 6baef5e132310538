import { data } from '@/core/data';
import { field, page } from '@/framework/form/template';
import { openWithSlowRates, type Steps, saveInTest, type TestSetup } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { recordConfirmationTexts } from '@/framework/question/testing';
import { company } from '../../../demo-server/testing.ts';
import { CashSlipForm } from './cashSlipForm';

const [LIRA, DOLLAR, EURO] = [1, 1835, 1837];
const named = (kind: string) => (name: string) =>
  field(`scf_kasaislemleri.${name}`, name, kind, name === '_key_sis_doviz' ? { default: LIRA } : {});
const template = [
  page('Fiş', [
    ...['turu', 'fisno', 'belgeno', 'aciklama', 'kdvdurum', 'tevkifatorani', 'saat'].map(named('text')),
    ...['_key_scf_kasa', '_key_scf_carikart', '_key_scf_hizmetkart'].map(named('lookup')),
    ...['_key_sis_doviz', '_key_sis_doviz_cari', '_key_sis_sube'].map(named('combo')),
    ...'borc alacak borc_cari dovizkuru matrah kdvoran kdvtutari stopajorani ovtutari'
      .split(' ')
      .map(named('numeric')),
    named('date')('tarih'),
  ]),
];
const around: TestSetup = {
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
const add = (parameters: Values, edits: Values, more: TestSetup = {}) =>
  saveInTest(CashSlipForm.def, { mod: 'New', parameters }, { ...around, ...more }, edits);

type Find = ReturnType<typeof company>['find'];

beforeEach(() => {
  data.ontanimli__key_scf_kasakart = 4142;
  data.dovizKurList = [{ _key: DOLLAR, adi: 'USD' }];
  data.anadovizadi = 'TL';
});
const visited = { _key: 77, unvan: 'Işık Market', _key_sis_doviz: LIRA, note: 'Kapıda öder' };

test.each<[string, string, (find: Find) => Values, string[]]>([
  [
    'from where to where it goes',
    'YAT',
    find => ({
      _key_scf_kasa: find('scf_kasakart', 'kasakartkodu', 'K01'),
      _key_bcs_bankahesabi: find('bcs_bankahesabi', 'hesapkodu', 'B03'),
      alacak: '100',
    }),
    ['Dolar Hesabı', 'Fiş Türü: Bankaya Yatırılan', 'Tutar: 100,00 $', 'Merkez Kasa'],
  ],
  [
    'what a bank account gets for lira',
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
    'what its account owes for dollars',
    'ODM',
    find => ({
      _key_scf_kasa: find('scf_kasakart', 'kasakartkodu', 'K03'),
      _key_scf_carikart: find('scf_carikart', 'carikartkodu', '120.001'),
      alacak: '100',
      alacak_cari: '4000',
    }),
    ['Fiş Türü: Cari Hesap Ödeme', 'Tutar: 100,00 $', 'Tutar (Cari): 4 000,00 TL', 'Dolar Kasası'],
  ],
])('before money is booked its slip says %s', async (_, fisTuru, edits, facts) => {
  const { find, send: server } = company();
  const props = { mod: 'New', parameters: { fisTuru } };
  const { open } = await saveInTest(CashSlipForm.def, props, { server }, edits(find));
  expect(await recordConfirmationTexts(open)).toEqual(expect.arrayContaining(facts));
});

test('dollars are collected from an account in lira, into the user’s own box', async () => {
  const { body, closed, open } = await add(
    { fisTuru: 'TAH', cariData: visited, fromDagitim: true },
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

test('the user’s own box is asked for again when its answer got lost', async () => {
  const answers = [{ state: 'unknown' }, { state: 'unknown' }, around.replies!.scf_kasakart_getir];
  const replies = { ...around.replies, scf_kasakart_getir: () => answers.shift() };
  const { body } = await add({ fisTuru: 'TAH', cariData: visited }, { borc: '100' }, { replies });
  expect(body).toMatchObject({ _key_scf_kasa: '4142', _key_sis_sube: '9' });
});

test('an expense is entered by what was paid', async () => {
  const { body } = await add(
    { fisTuru: 'HZMT' },
    { _key_scf_hizmetkart: { _key: 5, aciklama: 'Kargo' }, alacak: '120' },
  );
  expect(body).toMatchObject({ matrah: '100.00', kdvtutari: '20.00', alacak: '120' });
});

test.each<[string, Values, Values, TestSetup, string]>([
  ['money from nobody', { fisTuru: 'TAH' }, { borc: '100' }, {}, '_key_scf_carikart'],
  ['no money', { fisTuru: 'TAH', cariData: visited }, { borc: '0' }, {}, 'Tutar'],
  [
    'a currency whose rate nobody knows',
    { fisTuru: 'VRBO' },
    { _key_sis_doviz: 9, borc: '100' },
    {},
    'dovizkuru',
  ],
])('%s isn’t stored', async (_, parameters, edits, more, missing) => {
  const { open, body } = await add(parameters, edits, more);
  expect(body).toBeUndefined();
  expect(open.problem.get()).toBe(`${missing} alanlarını doldurunuz!`);
});

test('a rate that was asked for without a network is asked for again at the save', async () => {
  const answers = [undefined, '40.5'];
  const rates = Object.defineProperty({}, DOLLAR, { get: () => answers.shift() });
  const edits = { _key_sis_doviz: DOLLAR, borc: '100' };
  const { body } = await add({ fisTuru: 'TAH', cariData: visited }, edits, { rates });
  expect(body).toMatchObject({ borc: '100', dovizkuru: '40.5', borc_cari: '4050.000' });
});

test.each([
  ['scf.scf3100.02.00.00', undefined],
  ['scf.scf3100.02.00.01', '-100'],
])('who holds %s collects less than nothing: %s', async (right, borc) => {
  const { body } = await add({ fisTuru: 'TAH', cariData: visited }, { borc: '-100' }, { rights: [right] });
  expect(body?.borc).toBe(borc);
});

test('a movement names the kind of a slip in its own words: the slip knows better', async () => {
  const slip = { _key: 7, turu: 'YAT', alacak: '10' };
  const { open } = await saveInTest(
    CashSlipForm.def,
    { mod: 'View', data: { _key: 7 }, parameters: { fisTuru: 'Bankaya Yatırılan' } },
    { ...around, replies: { ...around.replies, scf_kasaislemleri_getir: slip } },
    {},
  );
  expect(open.form!.neverShownNames).toContain('_key_scf_carikart');
  expect(open.form!.neverShownNames).not.toContain('alacak');
});

test('a stored slip can only be printed or closed, and whoever waits for it hears of it first', async () => {
  jest.spyOn(jest.requireActual('@/core/screenRegistry'), 'isRegistered').mockReturnValue(true);
  const parameters = { fisTuru: 'TAH', cariData: visited, isCallbackActive: true };
  const { closed, heard, app, open } = await saveInTest(
    CashSlipForm.def,
    { mod: 'New', parameters },
    {
      ...around,
      parameters: { ...around.parameters, 'mob.yazdirma.kasafisi': 'E' },
      answers: { 'Rapor ekranına gidilsin mi?': null },
      replies: {
        ...around.replies,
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
const demo = company();
const slow = (fisTuru: string, more: TestSetup = {}, props: Values = {}, usualBox = 0) => {
  data.ontanimli__key_scf_kasakart = usualBox;
  return openWithSlowRates(
    CashSlipForm.def,
    { mod: 'New', parameters: { fisTuru }, ...props },
    { server: demo.send, parameters: around.parameters, defaults: { currency: LIRA_KEY }, ...more },
  );
};
const box = (code: string) => demo.find('scf_kasakart', 'kasakartkodu', code);
const liraCustomer = () => demo.result('scf_carikart_listele', { limit: 5 })[1];

const usd: [string, any] = ['_key_sis_doviz', DOLLAR];
const rate: [string, any] = ['rate', [DOLLAR, '41.2498']];
const amount = (value: string): [string, any] => ['borc', value];
const lira = (value: string): [string, any] => ['borc_cari', value];

test.each<[string, Steps, Values]>([
  ['dollars, then their rate', [usd, amount('100'), rate], { borc: '100', borc_cari: '4124.980' }],
  ['dollars before the currency', [amount('100'), usd, rate], { borc: '100', borc_cari: '4124.980' }],
  ['lira while the rate is on its way', [usd, lira('6400'), rate], { borc: '155.150', borc_cari: '6400' }],
  [
    'lira that aren’t left yet',
    [usd, amount('150'), ['type', ['borc_cari', '6400']], rate, ['leave', 'borc_cari']],
    { borc: '150', borc_cari: '6400' },
  ],
  ['another rate', [usd, rate, amount('2.5'), ['dovizkuru', '41.25']], { borc_cari: '103.130' }],
  ['rounded once', [usd, rate, amount('2.5')], { borc_cari: '103.120' }],
  [
    'another day',
    [usd, rate, amount('100'), ['tarih', '2026-02-01'], ['rate', [DOLLAR, '41']]],
    { borc_cari: '4100.000' },
  ],
  ['agreed with the customer', [usd, amount('100'), lira('4100'), rate], { borc: '100', borc_cari: '4100' }],
  [
    'back to lira',
    [usd, amount('100'), ['_key_sis_doviz', LIRA_KEY], rate],
    { borc: '100', borc_cari: '100' },
  ],
  ['the box holds dollars', [['_key_scf_kasa', box('K03')], rate, amount('100')], { borc_cari: '4124.980' }],
  [
    'a dollar box, but lira were chosen',
    [['_key_sis_doviz', LIRA_KEY], ['_key_scf_kasa', box('K03')], amount('100')],
    { dovizkuru: '1', borc: '100', borc_cari: '100' },
  ],
])('a lira customer pays: %s', async (fisno, steps, expected) => {
  const { act, save, open } = await slow('TAH');
  await act(['_key_scf_kasa', box('K01')], ['_key_scf_carikart', liraCustomer()], ['fisno', fisno], ...steps);
  await act(['rate', [DOLLAR, '39']]);
  await save();
  expect(open.problem.get()).toBe('');
  const stored = demo.find('scf_kasaislemleri', 'fisno', fisno);
  const read = demo.result('scf_kasaislemleri_getir', { key: stored._key });
  const plain = (values: Values) =>
    Object.fromEntries(Object.keys(expected).map(name => [name, Number(values[name])]));
  expect(plain(read)).toEqual(plain(expected));
});

test.each<[string, Steps, Values]>([
  ['types it', [['dovizkuru', '41']], { dovizkuru: '41', borc_cari: '4100.000' }],
  ['takes lira instead', [['_key_sis_doviz', LIRA_KEY]], { dovizkuru: '1', borc_cari: '100' }],
])('nobody tells the rate, and the cashier %s: no save waits for it', async (_, steps, expected) => {
  const { act, save } = await slow('TAH');
  await act(
    rate,
    ['_key_scf_kasa', box('K01')],
    ['_key_scf_carikart', liraCustomer()],
    usd,
    amount('100'),
    ...steps,
  );
  expect(await save()).toMatchObject(expected);
});

test.each<[string, Steps, Values, Values]>([
  [
    'the currency is that of the bank account that was chosen meanwhile',
    [['_key_bcs_bankahesabi', { _key: 3, _key_sis_doviz: DOLLAR }]],
    { _key_sis_doviz: LIRA },
    { _key_sis_doviz: DOLLAR, dovizkuru: '41.2498', _key_sis_sube: '9' },
  ],
  [
    'its currency has the rate of the day that was chosen meanwhile',
    [['tarih', '2026-02-01']],
    { _key_sis_doviz: DOLLAR },
    { _key_sis_doviz: DOLLAR, dovizkuru: '41.2498', tarih: '2026-02-01' },
  ],
])('the usual box comes late: %s', async (_, steps, box, expected) => {
  let arrives: (box: Values) => void = () => {};
  const replies = { ...around.replies, scf_kasakart_getir: () => new Promise(done => (arrives = done)) };
  const { act, form } = await slow(
    'CEK',
    { server: undefined, replies, defaults: { currency: LIRA } },
    {},
    4142,
  );
  await act(...steps);
  arrives({ kasakartkodu: 'K01', adi: 'Merkez', _key_sis_sube: { _key: 9 }, ...box });
  await act(['leave', 'borc'], rate);
  expect(form.values).toMatchObject(expected);
});

const back: [string, any] = ['_key_sis_doviz', LIRA_KEY];
test.each<[string, Steps, string, string[]]>([
  ['dollars', [usd, rate], 'Dolar Kasası', []],
  ['dollars, no: lira', [usd, rate, back], 'Merkez Kasa', []],
  [
    'euros, for which there is no box',
    [['_key_sis_doviz', EURO]],
    'Merkez Kasa',
    ['EUR, TL kasasına işlenecek: Merkez Kasa'],
  ],
  [
    'dollars into the box that somebody has chosen',
    [['_key_scf_kasa', box('K02')], usd, rate],
    'Sahil Kasa',
    ['USD, TL kasasına işlenecek: Sahil Kasa'],
  ],
])('in the evening the notes are where the books have them: %s', async (_, steps, name, odd) => {
  const { act, form, open } = await slow('TAH', {}, {}, box('K01')._key);
  data.dovizKurList = [
    { _key: DOLLAR, adi: 'USD' },
    { _key: EURO, adi: 'EUR' },
  ];
  await act(...steps, amount('100'));
  expect(form.values._key_scf_kasa.adi).toBe(name);
  expect((await recordConfirmationTexts(open)).filter(line => line.includes('işlenecek'))).toEqual(odd);
});

test('a stored slip gets another amount, and nobody tells what that is for a dollar customer: he has to be asked', async () => {
  const all: Values[] = demo.result('scf_carikart_listele', { limit: 20 });
  const dollars = all.find(one => String(one._key_sis_doviz) === String(DOLLAR));
  const first = await slow('TAH');
  await first.act(
    ['_key_scf_kasa', box('K01')],
    ['_key_scf_carikart', dollars],
    ['fisno', 'again'],
    amount('100'),
    rate,
  );
  await first.save();
  const data = demo.find('scf_kasaislemleri', 'fisno', 'again');
  const { act, save, open } = await slow('TAH', {}, { mod: 'Modify', data });
  const unknown: [string, any] = ['rate', [DOLLAR, undefined]];
  await act(unknown, amount('200'));
  const saved = save();
  // The save asks for the rate once more.
  await act(['leave', 'borc'], unknown);
  await saved;
  expect(open.problem.get()).toBe('Tutar (Cari) alanlarını doldurunuz!');
});

const owed = 'owed';
test.each<[string, Steps, string | undefined]>([
  ['a proposed amount follows the currency', [[owed, '1000'], usd, rate], '24.25'],
  ['also when it comes last', [usd, rate, [owed, '1000']], '24.25'],
  ['a typed one doesn’t', [[owed, '1000'], amount('20'), usd, rate], '20'],
  ['nor one typed while all is on its way', [usd, amount('20'), rate, [owed, '1000']], '20'],
  ['nothing is proposed for a balance that can’t be read', [usd, rate, [owed, undefined]], undefined],
])('a guest pays: %s', async (_, steps, expected) => {
  let answer: (rows?: Values[]) => void = () => {};
  const replies = {
    ...around.replies,
    ote_rezervasyonkarti_getir: { m_misafirler: [] },
    ote_rezervasyonkarti_bakiye_ozet: () =>
      new Promise(resolve => {
        answer = resolve;
      }),
  };
  const reservation = { _key: 12, rezlookupbilgi: 'R12' };
  const { act, form } = await slow('OTAH', { server: undefined, replies }, { data: reservation });
  for (const step of steps) {
    if (step[0] === owed) answer(step[1] && [{ alt_yerelbakiye: step[1] }]);
    await act(step[0] === owed ? ['leave', 'borc'] : step);
  }
  expect([form.values.borc, form.values.alacak]).toEqual([expected, expected]);
});

test('what a guest was charged in dollars he pays in the same dollars, whatever they are worth by now', async () => {
  data.dovizKurList = [{ _key: DOLLAR, adi: 'USD' }];
  const charged = { dovizadi: 'USD', alt_borc: '37.45', alt_alacak: '0', alt_yerelbakiye: '1527.97' };
  const replies = {
    ...around.replies,
    ote_rezervasyonkarti_getir: { m_misafirler: [] },
    ote_rezervasyonkarti_bakiye_ozet: [charged],
  };
  const { act, form } = await slow('OTAH', { server: undefined, replies }, { data: { _key: 12 } });
  await act(usd, rate);
  expect(form.values.borc).toBe('37.45');
});

test.each<[string, boolean, Values, string | undefined]>([
  ['a company’s guest, and nobody says whose it is', true, {}, undefined],
  ['a company’s guest, from the company', true, { odemeturu: 'A' }, 'A'],
  ['a company’s guest, who pays no more than his own bar', true, { borc: '180' }, 'E'],
  ['a guest who has come by himself', false, {}, 'E'],
])(
  'money for the room of %s: what one has paid isn’t the other’s credit',
  async (_, hasAgency, edits, payer) => {
    const { find, result, send: server } = company();
    const guest = result('ote_rezervasyonkarti_listele', { limit: 99 }).find(
      (row: Values) => row.durum === 'K' && !!row.acentaadi === hasAgency,
    );
    const balances = () =>
      ['E', 'A'].map(odemeturu =>
        Number(
          result('ote_rezervasyonkarti_bakiye_ozet', { params: { _key: guest._key, odemeturu } })[0]
            .alt_yerelbakiye,
        ),
      );
    const before = balances();
    const slip = { fisno: 'AV-1', borc: '10000', _key_scf_kasa: find('scf_kasakart', 'kasakartkodu', 'K01') };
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
  },
);

test('a guest pays in dollars after midnight: the hotel’s day comes late, and its rate with it', async () => {
  let comes: (day: string) => void = () => {};
  const replies = {
    ...around.replies,
    ote_rezervasyonkarti_getir: { m_misafirler: [] },
    ote_rezervasyonkarti_bakiye_ozet: [],
    ote_programtarihi_getir: () => new Promise(resolve => (comes = resolve)),
  };
  const { act, form } = await slow('OTAH', { server: undefined, replies }, { data: { _key: 12 } });
  await act(usd, rate, amount('100'));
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
  '%s for a balance of %s: only what settles it is proposed, to the last kuruş',
  async (kind, balance, expected) => {
    const replies = {
      ...around.replies,
      ote_rezervasyonkarti_getir: { m_misafirler: [] },
      ote_rezervasyonkarti_bakiye_ozet: [{ alt_yerelbakiye: balance }],
    };
    const { act, form } = await slow(kind, { server: undefined, replies }, { data: { _key: 12 } });
    await act(usd, rate);
    expect([form.values.borc, form.values.alacak]).toEqual([expected, expected]);
  },
);

test.each<[string, Steps, string]>([
  ['by what was paid', [['alacak', '100']], '83.33 16.67 100'],
  [
    'and another tax',
    [
      ['alacak', '100'],
      ['kdvoran', '10'],
    ],
    '90.90 9.10 100',
  ],
  [
    'by the net amount',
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
  const { act, form } = await slow('HZMT');
  await act(...steps);
  const { matrah, kdvtutari, alacak } = form.values;
  expect([matrah, kdvtutari, alacak].join(' ')).toBe(expected);
});

test.each<[string, Steps, string]>([
  ['the VAT, but then what was paid stays', [['kdvoran', '20']], '916.66 183.34 1100'],
  ['what is withheld of it', [['tevkifatorani', '5/10']], '1000 50.00 1050.00'],
  ['the stoppage', [['stopajorani', '20']], '1000 100.00 900.00'],
  ['a special tax', [['ovtutari', '50']], '1000 100.00 1150.00'],
  [
    'a special tax that VAT is paid on',
    [
      ['ovtutari', '50'],
      ['kdvdurum', 'E'],
    ],
    '1000 105.00 1155.00',
  ],
  [
    'what was paid, and then the VAT',
    [
      ['alacak', '2200'],
      ['kdvoran', '20'],
    ],
    '1833.33 366.67 2200',
  ],
  [
    'the VAT, and then the stoppage',
    [
      ['kdvoran', '20'],
      ['stopajorani', '10'],
    ],
    '916.66 183.33 1008.33',
  ],
])('a stored expense keeps its net amount when somebody corrects %s', async (_, steps, expected) => {
  const slip = { _key: 7, turu: 'HZMT', matrah: '1000', kdvoran: '10', kdvtutari: '100', alacak: '1100' };
  const replies = { ...around.replies, scf_kasaislemleri_getir: slip };
  const stored = { mod: 'Modify', data: { _key: 7 } };
  const { act, form } = await slow('HZMT', { server: undefined, replies }, stored);
  await act(...steps);
  const { matrah, kdvtutari, alacak } = form.values;
  expect([matrah, kdvtutari, alacak].join(' ')).toBe(expected);
});

test('money that is paid into a bank account is in the account’s currency, whichever box it comes from', async () => {
  const { act, form } = await slow('YAT');
  await act(['_key_scf_kasa', box('K03')], rate);
  // Without an account there is nothing to convert to.
  expect(form.missingFields().map(({ title }) => title)).not.toContain('Tutar (Banka)');
  await act(
    ['_key_scf_kasa', box('K01')],
    ['_key_bcs_bankahesabi', { _key: 3, _key_sis_doviz: DOLLAR }],
    rate,
    ['alacak', '2000'],
    ['_key_scf_kasa', box('K02')],
  );
  expect(form.values).toMatchObject({ _key_sis_doviz: DOLLAR, dovizkuru: '41.2498', alacak: '2000' });
});

test.each<[string, string, string | null, Values, number]>([
  ['dollars go to a lira account', 'K03', 'USD', { _key_sis_doviz: DOLLAR, alacak_cari: '164999.200' }, 1],
  ['lira go there, whatever the box holds', 'K03', 'TL', { alacak: '4000', alacak_cari: '4000' }, 1],
  ['who doesn’t say stays with the account', 'K03', null, { alacak: '4000', alacak_cari: '4000' }, 1],
  ['lira and lira need no question', 'K01', null, { alacak: '4000', alacak_cari: '4000' }, 0],
])('from a box to the bank: %s', async (_, from, answer, expected, asked) => {
  const account = demo.find('bcs_bankahesabi', 'hesapkodu', 'B01');
  const { act, form, app } = await slow('YAT', { answers: { Döviz: answer } as TestSetup['answers'] });
  await act(['_key_scf_kasa', box(from)], ['_key_bcs_bankahesabi', account], rate, ['alacak', '4000'], rate);
  expect(form.values).toMatchObject(expected);
  expect(app.questionTitles).toHaveLength(asked);
});

test.each<[string, Values, Steps, string]>([
  ['corrects the amount', { mod: 'Modify' }, [['alacak', '7350.25']], 'B01 7350.25'],
  ['copies it for less', { mod: 'Copy' }, [['alacak', '7350.25']], 'B01 7350.25'],
  [
    'copies it for dollars',
    { mod: 'Copy' },
    [['_key_bcs_bankahesabi', demo.find('bcs_bankahesabi', 'hesapkodu', 'B03')], rate, ['alacak', '100']],
    'B03 100',
  ],
  [
    'puts dollars into a lira account',
    { mod: 'Copy' },
    [usd, rate, ['alacak', '100'], ['leave', 'alacak'], rate],
    'B01 4124.98',
  ],
  [
    'finds that its lira went to the euro account, not to the dollar one',
    { mod: 'Modify' },
    [
      ['_key_bcs_bankahesabi', demo.find('bcs_bankahesabi', 'hesapkodu', 'B03')],
      rate,
      ['_key_sis_doviz', LIRA_KEY],
      ['_key_bcs_bankahesabi', demo.find('bcs_bankahesabi', 'hesapkodu', 'B04')],
      ['rate', [1837, '50']],
    ],
    'B04 200',
  ],
])(
  'who takes money to the bank and %s: the account gets what left the box',
  async (_, how, steps, expected) => {
    const own = company();
    const data = own.find('scf_kasaislemleri', 'fisno', 'KS000023');
    const { act, save, open } = await slow('YAT', { server: own.send }, { ...how, data });
    await act(['aciklama', 'bugünkü'], ...steps);
    const saved = save();
    await act(rate, rate);
    await saved;
    expect(open.problem.get()).toBe('');
    const [code, amount] = expected.split(' ');
    const { _key } = own.find('bcs_bankahesabi', 'hesapkodu', code);
    const movements: Values[] = own.result('bcs_bankahesap_hareket_listele', {
      params: { _key },
      limit: 500,
    });
    const [moved] = movements.filter(row => row.aciklama === 'bugünkü');
    expect(Number(moved?.dovizborc)).toBe(Number(amount));
  },
);

test.each([
  ['Vazgeç', undefined],
  ['Devam Et', '640'],
])(
  'a colleague takes the guest’s money while this one is asked whether to save: %s',
  async (answer, borc) => {
    let alt_yerelbakiye = '640';
    const replies = {
      ...around.replies,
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
      { ...around, replies, answers },
      { borc: '640' },
    );
    expect(app.questionTitles.slice(0, 2)).toEqual(['Kaydet', 'Bu Arada Değişmiş']);
    expect(body?.borc).toBe(borc);
  },
);
