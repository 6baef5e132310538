import { data } from '@/core/data';
import { methods } from '@/core/methods';
import { navigation } from '@/core/navigation';
import { formatNumber } from '@/core/numbers';
import { savedChanges } from '@/core/savedChanges';
import { grantRights } from '@/core/testing';
import { type CallOutcome, resultOf, type ServerCall } from '@/core/webservice';
import { OpenDocument } from '@/documents/form/openDocument';
import type { AppServices } from '@/framework/appServices';
import type { FormModel } from '@/framework/form/formModel';
import { valueName } from '@/framework/form/template';
import { askUserWith, createTestServices } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { removeLine } from '@/framework/session/editContext';
import type { SessionRecord } from '@/framework/session/sessionRecord';
import { storage } from '@/platform/storage';
import { OpenServiceForm } from '@/service/form/openServiceForm';
import { REPLY_VARIANTS } from '../demo-server/replyVariants.ts';
import type { Fault } from '../demo-server/serverSettings.ts';
import {
  advanceClock,
  advanceClockByMinute,
  createDemoCompany,
  keepClockRunning,
  saveFaults,
} from '../demo-server/testing.ts';

// A killed app holds no locks. Here it lives on, so nothing may be locked.
jest.mock('@/platform/nameLocks', () => ({ nameLocks: { tryLock: async () => true, unlock: () => {} } }));
// As in a browser, where the network can send a call twice.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  systemMayResend: true,
}));

keepClockRunning();
const demo = createDemoCompany();
demo.setLoggedInUser();
data.donem_kodu = 2;
let serial = 0;
beforeEach(async () => {
  for (const name of await storage.keys()) await storage.remove(name);
  demo.clearFaults();
  serial = demo.advanceToNextMinute();
});

type Send = (method: string, args?: any) => CallOutcome;
interface Kind {
  name: string;
  table: string;
  lines: string;
  /** The method that ends a session, and its `islem_tipi` for a save. */
  ends: string;
  saves: string;
  scans: string;
  reads: string;
  code: string;
  fresh: Values;
  /** Fills in what the server needs for a new record. */
  begin(form: FormModel): void;
  open(props: any, app: AppServices, call: ServerCall): SessionRecord<any, any, any>;
  /** Adds a product from a list. `picks` is the method that does it on the server. */
  pick(record: any, card: Values): Promise<void>;
  picks: string;
}
const ACCOUNT = '_key_scf_carikart';
const [account, other] = ['120.003', '120.001'].map(code =>
  demo.findRow('scf_carikart', 'carikartkodu', code),
);
const document = (sifType: string, sifTur: string, table: string, name: string): Kind => ({
  name,
  table,
  lines: 'm_kalemler',
  ends: 'tsifm_islem',
  saves: 'tsifm_save',
  scans: 'tsifm_barkod_islem',
  reads: 'tsifm_getir',
  code: 'multi_barcode',
  fresh: { parameters: { sifType, sifTur } },
  begin: form => form.setAsUser('_key_scf_carikart', account, account),
  open: (props, app, call) => new OpenDocument(props, () => ({}), app, call),
  pick: (record: OpenDocument, card) => record.addSelectedRows([card]),
  picks: 'tsifm_kalem_ekle',
});
const kinds: Kind[] = [
  document('FAT', '3', 'scf_fatura', 'an invoice'),
  document('SIP', '2', 'scf_siparis', 'an order'),
  {
    name: 'a service form',
    table: 'shy_servisformu',
    lines: 'm_malzemehizmet',
    ends: 'shy_islem',
    saves: 'shy_save',
    scans: 'shy_barkod_islem',
    reads: 'shy_getir',
    code: 'barkod',
    fresh: {},
    begin(form) {
      const type = demo.findRow('shy_servisformu_tipi', 'kodu', 'ARZ');
      form.setAsUser('_key_scf_carikart', account, account);
      form.setAsUser('_key_shy_servisformu_tipi', type, type);
    },
    open: (props, app, call) =>
      new OpenServiceForm(
        props,
        () => ({}),
        app,
        call,
        async () => 'iVBORw0KGgo=',
      ),
    pick: (record: OpenServiceForm, card) => record.addSelectedRows([card]),
    picks: 'shy_malzemehizmet_ekle',
  },
];

const cards = (demo.fetchResult('scf_stokkart_listele', { limit: 50 }) as Values[]).filter(
  one => one.barkodu && one.takip !== 'S' && !Number(one.ozelliksayisi),
);
const [first, second] = cards.map(one => one.barkodu as string) as [string, string];
const UNKNOWN = '8690000000017';

const pause = () => new Promise(resolve => setTimeout(resolve, 12));
const device = async () =>
  Promise.all((await storage.keys()).map(async name => [name, await storage.get(name)] as const));
/** Waits until the device has stored the newest state. */
const kept = ({ draftWriter }: SessionRecord<any, any, any>): Promise<void> =>
  draftWriter.draft!.waitUntilWritten();
globalThis.requestIdleCallback = run => setTimeout(run as () => void) as unknown as number;
const UNSENT: CallOutcome = { state: 'unknown', unsent: true };

