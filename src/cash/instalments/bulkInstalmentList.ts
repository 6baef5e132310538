import type { InstalmentPlanRow } from '@/core/records/cash';
import { defineList } from '@/framework/list/defineList';
import {
  designAction,
  recordForm,
  removeAction,
  reportAction,
  slipParameter,
  standardRights,
} from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

/** Slips that created many instalments at once. Users can remove them and open reports. */
export const BulkInstalmentList = defineList<InstalmentPlanRow>({
  code: 'Scf4310',
  title: 'Toplu Taksit Fişleri Listesi',
  method: 'scf_toplu_taksit_listele',
  rights: { ...standardRights('scf.scf4310'), add: undefined },
  searchFields: ['fisno', 'turu', 'tarih'],
  row: {
    nameField: 'fisno',
    design: rowDesign(
      ['fisno #FF6D00 12 left 1', 'turu black 12 center 1', '_date black 12 right 1'],
      [
        '"şube: "+subeadi black 12 left 1',
        '"yerel tutar: "+yereltutar black 12 center 1 para',
        '"tutar: "+tutar black 12 right 1 para',
      ],
    ),
  },
  record: recordForm('Scf4311', 'Toplu Taksit Fişi'),
  rowMenu: [removeAction, designAction],
  reports: [
    reportAction('scf4311a', 'Toplu Taksit Fişi', slipParameter, 'scf.scf4310.00'),
    reportAction('scf4301a', 'Taksit Fişi(Toplu Seçim)', slipParameter, 'scf.scf4310.00'),
  ],
  remove: { method: 'scf_toplu_taksit_fisi_sil', entityName: 'Toplu Taksit Fişi' },
});
