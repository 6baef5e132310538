import { type Depo, data } from '@/core/data';
import { correctClock } from '@/core/days';
import { documentKinds } from '@/core/documentKinds';
import { infoPanel } from '@/core/infoPanel';
import { keyOf, type Row } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { formatNumber } from '@/core/numbers';
import type { Observable } from '@/core/observable';
import type { Promotion } from '@/core/records/documents';
import { savedChanges } from '@/core/savedChanges';
import { type CallOutcome, resultOf, webservice } from '@/core/webservice';
import { zxcommon } from '@/core/zxcommon';
import type { CodeKind } from '@/documents/scan/scannedCodes';
import { appServices } from '@/framework/appServices';
import type { FormModel } from '@/framework/form/formModel';
import { detailName, lineName, lineUnits } from '@/framework/session/lineInfo';
import { storage } from '@/platform/storage';
import { layers } from '@/ui/dialogs/layers';
import { trackLookup, waitForRunningLookups } from '@/ui/lookup/lookup';
import type { Fault } from '../../../demo-server/switches.ts';
import { company } from '../../../demo-server/testing.ts';
import { createFooterEditor } from '../lines/FooterItemScreen';
import { deleteFooter } from '../lines/lineChanges';
import { createLineEditor } from '../lines/lineEditor';
import { openLineOrSerials } from '../lines/lineMenu';
import { applyPromotion, fetchPromotions, removePromotion } from '../lines/promotions';
import { runDocumentAction } from './documentActions';
import { selectProducts } from './EntryBar';
import { type DocumentProps, OpenDocument } from './openDocument';

// As in a browser: only there the network doubles anything.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  systemMayResend: true,
}));

test('all that a document of last year asks the server is about last year', async () => {
  const call = jest.spyOn(webservice, 'call').mockResolvedValue({ state: 'unknown' });
  const parameters = { sifType: 'FAT', sifTur: '3' };
  const { context } = new OpenDocument({ componentId: 'a', donem_kodu: 1, parameters }, () => ({}));
  await context.session.open({ key: '0' });
  // Whether it was stored after all is looked up in its list.
  await context.app.callServer('scf_fatura_listele');
  expect(call.mock.calls.map(([, args]) => args)).toMatchObject([{ donem_kodu: 1 }, { donem_kodu: 1 }]);
});

/** Until so many records are kept on the device, or none. */
async function kept(any: boolean): Promise<void> {
  for (let turn = 0; turn < 100 && (await storage.keys()).length > 0 !== any; turn++)
    await new Promise(resolve => setTimeout(resolve, 20));
  expect((await storage.keys()).length > 0).toBe(any);
}

/** Until the device has all of it. */
const device = ({ draftWriter }: OpenDocument): Promise<void> => draftWriter.draft!.waitUntilWritten();

// A killed app holds no names.
jest.mock('@/platform/nameLocks', () => ({ nameLocks: { tryLock: async () => true, unlock: () => {} } }));

const there = company();
/** @param results what the company has set up otherwise, by method */
async function open(props: Partial<DocumentProps>, results: Row = {}) {
  jest
    .spyOn(webservice, 'call')
    .mockImplementation(async (method, args) =>
      method in results
        ? { state: 'done', reply: { code: 200, result: results[method] } }
        : there.send(method, args),
    );
  jest.spyOn(navigation, 'pop').mockReturnValue();
  const ask = jest.spyOn(appServices, 'askUser').mockResolvedValue('Tamam');
  ask.mockClear();
  jest.spyOn(appServices, 'showMessage').mockReturnValue();
  const document = new OpenDocument({ componentId: 'a', ...props }, () => ({}));
  await document.load();
  return { document, ask };
}
afterEach(() => jest.restoreAllMocks());

/** A stored order that may be changed, also by a colleague. */
function storedOrder() {
  jest.spyOn(zxcommon, 'getAuth').mockReturnValue(true);
  there.reset();
  const data = there.find('scf_siparis', 'fisno', 'SP000002');
  const props = { mod: 'Modify', data, parameters: { sifType: 'SIP', sifTur: '2' } } as const;
  const colleague = (changes: [method: string, args: Row][]) => {
    const call = there.another();
    const opened: any = call('tsifm_getir', { key: data._key, ...props.parameters });
    const tsifm_key = opened.reply.result._key;
    for (const [method, args] of [...changes, ['tsifm_islem', { islem_tipi: 'tsifm_save' }] as const])
      call(method, { tsifm_key, ...args });
  };
  return { data, props, colleague };
}

test('who may not date documents still says until when an offer holds, where the company wants to know it', async () => {
  const parameters = { sifType: 'TEK', sifTur: '1' };
  const usual = (await open({ mod: 'New', parameters })).document;
  await usual.leave();
  const result = structuredClone(usual.pages);
  for (const field of result.flatMap(page => page.alanlar))
    if (field.fieldname.endsWith('.sontarih')) field.mandatory = true;
  const { document } = await open({ mod: 'New', parameters }, { sis_dinamik_ekran_getir: result });
  const form = document.form!;
  const isLocked = (name: string) => form.observableField(name).get().field.readonly;
  expect([isLocked('tarih'), isLocked('sontarih')]).toEqual([true, false]);
  form.setAsUser('sontarih', '2026-12-30');
  await form.waitForRules();
  // A wrong one can be mended.
  expect([document.session.document!.sontarih, isLocked('sontarih')]).toEqual(['2026-12-30', false]);
  await document.leave();
});

const ASKED = 'Bu Arada Değişmiş';

describe('an order that becomes an invoice', () => {
  const order = there.find('scf_siparis', 'siparisdurum', '+ Bekleyen Miktarlar Var');
  const parameters = { sifType: 'FAT', sifTur: '3', aktarType: 'SIP', fisTur: 'siparisfisi' };
  const invoice = () => open({ mod: 'New', data: order, parameters });

  test.each<[string, Fault['kind']]>([
    ['is taken over again when the login drops meanwhile', 'lost'],
    ['is taken over once when the browser asks for it twice', 'closed'],
  ])('%s', async (_, kind) => {
    there.fault({ kind, method: 'tsifm_fis_aktar' });
    const { document, ask } = await invoice();
    expect(ask).not.toHaveBeenCalled();
    expect(document.session.lines).toHaveLength(order.kalemsayisi);
    expect(document.session.document!._key_scf_carikart?.carikartkodu).toBe(order.__carikartkodu);
    await document.leave();
  });

  test('opens nothing when a colleague was faster: why stands in a dialog, and the list is read again', async () => {
    const { document } = await invoice();
    await document.session.save({ earsivrapor: true });
    const read = savedChanges.count();
    const late = await invoice();
    expect(late.ask.mock.calls.at(-1)![1]).toMatch(/aktarılacak miktar kalmamış/);
    expect(late.document.form).toBeUndefined();
    expect(navigation.pop).toHaveBeenCalledWith('a');
    expect(savedChanges.count()).toBeGreaterThan(read);
    await document.leave();
  });
});

// The server gives each new invoice the day's rate.
test.each<[string, 'SIP' | 'IRS', string, isOld: boolean, answer: string, rate: number]>([
  ['order, at the rate of then for who wants no new one', 'SIP', 'siparisfisi', true, 'Vazgeç', 49.25],
  ['order, at the day’s for who wants that', 'SIP', 'siparisfisi', true, 'Tamam', 48.1],
  ['order, at the rate that was just agreed', 'SIP', 'siparisfisi', false, 'never asked', 49.25],
  ['dispatch note, at the rate of then', 'IRS', 'irsaliye', true, 'Vazgeç', 49.25],
])('an invoice is made from a document: %s', async (_, type, fisTur, isOld, answer, rate) => {
  jest.spyOn(zxcommon, 'getAuth').mockReturnValue(true);
  there.reset();
  const list = `${documentKinds[type].table}_listele`;
  const isOpen = (row: Row) =>
    type === 'SIP' ? row.fisno === 'SP000002' : row.turu === '3' && row.__fatura === '-' && row.iptal === '-';
  const found = (): Row => there.result(list, { limit: 500 }).find(isOpen);
  const source = found();
  const { document } = await open({
    mod: 'Modify',
    data: source,
    parameters: { sifType: type, sifTur: source.turu },
  });
  const { session } = document;
  if (!isOld) await session.changeHeader('tarih', appServices.userSettings().defaults.bookingDay);
  await session.changeHeader('_key_sis_doviz', '1837');
  await session.changeHeader('dovizkuru', '49.25');
  for (const id of session.state.lineIds) await session.changeLine(id, '_key_sis_doviz', '1837');
  await session.save({});
  await document.leave();

  const ask = jest.spyOn(appServices, 'askUser').mockResolvedValue(answer);
  const parameters = { sifType: 'FAT', sifTur: '3', aktarType: type, fisTur };
  // A list needn't tell the rate.
  const { dovizkuru: _rate, _key_sis_doviz: _currency, ...data } = found();
  const made = new OpenDocument({ componentId: 'a', mod: 'New', data, parameters }, () => ({}));
  await made.load();
  expect(ask.mock.calls.filter(([title]) => title === 'Döviz Kuru Değişikliği!')).toHaveLength(isOld ? 1 : 0);
  for (const { dovizkuru } of [made.session.document!, ...made.session.lines])
    expect(Number(dovizkuru)).toBeCloseTo(rate, rate === 49.25 ? 4 : 0);
  await made.leave();
});

test('who has given up waiting for an order is asked nothing about it: by then he is in another document', async () => {
  there.reset();
  const ask = jest.spyOn(appServices, 'askUser').mockResolvedValue('Tekrar Dene');
  jest.spyOn(navigation, 'pop').mockReturnValue();
  const data = there.find('scf_siparis', 'siparisdurum', '+ Bekleyen Miktarlar Var');
  const parameters = { sifType: 'FAT', sifTur: '3', aktarType: 'SIP', fisTur: 'siparisfisi' };
  const document = new OpenDocument({ componentId: 'a', mod: 'New', data, parameters }, () => ({}));
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args) => {
    if (method !== 'tsifm_fis_aktar') return there.send(method, args);
    void document.leave();
    return { state: 'unknown' };
  });
  await document.load();
  expect(ask).not.toHaveBeenCalled();
});

test('who goes on with an order after the app was closed hears that its offer was refused meanwhile', async () => {
  there.reset();
  const offers: Row[] = there.result('scf_teklif_listele', { limit: 100 });
  const offer = offers.find(
    row => row.onay === 'KABUL' && row.siparisdurum === '- Siparis Yok.' && row.turu === '1',
  )!;
  jest.spyOn(appServices, 'openScreen').mockResolvedValue([offer]);
  const order = { mod: 'New', parameters: { sifType: 'SIP', sifTur: '2' } };
  const { document: left } = await open(order);
  await runDocumentAction(left, 'tekliffisi');
  await left.draftWriter.draft!.waitUntilWritten();
  const { document, ask } = await open(order);
  await document.session.changeHeader('fisno', 'A-1');
  expect(document.session.lines).toHaveLength(left.session.lines.length);
  there.send('scf_teklif_guncelle', { kart: { _key: offer._key, onay: 'RED' } });
  ask.mockImplementation(async title => (title === ASKED ? 'Vazgeç' : 'Tamam'));
  await document.save();
  expect(ask.mock.calls.map(([title]) => title)).toContain(ASKED);
  await document.leave();
  await kept(false);
});

