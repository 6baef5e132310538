/*
 * Defines a list of regions: it calls dag_bolge_listele, filters for durum equal to A, searches
 * three fields, shows kodu and aciklama in a row, and sets no action for a tap.
 */
import { colors } from '@/core/colors';
import { defineList } from '@/framework/list/define';
import { design } from '@/framework/rows/design';

export const Dag1300 = defineList({
  code: 'Dag1300',
  title: 'Bölge Listesi',
  method: 'dag_bolge_listele',
  rights: { list: 'dag.dag1300.00', view: 'dag.dag1300.01' },
  base: { filters: [['durum', '=', 'A']] },
  search: ['aciklama', 'ekleyenkullaniciadi', '_cdate'],
  row: {
    name: 'kodu',
    design: design(
      [`kodu ${colors.LISTTEMPLATEDETAILRIGHTTEXT} 12 left 1`],
      [`aciklama ${colors.TEXTDARK} 14 left 1`],
    ),
  },
  tap: null,
  functional: { base: {} },
});
