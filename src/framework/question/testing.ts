import {
  type ConfirmationLine,
  type ConfirmationRule,
  collectConfirmationLines,
  confirmationTexts,
} from './confirmationRules';

/** What the question before a save says of an open form, document or service form, line by line. */
export const recordConfirmationTexts = async (record: {
  confirmationLines(): Promise<readonly ConfirmationLine[]>;
}): Promise<string[]> => confirmationTexts(await record.confirmationLines());

/** The same of some rules alone. */
export const ruleConfirmationTexts = async <T>(
  rules: readonly ConfirmationRule<T>[] | undefined,
  record: T,
): Promise<string[]> => confirmationTexts(await collectConfirmationLines(rules!, record));
