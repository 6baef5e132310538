import * as SecureStore from 'expo-secure-store';
import { data } from '@/core/data';
import { toJson } from '@/core/json';
import { appServices } from '@/framework/appServices';
import { PendingRequests } from '@/framework/sending/pendingRequests';
import { largeTexts } from '@/platform/largeTexts';
import { storage } from '@/platform/storage';
import { DeviceCipher } from './deviceCipher';
import { Draft } from './draft';
import { EncryptedFolder } from './encryptedFolder';

const login = { ...data.datalogin, uye_kodu: 'demo', user_name: 'garson', password: 'garson' };
beforeEach(async () => {
  Object.assign(data, { datalogin: { ...login }, session_id: 'in' });
  for (const name of await storage.keys()) await storage.remove(name);
});
afterEach(() => jest.restoreAllMocks());

test('what waits its turn while the user logs out is still the user’s', async () => {
  const kept = new EncryptedFolder('order');
  void kept.write('table 1', { note: 'first' });
  const last = kept.write('table 2', { note: 'last' });
  Object.assign(data, { datalogin: { ...login, password: '' }, session_id: '' });
  await last;
  Object.assign(data, { datalogin: login, session_id: 'in' });
  expect(await kept.read('table 2')).toEqual({ note: 'last' });
});

test('of two things that go out at once both are known afterwards', async () => {
  const marks = new PendingRequests('visit', 'Ziyaret');
  await Promise.all(['first', 'second'].map((name, at) => marks.set(name, { at: Date.now() + at })));
  expect(Object.keys(await marks.readAll())).toEqual(['first', 'second']);
});

const dump = async () =>
  Promise.all((await storage.keys()).map(async name => [name, await storage.get(name)] as const));

const row = (n: number) => ({ n });
const rows = (count: number) => Array.from({ length: count }, (_, n) => row(n));
async function started(list: readonly unknown[]) {
  const draft = Draft.start<string>('slip');
  const keep = async (next: readonly unknown[]) => {
    draft.save(() => ({ head: `${next.length}`, list: next }));
    await draft.waitUntilWritten();
  };
  await keep(list);
  return { draft, keep };
}

test('of a long list a change writes its own part only', async () => {
  const list = rows(500);
  const { keep } = await started(list);
  const set = jest.spyOn(storage, 'set');
  for (const next of [
    [...list, row(500)],
    list.with(250, row(-1)),
    list.toSpliced(3, 1),
    [row(-2), ...list],
  ]) {
    set.mockClear();
    await keep(next);
    expect(set.mock.calls.length).toBeLessThan(5);
  }
});

test('whenever the app is killed, one whole state is there: the last one or the one before', async () => {
  const list = rows(11);
  const states = [list, [...list, row(11)], list.toSpliced(2, 3), [row(50), ...list.toReversed()]];
  const { draft, keep } = await started(list);
  const killed: { at: number; there: Awaited<ReturnType<typeof dump>> }[] = [];
  const { set, remove } = storage;
  let at = 0;
  const watched = async (write: Promise<void>) => {
    await write;
    killed.push({ at, there: await dump() });
  };
  jest.spyOn(storage, 'set').mockImplementation((name, text) => watched(set(name, text)));
  jest.spyOn(storage, 'remove').mockImplementation(name => watched(remove(name)));
  for (at = 1; at < states.length; at++) await keep(states[at]!);
  jest.restoreAllMocks();
  draft.release();
  expect(killed.length).toBeGreaterThan(10);
  for (const { at, there } of killed) {
    for (const name of await storage.keys()) await storage.remove(name);
    for (const [name, text] of there) await storage.set(name, text!);
    const [found] = await Draft.findUnused<string>('slip');
    expect([states[at - 1], states[at]]).toContainEqual(found!.list);
    expect([found!.state, found!.head]).toEqual(['whole', `${found!.list.length}`]);
    found!.draft.release();
  }
});

test('where the device has no room, the copy before is marked as cut, also minutes later', async () => {
  jest.spyOn(Date, 'now').mockReturnValue(Date.parse('2026-12-15T12:37:00+03:00'));
  const draft = Draft.start<{ about: string }>('slip');
  const keep = async (about: string, list: readonly unknown[]) => {
    draft.save(() => ({ head: { about }, list }));
    await draft.waitUntilWritten();
  };
  await keep('1 kalem · 15.12.2026 12:37', rows(1));
  const sizes = new Map((await dump()).map(([name, text]) => [name, text!.length]));
  const set = storage.set.bind(storage);
  jest.spyOn(storage, 'set').mockImplementation(async (name, text) => {
    if (text.length > (sizes.get(name) ?? 0)) throw new Error('QuotaExceededError');
    await set(name, text);
  });
  jest.spyOn(Date, 'now').mockReturnValue(Date.parse('2026-12-15T12:39:00+03:00'));
  await keep('9 kalem · 15.12.2026 12:39', rows(9));
  draft.release();
  expect(await Draft.findUnused('slip')).toMatchObject([{ state: 'cut', list: rows(1) }]);
});

test('what is over stays over: nothing that comes late brings a stored record back', async () => {
  const { draft, keep } = await started(rows(5));
  await draft.delete();
  await keep(rows(6));
  expect(await storage.keys()).toEqual([]);
});

const as = (more: Partial<typeof login>) => {
  data.loginNumber++;
  data.datalogin = { ...login, ...more };
};

