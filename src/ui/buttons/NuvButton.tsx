import type { ReactNode } from 'react';
import {
  Pressable,
  type StyleProp,
  StyleSheet,
  Text,
  type TextStyle,
  useWindowDimensions,
  View,
  type ViewStyle,
} from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { capitalsToTitleCase } from '@/core/text';
import { translate } from '@/core/translate';
import { usePressAfterEditing } from '@/ui/fields/usePressAfterEditing';
import type { IconName } from '@/utils/images/icons';
import { columnCount, isDesktopWidth } from '../page/columns';
import { Icon } from './Icon';

interface NuvButtonProps {
  /** Shown as it is: the caller translates it. */
  text?: string;
  onPress?: () => void;
  /** Background colour. */
  color?: string;
  textColor?: string;
  /** Name of the icon before the text. */
  icon?: IconName;
  iconRight?: IconName;
  /** Name for screen readers, for a button without text. Translated here. */
  label?: string;
  /** Shown beside the icon where the window has room, and always the name if there is no `label`. Translated here. */
  word?: string;
  disabled?: boolean;
  style?: StyleProp<ViewStyle>;
  styleText?: StyleProp<TextStyle>;
  testID?: string;
  children?: ReactNode;
}

/** Shows a button with a text, icons or other content. */
export function NuvButton({
  text: givenText,
  onPress,
  color = colors.BUTTONDARK,
  textColor: given = colors.TEXTLIGHT,
  icon,
  iconRight,
  word,
  label = word,
  disabled = false,
  style,
  styleText,
  testID,
  children,
}: NuvButtonProps) {
  const press = usePressAfterEditing(() => onPress?.());
  const { width } = useWindowDimensions();
  const atDesk = isDesktopWidth(width);
  const text = givenText ?? (word && columnCount(width) > 1 ? translate._(word) : undefined);
  const textColor = disabled ? colors.LISTGRAYDARK : given;
  return (
    <Pressable
      role="button"
      accessibilityLabel={label === undefined ? text : translate._(label)}
      disabled={disabled}
      aria-disabled={disabled}
      testID={testID}
      onPress={press}
      style={({ pressed }) => [
        styles.button,
        atDesk && styles.atDesk,
        { backgroundColor: disabled ? colors.BUTTONDISABLE : color },
        style,
        pressed && styles.pressed,
      ]}
    >
      {icon ? <Icon name={icon} size={22} color={textColor} /> : null}
      {text ? (
        <Text style={[styles.text, { color: textColor }, styleText]}>{capitalsToTitleCase(text)}</Text>
      ) : null}
      {children}
      {iconRight ? (
        <View style={styles.right}>
          <Icon name={iconRight} size={22} color={textColor} />
        </View>
      ) : null}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: {
    minHeight: 48,
    minWidth: 48,
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderRadius: 8,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
  },
  // As wide as a field, so that it doesn't stretch over a large window. It still fills a dialog and the login.
  atDesk: { maxWidth: 456 },
  pressed: { opacity: 0.75 },
  text: { fontSize: fonts.FONTSIZEBUTTON, fontWeight: 'bold', textAlign: 'center', flexShrink: 1 },
  right: { marginLeft: 'auto' },
});
