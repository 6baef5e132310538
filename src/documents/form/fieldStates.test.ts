/*
 * Checks which fields, pages, choices and warnings a document form gets from its kind, the user's
 * rights, the company's parameters and the values entered so far. Each case builds a setup with
 * `open`, passes it with a header or line to one of the functions of `./fieldStates`, and compares
 * the part of the result that matters; the last test reads the setup's own mode instead. Setups
 * are independent of each other, but the two warehouse tests write to the shared `data` object,
 * which has to be filled before `warehouseFieldStates` is called.
 */
import { data } from '@/core/data';
import type { Page } from '@/framework/form/template';
import type { FieldState } from '@/framework/form/types';
import type { Row } from '@/framework/session/editingSession';
import { createDocumentSetup, type DocumentSetup } from '../documentSetup';
import {
  type DocumentSettings,
  headerFieldStates,
  lineAccess,
  orderedQuantityWarnings,
  prepareDocumentPages,
  warehouseFieldStates,
} from './fieldStates';

/**
 * Currency 1 is the main one, while `line` is in currency 2, so a line's exchange rate isn't
 * locked on that account unless a case sets the currency to 1.
 */
const settings: DocumentSettings = { periodStart: '2026-01-01', mainCurrency: 1, warehouses: [] };
/**
 * Makes a setup in which everything is allowed and nothing is configured: a right is missing if it
 * is listed in `without`, and a parameter that isn't in `par` reads as undefined. `props` comes
 * after the default `mod`, so a case can replace 'New', for example with 'View'.
 */
const open = (
  sifType: string,
  sifTur: string,
  { without = [], par = {}, ...props }: { without?: string[]; par?: Row; mod?: string; data?: Row } = {},
): DocumentSetup =>
  createDocumentSetup(
    { mod: 'New', ...props, parameters: { sifType, sifTur } },
    { hasRight: right => !without.includes(right), parameter: name => par[name] },
  );

/**
 * A product line in a foreign currency, with its references as linked records. `more` is spread
 * last, so a case can replace any of these values, even a record by a bare key.
 */
const line = (more: Row = {}): Row => ({
  kalemturu: 'MLZM',
  _key_kalemturu: { _key: 5 },
  _key_sis_doviz: { _key: 2 },
  ...more,
});

test('an invoice’s numbers are drawn among those of its branch and side', () => {
  // The branch is passed as a linked record, `{ _key: 7 }`, but the filter has to contain the bare
  // key 7, to which `keyOf` reduces it.
  const looks = headerFieldStates(open('FAT', '3'), { _key_sis_sube_source: { _key: 7 } }, settings);
  for (const name of ['fisno', 'belgeno', 'belgeno2'])
    expect(looks[name]!.numberSeries!.filters).toEqual([
      { field: '_key_sis_sube_source', operator: '=', value: 7 },
      { field: 'turu', operator: 'IN', value: '6,2,3,5,10' },
    ]);
});

// Offers and orders each have their own approval right, so each type is paired with the one its
// list uses.
test.each([
  ['SIP', 'scf.scf2200.05'],
  ['TEK', 'scf.scf2500.05'],
])('%s: whoever may not approve it from its list can’t in its form either', (type, right) => {
  const lockFor = (...without: string[]) =>
    headerFieldStates(open(type, '1', { without }), {}, settings).onay?.locked;
  // With the right the lock is undefined, not false, because `onay` gets no state at all then.
  expect([lockFor(right), lockFor()]).toEqual([true, undefined]);
});

