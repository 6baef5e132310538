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
import { billOf, isTaken } from '@/restaurant/board/boardTables';
import type { CollectionOpening } from '@/restaurant/payment/billPayment';
import { tills } from '@/restaurant/payment/paymentStore';
import { money, pieceOf, quantityText, sumOf } from '@/restaurant/shared/amounts';
import { askReason } from '@/restaurant/shared/pickCancelReason';
import { commands, PATIENCE, TOO_FEW } from '@/restaurant/shared/restaurantCalls';
import { may, needs, prints } from '@/restaurant/shared/restaurantData';
import { alone } from '@/restaurant/shared/runUnlessBusy';
import type { Row } from '@/restaurant/shared/types';
import { askUser, showWarningDialog } from '@/ui/dialogs/dialogs';
import { askForNumberOnKeypad } from '@/ui/dialogs/numberKeypad';
import { MONEY_RULES } from '@/ui/fields/numberTyping';
import { askPrice } from './askForPrice';
import { askTarget } from './askForTargetTable';
import { forMove, isBound, nextCourse, ownAmount, rateThatLeaves, returnOf } from './lineChanges';
import type { OpenTable } from './openTable';

const agree = async (title: string, text: string, yes = 'Tamam') =>
  (await askUser({ type: 'Warning', title, text, choices: [yes, 'Vazgeç'] })) === yes;

/** How many of a dish come back; undefined when none do. What isn't a dish goes as a whole. */
async function returned(open: OpenTable, line: TableOrderLine): Promise<string | undefined> {
  const count = toBigOrZero(line.miktar);
  const dish = ` (${quantityText(count)} X ${line.stokadi})`;
  const all = count.abs().toFixed();
  const whole = async (title: string, text: string) => ((await agree(title, text)) ? all : undefined);
  const typed = () =>
    askForNumberOnKeypad({ title: line.stokadi, text: 'rst00032', limit: all, value: pieceOf(count) });

  if (line.kalemturu === 'İ') {
    const rate = money(line.indirimorani);
    return whole(
      'İndirim İptal',
      `Yapılan genel indirimi (%${rate}) iptal etmek istediğinizden emin misiniz?`,
    );
  }
  if (line.kalemturu === 'K')
    return whole('Küver İptal', translate._('rst00277').replace('(%s)', money(line.tutari)));
  // The guest gets it back.
  if (line.kalemturu === 'O')
    return whole(
      'Ön Ödeme İptal',
      `${translate._('rst00213')}\n${money(toBigOrZero(ownAmount(line)).abs())} ${line.dovizadi || data.anadovizadi}`,
    );
  if (open.house.par.deletesLines) return whole('Satır Sil', translate._('rst00031').slice(0, 51) + dish);
  if (!count.abs().eq(1)) return typed();
  const text = translate._(count.gt(0) ? 'rst00033' : 'rst00034').slice(0, 59) + dish;
  const choices = ['Tamam', 'Miktar Gir', 'Vazgeç'] as const;
  const answer = await askUser({ type: 'WarningMulti', title: 'Satır Sil', text, choices });
  if (answer === 'Miktar Gir') return typed();
  return answer === 'Tamam' ? '1' : undefined;
}

/** How many of a dish stand on a person's bill. */
const countOf = (lines: readonly TableOrderLine[], { stokadi, kisino }: TableOrderLine) =>
  sumField(
    lines.filter(one => one.stokadi === stokadi && String(one.kisino) === String(kisino)),
    'miktar',
  );

interface Move {
  eskikalem: Row;
  aktarilanmiktar: unknown;
}

/** Takes dishes off their bill. When more are gone than were meant to, the waiter is told. */
async function takeOff(
  open: OpenTable,
  moves: readonly Move[],
  send: () => Promise<CallOutcome>,
): Promise<void> {
  const before = open.all.get();
  const dishes = moves.flatMap(({ eskikalem, aktarilanmiktar }) =>
    before
      .filter(line => sameKey(line._key, eskikalem._key))
      .map(line => ({ ...line, miktar: String(aktarilanmiktar) })),
  );
  if (!(await open.change(send))) return;
  const isShort = (dish: TableOrderLine) =>
    countOf(open.all.get(), dish).lt(countOf(before, dish).minus(countOf(dishes, dish)));
  const short = new Set(dishes.filter(isShort).map(dish => dish.stokadi));
  if (short.size) await showWarningDialog(`${[...short].join(', ')}: ${translate._(TOO_FEW)}`);
}

