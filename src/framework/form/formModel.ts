import { hasKey, keyOf, sameKey } from '@/core/keys';
import { formatNumber } from '@/core/numbers';
import { Observable } from '@/core/observable';
import { nextTimestamp } from '@/core/timestamp';
import { translate } from '@/core/translate';
import type { AppServices, UserSettings } from '@/framework/appServices';
import { type ScanEntry, ScanQueue } from '@/framework/barcode/scanQueue';
import { isSameValue } from '@/framework/sending/compare';
import { lookupsBefore, UNRESOLVED_CODE } from '@/ui/lookup/lookup';
import type { PendingLookup } from '@/ui/lookup/NuvLookup';
import { type FormModelOptions, FormRecord } from './formRecord';
import { type FieldLocation, locateField } from './formView';
import type { DraftLines, Line } from './lineList';
import { computeLinkedFields, type Origin, originsInDraft } from './origins';
import { isEmptyValue, isSameFieldValue, valueName } from './template';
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
type LinesSnapshot = ReadonlyMap<string, readonly Line[]>;

/** A typed code that is no record yet. */
type TimedLookup = PendingLookup & { since: number };

type UnansweredChange = Omit<FieldChange, 'value' | 'lineIndex'>;

/** What a change goes back to: the field, tab or button that the user touched, and when. */
type Cause = Pick<Origin, 'at' | 'from'>;
/** What a form does by itself when it opens. */
const CAUSED_BY_OPENING: Cause = { at: 0 };

/** What the device keeps of an open form, beside its lines. */
export interface FormDraftValues {
  /** Of a new record all values; of a stored one what was changed, and how that was when it was read. */
  values: Values;
  base: Values;
  /** Days and hours that nobody has typed: a new record takes those of the moment when it is brought back. */
  moments?: Values;
  origins: Record<string, Origin>;
  /** Codes that were no records yet. */
  sought: Record<string, TimedLookup>;
  /** Those that go out: what was never shown doesn't. */
  going?: string[];
  /** Fields that hadn't been left, and what stood there before. */
  typing?: [name: string, before: unknown][];
  /** Those that couldn't take what stood there, and why. */
  refused?: [name: string, reason: string][];
  /** What rules had no answer to yet. */
  asked?: UnansweredChange[];
  next: Record<string, Values>;
}

const eventNames = (on: FieldRule['on']) => (typeof on === 'string' ? [on] : on);
const isButtonPress = (event: string) => event.startsWith('press:');

/**
 * One opened form or line form, without a screen: what the user does to its record, and what follows from that. Rules hear the
 * user unless they say otherwise.
 */
export class FormModel extends FormRecord implements LiveForm {
  /** A save failed for want of these fields: they say so until they are filled. */
  readonly marksMissingFields = new Observable(false);
  /** The user has typed something that no rule has heard of yet. */
  readonly editCount = new Observable(0);
  /** Fields whose new values are on their way to the server, which holds them. */
  readonly pendingFields = new Observable<readonly string[]>([]);
  /** Set by the first patch that asks the form to close or to read another record. */
  readonly closeOrLoadRequest = new Observable<
    Pick<FormPatch, 'closeForm' | 'recordToLoad' | 'askToStay'> | undefined
  >(undefined);
  /** The field to bring into view. */
  readonly fieldToReveal = new Observable<string | undefined>(undefined);
  /** Lookups that are about to be filled, by rules that still wait for an answer. */
  readonly lookupsBeingFilled = new Observable<readonly string[]>([]);
  /** How many answers of the server the form waits for. */
  readonly pendingCallCount = new Observable(0);
  /** The line that is open in a form of its own; without an id it is a new one. */
  openLine?: { linesField: string; lineId?: number; form: FormModel };
  /** First values of the next new line, by tab. */
  readonly newLineValues: Record<string, Values> = {};

