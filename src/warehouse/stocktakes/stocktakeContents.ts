import { type Key, keyOf, keyText, type Row, sameKey } from '@/core/keys';
import { toBigOrZero as amountOf, type Big, sumField } from '@/core/numbers';
import { rowsOf } from '@/core/webservice';
import type { ScanCalls, ScanTransport } from '@/framework/barcode/scanCalls';
import { additionOf, type CountingRequest, productUnitId } from './countingJob';

/** How much of each stock was counted, in its main unit. */
export type ProductQuantities = ReadonlyMap<string, Big>;

/** What a step adds to, and how much of it. */
interface SumAddition {
  name: string;
  quantity: Big;
  productName?: string;
}

/** In place of a unit: what was counted of a stock together, in its main unit. */
const ALL_UNITS = '*';
/** Before a serial or a lot whose stock nobody could tell: it is a sum of its own. */
const NUMBER_PREFIX = '#';
const PRODUCT_FIELD = '_key_scf_stokkart';
const PAGE_LENGTH = 50;
/** Of all lines of a count, which can be many. */
const LONG_PAGE_LENGTH = 500;

/** What is added to one of these is in those of the other kinds, too. */
export const sumKind = ({ name }: SumAddition): string =>
  name.startsWith(NUMBER_PREFIX) ? NUMBER_PREFIX : name.endsWith(ALL_UNITS) ? ALL_UNITS : '';

/** What a count has by now, whoever has counted it. */
export class StocktakeContents {
  /** Serials and lots as the server knows them: one lot is read many times. */
  private readonly fetchedNumbers = new Map<string, Promise<Row | undefined>>();

  constructor(
    private readonly key: Key,
    private readonly calls: ScanCalls,
  ) {}

  /** A serial or a lot: which stock it belongs to. */
  fetchSerialOrLot(number: string, isLot: boolean): Promise<Row | undefined> {
    const known = this.fetchedNumbers.get(number);
    if (known) return known;
    const filters = [{ field: 'numarasi', operator: '=', value: number }];
    const args = { filters, sorts: [], params: {}, limit: 1, offset: 0 };
    const method = isLot ? 'scf_lot_listele' : 'scf_seri_listele';
    const found = this.calls.callWithRetry(method, args, { onlyReads: true }).then(answer => {
      const [row]: Row[] = rowsOf(answer) ?? [];
      if (!row) this.fetchedNumbers.delete(number);
      return row;
    });
    this.fetchedNumbers.set(number, found);
    return found;
  }

  /** A step adds to its stock's sum, one with a serial or a lot as well; undefined for a range of them. */
  async fetchAdditionOf(step: CountingRequest): Promise<SumAddition | undefined> {
    const { islemturu, serino1, sayimmiktari } = step.args.kart;
    if (islemturu !== 'SERI' && islemturu !== 'LOT') return additionOf(step);
    const found = await this.fetchSerialOrLot(serino1, islemturu === 'LOT');
    const stock = found?.numarasi === serino1 && keyText(keyOf(found?._key_kalemturu));
    const name = stock ? `${stock}/${ALL_UNITS}` : NUMBER_PREFIX + serino1;
    return { name, quantity: amountOf(sayimmiktari), productName: found?.stokaciklama };
  }

  private async fetchLines(
    of?: [field: string, keys: readonly unknown[]],
    count = this.key,
    send: ScanTransport['send'] = (method, args) => this.calls.transport.send(method, args),
  ): Promise<Row[] | undefined> {
    const rows: Row[] = [];
    const limit = of ? PAGE_LENGTH : LONG_PAGE_LENGTH;
    for (let offset = 0; ; offset += limit) {
      const filters = [
        { field: '_key_scf_sayimfisi', operator: '=', value: count },
        ...(of ? [{ field: of[0], operator: 'IN', value: of[1].join() }] : []),
      ];
      const args = { filters, sorts: [], params: {}, limit, offset };
      const answer = await send('scf_sayimfisi_kalemi_listele', args);
      if (answer.state !== 'done') return undefined;
      const page: Row[] = answer.reply.result ?? [];
      rows.push(...page);
      if (page.length < limit) return rows;
    }
  }

  /** The sums that steps have added to, by their names. */
  async fetchSums(names: readonly string[]): Promise<Map<string, Big> | undefined> {
    const isNumber = (name: string) => name.startsWith(NUMBER_PREFIX);
    const sums = new Map<string, Big>();
    for (const name of names.filter(isNumber)) {
      const sum = await this.fetchSerialOrLotQuantity(name.slice(NUMBER_PREFIX.length));
      if (!sum) return undefined;
      sums.set(name, sum);
    }
    const lines = names.filter(name => !isNumber(name));
    if (!lines.length) return sums;
    const stocks = new Set(lines.map(name => name.split('/')[0]!));
    // Where an answer was lost the connection often is, too: what became of it is asked once that is back.
    const rows = await this.fetchLines([PRODUCT_FIELD, [...stocks]], this.key, (method, args) =>
      this.calls.callWithRetry(method, args, { onlyReads: true }),
    );
    if (!rows) return undefined;
    const sumAt = (name: string) => {
      const [stock, unit] = name.split('/');
      return unit === ALL_UNITS
        ? sumField(
            rows.filter(row => sameKey(row._key_scf_stokkart, stock)),
            'anamiktar',
          )
        : sumField(
            rows.filter(row => productUnitId(row) === name),
            'sayimmiktari',
          );
    };
    for (const name of lines) sums.set(name, sumAt(name));
    return sums;
  }

  /** How much of a stock is in the count, in its main unit. */
  async fetchProductQuantity(stock: unknown): Promise<Big | undefined> {
    const rows = await this.fetchLines([PRODUCT_FIELD, [stock]]);
    return rows && sumField(rows, 'anamiktar');
  }

  /** How much of a serial or a lot is in the count. */
  async fetchSerialOrLotQuantity(number: string): Promise<Big | undefined> {
    const filters = [{ field: 'numarasi', operator: '=', value: number }];
    const args = { filters, sorts: [], params: {}, limit: PAGE_LENGTH, offset: 0 };
    const parts: Row[] | undefined = rowsOf(
      await this.calls.transport.send('scf_sayimfisi_kalemi_serilot_listele', args),
    );
    const lineOf = (row: Row) => keyText(row._key_scf_sayimfisi_kalemi);
    // Other counts have it, too.
    const lines = parts?.length ? await this.fetchLines(['_key', parts.map(lineOf)]) : parts;
    const own = parts?.filter(row => lines?.some(one => sameKey(one._key, lineOf(row))));
    return lines && own && sumField(own, 'miktar');
  }

  /** How much of each stock this count has, or another one; undefined: nobody can say. */
  async fetchProductQuantities(count = this.key): Promise<ProductQuantities | undefined> {
    const rows = await this.fetchLines(undefined, count);
    const stocks = Map.groupBy(rows ?? [], row => keyText(row._key_scf_stokkart));
    return rows && new Map([...stocks].map(([stock, own]) => [stock, sumField(own, 'anamiktar')]));
  }
}
