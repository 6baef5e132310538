/*
 * Draws the lines of an editing session as a scrolling list and reports presses by line id. The
 * session supplies lines and ids, from which entries are built without the lines that are being
 * replaced. The column widths are worked out once for the whole list and handed to the header and
 * to each row, so that they match; without columns each row is drawn as a card. Rows get their
 * texts, currency and tracking badge ready-made and keep no state.
 */
import { useMemo } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import type { CardColumns } from '@/framework/form/lineCards';
import { currencyInForm } from '@/framework/records/amountCurrency';
import { cellText } from '@/framework/rows/cellText';
import type { FieldTypeMap } from '@/framework/rows/listFields';
import type { RowDesign } from '@/framework/rows/rowDesign';
import { MoreButton } from '@/ui/buttons/MoreButton';
import { VirtualList } from '@/ui/page/VirtualList';
import { columnTitles, DesignedRow, TableHeader } from '../rows/DesignedRow';
import { useTableColumns } from '../rows/useTableColumns';
import type { EditingSession, LineId, Row } from './editingSession';
import { lineName, trackingBadge } from './lineInfo';
import { useSession } from './useSession';

interface Props {
  session: EditingSession;
  design: RowDesign;
  /** The fields that the design can show. */
  fields: CardColumns;
  /**
   * Marked in colour; its place among the entries goes to the list as `focusedIndex`.
   */
  highlightedLine?: LineId;
  /** Lots are chosen at delivery, so none are missing yet. */
  isOrder?: boolean;
  /** Returns the columns that a line's card shows. */
  toCardRow: (line: Row) => Row;
  onPress: (id: LineId) => void;
  /**
   * Called for a long press on the line as well as for the button beside it.
   */
  onMenu: (id: LineId) => void;
}

/** The list of an open record's lines: a table in wide windows, cards in others. */
export function SessionLines({
  session,
  design,
  fields: { types, titles, fieldNames },
  highlightedLine,
  isOrder,
  toCardRow,
  onPress,
  onMenu,
}: Props) {
  // `lineIds` and `lines` run in parallel: the same index means the same line.
  const { lineIds, lines, linesBeingReplaced } = useSession(session);
  // The id is attached before filtering, since filtering shifts the positions. With ids 7, 8, 9
  // and 8 being replaced, the entries are 7 and 9; the other way round, the last line would get id
  // 8. The numbers in the rows' names count the entries left, so 9 is then number 2.
  const entries = useMemo(
    () =>
      lines
        .map((line, index) => ({ id: lineIds[index]!, line }))
        .filter(({ id }) => !linesBeingReplaced?.includes(id)),
    [lineIds, lines, linesBeingReplaced],
  );
  // Takes the line first and the column later, because a line's columns can have different
  // currencies. A column without a field name is looked up as ''.
  const currenciesIn = (line: Row) => (name: string) =>
    currencyInForm(fieldNames[name] ?? '', line, session.document);
  const shownTitles = columnTitles(design, name => translate._(titles[name] ?? ''));
  const columns = useTableColumns({
    design,
    rows: lines,
    // Has to give the same text as the row will show, with the same `toCardRow` and currency, or
    // the widths would be measured for other texts.
    textOf: (item, line) =>
      cellText(item, toCardRow(line), types, { isFormLine: true, currencyOf: currenciesIn(line) }),
    titles: shownTitles,
    widthTaken: WIDTH_BESIDE_LINE + TRACKING,
  });
  // The header stands outside the list, so it stays in place while the lines scroll. `extraData`
  // names what changes the look of the rows while `entries` remains the same array.
  return (
    <>
      {columns && entries.length ? (
        <TableHeader {...{ design, columns }} titles={shownTitles} hasPicture={false} style={styles.header} />
      ) : null}
      <VirtualList
        data={entries}
        keyOf={({ id }) => String(id)}
        extraData={{ marked: highlightedLine, design, columns }}
        focusedIndex={
          highlightedLine === undefined ? undefined : entries.findIndex(({ id }) => id === highlightedLine)
        }
        recycle
        rowHeight={columns ? 57 : 84}
        testID="Kalemler"
        style={[styles.list, columns && styles.table]}
        renderItem={({ id, line }, index) => (
          <LineRow
            name={`${index + 1}. ${lineName(line)}`}
            row={toCardRow(line)}
            tracking={trackingBadge(line, isOrder)}
            design={design}
            types={types}
            currencyOf={currenciesIn(line)}
            columns={columns}
            isHighlighted={id === highlightedLine}
            onPress={() => onPress(id)}
            onMenu={() => onMenu(id)}
          />
        )}
      />
    </>
  );
}