test.each([
  ['after a change of password', { password: 'yeni' }],
  ['with the name typed otherwise', { uye_kodu: 'Demo ', user_name: 'GARSON' }],
])('what waits is there %s', async (_, now) => {
  await new EncryptedFolder('visit').write('unsent', ['a visit']);
  as(now);
  expect(await new EncryptedFolder('visit').read('unsent')).toEqual(['a visit']);
});

test('nobody else finds it, and no password is in what lies on the device', async () => {
  await new EncryptedFolder('visit').write('unsent', ['a visit']);
  const [name, text] = (await dump())[0]!;
  as({ password: 'yeni' });
  await new EncryptedFolder('visit').write('unsent', ['a visit']);
  expect((await dump()).map(([one]) => one)).toEqual([name]);
  as({ user_name: 'kasiyer' });
  expect(await new EncryptedFolder('visit').names()).toEqual([]);
  await new EncryptedFolder('visit').write('unsent', []);
  const [theirs] = (await dump()).find(([one]) => one !== name)!;
  // Not even a copy under one's own name opens it.
  await storage.set(theirs, text!);
  expect(await new EncryptedFolder('visit').read('unsent')).toBeUndefined();
});

/** As another release would have kept it. */
async function rewritten(as: (text: string) => string): Promise<void> {
  const seal = new DeviceCipher(toJson(['demo', 'garson']));
  for (const [name, text] of await dump())
    await storage.set(name, await seal.encrypt(as((await seal.decrypt(text!))!)));
}

test('what is kept in a format of another release is named once, and goes when that was read', async () => {
  const draft = Draft.start<{ about: string }>('slip');
  draft.save(() => ({ head: { about: 'Dağserpen Turizm\n3 kalem' }, list: rows(9) }));
  await draft.waitUntilWritten();
  draft.release();
  const visits = new EncryptedFolder('visit', 'Ziyaret');
  for (const name of ['unsent', 'note']) await visits.write(name, ['a visit']);
  await rewritten(text => text.replace(/^\[\d+,/, '[99,'));
  const told: string[] = [];
  let read = () => {};
  const isRead = new Promise<void>(done => {
    read = done;
  });
  jest.spyOn(appServices, 'askUser').mockImplementation(async (_, text) => {
    told.push(text);
    await isRead;
    return 'Tamam';
  });
  for (let visit = 0; visit < 2; visit++) {
    expect(await Draft.findUnused('slip')).toEqual([]);
    for (const name of ['unsent', 'note']) expect(await visits.read(name)).toBeUndefined();
  }
  const moment = /15\.12\.2026 08:\d\d$/;
  expect(told).toEqual(
    [/Dağserpen Turizm\n3 kalem\n/, /Ziyaret\n/, /Ziyaret\n/].map(what => expect.stringMatching(what)),
  );
  for (const text of told) expect(text).toMatch(moment);
  await visits.write('unsent', ['a new visit']);
  read();
  while ((await storage.keys()).length > 1) await new Promise(setImmediate);
  expect(await visits.read('unsent')).toEqual(['a new visit']);
});

test('the first copies, which named no format, are read', async () => {
  await new EncryptedFolder('visit').write('unsent', ['a visit']);
  await rewritten(text => text.slice(text.indexOf('\n') + 1));
  expect(await new EncryptedFolder('visit').read('unsent')).toEqual(['a visit']);
});

test('a device that lost its key says so, and writes over nothing', async () => {
  await new EncryptedFolder('visit').write('unsent', ['a visit']);
  const before = await dump();
  const ask = jest.spyOn(appServices, 'askUser').mockResolvedValue('Sakla');
  await SecureStore.deleteItemAsync('nuv.device');
  await jest.isolateModulesAsync(async () => {
    const again = require('./encryptedFolder') as typeof import('./encryptedFolder');
    const io = require('@/framework/appServices') as typeof import('@/framework/appServices');
    const { data: session } = require('@/core/data') as typeof import('@/core/data');
    // A browser knows no password after its page was reloaded.
    Object.assign(session, { datalogin: { ...login, password: '' }, session_id: 'in' });
    io.appServices.askUser = ask as never;
    expect(await new again.EncryptedFolder('visit').read('unsent')).toBeUndefined();
    await new again.EncryptedFolder('visit').write('unsent', ['new']);
  });
  expect(ask).toHaveBeenCalledTimes(1);
  expect(await dump()).toEqual(expect.arrayContaining(before));
});

test('a photo is written once, beside what changes around it, and goes with it', async () => {
  const photo = `A1/+${'\n🚚ş'.repeat(300_000)}`;
  const draft = Draft.start<object>('file');
  const keep = async (note: string) => {
    draft.save(() => ({ head: { note, typed: { photo }, sent: { photo } } }));
    await draft.waitUntilWritten();
  };
  const set = jest.spyOn(largeTexts, 'set');
  for (const note of ['a', 'ab', 'abc']) await keep(note);
  expect(set).toHaveBeenCalledTimes(1);
  for (const [, text] of await dump()) expect(text!.length).toBeLessThan(1000);
  draft.release();
  const [left] = await Draft.findUnused<object>('file');
  expect(left!.head).toEqual({ note: 'abc', typed: { photo }, sent: { photo } });
  await left!.draft.delete();
  expect([await storage.keys(), await largeTexts.listNames()]).toEqual([[], []]);
});
