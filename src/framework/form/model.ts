import { Cell } from '@/core/cell';
import { toJson } from '@/core/json';
import { hasKey, keyOf, sameKey } from '@/core/keys';
import { amount } from '@/core/numbers';
import { UNRESOLVED } from '@/ui/lookup/lookup';
import type { Sought } from '@/ui/lookup/NuvLookup';
import { type ScanEntry, ScanQueue } from '../barcode/queue';
import { type Clash, clashesOf, joined } from '../delivery/merge';
import { same } from '../delivery/same';
import type { Io, My, Session } from '../io';
import { isTouched, type KeptLines, type Line, Lines } from './lineList';
import { said } from './said';
import {
  choicesOf,
  type FieldDefinition,
  isEmpty,
  isMissing,
  isSame,
  isSet,
  type Page,
  valueName,
} from './template';
import type { By, Change, LiveForm, Look, Looks, Maybe, Patch, Rule, Sheet, Tab, Tie, Values } from './types';

interface FieldView {
  /** The definition with the form's looks laid over it: what the control is drawn from. */
  readonly field: FieldDefinition;
  readonly name: string;
  readonly value: any;
}

interface Field {
  readonly template: FieldDefinition;
  readonly name: string;
  readonly page: Page;
  look?: Look;
  shown: boolean;
  readonly cell: Cell<FieldView>;
}

export interface PageView {
  readonly page: Page;
  readonly title: string;
  /** Whole names of the fields that are shown. */
  readonly fields: readonly string[];
  /** Its lines; none on a page of fields. */
  readonly tab?: Tab;
}

interface Start {
  mode: LiveForm['mode'];
  copy?: boolean;
  index?: number;
  /** The record or line as it was read; empty for a new one. */
  record?: Values;
  row?: Values;
  opener?: Values;
  screen?: string;
  up?: FormModel;
  pages: Page[];
  /** Values that a new line takes over from the one before. */
  first?: Values;
  linesLocked?: boolean;
  /** A line that the server has never seen, and so none of its own lines either. */
  fresh?: boolean;
  /** A line's own lines as its form left them last. */
  inner?: Readonly<Record<string, Lines>>;
}

/** The lines of all tabs as they stood when an answer was asked for. */
type Before = ReadonlyMap<string, readonly Line[]>;

/** A typed code that is no record yet. */
type Coded = Sought & { since: number };

type Asked = Omit<Change, 'value' | 'index'>;

/** What the device keeps of an open form, beside its lines. */
export interface Typed {
  /** Of a new record all values; of a stored one what was changed, and how that was when it was read. */
  values: Values;
  base: Values;
  causes: Record<string, string>;
  userSet: Record<string, number>;
  givenAt: Record<string, number>;
  /** Places of the ties that have computed them. */
  computed: Record<string, number>;
  /** Codes that were no records yet. */
  sought: Record<string, Coded>;
  /** Fields that hadn't been left, and what stood there before. */
  typing?: [name: string, before: unknown][];
  /** What rules had no answer to yet. */
  asked?: Asked[];
  next: Record<string, Values>;
}

const names = (on: Rule['on']) => (typeof on === 'string' ? [on] : on);
const isWith = (tab: Tab | undefined) => (group: string[]) => !!tab?.with?.some(name => group.includes(name));
const isPress = (event: string) => event.startsWith('press:');
const isLineTag = (name: string) => name.startsWith('m_');
/** A line of a copied record, with its own lines: the server has never seen them. */
const asNew = (line: Values): Values => ({
  ...Object.fromEntries(
    Object.entries(line).map(([name, value]) => [
      name,
      isLineTag(name) && Array.isArray(value) ? value.map(asNew) : value,
    ]),
  ),
  _key: 0,
});
const isLinePage = (page: Page) => page.pagetype === 'Liste' || page.pagetype === 'CardList';

/**
 * One opened form or line form, without a screen. It owns its record: values, who set them, lines.
 * Looks follow from the values whoever set them; rules hear the user unless they say otherwise.
 */
export class FormModel implements LiveForm {
  readonly mode: LiveForm['mode'];
  readonly copy: boolean;
  readonly screen: string;
  readonly index: number;
  readonly v: Values = {};
  record: Values;
  readonly row: Values;
  readonly opener: Values;
  readonly up?: FormModel;
  readonly my: My;
  readonly may: LiveForm['may'];
  readonly par: LiveForm['par'];

  readonly pages = new Cell<readonly PageView[]>([]);
  readonly viewOnly: Cell<boolean>;
  /** A save failed for want of these fields: they say so until they are filled. */
  readonly demanding = new Cell(false);
  /** Anything that changed: for the few parts that watch the whole form. */
  readonly revision = new Cell(0);
  /** The user has typed something that no rule has heard of yet. */
  readonly edited = new Cell(0);
  /** Fields whose new values are on their way to the server, which holds them. */
  readonly unheard = new Cell<readonly string[]>([]);
  /** The lines may only be looked at, although the form can be changed. */
  readonly linesLocked: boolean;
  /** Set by the first patch that asks the form to close or to read another record. */
  readonly wish = new Cell<{ close?: true; load?: Values } | undefined>(undefined);
  /** The field to bring into view. */
  readonly target = new Cell<string | undefined>(undefined);
  /** How many answers of the server the form waits for. */
  readonly waiting = new Cell(0);
  /** The line that is open in a form of its own; without an id it is a new one. */
  editing?: { tag: string; line?: number; form: FormModel };
  /** What a new record began with. */
  private firsts: Values = {};
  /** First values of the next new line, by tab. */
  readonly next: Record<string, Values> = {};

