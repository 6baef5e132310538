/** Every declared list against the demo company: whoever types above it what its rows show finds them. */
import { globSync } from 'node:fs';
import { resolve } from 'node:path';
import { data } from '@/core/data';
import { parseJson } from '@/core/json';
import { navigation } from '@/core/navigation';
import { type Examples, registerScreens } from '@/core/registry';
import { loadCompanies, openSession } from '@/core/session';
import { foldTurkish } from '@/core/text';
import { type Args, webservice } from '@/core/webservice';
import { menuEntries, withScreen } from '@/framework/list/actions';
import { ListModel, type Shared } from '@/framework/list/model';
import type { ListDef, Row } from '@/framework/list/types';
import { bodyOf, openingOf, tabsFor } from '@/framework/list/useList';
import { emptyDesignCell, LITERAL, linesOf, NONE, SLOTS } from '@/framework/rows/design';
import { nameOf, plainFields } from '@/framework/rows/fields';
import { cellText } from '@/framework/rows/text';
import { declaredScreens } from '../demo-server/declared.ts';
import { writeJson } from '../demo-server/json.ts';
import { createWorld } from '../demo-server/world.ts';

jest.mock('react-native-maps', () => ({}));
jest.mock('expo-audio', () => ({}));
jest.mock('expo-notifications', () => ({}));

const world = createWorld();
const session_id = world.answer('login', { username: 'demo', password: 'demo' }).msg;
function ask(method: string, args: Args = {}) {
  const { firma_kodu, donem_kodu } = data;
  const answer = world.answer(method, { session_id, firma_kodu, donem_kodu, ...args });
  // As it comes off the wire, where keys are exact.
  const reply: any = parseJson(writeJson(answer));
  return Number(reply.code) === 200
    ? { state: 'done' as const, reply }
    : { state: 'refused' as const, reply, reasons: [String(reply.msg)] };
}
jest.spyOn(webservice, 'call').mockImplementation(async (method, args) => ask(method, args));

const screens = declaredScreens(require);
const defOf = (name: string): ListDef | undefined => {
  const def = screens.get(name)?.()?.def;
  return def?.method ? def : undefined;
};
const names = [...screens.keys()].filter(defOf);

beforeAll(async () => {
  registerScreens(Object.fromEntries([...screens].map(([name, load]) => [name, async () => load()])));
  const companies = (await loadCompanies())!;
  const [company] = companies;
  await openSession(company!, company!.donemler.at(-1)!, companies, () => false);
});

const examples: Examples = Object.assign(
  {},
  ...globSync('src/**/examples.ts').map(file => require(resolve(file)).examples),
);

/** What a list that belongs to a record is opened with. */
function propsOf(name: string): Args {
  const { row: table, where = () => true, props } = examples[name] ?? {};
  const record =
    table && ask(`${table}_listele`, { params: { __tumdonemler: true } }).reply.result.find(where);
  return { ...(typeof props === 'function' ? props(record) : props) };
}

/** Each tab of the list, with its rows. */
async function open(name: string, props = propsOf(name)): Promise<ListModel[]> {
  const def = defOf(name)!;
  const shared: Shared = {
    componentId: name,
    opening: openingOf({ screenName: name, ...props }),
    dialect: name.endsWith('Functional') ? 'functional' : 'class',
    options: def.tabs && def.options,
    chosen: {},
    load: def.load,
  };
  const bodies = await Promise.all(
    def.tabs ? tabsFor(def.tabs, shared.opening).map(tab => bodyOf(def, tab)) : [def],
  );
  const lists = bodies.map(body => new ListModel(body, body.code, shared));
  for (const list of lists) {
    list.show();
    await settled(list);
  }
  return lists.filter(list => list.state.rows.length);
}

/** Until nothing is on its way: the demo company answers at once. */
async function settled(list: ListModel): Promise<void> {
  do await new Promise(setImmediate);
  while (list.state.phase === 'first' || list.state.foot === 'loading' || list.state.refreshing);
}

/** The values that a row shows, as they are drawn. */
function textsOf({ state, body }: ListModel, row: Row): Map<string, string> {
  const cells = linesOf(state.design).flat();
  const drawn = cells.flatMap(cell =>
    SLOTS.flatMap((slot): [string, string][] => {
      const name = cell.field[`label${slot}`];
      if (name === NONE || name === LITERAL) return [];
      const field = { ...emptyDesignCell().field, labelOne: name };
      const words = body.row.words?.[name];
      // What is worked out on the device, such as people's names for their keys, stands in no field of the server.
      if (typeof words === 'function') return [];
      const value = words?.[String(row[name])] ?? row[name];
      return [[name, cellText({ ...cell, field }, { [name]: value }, state.types).trim()]];
    }),
  );
  // A single letter stands in every other row as well.
  return new Map(drawn.filter(([, text]) => text.length > 1));
}

test.each(names)('%s', async name => {
  const missed: string[] = [];
  const lists = await open(name);
  expect(lists).not.toEqual([]);
  for (const list of lists) {
    const [row] = list.state.rows as [Row];
    const known = plainFields(list.state.fields).map(nameOf);
    for (const [field, text] of textsOf(list, row)) {
      list.search(foldTurkish(text));
      await settled(list);
      while (!list.isIn(list.state.rows, row) && list.state.foot === 'more') await list.more();
      const { rows, sought } = list.state;
      if (list.isIn(rows, row)) continue;
      // Something else that the usual fields hold was meant as well, or the server doesn't search this one.
      if ((!rows.length || sought.includes(field)) && known.includes(field)) missed.push(`${field}: ${text}`);
    }
  }
  expect(missed).toEqual([]);
});

test('photos are kept with the code of their record', async () => {
  const push = jest.spyOn(navigation, 'push').mockImplementation(() => {});
  for (const name of names)
    for (const list of (await open(name)).map(withScreen)) {
      const [row] = list.state.rows as [Row];
      const entries = menuEntries(list, row).filter(({ key }) =>
        ['image_manager', 'resim_ekle'].includes(key),
      );
      for (const { run } of entries) await run(row, list.context);
    }
  const managers = push.mock.calls.filter(([screen]) => screen === 'NuvImageManager');
  expect(managers.length).toBeGreaterThan(5);
  for (const [, props] of managers) expect(props).toMatchObject({ extraInfo: expect.stringMatching(/\w/) });
});

test('a dealer sees his own members, from the menu as in a look-up', async () => {
  const members = async (name: string) => (await open(name))[0]!.state.rows.map(row => row.uyekodu);
  const all = await members('Nuv1000');
  data.tanimli__key_nuv_bayi = ask('nuv_bayi_listele').reply.result[0]._key;
  const own = await members('Nuv1000');
  expect(own.length).toBeLessThan(all.length);
  expect(await members('Nuv1000Functional')).toEqual(own);
  data.tanimli__key_nuv_bayi = 0;
});

test('import and export cards have sorts and a row design of their own', async () => {
  const cards = async (kind: number) =>
    (await open('Ith1000', { listFilter: [{ field: 'turu', operator: '=', value: kind }] }))[0]!;
  const imports = await cards(1);
  imports.sort([{ field: 'kodu', sorttype: 'DESC', title: 'Kodu' }]);
  expect((await cards(1)).state.sorts).toHaveLength(1);
  expect((await cards(2)).state.sorts).toEqual([]);
  expect((await cards(2)).stateKey).not.toBe(imports.stateKey);
});
