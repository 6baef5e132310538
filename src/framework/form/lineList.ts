import { hasKey, keyText, sameKey } from '@/core/keys';
import { Observable } from '@/core/observable';
import { isSameValue as means } from '@/framework/sending/compare';
import { type Conflict, findConflicts, joinGroups } from '@/framework/sending/merge';
import { isComputedField, isSameFieldValue, type Page, subpageOf, valueName } from './template';
import type { LinesTab, Values } from './types';

export interface Line {
  /** Stays with the line while others come and go. */
  readonly id: number;
  readonly values: Values;
  readonly state: 'unchanged' | 'changed' | 'new';
  /** Value names that are sent when the line is. */
  readonly names: readonly string[];
  /** Lines of its own, once its form had them in hand. */
  readonly inner?: Readonly<Record<string, LineList>>;
  /** What was changed of it, in groups that only make sense together. */
  readonly groups?: readonly (readonly string[])[];
}

/** What a line form hands back. */
export interface LineResult extends Pick<Line, 'values' | 'names' | 'inner' | 'groups'> {
  /** What the user has set there, also to what it was before. */
  typed?: readonly string[];
}

export type DraftLine = Omit<Line, 'inner'> & { readonly inner?: Readonly<Record<string, DraftLines>> };

/**
 * The lines of a tab as the device keeps them: only those that the user has touched. The others are read from the
 * server again.
 */
export interface DraftLines<L = DraftLine> {
  list: L[];
  removed: unknown[];
  /** The touched ones as they were read. */
  base: Values[];
}

/** The same done to the lines of each tab. */
export const mapTabs = <A, B>(tabs: Readonly<Record<string, A>>, make: (lines: A, linesField: string) => B) =>
  Object.fromEntries(
    Object.entries(tabs).map(([linesField, lines]) => [linesField, make(lines, linesField)]),
  );

const union = (...lists: (readonly string[])[]) => [...new Set(lists.flat())];
const namesWithoutKey = (values: Values) => Object.keys(values).filter(name => name !== '_key');

/** Stored, or taken over from another record (`$of`): not what the user has entered here. */
export const isStoredOrCopied = (line: Values): boolean => hasKey(line._key) || line.$of !== undefined;

/** What of a line is another than it was then. */
const changedNames = ({ values }: Line, before: Line) =>
  union(Object.keys(values), Object.keys(before.values)).filter(
    name => !name.startsWith('$') && !isSameFieldValue(values[name], before.values[name]),
  );

/** The lines of one tab: one list of what stands there now, and the keys of what was removed. */
export class LineList {
  readonly cell = new Observable<readonly Line[]>([]);
  readonly removed: unknown[] = [];
  private nextId = 1;
  /** The server's lines as they were read last, by their keys. */
  private baseLines = new Map<string, Values>();

  /** @param fresh lines of a new record or a copy: whatever key they carry, the server doesn't know them */
  constructor(
    stored: readonly Values[],
    fresh: boolean,
    private readonly namesToSend?: (line: Values) => readonly string[],
    readonly tab?: LinesTab,
  ) {
    this.cell.set(
      stored.map(values => this.createLine(values, fresh ? 'new' : 'unchanged', namesToSend?.(values))),
    );
    if (!fresh) this.setBaseLines(stored);
  }

  private setBaseLines(stored: readonly Values[]): void {
    this.baseLines = new Map(stored.map(line => [keyText(line._key), line]));
  }

  /** For a line form: what it does to the lines counts only when it is accepted. */
  clone(): LineList {
    const copy = new LineList([], false, this.namesToSend, this.tab);
    copy.cell.set(this.list);
    copy.removed.push(...this.removed);
    copy.nextId = this.nextId;
    copy.baseLines = this.baseLines;
    return copy;
  }

  /** For the copy on the device. */
  toJSON(): DraftLines {
    const list = this.list
      .filter(line => line.state !== 'unchanged')
      .map(line => ({ ...line, inner: line.inner && mapTabs(line.inner, lines => lines.toJSON()) }));
    const keys = [
      ...list.filter(line => line.state === 'changed').map(line => line.values._key),
      ...this.removed,
    ];
    return { list, removed: this.removed, base: keys.flatMap(key => this.baseLines.get(keyText(key)) ?? []) };
  }

  /** Makes the lines from a copy. Those that the user hadn't touched come with the next `rebase`. */
  static fromDraft(
    { list, removed, base }: DraftLines<Line>,
    tab?: LinesTab,
    namesOf?: LineList['namesToSend'],
  ): LineList {
    const lines = new LineList([], false, namesOf, tab);
    lines.cell.set(list.map(line => ({ ...line, id: lines.nextId++ })));
    lines.removed.push(...removed);
    lines.setBaseLines(base);
    return lines;
  }

