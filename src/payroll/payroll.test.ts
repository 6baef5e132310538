/*
 * Checks payroll timesheets: first the functions for days, months, locks and the minimum wage by
 * themselves, then the whole form, which is opened, edited and saved against canned server
 * replies. `around` puts these replies together from the shared `pages` and `sheet`, and a test
 * replaces single ones by the name of the server's method. Results are read from the body that is
 * sent, or from the questions, messages and calls that the app has recorded. To let a record
 * change between opening and saving, a test gives a function as the reply, which returns what a
 * variable holds by then.
 */
import { data } from '@/core/data';
import { Big } from '@/core/numbers';
import type { Timesheet } from '@/core/records/personnel';
import { createFormDraft, restoreFormDraft } from '@/framework/form/formDraft';
import { field, page } from '@/framework/form/template';
import { openWithSlowRates, type Steps, saveInTest, type TestSetup } from '@/framework/form/testing';
import type { Form, FormValues, Values } from '@/framework/form/types';
import { recordAccess } from '@/framework/list/openRecord';
import type { RecordForm } from '@/framework/list/types';
import { describeMinimumInsurance } from './timesheets/timesheetChecks';
import { countInsuredDays, roundToHalfDays } from './timesheets/timesheetDays';
import { TimesheetEarningForm, TimesheetForm } from './timesheets/timesheetForm';
import { monthChoices, TimesheetList, timesheetLock } from './timesheets/timesheetLists';
import { computeTotals } from './timesheets/timesheetTotals';

// Not the nearest half: 7.6 becomes 8, although 7.5 is closer. Below the half it depends on how
// far the value is from the whole day: 7.2 falls to 7, 7.4 rises to 7.5.
test.each([
  ['7', '7'],
  ['7.2', '7'],
  ['7.4', '7.5'],
  ['7.5', '7.5'],
  ['7.6', '8'],
])('%s days count as %s', (days, counted) => expect(roundToHalfDays(new Big(days)).toFixed()).toBe(counted));

// A month counts 30 days whatever its length, which is the last argument. Part of a month is
// counted by calendar days with both ends included: hired on 22 March gives 31 - 22 + 1 = 10, left
// on the 5th gives 5. Hired on the 2nd gives 30 again. A leaving date before the hiring date
// belongs to an earlier employment and is ignored, so 12 March gives 20.
test.each<[string, string | null, string | null, number]>([
  ['2026-03-31', '2020-01-01', null, 30],
  ['2028-02-28', '2020-01-01', null, 30],
  ['2026-03-31', '2026-03-22', null, 10],
  ['2026-03-31', '2020-01-01', '2026-03-05 00:00:00.00', 5],
  ['2026-03-31', '2026-04-01', null, 0],
  ['2026-03-31', null, '2026-02-10', 0],
  // Back again after a first employment.
  ['2026-03-31', '2026-03-12', '2026-02-10', 20],
  ['2026-03-31', '2026-03-02', null, 30],
])('in the month of %s, from %s to %s: %s insured days', (month, hired, left, days) =>
  expect(countInsuredDays(month, hired, left, '30.0000000000')).toBe(days),
);

// The first choice stands for all months: its value joins their last days with commas and ends in
// 0. The single months follow, beginning with the one before the books. 18 months from July 2025
// to December 2026 therefore give 19 choices, and a start in mid-month counts as that whole month.
test.each([
  // A leap year’s February is looked for on its 28th.
  ['2028-01-01', '2028-12-31', /^2027-12-31,2028-01-31,2028-02-28,.+,2028-12-31,0$/, 'Aralık - 2027', 13],
  ['2026-07-01', '2027-06-30', /^2026-06-30,2026-07-31,.+,2027-06-30,0$/, 'Haziran - 2026', 13],
  ['2025-07-15', '2026-12-31', /^2025-06-30,2025-07-31,.+,2026-12-31,0$/, 'Haziran - 2025', 19],
])('books from %s to %s have timesheets of all their months, and of the one before', (...row) => {
  const [baslangictarihi, bitistarihi, every, before, count] = row;
  const [all, ...months] = monthChoices({ baslangictarihi, bitistarihi });
  expect(all).toEqual([expect.stringMatching(every), 'Tüm Aylar']);
  expect(months[0]![1]).toBe(before);
  expect(months).toHaveLength(count);
});

// The rights callback grants everything, so a refusal can only come from `timesheetLock`. With 'E'
// a timesheet in a later month only causes a notice, per00146; with 'H' it locks the record,
// per00122. The value 'M' and a filled `_key_scf_malzeme_fisi` lock it under either setting. All
// reasons are reported, not just the first, and a key of 0 counts as none.
test.each<[Values, mayChangeEarlier: string, said: string, changes: boolean]>([
  [{}, 'H', '', true],
  [{ muhasebelesme: 'M', sonrakiaylardapuantajvarmi: 'VAR' }, 'E', 'per00119,per00146', false],
  [{ muhasebelesme: 'M', sonrakiaylardapuantajvarmi: 'VAR' }, 'H', 'per00119,per00122', false],
  [{ sonrakiaylardapuantajvarmi: 'VAR' }, 'E', 'per00146', true],
  [{ sonrakiaylardapuantajvarmi: 'VAR', _key_scf_malzeme_fisi: 7 }, 'E', 'per00146,per00132', false],
  [{ sonrakiaylardapuantajvarmi: 'YOK', _key_scf_malzeme_fisi: 0 }, 'H', '', true],
])('%o, earlier months open: %s', (row, degeri, said, changes) => {
  data.parameters = { '32767.per.bordro.puantajdegistirme': degeri };
  const { messages, change, lines } = recordAccess(
    row,
    { screen: '', title: '', locks: [timesheetLock] },
    () => true,
  );
  expect([messages.join(), change, lines]).toEqual([said, changes, changes]);
});

/**
 * Ten insured days, so the minimum for them is a third of the monthly one: 3000 of 9000, or 4000
 * of 12000. The rows below change single fields of this.
 */
