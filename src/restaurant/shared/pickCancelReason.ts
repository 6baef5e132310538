import { keyText, sameKey } from '@/core/keys';
import { pickOption, showWarningDialog } from '@/ui/dialogs/dialogs';
import { type House, needs } from './restaurantData';

/** Asks why something is cancelled; the house has defined the reasons. Undefined: the waiter has changed his mind. */
export async function askReason(house: House): Promise<string | undefined> {
  if (!(await needs(house, 'reasons'))) return undefined;
  const { reasons } = house;
  if (!reasons.length) {
    await showWarningDialog('rst00028');
    return undefined;
  }
  const key = await pickOption({
    title: 'İptal Nedeni Seçimi',
    options: reasons.map(reason => [keyText(reason._key), String(reason.aciklama)] as const),
  });
  return reasons.find(reason => sameKey(reason._key, key))?.aciklama;
}
