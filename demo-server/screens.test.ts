/**
 * App and demo server describe the same company, and neither is made from the other. These tests compare each list and form of the app
 * with the running server: methods, columns, templates, line pages, menus and rights.
 */
import { globSync, readFileSync } from 'node:fs';
import { navigation } from '@/core/navigation';
import type { Page } from '@/framework/form/template';
import type { Form, FormBase, FormDefinition, LineFormDefinition } from '@/framework/form/types';
import type { ListAction, ListBody, ListContext, ListDefinition, ListMenu } from '@/framework/list/types';
import { screenCodeOf } from '@/ui/lookup/lookup';
import type { Row } from './core.ts';
import { createErp } from './erp.ts';
import { registeredScreens } from './registeredScreens.ts';
import { hasRight, mayCall, rights, roles } from './system/rights.ts';

const screens = registeredScreens(require);
const erp = createErp();
const session_id = erp.answerCall('login', { username: 'demo', password: 'demo' }).msg;
const call = (method: string, args: Row = {}) =>
  erp.answerCall(method, { session_id, firma_kodu: 1, donem_kodu: 2, ...args });
/** Parameters without which some lists are empty. */
const EVERYTHING = { __tumdonemler: true, __firma: 1, __donem: 2 };
const done = (reply: Row) => Number(reply.code) === 200;

function designFields({ design }: ListBody['row']): string[] {
  return design.items.flatMap(({ field }) =>
    (['One', 'Two', 'Three'] as const)
      // A cell with a fixed text shows that where the row has no such column.
      .filter(slot => !field[`field${slot}`])
      .map(slot => field[`label${slot}`].split('.')[0]!),
  );
}

const push = jest.spyOn(navigation, 'push').mockImplementation(() => {});
/**
 * Returns the context of an open list, for a user with all rights. `dataScreen`: the record that lists of movements are
 * opened for.
 */
const opened = (dataScreen: Row) =>
  ({
    hasRight: () => true,
    canOpenRecord: () => true,
    rights: { list: true, view: true, add: true, change: true, remove: true },
    screenParams: { mode: 'list', props: {}, parameters: { dataScreen } },
    loadedData: {},
    optionValues: {},
  }) as unknown as ListContext;

/** Reports whose record the user chooses on their own page: the hotel's cash box, one of several instalments. */
const chosenThere = ['scf3010b', 'scf4301a'];

/** Returns why a report can't be made with the parameters that a menu hands over. Undefined if it can. */
function faultOf({ report_code, ...given }: Row): string | undefined {
  const reply = call('rpr_dinamik_raporparametreleri_getir', { report_code });
  if (!done(reply)) return String(reply.msg);
  const { alanlar } = (reply.result as Row[])[0]!;
  const lookups = alanlar.filter((field: Row) => field.widgettype === 'lookup');
  if (lookups.length && !lookups.some((field: Row) => given[field.targetresultkey])) {
    const isLost = Object.values(given).some(one => one?._key) && !chosenThere.includes(report_code);
    return isLost ? `${report_code} isn't told which record it is about` : undefined;
  }
  const param: Row = {};
  for (const { fieldname, targetresultkey, default: first } of alanlar)
    param[valueName(fieldname)] = given[targetresultkey]?._key ?? first;
  const paper = call('rpr_raporsonuc_getir', { report_code, param, format_type: 'nuv' });
  // Reports on movements are refused here (202), because the record that they are about isn't the row itself.
  return done(paper) || Number(paper.code) === 202 ? undefined : String(paper.msg);
}

/** Returns what is wrong with a row's menus: screens that aren't there, and reports that the server can't make. */
function checkMenus({ rowMenu = [], reports = [] }: ListBody, row: Row): string[] {
  const c = opened(row);
  const entries = [rowMenu, reports].flatMap((part: ListMenu): ListAction[] =>
    typeof part === 'function' ? part(row, c) : part,
  );
  return entries.flatMap(({ text, screen, run }) => {
    if (!screen) return [];
    if (!screens.has(screen)) return [`${text}: ${screen} is not registered`];
    if (screen !== 'Rpr2101') return [];
    run(row, c);
    const fault = faultOf((push.mock.lastCall![1] as Row).parameters);
    return fault ? [`${text}: ${fault}`] : [];
  });
}

function checkList(list: ListBody, template: string | false): string[] {
  const reply = call(list.method, { limit: 10, filters: '', params: EVERYTHING });
  if (!done(reply)) return [`${list.method}: ${reply.msg}`];
  const rows = reply.result as Row[];
  if (!rows.length) return [`${list.method}: no rows`];
  const columns = new Set(rows.flatMap(Object.keys));
  const wanted = [
    ...designFields(list.row),
    ...(Array.isArray(list.searchFields) ? list.searchFields : []),
    ...Object.keys(list.row.valueTexts ?? {}),
  ].filter(name => name && !['yok', 'yaziekle'].includes(name));
  const missing = [...new Set(wanted)]
    .filter(name => !columns.has(name))
    .map(name => `${list.method}: no ${name}`);
  for (const right of Object.values(list.rights))
    if (typeof right === 'string' && !rights.has(right)) missing.push(`no right ${right}`);
  missing.push(...checkMenus(list, rows[0]!));
  if (template === false) return missing;
  const fields = call('sis_dinamik_liste_ekran_alanlari_getir', { screen_code: template, params: {} });
  return done(fields) ? missing : [...missing, `field list ${template}: ${fields.msg}`];
}

const valueName = (name: string) => name.slice(name.indexOf('.') + 1);
const fieldNames = (page: Row | undefined): Set<string> =>
  new Set((page?.alanlar ?? []).map((field: Row) => valueName(field.fieldname)));

