import type { Observable } from '@/core/cell';
import { sameKey } from '@/core/keys';
import { Big, sumField, toBig, toBigOrZero } from '@/core/numbers';
import type { ListBody, ListContext, Row } from './types';

export interface Ticked {
  /** The ticked rows in the order of ticking, each with the quantity, unit and discount entered beside it. */
  selected: Row[];
}

/** Which rows of an open list are ticked, to be handed to the screen that opened it, and what is entered beside them. */
export class Ticks {
  constructor(
    private readonly shown: Observable<Ticked>,
    private readonly pick: ListBody<any, any>['pick'],
    private readonly idOf: (row: Row) => string,
    private readonly context: () => ListContext,
    /** What the scanned code stands for that found the rows, such as a whole box. */
    private readonly scanned: () => Promise<Partial<Row> | undefined> | undefined,
  ) {}

  private get rows(): Row[] {
    return this.shown.get().selected;
  }

  has = (row: Row): boolean => this.rows.some(one => this.idOf(one) === this.idOf(row));

  /** Ticks a row or takes the tick away. */
  toggle(row: Row): void {
    const others = this.rows.filter(item => this.idOf(item) !== this.idOf(row));
    const isTicked = others.length < this.rows.length;
    if (isTicked) this.shown.change({ selected: others });
    else this.tick(row);
  }

  private tick(row: Row): void {
    const list = this.context();
    const ticked = { ...picked(row, list.screenParams.props, this.rows), ...this.pick?.count?.(row, list) };
    this.shown.change({ selected: [...this.rows, ticked] });
    void this.pickAsScanned(ticked);
  }

  /** A box that was scanned is picked as a box, unless the user has entered something else by the time this is known. */
  private async pickAsScanned(ticked: Row): Promise<void> {
    const { _key, ...values } = (await this.scanned()) ?? {};
    if (sameKey(_key, ticked._key) && this.rows.includes(ticked)) this.adjust(ticked, values);
  }

  /** Whether quantity, unit and discount are entered beside the ticked row. */
  takesCount(row: Row): boolean {
    const list = this.context();
    const { isRowChange, lots } = list.screenParams.props;
    return (Boolean(isRowChange) && (isCounted(row) || Boolean(lots))) || !!this.pick?.count?.(row, list);
  }

  /** Changes what is entered beside a ticked row. */
  adjust(row: Row, values: Partial<Row>): void {
    const id = this.idOf(row);
    this.shown.change({
      selected: this.rows.map(item => (this.idOf(item) === id ? { ...item, ...values } : item)),
    });
  }

  /** Those that are handed over: where every row takes a quantity, the ones that have got one. */
  given = (selected: Row[]): Row[] =>
    this.pick?.fill || this.context().screenParams.props.lots
      ? selected.filter(row => toBig(row.selectedMiktar)?.gt(0))
      : selected;
}

export const hasVariants = (row: Row): boolean => Number(row.ozelliksayisi) > 0;
/** Goods and services are picked with a quantity; what comes in variants gets its quantities there. */
const isCounted = (row: Row): boolean =>
  ('ozelliksayisi' in row && !hasVariants(row)) || 'hizmetkartkodu' in row;

/** Lots that are chosen for a line: so much of it has none yet, in the unit that they count in. */
export interface Lots {
  lacks: string;
  unit: string;
}

function picked(row: Row, { lots }: { lots?: Lots }, others: Row[]): Row {
  const item: Row = { ...row, selected: true };
  if (isCounted(row)) {
    item.birimList = [...(row.birim_listesi ?? [])];
    item.selectedBirim = row.anabirimkey;
    item.selectedMiktar = 1;
  } else if (lots) {
    const left = toBigOrZero(lots.lacks).minus(sumField(others, 'selectedMiktar'));
    // A line that lacks none gets one more.
    item.selectedMiktar = toBigOrZero(lots.lacks).gt(0) ? (left.gt(0) ? left : new Big(0)).toFixed() : '1';
  }
  return item;
}
