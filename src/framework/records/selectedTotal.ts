import { data } from '@/core/data';
import type { Row } from '@/core/keys';
import { formatNumber, sumField, toBig } from '@/core/numbers';

/**
 * Returns a function for a list's `describeSelection`, which adds up an amount of the selected rows, by currency: "3
 * 361,03 TL + 200,00 USD". It returns "" if no selected row has an amount, or if the user may not see amounts.
 */
export const selectedTotal =
  (amountField: string) =>
  (rows: readonly Row[]): string => {
    const withAmount = rows.filter(row => toBig(row[amountField]));
    const byCurrency = Map.groupBy(withAmount, row => row.dovizturu || data.anadovizadi);
    return [...byCurrency]
      .map(([currency, own]) => `${formatNumber(sumField(own, amountField), 2)} ${currency}`)
      .join(' + ');
  };
