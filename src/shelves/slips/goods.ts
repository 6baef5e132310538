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
  hasDocuments,
  isNumbered,
  type Movement,
  type Place,
  type Row,
  type ShelfLine,
  type Slip,
} from './slip';

export type Kind = 'barkod' | 'seri' | 'lot' | 'stok' | 'raf' | 'miktar';

const READS = { onlyReads: true } as const;
/** Numbers that a company gives itself: those of its scales, too. */
const SCALES = /^2\d{12}$/;
export const MOST = 500;
/** The unit that lots are counted in, whatever their line is in. */
const MAIN = 'main';

/** A box would be booked as a piece: whoever reads its code hears why that isn't known. */
function told<R>(answer: CallOutcome<R[]>): R[] {
  if (answer.state !== 'done') throw new Error(failureReason(answer));
  return rowsOf(answer) ?? [];
}

/** What the server knows of the goods and shelves of one slip. */
export class Goods {
  /** By their codes. Each shelf is read at least twice: it is looked up once. */
  readonly shelves = new Map<string, Place>();
  private readonly readings = new Map<string, Promise<CallOutcome<BarcodeResult[]>>>();

  constructor(
    private readonly slip: Slip,
    private readonly documents: readonly Key[],
    private readonly calls: ScanCalls,
  ) {}

  private step = <Name extends keyof ShelfSlipOperations>(
    islem: Name,
    args: Row,
  ): Promise<CallOutcome<ShelfSlipOperations[Name][]>> =>
    this.calls.callWithRetry(methods.rafYeriFisiIslem, { islem, ...args }, { onlyReads: true });

  /** The goods behind a code: lines of the slip's documents, where it has some. */
  find(kind: Kind, code: string): Promise<CallOutcome<ShelfSlipDocumentLine[] | ScannedShelfProduct[]>> {
    const { slip, documents: belgeKeys } = this;
    const turu = kind === 'seri' ? 'S' : 'L';
    if (hasDocuments(slip))
      return kind === 'barkod'
        ? this.step('barkodkontrol', { barkod: code, belgeKeys })
        : this.step('serilotkontrol', { serilot: code, belgeKeys, turu });
    if (kind === 'barkod') return this.step('barkodokutuldu', { barkod: code });
    if (kind === 'stok') return this.step('stokkoduokutuldu', { barkod: code });
    const { turu: fisturu, _key_sis_depo } = slip;
    return this.step('serilotokutuldu', { turu, fisturu, _key_sis_depo, barkod: code });
  }

  /** A shelf that was read before. */
  knownShelf = (code: unknown): Place | undefined => this.shelves.get(String(code ?? '').trim());

  /** The shelf that has this code; a text says why nobody knows. */
  async shelfOf(code: string): Promise<Place | string | undefined> {
    const known = this.knownShelf(code);
    if (known) return known;
    const answer = await this.step('rafbarkod', { rafbarkod: 'rafyerikodu', barkod: code });
    if (answer.state !== 'done') return failureReason(answer);
    const [found] = answer.reply.result ?? [];
    if (!found) return undefined;
    const shelf = { _key: found._key, kod: found.kod };
    this.shelves.set(code, shelf);
    return shelf;
  }

  /** What is printed on it. */
  private reading(code: string): Promise<CallOutcome<BarcodeResult[]>> {
    const known = this.readings.get(code);
    if (known) return known;
    const asked = { barkodtipi: 'BARKOD', barkodlist: [code] };
    const reading = this.calls.callWithRetry(methods.barkodOku, asked, READS).then(answer => {
      if (answer.state !== 'done') this.readings.delete(code);
      return answer;
    });
    this.readings.set(code, reading);
    return reading;
  }

  /** A refusal says that nothing is printed there. */
  private async printed(code: string): Promise<BarcodeResult | undefined> {
    const answer = await this.reading(code);
    return answer.state === 'refused' ? undefined : told(answer)[0];
  }

  /** Of all lines that a code fits, the one in the unit that was read: a box has a price of its own. */
  async lineOf(lines: readonly ShelfLine[], code: string, kind: Kind): Promise<ShelfLine> {
    const [first] = lines as [ShelfLine];
    const isIn = (unit: unknown) => (one: ShelfLine) => sameKey(one._key_scf_stokkart_birimleri, unit);
    if (kind !== 'barkod' || lines.every(isIn(first._key_scf_stokkart_birimleri))) return first;
    return lines.find(isIn((await this.printed(code))?._key_secilibirim)) ?? first;
  }

  /** A label of the scales will be asked about: asked early, it makes nobody wait. */
  expect(kind: Kind, code: string): void {
    if (kind === 'barkod' && SCALES.test(code)) void this.reading(code);
  }