const LOW = { maas: '8000.00', sigortagrubu: '2', odemeturu: 'A', toplamsigortagun: '10' };
// A monthly wage is held against the whole month's minimum: 8000 is reported and 9000 isn't,
// although the text names 3000 for the ten days. Other wages are multiplied first: 40 × 75 hours =
// 3000 and 399 × 10 days = 3990 are below 4000, while 400 × 10 just reaches it. The higher minimum
// applies from August on, and where no month is known. Missing hours count as 0 and are reported,
// too.
test.each<[string, Values, string | undefined, string | undefined]>([
  ['the first half of the year', {}, '2026-03-31', 'Taban: 3000, Hesaplanan: 8000.00'],
  ['July still belongs to it', {}, '2026-07-31', 'Taban: 3000, '],
  ['the second half', {}, '2026-08-31', 'Taban: 4000, '],
  ['no month chosen', {}, undefined, 'Taban: 4000, '],
  [
    'paid by the hour',
    { odemeturu: 'S', maas: '40', toplamsigortasaat: '75' },
    undefined,
    'Hesaplanan: 3000)',
  ],
  ['enough by the hour', { odemeturu: 'S', maas: '312.5', toplamsigortasaat: '75' }, undefined, undefined],
  ['paid by the day', { odemeturu: 'G', maas: '399' }, undefined, 'Hesaplanan: 3990)'],
  ['enough by the day', { odemeturu: 'G', maas: '400' }, undefined, undefined],
  ['no hours', { odemeturu: 'S', toplamsigortasaat: null }, undefined, 'Hesaplanan: 0)'],
  ['an apprentice', { sigortagrubu: '4' }, '2026-03-31', undefined],
  ['the minimum itself', { maas: '9000' }, '2026-03-31', undefined],
])('less than the minimum wage, %s', (_, more, day, said) => {
  // The first limit is for months up to July, the second for later ones.
  const limits = { asgariucretnormal: '9000', asgariucretnormal2: '12000' };
  const text = describeMinimumInsurance({ ...LOW, ...more } as FormValues<Timesheet>, limits, day);
  if (said) expect(text).toContain(said);
  else expect(text).toBeUndefined();
});

const lookup = (name: string) =>
  field(`per_personel_puantaj.${name}`, name, 'lookup', { infofields: ['adisoyadi'] });
const numbers = 'toplamsigortagun toplamsigortasaat toplambordrogun toplamfazlamesaisaat maas'.split(' ');
/**
 * A page of lines. `pagetype` and `tagname` come after the spread so that they win over what
 * `page` returns. The tests reach the lines by the tag name, which is also the property of the
 * record that holds them.
 */
const lines = (tagname: string, card: string) => ({
  ...page(tagname, [
    field(`x.${card}`, 'Kart', 'lookup'),
    field('x.saat', 'Saat', 'numeric'),
    field('x.tutar', 'Tutar', 'numeric'),
  ]),
  pagetype: 'Liste',
  tagname,
});
/**
 * The template that the form is built from. A test about a further field, such as the branch or
 * the currency, has to add a page with it.
 */
const pages = [
  page('Puantaj', [
    lookup('_key_per_personel'),
    lookup('_key_per_eksikgun'),
    field('per_personel_puantaj.duzenlemetarihi', 'Ay', 'combo', { default: '2026-03-31' }),
    field('per_personel.sigortagrubu', 'Grup', 'combo', { default: '1' }),
    ...numbers.map(name => field(`per_personel_puantaj.${name}`, name, 'numeric')),
  ]),
  lines('m_ekkazanckalemleri', '_key_per_ekkazanc'),
  lines('m_kesintikalemleri', '_key_per_kesinti'),
  lines('m_yardimkalemleri', '_key_per_sosyalyardim'),
];
/**
 * Monthly items of an employee: one deduction of 100, whose key is derived from his, so 50 for
 * employee 5. Everybody's refers to the same deduction card, 3.
 */
const fixedOf = (key: number) => ({
  __ekkazanckalemleri: [],
  __kesintikalemleri: [{ _key: key * 10, kodu: 'AVNS', _key_per_kesinti: 3, tutar: '100' }],
  __yardimkalemleri: [],
});
/**
 * The total of 20 overtime hours is deliberately more than the 8 hours of its only line. Tests
 * rely on that: a total that was summed up anew from the lines would give other numbers than one
 * that is changed by a difference.
 */
const sheet = {
  _key: 1,
  duzenlemetarihi: '2026-03-31',
  _key_per_personel: { _key: 5, adisoyadi: 'Ahu Çınarsezen' },
  toplamsigortagun: '30',
  toplambordrogun: '30',
  toplamfazlamesaisaat: '20',
  m_ekkazanckalemleri: [{ _key: 11, _key_per_ekkazanc: { _key: 2 }, saat: '8', tutar: '2280' }],
  m_kesintikalemleri: [{ _key: 12 }, { _key: 13 }],
};
/**
 * `more` replaces whole replies by method name and doesn't merge into them. `rest` holds the other
 * settings, such as `rights` or `answers`; a `replies` in it would displace all of those above.
 */
const around = (more: TestSetup['replies'] = {}, rest: TestSetup = {}): TestSetup => ({
  replies: {
    sis_dinamik_ekran_getir: pages,
    per_personel_parametre_getir: { aygunsayisi: 30, maxfazlamesai: 270, asgariucretnormal: '9000' },
    // The wage shows whose card was read: key 5 gives '50000', key 6 gives '60000'.
    per_personel_getir: ({ key }: Values) => ({
      _key: key,
      maas: `${key}0000`,
      isebaslamatarihi: '2020-01-01',
    }),
    per_puantaj_personel_getir: ({ _key_per_personel }: Values) => fixedOf(_key_per_personel),
    per_personel_puantaj_listele: [],
    per_personel_puantaj_getir: sheet,
    per_personel_puantaj_ekle: {},
    per_personel_puantaj_guncelle: {},
    ...more,
  },
  ...rest,
});
/**
 * Opens the stored timesheet 1 for a correction. With `isDataCopy` added, the same props open a
 * copy of it.
 */
const stored = { mod: 'Modify', data: { _key: 1 } };

// The form opens with employee 4 and then gets employee 5, so a wage of 40000 or a second
// deduction would be left over from the first. The hours follow from the days: 30 × 7.5 = 225.
test('an employee fills in his wage, days and, if the user agrees, his monthly items once; another employee fills in his own', async () => {
  const props = { mod: 'New', parameters: { _key_per_personel: { _key: 4, adisoyadi: 'Ahu' } } };
  const { body } = await saveInTest(TimesheetForm.def, props, around(), { _key_per_personel: { _key: 5 } });
  expect(body).toMatchObject({
    maas: '50000',
    toplamsigortagun: '30.00',
    toplamsigortasaat: '225.00',
    toplambordrogun: '30.00',
    toplamfazlamesaisaat: '0.00',
    __from: 'data',
  });
  // `toEqual` also compares the length, so exactly one deduction may be there. Its key is 0
  // instead of the 50 of the monthly item, since it is a new line of this timesheet.
  expect(body!.m_kesintikalemleri).toEqual([
    expect.objectContaining({
      _key: 0,
      _key_per_kesinti: 3,
      kodu: 'AVNS',
      brutucretkesintisi: 'H',
      vergiden: 'H',
    }),
  ]);
});

