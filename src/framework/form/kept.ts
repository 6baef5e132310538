import { formatCurrentTime } from '@/core/days';
import { hasKey, sameKey } from '@/core/keys';
import type { Observable } from '@/core/observable';
import { loadDefinition } from '@/core/screenRegistry';
import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/io';
import type { State } from '../kept/draft';
import type { DraftInfo } from '../kept/offer';
import { editLine } from './formSteps';
import { goneFrom, type Places, placesIn, without } from './gone';
import { type KeptLine, type KeptLines, type Line, Lines } from './lineList';
import type { FormModel, Typed } from './model';
import type { SentForm } from './sent';
import type { LinesTab } from './types';

/** What the device keeps of a form. Its lines are in the draft's `list`, which is written in parts. */
export interface KeptForm extends DraftInfo {
  /** Which record it is, or what a new one is for. */
  purpose?: string;
  typed: Typed;
  tabs: [tag: string, lines: number, base: number, removed: unknown[]][];
  places?: Places;
  sent?: SentForm;
  /** The line that was open in its own form. `key`: of a stored line; `place`: of a new one among the new ones. */
  line?: State<KeptForm> & { tag: string; at?: { key?: unknown; place: number } };
}

const SHOWN = 3;
const GONE = 'Bu formun alanları değiştirilmiş. Getirilemeyenler:';

/** A text by which the user knows the record again: what he has typed, how many lines, and the time. */
function aboutOf(form: FormModel): string {
  const lines = form.tags.reduce((sum, tag) => sum + form.tabLines(tag).list.length, 0);
  const inLine = form.editing?.form.told() ?? [];
  const typed = [...form.told(), ...inLine].slice(0, SHOWN).join(' · ');
  const count = lines ? `${lines} ${translate._('satır')} · ` : '';
  return [typed, `${count}${formatCurrentTime()}`].filter(Boolean).join('\n');
}

const unsaved = (form: FormModel, tag: string): Line[] =>
  form.tabLines(tag).list.filter(({ values }) => !hasKey(values._key));

function openLineOf({ editing }: FormModel): KeptForm['line'] {
  if (!editing?.form.hasUnsavedChanges) return undefined;
  const { tag, line: id, form } = editing;
  const line = form.parentForm!.tabLines(tag).list.find(one => one.id === id);
  const place = unsaved(form.parentForm!, tag).findIndex(one => one.id === id);
  return { ...stateOf(form), tag, at: line && { key: line.values._key, place } };
}

/**
 * Says what couldn't be brought back, and opens the line again that was open when the app was closed. The form turns to the
 * line's page only after that, as its first page has to be drawn once: some fields do something then, such as taking a number.
 */
export async function goOn(
  app: AppServices,
  form: FormModel,
  { head }: State<KeptForm>,
  page: Observable<string | undefined>,
): Promise<void> {
  const { line, places = {} } = head;
  const gone = goneFrom(form, head);
  const lost = gone.flatMap(name => places[name]![0] || []);
  if (lost.length) await app.askUser('Uyarı!', [translate._(GONE), ...lost].join('\n'), ['Tamam'], 'Warning');
  if (!line || gone.includes(line.tag)) return;
  const { tag, at } = line;
  const { list } = form.tabLines(tag);
  const isIt = ({ values }: Line) => hasKey(at?.key) && sameKey(values._key, at?.key);
  const found = list.find(isIt) ?? (at && unsaved(form, tag)[at.place]);
  await editLine(app, form, tag, found?.id, line);
  page.set(form.linePage(tag)?.pagename);
}

export function stateOf(
  form: FormModel,
  sent?: SentForm,
  as = (_tag: string, lines: KeptLines): KeptLines => lines,
): Required<State<KeptForm>> {
  const tabs = form.tags.map(tag => [tag, as(tag, form.tabLines(tag).toJSON())] as const);
  const typed = form.typedSoFar;
  return {
    head: {
      about: aboutOf(form),
      sent,
      line: openLineOf(form),
      typed,
      places: placesIn(form, typed),
      tabs: tabs.map(([tag, { list, base, removed }]) => [tag, list.length, base.length, removed]),
    },
    list: tabs.flatMap(([, { list, base }]) => [...list, ...base]),
  };
}

/** Brings back a line with its own lines. Only the line's form knows their tabs, so its definition is loaded. */
async function revived({ inner: own, ...line }: KeptLine, form: string | undefined): Promise<Line> {
  if (!own || !form) return line;
  const def = (await loadDefinition(form)) as { line?: { tabs?: LinesTab[] } } | undefined;
  const inner = Object.entries(own).map(async ([tag, kept]) => {
    const tab = def?.line?.tabs?.find(one => one.linesField === tag);
    const list = await Promise.all(kept.list.map(one => revived(one, tab?.lineForm)));
    return [tag, Lines.revive({ ...kept, list }, tab)] as const;
  });
  return { ...line, inner: Object.fromEntries(await Promise.all(inner)) };
}

/** Goes on with what an earlier visit has left of a form. */
export async function bringBack(form: FormModel, { head, list = [] }: State<KeptForm>): Promise<void> {
  const rest = [...list] as any[];
  const next = (count: number) => rest.splice(0, count);
  const lines: Record<string, KeptLines<Line>> = {};
  for (const [tag, count, base, removed] of head.tabs) {
    const own = await Promise.all(next(count).map(line => revived(line, form.tab(tag)?.lineForm)));
    lines[tag] = { list: own, base: next(base), removed };
  }
  const gone = goneFrom(form, head);
  for (const tag of gone) delete lines[tag];
  const { sent } = head;
  const typed = without(gone, head.typed);
  // What may be stored is there with the day that it was sent with.
  const values = sent ? { ...typed.values, ...typed.moments } : typed.values;
  form.bring({ ...typed, values }, lines);
}
