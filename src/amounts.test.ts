/**
 * Nobody reads an amount that he may not see. Opens all lists and forms, with what their menus offer, as a user who lacks every right to
 * amounts, costs and wages. In the server's answers, numbers of ten digits and more stand in place of the amounts that are hidden from
 * him, so that they are found wherever they turn up, also in a sum.
 *
 * Whoever adds amounts or a report says in framework/records/amountRights.ts who may see them. Until then this fails.
 */
import { act, fireEvent, render } from '@testing-library/react-native';
import { type ComponentType, createElement } from 'react';
import { data } from '@/core/data';
import { documentKinds, type SifType } from '@/core/documentKinds';
import { keyOf, keyText } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { loadScreen, registerScreens } from '@/core/screenRegistry';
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

// Rows are only drawn where there is a screen to measure.
jest.mock('@/ui/page/VirtualList', () => ({
  VirtualList: ({ data, renderItem }: any) => data.map(renderItem),
}));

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
const PERCENTAGES_AND_RATES =
  /oran|yuzde|olasilik|^(alt)?indirim(\d|toplam)$|^kdv(satis|alis)?(toptan)?$|kuru?$/;
/** Columns that say an amount without a number: whoever earns the minimum wage earns what everybody knows. */
const AMOUNTS_IN_WORDS = /^asgariucretli$/;

/** Numbers in documents whose amounts are hidden, by the documents' keys. */
const hiddenAmounts = new Map<string, Set<unknown>>();
/** Returns whether a record repeats an amount of a document that it links to. */
const isRepeated = (amount: unknown, record: Values): boolean =>
  Object.entries(record).some(
    ([name, linked]) => name.startsWith('_key_') && hiddenAmounts.get(keyText(keyOf(linked)))?.has(amount),
  );

/** Columns with hidden amounts, by method. */
const hiddenColumns = new Map<string, Set<string>>();
let markCount = 0;
/** Returns what the server has answered, with marks in place of hidden amounts. `record`: the one that has the value. */
function markAmounts(value: any, method: string, column = '', record: Values = {}): any {
  if (Array.isArray(value)) return value.map(one => markAmounts(one, method, column));
  if (Object(value) === value) {
    // A linked record has the amounts of its own table.
    const own = column.startsWith('_key_') ? `${column.slice(5)}_getir` : method;
    return Object.fromEntries(
      Object.entries(value).map(([name, one]) => [name, markAmounts(one, own, name, value)]),
    );
  }
  const isAmount =
    AMOUNTS_IN_WORDS.test(column) ||
    (DECIMAL.test(value) && ![QUANTITIES, TIMES, PERCENTAGES_AND_RATES].some(other => other.test(column)));
  const isMeant = ({ methods, columns }: (typeof openAmounts)[number]) =>
    methods.test(method) && (!columns || columns.test(column));
  const open = !amountRules.some(isMeant) && openAmounts.find(isMeant);
  if (!isAmount || (open && (open.repeatsDocuments || !isRepeated(value, record)))) return value;
  const known = hiddenColumns.get(method) ?? new Set();
  hiddenColumns.set(method, known.add(column));
  // Each is another one, or a balance of two would be 0.
  return `${++markCount}000000000.0000000000`;
}
/** Whether a value or text has such a mark in it, or what was computed from several. Keys are longer. */
const isMarked = (shown: unknown): boolean =>
  Object(shown) !== shown &&
  /(?<!\d)\d{10,18}[.,]\d/.test(String(shown).replace(/(?<=\d)[\s.](?=\d{3}\b)/g, ''));

/** Returns the names of the fields that show a mark. */
const markedFields = (fields: FieldDefinition[], values: Values): string[] =>
  fields.flatMap(({ fieldname, targetresultkey = '', infofields = [] }) => {
    const name = valueName(fieldname);
    const shown = [values[name], ...[targetresultkey, ...infofields].map(one => values[name]?.[one])];
    return shown.some(isMarked) ? [name] : [];
  });
/** Waits until the demo company has answered what was asked, and what was asked then. */
async function waitForAnswers() {
  for (let turn = 0; turn < 30; turn++) await new Promise(setImmediate);
}
/** Returns the texts that are drawn, also those in fields. */
const textsIn = (drawn: any): unknown[] =>
  Object(drawn) === drawn
    ? [drawn].flat().flatMap(({ props, children }) => [props.value, ...(children ?? []).flatMap(textsIn)])
    : [drawn];
/** Returns the marks in what a component draws. */
async function drawnMarks(part: ComponentType<any>, props: object): Promise<string[]> {
  const drawn = await render(createElement(part, props));
  return textsIn(drawn.toJSON()).some(isMarked) ? [`${part.name} draws one`] : [];
}

describe.each([1, 2])('in company %i', company => {
  const demo = createDemoCompany('demo', company);
  const rowsOf = (table: string): Values[] =>
    demo.fetchResult(`${table}_listele`, { params: { __tumdonemler: true } }) ?? [];
  /** What the lists' tests have opened, with the props. The tests after them look at it. */
  const opened: [screen: string, props: Values][] = [];
  /** The table of the document that was opened last. */
  let documentTable = '';

  beforeAll(async () => {
    Object.assign(data, await demo.fetchLoginData());
    for (const { table, viewAmountsRight } of Object.values(documentKinds))
      for (const { _key, ...row } of viewAmountsRight ? rowsOf(table) : [])
        hiddenAmounts.set(
          keyText(_key),
          new Set(Object.values(row).filter(one => DECIMAL.test(one) && Number(one))),
        );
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
    // Stays after the last test, as open documents still ask then.
    jest.spyOn(webservice, 'call').mockImplementation(async (method, args) => {
      const outcome = demo.callServer(method, args) as CallOutcome<any>;
      if (outcome.state !== 'done' || /_ekran_|^sis_doviz/.test(method)) return outcome;
      if (args?.sifType) documentTable = documentKinds[args.sifType as SifType].table;
      const source = method.startsWith('tsifm_') ? `${documentTable}_getir` : method;
      return { ...outcome, reply: { ...outcome.reply, result: markAmounts(outcome.reply.result, source) } };
    });
  });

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
      found.push(...markedFields(form.shownFields, form.values));
      for (const part of Object.values(form.def.components ?? {}))
        found.push(...(await drawnMarks(part, { form })));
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

  test('documents, and other screens that draw themselves', async () => {
    const found: string[] = [];
    const seen = new Set<string>();
    // Pressing a line opens its form, which then follows here.
    for (const [screen, props] of opened) {
      const { mod, isDataCopy, parameters, document } = props;
      const kind = [screen, mod, isDataCopy, parameters?.sifType ?? document?.setup.type].join(' ');
      if (screens.get(screen)!().draw || mod === 'New' || seen.has(kind)) continue;
      seen.add(kind);
      const drawn = await render(createElement(await loadScreen(screen), { componentId: kind, ...props }));
      for (let tab = 0; tab <= drawn.queryAllByRole('tab').length; tab++) {
        const button = drawn.queryAllByRole('tab')[tab - 1];
        if (button) await fireEvent.press(button);
        await act(waitForAnswers);
        if (textsIn(drawn.toJSON()).some(isMarked)) found.push(`${kind}, tab ${tab}`);
        const [line] = drawn.queryAllByLabelText(/^1\. /);
        if (line) await fireEvent.press(line);
      }
      await drawn.unmount();
    }
    expect(found).toEqual([]);
    expect(seen).toContain('Scf2201Kalemler   FAT');
  }, 120_000);
});
