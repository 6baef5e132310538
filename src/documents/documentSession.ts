import { data } from '@/core/data';
import { methods } from '@/core/methods';
import type { AnyDocumentHeader } from '@/core/records/documents';
import { callWithRetry } from '@/framework/session/editContext';
import { EditingSession, type Row } from '@/framework/session/editingSession';
import type { SessionProtocol } from '@/framework/session/sessionProtocol';
import type { DocumentContext, DocumentSession } from './documentContext';

/** How the server names the calls and fields of a document's editing session. */
export const documentSession: SessionProtocol = {
  sessionKeyField: 'tsifm_key',
  openKeyField: 'key',
  linesField: 'm_kalemler',
  footersField: 'm_altlar',
  footerFields: [
    'kalemturu',
    'turu',
    '_key_kalemturu',
    '_key_sis_doviz',
    'dovizkuru',
    'oran',
    'kdv',
    'aciklama',
  ],
  saveAction: 'tsifm_save',
  discardAction: 'tsifm_forget',
  openMethod: methods.tsifmGetir,
  endMethod: methods.tsifmIslem,
  changeHeaderMethod: methods.tsifmDegistir,
  lineActionMethod: methods.tsifmKalemIslem,
  changeLineMethod: methods.tsifmKalemDegistir,
  changeLineDetailMethod: methods.tsifmKalemDetayIslem,
  addLinesMethod: methods.tsifmKalemEkle,
  scanMethod: methods.tsifmBarkodIslem,
  footerActionMethod: methods.tsifmAltIslem,
  changeFooterMethod: methods.tsifmAltDegistir,
  methodsWithCompany: [methods.tsifmGetir],
  lineIdentityFields: [
    '_key_kalemturu',
    '_key_scf_stokkart',
    '_key_scf_siparis_kalemi',
    '_key_scf_irsaliye_kalemi',
  ],
  bulkCodeType: 'multi_barcode',
  // Returns the codes without the group separators that QR codes can contain: the server doesn't expect them.
  formatCodes: rows =>
    rows.map(row => (typeof row.no === 'string' ? { ...row, no: row.no.replaceAll('\u001d', '') } : row)),
  extraScanFields: () => ({ stokBilgiGosterme: data.isStokBilgiGöstermeModu || '' }),
};

/**
 * Returns the present value of a header field that is only known by its name. Undefined before the document is open.
 */
export const headerValue = ({ document }: DocumentSession, field: string): any =>
  (document as Row | undefined)?.[field];

/** Names a stored document: its type, its kind (`turu`) and its key. */
interface DocumentReference {
  type: string;
  turu: unknown;
  key: unknown;
}

/**
 * Reads a stored document with its lines from the server, beside the open one. Without an answer tries again, then asks
 * the user whether to go on: undefined if he gives up. False if the server refuses, which isn't shown.
 */
export async function fetchStoredDocument(
  context: DocumentContext,
  { type, turu, key }: DocumentReference,
): Promise<AnyDocumentHeader | false | undefined> {
  const temporarySession: DocumentSession = new EditingSession(documentSession, context.app.callServer);
  const opened = await callWithRetry(context, () =>
    temporarySession.open({ key, sifType: type, sifTur: String(turu) }),
  );
  void temporarySession.endWithoutSaving();
  return opened.state === 'done'
    ? (temporarySession.document ?? false)
    : opened.state === 'refused'
      ? false
      : undefined;
}
