/** The demo company as the app's own tests call it, without a network, on good days and on bad ones. */

import { data } from '@/core/data';
import { currentTime, twoDigits } from '@/core/days';
import { parseJson } from '@/core/json';
import { normalizeReply } from '@/core/normalizeReply';
import { type CallOutcome, resultOf } from '@/core/webservice';
import { documentSession } from '@/documents/documentSession';
import type { FormModel } from '@/framework/form/formModel';
import type { FormDefinition } from '@/framework/form/types';
import { serviceSession } from '@/service/form/serviceSession';
import { createErp } from './erp.ts';
import { writeJson } from './json.ts';
import { createRandom, type Random } from './random.ts';
import type { ReplyVariant } from './replyVariants.ts';
import type { Fault } from './serverSettings.ts';

export { createRandom, type Random };

type Args = Record<string, any>;

/** Of all declared screens those that open a record by the server's own template and calls. */
export const recordForms = (screens: ReadonlyMap<string, () => any>): [string, FormDefinition][] =>
  [...screens].flatMap(([name, load]) => {
    const def = load()?.def;
    return Array.isArray(def?.template) && typeof def.api === 'string' ? [[name, def]] : [];
  });

/** What can become of a save, and whether it is stored then. */
export const saveFaults: [day: Fault['kind'] | 'offline', stored: 0 | 1][] = [
  ['slow', 1],
  ['refused', 0],
  ['failed', 0],
  ['silent', 0],
  ['html', 0],
  ['offline', 0],
  ['cut', 1],
  ['closed', 1],
  ['lost', 1],
];

/**
 * Tests that walk days at random, each on a clock of its own and in one of the two companies: so many by default. DAYS=500 walks
 * more of them, DAY=7 begins with that one. `known` have shown a fault before.
 *
 * Jest never lets go of an app that was launched, as that has set something on the global object: a day costs some 20 MB.
 * Hundreds of them want NODE_OPTIONS=--max-old-space-size=8000.
 */
export function testRandomDays(
  title: string,
  playDay: (day: number, company: number) => Promise<void>,
  count: number,
  earlierFailures: number[] = [],
) {
  const { DAY, DAYS = count } = process.env;
  const all = Array.from({ length: Number(DAYS) }, (_, at) => Number(DAY ?? 1) + at);
  beforeEach(() => {
    jest.useFakeTimers({ doNotFake: ['nextTick', 'setImmediate', 'queueMicrotask'] });
  });
  afterEach(() => jest.useRealTimers());
  const drawn = [...(DAY ? [] : earlierFailures), ...all].map(day => [day, 1 + (day % 2)] as const);
  test.each(drawn)(`on day %i, in company %i, ${title}`, playDay);
}

/**
 * An app goes on after a save: half a minute later it still looks whether the network has doubled it. On this clock, which runs
 * like the real one, that ends with the tests.
 */
export const keepClockRunning = (): void => {
  beforeAll(() => {
    jest.useFakeTimers({
      advanceTimers: 1,
      doNotFake: ['Date', 'nextTick', 'setImmediate', 'queueMicrotask'],
    });
  });
  afterAll(() => jest.useRealTimers());
};

const now = Date.now.bind(Date);
let addedSeconds = 0;
/** A server whose clock stands still has to be moved on as well. */
export function advanceClock(seconds: number): void {
  addedSeconds += seconds;
  jest.spyOn(Date, 'now').mockImplementation(() => now() + addedSeconds * 1000);
}
/** What got lost before doesn't arrive any more. */
export const advanceClockByMinute = (): void => advanceClock(60);

const never = new Promise<never>(() => {});
const wait = (ms: number) => new Promise<void>(resolve => setTimeout(resolve, ms));

/**
 * A person's hands: they bring a text into a field key by key, with a wrong key now and then that they take back. When their app
 * is killed, `alive` lets nobody type on.
 */
