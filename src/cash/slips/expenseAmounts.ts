import { Big, divideOrZero, toBigOrZero, truncateDecimals } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import type { CashSlip } from '@/core/records/cash';
import { typedByUser } from '@/framework/form/origins';
import type { FormValues, LinkedFields } from '@/framework/form/types';
import { kindCodeOf } from './slipKinds';

/**
 * Amounts of an expense. The total paid (`alacak`) is the net amount (`matrah`), plus VAT (`kdv…`) and a special tax
 * (`ov…`), minus the part of the VAT (`tevkifat…`) and the income tax (`stopaj…`) that the company withholds.
 */

/**
 * Returns which part of the VAT is withheld: 0.5 for "5/10". The number after the slash always counts as 10. 0 for a
 * text without a slash.
 */
function withheldShare(ratio: unknown): Big {
  const [tenths, denominator] = String(ratio ?? '').split('/');
  return denominator === undefined ? new Big(0) : toBigOrZero(tenths).div(10);
}

/** Returns 0.2 for "20". */
const percentage = (value: unknown): Big => toBigOrZero(value).div(100);

/** Returns the special tax if VAT is charged on it, else 0. */
const specialTaxWithVat = (values: FormValues<CashSlip>): Big =>
  values.kdvdurum === 'E' ? toBigOrZero(values.ovtutari) : new Big(0);

/**
 * Returns VAT and withheld taxes for this net amount, under their field names. `kdvtutari` is the VAT without its
 * withheld part. Further decimals are cut off, except of the withheld VAT.
 */
function computeTaxes(
  values: FormValues<CashSlip>,
  net: Big,
  decimals: number,
): Record<'tevkifattutari' | 'kdvtutari' | 'stopajtutari', string> {
  const vatRate = percentage(values.kdvoran);
  const specialTax = specialTaxWithVat(values);
  const withheldVat = vatRate.times(net.plus(specialTax)).times(withheldShare(values.tevkifatorani));
  const vatOnSpecialTax = truncateDecimals(vatRate.times(specialTax), decimals);
  return {
    tevkifattutari: withheldVat.toFixed(),
    kdvtutari: truncateDecimals(vatRate.times(net).minus(withheldVat).plus(vatOnSpecialTax), decimals),
    stopajtutari: truncateDecimals(percentage(values.stopajorani).times(net), decimals),
  };
}

/**
 * Returns an expense's total and taxes, computed from its net amount and tax rates: { alacak: '120.00', kdvtutari:
 * '20.00', … } for 100 with 20 % VAT. Further decimals are cut off, not rounded.
 */
export function computeFromNet(values: FormValues<CashSlip>, decimals: number): Partial<CashSlip> {
  const net = toBigOrZero(values.matrah);
  const taxes = computeTaxes(values, net, decimals);
  const total = net.plus(taxes.kdvtutari).minus(taxes.stopajtutari).plus(toBigOrZero(values.ovtutari));
  return { ...taxes, alacak: truncateDecimals(total, decimals) };
}

/**
 * Returns an expense's net amount and taxes, computed from its total and tax rates: { matrah: '100.00', kdvtutari:
 * '20.00', … } for 120 with 20 % VAT. The VAT is what the other amounts leave of the total, so that they add up
 * exactly.
 */
export function computeFromTotal(values: FormValues<CashSlip>, decimals: number): Partial<CashSlip> {
  const vatRate = percentage(values.kdvoran).times(new Big(1).minus(withheldShare(values.tevkifatorani)));
  const [total, specialTax] = [toBigOrZero(values.alacak), toBigOrZero(values.ovtutari)];
  const totalPerNet = vatRate.plus(1).minus(percentage(values.stopajorani));
  const net = truncateDecimals(
    divideOrZero(total.minus(specialTax).minus(specialTaxWithVat(values).times(vatRate)), totalPerNet),
    decimals,
  );
  const taxes = computeTaxes(values, new Big(net), decimals);
  const vat = total.minus(net).plus(taxes.stopajtutari).minus(specialTax);
  return { ...taxes, matrah: net, ...(!totalPerNet.eq(0) && { kdvtutari: truncateDecimals(vat, decimals) }) };
}

const TAX_FIELDS: (keyof CashSlip)[] = ['kdvoran', 'stopajorani', 'ovtutari', 'tevkifatorani', 'kdvdurum'];

/**
 * Links net amount, total and taxes of an expense. When a tax changes, the amount that the user has typed last stays.
 * In a stored expense nobody knows which one that was: then the total stays if he corrects the VAT rate, and the net
 * amount if he corrects another tax.
 */
export const expenseAmounts: LinkedFields<CashSlip> = {
  fields: ['matrah', 'alacak', 'kdvtutari', 'tevkifattutari', 'stopajtutari'],
  defaultSources: ['matrah', 'alacak'],
  dependsOn: TAX_FIELDS,
  applies: form => kindCodeOf(form) === 'HZMT',
  compute(form, _, origins) {
    const amountFields = ['matrah', 'alacak'] as const;
    const [changedTax] = typedByUser(origins, TAX_FIELDS);
    const [amountToKeep = changedTax === 'kdvoran' ? 'alacak' : 'matrah'] = typedByUser(
      origins,
      amountFields,
    );
    if (amountFields.every(name => toBigOrZero(form.values[name]).eq(0))) return undefined;
    const compute = amountToKeep === 'alacak' ? computeFromTotal : computeFromNet;
    return compute(form.values, decimalsFor('para', form.parameter));
  },
};
