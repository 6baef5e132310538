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
  /** Must not change while `data` stays the same: the list would redraw without end. */
  keyOf: (item: T, index: number) => string;
  onEndReached?: () => void;
  onRefresh?: () => void;
  refreshing?: boolean;
  footer?: ReactElement | null;
  header?: ReactElement | null;
  /**
   * Reuses the elements of a row for others: twice as fast while scrolling, but only for rows that keep no state of
   * their own, or keep it under the row's key. What a user types into a row must not turn up in another one.
   */
  recycle?: boolean;
  /** Redraws the rows shown when it changes. */
  extraData?: unknown;
  rowHeight?: number;
  /** Rows side by side. */
  columns?: number;
  /** Brought into view when it changes, with some of the rows before it. */
  focusedIndex?: number;
  style?: StyleProp<ViewStyle>;
  contentContainerStyle?: StyleProp<ViewStyle>;
  testID?: string;
}

/** Long lists: only the rows near the view are drawn, however many there are. */
export function VirtualList<T>({ style, testID, columns = 1, ...rows }: VirtualListProps<T>) {
  const screen = useContext(ScreenIdContext);
  const front = useFrontScreenId();
  // In other columns the rows are drawn anew, and a field with them: a phone that is turned waits until it is left.
  const [frozen, setFrozen] = useState<{ columns: number }>();
  const shown = frozen?.columns ?? columns;
  return (
    <View
      testID={testID}
      style={[styles.fill, style]}
      onFocus={() => isTextInputFocused() && setFrozen({ columns: shown })}
      // After the press that has led elsewhere, which may be to the next one.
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

/** A phone's list shows by itself that its rows are being read anew. In a browser old ones would look like the latest. */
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
 * A browser doesn't lay out a covered screen: drawn anew there, a list would find its rows 0 high, and draw them all. What
 * has changed meanwhile is drawn when the screen is seen again.
 */
const Rows = memo(ListRows, (_, { isCovered }) => Platform.OS === 'web' && isCovered);

type RowsProps = VirtualListProps<unknown> & { isCovered: boolean };
type ListProps = RowsProps & { ref: RefObject<LegendListRef | null>; initialScrollIndex?: number };

function ListRows({ columns = 1, focusedIndex = -1, ...rows }: RowsProps) {
  const list = useRef<LegendListRef>(null);
  // With another number of columns it is a new list, which goes on at the row that stood at the top.
  const [layout, setLayout] = useState({ columns, top: 0 });
  if (layout.columns !== columns)
    setLayout({ columns, top: (list.current?.getState().start ?? 0) * layout.columns });
  useEffect(() => {
    // In the middle; before the first one there is nothing to be shown.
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

/** Neighbours are of one height: the list itself would leave a hole below the lower one. */
function MultiColumnList({ data, renderItem, keyOf, columns, ...rest }: ListProps & { columns: number }) {
  // Rows, not their places: `keyOf` would change with other rows, and these lines stay the same.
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
      // In the browser its props end up on a plain element.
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