export function createTypist(whileRunning = async (_: unknown): Promise<unknown> => undefined) {
  // What else happens on a day doesn't depend on how it is typed.
  const { chance, integerBelow } = createRandom(1);
  /** `press` gets all that stands there after each key. */
  async function typeText(text: string, onKey: (now: string) => unknown): Promise<void> {
    const pressKey = async (now: string) => {
      onKey(now);
      await wait(60 + integerBelow(190)).then(whileRunning);
    };
    for (let at = 0; at < text.length; at++) {
      const before = text.slice(0, at);
      if (chance(0.1)) await pressKey(before + integerBelow(10)).then(() => pressKey(before));
      await pressKey(before + text[at]);
    }
  }
  /** Into a form's field, which is left then. */
  async function fillField(form: FormModel, name: string, text: string): Promise<void> {
    await typeText(text, now => form.setWhileTyping(name, now));
    form.leaveField(name);
  }
  return { typeText: typeText, fillField: fillField };
}

const LATE_MS = 20_000;
/** What can become of a call. */
export const CALL_FAULTS: (Fault['kind'] | 'offline')[] = [
  'silent',
  'cut',
  'cut',
  'closed',
  'refused',
  'failed',
  'lost',
  'offline',
];

/** What a phone's calls meet: the server, and others who work there. */
interface Surroundings {
  /** Does the work of a call. "lost": its login is renewed on the way; "late": the app has given it up. */
  callServer(method: string, args: Args, how?: 'lost' | 'late'): CallOutcome;
  /** Where something is changed, more goes wrong. */
  isChange(method: string, args: Args): boolean;
  changeAsColleague(): void;
}

/**
 * A phone on a bad day, for walks at random: answers are late, lost, doubled and refused, and the app is killed at any time.
 * What is stored on it outlives the app. The tests' clock must be a false one.
 */
export class Phone {
  hasFaults = true;
  /** What happened, for those who look for the reason. */
  readonly log: string[] = [];
  private readonly files = new Map<string, string>();
  /** Each app that was launched has its own number; one that was killed hears and writes nothing any more. */
  private run = 0;
  private silences = 0;

  constructor(
    private readonly random: Random,
    private readonly surroundings: Surroundings,
  ) {}

  addToLog(line: string): void {
    this.log.push(`${new Date().toISOString().slice(11, 19)} ${line}`);
  }

  /** In place of `@/platform/storage`, for the app that is being launched. */
  storage() {
    const { run, files } = this;
    const write = async (change: () => unknown) => {
      if (run === this.run) change();
    };
    return {
      get: async (name: string) => files.get(name),
      set: (name: string, text: string) => write(() => files.set(name, text)),
      remove: (name: string) => write(() => files.delete(name)),
      keys: async () => [...files.keys()],
    };
  }

  killApp(): Promise<never> {
    this.addToLog('  KILLED');
    this.run++;
    return never;
  }

