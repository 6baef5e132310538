import type { ProjectDistributionRow } from '@/core/records/projects';
import { statusOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { recordForm, standardRights } from '@/framework/list/standardActions';
import { codeAndNameRow } from './projectList';

/** Keys by which costs are shared among projects. */
export const ProjectDistributionList = defineList<ProjectDistributionRow>({
  code: 'Prj2000',
  title: 'Proje Dağıtım Şablonları Listesi',
  method: 'prj_proje_dagitim_listele',
  rights: standardRights('prj.prj2000'),
  options: [statusOption('Aktif-Pasif')],
  searchFields: ['aciklama', 'kodu', 'tarih_baslangic'],
  row: codeAndNameRow,
  record: recordForm('Prj2001', 'Proje Dağıtım Şablonu'),
  remove: { method: 'prj_proje_dagitim_sil', entityName: 'Proje Dağıtım Şablonu' },
});