  /** Puts what an earlier visit has changed on top of these lines. */
  withDraft(draft: DraftLines<Line>): LineList {
    const lines = LineList.fromDraft(draft, this.tab, this.namesToSend);
    lines.rebaseOnto([...this.baseLines.values()]);
    // Keeps the lines as they were when the user changed them: so the save finds out what a colleague has changed
    // too.
    for (const line of draft.base) lines.baseLines.set(keyText(line._key), line);
    return lines;
  }

  get list(): readonly Line[] {
    return this.cell.get();
  }

  get values(): Values[] {
    return this.list.map(line => line.values);
  }

  private createLine(
    values: Values,
    state: Line['state'],
    names: readonly string[] = namesWithoutKey(values),
  ): Line {
    return { id: this.nextId++, values, state, names };
  }

  /** What both the user and a colleague have changed since the lines were read. */
  findConflicts(stored: readonly Values[], path: string, page?: Page): Conflict[] {
    const isNeverAsked = (name: string) =>
      isComputedField(page?.alanlar.find(field => valueName(field.fieldname) === name));
    const there = new Map(stored.map(line => [keyText(line._key), line]));
    const removed = this.removed.flatMap((key): Conflict[] => {
      const [base, now] = [this.baseLines.get(keyText(key)), there.get(keyText(key))];
      const changed = base && now ? namesWithoutKey(now).filter(name => !means(now[name], base[name])) : [];
      return changed.length ? [{ path: `${path}/${keyText(key)}`, names: [], theirs: now }] : [];
    });
    const changed = this.list.flatMap((line): Conflict[] => {
      if (line.state !== 'changed') return [];
      const { values: mine, groups = [] } = line;
      const at = `${path}/${keyText(mine._key)}`;
      const now = there.get(keyText(mine._key));
      if (!now) return [{ path: at, names: [], mine }];
      const base = this.baseLines.get(keyText(mine._key)) ?? {};
      return [
        ...findConflicts({ base, mine, groups, isNeverAsked }, now).map(names => ({
          path: at,
          names,
          mine,
          theirs: now,
        })),
        ...Object.entries(line.inner ?? {}).flatMap(([linesField, lines]) =>
          lines.findConflicts(now[linesField] ?? [], `${at}/${linesField}`, subpageOf(page, linesField)),
        ),
      ];
    });
    return [...removed, ...changed];
  }

  /**
   * Puts the user's changes on top of the lines as they are stored now.
   * @param theirs paths of what both have changed and shall be as the colleague has set it
   */
  rebaseOnto(stored: readonly Values[], path = '', theirs: ReadonlySet<string> = new Set()): void {
    const own = new Map(
      this.list.filter(line => line.state !== 'new').map(line => [keyText(line.values._key), line]),
    );
    // Lines without keys can't be told from one another: they stay as the user has left them.
    if (stored.some(line => !hasKey(line._key)) || own.has('')) return;
    const next = stored.flatMap((now): Line[] => {
      const key = keyText(now._key);
      const line = own.get(key);
      own.delete(key);
      const at = `${path}/${key}`;
      const isGone = this.removed.some(one => sameKey(one, key)) && !theirs.has(at);
      if (!line) return isGone ? [] : [this.createLine(now, 'unchanged', this.namesToSend?.(now))];
      return [line.state === 'unchanged' ? { ...line, values: now } : mergeLine(line, now, at, theirs)];
    });
    const lost = [...own].filter(([key, line]) => line.state === 'changed' && !theirs.has(`${path}/${key}`));
    const fresh = this.list.filter(line => line.state === 'new');
    this.cell.set([
      ...next,
      ...lost.map(([, line]): Line => ({ ...line, state: 'new', names: namesWithoutKey(line.values) })),
      ...fresh,
    ]);
    const keys = new Set(next.map(line => keyText(line.values._key)));
    const removed = this.removed.filter(
      key => !keys.has(keyText(key)) && stored.some(one => sameKey(one._key, key)),
    );
    this.removed.splice(0, this.removed.length, ...removed);
    this.setBaseLines(stored);
  }

  /** For lines that only make sense together: takes either all of the stored ones or all of the user's. */
  resolveAsWhole(stored: readonly Values[], isTheirs: boolean): void {
    const own = this.values;
    this.removed.splice(0);
    this.cell.set(stored.map(values => this.createLine(values, 'unchanged', this.namesToSend?.(values))));
    this.setBaseLines(stored);
    if (!isTheirs) this.replaceAll(own);
  }

