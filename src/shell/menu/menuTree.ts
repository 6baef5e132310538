import { isScreenAvailable } from '@/core/screenRegistry';
import { normalizeForSearch } from '@/core/text';
import { translate } from '@/core/translate';

/** A node of the server's menu: it groups others, or opens a screen with its `prms`. */
export interface MenuNode {
  caption: string;
  icon?: string;
  /** Screen, template, module, mode, page type, title, parameters. */
  prms?: unknown[];
  submenu?: MenuNode[];
}

/** A menu entry with the captions that lead to it, its own last. */
export interface MenuEntry extends MenuNode {
  path: string[];
  /** Neither a group nor a screen of the server's menu: it can't be a favourite. */
  run?: () => unknown;
}

const isGroup = (item: MenuNode) => Boolean(item.submenu?.length);

/** The server sends every section and screen, also those that hold nothing for this user or this build. */
export const withoutUnusable = (nodes: MenuNode[]): MenuNode[] =>
  nodes.filter(Boolean).flatMap(item => {
    if (!isGroup(item))
      return item.prms && isScreenAvailable({ screen: screenCodeIn(item.prms) }) ? item : [];
    const submenu = withoutUnusable(item.submenu!);
    return submenu.length ? { ...item, submenu } : [];
  });

/** What stands in a group, or at the top. Screens without a picture of their own take their section's. */
export const toEntries = (nodes: MenuNode[] | undefined, group?: MenuEntry): MenuEntry[] =>
  (nodes ?? []).map(item => ({
    ...item,
    icon: item.icon || group?.icon,
    path: [...(group?.path ?? []), item.caption],
  }));

/** All entries that open a screen, in menu order: a node's own ones first, then those of its groups. */
function screensBelow(group: MenuEntry): MenuEntry[] {
  const entries = toEntries(group.submenu, group);
  return [
    ...entries.filter(entry => !isGroup(entry)),
    ...entries.flatMap(entry => (isGroup(entry) ? screensBelow(entry) : [])),
  ];
}

/** What the search looks through: at the top level the whole menu, below it what is on screen. */
export const searchableEntries = (sections: MenuEntry[], wholeTree: boolean): MenuEntry[] =>
  sections.flatMap(section => {
    if (!isGroup(section)) return section;
    return wholeTree ? screensBelow(section) : toEntries(section.submenu, section);
  });

/** Finds entries by words of their caption, in any order, or by the screen's code as the first word. */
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

/** What a screen opened from the menu is given. */
export function screenPropsFrom(prms: unknown[]) {
  const [screenName, templateType, , mod, pageType, title, parameters] = prms;
  return { screenName, templateType, mod, pageType, title, parameters };
}

/** The menu calls the member list by its old name. */
export const screenCodeIn = (prms: unknown[]): string =>
  prms[0] === 'Nuv1000' ? 'Nuv1000Functional' : String(prms[0] ?? '');

const samePath = (a: string[], b: string[]) => a.length === b.length && a.every((part, at) => part === b[at]);
const isSameEntryAs = (a: MenuEntry) => (b: MenuEntry) => a.caption === b.caption && samePath(a.path, b.path);

export const isFavourite = (favourites: MenuEntry[], entry: MenuEntry): boolean =>
  favourites.some(isSameEntryAs(entry));

/** Adds the entry as the last favourite, or takes it out. */
export const toggleFavourite = (favourites: MenuEntry[], entry: MenuEntry): MenuEntry[] =>
  isFavourite(favourites, entry)
    ? favourites.filter(other => !isSameEntryAs(entry)(other))
    : [...favourites, { caption: entry.caption, path: entry.path, icon: entry.icon, prms: entry.prms }];

/** A favourite whose caption the menu no longer holds has lost its screen. */
export function withoutRemovedScreens(favourites: MenuEntry[], menu: MenuNode[]): MenuEntry[] {
  const captions = new Set<string>();
  const collect = (items: MenuNode[]) => {
    for (const item of items) {
      captions.add(item.caption);
      collect(item.submenu ?? []);
    }
  };
  collect(menu);
  return favourites.filter(favourite => captions.has(favourite.caption));
}
