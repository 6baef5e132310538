import { data } from '@/core/data';
import { addDays, formatDay, today } from '@/core/days';
import { parseJson } from '@/core/json';
import { type Key, keyOf, sameKey } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { sumField, toBigOrZero } from '@/core/numbers';
import type { ServiceFormRow, ServiceStep } from '@/core/records/service';
import type { CallOutcome, ServerCall } from '@/core/webservice';
import { resultOf } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { scanTransport } from '@/framework/barcode/scanCalls';
import { BARCODE_MODE, createScanEntry, type ScanMode } from '@/framework/barcode/scanModes';
import { Draft } from '@/framework/drafts/draft';
import { createTestServices, lineScreen, type TestSetup } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import type { ListAction, ListContext } from '@/framework/list/types';
import { recordConfirmationTexts } from '@/framework/question/testing';
import { toCardRow } from '@/framework/session/cardRow';
import { LineEditor } from '@/framework/session/lineEditor';
import { storage } from '@/platform/storage';
import { toLookupResult as chosenOf, type LookupTarget } from '@/ui/lookup/lookup';
import { createErp } from '../../demo-server/erp.ts';
import { writeJson } from '../../demo-server/json.ts';
import { advanceClockByMinute } from '../../demo-server/testing.ts';
import { ACCOUNT, PARTS_WAREHOUSE, STEP } from './fields';
import {
  amountToCharge,
  PurchasedServiceLineForm,
  valuesFromInvoiceLine,
  WorkLineForm,
} from './form/lineForms';
import { announceFollowUps, lineFieldStates } from './form/MaterialLineScreen';
import { scanModes } from './form/MaterialTab';
import { reasonNotInTotal } from './form/NotInTotalNotice';
import { OpenServiceForm } from './form/openServiceForm';
import { changeToUserWarehouse } from './form/partsWarehouse';
import { computeTotals } from './form/summary';
import { addWork, changeStep, followForm } from './list/formChanges';
import { ServiceFormList } from './list/serviceFormList';
import { textToSign } from './serviceFormRow';
import { decideOnSignature } from './signature';
import { finishPendingSignatures, signSavedForm } from './signSavedForms';

// As in a browser: only there the network doubles anything.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  systemMayResend: true,
}));

/** 'cut': done, but the answer is lost. 'silent': nothing has arrived. 'twice': the network has sent it again. */
type Fault = 'cut' | 'silent' | 'offline' | 'refused' | 'twice' | null;
const PNG = 'iVBORw0KGgo=';
// Late timers don't keep the test running.
const { setTimeout: later } = globalThis;
jest.spyOn(globalThis, 'setTimeout').mockImplementation((...args) => later(...args).unref());
// The server names this user as the one who has stored a record.
data.datalogin = { ...data.datalogin, user_name: 'demo' };
beforeEach(async () => {
  data.session_id = 'in';
  // Another company has other forms under the same keys.
  for (const name of await storage.keys()) await storage.remove(name);
});

function createTestServer(faults: Record<string, Fault[]> = {}) {
  const server = createErp();
  // Another company has other records under the same keys.
  data.loginNumber++;
  const session_id = server.answerCall('login', { username: 'demo', password: 'demo' }).msg;
  const calls: string[] = [];
  const answer = (method: string, args: Values): CallOutcome => {
    const fault = [args.islem_tipi, args.veri_key, method].map(name => faults[name]?.shift()).find(Boolean);
    calls.push(args.islem_tipi ?? method);
    if (fault === 'silent') return { state: 'unknown' };
    if (fault === 'offline') return { state: 'unknown', unsent: true };
    if (fault === 'refused') return { state: 'refused', reply: { code: 202 }, reasons: ['Olmaz'] };
    const sent = parseJson(writeJson({ ...args, session_id, firma_kodu: 1, donem_kodu: 2 })) as Values;
    if (fault === 'twice') server.answerCall(method, sent);
    const reply: any = parseJson(writeJson(server.answerCall(method, sent)));
    if (fault === 'cut') return { state: 'unknown' };
    return Number(reply.code) === 200
      ? { state: 'done', reply }
      : { state: 'refused', reply, reasons: [String(reply.msg)] };
  };
  const rows = (table: string): any[] => {
    const outcome = answer(`${table}_listele`, { limit: 100 });
    return outcome.state === 'done' ? (outcome.reply.result as any[]) : [];
  };
  const stored = (row: Values): any => {
    const outcome = answer('shy_servisformu_getir', { key: row._key });
    return resultOf(outcome);
  };
  return { answer, calls, rows, stored, faults };
}
type TestServer = ReturnType<typeof createTestServer>;

const stepsIn = (shop: TestServer) => {
  const outcome = shop.answer('shy_servisformu_tipi_sureci_getir', {});
  return outcome.state === 'done' ? (outcome.reply.result as ServiceStep[]) : [];
};
const findStep = (shop: TestServer, row: Values, name: string) =>
  stepsIn(shop).find(
    one => one._key_shy_servisformu_tipi === row._key_shy_servisformu_tipi && one.aciklama === name,
  )!;

/** Opens a form of the demo company, with a customer who always signs. */
async function open(
  shop: TestServer,
  props: Values,
  answers: TestSetup['answers'] = {},
  defaults?: TestSetup['defaults'],
) {
  jest.spyOn(navigation, 'pop').mockReturnValue().mockClear();
  const world = createTestServices({ server: shop.answer, answers, defaults });
  const call: ServerCall = async (method, args = {}) => shop.answer(method, args);
  const sign = jest.fn(async (_about: string) => PNG);
  const service = new OpenServiceForm({ componentId: 'x', ...props }, () => ({}), world, call, sign);
  await service.load();
  const form = service.form!;
  const add = (tag: string, values: Values) => {
    form.lineList(tag).add({ values, names: Object.keys(values) });
    form.markAsChanged(tag);
  };
  return { service, form, world, sign, add, answers };
}

/** Opens a stored form, adds work done, and chooses a step that the customer has to sign. */
async function openFormToSign(faults: Record<string, Fault[]>, answers: TestSetup['answers'] = {}) {
  const shop = createTestServer(faults);
  const row = shop.rows('shy_servisformu').find(one => one.fisno === 'SRV000010');
  const opened = await open(shop, { mod: 'Modify', data: row }, answers);
  const solution = shop.rows('shy_soruncozumturu').find(one => one.turu === 'C');
  opened.add('m_yapilanislemler', { _key_shy_soruncozumturu: solution, aciklama: 'Conta yenilendi' });
  // The server's answers to header changes don't contain that line.
  opened.form.setAsUser('_key_shy_servisformu_tipi_sureci', findStep(shop, row, 'Müşteriye Teslim')._key);
  opened.form.setAsUser('ilgilikisi', 'Ayşe');
  await opened.form.waitForRules();
  return { ...opened, shop, row };
}
const countSignatures = (shop: TestServer) => shop.rows('shy_servisformu_imza').length;

test.each<[string, Record<string, Fault[]>]>([
  ['nothing goes wrong', {}],
  ['the signature gets no answer', { shy_servisformu_imza_ekle: ['cut'] }],
  ['the signature does not arrive, twice', { shy_servisformu_imza_ekle: ['silent', 'silent'] }],
  ['the save gets no answer', { shy_save: ['cut'] }],
])(
  'a form is signed once and stored once, with the lines that only the device has: %s',
  async (_, faults) => {
    const { service, sign, shop, row } = await openFormToSign(faults);
    for (let turn = 0; turn < 3 && !jest.mocked(navigation.pop).mock.calls.length; turn++)
      await service.save();
    expect(navigation.pop).toHaveBeenCalled();
    expect([sign.mock.calls.length, countSignatures(shop)]).toEqual([1, 1]);
    const now = shop.stored(row);
    expect(now.m_yapilanislemler.map((line: Values) => line.aciklama)).toEqual(['Conta yenilendi']);
    expect(now.m_sorunlar).toHaveLength(1);
    expect(now.ilgilikisi).toBe('Ayşe');
  },
);

test('the customer signs for the total that is stored, including material added last', async () => {
  const code = [{ no: '2000042000011', miktar: '2' }];
  const old = await openFormToSign({});
  await old.service.enterCodes('barkod', code);
  await old.service.save();
  const fresh = await saveNewForm({});
  for (const { shop, sign, fisno } of [
    { ...old, fisno: 'SRV000010' },
    { ...fresh, fisno: 'SRV000099' },
  ]) {
    const { cariunvan, nettutar } = shop.rows('shy_servisformu').find(one => one.fisno === fisno);
    expect(Number(nettutar)).toBeGreaterThan(0);
    expect(sign.mock.calls).toEqual([[textToSign({ fisno, cariunvan, nettutar })]]);
  }
});

test('the question before a save warns of a product scanned without its serial number', async () => {
  const shop = createTestServer();
  const { service } = await open(shop, { mod: 'New' });
  const { _key } = shop.rows('scf_stokkart').find(one => one.stokkartkodu === 'OZL-SERI');
  const { result } = (shop.answer('scf_stokkart_getir', { key: _key }) as any).reply;
  const no = result.m_birimler[0].m_barkodlar[0].barkod;
  await service.enterCodes('barkod', [{ no, miktar: '2' }]);
  await service.enterCodes('serilot', [{ no: 'BO20261001', miktar: '1' }]);
  expect((await recordConfirmationTexts(service)).filter(line => line.includes('eksik'))).toEqual([
    'Barkod Okuyucu: seri ya da lot numarası eksik',
  ]);
});

test('the question before a save says that the form’s new step closes it', async () => {
  const shop = createTestServer();
  const row = shop.rows('shy_servisformu').find(one => one.fisno === 'SRV000010');
  const { service, form } = await open(shop, { mod: 'Modify', data: row });
  const saysSo = async () => (await recordConfirmationTexts(service)).join().includes('Form kapanacak');
  expect(await saysSo()).toBe(false);
  form.setAsUser(STEP, findStep(shop, row, 'Kapandı')._key);
  await form.waitForRules();
  expect(await saysSo()).toBe(true);
});

test('work is charged by entering the number of its service', async () => {
  const { service } = await open(createTestServer(), { mod: 'New' });
  const mode = scanModes.find(one => typeof one === 'object' && one.label === 'Hizmet Numarası') as ScanMode;
  service.scanQueue.add(mode.codeKind, createScanEntry(mode, 'ELK', '1')!);
  await service.scanQueue.waitUntilSent();
  expect(service.session.lines.map(line => line._key_kalemturu.hizmetkartkodu)).toEqual(['ELK']);
});

test('a copied form leaves out the serial numbers of its source, and warns that they are missing', async () => {
  const shop = createTestServer();
  const data = shop.rows('shy_servisformu').find(row => row.fisno === 'SRV000010');
  const { service } = await open(shop, { mod: 'Modify', data });
  await service.enterCodes('serilot', [{ no: 'BO20261001', miktar: '1' }]);
  await service.save();
  const numbersIn = (row: Values) => shop.stored(row).m_malzemehizmet.at(-1).serikeysnumaralar;
  expect(numbersIn(data)).toBe('BO20261001');
  const copy = await open(shop, { mod: 'Modify', isDataCopy: true, data });
  expect(copy.service.hasUnsavedChanges).toBe(false);
  expect((await recordConfirmationTexts(copy.service)).at(-1)).toBe(
    'Barkod Okuyucu: seri ya da lot numarası eksik',
  );
  copy.form.setAsUser('fisno', 'SRV000099');
  await copy.service.save();
  expect(numbersIn(shop.rows('shy_servisformu').find(row => row.fisno === 'SRV000099'))).toBe('');
});

