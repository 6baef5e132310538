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
import { readHouseLines, readTable } from '@/restaurant/openTable/unpaidLines';
import { commands, PATIENCE } from '@/restaurant/shared/restaurantCalls';
import { prints } from '@/restaurant/shared/restaurantData';
import type { Table } from '@/restaurant/shared/types';
import { SALES, type Share, saleTraces } from './findSentSale';
import type { Choices, OrderOpening } from './orderEntry';
import { arrivedOf, type OrderLine, type StoredLine, sent } from './orderLine';

/** An order that went out, as the device remembers it. */
export interface SentOrder extends PendingRequest {
  lines: readonly OrderLine[];
  /**
   * Keys of the lines that stood on the table before, or of other guests' sales: only other ones can be this order's.
   */
  known: readonly Key[];
  /** Key of the table's open order at that time. */
  order: Key;
  /** When that was read. The lines can also be in an order that was opened on the table since then. */
  knownAt?: number;
}

/**
 * Which stored line belongs to which order that was sent, for each phone. A line that is known to be of one order
 * isn't taken for another's, even if it was moved to another table.
 */
const sendings = new WeakMap<AppServices, Map<string, SentOrder['lines']>>();

function arrived(
  app: AppServices,
  order: SentOrder,
  there: readonly StoredLine[],
  isJoined = false,
): SearchResult {
  const own = sendings.get(app) ?? new Map<string, SentOrder['lines']>();
  sendings.set(app, own);
  const free = there.filter(line => (own.get(keyText(line._key)) ?? order.lines) === order.lines);
  const traces = arrivedOf(order, free, isJoined);
  for (const key of traces.matches.flatMap(one => one.lines as Key[])) own.set(keyText(key), order.lines);
  return traces;
}

/**
 * Orders that were begun here and answered, for each phone: an order that we still look for is none of these. One that
 * a dish was only added to can be the one that we look for.
 */
const placed = new WeakMap<AppServices, unknown[]>();
const isPlaced = (app: AppServices, order: Key | undefined): boolean =>
  !!placed.get(app)?.some(key => sameKey(key, order));

const TWO_COVERS = 'Küver masada iki kez görünüyor: ağ iki kez iletmiş olabilir. Fazlaysa iade edin.';

export function warnOfCovers(app: AppServices, { masano }: Table): void {
  const text = `${translate._('Masa')} ${masano}: ${translate._(TWO_COVERS)}`;
  void app.askUser('Uyarı!', text, ['Tamam'], 'Warning');
}

/**
 * Counts the cover charges on a table, and warns the waiter if there are two. There can be one although its answer was
 * lost.
 */
export async function countCovers(app: AppServices, table: Table): Promise<number> {
  const { length } = ((await readTable(app, table._key)) ?? []).filter(line => line.kalemturu === 'K');
  if (length > 1) warnOfCovers(app, table);
  return length;
}

const BEHIND: CallOptions = { silent: true, ms: 20_000 };
/** How old the board can be when it shows a table as free. */
const BOARD_MS = 20_000;

/** The way of an order to the server, and what became of it when its answer was lost. */
export class Kitchen {
  private known?: readonly Key[];
  private knownAt = 0;

  constructor(
    private readonly opening: () => OrderOpening,
    private readonly app: AppServices,
  ) {}

  private get order(): Key {
    return this.opening().table?.order?._key ?? '';
  }

  /** All lines of an order, paid or not. */
  private async linesOf(key: Key): Promise<StoredLine[] | CallOutcome> {
    const outcome = await this.app.callServer<RestaurantOrder>('rst_siparis_getir', { key }, BEHIND);
    if (outcome.state !== 'done') return outcome;
    const lines = outcome.reply.result?.m_kalemler ?? [];
    return lines.map(line => ({ ...line, _key_rst_siparis: key }));
  }

  private look = (): Promise<TableOrderLine[] | undefined> => readTable(this.app, this.opening().table!._key);

  /** All that an order has, by its lines' keys. */
  private async keysOf(order: Key): Promise<Key[] | undefined> {
    const all = await this.linesOf(order);
    // Who may not read orders sees at least what isn't paid yet.
    if (Array.isArray(all)) return all.map(line => line._key);
    return all.state === 'refused' ? (await this.look())?.map(line => line._key) : undefined;
  }

  /**
   * Reads what stands on the table before anything is sent. Without that we couldn't tell after a lost answer whether
   * the order has arrived. False: it can't be read.
   */
  async isReady(): Promise<boolean> {
    if (this.known) return true;
    this.knownAt = Date.now() - BOARD_MS;
    this.known = hasKey(this.order) ? await this.keysOf(this.order) : [];
    return !!this.known;
  }

  /** To be called at each new visit: colleagues may have added to the table, so it is read again. */
  reopen(): void {
    this.known = undefined;
  }

  outgoing = (lines: readonly OrderLine[]): Omit<SentOrder, 'at'> => ({
    lines,
    known: this.known ?? [],
    order: this.order,
    knownAt: this.knownAt,
  });

