import { isYes } from '@/core/flags';
import { hasKey, type Key, sameKey } from '@/core/keys';
import type { RestaurantOrderRow } from '@/core/records/restaurant';

export const WAITING = 0;
export const MINE = 1;
export const FINISHED = 2;
export type Tab = typeof WAITING | typeof MINE | typeof FINISHED;

export type Platform = 'yemeksepeti' | 'getiryemek';
/** Returns the platform that an order came from, undefined if it came by phone. */
export const platformOf = (order: RestaurantOrderRow): Platform | undefined => {
  if (isYes(order.yemeksepetimi)) return 'yemeksepeti';
  return isYes(order.getiryemekmi) ? 'getiryemek' : undefined;
};

/**
 * Returns whether an order belongs on a courier's tab. WAITING: open, and nobody's yet. MINE: open, and his. FINISHED:
 * his, and no longer open. Orders of a platform are paid there, so one that is paid can still be waiting or on its way.
 */
export function isOnTab(order: RestaurantOrderRow, tab: Tab, courier: Key): boolean {
  const { durum, kuryedurum, _key_rst_garson } = order;
  if (tab === WAITING ? hasKey(_key_rst_garson) : !sameKey(_key_rst_garson, courier)) return false;
  const isOpen = durum === 'A';
  const isPlatforms = !!platformOf(order);
  if (tab === FINISHED) return !isOpen && (!isPlatforms || kuryedurum === 'T' || kuryedurum === 'İ');
  return isOpen || (isPlatforms && durum === 'P' && kuryedurum === (tab === WAITING ? 'B' : 'Y'));
}

/** Returns whether the number or customer of an order contains a text. */
export const matchesSearch = (order: RestaurantOrderRow, text: string): boolean =>
  [order.fisno, order.pkadsoyad].some(value => String(value ?? '').includes(text));

/** Returns the orders with these slip numbers as `found`, and the numbers that none of the orders has as `missing`. */
export function findByNumbers(orders: readonly RestaurantOrderRow[], numbers: readonly string[]) {
  return {
    found: orders.filter(order => numbers.includes(order.fisno)),
    missing: numbers.filter(number => !orders.some(order => order.fisno === number)),
  };
}

/**
 * Returns the numbers with a new one at the top. The same list if it is there already, or empty. A scanned text that
 * begins with a blank has an extra character at both ends.
 */
export function addSlipNumber(numbers: readonly string[], text: string): readonly string[] {
  const number = text.startsWith(' ') ? text.slice(1, -1) : text;
  return !number.trim() || numbers.includes(number) ? numbers : [number, ...numbers];
}
