import { keyText, sameKey } from '@/core/keys';
import { pickOption, showWarningDialog } from '@/ui/dialogs/dialogs';
import { ensurePart, type RestaurantData } from './restaurantData';

/**
 * Asks the waiter why something is cancelled, and returns the text of the reason that he picks from the company's list.
 * Undefined also if no reasons are defined or they can't be loaded, which he is told.
 */
export async function pickCancelReason(restaurantData: RestaurantData): Promise<string | undefined> {
  if (!(await ensurePart(restaurantData, 'cancelReasons'))) return undefined;
  const { cancelReasons } = restaurantData;
  if (!cancelReasons.length) {
    await showWarningDialog('rst00028');
    return undefined;
  }
  const key = await pickOption({
    title: 'İptal Nedeni Seçimi',
    options: cancelReasons.map(reason => [keyText(reason._key), String(reason.aciklama)] as const),
  });
  return cancelReasons.find(reason => sameKey(reason._key, key))?.aciklama;
}
