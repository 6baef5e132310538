import { data } from '@/core/data';
import { currentTime, dayOf, formatTimeWithSeconds } from '@/core/days';
import { isYes } from '@/core/flags';
import { showWhileWaiting } from '@/core/infoPanel';
import { sameKey } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { sumField, toBigOrZero } from '@/core/numbers';
import type { TableOrderLine } from '@/core/records/restaurant';
import { translate } from '@/core/translate';
import { type CallOutcome, resultOf } from '@/core/webservice';
import { describeBill, isBillPrinted } from '@/restaurant/board/boardTables';
import { fetchTableBill, type PaymentParams } from '@/restaurant/payment/billToPay';
import { userPayments } from '@/restaurant/payment/paymentStore';
import { formatMoney, formatQuantity, quantityOfOne, totalAmount } from '@/restaurant/shared/amounts';
import { askForReturnQuantity } from '@/restaurant/shared/askForReturnQuantity';
import { pickCancelReason } from '@/restaurant/shared/pickCancelReason';
import { CHANGE_OPTIONS, restaurantCalls, TOO_FEW_LEFT_TEXT } from '@/restaurant/shared/restaurantCalls';
import { ensurePart, hasRestaurantRight, printArguments } from '@/restaurant/shared/restaurantData';
import { runUnlessBusy } from '@/restaurant/shared/runUnlessBusy';
import type { Row } from '@/restaurant/shared/types';
import { askUser, showWarningDialog } from '@/ui/dialogs/dialogs';
import { askForNumberOnKeypad } from '@/ui/dialogs/numberKeypad';
import { MONEY_RULES } from '@/ui/fields/numberTyping';
import { askForPrice } from './askForPrice';
import { askForTargetTable } from './askForTargetTable';
import {
  amountInLineCurrency,
  belongsToAnotherLine,
  discountRateToLeave,
  lineToMove,
  nextCourse,
  returnArguments,
} from './lineChanges';
import type { OpenTable } from './openTable';

const confirm = async (title: string, text: string, yes = 'Tamam') =>
  (await askUser({ type: 'Warning', title, text, choices: [yes, 'Vazgeç'] })) === yes;

/**
 * Asks how much of a line is taken off the bill, and returns it as a positive quantity: "2". Discounts, covers and
 * advance payments are only taken off as a whole, after a question; so are dishes if the company wants that. Undefined
 * if the waiter says no or leaves.
 */
async function confirmReturn(open: OpenTable, line: TableOrderLine): Promise<string | undefined> {
  const count = toBigOrZero(line.miktar);
  const whole = async (title: string, text: string) =>
    (await confirm(title, text)) ? count.abs().toFixed() : undefined;

  if (line.kalemturu === 'İ') {
    const rate = formatMoney(line.indirimorani);
    return whole(
      'İndirim İptal',
      `Yapılan genel indirimi (%${rate}) iptal etmek istediğinizden emin misiniz?`,
    );
  }
  if (line.kalemturu === 'K')
    return whole('Küver İptal', translate._('rst00277').replace('(%s)', formatMoney(line.tutari)));
  // The guest gets it back.
  if (line.kalemturu === 'O')
    return whole(
      'Ön Ödeme İptal',
      `${translate._('rst00213')}\n${formatMoney(toBigOrZero(amountInLineCurrency(line)).abs())} ${line.dovizadi || data.anadovizadi}`,
    );
  if (open.restaurantData.parameters.deletesWholeLines) {
    const dish = ` (${formatQuantity(count)} X ${line.stokadi})`;
    return whole('Satır Sil', translate._('rst00031').slice(0, 51) + dish);
  }
  const proposed = quantityOfOne(count);
  return askForReturnQuantity({ name: line.stokadi, quantity: count, title: 'Satır Sil', proposed });
}

/** Returns how many of a dish stand on a person's bill. */
const quantityOnBill = (lines: readonly TableOrderLine[], { stokadi, kisino }: TableOrderLine) =>
  sumField(
    lines.filter(one => one.stokadi === stokadi && String(one.kisino) === String(kisino)),
    'miktar',
  );

interface LineMove {
  eskikalem: Row;
  aktarilanmiktar: unknown;
}

/**
 * Sends a change that takes dishes off their bill, and tells the waiter the outcome. Also warns him if the bill has
 * fewer of them left than expected: the network may have sent the change twice. `moves`: how much of which lines is
 * taken off.
 */
