import { type Key, keyText } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import type { Dish, MenuHeading } from '@/core/records/restaurant';
import { normalizeForSearch } from '@/core/text';
import { listPrice } from '@/restaurant/shared/amounts';

/** Where the waiter is in the menu: the group, such as kitchen or bar, and the heading that is open. */
export interface MenuPosition {
  group?: string;
  main?: MenuHeading;
}

/** Returns the groups of the menu's headings, each once. */
export const menuGroups = (menu: readonly MenuHeading[]): string[] => [
  ...new Set(menu.map(heading => heading.ustgrup ?? '')),
];

/** Returns the code of the heading above: "10" for "10.2", "" for "10". */
const parentCode = (kodu: string) => kodu.slice(0, Math.max(0, kodu.lastIndexOf('.')));

/** Returns the headings to choose from: those of the group, or the open one followed by its own. */
export function headingsToShow(
  menu: readonly MenuHeading[],
  { group = '', main }: MenuPosition,
): MenuHeading[] {
  const own = menu.filter(heading => (heading.ustgrup ?? '') === group);
  if (!main) return own.filter(heading => !heading.kodu.includes('.'));
  return [main, ...own.filter(heading => parentCode(heading.kodu) === main.kodu)];
}

/** Returns the position after a tap on a heading that has others below it: it is opened, or closed if it was open. */
export function positionAfterTap(
  menu: readonly MenuHeading[],
  place: MenuPosition,
  heading: MenuHeading,
): MenuPosition {
  if (place.main?.kodu !== heading.kodu) return { ...place, main: heading };
  const above = parentCode(heading.kodu);
  return { ...place, main: above ? menu.find(one => one.kodu === above) : undefined };
}

/** Returns the menu's dishes whose name contains a text, each once; "sis" also finds "Şiş". All dishes for "". */
export function findDishes(menu: readonly MenuHeading[], text: string): Dish[] {
  const wanted = normalizeForSearch(text.trim());
  const found = menu.flatMap(heading =>
    heading.__urunler.filter(dish => normalizeForSearch(dish.aciklama).includes(wanted)),
  );
  // A dish can stand under two headings.
  return [...new Map(found.map(dish => [keyText(dish._key), dish])).values()];
}

/** Returns whether a dish is shown: some companies hide those that cost nothing. `price`: "fiyat2". */
export const isDishShown = (dish: Dish, price: string, branch: Key, hidesFree: boolean): boolean =>
  !hidesFree || listPrice(dish, price).gt(0) || toBigOrZero(dish[`subefiyat_${keyText(branch)}`]).gt(0);
