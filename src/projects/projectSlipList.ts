import { colors } from '@/core/colors';
import type { ProjectSlipRow } from '@/core/records/projects';
import { statusOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { standardRights } from '@/framework/list/standardActions';
import { recordForms } from '@/framework/records/recordForms';
import { rowDesign } from '@/framework/rows/rowDesign';

/** Slips that book income or costs on projects. */
export const ProjectSlipList = defineList<ProjectSlipRow>({
  code: 'Prj3000',
  title: 'Proje Fişi Listesi',
  method: 'prj_proje_fisi_listele',
  rights: standardRights('prj.prj3000'),
  options: [statusOption('Aktif-Pasif')],
  searchFields: ['aciklama', 'fisno', 'tarih'],
  row: {
    nameField: 'fisno',
    design: rowDesign(
      ['"Fiş: "+fisno #FF6D00 14 left 2', `aciklama ${colors.TEXTDARK} 12 left 1`],
      ['"Tutar: "+tutar black 14 bold left 2 para', '"Proje: "+proje_aciklama #FF6D00 14 right 2'],
    ),
  },
  record: recordForms.projectSlip,
  remove: { method: 'prj_proje_fisi_sil', entityName: 'Proje İşlem Fişi' },
});
