import { translate } from '@/core/translate';
import { type Counted, goodsCalled } from './codeKeys';
import type { ScanEntry, ScanQueue } from './queue';

/** A code of this kind is a quantity that was typed behind the one before it. */
export const TYPED = 'miktar';

const NO_GOODS = 'Ürünü okunamadı, miktarı yazılmadı.';

/**
 * Goods that are in hand for a moment before they are counted or booked. What a hand types behind their scan is how many there are;
 * on a slow line it waits for them, as the next code does.
 */
export function inHand(
  queue: ScanQueue<any>,
  isThere: () => boolean,
  /** Answers why there can't be so many. `quantity`: "" where it was the beginning of a code. */
  count: (quantity: string) => true | string,
  called = goodsCalled,
  /** So many stand there, and count again if what is typed belongs to a code. */
  quantity = (): string | undefined => undefined,
): Counted & { take: (entry: ScanEntry) => true | string } {
  const isWaiting = () => queue.codes.get().some(({ state }) => state !== 'failed');
  const isThereNow = () => isThere() && !queue.isLost();
  /** The quantity that waits, and the code that it was typed behind. */
  let typed = { id: Number.NaN, behind: 0 };
  return {
    get isCounted() {
      return isWaiting() || isThereNow();
    },
    get quantity() {
      return isWaiting() ? undefined : quantity();
    },
    type(quantity) {
      if (!isWaiting() && (isThereNow() ? count(quantity) === true : !quantity)) return;
      // The next digit takes the place of those before it.
      const isMore = typed.id === queue.newest;
      if (isMore && queue.retype(typed.id, quantity)) return;
      const { behind } = isMore ? typed : { behind: queue.newest };
      if (isMore) queue.remove(typed.id);
      queue.add(TYPED, { no: quantity, behind });
      typed = { id: queue.newest, behind };
    },
    /** Its turn has come. */
    take: ({ no = '', behind }) => (isThere() && !queue.isLost(behind) ? count(no) : translate._(NO_GOODS)),
    called,
  };
}
