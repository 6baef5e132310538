import { useEffect, useState } from 'react';
import { Pressable, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { keyText } from '@/core/keys';
import { navigation, useOnReappear, useScreenModel, useUnsavedCheck } from '@/core/navigation';
import { useObservable } from '@/core/observable';
import { usePolling } from '@/core/polling';
import type { TableOrderLine } from '@/core/records/restaurant';
import { translate } from '@/core/translate';
import { appServices } from '@/framework/appServices';
import { showInfo } from '@/restaurant/board/boardActions';
import { billMarks } from '@/restaurant/board/boardTables';
import { PAYING } from '@/restaurant/board/TableCard';
import { isComplete, isUnsent, mayLeave } from '@/restaurant/order/confirmLeaving';
import { orders } from '@/restaurant/order/orderStore';
import { Billed } from '@/restaurant/order/PrintedBillsNotice';
import type { Order } from '@/restaurant/order/pendingOrder';
import { questions } from '@/restaurant/order/waiterQuestions';
import { tills } from '@/restaurant/payment/paymentStore';
import { closeUnpayable } from '@/restaurant/payment/sendPayment';
import { sumOf, withSign } from '@/restaurant/shared/amounts';
import { may } from '@/restaurant/shared/restaurantData';
import { alone } from '@/restaurant/shared/runUnlessBusy';
import { PERSONS, type Table } from '@/restaurant/shared/types';
import { useSettled } from '@/restaurant/shared/useReloadOnAnswer';
import { LoadFailure } from '@/shell/ScreenState';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { pickOption } from '@/ui/dialogs/dialogs';
import { useOpenLayers } from '@/ui/dialogs/layers';
import { useLeaveScreen } from '@/ui/dialogs/leaveScreen';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { nextCourse } from './lineChanges';
import { OpenTable, type TableOpening } from './openTable';
import { TableLines } from './TableLines';
import {
  addDishes,
  bill,
  callCourse,
  collect,
  discountByRate,
  discountToAmount,
  moveToPerson,
  moveToTable,
} from './tableActions';
import { Added } from './UnsentDishes';

const REFRESH_MS = 15_000;

export function Rst1000MasaIslem({ componentId, ...opening }: TableOpening & { componentId: string }) {
  const [open] = useState(() => new OpenTable(opening, appServices, () => navigation.pop(componentId)));
  const order = useScreenModel(
    componentId,
    () => orders().at({ ...opening, kind: 'table' }, appServices, questions),
    made => made.begin(),
  );
  const stage = useObservable(open.stage);
  const [payments] = useState(() => tills().paying);
  const paying = useObservable(payments)[keyText(opening.table._key)];
  const isPicking = !!useObservable(open.picked);
  const isAsking = useOpenLayers().length > 0;
  const isWide = useWindowDimensions().width > 700;
  useEffect(() => void open.begin(), [open]);
  useEffect(() => open.table.watch(() => order.refresh(open.table.get())), [open, order]);
  // With the first dishes goes whom the table is charged to: a bill that waits for them needs that, too.
  useEffect(() => {
    const isHere = () => navigation.currentComponentId() === componentId;
    return order.state.watch(() => void (order.state.get() === 'typing' && isHere() && open.load()));
  }, [open, order, componentId]);
  useSettled(componentId, paying ?? '', () => open.load());
  useOnReappear(componentId, () => void open.load());
  usePolling(() => open.read(true), REFRESH_MS, stage === 'ready' && !isPicking && !isAsking);
  const leave = useLeaveScreen(async () => {
    if (open.picked.get()) open.picked.set(undefined);
    else if (await mayLeave(order)) navigation.pop(componentId);
  });
  useUnsavedCheck(() => isUnsent(order));
  return (
    <View style={styles.screen}>
      <NuvNavbar
        title={opening.title}
        namesActions
        onBack={leave}
        actions={[{ icon: 'sync', label: 'Yenile', onPress: () => void open.load() }]}
      />
      {stage === 'failed' ? (
        <LoadFailure text="Masanın siparişi okunamadı." onRetry={() => void open.load()}>
          {/* An order can be taken without a connection; it waits on the device. */}
          {may('01') ? (
            <NuvButton text={translate._('MENÜ')} onPress={() => addDishes(open, componentId)} />
          ) : null}
        </LoadFailure>
      ) : stage === 'loading' ? (
        <LoadingWithRetry text="Masa Detayları" onRetry={() => void open.load()} />
      ) : (
        <View style={[styles.page, isWide && styles.wide]}>
          <View style={styles.order}>
            {paying ? (
              <Text role="status" style={[styles.paying, { backgroundColor: PAYING[paying][1] }]}>
                {translate._(PAYING[paying][0])}
              </Text>
            ) : null}
            <TakenBills open={open} mayTakeBack={order.mayTakeBack} />
            <Persons open={open} />
            <TableLines open={open} order={order} />
          </View>
          <View style={isWide && styles.side}>
            <Added order={order} onSent={() => open.isRead()} onOpen={() => addDishes(open, componentId)} />
            <Sum open={open} />
            <Actions open={open} order={order} componentId={componentId} />
          </View>
        </View>
      )}
    </View>
  );
}

/** One bill for each person who has ordered; while lines are moved everybody can get some. */
function Persons({ open }: { open: OpenTable }) {
  const { order } = useObservable(open.table);
  const chosen = useObservable(open.person);
  const isMoving = !!useObservable(open.picked);
  const marks = billMarks(order);
  const shown = isMoving ? PERSONS : marks.map(mark => mark.person);
  if (shown.length < 2) return null;
  const press = (person: number) => {
    if (isMoving) void moveToPerson(open, person);
    else open.show(person === chosen ? 0 : person);
  };
  return (
    <View style={styles.persons}>
      {shown.map(person => {
        const mark = marks.find(one => one.person === person);
        const isChosen = person === chosen;
        return (
          <Pressable
            key={person}
            role="button"
            accessibilityLabel={`${translate._('Hesap')} ${person}${mark?.taken ? `, ${translate._('alındı')}` : ''}`}
            aria-pressed={isChosen}
            onPress={() => press(person)}
            style={[
              styles.person,
              mark && styles.open,
              isChosen && styles.chosen,
              mark?.taken && styles.billed,
              isMoving && styles.target,
            ]}
          >
            <Text style={[styles.personText, isChosen && !mark?.taken && styles.light]}>{person}</Text>
          </Pressable>
        );
      })}
    </View>
  );
}

const TakenBills = ({ open, mayTakeBack }: { open: OpenTable; mayTakeBack: boolean }) => (
  <Billed order={useObservable(open.table).order} mayTakeBack={mayTakeBack} />
);

function Sum({ open }: { open: OpenTable }) {
  const { order } = useObservable(open.table);
  const lines = useObservable(open.lines);
  const person = useObservable(open.person);
  const picked = useObservable(open.picked);
  if (picked)
    return (
      <>
        <Text style={styles.hint}>
          {translate._('Satırlara dokunarak seçin, sonra yukarıdan kimin hesabına yazılacağını seçin.')}
        </Text>
        <View style={styles.total}>
          <Text style={styles.totalText}>{translate._('SEÇİLEN')}</Text>
          <Text role="status" style={styles.totalText}>
            {withSign(sumOf(picked))}
          </Text>
        </View>
      </>
    );
  return (
    <>
      {order?.masanotu ? (
        <Text numberOfLines={3} style={styles.note}>
          {`${translate._('MASA NOTU')}: ${order.masanotu}`}
        </Text>
      ) : null}
      <View style={styles.total}>
        <Text style={styles.totalText}>
          {person ? `${translate._('Hesap')} ${person}` : translate._('TOPLAM')}
        </Text>
        <Text role="status" style={styles.totalText}>
          {withSign(person ? sumOf(lines) : order?.siparistutari)}
        </Text>
      </View>
    </>
  );
}

/**
 * `needs`: a bill has to be whole, with what is on its way to the kitchen; an order is as it was left a moment ago.
 * `goesOn`: it asks nothing more, so it is done also for a waiter who is at the next table by then.
 */
type Step = [text: string, isShown: boolean, run: () => unknown, needs?: 'bill' | 'order', goesOn?: true];

const MAIN = ['MENÜ', 'Tahsilat'];

function stepsOf(open: OpenTable, table: Table, all: readonly TableOrderLine[], componentId: string): Step[] {
  const { house } = open;
  const isUnpayable = table.odenmezStatus === 'active';
  const course = house.par.courses ? nextCourse(table.order, all) : undefined;
  const steps: Step[] = [
    ['MENÜ', may('01'), () => addDishes(open, componentId)],
    ['Tahsilat', may('07') && !isUnpayable, () => collect(open), 'bill'],
    ['Tahsilat', may('14') && isUnpayable, () => closeUnpayable(open), 'bill'],
    ['Hesap', may('05') && !isUnpayable, () => bill(open, true), 'bill', true],
    ['Hesabı Böl', !isUnpayable, () => open.picked.set([])],
    ['Direkt Tahsilat', may('07') && !isUnpayable, () => collect(open, { atOnce: true }), 'bill'],
    ['Ön Ödeme', may('07') && !isUnpayable, () => collect(open, { advance: true }), 'order'],
    ['Masa Bilgi', may('19'), () => showInfo(house, table), 'order'],
    ['İndirim %', may('09') && !isUnpayable, () => discountByRate(open), 'order'],
    ['İndirim T.', may('09') && !isUnpayable, () => discountToAmount(open), 'order'],
    ['Hesap İptal', may('06') && !isUnpayable, () => bill(open, false), 'order', true],
    [`${translate._('Marş')} (${course ?? '-'})`, house.par.courses, () => callCourse(open), 'order', true],
  ];
  return steps.filter(([, isShown]) => isShown);
}

function Actions({ open, order, componentId }: { open: OpenTable; order: Order; componentId: string }) {
  const table = useObservable(open.table);
  const all = useObservable(open.all);
  const isBusy = useObservable(open.isBusy);
  const picked = useObservable(open.picked);
  const isShort = useWindowDimensions().height < 700;

  if (picked)
    return (
      <View style={styles.actions}>
        {may('21') ? (
          <NuvButton
            text={translate._('Masaya Taşı')}
            color={colors.ACTIONPOSITIVE}
            disabled={isBusy || !picked.length}
            style={styles.action}
            onPress={() => void moveToTable(open)}
          />
        ) : null}
        <NuvButton
          text={translate._('Vazgeç')}
          color={colors.ACTIONNEGATIVE}
          style={styles.action}
          onPress={() => open.picked.set(undefined)}
        />
      </View>
    );

  async function press([text, , run, needs, goesOn]: Step) {
    if (!needs) return run();
    const person = open.person.get();
    const isReady = await alone(
      open.isBusy,
      async () => (needs === 'order' || (await isComplete(order))) && open.isRead(),
    );
    // That can take long. A waiter who has gone to another screen meanwhile isn't taken back.
    if (!isReady || !(goesOn || navigation.currentComponentId() === componentId)) return;
    // The guest whose bill was chosen has paid: what was meant for him isn't done to all others.
    if (person && !open.person.get()) return;
    // The account that was just chosen may be one that nobody pays for: its bill is closed in another way.
    const now = stepsOf(open, open.table.get(), open.all.get(), componentId);
    await now.find(([one]) => one === text)?.[2]();
  }
  const offered = stepsOf(open, table, all, componentId);
  const mayCall = nextCourse(table.order, all) !== undefined;
  // Dishes can be ordered without a connection, so they don't wait for an answer either.
  const waits = (text: string) => isBusy && text !== 'MENÜ';
  // A short screen needs its room for the order's lines: the other steps stand behind one button.
  const shown = isShort && offered.length > 5 ? offered.slice(0, 3) : offered;
  async function more() {
    const rest = offered.slice(shown.length);
    const text = await pickOption({ title: 'İşlemler', options: rest.map(([one]) => [one, one] as const) });
    const step = rest.find(([one]) => one === text);
    if (step) await press(step);
  }
  return (
    <View style={styles.actions}>
      {shown.map(step => {
        const [text] = step;
        const isMain = MAIN.includes(text);
        return (
          <NuvButton
            key={text}
            text={translate._(text)}
            testID={text}
            color={isMain ? colors.ACTIONPOSITIVE : undefined}
            disabled={waits(text) || (text.startsWith(translate._('Marş')) && !mayCall)}
            style={[styles.action, isMain && styles.main]}
            onPress={() => void press(step)}
          />
        );
      })}
      {shown.length < offered.length ? (
        <NuvButton
          text={translate._('Diğer İşlemler')}
          disabled={isBusy}
          style={styles.action}
          onPress={() => void more()}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  page: { flex: 1 },
  wide: { flexDirection: 'row-reverse' },
  side: { width: '33%', borderRightWidth: 1, borderColor: colors.BORDERCOLOR },
  order: { flex: 1 },
  paying: { padding: 10, fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTLIGHT },
  persons: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: 8,
    padding: 8,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  person: {
    minWidth: 48,
    height: 48,
    flexBasis: '16%',
    flexGrow: 1,
    maxWidth: 68,
    borderRadius: 10,
    borderWidth: 1,
    borderColor: colors.BORDERCOLOR,
    alignItems: 'center',
    justifyContent: 'center',
  },
  open: { backgroundColor: '#D3DAE2' },
  billed: { backgroundColor: 'orange' },
  chosen: { borderWidth: 3, borderColor: colors.BUTTONDARK, backgroundColor: colors.BUTTONDARK },
  target: { borderWidth: 2, borderColor: 'green' },
  personText: { fontSize: fonts.FONTSIZEHEADERTEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  light: { color: colors.TEXTLIGHT },
  hint: { padding: 10, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  note: { padding: 10, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTLIGHT, backgroundColor: '#1B7446' },
  total: {
    flexDirection: 'row',
    justifyContent: 'space-between',
    padding: 10,
    backgroundColor: '#205d7c',
  },
  totalText: { fontSize: 20, fontWeight: 'bold', color: colors.TEXTLIGHT },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 6, padding: 8 },
  action: { flexBasis: '30%', flexGrow: 1, paddingHorizontal: 4 },
  main: { flexBasis: '45%', minHeight: 54 },
});
