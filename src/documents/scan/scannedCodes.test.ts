import { methods } from '@/core/methods';
import { resultOf, type ServerCall } from '@/core/webservice';
import type { DocumentContext } from '@/documents/documentContext';
import { documentSession } from '@/documents/documentSession';
import { type Answers, createTestContext } from '@/documents/testing';
import { ScanQueue } from '@/framework/barcode/scanQueue';
import { confirmationLines, confirmationTexts } from '@/framework/question/confirmationRules';
import { EditingSession, type Row } from '@/framework/session/editingSession';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { correctCheckedQuantity, warnOfDeliveryDifferences } from './deliveryCheck';
import { addScannedCodes } from './scannedCodes';

const invoice = { mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } };
const line = (card: Row, miktar: string, more: Row = {}): Row => ({
  _key_kalemturu: card,
  miktar,
  _key_scf_kalem_birimleri: [[70, 'Adet'], 70],
  ...more,
});
const pen = { _key: 1, aciklama: 'Kalem' };
const code = (miktar = '1') => [{ no: '2800000000001', miktar, kareBarkod: '' }];
const unlike = (context: DocumentContext) =>
  confirmationTexts(confirmationLines(warnOfDeliveryDifferences(context)));
const start = (lines: Row[], answers: Answers, more: object = {}) =>
  createTestContext(invoice, { m_kalemler: lines }, { answers, ...more });

test('an unknown code is named and stays in the bar; a product can be created for it, and then it is scanned again', async () => {
  let known = false;
  const answers: Answers = {
    tsifm_barkod_islem: () =>
      known ? { result: [line(pen, '1')] } : { code: 202, errors: ['Barkod bulunamadı: 2800000000001'] },
  };
  const left = await start([], answers);
  expect(await addScannedCodes(left.context, 'multi_barcode', code())).toMatchObject({ isAccepted: false });
  expect(left.told).toEqual(['Barkod bulunamadı: 2800000000001']);

  const { context, told } = await start([], answers, {
    says: { 'Stok Kart Bilgileri': 'Kart Aç' },
    opens: {
      Scf2101: () => {
        known = true;
        return { key: 1 };
      },
    },
  });
  // The codes behind it don't wait for the answer.
  const retryCode = jest.fn();
  expect(await addScannedCodes(context, 'multi_barcode', code(), { retryCode })).toMatchObject({
    isAccepted: false,
  });
  await new Promise(done => setTimeout(done));
  expect([told.at(-1), retryCode.mock.calls]).toEqual(['> Scf2101', [[]]]);
  expect(await addScannedCodes(context, 'multi_barcode', code())).toMatchObject({ isAccepted: true });
});

test('of many codes the unknown ones stay, each with its reason; an error that names no code is shown in a dialog', async () => {
  const errors = ['Barkod bulunamadı: 28000', 'Barkod bulunamadı: 280001', 'Stok kilitli.'];
  const { context, told } = await start([], {
    tsifm_barkod_islem: { result: [line(pen, '1')], errors },
  });
  const rows = ['280001', '28000', '28001'].map(no => ({ no, miktar: '2' }));
  const { isAccepted, refusedCodes } = await addScannedCodes(context, 'multi_barcode', rows);
  expect(isAccepted).toBe(true);
  expect(refusedCodes).toMatchObject([{ entry: rows[1] }, { entry: rows[0], reason: errors[1] }]);
  expect(told).toEqual(['Hata!: Stok kilitli.']);
});

test('removing the last piece by a scan shows a message, and so does one that wasn’t there', async () => {
  const { context, told } = await start([line(pen, '1')], { tsifm_barkod_islem: { result: [] } });
  const [first, next] = [
    await addScannedCodes(context, 'multi_barcode', code('-1')),
    await addScannedCodes(context, 'multi_barcode', code('-1')),
  ];
  expect(first).toMatchObject({ isAccepted: true, logEntries: [{ name: 'Kalem', amount: '-1' }] });
  expect(told).toEqual(['Çıkarıldı: 1 Adet Kalem']);
  expect(next).toEqual({ isAccepted: false, reason: 'Belgede yok.' });
});

