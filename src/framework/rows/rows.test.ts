/*
 * Checks the way from a row's design to what is drawn: its cells, their text, their widths and how
 * a design is stored. Most tests write a cell in the short notation, let `parseCell` or
 * `rowDesign` read it and pass the result on to the function under test, so an error in the
 * notation's parser shows up here as well. Company settings, dictionary and message panel are
 * shared by the tests, so each test sets or clears what it depends on.
 */
import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { translate } from '@/core/translate';
import { type CallOutcome, webservice } from '@/core/webservice';
import { cellText, keepNumbersTogether } from './cellText';
import { distributeWidth } from './distributeWidth';
import { cellsByLine, emptyDesignCell, fieldsInDesign, parseCell, rowDesign } from './rowDesign';
import { decodeText, encodeText, parseStoredDesign, saveListDesign } from './storedDesign';

beforeEach(() => {
  data.lang = 'tr';
  data.firma_kodu = 1;
  data.anadovizadi = 'TL';
  // Three decimals for quantities: this is why '2' reads "2,000" with `miktar`.
  data.parameters = { '1.sis.ondalik.miktar': 3 };
});

/**
 * Field types by name, as `cellText` takes them. `turCombo` holds the choices of `tur` as JSON
 * text. Fields such as `borc` or `gun` are left out on purpose, so that their cells are written
 * without a known type.
 */
const types = {
  tutar: 'numeric',
  tarih: 'date',
  saat: 'time',
  tur: 'combo',
  turCombo: '[[3,"Açık"],[4,"Kapalı"]]',
};

// A fixed text needs its value: "Bel.:" vanishes with an empty `kod`, and "/" if either side is
// empty, but "Merkez" stands alone. Zero is a value for `tutar`, yet `gun` in brackets with `sayi`
// shows nothing. `sayi` cuts 12.7 to 12 and doesn't round. The key 9007199254740993n is above
// 2^53, so a detour through a number would change its last digit.
test.each<[words: string, row: Record<string, unknown>, text: string]>([
  ['tutar para', { tutar: '1234.5000000000' }, '1 234,50'],
  ['tutar', { tutar: -5 }, '-5,00'],
  ['tutar yerelpara', { tutar: 5 }, '5,00 ₺'],
  ['tutar miktar', { tutar: '2' }, '2,000'],
  // Whoever has laid out the row has said nothing of it.
  ['fiili_stok+birimadi', { fiili_stok: '12.3750000000', birimadi: 'KG' }, '12,375 KG'],
  ['kalanmiktar para', { kalanmiktar: '12.3750000000' }, '12,375'],
  ['tutar sayi', { tutar: '12.7' }, '12'],
  ['izin gün', { izin: '2.5000000000' }, '2,5'],
  ['izin gün', { izin: '3.0000000000' }, '3'],
  ['tutar', { tutar: 'yok' }, ''],
  ['tarih', { tarih: '2026-03-01 00:00:00' }, '01.03.2026'],
  ['saat', { saat: '13:45:00' }, '13:45'],
  // Not described yet.
  ['gun+an', { gun: '2026-03-01', an: '13:45:00' }, '01.03.2026 13:45'],
  ['borc', { borc: '41.0400000000' }, '41,04'],
  ['"Fatura No:"+faturano', { faturano: 'A-123' }, 'Fatura No: A-123'],
  ['eksik+kod', { kod: 0 }, '0'],
  ['kayit.ad', { kayit: { ad: 'Ilgın' } }, 'Ilgın'],
  ['kayit.ad', {}, ''],
  ['kod+"/"+ad', { kod: '7', ad: 'Ilgın' }, '7 / Ilgın'],
  ['kod+"/"+ad', { kod: '7', ad: '' }, '7'],
  ['kod+"·"+ad', { kod: '7', ad: '' }, '7'],
  ['kod+"-"+ad', { ad: 'Ilgın' }, 'Ilgın'],
  ['_key', { _key: 9007199254740993n }, '9007199254740993'],
  ['"Bel.:"+kod', { kod: '' }, ''],
  ['"Bel.:"+kod', {}, ''],
  ['"(Fat)"+kod', {}, ''],
  ['"(A)"+tutar', {}, ''],
  ['"Bel.:"+kod', { kod: 'B-1' }, 'Bel.: B-1'],
  ['"("+gun+")" sayi', { gun: 0 }, ''],
  ['"("+gun+")" sayi', { gun: 3 }, '( 3 )'],
  ['"("+tutar+")"', { tutar: '40.8142' }, '( 40,81 )'],
  ['"B:"+tutar', { tutar: 0 }, 'B: 0,00'],
  ['birimfiyati', { birimfiyati: '0.8452000000' }, '0,8452'],
  ['fiyat1 para', { fiyat1: '12.5000000000' }, '12,50'],
  ['odafiyati', { odafiyati: '1333.3333333333' }, '1 333,33'],
  ['"Merkez"', {}, 'Merkez'],
  ['"Fiş : "+kod', { kod: 'F-1' }, 'Fiş: F-1'],
  ['tutar+birimadi miktar', { tutar: 3, birimadi: 'Adet' }, '3,000 Adet'],
  ['tutar+birimadi miktar', { birimadi: 'Adet' }, ''],
  ['"Birim:"+birim', { birim: 'Adet' }, 'Birim: Adet'],
])('%s of %o reads "%s"', (words, row, text) => {
  expect(cellText(parseCell(words), row, types).trim()).toBe(text);
});

