import type { AlertType } from '@/core/enums';
import { bookingDay, fiscalPeriodOf } from '@/core/fiscalPeriod';
import { keyOf, keyText } from '@/core/keys';
import type { CallOutcome } from '@/core/webservice';
import type { AppServices } from '@/framework/io';
import { resultOf } from '@/ui/lookup/lookup';
import { targetOf } from './controls';
import { editLine, type LineAnswer, type LineOpening } from './formSteps';
import type { FormModel } from './model';
import type { Saved } from './open';
import { OpenForm } from './open';
import { OpenLine } from './openLine';
import type { FormDefinition, LineFormDefinition, Values } from './types';

/** A form's surroundings for tests: a server that answers by method, a user who answers by question. */
export interface Surroundings {
  /** The reply's result, or a whole outcome. What isn't here is refused. */
  replies?: Record<string, unknown | ((args: any) => unknown)>;
  /** A whole server in place of single replies. */
  server?: (method: string, args: any) => CallOutcome;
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
): AppServices['askUser'] =>
  ((title: string, text: string, choices: readonly string[] = ['Tamam', 'Vazgeç'], type?: AlertType) =>
    answer(title, text, choices, type)) as AppServices['askUser'];

const isOutcome = (value: any): value is CallOutcome => ['done', 'refused', 'unknown'].includes(value?.state);
const answerOf = (given: unknown, args: unknown) => (typeof given === 'function' ? given(args) : given);

export function testIo(around: Surroundings = {}): AppServices & Told {
  const today = '2026-03-01';
  const YEAR = { baslangictarihi: '2026-01-01', bitistarihi: '2026-12-31' };
  const told: Told = { calls: [], said: [], asked: [], questions: [] };
  return {
    ...told,
    userSettings: period => ({
      hasRight: right => !around.rights || around.rights.includes(right),
      parameter: key => around.parameters?.[key],
      defaults: {
        today,
        bookingDay: bookingDay(period, today),
        fiscalPeriod: fiscalPeriodOf(period).bitistarihi ? fiscalPeriodOf(period) : YEAR,
        user: { _key: 1 },
        branch: 0,
        salesPerson: 0,
        currency: 1,
        authorityCode: () => undefined,
        ...around.my,
      },
    }),
    async callServer(method, args = {}) {
      told.calls.push({ method, args });
      if (around.server) return around.server(method, args);
      if (!(method in (around.replies ?? {})))
        return { state: 'refused', reply: { code: 400 }, reasons: [method] };
      const answer = await answerOf(around.replies![method], args);
      return isOutcome(answer) ? answer : { state: 'done', reply: { code: 200, result: answer } };
    },
    async fetchRate(currency, day) {
      const key = keyText(keyOf(currency));
      return around.rates?.[`${key} ${day}`] ?? around.rates?.[key];
    },
    askUser: answering(async (title, text, choices) => {
      told.asked.push(title);
      told.questions.push(text);
      const answer = around.answers?.[title];
      return answer === null ? undefined : (answer ?? choices[0]);
    }),
    showMessage: text => void told.said.push(...[text].flat()),
    async askForText({ title, findProblem }) {
      for (const text of around.typed?.[title] ?? []) {
        const wrong = await findProblem?.(text);
        if (!wrong) return text;
        told.said.push(wrong);
      }
      return undefined;
    },
    openScreen: async (screen, props) => answerOf(around.screens?.[screen], props),
    hasScreen: () => true,
    waitForLookups: async () => {},
  };
}

