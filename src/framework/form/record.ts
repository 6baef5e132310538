import { currentTime, formatTimeWithSeconds } from '@/core/days';
import { isYes } from '@/core/flags';
import { toJson } from '@/core/json';
import { hasKey, keyOf } from '@/core/keys';
import { zxcommon } from '@/core/zxcommon';
import { isSameValue } from '@/framework/sending/compare';
import { type Clash, clashesOf, joined, united } from '@/framework/sending/merge';
import type { UserDefaults, UserSettings } from '../io';
import { currencyBeside } from '../records/currencies';
import { isTouched, Lines } from './lineList';
import type { FormModel } from './model';
import { follow, type Origins, remembered, rememberedIn, timeIn } from './origins';
import { formatValue } from './said';
import { isLinePage, ShownForm, valueNames } from './shown';
import { type FieldDefinition, firstChoice, isComputed, type Page, valueName } from './template';
import type { Form, FormBase, LinkedFields, LiveForm, Values } from './types';

export interface Start {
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

/** The record of an opened form or line form: its values, who gave them, its lines, and what others have made of it since. */
export abstract class RecordForm extends ShownForm implements Form {
  readonly mode: LiveForm['mode'];
  readonly isCopy: boolean;
  readonly templateName: string;
  readonly lineIndex: number;
  record: Values;
  /** The record as it was when the user made his changes: what differs from it is his doing. */
  base: Values;
  readonly row: Values;
  readonly screenParams: Values;
  readonly parentForm?: FormModel;
  readonly defaults: UserDefaults;
  readonly hasRight: LiveForm['hasRight'];
  readonly parameter: LiveForm['parameter'];
  /** The lines may only be looked at, although the form can be changed. */
  readonly linesLocked: boolean;
  protected readonly tabs = new Map<string, Lines>();
  /** Who gave which value. */
  protected readonly origins: Origins;
  /** What a new record began with. */
  protected firsts: Values = {};

  constructor(
    readonly def: FormBase,
    private readonly start: Start,
    session: UserSettings,
  ) {
    super(structuredClone(start.pages), start.mode === 'View');
    this.mode = start.mode;
    this.isCopy = start.copy ?? false;
    this.templateName = start.screen ?? start.up?.templateName ?? '';
    this.lineIndex = start.index ?? 0;
    this.record = start.record ?? {};
    this.base = this.record;
    this.row = start.row ?? {};
    this.screenParams = start.opener ?? {};
    this.parentForm = start.up;
    this.defaults = session.defaults;
    this.hasRight = session.hasRight;
    this.parameter = session.parameter;
    this.linesLocked = start.linesLocked ?? false;
    this.origins = rememberedIn(this.record);
  }

  abstract get hasUnsavedChanges(): boolean;

  /** To be called at the end of the constructor, as the form's definition may look at all of the form. */
  protected begins(): void {
    this.def.adaptPages?.(this.template, this);
    this.readLines(this.start.inner);
    this.readValues(this.start.first);
    this.refresh();
  }

  get isNew(): boolean {
    return this.mode === 'New';
  }

  private get isCopied(): boolean {
    return this.isCopy || !!this.parentForm?.isCopied;
  }

  private readLines(inner?: Readonly<Record<string, Lines>>): void {
    const fresh = this.isNew || this.isCopy || !!this.start.fresh;
    const pages = this.template.filter(isLinePage);
    const tags = new Set([
      ...(this.def.tabs ?? []).map(tab => tab.linesField),
      ...pages.flatMap(page => page.tagname ?? []),
    ]);
    for (const tag of tags) {
      const tab = this.tab(tag);
      const fields = pages.find(page => page.tagname === tag)?.alanlar ?? [];
      let lines: Values[] = Array.isArray(this.record[tag]) ? this.record[tag] : [];
      if (this.isNew && !lines.length) lines = tab?.initialLines?.(this) ?? [];
      const given = new Map<Values, string[]>();
      if (this.isCopy)
        lines = lines.map((line, i) => {
          const own = tab?.copyLine?.(line, i, this) ?? {};
          const all = Object.entries({ ...(tab?.keepsKeysInCopy ? line : asNew(line)), ...own });
          const copied = Object.fromEntries(all.filter(([, value]) => value !== undefined));
          given.set(copied, Object.keys(own));
          return copied;
        });
      // Which values a line sends: a stored one those that its form shows; a copied one all that the template knows,
      // and what the copy has set.
      const names = (line: Values) => [
        ...fields.filter(field => fresh || isYes(field.show)).flatMap(valueNames),
        ...(given.get(line) ?? []),
        ...(fresh ? Object.keys(line).filter(name => isLineTag(name) && Array.isArray(line[name])) : []),
      ];
      const whole = (tab?.linesToSend === 'whole' && !this.isCopy) || this.isNew || (fresh && !this.isCopied);
      const own = new Lines(lines, fresh, whole ? undefined : names, tab);
      this.tabs.set(tag, inner?.[tag]?.clone() ?? own);
    }
  }