// Which lock a right, a parameter or another document puts on a line's field.
test.each<[string, DocumentSetup, Row, string, FieldState]>([
  [
    'discounts need their right',
    open('FAT', '3', { without: ['gen.scf.scf3000.03'] }),
    line(),
    'indirim1',
    { locked: true },
  ],
  ['and with it are free, VAT amount too', open('FAT', '3'), line(), 'kdvtutari', { locked: false }],
  [
    'material slips know no discount right',
    open('MAL', '3', { without: ['gen.scf.scf2000.04'] }),
    line(),
    'indirim1',
    { locked: false },
  ],
  ...['birimfiyati', 'tutari', 'yerelbirimfiyati', 'anabirimfiyati', 'kdv', 'kdvtutari'].map(
    (name): [string, DocumentSetup, Row, string, FieldState] => [
      `without the right to prices and taxes there is no way round: ${name}`,
      open('FAT', '3', { without: ['gen.scf.scf2000.03'] }),
      line(),
      name,
      { locked: true },
    ],
  ),
  [
    'a purchase follows the credit right',
    open('FAT', '1', { without: ['gen.scf.scf2000.03'] }),
    line(),
    'dovizkuru',
    { locked: false },
  ],
  [
    'a sales return: price by side',
    open('FAT', '8', { without: ['gen.scf.scf2000.03'] }),
    line(),
    'birimfiyati',
    { locked: true },
  ],
  [
    'a sales return: taxes by group',
    open('FAT', '8', { without: ['gen.scf.scf2000.03'] }),
    line(),
    'kdv',
    { locked: false },
  ],
  [
    'delivery slips ask for no right',
    open('TSL', '2', { without: ['gen.scf.scf2000.03'] }),
    line(),
    'birimfiyati',
    { locked: false },
  ],
  [
    'the main currency has no rate',
    open('FAT', '3'),
    line({ _key_sis_doviz: 1 }),
    'dovizkuru',
    { locked: true },
  ],
  [
    'a price card can fix prices',
    open('FAT', '3'),
    line({ _key_scf_fiyatkart: { siffiyatdegistir: 't' } }),
    'kdv',
    { locked: true },
  ],
  ['price differences have no quantity', open('FAT', '10'), line(), 'miktar', { shown: false }],
  ['reservation is for received orders', open('SIP', '1'), line(), 'rezervasyon', { shown: false }],
  [
    'a free field needs its parameter',
    open('FAT', '3', { par: { 'scf.sif.özelalan.2.kullan': 'E' } }),
    line(),
    'ozelalan2',
    { shown: true },
  ],
  [
    'variants add up to the quantity',
    open('SIP', '2'),
    line({ m_varyantlar: [{}] }),
    'miktar',
    { locked: true },
  ],
  [
    'amounts are hidden without their right',
    open('IRS', '2', { without: ['gen.scf.scf2100.02'] }),
    line(),
    'tutari',
    { shown: false },
  ],
  [
    'a service line looks among services',
    open('FAT', '3'),
    line({ kalemturu: 'HZMT' }),
    '_key_kalemturu',
    { lookupScreen: 'scf2800' },
  ],
  [
    'goods that come back at the price of their sale stay those that were sold',
    open('FAT', '8'),
    line({ _key_scf_fatura_kalemi_iade: 7 }),
    '_key_kalemturu',
    { locked: true },
  ],
])('%s', (_name, setup, row, field, look) => {
  // Compares just the properties named in the case. The field may have more of them, such as
  // `required` or a title, without failing it.
  expect(lineAccess(setup, row, settings).fieldStates[field]).toMatchObject(look);
});

// The order of the checks shows here. A request's ordered quantity is looked at before its offered
// one: '0.000' counts as 0, so the second case falls through to the offered 5 and gets that
// reason. A reference with key 0 counts as none, which leaves the line with promotion 0 free. In a
// document made from an offer both lines are locked, and the reference decides just the reason.
test.each<[DocumentSetup, Row, { locked: boolean; reason?: string }]>([
  [
    open('TLP', ''),
    { siparismiktari: '2', teklifmiktari: '5' },
    { locked: true, reason: 'Siparişe aktarılmış. Değiştirilemez!' },
  ],
  [
    open('TLP', ''),
    { siparismiktari: '0.000', teklifmiktari: '5' },
    { locked: true, reason: 'Teklife aktarılmış. Değiştirilemez!' },
  ],
  [open('TLP', ''), { siparismiktari: '0', teklifmiktari: '0' }, { locked: false }],
  [
    open('FAT', '3', { par: { 'scf.sif.promosyon.degistir': 'H' } }),
    { _key_scf_promosyon: { _key: 4 } },
    { locked: true, reason: 'Promosyon uygulanan satır değiştirilemez.' },
  ],
  [
    open('FAT', '3', { par: { 'scf.sif.promosyon.degistir': 'H' } }),
    { _key_scf_promosyon: { _key: 0 } },
    { locked: false },
  ],
  [open('FAT', '3'), { _key_scf_siparis_kalemi: { _key: 4 } }, { locked: true }],
  [
    open('FAT', '3', { par: { 'scf.siparis.aktarilansatirlaridegistirme': 'E' } }),
    { _key_scf_siparis_kalemi: { _key: 4 } },
    { locked: false },
  ],
  [open('SIP', '2'), { _key_scf_siparis_kalemi: { _key: 4 } }, { locked: false }],
  // An accepted offer becomes an order.
  [
    { ...open('SIP', '2'), screenParams: { aktarType: 'TEK', fisTur: 'tekliffisi' } },
    { _key_scf_teklif_kalemi: { _key: 4 } },
    { locked: true, reason: 'Tekliften gelen satır değiştirilemez.' },
  ],
  [
    { ...open('SIP', '2'), screenParams: { aktarType: 'TEK', fisTur: 'tekliffisi' } },
    { _key_scf_teklif_kalemi: 0 },
    { locked: true, reason: expect.stringMatching(/^Tekliften yapılan belgede/) },
  ],
])('a line that others depend on is locked (%#)', (setup, row, state) => {
  expect(lineAccess(setup, line(row), settings)).toMatchObject(state);
});