test('serial numbers are locked while a line’s new product is being looked up', async () => {
  const shop = createTestServer();
  const { service } = await open(shop, { mod: 'New' });
  await service.enterCodes('serilot', [{ no: 'BO20261001', miktar: '1' }]);
  const { session, linesPage } = service;
  const { form } = new LineEditor('line', {
    record: service,
    edit: session.editLine(session.state.lineIds[0]!),
    pages: [{ ...linesPage!, pagetype: 'Normal', tagname: undefined }],
    isReadOnly: false,
    fieldStates: lineFieldStates,
  });
  const isLocked = () => form.observableField('shy_servisformu_malzemehizmet.serikeys').get().field.readonly;
  expect(isLocked()).toBe(false);
  form.setPendingLookup('_key_kalemturu', { text: 'KRT-008', over: undefined });
  expect(isLocked()).toBe(true);
});

test.each([
  ['adds none', false, ['serikeys', 'serikeysnumaralar', 'miktar']],
  ['has added it', true, ['serikeys', 'serikeysnumaralar']],
])('a line has a piece for each of its serials; the server %s', async (_, isRaised, expected) => {
  const shop = createTestServer();
  const { answer } = shop;
  const sent: string[] = [];
  shop.answer = (method, args) => {
    const reply = answer(method, args);
    if (args.veri_key) sent.push(args.veri_key);
    return isRaised && args.veri_key === 'serikeys'
      ? answer(method, { ...args, veri_key: 'miktar', deger: '2' })
      : reply;
  };
  const { service, world } = await open(shop, { mod: 'New' });
  const { session, linesPage } = service;
  const reader = shop.rows('scf_stokkart').find(one => one.stokkartkodu === 'OZL-SERI');
  await service.enterCodes('barkod', [{ no: reader.barkodu, miktar: '1' }]);
  const [id] = session.state.lineIds as [number];
  const { form } = new LineEditor('line', {
    record: service,
    edit: session.editLine(id),
    pages: [{ ...linesPage!, pagetype: 'Normal', tagname: undefined }],
    isReadOnly: false,
    fieldStates: lineFieldStates,
    followUpChanges: (field, value) => announceFollowUps(service, id, field, value),
  });
  const serials = shop.rows('scf_serilot').filter(one => sameKey(one._key_kalemturu, reader._key));
  sent.length = 0;
  form.setAsUser('serikeys', serials.slice(0, 2));
  await form.waitForRules();
  expect([Number(session.findLine(id)!.miktar), sent]).toEqual([2, expected]);
  form.setAsUser('miktar', '1');
  await form.waitForRules();
  expect(Number(form.values.miktar)).toBe(2);
  expect(world.messages.at(-1)).toBe('Miktar, seri numaraları kadar: 2 Adet');
});

test('deleting one of two lines with the same part deletes only one, also if the answer is lost', async () => {
  const { service } = await open(createTestServer({ delete_line: ['cut'] }), { mod: 'New' });
  const { session } = service;
  for (const no of ['2000042000011', '2000042000042'])
    await service.enterCodes('barkod', [{ no, miktar: '1' }]);
  const [first, second] = session.state.lineIds;
  await session.changeLine(second!, '_key_kalemturu', keyOf(session.findLine(first!)!._key_kalemturu));
  await service.deleteLine(first!);
  expect(session.lines).toHaveLength(1);
});

test('once the line of the last code is deleted, the screen shows the code before it, and a number can be for that', async () => {
  const { service } = await open(createTestServer(), { mod: 'New' });
  const { scanQueue, session } = service;
  for (const no of ['2000042000011', '2000042000042']) scanQueue.add(BARCODE_MODE.codeKind, { no });
  await scanQueue.waitUntilSent();
  const [first, second] = session.state.lineIds;
  await service.deleteLine(second!);
  expect([scanQueue.lastScan?.of, scanQueue.lastCodeState]).toEqual([first, 'removed']);
});

test('a line’s form stays open if its change couldn’t be sent, so that the user sees that the old quantity counts', async () => {
  const { service } = await openFormToSign(
    { shy_malzemehizmet_degistir: Array(4).fill('offline') },
    { 'Uyarı!': 'Vazgeç' },
  );
  const { session, linesPage } = service;
  const item = new LineEditor('line', {
    record: service,
    edit: session.editLine(session.state.lineIds[0]!),
    pages: [{ ...linesPage!, pagetype: 'Normal', tagname: undefined }],
    isReadOnly: false,
    fieldStates: lineFieldStates,
  });
  await item.openForEditing();
  item.form.setAsUser('miktar', '12');
  await item.saveAndClose();
  expect(item.problem.get()).toContain('yanıt alınamadı');
  expect(navigation.pop).not.toHaveBeenCalled();
});

test('after a line was changed the customer signs for the new total, also without a connection', async () => {
  const { service, sign, shop } = await openFormToSign({});
  const { session, linesPage } = service;
  const item = new LineEditor('line', {
    record: service,
    edit: session.editLine(session.state.lineIds[1]!),
    pages: [{ ...linesPage!, tagname: undefined }],
    isReadOnly: false,
    fieldStates: () => ({}),
  });
  await item.openForEditing();
  item.form.setAsUser('miktar', '2');
  await item.form.waitForRules();
  await item.saveAndClose();
  await session.waitForCalls();
  shop.faults.shy_getir = Array(9).fill('silent');
  await service.save();
  expect(sign).toHaveBeenCalledWith(expect.stringContaining('1 345,00'));
});

const rowAtStep = (key: number, nettutar?: string, more = {}) => ({ [STEP]: key, nettutar, ...more });
const storedSignature = (key: number, png: string) => ({ _key: 9, data: png, [STEP]: key }) as any;
test.each<[string, string | undefined, ReturnType<typeof rowAtStep> | null, any[], string]>([
  ['is unchanged', PNG, rowAtStep(1, '38.00'), [], 'send'],
  ['has another total by now', PNG, rowAtStep(1, '938'), [], 'sign'],
  ['is at another step by now, with another total', PNG, rowAtStep(2, '938'), [], 'send'],
  ['was deleted', PNG, null, [], 'discard'],
  ['has another signature for this step', PNG, rowAtStep(1, '38'), [storedSignature(1, 'x')], 'discard'],
  ['has a signature for another step', PNG, rowAtStep(1, '38'), [storedSignature(2, 'x')], 'send'],
  [
    'has this signature, and another total since',
    PNG,
    rowAtStep(1, '938'),
    [storedSignature(1, PNG)],
    'send',
  ],
  ['is free under warranty by now', PNG, rowAtStep(1, '38', { garantikapsaminda: 't' }), [], 'sign'],
  ['isn’t signed yet', undefined, rowAtStep(1, '38'), [], 'sign'],
  ['has left the step unsigned', undefined, rowAtStep(2, '38'), [], 'discard'],
])('what to do with a signature if the form %s', (_, png, now, stored, verdict) => {
  expect(decideOnSignature({ form: 7, process: 1, about: '', total: '38', png }, now, stored)).toBe(verdict);
});

test('without a connection the customer can sign at once, and signs again if a colleague has changed the total meanwhile', async () => {
  const { service, sign, shop, row, world } = await openFormToSign({});
  shop.calls.length = 0;
  const callsBefore: number[] = [];
  sign.mockImplementation(async () => {
    callsBefore.push(shop.calls.length);
    return `${PNG}${callsBefore.length}`;
  });
  shop.faults.shy_getir = ['silent'];
  await service.save();
  expect([callsBefore, service.problem.get()]).toEqual([[0], expect.stringContaining('imza duruyor')]);

  const office = await open(shop, { mod: 'Modify', data: row });
  await office.service.enterCodes('barkod', [{ no: '2000042000011', miktar: '1' }]);
  await office.service.save();
  jest.mocked(navigation.pop).mockClear();

  await service.save();
  expect(navigation.pop).toHaveBeenCalled();
  expect(world.questionTitles).toContain('Mobil İmza');
  const { fisno, cariunvan, nettutar } = shop.rows('shy_servisformu').find(one => one.fisno === row.fisno);
  expect(sign).toHaveBeenLastCalledWith(textToSign({ fisno, cariunvan, nettutar }));
  expect(shop.rows('shy_servisformu_imza').map(one => one.data)).toEqual([`${PNG}2`]);
});

test.each<[string, boolean, RegExp, number]>([
  [
    'for the last known total, and reads which code it lacks',
    true,
    /783,00.*\nToplamda yok: 2000042000042 × 1$/,
    1,
  ],
  ['without a total if it was never read, and again when it is', false, /Toplam .*: okunamadı$/, 2],
])('without a connection the customer signs %s', async (_, isRead, total, times) => {
  const { service, shop, sign, world } = await openFormToSign({}, { 'Uyarı!': 'Onlarsız Kaydet' });
  const { session, scanQueue } = service;
  const goesOff = () => Object.assign(shop.faults, { shy_getir: Array(99).fill('offline') });
  if (!isRead) goesOff();
  scanQueue.add('multi_barcode', { no: '2000042000011', miktar: '1' });
  await scanQueue.waitUntilSent();
  await session.refreshTotals();
  goesOff().barkod = Array(99).fill('offline');
  scanQueue.add('multi_barcode', { no: '2000042000042', miktar: '1' });
  await service.save();
  expect(sign.mock.calls).toEqual([[expect.stringMatching(total)]]);
  expect(world.questionTexts.at(-1)).toMatch(total);

  Object.assign(shop.faults, { shy_getir: [], barkod: [] });
  await service.save();
  expect(navigation.pop).toHaveBeenCalled();
  expect([sign.mock.calls.length, countSignatures(shop)]).toEqual([times, 1]);
  expect(world.questionTexts.some(text => text.endsWith('müşteri yeniden imzalar.'))).toBe(true);
});

test.each<[string, number, (opened: Awaited<ReturnType<typeof openFormToSign>>) => unknown]>([
  ['once, although the login was renewed meanwhile', 1, () => data.reloginNumber++],
  [
    'again if a colleague has added material meanwhile',
    2,
    async ({ shop, row }) => {
      const office = await open(shop, { mod: 'Modify', data: row });
      await office.service.enterCodes('barkod', [{ no: '2000042000011', miktar: '1' }]);
      await office.service.save();
    },
  ],
])('the user has to confirm a save %s', async (_, times, happens) => {
  const opened = await openFormToSign({});
  const { service, sign, world } = opened;
  sign.mockImplementationOnce(async () => {
    await happens(opened);
    return PNG;
  });
  await service.save();
  expect(navigation.pop).toHaveBeenCalled();
  expect(world.questionTitles.filter(title => title === 'Kaydet')).toHaveLength(times);
});

test('material that a colleague has added, too, isn’t reported as missing', async () => {
  const { service, shop, row, world } = await openFormToSign({});
  const enter = (one: OpenServiceForm, miktar: string) =>
    one.enterCodes('barkod', [{ no: '2000042000011', miktar }]);
  await enter(service, '1');
  const office = await open(shop, { mod: 'Modify', data: row });
  await enter(office.service, '3');
  await office.service.save();
  const ask = jest.spyOn(world, 'askUser');
  await service.save();
  expect(ask.mock.calls.map(([, text]) => text).join()).not.toContain('Eksik');
  expect(shop.stored(row).m_malzemehizmet.map((line: Values) => Number(line.miktar))).toEqual([1, 1, 4]);
});

