import { hasKey, keyOf } from '@/core/keys';
import type { CashSlip, CashSlipRow } from '@/core/records/cash';
import { resultOf } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { movementBranchOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { newRecordAction, standardRights } from '@/framework/list/standardActions';
import type { RecordForm } from '@/framework/list/types';
import { exchangeFormOf } from '@/framework/records/formOfMovement';
import { fetchCheckedOutWarning } from '@/framework/records/hotelStay';
import { recordReportAction } from '@/framework/records/menuActions';
import { cashInvoiceRights, linkedRecordForm, recordForms } from '@/framework/records/recordForms';
import { ZERO_AS_EMPTY } from '@/framework/rows/listFields';
import { rowDesign } from '@/framework/rows/rowDesign';
import { askUser } from '@/ui/dialogs/dialogs';
import { cashRowKindNames, slipKinds } from './slipKinds';

/** Opens the invoice of a row, if that was paid in cash. */
const cashInvoiceForm = {
  ...linkedRecordForm(recordForms.invoice, '_key_scf_fatura'),
  parameters: (row?: CashSlipRow) => ({ sifTur: row?.turu, sifType: 'FAT', isKasaFisi: true }),
  addRight: (row: CashSlipRow) => cashInvoiceRights.get(row.turu),
};

const cashSlipForm = {
  ...recordForms.cashSlip,
  addRight: (row: CashSlipRow) => slipKinds[row.turu]?.addRight,
};

/**
 * Returns the form for a row, which is a currency exchange, an invoice that was paid in cash, or a cash slip. Without a
 * row, the form for a new cash slip.
 */
function formOfRow(row: CashSlipRow | undefined): RecordForm {
  return exchangeFormOf(row) ?? (hasKey(row?._key_scf_fatura) ? cashInvoiceForm : cashSlipForm);
}

/**
 * Returns the parameters for deleting a row. For an invoice, asks the user whether its dispatch notes are deleted, too;
 * undefined if he leaves or cancels.
 */
async function askWhatToDelete(row: CashSlipRow): Promise<{ deleteIrsaliyeler: boolean } | undefined> {
  if (!hasKey(row._key_scf_fatura)) return { deleteIrsaliyeler: false };
  const answer = await askUser({
    type: 'Warning',
    title: 'Bağlı İrsaliyeler Silinecek!',
    text: `${row.fisno} nolu faturaya bağlı irsaliyeler silinsin mi?`,
    choices: ['Sil', 'İrsaliyeler Kalsın', 'Vazgeç'],
  });
  return !answer || answer === 'Vazgeç' ? undefined : { deleteIrsaliyeler: answer === 'Sil' };
}

/**
 * Returns a warning, for the question before deleting, if the row is a hotel payment of a guest who has checked out:
 * his account is closed. "" for all other rows, and if the server doesn't answer.
 */
async function fetchStayWarning({ _key, turu }: CashSlipRow): Promise<string> {
  if (turu !== 'OTAH' && turu !== 'OODM') return '';
  const slip = resultOf<CashSlip>(
    await appServices.callServer('scf_kasaislemleri_getir', { key: _key }, { silent: true }),
  );
  return fetchCheckedOutWarning(keyOf(slip?._key_ote_rezervasyonkarti), appServices.callServer);
}

/** Money that has gone in or out of all cash boxes. Users add cash slips of all kinds here. */
export const CashSlipList = defineList<CashSlipRow>({
  code: 'Scf3100',
  title: 'Kasa Fişleri Listesi',
  method: 'scf_kasaislemleri_listele',
  rights: standardRights('scf.scf3100'),
  searchFields: ['fisno', 'tarih', 'belgeno'],
  options: [movementBranchOption()],
  row: {
    nameField: 'fisno',
    valueTexts: { turu: cashRowKindNames, dovizborc: ZERO_AS_EMPTY, dovizalacak: ZERO_AS_EMPTY },
    design: rowDesign(
      ['turu #FF6D00 15 left 1', 'fisno black 15 center 1', 'tarih black 15 right 1'],
      ['kasaadi black 15 left 3', 'yok', 'sube black 15 right 3'],
      ['kasacaribanka black 13 left 5'],
      ['aciklama black 13 left 5'],
      ['"B:"+dovizborc #00994C 15 left 3 para', 'yok', '"A:"+dovizalacak red 15 right 3 para'],
    ),
  },
  record: formOfRow,
  addMenu: Object.entries(slipKinds).flatMap(([fisTuru, { name, addRight }]) =>
    addRight
      ? newRecordAction(fisTuru, `(${fisTuru}) ${name}`, { fisTuru }, { right: addRight, icon: 'receipt' })
      : [],
  ),
  reports: [recordReportAction('scf3101a', 'Kasa Fişi', 'scf.scf3100.01')],
  remove: {
    method: 'scf_kasaislemleri_sil',
    // An invoice that was paid in parts has a row for each part. All of them are deleted with it.
    entityName: row => (hasKey(row._key_scf_fatura) ? 'Tüm ödemeleriyle fatura' : formOfRow(row).title),
    describeContents: fetchStayWarning,
    askParams: askWhatToDelete,
  },
});
