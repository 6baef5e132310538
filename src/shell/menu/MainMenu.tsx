/*
 * Draws one level of the menu at a time, taken from `useMenu`, as sections that unfold into cards,
 * or as a list of rows while there is text to search for. The open section, the search text and
 * whether the search bar is shown are kept here; the level itself belongs to `useMenu`. Going up
 * and opening a group therefore reset the local state together with the level, since a caption or
 * a search from the old level means nothing on the new one. The back key, the back buttons and the
 * search bar share `goUp`.
 */
import { type ComponentRef, useDeferredValue, useRef, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { useBackHandler } from '@/core/navigation';
import { translate } from '@/core/translate';
import { confirmAndLogout } from '@/shell/confirmLeave';
import { useOption } from '@/shell/options';
import { LoadFailure } from '@/shell/ScreenState';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { useIsJustOpened } from '@/ui/dialogs/useIsJustOpened';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { MenuCard, MenuRow } from './MenuEntry';
import { MenuHeader, MenuSearchBar } from './MenuHeader';
import { MenuSection } from './MenuSection';
import { type MenuEntry, searchMenu } from './menuTree';
import { useMenu } from './useMenu';

/** At the top level only every second press of the back key asks whether to leave. */
let isNextBackIgnored = false;

/** Shows the main menu: favourites, sections and search. */
export function MainMenu({ componentId }: { componentId: string }) {
  const menu = useMenu(componentId);
  const favouritesFirst = useOption('isFavMenuDefaultEnabled');
  /** Caption of the open section; undefined until the user has touched one. */
  const [openSection, setOpenSection] = useState<string>();
  const [searchOpen, setSearchOpen] = useState(false);
  const [text, setText] = useState('');
  // The field shows `text` at once, while the results may lag behind it, so that typing stays
  // fluent on a long menu. Mere spaces count as no search.
  const searchText = useDeferredValue(text).trim();
  // `??` matters here: '' means that the user has closed the section, undefined that he hasn't
  // touched any. With `||` the favourites would open again as soon as he closed them.
  const shownSection = openSection ?? (menu.isTopLevel && favouritesFirst ? 'Favoriler' : '');
  /** The second half of a double tap would close the section again, or open what has moved under the finger. */
  const isFirstMoment = useIsJustOpened(shownSection);

  const list = useRef<ComponentRef<typeof ScrollView>>(null);
  // A ref rather than state, because it changes with each scroll event and nothing drawn depends
  // on it.
  const visibleArea = useRef({ top: 0, height: 0 });
  /** Scrolls until a section that has just opened is visible, as far as there is room. */
  const scrollToSection = (section: ComponentRef<typeof View>) =>
    section.measureLayout(list.current!.getInnerViewRef()!, (_x, y, _width, height) => {
      const { top, height: room } = visibleArea.current;
      // Moves no further than needed, and never past the top of the section. With 600 of room
      // scrolled to 100, a section at 650 with height 200 gives min(650, max(100, 250)) = 250, so
      // its end just fits. With height 900 it gives min(650, 950) = 650: the section starts at the
      // upper edge and its end stays below.
      const wanted = Math.min(y, Math.max(top, y + height - room));
      if (wanted !== top) list.current?.scrollTo({ y: wanted });
    });

  const scrollToTop = () => list.current?.scrollTo({ y: 0, animated: false });
  /** Ends the search and shows the level above, if there is one. */
  function goUp() {
    scrollToTop();
    setText('');
    setSearchOpen(false);
    setOpenSection(undefined);
    menu.goUp();
  }

  useBackHandler(() => {
    // Tests `text` rather than `searchText`, which may lag behind. At the top level, an open
    // search is thus ended first, before the presses below begin to count.
    if (text || searchOpen || !menu.isTopLevel) {
      goUp();
      return true;
    }
    // The first press only sets the flag, the second asks and clears it, the third is again
    // without effect. The flag lives outside the component, so it survives a new mount.
    if (isNextBackIgnored) void confirmAndLogout();
    isNextBackIgnored = !isNextBackIgnored;
    return true;
  });

  // These returns must stay below all the hooks: React needs the same hooks in the same order at
  // each drawing.
  if (menu.state === 'loading')
    return <LoadingWithRetry text="Ana Menü" onRetry={menu.load} onGiveUp={confirmAndLogout} />;
  if (menu.state === 'failed')
    return (
      <LoadFailure text="Ana menü alınamadı." onRetry={menu.load}>
        <NuvButton text={translate._('Çıkış')} color={colors.ACTIONNEGATIVE} onPress={confirmAndLogout} />
      </LoadFailure>
    );

  /** Opens an entry. For a group, also ends the search and scrolls to the top. */
  function open(entry: MenuEntry) {
    // An entry with an empty submenu counts as a screen. For screens the search and the open
    // section are left as they are.
    if (entry.submenu?.length) {
      scrollToTop();
      setOpenSection(undefined);
      setText('');
      setSearchOpen(false);
    }
    menu.open(entry);
  }
  // Shared by cards and rows. Entries with `run` get no handler for favourites and so no star.
  const entryProps = (entry: MenuEntry) => ({
    entry,
    onPress: open,
    isFavourite: menu.isFavourite(entry),
    onToggleFavourite: entry.run ? undefined : menu.toggleFavourite,
  });
  // Undefined means no search, and the sections are drawn; an empty list means a search without
  // results, which shows the message instead.
  const found = searchText ? searchMenu(menu.searchable, searchText) : undefined;

  return (
    <View style={styles.page}>
      {searchOpen ? (
        <MenuSearchBar
          text={text}
          onChange={setText}
          onLeaveLevel={goUp}
          onClose={() => setSearchOpen(false)}
        />
      ) : (
        <MenuHeader
          onBack={menu.isTopLevel && !text ? undefined : goUp}
          todaysEntryCount={menu.todaysEntryCount}
          onOpenCalendar={menu.openCalendar}
          onOpenSearch={() => setSearchOpen(true)}
        />
      )}
      <ScrollView
        ref={list}
        testID="main-menu"
        keyboardShouldPersistTaps="handled"
        onLayout={({ nativeEvent: { layout } }) => {
          visibleArea.current.height = layout.height;
        }}
        onScroll={({ nativeEvent: { contentOffset } }) => {
          visibleArea.current.top = contentOffset.y;
        }}
        scrollEventThrottle={16}
        contentContainerStyle={[styles.list, isFirstMoment && styles.deaf]}
      >
        {menu.title && !found ? (
          <Text role="heading" style={styles.title}>
            {translate._(menu.title)}
          </Text>
        ) : null}
        {found?.map(entry => (
          <MenuRow
            key={entry.path.join('/')}
            {...entryProps(entry)}
            detail={entry.path
              .slice(0, -1)
              .map(part => translate._(part))
              .join(' › ')}
          />
        ))}
        {found && !found.length ? (
          <Text style={styles.empty}>{translate._('Bu adda bir ekran yok.')}</Text>
        ) : null}
        {found
          ? null
          : menu.sections.map((section, at) => {
              // Hides the function `open` inside this callback. `entryProps` is defined outside it
              // and still passes the function.
              const open = shownSection === section.caption;
              // The first section of the top level is drawn even if it is empty, and gets its
              // entries through `items`. Other sections need entries to be drawn as one.
              if (section.submenu?.length || (menu.isTopLevel && at === 0))
                return (
                  <MenuSection
                    key={section.caption}
                    section={section}
                    isOpen={open}
                    onOpened={scrollToSection}
                    onToggle={() => setOpenSection(open ? '' : section.caption)}
                    items={menu.isTopLevel && at === 0 ? (section.submenu as MenuEntry[]) : undefined}
                    drawEntry={(entry, width) => (
                      <MenuCard key={entry.path.join('/')} {...entryProps(entry)} width={width} />
                    )}
                  />
                );
              // What has no entries of its own is a screen beside the groups if it has `prms`;
              // otherwise nothing is drawn for it.
              return section.prms ? <MenuRow key={section.caption} {...entryProps(section)} /> : null;
            })}
      </ScrollView>
    </View>
  );
}

/**
 * `deaf` makes the content of the list ignore touches for as long as `isFirstMoment` holds.
 */
const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHTCOLOR },
  title: { padding: 16, paddingBottom: 12, fontSize: 20, fontWeight: 'bold', color: colors.BUTTONDARK },
  list: { width: '100%', maxWidth: 960, alignSelf: 'center', paddingBottom: 24 },
  deaf: { pointerEvents: 'none' },
  empty: { padding: 32, textAlign: 'center', fontSize: fonts.FONTSIZETEXT, color: colors.LISTGRAYDARK },
});
