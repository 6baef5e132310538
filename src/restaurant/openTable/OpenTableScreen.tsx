/*
 * Draws one table's ordered lines, bills, unsent dishes, total and action buttons, and carries out
 * the action that is tapped. An OpenTable, made once per screen, holds what was read; the parts of
 * the screen share its observables for stage, picked lines, person and busy state. A separate
 * pending order holds the dishes that aren't sent yet and is given the table whenever that
 * changes. A tapped action first sends or reads what it needs, then is looked up again among the
 * actions that fit the fresh table. While lines are picked, the same parts of the screen serve to
 * move them.
 */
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
import { openInfoScreen } from '@/restaurant/board/boardActions';
import { billsOfPersons } from '@/restaurant/board/boardTables';
import { PAYMENT_LABELS } from '@/restaurant/board/TableCard';
import { confirmCompleteBill, confirmLeaving, hasUnsentDishes } from '@/restaurant/order/confirmLeaving';
import { userOrders } from '@/restaurant/order/orderStore';
import { PrintedBillsNotice } from '@/restaurant/order/PrintedBillsNotice';
import type { PendingOrder } from '@/restaurant/order/pendingOrder';
import { waiterQuestions } from '@/restaurant/order/waiterQuestions';
import { userPayments } from '@/restaurant/payment/paymentStore';
import { confirmAndCloseUnpayable } from '@/restaurant/payment/sendPayment';
import { formatWithSymbol, totalAmount } from '@/restaurant/shared/amounts';
import { hasRestaurantRight } from '@/restaurant/shared/restaurantData';
import { runUnlessBusy } from '@/restaurant/shared/runUnlessBusy';
import { PERSON_NUMBERS, type Table } from '@/restaurant/shared/types';
import { useReloadOnAnswer } from '@/restaurant/shared/useReloadOnAnswer';
import { LoadFailure } from '@/shell/ScreenState';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { pickOption } from '@/ui/dialogs/dialogs';
import { useOpenLayers } from '@/ui/dialogs/layers';
import { useLeaveScreen } from '@/ui/dialogs/leaveScreen';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { nextCourse } from './lineChanges';
import { OpenTable, type OpenTableParams } from './openTable';
import { TableLines } from './TableLines';
import {
  askAndDiscountByRate,
  askAndDiscountToAmount,
  callNextCourse,
  cancelPrintedBill,
  movePickedToPerson,
  movePickedToTable,
  openOrderScreen,
  openPaymentScreen,
  printBill,
} from './tableActions';
import { UnsentDishes } from './UnsentDishes';

const REFRESH_MS = 15_000;