/** Returns a server on which the next save fails in the way that the test sets as `today.kind`. */
function moody({ saves }: Kind) {
  const today: { kind?: Fault['kind'] | 'offline' } = {};
  const send: Send = (method, args) => {
    const hit = args?.islem_tipi === saves ? today.kind : undefined;
    if (hit) today.kind = undefined;
    if (hit === 'offline') return UNSENT;
    if (hit) demo.addFault({ kind: hit, method });
    return demo.callServer(method, args);
  };
  return { today, send };
}

async function visit(kind: Kind, props: Values = {}, send: Send = demo.callServer, answers: Values = {}) {
  const pop = jest.spyOn(navigation, 'pop').mockReturnValue();
  const componentId = `${kind.name} ${Math.random()}`;
  const app = createTestServices({
    server: send,
    answers: { 'Rapor ekranına gidilsin mi?': 'Vazgeç', ...answers },
  });
  const call: ServerCall = async (method, args) => send(method, args);
  const record = kind.open({ componentId, mod: 'New', ...kind.fresh, ...props }, app, call);
  await record.load();
  const closed = () => pop.mock.calls.some(([id]) => id === componentId);
  return { record, form: record.form!, asked: app.questionTitles, said: app.messages, closed };
}
const scan = (record: SessionRecord<any, any, any>, { code }: Kind, no = first) =>
  record.scanQueue.add(code, { no, miktar: '1' });

/** Returns the names of two fields that take any text. */
const textsOf = (form: FormModel): string[] =>
  form.shownFields
    .filter(field => ['text', 'note', 'txe'].includes(field.widgettype) && !field.readonly)
    .map(field => valueName(field.fieldname))
    .slice(0, 2);

/** Opens a new record and enters a customer and a line, without saving. */
async function begun(kind: Kind, send?: Send, answers?: Values) {
  const opened = await visit(kind, {}, send, answers);
  const { form } = opened;
  kind.begin(form);
  await form.waitForRules();
  for (const { fieldname } of form.missingFields()) form.setAsUser(valueName(fieldname), `N${serial}`);
  await form.waitForRules();
  scan(opened.record, kind);
  await opened.record.scanQueue.waitUntilSent();
  return opened;
}
const rows = ({ table }: Kind): Values[] =>
  demo.fetchResult(`${table}_listele`, { sorts: [{ field: '_key', sorttype: 'DESC' }], limit: 1000 });
/** Returns the record as it is stored now. */
async function stored(kind: Kind, data = rows(kind)[0]): Promise<Values> {
  const { record } = await visit(kind, { mod: 'View', data });
  return record.session.document!;
}
const amounts = (record: Values, { lines }: Kind) => record[lines].map((line: Values) => Number(line.miktar));