test.each<[answer: string, orders: number, by: 'tekliffisi' | 'talepfisi' | '']>([
  ['Vazgeç', 1, ''],
  ['Yine de Kaydet', 2, ''],
  ['Vazgeç', 1, 'tekliffisi'],
  ['Vazgeç', 1, 'talepfisi'],
])('two people order the same offer or request at once: %s %s', async (answer, orders, taken) => {
  there.reset();
  const data =
    taken === 'talepfisi'
      ? there.find('scf_talep', 'onaybilgi', 'Onaylandı')
      : there
          .result('scf_teklif_listele', { limit: 100 })
          .find(
            (row: Row) => row.onay === 'KABUL' && row.siparisdurum === '- Siparis Yok.' && row.turu === '1',
          );
  const from = { aktarType: 'TEK', fisTur: 'tekliffisi' };
  // From the offer's menu, or chosen in the order's own one.
  const parameters = { sifType: 'SIP', sifTur: '2', ...(!taken && from) };
  jest.spyOn(appServices, 'openScreen').mockResolvedValue([data]);
  const made = () => there.result('scf_siparis_listele', { limit: 1000 }).length;
  const before = made();
  const asked: string[] = [];
  const both: OpenDocument[] = [];
  for (const fisno of ['A-1', 'A-2']) {
    const { document, ask } = await open({ mod: 'New', data: taken ? {} : data, parameters });
    if (taken) {
      await runDocumentAction(document, taken);
      expect(appServices.showMessage).toHaveBeenLastCalledWith(
        expect.stringMatching(/^Eklendi: \d+ satır$/),
        'Success',
      );
    }
    ask.mockImplementation(async title => {
      asked.push(title);
      return title === ASKED ? answer : /^(Kaydet|Cari Kart)$/.test(title) ? 'Tamam' : 'Vazgeç';
    });
    await document.session.changeHeader('fisno', fisno);
    both.push(document);
  }
  await both[0]!.save();
  expect([made() - before, asked.includes(ASKED)]).toEqual([1, false]);
  await both[1]!.save();
  expect([made() - before, asked.includes(ASKED)]).toEqual([orders, true]);
  jest.mocked(appServices.askUser).mockResolvedValue('Tamam');
  await both[1]!.leave();
  await kept(false);
});

test.each([
  ['make a delivery slip', 'TSL', '2'],
  // By that the order's state doesn't change.
  ['ship a part', 'IRS', '3'],
])(
  'two people %s of one order at once: the second is asked, or the goods leave twice',
  async (_, sifType, sifTur) => {
    there.reset();
    const parameters = { sifType, sifTur, aktarType: 'SIP', fisTur: 'siparisfisi' };
    const data = there.find('scf_siparis', 'fisno', 'SP000002');
    const first = await open({ mod: 'New', data, parameters });
    const second = await open({ mod: 'New', data, parameters });
    const { session } = first.document;
    await session.changeHeader('fisno', 'A-1');
    await session.changeLine(session.state.lineIds[0]!, 'miktar', '1');
    await second.document.session.changeHeader('fisno', 'A-2');
    second.ask.mockImplementation(async title => (title === 'Kaydet' ? 'Tamam' : 'Vazgeç'));
    const question = [ASKED, expect.anything(), expect.anything(), expect.anything()] as const;
    await first.document.save();
    expect(second.ask).not.toHaveBeenCalledWith(...question);
    await second.document.save();
    expect(second.ask).toHaveBeenCalledWith(...question);
    second.ask.mockResolvedValue('Tamam');
    await second.document.leave();
    await kept(false);
  },
);

test.each(['for it', 'among the goods'])(
  'two people ship the order whose number they have read %s: the second is asked, or the goods leave twice',
  async how => {
    there.reset();
    jest.spyOn(appServices, 'askForText').mockResolvedValue('SP000002');
    const both: Awaited<ReturnType<typeof open>>[] = [];
    for (const fisno of ['A-1', 'A-2']) {
      const one = await open({ mod: 'New', parameters: { sifType: 'IRS', sifTur: '3' } });
      one.ask.mockResolvedValue('Evet');
      if (how === 'for it') await runDocumentAction(one.document, 'siparisbarkod');
      else one.document.addBarcode('SP000002');
      await one.document.waitForEntries();
      expect(one.document.session.lines.length).toBeGreaterThan(0);
      await one.document.session.changeHeader('fisno', fisno);
      both.push(one);
    }
    const [first, second] = both;
    second!.ask.mockImplementation(async title => (title === 'Kaydet' ? 'Tamam' : 'Vazgeç'));
    const question = [ASKED, expect.anything(), expect.anything(), expect.anything()] as const;
    await first!.document.save();
    expect(second!.ask).not.toHaveBeenCalledWith(...question);
    await second!.document.save();
    expect(second!.ask).toHaveBeenCalledWith(...question);
    second!.ask.mockResolvedValue('Tamam');
    await second!.document.leave();
    await kept(false);
  },
);

// They leave by their slip: by the order's number they would leave twice.
test.each([
  ['IRS', 'typed', 0],
  ['IRS', 'read among the goods', 0],
  ['TSL', 'typed', 1],
])('an order whose goods delivery slips announce, into %s by its number, %s', async (sifType, how, count) => {
  jest.spyOn(zxcommon, 'getAuth').mockReturnValue(true);
  there.reset();
  const fisno = 'SP000002';
  const call = there.another();
  const slip: any = call('tsifm_getir', { key: '0', sifType: 'TSL', sifTur: '2' });
  const tsifm_key = slip.reply.result._key;
  const keyler = [there.find('scf_siparis', 'fisno', fisno)._key];
  call('tsifm_fis_aktar', { tsifm_key, keyler, aktarim_tipi: 'siparisfisi' });
  call('tsifm_kalem_degistir', { tsifm_key, kalem_index: 0, veri_key: 'miktar', deger: '1' });
  call('tsifm_islem', { tsifm_key, islem_tipi: 'tsifm_save' });
  const sifTur = sifType === 'IRS' ? '3' : '2';
  const { document, ask } = await open({ mod: 'New', parameters: { sifType, sifTur } });
  ask.mockResolvedValue('Evet');
  jest.spyOn(appServices, 'askForText').mockResolvedValue(fisno);
  if (how === 'typed') await runDocumentAction(document, 'siparisbarkod');
  else document.addBarcode(fisno);
  await document.waitForEntries();
  expect(Math.min(1, document.session.lines.length)).toBe(count);
  expect(jest.mocked(appServices.showMessage).mock.calls.some(([text]) => text === 'scf03647')).toBe(!count);
  ask.mockResolvedValue('Tamam');
  await document.leave();
});

test('why a note was refused stands there until that is mended', async () => {
  jest.spyOn(zxcommon, 'getAuth').mockReturnValue(true);
  there.reset();
  const cheese = there.find('scf_stokkart', 'stokkartkodu', 'OZL-LOT');
  const { document } = await open({ mod: 'New', parameters: { sifType: 'IRS', sifTur: '3' } });
  const { session } = document;
  await session.changeHeader('_key_scf_carikart', there.find('scf_carikart', 'carikartkodu', '120.003')._key);
  await session.changeHeader('fisno', 'A-1');
  await session.scanCodes('multi_barcode', [{ no: cheese.barkodu, miktar: '1' }]);
  await document.save();
  expect(document.problem.get()).toContain('lot numaraları eksik');
  const { numarasi: no } = there.find('scf_serilot', '_key_kalemturu', cheese._key);
  await session.scanCodes('multi_serial', [{ no, turu: 'L', miktar: '1' }], session.state.lineIds[0]);
  expect(document.problem.get()).toBe('');
  await document.leave();
});

test('two people take over the same line of an order at once: the second is asked, who takes another one isn’t', async () => {
  there.reset();
  const waiting = there
    .result('scf_siparis_listele_ayrintili', { limit: 1000 })
    .filter(
      (row: Row) => row.turu === '2' && row.onay === 'KABUL' && Number(row.bekleyenmiktarhesaplanan) > 0,
    );
  const line = waiting.find((row: Row) =>
    waiting.some((one: Row) => one !== row && one._key_scf_siparis === row._key_scf_siparis),
  );
  const other = waiting.find((row: Row) => row !== line && row._key_scf_siparis === line._key_scf_siparis);
  const notes: OpenDocument[] = [];
  for (const taken of [line, line, other]) {
    const { document } = await open({ mod: 'New', data: {}, parameters: { sifType: 'IRS', sifTur: '3' } });
    jest.spyOn(appServices, 'openScreen').mockResolvedValue([taken]);
    await runDocumentAction(document, 'siparishareketi');
    await document.session.changeHeader('fisno', `A-${notes.push(document)}`);
  }
  const asked: boolean[] = [];
  for (const document of notes) {
    const ask = jest.fn(async (title: string) => (title === 'Kaydet' ? 'Tamam' : 'Vazgeç'));
    jest.spyOn(appServices, 'askUser').mockImplementation(ask as typeof appServices.askUser);
    await document.save();
    asked.push(ask.mock.calls.some(([title]) => title === ASKED));
  }
  expect(asked).toEqual([false, true, false]);
  jest.mocked(appServices.askUser).mockResolvedValue('Tamam');
  await notes[1]!.leave();
  await kept(false);
});

test('an order whose goods have left since its list was read is not changed without a word', async () => {
  jest.spyOn(zxcommon, 'getAuth').mockReturnValue(true);
  there.reset();
  const data = there.find('scf_siparis', 'fisno', 'SP000030');
  const from = { aktarType: 'SIP', fisTur: 'siparisfisi' };
  const note = await open({ mod: 'New', data, parameters: { sifType: 'IRS', sifTur: '3', ...from } });
  note.ask.mockImplementation(async title => (title === 'Kaydet' ? 'Tamam' : 'Vazgeç'));
  await note.document.session.changeHeader('fisno', 'A-1');
  await note.document.save();

  const { document, ask } = await open({ mod: 'Modify', data, parameters: { sifType: 'SIP', sifTur: '2' } });
  await document.session.changeLine(document.session.state.lineIds[0]!, 'miktar', '1');
  ask.mockImplementation(async title => (title === 'Kaydet' ? 'Tamam' : 'Vazgeç'));
  const read = savedChanges.count();
  await document.save();
  expect(ask.mock.calls.map(([title]) => title)).toEqual(['Kaydet', ASKED]);
  // Back in the list it reads as it is now.
  expect(savedChanges.count()).toBeGreaterThan(read);
  ask.mockResolvedValue('Tamam');
  await document.leave();
  await kept(false);
});

test('a dispatch note that is billed from the list of its lines isn’t said to have changed', async () => {
  jest.spyOn(zxcommon, 'getAuth').mockReturnValue(true);
  there.reset();
  const line = there
    .result('scf_irsaliye_listele_ayrintili', { limit: 500 })
    .find((row: Row) => row.turu === '3' && row.__fatura === '-' && row.iptal === '-');
  const parameters = { sifType: 'FAT', sifTur: '3', aktarType: 'IRS', fisTur: 'irsaliye' };
  const { document, ask } = await open({
    mod: 'New',
    data: { ...line, _key: line._key_scf_irsaliye },
    parameters,
  });
  await document.session.changeHeader('fisno', 'A-1');
  ask.mockImplementation(async title => (title === 'Kaydet' ? 'Tamam' : 'Vazgeç'));
  await document.save();
  expect(ask.mock.calls.map(([title]) => title)).not.toContain(ASKED);
  expect(there.find('scf_fatura', 'fisno', 'A-1')).toBeDefined();
});

