import {
  type ConfirmationLine,
  type ConfirmationRule,
  collectConfirmationLines,
  confirmationTexts,
} from './confirmationRules';

/** Returns what the question before a save says of an open form, document or service form, line by line. */
export const recordConfirmationTexts = async (record: {
  confirmationLines(): Promise<readonly ConfirmationLine[]>;
}): Promise<string[]> => confirmationTexts(await record.confirmationLines());

/** Returns what these rules alone say of a record, line by line. */
export const ruleConfirmationTexts = async <T>(
  rules: readonly ConfirmationRule<T>[] | undefined,
  record: T,
): Promise<string[]> => confirmationTexts(await collectConfirmationLines(rules!, record));
