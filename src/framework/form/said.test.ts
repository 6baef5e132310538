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
