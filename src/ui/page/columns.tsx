import { Children, type ReactNode } from 'react';
import { Dimensions, StyleSheet, useWindowDimensions, View } from 'react-native';

/**
 * Returns how many columns of rows or fields fit into a window: 2 on tablets and on phones held sideways, otherwise 1.
 */
export const columnCount = (width: number): number => (width >= 760 ? 2 : 1);

/** Returns whether a window is wide enough to show lists as tables. */
export const isDesktopWidth = (width: number): boolean => width >= 1200;

export const columnWidth = (width: number): number => width / columnCount(width);

/** Returns whether a column has room for a label beside its field. False in large letters and on small phones. */
export function useLabelsFitBeside(): boolean {
  const { width, fontScale } = useWindowDimensions();
  return columnWidth(width) / fontScale >= 340;
}

/**
 * Returns the shorter side of a phone or small tablet, Infinity for anything larger. Measures the screen and not the
 * window, whose height in a browser changes with the keyboard: another layout would then remove the field in use.
 */
function portraitPhoneWidth(): number {
  const { width, height } = Dimensions.get('screen');
  const side = Math.min(width, height);
  return side <= 600 ? side : Infinity;
}

/**
 * Returns true on a phone or small tablet held sideways, if its window is wider than 600. Leave out there what isn't
 * needed.
 */
export function useHasLittleHeight(): boolean {
  const { width } = useWindowDimensions();
  return width > Math.max(600, portraitPhoneWidth());
}

/** Returns true on any phone or small tablet held sideways: a dialog of full height doesn't fit there. */
export function useTooLowForDialog(): boolean {
  const { width } = useWindowDimensions();
  return width > 1.3 * portraitPhoneWidth();
}

/** Shows its children below each other, or in two columns if the window has room or `isWide` is set. */
export function Columns({ isWide: given, children }: { isWide?: boolean; children: ReactNode }) {
  const { width } = useWindowDimensions();
  const isWide = given ?? columnCount(width) > 1;
  return (
    <View style={isWide ? styles.columns : undefined}>
      {Children.map(children, child => (
        <View style={isWide ? styles.half : undefined}>{child}</View>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  columns: { flexDirection: 'row', flexWrap: 'wrap', marginHorizontal: -12 },
  half: { width: '50%', paddingHorizontal: 12 },
});
