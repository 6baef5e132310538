import { sameKey } from '@/core/keys';
import { Big, sumField, toBig, toBigOrZero } from '@/core/numbers';
import type { Observable } from '@/core/observable';
import type { ListBody, ListContext, Row } from './types';

export interface SelectionState {
  /** The ticked rows in the order of ticking, each with the quantity, unit and discount entered beside it. */
  selected: Row[];
}

/** Which rows of an open list are ticked, to be handed to the screen that opened it, and what is entered beside them. */
export class RowSelection {
  constructor(
    private readonly stateCell: Observable<SelectionState>,
    private readonly pick: ListBody<any, any>['pick'],
    private readonly idOf: (row: Row) => string,
    private readonly context: () => ListContext,
    /** What the scanned code stands for that found the rows, such as a whole box. */
    private readonly fetchScannedQuantity: () => Promise<Partial<Row> | undefined> | undefined,
  ) {}

  private get selectedRows(): Row[] {
    return this.stateCell.get().selected;
  }

  has = (row: Row): boolean => this.selectedRows.some(one => this.idOf(one) === this.idOf(row));

  /** Ticks a row or takes the tick away. */
  toggle(row: Row): void {
    const others = this.selectedRows.filter(item => this.idOf(item) !== this.idOf(row));
    const isTicked = others.length < this.selectedRows.length;
    if (isTicked) this.stateCell.change({ selected: others });
    else this.add(row);
  }

  private add(row: Row): void {
    const list = this.context();
    const ticked = {
      ...createSelectedRow(row, list.screenParams.props, this.selectedRows),
      ...this.pick?.quantityWhenSelected?.(row, list),
    };
    this.stateCell.change({ selected: [...this.selectedRows, ticked] });
    void this.applyScannedQuantity(ticked);
  }

  /** A box that was scanned is picked as a box, unless the user has entered something else by the time this is known. */
  private async applyScannedQuantity(ticked: Row): Promise<void> {
    const { _key, ...values } = (await this.fetchScannedQuantity()) ?? {};
    if (sameKey(_key, ticked._key) && this.selectedRows.includes(ticked)) this.updateRow(ticked, values);
  }

  /** Whether quantity, unit and discount are entered beside the ticked row. */
  takesQuantity(row: Row): boolean {
    const list = this.context();
    const { isRowChange, lots } = list.screenParams.props;
    return (
      (Boolean(isRowChange) && (isPickedWithQuantity(row) || Boolean(lots))) ||
      !!this.pick?.quantityWhenSelected?.(row, list)
    );
  }

  /** Changes what is entered beside a ticked row. */
  updateRow(row: Row, values: Partial<Row>): void {
    const id = this.idOf(row);
    this.stateCell.change({
      selected: this.selectedRows.map(item => (this.idOf(item) === id ? { ...item, ...values } : item)),
    });
  }

  /** Those that are handed over: where every row takes a quantity, the ones that have got one. */
  rowsToHandOver = (selected: Row[]): Row[] =>
    this.pick?.quantityOfEveryRow || this.context().screenParams.props.lots
      ? selected.filter(row => toBig(row.selectedMiktar)?.gt(0))
      : selected;
}

export const hasVariants = (row: Row): boolean => Number(row.ozelliksayisi) > 0;
/** Goods and services are picked with a quantity; what comes in variants gets its quantities there. */
const isPickedWithQuantity = (row: Row): boolean =>
  ('ozelliksayisi' in row && !hasVariants(row)) || 'hizmetkartkodu' in row;

/** Lots that are chosen for a line: so much of it has none yet, in the unit that they count in. */
export interface LotSelection {
  lacks: string;
  unit: string;
}

function createSelectedRow(row: Row, { lots }: { lots?: LotSelection }, others: Row[]): Row {
  const item: Row = { ...row, selected: true };
  if (isPickedWithQuantity(row)) {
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
