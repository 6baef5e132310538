/*
 * Defines the inbox list of e-invoices together with what can be done to a row: view it, answer
 * it, archive it or mark it as cancelled. The row menu holds one entry for answering, which asks
 * the user and then runs either the accepting or the rejecting operation. Both of these share
 * their server method and are run from that question, not from the menu.
 */
import { colors } from '@/core/colors';
import type { AnyElectronicDocumentRow, EInvoiceRow } from '@/core/records/edocuments';
import { translate } from '@/core/translate';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import type { ListAction } from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';
import { askUser } from '@/ui/dialogs/dialogs';
import { accept, reject, sureToAccept } from './answers';
import { archivedFor, invoiceBehind, invoicePicture, opens, stateGround } from './boxes';
import { creditFor } from './credit';
import { archiveInvoice } from './Efa1030';
import { operation } from './operations';

const METHOD = 'efa_efatura_listele';
const VIEW = 'efa.efa1000.01';
const [ACCEPT, REJECT] = ['efa.efa1010.11', 'efa.efa1010.12'];

const numbered = (row: AnyElectronicDocumentRow) => ({ extraInfo: row.faturano });
/**
 * Accepting and rejecting spread this, so the method alone doesn't tell them apart.
 */
const answer = {
  method: 'efa_efatura_redkabul',
  number: 'faturano' as const,
  place: { method: METHOD, filters: [] },
};
/**
 * Has no `right` of its own, unlike `cancelMark`: `answering` offers this choice only to a user
 * who has the right.
 */
const accepting = operation<EInvoiceRow>({
  ...answer,
  key: 'kabul',
  text: 'Kabul Et',
  ask: sureToAccept,
  params: accept(numbered),
  done: 'kodlu e-fatura kabul edildi',
});
const rejecting = operation<EInvoiceRow>({
  ...answer,
  key: 'reddet',
  text: 'Reddet',
  params: reject('faturano', numbered),
  done: 'kodlu e-fatura reddedildi..',
});

const answering: ListAction<EInvoiceRow> = {
  key: 'kabulred',
  text: 'Kabul/Ret',
  async run(row, list) {
    // Each right adds its own choice: a user with only `REJECT` sees "Reddet" and "Vazgeç".
    const choices = [
      ...(list.hasRight(ACCEPT) ? ['Kabul Et'] : []),
      ...(list.hasRight(REJECT) ? ['Reddet'] : []),
      'Vazgeç',
    ];
    const text = [row.faturano, list.describeRow(row), translate._('web00006')].filter(Boolean).join('\n');
    const chosen = await askUser({ type: 'Warning', title: 'Uyarı!', text, choices });
    // The button texts serve as the result, so they must stay equal to those in `choices`.
    // "Vazgeç" matches neither line and nothing runs.
    if (chosen === 'Kabul Et') await accepting.run(row, list);
    if (chosen === 'Reddet') await rejecting.run(row, list);
  },
};

const cancelMark = operation<EInvoiceRow>({
  key: 'iptaledildi',
  text: 'İptal Edildi Olarak İşaretle',
  right: 'efa.efa1010.15',
  number: 'faturano',
  ask: 'efa0188',
  method: 'efa_iptal_et',
  // The keys go out as a list even for a single invoice: a row with key 7 sends [7].
  params: row => ({ efaturakeys: [row._key] }),
  done: 'numaralı fatura iptal edilmiştir.',
  // Undefined means no objection. For "F" the dialog is opened without waiting, because the
  // failure text has to be returned at once and not as a promise.
  fails(row, app) {
    if (row.faturalamadurumu !== 'F') return undefined;
    void app.askUser('Uyarı!', 'efa00010', ['Tamam'], 'Error');
    return 'kodlu e-fatura iptal edilemedi.';
  },
});

/**
 * Used twice: handed to `view` and listed under `reports`.
 */
const picture = invoicePicture('E-Fatura', 'efa.efa1000.08', 'efa1009');
const view = opens('_key_scf_fatura', VIEW, 'efa0187', picture);

/** E-invoices that came in. */
export const Efa1010 = defineList<EInvoiceRow>({
  code: 'Efa1010',
  title: 'E-Fatura Gelen Kutusu',
  method: METHOD,
  fieldListCode: 'efa1009',
  filterStorageName: 'Efa1009',
  storageName: 'Efa1010Cevap',
  rights: { list: 'efa.efa1000.00', view: VIEW },
  baseRequest: { filters: [['turu', 'IN', '1, 4, 7']] },
  options: [archivedFor('efa.efa1010.16')],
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
    backgroundColor: stateGround,
  },
  record: invoiceBehind(VIEW),
  tapAction: view,
  // One of the two rights is enough for the entry, so its question has at least one answer besides
  // "Vazgeç".
  rowMenu: (_, list) => [
    view,
    ...(list.hasRight(ACCEPT) || list.hasRight(REJECT) ? [answering] : []),
    archiveInvoice('efa.efa1010.09'),
    cancelMark,
    designAction,
  ],
  reports: [picture],
  addMenu: [],
  headers: [creditFor('e-fatura')],
});
