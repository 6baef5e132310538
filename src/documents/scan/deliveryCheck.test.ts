import { data } from '@/core/data';
import { methods } from '@/core/methods';
import { navigation } from '@/core/navigation';
import { grantRights } from '@/core/testing';
import { webservice } from '@/core/webservice';
import { runDocumentAction } from '@/documents/form/documentActions';
import { OpenDocument } from '@/documents/form/openDocument';
import { appServices } from '@/framework/appServices';
import { recordConfirmationTexts } from '@/framework/question/testing';
import type { Row } from '@/framework/session/editingSession';
import { createDemoCompany } from '../../../demo-server/testing.ts';

/** Somebody at a company, who answers questions by their titles, else with "Tamam". */
function at(demo: ReturnType<typeof createDemoCompany>, answers: Row = {}) {
  data.parameters = { '32767.scf.siparis.aktarilansatirlaridegistirme': 'E' };
  grantRights();
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args) => demo.callServer(method, args));
  jest.spyOn(navigation, 'pop').mockReturnValue();
  jest.spyOn(appServices, 'showMessage').mockReturnValue();
  jest.spyOn(appServices, 'askUser').mockImplementation(async title => answers[title] ?? 'Tamam');
  const cariData = demo.findRow('scf_carikart', 'carikartkodu', '120.003');
  const open = async (sifType: string, sifTur: string, stored?: Row) => {
    const parameters = { sifType, sifTur, ...(sifType !== 'MAL' && !stored && { cariData }) };
    const document = new OpenDocument(
      { componentId: 'a', mod: stored ? 'Modify' : 'New', data: stored, parameters },
      () => ({}),
    );
    await document.load();
    return document;
  };
  const scan = async (document: OpenDocument, ...codes: [no: string, miktar: string][]) => {
    // A plain scan has no quantity.
    for (const [no, miktar] of codes)
      await document.enterCodes('multi_barcode', [miktar === '1' ? { no } : { no, miktar }]);
  };
  const store = async (document: OpenDocument, table: string) => {
    await document.session.changeHeader('fisno', 'A-1');
    await document.save();
    return demo.findRow(table, 'fisno', 'A-1');
  };
  /** A dispatch note, or an invoice, of an order of these and freight. */
  const deliver = (turu: string, ...codes: [no: string, miktar: string][]) =>
    deliverAll(turu, order => scan(order, ...codes));
  const deliverAll = async (turu: string, fill: (order: OpenDocument) => Promise<unknown>) => {
    const order = await open('SIP', turu);
    await fill(order);
    await order.session.addLines([{ kalem_turu: 'HZMT', key: freight(), miktar: '1' }]);
    const stored = await store(order, 'scf_siparis');
    const note = await (turu === '1' ? open('IRS', '1') : open('FAT', '3'));
    jest.spyOn(appServices, 'openScreen').mockResolvedValue([stored]);
    await runDocumentAction(note, 'siparisfisi');
    return note;
  };
  const freight = () => demo.findRow('scf_hizmetkart', 'hizmetkartkodu', 'NAK')._key;
  const left = () =>
    demo
      .fetchResult('scf_siparis_listele_ayrintili', {
        filters: [{ field: 'fisno', operator: '=', value: 'A-1' }],
      })
      .map((line: Row) => Number(line.bekleyenmiktarhesaplanan));
  return { open, scan, store, deliver, deliverAll, left };
}
afterEach(() => jest.restoreAllMocks());

const many = ({ session }: OpenDocument): number[] => session.lines.map(({ miktar }) => Number(miktar));
const counted = async (document: OpenDocument) =>
  (await recordConfirmationTexts(document)).filter(text => /kaydedilecek|iade edilebilir/.test(text));
/** What the question says behind that. */
const writeRead = async (document: OpenDocument) => {
  const said = [];
  for (const { alternative } of await document.confirmationLines()) said.push(await alternative?.apply());
  return said.filter(Boolean);
};

const codeOf = (demo: ReturnType<typeof createDemoCompany>, stock: string, unit = 0): string => {
  const { _key } = demo.findRow('scf_stokkart', 'stokkartkodu', stock);
  return demo.fetchResult('scf_stokkart_getir', { key: _key }).m_birimler[unit].m_barkodlar[0].barkod;
};
const sizesOf = (demo: ReturnType<typeof createDemoCompany>): string[] => {
  const { _key } = demo.findRow('scf_stokkart', 'stokkartkodu', 'OZL-VARYANT');
  return demo.fetchResult('scf_stokkart_getir', { key: _key }).m_varyantlar.map((one: Row) => one.barkod);
};

