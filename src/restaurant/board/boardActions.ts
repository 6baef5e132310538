import { showWhileWaiting } from '@/core/infoPanel';
import { keyText, sameKey } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import { large, warning } from '@/framework/question/confirmationRules';
import { confirmWithLines } from '@/framework/question/saveConfirmation';
import type { OrderPlace } from '@/restaurant/order/orderEntry';
import { userOrders } from '@/restaurant/order/orderStore';
import { formatWithSymbol } from '@/restaurant/shared/amounts';
import { pickCancelReason } from '@/restaurant/shared/pickCancelReason';
import { pickPrinter } from '@/restaurant/shared/pickPrinter';
import {
  defaultHall,
  hasRestaurantRight,
  type RestaurantData,
  savePrinter,
} from '@/restaurant/shared/restaurantData';
import { runUnlessBusy } from '@/restaurant/shared/runUnlessBusy';
import type { Hall, Table, TableInfo } from '@/restaurant/shared/types';
import { pickOption, showWarningDialog } from '@/ui/dialogs/dialogs';
import type { Option } from '@/ui/fields/options';
import type { IconName } from '@/utils/images/icons';
import { askAndChargeCover } from './askAndChargeCover';
import { askForTable } from './askForTable';
import type { Board } from './board';
import { advanceAmount, automaticCover, billsOfPersons, describeBill } from './boardTables';
import { hallIndexOfMatch, matchesSearch } from './tableSearch';

/** Returns a title such as "Bahçe - Masa: 5". */
export const tableTitle = (hall: Hall, table: Table): string =>
  `${hall.salonadi} - ${translate._('Masa')}: ${table.masano}`;
/** Returns the hall that a table stands in. */
const hallOfTable = (board: Board, table: Table): Hall =>
  board.halls.get().find(hall => sameKey(hall._key, table._key_rst_salon)) ?? board.shownHall;

/** Returns the line that names a table in a question, with what it has to pay. */
const confirmationLineOf = (board: Board, table: Table) =>
  large(`${tableTitle(hallOfTable(board, table), table)} (${formatWithSymbol(table.order!.siparistutari)})`);

const EMPTY_INFO: TableInfo = {
  _key_scf_carikart: 0,
  _key_ote_poskarti: 0,
  _key_rst_odenmez: 0,
  masanotu: '',
  kisisayisi: 1,
};

/**
 * Opens the screen where an order is taken, and doesn't wait for it. If the company wants to know first whom the order
 * is charged to, opens the screen for that, which leads on to the order; not for accounts that nobody pays for, nor if
 * dishes are waiting at this place.
 */
function openOrderScreen(place: OrderPlace & { title: string }): void {
  const { restaurantData, kind } = place;
  if (restaurantData.parameters.asksForInfoFirst && kind !== 'unpayable' && !userOrders().hasDishes(place))
    navigation.push('Rst1000MasaBilgi', { restaurantData, title: 'Masa Bilgisi', info: EMPTY_INFO, place });
  else navigation.push('Rst1000MasaDetay', place);
}

/**
 * Opens the order of a table, or the screen for a new one if the table has none on the board. Reads nothing before, and
 * doesn't wait until the screen is closed.
 */
function openTableScreen(board: Board, table: Table): void {
  const { restaurantData } = board;
  const hall = hallOfTable(board, table);
  const title = tableTitle(hall, table);
  const moved = board.runningMoves.get(keyText(table._key));
  if (table.order)
    navigation.push('Rst1000MasaIslem', {
      restaurantData,
      hall,
      table,
      title,
      halls: board.halls.get(),
      moved,
    });
  else openOrderScreen({ restaurantData, hall, table, title, kind: 'table', cover: automaticCover(hall) });
}

/**
 * Asks the waiter whether to move the order of `board.tableToMove` to this table, and moves it. Reads the table before:
 * if it has an order, the question warns him that the two bills become one. After a no, or if the table can't be read,
 * which he is told, he can tap another one. A tap on the order's own table ends the moving.
 */
