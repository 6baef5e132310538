/*
 * Checks the texts that a user reads before a save: the record's kind and day as lines of the
 * question, and single field values as names. The first tests run `describeKindAndDate` as a rule
 * through `ruleConfirmationTexts`; the others call `formatValue` on a made-up field.
 */
import { data } from '@/core/data';
import { today } from '@/core/days';
import { ruleConfirmationTexts } from '@/framework/question/testing';
import { describeKindAndDate, formatValue } from './formConfirmation';
import { field } from './template';

test.each([
  ['today', today(), []],
  ['today with an hour', `${today()} 10:00:00`, []],
  ['in last year’s books', '2025-12-31', ['Tarih: 31.12.2025']],
  ['without a day', null, []],
])('whoever books something %s reads its day where it isn’t today', async (_, day, said) => {
  // Only the first ten characters of the day count, so today with an hour still adds no line.
  expect(await ruleConfirmationTexts([() => describeKindAndDate('Kasa Tahsilat', day)], 0)).toEqual([
    'Kasa Tahsilat',
    ...said,
  ]);
});

test('a reception that still works in last year’s books reads that today’s money goes there', async () => {
  Object.assign(data, { donem_baslangic_tarihi: '2020-01-01', donem_bitis_tarihi: '2020-12-31' });
  const [, date, books, why] = await ruleConfirmationTexts(
    [() => describeKindAndDate('Odadan Tahsilat (Kasa)', today())],
    0,
  );
  // Today's date is normally left out, but outside the period it is named, followed by two
  // warnings.
  expect([date, books, why]).toEqual([
    expect.stringContaining('Tarih: '),
    'Dönem: 2020',
    expect.stringContaining('açık dönemin dışında'),
  ]);
  // The period includes its last day: just kind and date, no warnings.
  expect(
    await ruleConfirmationTexts([() => describeKindAndDate('Kasa Tahsilat', '2020-12-31')], 0),
  ).toHaveLength(2);
});

test.each([
  [2n, 'Mağaza'],
  [{ _key: 9, depoadi: 'Sahil Depo' }, 'Sahil Depo'],
  [{ _key: 9 }, ''],
])('a warehouse is told by its name, offered or not: %j', (value, name) => {
  // Key 2n finds its name in `widgetinit`; key 9 isn't offered there, so the name comes from the
  // value's own `depoadi`, or is "" without one.
  expect(
    formatValue(field('fis._key_sis_depo', 'Depo', 'combo', { widgetinit: '[[2, "Mağaza"]]' }), value),
  ).toBe(name);
});

test.each([
  [
    [
      { _key: 1, adi: 'Ayşe' },
      { _key: 2, adi: 'Mert' },
    ],
    'Ayşe, Mert',
  ],
  [[], ''],
])('the people of a task are told by their names: %j', (value, names) => {
  expect(formatValue(field('gorev.kisiler', 'İlgili', 'mlookup', { targetresultkey: 'adi' }), value)).toBe(
    names,
  );
});
