import { isYes } from '@/core/flags';
import { Observable } from '@/core/observable';
import { choicesOf, type FieldDefinition, isMissing, isSame, type Page, valueName } from './template';
import type { FieldState, FieldStates, FormBase, LinesTab, LiveForm, Values } from './types';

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
  look?: FieldState;
  shown: boolean;
  readonly cell: Observable<FieldView>;
}

export interface PageView {
  readonly page: Page;
  readonly title: string;
  /** Whole names of the fields that are shown. */
  readonly fields: readonly string[];
  /** Its lines; none on a page of fields. */
  readonly tab?: LinesTab;
}

/** What a form shows: pages and fields as the server describes them, dressed by what follows from the values. */
export abstract class ShownForm {
  abstract readonly def: FormBase;
  abstract readonly hasRight: LiveForm['hasRight'];
  readonly values: Values = {};
  readonly pages = new Observable<readonly PageView[]>([]);
  readonly viewOnly: Observable<boolean>;
  /** Anything that changed: for the few parts that watch the whole form. */
  readonly revision = new Observable(0);
  protected readonly fields: Field[] = [];
  /** Value names that go out: shown at least once, or set by a rule. */
  protected readonly going = new Set<string>();
  protected readonly dropped = new Set<string>();
  private looks: FieldStates = {};

  /** @param template with the fields that aren't shown */
  constructor(
    readonly template: Page[],
    isViewed: boolean,
  ) {
    this.viewOnly = new Observable(isViewed);
  }

  protected readFields(): void {
    for (const page of this.template) {
      if (isLinePage(page)) continue;
      for (const template of page.alanlar ?? []) {
        const name = valueName(template.fieldname);
        const cell = new Observable<FieldView>({ field: template, name, value: undefined });
        this.fields.push({ template, name, page, shown: false, cell });
      }
    }
  }

  private lookOf = (field: Field): FieldState | undefined =>
    this.looks[field.template.fieldname] ?? this.looks[field.name];

  private pageLook = (page: Page): FieldState | undefined =>
    this.looks[`tab:${page.pagename}`] ?? (page.tagname ? this.looks[`tab:${page.tagname}`] : undefined);

  /** Redraws exactly what other looks or values have changed. */
  protected redraw(looks: FieldStates): void {
    this.looks = looks;
    for (const field of this.fields) {
      const look = this.lookOf(field);
      const page = this.pageLook(field.page);
      field.shown = (look?.shown ?? isShown(field.template)) === true && (page?.shown ?? true) === true;
      if (field.shown)
        for (const name of valueNames(field.template)) if (!this.dropped.has(name)) this.going.add(name);
      this.draw(field, look);
    }
    const before = this.pages.get();
    const after = this.template
      .filter(page => (this.pageLook(page)?.shown ?? true) === true)
      .map(page => this.pageView(page));
    const same = before.length === after.length && after.every((page, i) => isSamePage(page, before[i]));
    if (!same) this.pages.set(after);
    this.revision.set(this.revision.get() + 1);
  }

  private pageView(page: Page): PageView {
    const linesField = page.tagname;
    const tab = isLinePage(page) && linesField ? (this.tab(linesField) ?? { linesField }) : undefined;
    return {
      page,
      title: this.pageLook(page)?.title ?? page.pagename,
      fields: this.fields
        .filter(field => field.page === page && field.shown)
        .map(field => field.template.fieldname),
      tab,
    };
  }

  private draw(field: Field, look: FieldState | undefined): void {
    const old = field.cell.get();
    const value = shownValue(field.template, this.values, old.value);
    const viewOnly = this.viewOnly.get();
    const wasFree = old.field !== field.template && !old.field.readonly;
    const locked = viewOnly || this.isLocked(field, look) || (!wasFree && this.isDateLocked(field.template));
    const sameLook =
      isSame(field.look, look) && old.field.readonly === locked && old.field !== field.template;
    if (sameLook && old.value === value) return;
    field.look = look;
    const next = sameLook
      ? old.field
      : {
          ...dressed(field.template, look),
          readonly: locked,
          isscreeenreadonly: viewOnly,
          // What nobody can fill in isn't asked for.
          ...(locked && { mandatory: false }),
        };
    field.cell.set({ field: next, name: field.name, value });
  }

  /** A lock covers every field that leads to the same value. */
  private isLocked(field: Field, look = this.lookOf(field)): boolean {
    const own = this.def.linkedFields?.find(tie => tie.aliases?.[field.name])?.aliases?.[field.name];
    const behind = own && this.fieldOf(own);
    return (look?.locked ?? isYes(field.template.readonly)) || (!!behind && this.isLocked(behind));
  }

