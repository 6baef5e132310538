/*
 * Draws a tick and its label as one pressable row that keeps no state: a press only calls
 * `onPress`, and the tick changes once the parent passes a new `on`.
 */
import { Pressable, StyleSheet, Text } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { Tick } from '@/ui/fields/Tick';

/** A checkbox with its text, for the login and company screens. */
export function Checkbox({ label, on, onPress }: { label: string; on: boolean; onPress: () => void }) {
  return (
    <Pressable
      role="checkbox"
      aria-checked={on}
      accessibilityLabel={label}
      onPress={onPress}
      style={styles.mark}
    >
      <Tick isOn={on} />
      <Text style={styles.markText}>{label}</Text>
    </Pressable>
  );
}

/**
 * A minimum, not a fixed height, so larger text can stretch the row.
 */
const styles = StyleSheet.create({
  mark: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: 8 },
  markText: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
});
