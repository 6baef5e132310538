import { Big, divideOrZero, toBigOrZero, truncateDecimals } from '@/core/numbers';
import type { Values } from '@/framework/form/types';

/** Of 100, in tenths: "5/10" withholds half of the VAT. The part behind the stroke is always 10. */
function withheld(ratio: unknown): Big {
  const [tenths, stroke] = String(ratio ?? '').split('/');
  return stroke === undefined ? new Big(0) : toBigOrZero(tenths).div(10);
}

const percent = (value: unknown): Big => toBigOrZero(value).div(100);
const alsoTaxed = (v: Values): Big => (v.kdvdurum === 'E' ? toBigOrZero(v.ovtutari) : new Big(0));

/** VAT, withholding and stoppage of an expense, from its net amount. */
function taxesOf(v: Values, net: Big, decimals: number) {
  const vat = percent(v.kdvoran);
  const special = alsoTaxed(v);
  const tevkifattutari = vat.times(net.plus(special)).times(withheld(v.tevkifatorani));
  const onSpecial = truncateDecimals(vat.times(special), decimals);
  return {
    tevkifattutari: tevkifattutari.toFixed(),
    kdvtutari: truncateDecimals(vat.times(net).minus(tevkifattutari).plus(onSpecial), decimals),
    stopajtutari: truncateDecimals(percent(v.stopajorani).times(net), decimals),
  };
}

/** An expense was entered by its net amount or its rates: taxes and total follow. */
export function fromNet(v: Values, decimals: number): Values {
  const net = toBigOrZero(v.matrah);
  const taxes = taxesOf(v, net, decimals);
  const total = net.plus(taxes.kdvtutari).minus(taxes.stopajtutari).plus(toBigOrZero(v.ovtutari));
  return { ...taxes, alacak: truncateDecimals(total, decimals) };
}

/**
 * An expense that was entered by what was paid: the net amount follows, and the VAT is what remains, to the last kuruş.
 */
export function fromTotal(v: Values, decimals: number): Values {
  const vat = percent(v.kdvoran).times(new Big(1).minus(withheld(v.tevkifatorani)));
  const [paid, special] = [toBigOrZero(v.alacak), toBigOrZero(v.ovtutari)];
  const share = vat.plus(1).minus(percent(v.stopajorani));
  const net = truncateDecimals(
    divideOrZero(paid.minus(special).minus(alsoTaxed(v).times(vat)), share),
    decimals,
  );
  const taxes = taxesOf(v, new Big(net), decimals);
  const rest = paid.minus(net).plus(taxes.stopajtutari).minus(special);
  return { ...taxes, matrah: net, ...(!share.eq(0) && { kdvtutari: truncateDecimals(rest, decimals) }) };
}
