/** @jest-environment node */
import { queryRows, type Row } from './queryRows.ts';

/**
 * The two long keys differ by one and are too large for a number, which would round them to the
 * same value. A comparison that loses digits would therefore find both. `vade` is empty in the
 * first row and missing in the third.
 */
const rows: Row[] = [
  {
    no: 1,
    kod: '0012',
    ad: 'ISPARTA halısı',
    tutar: '3.0000000000',
    tarih: '2026-03-01',
    key: 9223365439785136625n,
    vade: '',
    durum: '+ Bekleyen Miktarlar Var',
  },
  {
    no: 2,
    kod: '12',
    ad: 'ışık',
    tutar: '20.5000000000',
    tarih: '2026-03-02 08:15:00',
    key: 9223365439785136626n,
    vade: '2026-02-01',
    durum: '- Tamamı Sevk Edilmiş',
  },
  {
    no: 3,
    kod: 'A',
    ad: 'İğne, iplik',
    tutar: '100.0000000000',
    tarih: '2025-12-31',
    key: 0,
    durum: '+ Bekleyen Miktarlar Var',
    etiket: [5, 7],
  },
];
const found = (args: Row) => queryRows(rows, args).map(row => row.no);
const filter = (field: string, operator: string, value: unknown) =>
  found({ filters: [{ field, operator, value }] });

// Several cases pin down a boundary: "12" doesn't find the code "0012", the range "3:100" leaves
// out 100, and an empty `vade` isn't earlier than any date. "2026-3-2" finds a cell that also has
// a time, because the cell is cut to the length of the typed date.
test.each<[string, string, unknown, number[]]>([
  ['tutar', '=', '3', [1]],
  ['tutar', '>', 20, [2, 3]],
  ['tutar', '>=', '20,5', [2, 3]],
  ['kod', '=', '12', [2]],
  ['key', '=', '9223365439785136626', [2]],
  ['key', '!=', 9223365439785136625n, [2, 3]],
  ['key', 'IN', '9223365439785136625,0', [1, 3]],
  ['ad', '=', 'IŞIK', [2]],
  ['ad', 'LIKE', 'ısparta', [1]],
  ['ad', 'IN', 'İğne, iplik', [3]],
  ['ad', 'NOT IN', ['ışık'], [1, 3]],
  ['durum', '!', '-', [1, 3]],
  ['tarih', '=', '2026-3-2', [2]],
  ['tarih', '<', '2026-03-01', [3]],
  ['vade', '<', '2026-03-01', [2]],
  ['vade', '', '>=2025-01-01', [2]],
  ['tarih', '', '02.03.2026', [2]],
  ['etiket', 'ANY', '7', [3]],
  ['tutar', '', '3:100', [1, 2]],
  ['tutar', '', '>=100', [3]],
  ['ad', '', '!halı', [2, 3]],
  ['ad', '=', '', [1, 2, 3]],
])('%s %s %s', (field, operator, value, expected) => {
  expect(filter(field, operator, value)).toEqual(expected);
});

test('groups, empty entries and an emptied search box restrict nothing', () => {
  // Only the first group holds a condition, so rows 2 and 3 remain, with 20.5 and 100.
  const groups = [[{ field: 'tutar', operator: '>', value: 5 }], '', {}, null, []];
  expect(found({ filters: groups, params: { __whereOR: [{ OR: [] }] } })).toEqual([2, 3]);
  expect(found({ filters: '', sorts: '', params: '', limit: '', offset: '' })).toEqual([1, 2, 3]);
  expect(found({ params: { __whereOR: [{ OR: [{ AND: [['ad', '']] }] }] } })).toEqual([1, 2, 3]);
});

test('a search tree joins pairs and triples', () => {
  // A pair means "contains". Row 3 matches by name and row 1 by code, and `__whereOR` needs only
  // one of the two.
  const either = [{ OR: [{ AND: [['ad', 'iplik']] }, { AND: [['kod', '0012']] }] }];
  expect(found({ params: { __whereOR: either } })).toEqual([1, 3]);
  expect(
    found({
      params: {
        __where: [
          {
            AND: [
              ['tutar', '>', 5],
              {
                OR: [
                  ['ad', 'iplik'],
                  ['kod', '=', '0012'],
                ],
              },
            ],
          },
        ],
      },
    }),
  ).toEqual([3]);
  // A list of several entries must consist of triples only. Here the second is a tree, so the call
  // throws, and the message names the parameter.
  const mixed = [['tutar', '>', 5], { OR: [['ad', 'iplik']] }];
  expect(() => found({ params: { __where: mixed } })).toThrow('__where');
});

test('sorts by Turkish letters and by number, and pages without repeating', () => {
  const sorted = (field: string, sorttype: string, more = {}) =>
    found({ sorts: [{ field, sorttype }], ...more });
  // In Turkish order "ı" comes before "i", and "s" before "ş", so ISPARTA precedes ışık and İğne
  // comes last.
  expect(sorted('ad', 'ASC')).toEqual([1, 2, 3]);
  expect(sorted('tutar', 'DESC')).toEqual([3, 2, 1]);
  // Rows 1 and 3 have the same `durum`, so paging meets a tie. Offset 3 is past the end and adds
  // nothing, which leaves three rows from four pages.
  expect([0, 1, 2, 3].flatMap(offset => sorted('durum', 'ASC', { limit: 1, offset }))).toHaveLength(3);
  expect(sorted('tutar', 'ASC', { limit: 25, offset: 25 })).toEqual([]);
});
