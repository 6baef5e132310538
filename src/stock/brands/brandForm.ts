import type { Brand } from '@/core/records/stock';
import { defineForm } from '@/framework/form/defineForm';

/** Users enter code and name of a brand. */
export const BrandForm = defineForm<Brand>({
  code: 'Scf2191',
  title: 'Marka Bilgileri',
  template: ['scf2191', 'SHS'],
  api: 'scf_marka',
  emptiedInCopy: ['kod'],
});
