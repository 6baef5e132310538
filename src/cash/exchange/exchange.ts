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

/**
 * An exchange takes in one amount (`tutari`, at `dovizkuru`) and gives out another (`tutari2`, at `dovizkuru2`). Both are
 * worth the same in the main currency: of the four values the one that was given longest ago follows from the others. A
 * rate that was only looked up goes before an amount that somebody typed. What came in was counted: once it is typed it
 * stays, unless it is the price of what goes out.
 */
export const balanced: Tie = {
  of: VALUES,
  follow(f, given) {
    const typed = given.filter(name => f.typed(name));
    const order = [...new Set([...typed, ...given, ...VALUES])].filter(name => !isFixed(f, name));
    const [newest] = given;
    const isCounted = order.at(-1) === 'tutari' && f.typed('tutari') && !(newest === 'tutari2' && isMain(f));
    const last = !isCounted ? order.at(-1)! : newest === 'tutari2' ? 'dovizkuru' : 'tutari2';
    const [own, one, two] = PARTNERS[last]!.map(name => toBig(f.v[name]) ?? new Big(0)) as [Big, Big, Big];
    const worth = one.times(two);
    if (own.eq(0) || worth.eq(0)) return { [last]: null };
    const value = worth.div(own);
    // Rates keep all their places: rounded ones would be lira apart for large amounts.
    return { [last]: last.startsWith('tutari') ? money(value) : value.round(10).toFixed() };
  },
};
