import type { Row } from '@/core/keys';

/** One kind of editing session: what its calls and lists are named. */
export interface SessionNames {
  /** Field by which a call names the session, and the one that the opening call uses. */
  key: string;
  openKey: string;
  lines: string;
  footers?: string;
  save: string;
  forget: string;
  open: string;
  end: string;
  change: string;
  line: string;
  lineChange: string;
  lineDetail: string;
  addLines: string;
  scan: string;
  footer?: string;
  footerChange?: string;
  /** Calls that name company and period. The others go without: the session knows them. */
  named: readonly string[];
  /** Calls that name the session by a text. */
  texts?: readonly string[];
  /** What names a line beside its key, so that it is found again wherever it has moved. */
  marks: readonly string[];
  /** The kind of code of which the server takes many at once. */
  batch: string;
  /** Codes in the form that the server wants, and what else goes with them. */
  codes?: (rows: Row[]) => Row[];
  scanFields?: () => Row;
  /** Added cards are answered with a bare yes. */
  addsUnseen?: true;
}
