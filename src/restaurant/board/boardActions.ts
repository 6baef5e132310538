import { showWhileWaiting } from '@/core/infoPanel';
import { keyText, sameKey } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import { large, warning } from '@/framework/question/confirmationRules';
import { confirmWithLines } from '@/framework/question/saveConfirmation';
import type { OrderOpening } from '@/restaurant/order/orderEntry';
import { orders } from '@/restaurant/order/orderStore';
import { withSign } from '@/restaurant/shared/amounts';
import { askReason } from '@/restaurant/shared/pickCancelReason';
import { askPrinter } from '@/restaurant/shared/pickPrinter';
import { choosePrinter, type House, may, ownHall } from '@/restaurant/shared/restaurantData';
import { alone } from '@/restaurant/shared/runUnlessBusy';
import type { Hall, Table, TableInfo } from '@/restaurant/shared/types';
import { pickOption, showWarningDialog } from '@/ui/dialogs/dialogs';
import type { Option } from '@/ui/fields/options';
import { askCover } from './askAndChargeCover';
import { askTable } from './askForTable';
import type { Board } from './board';
import { billMarks, billOf, coverOf, paidInAdvance } from './boardTables';
import { fits, placeOf } from './tableSearch';

export const titleOf = (hall: Hall, table: Table): string =>
  `${hall.salonadi} - ${translate._('Masa')}: ${table.masano}`;
const hallOf = (board: Board, table: Table): Hall =>
  board.halls.get().find(hall => sameKey(hall._key, table._key_rst_salon)) ?? board.hall;

const whose = (board: Board, table: Table) =>
  large(`${titleOf(hallOf(board, table), table)} (${withSign(table.order!.siparistutari)})`);

const nobody: TableInfo = {
  _key_scf_carikart: 0,
  _key_ote_poskarti: 0,
  _key_rst_odenmez: 0,
  masanotu: '',
  kisisayisi: 1,
};

/** Some houses ask first whom the order is charged to. */
function takeOrder(opening: OrderOpening & { title: string }): void {
  const { house, kind } = opening;
  if (house.par.infoFirst && kind !== 'unpayable' && !orders().has(opening))
    navigation.push('Rst1000MasaBilgi', { house, title: 'Masa Bilgisi', info: nobody, opening });
  else navigation.push('Rst1000MasaDetay', opening);
}

/** A taken table shows its order; a free one takes one. */
function openTable(board: Board, table: Table): void {
  const { house } = board;
  const hall = hallOf(board, table);
  const title = titleOf(hall, table);
  const moved = board.moved.get(keyText(table._key));
  if (table.order)
    navigation.push('Rst1000MasaIslem', { house, hall, table, title, halls: board.halls.get(), moved });
  else takeOrder({ house, hall, table, title, kind: 'table', cover: coverOf(hall) });
}

export async function move(board: Board, target: Table): Promise<void> {
  const from = board.moving.get()!;
  if (sameKey(from._key, target._key)) return board.moving.set(undefined);
  // Somebody may have sat down there since the board was read.
  const to = await showWhileWaiting(board.now(target));
  // The waiter has called it off meanwhile.
  if (board.moving.get() !== from) return;
  if (!to) return board.app.showMessage('Hedef masa okunamadı, taşınmadı. Tekrar deneyin.', 'Warning');
  const names = [from.salonadi, from.masano, to.salonadi, to.masano];
  const text = translate
    ._('rst00017')
    .replace(/<\/?b>/g, '')
    .replace(/%s/g, () => names.shift() ?? '');
  const isBilled = billMarks(to.order).some(({ taken }) => taken);
  const isUnsent = board.orders.waiting.get()[keyText(from._key)] === 'unsent';
  const facts = [
    whose(board, from),
    // Nobody can take two orders apart again.
    to.order && warning(`${translate._('O masada sipariş var: hesaplar birleşir.')} (${billOf(to.order)})`),
    isBilled && warning('Hesabı alınmış: taşınanlar o hesapta yok.'),
    isUnsent && warning('Gönderilmemiş sipariş eski masada kalır.'),
  ];
  if (await confirmWithLines(board.app, ['Masa Taşı', text], facts)) await board.move(to);
}

export function pressTable(board: Board, table: Table): void {
  if (board.moving.get()) return void alone(board.isBusy, () => move(board, table));
  board.wanted.set(undefined);
  // On a slow line the guests ask for the bill before the board shows what they have ordered.
  if (!table.order && board.orders.served.has(keyText(table._key)))
    return void alone(board.isBusy, async () => {
      const now = await showWhileWaiting(board.now(table));
      if (now) board.orders.served.delete(keyText(table._key));
      openTable(board, now ?? table);
    });
  openTable(board, table);
}

