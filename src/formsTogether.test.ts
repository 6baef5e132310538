/**
 * Two people change one record at the same time. Whatever they are asked and answer, what is stored is what one of them would
 * have got alone, or by making both changes: no amount stands beside another's rate. A form that is named here ties values by
 * its rules that merging tears apart; its `whole` has to say that they belong together.
 */
import { keyOf } from '@/core/keys';
import { FormModel } from '@/framework/form/formModel';
import { servicesForForm } from '@/framework/form/formSteps';
import { OpenForm } from '@/framework/form/openForm';
import { choicesOf, valueName } from '@/framework/form/template';
import { createTestServices } from '@/framework/form/testing';
import type { FormBase, Values } from '@/framework/form/types';
import { isSameValue } from '@/framework/sending/compare';
import { joinGroups } from '@/framework/sending/merge';
import { registeredScreens } from '../demo-server/registeredScreens.ts';
import { createDemoCompany, recordForms } from '../demo-server/testing.ts';

const { callServer: server, fetchResult: read } = createDemoCompany();
const screens = registeredScreens(require);
const forms = recordForms(screens).filter(([, def]) => !def.viewOnly);
const LIRA = '9223365439785136625';
const RATES = {
  _key_sis_doviz: 'dovizkuru',
  _key_sis_doviz2: 'dovizkuru2',
  _key_sis_doviz_raporlama: 'raporlamadovizkuru',
};

/**
 * Services whose rate of each currency is the record's own on any day, so that a rate that somebody insists on counts
 * as no fault.
 */
function worldOf(record: Values) {
  const known = Object.entries(RATES).map(([currency, rate]) => [
    String(keyOf(record[currency])),
    record[rate],
  ]);
  const rates = Object.fromEntries(known);
  return {
    ...createTestServices({ server, defaults: { currency: LIRA } }),
    fetchRate: async (key: unknown) => rates[String(keyOf(key))] ?? '45.5',
  };
}

/** Returns another value for a field than `value`; undefined for kinds of fields for which none can be made up. */
function other({ widgettype, ...field }: any, value: unknown): unknown {
  if (widgettype === 'numeric') return isSameValue(value, '7') ? '8' : '7';
  if (widgettype === 'date') return isSameValue(value, '2026-05-05') ? '2026-05-06' : '2026-05-05';
  if (widgettype === 'combo') return choicesOf(field).find(([key]) => !isSameValue(key, value))?.[0];
  return undefined;
}

type Edit = [name: string, value: unknown];
type Start = ConstructorParameters<typeof FormModel>[1];

/** Returns groups of fields, of a record or of one of its lines, that merging tears apart. */
async function tornIn(def: FormBase, start: Start): Promise<string[][]> {
  const record = start.record!;
  const io = worldOf(record);
  async function after(...edits: Edit[]) {
    const form = new FormModel(def, start, io.userSettings(), model => servicesForForm(io, model));
    await form.runOpeningRules();
    for (const [name, value] of edits) {
      form.setAsUser(name, value);
      await form.waitForRules();
    }
    return form;
  }
  const first = await after();
  const was = { ...record, ...first.values };
  const news = (v: Values) =>
    Object.keys(v).filter(name => !name.startsWith('$') && !isSameValue(v[name], was[name]));

  const edits: { edit: Edit; v: Values; moves: string[] }[] = [];
  for (const { fieldname, readonly, ...field } of first.shownFields) {
    const name = valueName(fieldname);
    const value = readonly ? undefined : other(field, was[name]);
    if (value === undefined) continue;
    const { values } = await after([name, value]);
    edits.push({ edit: [name, value], v: values, moves: news(values) });
  }

  const torn: string[][] = [];
  for (const one of edits) {
    for (const two of edits) {
      const both = new Set([...one.moves, ...two.moves]);
      if (one === two || both.size === one.moves.length + two.moves.length) continue;
      const now = { ...record, ...Object.fromEntries(two.moves.map(name => [name, two.v[name]])) };
      const whole = [
        one.v,
        two.v,
        (await after(one.edit, two.edit)).values,
        (await after(two.edit, one.edit)).values,
      ];
      const clashes = (await after(one.edit))
        .findConflicts(now)
        .flatMap(({ names }) => names.map(name => `/${name}`));
      for (const theirs of clashes.length ? [[], clashes] : [[]]) {
        const form = await after(one.edit);
        form.rebaseOnto(now, new Set(theirs));
        const isWhole = whole.some(v => [...both].every(name => isSameValue(v[name], form.values[name])));
        if (!isWhole) torn.push([one.edit[0], two.edit[0]]);
      }
    }
  }
  return joinGroups(torn);
}

test.each(forms)('%s', async (_, def) => {
  const data = read(`${def.api}_listele`, { limit: 50, params: { __tumdonemler: true } })?.[0];
  const opened = new OpenForm(def, { mod: 'Modify', data }, worldOf({}), () => {});
  await opened.load();
  const form = opened.form!;
  if (form.isReadOnly.get()) return;
  const { record, template: pages, row, screenParams, templateName } = form;
  expect(
    await tornIn(def, {
      mode: 'Modify',
      record,
      pages,
      row,
      screenParams,
      templateName,
    }),
  ).toEqual([]);

  for (const { linesField, lineForm: name = '' } of def.tabs ?? []) {
    const [line] = form.lines(linesField);
    const sheet: FormBase | undefined = screens.get(name)?.()?.line;
    if (!line || !sheet || form.linesTab(linesField)?.isLocked?.(line, form)) continue;
    const page = { ...form.linePage(linesField)!, pagetype: 'Normal', tagname: undefined };
    const start: Start = {
      mode: 'Modify',
      record: line,
      pages: [page],
      row,
      screenParams,
      parentForm: form,
    };
    expect([name, ...(await tornIn(sheet, start))]).toEqual([name]);
  }
});
