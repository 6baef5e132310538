import { isYes } from '@/core/flags';
import { Observable } from '@/core/observable';
import {
  choicesOf,
  type FieldDefinition,
  isMissingValue,
  isSameFieldValue,
  type Page,
  valueName,
} from './template';
import type { FieldState, FieldStates, FormBase, LinesTab, LiveForm, Values } from './types';

interface DisplayedField {
  /** The definition with the form's looks laid over it: what the control is drawn from. */
  readonly field: FieldDefinition;
  readonly name: string;
  readonly value: any;
}

interface FormField {
  readonly template: FieldDefinition;
  readonly name: string;
  readonly page: Page;
  state?: FieldState;
  shown: boolean;
  readonly cell: Observable<DisplayedField>;
}

export interface DisplayedPage {
  readonly page: Page;
  readonly title: string;
  /** Whole names of the fields that are shown. */
  readonly fields: readonly string[];
  /** Its lines; none on a page of fields. */
  readonly linesTab?: LinesTab;
}

/** What a form shows: pages and fields as the server describes them, dressed by what follows from the values. */
export abstract class FormView {
  abstract readonly def: FormBase;
  abstract readonly hasRight: LiveForm['hasRight'];
  readonly values: Values = {};
  readonly shownPages = new Observable<readonly DisplayedPage[]>([]);
  readonly isReadOnly: Observable<boolean>;
  /** Anything that changed: for the few parts that watch the whole form. */
  readonly revision = new Observable(0);
  protected readonly allFields: FormField[] = [];
  /** Value names that go out: shown at least once, or set by a rule. */
  protected readonly namesToSend = new Set<string>();
  protected readonly excludedNames = new Set<string>();
  private states: FieldStates = {};

  /** @param template with the fields that aren't shown */
  constructor(
    readonly template: Page[],
    isViewed: boolean,
  ) {
    this.isReadOnly = new Observable(isViewed);
  }

  protected createFields(): void {
    for (const page of this.template) {
      if (isLinePage(page)) continue;
      for (const template of page.alanlar ?? []) {
        const name = valueName(template.fieldname);
        const cell = new Observable<DisplayedField>({ field: template, name, value: undefined });
        this.allFields.push({ template, name, page, shown: false, cell });
      }
    }
  }

  private stateOf = (field: FormField): FieldState | undefined =>
    this.states[field.template.fieldname] ?? this.states[field.name];

  private pageStateOf = (page: Page): FieldState | undefined =>
    this.states[`tab:${page.pagename}`] ?? (page.tagname ? this.states[`tab:${page.tagname}`] : undefined);

  /** Redraws exactly what other looks or values have changed. */
  protected applyStates(looks: FieldStates): void {
    this.states = looks;
    for (const field of this.allFields) {
      const look = this.stateOf(field);
      const page = this.pageStateOf(field.page);
      field.shown = (look?.shown ?? isShown(field.template)) === true && (page?.shown ?? true) === true;
      if (field.shown)
        for (const name of valueNames(field.template))
          if (!this.excludedNames.has(name)) this.namesToSend.add(name);
      this.updateField(field, look);
    }
    const before = this.shownPages.get();
    const after = this.template
      .filter(page => (this.pageStateOf(page)?.shown ?? true) === true)
      .map(page => this.displayedPage(page));
    const same = before.length === after.length && after.every((page, i) => isSameDisplay(page, before[i]));
    if (!same) this.shownPages.set(after);
    this.revision.set(this.revision.get() + 1);
  }

  private displayedPage(page: Page): DisplayedPage {
    const linesField = page.tagname;
    const linesTab =
      isLinePage(page) && linesField ? (this.linesTab(linesField) ?? { linesField }) : undefined;
    return {
      page,
      title: this.pageStateOf(page)?.title ?? page.pagename,
      fields: this.allFields
        .filter(field => field.page === page && field.shown)
        .map(field => field.template.fieldname),
      linesTab,
    };
  }

  private updateField(field: FormField, look: FieldState | undefined): void {
    const old = field.cell.get();
    const value = displayedValue(field.template, this.values, old.value);
    const viewOnly = this.isReadOnly.get();
    const wasFree = old.field !== field.template && !old.field.readonly;
    const locked =
      viewOnly || this.isFieldLocked(field, look) || (!wasFree && this.isDateLocked(field.template));
    const sameLook =
      isSameFieldValue(field.state, look) && old.field.readonly === locked && old.field !== field.template;
    if (sameLook && old.value === value) return;
    field.state = look;
    const next = sameLook
      ? old.field
      : {
          ...withState(field.template, look),
          readonly: locked,
          isscreeenreadonly: viewOnly,
          // What nobody can fill in isn't asked for.
          ...(locked && { mandatory: false }),
        };
    field.cell.set({ field: next, name: field.name, value });
  }

