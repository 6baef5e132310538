/*
 * Tests how many labels are proposed for a stock and how `OpenLabels` keeps those counts right
 * while scans, typing, server answers and prints overlap. The first part checks the pure counting
 * functions on small hand-made barcode tables. The second opens a product on a mocked webservice
 * whose answers can be held back, so that a test decides what arrives first. Results are mostly
 * read as lists of counts per unit, or as the total in `labels`.
 */
import { data } from '@/core/data';
import type { LabelBarcodes } from '@/core/records/stock';
import { type CallOutcome, webservice } from '@/core/webservice';
import { barcodesOfUnit, countForStockLevel, countLabels, countPages, withSameCount } from './labelCounts';
import { OpenLabels } from './openLabels';

// Set once on the shared data for all tests here; none of them changes it.
data.firmaYetkiListesi = { 'gen.scf.scf1100.05': true };
data.depoListMiktar = [{ _key: 1, depoadi: 'Mağaza' }];

const row = (barkod: string, carpan = 1, varyantbilgi = '') => ({ barkod, carpan, varyantbilgi, adedi: 0 });
/**
 * Builds the server's shape from plain lists and numbers the units from 1. `units([x], [k])` gives
 * `__birimcombo` [[1], [2]], with x under `birim_1` and k under `birim_2`.
 */
const units = (...lists: ReturnType<typeof row>[][]): LabelBarcodes => ({
  __birimcombo: lists.map((_, at) => [at + 1]),
  ...Object.fromEntries(lists.map((rows, at) => [`birim_${at + 1}`, rows])),
});
/**
 * One inner list for each unit, in barcode order. Counts may be text or number, so they are made
 * comparable here.
 */
const counts = (all: LabelBarcodes) =>
  all.__birimcombo.map(([unit]) => barcodesOfUnit(all, unit).map(one => Number(one.adedi)));

/**
 * An assortment of two blue and one red piece. Its names have to match the `varyantbilgi` of the
 * rows in `single`, as the stock of the variants is shared out by them.
 */
const PAIR = '[Mavi S x 2 adet] - [Kırmızı M x 1 adet]';
const variants = [
  { barkod: 'a', toplammiktar: '5.0000000000' },
  { barkod: 'b', toplammiktar: '2.0000000000' },
];
const single = [row('a', 1, 'Mavi S'), row('b', 1, 'Kırmızı M')];

// Counts are whole labels. 30.9 pieces give 30 singles and 2 boxes of 12. With half units 10.9 is
// first cut to 10, which makes 20; when variants exist but none fits, 10.9 / 0.5 = 21.8 gives 21.
// Five blue and two red fill two pairs and leave one blue, which the next assortment takes. An
// assortment of zero pieces must give 0 and not loop or divide by zero.
test.each<[string, LabelBarcodes, string, typeof variants, number[][]]>([
  ['the first barcode gets all', units([row('x'), row('y')]), '10', [], [[10, 0]]],
  ['boxes count whole ones', units([row('x')], [row('k', 12)]), '30.9', [], [[30], [2]]],
  ['half units, whole stock first', units([row('x', 0.5)]), '10.9', [], [[20]]],
  ['no variant fits this unit', units([row('x', 0.5)]), '10.9', variants, [[21]]],
  [
    'assortments of what the variants leave',
    units(single, [row('p', 1, PAIR)]),
    '7',
    variants,
    [[5, 2], [2]],
  ],
  [
    'what one assortment can not use is there for the next',
    units(single, [row('p', 1, PAIR), row('q', 1, '[Mavi S x 1 adet]')]),
    '7',
    variants,
    [
      [5, 2],
      [2, 1],
    ],
  ],
  [
    'an assortment of nothing ends',
    units(single, [row('p', 1, '[Mavi S x 0 adet]')]),
    '7',
    variants,
    [[5, 2], [0]],
  ],
  ['nothing below zero', units([row('x')]), '-3', [], [[0]]],
])('one label for each piece in stock: %s', (_, all, stock, held, expected) => {
  expect(counts(countForStockLevel(all, stock, held))).toEqual(expected);
});

test('what is not in stock loses the label that scanning it has brought', () => {
  // x and c begin with counts of 1 and 4 but are not among the variants in stock, so both fall to
  // 0, while a and b get 5 and 2.
  const all = units([{ ...row('x'), adedi: 1 }, ...single, { ...row('c', 1, 'Mavi L'), adedi: 4 }]);
  expect(counts(countForStockLevel(all, '7', variants))).toEqual([[0, 5, 2, 0]]);
});

