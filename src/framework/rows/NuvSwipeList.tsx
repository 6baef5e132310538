import type { ReactNode } from 'react';
import { View } from 'react-native';
import { colors } from '@/core/colors';
import { VirtualList } from '@/ui/page/VirtualList';
import { type SwipeButton, SwipeRow } from './SwipeRow';

interface Props<T> {
  dataSource: readonly T[];
  renderRow: (row: T) => ReactNode;
  keyOf: (row: T, index: number) => string;
  /** Returns the button that appears when the row is moved to the right. */
  buttonLeft?: (row: T) => SwipeButton;
  /** Returns the buttons that appear when the row is moved to the left. */
  buttonsRight?: (row: T) => (SwipeButton | undefined)[];
  /** Reads the rows again. Without it the list can't be pulled down. */
  onRefresh?: () => void;
  isRefreshing?: boolean;
  onEndReached?: () => void;
}

/**
 * Draws scrolling rows for screens that keep their rows themselves. Not used at present: all lists are made with
 * `defineList`.
 */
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
