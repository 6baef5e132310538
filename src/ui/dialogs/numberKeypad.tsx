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
  value: proposed = '0',
  renderBelow,
  close,
  min = 0,
  ...otherRules
}: KeypadQuestion & { close: (answer?: string) => void }) {
  const rules = { min, ...otherRules, decimalMark: decimalMark() };
  const [initialNumber] = useState<KeypadNumber>(() => {
    const text = proposed.replace('.', rules.decimalMark);
    return { text, typedText: text, isProposed: proposed !== '0' };
  });
  const [number, setNumber] = useState(initialNumber);
  const { isProposed } = number;
  /** Returns the number as it is shown, its value, and why it is invalid. */
  const readNumber = (entered: KeypadNumber) => {
    const text = formatForKeypad(entered.text);
    const problem = entered.isProposed ? undefined : findNumberProblem(text, rules);
    return { text, value: parseShownNumber(text) ?? '0', problem };
  };
  const { text, value: currentValue, problem } = readNumber(number);
  /** Takes the text after a key was pressed. The first key replaces a proposed number. */
  const typeText = (next: string) => {
    const key = isProposed && next.slice(number.text.length);
    setNumber(key ? applyTyping(EMPTY, key, rules) : applyTyping(number, next, rules));
  };
  /**
   * Closes the dialog with the number. Asks first which one the user meant if it can be read in two ways. Returns false,
   * and does nothing, if the number is invalid.
   */
  const confirm = (entered = number): boolean => {
    const meanings = entered.isProposed ? undefined : possibleMeanings(entered.typedText, rules);
    const { value, problem } = readNumber(entered);
    if (meanings) askIntendedQuantity(meanings, meant => meant && close(meant));
    else if (!problem) close(value);
    return !!meanings || !problem;
  };
  const finishBeforeScan = (entered: KeypadNumber): boolean => {
    if (entered !== initialNumber && entered.text) return confirm(entered);
    close();
    return true;
  };
  const keypad = useRef<ComponentRef<typeof View>>(null);
  const isLowWindow = useTooLowForDialog();
  useKeyboardForKeypad({ keypad, number, setNumber, typeText, confirm, finishBeforeScan });
  return (
    <DialogBox
      title={title}
      buttons={[
        { text: 'Tamam', color: colors.ACTIONPOSITIVE, disabled: !!problem, onPress: () => confirm() },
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
