import { type Big, toBigOrZero } from '@/core/numbers';
import type { CurrencyExchange } from '@/core/records/cash';
import { type Origins, typedByUser } from '@/framework/form/origins';
import { fieldToCompute, isInMainCurrency, rateBetween, roundAmount } from '@/framework/form/rates';
import type { Form, LinkedFields } from '@/framework/form/types';

type Field = 'tutari' | 'dovizkuru' | 'tutari2' | 'dovizkuru2';

/**
 * The received amount (`tutari`) times its rate (`dovizkuru`) equals the given amount (`tutari2`) times its rate
 * (`dovizkuru2`). For each value: the other factor of its side, then amount and rate of the other side.
 */
const RELATED_FIELDS: Record<Field, [otherFactor: Field, amount: Field, rate: Field]> = {
  dovizkuru: ['tutari', 'tutari2', 'dovizkuru2'],
  dovizkuru2: ['tutari2', 'tutari', 'dovizkuru'],
  tutari: ['dovizkuru', 'tutari2', 'dovizkuru2'],
  tutari2: ['dovizkuru2', 'tutari', 'dovizkuru'],
};
const LINKED_FIELDS = Object.keys(RELATED_FIELDS) as Field[];
const isRateField = (name: string): name is 'dovizkuru' | 'dovizkuru2' => name.startsWith('dovizkuru');
const RATE_FIELDS = LINKED_FIELDS.filter(isRateField);

/**
 * Returns the name of the value that is computed from the other three: an amount that nobody has entered or, if both
 * are, a rate: the one that the user hasn't typed, of two typed ones the older. The main currency's rate is never
 * computed; if both sides have it, the amount that wasn't changed last is. `given`: names of the values that were set,
 * the latest first. `origins`: who has set them.
 */
function exchangeFieldToCompute(
  form: Form<CurrencyExchange>,
  given: readonly string[],
  origins: Origins,
): Field {
  const receivesMainCurrency = isInMainCurrency(form);
  const givesMainCurrency = isInMainCurrency(form, '_key_sis_doviz2');
  if (receivesMainCurrency && givesMainCurrency) return given[0] === 'tutari2' ? 'tutari' : 'tutari2';
  if (receivesMainCurrency)
    return fieldToCompute(form, ['tutari2', 'dovizkuru2', 'tutari', '_key_sis_doviz2'], given, origins);
  if (givesMainCurrency) return fieldToCompute(form, ['tutari', 'dovizkuru', 'tutari2'], given, origins);
  /** Returns whether an amount wasn't set, or is 0 and wasn't set last. */
  const canBeComputed = (name: Field) =>
    !given.includes(name) || (name !== given[0] && toBigOrZero(form.values[name]).eq(0));
  const amountToCompute = (['tutari2', 'tutari'] as const).find(canBeComputed);
  if (amountToCompute) return amountToCompute;
  const ratesToKeepFirst = new Set([...typedByUser(origins, RATE_FIELDS), ...given, ...RATE_FIELDS]);
  return [...ratesToKeepFirst].findLast(isRateField)!;
}

/** Links both amounts of an exchange and their rates, so that both sides are worth the same in the main currency. */
export const exchangeAmounts: LinkedFields<CurrencyExchange> = {
  fields: LINKED_FIELDS,
  defaultSources: LINKED_FIELDS,
  compute(form, allGiven, origins) {
    // Once the user has chosen another currency to give, the old amount doesn't count: it is computed from the received one.
    const isAmountOfOldCurrency =
      allGiven.includes('tutari') && form.lastSetByUser('tutari2', '_key_sis_doviz2') === '_key_sis_doviz2';
    const given = isAmountOfOldCurrency ? allGiven.filter(name => name !== 'tutari2') : allGiven;
    const computedField = exchangeFieldToCompute(form, given, origins);
    // The user has just emptied this amount, to type another one.
    if (computedField === given[0] && !isRateField(computedField)) return undefined;
    const [otherFactor, amount, rate] = RELATED_FIELDS[computedField].map(name =>
      toBigOrZero(form.values[name]),
    ) as [Big, Big, Big];
    const worth = amount.times(rate);
    // Nothing can be computed yet: rates and typed amounts stay, an amount that was computed before is emptied.
    if (otherFactor.eq(0) || worth.eq(0))
      return form.lastSetByUser(computedField) || isRateField(computedField)
        ? undefined
        : { [computedField]: null };
    return {
      [computedField]: isRateField(computedField)
        ? rateBetween(worth, otherFactor)
        : roundAmount(worth.div(otherFactor)),
    };
  },
};
