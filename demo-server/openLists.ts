/** Opens lists as the app does, for tests of all lists. */
import { globSync } from 'node:fs';
import { resolve } from 'node:path';
import { fetchCompanies, openCompany } from '@/core/login/companies';
import { registerScreens, type ScreenExamples } from '@/core/screenRegistry';
import { ListModel } from '@/framework/list/listModel';
import type { OpenedList } from '@/framework/list/listState';
import type { ListDefinition } from '@/framework/list/types';
import { allowedTabs, loadTabDefinition, parseScreenParams } from '@/framework/list/useList';
import type { Row } from './core.ts';

/** Registers the app's screens and logs it in to the first company. */
export async function logInWithScreens(screens: Map<string, () => any>): Promise<void> {
  registerScreens(Object.fromEntries([...screens].map(([name, load]) => [name, async () => load()])));
  const [company] = (await fetchCompanies())!;
  await openCompany(company!, company!.donemler.at(-1)!, () => false);
}

const examples: ScreenExamples = Object.assign(
  {},
  ...globSync('src/**/examples.ts').map(file => require(resolve(file)).examples),
);

/**
 * Returns what a screen that belongs to a record is opened with; {} if it needs nothing. `rowsOf` returns a table's
 * rows.
 */
export function exampleParams(name: string, rowsOf: (table: string) => Row[]): Row {
  const { row: table, where = () => true, props } = examples[name] ?? {};
  const data = table && rowsOf(table).find(where);
  return { ...(data && { data }), ...(typeof props === 'function' ? props(data) : props) };
}

/** Waits until a list has nothing left to load. */
export async function untilLoaded(list: ListModel): Promise<void> {
  do await new Promise(setImmediate);
  while (list.state.phase === 'first' || list.state.nextPage === 'loading' || list.state.isRefreshing);
}

/**
 * Opens a list as the app does, and returns one model for each of its tabs after their rows are loaded. A list without
 * tabs gives one model.
 */
export async function openListTabs(
  name: string,
  def: ListDefinition<any, any>,
  props: Row,
): Promise<ListModel[]> {
  const shared: OpenedList = {
    componentId: name,
    screenParams: parseScreenParams({ screenName: name, ...props }),
    dialect: name.endsWith('Functional') ? 'functional' : 'class',
    options: def.tabs && def.options,
    optionValues: {},
    load: def.load,
  };
  const tabs = def.tabs ? allowedTabs(def.tabs, shared.screenParams) : [undefined];
  const lists = await Promise.all(
    tabs.map(async tab => {
      const body = tab ? await loadTabDefinition(def, tab) : def;
      return new ListModel(body, body.code, shared, undefined, tab?.label);
    }),
  );
  for (const list of lists) {
    list.refreshIfOutdated();
    await untilLoaded(list);
  }
  return lists;
}