async function sendAndCheckQuantities(
  open: OpenTable,
  moves: readonly LineMove[],
  send: () => Promise<CallOutcome>,
): Promise<void> {
  const before = open.allLines.get();
  const dishes = moves.flatMap(({ eskikalem, aktarilanmiktar }) =>
    before
      .filter(line => sameKey(line._key, eskikalem._key))
      .map(line => ({ ...line, miktar: String(aktarilanmiktar) })),
  );
  if (!(await open.sendChange(send))) return;
  const isShort = (dish: TableOrderLine) =>
    quantityOnBill(open.allLines.get(), dish).lt(
      quantityOnBill(before, dish).minus(quantityOnBill(dishes, dish)),
    );
  const short = new Set(dishes.filter(isShort).map(dish => dish.stokadi));
  if (short.size) await showWarningDialog(`${[...short].join(', ')}: ${translate._(TOO_FEW_LEFT_TEXT)}`);
}

/**
 * Takes a line, or some of it, off the bill, after asking how much and, where the company wants it, why. Then reads the
 * table again and tells the waiter the outcome. Refuses lines that belong to another one, such as dishes of a set menu,
 * and tells him. Does nothing if he leaves a question.
 */
export async function askAndReturnLine(open: OpenTable, line: TableOrderLine): Promise<void> {
  const { restaurantData, screenParams, app } = open;
  if (belongsToAnotherLine(line)) return app.showMessage('rst00179', 'Warning');
  const quantity = await confirmReturn(open, line);
  if (quantity === undefined) return;
  const { deletesWholeLines: deletes, needsReasonForLine } = restaurantData.parameters;
  const asksWhy = line.kalemturu === 'S' && !deletes && needsReasonForLine && toBigOrZero(line.miktar).gt(0);
  const reason = asksWhy ? await pickCancelReason(restaurantData) : '';
  if (reason === undefined) return;
  const params = returnArguments(line, {
    deletes,
    quantity,
    reason,
    _key_rst_salon: screenParams.hall._key,
    ...printArguments(restaurantData),
  });
  const moves = [{ eskikalem: line, aktarilanmiktar: quantity }];
  await sendAndCheckQuantities(open, moves, () =>
    app.callServer('rst_satir_iade', { params }, CHANGE_OPTIONS),
  );
}

/**
 * Asks for another price or discount of a line and stores it; then reads the table again and tells the waiter the
 * outcome. Asks once more if the price is 0. Refuses lines whose bill was printed, and tells him. Does nothing if he
 * leaves.
 */
export async function askAndChangePrice(open: OpenTable, line: TableOrderLine): Promise<void> {
  if (isYes(line.hesapalindi)) return open.app.showMessage('rst00056', 'Warning');
  if (toBigOrZero(line.miktar).eq(0)) return;
  const wanted = await askForPrice(line, hasRestaurantRight('18'));
  if (!wanted) return;
  const { line: edited, fiyattipi } = wanted;
  if (toBigOrZero(edited.birimfiyati).eq(0) && !(await confirm('Fiyat Değiş', 'Fiyat 0 olsun mu?'))) return;
  const change = { fiyattipi, fiyat: edited.birimfiyati, indyuzde: edited.indirimorani };
  await open.sendChange(
    () => restaurantCalls(open.app).changeLinePrice(edited, change),
    `${translate._('Fiyat güncellendi: ')}${line.stokadi}`,
  );
}

/**
 * Returns the lines that a discount is for: those of the bill that is shown. If the bills of several persons are shown
 * together, only those of the first line's person, after asking the waiter. Undefined if he says no, or without lines.
 */
async function confirmLinesToDiscount(open: OpenTable): Promise<readonly TableOrderLine[] | undefined> {
  const all = open.shownLines.get();
  const own = all.filter(line => String(line.kisino) === String(all[0]!.kisino));
  if (own.length === all.length) return all.length ? all : undefined;
  const text = `Hesap seçilmedi. İndirim yalnız ${own[0]!.kisino}. hesaba uygulanacak. Devam edilsin mi?`;
  return (await confirm('İndirim', text, 'Uygula')) ? own : undefined;
}

/**
 * Asks for a discount in percent, gives it on the bill that is shown and tells the waiter the outcome. If the bills of
 * all persons are shown, asks whether only the first one gets it. Does nothing if he leaves or enters 0.
 */
export async function askAndDiscountByRate(open: OpenTable): Promise<void> {
  const lines = await confirmLinesToDiscount(open);
  if (!lines) return;
  const rate = await askForNumberOnKeypad({ title: 'İndirim %', limit: 100, decimals: 2 });
  if (toBigOrZero(rate).gt(0)) await open.sendDiscount(lines, rate!);
}

