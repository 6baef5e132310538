import type { Row } from '@/core/keys';
import { navigation } from '@/core/navigation';
import type { CodeKind } from '@/documents/scan/scannedCodes';
import { appServices } from '@/framework/appServices';
import { detailName, lineName } from '@/framework/session/lineInfo';
import { createLineEditor } from '../lines/lineEditor';
import { demoCompany, openInCompany, waitUntilStored } from './testing';

// As in a browser: only there the network doubles anything.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  systemMayResend: true,
}));
// An app that was killed no longer holds locks on its drafts.
jest.mock('@/platform/nameLocks', () => ({ nameLocks: { tryLock: async () => true, unlock: () => {} } }));

test('what the network has sent twice is taken back once, also when the document is built up again meanwhile', async () => {
  const { document, ask } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { session } = document;
  let correct = (_: string) => {};
  const asked = new Promise<string>(answer => (correct = answer));
  ask.mockImplementation(async (_, text) => (/1 gönderildi, 2 eklendi/.test(text) ? asked : 'Devam Et'));
  const quantity = () => session.lines.map(({ miktar }) => Number(miktar));
  demoCompany.addFault({ kind: 'closed', method: 'tsifm_barkod_islem' });
  await session.scanCodes('multi_barcode', [{ no: '2000042000011', miktar: '1' }]);
  expect(quantity()).toEqual([2]);
  demoCompany.addFault({ kind: 'lost', method: 'tsifm_degistir' });
  await session.changeHeader('aciklama', 'Acele');
  await document.context.ensureSession();
  correct('Düzelt');
  await new Promise(setImmediate);
  await session.waitForCalls();
  expect(quantity()).toEqual([1]);
  ask.mockResolvedValue('Tamam');
  await document.leave();
});

test('a quantity that is corrected keeps what comes into its line meanwhile, also over a bad connection', async () => {
  const { document, ask } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { session, scanQueue } = document;
  const code = (miktar: string) => [{ no: '2000042000011', miktar }];
  const quantity = async () => {
    await scanQueue.waitUntilSent();
    await new Promise(setImmediate);
    await session.waitForCalls();
    return session.lines.map(({ miktar }) => Number(miktar));
  };
  scanQueue.add('multi_barcode', code('1')[0]!);
  await scanQueue.waitUntilSent();
  void session.scanCodes('multi_barcode', code('5'));
  demoCompany.addFault({ kind: 'cut', method: 'tsifm_kalem_degistir' });
  for (const amount of ['4', '3']) scanQueue.correctQuantity(scanQueue.lastScan!, amount);
  expect(await quantity()).toEqual([8]);

  // What the network has doubled goes, too.
  ask.mockResolvedValue('Düzelt');
  demoCompany.addFault({ kind: 'closed', method: 'tsifm_barkod_islem' });
  demoCompany.addFault({ kind: 'silent', method: 'tsifm_kalem_degistir' });
  scanQueue.add('multi_barcode', code('2')[0]!);
  expect(await quantity()).toEqual([10]);
  ask.mockResolvedValue('Tamam');
  await document.leave();
});

test.each([
  ['silent', 1],
  ['cut', 1],
  ['silent', 4],
  ['cut', 4],
] as const)(
  'a quantity that is typed as the network goes is sent once it is back, without a question: %s, %i times',
  async (kind, times) => {
    const { document, ask } = await openInCompany({
      mod: 'New',
      parameters: { sifType: 'FAT', sifTur: '3' },
    });
    const { session, scanQueue } = document;
    scanQueue.add('multi_barcode', { no: '2000042000011' });
    await scanQueue.waitUntilSent();
    demoCompany.addFault({ kind, method: 'tsifm_kalem_degistir', times });
    scanQueue.setLastQuantity('18');
    for (let tries = 0; tries < times; tries++) await scanQueue.waitUntilSent();
    demoCompany.clearFaults();
    scanQueue.setLastQuantity('20');
    await scanQueue.waitUntilSent();
    expect(session.lines.map(({ miktar }) => Number(miktar))).toEqual([20]);
    expect(ask).not.toHaveBeenCalled();
    ask.mockResolvedValue('Tamam');
    await document.leave();
  },
);

