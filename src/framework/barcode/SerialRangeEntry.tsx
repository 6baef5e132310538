import {
  type Ref,
  useContext,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { StyleSheet, View } from 'react-native';
import { ScreenIdContext } from '@/core/navigation';
import { useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { pickTypedMeaning } from '@/ui/fields/askIntendedQuantity';
import { holdActionsUntilAnswered } from '@/ui/fields/editing';
import { NuvSwitch } from '@/ui/fields/NuvSwitch';
import { NuvTextInput, type TextHandle } from '@/ui/fields/NuvTextInput';
import { askBeforeLeaving } from '@/ui/scanner/keyRouting';
import { KeyStream } from '@/ui/scanner/keyStream';
import { useCodesForOrdinaryField, useFocusInFront } from '@/ui/scanner/useCodeField';
import { type CodeEntryHandle, KeyboardButton } from './CodeEntry';
import { SerialRangeSize } from './SerialRangeSize';
import { RANGE_CODE_KIND } from './scanModes';
import type { ScanQueue, SerialRange } from './scanQueue';

type End = 'start' | 'end';

/** Returns the field for the next code. If the first serial was scanned twice, the last one is still due. */
const dueEnd = ({ start, end }: SerialRange): End =>
  start.trim() && (!end.trim() || end.trim() === start.trim()) ? 'end' : 'start';

/** Takes over what is still being typed or scanned into the fields. */
function finishInput({ start, end }: Record<End, KeyStream>): void {
  end.finishInput();
  // Last, as it can begin the next range, which empties both fields.
  start.finishInput();
}

/** Adds the range to the queue and empties its fields. Does nothing if a serial is missing. */
function addRange(queue: ScanQueue<any>): void {
  const range = queue.serialRange.get();
  const [start, end] = [range.start.trim(), range.end.trim()];
  if (!start || !end) return;
  queue.serialRange.change({ start: '', end: '' });
  queue.add(RANGE_CODE_KIND, { ...range, start, end });
}

/**
 * Adds the range because the user saves or leaves. If only one of its serials is there, asks him what to do with it; actions
 * that wait for the answer are dropped if he wants to scan the other one, or closes the question. `goesOn`: the record stays
 * open, so he isn't asked yet.
 */
function finishRange(queue: ScanQueue<any>, goesOn: boolean): void {
  const { serialRange } = queue;
  addRange(queue);
  const { start, end } = serialRange.get();
  const serial = start.trim() || end.trim();
  if (!serial || goesOn) return;
  const choices = ['Yalnız bu seri', 'Yok say', 'Diğer seriyi okut'];
  const question = `${serial}: ${translate._('seri aralığının diğer ucu okutulmadı.')}`;
  holdActionsUntilAnswered(
    pickTypedMeaning(
      choices.map(choice => [serial, translate._(choice)]),
      { question },
    ).then((at = -1) => {
      // The other serial can have been scanned meanwhile.
      const now = serialRange.get();
      if (choices[at] === 'Yalnız bu seri') {
        serialRange.change({ start: now.start || now.end, end: now.end || now.start });
        addRange(queue);
      }
      if (choices[at] === 'Yok say') serialRange.change({ start: '', end: '' });
      return !!choices[at] && choices[at] !== 'Diğer seriyi okut';
    }),
  );
}

/**
 * Two fields for the first and last serial number of a range. It is added to the queue by the button, by the return key
 * behind typed numbers, or when the user goes on: with the next scan, in another mode, or by saving or leaving.
 */
export function SerialRangeEntry({
  ref,
  queue,
  canCreateCheckDigit,
}: {
  ref: Ref<CodeEntryHandle>;
  queue: ScanQueue<any>;
  canCreateCheckDigit?: boolean;
}) {
  const { serialRange } = queue;
  const range = useObservable(serialRange);
  const [next, setNext] = useState(() => dueEnd(range));
  const [isKeyboardOpen, setKeyboardOpen] = useState(false);
  const startField = useRef<TextHandle>(null);
  const endField = useRef<TextHandle>(null);
  const fieldOf = (end: End) => (end === 'start' ? startField : endField);
  const screen = useContext(ScreenIdContext);
  /** A hand has changed a serial since the focus was last put into the field for the next one. */
  const isEditing = useRef(false);

  /** Puts the focus into the field for the next code. What still stands there is finished: the next key begins a new serial. */
  function focusNext() {
    isEditing.current = false;
    const due = dueEnd(serialRange.get());
    setNext(due);
    fieldOf(due).current?.focus();
  }
  /** Puts a new serial into a field. With a whole range in both, it begins the next one. */
  function putSerial(serial: string, at: End) {
    if (at === 'start' && dueEnd(serialRange.get()) === 'start') addRange(queue);
    serialRange.change({ [at]: serial });
  }
  function takeScanned(code: string, at = dueEnd(serialRange.get())) {
    // The last serial can be scanned twice, too.
    if (code !== serialRange.get().end.trim()) putSerial(code, at);
    focusNext();
  }
  /** Returns what was typed behind the finished serial in this field; "" if the text is that serial, or a change of it. */
  function textOfNextSerial(text: string, at: End): string {
    const range = serialRange.get();
    const isFinished = !isEditing.current && at === dueEnd(range) && range[at];
    return isFinished && text.startsWith(range[at]) ? text.slice(range[at].length) : '';
  }
  function takeTyped(text: string, at: End) {
    const next = textOfNextSerial(text, at);
    if (text !== serialRange.get()[at]) isEditing.current = true;
    if (next) putSerial(next, at);
    else serialRange.change({ [at]: text });
  }
  const createKeys = (at: End) => {
    const stream = new KeyStream({
      onTyping(text, isByHand) {
        const next = textOfNextSerial(text, at);
        // A scan can still be going on, and be one of the last serial again.
        if (next && !isByHand) return;
        // A scan that was held up goes on behind its first character.
        if (next) stream.removeStart(text.length - next.length);
        takeTyped(text, at);
      },
      onTyped(text, hasReturnKey) {
        takeTyped(text, at);
        if (!hasReturnKey || !text.trim()) return;
        // A hand has finished both.
        if (dueEnd(serialRange.get()) === 'start') addRange(queue);
        focusNext();
      },
      onScanned(code, textBefore, unclearDigits = 0) {
        const codeStart = textBefore.length - unclearDigits;
        serialRange.change({ [at]: textBefore.slice(0, codeStart) });
        takeScanned(textBefore.slice(codeStart) + code, at);
      },
    });
    return stream;
  };
  const [keys] = useState(() => ({ start: createKeys('start'), end: createKeys('end') }));
  // What stands in a field can be edited, and a scan comes behind it.
  useLayoutEffect(() => {
    for (const at of ['start', 'end'] as const) if (keys[at].text !== range[at]) keys[at].putBack(range[at]);
  }, [keys, range]);

  const enterRange = () => {
    finishInput(keys);
    addRange(queue);
  };
  useImperativeHandle(ref, () => ({
    takeScanned: code => takeScanned(code),
    takeTyped: enterRange,
    focus: () => fieldOf(next).current?.focus(),
  }));
  useCodesForOrdinaryField(fieldOf(next), useFocusInFront(fieldOf(next)), code => takeScanned(code));
  useEffect(() => {
    const stopAsking = askBeforeLeaving(serialRange, screen, goesOn => {
      finishInput(keys);
      finishRange(queue, goesOn);
    });
    return () => {
      finishInput(keys);
      addRange(queue);
      // The user can also save in another mode.
      if (!queue.unfinishedRange) stopAsking();
    };
  }, [queue, serialRange, screen, keys]);

  const renderField = (at: End, label: string, maxLength: number) => (
    <NuvTextInput
      ref={fieldOf(at)}
      label={label}
      upper={false}
      maxLength={maxLength}
      keepFocus
      showSoftInputOnFocus={isKeyboardOpen}
      value={range[at]}
      keyStream={keys[at]}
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
      <NuvSwitch
        label="Kontrol Numarası Var"
        value={range.check_digit}
        onChange={check_digit => serialRange.change({ check_digit })}
      />
      {canCreateCheckDigit ? (
        <NuvSwitch
          label="Son Kontrol Hanesini Oluştur"
          value={range.sonhaneolustur}
          onChange={sonhaneolustur => serialRange.change({ sonhaneolustur })}
        />
      ) : null}
      <SerialRangeSize start={range.start} end={range.end} hasCheckDigit={range.check_digit} />
      <NuvButton
        text={translate._('Ekle')}
        disabled={!range.start.trim() || !range.end.trim()}
        onPress={() => {
          enterRange();
          focusNext();
        }}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  beside: { flexGrow: 1, flexShrink: 1, flexBasis: 340 },
  range: { flexDirection: 'row', alignItems: 'flex-end', gap: 6, marginBottom: 4 },
  code: { flex: 1, marginBottom: 0 },
});