test('a scan into a line with somebody’s name shows that name', async () => {
  const named = (miktar: string) => line(pen, miktar, { ozelalan1: 'Ali V.' });
  const { context, told } = await start([named('1')], { tsifm_barkod_islem: { result: [named('2')] } });
  await addScannedCodes(context, 'multi_barcode', code('1'));
  expect(told).toEqual(['Eklendi: 1 Adet Kalem (Ali V.)']);
});

const size = (aciklama: string, miktar: string) => ({ _key_scf_stokkart_ozellik1: { aciklama }, miktar });
const serial = (numarasi: string) => ({ numarasi, miktar: '1' });
test.each([
  ['the size', { m_varyantlar: [size('M', '5')] }, { m_varyantlar: [size('M', '5'), size('L', '3')] }, 'L'],
  ['the serial', { m_seriler: [serial('A1')] }, { m_seriler: [serial('A1'), serial('A2')] }, 'A2'],
  ['none of several', {}, { m_seriler: [serial('A1'), serial('A2')] }, undefined],
])('the message after a scan names %s that was added, not only the product', async (_, was, is, detail) => {
  const { context } = await start([line(pen, '5', was)], {
    tsifm_barkod_islem: { result: [line(pen, '8', is)] },
  });
  const { logEntries } = await addScannedCodes(context, 'multi_barcode', code('3'));
  expect(logEntries).toMatchObject([{ name: 'Kalem', amount: '3', detail }]);
});

test.each<
  [string, was: [miktar: string, serials: number], is: [miktar: string, serials: number], told: string]
>([
  ['the first of a box', ['1', 0], ['0.0833333333', 1], 'Okuyucu: 1 Koli → 1 Adet'],
  ['one more', ['0.0833333333', 1], ['0.1666666667', 2], 'Eklendi: 1 Adet Okuyucu'],
  ['three at once', ['0.0833333333', 1], ['0.3333333333', 4], 'Eklendi: 3 Adet Okuyucu'],
])(
  'serial numbers that are read into a line in boxes are told of as pieces: %s',
  async (_, was, is, said) => {
    const boxes = ([miktar, serials]: [string, number]) =>
      line({ _key: 9, aciklama: 'Okuyucu', takip: 'S' }, miktar, {
        _key_scf_kalem_birimleri: [[70, 'Adet'], [71, 'Koli'], 71],
        m_seriler: Array.from({ length: serials }, (_, at) => serial(`A${at}`)),
      });
    const { context, told } = await start([boxes(was)], {
      tsifm_barkod_islem: { result: [boxes(is)] },
    });
    const { logEntries } = await addScannedCodes(context, 'multi_serial', [
      { no: 'A', turu: 'S', miktar: '1' },
    ]);
    expect(told).toEqual([said]);
    expect(logEntries).toMatchObject([{ amount: String(is[1] - was[1]), unit: 'Adet' }]);
  },
);

const cheese = { _key: 8, aciklama: 'Peynir', takip: 'L' };
const lots = (miktar: string) => ({ m_seriler: [{ numarasi: 'PEY-3', miktar }] });
test.each<[what: string, was: Row[], sent: string, name: string]>([
  [
    'weighed cheese takes its weight',
    [line(pen, '1'), line(cheese, '3.12', { m_seriler: [] })],
    '3.12',
    'Peynir',
  ],
  ['a box of ten takes ten', [line(cheese, '1', { anamiktar: '10', m_seriler: [] })], '10', 'Peynir'],
  ['half entered takes the rest', [line(cheese, '5', lots('2'))], '3', 'Peynir'],
])('a lot that is read for %s, and is told of', async (_, was, sent, name) => {
  let entry: Row = {};
  const { context, told } = await start(was, {
    scf_lot_listele: { result: [{ _key_kalemturu: 8, numarasi: 'PEY-3' }] },
    tsifm_barkod_islem: ({ barkod_seri_bilgisi: [row], kalem_index }: Row) => {
      entry = { ...row, kalem_index };
      const full = (one: Row) => one.anamiktar ?? one.miktar;
      return {
        result: was.map(one => (one._key_kalemturu === cheese ? { ...one, ...lots(full(one)) } : one)),
      };
    },
  });
  const { isAccepted, logEntries } = await addScannedCodes(context, 'multi_serial', [
    { no: 'PEY-3', turu: 'L', miktar: undefined },
  ]);
  expect(entry).toMatchObject({ miktar: sent, kalem_index: was.length - 1 });
  expect([isAccepted, logEntries]).toMatchObject([true, [{ name, detail: 'PEY-3', amount: sent }]]);
  expect(told).toEqual([`Peynir: ${sent.replace('.', ',')} Adet PEY-3`]);
});

