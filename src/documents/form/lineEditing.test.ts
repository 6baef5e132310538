import { data } from '@/core/data';
import type { Row } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { formatNumber } from '@/core/numbers';
import type { Promotion } from '@/core/records/documents';
import { grantRights } from '@/core/testing';
import { appServices } from '@/framework/appServices';
import { answeringNumbers } from '@/framework/barcode/testing';
import { detailName } from '@/framework/session/lineInfo';
import { createFooterEditor } from '../lines/FooterItemScreen';
import { deleteFooter } from '../lines/lineChanges';
import { createLineEditor } from '../lines/lineEditor';
import { openLineOrSerials } from '../lines/lineMenu';
import { applyPromotion, fetchPromotions, removePromotion } from '../lines/promotions';
import { demoCompany, openInCompany, openTracked } from './testing';

// As in a browser: only there the network doubles anything.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  systemMayResend: true,
}));
// An app that was killed no longer holds locks on its drafts.
jest.mock('@/platform/nameLocks', () => ({ nameLocks: { tryLock: async () => true, unlock: () => {} } }));

test('who corrects the goods of a line chooses among their units, not those of the goods before', async () => {
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'SIP', sifTur: '2' } });
  document.scanQueue.add('multi_barcode', { no: '2100042000049', miktar: '1' });
  await document.scanQueue.waitUntilSent();
  const { form } = createLineEditor('b', document, document.session.state.lineIds[0]!, {});
  const units = () =>
    form.observableField('scf_siparis_kalemi._key_scf_kalem_birimleri').get().field
      .widgetinit as unknown as Row[];
  const before = units();
  expect(before).toHaveLength(2);
  const other = demoCompany.findRow('scf_stokkart', 'stokkartkodu', 'KRT-008');
  form.setPendingLookup('_key_kalemturu', { text: 'KRT-008', over: undefined });
  expect(units()).toEqual([]);
  form.setAsUser('_key_kalemturu', other, other);
  expect(units()).toEqual([]);
  await form.waitForRules();
  expect(units()).toHaveLength(2);
  expect(units()).not.toEqual(before);
  await document.leave();
});

test('a line that is tapped after the phone has slept, its login gone, opens without an error and can be kept', async () => {
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  await document.session.scanCodes('multi_barcode', [{ no: '2000042000011', miktar: '1' }]);
  const item = createLineEditor('line', document, document.session.state.lineIds[0]!, {});
  demoCompany.addFault({ kind: 'lost', method: 'tsifm_kalem_islem' });
  await item.openForEditing();
  expect(item.problem.get()).toBe('');
  await item.saveAndClose();
  expect(navigation.pop).toHaveBeenCalledWith('line');
  await document.leave();
});

test('whoever saves agrees to what is stored, also when the answer to a discount that he took back got lost', async () => {
  grantRights();
  const { document, ask } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { session } = document;
  await session.changeHeader(
    '_key_scf_carikart',
    demoCompany.findRow('scf_carikart', 'carikartkodu', '120.003')._key,
  );
  await session.changeHeader('fisno', 'FT-CUT');
  document.scanQueue.add('multi_barcode', { no: '2000042000011', miktar: '1' });
  await document.scanQueue.waitUntilSent();
  const discount = session.editFooter();
  await discount.openOnServer();
  await discount.change('oran', '50');
  await discount.commit();
  await session.rereadRecord();
  demoCompany.addFault({ kind: 'cut', method: 'tsifm_alt_islem' });
  await deleteFooter(document.context, session.footers[0]!);
  await document.save();
  const { net } = demoCompany.findRow('scf_fatura', 'fisno', 'FT-CUT');
  const [, text] = ask.mock.calls.find(([title]) => title === 'Kaydet')!;
  expect(text).toContain(`Genel Toplam: ${formatNumber(net, 2)}`);
});