  /** Launches the app anew, with a user logged in, until it is killed. What the test needs of it is required after that. */
  launchApp(companyData: Args) {
    const run = ++this.run;
    jest.resetModules();
    const { data } = jest.requireActual<typeof import('@/core/data')>('@/core/data');
    data.datalogin = { ...data.datalogin, uye_kodu: 'demo', user_name: 'demo', password: 'demo' };
    Object.assign(data, companyData, { session_id: 'in' });
    const { userSettings } =
      jest.requireActual<typeof import('@/framework/appServices')>('@/framework/appServices').appServices;
    const { random, surroundings } = this;
    const { chance, integerBelow } = random;
    const isRunning = () => run === this.run;
    const whileRunning = async <T>(value: T): Promise<T> => (isRunning() ? value : never);

    const callServer = async (method: string, args: Args = {}, ms = 60_000): Promise<CallOutcome> => {
      if (!isRunning()) return never;
      const { hasFaults } = this;
      const isChange = surroundings.isChange(method, args);
      const fault = hasFaults && chance(isChange ? 0.3 : 0.07) ? random.pick(CALL_FAULTS) : undefined;
      const killsApp = hasFaults && chance(isChange ? 0.05 : 0.01);
      const delay =
        hasFaults && chance(0.05) ? 5000 + integerBelow(40_000) : 50 + integerBelow(hasFaults ? 2000 : 100);
      if (fault || killsApp || isChange)
        this.addToLog(
          `  ${method} ${args.islem_tipi ?? ''} ${fault ?? ''} ${killsApp ? 'KILLED' : ''} ${delay}`,
        );
      // As long as it takes the device to keep what was typed.
      if (killsApp && chance(0.5)) return wait(300).then(() => (isRunning() ? this.killApp() : never));
      if (fault === 'offline') return whileRunning({ state: 'unknown', unsent: true });
      // Every other one arrives after all, when the app has given it up.
      if (fault === 'silent' && this.silences++ % 2)
        void wait(ms + LATE_MS).then(() => surroundings.callServer(method, args, 'late'));
      if (fault === 'silent') return wait(ms).then(() => whileRunning({ state: 'unknown' }));
      await wait(delay / 2);
      if (hasFaults && chance(0.02)) surroundings.changeAsColleague();
      if (fault === 'refused') return whileRunning(refused(202, 'Olmaz'));
      if (fault === 'failed') return whileRunning(refused(501, 'Olmadı'));
      if (fault === 'closed') surroundings.callServer(method, args);
      const outcome = surroundings.callServer(method, args, fault === 'lost' ? fault : undefined);
      if (killsApp) return this.killApp();
      if (fault === 'lost') data.reloginNumber++;
      if (fault === 'cut') return whileRunning({ state: 'unknown' });
      await wait(Math.min(delay / 2, ms));
      return whileRunning(delay > ms ? { state: 'unknown' } : outcome);
    };
    return {
      data,
      userSettings: userSettings,
      isRunning: isRunning,
      whileRunning: whileRunning,
      callServer: callServer,
      ...createTypist(whileRunning),
    };
  }

  /** Lets the time go on until something is done; false: the app was killed over it. */
  async runUntil(promise: Promise<unknown>): Promise<boolean> {
    const { run } = this;
    let isDone = false;
    const done = promise.finally(() => {
      isDone = true;
    });
    done.catch(() => {});
    for (let turn = 0; !isDone && run === this.run; turn++) {
      await new Promise(setImmediate);
      if (!isDone) await jest.advanceTimersToNextTimerAsync();
      if (turn > 20_000) throw new Error([...this.log, 'hangs'].join('\n'));
    }
    if (isDone) await done;
    return run === this.run;
  }
}

/** What stands in a dropped login isn't in the new one: all other calls the app's road sends again by itself. */
const SESSION_METHODS = new Set<unknown>(
  [documentSession, serviceSession].flatMap(names => Object.values(names)),
);

const refused = (code: number, text: string): CallOutcome => ({
  state: 'refused',
  reply: { code, msg: text },
  reasons: [text],
});

