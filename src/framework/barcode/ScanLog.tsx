import { type ReactNode, useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { decimalMark, formatNumber, sumField } from '@/core/numbers';
import { useObservable } from '@/core/observable';
import { decimalsFor } from '@/core/parameters';
import { translate } from '@/core/translate';
import { KeyPad } from '@/ui/buttons/KeyPad';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askForNumberOnKeypad } from '@/ui/dialogs/numberKeypad';
import { useIsJustOpened } from '@/ui/dialogs/useIsJustOpened';
import { applyTyping, findNumberProblem, formatForKeypad } from '@/ui/fields/numberTyping';
import { confirmLargeQuantities } from './confirmLargeQuantities';
import type { ScanLogEntry, ScanQueue } from './scanQueue';

interface Props {
  queue: ScanQueue<any>;
  /** Shows keys for the quantity beside the newest code. */
  hasKeyPad?: boolean;
  /** False: only the newest code and remarks are shown. */
  showsOlder?: boolean;
  /** Shown below the newest code's text. */
  belowText?: ReactNode;
  /** Shown between the newest code and the older ones. */
  afterNewest?: ReactNode;
}

/** "1 250 kg" */
const formatQuantity = ({ amount, unit }: ScanLogEntry) =>
  [formatNumber(amount), unit].filter(Boolean).join(' ');

const canCorrect = ({ amount, of }: ScanLogEntry) => amount !== undefined && of !== undefined;

/** Returns a text that is the same for entries of the same product, detail and unit. */
const comparableText = ({ name, detail, unit }: ScanLogEntry) => [name, detail, unit].join();

/**
 * Returns the total quantity of the newest entry and those directly before it that have the same product, detail and
 * unit: "3" after three scans of one product. Undefined if the one before is different or there is none. Warnings
 * between them are passed over.
 */
function totalOfRepeatedScans([newest, ...olderEntries]: readonly ScanLogEntry[]): string | undefined {
  const codes = olderEntries.filter(read => !read.isRemark);
  const other = codes.findIndex(read => comparableText(read) !== comparableText(newest!));
  const same = other < 0 ? codes : codes.slice(0, other);
  return same.length ? sumField([newest!, ...same], 'amount').toFixed() : undefined;
}

/** Older entries can be seen among the record's lines. */
const MAX_SHOWN = 50;

/**
 * Lists the scanned codes. The newest has large letters, to be read from a distance. A tap on an entry changes its
 * quantity.
 */
export function ScanLog({ queue, hasKeyPad, showsOlder = true, belowText, afterNewest }: Props) {
  const entries = useObservable(queue.log);
  useObservable(queue.codes);
  useObservable(queue.typedQuantity);
  const { lastScan } = queue;
  if (!lastScan) return afterNewest;
  const olderEntries = entries.filter(({ id }) => id !== lastScan.id);

  async function askAndCorrectQuantity(entry: ScanLogEntry) {
    const quantity = await askForNumberOnKeypad({
      title: entry.name,
      text: entry.unit,
      value: entry.amount,
      decimals: decimalsFor('miktar'),
    });
    if (quantity === undefined || !(await confirmLargeQuantities([{ no: entry.name, miktar: quantity }])))
      return;
    queue.correctQuantity(entry, quantity);
  }

  return (
    <>
      <NewestScan
        queue={queue}
        entry={lastScan}
        hasKeyPad={hasKeyPad && canCorrect(lastScan)}
        isCompact={!showsOlder}
        repeatedTotal={
          showsOlder && lastScan.amount !== undefined
            ? totalOfRepeatedScans([lastScan, ...olderEntries])
            : undefined
        }
        onPress={canCorrect(lastScan) ? () => void askAndCorrectQuantity(lastScan) : undefined}
        belowText={belowText}
      />
      {afterNewest}
      {olderEntries
        .filter(read => showsOlder || read.isRemark)
        .slice(0, MAX_SHOWN)
        .map(read => (
          <Pressable
            key={read.id}
            role={canCorrect(read) ? 'button' : undefined}
            disabled={!canCorrect(read)}
            onPress={() => void askAndCorrectQuantity(read)}
            style={({ pressed }) => [styles.entry, pressed && styles.pressed]}
          >
            <Text style={[styles.text, read.isRemark && styles.remark]}>
              {[read.name, read.detail].filter(Boolean).join(' · ')}
            </Text>
            <Text style={[styles.text, styles.much]}>{formatQuantity(read)}</Text>
          </Pressable>
        ))}
    </>
  );
}

