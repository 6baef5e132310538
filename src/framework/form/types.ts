import type { ComponentType } from 'react';
import type { Observable } from '@/core/observable';
import type { CallOutcome, ServerCall } from '@/core/webservice';
import type { AppServices, UserDefaults } from '@/framework/appServices';
import type { ScanMode } from '@/framework/barcode/scanModes';
import type { RowDesign } from '@/framework/rows/rowDesign';
import type { SearchResult } from '@/framework/sending/sendOnce';
import type { BarcodeBar } from '../barcode/BarcodeBar';
import type { ConfirmationQuestion } from '../question/consent';
import type { ConfirmationRule as Says } from '../question/rules';
import type { Origins } from './origins';
import type { FieldDefinition, Page } from './template';

/** By value name. A name that begins with $ is remembered in the form and never sent. */
export type Values = Record<string, any>;

/** For functions that may end without an answer. */
// biome-ignore lint/suspicious/noConfusingVoidType: a rule without a return statement is a rule that changes nothing
export type Maybe<T> = T | undefined | void;

/** Who set a value: the user; the form (first values of a new record, another rule); the stored record. */
export type ChangedBy = 'user' | 'form' | 'load';

/** All that looks, rules and checks may read. They never see a screen. */
export interface Form {
  /** A copy is 'Modify' with `copy`. */
  readonly mode: 'New' | 'Modify' | 'View';
  readonly isCopy: boolean;
  /** Name of the screen template: a form can have several. */
  readonly templateName: string;
  /** Place of a line in its tab; the number of lines for a new one. */
  readonly lineIndex: number;
  /** The values now, the record as it was read, the row it was opened for, the opener's parameters. */
  readonly values: Values;
  readonly record: Values;
  readonly row: Values;
  readonly screenParams: Values;
  /** Leaving it now would lose what the user has done. */
  readonly hasUnsavedChanges: boolean;
  /** Every line of a tab as it stands now, whether it will be sent or not. */
  lines(linesField: string): Values[];
  /** The form that a line belongs to. */
  readonly parentForm?: Form;
  /** Which of these values the user has set last. A value that a rule has replaced since doesn't count. */
  lastSetByUser(...names: string[]): string | undefined;
  hasRight(right: string): boolean;
  /** A company parameter by its key, "scf.sif.lot.lotdepomiktari". */
  parameter(key: string): any;
  readonly defaults: UserDefaults;
}

/** The form as its own parts have it: they write as the user does. Read it through `useForm`. */
export interface LiveForm extends Form {
  readonly revision: Observable<number>;
  /** Sets a value as if the user had chosen it; in a lookup with its row. */
  setAsUser(field: string, value: unknown, row?: Values): void;
  /** 'press:<key>' */
  emit(event: string, value?: unknown): void;
}

/** Something to press. Rules hear it as 'press:<key>'. */
export interface FormAction {
  key: string;
  text: string;
  /** Spoken in place of a short text. */
  accessibilityLabel?: string;
  /** Of a button: stands for its text where the screen is too narrow for words. */
  icon?: string;
  color?: string;
  isShown?(form: Form): boolean;
  /** Changes nothing, and so is also there when the record is only looked at. */
  worksInViewMode?: true;
  /** Of a button: saves as "Kaydet" does, and `after` is told which one it was. */
  savesForm?: true;
}

/** An entry in the menu of a line. Its rule gets the line as `value` and its place as `index`. */
interface LineAction extends Omit<FormAction, 'isShown'> {
  isShown?(line: Values, form: Form): boolean;
}

/** The outside as a form's checks have it. */
export interface FormServices extends AppServices {
  /** Opens the line form for a new line; true when a line was added. */
  addLine(linesField: string): Promise<boolean>;
}

export interface FieldChange {
  /** Value name. */
  field: string;
  value: any;
  by: ChangedBy;
  /** The whole row that was picked in a lookup. */
  row?: Values;
  /** Place of the line whose menu was used. */
  lineIndex?: number;
}

