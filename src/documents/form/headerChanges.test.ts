import { data } from '@/core/data';
import type { Row } from '@/core/keys';
import { type Answers, createTestContext } from '../testing';
import { changeHeaderField, changePaymentPlan, changeSalesperson } from './headerChanges';

const invoice = { mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } };
const planned = { m_kalemler: [{ _key_scf_odeme_plani: { _key: 4 } }], _key_scf_odeme_plani: { _key: 4 } };
const unplanned = { m_kalemler: [{ _key_scf_odeme_plani: 0 }] };
const comesBack = (line: object) => ({ m_kalemler: [{ ...line, _key_scf_fatura_kalemi_iade: 7 }] });
const change = (deger: unknown, params: object) => [
  'tsifm_degistir',
  { veri_key: '_key_scf_odeme_plani', deger, params },
];
const all = { update_kalemler: 'tsifm_all' };

// Document, chosen plan (0: cleared), answer, what goes to the session.
test.each<[string, object, number, string | string[] | undefined, unknown[]]>([
  ['no lines', {}, 9, undefined, [change(9, all)]],
  ['lines without a plan', unplanned, 9, 'Tamam', [change(9, { ...all, mobilindirimPrm: true })]],
  ['its prices declined', unplanned, 9, 'Vazgeç', [change(9, { ...all, mobilindirimPrm: false })]],
  [
    'lines with a plan, and its prices',
    planned,
    9,
    ['Hepsi', 'Tamam'],
    [change(9, { ...all, mobilindirimPrm: true })],
  ],
  [
    'lines with a plan, at the prices agreed',
    planned,
    9,
    ['Hepsi', 'Vazgeç'],
    [change(9, { ...all, mobilindirimPrm: false })],
  ],
  ['the question about prices left', planned, 9, ['Hepsi'], []],
  ['only lines without one', planned, 9, 'Olmayanlar', [change(9, { update_kalemler: 'tsifm_empty' })]],
  [
    'only the header',
    planned,
    9,
    'Vazgeç',
    [change(9, { update_kalemler: 'tsifm_cancel', mobilindirimPrm: true })],
  ],
  ['question left', planned, 9, undefined, []],
  ['cleared', planned, 0, 'Hepsi', [change(0, { ...all, mobilindirimPrm: false })]],
  [
    'what comes back is paid as it was sold',
    comesBack(unplanned.m_kalemler[0]!),
    9,
    undefined,
    [change(9, all)],
  ],
  [
    'what comes back is paid in another way, as it was sold',
    comesBack(planned.m_kalemler[0]!),
    9,
    'Hepsi',
    [change(9, { ...all, mobilindirimPrm: false })],
  ],
  [
    'cleared, with a discount below',
    { ...planned, m_altlar: [{ tutar: '5.0' }] },
    0,
    'Hepsi',
    [change(0, { ...all, mobilindirimPrm: false })],
  ],
])('the chosen payment plan reaches the session: %s', async (_name, document, plan, answer, calls) => {
  const { context, sent } = await createTestContext(invoice, document, {
    says: answer ? { 'Ödeme Planı Değişikliği!': answer } : {},
  });
  await changePaymentPlan(context, plan);
  // What the goods would cost is asked beside it.
  expect(sent.filter(([method]) => method !== 'tsifm_getir')).toEqual(calls);
});

test('nobody is asked about lines that aren’t there', async () => {
  const { context, sent } = await createTestContext(invoice, {}, { says: {} });
  await changeSalesperson(context, 7);
  expect(sent[0]![1]).toMatchObject({ deger: 7, params: all });
});

test('a cleared sales person can stay on the lines', async () => {
  const { context, sent } = await createTestContext(invoice, planned, {
    says: { 'Satış Elemanı Değişikliği!': 'Vazgeç' },
  });
  await changeSalesperson(context, undefined);
  expect(sent[0]![1]).toMatchObject({ deger: 0, params: { update_kalemler: 'tsifm_cancel' } });
});

test('a new customer’s invoice never keeps the mail address of the one before, also if his plan’s prices don’t come', async () => {
  const mail = 'earsivgonderimeposta';
  const { context } = await createTestContext(
    invoice,
    { ...planned, [mail]: 'once@firma.example' },
    {
      answers: {
        tsifm_degistir: ({ veri_key, deger }) =>
          veri_key === '_key_scf_odeme_plani'
            ? 'unknown'
            : { result: { [veri_key]: deger, _key_scf_odeme_plani: { _key: 9 } } },
      },
      says: { 'Ödeme Planı Değişikliği!': 'Tamam', 'Uyarı!': 'Vazgeç' },
    },
  );
  const linkedRow = { _key: 8, eposta: 'yeni@firma.example' };
  await changeHeaderField(context, '_key_scf_carikart', { _key: 8 }, { linkedRow });
  expect(context.session.document).toMatchObject({ [mail]: linkedRow.eposta });
});

