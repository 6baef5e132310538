/*
 * Checks how typed, picked and scanned input turns into rows, line entries and queries: packs
 * spread over a size and colour grid, codes gathered into rows, filters for serials and lots, and
 * gifts chosen from a promotion. The helpers are called directly on plain values, without opening
 * a document session. The filters are checked as text and, for material slips, also by running
 * them over sample rows with the demo server's queryRows. The test of quantities typed after a
 * code is one long sequence on one list, so each of its steps depends on those before it.
 */
import type { SifType } from '@/core/documentKinds';
import { Observable } from '@/core/observable';
import type { FeatureValue, ProductVariant } from '@/core/records/stock';
import type { CollectedCode } from '@/framework/barcode/collectedCode';
import type { Row } from '@/framework/session/editingSession';
import { queryRows } from '../../../demo-server/queryRows.ts';
import { selectedGifts } from '../lines/promotions';
import { QuantityOfLastCode, serialOrLotQuery, withCollectedCode, withPickedNumbers } from './codeCollection';
import { cellId, createVariantEntries, createVariantGrid, sumOfCells, withPacksInRow } from './variantGrid';

const value = (_key: number, aciklama: string) => ({ _key, aciklama });
/**
 * Sizes have the keys 1 to 3 and colours 8 and 9, so an expected '3-8' below reads as L in red.
 */
const [S, M, L, red, blue] = [
  value(1, 'S'),
  value(2, 'M'),
  value(3, 'L'),
  value(8, 'Kırmızı'),
  value(9, 'Mavi'),
];
/**
 * The share, asorti, is how many pieces of this variant one pack holds.
 */
const variant = (_key: number, size: FeatureValue, colour: FeatureValue, asorti: number): ProductVariant => ({
  _key,
  asorti,
  _key_scf_stokkart_ozellik1: size,
  _key_scf_stokkart_ozellik2: colour,
  _key_scf_stokkart_ozellik3: '',
});
// Red comes in no M.
const grid = createVariantGrid([
  variant(11, S, red, 1),
  variant(12, S, blue, 1),
  variant(13, M, blue, 2),
  variant(14, L, red, 3),
]);
/**
 * The cast only tells the compiler that both rows exist. Red is the first row because its variant
 * comes first in the list above.
 */
const [redRow, blueRow] = grid.rows as [(typeof grid.rows)[0], (typeof grid.rows)[0]];

test('packs are divided among the variants by their shares, also if a combination doesn’t exist', () => {
  // S occurs in two variants but gets one column.
  expect(grid.columns).toEqual([S, M, L]);
  // Two packs give 2 × 1 in S and 2 × 3 in L. M stays empty because no red variant exists there to
  // take a share.
  const cells = withPacksInRow(grid, {}, redRow, '2');
  expect(grid.columns.map(column => cells[cellId(redRow, column)])).toEqual(['2', '', '6']);
  expect(sumOfCells(cells, [redRow], grid.columns)).toBe('8');
  // The typed 0 for blue in S must produce no entry, which leaves two red entries and one blue.
  const both = { ...cells, [cellId(blueRow, M)]: '5', [cellId(blueRow, S)]: '0' };
  // Entries follow the grid row by row, and the typed strings become numbers: '12.50' is sent as
  // 12.5.
  expect(createVariantEntries(grid, both, '12.50')).toMatchObject([
    { miktar: 2, ozellikkeys: '1-8', _key: 11, birimfiyati: 12.5 },
    { miktar: 6, ozellikkeys: '3-8', _key: 14 },
    {
      miktar: 5,
      ozellikkeys: '2-9',
      _key: 13,
      _key_scf_stokkart_ozellik1: '2',
      _key_scf_stokkart_ozellik2: '9',
    },
  ]);
  // From the list of goods they come without a price: the document has its own.
  expect(createVariantEntries(grid, both, undefined).some(one => 'birimfiyati' in one)).toBe(false);
});