describe.each(kinds)('$name', kind => {
  /** Opens the record that was stored last, to be changed. */
  async function changing(send?: Send, answers?: Values) {
    const [data] = rows(kind);
    const opened = await visit(kind, { mod: 'Modify', data }, send, { 'Uyarı!': 'Devam Et', ...answers });
    const [own, other] = textsOf(opened.form) as [string, string];
    return { ...opened, own, other };
  }
  const type = async ({ form }: { form: FormModel }, name: string, text: string) => {
    form.setAsUser(name, text);
    await form.waitForRules();
  };

  test('what is typed first outlives the app, before there is a customer or a line', async () => {
    const opened = await visit(kind);
    const [name] = textsOf(opened.form) as [string];
    await type(opened, name, 'ilk not');
    await kept(opened.record);
    const { form, asked } = await visit(kind);
    expect([asked, form.values[name]]).toEqual([['Uyarı!'], 'ilk not']);
  });

  test('a server that spells everything otherwise stores the same', async () => {
    demo.setReplyVariants(...REPLY_VARIANTS);
    const { record, closed } = await begun(kind);
    await record.save();
    demo.clearFaults();
    expect([record.problem.get(), closed(), amounts(await stored(kind), kind)]).toEqual(['', true, [1]]);
  });

  test.each(saveFaults)('when the save is %s, it is stored once', async (day, saved) => {
    const before = rows(kind).length;
    const count = () => rows(kind).length - before;
    const { today, send } = moody(kind);
    const { record, closed } = await begun(kind, send);
    today.kind = day;
    // Two taps on "Kaydet" count once.
    await Promise.all([record.save(), record.save()]);
    expect([closed(), count()]).toEqual([!!saved, saved]);
    if (!saved) {
      expect(record.problem.get()).toMatch(/./);
      await record.save();
    }
    expect([closed(), count()]).toEqual([true, 1]);
    expect(amounts(await stored(kind), kind)).toEqual([1]);
    expect(await storage.keys()).toEqual([]);
  });

  test('one for last year’s books is stored once, also when its answer is lost', async () => {
    const params = { __tumdonemler: true };
    const count = () => demo.fetchResult(`${kind.table}_listele`, { params, limit: 1000 }).length;
    const before = count();
    const { today, send } = moody(kind);
    const opened = await begun(kind, send);
    await type(opened, 'tarih', '2025-12-30');
    today.kind = 'cut';
    await opened.record.save();
    expect([opened.closed(), count() - before]).toEqual([true, 1]);
  });

  test.each<[day: Fault['kind'] | 'offline', saved: boolean]>([
    ['refused', false],
    ['silent', false],
    ['offline', false],
    ['cut', true],
    ['closed', true],
    ['lost', true],
  ])('when a change is %s, it is stored once', async (day, saved) => {
    await (await begun(kind)).record.save();
    const { today, send } = moody(kind);
    const { record, closed, own, ...of } = await changing(send);
    await type(of, own, 'yeni');
    scan(record, kind, second);
    today.kind = day;
    serial = demo.advanceToNextMinute();
    await record.save();
    expect([closed(), (await stored(kind))[own] === 'yeni']).toEqual([saved, saved]);
    if (!saved) await record.save();
    expect([closed(), of.asked.includes('Bu Arada Değişmiş')]).toEqual([true, false]);
    const now = await stored(kind);
    expect([now[own], amounts(now, kind)]).toEqual(['yeni', [1, 1]]);
  });

  test.each([
    ['when its list can’t be read', 'sis_sistem_zamani_getir'],
    ['when its session can’t be read', kind.reads],
    ['when the screen is left', 'sis_sistem_zamani_getir'],
  ])('what is typed after a save that nobody answered isn’t lost, %s', async (how, reads) => {
    const before = rows(kind).length;
    const { today, send } = moody(kind);
    const first = await begun(kind, send);
    const { form, said } = first;
    const [name] = textsOf(form) as [string];
    today.kind = 'cut';
    demo.addFault({ kind: 'silent', method: reads, times: 0 });
    await first.record.save();
    demo.clearFaults();
    expect([first.closed(), first.record.problem.get()]).toEqual([
      false,
      expect.stringContaining('yapılmış olabilir'),
    ]);
    form.setAsUser(name, 'sonradan');
    await form.waitForRules();
    const isTold = said.some(text => text.includes('Önce') || text.includes('önce'));
    const isLeft = how === 'when the screen is left';
    if (isLeft) await first.record.leave();
    const { record, closed } = isLeft ? await visit(kind) : first;
    await record.save();
    expect([isLeft || closed(), rows(kind).length - before]).toEqual([true, 1]);
    // Either the text is in the stored record, or the user was told to save first.
    expect((await stored(kind))[name] === 'sonradan' || isTold).toBe(true);
  });

  test('who leaves while nobody knows whether it is stored hears of it the next time', async () => {
    const before = rows(kind).length;
    const { today, send } = moody(kind);
    const { record, asked } = await begun(kind, send);
    today.kind = 'cut';
    demo.addFault({ kind: 'silent', method: 'sis_sistem_zamani_getir' });
    await record.save();
    await record.leave();
    expect(asked).not.toContain('Değişiklik Kaydedilmedi');
    const { record: next, ...of } = await visit(kind);
    expect([of.asked, rows(kind).length - before]).toEqual([['Kaydet'], 1]);
    await next.leave();
  });

  test('it isn’t sent again before its user is asked, where a search by time finds nothing at all', async () => {
    const before = rows(kind).length;
    const { today, send } = moody(kind);
    const { record, asked, closed } = await begun(kind, send);
    // The app remembers for each login whether a list can be searched by time, so a new login begins.
    data.loginNumber++;
    demo.addFault({ kind: 'empty', field: '_cdate', times: 0 });
    today.kind = 'cut';
    for (let tries = 0; tries < 2; tries++) await record.save();
    expect([closed(), asked.at(-1), rows(kind).length - before]).toEqual([false, 'Uyarı!', 1]);
  });

  test('one without an answer is found again behind thirty newer ones just like it', async () => {
    const { today, send } = moody(kind);
    const { record, closed } = await begun(kind, send);
    today.kind = 'cut';
    demo.addFault({ kind: 'silent', method: 'sis_sistem_zamani_getir' });
    await record.save();
    advanceClockByMinute();
    serial = demo.advanceToNextMinute();
    for (let others = 0; others < 30; others++) await (await begun(kind)).record.save();
    const before = rows(kind).length;
    await record.save();
    expect([closed(), rows(kind).length - before]).toEqual([true, 0]);
  });

  test('one without an answer is found in a minute in which colleagues store more than a page of others', async () => {
    const { today, send } = moody(kind);
    const { record, closed } = await begun(kind, send);
    today.kind = 'cut';
    demo.addFault({ kind: 'silent', method: 'sis_sistem_zamani_getir' });
    await record.save();
    const [{ _key, _cdate }] = rows(kind) as [Values];
    advanceClock(20);
    demo.setClock(`${_cdate.slice(0, 16)}:20`);
    const colleague = demo.logInColleague();
    const { protocol } = record.session;
    for (let others = 0; others < 55; others++) {
      const copy = { ...kind.fresh.parameters, [protocol.openKeyField]: _key, copy_mode: true };
      const { _key: session } = resultOf<Values>(colleague(protocol.openMethod, copy))!;
      colleague(protocol.endMethod, { [protocol.sessionKeyField]: session, islem_tipi: protocol.saveAction });
    }
    const before = rows(kind).length;
    await record.save();
    expect([closed(), rows(kind).length - before]).toEqual([true, 0]);
  });

  test.each<[day: Fault['kind'], isIn: boolean, asked: string[]]>([
    ['slow', true, []],
    ['cut', true, []],
    // The server has added the code twice. The user is asked, and has that corrected.
    ['closed', true, ['Uyarı!']],
    ['lost', true, []],
    ['silent', false, []],
    ['refused', false, []],
    ['failed', false, []],
  ])('a code whose call is %s counts once, or holds the save up', async (day, isIn, asked) => {
    const before = rows(kind).length;
    const { record, closed, ...of } = await begun(kind, demo.callServer, { 'Uyarı!': 'Düzelt' });
    const already = of.asked.length;
    demo.addFault({ kind: day, method: kind.scans });
    scan(record, kind, second);
    await record.scanQueue.waitUntilSent();
    await record.session.waitForCalls();
    await new Promise(resolve => setTimeout(resolve));
    await record.session.waitForCalls();
    expect(of.asked.slice(already)).toEqual(asked);
    // The log shows the quantity that is in the record.
    if (isIn) expect(record.scanQueue.log.get()[0]?.amount).toBe('1');
    await record.save();
    // A code that didn't arrive is sent again before the user is asked whether to save without it.
    const isStored = isIn || day === 'silent';
    expect([closed(), rows(kind).length - before]).toEqual([isStored, isStored ? 1 : 0]);
    if (isStored) return expect(amounts(await stored(kind), kind)).toEqual([1, 1]);
    // A refused code is only left out if the user says so. Here he has chosen to correct it, so nothing is saved.
    expect(record.scanQueue.failedCodes).toHaveLength(1);
    for (const { id } of record.scanQueue.failedCodes) record.scanQueue.retry(id);
    await record.save();
    expect([closed(), amounts(await stored(kind), kind)]).toEqual([true, [1, 1]]);
  });

  test.each<[what: string, day: Fault['kind'], named: string[]]>([
    ['those that aren’t in are named', 'slow', [UNKNOWN]],
    // A code that may be in the record must not be sent again.
    ['the user looks where nobody can tell', 'silent', []],
  ])('when the answer to many codes got lost, %s', async (_, day, named) => {
    const { record, closed, asked } = await begun(kind);
    const already = asked.length;
    demo.addFault({ kind: 'cut', method: kind.scans });
    demo.addFault({ kind: day, method: methods.barkodOku, times: 0 });
    const codes = [first, UNKNOWN, second].map(no => ({ no, miktar: '1' }));
    expect(await record.enterCodes('multi_barcode', codes)).toBe(true);
    demo.clearFaults();
    const seen = () => record.scanQueue.failedCodes.map(({ entry }) => entry.no);
    expect([seen(), asked.slice(already).length]).toEqual([named, named.length ? 0 : 1]);
    await record.save();
    expect([seen(), closed()]).toEqual([named, !named.length]);
    expect(amounts(record.session.document!, kind)).toEqual([2, 1]);
  });

  test('the question about a code that the server has refused doesn’t wait for the record to be read again', async () => {
    const read: string[] = [];
    const { record, asked } = await begun(kind, (method, args) => {
      read.push(method);
      return demo.callServer(method, args);
    });
    scan(record, kind, UNKNOWN);
    await record.scanQueue.waitUntilSent();
    const already = asked.length;
    read.length = 0;
    await record.save();
    expect([asked.length > already, read.includes(kind.reads)]).toEqual([true, false]);
  });

  test('a code that the user does without stays out, also when it could go while he agrees to the rest', async () => {
    const { record, closed } = await begun(kind, demo.callServer, { 'Uyarı!': 'Onlarsız Kaydet' });
    demo.addFault({ kind: 'refused', method: kind.scans });
    scan(record, kind, second);
    const { askUser } = record.app;
    record.app.askUser = askUserWith(async (title, ...more) => {
      if (title === 'Kaydet') record.scanQueue.retryAll();
      await record.scanQueue.waitUntilSent();
      return askUser(title, ...more);
    });
    await record.save();
    expect([closed(), amounts(await stored(kind), kind)]).toEqual([true, [1]]);
  });

  const WITHOUT = ['Geri Dön', 'Onlarsız Kaydet'];
  type Back = [
    what: string,
    no: string,
    isTaken: boolean,
    choices: string[][],
    amounts: number[],
    ms?: number,
  ];
  test.each<Back>([
    ['that never left the phone goes when he says so', second, false, [['Şimdi Ekle', ...WITHOUT]], [1, 3]],
    ['that was taken in unheard isn’t called missing', second, true, [], [1, 3]],
    ['that the server refuses stays out', 'YOK', false, [['Şimdi Ekle', ...WITHOUT], WITHOUT], [1]],
    ['can be added on a slow line', second, false, [['Şimdi Ekle', ...WITHOUT]], [1, 3], 3500],
    ['that was taken in is found on a slow line', second, true, [], [1, 3], 3500],
  ])('once the network is back, a code %s', async (_, no, isTaken, choices, all, ms = 0) => {
    let isOff = false;
    let isSlow = false;
    const { record, closed, said } = await begun(kind, (method, args) => {
      const late = () => new Promise(resolve => setTimeout(() => resolve(demo.callServer(method, args)), ms));
      if (isSlow) return late() as unknown as CallOutcome;
      if (!isOff) return demo.callServer(method, args);
      if (isTaken && method === kind.scans) demo.callServer(method, args);
      return { state: 'unknown' };
    });
    const asked: (readonly string[])[] = [];
    record.app.askUser = askUserWith(async (title, _text, given) => {
      const isMissing = given.includes('Onlarsız Kaydet');
      if (isMissing && !isOff) asked.push(given);
      // He saves without the code if he can't add it now. Without a connection he doesn't confirm the save.
      if (isMissing) return given.find(one => one !== 'Geri Dön');
      return isOff && title === 'Kaydet' ? undefined : given[0];
    });
    isOff = true;
    scan(record, kind, no);
    record.scanQueue.typeQuantity('3');
    await record.save();
    isOff = false;
    isSlow = ms > 0;
    const saved = record.save();
    if (isSlow) await jest.advanceTimersByTimeAsync(20 * ms);
    await saved;
    isSlow = false;
    expect([asked, closed(), amounts(await stored(kind), kind)]).toEqual([choices, true, all]);
    expect(said.some(text => text.includes('ama eklenmiş'))).toBe(isTaken);
  });

  test('who saves right after a code that the network has doubled reads the total once that is put right', async () => {
    const { record, closed } = await begun(kind);
    const read: string[] = [];
    record.app.askUser = askUserWith(async (title, text, [first]) => {
      if (title === 'Kaydet') read.push(text);
      else await pause();
      return first;
    });
    demo.addFault({ kind: 'closed', method: kind.scans });
    scan(record, kind, second);
    await record.save();
    const { net, nettutar = net } = rows(kind)[0]!;
    expect([closed(), read]).toEqual([true, [expect.stringContaining(formatNumber(nettutar, 2))]]);
    expect(amounts(await stored(kind), kind)).toEqual([1, 1]);
  });

  type Begun = Awaited<ReturnType<typeof begun>>;
  // A service form is sent with the values in its fields, so a change of them needs no second question.
  const anew = kind.lines === 'm_kalemler' ? 2 : 1;
  test.each<[what: string, times: number, does: (of: Begun) => unknown]>([
    ['a code', 2, ({ record }) => scan(record, kind, second)],
    ['picked goods', 2, ({ record }) => kind.pick(record, { ...cards[2]!, selectedMiktar: '4' })],
    ['a line less', 2, ({ record: { context, session } }) => removeLine(context, session.state.lineIds[1]!)],
    ['another customer', anew, ({ form }) => form.setAsUser(ACCOUNT, other, other)],
    ['a text', anew, ({ form }) => form.setAsUser(textsOf(form)[0]!, 'Acele')],
  ])('who agrees in a dead spot reads it anew once it turns out to have %s', async (_, times, does) => {
    let isOff = false;
    let isTaken = false;
    const of = await begun(kind, (method, args) => {
      if (!isOff) return demo.callServer(method, args);
      // The first call arrives, but its answer is lost.
      if (!isTaken && /^(tsifm|shy)_/.test(method) && method !== kind.reads) {
        isTaken = true;
        demo.callServer(method, args);
      }
      return { state: 'unknown' };
    });
    const { record, form, closed } = of;
    await kind.pick(record, { ...cards[3]!, selectedMiktar: '1' });
    const read: string[] = [];
    record.app.askUser = askUserWith(async (title, text, given) => {
      // The connection is back while the user reads the question.
      if (title === 'Kaydet') isOff = false;
      if (title !== 'Kaydet') return given.at(-1);
      read.push(text);
      return given[0];
    });
    isOff = true;
    await does(of);
    await form.waitForRules();
    await record.save();
    const { _key_scf_carikart: customer } = await stored(kind);
    const { net, nettutar = net } = rows(kind)[0]!;
    expect([closed(), read.length]).toEqual([true, times]);
    expect(read.at(-1)).toContain(formatNumber(nettutar, 2));
    expect(read.at(-1)).toContain(customer.unvan);
  });

  test.each<[what: 'picks' | 'scans', day: Fault['kind'], failed: number]>([
    ['picks', 'silent', 0],
    ['picks', 'cut', 0],
    ['scans', 'silent', 1],
    ['scans', 'cut', 0],
  ])('what comes in beside it is not taken for what got lost: %s, %s', async (what, day, failed) => {
    const { record, closed } = await begun(kind);
    demo.addFault({ kind: day, method: kind[what] });
    const picked = kind.pick(record, { ...cards[2]!, selectedMiktar: '1' });
    scan(record, kind, second);
    await Promise.all([picked, record.scanQueue.waitUntilSent()]);
    expect(record.scanQueue.failedCodes).toHaveLength(failed);
    for (const { id } of record.scanQueue.failedCodes) record.scanQueue.retry(id);
    await record.scanQueue.waitUntilSent();
    await record.save();
    expect([closed(), amounts(await stored(kind), kind)]).toEqual([true, [1, 1, 1]]);
  });

  test.each([
    ['before', false],
    ['after', true],
  ])('goods that were picked come back when the app is closed %s the server has them', async (_, does) => {
    const { record } = await begun(kind, (method, args) => {
      const outcome = method !== kind.picks || does ? demo.callServer(method, args) : undefined;
      return method === kind.picks ? (new Promise(() => {}) as never) : outcome!;
    });
    void kind.pick(record, { ...cards[2]!, selectedMiktar: '4' });
    await pause();
    await kept(record);
    const next = await visit(kind);
    expect([next.asked[0], amounts(next.record.session.document!, kind)]).toEqual(['Uyarı!', [1, 4]]);
    await next.record.leave();
  });

  test('goods that were picked without a connection come back, too, when the app is closed over the question', async () => {
    let isOff = false;
    const { record } = await begun(kind, (...sent) => (isOff ? UNSENT : demo.callServer(...sent)));
    isOff = true;
    scan(record, kind, second);
    await record.scanQueue.waitUntilSent();
    record.app.askUser = () => new Promise(() => {});
    void kind.pick(record, { ...cards[2]!, selectedMiktar: '4' });
    await pause();
    await kept(record);
    const next = await visit(kind);
    await next.record.scanQueue.waitUntilSent();
    expect(amounts(next.record.session.document!, kind).sort()).toEqual([1, 1, 4]);
    await next.record.leave();
  });

  test('what was entered outlives the app, and what was being saved is stored once', async () => {
    const before = rows(kind).length;
    const count = () => rows(kind).length - before;
    const never = new Promise<never>(() => {});
    let left: ReturnType<typeof device> | undefined;
    /** The app is killed as soon as this call goes out: with the work done, or before. */
    const killed =
      (does: boolean, isHit: (method: string, args: any) => boolean): Send =>
      (method, args) => {
        if (!isHit(method, args)) return demo.callServer(method, args);
        left ??= device();
        if (does) demo.callServer(method, args);
        return never as never;
      };
    const reopen = async (send?: Send) => {
      while (!left) await pause();
      const found = (await left)!;
      for (const name of await storage.keys()) await storage.remove(name);
      for (const [name, text] of found) await storage.set(name, text!);
      left = undefined;
      return visit(kind, {}, send);
    };
    const isSave = (_: string, args: any) => args?.islem_tipi === kind.saves;

    const first = await begun(
      kind,
      killed(false, (_, args) => JSON.stringify(args?.barkod_seri_bilgisi ?? '').includes(second)),
    );
    scan(first.record, kind, second);
    const [text] = textsOf(first.form) as [string];
    first.form.setWhileTyping(text, 'yarım kalan');
    await kept(first.record);
    left = device();
    const next = await reopen(killed(false, isSave));
    expect([next.asked, next.form.values[text]]).toEqual([['Uyarı!'], 'yarım kalan']);
    await next.record.scanQueue.waitUntilSent();
    expect(amounts(next.record.session.document!, kind)).toEqual([1, 1]);
    void next.record.save();

    const third = await reopen(killed(true, isSave));
    expect([third.asked, count()]).toEqual([['Uyarı!'], 0]);
    void third.record.save();

    const last = await reopen();
    expect([last.asked, count()]).toEqual([['Kaydet'], 1]);
    expect(last.record.session.lines).toHaveLength(0);
    expect(amounts(await stored(kind), kind)).toEqual([1, 1]);

    // A draft that the user gives up is deleted.
    scan(last.record, kind);
    await last.record.scanQueue.waitUntilSent();
    await kept(last.record);
    expect(await storage.keys()).not.toEqual([]);
    await last.record.leave();
    expect(await storage.keys()).toEqual([]);
  });

  test('what a colleague has changed meanwhile stays, and what both have changed is asked about', async () => {
    await (await begun(kind)).record.save();
    const mine = await changing();
    const theirs = await changing();
    await type(theirs, theirs.other, 'onların');
    scan(theirs.record, kind, second);
    serial = demo.advanceToNextMinute();
    await theirs.record.save();
    await type(mine, mine.own, 'benim');
    scan(mine.record, kind);
    serial = demo.advanceToNextMinute();
    await mine.record.save();
    expect([mine.closed(), mine.asked.includes('Bu Arada Değişmiş')]).toEqual([true, false]);
    const now = await stored(kind);
    expect(now).toMatchObject({ [mine.own]: 'benim', [mine.other]: 'onların' });
    expect(amounts(now, kind)).toEqual([2, 1]);

    // The back key is no answer, so nothing is sent.
    for (const [answer, wins] of [
      ['Benimki Kalsın', 'benim'],
      ['Sunucudaki Kalsın', 'onların'],
      [null, 'onların'],
    ] as const) {
      const [one, another] = [await changing(undefined, { 'Bu Arada Değişmiş': answer }), await changing()];
      await type(another, another.own, `onların ${answer}`);
      serial = demo.advanceToNextMinute();
      await another.record.save();
      await type(one, one.own, `benim ${answer}`);
      serial = demo.advanceToNextMinute();
      await one.record.save();
      // He isn't asked to confirm the save again: he has just read and decided what differs.
      expect(one.asked.filter(title => title !== 'Rapor ekranına gidilsin mi?')).toEqual([
        'Kaydet',
        'Bu Arada Değişmiş',
      ]);
      expect(one.closed()).toBe(!!answer);
      expect((await stored(kind))[one.own]).toBe(`${wins} ${answer}`);
      if (answer) continue;
      await one.record.save();
      expect(one.asked.filter(title => title === 'Bu Arada Değişmiş')).toHaveLength(2);
    }
  });

  test('who lets a colleague’s change stand keeps it, also when that gets no answer', async () => {
    await (await begun(kind)).record.save();
    const [mine, theirs] = [
      await changing(undefined, { 'Bu Arada Değişmiş': 'Sunucudaki Kalsın' }),
      await changing(),
    ];
    await type(theirs, theirs.own, 'onların');
    serial = demo.advanceToNextMinute();
    await theirs.record.save();
    await type(mine, mine.own, 'benim');
    serial = demo.advanceToNextMinute();
    demo.addFault({ kind: 'silent', field: 'onların' });
    for (let tries = 0; tries < 2 && !mine.closed(); tries++) await mine.record.save();
    expect([mine.closed(), (await stored(kind))[mine.own]]).toEqual([true, 'onların']);
  });

  test('a change that never arrived isn’t called stored because a colleague has stored another one', async () => {
    const { lines } = kind;
    type Change = [
      does: (of: Awaited<ReturnType<typeof changing>>) => unknown,
      seen: (doc: Values) => unknown,
    ];
    const changes: Change[] = [
      [of => type(of, of.own, ''), doc => doc.own],
      [
        ({ record: { session } }) => session.changeLine(session.state.lineIds[0]!, 'birimfiyati', '15'),
        doc => Number(doc[lines][0].birimfiyati),
      ],
    ];
    const { own, ...first } = await begun(kind).then(of => ({ ...of, own: textsOf(of.form)[0]! }));
    await type(first, own, 'önce');
    await first.record.save();
    for (const [does, seen] of changes) {
      /** Sends the save, and lets no later answer arrive. */
      const send: Send = (method, args) => {
        if (args?.islem_tipi === kind.saves) demo.addFault({ kind: 'silent', times: 0 });
        return demo.callServer(method, args);
      };
      const [mine, theirs] = [await changing(send), await changing()];
      await does(mine);
      const wanted = seen({ ...mine.record.session.document, own: '' });
      await mine.record.save();
      demo.clearFaults();
      await mine.record.leave();
      await type(theirs, theirs.other, `onların ${wanted}`);
      serial = demo.advanceToNextMinute();
      await theirs.record.save();
      const { record, asked } = await changing(undefined, { 'Uyarı!': 'Tamam' });
      await record.save();
      const now = await stored(kind);
      expect([asked[0], seen({ ...now, own: now[own] ?? '' })]).toEqual(['Uyarı!', wanted]);
    }
  });

  test('whoever changes one that a colleague has deleted reads that it is gone, and so does the list', async () => {
    await (await begun(kind)).record.save();
    const { record, closed, own, ...of } = await changing();
    await type(of, own, 'yeni');
    demo.fetchResult(`${kind.table}_sil`, { key: rows(kind)[0]!._key });
    const listed = savedChanges.count();
    await record.save();
    expect([closed(), record.problem.get()]).toEqual([false, expect.stringMatching(/bulunamadı|silinmiş/)]);
    expect(savedChanges.count()).toBeGreaterThan(listed);
    await record.leave();
  });
});

