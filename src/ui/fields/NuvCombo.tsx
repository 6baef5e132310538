import { useLayoutEffect, useRef } from 'react';
import { translate } from '@/core/translate';
import { pickOption, pickOptions } from '../dialogs/dialogs';
import { FieldButton, type FieldProps, FieldShell } from './Field';
import { findOption, type Option, type OptionKey } from './options';

interface NuvComboProps<K extends OptionKey> extends FieldProps<unknown, K> {
  options: readonly Option<K>[];
  /** Names a stored value that the list doesn't offer. */
  unlistedText?: string;
  /** Whoever chooses what stands there already has chosen it, too. */
  reportsSameChoice?: boolean;
}

const joinKeys = (options: readonly Option[]) => options.map(([key]) => String(key)).join();

/**
 * One of a fixed list. A stored value that the list no longer offers stays until another one is chosen; with
 * nothing to choose from the field takes no touches.
 */
export function NuvCombo<K extends OptionKey>(p: NuvComboProps<K>) {
  const readonly = p.readonly || p.options.length === 0;
  const chosen = findOption(p.options, p.value);
  // Another value can come while the list is open, and so can more to choose from.
  const latest = useRef(p);
  const openDialog = useRef<AbortController>(undefined);
  useLayoutEffect(() => {
    const before = latest.current.options;
    latest.current = p;
    if (openDialog.current && joinKeys(before) !== joinKeys(p.options)) openDialog.current.abort();
  });
  async function open() {
    let key: K | undefined;
    do {
      openDialog.current = new AbortController();
      const { label, options, value } = latest.current;
      key = await pickOption({ title: label, options, value, signal: openDialog.current.signal });
    } while (key === undefined && openDialog.current.signal.aborted);
    openDialog.current = undefined;
    const { options, value, reportsSameChoice, onChange, onDone } = latest.current;
    if (key === undefined || (!reportsSameChoice && findOption(options, value)?.[0] === key)) return;
    onChange(key);
    onDone?.(key);
  }
  return (
    <ChoiceField
      {...p}
      readonly={readonly}
      text={chosen ? translate._(chosen[1]) : (p.unlistedText ?? '')}
      onPress={() => void open()}
    />
  );
}

interface NuvMultiComboProps<K extends OptionKey>
  extends FieldProps<readonly unknown[] | null | undefined, K[]> {
  options: readonly Option<K>[];
}

/** Any number of a fixed list. */
export function NuvMultiCombo<K extends OptionKey>(p: NuvMultiComboProps<K>) {
  const labels = (p.value ?? []).flatMap(key => {
    const option = findOption(p.options, key);
    return option ? [translate._(option[1])] : [];
  });
  async function open() {
    const keys = await pickOptions({ title: p.label, options: p.options, values: p.value ?? [] });
    if (!keys) return;
    p.onChange(keys);
    p.onDone?.(keys);
  }
  return (
    <ChoiceField
      {...p}
      readonly={p.readonly || p.options.length === 0}
      text={labels.join(', ')}
      onPress={() => void open()}
    />
  );
}

function ChoiceField({ text, onPress, ...p }: FieldProps<any, any> & { text: string; onPress: () => void }) {
  return (
    <FieldShell {...p}>
      <FieldButton {...p} text={text} icon="chevron-down" onPress={onPress} />
    </FieldShell>
  );
}