export async function confirmAndMoveTable(board: Board, target: Table): Promise<void> {
  const from = board.tableToMove.get()!;
  if (sameKey(from._key, target._key)) return board.tableToMove.set(undefined);
  // Somebody may have sat down there since the board was read.
  const to = await showWhileWaiting(board.fetchTable(target));
  // The waiter has called it off meanwhile.
  if (board.tableToMove.get() !== from) return;
  if (!to) return board.app.showMessage('Hedef masa okunamadı, taşınmadı. Tekrar deneyin.', 'Warning');
  const names = [from.salonadi, from.masano, to.salonadi, to.masano];
  const text = translate
    ._('rst00017')
    .replace(/<\/?b>/g, '')
    .replace(/%s/g, () => names.shift() ?? '');
  const isBilled = billsOfPersons(to.order).some(({ isPrinted }) => isPrinted);
  const isUnsent = board.orders.pendingTables.get()[keyText(from._key)] === 'unsent';
  const facts = [
    confirmationLineOf(board, from),
    // Nobody can take two orders apart again.
    to.order &&
      warning(`${translate._('O masada sipariş var: hesaplar birleşir.')} (${describeBill(to.order)})`),
    isBilled && warning('Hesabı alınmış: taşınanlar o hesapta yok.'),
    isUnsent && warning('Gönderilmemiş sipariş eski masada kalır.'),
  ];
  if (await confirmWithLines(board.app, ['Masa Taşı', text], facts)) await board.moveTableTo(to);
}

/**
 * Opens a tapped table: its order, or the screen for a new one. While the waiter is moving an order, asks him instead
 * whether to move it to this table. Doesn't wait. Reads the table before if the board may not show yet what was just
 * ordered from here.
 */
export function onTablePressed(board: Board, table: Table): void {
  if (board.tableToMove.get())
    return void runUnlessBusy(board.isBusy, () => confirmAndMoveTable(board, table));
  board.search.set(undefined);
  // On a slow line the guests ask for the bill before the board shows what they have ordered.
  if (!table.order && board.orders.justServedTables.has(keyText(table._key)))
    return void runUnlessBusy(board.isBusy, async () => {
      const now = await showWhileWaiting(board.fetchTable(table));
      if (now) board.orders.justServedTables.delete(keyText(table._key));
      openTableScreen(board, now ?? table);
    });
  openTableScreen(board, table);
}

/**
 * Reads a table and cancels its order, after asking the waiter and, where the company wants it, for the reason. The
 * question names money that was paid in advance. Asks again if the bill has changed meanwhile. Tells him the outcome
 * and reads the board again; does nothing if he leaves a question. `reason`: the one that he has given already.
 */
export async function confirmAndCancelTable(board: Board, seen: Table, reason?: string): Promise<void> {
  const [table] = await board.fetchUnchangedTables(seen);
  if (!table) return;
  // Nobody looks at a cancelled bill any more, so what its guests have paid in advance would be forgotten.
  const paid = advanceAmount(table.order!);
  const facts = [
    confirmationLineOf(board, table),
    toBigOrZero(paid).gt(0) && warning(`${translate._('Ön ödeme alınmış:')} ${formatWithSymbol(paid)}`),
  ];
  const title = reason === undefined ? 'Masa İptal' : 'Bu Arada Değişmiş';
  if (!(await confirmWithLines(board.app, [title, 'İptal edilsin mi?'], facts))) return;
  const why =
    reason ??
    (board.restaurantData.parameters.needsReasonForTable ? await pickCancelReason(board.restaurantData) : '');
  if (why !== undefined && !(await board.cancelTable(table, why)))
    await confirmAndCancelTable(board, table, why);
}

/** Opens the screen with whom a table is charged to. The table must have an order. */
export const openInfoScreen = (restaurantData: RestaurantData, table: Table): void =>
  navigation.push('Rst1000MasaBilgi', { restaurantData, title: 'Masa Bilgisi', info: table.order, table });

/**
 * Lets the waiter choose what to do with a table that he has held down, and starts it: change whom it is charged to,
 * move or cancel its order, add a cover. Offers only what he has a right to. Shows nothing for a free table, without
 * any of these rights, or while an order is being moved.
 */
