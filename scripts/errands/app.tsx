/**
 * Runs the whole app under jest against a demo company. Notes what each errand makes the app ask, show and send, and what it
 * changes in the company's tables.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { deserialize, serialize } from 'node:v8';
import { render } from '@testing-library/react-native';
import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { parseJson } from '@/core/json';
import type { Row } from '@/core/keys';
import { fetchCompanies, openCompany } from '@/core/login/companies';
import { login } from '@/core/login/login';
import { navigation } from '@/core/navigation';
import { checkForNewDay } from '@/core/newDay';
import { loadScreen, registerScreens } from '@/core/screenRegistry';
import { webservice } from '@/core/webservice';
import type { DefinedForm } from '@/framework/form/defineForm';
import type { FormOpenProps } from '@/framework/form/openedRecord';
import type { FormDefinition } from '@/framework/form/types';
import type { ListScreen } from '@/framework/list/defineList';
import type { ListModel } from '@/framework/list/listModel';
import { addActions, connectToScreen, rowMenuActions } from '@/framework/list/rowActions';
import type { ListDefinition } from '@/framework/list/types';
import type * as network from '@/platform/network';
import { storage } from '@/platform/storage';
import type * as dialogs from '@/ui/dialogs/dialogs';
import { writeJson } from '../../demo-server/json.ts';
import { exampleParams, openListTabs } from '../../demo-server/openLists.ts';
import { registeredScreens } from '../../demo-server/registeredScreens.ts';
import type * as companyFile from './company';

export type { Row };

// ---- Notes: what the app did
let notes: [what: string, value: unknown][] = [];
let takesNotes = false;
export const addNote = (what: string, value: unknown = ''): void =>
  void (takesNotes && notes.push([what, value]));
/** Runs a step that only prepares the errand: nothing that the app does meanwhile is noted. */
export async function withoutNotes<T>(step: () => T): Promise<Awaited<T>> {
  const was = takesNotes;
  takesNotes = false;
  try {
    return await step();
  } finally {
    takesNotes = was;
  }
}

// ---- The clock. It moves only when the app has nothing left to do but wait, so that an errand gives the same notes each time.
/** The day on which errands are played. With 'old books' the user has chosen last year's fiscal period. */
const CLOCKS = {
  december: '2026-12-15',
  january: '2027-01-04',
  'old books': '2027-01-04',
};
type ClockName = keyof typeof CLOCKS;
let start = CLOCKS.december;
const setClock = (day: string, time = '10:00:00') => jest.setSystemTime(new Date(`${day}T${time}`));
/** Returns the day on which the errand begins, or the day so many days after it. */
export function day(offset = 0): string {
  const date = new Date(`${start}T12:00:00Z`);
  date.setUTCDate(date.getUTCDate() + offset);
  return date.toISOString().slice(0, 10);
}
export const wait = (ms: number): Promise<void> => new Promise(resolve => setTimeout(resolve, ms));
export async function waitUntil(isDone: () => unknown): Promise<void> {
  for (let turn = 0; turn < 300 && !isDone(); turn++) await wait(10);
}
/** Moves the clock from timer to timer until the work is done. */
async function passTimeUntil(work: Promise<unknown>): Promise<void> {
  let isOver = false;
  const over = work.finally(() => {
    isOver = true;
  });
  over.catch(() => {});
  for (let timers = 0; !isOver; timers++) {
    for (let turn = 0; turn < 10 && !isOver; turn++) await new Promise(setImmediate);
    if (!isOver) await jest.advanceTimersToNextTimerAsync();
    if (timers > 50_000) throw new Error('It never ends');
  }
  await over;
}

// ---- Questions get their first choice, unless `answers` has another one for a part of their text.
const USUAL_ANSWERS: Row = {
  'İade ürünleri': 'Vazgeç',
  'Rapor ekranına': 'Vazgeç',
  'Mobil İmza': 'iVBORw0KGgo=',
};
let answers: Row = {};
export const setAnswers = (more: Row): void => void Object.assign(answers, more);
const findAnswer = (question: string) =>
  Object.entries(answers).findLast(([part]) => question.includes(part))?.[1];

