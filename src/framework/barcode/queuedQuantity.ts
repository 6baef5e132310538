import { infoPanel } from '@/core/infoPanel';
import { formatNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import { pickTypedMeaning } from '@/ui/fields/askIntendedQuantity';
import { holdActionsUntilAnswered } from '@/ui/fields/editing';
import type { LabelWithQuantity } from './labelQuantities';
import type { LastCode } from './numberOwner';
import { codeTextOf, type ScanEntry, type ScanQueue } from './scanQueue';

/** Kind of a queued entry that isn't a code but a quantity, typed for the code before it. */
export const QUANTITY_KIND = 'miktar';

const NO_PRODUCT = 'Ürünü okunamadı, miktarı yazılmadı.';

interface QueuedQuantity extends LastCode {
  /** Call it when the turn of a queued quantity has come. Returns true, or the text to show if it can't be set. */
  applyQueuedQuantity: (entry: ScanEntry) => Promise<true | string>;
}

/** A scanned product whose quantity can be typed, until it is dealt with. */
interface ProductInHand {
  name: string;
  /**
   * Returns a function that takes the quantity back, or the text to show if it can't be set. `typed`: the number that the
   * user has typed, which can count labels.
   */
  setQuantity: (quantity: string, typed: string) => (() => void) | string;
  /**
   * Returns the product's label if that has a weight or quantity in itself. The promise can reject, with a text to show, if
   * the server has to tell and doesn't answer.
   */
  findLabel: () => LabelWithQuantity | Promise<LabelWithQuantity | undefined> | undefined;
}

interface ProductOptions extends Pick<LastCode, 'describeCode'> {
  /** Returns the product that was read last. Undefined if it is dealt with. */
  findProduct: () => ProductInHand | undefined;
  /** As `LastCode` has it. `isReading`: the server hasn't answered to all codes yet. */
  lastCodeState: (isReading: boolean) => LastCode['lastCodeState'];
  /**
   * Returns the name of the product that the user has to finish before the server is asked for later codes. Undefined also
   * if it has its quantity.
   */
  findBlockingProduct?: () => string | undefined;
  /** Returns the id of the product's code that was scanned last if it was refused. By default looks at the last scan. */
  findRefusedCode?: () => number | undefined;
  /** As `LastCode` has it. */
  isShortCodeDue?: () => boolean;
}

/**
 * Returns an object that takes the quantity typed for a scanned product, also before the server has answered: while
 * codes are waiting, the quantity joins them in the queue, whose owner calls `applyQueuedQuantity`. If the product was
 * refused, the quantity stays with its code; if it is dealt with by then, such as on its shelf, it is the next code's.
 * While another product has to be finished first, or is in hand when one is refused, the user is asked which he means.
 * Asks him, too, whether a number counts labels that have a quantity in themselves.
 */
export function createQueuedQuantity(
  queue: ScanQueue<any>,
  {
    findProduct,
    lastCodeState,
    findBlockingProduct,
    findRefusedCode = () => (queue.hasFailed() ? queue.lastScanId : undefined),
    isShortCodeDue,
    describeCode,
  }: ProductOptions,
): QueuedQuantity {
  const isReading = () => queue.codes.get().some(({ state }) => state !== 'failed');
  let takeBackLast = () => {};
  const applyQuantity = async (product: ProductInHand, typed: string): Promise<true | string> => {
    const found = product.findLabel();
    // Without a label the quantity is set at once.
    const label = found && (await found);
    const meant = label ? await queue.labelQuantities.askForQuantity(label, typed) : typed;
    if (meant === undefined) return true;
    const result = product.setQuantity(meant, typed);
    if (typeof result === 'string') return result;
    takeBackLast = result;
    return true;
  };
  const showProblem = (problem: string) => infoPanel.updatePanel(problem, 'Warning');
  const setNow = (quantity: string) => {
    const applied = applyQuantity(findProduct()!, quantity).then(
      result => result === true || showProblem(result),
      (error: Error) => showProblem(error.message),
    );
    holdActionsUntilAnswered(applied.then(() => true));
    return () => takeBackLast();
  };
  const giveToRefusedCode = (quantity: string, codeBefore?: number) => {
    const id = findRefusedCode() ?? codeBefore;
    return id === undefined ? undefined : queue.giveToFailedCode(id, quantity);
  };
  const setInTurn = (quantity: string) => {
    queue.add(QUANTITY_KIND, { no: quantity, behind: queue.lastScanId });
    const id = queue.lastScanId;
    return () => (queue.codes.get().some(one => one.id === id) ? queue.remove(id) : takeBackLast());
  };
  /** Asks the user which of two products a number is for, and calls that one's function. Returns one that takes it back. */
  const giveToChosen = (
    quantity: string,
    [inHand, last]: readonly [inHand: string, last: string],
    giveToLast: () => () => void,
  ) => {
    let takeBack = () => {};
    const answer = pickTypedMeaning(
      [
        [formatNumber(quantity), inHand],
        [formatNumber(quantity), last],
      ],
      { question: translate._('Hangi ürün için?') },
    ).then(at => {
      takeBack = at === 0 && findProduct() ? setNow(quantity) : giveToLast();
      return true;
    });
    holdActionsUntilAnswered(answer);
    return () => takeBack();
  };
  return {
    get lastCodeState() {
      const isRefused = !isReading() && findRefusedCode() !== undefined;
      return isRefused ? 'open' : lastCodeState(isReading());
    },
    get isShortCodeDue() {
      return !!isShortCodeDue?.();
    },
    setLastQuantity(quantity) {
      const product = findProduct();
      if (!isReading()) {
        const refusedCode = queue.failedCodes.find(({ id }) => id === findRefusedCode());
        if (!refusedCode) return setNow(quantity);
        const giveToRefused = () => {
          const takeBack = giveToRefusedCode(quantity);
          if (!takeBack) showProblem(translate._(NO_PRODUCT));
          return takeBack ?? (() => {});
        };
        return product
          ? giveToChosen(quantity, [product.name, codeTextOf(refusedCode)], giveToRefused)
          : giveToRefused();
      }
      const blockingProduct = findBlockingProduct?.();
      if (!blockingProduct) return setInTurn(quantity);
      const names = [blockingProduct, translate._('Son okutulan')] as const;
      return giveToChosen(quantity, names, () => setInTurn(quantity));
    },
    async applyQueuedQuantity({ no = '', behind }) {
      if (giveToRefusedCode(no, behind)) return true;
      if (queue.hasFailed(behind)) return translate._(NO_PRODUCT);
      const product = findProduct();
      if (product) return applyQuantity(product, no);
      queue.giveToNextCode(no);
      return true;
    },
    describeCode,
  };
}
