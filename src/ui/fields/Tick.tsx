/*
 * Turns three flags into a styled box and keeps no state, so it changes only when the parent
 * passes another `isOn`.
 */
import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { Icon } from '../buttons/Icon';

/** Draws a checkbox, or a radio button with `isRound`. Takes no taps itself. */
export const Tick = ({
  isOn,
  isRound,
  isDisabled,
}: {
  isOn: boolean;
  isRound?: boolean;
  isDisabled?: boolean;
}) => (
  <View style={[styles.box, isRound && styles.round, isOn && styles.on, isDisabled && styles.pale]}>
    {isOn ? <Icon name="checkmark" size={18} color={colors.TEXTLIGHT} /> : null}
  </View>
);

/**
 * Later styles in the array win: `round` replaces the radius with 13, half of the 26 side, which
 * makes a circle.
 */
const styles = StyleSheet.create({
  box: {
    width: 26,
    height: 26,
    borderRadius: 6,
    borderWidth: 2,
    borderColor: colors.TOGGLETINTCOLOR,
    alignItems: 'center',
    justifyContent: 'center',
  },
  round: { borderRadius: 13 },
  on: { backgroundColor: colors.TOGGLEONTINTCOLOR, borderColor: colors.TOGGLEONTINTCOLOR },
  pale: { opacity: 0.5 },
});
