import { toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import { askUser } from '@/ui/dialogs/dialogs';
import { askForNumberOnKeypad } from '@/ui/dialogs/numberKeypad';
import { formatQuantity } from './amounts';

interface ReturnedDish {
  name: string;
  /** How much of it the line has; below 0 if the line takes some back. */
  quantity: unknown;
  /** Title of the question about a line that has only one. */
  title: string;
  /** The quantity that the keypad proposes. */
  proposed: string;
}

/**
 * Asks how much of a dish is taken off its bill, and returns it as a positive quantity: "2". It is never more than the
 * line has, and can be "0". If the line has only one, asks whether that one is meant.
 */
export async function askForReturnQuantity({
  name,
  quantity,
  title,
  proposed,
}: ReturnedDish): Promise<string | undefined> {
  const count = toBigOrZero(quantity);
  const limit = count.abs().toFixed();
  const askForNumber = () => askForNumberOnKeypad({ title: name, text: 'rst00032', limit, value: proposed });
  if (limit !== '1') return askForNumber();
  // The server's text ends in "(%.2f X %s)".
  const [question] = translate._(count.gt(0) ? 'rst00033' : 'rst00034').split('(%');
  const text = `${question!.trim()} (${formatQuantity(count)} X ${name})`;
  const choices = ['Tamam', 'Miktar Gir', 'Vazgeç'] as const;
  const answer = await askUser({ type: 'WarningMulti', title, text, choices });
  if (answer === 'Miktar Gir') return askForNumber();
  return answer === 'Tamam' ? limit : undefined;
}
