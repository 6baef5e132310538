import { sameKey } from '@/core/keys';
import { sumField, toBig, toBigOrZero } from '@/core/numbers';
import type { Observable } from '@/core/observable';
import { quantityOfLot } from '@/framework/session/lineInfo';
import type { ListBody, ListContext, Row } from './types';

export interface SelectionState {
  /**
   * The selected rows in the order of selection, each with the quantity, unit and discount that were entered beside it.
   */
  selected: Row[];
}

/** The rows that are selected in an open list, to be handed to the screen that has opened it. */
export class RowSelection {
  constructor(
    private readonly observableState: Observable<SelectionState>,
    private readonly pick: ListBody<any, any>['pick'],
    private readonly idOf: (row: Row) => string,
    private readonly context: () => ListContext,
    /** Returns what the last scanned code stands for, such as a whole box. */
    private readonly fetchScannedQuantity: () => Promise<Partial<Row> | undefined> | undefined,
  ) {}

  private get selectedRows(): Row[] {
    return this.observableState.get().selected;
  }

  has = (row: Row): boolean => this.selectedRows.some(one => this.idOf(one) === this.idOf(row));

  /**
   * Returns a copy of the row with its first quantity and unit. Doesn't select it. The only selected row begins with the
   * quantity that the user had typed before he opened the list.
   */
  private createRow(row: Row, others: Row[]): Row {
    const list = this.context();
    const { props } = list.screenParams;
    const item = {
      ...createSelectedRow(row, props, others),
      ...this.pick?.quantityWhenSelected?.(row, list),
    };
    const isTypedFor = !!props.firstQuantity && !others.length && item.selectedMiktar !== undefined;
    return isTypedFor ? { ...item, selectedMiktar: props.firstQuantity } : item;
  }

  /** Selects these rows beside the others. */
  selectAll(rows: readonly Row[]): void {
    const ids = new Set(this.selectedRows.map(this.idOf));
    const selected = [...this.selectedRows];
    for (const row of rows) if (!ids.has(this.idOf(row))) selected.push(this.createRow(row, selected));
    this.observableState.change({ selected });
  }

  deselectAll(rows: readonly Row[]): void {
    const ids = new Set(rows.map(this.idOf));
    this.observableState.change({ selected: this.selectedRows.filter(row => !ids.has(this.idOf(row))) });
  }

  /**
   * Selects the row with its first quantity and unit or, if it is selected, takes it out of the selection. Asks
   * nothing. If a scanned code has found the row, the code's quantity and unit follow once the server has answered.
   */
  toggle(row: Row): void {
    const others = this.selectedRows.filter(item => this.idOf(item) !== this.idOf(row));
    const isSelected = others.length < this.selectedRows.length;
    if (isSelected) this.observableState.change({ selected: others });
    else this.add(row);
  }

  private add(row: Row): void {
    const selectedRow = this.createRow(row, this.selectedRows);
    this.observableState.change({ selected: [...this.selectedRows, selectedRow] });
    void this.applyScannedQuantity(selectedRow);
  }

  /**
   * Gives the row the unit and quantity of the scanned code, unless the user has changed them by the time that these
   * are known.
   */
  private async applyScannedQuantity(selectedRow: Row): Promise<void> {
    const { _key, ...values } = (await this.fetchScannedQuantity()) ?? {};
    if (sameKey(_key, selectedRow._key) && this.selectedRows.includes(selectedRow))
      this.updateRow(selectedRow, values);
  }

  /**
   * Returns whether quantity, unit and discount can be entered beside the row once it is selected. If the opening
   * screen wants quantities, that is so for lots, and for products and services without variants; besides for rows that
   * get a quantity by the list's definition.
   */
  takesQuantity(row: Row): boolean {
    const list = this.context();
    const { isRowChange, lots } = list.screenParams.props;
    return (
      (Boolean(isRowChange) && (isPickedWithQuantity(row) || Boolean(lots))) ||
      !!this.pick?.quantityWhenSelected?.(row, list)
    );
  }

  /**
   * Changes the quantity, unit or discount that is entered beside a selected row. Stores nothing. Does nothing if the
   * row isn't selected.
   */
  updateRow(row: Row, values: Partial<Row>): void {
    const id = this.idOf(row);
    this.observableState.change({
      selected: this.selectedRows.map(item => (this.idOf(item) === id ? { ...item, ...values } : item)),
    });
  }

  /**
   * Returns those of the selected rows that the opening screen gets. For lots all but those with a typed 0; where every
   * row has a quantity field, those above 0; in other lists all. The caller hands them over.
   */
  rowsToHandOver = (selected: Row[]): Row[] => {
    if (this.context().screenParams.props.lots)
      return selected.filter(row => !toBig(row.selectedMiktar)?.eq(0));
    return this.pick?.quantityOfEveryRow
      ? selected.filter(row => toBig(row.selectedMiktar)?.gt(0))
      : selected;
  };
}

export const hasVariants = (row: Row): boolean => Number(row.ozelliksayisi) > 0;
/**
 * Whether the row is a product or service, which gets a quantity. The quantities of products with variants are entered
 * for each variant.
 */
const isPickedWithQuantity = (row: Row): boolean =>
  ('ozelliksayisi' in row && !hasVariants(row)) || 'hizmetkartkodu' in row;

/** For choosing the lots of a line. */
export interface LotSelection {
  /**
   * Quantity of the line that has no lot yet. Undefined if nobody has entered how much the line is: then each lot is
   * asked for its own.
   */
  lacks?: string;
  /** Unit in which lots are counted. */
  unit: string;
  /** The goods leave the warehouse, so that a lot gives no more than it holds there. */
  isLimited?: boolean;
}

/**
 * Returns a copy of the row with the quantity that is entered beside it at first. A product or service gets 1 in the
 * main unit. A lot gets what the line still lacks after the `others`, at most what the lot holds if goods leave; '' if
 * that is nothing. Other rows get none.
 */
function createSelectedRow(row: Row, { lots }: { lots?: LotSelection }, others: Row[]): Row {
  const item: Row = { ...row, selected: true };
  if (isPickedWithQuantity(row)) {
    item.birimList = [...(row.birim_listesi ?? [])];
    item.selectedBirim = row.anabirimkey;
    item.selectedMiktar = 1;
  } else if (lots) {
    const left = toBigOrZero(lots.lacks).minus(sumField(others, 'selectedMiktar'));
    const quantity = quantityOfLot(left, lots.isLimited ? toBig(row.miktar) : undefined);
    // The line is full or the lot empty: only the user knows how much he wants.
    item.selectedMiktar = quantity.gt(0) ? quantity.toFixed() : '';
  }
  return item;
}
