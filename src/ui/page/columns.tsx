import { Children, type ReactNode } from 'react';
import { Dimensions, StyleSheet, useWindowDimensions, View } from 'react-native';

/** Tablets and phones on their side show rows and fields in two columns, each as wide as an upright phone. */
export const columnCount = (width: number): number => (width >= 760 ? 2 : 1);

/** From here on a list is a table: one record per row, its columns below one another. */
export const isDesktopWidth = (width: number): boolean => width >= 1200;

export const columnWidth = (width: number): number => width / columnCount(width);

/** In large letters, or on a small phone, a label beside its field would leave no room for what is typed. */
export function useLabelsFitBeside(): boolean {
  const { width, fontScale } = useWindowDimensions();
  return columnWidth(width) / fontScale >= 340;
}

/**
 * How wide a phone or small tablet is that stands upright; anything larger is never low. The window's height isn't asked: in
 * a browser it gets lower when a keyboard opens, and with another layout the very field that somebody had touched was gone.
 */
function portraitPhoneWidth(): number {
  const { width, height } = Dimensions.get('screen');
  const side = Math.min(width, height);
  return side <= 600 ? side : Infinity;
}

/** A phone or small tablet on its side has no height to give away, least of all above a keyboard. */
export function useHasLittleHeight(): boolean {
  const { width } = useWindowDimensions();
  return width > Math.max(600, portraitPhoneWidth());
}

/** Too low for a sheet of full height: a phone or small tablet on its side. */
export function useTooLowForDialog(): boolean {
  const { width } = useWindowDimensions();
  return width > 1.3 * portraitPhoneWidth();
}

/** Fields below each other, or side by side where the window has room. */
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