/** The serials or lots on each line, with their quantities. */
const numbers = ({ session }: OpenDocument) =>
  session.lines.map(({ m_seriler = [] }) =>
    m_seriler.map(({ numarasi, miktar }: Row) => `${numarasi} ${Number(miktar)}`),
  );

describe.each([1, 2])('in company %i', n => {
  const demo = createDemoCompany('demo', n);
  /** The numbers of a product's serials or lots. */
  const numbersOf = (list: string, stock: string): string[] => {
    const { _key } = demo.findRow('scf_stokkart', 'stokkartkodu', stock);
    const filters = [{ field: '_key_kalemturu', operator: '=', value: _key }];
    return demo.fetchResult(list, { filters, limit: 9 }).map(({ numarasi }: Row) => numarasi);
  };
  /** Opens a return, scans codes into it, and then selects all that a document has, which it stores before. */
  const giveBack = async (
    { open, scan, store }: ReturnType<typeof at>,
    deal: OpenDocument,
    into: string,
    codes: [no: string, miktar: string][] = [],
  ): Promise<OpenDocument> => {
    const { type, kind } = deal.setup;
    const { _key } = await store(deal, kind.table);
    const filters = [{ field: `_key_${kind.table}`, operator: '=', value: _key }];
    const rows: Row[] = demo.fetchResult(`${kind.table}_listele_ayrintili`, { filters });
    const back = await open(type, into);
    await scan(back, ...codes);
    await back.addSelectedRows(
      rows.map(row => ({ ...row, selectedMiktar: row.miktar, selectedBirim: 'satir' })),
      { parameters: { isIade: true } },
    );
    return back;
  };
  const [box, piece, pen, lamp] = [
    codeOf(demo, 'KRT-004', 1),
    codeOf(demo, 'KRT-004'),
    codeOf(demo, 'KRT-001'),
    codeOf(demo, 'KRT-002'),
  ] as const;
  const [small, large] = sizesOf(demo) as [string, string];
  beforeEach(() => demo.resetData());

  test('of ten ordered boxes seven were scanned: the user can store seven; three stay open in the order, and the freight stays', async () => {
    const { scan, deliver, store, left } = at(demo, { 'Siparişte Var': 'Kontrol' });
    const invoice = await deliver('2', [box, '10'], [pen, '4']);
    await scan(invoice, [box, '6'], [piece, '12'], [lamp, '1']);
    expect(await counted(invoice)).toEqual([
      expect.stringMatching(/: 10 Koli kaydedilecek, 7 okutuldu \[Okutulanı Yaz\]$/),
      expect.stringMatching(/: 4 Adet kaydedilecek, 0 okutuldu \[Okutulmayanı Çıkar\]$/),
      expect.stringMatching(/: siparişte yok, 1 Adet kaydedilecek$/),
    ]);
    expect(await writeRead(invoice)).toEqual([
      expect.stringMatching(/: 7 Koli yazıldı, 3 Koli siparişte açık kalacak$/),
      expect.stringMatching(/: 4 Adet siparişte açık kalacak$/),
    ]);
    expect(await counted(invoice)).toEqual([expect.stringMatching(/siparişte yok/)]);
    expect(many(invoice)).toEqual([7, 1, 1]);
    // One of those that were left out is found after all: it is the order's, and waits until the server has said so.
    const { callServer } = demo;
    const dark = jest.mocked(webservice.call);
    dark.mockImplementation(async (method, args) =>
      method === methods.tsifmFisAktar ? { state: 'unknown' } : callServer(method, args),
    );
    expect(await invoice.enterCodes('multi_barcode', [{ no: pen }])).toMatchObject({
      unsent: true,
    });
    expect(many(invoice)).toEqual([7, 1, 1]);
    dark.mockImplementation(async (method, args) => callServer(method, args));
    await scan(invoice, [pen, '1']);
    await writeRead(invoice);
    expect(many(invoice)).toEqual([7, 1, 1, 1]);
    await store(invoice, 'scf_fatura');
    expect(left()).toEqual([36, 3, 0]);
  });

  test.each(['before', 'after'])(
    'a device whose serial was scanned %s the first barcode has come: it stays when the scanned quantity is written',
    async when => {
      const { scan, deliver } = at(demo, { 'Siparişte Var': 'Kontrol' });
      const [serial] = numbersOf('scf_seri_listele', 'OZL-SERI') as [string];
      const invoice = await deliver('2', [codeOf(demo, 'OZL-SERI'), '1'], [pen, '6']);
      const scanDevice = () => invoice.enterCodes('multi_serial', [{ no: serial, miktar: '1', turu: 'S' }]);
      if (when === 'before') await scanDevice();
      await scan(invoice, [pen, '5']);
      if (when === 'after') await scanDevice();
      expect(await counted(invoice)).toEqual([expect.stringMatching(/: 6 Adet kaydedilecek, 5 okutuldu/)]);
      await writeRead(invoice);
      expect([many(invoice).slice(0, 2), numbers(invoice)[0]]).toEqual([[1, 5], [`${serial} 1`]]);
      await invoice.leave();
    },
  );

  test.each([
    ['what is over is sold, and given away only once', ['10', '38'], ['1', '0.01'], [[piece, '13']], [12, 1]],
    [
      'loose pieces are no part of a box',
      ['3', '480', 1],
      ['5', '45'],
      [
        [box, '1'],
        [piece, '2'],
      ],
      [1, 2],
    ],
  ] as const)('%s', async (_, first, second, codes, stored) => {
    const { scan, deliverAll } = at(demo, { 'Siparişte Var': 'Kontrol' });
    const { _key } = demo.findRow('scf_stokkart', 'stokkartkodu', 'KRT-004');
    const units = demo.fetchResult('scf_stokkart_getir', { key: _key }).m_birimler;
    const invoice = await deliverAll('2', async ({ session }) => {
      for (const [miktar, price, unit = 0] of [first, second]) {
        await session.addLines([
          { kalem_turu: 'MLZM', key: _key, miktar, _key_scf_kalem_birimleri: units[unit]._key },
        ]);
        const [id] = [...session.linesById()].at(-1)!;
        await session.changeLine(id, '_key_scf_kalem_birimleri', units[unit]._key);
        await session.changeLine(id, 'miktar', miktar);
        await session.changeLine(id, 'birimfiyati', price);
      }
    });
    for (const code of codes) await scan(invoice, [...code]);
    await writeRead(invoice);
    expect(many(invoice).slice(0, 2)).toEqual(stored);
    expect(await counted(invoice)).toEqual([]);
  });

  test('more than was ordered can’t be written if the server refuses it', async () => {
    const { scan, deliver, store, left } = at(demo, { 'Siparişte Var': 'Kontrol' });
    data.parameters!['32767.scf.siparis.bekleyenmiktarsatiskontrol'] = '3';
    const invoice = await deliver('2', [box, '10']);
    await scan(invoice, [box, '7']);
    await writeRead(invoice);
    await scan(invoice, [box, '5']);
    expect(await writeRead(invoice)).toEqual([]);
    expect(await counted(invoice)).toEqual([
      expect.stringMatching(/: 10 Koli kaydedilecek, 12 okutuldu, siparişten fazlası kaydedilemez$/),
    ]);
    const product = demo.findRow('scf_stokkart', 'stokkartkodu', 'KRT-004');
    await invoice.addSelectedRows([{ ...product, selectedMiktar: '24' }]);
    expect((await counted(invoice)).at(-1)).toMatch(/: siparişten fazla, 24 Adet kaydedilecek$/);
    await store(invoice, 'scf_fatura');
    expect(left()).toEqual([0, 0]);
  });

  test('a size that was left out comes back into the document when it is scanned', async () => {
    const { scan, deliver, store, left } = at(demo, { 'Siparişte Var': 'Kontrol' });
    const note = await deliver('1', [small, '3'], [large, '2']);
    await scan(note, [small, '3']);
    expect(await writeRead(note)).toEqual([expect.stringMatching(/: 2 \S+ siparişte açık kalacak$/)]);
    await scan(note, [large, '1']);
    await writeRead(note);
    expect([many(note), await counted(note)]).toEqual([[4, 1], []]);
    await store(note, 'scf_irsaliye');
    expect(left()).toEqual([1, 0]);
  });

  test('for weighed goods the weight is billed, not the ordered quantity', async () => {
    const { scan, deliver } = at(demo, { 'Siparişte Var': 'Kontrol' });
    const invoice = await deliver('2', ['2700042030000', '1']);
    await scan(invoice, ['2700042028750', '1'], ['2700042012500', '1']);
    expect([many(invoice), await counted(invoice)]).toEqual([[4.125, 1], []]);
    await invoice.leave();
  });

  test('a label of two kilos isn’t taken for a call that was sent twice', async () => {
    const { open, scan } = at(demo);
    const invoice = await open('FAT', '3');
    await scan(invoice, ['2700042020000', '1'], ['2700042020000', '3']);
    await invoice.waitForEntries();
    expect([many(invoice), jest.mocked(appServices.askUser).mock.calls]).toEqual([[8], []]);
    await invoice.leave();
  });

  test.each([
    ['boxes', box, ['3', '2'], /: 3 Koli kaydedilecek, 2 okutuldu/],
    [
      'a purchase that the office has entered',
      pen,
      ['24', '20'],
      /: 24 Adet kaydedilecek, 20 okutuldu/,
      'IRS',
    ],
    ['a label of weight', '2700042005250', ['2', '1'], /: 1,05 Kilogram kaydedilecek, 0,525 okutuldu/],
  ] as const)(
    'scanning what another warehouse has sent checks it, and changes nothing without a question: %s',
    async (_, code, [sent, came], said, type: string = 'MAL') => {
      const { open, scan, store } = at(demo, { 'Belgede Var': 'Kontrol' });
      const table = type === 'MAL' ? 'scf_malzeme_fisi' : 'scf_irsaliye';
      const slip = await open(type, '1');
      const target = demo.fetchResult('sis_depo_listele').at(-1);
      if (type === 'MAL') await slip.session.changeHeader('_key_sis_sube_dest', target._key_sis_sube);
      if (type === 'MAL') await slip.session.changeHeader('_key_sis_depo_dest', target._key);
      await scan(slip, [code, sent]);
      const before = many(slip);
      const arrived = await open(type, '1', await store(slip, table));
      await scan(arrived, [code, came]);
      expect([many(arrived), await counted(arrived)]).toEqual([before, [expect.stringMatching(said)]]);
      await writeRead(arrived);
      expect(many(arrived)[0]).toBeLessThan(before[0]!);
      expect(await counted(arrived)).toEqual([]);
      await arrived.leave();
    },
  );

  test('lots and serials from another warehouse are checked one by one; the line keeps those that have come', async () => {
    const { open, store } = at(demo, { 'Belgede Var': 'Kontrol' });
    const [first, second] = numbersOf('scf_lot_listele', 'OZL-LOT') as [string, string];
    const [serial, other] = numbersOf('scf_seri_listele', 'OZL-SERI') as [string, string];
    const slip = await open('MAL', '1');
    const target = demo.fetchResult('sis_depo_listele').at(-1);
    await slip.session.changeHeader('_key_sis_sube_dest', target._key_sis_sube);
    await slip.session.changeHeader('_key_sis_depo_dest', target._key);
    const lot = (no: string, miktar?: string) => ({ no, miktar, turu: 'L' });
    for (const row of [
      lot(first, '10'),
      lot(second, '24'),
      ...[serial, other].map(no => ({ no, miktar: '1', turu: 'S' })),
    ])
      await slip.enterCodes('multi_serial', [row]);
    const stored = await store(slip, 'scf_malzeme_fisi');
    const arrived = await open('MAL', '1', stored);
    for (const row of [lot(first, '4'), lot(second), { no: serial, miktar: '1', turu: 'S' }])
      await arrived.enterCodes('multi_serial', [row]);
    expect(numbers(arrived)).toEqual(numbers(slip));
    expect(await counted(arrived)).toEqual([
      expect.stringMatching(/: 34 \S+ kaydedilecek, 28 okutuldu \[Okutulanı Yaz\]$/),
      expect.stringMatching(/: 2 \S+ kaydedilecek, 1 okutuldu \[Okutulanı Yaz\]$/),
    ]);
    await writeRead(arrived);
    expect(numbers(arrived)).toEqual([[`${first} 4`, `${second} 24`], [`${serial} 1`]]);
    expect(await counted(arrived)).toEqual([]);
    await arrived.leave();
  });

  test('further sizes of an order are added to it, and can be stored', async () => {
    const { scan, deliver, store, left } = at(demo, { 'Siparişte Var': 'Ekle' });
    const note = await deliver('1', [small, '3']);
    await scan(note, [small, '1'], [large, '2']);
    expect(await counted(note)).toEqual([]);
    await store(note, 'scf_irsaliye');
    expect(left()[0]).toBe(0);
  });

  test.each([
    ['FAT', '3', '8'],
    ['FAT', '2', '7'],
    ['FAT', '1', '6'],
    ['IRS', '3', '8'],
  ] as const)(
    'what is scanned into a return has come back, by weight at once, the rest if the user says so: %s %s',
    async (type, from, into) => {
      const company = at(demo);
      const deal = await company.open(type, from);
      await company.scan(deal, ['2700042150000', '1'], [pen, '4'], [lamp, '2']);
      const back = await giveBack(company, deal, into);
      expect([many(back), await counted(back)]).toEqual([[15, 4, 2], []]);
      await company.scan(back, ['2700042028500', '1'], ['2700042020000', '1'], [pen, '4'], [pen, '-1']);
      expect([many(back), await counted(back)]).toEqual([
        [4.85, 4, 2],
        [
          expect.stringMatching(/: 4 Adet kaydedilecek, 3 okutuldu \[Okutulanı Yaz\]$/),
          expect.stringMatching(/: 2 Adet kaydedilecek, 0 okutuldu \[Okutulmayanı Çıkar\]$/),
        ],
      ]);
      expect(await writeRead(back)).toEqual([
        expect.stringMatching(/: 3 Adet yazıldı$/),
        expect.stringMatching(/: belgeden çıkarıldı$/),
      ]);
      expect([many(back), await counted(back)]).toEqual([[4.85, 3], []]);
      await back.leave();
    },
  );

  test('lots and serials that are scanned into a return have come back, also one that was sold another time', async () => {
    const company = at(demo);
    const [first, second] = numbersOf('scf_lot_listele', 'OZL-LOT') as [string, string];
    const [serial, other, older] = numbersOf('scf_seri_listele', 'OZL-SERI') as [string, string, string];
    const lot = (no: string, miktar: string) => ({ no, miktar, turu: 'L' });
    const device = (no: string) => ({ no, miktar: '1', turu: 'S' });
    const sale = await company.open('FAT', '3');
    for (const row of [lot(first, '10'), lot(second, '24'), device(serial), device(other)])
      await sale.enterCodes('multi_serial', [row]);
    const back = await giveBack(company, sale, '8');
    expect([numbers(back), await counted(back)]).toEqual([numbers(sale), []]);
    for (const row of [lot(first, '4'), device(serial), device(older)])
      await back.enterCodes('multi_serial', [row]);
    expect(await counted(back)).toEqual([
      expect.stringMatching(/: 34 \S+ kaydedilecek, 4 okutuldu \[Okutulanı Yaz\]$/),
      expect.stringMatching(/: 3 \S+ kaydedilecek, 2 okutuldu \[Okutulanı Yaz\]$/),
      expect.stringMatching(/: en fazla 2 iade edilebilir/),
    ]);
    await writeRead(back);
    expect([numbers(back), await counted(back)]).toEqual([
      [[`${first} 4`], [`${serial} 1`, `${older} 1`]],
      [],
    ]);
    await back.leave();
  });

  test.each([
    ['as a barcode', 'multi_barcode'],
    ['into its line', 'multi_serial'],
  ] as const)(
    'a returned device has come back if its serial is scanned %s, also after it was taken out',
    async (_, kind) => {
      const company = at(demo);
      const [serial, other] = numbersOf('scf_seri_listele', 'OZL-SERI') as [string, string];
      const sale = await company.open('FAT', '3');
      for (const no of [serial, other])
        await sale.enterCodes('multi_serial', [{ no, miktar: '1', turu: 'S' }]);
      const back = await giveBack(company, sale, '8');
      const [line] = back.session.state.lineIds;
      const scanDevice = (no: string) =>
        kind === 'multi_barcode'
          ? back.enterCodes(kind, [{ no }])
          : back.enterCodes(kind, [{ no, miktar: '1', turu: 'S' }], line);
      expect(await scanDevice(serial)).toBe(true);
      expect(await counted(back)).toEqual([expect.stringMatching(/: 2 \S+ kaydedilecek, 1 okutuldu/)]);
      await writeRead(back);
      expect([numbers(back), await counted(back)]).toEqual([[[`${serial} 1`]], []]);
      expect(await scanDevice(other)).toBe(true);
      expect(await scanDevice(other)).toBe(true);
      expect([numbers(back), await counted(back)]).toEqual([[[`${serial} 1`, `${other} 1`]], []]);
      await back.leave();
    },
  );

  test('a purchased device whose serial was refused on the bar isn’t missing once it is entered on its line', async () => {
    const { open, scan } = at(demo);
    const purchase = await open('FAT', '1');
    await scan(purchase, [codeOf(demo, 'OZL-SERI'), '1']);
    const devices = ['NEW-1', 'NEW-2'].map(no => ({ no, miktar: '1', turu: 'S' }));
    for (const device of devices) purchase.scanQueue.add('multi_serial', device);
    await purchase.scanQueue.waitUntilSent();
    const missing = () => purchase.scanQueue.failedCodes.map(({ entry }) => entry.no);
    expect(missing()).toEqual(['NEW-1', 'NEW-2']);
    await purchase.enterCodes('multi_serial', [{ ...devices[0] }], purchase.session.state.lineIds[0]);
    expect([numbers(purchase), missing()]).toEqual([[['NEW-1 1']], ['NEW-2']]);
    await purchase.leave();
  });

  test('a device that was reserved in the order has come once it is scanned, in whichever mode', async () => {
    const { scan, deliverAll } = at(demo, { 'Siparişte Var': 'Kontrol' });
    const [serial, other] = numbersOf('scf_seri_listele', 'OZL-SERI') as [string, string];
    const device = (no: string) => ({ no, miktar: '1', turu: 'S' });
    const invoice = await deliverAll('2', async order => {
      for (const no of [serial, other]) await order.enterCodes('multi_serial', [device(no)]);
    });
    await scan(invoice, [serial, '1']);
    expect(await counted(invoice)).toEqual([expect.stringMatching(/: 2 \S+ kaydedilecek, 1 okutuldu/)]);
    await invoice.enterCodes('multi_serial', [device(other)]);
    expect([numbers(invoice)[0], await counted(invoice)]).toEqual([[`${serial} 1`, `${other} 1`], []]);
    await invoice.leave();
  });

  test('what was scanned before its sale was selected has come back, too', async () => {
    const company = at(demo, { 'Uyarı!': 'Evet' });
    const deal = await company.open('FAT', '3');
    await company.scan(deal, ['2700042150000', '1'], [small, '3'], [large, '2']);
    const back = await giveBack(company, deal, '8', [
      ['2700042048500', '1'],
      [small, '1'],
    ]);
    expect([many(back), await counted(back)]).toEqual([
      [15, 5],
      [
        expect.stringMatching(/: 15 Kilogram kaydedilecek, 4,85 okutuldu \[Okutulanı Yaz\]$/),
        expect.stringMatching(/: 3 Adet kaydedilecek, 1 okutuldu \[Okutulanı Yaz\]$/),
        expect.stringMatching(/: 2 Adet kaydedilecek, 0 okutuldu \[Okutulmayanı Çıkar\]$/),
      ],
    ]);
    await back.leave();
  });

  test('goods that came back with a dispatch note aren’t credited twice if they are scanned into its invoice', async () => {
    const company = at(demo);
    const deal = await company.open('IRS', '3');
    await company.scan(deal, [pen, '4']);
    const note = await giveBack(company, deal, '8');
    await note.session.changeHeader('fisno', 'A-2');
    await note.save();
    const invoice = await company.open('FAT', '8');
    jest.spyOn(appServices, 'openScreen').mockResolvedValue([demo.findRow('scf_irsaliye', 'fisno', 'A-2')]);
    await runDocumentAction(invoice, 'irsaliye');
    await company.scan(invoice, [pen, '3']);
    expect([many(invoice), await counted(invoice)]).toEqual([
      [4],
      [expect.stringMatching(/: 4 Adet kaydedilecek, 3 okutuldu$/)],
    ]);
    await invoice.leave();
  });

  test('a size that is returned with its sale and also scanned is paid back once', async () => {
    const { open, scan, store } = at(demo);
    const sale = await open('FAT', '3');
    await scan(sale, [small, '1'], [large, '1']);
    const { _key } = await store(sale, 'scf_fatura');
    const [sold] = demo.fetchResult('scf_fatura_listele_ayrintili', {
      filters: [{ field: '_key_scf_fatura', operator: '=', value: _key }],
    });
    const back = await open('FAT', '8');
    back.returns.askForDetails = async (_, [, second]) => [{ ...second, miktar: '1' }];
    await back.addSelectedRows([{ ...sold, selectedMiktar: '1', selectedBirim: 'satir' }], {
      parameters: { isIade: true },
    });
    await scan(back, [large, '1']);
    expect([many(back), await counted(back)]).toEqual([[1], []]);
    await scan(back, [large, '1']);
    expect(await counted(back)).toEqual([expect.stringMatching(/: 1 Adet kaydedilecek, 2 okutuldu/)]);
    await writeRead(back);
    expect(await counted(back)).toEqual([expect.stringMatching(/en fazla 1 iade edilebilir/)]);
    await back.leave();
  });
});