export async function returnLine(open: OpenTable, line: TableOrderLine): Promise<void> {
  const { house, opening, app } = open;
  if (isBound(line)) return app.showMessage('rst00179', 'Warning');
  const quantity = await returned(open, line);
  if (quantity === undefined) return;
  const { deletesLines: deletes, reasonForLine } = house.par;
  const asksWhy = line.kalemturu === 'S' && !deletes && reasonForLine && toBigOrZero(line.miktar).gt(0);
  const reason = asksWhy ? await askReason(house) : '';
  if (reason === undefined) return;
  const params = returnOf(line, {
    deletes,
    quantity,
    reason,
    _key_rst_salon: opening.hall._key,
    ...prints(house),
  });
  const moves = [{ eskikalem: line, aktarilanmiktar: quantity }];
  await takeOff(open, moves, () => app.callServer('rst_satir_iade', { params }, PATIENCE));
}

export async function changePrice(open: OpenTable, line: TableOrderLine): Promise<void> {
  if (isYes(line.hesapalindi)) return open.app.showMessage('rst00056', 'Warning');
  if (toBigOrZero(line.miktar).eq(0)) return;
  const wanted = await askPrice(line, may('18'));
  if (!wanted) return;
  const { line: edited, fiyattipi } = wanted;
  if (toBigOrZero(edited.birimfiyati).eq(0) && !(await agree('Fiyat Değiş', 'Fiyat 0 olsun mu?'))) return;
  const change = { fiyattipi, fiyat: edited.birimfiyati, indyuzde: edited.indirimorani };
  await open.change(
    () => commands(open.app).price(edited, change),
    `${translate._('Fiyat güncellendi: ')}${line.stokadi}`,
  );
}

/**
 * The lines that a discount is for. Without a chosen person it is written on the first line's bill: the waiter is
 * told so before. Undefined: he doesn't want that.
 */
async function discounted(open: OpenTable): Promise<readonly TableOrderLine[] | undefined> {
  const all = open.lines.get();
  const own = all.filter(line => String(line.kisino) === String(all[0]!.kisino));
  if (own.length === all.length) return all.length ? all : undefined;
  const text = `Hesap seçilmedi. İndirim yalnız ${own[0]!.kisino}. hesaba uygulanacak. Devam edilsin mi?`;
  return (await agree('İndirim', text, 'Uygula')) ? own : undefined;
}

export async function discountByRate(open: OpenTable): Promise<void> {
  const lines = await discounted(open);
  if (!lines) return;
  const rate = await askForNumberOnKeypad({ title: 'İndirim %', limit: 100, decimals: 2 });
  if (toBigOrZero(rate).gt(0)) await open.discount(lines, rate!);
}

export async function discountToAmount(open: OpenTable): Promise<void> {
  const lines = await discounted(open);
  if (!lines) return;
  const value = sumOf(lines).toFixed(2);
  const rest = await askForNumberOnKeypad({
    title: 'İndirim',
    text: 'İndirimden sonra kalacak tutar',
    value,
    ...MONEY_RULES,
  });
  if (rest === undefined) return;
  const rate = rateThatLeaves(rest, lines);
  if (rate === undefined) await showWarningDialog('Kalacak tutar, satırların toplamından fazla olamaz.');
  else if (rate > 0) await open.discount(lines, rate);
}

export async function bill(open: OpenTable, isTaken: boolean): Promise<void> {
  const { opening, order, person, app } = open;
  const names = [opening.hall.salonadi, opening.table.masano];
  const said = translate._(isTaken ? 'rst00043' : 'rst00044').replace(/%s/g, () => names.shift() ?? '');
  const { takeBill, cancelBill } = commands(app);
  await open.change(
    () =>
      isTaken ? takeBill(order._key, person.get(), prints(open.house)) : cancelBill(order._key, person.get()),
    said,
  );
}

export async function callCourse(open: OpenTable): Promise<void> {
  const course = nextCourse(open.order, open.all.get());
  if (course !== undefined)
    await open.change(() => commands(open.app).callCourse(open.order._key, course, prints(open.house)));
}

const nowText = () => {
  const now = currentTime();
  return `${dayOf(now)} ${formatTimeWithSeconds(now)}`;
};

const TAKEN = 'Hesabı alınmış kişiye satır taşınamaz. Önce hesabı geri alın.';
const UNREAD = 'Hedef masa okunamadı, taşınmadı. Tekrar deneyin.';

/** Why lines can't be moved to a person's bill: one that was printed for a guest stays as he has read it. */
function refusal(
  { all, order }: OpenTable,
  lines: readonly TableOrderLine[],
  person: number,
): string | undefined {
  const now = all.get().filter(line => lines.some(one => sameKey(one._key, line._key)));
  if (now.some(line => isYes(line.hesapalindi))) return 'rst00019';
  return isTaken(order, person) ? TAKEN : undefined;
}