/** Ten pens came in with an order; the server puts what is scanned into a line of its own. */
async function receive(answer: string, reads: Row | 'unknown' = { result: [{ stokkart: pen }] }) {
  const ordered = line(pen, '10', { _key_scf_siparis_kalemi: 5 });
  let lines = [ordered];
  const add = (more: number) => {
    const many = Number(lines[1]?.miktar ?? 0) + more;
    lines = many ? [ordered, line(pen, String(many))] : [ordered];
    return { result: lines };
  };
  const tested = await start(
    lines,
    {
      tsifm_barkod_islem: ({ barkod_seri_bilgisi: [{ miktar }] }: Row) => add(Number(miktar)),
      tsifm_kalem_islem: () => add(-Number(lines[1]!.miktar)),
      tsifm_getir: () => ({ result: { _key: 1, m_kalemler: lines } }),
      scf_barkod_okut: () => reads,
    },
    { says: { 'Siparişte Var': answer } },
  );
  const scan = (many: string) => addScannedCodes(tested.context, 'multi_barcode', code(many));
  return { ...tested, scan, there: () => lines.map(({ miktar }) => miktar) };
}

test('scans that check ordered goods change nothing; the user is asked once, and warned of what differs', async () => {
  const { context, scan, there, told } = await receive('Kontrol');
  await scan('1');
  const { logEntries } = await scan('7');
  expect(logEntries).toMatchObject([{ name: 'Kalem', detail: 'Siparişten gelen: 8 / 10', amount: '7' }]);
  expect(there()).toEqual(['10']);
  expect(told.filter(text => text.startsWith('Siparişte Var'))).toHaveLength(1);
  expect(unlike(context)).toEqual(['Kalem: 10 Adet kaydedilecek, 8 okutuldu']);
  // Scanned once, and then typed how many there are.
  const scans = new ScanQueue(async () => true);
  scans.writeLog(logEntries![0]!);
  expect(await correctCheckedQuantity(context, scans, scans.lastScan!, '9')).toBe(true);
  expect(scans.lastScan).toMatchObject({ detail: 'Siparişten gelen: 10 / 10', amount: '9' });
  expect(unlike(context)).toEqual([]);
});

test('freight that came with an order needn’t be scanned', async () => {
  const freight = { ...line(pen, '1'), _key_scf_siparis_kalemi: { _key: 6 } };
  for (const [kalemturu, missed] of [
    ['MLZM', ['Kalem: 1 Adet kaydedilecek, 0 okutuldu']],
    ['HZMT', []],
  ]) {
    const { context } = await start([{ ...freight, kalemturu }], {});
    context.deliveryCheck.set({ checks: true, read: {} });
    expect(unlike(context)).toEqual(missed);
  }
});

test('of checked cheese as much has come as its scanned lots contain', async () => {
  const ordered = { _key_scf_siparis_kalemi: { _key: 6 } };
  const { context } = await start([line(cheese, '5', { ...ordered, m_seriler: [] })], {
    scf_lot_listele: { result: [{ _key_kalemturu: 8, numarasi: 'PEY-3' }] },
    tsifm_barkod_islem: { result: [line(cheese, '5', { ...ordered, ...lots('4') })] },
  });
  await addScannedCodes(context, 'multi_serial', [{ no: 'PEY-3', turu: 'L', miktar: '4' }]);
  context.deliveryCheck.set({ checks: true, read: {} });
  expect(unlike(context)).toEqual(['Peynir: 5 Adet kaydedilecek, 4 okutuldu']);
});

test('scans that add to ordered goods ask once, too', async () => {
  const { context, scan, there, told } = await receive('Ekle');
  for (const many of ['1', '2']) await scan(many);
  expect(there()).toEqual(['10', '3']);
  expect(told.filter(text => text.startsWith('Siparişte Var'))).toHaveLength(1);
  expect(unlike(context)).toEqual([]);
});

test('a code that checks an order and gets no answer is neither counted nor added', async () => {
  const { context, scan, there } = await receive('Kontrol', 'unknown');
  expect(await scan('1')).toMatchObject({ isAccepted: false, unsent: true });
  expect([there(), context.deliveryCheck.get()?.read]).toEqual([['10'], {}]);
});

