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

/** What is given out, for what came in. */
export function given(v: Values, { decimals }: Sides): Values {
  const tutari2 = over(worth(v), amount(v.dovizkuru2));
  return tutari2.eq(0) ? {} : { tutari2: cut(tutari2, decimals) };
}

const rateOut = (v: Values, { rateDecimals }: Sides): Values => {
  const dovizkuru2 = over(worth(v), amount(v.tutari2));
  return dovizkuru2.eq(0) ? {} : { dovizkuru2: cut(dovizkuru2, rateDecimals) };
};

/** What follows from a typed amount or rate. An amount that isn't there yet follows before any rate does. */
export function follow(v: Values, field: string, sides: Sides): Values {
  const none = (name: string) => amount(v[name]).eq(0);
  if (field === 'dovizkuru2') return given(v, sides);
  if (field !== 'tutari2') return sides.mainOut || none('tutari2') ? given(v, sides) : rateOut(v, sides);
  const back = amount(v.tutari2).times(amount(v.dovizkuru2));
  if (sides.mainIn || none('tutari')) {
    const tutari = over(back, amount(v.dovizkuru));
    return tutari.eq(0) ? {} : { tutari: cut(tutari, sides.decimals) };
  }
  const dovizkuru = over(back, amount(v.tutari));
  return dovizkuru.eq(0) ? {} : { dovizkuru: cut(dovizkuru, sides.rateDecimals) };
}

/** Another currency goes out: the same value in it. */
export function converted(v: Values, rate: string, { decimals }: Sides): Values {
  const tutari2 = over(amount(v.tutari2).times(amount(v.dovizkuru2)), amount(rate));
  return tutari2.eq(0) ? {} : { tutari2: cut(tutari2, decimals) };
}