  private readonly fields: Field[] = [];
  /** With the fields that aren't shown. */
  readonly template: Page[];
  private readonly tabs = new Map<string, Lines>();
  /** Value names that go out: shown at least once, or set by a rule. */
  private readonly given = new Set<string>();
  private readonly dropped = new Set<string>();
  private looks: Looks = {};
  /** Typed but not yet left, with what stood there before: rules haven't heard of it. */
  private readonly typing = new Map<string, unknown>();
  /** Field names with what they don't take: a typed code that is no record, half an address. */
  private readonly refused = new Map<string, string>();
  /** What stood in a field before the user changed it first. */
  private readonly before = new Map<string, unknown>();
  /** The user did something that shows in no field's own value: a line, a scan, a button that filled the form. */
  private worked = false;
  /** Buttons whose rules still run. */
  private readonly pressed = new Set<string>();
  /** What rules have still to say, and whether that can't change anything any more. */
  private readonly running = new Map<Promise<unknown>, () => boolean>();
  private readonly turns = new Map<Rule, number>();
  /** Counts what the user does. All that follows from a deed, however late, is as old as the deed. */
  private clock = 0;
  private readonly io: Io;
  private readonly fresh: boolean;
  /** When the user last set a value that still stands. */
  private readonly userSet = new Map<string, number>();
  /** When a value was last given, by whomever; one that a tie has computed is as old as what it follows from. */
  private readonly givenAt = new Map<string, number>();
  /** Typed codes that are no records yet, and when they were typed. */
  private readonly sought = new Map<string, Coded>();
  /** Changes of which something still follows, and whether that can't change anything any more. */
  private readonly asked = new Map<Asked, () => boolean>();
  /** Values that a tie has computed since they were given. */
  private readonly computed = new Map<string, Tie>();
  /** What the user did at a time, and which values have followed from what he did. */
  private readonly deeds = new Map<number, string>();
  private readonly causes = new Map<string, string>();
  /** What the user's changes are told from: the record as it was when he made them. */
  base: Values;

  constructor(
    readonly def: Sheet,
    start: Start,
    session: Session,
    io: (form: FormModel) => Io,
  ) {
    this.io = io(this);
    this.mode = start.mode;
    this.copy = start.copy ?? false;
    this.screen = start.screen ?? start.up?.screen ?? '';
    this.index = start.index ?? 0;
    this.record = start.record ?? {};
    this.base = this.record;
    this.row = start.row ?? {};
    this.opener = start.opener ?? {};
    this.up = start.up;
    this.my = session.my;
    this.may = session.may;
    this.par = session.par;
    this.viewOnly = new Cell(start.mode === 'View');
    this.linesLocked = start.linesLocked ?? false;
    this.template = structuredClone(start.pages);
    def.pages?.(this.template, this);
    this.fresh = start.fresh ?? false;
    this.readLines(start.inner);
    this.readValues(start.first);
    this.refresh();
  }

  get isNew(): boolean {
    return this.mode === 'New';
  }

  private get isCopied(): boolean {
    return this.copy || !!this.up?.isCopied;
  }

  // ---- first values -------------------------------------------------------------------------------

  private readLines(inner?: Readonly<Record<string, Lines>>): void {
    const fresh = this.isNew || this.copy || this.fresh;
    const pages = this.template.filter(isLinePage);
    const tags = new Set([
      ...(this.def.tabs ?? []).map(tab => tab.tag),
      ...pages.flatMap(page => page.tagname ?? []),
    ]);
    for (const tag of tags) {
      const tab = this.tab(tag);
      const fields = pages.find(page => page.tagname === tag)?.alanlar ?? [];
      let lines: Values[] = Array.isArray(this.record[tag]) ? this.record[tag] : [];
      if (this.isNew && !lines.length) lines = tab?.first?.(this) ?? [];
      const given = new Map<Values, string[]>();
      if (this.copy)
        lines = lines.map((line, i) => {
          const own = tab?.copy?.(line, i) ?? {};
          const all = Object.entries({ ...(tab?.keepKeys ? line : asNew(line)), ...own });
          const copied = Object.fromEntries(all.filter(([, value]) => value !== undefined));
          given.set(copied, Object.keys(own));
          return copied;
        });
      // A stored line sends what its form shows, a copied one all that the template knows of it and what the copy has set.
      const names = (line: Values) => [
        ...fields.filter(field => fresh || isSet(field.show)).flatMap(valueNames),
        ...(given.get(line) ?? []),
        ...(fresh ? Object.keys(line).filter(name => isLineTag(name) && Array.isArray(line[name])) : []),
      ];
      const whole = (tab?.send === 'whole' && !this.copy) || this.isNew || (fresh && !this.isCopied);
      const own = new Lines(lines, fresh, whole ? undefined : names, tab);
      this.tabs.set(tag, inner?.[tag]?.clone() ?? own);
    }
  }

