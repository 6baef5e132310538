import { formatCurrentTime } from '@/core/days';
import { hasKey, sameKey } from '@/core/keys';
import type { Observable } from '@/core/observable';
import { loadDefinition } from '@/core/screenRegistry';
import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import type { DraftState } from '@/framework/drafts/draft';
import type { DraftInfo } from '@/framework/drafts/offerDrafts';
import type { FormDraftValues, FormModel } from './formModel';
import { editLine } from './formSteps';
import { type DraftLine, type DraftLines, type Line, LineList } from './lineList';
import { type DraftFields, describeDraftFields, removedFieldsIn, withoutFields } from './removedFields';
import type { SentForm } from './sentForm';
import type { LinesTab } from './types';

/**
 * What is stored of an open form on the device. Its lines are in the draft's `list`. Devices store it, so its fields
 * keep their names.
 */
export interface FormDraft extends DraftInfo {
  /** Which record it is, or what a new one is for. See `OpenedRecord.draftPurpose`. */
  purpose?: string;
  typed: FormDraftValues;
  /**
   * Of each tab: its name, how many entries of `list` are its lines and how many their earlier state, and the keys of
   * removed lines.
   */
  tabs: [tag: string, lines: number, base: number, removed: unknown[]][];
  /** What stood in which field, to say what can't be restored. See removedFields.ts. */
  places?: DraftFields;
  /** What was sent to be saved and hasn't been confirmed. */
  sent?: SentForm;
  /**
   * The line that was open in its own form. `at`: undefined for a new line, else the key of a stored line, and the
   * index among the unsaved ones.
   */
  line?: DraftState<FormDraft> & { tag: string; at?: { key?: unknown; place: number } };
}

const MAX_TEXTS = 3;
const FIELDS_REMOVED = 'Bu formun alanları değiştirilmiş. Getirilemeyenler:';

/**
 * Returns a text by which the user recognises the draft: the first three values that he has typed, and below them the
 * number of lines and the present time, as in "Yılmaz Ltd · 1 200,00\n3 satır · 22.12.2026 17:50".
 */
function draftDescription(form: FormModel): string {
  const lines = form.linesFields.reduce((sum, linesField) => sum + form.lineList(linesField).list.length, 0);
  const inLine = form.openLine?.form.descriptionTexts() ?? [];
  const typed = [...form.descriptionTexts(), ...inLine].slice(0, MAX_TEXTS).join(' · ');
  const count = lines ? `${lines} ${translate._('satır')} · ` : '';
  return [typed, `${count}${formatCurrentTime()}`].filter(Boolean).join('\n');
}

/** Returns the lines that the server hasn't stored yet. */
const newLinesOf = (form: FormModel, linesField: string): Line[] =>
  form.lineList(linesField).list.filter(({ values }) => !hasKey(values._key));

/**
 * Returns what a draft stores of the line that is open in its own form, without storing it. Undefined if none is open,
 * or if the user has changed nothing there.
 */
function createOpenLineDraft({ openLine }: FormModel): FormDraft['line'] {
  if (!openLine?.form.hasUnsavedChanges) return undefined;
  const { linesField, lineId: id, form } = openLine;
  const line = form.parentForm!.lineList(linesField).list.find(one => one.id === id);
  const place = newLinesOf(form.parentForm!, linesField).findIndex(one => one.id === id);
  return { ...createFormDraft(form), tag: linesField, at: line && { key: line.values._key, place } };
}

/**
 * Call it after `restoreFormDraft`, once the form is shown. Tells the user in a dialog which values couldn't be
 * restored, because the form doesn't have their fields any more. Then opens the line form in which he was typing when
 * the app was closed, and waits until he leaves it. Does nothing if neither applies.
 */