// The 'type' step leaves the 25 days as text that is still being typed. The draft has to carry
// that text along, and restoring has to run the rules that depend on it: 25 × 7.5 = 187.50 hours.
test('days that were being typed when the app was closed still change hours and totals', async () => {
  const [before, now] = [
    await openWithSlowRates(TimesheetForm.def, { mod: 'New' }, around()),
    await openWithSlowRates(TimesheetForm.def, { mod: 'New' }, around()),
  ];
  await before.act(['_key_per_personel', { _key: 5 }], ['type', ['toplamsigortagun', '25']]);
  // The way through JSON leaves only what a stored draft can hold; functions and shared objects
  // would be lost or copied here as well.
  await restoreFormDraft(now.form, JSON.parse(JSON.stringify(createFormDraft(before.form))));
  expect(await now.save()).toMatchObject({
    toplamsigortagun: '25',
    toplamsigortasaat: '187.50',
    toplambordrogun: '25.00',
  });
});

// The list is switched to April only if its choice doesn't include that month. Several months at
// once that contain April stay chosen, so the user's selection isn't narrowed.
test.each<[shows: string, chosen: unknown[]]>([
  ['2026-01-31', [{ duzenlemetarihi: '2026-04-30' }]],
  ['2026-03-31,2026-04-30,0', []],
  ['2026-04-30', []],
])('the list that shows %s shows a timesheet that was saved for April', async (duzenlemetarihi, chosen) => {
  Object.assign(data, { donem_baslangic_tarihi: '2026-01-01', donem_bitis_tarihi: '2026-12-31' });
  const setOptions = jest.fn();
  const { parameters } = TimesheetList.def.record as RecordForm;
  // The list is a stub with just the chosen options and their setter, so `parameters` can use
  // nothing else of it here.
  const given = parameters!(undefined, { optionValues: { duzenlemetarihi }, setOptions } as any);
  const props = { mod: 'New', parameters: { ...given, _key_per_personel: { _key: 5 } } };
  await saveInTest(TimesheetForm.def, props, around(), { duzenlemetarihi: '2026-04-30' });
  // `flat` joins the arguments of all calls: [] means that the setter was never called, and one
  // object that it was called once.
  expect(setOptions.mock.calls.flat()).toEqual(chosen);
});

// Days and hours follow from each other at 7.5 hours a day: 20 days give 150 hours, and 100 hours
// give 13.33 days, counted as 13.50. A typed wage leaves the full month's days alone.
test.each<[typed: Values, follows: Values]>([
  [{ maas: '61000' }, { toplamsigortagun: '30.00' }],
  [{ toplamsigortagun: '20' }, { toplamsigortasaat: '150.00', toplambordrogun: '20.00' }],
  [{ toplamsigortasaat: '100' }, { toplamsigortagun: '13.50', toplambordrogun: '13.50' }],
])('another month keeps what was typed for the employee: %j', async (typed, follows) => {
  const march = { mod: 'New', parameters: { ay: '2026-03-31' } };
  const { act, form, save } = await openWithSlowRates(TimesheetForm.def, march, around());
  await act(['_key_per_personel', { _key: 5 }]);
  // The employee's own values have to be in the form before something is typed over them;
  // otherwise this would test the race that a later test is about.
  await form.waitForRules();
  await act(...Object.entries(typed), ['duzenlemetarihi', '2026-04-30']);
  await form.waitForRules();
  const body = await save();
  expect(body).toMatchObject({ ...typed, ...follows, duzenlemetarihi: '2026-04-30' });
  // The change of month asks for the monthly items again. They take the place of those of March,
  // so there is still one.
  expect(body!.m_kesintikalemleri).toHaveLength(1);
});

// The advance of 3000 was only due in March, so it has to go even though the user declines April's
// items. The monthly 250 is due in both months and stays once, neither lost nor doubled.
test.each<[string, monthly: Values[]]>([
  ['nothing else', []],
  ['a monthly one that nobody wants added again', [{ _key: 51, _key_per_kesinti: 4, tutar: '250' }]],
])('March’s advance isn’t kept back in April, too, where there is %s', async (_, monthly) => {
  const advance = { _key: 50, _key_per_kesinti: 3, tutar: '3000' };
  const answers = { 'Uyarı!': 'Evet' };
  // `answers` is the same object that the app looks into, so changing it here, before the question
  // is asked, lets the user agree in March and decline in April.
  const per_puantaj_personel_getir = ({ ay }: Values) => {
    const isMarch = ay === '2026-03-31';
    answers['Uyarı!'] = isMarch ? 'Evet' : 'Hayır';
    return { __kesintikalemleri: isMarch ? [advance, ...monthly] : monthly };
  };
  const march = { mod: 'New', parameters: { ay: '2026-03-31' } };
  const surroundings = around({ per_puantaj_personel_getir }, { answers });
  const { act, form, save } = await openWithSlowRates(TimesheetForm.def, march, surroundings);
  await act(['_key_per_personel', { _key: 5 }]);
  await form.waitForRules();
  await act(['duzenlemetarihi', '2026-04-30']);
  await form.waitForRules();
  // The default covers a body that is sent without the property, as may be when no line is left.
  const { m_kesintikalemleri: kept = [] } = (await save())!;
  expect(kept.map((line: Values) => line.tutar)).toEqual(monthly.map(line => line.tutar));
});

// The card's 50000 must not overwrite the typed 61000, but its hiring date still has to arrive. So
// the card fills in field by field what the user hasn't touched.
test('what was typed while the card is on its way stays, and days follow from hours', async () => {
  // `arrives` does nothing until the form asks for the card; then it becomes the function that
  // fulfils that request. It must therefore be called after the employee is chosen.
  let arrives: (card: Values) => void = () => {};
  const card = () => new Promise(done => (arrives = done));
  const { act, form, save } = await openWithSlowRates(
    TimesheetForm.def,
    { mod: 'New' },
    around({ per_personel_getir: card }),
  );
  await act(['_key_per_personel', { _key: 5 }], ['maas', '61000'], ['toplamsigortasaat', '100']);
  arrives({ maas: '50000', isebaslamatarihi: '2020-01-01' });
  await form.waitForRules();
  expect(await save()).toMatchObject({
    maas: '61000',
    toplamsigortasaat: '100',
    toplamsigortagun: '13.50',
    toplambordrogun: '13.50',
    isebaslamatarihi: '2020-01-01',
  });
});

