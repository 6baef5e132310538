import { currentTime, formatTimeWithSeconds } from '@/core/days';
import { isYes } from '@/core/flags';
import { toJson } from '@/core/json';
import { hasKey, keyOf } from '@/core/keys';
import { zxcommon } from '@/core/zxcommon';
import type { UserDefaults, UserSettings } from '@/framework/appServices';
import { currencyInForm } from '@/framework/records/amountCurrency';
import { isSameValue } from '@/framework/sending/compare';
import { type Conflict, findConflicts, joinGroups, mergeSelections } from '@/framework/sending/merge';
import { formatValue } from './formConfirmation';
import type { FormModel } from './formModel';
import { FormView, isLinePage, valueNames } from './formView';
import { hasChangedLines, LineList } from './lineList';
import {
  computeLinkedFields,
  type Origins,
  originsForNextOpening,
  originsInLine,
  timeOfValue,
} from './origins';
import { type FieldDefinition, initialChoice, isComputedField, type Page, valueName } from './template';
import type { Form, FormBase, LinkedFields, LiveForm, Values } from './types';

export interface FormModelOptions {
  mode: LiveForm['mode'];
  isCopy?: boolean;
  /** In a line form: the line's index in its tab. */
  lineIndex?: number;
  /** The record or line as it was read; undefined for a new one. */
  record?: Values;
  /** The list row from which the form was opened. */
  row?: Values;
  screenParams?: Values;
  /** Name of the screen template. */
  templateName?: string;
  parentForm?: FormModel;
  /** The record that a line belongs to, if that is open without a form. */
  surroundingRecord?: Values;
  pages: Page[];
  /** Values that a new line takes over from the one before. */
  carriedValues?: Values;
  /** Lines can't be changed, although the form's fields can. */
  linesLocked?: boolean;
  /** The server doesn't know the line yet, nor any lines within it. */
  isUnsavedLine?: boolean;
  /** The lines within a line, as its form left them last time. */
  innerLines?: Readonly<Record<string, LineList>>;
}

/** Whether a value holds lines, judging by its name. */
const isLinesField = (name: string) => name.startsWith('m_');
/**
 * Returns a copy of a line with the key 0, so that the server stores it as a new one, and does the same for the lines
 * within it. The line itself stays as it is.
 */
const withoutKeys = (line: Values): Values => ({
  ...Object.fromEntries(
    Object.entries(line).map(([name, value]) => [
      name,
      isLinesField(name) && Array.isArray(value) ? value.map(withoutKeys) : value,
    ]),
  ),
  _key: 0,
});

/**
 * The record of an open form or line form: its values, who has set them, its lines, and what colleagues have changed
 * meanwhile.
 */
export abstract class FormRecord extends FormView implements Form {
  readonly mode: LiveForm['mode'];
  readonly isCopy: boolean;
  readonly templateName: string;
  readonly lineIndex: number;
  record: Values;
  /** The record as it was when the user began to change it. What differs from it are his changes. */
  baseRecord: Values;
  readonly row: Values;
  readonly screenParams: Values;
  readonly parentForm?: FormModel;
  readonly defaults: UserDefaults;
  readonly hasRight: LiveForm['hasRight'];
  readonly parameter: LiveForm['parameter'];
  readonly linesLocked: boolean;
  /** The lines of each tab, by `linesField`. */
  protected readonly lineLists = new Map<string, LineList>();
  protected readonly origins: Origins;
  /** What a new record started with. */
  protected initialValues: Values = {};

  /**
   * Takes over what the form was opened with. Fields, values and lines are only there after `initialize`, which the
   * subclass has to call.
   */
  constructor(
    readonly def: FormBase,
    private readonly options: FormModelOptions,
    userSettings: UserSettings,
  ) {
    super(structuredClone(options.pages), options.mode === 'View');
    this.mode = options.mode;
    this.isCopy = options.isCopy ?? false;
    this.templateName = options.templateName ?? options.parentForm?.templateName ?? '';
    this.lineIndex = options.lineIndex ?? 0;
    this.record = options.record ?? {};
    this.baseRecord = this.record;
    this.row = options.row ?? {};
    this.screenParams = options.screenParams ?? {};
    this.parentForm = options.parentForm;
    this.defaults = userSettings.defaults;
    this.hasRight = userSettings.hasRight;
    this.parameter = userSettings.parameter;
    this.linesLocked = options.linesLocked ?? false;
    this.origins = originsInLine(this.record);
  }

