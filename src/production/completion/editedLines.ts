import { hasKey, sameKey } from '@/core/keys';
import { Observable } from '@/core/observable';
import type { OrderToComplete, OrderToCompleteLine } from '@/core/records/production';
import {
  adoptStoredKeys,
  type CompletionLine,
  countTimesStored,
  fillFromPlan,
  mergeStoredLines,
  scaleToProduced,
  withChangedValue,
} from './completionLines';

/** A line that was just read, before it has got its id on this device. */
export type ReadLine = Omit<CompletionLine, 'id'>;

/** The lines of an order on the completion screen, with the user's unsaved changes. Sends nothing. */
export class EditedLines {
  /** The lines as they are shown. */
  readonly shown = new Observable<readonly CompletionLine[]>([]);
  /** Keys of stored lines that the user has removed since the last save. */
  removedKeys: readonly unknown[] = [];
  /** The user has changed lines since the last save. */
  hasUnsavedChanges = false;
  private lastId = 0;

  /** All lines as they are now, also those that aren't saved. */
  get values(): OrderToCompleteLine[] {
    return this.shown.get().map(line => line.values);
  }

  private withIds = (lines: readonly ReadLine[]): CompletionLine[] =>
    lines.map(line => ({ ...line, id: ++this.lastId }));

  /** Shows lines as they were read, in place of the present ones, whose unsaved changes are gone. */
  replaceAll(lines: readonly ReadLine[]): void {
    this.removedKeys = [];
    this.hasUnsavedChanges = false;
    this.shown.set(this.withIds(lines));
  }

  /** Shows the lines of a draft, with the keys of those that were removed in it, as unsaved changes. */
  restore(lines: readonly CompletionLine[], removedKeys: readonly unknown[]): void {
    this.lastId = Math.max(0, ...lines.map(line => line.id));
    this.removedKeys = removedKeys;
    this.change(lines);
  }

  /** Call it when all changes are stored. What was sent counts as read, so that later changes of others are noticed. */
  markAsSaved(): void {
    this.hasUnsavedChanges = false;
    this.shown.set(this.shown.get().map(line => ({ ...line, read: line.values })));
  }

  // ---- what the user does -------------------------------------------------------------------------

  /** Shows these lines as changed by the user. */
  private change(lines: readonly CompletionLine[]): void {
    this.hasUnsavedChanges = true;
    this.shown.set(lines);
  }

  /**
   * Replaces the values of one line by what `change` returns. If that changes its real quantity, the line doesn't follow
   * the plan any more.
   */
  private updateLine(id: number, change: (values: OrderToCompleteLine) => OrderToCompleteLine): void {
    this.change(
      this.shown.get().map(line => {
        if (line.id !== id) return line;
        const values = change(line.values);
        const isTyped = values.miktar_gercek !== line.values.miktar_gercek;
        return { ...line, values, isPlanned: line.isPlanned && !isTyped };
      }),
    );
  }

  /** Sets a quantity or dimension that the user has typed, with all that follows from it. */
  changeValue = (id: number, field: keyof OrderToCompleteLine, value: unknown): void =>
    this.updateLine(id, values => withChangedValue(values, field, value));
  /** Takes over a line that was changed in its own form. */
  replaceLine = (id: number, values: OrderToCompleteLine): void => this.updateLine(id, () => values);
  /** Adds a new line at the end. */
  addLine = (values: OrderToCompleteLine): void =>
    this.change([...this.shown.get(), ...this.withIds([{ values }])]);

  /** Removes a line without asking. A stored one is deleted on the server with the next save. */
  removeLine(id: number): void {
    const line = this.shown.get().find(one => one.id === id);
    if (!line) return;
    if (hasKey(line.values._key)) this.removedKeys = [...this.removedKeys, line.values._key];
    this.change(this.shown.get().filter(one => one !== line));
  }

  /** Fills in the planned quantities where none were entered. */
  fillFromPlan = (): void =>
    this.change(this.shown.get().map(line => ({ ...line, values: fillFromPlan(line.values) })));
  /** Computes the materials from what was made, except those that somebody has counted. */
  scaleToProduced = (): void => this.change(scaleToProduced(this.shown.get()));
  /** Computes only this material from what was made, also if somebody has counted it. */
  scaleLineToProduced = (id: number): void =>
    this.change(scaleToProduced(this.shown.get(), line => line.id === id));

  // ---- comparing with the server ------------------------------------------------------------------

  private isRemoved = ({ _key }: OrderToCompleteLine): boolean =>
    this.removedKeys.some(key => sameKey(key, _key));

  /**
   * Recognises new lines that a save without an answer has stored after all. The next save changes those and doesn't add
   * them again.
   */
  adoptStoredKeys(order: OrderToComplete): void {
    const stored = order.__kalemler.filter(one => !this.isRemoved(one));
    this.shown.set(adoptStoredKeys(this.shown.get(), stored));
  }

  /** Returns the lines of an order that was just read which are neither shown nor removed here: others have added them. */
  findLinesOfOthers = (order: OrderToComplete): OrderToCompleteLine[] =>
    order.__kalemler.filter(
      one => !this.isRemoved(one) && !this.values.some(({ _key }) => sameKey(_key, one._key)),
    );

  /**
   * Takes over what others have changed in the shown lines, and adds `linesOfOthers`. The user's own changes stay.
   * Returns all stored lines whose quantity he hasn't seen yet.
   */
  merge(order: OrderToComplete, linesOfOthers: readonly ReadLine[]): OrderToCompleteLine[] {
    const { lines, changedByOthers } = mergeStoredLines(this.shown.get(), order.__kalemler);
    this.shown.set([...lines, ...this.withIds(linesOfOthers)]);
    return [...changedByOthers, ...linesOfOthers.map(line => line.values)];
  }

  /**
   * Returns how often an order that was just read has the lines as they are shown here: 1 if they are stored, 2 if the
   * network has stored new lines twice, 0 if one has another quantity, is missing, or was removed here and is still
   * there.
   */
  countTimesStoredIn = ({ __kalemler: stored }: OrderToComplete): number =>
    stored.some(this.isRemoved)
      ? 0
      : countTimesStored(
          this.shown.get(),
          stored,
          this.values.map(line => line._key),
        );
}
