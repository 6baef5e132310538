import type { Observable } from '@/core/observable';
import { translate } from '@/core/translate';
import { READ_METHODS, withRetries } from '@/core/webservice';
import type { FormServices } from '@/framework/form/types';
import type { AppServices } from '@/framework/io';
import type { State } from '../kept/draft';
import type { KeptForm } from './kept';
import type { LineResult } from './lineList';
import { lineTitle } from './lineTitle';
import type { FormModel } from './model';
import { valueName } from './template';
import type { FormBase } from './types';
import type { Waits } from './waits';

/** What a line form answers: the line, and what the next new one starts with. */
export type LineAnswer = LineResult & { next?: Record<string, unknown> };

/** What the opener of a line form hands over. */
export interface LineOpening {
  up: FormModel;
  tag: string;
  /** The line's id in its tab; none for a new line. */
  line?: number;
  mod: 'New' | 'Modify' | 'View';
  title: string;
  /** What had been made of it when the app was closed. */
  left?: State<KeptForm>;
}

/** Opens a line in its form and takes over what was accepted there; true when the tab changed. */
export async function editLine(
  app: AppServices,
  form: FormModel,
  tag: string,
  id?: number,
  left?: State<KeptForm>,
): Promise<boolean> {
  const { lineForm: screen, pickNewLines, isLocked } = form.tab(tag) ?? {};
  const line = form.tabLines(tag).list.find(one => one.id === id);
  const locked = form.viewOnly.get() || form.linesLocked || !!(line && isLocked?.(line.values, form));
  if (pickNewLines && id === undefined && !locked && !left) {
    const taken = await pickNewLines(form, servicesForForm(app, form));
    for (const values of taken ?? []) form.tabLines(tag).add({ values, names: Object.keys(values) });
    if (taken?.length) form.touch(tag);
    return !!taken?.length;
  }
  if (!screen) return false;
  const mod = locked ? 'View' : id === undefined ? 'New' : 'Modify';
  const title = lineTitle(form.linePage(tag)?.pagename ?? '');
  const opening: LineOpening = { up: form, tag, line: id, mod, title, left };
  const answer: LineAnswer | undefined = await app.openScreen(screen, opening);
  if (!answer || locked) return false;
  if (id === undefined) form.tabLines(tag).add(answer);
  else form.tabLines(tag).change(id, answer, line);
  if (answer.next) form.next[tag] = { ...form.next[tag], ...answer.next };
  form.touch(tag);
  return true;
}

/** What is computed can take longer than the tries of other reads. */
const isFetched = (method: string) => READ_METHODS.test(method) && !method.endsWith('_hesapla');

/** The outside for the rules and checks of a form: a save waits until what they read is there. */
export const servicesForForm = (app: AppServices, form: FormModel): FormServices => ({
  ...app,
  callServer: (method, args, options) =>
    form.wait((isFetched(method) ? withRetries(app.callServer) : app.callServer)(method, args, options)),
  fetchRate: (currency, date, parameter) => form.wait(app.fetchRate(currency, date, parameter)),
  addLine: tag => editLine(app, form, tag),
});

/** "Kod,Marka alanlarını doldurunuz!" */
const missingText = (titles: string[]): string =>
  `${titles.map(title => translate._(title)).join(',')} ${translate._('alanlarını doldurunuz!')}`;

interface Stopped {
  text?: string;
  /** The first field that is missing, and its page. */
  page?: string;
  field?: string;
  /** The text is about that field alone: once it is filled, nothing else keeps it there. */
  alone?: boolean;
}

/**
 * Why a save must wait: a field holds something that it can't take. Saved all the same, it would be lost without a
 * word.
 */
export function findInvalidField(form: FormModel): Stopped | undefined {
  const field = form.refusal();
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
  sheet: FormBase,
  app: FormServices,
): Promise<Stopped | undefined> {
  const refused = findInvalidField(form);
  if (refused) return refused;
  // Whatever stops the save, all missing fields are marked at once.
  const at = (text: string, one = form.missing()[0]): Stopped => {
    if (one) form.demanding.set(true);
    return { text, page: one?.page.pagename, field: one?.fieldname };
  };
  const { saveChecks = [] } = sheet;
  // Whatever else must hold, what has a star is asked for.
  for (const check of saveChecks.includes('must') ? saveChecks : (['must', ...saveChecks] as const)) {
    if (check === 'must') {
      if (form.missing().length) {
        // What the form should have fetched is asked for again: there may have been no network.
        form.emit('missing');
        await form.settle();
      }
      const missing = form.missing();
      if (missing.length) return at(missingText(missing.map(field => field.title)));
    } else if (typeof check === 'string') {
      form.emit(check);
      await form.settle();
    } else {
      const stop = await check(form, app);
      if (stop === true) return {};
      const { text, field } = typeof stop === 'object' ? stop : { text: stop, field: undefined };
      const beside = () => form.missing().find(one => valueName(one.fieldname) === field);
      const one = field ? beside() : undefined;
      if (text) return { ...at(translate._(text), one), alone: !!one };
    }
  }
  return undefined;
}

const STOPPED = 'Yanıt beklenmedi, hiçbir şey kaydedilmedi. Girdikleriniz duruyor; tekrar kaydedin.';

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
    await open.form?.settle();
    if (open.waits?.isStopped) open.problem.set(translate._(STOPPED));
    else await save();
  } catch (error) {
    // Nobody hears of it otherwise: "Kaydet" would seem to do nothing.
    console.error(error);
    open.problem.set(`${translate._('Beklenmeyen hata:')} ${(error as Error).message}`);
  } finally {
    open.saving.set(false);
    open.waits?.goOn();
  }
}

/** Shows what stands in the way of a save, and where. */
export function showSaveBlocker(
  app: AppServices,
  open: OpenPage,
  { text, page, field, alone }: Stopped,
): void {
  if (page) open.page.set(page);
  open.form?.target.set(undefined);
  open.form?.target.set(field);
  if (!text) return;
  open.problem.set(text);
  app.showMessage(text, 'Warning');
  if (open.form) clearMessageWhenFilled(open.form, open.problem, alone ? field : undefined);
}

/** Takes the message away once the user has changed something and the field, or else all of them, isn't missing any more. */
export function clearMessageWhenFilled(form: FormModel, problem: Observable<string>, field?: string): void {
  const [text, then] = [problem.get(), form.editCount.get()];
  const look = () => {
    const isMissing = form.missing().some(one => !field || one.fieldname === field);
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
  readonly waits?: Waits;
  /** Nothing can be lost any more: it only stands there until what follows a save, such as its report, is left. */
  readonly isClosed?: boolean;
}

/** Leaving forgets what was done: only "Tamam" agrees to that. */
export const mayForget = async (io: Pick<AppServices, 'askUser'>): Promise<boolean> =>
  (await io.askUser('Değişiklik Kaydedilmedi', 'sis00250', ['Tamam', 'Vazgeç'])) === 'Tamam';

export const confirmLeave = async (
  io: Pick<AppServices, 'askUser'>,
  form: FormModel | undefined,
  free: boolean,
): Promise<boolean> => free || !form?.hasUnsavedChanges || mayForget(io);