  /** How much one reading means: a label of the scales has its weight, and a box is 12 pieces of a document's line. */
  async one(line: ShelfLine, code: string, kind: Kind): Promise<{ much: Big; isWeighed?: boolean }> {
    const much = new Big(1);
    if (kind !== 'barkod' || !(SCALES.test(code) || hasDocuments(this.slip))) return { much };
    const read = await this.printed(code);
    const weight = read && parseWeight(code, read);
    return {
      much: await this.inUnit(line, read?._key_secilibirim, weight ? new Big(weight) : much),
      isWeighed: !!weight,
    };
  }

  /** What was said of the quantity; nothing: all that is left is meant. */
  async said(line: ShelfLine, code: string, kind: Kind, many: string): Promise<string> {
    if (!many && !(kind === 'barkod' && SCALES.test(code))) return '';
    const { much, isWeighed } = await this.one(line, code, kind);
    return many || isWeighed ? much.times(many || 1).toFixed() : '';
  }

  /** So much of the goods in the unit of a line; `from`: the unit that it is counted in now. */
  async inUnit(line: ShelfLine, from: unknown, much: Big): Promise<Big> {
    const to = line._key_scf_stokkart_birimleri;
    if (from !== MAIN && (!hasKey(from) || sameKey(from, to))) return much;
    const filters = [{ field: '_key_scf_stokkart', operator: '=', value: line._key_scf_stokkart }];
    const all = { filters, sorts: [], params: {}, limit: 50, offset: 0 };
    const units = told<ProductUnitRow>(
      await this.calls.callWithRetry('scf_stokkart_birimleri_listele', all, READS),
    );
    const [one, other] = [from, to].map(key =>
      key === MAIN ? new Big(1) : toBig(units.find(unit => sameKey(unit._key, key))?.carpan),
    );
    return one && other?.gt(0) ? much.times(one).div(other) : much;
  }

  /** What is left of the lot that was read, not of all that the line has: of a box of twelve that is twelve. */
  async withLot(row: ShelfLine, code: string): Promise<ShelfLine> {
    if (row.takip !== 'L' || !code || !hasDocuments(this.slip)) return row;
    const answer = await this.step('lotmiktar', { lotnumarasi: code, _key_kalem: row._key_kalem });
    const left = answer.state === 'done' ? toBig(answer.reply.result?.[0]?.kalanmiktar) : undefined;
    return left ? { ...row, kalanmiktar: (await this.inUnit(row, MAIN, left)).toFixed() } : row;
  }

  /**
   * The shelves that goods lie on. Nothing is known without an answer: then any place will do, and the server has the
   * last word. How much lies there is only good to know.
   */
  async placesOf(of: ShelfLine, serilot: string): Promise<Movement['held']> {
    const { _key_scf_stokkart, _key_scf_stokkart_birimleri: birimkey } = of;
    const { _key_sis_depo } = this.slip;
    const stock = { _key_scf_stokkart, birimkey, _key_sis_depo };
    const params = { ...stock, ...companyAndPeriodArguments() };
    const query = { filters: [], sorts: [], params, limit: 50, offset: 0 };
    const [answer, amounts] = await Promise.all([
      this.step('mevcutrafyerleri', { ...stock, serilot }),
      this.calls.startReading(methods.rafYeriStokMiktar, query),
    ]);
    const holding = rowsOf(answer);
    const there: ShelfStockLevel[] = rowsOf(amounts) ?? [];
    const held = holding?.map(({ _key_scf_rafyeri: _key, rafyerikodu, kod = rafyerikodu }) => {
      const known = there.find(row => sameKey(row._key_scf_rafyeri, _key));
      // Of one serial or lot that would say too much.
      const amount = isNumbered(of) ? undefined : known?.rafyerimiktar;
      return { _key, kod: kod ?? known?.rafyerikodu ?? '', amount };
    });
    const unnamed = held?.filter(({ kod }) => !kod).map(({ _key }) => keyText(_key)) ?? [];
    if (!unnamed.length) return held;
    const filters = [{ field: '_key', operator: 'IN', value: unnamed.join(',') }];
    const places: ShelfRow[] =
      rowsOf(
        await this.calls.callWithRetry('scf_rafyeri_listele', { ...query, filters, params: {} }, READS),
      ) ?? [];
    return held!.map(one => ({
      ...one,
      kod: one.kod || places.find(row => sameKey(row._key, one._key))?.kod || '',
    }));
  }

  /** What the slip has booked; no more than `MOST` of it. */
  operations = async (): Promise<ShelfMovement[] | undefined> => {
    const params = {
      ...companyAndPeriodArguments(),
      __where: [['_key_scf_rafyeri_fisi', '=', this.slip._key]],
    };
    const asked = { filters: [], sorts: [], params, limit: MOST, offset: 0 };
    return rowsOf(await this.calls.callWithRetry('scf_rafyeri_fisi_islemler_listele', asked, READS));
  };
}
