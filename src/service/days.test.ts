import type { AlertType } from '@/core/enums';
import { type CallOutcome, resultOf, type ServerCall } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import type { FormModel } from '@/framework/form/formModel';
import { askUserWith, createTestServices } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import {
  CALL_FAULTS,
  createDemoCompany,
  createRandom,
  createTypist,
  testRandomDays,
} from '../../demo-server/testing.ts';

/**
 * Plays random days of a technician who opens, changes and saves service forms, while the network fails, the app is
 * closed and colleagues change the same forms. Checks that each stored form has one signature, for the total that is
 * stored. A failed day prints what happened. DAYS=500 plays more days, DAY=7 begins with that one.
 */

/** The device's storage. It stays when the app is closed, and takes nothing more from an app that was killed. */
const mockDevice = { files: new Map<string, string>(), run: 0 };
jest.mock('@/platform/storage', () => {
  // The imports above load this before `mockDevice` exists.
  const run = mockDevice?.run;
  const write = async (change: () => unknown) => {
    if (run === mockDevice.run) change();
  };
  return {
    storage: {
      get: async (name: string) => mockDevice.files.get(name),
      set: (name: string, text: string) => write(() => mockDevice.files.set(name, text)),
      remove: (name: string) => write(() => mockDevice.files.delete(name)),
      keys: async () => [...mockDevice.files.keys()],
    },
  };
});
// As in a browser: only there the network doubles anything.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  systemMayResend: true,
}));
jest.mock('@/framework/drafts/deviceCipher');

const LATE_MS = 20_000;
const never = new Promise<never>(() => {});
const wait = (ms: number) => new Promise<void>(resolve => setTimeout(resolve, ms));

/** A signature that the customer has given. `at`, `gone`: when, counted in events. */
interface Drawn {
  png: string;
  /** The text that he read. */
  about: string;
  at: number;
  /** The form's step at that moment. */
  stood?: string;
  /** Form and step for which the server has stored it. */
  form?: string;
  process?: string;
  /** When it was deleted from the server. */
  gone?: number;
}
/**
 * A change of a form that the server has stored. `about`: the text that a customer signs for the form as it is then.
 */
interface Stored {
  time: number;
  at: number;
  form: string;
  process: string;
  about: string;
}

