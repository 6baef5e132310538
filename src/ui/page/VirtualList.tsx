import { LegendList, type LegendListRef, type LegendListRenderItemProps } from '@legendapp/list/react-native';
import { memo, type ReactElement, useContext, useEffect, useRef } from 'react';
import { Platform, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { ScreenId, useFrontScreen } from '@/core/navigation';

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
export function VirtualList<T>({ style, testID, ...rows }: VirtualListProps<T>) {
  const screen = useContext(ScreenId);
  const front = useFrontScreen();
  return (
    <View testID={testID} style={[styles.fill, style]}>
      <Rows {...(rows as VirtualListProps<unknown>)} covered={Boolean(screen && front && screen !== front)} />
    </View>
  );
}

/**
 * A browser doesn't lay out a covered screen: drawn anew there, a list would find its rows 0 high, and draw them all. What
 * has changed meanwhile is drawn when the screen is seen again.
 */
const Rows = memo(AllRows, (_, { covered }) => Platform.OS === 'web' && covered);

function AllRows({
  data,
  renderItem,
  keyOf,
  footer,
  header,
  rowHeight = 64,
  recycle = false,
  focusedIndex = -1,
  columns = 1,
  covered: _,
  ...rest
}: VirtualListProps<unknown> & { covered: boolean }) {
  const list = useRef<LegendListRef>(null);
  useEffect(() => {
    // In the middle; before the first one there is nothing to be shown.
    const viewPosition = focusedIndex ? 0.5 : 0;
    if (focusedIndex >= 0) void list.current?.scrollToIndex({ index: focusedIndex, viewPosition });
  }, [focusedIndex]);
  return (
    <LegendList
      ref={list}
      recycleItems={recycle}
      {...rest}
      // In the browser its props end up on a plain element.
      {...(Platform.OS !== 'web' && { keyboardShouldPersistTaps: 'handled' })}
      data={data}
      renderItem={({ item, index }: LegendListRenderItemProps<unknown>) => renderItem(item, index)}
      keyExtractor={keyOf}
      estimatedItemSize={rowHeight}
      numColumns={columns}
      drawDistance={300}
      onEndReachedThreshold={1}
      ListFooterComponent={footer ?? undefined}
      ListHeaderComponent={header ?? undefined}
      style={styles.fill}
    />
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
