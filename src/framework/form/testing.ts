import type { AlertType } from '@/core/enums';
import { bookingDay, fiscalPeriodOf } from '@/core/fiscalPeriod';
import { keyOf, keyText } from '@/core/keys';
import type { CallOutcome } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { toLookupResult } from '@/ui/lookup/lookup';
import { lookupPropsOf } from './controls';
import type { FormModel } from './formModel';
import { editLine, type LineAnswer, type LineFormParams } from './formSteps';
import type { SavedRecord } from './openForm';
import { OpenForm } from './openForm';
import { OpenLine } from './openLine';
import type { FormDefinition, LineFormDefinition, Values } from './types';

/** A form's surroundings for tests: a server that answers by method, a user who answers by question. */
export interface TestSetup {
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
  defaults?: Values;
}

interface TestLog {
  /** Every call, in order. */
  calls: { method: string; args: any }[];
  messages: string[];
  questionTitles: string[];
  /** What those questions say. */
  questionTexts: string[];
}

/** A user who answers by himself, in place of `ask`. */
export const askUserWith = (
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

export function createTestServices(setup: TestSetup = {}): AppServices & TestLog {
  const today = '2026-03-01';
  const YEAR = { baslangictarihi: '2026-01-01', bitistarihi: '2026-12-31' };
  const told: TestLog = { calls: [], messages: [], questionTitles: [], questionTexts: [] };
  return {
    ...told,
    userSettings: period => ({
      hasRight: right => !setup.rights || setup.rights.includes(right),
      parameter: key => setup.parameters?.[key],
      defaults: {
        today,
        bookingDay: bookingDay(period, today),
        fiscalPeriod: fiscalPeriodOf(period).bitistarihi ? fiscalPeriodOf(period) : YEAR,
        user: { _key: 1 },
        branch: 0,
        salesPerson: 0,
        currency: 1,
        authorityCode: () => undefined,
        ...setup.defaults,
      },
    }),
    async callServer(method, args = {}) {
      told.calls.push({ method, args });
      if (setup.server) return setup.server(method, args);
      if (!(method in (setup.replies ?? {})))
        return { state: 'refused', reply: { code: 400 }, reasons: [method] };
      const answer = await answerOf(setup.replies![method], args);
      return isOutcome(answer) ? answer : { state: 'done', reply: { code: 200, result: answer } };
    },
    async fetchRate(currency, day) {
      const key = keyText(keyOf(currency));
      return setup.rates?.[`${key} ${day}`] ?? setup.rates?.[key];
    },
    askUser: askUserWith(async (title, text, choices) => {
      told.questionTitles.push(title);
      told.questionTexts.push(text);
      const answer = setup.answers?.[title];
      return answer === null ? undefined : (answer ?? choices[0]);
    }),
    showMessage: text => void told.messages.push(...[text].flat()),
    async askForText({ title, findProblem }) {
      for (const text of setup.typed?.[title] ?? []) {
        const wrong = await findProblem?.(text);
        if (!wrong) return text;
        told.messages.push(wrong);
      }
      return undefined;
    },
    openScreen: async (screen, props) => answerOf(setup.screens?.[screen], props),
    hasScreen: () => true,
    waitForLookups: async () => {},
  };
}

/** The same with slow answers: those of the named methods, and 'rate', wait until the test lets them come. */
export function delayAnswers(app: AppServices, ...slow: string[]) {
  const waiting = new Map<string, (() => void)[]>(slow.map(name => [name, []]));
  const turn = async (name: string) => {
    const queue = waiting.get(name);
    if (queue) await new Promise<void>(go => queue.push(go));
  };
  return {
    app: {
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
    async letAnswer(name: string) {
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
interface EarlyAnswer {
  key: unknown;
  after: string[];
}

/** Opens a declared form as a list would, makes the edits as a user would, and saves. */
export async function saveInTest(
  def: FormDefinition,
  props: Values,
  around: TestSetup,
  edits: Values = {},
): Promise<{
  body?: Values;
  closed?: SavedRecord | null;
  heard?: EarlyAnswer;
  open: OpenForm;
  app: AppServices & TestLog;
}> {
  const app = createTestServices(around);
  let closed: SavedRecord | null | undefined;
  let heard: EarlyAnswer | undefined;
  const open = new OpenForm(def, props, app, (answer, stays) => {
    if (stays) heard = { key: answer?.key, after: [...app.questionTitles] };
    else closed = answer ?? null;
  });
  await open.load();
  for (const [name, value] of Object.entries(edits)) {
    const row = value && typeof value === 'object' && !Array.isArray(value) ? value : undefined;
    if (open.form?.linesFields.includes(name)) {
      for (const values of value) open.form.lineList(name).add({ values, names: Object.keys(values) });
      open.form.markAsChanged(name);
    } else open.form?.setAsUser(name, row ? pickedValue(open.form, name, row) : value, row);
  }
  await open.save();
  return { body: app.calls.findLast(call => 'kart' in call.args)?.args.kart, closed, heard, open, app };
}

/** What a field keeps of a row that was picked for it. */
function pickedValue(form: FormModel, name: string, row: Values): unknown {
  const { field } = form.fieldCell(name).get();
  return field.widgettype === 'lookup' ? toLookupResult(row, lookupPropsOf(field)) : row;
}

/** What a user does in an opened line form: edits and accepts. For `screens` of the surroundings. */
export const lineScreen =
  (def: LineFormDefinition, edits: Values, around: TestSetup = {}) =>
  async (opening: LineFormParams): Promise<LineAnswer | undefined> => {
    let answer: LineAnswer | undefined;
    const open = new OpenLine(def, opening, createTestServices(around), given => {
      answer = given;
    });
    for (const [name, value] of Object.entries(edits)) {
      open.form.setAsUser(name, value, value && typeof value === 'object' ? value : undefined);
      await open.form.waitForRules();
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
export async function openWithSlowRates(def: FormDefinition, props: Values, around: TestSetup = {}) {
  const app = createTestServices(around);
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
      else if (what === 'type') form.setWhileTyping(value[0], value[1]);
      else if (what === 'leave') form.leaveField(value);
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
    app: app,
    form,
    act: (...steps: Steps) => act(form, steps),
    /** Enters a new line, or opens one by its place. */
    async line(line: LineFormDefinition, tag: string, at: number | undefined, ...steps: Steps) {
      app.openScreen = (_, opening: any) =>
        new Promise(done => {
          const opened = new OpenLine(line, opening, app, done);
          void act(opened.form, steps).then(() => opened.saveAndClose());
        });
      await editLine(app, form, tag, at === undefined ? undefined : form.lineList(tag).list[at]!.id);
    },
    async save(): Promise<Values | undefined> {
      await open.save();
      return app.calls.findLast(call => 'kart' in call.args)?.args.kart;
    },
  };
}
