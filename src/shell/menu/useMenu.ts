import { useEffect, useRef, useState } from 'react';
import { userRecord } from '@/core/backgroundData';
import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { parseStored, toJson } from '@/core/json';
import { navigation, useOnReappear } from '@/core/navigation';
import { useOnNewDay } from '@/core/newDay';
import { tasksAfterLogin, waitForAllScreens } from '@/core/screenRegistry';
import { translate } from '@/core/translate';
import { resultOf, SHORT_TIMEOUT_MS, webservice } from '@/core/webservice';
import { storage } from '@/platform/storage';
import { offerCurrentPeriod } from '@/shell/fiscalPeriodChange';
import { loadSettings, openSettings, userActions } from '@/shell/settingsActions';
import { countTodaysEntries } from '../calendar';
import { refreshUnreadCount } from '../chat';
import { loadOptions } from '../options';
import { workBeside } from './beside';
import {
  type Entry,
  entriesBelow,
  entriesOf,
  isFavourite,
  launchProps,
  type MenuItem,
  screenToOpen,
  toggleFavourite,
  whatOpens,
  withoutLost,
} from './tree';

const FAVOURITES = 'Favoriler';
const SETTINGS = 'Ayarlar';
const settings: Entry[] = [
  { text: SETTINGS, icon: 'options-outline', run: openSettings },
  ...Object.values(userActions),
].map(({ text, ...entry }) => ({ ...entry, caption: text, path: [SETTINGS, text] }));
const favouritesKey = () => `@erp:favorites${data.user_name}`;

/** The menu has come with the company's rights, or is asked for once more. */
async function loadMenu(): Promise<MenuItem[] | undefined> {
  const ask = () =>
    webservice
      .call('sis_mobile_menu_getir', { donem_kodu: undefined }, { ms: SHORT_TIMEOUT_MS })
      .then(resultOf);
  const [menu] = await Promise.all([data.menu ?? ask(), waitForAllScreens()]);
  return Array.isArray(menu) ? whatOpens(menu).filter(section => section.submenu) : undefined;
}

/** The menu's content and what a tap does; how it looks is the screen's matter. */
export function useMenu(componentId: string) {
  const [state, setState] = useState<'loading' | 'failed' | 'ready'>('loading');
  const [tree, setTree] = useState<MenuItem[]>([]);
  const [favourites, setFavourites] = useState<Entry[]>([]);
  const [todays, setTodays] = useState(0);
  /** The groups opened one below the other; none at the top level. */
  const [groups, setGroups] = useState<Entry[]>([]);

  const countTodays = () => void userRecord.ensureLoaded().then(countTodaysEntries).then(setTodays);

  /** Whoever asks again takes what comes first; only the last try can fail. */
  const tries = useRef({ last: 0, done: false });

  async function load() {
    const mine = ++tries.current.last;
    setState('loading');
    const [top, stored] = await Promise.all([
      loadMenu().catch(() => undefined),
      storage.get(favouritesKey()),
      loadOptions(),
    ]);
    if (tries.current.done || (!top && mine !== tries.current.last)) return;
    if (!top) return setState('failed');
    tries.current.done = true;
    setTree(top);
    setFavourites(withoutLost(parseStored<Entry[]>(stored) ?? [], top));
    setState('ready');
    workBeside();
    loadSettings().catch(() => {});
    void refreshUnreadCount();
    countTodays();
    void offerCurrentPeriod();
    for (const work of tasksAfterLogin.get()) void work();
  }
  useEffect(() => {
    void load();
  }, []);

  useOnReappear(componentId, () => void offerCurrentPeriod());
  useOnNewDay(() => {
    countTodays();
    void offerCurrentPeriod();
  });

  const favouriteSection: Entry = {
    caption: FAVOURITES,
    icon: 'ico_star',
    path: [FAVOURITES],
    submenu: favourites,
  };
  const group = groups.at(-1);
  const sections = group ? entriesOf(group.submenu, group) : [favouriteSection, ...entriesOf(tree)];

  return {
    state,
    load,
    sections,
    /** Without the favourites, which would be found twice. */
    searched: [...entriesBelow(group ? sections : sections.slice(1), !group), ...settings],
    atTop: !group,
    title: group?.caption,
    todays,
    isFavourite: (entry: Entry) => isFavourite(favourites, entry),
    toggle(entry: Entry) {
      const next = toggleFavourite(favourites, entry);
      const said = next.length > favourites.length ? 'Favorilerinize Eklendi' : 'Favorilerden Kaldırıldı';
      setFavourites(next);
      storage.set(favouritesKey(), toJson(next)).catch(() => {});
      infoPanel.updatePanel(`${translate._(entry.caption)} ${translate._(said)}`, 'Info');
    },
    open(entry: Entry) {
      if (entry.run) entry.run();
      else if (entry.submenu?.length) setGroups([...groups, entry]);
      else if (entry.prms) navigation.push(screenToOpen(entry.prms), launchProps(entry.prms));
    },
    up: () => setGroups(groups.slice(0, -1)),
    openCalendar: () => void navigation.openScreen('Sis4000', { title: 'Takvim' }).then(countTodays),
  };
}
