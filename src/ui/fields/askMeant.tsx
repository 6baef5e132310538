import { Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { showNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import { DialogBox, show } from '../dialogs/dialogs';
import { awaitMeant } from './editing';

const SAID = ['Tam sayı', 'Küsuratlı'] as const;

/** `use` gets the one that was meant, before anything goes on that has waited for it. Undefined: it is taken back. */
export type AskMeant = (meanings: readonly [string, string], use: (meant?: string) => void) => void;

/** Which of two quantities was meant by "12.500". Large for a thumb, and no answer for Return: it may be a scanner's. */
export const askMeant: AskMeant = (meanings, use) => {
  const answer = show<string>(
    'Miktar',
    close => (
      <DialogBox title="Miktar">
        <Text style={styles.text}>{translate._('Hangisini yazdınız?')}</Text>
        <View style={styles.row}>
          {([0, 1] as const).map(at => (
            // No button of the usual kind: those wait for this answer.
            <Pressable
              key={at}
              role="button"
              accessibilityLabel={`${showNumber(meanings[at])} ${translate._(SAID[at])}`}
              onPress={() => close(meanings[at])}
              style={({ pressed }) => [styles.choice, pressed && styles.pressed]}
            >
              <Text style={styles.number}>{showNumber(meanings[at])}</Text>
              <Text style={styles.said}>{translate._(SAID[at])}</Text>
            </Pressable>
          ))}
        </View>
      </DialogBox>
    ),
    { question: true },
  );
  awaitMeant(
    answer.then(meant => {
      use(meant);
      return meant !== undefined;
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
  said: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTLIGHT },
});
