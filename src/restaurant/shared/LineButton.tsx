import { Pressable, StyleSheet, Text, useWindowDimensions } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { Icon } from '@/ui/buttons/Icon';
import { isDesktopWidth } from '@/ui/page/columns';
import type { IconName } from '@/utils/images/icons';

interface Props {
  icon: IconName;
  /** Says what the button does. Shown beside the icon on a wide screen. */
  label: string;
  /** Name of the dish in the line, for screen readers. */
  dishName: string;
  color?: string;
  disabled?: boolean;
  onPress: () => void;
}

/** Shows a button within the line of an order, with its label if the screen is wide. */
export function LineButton({ icon, label, dishName, color = colors.BUTTONDARK, disabled, onPress }: Props) {
  const hasRoom = isDesktopWidth(useWindowDimensions().width);
  return (
    <Pressable
      role="button"
      accessibilityLabel={`${dishName}: ${translate._(label)}`}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [styles.button, (pressed || disabled) && styles.pressed]}
    >
      <Icon name={icon} size={24} color={color} />
      {hasRoom ? <Text style={[styles.word, { color }]}>{translate._(label)}</Text> : null}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: {
    minWidth: 46,
    minHeight: 48,
    flexDirection: 'row',
    gap: 4,
    paddingHorizontal: 6,
    alignItems: 'center',
    justifyContent: 'center',
  },
  pressed: { opacity: 0.5 },
  word: { fontSize: fonts.FONTSIZESMALLTEXT, fontWeight: 'bold' },
});
