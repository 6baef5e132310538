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
import { company } from '../../demo-server/testing.ts';
import { ChequeForm } from './chequeForm';
import { ChequeSlipForm, ChequeSlipLineForm } from './chequeSlipForm';

const [LIRA, DOLLAR, EURO] = [1, 1835, 1837];
const choices = [LIRA, DOLLAR, EURO].map(key => [key, String(key)]) as unknown as string;
const of = (table: string, kind: string, names: string) =>
  names
    .split(' ')
    .map(name =>
      field(`${table}.${name}`, name, kind, kind === 'combo' ? { widgetinit: choices, default: LIRA } : {}),
    );
const template = [
  page('Bordro', [
    ...of('bcs_cs_bordro', 'lookup', '_key_kodu'),
    ...of('bcs_cs_bordro', 'date', 'bordrotarihi'),
    ...of('bcs_cs_bordro', 'combo', '_key_sis_doviz_raporlama'),
    ...of('bcs_cs_bordro', 'numeric', 'raporlamadovizkuru'),
  ]),
  {
    ...page('Çekler', [
      ...of('bcs_ceksenet', 'keyedit', 'serino'),
      ...of('bcs_ceksenet', 'date', 'vade'),
      ...of('bcs_ceksenet', 'text', 'borclu bankaadi subekodu hesapno iban'),
      ...of('bcs_ceksenet', 'lookup', '_key_bcs_bankahesabi'),
      ...of('bcs_ceksenet', 'numeric', 'tutar'),
      ...of('bcs_ceksenet', 'combo', '_key_sis_doviz'),
      ...of('bcs_cs_bordro_iliski', 'numeric', 'dovizkuru_iliski'),
      ...of('bcs_cs_bordro_iliski', 'combo', '_key_sis_doviz_cari'),
    ]),
    pagetype: 'Liste',
    tagname: 'm_ceksenet',
  },
];
const around: TestSetup = {
  replies: { sis_dinamik_ekran_getir: template, bcs_cs_bordro_ekle: { _key: 70 } },
  rates: { [DOLLAR]: '41.2', [EURO]: '48.1' },
  parameters: { 'sis.ondalik.doviz': 4 },
};
const customer = { _key: 77, carikartkodu: '120.077', unvan: 'Işık Market', _key_sis_doviz: LIRA };

/** Enters the lines one after the other, as somebody at the counter does, and saves. */
async function enter(
  kind: Values,
  lines: Values[],
  more: TestSetup = {},
  then?: (form: FormModel, app: ReturnType<typeof createTestServices>) => void,
) {
  const all = { ...around, ...more };
  const waiting = lines.map(line => lineScreen(ChequeSlipLineForm.line, line, all));
  const app = createTestServices({ ...all, screens: { Bcs2101Kalemler: (p: any) => waiting.shift()!(p) } });
  const open = new OpenForm(
    ChequeSlipForm.def,
    { mod: 'New', title: 'Çek Giriş', parameters: { cariData: customer, ...kind } },
    app,
    () => {},
  );
  await open.load();
  for (const _ of lines) await editLine(app, open.form!, 'm_ceksenet');
  then?.(open.form!, app);
  await open.save();
  const sent = app.calls.find(call => call.method === 'bcs_cs_bordro_ekle')?.args.kart;
  return { sent, entered: open.form!.lines('m_ceksenet'), problem: open.problem.get() };
}
const received = { turu: 'CG', kalemturu: 'CEK_MST' };
const issued = { turu: 'CC_CH', kalemturu: 'CEK_KND' };

test('who takes cheques in reads whose they are and what they come to: nobody can change them later', async () => {
  data.anadovizadi = 'TL';
  const asked: string[] = [];
  const lines = [{ tutar: '10000' }, { tutar: '2500.55' }];
  await enter(received, lines, {}, (form, app) => {
    form.setAsUser('bordrotarihi', '2026-01-31');
    app.askUser = async (_, text, choices) => {
      asked.push(text);
      return choices![0];
    };
  });
  expect(asked.at(-1)).toMatch(
    /\nÇek Giriş\nIşık Market\nToplam: 12 500,55 TL\nTarih: 31\.01\.2026\nÇek-Senetler: 2$/,
  );
});

test('each leaf of an own cheque book tells its account’s currency', async () => {
  const leaf = { tutar: '5', vade: '2026-09-01' };
  const own = { ...leaf, serino: '7', _key_bcs_bankahesabi: account(DOLLAR) };
  const { sent } = await enter(issued, [own, leaf]);
  const money = { _key_sis_doviz: DOLLAR, bankahesapdovizi: DOLLAR };
  expect(sent.m_ceksenet).toMatchObject([money, money]);
});

