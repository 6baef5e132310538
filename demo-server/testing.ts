/** The demo company as the app's own tests call it, without a network, on good days and on bad ones. */
import { data } from '@/core/data';
import { clock, two } from '@/core/days';
import { parseJson } from '@/core/json';
import { type Outcome, resultOf } from '@/core/webservice';
import { writeJson } from './json.ts';
import type { Fault } from './switches.ts';
import { createWorld } from './world.ts';

type Args = Record<string, any>;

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

/** Numbers that look drawn and are the same in every run. */
export function dice(seed: number) {
  let state = seed * 2654435761;
  const next = () => {
    state = (state + 0x6d2b79f5) | 0;
    let t = Math.imul(state ^ (state >>> 15), 1 | state);
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32;
  };
  const below = (most: number) => Math.floor(next() * most);
  return {
    chance: (share: number) => next() < share,
    below,
    of: <T>(all: readonly T[]): T => all[below(all.length)]!,
  };
}
export type Dice = ReturnType<typeof dice>;

const refused = (code: number, text: string): Outcome => ({
  state: 'refused',
  reply: { code, msg: text },
  reasons: [text],
});

export function company(user = 'demo') {
  const world = createWorld();
  const login = (name: string) => world.answer('login', { username: name, password: name }).msg;
  let session_id = login(user);
  let serial = 0;

  const answer = (method: string, args: Args, by = session_id): Outcome => {
    const sent = parseJson(writeJson({ session_id: by, firma_kodu: 1, donem_kodu: 2, ...args })) as Args;
    // As it comes off the wire, where a key of 0 is a plain 0.
    const reply: any = parseJson(writeJson(world.answer(method, sent)));
    const reasons = [reply.errors ?? reply.msg].flat().map(String);
    return Number(reply.code) === 200 ? { state: 'done', reply } : { state: 'refused', reply, reasons };
  };

  /** As it goes through the app's road of all calls, with whatever `fault` has in store for it. */
  function send(method: string, args: Args = {}): Outcome {
    const fault = world.faults.take(method);
    switch (fault?.kind) {
      case 'silent':
      case 'html':
        return { state: 'unknown' };
      case 'refused':
        return refused(202, fault.text ?? 'Kayıt reddedildi.');
      case 'failed':
        return refused(501, fault.text ?? 'İşlem yapılamadı.');
      case 'lost':
        // The login is renewed on the way.
        world.dropLogin(session_id);
        session_id = login(user);
        data.sessionSerial++;
        return { ...refused(401, 'Bağlantı yenilendi, lütfen tekrar deneyiniz.'), dropped: true } as Outcome;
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
    })[0];

  return {
    send,
    result,
    find,
    fault: (fault: Fault) => world.faults.add(fault),
    well: () => world.faults.clear(),
    /** The company as on its first day. */
    reset: () => world.set({ reset: true }),
    /** Methods and columns that it was asked for and doesn't have. */
    unknown: () => world.unknown(),
    /** The server's clock stands there. */
    at: (clock: string) => world.set({ clock }),
    /** Each on a minute of its own in this period, after all that the company has: records of the same second could be twins. */
    later(): number {
      serial++;
      const time = `${two(18 + Math.floor(serial / 60))}:${two(serial % 60)}:00`;
      world.set({ clock: `${clock().getFullYear()}-12-31 ${time}` });
      return serial;
    },
    /** What somebody else does meanwhile. */
    colleague: (method: string, args: Args, name = 'satis') => answer(method, args, login(name)),
    /** The app knows who works with it. */
    enter(): void {
      data.kullaniciKey = find('sis_kullanici', 'kullaniciadi', user)._key;
      data.datalogin = { ...data.datalogin, uye_kodu: 'demo', user_name: user, password: user };
    },
  };
}
