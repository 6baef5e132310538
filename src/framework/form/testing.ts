import type { AlertType } from '@/core/enums';
import { keyOf, keyText } from '@/core/keys';
import { bookingDay, booksOf } from '@/core/period';
import type { Outcome } from '@/core/webservice';
import type { Io } from '@/framework/io';
import { resultOf } from '@/ui/lookup/lookup';
import { targetOf } from './controls';
import { editLine, type LineAnswer, type LineOpening } from './formSteps';
import type { FormModel } from './model';
import type { Saved } from './open';
import { OpenForm } from './open';
import { OpenLine } from './openLine';
import type { FormDef, LineDef, Values } from './types';

/** A form's surroundings for tests: a server that answers by method, a user who answers by question. */
export interface Surroundings {
  /** The reply's result, or a whole outcome. What isn't here is refused. */
  replies?: Record<string, unknown | ((args: any) => unknown)>;
  /** A whole server in place of single replies. */
  server?: (method: string, args: any) => Outcome;
  /** By the question's title; 'Tamam' if not given, null for the back key. */
  answers?: Record<string, string | null>;
  /** What is typed into a question for a text, by its title; one after the other until one is right. */
  typed?: Record<string, string[]>;
  /** What an opened screen hands back. */
  screens?: Record<string, unknown | ((props: any) => unknown)>;
  /** Rates by currency key, or for one day: { '1835 2026-02-01': '41' }. */
  rates?: Record<string, string>;
  rights?: string[];
  parameters?: Values;
  my?: Values;
}

interface Told {
  /** Every call, in order. */
  calls: { method: string; args: any }[];
  said: string[];
  asked: string[];
  /** What those questions say. */
  questions: string[];
}

/** A user who answers by himself, in place of `ask`. */
export const answering = (
  answer: (
    title: string,
    text: string,
    choices: readonly string[],
    type?: AlertType,
  ) => Promise<string | undefined>,
): Io['ask'] =>
  ((title: string, text: string, choices: readonly string[] = ['Tamam', 'Vazgeç'], type?: AlertType) =>
    answer(title, text, choices, type)) as Io['ask'];

const isOutcome = (value: any): value is Outcome => ['done', 'refused', 'unknown'].includes(value?.state);
const answerOf = (given: unknown, args: unknown) => (typeof given === 'function' ? given(args) : given);

export function testIo(around: Surroundings = {}): Io & Told {
  const today = '2026-03-01';
  const YEAR = { baslangictarihi: '2026-01-01', bitistarihi: '2026-12-31' };
  const told: Told = { calls: [], said: [], asked: [], questions: [] };
  return {
    ...told,
    session: period => ({
      may: right => !around.rights || around.rights.includes(right),
      par: key => around.parameters?.[key],
      my: {
        today,
        day: bookingDay(period, today),
        books: booksOf(period).bitistarihi ? booksOf(period) : YEAR,
        user: { _key: 1 },
        branch: 0,
        salesPerson: 0,
        currency: 1,
        authority: () => undefined,
        ...around.my,
      },
    }),
    async call(method, args = {}) {
      told.calls.push({ method, args });
      if (around.server) return around.server(method, args);
      if (!(method in (around.replies ?? {})))
        return { state: 'refused', reply: { code: 400 }, reasons: [method] };
      const answer = await answerOf(around.replies![method], args);
      return isOutcome(answer) ? answer : { state: 'done', reply: { code: 200, result: answer } };
    },
    async rate(currency, day) {
      const key = keyText(keyOf(currency));
      return around.rates?.[`${key} ${day}`] ?? around.rates?.[key];
    },
    ask: answering(async (title, text, choices) => {
      told.asked.push(title);
      told.questions.push(text);
      const answer = around.answers?.[title];
      return answer === null ? undefined : (answer ?? choices[0]);
    }),
    say: text => void told.said.push(...[text].flat()),
    async enter({ title, check }) {
      for (const text of around.typed?.[title] ?? []) {
        const wrong = await check?.(text);
        if (!wrong) return text;
        told.said.push(wrong);
      }
      return undefined;
    },
    open: async (screen, props) => answerOf(around.screens?.[screen], props),
    has: () => true,
    fieldsDone: async () => {},
  };
}

/** The same with slow answers: those of the named methods, and 'rate', wait until the test lets them come. */
export function slowIo(io: Io, ...slow: string[]) {
  const waiting = new Map<string, (() => void)[]>(slow.map(name => [name, []]));
  const turn = async (name: string) => {
    const queue = waiting.get(name);
    if (queue) await new Promise<void>(go => queue.push(go));
  };
  return {
    io: {
      ...io,
      call: (async (method, ...more) => {
        await turn(method);
        return io.call(method, ...more);
      }) as Io['call'],
      rate: async (...asked: Parameters<Io['rate']>) => {
        await turn('rate');
        return io.rate(...asked);
      },
    },
    async comes(name: string) {
      const all = waiting.get(name)?.splice(0);
      if (!all?.length) throw new Error(`Nobody waits for ${name}`);
      for (const go of all) go();
      await new Promise(setImmediate);
    },
  };
}

