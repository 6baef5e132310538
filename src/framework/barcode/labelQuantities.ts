import { divideOrZero, formatNumber, toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import { pickTypedMeaning } from '@/ui/fields/askIntendedQuantity';
import { holdActionsUntilAnswered } from '@/ui/fields/editing';
import type { ScanEntry } from './scanQueue';
import { isWeightInCode } from './weightBarcodes';

/** A label that has a weight or quantity in itself, such as that of a bag of 3 kg. */
export interface LabelWithQuantity {
  /** The product's name. */
  name: string;
  /** What one label adds, as text: "3". */
  perLabel: string;
  unit?: string;
  /** It stands for a part of the unit, such as a piece of a box: then a number always counts such parts. */
  isPart?: boolean;
}

/**
 * Returns what one label adds if it has a weight or quantity in itself, such as "3". Undefined if that is 1, and for
 * all other codes. `amount`: what the server has added for the entry.
 */
export function findQuantityInLabel(
  { no = '', miktar = '1', kareBarkod: definition }: ScanEntry,
  amount: string | undefined,
): string | undefined {
  const perLabel = divideOrZero(toBigOrZero(amount), toBigOrZero(miktar));
  const isInLabel = perLabel.gt(0) && !perLabel.eq(1) && (definition || isWeightInCode(no, perLabel));
  return isInLabel ? perLabel.toFixed() : undefined;
}

/**
 * Knows whether a number that is typed after a label with a quantity in itself counts labels, or is the whole quantity.
 */
export class LabelQuantities {
  /** By product: whether a number counts labels, and whether the one that the user was asked about is above a label's quantity. */
  private readonly answers = new Map<string, { countsLabels: boolean; isMore: boolean }>();

  /**
   * Returns the quantity that the user means by a typed number: for 4 after a bag of 3 kg "12", or "4" if that is the
   * whole quantity. One with decimals always is, also "2.000". Asks him once for each product of the open record, but again
   * if he has said that 2 kg are in an opened bag, and 5 kg can't be; presses of other buttons wait for his answer. Undefined
   * if he closes the question.
   */
  async askForQuantity(
    { name, perLabel, unit = '', isPart }: LabelWithQuantity,
    typed: string,
  ): Promise<string | undefined> {
    const number = toBigOrZero(typed);
    if (typed.includes('.')) return number.toFixed();
    const quantity = number.times(perLabel).toFixed();
    if (isPart) return quantity;
    const isMore = number.gt(perLabel);
    const known = this.answers.get(name);
    const isDoubtful = !!known && !known.countsLabels && isMore && !known.isMore;
    if (quantity !== typed && (!known || isDoubtful)) {
      const answer = pickTypedMeaning(
        [
          [formatNumber(quantity), `${formatNumber(typed)} × ${formatNumber(perLabel)} ${unit}`],
          [formatNumber(typed), unit || translate._('Toplam')],
        ],
        { about: name },
      );
      holdActionsUntilAnswered(answer.then(at => at !== undefined));
      const at = await answer;
      if (at === undefined) return undefined;
      const countsLabels = at === 0;
      // Opened bags and full ones are mixed, so he is asked about each number.
      if (isDoubtful && countsLabels) this.answers.delete(name);
      else this.answers.set(name, { countsLabels, isMore });
      return countsLabels ? quantity : typed;
    }
    return known?.countsLabels ? quantity : typed;
  }
}