// Each case has the mode, the codes in the order they are read, and the rows they leave. A new
// code goes to the top, while a known barcode or lot grows in place: A with 1.5 and then 1 becomes
// 2.5 below B. Serials are never added up, so a serial read twice stays visible as two rows.
test.each<['Barkod' | 'Seri' | 'Lot', CollectedCode[], CollectedCode[]]>([
  [
    'Barkod',
    [
      { no: 'A', miktar: '1.5' },
      { no: 'B', miktar: '1' },
      { no: 'A', miktar: '1' },
    ],
    [
      { no: 'B', miktar: '1' },
      { no: 'A', miktar: '2.5' },
    ],
  ],
  [
    'Seri',
    [
      { no: 'A', miktar: '1' },
      { no: 'A', miktar: '1' },
    ],
    [
      { no: 'A', miktar: '1', turu: 'S' },
      { no: 'A', miktar: '1', turu: 'S' },
    ],
  ],
  [
    'Lot',
    [
      { no: 'A', miktar: '2' },
      { no: 'A', miktar: '3' },
    ],
    [{ no: 'A', miktar: '5', turu: 'L' }],
  ],
  // Without a number a lot takes the rest of its line. One that has a number gets a piece more.
  [
    'Lot',
    [{ no: 'A', miktar: '3' }, { no: 'B' }, { no: 'C' }, { no: 'A' }, { no: 'B' }, { no: 'C', miktar: '2' }],
    [
      { no: 'C', miktar: '2', turu: 'L' },
      { no: 'B', turu: 'L' },
      { no: 'A', miktar: '4', turu: 'L' },
    ],
  ],
])('%s: codes that are read again', (mode, codes, rows) => {
  // Each code is applied to the result of the one before, as if they were read one after the
  // other.
  expect(codes.reduce<CollectedCode[]>((all, code) => withCollectedCode(all, mode, code), [])).toEqual(rows);
});

// A has 2 typed and 4 picked, which makes 6, and its row gets no key. B is new, so it goes to the
// top with the picked key as serilot_key.
test('a lot that is picked in the list adds to the typed one; a new one has its key', () => {
  const rows = withPickedNumbers([{ no: 'A', miktar: '2', turu: 'L' }], 'Lot', [
    { numarasi: 'A', selectedMiktar: 4, _key: 5 },
    { numarasi: 'B', selectedMiktar: 1, _key: 6 },
  ]);
  expect(rows).toEqual([
    { no: 'B', miktar: '1', turu: 'L', serilot_key: 6 },
    { no: 'A', miktar: '6', turu: 'L' },
  ]);
});

const BAG = '2700042030004';
test('digits typed after a code are its quantity, and add to what its row had before', () => {
  const list = new Observable<CollectedCode[]>([{ no: 'A', miktar: '2' }]);
  const newest = new QuantityOfLastCode(list);
  // The row of 2 grows to 3 here. The 36 then replaces only the piece just collected, so the
  // result is 2 + 36 = 38.
  newest.collect('Barkod', { no: 'A', miktar: '1' });
  newest.setLastQuantity('36');
  expect(list.get()).toEqual([{ no: 'A', miktar: '38' }]);
  // Setting a quantity returns a function that undoes it; calling it at once brings back 38.
  newest.setLastQuantity('24')();
  expect(list.get()).toEqual([{ no: 'A', miktar: '38' }]);
  // One that is there already stays in its place.
  newest.collect('Barkod', { no: 'C', miktar: '1' });
  // C now stands above A, yet A is the last code: what counts is the order of reading, not the
  // place in the list.
  newest.collect('Barkod', { no: 'A', miktar: '1' });
  expect([newest.lastCodeState, newest.lastScan?.name]).toEqual(['open', 'A']);
  list.set([{ no: 'A', miktar: '38' }]);
  // A code that was read by mistake leaves the one before it.
  newest.collect('Barkod', { no: 'B', miktar: '1' });
  // B was new and therefore first, so dropping the first row removes exactly the code read by
  // mistake.
  list.set(list.get().slice(1));
  expect([newest.lastCodeState, newest.lastScan?.name]).toEqual(['removed', 'A']);
  // With B gone, typed digits belong to A and are its whole quantity: 38 gives 38 and isn't added
  // to the 38 already there.
  newest.setLastQuantity('6')();
  newest.setLastQuantity('38');
  expect(list.get()).toEqual([{ no: 'A', miktar: '38' }]);
  // The weight of an opened bag, beside a whole one.
  for (const no of [BAG, BAG]) newest.collect('Barkod', { no, miktar: '1' });
  // Unlike A above, the two readings end up as separate rows: the last one gets 2.8, and the
  // earlier one keeps its 1.
  newest.setLastQuantity('2.8');
  expect(list.get().slice(0, 2)).toEqual([
    { no: BAG, miktar: '2.8', mayCountLabels: true },
    { no: BAG, miktar: '1' },
  ]);
});

/**
 * Keys of this size are beyond what a number holds exactly, so they must stay bigints; as numbers,
 * neighbouring keys would become equal.
 */
