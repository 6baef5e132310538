/**
 * The names that definitions use, held against the form, the demo company and the registry: values that rules, looks and
 * checks read and set, columns, methods, screens, tabs, parameters. All functions run as users make them run: each kind of
 * form as its openers open it, every field with plausible values, every entry of every menu, with all rights and with none.
 *
 * Of what none of this reaches, such as drawn parts, only names behind a point are seen, and only when they stand nowhere
 * else. Not seen: what such places set or call, and a name that exists but means something else.
 *
 * Whoever reads a name that only the real server knows teaches it to the demo company: "~name" in a form is a column that
 * isn't shown.
 */

import { globSync, readFileSync } from 'node:fs';
import { dailyRates, userRecord } from '@/core/backgroundData';
import { companyAndPeriodArguments, data } from '@/core/data';
import { navigation } from '@/core/navigation';
import { webservice } from '@/core/webservice';
import { type AppServices, appServices } from '@/framework/appServices';
import type { FormModel } from '@/framework/form/formModel';
import { editLine, type LineAnswer, type LineFormParams, servicesForForm } from '@/framework/form/formSteps';
import { OpenForm } from '@/framework/form/openForm';
import { OpenLine } from '@/framework/form/openLine';
import { createRequestBody } from '@/framework/form/requestBody';
import { choicesOf, type FieldDefinition, isEmptyValue, valueName } from '@/framework/form/template';
import { askUserWith } from '@/framework/form/testing';
import type { FormDefinition, LineFormDefinition, Values } from '@/framework/form/types';
import type { ListModel } from '@/framework/list/listModel';
import { recordFormOf } from '@/framework/list/openRecord';
import { addActions, connectToScreen, rowMenuActions } from '@/framework/list/rowActions';
import { allowedActions } from '@/framework/list/standardActions';
import type { ListDefinition } from '@/framework/list/types';
import { layers } from '@/ui/dialogs/layers';
import { screenCodeOf } from '@/ui/lookup/lookup';
import {
  addFormNames,
  buttonsWithRules,
  fieldNames,
  useNamesOfDefinition,
  useNamesOfLookup,
} from '../demo-server/formNames.ts';
import { ANYWHERE, HANDED_OVER, NameChecker, SERVER_REPLIES } from '../demo-server/nameChecker.ts';
import { exampleParams, logInWithScreens, openListTabs, untilLoaded } from '../demo-server/openLists.ts';
import { registeredScreens } from '../demo-server/registeredScreens.ts';
import { createDemoCompany } from '../demo-server/testing.ts';

jest.mock('@/ui/photos/pickPhotos', () => ({
  ...jest.requireActual('@/ui/photos/pickPhotos'),
  askPhotoSource: async () => 'gallery',
  pickPhotoFiles: async () => [{ name: 'a.jpg', type: 'image/jpeg', size: 1, base64: 'AA==' }],
}));
// Jest can't load the library that makes PDFs.
jest.mock('../demo-server/reports/reportOutput.ts', () => ({
  ...jest.requireActual('../demo-server/reports/reportOutput.ts'),
  createPdf: () => 'AA==',
}));
jest.mock('@/ui/dialogs/dialogs', () => ({
  ...jest.requireActual('@/ui/dialogs/dialogs'),
  askUser: async ({ choices = ['Tamam'] }: { choices: string[] }) => choices[0],
  askForText: async () => '5',
  askForNumber: async () => '5',
}));

/** Forms of instalments, which don't exist yet: a tap on one says so. */
const NOT_YET = ['Scf4301', 'Scf4311'];
/**
 * Names that only the real server knows: what its own menu and reports take, and columns that the demo company has no
 * use for.
 */
const ONLY_SERVER = `hizliLotGuncelleme baslangicSaati bitisSaati depozitokeys departmankeys grupkodkeys
  _key_per_personel_yakini dosya_tipi harcamatutari kredilimiti dovizkurturu`.split(/\s+/);

const names = new NameChecker();
const demo = createDemoCompany();
/**
 * Calls that store something go to this second company: in the first one a misspelt name would become a column, and
 * pass as known.
 */
