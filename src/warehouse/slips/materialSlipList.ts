import { documentKinds } from '@/core/documentKinds';
import { shelfSlipKinds, shelfSlipSources } from '@/core/methods';
import type { MaterialSlipRow } from '@/core/records/documents';
import { inVisibleWarehouses, movementBranchOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { pushScreen } from '@/framework/list/openRecord';
import {
  defaultMenu,
  newRecordAction,
  reportAction,
  slipParameter,
  standardRights,
} from '@/framework/list/standardActions';
import type { ListAction } from '@/framework/list/types';
import { documentTasksAction } from '@/framework/records/menuActions';
import { recordForms } from '@/framework/records/recordForms';
import { rowDesign } from '@/framework/rows/rowDesign';
import { askUser } from '@/ui/dialogs/dialogs';

/** Kinds of material slips (`turu`). */
const TRANSFER_KIND = '1';
const INCOMING_KINDS = ['2', '5', '6', '8'];

/**
 * The entry that opens a new shelf slip, with which the user puts the slip's products onto shelves or takes them from
 * there. For a transfer it only tells him that this isn't possible.
 */
const shelfSlipAction: ListAction<MaterialSlipRow> = {
  key: 'rafyerifisiolustur',
  text: 'Raf Yeri Fişi Oluştur',
  right: 'scf.scf7100.02',
  screen: 'Scf7101',
  run(row, list) {
    const turu = String(row.turu);
    if (turu === TRANSFER_KIND) return askUser({ type: 'Warning', title: 'Hata', text: 'scf03227' });
    return pushScreen(
      'Scf7101',
      {
        mod: 'New',
        title: 'Raf Yeri Fişi',
        isDataCopy: false,
        data: {
          surec: '1',
          turu: INCOMING_KINDS.includes(turu) ? shelfSlipKinds.entry : shelfSlipKinds.exit,
        },
        aktarPrms: {
          fisno: row.fisno,
          _key_sis_depo: row._key_sis_depo,
          belgeTuru: shelfSlipSources.MAL,
        },
      },
      list,
    );
  },
};

/**
 * Users see and add slips for products that move without being bought or sold: transfers, production, consumption, and
 * what a stocktake has found missing or surplus.
 */
export const MaterialSlipList = defineList<MaterialSlipRow>({
  code: 'Scf2700',
  title: 'Malzeme Fişleri Listesi',
  method: 'scf_malzeme_fisi_listele',
  rights: standardRights('scf.scf2700'),
  searchFields: ['fisno', 'tarih', 'belgeno'],
  baseRequest: inVisibleWarehouses(),
  options: [movementBranchOption()],
  row: {
    nameField: 'fisno',
    // Hides the kind's number, as `turukisa` shows its name.
    valueTexts: { turu: Object.fromEntries(documentKinds.MAL.subKinds.map(({ turu }) => [turu, ''])) },
    design: rowDesign(
      ['"Fiş :"+fisno #FF6D00 14 left 1', '"Bel :"+belgeno #FF6D00 14 left 1', 'tarih #00994C 14 right 1'],
      [
        'turu+turukisa black 14 left 1',
        'sube+"/"+depo black 12 center 2',
        'sube2+"/"+depo2 black 12 center 2',
      ],
      ['aciklama black 12 left 2', 'toplam black 16 bold right 1 yerelpara'],
    ),
  },
  record: recordForms.materialSlip,
  addMenu: documentKinds.MAL.subKinds.flatMap(({ turu, name, addRight: right }) =>
    right ? newRecordAction(turu, name, { sifTur: turu, sifType: 'MAL' }, { right, icon: 'receipt' }) : [],
  ),
  rowMenu: defaultMenu(documentTasksAction('scf2700'), shelfSlipAction),
  reports: [reportAction('scf2701a', 'Malzeme Fişi', slipParameter, 'scf.scf2700.01')],
  remove: { method: 'scf_malzeme_fisi_sil', entityName: 'Malzeme Fişi' },
});