  private readValues(carried?: Values): void {
    for (const page of this.template) {
      if (isLinePage(page)) continue;
      for (const template of page.alanlar ?? []) {
        const name = valueName(template.fieldname);
        const field = { template, name, page, shown: false, cell: undefined as unknown as Cell<FieldView> };
        field.cell = new Cell<FieldView>({ field: template, name, value: undefined });
        this.fields.push(field);
        for (const one of valueNames(template)) {
          if (!(one in this.v)) this.v[one] = this.isNew ? this.firstValue(template) : this.record[one];
        }
      }
    }
    this.recall();
    if (this.isNew) {
      this.firsts = { ...carried, ...this.def.first?.(this) };
      for (const [name, value] of Object.entries(this.firsts)) {
        if (value === undefined) continue;
        this.v[name] = value;
        this.given.add(name);
      }
    }
  }

  /** What a new line begins with has come late, or was put right in the form above. */
  beginAnew(carried?: Values): void {
    const before = this.firsts;
    this.firsts = { ...carried, ...this.def.first?.(this) };
    this.follow(before, this.firsts);
  }

  /** What has changed outside since the form was opened stands wherever nothing newer does. */
  follow(before: Values, now: Values): void {
    const set = Object.entries(now).filter(
      ([name, value]) => value !== undefined && !isSame(value, before[name]),
    );
    if (set.length) this.apply({ set: Object.fromEntries(set) }, 'form', 0, new Set());
  }

  /** A line knows what was given last when it was accepted; of a record that was read nobody does. */
  private recall(): void {
    const tied = (this.def.ties ?? [])
      .flatMap(tie => tie.of)
      .filter(name => !amount(this.record[name]).eq(0));
    const known: readonly string[] = this.record.$given ?? tied;
    for (const [at, name] of [...new Set(known)].entries()) this.givenAt.set(name, -1 - at);
    this.readComputed(this.record.$computed);
  }

  /** Of the values that follow from one another: the latest first, and which of them ties have computed. */
  get givenLast(): { $given: string[]; $computed: Record<string, number> } {
    return { $given: this.latest((this.def.ties ?? []).flatMap(tie => tie.of)), $computed: this.computedBy };
  }

  get typedNames(): string[] {
    return [...this.userSet.keys()];
  }

  /** By name the place of the tie. */
  private get computedBy(): Record<string, number> {
    return Object.fromEntries([...this.computed].map(([name, tie]) => [name, this.def.ties!.indexOf(tie)]));
  }

  private readComputed(by: Record<string, number> = {}): void {
    for (const [name, at] of Object.entries(by)) {
      const tie = this.def.ties?.[at];
      if (tie) this.computed.set(name, tie);
    }
  }

  private latest(some: readonly string[]): string[] {
    return [...new Set(some)].filter(this.timeOf).sort((a, b) => this.timeOf(b) - this.timeOf(a));
  }

  private firstValue(field: FieldDefinition): unknown {
    const name = valueName(field.fieldname);
    if (field.widgettype === 'lookup' || field.widgettype === 'mlookup') {
      const given = this.opener[name] ?? this.opener[field.targetresultkey ?? ''];
      if (given !== undefined) return field.widgettype === 'mlookup' ? [given].flat() : given;
    }
    if (field.default !== undefined && field.default !== null && field.default !== '') return field.default;
    return field.widgettype === 'combo' ? choicesOf(field)[0]?.[0] : undefined;
  }

  /** The form is there: what stands in it speaks once, to the rules that want to hear that. */
  async begin(): Promise<void> {
    const by: By = this.isNew ? 'form' : 'load';
    for (const rule of this.def.rules ?? []) {
      if (rule.by !== 'load' && !(rule.by === 'form' && by === 'form')) continue;
      const speaking = names(rule.on).filter(on => {
        const field = this.fieldOf(on);
        return !isEmpty(field?.template.widgettype, this.v[valueName(on)]);
      });
      void this.speak(rule, speaking.map(valueName), by);
    }
    this.fire('open');
    await this.settle();
  }

  /** One after the other, until somebody changes what the rule hears: that is newer. */
  private async speak(rule: Rule, fields: string[], by: By): Promise<void> {
    let turn = this.turns.get(rule);
    for (const field of fields) {
      if (this.turns.get(rule) !== turn) return;
      const work = this.run(rule, { field, value: this.v[field], by }, new Set(), 0);
      turn = this.turns.get(rule);
      await work;
    }
  }

  // ---- what the user does -------------------------------------------------------------------------

  /** A key press: kept at once, so that nothing typed can be lost; rules hear of it when the field is left. */
  type(fieldname: string, value: unknown): void {
    if (this.viewOnly.get()) return;
    const name = valueName(fieldname);
    const since = this.deed(name, this.sought.get(name)?.since);
    if (!this.typing.has(name)) this.typing.set(name, this.v[name]);
    if (!this.before.has(name)) this.before.set(name, this.v[name]);
    this.v[name] = value;
    this.given.add(name);
    this.userSet.set(name, since);
    this.givenAt.set(name, since);
    this.computed.delete(name);
    this.causes.set(name, name);
    this.show(name);
    this.edited.set(this.edited.get() + 1);
  }

  /**
   * A code is typed, and its record is still to come. However late that is, it is as old as the code: what was typed since is
   * newer. Without a code that is over.
   */
  seek(fieldname: string, sought?: Sought): void {
    const name = valueName(fieldname);
    const before = this.sought.get(name);
    if (!sought) this.sought.delete(name);
    else {
      const since = before?.text === sought.text ? before.since : ++this.clock;
      this.sought.set(name, { ...sought, since });
    }
    this.edited.set(this.edited.get() + 1);
  }

