/*
 * Declares a list screen as plain settings for `defineList`: the server method that supplies the
 * rows, fixed filters, searchable fields and a three-line row layout. Rows have no tap action, and
 * their menu holds just the design action.
 */
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import type { VisitRow } from '@/core/records/accounts';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

/** All that the user has recorded on his routes. Nobody sees the visits of others. */
export const VisitList = defineList<VisitRow>({
  code: 'Dag1400',
  title: 'Rota Ziyaret Listesi',
  method: 'dag_rota_ziyaret_listele',
  rights: { list: 'dag.dag1400.00' },
  // A function, so `data.kullaniciKey` is read when the request is built, not when this module
  // loads.
  baseRequest: () => ({
    filters: [
      ['durum', '=', 'A'],
      ['_key_sis_kullanici', '=', data.kullaniciKey],
    ],
  }),
  searchFields: ['kullanici', 'carikartkodu', 'tarih'],
  row: {
    nameField: 'islemturuack',
    design: rowDesign(
      ['islemturuack #FF6D00 14 left 3', 'tarih #00994C 14 right 2'],
      ['cariunvan black 14 left 4', 'saat #00994C 14 right 1'],
      ['carikartkodu black 12 left 2', `rota ${colors.TEXTDARK} 12 italic right 3`],
    ),
  },
  tapAction: null,
  rowMenu: [designAction],
});