test('an agreed rate stays on another day without a question, also once the app was closed', async () => {
  const invoice = document('FAT', '3', 'scf_fatura', '');
  const { record, form } = await begun(invoice);
  const dollar = demo.findRow('sis_doviz', 'adi', 'USD');
  for (const [name, value] of Object.entries({ _key_sis_doviz: dollar, dovizkuru: '37.5' })) {
    form.setAsUser(name, value);
    await form.waitForRules();
  }
  record.app.askUser = jest.fn();
  form.setAsUser('tarih', `${new Date().getFullYear()}-01-05`);
  await form.waitForRules();
  expect(record.app.askUser).not.toHaveBeenCalled();
  await kept(record);
  const next = await visit(invoice, {}, demo.callServer);
  await next.form.waitForRules();
  expect(Number(next.record.session.document!.dovizkuru)).toBe(37.5);
  await next.record.leave();
});

const basket = demo.findRow('scf_stokkart', 'stokkartkodu', 'OZL-EK');
const [order] = demo.fetchResult('scf_siparis_listele', {
  filters: [{ field: 'fisno', operator: '=', value: 'SP000031' }],
});
describe.each<[what: string, sifTur: string, by: string, ask: (record: any) => unknown, value: string]>([
  [
    'the material that goes with a stock',
    '3',
    'ek_malzemeler',
    ({ scanQueue }) => scanQueue.add('multi_barcode', { no: basket.barkodu, miktar: '1' }),
    '1 1',
  ],
  [
    'an order whose number was read',
    '3',
    'yenikalemekle',
    ({ scanQueue }) => scanQueue.add('multi_barcode', { no: order.fisno, miktar: '1' }),
    '6 1 2 3',
  ],
  ['the usual withholding', '1', 'stopaj_uygula', ({ form }) => form.emit('tab:Stopaj'), '20'],
])('%s, which its user has agreed to', (_, sifTur, field, ask, value) => {
  test.each(['silent', 'cut', 'lost'] as const)('is in the invoice once, when that call is %s', async day => {
    grantRights();
    const invoice = document('FAT', sifTur, 'scf_fatura', '');
    const { record, form } = await visit(invoice);
    invoice.begin(form);
    await form.waitForRules();
    demo.addFault({ kind: day, field });
    ask(record);
    await form.waitForRules();
    await record.scanQueue.waitUntilSent();
    await record.session.rereadRecord();
    const now = record.session.document!;
    expect(sifTur === '1' ? `${Number(now.stopajyuzde)}` : amounts(now, invoice).join(' ')).toBe(value);
    await record.leave();
  });
});