test('a code without an answer isn’t sent again if the document has it', async () => {
  let doc: Row = { _key: 1, m_kalemler: [line(pen, '2')] };
  const { context } = await start([], {
    tsifm_getir: () => ({ result: doc }),
    tsifm_barkod_islem: () => {
      doc = { _key: 1, m_kalemler: [line(pen, '3')] };
      return 'unknown';
    },
  });
  expect(await addScannedCodes(context, 'multi_barcode', code())).toMatchObject({ isAccepted: true });
  expect((await addScannedCodes(context, 'multi_barcode', code())).isAccepted).toBe(false);
});

test('if the answer to many codes is lost, those stay whose products are on no new line, known or not', async () => {
  let lines = [line({ _key: 2 }, '5')];
  const cards: Row = { A01: pen, B02: { _key: 2 } };
  const { context, told } = await start(lines, {
    tsifm_getir: () => ({ result: { _key: 1, m_kalemler: lines } }),
    tsifm_barkod_islem: () => {
      lines = [...lines, line(pen, '1')];
      return 'unknown';
    },
    scf_barkod_okut: ({ barkodlist: [no] }) => ({ result: cards[no] ? [{ stokkart: cards[no] }] : [] }),
  });
  const rows = ['A01', 'B02', 'C03'].map(no => ({ no, miktar: '1' }));
  const { refusedCodes } = await addScannedCodes(context, 'multi_barcode', rows);
  expect(refusedCodes).toMatchObject([{ entry: rows[1] }, { entry: rows[2] }]);
  expect(told).toEqual(['B02: Satırlarda yok. / C03: Satırlarda yok.']);
});

test('a code that waits for a connection doesn’t count as added when the next one is', async () => {
  let isOnline = false;
  const lines: Row[] = [];
  const { context } = await start([], {
    tsifm_getir: () =>
      isOnline || !lines.length ? { result: { _key: 1, m_kalemler: [...lines] } } : 'unknown',
    tsifm_barkod_islem: ({ barkod_seri_bilgisi: [{ no }] }: Row) => {
      if (!isOnline) return 'unknown';
      lines.push(line({ _key: Number(no), aciklama: no }, '1'));
      return { result: [...lines] };
    },
  });
  const [first, next] = [[{ no: '1', miktar: '1' }], [{ no: '2', miktar: '1' }]];
  const scan = (rows: Row[]) => addScannedCodes(context, 'multi_barcode', rows);
  expect(await scan(first)).toEqual({ isAccepted: false, unsent: true });
  isOnline = true;
  expect(await scan(next)).toMatchObject({ isAccepted: true });
  isOnline = false;
  expect(await scan(first)).toEqual({ isAccepted: false, unsent: true });
  isOnline = true;
  expect(await scan(first)).toMatchObject({ isAccepted: true });
  expect(lines).toHaveLength(2);
});

test.each([
  ['is in after all', true, 1],
  ['never got there', false, 2],
])('a code that was read without reception and %s stands in the document once', async (_, cameIn, calls) => {
  let isDown = false;
  let tries = 0;
  let lines: Row[] = [];
  const { context } = await start([], {
    tsifm_getir: () => (isDown ? 'unknown' : { result: { _key: 1, m_kalemler: lines } }),
    tsifm_barkod_islem: () => {
      isDown = !tries++;
      if (cameIn || !isDown) lines = [line(pen, '1')];
      return isDown ? 'unknown' : { result: lines };
    },
  });
  const rows = code();
  expect(await addScannedCodes(context, 'multi_barcode', rows)).toMatchObject({
    isAccepted: false,
    unsent: true,
  });
  expect(await addScannedCodes(context, 'multi_barcode', rows)).toMatchObject({
    isAccepted: false,
    unsent: true,
  });
  isDown = false;
  expect(await addScannedCodes(context, 'multi_barcode', rows)).toMatchObject({
    isAccepted: true,
    logEntries: [{ amount: '1' }],
  });
  expect(tries).toBe(calls);
  expect(context.session.lines).toEqual([line(pen, '1')]);
});