test('the same number for every barcode', () => {
  const all = withSameCount(units([row('x'), row('y'), row('z')], [row('k')]), 1);
  expect(counts(all)).toEqual([[1, 1, 1], [1]]);
  expect(countLabels(barcodesOfUnit(all, 1))).toBe(3);
});

/**
 * Four rows of two columns make 8 places a page. Five labels behind 3 used places just fit, six
 * need a second page. Ten used places are more than one page and still count in full: 10 + 1 = 11
 * places, so 2 pages. No labels need no page.
 */
const design = { satirsayisi: 4, sutunsayisi: 2 };
test.each([
  [8, '0', 1],
  [9, '0', 2],
  [16, '0', 2],
  [17, '0', 3],
  [5, '3', 1],
  [6, '3', 2],
  [1, '10', 2],
  [0, '0', 0],
])('%i labels with %s places used up fill %i pages', (labels, empty, pages) => {
  expect(countPages(labels, design, empty)).toBe(pages);
});

/** A stock with these barcodes, and 40 pieces in the first branch, whose answer waits. */
async function opened(...codes: string[]) {
  // Holds a release function for each waiting call. A test runs them to let the answers through.
  const answers: (() => void)[] = [];
  jest.spyOn(webservice, 'call').mockImplementation((async (method: string, { params }: any) => {
    // The first branch has 40 pieces and any other 5, so the final count shows whose answer was
    // used.
    const result =
      method === 'scf_stokkart_birimleri_barkodlu_getir'
        ? units(codes.map(code => row(code)))
        : method === 'scf_stokkart_listele'
          ? [{ _key: 7, fiili_stok: params._key_sis_sube === 1 ? '40' : '5' }]
          : [];
    // Only calls for the first branch wait. The others answer at once and can overtake an earlier
    // one.
    if (params._key_sis_sube === 1) await new Promise<void>(resolve => answers.push(resolve));
    return { state: 'done', reply: { code: 200, result } };
  }) as typeof webservice.call);
  const open = new OpenLabels();
  await open.loadProduct({ _key: 7, birim_listesi: [[1, 'Adet']] });
  return { open, answers };
}

test('the counts of the branch that was asked for last stay, and a code read meanwhile comes on top', async () => {
  const { open, answers } = await opened('x');
  // The first branch is asked first but answers last. Its 40 must not replace the 5 of the second
  // branch, and the scanned piece is added: 5 + 1 = 6.
  const first = open.setCounts('Depodaki Miktar', [1 as any, 'Merkez', []]);
  const last = open.setCounts('Depodaki Miktar', [2 as any, 'Sahil', []]);
  open.scans.add('multi_barcode', { no: 'x', miktar: '1' });
  await last;
  for (const answer of answers) answer();
  await first;
  await open.scans.waitUntilSent();
  expect(open.current.get()?.labels).toBe('6');
});

test('labels are also counted for a product code, which is none of the barcodes', async () => {
  const { open } = await opened('x', 'y');
  open.scans.add('multi_barcode', { no: 'KRT-004' });
  await open.scans.waitUntilSent();
  // Corrects the quantity of the last scan instead of adding to it, so the total is 7 and not 8.
  open.scans.setLastQuantity('7');
  await open.scans.waitUntilSent();
  expect(open.current.get()?.labels).toBe('7');
});

test('the copy of a scales label has its weight, and is printed once', async () => {
  const { open } = await opened('8690000000012', '2700042');
  // Lists the barcodes that have a count at all, so a leftover of the label before would show up.
  const labels = () =>
    barcodesOfUnit(open.current.get()!.barcodes, 1).flatMap(one => (Number(one.adedi) ? [one.barkod] : []));
  // Both codes begin with the stored 2700042 and go on with different digits. The label must carry
  // the full code that was read, and after printing the next one stands alone.
  for (const no of ['2700042012340', '2700042005005']) {
    open.scans.add('multi_barcode', { no });
    await open.scans.waitUntilSent();
    expect(labels()).toEqual([no]);
    await open.print(async () => ({ state: 'done', reply: { code: 200, result: 'pdf' } }));
  }
});

