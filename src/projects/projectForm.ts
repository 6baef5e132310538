import { data } from '@/core/data';
import type { Project } from '@/core/records/projects';
import { defineForm } from '@/framework/form/defineForm';
import type { FormDefinition } from '@/framework/form/types';
import { statesFor } from '@/framework/form/vouchers';

/**
 * Part of a form's definition: a new record is valid for the whole fiscal period, and its two dates can't be emptied.
 */
export const validityDates: Pick<FormDefinition<Project>, 'initialValues' | 'fieldStates'> = {
  initialValues: () => ({
    tarih_baslangic: data.donem_baslangic_tarihi,
    tarih_bitis: data.donem_bitis_tarihi,
  }),
  fieldStates: () => statesFor('tarih_baslangic tarih_bitis', { clearable: false }),
};

/** A project: its name, code and dates. */
export const ProjectForm = defineForm<Project>({
  code: 'Prj1001',
  leadingFields: ['aciklama'],
  title: 'Proje Kartı',
  template: ['prj1001', 'SHS'],
  api: 'prj_proje',
  ...validityDates,
  emptiedInCopy: ['kodu'],
});
