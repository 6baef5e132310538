import type { FieldRule, Form } from './types';

/** The same rule, but for some records or changes. */
export const skipRuleIf = (
  rule: FieldRule,
  isSkipped: (form: Form, by: FieldRule['alsoRunsFor']) => boolean,
): FieldRule => ({
  ...rule,
  run: (form, app, change) => (isSkipped(form, change.by) ? undefined : rule.run(form, app, change)),
});