// The 'rate' step delivers the answer about the exchange rate at that point of the sequence, and
// undefined stands for no known rate. A typed 40 stays whether the answer comes before or after
// it; only an untouched field takes 41.2.
test.each<[string, Steps, string]>([
  ['the day’s', [['rate', '41.2']], '41.2'],
  [
    'typed while that is on its way',
    [
      ['dovizkuru', '40'],
      ['rate', '41.2'],
    ],
    '40',
  ],
  [
    'typed where none is known',
    [
      ['rate', undefined],
      ['dovizkuru', '40'],
    ],
    '40',
  ],
])('a wage in dollars counts at a rate: %s', async (_, steps, dovizkuru) => {
  const template = [
    ...pages,
    page('Ücret', [field('x._key_sis_doviz', 'Döviz', 'combo'), field('x.dovizkuru', 'Kur', 'numeric')]),
  ];
  const { act, save } = await openWithSlowRates(
    TimesheetForm.def,
    { mod: 'New' },
    around({ sis_dinamik_ekran_getir: template }),
  );
  // Choosing the currency starts the request for the rate, so it has to come before the steps of
  // the row.
  await act(['_key_per_personel', { _key: 5 }], ['_key_sis_doviz', 1835], ...steps);
  expect(await save()).toMatchObject({ dovizkuru });
});

// Both edits are made while the card is still on its way. The wage has to survive the second one,
// and the items of the two months must lead to a single question and a single line.
test('a month that is changed before the card has come doesn’t lose the wage', async () => {
  // `setTimeout` passes the card on to `done` after 5 milliseconds, which is later than the edits.
  const card = () =>
    new Promise(done => setTimeout(done, 5, { maas: '50000', isebaslamatarihi: '2020-01-01' }));
  const edits = { _key_per_personel: { _key: 5 }, duzenlemetarihi: '2026-04-30' };
  const { body, app } = await saveInTest(
    TimesheetForm.def,
    { mod: 'New' },
    around({ per_personel_getir: card }),
    edits,
  );
  expect(body).toMatchObject({ maas: '50000', toplamsigortagun: '30.00' });
  expect(body!.m_kesintikalemleri).toHaveLength(1);
  expect(app.questionTitles.filter(title => title === 'Uyarı!')).toHaveLength(1);
});

// The state 'unknown' stands for an answer that couldn't be read. Since the employee is taken out
// again, the check for required fields stops the save, and the message is the one for a missing
// employee.
test('an employee whose card can’t be read is emptied, so that nobody gets a wage of 0', async () => {
  const none = { per_personel_getir: { state: 'unknown' } };
  const { open } = await saveInTest(TimesheetForm.def, { mod: 'New' }, around(none), {
    _key_per_personel: { _key: 5 },
  });
  expect(open.problem.get()).toBe('Personel bilgisi belirtilmelidir.');
});

// The numbers lie just above the limits: 31 insured days where the month has 30, 31.5 payroll days
// where 31 are allowed, and 20 stored hours + 70.25 = 90.25 where 90 are. An empty reply and an
// unreadable one are told apart: the first means that no constants are defined, the second stops
// the save because the limits can't be checked.
test.each<[string, Values, TestSetup['replies'], string]>([
  ['insured days', { toplamsigortagun: '31' }, {}, 'per00052'],
  [
    'payroll days',
    {},
    { per_personel_puantaj_getir: { ...sheet, toplambordrogun: '31.5' } },
    'Bordro gün sayısı 31 günü geçmemelidir',
  ],
  [
    'a month’s overtime',
    { m_ekkazanckalemleri: [{ saat: '70.25' }] },
    {},
    'Toplam fazla mesai saati 90 geçmemelidir',
  ],
  ['no constants', {}, { per_personel_parametre_getir: {} }, 'Aktif parametre tanımlanmamış.'],
  ['constants unread', {}, { per_personel_parametre_getir: { state: 'unknown' } }, 'okunamadı'],
  ['overtime unread', {}, { per_personel_puantaj_listele: { state: 'unknown' } }, 'okunamadı'],
])('%s: the timesheet stays open and says why', async (_, edits, replies, said) => {
  const { open, app } = await saveInTest(TimesheetForm.def, stored, around(replies), edits);
  expect(open.problem.get()).toContain(said);
  // A message alone isn't enough: the update must not have been sent either.
  expect(app.calls.map(call => call.method)).not.toContain('per_personel_puantaj_guncelle');
});

// The limits themselves are still allowed. The lists are empty because a correction sends only the
// lines that were changed; the server keeps the others.
test('at its monthly limits a timesheet is saved, with none of its untouched lines', async () => {
  const replies = {
    per_personel_puantaj_getir: { ...sheet, toplambordrogun: '31', toplamfazlamesaisaat: '90' },
  };
  const { body } = await saveInTest(TimesheetForm.def, stored, around(replies));
  expect(body).toMatchObject({
    _key: 1,
    m_ekkazanckalemleri: [],
    m_kesintikalemleri: [],
    toplamfazlamesaisaat: '90',
  });
});

/** Timesheets of employee 5 in January, March (the stored one of these tests, with 20 hours) and the year before. */
const yearWith = (hoursOfJanuary: string) =>
  around({
    per_personel_puantaj_listele: [
      { _key: 7, duzenlemetarihi: '2026-01-31', toplamfazlamesaisaat: hoursOfJanuary },
      { _key: 1, duzenlemetarihi: '2026-03-31', toplamfazlamesaisaat: '20.00' },
      { _key: 8, duzenlemetarihi: '2025-12-31', toplamfazlamesaisaat: '90.00' },
    ].map(row => ({ ...row, _key_per_personel: 5 })),
  });

