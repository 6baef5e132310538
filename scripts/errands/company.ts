/**
 * Gives both clients of a comparison the same demo company: that of the working tree. The older revision's errands call it by the
 * names in `DemoCompany`, so these names must never change, and neither must `demoCompany` nor this file's name.
 */
import type * as core from '../../demo-server/core.ts';
import { createErp } from '../../demo-server/erp.ts';

type Row = core.Row;

/** The tables of each company, since it was founded last. */
const mockTables = new Map<number, core.Db>();
jest.mock('../../demo-server/core.ts', () => {
  const actual = jest.requireActual<typeof core>('../../demo-server/core.ts');
  const createDb: typeof core.createDb = (...args) => {
    const db = actual.createDb(...args);
    mockTables.set(db.company, db);
    return db;
  };
  return { ...actual, createDb } satisfies typeof core;
});

export interface DemoCompany {
  /** Answers a call of the client. */
  answer(method: string, args: Row): Row;
  /** Returns an answer as the text that the server sends. */
  write(answer: Row): string;
  /** Founds both companies anew, as of today. */
  reset(): void;
  openFiscalYear(year: number): void;
  /** Returns all rows of a company, 1 or 2, by the name of their table. */
  tables(company: number): Map<string, Row[]>;
  /** Uses up a record key and returns it: later records have higher ones. */
  nextKey(company: number): bigint;
}

const erp = createErp();
export const demoCompany: DemoCompany = {
  answer: (method, args) => erp.answerCall(method, args),
  write: answer => erp.serializeReply(answer as core.Reply),
  reset: () => erp.set({ resetData: true }),
  openFiscalYear: year => erp.set({ openFiscalYear: year }),
  tables: company => mockTables.get(company)!.tables,
  nextKey: company => mockTables.get(company)!.nextKey(),
};