  /** Fields with codes that were typed before a time and are still looked up. */
  soughtBefore = (time: number): string[] =>
    [...this.sought].flatMap(([name, { since, problem }]) => (!problem && since < time ? name : []));

  soughtIn = (fieldname: string): Sought | undefined => this.sought.get(valueName(fieldname));

  /** When a value was given. */
  timeOf = (name: string): number => this.givenAt.get(name) ?? 0;

  /** The time of what follows from something that the user does. */
  private deed(what: string, since = ++this.clock): number {
    this.deeds.set(since, what);
    return since;
  }

  /** What is still on its way to the server, and what stands in fields that the user hasn't left yet. */
  get halfTyped(): Values {
    return Object.fromEntries(
      [...this.unheard.get(), ...this.typing.keys()].map(name => [name, this.v[name]]),
    );
  }

  /** The field was left. One that was left as it stood says nothing; a row picked again does. */
  leave(fieldname: string, row?: Values): void {
    const name = valueName(fieldname);
    const before = this.typing.get(name);
    this.sought.delete(name);
    if (!this.typing.delete(name) || (!row && this.isStill(name, before))) return;
    this.changed([{ field: name, value: this.v[name], by: 'user', row }], new Set(), this.timeOf(name));
  }

  /** Nothing has changed: a stored choice is a record, a new one its key. */
  private isStill(name: string, before: unknown): boolean {
    const now = this.v[name];
    if (isSame(before, now)) return true;
    return this.widget(name) === 'combo' && hasKey(keyOf(before)) && sameKey(keyOf(before), keyOf(now));
  }

  /** Both at once, for what is chosen rather than typed; in a lookup with its row. */
  choose(fieldname: string, value: unknown, row?: Values): void {
    this.sought.delete(valueName(fieldname));
    this.type(fieldname, value);
    this.leave(fieldname, row);
  }

  /** A value that the form got for itself, such as a number out of a series. */
  receive(fieldname: string, value: unknown): void {
    this.apply({ set: { [valueName(fieldname)]: value } }, 'form', ++this.clock, new Set());
  }

  /** 'press:<action>', 'tab:<page>': something happened that isn't a value. A button works once at a time. */
  fire(event: string, value?: unknown, index?: number): void {
    if (this.pressed.has(event)) return;
    const change: Change = { field: event, value, by: 'user', ...(index !== undefined && { index }) };
    const runs = (this.def.rules ?? [])
      .filter(rule => names(rule.on).includes(event))
      .flatMap(
        rule => this.run(rule, change, new Set(), isPress(event) ? this.deed(event) : ++this.clock) ?? [],
      );
    if (!runs.length || !isPress(event)) return;
    this.pressed.add(event);
    void Promise.all(runs).finally(() => this.pressed.delete(event));
  }

  /** Something was done that leaving the form would lose. */
  touch(tag?: string): void {
    this.worked = true;
    this.changed(
      tag ? [{ field: tag, value: this.lines(tag), by: 'user' }] : [],
      new Set(),
      this.deed(tag ?? ''),
    );
  }

  /** Leaving the form now would lose what the user has done. */
  get isTouched(): boolean {
    if (this.viewOnly.get()) return false;
    return (
      this.worked ||
      this.sought.size > 0 ||
      !!this.editing?.form.isTouched ||
      [...this.before].some(([name, value]) => !isSame(value, this.v[name]))
    );
  }

  /** A call that the user waits for. */
  async wait<T>(call: Promise<T>): Promise<T> {
    this.waiting.set(this.waiting.get() + 1);
    try {
      return await call;
    } finally {
      this.waiting.set(this.waiting.get() - 1);
    }
  }

  /** Codes on their way into the form, one after the other. */
  readonly scans = new ScanQueue((kind, [entry]) => this.scan({ ...entry, kind }));

  private async scan(value: ScanEntry): Promise<boolean> {
    let taken = false;
    for (const rule of this.def.rules ?? []) {
      if (!names(rule.on).includes('scan')) continue;
      const since = this.deed('scan');
      const before = this.allLines();
      const patch = await rule.run(this, this.io, { field: 'scan', value, by: 'user' });
      if (!patch) continue;
      taken = true;
      this.worked = true;
      this.apply(patch, 'form', since, new Set([rule]), before);
    }
    // Where codes name one thing, the last one counts.
    if (taken && this.def.scan?.quantity === false)
      for (const { id } of this.scans.failed) this.scans.drop(id);
    return taken;
  }

  /** Until every rule has had its say, also about the field that the user hasn't left yet. */
  async settle(): Promise<void> {
    for (const name of [...this.typing.keys()]) this.leave(name);
    await this.scans.settled();
    for (;;) {
      const awaited = [...this.running].flatMap(([work, isVain]) => (isVain() ? [] : work));
      if (!awaited.length) return;
      await Promise.race(awaited);
    }
  }

  // ---- rules --------------------------------------------------------------------------------------

  /** @param since when the user did what these changes follow from */
  private changed(changes: Change[], chain: ReadonlySet<Rule>, since: number): void {
    const all = [...changes, ...this.tied(changes, since)];
    this.refresh();
    for (const change of all) {
      for (const rule of this.def.rules ?? []) {
        if (chain.has(rule) || !names(rule.on).some(on => valueName(on) === change.field)) continue;
        const hears =
          change.by === 'user' || rule.by === 'load' || (rule.by === 'form' && change.by === 'form');
        if (hears) this.run(rule, change, chain, since);
      }
    }
  }