export interface FormPatch {
  /** null empties a value; undefined takes it out, so that it isn't sent. */
  set?: Values;
  /** These values only make sense together: if the user has set something newer for one of them, none is set. */
  allOrNothing?: true;
  /**
   * These values replace even what the user has typed since, because he typed it for something else, such as another
   * currency.
   */
  overridesUser?: true;
  /**
   * The rest of the answer, when the server has given it. `set` has what is known at once. With `whole`, both must
   * have the same values.
   */
  later?: Promise<Maybe<FormPatch>>;
  /** Other lines, or a change to each: what the function answers is merged into the line. */
  lines?: Record<string, Values[] | ((line: Values, index: number) => Values | undefined)>;
  /** First values of the next new line. */
  newLineValues?: Record<string, Values>;
  /** The record as it is stored now: its lines are taken over, with the user's changes on top. */
  storedRecord?: Values;
  /** Reads the record of this row in place of the present one, as soon as that isn't being saved any more. */
  recordToLoad?: Values;
  /** Asked before that about a record that isn't stored: what it answers is put back, and the record stays. */
  askToStay?: () => Promise<Maybe<Values>>;
  /** From now on the form is only looked at. */
  makeReadOnly?: true;
  closeForm?: true;
}

/**
 * What a form does after a change: it runs, and the patch that it answers is put into the form. If the same rule has
 * run again meanwhile, only the newer answer counts. What the user has changed since the rule began stays, unless the
 * patch says `anew`.
 */
export interface FieldRule {
  /**
   * Value names, a tab's tag for its lines, 'open', 'day' (a new one has begun), 'missing' (a save lacks something),
   * 'tab:<page>', 'press:<action or field>', 'scan'.
   */
  on: string | string[];
  /** For value names: 'user' if not given; 'form' hears the form too; 'load' hears all three. */
  alsoRunsFor?: ChangedBy;
  /** Lookups that its answer fills: their names have their place before they come. */
  fillsLookups?: string[];
  /** Values that its answer also follows from: it is as new as the newest of them. */
  dependsOn?: string[];
  run(form: Form, app: AppServices, change: FieldChange): Maybe<FormPatch> | Promise<Maybe<FormPatch>>;
}

/**
 * Values that follow from one another, such as an amount in two currencies: the one that was set last stays, and the
 * others are computed from it at once. Opening a record computes nothing.
 */
export interface LinkedFields {
  /** Names of all these values, also of those that nobody can type. */
  fields: string[];
  /** What they depend on besides: the rate. */
  dependsOn?: string[];
  /**
   * Which values stay if we don't know which was set last, as in a stored record: the first of these that isn't 0;
   * the others are computed from it.
   */
  defaultSources?: string[];
  /** Other ways to give a value: { yerelborc: 'borc' }. Where that one is locked, so are they. */
  aliases?: Record<string, string>;
  /** Whether the tie holds; always, if not given. */
  applies?(form: Form): boolean;
  /**
   * Computes the others. `given`: names of the values that the user or a rule has set, the latest first, then those
   * of a stored record. `origins`: who has set which value, for ties where what was typed counts more than the rest.
   */
  compute(form: Form, given: readonly string[], origins: Origins): Values | undefined;
  /** Why a value doesn't fit the others, where all of them were typed and none can give way. */
  describeMismatch?(form: Form, name: string): string | undefined;
}

/** What a field looks like. Whatever isn't said stays as the server's template has it. */
export interface FieldState {
  /** 'hiddenAndNotSent': hidden, and taken out of what is sent. */
  shown?: boolean | 'hiddenAndNotSent';
  locked?: boolean;
  /** 'amount': and 0 isn't one. */
  required?: boolean | 'amount';
  /** false: no clear button. */
  clearable?: boolean;
  title?: string;
  /** Another widget type. */
  widgetType?: string;
  choices?: [key: any, label: string][];
  /** Other words for some of the choices, by key. */
  choiceTexts?: Record<string, string | undefined>;
  /** Of a number. */
  decimals?: number;
  /** The list that a lookup opens, the field of its rows that is shown, and those that stand below. */
  lookupScreen?: string;
  lookupField?: string;
  lookupInfoFields?: string[];
  lookupFilter?: [field: string, operator: string, value: any][];
  /** What that list is told besides, as its `opening.parameters`; the list of accounts offers prospects for `true`. */
  lookupParams?: Values | true;
  /** A button beside the field, by this name; rules hear it as 'press:<value name>'. */
  buttonLabel?: string;
  /** What a document number is drawn by: filters, subekey, depokey, kategori, oneki. */
  numberSeries?: Values;
}
export type FieldStates = Record<string, FieldState | undefined>;

/** A text is said and stops the save, beside the mandatory field that is named; true stops it in silence. */
export type SaveBlocker = Maybe<string | true | { text: string; field: string }>;
export type SaveCheck =
  | 'requiredFields'
  | `press:${string}`
  | ((form: Form, app: FormServices) => SaveBlocker | Promise<SaveBlocker>);