export function createDemoCompany(user = 'demo', companyNumber = 1) {
  const erp = createErp();
  const params = { twoFactorCode: '123456' };
  const login = (name: string) => erp.answerCall('login', { username: name, password: name, params }).msg;
  let session_id = login(user);
  let serial = 0;

  const callWithoutFaults = (method: string, args: Args, sessionId = session_id): CallOutcome => {
    const sent = parseJson(
      writeJson({ session_id: sessionId, firma_kodu: companyNumber, donem_kodu: 2, ...args }),
    ) as Args;
    // As it comes off the wire, where a key of 0 is a plain 0.
    const reply: any = parseJson(erp.serializeReply(erp.answerCall(method, sent)));
    const reasons = [reply.errors ?? reply.msg].flat().map(String);
    if (Number(reply.code) !== 200) return { state: 'refused', reply, reasons };
    return normalizeReply(method, reply) ? { state: 'done', reply } : { state: 'unknown' };
  };

  /** As it goes through the app's road of all calls, with whatever `fault` has in store for it. */
  function callServer(method: string, args: Args = {}): CallOutcome {
    const fault = erp.faults.takeFor(method, args);
    switch (fault?.kind) {
      case 'silent':
      case 'html':
        return { state: 'unknown' };
      case 'refused':
        return refused(202, fault.text ?? 'Kayıt reddedildi.');
      case 'failed':
        return refused(501, fault.text ?? 'İşlem yapılamadı.');
      case 'empty':
        return { state: 'done', reply: { code: 200, result: [] } };
      case 'lost':
        // The login is renewed on the way.
        erp.removeLogin(session_id);
        session_id = login(user);
        data.reloginNumber++;
        if (!SESSION_METHODS.has(method)) return callWithoutFaults(method, args);
        return { ...refused(401, 'INVALID_SESSION'), isLoginLost: true } as CallOutcome;
      case 'closed':
        callWithoutFaults(method, args);
    }
    const outcome = callWithoutFaults(method, args);
    return fault?.kind === 'cut' ? { state: 'unknown' } : outcome;
  }

  const fetchResult = (method: string, args: Args = {}): any => resultOf(callWithoutFaults(method, args));
  /** The first row of a table in which a column says this. */
  const findRow = (table: string, field: string, value: unknown): Args =>
    fetchResult(`${table}_listele`, {
      filters: [{ field, operator: '=', value }],
      params: { __tumdonemler: true },
    })?.[0];

  return {
    callServer: callServer,
    fetchResult: fetchResult,
    findRow: findRow,
    addFault: (fault: Fault) => erp.faults.add(fault),
    clearFaults() {
      erp.faults.clear();
      erp.set({ replyVariants: [] });
    },
    /** From now on it spells its answers otherwise. */
    setReplyVariants: (...kinds: ReplyVariant[]) => erp.set({ replyVariants: kinds }),
    /** The company as on its first day. */
    resetData: () => erp.set({ resetData: true }),
    /** Methods and columns that it was asked for and doesn't have. */
    unknownNames: () => erp.unknownNames(),
    /** The server's clock stands there. */
    setClock: (clock: string) => erp.set({ clock }),
    /** The office has opened that year's books. */
    openFiscalYear: (year: number) => erp.set({ openFiscalYear: year }),
    /** Each on a minute of its own in this period, after all that the company has: records of the same second could be twins. */
    advanceToNextMinute(): number {
      serial++;
      const time = `${twoDigits(18 + Math.floor(serial / 60))}:${twoDigits(serial % 60)}:00`;
      erp.set({ clock: `${currentTime().getFullYear()}-12-31 ${time}` });
      return serial;
    },
    /** What somebody else does meanwhile. */
    callAsColleague: (method: string, args: Args, name = 'satis') =>
      callWithoutFaults(method, args, login(name)),
    /** The same over several calls, as an open document wants it. */
    logInColleague(name = 'satis') {
      const by = login(name);
      return (method: string, args: Args) => callWithoutFaults(method, args, by);
    },
    /** What the app knows of its user and the company once he has chosen it. */
    async fetchLoginData(): Promise<Args> {
      const { createCompanyData, data } = jest.requireActual<typeof import('@/core/data')>('@/core/data');
      const { fetchCompanies, openCompany } =
        jest.requireActual<typeof import('@/core/login')>('@/core/login');
      const { webservice } = jest.requireActual<typeof import('@/core/webservice')>('@/core/webservice');
      const call = jest
        .spyOn(webservice, 'call')
        .mockImplementation(async (method, args) => callServer(method, args) as CallOutcome<any>);
      const all = (await fetchCompanies())!;
      const own = all[companyNumber - 1]!;
      await openCompany(own, own.donemler.at(-1)!, all, () => false);
      call.mockRestore();
      const kullaniciDict = findRow('sis_kullanici', 'kullaniciadi', user);
      const chosen = Object.keys(createCompanyData()).map(name => [name, (data as Args)[name]]);
      return { ...Object.fromEntries(chosen), kullaniciDict, kullaniciKey: kullaniciDict?._key };
    },
    /** The app knows who works with it. */
    setLoggedInUser(): void {
      data.kullaniciKey = findRow('sis_kullanici', 'kullaniciadi', user)._key;
      data.datalogin = { ...data.datalogin, uye_kodu: 'demo', user_name: user, password: user };
    },
  };
}
