import { useEffect, useRef, useState } from 'react';
import { userRecord } from '@/core/backgroundData';
import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { parseStored, toJson } from '@/core/json';
import { navigation, useOnReappear } from '@/core/navigation';
import { useOnNewDay } from '@/core/newDay';
import { tasksAfterLogin, waitForAllScreens } from '@/core/screenRegistry';
import { translate } from '@/core/translate';
import { storageNameOfUser } from '@/core/userStorage';
import { resultOf, SHORT_TIMEOUT_MS, webservice } from '@/core/webservice';
import { storage } from '@/platform/storage';
import { offerCurrentPeriod } from '@/shell/fiscalPeriodChange';
import { loadSettings, openSettings, userActions } from '@/shell/settingsActions';
import { countTodaysEntries } from '../calendar';
import { refreshUnreadCount } from '../chat';
import { loadOptions } from '../options';
import { startBackgroundWork } from './backgroundWork';
import {
  isFavourite,
  type MenuEntry,
  type MenuNode,
  screenCodeIn,
  screenPropsFrom,
  searchableEntries,
  toEntries,
  toggleFavourite,
  withoutRemovedScreens,
  withoutUnusable,
} from './menuTree';

const FAVOURITES = 'Favoriler';
const SETTINGS = 'Ayarlar';
const settingsEntries: MenuEntry[] = [
  { text: SETTINGS, icon: 'options', run: openSettings },
  ...Object.values(userActions),
].map(({ text, ...entry }) => ({ ...entry, caption: text, path: [SETTINGS, text] }));
const favouritesStorageName = () => storageNameOfUser(`@erp:favorites${data.user_name}`);

/**
 * Returns the menu without entries that this build can't open. It has usually come with the company's rights; else it
 * is fetched. Undefined without an answer, of which the user has been told. Rejects if the app's screens can't be
 * loaded.
 */
async function loadMenu(): Promise<MenuNode[] | undefined> {
  const ask = () =>
    webservice
      .call('sis_mobile_menu_getir', { donem_kodu: undefined }, { ms: SHORT_TIMEOUT_MS })
      .then(resultOf);
  const [menu] = await Promise.all([data.menu ?? ask(), waitForAllScreens()]);
  return Array.isArray(menu) ? withoutUnusable(menu).filter(section => section.submenu) : undefined;
}

/** Returns the menu's entries and what a tap on them does. Loads the menu at once. */
export function useMenu(componentId: string) {
  const [state, setState] = useState<'loading' | 'failed' | 'ready'>('loading');
  const [menuTree, setMenuTree] = useState<MenuNode[]>([]);
  const [favourites, setFavourites] = useState<MenuEntry[]>([]);
  const [todaysEntryCount, setTodaysEntryCount] = useState(0);
  /** The groups opened one below the other; none at the top level. */
  const [openGroups, setOpenGroups] = useState<MenuEntry[]>([]);

  const refreshTodaysEntryCount = () =>
    void userRecord.ensureLoaded().then(countTodaysEntries).then(setTodaysEntryCount);

  /** Only the last try can fail. */
  const tries = useRef({ last: 0, done: false });

  /**
   * Loads the menu and the user's settings, and starts what has to run after each login. Called again while waiting,
   * uses the answer that comes first.
   */
  async function load() {
    const mine = ++tries.current.last;
    setState('loading');
    const [top, stored] = await Promise.all([
      loadMenu().catch(() => undefined),
      favouritesStorageName().then(storage.get),
      loadOptions(),
    ]);
    if (tries.current.done || (!top && mine !== tries.current.last)) return;
    if (!top) return setState('failed');
    tries.current.done = true;
    setMenuTree(top);
    setFavourites(withoutRemovedScreens(parseStored<MenuEntry[]>(stored) ?? [], top));
    setState('ready');
    startBackgroundWork();
    loadSettings().catch(() => {});
    void refreshUnreadCount();
    refreshTodaysEntryCount();
    void offerCurrentPeriod();
    for (const work of tasksAfterLogin.get()) void work();
  }
  useEffect(() => {
    void load();
  }, []);

  useOnReappear(componentId, () => void offerCurrentPeriod());
  useOnNewDay(() => {
    refreshTodaysEntryCount();
    void offerCurrentPeriod();
  });

  const favouriteSection: MenuEntry = {
    caption: FAVOURITES,
    icon: 'star',
    path: [FAVOURITES],
    submenu: favourites,
  };
  const group = openGroups.at(-1);
  const sections = group ? toEntries(group.submenu, group) : [favouriteSection, ...toEntries(menuTree)];

  return {
    state,
    load,
    sections,
    /** Without the favourites, which would be found twice. */
    searchable: [...searchableEntries(group ? sections : sections.slice(1), !group), ...settingsEntries],
    isTopLevel: !group,
    title: group?.caption,
    todaysEntryCount,
    isFavourite: (entry: MenuEntry) => isFavourite(favourites, entry),
    /** Makes an entry a favourite or takes it out, stores that on the device and shows it on the info bar. */
    toggleFavourite(entry: MenuEntry) {
      const next = toggleFavourite(favourites, entry);
      const text = next.length > favourites.length ? 'Favorilerinize Eklendi' : 'Favorilerden Kaldırıldı';
      setFavourites(next);
      favouritesStorageName()
        .then(name => storage.set(name, toJson(next)))
        .catch(() => {});
      infoPanel.updatePanel(`${translate._(entry.caption)} ${translate._(text)}`, 'Info');
    },
    /** Opens an entry: runs what it does, shows its group in the menu, or opens its screen. */
    open(entry: MenuEntry) {
      if (entry.run) entry.run();
      else if (entry.submenu?.length) setOpenGroups([...openGroups, entry]);
      else if (entry.prms)
        navigation.push(screenCodeIn(entry.prms), screenPropsFrom(entry.prms), { isReloadable: true });
    },
    goUp: () => setOpenGroups(openGroups.slice(0, -1)),
    openCalendar: () =>
      void navigation.openScreen('Sis4000', { title: 'Takvim' }).then(refreshTodaysEntryCount),
  };
}
