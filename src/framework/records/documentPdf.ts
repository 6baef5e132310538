import { hasKey } from '@/core/keys';
import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import type { Row } from '@/framework/list/types';
import { waitWithProgress } from '@/ui/dialogs/waitWithProgress';
import { printouts } from '@/ui/files/printouts';

/** How to fetch the PDF of an electronic document, as its receiver sees it, and how to name it. */
export interface DocumentPdf {
  method: string;
  params: Row;
  number: string;
  name: string;
  /** Subject of a mail with the PDF. */
  subject: string;
  /** Report whose mail templates are offered. */
  mailTemplateReport: string;
}

/**
 * Returns the mail address of the document's customer or supplier; asks the server only if the row doesn't have it. ""
 * if there is none, or after telling the user that there is no answer. Sends no mail.
 */
async function fetchMailAddress(row: Row, app: AppServices): Promise<string> {
  if (row.__carieposta !== undefined) return row.__carieposta;
  const { _key_scf_carikart: key, carikartkodu } = row;
  if (!hasKey(key) && !carikartkodu) return '';
  const filters = [{ field: 'carikartkodu', operator: '=', value: carikartkodu }];
  const found = hasKey(key)
    ? await app.callServer('scf_carikart_getir', { key })
    : await app.callServer('scf_carikart_listele', { filters, sorts: [], params: {}, limit: 1, offset: 0 });
  const accounts = found.state === 'done' ? [found.reply.result].flat() : [];
  // The account must match, as a mail to the wrong one is worse than an empty address.
  const account = accounts.find(one => hasKey(key) || one?.carikartkodu === carikartkodu);
  return account?.eposta ?? '';
}

/**
 * Fetches the PDF and the mail address; {} if the server has none, or after telling the user that it doesn't answer.
 */
async function fetchPdf({ method, params }: DocumentPdf, row: Row, app: AppServices) {
  const outcome = await app.callServer(method, { params });
  const pdf = outcome.state === 'done' && outcome.reply.result;
  return pdf ? { pdf, to: await fetchMailAddress(row, app) } : {};
}

/**
 * Fetches the PDF of a document and opens it in the viewer, from where the user can mail it, and doesn't wait until
 * that is closed. Returns false if there is none or no answer, for the caller to say so. True also if he didn't want to
 * wait: then nothing opens.
 */
export async function fetchAndShowPdf(document: DocumentPdf, row: Row, app: AppServices): Promise<boolean> {
  const { number, name, subject, mailTemplateReport: reportCode } = document;
  const found = await waitWithProgress(
    `${translate._(name)} ${translate._('Yükleniyor')}`,
    fetchPdf(document, row, app),
  );
  if (!found) return true;
  const { pdf, to } = found;
  if (!pdf) return false;
  app.showMessage(' Rapor getirildi.', 'Success');
  printouts.openViewer({
    content: String(pdf),
    kind: 'pdf',
    title: `${translate._(name)} ${number}`,
    mail: {
      to,
      subject: translate._(subject, { r: [number] }),
      attachmentName: number,
      reportCode,
      reportParameters: '',
    },
  });
  return true;
}
