/*
 * Shows a courier's orders in three tabs and, once one is chosen, the lines of that order in the
 * same screen. One `Deliveries` object holds the state, and both components subscribe to its
 * observables; user actions go to it and come back as changed values. Its `stage` decides between
 * failure, loading and content, and `shownOrder` between list and lines. While the list is up, it
 * is read again at intervals, after a search and when the set of pending payments changes.
 */
import { useState } from 'react';
import { FlatList, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { keyText } from '@/core/keys';
import { navigation, useBackHandler } from '@/core/navigation';
import { useObservable } from '@/core/observable';
import { usePolling } from '@/core/polling';
import { translate } from '@/core/translate';
import { appServices } from '@/framework/appServices';
import { deliveryId } from '@/restaurant/payment/paymentStore';
import { useLoadOnOpen } from '@/restaurant/shared/useLoadOnOpen';
import { useReloadOnAnswer } from '@/restaurant/shared/useReloadOnAnswer';
import { LoadFailure } from '@/shell/ScreenState';
import { BottomBarButton } from '@/ui/buttons/BottomBarButton';
import { NuvActionButton } from '@/ui/buttons/NuvActionButton';
import { useOpenLayers } from '@/ui/dialogs/layers';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { NuvSpinner } from '@/ui/page/NuvSpinner';
import { TabBar } from '@/ui/page/TabBar';
import { DeliveryCard } from './DeliveryCard';
import { DeliveryLines } from './DeliveryLines';
import { Deliveries } from './deliveries';
import { deliveryActions, showOrderMenu } from './deliveryActions';
import { FINISHED, MINE, WAITING } from './deliveryOrder';

/**
 * The keys are the values that `deliveries.tab` is compared with, and the array gives the order in
 * which the tabs are shown.
 */
const TABS = [
  { key: WAITING, label: 'Bekleyen' },
  { key: MINE, label: 'Üzerimde' },
  { key: FINISHED, label: 'Biten' },
] as const;

const REFRESH_MS = 15_000;

/**
 * Tells the user what has to be set up first: a default branch, and a waiter of the courier type.
 */
const NOBODY =
  'Kurye İşlem Ekranının kullanılabilmesi için bu kullanıcıya öntanımlı şube ve kurye tipinde garson tanımlanmalıdır.';

/** Couriers see the orders that wait, take them over, and take the money at the door. */
export function DeliveriesScreen({
  componentId,
  title = 'Kurye İşlem',
}: {
  componentId: string;
  title?: string;
}) {
  // The initializer function runs on the first render only, so the orders, the tab and the
  // payments survive every later one.
  const [deliveries] = useState(() => new Deliveries(appServices));
  const stage = useObservable(deliveries.stage);
  const shown = useObservable(deliveries.shownOrder);
  const isBusy = useObservable(deliveries.isBusy);

  // Serves as the first load and as the retry of both the failure and the loading view. The stage
  // is read with `get()`, because the `stage` constant above still has the value from before the
  // load.
  const open = useLoadOnOpen(componentId, async () => {
    await deliveries.load();
    return deliveries.stage.get() === 'nobody' ? NOBODY : undefined;
  });

  // Goes back one step at a time: from an order's lines to the list, and from the list out of the
  // screen. It returns true either way, which marks the back press as handled.
  const leave = () => {
    if (shown) deliveries.shownOrder.set(undefined);
    else navigation.pop(componentId);
    return true;
  };
  // The back button of the device and the arrow in the navbar share one function, so they can't
  // behave differently.
  useBackHandler(leave);

  return (
    <View style={styles.screen}>
      <NuvNavbar title={shown ? shown.order.fisno : title} onBack={leave} />
      {stage === 'failed' ? (
        <LoadFailure text="Siparişler okunamadı." onRetry={open} />
      ) : stage !== 'open' ? (
        <LoadingWithRetry text="Siparişler" onRetry={open} />
      ) : shown ? (
        <DeliveryLines deliveries={deliveries} {...shown} />
      ) : (
        <DeliveryList deliveries={deliveries} componentId={componentId} />
      )}
      <NuvSpinner visible={isBusy} />
    </View>
  );
}

/**
 * Mounted only while no order is shown. After a look at an order's lines the search text is
 * therefore empty again, whereas the tab is kept in `deliveries`.
 */
function DeliveryList({ deliveries, componentId }: { deliveries: Deliveries; componentId: string }) {
  const tab = useObservable(deliveries.tab);
  const orders = useObservable(deliveries.orders);
  // Has two meanings below: with orders at hand, a warning is put above the old list, which stays
  // usable; without them, the failure with its retry is shown.
  const isOld = useObservable(deliveries.isOutdated);
  const printer = useObservable(deliveries.printer);
  // Pending payments by delivery; each card looks up its own with `deliveryId`, and gets undefined
  // if there is none.
  const paying = useObservable(deliveries.payments.pendingPlaces);
  const [sought, setSought] = useState('');
  // Any open dialog or menu pauses the polling, so the list doesn't change beneath a question
  // about one of its orders.
  const isAsking = useOpenLayers().length > 0;
  // The keys are joined into one text because the object itself may be a new one with the same
  // content. The text changes when a payment is added or removed, not when the state of one
  // changes.
  useReloadOnAnswer(componentId, Object.keys(paying).join(), () => deliveries.refresh());
  // A courier who waits for the next call sees it come.
  usePolling(() => deliveries.refresh(sought, true), REFRESH_MS, !isAsking);
  const hint = `${translate._('Fiş No')}/${translate._('Müşteri Adı')}`;
  return (
    <>
      <TabBar
        tabs={TABS}
        selected={tab}
        onSelect={next => {
          // Clears the search first, so that a text typed for one tab doesn't stay in the field
          // and narrow the next.
          setSought('');
          void deliveries.showTab(next);
        }}
      />
      <NuvTextInput
        label={hint}
        hideLabel
        placeholder={hint}
        upper={false}
        value={sought}
        onChange={text => setSought(text ?? '')}
        onDone={text => void deliveries.refresh(text)}
        style={styles.search}
      />
      {isOld && orders ? (
        <Text role="status" style={styles.old}>
          {translate._('Bağlantı yok: siparişler eski olabilir.')}
        </Text>
      ) : null}
      {orders ? (
        <FlatList
          data={orders}
          keyExtractor={order => keyText(order._key)}
          renderItem={({ item }) => (
            <DeliveryCard
              order={item}
              isFinished={tab === FINISHED}
              paying={paying[deliveryId(item)]}
              onPress={() => void showOrderMenu(deliveries, item)}
            />
          )}
          contentContainerStyle={styles.cards}
          keyboardShouldPersistTaps="handled"
          ListEmptyComponent={<Text style={styles.empty}>{translate._('Sipariş yok.')}</Text>}
        />
      ) : isOld ? (
        <LoadFailure text="Siparişler okunamadı." onRetry={() => void deliveries.refresh(sought)} />
      ) : (
        <LoadingWithRetry text="Siparişler" onRetry={() => void deliveries.refresh(sought)} />
      )}
      <BottomBarButton>
        <NuvActionButton isInBottomBar showsLabel items={deliveryActions(deliveries, tab, printer?.name)} />
      </BottomBarButton>
    </>
  );
}

/**
 * `screen` fills the height with `flex: 1`, which gives the list a bounded space to scroll in.
 */
const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  search: { marginHorizontal: 8, marginTop: 8, marginBottom: 0 },
  cards: { gap: 8, padding: 8, paddingBottom: 80 },
  empty: { padding: 32, fontSize: fonts.FONTSIZETEXT, textAlign: 'center', color: colors.LISTGRAYDARK },
  old: {
    marginTop: 8,
    padding: 6,
    fontSize: fonts.FONTSIZESMALLTEXT,
    fontWeight: 'bold',
    textAlign: 'center',
    color: colors.TEXTLIGHT,
    backgroundColor: colors.ALERTWARNINGBACKGROUND,
  },
});
