/*
 * Pins down the rules for shelf slips with tables of cases: how a slip is closed, which found
 * documents it accepts, which ones it searches for, what a movement still lacks, and how order
 * lines are summed. The functions are called directly on plain objects, so no server is needed.
 * The fixtures are shared between tests and not changed by them.
 */
import { shelfSlipKinds, shelfSlipSources } from '@/core/methods';
import { findMissingInput, type PendingMovement } from './pendingMovement';
import { createDocumentSearch, findClosingStep, findDocumentProblem, sumByOrderLine } from './slipDocuments';
import type { SlipHeader } from './slipHeader';

const { entry, exit, transfer } = shelfSlipKinds;
const { IRS, FAT, SIP, MAL, none } = shelfSlipSources;
const slip = (turu: string, belgeturu: string): SlipHeader => ({
  _key: 1n,
  fisno: 'RF1',
  tarih: '',
  saat: '',
  aciklama: '',
  turu,
  belgeturu,
  surec: '1',
  _key_sis_depo: 7n,
});
const done = [{ rafyerisevkedildi: 'E' }];
/**
 * One 'H' among moved rows is enough to count as something left, because `findClosingStep` looks
 * for any row that isn't a yes.
 */
const undone = [...done, { rafyerisevkedildi: 'H' }];

// Undefined rows close a slip before its kind is looked at. With [] nothing counts as left, so an
// entry over IRS closes without a question, while one over SIP reaches the later check for empty
// rows and is refused.
test.each([
  [entry, IRS, done, 'close'],
  [entry, IRS, [], 'close'],
  [entry, IRS, undone, { ask: 'scf03212' }],
  [entry, SIP, undone, { refuse: 'scf03211' }],
  [entry, SIP, [], { refuse: 'scf03201' }],
  [entry, SIP, done, { convert: 'choose' }],
  [exit, SIP, done, { convert: 'choose' }],
  [exit, IRS, done, { convert: 'FAT' }],
  [exit, IRS, undone, { refuse: 'scf03211' }],
  [exit, FAT, done, 'close'],
  [exit, MAL, undone, { refuse: 'scf03211' }],
  [exit, none, undefined, 'close'],
  [transfer, IRS, undefined, 'close'],
] as const)('closing a slip of kind %s over %s: %j', (turu, source, rows, expected) => {
  expect(findClosingStep(slip(turu, source), rows)).toEqual(expected);
});

// The number of rows is checked before their content. `__fatura` 'F' blocks only IRS, so the same
// row passes under FAT.
test.each([
  [IRS, [{ _key: 9223365439785130001n }, { _key: 9223365439785130002n }], 'scf03210'],
  [IRS, [], 'Belge Bulunamadı'],
  [IRS, [{ __fatura: 'F' }], 'scf03213'],
  [FAT, [{ __fatura: 'F' }], undefined],
  [SIP, [{ rafyerisevkedildi: 'E' }], 'scf03208'],
  [SIP, [{ rafyerisevkedildi: 'H' }], undefined],
] as [string, Parameters<typeof findDocumentProblem>[1], string | undefined][])(
  'documents of kind %s that were found: %j',
  (source, rows, expected) => {
    expect(findDocumentProblem(source, rows)).toBe(expected);
  },
);

test('goods that come in are looked for on entry slips, goods that leave on exit slips', () => {
  const kinds = (turu: string, source: string) =>
    createDocumentSearch(slip(turu, source)).filters.find(one => one.field === 'turu')?.value;
  // Returned goods: a customer's come back in, those sent back to a supplier leave.
  expect(kinds(entry, IRS)).toBe('1,4,12,15,7,8,11');
  expect(kinds(exit, IRS)).toBe('6,9,2,3,5,13');
  // Index 0 holds because the number's filter is spread in first for IRS; for an exit slip over
  // MAL it would come last.
  expect(createDocumentSearch(slip(exit, IRS), ['fisno', 'IR1']).filters[0]).toMatchObject({
    field: 'fisno',
    value: 'IR1',
  });
});

const movement = (takip: PendingMovement['line']['takip'], code: string): PendingMovement => ({
  code,
  lines: [],
  line: { takip },
  name: '',
  amount: '1',
});
const [a, b] = [
  { _key: 1n, kod: 'A' },
  { _key: 2n, kod: 'B' },
];
// A code of '' stops kind 'L' but not 'B'. The target shelf matters only on transfers, where it
// must differ from the first one.
test.each([
  [entry, undefined, a, undefined, 'scf03194'],
  [transfer, undefined, a, b, 'Stok seçimi yapınız'],
  [entry, movement('B', ''), undefined, undefined, 'scf03195'],
  [entry, movement('L', ''), a, undefined, 'scf03237'],
  [entry, movement('B', ''), a, undefined, undefined],
  [transfer, movement('B', '1'), a, undefined, 'Hedef raf yeri seçimi yapınız.'],
  [transfer, movement('B', '1'), a, a, 'Hedef raf yeri, raf yeri ile aynı olamaz.'],
  [transfer, movement('S', '1'), a, b, undefined],
])('before a movement on a slip of kind %s is booked', (turu, what, place, target, expected) => {
  expect(findMissingInput(slip(turu, none), what, place, target)).toBe(expected);
});

test('an order line worked in parts goes on as one quantity, its key exact', () => {
  // Beyond 2^53 a plain number would round this key, so it stays a bigint and comes back as text.
  const line = 9223365439785140047n;
  const rows = ['2.5', '1.25'].map(anamiktar => ({ _key_scf_siparis_kalemi: line, anamiktar }));
  expect(sumByOrderLine(rows)).toEqual({ '9223365439785140047': '3.75' });
});
