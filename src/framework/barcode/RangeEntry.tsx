/*
 * Collects the first and last serial of a range and adds both to the queue as one entry. Codes
 * caught outside the fields come in through take, text from the fields through type, and both
 * change the same pair of texts that the fields show. The parent gets a handle to pass in a code,
 * finish a complete range or focus the due field. Adding empties the texts and goes back to the
 * start, while the switches keep their setting for the next range.
 */
import { type Ref, useImperativeHandle, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { translate } from '@/core/translate';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { NuvSwitch } from '@/ui/fields/NuvSwitch';
import { NuvTextInput, type TextHandle } from '@/ui/fields/NuvTextInput';
import { useFrontFocus, useStrayKeys } from '@/ui/scanner/useScanner';
import { type EntryHandle, KeyboardButton } from './CodeEntry';
import type { ScanQueue } from './queue';

type Entry = { ref: Ref<EntryHandle>; queue: ScanQueue<any> };

type End = 'start' | 'end';
const NOTHING = { start: '', end: '' };

/** The first and the last of a row of serials. A scanner types one after the other; only the button adds them. */
export function RangeEntry({ ref, queue, makesDigit }: Entry & { makesDigit?: boolean }) {
  const [ends, setEnds] = useState(NOTHING);
  const [next, setNext] = useState<End>('start');
  const [checkDigit, setCheckDigit] = useState(false);
  const [makeDigit, setMakeDigit] = useState(false);
  const [keyboard, setKeyboard] = useState(false);
  const startField = useRef<TextHandle>(null);
  const endField = useRef<TextHandle>(null);
  const fieldOf = (end: End) => (end === 'start' ? startField : endField);
  /** A code that was ended by the return key gives way to the next one. */
  const whole = useRef({ start: false, end: false });

  function go(to: End) {
    setNext(to);
    fieldOf(to).current?.focus();
  }
  function type(end: End, text: string) {
    // If "A1" was ended by return and the field now reports "A1B2", only "B2" is kept. A text that
    // no longer begins with "A1" is taken whole.
    const before = whole.current[end] ? ends[end] : '';
    whole.current[end] = false;
    setEnds(now => ({ ...now, [end]: text.startsWith(before) ? text.slice(before.length) : text }));
  }
  function take(code: string) {
    // Decided inside the update, so that two codes before the next render don't both land in the
    // start. If both are filled, a new code replaces the end.
    setEnds(({ start, end }) => (start.trim() ? { start, end: code } : { start: code, end }));
    go('end');
  }
  // Made anew with each render, as finish and focus need the current texts and field.
  useImperativeHandle(ref, () => ({
    take,
    finish: () => start && end && add(),
    focus: () => fieldOf(next).current?.focus(),
  }));
  useStrayKeys(fieldOf(next), useFrontFocus(fieldOf(next)), take);

  const [start, end] = [ends.start.trim(), ends.end.trim()];
  // Checks nothing itself: the button stays disabled, and finish does nothing, until both serials
  // are there.
  function add() {
    queue.add('serial_interval', { start, end, check_digit: checkDigit, sonhaneolustur: makeDigit });
    setEnds(NOTHING);
    whole.current = { start: false, end: false };
    go('start');
  }

  const field = (at: End, label: string, maxLength: number) => (
    <NuvTextInput
      ref={fieldOf(at)}
      label={label}
      upper={false}
      maxLength={maxLength}
      keepFocus
      showSoftInputOnFocus={keyboard}
      value={ends[at]}
      onChange={text => type(at, text ?? '')}
      onSubmit={() => {
        if (!ends[at].trim()) return;
        whole.current[at] = true;
        // Return in the end field stays there, so a third code replaces the last serial, not the
        // first.
        go('end');
      }}
      style={styles.code}
    />
  );
  return (
    <View style={styles.beside}>
      <View style={styles.range}>
        {field('start', 'Seri Aralık İlk', 256)}
        {field('end', 'Seri Aralık Son', 64)}
        <KeyboardButton field={fieldOf(next)} shown={keyboard} onChange={setKeyboard} />
      </View>
      <NuvSwitch label="Kontrol Numarası Var" value={checkDigit} onChange={setCheckDigit} />
      {makesDigit ? (
        <NuvSwitch label="Son Kontrol Hanesini Oluştur" value={makeDigit} onChange={setMakeDigit} />
      ) : null}
      <NuvButton text={translate._('Ekle')} disabled={!start || !end} onPress={add} />
    </View>
  );
}

const styles = StyleSheet.create({
  beside: { flexGrow: 1, flexShrink: 1, flexBasis: 340 },
  range: { flexDirection: 'row', alignItems: 'flex-end', gap: 6, marginBottom: 4 },
  code: { flex: 1, marginBottom: 0 },
});