const elsewhere = createDemoCompany();

const declared = registeredScreens(require);
const screens = new Map(
  [...declared].map(([name, load]) => {
    const { def, line, ...screen } = load();
    if (def) screen.def = names.watchDefinition(def, name);
    if (line) screen.line = names.watchDefinition(line, line.code);
    return [
      name,
      screen as { def?: FormDefinition | ListDefinition<any>; line?: LineFormDefinition },
    ] as const;
  }),
);
const lists = [...screens].flatMap(([name, { def }]) =>
  def && 'method' in def ? [[name, def] as const] : [],
);
const forms = [...screens].flatMap(([name, { def }]) => (def && 'api' in def ? [[name, def] as const] : []));

const read = new Map<string, { rows: Values[]; columns: string[] }>();
/** Returns all rows of a list's method, and the names of their columns. */
function listed(method: string): { rows: Values[]; columns: string[] } {
  const known = read.get(method);
  if (known) return known;
  const rows: Values[] =
    demo.fetchResult(method, {
      filters: '',
      params: { __tumdonemler: true, ...companyAndPeriodArguments() },
    }) ?? [];
  names.addReply(rows);
  const found = { rows, columns: [...new Set(rows.flatMap(Object.keys))] };
  read.set(method, found);
  return found;
}
const ofTable = (table: string) => listed(`${table}_listele`).rows;
/** Returns the rows and columns of a lookup's list; undefined for a screen without a list. */
function pickedFrom(screen: string): ReturnType<typeof listed> | undefined {
  const method = declared.get(screen)?.().method;
  return method && listed(method);
}

let running = '';
const leadsTo = (screen: string) => {
  if (!declared.has(screen)) names.addUsed('the registry', [screen], running);
};
/** The ways in which each form was opened, by screen: one example of each. */
const openings = new Map<string, Map<string, Values>>();
function opened(screen: string, props: Values = {}): void {
  leadsTo(screen);
  const { mod, isDataCopy, parameters = {} } = props;
  names.addUsed(HANDED_OVER, Object.keys(parameters), running);
  const kind = Object.entries(parameters).map(([name, value]) => (Object(value) === value ? name : value));
  const all = openings.get(screen) ?? new Map();
  openings.set(screen, all);
  const sign = [mod, isDataCopy, ...kind].join();
  if (!all.has(sign)) all.set(sign, props);
}

beforeAll(async () => {
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args) => {
    const asked = /_(listele|getir)/.test(method) ? demo : elsewhere;
    const known = asked.unknownNames().length;
    const outcome = asked.callServer(method, args);
    names.addUsed('the demo company', asked.unknownNames().slice(known), running);
    if (outcome.state === 'done') names.addReply(outcome.reply);
    return outcome;
  });
  jest.spyOn(navigation, 'push').mockImplementation(opened);
  jest
    .spyOn(navigation, 'openScreen')
    .mockImplementation(async (screen, props) => opened(screen, props) as undefined);
  jest.spyOn(layers, 'add').mockImplementation(({ leave }) => {
    setImmediate(leave);
    return 0;
  });
  await logInWithScreens(new Map([...screens].map(([name, screen]) => [name, () => screen])));
  await Promise.all([userRecord.ensureLoaded(), dailyRates.ensureLoaded()]);
});