export interface LinesTab {
  /** The record's name for the lines: "m_kalemler". */
  linesField: string;
  /** Registered name of the line form. Without one the lines are only shown. */
  lineForm?: string;
  /**
   * Which lines a change sends: the touched ones; the same with null for the others; all; all with everything that was
   * read of them, for servers that replace what they had.
   */
  linesToSend?: 'changed' | 'changedOrNull' | 'all' | 'allWithEveryField';
  /** Name of the list of removed keys; "m_silinecek_kalemler" if not given, false for none. */
  removedKeysField?: string | false;
  /** What is said after a line was removed. */
  removedMessage?: string;
  mayAdd?: boolean | ((form: Form) => boolean);
  /** New lines that don't come from the line form: rows picked in another list, a scanned card. */
  pickNewLines?(form: Form, app: AppServices): Promise<Maybe<Values[]>>;
  /** Further entries in a line's menu: what it belongs to, what can be done with it. */
  lineActions?: LineAction[];
  /** Key of the action that a tap does in place of opening the line form, and of the one that "YENİ EKLE" does. */
  tapAction?: string;
  addAction?: string;
  /** Lines that a new record starts with. */
  initialLines?(form: Form): Values[];
  /** A text keeps the line from being removed. */
  findRemovalProblem?(index: number, line: Values, form: Form): Maybe<string | true>;
  /**
   * By right: the values that a user without this right doesn't see in lines that others have entered. The line's
   * form hides them by its own looks.
   */
  hiddenWithoutRight?: Record<string, string[]>;
  /** The server works its lines out: nobody has entered what stands there. */
  isComputed?: true;
  /** Lines that can be looked at and removed, but not changed. */
  isLocked?(line: Values, form: Form): boolean;
  /** Lines that aren't sent. */
  isNotSent?(line: Values): boolean;
  /** What a copied line has other than its source; `undefined` leaves a value behind. */
  valuesInCopy?(line: Values, index: number, form: Form): Values;
  /** The lines of a copy name those of the source by their keys. */
  keepsKeysInCopy?: true;
  /** More that its cards can show, in words. */
  cardTexts?(line: Values): Values;
  /** The line's card until the user designs one, or just its fields in reading order; else the first ones shown. */
  card?: RowDesign | string[];
  /** Other words for choices on the cards: { oranlama: { CP: 'X' } }. */
  choiceTexts?: Record<string, Record<string, string>>;
}

/** What forms and line forms share. */
export interface FormBase {
  code: string;
  /** Once, on the server's template, when the record is there: add, move or take out fields and pages. */
  adaptPages?(pages: Page[], form: Form): void;
  /** First values of a new record or line, over the template's defaults. */
  initialValues?(form: Form): Values;
  /** These begin in a copy as in a new record, whatever its source has. */
  resetInCopy?: string[];
  /** All that follows from the values, by value name, whole field name or 'tab:<page or tag>'. */
  fieldStates?(form: Form): FieldStates;
  linkedFields?: LinkedFields[];
  /**
   * Values that only make sense together, such as a currency and its rate, or an approval and what was approved; also
   * the tag of lines that are computed from them. If two people have changed any of them, all are taken from one of
   * the two. A tie's values belong together anyway.
   */
  mergeTogether?: string[];
  rules?: FieldRule[];
  tabs?: LinesTab[];
  /** In this order; ['requiredFields'] if not given. */
  saveChecks?: SaveCheck[];
  /** The last word on what is sent. */
  prepareBody?(body: Values, form: Form): Values;
  /**
   * What people look the record up for, by value name: whoever only looks at it sees this first, and biggest. A tab's tag stands
   * for what its lines come to.
   */
  leadingFields?: string[];
  /** What the record or line comes to, in a word and its title: it stands beside "Kaydet" while it is filled in. */
  saveBarTotal?(form: Form): Maybe<[title: string, text: string]>;
  /** An own component above the fields ('bar') or in place of a page's fields ('<page>'). */
  components?: Record<string, (props: { form: LiveForm }) => React.ReactNode>;
  /** Own controls by value name, drawn like those in controls.tsx. */
  controls?: Record<string, ComponentType<any>>;
  /** The page (or tab) that carries the barcode bar. Rules hear each code as 'scan', with the entry as value; a code
   * that changes nothing stays in view as not taken. */
  barcodeBar?: { page: string; bar: typeof BarcodeBar; modes?: (string | ScanMode)[]; quantity?: boolean };
  /** Entries of the form's menu. */
  menuActions?: FormAction[];
  /** Buttons beside "Kaydet", for what is done just before it. */
  buttons?: FormAction[];
  /** Only who holds this right moves days and hours: in vouchers they are facts for the books. */
  changeDateRight?: string;
}

