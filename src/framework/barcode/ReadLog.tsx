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
import { askForNumberOnKeypad } from '@/ui/dialogs/askAmount';
import { useIsJustOpened } from '@/ui/dialogs/firstMoment';
import { applyTyping, findNumberProblem, formatForKeypad } from '@/ui/fields/numberTyping';
import { areMeant } from './areMeant';
import type { ScanLogEntry, ScanQueue } from './queue';

interface Props {
  queue: ScanQueue<any>;
  /** Keys stand beside the newest one, where the screen has room for them. */
  keys?: boolean;
  /** false: only the newest one, and remarks. */
  older?: boolean;
  /** Drawn under what was read, where the keys leave room. */
  beside?: ReactNode;
  /** Drawn right after the newest read, where it can be reached however many older ones follow. */
  between?: ReactNode;
}

const much = ({ amount, unit }: ScanLogEntry) => [formatNumber(amount), unit].filter(Boolean).join(' ');

const canCorrect = ({ amount, of }: ScanLogEntry) => amount !== undefined && of !== undefined;

const labelOf = ({ name, detail, unit }: ScanLogEntry) => [name, detail, unit].join();

/** How much of the newest was read in a row: whoever reads each piece sees that the last one is in, too. */
function inRow([last, ...before]: readonly ScanLogEntry[]): string | undefined {
  const codes = before.filter(read => !read.isRemark);
  const other = codes.findIndex(read => labelOf(read) !== labelOf(last!));
  const same = other < 0 ? codes : codes.slice(0, other);
  return same.length ? sumField([last!, ...same], 'amount').toFixed() : undefined;
}

/** How many reads are listed; older ones can be seen among the record's lines. */
const SHOWN = 50;

/** What the codes have brought: the newest readable from an arm's length, above all how much of it, and in which unit. */
export function ReadLog({ queue, keys, older = true, beside, between }: Props) {
  const reads = useObservable(queue.log);
  useObservable(queue.codes);
  useObservable(queue.typed);
  const { last } = queue;
  if (!last) return between;
  const before = reads.filter(({ id }) => id !== last.id);

  async function askFor(read: ScanLogEntry) {
    const amount = await askForNumberOnKeypad({
      title: read.name,
      text: read.unit,
      value: read.amount,
      decimals: decimalsFor('miktar'),
    });
    if (amount === undefined || !(await areMeant([{ no: read.name, miktar: amount }]))) return;
    queue.correct(read, amount);
  }

  return (
    <>
      <Newest
        queue={queue}
        read={last}
        keys={keys && canCorrect(last)}
        isLine={!older}
        inRow={older && last.amount !== undefined ? inRow([last, ...before]) : undefined}
        onPress={canCorrect(last) ? () => void askFor(last) : undefined}
        beside={beside}
      />
      {between}
      {before
        .filter(read => older || read.isRemark)
        .slice(0, SHOWN)
        .map(read => (
          <Pressable
            key={read.id}
            role={canCorrect(read) ? 'button' : undefined}
            disabled={!canCorrect(read)}
            onPress={() => void askFor(read)}
            style={({ pressed }) => [styles.entry, pressed && styles.pressed]}
          >
            <Text style={[styles.text, read.isRemark && styles.remark]}>
              {[read.name, read.detail].filter(Boolean).join(' · ')}
            </Text>
            <Text style={[styles.text, styles.much]}>{much(read)}</Text>
          </Pressable>
        ))}
    </>
  );
}

interface NewestProps {
  queue: ScanQueue<any>;
  read: ScanLogEntry;
  keys?: boolean;
  /** All of it in one line, where there is little room. */
  isLine?: boolean;
  /** With those before it, where they are the same. */
  inRow?: string;
  onPress?: () => void;
  beside?: ReactNode;
}

function Newest({ queue, read, keys, isLine, inRow, onPress, beside }: NewestProps) {
  const typed = useObservable(queue.typed);
  // With what was typed its button goes, and what stands below moves under the finger.
  const isFirstMoment = useIsJustOpened(!!typed);
  const mark = decimalMark();
  const text = typed?.text.replace('.', mark) ?? '';
  const [wrong, setWrong] = useState<string>();
  // If all digits are deleted, nothing was typed. A 0 does count: the code was read once too often.
  const type = (next: string) => {
    const rules = { decimals: decimalsFor('miktar'), decimalMark: mark };
    const now = next && formatForKeypad(applyTyping({ text, typedText: text }, next, rules).text);
    const why = findNumberProblem(now, rules);
    setWrong(why);
    if (!why) queue.type(now.replace(mark, '.'));
  };
  const amount = text || formatNumber(read.amount);
  return (
    <View style={styles.newest}>
      <View style={styles.fill}>
        <View role="status" style={[styles.said, isLine && styles.oneLine]}>
          <View style={isLine && styles.fill}>
            <Text numberOfLines={isLine ? 2 : undefined} style={styles.name}>
              {read.name}
            </Text>
            {read.detail ? <Text style={styles.text}>{read.detail}</Text> : null}
          </View>
          {amount ? (
            <Pressable
              role={onPress ? 'button' : undefined}
              disabled={!onPress}
              onPress={onPress}
              style={({ pressed }) => [styles.line, pressed && styles.pressed]}
            >
              <Text style={[styles.amount, isLine && styles.lower, read.isComing && styles.coming]}>
                {amount}
              </Text>
              <Text style={styles.unit}>{read.unit}</Text>
            </Pressable>
          ) : null}
          {wrong ? (
            <Text role="alert" style={[styles.text, styles.remark]}>
              {translate._(wrong)}
            </Text>
          ) : null}
          {inRow && !typed ? (
            <Text style={styles.inRow}>{`${translate._('Art arda:')} ${formatNumber(inRow)}`}</Text>
          ) : null}
          {typed ? (
            <NuvButton
              text={translate._('Düzelt')}
              icon="checkmark"
              color={colors.ACTIONPOSITIVE}
              onPress={() => queue.finish()}
            />
          ) : null}
        </View>
        <View pointerEvents={isFirstMoment ? 'none' : 'auto'}>{beside}</View>
      </View>
      {keys ? (
        <View style={styles.keys}>
          <KeyPad text={text} onChange={type} />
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
