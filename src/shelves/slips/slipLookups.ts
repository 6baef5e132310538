import { companyAndPeriodArguments } from '@/core/data';
import { hasKey, type Key, keyText, type Row, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { Big, isRetailBarcode, toBig, toBigOrZero } from '@/core/numbers';
import type {
  BarcodeResult,
  ProductUnitRow,
  ScannedShelfProduct,
  ShelfMovement,
  ShelfRow,
  ShelfSlipDocumentLine,
  ShelfSlipOperations,
  ShelfStockLevel,
} from '@/core/records/stock';
import { type CallOutcome, failureReason, rowsOf } from '@/core/webservice';
import type { ScanCalls } from '@/framework/barcode/scanCalls';
import { canBeLabel, parseWeight } from '@/framework/barcode/weightBarcodes';
import { type ChosenShelf, isTracked, type PendingMovement, type ShelfLine } from './pendingMovement';
import { hasDocuments, type SlipHeader } from './slipHeader';

/**
 * What the user says a code is: barcode, serial, lot, product code or shelf. 'miktar' is a quantity typed after a scan,
 * 'ekle' a press of the button that adds the product in hand.
 */
export type CodeKind = 'barkod' | 'seri' | 'lot' | 'stok' | 'raf' | 'miktar' | 'ekle';

const ONLY_READS = { onlyReads: true } as const;
/** Returns whether a code can have a weight in itself. */
export const isScalesLabel = (code: string, kind: CodeKind): boolean => kind === 'barkod' && canBeLabel(code);
/** More movements of a slip than these aren't read. */
export const MAX_MOVEMENTS = 500;
/** Stands for the product's main unit, in which lots are counted. */
const MAIN_UNIT = 'main';

/**
 * Returns the rows of an answer, [] if there are none. Throws an error with a text to show if there was no usable
 * answer.
 */
function rowsOrError<R>(answer: CallOutcome<R[]>): R[] {
  if (answer.state !== 'done') throw new Error(failureReason(answer));
  return rowsOf(answer) ?? [];
}

/**
 * Asks the server about products and shelves for one shelf slip, and changes nothing there. Shows no messages. Calls
 * are repeated on a bad connection.
 */
export class SlipLookups {
  /** Shelves that were looked up before, so that each is asked for once. */
  readonly shelvesByCode = new Map<string, ChosenShelf>();
  private readonly barcodeAnswers = new Map<string, Promise<CallOutcome<BarcodeResult[]>>>();

  constructor(
    private readonly header: SlipHeader,
    private readonly documentKeys: readonly Key[],
    readonly calls: ScanCalls,
  ) {}

  /** Calls an operation of the server that only reads, with its arguments. */
  private callOperation = <Name extends keyof ShelfSlipOperations>(
    islem: Name,
    args: Row,
  ): Promise<CallOutcome<ShelfSlipOperations[Name][]>> =>
    this.calls.callWithRetry(methods.rafYeriFisiIslem, { islem, ...args }, { onlyReads: true });

  /**
   * Fetches what a code stands for. With documents: their lines for this product of which something is left. Without:
   * the product. The outcome's result is [] if the code is unknown; a refusal has the reason.
   */
  fetchProducts(
    kind: CodeKind,
    code: string,
  ): Promise<CallOutcome<ShelfSlipDocumentLine[] | ScannedShelfProduct[]>> {
    const { header, documentKeys: belgeKeys } = this;
    const turu = kind === 'seri' ? 'S' : 'L';
    if (hasDocuments(header))
      return kind === 'barkod'
        ? this.callOperation('barkodkontrol', { barkod: code, belgeKeys })
        : this.callOperation('serilotkontrol', { serilot: code, belgeKeys, turu });
    if (kind === 'barkod') return this.callOperation('barkodokutuldu', { barkod: code });
    if (kind === 'stok') return this.callOperation('stokkoduokutuldu', { barkod: code });
    const { turu: fisturu, _key_sis_depo } = header;
    return this.callOperation('serilotokutuldu', { turu, fisturu, _key_sis_depo, barkod: code });
  }

  /** Returns the shelf with this code if it was looked up before. */
  findKnownShelf = (code: unknown): ChosenShelf | undefined =>
    this.shelvesByCode.get(String(code ?? '').trim());

  /**
   * Returns the shelf with this code; undefined if there is none, or a text to show if the server doesn't answer. Asks
   * the server unless the shelf was found before.
   */
  async fetchShelf(code: string): Promise<ChosenShelf | string | undefined> {
    const knownShelf = this.findKnownShelf(code);
    if (knownShelf) return knownShelf;
    const answer = await this.callOperation('rafbarkod', { rafbarkod: 'rafyerikodu', barkod: code });
    if (answer.state !== 'done') return failureReason(answer);
    const [found] = answer.reply.result ?? [];
    if (!found) return undefined;
    const shelf = { _key: found._key, kod: found.kod };
    this.shelvesByCode.set(code, shelf);
    return shelf;
  }

  /**
   * Asks the server what a barcode stands for. Asks once for each barcode and returns that answer again later, also
   * while it is on its way; after a failure it asks anew.
   */
  private callBarcodeLookup(code: string): Promise<CallOutcome<BarcodeResult[]>> {
    const earlierAnswer = this.barcodeAnswers.get(code);
    if (earlierAnswer) return earlierAnswer;
    const args = { barkodtipi: 'BARKOD', barkodlist: [code] };
    const answer = this.calls.callWithRetry(methods.barkodOku, args, ONLY_READS).then(answer => {
      if (answer.state !== 'done') this.barcodeAnswers.delete(code);
      return answer;
    });
    this.barcodeAnswers.set(code, answer);
    return answer;
  }

  /**
   * Returns which product and unit a barcode stands for. Undefined if the server doesn't know it. Throws an error with
   * a text to show if there is no answer.
   */
  private async fetchBarcodeResult(code: string): Promise<BarcodeResult | undefined> {
    const answer = await this.callBarcodeLookup(code);
    return answer.state === 'refused' ? undefined : rowsOrError(answer)[0];
  }

  /** Returns whether a code is the barcode of a product. False also without an answer, of which the user isn't told. */
  isProductBarcode = async (code: string): Promise<boolean> =>
    isRetailBarcode(code) && !!(await this.fetchBarcodeResult(code).catch(() => undefined));

  /**
   * Returns the one of these lines that is in the unit of the scanned barcode, such as boxes. The first line if none
   * is, or the code is no barcode. Asks the server for the barcode's unit only if the lines differ in theirs. Throws an
   * error with a text to show if there is no answer.
   */
  async fetchLineInScannedUnit(
    lines: readonly ShelfLine[],
    code: string,
    kind: CodeKind,
  ): Promise<ShelfLine> {
    const [first] = lines as [ShelfLine];
    const hasUnit = (unit: unknown) => (one: ShelfLine) => sameKey(one._key_scf_stokkart_birimleri, unit);
    if (kind !== 'barkod' || lines.every(hasUnit(first._key_scf_stokkart_birimleri))) return first;
    return lines.find(hasUnit((await this.fetchBarcodeResult(code))?._key_secilibirim)) ?? first;
  }

  /** Begins to look up a scales label before its weight is needed, without waiting. Does nothing for other codes. */
  startBarcodeLookup(kind: CodeKind, code: string): void {
    if (isScalesLabel(code, kind)) void this.callBarcodeLookup(code);
  }

  /**
   * Returns how much one scan stands for, in the line's unit: the weight on a scales label, 12 for the barcode of a box
   * if the line is in pieces, else 1. Asks the server only for scales labels and on slips with documents. Throws an error
   * with a text to show if there is no answer.
   */
  async fetchQuantityPerScan(
    line: ShelfLine,
    code: string,
    kind: CodeKind,
  ): Promise<{ quantity: Big; isWeighed?: boolean }> {
    const quantity = new Big(1);
    if (kind !== 'barkod' || !(isScalesLabel(code, kind) || hasDocuments(this.header))) return { quantity };
    const barcodeResult = await this.fetchBarcodeResult(code);
    const weight = barcodeResult && parseWeight(code, barcodeResult);
    return {
      quantity: await this.convertToUnitOf(
        line,
        barcodeResult?._key_secilibirim,
        weight ? new Big(weight) : quantity,
      ),
      isWeighed: !!weight,
    };
  }

  /**
   * Converts a quantity into the unit of a line, not rounded: 2 boxes are 24 pieces. `fromUnit`: key of its unit, or
   * `MAIN_UNIT` for the product's main unit. Returns it unchanged, without asking the server, if the units are the
   * same, and also if one of them isn't known. Throws an error with a text to show if there is no answer.
   */
  async convertToUnitOf(line: ShelfLine, fromUnit: unknown, quantity: Big): Promise<Big> {
    const toUnit = line._key_scf_stokkart_birimleri;
    if (fromUnit !== MAIN_UNIT && (!hasKey(fromUnit) || sameKey(fromUnit, toUnit))) return quantity;
    const filters = [{ field: '_key_scf_stokkart', operator: '=', value: line._key_scf_stokkart }];
    const query = { filters, sorts: [], params: {}, limit: 50, offset: 0 };
    const units = rowsOrError<ProductUnitRow>(
      await this.calls.callWithRetry('scf_stokkart_birimleri_listele', query, ONLY_READS),
    );
    const [fromFactor, toFactor] = [fromUnit, toUnit].map(key =>
      key === MAIN_UNIT ? new Big(1) : toBig(units.find(unit => sameKey(unit._key, key))?.carpan),
    );
    return fromFactor && toFactor?.gt(0) ? quantity.times(fromFactor).div(toFactor) : quantity;
  }

  /** Returns the lines as `withLotQuantity` does, first those that have some of this lot left. */
  async withLotQuantities(lines: readonly ShelfLine[], code: string): Promise<ShelfLine[]> {
    const linesOfLot = await Promise.all(lines.map(line => this.withLotQuantity(line, code)));
    const hasLot = (line: ShelfLine) => !lines.includes(line) && toBigOrZero(line.kalanmiktar).gt(0);
    return [...linesOfLot.filter(hasLot), ...linesOfLot.filter(line => !hasLot(line))];
  }

  /**
   * Returns a copy of the line with what is left of this lot, in the line's unit, in place of what the line has left of
   * all lots. Returns the line itself if the product has no lots, the slip no documents, or the server gives no
   * quantity. Throws an error with a text to show if the units can't be read.
   */
  private async withLotQuantity(line: ShelfLine, code: string): Promise<ShelfLine> {
    if (line.takip !== 'L' || !code || !hasDocuments(this.header)) return line;
    const answer = await this.callOperation('lotmiktar', { lotnumarasi: code, _key_kalem: line._key_kalem });
    const remaining = answer.state === 'done' ? toBig(answer.reply.result?.[0]?.kalanmiktar) : undefined;
    return remaining
      ? { ...line, kalanmiktar: (await this.convertToUnitOf(line, MAIN_UNIT, remaining)).toFixed() }
      : line;
  }

  /**
   * Fetches the shelves of the slip's warehouse that a product lies on, or one serial or lot of it (`serilot`). With its
   * quantity there, but not for a serial or lot. [] if it lies on none. Undefined without an answer, which the user isn't
   * told: then he can choose any shelf.
   */
  async fetchShelvesWithProduct(line: ShelfLine, serilot: string): Promise<PendingMovement['held']> {
    const { _key_scf_stokkart, _key_scf_stokkart_birimleri: birimkey } = line;
    const { _key_sis_depo } = this.header;
    const product = { _key_scf_stokkart, birimkey, _key_sis_depo };
    const params = { ...product, ...companyAndPeriodArguments() };
    const query = { filters: [], sorts: [], params, limit: 50, offset: 0 };
    const [answer, levelsAnswer] = await Promise.all([
      this.callOperation('mevcutrafyerleri', { ...product, serilot }),
      this.calls.startReading(methods.rafYeriStokMiktar, query),
    ]);
    const rows = rowsOf(answer);
    const levels: ShelfStockLevel[] = rowsOf(levelsAnswer) ?? [];
    const shelves = rows?.map(({ _key_scf_rafyeri: _key, rafyerikodu, kod = rafyerikodu }) => {
      const level = levels.find(row => sameKey(row._key_scf_rafyeri, _key));
      // For a single serial or lot the quantity of the whole product would be wrong.
      const amount = isTracked(line) ? undefined : level?.rafyerimiktar;
      return { _key, kod: kod ?? level?.rafyerikodu ?? '', amount };
    });
    const keysWithoutCode = shelves?.filter(({ kod }) => !kod).map(({ _key }) => keyText(_key)) ?? [];
    if (!keysWithoutCode.length) return shelves;
    const filters = [{ field: '_key', operator: 'IN', value: keysWithoutCode.join(',') }];
    const namedShelves: ShelfRow[] =
      rowsOf(
        await this.calls.callWithRetry('scf_rafyeri_listele', { ...query, filters, params: {} }, ONLY_READS),
      ) ?? [];
    return shelves!.map(one => ({
      ...one,
      kod: one.kod || namedShelves.find(row => sameKey(row._key, one._key))?.kod || '',
    }));
  }

  /**
   * Fetches the movements that are stored on the slip, 500 at most. [] if there are none. Undefined without an answer,
   * of which the user isn't told.
   */
  fetchMovements = async (): Promise<ShelfMovement[] | undefined> => {
    const params = {
      ...companyAndPeriodArguments(),
      __where: [['_key_scf_rafyeri_fisi', '=', this.header._key]],
    };
    const query = { filters: [], sorts: [], params, limit: MAX_MOVEMENTS, offset: 0 };
    return rowsOf(await this.calls.callWithRetry('scf_rafyeri_fisi_islemler_listele', query, ONLY_READS));
  };
}