  abstract get hasUnsavedChanges(): boolean;

  /**
   * Creates the fields, values and lines, without asking the server or running rules. Subclasses call it at the end of
   * their constructor, because the definition's functions may read all of the form.
   */
  protected initialize(): void {
    this.def.adaptPages?.(this.template, this);
    this.createLineLists(this.options.innerLines);
    this.setInitialValues(this.options.carriedValues);
    this.refreshFieldStates();
  }

  /** True for a new record, false for a copy. */
  get isNew(): boolean {
    return this.mode === 'New';
  }

  /** Whether this is a copy, or a line of one. */
  private get isWithinCopy(): boolean {
    return this.isCopy || !!this.parentForm?.isWithinCopy;
  }

  /**
   * Creates the lines of each tab: a stored record has its own, a new one the tab's `initialLines`, and a copy its
   * source's, changed by `valuesInCopy` and without their keys, so that they are stored as new (but see
   * `keepsKeysInCopy`).
   */
  private createLineLists(inner?: Readonly<Record<string, LineList>>): void {
    const areUnsaved = this.isNew || this.isCopy || !!this.options.isUnsavedLine;
    const pages = this.template.filter(isLinePage);
    const tags = new Set([
      ...(this.def.tabs ?? []).map(tab => tab.linesField),
      ...pages.flatMap(page => page.tagname ?? []),
    ]);
    for (const linesField of tags) {
      const tab = this.linesTab(linesField);
      const fields = pages.find(page => page.tagname === linesField)?.alanlar ?? [];
      let lines: Values[] = Array.isArray(this.record[linesField]) ? this.record[linesField] : [];
      if (this.isNew && !lines.length) lines = tab?.initialLines?.(this) ?? [];
      const given = new Map<Values, string[]>();
      if (this.isCopy)
        lines = lines.map((line, i) => {
          const own = tab?.valuesInCopy?.(line, i, this) ?? {};
          const all = Object.entries({ ...(tab?.keepsKeysInCopy ? line : withoutKeys(line)), ...own });
          const copied = Object.fromEntries(all.filter(([, value]) => value !== undefined));
          given.set(copied, Object.keys(own));
          return copied;
        });
      // Names of the values that a line sends: of a stored line those that its page shows, of a copied one all that the
      // template has and what the copy has set.
      const namesToSend = (line: Values) => [
        ...fields.filter(field => areUnsaved || isYes(field.show)).flatMap(valueNames),
        ...(given.get(line) ?? []),
        ...(areUnsaved
          ? Object.keys(line).filter(name => isLinesField(name) && Array.isArray(line[name]))
          : []),
      ];
      const sendsEveryField =
        (tab?.linesToSend === 'allWithEveryField' && !this.isCopy) ||
        this.isNew ||
        (areUnsaved && !this.isWithinCopy);
      const own = new LineList(lines, areUnsaved, sendsEveryField ? undefined : namesToSend, tab);
      this.lineLists.set(linesField, inner?.[linesField]?.clone() ?? own);
    }
  }

  /**
   * Sets each field's first value, without running rules: in a new record the definition's initial values, else the
   * template's defaults; in a stored one what was read. A copy has its source's values, but its date and what
   * `resetInCopy` names begin as in a new record.
   */
  private setInitialValues(carriedValues?: Values): void {
    this.createFields();
    const resetNames = (this.isCopy && this.def.resetInCopy) || [];
    const startsAsNew = (name: string) => this.isNew || resetNames.includes(name);
    for (const { template } of this.allFields)
      for (const name of valueNames(template))
        if (!(name in this.values))
          this.values[name] = startsAsNew(name) ? this.initialValueOf(template) : this.record[name];
    if (this.isNew) {
      this.initialValues = { ...carriedValues, ...this.def.initialValues?.(this) };
      for (const [name, value] of Object.entries(this.initialValues)) {
        if (value === undefined) continue;
        this.values[name] = value;
        this.namesToSend.add(name);
      }
    } else if (this.isCopy) {
      for (const name of resetNames)
        this.values[name] = this.def.initialValues?.(this)[name] ?? this.values[name];
      this.setCopyDates();
    }
  }