/** The same with slow answers: those of the named methods, and 'rate', wait until the test lets them come. */
export function slowIo(app: AppServices, ...slow: string[]) {
  const waiting = new Map<string, (() => void)[]>(slow.map(name => [name, []]));
  const turn = async (name: string) => {
    const queue = waiting.get(name);
    if (queue) await new Promise<void>(go => queue.push(go));
  };
  return {
    io: {
      ...app,
      callServer: (async (method, ...more) => {
        await turn(method);
        return app.callServer(method, ...more);
      }) as AppServices['callServer'],
      fetchRate: async (...asked: Parameters<AppServices['fetchRate']>) => {
        await turn('rate');
        return app.fetchRate(...asked);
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
  def: FormDefinition,
  props: Values,
  around: Surroundings,
  edits: Values = {},
): Promise<{ body?: Values; closed?: Saved | null; heard?: Heard; open: OpenForm; app: AppServices & Told }> {
  const app = testIo(around);
  let closed: Saved | null | undefined;
  let heard: Heard | undefined;
  const open = new OpenForm(def, props, app, (answer, stays) => {
    if (stays) heard = { key: answer?.key, after: [...app.asked] };
    else closed = answer ?? null;
  });
  await open.load();
  for (const [name, value] of Object.entries(edits)) {
    const row = value && typeof value === 'object' && !Array.isArray(value) ? value : undefined;
    if (open.form?.tags.includes(name)) {
      for (const values of value) open.form.tabLines(name).add({ values, names: Object.keys(values) });
      open.form.touch(name);
    } else open.form?.setAsUser(name, row ? kept(open.form, name, row) : value, row);
  }
  await open.save();
  return { body: app.calls.findLast(call => 'kart' in call.args)?.args.kart, closed, heard, open, app };
}

/** What a field keeps of a row that was picked for it. */
function kept(form: FormModel, name: string, row: Values): unknown {
  const { field } = form.field(name).get();
  return field.widgettype === 'lookup' ? resultOf(row, targetOf(field)) : row;
}

/** What a user does in an opened line form: edits and accepts. For `screens` of the surroundings. */
export const lineScreen =
  (def: LineFormDefinition, edits: Values, around: Surroundings = {}) =>
  async (opening: LineOpening): Promise<LineAnswer | undefined> => {
    let answer: LineAnswer | undefined;
    const open = new OpenLine(def, opening, testIo(around), given => {
      answer = given;
    });
    for (const [name, value] of Object.entries(edits)) {
      open.form.setAsUser(name, value, value && typeof value === 'object' ? value : undefined);
      await open.form.settle();
    }
    await open.saveAndClose();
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
export async function openSlowly(def: FormDefinition, props: Values, around: Surroundings = {}) {
  const app = testIo(around);
  let asked: { currency: string; day: unknown; answer: (rate?: string) => void }[] = [];
  app.fetchRate = (currency, day) =>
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
    form.setAsUser(field, value, value && typeof value === 'object' ? value : undefined);
  async function act(form: FormModel, steps: Steps) {
    for (const [what, value] of steps) {
      if (what === 'rate') answer(value);
      else if (what === 'above') choose(form.parentForm!, value[0], value[1]);
      else if (what === 'type') form.type(value[0], value[1]);
      else if (what === 'leave') form.leave(value);
      else choose(form, what, value);
      await tick();
    }
  }

  const open = new OpenForm(def, props, app, () => {});
  // It is there before the rates that it asks for.
  void open.load();
  while (!open.form) await tick();
  await tick();
  const form = open.form!;
  return {
    open,
    io: app,
    form,
    does: (...steps: Steps) => act(form, steps),
    /** Enters a new line, or opens one by its place. */
    async line(line: LineFormDefinition, tag: string, at: number | undefined, ...steps: Steps) {
      app.openScreen = (_, opening: any) =>
        new Promise(done => {
          const opened = new OpenLine(line, opening, app, done);
          void act(opened.form, steps).then(() => opened.saveAndClose());
        });
      await editLine(app, form, tag, at === undefined ? undefined : form.tabLines(tag).list[at]!.id);
    },
    async save(): Promise<Values | undefined> {
      await open.save();
      return app.calls.findLast(call => 'kart' in call.args)?.args.kart;
    },
  };
}
