import { companyAndPeriodArguments } from '@/core/data';
import { hasKey, type Key, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { Big, toBig } from '@/core/numbers';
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
import { parseWeight } from '@/framework/barcode/weightBarcodes';
import {
  type ChosenShelf,
  hasDocuments,
  isTracked,
  type PendingMovement,
  type Row,
  type ShelfLine,
  type SlipHeader,
} from './slipDocuments';

export type CodeKind = 'barkod' | 'seri' | 'lot' | 'stok' | 'raf' | 'miktar';

const ONLY_READS = { onlyReads: true } as const;
/** Numbers that a company gives itself: those of its scales, too. */
const SCALES_LABEL = /^2\d{12}$/;
export const MAX_MOVEMENTS = 500;
/** The unit that lots are counted in, whatever their line is in. */
const MAIN_UNIT = 'main';

/** A box would be booked as a piece: whoever reads its code hears why that isn't known. */
function rowsOrError<R>(answer: CallOutcome<R[]>): R[] {
  if (answer.state !== 'done') throw new Error(failureReason(answer));
  return rowsOf(answer) ?? [];
}

/** What the server knows of the goods and shelves of one slip. */
export class SlipLookups {
  /** By their codes. Each shelf is read at least twice: it is looked up once. */
  readonly shelvesByCode = new Map<string, ChosenShelf>();
  private readonly barcodeAnswers = new Map<string, Promise<CallOutcome<BarcodeResult[]>>>();

  constructor(
    private readonly header: SlipHeader,
    private readonly documents: readonly Key[],
    private readonly calls: ScanCalls,
  ) {}

  private callOperation = <Name extends keyof ShelfSlipOperations>(
    islem: Name,
    args: Row,
  ): Promise<CallOutcome<ShelfSlipOperations[Name][]>> =>
    this.calls.callWithRetry(methods.rafYeriFisiIslem, { islem, ...args }, { onlyReads: true });

  /** The goods behind a code: lines of the slip's documents, where it has some. */
  fetchProducts(
    kind: CodeKind,
    code: string,
  ): Promise<CallOutcome<ShelfSlipDocumentLine[] | ScannedShelfProduct[]>> {
    const { header, documents: belgeKeys } = this;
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

  /** A shelf that was read before. */
  findKnownShelf = (code: unknown): ChosenShelf | undefined =>
    this.shelvesByCode.get(String(code ?? '').trim());

  /** The shelf that has this code; a text says why nobody knows. */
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

  /** What is printed on it. */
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

  /** A refusal says that nothing is printed there. */
  private async fetchBarcodeResult(code: string): Promise<BarcodeResult | undefined> {
    const answer = await this.callBarcodeLookup(code);
    return answer.state === 'refused' ? undefined : rowsOrError(answer)[0];
  }

  /** Of all lines that a code fits, the one in the unit that was read: a box has a price of its own. */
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

  /** A label of the scales will be asked about: asked early, it makes nobody wait. */
  startBarcodeLookup(kind: CodeKind, code: string): void {
    if (kind === 'barkod' && SCALES_LABEL.test(code)) void this.callBarcodeLookup(code);
  }

  /** How much one reading means: a label of the scales has its weight, and a box is 12 pieces of a document's line. */
  async fetchQuantityPerScan(
    line: ShelfLine,
    code: string,
    kind: CodeKind,
  ): Promise<{ quantity: Big; isWeighed?: boolean }> {
    const quantity = new Big(1);
    if (kind !== 'barkod' || !(SCALES_LABEL.test(code) || hasDocuments(this.header))) return { quantity };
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

  /** What was said of the quantity; nothing: all that is left is meant. */
  async fetchEnteredQuantity(
    line: ShelfLine,
    code: string,
    kind: CodeKind,
    scannedTimes: string,
  ): Promise<string> {
    if (!scannedTimes && !(kind === 'barkod' && SCALES_LABEL.test(code))) return '';
    const { quantity, isWeighed } = await this.fetchQuantityPerScan(line, code, kind);
    return scannedTimes || isWeighed ? quantity.times(scannedTimes || 1).toFixed() : '';
  }

  /** So much of the goods in the unit of a line; `from`: the unit that it is counted in now. */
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

  /** What is left of the lot that was read, not of all that the line has: of a box of twelve that is twelve. */
  async withLotQuantity(line: ShelfLine, code: string): Promise<ShelfLine> {
    if (line.takip !== 'L' || !code || !hasDocuments(this.header)) return line;
    const answer = await this.callOperation('lotmiktar', { lotnumarasi: code, _key_kalem: line._key_kalem });
    const remaining = answer.state === 'done' ? toBig(answer.reply.result?.[0]?.kalanmiktar) : undefined;
    return remaining
      ? { ...line, kalanmiktar: (await this.convertToUnitOf(line, MAIN_UNIT, remaining)).toFixed() }
      : line;
  }

  /**
   * The shelves that goods lie on. Nothing is known without an answer: then any place will do, and the server has the
   * last word. How much lies there is only good to know.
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
      // Of one serial or lot that would say too much.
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

  /** What the slip has booked; no more than `MOST` of it. */
  fetchMovements = async (): Promise<ShelfMovement[] | undefined> => {
    const params = {
      ...companyAndPeriodArguments(),
      __where: [['_key_scf_rafyeri_fisi', '=', this.header._key]],
    };
    const query = { filters: [], sorts: [], params, limit: MAX_MOVEMENTS, offset: 0 };
    return rowsOf(await this.calls.callWithRetry('scf_rafyeri_fisi_islemler_listele', query, ONLY_READS));
  };
}