/** Waiters see what a table has ordered, add dishes, print its bills and have them paid. */
export function OpenTableScreen({ componentId, ...screenParams }: OpenTableParams & { componentId: string }) {
  // The initializer runs once, so this OpenTable keeps the parameters of the first render. Its
  // last argument closes this screen.
  const [open] = useState(() => new OpenTable(screenParams, appServices, () => navigation.pop(componentId)));
  const order = useScreenModel(
    componentId,
    () => userOrders().openOrder({ ...screenParams, kind: 'table' }, appServices, waiterQuestions),
    made => made.startIfEmpty(),
  );
  const stage = useObservable(open.stage);
  const [payments] = useState(() => userPayments().pendingPlaces);
  // This table's entry among the pending payments, or undefined if it has none. It chooses the
  // text and colour of the bar above the lines.
  const paying = useObservable(payments)[keyText(screenParams.table._key)];
  // An empty array is truthy, so picking is on as soon as "Hesabı Böl" sets [], before any line is
  // touched. Only undefined ends it.
  const isPicking = !!useObservable(open.pickedLines);
  const isAsking = useOpenLayers().length > 0;
  const isWide = useWindowDimensions().width > 700;
  // `void` drops the promise, because an effect may return nothing but a cleanup function.
  useEffect(() => void open.loadAfterMove(), [open]);
  // Hands each new table to the pending order. What watch returns becomes the effect's cleanup, so
  // the order and the table stay tied only while this screen is mounted.
  useEffect(() => open.table.watch(() => order.setTable(open.table.get())), [open, order]);
  // With the first dishes goes whom the table is charged to: a bill that waits for them needs that, too.
  useEffect(() => {
    // Asked at the moment of the change, not at render: the order screen can lie on top of this
    // one, and then the read is left to the reappear hook below.
    const isHere = () => navigation.currentComponentId() === componentId;
    return order.state.watch(() => void (order.state.get() === 'typing' && isHere() && open.reload()));
  }, [open, order, componentId]);
  useReloadOnAnswer(componentId, paying ?? '', () => open.reload());
  useOnReappear(componentId, () => void open.reload());
  // The timed read rests while lines are picked or a dialog is open, so it can't replace the lines
  // in the middle of a choice.
  usePolling(() => open.refresh(true), REFRESH_MS, stage === 'ready' && !isPicking && !isAsking);
  // Leaving has two stages. While lines are picked it only ends the picking; the next time it asks
  // about unsent dishes and then closes the screen.
  const leave = useLeaveScreen(async () => {
    if (open.pickedLines.get()) open.pickedLines.set(undefined);
    else if (await confirmLeaving(order)) navigation.pop(componentId);
  });
  useUnsavedCheck(() => hasUnsentDishes(order));
  return (
    <View style={styles.screen}>
      <NuvNavbar
        title={screenParams.title}
        namesActions
        onBack={leave}
        actions={[{ icon: 'sync', label: 'Yenile', onPress: () => void open.reload() }]}
      />
      {stage === 'failed' ? (
        <LoadFailure text="Masanın siparişi okunamadı." onRetry={() => void open.reload()}>
          {/* An order can be taken without a connection; it waits on the device. */}
          {hasRestaurantRight('01') ? (
            <NuvButton text={translate._('MENÜ')} onPress={() => openOrderScreen(open, componentId)} />
          ) : null}
        </LoadFailure>
      ) : stage === 'loading' ? (
        <LoadingWithRetry text="Masa Detayları" onRetry={() => void open.reload()} />
      ) : (
        <View style={[styles.page, isWide && styles.wide]}>
          <View style={styles.order}>
            {paying ? (
              <Text role="status" style={[styles.paying, { backgroundColor: PAYMENT_LABELS[paying][1] }]}>
                {translate._(PAYMENT_LABELS[paying][0])}
              </Text>
            ) : null}
            <PrintedBills open={open} mayTakeBack={order.mayCancelBills} />
            <PersonBills open={open} />
            <TableLines open={open} order={order} />
          </View>
          <View style={isWide && styles.side}>
            <UnsentDishes
              order={order}
              onSent={() => open.ensureReloaded()}
              onOpen={() => openOrderScreen(open, componentId)}
            />
            <TableTotal open={open} />
            <Actions open={open} order={order} componentId={componentId} />
          </View>
        </View>
      )}
    </View>
  );
}

/**
 * Shows a button for each person who has ordered: it shows that bill, or moves the picked lines there. Hidden if there
 * is only one.
 */
function PersonBills({ open }: { open: OpenTable }) {
  const { order } = useObservable(open.table);
  const chosen = useObservable(open.person);
  const isMoving = !!useObservable(open.pickedLines);
  const marks = billsOfPersons(order);
  // While lines are moved every person number is offered, so that a line can go to someone who has
  // no bill yet. Otherwise only persons with a bill get a button.
  const shown = isMoving ? PERSON_NUMBERS : marks.map(mark => mark.person);
  // This return has to stay below the hooks, as React needs the same hooks in each render.
  if (shown.length < 2) return null;
  // Person 0 stands for the whole table. With person 2 chosen, a tap on 2 calls showPerson(0) and
  // a tap on 3 calls showPerson(3).
  const press = (person: number) => {
    if (isMoving) void movePickedToPerson(open, person);
    else open.showPerson(person === chosen ? 0 : person);
  };
  return (
    <View style={styles.persons}>
      {shown.map(person => {
        // Undefined for a person without a bill, which happens only while lines are moved; hence
        // the `?.` and `&&` below.
        const mark = marks.find(one => one.person === person);
        const isChosen = person === chosen;
        return (
          <Pressable
            key={person}
            role="button"
            accessibilityLabel={`${translate._('Hesap')} ${person}${mark?.isPrinted ? `, ${translate._('alındı')}` : ''}`}
            aria-pressed={isChosen}
            onPress={() => press(person)}
            style={[
              styles.person,
              mark && styles.open,
              isChosen && styles.chosen,
              mark?.isPrinted && styles.billed,
              isMoving && styles.target,
            ]}
          >
            <Text style={[styles.personText, isChosen && !mark?.isPrinted && styles.light]}>{person}</Text>
          </Pressable>
        );
      })}
    </View>
  );
}

/**
 * The screen itself doesn't subscribe to open.table. This small component does, so the notice
 * follows the table on its own.
 */
const PrintedBills = ({ open, mayTakeBack }: { open: OpenTable; mayTakeBack: boolean }) => (
  <PrintedBillsNotice order={useObservable(open.table).order} mayTakeBack={mayTakeBack} />
);