test('a save names refused codes, and leaves them out only if the user says so', async () => {
  const answers: TestSetup['answers'] = {};
  const { service, shop, world } = await openFormToSign({ barkod: Array(9).fill('refused') }, answers);
  const ask = jest.spyOn(world, 'askUser');
  service.scanQueue.add('multi_barcode', { no: '2000042000011', miktar: '1' });
  await service.save();
  expect(navigation.pop).not.toHaveBeenCalled();
  expect(ask.mock.calls[0]![1]).toContain('Defter Çizgili 60 Yaprak (2000042000011)');
  answers['Uyarı!'] = 'Onlarsız Kaydet';
  await service.save();
  expect(navigation.pop).toHaveBeenCalled();
  expect(shop.calls).toContain('shy_save');
});

test('the question before a save shows the total, also if it has to be read again', async () => {
  const { service, shop, world } = await openFormToSign({});
  const ask = jest.spyOn(world, 'askUser');
  shop.faults.shy_getir = ['silent'];
  service.scanQueue.add('multi_barcode', { no: '2000042000011', miktar: '1' });
  await service.save();
  expect(ask.mock.calls.find(([title]) => title === 'Kaydet')![1]).toMatch(/Toplam.*\d/);
});

test('codes scanned before the customer was changed are sent before the new customer, whose prices they would get', async () => {
  const { service, form, shop } = await openFormToSign({});
  shop.calls.length = 0;
  for (const no of ['2000042000011', '2000042000028'])
    service.scanQueue.add('multi_barcode', { no, miktar: '1' });
  form.setAsUser('_key_scf_carikart', shop.rows('scf_carikart').at(-1));
  await form.waitForRules();
  const sent = shop.calls.filter(name => ['barkod', 'shy_degistir'].includes(name));
  expect(sent).toEqual(['barkod', 'barkod', 'shy_degistir']);
});

test('codes scanned during a save aren’t stored, and the user is told which', async () => {
  const { service, shop, sign, world } = await openFormToSign({});
  const ask = jest.spyOn(world, 'askUser');
  sign.mockImplementationOnce(async () => {
    service.scanQueue.add('multi_barcode', { no: '2000042000011', miktar: '1' });
    return PNG;
  });
  await service.save();
  expect(navigation.pop).toHaveBeenCalled();
  expect(shop.calls).not.toContain('barkod');
  expect(ask.mock.calls.at(-1)![1]).toContain('Defter Çizgili 60 Yaprak (2000042000011)');
});

test.each(['offline', 'refused'] as const)(
  'codes that the user has left out of a save (%s) are only sent when he says so: not with a new connection, the next save or a restart',
  async fault => {
    const answers: TestSetup['answers'] = { 'Uyarı!': 'Onlarsız Kaydet' };
    const { service, shop, row } = await openFormToSign({ barkod: Array(9).fill(fault) }, answers);
    let isBack = () => {};
    const pause = jest
      .spyOn(scanTransport, 'waitBeforeRetry')
      .mockReturnValue(new Promise(resolve => (isBack = resolve)));
    shop.faults.shy_save = ['refused', 'refused'];
    service.scanQueue.add('multi_barcode', { no: '2000042000011', miktar: '1' });
    await service.save();
    shop.faults.barkod = [];
    shop.calls.length = 0;
    isBack();
    await new Promise(resolve => setTimeout(resolve, 20));
    await service.save();
    expect([service.problem.get(), shop.calls.includes('barkod')]).toEqual(['Olmaz', false]);
    await service.draftWriter.draft!.waitUntilWritten();
    data.session_id = '';
    service.onScreenRemoved();
    data.session_id = 'in';
    answers['Uyarı!'] = 'Tamam';
    const again = await open(shop, { mod: 'Modify', data: row }, answers);
    await again.service.scanQueue.waitUntilSent();
    expect(shop.calls).not.toContain('barkod');
    again.service.scanQueue.retryAll();
    await again.service.scanQueue.waitUntilSent();
    expect(shop.calls).toContain('barkod');
    pause.mockRestore();
  },
);

test.each([
  ['scanned', [{ no: '8690000000017', miktar: '4' }]],
  ['scanned as a lot', [{ no: 'PEY-99', miktar: '4', turu: 'L' }]],
  ['collected alone', [{ no: '8690000000017', miktar: '4' }]],
  [
    'collected with a known one',
    [
      { no: '2000042000011', miktar: '2' },
      { no: '8690000000017', miktar: '4' },
    ],
  ],
])('an unknown code that was %s is still there after a restart, with its quantity', async (way, rows) => {
  const kind = 'turu' in rows[0]! ? 'multi_serial' : 'multi_barcode';
  const { service, shop, row } = await openFormToSign({}, { 'Uyarı!': 'Tamam' });
  const openScreen = jest.spyOn(navigation, 'openScreen').mockReturnValue(new Promise(() => {}));
  if (way.startsWith('scanned')) service.scanQueue.add(kind, rows[0]!);
  else {
    openScreen.mockResolvedValueOnce({ kind, rows });
    void service.bulkEntry.collectCodes('Toplu Barkod', { type: 'Barkod' });
  }
  await service.scanQueue.waitUntilSent();
  await service.draftWriter.draft!.waitUntilWritten();
  data.session_id = '';
  service.onScreenRemoved();
  data.session_id = 'in';
  openScreen.mockClear();
  const { scanQueue } = (await open(shop, { mod: 'Modify', data: row }, { 'Uyarı!': 'Tamam' })).service;
  await scanQueue.waitUntilSent();
  const collected = openScreen.mock.calls.flatMap(([, props]) => (props as Values).rows.get());
  expect([...collected, ...scanQueue.failedCodes.map(({ entry }) => entry)]).toEqual([rows.at(-1)]);
});

test('a colleague’s change isn’t mistaken for a save that never arrived', async () => {
  const answers = { 'Uyarı!': 'Vazgeç' };
  const { service, shop, row } = await openFormToSign({ shy_save: ['silent'] }, answers);
  shop.answer('shy_servisformu_guncelle', { kart: { _key: row._key, oncelik: '2' } });
  await service.save();
  expect(navigation.pop).not.toHaveBeenCalled();
  // The next try asks again.
  answers['Uyarı!'] = 'Tamam';
  await service.save();
  expect(navigation.pop).toHaveBeenCalled();
  expect(shop.stored(row)).toMatchObject({
    ilgilikisi: 'Ayşe',
    m_yapilanislemler: [{ aciklama: 'Conta yenilendi' }],
  });
});

test('if the signature isn’t sent the form keeps its values and the signature, and the next save needs no new one', async () => {
  const answers = { 'Uyarı!': 'Vazgeç' };
  const { service, form, sign, shop } = await openFormToSign(
    { shy_servisformu_imza_ekle: ['silent'] },
    answers,
  );
  await service.save();
  expect(navigation.pop).not.toHaveBeenCalled();
  expect(form.lines('m_yapilanislemler')).toHaveLength(1);
  await service.save();
  expect(sign).toHaveBeenCalledTimes(1);
  expect(countSignatures(shop)).toBe(1);
  expect(navigation.pop).toHaveBeenCalled();
});

test.each<[string, (opened: Awaited<ReturnType<typeof openFormToSign>>) => unknown, number, number?]>([
  [
    'is asked for again if the total has changed',
    o => o.service.enterCodes('barkod', [{ no: '2000042000011', miktar: '2' }]),
    2,
  ],
  [
    'is sent again if somebody has deleted it',
    ({ shop }) => shop.answer('shy_servisformu_imza_sil', { key: shop.rows('shy_servisformu_imza')[0]._key }),
    1,
  ],
  [
    'is deleted if the user chooses another step',
    ({ form, shop, row }) => form.setAsUser(STEP, findStep(shop, row, 'Onarım')._key),
    1,
    0,
  ],
])('a signature whose form couldn’t be saved %s', async (_, happens, drawn, stays = 1) => {
  const opened = await openFormToSign({ shy_save: ['silent'] });
  const { service, sign, shop } = opened;
  await service.save();
  await happens(opened);
  await service.save();
  expect(navigation.pop).toHaveBeenCalled();
  expect([sign.mock.calls.length, countSignatures(shop)]).toEqual([drawn, stays]);
});

test.each(['shy_getir', 'shy_servisformu_imza_ekle'])(
  'a signature that had to wait for %s is stored for its own step if a colleague’s step is kept in the form',
  async fault => {
    const answers = { 'Bu Arada Değişmiş': 'Sunucudaki Kalsın' };
    const { service, shop, row, form } = await openFormToSign({}, answers);
    shop.faults[fault] = ['silent'];
    const signedFor = form.values[STEP];
    await service.save();
    expect(service.problem.get()).toContain('imza duruyor');
    const other = findStep(shop, row, 'Onarım')._key;
    shop.answer('shy_servisformu_guncelle', { kart: { _key: row._key, [STEP]: other } });
    advanceClockByMinute();
    await service.save();
    expect(navigation.pop).toHaveBeenCalled();
    expect(keyOf(shop.stored(row)[STEP])).toEqual(other);
    expect(shop.rows('shy_servisformu_imza').map(one => keyOf(one[STEP]))).toEqual([keyOf(signedFor)]);
  },
);

test('saving a form that was deleted says so instead of asking to try again', async () => {
  const shop = createTestServer();
  const row = shop.rows('shy_servisformu').find(one => one.fisno === 'SRV000013');
  const { service, form, sign } = await open(shop, { mod: 'Modify', data: row });
  form.setAsUser(STEP, findStep(shop, row, 'Müşteriye Teslim')._key);
  await form.waitForRules();
  expect(shop.answer('shy_servisformu_sil', { key: String(row._key), params: '' }).state).toBe('done');
  await service.save();
  expect(sign).toHaveBeenCalled();
  expect(service.problem.get()).toContain('silinmiş');
});

test('the user’s working time keeps its unit if a colleague has entered the time in another one', async () => {
  const shop = createTestServer();
  const row = shop.rows('shy_servisformu').find(one => one.fisno === 'SRV000010');
  const solution = shop.rows('shy_soruncozumturu').find(one => one.turu === 'C')._key;
  const work = (line: Values) =>
    shop.answer('shy_servisformu_guncelle', { kart: { _key: row._key, m_yapilanislemler: [line] } });
  work({ _key_shy_soruncozumturu: solution, aciklama: 'Onarım', harcananzaman: '1', harcananzamanturu: 'S' });
  const { service, form } = await open(
    shop,
    { mod: 'Modify', data: row },
    { 'Bu Arada Değişmiş': 'Benimki Kalsın' },
  );
  const linesField = 'm_yapilanislemler';
  const [line] = form.lineList(linesField).list;
  const opening = { parentForm: form, linesField, lineId: line!.id, mod: 'Modify' as const, title: '' };
  const answer = await lineScreen(WorkLineForm.line, { harcananzaman: '2' })(opening);
  form.lineList(linesField).change(line!.id, answer!);
  form.markAsChanged(linesField);
  advanceClockByMinute();
  work({ ...line!.values, harcananzaman: '90', harcananzamanturu: 'D' });
  await service.save();
  const [{ harcananzaman, harcananzamanturu }] = shop.stored(row)[linesField];
  expect([Number(harcananzaman), harcananzamanturu]).toEqual([2, 'S']);
});

