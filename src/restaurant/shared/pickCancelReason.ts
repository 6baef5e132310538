import { keyText, sameKey } from '@/core/keys';
import { pickOption, showWarningDialog } from '@/ui/dialogs/dialogs';
import { ensurePart, type RestaurantData } from './restaurantData';

/** Asks why something is cancelled; the house has defined the reasons. Undefined: the waiter has changed his mind. */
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
