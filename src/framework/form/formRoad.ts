import type { Cell } from '@/core/cell';
import { translate } from '@/core/translate';
import type { LineResult } from './lineList';
import type { FormModel } from './model';
import type { World } from './outside';
import { keyOf } from './template';
import type { Io, Sheet } from './types';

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
}

/** "adresler" is the tab, "Adres" one of its lines. */
export function lineTitle(pagename: string): string {
  const one = /^(.+)l[ea]r[iı]?$/.exec(pagename)?.[1] ?? pagename;
  return one.charAt(0).toLocaleUpperCase('tr') + one.slice(1);
}

/** Opens a line in its form and takes over what was accepted there; true when the tab changed. */
export async function editLine(world: World, form: FormModel, tag: string, id?: number): Promise<boolean> {
  const { form: screen, take, fixed } = form.tab(tag) ?? {};
  const line = form.tabLines(tag).list.find(one => one.id === id);
  const locked = form.viewOnly.get() || form.linesLocked || !!(line && fixed?.(line.values));
  if (take && id === undefined && !locked) {
    const taken = await take(form, ioOf(world, moduleOf(form.def), form));
    for (const values of taken ?? []) form.tabLines(tag).add({ values, names: Object.keys(values) });
    if (taken?.length) form.touch(tag);
    return !!taken?.length;
  }
  if (!screen) return false;
  const mod = locked ? 'View' : id === undefined ? 'New' : 'Modify';
  const title = lineTitle(form.linePage(tag)?.pagename ?? '');
  const opening: LineOpening = { up: form, tag, line: id, mod, title };
  const answer: LineAnswer | undefined = await world.open(screen, opening);
  if (!answer || locked) return false;
  if (id === undefined) form.tabLines(tag).add(answer);
  else form.tabLines(tag).change(id, answer);
  if (answer.next) form.next[tag] = { ...form.next[tag], ...answer.next };
  form.touch(tag);
  return true;
}

/** Module of the calls of a form, or of the form that a line belongs to. */
export const moduleOf = (def: Sheet & { module?: string }): string =>
  def.module ?? def.code.slice(0, 3).toLowerCase();

export function ioOf(world: World, module: string, form?: FormModel): Io {
  const wait = <T>(call: Promise<T>) => (form ? form.wait(call) : call);
  const reply: Io['reply'] = async (method, args, other = module) => {
    const outcome = await wait(world.call(method, args, other));
    return outcome.state === 'done' ? outcome.reply : undefined;
  };
  return {
    reply,
    async call(method, args, other) {
      const answer = await reply(method, args, other);
      return answer?.result ?? answer;
    },
    rate: (currency, date, parameter) => wait(world.rate(keyOf(currency), date, parameter)),
    // Three answers want three colours.
    ask: (title, text, ...buttons) =>
      buttons.length > 2
        ? world.ask(title, text, buttons, 'SuccessMulti')
        : world.ask(title, text, buttons.length ? buttons : ['Tamam', 'Vazgeç']),
    say: (text, title, type) => {
      if (title) void world.ask(title, [text].flat().join('\n'), ['Tamam'], type ?? 'Information');
      else world.say(text, type);
    },
    enter: question => world.enter(question),
    add: async tag => !!form && editLine(world, form, tag),
    open: (screen, props) => world.open(screen, props),
  };
}

/** "Kod,Marka alanlarını doldurunuz!" */
const missingText = (titles: string[]): string =>
  `${titles.map(title => translate._(title)).join(',')} ${translate._('alanlarını doldurunuz!')}`;

interface Stopped {
  text?: string;
  /** The first field that is missing, and its page. */
  page?: string;
  field?: string;
}

/** What a field doesn't take holds the save up: it would be lost without a word, or stored as it is. */
export function refusal(form: FormModel): Stopped | undefined {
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
export async function firstStop(form: FormModel, sheet: Sheet, io: Io): Promise<Stopped | undefined> {
  const refused = refusal(form);
  if (refused) return refused;
  for (const check of sheet.checks ?? ['must']) {
    if (check === 'must') {
      const missing = form.missing();
      if (missing.length) {
        form.demanding.set(true);
        const [{ fieldname, page }] = missing as [(typeof missing)[0]];
        const text = missingText(missing.map(field => field.title));
        return { text, page: page.pagename, field: fieldname };
      }
    } else if (typeof check === 'string') {
      form.fire(check);
      await form.settle();
    } else {
      const stop = await check(form, io);
      if (stop) return { text: stop === true ? undefined : translate._(stop) };
    }
  }
  return undefined;
}

/** A save waits for what is still being typed or found, and shows that it is under way. */
export async function duringSave(
  world: Pick<World, 'fieldsDone'>,
  open: OpenPage & { saving: Cell<boolean> },
  save: () => Promise<void>,
): Promise<void> {
  open.saving.set(true);
  open.problem.set('');
  try {
    await world.fieldsDone();
    await open.form?.settle();
    await save();
  } finally {
    open.saving.set(false);
  }
}

/** Shows what stands in the way of a save, and where. */
export function showStop(world: World, open: OpenPage, { text, page, field }: Stopped): void {
  if (page) open.page.set(page);
  open.form?.target.set(undefined);
  open.form?.target.set(field);
  if (!text) return;
  open.problem.set(text);
  world.say(text, 'Warning');
}

interface OpenPage {
  readonly form: FormModel | undefined;
  readonly page: Cell<string | undefined>;
  readonly problem: Cell<string>;
}

/** Leaving forgets what was done: only "Tamam" agrees to that. */
export const mayForget = async (io: Pick<World, 'ask'>): Promise<boolean> =>
  (await io.ask('Değişiklik Kaydedilmedi', 'sis00250', ['Tamam', 'Vazgeç'])) === 'Tamam';

export const mayLeave = async (
  io: Pick<World, 'ask'>,
  form: FormModel | undefined,
  free: boolean,
): Promise<boolean> => free || !form?.isTouched || mayForget(io);
