/*
 * Runs the conditions of `createWideSearch` against three sample rows through the demo server's
 * `queryRows`, and compares the `no` of the rows that remain. A text that yields no condition
 * gives undefined, which is kept apart from the empty list of a search without hits.
 */
import { data } from '@/core/data';
import { queryRows } from '../../../demo-server/queryRows.ts';
import { mergeParts } from './listRequest';
import { createWideSearch } from './wideSearch';

const rows = [
  { no: 1, unvan: 'Taşılgaz Gıda Ltd. Şti.', tel: '0212 000 00 01', tutar: '5000.0000000000', durum: 'A' },
  { no: 2, unvan: 'GÖKSERPİN', tel: '', tutar: '1234.5650000000', tarih: '2026-03-01', durum: 'X' },
  { no: 3, unvan: 'Kırtasiye', tel: '', tutar: '-1234.5000000000', tarih: '2026-03-02', durum: 'A' },
];
const fields = [
  { name: 'unvan' },
  { name: 'tel' },
  { name: 'tutar', type: 'numeric' },
  { name: 'tarih', type: 'date' },
  { name: 'durum', valueTexts: { X: 'İptal', A: '' } },
];
const found = (text: string) => {
  const part = createWideSearch(text, fields);
  return part && queryRows(rows, mergeParts([part], 'class')!).map(row => row.no);
};

// "1 234,57 TL" stays one word and asks for 1234.565 up to, but not including, 1234.58, so row 2
// lies exactly on the lower limit. The slash in "gıda / ltd" is dropped, as it has no letter or
// digit.
test.each<[string, number[] | undefined]>([
  ['şti taşılgaz', [1]],
  ['TASILGAZ', [1]],
  ['gokserpin', [2]],
  ['kırtaşiye', [3]],
  ['212 000', [1]],
  ['5.000', [1]],
  ['1 234,57 TL', [2]],
  ['1\u00a0234,57\u00a0TL', [2]],
  ['1.234,56', [2]],
  ['1234', [2]],
  ['-1234', [3]],
  ['1.3.2026', [2]],
  ['iptal', [2]],
  ['gıda / ltd', [1]],
  ['gıda kırtasiye', []],
  ['—', undefined],
])('%s', (text, expected) => {
  data.lang = 'tr';
  expect(found(text)).toEqual(expected);
});

test('a word that no field can hold restricts the rows to none, not to all', () => {
  expect(createWideSearch('Ahmet 5', [{ name: 'tutar', type: 'numeric' }])).toBeUndefined();
});
