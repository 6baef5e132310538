/** Opens, fills in and saves documents and service forms: the records whose fields and lines the server computes. */
import { keyOf } from '@/core/keys';
import type { OpenDocument } from '@/documents/form/openDocument';
import type { FormModel } from '@/framework/form/formModel';
import type { FormStage } from '@/framework/form/loadedForm';
import { LineEditor } from '@/framework/session/lineEditor';
import type { OpenServiceForm } from '@/service/form/openServiceForm';
import { addNote, type DrawnScreen, drawScreen, fetchRow, type Row, wait, waitUntil } from './app';

export type RecordScreen<Model = OpenDocument | OpenServiceForm> = DrawnScreen<Model>;
/** Waits until no scan, field or call is being worked on. */
export async function waitUntilIdle({ model }: RecordScreen): Promise<void> {
  if (!model.form) return;
  await model.scanQueue.waitUntilSent();
  await model.form.waitForRules();
  do await wait(25);
  while (model.session.state.pendingCalls);
  await model.form.waitForRules();
}
/** Returns why a form couldn't be opened. Undefined if it was, or is still loading. */
export const failureReasons = (stage: FormStage) => (stage.at === 'failed' ? stage.reasons : undefined);
export async function openRecord<Model extends OpenDocument | OpenServiceForm>(
  name: string,
  props: Row,
  Model: { prototype: Model },
): Promise<RecordScreen<Model>> {
  const screen = await drawScreen(name, props, Model, Model.prototype.load);
  await waitUntil(() => screen.model.stage.get().at !== 'loading' || screen.isClosed());
  await wait(40);
  await waitUntilIdle(screen);
  if (!screen.model.form) addNote('does not open', failureReasons(screen.model.stage.get()));
  return screen;
}

/** Enters a value: texts and numbers key by key, all else as a choice. Notes a missing or locked field. */
async function enterValue(form: FormModel, name: string, value: unknown): Promise<void> {
  if (!(name in form.values)) return addNote(`has no field ${name}`);
  if (form.observableField(name)?.get?.().field?.readonly) addNote(`locks ${name}`);
  if (typeof value === 'string' && !/tarih|^_key|^onay/.test(name)) {
    for (let length = 1; length <= value.length; length++) form.setWhileTyping(name, value.slice(0, length));
    form.leaveField(name);
  } else form.setAsUser(name, value, value as Row);
  await form.waitForRules();
}
export async function enterValues(screen: RecordScreen, values: Row): Promise<void> {
  for (const [name, value] of Object.entries(values)) {
    await enterValue(screen.model.form!, name, value);
    await waitUntilIdle(screen);
  }
}
/** Chooses the customer or supplier with this code. */
export const chooseAccount = (screen: RecordScreen, code: string) =>
  enterValues(screen, { _key_scf_carikart: fetchRow('scf_carikart', 'carikartkodu', code) });
export async function scanProduct(screen: RecordScreen, code: string, miktar = '1'): Promise<void> {
  const { barkodu } = fetchRow('scf_stokkart', 'stokkartkodu', code);
  screen.model.scanQueue.add('multi_barcode', { no: barkodu, miktar });
  await waitUntilIdle(screen);
}
export async function scanSerialOrLot(
  screen: RecordScreen,
  no: string,
  turu: 'L' | 'S',
  miktar = '1',
): Promise<void> {
  screen.model.scanQueue.add('multi_serial', { no, miktar, turu });
  await waitUntilIdle(screen);
}
/** Opens a line or footer item on its own screen, changes it and accepts it. */
export async function editItem(screen: RecordScreen, name: string, props: Row, values: Row): Promise<void> {
  const part = await drawScreen(name, props, LineEditor, LineEditor.prototype.openForEditing);
  await wait(30);
  await waitUntilIdle(screen);
  for (const [field, value] of Object.entries(values)) {
    await enterValue(part.model.form, field, value);
    await waitUntilIdle(screen);
  }
  await part.model.saveAndClose();
  if (!part.isClosed()) {
    addNote('does not take the line', part.model.problem.get());
    await part.model.leave();
  }
  await part.leave();
  await waitUntilIdle(screen);
}

/** Saves the record and closes it. If it can't be saved, notes why and leaves it. */
export async function saveRecord(screen: RecordScreen): Promise<void> {
  const { model } = screen;
  if (!model.form) return;
  const shown = Object.entries(model.form.values).map(([name, value]) => [name, keyOf(value) || value]);
  addNote('the form has', Object.fromEntries(shown));
  await model.save();
  if (!screen.isClosed()) {
    addNote('does not save', model.problem.get());
    await model.leave();
  }
  await wait(50);
  await screen.leave();
}
