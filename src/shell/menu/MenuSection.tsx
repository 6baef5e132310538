/*
 * Draws one collapsible section of a menu: a header button and, while it is open, the entries or a
 * hint that there are none. The caller owns the open state: a press only calls `onToggle`, and the
 * change comes back as `isOpen`. Layout and card width are worked out here, but `drawEntry`
 * decides how an entry looks.
 */
import { type ComponentRef, useEffect, useEffectEvent, useRef } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { Icon } from '@/ui/buttons/Icon';
import { iconOfServer } from '@/utils/images/icons';
import { useOption } from '../options';
import { MenuCard } from './MenuEntry';
import { type MenuEntry, toEntries } from './menuTree';

const GAP = 8;
const CARD_WIDTH = 112;

/**
 * Shows a section's header and, while the section is open, its entries. `onOpened` gets the section's view once it has
 * opened.
 */
export function MenuSection({
  section,
  isOpen,
  onOpened,
  onToggle,
  items = toEntries(section.submenu, section),
  drawEntry,
}: {
  section: MenuEntry;
  isOpen: boolean;
  onOpened: (sectionView: ComponentRef<typeof View>) => void;
  onToggle: () => void;
  items?: MenuEntry[];
  /**
   * Gets `CARD_WIDTH` in the scrolling row and the computed width in the table. The results are
   * rendered as an array, so each element needs its own `key`.
   */
  drawEntry: (entry: MenuEntry, width: number) => React.ReactNode;
}) {
  const inOneRow = useOption('isListMenuDesignDefaultEnabled');
  const { width: window } = useWindowDimensions();
  const width = Math.min(window, 960) - 2 * GAP;
  // A card needs its width plus one gap, and the added `GAP` makes up for the last card having
  // none after it. A window of 390 gives a width of 374 and floor(382 / 120) = 3 columns; very
  // narrow windows still get 2.
  const columns = Math.max(2, Math.floor((width + GAP) / (CARD_WIDTH + GAP)));
  // Rounded down so that a row never exceeds the width and wraps early: (374 - 16) / 3 gives 119.
  const cardWidth = Math.floor((width - GAP * (columns - 1)) / columns);
  const caption = translate._(section.caption);
  const sectionView = useRef<ComponentRef<typeof View>>(null);
  // Lets the effect call the latest `onOpened` without depending on it; otherwise a new callback
  // on a render would report an open section again.
  const reportOpened = useEffectEvent(onOpened);
  useEffect(() => {
    if (isOpen && sectionView.current) reportOpened(sectionView.current);
  }, [isOpen]);
  return (
    <View ref={sectionView}>
      <Pressable
        role="button"
        aria-expanded={isOpen}
        accessibilityLabel={caption}
        onPress={onToggle}
        style={({ pressed }) => [styles.header, pressed && styles.pressed]}
      >
        <Icon
          name={iconOfServer(section.icon || 'grid')}
          size={28}
          color={isOpen ? colors.BUTTONDARK : colors.PERSONELPURPLE}
        />
        <Text numberOfLines={1} style={[styles.caption, isOpen && styles.openCaption]}>
          {caption}
        </Text>
        <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} color={colors.LISTGRAYDARK} />
      </Pressable>
      {!isOpen ? null : !items.length ? (
        <Text style={styles.none}>{translate._('Bir ekranı buraya eklemek için yıldızına dokunun.')}</Text>
      ) : inOneRow ? (
        <ScrollView horizontal contentContainerStyle={styles.items}>
          {items.map(entry => drawEntry(entry, CARD_WIDTH))}
        </ScrollView>
      ) : (
        <View style={[styles.items, styles.table]}>{items.map(entry => drawEntry(entry, cardWidth))}</View>
      )}
    </View>
  );
}

export { MenuCard };

const styles = StyleSheet.create({
  header: {
    minHeight: 60,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    paddingHorizontal: 16,
    backgroundColor: colors.PAGEBACKGROUNDLIGHT,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  pressed: { backgroundColor: colors.TIMEPICKERUNDERLAY },
  caption: { flex: 1, fontSize: 18, color: colors.TEXTDARK },
  openCaption: { fontWeight: 'bold', color: colors.BUTTONDARK },
  none: { padding: 20, textAlign: 'center', fontSize: fonts.FONTSIZETEXT, color: colors.LISTGRAYDARK },
  items: { gap: GAP, padding: GAP },
  table: { flexDirection: 'row', flexWrap: 'wrap' },
});
