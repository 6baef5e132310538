/*
 * Measures its place first, then draws the content in a box styled for the angle and that size.
 */
import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { rotatedStyle } from '@/ui/photos/rotatedStyle';

/** Shows its content turned by 0, 90, 180 or 270 degrees, filling the place that there is. */
export function Rotated({ degrees, children }: { degrees: number; children: ReactNode }) {
  // A width of 0 means not measured yet: until then the content isn't mounted at all.
  const [size, setSize] = useState({ width: 0, height: 0 });
  return (
    <View style={styles.place} onLayout={event => setSize(event.nativeEvent.layout)}>
      {size.width ? <View style={rotatedStyle(degrees, size.width, size.height)}>{children}</View> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  place: { flex: 1, alignItems: 'center', justifyContent: 'center', overflow: 'hidden' },
});
