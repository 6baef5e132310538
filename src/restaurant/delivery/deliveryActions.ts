import { navigation } from '@/core/navigation';
import { toBigOrZero } from '@/core/numbers';
import type { RestaurantOrderLine, RestaurantOrderRow } from '@/core/records/restaurant';
import { translate } from '@/core/translate';
import { formatWithSymbol } from '@/restaurant/shared/amounts';
import { askForReturnQuantity } from '@/restaurant/shared/askForReturnQuantity';
import { pickCancelReason } from '@/restaurant/shared/pickCancelReason';
import { pickPrinter } from '@/restaurant/shared/pickPrinter';
import { hasRestaurantRight } from '@/restaurant/shared/restaurantData';
import { runUnlessBusy } from '@/restaurant/shared/runUnlessBusy';
import type { ActionItem } from '@/ui/buttons/NuvActionButton';
import { askUser, pickOption } from '@/ui/dialogs/dialogs';
import type { Option } from '@/ui/fields/options';
import type { Deliveries } from './deliveries';
import { MINE, platformOf, type Tab, WAITING } from './deliveryOrder';

/** Asks for one of the restaurant's own reasons to cancel. Undefined also if they can't be loaded. */
async function pickReason(deliveries: Deliveries): Promise<string | undefined> {
  const restaurantData = await deliveries.ensureRestaurantData();
  return restaurantData && pickCancelReason(restaurantData);
}

/**
 * Asks the courier for one of GetirYemek's reasons, and cancels the order there. If it can't be cancelled there, asks
 * whether to cancel it only here.
 */
async function askAndCancelAtGetir(deliveries: Deliveries, order: RestaurantOrderRow): Promise<void> {
  const reasons = await deliveries.platforms.fetchCancelReasons(order);
  if (!reasons) return;
  if (reasons === 'none') {
    const choices = ['Tamam', 'Kapat'] as const;
    const answer = await askUser({ type: 'Warning', title: 'Uyarı', text: 'rst00343', choices });
    if (answer === 'Tamam') await deliveries.cancelOrder(order, { onlyHere: true });
    return;
  }
  const id = await pickOption({
    title: 'İptal Nedeni Seçimi',
    options: reasons.map((reason): Option<string> => [String(reason.id), reason.message]),
  });
  const reason = reasons.find(one => String(one.id) === id);
  if (reason) await deliveries.cancelAtPlatform(order, reason);
}

/**
 * Asks the courier whether to cancel an order, then cancels it here and at its platform, and tells him the outcome.
 * GetirYemek always wants a reason; for Yemeksepeti he is asked for one if the company wants that.
 */
async function confirmAndCancel(deliveries: Deliveries, order: RestaurantOrderRow): Promise<void> {
  // A courier knows his orders by their customers.
  const whose = [order.pkadsoyad, formatWithSymbol(order.tumsiparistutari)].filter(Boolean).join(' · ');
  const text = `${order.fisno}${translate._(' Numaralı sipariş iptal edilsin mi?')}\n${whose}`;
  const choices = ['Evet', 'Hayır'] as const;
  if ((await askUser({ type: 'Warning', title: 'Sipariş İptal', text, choices })) !== 'Evet') return;
  const platform = platformOf(order);
  if (platform === 'getiryemek') return askAndCancelAtGetir(deliveries, order);
  const asksWhy = platform === 'yemeksepeti' && deliveries.parameters.needsReasonForTable;
  const reason = asksWhy ? await pickReason(deliveries) : '';
  if (reason !== undefined) await deliveries.cancelOrder(order, { reason });
}

/**
 * Lets the courier choose what to do with an order, and does it. A waiting one he can take over. His own he can have
 * paid (or mark as delivered if it is paid), cancel, and print if he has picked a printer. The dishes of any order can
 * be shown. Only cancelling asks once more.
 */
