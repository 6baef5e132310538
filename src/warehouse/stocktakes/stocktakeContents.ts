import { type Key, keyOf, keyText, sameKey } from '@/core/keys';
import { type Big, sumField, toBigOrZero } from '@/core/numbers';
import type { ProductRow, SerialRow, StocktakeLineRow, StocktakeSerialOrLot } from '@/core/records/stock';
import { fetchAllPages, rowsOf } from '@/core/webservice';
import type { ScanCalls, ScanTransport } from '@/framework/barcode/scanCalls';
import { additionOf, type CountingRequest, productUnitId } from './countingRequests';

/** The counted quantity of each product in its main unit, by the product's key as text. */
export type ProductQuantities = ReadonlyMap<string, Big>;

/**
 * What a request adds to one of the stocktake's sums. There are three kinds of sums, by their names:
 *
 * - "17/3": the line of product 17 in unit 3;
 * - "17/*": all lines of product 17, in its main unit;
 * - "#A1": the serial or lot A1, if its product isn't known.
 */
export interface SumAddition {
  /** The sum's name. */
  name: string;
  quantity: Big;
  productName?: string;
}

/** Stands for the unit in the name of a sum over all units. */
const ALL_UNITS = '*';
/** Begins the name of a serial's or lot's own sum. */
const NUMBER_PREFIX = '#';
const PRODUCT_FIELD = '_key_scf_stokkart';
const PAGE_LENGTH = 50;
/** For requests of all lines, which can be many. */
const LONG_PAGE_LENGTH = 500;

/**
 * Returns which kind of sum an addition goes to: '#' a serial or lot, '*' all lines of a product, '' one line. Sums of
 * different kinds can contain the same pieces.
 */
export const sumKind = ({ name }: SumAddition): string =>
  name.startsWith(NUMBER_PREFIX) ? NUMBER_PREFIX : name.endsWith(ALL_UNITS) ? ALL_UNITS : '';

/** Reads from the server what a stocktake holds, also what colleagues have counted. Shows no messages. */
export class StocktakeContents {
  /** Serials, lots and products that were asked for, by method and value, as lots are scanned many times. */
  private readonly fetchedRows = new Map<string, Promise<unknown>>();

  constructor(
    private readonly key: Key,
    private readonly calls: ScanCalls,
  ) {}

  /**
   * Fetches the first row of a list whose `field` has this value. Asks the server once for each value, and again only if
   * that found nothing. Shows no message without an answer.
   */
  private fetchRow<ListRow>(method: string, field: string, value: unknown): Promise<ListRow | undefined> {
    const name = `${method} ${value}`;
    const known = this.fetchedRows.get(name) as Promise<ListRow | undefined> | undefined;
    if (known) return known;
    const args = { filters: [{ field, operator: '=', value }], sorts: [], params: {}, limit: 1, offset: 0 };
    const found = this.calls.callWithRetry(method, args, { onlyReads: true }).then(answer => {
      const [row] = rowsOf<ListRow>(answer) ?? [];
      if (!row) this.fetchedRows.delete(name);
      return row;
    });
    this.fetchedRows.set(name, found);
    return found;
  }

  /**
   * Fetches the row of a serial or lot, with key and name of its product, in stock or not; the first if several
   * products have the number. Asks as `fetchRow` does.
   */
  fetchSerialOrLot(number: string, isLot: boolean): Promise<SerialRow | undefined> {
    return this.fetchRow(isLot ? 'scf_lot_listele' : 'scf_seri_listele', 'numarasi', number);
  }

  /** Fetches the name of a product's main unit, in which its lots are counted. Asks as `fetchRow` does. */
  async fetchMainUnitName(productKey: Key): Promise<string | undefined> {
    return (await this.fetchRow<ProductRow>('scf_stokkart_listele', '_key', productKey))?.anabirimadi;
  }

  /**
   * Returns to which sum a request adds, and how much. For a serial or lot that is the product's sum, for which it asks
   * the server; the number's own if the product isn't found. Undefined for a range of serials, and requests that only
   * read.
   */
  async fetchAdditionOf(request: CountingRequest): Promise<SumAddition | undefined> {
    const { islemturu, serino1: number = '', sayimmiktari: quantity } = request.args.kart ?? {};
    if (islemturu !== 'SERI' && islemturu !== 'LOT') return additionOf(request);
    const found = await this.fetchSerialOrLot(number, islemturu === 'LOT');
    const productKey = found?.numarasi === number && keyText(keyOf(found?._key_kalemturu));
    const name = productKey ? `${productKey}/${ALL_UNITS}` : NUMBER_PREFIX + number;
    return { name, quantity: toBigOrZero(quantity), productName: found?.stokaciklama };
  }

