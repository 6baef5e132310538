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
  /** The template's definition with the field's state applied. The control is drawn from it. */
  readonly field: FieldDefinition;
  /** Value name. */
  readonly name: string;
  readonly value: any;
}

interface FormField {
  readonly template: FieldDefinition;
  readonly name: string;
  readonly page: Page;
  /** How the field differs from the template at present. */
  state?: FieldState;
  shown: boolean;
  readonly observable: Observable<DisplayedField>;
}

export interface DisplayedPage {
  readonly page: Page;
  readonly title: string;
  /** Whole names of the fields that are shown. */
  readonly fields: readonly string[];
  /** Undefined if the page shows fields. */
  readonly linesTab?: LinesTab;
}

/**
 * What a form shows at present: pages and fields of the server's template, with the definition's `fieldStates` applied.
 */
export abstract class FormView {
  abstract readonly def: FormBase;
  abstract readonly hasRight: LiveForm['hasRight'];
  /** Returns what to show beside a field's amount: "$", "TL", or "" where the currency is clear. */
  abstract currencyBeside(fieldName: string): string;
  readonly values: Values = {};
  readonly shownPages = new Observable<readonly DisplayedPage[]>([]);
  readonly isReadOnly: Observable<boolean>;
  /** Grows with every change of the form. Only for what has to watch all of it. */
  readonly revision = new Observable(0);
  protected readonly allFields: FormField[] = [];
  /** Names of the values that are sent: those that were shown at least once, or set by a rule. */
  protected readonly namesToSend = new Set<string>();
  /** Names that a rule has removed, so that they aren't sent. */
  protected readonly excludedNames = new Set<string>();
  private states: FieldStates = {};

  /** @param template all pages and fields, also those that aren't shown */
  constructor(
    readonly template: Page[],
    isReadOnly: boolean,
  ) {
    this.isReadOnly = new Observable(isReadOnly);
  }

  /**
   * Creates the fields of the template, without values, and without those of lines. None is shown until `applyStates`.
   */
  protected createFields(): void {
    for (const page of this.template) {
      if (isLinePage(page)) continue;
      for (const template of page.alanlar ?? []) {
        const name = valueName(template.fieldname);
        const observable = new Observable<DisplayedField>({ field: template, name, value: undefined });
        this.allFields.push({ template, name, page, shown: false, observable });
      }
    }
  }

  /** Returns the field's state; undefined if it is as in the template. */
  private stateOf = (field: FormField): FieldState | undefined =>
    this.states[field.template.fieldname] ?? this.states[field.name];

  private pageStateOf = (page: Page): FieldState | undefined =>
    this.states[`tab:${page.pagename}`] ?? (page.tagname ? this.states[`tab:${page.tagname}`] : undefined);

  /**
   * Replaces the state of all fields and pages (shown, locked, required …) and updates what they show; without a state
   * they are as in the template. Also call it after changes of values. What is shown once is sent with the next save
   * even if it is hidden by then, but see 'hiddenAndNotSent'.
   */
  protected applyStates(states: FieldStates): void {
    this.states = states;
    for (const field of this.allFields) {
      const state = this.stateOf(field);
      const page = this.pageStateOf(field.page);
      field.shown = (state?.shown ?? isShown(field.template)) === true && (page?.shown ?? true) === true;
      if (field.shown)
        for (const name of valueNames(field.template))
          if (!this.excludedNames.has(name)) this.namesToSend.add(name);
      this.updateField(field, state);
    }
    const before = this.shownPages.get();
    const after = this.template
      .filter(page => (this.pageStateOf(page)?.shown ?? true) === true)
      .map(page => this.displayedPage(page));
    const same = before.length === after.length && after.every((page, i) => isSameDisplay(page, before[i]));
    if (!same) this.shownPages.set(after);
    this.revision.set(this.revision.get() + 1);
  }

  /**
   * Returns what the screen needs to draw a page: its title, the names of its shown fields and, for a page of lines,
   * its tab. If the definition has no tab for these lines, they can neither be changed nor removed.
   */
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

  /**
   * Updates what a field's control shows after its value or state has changed. Changes no value of the record. Does
   * nothing if both are the same as before. In view mode the field is always locked.
   */
  private updateField(field: FormField, state: FieldState | undefined): void {
    const old = field.observable.get();
    const value = displayedValue(field.template, this.values, old.value);
    const viewOnly = this.isReadOnly.get();
    const wasFree = old.field !== field.template && !old.field.readonly;
    const locked =
      viewOnly || this.isFieldLocked(field, state) || (!wasFree && this.isDateLocked(field.template));
    const unit = this.currencyBeside(field.template.fieldname);
    const sameLook =
      isSameFieldValue(field.state, state) &&
      old.field.readonly === locked &&
      old.field.unit === unit &&
      old.field !== field.template;
    if (sameLook && old.value === value) return;
    field.state = state;
    const next = sameLook
      ? old.field
      : {
          ...withState(field.template, state),
          unit,
          readonly: locked,
          isscreeenreadonly: viewOnly,
          // A locked field can't be required.
          ...(locked && { mandatory: false }),
        };
    field.observable.set({ field: next, name: field.name, value });
  }

