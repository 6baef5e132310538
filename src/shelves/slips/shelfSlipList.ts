/*
 * Defines the list of shelf slips, from which users open, view and remove slips or begin new ones.
 * The three entries of the add menu come from one function and open the same screen as the rows
 * do, each with its own kind of slip. The request asks only for slips whose `durum` is 'A'.
 */
import { companyAndPeriodArguments } from '@/core/data';
import { methods, shelfSlipKinds, shelfSlipStates } from '@/core/methods';
import type { ShelfSlipRow } from '@/core/records/stock';
import { defineList } from '@/framework/list/defineList';
import { describeRowCount } from '@/framework/list/listService';
import { pushScreen } from '@/framework/list/openRecord';
import {
  designAction,
  recordForm,
  removeAction,
  standardRights,
  viewAction,
} from '@/framework/list/standardActions';
import type { ListAction } from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';
import type { IconName } from '@/utils/images/icons';

/** Returns the action that opens a new slip of this kind, one of `shelfSlipKinds`. */
const newSlipAction = (turu: string, text: string, icon: IconName): ListAction<void> => ({
  key: turu,
  text,
  icon,
  right: 'add',
  opensRecord: true,
  // The slip screen takes any state but open for closed, so a new slip is handed the open state
  // together with its kind.
  run: (_, list) =>
    pushScreen(
      'Scf7101',
      { mod: 'New', title: 'Raf Yeri Fişi', isDataCopy: true, data: { surec: shelfSlipStates.open, turu } },
      list,
    ),
});

/**
 * Users see the slips with which products are put onto shelves, taken from them or moved between them, and begin new
 * ones.
 */
export const ShelfSlipList = defineList<ShelfSlipRow>({
  code: 'Scf7100',
  title: 'Raf Yeri Fişi Listesi',
  method: methods.rafYeriFisiListele,
  rights: standardRights('scf.scf7100'),
  baseRequest: { filters: [['durum', '=', 'A']] },
  searchFields: ['fisno'],
  row: {
    nameField: 'fisno',
    design: rowDesign(
      ['"Fiş :"+fisno #FF6D00 13 left 1', 'aciklama black 14 left 1', 'tarih #00994C 14 right 1'],
      ['surecack black 12 left 1', 'depoadi black 14 left 1', 'turuack black 14 right 1'],
    ),
  },
  record: recordForm('Scf7101', 'Raf Yeri Fişi'),
  addMenu: [
    newSlipAction(shelfSlipKinds.entry, 'Raf Giriş Fişi', 'enter'),
    newSlipAction(shelfSlipKinds.exit, 'Raf Çıkış Fişi', 'exit'),
    newSlipAction(shelfSlipKinds.transfer, 'Raf Transfer Fişi', 'swap'),
  ],
  rowMenu: [removeAction, viewAction, designAction],
  remove: {
    method: 'scf_rafyeri_fisi_sil',
    entityName: 'Raf Yeri Fişi',
    // Tells the user how many movements the slip has before it is removed. The condition is the
    // one by which the slip's own screen lists them, and it has to go into the same `params` as
    // company and period.
    describeContents: ({ _key }) =>
      describeRowCount('Yapılan işlem', 'scf_rafyeri_fisi_islemler_listele', {
        params: { ...companyAndPeriodArguments(), __where: [['_key_scf_rafyeri_fisi', '=', _key]] },
      }),
  },
});
