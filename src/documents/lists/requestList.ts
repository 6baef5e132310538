import type { RequestRow } from '@/core/records/documents';
import { movementBranchOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import {
  defaultMenu,
  filesAction,
  reportAction,
  slipParameter,
  standardRights,
} from '@/framework/list/standardActions';

import { linkedLinesAction } from '@/framework/records/menuActions';
import { recordForms } from '@/framework/records/recordForms';
import { rowDesign } from '@/framework/rows/rowDesign';

/** Users see and add requests for goods, which others approve and order. */
export const RequestList = defineList<RequestRow>({
  code: 'Scf2250',
  title: 'Talep Listesi',
  method: 'scf_talep_listele',
  rights: standardRights('scf.scf2250'),
  searchFields: ['fisno', 'belgeno', 'tarih'],
  options: [movementBranchOption()],
  row: {
    nameField: 'fisno',
    design: rowDesign(
      ['"Fiş: "+fisno #FF6D00 14 left 2', 'yok', 'tarih #0C6237 14 right 2'],
      ['onaybilgi black 12 left 5', 'yok', 'depo black 12 right 2'],
      ['siparisbilgi black 12 left 3', 'yok', 'net+dovizturu black 14 bold right 2 para'],
    ),
  },
  record: recordForms.request,
  rowMenu: defaultMenu(
    linkedLinesAction('Scf2510', 'TEK', 'TLP', 'scf.scf2500.00'),
    linkedLinesAction('Scf2270', 'SIP', 'TLP', 'scf.scf2200.00'),
    filesAction('scf2250'),
  ),
  remove: { method: 'scf_talep_sil', entityName: 'Talep' },
  reports: [reportAction('scf2251a', 'Talep Fişi', slipParameter, 'scf.scf2250.00')],
});