  /** What follows at once from values that belong together. One tie can lead to the next. */
  private tied(changes: Change[], since: number): Change[] {
    const ties = this.def.ties ?? [];
    const found: Change[] = [];
    for (const tie of ties.flatMap(() => ties)) {
      const { of, by = [], when, follow } = tie;
      const all = [...of, ...by];
      const causes = [...changes, ...found].filter(({ field }) => all.includes(field));
      // Opening a record computes nothing; a copy takes over the rates of its own day.
      const opens = !this.copy && causes.every(cause => cause.by === 'load') && !all.some(this.isChanged);
      if (!causes.length || opens || when?.(this) === false) continue;
      const given = this.latest(of).filter(name => this.computed.get(name) !== tie);
      for (const [name, value] of Object.entries(follow(this, given) ?? {})) {
        if (this.typing.has(name) || isSame(this.v[name], value)) continue;
        this.v[name] = value;
        this.given.add(name);
        this.userSet.delete(name);
        this.computed.set(name, tie);
        this.givenAt.set(name, this.timeOf(given[0] ?? ''));
        this.follows(name, since);
        found.push({ field: name, value, by: 'form' });
      }
    }
    return found;
  }

  /** Something has been done with it since the record was opened. */
  private isChanged = (name: string): boolean => this.timeOf(name) > 0;

  private allLines = (): Before => new Map([...this.tabs].map(([tag, { list }]) => [tag, list]));

  private run(rule: Rule, change: Change, chain: ReadonlySet<Rule>, deed: number): Promise<void> | undefined {
    // Its answer follows from all that it listens to: of an old currency that comes late, the rate on a newer day.
    const since = Math.max(deed, ...names(rule.on).map(on => this.timeOf(valueName(on))));
    const turn = (this.turns.get(rule) ?? 0) + 1;
    this.turns.set(rule, turn);
    const then = new Set(chain).add(rule);
    const question: Asked = { field: change.field, by: change.by, row: change.row };
    /** Should the app be closed before the answer is there, it is asked again. */
    const awaits = (answer: Promise<Maybe<Patch>>, lines: Before, isVain = () => false) => {
      // What a form does by itself when it opens it does again.
      if (deed > 0 && change.field in this.v)
        this.asked.set(question, () => this.turns.get(rule) !== turn || isVain());
      const end = () => this.asked.delete(question);
      const answered = (patch: Maybe<Patch>) => {
        end();
        return done(patch, lines);
      };
      return this.track(answer.then(answered).catch(this.failed).finally(end), isVain);
    };
    const done = (patch: Maybe<Patch>, before: Before): Promise<void> | undefined => {
      if (!patch || this.turns.get(rule) !== turn) return undefined;
      if (isPress(change.field) && (patch.set || patch.lines)) this.worked = true;
      this.apply(patch, change.by === 'load' ? 'load' : 'form', since, then, before);
      const now = this.allLines();
      const { later, whole, set = {} } = patch;
      const isVain = () =>
        this.turns.get(rule) !== turn ||
        (!!whole && Object.keys(set).some(name => this.isNewer(valueName(name), since)));
      return later && awaits(later, now, isVain);
    };
    const before = this.allLines();
    try {
      const answer = rule.run(this, this.io, change);
      return answer instanceof Promise ? awaits(answer, before) : done(answer, before);
    } catch (error) {
      this.failed(error);
    }
  }

  /** A rule that breaks must not take the user's input or the save with it. */
  private failed = (error: unknown): void => {
    console.error(this.def.code, error);
    this.io.say(`Beklenmeyen hata: ${error instanceof Error ? error.message : error}`);
  };

  private track<T>(work: Promise<T>, isVain = () => false): Promise<T> {
    const tracked = work.finally(() => this.running.delete(tracked));
    this.running.set(tracked, isVain);
    return tracked;
  }

  private follows(name: string, since: number): void {
    const deed = this.deeds.get(since);
    if (deed !== undefined) this.causes.set(name, deed);
  }

  /** The user is about to set it, or it follows from something that he has done since then. */
  private isNewer = (name: string, since: number): boolean =>
    this.typing.has(name) || this.timeOf(name) > since || (this.sought.get(name)?.since ?? 0) > since;

  /** @param before the lines as they stood when the patch was asked for */
  private apply(
    patch: Patch,
    by: By,
    since: number,
    chain: ReadonlySet<Rule>,
    before = this.allLines(),
  ): void {
    const changes: Change[] = [];
    const set = Object.entries(patch.set ?? {}).map(([field, value]) => [valueName(field), value] as const);
    const isOvertaken = patch.whole && !patch.anew && set.some(([name]) => this.isNewer(name, since));
    for (const [name, value] of isOvertaken ? [] : set) {
      // What is typed there is news to this value, also when it is what stood there before.
      if (this.typing.has(name) && !isSame(this.v[name], value)) this.typing.set(name, value);
      if (!patch.anew && this.isNewer(name, since)) continue;
      const was = this.v[name];
      this.userSet.delete(name);
      this.computed.delete(name);
      this.givenAt.set(name, since);
      this.follows(name, since);
      if (value === undefined) {
        delete this.v[name];
        this.given.delete(name);
        this.dropped.add(name);
      } else {
        this.v[name] = value;
        this.given.add(name);
        this.dropped.delete(name);
      }
      if (this.isStill(name, was)) continue;
      if (!sameKey(keyOf(was), keyOf(value))) this.sought.delete(name);
      changes.push({ field: name, value, by });
    }
    for (const [tag, change] of Object.entries(patch.lines ?? {})) {
      const lines = this.tabs.get(tag);
      const old = before.get(tag) ?? [];
      // Lines that the user has changed, added or removed meanwhile are newer than the answer.
      if (typeof change === 'function') lines?.changeEach(change, old);
      else if (lines?.list === old || !before.has(tag)) lines?.replace(change);
      else continue;
      changes.push({ field: tag, value: this.lines(tag), by });
    }
    for (const [tag, first] of Object.entries(patch.next ?? {}))
      this.next[tag] = { ...this.next[tag], ...first };
    if (patch.view) this.lookOnly();
    this.changed(changes, chain, since);
    if (patch.close || patch.load) this.wish.set({ close: patch.close, load: patch.load });
  }

