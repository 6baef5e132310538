/*
 * Changes a relative of an employee, with fields that depend on each other in two steps.
 * `yakinlikderecesi` decides whether `agiuygulansin` can be changed, and `agiuygulansin` whether
 * the two dates can. The states lock the fields, while the rule below resets values that no longer
 * fit.
 */
import { isYes } from '@/core/flags';
import type { EmployeeRelative } from '@/core/records/personnel';
import { defineForm } from '@/framework/form/defineForm';
import { lockedWhen } from '@/framework/form/vouchers';
import { copyRegistrationNumberRule, requireEmployee } from '@/framework/records/employee';

/**
 * Kept as text, because both comparisons below turn the field's value into text first. So 2 and
 * '2' count as the same.
 */
const CHILD = '2';

/** Changes a relative of an employee. */
export const EmployeeRelativeForm = defineForm<EmployeeRelative>({
  code: 'Per1101',
  title: 'Personel Yakını',
  template: ['per1101', 'SHS'],
  api: 'per_personel_yakini',
  emptiedInCopy: ['sicilno'],
  // The end date is the last day of the current year: if today is 2031-05-17, `slice` keeps 2031
  // and the field gets 2031-12-31.
  initialValues: form => ({
    _key_sis_sube: 0,
    agibitistarihi: `${form.defaults.today.slice(0, 4)}-12-31`,
  }),
  fieldStates(form) {
    const isChild = String(form.values.yakinlikderecesi) === CHILD;
    return {
      ...lockedWhen('cocukdurumu agiuygulansin', !isChild),
      ...lockedWhen('agibaslangictarihi agibitistarihi', !isYes(form.values.agiuygulansin)),
    };
  },
  rules: [
    copyRegistrationNumberRule,
    {
      // Only children have these fields, so they are emptied for others, who couldn't change them.
      on: 'yakinlikderecesi',
      run: (_, __, { value }) =>
        String(value) === CHILD ? undefined : { set: { agiuygulansin: 'H', cocukdurumu: null } },
    },
  ],
  saveChecks: [requireEmployee, 'requiredFields'],
});