test('who gives up his customer’s mail address on a bad network knows that the one before may still be there', async () => {
  const { context, told } = await createTestContext(
    invoice,
    { earsivgonderimeposta: 'once@firma.example' },
    {
      answers: {
        tsifm_degistir: ({ veri_key }) => (veri_key === 'earsivgonderimeposta' ? 'unknown' : {}),
      },
      says: { 'Uyarı!': 'Vazgeç' },
    },
  );
  const linkedRow = { _key: 8, eposta: 'yeni@firma.example' };
  await changeHeaderField(context, '_key_scf_carikart', { _key: 8 }, { linkedRow });
  expect(told.at(-1)).toContain('E-posta adresi önceki cari hesabınki olabilir.');
});

const asking: Answers = {
  tsifm_degistir: ({ params }) =>
    'kalemdepo' in params ? {} : { s_warnings: [{ kalemdepo: 'Depolar değişsin mi?' }] },
};
test.each([
  ['Tamam', { kalemdepo: true }],
  [undefined, { kalemdepo: false }],
])('the answer %s goes back with the same change', async (answer, params) => {
  const { context, sent } = await createTestContext(invoice, planned, {
    answers: asking,
    says: answer ? { 'Kalemlerin Depoları Değişecek!': answer } : {},
  });
  await changeHeaderField(context, '_key_sis_depo_source', { _key: 7 });
  expect(sent.map(([, args]) => args)).toMatchObject([{ deger: 7 }, { deger: 7, params }]);
});

test.each([
  ['its plan’s prices', { indirim_odeme_plani: 44 }, 44, 'Ödeme Planı Değişikliği!'],
  ['discounts, which hang on the plan', { indirim: 'İndirimler güncellensin mi?' }, 4, 'İndirim!'],
])('an account brings its note to read and %s to decide on', async (_, question, deger, title) => {
  const { context, sent, told } = await createTestContext(invoice, planned, {
    answers: {
      tsifm_degistir: ({ veri_key }) =>
        veri_key === '_key_scf_carikart'
          ? { s_warnings: [{ 'info.carinot': 'Vadeye dikkat' }, question] }
          : {},
    },
    says: { [title]: 'Vazgeç' },
  });
  await changeHeaderField(context, '_key_scf_carikart', { _key: 8 });
  expect(told[0]).toBe('Cari Kart: Vadeye dikkat');
  const params = { [Object.keys(question)[0]!]: false, update_kalemler: 'tsifm_cancel' };
  expect(sent.at(-1)![1]).toMatchObject({ veri_key: '_key_scf_odeme_plani', deger, params });
});

test('who gives up the prices of his customer’s plan on a bad network knows that they may be missing', async () => {
  const { context, told } = await createTestContext(invoice, unplanned, {
    answers: {
      tsifm_degistir: ({ veri_key }) =>
        veri_key === '_key_scf_carikart' ? { s_warnings: [{ indirim_odeme_plani: 44 }] } : 'unknown',
    },
    says: { 'Uyarı!': 'Vazgeç', 'Ödeme Planı Değişikliği!': 'Tamam' },
  });
  await changeHeaderField(context, '_key_scf_carikart', { _key: 8 });
  expect(told.at(-1)).toContain('Fiyatlar yeni ödeme planına göre değişmemiş olabilir.');
});

test.each([
  ['yeni@firma.example', ['yeni@firma.example']],
  ['', ['']],
  ['eski@firma.example', []],
])('the invoice is mailed to the chosen customer, not to the one before: "%s"', async (eposta, changes) => {
  const { context, sent } = await createTestContext(invoice, { earsivgonderimeposta: 'eski@firma.example' });
  await changeHeaderField(context, '_key_scf_carikart', { _key: 8 }, { linkedRow: { _key: 8, eposta } });
  const mails = sent.filter(([, { veri_key }]) => veri_key === 'earsivgonderimeposta');
  expect(mails.map(([, { deger }]) => deger)).toEqual(changes);
});

