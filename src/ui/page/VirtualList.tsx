import { LegendList, type LegendListRef, type LegendListRenderItemProps } from '@legendapp/list/react-native';
import { type ReactElement, useEffect, useRef } from 'react';
import { Platform, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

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
export function VirtualList<T>({
  data,
  renderItem,
  keyOf,
  footer,
  header,
  rowHeight = 64,
  style,
  testID,
  recycle = false,
  focusedIndex = -1,
  columns = 1,
  ...rest
}: VirtualListProps<T>) {
  const list = useRef<LegendListRef>(null);
  useEffect(() => {
    // In the middle; before the first one there is nothing to be shown.
    const viewPosition = focusedIndex ? 0.5 : 0;
    if (focusedIndex >= 0) void list.current?.scrollToIndex({ index: focusedIndex, viewPosition });
  }, [focusedIndex]);
  return (
    <View testID={testID} style={[styles.fill, style]}>
      <LegendList
        ref={list}
        recycleItems={recycle}
        {...rest}
        // In the browser its props end up on a plain element.
        {...(Platform.OS !== 'web' && { keyboardShouldPersistTaps: 'handled' })}
        data={data as T[]}
        renderItem={({ item, index }: LegendListRenderItemProps<T>) => renderItem(item, index)}
        keyExtractor={keyOf}
        estimatedItemSize={rowHeight}
        numColumns={columns}
        drawDistance={300}
        onEndReachedThreshold={1}
        ListFooterComponent={footer ?? undefined}
        ListHeaderComponent={header ?? undefined}
        style={styles.fill}
      />
    </View>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