// The columns are type, kind, parameters, pending quantity, entered quantity and expected notices.
// With 8 pending, entering 10 reads the parameter for too much and entering 5 the one ending in
// `girilenmiktarkucukse`; 8 is neither more nor less, so nothing is said. A pending quantity of 0
// ends the check early, and so does an order, as it is neither invoice nor dispatch note. The
// answer '2' gives a message and '3' a dialog.
test.each<[string, string, Row, string, string, { isDialog: boolean }[]]>([
  ['FAT', '3', { 'scf.siparis.bekleyenmiktarsatiskontrol': '2' }, '8', '10', [{ isDialog: false }]],
  ['FAT', '3', { 'scf.siparis.bekleyenmiktarsatiskontrol': '2' }, '8', '8', []],
  ['FAT', '3', { 'scf.siparis.bekleyenmiktarsatiskontrol': '2' }, '0', '10', []],
  ['FAT', '3', { 'scf.siparis.bekleyenmiktarsatiskontrol': '3' }, '8', '10', [{ isDialog: true }]],
  [
    'IRS',
    '2',
    { 'scf.siparis.bekleyenmiktarsatiskontrol.girilenmiktarkucukse': '2' },
    '8',
    '5',
    [{ isDialog: false }],
  ],
  [
    'FAT',
    '1',
    { 'scf.siparis.bekleyenmiktaralimkontrol.girilenmiktarkucukse': '2' },
    '8',
    '5',
    [{ isDialog: false }],
  ],
  ['SIP', '2', { 'scf.siparis.bekleyenmiktarsatiskontrol': '2' }, '8', '10', []],
])(
  '%s %s with %j tells that %s were expected and %s entered',
  (type, turu, par, pending, entered, notices) => {
    // `siparisbarkod` marks the line as scanned from an order. Without it each case would return
    // an empty list.
    const row = line({ siparisbarkod: 1, siparismiktar: pending });
    // Arrays have to agree in length, so an empty list here means that there is no notice
    // whatever.
    expect(orderedQuantityWarnings(open(type, turu, { par }), row, entered)).toMatchObject(notices);
  },
);

/**
 * Builds new pages for each case, because `prepareDocumentPages` changes them in place: shared
 * ones would collect another subtotal field with each call.
 */
const pages = (): Page[] =>
  ['Genel', 'Stopaj', 'Kalemler', 'Alt Toplamlar'].map(pagename => ({
    pagename,
    pagetype: pagename === 'Kalemler' ? 'Liste' : 'Normal',
    tagname: pagename === 'Kalemler' ? 'm_kalemler' : '',
    alanlar: [],
  }));
// The withholding page depends on two things: the parameter of the document's own side, and the
// right to see amounts, since it counts as an amount page like the totals. That is why both
// disappear in the third case, although withholding isn't turned off there.
test.each<[string, DocumentSetup, string[]]>([
  [
    'without withholding',
    open('FAT', '3', { par: { 'scf.sif.stopaj.satis': 'H' } }),
    ['Genel', 'Kalemler', 'Alt Toplamlar'],
  ],
  [
    'another side’s parameter',
    open('FAT', '1', { par: { 'scf.sif.stopaj.satis': 'H' } }),
    ['Genel', 'Stopaj', 'Kalemler', 'Alt Toplamlar'],
  ],
  [
    'without the right to see amounts',
    open('FAT', '3', { without: ['gen.scf.scf2100.01'] }),
    ['Genel', 'Kalemler'],
  ],
  [
    'a delivery slip shows them to everybody',
    open('TSL', '1', { without: ['gen.scf.scf2100.01'] }),
    ['Genel', 'Stopaj', 'Kalemler', 'Alt Toplamlar'],
  ],
])('pages: %s', (_name, setup, names) => {
  const made = prepareDocumentPages(pages(), setup, settings);
  expect(made.map(page => page.pagename)).toEqual(names);
  // The lines page is the one with a `tagname`. It has to survive each of the filters above and
  // get its barcode field.
  expect(made.find(page => page.tagname)?.showbarcode).toBe(true);
});

test('the account is bound to the document that the lines came from', () => {
  const doc = { m_kalemler: [{ _key_scf_irsaliye_kalemi: { _key: 9 } }] };
  // For this parameter `isAccountFixed` looks at the first line, so one line from a dispatch note
  // is enough.
  const locked = (value: string) =>
    headerFieldStates(
      open('FAT', '3', { par: { 'scf.fatura.irsaliye.carikilitleme': value } }),
      doc,
      settings,
    )._key_scf_carikart?.locked;
  expect([locked('E'), locked('H')]).toEqual([true, undefined]);
});