  /** Typed but not yet left, with what stood there before: rules haven't heard of it. */
  private readonly valuesBeforeTyping = new Map<string, unknown>();
  /** Fields with what they don't take, and why: a typed code that is no record, half an address. */
  private readonly invalidValues = new Map<string, { value: unknown; reason: string }>();
  /** What stood in a field before the user changed it first. */
  private readonly valuesBeforeEdit = new Map<string, unknown>();
  /** The user did something that shows in no field's own value: a line, a scan, a button that filled the form. */
  private hasOtherChanges = false;
  /** Buttons whose rules still run. */
  private readonly runningButtons = new Set<string>();
  /** Rules that still wait for an answer. The function says whether that answer would be ignored anyway. */
  private readonly pendingAnswers = new Map<Promise<unknown>, () => boolean>();
  /** How often each rule has run: an answer to an older run is ignored. */
  private readonly runCounts = new Map<FieldRule, number>();
  private readonly app: AppServices;
  /** Typed codes that are no records yet, and when they were typed. */
  private readonly pendingLookups = new Map<string, TimedLookup>();
  /** Changes that a rule hasn't answered yet, to ask again if the app is closed before. The function is as above. */
  private readonly unansweredChanges = new Map<UnansweredChange, () => boolean>();

  constructor(
    def: FormBase,
    start: FormModelOptions,
    session: UserSettings,
    io: (form: FormModel) => AppServices,
  ) {
    super(def, start, session);
    this.app = io(this);
    this.initialize();
  }

  /** Sets the first values of a new line again, when they came late or were corrected in the form above. */
  resetInitialValues(carried?: Values): void {
    const before = this.initialValues;
    this.initialValues = { ...carried, ...this.def.initialValues?.(this) };
    this.takeOverChanges(before, this.initialValues);
  }

  /**
   * Takes over values that have changed outside since the form was opened, except where the user has set something
   * newer.
   */
  takeOverChanges(before: Values, after: Values): void {
    const set = Object.entries(after).filter(
      ([name, value]) => value !== undefined && !isSameFieldValue(value, before[name]),
    );
    if (set.length) this.applyPatch({ set: Object.fromEntries(set) }, 'form', CAUSED_BY_OPENING, new Set());
  }

  /** Runs the rules that also want to hear of the values that a form opens with. */
  async runOpeningRules(): Promise<void> {
    const by: ChangedBy = this.isNew ? 'form' : 'load';
    for (const rule of this.def.rules ?? []) {
      if (rule.alsoRunsFor !== 'load' && !(rule.alsoRunsFor === 'form' && by === 'form')) continue;
      const speaking = eventNames(rule.on).filter(on => {
        const field = this.findField(on);
        return !isEmptyValue(field?.template.widgettype, this.values[valueName(on)]);
      });
      void this.runRuleForFields(rule, speaking.map(valueName), by);
    }
    this.emit('open');
    await this.waitForRules();
  }

  /** Runs a rule for one field after the other. If it was run by a change meanwhile, the rest is outdated. */
  private async runRuleForFields(rule: FieldRule, fields: string[], by: ChangedBy): Promise<void> {
    let newest = this.runCounts.get(rule);
    for (const field of fields) {
      if (this.runCounts.get(rule) !== newest) return;
      const work = this.runRule(rule, { field, value: this.values[field], by }, new Set(), CAUSED_BY_OPENING);
      newest = this.runCounts.get(rule);
      await work;
    }
  }

  // ---- what the user does -------------------------------------------------------------------------

  /** A key press: kept at once, so that nothing typed can be lost; rules hear of it when the field is left. */
  setWhileTyping(fieldname: string, value: unknown): void {
    if (this.isReadOnly.get()) return;
    const name = valueName(fieldname);
    if (!this.valuesBeforeTyping.has(name)) this.valuesBeforeTyping.set(name, this.values[name]);
    if (!this.valuesBeforeEdit.has(name)) this.valuesBeforeEdit.set(name, this.values[name]);
    this.values[name] = value;
    this.namesToSend.add(name);
    this.origins.set(name, {
      by: 'user',
      at: this.pendingLookups.get(name)?.since ?? nextTimestamp(),
      from: name,
    });
    this.updateFieldsOf(name);
    this.editCount.set(this.editCount.get() + 1);
  }

  /**
   * A code is typed, and its record is still to come. However late that is, it is as old as the code: what was typed since is
   * newer. Without a code that is over.
   */
  setPendingLookup(fieldname: string, lookup?: PendingLookup): void {
    const name = valueName(fieldname);
    const before = this.pendingLookups.get(name);
    if (!lookup) this.pendingLookups.delete(name);
    else {
      const since = before?.text === lookup.text ? before.since : nextTimestamp();
      this.pendingLookups.set(name, { ...lookup, since });
    }
    // What can be chosen elsewhere may depend on it.
    if (!before !== !lookup) this.refreshFieldStates();
    this.editCount.set(this.editCount.get() + 1);
  }

