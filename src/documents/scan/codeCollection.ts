import type { ListFilterEntry } from '@/core/data';
import { findSubKind, goodsDirection, type SifType } from '@/core/documentKinds';
import { type Key, keyOf } from '@/core/keys';
import { type Big, sumField, toBigOrZero } from '@/core/numbers';
import type { Observable } from '@/core/observable';
import type { AnyDocumentLine } from '@/core/records/documents';
import type { DocumentContext } from '@/documents/documentContext';
import { listFilter, warehouseKeyOf } from '@/documents/documentSetup';
import type { CollectedCode } from '@/framework/barcode/collectedCode';
import type { LastCode } from '@/framework/barcode/numberOwner';
import { canBeLabel } from '@/framework/barcode/weightBarcodes';
import type { LotSelection } from '@/framework/list/rowSelection';
import type { Row } from '@/framework/session/editingSession';
import { productOrServiceOf, quantityOfLot } from '@/framework/session/lineInfo';

/** What is collected: barcodes, serials, lots, or one range of serials. */
export type CollectionMode = 'Barkod' | 'Seri' | 'Lot' | 'SeriAralik';

/**
 * Adds two quantities of one code. Undefined is the rest of the line, and includes a later number; after a number it is one
 * more piece.
 */
const addQuantities = (earlier: string | undefined, later: string | undefined): string | undefined =>
  earlier === undefined
    ? later
    : toBigOrZero(earlier)
        .plus(toBigOrZero(later ?? '1'))
        .toFixed();

/** Returns a collected code with the quantity that somebody has entered for it. */
export const withEnteredQuantity = (code: CollectedCode, miktar: string): CollectedCode => ({
  ...code,
  miktar,
  ...(canBeLabel(code.no) && { mayCountLabels: true }),
});

/**
 * Returns new rows with a further code, the newest first. A barcode or lot that is there gets the sum of both
 * quantities and stays in its place. A serial always gets a row of its own, even if it is there already, and so does a
 * label whose quantity was entered.
 */
export function withCollectedCode(
  rows: CollectedCode[],
  mode: CollectionMode,
  row: CollectedCode,
): CollectedCode[] {
  const turu = mode === 'Seri' ? 'S' : mode === 'Lot' ? 'L' : undefined;
  const isAlike = (one: CollectedCode) => one.no === row.no && !one.mayCountLabels && !row.mayCountLabels;
  const at = mode === 'Seri' ? -1 : rows.findIndex(isAlike);
  if (at < 0) return [{ ...row, ...(turu && { turu }) }, ...rows];
  return rows.with(at, { ...rows[at]!, miktar: addQuantities(rows[at]!.miktar, row.miktar) });
}

/** Takes the quantity that is typed after a code, in place of what this reading has added to the list. */
export class QuantityOfLastCode implements LastCode {
  /**
   * The code that was read last, the row that it has led to, and the one that it has replaced. Undefined if none was read.
   * `id`: 1 for the first code that was read here, 2 for the second.
   */
  private last?: {
    id: number;
    mode: CollectionMode;
    code: CollectedCode;
    row: CollectedCode;
    before?: CollectedCode;
  };

  constructor(private readonly collected: Observable<CollectedCode[]>) {}

  /** `removed` if the code's row was deleted or changed by hand. */
  get lastCodeState(): 'none' | 'done' | 'open' | 'removed' {
    const rows = this.collected.get();
    if (!this.last) return 'none';
    if (this.last.mode === 'Seri' || !rows.length) return 'done';
    return rows.includes(this.last.row) ? 'open' : 'removed';
  }

  get lastReadingId(): unknown {
    return this.last?.id;
  }

  /** The last code's row or, if that is gone, the uppermost one, which gets the number then. */
  get lastScan(): { name: string } | undefined {
    const row = this.lastCodeState === 'open' ? this.last!.row : this.collected.get()[0];
    return row && { name: row.no };
  }

  /** Adds a code to the list on the screen, or its quantity if it is there already. `id`: if it was read before. */
  collect(mode: CollectionMode, code: CollectedCode, id = (this.last?.id ?? 0) + 1): void {
    const rows = this.collected.get();
    const newRows = withCollectedCode(rows, mode, code);
    const row = newRows.find(one => !rows.includes(one))!;
    this.last = { id, mode, code, row, before: rows.find(one => !newRows.includes(one)) };
    this.collected.set(newRows);
  }

  setLastQuantity(quantity: string): () => void {
    const rows = this.collected.get();
    if (!rows.includes(this.last!.row)) {
      const [row, ...others] = rows as [CollectedCode, ...CollectedCode[]];
      const changed = withEnteredQuantity(row, quantity);
      this.collected.set([changed, ...others]);
      return () => this.collected.set(this.collected.get().map(one => (one === changed ? row : one)));
    }
    const { mode, code, id } = this.last!;
    const setCode = (changed: CollectedCode) => {
      const { row, before } = this.last!;
      const rows = this.collected.get().flatMap(one => (one === row ? (before ?? []) : one));
      this.collected.set(rows);
      this.collect(mode, changed, id);
    };
    setCode(withEnteredQuantity(code, quantity));
    return () => setCode(code);
  }
}

/**
 * Returns new rows with the serials or lots that were picked in their list. A lot that is there already gets the sum of
 * both quantities; one without a quantity takes what the line still lacks.
 */
export const withPickedNumbers = (
  rows: CollectedCode[],
  mode: CollectionMode,
  pickedRows: Row[],
): CollectedCode[] =>
  pickedRows.reduce<CollectedCode[]>(
    (all, { numarasi, selectedMiktar, _key }) =>
      withCollectedCode(
        all,
        mode,
        mode === 'Lot'
          ? { no: numarasi, miktar: selectedMiktar ? String(selectedMiktar) : undefined, serilot_key: _key }
          : { no: numarasi, miktar: '1' },
      ),
    rows,
  );

