import { formatNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import { askUser } from '@/ui/dialogs/dialogs';
import { isUnusuallyLarge, rememberAsConfirmed } from './largeQuantities';

/**
 * Asks the user, in one question, whether the unusually large quantities among these rows are right: those above 1000
 * and above all that he has confirmed since the app was started. Returns true without asking if there are none, false
 * if he says no or closes the question.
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
