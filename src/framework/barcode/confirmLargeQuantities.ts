import { formatNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import { askUser } from '@/ui/dialogs/dialogs';
import { isUnusuallyLarge, rememberAsConfirmed } from './largeQuantities';

/**
 * Asks the user whether the quantities above 1000 among these rows are right, all in one question. Doesn't ask about
 * those up to the largest that he has confirmed since the app was started.
 */
export async function confirmLargeQuantities(
  rows: readonly { no: string; miktar?: string }[],
): Promise<boolean> {
  const largeOnes = rows.filter(row => isUnusuallyLarge(row.miktar));
  if (!largeOnes.length) return true;
  const text = [
    ...largeOnes.map(({ no, miktar }) => `${no}: ${formatNumber(miktar)}`),
    translate._(largeOnes.length > 1 ? 'Bu miktarlar doğru mu?' : 'Bu miktar doğru mu?'),
  ].join('\n');
  const answer = await askUser({ type: 'Warning', title: 'Miktar', text, choices: ['Doğru', 'Vazgeç'] });
  if (answer !== 'Doğru') return false;
  for (const { miktar } of largeOnes) rememberAsConfirmed(miktar);
  return true;
}
