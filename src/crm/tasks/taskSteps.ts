import { companyAndPeriodArguments } from '@/core/data';
import { keyOf } from '@/core/keys';
import type { TaskStepMovement, TaskStepMovementRow } from '@/core/records/crm';
import { defineForm } from '@/framework/form/defineForm';
import { statesFor } from '@/framework/form/vouchers';
import { defineList } from '@/framework/list/defineList';
import { designAction, recordForm, viewAction } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

const title = 'Süreç Detayları';

/**
 * The steps that tasks have gone through, or one task if the list was opened for it. The server adds them by itself.
 */
export const TaskStepList = defineList<TaskStepMovementRow>({
  code: 'Gts1030',
  title: 'Görev Süreç Detayları',
  method: 'gts_gorev_surec_hareket_listele',
  rights: { list: 'gts.gts1000.00', view: 'gts.gts1000.01' },
  baseRequest: ({ screenParams: { props } }) =>
    props.task
      ? {
          params: companyAndPeriodArguments(),
          searchTrees: [['_key_gts_gorev', '=', props.task]],
        }
      : {},
  searchFields: ['gorevno'],
  row: {
    nameField: 'surecaciklama',
    design: rowDesign(
      ['gorevno #FF6D00 14 left 1', 'gecikme #00994C 14 right 1 sayi'],
      ['surecaciklama black 14 left 1', 'baslangictarihi+"-"+planlananbitistarihi black 14 right 1'],
    ),
  },
  // The right to see tasks is enough to complete what a step lacks.
  record: recordForm('Gts1031', title, { rights: { view: 'gts.gts1000.01', change: 'gts.gts1000.01' } }),
  tapAction: { key: 'duzenle', text: title, run: (row, list) => list.openRecord('Modify', row) },
  rowMenu: [viewAction, designAction],
});

export const TaskStepForm = defineForm<TaskStepMovement>({
  code: 'Gts1031',
  title,
  template: ['gts1031', 'SHS'],
  api: 'gts_gorev_surec_hareket',
  listProps: form => ({ task: keyOf(form.values._key_gts_gorev) }),
  convertRecord: (record: TaskStepMovement) => ({
    ...record,
    gorevtipi: record.gorevtipiack,
    surec: record.surecaciklama,
  }),
  fieldStates: () => statesFor('_key_gts_gorev gorevtipi surec', { locked: true }),
  prepareBody: ({ gorevtipi, surec, ...body }) => body,
});
