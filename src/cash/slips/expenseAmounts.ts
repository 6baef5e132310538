import { Big, divideOrZero, toBigOrZero, truncateDecimals } from '@/core/numbers';
import type { Values } from '@/framework/form/types';

/** Of 100, in tenths: "5/10" withholds half of the VAT. The part behind the stroke is always 10. */
function withheldShare(ratio: unknown): Big {
  const [tenths, stroke] = String(ratio ?? '').split('/');
  return stroke === undefined ? new Big(0) : toBigOrZero(tenths).div(10);
}

const percentage = (value: unknown): Big => toBigOrZero(value).div(100);
const specialTaxWithVat = (values: Values): Big =>
  values.kdvdurum === 'E' ? toBigOrZero(values.ovtutari) : new Big(0);

/** VAT, withholding and stoppage of an expense, from its net amount. */
function computeTaxes(values: Values, net: Big, decimals: number) {
  const vat = percentage(values.kdvoran);
  const special = specialTaxWithVat(values);
  const tevkifattutari = vat.times(net.plus(special)).times(withheldShare(values.tevkifatorani));
  const onSpecial = truncateDecimals(vat.times(special), decimals);
  return {
    tevkifattutari: tevkifattutari.toFixed(),
    kdvtutari: truncateDecimals(vat.times(net).minus(tevkifattutari).plus(onSpecial), decimals),
    stopajtutari: truncateDecimals(percentage(values.stopajorani).times(net), decimals),
  };
}

/** An expense was entered by its net amount or its rates: taxes and total follow. */
export function computeFromNet(values: Values, decimals: number): Values {
  const net = toBigOrZero(values.matrah);
  const taxes = computeTaxes(values, net, decimals);
  const total = net.plus(taxes.kdvtutari).minus(taxes.stopajtutari).plus(toBigOrZero(values.ovtutari));
  return { ...taxes, alacak: truncateDecimals(total, decimals) };
}

/**
 * An expense that was entered by what was paid: the net amount follows, and the VAT is what remains, to the last kuruş.
 */
export function computeFromTotal(values: Values, decimals: number): Values {
  const vat = percentage(values.kdvoran).times(new Big(1).minus(withheldShare(values.tevkifatorani)));
  const [paid, special] = [toBigOrZero(values.alacak), toBigOrZero(values.ovtutari)];
  const share = vat.plus(1).minus(percentage(values.stopajorani));
  const net = truncateDecimals(
    divideOrZero(paid.minus(special).minus(specialTaxWithVat(values).times(vat)), share),
    decimals,
  );
  const taxes = computeTaxes(values, new Big(net), decimals);
  const rest = paid.minus(net).plus(taxes.stopajtutari).minus(special);
  return { ...taxes, matrah: net, ...(!share.eq(0) && { kdvtutari: truncateDecimals(rest, decimals) }) };
}
