import type { Observable } from '@/core/observable';
import { translate } from '@/core/translate';
import { READ_METHODS, withRetries } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import type { DraftState } from '@/framework/drafts/draft';
import type { FormServices } from '@/framework/form/types';
import type { CancellableCalls } from './cancellableCalls';
import type { FormDraft } from './formDraft';
import type { FormModel } from './formModel';
import type { LineResult } from './lineList';
import { lineTitle } from './lineTitle';
import { valueName } from './template';
import type { FormBase } from './types';

/** What a line form answers: the line, and what the next new one starts with. */
export type LineAnswer = LineResult & { next?: Record<string, unknown> };

/** What the opener of a line form hands over. */
export interface LineFormParams {
  parentForm: FormModel;
  linesField: string;
  /** The line's id in its tab; none for a new line. */
  lineId?: number;
  mod: 'New' | 'Modify' | 'View';
  title: string;
  /** What had been made of it when the app was closed. */
  draft?: DraftState<FormDraft>;
}

/** Opens a line in its form and takes over what was accepted there; true when the tab changed. */
export async function editLine(
  app: AppServices,
  form: FormModel,
  linesField: string,
  lineId?: number,
  draft?: DraftState<FormDraft>,
): Promise<boolean> {
  const { lineForm: screen, pickNewLines, isLocked } = form.linesTab(linesField) ?? {};
  const line = form.lineList(linesField).list.find(one => one.id === lineId);
  const locked = form.isReadOnly.get() || form.linesLocked || !!(line && isLocked?.(line.values, form));
  if (pickNewLines && lineId === undefined && !locked && !draft) {
    const taken = await pickNewLines(form, servicesForForm(app, form));
    for (const values of taken ?? []) form.lineList(linesField).add({ values, names: Object.keys(values) });
    if (taken?.length) form.markAsChanged(linesField);
    return !!taken?.length;
  }
  if (!screen) return false;
  const mod = locked ? 'View' : lineId === undefined ? 'New' : 'Modify';
  const title = lineTitle(form.linePage(linesField)?.pagename ?? '');
  const opening: LineFormParams = { parentForm: form, linesField, lineId: lineId, mod, title, draft };
  const answer: LineAnswer | undefined = await app.openScreen(screen, opening);
  if (!answer || locked) return false;
  if (lineId === undefined) form.lineList(linesField).add(answer);
  else form.lineList(linesField).change(lineId, answer, line);
  if (answer.next) form.newLineValues[linesField] = { ...form.newLineValues[linesField], ...answer.next };
  form.markAsChanged(linesField);
  return true;
}

/** What is computed can take longer than the tries of other reads. */
const isPlainRead = (method: string) => READ_METHODS.test(method) && !method.endsWith('_hesapla');

/** The outside for the rules and checks of a form: a save waits until what they read is there. */
export const servicesForForm = (app: AppServices, form: FormModel): FormServices => ({
  ...app,
  callServer: (method, args, options) =>
    form.trackCall(
      (isPlainRead(method) ? withRetries(app.callServer) : app.callServer)(method, args, options),
    ),
  fetchRate: (currency, date, parameter) => form.trackCall(app.fetchRate(currency, date, parameter)),
  addLine: linesField => editLine(app, form, linesField),
});

/** "Kod,Marka alanlarını doldurunuz!" */
const missingFieldsText = (titles: string[]): string =>
  `${titles.map(title => translate._(title)).join(',')} ${translate._('alanlarını doldurunuz!')}`;

interface SaveProblem {
  text?: string;
  /** The first field that is missing, and its page. */
  page?: string;
  field?: string;
  /** The text is about that field alone: once it is filled, nothing else keeps it there. */
  isOnlyAboutField?: boolean;
}

/**
 * Why a save must wait: a field holds something that it can't take. Saved all the same, it would be lost without a
 * word.
 */
export function findInvalidField(form: FormModel): SaveProblem | undefined {
  const field = form.firstInvalidField();
  return (
    field && {
      text: `${translate._(field.title)}: ${translate._(field.reason)}`,
      page: field.page.pagename,
      field: field.fieldname,
    }
  );
}

