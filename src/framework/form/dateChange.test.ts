/*
 * Checks what happens to rates and amounts when the date of a slip or voucher changes. Each test
 * opens a form whose rates arrive only when a step delivers them, so the steps decide whether an
 * answer comes before or after the date. The expected values show which numbers follow the new
 * day's rate and which stay because they differ from what the old day's rate gives. Each test ends
 * by waiting until the draft is written.
 */
import { data } from '@/core/data';
import { updateLinesWithDate, updateRatesWithDate, VOUCHER_AND_ACCOUNT_RATES } from './dateChange';
import { accountRateRule, debitAndCredit, linkToAccountCurrency, rateRule, voucherRateRule } from './rates';
import { field, page } from './template';
import { openWithSlowRates, type Steps } from './testing';
import type { FormDefinition, LineFormDefinition, Values } from './types';

const [LIRA, DOLLAR, EURO] = [1, 2, 3];
/**
 * The names tell the order in which a record gets the dates, not their place in the calendar: NEW
 * is the earlier day.
 */
const [OLD, NEW] = ['2026-03-01', '2026-02-01'];
const names = ['dovizkuru', 'tutar', 'cari', 'borc', 'alacak', 'yerelborc', 'yerelalacak'];
/**
 * The same page serves twice: as the slip's own fields and, turned into a list page, as the fields
 * of its lines.
 */
const fields = page('Genel', [
  field('fis.tarih', 'Tarih', 'date'),
  ...['_key_sis_doviz', '_key_sis_doviz_cari'].map(name => field(`fis.${name}`, name, 'combo')),
  ...names.map(name => field(`fis.${name}`, name, 'numeric')),
]);
const slip: FormDefinition = {
  code: 'Fis1',
  title: 'Fiş',
  template: [fields],
  api: { add: 'fis_ekle' },
  saveQuestion: false,
};
/**
 * Builds the step that delivers a rate. The day tells two answers for one currency apart when the
 * old and the new day are both awaited.
 */
const rate = (currency: number, value: string, day?: string): [string, any] => [
  'rate',
  [currency, value, day],
];

/** Until the device has all of it. */
const device = ({ draft }: any): Promise<void> => draft.waitUntilWritten();

beforeAll(() => {
  data.dovizKurList = [
    { _key: DOLLAR, adi: 'USD' },
    { _key: EURO, adi: 'EUR' },
  ];
});

/**
 * At 48 lira a euro, 500000 lira would be about 10416.67 euros, so a `cari` of 10300 was agreed
 * and stays. 480000 lira are exactly 10000 euros, so they follow to 480000 / 50 = 9600.
 */
const lira = { _key_sis_doviz: LIRA, dovizkuru: '1', _key_sis_doviz_cari: EURO };
/**
 * 100 dollars at 40 are 4000 lira and become 4100 at 41, while a rate of 39.5 isn't the day's and
 * stays. With a euro account, 1500 × 40 / 48 is 1250 and not 1240, so `cari` stays although the
 * rate moves to 41.
 */
const dollars = { _key_sis_doviz: DOLLAR, _key_sis_doviz_cari: LIRA };
// A dollar was worth 40 and is worth 41, a euro 48 and 50.
test.each<[string, Values, Values]>([
  ['lira that count as so many euros', { ...lira, tutar: '500000', cari: '10300' }, { cari: '10300' }],
  ['what they came to at the day’s rate', { ...lira, tutar: '480000', cari: '10000' }, { cari: '9600.000' }],
  [
    'dollars at a rate of their own',
    { ...dollars, dovizkuru: '39.5', tutar: '100', cari: '3950' },
    { dovizkuru: '39.5', cari: '3950' },
  ],
  [
    'dollars at the day’s rate',
    { ...dollars, dovizkuru: '40.0000000000', tutar: '100', cari: '4000' },
    { dovizkuru: '41', cari: '4100.000' },
  ],
  [
    'dollars that count as so many euros: only their own rate is the day’s',
    { ...dollars, _key_sis_doviz_cari: EURO, dovizkuru: '40', tutar: '1500', cari: '1240' },
    { dovizkuru: '41', cari: '1240' },
  ],
])('a stored slip gets another date: %s', async (_, stored, expected) => {
  // The link is given twice. The date rule computes with its own only to find agreed amounts, and
  // sets rates; `cari` then follows through the link of the form.
  const def: FormDefinition = {
    ...slip,
    linkedFields: [linkToAccountCurrency('tutar', 'cari')],
    rules: [
      voucherRateRule('_key_sis_doviz', 'dovizkuru'),
      accountRateRule(),
      updateRatesWithDate({
        linkedFields: [linkToAccountCurrency('tutar', 'cari')],
        rateFields: VOUCHER_AND_ACCOUNT_RATES,
      }),
    ],
  };
  // A stored record has no rates under $ names, so the rule must also fetch those of the old day
  // to see what was agreed.
  const record = { _key: 1, tarih: OLD, ...stored };
  // The new day's two answers come first and the old day's last; `slice(2)` below relies on this
  // order.
  const answers: Steps = [
    [DOLLAR, '41', NEW],
    [EURO, '50', NEW],
    [DOLLAR, '40', OLD],
    [EURO, '48', OLD],
  ].map(([currency, value, day]) => rate(currency as number, value as string, day as string));
  // Whether the rates of its own day have come by then or not, and whichever come first.
  for (const steps of [
    [...answers.slice(2), ['tarih', NEW], ...answers],
    [['tarih', NEW], ...answers],
    [['tarih', NEW], ...answers.toReversed()],
  ] as Steps[]) {
    const { act, form, open } = await openWithSlowRates(def, { mod: 'Modify', data: record }, {});
    await act(...steps);
    await form.waitForRules();
    expect(form.values).toMatchObject({ tutar: stored.tutar, ...expected });
    await device(open);
  }
});

