import type { FieldRule, Form } from './types';

/** The same rule, but for some records or changes. */
export const unless = (
  rule: FieldRule,
  stop: (form: Form, by: FieldRule['runsFor']) => boolean,
): FieldRule => ({
  ...rule,
  run: (form, app, change) => (stop(form, change.by) ? undefined : rule.run(form, app, change)),
});
