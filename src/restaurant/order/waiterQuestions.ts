import type { RestaurantOrder } from '@/core/records/restaurant';
import { translate } from '@/core/translate';
import { formatWithCurrency } from '@/restaurant/shared/amounts';
import { GUEST_COUNTS } from '@/restaurant/shared/options';
import type { Row } from '@/restaurant/shared/types';
import { askUser, pickOption } from '@/ui/dialogs/dialogs';
import { askForNumberOnKeypad } from '@/ui/dialogs/numberKeypad';
import { MONEY_RULES } from '@/ui/fields/numberTyping';
import type { OrderLine } from './orderLine';

/**
 * Asks the waiter whether the first of these records is the order or payment whose answer was lost; without records,
 * whether he knows that it has arrived. After a yes returns that record ({} without one), after a no "missing",
 * undefined if he leaves. `of`: begins the question, "Masa 5: ".
 */
export async function askWhichRecord(
  [like]: readonly Partial<RestaurantOrder & { urunler: string }>[],
  of = '',
): Promise<Row | 'missing' | undefined> {
  const what = like?.urunler
    ? `${translate._('Masada')}: ${like.urunler}.`
    : like &&
      `${translate._('Saat')} ${String(like.saat ?? '').slice(0, 5)}, ${formatWithCurrency(like.tumsiparistutari)}.`;
  const question = what
    ? 'Yanıtı gelmeyen bu mu?'
    : 'Önceki gönderimin ulaşıp ulaşmadığına bakılamıyor. Ulaştığını biliyor musunuz?';
  const choices = what ? (['Evet, bu', 'Hayır'] as const) : (['Evet, ulaştı', 'Hayır, ulaşmadı'] as const);
  const text = of + [what, translate._(question)].filter(Boolean).join(' ');
  const answer = await askUser({ type: 'Warning', title: 'Uyarı!', text, choices });
  return answer && (answer === choices[0] ? (like ?? {}) : 'missing');
}

export const waiterQuestions = {
  /** Asks for the price of a dish, and once more if it is 0. The title says if it is without VAT. */
  async askForPrice({ stokaciklamasi, kdvdurumu }: OrderLine): Promise<string | undefined> {
    const title = kdvdurumu === 'H' ? 'Fiyat Gir (KDV hariç)' : 'Fiyat Gir';
    const typed = await askForNumberOnKeypad({ title, text: stokaciklamasi, ...MONEY_RULES });
    if (typed === undefined || Number(typed)) return typed;
    const text = `${stokaciklamasi}: ${translate._('Fiyat 0 olsun mu?')}`;
    const answer = await askUser({ type: 'Warning', title: 'Fiyat Gir', text, choices: ['Tamam', 'Vazgeç'] });
    return answer === 'Tamam' ? typed : undefined;
  },
  /** Asks for the number of guests: "1" to "30". */
  askForGuestCount: () => pickOption({ title: 'Kişi Sayısı', options: GUEST_COUNTS }),
  askWhichRecord,
};
