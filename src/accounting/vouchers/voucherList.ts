import { infoPanel } from '@/core/infoPanel';
import type { AccountingVoucherRow } from '@/core/records/accounting';
import { translate } from '@/core/translate';
import { defineList } from '@/framework/list/defineList';
import {
  copyAction,
  designAction,
  newRecordAction,
  removeAction,
  reportAction,
  slipParameter,
  standardRights,
  viewAction,
} from '@/framework/list/standardActions';
import type { ListAction } from '@/framework/list/types';
import { recordForms, voucherNames } from '@/framework/records/recordForms';
import { CANCELLED_TEXTS } from '@/framework/rows/listFields';
import { rowDesign } from '@/framework/rows/rowDesign';
import { askUser } from '@/ui/dialogs/dialogs';
import { addRights } from './voucherKinds';

/** Texts and values for cancelling a voucher, or for taking that back. */
interface CancelAction {
  title: string;
  question: string;
  /** The value that the voucher gets. One that has it already is refused with `refusal`. */
  iptal: 'X' | '-';
  refusal: string;
  /** Follows the voucher's number: "iptal edildi". */
  successText: string;
  /** Further values that are sent. */
  moreValues?: object;
}

/**
 * Returns a menu entry that cancels a voucher on the server, or takes that back. It asks the user, shows the outcome
 * and reads the list again. If the voucher is in that state already, it only tells him so. A cancelled voucher keeps
 * its number, but doesn't count.
 */
const createCancelAction = (
  key: string,
  text: string,
  { title, question, iptal, refusal, successText, moreValues }: CancelAction,
): ListAction<AccountingVoucherRow> => ({
  key,
  text,
  right: 'muh.muh1200.05',
  async run(row, list) {
    if (row.iptal === iptal) return infoPanel.updatePanel(refusal, 'Error');
    const questionWithNumber = translate._(question, { r: [String(row.fisno ?? '')], d: ['<b>', '</b>'] });
    const text = `${questionWithNumber}\n${list.describeRow(row)}`;
    const answer = await askUser({ type: 'Warning', title, text, choices: ['Evet', 'Hayır'] });
    const kart = { _key: row._key, iptal, ...moreValues };
    const successMessage = `${row.fisno}: ${translate._(successText)}`;
    if (answer === 'Evet')
      await list.sendRowChange(row, 'muh_muhasebefisi_guncelle', { kart }, { successText: successMessage });
  },
});

const cancelActions = [
  createCancelAction('iptalet', 'İptal Et', {
    title: 'Muhasebe Fişi İptal Edilecek!',
    question: 'muh00046',
    iptal: 'X',
    refusal: 'İptal edilmiş muhasebe fişi tekrar iptal edilemez!',
    successText: 'iptal edildi',
  }),
  createCancelAction('iptaligerial', 'İptali Geri Al', {
    title: 'Muhasebe Fişi İptali Geri Alınacak',
    question: 'muh00048',
    iptal: '-',
    refusal: 'İptal edilmemiş. Geri alma işlemi yapılamaz!',
    successText: 'iptali geri alındı',
    moreValues: { iptalislem: true },
  }),
];

/** Copies a voucher. If the user may not add vouchers of its kind, only tells him so. */
const copyVoucherAction: ListAction<AccountingVoucherRow> = {
  ...copyAction,
  run(row, list) {
    if (row.turu in voucherNames && !list.hasRight(addRights[row.turu]))
      infoPanel.updatePanel('Hata: Bu fişi kopyalama yetkiniz yoktur.', 'Error');
    else copyAction.run(row, list);
  },
};

export const VoucherList = defineList<AccountingVoucherRow>({
  code: 'Muh1200',
  title: 'Muhasebe Fişleri Listesi',
  method: 'muh_muhasebefisi_listele',
  rights: standardRights('muh.muh1200'),
  searchFields: ['fisno', 'belgeno', 'fisaciklamasi', 'tarih'],
  row: {
    nameField: 'fisno',
    valueTexts: { iptal: CANCELLED_TEXTS },
    design: rowDesign(
      ['turuuzun #FF6D00 16 left 4', 'tarih #00994C 14 right 4'],
      ['"Fiş No:"+fisno black 14 left 4', 'sube #1E8CCC 12 right 4'],
      ['aciklama black 14 left 6', '"Borç:"+borc black 14 right 4 para'],
      ['iptal red 12 bold left 4', '"Alacak:"+alacak black 14 right 4 para'],
    ),
  },
  record: recordForms.voucher,
  addMenu: Object.entries(addRights).map(([fisTurNoSend, right]) => {
    const fisTur = voucherNames[fisTurNoSend]!;
    return newRecordAction(fisTurNoSend, fisTur, { fisTur, fisTurNoSend }, { right, icon: 'receipt' });
  }),
  rowMenu: (_, list) => [
    removeAction,
    copyVoucherAction,
    viewAction,
    ...(list.rights.change ? cancelActions : []),
    designAction,
  ],
  reports: [reportAction('muh1201a', 'Muhasebe Fişi', slipParameter, 'muh.muh1200.01')],
  remove: { method: 'muh_muhasebefisi_sil', entityName: 'Muhasebe Fişi' },
});
