import { defineForm } from '@/framework/form/define';
import { defineList } from '@/framework/list/define';
import { five, form, look, report, rowDesign } from '@/framework/list/entries';
import { design } from '@/framework/rows/design';

/** What operators have recorded, of one work order or of all. */
export const Ure3110 = defineList({
  code: 'Ure3110',
  title: 'Operator Hareketleri',
  method: 'ure_is_emri_operator_hareket_listele',
  rights: { list: 'ure.ure3110.00', view: 'ure.ure3110.01' },
  search: ['hareketkodu'],
  row: {
    name: 'hareketkodu',
    design: design(
      ['hareketkodu #FF6D00 14 left 3', 'operatoradi #1E8CCC 14 center 4', 'tarih+saat 14 right 5'],
      ['stokaciklama black 14 left 5', 'miktar black 14 center 2'],
    ),
  },
  record: form('Ure3111Dynamic', 'Operatör Hareketleri', {
    template: 'ure3111',
    rights: { view: five('ure.ure3110').view },
  }),
  tap: look,
  menu: [look, rowDesign],
  reports: [
    report(
      'ure3110a',
      'Operator Hareketi Çıktısı',
      ({ _key, hareketkodu }) => ({ hareketkodu: { _key, hareketkodu } }),
      'ure.ure3110.00',
    ),
  ],
});

const read = 'ure_is_emri_operator_hareket_getir';

export const Ure3111Dynamic = defineForm({
  code: 'Ure3111Dynamic',
  title: 'Operatör Hareketleri',
  template: ['ure3111', ''],
  api: { get: read, add: read },
  viewOnly: true,
});