/** Returns the fields that rules listen to and the form doesn't have. */
function unheard(sheet: FormBase, fields: Set<string>, title: string): string[] {
  const heard = (sheet.rules ?? []).flatMap(rule => rule.on).filter(name => /^[a-z_]\w*$/i.test(name));
  const others = new Set(['open', 'day', 'missing', 'scan']);
  return heard
    .filter(name => !fields.has(name) && !others.has(name))
    .map(name => `${title}: no field ${name}`);
}

function checkForm(form: FormDefinition): string[] {
  // The server knows nothing of pages that the app makes itself.
  if (!Array.isArray(form.template) || typeof form.template[0] !== 'string') return [];
  const [screen_name, screen_type] = form.template;
  const reply = call('sis_dinamik_ekran_getir', { screen_name, screen_type, params: {} });
  if (!done(reply)) return [`template ${screen_name}: ${reply.msg}`];
  const pages = reply.result as Row[];
  // `adaptPages` adds fields that the server's template doesn't have.
  const fresh = {
    mode: 'New',
    values: {},
    record: {},
    row: {},
    // Also shows the pages that only some kinds of a record have.
    screenParams: { type: 'all' },
    parameter: () => undefined,
    hasRight: () => true,
    defaults: { today: '2026-01-01', authorityCode: () => undefined },
  };
  form.adaptPages?.(pages as Page[], fresh as unknown as Form);
  const head = new Set(pages.flatMap(page => (page.tagname ? [page.tagname] : [...fieldNames(page)])));
  const problems = unheard(form, head, screen_name);
  for (const { fieldname, title, targetscreenid: target } of pages.flatMap(page => page.alanlar as Row[])) {
    if (title.startsWith('Key_')) problems.push(`${fieldname}: its record has no name in \`records\``);
    if (target && !screens.get(screenCodeOf(target))?.().method)
      problems.push(`${fieldname}: no code can be looked up in ${target}`);
  }
  for (const name of form.emptiedInCopy ?? [])
    if (!head.has(name)) problems.push(`${screen_name}: no field ${name}`);
  for (const tab of form.tabs ?? []) {
    const page = pages.find(one => one.tagname === tab.linesField);
    if (!page) problems.push(`${screen_name}: no page ${tab.linesField}`);
    const screen = tab.lineForm && screens.get(tab.lineForm)?.();
    if (tab.lineForm && !screen) problems.push(`${screen_name}: ${tab.lineForm} is not registered`);
    // Rules of a line can also listen to the lines within it.
    const inner = ((page?.subpages ?? []) as Row[]).map(one => one.tagname);
    const heard = new Set([...fieldNames(page), ...inner]);
    if (page && screen?.line)
      problems.push(...unheard(screen.line as LineFormDefinition, heard, tab.lineForm!));
  }
  if (typeof form.api !== 'string') return problems;
  const rows = call(`${form.api}_listele`, { limit: 1 }).result as Row[] | undefined;
  const record = rows?.length ? call(`${form.api}_getir`, { key: rows[0]!._key }) : undefined;
  return record && done(record) ? problems : [...problems, `${form.api}: no record to read`];
}

test.each([...screens.keys()])('%s fits the server', name => {
  const screen = screens.get(name)!();
  expect(screen).toBeDefined();
  if (!screen.def) return;
  if ('api' in screen.def) {
    expect(checkForm(screen.def)).toEqual([]);
    return;
  }
  const def = screen.def as ListDefinition;
  const bodies = [
    def,
    ...(def.tabs ?? []).filter(tab => tab.method).map(tab => ({ ...def, ...tab }) as ListDefinition),
  ];
  expect(bodies.flatMap(body => checkList(body, body.fieldListCode ?? def.code))).toEqual([]);
});

/** All users but the administrator are named after their roles. */
const [, ...people] = Object.keys(roles);
test.each(people)('%s may open every list in the main menu', username => {
  const reply = erp.answerCall('login', {
    username,
    password: username,
    params: { twoFactorCode: '123456' },
  });
  const leaves = (items: Row[]): Row[] =>
    items.flatMap(item => (item.submenu ? leaves(item.submenu) : [item]));
  const entries = leaves(call('sis_mobile_menu_getir', { session_id: reply.msg }).result as Row[]);
  expect(entries.length).toBeGreaterThan(5);
  const closed = entries.filter(({ prms: [screen] }) => {
    const { method, rights: own } = (screens.get(screen)?.().def ?? {}) as Partial<ListDefinition>;
    const right = own?.list;
    return method && !(mayCall(username, method) && (typeof right !== 'string' || hasRight(username, right)));
  });
  expect(closed.map(({ caption }) => caption)).toEqual([]);
});

test('every right that the client asks for exists', () => {
  const all = [...rights];
  const unknown = globSync('src/**/*.{ts,tsx}').flatMap(file =>
    [
      ...readFileSync(file, 'utf8').matchAll(
        /['`]((?:gen\.)?[a-z]{3}\.(?:scf\.)?[A-Za-z]{3}\d{4,}[^'`\s]*)['`]/g,
      ),
    ].flatMap(([, text]) => {
      // A code without the last part, or with a value at its end, stands for all rights that begin with it.
      const [start, ...rest] = text!.split('${');
      const begins = rest.length || !/\.\d\d$/.test(text!);
      return rights.has(text!) || (begins && all.some(right => right.startsWith(start!)))
        ? []
        : [`${file}: ${text}`];
    }),
  );
  expect(unknown).toEqual([]);
});