/**
 * Asks how much is to be left to pay on the bill that is shown, gives the discount that leaves it and tells the waiter
 * the outcome. If he wants to leave more than there is, gives none and tells him. If the bills of all persons are
 * shown, asks whether only the first one gets it.
 */
export async function askAndDiscountToAmount(open: OpenTable): Promise<void> {
  const lines = await confirmLinesToDiscount(open);
  if (!lines) return;
  const value = totalAmount(lines).toFixed(2);
  const rest = await askForNumberOnKeypad({
    title: 'İndirim',
    text: 'İndirimden sonra kalacak tutar',
    value,
    ...MONEY_RULES,
  });
  if (rest === undefined) return;
  const rate = discountRateToLeave(rest, lines);
  if (rate === undefined) await showWarningDialog('Kalacak tutar, satırların toplamından fazla olamaz.');
  else if (rate > 0) await open.sendDiscount(lines, rate);
}

/** Returns a translated text with the names of hall and table in place of its two "%s". */
function withTableName(text: string, { screenParams }: OpenTable): string {
  const names = [screenParams.hall.salonadi, screenParams.table.masano];
  return translate._(text).replace(/%s/g, () => names.shift() ?? '');
}

/**
 * Prints the bill that is shown, or those of all persons if none is chosen, and tells the waiter the outcome. The
 * server marks it as printed.
 */
export async function printBill(open: OpenTable): Promise<void> {
  const { order, person, app, restaurantData } = open;
  const print = () =>
    restaurantCalls(app).printBill(order._key, person.get(), printArguments(restaurantData));
  await open.sendChange(print, withTableName('rst00043', open));
}

/**
 * Cancels the printed bill that is shown, or those of all persons if none is chosen, so that its guests can order
 * again. The dishes stay. Tells the waiter the outcome.
 */
export async function cancelPrintedBill(open: OpenTable): Promise<void> {
  const { order, person, app } = open;
  const cancel = () => restaurantCalls(app).cancelPrintedBill(order._key, person.get());
  await open.sendChange(cancel, withTableName('rst00044', open));
}

/**
 * Has the kitchen called for the table's next course, and tells the waiter the outcome. Does nothing if it was called
 * for all courses.
 */
export async function callNextCourse(open: OpenTable): Promise<void> {
  const course = nextCourse(open.order, open.allLines.get());
  if (course !== undefined)
    await open.sendChange(() =>
      restaurantCalls(open.app).callCourse(open.order._key, course, printArguments(open.restaurantData)),
    );
}

/** Returns the time as the server writes it: "2026-12-31 17:30:00". */
const currentDayAndTime = () => {
  const now = currentTime();
  return `${dayOf(now)} ${formatTimeWithSeconds(now)}`;
};

const TAKEN = 'Hesabı alınmış kişiye satır taşınamaz. Önce hesabı geri alın.';
const UNREAD = 'Hedef masa okunamadı, taşınmadı. Tekrar deneyin.';

/**
 * Returns why lines can't be moved to a person's bill, as a text to show: one of the two bills was printed. Undefined
 * if they can. Only looks at what was read last.
 */
function moveRefusal(
  { allLines, order }: OpenTable,
  lines: readonly TableOrderLine[],
  person: number,
): string | undefined {
  const now = allLines.get().filter(line => lines.some(one => sameKey(one._key, line._key)));
  if (now.some(line => isYes(line.hesapalindi))) return 'rst00019';
  return isBillPrinted(order, person) ? TAKEN : undefined;
}

/**
 * Moves the picked lines to a person's bill, after reloading the table and asking how much of each line with a quantity
 * above 1. Tells the waiter the outcome. Moves nothing if he leaves a question, or if one of the bills was printed,
 * which he is told.
 */