test('whoever has a doubled line taken back is told if the server refuses that', async () => {
  const { document, ask } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { session } = document;
  ask.mockResolvedValue('Düzelt');
  const { _key: key } = demoCompany.findRow('scf_stokkart', 'stokkartkodu', 'GDA-019');
  demoCompany.addFault({ kind: 'closed', method: 'tsifm_kalem_ekle' });
  demoCompany.addFault({ kind: 'refused', method: 'tsifm_kalem_islem' });
  await session.addLines([{ kalem_turu: 'MLZM', key, miktar: '4' }]);
  await document.waitForEntries();
  expect(session.lines).toHaveLength(2);
  expect(appServices.showMessage).toHaveBeenLastCalledWith(expect.anything(), 'Error');
  ask.mockResolvedValue('Tamam');
  await document.leave();
});

test('a quantity that was typed into its line is corrected from there: 36 and once more 36 are 36', async () => {
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { session, scanQueue } = document;
  for (let times = 0; times < 2; times++)
    scanQueue.add('multi_barcode', { no: '2000042000011', miktar: '1' });
  await scanQueue.waitUntilSent();
  const item = createLineEditor('line', document, session.state.lineIds[0]!, {});
  await item.openForEditing();
  item.form.setAsUser('miktar', '36');
  await item.saveAndClose();
  for (const amount of ['36', '40', '36']) {
    scanQueue.correctQuantity(scanQueue.lastScan!, amount);
    await scanQueue.waitUntilSent();
    expect(Number(session.lines[0]!.miktar)).toBe(Number(amount));
  }
  await document.leave();
});

test.each([
  ['was being typed', 'setWhileTyping'],
  ['had reached the server', 'setAsUser'],
] as const)(
  'a quantity that %s as the app was killed over its line is corrected from there',
  async (_, enter) => {
    const props = { mod: 'New', parameters: { sifType: 'IRS', sifTur: '3' } } as const;
    const { document } = await openInCompany(props);
    document.scanQueue.add('multi_barcode', { no: '2000042000011', miktar: '12' });
    await document.scanQueue.waitUntilSent();
    const isOpen = jest.spyOn(navigation, 'isOpen').mockReturnValue(true);
    const item = createLineEditor('line', document, document.session.state.lineIds[0]!, {});
    await item.openForEditing();
    item.form[enter]('miktar', '15');
    await document.waitForEntries();
    await waitUntilStored(document);
    isOpen.mockRestore();

    const { document: again } = await openInCompany(props);
    await again.waitForEntries();
    expect(again.scanQueue.lastScan?.amount).toBe('15');
    again.scanQueue.setLastQuantity('10');
    await again.scanQueue.waitUntilSent();
    expect(again.session.lines.map(({ miktar }) => Number(miktar))).toEqual([10]);
    await again.leave();
  },
);

test('a quantity that is typed for goods that bring others along is theirs, not that of what came with them', async () => {
  const { document, ask } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { session, scanQueue } = document;
  ask.mockResolvedValue('Evet');
  scanQueue.add('multi_barcode', { no: 'OZL-EK', miktar: '1' });
  scanQueue.correctQuantity(scanQueue.lastScan!, '3');
  await scanQueue.waitUntilSent();
  expect(session.lines.map(line => [lineName(line), Number(line.miktar)])).toEqual([
    ['Hediye Sepeti', 3],
    ['Taşıma Poşeti', 1],
  ]);
  expect(scanQueue.lastScan).toMatchObject({ name: 'Hediye Sepeti', amount: '3' });
  ask.mockResolvedValue('Tamam');
  await document.leave();
});

