import { data } from '@/core/data';
import type { Project } from '@/core/records/projects';
import { defineForm } from '@/framework/form/defineForm';
import type { FormDefinition } from '@/framework/form/types';
import { statesFor } from '@/framework/form/vouchers';

/** A card is valid for the accounting period until somebody says otherwise. */
export const validityDates: Pick<FormDefinition<Project>, 'initialValues' | 'fieldStates'> = {
  initialValues: () => ({
    tarih_baslangic: data.donem_baslangic_tarihi,
    tarih_bitis: data.donem_bitis_tarihi,
  }),
  fieldStates: () => statesFor('tarih_baslangic tarih_bitis', { clearable: false }),
};

export const ProjectForm = defineForm<Project>({
  code: 'Prj1001',
  leadingFields: ['aciklama'],
  title: 'Proje Kartı',
  template: ['prj1001', 'SHS'],
  api: 'prj_proje',
  ...validityDates,
  emptiedInCopy: ['kodu'],
});
