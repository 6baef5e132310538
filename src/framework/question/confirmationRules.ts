import { translate } from '@/core/translate';
import {
  type ConfirmationLine,
  formatConfirmationLine,
  sortConfirmationLines,
} from '@/ui/dialogs/ConfirmationLines';

/*
 * What somebody reads before something is stored: one question, made of what its rules say.
 *
 * A next rule is one function in one list: `documentFacts` (documents/page/question.ts), `facts` of any form (see `defineForm`), or
 * `rules` of service forms (service/form/openService.ts). It is given the record, waits if it has to, and answers nothing, or:
 *
 *   `${translate._('Kasa')}: ${name}`               something usual, in small letters
 *   large('97 013,65 TL', 'Genel Toplam')           whom it is for, or what it comes to
 *   unusual('NYM: 10 kaydedilecek, 7 okutuldu',     what isn't as usual, and what will be stored. If there is another answer, it has
 *     { text: 'Okutulanı Yaz', run })               a button: `run` does it, and the question comes anew with what then holds
 *
 * or several of them. All else is done here: how they look, their order, one button for all answers of one name, and that nobody
 * is asked twice what he has agreed to. A next rule's test is a row in a table, such as that of documents/page/question.test.ts;
 * `asked()` in testing.ts gives all lines of an open record.
 */

export type { ConfirmationLine } from '@/ui/dialogs/ConfirmationLines';

/** Nothing, something usual in small letters, or whatever the functions below make. */
export type RuleAnswer = OptionalText | ConfirmationLine | readonly RuleAnswer[];
export type ConfirmationRule<T> = (record: T) => RuleAnswer | Promise<RuleAnswer>;

type OptionalText = string | false | null | undefined;

/** Whom it is for, and what it comes to: that is checked in a second. `label`: what the text is. */
export const large = (text: OptionalText, label?: string): RuleAnswer =>
  text && { text, label: label && translate._(label), kind: 'large' };

/** What will be stored although it isn't as usual. `other`: another answer to it; the question is asked anew behind that. */
export const warning = (text: OptionalText, alternative?: ConfirmationLine['alternative']): RuleAnswer =>
  text && { text: translate._(text), alternative, kind: 'warning' };

const toLines = (answer: RuleAnswer): readonly ConfirmationLine[] => {
  if (!answer) return [];
  if (typeof answer === 'string') return [{ text: answer, kind: 'small' }];
  return 'kind' in answer ? [answer] : answer.flatMap(toLines);
};
/** In the order in which it is read. */
export const confirmationLines = (answer: RuleAnswer): ConfirmationLine[] =>
  sortConfirmationLines(toLines(answer));

/** What all rules say of a record. */
export const collectConfirmationLines = async <T>(
  rules: readonly ConfirmationRule<T>[],
  record: T,
): Promise<ConfirmationLine[]> => confirmationLines(await Promise.all(rules.map(rule => rule(record))));

/** The same as plain lines. */
export const confirmationTexts = (lines: readonly ConfirmationLine[]): string[] =>
  lines.map(line =>
    line.alternative
      ? `${formatConfirmationLine(line)} [${line.alternative.text}]`
      : formatConfirmationLine(line),
  );