test('a signature that the network has sent twice is stored once in the end', async () => {
  const { service, shop } = await openFormToSign({ shy_servisformu_imza_ekle: ['twice'] });
  await service.save();
  for (let turn = 0; countSignatures(shop) > 1 && turn < 50; turn++)
    await new Promise(done => setTimeout(done, 10));
  expect(countSignatures(shop)).toBe(1);
});

test('deleting a signature is tried again if the server has refused it once', async () => {
  const { service, shop } = await openFormToSign({
    shy_save: ['refused'],
    shy_servisformu_imza_sil: ['refused'],
  });
  await service.save();
  expect(countSignatures(shop)).toBe(0);
});

test.each<[string, Record<string, Fault[]>]>([
  ['at once', {}],
  ['later, if there is no connection', { shy_servisformu_imza_sil: ['silent', 'silent', 'silent'] }],
])(
  'a refused save deletes the signature from the server %s, and the next save uses it again',
  async (_, faults) => {
    const { service, form, sign, shop } = await openFormToSign({ shy_save: ['refused'], ...faults });
    await service.save();
    expect(service.problem.get()).toBe('Olmaz');
    expect(countSignatures(shop)).toBe(faults.shy_servisformu_imza_sil ? 1 : 0);
    expect(form.lines('m_yapilanislemler')).toHaveLength(1);
    expect(navigation.pop).not.toHaveBeenCalled();
    await service.save();
    expect(navigation.pop).toHaveBeenCalled();
    expect([sign.mock.calls.length, countSignatures(shop)]).toEqual([1, 1]);
  },
);

test('a signature is stored for its step even if a colleague closes the form meanwhile', async () => {
  const answers = { 'Bu Arada Değişmiş': 'Benimki Kalsın' };
  const { service, sign, shop, row, form } = await openFormToSign({ shy_getir: [] }, answers);
  shop.faults.shy_getir = ['silent'];
  await service.save();
  expect(service.problem.get()).toContain('imza duruyor');
  const closed = stepsIn(shop).find(
    one => one._key_shy_servisformu_tipi === row._key_shy_servisformu_tipi && one.kapanissureci === 't',
  )!;
  shop.answer('shy_servisformu_guncelle', { kart: { _key: row._key, [STEP]: closed._key } });
  advanceClockByMinute();
  for (let turn = 0; turn < 2; turn++) {
    await service.save();
    expect(service.problem.get()).toContain('kapatılmıştır');
  }
  await service.leave();
  expect(sign).toHaveBeenCalledTimes(1);
  expect(shop.rows('shy_servisformu_imza').map(one => keyOf(one[STEP]))).toEqual([keyOf(form.values[STEP])]);
});

test('a stored form keeps its signature if later changes are refused and discarded', async () => {
  const { service, form, shop, row } = await openFormToSign({ shy_save: ['cut'] });
  // Searching for the save gets no answer at first.
  shop.faults.shy_getir = [null, null, 'silent', 'silent', 'silent'];
  await service.save();
  expect(service.problem.get()).toContain('yapılmış olabilir');
  shop.faults.shy_getir = [];
  form.setAsUser('ilgilikisi', 'Fatma');
  await form.waitForRules();
  shop.faults.shy_save = ['refused'];
  await service.save();
  expect(service.problem.get()).toBe('Olmaz');
  await service.leave();
  expect([shop.stored(row).ilgilikisi, countSignatures(shop)]).toEqual(['Ayşe', 1]);
});

test('a signature stays on the server if the screen is closed while the form is being saved', async () => {
  const { service, shop } = await openFormToSign({ shy_save: ['cut'] });
  const { answer } = shop;
  shop.answer = (method, args) => {
    if (args.islem_tipi === 'shy_save') service.onScreenRemoved();
    return answer(method, args);
  };
  await service.save();
  expect(countSignatures(shop)).toBe(1);
});

test('declining a draft deletes its signature from the server', async () => {
  const { service, shop, row } = await openFormToSign({ shy_save: ['silent'] });
  await service.save();
  expect(countSignatures(shop)).toBe(1);
  service.onScreenRemoved();
  advanceClockByMinute();
  await open(shop, { mod: 'Modify', data: row }, { 'Uyarı!': 'Vazgeç' });
  expect(countSignatures(shop)).toBe(0);
});

test.each<[string, string, (opened: Awaited<ReturnType<typeof openFormToSign>>) => unknown]>([
  [
    'a scanned code',
    'barkod',
    ({ service }) => service.enterCodes('barkod', [{ no: '2000042000011', miktar: '1' }]),
  ],
  [
    'a product from the list whose quantity was changed',
    'shy_malzemehizmet_ekle',
    async ({ service, shop }) => {
      const [stock] = shop.rows('scf_stokkart');
      await service.addSelectedRows([{ ...stock, selectedMiktar: '2' }]);
      await service.session.changeLine(service.session.state.lineIds.at(-1)!, 'miktar', '7');
    },
  ],
  ['a deleted line', 'delete_line', ({ service }) => service.deleteLine(service.session.state.lineIds[0]!)],
])(
  'a new login restores the material, also if the network sends a change twice: %s',
  async (_, call, does) => {
    const opened = await openFormToSign({});
    const { session, context } = opened.service;
    const material = () => session.lines.map(line => [keyOf(line._key_kalemturu), Number(line.miktar)]);
    const old = material();
    await does(opened);
    const before = material();
    expect(before).not.toEqual(old);
    opened.shop.faults[call] = ['twice'];
    data.reloginNumber++;
    await session.rereadRecord();
    await context.ensureSession();
    expect(opened.shop.faults[call]).toEqual([]);
    await session.rereadRecord();
    expect(material()).toEqual(before);
  },
);

test('leaving a form ends its editing session on the server', async () => {
  const shop = createTestServer();
  const [row] = shop.rows('shy_servisformu');
  const { service } = await open(shop, { mod: 'View', data: row });
  await service.leave();
  expect(shop.calls).toContain('shy_forget');
});

test('leaving a form while it loads asks nothing, and keeps its draft', async () => {
  const { service, shop, row } = await openFormToSign({});
  await service.draftWriter.draft!.waitUntilWritten();
  data.session_id = '';
  service.onScreenRemoved();
  const props = { mod: 'Modify', data: row } as const;
  const app = createTestServices({ server: shop.answer });
  const second = new OpenServiceForm(
    { componentId: 'y', ...props },
    () => ({}),
    app,
    app.callServer,
    async () => PNG,
  );
  const loaded = second.load();
  await second.leave();
  await loaded;
  expect([app.questionTitles, shop.calls.at(-1)]).toEqual([[], 'shy_forget']);
  const { form } = await open(shop, props);
  expect(form.values.ilgilikisi).toBe('Ayşe');
});

test('a copy of a closed form is open and has today’s date', async () => {
  const shop = createTestServer();
  const data = shop.rows('shy_servisformu').find(one => one.fisno === 'SRV000001');
  const { service, form } = await open(shop, { mod: 'Modify', isDataCopy: true, data });
  form.setAsUser('fisno', 'SRV000099');
  await form.waitForRules();
  await service.save();
  expect(navigation.pop).toHaveBeenCalled();
  const [copy] = shop.rows('shy_servisformu');
  expect(copy).toMatchObject({ fisno: 'SRV000099', giristarihi: today(), cariunvan: data.cariunvan });
  expect(copy.durum).toBe('A');
});

test('a copy leaves out work done, purchased services and readings, and keeps the problems', async () => {
  const shop = createTestServer();
  const [data] = shop.rows('shy_servisformu');
  const kart = {
    _key: data._key,
    degerokuma1: '1.4',
    teslimedenpersonel: 'Oğuz Narsöken',
    m_yapilanislemler: [{ _key: 0, aciklama: 'Conta yenilendi', harcananzaman: '2' }],
    m_alinanhizmetler: [
      { _key: 0, _key_scf_hizmetkart: shop.rows('scf_hizmetkart')[0]._key, tutarverilen: '300' },
    ],
  };
  shop.answer('shy_servisformu_guncelle', { kart });
  const { service, form } = await open(shop, { mod: 'Modify', isDataCopy: true, data });
  form.setAsUser('fisno', 'SRV000099');
  await form.waitForRules();
  await service.save();
  const copy = shop.stored(shop.rows('shy_servisformu')[0]);
  expect(copy).toMatchObject({ fisno: 'SRV000099', m_yapilanislemler: [], m_alinanhizmetler: [] });
  expect([copy.degerokuma1, copy.teslimedenpersonel]).toEqual(['', '']);
  expect(copy.m_sorunlar).toHaveLength(1);
});

/** Answers the question before a save: presses these buttons one after the other, then saves. */
const pressButtons = (world: Awaited<ReturnType<typeof open>>['world'], ...buttons: string[]) => {
  const texts: string[] = [];
  jest.spyOn(world, 'askUser').mockImplementation(async (title, text) => {
    if (title === 'Kaydet') texts.push(text);
    return (title === 'Kaydet' && buttons.shift()) || 'Tamam';
  });
  return texts;
};

test('the question before a save names the parts that were copied, and its button removes only these', async () => {
  const shop = createTestServer();
  const old = shop.rows('shy_servisformu').find(one => one.fisno === 'SRV000012');
  const props = { mod: 'Modify', isDataCopy: true, data: old };
  const { service, form, world } = await open(shop, props);
  const [part, work] = service.session.lines;
  const name = part!._key_kalemturu.aciklama;
  const { m_birimler } = resultOf(
    shop.answer('scf_stokkart_getir', { key: part!._key_kalemturu._key }),
  ) as any;
  await service.enterCodes('barkod', [{ no: m_birimler[0].m_barkodlar[0].barkod, miktar: '2' }]);
  await service.enterCodes('barkod', [{ no: '2000042000011', miktar: '1' }]);
  form.setAsUser('fisno', 'SRV000099');
  await form.waitForRules();
  const texts = pressButtons(world, 'Malzemeyi Çıkar');
  await service.save();
  const copied = `Kopyalandı: 1 Adet ${name}`;
  expect(texts.map(text => text.includes(copied))).toEqual([true, false]);
  expect(texts[1]).toContain(`Fiyatlar ${formatDay(old.giristarihi)} tarihli belgeden kopyalandı`);
  const { m_malzemehizmet: lines } = shop.stored(shop.rows('shy_servisformu')[0]);
  expect(lines.map((line: Values) => [keyOf(line._key_kalemturu), Number(line.miktar)])).toEqual([
    [keyOf(part!._key_kalemturu), 2],
    [keyOf(work!._key_kalemturu), 1],
    [expect.anything(), 1],
  ]);
});

test('a copied part doesn’t count as copied once the user has typed its quantity', async () => {
  const shop = createTestServer();
  const data = shop.rows('shy_servisformu').find(one => one.fisno === 'SRV000012');
  const { service } = await open(shop, { mod: 'Modify', isDataCopy: true, data });
  const { session } = service;
  expect((await recordConfirmationTexts(service)).join()).toContain('Kopyalandı');
  await session.changeLine(session.state.lineIds[0]!, 'miktar', '3');
  expect((await recordConfirmationTexts(service)).join()).not.toContain('Kopyalandı');
});

