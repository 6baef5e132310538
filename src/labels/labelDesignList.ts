import type { LabelDesignRow } from '@/core/records/stock';
import { ACTIVE_TEXTS } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

/** Users look at the designs for labels, and pick one to print with. They are made in another program. */
export const LabelDesignList = defineList<LabelDesignRow>({
  code: 'Etk1100',
  title: 'Etiket Tasarımları',
  method: 'etk_etiket_tasarim_listele',
  rights: { list: 'etk.etk1100.00' },
  // Labels can still be printed with a passive design.
  baseRequest: ({ screenParams }) => (screenParams.mode === 'list' ? { filters: [['durum', '=', 'A']] } : {}),
  searchFields: ['tasarimadi'],
  row: {
    nameField: 'tasarimadi',
    valueTexts: { durum: ACTIVE_TEXTS },
    fieldTypes: { kagitgenislik: 'numeric', kagityukseklik: 'numeric', satirsayisi: 'numeric' },
    design: rowDesign(
      ['durum #FF6D00 14 left 2', 'tasarimadi #FF6D00 14 center 1', 'kagittipi #00994C 14 bold right 2'],
      ['kagitgenislik black 14 left 3', 'kagityukseklik black 14 left', 'satirsayisi black 12 right 2.5'],
      ['etiketraporu+"/"+ayrilistarihi #1E8CCC 14 left 3.2', 'yok', 'yok'],
    ),
  },
  tapAction: null,
  rowMenu: [designAction],
});
