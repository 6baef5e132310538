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
import { fetchFilterChoices, fetchRooms } from './fetchRooms';
import { RoomFilterMenu } from './RoomFilterMenu';
import { RoomTile, TILE_HEIGHT } from './RoomTile';
import { filterValue, type RoomFilter, withFilterValue } from './roomFilter';

const SIDE_PANEL_WIDTH = 420;

/** The field with a room's state, and its value for dirty rooms. */
const [STATE_FIELD, DIRTY] = ['odadurum', 'K'];

/** Shows all rooms with their guests and states. Housekeeping looks here for dirty ones. */
export function RoomBoardScreen({ componentId }: { componentId: string }) {
  const { width } = useWindowDimensions();
  const hasSidePanel = width > SIDE_PANEL_WIDTH;
  const [rooms, setRooms] = useState<HousekeepingRoomRow[] | 'failed'>();
  const [choices, setChoices] = useState<Record<string, string[]>>({});
  const [roomFilter, setRoomFilter] = useState<RoomFilter>([]);
  /** The filter by which the shown rooms were fetched. */
  const [appliedFilter, setAppliedFilter] = useState<RoomFilter>([]);
  const [isRefreshing, setIsRefreshing] = useState(false);
  const [isPanelOpen, setIsPanelOpen] = useState(true);
  const takeLatest = useTakeLatest();

  /**
   * Fetches the rooms again and shows them. The present rooms stay until then. Without an answer the filter goes back
   * to the one that the shown rooms match.
   */
  function fetchAndShow(newFilter = roomFilter) {
    setIsRefreshing(true);
    return takeLatest(fetchRooms(withFilterValue(newFilter, STATE_FIELD, '')), found => {
      setIsRefreshing(false);
      setRooms(now => found ?? now ?? 'failed');
      if (found) setAppliedFilter(newFilter);
      else setRoomFilter(now => withFilterValue(appliedFilter, STATE_FIELD, filterValue(now, STATE_FIELD)));
    });
  }
  const onOpen = useEffectEvent(async () => {
    await fetchAndShow();
    setChoices(await fetchFilterChoices());
  });
  useEffect(() => void onOpen(), []);
  useOnReappear(componentId, () => void fetchAndShow());
  useOnNewDay(() => void fetchAndShow());
  // A room's new state may be stored only after the user has come back to this screen.
  const onChange = useEffectEvent(() => void fetchAndShow());
  useEffect(() => savedChanges.watch(() => onChange()), []);

  /** Filters the rooms anew, at once by state and by all else when the server has answered. */
  function applyFilter(newFilter: RoomFilter) {
    setRoomFilter(newFilter);
    void fetchAndShow(newFilter);
  }
  const state = filterValue(roomFilter, STATE_FIELD);
  const showsOnlyDirty = state === DIRTY;
  // The state is filtered on the device, because corridors often have no network.
  const shownRooms = Array.isArray(rooms) ? rooms.filter(room => !state || room.odadurum === state) : [];
  const openRoom = useCallback(
    (item: HousekeepingRoomRow) => navigation.push('Ote1050Detay', { screenName: 'Ote1050Detay', item }),
    [],
  );

  /**
   * Shows or hides the filter beside the rooms. On narrow screens opens it as a dialog and applies what the user
   * chooses.
   */
  async function openFilter() {
    if (hasSidePanel) return setIsPanelOpen(!isPanelOpen);
    const newFilter = await openSheet<RoomFilter>('Filtreler', close => (
      <RoomFilterMenu filter={roomFilter} choices={choices} onApply={close} />
    ));
    if (newFilter) applyFilter(newFilter);
  }

  return (
    <View style={styles.page}>
      <NuvNavbar title="Görsel Oda Listesi" onBack={() => navigation.pop(componentId)} />
      {rooms === undefined ? (
        <LoadingWithRetry text="Oda Listesi" onRetry={() => void fetchAndShow()} />
      ) : rooms === 'failed' ? (
        <LoadFailure text="Odalar alınamadı." onRetry={() => void fetchAndShow()} />
      ) : (
        <View style={styles.board}>
          <View style={styles.rooms}>
            <NuvCheckBox
              label="Yalnız kirli odalar"
              value={showsOnlyDirty}
              onChange={on => applyFilter(withFilterValue(roomFilter, STATE_FIELD, on ? DIRTY : ''))}
              style={styles.dirty}
            />
            <VirtualList
              data={shownRooms}
              keyOf={room => keyText(room._key)}
              renderItem={room => <RoomTile room={room} onPress={openRoom} />}
              rowHeight={TILE_HEIGHT}
              columns={columnCount(hasSidePanel && isPanelOpen ? width * 0.69 : width)}
              refreshing={isRefreshing}
              onRefresh={() => void fetchAndShow()}
              recycle
              header={
                shownRooms.length ? null : (
                  <Text style={styles.none}>{translate._('Bu seçime uyan oda yok.')}</Text>
                )
              }
            />
          </View>
          {hasSidePanel && isPanelOpen ? (
            <View style={styles.panel}>
              <RoomFilterMenu filter={roomFilter} choices={choices} onApply={applyFilter} />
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
            onPress={() => void openFilter()}
          />
        </BottomBarButton>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  board: { flex: 1, flexDirection: 'row' },
  rooms: { flex: 2.2 },
  dirty: { paddingHorizontal: 12, borderBottomWidth: 1, borderBottomColor: colors.BORDERCOLOR },
  panel: { flex: 1, minWidth: 240, borderLeftWidth: 1, borderLeftColor: colors.BORDERCOLOR },
  none: { padding: 24, textAlign: 'center', fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
});
