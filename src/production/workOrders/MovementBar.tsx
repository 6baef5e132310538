import { Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import type { LiveForm } from '@/framework/form/types';
import { Icon } from '@/ui/buttons/Icon';
import { finishEditing } from '@/ui/fields/editing';
import { movements } from '../movements/kinds';
import { keyFor } from './movement';

/** What is done at the machine all day: one touch, large enough for a glove. */
export function MovementBar({ form }: { form: LiveForm }) {
  if (form.mode === 'View') return null;
  return (
    <View style={styles.bar}>
      {movements.map(one => (
        <Pressable
          key={one.line}
          role="button"
          accessibilityLabel={translate._(one.text)}
          onPress={() => finishEditing(() => form.emit(`press:${keyFor(one)}`))}
          style={({ pressed }) => [styles.button, pressed && styles.pressed]}
        >
          <Icon name={one.icon} size={26} color={colors.TEXTLIGHT} />
          <Text style={styles.text}>{translate._(one.short)}</Text>
        </Pressable>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', flexWrap: 'wrap', gap: 6, padding: 8, backgroundColor: colors.TEXTLIGHT },
  button: {
    // As wide as its word, in large letters too.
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