const text = (key: unknown) => String((key as Values)?._key ?? key);
const FORM = 'shy_servisformu';
const STEP = '_key_shy_servisformu_tipi_sureci';
async function walk(seed: number, where: number): Promise<void> {
  const { chance, integerBelow, pick: one } = createRandom(seed);
  const log: string[] = [];
  const tell = (line: string) => void log.push(`${new Date().toISOString().slice(11, 19)} ${line}`);
  mockDevice.files.clear();
  const demo = createDemoCompany('demo', where);
  const chosen = await demo.fetchLoginData();
  const processes: Values[] = demo.fetchResult('shy_servisformu_tipi_sureci_getir');
  const signs = (key: unknown) =>
    processes.find(each => text(each) === text(key))?.mobilimzapenceresiac === 't';
  const rows = (): Values[] => demo.fetchResult(`${FORM}_listele`, { limit: 1000 });
  const rowOf = (key: unknown) => rows().find(each => text(each) === text(key));
  const openForms = () =>
    rows()
      .filter(each => each.durum === 'A')
      .slice(0, 4);
  const stepsOf = (row: Values) =>
    processes.filter(
      each =>
        text(each._key_shy_servisformu_tipi) === text(row._key_shy_servisformu_tipi) &&
        each.kapanissureci !== 't',
    );
  const signatures = (): Values[] => demo.fetchResult(`${FORM}_imza_listele`, { limit: 1000 });

  // ---- what happens, in order
  let at = 0;
  const drawn: Drawn[] = [];
  const stored: Stored[] = [];
  /** What the app has last read of each form, as a text to sign. A colleague's later change can't be in it. */
  const read = new Map<string, string>();
  const movedOn = new Set<string>();
  const addedTo = new Set<string>();
  /** Questions about new forms that may be stored, if the user gave up. Such forms may stay unsigned. */
  const givenUp: string[] = [];
  const wrong: string[] = [];
  let isBad = true;
  let silences = 0;

  /**
   * Lets the server carry out a call, and notes the result. `sentAt`: when it was sent, if the app has given it up
   * since.
   */
  function work(method: string, args: Values, sentAt?: number): CallOutcome {
    const before = method === `${FORM}_imza_sil` ? signatures() : [];
    const outcome = demo.callServer(method, args);
    const sent = args.kart ?? {};
    if (outcome.state !== 'done') return outcome;
    if (method === `${FORM}_listele`)
      for (const row of outcome.reply.result as any[]) read.set(text(row), app.row.textToSign(row));
    const its = (png: string) => drawn.find(each => each.png === png)!;
    const signed = method === `${FORM}_imza_ekle` && rowOf(sent._key_shy_servisformu);
    // Not checked for the form that is open, which is signed before it is saved, nor for late signatures, which are
    // deleted later.
    const isOnTime = sentAt === undefined;
    if (isOnTime && signed && text(signed[STEP]) === text(sent[STEP]) && text(signed) !== changing) {
      const { about } = its(sent.data);
      const now = read.get(text(signed));
      if (about !== now) wrong.push(`signs ${about}, it is ${now}`);
    }
    if (signed)
      Object.assign(its(sent.data), {
        form: text(sent._key_shy_servisformu),
        process: text(sent[STEP]),
        gone: undefined,
      });
    for (const { data } of before) if (!signatures().some(each => each.data === data)) its(data).gone = ++at;
    const isSave = args.islem_tipi === 'shy_save';
    if (isSave) arrived.set(writing, true);
    if (method === `${FORM}_sil`) wrong.push(`deleted: ${args.key}`);
    if (isSave || method === `${FORM}_guncelle`) {
      const row = rowOf(isSave ? outcome.reply.result : sent)!;
      // The same change, sent again by the network or the user, counts once.
      const isSame = (one: Stored) => one.form === text(row) && one.process === text(row[STEP]);
      if (stored.some(one => one.time === Date.now() || (!isOnTime && one.at > sentAt && isSame(one))))
        return outcome;
      stored.push({
        time: Date.now(),
        at: ++at,
        form: text(row),
        process: text(row[STEP]),
        about: isSave ? app.row.textToSign(row) : read.get(text(row))!,
      });
      tell(`  stored ${row.fisno} ${row.surecack} ${row.aciklama}`);
    }
    return outcome;
  }

  /** A colleague adds material to a form. */
  function addMaterial({ _key }: Values): CallOutcome {
    const office = demo.logInColleague('teknisyen');
    const { _key: shy_key } = resultOf(office('shy_getir', { shy_key: _key })) as Values;
    const codes = { barkod_seri_bilgisi: [{ no: '2000042000011', miktar: '1' }], kalem_index: null };
    office('shy_barkod_islem', { shy_key, islem_tipi: 'barkod', ...codes, params: {} });
    return office('shy_islem', { shy_key, islem_tipi: 'shy_save', params: {} });
  }

  function colleague(row = one(openForms())): void {
    if (chance(0.5)) {
      addedTo.add(text(row));
      tell(`  a colleague adds to ${row.fisno} ${addMaterial(row).state}`);
      return;
    }
    const step = one(stepsOf(row).filter(each => !signs(each)));
    const change = step && chance(0.5) ? { [STEP]: step._key } : { oncelik: '2' };
    if (STEP in change) movedOn.add(text(row));
    const { state } = demo.callAsColleague(
      `${FORM}_guncelle`,
      { kart: { _key: row._key, ...change } },
      'teknisyen',
    );
    tell(`  a colleague changes ${row.fisno} ${step?.aciklama} ${state}`);
  }

  // ---- the app, until it is killed
  function launch() {
    mockDevice.run++;
    jest.resetModules();
    const { run } = mockDevice;
    const { data } = jest.requireActual<typeof import('@/core/data')>('@/core/data');
    const { navigation } = jest.requireActual<typeof import('@/core/navigation')>('@/core/navigation');
    const form = jest.requireActual<typeof import('./form/openServiceForm')>('./form/openServiceForm');
    const list = jest.requireActual<typeof import('./list/formChanges')>('./list/formChanges');
    const signature = jest.requireActual<typeof import('./signSavedForms')>('./signSavedForms');
    const row = jest.requireActual<typeof import('./serviceFormRow')>('./serviceFormRow');
    data.datalogin = { ...data.datalogin, uye_kodu: 'demo', user_name: 'demo', password: 'demo' };
    Object.assign(data, chosen, { session_id: 'in' });
    const pop = jest.spyOn(navigation, 'pop').mockReturnValue();
    const isOn = () => run === mockDevice.run;
    const alive = async <T>(value: T): Promise<T> => (isOn() ? value : never);

    const callServer: ServerCall = async (method, args = {}, { ms = 60_000 } = {}) => {
      if (!isOn()) return never;
      const isWork = /_(islem|ekle|guncelle|sil)$/.test(method);
      const odd = isBad && chance(isWork ? 0.3 : 0.07) ? one(CALL_FAULTS) : undefined;
      const kills = isBad && chance(isWork ? 0.05 : 0.01);
      const late =
        isBad && chance(0.05) ? 5000 + integerBelow(40_000) : 50 + integerBelow(isBad ? 2000 : 100);
      if (odd || kills || isWork)
        tell(`  ${method} ${args.islem_tipi ?? ''} ${odd ?? ''} ${kills ? 'KILLED' : ''} ${late}`);
      if (args.islem_tipi === 'shy_save') arrived.set(writing, false);
      if (kills && chance(0.5)) return kill();
      if (odd === 'offline') return alive({ state: 'unknown', unsent: true });
      // Every other call without an answer is carried out after the app has given it up.
      const sentAt = at;
      if (odd === 'silent' && silences++ % 2) void wait(ms + LATE_MS).then(() => work(method, args, sentAt));
      if (odd === 'silent') return wait(ms).then(() => alive({ state: 'unknown' }));
      await wait(late / 2);
      if (isBad && chance(0.02)) colleague();
      if (odd === 'refused') return alive({ state: 'refused', reply: { code: 202 }, reasons: ['Olmaz'] });
      if (odd === 'failed') return alive({ state: 'refused', reply: { code: 501 }, reasons: ['Olmadı'] });
      if (odd === 'lost') demo.addFault({ kind: 'lost', method });
      if (odd === 'closed') work(method, args);
      const outcome = work(method, args);
      if (kills) return kill();
      if (odd === 'lost') data.reloginNumber++;
      if (odd === 'cut') return alive({ state: 'unknown' });
      await wait(Math.min(late / 2, ms));
      return alive(late > ms ? { state: 'unknown' } : outcome);
    };
    const ask = async (
      title: string,
      question: string,
      choices: readonly string[] = ['Tamam'],
      _?: AlertType,
    ) => {
      if (!isOn()) return never;
      await wait(500);
      if (isBad && chance(0.02)) return kill();
      const answer = answerTo(choices);
      if (question.includes('kaydedilmiş olabilir') && answer === 'Vazgeç') givenUp.push(question);
      tell(`  ? ${title}: ${question.replaceAll('\n', ' / ')} [${choices}] -> ${answer}`);
      return alive(answer);
    };
    const sign = async (about: string) => {
      if (!isOn()) return never;
      await wait(3000);
      if (isBad && chance(0.05)) return kill();
      if (isBad && chance(0.1)) return undefined;
      const row = rows().find(each => each.durum === 'A' && each.fisno === about.split('\n')[0]);
      if (isBad && chance(0.3)) colleague(row);
      const png = `iVBORw0KGgo${drawn.length}`;
      drawn.push({ png, about, at: ++at, stood: row && text(row[STEP]) });
      tell(`  signed ${png}: ${about.replaceAll('\n', ' / ')}`);
      return alive(png);
    };
    const { userSettings } =
      jest.requireActual<typeof import('@/framework/appServices')>('@/framework/appServices').appServices;
    const io: AppServices = {
      ...createTestServices(),
      userSettings,
      callServer,
      askUser: askUserWith(ask),
      showMessage: said => tell(`  ! ${said}`),
    };
    return { isOn, io, sign, call: callServer, pop, form, list, signature, row, ...createTypist(alive) };
  }
  function kill(): Promise<never> {
    tell('  KILLED');
    mockDevice.run++;
    return never;
  }

  /** Whether the last save of each form has arrived. The user looks that up before he answers a question about it. */
  const arrived = new Map<string, boolean>();
  let writing = '';
  /** Key of the stored form that is open. */
  let changing = '';
  function answerTo(choices: readonly string[]): string | undefined {
    if (choices.includes('Tekrar Gönder'))
      return arrived.get(writing)
        ? one(['Evet', 'Vazgeç'].filter(each => choices.includes(each)))
        : 'Tekrar Gönder';
    const possible = choices.filter(each => each !== 'Formu Sil');
    return isBad && chance(0.3) ? one([...possible, undefined]) : possible[0];
  }

  let app = launch();
  let beside: Promise<void> | undefined;
  /** Waits until that is done or the app is killed. Then starts the app again. */
  async function until(doing: Promise<unknown>): Promise<void> {
    let isDone = false;
    void doing.then(
      () => {
        isDone = true;
      },
      error => {
        isDone = true;
        wrong.push(`failed: ${error.stack}`);
      },
    );
    for (let turn = 0; !isDone && app.isOn(); turn++) {
      await new Promise(setImmediate);
      if (!isDone) await jest.advanceTimersToNextTimerAsync();
      if (turn > 20_000) {
        wrong.push('hangs');
        return;
      }
    }
    if (!app.isOn()) {
      await jest.advanceTimersByTimeAsync(3000 + integerBelow(60_000));
      app = launch();
      tell('launched');
      beside = visitList();
    }
  }
  /** Opening the list goes on with pending signatures. */
  const visitList = (): Promise<void> => app.signature.finishPendingSignatures(app.io, app.sign);

  // ---- what he does
  async function edit(props: Values, enter: (form: FormModel) => unknown) {
    const { OpenServiceForm } = app.form;
    changing = props.data ? text(props.data) : '';
    const componentId = `form ${++at}`;
    const service = new OpenServiceForm(
      { componentId, mod: 'New', ...props },
      () => ({}),
      app.io,
      app.call,
      app.sign,
    );
    const isClosed = () => app.pop.mock.calls.some(([id]) => id === componentId);
    await service.load();
    const { form } = service;
    if (!form || isClosed()) return;
    // In the evening only drafts are finished.
    if (!isBad && !(service as any).hasUnsavedChanges) return service.leave();
    await enter(form);
    writing = form.values.fisno;
    await form.waitForRules();
    if (chance(0.5)) await service.enterCodes('barkod', [{ no: '2000042000011', miktar: '1' }]);
    for (let turn = 0; turn < 5 && !isClosed(); turn++) {
      await service.save();
      if (isClosed()) return;
      if (isBad && chance(0.3)) break;
      if (chance(0.3)) {
        await app.fillField(form, 'ilgilikisi', `Kişi ${at}`);
        await form.waitForRules();
      }
      if (chance(0.2)) await service.enterCodes('barkod', [{ no: '2000042000011', miktar: '1' }]);
    }
    if (!isClosed()) await service.leave();
    if (!isClosed()) service.onScreenRemoved();
  }
  const account = demo.findRow('scf_carikart', 'carikartkodu', '120.003');
  const type = demo.findRow('shy_servisformu_tipi', 'kodu', 'ATL');
  const doings = {
    async bringsOne() {
      await edit({}, async form => {
        const job = form.values.aciklama || `İş ${++at}`;
        await app.fillField(form, 'fisno', job.replace('İş ', 'SRV9'));
        form.setAsUser('_key_scf_carikart', account, account);
        form.setAsUser('_key_shy_servisformu_tipi', type, type);
        await app.fillField(form, 'aciklama', job);
      });
    },
    async changesOne() {
      const data = one(openForms());
      await edit({ mod: 'Modify', data }, form => {
        if (chance(0.6)) form.setAsUser(STEP, one(stepsOf(data))._key);
        else return app.fillField(form, 'ilgilikisi', `Kişi ${++at}`);
      });
    },
    async movesOneOn() {
      if (chance(0.5)) beside = visitList();
      // Time for finding the form and its menu entry.
      await wait(5000);
      const row: any = one(openForms());
      const process: any = one(stepsOf(row).filter(each => text(each) !== text(row[STEP])));
      const solution = text(demo.findRow('shy_soruncozumturu', 'turu', 'C'));
      const askForWork = async () => ({ solution, time: '1', unit: 'S' as const, text: 'Conta yenilendi' });
      tell(`  ${row.fisno} to ${process.aciklama}`);
      await app.list.changeStep(app.io, row, process, { askForSignature: app.sign, askForWork });
    },
    looksAtTheList: visitList,
  };

  tell('begins');
  const names = Object.keys(doings) as (keyof typeof doings)[];
  for (let turn = 0; turn < 7; turn++) {
    const name = one(names);
    tell(name);
    await until(doings[name]());
  }
  isBad = false;
  for (let evening = 0; evening < 2; evening++) {
    tell('evening');
    void kill();
    // After this time no earlier call can arrive any more.
    await jest.advanceTimersByTimeAsync(5 * 60_000);
    await until(never);
    await until(beside!);
    await until(edit({}, () => {}));
    for (const data of rows().filter(each => each.durum === 'A'))
      await until(edit({ mod: 'Modify', data }, () => {}));
    await until(visitList());
  }

  // ---- how it ends
  const all = signatures();
  const isFor = ({ about }: Drawn, stored: string) => about === stored;
  /** Returns the signatures for a stored change. Stored forms are signed before the save, new ones after it. */
  const signaturesOf = ({ at: when, form, process, about }: Stored) => {
    const its = drawn.filter(each => each.form === form && each.process === process);
    const earlier = its.filter(each => each.at < when && !(each.gone! < when));
    const before = earlier.findLast(each => isFor(each, about)) ?? earlier.at(-1);
    const after = its.find(each => each.at > when && !each.gone && (!before || each.about === about));
    return [before, after].filter(each => !!each);
  };
  const valid = new Set<string>();
  for (const each of stored.filter(({ process }) => signs(process))) {
    const row = rowOf(each.form);
    const name = `${row?.fisno} ${processes.find(p => text(p) === each.process)?.aciklama}`;
    const its = signaturesOf(each);
    if (!row) wrong.push(`gone: ${each.form}`);
    else if (
      !its.length &&
      text(row[STEP]) === each.process &&
      !givenUp.some(one => one.includes(`${row.fisno} ·`))
    )
      wrong.push(`unsigned: ${name}`);
    const isSame = (one: Stored) => one.form === each.form && one.process === each.process;
    const last = stored.findLast(one => isSame(one) && one.at < each.at);
    // A signature given at an earlier try counts if it was for the same text.
    const isNew = its.some(({ at: when, about }) => !last || when > last.at || about === each.about);
    if (last && !isNew && last.about !== each.about) wrong.push(`not signed again: ${name}`);
    for (const one of its) {
      const { png, about, at: when } = one;
      valid.add(png);
      const times = all.filter(({ data }) => data === png).length;
      if (times !== 1) wrong.push(`${times} times ${png}: ${name}`);
      if (when < each.at && !isFor(one, each.about)) wrong.push(`signed ${about}, stored ${each.about}`);
    }
  }
  for (const { data, [`_key_${FORM}`]: form } of all) {
    const { at: when, process, stood, about } = drawn.find(each => each.png === data)!;
    // A form that has left the step since keeps the signature for that step.
    if (stood === process && text(rowOf(form)?.[STEP]) !== process) continue;
    // If a colleague has changed the step, or it was taken at a second try, the app can't tell, and keeps the
    // signature.
    const isLater = stored.some(
      each => each.form === text(form) && each.process === process && each.at > when,
    );
    // A colleague has added the same material as the user, whose own save never arrived: the signature fits the form.
    const isAlike = addedTo.has(text(form)) && about === app.row.textToSign(rowOf(form) as any);
    if (!valid.has(data) && !movedOn.has(text(form)) && !isLater && !isAlike)
      wrong.push(`signed for nothing: ${data}`);
  }
  const jobs = rows()
    .map(each => each.aciklama)
    .filter(each => each?.startsWith('İş'));
  for (const job of new Set(jobs))
    if (jobs.filter(each => each === job).length > 1) wrong.push(`stored twice: ${job}`);
  if (wrong.length) throw new Error([...log, ...new Set(wrong)].join('\n'));
}

// These days have failed before: the app was closed while it told that a new form was stored, while that form was
// opened for later changes, and while a form took a step to which it came back later.
testRandomDays('each form has its own signature once', walk, 24, [4052, 21014, 517]);
