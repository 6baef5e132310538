import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { rotatedStyle } from '@/ui/photos/rotatedStyle';

/** Fills its place, whichever way the content is turned. */
export function Rotated({ degrees, children }: { degrees: number; children: ReactNode }) {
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