test.each([
  ['from a list', 'KRT-006', 'picks'],
  ['with others that they bring along', 'OZL-EK', 'picks'],
  ['among many barcodes', 'KRT-006', 'collects'],
])(
  'a quantity that is typed after goods were chosen %s is theirs, also before the server has answered',
  async (_, code, way) => {
    for (const isQuick of [false, true]) {
      const { document, ask } = await openInCompany({
        mod: 'New',
        parameters: { sifType: 'FAT', sifTur: '3' },
      });
      ask.mockResolvedValue('Evet');
      const { session, scanQueue, bulkEntry } = document;
      const goods = demoCompany.findRow('scf_stokkart', 'stokkartkodu', code);
      const choose = () => {
        const list = jest.spyOn(navigation, 'openScreen');
        if (way === 'picks') {
          list.mockResolvedValue([{ ...goods, selectedMiktar: '1' }]);
          return bulkEntry.selectProducts('Scf2300', {});
        }
        const rows = [{ no: goods.barkodu, miktar: '1' }];
        list.mockResolvedValueOnce({ kind: 'multi_barcode', rows });
        return bulkEntry.collectCodes('Toplu Barkod', { type: 'Barkod' });
      };
      scanQueue.add('multi_barcode', { no: '2000042000011' });
      scanQueue.setLastQuantity('24');
      if (!isQuick) await scanQueue.waitUntilSent();
      const chosen = choose();
      await (isQuick ? new Promise(process.nextTick) : chosen);
      expect(scanQueue.lastCodeState).toBe('open');
      scanQueue.setLastQuantity('6');
      await chosen;
      await scanQueue.waitUntilSent();
      expect(session.lines.slice(0, 2).map(line => Number(line.miktar))).toEqual([24, 6]);
      ask.mockResolvedValue('Tamam');
      await document.leave();
    }
  },
);

test.each([
  ['is the picked product’s, with what was entered for it there', true, '', 2],
  ['goes on waiting if nothing was picked', false, '5', 0],
])('a quantity that waits for its code as a list is opened %s', async (_, isPicked, waiting, lines) => {
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { session, scanQueue, bulkEntry } = document;
  const rows = ['KRT-006', 'KRT-010'].map(code => demoCompany.findRow('scf_stokkart', 'stokkartkodu', code));
  scanQueue.nextQuantity.value.set('5');
  const list = jest.spyOn(navigation, 'openScreen').mockResolvedValue(isPicked ? rows : undefined);
  await bulkEntry.selectProducts('Scf2300', {});
  expect(list).toHaveBeenCalledWith('Scf2300', expect.objectContaining({ firstQuantity: '5' }));
  expect([scanQueue.nextQuantity.value.get(), session.lines.length]).toEqual([waiting, lines]);
  // Who types before the first code does so in the whole document.
  expect(scanQueue.nextQuantity.isTypedFirst).toBe(isPicked);
  await document.leave();
});

test.each([
  ['Seri', 'multi_serial', { no: 'BO20261001', miktar: '1', turu: 'S' }, '5'],
  ['Barkod', 'multi_barcode', { no: '2000042000011', miktar: '5' }, ''],
])('a quantity that waits for its code isn’t used up by serials: %s', async (type, kind, code, waiting) => {
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'IRS', sifTur: '1' } });
  document.scanQueue.nextQuantity.value.set('5');
  jest.spyOn(navigation, 'openScreen').mockResolvedValueOnce({ kind, rows: [code] } as any);
  await document.bulkEntry.collectCodes(`Toplu ${type}`, { type });
  expect(document.scanQueue.nextQuantity.value.get()).toBe(waiting);
  await document.leave();
});

test('a lot takes again what its line lacks when the number typed for it is taken back, also after the answer', async () => {
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { session, scanQueue } = document;
  const { barkodu: no } = demoCompany.findRow('scf_stokkart', 'stokkartkodu', 'OZL-LOT');
  scanQueue.add('multi_barcode', { no, miktar: '30' });
  await scanQueue.waitUntilSent();
  scanQueue.add('multi_serial', { no: 'PEY-3', turu: 'L' });
  const takeBack = scanQueue.setLastQuantity('5');
  const quantityOfLot = async () => {
    await scanQueue.waitUntilSent();
    await session.waitForCalls();
    return session.lines[0]!.m_seriler.map((one: Row) => Number(one.miktar));
  };
  expect(await quantityOfLot()).toEqual([5]);
  takeBack();
  expect(await quantityOfLot()).toEqual([30]);
  await document.leave();
});