  private readValues(carried?: Values): void {
    this.readFields();
    const anew = (this.isCopy && this.def.resetInCopy) || [];
    const isFirst = (name: string) => this.isNew || anew.includes(name);
    for (const { template } of this.fields)
      for (const name of valueNames(template))
        if (!(name in this.values))
          this.values[name] = isFirst(name) ? this.firstValue(template) : this.record[name];
    if (this.isNew) {
      this.firsts = { ...carried, ...this.def.initialValues?.(this) };
      for (const [name, value] of Object.entries(this.firsts)) {
        if (value === undefined) continue;
        this.values[name] = value;
        this.going.add(name);
      }
    } else if (this.isCopy) {
      for (const name of anew) this.values[name] = this.def.initialValues?.(this)[name] ?? this.values[name];
      this.dateNow();
    }
  }

  /** Day and hour of the record that this one is a copy of. */
  protected readonly sourceMoments: Values = {};

  /** What is booked on the day of its making, or on the first or last one of its books, is so as a copy, too. */
  private dateNow(): void {
    const { bookingDay, fiscalPeriod } = this.defaults;
    const { saat = formatTimeWithSeconds(currentTime()), ...first } = this.def.initialValues?.(this) ?? {};
    const isFixed = (value: unknown) =>
      value === fiscalPeriod.baslangictarihi || value === fiscalPeriod.bitistarihi;
    const own = Object.entries(first).filter(
      ([name, value]) => value === bookingDay || (name === 'tarih' && isFixed(value)),
    );
    if (own.length && this.values.saat) own.push(['saat', saat]);
    for (const [name, value] of own) {
      this.sourceMoments[name] = this.values[name];
      this.values[name] = value;
      this.going.add(name);
    }
  }

  /** When a value was given. */
  timeOf = (name: string): number => timeIn(this.origins, name);

  /** What a line remembers of its values that follow from one another. */
  get remembered(): Values {
    return remembered(this.origins, this.def.linkedFields);
  }

  /** The user has set it since the form was opened. */
  private isTyped = (name: string): boolean => this.timeOf(name) > 0 && this.origins.get(name)!.by === 'user';

  /** All that the user has set, even if he has set it back. */
  get typedNames(): string[] {
    return [...this.origins.keys()].filter(this.isTyped);
  }

  private firstValue(field: FieldDefinition): unknown {
    const name = valueName(field.fieldname);
    if (field.widgettype === 'lookup' || field.widgettype === 'mlookup') {
      const given = this.screenParams[name] ?? this.screenParams[field.targetresultkey ?? ''];
      if (given !== undefined) return field.widgettype === 'mlookup' ? [given].flat() : given;
    }
    if (field.default !== undefined && field.default !== null && field.default !== '') return field.default;
    return field.widgettype === 'combo' ? firstChoice(field) : undefined;
  }

  /** Applies the form's `look` to the present values. */
  refresh(): void {
    this.redraw(this.def.fieldStates?.(this) ?? {});
  }

  /** Every tab that has lines, declared or only described by the template. */
  get tags(): string[] {
    return [...this.tabs.keys()];
  }

  tabLines = (tag: string): Lines => this.tabs.get(tag)!;

  lines = (tag: string): Values[] => this.tabs.get(tag)?.values ?? [];

  lastSetByUser(...asked: string[]): string | undefined {
    const own = asked.filter(this.isTyped);
    return own.sort((a, b) => this.timeOf(b) - this.timeOf(a))[0];
  }

  lookOnly(): void {
    this.viewOnly.set(true);
    this.refresh();
  }

  get key(): unknown {
    return this.isCopy || this.isNew || !hasKey(this.record._key) ? undefined : keyOf(this.record._key);
  }

  // ---- what others change meanwhile ---------------------------------------------------------------

  /**
   * Groups of names that count as one change: what the user has changed, what has followed from that, and whatever
   * only makes sense together with it. Lines are named by their tab's tag.
   */
  private get changes(): string[][] {
    const { linkedFields = [], mergeTogether = [] } = this.def;
    const isChanged = (name: string) =>
      name in this.values && !isSameValue(this.values[name], this.base[name]);
    // A value that follows from lines, such as their total, doesn't tie the lines to it.
    const groupOf = (from: string) => (this.tabs.has(from) ? `after ${from}` : from);
    const own = [...this.origins].flatMap(([name, { from }]) =>
      from && isChanged(name) ? [[name, groupOf(from)]] : [],
    );
    const lines = [...this.tabs].flatMap(([tag, one]) => (isTouched(one) ? [[tag]] : []));
    // What is only computed from other values doesn't tie them to one another.
    const tied = linkedFields.filter(tie => !this.onlyComputes(tie));
    const known = [
      ...tied.map(({ fields, dependsOn = [] }) => [...fields, ...dependsOn]),
      ...mergeTogether.map(names => names.split(' ')),
    ];
    const changed = new Set([...own, ...lines].flat());
    return joined([...own, ...lines, ...known]).filter(group => group.some(name => changed.has(name)));
  }

  /** Whether saving it would store anything of the user's. */
  get isChanged(): boolean {
    return this.changes.length > 0;
  }