const usd: [string, any] = ['_key_sis_doviz', DOLLAR];
// The day's rate goes from 41.2498 to 50, so 5000 lira become 100 dollars, or 100 dollars become
// 5000 lira. In the last case the lira, typed last, replace the typed rate: 515000 / 12500 = 41.2.
// That isn't the day's rate, so nothing would change and nothing is asked.
test.each<[string, Steps, Values, asked: string[]]>([
  [
    'lira that were typed: the dollars follow',
    [['yerelborc', '5000']],
    { borc: '100.000', yerelborc: '5000', dovizkuru: '50' },
    ['USD: 41,2498 → 50'],
  ],
  [
    'dollars that were typed',
    [['borc', '100']],
    { borc: '100', yerelborc: '5000.000', dovizkuru: '50' },
    ['USD: 41,2498 → 50'],
  ],
  [
    'a rate that was typed stays',
    [
      ['borc', '100'],
      ['dovizkuru', '40'],
    ],
    { borc: '100', yerelborc: '4000.000', dovizkuru: '40' },
    [],
  ],
  [
    'and so do dollars and their lira, in whatever order they were typed',
    [
      ['borc', '12500'],
      ['dovizkuru', '41.25'],
      ['yerelborc', '515000'],
    ],
    { borc: '12500', yerelborc: '515000', dovizkuru: '41.2' },
    [],
  ],
])('a voucher gets another date: %s', async (_, typed, expected, asked) => {
  const def: LineFormDefinition = {
    code: 'Kalem',
    linkedFields: [debitAndCredit],
    rules: [rateRule('_key_sis_doviz', 'dovizkuru')],
  };
  const { form, act, line, app, open } = await openWithSlowRates(
    {
      ...slip,
      template: [fields, { ...fields, pagetype: 'Liste', tagname: 'm_kalemler' }],
      tabs: [{ linesField: 'm_kalemler', lineForm: 'Kalem' }],
      rules: [updateLinesWithDate('m_kalemler')],
    },
    { mod: 'New' },
  );
  // Choosing the currency here leaves the day's rate in the line under `$dovizkuru`. The date
  // change then asks only for the new day, and one answer is enough below.
  await line(def, 'm_kalemler', undefined, usd, rate(DOLLAR, '41.2498'), ...typed);
  await act(['tarih', NEW], rate(DOLLAR, '50'));
  expect(form.lines('m_kalemler')).toMatchObject([expected]);
  // The rate changes stand at the end of the question, after its text and the date. With one line
  // there is at most one.
  expect(app.questionTexts.map(text => text.split('\n').at(-1))).toEqual(asked);
  // On a day without rates all stays, and who has typed nothing himself hears of it.
  await act(['tarih', OLD], ['rate', [DOLLAR, undefined]]);
  expect(form.lines('m_kalemler')).toMatchObject([expected]);
  // There are as many messages as there were questions: a line that took the rate of 50 would
  // follow again and finds no rate, whereas a typed rate needs none.
  expect(app.messages).toEqual(asked.map(() => expect.stringContaining('eski kurlarıyla kaldı')));
  // An app that is closed now asks about the day that stands there, and not about the one before.
  await act(['tarih', '2026-06-01'], ['tarih', '2026-07-01']);
  expect(form.draftValues.asked).toHaveLength(1);
  await device(open);
});

test('on a day without rates the user reads at once of all that stay, the one for reports included', async () => {
  const voucher = page('Genel', [
    field('fis.tarih', 'Tarih', 'date'),
    field('fis._key_sis_doviz_raporlama', 'Raporlama Dövizi', 'combo'),
    field('fis.raporlamadovizkuru', 'Raporlama Döviz Kuru', 'numeric'),
  ]);
  const stored = { _key_sis_doviz_raporlama: EURO, raporlamadovizkuru: '48' };
  // 100 × 40 = 4000, so nothing in this line was agreed, and it would follow the new day's rate if
  // there were one.
  const m_kalemler = [{ _key: 2, _key_sis_doviz: DOLLAR, dovizkuru: '40', borc: '100', yerelborc: '4000' }];
  const { act, form, app, open } = await openWithSlowRates(
    {
      ...slip,
      template: [voucher, { ...fields, pagetype: 'Liste', tagname: 'm_kalemler' }],
      tabs: [{ linesField: 'm_kalemler', lineForm: 'Kalem' }],
      rules: [updateLinesWithDate('m_kalemler', { reportingRateParameter: 'sis.doviz.genel' })],
    },
    { mod: 'Modify', data: { _key: 1, tarih: OLD, ...stored, m_kalemler } },
  );
  const show = jest.spyOn(app, 'showMessage');
  // The old day's answers must equal the stored 40 and 48. Only then do both rates count as the
  // day's own, and the empty answers for the new day as missing; without a known old rate they
  // would be taken as typed, and no message would come.
  await act(['tarih', NEW], rate(DOLLAR, '40', OLD), rate(EURO, '48', OLD), rate(DOLLAR, ''), rate(EURO, ''));
  expect(form.values.raporlamadovizkuru).toBe('48');
  // Another message would replace the first one.
  const texts = ['O satırlar eski kurlarıyla kaldı.', 'eski kur kaldı.'].map(text =>
    expect.stringContaining(text),
  );
  // Comparing all calls also proves that there was just one, with both texts in it.
  expect(show.mock.calls).toEqual([[texts, 'Warning']]);
  await device(open);
});