async function answerQuestion({
  title = '',
  text,
  choices = ['Tamam'],
}: dialogs.DialogQuestion<any>): Promise<any> {
  const answer = findAnswer(`${title} ${text}`) ?? choices[0];
  addNote(`asks "${title}"`, { text, choices, answer });
  return answer;
}
async function enterAnswer({ title }: { title: string }): Promise<any> {
  addNote(`asks for "${title}"`);
  return findAnswer(title);
}
async function chooseOption({ title = '', options }: Parameters<typeof dialogs.pickOption>[0]): Promise<any> {
  const wanted = findAnswer(title);
  const found = options.find(one => wanted && writeJson(one).includes(wanted)) ?? options[0];
  addNote(`offers "${title}"`, { choices: options.length, chosen: found });
  return found?.[0];
}
/** Returns dialogs that answer in the user's place. A function, as the imports need it before this file's constants exist. */
function mockDialogs() {
  return {
    askUser: answerQuestion,
    showWarningDialog: text => answerQuestion({ title: 'Uyarı!', text }),
    askForText: enterAnswer,
    askForNumber: enterAnswer,
    pickOption: chooseOption,
    pickOptions: async question => [await chooseOption(question)],
    async openDialog(title: string): Promise<any> {
      addNote(`shows "${title}"`);
      return findAnswer(title);
    },
  } satisfies Partial<typeof dialogs>;
}
jest.mock('@/ui/dialogs/dialogs', () => ({
  ...jest.requireActual<typeof dialogs>('@/ui/dialogs/dialogs'),
  ...mockDialogs(),
}));
jest.mock('@/platform/network', () => ({
  ...jest.requireActual<typeof network>('@/platform/network'),
  ...({ isHasNetwork: async () => true } satisfies Partial<typeof network>),
}));
jest.mock('expo-audio', () => ({}));
jest.mock('react-native-maps', () => ({}));

// ---- The demo company. The older client works with that of the working tree, too.
/** Which company the errands are played in: 1 or 2. */
const COMPANY = Number(process.env.COMPANY ?? 1);
const client = process.cwd();
const newer = join(client, '..', 'now');
// The company is founded anew for each errand: the app's own structuredClone would take too long.
globalThis.structuredClone = value => deserialize(serialize(value));
process.chdir(newer);
const { demoCompany } = require(join(newer, 'src/errands/company.ts')) as typeof companyFile;
process.chdir(client);

/** Calls that only read aren't noted. */
const READS = /^(sis_|login)|_(listele|getir|ozet|hesapla|goruntule|oku)/;
global.fetch = (async (_url: string, init?: { body?: string }) => {
  if (!init?.body) return { status: 200, text: async () => '' };
  const [[method, args]] = Object.entries(parseJson(init.body) as Row) as [[string, Row]];
  const reply = demoCompany.answer(method, args);
  const { session_id, firma_kodu, ...sent } = args;
  if (!READS.test(method)) addNote(`sends ${method} ${args.veri_key ?? ''}`.trim(), sent);
  if (Number(reply.code) !== 200)
    addNote(`is refused ${method}`, `${reply.code} ${reply.msg} ${reply.errors ?? ''}`);
  return { status: 200, text: async () => demoCompany.write(reply) };
}) as never;

/** Calls the server directly, without the app. */
export const fetchResult = (method: string, args: Row = {}): any => {
  const { session_id, donem_kodu } = data;
  const sent = parseJson(writeJson({ session_id, firma_kodu: COMPANY, donem_kodu, ...args })) as Row;
  return (parseJson(writeJson(demoCompany.answer(method, sent))) as Row).result;
};
/** Returns the first row with this value. */
export const fetchRow = (table: string, field: string, value: unknown): Row =>
  fetchResult(`${table}_listele`, {
    filters: [{ field, operator: '=', value }],
    params: { __tumdonemler: true },
  })[0];

// ---- Screens
export const screens: Map<string, () => any> = registeredScreens(require);
registerScreens(Object.fromEntries([...screens].map(([name, load]) => [name, async () => load()])));
/** Returns what defines a list. Use it only for screens that are lists, or look for `method` in it first. */
export const listDefinition = (name: string): ListDefinition | undefined =>
  (screens.get(name)?.() as Partial<ListScreen> | undefined)?.def;
/** Returns what defines a form. Use it only for screens that are forms, or look for `api` in it first. */
export const formDefinition = (name: string): FormDefinition | undefined =>
  (screens.get(name)?.() as Partial<DefinedForm> | undefined)?.def;

const update = infoPanel.updatePanel.bind(infoPanel);
infoPanel.updatePanel = (text, type) => {
  addNote('says', [text].flat().join(' / '));
  return update(text, type);
};