const STOCK = 9223365439785137090n;
const DEPOT = 9223365439785137015n;
const own = `_key_kalemturu = ${STOCK}`;
/**
 * The 0 also lets in numbers that don't belong to a stock yet.
 */
const ownOrFree = `_key_kalemturu IN ${STOCK},0`;
const there = `_key_sis_depo = ${DEPOT}`;
// The last two columns are the filters expected for serials and for lots. In these cases only
// serials are ever limited to the warehouse.
test.each<[SifType, string, serials: string[], lots: string[]]>([
  ['FAT', '1', ['durumu < 1'], [ownOrFree]],
  ['FAT', '2', ['sldurumu IN + İçeride, x Sorunlu', own, there], [own]],
  ['IRS', '11', ['durumu < 1'], [ownOrFree]],
  ['IRS', '9', ['sldurumu IN + İçeride, x Sorunlu', own, there], [own]],
  ['SIP', '1', ['sldurumu = 0 Yeni'], ['sldurumu = 0 Yeni']],
  ['SIP', '2', ['sldurumu = + İçeride', own], [own]],
  ['TEK', '1', ['sldurumu = + İçeride', own], [own]],
  ['TEK', '2', ['sldurumu = 0 Yeni'], ['sldurumu = 0 Yeni']],
  ['MAL', '5', ['durumu = -1'], [ownOrFree]],
  ['MAL', '3', ['durumu = 1', own], [own]],
  ['TSL', '2', ['durumu >= 1', own, there], [own]],
])('%s %s: the serials and lots offered for a line', (type, turu, serials, lots) => {
  // A bigint prints without its n in a template, just as in the expected texts above.
  const of = (mode: 'Seri' | 'Lot') =>
    serialOrLotQuery(mode, { type, turu, productKey: STOCK, warehouseKey: DEPOT }).filters.map(
      ({ field, operator, value }) => `${field} ${operator} ${value}`,
    );
  // Serials carry one filter more than the table lists, on their own kind; lots have no such
  // filter.
  expect(of('Seri')).toEqual(['turu = S', ...serials]);
  expect(of('Lot')).toEqual(lots);
});

// Kind 2 leaves out the serial with state 1, while kind 7 takes all three that belong to the stock
// or to none.
test.each([
  ['2', ['out', 'new']],
  ['7', ['in', 'out', 'new']],
])('a material slip of kind %s offers its stock’s serials that are %j', (turu, expected) => {
  const rows = [
    { is: 'in', turu: 'S', durumu: '1', _key_kalemturu: STOCK },
    { is: 'out', turu: 'S', durumu: '0', _key_kalemturu: STOCK },
    { is: 'new', turu: 'S', durumu: '-1', _key_kalemturu: 0 },
    { is: 'of another stock', turu: 'S', durumu: '0', _key_kalemturu: STOCK + 1n },
  ];
  // The last row's key differs from STOCK by one, so it would slip in if the keys were compared as
  // rounded numbers.
  const found = queryRows(
    rows,
    serialOrLotQuery('Seri', { type: 'MAL', turu, productKey: STOCK, warehouseKey: DEPOT }),
  );
  expect(found.map(row => row.is)).toEqual(expected);
});

/**
 * The limit is 2 × 2 = 4 pieces: 1 + 3 just passes, and 2 + 3 is refused.
 */
const promotion: Row = { hediyemiktar: '2', hediyekat: 2, hediyestokdetails: [{ _key: 1 }, { _key: 2 }] };
test.each<[string, Row, Record<string, string>, number, RegExp | undefined]>([
  ['several rows within the limit', {}, { 1: '1', 2: '3' }, 2, undefined],
  ['more than the promotion gives', {}, { 1: '2', 2: '3' }, 2, /^En fazla 4 miktar/],
  ['two rows where one is allowed', { hediyeoperatoru: 'VEYA' }, { 1: '1', 2: '1' }, 2, /^VEYA/],
  ['empty, zero and no number', {}, { 1: '0', 2: 'x' }, 0, undefined],
])('gifts: %s', (_name, more, typed, count, refusal) => {
  const chosen = selectedGifts({ ...promotion, ...more }, typed);
  // A refusal doesn't empty the choice: both refused cases still return their two gifts. Zero and
  // text that is no number are dropped without a refusal.
  expect(chosen.gifts).toHaveLength(count);
  if (refusal) expect(chosen.refusal).toMatch(refusal);
  else expect(chosen.refusal).toBeUndefined();
});