// January's 240 hours and March's 20 leave 10 up to the limit, and the 90 of last December don't
// count. A correction replaces its own stored 20 by 30, so 240 + 30 = 270 passes. A copy adds to
// its source: 240 + 20 + 21 = 281 is too much.
test.each<[string, props: Values, added: string, isSaved: boolean]>([
  ['a new timesheet up to the limit', { mod: 'New' }, '10', true],
  ['a new timesheet above it', { mod: 'New' }, '11', false],
  ['a correction up to the limit', stored, '10', true],
  ['a correction above it', stored, '11', false],
  ['a copy, whose source counts, too', { ...stored, isDataCopy: true }, '1', false],
])('270 hours of overtime in a year: %s', async (_, props, saat, isSaved) => {
  // Spreading `false` adds nothing, so only a new timesheet gets an employee here; the stored one
  // has hers or his already. The line is added to those that exist.
  const edits = {
    ...(props.mod === 'New' && { _key_per_personel: { _key: 5 } }),
    m_ekkazanckalemleri: [{ saat }],
  };
  const { open } = await saveInTest(TimesheetForm.def, props, yearWith('240.00'), edits);
  expect(open.problem.get()).toBe(isSaved ? '' : 'per00054');
});

// 300 + 17 hours are still above 270, but fewer than the 300 + 20 that are stored. Reducing the
// overtime has to be possible, or such a year could never be put right.
test('a year with too much overtime can be corrected step by step', async () => {
  const { line, save } = await openWithSlowRates(TimesheetForm.def, stored, yearWith('300.00'));
  await line(TimesheetEarningForm.line, 'm_ekkazanckalemleri', 0, ['saat', '5']);
  expect(await save()).toMatchObject({ toplamfazlamesaisaat: '17.00' });
});

// The total is changed by the difference that this user made, not replaced by what the form shows.
// Otherwise the later save would undo the colleague's.
test('hours that a foreman changes change the total that is stored by then, which keeps a colleague’s hours; nobody is asked', async () => {
  let now: Values = sheet;
  const replies = around({ per_personel_puantaj_getir: () => now }, { rights: [] });
  const { app, form, line, save } = await openWithSlowRates(TimesheetForm.def, stored, replies);
  await line(TimesheetEarningForm.line, 'm_ekkazanckalemleri', 0, ['saat', '12']);
  // Against the record as it was opened, the line rises from 8 to 12 hours, so the total goes from
  // 20 to 24.
  expect(computeTotals(form as Form as Form<Timesheet>)).toEqual({
    toplamfazlamesaisaat: '24.00',
    toplambordrogun: '30',
  });
  const theirs = { _key: 14, _key_per_ekkazanc: { _key: 2 }, saat: '3', gun: '1' };
  const m_ekkazanckalemleri = [...sheet.m_ekkazanckalemleri, theirs];
  // From here on the server holds the colleague's extra line, with 3 hours and one day more. The
  // save has to read it again: 23 + 4 = 27 hours, and 31 payroll days.
  now = { ...sheet, toplamfazlamesaisaat: '23', toplambordrogun: '31', m_ekkazanckalemleri };
  expect(await save()).toMatchObject({ toplamfazlamesaisaat: '27.00', toplambordrogun: '31' });
  // The two users changed different lines, so only the usual question before saving appears.
  expect(app.questionTitles).toEqual(['Kaydet']);
});

// The copy is for employee 6, whose own monthly deduction of 100 is added to the copied 2500,
// hence 2600. Without rights the question still names the person and the days, but no amount.
test.each<[string, rights: string[] | undefined, named: string[]]>([
  [
    'names his days, his overtime and what is kept back from him',
    undefined,
    ['m_ekkazanckalemleri: 2 280,00', 'm_kesintikalemleri: 2 600,00'],
  ],
  ['tells no pay to who may not see it', [], []],
])('the question about somebody’s timesheet copied for another one %s', async (_, rights, named) => {
  const advance = { _key: 12, _key_per_kesinti: { _key: 4 }, tutar: '2500' };
  const copied = { ...sheet, duzenlemetarihi: '2026-03-31', m_kesintikalemleri: [advance] };
  const replies = { per_personel_puantaj_getir: copied };
  const { app } = await saveInTest(
    TimesheetForm.def,
    { ...stored, isDataCopy: true },
    around(replies, { rights }),
    {
      _key_per_personel: { _key: 6, adisoyadi: 'Ahu' },
    },
  );
  // The last question is the one before the save. Its first line is skipped, and the rest is
  // compared in full, so an additional line would fail, too.
  const [, ...asked] = app.questionTexts.at(-1)!.split('\n');
  expect(asked).toEqual(['Ahu', 'toplamsigortagun: 30', ...named]);
});

// Only leave that is unpaid and agreed on, 'O', is named. If the leave can't be read, the question
// says so, but the timesheet is saved all the same.
test.each<[string, leave: Values | undefined, says: string[]]>([
  ['unpaid', {}, ['Ücretsiz izin: 14.12.2026 - 17.12.2026, 3 gün']],
  ['paid', { _key_per_izinkarti: { _key: 4, aciklama: 'Mazeret İzni' } }, []],
  ['unpaid, but not agreed on', { onaydurumu: 'B' }, []],
  ['unknown, as no answer comes', undefined, ['Ücretsiz izinleri okunamadı, kontrol edin']],
])('the question about a timesheet names its month’s leave if that is %s', async (_, leave, says) => {
  const record = {
    baslangictarihi: '2026-12-14',
    bitistarihi: '2026-12-17',
    izinligunsayisi: '3.0000',
    _key_per_izinkarti: { _key: 3, aciklama: 'ÜCRETSİZ İZİN' },
    onaydurumu: 'O',
    ...leave,
  };
  // The list reply has only a key, so the dates, the kind and the approval have to come from
  // reading the record itself.
  const replies = {
    per_izinler_listele: [{ _key: 8 }],
    per_izinler_getir: leave ? record : { state: 'unknown' },
  };
  const december = { mod: 'New', parameters: { ay: '2026-12-31' } };
  const { app, body } = await saveInTest(TimesheetForm.def, december, around(replies), {
    _key_per_personel: { _key: 5 },
  });
  expect(body).toBeTruthy();
  expect(
    app.questionTexts
      .at(-1)!
      .split('\n')
      .filter(line => line.includes('izin')),
  ).toEqual(says);
  // The conditions look for leave that overlaps the month and not just for leave within it. In
  // December the upper bound falls into the next year.
  const { filters } = app.calls.find(({ method }) => method === 'per_izinler_listele')!.args;
  expect(filters.map(({ operator, value }: Values) => `${operator} ${value}`)).toEqual([
    '= 5',
    '< 2027-01-01',
    '> 2026-12-01',
  ]);
});

