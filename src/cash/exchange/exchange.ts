import { amount, type Big } from '@/core/numbers';
import { isMain, money } from '@/framework/form/rates';
import type { Form, Tie } from '@/framework/form/types';

/** By value: what it is multiplied with, and the two on the other side. */
const PARTNERS: Record<string, [own: string, ...others: [string, string]]> = {
  dovizkuru: ['tutari', 'tutari2', 'dovizkuru2'],
  dovizkuru2: ['tutari2', 'tutari', 'dovizkuru'],
  tutari: ['dovizkuru', 'tutari2', 'dovizkuru2'],
  tutari2: ['dovizkuru2', 'tutari', 'dovizkuru'],
};
const VALUES = Object.keys(PARTNERS);

/** The value that gives way. `given`: those that somebody gave, the latest first. */
function yielding(f: Form, given: readonly string[]): string {
  const [isLira, isLira2] = [isMain(f), isMain(f, '_key_sis_doviz2')];
  const [newest] = given;
  if (isLira && isLira2) return newest === 'tutari2' ? 'tutari' : 'tutari2';
  if (isLira || isLira2) {
    const [foreign, rate, lira] = isLira
      ? (['tutari2', 'dovizkuru2', 'tutari'] as const)
      : (['tutari', 'dovizkuru', 'tutari2'] as const);
    const isGiven = newest === foreign || (given.includes(foreign) && !amount(f.v[foreign]).eq(0));
    if (!isGiven) return foreign;
    // Lira that are typed for a foreign amount set its rate. Else they follow from it, and keep the rate that was agreed on.
    return given.includes(lira) && f.typed(foreign, rate, lira) === lira ? rate : lira;
  }
  // A rate that was only looked up goes before an amount that somebody typed, and what was given longest ago before the rest.
  const typed = given.filter(name => f.typed(name));
  const last = [...new Set([...typed, ...given, ...VALUES])].at(-1)!;
  // What came in was counted.
  if (last !== 'tutari' || !given.includes(last)) return last;
  return newest === 'tutari2' ? 'dovizkuru' : 'tutari2';
}

/**
 * An exchange takes in one amount (`tutari`, at `dovizkuru`) and gives out another (`tutari2`, at `dovizkuru2`). Both are
 * worth the same in the main currency: each of the four values follows from the others.
 */
export const balanced: Tie = {
  of: VALUES,
  stands: VALUES,
  follow(f, all) {
    // An amount of the currency that went out before isn't one of the new currency: that goes out at the same value.
    const isOld = all.includes('tutari') && f.typed('tutari2', '_key_sis_doviz2') === '_key_sis_doviz2';
    const given = isOld ? all.filter(name => name !== 'tutari2') : all;
    const last = yielding(f, given);
    const [own, one, two] = PARTNERS[last]!.map(name => amount(f.v[name])) as [Big, Big, Big];
    const worth = one.times(two);
    // What was typed stays until there is a rate that it can follow from, and a rate beside an amount that was cleared.
    if (own.eq(0) || worth.eq(0))
      return f.typed(last) || last.startsWith('dovizkuru') ? undefined : { [last]: null };
    const value = worth.div(own);
    // Rates keep all their places: rounded ones would be lira apart for large amounts.
    return { [last]: last.startsWith('tutari') ? money(value) : value.round(10).toFixed() };
  },
};
