import { isYes } from '@/core/flags';
import type { Key } from '@/core/keys';
import type { ShopProductGroupRow } from '@/core/records/stock';

/** What is open and chosen among the buttons for the shop's product groups. */
export interface GroupPanel {
  /** The group whose subgroups are shown. Undefined while the main groups are. */
  openGroup?: ShopProductGroupRow;
  /** The highlighted button. */
  markedKey?: Key;
  /** Main groups that were pressed lately. Pressing the same one again lifts its restriction. */
  lastPressed: Key[];
  /** Keys of the groups whose products are listed. Undefined: those of all groups. */
  shownKeys?: Key[];
}

export const initialPanel: GroupPanel = { lastPressed: [] };

/** Returns all groups below the one with this code, on any level. */
const groupsBelow = (groups: ShopProductGroupRow[], kodu: string) =>
  groups.filter(group => group.kodu.startsWith(`${kodu}.`));
/** Returns the level of a group by its code: 1 for "01", 2 for "01.02". */
const levelOf = (kodu: string) => kodu.split('.').length;
const groupsDirectlyBelow = (groups: ShopProductGroupRow[], { kodu }: ShopProductGroupRow) =>
  groupsBelow(groups, kodu).filter(group => levelOf(group.kodu) === levelOf(kodu) + 1);

/**
 * Returns the groups to show as buttons: the main groups or, if a group is open, that one and those directly below it.
 */
export const groupsToShow = (
  groups: ShopProductGroupRow[],
  { openGroup }: GroupPanel,
): ShopProductGroupRow[] =>
  openGroup
    ? [openGroup, ...groupsDirectlyBelow(groups, openGroup)]
    : groups.filter(group => levelOf(group.kodu) === 1);

/**
 * Returns the buttons' new state after a press on a group. One with subgroups is opened, another is highlighted; the
 * open one is closed again, up to the group above it. The caller lists the products of `shownKeys`.
 */
export function pressGroup(
  groups: ShopProductGroupRow[],
  panel: GroupPanel,
  group: ShopProductGroupRow,
): GroupPanel {
  const { openGroup, lastPressed } = panel;
  if (group === openGroup) {
    const parent = groups.find(one => one.kodu === group.kodu.split('.').slice(0, -1).join('.'));
    if (!parent) return { lastPressed };
    return {
      openGroup: parent,
      lastPressed,
      shownKeys: groupsBelow(groups, parent.kodu).map(one => one._key),
    };
  }
  const isOpening = isYes(group.anamenu);
  const isSecondPress = !openGroup && !isOpening && lastPressed.includes(group._key);
  const pressedNow = openGroup ? lastPressed : [...lastPressed, group._key];
  const next: GroupPanel = { openGroup, lastPressed: pressedNow.length === 2 ? [] : pressedNow };
  if (isSecondPress) return next;
  const shownKeys = [group, ...groupsBelow(groups, group.kodu)].map(one => one._key);
  return isOpening ? { ...next, openGroup: group, shownKeys } : { ...next, markedKey: group._key, shownKeys };
}

/** Returns how bright a colour looks, from 0 (black) to 1 (white). `parts`: red, green and blue, up to 255. */
const brightnessOf = (parts: number[]): number => {
  const [r = 0, g = 0, b = 0] = parts.map(part => {
    const value = part / 255;
    return value <= 0.04 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * r + 0.7152 * g + 0.0722 * b;
};

/**
 * Returns a background close to this colour, and the text colour that can be read on it. Strong colours are darkened
 * for white text, pale ones stay and get black text. `color`: such as "#1E8CCC"; anything else is returned as it is,
 * with black text.
 */
export function readableColors(color: string): { background: string; text: 'black' | 'white' } {
  let parts = (/^#(..)(..)(..)/.exec(color)?.slice(1) ?? []).map(part => Number.parseInt(part, 16));
  if (parts.length < 3 || parts.some(Number.isNaN)) return { background: color, text: 'black' };
  if (brightnessOf(parts) > 0.5) return { background: color, text: 'black' };
  while (brightnessOf(parts) > 0.18) parts = parts.map(part => Math.floor(part * 0.96));
  return { background: `#${parts.map(part => part.toString(16).padStart(2, '0')).join('')}`, text: 'white' };
}