interface NewestProps {
  queue: ScanQueue<any>;
  entry: ScanLogEntry;
  hasKeyPad?: boolean;
  /** Shows all in one line. */
  isCompact?: boolean;
  /** Total of the equal codes scanned one after the other. */
  repeatedTotal?: string;
  onPress?: () => void;
  belowText?: ReactNode;
}

/** Shows the newest code with its quantity, and the keys to change it. */
function NewestScan({ queue, entry, hasKeyPad, isCompact, repeatedTotal, onPress, belowText }: NewestProps) {
  const typed = useObservable(queue.typedQuantity);
  // The button disappears with the typed text, and what is below moves up: for a moment taps there are ignored.
  const isFirstMoment = useIsJustOpened(!!typed);
  const mark = decimalMark();
  const text = typed?.text.replace('.', mark) ?? '';
  const [wrong, setWrong] = useState<string>();
  /**
   * Takes over the text of the keys as quantity. A 0 counts, too: the code was scanned once too often. An invalid one is
   * only reported below it. A digit after a pause begins a new number, while "Sil" still changes the old one.
   */
  const typeQuantity = (next: string) => {
    const rules = { decimals: decimalsFor('miktar'), decimalMark: mark };
    const isNewNumber = next.length > text.length && !queue.isTypingQuantity;
    if (isNewNumber) queue.finishTyping();
    const before = isNewNumber ? '' : text;
    const typedText = isNewNumber ? next.slice(text.length) : next;
    const now =
      typedText && formatForKeypad(applyTyping({ text: before, typedText: before }, typedText, rules).text);
    const why = findNumberProblem(now, rules);
    setWrong(why);
    if (!why) queue.typeQuantity(now.replace(mark, '.'));
  };
  const amount = text || formatNumber(entry.amount);
  return (
    <View style={styles.newest}>
      <View style={styles.fill}>
        <View role="status" style={[styles.said, isCompact && styles.oneLine]}>
          <View style={isCompact && styles.fill}>
            <Text numberOfLines={isCompact ? 2 : undefined} style={styles.name}>
              {entry.name}
            </Text>
            {entry.detail ? <Text style={styles.text}>{entry.detail}</Text> : null}
          </View>
          {amount ? (
            <Pressable
              role={onPress ? 'button' : undefined}
              disabled={!onPress}
              onPress={onPress}
              style={({ pressed }) => [styles.line, pressed && styles.pressed]}
            >
              <Text style={[styles.amount, isCompact && styles.lower, entry.isComing && styles.coming]}>
                {amount}
              </Text>
              {/* Behind a label of 3 kg, "4" can still be 4 labels. */}
              <Text style={styles.unit}>{typed && entry.perLabel ? '' : entry.unit}</Text>
            </Pressable>
          ) : null}
          {wrong ? (
            <Text role="alert" style={[styles.text, styles.remark]}>
              {translate._(wrong)}
            </Text>
          ) : null}
          {repeatedTotal && !typed ? (
            <Text style={styles.inRow}>{`${translate._('Art arda:')} ${formatNumber(repeatedTotal)}`}</Text>
          ) : null}
          {typed ? (
            <NuvButton
              text={translate._('Düzelt')}
              icon="checkmark"
              color={colors.ACTIONPOSITIVE}
              onPress={() => queue.finishTyping()}
            />
          ) : null}
        </View>
        <View pointerEvents={isFirstMoment ? 'none' : 'auto'}>{belowText}</View>
      </View>
      {hasKeyPad ? (
        <View style={styles.keys}>
          <KeyPad text={text} onChange={typeQuantity} />
        </View>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  newest: { flexDirection: 'row', gap: 12, paddingHorizontal: 12, paddingVertical: 4 },
  said: { gap: 2 },
  oneLine: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  fill: { flex: 1 },
  keys: { width: 172 },
  line: {
    flexDirection: 'row',
    alignItems: 'baseline',
    flexWrap: 'wrap',
    columnGap: 8,
    alignContent: 'center',
    minHeight: 48,
  },
  name: { fontSize: 20, fontWeight: 'bold', color: colors.TEXTDARK },
  amount: { fontSize: 40, fontWeight: 'bold', color: colors.TEXTDARK },
  lower: { fontSize: 28 },
  coming: { color: colors.TEXTINFO },
  unit: { fontSize: 24, fontWeight: 'bold', color: colors.TEXTDARK },
  inRow: { fontSize: 20, color: colors.TEXTDARK },
  entry: {
    minHeight: 48,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderTopWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  pressed: { opacity: 0.6 },
  text: { flexShrink: 1, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  remark: { color: colors.TEXTERROR },
  much: { marginLeft: 'auto', fontWeight: 'bold' },
});
