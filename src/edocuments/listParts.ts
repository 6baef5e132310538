import { colors } from '@/core/colors';
import { hasKey } from '@/core/keys';
import type {
  AnyElectronicDocumentRow,
  EArchiveInvoiceRow,
  EDispatchNoteRow,
  EInvoiceRow,
} from '@/core/records/edocuments';
import type { Right } from '@/core/rights';
import { normalizeForSearch } from '@/core/text';
import { translate } from '@/core/translate';
import { type AppServices, appServices, servicesForPeriod } from '@/framework/appServices';
import type { ListAction, ListOption, Params, RecordForm, Row } from '@/framework/list/types';
import { type DocumentPdf, fetchAndShowPdf } from '@/framework/records/documentPdf';
import { linkedRecordForm, recordForms } from '@/framework/records/recordForms';
import { rowDesign } from '@/framework/rows/rowDesign';
import { showWarningDialog } from '@/ui/dialogs/dialogs';
import { hasDeliveryFailed } from './resendParams';

const { TEXTSUCCESS: GREEN, TEXTDARK: DARK, TEXTORANGE: ORANGE } = colors;

/**
 * Returns the form of the company's own document that a row was made of or entered as. It can only be viewed, with this
 * right.
 */
const linkedForm = (record: RecordForm, keyField: string, viewRight: string): RecordForm => ({
  ...linkedRecordForm(record, keyField),
  rights: { view: viewRight },
});
export const linkedInvoiceForm = (viewRight: string) =>
  linkedForm(recordForms.invoice, '_key_scf_fatura', viewRight);
export const linkedDispatchNoteForm = (viewRight: string) =>
  linkedForm(recordForms.dispatchNote, '_key_scf_irsaliye', viewRight);

/**
 * Returns the menu entry that opens the company's own invoice or dispatch note, whose key is in `keyField`, read-only.
 * If the document came in and hasn't been entered yet, shows `missingText` in a dialog instead, and where to find
 * `pdfAction` if the user may use that.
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

/** Lets the user see archived documents, too. They are hidden at first. */
export const archivedOption: ListOption = {
  key: 'arsivdekiler',
  title: 'Arşivdekiler de Gösterilsin',
  control: 'switch',
  initialValue: false,
  requestPart: on => (on ? {} : { filters: [['arsivlendi', '=', '-']] }),
};
/** Returns the same option, locked for users without this right. */
export const archivedOptionFor = (right: string): ListOption => ({
  ...archivedOption,
  isLocked: list => !list.hasRight(right),
});

/**
 * Returns an action's `createParams` for asking the integrator what has become of a document. If that wasn't sent
 * through him (its `integratorKeyField` is empty), it shows `notSentText`.
 */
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

/**
 * Returns the menu entry that fetches a document's PDF and opens it in the viewer. Shows `missingText` if there is
 * none, or no answer.
 */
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

/**
 * Returns the menu entry that opens the PDF of an e-invoice or e-archive invoice as its receiver sees it, or tells the
 * user that there is none. Hidden from users without this `right`, and from those who may not see amounts.
 */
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

/**
 * Returns the menu entry that opens the PDF of an electronic dispatch note as its receiver sees it, or tells the user
 * that there is none. Users who may not see amounts have it, too, but not those without this `right`.
 */
export const dispatchNotePdfAction = (text: string, right: string): ListAction<EDispatchNoteRow> =>
  pdfAction(text, right, 'E-İrsaliye Bulunamadı!', row => ({
    method: 'efa_irsaliye_goruntule',
    params: { irsaliyeno: row.irsaliyeno, type: 'eirsaliye', format_type: 'pdf' },
    number: row.irsaliyeno,
    name: 'E-İrsaliye',
    subject: 'scf03461',
    mailTemplateReport: 'Efa3000',
  }));

/** Row colours by words of the state, without capitals and accents. */
const BACKGROUND_BY_STATE: [state: RegExp, ground: string][] = [
  [/\bred|\biptal|edilmedi|hata/, '#FFE4E4'],
  [/\bkabul/, '#DDF1E2'],
  [/\bbekl/, '#FFF2D1'],
];

/**
 * Returns the row's colour: red if it was rejected or its envelope came back, green if accepted, yellow if it waits.
 * Undefined for all others.
 */
export function stateBackground(row: AnyElectronicDocumentRow): string | undefined {
  if (hasDeliveryFailed(row)) return BACKGROUND_BY_STATE[0]![1];
  const stateText = normalizeForSearch(String(row.durum_txt ?? ''));
  return BACKGROUND_BY_STATE.find(([state]) => state.test(stateText))?.[1];
}

/** Returns how the rows of a list look: number, date, account, state, what became of it, `lastField` and amount. */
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
