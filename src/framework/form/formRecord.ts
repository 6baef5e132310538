import { currentTime, formatTimeWithSeconds } from '@/core/days';
import { isYes } from '@/core/flags';
import { toJson } from '@/core/json';
import { hasKey, keyOf } from '@/core/keys';
import { zxcommon } from '@/core/zxcommon';
import type { UserDefaults, UserSettings } from '@/framework/appServices';
import { currencySymbolOf } from '@/framework/records/amountCurrency';
import { isSameValue } from '@/framework/sending/compare';
import { type Conflict, findConflicts, joinGroups, mergeSelections } from '@/framework/sending/merge';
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
import { formatValue } from './said';
import { type FieldDefinition, initialChoice, isComputedField, type Page, valueName } from './template';
import type { Form, FormBase, LinkedFields, LiveForm, Values } from './types';

export interface FormModelOptions {
  mode: LiveForm['mode'];
  isCopy?: boolean;
  lineIndex?: number;
  /** The record or line as it was read; empty for a new one. */
  record?: Values;
  row?: Values;
  screenParams?: Values;
  templateName?: string;
  parentForm?: FormModel;
  pages: Page[];
  /** Values that a new line takes over from the one before. */
  carriedValues?: Values;
  linesLocked?: boolean;
  /** A line that the server has never seen, and so none of its own lines either. */
  isUnsavedLine?: boolean;
  /** A line's own lines as its form left them last. */
  innerLines?: Readonly<Record<string, LineList>>;
}

const isLinesField = (name: string) => name.startsWith('m_');
/** A line of a copied record, with its own lines: the server has never seen them. */
const withoutKeys = (line: Values): Values => ({
  ...Object.fromEntries(
    Object.entries(line).map(([name, value]) => [
      name,
      isLinesField(name) && Array.isArray(value) ? value.map(withoutKeys) : value,
    ]),
  ),
  _key: 0,
});

/** The record of an opened form or line form: its values, who gave them, its lines, and what others have made of it since. */
export abstract class FormRecord extends FormView implements Form {
  readonly mode: LiveForm['mode'];
  readonly isCopy: boolean;
  readonly templateName: string;
  readonly lineIndex: number;
  record: Values;
  /** The record as it was when the user made his changes: what differs from it is his doing. */
  baseRecord: Values;
  readonly row: Values;
  readonly screenParams: Values;
  readonly parentForm?: FormModel;
  readonly defaults: UserDefaults;
  readonly hasRight: LiveForm['hasRight'];
  readonly parameter: LiveForm['parameter'];
  /** The lines may only be looked at, although the form can be changed. */
  readonly linesLocked: boolean;
  protected readonly lineLists = new Map<string, LineList>();
  /** Who gave which value. */
  protected readonly origins: Origins;
  /** What a new record began with. */
  protected initialValues: Values = {};

  constructor(
    readonly def: FormBase,
    private readonly options: FormModelOptions,
    session: UserSettings,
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
    this.defaults = session.defaults;
    this.hasRight = session.hasRight;
    this.parameter = session.parameter;
    this.linesLocked = options.linesLocked ?? false;
    this.origins = originsInLine(this.record);
  }

  abstract get hasUnsavedChanges(): boolean;

  /** To be called at the end of the constructor, as the form's definition may look at all of the form. */
  protected initialize(): void {
    this.def.adaptPages?.(this.template, this);
    this.createLineLists(this.options.innerLines);
    this.setInitialValues(this.options.carriedValues);
    this.refreshFieldStates();
  }

  get isNew(): boolean {
    return this.mode === 'New';
  }

  private get isWithinCopy(): boolean {
    return this.isCopy || !!this.parentForm?.isWithinCopy;
  }