test('a code that is read after its labels were printed asks for new ones only', async () => {
  const { open } = await opened('x', 'y');
  const read = async (miktar: string) => {
    open.scans.add('multi_barcode', { no: 'x', miktar });
    await open.scans.waitUntilSent();
  };
  open.setCountOfBarcode(1, '5');
  await read('40');
  // Filled in when the print callback runs. It has to have run before `made` is called, as this
  // first function swallows the outcome and the print would never end.
  let made = (_: CallOutcome<string>) => {};
  void open.print(() => new Promise(resolve => (made = resolve)));
  // Started but not awaited, so that the scan falls between the start of the print and its answer.
  const meanwhile = read('3');
  made({ state: 'done', reply: { code: 200, result: 'pdf' } });
  await meanwhile;
  await read('1');
  // The printed 40 and 5 are gone. What remains are the 3 read during the print and the 1 after
  // it.
  expect(counts(open.current.get()!.barcodes!)).toEqual([[4, 0]]);
});

test('a count that is typed while the warehouse is asked stays, and the others come', async () => {
  const { open, answers } = await opened('x', 'y');
  const filling = open.setCounts('Depodaki Miktar', [1 as any, 'Merkez', []]);
  // Typed while the stock question is still out. The answer then fills x with 40 but leaves the
  // typed 5 of y.
  open.setCountOfBarcode(1, '5');
  for (const answer of answers) answer();
  await filling;
  expect(counts(open.current.get()!.barcodes!)).toEqual([[40, 5]]);
});

test('a count is typed for the stock that stood there, also when another one is read meanwhile', async () => {
  const { open } = await opened('x');
  // Keeps the state the user was looking at, as a stepper on the screen does, and hands it in
  // after another stock has taken its place.
  const typedFor = open.current.get();
  await open.loadProduct({ _key: 8, birim_listesi: [[1, 'Adet']] });
  open.setCountOfBarcode(0, '37', typedFor);
  // The 37 belonged to the stock before and must not end up on the new one.
  expect(open.current.get()).toMatchObject({ product: { _key: 8 }, labels: '0' });
});

test('labels that are counted while the next stock is on its way don’t go without a question', async () => {
  let answer = () => {};
  const late = new Promise<void>(resolve => {
    answer = resolve;
  });
  jest.spyOn(webservice, 'call').mockImplementation((async (_: string, { key }: any) => {
    // Just the second stock is held back, which leaves time to count labels for the first.
    if (key === 8) await late;
    return { state: 'done', reply: { code: 200, result: units([row('x')]) } };
  }) as typeof webservice.call);
  const asked: string[] = [];
  // Records the count it is asked about and refuses, so the first stock has to stay.
  const open = new OpenLabels(async ({ labels }) => {
    asked.push(labels);
    return false;
  });
  await open.loadProduct({ _key: 7, birim_listesi: [[1, 'Adet']] });
  const next = open.loadProduct({ _key: 8 });
  // When the load began there was nothing to lose. The question must therefore be decided when the
  // answer arrives, with the 37 that were typed meanwhile.
  open.setCountOfBarcode(0, '37');
  answer();
  await next;
  expect(asked).toEqual(['37']);
  expect(open.current.get()).toMatchObject({ product: { _key: 7 }, labels: '37' });
});

test('goods that wait until the labels before are printed keep nobody from printing them', async () => {
  const { open } = await opened('x');
  open.scans.add('multi_barcode', { no: 'x', miktar: '2' });
  await open.scans.waitUntilSent();
  const other = { _key: 9, birim_listesi: [[1, 'Adet']] };
  // From here on whatever is asked answers with another stock, so the next code leads away from
  // the present one.
  jest.spyOn(webservice, 'call').mockResolvedValue({ state: 'done', reply: { code: 200, result: [other] } });
  // `opened` gives no question function, so a refusing one is put in afterwards.
  Object.assign(open, { confirmNextProduct: async () => false });
  open.scans.add('multi_barcode', { no: 'other', miktar: '1' });
  await open.scans.waitUntilSent();
  // The refused scan is kept among the failed codes, but it is not reported as a missing code, and
  // the 2 labels before it are still there to print.
  expect([open.scans.failedCodes.length, open.missingCode, open.current.get()?.labels]).toEqual([
    1,
    undefined,
    '2',
  ]);
});
