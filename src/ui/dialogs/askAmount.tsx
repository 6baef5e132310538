/*
 * Asks for a number on large keys and returns it as text. One state holds the entry: the key pad
 * and the clear button change it, `useNumberKeys` gets the same functions, and the number on
 * display, its problem and the value for `below` are worked out from it at each drawing. A value
 * from the caller counts as proposed until the user changes it, and until then it isn't checked
 * against the rules. If `meaningsOf` finds several readings of the entry, the user chooses one
 * before the dialog closes.
 */
import { type ComponentRef, type ReactNode, useRef, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { decimalMark } from '@/core/numbers';
import { translate } from '@/core/translate';
import { KeyPad } from '../buttons/KeyPad';
import { NuvButton } from '../buttons/NuvButton';
import { askMeant } from '../fields/askMeant';
import {
  meaningsOf,
  type NumberRules,
  padText,
  type Typed,
  typedValue,
  typeNumber,
  wrongIn,
} from '../fields/numberTyping';
import { useLowWindow } from '../page/columns';
import { DialogBox, show } from './dialogs';
import { type Shown, useNumberKeys } from './numberKeys';

/**
 * Callers can't set the decimal mark, which comes from `decimalMark()`, nor `least`.
 */
interface Wanted extends Omit<NumberRules, 'mark' | 'least'> {
  title?: string;
  text?: string;
  /**
   * Written with a decimal point. "0", also the default, isn't a proposal, so it is checked like a
   * typed number.
   */
  value?: string;
  /** Under the number: what follows from it. */
  below?: (value: string) => ReactNode;
}

/** A number typed with a thumb on large keys. Undefined: it was given up. */
export const askAmount = (wanted: Wanted = {}): Promise<string | undefined> =>
  show<string>(wanted.title ?? 'Numaratör', close => <Pad {...wanted} close={close} />, { question: true });

/**
 * Has no `isProposed`, so an entry that starts from here is checked against the rules.
 */
const NOTHING: Typed = { text: '', raw: '' };

function Pad({
  title = 'Numaratör',
  text: about,
  value = '0',
  below,
  close,
  min = 0,
  ...more
}: Wanted & { close: (answer?: string) => void }) {
  const rules = { min, ...more, mark: decimalMark() };
  const [shown, setShown] = useState<Shown>(() => {
    const text = value.replace('.', rules.mark);
    return { text, raw: text, isProposed: value !== '0' };
  });
  const { isProposed } = shown;
  // Only for display, checks and the answer. Keys go on from `shown.text`, without the padding.
  const text = padText(shown.text);
  const typed = typedValue(text) ?? '0';
  const wrong = isProposed ? undefined : wrongIn(text, rules);
  // Gets the whole text after a key, not the key alone. Over a proposed 480, the key 2 makes
  // "4802": what follows the first three characters is "2", which starts a new number. A deletion
  // leaves nothing after them, so it shortens the proposal instead.
  const type = (next: string) => {
    const key = isProposed && next.slice(shown.text.length);
    setShown(key ? typeNumber(NOTHING, key, rules) : typeNumber(shown, next, rules));
  };
  const done = () => {
    const meanings = isProposed ? undefined : meaningsOf(shown.raw, rules);
    // Without a choice the dialog stays open with its entry. `wrong` is tested below although it
    // disables the button, because `useNumberKeys` can call `done` too.
    if (meanings) askMeant(meanings, meant => meant && close(meant));
    else if (!wrong) close(typed);
  };
  const box = useRef<ComponentRef<typeof View>>(null);
  const isLow = useLowWindow();
  useNumberKeys({ box, shown, show: setShown, type, done });
  return (
    <DialogBox
      title={title}
      buttons={[
        { text: 'Tamam', color: colors.ACTIONPOSITIVE, disabled: !!wrong, onPress: done },
        { text: 'Vazgeç', color: colors.ACTIONNEGATIVE, onPress: () => close() },
      ]}
    >
      <View style={isLow && styles.beside}>
        <View style={isLow && styles.half}>
          {about ? <Text style={styles.text}>{translate._(about)}</Text> : null}
          <View style={styles.line}>
            <Text testID="numarator" role="status" style={[styles.value, isProposed && styles.proposed]}>
              {text}
            </Text>
            <NuvButton
              icon="close"
              testID="numarator-temizle"
              label={translate._('Temizle')}
              color={colors.ACTIONNEGATIVE}
              onPress={() => setShown(NOTHING)}
            />
          </View>
          <Text role="alert" style={styles.wrong}>
            {wrong && translate._(wrong)}
          </Text>
          {below?.(typed)}
        </View>
        <View ref={box} style={isLow && styles.half}>
          <KeyPad text={shown.text} onType={type} />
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
