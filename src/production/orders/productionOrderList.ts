import type { ProductionOrderRow } from '@/core/records/production';
import { defineList } from '@/framework/list/defineList';
import { pushScreen } from '@/framework/list/openRecord';
import { designAction, recordForm, reportAction, viewOnTap } from '@/framework/list/standardActions';
import type { ListAction } from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';
import { createStateChange, DONE, nextStates, stateOption } from '@/production/orderStates';
import { askUser, pickOption } from '@/ui/dialogs/dialogs';

const CANCELLED = '4';
/** The right to change a production order's state, and to complete it. */
export const CHANGE_STATE_RIGHT = 'ure.ure3000.03';

/**
 * Lets the user choose the order's next state and sends it. Asks once more before it is cancelled. "Completed" sends
 * nothing, but opens the completion screen.
 */
const changeStateAction: ListAction<ProductionOrderRow> = {
  key: 'onaydurumu',
  text: 'Durum Değiştir',
  right: CHANGE_STATE_RIGHT,
  async run(row, list) {
    const state = await pickOption({ title: `Durum: ${row.uretimemrikodu}`, options: nextStates(row.durum) });
    if (!state) return;
    if (state === DONE)
      return pushScreen('Ure3201', { title: 'Tamamlama Ekranı', turu: 'URETIMEMRI', _key: row._key }, list);
    if (state === CANCELLED) {
      const answer = await askUser({
        type: 'Warning',
        title: 'UYARI!',
        text: `Üretim emrini iptal etmek istediğinize emin misiniz?\n Üretim Emri <<${row.uretimemrikodu}>>`,
        choices: ['TAMAM', 'Vazgeç'],
      });
      if (answer !== 'TAMAM') return;
    }
    const kart = { ...createStateChange(row._key, state), kodu: row.uretimemrikodu };
    await list.sendRowChange(row, 'ure_uretim_emri_durum_degistir', { kart });
  },
};

/** Returns what a report about this order is opened with. */
const reportParameters = ({ _key, uretimemrikodu }: ProductionOrderRow) => ({
  uretimemrikodu: { _key, uretimemrikodu },
});

/** Lists what is to be produced, for whom and until when. */
export const ProductionOrderList = defineList<ProductionOrderRow>({
  code: 'Ure3000',
  title: 'Üretim Emirleri',
  method: 'ure_uretim_emri_listele',
  rights: { list: 'ure.ure3000.00', view: 'ure.ure3000.01' },
  searchFields: ['carikartkodu', 'projekodu'],
  options: [stateOption],
  row: {
    nameField: 'uretimemrikodu',
    design: rowDesign(
      [
        'uretimemrikodu #FF6D00 14 left 2',
        'durum 14 center 1 sayi',
        'baslangicsaati_plan+baslangictarihi_plan 14 right 3',
      ],
      ['aciklama black 14 left 3', 'yok', 'durumack black 14 right 2'],
      ['cariunvan #1E8CCC 14 italic left 3', 'yok', 'bitissaati_plan+bitistarihi_plan #1B7446 14 right 2'],
    ),
  },
  record: recordForm('Ure3001', 'Üretim Emri'),
  tapAction: viewOnTap,
  rowMenu: [viewOnTap, changeStateAction, designAction],
  reports: [
    reportAction('ure3001a', 'Üretim Emri', reportParameters, 'ure.ure3000.01'),
    reportAction('ure3001b', 'Üretim Emri - İş Emri Kalemli', reportParameters, 'ure.ure3000.01'),
    // The report is about one work order, which the user chooses there.
    reportAction('ure3101a', 'İş Emri (Ayrı)', undefined, 'ure.ure3100.01'),
  ],
});
