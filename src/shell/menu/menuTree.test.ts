/*
 * Checks the menu's pure functions: searching, filtering out unusable screens and handling
 * favourites. Most tests share one small menu, turned into entries once and never changed by them.
 * The translations and the registered screens are global, so the tests that set them affect what
 * runs afterwards.
 */
import { registerScreens } from '@/core/screenRegistry';
import { translate } from '@/core/translate';
import {
  isFavourite,
  type MenuEntry,
  type MenuNode,
  searchableEntries,
  searchMenu,
  toEntries,
  toggleFavourite,
  withoutRemovedScreens,
  withoutUnusable,
} from './menuTree';

/**
 * The second item of `prms` is the one that a search by screen code compares, while availability
 * is checked with the first.
 */
const leaf = (caption: string, screen: string): MenuNode => ({
  caption,
  prms: [screen, screen.toLowerCase(), 'scf', 'New', 'Normal', caption, {}],
});
/**
 * "Sipariş Listesi" is in both sections on purpose, and the group "Fatura" stands before a screen,
 * so that paths and order make a difference.
 */
const menu: MenuNode[] = [
  {
    caption: 'Satış',
    submenu: [
      {
        caption: 'Fatura',
        submenu: [leaf('Satış Faturası', 'Scf2201'), leaf('İade (Perakende)', 'Scf2202')],
      },
      leaf('Sipariş Listesi', 'Scf2100'),
    ],
  },
  { caption: 'Cari', submenu: [leaf('ISPARTA Şubesi', 'Scf1100'), leaf('Sipariş Listesi', 'Scf1200')] },
];
const top = toEntries(menu);
const all = searchableEntries(top, true);

// "(perak" and ".*" show that the text is matched literally and not as a pattern. A blank text has
// no words and finds nothing, rather than everything.
test.each([
  ['satis fat', ['Satış Faturası']],
  ['FATURASI SATIŞ', ['Satış Faturası']],
  ['ısparta', ['ISPARTA Şubesi']],
  ['İSPARTA', ['ISPARTA Şubesi']],
  ['sipariş', ['Sipariş Listesi', 'Sipariş Listesi']],
  ['Scf2201', ['Satış Faturası']],
  ['(perak', ['İade (Perakende)']],
  ['.*', []],
  [' ', []],
])('searching for "%s"', (text, found) => {
  expect(searchMenu(all, text).map(entry => entry.caption)).toEqual(found);
});

test('own entries of a section come before those of its groups', () => {
  // "Fatura" comes first in the menu, yet its screen follows "Sipariş Listesi". "İade (Perakende)"
  // has no "s" and is missing.
  expect(searchMenu(all, 's').map(entry => entry.caption)).toEqual([
    'Sipariş Listesi',
    'Satış Faturası',
    'ISPARTA Şubesi',
    'Sipariş Listesi',
  ]);
});

test('below the top level only the entries on screen are searched, groups among them', () => {
  const found = (sections: MenuEntry[]) =>
    searchMenu(searchableEntries(sections, false), 'fatura').map(entry => entry.caption);
  expect(found(top)).toEqual(['Fatura']);
  const [sales] = top as [MenuEntry];
  // Passing `sales` as the group makes the path "Satış", "Fatura" instead of starting anew.
  const [invoices] = toEntries(sales.submenu, sales) as [MenuEntry];
  expect(found(toEntries(invoices.submenu, invoices))).toEqual(['Satış Faturası']);
});

test('the session language is searched, by words of either language', () => {
  // Typed words are normalized before they are translated, so the key has to be "siparis", without
  // the Turkish letter. "sipariş" then also means "order", which the caption "Order List"
  // contains.
  translate.setLangDictionary({ 'Sipariş Listesi': 'Order List', siparis: 'order' });
  expect(searchMenu(all, 'order')).toHaveLength(2);
  expect(searchMenu(all, 'sipariş')).toHaveLength(2);
  translate.setLangDictionary({});
});

test('screens that this build lacks are left out, with the groups that hold nothing else', () => {
  registerScreens({ Scf1: async () => () => null });
  // Covers a null node, a node with neither screen nor submenu, and groups that become empty only
  // after their own groups have been dropped.
  const sections: MenuNode[] = [
    null as never,
    { caption: 'nothing' },
    { caption: 'empty', submenu: [] },
    { caption: 'empty groups', submenu: [{ caption: 'a', submenu: [] }] },
    { caption: 'unknown', submenu: [{ caption: 'a', submenu: [leaf('b', 'Scf2')] }] },
    { caption: 'one leaf', submenu: [{ caption: 'a', submenu: [] }, leaf('b', 'Scf2'), leaf('c', 'Scf1')] },
  ];
  expect(withoutUnusable(sections)).toEqual([{ caption: 'one leaf', submenu: [leaf('c', 'Scf1')] }]);
});

test('entries of one caption under two sections are two favourites', () => {
  const [sales, accounts] = searchMenu(all, 'sipariş') as [MenuEntry, MenuEntry];
  let favourites = toggleFavourite(toggleFavourite([], sales), accounts);
  // Both have the same caption, so only the path tells them apart.
  expect(favourites.map(favourite => favourite.path[0])).toEqual(['Satış', 'Cari']);
  favourites = toggleFavourite(favourites, sales);
  expect(isFavourite(favourites, sales)).toBe(false);
  expect(isFavourite(favourites, accounts)).toBe(true);
});

test('favourites that the menu no longer holds go, also two in a row', () => {
  const favourite = (caption: string): MenuEntry => ({ caption, path: [caption] });
  // Only captions are compared, at any depth: "Satış Faturası" stays although its path here lacks
  // the groups above it.
  const kept = withoutRemovedScreens(['a', 'b', 'Satış Faturası', 'c'].map(favourite), menu);
  expect(kept.map(({ caption }) => caption)).toEqual(['Satış Faturası']);
});