/**
 * Replaces the lines by a single one without an amount, unless `more` gives one.
 */
const overtime = (more: Values) => ({
  ...sheet,
  m_ekkazanckalemleri: [{ _key: 11, _key_per_ekkazanc: { _key: 2, aciklama: 'Fazla Mesai' }, ...more }],
});
// An amount of '0.00' counts as missing just as none does, but hours of '0' need no amount. Hours
// are named only where there are some, so the Sunday with one day appears by its name alone.
test.each<[string, rights: string[] | undefined, read: Values, now: Values, says: string[]]>([
  ['names overtime without an amount', undefined, { saat: '12.5' }, {}, ['Fazla Mesai 12,5 saat']],
  ['names a Sunday without one', undefined, { gun: '1', tutar: '0.00' }, {}, ['Fazla Mesai']],
  [
    'names overtime whose amount a foreman has emptied meanwhile',
    undefined,
    { saat: '11', tutar: '3135' },
    { saat: '12', tutar: null },
    ['Fazla Mesai 12 saat'],
  ],
  ['is silent where it is paid', undefined, { saat: '12.5', tutar: '3562.5' }, {}, []],
  ['is silent where nothing was worked', undefined, { saat: '0', tutar: null }, {}, []],
  ['tells nothing to who sees no wages', [], { saat: '12.5' }, {}, []],
])('the question about a timesheet %s', async (_, rights, read, now, says) => {
  const answers = [overtime(read)];
  // The first read empties the array; each later one gets the record with the foreman's changes.
  // The question has to show these, 12 hours without an amount, and not the 11 that the form was
  // opened with.
  const per_personel_puantaj_getir = () => answers.pop() ?? overtime({ ...read, ...now });
  const { app, body } = await saveInTest(
    TimesheetForm.def,
    stored,
    around({ per_personel_puantaj_getir }, { rights }),
    { toplamsigortagun: '29' },
  );
  expect(body).toMatchObject({ toplamsigortagun: '29' });
  const lines = app.questionTexts.at(-1)!.split('\n');
  expect(lines.filter(line => line.startsWith('Tutarı'))).toEqual(
    says.map(work => `Tutarı girilmemiş: ${work}`),
  );
});

// Unlike a correction, a copy sends its lines although nobody has changed them, since the new
// record has none yet. The record's own key is left out, or the source would be overwritten.
test('a copy sends its lines with their keys and marks the first one', async () => {
  const { body } = await saveInTest(TimesheetForm.def, { ...stored, isDataCopy: true }, around());
  expect(body!._key).toBeUndefined();
  expect(body!.m_kesintikalemleri).toMatchObject([
    { _key: 12, anaadres: '1' },
    { _key: 13, anaadres: '0' },
  ]);
});

// 8000 is below the minimum of 9000, which would normally lead to a message with the wage in it.
// Here the message would reveal what the form hides.
test('a wage that the user may not see is neither fetched, shown nor sent', async () => {
  const low = { _key: 1, _key_per_personel: { _key: 5, sigortagrubu: '2' }, maas: '8000', odemeturu: 'A' };
  const without = around({ per_personel_puantaj_getir: low }, { rights: [] });
  const { body, app } = await saveInTest(TimesheetForm.def, stored, without);
  expect(body).toMatchObject({ _key: 1 });
  for (const name of ['maas', 'sigortagrubu']) expect(body).not.toHaveProperty(name);
  expect(app.messages.join()).not.toContain('8000');
  expect(app.calls.map(call => call.method)).not.toContain('per_personel_getir');
});

// The stored wage is 40000 and the card's is 50000, so the result shows which one was used. Values
// that belong to one month only are emptied in the copy, unless the user has set them himself.
test.each<[string, Values, string[] | undefined, Values]>([
  ['has the wage of now', {}, undefined, { maas: '50000', toplamsigortagun: '30.00' }],
  ['keeps a wage that was typed', { maas: '61000' }, undefined, { maas: '61000' }],
  [
    'has neither last month’s reason for missing days nor its days of research',
    {},
    undefined,
    { _key_per_eksikgun: 0, argefaaliyetgunsayisi: null },
  ],
  ['keeps a reason that was chosen', { _key_per_eksikgun: { _key: 8 } }, undefined, { _key_per_eksikgun: 8 }],
  [
    'names nothing that may not be seen',
    {},
    [],
    { maas: undefined, sigortamatrahi: undefined, sigortagrubu: undefined },
  ],
])('a timesheet copied into another month %s', async (_, edits, rights, expected) => {
  // These fields have to be in the template: one that the form doesn't have couldn't show whether
  // it is hidden or emptied.
  const more = ['sigortamatrahi', 'argefaaliyetgunsayisi'].map(name => field(`x.${name}`, name, 'numeric'));
  const template = [...pages, page('Ücret', more)];
  const person = { _key: 5, sigortagrubu: '2' };
  const last = {
    _key: 1,
    _key_per_personel: person,
    maas: '40000',
    sigortamatrahi: '40000',
    _key_per_eksikgun: { _key: 9 },
    argefaaliyetgunsayisi: '12',
  };
  const replies = { sis_dinamik_ekran_getir: template, per_personel_puantaj_getir: last };
  const { body } = await saveInTest(
    TimesheetForm.def,
    { ...stored, isDataCopy: true },
    around(replies, { rights }),
    { ...edits, duzenlemetarihi: '2026-04-30' },
  );
  // Holds if laying the expected values over the body changes nothing. `toEqual` treats undefined
  // like a missing property, so `maas: undefined` demands that the body has no wage.
  expect({ ...body, ...expected }).toEqual(body);
});

// Without rights the amount would be passed on to another person without the user knowing it, so
// it is emptied. The line itself stays, and somebody who may see pay can fill it in. For the same
// person the amount is kept.
test.each<[string, string[] | undefined, Values, string | null]>([
  ['takes his aid along', [], {}, '2400'],
  ['pays it to nobody else unseen', [], { _key_per_personel: { _key: 6 } }, null],
  ['pays it to somebody else where it is seen', undefined, { _key_per_personel: { _key: 6 } }, '2400'],
])('a copy of somebody’s timesheet %s', async (_, rights, edits, tutar) => {
  const aid = { _key: 14, _key_per_sosyalyardim: { _key: 2 }, tutar: '2400' };
  const replies = { per_personel_puantaj_getir: { ...sheet, m_yardimkalemleri: [aid] } };
  const { body } = await saveInTest(
    TimesheetForm.def,
    { ...stored, isDataCopy: true },
    around(replies, { rights }),
    edits,
  );
  expect(body!.m_yardimkalemleri).toMatchObject([{ _key: 14, tutar }]);
});

