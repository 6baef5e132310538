import { translate } from '@/core/translate';
import type { LastScanQuantity } from './codeInput';
import type { LabelWithQuantity } from './labelQuantities';
import type { ScanEntry, ScanQueue } from './scanQueue';

/** Kind of a queued entry that isn't a code but a quantity, typed for the code before it. */
export const QUANTITY_KIND = 'miktar';

const NO_PRODUCT = 'Ürünü okunamadı, miktarı yazılmadı.';

interface QueuedQuantity extends LastScanQuantity {
  /** Call it when the turn of a queued quantity has come. Returns true, or the text to show if it can't be set. */
  applyQueuedQuantity: (entry: ScanEntry) => Promise<true | string>;
}

interface ProductOptions extends Pick<LastScanQuantity, 'describeCode'> {
  currentQuantity?: () => string | undefined;
  /** Returns the product's label if that has a weight or quantity in itself. */
  findLabel?: () => LabelWithQuantity | undefined;
}

/**
 * Returns an object that takes the quantity typed for a scanned product, also before the server has answered. While
 * codes are waiting, the quantity joins them in the queue, and the queue's owner calls `applyQueuedQuantity`; else it
 * is set at once. Asks the user whether a number counts labels that have a quantity in themselves; shows nothing else.
 */
export function createQueuedQuantity(
  queue: ScanQueue<any>,
  /** Whether a product was read whose quantity can be set. */
  hasProduct: () => boolean,
  /** Sets the product's quantity, "" to take it back. Returns true, or the text to show if that isn't possible. */
  setQuantity: (quantity: string) => true | string,
  { describeCode, currentQuantity, findLabel }: ProductOptions = {},
): QueuedQuantity {
  const isWaiting = () => queue.codes.get().some(({ state }) => state !== 'failed');
  const hasReadProduct = () => hasProduct() && !queue.hasFailed();
  /** Ids of the queued quantity and of the code that it is for. */
  let queuedQuantity = { id: Number.NaN, behind: 0 };
  /** The number that is being typed, as long as further digits can follow. */
  let typedNumber = '';
  /** Sets the quantity that the user means by a number; the one before if he closes the question. */
  const setMeantQuantity = async (typed: string): Promise<true | string> => {
    const label = typed ? findLabel?.() : undefined;
    const meant = label ? await queue.labelQuantities.askForQuantity(label, typed) : typed;
    return hasProduct() ? setQuantity(meant ?? '') : translate._(NO_PRODUCT);
  };
  return {
    // The screen can also let the queue take quantities itself, and the user types them alike.
    get quantityComesFirst() {
      return queue.quantityComesFirst;
    },
    set quantityComesFirst(comesFirst) {
      queue.quantityComesFirst = comesFirst;
    },
    get acceptsQuantity() {
      return isWaiting() || hasReadProduct();
    },
    get isDone() {
      return !isWaiting() && !hasProduct() && !queue.hasFailed();
    },
    get quantity() {
      return isWaiting() ? undefined : currentQuantity?.();
    },
    typeQuantity(quantity) {
      typedNumber = quantity;
      if (!isWaiting() && (hasReadProduct() ? setQuantity(quantity) === true : !quantity)) return;
      // With each further digit the queued quantity is replaced.
      const continuesTyping = queuedQuantity.id === queue.lastScanId;
      if (continuesTyping && queue.replaceCode(queuedQuantity.id, quantity)) return;
      const { behind } = continuesTyping ? queuedQuantity : { behind: queue.lastScanId };
      if (continuesTyping) queue.remove(queuedQuantity.id);
      queue.add(QUANTITY_KIND, { no: quantity, behind });
      queuedQuantity = { id: queue.lastScanId, behind };
    },
    finishTyping() {
      const queued = queue.codes.get().find(({ id }) => id === queuedQuantity.id);
      // Changed in place, as in `replaceCode`.
      if (queued) queued.entry.mayCountLabels = true;
      else if (typedNumber && hasProduct()) void setMeantQuantity(typedNumber);
      typedNumber = '';
    },
    async applyQueuedQuantity({ no = '', behind, mayCountLabels }) {
      if (!hasProduct() || queue.hasFailed(behind)) return translate._(NO_PRODUCT);
      return mayCountLabels ? setMeantQuantity(no) : setQuantity(no);
    },
    describeCode,
  };
}
