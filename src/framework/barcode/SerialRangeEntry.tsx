import { type Ref, useImperativeHandle, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { translate } from '@/core/translate';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { NuvSwitch } from '@/ui/fields/NuvSwitch';
import { NuvTextInput, type TextHandle } from '@/ui/fields/NuvTextInput';
import { useCodesForOrdinaryField, useFocusInFront } from '@/ui/scanner/useCodeField';
import { type CodeEntryHandle, KeyboardButton } from './CodeEntry';
import { SerialRangeSize } from './SerialRangeSize';
import type { ScanQueue } from './scanQueue';

type Entry = { ref: Ref<CodeEntryHandle>; queue: ScanQueue<any> };

type End = 'start' | 'end';
const NOTHING = { start: '', end: '' };

/** Two fields for the first and last serial number of a range. Only the button adds the range to the queue. */
export function SerialRangeEntry({
  ref,
  queue,
  canCreateCheckDigit,
}: Entry & { canCreateCheckDigit?: boolean }) {
  const [ends, setEnds] = useState(NOTHING);
  const [next, setNext] = useState<End>('start');
  const [hasCheckDigit, setHasCheckDigit] = useState(false);
  const [createsCheckDigit, setCreatesCheckDigit] = useState(false);
  const [isKeyboardOpen, setKeyboardOpen] = useState(false);
  const startField = useRef<TextHandle>(null);
  const endField = useRef<TextHandle>(null);
  const fieldOf = (end: End) => (end === 'start' ? startField : endField);
  /** Whether a text was ended by the return key: then the next scan replaces it. */
  const isComplete = useRef({ start: false, end: false });

  function focusEnd(to: End) {
    setNext(to);
    fieldOf(to).current?.focus();
  }
  /** Takes over the typed text; after a finished one only what was added to it. */
  function changeText(end: End, text: string) {
    const before = isComplete.current[end] ? ends[end] : '';
    isComplete.current[end] = false;
    setEnds(now => ({ ...now, [end]: text.startsWith(before) ? text.slice(before.length) : text }));
  }
  /** Puts a scanned code into the first field or, if that is filled, into the second. */
  function takeScanned(code: string) {
    setEnds(({ start, end }) => (start.trim() ? { start, end: code } : { start: code, end }));
    focusEnd('end');
  }
  useImperativeHandle(ref, () => ({
    takeScanned,
    takeTyped: () => start && end && addRange(),
    focus: () => fieldOf(next).current?.focus(),
  }));
  useCodesForOrdinaryField(fieldOf(next), useFocusInFront(fieldOf(next)), takeScanned);

  const [start, end] = [ends.start.trim(), ends.end.trim()];
  function addRange() {
    queue.add('serial_interval', {
      start,
      end,
      check_digit: hasCheckDigit,
      sonhaneolustur: createsCheckDigit,
    });
    setEnds(NOTHING);
    isComplete.current = { start: false, end: false };
    focusEnd('start');
  }

  const renderField = (at: End, label: string, maxLength: number) => (
    <NuvTextInput
      ref={fieldOf(at)}
      label={label}
      upper={false}
      maxLength={maxLength}
      keepFocus
      showSoftInputOnFocus={isKeyboardOpen}
      value={ends[at]}
      onChange={text => changeText(at, text ?? '')}
      onSubmit={() => {
        if (!ends[at].trim()) return;
        isComplete.current[at] = true;
        focusEnd('end');
      }}
      style={styles.code}
    />
  );
  return (
    <View style={styles.beside}>
      <View style={styles.range}>
        {renderField('start', 'Seri Aralık İlk', 256)}
        {renderField('end', 'Seri Aralık Son', 64)}
        <KeyboardButton field={fieldOf(next)} isKeyboardOpen={isKeyboardOpen} onChange={setKeyboardOpen} />
      </View>
      <NuvSwitch label="Kontrol Numarası Var" value={hasCheckDigit} onChange={setHasCheckDigit} />
      {canCreateCheckDigit ? (
        <NuvSwitch
          label="Son Kontrol Hanesini Oluştur"
          value={createsCheckDigit}
          onChange={setCreatesCheckDigit}
        />
      ) : null}
      <SerialRangeSize start={start} end={end} hasCheckDigit={hasCheckDigit} />
      <NuvButton text={translate._('Ekle')} disabled={!start || !end} onPress={addRange} />
    </View>
  );
}

const styles = StyleSheet.create({
  beside: { flexGrow: 1, flexShrink: 1, flexBasis: 340 },
  range: { flexDirection: 'row', alignItems: 'flex-end', gap: 6, marginBottom: 4 },
  code: { flex: 1, marginBottom: 0 },
});