test.each<[how: string, about: string, add: (record: any) => unknown]>([
  [
    'scanned',
    'barkod_seri_bilgisi',
    ({ scanQueue }) => scanQueue.add('multi_barcode', { no: basket.barkodu, miktar: '1' }),
  ],
  ['picked', 'mlzm_hizmet_list', record => record.addSelectedRows([{ ...basket, selectedMiktar: '1' }])],
])(
  'what goes with a stock is offered when it was %s, also when that answer is lost',
  async (_, field, add) => {
    grantRights();
    const invoice = document('FAT', '3', 'scf_fatura', '');
    const { record, form } = await visit(invoice);
    invoice.begin(form);
    await form.waitForRules();
    demo.addFault({ kind: 'cut', field });
    await add(record);
    await record.scanQueue.waitUntilSent();
    expect(amounts(record.session.document!, invoice)).toEqual([1, 1]);
    await record.leave();
  },
);

test('a further piece of a stock brings no more of what goes with it, nor one that is taken out, also when their answers are lost', async () => {
  grantRights();
  const invoice = document('FAT', '3', 'scf_fatura', '');
  const { record, form } = await visit(invoice);
  invoice.begin(form);
  await form.waitForRules();
  const after: number[][] = [];
  for (const miktar of ['1', '1', '-1']) {
    if (after.length) demo.addFault({ kind: 'cut', field: 'barkod_seri_bilgisi' });
    record.scanQueue.add('multi_barcode', { no: basket.barkodu, miktar });
    await record.scanQueue.waitUntilSent();
    after.push(amounts(record.session.document!, invoice));
  }
  expect(after).toEqual([
    [1, 1],
    [2, 1],
    [1, 1],
  ]);
  await record.leave();
});

