import { askUser } from '@/ui/dialogs/dialogs';
import type { PendingOrder } from './pendingOrder';

/** Returns whether an order has lines that weren't sent. False while it is being sent. */
export const hasUnsentDishes = (order: PendingOrder): boolean =>
  order.state.get() !== 'sending' && order.lines.get().some(line => !order.isLocked(line));

/**
 * Asks whether dishes that weren't sent stay on the device or are deleted, and deletes them if the waiter wants that.
 * Returns whether the screen may close: true after both answers, and without asking if there are no such dishes.
 */
export async function confirmLeaving(order: PendingOrder): Promise<boolean> {
  if (!hasUnsentDishes(order)) return true;
  const text = 'Sipariş gönderilmedi. Saklansın mı?';
  const choices = ['Sakla', 'Sil', 'Vazgeç'] as const;
  const answer = await askUser({ type: 'Warning', title: 'Uyarı!', text, choices });
  if (answer === 'Sil') order.deleteUnsentLines();
  return answer === 'Sakla' || answer === 'Sil';
}

/**
 * Asks whether dishes that aren't in the kitchen are sent first, because they would be missing on the bill, and sends
 * them. Waits while the order is being sent. True if there are none, if all were sent, or if the waiter wants the bill
 * without them.
 */
export async function confirmCompleteBill(order: PendingOrder): Promise<boolean> {
  await order.state.until(state => state !== 'sending');
  if (!order.lines.get().length) return true;
  const text =
    order.state.get() === 'unknown'
      ? 'Siparişin ulaşıp ulaşmadığı bilinmiyor, hesapta eksik olabilir. Önce gönderilsin mi?'
      : 'Gönderilmemiş sipariş var, hesaba yazılmadı. Önce gönderilsin mi?';
  const choices = ['Gönder', 'Hayır', 'Vazgeç'] as const;
  const answer = await askUser({ type: 'Warning', title: 'Uyarı!', text, choices });
  return answer === 'Hayır' || (answer === 'Gönder' && order.send());
}
