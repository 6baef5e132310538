import { type Key, keyText } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import type { Dish, MenuHeading } from '@/core/records/restaurant';
import { normalizeForSearch } from '@/core/text';
import { listPrice } from '@/restaurant/shared/amounts';

/** Where somebody is in the menu: the kitchen's or the bar's group, and the heading that opens others. */
export interface MenuPosition {
  group?: string;
  main?: MenuHeading;
}

export const menuGroups = (menu: readonly MenuHeading[]): string[] => [
  ...new Set(menu.map(heading => heading.ustgrup ?? '')),
];

const parentCode = (kodu: string) => kodu.slice(0, Math.max(0, kodu.lastIndexOf('.')));

/** The headings to choose from. */
export function headingsToShow(
  menu: readonly MenuHeading[],
  { group = '', main }: MenuPosition,
): MenuHeading[] {
  const own = menu.filter(heading => (heading.ustgrup ?? '') === group);
  if (!main) return own.filter(heading => !heading.kodu.includes('.'));
  return [main, ...own.filter(heading => parentCode(heading.kodu) === main.kodu)];
}

/** A tap on a main heading opens it; a second one goes back to the heading above. */
export function positionAfterTap(
  menu: readonly MenuHeading[],
  place: MenuPosition,
  heading: MenuHeading,
): MenuPosition {
  if (place.main?.kodu !== heading.kodu) return { ...place, main: heading };
  const above = parentCode(heading.kodu);
  return { ...place, main: above ? menu.find(one => one.kodu === above) : undefined };
}

export function findDishes(menu: readonly MenuHeading[], text: string): Dish[] {
  const wanted = normalizeForSearch(text.trim());
  const found = menu.flatMap(heading =>
    heading.__urunler.filter(dish => normalizeForSearch(dish.aciklama).includes(wanted)),
  );
  // A dish can stand under two headings.
  return [...new Map(found.map(dish => [keyText(dish._key), dish])).values()];
}

/** Some houses don't show what has no price. */
export const isDishShown = (dish: Dish, price: string, branch: Key, hidesFree: boolean): boolean =>
  !hidesFree || listPrice(dish, price).gt(0) || toBigOrZero(dish[`subefiyat_${keyText(branch)}`]).gt(0);
