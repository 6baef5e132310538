import { isYes } from '@/core/flags';
import type { DispatchNoteRow, InvoiceRow } from '@/core/records/documents';
import { type AppServices, appServices, servicesForPeriod } from '@/framework/appServices';
import type { ListAction, ListContext } from '@/framework/list/types';
import { type DocumentPdf, fetchAndShowPdf } from '@/framework/records/documentPdf';
import { recordReportAction } from '@/framework/records/menuActions';

/** An invoice in a list, or one of its lines. */
type PrintableInvoice = Pick<InvoiceRow, 'belgeno2' | 'turu' | 'efaturasenaryosu_txt'>;
type UserSettingsSource = Pick<AppServices, 'userSettings'>;

/** Code of the report that prints an invoice. */
const INVOICE_REPORT = 'scf2201c';

const startsWith = (text: string | undefined, start: string): boolean => String(text ?? '').startsWith(start);

/**
 * Kinds of electronic invoices: how the list names them, the parameter that says whether their official PDF is printed,
 * and the server's name.
 */
const E_INVOICES = [
  ['E Fatura', 'scf.fatura.efaturaxsltyazdirma', 'efatura'],
  ['E Arşiv', 'scf.fatura.earsivxsltyazdirma', 'earsiv'],
  ['E Müstahsil', 'scf.fatura.emustahsilxsltyazdirma', 'emustahsil'],
] as const;
/** Kinds (`turu`) of invoices that have an official PDF. */
const PRINTABLE_INVOICE_KINDS = ['1', '2', '3', '5', '6', '10', '15'];
const PRINTABLE_NOTE_KINDS = ['2', '3', '5', '6', '13'];

/**
 * Returns how to fetch the official PDF of an electronic invoice. Undefined if it isn't electronic, or if the company
 * prints its own report instead.
 */
function electronicInvoicePdf(
  row: PrintableInvoice,
  { userSettings }: UserSettingsSource,
): DocumentPdf | undefined {
  const found = E_INVOICES.find(([word]) => startsWith(row.efaturasenaryosu_txt, word));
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

/**
 * Returns how to fetch the official PDF of an electronic dispatch note. Undefined if it isn't electronic, or if the
 * company prints its own report instead.
 */
function electronicNotePdf(
  row: DispatchNoteRow,
  { userSettings }: UserSettingsSource,
): DocumentPdf | undefined {
  if (!isYes(userSettings().parameter('scf.irsaliye.eirsaliyexsltyazdirma'))) return undefined;
  if (
    !startsWith(row.eirsaliyesenaryosu_txt, 'E İrsaliye') ||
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

/**
 * Opens an electronic invoice's official PDF, or tells the user that there is none. For other invoices, and if the
 * company prints its own report, opens the page of that. Prints nothing itself. `keyField`: the field of the row with
 * the invoice's key.
 */
async function printInvoice(row: PrintableInvoice, list: ListContext, keyField: string): Promise<void> {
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

/**
 * Returns the menu entry that shows an invoice as it is printed: its official PDF or its report. `keyField`: the field
 * of the list's rows with the invoice's key.
 */
export const printInvoiceAction = (keyField = '_key'): ListAction<PrintableInvoice> => ({
  key: 'fatura',
  text: 'Fatura',
  right: 'scf.scf2220.01',
  reportCode: INVOICE_REPORT,
  run: (row, list) => printInvoice(row, list, keyField),
});

/**
 * Opens an electronic dispatch note's official PDF. If there is none, tells the user so and opens the page of the
 * company's own report, as for all other dispatch notes. Prints nothing itself.
 */
export async function printDispatchNote(row: DispatchNoteRow, list: ListContext): Promise<void> {
  const app = servicesForPeriod(appServices, list.fiscalPeriod);
  const electronicPdf = electronicNotePdf(row, app);
  if (electronicPdf && (await fetchAndShowPdf(electronicPdf, row, app))) return;
  if (electronicPdf || (row.eirsaliyesenaryosu_txt ?? '-') !== '-') app.showMessage('scf03105', 'Error');
  recordReportAction('scf2201a', 'İrsaliye', true).run(row, list);
}