test('a refused passive product takes back what was scanned, and no more', async () => {
  const passive = { ...pen, durum: 'P' };
  const { context, sent, told } = await start(
    [line({ _key: 9 }, '1'), line(passive, '5')],
    {
      tsifm_barkod_islem: { result: [line({ _key: 9 }, '1'), line(passive, '7')] },
      tsifm_kalem_degistir: { result: line(passive, '5') },
    },
    { par: { 'scf.sif.pasifurun': '3' } },
  );
  await addScannedCodes(context, 'multi_barcode', code('2'));
  expect(told).toEqual(['Uyarı!: Ürün pasiftir, satışı yapılamaz!', 'Eklenmedi: 2 Adet Kalem']);
  expect(sent.slice(1)).toEqual([
    ['tsifm_kalem_degistir', { kalem_index: 1, veri_key: 'miktar', deger: '5' }],
  ]);
});

test.each([
  ['comes back from a customer', 'FAT', '8'],
  ['goes back to its supplier', 'FAT', '6'],
  ['is scrapped', 'MAL', '4'],
])('a passive stock that is no longer sold %s', async (_, sifType, sifTur) => {
  const { context, told } = await createTestContext(
    { mod: 'New', parameters: { sifType, sifTur } },
    { m_kalemler: [] },
    {
      answers: { tsifm_barkod_islem: { result: [line({ ...pen, durum: 'P' }, '1')] } },
      par: { 'scf.sif.pasifurun': '3' },
    },
  );
  await addScannedCodes(context, 'multi_barcode', code());
  expect(told).toEqual([expect.stringContaining('Eklendi: 1')]);
});

test('all questions after one code come one after the other', async () => {
  const shirt = { _key: 4, aciklama: 'Gömlek', durum: 'P', ozelliksayisi: 2 };
  const sized = line(shirt, '3', { m_varyantlar: [{}] });
  const { context, sent, told } = await start(
    [],
    {
      tsifm_barkod_islem: {
        result: [line(shirt, '1')],
        s_warnings: [
          { _key: 4, ekmalzeme: 'Askı eklensin mi?' },
          { _key: 5, ekmalzeme: 'Kutu eklensin mi?' },
        ],
      },
      tsifm_kalem_ekle: { result: { _key: 1, m_kalemler: [line(shirt, '1'), sized] } },
      tsifm_ek_malzeme_ekle: { result: [sized] },
    },
    {
      par: { 'scf.sif.pasifurun': '2' },
      says: { Uyarı: 'Evet', 'Askı eklensin mi?': 'Evet' },
      opens: { Scf2300Varyant: [{ _key: 40, miktar: 3 }] },
    },
  );
  const result = await addScannedCodes(context, 'multi_barcode', code());
  expect(told).toEqual([
    'Uyarı: Ürün pasiftir, Satış yapmak istiyor musunuz?',
    '> Scf2300Varyant',
    'Ek Malzemeler!: Askı eklensin mi?',
    'Ek Malzemeler!: Kutu eklensin mi?',
    'Eklendi: 3 Adet Gömlek',
  ]);
  // The scan's own line gives way to the one with the variants.
  expect(sent.map(([method]) => method)).toEqual([
    'tsifm_barkod_islem',
    'tsifm_kalem_ekle',
    'tsifm_kalem_islem',
    'tsifm_ek_malzeme_ekle',
  ]);
  expect(sent[2]![1]).toEqual({ kalem_index: 0, islem_tipi: 'delete_line' });
  expect(sent[3]![1].ek_malzemeler).toEqual([
    { ek_malzemeler: true, _key: 4 },
    { ek_malzemeler: false, _key: 5 },
  ]);
  expect(context.session.findLine(result.lineToHighlight!)).toMatchObject({ miktar: '3' });
});

test('leaving the variant grid takes back the scan that opened it, and only that', async () => {
  const shirt = { _key: 4, aciklama: 'Gömlek', ozelliksayisi: 2 };
  const { context, told } = await start(
    [line(pen, '2')],
    { tsifm_barkod_islem: { result: [line(pen, '2'), line(shirt, '1')] } },
    { opens: { Scf2300Varyant: undefined } },
  );
  expect(await addScannedCodes(context, 'multi_barcode', code())).toEqual({
    isAccepted: true,
    lineToHighlight: undefined,
  });
  expect(context.session.lines).toEqual([line(pen, '2')]);
  expect(told.at(-1)).toBe('Eklenmedi: 1 Adet Gömlek');
});

