import { showNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import { ask } from '@/ui/dialogs/dialogs';
import type { Row } from '../house/types';

/** Shows an order that may be the one whose answer was lost. Undefined: the waiter doesn't know. */
export async function isThisOne(row: Row): Promise<boolean | undefined> {
  const text = `${translate._('Saat')} ${String(row.saat ?? '').slice(0, 5)}, ${showNumber(row.tumsiparistutari, 2)} TL. ${translate._(
    'Bu tutarda bir kayıt var. Yanıtı gelmeyen bu mu?',
  )}`;
  const answer = await ask({ type: 'Warning', title: 'Uyarı!', text, choices: ['Evet, bu', 'Hayır'] });
  return answer && answer === 'Evet, bu';
}
