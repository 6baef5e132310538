import { memo } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { formatDay } from '@/core/days';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { Icon } from '@/ui/buttons/Icon';
import type { Room } from './rooms';
import { BUSY, stateOf } from './states';

export const TILE_HEIGHT = 92;

interface Props {
  room: Room;
  onPress: (room: Room) => void;
}

/** One room: who lives there and until when, or where it lies; its state at the edge, as everywhere. */
export const RoomTile = memo(function RoomTile({ room, onPress }: Props) {
  const state = stateOf(room.odadurum);
  const busy = room.bosdolu === BUSY;
  return (
    <Pressable
      role="button"
      accessibilityLabel={[
        room.odano,
        busy ? room.misafiradisoyadi : translate._('BOŞ'),
        state && translate._(state.word),
      ]
        .filter(Boolean)
        .join(', ')}
      onPress={() => onPress(room)}
      style={({ pressed }) => [styles.tile, pressed && styles.pressed]}
    >
      <View style={[styles.number, busy ? styles.busy : styles.free]}>
        <Text style={styles.room}>{room.odano}</Text>
        <Text numberOfLines={1} style={styles.type}>
          {room.odatipi}
        </Text>
      </View>
      <View style={styles.body}>{busy ? <Guests room={room} /> : <Place room={room} />}</View>
      {state ? <Icon name={state.icon} size={30} color={state.color} /> : <View style={styles.none} />}
    </Pressable>
  );
});

function Place({ room }: { room: Room }) {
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

const times = (count: unknown): number[] =>
  Array.from({ length: Math.min(6, Number(count) || 0) }, (_, i) => i);

function Guests({ room }: { room: Room }) {
  const people: [count: unknown, icon: string, size: number][] = [
    [room.kisisayisi, 'human-male', 20],
    [room.cocuksayisi, 'human-male', 15],
    [room.bebeksayisi, 'baby', 18],
  ];
  return (
    <>
      <Text numberOfLines={2} style={styles.name}>
        {room.misafiradisoyadi}
      </Text>
      <View style={styles.line}>
        {people.map(([count, icon, size], at) => (
          <View key={at} style={styles.line}>
            {at && Number(count) ? <Text style={styles.text}>+</Text> : null}
            {times(count).map(one => (
              <Icon key={one} name={icon} size={size} />
            ))}
          </View>
        ))}
        <View style={styles.nights}>
          <Icon name="moon" size={16} />
          <Text style={styles.text}>{Math.trunc(Number(room.geceleme) || 0)}</Text>
        </View>
      </View>
      <Text numberOfLines={2} style={styles.text}>
        {formatDay(room.gelistarihi?.slice(0, 10))} – {formatDay(room.ayrilistarihi?.slice(0, 10))}
      </Text>
    </>
  );
}

const styles = StyleSheet.create({
  tile: {
    minHeight: TILE_HEIGHT,
    flexDirection: 'row',
    alignItems: 'center',
    paddingRight: 12,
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
  none: { width: 30 },
});