/** Says that there are no lines yet and, unless they are locked, how to add one. */
export const NoLines = ({ isLocked }: { isLocked: boolean }) => (
  <Text style={styles.none}>
    {translate._('Henüz satır yok.')}
    {isLocked ? '' : `\n${translate._('Eklemek için barkod okutun ya da yukarıdaki listelerden seçin.')}`}
  </Text>
);

interface RowProps {
  name: string;
  /**
   * The result of `toCardRow`, not the session's line.
   */
  row: Row;
  tracking: ReturnType<typeof trackingBadge>;
  design: RowDesign;
  types: FieldTypeMap;
  currencyOf: (column: string) => string;
  /**
   * If missing, the row is drawn as a card.
   */
  columns?: readonly number[];
  isHighlighted: boolean;
  onPress: () => void;
  onMenu: () => void;
}

/** One line, with a button that opens its menu. */
function LineRow({
  name,
  row,
  tracking,
  design,
  types,
  currencyOf,
  columns,
  isHighlighted,
  onPress,
  onMenu,
}: RowProps) {
  // A table keeps the place free in all rows, so that its columns are straight.
  const hasTrackingPlace = Boolean(tracking || columns);
  // The menu button is a sibling of the pressable part, not inside it, so pressing it does not
  // open the line as well. The width taken is 48 for a card without a badge and 80 for a card with
  // one or for any table row.
  return (
    <View style={[styles.row, isHighlighted && styles.marked]}>
      <Pressable
        role="button"
        accessibilityLabel={name}
        onPress={onPress}
        onLongPress={onMenu}
        style={({ pressed }) => [styles.line, pressed && styles.pressed]}
      >
        <View style={styles.card}>
          <DesignedRow
            widthTaken={WIDTH_BESIDE_LINE + (hasTrackingPlace ? TRACKING : 0)}
            columns={columns}
            design={design}
            row={row}
            types={types}
            currencyOf={currencyOf}
            isFormLine
          />
        </View>
        {hasTrackingPlace ? (
          <View style={styles.tracking}>
            <Text style={styles.trackingText}>{tracking?.letter}</Text>
            {tracking?.entered ? <Text style={styles.trackingText}>({tracking.entered})</Text> : null}
          </View>
        ) : null}
      </Pressable>
      <MoreButton rowName={name} onPress={onMenu} />
    </View>
  );
}

/**
 * These widths are used both in the styles and in the sums given to the column layout, so change
 * them here only. `MENU_BUTTON_WIDTH` is merely reckoned with: no style here sets it on the
 * button.
 */
const TRACKING = 32;
const MARK_WIDTH = 4;
const MENU_BUTTON_WIDTH = 44;
/**
 * 4 + 44 = 48. It leaves out `TRACKING`, which a card takes up only if it has a badge.
 */
const WIDTH_BESIDE_LINE = MARK_WIDTH + MENU_BUTTON_WIDTH;

/**
 * The header's margins, 4 on the left and 32 + 44 = 76 on the right, repeat what surrounds the
 * cells in a row, so titles stand above their columns. Unmarked rows have a transparent left
 * border of the same width, so highlighting a line does not shift its text.
 */
const styles = StyleSheet.create({
  list: { flex: 1 },
  none: { padding: 24, textAlign: 'center', fontSize: fonts.FONTSIZETEXT, color: colors.LISTGRAYDARK },
  table: { borderTopWidth: 1, borderColor: colors.BORDERCOLOR },
  header: { marginLeft: MARK_WIDTH, marginRight: TRACKING + MENU_BUTTON_WIDTH },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: 56,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
    borderLeftWidth: MARK_WIDTH,
    borderLeftColor: 'transparent',
  },
  line: { flex: 1, flexDirection: 'row', alignItems: 'center' },
  card: { flex: 1 },
  marked: { borderLeftColor: colors.ACTIONPOSITIVE, backgroundColor: '#EAF7EE' },
  pressed: { opacity: 0.7 },
  tracking: { width: TRACKING, alignItems: 'center' },
  trackingText: { color: colors.NUVLOGOORANGE, fontWeight: 'bold', fontSize: fonts.FONTSIZETEXT },
});