export async function finishRestoring(
  app: AppServices,
  form: FormModel,
  { head }: DraftState<FormDraft>,
  page: Observable<string | undefined>,
): Promise<void> {
  const { line, places = {} } = head;
  const removed = removedFieldsIn(form, head);
  const lostTexts = removed.flatMap(name => places[name]![0] || []);
  if (lostTexts.length)
    await app.askUser('Uyarı!', [translate._(FIELDS_REMOVED), ...lostTexts].join('\n'), ['Tamam'], 'Warning');
  if (!line || removed.includes(line.tag)) return;
  const { tag: linesField, at } = line;
  const { list } = form.lineList(linesField);
  const isOpenLine = ({ values }: Line) => hasKey(at?.key) && sameKey(values._key, at?.key);
  const found = list.find(isOpenLine) ?? (at && newLinesOf(form, linesField)[at.place]);
  await editLine(app, form, linesField, found?.id, line);
  page.set(form.linePage(linesField)?.pagename);
}

/**
 * Returns the form's present state as a draft, with the line that is open in its own form. Stores nothing and changes
 * nothing. `sent`: a save without an answer, to be noted in the draft. `convertLines`: changes what the draft has of a
 * tab's lines.
 */
export function createFormDraft(
  form: FormModel,
  sent?: SentForm,
  convertLines = (_linesField: string, lines: DraftLines): DraftLines => lines,
): Required<DraftState<FormDraft>> {
  const tabs = form.linesFields.map(
    linesField => [linesField, convertLines(linesField, form.lineList(linesField).toJSON())] as const,
  );
  const typed = form.draftValues;
  return {
    head: {
      about: draftDescription(form),
      sent,
      line: createOpenLineDraft(form),
      typed,
      places: describeDraftFields(form, typed),
      tabs: tabs.map(([linesField, { list, base, removed }]) => [
        linesField,
        list.length,
        base.length,
        removed,
      ]),
    },
    list: tabs.flatMap(([, { list, base }]) => [...list, ...base]),
  };
}

/**
 * Returns a line of a draft as the form needs it, with the lines within it. Loads the definition of the line's form
 * (`form`: its name) for that, but asks no server. Changes nothing in an open form.
 */
async function reviveLine({ inner: ownLines, ...line }: DraftLine, form: string | undefined): Promise<Line> {
  if (!ownLines || !form) return line;
  const def = (await loadDefinition(form)) as { line?: { tabs?: LinesTab[] } } | undefined;
  const inner = Object.entries(ownLines).map(async ([linesField, kept]) => {
    const tab = def?.line?.tabs?.find(one => one.linesField === linesField);
    const list = await Promise.all(kept.list.map(one => reviveLine(one, tab?.lineForm)));
    return [linesField, LineList.fromDraft({ ...kept, list }, tab)] as const;
  });
  return { ...line, inner: Object.fromEntries(await Promise.all(inner)) };
}

/**
 * Puts a draft's values and lines into the form, without a question, and starts the rules that hadn't answered when it
 * was stored, without waiting for them. Leaves out what the form doesn't have any more; the user learns that from
 * `finishRestoring`, which the caller calls next.
 */
export async function restoreFormDraft(
  form: FormModel,
  { head, list = [] }: DraftState<FormDraft>,
): Promise<void> {
  const remaining = [...list] as any[];
  const takeNext = (count: number) => remaining.splice(0, count);
  const lines: Record<string, DraftLines<Line>> = {};
  for (const [linesField, count, base, removed] of head.tabs) {
    const own = await Promise.all(
      takeNext(count).map(line => reviveLine(line, form.linesTab(linesField)?.lineForm)),
    );
    lines[linesField] = { list: own, base: takeNext(base), removed };
  }
  const removed = removedFieldsIn(form, head);
  for (const linesField of removed) delete lines[linesField];
  const { sent } = head;
  const typed = withoutFields(removed, head.typed);
  // The record may be stored with the day on which it was sent, so that day is restored.
  const values = sent ? { ...typed.values, ...typed.moments } : typed.values;
  form.restoreDraft({ ...typed, values }, lines);
}
