/*
 * Sets up a single list without tabs for incoming invoices. Accepting and rejecting are no menu
 * entries of their own: one entry asks the user and then runs `acceptAction` or `rejectAction`,
 * which share their server method. The two rights are looked at twice, first to decide whether the
 * row menu has that entry, then to decide which answers it offers. The PDF action serves both as
 * the list's report and as a part of the view action.
 */
import { colors } from '@/core/colors';
import type { AnyElectronicDocumentRow, EInvoiceRow } from '@/core/records/edocuments';
import { translate } from '@/core/translate';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import type { ListAction } from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';
import { askUser } from '@/ui/dialogs/dialogs';
import { acceptParams, acceptQuestion, rejectParams } from './answerParams';
import { creditHeader } from './creditHeader';
import { eDocumentAction } from './eDocumentAction';
import {
  archivedOptionFor,
  invoicePdfAction,
  linkedInvoiceForm,
  stateBackground,
  viewLinkedAction,
} from './listParts';
import { archiveInvoiceAction } from './sentEInvoiceList';

/**
 * The list of sent e-invoices reads the same method. The filter on `turu` keeps them apart: 1, 4
 * and 7 here, 2, 3, 5, 6 and 10 there.
 */
const METHOD = 'efa_efatura_listele';
const VIEW_RIGHT = 'efa.efa1000.01';
/**
 * Neither `acceptAction` nor `rejectAction` has a `right` of its own, so `answerAction` and
 * `rowMenu` must check these two before offering them.
 */
const [ACCEPT_RIGHT, REJECT_RIGHT] = ['efa.efa1010.11', 'efa.efa1010.12'];

/** Returns the invoice's number as the server wants it beside an answer. */
const numberParam = (row: AnyElectronicDocumentRow) => ({ extraInfo: row.faturano });
const commonToAnswers = {
  method: 'efa_efatura_redkabul',
  numberField: 'faturano' as const,
  mustBeIn: { method: METHOD, filters: [] },
};
const acceptAction = eDocumentAction<EInvoiceRow>({
  ...commonToAnswers,
  key: 'kabul',
  text: 'Kabul Et',
  question: acceptQuestion,
  createParams: acceptParams(numberParam),
  successText: 'kodlu e-fatura kabul edildi',
});
/**
 * Passes `numberParam` as accepting does, so both answers are given the same source for
 * `extraInfo`.
 */
const rejectAction = eDocumentAction<EInvoiceRow>({
  ...commonToAnswers,
  key: 'reddet',
  text: 'Reddet',
  createParams: rejectParams('faturano', numberParam),
  successText: 'kodlu e-fatura reddedildi..',
});

/** Asks whether to accept or reject the invoice. Offers only what the user has a right to. */
const answerAction: ListAction<EInvoiceRow> = {
  key: 'kabulred',
  text: 'Kabul/Ret',
  async run(row, list) {
    // The texts are also the values compared below, so a changed label must be changed in both
    // places. A user with only the right to reject gets "Reddet" and "Vazgeç".
    const choices = [
      ...(list.hasRight(ACCEPT_RIGHT) ? ['Kabul Et'] : []),
      ...(list.hasRight(REJECT_RIGHT) ? ['Reddet'] : []),
      'Vazgeç',
    ];
    // `filter(Boolean)` drops empty parts, so a row without a number or description leaves no
    // blank line in the question.
    const text = [row.faturano, list.describeRow(row), translate._('web00006')].filter(Boolean).join('\n');
    const chosen = await askUser({ type: 'Warning', title: 'Uyarı!', text, choices });
    // Any result other than the two compared here ends the run without an answer being sent.
    if (chosen === 'Kabul Et') await acceptAction.run(row, list);
    if (chosen === 'Reddet') await rejectAction.run(row, list);
  },
};

/** Marks an invoice as cancelled. Fails for one that has been entered as the company's own. */
const markCancelledAction = eDocumentAction<EInvoiceRow>({
  key: 'iptaledildi',
  text: 'İptal Edildi Olarak İşaretle',
  right: 'efa.efa1010.15',
  numberField: 'faturano',
  question: 'efa0188',
  method: 'efa_iptal_et',
  createParams: row => ({ efaturakeys: [row._key] }),
  successText: 'numaralı fatura iptal edilmiştir.',
  // Returning undefined reports no failure, and a text reports one. Only the exact value "F"
  // counts, so a row with an empty state passes.
  findFailure(row, app) {
    if (row.faturalamadurumu !== 'F') return undefined;
    // `void` leaves the promise unawaited: the failure text is returned at once, while the message
    // may still be open.
    void app.askUser('Uyarı!', 'efa00010', ['Tamam'], 'Error');
    return 'kodlu e-fatura iptal edilemedi.';
  },
});

/**
 * Must stay above `viewAction`, which takes it as an argument while the module loads.
 */
const pdfAction = invoicePdfAction('E-Fatura', 'efa.efa1000.08', 'efa1009');
const viewAction = viewLinkedAction('_key_scf_fatura', VIEW_RIGHT, 'efa0187', pdfAction);

/** E-invoices from suppliers: users view, accept, reject and archive them. */
export const ReceivedEInvoiceList = defineList<EInvoiceRow>({
  code: 'Efa1010',
  title: 'E-Fatura Gelen Kutusu',
  method: METHOD,
  fieldListCode: 'efa1009',
  filterStorageName: 'Efa1009',
  storageName: 'Efa1010Cevap',
  rights: { list: 'efa.efa1000.00', view: VIEW_RIGHT },
  baseRequest: { filters: [['turu', 'IN', '1, 4, 7']] },
  options: [archivedOptionFor('efa.efa1010.16')],
  searchFields: ['faturano'],
  row: {
    nameField: 'faturano',
    design: rowDesign(
      [`"Fatura No:"+faturano ${colors.TEXTORANGE} 12 left 1`, 'durum_txt black 12 right 1'],
      [
        'cariunvan black 14 left 2',
        '"Türü:"+turu_txt black 12 center 1',
        'earsivgonderimsekli_txt black 12 right 1',
      ],
      [
        'efaturasenaryosu_txt black 12 left 1',
        'surecack black 12 right 1',
        `tarih ${colors.TEXTSUCCESS} 11 right 1`,
      ],
      [
        'entegrator_txt black 12 left 2',
        'ilgilikullanicilar black 10 center 2',
        'nettutar+dovizturu black 10 bold right 1 para',
      ],
    ),
    backgroundColor: stateBackground,
  },
  record: linkedInvoiceForm(VIEW_RIGHT),
  tapAction: viewAction,
  // A function, because the entries depend on the user's rights. Either right is enough for
  // `answerAction`; with neither, the entry is left out.
  rowMenu: (_, list) => [
    viewAction,
    ...(list.hasRight(ACCEPT_RIGHT) || list.hasRight(REJECT_RIGHT) ? [answerAction] : []),
    archiveInvoiceAction('efa.efa1010.09'),
    markCancelledAction,
    designAction,
  ],
  reports: [pdfAction],
  addMenu: [],
  headers: [creditHeader('e-fatura')],
});