  /** A lock covers every field that leads to the same value. */
  private isFieldLocked(field: FormField, look = this.stateOf(field)): boolean {
    const own = this.def.linkedFields?.find(tie => tie.aliases?.[field.name])?.aliases?.[field.name];
    const behind = own && this.findField(own);
    return (look?.locked ?? isYes(field.template.readonly)) || (!!behind && this.isFieldLocked(behind));
  }

  /** Where the company wants one that isn't there, anybody gives it: he could save nothing without. */
  private isDateLocked = (field: FieldDefinition): boolean =>
    (field.widgettype === 'date' || field.widgettype === 'time') &&
    !!this.def.changeDateRight &&
    !this.hasRight(this.def.changeDateRight) &&
    !isMissingValue(field, this.values[valueName(field.fieldname)]);

  /** Redraws the fields of one value and nothing else. */
  protected updateFieldsOf(name: string): void {
    for (const field of this.allFields)
      if (valueNames(field.template).includes(name)) this.updateField(field, field.state);
  }

  protected findField = (name: string): FormField | undefined =>
    this.allFields.find(field => field.template.fieldname === name) ??
    this.allFields.find(field => field.name === valueName(name));

  fieldCell = (fieldname: string): Observable<DisplayedField> => this.findField(fieldname)!.cell;

  widgetTypeOf = (name: string): string | undefined => this.findField(name)?.cell.get().field.widgettype;

  linesTab = (linesField: string): LinesTab | undefined =>
    this.def.tabs?.find(tab => tab.linesField === linesField);

  /** What the user doesn't see of lines that he hasn't entered. */
  hiddenLineFields = (linesField: string): string[] =>
    Object.entries(this.linesTab(linesField)?.hiddenWithoutRight ?? {}).flatMap(([right, names]) =>
      this.hasRight(right) ? [] : names,
    );

  linePage = (linesField: string): Page | undefined =>
    this.template.find(page => page.tagname === linesField);

  get shownFields(): FieldDefinition[] {
    return this.allFields.filter(field => field.shown).map(field => field.cell.get().field);
  }

  /** Fields in which the server puts another number where this one is taken. */
  get numberFields(): string[] {
    const fields = this.template.flatMap(page => page.alanlar ?? []);
    return fields.filter(field => field.widgettype === 'keyedit').map(field => valueName(field.fieldname));
  }

  /** Fields that a copy takes from its source although the form never showed them. */
  get neverShownNames(): string[] {
    return this.allFields
      .map(field => field.name)
      .filter(name => !this.namesToSend.has(name) && !this.excludedNames.has(name) && !this.isExcluded(name));
  }

  /** Names that are sent: shown once or set, and not taken out by a look. */
  get sentNames(): string[] {
    return [...this.namesToSend].filter(name => !name.startsWith('$') && !this.isExcluded(name));
  }

  private isExcluded = (name: string): boolean =>
    this.allFields.some(field => field.name === name && this.stateOf(field)?.shown === 'hiddenAndNotSent');

  /** Shown fields that must be filled and aren't, in the order of the form. */
  missingFields(): FieldLocation[] {
    return this.allFields
      .filter(field => {
        const { field: drawn } = field.cell.get();
        return field.shown && isMissingValue(drawn, displayedValue(field.template, this.values));
      })
      .map(locateField);
  }
}

export interface FieldLocation {
  fieldname: string;
  title: string;
  page: Page;
}
export const locateField = (field: FormField): FieldLocation => ({
  fieldname: field.template.fieldname,
  title: field.state?.title ?? field.template.title ?? field.name,
  page: field.page,
});

export const isLinePage = (page: Page) => page.pagetype === 'Liste' || page.pagetype === 'CardList';

const isShown = (field: FieldDefinition) => isYes(field.show);

/** A coordinate keeps two values, every other field one. */
export function valueNames(field: FieldDefinition): string[] {
  const { fieldname, fieldname_x: x, fieldname_y: y } = field;
  return field.widgettype === 'coordinate' && x && y ? [valueName(x), valueName(y)] : [valueName(fieldname)];
}

function displayedValue(field: FieldDefinition, values: Values, before?: unknown): any {
  const [x, y] = valueNames(field);
  if (!y) return values[x!];
  const point = { x: values[x!], y: values[y] };
  return isSameFieldValue(point, before) ? before : point;
}

const isSameDisplay = (a: DisplayedPage, b: DisplayedPage | undefined): boolean =>
  !!b && a.page === b.page && a.title === b.title && isSameFieldValue(a.fields, b.fields);

function withState(field: FieldDefinition, look: FieldState | undefined): FieldDefinition {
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