/** Notes the names that a list declares, and runs its entries, those of rows with a few of them. */
async function useList(list: ListModel): Promise<void> {
  const { body, context: c } = list;
  const { row, pick, remove } = body;
  const own = `the rows of ${body.method}`;
  names.addExisting(own, [...listed(body.method).columns, ...list.state.rows.flatMap(Object.keys)]);
  names.addUsed(own, [row.nameField ?? '_key'], running);
  // A hidden column may be missing in this very list, as all lists of one kind share these names.
  names.addUsed(
    SERVER_REPLIES,
    [...Object.values(row.hiddenWithoutRight ?? {}).flat(), ...Object.keys(row.fieldTypes ?? {})],
    running,
  );
  names.addExisting(
    'the options',
    list.options.all.map(({ key }) => key),
  );
  const run = async (entries: { run(row: any, c: any): unknown }[], one?: Values) => {
    // Entries that fail are passed over, as some need data that only the list's header loads.
    for (const entry of entries) await (async () => entry.run(one, c))().catch(() => {});
  };
  for (const one of list.state.rows.slice(0, 3)) {
    row.backgroundColor?.(one);
    row.badge?.(one);
    pick?.refusalReason?.(one, c);
    pick?.createAnswer?.(
      [{ ...one, ...pick.quantityOfEveryRow?.(one, c), selectedMiktar: '1', selectedBirim: '' }],
      c,
    );
    remove?.keyOf?.(one);
    await remove?.askParams?.(one, c);
    for (const how of ['Modify', 'View', 'copy'] as const) c.openRecord(how, one);
    await run(
      rowMenuActions(list, one).filter(({ key }) => key !== 'sil'),
      one,
    );
    await run([...allowedActions(body.reports, one, c), ...(body.tapAction ? [body.tapAction] : [])], one);
  }
  for (const one of [undefined, ...list.state.rows]) {
    const record = recordFormOf(body, one, c);
    if (record) leadsTo(record.screen);
  }
  if (remove) await webservice.call(remove.method, { key: 0, params: '' });
  await run([...addActions(list, c), ...allowedActions(body.toolbar, undefined, c)]);
  for (const option of list.options.all) {
    const choices = option.fetchChoices
      ? await list.options.fetchChoices(option)
      : list.options.choicesOf(option);
    for (const [key] of choices.slice(0, 2)) {
      list.options.setValues({ [option.key]: option.control === 'many' ? [key] : key });
      await untilLoaded(list);
    }
  }
  list.searchFor('7');
  await untilLoaded(list);
  if (body.scan) await list.searchByCode('8690000000001');
}

test.each(lists)('%s', async (name, def) => {
  running = name;
  for (const list of await openListTabs(name, def, exampleParams(name, ofTable)))
    await useList(connectToScreen(list));
});

const app: AppServices = {
  ...appServices,
  askUser: askUserWith(async (_title, _text, choices) => choices[0]),
  askForText: async () => '5',
  showMessage: () => {},
  async openScreen(screen, props) {
    opened(screen, props);
    const { line } = screens.get(screen) ?? {};
    if (!line || !props || !('parentForm' in props)) return undefined;
    let answer: LineAnswer | undefined;
    const open = new OpenLine(line, props as LineFormParams, app, given => {
      answer = given;
    });
    await useForm(open.form);
    await open.saveAndClose();
    return answer;
  },
};

/** The services of a company whose yes/no parameters are all reversed, and of a user without any right. */
const strict: AppServices = {
  ...app,
  userSettings() {
    const { defaults, parameter } = appServices.userSettings();
    const other: Values = { E: 'H', H: 'E', undefined: 'E' };
    return { defaults, hasRight: () => false, parameter: key => other[parameter(key)] ?? parameter(key) };
  },
};

/** Returns values that a user could choose or type in a field, for lookups with the chosen row. */
function valuesOf({ widgettype, targetscreenid, ...field }: FieldDefinition): [unknown, Values?][] {
  if (widgettype === 'combo') return choicesOf({ widgettype, ...field }).map(([key]) => [key]);
  if (widgettype === 'mcombo') return [[choicesOf({ widgettype, ...field }).map(([key]) => key)]];
  if (widgettype === 'date') return [['2026-05-05']];
  if (widgettype === 'time') return [['10:00:00']];
  if (!/lookup/.test(widgettype)) return [['7']];
  const row = pickedFrom(screenCodeOf(targetscreenid ?? ''))?.rows[0];
  return row ? [[null], [widgettype === 'lookup' ? row : [row], row]] : [];
}

/**
 * Does everything that a user can do in a form: fills fields, presses buttons, opens lines, and checks it for saving.
 */
