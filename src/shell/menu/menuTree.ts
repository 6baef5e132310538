import { isScreenAvailable } from '@/core/screenRegistry';
import { normalizeForSearch } from '@/core/text';
import { translate } from '@/core/translate';

/** A node of the server's menu: a group with a `submenu`, or a screen with its `prms`. */
export interface MenuNode {
  caption: string;
  icon?: string;
  /** Screen, template, module, mode, page type, title, parameters. */
  prms?: unknown[];
  submenu?: MenuNode[];
}

/**
 * A node with the captions that lead to it, its own last. Devices store it, so its fields keep their names.
 */
export interface MenuEntry extends MenuNode {
  path: string[];
  /** Only for entries that aren't in the server's menu, such as settings. They can't be favourites. */
  run?: () => unknown;
}

const isGroup = (item: MenuNode) => Boolean(item.submenu?.length);

/**
 * Returns the menu without entries that open no screen, or one that this build doesn't have, and without groups that
 * are then empty. Checks no rights.
 */
export const withoutUnusable = (nodes: MenuNode[]): MenuNode[] =>
  nodes.filter(Boolean).flatMap(item => {
    if (!isGroup(item))
      return item.prms && isScreenAvailable({ screen: screenCodeIn(item.prms) }) ? item : [];
    const submenu = withoutUnusable(item.submenu!);
    return submenu.length ? { ...item, submenu } : [];
  });

/**
 * Returns nodes as entries of a group, or of the top level. Without an icon of their own they get that of the group.
 */
export const toEntries = (nodes: MenuNode[] | undefined, group?: MenuEntry): MenuEntry[] =>
  (nodes ?? []).map(item => ({
    ...item,
    icon: item.icon || group?.icon,
    path: [...(group?.path ?? []), item.caption],
  }));

/**
 * Returns all screens in a group and in the groups within it, at any depth, its own first. The groups themselves are
 * left out.
 */
function screensBelow(group: MenuEntry): MenuEntry[] {
  const entries = toEntries(group.submenu, group);
  return [
    ...entries.filter(entry => !isGroup(entry)),
    ...entries.flatMap(entry => (isGroup(entry) ? screensBelow(entry) : [])),
  ];
}

/** Returns what the search looks through: with `wholeTree` all screens, else only the entries of these sections. */
export const searchableEntries = (sections: MenuEntry[], wholeTree: boolean): MenuEntry[] =>
  sections.flatMap(section => {
    if (!isGroup(section)) return section;
    return wholeTree ? screensBelow(section) : toEntries(section.submenu, section);
  });

/**
 * Returns the entries whose caption has all typed words in any order, or whose screen code is the first word. Parts of
 * words count; case and Turkish letters don't matter. [] for an empty text.
 */
export function searchMenu(entries: MenuEntry[], text: string): MenuEntry[] {
  const words = normalizeForSearch(text).split(' ').filter(Boolean);
  if (!words.length) return [];
  const meanings = words.map(word => [word, normalizeForSearch(translate._(word))]);
  return entries.filter(entry => {
    const caption = normalizeForSearch(translate._(entry.caption));
    return (
      meanings.every(meaning => meaning.some(word => caption.includes(word))) ||
      normalizeForSearch(String(entry.prms?.[1] ?? '')) === words[0]
    );
  });
}

/** Returns the props for a screen that is opened from the menu. */
export function screenPropsFrom(prms: unknown[]) {
  const [screenName, templateType, , mod, pageType, title, parameters] = prms;
  return { screenName, templateType, mod, pageType, title, parameters };
}

/** Returns the code of the screen that a menu node opens. The menu has an old code for the member list. */
export const screenCodeIn = (prms: unknown[]): string =>
  prms[0] === 'Nuv1000' ? 'Nuv1000Functional' : String(prms[0] ?? '');

const samePath = (a: string[], b: string[]) => a.length === b.length && a.every((part, at) => part === b[at]);
const isSameEntryAs = (a: MenuEntry) => (b: MenuEntry) => a.caption === b.caption && samePath(a.path, b.path);

export const isFavourite = (favourites: MenuEntry[], entry: MenuEntry): boolean =>
  favourites.some(isSameEntryAs(entry));

/** Returns the favourites with this entry added at the end, or without it if it was one. */
export const toggleFavourite = (favourites: MenuEntry[], entry: MenuEntry): MenuEntry[] =>
  isFavourite(favourites, entry)
    ? favourites.filter(other => !isSameEntryAs(entry)(other))
    : [...favourites, { caption: entry.caption, path: entry.path, icon: entry.icon, prms: entry.prms }];

/** Returns the favourites whose captions the menu still has, at any depth. Changes nothing that is stored. */
export function withoutRemovedScreens(favourites: MenuEntry[], menu: MenuNode[]): MenuEntry[] {
  const captions = new Set<string>();
  /** Adds the captions of these nodes, and of all below them, to `captions`. */
  const collect = (items: MenuNode[]) => {
    for (const item of items) {
      captions.add(item.caption);
      collect(item.submenu ?? []);
    }
  };
  collect(menu);
  return favourites.filter(favourite => captions.has(favourite.caption));
}