test('three leaves of a customer’s cheque book', async () => {
  data.firma_adi = 'Bizim A.Ş.';
  const bank = { _key: 900, bankakodu: '0010', bankaadi: 'Ihlamur Bankası', subekodu: '0142' };
  const { sent } = await enter(received, [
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

const account = (currency: number) => ({ _key: 5, hesapkodu: 'B01', _key_sis_doviz: currency });
test.each<[string, Values, Values[], number]>([
  ['an own cheque needs its account', issued, [{ tutar: '5' }], 0],
  [
    'in its currency',
    issued,
    [{ tutar: '5', _key_sis_doviz: DOLLAR, _key_bcs_bankahesabi: account(EURO) }],
    0,
  ],
  [
    'and then it is taken',
    issued,
    [{ tutar: '5', _key_sis_doviz: DOLLAR, _key_bcs_bankahesabi: account(DOLLAR) }],
    1,
  ],
  ['which its account brings', issued, [{ tutar: '5', _key_bcs_bankahesabi: account(DOLLAR) }], 1],
  [
    'one currency in a payroll',
    received,
    [
      { tutar: '5', _key_sis_doviz: DOLLAR },
      { tutar: '5', _key_sis_doviz: LIRA },
    ],
    1,
  ],
  ['a currency without a rate is worth nothing yet', received, [{ tutar: '5', _key_sis_doviz: 9 }], 0],
])('%s', async (_, kind, lines, taken) => {
  expect((await enter(kind, lines)).entered).toHaveLength(taken);
});

test('a wrong customer is put right after the cheques were entered', async () => {
  const other = { _key: 78, carikartkodu: '120.078', unvan: 'Çınar Gıda', _key_sis_doviz: DOLLAR };
  const lines = [{ tutar: '412' }, { tutar: '82.4', borclu: 'Başkasının çeki' }];
  const { sent } = await enter(received, lines, {}, form => form.setAsUser('_key_kodu', other, other));
  expect(sent._key_kodu).toBe(78);
  expect(sent.m_ceksenet).toMatchObject([
    { borclu: 'Çınar Gıda', _key_sis_doviz_cari: '1835', toplamtutar: '412.000', tutar_cari: '10.000' },
    { borclu: 'Başkasının çeki', tutar_cari: '2.000' },
  ]);
});

test('a dollar customer who is found only while his first cheque is typed', async () => {
  const other = { _key: 78, carikartkodu: '120.078', unvan: 'Çınar Gıda', _key_sis_doviz: DOLLAR };
  const { form, line } = await openWithSlowRates(
    ChequeSlipForm.def,
    { mod: 'New', parameters: received },
    around,
  );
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

test('a cheque that is taken without its bank names none', async () => {
  const { sent } = await enter(received, [{ tutar: '5' }]);
  expect(sent.m_ceksenet).toMatchObject([{ bankaadi: '' }]);
});

test('without cheques nothing is sent', async () => {
  const { sent, problem } = await enter(received, []);
  expect([sent, problem]).toEqual([undefined, 'Tüm kayıtların tutarı girilmelidir!']);
});

test.each([
  ['Tamam', '40.0000', '4000.000'],
  ['Vazgeç', '41.2', '4120.000'],
])('another day, and its rates: %s', async (answer, rate, total) => {
  const rates = { [DOLLAR]: '41.2', [`${DOLLAR} 2026-02-01`]: '40.0000' };
  const lines = ['100', '0.5'].map(tutar => ({ tutar, _key_sis_doviz: DOLLAR }));
  const answers = { 'Döviz Kur Değişikliği!': answer };
  const { sent } = await enter(received, lines, { rates, answers }, form => {
    form.setAsUser('bordrotarihi', '2026-02-01');
  });
  expect(sent.m_ceksenet).toMatchObject([
    { dovizkuru_iliski: rate, toplamtutar: total, tutar_cari: total },
    { dovizkuru_iliski: '41.2', toplamtutar: '20.600' },
  ]);
});

test('lira cheques on another day: the reports get its rate, and nobody is asked about rates', async () => {
  const rates: Record<string, string> = { [DOLLAR]: '41.2' };
  let questionTitles: string[] = [];
  const { sent } = await enter(received, [{ tutar: '5' }], { rates }, (form, app) => {
    ({ questionTitles } = app);
    form.setAsUser('_key_sis_doviz_raporlama', DOLLAR);
    rates[DOLLAR] = '40';
    form.setAsUser('bordrotarihi', '2026-02-01');
  });
  expect([sent.raporlamadovizkuru, questionTitles]).toEqual(['40', ['Kaydet']]);
});

const demo = company();
const LIRA_KEY = '9223365439785136625';
const usd: [string, any] = ['_key_sis_doviz', DOLLAR];
const rate: [string, any] = ['rate', [DOLLAR, '41.2498']];

test.each<[string, Steps, Values]>([
  [
    'dollars, then their rate',
    [usd, ['tutar', '2.5'], rate],
    { tutar: 2.5, toplamtutar: 103.12, tutar_cari: 103.12 },
  ],
  [
    'lira while the rate is on its way',
    [usd, ['toplamtutar', '5000'], rate],
    { tutar: 121.213, toplamtutar: 5000, tutar_cari: 5000 },
  ],
  [
    'agreed with the customer, then another rate',
    [usd, ['tutar', '100'], ['tutar_cari', '4100'], rate, ['dovizkuru_iliski', '42']],
    { tutar: 100, toplamtutar: 4200, tutar_cari: 4100 },
  ],
  ['lira', [['tutar', '12500.55'], rate], { tutar: 12500.55, toplamtutar: 12500.55, tutar_cari: 12500.55 }],
])('a lira customer’s cheque: %s', async (serino, steps, expected) => {
  const parameters = { ...received, cariData: demo.result('scf_carikart_listele', { limit: 2 })[1] };
  const around = { server: demo.send, defaults: { currency: LIRA_KEY } };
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
  const stored = demo.find('bcs_ceksenet', 'serino', serino);
  expect(Object.keys(expected).map(name => Number(stored[name]))).toEqual(Object.values(expected));
});

const euro: [string, any] = ['rate', [1837, '48.1']];
test.each<[string, Steps, Steps, Values]>([
  [
    'another day, also for lira',
    [['tutar', '4124.98']],
    [
      ['bordrotarihi', '2026-02-01'],
      ['rate', [DOLLAR, '40']],
      ['rate', [DOLLAR, '40']],
    ],
    { tutar: '4124.98', toplamtutar: '4124.980', tutar_cari: '103.120' },
  ],
  [
    'another customer, with whom no dollars were agreed on',
    [['_key_sis_doviz', 1837], euro, ['toplamtutar', '5000'], ['tutar_cari', '120']],
    [['_key_kodu', { _key: 9, carikartkodu: 'C9', _key_sis_doviz: LIRA_KEY }]],
    { tutar: '103.950', toplamtutar: '5000', tutar_cari: '5000.000' },
  ],
])(
  'a cheque stands in the payroll of a dollar customer, and then comes %s',
  async (_, steps, then, expected) => {
    const all: Values[] = demo.result('scf_carikart_listele', { limit: 20 });
    const cariData = all.find(one => String(one._key_sis_doviz) === String(DOLLAR));
    const props = { mod: 'New', parameters: { ...received, cariData } };
    const { line, act, form } = await openWithSlowRates(ChequeSlipForm.def, props, {
      server: demo.send,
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
      rate,
    );
    await act(...then);
    expect(form.lines('m_ceksenet')).toMatchObject([expected]);
  },
);

test.each<[string, Steps, string, string]>([
  ['lira while the rate is on its way', [usd, ['toplamtutar', '5000'], rate], '121.213', '5000'],
  ['another rate for its amount', [usd, rate, ['tutar', '100'], ['dovizkuru', '40']], '100', '4000.000'],
])('the card of a cheque: %s', async (_, steps, tutar, toplamtutar) => {
  const { send: server } = demo;
  const card = demo.find('bcs_ceksenet', 'serino', '0048214');
  const { act, form } = await openWithSlowRates(
    ChequeForm.def,
    { mod: 'Modify', data: card },
    { server, defaults: { currency: LIRA_KEY } },
  );
  await act(...steps);
  expect(form.values).toMatchObject({ tutar, toplamtutar });
});

test('whoever corrects a cheque is asked with the name and the number that stand on it', async () => {
  const data = demo.find('bcs_ceksenet', 'serino', '0048211');
  const { open } = await saveInTest(ChequeForm.def, { mod: 'Modify', data }, { server: demo.send });
  const facts = await recordConfirmationTexts(open);
  expect([facts[0], facts.at(-1)]).toEqual([data.borclu, data.serino]);
});

test('who adds a cheque after a lost answer reads that it is missing, and not that it is being added', async () => {
  demo.enter();
  let hasAnswer = false;
  const server: TestSetup['server'] = (method, args) => {
    if (method === 'bcs_cs_bordro_listele' && !hasAnswer) return { state: 'unknown' };
    const outcome = demo.send(method, args);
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
    { _key_kodu: demo.find('scf_carikart', 'carikartkodu', '120.001'), m_ceksenet: [cheque('A1')] },
  );
  expect(open.problem.get()).toContain('kayıt yapılmış olabilir');
  const values = cheque('A2');
  open.form!.lineList('m_ceksenet').add({ values, names: Object.keys(values) });
  open.form!.markAsChanged('m_ceksenet');
  hasAnswer = true;
  await open.save();
  expect(open.form!.lines('m_ceksenet').map(line => line.serino)).toEqual(['A1']);
  expect(open.problem.get()).toContain('son değişiklikleriniz içinde değil');
  expect(app.messages.join()).not.toContain('ekleniyor');
});
