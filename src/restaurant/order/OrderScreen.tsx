import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { hasKey, keyText } from '@/core/keys';
import { navigation, useScreenModel, useUnsavedCheck } from '@/core/navigation';
import { Observable, useObservable } from '@/core/observable';
import { usePolling } from '@/core/polling';
import type { Dish, DishNotes } from '@/core/records/restaurant';
import { translate } from '@/core/translate';
import { appServices } from '@/framework/appServices';
import { FailedCodes } from '@/framework/barcode/QueuedCodes';
import { payAllInCash } from '@/restaurant/payment/payAllInCash';
import { formatWithCurrency } from '@/restaurant/shared/amounts';
import { ProblemBar } from '@/restaurant/shared/ProblemBar';
import { ensurePart } from '@/restaurant/shared/restaurantData';
import { runUnlessBusy } from '@/restaurant/shared/runUnlessBusy';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { pickOption } from '@/ui/dialogs/dialogs';
import { useLeaveScreen } from '@/ui/dialogs/leaveScreen';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { confirmLeaving, hasUnsentDishes } from './confirmLeaving';
import { CounterSale } from './counterSale';
import { DishMenu } from './DishMenu';
import { DishSearch, type SearchHandle } from './DishSearch';
import type { ChosenNotes } from './KitchenNotesScreen';
import { showLineActions } from './LineActionsDialog';
import { type SearchMode, showOptions } from './OptionsDialog';
import { OrderLines } from './OrderLines';
import { OtherSales } from './OtherSales';
import type { OrderPlace } from './orderEntry';
import { type OrderLine, totalText } from './orderLine';
import { isBeingEntered, userOrders } from './orderStore';
import { printedBillsOf } from './orderTable';
import { PrintedBillsNotice } from './PrintedBillsNotice';
import type { PendingOrder } from './pendingOrder';
import { waiterQuestions } from './waiterQuestions';

interface Props extends OrderPlace {
  componentId: string;
  title: string;
  /** Id of the screen that closes with this one, once the order is sent. */
  closes?: string;
}

/** For orders that aren't paid here. */
const NEVER = new Observable(false);
const LOOK_MS = 5000;
const FOLLOW_MS = 15_000;

/**
 * Waiters take an order here, and send it to the kitchen or, at the counter, have it paid. Hands back true after a
 * sale.
 */
