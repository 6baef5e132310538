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
import { payCash } from '@/restaurant/payment/payAllInCash';
import { inMain } from '@/restaurant/shared/amounts';
import { Problem } from '@/restaurant/shared/ProblemBar';
import { needs } from '@/restaurant/shared/restaurantData';
import { alone } from '@/restaurant/shared/runUnlessBusy';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { pickOption } from '@/ui/dialogs/dialogs';
import { useLeaveScreen } from '@/ui/dialogs/leaveScreen';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { isUnsent, mayLeave } from './confirmLeaving';
import { Menu } from './DishMenu';
import { Search, type SearchHandle } from './DishSearch';
import type { Notes } from './KitchenNotesScreen';
import { showLineActions } from './LineActionsDialog';
import { type SearchMode, showOptions } from './OptionsDialog';
import { Lines } from './OrderLines';
import { OtherSales } from './OtherSales';
import type { OrderOpening } from './orderEntry';
import { type OrderLine, totalOf } from './orderLine';
import { isServed, orders } from './orderStore';
import { Billed } from './PrintedBillsNotice';
import { billedOf, type Order } from './pendingOrder';
import { questions } from './waiterQuestions';

interface Props extends OrderOpening {
  componentId: string;
  title: string;
  /** The screen of the table that it was opened from: after the save the board is wanted, not that one. */
  closes?: string;
}

const LOOK_MS = 5000;
const FOLLOW_MS = 15_000;

