/*
 * Draws a menu entry in two shapes, as a card in an open section or as a row with an optional line
 * of detail. Both hold no state: the caller says whether the entry is a favourite, and taps are
 * passed back to it with the entry. Whether there is a star depends on `onToggleFavourite`, and on
 * cards also on whether the entry is a group. The star is a button beside the one that opens the
 * entry, not inside it, so that a tap does one or the other.
 */
import { memo } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { Icon } from '@/ui/buttons/Icon';
import { iconOfServer } from '@/utils/images/icons';
import type { MenuEntry } from './menuTree';

interface MenuEntryProps {
  entry: MenuEntry;
  /**
   * Is given the entry, so that one function can serve all cards and rows.
   */
  onPress: (entry: MenuEntry) => void;
  isFavourite: boolean;
  /** Missing for entries that can't be favourites. */
  onToggleFavourite?: (entry: MenuEntry) => void;
}

/** Shows the star that makes an entry a favourite or takes it out. */
function FavouriteButton({
  isFavourite,
  caption,
  onPress,
}: {
  isFavourite: boolean;
  /**
   * Already translated. It is part of the spoken label, because otherwise all the stars of a list
   * would sound the same.
   */
  caption: string;
  onPress: () => void;
}) {
  return (
    <Pressable
      role="button"
      aria-pressed={isFavourite}
      accessibilityLabel={`${caption}: ${translate._('Favori')}`}
      onPress={onPress}
      style={({ pressed }) => [styles.star, pressed && styles.pressed]}
    >
      <Icon
        name={isFavourite ? 'star' : 'star-outlined'}
        size={20}
        color={isFavourite ? GOLD : colors.TEXTINPUTBORDER}
      />
    </Pressable>
  );
}

/**
 * Shows an entry of an open section as a card. `onPress` opens its screen or, for a group, its level. A long press
 * makes a screen a favourite.
 */
export function MenuCard({
  entry,
  onPress,
  isFavourite,
  onToggleFavourite,
  width,
}: MenuEntryProps & { width: number }) {
  const caption = translate._(entry.caption);
  // An empty submenu doesn't make a group: such an entry gets its own icon and can be a favourite.
  // A group gets the folder, whatever its `icon` says, and neither star nor long press.
  const isGroup = Boolean(entry.submenu?.length);
  // The corner comes after the large button and therefore lies on top of it. The star has to catch
  // its own taps there, whereas the arrow is only a picture: `pointerEvents="none"` lets a tap on
  // it through to the button beneath.
  return (
    <View style={[styles.card, { width }]}>
      <Pressable
        role="button"
        accessibilityLabel={caption}
        onPress={() => onPress(entry)}
        onLongPress={isGroup ? undefined : () => onToggleFavourite?.(entry)}
        style={({ pressed }) => [styles.cardButton, pressed && styles.pressed]}
      >
        <Icon
          name={isGroup ? 'folder' : iconOfServer(entry.icon || 'grid')}
          size={32}
          color={colors.BUTTONDARK}
        />
        <Text numberOfLines={2} style={styles.cardText}>
          {caption}
        </Text>
      </Pressable>
      {isGroup || !onToggleFavourite ? (
        <View style={[styles.star, styles.corner]} pointerEvents="none">
          <Icon name="chevron-forward" size={18} color={colors.LISTGRAYDARK} />
        </View>
      ) : (
        <View style={styles.corner}>
          <FavouriteButton
            isFavourite={isFavourite}
            caption={caption}
            onPress={() => onToggleFavourite(entry)}
          />
        </View>
      )}
    </View>
  );
}

/**
 * Shows an entry as a row: search results, and screens beside groups. Not drawn again while its props stay the same,
 * because each typed letter leaves most results as they are.
 */
export const MenuRow = memo(function MenuRow({
  entry,
  onPress,
  isFavourite,
  onToggleFavourite,
  detail,
}: MenuEntryProps & { detail?: string }) {
  const caption = translate._(entry.caption);
  // Without a star, an empty view of the same size takes its place, so that icons and captions
  // stay in line from row to row. A long press then does nothing, as the handler is missing.
  return (
    <View style={styles.row}>
      {onToggleFavourite ? (
        <FavouriteButton
          isFavourite={isFavourite}
          caption={caption}
          onPress={() => onToggleFavourite(entry)}
        />
      ) : (
        <View style={styles.star} />
      )}
      <Pressable
        role="button"
        accessibilityLabel={caption}
        onPress={() => onPress(entry)}
        onLongPress={() => onToggleFavourite?.(entry)}
        style={({ pressed }) => [styles.rowButton, pressed && styles.pressed]}
      >
        <Icon name={iconOfServer(entry.icon || 'grid')} color={colors.ACTIONBUTTONCOLOR} />
        <View style={styles.rowTexts}>
          <Text numberOfLines={2} style={styles.rowText}>
            {caption}
          </Text>
          {detail ? (
            <Text numberOfLines={1} style={styles.detail}>
              {detail}
            </Text>
          ) : null}
        </View>
        <Icon name="chevron-forward" size={20} color={colors.LISTGRAYDARK} />
      </Pressable>
    </View>
  );
});

/**
 * Stands below its use in `FavouriteButton`, which is fine: it is read only when a star is drawn,
 * after the whole module has run.
 */
const GOLD = '#D9930D';

/**
 * The star is 44 wide and high, and its radius of 22 makes the pressed background a circle.
 * `corner` takes it out of the layout of the card, so it claims no room there; `paddingTop` moves
 * the icon of the card down instead. `overflow: 'hidden'` cuts the pressed background of the card
 * to its rounded corners.
 */
const styles = StyleSheet.create({
  pressed: { backgroundColor: colors.TIMEPICKERUNDERLAY },
  star: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center', borderRadius: 22 },
  card: {
    minHeight: 112,
    borderRadius: 12,
    borderWidth: 1,
    borderColor: colors.BORDERCOLOR,
    backgroundColor: colors.PAGEBACKGROUNDLIGHT,
    overflow: 'hidden',
  },
  cardButton: {
    flex: 1,
    alignItems: 'center',
    gap: 8,
    paddingTop: 28,
    paddingHorizontal: 6,
    paddingBottom: 8,
  },
  cardText: {
    fontSize: fonts.FONTSIZESMALLTEXT,
    lineHeight: 18,
    color: colors.TEXTDARK,
    textAlign: 'center',
  },
  corner: { position: 'absolute', top: 0, right: 0 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    backgroundColor: colors.PAGEBACKGROUNDLIGHT,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
    paddingLeft: 4,
  },
  rowButton: {
    flex: 1,
    minHeight: 56,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 12,
  },
  rowTexts: { flex: 1, paddingVertical: 8 },
  rowText: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  detail: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.LISTGRAYDARK },
});
