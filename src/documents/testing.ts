import { Cell } from '@/core/cell';
import type { Call, Outcome } from '@/core/webservice';
import { answering } from '@/framework/form/testing';
import type { Io } from '@/framework/io';
import { outside } from '@/framework/io';
import { EditingSession, type Row } from '@/framework/session/editingSession';
import type { Road } from './documentRoad';
import { documentSession } from './documentSession';
import { type EntryProps, readEntry } from './entry';

type Reply = Row & { code?: number | string };
/** What the server answers to a method: a reply, a function of the arguments, or "unknown" for no answer. */
export type Answers = Record<string, Reply | 'unknown' | ((args: Row) => Reply | 'unknown')>;

/**
 * A road with its outside written down: `told` holds what was said, asked and opened, `sent` what went to the
 * server. Questions are answered by their text or title; one without an answer is left by the back key.
 */
export async function testRoad(
  opened: EntryProps & { parameters: Row },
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
  const reply = (method: string, args: Row): Outcome<any> => {
    const answer = answers[method];
    const given = typeof answer === 'function' ? answer(args) : (answer ?? {});
    if (given === 'unknown') return { state: 'unknown' };
    const full: Reply & { code: number | string } = { code: 200, ...given };
    if (Number(full.code) === 200) return { state: 'done', reply: full };
    return { state: 'refused', reply: full, reasons: [full.errors ?? full.msg ?? ''].flat() };
  };
  let open: EditingSession | undefined;
  const call: Call = async (method, given: Row = {}) => {
    const { firma_kodu: _, donem_kodu: __, tsifm_key: ___, ...args } = given;
    if (method === documentSession.open && !(method in answers))
      return {
        state: 'done',
        reply: {
          code: 200,
          result: open?.document ?? { _key: 1, m_kalemler: [], m_altlar: [], ...document },
        },
      } as Outcome;
    sent.push([method, args]);
    return reply(method, args);
  };
  const io: Io = {
    ...outside,
    session: () => ({
      ...outside.session(),
      may: right => !without.includes(right),
      par: name => par[name],
    }),
    ask: answering(async (title, text) => {
      told.push(`${title}: ${text}`);
      const answer = says[text] ?? says[title];
      return Array.isArray(answer) ? answer.shift() : answer;
    }),
    say: text => {
      told.push([text].flat().join(' / '));
    },
    open: async (screen, props) => {
      told.push(`> ${screen}`);
      const answer = opens[screen];
      return typeof answer === 'function' ? answer(props) : answer;
    },
    has: screen => screen in opens,
    call: async (method, args: Row = {}) => {
      sent.push([method, args]);
      return reply(method, args);
    },
  };
  const session = new EditingSession(documentSession, call);
  await session.open({ key: '0' });
  open = session;
  const of = readEntry(opened, { may: right => !without.includes(right), par: name => par[name] });
  const road: Road = {
    of,
    session,
    io,
    title: of.kind.title,
    counted: new Cell(undefined),
    checked: new Cell(undefined),
    payment: new Cell(undefined),
    renewed: async () => !session.state.ended,
  };
  return { road, told, sent, call };
}

interface Company {
  send(method: string, args?: Row): Outcome<any>;
}
interface Around {
  /** To every question. */
  answer?: string;
  open?: Io['open'];
  without?: string[];
}

/** A new document in a demo company, and what its user is asked about it. */
export async function roadIn(
  there: Company,
  sifType: string,
  sifTur: string,
  { answer, open = async () => undefined, without = [] }: Around = {},
) {
  const call: Call = async (method, args) => there.send(method, args);
  const session = new EditingSession(documentSession, call);
  const parameters = { sifType, sifTur };
  await session.open({ key: '0', ...parameters });
  const asked: string[] = [];
  const ask = answering(async (title, text) => {
    asked.push(`${title} ${text}`);
    return answer;
  });
  const company = { may: (right: string) => !without.includes(right), par: () => undefined };
  const road: Road = {
    of: readEntry({ mod: 'New', parameters }, company),
    session,
    io: { ...outside, call, ask, open, say: () => {} },
    title: '',
    counted: new Cell(undefined),
    checked: new Cell(undefined),
    payment: new Cell(undefined),
    renewed: async () => !session.state.ended,
  };
  return { road, session, asked };
}
