import { Observable } from '@/core/observable';
import type { CallOutcome, ServerCall } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { appServices } from '@/framework/appServices';
import { askUserWith } from '@/framework/form/testing';
import { EditingSession, type Row } from '@/framework/session/editingSession';
import type { DocumentContext, DocumentSession } from './documentContext';
import { documentSession } from './documentSession';
import { createDocumentSetup, type DocumentScreenProps, sourceWarehouseOf } from './documentSetup';

/** A server's answer. Its `code` is 200 unless it says otherwise. */
type Reply = Row & { code?: number | string };
/** What the server answers to a method: a reply, a function of the arguments, or "unknown" for no answer. */
export type Answers = Record<string, Reply | 'unknown' | ((args: Row) => Reply | 'unknown')>;

/**
 * Opens an invented document on an invented server. `told` gets what the user is shown and asked and the screens that
 * are opened ("> Scf2300"), `sent` the calls. `says` has the user's answers by the question's text or title (he leaves
 * a question without one), `opens` what screens return, `par` parameters, `without` the rights that he lacks.
 */
export async function createTestContext(
  opened: DocumentScreenProps & { parameters: Row },
  document: Row,
  {
    answers = {},
    says = {},
    opens = {},
    par = {},
    without = [],
  }: {
    answers?: Answers;
    says?: Record<string, string | string[]>;
    opens?: Row;
    par?: Row;
    without?: string[];
  } = {},
) {
  const told: string[] = [];
  const sent: [method: string, args: Row][] = [];
  const reply = (method: string, args: Row): CallOutcome<any> => {
    const answer = answers[method];
    const given = typeof answer === 'function' ? answer(args) : (answer ?? {});
    if (given === 'unknown') return { state: 'unknown' };
    const full: Reply & { code: number | string } = { code: 200, ...given };
    if (Number(full.code) === 200) return { state: 'done', reply: full };
    return { state: 'refused', reply: full, reasons: [full.errors ?? full.msg ?? ''].flat() };
  };
  let open: EditingSession | undefined;
  const call: ServerCall = async (method, given: Row = {}) => {
    const { firma_kodu: _, donem_kodu: __, tsifm_key: ___, ...args } = given;
    if (method === documentSession.openMethod && !(method in answers))
      return {
        state: 'done',
        reply: {
          code: 200,
          result: open?.document ?? { _key: 1, m_kalemler: [], m_altlar: [], ...document },
        },
      } as CallOutcome;
    sent.push([method, args]);
    return reply(method, args);
  };
  const app: AppServices = {
    ...appServices,
    userSettings: () => ({
      ...appServices.userSettings(),
      hasRight: right => !without.includes(right),
      parameter: name => par[name],
    }),
    askUser: askUserWith(async (title, text) => {
      told.push(`${title}: ${text}`);
      const answer = says[text] ?? says[title];
      return Array.isArray(answer) ? answer.shift() : answer;
    }),
    showMessage: text => {
      told.push([text].flat().join(' / '));
    },
    openScreen: async (screen, props) => {
      told.push(`> ${screen}`);
      const answer = opens[screen];
      return typeof answer === 'function' ? answer(props) : answer;
    },
    hasScreen: screen => screen in opens,
    callServer: async (method, args: Row = {}) => {
      sent.push([method, args]);
      return reply(method, args);
    },
  };
  const session: DocumentSession = new EditingSession(documentSession, call);
  await session.open({ key: '0' });
  open = session;
  const setup = createDocumentSetup(opened, {
    hasRight: right => !without.includes(right),
    parameter: name => par[name],
  });
  const context: DocumentContext = {
    setup,
    session,
    app,
    title: setup.kind.title,
    pendingVariants: new Observable(undefined),
    deliveryCheck: new Observable(undefined),
    enteredPayments: new Observable(undefined),
    ensureSession: async () => !session.state.ended,
    sourceWarehouse: line => sourceWarehouseOf(context.setup, session.document, line),
  };
  return { context, told, sent, call };
}

/** The demo company, see demo-server/testing.ts. */
interface DemoCompany {
  callServer(method: string, args?: Row): CallOutcome<any>;
}
interface NewDocumentOptions {
  /** The user's answer to every question; the first one where that isn't offered. Without it he leaves each. */
  answer?: string;
  open?: AppServices['openScreen'];
  /** Rights that the user lacks. */
  without?: string[];
}

/** Opens a new document in the demo company. `asked` gets title and text of each question. */
export async function createNewDocumentIn(
  there: DemoCompany,
  sifType: string,
  sifTur: string,
  { answer, open: openScreen = async () => undefined, without = [] }: NewDocumentOptions = {},
) {
  const callServer: ServerCall = async (method, args) => there.callServer(method, args);
  const session: DocumentSession = new EditingSession(documentSession, callServer);
  const parameters = { sifType, sifTur };
  await session.open({ key: '0', ...parameters });
  const asked: string[] = [];
  const askUser = askUserWith(async (title, text, choices) => {
    asked.push(`${title} ${text}`);
    return !answer || choices.includes(answer) ? answer : choices[0];
  });
  const company = { hasRight: (right: string) => !without.includes(right), parameter: () => undefined };
  const context: DocumentContext = {
    setup: createDocumentSetup({ mod: 'New', parameters }, company),
    session,
    app: { ...appServices, callServer, askUser, openScreen, showMessage: () => {} },
    title: '',
    pendingVariants: new Observable(undefined),
    deliveryCheck: new Observable(undefined),
    enteredPayments: new Observable(undefined),
    ensureSession: async () => !session.state.ended,
    sourceWarehouse: line => sourceWarehouseOf(context.setup, session.document, line),
  };
  return { context, session, asked };
}
