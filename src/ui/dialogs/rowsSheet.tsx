/*
 * Fetches rows from the server once the sheet is on screen and draws them as a table under a fixed
 * heading row. One state, the outcome of the call, decides what is seen: a spinner while it is
 * undefined, the table when it is done, otherwise the reason with a retry button. A counter of
 * tries drives the fetching, so a retry only has to raise it. Closing goes through the function
 * that `openSheet` hands over.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { ActivityIndicator, ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { formatNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import {
  type CallArguments,
  type CallOutcome,
  failureReason,
  listArguments,
  webservice,
} from '@/core/webservice';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { DialogBox, openSheet } from './dialogs';

/**
 * `R` lets the compiler check the column fields against the caller's row type; the drawing itself
 * works with plain `Row`.
 */
interface RowsSheetOptions<R = Row> {
  title: string;
  method: string;
  params: CallArguments;
  /** Field of the row, its title and, for numbers, their decimals. */
  columns: readonly [field: keyof R & string, title: string, decimals?: number][];
  /** Shown if there are no rows. */
  emptyText: string;
}

type Row = Record<string, unknown>;

/**
 * Opens a sheet with the rows that a server method returns, and resolves when it is closed. If the call fails, the
 * sheet says why and has a button to try again.
 */
export const openRowsSheet = <R = Row>(options: RowsSheetOptions<R>): Promise<unknown> =>
  openSheet(options.title, close => <RowsSheet {...options} onClose={() => close()} />);

/**
 * A column counts as numeric once `decimals` is given, even as 0: it is then right-aligned and
 * goes through `formatNumber`. In other columns null and undefined become empty text. The field is
 * also the React key, so a column list must not name one twice.
 */
function RowsSheet({
  title,
  method,
  params,
  columns,
  emptyText,
  onClose,
}: RowsSheetOptions & { onClose: () => void }) {
  const [outcome, setOutcome] = useState<CallOutcome<Row[]>>();
  const [tries, setTries] = useState(0);
  // As an effect event it reads the current `method` and `params` at each try, but a change of
  // them alone fetches nothing.
  const fetchRows = useEffectEvent(() =>
    webservice.call<Row[]>(method, listArguments({ params }), { callerShowsRefusal: true }),
  );
  useEffect(() => {
    // Belongs to one run of the effect, so an answer that comes after closing or after a newer try
    // is dropped.
    let left = false;
    void fetchRows().then(outcome => {
      if (!left) setOutcome(outcome);
    });
    return () => {
      left = true;
    };
  }, [tries]);

  // A successful reply without a result counts as no rows and leads to `emptyText`.
  const rows = outcome?.state === 'done' ? (outcome.reply.result ?? []) : [];
  return (
    <DialogBox
      title={title}
      scroll={false}
      buttons={[{ text: 'Kapat', onPress: onClose, color: colors.LISTGRAYDARK }]}
    >
      {outcome?.state === 'done' ? (
        <ScrollView stickyHeaderIndices={[0]} style={styles.table}>
          <View style={[styles.row, styles.head]}>
            {columns.map(([field, text, decimals]) => (
              <Text key={field} style={[styles.cell, styles.title, decimals !== undefined && styles.number]}>
                {translate._(text)}
              </Text>
            ))}
          </View>
          {rows.map((row, at) => (
            <View key={at} style={[styles.row, at % 2 === 0 && styles.shaded]}>
              {columns.map(([field, , decimals]) => (
                <Text key={field} style={[styles.cell, decimals !== undefined && styles.number]}>
                  {decimals === undefined ? String(row[field] ?? '') : formatNumber(row[field], decimals)}
                </Text>
              ))}
            </View>
          ))}
          {rows.length ? null : (
            <Text role="status" style={styles.empty}>
              {translate._(emptyText)}
            </Text>
          )}
        </ScrollView>
      ) : outcome ? (
        <View style={styles.middle}>
          <Text role="alert" style={styles.empty}>
            {failureReason(outcome)}
          </Text>
          <NuvButton
            text={translate._('Tekrar Dene')}
            onPress={() => {
              // Brings back the spinner and takes the button away while the next call runs.
              setOutcome(undefined);
              // From 0 to 1, for example, which makes the effect run again.
              setTries(tries + 1);
            }}
          />
        </View>
      ) : (
        <View style={styles.middle}>
          <ActivityIndicator size="large" color={colors.BUTTONDARK} />
        </View>
      )}
    </DialogBox>
  );
}

/**
 * Equal `flex` in all cells keeps headings and values aligned. The table shrinks and scrolls
 * itself, since the dialog's own scrolling is off.
 */
const styles = StyleSheet.create({
  table: { flexGrow: 0, flexShrink: 1, minHeight: 160 },
  middle: { minHeight: 160, padding: 16, alignItems: 'center', justifyContent: 'center', gap: 16 },
  row: { flexDirection: 'row', paddingHorizontal: 10 },
  head: { backgroundColor: colors.TEXTLIGHT, borderBottomWidth: 1, borderColor: colors.BORDERCOLOR },
  shaded: { backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  cell: { flex: 1, padding: 8, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  title: { fontWeight: 'bold', fontSize: fonts.FONTSIZESMALLTEXT },
  number: { textAlign: 'right', fontVariant: ['tabular-nums'] },
  empty: { padding: 16, textAlign: 'center', fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
});
