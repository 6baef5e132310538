import type { Row } from '@/core/keys';

/** One kind of editing session: what its calls and lists are named. */
export interface SessionProtocol {
  /** Field by which a call names the session, and the one that the opening call uses. */
  sessionKeyField: string;
  openKeyField: string;
  linesField: string;
  footersField?: string;
  saveAction: string;
  discardAction: string;
  openMethod: string;
  endMethod: string;
  changeHeaderMethod: string;
  lineActionMethod: string;
  changeLineMethod: string;
  changeLineDetailMethod: string;
  addLinesMethod: string;
  scanMethod: string;
  footerActionMethod?: string;
  changeFooterMethod?: string;
  /** Calls that name company and period. The others go without: the session knows them. */
  methodsWithCompany: readonly string[];
  /** Calls that name the session by a text. */
  methodsWithTextKey?: readonly string[];
  /** What names a line beside its key, so that it is found again wherever it has moved. */
  lineIdentityFields: readonly string[];
  /** The kind of code of which the server takes many at once. */
  bulkCodeType: string;
  /** Codes in the form that the server wants, and what else goes with them. */
  formatCodes?: (rows: Row[]) => Row[];
  extraScanFields?: () => Row;
  /** Added cards are answered with a bare yes. */
  addLinesAnswersNothing?: true;
}
