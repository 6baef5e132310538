import { type ComponentRef, type ReactNode, useRef, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { decimalMark } from '@/core/numbers';
import { translate } from '@/core/translate';
import { KeyPad } from '@/ui/buttons/KeyPad';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askIntendedQuantity } from '@/ui/fields/askIntendedQuantity';
import {
  applyTyping,
  findNumberProblem,
  formatForKeypad,
  type NumberRules,
  parseShownNumber,
  possibleMeanings,
  type TypedNumber,
} from '@/ui/fields/numberTyping';
import { useTooLowForDialog } from '@/ui/page/columns';
import { DialogBox, openDialog } from './dialogs';
import { type KeypadNumber, useKeyboardForKeypad } from './keyboardForKeypad';

interface KeypadQuestion extends Omit<NumberRules, 'decimalMark' | 'minDecimals'> {
  title?: string;
  text?: string;
  value?: string;
  /** Draws something under the number that depends on it. */
  renderBelow?: (value: string) => ReactNode;
}

/**
 * Asks the user for a number on large keys, and waits. Returns it as text with a decimal point, '0' if he confirms
 * without typing; undefined if he leaves. `value` is proposed at first.
 */
export const askForNumberOnKeypad = (question: KeypadQuestion = {}): Promise<string | undefined> =>
  openDialog<string>(question.title ?? 'Numaratör', close => <KeypadDialog {...question} close={close} />, {
    isQuestion: true,
  });

const EMPTY: TypedNumber = { text: '', typedText: '' };

function KeypadDialog({
  title = 'Numaratör',
  text: message,
  value = '0',
  renderBelow,
  close,
  min = 0,
  ...otherRules
}: KeypadQuestion & { close: (answer?: string) => void }) {
  const rules = { min, ...otherRules, decimalMark: decimalMark() };
  const [number, setNumber] = useState<KeypadNumber>(() => {
    const text = value.replace('.', rules.decimalMark);
    return { text, typedText: text, isProposed: value !== '0' };
  });
  const { isProposed } = number;
  const text = formatForKeypad(number.text);
  const currentValue = parseShownNumber(text) ?? '0';
  const problem = isProposed ? undefined : findNumberProblem(text, rules);
  /** Takes the text after a key was pressed. The first key replaces a proposed number. */
  const typeText = (next: string) => {
    const key = isProposed && next.slice(number.text.length);
    setNumber(key ? applyTyping(EMPTY, key, rules) : applyTyping(number, next, rules));
  };
  /**
   * Closes the dialog with the number. Asks first which one the user meant if it can be read in two ways. Does nothing
   * while the number is invalid.
   */
  const confirm = () => {
    const meanings = isProposed ? undefined : possibleMeanings(number.typedText, rules);
    if (meanings) askIntendedQuantity(meanings, meant => meant && close(meant));
    else if (!problem) close(currentValue);
  };
  const keypad = useRef<ComponentRef<typeof View>>(null);
  const isLowWindow = useTooLowForDialog();
  useKeyboardForKeypad({ keypad, number, setNumber, typeText, confirm });
  return (
    <DialogBox
      title={title}
      buttons={[
        { text: 'Tamam', color: colors.ACTIONPOSITIVE, disabled: !!problem, onPress: confirm },
        { text: 'Vazgeç', color: colors.ACTIONNEGATIVE, onPress: () => close() },
      ]}
    >
      <View style={isLowWindow && styles.beside}>
        <View style={isLowWindow && styles.half}>
          {message ? <Text style={styles.text}>{translate._(message)}</Text> : null}
          <View style={styles.line}>
            <Text testID="numarator" role="status" style={[styles.value, isProposed && styles.proposed]}>
              {text}
            </Text>
            <NuvButton
              icon="close"
              testID="numarator-temizle"
              label={translate._('Temizle')}
              color={colors.ACTIONNEGATIVE}
              onPress={() => setNumber(EMPTY)}
            />
          </View>
          <Text role="alert" style={styles.wrong}>
            {problem && translate._(problem)}
          </Text>
          {renderBelow?.(currentValue)}
        </View>
        <View ref={keypad} style={isLowWindow && styles.half}>
          <KeyPad text={number.text} onChange={typeText} />
        </View>
      </View>
    </DialogBox>
  );
}

const styles = StyleSheet.create({
  // On its side a phone shows all keys only beside the number.
  beside: { flexDirection: 'row', gap: 16 },
  half: { flex: 1 },
  text: {
    paddingBottom: 12,
    fontSize: fonts.FONTSIZETEXTMODAL,
    textAlign: 'center',
    color: colors.TEXTMODAL,
  },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  value: {
    flex: 1,
    minHeight: 48,
    lineHeight: 48,
    borderRadius: 8,
    fontSize: 26,
    fontWeight: 'bold',
    textAlign: 'center',
    color: colors.TEXTDARK,
    backgroundColor: colors.DISABLEDBACKGROUND,
  },
  proposed: { color: colors.TEXTINFO },
  // Its place is kept: no key moves under the thumb.
  wrong: {
    minHeight: 24,
    lineHeight: 24,
    fontSize: fonts.FONTSIZETEXT,
    textAlign: 'center',
    color: colors.TEXTERROR,
  },
});
