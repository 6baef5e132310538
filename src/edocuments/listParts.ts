import { colors } from '@/core/colors';
import { hasKey } from '@/core/keys';
import type {
  AnyElectronicDocumentRow,
  EArchiveInvoiceRow,
  EDispatchNoteRow,
  EInvoiceRow,
} from '@/core/records/edocuments';
import { normalizeForSearch } from '@/core/text';
import { translate } from '@/core/translate';
import { type AppServices, appServices, servicesForPeriod } from '@/framework/appServices';
import type { ListAction, ListOption, Params, RecordForm, Right, Row } from '@/framework/list/types';
import { type DocumentPdf, fetchAndShowPdf } from '@/framework/records/documentPdf';
import { linkedRecordForm, recordForms } from '@/framework/records/recordForms';
import { rowDesign } from '@/framework/rows/rowDesign';
import { showWarningDialog } from '@/ui/dialogs/dialogs';
import { hasDeliveryFailed } from './resendParams';

/** What the boxes of electronic documents have in common. */

const { TEXTSUCCESS: GREEN, TEXTDARK: DARK, TEXTORANGE: ORANGE } = colors;

/** The commercial document behind a row, only to be looked at. */
const linkedForm = (record: RecordForm, keyField: string, viewRight: string): RecordForm => ({
  ...linkedRecordForm(record, keyField),
  rights: { view: viewRight },
});
export const linkedInvoiceForm = (viewRight: string) =>
  linkedForm(recordForms.invoice, '_key_scf_fatura', viewRight);
export const linkedDispatchNoteForm = (viewRight: string) =>
  linkedForm(recordForms.dispatchNote, '_key_scf_irsaliye', viewRight);

/**
 * `missing` is said of a document that came in and hasn't become one of the company's own yet, and where else among the row's
 * reports it can be read.
 */
export const viewLinkedAction = (
  keyField: keyof AnyElectronicDocumentRow,
  right: Right,
  missingText: string,
  pdfAction?: ListAction,
): ListAction<AnyElectronicDocumentRow> => ({
  key: 'incele',
  text: 'Görüntüle',
  right,
  rowState: 'listed',
  run(row, list) {
    if (hasKey(row[keyField])) return list.openRecord('View', row);
    const menuPath = pdfAction &&
      list.hasRight(pdfAction.right) && [translate._('Raporlar'), translate._(pdfAction.text)];
    const hint = menuPath && translate._('“%s” ile okuyabilirsiniz.', { r: [menuPath.join(' > ')] });
    void showWarningDialog([translate._(missingText), hint].filter(Boolean).join('\n'));
  },
});

export const archivedOption: ListOption = {
  key: 'arsivdekiler',
  title: 'Arşivdekiler de Gösterilsin',
  control: 'switch',
  initialValue: false,
  requestPart: on => (on ? {} : { filters: [['arsivlendi', '=', '-']] }),
};
export const archivedOptionFor = (right: string): ListOption => ({
  ...archivedOption,
  isLocked: list => !list.hasRight(right),
});

/** The integrator knows nothing of what others have sent. */
export const inquiryParams =
  (
    integratorKeyField: keyof AnyElectronicDocumentRow,
    numberField: keyof AnyElectronicDocumentRow,
    notSentText: string,
  ) =>
  (row: AnyElectronicDocumentRow, app: AppServices): Params | undefined => {
    if (hasKey(row[integratorKeyField])) return { keys: [row._key], extraInfo: row[numberField] };
    void app.askUser('Uyarı!', notSentText, ['Tamam'], 'Error');
    return undefined;
  };

const pdfAction = <R extends Row>(
  text: string,
  right: Right,
  missingText: string,
  describePdf: (row: R) => DocumentPdf,
): ListAction<R> => ({
  key: 'fatura',
  text,
  right,
  rowState: 'listed',
  async run(row, list) {
    const app = servicesForPeriod(appServices, list.fiscalPeriod);
    if (!(await fetchAndShowPdf(describePdf(row), row, app))) app.showMessage(missingText, 'Error');
  },
});

const INVOICE_PDF_METHOD = 'efa_fatura_goruntule';

export const invoicePdfAction = (
  name: 'E-Fatura' | 'E-Arşiv',
  right: string,
  mailTemplateReport: string,
): ListAction<EInvoiceRow | EArchiveInvoiceRow> => ({
  ...pdfAction(`${name} Görüntüle`, right, 'E-Fatura/E-Arşiv/E-Müstahsil Faturası Bulunamadı!', row => ({
    method: INVOICE_PDF_METHOD,
    params: { faturano: row.faturano, type: name === 'E-Fatura' ? 'efatura' : 'earsiv', format_type: 'pdf' },
    number: row.faturano,
    name,
    subject: 'scf02387',
    mailTemplateReport,
  })),
  reportCode: INVOICE_PDF_METHOD,
});

export const dispatchNotePdfAction = (text: string, right: string): ListAction<EDispatchNoteRow> =>
  pdfAction(text, right, 'E-İrsaliye Bulunamadı!', row => ({
    method: 'efa_irsaliye_goruntule',
    params: { irsaliyeno: row.irsaliyeno, type: 'eirsaliye', format_type: 'pdf' },
    number: row.irsaliyeno,
    name: 'E-İrsaliye',
    subject: 'scf03461',
    mailTemplateReport: 'Efa3000',
  }));

const BACKGROUND_BY_STATE: [state: RegExp, ground: string][] = [
  [/\bred|\biptal|edilmedi|hata/, '#FFE4E4'],
  [/\bkabul/, '#DDF1E2'],
  [/\bbekl/, '#FFF2D1'],
];

/** What was rejected or came back, what was accepted and what waits is told apart at a glance, by the server's words. */
export function stateBackground(row: AnyElectronicDocumentRow): string | undefined {
  if (hasDeliveryFailed(row)) return BACKGROUND_BY_STATE[0]![1];
  const stateText = normalizeForSearch(String(row.durum_txt ?? ''));
  return BACKGROUND_BY_STATE.find(([state]) => state.test(stateText))?.[1];
}

/** Number, state and what became of it, for documents that went out. */
export const eDocumentRow = <
  N extends 'faturano' | 'irsaliyeno',
  L extends 'postakutusu' | 'entegrator_txt' | 'eposta' = 'postakutusu',
>(
  numberField: N,
  lastField: L = 'postakutusu' as L,
) => ({
  nameField: numberField,
  design: rowDesign(
    [`${numberField} ${ORANGE} 14 left 3`, `tarih ${GREEN} 12 right 2`],
    [`cariunvan ${DARK} 14 left 3`, `durum_txt ${DARK} 12 bold right 2`],
    [`surecack ${DARK} 12 left 1`],
    [`${lastField} ${DARK} 10 left 3`, `nettutar+dovizturu ${DARK} 14 bold right 2 para`],
  ),
  backgroundColor: stateBackground,
});
