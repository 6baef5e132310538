import { type ReactNode, useState } from 'react';
import { ScrollView, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { useIsJustOpened } from '@/ui/dialogs/useIsJustOpened';
import type { IconName } from '@/utils/images/icons';
import { codeTextOf, describeCode, type QueuedCode, type ScanQueue } from './scanQueue';

/**
 * Returns the text below a failed code: the question whether its large quantity is right, why it isn't stored, or what
 * happens to it next. Undefined if none of these is known. In Turkish; the caller translates it.
 */
function failureText({ asks, reason, leftOut, unsent }: QueuedCode): string | undefined {
  if (asks) return 'Bu miktar doğru mu?';
  if (reason) return reason;
  if (leftOut) return 'Siz göndermedikçe eklenmez.';
  return unsent ? 'Bağlantı gelince kendiliğinden gönderilir.' : undefined;
}

/** Returns how many failed codes are shown before the user opens the whole list. */
const maxShownFailures = (screenHeight: number) => (screenHeight < 700 ? 1 : 2);

interface SendingCodesProps {
  queue: ScanQueue<any>;
  /** Why codes wait, if not for the server. */
  waitReason?: string;
  /** Whether the failed codes are shown below it. */
  isAboveFailedCodes?: boolean;
}

/** Shows how many codes are waiting or being sent. Shows nothing if there are none. */
export function SendingCodes({ queue, waitReason, isAboveFailedCodes }: SendingCodesProps) {
  const scans = useObservable(queue.codes);
  const [next, ...waiting] = scans.filter(({ state }) => state === 'waiting' || state === 'sending');
  if (!next) return null;
  const place = isAboveFailedCodes && queue.failedCodes.length ? waitReason && styles.still : styles.between;
  return (
    <Text style={[styles.waiting, place]}>
      {waitReason ? `${translate._(waitReason)}: ${codeTextOf(next)}` : translate._('Gönderiliyor')}
      {waiting.length ? `  +${waiting.length}` : ''}
    </Text>
  );
}

interface FailedProps {
  queue: ScanQueue<any>;
  /** Finds out whether a code that was sent without an answer is stored. */
  onCheckServer?: (scan: QueuedCode) => void;
  /** Sends a code again. By default as it was. */
  onRetry?: (scan: QueuedCode) => void;
}

/** Lists failed codes, newest first, with buttons to send or remove them. */
export function FailedCodes({ queue, onCheckServer, onRetry = ({ id }) => queue.retry(id) }: FailedProps) {
  const [isOpen, setOpen] = useState(false);
  const few = maxShownFailures(useWindowDimensions().height);
  useObservable(queue.codes);
  const failed = queue.failedCodes.toReversed();
  const listed = isOpen ? failed : failed.slice(0, few);
  // When a code leaves the list, the next one takes its place: for a moment taps are ignored, so that none hits the
  // wrong code.
  const isFirstMoment = useIsJustOpened(listed.map(scan => scan.id).join());
  return (
    <>
      {failed.length > 1 ? (
        <View style={styles.line}>
          {failed.length > few ? (
            <NuvButton
              text={`${translate._('Eklenemeyen')}: ${failed.length}`}
              icon={isOpen ? 'chevron-up' : 'chevron-down'}
              color={colors.ACTIONNEGATIVE}
              style={styles.all}
              onPress={() => setOpen(!isOpen)}
            />
          ) : null}
          {queue.retryableCodes.length > 1 ? (
            <NuvButton
              text={translate._('Hepsini tekrar dene')}
              icon="refresh"
              style={styles.all}
              onPress={() => queue.retryAll()}
            />
          ) : null}
        </View>
      ) : null}
      <ScrollView
        nestedScrollEnabled
        keyboardShouldPersistTaps="handled"
        pointerEvents={isFirstMoment ? 'none' : 'auto'}
        style={styles.failures}
        contentContainerStyle={styles.rows}
      >
        {listed.map(scan => (
          <FailedCode key={scan.id} text={describeCode(scan)} detail={failureText(scan)}>
            {scan.partly ? null : scan.unsure && onCheckServer ? (
              <CodeButton icon="eye" scan={scan} text="Sayıldı mı, bak" onPress={() => onCheckServer(scan)} />
            ) : (
              <CodeButton
                icon={scan.asks ? 'checkmark' : 'refresh'}
                scan={scan}
                text={scan.asks ? 'Miktar doğru' : 'Tekrar gönder'}
                onPress={() => onRetry(scan)}
              />
            )}
            <CodeButton
              icon="close"
              scan={scan}
              text="Kaldır"
              color={colors.ACTIONNEGATIVE}
              onPress={() => queue.remove(scan.id)}
            />
          </FailedCode>
        ))}
      </ScrollView>
    </>
  );
}

/** A button for one code; `text` says to screen readers what it does. */
const CodeButton = (p: {
  icon: IconName;
  scan: QueuedCode;
  text: string;
  color?: string;
  onPress: () => void;
}) => (
  <NuvButton
    icon={p.icon}
    label={`${codeTextOf(p.scan)}: ${translate._(p.text)}`}
    color={p.color}
    style={styles.small}
    onPress={p.onPress}
  />
);

/** One failed code with its reason; the buttons are its children. */
const FailedCode = (p: { text: string; detail?: string; children: ReactNode }) => (
  <View style={[styles.line, styles.failed]} role="alert">
    <View style={styles.texts}>
      {/* A quantity that is asked about stands behind a long name. */}
      <Text style={styles.text} numberOfLines={2}>
        {p.text}
      </Text>
      {p.detail ? (
        <ScrollView style={styles.details}>
          <Text style={styles.detail}>{translate._(p.detail)}</Text>
        </ScrollView>
      ) : null}
    </View>
    {p.children}
  </View>
);

const styles = StyleSheet.create({
  // Drawn over the lines, which would otherwise move with every code. Short, as it covers the last code's name.
  waiting: {
    position: 'absolute',
    zIndex: 1,
    top: '100%',
    right: 8,
    marginTop: 4,
    paddingHorizontal: 6,
    paddingVertical: 2,
    borderWidth: 1,
    borderColor: colors.TEXTLIGHT,
    borderRadius: 8,
    backgroundColor: colors.BUTTONDARK,
    color: colors.TEXTLIGHT,
    fontSize: fonts.FONTSIZESMALLTEXT,
    pointerEvents: 'none',
  },
  // On the bar's lower edge, as the keys for the quantity begin below it.
  between: { marginTop: -17, left: 8, right: 'auto' },
  still: { position: 'relative', top: 0, left: 'auto', right: 0, marginTop: 0, alignSelf: 'flex-end' },
  failures: { flexGrow: 0, maxHeight: 236 },
  rows: { gap: 6 },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', alignContent: 'center', gap: 6 },
  all: { flexGrow: 1, flexShrink: 1, flexBasis: 120 },
  failed: { minHeight: 52, paddingHorizontal: 8, borderRadius: 8, backgroundColor: '#FCEBEA' },
  texts: { flexGrow: 1, flexShrink: 1, flexBasis: 120 },
  text: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  // A long range can have many missing serials, so the list of them scrolls.
  details: { flexGrow: 0, maxHeight: 110 },
  detail: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTERROR },
  small: { minHeight: 44, minWidth: 44 },
});