  /** The same groups with only those names that the server knows, and without lines. */
  get groups(): string[][] {
    // What no field shows, such as an amount in the main currency, is stored with the others all the same.
    const isStored = (name: string) =>
      (name in this.values || name in this.record) && !this.tabs.has(name) && !name.startsWith('$');
    const groups = this.changes.map(group => group.filter(isStored));
    return groups.filter(group => group.length);
  }

  /** What both the user and a colleague have changed since the record was read. */
  clashes(now: Values): Clash[] {
    const own = this.clashing(now);
    const apart = [...this.tabs].filter(([tag]) => !own.some(names => names.includes(tag)));
    return [
      ...own.map(names => ({ path: '', names, mine: this.values, theirs: now })),
      ...apart.flatMap(([tag, lines]) => lines.clashes(now[tag] ?? [], tag, this.linePage(tag))),
    ];
  }

  /** Such as the people of an appointment. */
  private isSeveral = (name: string): boolean => this.widget(name) === 'mcombo';

  private isComputed = (name: string): boolean => isComputed(this.fieldOf(name)?.template);
  /** Such as a total that nobody can type. */
  private onlyComputes = ({ fields }: LinkedFields): boolean => fields.every(this.isComputed);

  private clashing(now: Values): string[][] {
    const isSpared = (name: string) =>
      !(name in this.values) || this.isSeveral(name) || this.isComputed(name);
    return clashesOf({ base: this.base, mine: this.values, groups: this.changes, isSpared }, now);
  }

  /**
   * Puts the user's changes on top of the record as colleagues have left it. `theirs`: what shall be as they have set
   * it. True if that has changed anything in the form.
   */
  rebase(now: Values, theirs: ReadonlySet<string> = new Set()): boolean {
    const before = toJson([this.values, this.tags.map(this.lines)]);
    const mine = new Set(this.groups.flat());
    const clashing = this.clashing(now);
    const taken: string[] = [];
    for (const name of Object.keys(this.values)) {
      const isBoth = this.isSeveral(name) && mine.has(name) && !isSameValue(now[name], this.base[name]);
      if (isBoth && name in now) this.values[name] = united(this.base[name], this.values[name], now[name]);
      const isTheirs =
        theirs.has(`/${name}`) || (!mine.has(name) && !isSameValue(now[name], this.base[name]));
      if (!isTheirs || !(name in now)) continue;
      this.values[name] = now[name];
      this.origins.delete(name);
      taken.push(name);
    }
    const ties = this.def.linkedFields?.filter(this.onlyComputes);
    follow(this, taken, { ties, origins: this.origins, opens: true });
    for (const [tag, lines] of this.tabs) {
      if (clashing.some(names => names.includes(tag))) lines.decide(now[tag] ?? [], theirs.has(`/${tag}`));
      else lines.rebase(now[tag] ?? [], tag, theirs);
    }
    this.record = now;
    this.base = now;
    this.refresh();
    return toJson([this.values, this.tags.map(this.lines)]) !== before;
  }

  /** Takes over lines as they are stored now. Where somebody else has changed the same as the user, the save asks first. */
  protected takeLines(now: Values): void {
    for (const [tag, lines] of this.tabs)
      if (!lines.clashes(now[tag] ?? [], tag, this.linePage(tag)).length) lines.rebase(now[tag] ?? []);
  }

  /**
   * What the user has typed, and what people look the record up for, in words and in the order of the form; of a stored
   * record its number, too.
   */
  told(record?: Values): string[] {
    // A card without a lead goes by its code: "Kaydedildi: Hayır" would read as not saved.
    const code = record && this.shownFields.find(field => field.mandatory && field.widgettype === 'text');
    const lead = this.def.leadingFields?.[0] ?? (code && valueName(code.fieldname));
    // "Evet" alone says nothing.
    const isTold = (name: string) =>
      (this.isOwn(name) && this.widget(name) !== 'check') ||
      name === lead ||
      (record && this.widget(name) === 'keyedit');
    const v = record ?? this.values;
    const told = this.shownFields
      .filter(field => isTold(valueName(field.fieldname)))
      .map(field => ({
        text: formatValue(field, v[valueName(field.fieldname)]),
        currency: currencyBeside(field.fieldname, v),
      }));
    // "3 000 €" has named its currency.
    const isNamed = (text: string) =>
      told.some(one => one.text && one.currency === zxcommon.getDovizSymbol(text));
    return told
      .filter(({ text }) => text && !isNamed(text))
      .map(({ text, currency }) => `${text} ${currency}`.trim());
  }

  /** Whether the user has set the value, or it follows from something that he has done. */
  protected isCaused = (name: string): boolean => !!this.origins.get(name)?.from;

  /** Whether the user has set it himself. */
  private isOwn = (name: string): boolean => this.timeOf(name) > 0 && this.origins.get(name)!.from === name;

  /** Amounts that the user has typed, and then those that follow from what he has done: by them a record is known. */
  get amounts(): string[] {
    const all = [...this.origins.keys()].filter(
      name => this.widget(name) === 'numeric' && this.isCaused(name),
    );
    return [...all.filter(this.isOwn), ...all.filter(name => !this.isOwn(name))];
  }
}