// When a login is lost, its open invoice is rebuilt, at the prices of that time.
test.each<[when: string, method: string, price: string, rises: number, times: number]>([
  ['with its save', 'tsifm_islem', 'a new price', 2, 2],
  ['while it is being paid', 'scf_odeme_plani_listele', 'a new price', 2, 2],
  ['with its save', 'tsifm_islem', 'the same price', 1, 1],
  ['while it is being paid', 'scf_odeme_plani_listele', 'the same price', 1, 1],
])(
  'an invoice whose login drops %s (%s) is paid for what is stored: %s',
  async (_, method, _price, rises, times) => {
    const { fresh, ...invoice } = document('FAT', '3', 'scf_fatura', '');
    const cash = { ...invoice, fresh: { parameters: { ...fresh.parameters, isKasaFisi: true } } };
    const { record, form, closed } = await begun(cash, demo.callServer, { 'Uyarı!': 'Devam Et' });
    form.setAsUser('_key_scf_kasa', demo.fetchResult('scf_kasakart_listele')[0]._key);
    const { _key } = record.session.lines[0]!._key_kalemturu;
    const paid: string[] = [];
    record.app.openScreen = async (_screen, { session }: Values) => {
      paid.push(session.document.net);
      if (paid.length > 1) return { _odemeler: [{ tutar: paid.at(-1) }], uuid: '' };
      const [unit] = demo.fetchResult('scf_stokkart_getir', { key: _key }).m_birimler;
      const m_birimler = [{ ...unit, fiyat2: rises * unit.fiyat2 }];
      demo.callAsColleague('scf_stokkart_guncelle', { kart: { _key, m_birimler } }, 'demo');
      demo.addFault({ kind: 'lost', method });
      demo.callServer('scf_odeme_plani_listele');
      return { _odemeler: [{ tutar: paid[0] }], uuid: '' };
    };
    await record.save();
    const { net } = await stored(cash);
    expect([closed(), paid.length, Number(paid.at(-1))]).toEqual([true, times, Number(net)]);
  },
);
