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

/** The lines of each tab as they stood when an answer was asked for. */
type LinesSnapshot = ReadonlyMap<string, readonly Line[]>;

/** A typed code whose record isn't known yet, and when the user began to type it. */
type TimedLookup = PendingLookup & { since: number };

/** A change for which a rule still waits for an answer. */
type UnansweredChange = Omit<FieldChange, 'value' | 'lineIndex'>;

/** What the user did to cause a change: the field, tab or button (`from`), and when (`at`). */
type Cause = Pick<Origin, 'at' | 'from'>;
/** For what a form does by itself when it is opened. */
const CAUSED_BY_OPENING: Cause = { at: 0 };

/** What a draft stores of an open form, except its lines. */
export interface FormDraftValues {
  /** Of a new record all values; of a stored one those that were changed. */
  values: Values;
  /** The changed values as they were read. */
  base: Values;
  /** Dates and times that nobody has typed. A restored new record takes the present ones instead. */
  moments?: Values;
  origins: Record<string, Origin>;
  /** Typed codes whose records weren't known yet. */
  sought: Record<string, TimedLookup>;
  /** Names of the values that are sent. */
  going?: string[];
  /** Fields in which the user was typing, and what stood there before. */
  typing?: [name: string, before: unknown][];
  /** Fields with a value that can't be saved, and why. */
  refused?: [name: string, reason: string][];
  /** Changes for which rules had no answer yet. */
  asked?: UnansweredChange[];
  /** By `linesField`: values that the next new line starts with. */
  next: Record<string, Values>;
}

/** Returns a rule's `on` as a list. */
const eventNames = (on: FieldRule['on']) => (typeof on === 'string' ? [on] : on);
/** Whether the event is the press of a button. */
const isButtonPress = (event: string) => event.startsWith('press:');

/**
 * One open form or line form without its screen: takes the user's changes, runs the rules and knows what has to be
 * saved. It doesn't read or save its record itself: `OpenForm` does. Rules run in the background: `waitForRules` waits
 * for their answers. Only rules ask the user anything.
 */
export class FormModel extends FormRecord implements LiveForm {
  /** After a save that lacked required fields, these are marked until they are filled. */
  readonly marksMissingFields = new Observable(false);
  /** Grows with all that the user types, also before any rule runs. Whoever stores drafts watches it. */
  readonly editCount = new Observable(0);
  /**
   * Names of fields whose new values are on their way to the server. Only used where the server has a copy of the
   * record while it is edited.
   */
  readonly pendingFields = new Observable<readonly string[]>([]);
  /** Set when a rule wants the form to be closed, or another record to be loaded. `OpenForm` and `OpenLine` do it. */
  readonly closeOrLoadRequest = new Observable<
    Pick<FormPatch, 'closeForm' | 'recordToLoad' | 'askToStay'> | undefined
  >(undefined);
  /** The field that the screen shall scroll to. */
  readonly fieldToReveal = new Observable<string | undefined>(undefined);
  /** Lookups for which a rule is waiting for the server. */
  readonly lookupsBeingFilled = new Observable<readonly string[]>([]);
  /** For how many calls the user has to wait. */
  readonly pendingCallCount = new Observable(0);
  /** The line that is open in its own form. `lineId` is undefined for a new one. */
  openLine?: { linesField: string; lineId?: number; form: FormModel };
  readonly newLineValues: Record<string, Values> = {};