export function OrderScreen({ componentId, title, closes, ...place }: Props) {
  const shown = useScreenModel(
    componentId,
    () => new Observable(userOrders().openOrder(place, appServices, waiterQuestions)),
    made => made.get().startIfEmpty(),
  );
  const order = useObservable(shown);
  const sale = order instanceof CounterSale ? order : undefined;
  const { parameters } = place.restaurantData;
  const [search, setSearch] = useState<SearchMode>(
    parameters.searchMode === '-' ? '' : (parameters.searchMode as SearchMode),
  );
  const [found, setFound] = useState<Dish[]>();
  const [isSeeking, setSeeking] = useState(false);
  const field = useRef<SearchHandle>(null);
  /** While they are being chosen. */
  const notes = useRef<Promise<void>>(undefined);
  const isAtTill = useObservable(sale?.isBeingPaid ?? NEVER);
  const lines = useObservable(order.lines);
  const state = useObservable(order.state);
  const problem = useObservable(order.problem);
  const { table } = useObservable(order.currentPlace);
  const isWide = useWindowDimensions().width > 700;

  const leave = useLeaveScreen(async () => {
    // This guest was about to pay: whoever comes next has an account of his own.
    const isOut = place.kind === 'counter' && (order.state.get() !== 'typing' || !!problem);
    // An earlier guest's money may still have to be taken.
    const unpaid =
      place.kind === 'counter' &&
      !hasUnsentDishes(order) &&
      userOrders().counterSales.get().find(hasUnsentDishes);
    if (unpaid) shown.set(unpaid);
    if (await confirmLeaving(shown.get())) navigation.closeWithAnswer(componentId, isOut);
  });
  useUnsavedCheck(() => hasUnsentDishes(order));
  usePolling(() => order.checkSentOrder(), LOOK_MS, state === 'unknown');
  usePolling(() => order.followTable(), FOLLOW_MS, place.kind === 'table' && state === 'typing');
  // Also if the payment screen was left while the payment was being sent.
  const onSold = useEffectEvent(() => {
    field.current?.startNextSearch();
    if (parameters.asksForInfoFirst) navigation.closeWithAnswer(componentId, true);
  });
  useEffect(() => sale?.storedSales.watch(() => onSold()), [sale]);

  /** The waiter and the kind of price stay as they were chosen for the counter. */
  function serveNext() {
    const next = userOrders().startNextSale({ ...place, kind: 'counter' }, appServices, waiterQuestions);
    next.startIfEmpty();
    next.choices.set(order.choices.get());
    shown.set(next);
    field.current?.startNextSearch();
  }
  // Nobody waits while the last guest's money is on its way.
  const onOut = useEffectEvent(() => {
    if (place.kind === 'counter' && !parameters.asksForInfoFirst && order.state.get() !== 'typing')
      serveNext();
  });
  useEffect(() => order.state.watch(() => onOut()), [order]);

  async function openNotes(kalemid: number, isWanted = () => true, atOnce = false): Promise<boolean> {
    const changeable = () => order.lines.get().find(one => one.kalemid === kalemid && !order.isLocked(one));
    const line = changeable();
    if (!line) return false;
    const params = { _key_scf_stokkart: line._key_scf_stokkart };
    const outcome = await appServices.callServer<DishNotes>('rst_stok_siparisnotu_getir', { params });
    if (outcome.state !== 'done') return false;
    const { siparisnotulistesi = [], recetekalemleri = [] } = outcome.reply.result ?? {};
    if (atOnce && !siparisnotulistesi.length) return false;
    // Only one dish's notes are open at a time.
    while (notes.current) await notes.current;
    // Of a dish that has gone out meanwhile no kitchen would hear.
    if (!isWanted() || !changeable() || navigation.currentComponentId() !== componentId) return false;
    const { _key_rst_siparisnotu, __cikarilacakurunler, digersiparisnotlari } = line;
    notes.current = navigation
      .openScreen<ChosenNotes>('Rst1000SiparisNotu', {
        title: 'Sipariş Notu Seçimi',
        dish: line.stokaciklamasi,
        siparisnotlarilist: siparisnotulistesi,
        urunicerik: recetekalemleri,
        _key_rst_siparisnotu,
        __cikarilacakurunler,
        digersiparisnotlari,
      })
      .then(typed => {
        notes.current = undefined;
        if (typed) order.changeLine(kalemid, typed);
      });
    return true;
  }

  function find(dishes: Dish[] | undefined) {
    setFound(dishes);
    setSeeking(!!dishes);
  }

  function changeSearch(mode: SearchMode) {
    setFound(undefined);
    setSearch(mode);
  }

  async function add(dish: Dish) {
    const line = await order.addDish(dish);
    if (line) {
      field.current?.startNextSearch();
      setSeeking(false);
    }
    if (line && parameters.opensNotesAtOnce) await openNotes(line.kalemid, undefined, true);
  }

  async function save() {
    if (place.kind === 'unpayable' && lines.length && !hasKey(order.choices.get().unpayable)) {
      if (!(await ensurePart(place.restaurantData, 'unpayable'))) return;
      const accounts = place.restaurantData.unpayable.map(
        one => [keyText(one._key), String(one.adisoyadi)] as const,
      );
      const unpayable = await pickOption({ title: 'Ödenmez', options: accounts });
      if (unpayable) order.setChoices({ unpayable });
    }
    // Who has left meanwhile isn't taken away from another table.
    if ((await order.send()) && navigation.isOpen(componentId)) navigation.pop(closes ?? componentId);
  }

  /** Over the counter a sale is stored with its money, and the next one begins. */
  const sell = (counterSale: CounterSale, how: 'cash' | 'choose') =>
    runUnlessBusy(counterSale.isBeingPaid, async () => {
      // Without a dish it is a second tap on the last guest's button.
      const isOut = userOrders()
        .counterSales.get()
        .some(guest => guest.state.get() === 'sending');
      if (isOut && !order.lines.get().length) return;
      const toPay = (await ensurePart(place.restaurantData, 'payment')) && (await counterSale.prepareSale());
      if (!toPay) return;
      const { restaurantData, hall, info } = order.place;
      const till = { restaurantData, hall, info, person: 0, sale: toPay };
      const title = 'Self Servis Tahsilat';
      if (how === 'cash') await payAllInCash(till);
      else
        await navigation.openScreen('Rst1000Tahsilat', {
          ...till,
          title,
          atOnce: parameters.paysAtOnceAtCounter,
        });
      // Nothing went out, and nothing was typed for the next guest yet.
      if (isBeingEntered(order) && !shown.get().lines.get().length) shown.set(order);
    });

  const openLine = (line: OrderLine) => {
    if (
      parameters.hasKitchenNotes ||
      parameters.portions.length ||
      parameters.hasTiming ||
      parameters.hasCourses
    )
      void showLineActions(order, line.kalemid, isWanted => openNotes(line.kalemid, isWanted));
  };

  const isBusy = isAtTill || state === 'sending';
  const isBilled = printedBillsOf(table?.order, lines).length > 0;
  return (
    <View style={styles.screen}>
      <NuvNavbar
        title={title}
        namesActions
        onBack={leave}
        actions={[
          {
            icon: 'search',
            label: 'Ürün Ara',
            onPress: () => changeSearch(search ? '' : 'urunara'),
          },
          {
            icon: 'options',
            label: 'Diğer',
            onPress: () => void showOptions({ order, search, onSearch: changeSearch }),
          },
        ]}
      >
        {place.kind === 'table' && !place.table?.order ? <GuestCount order={order} /> : null}
      </NuvNavbar>
      <PrintedBillsNotice order={table?.order} mayTakeBack={order.mayCancelBills} />
      {search ? <DishSearch key={search} ref={field} order={order} mode={search} onFound={find} /> : null}
      <View style={[styles.body, isWide && styles.wide]}>
        <DishMenu
          order={order}
          found={found}
          onPlace={() => setFound(undefined)}
          onDish={dish => void add(dish)}
        />
        {/* With a keyboard on the phone there is room for what was found, or for the order. */}
        {found && isSeeking && !isWide ? null : (
          <OrderLines order={order} onOpen={openLine}>
            {place.kind === 'counter' ? (
              <OtherSales shown={order} onOpen={other => shown.set(other)} />
            ) : null}
          </OrderLines>
        )}
      </View>
      {/* Above, it would push the dishes away from under the finger. */}
      <View style={styles.failed}>
        <FailedCodes queue={order.scans} />
      </View>
      <ProblemBar text={problem} />
      <View style={styles.foot}>
        <View style={styles.total}>
          <Text style={styles.label}>{translate._('TOPLAM')}</Text>
          <Text role="status" numberOfLines={1} style={styles.sum}>
            {formatWithCurrency(totalText(lines))}
          </Text>
        </View>
        {sale ? (
          <View style={styles.ways}>
            <NuvButton
              text={translate._('Hızlı Nakit')}
              testID="Hızlı Nakit"
              color={colors.ACTIONPOSITIVE}
              disabled={isBusy}
              style={styles.save}
              onPress={() => void sell(sale, 'cash')}
            />
            <NuvButton
              text={translate._('Tahsilat')}
              testID="Tahsilat"
              disabled={isBusy}
              style={styles.save}
              onPress={() => void sell(sale, 'choose')}
            />
          </View>
        ) : (
          <NuvButton
            text={translate._(
              isBusy
                ? 'Gönderiliyor ...'
                : isBilled && order.mayCancelBills
                  ? 'Hesabı Geri Al ve Gönder'
                  : 'Kaydet',
            )}
            testID="Kaydet"
            icon={isBusy ? undefined : 'checkmark'}
            color={colors.ACTIONPOSITIVE}
            disabled={isBusy}
            style={styles.save}
            onPress={() => void save()}
          />
        )}
      </View>
    </View>
  );
}

