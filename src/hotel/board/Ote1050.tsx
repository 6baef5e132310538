/*
 * Shows a hotel's rooms as a grid of tiles that can be filtered, and opens a room's detail screen
 * when its tile is pressed. The room state is treated apart from the other filters: rooms are
 * asked for without it, and it is applied on the device to the list at hand. What the user has
 * chosen and what the rooms in view were asked for by are kept separately, so that a failed
 * request can go back to the latter. Opening, coming back to the screen, a new day and a stored
 * change reload through the same function.
 */
import { useCallback, useEffect, useEffectEvent, useState } from 'react';
import { StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { keyText } from '@/core/keys';
import { navigation, useOnReappear } from '@/core/navigation';
import { useOnNewDay } from '@/core/newDay';
import type { HousekeepingRoomRow } from '@/core/records/hotel';
import { savedChanges } from '@/core/savedChanges';
import { useTakeLatest } from '@/core/takeLatest';
import { translate } from '@/core/translate';
import { LoadFailure } from '@/shell/ScreenState';
import { BottomBarButton } from '@/ui/buttons/BottomBarButton';
import { NuvActionButton } from '@/ui/buttons/NuvActionButton';
import { openSheet } from '@/ui/dialogs/dialogs';
import { NuvCheckBox } from '@/ui/fields/NuvSwitch';
import { columnCount } from '@/ui/page/columns';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { VirtualList } from '@/ui/page/VirtualList';
import { RoomFilterMenu } from './RoomFilterMenu';
import { RoomTile, TILE_HEIGHT } from './RoomTile';
import { readChoices, readRooms } from './rooms';
import { restrict, type Selection, valueIn } from './selection';

/**
 * Above this width the filters are a panel beside the rooms, otherwise a sheet. A window of
 * exactly 420 still gets the sheet.
 */
const WIDE = 420;

/** What a housekeeper's day begins with. */
const [STATE, DIRTY] = ['odadurum', 'K'];

export function Ote1050({ componentId }: { componentId: string }) {
  const { width } = useWindowDimensions();
  const wide = width > WIDE;
  // Undefined until the first request has ended, 'failed' as long as no list has arrived, and an
  // array from the first success on.
  const [rooms, setRooms] = useState<HousekeepingRoomRow[] | 'failed'>();
  const [choices, setChoices] = useState<Record<string, string[]>>({});
  const [selection, setSelection] = useState<Selection>([]);
  /** What the rooms in view were asked for by. */
  const [applied, setApplied] = useState<Selection>([]);
  const [refreshing, setRefreshing] = useState(false);
  const [panel, setPanel] = useState(true);
  const newest = useTakeLatest();

  /** The rooms in view stay until the new ones are there. What is then still missing doesn't look chosen. */
  function load(wanted = selection) {
    setRefreshing(true);
    // The request goes out without the room state, so ticking the dirty box filters the present
    // list before the server answers.
    return newest(readRooms(restrict(wanted, STATE, '')), found => {
      setRefreshing(false);
      // Without an answer an earlier list stays; the error screen appears only if there is none.
      setRooms(now => found ?? now ?? 'failed');
      // After a failure the filters go back to those of the rooms in view, but the room state
      // stays as chosen. With filter A in view, choosing B and then dirty rooms ends as A with
      // dirty rooms.
      if (found) setApplied(wanted);
      else setSelection(now => restrict(applied, STATE, valueIn(now, STATE)));
    });
  }
  const onOpen = useEffectEvent(async () => {
    await load();
    // Waits for the rooms; until then the filter menu gets no choices.
    setChoices(await readChoices());
  });
  useEffect(() => void onOpen(), []);
  useOnReappear(componentId, () => void load());
  useOnNewDay(() => void load());
  // A room that was left at once is stored when the board is back already.
  const onChange = useEffectEvent(() => void load());
  // Subscribes once, yet reloads with the present filters, since an effect event sees the latest
  // render. Calling `load` directly would keep the empty selection of the first one.
  useEffect(() => savedChanges.watch(() => onChange()), []);

  function select(wanted: Selection) {
    setSelection(wanted);
    // Passed on explicitly, because `selection` keeps its old value until the next render.
    void load(wanted);
  }
  const state = valueIn(selection, STATE);
  const dirty = state === DIRTY;
  // Each room tells its state: in a corridor without a network, too.
  const shown = Array.isArray(rooms) ? rooms.filter(room => !state || room.odadurum === state) : [];
  const open = useCallback(
    (item: HousekeepingRoomRow) => navigation.push('Ote1050Detay', { screenName: 'Ote1050Detay', item }),
    [],
  );

  async function filter() {
    if (wide) return setPanel(!panel);
    const wanted = await openSheet<Selection>('Filtreler', close => (
      <RoomFilterMenu selection={selection} choices={choices} onSelect={close} />
    ));
    // An empty selection is an array and so counts as true: clearing all filters is carried out
    // too.
    if (wanted) select(wanted);
  }

  return (
    <View style={styles.page}>
      <NuvNavbar title="Görsel Oda Listesi" onBack={() => navigation.pop(componentId)} />
      {rooms === undefined ? (
        <LoadingWithRetry text="Oda Listesi" onRetry={() => void load()} />
      ) : rooms === 'failed' ? (
        <LoadFailure text="Odalar alınamadı." onRetry={() => void load()} />
      ) : (
        <View style={styles.board}>
          <View style={styles.rooms}>
            <NuvCheckBox
              label="Yalnız kirli odalar"
              value={dirty}
              onChange={on => select(restrict(selection, STATE, on ? DIRTY : ''))}
              style={styles.dirty}
            />
            <VirtualList
              data={shown}
              keyOf={room => keyText(room._key)}
              renderItem={room => <RoomTile room={room} onPress={open} />}
              rowHeight={TILE_HEIGHT}
              columns={columnCount(wide && panel ? width * 0.69 : width)}
              refreshing={refreshing}
              onRefresh={() => void load()}
              recycle
              header={
                shown.length ? null : (
                  <Text style={styles.none}>{translate._('Bu seçime uyan oda yok.')}</Text>
                )
              }
            />
          </View>
          {wide && panel ? (
            <View style={styles.panel}>
              <RoomFilterMenu selection={selection} choices={choices} onSelect={select} />
            </View>
          ) : null}
        </View>
      )}
      {rooms === undefined ? null : (
        <BottomBarButton>
          <NuvActionButton
            isInBottomBar
            showsLabel
            customIcon="filter"
            label="Filtreler"
            onPress={() => void filter()}
          />
        </BottomBarButton>
      )}
    </View>
  );
}

/**
 * With the panel open, the flex values 2.2 and 1 give the rooms 2.2 / 3.2 = 0.6875 of the width,
 * which the 0.69 in the column count follows. Change them together.
 */
const styles = StyleSheet.create({
  page: { flex: 1 },
  board: { flex: 1, flexDirection: 'row' },
  rooms: { flex: 2.2 },
  dirty: { paddingHorizontal: 12, borderBottomWidth: 1, borderBottomColor: colors.BORDERCOLOR },
  panel: { flex: 1, minWidth: 240, borderLeftWidth: 1, borderLeftColor: colors.BORDERCOLOR },
  none: { padding: 24, textAlign: 'center', fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
});