test('what comes back is credited to whoever bought it', () => {
  const back = { _key_scf_fatura_kalemi_iade: { _key: 9 } };
  // The returned line comes second in the first call, because a return counts wherever it stands
  // among the lines, and without any parameter.
  const locked = (...m_kalemler: Row[]) =>
    headerFieldStates(open('FAT', '7'), { m_kalemler }, settings)._key_scf_carikart?.locked;
  expect([locked({}, back), locked({})]).toEqual([true, undefined]);
});

test('only a transfer has to say which warehouse gets the goods', () => {
  const target = (turu: string) => headerFieldStates(open('MAL', turu), {}, settings)._key_sis_depo_dest;
  // Compares the whole state: a target that is required has no `shown`, and a hidden one isn't
  // required.
  expect(['1', '3'].map(target)).toEqual([{ required: true }, { shown: false }]);
});

// `own` is undefined as long as no branch is chosen, which differs from an empty list. The key 2n
// has to match branch 2 although one is a bigint and the other a number. With target branch 1, the
// warehouse of Sahil drops out, but Van Depo stays, because no branch is found for it.
test.each<[string, Row, own: string[] | undefined, targets: string[]]>([
  ['nothing', {}, undefined, ['Merkez - Araç', 'Sahil - Araç', 'Van Depo']],
  ['its branch', { _key_sis_sube: { _key: 2n } }, ['Araç'], ['Merkez - Araç', 'Sahil - Araç', 'Van Depo']],
  // Nobody here knows whose the last one is.
  ['where its goods go', { _key_sis_sube_dest: 1 }, undefined, ['Merkez - Araç', 'Van Depo']],
])('a transfer of which one has chosen %s offers the warehouses that fit', (_, doc, own, targets) => {
  // Both warehouses have the same name, so the targets can be told apart only with their branch in
  // front. Within a single branch the plain name is enough.
  const place = (_key: number, subeadi: string) => ({ _key, subeadi, depoadi: 'Araç' });
  data.depolar = [place(11, 'Merkez'), place(21, 'Sahil')];
  data.subeler = data.depolar.map((one, at) => ({ _key: at + 1, subeadi: one.subeadi!, depolar: [one] }));
  const widgetinit = '[[11, "Araç"], [21, "Araç"], [31, "Van Depo"]]';
  const page = { alanlar: [{ fieldname: 'scf_malzeme_fisi._key_sis_depo_dest', widgetinit }] };
  // Names and branches of the targets are worked out in this first call, the choices in the second
  // one with `doc`. So `data` must be complete by now.
  const looks = warehouseFieldStates(open('MAL', '1'), [page as unknown as Page])(doc);
  const names = (look?: FieldState) => look?.choices?.map(([, name]) => name);
  expect([names(looks._key_sis_depo), names(looks._key_sis_depo_dest)]).toEqual([own, targets]);
});

test('a warehouse in which the user may not book isn’t offered, unless goods are sent there', () => {
  const depolar = ['Merkez Depo', 'İade Deposu'].map((depoadi, at) => ({ _key: at + 1, depoadi }));
  const subeler = [{ _key: 7, subeadi: 'Merkez', depolar }];
  // The user may book in the first warehouse only, though the branch has both.
  Object.assign(data, { depolar, subeler, depoListIslem: depolar.slice(0, 1) });
  const widgetinit = '[[1, "Merkez Depo"], [2, "İade Deposu"]]';
  const page = { alanlar: [{ fieldname: 'scf_malzeme_fisi._key_sis_depo_dest', widgetinit }] };
  const looks = warehouseFieldStates(open('MAL', '1'), [page as unknown as Page])({ _key_sis_sube: 7 });
  const keys = [looks._key_sis_depo, looks._key_sis_depo_dest].map(look =>
    look?.choices?.map(([key]) => key),
  );
  // The choices have been computed by now. Emptying the shared list before the expectation keeps
  // it from staying behind if that fails.
  data.depoListIslem = [];
  expect(keys).toEqual([[1], [1, 2]]);
});

test.each([
  ['by whoever may change orders and their prices', [], 'Modify'],
  ['not by who may change no orders', ['scf.scf2200.03'], 'View'],
  ['not by who may change no prices', ['gen.scf.scf2000.01'], 'View'],
])('unit prices of a shipped order are corrected %s', (_, without, mode) => {
  // The parameter is on and the document is opened with 'View' in all three cases, so the rights
  // alone make the difference. Lacking either of the two keeps it at 'View'.
  const par = { 'scf.siparis.sevkedilmissiparis.birimfiyatdegistirme': 'E' };
  expect(open('SIP', '2', { mod: 'View', par, without }).mode).toBe(mode);
});
