import { translate } from '@/core/translate';
import {
  type ConfirmationLine,
  formatConfirmationLine,
  sortConfirmationLines,
} from '@/ui/dialogs/ConfirmationLines';

/*
 * The question before a save shows lines about the record, so that the user sees a mistake before it is stored. Rules
 * make these lines.
 *
 * To add a line, add a function to the rules of your screen: docs/guide.md tells where they are. It gets the record and
 * returns one of these, or an array of them. It may be async.
 *
 *      undefined, false or ''                                 no line
 *      `${translate._('Kasa')}: ${name}`                      an ordinary line; translate it yourself
 *      large('97 013,65 TL', 'Genel Toplam')                  what the user checks first: a name or a total
 *      warning('NYM: 10 kaydedilecek, 7 okutuldu')            something unusual that would be saved
 *      warning('NYM: 10 kaydedilecek, 7 okutuldu',            the same with a button. `apply` changes the record, then the
 *        { text: 'Okutulanı Yaz', apply })                    question is asked again. It may return a text to show there.
 *
 * Order, looks, and asking again if the record has changed need nothing from you.
 */

export type { ConfirmationLine } from '@/ui/dialogs/ConfirmationLines';

/** What a rule returns: nothing, a text for an ordinary line, `large(…)`, `warning(…)`, or several of them. */
export type RuleAnswer = OptionalText | ConfirmationLine | readonly RuleAnswer[];
/** A function that returns what the question before a save says of a record. */
export type ConfirmationRule<T> = (record: T) => RuleAnswer | Promise<RuleAnswer>;

type OptionalText = string | false | null | undefined;

/**
 * Creates a line in large letters, for what the user checks first: whom the record is for, and its total. `label`: what
 * the text is. Nothing without a text.
 */
export const large = (text: OptionalText, label?: string): RuleAnswer =>
  text && { text, label: label && translate._(label), kind: 'large' };

/**
 * Creates a line for something unusual that will be saved. `alternative`: a button that changes the record;
 * then the question is asked again. Nothing without a text.
 */
export const warning = (text: OptionalText, alternative?: ConfirmationLine['alternative']): RuleAnswer =>
  text && { text: translate._(text), alternative, kind: 'warning' };

/** Returns the lines in an answer, however deep they are nested. */
const toLines = (answer: RuleAnswer): readonly ConfirmationLine[] => {
  if (!answer) return [];
  if (typeof answer === 'string') return [{ text: answer, kind: 'small' }];
  return 'kind' in answer ? [answer] : answer.flatMap(toLines);
};
/** Returns the lines in an answer, in the order in which the question shows them. */
export const confirmationLines = (answer: RuleAnswer): ConfirmationLine[] =>
  sortConfirmationLines(toLines(answer));

/** Returns what all rules say of a record, in the order in which the question shows it. */
export const collectConfirmationLines = async <T>(
  rules: readonly ConfirmationRule<T>[],
  record: T,
): Promise<ConfirmationLine[]> => confirmationLines(await Promise.all(rules.map(rule => rule(record))));

/** Returns the lines as plain texts, with the button of a line in brackets. */
export const confirmationTexts = (lines: readonly ConfirmationLine[]): string[] =>
  lines.map(line =>
    line.alternative
      ? `${formatConfirmationLine(line)} [${line.alternative.text}]`
      : formatConfirmationLine(line),
  );