/** The picked lines come on this person's bill; of several dishes in one line some can stay. */
export async function moveToPerson(open: OpenTable, person: number): Promise<void> {
  if (!open.picked.get()?.length) return;
  // The bill may have been taken while they were being picked, or some of them back. Another tap meanwhile would ask
  // twice how many, and move them twice.
  if (!(await alone(open.isBusy, () => showWhileWaiting(open.load())))) return;
  const lines = open.picked.get() ?? [];
  const why = refusal(open, lines, person);
  if (why) {
    open.app.showMessage(why, 'Warning');
    return open.picked.set(undefined);
  }
  const moves: { eskikalem: Row; aktarilanmiktar: number }[] = [];
  for (const line of lines) {
    const all = toBigOrZero(line.miktar).toFixed();
    const count = toBigOrZero(all).gt(1)
      ? await askForNumberOnKeypad({ title: line.stokadi, text: 'Taşınacak miktar', value: all, limit: all })
      : all;
    if (count === undefined) return;
    if (!toBigOrZero(count).eq(0))
      moves.push({ eskikalem: forMove(line, nowText()), aktarilanmiktar: Number(count) });
  }
  open.picked.set(undefined);
  if (moves.length)
    await takeOff(open, moves, () => commands(open.app).linesToPerson(open.order._key, person, moves));
}

export async function moveToTable(open: OpenTable): Promise<void> {
  const lines = open.picked.get() ?? [];
  if (!lines.length) return;
  const target = await askTarget({ lines, halls: open.opening.halls, first: open.opening.hall });
  if (!target) return;
  const { to, title, moves } = target;
  const read = await alone(open.isBusy, () => showWhileWaiting(commands(open.app).hall(to._key_rst_salon)));
  const hall = read && resultOf(read);
  const order = hall?.__siparisler?.find(one => sameKey(one._key_rst_masa, to._key_rst_masa));
  // The waiter has called it off meanwhile.
  if (!open.picked.get()) return;
  // Lines that come from another table stand on the first bill of their new one.
  if (!hall || isTaken(order, 1)) return open.app.showMessage(hall ? TAKEN : UNREAD, 'Warning');
  // Others may have sat down there since: they would pay for these dishes.
  const joins = translate._('O masada sipariş var: seçilenler onun hesabına yazılacak.');
  if (order && !(await agree('Siparişleri Taşı', `${title} (${billOf(order)})\n${joins}`, 'Taşı'))) return;
  open.picked.set(undefined);
  await takeOff(open, moves, () => commands(open.app).linesToTable(open.order._key, to, moves));
}

/** `advance`: money for later, without closing anything. `atOnce`: the first tap pays all. */
export async function collect(open: OpenTable, how: { advance?: true; atOnce?: true } = {}): Promise<void> {
  const { house, order, opening, app } = open;
  const person = open.person.get();
  const here = navigation.currentComponentId();
  const outcome = await alone(open.isBusy, async () => {
    if (!(await needs(house, 'till'))) return undefined;
    await tills().othersPaid({ order, person, ...how });
    return showWhileWaiting(commands(app).amounts(order._key));
  });
  if (outcome?.state !== 'done' || navigation.currentComponentId() !== here) return;
  const { __kalemler = [], __onodemekalemler = [] } = outcome.reply.result ?? {};
  const own = (lines: TableOrderLine[]) => lines.filter(line => !person || Number(line.kisino) === person);
  const isPaid = await navigation.openScreen<boolean>('Rst1000Tahsilat', {
    house,
    hall: opening.hall,
    title: `${opening.title} ${translate._(how.advance ? 'Ön Ödeme' : how.atOnce ? 'Direkt Tahsilat' : 'Tahsilat')}`,
    order,
    table: opening.table,
    person,
    about: person ? [`${translate._('Hesap')} ${person}`] : undefined,
    lines: own(__kalemler),
    prepaid: own(__onodemekalemler),
    ...how,
  } satisfies CollectionOpening & { title: string });
  // What was just paid doesn't stand there any more, however long it takes to read the table again.
  if (isPaid) open.stage.set('loading');
}

export const addDishes = ({ house, opening, table }: OpenTable, closes: string): void =>
  navigation.push('Rst1000MasaDetay', {
    house,
    hall: opening.hall,
    table: table.get(),
    title: opening.title,
    kind: 'table',
    closes,
  });
