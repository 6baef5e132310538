import { useState } from 'react';
import { ScrollView, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { keyText, sameKey } from '@/core/keys';
import { navigation, useFrontScreenId, useOnReappear } from '@/core/navigation';
import { useObservable } from '@/core/observable';
import { usePolling } from '@/core/polling';
import { translate } from '@/core/translate';
import { appServices } from '@/framework/appServices';
import type { Table } from '@/restaurant/shared/types';
import { useLoadOnOpen } from '@/restaurant/shared/useLoadOnOpen';
import { useReloadOnAnswer } from '@/restaurant/shared/useReloadOnAnswer';
import { LoadFailure } from '@/shell/ScreenState';
import { BottomBarButton } from '@/ui/buttons/BottomBarButton';
import { NuvActionButton } from '@/ui/buttons/NuvActionButton';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { useOpenLayers } from '@/ui/dialogs/layers';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { StaffCodePage } from '@/ui/page/StaffCodePage';
import { TabBar } from '@/ui/page/TabBar';
import { Board } from './board';
import { askAndShowTable, boardActions, onTablePressed, showTableMenu } from './boardActions';
import { TableCard } from './TableCard';
import { matchesSearch, tablesToShow } from './tableSearch';
import { WaiterCountdown } from './WaiterCountdown';

const REFRESH_MS = 15_000;
/** How often the board is read while its last answer is missing. */
const RETRY_MS = 3000;
const GAP = 8;

/** Waiters see all tables of a hall with what they owe, and open them. Menu entry "Masalar". */
export function TableBoardScreen({
  componentId,
  title = 'Masalar',
}: {
  componentId: string;
  title?: string;
}) {
  const [board] = useState(() => new Board(appServices));
  const stage = useObservable(board.stage);
  const isGateShown = useObservable(board.asksForWaiterCode);
  const isMoving = !!useObservable(board.tableToMove);
  const isOld = useObservable(board.isOutdated);
  // Raised by every touch: the seconds until the next waiter's code is asked for begin anew.
  const [touches, setTouches] = useState(0);
  const isAsking = useOpenLayers().length > 0;
  const isFront = useFrontScreenId() === componentId;

  const open = useLoadOnOpen(componentId, async () => {
    await board.load();
    return board.stage.get() === 'empty' ? 'En az bir tane salon tanımlanmalıdır!' : undefined;
  });
  useOnReappear(componentId, () => {
    setTouches(times => times + 1);
    if (board.stage.get() !== 'open') return;
    void board.refresh();
  });
  usePolling(
    () => board.refresh({ silent: true }),
    isOld ? RETRY_MS : REFRESH_MS,
    stage === 'open' && !isGateShown && !isMoving && !isAsking,
  );

  const isOpen = stage === 'open';
  // Counts only while the board is in front: a waiter who works at a table isn't asked for his code there.
  const isCounting = isOpen && isFront && !isGateShown;
  const seconds =
    isCounting && board.restaurantData.parameters.asksForWaiterCode
      ? board.restaurantData.parameters.waiterTimeoutSeconds
      : 0;
  return (
    <View
      style={styles.screen}
      onStartShouldSetResponderCapture={() => {
        if (seconds) setTouches(touches + 1);
        return false;
      }}
    >
      <NuvNavbar
        title={title}
        namesActions
        onBack={() => navigation.pop(componentId)}
        actions={
          isOpen && !isGateShown
            ? [{ icon: 'search', label: 'Masa Ara', onPress: () => void askAndShowTable(board) }]
            : []
        }
      >
        {seconds ? (
          <WaiterCountdown key={touches} seconds={seconds} onEnd={() => board.asksForWaiterCode.set(true)} />
        ) : null}
      </NuvNavbar>
      {stage === 'failed' ? (
        <LoadFailure text="Salonlar ve menü okunamadı." onRetry={() => void board.load()} />
      ) : !isOpen ? (
        <LoadingWithRetry text={title} onRetry={open} />
      ) : isGateShown ? (
        <StaffCodePage title="GARSON KODU" onEnter={code => board.enterWaiterCode(code)} />
      ) : (
        <Halls board={board} componentId={componentId} />
      )}
    </View>
  );
}

function Halls({ board, componentId }: { board: Board; componentId: string }) {
  const halls = useObservable(board.halls);
  const place = useObservable(board.hallIndex);
  const moving = useObservable(board.tableToMove);
  const isOld = useObservable(board.isOutdated);
  const waiting = useObservable(board.orders.pendingTables);
  const paying = useObservable(board.payments.pendingPlaces);
  const printer = useObservable(board.restaurantData.printer);
  const wanted = useObservable(board.search);
  const { width } = useWindowDimensions();
  const columns = Math.max(3, Math.floor(width / 150));
  const press = (table: Table) => onTablePressed(board, table);
  const hold = (table: Table) => void showTableMenu(board, table);
  useReloadOnAnswer(componentId, Object.keys({ ...waiting, ...paying }).join(), () =>
    board.refresh({ silent: true }),
  );
  const cardWidth = (width - GAP * (columns + 1)) / columns;
  const hall = halls[place]!;

  return (
    <>
      <TabBar
        tabs={halls.map((hall, key) => ({ key, label: hall.salonadi }))}
        selected={place}
        onSelect={next => {
          if (wanted?.by === 'table') board.search.set(undefined);
          board.showHall(next);
        }}
      />
      {moving ? (
        <View style={styles.moving}>
          <Text style={styles.movingText}>
            {translate._('Taşımak ya da birleştirmek istediğiniz masaya tıklayınız.')}
          </Text>
          <NuvButton
            icon="close"
            word="Vazgeç"
            color={colors.ACTIONNEGATIVE}
            onPress={() => board.tableToMove.set(undefined)}
          />
        </View>
      ) : null}
      {isOld && hall.hasLoadedOrders ? (
        <Text role="status" style={styles.old}>
          {translate._('Bağlantı yok: masalar eski olabilir.')}
        </Text>
      ) : null}
      {hall.hasLoadedOrders ? (
        <ScrollView contentContainerStyle={styles.cards}>
          {wanted ? (
            <NuvButton
              icon="close"
              text={translate._('Aramayı Temizle')}
              color={colors.ACTIONBUTTONCOLOR}
              style={styles.clear}
              onPress={() => board.search.set(undefined)}
            />
          ) : null}
          {tablesToShow(wanted, hall).map(table => (
            <TableCard
              key={keyText(table._key)}
              table={table}
              width={cardWidth}
              isMoving={!!moving && sameKey(moving._key, table._key)}
              orderState={waiting[keyText(table._key)]}
              paymentState={paying[keyText(table._key)]}
              isFound={matchesSearch(wanted, table)}
              onPress={press}
              onLongPress={hold}
            />
          ))}
        </ScrollView>
      ) : (
        <LoadingWithRetry key={place} text={hall.salonadi} onRetry={() => void board.refresh()} />
      )}
      <BottomBarButton>
        <NuvActionButton isInBottomBar showsLabel items={boardActions(board, printer?.name)} />
      </BottomBarButton>
    </>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  cards: { flexDirection: 'row', flexWrap: 'wrap', gap: GAP, padding: GAP, paddingBottom: 80 },
  clear: { width: '100%' },
  moving: { flexDirection: 'row', alignItems: 'center', gap: 8, padding: 8, backgroundColor: 'green' },
  movingText: { flex: 1, fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTLIGHT },
  old: {
    padding: 6,
    fontSize: fonts.FONTSIZESMALLTEXT,
    fontWeight: 'bold',
    textAlign: 'center',
    color: colors.TEXTLIGHT,
    backgroundColor: colors.ALERTWARNINGBACKGROUND,
  },
});
