import { isYes } from '@/core/flags';
import { type AppServices, appServices, servicesForPeriod } from '@/framework/appServices';
import type { ListAction, ListContext, Row } from '@/framework/list/types';
import { type DocumentPdf, fetchAndShowPdf } from '@/framework/records/documentPdf';
import { recordReportAction } from '@/framework/records/menuActions';

type UserSettingsSource = Pick<AppServices, 'userSettings'>;

const INVOICE_REPORT = 'scf2201c';

const startsWith = (row: Row, field: string, word: string) => String(row[field] ?? '').startsWith(word);

const E_INVOICES = [
  ['E Fatura', 'scf.fatura.efaturaxsltyazdirma', 'efatura'],
  ['E Arşiv', 'scf.fatura.earsivxsltyazdirma', 'earsiv'],
  ['E Müstahsil', 'scf.fatura.emustahsilxsltyazdirma', 'emustahsil'],
] as const;
const PRINTABLE_INVOICE_KINDS = ['1', '2', '3', '5', '6', '10', '15'];
const PRINTABLE_NOTE_KINDS = ['2', '3', '5', '6', '13'];

/** What the company prints in place of the invoice's report, if anything. */
function electronicInvoicePdf(row: Row, { userSettings }: UserSettingsSource): DocumentPdf | undefined {
  const found = E_INVOICES.find(([word]) => startsWith(row, 'efaturasenaryosu_txt', word));
  if (
    !found ||
    !PRINTABLE_INVOICE_KINDS.includes(String(row.turu)) ||
    !isYes(userSettings().parameter(found[1]))
  )
    return undefined;
  const params = { faturano: row.belgeno2, type: found[2], format_type: 'pdf' };
  return {
    method: 'efa_fatura_goruntule',
    params,
    number: row.belgeno2,
    name: 'E-Fatura',
    subject: 'scf02387',
    mailTemplateReport: 'scf2220',
  };
}

function electronicNotePdf(row: Row, { userSettings }: UserSettingsSource): DocumentPdf | undefined {
  if (!isYes(userSettings().parameter('scf.irsaliye.eirsaliyexsltyazdirma'))) return undefined;
  if (
    !startsWith(row, 'eirsaliyesenaryosu_txt', 'E İrsaliye') ||
    !PRINTABLE_NOTE_KINDS.includes(String(row.turu))
  )
    return undefined;
  const params = { irsaliyeno: row.belgeno2, type: 'eirsaliye', format_type: 'pdf' };
  return {
    method: 'efa_irsaliye_goruntule',
    params,
    number: row.belgeno2,
    name: 'E-İrsaliye',
    subject: 'scf03461',
    mailTemplateReport: 'scf2210',
  };
}

async function printInvoice(row: Row, list: ListContext, keyField: string): Promise<void> {
  const app = servicesForPeriod(appServices, list.fiscalPeriod);
  const electronicPdf = electronicInvoicePdf(row, app);
  if (electronicPdf) {
    if (!(await fetchAndShowPdf(electronicPdf, row, app)))
      app.showMessage('E-Fatura/E-Arşiv/E-Müstahsil Faturası Bulunamadı!', 'Error');
    return;
  }
  if ((row.efaturasenaryosu_txt ?? '-') !== '-') app.showMessage('scf02427', 'Warning');
  recordReportAction(INVOICE_REPORT, 'Fatura', true, { field: 'belgeno2', key: keyField }).run(row, list);
}

/** `key`: where the row keeps the invoice's key. */
export const printInvoiceAction = (keyField = '_key'): ListAction => ({
  key: 'fatura',
  text: 'Fatura',
  right: 'scf.scf2220.01',
  reportCode: INVOICE_REPORT,
  run: (row, list) => printInvoice(row, list, keyField),
});

/** Where the picture can't be had, the report is still better than nothing. */
export async function printDispatchNote(row: Row, list: ListContext): Promise<void> {
  const app = servicesForPeriod(appServices, list.fiscalPeriod);
  const electronicPdf = electronicNotePdf(row, app);
  if (electronicPdf && (await fetchAndShowPdf(electronicPdf, row, app))) return;
  if (electronicPdf || (row.eirsaliyesenaryosu_txt ?? '-') !== '-') app.showMessage('scf03105', 'Error');
  recordReportAction('scf2201a', 'İrsaliye', true).run(row, list);
}