describe('under warranty', () => {
  const putUnderWarranty = (shop: TestServer, fisno: string, days: number) => {
    const row = shop.rows('shy_servisformu').find(one => one.fisno === fisno);
    const bitistarihi = addDays(row.giristarihi, days);
    const kart = { _key: row._key, garantikapsaminda: 't', bitistarihi };
    shop.answer('shy_servisformu_guncelle', { kart });
    return { ...row, ...kart };
  };

  test('the customer signs for a free repair, in the form and from the list', async () => {
    const shop = createTestServer();
    const row = putUnderWarranty(shop, 'SRV000010', 0);
    const { service, form, sign: askForSignature } = await open(shop, { mod: 'Modify', data: row });
    form.setAsUser(STEP, findStep(shop, row, 'Müşteriye Teslim')._key);
    await form.waitForRules();
    expect(await recordConfirmationTexts(service)).toContain('Garanti Kapsamında');
    await service.save();
    const other = putUnderWarranty(shop, 'SRV000013', 0);
    const hands = { askForSignature, askForWork: async () => undefined };
    const world = createTestServices({ server: shop.answer });
    await changeStep(world, other, findStep(shop, other, 'Müşteriye Teslim'), hands);
    expect(askForSignature.mock.calls).toEqual(
      [row, other].map(one => [`${one.fisno}\n${one.cariunvan}\nGaranti Kapsamında`]),
    );
  });

  test('the question before a save warns if the warranty had ended, and its button removes it: the customer signs for the total', async () => {
    const shop = createTestServer();
    const row = putUnderWarranty(shop, 'SRV000010', -1);
    const { service, form, sign, world } = await open(shop, { mod: 'Modify', data: row });
    form.setAsUser(STEP, findStep(shop, row, 'Müşteriye Teslim')._key);
    await form.waitForRules();
    const texts = pressButtons(world, 'Garantiyi Kaldır');
    await service.save();
    const ended = `Garanti ${formatDay(row.bitistarihi)} tarihine kadar geçerliydi`;
    expect(texts.map(text => text.includes(ended))).toEqual([true, false]);
    expect(sign.mock.calls).toEqual([[expect.stringMatching(/Toplam .*745,00/)]]);
    expect(shop.stored(row).garantikapsaminda).toBe('f');
  });

  test.each([
    ['has ended', -1, true],
    ['holds', 0, false],
  ])('the list’s menu entry “Garanti Kapsamında” says so if the warranty %s', async (_, days, isNamed) => {
    const row = putUnderWarranty(createTestServer(), 'SRV000010', days);
    const ask = jest.spyOn(appServices, 'askUser').mockResolvedValue('Hayır');
    const menu = ServiceFormList.def.rowMenu as ListAction<ServiceFormRow>[];
    await menu.find(({ key }) => key === 'garanti_kapsaminda')!.run(row, {} as ListContext);
    expect(ask.mock.calls[0]![1].includes('tarihine kadar geçerliydi')).toBe(isNamed);
    ask.mockRestore();
  });
});

describe('a technician whose own warehouse is his van', () => {
  const { kullaniciKey, subeler, subeListIslem, depolar, depoListIslem, ontanimli__key_sis_depo } = data;
  const nowhere = { subeler, subeListIslem, depolar, depoListIslem, ontanimli__key_sis_depo };
  afterEach(() => Object.assign(data, nowhere, { kullaniciKey }));
  function setUpTechnician(shop: TestServer) {
    const [, van] = shop.rows('sis_depo');
    const user = shop.rows('sis_kullanici').find(one => one.kullaniciadi === 'teknisyen');
    const branches = [{ _key: van._key_sis_sube, subeadi: 'Bakım', depolar: [van] }];
    Object.assign(data, { kullaniciKey: user._key, subeler: branches, subeListIslem: branches });
    Object.assign(data, { depolar: [van], depoListIslem: [van], ontanimli__key_sis_depo: van._key });
    return { van: van._key, my: { user } };
  }
  const LEAVES = 'Malzemenin çıktığı depo: Merkez Depo';

  test.each([
    ['he takes it over', 'Evet'],
    ['the people and warehouse stay', 'Hayır'],
  ])('copies a colleague’s form: %s. An ended warranty is left out', async (_, answer) => {
    const shop = createTestServer();
    const { van, my } = setUpTechnician(shop);
    const data = shop.rows('shy_servisformu').find(one => one.fisno === 'SRV000010');
    // Without a device the warranty is only in the form.
    const kart = { _key: data._key, _key_scf_serilot: 0, garantikapsaminda: 't' };
    shop.answer('shy_servisformu_guncelle', { kart });
    const props = { mod: 'Modify', isDataCopy: true, data };
    const { service, form, world } = await open(shop, props, { Kopyala: answer }, my);
    expect(service.hasUnsavedChanges).toBe(false);
    form.setAsUser('fisno', 'SRV000099');
    await form.waitForRules();
    await service.save();
    const [copy] = shop.rows('shy_servisformu');
    const isHis = answer === 'Evet';
    const people = isHis ? String(my.user._key) : data.ilgilikullanicikeys;
    const place = isHis ? van : data._key_sis_depo_kullanilan;
    expect(copy).toMatchObject({ fisno: 'SRV000099', ilgilikullanicikeys: people, garantikapsaminda: 'f' });
    expect(shop.stored(copy).m_malzemehizmet.map((line: Values) => keyOf(line._key_sis_depo))).toEqual([
      place,
      place,
    ]);
    expect(world.questionTexts.some(text => text.includes(LEAVES))).toBe(!isHis);
    // The next copy is made from his own form, if he took this one over.
    const next = await open(shop, { ...props, data: copy }, {}, my);
    expect(next.world.questionTitles.includes('Kopyala')).toBe(!isHis);
  });

  test.each([
    ['the form names nobody', () => ''],
    ['the form names him', (user: Values) => String(user._key)],
  ])(
    'isn’t asked whether to take a copy over if he may not read the users, and receives the device: %s',
    async (_, people) => {
      const shop = createTestServer();
      const { my } = setUpTechnician(shop);
      const { datalogin } = data;
      Object.assign(data, { kullaniciKey: undefined, datalogin: { ...datalogin, user_name: 'Teknisyen' } });
      const row = shop.rows('shy_servisformu').find(one => one.fisno === 'SRV000010');
      const kart = { _key: row._key, ilgilikullanicikeys: people(my.user) };
      shop.answer('shy_servisformu_guncelle', { kart });
      const { world, form } = await open(
        shop,
        { mod: 'Modify', isDataCopy: true, data: row },
        {},
        { user: undefined },
      );
      Object.assign(data, { datalogin });
      expect([world.questionTitles, form.values.teslimalanpersonel.gercekadi]).toEqual([[], 'Teknisyen']);
    },
  );

  test('is warned that a part leaves another warehouse, and can change that to his own', async () => {
    const shop = createTestServer();
    const { van, my } = setUpTechnician(shop);
    const data = shop.rows('shy_servisformu').find(one => one.fisno === 'SRV000010');
    const { service, form } = await open(shop, { mod: 'Modify', data }, {}, my);
    expect((await recordConfirmationTexts(service)).join()).not.toContain(LEAVES);
    await service.enterCodes('barkod', [{ no: '2000042000011', miktar: '1' }]);
    expect(await recordConfirmationTexts(service)).toContain(LEAVES);
    form.setAsUser(...changeToUserWarehouse(form.values));
    await form.waitForRules();
    // The stored parts move to that warehouse, too.
    expect((await recordConfirmationTexts(service)).join()).toMatch(/çıktığı depo: .*Mağaza,.*önceden/);
    await service.save();
    const { m_malzemehizmet: lines } = shop.stored(data);
    expect(lines.map((line: Values) => keyOf(line._key_sis_depo))).toEqual([van, van, van]);
  });
});

test('the warranty that the server fills in for a device is stored with the form', async () => {
  const shop = createTestServer();
  const [{ _key, _key_scf_serilot: device }] = shop.rows('shy_servisformu');
  const bitistarihi = addDays(today(), 30);
  shop.answer('shy_servisformu_guncelle', { kart: { _key, garantikapsaminda: 't', bitistarihi } });
  const { service, form } = await openNewForm(shop);
  form.setAsUser('_key_scf_serilot', { _key: device }, { _key: device });
  await form.waitForRules();
  await service.save();
  const [stored] = shop.rows('shy_servisformu');
  expect(stored).toMatchObject({ fisno: 'SRV000099', garantikapsaminda: 't', bitistarihi });
});

test('a new form is signed also if it isn’t in the user’s own list', async () => {
  const shop = createTestServer();
  const { answer } = shop;
  shop.answer = (method, args) =>
    method === 'shy_servisformu_listele'
      ? { state: 'done', reply: { code: 200, result: [] } }
      : answer(method, args);
  const { service, sign } = await openNewForm(shop);
  await service.save();
  expect([sign.mock.calls.length, countSignatures(shop)]).toEqual([1, 1]);
});

/** Opens a new form for a customer, and scans material. Doesn't save it. */
async function openNewForm(shop: TestServer, answers: TestSetup['answers'] = {}) {
  const opened = await open(shop, { mod: 'New' }, answers);
  const { form, service } = opened;
  const [account] = shop.rows('scf_carikart');
  const type = shop.rows('shy_servisformu_tipi').find(one => one.kodu === 'ATL');
  form.setAsUser('_key_scf_carikart', account, account);
  form.setAsUser('_key_shy_servisformu_tipi', type, type);
  form.setAsUser('fisno', 'SRV000099');
  await form.waitForRules();
  await service.enterCodes('barkod', [{ no: '2000042000011', miktar: '2' }]);
  return opened;
}

/** Opens a new form and saves it. `row`: how the server lists it then, undefined if it isn't stored. */
async function saveNewForm(faults: Record<string, Fault[]>, answers: TestSetup['answers'] = {}) {
  const shop = createTestServer(faults);
  const opened = await openNewForm(shop, answers);
  await opened.service.save();
  return { ...opened, shop, row: shop.rows('shy_servisformu').find(one => one.fisno === 'SRV000099') };
}

test('a new form is stored at its type’s first step, with the customer’s address and the material', async () => {
  const { shop, row } = await saveNewForm({});
  expect(row.surecack).toBe('Teslim Alındı');
  const now = shop.stored(row);
  expect(now.m_malzemehizmet).toMatchObject([{ miktar: '2.0000000000' }]);
  expect(now.adres2).not.toBe('');
  expect(countSignatures(shop)).toBe(1);
});

test('the first step of the chosen type is shown before the server has answered', async () => {
  const shop = createTestServer();
  const { form, service } = await open(shop, { mod: 'New' });
  const type = shop.rows('shy_servisformu_tipi').find(one => one.kodu === 'ATL');
  form.setAsUser('_key_shy_servisformu_tipi', type, type);
  const { _key } = findStep(shop, { _key_shy_servisformu_tipi: type._key }, 'Teslim Alındı');
  expect(form.values).toMatchObject({
    _key_shy_servisformu_tipi_sureci: _key,
    _key_sis_departman: { aciklama: 'Servis' },
  });
  await form.waitForRules();
  expect(service.session.document).toMatchObject({ _key_shy_servisformu_tipi_sureci: { _key } });
});

