import { toCardRow } from './cardRow';
import { quantityForSerials, trackingBadge } from './lineInfo';

const line = (takip: string, miktar: string, numbers?: string[], more = {}) => ({
  _key_kalemturu: { _key: 1, takip },
  miktar,
  anamiktar: miktar,
  m_seriler: numbers?.map(one => ({ miktar: one })),
  ...more,
});

test.each([
  ['three of five machines', line('S', '5', ['1', '1', '1']), 'S 3'],
  ['none of two machines', line('S', '2', []), 'S 0'],
  ['all machines', line('S', '2', ['1', '1']), 'S'],
  ['three machines of a box of four', line('S', '1', ['1', '1', '1'], { anamiktar: '4' }), 'S 3'],
  ['3.5 of 5 kilos in lots', line('L', '5', ['2', '1.5']), 'L 3,5'],
  ['no lots yet', line('L', '5', []), 'L 0'],
  ['a box of ten in lots', line('L', '1', ['10'], { anamiktar: '10' }), 'L'],
  ['the only lot of a service form’s line', { ...line('L', '5'), serikeys: [{ _key: 2 }] }, 'L'],
  ['sizes', line('S', '2', [], { m_varyantlar: [{ miktar: '1' }] }), 'V'],
  ['goods of which one is like the other', line('-', '2', []), ''],
])('a line shows how many of its numbers are in while some are missing: %s', (_, row, shown) => {
  const { letter, entered } = trackingBadge(row) ?? {};
  expect([letter, entered].filter(Boolean).join(' ')).toBe(shown);
});

test('an order lacks no lots: they are chosen when its goods leave', () => {
  expect(trackingBadge(line('L', '5', []), true)).toEqual({ letter: 'L' });
});

test.each([
  [12, undefined],
  [24, '2'],
  [30, '2.5'],
])('a box of twelve with %d serials becomes %s boxes', (many, boxes) => {
  const serikeys = Array.from({ length: many }, (_, at) => ({ _key: at + 1 }));
  expect(quantityForSerials({ ...line('S', '1'), anamiktar: '12', serikeys })?.toFixed()).toBe(boxes);
});

const variant = (aciklama: string, miktar: string) => ({ miktar, _key_scf_stokkart_ozellik1: { aciklama } });
test.each([
  ['one colour', [variant('Ceviz', '6')], 'Masa Ceviz'],
  ['two colours', [variant('Ceviz', '2'), variant('Meşe', '4')], 'Masa Ceviz (2), Meşe (4)'],
  ['a colour that was replaced', [variant('Ceviz', '0'), variant('Meşe', '4')], 'Masa Meşe'],
  ['goods without colours', [], 'Masa'],
])('whoever loads tables sees in their line which ones: %s', (_, m_varyantlar, text) => {
  expect(toCardRow({ _key_kalemturu: { _key: 1, aciklama: 'Masa' }, m_varyantlar }).aciklama).toBe(text);
});
