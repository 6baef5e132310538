/*
 * Checks which conditions linkedTo derives from the document that a list was opened for, using a
 * fixed server answer.
 */
import type { SifType } from '@/core/documentKinds';
import { type Ctx, type Row, Unread } from '@/framework/list/types';
import { linkedTo } from './linked';

/**
 * The key is beyond 2^53, so turning it into a number on the way would change its digits and fail
 * the test.
 */
const KEY = 9223365439785137001n;
const opened = (sifType?: string, defaultParam: unknown = 5n) =>
  ({ opening: { props: { defaultParam, parameters: { sifType, sifTur: '2' } } } }) as unknown as Ctx;
/**
 * The first two lines come from the same offer line and the third from none. So the offer's list
 * expects '7,7': duplicates stay and the 0 is left out.
 */
const lines: Row[] = [
  { _key: KEY, _key_scf_teklif_kalemi: { _key: 7n, _key_scf_teklif: 3n } },
  { _key: KEY + 1n, _key_scf_teklif_kalemi: { _key: 7n } },
  { _key: KEY + 2n, _key_scf_teklif_kalemi: 0 },
];
const answer = async () => ({ state: 'done', reply: { result: { m_kalemler: lines } } }) as never;

// If no line names a dispatch note, the condition is _key = 0 rather than none, which would show
// all notes.
test.each<[string, SifType, Ctx, condition: unknown]>([
  [
    'order lines made from an offer',
    'SIP',
    opened('TEK'),
    ['_key_scf_teklif_kalemi', 'IN', `${KEY},${KEY + 1n},${KEY + 2n}`],
  ],
  ['offer lines that an order came from', 'TEK', opened('SIP'), ['_key', 'IN', '7,7']],
  ['notes behind an invoice that has none', 'IRS', opened('FAT'), ['_key', '=', '0']],
  ['offer lines of a request', 'TEK', opened('TLP'), ['_key_scf_talep', '=', 5n]],
  ['opened from the menu', 'SIP', opened(undefined, undefined), undefined],
  ['opened to pick returned lines', 'FAT', opened('IRS', { __tumdonemler: true }), undefined],
])('%s', async (_, own, c, condition) => {
  expect(await linkedTo(own, c, answer)).toEqual(condition ? [condition] : []);
});

// A refusal counts as an answer and gives the condition for no lines, whereas an unknown state has
// to throw Unread.
test('a document that can’t be opened has no lines; without an answer the user can try again', async () => {
  const refused = async () => ({ state: 'refused', reply: { code: 400 }, reasons: [] }) as never;
  expect(await linkedTo('TEK', opened('SIP'), refused)).toEqual([['_key', '=', '0']]);
  await expect(linkedTo('TEK', opened('SIP'), async () => ({ state: 'unknown' }))).rejects.toThrow(Unread);
});