test.each([
  ['while the server’s question about the first one is shown', 1],
  ['before the server has answered, so that nothing is asked', 0],
])('the last chosen customer counts if the user changes him %s', async (_, questions) => {
  const shop = createTestServer();
  const { form, service, world } = await open(shop, { mod: 'New' });
  const [wrong, right] = ['120.014', '120.003'].map(
    code => shop.rows('scf_carikart').find(one => one.carikartkodu === code)!,
  );
  // The server asks because the customer has an open form.
  jest.spyOn(world, 'askUser').mockImplementationOnce(async () => {
    form.setAsUser('_key_scf_carikart', right, right);
    return 'Tamam';
  });
  form.setAsUser('_key_scf_carikart', wrong, wrong);
  if (!questions) form.setAsUser('_key_scf_carikart', right, right);
  await form.waitForRules();
  expect(world.askUser).toHaveBeenCalledTimes(questions);
  expect(keyOf(service.session.document!._key_scf_carikart)).toBe(right._key);
  expect(form.values.adres2).toBe(service.session.document!.adres2);
});

test.each([
  ['the user isn’t asked if the form was opened for a visit', { fromDagitim: true }, ''],
  ['the user isn’t asked while he is typing a customer’s code', { fromDagitim: false }, '120.003'],
  ['the user’s choice replaces a customer who was entered before', { fromDagitim: false }, ''],
])('choosing a device can set one of its last customers: %s', async (_, parameters, typed) => {
  const shop = createTestServer();
  const { form, service, world } = await open(shop, { mod: 'New', parameters });
  const named = shop.rows('scf_carikart').find(one => one.carikartkodu === '120.003')!;
  const device = shop.rows('scf_serilot').find(one => one.numarasi === 'BO20261001')!;
  const ask = jest.spyOn(world, 'askUser').mockImplementation(async () => {
    form.setAsUser(ACCOUNT, named, named);
    return 'Son Satış Carisi';
  });
  if (typed) form.setPendingLookup(ACCOUNT, { text: typed, over: undefined });
  form.setAsUser('_key_scf_serilot', device, device);
  await form.waitForRules();
  const isAsked = !typed && !parameters.fromDagitim;
  expect(ask).toHaveBeenCalledTimes(Number(isAsked));
  const chosen = isAsked ? device.sonsatiscarisi : 0;
  expect([form.values, service.session.document!].map(one => keyOf(one[ACCOUNT]) ?? 0)).toEqual([
    chosen,
    chosen,
  ]);
});

/** Creates a device whose last customer has two addresses, and was last repaired at the second. */
function createDeviceAtBranch(shop: TestServer) {
  const device = shop.rows('scf_serilot').find(one => one.numarasi === 'BO20261001')!;
  const { sonteknikserviscarisi: _key } = device;
  const read = () => (resultOf(shop.answer('scf_carikart_getir', { key: _key })) as any).m_adresler;
  const [main] = read();
  const branch = { ...main, _key: 0, anaadres: '0', adresadi: 'Çarşı', telefon1: '0212 1' };
  shop.answer('scf_carikart_guncelle', { kart: { _key, m_adresler: [main, branch] } });
  const last = shop.rows('shy_servisformu').find(one => one._key_scf_serilot === device._key)!;
  const kart = { _key: last._key, _key_scf_carikart: _key, adres1: read()[1]._key };
  shop.answer('shy_servisformu_guncelle', { kart });
  return { device, main };
}

test.each<[string, answer: string, site: string, phone: string, Record<string, Fault[]>]>([
  ['the address of its last service', 'Son Servis Carisi', 'Çarşı', '0212 1', {}],
  [
    'the main address of the customer who bought it',
    'Son Satış Carisi',
    'Fatura Adresi',
    '0212 000 00 01',
    {},
  ],
  [
    'the main address if its last form can’t be read',
    'Son Servis Carisi',
    'Fatura Adresi',
    '0212 000 00 00',
    { shy_servisformu_listele: [null, 'silent'] },
  ],
])('choosing a device fills in %s', async (_, answer, adresadi, telefon1, faults) => {
  const shop = createTestServer(faults);
  const { device } = createDeviceAtBranch(shop);
  const { form, service } = await open(shop, { mod: 'New' }, { 'Uyarı!': answer });
  form.setAsUser('_key_scf_serilot', device, device);
  await form.waitForRules();
  expect(form.values).toMatchObject({ adres1: { adresadi }, telefon1 });
  expect((await recordConfirmationTexts(service)).join().includes(' · Çarşı')).toBe(adresadi === 'Çarşı');
});

test('an address that the user chooses while the device’s customer is being set isn’t replaced', async () => {
  const shop = createTestServer();
  const { device, main } = createDeviceAtBranch(shop);
  const { form, service, world } = await open(shop, { mod: 'New' });
  jest.spyOn(world, 'askUser').mockImplementation(async title => {
    if (title === 'Uyarı!') return 'Son Servis Carisi';
    // The server asks because the customer has an open form.
    form.setAsUser('adres1', main, main);
    return 'Tamam';
  });
  form.setAsUser('_key_scf_serilot', device, device);
  await form.waitForRules();
  expect([form.values, service.session.document!].map(one => keyOf(one.adres1))).toEqual([
    main._key,
    main._key,
  ]);
});

test('lines and scan log show serial numbers beside the names of equal products', async () => {
  const { service } = await open(createTestServer(), { mod: 'New' });
  const numbers = ['BO20261002', 'BO20261003'];
  for (const no of numbers) service.scanQueue.add('serilot', { no, miktar: '1', turu: 'S' });
  await service.scanQueue.waitUntilSent();
  const named = numbers.map(no => `Barkod Okuyucu ${no}`);
  expect(service.session.lines.map(line => toCardRow(line).aciklama)).toEqual(named);
  expect(service.scanQueue.log.get().map(({ name, of }) => [name, of])).toEqual([
    [named[1], undefined],
    [named[0], undefined],
  ]);
});

test('a number that is typed after a lot in a service form is its quantity', async () => {
  const { service } = await open(createTestServer(), { mod: 'New' });
  const { scanQueue, session } = service;
  for (const [lot, quantity] of [
    ['PEY-3', '4'],
    ['PEY-4', '2'],
  ] as const) {
    scanQueue.add('serilot', { no: lot, turu: 'L' });
    await scanQueue.waitUntilSent();
    scanQueue.typeQuantity(quantity);
    await scanQueue.waitUntilSent();
  }
  const shown = () => session.lines.map(line => `${Number(line.miktar)} ${line.serikeysnumaralar}`);
  expect(shown()).toEqual(['4 PEY-3', '2 PEY-4']);
  await session.rebuildInNewSession();
  expect(shown()).toEqual(['4 PEY-3', '2 PEY-4']);
});

test.each([
  ['Ekle', 41],
  ['Vazgeç', 30],
])(
  'more of a lot in a service form than the warehouse holds is only taken after a question: %s',
  async (answer, quantity) => {
    const { service, answers } = await open(createTestServer(), { mod: 'New' });
    const { scanQueue, session } = service;
    scanQueue.add('serilot', { no: 'PEY-3', turu: 'L' });
    await scanQueue.waitUntilSent();
    for (const typed of ['30', '41']) {
      scanQueue.setLastQuantity(typed);
      await scanQueue.waitUntilSent();
      answers.Lot = answer;
    }
    expect(session.lines.map(({ miktar }) => Number(miktar))).toEqual([quantity]);
  },
);

test('a lot in a service form is taken from the warehouse that its parts leave', async () => {
  const shop = createTestServer();
  const { service, form } = await open(shop, { mod: 'New' }, { Lot: 'Vazgeç' });
  const other = shop.rows('sis_depo').find(({ _key }) => !sameKey(_key, keyOf(form.values[PARTS_WAREHOUSE])));
  form.setAsUser(PARTS_WAREHOUSE, other._key);
  await form.waitForRules();
  service.scanQueue.add('serilot', { no: 'PEY-3', turu: 'L' });
  await service.scanQueue.waitUntilSent();
  // That one has none.
  expect(service.session.lines).toEqual([]);
});

test.each([
  ['Ekle', 10],
  ['Vazgeç', 6],
])(
  'a lot of goods that the form has already without a lot is only added after a question: %s',
  async (answer, total) => {
    const { service } = await open(createTestServer(), { mod: 'New' }, { Lot: answer });
    await service.enterCodes('barkod', [{ no: 'OZL-LOT', miktar: '6' }]);
    await service.enterCodes('serilot', [{ no: 'PEY-3', miktar: '4', turu: 'L' }]);
    expect(Number(sumField(service.session.lines, 'miktar'))).toBe(total);
  },
);

test('the totals page shows no old total while codes are still being sent', async () => {
  const shop = createTestServer();
  const { form, service } = await open(shop, { mod: 'New' });
  form.setPendingLookup('_key_scf_carikart', { text: '120.003', over: undefined });
  service.scanQueue.add(BARCODE_MODE.codeKind, { no: '2000042000011', miktar: '2' });
  form.emit('tab:Alt Toplamlar');
  expect(form.values.net).toBeUndefined();
  await service.scanQueue.waitUntilSent();
  await service.session.waitForCalls();
  expect(form.values.net).toBe('76');
});

test.each<[string, Record<string, Fault[]>, TestSetup['answers'], boolean]>([
  ['without an answer it is sent again', { shy_servisformu_imza_ekle: ['silent'] }, {}, true],
  ['if it is refused the customer signs again', { shy_servisformu_imza_ekle: ['refused'] }, {}, true],
  [
    'the user can delete the form instead',
    { shy_servisformu_imza_ekle: ['refused'] },
    { 'Mobil İmza': 'Formu Sil' },
    false,
  ],
  [
    'the user can delete the form instead, also if that gets no answer',
    { shy_servisformu_imza_ekle: ['refused'], shy_servisformu_sil: ['cut'] },
    { 'Mobil İmza': 'Formu Sil' },
    false,
  ],
  [
    'the form stays if he doesn’t confirm that',
    { shy_servisformu_imza_ekle: ['refused'] },
    { 'Mobil İmza': 'Formu Sil', Sil: 'Vazgeç' },
    true,
  ],
])('the signature of a new form: %s', async (_, faults, answers, stays) => {
  const { row, world } = await saveNewForm(faults, answers);
  expect(!!row).toBe(stays);
  expect(world.messages.some(text => text.includes('silinmiştir'))).toBe(!stays);
});

test('a new form whose save got no answer is signed when the screen is opened next', async () => {
  const { service, shop } = await saveNewForm({ shy_save: ['cut'], sis_sistem_zamani_getir: ['silent'] });
  expect(countSignatures(shop)).toBe(0);
  service.onScreenRemoved();
  const { sign } = await open(shop, { mod: 'New' });
  expect(sign.mock.calls).toEqual([[expect.stringContaining('SRV000099')]]);
  expect(countSignatures(shop)).toBe(1);
});

test('a draft that is restored the next day keeps the day and time at which it was begun', async () => {
  const shop = createTestServer();
  const { service, form } = await openNewForm(shop);
  const { giristarihi, girissaati } = form.values;
  await service.draftWriter.draft!.waitUntilWritten();
  data.session_id = '';
  service.onScreenRemoved();
  const clock = jest.spyOn(Date, 'now').mockReturnValue(Date.now() + 26 * 3_600_000);
  const later = await open(shop, { mod: 'New' });
  await later.service.save();
  clock.mockRestore();
  const stored = shop.rows('shy_servisformu').find(one => one.fisno === 'SRV000099');
  expect(stored).toMatchObject({ giristarihi, girissaati });
});