  pendingLookup = (fieldname: string): PendingLookup | undefined =>
    this.pendingLookups.get(valueName(fieldname));

  private createCause = (from?: string): Cause => ({ at: nextTimestamp(), from });

  /** What is still on its way to the server, and what stands in fields that the user hasn't left yet. */
  get pendingValues(): Values {
    return Object.fromEntries(
      [...this.pendingFields.get(), ...this.valuesBeforeTyping.keys()]
        .filter(name => !this.invalidReason(name))
        .map(name => [name, this.values[name]]),
    );
  }

  /** In words: what stands in fields that can't take it. */
  get invalidInputs(): string[] {
    return this.allFields.flatMap(({ template, name }) => {
      const reason = this.pendingLookups.has(name) ? undefined : this.invalidReason(name);
      const value = formatNumber(this.values[name]) || String(this.values[name] ?? '');
      return reason ? `${translate._(template.title ?? '')} ${value}: ${translate._(reason)}` : [];
    });
  }

  /** The user has left the field: rules hear of it if the value has changed, or if a row was picked. */
  leaveField(fieldname: string, row?: Values): void {
    const name = valueName(fieldname);
    const before = this.valuesBeforeTyping.get(name);
    this.pendingLookups.delete(name);
    // What is still on its way may bring another choice. Who chooses what stands there says that it stays.
    const isAwaited = this.pendingLookups.size > 0 || this.pendingFields.get().length > 0;
    const isSaid = row || (isAwaited && this.widgetTypeOf(name) === 'combo');
    if (!this.valuesBeforeTyping.delete(name) || (!isSaid && this.isUnchanged(name, before))) return;
    this.runRulesAfter(
      [{ field: name, value: this.values[name], by: 'user', row }],
      new Set(),
      this.origins.get(name)!,
    );
  }

  /** Whether the value still means the same: a stored choice is a record, a new one only its key. */
  private isUnchanged(name: string, before: unknown): boolean {
    const now = this.values[name];
    if (isSameFieldValue(before, now)) return true;
    return this.widgetTypeOf(name) === 'combo' && hasKey(keyOf(before)) && sameKey(keyOf(before), keyOf(now));
  }

  /** `type` and `leave` at once, for a value that is chosen rather than typed; in a lookup with its row. */
  setAsUser(fieldname: string, value: unknown, row?: Values): void {
    this.pendingLookups.delete(valueName(fieldname));
    this.setWhileTyping(fieldname, value);
    this.leaveField(fieldname, row);
  }

  /** A value that the form got for itself, such as a number out of a series. */
  setAsForm(fieldname: string, value: unknown): void {
    this.applyPatch({ set: { [valueName(fieldname)]: value } }, 'form', this.createCause(), new Set());
  }

