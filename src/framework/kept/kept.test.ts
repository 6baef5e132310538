import { data } from '@/core/data';
import { storage } from '@/platform/storage';
import { Draft } from './draft';
import { Folder } from './folder';

const login = { ...data.datalogin, uye_kodu: 'demo', user_name: 'garson', password: 'garson' };
beforeEach(async () => {
  data.datalogin = { ...login };
  for (const name of await storage.keys()) await storage.remove(name);
});
afterEach(() => jest.restoreAllMocks());

test('what waits its turn while the user logs out is still the user’s', async () => {
  const kept = new Folder('order');
  void kept.write('table 1', { note: 'first' });
  const last = kept.write('table 2', { note: 'last' });
  data.datalogin = { ...login, password: '' };
  await last;
  data.datalogin = login;
  expect(await kept.read('table 2')).toEqual({ note: 'last' });
});

const row = (n: number) => ({ n });
const rows = (count: number) => Array.from({ length: count }, (_, n) => row(n));
async function started(list: readonly unknown[]) {
  const draft = Draft.start<string>('slip');
  const keep = async (next: readonly unknown[]) => {
    draft.keep(() => ({ head: `${next.length}`, list: next }));
    await draft.settled();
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
  const dump = async () =>
    Promise.all((await storage.keys()).map(async name => [name, await storage.get(name)] as const));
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
    const [found] = await Draft.find<string>('slip');
    expect([states[at - 1], states[at]]).toContainEqual(found!.list);
    expect([found!.state, found!.head]).toEqual(['whole', `${found!.list.length}`]);
    found!.draft.release();
  }
});

test('what is over stays over: nothing that comes late brings a stored record back', async () => {
  const { draft, keep } = await started(rows(5));
  await draft.forget();
  await keep(rows(6));
  expect(await storage.keys()).toEqual([]);
});