  /** Where the company wants one that isn't there, anybody gives it: he could save nothing without. */
  private isDateLocked = (field: FieldDefinition): boolean =>
    (field.widgettype === 'date' || field.widgettype === 'time') &&
    !!this.def.changeDateRight &&
    !this.hasRight(this.def.changeDateRight) &&
    !isMissing(field, this.values[valueName(field.fieldname)]);

  /** Redraws the fields of one value and nothing else. */
  protected show(name: string): void {
    for (const field of this.fields)
      if (valueNames(field.template).includes(name)) this.draw(field, field.look);
  }

  protected fieldOf = (name: string): Field | undefined =>
    this.fields.find(field => field.template.fieldname === name) ??
    this.fields.find(field => field.name === valueName(name));

  field = (fieldname: string): Observable<FieldView> => this.fieldOf(fieldname)!.cell;

  widget = (name: string): string | undefined => this.fieldOf(name)?.cell.get().field.widgettype;

  tab = (tag: string): LinesTab | undefined => this.def.tabs?.find(tab => tab.linesField === tag);

  /** What the user doesn't see of lines that he hasn't entered. */
  secretIn = (tag: string): string[] =>
    Object.entries(this.tab(tag)?.hiddenWithoutRight ?? {}).flatMap(([right, names]) =>
      this.hasRight(right) ? [] : names,
    );

  linePage = (tag: string): Page | undefined => this.template.find(page => page.tagname === tag);

  get shownFields(): FieldDefinition[] {
    return this.fields.filter(field => field.shown).map(field => field.cell.get().field);
  }

  /** Fields in which the server puts another number where this one is taken. */
  get numbers(): string[] {
    const fields = this.template.flatMap(page => page.alanlar ?? []);
    return fields.filter(field => field.widgettype === 'keyedit').map(field => valueName(field.fieldname));
  }

  /** Fields that a copy takes from its source although the form never showed them. */
  get hidden(): string[] {
    return this.fields
      .map(field => field.name)
      .filter(name => !this.going.has(name) && !this.dropped.has(name) && !this.isOut(name));
  }

  /** Names that are sent: shown once or set, and not taken out by a look. */
  get sent(): string[] {
    return [...this.going].filter(name => !name.startsWith('$') && !this.isOut(name));
  }

  private isOut = (name: string): boolean =>
    this.fields.some(field => field.name === name && this.lookOf(field)?.shown === 'drop');

  /** Shown fields that must be filled and aren't, in the order of the form. */
  missing(): Named[] {
    return this.fields
      .filter(field => {
        const { field: drawn } = field.cell.get();
        return field.shown && isMissing(drawn, shownValue(field.template, this.values));
      })
      .map(named);
  }
}

export interface Named {
  fieldname: string;
  title: string;
  page: Page;
}
export const named = (field: Field): Named => ({
  fieldname: field.template.fieldname,
  title: field.look?.title ?? field.template.title ?? field.name,
  page: field.page,
});

export const isLinePage = (page: Page) => page.pagetype === 'Liste' || page.pagetype === 'CardList';

const isShown = (field: FieldDefinition) => isYes(field.show);

/** A coordinate keeps two values, every other field one. */
export function valueNames(field: FieldDefinition): string[] {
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

function dressed(field: FieldDefinition, look: FieldState | undefined): FieldDefinition {
  if (!look) return field;
  const {
    required,
    clearable,
    title,
    widgetType,
    choices,
    choiceTexts,
    decimals,
    lookupScreen,
    lookupField,
    lookupInfoFields,
    lookupFilter,
    lookupParams,
    numberSeries,
    buttonLabel,
  } = look;
  const worded =
    choiceTexts && (choices ?? choicesOf(field)).map(([key, text]) => [key, choiceTexts[key] || text]);
  return {
    ...field,
    ...numberSeries,
    ...(buttonLabel && { press: buttonLabel }),
    ...(lookupParams && { optional_parameters: lookupParams }),
    ...(required !== undefined && { mandatory: !!required, nonzero: required === 'amount' }),
    ...(clearable !== undefined && { optional_delete: !clearable }),
    ...(title !== undefined && { title }),
    ...(widgetType !== undefined && { widgettype: widgetType }),
    ...((worded ?? choices) && {
      widgetinit: (worded ?? choices) as unknown as string,
      specialwidgetinittype: undefined,
    }),
    ...(decimals !== undefined && { precision: decimals }),
    ...(lookupScreen !== undefined && { targetscreenid: lookupScreen }),
    ...(lookupField !== undefined && { targetresultkey: lookupField }),
    ...(lookupInfoFields && { infofields: lookupInfoFields }),
    ...(lookupFilter && {
      filter: lookupFilter.map(([f, operator, value]) => ({ field: f, operator, value })),
    }),
  };
}