  // ---- what others change meanwhile, and what outlives the app --------------------------------------

  /** Values that are one with the lines of a tab, where the user has changed any of that. */
  private get wholes(): string[][] {
    const isChanged = (name: string) => name in this.v && !same(this.v[name], this.base[name]);
    return [...this.tabs.values()].flatMap(lines => {
      const { with: names } = lines.tab ?? {};
      return names && (isTouched(lines) || names.some(isChanged)) ? [names] : [];
    });
  }

  /** What the user has changed and what has followed from that, in groups that only make sense together. */
  get groups(): string[][] {
    const changed = [...this.causes].filter(
      ([name]) => name in this.v && !same(this.v[name], this.base[name]),
    );
    const ties = (this.def.ties ?? []).map(({ of, by = [] }) => [...of, ...by]);
    const links = changed.map(([name, cause]) => [name, cause]);
    const tied = ties.filter(tie => changed.some(([name]) => tie.includes(name)));
    const own = new Set([...links, ...tied].flat());
    const ones = (this.def.rules ?? []).flatMap(({ one }) =>
      one?.some(name => own.has(name)) ? [[...one]] : [],
    );
    return joined([...links, ...tied, ...ones, ...this.wholes]).map(group =>
      group.filter(name => name in this.v),
    );
  }

  /** What has been changed here and, since it was read, by somebody else too. */
  clashes(now: Values): Clash[] {
    const own = this.clashing(now);
    const apart = [...this.tabs].filter(([, { tab }]) => !own.some(isWith(tab)));
    return [
      ...own.map(names => ({ path: '', names, mine: this.v, theirs: now })),
      ...apart.flatMap(([tag, lines]) => lines.clashes(now[tag] ?? [], tag)),
    ];
  }

  private clashing(now: Values): string[][] {
    return clashesOf({ base: this.base, mine: this.v, groups: this.groups }, now);
  }

  /** The same changes, made to the record as it is now: all else is as others have left it. True when that is news here. */
  rebase(now: Values, theirs: ReadonlySet<string> = new Set()): boolean {
    const before = toJson([this.v, this.tags.map(this.lines)]);
    const mine = new Set(this.groups.flat());
    const clashing = this.clashing(now);
    for (const name of Object.keys(this.v)) {
      const isTheirs = theirs.has(`/${name}`) || (!mine.has(name) && !same(now[name], this.base[name]));
      if (!isTheirs || !(name in now)) continue;
      this.v[name] = now[name];
      this.causes.delete(name);
    }
    for (const [tag, lines] of this.tabs) {
      const whole = clashing.find(isWith(lines.tab));
      if (whole) lines.decide(now[tag] ?? [], theirs.has(`/${whole[0]}`));
      else lines.rebase(now[tag] ?? [], tag, theirs);
    }
    this.record = now;
    this.base = now;
    this.refresh();
    return toJson([this.v, this.tags.map(this.lines)]) !== before;
  }

  get shownFields(): FieldDefinition[] {
    return this.fields.filter(field => field.shown).map(field => field.cell.get().field);
  }

  /**
   * What the user has typed, and what people look the record up for, in words and in the order of the form; of a stored
   * record its number, too.
   */
  told(record?: Values): string[] {
    const isTold = (name: string) =>
      this.causes.get(name) === name ||
      name === this.def.lead?.[0] ||
      (record && this.widget(name) === 'keyedit');
    return this.shownFields
      .filter(field => isTold(valueName(field.fieldname)))
      .map(field => said(field, (record ?? this.v)[valueName(field.fieldname)]))
      .filter(Boolean);
  }

  /** Amounts that the user has typed, and then those that follow from what he has done: by them a record is known. */
  get amounts(): string[] {
    const all = [...this.causes].filter(([name]) => this.widget(name) === 'numeric');
    const isTyped = ([name, cause]: [string, string]) => name === cause;
    return [...all.filter(isTyped), ...all.filter(one => !isTyped(one))].map(([name]) => name);
  }

  /** Fields in which the server puts another number where this one is taken. */
  get numbers(): string[] {
    const fields = this.template.flatMap(page => page.alanlar ?? []);
    return fields.filter(field => field.widgettype === 'keyedit').map(field => valueName(field.fieldname));
  }

