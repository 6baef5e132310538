import { hasKey } from '@/core/keys';
import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import type { Row } from '@/framework/list/types';
import { waitWithProgress } from '@/ui/dialogs/waitWithProgress';
import { printouts } from '@/ui/files/printouts';

/** The legal picture of an electronic document: what its receiver sees. */
export interface DocumentPdf {
  method: string;
  params: Row;
  number: string;
  name: string;
  /** Of a mail with it. */
  subject: string;
  /** Chooses among the mail templates. */
  mailTemplateReport: string;
}

/** Not every row brings the account's address; some know the account by its code only. */
async function fetchMailAddress(row: Row, app: AppServices): Promise<string> {
  if (row.__carieposta !== undefined) return row.__carieposta;
  const { _key_scf_carikart: key, carikartkodu } = row;
  if (!hasKey(key) && !carikartkodu) return '';
  const filters = [{ field: 'carikartkodu', operator: '=', value: carikartkodu }];
  const found = hasKey(key)
    ? await app.callServer('scf_carikart_getir', { key })
    : await app.callServer('scf_carikart_listele', { filters, sorts: [], params: {}, limit: 1, offset: 0 });
  const accounts = found.state === 'done' ? [found.reply.result].flat() : [];
  // A letter for somebody else is worse than an empty address.
  const account = accounts.find(one => hasKey(key) || one?.carikartkodu === carikartkodu);
  return account?.eposta ?? '';
}

async function fetchPdf({ method, params }: DocumentPdf, row: Row, app: AppServices) {
  const outcome = await app.callServer(method, { params });
  const pdf = outcome.state === 'done' && outcome.reply.result;
  return pdf ? { pdf, to: await fetchMailAddress(row, app) } : {};
}

/** False: there is no picture to be had. */
export async function fetchAndShowPdf(document: DocumentPdf, row: Row, app: AppServices): Promise<boolean> {
  const { number, name, subject, mailTemplateReport: reportCode } = document;
  const found = await waitWithProgress(
    `${translate._(name)} ${translate._('Yükleniyor')}`,
    fetchPdf(document, row, app),
  );
  // The user didn't want to wait for it.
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
