import { keyOf } from '@/core/keys';
import { defineForm } from '@/framework/form/define';

export const Scf3001 = defineForm({
  code: 'Scf3001',
  title: 'Kasa Kartı',
  template: ['scf3001', 'SHS'],
  api: 'scf_kasakart',
  clears: ['kasakartkodu'],
  look: f => ({
    adi: { must: true },
    // What is booked in a box belongs to its branch.
    _key_sis_sube: { lock: f.mode !== 'New' && !f.copy },
    kasakartkodu: {
      series: {
        filters: [{ field: '_key_sis_sube', operator: '=', value: String(keyOf(f.v._key_sis_sube) ?? '') }],
      },
    },
  }),
});