test('dollars are never called lira, whatever the row’s design says', () => {
  // Without this option the same words end in ₺, as the table above shows.
  const options = { currencyOf: () => '$' };
  expect(cellText(parseCell('tutar yerelpara'), { tutar: '12500.75' }, types, options).trim()).toBe(
    '12 500,75\u00a0$',
  );
});

test('the words around a value are said in the user’s language, whatever signs stand beside them', () => {
  translate.setLangDictionary({ Kalan: 'Rest', 'Çek/Senet': 'Scheck/Wechsel', Açık: 'Offen' });
  // `kod` holds a word that is in the dictionary too: values from the row must stay as they are,
  // while fixed texts and choices are translated.
  const row = { kod: 'Kalan', tur: 3 };
  const text = ['"Kalan : "+kod', '"(Çek/Senet)"+kod', 'tur'].map(words =>
    cellText(parseCell(words), row, types, { isFormLine: true }).trim(),
  );
  // Emptied before the check, so that a failure doesn't leave the words to later tests.
  translate.setLangDictionary({});
  expect(text).toEqual(['Rest: Kalan', '(Scheck/Wechsel) Kalan', 'Offen']);
});

test('an amount is never broken in two, whatever stands around it', () => {
  const parts = keepNumbersTogether('yerel tutar: 1 092 962,08 ₺ (B) 12 adet').split(' ');
  expect(parts).toEqual(['yerel', 'tutar:', '1\u00a0092\u00a0962,08\u00a0₺', '(B)', '12', 'adet']);
});

test('a choice is shown as a word on a form’s lines, and what stands behind it too', () => {
  expect(cellText(parseCell('tur+kod'), { tur: { _key: 3 }, kod: 'A' }, types, { isFormLine: true })).toBe(
    ' Açık A',
  );
});

test('only the cells inside the grid are drawn, and empty ones take no room', () => {
  const stored = { ...rowDesign(['a', 'b'], ['yok', 'c']), rowSize: '2' };
  // Makes 15 cells, of which the 2 × 2 grid covers the first four. `rowSize` is a text here, as
  // after a user's choice.
  stored.items.push(...Array.from({ length: 11 }, emptyDesignCell));
  expect(cellsByLine(stored).map(line => line.map(item => item.field.labelOne))).toEqual([['a', 'b'], ['c']]);
  expect(fieldsInDesign(stored)).toEqual(['a', 'b', 'c']);
});

test('a stored design comes back as it was; what can’t be read is no design', () => {
  const own = rowDesign(['"Ağırlık ₺"+kod #FF6D00 12 right 3 bold']);
  expect(parseStoredDesign(encodeText(JSON.stringify(own)))).toEqual(own);
  expect(decodeText(encodeText('ğüşıöç €'))).toBe('ğüşıöç €');
  // These fail at different steps: 'null' is valid Base64 but not valid UTF-8, '***' isn't Base64,
  // and the encoded "null" parses well but has no `items`.
  for (const broken of ['', 'null', '***', encodeText('null'), encodeText('{')])
    expect(parseStoredDesign(broken)).toBeNull();
});

// In the second case a third of 400 is 133.3, too little for 190; that text gets its 190 and the
// others share 210. In the last, the minimums 60 and 240 leave 100 free, which goes to the first
// text.
test.each<[why: string, shares: number[], needs: number[], least: number[], widths: number[]]>([
  ['all fit: the design’s columns', [1, 1, 2], [50, 60, 100], [0, 0, 0], [100, 100, 200]],
  ['a cut text takes what is free', [1, 1, 1], [60, 190, 70], [0, 0, 0], [105, 190, 105]],
  ['too much for one line: short ones stay whole', [5, 1], [600, 80], [0, 0], [320, 80]],
  ['all too long', [1, 3], [500, 500], [0, 0], [200, 200]],
  ['a name gives way to a code that can’t be broken', [1, 1], [210, 240], [60, 240], [160, 240]],
])('%s', (_, shares, needs, least, widths) => {
  expect(distributeWidth(shares, needs, 400, least)).toEqual(widths);
});

test.each<[string, CallOutcome, string]>([
  ['can’t be loaded', { state: 'unknown' }, 'Sunucuya erişilemiyor!'],
  [
    'may not be read',
    { state: 'refused', reply: { code: 400 }, reasons: [] },
    'Kullanıcı listesini görme yetkiniz yok.',
  ],
])(
  'who saves a row design is told that it isn’t stored, because his own record %s',
  async (_, answer, told) => {
    data.loginNumber++;
    // Clears the message of the case before, so that the one checked below comes from this save.
    infoPanel.updatePanel('');
    const call = jest.spyOn(webservice, 'call').mockResolvedValue(answer);
    // Without the user's key there is no preference code, so the save ends before it asks for the
    // old design.
    expect(await saveListDesign('Scf2190', rowDesign(['kod']))).toBe(false);
    expect(infoPanel.msg).toBe(told);
    call.mockRestore();
  },
);
