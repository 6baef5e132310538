/*
 * Checks that the main currency has the rate 1, asked for alone or added to a list.
 */
import { data } from './data';
import { withMainCurrency } from './mainCurrency';
import { zxcommon } from './zxcommon';

test('the main currency has the rate 1 without asking the server', async () => {
  Object.assign(data, { anadovizkey: '2204', anadovizadi: 'TRY' });
  expect(await zxcommon.getDovizKurWithDate('2204', '2027-02-14', 'sis.doviz.genel')).toBe(1);
  const dollar = { _key: '2205', adi: 'USD', kur1: '41.2' };
  // A number here but text in `data`: the keys must still match, or lira would appear twice.
  const lira = { _key: 2204, adi: 'TRY', kur1: '1.0000000000' };
  expect(withMainCurrency([dollar])).toEqual([expect.objectContaining({ adi: 'TRY', kur1: '1' }), dollar]);
  expect(withMainCurrency([dollar, lira])).toEqual([dollar, lira]);
});
