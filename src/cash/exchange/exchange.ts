import { Big, toBig } from '@/core/numbers';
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

/** The main currency is worth 1, whatever the rest says. */
const isFixed = (f: Form, name: string): boolean =>
  (name === 'dovizkuru' && isMain(f)) || (name === 'dovizkuru2' && isMain(f, '_key_sis_doviz2'));

/** Of a foreign amount that is changed against lira: its rate, and the lira. */
const againstLira = (f: Form, changed: string | undefined): [rate: string, lira: string] | undefined => {
  if (changed === 'tutari' && isMain(f, '_key_sis_doviz2')) return ['dovizkuru', 'tutari2'];
  return changed === 'tutari2' && isMain(f) ? ['dovizkuru2', 'tutari'] : undefined;
};

/** The value that gives way: the one that was given longest ago. */
function lastOf(f: Form, given: readonly string[]): string {
  const [newest] = given;
  const [rate, lira] = againstLira(f, newest) ?? [];
  // Two amounts have agreed on a rate. It holds for more dollars, too.
  if (rate && !given.includes(rate) && toBig(f.v[rate])?.gt(0)) return lira!;
  // A rate that was only looked up goes before an amount that somebody typed.
  const typed = given.filter(name => f.typed(name));
  const last = [...new Set([...typed, ...given, ...VALUES])].filter(name => !isFixed(f, name)).at(-1)!;
  // What came in was counted: it follows only as the price of what goes out.
  if (last !== 'tutari' || !given.includes(last) || lira === last) return last;
  return newest === 'tutari2' ? 'dovizkuru' : 'tutari2';
}

/**
 * An exchange takes in one amount (`tutari`, at `dovizkuru`) and gives out another (`tutari2`, at `dovizkuru2`). Both are
 * worth the same in the main currency: each of the four values follows from the others.
 */
export const balanced: Tie = {
  of: VALUES,
  follow(f, all) {
    // An amount of the currency that went out before isn't one of the new currency: that goes out at the same value.
    const isOld = all.includes('tutari') && f.typed('tutari2', '_key_sis_doviz2') === '_key_sis_doviz2';
    const given = isOld ? all.filter(name => name !== 'tutari2') : all;
    const last = lastOf(f, given);
    const [own, one, two] = PARTNERS[last]!.map(name => toBig(f.v[name]) ?? new Big(0)) as [Big, Big, Big];
    const worth = one.times(two);
    if (own.eq(0) || worth.eq(0)) return { [last]: null };
    const value = worth.div(own);
    // Rates keep all their places: rounded ones would be lira apart for large amounts.
    return { [last]: last.startsWith('tutari') ? money(value) : value.round(10).toFixed() };
  },
};
