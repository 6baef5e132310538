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
  const screen = form.tab(tag)?.form;
  if (!screen) return false;
  const locked = form.viewOnly.get() || form.linesLocked;
  const mod = locked ? 'View' : id === undefined ? 'New' : 'Modify';
  const title = lineTitle(form.linePage(tag)?.pagename ?? '');
  const opening: LineOpening = { up: form, tag, line: id, mod, title };
  const answer: LineAnswer | undefined = await world.open(screen, opening);
  if (!answer || locked) return false;
  if (id === undefined) form.tabLines(tag).add(answer);
  else form.tabLines(tag).change(id, answer);
  if (answer.next) form.next[tag] = { ...form.next[tag], ...answer.next };
  form.refresh();
  return true;
}

export function ioOf(world: World, module: string, form?: FormModel): Io {
  return {
    async call(method, args, other = module) {
      const outcome = await world.call(method, args, other);
      return outcome.state === 'done' ? (outcome.reply.result ?? outcome.reply) : undefined;
    },
    rate: (currency, date, parameter) => world.rate(keyOf(currency), date, parameter),
    ask: (title, text, ...buttons) => world.ask(title, text, buttons.length ? buttons : ['Tamam', 'Vazgeç']),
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

export interface Stopped {
  text?: string;
  /** The page with the first field that is missing. */
  page?: string;
}

const UNRESOLVED =
  'Yazdığınız kod bir kayda dönüşmedi. Tekrar arayın, listeden seçin ya da alanı temizleyin.';

/** A code that was typed into a lookup but is no record: to save now would lose it without a word. */
export function unresolved(form: FormModel): Stopped | undefined {
  const [field] = form.unresolved();
  return (
    field && {
      text: `${translate._(field.title)}: ${translate._(UNRESOLVED)}`,
      page: field.page.pagename,
    }
  );
}

/** Runs what must hold before a save, in its order, and answers the first thing that doesn't. */
export async function firstStop(form: FormModel, sheet: Sheet, io: Io): Promise<Stopped | undefined> {
  for (const check of sheet.checks ?? ['must']) {
    if (check === 'must') {
      const missing = form.missing();
      if (missing.length) {
        form.demanding.set(true);
        return { text: missingText(missing.map(field => field.title)), page: missing[0]!.page.pagename };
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

/** Leaving a form that can be changed forgets what was typed: only "Tamam" agrees to that. */
export const mayLeave = async (world: World, form: FormModel | undefined, free: boolean): Promise<boolean> =>
  free ||
  !form ||
  form.viewOnly.get() ||
  (await world.ask('Değişiklik Kaydedilmedi', 'sis00250', ['Tamam', 'Vazgeç'])) === 'Tamam';