  get typedSoFar(): Typed {
    const all = this.isNew || this.copy;
    const names = Object.keys(this.v).filter(
      // What is only remembered here is in no record: an unknown rate isn't that of the account before.
      name =>
        all || (this.causes.has(name) && (name.startsWith('$') || !same(this.v[name], this.base[name]))),
    );
    // Numbers that nobody has typed are drawn again.
    const kept = names.filter(name => this.widget(name) !== 'keyedit' || this.causes.has(name));
    const pick = (from: Values) => Object.fromEntries(kept.map(name => [name, from[name]]));
    return {
      values: pick(this.v),
      base: all ? {} : pick(this.base),
      causes: Object.fromEntries(this.causes),
      userSet: Object.fromEntries(this.userSet),
      givenAt: Object.fromEntries(this.givenAt),
      computed: this.computedBy,
      sought: Object.fromEntries(this.sought),
      typing: [...this.typing],
      asked: [...this.asked].flatMap(([question, isVain]) => (isVain() ? [] : question)),
      next: this.next,
    };
  }

  /** Goes on with what an earlier visit has left. */
  bring(
    { values, base, next, computed, sought, typing = [], asked = [], ...times }: Typed,
    lines: Record<string, KeptLines>,
  ): void {
    Object.assign(this.v, values);
    Object.assign(this.next, next);
    for (const name of Object.keys(values)) this.given.add(name);
    this.base = { ...this.base, ...base };
    for (const name of ['causes', 'userSet', 'givenAt'] as const)
      for (const [field, value] of Object.entries(times[name]))
        (this[name] as Map<string, unknown>).set(field, value);
    this.readComputed(computed);
    for (const [field, code] of Object.entries(sought ?? {})) this.sought.set(field, code);
    const codes = [...this.sought.values()].map(({ since }) => since);
    this.clock = Math.max(this.clock, ...this.givenAt.values(), ...codes);
    for (const [tag, kept] of Object.entries(lines)) this.bringLines(tag, kept);
    this.worked = true;
    // A rate may be there by now that wasn't then.
    const rates = (this.def.ties ?? [])
      .flatMap(({ by = [] }) => by)
      .filter(name => !values[name] && this.v[name]);
    this.tied(
      rates.map(field => ({ field, value: this.v[field], by: 'load' })),
      0,
    );
    this.refresh();
    // What follows from them is still to come, and nobody stands in them any more.
    for (const [name, before] of typing) {
      if (this.sought.has(name)) continue;
      this.typing.set(name, before);
      this.leave(name);
    }
    for (const question of asked)
      if (!this.sought.has(question.field))
        this.changed(
          [{ ...question, value: this.v[question.field] }],
          new Set(),
          this.timeOf(question.field),
        );
  }

  bringLines(tag: string, kept: KeptLines): void {
    const own = this.tabs.get(tag);
    if (own) this.tabs.set(tag, own.bring(kept));
  }

  lookOnly(): void {
    this.viewOnly.set(true);
    this.refresh();
  }

  // ---- looks --------------------------------------------------------------------------------------

  private lookOf = (field: Field): Look | undefined =>
    this.looks[field.template.fieldname] ?? this.looks[field.name];

  private pageLook = (page: Page): Look | undefined =>
    this.looks[`tab:${page.pagename}`] ?? (page.tagname ? this.looks[`tab:${page.tagname}`] : undefined);

  /** Asks the looks again and redraws exactly what they or the values changed. */
  refresh(): void {
    this.looks = this.def.look?.(this) ?? {};
    for (const field of this.fields) {
      const look = this.lookOf(field);
      const page = this.pageLook(field.page);
      field.shown = (look?.show ?? isShown(field.template)) === true && (page?.show ?? true) === true;
      if (field.shown)
        for (const name of valueNames(field.template)) if (!this.dropped.has(name)) this.given.add(name);
      this.draw(field, look);
    }
    const before = this.pages.get();
    const after = this.template
      .filter(page => (this.pageLook(page)?.show ?? true) === true)
      .map(page => this.pageView(page));
    const same = before.length === after.length && after.every((page, i) => isSamePage(page, before[i]));
    if (!same) this.pages.set(after);
    this.revision.set(this.revision.get() + 1);
  }

  private pageView(page: Page): PageView {
    const tag = page.tagname;
    const tab = isLinePage(page) && tag ? (this.tab(tag) ?? { tag }) : undefined;
    return {
      page,
      title: this.pageLook(page)?.title ?? page.pagename,
      fields: this.fields
        .filter(field => field.page === page && field.shown)
        .map(field => field.template.fieldname),
      tab,
    };
  }

  private draw(field: Field, look: Look | undefined): void {
    const old = field.cell.get();
    const value = shownValue(field.template, this.v, old.value);
    const viewOnly = this.viewOnly.get();
    const locked = viewOnly || this.isLocked(field, look) || this.isDateLocked(field.template);
    const sameLook =
      isSame(field.look, look) && old.field.readonly === locked && old.field !== field.template;
    if (sameLook && old.value === value) return;
    field.look = look;
    const next = sameLook
      ? old.field
      : { ...dressed(field.template, look), readonly: locked, isscreeenreadonly: viewOnly };
    field.cell.set({ field: next, name: field.name, value });
  }

  /** A lock covers every field that leads to the same value. */
  private isLocked(field: Field, look = this.lookOf(field)): boolean {
    const own = this.def.ties?.find(tie => tie.faces?.[field.name])?.faces?.[field.name];
    const behind = own && this.fieldOf(own);
    return (look?.lock ?? isSet(field.template.readonly)) || (!!behind && this.isLocked(behind));
  }