test('a signature that couldn’t be sent is sent when the list is opened next', async () => {
  const faults = { shy_servisformu_imza_ekle: ['silent'] as Fault[] };
  const { shop, row } = await saveNewForm(faults, { 'Uyarı!': 'Vazgeç', 'Mobil İmza': 'Sonra' });
  expect([!!row, countSignatures(shop)]).toEqual([true, 0]);
  const world = createTestServices({ server: shop.answer });
  await finishPendingSignatures(world, async () => undefined);
  expect([world.questionTitles, countSignatures(shop)]).toEqual([[], 1]);
});

test.each([
  ['sign', {}],
  ['sign again for another total', { png: PNG, total: '1' }],
])('a user who doesn’t want to %s now isn’t asked again each time he opens the list', async (_, drawn) => {
  const shop = createTestServer();
  const [, , row] = shop.rows('shy_servisformu');
  const owed = { form: row._key, process: row._key_shy_servisformu_tipi_sureci, about: row.fisno, ...drawn };
  // A draft that was there when the app was closed.
  const draft = Draft.start<typeof owed>('service signature owed');
  draft.save(() => ({ head: owed }));
  await draft.waitUntilWritten();
  draft.release();
  const world = createTestServices({ server: shop.answer, answers: { 'Mobil İmza': 'Sonra' } });
  await finishPendingSignatures(world, async () => PNG);
  await finishPendingSignatures(world, async () => PNG);
  expect(world.questionTitles).toEqual(['Mobil İmza']);
});

test.each<[string, Fault, number, (shop: TestServer, row: Values) => unknown, string[]?]>([
  [
    'was deleted, and the user is told',
    'silent',
    0,
    (shop, { _key }) => shop.answer('shy_servisformu_sil', { key: String(_key), params: '' }),
    ['Mobil İmza'],
  ],
  [
    'a colleague has moved on: the signature is stored for its own step',
    'silent',
    1,
    (shop, row) => {
      const kart = { _key: row._key, [STEP]: findStep(shop, row, 'Onarım')._key };
      return shop.answer('shy_servisformu_guncelle', { kart });
    },
  ],
  ['has its signature already, although there was no answer', 'cut', 1, () => {}],
])('nobody has to sign a form that %s', async (_, fault, signatures, happens, told = []) => {
  const faults = { shy_servisformu_imza_ekle: [fault], shy_servisformu_imza_listele: ['silent' as const] };
  const { shop, row } = await saveNewForm(faults, { 'Uyarı!': 'Vazgeç', 'Mobil İmza': 'Sonra' });
  happens(shop, row!);
  const world = createTestServices({ server: shop.answer });
  const sign = jest.fn();
  await finishPendingSignatures(world, sign);
  expect([sign.mock.calls, world.questionTitles, countSignatures(shop)]).toEqual([[], told, signatures]);
});

test.each([
  ['discarded', 'leave', ''],
  ['saved', 'save', 'Fatma'],
] as const)(
  'a new form whose save got no answer is signed once the later changes are %s',
  async (_, goes, person) => {
    const shop = createTestServer({ shy_save: ['cut'], sis_sistem_zamani_getir: ['silent'] });
    // So that its key differs from those in other tests.
    for (const kodu of person ? ['S098', 'S099'] : ['S098'])
      shop.answer('shy_soruncozumturu_ekle', { kart: { turu: 'S', kodu, aciklama: 'Ses yapıyor' } });
    const { form, service, sign } = await openNewForm(shop);
    await service.save();
    form.setAsUser('ilgilikisi', 'Fatma');
    await form.waitForRules();
    shop.faults.shy_save = ['refused'];
    await service.save();
    expect([service.problem.get(), countSignatures(shop)]).toEqual(['Olmaz', 0]);
    await service[goes]();
    expect([sign.mock.calls.length, countSignatures(shop)]).toEqual([1, 1]);
    const stored = shop.stored(shop.rows('shy_servisformu').find(one => one.fisno === 'SRV000099'));
    expect(stored.ilgilikisi).toBe(person);
  },
);

test('a form opened for a customer’s second address names it in the form and in both signatures', async () => {
  const shop = createTestServer();
  const { _key } = shop.rows('scf_carikart').find(one => one.carikartkodu === '120.004');
  const read = (): any => resultOf(shop.answer('scf_carikart_getir', { key: _key }));
  const [first] = read().m_adresler;
  const m_adresler = [first, { ...first, _key: 0, anaadres: '0', adresadi: 'Çarşı', adres2: 'Çarşı içi' }];
  shop.answer('scf_carikart_guncelle', { kart: { _key, m_adresler } });
  const adres1 = read().m_adresler[1]._key;
  const {
    form,
    service,
    sign: askForSignature,
    world,
  } = await open(shop, {
    mod: 'New',
    parameters: { carikartkodu: { _key }, adres1 },
  });
  expect(form.values).toMatchObject({ adres1: { _key: adres1 }, adres2: 'Çarşı içi' });
  const type = shop.rows('shy_servisformu_tipi').find(one => one.kodu === 'ATL');
  form.setAsUser('_key_shy_servisformu_tipi', type, type);
  await form.waitForRules();
  expect((await recordConfirmationTexts(service)).join()).toContain(' · Çarşı');
  await service.save();
  expect(askForSignature).toHaveBeenLastCalledWith(expect.stringContaining(' · Çarşı\n'));
  const [row] = shop.rows('shy_servisformu');
  await changeStep(world, row, findStep(shop, row, 'Geri Verildi'), {
    askForSignature,
    askForWork: async () => undefined,
  });
  expect(askForSignature.mock.calls).toEqual([[expect.anything()], [expect.stringContaining(' · Çarşı\n')]]);
});

test('choosing an address sets its phone numbers, or the customer’s if it has none; a typed number stays', async () => {
  const shop = createTestServer();
  const { _key } = shop.rows('scf_carikart').find(one => one.carikartkodu === '120.004');
  const read = (): any => resultOf(shop.answer('scf_carikart_getir', { key: _key }));
  const [main] = read().m_adresler;
  const branch = (telefon1: string, ceptel: string) => ({
    ...main,
    _key: 0,
    anaadres: '0',
    adresadi: `Şube ${telefon1}`,
    telefon1,
    ceptel,
  });
  const m_adresler = [main, branch('0212 1', '0500 1'), branch('', ''), branch('0212 3', '')];
  shop.answer('scf_carikart_guncelle', { kart: { _key, m_adresler } });
  const [, first, second, third] = read().m_adresler;
  const { form, service } = await open(shop, {
    mod: 'New',
    parameters: { carikartkodu: { _key }, adres1: first._key },
  });
  const phones = async (address?: Values) => {
    const { field } = form.observableField('shy_servisformu.adres1').get();
    if (address) form.setAsUser('adres1', chosenOf(address, field as LookupTarget), address);
    await form.waitForRules();
    return [form.values.telefon1, form.values.ceptel];
  };
  expect(await phones()).toEqual(['0212 1', '0500 1']);
  expect(await phones(second)).toEqual([main.telefon1, main.ceptel]);
  expect(await phones(third)).toEqual(['0212 3', '']);
  expect((await recordConfirmationTexts(service)).join()).toContain(' · Şube 0212 3');
  expect(await phones(main)).toEqual([main.telefon1, main.ceptel]);
  expect((await recordConfirmationTexts(service)).join()).not.toContain(' · ');
  form.setAsUser('ceptel', '0555 5');
  expect(await phones(first)).toEqual(['0212 1', '0555 5']);

  const row = shop.rows('shy_servisformu').find(one => one.fisno === 'SRV000010');
  const kart = {
    _key: row._key,
    _key_scf_carikart: _key,
    adres1: first._key,
    telefon1: '0212 1',
    ceptel: '0555 5',
  };
  shop.answer('shy_servisformu_guncelle', { kart });
  const stored = await open(shop, { mod: 'Modify', data: row });
  stored.form.setAsUser('adres1', third, third);
  await stored.form.waitForRules();
  expect(stored.form.values).toMatchObject({ telefon1: '0212 3', ceptel: '0555 5' });
});

test('the draft of a new form is offered only for the same customer', async () => {
  const shop = createTestServer();
  const [first, second] = shop.rows('scf_carikart');
  const visit = (carikartkodu: Values) => open(shop, { mod: 'New', parameters: { carikartkodu } });
  const { service, form } = await visit(first);
  form.setAsUser('aciklama', 'Kazan yanmıyor');
  await form.waitForRules();
  await new Promise(resolve => setTimeout(resolve, 200));
  data.session_id = '';
  service.onScreenRemoved();
  const asked = async (account: Values) => (await visit(account)).world.questionTitles.includes('Uyarı!');
  expect([await asked(second), await asked(first)]).toEqual([false, true]);
});

test('a form that wasn’t signed before the logout is signed after the next login', async () => {
  const shop = createTestServer();
  const [row] = shop.rows('shy_servisformu');
  const world = createTestServices({ server: shop.answer });
  const owed = { form: row._key, process: row._key_shy_servisformu_tipi_sureci, about: row.fisno };
  data.session_id = 'first';
  const leave = async () => {
    data.session_id = '';
    return undefined;
  };
  await signSavedForm(world, leave, owed);
  expect(world.questionTitles).toEqual([]);
  data.session_id = 'second';
  await finishPendingSignatures(world, async () => PNG);
  expect(countSignatures(shop)).toBe(1);
});

