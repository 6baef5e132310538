import { companyAndPeriodArguments } from '@/core/data';
import { type Key, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { type Big, formatNumber, toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import type { ShelfSlipDocumentLine, ShelfStockLevel } from '@/core/records/stock';
import { rowsOf } from '@/core/webservice';
import type { ScanCalls } from '@/framework/barcode/scanCalls';
import type { PendingMovement, Row, SlipHeader } from './slipDocuments';

/** A line of the slip's documents that isn't done. */
export interface RemainingLine {
  row: ShelfSlipDocumentLine;
  left: Big;
  /** Where to go for it. */
  shelf: string;
}

const LIST_METHOD = 'scf_rafyeri_fisi_belge_kalemleri_listele';
const PAGE_LENGTH = 200;
/** Each of the goods lies on several. */
const MAX_SHELF_LEVELS = 2000;

const compareByShelf = (one: RemainingLine, other: RemainingLine): number =>
  Number(!one.shelf) - Number(!other.shelf) || one.shelf.localeCompare(other.shelf, 'tr', { numeric: true });

/** What a line still needs, in a few words. */
export const describeRemainingLine = ({ row, left, shelf }: RemainingLine): string =>
  [shelf, row.stokkartaciklama, `${formatNumber(left)} ${row.birimadi ?? ''}`.trim()]
    .filter(Boolean)
    .join(' · ');

/** What the documents of a slip still want, in the order of the shelves. */
export class RemainingLines {
  /** None before they are known. */
  readonly lines = new Observable<readonly RemainingLine[] | undefined>(undefined);
  /** Grows with each line that is done: an answer from before knows nothing of it. */
  private changeCount = 0;

  constructor(
    private readonly header: SlipHeader,
    private readonly documents: readonly Key[],
    private readonly calls: ScanCalls,
  ) {}

  private createQuery(params: Row, filters: Row[], offset = 0, limit = PAGE_LENGTH): Row {
    const { _key_sis_depo } = this.header;
    const common = { _key_sis_depo, ...companyAndPeriodArguments() };
    return { filters, sorts: [], params: { ...params, ...common }, limit, offset };
  }

  private async fetchDocumentLines(): Promise<ShelfSlipDocumentLine[] | undefined> {
    const __where = [
      ['kalanmiktar', '>', '0'],
      ['rafyeritakibi', '=', 't'],
    ];
    const rows: ShelfSlipDocumentLine[] = [];
    for (;;) {
      const asked = this.createQuery({ belgeKeys: this.documents, __where }, [], rows.length);
      const page: ShelfSlipDocumentLine[] | undefined = rowsOf(
        await this.calls.callWithRetry(LIST_METHOD, asked, { onlyReads: true }),
      );
      if (!page) return undefined;
      rows.push(...page);
      if (page.length < PAGE_LENGTH) return rows;
    }
  }

  /** What is left now. Undefined: the server didn't say, and what was known stays. */
  async fetchRemainingLines(): Promise<readonly RemainingLine[] | undefined> {
    const { changeCount } = this;
    const rows = await this.fetchDocumentLines();
    if (!rows) return undefined;
    const productKeys = [...new Set(rows.map(row => keyText(row._key_scf_stokkart)))];
    const ofProducts = [{ field: '_key_scf_stokkart', operator: 'IN', value: productKeys.join(',') }];
    // Without the shelves the list is still of use.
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
    const done = (this.lines.get() ?? []).filter(pick => !isRemaining(pick));
    remaining.sort(compareByShelf);
    if (changeCount === this.changeCount)
      this.lines.set([...remaining, ...done.map(pick => ({ ...pick, left: toBigOrZero(0) }))]);
    return remaining;
  }

  /** Notes how much of a line has been fetched. */
  subtractMoved({ line, amount: quantity }: PendingMovement): void {
    this.changeCount++;
    const lines = this.lines.get();
    this.lines.set(
      lines?.map(pick =>
        sameKey(pick.row._key_kalem, line._key_kalem)
          ? { ...pick, left: pick.left.minus(toBigOrZero(quantity)) }
          : pick,
      ),
    );
  }
}