test('a quantity that is typed for a size or a lot is its own, whatever else stands in its line', async () => {
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { session, scanQueue } = document;
  const [cheese, shirt] = ['OZL-LOT', 'OZL-VARYANT'].map(code =>
    demoCompany.findRow('scf_stokkart', 'stokkartkodu', code),
  ) as [Row, Row];
  const { numarasi } = demoCompany.findRow('scf_serilot', '_key_kalemturu', cheese._key);
  const [small, large] = demoCompany.fetchResult('scf_stokkart_getir', { key: shirt._key }).m_varyantlar;
  const read = async (kind: CodeKind, code: Row, typed?: string) => {
    scanQueue.add(kind, code);
    await scanQueue.waitUntilSent();
    if (typed) scanQueue.typeQuantity(typed);
    await scanQueue.waitUntilSent();
    expect(scanQueue.failedCodes).toEqual([]);
  };
  await read('multi_barcode', { no: cheese.barkodu, miktar: '10' });
  await read('multi_serial', { no: numarasi, turu: 'L' }, '6');
  await read('multi_barcode', { no: small.barkod, miktar: '2' });
  await read('multi_barcode', { no: large.barkod, miktar: '1' }, '3');
  const many = (rows: Row[]) => rows.map(({ miktar }) => Number(miktar));
  expect([session.lines[0]!.m_seriler, session.lines[1]!.m_varyantlar].map(many)).toEqual([[6], [2, 3]]);
  await document.leave();
});

test('a quantity that is typed for a lot is asked about once if the warehouse holds less', async () => {
  const { document, ask } = await openInCompany({ mod: 'New', parameters: { sifType: 'IRS', sifTur: '3' } });
  const { session, scanQueue } = document;
  scanQueue.add('multi_serial', { no: 'PEY-3', turu: 'L' });
  await scanQueue.waitUntilSent();
  const type = async (quantity: string, answer: string) => {
    ask.mockClear();
    ask.mockResolvedValue(answer);
    scanQueue.typeQuantity(quantity);
    await scanQueue.waitUntilSent();
    const quantities = session.lines.flatMap(line => line.m_seriler as Row[]).map(lot => Number(lot.miktar));
    return [...quantities, scanQueue.lastScan?.amount, ...ask.mock.calls.map(([, text]) => text)];
  };
  const question = (quantity: string) =>
    expect.stringMatching(`PEY-3: depoda 40 .* ${quantity} .* eklenecek`);
  expect(await type('40', '')).toEqual([40, '40']);
  expect(await type('41', 'Vazgeç')).toEqual([40, '40', question('41')]);
  expect(scanQueue.typedQuantity.get()).toBeUndefined();
  expect(scanQueue.failedCodes).toMatchObject([
    { entry: { miktar: '41' }, reason: 'PEY-3: 40 Adet olarak kaldı, yeni okutulan buna eklenir.' },
  ]);
  // His answer counts for the next try, too.
  demoCompany.addFault({ kind: 'silent', method: 'tsifm_kalem_detay_islem' });
  expect(await type('42', 'Ekle')).toEqual([42, '42', question('42')]);
  expect(await type('41', '')).toEqual([41, '41']);
  ask.mockResolvedValue('Tamam');
  await document.leave();
});

test('a lot that the user has declined counts as missing until he has entered it with another quantity', async () => {
  const { document, ask } = await openInCompany({ mod: 'New', parameters: { sifType: 'IRS', sifTur: '3' } });
  const { session, scanQueue } = document;
  const { barkodu } = demoCompany.findRow('scf_stokkart', 'stokkartkodu', 'OZL-LOT');
  ask.mockResolvedValue('Vazgeç');
  const read = async (no: string, miktar: string) => {
    scanQueue.add('multi_serial', { no, turu: 'L', miktar });
    await scanQueue.waitUntilSent();
    return scanQueue.failedCodes.map(({ entry, reason }) => `${entry.no} × ${entry.miktar}: ${reason}`);
  };
  const declined = [expect.stringMatching(/^PEY-3 × 50: .*vazgeçtiniz/)];
  expect(await read('PEY-3', '50')).toEqual(declined);
  expect(await read('PEY-4', '2')).toEqual(declined);
  expect(await read('PEY-3', '30')).toEqual([]);

  expect(await read('PEY-4', '50')).toHaveLength(1);
  await document.enterCodes('multi_barcode', [{ no: barkodu, miktar: '3' }]);
  const line = session.state.lineIds.at(-1)!;
  // From the page that collects a line's lots.
  await document.enterCodes('multi_serial', [{ no: 'PEY-4', turu: 'L', miktar: '3' }], line);
  expect(scanQueue.failedCodes).toEqual([]);

  scanQueue.add('multi_serial', { no: '240115', turu: 'L' });
  await scanQueue.waitUntilSent();
  scanQueue.setLastQuantity('500');
  await scanQueue.waitUntilSent();
  expect(scanQueue.failedCodes).toHaveLength(1);
  const item = createLineEditor('line', document, session.state.lineIds[0]!, {});
  await item.openForEditing();
  await item.saveAndClose();
  expect(scanQueue.failedCodes).toEqual([]);
  ask.mockResolvedValue('Tamam');
  await document.leave();
});

