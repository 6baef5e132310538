import { translate } from '@/core/translate';
import { fetchProductText, type LastScanQuantity } from './codeInput';
import type { ScanEntry, ScanQueue } from './scanQueue';

/** A code of this kind is a quantity that was typed behind the one before it. */
export const QUANTITY_KIND = 'miktar';

const NO_PRODUCT = 'Ürünü okunamadı, miktarı yazılmadı.';

/**
 * Goods that are in hand for a moment before they are counted or booked. What a hand types behind their scan is how many there are;
 * on a slow line it waits for them, as the next code does.
 */
export function createQueuedQuantity(
  queue: ScanQueue<any>,
  hasProduct: () => boolean,
  /** Answers why there can't be so many. `quantity`: "" where it was the beginning of a code. */
  setQuantity: (quantity: string) => true | string,
  describeShortCode = fetchProductText,
  /** So many stand there, and count again if what is typed belongs to a code. */
  currentQuantity = (): string | undefined => undefined,
): LastScanQuantity & { applyQueuedQuantity: (entry: ScanEntry) => true | string } {
  const isWaiting = () => queue.codes.get().some(({ state }) => state !== 'failed');
  const hasReadProduct = () => hasProduct() && !queue.hasFailed();
  /** The quantity that waits, and the code that it was typed behind. */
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
      // The next digit takes the place of those before it.
      const continuesTyping = queuedQuantity.id === queue.lastScanId;
      if (continuesTyping && queue.replaceCode(queuedQuantity.id, quantity)) return;
      const { behind } = continuesTyping ? queuedQuantity : { behind: queue.lastScanId };
      if (continuesTyping) queue.remove(queuedQuantity.id);
      queue.add(QUANTITY_KIND, { no: quantity, behind });
      queuedQuantity = { id: queue.lastScanId, behind };
    },
    /** Its turn has come. */
    applyQueuedQuantity: ({ no = '', behind }) =>
      hasProduct() && !queue.hasFailed(behind) ? setQuantity(no) : translate._(NO_PRODUCT),
    describeShortCode,
  };
}