  /** Date and time of the record that was copied. */
  protected readonly sourceDates: Values = {};

  /**
   * Sets those dates of a copy that a new record gets by itself, such as its own, and with them the time. Other dates,
   * such as when it is due, stay as in the source. Runs no rules and tells the user nothing.
   */
  private setCopyDates(): void {
    const { bookingDay, fiscalPeriod } = this.defaults;
    const { saat = formatTimeWithSeconds(currentTime()), ...first } = this.def.initialValues?.(this) ?? {};
    const isPeriodLimit = (value: unknown) =>
      value === fiscalPeriod.baslangictarihi || value === fiscalPeriod.bitistarihi;
    const own = Object.entries(first).filter(
      ([name, value]) => value === bookingDay || (name === 'tarih' && isPeriodLimit(value)),
    );
    if (own.length && this.values.saat) own.push(['saat', saat]);
    for (const [name, value] of own) {
      this.sourceDates[name] = this.values[name];
      this.values[name] = value;
      this.namesToSend.add(name);
    }
  }

  timeOf = (name: string): number => timeOfValue(this.origins, name);

  /** What is stored with a line, so that its form knows next time which of the linked values the user had set. */
  get originsForNextOpening(): Values {
    return originsForNextOpening(this.origins, this.def.linkedFields);
  }

  /** Whether the user has set the value since the form was opened, and no rule has replaced it. */
  private isSetByUser = (name: string): boolean =>
    this.timeOf(name) > 0 && this.origins.get(name)!.by === 'user';

  /** Names of all values that the user has set, even if he has set them back. */
  get namesSetByUser(): string[] {
    return [...this.origins.keys()].filter(this.isSetByUser);
  }

  /**
   * Returns the value that a field of a new record begins with, without setting it: for a lookup from the screen
   * parameters, else the template's default, else the first choice of a combo (the user's own branch or warehouse).
   * Undefined if there is none.
   */
  private initialValueOf(field: FieldDefinition): unknown {
    const name = valueName(field.fieldname);
    if (field.widgettype === 'lookup' || field.widgettype === 'mlookup') {
      const given = this.screenParams[name] ?? this.screenParams[field.targetresultkey ?? ''];
      if (given !== undefined) return field.widgettype === 'mlookup' ? [given].flat() : given;
    }
    if (field.default !== undefined && field.default !== null && field.default !== '') return field.default;
    return field.widgettype === 'combo' ? initialChoice(field) : undefined;
  }

  /** Applies the definition's `fieldStates` to the present values. */
  refreshFieldStates(): void {
    this.applyStates(this.def.fieldStates?.(this) ?? {});
  }

  /** Names of the fields that hold lines, one for each tab. */
  get linesFields(): string[] {
    return [...this.lineLists.keys()];
  }

  /** Returns the lines of a tab, with what was changed in them. */
  lineList = (linesField: string): LineList => this.lineLists.get(linesField)!;

  lines = (linesField: string): any[] => this.lineLists.get(linesField)?.values ?? [];

  lastSetByUser(...names: string[]): string | undefined {
    const own = names.filter(this.isSetByUser);
    return own.sort((a, b) => this.timeOf(b) - this.timeOf(a))[0];
  }

  /** Locks the form: the record can't be changed from now on. */
  makeReadOnly(): void {
    this.isReadOnly.set(true);
    this.refreshFieldStates();
  }

  /** Key of the record on the server; undefined for a new record or a copy. */
  get storedKey(): unknown {
    return this.isCopy || this.isNew || !hasKey(this.record._key) ? undefined : keyOf(this.record._key);
  }

  // ---- colleagues' changes ------------------------------------------------------------------------