const april = { duzenlemetarihi: '2026-04-30' };
// What came from the source's monthly items is taken out, and the items of the new month or person
// are put in; the 75 that somebody typed belongs to neither and stays. If the source's items are
// unknown, nothing can be told apart, so nothing is removed and nothing added either.
test.each<[string, Values, string[], unread: string]>([
  ['has April’s advance in place of March’s', april, ['75', '250', '1500'], ''],
  ['has the advance of whom it is made for', { _key_per_personel: { _key: 6 } }, ['75', '400'], ''],
  ['has nothing twice when March’s can’t be read', april, ['3000', '250', '75'], '5 2026-03-31'],
])('a timesheet’s copy %s', async (_, edits, kept, unread) => {
  // The items have other keys than the copied lines, and one writes its amount as 3000.00 instead
  // of 3000. They can only be matched by card and by the amount as a number; the card alone would
  // also take away the typed 75.
  const own = (_key: number, tutar: string, card = 3) => ({ _key, _key_per_kesinti: card, tutar });
  const monthly = own(51, '250', 4);
  const months: Record<string, Values[]> = {
    '5 2026-03-31': [own(50, '3000.00'), monthly],
    '5 2026-04-30': [monthly, own(52, '1500')],
    '6 2026-03-31': [own(60, '400')],
  };
  const typed = { _key: 13, _key_per_kesinti: { _key: 3 }, tutar: '75' };
  const replies = {
    // Answers by employee and month. The combination in `unread` can't be read; the empty text of
    // the other rows matches none.
    per_puantaj_personel_getir: ({ _key_per_personel, ay }: Values) => {
      const month = `${_key_per_personel} ${ay}`;
      return month === unread ? { state: 'unknown' } : { __kesintikalemleri: months[month] };
    },
    per_personel_puantaj_getir: {
      ...sheet,
      duzenlemetarihi: '2026-03-31',
      m_kesintikalemleri: [
        { _key: 11, _key_per_kesinti: { _key: 3 }, tutar: '3000' },
        { _key: 12, _key_per_kesinti: { _key: 4 }, tutar: '250' },
        typed,
      ],
    },
  };
  const { body } = await saveInTest(
    TimesheetForm.def,
    { ...stored, isDataCopy: true },
    around(replies),
    edits,
  );
  expect(body!.m_kesintikalemleri.map((line: Values) => line.tutar)).toEqual(kept);
});

// Lines with hours or days record what was worked in that month, so another month doesn't take
// them over, while the fixed 750 stays. For a colleague in the same month all are kept. In the
// last row the line is edited before the month changes, and the edit marks its 5 hours as meant
// for the new month.
test.each<[string, Values, string[]]>([
  ['another month has none of its hours and days', { duzenlemetarihi: '2026-04-30' }, ['750']],
  [
    'a colleague who was there with him has them, too',
    { _key_per_personel: { _key: 6 } },
    ['750', '3420', '900'],
  ],
  [
    'another month keeps the hours that were typed for it',
    { m_ekkazanckalemleri: [{ _key: 12, saat: '5', tutar: '1425' }], duzenlemetarihi: '2026-04-30' },
    ['750', '1425'],
  ],
])('a timesheet’s copy for %s', async (_, edits, paid) => {
  const line = (_key: number, tutar: string, more: Values) => ({
    _key,
    _key_per_ekkazanc: { _key },
    tutar,
    ...more,
  });
  // '0.00' is a text and thus truthy; it has to be compared as a number for this line to count as
  // one without hours and days.
  const m_ekkazanckalemleri = [
    line(11, '750', { saat: '0.00', gun: '0.00' }),
    line(12, '3420', { saat: '12' }),
    line(13, '900', { gun: '1' }),
  ];
  const replies = {
    per_personel_puantaj_getir: { ...sheet, duzenlemetarihi: '2026-03-31', m_ekkazanckalemleri },
  };
  const { body } = await saveInTest(
    TimesheetForm.def,
    { ...stored, isDataCopy: true },
    around(replies),
    edits,
  );
  expect(body!.m_ekkazanckalemleri.map((one: Values) => one.tutar)).toEqual(paid);
});

// The employee's branch 8 is in only one of the two branch lists. Its month of 28 days in the
// result proves that the constants were asked for that branch.
test('a timesheet uses the payroll parameters of its own branch', async () => {
  Object.assign(data, { subeler: [{ _key: 7, depolar: [] }], subeListIslem: [{ _key: 7 }, { _key: 8 }] });
  const branches = page('Şube', [field('x._key_sis_sube', 'Şube', 'combo')]);
  const replies = {
    sis_dinamik_ekran_getir: [...pages, branches],
    per_personel_getir: { _key: 5, _key_sis_sube: { _key: 8 } },
    // For any other branch the reply is empty, which would stop the save because no constants are
    // defined.
    per_personel_parametre_getir: ({ params }: Values) =>
      Number(params._key_sis_sube) === 8 ? { aygunsayisi: 28, maxfazlamesai: 270 } : {},
  };
  const { body } = await saveInTest(TimesheetForm.def, { mod: 'New' }, around(replies), {
    _key_per_personel: { _key: 5 },
  });
  expect(body).toMatchObject({ _key_sis_sube: 8, toplamsigortagun: '28.00' });
});

