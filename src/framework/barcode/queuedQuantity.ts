import { translate } from '@/core/translate';
import { fetchProductText, type LastScanQuantity } from './codeInput';
import type { ScanEntry, ScanQueue } from './scanQueue';

/** Kind of a queued entry that isn't a code but a quantity, typed for the code before it. */
export const QUANTITY_KIND = 'miktar';

const NO_PRODUCT = 'Ürünü okunamadı, miktarı yazılmadı.';

/** The quantity of a scanned product, which can be typed before the server has answered. */
interface QueuedQuantity extends LastScanQuantity {
  /** Sets a queued quantity when its turn has come. Returns true, or the text to show if that isn't possible. */
  applyQueuedQuantity: (entry: ScanEntry) => true | string;
}

/**
 * Returns an object that takes the quantity typed for a scanned product, also before the server has answered. While
 * codes are waiting, the quantity joins them in the queue, whose owner has to call `applyQueuedQuantity` when its turn
 * comes; else it is set at once. Shows nothing.
 */
export function createQueuedQuantity(
  queue: ScanQueue<any>,
  /** Whether a product was read whose quantity can be set. */
  hasProduct: () => boolean,
  /** Sets the product's quantity, "" to take it back. Returns true, or the text to show if that isn't possible. */
  setQuantity: (quantity: string) => true | string,
  describeShortCode = fetchProductText,
  /** Returns the quantity that counts again if the typed digits turn out to be a code. */
  currentQuantity = (): string | undefined => undefined,
): QueuedQuantity {
  const isWaiting = () => queue.codes.get().some(({ state }) => state !== 'failed');
  const hasReadProduct = () => hasProduct() && !queue.hasFailed();
  /** Ids of the queued quantity and of the code that it is for. */
  let queuedQuantity = { id: Number.NaN, behind: 0 };
  return {
    get acceptsQuantity() {
      return isWaiting() || hasReadProduct();
    },
    get quantity() {
      return isWaiting() ? undefined : currentQuantity();
    },
    typeQuantity(quantity) {
      if (!isWaiting() && (hasReadProduct() ? setQuantity(quantity) === true : !quantity)) return;
      // With each further digit the queued quantity is replaced.
      const continuesTyping = queuedQuantity.id === queue.lastScanId;
      if (continuesTyping && queue.replaceCode(queuedQuantity.id, quantity)) return;
      const { behind } = continuesTyping ? queuedQuantity : { behind: queue.lastScanId };
      if (continuesTyping) queue.remove(queuedQuantity.id);
      queue.add(QUANTITY_KIND, { no: quantity, behind });
      queuedQuantity = { id: queue.lastScanId, behind };
    },
    applyQueuedQuantity: ({ no = '', behind }) =>
      hasProduct() && !queue.hasFailed(behind) ? setQuantity(no) : translate._(NO_PRODUCT),
    describeShortCode,
  };
}