  private createLineLists(inner?: Readonly<Record<string, LineList>>): void {
    const fresh = this.isNew || this.isCopy || !!this.options.isUnsavedLine;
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
      // Which values a line sends: a stored one those that its form shows; a copied one all that the template knows,
      // and what the copy has set.
      const names = (line: Values) => [
        ...fields.filter(field => fresh || isYes(field.show)).flatMap(valueNames),
        ...(given.get(line) ?? []),
        ...(fresh ? Object.keys(line).filter(name => isLinesField(name) && Array.isArray(line[name])) : []),
      ];
      const whole =
        (tab?.linesToSend === 'allWithEveryField' && !this.isCopy) ||
        this.isNew ||
        (fresh && !this.isWithinCopy);
      const own = new LineList(lines, fresh, whole ? undefined : names, tab);
      this.lineLists.set(linesField, inner?.[linesField]?.clone() ?? own);
    }
  }

  private setInitialValues(carried?: Values): void {
    this.createFields();
    const anew = (this.isCopy && this.def.resetInCopy) || [];
    const isFirst = (name: string) => this.isNew || anew.includes(name);
    for (const { template } of this.allFields)
      for (const name of valueNames(template))
        if (!(name in this.values))
          this.values[name] = isFirst(name) ? this.initialValueOf(template) : this.record[name];
    if (this.isNew) {
      this.initialValues = { ...carried, ...this.def.initialValues?.(this) };
      for (const [name, value] of Object.entries(this.initialValues)) {
        if (value === undefined) continue;
        this.values[name] = value;
        this.namesToSend.add(name);
      }
    } else if (this.isCopy) {
      for (const name of anew) this.values[name] = this.def.initialValues?.(this)[name] ?? this.values[name];
      this.setCopyDates();
    }
  }

  /** Day and hour of the record that this one is a copy of. */
  protected readonly sourceDates: Values = {};

  /** What is booked on the day of its making, or on the first or last one of its books, is so as a copy, too. */
  private setCopyDates(): void {
    const { bookingDay, fiscalPeriod } = this.defaults;
    const { saat = formatTimeWithSeconds(currentTime()), ...first } = this.def.initialValues?.(this) ?? {};
    const isFixed = (value: unknown) =>
      value === fiscalPeriod.baslangictarihi || value === fiscalPeriod.bitistarihi;
    const own = Object.entries(first).filter(
      ([name, value]) => value === bookingDay || (name === 'tarih' && isFixed(value)),
    );
    if (own.length && this.values.saat) own.push(['saat', saat]);
    for (const [name, value] of own) {
      this.sourceDates[name] = this.values[name];
      this.values[name] = value;
      this.namesToSend.add(name);
    }
  }

  /** When a value was given. */
  timeOf = (name: string): number => timeOfValue(this.origins, name);

  /** What a line remembers of its values that follow from one another. */
  get originsForNextOpening(): Values {
    return originsForNextOpening(this.origins, this.def.linkedFields);
  }

  /** The user has set it since the form was opened. */
  private isSetByUser = (name: string): boolean =>
    this.timeOf(name) > 0 && this.origins.get(name)!.by === 'user';

  /** All that the user has set, even if he has set it back. */
  get namesSetByUser(): string[] {
    return [...this.origins.keys()].filter(this.isSetByUser);
  }

  private initialValueOf(field: FieldDefinition): unknown {
    const name = valueName(field.fieldname);
    if (field.widgettype === 'lookup' || field.widgettype === 'mlookup') {
      const given = this.screenParams[name] ?? this.screenParams[field.targetresultkey ?? ''];
      if (given !== undefined) return field.widgettype === 'mlookup' ? [given].flat() : given;
    }
    if (field.default !== undefined && field.default !== null && field.default !== '') return field.default;
    return field.widgettype === 'combo' ? initialChoice(field) : undefined;
  }

  /** Applies the form's `look` to the present values. */
  refreshFieldStates(): void {
    this.applyStates(this.def.fieldStates?.(this) ?? {});
  }

  /** Every tab that has lines, declared or only described by the template. */
  get linesFields(): string[] {
    return [...this.lineLists.keys()];
  }

  lineList = (linesField: string): LineList => this.lineLists.get(linesField)!;

  lines = (linesField: string): Values[] => this.lineLists.get(linesField)?.values ?? [];

  lastSetByUser(...asked: string[]): string | undefined {
    const own = asked.filter(this.isSetByUser);
    return own.sort((a, b) => this.timeOf(b) - this.timeOf(a))[0];
  }

  makeReadOnly(): void {
    this.isReadOnly.set(true);
    this.refreshFieldStates();
  }

  get storedKey(): unknown {
    return this.isCopy || this.isNew || !hasKey(this.record._key) ? undefined : keyOf(this.record._key);
  }

  // ---- what others change meanwhile ---------------------------------------------------------------

  /**
   * Groups of names that count as one change: what the user has changed, what has followed from that, and whatever
   * only makes sense together with it. Lines are named by their tab's tag.
   */
  private get changedGroups(): string[][] {
    const { linkedFields = [], mergeTogether = [] } = this.def;
    const isChanged = (name: string) =>
      name in this.values && !isSameValue(this.values[name], this.baseRecord[name]);
    // A value that follows from lines, such as their total, doesn't tie the lines to it.
    const groupOf = (from: string) => (this.lineLists.has(from) ? `after ${from}` : from);
    const own = [...this.origins].flatMap(([name, { from }]) =>
      from && isChanged(name) ? [[name, groupOf(from)]] : [],
    );
    const lines = [...this.lineLists].flatMap(([linesField, one]) =>
      hasChangedLines(one) ? [[linesField]] : [],
    );
    // What is only computed from other values doesn't tie them to one another.
    const tied = linkedFields.filter(tie => !this.hasOnlyComputedFields(tie));
    const known = [
      ...tied.map(({ fields, dependsOn = [] }) => [...fields, ...dependsOn]),
      ...mergeTogether.map(names => names.split(' ')),
    ];
    const changed = new Set([...own, ...lines].flat());
    return joinGroups([...own, ...lines, ...known]).filter(group => group.some(name => changed.has(name)));
  }

  /** Whether saving it would store anything of the user's. */
  get hasChangesToSave(): boolean {
    return this.changedGroups.length > 0;
  }

  /** The same groups with only those names that the server knows, and without lines. */
  get changedFieldGroups(): string[][] {
    // What no field shows, such as an amount in the main currency, is stored with the others all the same.
    const isStored = (name: string) =>
      (name in this.values || name in this.record) && !this.lineLists.has(name) && !name.startsWith('$');
    const groups = this.changedGroups.map(group => group.filter(isStored));
    return groups.filter(group => group.length);
  }

  /** What both the user and a colleague have changed since the record was read. */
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

  /** Such as the people of an appointment. */
  private isMultiSelect = (name: string): boolean => this.widgetTypeOf(name) === 'mcombo';

  private isComputedField = (name: string): boolean => isComputedField(this.findField(name)?.template);
  /** Such as a total that nobody can type. */
  private hasOnlyComputedFields = ({ fields }: LinkedFields): boolean => fields.every(this.isComputedField);

  private conflictingGroups(stored: Values): string[][] {
    const isNeverAsked = (name: string) =>
      !(name in this.values) || this.isMultiSelect(name) || this.isComputedField(name);
    return findConflicts(
      { base: this.baseRecord, mine: this.values, groups: this.changedGroups, isNeverAsked },
      stored,
    );
  }

  /**
   * Puts the user's changes on top of the record as colleagues have left it. `theirs`: what shall be as they have set
   * it. True if that has changed anything in the form.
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

  /** Takes over lines as they are stored now. Where somebody else has changed the same as the user, the save asks first. */
  protected takeOverLines(stored: Values): void {
    for (const [linesField, lines] of this.lineLists)
      if (!lines.findConflicts(stored[linesField] ?? [], linesField, this.linePage(linesField)).length)
        lines.rebaseOnto(stored[linesField] ?? []);
  }

  /**
   * What the user has typed, and what people look the record up for, in words and in the order of the form; of a stored
   * record its number, too.
   */
  descriptionTexts(record?: Values): string[] {
    // A card without a lead goes by its code: "Kaydedildi: Hayır" would read as not saved.
    const code = record && this.shownFields.find(field => field.mandatory && field.widgettype === 'text');
    const lead = this.def.leadingFields?.[0] ?? (code && valueName(code.fieldname));
    // "Evet" alone says nothing.
    const isTold = (name: string) =>
      (this.isUserInput(name) && this.widgetTypeOf(name) !== 'check') ||
      name === lead ||
      (record && this.widgetTypeOf(name) === 'keyedit');
    const v = record ?? this.values;
    const told = this.shownFields
      .filter(field => isTold(valueName(field.fieldname)))
      .map(field => ({
        text: formatValue(field, v[valueName(field.fieldname)]),
        currency: currencySymbolOf(field.fieldname, v),
      }));
    // "3 000 €" has named its currency.
    const isNamed = (text: string) =>
      told.some(one => one.text && one.currency === zxcommon.getDovizSymbol(text));
    return told
      .filter(({ text }) => text && !isNamed(text))
      .map(({ text, currency }) => `${text} ${currency}`.trim());
  }

  /** Whether the user has set the value, or it follows from something that he has done. */
  protected isCausedByUser = (name: string): boolean => !!this.origins.get(name)?.from;

  /** Whether the user has set it himself. */
  private isUserInput = (name: string): boolean =>
    this.timeOf(name) > 0 && this.origins.get(name)!.from === name;

  /** Amounts that the user has typed, and then those that follow from what he has done: by them a record is known. */
  get amountFields(): string[] {
    const all = [...this.origins.keys()].filter(
      name => this.widgetTypeOf(name) === 'numeric' && this.isCausedByUser(name),
    );
    return [...all.filter(this.isUserInput), ...all.filter(name => !this.isUserInput(name))];
  }
}
