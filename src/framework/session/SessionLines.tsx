import { useMemo } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import type { FieldTypeMap } from '@/framework/rows/listFields';
import type { RowDesign } from '@/framework/rows/rowDesign';
import { MoreButton } from '@/ui/buttons/MoreButton';
import { VirtualList } from '@/ui/page/VirtualList';
import { DesignedRow } from '../rows/DesignedRow';
import type { EditingSession, LineId, Row } from './editingSession';
import { lineName, trackingBadge } from './lineInfo';
import { useSession } from './useSession';

interface Props {
  session: EditingSession;
  design: RowDesign;
  types: FieldTypeMap;
  highlightedLine?: LineId;
  /** Lots are chosen at delivery, so none are missing yet. */
  isOrder?: boolean;
  /** Returns the columns that a line's card shows. */
  toCardRow: (line: Row) => Row;
  onPress: (id: LineId) => void;
  onMenu: (id: LineId) => void;
}

/** The list of an open record's lines. */
export function SessionLines({
  session,
  design,
  types,
  highlightedLine,
  isOrder,
  toCardRow,
  onPress,
  onMenu,
}: Props) {
  const { lineIds, lines, linesBeingReplaced } = useSession(session);
  const entries = useMemo(
    () =>
      lines
        .map((line, index) => ({ id: lineIds[index]!, line }))
        .filter(({ id }) => !linesBeingReplaced?.includes(id)),
    [lineIds, lines, linesBeingReplaced],
  );
  return (
    <VirtualList
      data={entries}
      keyOf={({ id }) => String(id)}
      extraData={{ marked: highlightedLine, design }}
      focusedIndex={
        highlightedLine === undefined ? undefined : entries.findIndex(({ id }) => id === highlightedLine)
      }
      recycle
      rowHeight={84}
      testID="Kalemler"
      style={styles.list}
      renderItem={({ id, line }, index) => (
        <LineRow
          name={`${index + 1}. ${lineName(line)}`}
          row={toCardRow(line)}
          tracking={trackingBadge(line, isOrder)}
          design={design}
          types={types}
          isHighlighted={id === highlightedLine}
          onPress={() => onPress(id)}
          onMenu={() => onMenu(id)}
        />
      )}
    />
  );
}

interface RowProps {
  name: string;
  row: Row;
  tracking: ReturnType<typeof trackingBadge>;
  design: RowDesign;
  types: FieldTypeMap;
  isHighlighted: boolean;
  onPress: () => void;
  onMenu: () => void;
}

/** One line, with a button that opens its menu. */
function LineRow({ name, row, tracking, design, types, isHighlighted, onPress, onMenu }: RowProps) {
  return (
    <View style={[styles.row, isHighlighted && styles.marked]}>
      <Pressable
        role="button"
        accessibilityLabel={name}
        onPress={onPress}
        onLongPress={onMenu}
        style={({ pressed }) => [styles.line, pressed && styles.pressed]}
      >
        <DesignedRow
          widthTaken={48 + (tracking ? TRACKING : 0)}
          design={design}
          row={row}
          types={types}
          isFormLine
        />
      </Pressable>
      {tracking ? (
        <View style={styles.tracking}>
          <Text style={styles.trackingText}>{tracking.letter}</Text>
          {tracking.entered ? <Text style={styles.trackingText}>({tracking.entered})</Text> : null}
        </View>
      ) : null}
      <MoreButton rowName={name} onPress={onMenu} />
    </View>
  );
}

const TRACKING = 32;

const styles = StyleSheet.create({
  list: { flex: 1 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: 56,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
    borderLeftWidth: 4,
    borderLeftColor: 'transparent',
  },
  line: { flex: 1 },
  marked: { borderLeftColor: colors.ACTIONPOSITIVE, backgroundColor: '#EAF7EE' },
  pressed: { opacity: 0.7 },
  tracking: { width: TRACKING, alignItems: 'center' },
  trackingText: { color: colors.NUVLOGOORANGE, fontWeight: 'bold', fontSize: fonts.FONTSIZETEXT },
});
