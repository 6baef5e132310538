import { companyAndPeriodArguments } from '@/core/data';
import { type Key, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { type Big, formatNumber, toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import type { ShelfSlipDocumentLine, ShelfStockLevel } from '@/core/records/stock';
import { rowsOf } from '@/core/webservice';
import type { ScanCalls } from '@/framework/barcode/scanCalls';
import type { Movement, Row, Slip } from './slip';

/** A line of the slip's documents that isn't done. */
export interface Pick {
  row: ShelfSlipDocumentLine;
  left: Big;
  /** Where to go for it. */
  shelf: string;
}

const LINES = 'scf_rafyeri_fisi_belge_kalemleri_listele';
const PAGE = 200;
/** Each of the goods lies on several. */
const SHELVES = 2000;

const byShelf = (one: Pick, other: Pick): number =>
  Number(!one.shelf) - Number(!other.shelf) || one.shelf.localeCompare(other.shelf, 'tr', { numeric: true });

/** What a line still needs, in a few words. */
export const saidOf = ({ row, left, shelf }: Pick): string =>
  [shelf, row.stokkartaciklama, `${formatNumber(left)} ${row.birimadi ?? ''}`.trim()]
    .filter(Boolean)
    .join(' · ');

/** What the documents of a slip still want, in the order of the shelves. */
export class Picking {
  /** None before they are known. */
  readonly lines = new Observable<readonly Pick[] | undefined>(undefined);
  /** Grows with each line that is done: an answer from before knows nothing of it. */
  private taken = 0;

  constructor(
    private readonly slip: Slip,
    private readonly documents: readonly Key[],
    private readonly calls: ScanCalls,
  ) {}

  private query(params: Row, filters: Row[], offset = 0, limit = PAGE): Row {
    const { _key_sis_depo } = this.slip;
    const here = { _key_sis_depo, ...companyAndPeriodArguments() };
    return { filters, sorts: [], params: { ...params, ...here }, limit, offset };
  }

  private async open(): Promise<ShelfSlipDocumentLine[] | undefined> {
    const __where = [
      ['kalanmiktar', '>', '0'],
      ['rafyeritakibi', '=', 't'],
    ];
    const rows: ShelfSlipDocumentLine[] = [];
    for (;;) {
      const asked = this.query({ belgeKeys: this.documents, __where }, [], rows.length);
      const page: ShelfSlipDocumentLine[] | undefined = rowsOf(
        await this.calls.callWithRetry(LINES, asked, { onlyReads: true }),
      );
      if (!page) return undefined;
      rows.push(...page);
      if (page.length < PAGE) return rows;
    }
  }

  /** What is left now. Undefined: the server didn't say, and what was known stays. */
  async load(): Promise<readonly Pick[] | undefined> {
    const { taken } = this;
    const rows = await this.open();
    if (!rows) return undefined;
    const stocks = [...new Set(rows.map(row => keyText(row._key_scf_stokkart)))];
    const wanted = [{ field: '_key_scf_stokkart', operator: 'IN', value: stocks.join(',') }];
    // Without the shelves the list is still of use.
    const asked =
      stocks.length && this.calls.startReading(methods.rafYeriStokMiktar, this.query({}, wanted, 0, SHELVES));
    const there: ShelfStockLevel[] | undefined = asked ? rowsOf(await asked) : [];
    const shelfOf = (row: ShelfSlipDocumentLine): string =>
      there
        ?.filter(one => sameKey(one._key_scf_stokkart, row._key_scf_stokkart))
        .map(one => String(one.rafyerikodu))
        .sort((one, other) => one.localeCompare(other, 'tr', { numeric: true }))[0] ??
      row.rafyerikodu ??
      '';
    const open = rows.map(row => ({ row, left: toBigOrZero(row.kalanmiktar), shelf: shelfOf(row) }));
    const isOpen = ({ row }: Pick) => rows.some(one => sameKey(one._key_kalem, row._key_kalem));
    const done = (this.lines.get() ?? []).filter(pick => !isOpen(pick));
    open.sort(byShelf);
    if (taken === this.taken)
      this.lines.set([...open, ...done.map(pick => ({ ...pick, left: toBigOrZero(0) }))]);
    return open;
  }

  /** Notes how much of a line has been fetched. */
  took({ line, amount: much }: Movement): void {
    this.taken++;
    const lines = this.lines.get();
    this.lines.set(
      lines?.map(pick =>
        sameKey(pick.row._key_kalem, line._key_kalem)
          ? { ...pick, left: pick.left.minus(toBigOrZero(much)) }
          : pick,
      ),
    );
  }
}