  /**
   * Does the same as `changedFieldGroups`, but also names the tabs whose lines have changed, by their `linesField`, and
   * values that begin with $.
   */
  private get changedGroups(): string[][] {
    const { linkedFields = [], mergeTogether = [] } = this.def;
    const isChanged = (name: string) =>
      name in this.values && !isSameValue(this.values[name], this.baseRecord[name]);
    // A value that follows from lines, such as their total, isn't grouped with the lines themselves.
    const causeOf = (from: string) => (this.lineLists.has(from) ? `after ${from}` : from);
    const own = [...this.origins].flatMap(([name, { from }]) =>
      from && isChanged(name) ? [[name, causeOf(from)]] : [],
    );
    const lines = [...this.lineLists].flatMap(([linesField, one]) =>
      hasChangedLines(one) ? [[linesField]] : [],
    );
    // Values that nobody can type don't make one group of those from which they are computed.
    const tied = linkedFields.filter(tie => !this.hasOnlyComputedFields(tie));
    const known = [
      ...tied.map(({ fields, dependsOn = [] }) => [...fields, ...dependsOn]),
      ...mergeTogether.map(names => names.split(' ')),
    ];
    const changed = new Set([...own, ...lines].flat());
    return joinGroups([...own, ...lines, ...known]).filter(group => group.some(name => changed.has(name)));
  }

  /** Whether a save would store anything that the user has changed, or that has followed from that. */
  get hasChangesToSave(): boolean {
    return this.changedGroups.length > 0;
  }

  /**
   * Returns the names of the values, without lines, that the user has changed, with what has followed from that, in
   * groups that are merged together: [['tutar', 'dovizkuru'], ['aciklama']]. A group also names its unchanged values.
   * Leaves out names that begin with $. [] if nothing has changed.
   */
  get changedFieldGroups(): string[][] {
    // Values without a field, such as an amount in the main currency, are stored with the others.
    const isStored = (name: string) =>
      (name in this.values || name in this.record) && !this.lineLists.has(name) && !name.startsWith('$');
    const groups = this.changedGroups.map(group => group.filter(isStored));
    return groups.filter(group => group.length);
  }

  /**
   * Returns what both the user and a colleague have changed since the record was read, in fields and lines; [] if there
   * is nothing. Computed values and ticked choices aren't among them, as they are merged without a question. Asks
   * nobody and changes nothing. `stored`: the record as the server has it now.
   */
  findConflicts(stored: Values): Conflict[] {
    const own = this.conflictingGroups(stored);
    const apart = [...this.lineLists].filter(
      ([linesField]) => !own.some(names => names.includes(linesField)),
    );
    return [
      ...own.map(names => ({ path: '', names, mine: this.values, theirs: stored })),
      ...apart.flatMap(([linesField, lines]) =>
        lines.findConflicts(stored[linesField] ?? [], linesField, this.linePage(linesField)),
      ),
    ];
  }

  /** Whether several choices can be ticked in the field, such as the people of an appointment. */
  private isMultiSelect = (name: string): boolean => this.widgetTypeOf(name) === 'mcombo';

  /** Whether nobody can type into the field. */
  private isComputedField = (name: string): boolean => isComputedField(this.findField(name)?.template);
  /** Whether nobody can type any of these linked values, such as a total. */
  private hasOnlyComputedFields = ({ fields }: LinkedFields): boolean => fields.every(this.isComputedField);

  /**
   * Returns what the user and a colleague have both changed, to different values, in groups like those of
   * `changedFieldGroups`. Lines, computed values and ticked choices never make a conflict. `stored`: the record as the
   * server has it now.
   */
  private conflictingGroups(stored: Values): string[][] {
    const isNeverAsked = (name: string) =>
      !(name in this.values) || this.isMultiSelect(name) || this.isComputedField(name);
    return findConflicts(
      { base: this.baseRecord, mine: this.values, groups: this.changedGroups, isNeverAsked },
      stored,
    );
  }