// Both cards have the same leaving date, 20 March, and only `durum` differs. With 'A' the date is
// disregarded and the full 30 days count; with 'P' it limits them to 20.
test.each<[string, string, string | null, string]>([
  ['took back his notice is paid for the whole month', 'A', null, '30.00'],
  ['has left is paid until then', 'P', '2026-03-20', '20.00'],
])('whoever %s', async (_, durum, left, days) => {
  const card = { _key: 5, durum, isebaslamatarihi: '2020-01-01', istenayrilmatarihi: '2026-03-20' };
  const leaving = page('Ücret', [field('per_personel.istenayrilmatarihi', 'Ayrılma')]);
  const surroundings = around({
    sis_dinamik_ekran_getir: [...pages, leaving],
    per_personel_getir: card,
    per_personel_puantaj_getir: { ...sheet, _key_per_personel: card, istenayrilmatarihi: left },
  });
  const march = { mod: 'New', parameters: { ay: '2026-03-31' } };
  const { body } = await saveInTest(TimesheetForm.def, march, surroundings, {
    _key_per_personel: { _key: 5 },
  });
  expect(body).toMatchObject({ istenayrilmatarihi: left, toplamsigortagun: days });
  // Correcting the stored timesheet must keep its own leaving date and the 19 typed days, and not
  // work them out again from the card.
  const corrected = await saveInTest(TimesheetForm.def, stored, surroundings, { toplamsigortagun: '19' });
  expect(corrected.body).toMatchObject({ istenayrilmatarihi: left, toplamsigortagun: '19' });
});

// The source belongs to branch 7 and the new employee to branch 8. Branch and wage both have to
// come from the card, not from the copied record.
test('a timesheet that is copied for an employee of another branch gets that branch', async () => {
  data.subeListIslem = [{ _key: 7 }, { _key: 8 }] as never;
  const replies = {
    sis_dinamik_ekran_getir: [...pages, page('Şube', [field('x._key_sis_sube', 'Şube', 'combo')])],
    per_personel_puantaj_getir: { ...sheet, _key_sis_sube: 7 },
    per_personel_getir: { _key: 6, maas: '60000', _key_sis_sube: { _key: 8 } },
  };
  const copy = { ...stored, isDataCopy: true };
  const { body } = await saveInTest(TimesheetForm.def, copy, around(replies), {
    _key_per_personel: { _key: 6 },
  });
  expect(body).toMatchObject({ maas: '60000', _key_sis_sube: 8 });
});

// The user can't see that a pay is attached to the hours, so changing them empties it and a
// message says that it must be entered again. Back at the stored 11 hours, the 3135 returns.
test.each<[string, Steps, string | null]>([
  ['changes the hours leaves the pay to those who do', [['saat', '0']], null],
  [
    'puts the hours right again changes nothing',
    [
      ['saat', '0'],
      ['saat', '11'],
    ],
    '3135',
  ],
])('overtime: who doesn’t see what is paid and %s', async (_, steps, tutar) => {
  const line = { _key: 11, _key_per_ekkazanc: { _key: 2 }, saat: '11', tutar: '3135' };
  const sheet = { _key: 1, _key_per_personel: { _key: 5 }, m_ekkazanckalemleri: [line] };
  const replies = around({ per_personel_puantaj_getir: sheet }, { rights: [] });
  const {
    form,
    app,
    line: edit,
    save,
  } = await openWithSlowRates(TimesheetForm.def, { ...stored, mod: 'Modify' }, replies);
  await edit(TimesheetEarningForm.line, 'm_ekkazanckalemleri', 0, ...steps);
  expect(form.lines('m_ekkazanckalemleri')[0]).toMatchObject({ tutar });
  expect(app.messages).toContainEqual(expect.stringContaining('yeniden girmeli'));
  const [sent] = (await save())!.m_ekkazanckalemleri;
  // A line that is back at its stored values counts as unchanged and isn't sent. A changed one is
  // sent with the pay expressly emptied, so that the old amount doesn't stay with the new hours.
  if (tutar) expect(sent).toBeUndefined();
  else expect(sent).toMatchObject({ _key: 11, saat: '0', tutar });
});

// In the first row the hours differ between both users, so the user decides about them; the pay
// that he may not see differs as well but must not be named. In the second row both have entered
// 12 hours, and the colleague's 3420 is kept because it already fits them.
test.each<[string, Values, string[], Values]>([
  ['is asked only about the hours', { tutar: '3500' }, ['Saat'], { saat: '12', tutar: null }],
  ['isn’t asked where those are the same', { saat: '12', tutar: '3420' }, [], { saat: '12', tutar: '3420' }],
])('overtime that a colleague pays otherwise meanwhile: who may not see that %s', async (...row) => {
  const [, theirs, asked, expected] = row;
  const of = (line: Values) => ({ _key: 1, _key_per_personel: { _key: 5 }, m_ekkazanckalemleri: [line] });
  const line = { _key: 11, _key_per_ekkazanc: { _key: 2 }, saat: '11', tutar: '3135' };
  let now = of(line);
  const replies = around({ per_personel_puantaj_getir: () => now }, { rights: [] });
  const { form, app, line: edit, open } = await openWithSlowRates(TimesheetForm.def, stored, replies);
  await edit(TimesheetEarningForm.line, 'm_ekkazanckalemleri', 0, ['saat', '12']);
  now = of({ ...line, ...theirs });
  const told: string[] = [];
  const { askUser } = app;
  // Wraps the app's function to note which fields the question about changes names, and then lets
  // it answer as usual. The pattern takes only lines that consist of a field's title.
  app.askUser = async (title, text, ...more) => {
    if (title === 'Bu Arada Değişmiş') told.push(...text.match(/^(Saat|Tutar)$/gm)!);
    return askUser(title, text, ...more);
  };
  await open.save();
  expect(told).toEqual(asked);
  expect(form.lines('m_ekkazanckalemleri')[0]).toMatchObject(expected);
});

// The month entered last outlives the form, since each call of `saveInTest` opens a new one.
test('a new timesheet is of the month that the list shows, else of the one entered last', async () => {
  const monthIn = async (ay?: string) => {
    const props = { mod: 'New', parameters: ay ? { ay } : {} };
    const { open, body } = await saveInTest(TimesheetForm.def, props, around(), {
      _key_per_personel: { _key: 5 },
    });
    // If no body was sent, the month is taken from the form that stayed open.
    return body?.duzenlemetarihi ?? open.form?.values.duzenlemetarihi;
  };
  expect(await monthIn('2025-11-30')).toBe('2025-11-30');
  // Somebody corrects an older one in between.
  const old = { per_personel_puantaj_getir: { ...sheet, duzenlemetarihi: '2025-08-31' } };
  // Only new timesheets set the remembered month. This correction of August is really saved, as
  // `closed` shows, and still leaves November in place.
  const { closed } = await saveInTest(TimesheetForm.def, stored, around(old), { toplamsigortagun: '29' });
  expect(closed).toBeTruthy();
  // A list that shows several months gives no single one to begin with, so the remembered month is
  // used.
  expect(await monthIn('2025-01-31,2025-02-28,0')).toBe('2025-11-30');
});