/** One row of the table of all forms: see forms.test.ts. */
export interface FormCase {
  form: string;
  does: string;
  mode: 'New' | 'Modify' | 'Copy';
  /** Finds the record among the listed rows; the first one if not given. */
  record?: (row: Values) => boolean;
  parameters?: Values;
  /** By value name; by a tab's tag the lines that are added there. */
  edits?: Values;
  /** What must be in the body; undefined for what must not. */
  body?: Values;
  /** What stops the save instead. */
  said?: string;
}

/** What the opener was told before the form closed, and what had been asked until then. */
interface Heard {
  key: unknown;
  after: string[];
}

/** Opens a declared form as a list would, makes the edits as a user would, and saves. */
export async function saveInTest(
  def: FormDef,
  props: Values,
  around: Surroundings,
  edits: Values = {},
): Promise<{ body?: Values; closed?: Saved | null; heard?: Heard; open: OpenForm; io: Io & Told }> {
  const io = testIo(around);
  let closed: Saved | null | undefined;
  let heard: Heard | undefined;
  const open = new OpenForm(def, props, io, (answer, stays) => {
    if (stays) heard = { key: answer?.key, after: [...io.asked] };
    else closed = answer ?? null;
  });
  await open.load();
  for (const [name, value] of Object.entries(edits)) {
    const row = value && typeof value === 'object' && !Array.isArray(value) ? value : undefined;
    if (open.form?.tags.includes(name)) {
      for (const values of value) open.form.tabLines(name).add({ values, names: Object.keys(values) });
      open.form.touch(name);
    } else open.form?.choose(name, row ? kept(open.form, name, row) : value, row);
  }
  await open.save();
  return { body: io.calls.findLast(call => 'kart' in call.args)?.args.kart, closed, heard, open, io };
}

/** What a field keeps of a row that was picked for it. */
function kept(form: FormModel, name: string, row: Values): unknown {
  const { field } = form.field(name).get();
  return field.widgettype === 'lookup' ? resultOf(row, targetOf(field)) : row;
}

/** What a user does in an opened line form: edits and accepts. For `screens` of the surroundings. */
export const lineScreen =
  (def: LineDef, edits: Values, around: Surroundings = {}) =>
  async (opening: LineOpening): Promise<LineAnswer | undefined> => {
    let answer: LineAnswer | undefined;
    const open = new OpenLine(def, opening, testIo(around), given => {
      answer = given;
    });
    for (const [name, value] of Object.entries(edits)) {
      open.form.choose(name, value, value && typeof value === 'object' ? value : undefined);
      await open.form.settle();
    }
    await open.accept();
    return answer;
  };

/**
 * What somebody does in a form, in order: [field, value], ['type', [field, value]] and ['leave', field]; in a line's form
 * ['above', [field, value]] is what arrives meanwhile in the one above.
 */
export type Steps = [what: string, value: any][];

/** As long as it takes what is already there to arrive. */
const tick = () => new Promise(setImmediate);

/**
 * A form whose rates come when a test says so: ['rate', '41.2'] answers the oldest question, ['rate', [1835, '41.2']] all
 * about that currency, and ['rate', [1835, '41.2', '2026-02-01']] those about that day. Without a rate none is known.
 */
export async function openSlowly(def: FormDef, props: Values, around: Surroundings = {}) {
  const io = testIo(around);
  let asked: { currency: string; day: unknown; answer: (rate?: string) => void }[] = [];
  io.rate = (currency, day) =>
    new Promise(answer => asked.push({ currency: String(keyOf(currency)), day, answer }));

  function answer(value: string | [unknown, string, string?] | undefined) {
    const [currency, rate, day] = Array.isArray(value) ? value : [asked[0]?.currency, value];
    const now = asked.filter(
      (one, at) =>
        one.currency === String(currency) &&
        (Array.isArray(value) || !at) &&
        (day === undefined || one.day === day),
    );
    asked = asked.filter(one => !now.includes(one));
    for (const one of now) one.answer(rate);
  }
  const choose = (form: FormModel, field: string, value: any) =>
    form.choose(field, value, value && typeof value === 'object' ? value : undefined);
  async function act(form: FormModel, steps: Steps) {
    for (const [what, value] of steps) {
      if (what === 'rate') answer(value);
      else if (what === 'above') choose(form.up!, value[0], value[1]);
      else if (what === 'type') form.type(value[0], value[1]);
      else if (what === 'leave') form.leave(value);
      else choose(form, what, value);
      await tick();
    }
  }

  const open = new OpenForm(def, props, io, () => {});
  // It is there before the rates that it asks for.
  void open.load();
  while (!open.form) await tick();
  await tick();
  const form = open.form!;
  return {
    open,
    io,
    form,
    does: (...steps: Steps) => act(form, steps),
    /** Enters a new line, or opens one by its place. */
    async line(line: LineDef, tag: string, at: number | undefined, ...steps: Steps) {
      io.open = (_, opening: any) =>
        new Promise(done => {
          const opened = new OpenLine(line, opening, io, done);
          void act(opened.form, steps).then(() => opened.accept());
        });
      await editLine(io, form, tag, at === undefined ? undefined : form.tabLines(tag).list[at]!.id);
    },
    async save(): Promise<Values | undefined> {
      await open.save();
      return io.calls.findLast(call => 'kart' in call.args)?.args.kart;
    },
  };
}
