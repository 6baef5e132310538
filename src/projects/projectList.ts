import { colors } from '@/core/colors';
import type { ProjectRow } from '@/core/records/projects';
import { ACTIVE_TEXTS, statusOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import {
  defaultMenu,
  filesAction,
  recordForm,
  screenAction,
  standardRights,
} from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

const movementsAction = screenAction<ProjectRow>(
  'Prj1010',
  'Proje Hareketleri',
  ({ _key, kodu, aciklama }) => ({ parameters: { dataScreen: { _key, kodu, aciklama } } }),
  { key: 'hareketler', right: 'prj.prj1000.06' },
);

/** How rows of projects and of their distributions look. */
export const codeAndNameRow = {
  nameField: 'kodu' as const,
  valueTexts: { durum: ACTIVE_TEXTS },
  design: rowDesign(
    [`kodu ${colors.LISTTEMPLATEDETAILRIGHTTEXT} 12 left 8`, `durum ${colors.TEXTDARK} 12 right 1`],
    [`aciklama ${colors.TEXTDARK} 14 left 8`],
  ),
};

/** Projects, to which documents and slips can belong. */
export const ProjectList = defineList<ProjectRow>({
  code: 'Prj1000',
  title: 'Proje Listesi',
  method: 'prj_proje_listele',
  rights: standardRights('prj.prj1000'),
  options: [statusOption('Aktif-Pasif')],
  searchFields: ['aciklama', 'kodu', 'tarih_baslangic'],
  row: codeAndNameRow,
  record: recordForm('Prj1001', 'Proje Kartı'),
  tapAction: movementsAction,
  rowMenu: defaultMenu(movementsAction, filesAction('prj1000')),
  remove: { method: 'prj_proje_sil', entityName: 'Proje Kartı' },
});
