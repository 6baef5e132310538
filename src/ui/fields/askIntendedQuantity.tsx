import { Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { formatNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import { DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import { holdActionsUntilAnswered } from './editing';

const MEANING_LABELS = ['Tam sayı', 'Küsuratlı'] as const;

/** `use` gets the one that was meant, before anything goes on that has waited for it. Undefined: it is taken back. */
export type AskIntendedNumber = (meanings: readonly [string, string], use: (meant?: string) => void) => void;

/** Which of several readings was meant. Large for a thumb, and no answer for Return: it may be a scanner's. */
export const pickTypedMeaning = (readings: readonly (readonly [text: string, said: string])[]) =>
  openDialog<number>(
    'Miktar',
    close => (
      <DialogBox title="Miktar">
        <Text style={styles.text}>{translate._('Hangisini yazdınız?')}</Text>
        <View style={styles.row}>
          {readings.map(([text, label], at) => (
            // No button of the usual kind: those wait for this answer.
            <Pressable
              key={label}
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

/** Which of two quantities was meant by "12.500". */
export const askIntendedQuantity: AskIntendedNumber = (meanings, onAnswer) => {
  const answer = pickTypedMeaning(
    meanings.map((one, at) => [formatNumber(one), translate._(MEANING_LABELS[at]!)]),
  );
  holdActionsUntilAnswered(
    answer.then((at = -1) => {
      const intended = meanings[at];
      onAnswer(intended);
      return intended !== undefined;
    }),
  );
};

const styles = StyleSheet.create({
  text: {
    paddingBottom: 12,
    fontSize: fonts.FONTSIZETEXTMODAL,
    textAlign: 'center',
    color: colors.TEXTMODAL,
  },
  row: { flexDirection: 'row', gap: 8 },
  choice: {
    flex: 1,
    minHeight: 88,
    padding: 8,
    gap: 4,
    borderRadius: 8,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.BUTTONDARK,
  },
  pressed: { opacity: 0.75 },
  number: { fontSize: 26, fontWeight: 'bold', color: colors.TEXTLIGHT },
  said: { fontSize: fonts.FONTSIZETEXT, textAlign: 'center', color: colors.TEXTLIGHT },
});
