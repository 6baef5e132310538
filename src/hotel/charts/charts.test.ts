/*
 * Checks month arithmetic and the Turkish chart summaries against fixed figures. The summary tests
 * share a helper that starts from a hotel without rooms or beds.
 */
import { addMonths, chartKinds } from './chartKinds';
import { describeChart } from './describeChart';

test('months end on their last day, and November is followed by one month', () => {
  expect(addMonths('2026-01-31', 1)).toBe('2026-02-28');
  expect(addMonths('2026-12-15', 2)).toBe('2027-02-15');
  const { moveDay } = chartKinds[4]!;
  // The third argument shortens the step: with 30 November one month forward is enough, while with
  // 31 October the same step goes two months.
  expect(moveDay('2026-11-10', 1, '2026-11-30')).toBe('2026-12-10');
  expect(moveDay('2026-10-10', 1, '2026-10-31')).toBe('2026-12-10');
  expect(moveDay('2026-12-10', -1, '2026-11-30')).toBe('2026-10-10');
});

const data = (ozet: Record<string, unknown>, more = {}) => ({
  gunler: [],
  ozet,
  otelOdaSayisi: 0,
  otelKisiKapasitesi: 0,
  ...more,
});

test('a hotel without rooms is full, one without beds is empty', () => {
  // 9 makes 10 days, but 0 rooms times 10 is still 0, so both percentages are fallbacks.
  const line = describeChart(chartKinds[0]!, data({ gunsayisi: 9, toplamodasatisi: 3 }));
  expect(line).toContain('( %0.00 ) , Oda Satışı: 3/0 ( %100.00 )');
});

test('averages count the first day too; another currency has a line of its own', () => {
  // 6 makes 7 days: 700 / 7 = 100.00 and 70 / 7 = 10.00.
  const ozet = { gunsayisi: 6, toplamodageliri: '700', toplamodagelirikarsilastirma: '70' };
  const [own, other] = describeChart(chartKinds[2]!, data(ozet), 'USD').split('\n');
  expect(own).toContain('Toplam Oda Geliri(Acente):  700 , Ort. Oda Geliri(Acente):  100.00');
  expect(other).toContain('[KD] USD [Toplam Oda Geliri(Acente):  70.00 , Ort. Oda Geliri(Acente):  10.00]');
});
