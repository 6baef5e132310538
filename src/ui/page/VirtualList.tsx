import { LegendList, type LegendListRef, type LegendListRenderItemProps } from '@legendapp/list/react-native';
import {
  memo,
  type ReactElement,
  type RefObject,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { ActivityIndicator, Platform, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { colors } from '@/core/colors';
import { ScreenIdContext, useFrontScreenId } from '@/core/navigation';
import { translate } from '@/core/translate';
import { runAfterPress } from '@/ui/fields/afterPress';
import { isTextInputFocused } from '../fields/editing';

interface VirtualListProps<T> {
  data: readonly T[];
  renderItem: (item: T, index: number) => ReactElement | null;
  /** Must return the same as long as `data` is the same: otherwise the list redraws without end. */
  keyOf: (item: T, index: number) => string;
  onEndReached?: () => void;
  onRefresh?: () => void;
  refreshing?: boolean;
  footer?: ReactElement | null;
  header?: ReactElement | null;
  /**
   * Reuses a row's elements for other rows, which makes scrolling twice as fast. Only for rows without state of their
   * own, or that store it under the row's key: otherwise what a user types into one row turns up in another.
   */
  recycle?: boolean;
  /** The visible rows are redrawn when it changes. */
  extraData?: unknown;
  rowHeight?: number;
  /** How many rows are side by side. */
  columns?: number;
  /** When it changes, this row is scrolled into the middle of the list. */
  focusedIndex?: number;
  style?: StyleProp<ViewStyle>;
  contentContainerStyle?: StyleProp<ViewStyle>;
  testID?: string;
}

/** Shows a long list. Only the rows near the visible part are drawn. */
export function VirtualList<T>({ style, testID, columns = 1, ...rows }: VirtualListProps<T>) {
  const screen = useContext(ScreenIdContext);
  const front = useFrontScreenId();
  // Another number of columns draws the rows anew, with the field that the user is typing into. So it waits until he
  // has left the field.
  const [frozen, setFrozen] = useState<{ columns: number }>();
  const shown = frozen?.columns ?? columns;
  return (
    <View
      testID={testID}
      style={[styles.fill, style]}
      onFocus={() => isTextInputFocused() && setFrozen({ columns: shown })}
      // Waits for the press that has moved the focus, which may be into the next field.
      onBlur={() =>
        runAfterPress(() => setTimeout(() => setFrozen(now => (now === frozen ? undefined : now))))
      }
    >
      <Rows
        {...(rows as VirtualListProps<unknown>)}
        columns={shown}
        isCovered={Boolean(screen && front && screen !== front)}
      />
      {Platform.OS === 'web' && rows.refreshing ? <RefreshIndicator /> : null}
    </View>
  );
}

/**
 * Shows a spinner above the rows while they are read again, after 300 ms. For browsers: a phone's list has one of its
 * own.
 */
function RefreshIndicator() {
  const [isSeen, setSeen] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setSeen(true), 300);
    return () => clearTimeout(timer);
  }, []);
  return isSeen ? (
    <View style={styles.refreshing}>
      <ActivityIndicator color={colors.BUTTONDARK} accessibilityLabel={translate._('Yükleniyor')} />
    </View>
  ) : null;
}

/**
 * Doesn't redraw while another screen covers the list. A browser gives covered rows no height, so the list would draw
 * all of them.
 */
const Rows = memo(ListRows, (_, { isCovered }) => Platform.OS === 'web' && isCovered);

type RowsProps = VirtualListProps<unknown> & { isCovered: boolean };
type ListProps = RowsProps & { ref: RefObject<LegendListRef | null>; initialScrollIndex?: number };

function ListRows({ columns = 1, focusedIndex = -1, ...rows }: RowsProps) {
  const list = useRef<LegendListRef>(null);
  // Another number of columns needs a new list. It begins with the row that was at the top.
  const [layout, setLayout] = useState({ columns, top: 0 });
  if (layout.columns !== columns)
    setLayout({ columns, top: (list.current?.getState().start ?? 0) * layout.columns });
  useEffect(() => {
    // In the middle, but the first row at the top: there is nothing before it.
    const viewPosition = focusedIndex ? 0.5 : 0;
    const index = Math.floor(focusedIndex / columns);
    if (focusedIndex >= 0) void list.current?.scrollToIndex({ index, viewPosition });
  }, [focusedIndex]);
  const view = { ref: list, initialScrollIndex: Math.floor(layout.top / columns) || undefined };
  return columns > 1 ? (
    <MultiColumnList {...rows} {...view} columns={columns} />
  ) : (
    <SingleColumnList {...rows} {...view} />
  );
}

/** Shows the rows side by side. Neighbours get the same height; the list's own columns would leave gaps. */
function MultiColumnList({ data, renderItem, keyOf, columns, ...rest }: ListProps & { columns: number }) {
  // Each line holds the rows themselves, not their indexes: `keyOf` has to return the same for the same lines.
  const lines = useMemo(
    () =>
      Array.from({ length: Math.ceil(data.length / columns) }, (_, line) =>
        data.slice(line * columns, (line + 1) * columns),
      ),
    [data, columns],
  );
  return (
    <SingleColumnList
      {...rest}
      data={lines}
      keyOf={(line, index) => keyOf((line as unknown[])[0], index * columns)}
      renderItem={(line, index) => (
        <View style={styles.line}>
          {Array.from({ length: columns }, (_, column) => {
            const rows = line as unknown[];
            const at = index * columns + column;
            const isRow = column < rows.length;
            return (
              <View key={rest.recycle ? column : isRow ? keyOf(rows[column], at) : at} style={styles.fill}>
                {isRow ? renderItem(rows[column], at) : null}
              </View>
            );
          })}
        </View>
      )}
    />
  );
}

/** Shows the rows below each other, with the list library. */
function SingleColumnList({
  data,
  renderItem,
  keyOf,
  footer,
  header,
  rowHeight = 64,
  recycle = false,
  isCovered: _,
  ...rest
}: ListProps) {
  return (
    <LegendList
      recycleItems={recycle}
      {...rest}
      // In a browser the library would pass this on to an HTML element.
      {...(Platform.OS !== 'web' && { keyboardShouldPersistTaps: 'handled' })}
      data={data}
      renderItem={({ item, index }: LegendListRenderItemProps<unknown>) => renderItem(item, index)}
      keyExtractor={keyOf}
      estimatedItemSize={rowHeight}
      drawDistance={300}
      onEndReachedThreshold={1}
      ListFooterComponent={footer ?? undefined}
      ListHeaderComponent={header ?? undefined}
      style={styles.fill}
    />
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  line: { flexDirection: 'row' },
  refreshing: {
    position: 'absolute',
    top: 12,
    alignSelf: 'center',
    padding: 10,
    borderRadius: 20,
    backgroundColor: colors.PAGEBACKGROUNDLIGHT,
    boxShadow: '0px 1px 6px rgba(0, 0, 0, 0.4)',
    pointerEvents: 'none',
  },
});