test('a scan can ask how much to take from each warehouse; refused quantities are shown again', async () => {
  const lines: Row[] = [];
  const entry = { selectedMiktar: '2', selectedBirim: '70', _key_sis_depo: 8 };
  const screens = [
    [entry, { ...entry, selectedMiktar: '900', _key_sis_depo: 9 }],
    [{ ...entry, _key_sis_depo: 9 }],
  ];
  const opened: Row[] = [];
  const { context, told } = await start(
    [],
    {
      tsifm_barkod_islem: { result: [line(pen, '1')] },
      tsifm_kalem_ekle: ({ mlzm_hizmet_list: [row] }: Row) => {
        if (row.miktar === '900') return { code: 202, errors: ['Stok yetersiz'] };
        lines.push(line(pen, row.miktar, { _key_sis_depo_source: row._key_sis_depo_source }));
        return { result: { _key: 1, m_kalemler: [line(pen, '1'), ...lines] } };
      },
    },
    {
      opens: {
        Scf2320: (props: Row) => {
          opened.push(props);
          return screens.shift();
        },
      },
    },
  );
  await addScannedCodes(context, 'multi_barcode', code(), { asksForWarehouses: true });
  expect(context.session.lines.map(one => [one.miktar, one._key_sis_depo_source])).toEqual([
    ['2', 8],
    ['2', 9],
  ]);
  expect(told).toContain('Stok yetersiz');
  expect(opened[1]!.widgetData).toMatchObject([{ _key: 9, selectedMiktar: '900' }]);
});

test('leaving the product information takes the scan back', async () => {
  const { context, sent } = await start([], { tsifm_barkod_islem: { result: [line(pen, '1')] } });
  await addScannedCodes(context, 'multi_barcode', code(), { letUserCheckLine: async () => false });
  expect(sent[1]).toEqual(['tsifm_kalem_islem', { kalem_index: 0, islem_tipi: 'delete_line' }]);
  expect(context.session.lines).toEqual([]);
});

test.each([
  ['came in although the answer got lost', true, 1],
  ['didn’t come in', false, 2],
])('typed variants that %s stand in the document once', async (_name, cameIn, calls) => {
  const shirt = { _key: 4, aciklama: 'Gömlek', ozelliksayisi: 2 };
  const scanned = line(shirt, '1');
  const sized = line(shirt, '3', { m_varyantlar: [{}] });
  let lines: Row[] = [];
  let first = true;
  const { context, sent } = await start(
    [],
    {
      tsifm_barkod_islem: () => {
        lines = [scanned];
        return { result: lines };
      },
      tsifm_getir: () => ({ result: { _key: 1, m_kalemler: lines } }),
      tsifm_kalem_ekle: () => {
        if (!first || cameIn) lines = [scanned, sized];
        const answer = first ? 'unknown' : { result: { _key: 1, m_kalemler: lines } };
        first = false;
        return answer;
      },
      tsifm_kalem_islem: () => {
        lines = [sized];
        return {};
      },
    },
    { opens: { Scf2300Varyant: [{ _key: 40, miktar: 3 }] } },
  );
  await addScannedCodes(context, 'multi_barcode', code());
  expect(sent.filter(([method]) => method === 'tsifm_kalem_ekle')).toHaveLength(calls);
  expect(context.session.lines).toEqual([sized]);
});

test.each([
  [
    'the warehouse that was chosen for them',
    {
      Scf2320: [{ selectedMiktar: '2', selectedBirim: '70', _key_sis_depo: 9 }],
    },
    'tsifm_kalem_degistir',
  ],
  ['the quantities of their sizes', { Scf2170: [{ no: '28', miktar: '2' }] }, 'tsifm_barkod_islem'],
])('goods keep %s when the first call of it got no answer', async (_, opens, method) => {
  const shirt = { _key: 4, aciklama: 'Gömlek', ozelliksayisi: 'Scf2170' in opens ? 2 : 0 };
  const scanned = line(shirt, '1', { barkodData: {} });
  let lines: Row[] = [];
  let isLost = false;
  const answer = (called: string, now: Row[], result: unknown = now) => {
    if (called === method && lines.length && !isLost) {
      isLost = true;
      return 'unknown' as const;
    }
    lines = now;
    return { result };
  };
  const wanted = line(shirt, '2', { _key_sis_depo_source: 9 });
  const { context } = await start(
    [],
    {
      tsifm_getir: () => ({ result: { _key: 1, m_kalemler: lines } }),
      tsifm_barkod_islem: () => answer('tsifm_barkod_islem', lines.length ? [scanned, wanted] : [scanned]),
      tsifm_kalem_ekle: () => {
        lines = [scanned, { ...wanted, _key_sis_depo_source: 8 }];
        return { result: { _key: 1, m_kalemler: lines } };
      },
      tsifm_kalem_degistir: () => answer('tsifm_kalem_degistir', [scanned, wanted], wanted),
      tsifm_kalem_islem: () => {
        lines = lines.slice(1);
        return {};
      },
    },
    { opens },
  );
  await addScannedCodes(context, 'multi_barcode', code(), { asksForWarehouses: true });
  expect(context.session.lines).toEqual([wanted]);
});