export async function movePickedToPerson(open: OpenTable, person: number): Promise<void> {
  if (!open.pickedLines.get()?.length) return;
  // The bill may have been taken while they were being picked, or some of them back. Another tap meanwhile would ask
  // twice how many, and move them twice.
  if (!(await runUnlessBusy(open.isBusy, () => showWhileWaiting(open.reload())))) return;
  const lines = open.pickedLines.get() ?? [];
  const why = moveRefusal(open, lines, person);
  if (why) {
    open.app.showMessage(why, 'Warning');
    return open.pickedLines.set(undefined);
  }
  const moves: { eskikalem: Row; aktarilanmiktar: number }[] = [];
  for (const line of lines) {
    const all = toBigOrZero(line.miktar).toFixed();
    const count = toBigOrZero(all).gt(1)
      ? await askForNumberOnKeypad({ title: line.stokadi, text: 'Taşınacak miktar', value: all, limit: all })
      : all;
    if (count === undefined) return;
    if (!toBigOrZero(count).eq(0))
      moves.push({ eskikalem: lineToMove(line, currentDayAndTime()), aktarilanmiktar: Number(count) });
  }
  open.pickedLines.set(undefined);
  if (moves.length)
    await sendAndCheckQuantities(open, moves, () =>
      restaurantCalls(open.app).moveLinesToPerson(open.order._key, person, moves),
    );
}

/**
 * Asks which table the picked lines go to and how much of each, and moves them. Asks once more if that table has an
 * order, because its guests would pay for them. Moves nothing if its bill was printed or can't be read, which the
 * waiter is told. Tells him the outcome and reads this table again.
 */
export async function movePickedToTable(open: OpenTable): Promise<void> {
  const lines = open.pickedLines.get() ?? [];
  if (!lines.length) return;
  const target = await askForTargetTable({
    lines,
    halls: open.screenParams.halls,
    first: open.screenParams.hall,
  });
  if (!target) return;
  const { to, title, moves } = target;
  const read = await runUnlessBusy(open.isBusy, () =>
    showWhileWaiting(restaurantCalls(open.app).fetchHallOrders(to._key_rst_salon)),
  );
  const hall = read && resultOf(read);
  const order = hall?.__siparisler?.find(one => sameKey(one._key_rst_masa, to._key_rst_masa));
  // The waiter has called it off meanwhile.
  if (!open.pickedLines.get()) return;
  // Lines that come from another table stand on the first bill of their new one.
  if (!hall || isBillPrinted(order, 1)) return open.app.showMessage(hall ? TAKEN : UNREAD, 'Warning');
  const joins = translate._('O masada sipariş var: seçilenler onun hesabına yazılacak.');
  if (order && !(await confirm('Siparişleri Taşı', `${title} (${describeBill(order)})\n${joins}`, 'Taşı')))
    return;
  open.pickedLines.set(undefined);
  await sendAndCheckQuantities(open, moves, () =>
    restaurantCalls(open.app).moveLinesToTable(open.order._key, to, moves),
  );
}

/**
 * Fetches the bill that is shown, opens the screen where it is paid, and waits until that is closed. `advance`: takes
 * money in advance, and the bill stays open. `atOnce`: the first tap on a payment method pays all. Doesn't open if the
 * bill can't be fetched, which the waiter is told, or if he has gone to another screen meanwhile.
 */
export async function openPaymentScreen(
  open: OpenTable,
  how: { advance?: true; atOnce?: true } = {},
): Promise<void> {
  const { restaurantData, order, screenParams, app } = open;
  const person = open.person.get();
  const here = navigation.currentComponentId();
  const bill = await runUnlessBusy(open.isBusy, async () => {
    if (!(await ensurePart(restaurantData, 'payment'))) return undefined;
    await userPayments().waitForOtherPayments({ order, person, ...how });
    return showWhileWaiting(fetchTableBill(app, order._key, person));
  });
  if (!bill || !('due' in bill) || navigation.currentComponentId() !== here) return;
  const isPaid = await navigation.openScreen<boolean>('Rst1000Tahsilat', {
    restaurantData,
    hall: screenParams.hall,
    title: `${screenParams.title} ${translate._(how.advance ? 'Ön Ödeme' : how.atOnce ? 'Direkt Tahsilat' : 'Tahsilat')}`,
    order,
    table: screenParams.table,
    person,
    about: person ? [`${translate._('Hesap')} ${person}`] : undefined,
    lines: bill.lines,
    prepaid: bill.prepaid,
    ...how,
  } satisfies PaymentParams & { title: string });
  // What was just paid doesn't stand there any more, however long it takes to read the table again.
  if (isPaid) open.stage.set('loading');
}

/**
 * Opens the menu, to add dishes to the table, and doesn't wait. `closes`: id of the screen that closes together with
 * the menu, once the dishes are sent.
 */
export const openOrderScreen = ({ restaurantData, screenParams, table }: OpenTable, closes: string): void =>
  navigation.push('Rst1000MasaDetay', {
    restaurantData,
    hall: screenParams.hall,
    table: table.get(),
    title: screenParams.title,
    kind: 'table',
    closes,
  });
