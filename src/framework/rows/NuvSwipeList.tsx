import type { ReactNode } from 'react';
import { View } from 'react-native';
import { colors } from '@/core/colors';
import { VirtualList } from '@/ui/page/VirtualList';
import { type SwipeButton, SwipeRow } from './SwipeRow';

interface Props<T> {
  dataSource: readonly T[];
  renderRow: (row: T) => ReactNode;
  keyOf: (row: T, index: number) => string;
  /** Buttons behind a row, uncovered by sliding it; without them rows stay where they are. */
  buttonLeft?: (row: T) => SwipeButton;
  buttonsRight?: (row: T) => (SwipeButton | undefined)[];
  /** The list can be pulled down only when there is something that reloads it. */
  onRefresh?: () => void;
  isRefreshing?: boolean;
  onEndReached?: () => void;
}

/** Scrolling rows for screens that hold their rows themselves. No screen needs it yet: all lists stand on the engine. */
export function NuvSwipeList<T>({ dataSource, renderRow, keyOf, isRefreshing, ...p }: Props<T>) {
  const separator = { borderBottomWidth: 1, borderColor: colors.PAGEBACKGROUNDLIGHT };
  return (
    <VirtualList
      data={dataSource}
      keyOf={keyOf}
      onEndReached={p.onEndReached}
      onRefresh={p.onRefresh}
      refreshing={isRefreshing}
      renderItem={row => (
        <View style={separator}>
          {p.buttonLeft || p.buttonsRight ? (
            <SwipeRow left={p.buttonLeft?.(row)} right={p.buttonsRight?.(row)}>
              {() => renderRow(row)}
            </SwipeRow>
          ) : (
            renderRow(row)
          )}
        </View>
      )}
    />
  );
}