export function Rst1000MasaDetay({ componentId, title, closes, ...opening }: Props) {
  const shown = useScreenModel(
    componentId,
    () => new Observable(orders().at(opening, appServices, questions)),
    made => made.get().begin(),
  );
  const order = useObservable(shown);
  const { par } = opening.house;
  const [search, setSearch] = useState<SearchMode>(par.search === '-' ? '' : (par.search as SearchMode));
  const [found, setFound] = useState<Dish[]>();
  const [isSeeking, setSeeking] = useState(false);
  const field = useRef<SearchHandle>(null);
  /** While they are being chosen. */
  const notes = useRef<Promise<void>>(undefined);
  const isAtTill = useObservable(order.isAtTill);
  const lines = useObservable(order.lines);
  const state = useObservable(order.state);
  const problem = useObservable(order.problem);
  const { table } = useObservable(order.at);
  const isWide = useWindowDimensions().width > 700;

  const leave = useLeaveScreen(async () => {
    // He has been to the till: whoever comes next has an account of his own.
    const isOut = opening.kind === 'counter' && (order.state.get() !== 'typing' || !!problem);
    // An earlier guest's money may still have to be taken.
    const unpaid = opening.kind === 'counter' && !isUnsent(order) && orders().guests.get().find(isUnsent);
    if (unpaid) shown.set(unpaid);
    if (await mayLeave(shown.get())) navigation.closeWithAnswer(componentId, isOut);
  });
  useUnsavedCheck(() => isUnsent(order));
  usePolling(() => order.look(), LOOK_MS, state === 'unknown');
  usePolling(() => order.watchTable(), FOLLOW_MS, opening.kind === 'table' && state === 'typing');
  // Also when the till was left while the money was on its way.
  const onSold = useEffectEvent(() => {
    field.current?.next();
    if (par.infoFirst) navigation.closeWithAnswer(componentId, true);
  });
  useEffect(() => order.sold.watch(() => onSold()), [order]);

  /** The waiter and the kind of price stay as they were chosen for the counter. */
  function serveNext() {
    const next = orders().next(opening, appServices, questions);
    next.begin();
    next.choices.set(order.choices.get());
    shown.set(next);
    field.current?.next();
  }
  // Nobody waits while the last guest's money is on its way.
  const onOut = useEffectEvent(() => {
    if (opening.kind === 'counter' && !par.infoFirst && order.state.get() !== 'typing') serveNext();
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
      .openScreen<Notes>('Rst1000SiparisNotu', {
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
        if (typed) order.change(kalemid, typed);
      });
    return true;
  }

  function find(dishes: Dish[] | undefined) {
    setFound(dishes);
    setSeeking(!!dishes);
  }

  async function add(dish: Dish) {
    const line = await order.add(dish);
    if (line) {
      field.current?.next();
      setSeeking(false);
    }
    if (line && par.notesAtOnce) await openNotes(line.kalemid, undefined, true);
  }

  async function save() {
    if (opening.kind === 'unpayable' && lines.length && !hasKey(order.choices.get().unpayable)) {
      if (!(await needs(opening.house, 'unpayable'))) return;
      const accounts = opening.house.unpayable.map(
        one => [keyText(one._key), String(one.adisoyadi)] as const,
      );
      const unpayable = await pickOption({ title: 'Ödenmez', options: accounts });
      if (unpayable) order.choose({ unpayable });
    }
    // Who has left meanwhile isn't taken away from another table.
    if ((await order.send()) && navigation.isOpen(componentId)) navigation.pop(closes ?? componentId);
  }

  /** Over the counter a sale is stored with its money, and the next one begins. */
  const sell = (how: 'cash' | 'choose') =>
    alone(order.isAtTill, async () => {
      // Without a dish it is a second tap on the last guest's button.
      const isOut = orders()
        .guests.get()
        .some(guest => guest.state.get() === 'sending');
      if (isOut && !order.lines.get().length) return;
      const sale = (await needs(opening.house, 'till')) && (await order.sale());
      if (!sale) return;
      const { house, hall, info } = order.opening;
      const till = { house, hall, info, person: 0, sale };
      const title = 'Self Servis Tahsilat';
      if (how === 'cash') await payCash(till);
      else await navigation.openScreen('Rst1000Tahsilat', { ...till, title, atOnce: par.counterPaysAtOnce });
      // Nothing went out, and nothing was typed for the next guest yet.
      if (isServed(order) && !shown.get().lines.get().length) shown.set(order);
    });

  const openLine = (line: OrderLine) => {
    if (par.notes || par.portions.length || par.timing || par.courses)
      void showLineActions(order, line.kalemid, isWanted => openNotes(line.kalemid, isWanted));
  };

  const isBusy = isAtTill || state === 'sending';
  const isBilled = billedOf(table?.order, lines).length > 0;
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
            onPress: () => {
              setFound(undefined);
              setSearch(search ? '' : 'urunara');
            },
          },
          {
            icon: 'options',
            label: 'Diğer',
            onPress: () => void showOptions({ order, search, onSearch: setSearch }),
          },
        ]}
      >
        {opening.kind === 'table' && !opening.table?.order ? <Guests order={order} /> : null}
      </NuvNavbar>
      <Billed order={table?.order} mayTakeBack={order.mayTakeBack} />
      {search ? <Search key={search} ref={field} order={order} mode={search} onFound={find} /> : null}
      <View style={[styles.body, isWide && styles.wide]}>
        <Menu
          order={order}
          found={found}
          onPlace={() => setFound(undefined)}
          onDish={dish => void add(dish)}
        />
        {/* With a keyboard on the phone there is room for what was found, or for the order. */}
        {found && isSeeking && !isWide ? null : (
          <Lines order={order} onOpen={openLine}>
            {opening.kind === 'counter' ? (
              <OtherSales shown={order} onOpen={sale => shown.set(sale)} />
            ) : null}
          </Lines>
        )}
      </View>
      {/* Above, it would push the dishes away from under the finger. */}
      <View style={styles.failed}>
        <FailedCodes queue={order.scans} />
      </View>
      <Problem text={problem} />
      <View style={styles.foot}>
        <View style={styles.total}>
          <Text style={styles.label}>{translate._('TOPLAM')}</Text>
          <Text role="status" numberOfLines={1} style={styles.sum}>
            {inMain(totalOf(lines))}
          </Text>
        </View>
        {opening.kind === 'counter' ? (
          <View style={styles.ways}>
            <NuvButton
              text={translate._('Hızlı Nakit')}
              testID="Hızlı Nakit"
              color={colors.ACTIONPOSITIVE}
              disabled={isBusy}
              style={styles.save}
              onPress={() => void sell('cash')}
            />
            <NuvButton
              text={translate._('Tahsilat')}
              testID="Tahsilat"
              disabled={isBusy}
              style={styles.save}
              onPress={() => void sell('choose')}
            />
          </View>
        ) : (
          <NuvButton
            text={translate._(
              isBusy
                ? 'Gönderiliyor ...'
                : isBilled && order.mayTakeBack
                  ? 'Hesabı Geri Al ve Gönder'
                  : 'Kaydet',
            )}
            testID="Kaydet"
            icon={isBusy ? undefined : 'ico_ok_light'}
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
function Guests({ order }: { order: Order }) {
  const { guests } = useObservable(order.choices);
  const { cover, house } = order.opening;
  if (cover?.kuvercinsi !== 'K' && !house.par.guestsNeeded) return null;
  const change = async () => {
    const chosen = await questions.guests();
    if (chosen) order.choose({ guests: chosen });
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
