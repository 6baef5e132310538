import type { AnyDocumentHeader } from '@/core/records/documents';
import { resultOf } from '@/core/webservice';
import { printQuickly } from '@/framework/form/quickPrint';
import type { Row } from '@/framework/session/editingSession';
import type { DocumentContext } from '../documentContext';

const E_INVOICES = ['0', '1', '4', '8', '9'];
const E_ARCHIVES = ['2', '3'];
const E_DISPATCHES = ['0', '1', '2', '3'];

/**
 * Returns the call that fetches the official PDF of an electronic invoice or dispatch note. Undefined if the document
 * isn't electronic.
 */
function electronicPdfCall(doc: Partial<AnyDocumentHeader>): [method: string, params: Row] | undefined {
  const invoice = String(doc.efaturasenaryosu ?? '');
  const type = E_INVOICES.includes(invoice) ? 'efatura' : E_ARCHIVES.includes(invoice) ? 'earsiv' : undefined;
  if (type) return ['efa_fatura_goruntule', { faturano: doc.belgeno2, type, format_type: 'pdf' }];
  if (!E_DISPATCHES.includes(String(doc.eirsaliyesenaryosu ?? ''))) return undefined;
  return ['efa_irsaliye_goruntule', { irsaliyeno: doc.belgeno2, type: 'eirsaliye', format_type: 'pdf' }];
}

/**
 * Opens the device's print dialog with the official PDF or the report of a stored document. Returns false if there is
 * nothing to print, or the user doesn't want to wait. True doesn't mean that he has printed.
 */
export async function printStoredDocument(
  { setup, app }: DocumentContext,
  key: unknown,
  doc: Partial<AnyDocumentHeader>,
): Promise<boolean> {
  const { report } = setup.kind;
  if (!report) return false;
  const view = electronicPdfCall(doc);
  return printQuickly(app, {
    reportCode: report.code,
    title: report.quickTitle,
    reportParams: { _key: key },
    fetchOtherPdf: view && (async () => resultOf(await app.callServer(view[0], { params: view[1] }))),
  });
}
