/*
 * Supplies the parts from which the lists of electronic documents are put together: linked
 * records, view and PDF actions, the archive switch, the status inquiry, and the rows' layout and
 * colour. Most take field names, rights and texts and return definitions that run later, with the
 * row and list at hand; no state is kept between calls. A list has to give `opens` the key field
 * that its `invoiceBehind` or `noteBehind` record links by, since the action checks that field and
 * then opens the list's record.
 */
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
import { cameBack } from './resend';

/** What the boxes of electronic documents have in common. */

const { TEXTSUCCESS: GREEN, TEXTDARK: DARK, TEXTORANGE: ORANGE } = colors;

/** The commercial document behind a row, only to be looked at. */
const readOnly = (record: RecordForm, key: string, view: string): RecordForm => ({
  ...linkedRecordForm(record, key),
  rights: { view },
});
export const invoiceBehind = (view: string) => readOnly(recordForms.invoice, '_key_scf_fatura', view);
export const noteBehind = (view: string) => readOnly(recordForms.dispatchNote, '_key_scf_irsaliye', view);

/**
 * `missing` is said of a document that came in and hasn't become one of the company's own yet, and where else among the row's
 * reports it can be read.
 */
export const opens = (
  key: keyof AnyElectronicDocumentRow,
  right: Right,
  missing: string,
  report?: ListAction,
): ListAction<AnyElectronicDocumentRow> => ({
  key: 'incele',
  text: 'Görüntüle',
  right,
  rowState: 'listed',
  run(row, list) {
    if (hasKey(row[key])) return list.openRecord('View', row);
    // Gives undefined without a `report`, false if the user lacks its right, and the menu path
    // otherwise. In the first two cases `hint` is falsy and `filter(Boolean)` drops it, so no
    // blank line follows the warning.
    const place = report &&
      list.hasRight(report.right) && [translate._('Raporlar'), translate._(report.text)];
    const hint = place && translate._('“%s” ile okuyabilirsiniz.', { r: [place.join(' > ')] });
    void showWarningDialog([translate._(missing), hint].filter(Boolean).join('\n'));
  },
});

export const ARCHIVED: ListOption = {
  key: 'arsivdekiler',
  title: 'Arşivdekiler de Gösterilsin',
  control: 'switch',
  initialValue: false,
  // Switched on, the option adds no condition, so archived rows appear beside the others. Switched
  // off, it asks only for rows with '-' in `arsivlendi`.
  requestPart: on => (on ? {} : { filters: [['arsivlendi', '=', '-']] }),
};
export const archivedFor = (right: string): ListOption => ({
  ...ARCHIVED,
  isLocked: list => !list.hasRight(right),
});

/** The integrator knows nothing of what others have sent. */
export const inquiry =
  (integrator: keyof AnyElectronicDocumentRow, number: keyof AnyElectronicDocumentRow, missing: string) =>
  (row: AnyElectronicDocumentRow, app: AppServices): Params | undefined => {
    if (hasKey(row[integrator])) return { keys: [row._key], extraInfo: row[number] };
    void app.askUser('Uyarı!', missing, ['Tamam'], 'Error');
    return undefined;
  };

const picture = <R extends Row>(
  text: string,
  right: Right,
  missing: string,
  of: (row: R) => DocumentPdf,
): ListAction<R> => ({
  key: 'fatura',
  text,
  right,
  rowState: 'listed',
  async run(row, list) {
    // The list's own fiscal period counts here, so both the fetch and the error message go through
    // services made for it and not through the plain `appServices`.
    const app = servicesForPeriod(appServices, list.fiscalPeriod);
    if (!(await fetchAndShowPdf(of(row), row, app))) app.showMessage(missing, 'Error');
  },
});

const INVOICE = 'efa_fatura_goruntule';

/**
 * `name` also picks the `type` that is sent: 'E-Fatura' gives efatura, 'E-Arşiv' gives earsiv. Its
 * type allows just these two, so a misspelt name can't fall into the second branch unnoticed.
 */
export const invoicePicture = (
  name: 'E-Fatura' | 'E-Arşiv',
  right: string,
  mailTemplateReport: string,
): ListAction<EInvoiceRow | EArchiveInvoiceRow> => ({
  ...picture(`${name} Görüntüle`, right, 'E-Fatura/E-Arşiv/E-Müstahsil Faturası Bulunamadı!', row => ({
    method: INVOICE,
    params: { faturano: row.faturano, type: name === 'E-Fatura' ? 'efatura' : 'earsiv', format_type: 'pdf' },
    number: row.faturano,
    name,
    subject: 'scf02387',
    mailTemplateReport,
  })),
  reportCode: INVOICE,
});

export const notePicture = (text: string, right: string): ListAction<EDispatchNoteRow> =>
  picture(text, right, 'E-İrsaliye Bulunamadı!', row => ({
    method: 'efa_irsaliye_goruntule',
    params: { irsaliyeno: row.irsaliyeno, type: 'eirsaliye', format_type: 'pdf' },
    number: row.irsaliyeno,
    name: 'E-İrsaliye',
    subject: 'scf03461',
    mailTemplateReport: 'Efa3000',
  }));

/**
 * The first match wins, so refusals must stay on top: 'kabul edilmedi' contains `kabul` too, but
 * `edilmedi` catches it first. `\b` ties `red` to the start of a word, so that 'kredi' doesn't
 * match. The patterns are written for text that has passed through `normalizeForSearch`.
 */
const STATES: [state: RegExp, ground: string][] = [
  [/\bred|\biptal|edilmedi|hata/, '#FFE4E4'],
  [/\bkabul/, '#DDF1E2'],
  [/\bbekl/, '#FFF2D1'],
];

/** What was rejected or came back, what was accepted and what waits is told apart at a glance, by the server's words. */
export function stateGround(row: AnyElectronicDocumentRow): string | undefined {
  // Comes before the words are read, so a document that came back gets the colour of a refusal
  // whatever `durum_txt` says. Taking entry 0 ties this line to the order of `STATES`.
  if (cameBack(row)) return STATES[0]![1];
  const said = normalizeForSearch(String(row.durum_txt ?? ''));
  return STATES.find(([state]) => state.test(said))?.[1];
}

/** Number, state and what became of it, for documents that went out. */
export const sentRow = <
  N extends 'faturano' | 'irsaliyeno',
  L extends 'postakutusu' | 'entegrator_txt' | 'eposta' = 'postakutusu',
>(
  number: N,
  last: L = 'postakutusu' as L,
) => ({
  nameField: number,
  design: rowDesign(
    [`${number} ${ORANGE} 14 left 3`, `tarih ${GREEN} 12 right 2`],
    [`cariunvan ${DARK} 14 left 3`, `durum_txt ${DARK} 12 bold right 2`],
    [`surecack ${DARK} 12 left 1`],
    [`${last} ${DARK} 10 left 3`, `nettutar+dovizturu ${DARK} 14 bold right 2 para`],
  ),
  backgroundColor: stateGround,
});
