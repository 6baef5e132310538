import { companyAndPeriodArguments } from '@/core/data';
import { hasKey } from '@/core/keys';
import { choicesOf, type Page, valueName } from '@/framework/form/template';
import type { FormPatch, Values } from '@/framework/form/types';
import { shownEntry } from './entries';

/** A set of parameters as the server keeps it under its name. */
export interface SavedSet {
  parameters: Values;
  groups?: unknown[];
  orders?: unknown[][];
  filters?: Values[];
}
export type SavedSets = Record<string, SavedSet>;

const EMPTY = { filtreturu: null, ilkdeger: null, sondeger: null, serbest: null };

interface Fields {
  /** By value name; undefined for what is no parameter of the report. */
  widget: (name: string) => string | undefined;
  pageOf: (tag: string) => Page | undefined;
}

/** @param map what a run would send: lookups are keys in it */
export function setOf(map: Values, { widget, pageOf }: Fields): SavedSet {
  const parameters: Values = {
    ...companyAndPeriodArguments(),
    _key_rpr_tasarimlar: Number(map.tasarim_key) || 0,
    basimsekli: 'single',
  };
  for (const [name, value] of Object.entries(map))
    parameters[name] = widget(name) === 'lookup' && !hasKey(value) ? null : value;
  const offered = pageOf('filtreler')?.alanlar.find(field => valueName(field.fieldname) === 'filtreadi');
  const filters: Values[] = map.filtreler ?? [];
  return {
    parameters,
    ...(pageOf('gruplama') && { groups: map.gruplama.slice(0, 3).map((one: Values) => one.fieldname) }),
    ...(pageOf('siralama') && {
      orders: map.siralama.slice(0, 2).map((one: Values) => [one.fieldname, one.sorttype]),
    }),
    ...(offered && {
      filters: choicesOf(offered).map(
        ([code]) => filters.find(one => one.filtreadi === code) ?? { filtreadi: code, ...EMPTY },
      ),
    }),
  };
}

const isKey = (value: unknown) => hasKey(value) && /^\d+$/.test(String(value));

/** The changes that bring a saved set back. What it doesn't name stays as it is. */
export function applied(set: SavedSet, { widget, pageOf }: Fields): FormPatch {
  const values: Values = {};
  for (const [name, saved] of Object.entries(set.parameters)) {
    if (!widget(name) || saved === undefined || saved === null) continue;
    const kind = widget(name)!;
    if (!kind.endsWith('lookup')) {
      values[name] = saved;
      continue;
    }
    const records = [saved]
      .flat()
      .filter(isKey)
      .map(_key => ({ _key }));
    // Another parameter of the set can turn a choice of one into one of several.
    if (records.length) values[name] = kind === 'lookup' && !records[1] ? records[0] : records;
  }
  const lists: Record<string, Values[]> = {
    filtreler: (set.filters ?? []).filter(one => one.filtreturu !== null),
    gruplama: (set.groups ?? []).filter(Boolean).map(fieldname => ({ fieldname })),
    siralama: (set.orders ?? [])
      .filter(([fieldname]) => fieldname)
      .map(([fieldname, sorttype]) => ({ fieldname, sorttype })),
  };
  const lines = Object.fromEntries(
    Object.entries(lists).flatMap(([tag, entries]) => {
      const page = pageOf(tag);
      return page ? [[tag, entries.map(entry => shownEntry(entry, page))]] : [];
    }),
  );
  return { set: values, lines };
}