/**
 * Shows one of two sums: that of the picked lines while they are being moved, otherwise that of
 * the bill in view. An empty pick counts as picking too, and then the hint is shown with the sum
 * of no lines.
 */
function TableTotal({ open }: { open: OpenTable }) {
  const { order } = useObservable(open.table);
  const lines = useObservable(open.shownLines);
  const person = useObservable(open.person);
  const picked = useObservable(open.pickedLines);
  if (picked)
    return (
      <>
        <Text style={styles.hint}>
          {translate._('Satırlara dokunarak seçin, sonra yukarıdan kimin hesabına yazılacağını seçin.')}
        </Text>
        <View style={styles.total}>
          <Text style={styles.totalText}>{translate._('SEÇİLEN')}</Text>
          <Text role="status" style={styles.totalText}>
            {formatWithSymbol(totalAmount(picked))}
          </Text>
        </View>
      </>
    );
  // The order carries one amount for the whole table, so a single person's amount is added up from
  // the lines shown. With person 0 the order's own siparistutari is used, which is undefined if
  // the table has no order.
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
          {formatWithSymbol(person ? totalAmount(lines) : order?.siparistutari)}
        </Text>
      </View>
    </>
  );
}

/**
 * An action: its text, whether it is offered, and what it does. `needs` "bill": dishes that aren't sent yet are sent
 * before, and the table is read; "order": the table is read. `goesOn`: it is done even if the waiter has left the
 * screen meanwhile, as it asks nothing.
 */
type Step = [text: string, isShown: boolean, run: () => unknown, needs?: 'bill' | 'order', goesOn?: true];

/**
 * These steps get the large coloured button. The whole untranslated text is compared, so "Direkt
 * Tahsilat" is not one of them.
 */
const MAIN = ['MENÜ', 'Tahsilat'];

/**
 * Returns the actions that fit the table now and that the user has a right to: menu, payment, bill, discount and so on.
 * A table that nobody pays for has no bills and discounts, and is closed instead of paid. `all`: the table's lines.
 */
function offeredSteps(
  open: OpenTable,
  table: Table,
  all: readonly TableOrderLine[],
  componentId: string,
): Step[] {
  const { restaurantData } = open;
  const isUnpayable = table.odenmezStatus === 'active';
  // Undefined both when the restaurant has no courses and when none is left to call. In the second
  // case the button is still offered and shows "-" in place of the number.
  const course = restaurantData.parameters.hasCourses ? nextCourse(table.order, all) : undefined;
  // The order counts: a short screen keeps only the first three offered steps in view. The two
  // "Tahsilat" entries exclude each other through isUnpayable, so at most one is offered. Texts
  // must stay unique among the offered steps, because they serve as React keys and as the way to
  // find a step again.
  const steps: Step[] = [
    ['MENÜ', hasRestaurantRight('01'), () => openOrderScreen(open, componentId)],
    ['Tahsilat', hasRestaurantRight('07') && !isUnpayable, () => openPaymentScreen(open), 'bill'],
    ['Tahsilat', hasRestaurantRight('14') && isUnpayable, () => confirmAndCloseUnpayable(open), 'bill'],
    ['Hesap', hasRestaurantRight('05') && !isUnpayable, () => printBill(open), 'bill', true],
    ['Hesabı Böl', !isUnpayable, () => open.pickedLines.set([])],
    [
      'Direkt Tahsilat',
      hasRestaurantRight('07') && !isUnpayable,
      () => openPaymentScreen(open, { atOnce: true }),
      'bill',
    ],
    [
      'Ön Ödeme',
      hasRestaurantRight('07') && !isUnpayable,
      () => openPaymentScreen(open, { advance: true }),
      'order',
    ],
    ['Masa Bilgi', hasRestaurantRight('19'), () => openInfoScreen(restaurantData, table), 'order'],
    ['İndirim %', hasRestaurantRight('09') && !isUnpayable, () => askAndDiscountByRate(open), 'order'],
    ['İndirim T.', hasRestaurantRight('09') && !isUnpayable, () => askAndDiscountToAmount(open), 'order'],
    ['Hesap İptal', hasRestaurantRight('06') && !isUnpayable, () => cancelPrintedBill(open), 'order', true],
    [
      `${translate._('Marş')} (${course ?? '-'})`,
      restaurantData.parameters.hasCourses,
      () => callNextCourse(open),
      'order',
      true,
    ],
  ];
  // Steps that aren't offered are gone from the result. A later lookup by text therefore checks
  // the right and the kind of table once more.
  return steps.filter(([, isShown]) => isShown);
}

