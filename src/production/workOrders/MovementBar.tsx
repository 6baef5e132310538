import { Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import type { LiveForm } from '@/framework/form/types';
import { movementKinds } from '@/production/movements/movementKinds';
import { Icon } from '@/ui/buttons/Icon';
import { finishEditing } from '@/ui/fields/editing';
import { actionKeyOf } from './movementRules';

/**
 * Shows a large button for each kind of movement that an operator can record for the work order. Nothing while the form
 * is read-only.
 */
export function MovementBar({ form }: { form: LiveForm }) {
  if (form.mode === 'View') return null;
  return (
    <View style={styles.bar}>
      {movementKinds.map(kind => (
        <Pressable
          key={kind.lineKind}
          role="button"
          accessibilityLabel={translate._(kind.title)}
          onPress={() => finishEditing(() => form.emit(`press:${actionKeyOf(kind)}`))}
          style={({ pressed }) => [styles.button, pressed && styles.pressed]}
        >
          <Icon name={kind.icon} size={26} color={colors.TEXTLIGHT} />
          <Text style={styles.text}>{translate._(kind.shortTitle)}</Text>
        </Pressable>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', flexWrap: 'wrap', gap: 6, padding: 8, backgroundColor: colors.TEXTLIGHT },
  button: {
    // The text has to fit, also in large letters.
    flexGrow: 1,
    minHeight: 64,
    paddingHorizontal: 6,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 4,
    borderRadius: 8,
    backgroundColor: colors.BUTTONDARK,
  },
  pressed: { opacity: 0.75 },
  text: { fontSize: fonts.FONTSIZESMALLTEXT, fontWeight: 'bold', color: colors.TEXTLIGHT },
});