// 50 lira are much for a euro, and far too much for a dollar.
test.each([
  ['Benimki Kalsın', 'EUR', 50],
  ['Sunucudaki Kalsın', 'USD', 41],
])(
  'a rate stays with its currency when a colleague has chosen another one: %s',
  async (answer, adi, rate) => {
    const { props, colleague } = storedOrder();
    const orderIn = (currency: string) =>
      colleague([['tsifm_degistir', { veri_key: '_key_sis_doviz', deger: currency }]]);
    orderIn('1837');
    const { document, ask } = await open(props);
    await document.session.changeHeader('dovizkuru', '50');
    there.later();
    orderIn('1835');
    ask.mockImplementation(async title =>
      title === ASKED ? answer : title === 'Uyarı!' ? 'Devam Et' : title === 'Kaydet' ? 'Tamam' : 'Vazgeç',
    );
    await document.save();
    const [, text] = ask.mock.calls.find(([title]) => title === ASKED)!;
    expect(text).toMatch(/Sizde: EUR\nSunucuda: USD\n\nDöviz Kuru\nSizde: 50,0000/);
    const stored = there.find('scf_siparis', 'fisno', 'SP000002');
    expect([stored.dovizturu, Math.round(Number(stored.dovizkuru))]).toEqual([adi, rate]);
    ask.mockResolvedValue('Tamam');
    await document.leave();
  },
);

// A box costs what its pieces cost. The call that sets the price gets no answer at first.
test.each([
  ['price', 'Benimki Kalsın', 'birimfiyati', '28', '1', ['Adet', 4, 28]],
  ['price', 'Sunucudaki Kalsın', 'birimfiyati', '28', '1', ['Koli', 1, 372]],
  ['quantity', 'Benimki Kalsın', 'miktar', '12', '4', ['Adet', 12, 31]],
  ['quantity', 'Sunucudaki Kalsın', 'miktar', '12', '4', ['Koli', 4, 372]],
])(
  'a %s stays with its unit when a colleague has made boxes of the pieces: %s',
  async (_, answer, field, mine, theirs, expected) => {
    const { data, props, colleague } = storedOrder();
    const { document, ask } = await open(props);
    const { session } = document;
    const at = session.lines.findIndex(line => lineUnits(line).units.length > 1);
    const id = session.state.lineIds[at]!;
    await session.changeLine(id, field, mine);

    there.later();
    const box = lineUnits(session.lines[at]!).units.find(([, name]) => name === 'Koli')![0];
    colleague([
      ['tsifm_kalem_degistir', { kalem_index: at, veri_key: '_key_scf_kalem_birimleri', deger: box }],
      ['tsifm_kalem_degistir', { kalem_index: at, veri_key: 'miktar', deger: theirs }],
    ]);

    ask.mockImplementation(async title => {
      if (title !== ASKED) return { 'Uyarı!': 'Devam Et', Kaydet: 'Tamam' }[title] ?? 'Vazgeç';
      there.fault({ kind: 'silent', method: 'tsifm_kalem_degistir', about: 'birimfiyati' });
      return answer;
    });
    await document.save();
    const questions = ask.mock.calls.filter(([title]) => title === ASKED).map(([, text]) => text);
    expect(questions).toEqual([expect.stringMatching(/Sizde: Adet\nSunucuda: Koli/)]);
    const stored = there.result('scf_siparis_listele_ayrintili', { limit: 1000 });
    const line = stored.filter((row: Row) => row._key_scf_siparis === data._key)[at];
    expect([line.sipbirimi, Number(line.miktar), Number(line.birimfiyati)]).toEqual(expected);
    ask.mockResolvedValue('Tamam');
    await document.leave();
  },
);

test('an offer that is rejected, or gets another price, while it is being ordered: whoever orders it hears so', async () => {
  jest.spyOn(zxcommon, 'getAuth').mockReturnValue(true);
  there.reset();
  const data = there
    .result('scf_teklif_listele', { limit: 100 })
    .find((row: Row) => row.onay === 'KABUL' && row.siparisdurum === '- Siparis Yok.' && row.turu === '1');
  const parameters = { sifType: 'SIP', sifTur: '2', aktarType: 'TEK', fisTur: 'tekliffisi' };
  const { document, ask } = await open({ mod: 'New', data, parameters });
  await document.session.changeHeader('fisno', 'A-1');
  const offer = await open({ mod: 'Modify', data, parameters: { sifType: 'TEK', sifTur: '1' } });
  await offer.document.session.changeLine(offer.document.session.state.lineIds[0]!, 'birimfiyati', '1000');
  ask.mockImplementation(async title => (title === 'Kaydet' ? 'Tamam' : 'Vazgeç'));
  await offer.document.save();
  there.result('scf_teklif_onayla', { params: { durum: 'RET' }, key: [data._key] });

  await document.save();
  const [, text] = ask.mock.calls.find(([title]) => title === ASKED)!;
  expect(text).toContain('Kabul Edildi → Reddedildi');
  expect(text).toMatch(/\d,\d\d → [\d ]+,\d\d$/);
  expect(there.find('scf_teklif', '_key', data._key).siparisdurum).toBe('- Siparis Yok.');
  ask.mockResolvedValue('Tamam');
  await document.leave();
  await kept(false);
});

test('a dispatch note that is cancelled while it is being invoiced: the question says so', async () => {
  there.reset();
  const data = there.find('scf_irsaliye', 'fisno', 'IR000001');
  const parameters = { sifType: 'FAT', sifTur: '3', aktarType: 'IRS', fisTur: 'irsaliye' };
  const { document, ask } = await open({ mod: 'New', data, parameters });
  await document.session.changeHeader('fisno', 'A-1');
  there.result('scf_irsaliye_guncelle', { kart: { _key: data._key, iptal: 'X' } });
  ask.mockImplementation(async title => (title === 'Kaydet' ? 'Tamam' : 'Vazgeç'));
  await document.save();
  expect(ask.mock.calls.find(([title]) => title === ASKED)?.[1]).toContain('- → İptal');
  ask.mockResolvedValue('Tamam');
  await document.leave();
  await kept(false);
});

test('whoever ships an order without seeing its amounts isn’t told that it has changed', async () => {
  jest.spyOn(zxcommon, 'getAuth').mockImplementation(right => right !== documentKinds.SIP.viewAmountsRight);
  there.reset();
  const order = there.find('scf_siparis', 'siparisdurum', '+ Bekleyen Miktarlar Var');
  const parameters = { sifType: 'IRS', sifTur: '3', aktarType: 'SIP', fisTur: 'siparisfisi' };
  // As his list shows it.
  const { document, ask } = await open({ mod: 'New', data: { ...order, net: '' }, parameters });
  await document.session.changeHeader('fisno', 'A-1');
  await document.save();
  expect(ask.mock.calls.map(([title]) => title)).not.toContain(ASKED);
  expect(there.find('scf_irsaliye', 'fisno', 'A-1')).toBeDefined();
});

test('what is made from another document is offered again where it was begun, and nowhere else', async () => {
  const order = there.find('scf_siparis', 'siparisdurum', '+ Bekleyen Miktarlar Var');
  const sold = there.find('scf_fatura', 'turu', '3');
  const offer = there.find('scf_teklif', 'turu', '1');
  const parameters = { sifType: 'FAT', sifTur: '3' };
  const taken = { ...parameters, aktarType: 'SIP', fisTur: 'siparisfisi' };
  const roads: Partial<DocumentProps>[] = [
    { mod: 'New', data: order, parameters: taken },
    { mod: 'Modify', isDataCopy: true, data: sold, parameters },
    // The last one to somebody who may become a customer, once more.
    {
      mod: 'Modify',
      isDataCopy: true,
      data: offer,
      parameters: { sifType: 'TEK', sifTur: '1', isPotansiyel: true, potansiyelData: offer },
    },
  ];
  for (const context of roads) {
    await (await open(context)).document.session.changeHeader('aciklama', 'Yarım kaldı');
    await kept(true);
    for (const other of [{ mod: 'New', parameters }, ...roads.filter(one => one !== context)]) {
      const { document, ask } = await open(other);
      expect(ask).not.toHaveBeenCalled();
      await document.leave();
    }
    const { document, ask } = await open(context);
    expect(ask.mock.calls[0]![1]).toMatch(/Kaydedilmemiş veriler getirilsin mi/);
    expect(document.session.document!.aciklama).toBe('Yarım kaldı');
    expect(document.session.lines).toHaveLength(context.data!.kalemsayisi);
    await document.leave();
    await kept(false);
  }
});

test('what was begun for one customer is offered for him and in the list, not at the next customer', async () => {
  const [one, other] = ['120.003', '120.004'].map(code => there.find('scf_carikart', 'carikartkodu', code));
  const order = (cariData?: Row) =>
    open({ mod: 'New', parameters: { sifType: 'SIP', sifTur: '2', cariData } });
  for (const place of [one, undefined]) {
    await (await order(one)).document.session.changeHeader('aciklama', 'Yarım kaldı');
    await kept(true);
    const next = await order(other);
    expect(next.ask).not.toHaveBeenCalled();
    await next.document.leave();
    const { document, ask } = await order(place);
    expect(ask.mock.calls[0]![1]).toMatch(/Kaydedilmemiş veriler getirilsin mi/);
    expect(document.session.document!._key_scf_carikart?.carikartkodu).toBe('120.003');
    await document.leave();
    await kept(false);
  }
});

test.each([
  ['cancelled', { iptal: 'X' }, true],
  ['free', { iptal: '-', kilitli: 'f', muhasebelesme: '-' }, false],
])(
  'whatever the list knew of it, a document that is %s can be changed or not',
  async (_, state, isViewed) => {
    const rows = there.result('scf_fatura_listele');
    const { _key, turu } = rows.find((row: any) =>
      Object.entries(state).every(([name, is]) => row[name] === is),
    );
    const parameters = { sifType: 'FAT', sifTur: turu };
    const { document } = await open({ mod: 'Modify', data: { _key }, parameters });
    expect(document.isReadOnly).toBe(isViewed);
    await document.leave();
  },
);

test('a line that was only looked at, or changed and taken back, is neither asked about nor offered again', async () => {
  const data = there.find('scf_fatura', 'turu', '3');
  const props = { mod: 'Modify', data, parameters: { sifType: 'FAT', sifTur: '3' } };
  const { document, ask } = await open(props);
  const { session } = document;
  const edit = session.editLine(session.state.lineIds[0]!);
  await edit.openOnServer();
  await edit.commit();
  await edit.change('miktar', '7');
  await kept(true);
  await edit.undo();
  await kept(false);
  await document.leave();
  expect(ask).not.toHaveBeenCalled();
});

test('what is ordered in a customer’s second shop goes there', async () => {
  const { _key } = there.find('scf_carikart', 'carikartkodu', '120.004');
  const [first] = there.result('scf_carikart_getir', { key: _key }).m_adresler;
  const m_adresler = [first, { ...first, _key: 0, anaadres: '0', adresadi: 'Şube', adres1: 'Çarşı içi' }];
  there.send('scf_carikart_guncelle', { kart: { _key, m_adresler } });
  const cariData = there.result('scf_carikart_getir', { key: _key });
  const visit = (at: number) => {
    const _key_scf_carikart_adresleri = cariData.m_adresler[at]._key;
    const parameters = { sifType: 'SIP', sifTur: '2', cariData, _key_scf_carikart_adresleri };
    return open({ mod: 'New', parameters });
  };
  const { document } = await visit(1);
  expect(document.session.document!.sevkadresi1).toBe('Çarşı içi');
  expect(document.form!.values._key_scf_carikart_adresleri).toMatchObject({ adresadi: 'Şube' });
  expect(document.hasUnsavedChanges).toBe(false);

  // What was left unfinished there is no matter of the first one.
  await document.session.changeHeader('aciklama', 'Yarım kaldı');
  await kept(true);
  for (const [at, times] of [
    [0, 0],
    [1, 1],
  ] as const) {
    const { document: next, ask } = await visit(at);
    expect(ask).toHaveBeenCalledTimes(times);
    await next.leave();
  }
});