/** `reason`: given already, for the bill as it was before. */
export async function cancel(board: Board, seen: Table, reason?: string): Promise<void> {
  const [table] = await board.still(seen);
  if (!table) return;
  // Nobody looks at a cancelled bill any more: what its guests have paid would just stay in the till.
  const paid = paidInAdvance(table.order!);
  const facts = [
    whose(board, table),
    toBigOrZero(paid).gt(0) && warning(`${translate._('Ön ödeme alınmış:')} ${withSign(paid)}`),
  ];
  const title = reason === undefined ? 'Masa İptal' : 'Bu Arada Değişmiş';
  if (!(await confirmWithLines(board.app, [title, 'İptal edilsin mi?'], facts))) return;
  const why = reason ?? (board.house.par.reasonForTable ? await askReason(board.house) : '');
  if (why !== undefined && !(await board.cancel(table, why))) await cancel(board, table, why);
}

export const showInfo = (house: House, table: Table): void =>
  navigation.push('Rst1000MasaBilgi', { house, title: 'Masa Bilgisi', info: table.order, table });

/** What can be done with a table that is held down. */
export async function showTableMenu(board: Board, table: Table): Promise<void> {
  if (board.moving.get()) return;
  const steps: [key: string, text: string, right: string, run: () => unknown][] = [
    ['masabilgi', 'Masa Bilgi', '19', () => showInfo(board.house, table)],
    ['masatasi', 'Masa Taşı', '02', () => board.moving.set(table)],
    ['masaiptal', 'Masa İptal', '03', () => cancel(board, table)],
    ['kuver', 'Küver', '22', () => askCover(board, table)],
  ];
  const offered = steps.filter(([, , right]) => may(right));
  // Each of these steps needs an order.
  if (!table.order || !offered.length) return;
  const key = await pickOption({
    title: 'MASA İŞLEMLERİ',
    options: offered.map(([name, text]): Option<string> => [name, text]),
  });
  await offered.find(([name]) => name === key)?.[3]();
}

async function changePrinter({ house }: Board): Promise<void> {
  const printer = await askPrinter(house.printer.get());
  if (printer) await choosePrinter(house, printer);
}

/** Looks for a table: a free one is opened, taken ones are marked on the board. */
export async function searchTable(board: Board): Promise<void> {
  const wanted = await askTable(board.halls.get(), board.hall);
  if (!wanted) return;
  const here = navigation.currentComponentId();
  // A colleague may have seated the guests, in a hall that wasn't read here for a while.
  await board.refreshAll();
  // A waiter who has opened another screen meanwhile isn't taken to this table.
  if (navigation.currentComponentId() !== here) return;
  const place = placeOf(wanted, board.halls.get());
  if (place < 0) {
    await showWarningDialog('rst00299');
    return;
  }
  board.place.set(place);
  if (!board.hall.isRead) return;
  const table = board.hall.__masalar.find(one => fits(wanted, one))!;
  if (table.order) board.wanted.set(wanted);
  else openTable(board, table);
}

/** A sale without a table: over the counter, or for an account that nobody pays. */
function sell(board: Board, kind: 'counter' | 'unpayable'): void {
  const hall = kind === 'counter' ? ownHall(board.halls.get())! : board.hall;
  const title = kind === 'counter' ? 'Self Servis' : 'Ödenmez Fişi';
  takeOrder({ house: board.house, hall, kind, title });
}

/** What the board's round button offers. */
export function boardActions(board: Board, printer = '') {
  const entries: [key: string, value: string, icon: string, onPress: () => unknown, right?: string][] = [
    ['selfservis', 'Self Servis', 'walk', () => sell(board, 'counter'), '11'],
    ['odenmezfisi', 'Ödenmez Fişi', 'receipt', () => sell(board, 'unpayable'), '14'],
    ['garsondegistir', 'rst00065', 'people', () => board.isGateShown.set(true)],
    [
      'bagliistemci',
      translate._('Yazıcı İstemcisi') + (printer && ` ( ${printer} )`),
      'print',
      () => void changePrinter(board),
      '30',
    ],
    ['yenile', 'Yenile', 'sync', () => void board.refresh()],
  ];
  return entries
    .filter(([, , , , right]) => !right || may(right))
    .map(([key, value, icon, onPress]) => ({ key, value, icon, onPress }));
}