  /** Fields in which the user is typing, and what stood there before. Rules run when he leaves them. */
  private readonly valuesBeforeTyping = new Map<string, unknown>();
  /** Fields whose value can't be saved, and why, such as a code without a record. */
  private readonly invalidValues = new Map<string, { value: unknown; reason: string }>();
  /** What stood in each field before the user changed it for the first time. */
  private readonly valuesBeforeEdit = new Map<string, unknown>();
  /** The user has changed something other than a field: lines, a scanned code, a button that filled the form. */
  private hasOtherChanges = false;
  /** Buttons whose rules haven't finished. Pressing them again does nothing. */
  private readonly runningButtons = new Set<string>();
  /** Rules that wait for an answer. The function says whether the answer would be ignored. */
  private readonly pendingAnswers = new Map<Promise<unknown>, () => boolean>();
  /** How often each rule has run. Only the answer to its last run counts. */
  private readonly runCounts = new Map<FieldRule, number>();
  private readonly app: AppServices;
  /** Typed codes whose records aren't known yet, by value name. */
  private readonly pendingLookups = new Map<string, TimedLookup>();
  /**
   * Changes for which a rule waits for an answer, to be stored in the draft. The function says whether the answer would
   * be ignored.
   */
  private readonly unansweredChanges = new Map<UnansweredChange, () => boolean>();

  constructor(
    def: FormBase,
    options: FormModelOptions,
    userSettings: UserSettings,
    createServices: (form: FormModel) => AppServices,
  ) {
    super(def, options, userSettings);
    this.app = createServices(this);
    this.initialize();
  }

  /**
   * Computes the initial values of a new record or line again, sets those that have changed since last time, and runs
   * their rules. What the user has set stays, and so does what has followed from that.
   */
  resetInitialValues(carriedValues?: Values): void {
    const before = this.initialValues;
    this.initialValues = { ...carriedValues, ...this.def.initialValues?.(this) };
    this.takeOverChanges(before, this.initialValues);
  }

  /**
   * Sets the values of `after` that differ from `before`, and runs their rules. Leaves alone what the user has set,
   * what has followed from that, and what is undefined in `after`. Doesn't count as unsaved changes.
   */
  takeOverChanges(before: Values, after: Values): void {
    const set = Object.entries(after).filter(
      ([name, value]) => value !== undefined && !isSameFieldValue(value, before[name]),
    );
    if (set.length) this.applyPatch({ set: Object.fromEntries(set) }, 'form', CAUSED_BY_OPENING, new Set());
  }

  /**
   * Runs the rules for 'open' and waits for the answers of all. For values that are there already it also runs the
   * rules with `alsoRunsFor: 'load'`, in a new record those with 'form', too.
   */
  async runOpeningRules(): Promise<void> {
    const by: ChangedBy = this.isNew ? 'form' : 'load';
    for (const rule of this.def.rules ?? []) {
      if (rule.alsoRunsFor !== 'load' && !(rule.alsoRunsFor === 'form' && by === 'form')) continue;
      const namesWithValues = eventNames(rule.on).filter(on => {
        const field = this.findField(on);
        return !isEmptyValue(field?.template.widgettype, this.values[valueName(on)]);
      });
      void this.runRuleForFields(rule, namesWithValues.map(valueName), by);
    }
    this.emit('open');
    await this.waitForRules();
  }

  /**
   * Runs one rule for each of these fields in turn, as if its present value had just been set, and puts each answer
   * into the form before the next run. Stops if a change has run the same rule meanwhile, as that answer is newer.
   */
  private async runRuleForFields(rule: FieldRule, fields: string[], by: ChangedBy): Promise<void> {
    let lastRun = this.runCounts.get(rule);
    for (const field of fields) {
      if (this.runCounts.get(rule) !== lastRun) return;
      const work = this.runRule(rule, { field, value: this.values[field], by }, new Set(), CAUSED_BY_OPENING);
      lastRun = this.runCounts.get(rule);
      await work;
    }
  }

  // ---- the user's changes -------------------------------------------------------------------------

  /**
   * Sets a value while the user is typing it, so that the draft has it at once. Rules run and linked amounts are
   * computed only when he leaves the field (`leaveField`). Does nothing in view mode.
   */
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
   * Notes a code that the user has typed into a lookup and whose record isn't known yet; doesn't look it up itself. The
   * code goes into the draft, and the form can't be saved with it. Without `lookup` it is forgotten.
   */
  setPendingLookup(fieldname: string, lookup?: PendingLookup): void {
    const name = valueName(fieldname);
    const before = this.pendingLookups.get(name);
    if (!lookup) this.pendingLookups.delete(name);
    else {
      const since = before?.text === lookup.text ? before.since : nextTimestamp();
      this.pendingLookups.set(name, { ...lookup, since });
    }
    // Other fields may depend on whether a code is pending.
    if (!before !== !lookup) this.refreshFieldStates();
    this.editCount.set(this.editCount.get() + 1);
  }