/** Where a hall charges for each guest, a number that nobody has looked at costs money. */
function GuestCount({ order }: { order: PendingOrder }) {
  const { guests } = useObservable(order.choices);
  const { cover, restaurantData } = order.place;
  if (cover?.kuvercinsi !== 'K' && !restaurantData.parameters.needsGuestCount) return null;
  const change = async () => {
    const chosen = await waiterQuestions.askForGuestCount();
    if (chosen) order.setChoices({ guests: chosen });
  };
  return (
    <NuvButton
      text={`${guests} ${translate._('kişi')}`}
      label={`${translate._('Kişi Sayısı')}: ${guests}`}
      color={colors.ACTIONBUTTONCOLOR}
      style={styles.guests}
      onPress={() => void change()}
    />
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  guests: { marginRight: 8 },
  body: { flex: 1 },
  wide: { flexDirection: 'row' },
  failed: { paddingHorizontal: 8, gap: 6 },
  foot: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: 12,
    padding: 8,
    borderTopWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  total: { flexGrow: 1 },
  // On a narrow phone the total stands above them, whole.
  ways: { flexDirection: 'row', gap: 12, flexGrow: 1, minWidth: 220 },
  label: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.LISTGRAYDARK },
  sum: { fontSize: 20, fontWeight: 'bold', color: colors.TEXTDARK },
  save: { flexGrow: 1, flexBasis: 100, minHeight: 52 },
});
