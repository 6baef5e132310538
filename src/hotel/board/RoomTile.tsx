/*
 * Draws one row of the room board: a colored block with number and type, a middle part, and the
 * room's state with its icon. Whether the room is occupied decides both the color of the block and
 * which of two components fills the middle. The tile keeps no state of its own and reports a tap
 * by passing its room to `onPress`.
 */
import { Fragment, memo } from 'react';
import { Pressable, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import { formatDay } from '@/core/days';
import { fonts } from '@/core/fonts';
import type { HousekeepingRoomRow } from '@/core/records/hotel';
import { translate } from '@/core/translate';
import { Icon } from '@/ui/buttons/Icon';
import { isDesktopWidth } from '@/ui/page/columns';
import type { IconName } from '@/utils/images/icons';
import { findRoomState, OCCUPIED } from './roomStates';

/**
 * Used twice: as the smallest height of a tile and as the `rowHeight` of the board's list. Both
 * have to agree, so change it only here.
 */
export const TILE_HEIGHT = 92;

interface Props {
  room: HousekeepingRoomRow;
  /**
   * Should be the same function on every render, as the board ensures with `useCallback`.
   * Otherwise `memo` would compare it as changed and draw every tile again.
   */
  onPress: (room: HousekeepingRoomRow) => void;
}

/** A room in the list: its number and state, and who stays there until when or, if it is free, where it is. */
export const RoomTile = memo(function RoomTile({ room, onPress }: Props) {
  // Undefined for a code that `findRoomState` doesn't know. The tile then draws an empty box of
  // the same width, so that the middle parts of all rows stay aligned.
  const state = findRoomState(room.odadurum);
  const isOccupied = room.bosdolu === OCCUPIED;
  // The label is read out as one phrase, such as "105, BOŞ, Temiz". Missing parts are filtered
  // out, so no stray commas remain.
  return (
    <Pressable
      role="button"
      accessibilityLabel={[
        room.odano,
        isOccupied ? room.misafiradisoyadi : translate._('BOŞ'),
        state && translate._(state.text),
      ]
        .filter(Boolean)
        .join(', ')}
      onPress={() => onPress(room)}
      style={({ pressed }) => [styles.tile, pressed && styles.pressed]}
    >
      <View style={[styles.number, isOccupied ? styles.busy : styles.free]}>
        <Text style={styles.room}>{room.odano}</Text>
        <Text numberOfLines={1} style={styles.type}>
          {room.odatipi}
        </Text>
      </View>
      <View style={styles.body}>
        {isOccupied ? <OccupiedRoom room={room} /> : <VacantRoom room={room} />}
      </View>
      {state ? (
        <View style={styles.state}>
          <Icon name={state.icon} size={30} color={state.color} />
          <Text style={[styles.word, { color: state.color }]}>{translate._(state.text)}</Text>
        </View>
      ) : (
        <View style={styles.state} />
      )}
    </Pressable>
  );
});

/** Where a free room is. */
function VacantRoom({ room }: { room: HousekeepingRoomRow }) {
  // If only one of position and block is known, it stands alone without the dot.
  return (
    <>
      <Text style={styles.name}>{translate._('BOŞ')}</Text>
      <Text numberOfLines={1} style={styles.text}>
        {[room.odakonum, room.otelblok].filter(Boolean).join(' · ')}
      </Text>
      <Text numberOfLines={1} style={styles.text}>
        {room.odamanzara}
      </Text>
    </>
  );
}

/** Returns a list with one entry for each icon to draw, at most six: 3 gives [0, 1, 2]. */
const iconIndexes = (count: unknown): number[] =>
  Array.from({ length: Math.min(6, Number(count) || 0) }, (_, i) => i);

/** Who stays in a room, how many they are, and from when to when. */
function OccupiedRoom({ room }: { room: HousekeepingRoomRow }) {
  // Narrow screens show only icons and the number of nights. The words remain in the accessibility
  // labels.
  const hasRoomForWords = isDesktopWidth(useWindowDimensions().width);
  // A missing or unreadable value gives 0, and a fraction is cut off: 2.7 gives 2.
  const nights = Math.trunc(Number(room.geceleme) || 0);
  // Adults and children share an icon and differ by its size.
  const people: [count: unknown, icon: IconName, size: number, word: string][] = [
    [room.kisisayisi, 'human-male', 20, 'Kişi'],
    [room.cocuksayisi, 'human-male', 15, 'Çocuk'],
    [room.bebeksayisi, 'baby', 18, 'Bebek'],
  ];
  // Kinds with a count of 0 are left out: 2 adults, 1 child and no baby give two large icons, a
  // "+" and a small one. For 8 adults six icons are drawn, but the label still says 8. The dates
  // use just the first ten characters, the day without the time.
  return (
    <>
      <Text numberOfLines={2} style={styles.name}>
        {room.misafiradisoyadi}
      </Text>
      <View style={styles.line}>
        {people.map(([count, icon, size, word], at) =>
          Number(count) ? (
            <Fragment key={word}>
              {at ? <Text style={styles.text}>+</Text> : null}
              <View role="img" accessibilityLabel={`${count} ${translate._(word)}`} style={styles.line}>
                {iconIndexes(count).map(one => (
                  <Icon key={one} name={icon} size={size} />
                ))}
                {hasRoomForWords ? <Text style={styles.text}>{`${count} ${translate._(word)}`}</Text> : null}
              </View>
            </Fragment>
          ) : null,
        )}
        <View style={styles.nights}>
          <View role="img" accessibilityLabel={translate._('Geceleme')}>
            <Icon name="moon" size={16} />
          </View>
          <Text style={styles.text}>{hasRoomForWords ? `${nights} ${translate._('Gece')}` : nights}</Text>
        </View>
      </View>
      <Text numberOfLines={2} style={styles.text}>
        {formatDay(room.gelistarihi?.slice(0, 10))} – {formatDay(room.ayrilistarihi?.slice(0, 10))}
      </Text>
    </>
  );
}

/**
 * The number block and the state have fixed widths, and the middle part takes what is left. A long
 * guest name on two lines can make the tile higher than its minimum.
 */
const styles = StyleSheet.create({
  tile: {
    minHeight: TILE_HEIGHT,
    flexDirection: 'row',
    alignItems: 'center',
    paddingRight: 8,
    borderBottomWidth: 1,
    borderBottomColor: colors.BORDERCOLOR,
    backgroundColor: colors.PAGEBACKGROUNDLIGHT,
  },
  pressed: { opacity: 0.7 },
  number: { width: 84, alignSelf: 'stretch', alignItems: 'center', justifyContent: 'center', padding: 4 },
  busy: { backgroundColor: '#1F4068' },
  free: { backgroundColor: '#4B7F52' },
  room: { color: colors.TEXTLIGHT, fontSize: 24, fontWeight: 'bold' },
  type: { color: colors.TEXTLIGHT, fontSize: 13 },
  body: { flex: 1, paddingHorizontal: 12, gap: 3 },
  name: { color: colors.TEXTDARK, fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold' },
  text: { color: colors.TEXTDARK, fontSize: 14 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 2 },
  nights: { flexDirection: 'row', alignItems: 'center', gap: 3, marginLeft: 10 },
  state: { width: 62, alignItems: 'center', gap: 2 },
  word: { fontSize: 12, fontWeight: 'bold', textAlign: 'center' },
});
