import { amount, type Big, cut, over } from '@/core/numbers';
import type { Values } from '@/framework/form/types';

/**
 * An exchange takes in one amount (`tutari`, at `dovizkuru`) and gives out another (`tutari2`, at `dovizkuru2`). Both
 * are worth the same in the main currency; whichever of the four is typed, one of the others follows.
 */
export interface Sides {
  /** The main currency comes in, or goes out. */
  mainIn: boolean;
  mainOut: boolean;
  /** Decimals of amounts and of rates. */
  decimals: number;
  rateDecimals: number;
}

const worth = (v: Values): Big => amount(v.tutari).times(amount(v.dovizkuru));
const worthOut = (v: Values): Big => amount(v.tutari2).times(amount(v.dovizkuru2));

/** Nothing follows from what isn't there yet. */
const share = (name: string, of: Big, by: unknown, decimals: number): Values => {
  const value = over(of, amount(by));
  return value.eq(0) ? {} : { [name]: cut(value, decimals) };
};

/** What is given out, for what came in. */
export const given = (v: Values, { decimals }: Sides): Values =>
  share('tutari2', worth(v), v.dovizkuru2, decimals);

/** Another currency goes out: the same value in it. */
export const converted = (v: Values, rate: string, { decimals }: Sides): Values =>
  share('tutari2', worthOut(v), rate, decimals);

/** What follows from a typed amount or rate. An amount that isn't there yet follows before any rate does. */
export function follow(v: Values, field: string, sides: Sides): Values {
  const { mainIn, mainOut, decimals, rateDecimals } = sides;
  const none = (name: string) => amount(v[name]).eq(0);
  if (field === 'tutari2')
    return mainIn || none('tutari')
      ? share('tutari', worthOut(v), v.dovizkuru, decimals)
      : share('dovizkuru', worthOut(v), v.tutari, rateDecimals);
  return field === 'dovizkuru2' || mainOut || none('tutari2')
    ? given(v, sides)
    : share('dovizkuru2', worth(v), v.tutari2, rateDecimals);
}
