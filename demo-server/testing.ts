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
import { type Dice, dice } from './dice.ts';
import { writeJson } from './json.ts';
import type { Odd } from './odd.ts';
import type { Fault } from './switches.ts';
import { createWorld } from './world.ts';

export { type Dice, dice };

type Args = Record<string, any>;

/** Of all declared screens those that open a record by the server's own template and calls. */
export const formsOf = (screens: ReadonlyMap<string, () => any>): [string, FormDefinition][] =>
  [...screens].flatMap(([name, load]) => {
    const def = load()?.def;
    return Array.isArray(def?.template) && typeof def.api === 'string' ? [[name, def]] : [];
  });

/** What can become of a save, and whether it is stored then. */
export const savingDays: [day: Fault['kind'] | 'offline', stored: 0 | 1][] = [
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
export function walkDays(
  says: string,
  walk: (day: number, company: number) => Promise<void>,
  days: number,
  known: number[] = [],
) {
  const { DAY, DAYS = days } = process.env;
  const all = Array.from({ length: Number(DAYS) }, (_, at) => Number(DAY ?? 1) + at);
  beforeEach(() => {
    jest.useFakeTimers({ doNotFake: ['nextTick', 'setImmediate', 'queueMicrotask'] });
  });
  afterEach(() => jest.useRealTimers());
  const drawn = [...(DAY ? [] : known), ...all].map(day => [day, 1 + (day % 2)] as const);
  test.each(drawn)(`on day %i, in company %i, ${says}`, walk);
}

/**
 * An app goes on after a save: half a minute later it still looks whether the network has doubled it. On this clock, which runs
 * like the real one, that ends with the tests.
 */
export const clockOfTests = (): void => {
  beforeAll(() => {
    jest.useFakeTimers({
      advanceTimers: 1,
      doNotFake: ['Date', 'nextTick', 'setImmediate', 'queueMicrotask'],
    });
  });
  afterAll(() => jest.useRealTimers());
};

const now = Date.now.bind(Date);
let passed = 0;
/** A server whose clock stands still has to be moved on as well. */
export function secondsPass(seconds: number): void {
  passed += seconds;
  jest.spyOn(Date, 'now').mockImplementation(() => now() + passed * 1000);
}
/** What got lost before doesn't arrive any more. */
export const aMinutePasses = (): void => secondsPass(60);

const never = new Promise<never>(() => {});
const wait = (ms: number) => new Promise<void>(resolve => setTimeout(resolve, ms));

/**
 * A person's hands: they bring a text into a field key by key, with a wrong key now and then that they take back. When their app
 * is killed, `alive` lets nobody type on.
 */
export function hands(alive = async (_: unknown): Promise<unknown> => undefined) {
  // What else happens on a day doesn't depend on how it is typed.
  const { chance, below } = dice(1);
  /** `press` gets all that stands there after each key. */
  async function type(text: string, press: (now: string) => unknown): Promise<void> {
    const key = async (now: string) => {
      press(now);
      await wait(60 + below(190)).then(alive);
    };
    for (let at = 0; at < text.length; at++) {
      const before = text.slice(0, at);
      if (chance(0.1)) await key(before + below(10)).then(() => key(before));
      await key(before + text[at]);
    }
  }
  /** Into a form's field, which is left then. */
  async function fill(form: FormModel, name: string, text: string): Promise<void> {
    await type(text, now => form.setWhileTyping(name, now));
    form.leaveField(name);
  }
  return { type, fill };
}

const LATE_MS = 20_000;
/** What can become of a call. */
export const ODD: (Fault['kind'] | 'offline')[] = [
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
interface Around {
  /** Does the work of a call. "lost": its login is renewed on the way; "late": the app has given it up. */
  work(method: string, args: Args, how?: 'lost' | 'late'): CallOutcome;
  /** Where something is changed, more goes wrong. */
  isWork(method: string, args: Args): boolean;
  colleague(): void;
}

/**
 * A phone on a bad day, for walks at random: answers are late, lost, doubled and refused, and the app is killed at any time.
 * What is stored on it outlives the app. The tests' clock must be a false one.
 */
export class Phone {
  isBad = true;
  /** What happened, for those who look for the reason. */
  readonly log: string[] = [];
  private readonly files = new Map<string, string>();
  /** Each app that was launched has its own number; one that was killed hears and writes nothing any more. */
  private run = 0;
  private silences = 0;

  constructor(
    private readonly die: Dice,
    private readonly around: Around,
  ) {}

  tell(line: string): void {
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

  kill(): Promise<never> {
    this.tell('  KILLED');
    this.run++;
    return never;
  }

  /** Launches the app anew, with a user logged in, until it is killed. What the test needs of it is required after that. */
  launch(chosen: Args) {
    const run = ++this.run;
    jest.resetModules();
    const { data } = jest.requireActual<typeof import('@/core/data')>('@/core/data');
    data.datalogin = { ...data.datalogin, uye_kodu: 'demo', user_name: 'demo', password: 'demo' };
    Object.assign(data, chosen, { session_id: 'in' });
    const { userSettings } =
      jest.requireActual<typeof import('@/framework/appServices')>('@/framework/appServices').appServices;
    const { die, around } = this;
    const { chance, below } = die;
    const isOn = () => run === this.run;
    const alive = async <T>(value: T): Promise<T> => (isOn() ? value : never);

    const call = async (method: string, args: Args = {}, ms = 60_000): Promise<CallOutcome> => {
      if (!isOn()) return never;
      const { isBad } = this;
      const isWork = around.isWork(method, args);
      const odd = isBad && chance(isWork ? 0.3 : 0.07) ? die.of(ODD) : undefined;
      const kills = isBad && chance(isWork ? 0.05 : 0.01);
      const late = isBad && chance(0.05) ? 5000 + below(40_000) : 50 + below(isBad ? 2000 : 100);
      if (odd || kills || isWork)
        this.tell(`  ${method} ${args.islem_tipi ?? ''} ${odd ?? ''} ${kills ? 'KILLED' : ''} ${late}`);
      // As long as it takes the device to keep what was typed.
      if (kills && chance(0.5)) return wait(300).then(() => (isOn() ? this.kill() : never));
      if (odd === 'offline') return alive({ state: 'unknown', unsent: true });
      // Every other one arrives after all, when the app has given it up.
      if (odd === 'silent' && this.silences++ % 2)
        void wait(ms + LATE_MS).then(() => around.work(method, args, 'late'));
      if (odd === 'silent') return wait(ms).then(() => alive({ state: 'unknown' }));
      await wait(late / 2);
      if (isBad && chance(0.02)) around.colleague();
      if (odd === 'refused') return alive(refused(202, 'Olmaz'));
      if (odd === 'failed') return alive(refused(501, 'Olmadı'));
      if (odd === 'closed') around.work(method, args);
      const outcome = around.work(method, args, odd === 'lost' ? odd : undefined);
      if (kills) return this.kill();
      if (odd === 'lost') data.reloginNumber++;
      if (odd === 'cut') return alive({ state: 'unknown' });
      await wait(Math.min(late / 2, ms));
      return alive(late > ms ? { state: 'unknown' } : outcome);
    };
    return { data, session: userSettings, isOn, alive, call, ...hands(alive) };
  }

  /** Lets the time go on until something is done; false: the app was killed over it. */
  async until(doing: Promise<unknown>): Promise<boolean> {
    const { run } = this;
    let isDone = false;
    const done = doing.finally(() => {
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
const SESSIONS = new Set<unknown>([documentSession, serviceSession].flatMap(names => Object.values(names)));

const refused = (code: number, text: string): CallOutcome => ({
  state: 'refused',
  reply: { code, msg: text },
  reasons: [text],
});

export function company(user = 'demo', code = 1) {
  const world = createWorld();
  const params = { twoFactorCode: '123456' };
  const login = (name: string) => world.answer('login', { username: name, password: name, params }).msg;
  let session_id = login(user);
  let serial = 0;

  const answer = (method: string, args: Args, by = session_id): CallOutcome => {
    const sent = parseJson(writeJson({ session_id: by, firma_kodu: code, donem_kodu: 2, ...args })) as Args;
    // As it comes off the wire, where a key of 0 is a plain 0.
    const reply: any = parseJson(world.written(world.answer(method, sent)));
    const reasons = [reply.errors ?? reply.msg].flat().map(String);
    if (Number(reply.code) !== 200) return { state: 'refused', reply, reasons };
    return normalizeReply(method, reply) ? { state: 'done', reply } : { state: 'unknown' };
  };

  /** As it goes through the app's road of all calls, with whatever `fault` has in store for it. */
  function send(method: string, args: Args = {}): CallOutcome {
    const fault = world.faults.take(method, args);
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
        world.dropLogin(session_id);
        session_id = login(user);
        data.reloginNumber++;
        if (!SESSIONS.has(method)) return answer(method, args);
        return { ...refused(401, 'INVALID_SESSION'), isLoginLost: true } as CallOutcome;
      case 'closed':
        answer(method, args);
    }
    const outcome = answer(method, args);
    return fault?.kind === 'cut' ? { state: 'unknown' } : outcome;
  }

  const result = (method: string, args: Args = {}): any => resultOf(answer(method, args));
  /** The first row of a table in which a column says this. */
  const find = (table: string, field: string, value: unknown): Args =>
    result(`${table}_listele`, {
      filters: [{ field, operator: '=', value }],
      params: { __tumdonemler: true },
    })?.[0];

  return {
    send,
    result,
    find,
    fault: (fault: Fault) => world.faults.add(fault),
    well() {
      world.faults.clear();
      world.set({ odd: [] });
    },
    /** From now on it spells its answers otherwise. */
    odd: (...kinds: Odd[]) => world.set({ odd: kinds }),
    /** The company as on its first day. */
    reset: () => world.set({ reset: true }),
    /** Methods and columns that it was asked for and doesn't have. */
    unknown: () => world.unknown(),
    /** The server's clock stands there. */
    at: (clock: string) => world.set({ clock }),
    /** The office has opened that year's books. */
    books: (year: number) => world.set({ books: year }),
    /** Each on a minute of its own in this period, after all that the company has: records of the same second could be twins. */
    later(): number {
      serial++;
      const time = `${twoDigits(18 + Math.floor(serial / 60))}:${twoDigits(serial % 60)}:00`;
      world.set({ clock: `${currentTime().getFullYear()}-12-31 ${time}` });
      return serial;
    },
    /** What somebody else does meanwhile. */
    colleague: (method: string, args: Args, name = 'satis') => answer(method, args, login(name)),
    /** The same over several calls, as an open document wants it. */
    another(name = 'satis') {
      const by = login(name);
      return (method: string, args: Args) => answer(method, args, by);
    },
    /** What the app knows of its user and the company once he has chosen it. */
    async session(): Promise<Args> {
      const { createCompanyData, data } = jest.requireActual<typeof import('@/core/data')>('@/core/data');
      const { fetchCompanies, openCompany } =
        jest.requireActual<typeof import('@/core/login')>('@/core/login');
      const { webservice } = jest.requireActual<typeof import('@/core/webservice')>('@/core/webservice');
      const call = jest
        .spyOn(webservice, 'call')
        .mockImplementation(async (method, args) => send(method, args) as CallOutcome<any>);
      const all = (await fetchCompanies())!;
      const own = all[code - 1]!;
      await openCompany(own, own.donemler.at(-1)!, all, () => false);
      call.mockRestore();
      const kullaniciDict = find('sis_kullanici', 'kullaniciadi', user);
      const chosen = Object.keys(createCompanyData()).map(name => [name, (data as Args)[name]]);
      return { ...Object.fromEntries(chosen), kullaniciDict, kullaniciKey: kullaniciDict?._key };
    },
    /** The app knows who works with it. */
    enter(): void {
      data.kullaniciKey = find('sis_kullanici', 'kullaniciadi', user)._key;
      data.datalogin = { ...data.datalogin, uye_kodu: 'demo', user_name: user, password: user };
    },
  };
}
