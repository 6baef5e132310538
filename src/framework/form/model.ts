import { hasKey, keyOf, sameKey } from '@/core/keys';
import { formatNumber } from '@/core/numbers';
import { Observable } from '@/core/observable';
import { nextTimestamp } from '@/core/timestamp';
import { translate } from '@/core/translate';
import { isSameValue } from '@/framework/sending/compare';
import { lookupsBefore, UNRESOLVED } from '@/ui/lookup/lookup';
import type { Sought } from '@/ui/lookup/NuvLookup';
import { type ScanEntry, ScanQueue } from '../barcode/queue';
import type { AppServices, UserSettings } from '../io';
import type { KeptLines, Line } from './lineList';
import { follow, keptOrigins, type Origin } from './origins';
import { RecordForm, type Start } from './record';
import { type Named, named } from './shown';
import { isEmpty, isSame, valueName } from './template';
import type {
  ChangedBy,
  FieldChange,
  FieldRule,
  FormBase,
  FormPatch,
  LiveForm,
  Maybe,
  Values,
} from './types';

/** The lines of all tabs as they stood when an answer was asked for. */
type Before = ReadonlyMap<string, readonly Line[]>;

/** A typed code that is no record yet. */
type Coded = Sought & { since: number };

type Asked = Omit<FieldChange, 'value' | 'lineIndex'>;

/** What a change goes back to: the field, tab or button that the user touched, and when. */
type Cause = Pick<Origin, 'at' | 'from'>;
/** What a form does by itself when it opens. */
const OPENING: Cause = { at: 0 };

/** What the device keeps of an open form, beside its lines. */
export interface Typed {
  /** Of a new record all values; of a stored one what was changed, and how that was when it was read. */
  values: Values;
  base: Values;
  /** Days and hours that nobody has typed: a new record takes those of the moment when it is brought back. */
  moments?: Values;
  origins: Record<string, Origin>;
  /** Codes that were no records yet. */
  sought: Record<string, Coded>;
  /** Those that go out: what was never shown doesn't. */
  going?: string[];
  /** Fields that hadn't been left, and what stood there before. */
  typing?: [name: string, before: unknown][];
  /** Those that couldn't take what stood there, and why. */
  refused?: [name: string, reason: string][];
  /** What rules had no answer to yet. */
  asked?: Asked[];
  next: Record<string, Values>;
}

const names = (on: FieldRule['on']) => (typeof on === 'string' ? [on] : on);
const isPress = (event: string) => event.startsWith('press:');

/**
 * One opened form or line form, without a screen: what the user does to its record, and what follows from that. Rules hear the
 * user unless they say otherwise.
 */
export class FormModel extends RecordForm implements LiveForm {
  /** A save failed for want of these fields: they say so until they are filled. */
  readonly demanding = new Observable(false);
  /** The user has typed something that no rule has heard of yet. */
  readonly editCount = new Observable(0);
  /** Fields whose new values are on their way to the server, which holds them. */
  readonly pendingFields = new Observable<readonly string[]>([]);
  /** Set by the first patch that asks the form to close or to read another record. */
  readonly wish = new Observable<Pick<FormPatch, 'closeForm' | 'recordToLoad' | 'valuesToStay'> | undefined>(
    undefined,
  );
  /** The field to bring into view. */
  readonly target = new Observable<string | undefined>(undefined);
  /** Lookups that are about to be filled, by rules that still wait for an answer. */
  readonly coming = new Observable<readonly string[]>([]);
  /** How many answers of the server the form waits for. */
  readonly waiting = new Observable(0);
  /** The line that is open in a form of its own; without an id it is a new one. */
  editing?: { tag: string; line?: number; form: FormModel };
  /** First values of the next new line, by tab. */
  readonly next: Record<string, Values> = {};

