import { type Big, toBigOrZero } from '@/core/numbers';
import { type Origins, typedByUser } from '@/framework/form/origins';
import { fieldToCompute, isInMainCurrency, rateBetween, roundAmount } from '@/framework/form/rates';
import type { Form, LinkedFields } from '@/framework/form/types';

/** By value: what it is multiplied with, and the two on the other side. */
const PARTNERS: Record<string, [own: string, ...others: [string, string]]> = {
  dovizkuru: ['tutari', 'tutari2', 'dovizkuru2'],
  dovizkuru2: ['tutari2', 'tutari', 'dovizkuru'],
  tutari: ['dovizkuru', 'tutari2', 'dovizkuru2'],
  tutari2: ['dovizkuru2', 'tutari', 'dovizkuru'],
};
const VALUES = Object.keys(PARTNERS);
const isRate = (name: string) => name.startsWith('dovizkuru');
const RATES = VALUES.filter(isRate);

/** The value that gives way: what somebody has counted never does. `given`: see `Tie`. */
function givesWay(form: Form, given: readonly string[], origins: Origins): string {
  const [isLira, isLira2] = [isInMainCurrency(form), isInMainCurrency(form, '_key_sis_doviz2')];
  if (isLira && isLira2) return given[0] === 'tutari2' ? 'tutari' : 'tutari2';
  if (isLira)
    return fieldToCompute(form, ['tutari2', 'dovizkuru2', 'tutari', '_key_sis_doviz2'], given, origins);
  if (isLira2) return fieldToCompute(form, ['tutari', 'dovizkuru', 'tutari2'], given, origins);
  const isOpen = (name: string) =>
    !given.includes(name) || (name !== given[0] && toBigOrZero(form.values[name]).eq(0));
  const open = ['tutari2', 'tutari'].find(isOpen);
  // A rate that was only looked up goes before one that somebody typed, and what was given longest ago before the other.
  return open ?? [...new Set([...typedByUser(origins, RATES), ...given, ...RATES])].findLast(isRate)!;
}

/**
 * An exchange takes in one amount (`tutari`, at `dovizkuru`) and gives out another (`tutari2`, at `dovizkuru2`). Both are
 * worth the same in the main currency: each of the four values follows from the others.
 */
export const balanced: LinkedFields = {
  fields: VALUES,
  defaultSources: VALUES,
  compute(form, all, origins) {
    // An amount of the currency that went out before isn't one of the new currency: that goes out at the same value.
    const isOld =
      all.includes('tutari') && form.lastSetByUser('tutari2', '_key_sis_doviz2') === '_key_sis_doviz2';
    const given = isOld ? all.filter(name => name !== 'tutari2') : all;
    const last = givesWay(form, given, origins);
    // Whoever clears an amount wants to type another.
    if (last === given[0] && !isRate(last)) return undefined;
    const [own, one, two] = PARTNERS[last]!.map(name => toBigOrZero(form.values[name])) as [Big, Big, Big];
    const worth = one.times(two);
    // What was typed stays until there is a rate that it can follow from, and a rate beside an amount that was cleared.
    if (own.eq(0) || worth.eq(0))
      return form.lastSetByUser(last) || isRate(last) ? undefined : { [last]: null };
    return { [last]: isRate(last) ? rateBetween(worth, own) : roundAmount(worth.div(own)) };
  },
};
