import { companyAndPeriodArguments } from '@/core/data';
import { hasKey } from '@/core/keys';
import type { ReportFilter, ReportGrouping, ReportSorting } from '@/core/records/system';
import { choicesOf, type Page, valueName } from '@/framework/form/template';
import type { FormPatch, Values } from '@/framework/form/types';
import { withShownTexts } from './listEntries';

/**
 * Parameters of a report that a user has saved under a name. The server and devices store it, so its fields keep their
 * names.
 */
export interface SavedSet {
  /** Values by parameter, with keys for chosen records. */
  parameters: Values;
  /** Names of the fields by which the report is grouped. */
  groups?: unknown[];
  /** Fields by which it is sorted, each with its direction. */
  orders?: unknown[][];
  /** A filter for each field that can have one. Those that aren't used have null as `filtreturu`. */
  filters?: ReportFilter[];
}
/** The saved sets of a report, by name. */
export type SavedSets = Record<string, SavedSet>;

/** Values of a filter that the user hasn't added. */
const UNUSED_FILTER = { filtreturu: null, ilkdeger: null, sondeger: null, serbest: null };

/** What is known of a report's parameters from the server's template. A form has both functions. */
interface ReportTemplate {
  /** Returns the type of a parameter's control. Undefined if the report has no such parameter. */
  widgetTypeOf: (name: string) => string | undefined;
  /** Returns the page for filters, groupings or sortings. Undefined if the report has none. */
  linePage: (linesField: string) => Page | undefined;
}

/**
 * Returns the set to be stored for a report's present parameters (see `currentParameters`). Only the first three
 * groupings and the first two sortings are stored.
 */
export function createSavedSet(sentParameters: Values, { widgetTypeOf, linePage }: ReportTemplate): SavedSet {
  const parameters: Values = {
    ...companyAndPeriodArguments(),
    _key_rpr_tasarimlar: Number(sentParameters.tasarim_key) || 0,
    basimsekli: 'single',
  };
  for (const [name, value] of Object.entries(sentParameters))
    parameters[name] = widgetTypeOf(name) === 'lookup' && !hasKey(value) ? null : value;
  const offered = linePage('filtreler')?.alanlar.find(field => valueName(field.fieldname) === 'filtreadi');
  const filters: ReportFilter[] = sentParameters.filtreler ?? [];
  return {
    parameters,
    ...(linePage('gruplama') && {
      groups: sentParameters.gruplama.slice(0, 3).map((one: ReportGrouping) => one.fieldname),
    }),
    ...(linePage('siralama') && {
      orders: sentParameters.siralama.slice(0, 2).map((one: ReportSorting) => [one.fieldname, one.sorttype]),
    }),
    ...(offered && {
      filters: choicesOf(offered).map(
        ([code]) =>
          filters.find(one => one.filtreadi === code) ?? { filtreadi: String(code), ...UNUSED_FILTER },
      ),
    }),
  };
}

const isKey = (value: unknown) => hasKey(value) && /^\d+$/.test(String(value));

/**
 * Returns the changes of the form that restore a saved set. Filters, groupings and sortings are replaced. Lookups that
 * are empty in the set, and parameters that it doesn't have, keep their present values. A chosen record comes back with
 * its key only: { _key: 7 }.
 */
export function createPatch(savedSet: SavedSet, { widgetTypeOf, linePage }: ReportTemplate): FormPatch {
  const values: Values = {};
  for (const [name, saved] of Object.entries(savedSet.parameters)) {
    if (!widgetTypeOf(name) || saved === undefined || saved === null) continue;
    const kind = widgetTypeOf(name)!;
    if (!kind.endsWith('lookup')) {
      values[name] = saved;
      continue;
    }
    const records = [saved]
      .flat()
      .filter(isKey)
      .map(_key => ({ _key }));
    // The field may take several records, depending on another parameter of the set.
    if (records.length) values[name] = kind === 'lookup' && !records[1] ? records[0] : records;
  }
  const lists: Record<string, Values[]> = {
    filtreler: (savedSet.filters ?? []).filter(one => one.filtreturu !== null),
    gruplama: (savedSet.groups ?? []).filter(Boolean).map(fieldname => ({ fieldname })),
    siralama: (savedSet.orders ?? [])
      .filter(([fieldname]) => fieldname)
      .map(([fieldname, sorttype]) => ({ fieldname, sorttype })),
  };
  const lines = Object.fromEntries(
    Object.entries(lists).flatMap(([linesField, entries]) => {
      const page = linePage(linesField);
      return page ? [[linesField, entries.map(entry => withShownTexts(entry, page))]] : [];
    }),
  );
  return { set: values, lines };
}
