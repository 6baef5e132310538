import type { MeetingCategoryRow } from '@/core/records/crm';
import { defineList } from '@/framework/list/defineList';
import { designAction, standardRights } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

/** Categories of meeting notes. Only to pick one. */
export const MeetingCategoryList = defineList<MeetingCategoryRow>({
  code: 'Gts2100',
  title: 'Görüşme Kategorileri Listesi',
  method: 'gts_gorusme_kategori_listele',
  rights: standardRights('gts.gts2100'),
  row: { nameField: 'kodu', design: rowDesign(['kodu #1F4068 12 left 1'], ['aciklama #1C2733 14 left 1']) },
  tapAction: null,
  rowMenu: [designAction],
});
