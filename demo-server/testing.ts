/** What tests need of the demo company: calls without a network, and everything that can go wrong with them. */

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

/** Returns name and definition of the screens that edit a record by the server's template and methods. */
export const recordForms = (screens: ReadonlyMap<string, () => any>): [string, FormDefinition][] =>
  [...screens].flatMap(([name, load]) => {
    const def = load()?.def;
    return Array.isArray(def?.template) && typeof def.api === 'string' ? [[name, def]] : [];
  });

/** What can go wrong with a save, and how often the record is stored then. */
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
 * Declares a test for each of `count` random days, on a fake clock, every other day in the second company. DAYS=500
 * plays more of them, DAY=7 begins with that one. `earlierFailures` are days that have shown a fault before. Jest never
 * frees an app that was launched, some 20 MB a day: hundreds of days need NODE_OPTIONS=--max-old-space-size=8000.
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
 * Gives the tests of a file a fake clock that runs like the real one. What the app still plans after a save, such as
 * looking for duplicates half a minute later, ends with the tests.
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
/** Moves the time of the app and of the demo company forward. */
export function advanceClock(seconds: number): void {
  addedSeconds += seconds;
  jest.spyOn(Date, 'now').mockImplementation(() => now() + addedSeconds * 1000);
}
/** Moves the time so far forward that a request without an answer can't arrive any more. */
export const advanceClockByMinute = (): void => advanceClock(60);

const never = new Promise<never>(() => {});
const wait = (ms: number) => new Promise<void>(resolve => setTimeout(resolve, ms));

/**
 * Simulates a person who types key by key, with a wrong key now and then. `whileRunning` is awaited after each key: it
 * never ends if the app was killed.
 */
export function createTypist(whileRunning = async (_: unknown): Promise<unknown> => undefined) {
  // Its own random numbers, so that typing more doesn't change what else happens on a day.
  const { chance, integerBelow } = createRandom(1);
  /** Types a text. `onKey` gets all that is in the field after each key. */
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
  /** Types a text into a form's field and leaves the field. */
  async function fillField(form: FormModel, name: string, text: string): Promise<void> {
    await typeText(text, now => form.setWhileTyping(name, now));
    form.leaveField(name);
  }
  return { typeText, fillField };
}

const LATE_MS = 20_000;
/** What can go wrong with a call. What is named twice happens twice as often. */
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

/** What a phone's calls meet: the server, and colleagues. */
interface Surroundings {
  /** Performs a call. 'lost': its login is renewed on the way; 'late': the app has given it up already. */
  callServer(method: string, args: Args, how?: 'lost' | 'late'): CallOutcome;
  /** Returns whether a call changes something. More goes wrong with those. */
  isChange(method: string, args: Args): boolean;
  /** Changes something as another user would do meanwhile. */
  changeAsColleague(): void;
}

/**
 * A phone on a bad day, for random tests: answers are late, lost, repeated or refused, and the app is killed at any
 * time. What is stored on the phone stays. Needs jest's fake timers.
 */
export class Phone {
  hasFaults = true;
  /** What has happened, for whoever looks for the reason of a failure. */
  readonly log: string[] = [];
  private readonly files = new Map<string, string>();
  /** Number of the app that was launched last. A killed one gets no answers and stores nothing any more. */
  private run = 0;
  private silentCalls = 0;

  constructor(
    private readonly random: Random,
    private readonly surroundings: Surroundings,
  ) {}

  addToLog(line: string): void {
    this.log.push(`${new Date().toISOString().slice(11, 19)} ${line}`);
  }

  /** Returns what replaces `@/platform/storage` for the app that is being launched. */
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

  /** Kills the app. The returned promise never ends. */
  killApp(): Promise<never> {
    this.addToLog('  KILLED');
    this.run++;
    return never;
  }

  /**
   * Launches the app anew with a user logged in, and returns what the test needs to use it. Resets jest's modules:
   * `require` what you need of the app afterwards. `companyData`: fields of `data`.
   */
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
      // Gives the app the time to store a draft.
      if (killsApp && chance(0.5)) return wait(300).then(() => (isRunning() ? this.killApp() : never));
      if (fault === 'offline') return whileRunning({ state: 'unknown', unsent: true });
      // Every other silent call reaches the server after the app has given it up.
      if (fault === 'silent' && this.silentCalls++ % 2)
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
      userSettings,
      isRunning,
      whileRunning,
      callServer,
      ...createTypist(whileRunning),
    };
  }

  /**
   * Lets the time pass until a promise has ended. Returns false if the app was killed meanwhile. Throws if the promise
   * fails or never ends.
   */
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

/**
 * Methods of open documents and service forms. Those aren't repeated after a lost login, because the new one has
 * nothing open.
 */
const SESSION_METHODS = new Set<unknown>(
  [documentSession, serviceSession].flatMap(names => Object.values(names)),
);

const refused = (code: number, text: string): CallOutcome => ({
  state: 'refused',
  reply: { code, msg: text },
  reasons: [text],
});

/**
 * Creates the demo company for a test, without a network, and logs a user in to company 1 or 2. 'satis', 'depo',
 * 'muhasebe' and others have fewer rights than 'demo'.
 */
