import { isScreenAvailable } from '@/core/screenRegistry';
import { normalizeForSearch } from '@/core/text';
import { translate } from '@/core/translate';

/** A node of the server's menu: it groups others, or opens a screen with its `prms`. */
export interface MenuItem {
  caption: string;
  icon?: string;
  /** Screen, template, module, mode, page type, title, parameters. */
  prms?: unknown[];
  submenu?: MenuItem[];
}

/** A menu entry with the captions that lead to it, its own last. */
export interface Entry extends MenuItem {
  path: string[];
  /** Neither a group nor a screen of the server's menu: it can't be a favourite. */
  run?: () => unknown;
}

const isGroup = (item: MenuItem) => Boolean(item.submenu?.length);

/** The server sends every section and screen, also those that hold nothing for this user or this build. */
export const whatOpens = (items: MenuItem[]): MenuItem[] =>
  items.filter(Boolean).flatMap(item => {
    if (!isGroup(item))
      return item.prms && isScreenAvailable({ screen: screenToOpen(item.prms) }) ? item : [];
    const submenu = whatOpens(item.submenu!);
    return submenu.length ? { ...item, submenu } : [];
  });

/** What stands in a group, or at the top. Screens without a picture of their own take their section's. */
export const entriesOf = (items: MenuItem[] | undefined, group?: Entry): Entry[] =>
  (items ?? []).map(item => ({
    ...item,
    icon: item.icon || group?.icon,
    path: [...(group?.path ?? []), item.caption],
  }));

/** All entries that open a screen, in menu order: a node's own ones first, then those of its groups. */
function leavesBelow(group: Entry): Entry[] {
  const entries = entriesOf(group.submenu, group);
  return [
    ...entries.filter(entry => !isGroup(entry)),
    ...entries.flatMap(entry => (isGroup(entry) ? leavesBelow(entry) : [])),
  ];
}

/** What the search looks through: at the top level the whole menu, below it what is on screen. */
export const entriesBelow = (sections: Entry[], wholeTree: boolean): Entry[] =>
  sections.flatMap(section => {
    if (!isGroup(section)) return section;
    return wholeTree ? leavesBelow(section) : entriesOf(section.submenu, section);
  });

/** Finds entries by words of their caption, in any order, or by the screen's code as the first word. */
export function searchMenu(entries: Entry[], text: string): Entry[] {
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
export function launchProps(prms: unknown[]) {
  const [screenName, templateType, , mod, pageType, title, parameters] = prms;
  return { screenName, templateType, mod, pageType, title, parameters };
}

/** The menu calls the member list by its old name. */
export const screenToOpen = (prms: unknown[]): string =>
  prms[0] === 'Nuv1000' ? 'Nuv1000Functional' : String(prms[0] ?? '');

const samePath = (a: string[], b: string[]) => a.length === b.length && a.every((part, at) => part === b[at]);
const same = (a: Entry) => (b: Entry) => a.caption === b.caption && samePath(a.path, b.path);

export const isFavourite = (favourites: Entry[], entry: Entry): boolean => favourites.some(same(entry));

/** Adds the entry as the last favourite, or takes it out. */
export const toggleFavourite = (favourites: Entry[], entry: Entry): Entry[] =>
  isFavourite(favourites, entry)
    ? favourites.filter(other => !same(entry)(other))
    : [...favourites, { caption: entry.caption, path: entry.path, icon: entry.icon, prms: entry.prms }];

/** A favourite whose caption the menu no longer holds has lost its screen. */
export function withoutLost(favourites: Entry[], top: MenuItem[]): Entry[] {
  const captions = new Set<string>();
  const collect = (items: MenuItem[]) => {
    for (const item of items) {
      captions.add(item.caption);
      collect(item.submenu ?? []);
    }
  };
  collect(top);
  return favourites.filter(favourite => captions.has(favourite.caption));
}
