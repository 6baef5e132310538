import type { Row } from '@/core/keys';

/** The server's names for one kind of editing session (documents, service forms): its methods, actions and fields. */
export interface SessionProtocol {
  /** Argument that names the session in every call after opening. */
  sessionKeyField: string;
  /** Argument of `openMethod` that names the record to open. */
  openKeyField: string;
  /** Field of the record that holds its lines, such as "m_kalemler". */
  linesField: string;
  /** Field that holds the items below the lines, such as discounts and costs. */
  footersField?: string;
  /** Fields of such an item that a user can enter. */
  footerFields?: readonly string[];
  /** Value of `islem_tipi` with which `endMethod` saves the record. */
  saveAction: string;
  /** Value of `islem_tipi` with which `endMethod` ends the session without saving. */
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
  /** Methods that are sent with company and fiscal period. The others go without: the session knows them. */
  methodsWithCompany: readonly string[];
  /** Methods that take the session's key as text. */
  methodsWithTextKey?: readonly string[];
  /** Fields that, with its `_key`, tell a line from others even after lines have moved. */
  lineIdentityFields: readonly string[];
  /** The type of code that the server takes many of in one call. */
  bulkCodeType: string;
  /** Converts scanned codes to what `scanMethod` expects. */
  formatCodes?: (rows: Row[]) => Row[];
  /** Returns further arguments of `scanMethod`. */
  extraScanFields?: () => Row;
  /** The answer to `addLinesMethod` doesn't contain the record, so it is read again. */
  addLinesAnswersNothing?: true;
}
