/**
 * Nobody reads an amount that he may not see. Opens all lists and forms, with what their menus offer, as a user who lacks every right to
 * amounts, costs and wages. In the server's answers, numbers of nine digits stand in place of the amounts that are hidden from him, so
 * that they are found wherever they turn up, also in a sum.
 *
 * Whoever adds amounts or a report says in framework/records/amountRights.ts who may see them. Until then this fails.
 */
import { render } from '@testing-library/react-native';
import { type ComponentType, createElement } from 'react';
import { data } from '@/core/data';
import { navigation } from '@/core/navigation';
import { registerScreens } from '@/core/screenRegistry';
import { grantRights } from '@/core/testing';
import { type CallOutcome, webservice } from '@/core/webservice';
import { type AppServices, appServices } from '@/framework/appServices';
import type { FormModel } from '@/framework/form/formModel';
import { editLine, type LineFormParams } from '@/framework/form/formSteps';
import { OpenForm } from '@/framework/form/openForm';
import { OpenLine } from '@/framework/form/openLine';
import { type FieldDefinition, valueName } from '@/framework/form/template';
import type { FormDefinition, Values } from '@/framework/form/types';
import type { ListModel } from '@/framework/list/listModel';
import { addActions, connectToScreen, rowMenuActions } from '@/framework/list/rowActions';
import { allowedActions } from '@/framework/list/standardActions';
import type { ListDefinition } from '@/framework/list/types';
import { recordConfirmationTexts } from '@/framework/question/testing';
import { amountRules, openAmounts, reportRights } from '@/framework/records/amountRights';
import { columnOf, queryFields } from '@/framework/rows/listFields';
import { layers } from '@/ui/dialogs/layers';
import { exampleParams, openListTabs } from '../demo-server/openLists.ts';
import { registeredScreens } from '../demo-server/registeredScreens.ts';
import { createDemoCompany } from '../demo-server/testing.ts';

const screens = registeredScreens(require);
registerScreens(Object.fromEntries([...screens].map(([name, load]) => [name, async () => load()])));
const definitions = [...screens].flatMap(([name, load]): [string, any][] => {
  const { def } = load();
  return def ? [[name, def]] : [];
});
const lists: [string, ListDefinition][] = definitions.filter(([, def]) => def.method);
const forms: [string, FormDefinition][] = definitions.filter(([, def]) => def.template);

const rightsToAmounts = new Set(
  [...amountRules, ...reportRights.map(([, rights]) => ({ rights }))].flatMap(({ rights }) => rights),
);
const knownReports = new Set(reportRights.flatMap(([reports]) => reports.split(' ')));

/** How the server writes amounts, but also these other numbers, by their columns. */
const DECIMAL = /^-?\d+\.\d{10}$/;
const QUANTITIES =
  /miktar|stok$|kullanilacak|giren|cikan|adet|puan|agirlik|desi$|boyutu|genislik|yukseklik|^(en|boy)$/;
const TIMES = /gun$|saat$|gunsayisi|gecele/;
const PERCENTAGES_AND_RATES = /oran|yuzde|olasilik|^(alt)?indirim\d$|^kdv(satis|alis)?(toptan)?$|kuru?$/;

/** Columns with hidden amounts, by method. */
const hiddenColumns = new Map<string, Set<string>>();
/** Returns what the server has answered, with marks in place of hidden amounts. */
function markAmounts(value: any, method: string, column = ''): any {
  if (Array.isArray(value)) return value.map(one => markAmounts(one, method, column));
  if (Object(value) === value) {
    // A linked record has the amounts of its own table.
    const own = column.startsWith('_key_') ? `${column.slice(5)}_getir` : method;
    return Object.fromEntries(
      Object.entries(value).map(([name, one]) => [name, markAmounts(one, own, name)]),
    );
  }
  const isAmount =
    DECIMAL.test(value) && ![QUANTITIES, TIMES, PERCENTAGES_AND_RATES].some(other => other.test(column));
  const isIn = (rules: typeof openAmounts) =>
    rules.some(({ methods, columns }) => methods.test(method) && (!columns || columns.test(column)));
  if (!isAmount || (isIn(openAmounts) && !isIn(amountRules))) return value;
  const known = hiddenColumns.get(method) ?? new Set();
  hiddenColumns.set(method, known.add(column));
  return '555555555.0000000000';
}
/** Whether a value or text has such a mark in it, or a sum of several. */
const isMarked = (shown: unknown): boolean =>
  Object(shown) !== shown &&
  /(?<!\d)\d{9,10}[.,]\d/.test(String(shown).replace(/(?<=\d)[\s.](?=\d{3}\b)/g, ''));

/** Returns the names of the fields that show a mark. */
const markedFields = (fields: FieldDefinition[], values: Values): string[] =>
  fields.flatMap(({ fieldname, targetresultkey = '', infofields = [] }) => {
    const name = valueName(fieldname);
    const shown = [values[name], ...[targetresultkey, ...infofields].map(one => values[name]?.[one])];
    return shown.some(isMarked) ? [name] : [];
  });
