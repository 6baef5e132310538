/*
 * Draws the lines of a slip that are left to be fetched, from the observable of a RemainingLines
 * object. Mounting starts a fetch, and the result arrives through that observable. A tap hands the
 * whole RemainingLine to onPick, and the caller decides what becomes of it.
 */
import { useEffect } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { keyText } from '@/core/keys';
import { formatNumber } from '@/core/numbers';
import { useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { Icon } from '@/ui/buttons/Icon';
import type { RemainingLine, RemainingLines } from './remainingLines';

interface Props {
  /**
   * Belongs to the caller and outlives this list. ScanTab takes the list away while a movement is
   * pending and mounts it again afterwards, which is what starts the next fetch.
   */
  remainingLines: RemainingLines;
  /** Called with a line that the user has tapped, because its product can't be scanned. */
  onPick: (pick: RemainingLine) => void;
}

/** Shows which products are to be fetched from which shelves. Lines that are done are ticked and stand at the end. */
export function PickList({ remainingLines, onPick }: Props) {
  // Not set means nothing to show yet, so nothing is drawn. An empty array is a result, and shows
  // the heading that no line is left.
  const lines = useObservable(remainingLines.lines);
  // Fetched again after each movement, as colleagues work on the same slip.
  useEffect(() => void remainingLines.fetchRemainingLines(), [remainingLines]);
  if (!lines) return null;
  // A line is open only above zero: 3 left is open, while 0 and -1 are done. Within both groups
  // the lines keep their order.
  const openLines = lines.filter(({ left }) => left.gt(0));
  const doneLines = lines.filter(({ left }) => !left.gt(0));
  return (
    <View>
      <Text role="heading" style={styles.head}>
        {openLines.length
          ? `${translate._('Toplanacak kalem')}: ${openLines.length}`
          : translate._('Toplanacak kalem kalmadı.')}
      </Text>
      {[...openLines, ...doneLines].map(pick => {
        // A done row can't be tapped, and its tick replaces the quantity.
        const isDone = !pick.left.gt(0);
        return (
          <Pressable
            key={keyText(pick.row._key_kalem)}
            role="button"
            disabled={isDone}
            onPress={() => onPick(pick)}
            style={({ pressed }) => [styles.row, (pressed || isDone) && styles.pale]}
          >
            <Text style={styles.shelf}>{pick.shelf || '?'}</Text>
            <Text style={styles.name}>{pick.row.stokkartaciklama}</Text>
            {isDone ? (
              <Icon name="checkmark" size={28} color={colors.TEXTSUCCESS} />
            ) : (
              <Text style={styles.left}>{`${formatNumber(pick.left)} ${pick.row.birimadi ?? ''}`}</Text>
            )}
          </Pressable>
        );
      })}
    </View>
  );
}

const styles = StyleSheet.create({
  head: {
    paddingHorizontal: 12,
    paddingBottom: 6,
    fontSize: fonts.FONTSIZETEXT,
    fontWeight: 'bold',
    color: colors.TEXTDARK,
  },
  row: {
    minHeight: 56,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingHorizontal: 12,
    paddingVertical: 6,
    borderTopWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  pale: { opacity: 0.55 },
  shelf: { minWidth: 84, fontSize: 20, fontWeight: 'bold', color: colors.TEXTINFO },
  name: { flex: 1, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  left: { fontSize: 18, fontWeight: 'bold', color: colors.TEXTDARK },
});
