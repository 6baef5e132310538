import { Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { type Big, decimalMark, toBig } from '@/core/numbers';
import { translate } from '@/core/translate';
import { askForNumberOnKeypad } from '@/ui/dialogs/numberKeypad';
import type { IconName } from '@/utils/images/icons';
import { Icon } from '../buttons/Icon';
import { askForNumber } from '../dialogs/dialogs';
import { finishEditing } from './editing';
import { type FieldProps, FieldShell, fieldTestID } from './Field';
import { formatForDisplay } from './numberTyping';

interface NuvStepperProps
  extends Omit<FieldProps<string | number | null | undefined, string>, 'placeholder'> {
  min?: number;
  max?: number;
  step?: number;
  decimals?: number;
  /** A tap on the number opens large keys, for people with gloves. */
  usesKeypad?: boolean;
  /** Called with true when the user begins to type the number in a dialog, and with false when that is closed. */
  onTyping?: (isTyping: boolean) => void;
}

/** Lets the user change a number by the buttons − and +, or type it in a dialog after a tap on it. */
export function NuvStepper({ min = 0, max, step = 1, decimals = 0, usesKeypad, ...p }: NuvStepperProps) {
  const number = toBig(p.value);
  const text = formatForDisplay(p.value, { decimals, decimalMark: decimalMark() });
  const label = translate._(p.label);

  /** Reports the number, moved to `min` or `max` if it is outside. Does nothing if the number is the same as before. */
  function changeTo(next: Big) {
    const atLeastMin = next.lt(min) ? toBig(min)! : next;
    const value = max !== undefined && atLeastMin.gt(max) ? toBig(max)! : atLeastMin;
    if (number?.eq(value)) return;
    p.onChange(value.toFixed());
    p.onDone?.(value.toFixed());
  }

  /** Asks the user for the number and reports it. Reports nothing if he leaves. */
  async function askForValue() {
    p.onTyping?.(true);
    const rules = { decimals, min, limit: max };
    const typed = toBig(
      await (usesKeypad
        ? askForNumberOnKeypad({ title: p.label, value: number?.toFixed(), ...rules })
        : askForNumber({ title: p.label, value: p.value, ...rules })),
    );
    if (typed) changeTo(typed);
    p.onTyping?.(false);
  }

  /** Draws a button that adds `difference` to the number; disabled at `min` or `max`. */
  const renderStepButton = (icon: IconName, name: string, difference: number) => {
    const end = difference < 0 ? min : max;
    const atEnd = end !== undefined && number?.eq(end);
    const disabled = p.readonly || atEnd;
    return (
      <Pressable
        role="button"
        accessibilityLabel={`${label}: ${translate._(name)}`}
        disabled={disabled}
        aria-disabled={disabled}
        onPress={() => {
          finishEditing();
          changeTo((number ?? toBig(min)!).plus(difference));
        }}
        style={({ pressed }) => [styles.button, disabled && styles.pale, pressed && styles.pressed]}
      >
        <Icon name={icon} size={22} color={colors.BUTTONDARK} />
      </Pressable>
    );
  };

  return (
    <FieldShell {...p}>
      <View role="group" accessibilityLabel={label} style={styles.row}>
        {renderStepButton('remove', 'Azalt', -step)}
        <Pressable
          role="button"
          accessibilityLabel={`${label}: ${text}`}
          aria-live="polite"
          disabled={p.readonly}
          aria-disabled={p.readonly}
          testID={fieldTestID(p.testID, p.readonly)}
          onPress={() => void askForValue()}
          style={({ pressed }) => [styles.number, pressed && styles.pressed]}
        >
          <Text numberOfLines={1} style={styles.text}>
            {text || '–'}
          </Text>
        </Pressable>
        {renderStepButton('add', 'Artır', step)}
      </View>
    </FieldShell>
  );
}

const styles = StyleSheet.create({
  row: { flex: 1, flexDirection: 'row', alignItems: 'center' },
  button: { width: 52, minHeight: 46, alignItems: 'center', justifyContent: 'center' },
  pale: { opacity: 0.35 },
  pressed: { opacity: 0.6 },
  number: { flex: 1, minWidth: 44, minHeight: 46, alignItems: 'center', justifyContent: 'center' },
  text: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTINPUTTEXT },
});