/** What a form was opened for. */
export interface FormTarget {
  key: unknown;
  row: Values;
  screenParams: Values;
  isCopy: boolean;
}

export type ReadCall = string | ((opening: FormTarget, call: ServerCall) => Promise<CallOutcome>);
export type WriteCall = string | ((body: Values, form: Form, call: ServerCall) => Promise<CallOutcome>);

/** How a record is read and written: names of methods, or functions where a name doesn't do. */
export interface FormApi {
  /** Without it the opened row is the record. */
  read?: ReadCall;
  /**
   * Reads the stored record just before a change is saved, to find what colleagues have changed. Needed where `get`
   * isn't the server's usual call.
   */
  readLatest?: ReadCall;
  add: WriteCall;
  /** `add` if not given. */
  change?: WriteCall;
  copy?: WriteCall;
  /** Looks for what an earlier try has stored, if that isn't a record of this form's own table. */
  findSent?(opening: FormTarget, call: ServerCall): Promise<SearchResult | undefined>;
}

/** Pages that a form makes itself, or why there are none. */
type PagesOrFailure = Maybe<Page[] | CallOutcome<Page[]>>;

export interface FormDefinition extends FormBase {
  title: string;
  /** Name and type of the server's screen template, or pages of one's own: see `page` and `field` in template.ts. */
  template:
    | [name: string, type: string]
    | Page[]
    | ((opening: FormTarget, app: AppServices) => PagesOrFailure | Promise<PagesOrFailure>);
  /** Other templates that an opener may name as its `templateType`. */
  otherTemplates?: string[];
  /** Stem of _getir, _ekle and _guncelle, or what stands in their place. */
  api: string | FormApi;
  /** The record's key, from the row that was opened or what the opener handed over. */
  recordKey?(row: Values, opener: Values): unknown;
  /** Nobody changes what the server computes. */
  viewOnly?: true;
  /** Puts right what the server sends in another way than the form needs it. */
  convertRecord?(record: Values, app: AppServices): Values | Promise<Values>;
  /** Emptied in a copy. */
  emptiedInCopy?: string[];
  /** The first that holds makes the form view only and says why; in copies only where said. */
  locks?: [when: (form: Form) => unknown, title: string, text: string, copies?: true][];
  /**
   * Says what else was to be stored after this record, when the app was closed before the answer and the record is
   * found later.
   */
  describeUnfinished?(values: Values): Maybe<string>;
  /** The first values of a new record go with the clock, but for what the user has set. */
  followsClock?: true;
  /** 'free' closes without a question. 'asks': also where nothing was typed, as what it records has happened. */
  leaveQuestion?: 'never' | 'always';
  /** What it does can be done once only: an earlier try without an answer isn't forgotten with what was typed. */
  isOnce?: true;
  /** Before the save; false asks nothing, 'onlyWithWarnings' only where something is. */
  saveQuestion?:
    | false
    | 'onlyWithWarnings'
    | ((
        form: Form,
        app: AppServices,
      ) => Maybe<false | ConfirmationQuestion> | Promise<Maybe<false | ConfirmationQuestion>>);
  /**
   * Looks at what the record rests on, right before it goes: a colleague can change that while the user is being asked.
   * False: he thinks better of it.
   */
  confirmStillValid?(form: Form, app: FormServices): Promise<boolean>;
  /** What is said there beside what people look the record up for, or in its place: see framework/question/rules.ts. */
  confirmationRules?: readonly Says<LiveForm>[];
  /** In place of "Kaydet". */
  saveText?: string;
  /** The list that shows the record; if not given the one whose code ends in 0 where the form's ends in 1. */
  listScreen?: string | ((form: Form) => string);
  /** What that list is opened with, to show the record among those that it belongs to. */
  listProps?(form: Form): Record<string, unknown> | undefined;
  /**
   * What comes after a save, such as the question whether to print. 'newRecord': the form stays open for another new
   * record. Values: one more record is stored at once, the same but for these values. `refused`: why the server refused
   * the call, although the record is there.
   */
  afterSave?(
    reply: { key?: unknown; result?: any; msg?: string; refused?: readonly string[] },
    form: Form,
    app: AppServices,
    pressedButton?: string,
  ): Promise<Maybe<'newRecord' | Values>>;
}

export interface LineFormDefinition extends FormBase {
  title?: string;
  /** Values that the next new line starts with. */
  keptForNextLine?: string[];
}

export type { FieldDefinition };
