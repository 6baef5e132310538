import type { Form, Rule } from './types';

/** The same rule, but for some records or changes. */
export const unless = (rule: Rule, stop: (f: Form, by: Rule['by']) => boolean): Rule => ({
  ...rule,
  run: (f, io, change) => (stop(f, change.by) ? undefined : rule.run(f, io, change)),
});