  /** Returns the code typed into this lookup whose record isn't known yet; undefined if there is none. */
  pendingLookup = (fieldname: string): PendingLookup | undefined =>
    this.pendingLookups.get(valueName(fieldname));

  /** Returns a cause with the present time. */
  private createCause = (from?: string): Cause => ({ at: nextTimestamp(), from });

  /**
   * Returns by name the values that are still on their way to the server, or that the user is just typing; {} if there
   * are none. Leaves out those that can't be saved.
   */
  get pendingValues(): Values {
    return Object.fromEntries(
      [...this.pendingFields.get(), ...this.valuesBeforeTyping.keys()]
        .filter(name => !this.invalidReason(name))
        .map(name => [name, this.values[name]]),
    );
  }

  /**
   * Returns a text for each value that can't be saved, "title value: reason", for the caller to show; [] if there are
   * none. Leaves out codes that are still being looked up, and empty required fields.
   */
  get invalidInputs(): string[] {
    return this.allFields.flatMap(({ template, name }) => {
      const reason = this.pendingLookups.has(name) ? undefined : this.invalidReason(name);
      const value = formatNumber(this.values[name]) || String(this.values[name] ?? '');
      return reason ? `${translate._(template.title ?? '')} ${value}: ${translate._(reason)}` : [];
    });
  }

  /**
   * Called when the user leaves a field. If he has changed the value, or picked a `row` in a lookup, computes linked
   * values and runs the rules. Else does nothing.
   */
  leaveField(fieldname: string, row?: Values): void {
    const name = valueName(fieldname);
    const before = this.valuesBeforeTyping.get(name);
    this.pendingLookups.delete(name);
    // An answer that is still to come may change this choice. A user who picks the present one again wants it to stay.
    const isAwaited = this.pendingLookups.size > 0 || this.pendingFields.get().length > 0;
    const isChosenAnew = row || (isAwaited && this.widgetTypeOf(name) === 'combo');
    if (!this.valuesBeforeTyping.delete(name) || (!isChosenAnew && this.isUnchanged(name, before))) return;
    this.runRulesAfter(
      [{ field: name, value: this.values[name], by: 'user', row }],
      new Set(),
      this.origins.get(name)!,
    );
  }

  /** Whether the value still means the same as `before`. Choices are compared by their keys. */
  private isUnchanged(name: string, before: unknown): boolean {
    const now = this.values[name];
    if (isSameFieldValue(before, now)) return true;
    return this.widgetTypeOf(name) === 'combo' && hasKey(keyOf(before)) && sameKey(keyOf(before), keyOf(now));
  }

  setAsUser(fieldname: string, value: unknown, row?: Values): void {
    this.pendingLookups.delete(valueName(fieldname));
    this.setWhileTyping(fieldname, value);
    this.leaveField(fieldname, row);
  }

  /** Sets a value that the form has found by itself, such as a document number. It doesn't count as the user's. */
  setAsForm(fieldname: string, value: unknown): void {
    this.applyPatch({ set: { [valueName(fieldname)]: value } }, 'form', this.createCause(), new Set());
  }

  /**
   * Runs the rules for an event. A button's rules begin once typed codes are looked up; pressed again while they run,
   * it does nothing. `value`, `lineIndex`: the line whose menu was used.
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

  /**
   * Notes that the user has changed something other than a field, so that he is asked before he leaves the form. With
   * `linesField`, runs the rules for these lines: call it after each change of them.
   */
  markAsChanged(linesField?: string): void {
    this.hasOtherChanges = true;
    this.runRulesAfter(
      linesField ? [{ field: linesField, value: this.lines(linesField), by: 'user' }] : [],
      new Set(),
      this.createCause(linesField),
    );
  }