  /** Whether the field is locked, or one that shows the same value (`LinkedFields.aliases`). */
  private isFieldLocked(field: FormField, state = this.stateOf(field)): boolean {
    const own = this.def.linkedFields?.find(tie => tie.aliases?.[field.name])?.aliases?.[field.name];
    const behind = own && this.findField(own);
    return (state?.locked ?? isYes(field.template.readonly)) || (!!behind && this.isFieldLocked(behind));
  }

  private isDateLocked = (field: FieldDefinition): boolean =>
    (field.widgettype === 'date' || field.widgettype === 'time') &&
    !!this.def.changeDateRight &&
    !this.hasRight(this.def.changeDateRight) &&
    !isMissingValue(field, this.values[valueName(field.fieldname)]);

  /** Updates all fields that show this value. */
  protected updateFieldsOf(name: string): void {
    for (const field of this.allFields)
      if (valueNames(field.template).includes(name)) this.updateField(field, field.state);
  }

  /** Returns the field by its whole name or its value name. */
  protected findField = (name: string): FormField | undefined =>
    this.allFields.find(field => field.template.fieldname === name) ??
    this.allFields.find(field => field.name === valueName(name));

  /** Returns what the field shows now, to be watched by its control. Throws if there is no such field. */
  observableField = (fieldname: string): Observable<DisplayedField> => this.findField(fieldname)!.observable;

  /** Returns the type of the field's control, such as 'lookup'; undefined if there is no such field. */
  widgetTypeOf = (name: string): string | undefined =>
    this.findField(name)?.observable.get().field.widgettype;

  /** Returns the definition of a tab; undefined if the definition has none for these lines. */
  linesTab = (linesField: string): LinesTab | undefined =>
    this.def.tabs?.find(tab => tab.linesField === linesField);

  /** Returns the names of the values that this user may not see in lines that others have entered. */
  hiddenLineFields = (linesField: string): string[] =>
    Object.entries(this.linesTab(linesField)?.hiddenWithoutRight ?? {}).flatMap(([right, names]) =>
      this.hasRight(right) ? [] : names,
    );

  /** Returns the template's page for these lines, which describes their fields; undefined if there is none. */
  linePage = (linesField: string): Page | undefined =>
    this.template.find(page => page.tagname === linesField);

  get shownFields(): FieldDefinition[] {
    return this.allFields.filter(field => field.shown).map(field => field.observable.get().field);
  }

  /** Names of document numbers. The server replaces a number that is taken. */
  get numberFields(): string[] {
    const fields = this.template.flatMap(page => page.alanlar ?? []);
    return fields.filter(field => field.widgettype === 'keyedit').map(field => valueName(field.fieldname));
  }

  /** Names of values that were never shown. A copy takes them over from its source. */
  get neverShownNames(): string[] {
    return this.allFields
      .map(field => field.name)
      .filter(name => !this.namesToSend.has(name) && !this.excludedNames.has(name) && !this.isExcluded(name));
  }

  get sentNames(): string[] {
    return [...this.namesToSend].filter(name => !name.startsWith('$') && !this.isExcluded(name));
  }

  /** Whether the field's state is 'hiddenAndNotSent'. */
  private isExcluded = (name: string): boolean =>
    this.allFields.some(field => field.name === name && this.stateOf(field)?.shown === 'hiddenAndNotSent');

  /**
   * Returns the shown fields that are required and empty, in the order of the form; [] if there are none. 0 counts as
   * empty only with `required: 'amount'`. Locked fields are never missing. Marks and shows nothing.
   */
  missingFields(): FieldLocation[] {
    return this.allFields
      .filter(field => {
        const { field: drawn } = field.observable.get();
        return field.shown && isMissingValue(drawn, displayedValue(field.template, this.values));
      })
      .map(locateField);
  }
}

/** A field's whole name, its title, and the page on which it is. */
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

/** Whether the page shows lines and not fields. */
export const isLinePage = (page: Page) => page.pagetype === 'Liste' || page.pagetype === 'CardList';

/** Whether the template shows the field. */
const isShown = (field: FieldDefinition) => isYes(field.show);

/** Returns the names of the values that a field holds: two for a coordinate, else one. */
export function valueNames(field: FieldDefinition): string[] {
  const { fieldname, fieldname_x: x, fieldname_y: y } = field;
  return field.widgettype === 'coordinate' && x && y ? [valueName(x), valueName(y)] : [valueName(fieldname)];
}

/**
 * Returns the value that a field's control gets: { x, y } for a coordinate, else the record's value as it is. `before`:
 * the last one; the same object is returned if x and y are still the same.
 */
function displayedValue(field: FieldDefinition, values: Values, before?: unknown): any {
  const [x, y] = valueNames(field);
  if (!y) return values[x!];
  const point = { x: values[x!], y: values[y] };
  return isSameFieldValue(point, before) ? before : point;
}

/** Whether two pages look the same: title and shown fields. */
const isSameDisplay = (a: DisplayedPage, b: DisplayedPage | undefined): boolean =>
  !!b && a.page === b.page && a.title === b.title && isSameFieldValue(a.fields, b.fields);

/**
 * Returns a copy of the template's field with title, choices, decimals and the like from `state`; without a state the
 * field itself. Leaves out `shown` and `locked`, which the caller applies.
 */
function withState(field: FieldDefinition, state: FieldState | undefined): FieldDefinition {
  if (!state) return field;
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
  } = state;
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