describe('changing a form from the list', () => {
  const work = { solution: '5', time: '2', unit: 'S' as const, text: 'Conta yenilendi' };
  async function move(
    name: string,
    faults: Record<string, Fault[]>,
    hands = {},
    durum: ServiceFormRow['durum'] = 'A',
  ) {
    const shop = createTestServer(faults);
    const row: ServiceFormRow = shop.rows('shy_servisformu').find(one => one.fisno === 'SRV000010');
    const world = createTestServices({ server: shop.answer });
    const ask = jest.spyOn(world, 'askUser');
    const step = findStep(shop, row, name);
    const given = { askForSignature: jest.fn(async () => PNG), askForWork: async () => work, ...hands };
    const done = await changeStep(world, { ...row, durum }, step, given);
    const now = shop.rows('shy_servisformu').find(one => one.fisno === 'SRV000010');
    return {
      done,
      process: now.surecack,
      signatures: countSignatures(shop),
      said: world.messages,
      ask,
      given,
    };
  }

  test.each<[string, string, Record<string, Fault[]>, object, boolean, number]>([
    ['the step requires a signature', 'Müşteriye Teslim', {}, {}, true, 1],
    ['the step requires the work done', 'Onarım', {}, {}, true, 0],
    ['the change gets no answer', 'Müşteriye Teslim', { shy_servisformu_guncelle: ['cut'] }, {}, true, 1],
    ['the change is refused', 'Müşteriye Teslim', { shy_servisformu_guncelle: ['refused'] }, {}, false, 0],
    ['nobody signs', 'Müşteriye Teslim', {}, { askForSignature: async () => undefined }, false, 0],
    ['no work is entered', 'Onarım', {}, { askForWork: async () => undefined }, false, 0],
  ])('%s', async (_, name, faults, hands, moves, signatures) => {
    const result = await move(name, faults, hands);
    expect(result).toMatchObject({ done: moves, signatures, process: moves ? name : 'Yerinde İnceleme' });
  });

  test('a form can’t be signed while this device has a draft of it, but can take other steps', async () => {
    const { service, shop, row, world, sign: askForSignature } = await openFormToSign({});
    await service.enterCodes('barkod', [{ no: '2000042000011', miktar: '1' }]);
    await service.draftWriter.draft!.waitUntilWritten();
    const hands = { askForSignature, askForWork: async () => work };
    expect(await changeStep(world, row, findStep(shop, row, 'Müşteriye Teslim'), hands)).toBe(false);
    expect([askForSignature.mock.calls.length, world.questionTitles]).toEqual([0, ['Uyarı!']]);
    expect(await changeStep(world, row, findStep(shop, row, 'Onarım'), hands)).toBe(true);
  });

  test('if the step is refused the user reads why the signature doesn’t count', async () => {
    const { ask } = await move('Müşteriye Teslim', { shy_servisformu_guncelle: ['refused'] });
    const text = expect.stringMatching(/^Olmaz\nSRV000010 .* imzası alınamamıştır/);
    expect(ask.mock.calls).toEqual([['Mobil İmza', text, ['Tamam'], 'Warning']]);
  });

  test.each([
    ['has taken the step', 'cut', 1, ''],
    ['hasn’t taken the step', 'silent', 0, ''],
    ['has taken the step, and another one since', 'cut', 1, 'Onarım'],
  ] as const)(
    'without an answer, opening the list again finds out that the form %s',
    async (_, fault, signatures, next) => {
      const shop = createTestServer();
      const row: ServiceFormRow = shop.rows('shy_servisformu').find(one => one.fisno === 'SRV000010');
      Object.assign(shop.faults, {
        shy_servisformu_guncelle: [fault],
        shy_servisformu_listele: [null, 'silent'],
      });
      const world = createTestServices({ server: shop.answer, answers: { 'Uyarı!': 'Vazgeç' } });
      const hands = { askForSignature: async () => PNG, askForWork: async () => work };
      expect(await changeStep(world, row, findStep(shop, row, 'Müşteriye Teslim'), hands)).toBe(false);
      expect(countSignatures(shop)).toBe(1);
      if (next) {
        const kart = { _key: row._key, [STEP]: findStep(shop, row, next)._key };
        shop.answer('shy_servisformu_guncelle', { kart });
      }
      // After this time the request can't arrive any more.
      jest.spyOn(Date, 'now').mockReturnValue(Date.now() + 10 * 60_000);
      await finishPendingSignatures(world, async () => undefined);
      jest.mocked(Date.now).mockRestore();
      expect(countSignatures(shop)).toBe(signatures);
    },
  );

  test.each<[string, string, Fault[]]>([
    ['has given up', 'Vazgeç', ['silent']],
    ['got a refusal for its second try', 'Tekrar Dene', ['silent', 'refused']],
  ])('a signature stays if its step arrives after the app %s', async (_, answer, faults) => {
    const shop = createTestServer({ shy_servisformu_guncelle: faults });
    const row: ServiceFormRow = shop.rows('shy_servisformu').find(one => one.fisno === 'SRV000010');
    const step = findStep(shop, row, 'Müşteriye Teslim');
    const world = createTestServices({ server: shop.answer, answers: { 'Uyarı!': answer } });
    const hands = { askForSignature: async () => PNG, askForWork: async () => work };
    expect(await changeStep(world, row, step, hands)).toBe(false);
    await finishPendingSignatures(world, async () => undefined);
    shop.answer('shy_servisformu_guncelle', { kart: { _key: row._key, [STEP]: step._key } });
    advanceClockByMinute();
    await finishPendingSignatures(world, async () => undefined);
    expect(countSignatures(shop)).toBe(1);
  });

  test.each(['cut', 'silent'] as const)(
    'work done is stored once if its answer is lost (%s)',
    async fault => {
      const shop = createTestServer({ shy_servisformu_guncelle: [fault] });
      const [row] = shop.rows('shy_servisformu');
      const solution = String(shop.rows('shy_soruncozumturu').find(one => one.turu === 'C')._key);
      const world = createTestServices({ server: shop.answer });
      expect(await addWork(world, row, { ...work, solution })).toBe(true);
      expect(await addWork(world, row, { ...work, solution })).toBe(true);
      expect(shop.stored(row).m_yapilanislemler).toHaveLength(2);
    },
  );

  test('the user is told if the network has stored work done twice', async () => {
    const shop = createTestServer({ shy_servisformu_guncelle: ['twice'] });
    const [row] = shop.rows('shy_servisformu');
    const solution = String(shop.rows('shy_soruncozumturu').find(one => one.turu === 'C')._key);
    const world = createTestServices({ server: shop.answer });
    await addWork(world, row, { ...work, solution });
    await new Promise(setImmediate);
    expect(world.questionTitles).toEqual(['Uyarı!']);
  });

  test('a new follower doesn’t remove one who was added since the list was read', async () => {
    const shop = createTestServer();
    const [listed] = shop.rows('shy_servisformu');
    const [, colleague, user] = shop.rows('sis_kullanici').map(one => String(one._key));
    shop.answer('shy_servisformu_guncelle', { kart: { _key: listed._key, takipcikullanicikeys: colleague } });
    data.kullaniciKey = user!;
    expect(await followForm(createTestServices({ server: shop.answer }), listed)).toBe(true);
    expect(shop.rows('shy_servisformu')[0].takipcikullanicikeys).toBe(`${colleague},${user}`);
  });

  test.each<[string, object, Key | undefined, string]>([
    ['that a colleague has deleted', { _key: 1 }, 5, 'SRV000014 numaralı servis formu bulunamadı.'],
    ['without being allowed to read the users', {}, undefined, 'Kullanıcı listesini görme yetkiniz yok.'],
  ])('a user who wants to follow a form %s is told that he can’t', async (_, changes, userKey, message) => {
    const shop = createTestServer();
    const [listed] = shop.rows('shy_servisformu');
    data.kullaniciKey = userKey;
    const world = createTestServices({ server: shop.answer });
    expect(await followForm(world, { ...listed, ...changes })).toBe(false);
    expect(world.messages).toEqual([message]);
  });

  test('a closed form can’t be changed, and nobody has to sign', async () => {
    const { done, said, given } = await move('Müşteriye Teslim', {}, {}, 'K');
    expect(done).toBe(false);
    expect(said).toEqual(['SRV000010 numaralı servis formu kapatılmıştır, kontrol ediniz!']);
    expect(given.askForSignature).not.toHaveBeenCalled();
  });
});

test.each<['+' | '-' | '', string, string | undefined]>([
  ['+', '10', '220'],
  ['-', '10', '180'],
  ['', '10', undefined],
])('a purchased service that cost 200 is charged, %s %s percent, as %s', (artieksi, artieksiorani, given) => {
  expect(amountToCharge({ tutaralinan: '200', artieksi, artieksiorani })).toBe(given);
});

test('the cost of an invoice line in dollars is converted to lira', () => {
  const line = { anamiktar: '2.5', sonbirimfiyati: '1', dovizkuru: '41.2498' };
  expect(valuesFromInvoiceLine(line).tutaralinan).toBe('103.120');
});

describe('a purchased service that', () => {
  const line = { kalemturu: 'HZMT', anamiktar: '1', sonbirimfiyati: '100', _key_scf_fatura: 7 };
  const dollars = { _key: 7, net: '65.75', _key_sis_doviz: 1835, tarih: '2026-12-15' };
  test.each<[string, Values, string | undefined, string | null, string | undefined]>([
    [
      'the company sells gets the service card of its invoice line',
      { kalem: 'NAK', artieksi: '+' },
      'NAK',
      '100',
      undefined,
    ],
    [
      'the company doesn’t sell has no service card, so isn’t charged',
      { kalem: 'ELK', artieksi: '+' },
      undefined,
      '100',
      'hizmet kartı',
    ],
    ['has neither plus nor minus isn’t charged', { kalem: 'NAK' }, 'NAK', '100', 'Artı'],
    [
      'costs dollars is converted at the rate of that day',
      { _key_scf_fatura: dollars },
      undefined,
      '2630.000',
      'kartı',
    ],
    [
      'gets another invoice loses the first one’s line and card',
      { kalem: 'NAK', _key_scf_fatura: dollars },
      undefined,
      '2630.000',
      'kartı',
    ],
  ])('%s', async (_, { kalem, ...edits }, code, cost, reason) => {
    const shop = createTestServer();
    const { form: parentForm } = await open(shop, { mod: 'New' });
    const card = shop.rows('scf_hizmetkart').find(one => one.hizmetkartkodu === kalem);
    const chosen = card && { _key_scf_fatura_kalemi: { ...line, _key_kalemturu: card._key } };
    const around = { server: shop.answer, rates: { 1835: '40' } };
    const opening = { parentForm, linesField: 'm_alinanhizmetler', mod: 'New' as const, title: '' };
    const answer = await lineScreen(PurchasedServiceLineForm.line, { ...chosen, ...edits }, around)(opening);
    const { values } = answer!;
    expect(values).toMatchObject({ tutaralinan: cost });
    // A line of the invoice that was chosen before is removed.
    expect(!values._key_scf_fatura_kalemi).toBe('_key_scf_fatura' in edits);
    expect(values._key_scf_hizmetkart?.hizmetkartkodu).toBe(code);
    expect(reasonNotInTotal(values)).toEqual(reason && expect.stringContaining(reason));
  });
});

test('an invoice line fills in its cost and its invoice', () => {
  const line = { anamiktar: '3', sonbirimfiyati: '12.5', _key_scf_fatura: 7, belgeno2: 'A1' };
  expect(valuesFromInvoiceLine(line)).toMatchObject({
    tutaralinan: '37.5',
    _key_scf_fatura: { _key: 7, belgeno2: 'A1' },
  });
});

test('a save sends the present totals, not those of when the form was opened', async () => {
  const { service, shop, row } = await openFormToSign({});
  await service.session.changeLine(service.session.state.lineIds[0]!, 'miktar', '7');
  await service.save();
  const { net, m_malzemehizmet: lines } = shop.stored(row);
  expect(Number(lines[0].miktar)).toBe(7);
  expect(toBigOrZero(net).toFixed()).toBe(sumField(lines, 'tutari').toFixed());
});

test('purchased services without a service card don’t count in the total', () => {
  const received = [{ tutarverilen: '50', _key_scf_hizmetkart: { _key: 1 } }, { tutarverilen: '30' }];
  expect(computeTotals({ malzemetutari: '0.10', hizmettutari: '0.20' }, received)).toMatchObject({
    disalhizmet: '50',
    net: '50.3',
  });
});

test.each([
  ['gets the new day if nothing was entered', [], 1],
  [
    'keeps its day if something was entered, and the question before the save shows it',
    [['ilgilikisi', 'Ayşe']],
    0,
  ],
])('a new form left open overnight %s', async (_, typed, days) => {
  const { service, form } = await open(createTestServer(), { mod: 'New' });
  const [opened, now] = [today(), Date.now()];
  for (const [name, value] of typed) form.setAsUser(name!, value);
  const clock = jest.spyOn(Date, 'now').mockReturnValue(now + 24 * 3_600_000);
  await service.onNewDay();
  const asked = jest.spyOn(service.app, 'askUser');
  await service.saveChecks.confirmSave();
  expect(form.values.giristarihi).toBe(addDays(opened, days));
  expect(asked.mock.calls[0]![1].includes(`Tarih: ${formatDay(opened)}`)).toBe(!days);
  clock.mockRestore();
});
