import { formatNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import { askUser } from '@/ui/dialogs/dialogs';
import { confirmQuantity, isUnusual } from './usual';

/** Asks the user whether the unusually large quantities among these rows are right. */
export async function areMeant(rows: readonly { no: string; miktar?: string }[]): Promise<boolean> {
  const odd = rows.filter(row => isUnusual(row.miktar));
  if (!odd.length) return true;
  const text = [
    ...odd.map(({ no, miktar }) => `${no}: ${formatNumber(miktar)}`),
    translate._(odd.length > 1 ? 'Bu miktarlar doğru mu?' : 'Bu miktar doğru mu?'),
  ].join('\n');
  const answer = await askUser({ type: 'Warning', title: 'Miktar', text, choices: ['Doğru', 'Vazgeç'] });
  if (answer !== 'Doğru') return false;
  for (const { miktar } of odd) confirmQuantity(miktar);
  return true;
}