/**
 * Returns how much of a line each lot takes, in `quantities`, and how much of the line is left without a lot, in
 * `remaining`. A lot takes the quantity that was typed or, without one, as much of the rest as it holds, the first read
 * first. `held`: what the warehouse holds, by the lot's number.
 */
export function divideAmongLots(
  rows: readonly CollectedCode[],
  quantityWithoutLot: string,
  held: Readonly<Record<string, Big | undefined>>,
): { quantities: Map<CollectedCode, Big>; remaining: Big } {
  let remaining = toBigOrZero(quantityWithoutLot).minus(sumField(rows, 'miktar'));
  const quantities = new Map<CollectedCode, Big>();
  for (const row of rows.toReversed()) {
    const quantity =
      row.miktar === undefined ? quantityOfLot(remaining, held[row.no]) : toBigOrZero(row.miktar);
    if (row.miktar === undefined) remaining = remaining.minus(quantity);
    quantities.set(row, quantity);
  }
  return { quantities, remaining };
}

/** Returns the server's name for what is collected in this mode. */
export const codeKindOf = (mode: CollectionMode) =>
  mode === 'Barkod' ? 'multi_barcode' : mode === 'SeriAralik' ? 'serial_interval' : 'multi_serial';

/** A line whose serials or lots are entered. */
export interface TrackedLine {
  type: SifType;
  turu: string;
  productKey: Key;
  /** The warehouse that the line's goods are in. */
  warehouseKey: Key;
  /** What the line still lacks lots for. Of a line with serials only the unit counts. */
  lots?: LotSelection;
}

/** Returns what the list of serials needs to know of a line. The list of lots needs `lots`, too. */
export const trackedLineOf = (
  { setup, session }: Pick<DocumentContext, 'setup' | 'session'>,
  line: AnyDocumentLine,
): TrackedLine => ({
  type: setup.type,
  turu: setup.turu,
  productKey: keyOf(productOrServiceOf(line)),
  warehouseKey: warehouseKeyOf(setup, session.document, line),
});

/** Conditions for the list of serials or lots. */
interface NumberQuery {
  filters: ListFilterEntry[];
  params?: Row;
}

/**
 * Returns the conditions for the list of serials that this line can have: those in its warehouse if goods leave, those
 * that are out or new if they come in.
 */
function serialQuery({ type, turu, productKey, warehouseKey }: TrackedLine): NumberQuery {
  const serials = listFilter('turu', '=', 'S');
  const ofProduct = listFilter('_key_kalemturu', '=', productKey);
  const inWarehouse = listFilter('_key_sis_depo', '=', warehouseKey);
  if (type === 'MAL') {
    if (turu === '5') return { filters: [serials, listFilter('durumu', '=', '-1')] };
    if (!['2', '6', '7', '8'].includes(turu))
      return { filters: [serials, listFilter('durumu', '=', '1'), ofProduct] };
    // Serials of the product that are out, and new ones.
    const ofProductAndState = [
      ['_key_kalemturu', '=', productKey],
      ...(turu === '2' || turu === '8' ? [['durumu', '=', '0']] : []),
    ];
    const either = { OR: [{ AND: ofProductAndState }, { AND: [['durumu', '=', '-1']] }] };
    return { filters: [serials], params: { __where: [{ AND: [{ AND: [['turu', '=', 'S']] }, either] }] } };
  }
  if (isIncoming(type, turu)) return { filters: [serials, listFilter('durumu', '<', '1')] };
  if (type === 'TEK' || type === 'SIP')
    return findSubKind(type, turu)?.side === 'S'
      ? { filters: [serials, listFilter('sldurumu', '=', '+ İçeride'), ofProduct] }
      : { filters: [serials, listFilter('sldurumu', '=', '0 Yeni')] };
  // Faulty goods can leave the warehouse, too.
  if (type === 'FAT' || type === 'IRS')
    return {
      filters: [serials, listFilter('sldurumu', 'IN', '+ İçeride, x Sorunlu'), ofProduct, inWarehouse],
    };
  return { filters: [serials, listFilter('durumu', '>=', '1'), ofProduct, inWarehouse] };
}

/**
 * Returns the conditions for the list of lots that this line can have: those of its product and, if goods come in, also
 * lots that belong to no product yet. Orders to suppliers only take new ones.
 */
function lotQuery({ type, turu, productKey }: TrackedLine): NumberQuery {
  if ((type === 'TEK' || type === 'SIP') && findSubKind(type, turu)?.side === 'A')
    return { filters: [listFilter('sldurumu', '=', '0 Yeni')] };
  const bringsGoodsIn = type === 'MAL' ? ['2', '5', '6', '7'].includes(turu) : isIncoming(type, turu);
  return {
    filters: [
      bringsGoodsIn
        ? listFilter('_key_kalemturu', 'IN', `${productKey},0`)
        : listFilter('_key_kalemturu', '=', productKey),
    ],
  };
}

/** Returns the conditions for the list in which serials or lots are picked for this line. */
export const serialOrLotQuery = (mode: 'Seri' | 'Lot', line: TrackedLine): NumberQuery =>
  mode === 'Seri' ? serialQuery(line) : lotQuery(line);

/** Returns whether an invoice or dispatch note brings goods in, so that their serials needn't be known yet. */
export const isIncoming = (type: SifType, turu: string): boolean =>
  (type === 'FAT' || type === 'IRS') && goodsDirection(type, turu) === 'in';
