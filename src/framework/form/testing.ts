import type { AlertType } from '@/core/enums';
import { bookingDay, fiscalPeriodOf } from '@/core/fiscalPeriod';
import { keyOf, keyText } from '@/core/keys';
import type { CallOutcome } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { toLookupResult } from '@/ui/lookup/lookup';
import { lookupPropsOf } from './controls';
import type { FormModel } from './formModel';
import { editLine, type LineAnswer, type LineFormParams } from './formSteps';
import type { SavedRecord } from './loadedForm';
import { OpenForm } from './openForm';
import { OpenLine } from './openLine';
import type { FormDefinition, LineFormDefinition, Values } from './types';

/** What a test's server, user and screens answer. */
export interface TestSetup {
  /**
   * By method: the reply's result, a whole outcome, or a function that returns one of them. Other methods are refused.
   */
  replies?: Record<string, unknown | ((args: any) => unknown)>;
  /** Answers all calls in place of `replies`. */
  server?: (method: string, args: any) => CallOutcome;
  /**
   * By title of the question: the button that the user presses, null for the back key. If not given, he presses the
   * first one.
   */
  answers?: Record<string, string | null>;
  /** By title: what the user types when he is asked for a text, one after the other until one is accepted. */
  typed?: Record<string, string[]>;
  /** By screen: what it returns when it closes. */
  screens?: Record<string, unknown | ((props: any) => unknown)>;
  /** By currency key, or for one day only: { '1835 2026-02-01': '41' }. */
  rates?: Record<string, string>;
  /** If not given, the user has all rights. */
  rights?: string[];
  parameters?: Values;
  defaults?: Values;
}

/** What the app has done during a test. */
interface TestLog {
  calls: { method: string; args: any }[];
  messages: string[];
  questionTitles: string[];
  questionTexts: string[];
}

/** Returns an `askUser` whose answers come from this function. */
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

/** Whether the value is a whole outcome and not just a result. */
const isOutcome = (value: any): value is CallOutcome => ['done', 'refused', 'unknown'].includes(value?.state);
/** Returns the prepared answer; if that is a function, what it returns for `args`. */
const answerOf = (given: unknown, args: unknown) => (typeof given === 'function' ? given(args) : given);

/** Returns app services without a real server, user or screen, which also log what is done with them. */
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
    waitForLookups: async () => true,
  };
}

/**
 * Returns the same services, but calls of the named methods ('rate' for `fetchRate`) wait until the test calls
 * `letAnswer`. That throws if nobody waits.
 */
export function delayAnswers(app: AppServices, ...slow: string[]) {
  const waiting = new Map<string, (() => void)[]>(slow.map(name => [name, []]));
  const waitForTurn = async (name: string) => {
    const queue = waiting.get(name);
    if (queue) await new Promise<void>(go => queue.push(go));
  };
  return {
    app: {
      ...app,
      callServer: (async (method, ...more) => {
        await waitForTurn(method);
        return app.callServer(method, ...more);
      }) as AppServices['callServer'],
      fetchRate: async (...asked: Parameters<AppServices['fetchRate']>) => {
        await waitForTurn('rate');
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

/** A form that forms.test.ts opens, fills in and saves. */
export interface FormCase {
  form: string;
  does: string;
  mode: 'New' | 'Modify' | 'Copy';
  /** Finds the record to open among the listed rows. If not given, the first one. */
  record?: (row: Values) => boolean;
  parameters?: Values;
  /** New values by value name; by `linesField` the lines to add. */
  edits?: Values;
  /** What must be sent; undefined for values that must not be. */
  body?: Values;
  /** The message that stops the save. */
  expectedMessage?: string;
}

/**
 * What the opening screen got before the form closed (`isCallbackActive`), and which questions had been asked until
 * then.
 */
interface EarlyAnswer {
  key: unknown;
  after: string[];
}

/**
 * Opens a form, makes the edits as a user would, and saves. Returns what was sent and what the opening screen got:
 * `closed` is null if the form closed without an answer, undefined if it is still open.
 */
export async function saveInTest(
  def: FormDefinition,
  props: Values,
  setup: TestSetup,
  edits: Values = {},
): Promise<{
  body?: Values;
  closed?: SavedRecord | null;
  heard?: EarlyAnswer;
  open: OpenForm;
  app: AppServices & TestLog;
}> {
  const app = createTestServices(setup);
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

/** Returns what a field holds after this row was picked in it. */
function pickedValue(form: FormModel, name: string, row: Values): unknown {
  const { field } = form.observableField(name).get();
  return field.widgettype === 'lookup' ? toLookupResult(row, lookupPropsOf(field)) : row;
}

/** Returns a function for `TestSetup.screens` that opens a line form, makes the edits and accepts the line. */
export const lineScreen =
  (def: LineFormDefinition, edits: Values, setup: TestSetup = {}) =>
  async (params: LineFormParams): Promise<LineAnswer | undefined> => {
    let answer: LineAnswer | undefined;
    const open = new OpenLine(def, params, createTestServices(setup), given => {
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
 * What a user does in a form, in order: [field, value] sets a value, ['type', [field, value]] only types it, ['leave',
 * field] leaves the field, ['rate', …] lets a rate arrive (see `openWithSlowRates`). In a line form, ['above', [field,
 * value]] sets a value in the form above.
 */
export type Steps = [what: string, value: any][];

/** Waits until everything that needs no server has been done. */
const tick = () => new Promise(setImmediate);

/**
 * Opens a form whose rates only arrive when a test says so: ['rate', '41.2'] answers the oldest request, ['rate',
 * [1835, '41.2']] all for that currency, ['rate', [1835, '41.2', '2026-02-01']] those for that day. Without a rate the
 * answer is that none is known.
 */
export async function openWithSlowRates(def: FormDefinition, props: Values, setup: TestSetup = {}) {
  const app = createTestServices(setup);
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
  /** Sets a value as the user would. */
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
  // Not awaited: the form is shown before its rates arrive.
  void open.load();
  while (!open.form) await tick();
  await tick();
  const form = open.form!;
  return {
    open,
    app,
    form,
    act: (...steps: Steps) => act(form, steps),
    /** Opens the line at index `at`, or a new one without it, does the steps there and accepts the line. */
    async line(line: LineFormDefinition, tag: string, at: number | undefined, ...steps: Steps) {
      app.openScreen = (_, opening: any) =>
        new Promise(done => {
          const opened = new OpenLine(line, opening, app, done);
          void act(opened.form, steps).then(() => opened.saveAndClose());
        });
      await editLine(app, form, tag, at === undefined ? undefined : form.lineList(tag).list[at]!.id);
    },
    /** Saves the form. Returns the body that was sent last, undefined if none was. */
    async save(): Promise<Values | undefined> {
      await open.save();
      return app.calls.findLast(call => 'kart' in call.args)?.args.kart;
    },
  };
}
