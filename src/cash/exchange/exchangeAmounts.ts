import { type Big, toBigOrZero } from '@/core/numbers';
import { type Origins, typedByUser } from '@/framework/form/origins';
import { fieldToCompute, isInMainCurrency, rateBetween, roundAmount } from '@/framework/form/rates';
import type { Form, LinkedFields } from '@/framework/form/types';

/** By value: what it is multiplied with, and the two on the other side. */
const RELATED_FIELDS: Record<string, [own: string, ...others: [string, string]]> = {
  dovizkuru: ['tutari', 'tutari2', 'dovizkuru2'],
  dovizkuru2: ['tutari2', 'tutari', 'dovizkuru'],
  tutari: ['dovizkuru', 'tutari2', 'dovizkuru2'],
  tutari2: ['dovizkuru2', 'tutari', 'dovizkuru'],
};
const LINKED_FIELDS = Object.keys(RELATED_FIELDS);
const isRateField = (name: string) => name.startsWith('dovizkuru');
const RATE_FIELDS = LINKED_FIELDS.filter(isRateField);

/** The value that gives way: what somebody has counted never does. `given`: see `Tie`. */
function exchangeFieldToCompute(form: Form, given: readonly string[], origins: Origins): string {
  const [receivesMainCurrency, givesMainCurrency] = [
    isInMainCurrency(form),
    isInMainCurrency(form, '_key_sis_doviz2'),
  ];
  if (receivesMainCurrency && givesMainCurrency) return given[0] === 'tutari2' ? 'tutari' : 'tutari2';
  if (receivesMainCurrency)
    return fieldToCompute(form, ['tutari2', 'dovizkuru2', 'tutari', '_key_sis_doviz2'], given, origins);
  if (givesMainCurrency) return fieldToCompute(form, ['tutari', 'dovizkuru', 'tutari2'], given, origins);
  const canBeComputed = (name: string) =>
    !given.includes(name) || (name !== given[0] && toBigOrZero(form.values[name]).eq(0));
  const amountToCompute = ['tutari2', 'tutari'].find(canBeComputed);
  // A rate that was only looked up goes before one that somebody typed, and what was given longest ago before the other.
  return (
    amountToCompute ??
    [...new Set([...typedByUser(origins, RATE_FIELDS), ...given, ...RATE_FIELDS])].findLast(isRateField)!
  );
}

/**
 * An exchange takes in one amount (`tutari`, at `dovizkuru`) and gives out another (`tutari2`, at `dovizkuru2`). Both are
 * worth the same in the main currency: each of the four values follows from the others.
 */
export const exchangeAmounts: LinkedFields = {
  fields: LINKED_FIELDS,
  defaultSources: LINKED_FIELDS,
  compute(form, allGiven, origins) {
    // An amount of the currency that went out before isn't one of the new currency: that goes out at the same value.
    const isAmountOfOldCurrency =
      allGiven.includes('tutari') && form.lastSetByUser('tutari2', '_key_sis_doviz2') === '_key_sis_doviz2';
    const given = isAmountOfOldCurrency ? allGiven.filter(name => name !== 'tutari2') : allGiven;
    const computedField = exchangeFieldToCompute(form, given, origins);
    // Whoever clears an amount wants to type another.
    if (computedField === given[0] && !isRateField(computedField)) return undefined;
    const [factor, otherAmount, otherRate] = RELATED_FIELDS[computedField]!.map(name =>
      toBigOrZero(form.values[name]),
    ) as [Big, Big, Big];
    const otherSideWorth = otherAmount.times(otherRate);
    // What was typed stays until there is a rate that it can follow from, and a rate beside an amount that was cleared.
    if (factor.eq(0) || otherSideWorth.eq(0))
      return form.lastSetByUser(computedField) || isRateField(computedField)
        ? undefined
        : { [computedField]: null };
    return {
      [computedField]: isRateField(computedField)
        ? rateBetween(otherSideWorth, factor)
        : roundAmount(otherSideWorth.div(factor)),
    };
  },
};