function Actions({
  open,
  order,
  componentId,
}: {
  open: OpenTable;
  /**
   * Asked to send its dishes before a step that needs a complete bill.
   */
  order: PendingOrder;
  /**
   * Compared with the screen in front, to tell whether the waiter is still here after a wait.
   */
  componentId: string;
}) {
  const table = useObservable(open.table);
  const all = useObservable(open.allLines);
  const isBusy = useObservable(open.isBusy);
  const picked = useObservable(open.pickedLines);
  const isShort = useWindowDimensions().height < 700;

  // While lines are picked, the steps give way to two buttons: move the lines to another table, or
  // give up. The move waits until at least one line is picked. Moving to another person's bill is
  // done with the person buttons instead.
  if (picked)
    return (
      <View style={styles.actions}>
        {hasRestaurantRight('21') ? (
          <NuvButton
            text={translate._('Masaya Taşı')}
            color={colors.ACTIONPOSITIVE}
            disabled={isBusy || !picked.length}
            style={styles.action}
            onPress={() => void movePickedToTable(open)}
          />
        ) : null}
        <NuvButton
          text={translate._('Vazgeç')}
          color={colors.ACTIONNEGATIVE}
          style={styles.action}
          onPress={() => open.pickedLines.set(undefined)}
        />
      </View>
    );

  // Steps without `needs` run at once. For the others, runUnlessBusy is given only the
  // preparation, and the step itself starts after that has ended. If the preparation answers
  // false, nothing is run.
  async function press([text, , run, needs, goesOn]: Step) {
    if (!needs) return run();
    // Remembered before the wait, because reading the table can reset the chosen person. If 2 was
    // chosen before and 0 is found afterwards, the step is dropped. If it was 0 from the start,
    // the whole table was meant and the step goes on.
    const person = open.person.get();
    // For "bill" the dishes are sent first and the table is read after that, so that the lines
    // read can include them. For "order" the left side of && is true at once and only the reading
    // remains.
    const isReady = await runUnlessBusy(
      open.isBusy,
      async () => (needs === 'order' || (await confirmCompleteBill(order))) && open.ensureReloaded(),
    );
    // That can take long. A waiter who has gone to another screen meanwhile isn't taken back.
    if (!isReady || !(goesOn || navigation.currentComponentId() === componentId)) return;
    // The guest whose bill was chosen has paid: what was meant for him isn't done to all others.
    if (person && !open.person.get()) return;
    // The account that was just chosen may be one that nobody pays for: its bill is closed in another way.
    const now = offeredSteps(open, open.table.get(), open.allLines.get(), componentId);
    // Runs the fresh step, not the one that was tapped, whose closure holds the old table. If the
    // account has become unpayable, "Tahsilat" now closes the table instead of opening the
    // payment. The text of the course step contains its number: if "Marş (2)" was tapped and the
    // table now offers "Marş (3)", nothing is found and no course is called.
    await now.find(([one]) => one === text)?.[2]();
  }
  const offered = offeredSteps(open, table, all, componentId);
  // Without a next course the course button stays in its place but is disabled.
  const mayCall = nextCourse(table.order, all) !== undefined;
  // Dishes can be ordered without a connection, so they don't wait for an answer either.
  const waits = (text: string) => isBusy && text !== 'MENÜ';
  // A short screen needs its room for the order's lines: the other steps stand behind one button.
  const shown = isShort && offered.length > 5 ? offered.slice(0, 3) : offered;
  // The shown steps are the first ones of the offered, so cutting off that many leaves the hidden
  // rest. On a short screen five steps are all shown; with six, three are shown and this dialog
  // lists the other three. An answer that matches no step does nothing.
  async function more() {
    const rest = offered.slice(shown.length);
    const text = await pickOption({ title: 'İşlemler', options: rest.map(([one]) => [one, one] as const) });
    const step = rest.find(([one]) => one === text);
    if (step) await press(step);
  }
  return (
    <View style={styles.actions}>
      {shown.map(step => {
        // The text is also the key and the test id. That of the course step is already translated
        // and ends in a number, so it is recognised by how it begins, compared with the translated
        // word.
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

/**
 * On a wide screen "row-reverse" puts the side column, second in the markup, on the left, so its
 * border is on its right. The person styles depend on the order in which they are listed: billed
 * comes after chosen, so a chosen bill that is printed is orange but keeps the thick border, and
 * target then makes that border green and thinner.
 */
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