  /** Typed but not yet left, with what stood there before: rules haven't heard of it. */
  private readonly typing = new Map<string, unknown>();
  /** Fields with what they don't take, and why: a typed code that is no record, half an address. */
  private readonly refused = new Map<string, { value: unknown; reason: string }>();
  /** What stood in a field before the user changed it first. */
  private readonly before = new Map<string, unknown>();
  /** The user did something that shows in no field's own value: a line, a scan, a button that filled the form. */
  private worked = false;
  /** Buttons whose rules still run. */
  private readonly pressed = new Set<string>();
  /** Rules that still wait for an answer. The function says whether that answer would be ignored anyway. */
  private readonly running = new Map<Promise<unknown>, () => boolean>();
  /** How often each rule has run: an answer to an older run is ignored. */
  private readonly runs = new Map<FieldRule, number>();
  private readonly app: AppServices;
  /** Typed codes that are no records yet, and when they were typed. */
  private readonly sought = new Map<string, Coded>();
  /** Changes that a rule hasn't answered yet, to ask again if the app is closed before. The function is as above. */
  private readonly asked = new Map<Asked, () => boolean>();

  constructor(def: FormBase, start: Start, session: UserSettings, io: (form: FormModel) => AppServices) {
    super(def, start, session);
    this.app = io(this);
    this.begins();
  }

  /** Sets the first values of a new line again, when they came late or were corrected in the form above. */
  beginAnew(carried?: Values): void {
    const before = this.firsts;
    this.firsts = { ...carried, ...this.def.initialValues?.(this) };
    this.follow(before, this.firsts);
  }

  /**
   * Takes over values that have changed outside since the form was opened, except where the user has set something
   * newer.
   */
  follow(before: Values, now: Values): void {
    const set = Object.entries(now).filter(
      ([name, value]) => value !== undefined && !isSame(value, before[name]),
    );
    if (set.length) this.apply({ set: Object.fromEntries(set) }, 'form', OPENING, new Set());
  }

  /** Runs the rules that also want to hear of the values that a form opens with. */
  async begin(): Promise<void> {
    const by: ChangedBy = this.isNew ? 'form' : 'load';
    for (const rule of this.def.rules ?? []) {
      if (rule.runsFor !== 'load' && !(rule.runsFor === 'form' && by === 'form')) continue;
      const speaking = names(rule.on).filter(on => {
        const field = this.fieldOf(on);
        return !isEmpty(field?.template.widgettype, this.values[valueName(on)]);
      });
      void this.speak(rule, speaking.map(valueName), by);
    }
    this.emit('open');
    await this.settle();
  }

  /** Runs a rule for one field after the other. If it was run by a change meanwhile, the rest is outdated. */
  private async speak(rule: FieldRule, fields: string[], by: ChangedBy): Promise<void> {
    let newest = this.runs.get(rule);
    for (const field of fields) {
      if (this.runs.get(rule) !== newest) return;
      const work = this.run(rule, { field, value: this.values[field], by }, new Set(), OPENING);
      newest = this.runs.get(rule);
      await work;
    }
  }

  // ---- what the user does -------------------------------------------------------------------------

