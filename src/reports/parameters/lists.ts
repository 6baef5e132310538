/*
 * Defines the forms for the lines of a report's list pages; on `prepareBody` each one asks its
 * parent form for the list's page, whose fields tell which words the row shows.
 */
import { defineLineForm } from '@/framework/form/defineForm';
import type { FormModel } from '@/framework/form/formModel';
import type { LineFormDefinition } from '@/framework/form/types';
import { filterLooks, shownEntry } from './entries';

/** What the row shows goes along with the entry; it isn't sent. */
const listForm = (code: string, tag: string, more: Partial<LineFormDefinition> = {}) =>
  defineLineForm({
    code,
    // Without a parent form there is no page, and `shownEntry` returns a plain copy.
    prepareBody: (body, form) => ({
      ...body,
      ...shownEntry(body, (form as FormModel).parentForm?.linePage(tag)),
    }),
    ...more,
  });

export const Rpr2101Filtreler = listForm('Rpr2101Filtreler', 'filtreler', {
  fieldStates: form => filterLooks(form.values.filtreturu),
});
export const Rpr2101Gruplama = listForm('Rpr2101Gruplama', 'gruplama');
export const Rpr2101Siralama = listForm('Rpr2101Siralama', 'siralama');