  add({ values, names, inner }: LineResult): void {
    this.cell.set([...this.list, { ...this.createLine(values, 'new', names), inner }]);
  }

  /**
   * Merges changes into a line, by its form or by a rule. A line that nothing changed stays untouched.
   * @param lineWhenOpened the line as its form has got it: what came into it since stays, where the user had no hand in that
   */
  change(
    id: number,
    { values: given, names, inner, groups, typed = [] }: LineResult,
    lineWhenOpened?: Line,
  ): void {
    const line = this.list.find(one => one.id === id);
    if (!line) return;
    const since = lineWhenOpened && lineWhenOpened !== line ? changedNames(line, lineWhenOpened) : [];
    const own = new Set([...(groups ?? [names]).flat(), ...typed]);
    const kept = since.some(name => own.has(name)) ? [] : since;
    const values = { ...given, ...Object.fromEntries(kept.map(name => [name, line.values[name]])) };
    const all = names.filter(name => !isSameFieldValue(line.values[name], values[name]));
    if (line.state !== 'new' && !all.length && !Object.values(inner ?? {}).some(hasChangedLines)) return;
    // Values with a $ aren't sent.
    const changed = all.filter(name => !name.startsWith('$'));
    const next: Line = {
      id,
      values: { ...line.values, ...values },
      state: line.state === 'new' ? 'new' : 'changed',
      names: union(line.names, names),
      inner: inner ?? line.inner,
      groups: joinGroups([...(line.groups ?? []), ...(groups ?? [changed]), ...changed.map(name => [name])]),
    };
    this.cell.set(this.list.map(one => (one === line ? next : one)));
  }

  /** @param linesWhenAsked only lines that stood there then, unless the user has changed the same of them since */
  changeEach(change: (line: Values, index: number) => Values | undefined, linesWhenAsked = this.list): void {
    for (const [i, line] of this.list.entries()) {
      const then = linesWhenAsked.find(one => one.id === line.id);
      const values = then && change(line.values, i);
      if (!values) continue;
      const since = then === line ? [] : changedNames(line, then);
      const own = (line.groups ?? []).filter(group => group.some(name => since.includes(name)));
      if (union(since, ...own).some(name => name in values)) continue;
      this.change(line.id, { values, names: namesWithoutKey(values) });
    }
  }

  remove(id: number): void {
    const line = this.list.find(one => one.id === id);
    if (!line) return;
    this.noteRemoval(line);
    this.cell.set(this.list.filter(one => one !== line));
  }

  /**
   * Puts other lines in place of all. One with the key of a present line changes that; present lines that don't come
   * again are removed.
   */
  replaceAll(all: readonly Values[]): void {
    const old = this.list;
    const next = all.map((values): Line => {
      const before = hasKey(values._key) && old.find(line => sameKey(line.values._key, values._key));
      if (!before || before.state === 'new') return this.createLine(values, 'new');
      return {
        ...before,
        values: { ...before.values, ...values },
        state: 'changed',
        names: union(before.names, namesWithoutKey(values)),
        groups: [namesWithoutKey(values)],
      };
    });
    const kept = new Set(next.map(line => keyText(line.values._key)));
    for (const line of old) if (!kept.has(keyText(line.values._key))) this.noteRemoval(line);
    this.cell.set(next);
  }

  private noteRemoval(line: Line): void {
    if (line.state !== 'new' && hasKey(line.values._key)) this.removed.push(line.values._key);
  }
}

/** The stored line with the user's changes on top. */
function mergeLine(line: Line, now: Values, path: string, theirs: ReadonlySet<string>): Line {
  const groups = (line.groups ?? []).map(group => group.filter(name => !theirs.has(`${path}/${name}`)));
  const mine = Object.fromEntries(groups.flat().map(name => [name, line.values[name]]));
  const inner = Object.entries(line.inner ?? {}).map(([linesField, lines]) => {
    const own = lines.clone();
    own.rebaseOnto(now[linesField] ?? [], `${path}/${linesField}`, theirs);
    return [linesField, own] as const;
  });
  const kept = Object.entries(line.values).filter(([name]) => name.startsWith('$'));
  return {
    ...line,
    values: {
      ...now,
      ...Object.fromEntries(kept),
      ...mine,
      ...Object.fromEntries(inner.map(([linesField, own]) => [linesField, own.values])),
    },
    inner: line.inner && Object.fromEntries(inner),
    groups,
  };
}

export const hasChangedLines = (lines: LineList): boolean =>
  lines.removed.length > 0 || lines.list.some(line => line.state !== 'unchanged');
