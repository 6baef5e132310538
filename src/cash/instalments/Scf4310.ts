/*
 * Describes a list of bulk instalment slips as plain data and hands it to `defineList`, with its
 * row layout, reports and removal call.
 */
import { defineList } from '@/framework/list/define';
import { five, form, ofSlip, remove, report, rowDesign } from '@/framework/list/entries';
import { design } from '@/framework/rows/design';

/**
 * `add: undefined` must stay after the spread, since the later key wins: it blanks any `add` right
 * that `five` supplies and keeps the others.
 */
export const Scf4310 = defineList({
  code: 'Scf4310',
  title: 'Toplu Taksit Fişleri Listesi',
  method: 'scf_toplu_taksit_listele',
  rights: { ...five('scf.scf4310'), add: undefined },
  search: ['fisno', 'turu', 'tarih'],
  row: {
    name: 'fisno',
    design: design(
      ['fisno #FF6D00 12 left 1', 'turu black 12 center 1', '_date black 12 right 1'],
      [
        '"şube: "+subeadi black 12 left 1',
        '"yerel tutar: "+yereltutar black 12 center 1 para',
        '"tutar: "+tutar black 12 right 1 para',
      ],
    ),
  },
  record: form('Scf4311', 'Toplu Taksit Fişi'),
  menu: [remove, rowDesign],
  reports: [
    report('scf4311a', 'Toplu Taksit Fişi', ofSlip, 'scf.scf4310.00'),
    report('scf4301a', 'Taksit Fişi(Toplu Seçim)', ofSlip, 'scf.scf4310.00'),
  ],
  remove: { method: 'scf_toplu_taksit_fisi_sil', entity: 'Toplu Taksit Fişi' },
});