async function useForm(form: FormModel): Promise<void> {
  const { def } = form;
  const fields = fieldNames(form);
  const definition = (name: string) => form.observableField(name).get().field;
  const isShown = (name: string) => form.shownPages.get().some(page => page.fields.includes(name));
  addFormNames(names, form);
  useNamesOfDefinition(names, def);
  for (const { page } of form.shownPages.get()) form.emit(`tab:${page.pagename}`);
  for (const name of fields.filter(isShown)) {
    const before = form.values[valueName(name)];
    const values = valuesOf(definition(name));
    if (!isEmptyValue(definition(name).widgettype, before)) values.push([before]);
    for (const [value, row] of values) {
      form.setAsUser(name, value, row);
      await form.waitForRules();
      for (const one of fields)
        useNamesOfLookup(names, def.code, definition(one), screen => pickedFrom(screen)?.columns);
    }
  }
  for (const { isShown: when } of [...(def.menuActions ?? []), ...(def.buttons ?? [])]) when?.(form);
  for (const key of buttonsWithRules(def)) {
    form.emit(`press:${key}`);
    await form.waitForRules();
  }
  for (const tag of form.linesFields) {
    await editLine(app, form, tag);
    const [line] = form.lineList(tag).list;
    if (!line) continue;
    await editLine(app, form, tag, line.id);
    for (const { key, isShown: when } of form.linesTab(tag)?.lineActions ?? []) {
      when?.(line.values, form);
      form.emit(`press:${key}`, line.values, 0);
      await form.waitForRules();
    }
  }
  for (const check of def.saveChecks ?? [])
    if (typeof check === 'function') await check(form, servicesForForm(app, form));
  addFormNames(names, form);
}

test.each(forms)('%s', async (name, def) => {
  running = name;
  const example = exampleParams(name, ofTable);
  if (Object.keys(example).length) opened(name, { mod: 'Modify', ...example });
  if (!openings.has(name)) opened(name, { mod: 'New' });
  // A form that doesn't load its record by itself may still store one.
  const { add } = Object(def.api);
  if (typeof add === 'string')
    names.addExisting(`${def.code}'s record`, listed(add.replace(/_ekle$/, '_listele')).columns);
  let times = 0;
  for (const props of openings.get(name)!.values()) {
    const open = new OpenForm(def, props, times % 2 ? strict : app, () => {});
    await open.load();
    const { form } = open;
    if (!form) continue;
    times++;
    await useForm(form);
    for (const [when] of def.locks ?? []) when(form);
    const above = typeof def.listScreen === 'function' ? def.listScreen(form) : def.listScreen;
    if (above) leadsTo(above);
    def.listProps?.(form);
    createRequestBody(form);
    await open.save();
    await def.afterSave?.({ key: 1, result: {} }, form, app);
  }
  expect(times).toBeGreaterThan(0);
});

test('every name that is used is there', () => {
  names.addExisting('the registry', NOT_YET);
  names.addExisting(HANDED_OVER, ONLY_SERVER);
  names.addExisting(ANYWHERE, ONLY_SERVER);
  const parameters = Object.keys(data.parameters).map(name => name.slice(name.indexOf('.') + 1));
  names.addExisting('the company parameters', parameters);
  const files = globSync('{src,demo-server}/**/*.{ts,tsx}').filter(file => !/\.(test|cases)\./.test(file));
  const texts = files.map(file => readFileSync(file, 'utf8'));
  // Code that no run reaches is searched as text for the server's names, which are in small letters.
  for (const [i, file] of files.entries()) {
    if (!file.startsWith('src') || /^src.(core|framework|platform|shell|ui)/.test(file)) continue;
    const code = texts[i]!.replace(/'[^'\n]*'|`[^`]*`/g, '');
    const read = [...code.matchAll(/[\w)\]]\??\.([a-z_][a-z\d_]{4,})\b(?!\()/g)].map(([, name]) => name!);
    names.addUsed(ANYWHERE, read, file);
  }
  // The text of a constant counts twice, as other places use it by the constant's name.
  const words = texts
    .join('\n')
    .replace(/= '([$\w]+)';/g, '$1 $1')
    .match(/[$\w]+/g)!;
  const counts = Map.groupBy(words, word => word);
  expect(names.describeMissing(name => counts.get(name)?.length === 1)).toEqual([]);
});