test('a cleared cash box, vehicle and customer leave the session too, his driver and his address with them', async () => {
  const { context, sent } = await createTestContext(invoice, {
    surucuad: 'Ali',
    earsivgonderimeposta: 'eski@firma.example',
  });
  for (const field of ['_key_scf_kasa', '_key_scf_sevkaraci', '_key_scf_carikart'])
    await changeHeaderField(context, field, undefined);
  expect(sent.map(([, { veri_key, deger }]) => [veri_key, deger])).toEqual([
    ['_key_scf_kasa', 0],
    ['_key_scf_sevkaraci', 0],
    ['surucuad', ''],
    ['_key_scf_carikart', 0],
    ['earsivgonderimeposta', ''],
  ]);
});

test.each<[string, string[], string, string[]]>([
  ['to the new day’s, on request', [], 'Tamam', ['31.5000', '31.5000']],
  ['not where their user doesn’t want that', [], 'Vazgeç', []],
  ['unasked, where he may not say', ['gen.sis.sis1250.06'], '', ['31.5000', '31.5000']],
])('on another day rates that nobody has agreed on change %s', async (_, without, answer, changes) => {
  let turn = 0;
  // Also when answers get lost.
  const second = (reply: (args: Row) => Row) => (args: Row) => (turn++ % 2 ? reply(args) : 'unknown');
  const lines = [
    { _key_kalemturu: { _key: 1 }, _key_sis_doviz: { _key: 2 }, dovizkuru: '30.1' },
    { _key_kalemturu: { _key: 2 }, _key_sis_doviz: { _key: 1 }, dovizkuru: '1.0000000000' },
    { _key_kalemturu: { _key: 3 }, _key_sis_doviz: { _key: 3 }, dovizkuru: '33' },
    { _key_kalemturu: { _key: 4 }, _key_sis_doviz: { _key: 2 }, dovizkuru: '29' },
  ];
  const { context, sent, told } = await createTestContext(
    invoice,
    { m_kalemler: lines, tarih: '2026-03-01' },
    {
      answers: {
        tsifm_degistir: { result: { tarih: '2026-03-02' } },
        sis_doviz_kuru_getir: second(({ tarih }) => ({
          result: [{ _key: 2, kur1: '31', kur3: tarih === '2026-03-01' ? '30.1' : '31.5' }],
        })),
        tsifm_kalem_degistir: second(() => ({})),
      },
      says: { 'Döviz Kuru Değişikliği!': answer },
      par: { 'sis.doviz.genel': '2', 'sis.ondalik.doviz': '4' },
      without,
    },
  );
  await changeHeaderField(context, 'tarih', '2026-03-02');
  const changed = sent.filter(([method]) => method === 'tsifm_kalem_degistir').map(([, args]) => args);
  expect(changed).toEqual(changes.map(deger => ({ kalem_index: 0, veri_key: 'dovizkuru', deger })));
  const asked = told.filter(text => text.startsWith('Döviz'));
  expect(asked).toEqual(answer ? [expect.stringContaining(': 30,1 → 31,5')] : []);
});

test('a customer is in the document although the login was lost twice on the way', async () => {
  let losses = 2;
  const { context } = await createTestContext(
    invoice,
    {},
    {
      answers: {
        tsifm_degistir: ({ deger }) => {
          if (losses-- > 0) data.reloginNumber++;
          return { result: { _key_scf_carikart: { _key: deger } } };
        },
      },
    },
  );
  const { session } = context;
  context.ensureSession = async () =>
    !session.state.ended || (await session.open({ key: '0' })).state === 'done';
  await changeHeaderField(context, '_key_scf_carikart', 7);
  expect(session.document?._key_scf_carikart).toEqual({ _key: 7 });
});

test('what was typed on a bad network goes out again, first by itself and then when the user says so', async () => {
  let lost = 3;
  const { context, sent, told } = await createTestContext(invoice, planned, {
    answers: { tsifm_degistir: () => (lost-- > 0 ? 'unknown' : { result: { belgeno: 'B-7' } }) },
    says: { 'Uyarı!': ['Tekrar Dene', 'Tekrar Dene'] },
  });
  await changeHeaderField(context, 'belgeno', 'B-7');
  expect(sent.map(([, args]) => args.deger)).toEqual(['B-7', 'B-7', 'B-7', 'B-7']);
  expect(told.map(text => text.slice(0, 12))).toEqual(['Uyarı!: Sunu', 'Uyarı!: Sunu', 'Son girdiğin']);
});
