import { hasKey, keyText, sameKey } from '@/core/keys';
import { Observable } from '@/core/observable';
import { isSameValue as means } from '@/framework/sending/compare';
import { type Conflict, findConflicts, joinGroups } from '@/framework/sending/merge';
import { isComputedField, isSameFieldValue, type Page, subpageOf, valueName } from './template';
import type { LinesTab, Values } from './types';

/** One line of a tab, as the form has it. */
export interface Line {
  /** Stays the same while the form is open, whatever happens to other lines. */
  readonly id: number;
  readonly values: Values;
  /** 'unchanged' and 'changed' lines are stored on the server, 'new' ones aren't. */
  readonly state: 'unchanged' | 'changed' | 'new';
  /** Names of the values that are sent with the line. */
  readonly names: readonly string[];
  /** The line's own lines, by their field. Only there once the line was opened in its form. */
  readonly inner?: Readonly<Record<string, LineList>>;
  /** Names of what the user has changed, in groups that are merged together. */
  readonly groups?: readonly (readonly string[])[];
}

/** What a line form hands back when the line is accepted. */
export interface LineResult extends Pick<Line, 'values' | 'names' | 'inner' | 'groups'> {
  /** Names of what the user has set, even if he has set it back. */
  typed?: readonly string[];
}

/** A line as it is stored in a draft. */
export type DraftLine = Omit<Line, 'inner'> & { readonly inner?: Readonly<Record<string, DraftLines>> };

/**
 * The lines of a tab as they are stored in a draft: only new, changed and removed ones. The others are read from the
 * server again. Devices store it, so its fields keep their names.
 */
export interface DraftLines<L = DraftLine> {
  list: L[];
  /** Keys of removed lines. */
  removed: unknown[];
  /** The changed and removed lines as they were read. */
  base: Values[];
}

/** Returns what `make` gives for the lines of each tab, under the same names. */
export const mapTabs = <A, B>(
  tabs: Readonly<Record<string, A>>,
  make: (lines: A, linesField: string) => B,
): Record<string, B> =>
  Object.fromEntries(
    Object.entries(tabs).map(([linesField, lines]) => [linesField, make(lines, linesField)]),
  );

const union = (...lists: (readonly string[])[]): string[] => [...new Set(lists.flat())];
const namesWithoutKey = (values: Values): string[] => Object.keys(values).filter(name => name !== '_key');

/**
 * Whether the line is stored, or was taken over from another record (`$of`). False for what the user has entered here.
 */
export const isStoredOrCopied = (line: Values): boolean => hasKey(line._key) || line.$of !== undefined;

/** Returns the names of the values that differ between two states of a line, without $ names. */
const changedNames = ({ values }: Line, before: Line): string[] =>
  union(Object.keys(values), Object.keys(before.values)).filter(
    name => !name.startsWith('$') && !isSameFieldValue(values[name], before.values[name]),
  );

/** The lines of one tab: how they stand now, and the keys of those that were removed. */
export class LineList {
  readonly observableLines = new Observable<readonly Line[]>([]);
  /** Keys of removed lines that the server still has. */
  readonly removed: unknown[] = [];
  private nextId = 1;
  /** The lines as the server sent them last, by key. */
  private baseLines = new Map<string, Values>();

  /**
   * Takes over the lines of a tab as they were read.
   * @param areUnsaved true for lines of a new record or a copy: all of them are then sent as new, whatever key they
   * have
   * @param namesToSend returns the names of the values that are sent with a line; if not given, all are
   */
  constructor(
    stored: readonly Values[],
    areUnsaved: boolean,
    private readonly namesToSend?: (line: Values) => readonly string[],
    readonly tab?: LinesTab,
  ) {
    this.observableLines.set(
      stored.map(values => this.createLine(values, areUnsaved ? 'new' : 'unchanged', namesToSend?.(values))),
    );
    if (!areUnsaved) this.setBaseLines(stored);
  }

  private setBaseLines(stored: readonly Values[]): void {
    this.baseLines = new Map(stored.map(line => [keyText(line._key), line]));
  }

  /**
   * Returns a copy that can be changed without changing this list. The form of a line works on a copy of the lines
   * within it, which replaces the original when the line is accepted.
   */
  clone(): LineList {
    const copy = new LineList([], false, this.namesToSend, this.tab);
    copy.observableLines.set(this.list);
    copy.removed.push(...this.removed);
    copy.nextId = this.nextId;
    copy.baseLines = this.baseLines;
    return copy;
  }

  /** Returns what a draft stores, also of the lines within other lines. Stores nothing itself. */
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

  /**
   * Returns a new list with the lines of a draft. Call `rebaseOnto` with the stored lines to add those that a draft
   * lacks.
   */
  static fromDraft(
    { list, removed, base }: DraftLines<Line>,
    tab?: LinesTab,
    namesOf?: LineList['namesToSend'],
  ): LineList {
    const lines = new LineList([], false, namesOf, tab);
    lines.observableLines.set(list.map(line => ({ ...line, id: lines.nextId++ })));
    lines.removed.push(...removed);
    lines.setBaseLines(base);
    return lines;
  }