  /**
   * Puts what colleagues have changed in `stored` into the form and keeps the user's changes on top, without a question
   * and without saving. Returns whether anything in the form has changed.
   * @param theirs conflicting values for which the colleague's change counts, as "/tutar" or "m_kalemler/17/miktar";
   * for all others the user's does
   */
  rebaseOnto(stored: Values, theirs: ReadonlySet<string> = new Set()): boolean {
    const before = toJson([this.values, this.linesFields.map(this.lines)]);
    const mine = new Set(this.changedFieldGroups.flat());
    const clashing = this.conflictingGroups(stored);
    const taken: string[] = [];
    for (const name of Object.keys(this.values)) {
      const isBoth =
        this.isMultiSelect(name) && mine.has(name) && !isSameValue(stored[name], this.baseRecord[name]);
      if (isBoth && name in stored)
        this.values[name] = mergeSelections(this.baseRecord[name], this.values[name], stored[name]);
      const isTheirs =
        theirs.has(`/${name}`) || (!mine.has(name) && !isSameValue(stored[name], this.baseRecord[name]));
      if (!isTheirs || !(name in stored)) continue;
      this.values[name] = stored[name];
      this.origins.delete(name);
      taken.push(name);
    }
    const linkedFields = this.def.linkedFields?.filter(this.hasOnlyComputedFields);
    computeLinkedFields(this, taken, { linkedFields, origins: this.origins, isOpening: true });
    for (const [linesField, lines] of this.lineLists) {
      if (clashing.some(names => names.includes(linesField)))
        lines.resolveAsWhole(stored[linesField] ?? [], theirs.has(`/${linesField}`));
      else lines.rebaseOnto(stored[linesField] ?? [], linesField, theirs);
    }
    this.record = stored;
    this.baseRecord = stored;
    this.refreshFieldStates();
    return toJson([this.values, this.linesFields.map(this.lines)]) !== before;
  }

  /**
   * Takes over the lines as they are stored now and keeps the user's changes on top. Leaves out tabs with conflicts:
   * the user is asked about them when he saves.
   */
  protected takeOverLines(stored: Values): void {
    for (const [linesField, lines] of this.lineLists)
      if (!lines.findConflicts(stored[linesField] ?? [], linesField, this.linePage(linesField)).length)
        lines.rebaseOnto(stored[linesField] ?? []);
  }

  /**
   * Returns the values by which the user recognises the record, as texts in the order of the form: what he has typed,
   * and the first of `leadingFields`. Amounts have their currency: "3 000 €". [] if nothing was entered.
   * @param record takes the values from this stored record instead, and adds its number
   */
  descriptionTexts(record?: Values): string[] {
    // Without `leadingFields`, the first required text counts, which is the code: "Kaydedildi: Hayır" would read as
    // "not saved".
    const code = record && this.shownFields.find(field => field.mandatory && field.widgettype === 'text');
    const lead = this.def.leadingFields?.[0] ?? (code && valueName(code.fieldname));
    // A check box would only add "Evet".
    const isIncluded = (name: string) =>
      (this.isUserInput(name) && this.widgetTypeOf(name) !== 'check') ||
      name === lead ||
      (record && this.widgetTypeOf(name) === 'keyedit');
    const v = record ?? this.values;
    const texts = this.shownFields
      .filter(field => isIncluded(valueName(field.fieldname)))
      .map(field => ({
        text: formatValue(field, v[valueName(field.fieldname)]),
        currency: this.currencyBeside(field.fieldname, v),
      }));
    // Leaves out the currency's own field where an amount such as "3 000 €" has it.
    const isCurrencyOfAmount = (text: string) =>
      texts.some(one => one.text && one.currency === zxcommon.getDovizSymbol(text));
    return texts
      .filter(({ text }) => text && !isCurrencyOfAmount(text))
      .map(({ text, currency }) => `${text} ${currency}`.trim());
  }

  /** `record`: the one with the amount, if not this form's. */
  currencyBeside(fieldName: string, record: Values = this.values): string {
    return currencyInForm(fieldName, record, this.parentForm?.values ?? this.options.surroundingRecord);
  }

  /** Whether the user has set the value, or it follows from something that he has done. */
  protected isCausedByUser = (name: string): boolean => !!this.origins.get(name)?.from;

  /** Whether the user has typed into this very field. */
  private isUserInput = (name: string): boolean =>
    this.timeOf(name) > 0 && this.origins.get(name)!.from === name;

  /**
   * Returns the names of the number fields that the user has typed, then of those whose values follow from what he has
   * done. Quantities and rates are among them. [] if there are none.
   */
  get amountFields(): string[] {
    const all = [...this.origins.keys()].filter(
      name => this.widgetTypeOf(name) === 'numeric' && this.isCausedByUser(name),
    );
    return [...all.filter(this.isUserInput), ...all.filter(name => !this.isUserInput(name))];
  }
}
