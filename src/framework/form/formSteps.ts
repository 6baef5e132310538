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
import type { FormBase, FormDefinition } from './types';

/** What a line form returns when the line is accepted. `next`: values that the next new line starts with. */
export type LineAnswer = LineResult & { next?: Record<string, unknown> };

/** What a line form is opened with. */
export interface LineFormParams {
  parentForm: FormModel;
  linesField: string;
  /** The line's id in its tab; undefined for a new line. */
  lineId?: number;
  mod: 'New' | 'Modify' | 'View';
  title: string;
  /** What was typed into the line when the app was closed. */
  draft?: DraftState<FormDraft>;
}

/**
 * Opens a line in its own form and waits until the user closes it; without a `lineId` he adds a new one. Puts the
 * accepted line into `form` and returns true; the server gets it when
 * `form` is saved. False if he leaves, if the line is locked and only shown, or if the tab has no line form.
 */
export async function editLine(
  app: AppServices,
  form: FormModel,
  linesField: string,
  lineId?: number,
  draft?: DraftState<FormDraft>,
): Promise<boolean> {
  const { lineForm: screen, isLocked } = form.linesTab(linesField) ?? {};
  const line = form.lineList(linesField).list.find(one => one.id === lineId);
  const locked = form.isReadOnly.get() || form.linesLocked || !!(line && isLocked?.(line.values, form));
  if (!screen) return false;
  const mod = locked ? 'View' : lineId === undefined ? 'New' : 'Modify';
  const title = lineTitle(form.linePage(linesField)?.pagename ?? '');
  const opening: LineFormParams = { parentForm: form, linesField, lineId, mod, title, draft };
  const answer: LineAnswer | undefined = await app.openScreen(screen, opening);
  if (!answer || locked) return false;
  if (lineId === undefined) form.lineList(linesField).add(answer);
  else form.lineList(linesField).change(lineId, answer, line);
  if (answer.next) form.newLineValues[linesField] = { ...form.newLineValues[linesField], ...answer.next };
  form.markAsChanged(linesField);
  return true;
}

/**
 * Lets the user add a line, as `editLine` does without a `lineId`. If one has yet to be filled in (`isUnfilled`), opens
 * that one instead.
 */
export function addLine(app: AppServices, form: FormModel, linesField: string): Promise<boolean> {
  const { isUnfilled } = form.linesTab(linesField) ?? {};
  const unfilled = form.lineList(linesField).list.find(line => isUnfilled?.(line.values));
  return editLine(app, form, linesField, unfilled?.id);
}

/**
 * Whether the method only reads and answers quickly. Calls that compute something can take longer than the tries of
 * other reads.
 */
const isPlainRead = (method: string) => READ_METHODS.test(method) && !method.endsWith('_hesapla');

/**
 * Returns `app` as a form's rules and checks get it: the form shows that it is waiting for their calls, calls that only
 * read are sent up to three times if no answer comes, and there is `addLine`. Calls nothing itself.
 */
export const servicesForForm = (app: AppServices, form: FormModel): FormServices => ({
  ...app,
  callServer: (method, args, options) =>
    form.trackCall(
      (isPlainRead(method) ? withRetries(app.callServer) : app.callServer)(method, args, options),
    ),
  fetchRate: (currency, date, parameter) => form.trackCall(app.fetchRate(currency, date, parameter)),
  addLine: linesField => addLine(app, form, linesField),
});

/** Returns the first of the definition's `locks` that applies. Undefined if the record can be changed. */
export const findLock = (form: FormModel, { locks }: FormDefinition) =>
  locks?.find(([when, , , copies]) => (!form.isCopy || copies) && when(form));

/** Returns "Kod,Marka alanlarını doldurunuz!", translated. */
const missingFieldsText = (titles: string[]): string =>
  `${titles.map(title => translate._(title)).join(',')} ${translate._('alanlarını doldurunuz!')}`;

/** What stops a save. Without a text nothing is shown. */
interface SaveProblem {
  text?: string;
  /** The page to turn to. */
  page?: string;
  /** The field to bring into view. */
  field?: string;
  /** The message disappears once this field is filled. */
  isOnlyAboutField?: boolean;
}

/**
 * Returns the first field whose value can't be saved, such as a typed code without a record, with a text about it.
 * Undefined if there is none; empty required fields don't count. Shows nothing: the caller does, with
 * `showSaveBlocker`.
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

/**
 * Runs all checks before a save, which may ask the user or the server, and stops at the first problem. Returns that for
 * the caller to show with `showSaveBlocker`; {} if the user knows it already; undefined if nothing is wrong. May mark
 * the empty required fields.
 */