/** Runs what must hold before a save, in its order, and answers the first thing that doesn't. */
export async function findSaveBlocker(
  form: FormModel,
  definition: FormBase,
  app: FormServices,
): Promise<SaveProblem | undefined> {
  const refused = findInvalidField(form);
  if (refused) return refused;
  // Whatever stops the save, all missing fields are marked at once.
  const at = (text: string, one = form.missingFields()[0]): SaveProblem => {
    if (one) form.marksMissingFields.set(true);
    return { text, page: one?.page.pagename, field: one?.fieldname };
  };
  const { saveChecks = [] } = definition;
  // Whatever else must hold, what has a star is asked for.
  for (const check of saveChecks.includes('requiredFields')
    ? saveChecks
    : (['requiredFields', ...saveChecks] as const)) {
    if (check === 'requiredFields') {
      if (form.missingFields().length) {
        // What the form should have fetched is asked for again: there may have been no network.
        form.emit('missing');
        await form.waitForRules();
      }
      const missing = form.missingFields();
      if (missing.length) return at(missingFieldsText(missing.map(field => field.title)));
    } else if (typeof check === 'string') {
      form.emit(check);
      await form.waitForRules();
    } else {
      const stop = await check(form, app);
      if (stop === true) return {};
      const { text, field } = typeof stop === 'object' ? stop : { text: stop, field: undefined };
      const beside = () => form.missingFields().find(one => valueName(one.fieldname) === field);
      const one = field ? beside() : undefined;
      if (text) return { ...at(translate._(text), one), isOnlyAboutField: !!one };
    }
  }
  return undefined;
}

const WAITING_CANCELLED =
  'Yanıt beklenmedi, hiçbir şey kaydedilmedi. Girdikleriniz duruyor; tekrar kaydedin.';

/** A save waits for what is still being typed or found, and shows that it is under way. */
export async function runSave(
  io: Pick<AppServices, 'waitForLookups'>,
  open: OpenPage,
  save: () => Promise<void>,
): Promise<void> {
  open.saving.set(true);
  open.problem.set('');
  try {
    await io.waitForLookups();
    await open.form?.waitForRules();
    if (open.cancellableCalls?.areCancelled) open.problem.set(translate._(WAITING_CANCELLED));
    else await save();
  } catch (error) {
    // Nobody hears of it otherwise: "Kaydet" would seem to do nothing.
    console.error(error);
    open.problem.set(`${translate._('Beklenmeyen hata:')} ${(error as Error).message}`);
  } finally {
    open.saving.set(false);
    open.cancellableCalls?.resume();
  }
}

/** Shows what stands in the way of a save, and where. */
export function showSaveBlocker(
  app: AppServices,
  open: OpenPage,
  { text, page, field, isOnlyAboutField }: SaveProblem,
): void {
  if (page) open.page.set(page);
  open.form?.fieldToReveal.set(undefined);
  open.form?.fieldToReveal.set(field);
  if (!text) return;
  open.problem.set(text);
  app.showMessage(text, 'Warning');
  if (open.form) clearMessageWhenFilled(open.form, open.problem, isOnlyAboutField ? field : undefined);
}

/** Takes the message away once the user has changed something and the field, or else all of them, isn't missing any more. */
export function clearMessageWhenFilled(form: FormModel, problem: Observable<string>, field?: string): void {
  const [text, then] = [problem.get(), form.editCount.get()];
  const look = () => {
    const isMissing = form.missingFields().some(one => !field || one.fieldname === field);
    const isOver = form.editCount.get() !== then && !isMissing;
    if (isOver && problem.get() === text) problem.set('');
    if (!isOver && problem.get() === text) return;
    for (const stop of stops) stop();
  };
  const stops = [form.editCount, form.revision].map(cell => cell.watch(look));
}

/** What is open to be saved: a form, a document, or one of their lines. */
export interface OpenPage {
  readonly form: FormModel | undefined;
  readonly page: Observable<string | undefined>;
  readonly saving: Observable<boolean>;
  readonly problem: Observable<string>;
  readonly cancellableCalls?: CancellableCalls;
  /** Nothing can be lost any more: it only stands there until what follows a save, such as its report, is left. */
  readonly isClosed?: boolean;
}

/** Leaving forgets what was done: only "Tamam" agrees to that. */
export const confirmDiscard = async (io: Pick<AppServices, 'askUser'>): Promise<boolean> =>
  (await io.askUser('Değişiklik Kaydedilmedi', 'sis00250', ['Tamam', 'Vazgeç'])) === 'Tamam';

export const confirmLeave = async (
  io: Pick<AppServices, 'askUser'>,
  form: FormModel | undefined,
  mayLeaveFreely: boolean,
): Promise<boolean> => mayLeaveFreely || !form?.hasUnsavedChanges || confirmDiscard(io);