  /** A key press: kept at once, so that nothing typed can be lost; rules hear of it when the field is left. */
  type(fieldname: string, value: unknown): void {
    if (this.viewOnly.get()) return;
    const name = valueName(fieldname);
    if (!this.typing.has(name)) this.typing.set(name, this.values[name]);
    if (!this.before.has(name)) this.before.set(name, this.values[name]);
    this.values[name] = value;
    this.going.add(name);
    this.origins.set(name, { by: 'user', at: this.sought.get(name)?.since ?? nextTimestamp(), from: name });
    this.show(name);
    this.editCount.set(this.editCount.get() + 1);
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
      const since = before?.text === sought.text ? before.since : nextTimestamp();
      this.sought.set(name, { ...sought, since });
    }
    // What can be chosen elsewhere may depend on it.
    if (!before !== !sought) this.refresh();
    this.editCount.set(this.editCount.get() + 1);
  }

  pendingLookup = (fieldname: string): Sought | undefined => this.sought.get(valueName(fieldname));

  private newCause = (from?: string): Cause => ({ at: nextTimestamp(), from });

  /** What is still on its way to the server, and what stands in fields that the user hasn't left yet. */
  get pendingValues(): Values {
    return Object.fromEntries(
      [...this.pendingFields.get(), ...this.typing.keys()]
        .filter(name => !this.whyNot(name))
        .map(name => [name, this.values[name]]),
    );
  }

  /** In words: what stands in fields that can't take it. */
  get invalidInputs(): string[] {
    return this.fields.flatMap(({ template, name }) => {
      const reason = this.sought.has(name) ? undefined : this.whyNot(name);
      const value = formatNumber(this.values[name]) || String(this.values[name] ?? '');
      return reason ? `${translate._(template.title ?? '')} ${value}: ${translate._(reason)}` : [];
    });
  }

  /** The user has left the field: rules hear of it if the value has changed, or if a row was picked. */
  leave(fieldname: string, row?: Values): void {
    const name = valueName(fieldname);
    const before = this.typing.get(name);
    this.sought.delete(name);
    // What is still on its way may bring another choice. Who chooses what stands there says that it stays.
    const isAwaited = this.sought.size > 0 || this.pendingFields.get().length > 0;
    const isSaid = row || (isAwaited && this.widget(name) === 'combo');
    if (!this.typing.delete(name) || (!isSaid && this.isStill(name, before))) return;
    this.changed(
      [{ field: name, value: this.values[name], by: 'user', row }],
      new Set(),
      this.origins.get(name)!,
    );
  }

  /** Whether the value still means the same: a stored choice is a record, a new one only its key. */
  private isStill(name: string, before: unknown): boolean {
    const now = this.values[name];
    if (isSame(before, now)) return true;
    return this.widget(name) === 'combo' && hasKey(keyOf(before)) && sameKey(keyOf(before), keyOf(now));
  }

  /** `type` and `leave` at once, for a value that is chosen rather than typed; in a lookup with its row. */
  setAsUser(fieldname: string, value: unknown, row?: Values): void {
    this.sought.delete(valueName(fieldname));
    this.type(fieldname, value);
    this.leave(fieldname, row);
  }

  /** A value that the form got for itself, such as a number out of a series. */
  receive(fieldname: string, value: unknown): void {
    this.apply({ set: { [valueName(fieldname)]: value } }, 'form', this.newCause(), new Set());
  }

  /**
   * 'press:<action>', 'tab:<page>': something happened that isn't a value. A button works once at a time, and with the records
   * whose codes were typed before it.
   */
  emit(event: string, value?: unknown, lineIndex?: number): void {
    if (this.pressed.has(event)) return;
    const codes = isPress(event) ? lookupsBefore(nextTimestamp()) : [];
    if (codes.length) {
      this.pressed.add(event);
      void this.wait(Promise.allSettled(codes).then(() => this.settle())).then(() => {
        this.pressed.delete(event);
        this.emit(event, value, lineIndex);
      });
      return;
    }
    const change: FieldChange = {
      field: event,
      value,
      by: 'user',
      ...(lineIndex !== undefined && { lineIndex }),
    };
    const runs = (this.def.rules ?? [])
      .filter(rule => names(rule.on).includes(event))
      .flatMap(
        rule => this.run(rule, change, new Set(), this.newCause(isPress(event) ? event : undefined)) ?? [],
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
      this.newCause(tag),
    );
  }

  /** Leaving the form now would lose what the user has done. */
  get hasUnsavedChanges(): boolean {
    if (this.viewOnly.get()) return false;
    return (
      this.worked ||
      this.sought.size > 0 ||
      !!this.editing?.form.hasUnsavedChanges ||
      [...this.before].some(([name, value]) => !isSame(value, this.values[name]))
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
      const cause = this.newCause('scan');
      const before = this.allLines();
      let patch = await rule.run(this, this.app, { field: 'scan', value, by: 'user' });
      for (; patch; patch = await patch.later) {
        taken = true;
        this.worked = true;
        this.apply(patch, 'form', cause, new Set([rule]), before);
      }
    }
    // Where a code stands for the one thing that the form is about, a good one makes up for those that failed before.
    if (taken && this.def.barcodeBar?.quantity === false)
      for (const { id } of this.scans.failed) this.scans.remove(id);
    return taken;
  }

  /** Leaves the field that the user is in, and waits until every rule has its answer. */
  async settle(): Promise<void> {
    // What a field can't take goes nowhere until it is mended.
    for (const name of [...this.typing.keys()]) if (!this.whyNot(name)) this.leave(name);
    await this.scans.waitUntilSent();
    for (;;) {
      const awaited = [...this.running].flatMap(([work, isVain]) => (isVain() ? [] : work));
      if (!awaited.length) return;
      await Promise.race(awaited);
    }
  }

  // ---- rules --------------------------------------------------------------------------------------

  private changed(changes: FieldChange[], chain: ReadonlySet<FieldRule>, cause: Cause): void {
    const all = [...changes, ...this.tied(changes)];
    this.refresh();
    for (const change of all) {
      for (const rule of this.def.rules ?? []) {
        if (chain.has(rule) || !names(rule.on).some(on => valueName(on) === change.field)) continue;
        const hears =
          change.by === 'user' ||
          rule.runsFor === 'load' ||
          (rule.runsFor === 'form' && change.by === 'form');
        if (hears) this.run(rule, change, chain, cause);
      }
    }
  }

  /** Computes the values that are tied to the changed ones, such as an amount in another currency. */
  private tied(changes: FieldChange[]): FieldChange[] {
    // Opening a record computes nothing; a copy takes over the rates of its own day.
    const opens = !this.isCopy && changes.every(({ by }) => by === 'load');
    const fields = changes.map(({ field }) => field);
    const isHeld = (name: string) => this.typing.has(name);
    const moved = follow(this, fields, { ties: this.def.linkedFields, origins: this.origins, opens, isHeld });
    for (const name of moved) this.going.add(name);
    return moved.map(field => ({ field, value: this.values[field], by: 'form' }));
  }

  private allLines = (): Before => new Map([...this.tabs].map(([tag, { list }]) => [tag, list]));

  private run(
    rule: FieldRule,
    change: FieldChange,
    chain: ReadonlySet<FieldRule>,
    cause: Cause,
  ): Promise<void> | undefined {
    // The answer is as new as the newest value that it follows from: a currency may be old, but its rate follows from the day, too.
    const since = [...names(rule.on), ...(rule.dependsOn ?? [])]
      .map((on): Cause => this.origins.get(valueName(on)) ?? OPENING)
      .reduce((newest, one) => (one.at > newest.at ? one : newest), cause);
    const mine = (this.runs.get(rule) ?? 0) + 1;
    this.runs.set(rule, mine);
    const then = new Set(chain).add(rule);
    const question: Asked = { field: change.field, by: change.by, row: change.row };
    /**
     * Waits for the answer. It is noted in `asked`, so that the question is asked again if the app is closed before.
     */
    const awaits = (answer: Promise<Maybe<FormPatch>>, lines: Before, isVain = () => false) => {
      // What a form asks by itself when it opens needs no note: it does that again.
      if (cause.at > 0 && change.field in this.values)
        this.asked.set(question, () => this.runs.get(rule) !== mine || isVain());
      const end = () => this.asked.delete(question);
      const answered = (patch: Maybe<FormPatch>) => {
        end();
        return done(patch, lines);
      };
      return this.track(answer.then(answered).catch(this.failed).finally(end), isVain);
    };
    const done = (patch: Maybe<FormPatch>, before: Before): Promise<void> | undefined => {
      if (!patch || this.runs.get(rule) !== mine) return undefined;
      const isWork = isPress(change.field) && (patch.set || patch.lines);
      if (isWork) this.worked = true;
      this.apply(patch, change.by === 'load' ? 'load' : 'form', since, then, before);
      if (isWork) this.editCount.set(this.editCount.get() + 1);
      const now = this.allLines();
      const { later, allOrNothing, set = {} } = patch;
      const isVain = () =>
        this.runs.get(rule) !== mine ||
        (!!allOrNothing && Object.keys(set).some(name => this.isNewer(valueName(name), since.at)));
      return later && awaits(later, now, isVain);
    };
    const before = this.allLines();
    try {
      const answer = rule.run(this, this.app, change);
      if (!(answer instanceof Promise)) return done(answer, before);
      const work = awaits(answer, before);
      const { fillsLookups } = rule;
      if (fillsLookups) {
        this.coming.set([...this.coming.get(), ...fillsLookups]);
        void work.finally(() =>
          this.coming.set(this.coming.get().filter(name => !fillsLookups.includes(name))),
        );
      }
      return work;
    } catch (error) {
      this.failed(error);
    }
  }

  /** A rule that breaks must not take the user's input or the save with it. */
  private failed = (error: unknown): void => {
    console.error(this.def.code, error);
    this.app.showMessage(`Beklenmeyen hata: ${error instanceof Error ? error.message : error}`);
  };

  private track<T>(work: Promise<T>, isVain = () => false): Promise<T> {
    const tracked = work.finally(() => this.running.delete(tracked));
    this.running.set(tracked, isVain);
    return tracked;
  }

  /**
   * Whether the user has set the value since then, is just typing it, or it follows from something that he has done
   * since.
   */
  private isNewer = (name: string, since: number): boolean =>
    this.typing.has(name) || this.timeOf(name) > since || (this.sought.get(name)?.since ?? 0) > since;

  /** @param before the lines as they stood when the patch was asked for */
  private apply(
    patch: FormPatch,
    by: ChangedBy,
    { at, from }: Cause,
    chain: ReadonlySet<FieldRule>,
    before = this.allLines(),
  ): void {
    const changes: FieldChange[] = [];
    const set = Object.entries(patch.set ?? {}).map(([field, value]) => [valueName(field), value] as const);
    const isOvertaken =
      patch.allOrNothing && !patch.overridesUser && set.some(([name]) => this.isNewer(name, at));
    for (const [name, value] of isOvertaken ? [] : set) {
      // The user is typing in this field: rules shall hear of it when he leaves, even if he types what stood there
      // before.
      if (this.typing.has(name) && !isSame(this.values[name], value)) this.typing.set(name, value);
      if (!patch.overridesUser && this.isNewer(name, at)) continue;
      const was = this.values[name];
      this.origins.set(name, { by: 'rule', at, from: from ?? this.origins.get(name)?.from });
      if (value === undefined) {
        delete this.values[name];
        this.going.delete(name);
        this.dropped.add(name);
      } else {
        this.values[name] = value;
        this.going.add(name);
        this.dropped.delete(name);
      }
      if (this.isStill(name, was)) continue;
      if (!sameKey(keyOf(was), keyOf(value))) this.sought.delete(name);
      changes.push({ field: name, value, by });
    }
    for (const [tag, change] of Object.entries(patch.lines ?? {})) {
      const lines = this.tabs.get(tag);
      const old = before.get(tag) ?? [];
      // The answer doesn't replace lines that the user has changed, added or removed since it was asked for.
      if (typeof change === 'function') lines?.changeEach(change, old);
      else if (lines?.list === old || !before.has(tag)) lines?.replace(change);
      else continue;
      changes.push({ field: tag, value: this.lines(tag), by });
    }
    for (const [tag, first] of Object.entries(patch.newLineValues ?? {}))
      this.next[tag] = { ...this.next[tag], ...first };
    if (patch.storedRecord) this.takeLines(patch.storedRecord);
    if (patch.makeReadOnly) this.lookOnly();
    this.changed(changes, chain, { at, from });
    const { closeForm, recordToLoad, valuesToStay } = patch;
    if (closeForm || recordToLoad) this.wish.set({ closeForm, recordToLoad, valuesToStay });
  }

  // ---- what outlives the app ------------------------------------------------------------------------

  get typedSoFar(): Typed {
    const all = this.isNew || this.isCopy;
    const names = Object.keys(this.values).filter(
      // Values with a $ aren't in the stored record, so they can't be compared with it: all that the user has caused
      // are kept.
      name =>
        all ||
        (this.isCaused(name) && (name.startsWith('$') || !isSameValue(this.values[name], this.base[name]))),
    );
    // A record number that nobody has typed isn't kept: the form draws a new one.
    const given = names.filter(name => this.widget(name) !== 'keyedit' || this.isCaused(name));
    const moments = all ? given.filter(this.isMoment) : [];
    const kept = given.filter(name => !moments.includes(name));
    const pick = (from: Values, those = kept) => Object.fromEntries(those.map(name => [name, from[name]]));
    return {
      values: pick(this.values),
      going: kept.filter(name => this.going.has(name)),
      base: all ? {} : pick(this.base),
      moments: pick(this.values, moments),
      origins: Object.fromEntries(this.origins),
      sought: Object.fromEntries(this.sought),
      typing: [...this.typing],
      refused: kept.flatMap(name => {
        const reason = this.whyNot(name);
        return reason && !this.sought.has(name) ? [[name, reason]] : [];
      }),
      asked: [...this.asked].flatMap(([question, isVain]) => (isVain() ? [] : question)),
      next: this.next,
    };
  }

  /** A day or an hour that nobody has set. */
  private isMoment = (name: string): boolean =>
    ['date', 'time'].includes(this.widget(name)!) && !this.isCaused(name);

  /** Days and hours are later than in the copy, so what follows from them, such as a rate, is asked for again. */
  private movedFrom(before: Values): void {
    const moved = Object.keys(before).filter(
      name => name in this.values && !isSame(this.values[name], before[name]),
    );
    const news = moved.map((field): FieldChange => ({ field, value: this.values[field], by: 'user' }));
    this.changed(news, new Set(), OPENING);
  }

  /** A copy is of today, and the rates of its source are those of another day. */
  leaveSourceDay(): void {
    this.movedFrom(this.sourceMoments);
  }

  /** The form was opened before this day began, and nothing was entered until then. `given`: what the server's template has now. */
  newDay(given: Values): void {
    const before = { ...this.values };
    this.firsts = { ...this.firsts, ...this.def.initialValues?.(this) };
    const now = Object.entries({ ...given, ...this.firsts }).filter(
      ([name, value]) => value && this.isMoment(name),
    );
    Object.assign(this.values, Object.fromEntries(now));
    this.movedFrom(Object.fromEntries(now.map(([name]) => [name, before[name]])));
    this.emit('day');
  }

  /** Goes on with what an earlier visit has left. */
  bring(left: Typed, lines: Record<string, KeptLines<Line>>): void {
    const { values, base, next, sought, typing = [], refused = [], asked = [] } = left;
    const { going = Object.keys(values) } = left;
    Object.assign(this.values, values);
    Object.assign(this.next, next);
    for (const name of going) this.going.add(name);
    this.base = { ...this.base, ...base };
    for (const [name, origin] of keptOrigins(left)) this.origins.set(name, origin);
    for (const [field, code] of Object.entries(sought ?? {})) this.sought.set(field, code);
    const codes = [...this.sought.values()].map(({ since }) => since);
    nextTimestamp(Math.max(0, ...[...this.origins.values()].map(({ at }) => at), ...codes));
    for (const [tag, kept] of Object.entries(lines)) this.bringLines(tag, kept);
    this.worked = true;
    // A rate that was missing may have come with the form by now: compute what follows from it.
    const rates = (this.def.linkedFields ?? [])
      .flatMap(({ dependsOn = [] }) => dependsOn)
      .filter(name => !values[name] && this.values[name]);
    this.tied(rates.map(field => ({ field, value: this.values[field], by: 'load' })));
    this.movedFrom(left.moments ?? {});
    // Fields that the user was typing in when the app was closed: he isn't in them now, so rules hear of them.
    for (const [name, reason] of refused) this.refuse(name, reason);
    for (const [name, before] of typing) {
      if (this.sought.has(name)) continue;
      this.typing.set(name, before);
      if (!this.whyNot(name)) this.leave(name);
    }
    for (const question of asked)
      if (!this.sought.has(question.field))
        this.changed(
          [{ ...question, value: this.values[question.field] }],
          new Set(),
          this.origins.get(question.field) ?? OPENING,
        );
  }

  bringLines(tag: string, kept: KeptLines<Line>): void {
    const own = this.tabs.get(tag);
    if (own) this.tabs.set(tag, own.bring(kept));
  }

  // ---- what isn't taken ---------------------------------------------------------------------------

  /** Notes why a field can't take what stands in it; without a reason it can. */
  refuse(fieldname: string, reason?: string): void {
    const name = valueName(fieldname);
    if (reason === this.whyNot(name)) return;
    if (reason) this.refused.set(name, { value: this.values[name], reason });
    else this.refused.delete(name);
    this.show(name);
  }

  /** As long as that stands there. */
  whyNot(fieldname: string): string | undefined {
    const name = valueName(fieldname);
    const refused = this.refused.get(name);
    return refused && isSame(refused.value, this.values[name]) ? refused.reason : undefined;
  }

  /** The first field, as the form shows them, that doesn't take what stands in it. */
  refusal(): (Named & { reason: string }) | undefined {
    const why = ({ name }: (typeof this.fields)[number]) =>
      this.whyNot(name) ??
      (this.sought.has(name) ? UNRESOLVED : undefined) ??
      this.def.linkedFields?.map(tie => tie.describeMismatch?.(this, name)).find(Boolean);
    const field = this.fields.find(one => one.shown && why(one));
    return field && { ...named(field), reason: why(field)! };
  }
}
