import { colors } from '@/core/colors';
import type { RegionRow } from '@/core/records/accounts';
import { defineList } from '@/framework/list/defineList';
import { rowDesign } from '@/framework/rows/rowDesign';

/** Regions by which routes are planned. Only to pick one. */
export const RegionList = defineList<RegionRow>({
  code: 'Dag1300',
  title: 'Bölge Listesi',
  method: 'dag_bolge_listele',
  rights: { list: 'dag.dag1300.00', view: 'dag.dag1300.01' },
  baseRequest: { filters: [['durum', '=', 'A']] },
  searchFields: ['aciklama', 'ekleyenkullaniciadi', '_cdate'],
  row: {
    nameField: 'kodu',
    design: rowDesign(
      [`kodu ${colors.LISTTEMPLATEDETAILRIGHTTEXT} 12 left 1`],
      [`aciklama ${colors.TEXTDARK} 14 left 1`],
    ),
  },
  tapAction: null,
  functional: { baseRequest: {} },
});
