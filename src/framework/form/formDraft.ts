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

/** What the device keeps of a form. Its lines are in the draft's `list`, which is written in parts. */
export interface FormDraft extends DraftInfo {
  /** Which record it is, or what a new one is for. */
  purpose?: string;
  typed: FormDraftValues;
  tabs: [tag: string, lines: number, base: number, removed: unknown[]][];
  places?: DraftFields;
  sent?: SentForm;
  /** The line that was open in its own form. `key`: of a stored line; `place`: of a new one among the new ones. */
  line?: DraftState<FormDraft> & { tag: string; at?: { key?: unknown; place: number } };
}

const MAX_TEXTS = 3;
const FIELDS_REMOVED = 'Bu formun alanları değiştirilmiş. Getirilemeyenler:';

/** A text by which the user knows the record again: what he has typed, how many lines, and the time. */
function draftDescription(form: FormModel): string {
  const lines = form.linesFields.reduce((sum, linesField) => sum + form.lineList(linesField).list.length, 0);
  const inLine = form.openLine?.form.descriptionTexts() ?? [];
  const typed = [...form.descriptionTexts(), ...inLine].slice(0, MAX_TEXTS).join(' · ');
  const count = lines ? `${lines} ${translate._('satır')} · ` : '';
  return [typed, `${count}${formatCurrentTime()}`].filter(Boolean).join('\n');
}

const newLinesOf = (form: FormModel, linesField: string): Line[] =>
  form.lineList(linesField).list.filter(({ values }) => !hasKey(values._key));

function createOpenLineDraft({ openLine }: FormModel): FormDraft['line'] {
  if (!openLine?.form.hasUnsavedChanges) return undefined;
  const { linesField, lineId: id, form } = openLine;
  const line = form.parentForm!.lineList(linesField).list.find(one => one.id === id);
  const place = newLinesOf(form.parentForm!, linesField).findIndex(one => one.id === id);
  return { ...createFormDraft(form), tag: linesField, at: line && { key: line.values._key, place } };
}

/**
 * Says what couldn't be brought back, and opens the line again that was open when the app was closed. The form turns to the
 * line's page only after that, as its first page has to be drawn once: some fields do something then, such as taking a number.
 */
export async function finishRestoring(
  app: AppServices,
  form: FormModel,
  { head }: DraftState<FormDraft>,
  page: Observable<string | undefined>,
): Promise<void> {
  const { line, places = {} } = head;
  const gone = removedFieldsIn(form, head);
  const lost = gone.flatMap(name => places[name]![0] || []);
  if (lost.length)
    await app.askUser('Uyarı!', [translate._(FIELDS_REMOVED), ...lost].join('\n'), ['Tamam'], 'Warning');
  if (!line || gone.includes(line.tag)) return;
  const { tag: linesField, at } = line;
  const { list } = form.lineList(linesField);
  const isIt = ({ values }: Line) => hasKey(at?.key) && sameKey(values._key, at?.key);
  const found = list.find(isIt) ?? (at && newLinesOf(form, linesField)[at.place]);
  await editLine(app, form, linesField, found?.id, line);
  page.set(form.linePage(linesField)?.pagename);
}

export function createFormDraft(
  form: FormModel,
  sent?: SentForm,
  convertLines = (_tag: string, lines: DraftLines): DraftLines => lines,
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

/** Brings back a line with its own lines. Only the line's form knows their tabs, so its definition is loaded. */
async function reviveLine({ inner: own, ...line }: DraftLine, form: string | undefined): Promise<Line> {
  if (!own || !form) return line;
  const def = (await loadDefinition(form)) as { line?: { tabs?: LinesTab[] } } | undefined;
  const inner = Object.entries(own).map(async ([linesField, kept]) => {
    const tab = def?.line?.tabs?.find(one => one.linesField === linesField);
    const list = await Promise.all(kept.list.map(one => reviveLine(one, tab?.lineForm)));
    return [linesField, LineList.fromDraft({ ...kept, list }, tab)] as const;
  });
  return { ...line, inner: Object.fromEntries(await Promise.all(inner)) };
}

/** Goes on with what an earlier visit has left of a form. */
export async function restoreFormDraft(
  form: FormModel,
  { head, list = [] }: DraftState<FormDraft>,
): Promise<void> {
  const rest = [...list] as any[];
  const next = (count: number) => rest.splice(0, count);
  const lines: Record<string, DraftLines<Line>> = {};
  for (const [linesField, count, base, removed] of head.tabs) {
    const own = await Promise.all(
      next(count).map(line => reviveLine(line, form.linesTab(linesField)?.lineForm)),
    );
    lines[linesField] = { list: own, base: next(base), removed };
  }
  const gone = removedFieldsIn(form, head);
  for (const linesField of gone) delete lines[linesField];
  const { sent } = head;
  const typed = withoutFields(gone, head.typed);
  // What may be stored is there with the day that it was sent with.
  const values = sent ? { ...typed.values, ...typed.moments } : typed.values;
  form.restoreDraft({ ...typed, values }, lines);
}