  /**
   * Returns a new list: these lines, with what a draft has added, changed and removed on top. This list stays as it is.
   * Asks nobody, even if a colleague has changed the same: a save finds that.
   */
  withDraft(draft: DraftLines<Line>): LineList {
    const lines = LineList.fromDraft(draft, this.tab, this.namesToSend);
    lines.rebaseOnto([...this.baseLines.values()]);
    // The save needs the lines as they were when the user changed them, to find out what a colleague has changed since.
    for (const line of draft.base) lines.baseLines.set(keyText(line._key), line);
    return lines;
  }

  get list(): readonly Line[] {
    return this.observableLines.get();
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

  /**
   * Returns what both the user and a colleague have changed since the lines were read, also lines that one has changed
   * and the other removed; [] if there is nothing. Asks nobody and changes nothing. `stored`: the lines as the server
   * has them now. `path`: the tab's field, "m_kalemler".
   */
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
   * Takes over the lines as they are stored now and puts the user's changes on top, without a question. His new lines
   * stay; a line that he has changed and a colleague has removed becomes a new one. Does nothing if a stored line has
   * no key.
   * @param theirs conflicting values for which the colleague's change counts, as "m_kalemler/17/miktar"
   */
  rebaseOnto(stored: readonly Values[], path = '', theirs: ReadonlySet<string> = new Set()): void {
    const own = new Map(
      this.list.filter(line => line.state !== 'new').map(line => [keyText(line.values._key), line]),
    );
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
    this.observableLines.set([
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

  /**
   * For a conflict about lines that only make sense together: replaces all of them by the stored ones if `isTheirs`,
   * else keeps all of the user's. Asks nobody, as he has decided already. Sends nothing.
   */
  resolveAsWhole(stored: readonly Values[], isTheirs: boolean): void {
    const own = this.values;
    this.removed.splice(0);
    this.observableLines.set(
      stored.map(values => this.createLine(values, 'unchanged', this.namesToSend?.(values))),
    );
    this.setBaseLines(stored);
    if (!isTheirs) this.replaceAll(own);
  }

  /** Adds a new line at the end. */
  add({ values, names, inner }: LineResult): void {
    this.observableLines.set([...this.list, { ...this.createLine(values, 'new', names), inner }]);
  }

  /**
   * Merges values into a line, which then counts as changed (a new one stays new); the server gets it with the next
   * save. Does nothing if nothing differs or the line is gone. Runs no rules: call the form's `markAsChanged` next.
   * @param lineWhenOpened the line as its form got it: what rules have changed since then stays, unless the user has
   * changed the same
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
    // $ values are never sent.
    const changed = all.filter(name => !name.startsWith('$'));
    const next: Line = {
      id,
      values: { ...line.values, ...values },
      state: line.state === 'new' ? 'new' : 'changed',
      names: union(line.names, names),
      inner: inner ?? line.inner,
      groups: joinGroups([...(line.groups ?? []), ...(groups ?? [changed]), ...changed.map(name => [name])]),
    };
    this.observableLines.set(this.list.map(one => (one === line ? next : one)));
  }

  /**
   * Merges into each line what `change` returns for it, { miktar: '1' }; undefined leaves the line as it is. Sends
   * nothing and runs no rules.
   * @param linesWhenAsked leaves out lines that weren't among these, and those in which the user has changed the same
   * values since
   */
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

  /**
   * Removes a line from the form, without a question; the server removes it when the form is saved. Does nothing if the
   * line is gone. Runs no rules: call the form's `markAsChanged` next.
   */
  remove(id: number): void {
    const line = this.list.find(one => one.id === id);
    if (!line) return;
    this.noteRemoval(line);
    this.observableLines.set(this.list.filter(one => one !== line));
  }

  /**
   * Replaces all lines, without a question; the server learns of it with the next save. A given line with the key of a
   * stored one is merged into that, which then counts as changed; all others are added as new. Stored lines that aren't
   * among the given ones are removed.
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
    this.observableLines.set(next);
  }

  /** Notes the key of a removed line, so that the server is told. Does nothing for lines that were never stored. */
  private noteRemoval(line: Line): void {
    if (line.state !== 'new' && hasKey(line.values._key)) this.removed.push(line.values._key);
  }
}

/**
 * Returns a stored line (`now`) with the user's changes on top, except those for which the colleague's change counts
 * (`theirs`: paths such as "m_kalemler/17/miktar"). Changes neither of the two and asks nobody.
 */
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

/** Whether any line is new, changed or removed. */
export const hasChangedLines = (lines: LineList): boolean =>
  lines.removed.length > 0 || lines.list.some(line => line.state !== 'unchanged');