/** The screens that the app has opened and no errand has taken yet. They aren't drawn. */
export let openedScreens: { name: string; props: FormOpenProps }[] = [];
let screenAnswers: Record<string, (props: Row) => unknown> = {};
/** Sets what a screen answers, by its name, when the app opens it to let the user choose. */
export const setScreenAnswers = (more: typeof screenAnswers): void => void Object.assign(screenAnswers, more);
const answersByScreen = new Map<string, unknown>();
const closed = new Set<string>();
navigation.push = (name, props: FormOpenProps = {}) => {
  addNote(`opens ${name}`, props.title);
  openedScreens.push({ name, props });
};
navigation.openScreen = async (name: string, props: Row = {}): Promise<any> => {
  navigation.push(name, props);
  return screenAnswers[name]?.(props);
};
navigation.pop = id => void closed.add(id!);
navigation.closeWithAnswer = (id, value, { staysOpen = false } = {}) => {
  answersByScreen.set(id, value);
  if (!staysOpen) closed.add(id);
};
navigation.isOpen = id => !closed.has(id);

/** The props that a screen can be opened with. */
export type PropsOf<Screen extends (props: any) => unknown> = Partial<Parameters<Screen>[0]>;
export interface DrawnScreen<Model> {
  model: Model;
  isClosed(): boolean;
  answer(): any;
  leave(): Promise<void>;
}
/** Returns the name that a method has in its class. `method.name` may be another one in compiled code. */
function nameOf(prototype: object, method: unknown): string {
  for (let owner = prototype; owner; owner = Object.getPrototypeOf(owner))
    for (const [name, { value }] of Object.entries(Object.getOwnPropertyDescriptors(owner)))
      if (value === method) return name;
  throw new Error('The class has no such method');
}
let serial = 0;
/** Draws a screen. `model` is the object of the given class on which the screen first calls `method`. */
export async function drawScreen<Model extends object>(
  name: string,
  props: Row,
  { prototype }: { prototype: Model },
  method: (this: Model, ...args: any[]) => unknown,
): Promise<DrawnScreen<Model>> {
  const id = `${name}-${++serial}`;
  const Screen = await loadScreen(name);
  let model: Model | undefined;
  const methods = prototype as Row;
  const methodName = nameOf(prototype, method);
  methods[methodName] = function (this: Model, ...args: unknown[]) {
    model ??= this;
    return method.apply(this, args);
  };
  (globalThis as Row).IS_REACT_ACT_ENVIRONMENT = true;
  const drawn = await render(<Screen componentId={id} screenName={name} {...props} />);
  (globalThis as Row).IS_REACT_ACT_ENVIRONMENT = false;
  methods[methodName] = method;
  return {
    model: model!,
    isClosed: () => closed.has(id),
    answer: () => answersByScreen.get(id),
    leave: async () => void (await drawn.unmount()),
  };
}

/** Opens a list and loads its rows. Returns a model for each tab. */
export async function loadList(name: string, props: Row = {}): Promise<[ListModel, ...ListModel[]]> {
  const tabs = await openListTabs(name, listDefinition(name)!, props);
  return tabs.map(connectToScreen) as [ListModel, ...ListModel[]];
}
/** Returns the props that a screen needs to be opened, from its area's `examples.ts`. */
export const exampleProps = (name: string): Row =>
  exampleParams(name, table => fetchResult(`${table}_listele`, { params: { __tumdonemler: true } }));
/** Opens a list and returns it with the record that was stored last. */
export async function loadNewest(name: string) {
  const [model] = await loadList(name);
  const rows = [...model.state.rows].sort((a, b) => (BigInt(a._key) < BigInt(b._key) ? 1 : -1));
  return { model, row: rows[0] as Row };
}
/** Presses an entry of a row's menu. Notes it if there is no such entry. */
export async function pressMenuEntry(
  { model, row }: { model: ListModel; row: Row },
  key: string,
): Promise<void> {
  const entry = rowMenuActions(model, row).find(one => one.key === key);
  if (entry) await entry.run(row, model.context);
  else addNote(`has no entry ${key}`);
}
/** Returns the props of the last opened screen of this name, and forgets it. Undefined if none was opened. */
export const takeOpened = (name: string): FormOpenProps | undefined => {
  const at = openedScreens.findLastIndex(one => one.name === name);
  return at < 0 ? undefined : openedScreens.splice(at, 1)[0]!.props;
};
export { addActions, rowMenuActions };

/** Sets the clock to 9:00 on the day so many days after the errand's first. The app stays open. */
export async function goToDay(offset: number): Promise<void> {
  setClock(day(offset), '09:00:00');
  await checkForNewDay({ always: true });
  await wait(30);
}
export const goToNextDay = () => goToDay(1);

