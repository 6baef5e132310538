import type { ReportFilter, ReportGrouping, ReportSorting } from '@/core/records/system';
import { type DefinedLineForm, defineLineForm } from '@/framework/form/defineForm';
import type { FormModel } from '@/framework/form/formModel';
import type { LineFormDefinition, Values } from '@/framework/form/types';
import { filterFieldStates, withShownTexts } from './listEntries';

/**
 * Defines the form for a line of one of a report's list pages. It adds the texts that the line's row shows; these
 * aren't sent.
 */
const defineEntryForm = <Line>(
  code: string,
  linesField: string,
  more: Partial<LineFormDefinition<Line>> = {},
): DefinedLineForm =>
  defineLineForm<Line, Values>({
    code,
    prepareBody: (body, form) => ({
      ...body,
      ...withShownTexts(body, (form as unknown as FormModel).parentForm?.linePage(linesField)),
    }),
    ...more,
  });

export const ReportFilterForm = defineEntryForm<ReportFilter>('Rpr2101Filtreler', 'filtreler', {
  fieldStates: form => filterFieldStates(form.values.filtreturu),
});
export const ReportGroupingForm = defineEntryForm<ReportGrouping>('Rpr2101Gruplama', 'gruplama');
export const ReportSortingForm = defineEntryForm<ReportSorting>('Rpr2101Siralama', 'siralama');
