import { StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { NuvButton } from '@/ui/buttons/NuvButton';

/**
 * In the order in which they are read: the question, the kind of record, whom it is for and what it comes to, other
 * details, warnings.
 */
const KINDS = ['question', 'recordKind', 'large', 'small', 'warning'] as const;

/** One line of the question before something is stored. */
export interface ConfirmationLine {
  text: string;
  /** Says what the text is, in smaller letters before it. */
  label?: string;
  kind: (typeof KINDS)[number];
  /**
   * Another answer, as a button beside a warning. `apply` changes the record; then the question is asked again, with
   * the text that `apply` may return as a further warning.
   */
  alternative?: { text: string; apply(): void | Promise<void> | Promise<string | undefined> };
}

/** Returns the lines in the order in which they are read. */
export const sortConfirmationLines = (lines: readonly ConfirmationLine[]): ConfirmationLine[] =>
  KINDS.flatMap(kind => lines.filter(line => line.kind === kind));

/** Returns "label: text", or only the text if there is no label. */
export const formatConfirmationLine = ({ label, text }: ConfirmationLine): string =>
  label ? `${label}: ${text}` : text;

/**
 * Returns the text with non-breaking spaces in its amounts: "1 800,00" at the end of a line would be read as 800,00 on
 * the next one.
 */
export const withUnbreakableAmounts = (text: string) =>
  text.replace(/(\d) (?=\d{3}(?!\d)|(TL|[A-Z]{3}|[₺$€£])(?!\w))/g, '$1\u00a0');

/** In a lower window not all lines are in view, so the least important ones come last. */
const SMALL_WINDOW_HEIGHT = 600;

interface Props {
  lines: readonly ConfirmationLine[];
  onChoice: (choice: string) => void;
}

/**
 * Draws the lines of a question, its warnings apart from the others. Calls `onChoice` with the text of the alternative
 * that the user presses.
 */
export function ConfirmationLines({ lines, onChoice }: Props) {
  const { height, fontScale } = useWindowDimensions();
  /** Draws all lines of these kinds, kind by kind. */
  const renderLines = (...kinds: Exclude<ConfirmationLine['kind'], 'warning'>[]) =>
    kinds.flatMap(kind =>
      lines
        .filter(line => line.kind === kind)
        .map(({ label, text }, at) => (
          <Text
            key={kind + at}
            maxFontSizeMultiplier={kind === 'large' ? 1.2 : undefined}
            style={styles[kind]}
          >
            {label ? <Text style={styles.label}>{`${label}: `}</Text> : null}
            {withUnbreakableAmounts(text)}
          </Text>
        )),
    );
  const warnings = lines.filter(({ kind }) => kind === 'warning');
  const isSmallWindow = height / fontScale < SMALL_WINDOW_HEIGHT;
  return (
    <>
      {isSmallWindow
        ? renderLines('recordKind', 'large')
        : renderLines('question', 'recordKind', 'large', 'small')}
      {warnings.length ? (
        <View style={styles.apart}>
          {warnings.map((line, at) => (
            <View key={at} style={styles.line}>
              <Text style={styles.warning}>{withUnbreakableAmounts(formatConfirmationLine(line))}</Text>
              {/* One button does all that is called the same. */}
              {line.alternative &&
              !warnings
                .slice(at + 1)
                .some(({ alternative }) => alternative?.text === line.alternative!.text) ? (
                <NuvButton
                  text={translate._(line.alternative.text)}
                  testID={line.alternative.text}
                  color={colors.ALERTWARNINGBACKGROUND}
                  onPress={() => onChoice(line.alternative!.text)}
                  style={styles.other}
                />
              ) : null}
            </View>
          ))}
        </View>
      ) : null}
      {isSmallWindow ? renderLines('small', 'question') : null}
    </>
  );
}

const text = { fontSize: fonts.FONTSIZESMALLTEXT, lineHeight: 20, color: colors.TEXTMODAL } as const;
const usual = { ...text, textAlign: 'center', paddingBottom: 2 } as const;

const styles = StyleSheet.create({
  question: { ...usual, color: colors.LISTGRAYDARK, paddingBottom: 6 },
  recordKind: usual,
  large: { ...usual, fontSize: 20, lineHeight: 26, fontWeight: 'bold' },
  small: usual,
  label: { fontSize: fonts.FONTSIZESMALLTEXT, fontWeight: 'normal' },
  apart: {
    marginVertical: 8,
    paddingLeft: 10,
    gap: 6,
    borderLeftWidth: 4,
    borderColor: colors.ALERTWARNINGBACKGROUND,
  },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8 },
  warning: {
    ...text,
    flexGrow: 1,
    flexShrink: 1,
    flexBasis: 160,
    fontWeight: 'bold',
    color: colors.ALERTWARNINGBACKGROUND,
  },
  other: { flexShrink: 1, marginLeft: 'auto', paddingHorizontal: 10 },
});