// ---- Errands
const errands = new Map<string, () => Promise<unknown>>();
/** Adds an errand. Its name says what is done, then ": " and to what, such as "copied: invoice 3". */
export function errand(name: string, play: () => Promise<unknown>): void {
  if (errands.has(name)) throw new Error(`Two errands are called "${name}"`);
  errands.set(name, play);
}

/** Founds the company anew, sets the clock and logs in. */
async function logIn(clock: ClockName): Promise<void> {
  start = CLOCKS[clock];
  setClock(clock === 'december' ? start : '2026-12-30');
  demoCompany.reset();
  setClock(start);
  if (clock !== 'december') demoCompany.openFiscalYear(2027);
  for (const key of await storage.keys()) await storage.remove(key);

  const user = { user_name: 'demo', password: 'demo', remember: false, disconnect: true };
  await login({ uye_kodu: '127.0.0.1:1', ...user });
  const own = (await fetchCompanies())![COMPANY - 1]!;
  const periods = own.donemler;
  const now = periods.findIndex(one => one.baslangictarihi <= day() && day() <= one.bitistarihi);
  // The second company has no fiscal period for the new year yet.
  const period = periods[clock === 'old books' && now ? now - 1 : now]!;
  const problem = await openCompany(own, period, () => false);
  if (problem) throw new Error(problem);
  webservice.stopPingLoop();
  await wait(100);
}

/** Returns each row of the company as text, by table and key. */
const copyRows = () =>
  new Map(
    [...demoCompany.tables(COMPANY)].map(([table, rows]) => [
      table,
      new Map(rows.map(row => [row._key, writeJson(row)])),
    ]),
  );
/** The company's rows before the errand begins, by clock. */
const initialRows: { [clock in ClockName]?: ReturnType<typeof copyRows> } = {};
/** Notes which rows were stored, changed and removed. */
function noteStoredRows(before: ReturnType<typeof copyRows>) {
  for (const [table, rows] of copyRows()) {
    if (/^sis_(oturum|log|mesaj|kullanici$|bildirim)/.test(table)) continue;
    const old = before.get(table);
    for (const [key, text] of rows) {
      const was = old?.get(key);
      if (was === text) continue;
      const [from, to] = [was ? (parseJson(was) as Row) : {}, parseJson(text) as Row];
      const changed = Object.entries(to).filter(
        ([name, value]) => writeJson(value) !== writeJson(from[name]),
      );
      addNote(`${was ? 'changes' : 'stores'} ${table}`, Object.fromEntries(changed));
    }
    for (const key of old?.keys() ?? []) if (!rows.has(key)) addNote(`removes ${table}`, key);
  }
}

/** Plays one part of all errands, and writes the notes of each into a file in `played`. */
export function playPart(part: number, parts: number): void {
  const only = new RegExp(process.env.ONLY ?? '', 'i');
  const all = (Object.keys(CLOCKS) as ClockName[])
    .flatMap(clock => [...errands].map(([name, errand]) => ({ name: `${name} (${clock})`, clock, errand })))
    .filter(({ name }) => only.test(name));
  writeFileSync(join(client, 'errands'), String(all.length));

  beforeAll(() => void jest.useFakeTimers({ doNotFake: ['nextTick', 'setImmediate', 'queueMicrotask'] }));
  afterEach(() => {
    jest.clearAllTimers();
    jest.clearAllMocks();
  });
  test('the app is there', () => {});
  for (const [n, { name, clock, errand }] of all.entries())
    if (n % parts === part)
      test(name, async () => {
        [notes, openedScreens, screenAnswers, answers] = [[], [], {}, { ...USUAL_ANSWERS }];
        await passTimeUntil(logIn(clock));
        initialRows[clock] ??= copyRows();
        const last = demoCompany.nextKey(COMPANY);
        takesNotes = true;
        await passTimeUntil(errand()).catch(error => addNote('fails', String(error)));
        noteStoredRows(initialRows[clock]);
        takesNotes = false;
        const written = writeJson([name, notes], (_, value) =>
          typeof value === 'bigint' ? String(value) : value,
        )
          // Keys of new records and the time of day differ as soon as the app makes one record or step more.
          .replace(/92233\d{14}/g, key => (BigInt(key) > last ? 'new' : key))
          .replace(/\b(09|10):0\d(:\d\d)?\b/g, 'now');
        writeFileSync(join(client, 'played', String(n)), written);
      }, 120_000);
}