test('an offer that was refused and has run out is open again, and at its new day’s rate, once it is revised', async () => {
  jest.replaceProperty(data, 'parameters', { '32767.scf.teklif.onay.ontanimli': 'TEKLIF' });
  const parameters = { sifType: 'TEK', sifTur: '1' };
  const offer = { data: there.find('scf_teklif', 'turu', '1'), mod: 'Modify', parameters };
  const old = await open(offer);
  await old.document.session.changeHeader('onay', 'RET');
  await old.document.session.changeHeader('sontarih', '2026-01-10');
  await old.document.session.changeHeader('_key_sis_doviz', '1837');
  await old.document.session.changeHeader('dovizkuru', '20.5');
  await old.document.save();
  const { document } = await open({ ...offer, isDataCopy: true });
  expect(document.session.document).toMatchObject({ onay: 'TEKLIF', sontarih: '' });
  expect(document.hasUnsavedChanges).toBe(false);
  const { dovizkuru, tarih } = document.session.document!;
  await document.session.changeHeader('tarih', tarih);
  expect([dovizkuru, Number(dovizkuru) > 21]).toEqual([document.session.document!.dovizkuru, true]);
  await document.leave();
});

test('nobody has approved the copy of a request, though the company names no first state for requests', async () => {
  const request = there.find('scf_talep', 'onaybilgi', 'Onaylandı');
  const { document } = await open({
    mod: 'Modify',
    isDataCopy: true,
    data: request,
    parameters: { sifType: 'TLP' },
  });
  expect(document.session.document!.onay).toBe('TEKLIF');
  await document.leave();
});

test.each<[string, Partial<DocumentProps>]>([
  ['entered', { mod: 'New' }],
  ['copied', { mod: 'Modify', isDataCopy: true, data: there.find('scf_fatura', 'turu', '3') }],
])('an invoice that is %s in last year’s books is of their last day', async (_, props) => {
  const { donem_bitis_tarihi } = data;
  data.donem_bitis_tarihi = '2025-12-31';
  const { document } = await open({ ...props, parameters: { sifType: 'FAT', sifTur: '3' } });
  data.donem_bitis_tarihi = donem_bitis_tarihi;
  expect([document.session.document!.tarih, document.hasUnsavedChanges]).toEqual(['2025-12-31', false]);
  await document.leave();
});

test.each<[how: string, typed: [string, string] | undefined, hour: string]>([
  ['that stayed open', undefined, '08:10'],
  ['that was brought back', ['fisno', 'F-28'], '08:10'],
  ['whose hour was typed', ['saat', '17:30'], '17:30'],
])('an invoice of last evening %s is of this morning’s day', async (_, typed, hour) => {
  const itIs = (time: string) => {
    there.at(time);
    correctClock(time);
  };
  const invoice = async () =>
    (await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } })).document;
  itIs('2026-12-28 17:50:00');
  const evening = await invoice();
  if (typed) await evening.session.changeHeader(...typed);
  if (typed) await evening.draftWriter.draft!.waitUntilWritten();
  itIs('2026-12-29 08:10:00');
  const document = typed ? await invoice() : evening;
  await document.onNewDay();
  const { tarih, saat } = document.session.document!;
  expect([tarih, saat.slice(0, 5)]).toEqual(['2026-12-29', hour]);
  await document.leave();
  correctClock(undefined);
  there.at('');
});

test('an invoice that is left ready for days is of the present one, also if it was built up anew on another', async () => {
  const { defaults, ...session } = appServices.userSettings();
  const itIs = (bookingDay: string) => {
    there.at(`${bookingDay} 08:00`);
    jest
      .spyOn(appServices, 'userSettings')
      .mockReturnValue({ ...session, defaults: { ...defaults, bookingDay } });
  };
  itIs('2026-12-27');
  const { document } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  itIs('2026-12-28');
  there.fault({ kind: 'lost', method: 'tsifm_getir' });
  await document.session.rereadRecord();
  await document.context.ensureSession();
  itIs('2026-12-29');
  await document.onNewDay();
  expect(document.session.document!.tarih).toBe('2026-12-29');
  await document.leave();
  there.at('');
});

test('a rate that was typed stays when the app moves the day: the server gives a new one with it', async () => {
  const { defaults, ...session } = appServices.userSettings();
  const itIs = (bookingDay: string) =>
    jest
      .spyOn(appServices, 'userSettings')
      .mockReturnValue({ ...session, defaults: { ...defaults, bookingDay } });
  itIs('2026-12-27');
  const { document } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const rates = () =>
    [document.session.document!, ...document.session.lines].map(({ dovizkuru }) => Number(dovizkuru));
  document.form!.setAsUser('_key_sis_doviz', '1837');
  document.scanQueue.add('multi_barcode', {
    no: there.find('scf_stokkart', 'stokkartkodu', 'KRT-001').barkodu,
  });
  await document.waitForEntries();
  await document.session.changeLine(document.session.state.lineIds[0]!, '_key_sis_doviz', '1837');
  const usual = rates();
  itIs('2026-12-28');
  await document.onNewDay();
  for (const [at, rate] of rates().entries()) expect(rate).not.toBe(usual[at]);
  document.form!.setAsUser('dovizkuru', '50.25');
  await document.form!.waitForRules();
  itIs('2026-12-29');
  await document.onNewDay();
  expect([document.session.document!.tarih, ...rates()]).toEqual(['2026-12-29', 50.25, 50.25]);
  await document.leave();
});

test('a customer whom the server doesn’t take brings nothing back: what is offered would be another one’s', async () => {
  const { document, ask } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '8' } });
  const account = there.find('scf_carikart', 'carikartkodu', '120.003');
  there.fault({ kind: 'refused', method: 'tsifm_degistir' });
  document.form!.setAsUser('_key_scf_carikart', account, account);
  await document.form!.waitForRules();
  expect(ask).not.toHaveBeenCalled();
  await document.leave();
});

test('goods that are scanned after their sale was picked are named before they are paid back twice', async () => {
  const { document, ask } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '8' } });
  const sold = there
    .result('scf_fatura_listele_ayrintili')
    .find((row: any) => row.stokkartkodu?.startsWith('KRT') && Number(row.iadekalanmiktar) > 0);
  await document.session.changeHeader('_key_scf_carikart', sold._key_scf_carikart);
  jest
    .spyOn(appServices, 'openScreen')
    .mockResolvedValue([{ ...sold, selectedBirim: 'satir', selectedMiktar: '1' }]);
  await document.returns.selectLines();
  const { barkod } = there.result('scf_stokkart_getir', { key: keyOf(sold._key_kalemturu) }).m_birimler[0]
    .m_barkodlar[0];
  const asked = async () => {
    ask.mockClear().mockResolvedValue('Vazgeç');
    await document.save();
    return ask.mock.calls.map(([, text]) => text).join();
  };
  expect(await asked()).not.toContain('İki kez');
  await document.session.scanCodes('multi_barcode', [{ no: barkod, miktar: '1' }]);
  expect(await asked()).toContain(`İki kez iade ediliyor olabilir: ${lineName(document.session.lines[0]!)}`);
  ask.mockResolvedValue('Tamam');
  await document.leave();
});

test('of what goes back no more than was sold is taken, also after the app was closed', async () => {
  const parameters = { sifType: 'FAT', sifTur: '8' };
  const sold = there
    .result('scf_fatura_listele_ayrintili')
    .find((row: any) => row.turu === '3' && Number(row.iadekalanmiktar) > 0);
  const { document } = await open({ mod: 'New', parameters });
  await document.session.changeHeader('_key_scf_carikart', sold._key_scf_carikart);
  jest
    .spyOn(appServices, 'openScreen')
    .mockResolvedValue([{ ...sold, selectedBirim: 'satir', selectedMiktar: '1' }]);
  await document.returns.selectLines();
  await kept(true);

  const { document: again } = await open({ mod: 'New', parameters });
  const [line] = again.session.lines;
  expect(again.returns.findProblem({ ...line, miktar: '1', anamiktar: '1' })).toBeUndefined();
  expect(again.returns.findProblem({ ...line, miktar: '9999', anamiktar: '9999' })).toMatch(/en fazla/);
  await again.leave();
});

test('how much of what was sold goes back is there again after the app was closed in its list, and comes in', async () => {
  const parameters = { sifType: 'FAT', sifTur: '8' };
  const sold = there
    .result('scf_fatura_listele_ayrintili')
    .find((row: any) => row.turu === '3' && Number(row.iadekalanmiktar) > 1);
  const row = { ...sold, selectedBirim: 'satir', selectedMiktar: '1' };
  const { document } = await open({ mod: 'New', parameters });
  await document.session.changeHeader('_key_scf_carikart', sold._key_scf_carikart);
  const list = jest.spyOn(appServices, 'openScreen').mockImplementation((_, { rows }: Row = {}) => {
    rows?.set([row]);
    return new Promise(() => {});
  });
  void document.returns.selectLines();
  await kept(true);

  list.mockClear().mockImplementation(async (_, { rows }: Row = {}) => rows.get());
  const { document: again } = await open({ mod: 'New', parameters });
  await again.session.observableState.until(({ lineIds }) => lineIds.length > 0);
  await again.changeQueue.waitForOlder(Number.POSITIVE_INFINITY);
  expect(list.mock.calls.map(([screen]) => screen)).toEqual(['Scf2290']);
  expect(again.session.lines.map(({ miktar }) => Number(miktar))).toEqual([1]);
  await again.leave();
});

test('goods that come back at the dollar rate of their sale bring it into the header that is shown', async () => {
  const dollar = there.find('sis_doviz', 'adi', 'USD')._key;
  const account = there.find('scf_carikart', 'carikartkodu', '120.003')._key;
  const inDollars = async (sifTur: string, rate: string) => {
    const { document, ask } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur } });
    for (const [name, value] of Object.entries({
      _key_scf_carikart: account,
      _key_sis_doviz: dollar,
      dovizkuru: rate,
    }))
      await document.session.changeHeader(name, value);
    return { document, ask };
  };
  const { document: sale } = await inDollars('3', '40');
  const key = there.find('scf_stokkart', 'stokkartkodu', 'GDA-019')._key;
  await sale.session.addLines([{ kalem_turu: 'MLZM', key, miktar: '1', _key_sis_doviz: dollar }]);
  const { reply }: any = await sale.session.save({ earsivrapor: true });
  await sale.leave();
  const sold = there
    .result('scf_fatura_listele_ayrintili')
    .find((row: Row) => String(row._key_scf_fatura) === String(reply.key));

  const { document, ask } = await inDollars('8', '43');
  document.refreshHeader();
  jest
    .spyOn(appServices, 'openScreen')
    .mockResolvedValue([{ ...sold, selectedBirim: 'satir', selectedMiktar: '1' }]);
  ask.mockResolvedValue('İlk Belgedeki');
  await document.returns.selectLines();
  expect(Number(document.form!.values.dovizkuru)).toBe(40);
  await document.leave();
});

test('more of a size than was sold is refused also by who presses on before the answer', async () => {
  const parameters = { sifType: 'FAT', sifTur: '8' };
  const sold = there
    .result('scf_fatura_listele_ayrintili')
    .find((row: any) => row.turu === '3' && row.varyantlistok && Number(row.iadekalanmiktar) > 0);
  const { document } = await open({ mod: 'New', parameters });
  const { session } = document;
  await session.changeHeader('_key_scf_carikart', sold._key_scf_carikart);
  jest
    .spyOn(appServices, 'openScreen')
    .mockResolvedValue([{ ...sold, selectedBirim: 'satir', selectedMiktar: sold.miktar }]);
  await document.returns.selectLines();
  const item = createLineEditor('line', document, session.state.lineIds[0]!, {});
  await item.openForEditing();
  const name = detailName(session.lines[0]!.m_varyantlar[0]!);
  const counted = item.changeDetail({ list: 'm_varyantlar', name, value: { miktar: '99' } });
  await item.saveAndClose();
  expect(item.problem.get()).toMatch(/en fazla/);
  await counted;
  await document.leave();
});

