import { useEffect, useState } from 'react';
import { isYes } from '@/core/flags';
import { hasKey, keyText } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { translate } from '@/core/translate';
import { FieldButton, type FieldProps, FieldShell } from '../fields/Field';
import { fetchByKey, type LookupTarget, type Row, recordIn, screenCodeOf } from './lookup';

interface NuvMultiLookupProps extends Omit<FieldProps<unknown>, 'onChange' | 'onDone'>, LookupTarget {
  /** The chosen rows, or their bare keys. */
  value: unknown;
  onChange: (rows: Row[]) => void;
  onDone?: (rows: Row[]) => void;
  optional_delete?: unknown;
}

const rowsIn = (value: unknown): Row[] =>
  Array.isArray(value) ? value.flatMap(one => recordIn(one) ?? []) : [];

/** Lets the user select several records in another list. */
export function NuvMultiLookup(p: NuvMultiLookupProps) {
  const rows = useCompleteRecords(p, rowsIn(p.value));
  const text = rows.map(row => row[p.targetresultkey] ?? '').join(',');

  function reportRows(chosen: Row[]) {
    p.onChange(chosen);
    p.onDone?.(chosen);
  }

  /** Opens the list and reports the rows that the user selects there. */
  async function pickFromList() {
    const screenName = screenCodeOf(p.targetscreenid);
    const chosen = await navigation.openScreen<Row[]>(screenName, {
      screenName,
      isMultiLookup: true,
      widgetData: rows,
      listFilter: p.filter ?? [],
    });
    if (Array.isArray(chosen)) reportRows(chosen);
  }

  const clear = {
    icon: 'close' as const,
    label: `${translate._(p.label)}: ${translate._('Temizle')}`,
    testID: `close-button${p.testID ?? ''}`,
    onPress: () => reportRows([]),
  };
  return (
    <FieldShell {...p} actions={rows.length && !isYes(p.optional_delete) ? [clear] : []}>
      <FieldButton {...p} text={text} icon="list" onPress={() => void pickFromList()} />
    </FieldShell>
  );
}

/**
 * Returns the rows with their codes and info fields. Fetches these by itself for rows of which only the key is known;
 * until then, and if a row isn't found, it is returned as it is.
 */
function useCompleteRecords(p: NuvMultiLookupProps, rows: Row[]): Row[] {
  const [found, setFound] = useState<Record<string, Row>>({});
  const missing = rows.filter(row => hasKey(row._key) && row[p.targetresultkey] === undefined);
  const wanted = missing.map(row => keyText(row._key)).filter(key => !found[key]);
  useEffect(() => {
    let current = true;
    const load = async () => {
      for (const row of missing) {
        const complete = await fetchByKey(p, row._key!);
        if (!current) return;
        if (complete) setFound(before => ({ ...before, [keyText(row._key)]: complete }));
      }
    };
    if (wanted.length) void load();
    return () => {
      current = false;
    };
  }, [missing.map(row => keyText(row._key)).join()]);
  return rows.map(row => ({ ...found[keyText(row._key)], ...row }));
}
