import { companyAndPeriodArguments } from '@/core/data';
import { type Key, keyText, type Row, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { type Big, formatNumber, toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import type { ShelfSlipDocumentLine, ShelfStockLevel } from '@/core/records/stock';
import { fetchAllPages, rowsOf } from '@/core/webservice';
import type { ScanCalls } from '@/framework/barcode/scanCalls';
import type { PendingMovement } from './pendingMovement';
import type { SlipHeader } from './slipHeader';

/** A line of the slip's documents, with what is left of it. */
export interface RemainingLine {
  row: ShelfSlipDocumentLine;
  /** Quantity that is still to be moved, in the line's unit. 0 once it is done. */
  left: Big;
  /** Code of the first shelf that the product lies on; "" if none is known. */
  shelf: string;
}

const LIST_METHOD = 'scf_rafyeri_fisi_belge_kalemleri_listele';
const PAGE_LENGTH = 200;
/** More quantities on shelves than these aren't read. Each product can lie on several shelves. */
const MAX_SHELF_LEVELS = 2000;

/** Sorts by shelf code; lines without a shelf come last. */
const compareByShelf = (one: RemainingLine, other: RemainingLine): number =>
  Number(!one.shelf) - Number(!other.shelf) || one.shelf.localeCompare(other.shelf, 'tr', { numeric: true });

/** Returns shelf, product and remaining quantity: "A-01-02 · Çay 500 gr · 3 Adet". */
export const describeRemainingLine = ({ row, left, shelf }: RemainingLine): string =>
  [shelf, row.stokkartaciklama, `${formatNumber(left)} ${row.birimadi ?? ''}`.trim()]
    .filter(Boolean)
    .join(' · ');

/** The lines of a slip's documents whose products are still to be moved, in the order of the shelves. */
export class RemainingLines {
  /**
   * The remaining lines by shelf, then those that were done since the screen was opened. Undefined until they have been
   * fetched.
   */
  readonly lines = new Observable<readonly RemainingLine[] | undefined>(undefined);
  /** Grows with each movement, so that an answer from before it isn't shown. */
  private changeCount = 0;

  constructor(
    private readonly header: SlipHeader,
    private readonly documentKeys: readonly Key[],
    private readonly calls: ScanCalls,
  ) {}

  /** Returns the arguments for one page of a list of the slip's warehouse. */
  private createQuery(params: Row, filters: Row[], offset = 0, limit = PAGE_LENGTH): Row {
    const { _key_sis_depo } = this.header;
    const common = { _key_sis_depo, ...companyAndPeriodArguments() };
    return { filters, sorts: [], params: { ...params, ...common }, limit, offset };
  }

  /**
   * Fetches all lines of the slip's documents that have something left and whose warehouse has shelves, page by page;
   * [] if there are none. Undefined if a page can't be read, which the user isn't told.
   */
  private fetchDocumentLines(): Promise<ShelfSlipDocumentLine[] | undefined> {
    const __where = [
      ['kalanmiktar', '>', '0'],
      ['rafyeritakibi', '=', 't'],
    ];
    return fetchAllPages(PAGE_LENGTH, async offset => {
      const query = this.createQuery({ belgeKeys: this.documentKeys, __where }, [], offset);
      return rowsOf(await this.calls.callWithRetry(LIST_METHOD, query, { onlyReads: true }));
    });
  }

  /**
   * Fetches the lines that aren't done yet, in the order of the shelves, and updates `lines`. Returns only them, [] if
   * all is done. Undefined without an answer: `lines` stays as it was, and the user isn't told.
   */
  async fetchRemainingLines(): Promise<readonly RemainingLine[] | undefined> {
    const { changeCount } = this;
    const rows = await this.fetchDocumentLines();
    if (!rows) return undefined;
    const productKeys = [...new Set(rows.map(row => keyText(row._key_scf_stokkart)))];
    const ofProducts = [{ field: '_key_scf_stokkart', operator: 'IN', value: productKeys.join(',') }];
    // The list is useful without the shelves, too, so this call isn't repeated.
    const levelsAnswer =
      productKeys.length &&
      this.calls.startReading(
        methods.rafYeriStokMiktar,
        this.createQuery({}, ofProducts, 0, MAX_SHELF_LEVELS),
      );
    const levels: ShelfStockLevel[] | undefined = levelsAnswer ? rowsOf(await levelsAnswer) : [];
    const shelfOf = (row: ShelfSlipDocumentLine): string =>
      levels
        ?.filter(one => sameKey(one._key_scf_stokkart, row._key_scf_stokkart))
        .map(one => String(one.rafyerikodu))
        .sort((one, other) => one.localeCompare(other, 'tr', { numeric: true }))[0] ??
      row.rafyerikodu ??
      '';
    const remaining = rows.map(row => ({ row, left: toBigOrZero(row.kalanmiktar), shelf: shelfOf(row) }));
    const isRemaining = ({ row }: RemainingLine) => rows.some(one => sameKey(one._key_kalem, row._key_kalem));
    const done = (this.lines.get() ?? []).filter(line => !isRemaining(line));
    remaining.sort(compareByShelf);
    if (changeCount === this.changeCount)
      this.lines.set([...remaining, ...done.map(line => ({ ...line, left: toBigOrZero(0) }))]);
    return remaining;
  }

  /** Subtracts a movement's quantity from its line in `lines`, which the screen shows; a negative one is added. */
  subtractMoved({ line, amount: quantity }: PendingMovement): void {
    this.changeCount++;
    const lines = this.lines.get();
    this.lines.set(
      lines?.map(one =>
        sameKey(one.row._key_kalem, line._key_kalem)
          ? { ...one, left: one.left.minus(toBigOrZero(quantity)) }
          : one,
      ),
    );
  }
}