export async function showTableMenu(board: Board, table: Table): Promise<void> {
  if (board.tableToMove.get()) return;
  const steps: [key: string, text: string, right: string, run: () => unknown][] = [
    ['masabilgi', 'Masa Bilgi', '19', () => openInfoScreen(board.restaurantData, table)],
    ['masatasi', 'Masa Taşı', '02', () => board.tableToMove.set(table)],
    ['masaiptal', 'Masa İptal', '03', () => confirmAndCancelTable(board, table)],
    ['kuver', 'Küver', '22', () => askAndChargeCover(board, table)],
  ];
  const offered = steps.filter(([, , right]) => hasRestaurantRight(right));
  // Each of these steps needs an order.
  if (!table.order || !offered.length) return;
  const key = await pickOption({
    title: 'MASA İŞLEMLERİ',
    options: offered.map(([name, text]): Option<string> => [name, text]),
  });
  await offered.find(([name]) => name === key)?.[3]();
}

/** Asks where orders are printed, and stores it on the device. */
async function askAndSavePrinter({ restaurantData }: Board): Promise<void> {
  const printer = await pickPrinter(restaurantData.printer.get());
  if (printer) await savePrinter(restaurantData, printer);
}

/**
 * Asks which table to look for, by its number or its order's account, and reads all halls again. Opens the table if it
 * is free. Otherwise shows its hall, with the matching tables marked. Tells the waiter if there is none; does nothing
 * if he leaves, or has opened another screen meanwhile.
 */
export async function askAndShowTable(board: Board): Promise<void> {
  const wanted = await askForTable(board.halls.get(), board.shownHall);
  if (!wanted) return;
  const here = navigation.currentComponentId();
  // A colleague may have seated the guests, in a hall that wasn't read here for a while.
  await board.refreshAll();
  if (navigation.currentComponentId() !== here) return;
  const place = hallIndexOfMatch(wanted, board.halls.get());
  if (place < 0) {
    await showWarningDialog('rst00299');
    return;
  }
  board.hallIndex.set(place);
  if (!board.shownHall.hasLoadedOrders) return;
  const table = board.shownHall.__masalar.find(one => matchesSearch(wanted, one))!;
  if (table.order) board.search.set(wanted);
  else openTableScreen(board, table);
}

/** Opens the screen for a sale without a table: over the counter, or for an account that nobody pays for. */
function openSaleScreen(board: Board, kind: 'counter' | 'unpayable'): void {
  const hall = kind === 'counter' ? defaultHall(board.halls.get())! : board.shownHall;
  const title = kind === 'counter' ? 'Self Servis' : 'Ödenmez Fişi';
  openOrderScreen({ restaurantData: board.restaurantData, hall, kind, title });
}

/**
 * Returns the entries of the board's round button: sale over the counter, order that nobody pays for, change of waiter,
 * printer, refresh. Without a right the first two and the printer are left out. `printer`: name of the picked one,
 * shown in its entry.
 */
export function boardActions(board: Board, printer = '') {
  const entries: [key: string, value: string, icon: IconName, onPress: () => unknown, right?: string][] = [
    ['selfservis', 'Self Servis', 'walk', () => openSaleScreen(board, 'counter'), '11'],
    ['odenmezfisi', 'Ödenmez Fişi', 'receipt', () => openSaleScreen(board, 'unpayable'), '14'],
    ['garsondegistir', 'rst00065', 'people', () => board.asksForWaiterCode.set(true)],
    [
      'bagliistemci',
      translate._('Yazıcı İstemcisi') + (printer && ` ( ${printer} )`),
      'print',
      () => void askAndSavePrinter(board),
      '30',
    ],
    ['yenile', 'Yenile', 'sync', () => void board.refresh()],
  ];
  return entries
    .filter(([, , , , right]) => !right || hasRestaurantRight(right))
    .map(([key, value, icon, onPress]) => ({ key, value, icon, onPress }));
}
