import { Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { formatNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import { playErrorSound } from '@/platform/sound';
import { DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import { holdActionsUntilAnswered } from './editing';

const MEANING_LABELS = ['Tam sayı', 'Küsuratlı'] as const;

/** See `askIntendedQuantity`. */
export type AskIntendedNumber = (
  meanings: readonly [string, string],
  onAnswer: (intended?: string) => void,
) => void;

/**
 * Asks the user which of several meanings a typed number has, with a sound, as whoever scans doesn't look at the screen,
 * and waits. Returns the index of the one he picks;
 * undefined if he leaves. Shows the labels as they are, not translated. The return key picks none, because it may be a
 * scanner's. `about`: what the number was typed for, if that isn't in view. `question`: translated.
 */
export const pickTypedMeaning = (
  meanings: readonly (readonly [text: string, label: string])[],
  { about, question = translate._('Hangisini yazdınız?') }: { about?: string; question?: string } = {},
): Promise<number | undefined> => {
  void playErrorSound();
  return openDialog<number>(
    'Miktar',
    close => (
      <DialogBox title="Miktar">
        {about ? <Text style={[styles.text, styles.about]}>{about}</Text> : null}
        <Text style={styles.text}>{question}</Text>
        <View style={styles.row}>
          {meanings.map(([text, label], at) => (
            // Not a NuvButton, because those wait for this answer.
            <Pressable
              key={`${text} ${label}`}
              role="button"
              accessibilityLabel={`${text} ${label}`}
              onPress={() => close(at)}
              style={({ pressed }) => [styles.choice, pressed && styles.pressed]}
            >
              <Text style={styles.number}>{text}</Text>
              <Text style={styles.said}>{label}</Text>
            </Pressable>
          ))}
        </View>
      </DialogBox>
    ),
    { isQuestion: true, opensOverQuestion: true },
  );
};

/**
 * Asks the user which of two quantities he meant by a text such as "12.500", and waits. Undefined if he closes the
 * question.
 */
export async function pickIntendedQuantity(meanings: readonly [string, string]): Promise<string | undefined> {
  const choices = meanings.map((one, at) => [formatNumber(one), translate._(MEANING_LABELS[at]!)] as const);
  return meanings[(await pickTypedMeaning(choices)) ?? -1];
}

/**
 * Does the same without waiting: calls `onAnswer` with the quantity, or with undefined if the user closes the question.
 * Presses of other buttons wait until then.
 */
export const askIntendedQuantity: AskIntendedNumber = (meanings, onAnswer) =>
  holdActionsUntilAnswered(
    pickIntendedQuantity(meanings).then(intended => {
      onAnswer(intended);
      return intended !== undefined;
    }),
  );

const styles = StyleSheet.create({
  text: {
    paddingBottom: 12,
    fontSize: fonts.FONTSIZETEXTMODAL,
    textAlign: 'center',
    color: colors.TEXTMODAL,
  },
  about: { fontWeight: 'bold' },
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  // A long code has a line to itself, and is broken if it is longer than that.
  choice: {
    flexGrow: 1,
    flexShrink: 1,
    minWidth: '45%',
    minHeight: 88,
    padding: 8,
    gap: 4,
    borderRadius: 8,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.BUTTONDARK,
  },
  pressed: { opacity: 0.75 },
  number: {
    maxWidth: '100%',
    fontSize: 26,
    fontWeight: 'bold',
    textAlign: 'center',
    color: colors.TEXTLIGHT,
  },
  said: { fontSize: fonts.FONTSIZETEXT, textAlign: 'center', color: colors.TEXTLIGHT },
});