export async function findSaveBlocker(
  form: FormModel,
  definition: FormBase,
  app: FormServices,
): Promise<SaveProblem | undefined> {
  const refused = findInvalidField(form);
  if (refused) return refused;
  /** Marks the missing fields, and returns a problem that is shown at the first of them. */
  const problemAt = (text: string, one = form.missingFields()[0]): SaveProblem => {
    if (one) form.marksMissingFields.set(true);
    return { text, page: one?.page.pagename, field: one?.fieldname };
  };
  const { saveChecks = [] } = definition;
  for (const check of saveChecks.includes('requiredFields')
    ? saveChecks
    : (['requiredFields', ...saveChecks] as const)) {
    if (check === 'requiredFields') {
      if (form.missingFields().length) {
        // Rules may fetch missing values once more: there may have been no connection before.
        form.emit('missing');
        await form.waitForRules();
      }
      const missing = form.missingFields();
      if (missing.length) return problemAt(missingFieldsText(missing.map(field => field.title)));
    } else if (typeof check === 'string') {
      form.emit(check);
      await form.waitForRules();
    } else {
      const stop = await check(form, app);
      if (stop === true) return {};
      const { text, field } = typeof stop === 'object' ? stop : { text: stop, field: undefined };
      const findMissingField = () => form.missingFields().find(one => valueName(one.fieldname) === field);
      const one = field ? findMissingField() : undefined;
      if (text) return { ...problemAt(translate._(text), one), isOnlyAboutField: !!one };
    }
  }
  return undefined;
}

const WAITING_CANCELLED =
  'Yanıt beklenmedi, hiçbir şey kaydedilmedi. Girdikleriniz duruyor; tekrar kaydedin.';

/**
 * Shows that a save is under way, waits for running lookups and rules, then runs `save` and waits for it. Asks nothing
 * itself. If the user stops waiting before, doesn't run `save` and tells him that nothing was saved; nor if he wants to
 * read the code first for which he has typed a number. Shows errors and never throws.
 */
export async function runSave(
  app: Pick<AppServices, 'waitForLookups'>,
  open: OpenPage,
  save: () => Promise<void>,
): Promise<void> {
  open.saving.set(true);
  open.problem.set('');
  try {
    const maySave = await app.waitForLookups();
    await open.form?.waitForRules();
    if (open.cancellableCalls?.areCancelled) open.problem.set(translate._(WAITING_CANCELLED));
    else if (maySave) await save();
  } catch (error) {
    // Otherwise "Kaydet" would seem to do nothing.
    console.error(error);
    open.problem.set(`${translate._('Beklenmeyen hata:')} ${(error as Error).message}`);
  } finally {
    open.saving.set(false);
    open.cancellableCalls?.resume();
  }
}

/**
 * Shows what stops a save, and doesn't wait: turns to the page, scrolls to the field, and shows the text above "Kaydet"
 * until the user has filled what was missing. Without a `text` only turns there.
 */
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

/**
 * Returns at once, and watches the form: as soon as the user has changed something and this field is filled, empties
 * `problem`; without `field`, when all required ones are. Leaves a newer text alone.
 */
export function clearMessageWhenFilled(form: FormModel, problem: Observable<string>, field?: string): void {
  const [text, editCountBefore] = [problem.get(), form.editCount.get()];
  const clearIfDone = () => {
    const isMissing = form.missingFields().some(one => !field || one.fieldname === field);
    const isOver = form.editCount.get() !== editCountBefore && !isMissing;
    if (isOver && problem.get() === text) problem.set('');
    if (!isOver && problem.get() === text) return;
    for (const stop of stopWatching) stop();
  };
  const stopWatching = [form.editCount, form.revision].map(cell => cell.watch(clearIfDone));
}

/** What can be saved on a screen: a form, a document, or one of their lines. */
export interface OpenPage {
  readonly form: FormModel | undefined;
  /** Name of the page that is shown. */
  readonly page: Observable<string | undefined>;
  /** A save is under way. */
  readonly saving: Observable<boolean>;
  /** Why the last save didn't succeed; "" if there is no reason to show. */
  readonly problem: Observable<string>;
  readonly cancellableCalls?: CancellableCalls;
  /** Everything is saved. The screen only stays until what follows the save is done, such as a report. */
  readonly isClosed?: boolean;
}

/** Asks the user whether his changes may be lost. True only if he presses "Tamam". */
export const confirmDiscard = async (app: Pick<AppServices, 'askUser'>): Promise<boolean> =>
  (await app.askUser('Değişiklik Kaydedilmedi', 'sis00250', ['Tamam', 'Vazgeç'])) === 'Tamam';

/**
 * Asks the user whether his unsaved changes may be lost. Returns true without asking if there are none, or with
 * `mayLeaveFreely`.
 */
export const confirmLeave = async (
  app: Pick<AppServices, 'askUser'>,
  form: FormModel | undefined,
  mayLeaveFreely = false,
): Promise<boolean> => mayLeaveFreely || !form?.hasUnsavedChanges || confirmDiscard(app);
