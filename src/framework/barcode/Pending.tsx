import { type ReactNode, useState } from 'react';
import { ScrollView, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { useIsJustOpened } from '@/ui/dialogs/firstMoment';
import { codeOf, type QueuedCode, type ScanQueue, textOf } from './queue';

function whyOf({ asks, reason, leftOut, unsent }: QueuedCode): string | undefined {
  if (asks) return 'Bu miktar doğru mu?';
  if (reason) return reason;
  if (leftOut) return 'Siz göndermedikçe eklenmez.';
  return unsent ? 'Bağlantı gelince kendiliğinden gönderilir.' : undefined;
}

/** More than these would push out of view what was read. */
const shownOn = (height: number) => (height < 700 ? 1 : 2);

interface OnTheirWayProps {
  queue: ScanQueue<any>;
  /** Why they wait, where it isn't the server that they wait for. */
  waitsFor?: string;
  /** Codes that have failed are listed between this and what was read. */
  isAbove?: boolean;
}

/** How many codes are on their way. */
export function OnTheirWay({ queue, waitsFor, isAbove }: OnTheirWayProps) {
  const scans = useObservable(queue.codes);
  const [next, ...waiting] = scans.filter(({ state }) => state === 'waiting' || state === 'sending');
  if (!next) return null;
  const place = isAbove && queue.failed.length ? waitsFor && styles.still : styles.between;
  return (
    <Text style={[styles.waiting, place]}>
      {waitsFor ? `${translate._(waitsFor)}: ${codeOf(next)}` : translate._('Gönderiliyor')}
      {waiting.length ? `  +${waiting.length}` : ''}
    </Text>
  );
}

interface FailedProps {
  queue: ScanQueue<any>;
  /** Finds out whether a code is in that got no answer. */
  onLook?: (scan: QueuedCode) => void;
}

/** What didn't get there: the newest first, the others on demand. */
export function FailedCodes({ queue, onLook }: FailedProps) {
  const [isOpen, setOpen] = useState(false);
  const few = shownOn(useWindowDimensions().height);
  useObservable(queue.codes);
  const failed = queue.failed.toReversed();
  const listed = isOpen ? failed : failed.slice(0, few);
  // When a code leaves the list, the next one is shown in its place.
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
          {queue.repeatable.length > 1 ? (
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
          <Failure key={scan.id} text={textOf(scan)} detail={whyOf(scan)}>
            {scan.partly ? null : scan.unsure && onLook ? (
              <Act icon="eye-outline" scan={scan} what="Sayıldı mı, bak" onPress={() => onLook(scan)} />
            ) : (
              <Act
                icon={scan.asks ? 'checkmark' : 'refresh'}
                scan={scan}
                what={scan.asks ? 'Miktar doğru' : 'Tekrar gönder'}
                onPress={() => queue.retry(scan.id)}
              />
            )}
            <Act
              icon="close"
              scan={scan}
              what="Kaldır"
              color={colors.ACTIONNEGATIVE}
              onPress={() => queue.remove(scan.id)}
            />
          </Failure>
        ))}
      </ScrollView>
    </>
  );
}

const Act = (p: { icon: string; scan: QueuedCode; what: string; color?: string; onPress: () => void }) => (
  <NuvButton
    icon={p.icon}
    label={`${codeOf(p.scan)}: ${translate._(p.what)}`}
    color={p.color}
    style={styles.small}
    onPress={p.onPress}
  />
);

const Failure = (p: { text: string; detail?: string; children: ReactNode }) => (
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
  // Over the lines, which would jump at every code; short, for the name of what was read stands there.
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
  // On the bar's lower edge: the keys for the quantity begin below it.
  between: { marginTop: -17, left: 8, right: 'auto' },
  still: { position: 'relative', top: 0, left: 'auto', right: 0, marginTop: 0, alignSelf: 'flex-end' },
  failures: { flexGrow: 0, maxHeight: 236 },
  rows: { gap: 6 },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', alignContent: 'center', gap: 6 },
  all: { flexGrow: 1, flexShrink: 1, flexBasis: 120 },
  failed: { minHeight: 52, paddingHorizontal: 8, borderRadius: 8, backgroundColor: '#FCEBEA' },
  texts: { flexGrow: 1, flexShrink: 1, flexBasis: 120 },
  text: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  // Of a long range many serials can be missing: the lines below stay in view.
  details: { flexGrow: 0, maxHeight: 110 },
  detail: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTERROR },
  small: { minHeight: 44, minWidth: 44 },
});
