import { keyOf } from '@/core/keys';
import { defineForm } from '@/framework/form/defineForm';

export const CashBoxForm = defineForm({
  code: 'Scf3001',
  title: 'Kasa Kartı',
  template: ['scf3001', 'SHS'],
  api: 'scf_kasakart',
  emptiedInCopy: ['kasakartkodu'],
  fieldStates: form => ({
    adi: { required: true },
    // What is booked in a box belongs to its branch.
    _key_sis_sube: { locked: form.mode !== 'New' && !form.isCopy },
    kasakartkodu: {
      numberSeries: {
        filters: [
          { field: '_key_sis_sube', operator: '=', value: String(keyOf(form.values._key_sis_sube) ?? '') },
        ],
      },
    },
  }),
});
