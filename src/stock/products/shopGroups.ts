import { isYes } from '@/core/flags';
import type { Key } from '@/core/keys';
import type { ShopProductGroupRow } from '@/core/records/stock';

export interface GroupPanel {
  /** The group whose level is open; none at the main groups. */
  openGroup?: ShopProductGroupRow;
  /** The marked tile. */
  markedKey?: Key;
  /** Main groups pressed lately: a second press of the same one lifts its restriction. */
  lastPressed: Key[];
  /** Groups that the list is restricted to; none: not restricted. */
  shownKeys?: Key[];
}

export const initialPanel: GroupPanel = { lastPressed: [] };

const groupsBelow = (groups: ShopProductGroupRow[], kodu: string) =>
  groups.filter(group => group.kodu.startsWith(`${kodu}.`));
const levelOf = (kodu: string) => kodu.split('.').length;
const groupsDirectlyBelow = (groups: ShopProductGroupRow[], { kodu }: ShopProductGroupRow) =>
  groupsBelow(groups, kodu).filter(group => levelOf(group.kodu) === levelOf(kodu) + 1);

/** The tiles to show: the main groups, or an open group followed by what stands directly under it. */
export const groupsToShow = (
  groups: ShopProductGroupRow[],
  { openGroup }: GroupPanel,
): ShopProductGroupRow[] =>
  openGroup
    ? [openGroup, ...groupsDirectlyBelow(groups, openGroup)]
    : groups.filter(group => levelOf(group.kodu) === 1);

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

const brightnessOf = (parts: number[]): number => {
  const [r = 0, g = 0, b = 0] = parts.map(part => {
    const value = part / 255;
    return value <= 0.04 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * r + 0.7152 * g + 0.0722 * b;
};

/** The company chooses the tiles' colours: strong ones get a shade that white text reads on, pale ones stay. */
export function readableColors(color: string): { background: string; text: 'black' | 'white' } {
  let parts = (/^#(..)(..)(..)/.exec(color)?.slice(1) ?? []).map(part => Number.parseInt(part, 16));
  if (parts.length < 3 || parts.some(Number.isNaN)) return { background: color, text: 'black' };
  if (brightnessOf(parts) > 0.5) return { background: color, text: 'black' };
  while (brightnessOf(parts) > 0.18) parts = parts.map(part => Math.floor(part * 0.96));
  return { background: `#${parts.map(part => part.toString(16).padStart(2, '0')).join('')}`, text: 'white' };
}
