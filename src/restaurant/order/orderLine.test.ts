/*
 * Checks the pure functions that price an order line and those that look for a sent order whose
 * answer was lost. Nothing here calls the server: lines come from the local `line` and `there`
 * helpers, dishes and currencies from the shared test data. The search cases depend on the login
 * in the global `data`, so they set it first.
 */
import { data } from '@/core/data';
import { dish, LIRA, tableLine, testRestaurantData } from '@/restaurant/shared/testing';
import {
  dishPrice,
  findSentLines,
  type OrderLine,
  type StoredLine,
  totalText,
  withAmounts,
  withCampaign,
} from './orderLine';

/**
 * Overrides go in before `withAmounts` runs, so the three amounts follow from them. The cast is
 * needed because many fields are left out.
 */
const line = (more: Partial<OrderLine> = {}) =>
  withAmounts({
    stokaciklamasi: 'Künefe',
    miktar: '1',
    porsiyon: '1',
    birimfiyati: '220',
    dovizkuru: '1',
    indirimorani: '0',
    kdv: '10',
    kdvdurumu: 'D',
    kisino: '1',
    _key_rst_garson: 3,
    ...more,
  } as OrderLine);

// Columns after the overrides: to pay, discount, and the VAT within what is to be paid. With 'D'
// the price includes VAT: 220 - 220 / 1.10 = 20. With 'H' it is added: 220 + 22 = 242.
test.each<[string, Partial<OrderLine>, string, string, string]>([
  ['one', {}, '220.00', '0.00', '20.00'],
  ['two and a half portions', { miktar: '2', porsiyon: '0.5' }, '220.00', '0.00', '20.00'],
  ['a treat', { indirimorani: '100' }, '0.00', '220.00', '0.00'],
  ['in euro at 48.1234', { birimfiyati: '3.5', dovizkuru: '48.1234' }, '168.43', '0.00', '15.31'],
  ['a third off an odd price', { birimfiyati: '99.99', indirimorani: '33' }, '66.99', '33.00', '6.09'],
  ['with its tax on top', { kdvdurumu: 'H' }, '242.00', '0.00', '22.00'],
  ['what a double gets wrong', { birimfiyati: '1.005', miktar: '1' }, '1.01', '0.00', '0.09'],
])('%s', (_, more, tutari, indirimtutari, kdvtutari) => {
  expect(line(more)).toMatchObject({ tutari, indirimtutari, kdvtutari });
});

test('a sum of many small amounts is exact', () => {
  expect(totalText(Array.from({ length: 30 }, () => ({ tutari: '0.10' })))).toBe('3.00');
});

test("a branch's own price comes first; the currency is that of the kind of price", () => {
  const kebab = dish('Adana', 385, { fiyat2: 12, _key_sis_doviz_bilgi: [LIRA, 2], subefiyat_9: 400 });
  expect(dishPrice(kebab, 'fiyat1', 1)).toEqual({ birimfiyati: '385', _key_sis_doviz: LIRA });
  // Only the price changes with the branch: the currency is still the first entry, that of
  // "fiyat1".
  expect(dishPrice(kebab, 'fiyat1', 9)).toEqual({ birimfiyati: '400', _key_sis_doviz: LIRA });
  expect(dishPrice(kebab, 'fiyat2', 1)).toEqual({ birimfiyati: '12', _key_sis_doviz: 2 });
});

test('a campaign names its price, or which of the prices holds', () => {
  const restaurantData = testRestaurantData();
  const tea = dish('Çay', 30, { fiyat3: 20, _key_sis_doviz_bilgi: [LIRA, LIRA, LIRA] });
  const campaign = { _key_rst_kampanya: 8, aciklama: 'Mutlu Saat', indirimorani: '10', dovizkey: 2 };
  const own = { ...campaign, fiyattipi: 'S', sabitfiyat: '1' };
  // The fixed price is in currency 2, so 27.00 is 1 × a rate of 30, less 10%.
  expect(withCampaign(line(), tea, own, restaurantData.currencies)).toMatchObject({
    birimfiyati: '1',
    tutari: '27.00',
  });
  const third = { ...campaign, fiyattipi: '3', sabitfiyat: '0' };
  // Here `fiyat3` gives the price, 20 less 10%, and its currency comes from the dish, not from
  // `dovizkey`.
  expect(withCampaign(line(), tea, third, restaurantData.currencies)).toMatchObject({
    birimfiyati: '20',
    tutari: '18.00',
  });
});

const ayran = { _key_scf_stokkart: 8, stokaciklamasi: 'Ayran' };
const there = (key: number, more = {}) =>
  tableLine('Künefe', 220, { _key: key, _key_rst_garson: 3, ...more });
// `own` counts complete copies of the order. `like` is at most 1, because similar lines are put
// together in one candidate.
test.each<[string, Partial<OrderLine>[], StoredLine[], own: number, like: number]>([
  ['is there', [{}, {}], [there(2), there(3)], 1, 0],
  ['is there twice', [{}], [there(2), there(3)], 2, 0],
  ['isn’t there: only what stood there before', [{}], [there(1)], 0, 0],
  ['isn’t there: a colleague has ordered the same', [{}], [there(2, { _key_rst_garson: 4 })], 0, 0],
  ['isn’t there: a colleague has, under the same waiter’s name', [{}], [there(2, { _user: 6 })], 0, 0],
  ['may be there: somebody has returned one of two', [{ miktar: '2' }], [there(2)], 0, 1],
  ['may be there: a half of it', [{}, ayran], [there(2)], 0, 1],
  [
    'may be there: nobody knows whose it is',
    [{ _key_rst_garson: '' }],
    [there(2, { _key_rst_garson: 0 })],
    0,
    1,
  ],
])('an order whose answer was lost %s', (_, lines, now, own, like) => {
  data.kullaniciKey = 5;
  // Key 1 stood on the table before, so `there(1)` can't be a match.
  const traces = findSentLines({ lines: lines.map(more => line(more)), known: [1] }, now);
  expect([traces.matches.length, traces.candidates?.length ?? 0]).toEqual([own, like]);
});