test('a withholding rate that was just typed stands also after a look at another tab', async () => {
  jest.spyOn(zxcommon, 'getAuth').mockReturnValue(true);
  const data = there.find('scf_fatura', 'turu', '1');
  const { document } = await open({ mod: 'Modify', data, parameters: { sifType: 'FAT', sifTur: '1' } });
  const form = document.form!;
  form.setWhileTyping('stopajyuzde', '10');
  const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms));
  jest
    .spyOn(webservice, 'call')
    .mockImplementation((method, args) => wait(100).then(() => there.send(method, args)));
  form.leaveField('stopajyuzde');
  // The rate is on its way, and its answer still out.
  await wait(20);
  form.emit('tab:Stopaj');
  await form.waitForRules();
  await document.session.waitForCalls();
  expect(Number(document.session.document!.stopajyuzde)).toBe(10);
  await document.leave();
});

test('a withholding rate that was typed before the usual one is agreed to doesn’t go out after it', async () => {
  jest.spyOn(zxcommon, 'getAuth').mockReturnValue(true);
  const { document, ask } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '1' } });
  const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms));
  jest
    .spyOn(webservice, 'call')
    .mockImplementation((method, args) => wait(50).then(() => there.send(method, args)));
  ask.mockImplementation(() => wait(150).then(() => 'Tamam'));
  const form = document.form!;
  form.emit('tab:Stopaj');
  form.setWhileTyping('stopajyuzde', '10');
  form.leaveField('stopajyuzde');
  await wait(600);
  const sent = jest.mocked(webservice.call).mock.calls.flatMap(([method, args]) => {
    const { veri_key, deger, params } = args as Row;
    return method === 'tsifm_degistir' && veri_key === 'stopajyuzde' ? [[Number(deger), params]] : [];
  });
  expect(sent.slice(0, 3)).toEqual([
    [0, {}],
    [10, {}],
    [0, { stopaj_uygula: true }],
  ]);
  await document.leave();
});

test('while the server adds up, no older total stands where it is read out', async () => {
  jest.spyOn(zxcommon, 'getAuth').mockReturnValue(true);
  const { document } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { session } = document;
  const after = async (work: Promise<unknown>) => {
    await work;
    await new Promise(setImmediate);
    const { net, aratoplam } = document.form!.values;
    return [net, aratoplam].map(value => value && Number(value));
  };
  const scan = () => session.scanCodes('multi_barcode', [{ no: '2000042000011', miktar: '1' }]);
  await scan();
  const one = await after(session.refreshTotals());
  expect(one).toEqual([expect.any(Number), expect.any(Number)]);
  expect(await after(scan())).toEqual([null, null]);
  expect(await after(session.refreshTotals())).toEqual(one.map(value => 2 * value));
  await document.leave();
});

/** As its field does it with the record of a typed code. */
function isFound(form: FormModel, account: Row): void {
  form.setWhileTyping('_key_scf_carikart', account);
  form.leaveField('_key_scf_carikart', account);
}

test('goods that are scanned while their buyer is looked up come behind him, with his sales person', async () => {
  const { document } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const form = document.form!;
  const account = there.find('scf_carikart', 'carikartkodu', '120.003');
  let found = () => {};
  form.setPendingLookup('_key_scf_carikart', { text: '120.003', over: undefined });
  const search = new Promise<void>(go => (found = go));
  void trackLookup(search.then(() => isFound(form, account)));
  document.scanQueue.add('multi_barcode', { no: '2000042000011', miktar: '1' });
  await new Promise(setImmediate);
  found();
  await document.scanQueue.waitUntilSent();
  const [line] = document.session.lines;
  expect(line!._key_scf_satiselemani).toMatchObject({ _key: account._key_scf_satiselemani });
  await document.leave();
});

test('a currency is chosen also where it stands already, if that of the customer is still to come', async () => {
  const { document } = await open({ mod: 'New', parameters: { sifType: 'SIP', sifTur: '2' } });
  const form = document.form!;
  const account = there.find('scf_carikart', 'carikartkodu', '120.007');
  const lira = keyOf(document.session.document!._key_sis_doviz);
  expect(keyOf(account._key_sis_doviz)).not.toBe(lira);
  form.setPendingLookup('_key_scf_carikart', { text: '120.007', over: undefined });
  void trackLookup(new Promise(setImmediate).then(() => isFound(form, account)));
  form.setAsUser('_key_sis_doviz', lira);
  await waitForRunningLookups();
  await form.waitForRules();
  const { _key_sis_doviz, _key_scf_carikart } = document.session.document!;
  expect([keyOf(_key_sis_doviz), _key_scf_carikart?.carikartkodu]).toEqual([lira, '120.007']);
  await document.leave();
});

test('who corrects the goods of a line chooses among their units, not those of the goods before', async () => {
  const { document } = await open({ mod: 'New', parameters: { sifType: 'SIP', sifTur: '2' } });
  document.scanQueue.add('multi_barcode', { no: '2100042000049', miktar: '1' });
  await document.scanQueue.waitUntilSent();
  const { form } = createLineEditor('b', document, document.session.state.lineIds[0]!, {});
  const units = () =>
    form.observableField('scf_siparis_kalemi._key_scf_kalem_birimleri').get().field
      .widgetinit as unknown as Row[];
  const before = units();
  expect(before).toHaveLength(2);
  const other = there.find('scf_stokkart', 'stokkartkodu', 'KRT-008');
  form.setPendingLookup('_key_kalemturu', { text: 'KRT-008', over: undefined });
  expect(units()).toEqual([]);
  form.setAsUser('_key_kalemturu', other, other);
  expect(units()).toEqual([]);
  await form.waitForRules();
  expect(units()).toHaveLength(2);
  expect(units()).not.toEqual(before);
  await document.leave();
});

test('addresses and orders are offered of the customer who has just been typed in, goods of the warehouse just chosen', async () => {
  const { document } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const form = document.form!;
  const pick = jest.spyOn(document.app, 'openScreen').mockResolvedValue(undefined);
  const account = there.find('scf_carikart', 'carikartkodu', '120.003');
  form.setPendingLookup('_key_scf_carikart', { text: '120.003', over: undefined });
  void trackLookup(new Promise(setImmediate).then(() => isFound(form, account)));
  await waitForRunningLookups();
  // The server hasn't heard of him yet.
  const { filter } = form.observableField('scf_fatura._key_scf_carikart_adresleri').get().field;
  expect(filter).toEqual([{ field: 'carikartkodu', operator: '=', value: '120.003' }]);
  await runDocumentAction(document, 'siparisfisi');
  const { filterScreenParameter } = pick.mock.calls[0]![1] as Row;
  expect(filterScreenParameter).toContainEqual({ field: '__carikodu', operator: '=', value: '120.003' });

  const { _key: van } = there.find('sis_depo', 'depoadi', 'Mağaza');
  form.setAsUser('_key_sis_depo_source', van);
  await selectProducts(document);
  expect(pick).toHaveBeenCalledWith('Scf2300', expect.objectContaining({ key_sis_depo: van }));
  await document.leave();
});

test('what is printed after the save is this invoice, also where a colleague was faster with its number', async () => {
  jest.spyOn(zxcommon, 'getAuth').mockReturnValue(true);
  const { document, ask } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { session } = document;
  document.form!.setAsForm('fisno', 'FT000777');
  document.form!.setAsForm('belgeno2', 'YLD2026000000777');
  await document.form!.waitForRules();
  await session.scanCodes('multi_barcode', [{ no: '2000042000011', miktar: '1' }]);
  const theirs = there.another();
  const [sold] = there.result('scf_fatura_listele', {
    filters: [{ field: 'turu', operator: '=', value: '3' }],
  });
  const copy = { key: sold._key, sifType: 'FAT', sifTur: '3', copy_mode: true };
  const tsifm_key = resultOf<Row>(theirs('tsifm_getir', copy))!._key;
  theirs('tsifm_degistir', { tsifm_key, veri_key: 'belgeno2', deger: 'YLD2026000000777' });
  theirs('tsifm_islem', { tsifm_key, islem_tipi: 'tsifm_save' });

  const answers = ['Hızlı Yazdır', 'Vazgeç'];
  ask.mockImplementation(async title => (title.startsWith('Rapor') ? answers.shift() : 'Tamam'));
  await document.save();
  const [mine] = there.result('scf_fatura_listele', { sorts: [{ field: '_key', sorttype: 'DESC' }] });
  const printed = jest
    .mocked(webservice.call)
    .mock.calls.flatMap(([method, args]) => (method === 'efa_fatura_goruntule' ? [args?.params] : []));
  expect(mine.belgeno2).not.toBe('YLD2026000000777');
  expect(printed).toMatchObject([{ faturano: mine.belgeno2 }]);
});

test('a number that the document has drawn for itself stands in it also when the first answer was lost', async () => {
  const { document } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  there.fault({ kind: 'html', method: 'tsifm_degistir' });
  document.form!.setAsForm('fisno', 'FT000777');
  await document.form!.waitForRules();
  expect(document.session.document!.fisno).toBe('FT000777');
  await document.leave();
});

test('what the network has sent twice is taken back once, also when the document is built up again meanwhile', async () => {
  const { document, ask } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { session } = document;
  let correct = (_: string) => {};
  const asked = new Promise<string>(answer => (correct = answer));
  ask.mockImplementation(async (_, text) => (/1 gönderildi, 2 eklendi/.test(text) ? asked : 'Devam Et'));
  const quantity = () => session.lines.map(({ miktar }) => Number(miktar));
  there.fault({ kind: 'closed', method: 'tsifm_barkod_islem' });
  await session.scanCodes('multi_barcode', [{ no: '2000042000011', miktar: '1' }]);
  expect(quantity()).toEqual([2]);
  there.fault({ kind: 'lost', method: 'tsifm_degistir' });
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
  const { document, ask } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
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
  there.fault({ kind: 'cut', method: 'tsifm_kalem_degistir' });
  for (const amount of ['4', '3']) scanQueue.correctQuantity(scanQueue.lastScan!, amount);
  expect(await quantity()).toEqual([8]);

  // What the network has doubled goes, too.
  ask.mockResolvedValue('Düzelt');
  there.fault({ kind: 'closed', method: 'tsifm_barkod_islem' });
  there.fault({ kind: 'silent', method: 'tsifm_kalem_degistir' });
  scanQueue.add('multi_barcode', code('2')[0]!);
  expect(await quantity()).toEqual([10]);
  ask.mockResolvedValue('Tamam');
  await document.leave();
});

test.each<[string, string[], string, number]>([
  ['comes to the sum of both', ['2', '3'], 'Defter Çizgili 60 Yaprak: 3 → 6', 6],
  ['is only his if the other one takes his own out again', [], 'Defter Çizgili 60 Yaprak: 0 → 3', 3],
])('what two people add of the same goods to one slip %s', async (_, typed, change, sum) => {
  const { props, colleague } = storedOrder();
  const { document, ask } = await open(props);
  const { session } = document;
  const rows = [{ no: '2000042000011', miktar: '1' }];
  await session.scanCodes('multi_barcode', rows);
  const id = session.state.lineIds.at(-1)!;
  for (const many of typed) await session.changeLine(id, 'miktar', many);
  if (!typed.length) await session.deleteLine(id);

  there.later();
  const codes = { islem_tipi: 'multi_barcode', barkod_seri_bilgisi: [{ ...rows[0], miktar: '3' }] };
  colleague([['tsifm_barkod_islem', { kalem_index: null, params: {}, ...codes }]]);

  ask.mockImplementation(async title => (title === 'Uyarı!' ? 'Devam Et' : 'Tamam'));
  await document.save();
  expect(ask.mock.calls.find(([title]) => title === 'Uyarı!')![1]).toContain(change);
  expect(Number(session.lines.at(-1)!.miktar)).toBe(sum);
});