test('the discount that is tapped while one above it is being deleted is the one that changes', async () => {
  grantRights();
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { session, context } = document;
  for (const rate of ['10', '20', '30']) {
    const item = session.editFooter();
    await item.openOnServer();
    await item.change('oran', rate);
    await item.commit();
  }
  const gone = deleteFooter(context, session.footers[0]!);
  const item = createFooterEditor({ componentId: 'b', document, item: session.footers[1] });
  void item.openForEditing();
  item.form.setAsUser('oran', '25');
  await item.form.waitForRules();
  await Promise.all([gone, item.saveAndClose()]);
  expect(session.footers.map(({ oran }) => Number(oran))).toEqual([25, 30]);
  await document.leave();
});

test('whoever switches the stock information on sees it from the next code on, not only in the next document', async () => {
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const shown = jest.fn(async () => true);
  document.showProductInfo = shown;
  for (const isOn of [false, true, false]) {
    data.isStokBilgiGöstermeModu = isOn;
    shown.mockClear();
    document.scanQueue.add('multi_barcode', { no: '2000042000011', miktar: '1' });
    await document.scanQueue.waitUntilSent();
    expect(shown).toHaveBeenCalledTimes(isOn ? 1 : 0);
  }
  await document.leave();
});

test('a line that earns a promotion stays the line that somebody has opened meanwhile, also once it is taken back', async () => {
  grantRights();
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { session, context } = document;
  document.scanQueue.add('multi_barcode', { no: '2000042000011', miktar: '12' });
  await document.scanQueue.waitUntilSent();
  const { lineIds } = session.state;
  const { form } = createLineEditor('line', document, lineIds[0]!, {});
  const [promotion] = (await fetchPromotions(context)) as [Promotion];
  await applyPromotion(context, promotion, { [String(promotion.hediyestokdetails[0]!._key)]: '1' });
  expect(session.lines).toHaveLength(2);
  form.setAsUser('birimfiyati', '30');
  await form.waitForRules();
  expect(Number(session.findLine(lineIds[0]!)?.birimfiyati)).toBe(30);
  await removePromotion(context, lineIds[0]!);
  expect(session.state.lineIds).toEqual(lineIds);
  await document.leave();
});

test('the promotion that is taken back while a line above it is being deleted is its own line’s', async () => {
  grantRights();
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { session, context } = document;
  for (const [no, miktar] of [
    ['2000042000028', '1'],
    ['2000042000011', '12'],
    ['2000042000035', '1'],
  ] as const)
    document.scanQueue.add('multi_barcode', { no, miktar });
  await document.scanQueue.waitUntilSent();
  const [first, second, third] = session.state.lineIds as [number, number, number];
  const [promotion] = (await fetchPromotions(context)) as [Promotion];
  await applyPromotion(context, promotion, { [String(promotion.hediyestokdetails[0]!._key)]: '1' });
  expect(session.lines).toHaveLength(4);
  await Promise.all([session.deleteLine(first), removePromotion(context, second)]);
  expect(session.state.lineIds).toEqual([second, third]);
  await document.leave();
});