export function createDemoCompany(user = 'demo', companyNumber = 1) {
  const erp = createErp();
  const params = { twoFactorCode: '123456' };
  const login = (name: string) => erp.answerCall('login', { username: name, password: name, params }).msg;
  let session_id = login(user);
  let minutes = 0;

  const callWithoutFaults = (method: string, args: Args, sessionId = session_id): CallOutcome => {
    const sent = parseJson(
      writeJson({ session_id: sessionId, firma_kodu: companyNumber, donem_kodu: 2, ...args }),
    ) as Args;
    // Written and parsed as over a network, where a key 0n becomes 0.
    const reply: any = parseJson(erp.serializeReply(erp.answerCall(method, sent)));
    const reasons = [reply.errors ?? reply.msg].flat().map(String);
    if (Number(reply.code) !== 200) return { state: 'refused', reply, reasons };
    return normalizeReply(method, reply) ? { state: 'done', reply } : { state: 'unknown' };
  };

  /**
   * Calls the server as the app does, and returns the outcome. Faults that wait for this call happen; only 'slow'
   * doesn't. After a lost login it logs in again.
   */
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

  /** Calls the server without faults and returns the reply's `result`. Undefined if the call is refused. */
  const fetchResult = (method: string, args: Args = {}): any => resultOf(callWithoutFaults(method, args));
  /**
   * Returns the first row of a table's list in which a field has this value, of any fiscal period. Undefined if there
   * is none.
   */
  const findRow = (table: string, field: string, value: unknown): Args =>
    fetchResult(`${table}_listele`, {
      filters: [{ field, operator: '=', value }],
      params: { __tumdonemler: true },
    })?.[0];

  return {
    callServer,
    fetchResult,
    findRow,
    /** Makes something go wrong with the next call that matches. */
    addFault: (fault: Fault) => erp.faults.add(fault),
    /** Removes all faults and reply variants. */
    clearFaults() {
      erp.faults.clear();
      erp.set({ replyVariants: [] });
    },
    /** Makes the server spell its replies in other ways from now on. */
    setReplyVariants: (...kinds: ReplyVariant[]) => erp.set({ replyVariants: kinds }),
    /** Brings both companies back to their first day. The login stays. */
    resetData: () => erp.set({ resetData: true }),
    /**
     * Returns what calls have asked for and the demo server doesn't have, such as "field renk". [] is as it should be.
     */
    unknownNames: () => erp.unknownNames(),
    /** Sets the server's clock, which goes on from there: '2026-03-01 09:05'. '' gives it the real time. */
    setClock: (clock: string) => erp.set({ clock }),
    /** Opens the books of another year, which becomes the default. */
    openFiscalYear: (year: number) => erp.set({ openFiscalYear: year }),
    /**
     * Sets the server's clock to a minute of its own in the evening of December 31, and returns how often that was
     * done. Records of the same second could be taken for duplicates.
     */
    advanceToNextMinute(): number {
      minutes++;
      const time = `${twoDigits(18 + Math.floor(minutes / 60))}:${twoDigits(minutes % 60)}:00`;
      erp.set({ clock: `${currentTime().getFullYear()}-12-31 ${time}` });
      return minutes;
    },
    /** Calls the server as another user, without faults. */
    callAsColleague: (method: string, args: Args, name = 'satis') =>
      callWithoutFaults(method, args, login(name)),
    /**
     * Logs another user in and returns the function that makes his calls. Open documents need the same login for all
     * calls.
     */
    logInColleague(name = 'satis') {
      const by = login(name);
      return (method: string, args: Args) => callWithoutFaults(method, args, by);
    },
    /** Logs the app in to the company, and returns the fields of `data` that it has then. */
    async fetchLoginData(): Promise<Args> {
      const { createCompanyData, data } = jest.requireActual<typeof import('@/core/data')>('@/core/data');
      const { fetchCompanies, openCompany } =
        jest.requireActual<typeof import('@/core/login/companies')>('@/core/login/companies');
      const { webservice } = jest.requireActual<typeof import('@/core/webservice')>('@/core/webservice');
      const call = jest
        .spyOn(webservice, 'call')
        .mockImplementation(async (method, args) => callServer(method, args) as CallOutcome<any>);
      const own = (await fetchCompanies())![companyNumber - 1]!;
      await openCompany(own, own.donemler.at(-1)!, () => false);
      call.mockRestore();
      const kullaniciDict = findRow('sis_kullanici', 'kullaniciadi', user);
      const chosen = Object.keys(createCompanyData()).map(name => [name, (data as Args)[name]]);
      return { ...Object.fromEntries(chosen), kullaniciDict, kullaniciKey: kullaniciDict?._key };
    },
    /** Sets the fields of `data` that say who is logged in. Enough where the test needs nothing else of the company. */
    setLoggedInUser(): void {
      data.kullaniciKey = findRow('sis_kullanici', 'kullaniciadi', user)._key;
      data.datalogin = { ...data.datalogin, uye_kodu: 'demo', user_name: user, password: user };
    },
  };
}
