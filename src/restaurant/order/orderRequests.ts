import { data, isStoredByUser } from '@/core/data';
import { hasKey, type Key, keyNumber, keyOf, keyText, sameKey } from '@/core/keys';
import type { RestaurantOrder, RestaurantOrderRow, TableOrderLine } from '@/core/records/restaurant';
import { translate } from '@/core/translate';
import { type CallOptions, type CallOutcome, resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import {
  failedSearch,
  fetchRowsStoredBetween,
  fetchServerTimes,
  withTimeSearchCheck,
} from '@/framework/sending/findSentRecord';
import type { PendingRequest, SearchResult } from '@/framework/sending/sendOnce';
import { fetchAllUnpaidLines, fetchTableLines } from '@/restaurant/openTable/unpaidLines';
import { CHANGE_OPTIONS, restaurantCalls } from '@/restaurant/shared/restaurantCalls';
import { printArguments } from '@/restaurant/shared/restaurantData';
import type { Table } from '@/restaurant/shared/types';
import { findSentSale, ORDER_METHODS, type PickOwnSales } from './findSentSale';
import type { Choices, OrderPlace, WholeOrderChoices } from './orderEntry';
import { findSentLines, lineArguments, type OrderLine, type StoredLine } from './orderLine';

/** An order that was sent, as the device stores it. Its field names stay. */
export interface SentOrder extends PendingRequest {
  lines: readonly OrderLine[];
  /** Keys of the lines that the table had before, or of other guests' sales: none of them is this order's. */
  known: readonly Key[];
  /** Key of the table's open order at that time, "" for none. */
  order: Key;
  /** When that was read, in milliseconds. Its lines can also be in an order that was opened on the table since then. */
  knownAt?: number;
}

/**
 * Which stored line belongs to which order that was sent, for each phone. A line that is known to be of one order
 * isn't taken for another's, even if it was moved to another table.
 */
const sentLinesByKey = new WeakMap<AppServices, Map<string, SentOrder['lines']>>();

/**
 * Looks for a sent order among stored lines and returns what `findSentLines` does, but leaves out lines that are known
 * to be another order's.
 */
function findArrived(
  app: AppServices,
  order: SentOrder,
  there: readonly StoredLine[],
  isJoined = false,
): SearchResult {
  const own = sentLinesByKey.get(app) ?? new Map<string, SentOrder['lines']>();
  sentLinesByKey.set(app, own);
  const free = there.filter(line => (own.get(keyText(line._key)) ?? order.lines) === order.lines);
  const traces = findSentLines(order, free, isJoined);
  for (const key of traces.matches.flatMap(one => one.lines as Key[])) own.set(keyText(key), order.lines);
  return traces;
}

/**
 * Keys of the orders that were begun here and answered, for each phone. One that a dish was only added to isn't among
 * them: it can be the one that is looked for.
 */
const answeredOrders = new WeakMap<AppServices, unknown[]>();
/**
 * Returns whether this app has opened the order, and the server has answered: then it isn't one that is still being
 * looked for.
 */
const isAnsweredOrder = (app: AppServices, order: Key | undefined): boolean =>
  !!answeredOrders.get(app)?.some(key => sameKey(key, order));

const TWO_COVERS = 'Küver masada iki kez görünüyor: ağ iki kez iletmiş olabilir. Fazlaysa iade edin.';

/** Warns the waiter that a table has two covers. */
export function warnOfTwoCovers(app: AppServices, { masano }: Table): void {
  const text = `${translate._('Masa')} ${masano}: ${translate._(TWO_COVERS)}`;
  void app.askUser('Uyarı!', text, ['Tamam'], 'Warning');
}

/** Fetches how many covers are on a table's bill, and warns the waiter if there are several. 0 without an answer. */
export async function fetchCoverCount(app: AppServices, table: Table): Promise<number> {
  const { length } = ((await fetchTableLines(app, table._key)) ?? []).filter(line => line.kalemturu === 'K');
  if (length > 1) warnOfTwoCovers(app, table);
  return length;
}

const BACKGROUND_OPTIONS: CallOptions = { silent: true, ms: 20_000 };
/** How old the board can be when it shows a table as free. */
const BOARD_AGE_MS = 20_000;

/** Sends an order to the server, and finds it there if the answer was lost. */
export class OrderRequests {
  private knownLines?: readonly Key[];
  private knownAt = 0;

  constructor(
    private readonly place: () => OrderPlace,
    private readonly app: AppServices,
  ) {}

  /** Key of the table's open order, "" for none. */
  private get order(): Key {
    return this.place().table?.order?._key ?? '';
  }

  /**
   * Fetches all lines of an order, paid or not; [] if it has none. If the server doesn't answer or refuses, returns
   * that outcome in place of them, and the user isn't told.
   */
  private async fetchAllLines(key: Key): Promise<StoredLine[] | CallOutcome> {
    const outcome = await this.app.callServer<RestaurantOrder>(
      'rst_siparis_getir',
      { key },
      BACKGROUND_OPTIONS,
    );
    if (outcome.state !== 'done') return outcome;
    const lines = outcome.reply.result?.m_kalemler ?? [];
    return lines.map(line => ({ ...line, _key_rst_siparis: key }));
  }

  /** Fetches the unpaid lines of the table. */
  private fetchUnpaidLines = (): Promise<TableOrderLine[] | undefined> =>
    fetchTableLines(this.app, this.place().table!._key);

  /**
   * Fetches the keys of all lines of an order, [] if it has none. If the user may not read orders, returns only those
   * of the table's unpaid lines. Undefined without an answer.
   */
  private async fetchLineKeys(order: Key): Promise<Key[] | undefined> {
    const all = await this.fetchAllLines(order);
    if (Array.isArray(all)) return all.map(line => line._key);
    return all.state === 'refused' ? (await this.fetchUnpaidLines())?.map(line => line._key) : undefined;
  }

  /**
   * Makes sure that it is known which lines the table has before anything is sent: fetches them unless they are known.
   * False without an answer, of which the caller tells the waiter: then don't send, because after a lost answer nobody
   * could tell whether the order has arrived.
   */
  async ensureKnownLines(): Promise<boolean> {
    if (this.knownLines) return true;
    this.knownAt = Date.now() - BOARD_AGE_MS;
    this.knownLines = hasKey(this.order) ? await this.fetchLineKeys(this.order) : [];
    return !!this.knownLines;
  }

  /** Has the table's lines fetched again before the next order, because colleagues may have added some. */
  forgetKnownLines(): void {
    this.knownLines = undefined;
  }

  /**
   * Returns what the device stores of a request with these lines, to find the order if its answer is lost. Call
   * `ensureKnownLines` before.
   */
  describeRequest = (lines: readonly OrderLine[]): Omit<SentOrder, 'at'> => ({
    lines,
    known: this.knownLines ?? [],
    order: this.order,
    knownAt: this.knownAt,
  });

  /** Sends lines to the kitchen, without looking whether they are there already. The caller shows a refusal. */
  async sendOrder(
    lines: readonly OrderLine[],
    { guests, unpayable }: WholeOrderChoices,
  ): Promise<CallOutcome> {
    const { restaurantData, hall, table, kind } = this.place();
    const isUnpayable = kind === 'unpayable';
    const kart = {
      // The kitchen reads them in the order in which they were said.
      __siparisler: lines.map(lineArguments).reverse(),
      _key_rst_salon: hall._key,
      _key_rst_masa: table?._key ?? 0,
      kisisayisi: isUnpayable ? 1 : Number(guests),
      kullaniciyatanimlisube: data.ontanimli_sube_key,
      fromMobile: true,
      ...printArguments(restaurantData),
      ...(isUnpayable ? { _key_rst_odenmez: keyNumber(unpayable) } : { siparisturu: 'M' }),
    };
    const method = isUnpayable ? 'rst_odenmez_siparis_ekle' : 'rst_masa_siparis_ekle';
    const outcome = await this.app.callServer(
      method,
      { kart },
      { ...CHANGE_OPTIONS, callerShowsRefusal: true },
    );
    if (outcome.state === 'done' && !hasKey(this.order))
      answeredOrders.set(this.app, [...(answeredOrders.get(this.app) ?? []), outcome.reply.key]);
    return outcome;
  }

  /**
   * Looks for an order without an answer: among the table's unpaid lines, among what was paid since, and at other
   * tables. `matches`: it is there, several times if the network has sent it twice. `candidates`: only the waiter can
   * tell. Undefined without an answer. `share`: picks this sale out of several with the same amount.
   */
  async findSentOrder(
    order: SentOrder,
    isStored: boolean,
    share: PickOwnSales,
  ): Promise<SearchResult | undefined> {
    const { kind } = this.place();
    if (kind !== 'table')
      return findSentSale(this.app, kind === 'unpayable' ? 'O' : 'S', order, share, isStored);
    const there = await fetchTableLines(this.app, this.place().table!._key, BACKGROUND_OPTIONS);
    if (!there) return undefined;
    const open = findArrived(this.app, order, there);
    const found = open.matches.length ? open : await this.findPaidOrMoved(order, there);
    return found && withTimeSearchCheck(this.app.callServer, ORDER_METHODS.listMethod, found);
  }

  /**
   * Does the second half of `findSentOrder`: looks among what was paid since and, if the table was moved or joined with
   * another one, at all tables. `there`: the table's unpaid lines.
   */
  private async findPaidOrMoved(
    order: SentOrder,
    there: readonly StoredLine[],
  ): Promise<SearchResult | undefined> {
    const table = this.place().table!._key;
    const time = await fetchServerTimes(
      this.app.callServer,
      [order.knownAt ?? order.at, order.at],
      Date.now(),
    );
    if (!Array.isArray(time)) return failedSearch(time);
    const [since, sentAt, until] = time as [string, string, string];
    const later = await fetchRowsStoredBetween(this.app.callServer, ORDER_METHODS.listMethod, [since, until]);
    if (!Array.isArray(later)) return failedSearch(later);
    const isHere = (row: Partial<RestaurantOrderRow>) => sameKey(keyOf(row._key_rst_masa), table);
    const lines = new Map<string, StoredLine>(there.map(line => [String(line._key), line]));
    let isEmptied = false;
    for (const key of [order.order, ...later.filter(isHere).map(row => row._key)].filter(hasKey)) {
      const read = await this.fetchAllLines(key);
      if (!Array.isArray(read)) return failedSearch(read);
      isEmptied ||= !read.length;
      for (const line of read) lines.set(String(line._key), line);
    }
    const found = findArrived(this.app, order, [...lines.values()]);
    if (found.matches.length || found.candidates) return found;
    const wentAlong = order.known.filter(key => !lines.has(String(key)));
    const isMoved = (row: Partial<RestaurantOrderRow>) =>
      hasKey(keyOf(row._key_rst_masa)) &&
      !isHere(row) &&
      isStoredByUser(row) &&
      String(row._cdate ?? '') >= sentAt &&
      !isAnsweredOrder(this.app, row._key);
    const moved = later.filter(isMoved);
    if (!isEmptied && !wentAlong.length && !moved.length) return found;
    // Its lines are there now.
    const unpaidLines = await fetchAllUnpaidLines(this.app, BACKGROUND_OPTIONS);
    if (!unpaidLines) return undefined;
    const to = unpaidLines
      .filter(line => wentAlong.some(key => sameKey(key, line._key)))
      .map(line => line._key_rst_siparis);
    const orders = [...to, ...moved.map(row => row._key)];
    const elsewhere = unpaidLines.filter(
      line => isEmptied || orders.some(key => sameKey(key, line._key_rst_siparis)),
    );
    const joined = findArrived(this.app, order, elsewhere, true);
    // What was paid after two tables were joined is in no list: then only the waiter can tell.
    return isEmptied ? { candidates: [], ...joined } : joined;
  }

  /**
   * Fetches an order, and returns whether this user has opened it and not a colleague. False also if the server doesn't
   * answer or refuses.
   */
  private async fetchIsBegunByUser(order: Key): Promise<boolean> {
    const read = resultOf<RestaurantOrder>(
      await this.app.callServer('rst_siparis_getir', { key: order }, BACKGROUND_OPTIONS),
    );
    return !!read && !!isStoredByUser(read);
  }

  /**
   * After the first order of a new table: stores whom the table is charged to, and charges its cover. Returns what
   * failed, "masa bilgisi ve küver", for the caller to tell; "" if nothing did. `count`: lines of this order. If the
   * table has others too, only the user who has begun the order does this.
   */
  async saveInfoAndCover(order: Key, count: number, { guests, waiter }: Choices): Promise<string> {
    const { info, cover, table, kind } = this.place();
    if (kind !== 'table' || table?.order || !(info || cover)) return '';
    const there = await this.fetchUnpaidLines();
    if (there && there.length !== count && !(await this.fetchIsBegunByUser(order))) return '';
    const { saveTableInfo, chargeCover: charge } = restaurantCalls(this.app);
    const kisisayisi = Number(guests);
    const failed: string[] = [];
    if (info && (await saveTableInfo(order, { ...info, kisisayisi })).state !== 'done')
      failed.push('masa bilgisi');
    // The waiter may have charged it on another device already.
    if (cover && !there?.some(line => line.kalemturu === 'K')) {
      const args = { _key_rst_masa: table!._key, _key_rst_garson: keyNumber(waiter), kisisayisi };
      const charged = await charge({ ...cover, ...args });
      const covers = fetchCoverCount(this.app, table!);
      if (charged.state !== 'done' && !(await covers)) failed.push('küver');
    }
    return failed.join(' ve ');
  }
}
