import { askUser } from '@/ui/dialogs/dialogs';
import type { PendingOrder } from './pendingOrder';

/** Whether the order has lines that weren't sent. Those that were sent are looked after without the screen. */
export const hasUnsentDishes = (order: PendingOrder): boolean =>
  order.state.get() !== 'sending' && order.lines.get().some(line => !order.isLocked(line));

/** Asks whether to keep what wasn't sent. False: the waiter stays. */
export async function confirmLeaving(order: PendingOrder): Promise<boolean> {
  if (!hasUnsentDishes(order)) return true;
  const text = 'Sipariş gönderilmedi. Saklansın mı?';
  const choices = ['Sakla', 'Sil', 'Vazgeç'] as const;
  const answer = await askUser({ type: 'Warning', title: 'Uyarı!', text, choices });
  if (answer === 'Sil') order.deleteUnsentLines();
  return answer === 'Sakla' || answer === 'Sil';
}

/** Whether a bill can be made out: dishes that haven't reached the kitchen would be missing on it. */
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
