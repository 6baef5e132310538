/** Errands for every list: all entries of its menus, and new, changed and copied records in the forms that it opens. */
import { keyOf } from '@/core/keys';
import type { FormModel } from '@/framework/form/formModel';
import { OpenForm } from '@/framework/form/openForm';
import { valueName } from '@/framework/form/template';
import { allowedActions } from '@/framework/list/standardActions';
import {
  addActions,
  addNote,
  day,
  drawScreen,
  errand,
  exampleProps,
  fetchResult,
  formDefinition,
  goToDay,
  listDefinition,
  loadList,
  openedScreens,
  type Row,
  rowMenuActions,
  screens,
  wait,
  waitUntil,
  withoutNotes,
} from './app';
import { failureReasons } from './records';

/** Runs a menu entry and returns the screen that it opens. Stops waiting after 1.5 seconds: some entries wait for an answer. */
async function findOpened(run: () => unknown) {
  openedScreens.length = 0;
  await Promise.race([Promise.resolve().then(run), wait(1500)]);
  return openedScreens.at(-1);
}
/** Runs a menu entry and returns the form that it opens. Undefined for documents, which have their own errands. */
async function findOpenedForm(run: () => unknown) {
  const one = await withoutNotes(() => findOpened(run));
  return one && typeof formDefinition(one.name)?.api === 'string' && one.name !== 'Scf2201' ? one : undefined;
}

async function fillForm(form: FormModel, values: Row, date?: string) {
  for (const { fieldname } of form.shownFields) {
    const name = valueName(fieldname);
    const { readonly, widgettype } = form.observableField(fieldname).get().field;
    const value = values[name];
    if (readonly || /^(image|resim)/.test(name)) continue;
    if (/^date/.test(widgettype)) {
      if (date && /tarih/.test(name)) form.setAsUser(name, date);
    } else if (widgettype === 'keyedit') {
      if (!form.values[name]) form.setAsUser(name, 'X1');
    } else if (value && Number(keyOf(value) ?? 1) !== 0)
      form.setAsUser(
        name,
        widgettype === 'combo' && typeof value === 'object' ? keyOf([value].flat().at(-1)) : value,
        value,
      );
    await form.waitForRules();
  }
  for (const tag of form.linesFields ?? []) {
    for (const { _key, ...line } of (values[tag] ?? []).slice(0, 2))
      form.lineList(tag).add({ values: line, names: Object.keys(line) });
    if (values[tag]?.length) form.markAsChanged(tag);
    await form.waitForRules();
  }
}
/** Opens a form, fills it in and saves it. */
async function saveForm({ name, props }: (typeof openedScreens)[number], work: (form: FormModel) => unknown) {
  const screen = await drawScreen(name, props, OpenForm, OpenForm.prototype.load);
  const { model } = screen;
  await waitUntil(() => model.stage.get().at !== 'loading' || screen.isClosed());
  await wait(30);
  if (model.form) {
    await model.form.waitForRules();
    await work(model.form);
    await model.save();
    await wait(20);
    if (!screen.isClosed()) {
      addNote('does not save', model.problem.get());
      await model.leave?.();
    }
  } else addNote('does not open', failureReasons(model.stage.get()));
  await screen.leave();
}

for (const name of screens.keys()) {
  const def = listDefinition(name);
  if (!def?.method || name.endsWith('Functional')) continue;
  const called = `${name} ${String(def.method).replace(/_listele$/, '')}`;
  const open = () => withoutNotes(async () => (await loadList(name, exampleProps(name)))[0]);

  errand(`menus: ${called}`, async () => {
    const model = await open();
    const [row] = model.state.rows;
    const entries = row
      ? [...rowMenuActions(model, row), ...allowedActions(model.body.reports, row, model.context)]
      : [];
    for (const entry of [...addActions(model, model.context), ...entries])
      if (!['sil', 'liste_tasarimi'].includes(entry.key)) {
        addNote('entry', entry.text);
        const one = await findOpened(() => entry.run(row, model.context));
        if (one) addNote(`hands over to ${one.name}`, one.props);
      }
  });
  for (const how of ['new', 'opened today, filled in tomorrow'])
    errand(`${how}: ${called}`, async () => {
      const model = await open();
      for (const entry of addActions(model, model.context)) {
        if (how !== 'new') await goToDay(0);
        const form = await findOpenedForm(() => entry.run(undefined, model.context));
        if (!form) continue;
        const kinds = Object.values(form.props.parameters ?? {}).map(String);
        const { rows } = model.state;
        const row = rows.find(({ turu }: Row) => kinds.includes(String(turu))) ?? rows[0];
        const values = row && fetchResult(`${formDefinition(form.name)!.api}_getir`, { key: row._key });
        addNote('entry', entry.text);
        await saveForm(form, async fields => {
          if (how !== 'new') await goToDay(1);
          await fillForm(fields, values ?? {}, how === 'new' ? day(-1) : undefined);
        });
      }
    });
  for (const how of ['Modify', 'copy'] as const)
    errand(`${how === 'copy' ? 'copied' : 'changed'}: ${called}`, async () => {
      const model = await open();
      const [row] = model.state.rows;
      if (!row) return;
      const form = await findOpenedForm(() => model.context.openRecord(how, row));
      if (!form) return;
      await saveForm(form, async fields => {
        if (how === 'copy') return;
        const free = fields.shownFields.filter(
          ({ fieldname }: Row) => !fields.observableField(fieldname).get().field.readonly,
        );
        const text = free.findLast(({ widgettype }: Row) => /^(text|note)$/.test(widgettype));
        const date = free.find(({ widgettype }: Row) => widgettype === 'date');
        if (text) fields.setAsUser(text.fieldname, '7');
        if (date) fields.setAsUser(date.fieldname, day(-1));
        await fields.waitForRules();
      });
    });
}
