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
const UNCHANGEABLE = 'Son okutulanın miktarı değiştirilemez.';

interface QueuedQuantity extends LastCode {
  /** Call it when the turn of a queued quantity has come. Returns true, or the text to show if it can't be set. */
  applyQueuedQuantity: (entry: ScanEntry) => Promise<true | string>;
}

/** A scanned product whose quantity can be typed, until it is dealt with. */
export interface ProductInHand {
  name: string;
  state: LastCode['lastCodeState'];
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
  /** As `LastCode` has it. */
  findNumberLabel?: () => string | undefined;
  /** Returns the product that was read last. Undefined if it is dealt with. */
  findProduct: () => ProductInHand | undefined;
  /** Returns a later one that still waits in the queue, and gets the quantities typed now. */
  findWaitingProduct?: () => { name: string } | undefined;
  /**
   * Whether it is still unknown what becomes of the last code. Then the quantity joins the queue. By default that is so as long
   * as codes are being read.
   */
  isReading?: () => boolean;
  /**
   * Returns the name of the product that the user has to finish before the server is asked for later codes. Undefined also
   * if it has its quantity.
   */
  findBlockingProduct?: () => string | undefined;
  /** Returns the id of the product's code that was scanned last if it was refused. By default looks at the last scan. */
  findRefusedCode?: (scanId?: number) => number | undefined;
  /** As `LastCode` has it. */
  isShortCodeDue?: () => boolean;
}

/** A typed quantity that may still be on its way to its product. The user can take it back at any time. */
class GivenQuantity {
  private takeBackWhatIsSet?: () => void;
  private isTakenBack = false;

  /** Call it once the quantity is set. `takeBack` undoes that. */
  noteSet(takeBack: () => void): void {
    this.takeBackWhatIsSet = takeBack;
    if (this.isTakenBack) takeBack();
  }

  takeBack = (): void => {
    this.isTakenBack = true;
    this.takeBackWhatIsSet?.();
  };
}

/**
 * Returns an object that takes the quantity typed for a scanned product, also before the server has answered: while
 * codes are waiting, the quantity joins them in the queue, whose owner calls `applyQueuedQuantity`. If the product was
 * refused, the quantity stays with its code; if it is dealt with, such as counted or on its shelf, its log entry is corrected.
 * While another product has to be finished first, or is in hand when one is refused, the user is asked which he means.
 * Asks him, too, whether a number counts labels that have a quantity in themselves.
 */
export function createQueuedQuantity(
  queue: ScanQueue<any>,
  {
    findProduct,
    findWaitingProduct,
    isReading = () => queue.isReading,
    findBlockingProduct,
    findRefusedCode = (scanId = queue.lastScanId) => (queue.hasFailed(scanId) ? scanId : undefined),
    isShortCodeDue,
    describeCode,
    findNumberLabel,
  }: ProductOptions,
): QueuedQuantity {
  /** The quantities in the queue. */
  const queuedQuantities = new WeakMap<ScanEntry, GivenQuantity>();
  const applyQuantity = async (
    product: ProductInHand,
    typed: string,
    given: GivenQuantity,
  ): Promise<true | string> => {
    const found = product.findLabel();
    // Without a label the quantity is set at once.
    const label = found && (await found);
    const meant = label ? await queue.labelQuantities.askForQuantity(label, typed) : typed;
    if (meant === undefined) return true;
    const result = product.setQuantity(meant, typed);
    if (typeof result === 'string') return result;
    given.noteSet(result);
    return true;
  };
  const showProblem = (problem: string) => infoPanel.updatePanel(problem, 'Warning');
  const setNow = (product: ProductInHand, quantity: string) => {
    const given = new GivenQuantity();
    const applied = applyQuantity(product, quantity, given).then(
      result => result === true || showProblem(result),
      (error: Error) => showProblem(error.message),
    );
    holdActionsUntilAnswered(applied.then(() => true));
    return given.takeBack;
  };
  const giveToRefusedCode = (quantity: string, codeBefore?: number) => {
    const id = findRefusedCode(codeBefore);
    return id === undefined ? undefined : queue.giveToFailedCode(id, quantity);
  };
  const setInTurn = (quantity: string) => {
    const given = new GivenQuantity();
    const entry: ScanEntry = { no: quantity, behind: queue.lastScanId };
    queuedQuantities.set(entry, given);
    queue.add(QUANTITY_KIND, entry);
    return () => {
      const queued = queue.codes.get().find(one => one.entry === entry);
      if (queued) queue.remove(queued.id);
      given.takeBack();
    };
  };
  /** Asks the user which of two products a number is for, and calls that one's function. Returns one that takes it back. */
  const giveToChosen = (
    quantity: string,
    [inHand, last]: readonly [inHand: string, last: string],
    giveToLast: () => () => void,
  ) => {
    const given = new GivenQuantity();
    const answer = pickTypedMeaning(
      [
        [formatNumber(quantity), inHand],
        [formatNumber(quantity), last],
      ],
      { question: translate._('Hangi ürün için?') },
    ).then(at => {
      const product = at === 0 ? findProduct() : undefined;
      given.noteSet(product ? setNow(product, quantity) : giveToLast());
      return true;
    });
    holdActionsUntilAnswered(answer);
    return given.takeBack;
  };
  return {
    get lastCodeState() {
      // Only in the queue turns out what becomes of the last code.
      if (isReading() || findRefusedCode() !== undefined) return 'open';
      return findProduct()?.state ?? queue.lastCodeState;
    },
    get lastReadingId() {
      return queue.lastReadingId;
    },
    get lastScan() {
      return findWaitingProduct?.() ?? findProduct() ?? queue.lastScan;
    },
    get isShortCodeDue() {
      return !!isShortCodeDue?.();
    },
    setLastQuantity(quantity) {
      const product = findProduct();
      if (!isReading()) {
        const refusedCode = queue.failedCodes.find(({ id }) => id === findRefusedCode());
        if (!refusedCode) return product ? setNow(product, quantity) : queue.setLastQuantity(quantity);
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
    async applyQueuedQuantity(entry) {
      const { no = '', behind } = entry;
      const given = queuedQuantities.get(entry) ?? new GivenQuantity();
      const takeBackRefused = giveToRefusedCode(no, behind);
      if (takeBackRefused) {
        given.noteSet(takeBackRefused);
        return true;
      }
      if (behind !== undefined && queue.hasFailed(behind)) return translate._(NO_PRODUCT);
      const product = findProduct();
      if (product) return applyQuantity(product, no, given);
      const takeBackStored = queue.setNewestStoredQuantity(no);
      if (!takeBackStored) return translate._(UNCHANGEABLE);
      given.noteSet(takeBackStored);
      return true;
    },
    describeCode,
    get numberLabel() {
      return findNumberLabel?.();
    },
  };
}
