import { useLayoutEffect, useRef } from 'react';
import { translate } from '@/core/translate';
import { pickOption, pickOptions } from '../dialogs/dialogs';
import { FieldButton, type FieldProps, FieldShell } from './Field';
import { findOption, type Option, type OptionKey } from './options';

interface NuvComboProps<K extends OptionKey> extends FieldProps<unknown, K> {
  options: readonly Option<K>[];
  /** Shown for a stored value that isn't among the options. */
  unlistedText?: string;
  /** Calls `onChange` also if the user picks the option that is already selected. */
  reportsSameChoice?: boolean;
}

const joinKeys = (options: readonly Option[]) => options.map(([key]) => String(key)).join();

/**
 * Lets the user pick one of the options. A stored value that isn't among them stays until he picks another one. Without
 * options it is read-only.
 */
export function NuvCombo<K extends OptionKey>(p: NuvComboProps<K>) {
  const readonly = p.readonly || p.options.length === 0;
  const chosen = findOption(p.options, p.value);
  // The value and the options can change while the sheet is open.
  const latest = useRef(p);
  const openSheet = useRef<AbortController>(undefined);
  useLayoutEffect(() => {
    const before = latest.current.options;
    latest.current = p;
    if (openSheet.current && joinKeys(before) !== joinKeys(p.options)) openSheet.current.abort();
  });
  /** Lets the user pick an option and reports it. If the options change while they are shown, shows the new ones. */
  async function open() {
    let key: K | undefined;
    do {
      openSheet.current = new AbortController();
      const { label, options, value } = latest.current;
      key = await pickOption({ title: label, options, value, signal: openSheet.current.signal });
    } while (key === undefined && openSheet.current.signal.aborted);
    openSheet.current = undefined;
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

/** Lets the user pick any number of the options. */
export function NuvMultiCombo<K extends OptionKey>(p: NuvMultiComboProps<K>) {
  const labels = (p.value ?? []).flatMap(key => {
    const option = findOption(p.options, key);
    return option ? [translate._(option[1])] : [];
  });
  /** Lets the user pick the options and reports them. Reports nothing if he leaves. */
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
