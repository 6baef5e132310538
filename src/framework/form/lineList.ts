import { Cell } from '@/core/cell';
import { hasKey, keyText, sameKey } from '@/core/keys';
import { isSame } from './template';
import type { Tab, Values } from './types';

export interface Line {
  /** Stays with the line while others come and go. */
  readonly id: number;
  readonly values: Values;
  readonly state: 'kept' | 'changed' | 'new';
  /** Value names that are sent when the line is. */
  readonly names: readonly string[];
  /** Lines of its own, once its form had them in hand. */
  readonly inner?: Readonly<Record<string, Lines>>;
}

/** What a line form hands back. */
export type LineResult = Pick<Line, 'values' | 'names' | 'inner'>;

const union = (...lists: (readonly string[])[]) => [...new Set(lists.flat())];
const ownNames = (values: Values) => Object.keys(values).filter(name => name !== '_key');

/** The lines of one tab: one list of what stands there now, and the keys of what was removed. */
export class Lines {
  readonly cell = new Cell<readonly Line[]>([]);
  readonly removed: unknown[] = [];
  private nextId = 1;

  /** @param fresh lines of a new record or a copy: whatever key they carry, the server doesn't know them */
  constructor(
    stored: readonly Values[],
    fresh: boolean,
    names?: (line: Values) => readonly string[],
    readonly tab?: Tab,
  ) {
    this.cell.set(stored.map(values => this.line(values, fresh ? 'new' : 'kept', names?.(values))));
  }

  /** For a line form: what it does to the lines counts only when it is accepted. */
  clone(): Lines {
    const copy = new Lines([], false, undefined, this.tab);
    copy.cell.set(this.list);
    copy.removed.push(...this.removed);
    copy.nextId = this.nextId;
    return copy;
  }

  /** As they stood when a copy of them was written. */
  static revive(list: readonly Line[], removed: readonly unknown[], tab?: Tab): Lines {
    const lines = new Lines([], false, undefined, tab);
    lines.cell.set(list.map(line => ({ ...line, id: lines.nextId++ })));
    lines.removed.push(...removed);
    return lines;
  }

  get list(): readonly Line[] {
    return this.cell.get();
  }

  get values(): Values[] {
    return this.list.map(line => line.values);
  }

  private line(values: Values, state: Line['state'], names: readonly string[] = ownNames(values)): Line {
    return { id: this.nextId++, values, state, names };
  }

  add({ values, names, inner }: LineResult): void {
    this.cell.set([...this.list, { ...this.line(values, 'new', names), inner }]);
  }

  /** Merges changes into a line, by its form or by a rule. A line that nothing changed stays untouched. */
  change(id: number, { values, names, inner }: LineResult): void {
    const line = this.list.find(one => one.id === id);
    if (!line) return;
    const same = names.every(name => isSame(line.values[name], values[name]));
    if (line.state !== 'new' && same && !Object.values(inner ?? {}).some(isTouched)) return;
    const next: Line = {
      id,
      values: { ...line.values, ...values },
      state: line.state === 'new' ? 'new' : 'changed',
      names: union(line.names, names),
      inner: inner ?? line.inner,
    };
    this.cell.set(this.list.map(one => (one === line ? next : one)));
  }

  /** @param among only lines that still stand there as they did then */
  changeEach(change: (line: Values, index: number) => Values | undefined, among = this.list): void {
    for (const [i, line] of this.list.entries()) {
      if (!among.includes(line)) continue;
      const values = change(line.values, i);
      if (values) this.change(line.id, { values, names: ownNames(values) });
    }
  }

  remove(id: number): void {
    const line = this.list.find(one => one.id === id);
    if (!line) return;
    this.forget(line);
    this.cell.set(this.list.filter(one => one !== line));
  }

  /** Other lines in place of all: one that comes again under its key is changed, those that don't are removed. */
  replace(all: readonly Values[]): void {
    const old = this.list;
    const next = all.map((values): Line => {
      const before = hasKey(values._key) && old.find(line => sameKey(line.values._key, values._key));
      if (!before || before.state === 'new') return this.line(values, 'new');
      return {
        ...before,
        values: { ...before.values, ...values },
        state: 'changed',
        names: union(before.names, ownNames(values)),
      };
    });
    const kept = new Set(next.map(line => keyText(line.values._key)));
    for (const line of old) if (!kept.has(keyText(line.values._key))) this.forget(line);
    this.cell.set(next);
  }

  private forget(line: Line): void {
    if (line.state !== 'new' && hasKey(line.values._key)) this.removed.push(line.values._key);
  }
}

const isTouched = (lines: Lines): boolean =>
  lines.removed.length > 0 || lines.list.some(line => line.state !== 'kept');