  /**
   * 'press:<action>', 'tab:<page>': something happened that isn't a value. A button works once at a time, and with the records
   * whose codes were typed before it.
   */
  emit(event: string, value?: unknown, lineIndex?: number): void {
    if (this.runningButtons.has(event)) return;
    const codes = isButtonPress(event) ? lookupsBefore(nextTimestamp()) : [];
    if (codes.length) {
      this.runningButtons.add(event);
      void this.trackCall(Promise.allSettled(codes).then(() => this.waitForRules())).then(() => {
        this.runningButtons.delete(event);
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
      .filter(rule => eventNames(rule.on).includes(event))
      .flatMap(
        rule =>
          this.runRule(rule, change, new Set(), this.createCause(isButtonPress(event) ? event : undefined)) ??
          [],
      );
    if (!runs.length || !isButtonPress(event)) return;
    this.runningButtons.add(event);
    void Promise.all(runs).finally(() => this.runningButtons.delete(event));
  }

  /** Something was done that leaving the form would lose. */
  markAsChanged(linesField?: string): void {
    this.hasOtherChanges = true;
    this.runRulesAfter(
      linesField ? [{ field: linesField, value: this.lines(linesField), by: 'user' }] : [],
      new Set(),
      this.createCause(linesField),
    );
  }

  /** Leaving the form now would lose what the user has done. */
  get hasUnsavedChanges(): boolean {
    if (this.isReadOnly.get()) return false;
    return (
      this.hasOtherChanges ||
      this.pendingLookups.size > 0 ||
      !!this.openLine?.form.hasUnsavedChanges ||
      [...this.valuesBeforeEdit].some(([name, value]) => !isSameFieldValue(value, this.values[name]))
    );
  }

  /** A call that the user waits for. */
  async trackCall<T>(call: Promise<T>): Promise<T> {
    this.pendingCallCount.set(this.pendingCallCount.get() + 1);
    try {
      return await call;
    } finally {
      this.pendingCallCount.set(this.pendingCallCount.get() - 1);
    }
  }

  /** Codes on their way into the form, one after the other. */
  readonly scanQueue = new ScanQueue((kind, [entry]) => this.runScanRules({ ...entry, kind }));

  private async runScanRules(value: ScanEntry): Promise<boolean> {
    let taken = false;
    for (const rule of this.def.rules ?? []) {
      if (!eventNames(rule.on).includes('scan')) continue;
      const cause = this.createCause('scan');
      const before = this.linesNow();
      let patch = await rule.run(this, this.app, { field: 'scan', value, by: 'user' });
      for (; patch; patch = await patch.later) {
        taken = true;
        this.hasOtherChanges = true;
        this.applyPatch(patch, 'form', cause, new Set([rule]), before);
      }
    }
    // Where a code stands for the one thing that the form is about, a good one makes up for those that failed before.
    if (taken && this.def.barcodeBar?.quantity === false)
      for (const { id } of this.scanQueue.failedCodes) this.scanQueue.remove(id);
    return taken;
  }

  /** Leaves the field that the user is in, and waits until every rule has its answer. */
  async waitForRules(): Promise<void> {
    // What a field can't take goes nowhere until it is mended.
    for (const name of [...this.valuesBeforeTyping.keys()])
      if (!this.invalidReason(name)) this.leaveField(name);
    await this.scanQueue.waitUntilSent();
    for (;;) {
      const awaited = [...this.pendingAnswers].flatMap(([work, isVain]) => (isVain() ? [] : work));
      if (!awaited.length) return;
      await Promise.race(awaited);
    }
  }

  // ---- rules --------------------------------------------------------------------------------------

  private runRulesAfter(changes: FieldChange[], chain: ReadonlySet<FieldRule>, cause: Cause): void {
    const all = [...changes, ...this.computeLinkedValues(changes)];
    this.refreshFieldStates();
    for (const change of all) {
      for (const rule of this.def.rules ?? []) {
        if (chain.has(rule) || !eventNames(rule.on).some(on => valueName(on) === change.field)) continue;
        const hears =
          change.by === 'user' ||
          rule.alsoRunsFor === 'load' ||
          (rule.alsoRunsFor === 'form' && change.by === 'form');
        if (hears) this.runRule(rule, change, chain, cause);
      }
    }
  }

  /** Computes the values that are tied to the changed ones, such as an amount in another currency. */
  private computeLinkedValues(changes: FieldChange[]): FieldChange[] {
    // Opening a record computes nothing; a copy takes over the rates of its own day.
    const isOpening = !this.isCopy && changes.every(({ by }) => by === 'load');
    const fields = changes.map(({ field }) => field);
    const isBeingTyped = (name: string) => this.valuesBeforeTyping.has(name);
    const moved = computeLinkedFields(this, fields, {
      linkedFields: this.def.linkedFields,
      origins: this.origins,
      isOpening,
      isBeingTyped,
    });
    for (const name of moved) this.namesToSend.add(name);
    return moved.map(field => ({ field, value: this.values[field], by: 'form' }));
  }

  private linesNow = (): LinesSnapshot =>
    new Map([...this.lineLists].map(([linesField, { list }]) => [linesField, list]));

  private runRule(
    rule: FieldRule,
    change: FieldChange,
    chain: ReadonlySet<FieldRule>,
    cause: Cause,
  ): Promise<void> | undefined {
    // The answer is as new as the newest value that it follows from: a currency may be old, but its rate follows from the day, too.
    const answerCause = [...eventNames(rule.on), ...(rule.dependsOn ?? [])]
      .map((on): Cause => this.origins.get(valueName(on)) ?? CAUSED_BY_OPENING)
      .reduce((newest, one) => (one.at > newest.at ? one : newest), cause);
    const runNumber = (this.runCounts.get(rule) ?? 0) + 1;
    this.runCounts.set(rule, runNumber);
    const ruleChain = new Set(chain).add(rule);
    const unanswered: UnansweredChange = { field: change.field, by: change.by, row: change.row };
    /**
     * Waits for the answer. It is noted in `asked`, so that the question is asked again if the app is closed before.
     */
    const applyWhenAnswered = (
      answer: Promise<Maybe<FormPatch>>,
      lines: LinesSnapshot,
      isOutdated = () => false,
    ) => {
      // What a form asks by itself when it opens needs no note: it does that again.
      if (cause.at > 0 && change.field in this.values)
        this.unansweredChanges.set(unanswered, () => this.runCounts.get(rule) !== runNumber || isOutdated());
      const end = () => this.unansweredChanges.delete(unanswered);
      const answered = (patch: Maybe<FormPatch>) => {
        end();
        return applyAnswer(patch, lines);
      };
      return this.trackAnswer(answer.then(answered).catch(this.showRuleError).finally(end), isOutdated);
    };
    const applyAnswer = (patch: Maybe<FormPatch>, before: LinesSnapshot): Promise<void> | undefined => {
      if (!patch || this.runCounts.get(rule) !== runNumber) return undefined;
      const isWork = isButtonPress(change.field) && (patch.set || patch.lines);
      if (isWork) this.hasOtherChanges = true;
      this.applyPatch(patch, change.by === 'load' ? 'load' : 'form', answerCause, ruleChain, before);
      if (isWork) this.editCount.set(this.editCount.get() + 1);
      const now = this.linesNow();
      const { later, allOrNothing, set = {} } = patch;
      const isOutdated = () =>
        this.runCounts.get(rule) !== runNumber ||
        (!!allOrNothing && Object.keys(set).some(name => this.isSetAfter(valueName(name), answerCause.at)));
      return later && applyWhenAnswered(later, now, isOutdated);
    };
    const before = this.linesNow();
    try {
      const answer = rule.run(this, this.app, change);
      if (!(answer instanceof Promise)) return applyAnswer(answer, before);
      const work = applyWhenAnswered(answer, before);
      const { fillsLookups } = rule;
      if (fillsLookups) {
        this.lookupsBeingFilled.set([...this.lookupsBeingFilled.get(), ...fillsLookups]);
        void work.finally(() =>
          this.lookupsBeingFilled.set(
            this.lookupsBeingFilled.get().filter(name => !fillsLookups.includes(name)),
          ),
        );
      }
      return work;
    } catch (error) {
      this.showRuleError(error);
    }
  }

  /** A rule that breaks must not take the user's input or the save with it. */
  private showRuleError = (error: unknown): void => {
    console.error(this.def.code, error);
    this.app.showMessage(`Beklenmeyen hata: ${error instanceof Error ? error.message : error}`);
  };

  private trackAnswer<T>(work: Promise<T>, isOutdated = () => false): Promise<T> {
    const tracked = work.finally(() => this.pendingAnswers.delete(tracked));
    this.pendingAnswers.set(tracked, isOutdated);
    return tracked;
  }

  /**
   * Whether the user has set the value since then, is just typing it, or it follows from something that he has done
   * since.
   */
  private isSetAfter = (name: string, since: number): boolean =>
    this.valuesBeforeTyping.has(name) ||
    this.timeOf(name) > since ||
    (this.pendingLookups.get(name)?.since ?? 0) > since;

  /** @param linesWhenAsked the lines as they stood when the patch was asked for */
  private applyPatch(
    patch: FormPatch,
    by: ChangedBy,
    { at, from }: Cause,
    chain: ReadonlySet<FieldRule>,
    linesWhenAsked = this.linesNow(),
  ): void {
    const changes: FieldChange[] = [];
    const set = Object.entries(patch.set ?? {}).map(([field, value]) => [valueName(field), value] as const);
    const isOvertaken =
      patch.allOrNothing && !patch.overridesUser && set.some(([name]) => this.isSetAfter(name, at));
    for (const [name, value] of isOvertaken ? [] : set) {
      // The user is typing in this field: rules shall hear of it when he leaves, even if he types what stood there
      // before.
      if (this.valuesBeforeTyping.has(name) && !isSameFieldValue(this.values[name], value))
        this.valuesBeforeTyping.set(name, value);
      if (!patch.overridesUser && this.isSetAfter(name, at)) continue;
      const was = this.values[name];
      this.origins.set(name, { by: 'rule', at, from: from ?? this.origins.get(name)?.from });
      if (value === undefined) {
        delete this.values[name];
        this.namesToSend.delete(name);
        this.excludedNames.add(name);
      } else {
        this.values[name] = value;
        this.namesToSend.add(name);
        this.excludedNames.delete(name);
      }
      if (this.isUnchanged(name, was)) continue;
      if (!sameKey(keyOf(was), keyOf(value))) this.pendingLookups.delete(name);
      changes.push({ field: name, value, by });
    }
    for (const [linesField, change] of Object.entries(patch.lines ?? {})) {
      const lines = this.lineLists.get(linesField);
      const old = linesWhenAsked.get(linesField) ?? [];
      // The answer doesn't replace lines that the user has changed, added or removed since it was asked for.
      if (typeof change === 'function') lines?.changeEach(change, old);
      else if (lines?.list === old || !linesWhenAsked.has(linesField)) lines?.replaceAll(change);
      else continue;
      changes.push({ field: linesField, value: this.lines(linesField), by });
    }
    for (const [linesField, first] of Object.entries(patch.newLineValues ?? {}))
      this.newLineValues[linesField] = { ...this.newLineValues[linesField], ...first };
    if (patch.storedRecord) this.takeOverLines(patch.storedRecord);
    if (patch.makeReadOnly) this.makeReadOnly();
    this.runRulesAfter(changes, chain, { at, from });
    const { closeForm, recordToLoad, askToStay } = patch;
    if (closeForm || recordToLoad) this.closeOrLoadRequest.set({ closeForm, recordToLoad, askToStay });
  }

  // ---- what outlives the app ------------------------------------------------------------------------

  get draftValues(): FormDraftValues {
    const all = this.isNew || this.isCopy;
    const names = Object.keys(this.values).filter(
      // Values with a $ aren't in the stored record, so they can't be compared with it: all that the user has caused
      // are kept.
      name =>
        all ||
        (this.isCausedByUser(name) &&
          (name.startsWith('$') || !isSameValue(this.values[name], this.baseRecord[name]))),
    );
    // A record number that nobody has typed isn't kept: the form draws a new one.
    const given = names.filter(name => this.widgetTypeOf(name) !== 'keyedit' || this.isCausedByUser(name));
    const moments = all ? given.filter(this.isAutomaticDate) : [];
    const kept = given.filter(name => !moments.includes(name));
    const pick = (from: Values, those = kept) => Object.fromEntries(those.map(name => [name, from[name]]));
    return {
      values: pick(this.values),
      going: kept.filter(name => this.namesToSend.has(name)),
      base: all ? {} : pick(this.baseRecord),
      moments: pick(this.values, moments),
      origins: Object.fromEntries(this.origins),
      sought: Object.fromEntries(this.pendingLookups),
      typing: [...this.valuesBeforeTyping],
      refused: kept.flatMap(name => {
        const reason = this.invalidReason(name);
        return reason && !this.pendingLookups.has(name) ? [[name, reason]] : [];
      }),
      asked: [...this.unansweredChanges].flatMap(([question, isVain]) => (isVain() ? [] : question)),
      next: this.newLineValues,
    };
  }

  /** A day or an hour that nobody has set. */
  private isAutomaticDate = (name: string): boolean =>
    ['date', 'time'].includes(this.widgetTypeOf(name)!) && !this.isCausedByUser(name);

  /** Days and hours are later than in the copy, so what follows from them, such as a rate, is asked for again. */
  private runRulesForMovedDates(before: Values): void {
    const moved = Object.keys(before).filter(
      name => name in this.values && !isSameFieldValue(this.values[name], before[name]),
    );
    const news = moved.map((field): FieldChange => ({ field, value: this.values[field], by: 'user' }));
    this.runRulesAfter(news, new Set(), CAUSED_BY_OPENING);
  }

  /** A copy is of today, and the rates of its source are those of another day. */
  runRulesForCopyDate(): void {
    this.runRulesForMovedDates(this.sourceDates);
  }

  /** The form was opened before this day began, and nothing was entered until then. `given`: what the server's template has now. */
  moveToNewDay(templateDefaults: Values): void {
    const before = { ...this.values };
    this.initialValues = { ...this.initialValues, ...this.def.initialValues?.(this) };
    const now = Object.entries({ ...templateDefaults, ...this.initialValues }).filter(
      ([name, value]) => value && this.isAutomaticDate(name),
    );
    Object.assign(this.values, Object.fromEntries(now));
    this.runRulesForMovedDates(Object.fromEntries(now.map(([name]) => [name, before[name]])));
    this.emit('day');
  }

  /** Goes on with what an earlier visit has left. */
  restoreDraft(draft: FormDraftValues, lines: Record<string, DraftLines<Line>>): void {
    const { values, base, next, sought, typing = [], refused = [], asked = [] } = draft;
    const { going = Object.keys(values) } = draft;
    Object.assign(this.values, values);
    Object.assign(this.newLineValues, next);
    for (const name of going) this.namesToSend.add(name);
    this.baseRecord = { ...this.baseRecord, ...base };
    for (const [name, origin] of originsInDraft(draft)) this.origins.set(name, origin);
    for (const [field, code] of Object.entries(sought ?? {})) this.pendingLookups.set(field, code);
    const codes = [...this.pendingLookups.values()].map(({ since }) => since);
    nextTimestamp(Math.max(0, ...[...this.origins.values()].map(({ at }) => at), ...codes));
    for (const [linesField, kept] of Object.entries(lines)) this.restoreLines(linesField, kept);
    this.hasOtherChanges = true;
    // A rate that was missing may have come with the form by now: compute what follows from it.
    const rates = (this.def.linkedFields ?? [])
      .flatMap(({ dependsOn = [] }) => dependsOn)
      .filter(name => !values[name] && this.values[name]);
    this.computeLinkedValues(rates.map(field => ({ field, value: this.values[field], by: 'load' })));
    this.runRulesForMovedDates(draft.moments ?? {});
    // Fields that the user was typing in when the app was closed: he isn't in them now, so rules hear of them.
    for (const [name, reason] of refused) this.setInvalidReason(name, reason);
    for (const [name, before] of typing) {
      if (this.pendingLookups.has(name)) continue;
      this.valuesBeforeTyping.set(name, before);
      if (!this.invalidReason(name)) this.leaveField(name);
    }
    for (const question of asked)
      if (!this.pendingLookups.has(question.field))
        this.runRulesAfter(
          [{ ...question, value: this.values[question.field] }],
          new Set(),
          this.origins.get(question.field) ?? CAUSED_BY_OPENING,
        );
  }

  restoreLines(linesField: string, draft: DraftLines<Line>): void {
    const own = this.lineLists.get(linesField);
    if (own) this.lineLists.set(linesField, own.withDraft(draft));
  }

  // ---- what isn't taken ---------------------------------------------------------------------------

  /** Notes why a field can't take what stands in it; without a reason it can. */
  setInvalidReason(fieldname: string, reason?: string): void {
    const name = valueName(fieldname);
    if (reason === this.invalidReason(name)) return;
    if (reason) this.invalidValues.set(name, { value: this.values[name], reason });
    else this.invalidValues.delete(name);
    this.updateFieldsOf(name);
  }

  /** As long as that stands there. */
  invalidReason(fieldname: string): string | undefined {
    const name = valueName(fieldname);
    const refused = this.invalidValues.get(name);
    return refused && isSameFieldValue(refused.value, this.values[name]) ? refused.reason : undefined;
  }

  /** The first field, as the form shows them, that doesn't take what stands in it. */
  firstInvalidField(): (FieldLocation & { reason: string }) | undefined {
    const why = ({ name }: (typeof this.allFields)[number]) =>
      this.invalidReason(name) ??
      (this.pendingLookups.has(name) ? UNRESOLVED_CODE : undefined) ??
      this.def.linkedFields?.map(tie => tie.describeMismatch?.(this, name)).find(Boolean);
    const field = this.allFields.find(one => one.shown && why(one));
    return field && { ...locateField(field), reason: why(field)! };
  }
}
