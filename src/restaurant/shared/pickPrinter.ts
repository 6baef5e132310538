import { userRecord } from '@/core/backgroundData';
import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { keyText, sameKey } from '@/core/keys';
import { pickOption } from '@/ui/dialogs/dialogs';
import type { Option } from '@/ui/fields/options';
import type { PrinterClient } from './restaurantData';

/**
 * Asks whose device prints, and returns the key and name of that user; the caller stores them. Undefined also if the
 * list can't be loaded, which he is told. `current`: the one that is picked now.
 */
export async function pickPrinter(current?: PrinterClient): Promise<PrinterClient | undefined> {
  if (!(await userRecord.ensureLoaded())) {
    infoPanel.updatePanel('Sunucuya erişilemiyor!', 'Error');
    return undefined;
  }
  const users = data.kullaniciList;
  const key = await pickOption({
    title: 'Yazıcı İstemcisi',
    options: users.map((user): Option<string> => [keyText(user._key), user.kullaniciadi]),
    value: keyText(current?._key),
  });
  const user = users.find(one => sameKey(one._key, key));
  return user && { _key: user._key, name: user.kullaniciadi };
}