/** A shirt in sizes, in a document of the demo company. */
async function shirts(says: Row = {}) {
  const demo = createDemoCompany();
  const { _key } = demo.findRow('scf_stokkart', 'stokkartkodu', 'OZL-VARYANT');
  const [small, large]: Row[] = demo.fetchResult('scf_stokkart_getir', { key: _key }).m_varyantlar;
  const callServer: ServerCall = async (method, args) => demo.callServer(method, args);
  const open = async (sifType: string, sifTur: string) => {
    const session = new EditingSession(documentSession, callServer);
    await session.open({ key: '0', sifType, sifTur });
    return session;
  };
  const { context, told } = await start([], {}, { says });
  Object.assign(context.app, { callServer });
  const scan = async ({ barkod: no }: Row, miktar: string) => {
    told.length = 0;
    const { isAccepted, reason } = await addScannedCodes(context, 'multi_barcode', [{ no, miktar }]);
    const left = context.session.lines.map(line =>
      [line, ...line.m_varyantlar].map(one => Number(one.miktar)),
    );
    return [isAccepted ? told.join() : reason, ...left];
  };
  return { context, open, scan, small: small!, large: large! };
}

test('only sizes that are there can be removed by scans, no more than there are, and an empty line is deleted', async () => {
  const { context, open, scan, small, large } = await shirts();
  Object.assign(context, { session: await open('FAT', '3') });
  expect(await scan(small, '-1')).toEqual(['Belgede yok.']);
  await scan(small, '2');
  expect(await scan(large, '-1')).toEqual(['Belgede yok.', [2, 2]]);
  expect(await scan(small, '-5')).toEqual([expect.stringMatching(/^Çıkarıldı: 2 /)]);
});

test('only lots that are there can be removed by scans', async () => {
  const { context, open } = await shirts();
  const session = await open('FAT', '3');
  Object.assign(context, { session });
  const scan = async (no: string, miktar: string) => {
    const { isAccepted } = await addScannedCodes(context, 'multi_serial', [{ no, miktar, turu: 'L' }]);
    return [isAccepted, ...session.lines.map(({ miktar }) => Number(miktar))];
  };
  expect(await scan('PEY-3', '5')).toEqual([true, 5]);
  expect(await scan('PEY-4', '-1')).toEqual([false, 5]);
  expect(await scan('PEY-3', '-1')).toEqual([true, 4]);
  expect(await scan('PEY-3', '-9')).toEqual([true]);
});

test('checking ordered sizes changes nothing, and names a size that wasn’t ordered', async () => {
  const { context, open, scan, small, large } = await shirts({ 'Siparişte Var': 'Kontrol' });
  const order = await open('SIP', '1');
  for (const { barkod: no } of [small, small, small])
    await order.scanCodes('multi_barcode', [{ no, miktar: '1' }]);
  const { _key } = resultOf<Row>(await order.save())!;
  const session = await open('IRS', '1');
  Object.assign(context, { session });
  const taken = { keyler: [_key], aktarim_tipi: 'siparisfisi' };
  await session.callMethod(methods.tsifmFisAktar, taken, 'document');
  expect(await scan(small, '1')).toEqual([expect.stringContaining('Siparişte Var'), [3, 3]]);
  expect(await scan(large, '1')).toEqual(['Siparişte bu varyant yok.', [3, 3]]);
  expect(unlike(context)).toEqual(['Personel Tişörtü Kırmızı-S: 3 Adet kaydedilecek, 1 okutuldu']);
});