  /**
   * Fetches lines of this stocktake, or of another one, page by page: all of them, or those whose `field` has one of
   * the `keys`. [] if there are none, undefined if a page can't be read. `send` makes the calls, once each if not
   * given.
   */
  private fetchLines({
    field,
    keys = [],
    stocktakeKey = this.key,
    send = (method, args) => this.calls.transport.send(method, args),
  }: {
    field?: keyof StocktakeLineRow;
    keys?: readonly unknown[];
    stocktakeKey?: Key;
    send?: ScanTransport['send'];
  }): Promise<StocktakeLineRow[] | undefined> {
    const limit = field ? PAGE_LENGTH : LONG_PAGE_LENGTH;
    const filters = [
      { field: '_key_scf_sayimfisi', operator: '=', value: stocktakeKey },
      ...(field ? [{ field, operator: 'IN', value: keys.join() }] : []),
    ];
    return fetchAllPages(limit, async offset =>
      rowsOf(await send('scf_sayimfisi_kalemi_listele', { filters, sorts: [], params: {}, limit, offset })),
    );
  }

  /**
   * Fetches sums of the stocktake by their names (see `SumAddition`), also what colleagues have counted; 0 where
   * nothing is counted. For products waits until there is a connection. Undefined if one of them can't be read.
   */
  async fetchSums(names: readonly string[]): Promise<Map<string, Big> | undefined> {
    const isSerialOrLot = (name: string) => name.startsWith(NUMBER_PREFIX);
    const sums = new Map<string, Big>();
    for (const name of names.filter(isSerialOrLot)) {
      const sum = await this.fetchSerialOrLotQuantity(name.slice(NUMBER_PREFIX.length));
      if (!sum) return undefined;
      sums.set(name, sum);
    }
    const productSums = names.filter(name => !isSerialOrLot(name));
    if (!productSums.length) return sums;
    const productKeys = new Set(productSums.map(name => name.split('/')[0]!));
    // Sums are often needed because the connection was lost, so this waits until it is back.
    const lines = await this.fetchLines({
      field: PRODUCT_FIELD,
      keys: [...productKeys],
      send: (method, args) => this.calls.callWithRetry(method, args, { onlyReads: true }),
    });
    if (!lines) return undefined;
    for (const name of productSums) {
      const [productKey, unit] = name.split('/');
      const sum =
        unit === ALL_UNITS
          ? sumField(
              lines.filter(line => sameKey(line._key_scf_stokkart, productKey)),
              'anamiktar',
            )
          : sumField(
              lines.filter(line => productUnitId(line) === name),
              'sayimmiktari',
            );
      sums.set(name, sum);
    }
    return sums;
  }

  /**
   * Fetches how much of a product is counted in all units, serials and lots together, in its main unit. 0 if nothing
   * is, undefined if that can't be read.
   */
  async fetchProductQuantity(productKey: unknown): Promise<Big | undefined> {
    const lines = await this.fetchLines({ field: PRODUCT_FIELD, keys: [productKey] });
    return lines && sumField(lines, 'anamiktar');
  }

  /** Fetches how much of a serial or lot this stocktake holds. 0 if nothing, undefined if that can't be read. */
  async fetchSerialOrLotQuantity(number: string): Promise<Big | undefined> {
    const filters = [{ field: 'numarasi', operator: '=', value: number }];
    const args = { filters, sorts: [], params: {}, limit: PAGE_LENGTH, offset: 0 };
    const details = rowsOf<StocktakeSerialOrLot>(
      await this.calls.transport.send('scf_sayimfisi_kalemi_serilot_listele', args),
    );
    const lineKeyOf = (detail: StocktakeSerialOrLot) => keyText(detail._key_scf_sayimfisi_kalemi);
    // Other stocktakes can have the same number, so only details of this one's lines count.
    const lines = details?.length
      ? await this.fetchLines({ field: '_key', keys: details.map(lineKeyOf) })
      : details;
    const ownDetails = details?.filter(detail => lines?.some(line => sameKey(line._key, lineKeyOf(detail))));
    return lines && ownDetails && sumField(ownDetails, 'miktar');
  }

  /**
   * Fetches how much of each product is counted, in its main unit, in this stocktake or the one with the given key.
   * Products that aren't counted are missing. Undefined if that can't be read.
   */
  async fetchProductQuantities(stocktakeKey = this.key): Promise<ProductQuantities | undefined> {
    const lines = await this.fetchLines({ stocktakeKey });
    const linesByProduct = Map.groupBy(lines ?? [], line => keyText(line._key_scf_stokkart));
    return (
      lines &&
      new Map(
        [...linesByProduct].map(([productKey, ownLines]) => [productKey, sumField(ownLines, 'anamiktar')]),
      )
    );
  }
}