  /**
   * Returns whether leaving the form now would lose something that the user has done, also in a line that is open in
   * its own form. Fields that he has set back don't count, nor does what rules have set by themselves. Always false in
   * view mode.
   */
  get hasUnsavedChanges(): boolean {
    if (this.isReadOnly.get()) return false;
    return (
      this.hasOtherChanges ||
      this.pendingLookups.size > 0 ||
      !!this.openLine?.form.hasUnsavedChanges ||
      [...this.valuesBeforeEdit].some(([name, value]) => !isSameFieldValue(value, this.values[name]))
    );
  }

  /**
   * Waits for a call that is already running and returns its answer, or throws its error. Until then the form shows
   * that it is waiting; the user can go on typing.
   */
  async trackCall<T>(call: Promise<T>): Promise<T> {
    this.pendingCallCount.set(this.pendingCallCount.get() + 1);
    try {
      return await call;
    } finally {
      this.pendingCallCount.set(this.pendingCallCount.get() - 1);
    }
  }

  /** Scanned codes, which run the rules for 'scan' one after the other. */
  readonly scanQueue = new ScanQueue((kind, [entry]) => this.runScanRules({ ...entry, kind }));

  /**
   * Runs the rules for 'scan' with a scanned code, one after the other, and puts their answers into the form. Returns
   * false if none of them had an answer: the code is then shown as not accepted.
   */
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
    // Where one code is all that the form needs, a good one replaces those that have failed.
    if (taken && this.def.barcodeBar?.quantity === false)
      for (const { id } of this.scanQueue.failedCodes) this.scanQueue.remove(id);
    return taken;
  }

  /**
   * Waits until all scanned codes and rules have their answers in the form, so that its values are final. First leaves
   * the field in which the user is typing, as that runs its rules, too. Doesn't wait for answers that would be ignored,
   * because something newer has replaced them.
   */
  async waitForRules(): Promise<void> {
    // Rules don't run for values that can't be saved.
    for (const name of [...this.valuesBeforeTyping.keys()])
      if (!this.invalidReason(name)) this.leaveField(name);
    await this.scanQueue.waitUntilSent();
    for (;;) {
      const awaited = [...this.pendingAnswers].flatMap(([work, isOutdated]) => (isOutdated() ? [] : work));
      if (!awaited.length) return;
      await Promise.race(awaited);
    }
  }

  // ---- rules --------------------------------------------------------------------------------------

  /**
   * Called after values or lines have changed: computes the linked values, updates the fields' states, and runs the
   * rules for these changes.
   * @param causingRules rules that have led to the changes and don't run again
   */
  private runRulesAfter(changes: FieldChange[], causingRules: ReadonlySet<FieldRule>, cause: Cause): void {
    const all = [...changes, ...this.computeLinkedValues(changes)];
    this.refreshFieldStates();
    for (const change of all) {
      for (const rule of this.def.rules ?? []) {
        if (causingRules.has(rule) || !eventNames(rule.on).some(on => valueName(on) === change.field))
          continue;
        const isConcerned =
          change.by === 'user' ||
          rule.alsoRunsFor === 'load' ||
          (rule.alsoRunsFor === 'form' && change.by === 'form');
        if (isConcerned) this.runRule(rule, change, causingRules, cause);
      }
    }
  }

  /**
   * Computes and sets the values that are linked to the changed ones. Returns only those that it has set to something
   * else; [] if there are none.
   */
  private computeLinkedValues(changes: FieldChange[]): FieldChange[] {
    // Opening a record computes nothing. A copy does, because it has the rates of its own day.
    const isOpening = !this.isCopy && changes.every(({ by }) => by === 'load');
    const fields = changes.map(({ field }) => field);
    const isBeingTyped = (name: string) => this.valuesBeforeTyping.has(name);
    const computedNames = computeLinkedFields(this, fields, {
      linkedFields: this.def.linkedFields,
      origins: this.origins,
      isOpening,
      isBeingTyped,
    });
    for (const name of computedNames) this.namesToSend.add(name);
    return computedNames.map(field => ({ field, value: this.values[field], by: 'form' }));
  }

  /** Returns the present lines of all tabs. */
  private linesNow = (): LinesSnapshot =>
    new Map([...this.lineLists].map(([linesField, { list }]) => [linesField, list]));

  /**
   * Runs a rule and puts its answer into the form, unless the rule has run again by then: only the newest answer
   * counts. Returns undefined if that is done already, else a promise for when the answer is in. Shows errors and never
   * throws.
   * @param causingRules rules that have led to this change and don't run again
   */
  private runRule(
    rule: FieldRule,
    change: FieldChange,
    causingRules: ReadonlySet<FieldRule>,
    cause: Cause,
  ): Promise<void> | undefined {
    // The answer counts as new as the newest value that it follows from: the currency may be old, but its rate also
    // follows from the day.
    const answerCause = [...eventNames(rule.on), ...(rule.dependsOn ?? [])]
      .map((on): Cause => this.origins.get(valueName(on)) ?? CAUSED_BY_OPENING)
      .reduce((newest, one) => (one.at > newest.at ? one : newest), cause);
    const runNumber = (this.runCounts.get(rule) ?? 0) + 1;
    this.runCounts.set(rule, runNumber);
    const rulesSoFar = new Set(causingRules).add(rule);
    const unanswered: UnansweredChange = { field: change.field, by: change.by, row: change.row };
    /**
     * Waits for the answer and applies it. Until then the change is noted, so that a restored draft runs the rule
     * again.
     */
    const applyWhenAnswered = (
      answer: Promise<Maybe<FormPatch>>,
      lines: LinesSnapshot,
      isOutdated = () => false,
    ) => {
      // What happens on opening isn't noted: it happens again when the draft is restored.
      if (cause.at > 0 && change.field in this.values)
        this.unansweredChanges.set(unanswered, () => this.runCounts.get(rule) !== runNumber || isOutdated());
      const forgetUnanswered = () => this.unansweredChanges.delete(unanswered);
      const answered = (patch: Maybe<FormPatch>) => {
        forgetUnanswered();
        return applyAnswer(patch, lines);
      };
      return this.trackAnswer(
        answer.then(answered).catch(this.showRuleError).finally(forgetUnanswered),
        isOutdated,
      );
    };
    /** Applies a patch, and waits for its `later` part. Does nothing if the rule has run again meanwhile. */
    const applyAnswer = (patch: Maybe<FormPatch>, before: LinesSnapshot): Promise<void> | undefined => {
      if (!patch || this.runCounts.get(rule) !== runNumber) return undefined;
      const isWork = isButtonPress(change.field) && (patch.set || patch.lines);
      if (isWork) this.hasOtherChanges = true;
      this.applyPatch(patch, change.by === 'load' ? 'load' : 'form', answerCause, rulesSoFar, before);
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

  /** Shows an error of a rule. It must not stop the save or the user's input. */
  private showRuleError = (error: unknown): void => {
    console.error(this.def.code, error);
    this.app.showMessage(`Beklenmeyen hata: ${error instanceof Error ? error.message : error}`);
  };

  /** Makes `waitForRules` wait for this promise, except while `isOutdated` is true. */
  private trackAnswer<T>(work: Promise<T>, isOutdated = () => false): Promise<T> {
    const tracked = work.finally(() => this.pendingAnswers.delete(tracked));
    this.pendingAnswers.set(tracked, isOutdated);
    return tracked;
  }

  /** Whether the user is typing this value, or it was changed by something that he did after this time. */
  private isSetAfter = (name: string, since: number): boolean =>
    this.valuesBeforeTyping.has(name) ||
    this.timeOf(name) > since ||
    (this.pendingLookups.get(name)?.since ?? 0) > since;

  /**
   * Puts a rule's answer into the form and runs the rules for what has changed. Values that the user has changed since
   * `at` stay, unless the patch has `overridesUser`; lines that he has changed always stay. The caller waits for the
   * patch's `later`.
   * @param linesWhenAsked the lines as they stood when the patch was asked for
   */
  private applyPatch(
    patch: FormPatch,
    by: ChangedBy,
    { at, from }: Cause,
    causingRules: ReadonlySet<FieldRule>,
    linesWhenAsked = this.linesNow(),
  ): void {
    const changes: FieldChange[] = [];
    const set = Object.entries(patch.set ?? {}).map(([field, value]) => [valueName(field), value] as const);
    const isOvertaken =
      patch.allOrNothing && !patch.overridesUser && set.some(([name]) => this.isSetAfter(name, at));
    for (const [name, value] of isOvertaken ? [] : set) {
      // The user is typing in this field. Rules shall run when he leaves it, even if he types what stood there before.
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
      if (!change) continue;
      const lines = this.lineLists.get(linesField);
      const old = linesWhenAsked.get(linesField) ?? [];
      // Lines that the user has changed, added or removed since the rule began aren't replaced.
      if (typeof change === 'function') lines?.changeEach(change, old);
      else if (lines?.list === old || !linesWhenAsked.has(linesField)) lines?.replaceAll(change);
      else continue;
      changes.push({ field: linesField, value: this.lines(linesField), by });
    }
    for (const [linesField, first] of Object.entries(patch.newLineValues ?? {}))
      this.newLineValues[linesField] = { ...this.newLineValues[linesField], ...first };
    if (patch.storedRecord) this.takeOverLines(patch.storedRecord);
    if (patch.makeReadOnly) this.makeReadOnly();
    this.runRulesAfter(changes, causingRules, { at, from });
    const { closeForm, recordToLoad, askToStay } = patch;
    if (closeForm || recordToLoad) this.closeOrLoadRequest.set({ closeForm, recordToLoad, askToStay });
  }

  // ---- drafts ---------------------------------------------------------------------------------------

  /**
   * Returns what a draft stores of the form, except its lines: all values of a new record or copy; of a stored one what
   * the user has changed and what has followed from that. Leaves out document numbers that nobody has typed: the
   * restored form draws a new one.
   */
  get draftValues(): FormDraftValues {
    const all = this.isNew || this.isCopy;
    const names = Object.keys(this.values).filter(
      // $ values aren't in the stored record and can't be compared with it, so all that the user has caused are stored.
      name =>
        all ||
        (this.isCausedByUser(name) &&
          (name.startsWith('$') || !isSameValue(this.values[name], this.baseRecord[name]))),
    );
    const given = names.filter(name => this.widgetTypeOf(name) !== 'keyedit' || this.isCausedByUser(name));
    const moments = all ? given.filter(this.isAutomaticDate) : [];
    const kept = given.filter(name => !moments.includes(name));
    const pickValues = (from: Values, those = kept) =>
      Object.fromEntries(those.map(name => [name, from[name]]));
    return {
      values: pickValues(this.values),
      going: kept.filter(name => this.namesToSend.has(name)),
      base: all ? {} : pickValues(this.baseRecord),
      moments: pickValues(this.values, moments),
      origins: Object.fromEntries(this.origins),
      sought: Object.fromEntries(this.pendingLookups),
      typing: [...this.valuesBeforeTyping],
      refused: kept.flatMap(name => {
        const reason = this.invalidReason(name);
        return reason && !this.pendingLookups.has(name) ? [[name, reason]] : [];
      }),
      asked: [...this.unansweredChanges].flatMap(([question, isOutdated]) => (isOutdated() ? [] : question)),
      next: this.newLineValues,
    };
  }

  /** Whether the field holds a date or time that nobody has set. */
  private isAutomaticDate = (name: string): boolean =>
    ['date', 'time'].includes(this.widgetTypeOf(name)!) && !this.isCausedByUser(name);

  /**
   * Runs the rules for each date or time whose value isn't the one in `before` any more, as if the user had changed it.
   * The caller has set the new ones already. Does nothing if all are the same.
   */
  private runRulesForMovedDates(before: Values): void {
    const moved = Object.keys(before).filter(
      name => name in this.values && !isSameFieldValue(this.values[name], before[name]),
    );
    const news = moved.map((field): FieldChange => ({ field, value: this.values[field], by: 'user' }));
    this.runRulesAfter(news, new Set(), CAUSED_BY_OPENING);
  }

  /**
   * Runs the rules for the new day of a copy, because the rates of its source are those of another day. Does nothing if
   * the form isn't a copy.
   */
  runRulesForCopyDate(): void {
    this.runRulesForMovedDates(this.sourceDates);
  }

  /**
   * Sets the dates and times that nobody has typed to those of the new day, and runs the rules for them and for 'day'.
   * What he has typed stays. Call it only for new records.
   * @param templateDefaults default values that the server's template has today
   */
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

  /**
   * Puts the values and lines of a draft into the form, without a question, and starts the rules that hadn't answered
   * when it was stored. The form then has unsaved changes. Dates and times that nobody had typed stay those of today.
   */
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
    // A rate that was missing in the draft may be there now: computes what follows from it.
    const rates = (this.def.linkedFields ?? [])
      .flatMap(({ dependsOn = [] }) => dependsOn)
      .filter(name => !values[name] && this.values[name]);
    this.computeLinkedValues(rates.map(field => ({ field, value: this.values[field], by: 'load' })));
    this.runRulesForMovedDates(draft.moments ?? {});
    // The user isn't in the fields any more in which he was typing, so their rules run.
    for (const [name, reason] of refused) this.setInvalidReason(name, reason);
    for (const [name, before] of typing) {
      if (this.pendingLookups.has(name)) continue;
      this.valuesBeforeTyping.set(name, before);
      if (!this.invalidReason(name)) this.leaveField(name);
    }
    for (const unanswered of asked)
      if (!this.pendingLookups.has(unanswered.field))
        this.runRulesAfter(
          [{ ...unanswered, value: this.values[unanswered.field] }],
          new Set(),
          this.origins.get(unanswered.field) ?? CAUSED_BY_OPENING,
        );
  }

  /** Puts the lines of a draft on top of a tab's lines. Does nothing if there is no such tab any more. */
  restoreLines(linesField: string, draft: DraftLines<Line>): void {
    const lineList = this.lineLists.get(linesField);
    if (lineList) this.lineLists.set(linesField, lineList.withDraft(draft));
  }

  // ---- invalid values -----------------------------------------------------------------------------

  /**
   * Notes why the present value of a field can't be saved. The reason is shown at the field and stops every save, until
   * the value changes. Without a `reason` the value can be saved.
   */
  setInvalidReason(fieldname: string, reason?: string): void {
    const name = valueName(fieldname);
    if (reason === this.invalidReason(name)) return;
    if (reason) this.invalidValues.set(name, { value: this.values[name], reason });
    else this.invalidValues.delete(name);
    this.updateFieldsOf(name);
  }

  /**
   * Returns why the field's value can't be saved. Undefined if it can, or if the value has changed since the reason was
   * noted.
   */
  invalidReason(fieldname: string): string | undefined {
    const name = valueName(fieldname);
    const refused = this.invalidValues.get(name);
    return refused && isSameFieldValue(refused.value, this.values[name]) ? refused.reason : undefined;
  }

  /**
   * Returns the first shown field whose value stops a save, and why: an invalid value, a code whose record isn't known
   * yet, or linked values that don't fit each other. Undefined if there is none; empty required fields don't count.
   */
  firstInvalidField(): (FieldLocation & { reason: string }) | undefined {
    const reasonFor = ({ name }: (typeof this.allFields)[number]) =>
      this.invalidReason(name) ??
      (this.pendingLookups.has(name) ? UNRESOLVED_CODE : undefined) ??
      this.def.linkedFields?.map(tie => tie.describeMismatch?.(this, name)).find(Boolean);
    const field = this.allFields.find(one => one.shown && reasonFor(one));
    return field && { ...locateField(field), reason: reasonFor(field)! };
  }
}