test.each([
  ['a line, one read twice', true, 'BO20261002', []],
  ['a line, one of other goods', true, 'PEY-3', ['PEY-3']],
  ['all lines, one read twice', false, 'BO20261002', []],
  ['all lines, one unknown', false, 'BO-9', ['BO-9']],
  ['all lines, one refused without being named', false, 'PEY-3', ['PEY-3']],
])(
  'of many serials for %s, only what isn’t in the document is still to be entered',
  async (_, isForLine, odd, left) => {
    grantRights();
    const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'IRS', sifTur: '1' } });
    const { session, scanQueue } = document;
    const key = demoCompany.findRow('scf_stokkart', 'stokkartkodu', 'OZL-SERI')._key;
    await session.addLines([{ kalem_turu: 'MLZM', key, miktar: '2' }]);
    const lists: Row[][] = [];
    jest.spyOn(navigation, 'openScreen').mockImplementation(async (_screen, { rows }: any) => {
      // As the device stores them.
      lists.push(document.bulkEntry.draft.collected?.rows ?? []);
      if (lists.length > 1) return undefined;
      rows.set([odd, 'BO20261002', 'BO20261001'].map(no => ({ no, miktar: '1', turu: 'S' })));
      return { kind: 'multi_serial', rows: rows.get().toReversed() } as any;
    });
    const line = isForLine ? session.state.lineIds[0] : undefined;
    await document.bulkEntry.collectCodes('Toplu Seri', { type: 'Seri' }, line);
    expect(session.lines.map(({ m_seriler }) => m_seriler!.map(detailName))).toEqual([
      ['BO20261001', 'BO20261002'],
    ]);
    const stillThere = [...lists.slice(1).flat(), ...scanQueue.codes.get().map(({ entry }) => entry)];
    expect(stillThere.map(({ no }) => no)).toEqual(left);
    await document.leave();
  },
);

test.each([
  ['2.8', /never/, 2.8],
  ['4', / × /, 8],
  ['4', /^4 [^×]+$/, 4],
])(
  'a number at a label of 2 kg among many barcodes is its weight, or counts labels: %s, %s',
  async (miktar, answer, weight) => {
    const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'SIP', sifTur: '2' } });
    const rows = [
      { no: '2700042020001', miktar, mayCountLabels: true },
      { no: '2000042000011', miktar: '3' },
    ];
    jest.spyOn(navigation, 'openScreen').mockResolvedValue({ kind: 'multi_barcode', rows } as any);
    await document.bulkEntry.collectCodes('Toplu Barkod', { type: 'Barkod' });
    await answeringNumbers(answer, document.scanQueue.waitUntilSent());
    expect(document.session.lines.map(line => Number(line.miktar))).toEqual([3, weight]);
    await document.leave();
  },
);

test('serials that were chosen without a connection are still there, to be sent again', async () => {
  const { document, list } = await openTracked();
  list.mockClear().mockResolvedValueOnce([{ numarasi: 'BO20261001' }]);
  demoCompany.addFault({ kind: 'silent', method: 'tsifm_barkod_islem' });
  await openLineOrSerials(document, document.session.state.lineIds[0]!);
  const [screen, { rows }] = list.mock.lastCall as [string, Row];
  expect([screen, rows.get()]).toEqual([
    'Scf2201TopluKalemEkle',
    [{ no: 'BO20261001', miktar: '1', turu: 'S' }],
  ]);
  await document.leave();
});

test.each([
  ['Metrekare', '', undefined, ''],
  ['Metrekare', '1', '1', 'Lot'],
  ['Adet', '', '1', 'Lot'],
])(
  'lots of goods in %s are asked for their own quantity if nobody has entered the line’s (“%s”)',
  async (birimadi, typed, lacks, asked) => {
    const { _key } = demoCompany.findRow('sis_stok_birim_listesi', 'birimkod', 'AD');
    demoCompany.callServer('sis_stok_birim_listesi_guncelle', { kart: { _key, birimadi } });
    const { document, list } = await openTracked('OZL-LOT');
    const ask = jest.mocked(appServices.askUser);
    ask.mockImplementation(async title => (title === 'Lot' ? 'Azalt' : 'Tamam'));
    const [id] = document.session.state.lineIds as [number];
    if (typed) await document.session.changeLine(id, 'miktar', typed);
    list.mockResolvedValueOnce([{ numarasi: 'PEY-3', selectedMiktar: '0.72' }]);
    await openLineOrSerials(document, id);
    expect((list.mock.calls[0]![1] as Row).lots.lacks).toBe(lacks);
    expect(Number(document.session.findLine(id)!.miktar)).toBe(0.72);
    expect(ask.mock.calls.map(([title]) => title).join()).toBe(asked);
    await document.leave();
  },
);