test('a line that is tapped after the phone has slept, its login gone, opens without an error and can be kept', async () => {
  const { document } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  await document.session.scanCodes('multi_barcode', [{ no: '2000042000011', miktar: '1' }]);
  const item = createLineEditor('line', document, document.session.state.lineIds[0]!, {});
  there.fault({ kind: 'lost', method: 'tsifm_kalem_islem' });
  await item.openForEditing();
  expect(item.problem.get()).toBe('');
  await item.saveAndClose();
  expect(navigation.pop).toHaveBeenCalledWith('line');
  await document.leave();
});

test('a quantity that was typed into its line is corrected from there: 36 and once more 36 are 36', async () => {
  const { document } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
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

test('a quantity that is typed for goods that bring others along is theirs, not that of what came with them', async () => {
  const { document, ask } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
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

test('a quantity that is typed for a size or a lot is its own, whatever else stands in its line', async () => {
  const { document } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { session, scanQueue } = document;
  const [cheese, shirt] = ['OZL-LOT', 'OZL-VARYANT'].map(code =>
    there.find('scf_stokkart', 'stokkartkodu', code),
  ) as [Row, Row];
  const { numarasi } = there.find('scf_serilot', '_key_kalemturu', cheese._key);
  const [small, large] = there.result('scf_stokkart_getir', { key: shirt._key }).m_varyantlar;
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

test('whoever is quicker than the server has typed ten cheeses, and six of their lot', async () => {
  const { document, ask } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  // Another lot of a line that is full makes it larger.
  ask.mockImplementation(async title => (title === 'Lot' ? 'Ekle' : 'Tamam'));
  const { session, scanQueue } = document;
  const { barkodu } = there.find('scf_stokkart', 'stokkartkodu', 'OZL-LOT');
  const read = (kind: CodeKind, code: Row, typed?: string) => {
    scanQueue.add(kind, code);
    if (!typed) return;
    expect(scanQueue.acceptsQuantity).toBe(true);
    scanQueue.typeQuantity(typed);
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
  const { document } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { barkodu } = there.find('scf_stokkart', 'stokkartkodu', 'OZL-LOT');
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

test('sizes are as they were entered when their document was built up again', async () => {
  const { document } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { session } = document;
  const shirt = there.find('scf_stokkart', 'stokkartkodu', 'OZL-VARYANT');
  const sizes: Row[] = there.result('scf_stokkart_getir', { key: shirt._key }).m_varyantlar.slice(0, 2);
  await document.addSelectedRows([
    { ...shirt, m_varyantlar: sizes.map(({ _key }) => ({ _key, miktar: 1 })) },
  ]);
  const edit = session.editLine(session.state.lineIds[0]!);
  const name = detailName(session.lines[0]!.m_varyantlar[1]!);
  await edit.changeDetail({ list: 'm_varyantlar', name, value: { miktar: '5' } });
  await edit.commit();
  there.fault({ kind: 'lost', method: 'tsifm_degistir' });
  await session.changeHeader('aciklama', 'Acele');
  await document.context.ensureSession();
  expect(session.lines[0]!.m_varyantlar.map(({ miktar }: Row) => Number(miktar))).toEqual([1, 5]);
  await document.leave();
});

test('a serial that the browser has sent twice is in once, and not called refused', async () => {
  const { document } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  for (const { numarasi } of there.result('scf_serilot_listele', { limit: 2 })) {
    there.fault({ kind: 'closed', method: 'tsifm_barkod_islem' });
    document.scanQueue.add('multi_serial', { no: numarasi, miktar: '1', turu: 'S' });
    await document.scanQueue.waitUntilSent();
  }
  expect(document.scanQueue.failedCodes).toEqual([]);
  expect(document.session.lines.map(({ miktar }) => Number(miktar))).toEqual([2]);
  await document.leave();
});

test('what can’t be brought back because its field was taken out of the form is called as it was there', async () => {
  const props = { mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } } as const;
  const { document } = await open(props);
  const result = structuredClone(document.pages);
  for (const page of result)
    page.alanlar = page.alanlar.filter(({ fieldname }) => !fieldname.endsWith('.aciklama'));
  await document.session.changeHeader('aciklama', 'Acele');
  await device(document);
  there.fault({ kind: 'refused', about: 'Acele' });
  const { document: again, ask } = await open(props, { sis_dinamik_ekran_getir: result });
  expect(ask.mock.calls.at(-1)![1]).toContain('Getirilemeyen alanlar: Açıklama');
  await again.leave();
});

test('a number that its field couldn’t take isn’t entered by itself after the app was killed: it is named', async () => {
  const props = { mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } } as const;
  const { document } = await open(props);
  await document.session.changeHeader('aciklama', 'Acele');
  document.form!.setWhileTyping('aciklama', '2000');
  document.form!.setInvalidReason('aciklama', 'En fazla 480,00');
  await device(document);
  const { document: again } = await open(props);
  await again.waitForEntries();
  expect(again.session.document!.aciklama).toBe('Acele');
  expect(jest.mocked(appServices.showMessage).mock.calls.flat(2)).toContain(
    'Açıklama 2 000: En fazla 480,00',
  );
  await again.leave();
});

test('codes that are read while somebody is asked about a document that was built up again outlive the app', async () => {
  const props = { mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } } as const;
  const { document, ask } = await open(props);
  const { session } = document;
  let isAsked = () => {};
  const asked = new Promise<void>(now => (isAsked = now));
  ask.mockImplementation(async (_, text) => {
    if (!text.startsWith('Belge yeniden')) return 'Doğru';
    isAsked();
    return new Promise<never>(() => {});
  });
  there.fault({ kind: 'closed', method: 'tsifm_barkod_islem' });
  await session.scanCodes('multi_barcode', [{ no: '2000042000011', miktar: '1' }]);
  await kept(true);
  there.fault({ kind: 'lost', method: 'tsifm_degistir' });
  await session.changeHeader('aciklama', 'Acele');
  await asked;
  const written = () => new Promise(resolve => setTimeout(resolve, 300));
  await written();
  document.scanQueue.add('multi_barcode', { no: '2000042000028', miktar: '1' });
  await written();

  const { document: again } = await open(props);
  await again.scanQueue.waitUntilSent();
  expect(again.session.lines).toHaveLength(2);
  await again.leave();
});

test('orders that are still on their way into a document belong to it when it is saved', async () => {
  there.reset();
  const { document, ask } = await open({ mod: 'New', parameters: { sifType: 'TSL', sifTur: '2' } });
  ask.mockResolvedValue('Vazgeç');
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args) => {
    if (method === 'tsifm_fis_aktar') await new Promise(resolve => setTimeout(resolve, 50));
    return there.send(method, args);
  });
  for (const [fisno, total] of [
    ['SP000030', '1 970,00'],
    ['SP000031', '3 940,00'],
  ]) {
    jest.spyOn(appServices, 'openScreen').mockResolvedValue([there.find('scf_siparis', 'fisno', fisno)]);
    const taken = runDocumentAction(document, 'siparisfisi');
    await document.save();
    expect(ask.mock.calls.at(-1)![1]).toContain(`Genel Toplam: ${total}`);
    await taken;
  }
  ask.mockResolvedValue('Tamam');
  await document.leave();
});

test('goods that come into a document are a change, so what kept it from being saved is no longer the last word', async () => {
  const { document } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { editCount } = document.form!;
  const before = editCount.get();
  document.scanQueue.add('multi_barcode', { no: '2000042000028', miktar: '1' });
  await document.scanQueue.waitUntilSent();
  expect(editCount.get()).not.toBe(before);
  await document.leave();
});

test.each([
  ['cancelled', { iptal: 'X' }],
  ['booked', { muhasebelesme: 'M' }],
])('an invoice that a colleague has %s meanwhile stays as it is', async (_, state) => {
  const filters = Object.entries({ turu: '3', iptal: '-', muhasebelesme: '-', kilitli: 'f' }).map(
    ([field, value]) => ({ field, operator: '=', value }),
  );
  const [data] = there.result('scf_fatura_listele', { filters });
  const now = () => there.find('scf_fatura', '_key', data._key);
  const { document } = await open({ mod: 'Modify', data, parameters: { sifType: 'FAT', sifTur: '3' } });
  await document.session.changeHeader('aciklama', 'Sonradan');
  there.colleague('scf_fatura_guncelle', { kart: { _key: data._key, ...state } });
  expect(now()).toMatchObject(state);
  await document.save();
  expect(document.problem.get()).toMatch(/./);
  expect(now().aciklama).not.toBe('Sonradan');
  await document.leave();
});

describe('who goes on before answers come: what was done first is applied first, and what was typed last stands', () => {
  const CODES = ['2000042000011', '2000042000028'];
  const customer = (code: string) => there.find('scf_carikart', 'carikartkodu', code);
  async function slowly(account = {}, other = {}, returned?: string) {
    jest.spyOn(zxcommon, 'getAuth').mockReturnValue(true);
    there.reset();
    for (const [code, own] of Object.entries({ '120.003': account, '120.004': other }))
      there.colleague('scf_carikart_guncelle', { kart: { _key: customer(code)._key, ...own } });
    const parameters = returned ? { sifType: 'FAT', sifTur: returned } : { sifType: 'SIP', sifTur: '2' };
    const { document, ask } = await open({ mod: 'New', parameters });
    let ms = 30;
    jest.spyOn(webservice, 'call').mockImplementation(async (method, args) => {
      if (ms) await new Promise(resolve => setTimeout(resolve, ms));
      return there.send(method, args);
    });
    const choose = (code: string) => {
      const row = customer(code);
      document.form!.setAsUser('_key_scf_carikart', row, row);
    };
    const scan = (no: string) => document.scanQueue.add('multi_barcode', { no, miktar: '1' });
    const done = async () => {
      await document.form!.waitForRules();
      await document.scanQueue.waitUntilSent();
      await document.session.waitForCalls();
    };
    const leave = async () => {
      ms = 0;
      await document.leave();
    };
    return { document, ask, choose, scan, done, leave };
  }

  test('goods get the discount of the customer who was chosen when they were scanned', async () => {
    const { document, choose, scan, done, leave } = await slowly({ indirimorani: '10' });
    choose('120.003');
    for (const code of CODES) scan(code);
    choose('120.004');
    scan('2000042000035');
    await done();
    expect(document.session.lines.map(line => Number(line.indirim2))).toEqual([10, 10, 0]);
    await leave();
  });

  const plan = (kodu: string) => ({ _key_scf_odeme_plani: there.find('scf_odeme_plani', 'kodu', kodu)._key });
  const PRICES = expect.stringContaining('Ödeme Planına tanımlanmış fiyatlar getirilsin mi?');

  test('a price stands that was typed while the question about the prices of the customer’s plan was still coming', async () => {
    const { document, ask, choose, scan, done, leave } = await slowly(plan('05'));
    for (const code of CODES) scan(code);
    await done();
    const before = document.session.lines.map(line => Number(line.birimfiyati));
    choose('120.003');
    const { form } = createLineEditor('b', document, document.session.state.lineIds[0]!, {});
    form.setWhileTyping('birimfiyati', '25');
    form.leaveField('birimfiyati');
    await form.waitForRules();
    await done();
    expect(ask).toHaveBeenCalledWith(expect.anything(), PRICES, expect.anything(), expect.anything());
    const [typed, other] = document.session.lines.map(line => Number(line.birimfiyati));
    expect(typed).toBe(25);
    expect(other).not.toBe(before[1]);
    await leave();
  });

  test('nobody is asked about the plan of a customer whom he has corrected since', async () => {
    const { document, ask, choose, scan, done, leave } = await slowly(plan('05'), plan('01'));
    scan(CODES[0]!);
    await done();
    choose('120.003');
    choose('120.004');
    await done();
    expect(ask).not.toHaveBeenCalled();
    expect(document.session.document!._key_scf_carikart?.carikartkodu).toBe('120.004');
    await leave();
  });

  test('a choice stands that was looked at, or chosen once more, before its answer came: goods left from the warehouse before it', async () => {
    const { document, ask, scan, done, leave } = await slowly();
    scan(CODES[0]!);
    await done();
    const form = document.form!;
    const depot = (at: number) => there.result('sis_depo_listele')[at]._key;
    const { _key_scf_odeme_plani: chosen } = plan('05');
    for (const at of [1, 0]) {
      form.setAsUser('_key_sis_depo_source', depot(at));
      await new Promise(setImmediate);
      form.setAsUser('_key_sis_depo_source', depot(at));
      await done();
      expect(document.session.lines[0]!._key_sis_depo_source).toMatchObject({ _key: depot(at) });
    }
    form.setAsUser('aciklama', 'Salı');
    form.setAsUser('_key_scf_odeme_plani', chosen, {});
    form.setPendingLookup('_key_scf_odeme_plani', { text: '0', over: chosen });
    await document.session.waitForCalls();
    form.setPendingLookup('_key_scf_odeme_plani');
    await done();
    expect(ask).toHaveBeenLastCalledWith(expect.anything(), PRICES, expect.anything(), expect.anything());
    expect(document.session.document!._key_scf_odeme_plani).toMatchObject({ _key: chosen });
    await leave();
  });

  test('who has left is asked nothing about the lines', async () => {
    const { document, ask, scan, done } = await slowly();
    scan(CODES[0]!);
    await done();
    const [person] = there.result('scf_satiselemani_listele');
    document.form!.setAsUser('aciklama', 'Salı');
    document.form!.setAsUser('_key_scf_satiselemani', person, person);
    await document.leave();
    await document.session.waitForCalls();
    expect(ask).toHaveBeenCalledTimes(1);
  });

  test('neither a number that is being drawn nor a note holds anybody up', async () => {
    const { document, scan, done, leave } = await slowly();
    let draw = () => {};
    void trackLookup(new Promise<void>(drawn => (draw = drawn)), Number.POSITIVE_INFINITY);
    scan(CODES[0]!);
    await document.scanQueue.waitUntilSent();
    for (const code of [...CODES, ...CODES]) scan(code);
    document.form!.setAsUser('aciklama', 'Salı');
    const { form } = createLineEditor('b', document, document.session.state.lineIds[0]!, {});
    form.setAsUser('birimfiyati', '25');
    await form.waitForRules();
    expect(Number(document.session.lines[0]!.birimfiyati)).toBe(25);
    expect(document.scanQueue.codes.get().length).toBeGreaterThan(1);
    draw();
    await done();
    await leave();
  });

  test('a price that was typed after a customer comes after him again when the app was closed over the question about his prices', async () => {
    const { document, ask, choose, scan, done } = await slowly(plan('05'));
    for (const code of CODES) scan(code);
    await done();
    const asked = new Promise<void>(isAsked => {
      ask.mockImplementation(() => {
        isAsked();
        return new Promise<never>(() => {});
      });
    });
    choose('120.003');
    jest.spyOn(navigation, 'isOpen').mockReturnValue(true);
    const { form } = createLineEditor('b', document, document.session.state.lineIds[0]!, {});
    form.setAsUser('birimfiyati', '25');
    await asked;
    await new Promise(resolve => setTimeout(resolve, 300));

    const { document: again } = await open({ mod: 'New', parameters: { sifType: 'SIP', sifTur: '2' } });
    await again.form!.waitForRules();
    await again.changeQueue.waitForOlder(Number.POSITIVE_INFINITY);
    expect(appServices.askUser).toHaveBeenCalledWith(
      expect.anything(),
      PRICES,
      expect.anything(),
      expect.anything(),
    );
    expect(Number(again.session.lines[0]!.birimfiyati)).toBe(25);
    await again.leave();
  });

  test.each([
    ['hasn’t even been begun', 0],
    ['knows it', 200],
  ])(
    'a charge that was being typed when the app was closed is there again, also if the server %s',
    async (_, ms) => {
      const { document } = await slowly();
      jest.spyOn(navigation, 'isOpen').mockReturnValue(true);
      const answer = jest.mocked(webservice.call).getMockImplementation()!;
      const silent = () => jest.mocked(webservice.call).mockReturnValue(new Promise(() => {}));
      if (!ms) silent();
      const item = createFooterEditor({ componentId: 'b', document });
      void item.openForEditing();
      await new Promise(resolve => setTimeout(resolve, ms));
      silent();
      item.form.setAsUser('kalemturu', 'MSRF');
      item.form.setAsUser('oran', '50');
      await new Promise(resolve => setTimeout(resolve, 300));

      jest.mocked(webservice.call).mockImplementation(answer);
      const { document: again } = await open({ mod: 'New', parameters: { sifType: 'SIP', sifTur: '2' } });
      await again.changeQueue.waitForOlder(Number.POSITIVE_INFINITY);
      expect(again.session.footers).toMatchObject([
        { kalemturu: 'MSRF', oran: expect.stringMatching(/^50/) },
      ]);
      await again.leave();
    },
  );

  test('goods that were picked are said to be coming while they wait for the customer before them', async () => {
    const { document, done, leave } = await slowly();
    let find = () => {};
    void trackLookup(new Promise<void>(found => (find = found)));
    const [card] = there.result('scf_stokkart_listele', { limit: 1 });
    void document.addSelectedRows([{ ...card, selectedMiktar: '2' }]);
    await infoPanel.state.until(({ msg }) => msg === 'Satırlar ekleniyor ...');
    expect(document.session.lines).toHaveLength(0);
    find();
    await document.session.observableState.until(({ lineIds }) => lineIds.length === 1);
    await done();
    expect(infoPanel.msg).toBe('');
    await leave();
  });

  test('a price stands that is typed into goods which go back while their sold price is still on its way', async () => {
    const { document, done, leave } = await slowly({}, {}, '8');
    const quick = jest.mocked(webservice.call).getMockImplementation()!;
    // Not every server takes the price over with the line.
    jest.mocked(webservice.call).mockImplementation((method, args) => {
      const lines: Row[] = (args as Row)?.mlzm_hizmet_list;
      return quick(
        method,
        lines ? { ...args, mlzm_hizmet_list: lines.map(({ birimfiyati, ...line }) => line) } : args,
      );
    });
    const sold = there
      .result('scf_fatura_listele_ayrintili')
      .find((row: any) => row.turu === '3' && Number(row.iadekalanmiktar) > 0);
    jest
      .spyOn(appServices, 'openScreen')
      .mockResolvedValue([{ ...sold, selectedBirim: 'satir', selectedMiktar: '1' }]);
    await document.session.changeHeader('_key_scf_carikart', sold._key_scf_carikart);
    const taken = document.returns.selectLines();
    await document.session.observableState.until(({ lineIds }) => lineIds.length > 0);
    const { form } = createLineEditor('b', document, document.session.state.lineIds[0]!, {});
    form.setAsUser('birimfiyati', '25');
    await taken;
    await form.waitForRules();
    await done();
    expect(Number(document.session.lines[0]!.birimfiyati)).toBe(25);
    await leave();
  });

  test('a code that comes back into the front of the queue waits for the customer, and he for none behind it', async () => {
    const { document, choose, scan, done, leave } = await slowly({ indirimorani: '10' });
    for (const code of CODES) scan(code);
    await new Promise(setImmediate);
    choose('120.003');
    const entry = { no: '2000042000035', miktar: '1' };
    document.scanQueue.restore([{ kind: 'multi_barcode', entry, state: 'waiting' }]);
    await done();
    expect(document.session.lines.map(line => Number(line.indirim2))).toEqual([0, 10, 10]);
    await leave();
  });

  test('a code that is sent again while the customer is looked up keeps nobody waiting for the other', async () => {
    const { document, scan, done, leave } = await slowly({ indirimorani: '10' });
    const form = document.form!;
    const entry = { no: CODES[0]!, miktar: '1' };
    document.scanQueue.restore([{ kind: 'multi_barcode', entry, state: 'failed' }]);
    let found = () => {};
    form.setPendingLookup('_key_scf_carikart', { text: '120.003', over: undefined });
    void trackLookup(new Promise<void>(go => (found = go)).then(() => isFound(form, customer('120.003'))));
    scan(CODES[1]!);
    await new Promise(setImmediate);
    document.scanQueue.retryAll();
    found();
    await done();
    expect(document.session.lines.map(line => Number(line.indirim2))).toEqual([10, 10]);
    await leave();
  });

  test('goods that were just scanned for the customer who was just entered earn their promotion', async () => {
    const { document, choose, leave } = await slowly();
    const say = jest.spyOn(appServices, 'showMessage');
    const { promotions } = document.overview;
    choose('120.004');
    document.scanQueue.add('multi_barcode', { no: CODES[0]!, miktar: '12' });
    void runDocumentAction(document, 'promosyonuygula');
    await promotions.until(found => found.length > 0);
    expect(say).not.toHaveBeenCalledWith('Uygun promosyon yok.', 'Info');
    await leave();
  });

  test('an order that is still on its way in stays its own customer’s', async () => {
    jest.replaceProperty(data, 'parameters', { '32767.scf.irsaliye.siparis.carikilitleme': 'E' });
    const { document } = await open({ mod: 'New', parameters: { sifType: 'IRS', sifTur: '3' } });
    jest.spyOn(webservice, 'call').mockImplementation(async (method, args) => {
      await new Promise(resolve => setTimeout(resolve, 30));
      return there.send(method, args);
    });
    const form = document.form!;
    const choose = (code: string) => form.setAsUser('_key_scf_carikart', customer(code), customer(code));
    choose('120.001');
    await form.waitForRules();
    jest.spyOn(appServices, 'openScreen').mockResolvedValue([there.find('scf_siparis', 'fisno', 'SP000028')]);
    const taken = runDocumentAction(document, 'siparisfisi');
    await new Promise(resolve => setTimeout(resolve, 10));
    choose('120.004');
    await taken;
    await form.waitForRules();
    expect(document.session.lines.length).toBeGreaterThan(0);
    const ofOrder = { carikartkodu: '120.001' };
    expect([document.session.document, form.values]).toMatchObject(
      Array(2).fill({ _key_scf_carikart: ofOrder }),
    );
    await document.leave();
  });

  test('an order that is named right after another customer was entered doesn’t go to him', async () => {
    there.reset();
    const { document, ask } = await open({ mod: 'New', parameters: { sifType: 'IRS', sifTur: '3' } });
    ask.mockResolvedValue('Tamam');
    jest.spyOn(webservice, 'call').mockImplementation(async (method, args) => {
      await new Promise(resolve => setTimeout(resolve, 10));
      return there.send(method, args);
    });
    // It is of 120.001.
    jest.spyOn(appServices, 'askForText').mockResolvedValue('SP000028');
    document.form!.setPendingLookup('_key_scf_carikart', { text: '120.015', over: undefined });
    const found = trackLookup(
      new Promise(resolve => setTimeout(resolve, 30)).then(() =>
        isFound(document.form!, customer('120.015')),
      ),
    );
    await runDocumentAction(document, 'siparisbarkod');
    await found;
    expect(document.session.lines).toEqual([]);
    await document.leave();
  });

  test('what goes back is chosen among the goods of the account that was just entered, without a question', async () => {
    const { document, ask, choose, done, leave } = await slowly({}, {}, '8');
    ask.mockResolvedValue('Tamam');
    const open = jest
      .spyOn(appServices, 'openScreen')
      .mockImplementation(() => new Promise(done => setTimeout(done)));
    choose('120.003');
    await done();
    open.mockClear();
    ask.mockClear();
    choose('120.004');
    await document.returns.selectLines();
    await done();
    const offered = open.mock.calls.map(([, props]) => (props as Row).listFilter[0].value);
    expect(offered).toEqual([customer('120.004')._key]);
    expect(ask).not.toHaveBeenCalled();
    await leave();
  });

  test('while sizes are entered in place of the code that was read, no total has the goods twice', async () => {
    const { document, ask, scan, done, leave } = await slowly();
    ask.mockResolvedValue('Tamam');
    const shirt = there.find('scf_stokkart', 'stokkartkodu', 'OZL-VARYANT');
    const { m_varyantlar, m_birimler } = there.result('scf_stokkart_getir', { key: shirt._key });
    jest.spyOn(appServices, 'openScreen').mockResolvedValue([{ _key: m_varyantlar[0]._key, miktar: '2' }]);
    scan(CODES[0]!);
    await done();
    const { total } = document.overview;
    const seen = new Set([total.get()?.net]);
    total.watch(() => setImmediate(() => seen.add(total.get()?.net)));
    scan(m_birimler[0].m_barkodlar[0].barkod);
    await done();
    expect(seen.size).toBe(2);
    expect(Number(total.get()!.net)).toBe(Number(document.session.document!.net));
    await leave();
  });
});

test('whoever saves agrees to what is stored, also when the answer to a discount that he took back got lost', async () => {
  jest.spyOn(zxcommon, 'getAuth').mockReturnValue(true);
  const { document, ask } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { session } = document;
  await session.changeHeader('_key_scf_carikart', there.find('scf_carikart', 'carikartkodu', '120.003')._key);
  await session.changeHeader('fisno', 'FT-CUT');
  document.scanQueue.add('multi_barcode', { no: '2000042000011', miktar: '1' });
  await document.scanQueue.waitUntilSent();
  const discount = session.editFooter();
  await discount.openOnServer();
  await discount.change('oran', '50');
  await discount.commit();
  await session.rereadRecord();
  there.fault({ kind: 'cut', method: 'tsifm_alt_islem' });
  await deleteFooter(document.context, session.footers[0]!);
  await document.save();
  const { net } = there.find('scf_fatura', 'fisno', 'FT-CUT');
  const [, text] = ask.mock.calls.find(([title]) => title === 'Kaydet')!;
  expect(text).toContain(`Genel Toplam: ${formatNumber(net, 2)}`);
});

test('the discount that is tapped while one above it is being deleted is the one that changes', async () => {
  jest.spyOn(zxcommon, 'getAuth').mockReturnValue(true);
  const { document } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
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

test('before goods are moved to another warehouse the question says from where to where', async () => {
  const depolar = ['Merkez Depo', 'Mağaza'].map(name => there.find('sis_depo', 'depoadi', name) as Depo);
  jest.replaceProperty(data, 'subeler', [{ _key: 1, subeadi: 'Merkez', depolar }]);
  const { document, ask } = await open({ mod: 'New', parameters: { sifType: 'MAL', sifTur: '1' } });
  document.form!.setAsUser('_key_sis_depo_dest', depolar[1]!._key);
  document.scanQueue.add('multi_barcode', { no: '2000042000011', miktar: '1' });
  await document.save();
  const [, text] = ask.mock.calls.find(([title]) => title === 'Kaydet')!;
  expect(text).toContain('Merkez Depo → Mağaza');
});

test('whoever switches the stock information on sees it from the next code on, not only in the next document', async () => {
  const { document } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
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
  jest.spyOn(zxcommon, 'getAuth').mockReturnValue(true);
  const { document } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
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
  jest.spyOn(zxcommon, 'getAuth').mockReturnValue(true);
  const { document } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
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

/** A sale whose line wants serials; its user taps on it, and chooses their list. */
async function openTracked() {
  jest.spyOn(zxcommon, 'getAuth').mockReturnValue(true);
  const { document } = await open({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { barkodu } = there.find('scf_stokkart', 'stokkartkodu', 'OZL-SERI');
  document.scanQueue.add('multi_barcode', { no: barkodu, miktar: '1' });
  await document.scanQueue.waitUntilSent();
  jest.spyOn(layers, 'add').mockImplementation(({ render }) => {
    const { entries, onChoose } = (render() as any).props;
    onChoose(entries.find(({ key }: Row) => key === 'SeriListesi'));
    return 0;
  });
  return { document, list: jest.spyOn(navigation, 'openScreen').mockResolvedValue(undefined) };
}

test('serials that were chosen without a connection are still there, to be sent again', async () => {
  const { document, list } = await openTracked();
  list.mockClear().mockResolvedValueOnce([{ numarasi: 'BO20261001' }]);
  there.fault({ kind: 'silent', method: 'tsifm_barkod_islem' });
  await openLineOrSerials(document, document.session.state.lineIds[0]!);
  const [screen, { rows }] = list.mock.lastCall as [string, Row];
  expect([screen, rows.get()]).toEqual([
    'Scf2201TopluKalemEkle',
    [{ no: 'BO20261001', miktar: '1', turu: 'S' }],
  ]);
  await document.leave();
});

test('sizes that were being counted when the app was closed are there again, and come in', async () => {
  const parameters = { sifType: 'IRS', sifTur: '1' };
  const { _key, barkodu } = there.find('scf_stokkart', 'stokkartkodu', 'OZL-VARYANT');
  const [size] = there.result('scf_stokkart_getir', { key: _key }).m_varyantlar;
  const grid = jest.spyOn(appServices, 'openScreen').mockReturnValue(new Promise(() => {}));
  const opened = async () => {
    for (let turn = 0; turn < 100 && !grid.mock.calls.length; turn++) await new Promise(setImmediate);
    const [[screen, { counted }]] = grid.mock.calls as [[string, Row]];
    expect(screen).toBe('Scf2300Varyant');
    return counted;
  };
  const { document } = await open({ mod: 'New', parameters });
  document.scanQueue.add('multi_barcode', { no: barkodu, miktar: '1' });
  (await opened()).set({ 'S|red': '12' });
  await new Promise(resolve => setTimeout(resolve, 300));

  grid.mockClear().mockResolvedValue([{ _key: size._key, miktar: 12 }]);
  const { document: again } = await open({ mod: 'New', parameters });
  expect((await opened()).get()).toEqual({ 'S|red': '12' });
  await again.changeQueue.waitForOlder(Number.POSITIVE_INFINITY);
  expect(again.session.lines.map(({ miktar }) => Number(miktar))).toEqual([12]);
  await again.leave();
});

test('goods that were being picked in their list when the app was closed are there again, and come in once', async () => {
  const parameters = { sifType: 'FAT', sifTur: '3' };
  const row = { ...there.find('scf_stokkart', 'stokkartkodu', 'KRT-006'), selectedMiktar: '132' };
  const list = jest.spyOn(navigation, 'openScreen').mockReturnValue(new Promise(() => {}));
  const picking = async (): Promise<Observable<Row[]>> => {
    for (let turn = 0; turn < 100 && !list.mock.calls.length; turn++) await new Promise(setImmediate);
    const [[screen, { rows }]] = list.mock.calls as unknown as [[string, Row]];
    expect(screen).toBe('Scf2300');
    return rows;
  };
  const { document } = await open({ mod: 'New', parameters });
  void selectProducts(document);
  (await picking()).set([row]);
  await device(document);

  // Closed once more, over the answer to what was handed over.
  list.mockClear().mockResolvedValue([row]);
  const { document: again } = await open({ mod: 'New', parameters });
  const answer = new Promise<(outcome: CallOutcome) => void>(isSent =>
    jest
      .spyOn(webservice, 'call')
      .mockImplementation(async (method, args) =>
        method === 'tsifm_kalem_ekle' ? new Promise(isSent) : there.send(method, args),
      ),
  );
  expect((await picking()).get()).toMatchObject([{ stokkartkodu: 'KRT-006', selectedMiktar: '132' }]);
  const comes = await answer;
  again.form!.setWhileTyping('aciklama', 'Elden');
  await device(again);

  list.mockClear();
  const { document: last } = await open({ mod: 'New', parameters });
  expect([last.session.lines.map(({ miktar }) => Number(miktar)), list.mock.calls]).toEqual([[132], []]);
  comes({ state: 'refused', reply: { code: 202 }, reasons: [] });
  await last.leave();
});

test('serials are offered of the warehouse that has just been chosen', async () => {
  const { document, list } = await openTracked();
  const { _key: shop } = there.find('sis_depo', 'depoadi', 'Mağaza');
  document.form!.setAsUser('_key_sis_depo_source', shop);
  await openLineOrSerials(document, document.session.state.lineIds[0]!);
  const { listFilter } = list.mock.calls[0]![1] as Row;
  expect(listFilter).toContainEqual({ field: '_key_sis_depo', operator: '=', value: shop });
  await document.leave();
});

test('an invoice that is paid from a cash box doesn’t keep the box of another branch', async () => {
  const parameters = { sifType: 'FAT', sifTur: '3', isKasaFisi: true };
  const usual = data.ontanimli__key_scf_kasakart;
  const [main, coast] = ['K01', 'K02'].map(code => there.find('scf_kasakart', 'kasakartkodu', code));
  data.ontanimli__key_scf_kasakart = main!._key;
  const { document, ask } = await open({ mod: 'New', parameters });
  data.ontanimli__key_scf_kasakart = usual;
  const form = document.form!;
  const box = () => document.session.document!._key_scf_kasa?.kasakartkodu;
  const choose = async (name: string, value: unknown) => {
    form.setAsUser(name, value);
    await form.waitForRules();
  };
  await choose('_key_sis_sube_source', main!._key_sis_sube);
  expect(box()).toBe('K01');
  // Also where the line is cut in the middle of it.
  there.fault({ kind: 'silent', method: 'tsifm_degistir', about: '_key_scf_kasa' });
  await choose('_key_sis_sube_source', coast!._key_sis_sube);
  expect(box()).toBeUndefined();
  await choose('_key_scf_kasa', coast);
  await choose('_key_sis_sube_source', coast!._key_sis_sube);
  expect(box()).toBe('K02');
  document.scanQueue.add('multi_barcode', { no: '2000042000011', miktar: '1' });
  await document.save();
  expect(ask.mock.calls.find(([title]) => title === 'Kaydet')![1]).toContain(`Kasa: ${coast!.aciklama}`);
  await document.leave();
});

test('an order of last year whose answer was lost is read and shown in its own books', async () => {
  const props = { mod: 'New', parameters: { sifType: 'SIP', sifTur: '2' } } as const;
  const { donem_kodu } = data;
  data.donem_kodu = 2;
  data.datalogin.user_name = 'demo';
  const { document } = await open(props);
  await document.session.scanCodes('multi_barcode', [{ no: '2000042000011', miktar: '1' }]);
  await document.session.changeHeader('fisno', 'B-2026');
  there.fault({ kind: 'cut', method: 'tsifm_islem' });
  there.fault({ kind: 'silent', method: 'sis_sistem_zamani_getir' });
  await document.save();
  expect(document.unconfirmedSave.get()).toBeDefined();
  document.onScreenRemoved();

  data.donem_kodu = 3;
  const again = open(props);
  jest.spyOn(appServices, 'askUser').mockResolvedValue('Belgeyi Göster');
  const shown = jest.spyOn(appServices, 'openScreen').mockResolvedValue(undefined);
  jest.mocked(webservice.call).mockClear();
  await (await again).document.leave();
  const [, { data: found }]: any = shown.mock.calls[0];
  const reads = jest.mocked(webservice.call).mock.calls.filter(([, args]) => args?.key === found._key);
  expect(reads.map(([, args]) => args!.donem_kodu)).toEqual([2]);
  expect(shown.mock.calls[0]).toMatchObject(['Scf2201', { mod: 'View', donem_kodu: 2 }]);
  data.donem_kodu = donem_kodu;
});