/** Returns the marks in what a component draws. */
async function drawnMarks(part: ComponentType<any> | undefined, props: object): Promise<string[]> {
  const drawn = part && (await render(createElement(part, props))).toJSON();
  return isMarked(JSON.stringify(drawn)) ? [`${part!.name} draws one`] : [];
}

describe.each([1, 2])('in company %i', company => {
  const demo = createDemoCompany('demo', company);
  const rowsOf = (table: string): Values[] =>
    demo.fetchResult(`${table}_listele`, { params: { __tumdonemler: true } }) ?? [];
  /** What lists have opened, with the props. */
  const opened: [screen: string, props: Values][] = [];

  beforeAll(async () => {
    Object.assign(data, await demo.fetchLoginData());
    grantRights(right => !rightsToAmounts.has(right));
    jest
      .spyOn(navigation, 'push')
      .mockImplementation((screen, props = {}) => void opened.push([screen, props]));
    jest
      .spyOn(navigation, 'openScreen')
      .mockImplementation(async (screen, props = {}) => void opened.push([screen, props]));
    // The user leaves every dialog.
    jest.spyOn(layers, 'add').mockImplementation(({ leave }) => {
      setImmediate(leave);
      return 0;
    });
    jest.spyOn(webservice, 'call').mockImplementation(async (method, args) => {
      const outcome = demo.callServer(method, args) as CallOutcome<any>;
      if (outcome.state !== 'done' || /_ekran_|^sis_doviz/.test(method)) return outcome;
      return { ...outcome, reply: { ...outcome.reply, result: markAmounts(outcome.reply.result, method) } };
    });
  });
  afterAll(() => jest.restoreAllMocks());

  /** Opens what the menus of a list's first row offer, and returns what shouldn't be there. */
  async function openMenus(list: ListModel, row: Values): Promise<string[]> {
    const { body, context } = list;
    const { rowMenu, reports, tapAction: tap } = body;
    const offered = [
      ...rowMenuActions(list, row),
      ...allowedActions(reports, row, context),
      ...addActions(list, context),
    ];
    for (const { reportCode, opensRecord, screen, run } of offered)
      if (!reportCode && (opensRecord || screen)) await run(row, context);
    context.openRecord('Modify', row);
    const unknown = offered.filter(
      ({ reportCode }) => reportCode && !knownReports.has(reportCode.toLowerCase()),
    );
    const withoutTap = { ...context, hasRight: (right: unknown) => right !== tap?.right };
    const detours = tap?.screen
      ? allowedActions(rowMenu, row, withoutTap).filter(({ screen }) => screen === tap.screen)
      : [];
    return [
      ...unknown.map(({ text }) => `report ${text}`),
      ...detours.map(({ text }) => `${text}, which a tap refuses`),
    ];
  }

  test.each(lists)('%s', async (name, def) => {
    const found: string[] = [];
    for (const list of (await openListTabs(name, def, exampleParams(name, rowsOf))).map(connectToScreen)) {
      const { state, body, context } = list;
      found.push(...state.rows.flatMap(row => Object.keys(row).filter(column => isMarked(row[column]))));
      // To sort or filter by an amount would tell it, too.
      const fields = queryFields(state.fields).map(columnOf);
      found.push(
        ...fields
          .filter(column => hiddenColumns.get(body.method)?.has(column))
          .map(column => `filter ${column}`),
      );
      for (const part of body.headers ?? []) found.push(...(await drawnMarks(part, { list: context })));
      if (isMarked(body.pick?.describeSelection?.(state.rows, context))) found.push('total');
      const [row] = state.rows;
      if (row) found.push(...(await openMenus(list, row)));
    }
    expect([...new Set(found)]).toEqual([]);
  });

  test.each(forms)('%s', async (name, def) => {
    const found: string[] = [];
    const readForm = async (form: FormModel) => {
      found.push(
        ...markedFields(form.shownFields, form.values),
        ...(await drawnMarks(form.def.components?.bar, { form })),
      );
      for (const field of form.linesFields) {
        const hidden = form.hiddenLineFields(field);
        const fields = form
          .linePage(field)!
          .alanlar.filter(({ fieldname }) => !hidden.includes(valueName(fieldname)));
        found.push(...form.lines(field).flatMap(line => markedFields(fields, line)));
        const [first] = form.lineList(field).list;
        if (first) await editLine(app, form, field, first.id);
      }
    };
    const app: AppServices = {
      ...appServices,
      askUser: async () => undefined,
      showMessage: () => {},
      async openScreen(screen, props) {
        const { line } = screens.get(screen)!();
        if (line) await readForm(new OpenLine(line, props as LineFormParams, app, () => {}).form);
        return undefined;
      },
    };
    const example = exampleParams(name, rowsOf);
    const openings = opened.flatMap(([screen, props]) => (screen === name ? [props] : []));
    for (const props of [{ mod: 'Modify', ...example }, ...openings]) {
      const open = new OpenForm(def, props, app, () => {});
      await open.load();
      if (!open.form) continue;
      await readForm(open.form);
      found.push(...(await recordConfirmationTexts(open)).filter(isMarked));
    }
    expect([...new Set(found)]).toEqual([]);
  });
});