  async store(lines: readonly OrderLine[], { guests, unpayable }: Choices): Promise<CallOutcome> {
    const { house, hall, table, kind } = this.opening();
    const isUnpayable = kind === 'unpayable';
    const kart = {
      // The kitchen reads them in the order in which they were said.
      __siparisler: lines.map(sent).reverse(),
      _key_rst_salon: hall._key,
      _key_rst_masa: table?._key ?? 0,
      kisisayisi: isUnpayable ? 1 : Number(guests),
      kullaniciyatanimlisube: data.ontanimli_sube_key,
      fromMobile: true,
      ...prints(house),
      ...(isUnpayable ? { _key_rst_odenmez: keyNumber(unpayable) } : { siparisturu: 'M' }),
    };
    const method = isUnpayable ? 'rst_odenmez_siparis_ekle' : 'rst_masa_siparis_ekle';
    const outcome = await this.app.callServer(method, { kart }, { ...PATIENCE, callerShowsRefusal: true });
    if (outcome.state === 'done' && !hasKey(this.order))
      placed.set(this.app, [...(placed.get(this.app) ?? []), outcome.reply.key]);
    return outcome;
  }

  /** What the server has of an order: on its table, or among what was paid there since. `share`: for sales. */
  async find(order: SentOrder, isStored: boolean, share: Share): Promise<SearchResult | undefined> {
    const { kind } = this.opening();
    if (kind !== 'table')
      return saleTraces(this.app, kind === 'unpayable' ? 'O' : 'S', order, share, isStored);
    const there = await readTable(this.app, this.opening().table!._key, BEHIND);
    if (!there) return undefined;
    const open = arrived(this.app, order, there);
    const found = open.matches.length ? open : await this.findPaid(order, there);
    return found && withTimeSearchCheck(this.app.callServer, SALES.listMethod, found);
  }

  private async findPaid(order: SentOrder, there: readonly StoredLine[]): Promise<SearchResult | undefined> {
    const table = this.opening().table!._key;
    const time = await fetchServerTimes(
      this.app.callServer,
      [order.knownAt ?? order.at, order.at],
      Date.now(),
    );
    if (!Array.isArray(time)) return failedSearch(time);
    const [since, sentAt, until] = time as [string, string, string];
    const later = await fetchRowsStoredBetween(this.app.callServer, SALES.listMethod, [since, until]);
    if (!Array.isArray(later)) return failedSearch(later);
    const isHere = (row: Partial<RestaurantOrderRow>) => sameKey(keyOf(row._key_rst_masa), table);
    const lines = new Map<string, StoredLine>(there.map(line => [String(line._key), line]));
    let isEmptied = false;
    for (const key of [order.order, ...later.filter(isHere).map(row => row._key)].filter(hasKey)) {
      const read = await this.linesOf(key);
      if (!Array.isArray(read)) return failedSearch(read);
      isEmptied ||= !read.length;
      for (const line of read) lines.set(String(line._key), line);
    }
    const found = arrived(this.app, order, [...lines.values()]);
    if (found.matches.length || found.candidates) return found;
    const wentAlong = order.known.filter(key => !lines.has(String(key)));
    const isMoved = (row: Partial<RestaurantOrderRow>) =>
      hasKey(keyOf(row._key_rst_masa)) &&
      !isHere(row) &&
      isStoredByUser(row) &&
      String(row._cdate ?? '') >= sentAt &&
      !isPlaced(this.app, row._key);
    const moved = later.filter(isMoved);
    if (!isEmptied && !wentAlong.length && !moved.length) return found;
    // The table was moved, or joined with another one: its lines are there now, so look in the whole house.
    const house = await readHouseLines(this.app, BEHIND);
    if (!house) return undefined;
    const to = house
      .filter(line => wentAlong.some(key => sameKey(key, line._key)))
      .map(line => line._key_rst_siparis);
    const orders = [...to, ...moved.map(row => row._key)];
    const elsewhere = house.filter(
      line => isEmptied || orders.some(key => sameKey(key, line._key_rst_siparis)),
    );
    const joined = arrived(this.app, order, elsewhere, true);
    // What was paid after two tables were joined stands in no list of the house: then only the waiter can tell.
    return isEmptied ? { candidates: [], ...joined } : joined;
  }

  /** Whether this user has begun the order. False if it doesn't say who did. */
  private async isOurs(order: Key): Promise<boolean> {
    const read = resultOf<RestaurantOrder>(
      await this.app.callServer('rst_siparis_getir', { key: order }, BEHIND),
    );
    return !!read && !!isStoredByUser(read);
  }

  /**
   * After the first order of a new table: stores the table's information and charges the cover. Answers what failed.
   * `count`: how many lines this order has. If the table has more, a colleague was there too, and only the one who
   * began the order does this.
   */
  async complete(order: Key, count: number, { guests, waiter }: Choices): Promise<string> {
    const { info, cover, table, kind } = this.opening();
    if (kind !== 'table' || table?.order || !(info || cover)) return '';
    const there = await this.look();
    if (there && there.length !== count && !(await this.isOurs(order))) return '';
    const { inform, cover: charge } = commands(this.app);
    const kisisayisi = Number(guests);
    const failed: string[] = [];
    if (info && (await inform(order, { ...info, kisisayisi })).state !== 'done') failed.push('masa bilgisi');
    // The waiter may have charged it on another device already.
    if (cover && !there?.some(line => line.kalemturu === 'K')) {
      const args = { _key_rst_masa: table!._key, _key_rst_garson: keyNumber(waiter), kisisayisi };
      const charged = await charge({ ...cover, ...args });
      const covers = countCovers(this.app, table!);
      if (charged.state !== 'done' && !(await covers)) failed.push('küver');
    }
    return failed.join(' ve ');
  }
}
