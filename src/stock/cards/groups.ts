import { isYes } from '@/core/flags';
import type { Key } from '@/core/keys';
import type { ShopProductGroupRow } from '@/core/records/stock';

export interface Panel {
  /** The group whose level is open; none at the main groups. */
  header?: ShopProductGroupRow;
  /** The marked tile. */
  chosen?: Key;
  /** Main groups pressed lately: a second press of the same one lifts its restriction. */
  pressed: Key[];
  /** Groups that the list is restricted to; none: not restricted. */
  keys?: Key[];
}

export const closedPanel: Panel = { pressed: [] };

const under = (groups: ShopProductGroupRow[], kodu: string) =>
  groups.filter(group => group.kodu.startsWith(`${kodu}.`));
const depth = (kodu: string) => kodu.split('.').length;
const children = (groups: ShopProductGroupRow[], { kodu }: ShopProductGroupRow) =>
  under(groups, kodu).filter(group => depth(group.kodu) === depth(kodu) + 1);

/** The tiles to show: the main groups, or an open group followed by what stands directly under it. */
export const tilesOf = (groups: ShopProductGroupRow[], { header }: Panel): ShopProductGroupRow[] =>
  header ? [header, ...children(groups, header)] : groups.filter(group => depth(group.kodu) === 1);

export function press(groups: ShopProductGroupRow[], panel: Panel, group: ShopProductGroupRow): Panel {
  const { header, pressed } = panel;
  if (group === header) {
    const parent = groups.find(one => one.kodu === group.kodu.split('.').slice(0, -1).join('.'));
    if (!parent) return { pressed };
    return { header: parent, pressed, keys: under(groups, parent.kodu).map(one => one._key) };
  }
  const opens = isYes(group.anamenu);
  const again = !header && !opens && pressed.includes(group._key);
  const memory = header ? pressed : [...pressed, group._key];
  const next: Panel = { header, pressed: memory.length === 2 ? [] : memory };
  if (again) return next;
  const keys = [group, ...under(groups, group.kodu)].map(one => one._key);
  return opens ? { ...next, header: group, keys } : { ...next, chosen: group._key, keys };
}

const brightness = (parts: number[]): number => {
  const [r = 0, g = 0, b = 0] = parts.map(part => {
    const value = part / 255;
    return value <= 0.04 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * r + 0.7152 * g + 0.0722 * b;
};

/** The company chooses the tiles' colours: strong ones get a shade that white text reads on, pale ones stay. */
export function legible(color: string): { ground: string; text: 'black' | 'white' } {
  let parts = (/^#(..)(..)(..)/.exec(color)?.slice(1) ?? []).map(part => Number.parseInt(part, 16));
  if (parts.length < 3 || parts.some(Number.isNaN)) return { ground: color, text: 'black' };
  if (brightness(parts) > 0.5) return { ground: color, text: 'black' };
  while (brightness(parts) > 0.18) parts = parts.map(part => Math.floor(part * 0.96));
  return { ground: `#${parts.map(part => part.toString(16).padStart(2, '0')).join('')}`, text: 'white' };
}
