import type { FieldRule, Form } from './types';

/**
 * Returns a rule that does the same, except where `isSkipped` returns true for the form and for who made the change.
 */
export const skipRuleIf = (
  rule: FieldRule,
  isSkipped: (form: Form, by: FieldRule['alsoRunsFor']) => boolean,
): FieldRule => ({
  ...rule,
  run: (form, app, change) => (isSkipped(form, change.by) ? undefined : rule.run(form, app, change)),
});