  private isDateLocked = (field: FieldDefinition): boolean =>
    (field.widgettype === 'date' || field.widgettype === 'time') &&
    !!this.def.dateRight &&
    !this.may(this.def.dateRight);

  /** Redraws the fields of one value and nothing else. */
  private show(name: string): void {
    for (const field of this.fields)
      if (valueNames(field.template).includes(name)) this.draw(field, field.look);
  }

  // ---- what others read ---------------------------------------------------------------------------

  private fieldOf = (name: string): Field | undefined =>
    this.fields.find(field => field.template.fieldname === name) ??
    this.fields.find(field => field.name === valueName(name));

  field = (fieldname: string): Cell<FieldView> => this.fieldOf(fieldname)!.cell;

  widget = (name: string): string | undefined => this.fieldOf(name)?.cell.get().field.widgettype;

  tab = (tag: string): Tab | undefined => this.def.tabs?.find(tab => tab.tag === tag);

  /** Every tab that has lines, declared or only described by the template. */
  get tags(): string[] {
    return [...this.tabs.keys()];
  }

  tabLines = (tag: string): Lines => this.tabs.get(tag)!;

  lines = (tag: string): Values[] => this.tabs.get(tag)?.values ?? [];

  typed(...asked: string[]): string | undefined {
    const time = (name: string) => this.userSet.get(name) ?? 0;
    return asked.filter(time).sort((a, b) => time(b) - time(a))[0];
  }

  linePage = (tag: string): Page | undefined => this.template.find(page => page.tagname === tag);

  /** Fields that a copy takes from its source although the form never showed them. */
  get hidden(): string[] {
    return this.fields
      .map(field => field.name)
      .filter(name => !this.given.has(name) && !this.dropped.has(name) && !this.isOut(name));
  }

  /** Names that are sent: shown once or set, and not taken out by a look. */
  get sent(): string[] {
    return [...this.given].filter(name => !name.startsWith('$') && !this.isOut(name));
  }

  private isOut = (name: string): boolean =>
    this.fields.some(field => field.name === name && this.lookOf(field)?.show === 'drop');

  /** Shown fields that must be filled and aren't, in the order of the form. */
  missing(): Named[] {
    return this.fields
      .filter(field => {
        const { field: drawn } = field.cell.get();
        return field.shown && isMissing(drawn, shownValue(field.template, this.v));
      })
      .map(named);
  }

  /** What stands in a field is nothing that it takes, and why; without a reason that is over. */
  refuse(fieldname: string, reason?: string): void {
    if (reason) this.refused.set(fieldname, reason);
    else this.refused.delete(fieldname);
  }

  /** The first field, as the form shows them, that doesn't take what stands in it. */
  refusal(): (Named & { reason: string }) | undefined {
    const why = ({ template, name }: Field) =>
      this.refused.get(template.fieldname) ?? (this.sought.has(name) ? UNRESOLVED : undefined);
    const field = this.fields.find(one => one.shown && why(one));
    return field && { ...named(field), reason: why(field)! };
  }

  get key(): unknown {
    return this.copy || this.isNew || !hasKey(this.record._key) ? undefined : keyOf(this.record._key);
  }
}

interface Named {
  fieldname: string;
  title: string;
  page: Page;
}
const named = (field: Field): Named => ({
  fieldname: field.template.fieldname,
  title: field.look?.title ?? field.template.title ?? field.name,
  page: field.page,
});

const isShown = (field: FieldDefinition) => isSet(field.show);

/** A coordinate keeps two values, every other field one. */
function valueNames(field: FieldDefinition): string[] {
  const { fieldname, fieldname_x: x, fieldname_y: y } = field;
  return field.widgettype === 'coordinate' && x && y ? [valueName(x), valueName(y)] : [valueName(fieldname)];
}

function shownValue(field: FieldDefinition, values: Values, before?: unknown): any {
  const [x, y] = valueNames(field);
  if (!y) return values[x!];
  const point = { x: values[x!], y: values[y] };
  return isSame(point, before) ? before : point;
}

const isSamePage = (a: PageView, b: PageView | undefined): boolean =>
  !!b && a.page === b.page && a.title === b.title && isSame(a.fields, b.fields);

function dressed(field: FieldDefinition, look: Look | undefined): FieldDefinition {
  if (!look) return field;
  const {
    must,
    clear,
    title,
    kind,
    choices,
    words,
    decimals,
    list,
    code,
    info,
    filter,
    params,
    series,
    press,
  } = look;
  const worded = words && (choices ?? choicesOf(field)).map(([key, text]) => [key, words[key] || text]);
  return {
    ...field,
    ...series,
    ...(press && { press }),
    ...(params && { optional_parameters: params }),
    ...(must !== undefined && { mandatory: !!must, nonzero: must === 'amount' }),
    ...(clear !== undefined && { optional_delete: !clear }),
    ...(title !== undefined && { title }),
    ...(kind !== undefined && { widgettype: kind }),
    ...((worded ?? choices) && { widgetinit: (worded ?? choices) as unknown as string }),
    ...(decimals !== undefined && { precision: decimals }),
    ...(list !== undefined && { targetscreenid: list }),
    ...(code !== undefined && { targetresultkey: code }),
    ...(info && { infofields: info }),
    ...(filter && { filter: filter.map(([f, operator, value]) => ({ field: f, operator, value })) }),
  };
}
