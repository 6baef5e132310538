import { keyOf } from '@/core/keys';
import type { CashBox } from '@/core/records/cash';
import { defineForm } from '@/framework/form/defineForm';

export const CashBoxForm = defineForm<CashBox>({
  code: 'Scf3001',
  title: 'Kasa Kartı',
  template: ['scf3001', 'SHS'],
  api: 'scf_kasakart',
  emptiedInCopy: ['kasakartkodu'],
  fieldStates: form => ({
    adi: { required: true },
    // The movements of a cash box belong to its branch, so a stored one can't change it.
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