test('the question about a lot that the warehouse doesn’t have names the quantity that is typed before its turn', async () => {
  const { document, ask } = await openInCompany({ mod: 'New', parameters: { sifType: 'IRS', sifTur: '3' } });
  const { session, scanQueue } = document;
  const warehouses = demoCompany.fetchResult('sis_depo_listele');
  const other = warehouses.find((one: Row) => one.depoadi !== 'Merkez Depo')._key;
  await session.changeHeader('_key_sis_depo_source', other);
  ask.mockResolvedValue('Ekle');
  scanQueue.add('multi_barcode', { no: '2000042000011' });
  scanQueue.add('multi_serial', { no: 'PEY-3', turu: 'L' });
  scanQueue.setLastQuantity('3');
  await scanQueue.waitUntilSent();
  expect(session.lines.map(({ miktar }) => Number(miktar))).toEqual([1, 3]);
  expect(ask.mock.calls.map(([, text]) => text)).toEqual([expect.stringMatching(/depoda 0 .* 3 /)]);
  ask.mockResolvedValue('Tamam');
  await document.leave();
});

test('whoever is quicker than the server has typed ten cheeses, and six of their lot', async () => {
  const { document, ask } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  // Another lot of a line that is full makes it larger.
  ask.mockImplementation(async title => (title === 'Lot' ? 'Ekle' : 'Tamam'));
  const { session, scanQueue } = document;
  const { barkodu } = demoCompany.findRow('scf_stokkart', 'stokkartkodu', 'OZL-LOT');
  const read = (kind: CodeKind, code: Row, typed?: string) => {
    scanQueue.add(kind, code);
    if (!typed) return;
    expect(scanQueue.lastCodeState).toBe('open');
    scanQueue.setLastQuantity(typed);
  };
  read('multi_barcode', { no: barkodu, miktar: '1' }, '10');
  read('multi_serial', { no: 'PEY-3', turu: 'L' });
  await scanQueue.waitUntilSent();
  expect([scanQueue.failedCodes, Number(session.lines[0]!.miktar)]).toEqual([[], 10]);
  read('multi_serial', { no: 'PEY-4', turu: 'L' }, '6');
  await scanQueue.waitUntilSent();
  const lots: Row[] = session.lines[0]!.m_seriler;
  expect(lots.map(lot => [detailName(lot), Number(lot.miktar)])).toEqual([
    ['PEY-3', 10],
    ['PEY-4', 6],
  ]);
  await document.leave();
});

test('a lot that is collected with others takes what these leave of its line', async () => {
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { barkodu } = demoCompany.findRow('scf_stokkart', 'stokkartkodu', 'OZL-LOT');
  await document.enterCodes('multi_barcode', [{ no: barkodu, miktar: '10' }]);
  await document.enterCodes('multi_serial', [
    { no: 'PEY-3', turu: 'L' },
    { no: 'PEY-4', turu: 'L', miktar: '6' },
  ]);
  const lots: Row[] = document.session.lines[0]!.m_seriler;
  expect(Object.fromEntries(lots.map(lot => [detailName(lot), Number(lot.miktar)]))).toEqual({
    'PEY-3': 4,
    'PEY-4': 6,
  });
  await document.leave();
});

test('a serial that the browser has sent twice is in once, and not called refused', async () => {
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  for (const { numarasi } of demoCompany.fetchResult('scf_serilot_listele', { limit: 2 })) {
    demoCompany.addFault({ kind: 'closed', method: 'tsifm_barkod_islem' });
    document.scanQueue.add('multi_serial', { no: numarasi, miktar: '1', turu: 'S' });
    await document.scanQueue.waitUntilSent();
  }
  expect(document.scanQueue.failedCodes).toEqual([]);
  expect(document.session.lines.map(({ miktar }) => Number(miktar))).toEqual([2]);
  await document.leave();
});
