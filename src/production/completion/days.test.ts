import { methods } from '@/core/methods';
import type { CallOutcome } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { askUserWith, createTestServices } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { createDemoCompany, createRandom, Phone, testRandomDays } from '../../../demo-server/testing.ts';
import type { OpenCompletion } from './openCompletion';

/**
 * Days of a foreman who completes a work order, walked at random: what stood on the screen when it was called saved is
 * what the order has, and what was typed is there again after the app was killed. A day that goes wrong tells its story.
 * DAYS=500 walks more of them, DAY=7 begins with that one.
 */

let mockPhone: Phone;
jest.mock('@/platform/storage', () => ({ storage: mockPhone?.storage() }));
jest.mock('@/framework/drafts/deviceCipher');

/** What was typed so shortly before the app was killed may be gone with it. */
const JUST_MS = 1000;
const SAVE = 'ure_uretim_is_emri_tamamla';

/** Materials with their quantities, as somebody would read them aloud. */
const textOf = (lines: readonly Values[]): string =>
  lines
    .map(line => `${line.stokaciklama} ${Number(line.miktar_gercek)}`)
    .sort()
    .join(', ');

async function walk(seed: number, where: number): Promise<void> {
  const die = createRandom(seed);
  const { chance, integerBelow, pick: one } = die;
  const demo = createDemoCompany('demo', where);
  const chosen = await demo.fetchLoginData();
  const rows: Values[] = demo.fetchResult('ure_is_emri_listele', { limit: 50 });
  const { _key } = rows.find(row => row.isemrikodu === 'IE-003')!;
  const wrong: string[] = [];
  const wsName = methods.tamamlamaGetir;
  const stored = (): Values => demo.fetchResult(wsName, { params: { _key, turu: 'ISEMRI', wsName } });

  /** What an operator has recorded, until the foreman was told. `isRead`: the app has read the order since. */
  interface Movement {
    line: Values;
    isRead?: true;
  }
  let moved: Movement[] = [];
  let movements = 0;
  function changeAsColleague(): void {
    const { durum, __kalemler: all } = stored();
    const line: Values = one(all.slice(1, 4));
    if (durum === '3' || !line) return;
    const used = { turu: '4', miktar: '1', _key_scf_stokkart_sarf: line._key_scf_stokkart };
    const kart = { _key_ure_is_emri: _key, ...used };
    demo.callAsColleague('ure_is_emri_operator_hareket_ekle', { kart }, 'uretim');
    phone.addToLog(`  an operator uses 1 ${line.stokaciklama}`);
    moved.push({ line });
    movements++;
  }

  /** He was told that it isn't as he has typed it, or nobody could know. */
  let isTold = false;
  function callServer(method: string, args: Values, how?: 'lost' | 'late'): CallOutcome {
    if (how === 'lost') demo.addFault({ kind: 'lost', method });
    if (method === SAVE) {
      const [sent, now]: [Values[], Values[]] = [args.kart.__kalemler, stored().__kalemler];
      const amountIn = (lines: Values[], key: unknown) =>
        Number(lines.find(one => String(one._key) === String(key))?.miktar_gercek);
      for (const { _key: key, stokaciklama } of moved.filter(one => one.isRead).map(one => one.line))
        if (!how && amountIn(sent, key) < amountIn(now, key)) wrong.push(`${stokaciklama} is undone`);
      // Nobody can see what is recorded between the last look and the save.
      moved = [];
    }
    if (method === wsName) for (const one of moved) one.isRead = true;
    const outcome = demo.callServer(method, args);
    if (isChange(method)) phone.addToLog(`  server: ${method} ${outcome.state} ${how ?? ''}`);
    // What was given up takes the place of what was saved since.
    if (how === 'late' && isChange(method)) isTold = true;
    return outcome;
  }
  const isChange = (method: string) => method === SAVE || method.endsWith('_durum_degistir');
  const phone = new Phone(die, { callServer, isChange, changeAsColleague });
  mockPhone = phone;

  // ---- the app, until it is killed
  let isClosed = false;
  function launch() {
    const { callServer: call, userSettings, whileRunning, typeText } = phone.launchApp(chosen);
    const { OpenCompletion } = jest.requireActual<typeof import('./openCompletion')>('./openCompletion');
    const io: AppServices = {
      ...createTestServices(),
      userSettings,
      callServer: (method, args, options) => call(method, args, options?.ms),
      showMessage: text => phone.addToLog(`  ! ${text}`),
      askUser: askUserWith(async (title, question, choices) => {
        phone.addToLog(`  ? ${title}: ${question} [${choices}]`);
        if (/iki kez|kaydedilmedi/.test(question)) isTold = true;
        // What he reads and types counts, whatever the main quantity is.
        return whileRunning(choices.find(choice => choice === 'Hayır') ?? choices[0]);
      }),
    };
    const close = () => {
      isClosed = true;
    };
    const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms)).then(whileRunning);
    return {
      wait,
      type: typeText,
      open: () => new OpenCompletion('ISEMRI', _key, io, async () => true, close),
    };
  }

  // ---- what he does
  let order: OpenCompletion | undefined;
  let serial = 100;
  /** What stood on the screen, and since when. */
  let seen: { text: string; at: number }[] = [];
  const look = () => {
    const text = textOf(order!.lines.values);
    if (seen.at(-1)?.text !== text) seen.push({ text, at: Date.now() });
  };

  /** What has been read stands on his screen. */
  const sees = () => {
    moved = moved.filter(({ isRead }) => !isRead);
  };

  async function opens(): Promise<void> {
    const opened = app.open();
    for (let turn = 0; turn < 20 && opened.stage.get() !== 'ready'; turn++) await opened.load();
    order = opened;
    if (!order.hasUnsavedChanges) sees();
    const now = textOf(order.lines.values);
    phone.addToLog(`  reads ${now}`);
    // The last state that was there long enough, or a later one.
    const from = seen.findLastIndex(({ at }) => at < killedAt - JUST_MS);
    const possible = seen.slice(Math.max(0, from)).map(({ text }) => text);
    if (seen.length && !isTold && !possible.includes(now)) wrong.push(`${possible.at(-1)} became ${now}`);
    isTold = false;
    seen = [];
    // Its answer was lost with the app: he sees that it is done.
    isClosed = String(order.order.get().durum) === '3';
  }
  async function stores(how: 'save' | 'complete'): Promise<void> {
    const meant = textOf(order!.lines.values);
    const before = movements;
    await order![how]();
    const problem = order!.problem.get();
    if (!problem || problem.startsWith('Bu arada')) sees();
    if (problem) phone.addToLog(`  reads: ${problem}`);
    // A completion that he had given up was carried out after all.
    if (problem.startsWith('Tamamlanmış emir')) isClosed = true;
    if (problem || isTold || movements > before) return;
    const now = stored();
    if (textOf(now.__kalemler) !== meant)
      wrong.push(`${how}: ${meant} is stored as ${textOf(now.__kalemler)}`);
    if (isClosed && String(now.durum) !== '3') wrong.push('It was called completed.');
  }
  /** Of the materials: without what is made there is nothing to complete. */
  const lineOf = () => one(order!.lines.shown.get().slice(1));
  const doings = {
    async types() {
      const { id, values } = lineOf();
      const many = String(1 + integerBelow(9));
      phone.addToLog(`  ${values.stokaciklama} ${many}`);
      await app.type(many, now => order!.lines.changeValue(id, 'miktar_gercek', now));
    },
    async adds() {
      order!.lines.addLine({ ...lineOf().values, _key: 0, miktar_gercek: String(++serial / 100) });
    },
    async removes() {
      if (order!.lines.shown.get().length > 3) order!.lines.removeLine(lineOf().id);
    },
    saves: () => stores('save'),
    completes: () => (chance(0.3) ? stores('complete') : doings.types()),
  };

  let killedAt = 0;
  async function step(name: string, does: () => Promise<unknown>): Promise<void> {
    phone.addToLog(name);
    const isAlive = await phone.runUntil(
      Promise.resolve()
        .then(does)
        .then(() => order && look())
        .then(() => app.wait(integerBelow(5000))),
    );
    if (isAlive) return;
    order = undefined;
    killedAt = Date.now();
    app = launch();
  }

  let app = launch();
  for (let turn = 0; turn < 25 && !isClosed; turn++) {
    const name = one(Object.keys(doings) as (keyof typeof doings)[]);
    await (order ? step(name, doings[name]) : step('opens', opens));
  }
  phone.hasFaults = false;
  for (let turn = 0; turn < 4 && !isClosed; turn++)
    await (order ? step('evening', () => stores('complete')) : step('opens', opens));
  if (!isClosed) wrong.push('It can no longer be completed.');
  if (wrong.length) throw new Error([...phone.log, ...new Set(wrong)].join('\n'));
}

// Quantities were typed after a completion without an answer; an operator recorded something after a save that was
// stored, but couldn't be read again.
testRandomDays('the order has what was seen when it was saved', walk, 20, [3087, 6104]);
