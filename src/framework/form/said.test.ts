/*
 * Checks which lines are read out before a booking: the title and names, then the day if it isn't
 * today, and the period if today lies outside it.
 */
import { data } from '@/core/data';
import { today } from '@/core/days';
import { beforeBooking } from './said';

test.each([
  ['today', today(), []],
  ['today with an hour', `${today()} 10:00:00`, []],
  ['in last year’s books', '2025-12-31', ['Tarih: 31.12.2025']],
  ['without a day', null, []],
])('whoever books something %s reads its day where it isn’t today', (_, day, said) => {
  expect(beforeBooking('Kasa Tahsilat', ['Ayşe Ltd.'], day)).toEqual(['Kasa Tahsilat', 'Ayşe Ltd.', ...said]);
});

test('a reception that still works in last year’s books reads that today’s money goes there', () => {
  // These dates stay in the shared data, so a test added below would run in 2020 too.
  Object.assign(data, { donem_baslangic_tarihi: '2020-01-01', donem_bitis_tarihi: '2020-12-31' });
  const [, date, books] = beforeBooking('Odadan Tahsilat (Kasa)', [], today());
  expect([date, books]).toEqual([expect.stringContaining('Tarih: '), 'Dönem: 2020']);
  // A past day inside the period adds the date but no period.
  expect(beforeBooking('Kasa Tahsilat', [], '2020-12-31')).toHaveLength(2);
});