export async function showOrderMenu(deliveries: Deliveries, order: RestaurantOrderRow): Promise<void> {
  const tab = deliveries.tab.get();
  const printer = deliveries.printer.get();
  const steps: [key: string, text: string, isOffered: boolean, run: () => unknown][] = [
    ['kuryeata', 'Siparişi Bana Ata', tab === WAITING, () => deliveries.takeOver(order)],
    [
      'teslimedildi',
      'Teslim Edildi',
      tab === MINE && order.durum === 'P',
      () => deliveries.markDelivered(order),
    ],
    ['odemeal', 'Ödeme Al', tab === MINE && order.durum !== 'P', () => deliveries.openPaymentScreen(order)],
    ['iptal', 'İptal Et', tab === MINE, () => confirmAndCancel(deliveries, order)],
    [
      'yazdir',
      `${translate._('Yazdır')} (${printer?.name})`,
      tab === MINE && !!printer,
      () => deliveries.print(order),
    ],
    ['urunler', 'Ürünler', true, () => deliveries.showLines(order)],
  ];
  const offered = steps.filter(([, , isOffered]) => isOffered);
  const key = await pickOption({
    title: 'Sipariş İşlemleri',
    options: offered.map(([name, text]): Option<string> => [name, text]),
  });
  await offered.find(([name]) => name === key)?.[3]();
}

/** Asks where slips are printed, until the screen is closed. */
async function pickDeliveryPrinter({ printer }: Deliveries): Promise<void> {
  const chosen = await pickPrinter(printer.get());
  if (chosen) printer.set(chosen);
}

/**
 * Shows the tab of waiting orders, fetches them, and opens the screen where several are taken over by the numbers on
 * their slips. Doesn't wait until it is closed. Does nothing while a change is running.
 */
async function openTakeOverScreen(deliveries: Deliveries): Promise<void> {
  await runUnlessBusy(deliveries.isBusy, async () => {
    await deliveries.showTab(WAITING);
    navigation.push('Rst1000TopluKuryeAta', { title: 'Toplu Kurye Ata', deliveries });
  });
}

/**
 * Returns the entries of the round button: fetch the orders again, take over several by their slips and, on the
 * courier's own tab and with the right to it, pick a printer. `name`: that of the picked printer, undefined for none.
 */
export function deliveryActions(deliveries: Deliveries, tab: Tab, name?: string): ActionItem[] {
  const printer = name
    ? `${translate._('Yazıcı İstemcisi Değiştir')} (${name})`
    : translate._('Yazıcı İstemcisi Seç');
  const prints = tab === MINE && hasRestaurantRight('30');
  return [
    { key: 'yenile', value: 'Yenile', icon: 'sync', onPress: () => void deliveries.refresh() },
    {
      key: 'barkod',
      value: 'Barkod',
      icon: 'barcode-scan',
      onPress: () => void openTakeOverScreen(deliveries),
    },
    ...(prints
      ? [
          {
            key: 'yaziciselect',
            value: printer,
            icon: 'print' as const,
            onPress: () => void pickDeliveryPrinter(deliveries),
          },
        ]
      : []),
  ];
}

/**
 * Takes a dish, or some of it, off the order, after asking how much and, where the company wants it, why. Then tells
 * the courier the outcome. Does nothing if he leaves a question or enters 0.
 */
export async function askAndReturnLine(
  deliveries: Deliveries,
  order: RestaurantOrderRow,
  line: RestaurantOrderLine,
): Promise<void> {
  const proposed = toBigOrZero(line.miktar).abs().toFixed();
  if (proposed === '0') return;
  const name = line._key_scf_stokkart?.aciklama ?? '';
  const quantity = await askForReturnQuantity({ name, quantity: line.miktar, title: 'Satır İade', proposed });
  if (!toBigOrZero(quantity).gt(0)) return;
  const reason = deliveries.parameters.needsReasonForLine ? await pickReason(deliveries) : '';
  if (reason !== undefined) await deliveries.returnLine(order, line, quantity!, reason);
}
