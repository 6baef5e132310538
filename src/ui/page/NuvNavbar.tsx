import { Children, type ReactNode } from 'react';
import {
  Pressable,
  type StyleProp,
  StyleSheet,
  Text,
  useWindowDimensions,
  View,
  type ViewStyle,
} from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { usePressAfterEditing } from '@/ui/fields/usePressAfterEditing';
import { Icon } from '../buttons/Icon';
import type { FieldAction } from '../fields/Field';
import { estimateTextWidth } from './textWidth';

function navbarHeight(screenHeight: number): number {
  if (screenHeight > 2000) return 100;
  if (screenHeight > 1000) return 80;
  return screenHeight > 700 ? 60 : 48;
}

const BUTTON_WIDTH = 48;
const EDGE_SPACE = 8;
const NAME_GAP = 6;

/** Returns how much wider an action becomes by its name. */
const nameWidth = (name: string) => estimateTextWidth(name, fonts.FONTSIZETEXT, true) + 3 * NAME_GAP;

interface Props {
  title: string;
  /** Called at a tap on the arrow or the title. Without it there is no arrow. */
  onBack?: () => void;
  actions?: FieldAction[];
  /** Shows the names of the actions beside their icons, if the title leaves room for all of them. */
  namesActions?: boolean;
  /** More controls, to the right of the actions. */
  children?: ReactNode;
  style?: StyleProp<ViewStyle>;
}

/** Shows the bar at the top of a screen: back arrow and title at the left, actions at the right. */
export function NuvNavbar({ title, onBack, actions = [], namesActions, children, style }: Props) {
  const window = useWindowDimensions();
  const minHeight = navbarHeight(window.height);
  const text = translate._(title);
  const buttons = actions.length + Children.toArray(children).length + (onBack ? 1 : 0);
  const room = window.width - EDGE_SPACE - BUTTON_WIDTH * buttons;
  const titleWidth = estimateTextWidth(text, fonts.FONTSIZENAVBAR, true);
  const isLong = titleWidth > room;
  const namesWidth = actions.reduce((sum, { label }) => sum + nameWidth(translate._(label)), 0);
  const hasNames = namesActions && titleWidth + namesWidth <= room;
  const heading = (
    <Text role="heading" numberOfLines={isLong ? 2 : 1} style={[styles.title, isLong && styles.long]}>
      {text}
    </Text>
  );
  return (
    <View style={[styles.bar, style]}>
      {onBack ? (
        <>
          <BarButton icon="arrow-back" label="Geri" onPress={onBack} />
          {/* The title can be tapped too, but for screen readers only the arrow is a button. */}
          <Pressable tabIndex={-1} onPress={onBack} style={[styles.left, { minHeight }]}>
            {heading}
          </Pressable>
        </>
      ) : (
        <View style={[styles.left, styles.alone, { minHeight }]}>{heading}</View>
      )}
      {actions.map(action => (
        <BarButton key={action.label} {...action} hasName={hasNames} />
      ))}
      {children}
    </View>
  );
}

function BarButton({ icon, label, onPress, testID, hasName }: FieldAction & { hasName?: boolean }) {
  return (
    <Pressable
      role="button"
      accessibilityLabel={translate._(label)}
      testID={testID}
      onPress={usePressAfterEditing(onPress)}
      style={({ pressed }) => [styles.button, pressed && styles.pressed]}
    >
      <Icon name={icon} size={26} color={colors.TEXTLIGHT} />
      {hasName ? <Text style={styles.name}>{translate._(label)}</Text> : null}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'center', backgroundColor: colors.BUTTONDARK },
  left: { flex: 1, justifyContent: 'center', paddingRight: 8 },
  alone: { paddingLeft: 16 },
  title: { fontSize: fonts.FONTSIZENAVBAR, fontWeight: 'bold', color: colors.TEXTLIGHT },
  long: { fontSize: fonts.FONTSIZETEXT },
  button: {
    minWidth: BUTTON_WIDTH,
    minHeight: 48,
    flexDirection: 'row',
    gap: NAME_GAP,
    alignItems: 'center',
    justifyContent: 'center',
  },
  name: {
    paddingRight: 2 * NAME_GAP,
    fontSize: fonts.FONTSIZETEXT,
    fontWeight: 'bold',
    color: colors.TEXTLIGHT,
  },
  pressed: { backgroundColor: '#0b628c' },
});
