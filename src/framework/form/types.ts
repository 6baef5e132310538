import type { ComponentType } from 'react';
import type { Key } from '@/core/keys';
import type { Observable } from '@/core/observable';
import type { CallOutcome, ServerCall } from '@/core/webservice';
import type { AppServices, UserDefaults } from '@/framework/appServices';
import type { ScanMode } from '@/framework/barcode/scanModes';
import type { ConfirmationRule } from '@/framework/question/confirmationRules';
import type { ConfirmationQuestion } from '@/framework/question/saveConfirmation';
import type { RowDesign } from '@/framework/rows/rowDesign';
import type { SearchResult } from '@/framework/sending/sendOnce';
import type { IconName } from '@/utils/images/icons';
import type { BarcodeBar } from '../barcode/BarcodeBar';
import type { Origins } from './origins';
import type { FieldDefinition, Page } from './template';

/**
 * Values of a record, by value name. A name that begins with $ is only used in the form and never sent to the server.
 */
export type Values = Record<string, any>;

/**
 * Values of a form for records of type `R`, by value name. A value that nobody has entered is missing, one that was
 * emptied is null. Names that begin with $ are the form's own. Without a type for `R` any name is accepted.
 */
export type FormValues<R> = { [F in keyof R]?: R[F] | null } & { [formOnly: `$${string}`]: any };
/** Name of a value: a field of the record, or one of the form's own. */
export type ValueName<R> = (keyof R & string) | `$${string}`;
/** Values of one line of `Lines`, the type of a field that holds lines. */
export type LineValues<Lines> = FormValues<LineOf<Lines>>;
type LineOf<Lines> = Lines extends readonly unknown[] ? Lines[number] : any;
/** The same as `FormValues` where values are set. Of a linked record, the key is enough. */
export type NewValues<R> = {
  [F in keyof R]?: (F extends `_key_${string}` ? R[F] | Key : R[F]) | null;
} & { [formOnly: `$${string}`]: any };

/** What a function returns that may also end without a `return`. */
// biome-ignore lint/suspicious/noConfusingVoidType: a rule without a return statement is a rule that changes nothing
export type Maybe<T> = T | undefined | void;

/**
 * Who set a value. 'user': the user; 'form': a rule, or an initial value of a new record; 'load': it stood in the
 * stored record.
 */
export type ChangedBy = 'user' | 'form' | 'load';

/**
 * What rules, checks and `fieldStates` may read of an open form or line form. They don't write to it: they return what
 * shall change.
 */
export interface Form<R = Values, Parent = Values> {
  /** 'Modify' is also the mode of a copy (see `isCopy`). */
  readonly mode: 'New' | 'Modify' | 'View';
  /** The form makes a new record out of a stored one. */
  readonly isCopy: boolean;
  /** Name of the screen template that the form was opened with, such as "scf1301a". A form can have several. */
  readonly templateName: string;
  /** In a line form: the line's index among the lines. For a new line that is the number of lines. */
  readonly lineIndex: number;
  /** The present values, as the user and the rules have set them. */
  readonly values: FormValues<R>;
  /** The record as the server sent it; {} for a new one. */
  readonly record: FormValues<R>;
  /** The list row from which the form was opened; {} if there is none. */
  readonly row: Values;
  /** What the opening screen handed over as `parameters`. */
  readonly screenParams: Values;
  /** Whether leaving the form now would lose something that the user has done. */
  readonly hasUnsavedChanges: boolean;
  /**
   * Returns the present lines of a tab, with those that won't be sent; [] if there is no such tab. `linesField`: the
   * record's field that holds them, such as "m_kalemler".
   */
  lines<F extends keyof R>(linesField: F): LineValues<R[F]>[];
  /** In a line form: the form that the line belongs to. */
  readonly parentForm?: Form<Parent>;
  /**
   * Returns which of these values the user has set last, since the form was opened. Undefined if none, or if rules have
   * replaced them since.
   */
  lastSetByUser(...names: string[]): string | undefined;
  hasRight(right: string): boolean;
  /** Returns a company parameter by its key, such as "scf.sif.lot.lotdepomiktari". */
  parameter(key: string): any;
  readonly defaults: UserDefaults;
}

/**
 * The form as its own controls have it, which may also change it. Read its values through `useForm`, so that the
 * control is drawn again after changes.
 */
export interface LiveForm<R = Values, Parent = Values> extends Form<R, Parent> {
  /** Grows with every change of the form. */
  readonly revision: Observable<number>;
  /** Definitions of the fields that are shown at present. */
  readonly shownFields: readonly FieldDefinition[];
  /**
   * Sets a value as if the user had typed it and left the field, so the rules run. `row`: the list row that was picked
   * in a lookup.
   */
  setAsUser(field: string, value: unknown, row?: Values): void;
  /**
   * Runs the rules for an event that isn't a change of a value, such as 'press:<key>' for a button, without waiting for
   * their answers. See `FieldRule.on`.
   */
  emit(event: string, value?: unknown): void;
}

/** A button or menu entry of a form. Pressing it runs the rules that have 'press:<key>' in `on`. */
export interface FormAction<R = Values> {
  key: string;
  text: string;
  /** What screen readers say in place of `text`. */
  accessibilityLabel?: string;
  /** Shown in place of `text` where the screen is narrow. Only for buttons. */
  icon?: IconName;
  color?: string;
  isShown?(form: Form<R>): boolean;
  /** It changes nothing, so it is also offered while the record can't be changed. */
  worksInViewMode?: true;
  /** The button saves the form as "Kaydet" does. `afterSave` gets its key as `pressedButton`. */
  savesForm?: true;
}

/**
 * An entry in the menu of a line. Its rule gets the line as `change.value` and the line's index as `change.lineIndex`.
 */
interface LineAction<L = Values, R = Values> extends Omit<FormAction, 'isShown'> {
  isShown?(line: FormValues<L>, form: Form<R>): boolean;
}

/** What checks may call: the app's services, and a way to open the line form. */
export interface FormServices extends AppServices {
  /** Opens the line form for a new line and waits. Returns true if the user has added the line. */
  addLine(linesField: string): Promise<boolean>;
}

/** The change or event for which a rule runs. */
export interface FieldChange {
  /** Name of the changed value, a tab's `linesField`, or the event, such as 'open' or 'press:<key>'. */
  field: string;
  value: any;
  by: ChangedBy;
  /** The list row that was picked, if the field is a lookup. */
  row?: Values;
  /** Index of the line whose menu entry was pressed. */
  lineIndex?: number;
}

/** What shall change in the form. Returned by rules. */
export interface FormPatch<R = Values> {
  /** New values: { miktar: '1', aciklama: null }. null empties a value; undefined removes it, so that it isn't sent. */
  set?: NewValues<R>;
  /**
   * Sets none of the values in `set` if the user has changed one of them since the rule began, such as a currency and
   * its rate.
   */
  allOrNothing?: true;
  /**
   * Replaces also what the user has typed since the rule began, because he typed it for something else, such as another
   * currency.
   */
  overridesUser?: true;
  /**
   * A second patch that follows when the server has answered; `set` has what is known at once. With `allOrNothing`,
   * both must set the same values.
   */
  later?: Promise<Maybe<FormPatch<R>>>;
  /** By `linesField`: all new lines, or a function that returns the values to change in a line (undefined: none). */
  lines?: {
    [F in keyof R]?:
      | NewValues<LineOf<R[F]>>[]
      | ((line: LineValues<R[F]>, index: number) => NewValues<LineOf<R[F]>> | undefined);
  };
  /** By `linesField`: values that the next new line starts with. */
  newLineValues?: { [F in keyof R]?: NewValues<LineOf<R[F]>> };
  /** The record as the server has it now. The form takes over its lines and keeps the user's changes to them. */
  storedRecord?: Values;
  /** A list row. Its record is loaded into the form in place of the present one, after a save that is under way. */
  recordToLoad?: Values;
  /**
   * Called before `recordToLoad` is loaded, to ask the user whether he wants to keep the present record. If it returns
   * values, they are set and nothing is loaded.
   */
  askToStay?: () => Promise<Maybe<NewValues<R>>>;
  /** The record can't be changed from now on. */
  makeReadOnly?: true;
  /** Closes the form without saving and without a question. */
  closeForm?: true;
}

/**
 * What the form does after a change: { on: 'miktar', run: ({ values }) => ({ set: { tutar: … } }) }. If a rule runs
 * again before its answer has come, only the newer answer counts. Values that the user has set since the rule began
 * stay, unless the patch has `overridesUser`.
 */
export interface FieldRule<R = Values, Parent = Values> {
  /**
   * Runs after changes of these values, or of a tab's lines (by its `linesField`). Also for events: 'open' (the form
   * was opened), 'day' (a new day has begun), 'missing' (a save lacks required fields), 'tab:<page>' (the user has
   * turned to it), 'press:<key>' (a button), 'scan' (a barcode).
   */
  on: string | string[];
  /**
   * A rule always runs for the user's changes. 'form': also for changes by the form itself; 'load': for those, and for
   * the values of an opened record.
   */
  alsoRunsFor?: ChangedBy;
  /** Lookups that the rule's answer fills. They show that they are waiting for it. */
  fillsLookups?: string[];
  /**
   * Further values from which the answer is computed. What the user has changed later than all of them is newer than
   * the answer, and stays.
   */
  dependsOn?: string[];
  /** Returns what shall change in the form, at once or as a promise; undefined changes nothing. */
  run(
    form: Form<R, Parent>,
    app: AppServices,
    change: FieldChange,
  ): Maybe<FormPatch<R>> | Promise<Maybe<FormPatch<R>>>;
}

/**
 * Values that are computed from each other, such as an amount in two currencies. The value that was set last stays and
 * the others are computed from it. Opening a record computes nothing.
 */
export interface LinkedFields<R = Values, Parent = Values> {
  /** Names of all these values, also of those that nobody can type. */
  fields: string[];
  /** Values that are needed to compute them but never computed themselves, such as the rate. */
  dependsOn?: string[];
  /**
   * In a stored record nobody knows what was set last. Then the others are computed from the first of these that isn't
   * 0.
   */
  defaultSources?: string[];
  /** Fields that show the same thing in another way: { yerelborc: 'borc' }. If "borc" is locked, so is "yerelborc". */
  aliases?: Record<string, string>;
  /** Whether the values are linked at present. If not given, they always are. */
  applies?(form: Form<R, Parent>): boolean;
  /**
   * Returns the values that follow from the given ones. `given`: names of the values that were set and not computed,
   * the latest first. `origins`: who set which value, in case typed values count more.
   */
  compute(form: Form<R, Parent>, given: readonly string[], origins: Origins): NewValues<R> | undefined;
  /**
   * Returns why this value doesn't fit the others, when the user has typed all of them. The save is stopped with this
   * text.
   */
  describeMismatch?(form: Form<R, Parent>, name: string): string | undefined;
}

/** How a field differs from the server's template at present. Whatever isn't given stays as in the template. */
export interface FieldState {
  /**
   * false hides the field. Its value is still sent if the field was shown before or a rule has set it;
   * 'hiddenAndNotSent' never sends it.
   */
  shown?: boolean | 'hiddenAndNotSent';
  locked?: boolean;
  /** 'amount': must be filled, and not with 0. */
  required?: boolean | 'amount';
  /** false: there is no button that empties the field. */
  clearable?: boolean;
  title?: string;
  /** Replaces the control, such as 'text', 'combo', 'lookup' or 'numeric'. */
  widgetType?: string;
  choices?: [key: any, label: string][];
  /** Other texts for some of the choices, by key. */
  choiceTexts?: Record<string, string | undefined>;
  /** Only for numbers. */
  decimals?: number;
  /** The list in which the user picks a record. */
  lookupScreen?: string;
  /** The field of the picked row that is shown. */
  lookupField?: string;
  /** Fields of the picked row that are shown below it. */
  lookupInfoFields?: string[];
  /** Restricts that list: [['durum', '=', 'A']]. */
  lookupFilter?: [field: string, operator: string, value: any][];
  /** Further parameters for that list. For the list of accounts, `true` also offers prospects. */
  lookupParams?: Values | true;
  /** Shows a button with this text beside the field. Pressing it emits 'press:<value name>'. */
  buttonLabel?: string;
  /** What the server needs to draw the next document number: filters, subekey, depokey, kategori, oneki. */
  numberSeries?: Values;
}
/** By value name, whole field name ("scf_fis.tarih") or 'tab:<page name or linesField>'. */
export type FieldStates<R = Values> = { [F in keyof R]?: FieldState } & {
  [other: `$${string}` | `tab:${string}` | `${string}.${string}`]: FieldState | undefined;
};

/**
 * Why a record can't be saved: a text to show, with the field that it is about if there is one. true: stop without a
 * message, because the user knows why. Undefined: nothing is wrong.
 */
export type SaveBlocker = Maybe<string | true | { text: string; field: string }>;
/**
 * 'requiredFields' checks that required fields are filled; 'press:<key>' runs a button's rules first; a function
 * returns what is wrong.
 */
export type SaveCheck<R = Values, Parent = Values> =
  | 'requiredFields'
  | `press:${string}`
  | ((form: Form<R, Parent>, app: FormServices) => SaveBlocker | Promise<SaveBlocker>);

/** A tab of a form that holds lines, such as the products of a slip. */
export interface LinesTab<R = Values, F extends keyof R = keyof R> {
  /** The record's field that holds the lines, such as "m_kalemler". */
  linesField: F;
  /** Name under which the form of a line is registered. Without it lines can only be looked at. */
  lineForm?: string;
  /**
   * Which lines of a stored record are sent when it is changed. 'changed' (if not given): new and changed ones;
   * 'changedOrNull': the same, with null in place of each other line; 'all': all; 'allWithEveryField': all, with every
   * field that was read, for servers that replace the stored lines.
   */
  linesToSend?: 'changed' | 'changedOrNull' | 'all' | 'allWithEveryField';
  /**
   * The field in which the keys of removed lines are sent; "m_silinecek_kalemler" for "m_kalemler" if not given. false:
   * they aren't sent.
   */
  removedKeysField?: string | false;
  /** Shown after the user has removed a line. */
  removedMessage?: string;
  /** Whether the user can add lines; true if not given. */
  mayAdd?: boolean | ((form: Form<R>) => boolean);
  /** Further entries in the menu of each line. */
  lineActions?: LineAction<LineValues<R[F]>, R>[];
  /** Key of the action that a tap on a line runs, instead of opening the line form. */
  tapAction?: string;
  /** Key of the action that the button "YENİ EKLE" runs, instead of opening the line form. */
  addAction?: string;
  /** Returns the lines that a new record starts with. */
  initialLines?(form: Form<R>): NewValues<LineOf<R[F]>>[];
  /** Whether a line has yet to be filled in. "YENİ EKLE" opens such a line instead of adding another one. */
  isUnfilled?(line: LineValues<R[F]>): boolean;
  /** Returns why a line can't be removed, as a text to show; true if the user needs no text. Undefined: it can. */
  findRemovalProblem?(index: number, line: LineValues<R[F]>, form: Form<R>): Maybe<string | true>;
  /**
   * By right: the values that a user without this right doesn't see in stored lines. In the line's own form
   * `fieldStates` has to hide them.
   */
  hiddenWithoutRight?: Record<string, string[]>;
  /** The server computes the lines, so nobody has entered them. */
  isComputed?: true;
  /** Whether the line can't be changed. It can still be opened and removed. */
  isLocked?(line: LineValues<R[F]>, form: Form<R>): boolean;
  /** Whether the line is left out of what is sent. */
  isNotSent?(line: LineValues<R[F]>): boolean;
  /**
   * Returns the values that a line of a copied record has in place of its source's: { miktar: '0' }. undefined leaves a
   * value out.
   */
  valuesInCopy?(line: LineValues<R[F]>, index: number, form: Form<R>): NewValues<LineOf<R[F]>>;
  /** The lines of a copied record are sent with the keys of the source's lines. */
  keepsKeysInCopy?: true;
  /** Returns further texts that a line's card can show, by name. */
  cardTexts?(line: LineValues<R[F]>): Values;
  /**
   * What a line's card shows until the user designs his own: a design, or only the names of its fields. If not given,
   * the first fields of the line.
   */
  card?: RowDesign | string[];
  /** Other texts for choices on the cards: { oranlama: { CP: 'X' } }. */
  choiceTexts?: Record<string, Record<string, string>>;
}

/** The tabs of a form: for each field of `R` that holds lines, one of its own type. */
export type LinesTabOf<R> = { [F in keyof R]-?: LinesTab<R, F> }[keyof R];

/** What the definitions of forms and line forms share. */
export interface FormBase<R = Values, Parent = Values> {
  code: string;
  /** Changes the server's template in place, once before the form is shown: adds, moves or removes fields and pages. */
  adaptPages?(pages: Page[], form: Form<R, Parent>): void;
  /** Returns the values that a new record or line starts with. They count more than the template's defaults. */
  initialValues?(form: Form<R, Parent>): NewValues<R>;
  /** Names of values that start in a copy as in a new record. */
  resetInCopy?: string[];
  /** Returns how the present values change the fields: { tarih: { locked: true } }. Called after every change. */
  fieldStates?(form: Form<R, Parent>): FieldStates<R>;
  linkedFields?: LinkedFields<R, Parent>[];
  /**
   * Groups of values that only make sense together, each as one text: ['doviz dovizkuru']. A tab's `linesField` can be
   * among them. If the user and a colleague have changed any value of a group, all are taken from one of the two.
   * `linkedFields` are merged together anyway.
   */
  mergeTogether?: string[];
  rules?: FieldRule<R, Parent>[];
  tabs?: LinesTabOf<R>[];
  /**
   * What must hold before a save, checked in this order. Required fields are always checked, first if 'requiredFields'
   * isn't listed.
   */
  saveChecks?: SaveCheck<R, Parent>[];
  /** Returns what is sent, made from what the form would send. */
  prepareBody?(body: Values, form: Form<R, Parent>): Values;
  /**
   * The values by which people know a record, the most important first, such as the account and the amount. They are
   * shown first in view mode and in the question before a save. A tab's `linesField` stands for the sum of its lines.
   */
  leadingFields?: string[];
  /** Returns the title and text of a total that is shown beside "Kaydet", such as ['Toplam', '120,00']. */
  saveBarTotal?(form: Form<R, Parent>): Maybe<[title: string, text: string]>;
  /** Components of its own: 'bar' is shown above the fields, '<page name>' in place of that page's fields. */
  components?: Record<string, (props: { form: LiveForm<R, Parent> }) => React.ReactNode>;
  /** Controls of its own, by value name. They get the same props as those in controls.tsx. */
  controls?: Record<string, ComponentType<any>>;
  /**
   * Shows the barcode bar on this page or tab. Each code runs the rules for 'scan' with the entry as `change.value`. A
   * code for which no rule returns a patch is shown as not accepted.
   */
  barcodeBar?: { page: string; bar: typeof BarcodeBar; modes?: (string | ScanMode)[]; quantity?: boolean };
  /** Entries of the form's menu. */
  menuActions?: FormAction<R>[];
  /** Buttons beside "Kaydet". */
  buttons?: FormAction<R>[];
  /** Users without this right can't change dates and times. They can only fill in a required one that is empty. */
  changeDateRight?: string;
}

/** A record as its form needs it: the same fields, some of them written in another way. */
export type ConvertedRecord<R> = { [F in keyof R]?: any } & { [formOnly: `$${string}`]: any };

/** Which record a form was opened for. */
export interface FormTarget {
  /** Key of the record; undefined for a new one. */
  key: unknown;
  row: Values;
  screenParams: Values;
  /** The record is the source of a copy. */
  isCopy: boolean;
}

/** Name of a server method, called with { key }, or a function that calls the server. */
export type ReadCall = string | ((target: FormTarget, call: ServerCall) => Promise<CallOutcome>);
/** Name of a server method, called with { kart: body }, or a function that sends the body. */
export type WriteCall = string | ((body: Values, form: Form, call: ServerCall) => Promise<CallOutcome>);

/** How a form's record is read and written. */
export interface FormApi {
  /** Reads the record when the form is opened. Without it the row from which the form was opened is the record. */
  read?: ReadCall;
  /**
   * Reads the stored record again before a change is sent, to find what colleagues have changed. Only needed if `read`
   * isn't the usual `…_getir`.
   */
  readLatest?: ReadCall;
  add: WriteCall;
  /** Stores a changed record; `add` if not given. */
  change?: WriteCall;
  /** Stores a copy; `add` if not given. */
  copy?: WriteCall;
  /**
   * Finds out whether an earlier save without an answer was stored. Only needed if that made no record that `read`
   * finds.
   */
  findSent?(target: FormTarget, call: ServerCall): Promise<SearchResult | undefined>;
}

/** Pages that a definition makes itself, or the server's answer if that failed. */
type PagesOrFailure = Maybe<Page[] | CallOutcome<Page[]>>;

export interface FormDefinition<R = Values> extends FormBase<R> {
  title: string;
  /**
   * Name and type of the server's screen template: ['scf1301a', 'Form']. Or pages of its own, made with `page` and
   * `field` of template.ts.
   */
  template:
    | [name: string, type: string]
    | Page[]
    | ((target: FormTarget, app: AppServices) => PagesOrFailure | Promise<PagesOrFailure>);
  /** Names of other templates that the opening screen may ask for as `templateType`. */
  otherTemplates?: string[];
  /** 'scf_marka' stands for the methods scf_marka_getir, scf_marka_ekle and scf_marka_guncelle. */
  api: string | FormApi;
  /** Returns the key of the record to open. If not given, that is the row's `_key`. */
  recordKey?(row: Values, screenParams: Values): unknown;
  /** The record can never be changed, because the server computes it. */
  viewOnly?: true;
  /** Returns the record as the form needs it. Called whenever the record was read. */
  convertRecord?(record: Values, app: AppServices): ConvertedRecord<R> | Promise<ConvertedRecord<R>>;
  /** Names of values that are empty in a copy. Documents have `resetCopy` in documents/form/initialValues.ts for this. */
  emptiedInCopy?: ValueName<R>[];
  /**
   * Reasons for which a record can't be changed: a function that returns something true, and title and text of the
   * message. Copies are only locked if `copies` is true.
   */
  locks?: [when: (form: Form<R>) => unknown, title: string, text: string, copies?: true][];
  /**
   * Returns what the user still has to do for a record that was stored while the app was closed, such as a second
   * record that wasn't made.
   */
  describeUnfinished?(values: FormValues<R>): Maybe<string>;
  /** A new record takes its `initialValues` again as time goes on, except those that the user has set. */
  followsClock?: true;
  /**
   * By default the user is asked before unsaved changes are lost. 'never': he isn't, and no draft is stored; 'always':
   * also when he has typed nothing into a new record.
   */
  leaveQuestion?: 'never' | 'always';
  /**
   * What the record does must not happen twice, such as a check-out. So a draft that may already be saved is restored
   * without asking: a user who discards it would do the same again.
   */
  isOnce?: true;
  /**
   * The question before a save. false: none; 'onlyWithWarnings': only if there are warnings; a function returns the
   * question, or false for none.
   */
  saveQuestion?:
    | false
    | 'onlyWithWarnings'
    | ((
        form: Form<R>,
        app: AppServices,
      ) => Maybe<false | ConfirmationQuestion> | Promise<Maybe<false | ConfirmationQuestion>>);
  /**
   * Called right before sending, to check what may have changed while the user was being asked, such as a balance.
   * Returns false if the user decides not to save.
   */
  confirmStillValid?(form: Form<R>, app: FormServices): Promise<boolean>;
  /**
   * What the question before a save shows besides `leadingFields`, or in their place. See framework/question/confirmationRules.ts.
   */
  confirmationRules?: readonly ConfirmationRule<LiveForm<R>>[];
  /** Text of the save button; "Kaydet" if not given. */
  saveText?: string;
  /**
   * The list in which the user can find the saved record. If not given, the screen whose code has 0 in place of the
   * form's last 1: Scf1300 for Scf1301.
   */
  listScreen?: string | ((form: Form<R>) => string);
  /** Returns what that list is opened with, such as a filter. */
  listProps?(form: Form<R>): Record<string, unknown> | undefined;
  /**
   * Called after a save, for example to offer a print. 'newRecord' keeps the form open for another new record. Values
   * save one more record at once, which differs only in them. `refused`: why the server refused the call, although the
   * record is stored. `pressedButton`: key of the button that saved.
   */
  afterSave?(
    reply: { key?: unknown; result?: any; msg?: string; refused?: readonly string[] },
    form: Form<R>,
    app: AppServices,
    pressedButton?: string,
  ): Promise<Maybe<'newRecord' | FormValues<R>>>;
}

export interface LineFormDefinition<R = Values, Parent = Values> extends FormBase<R, Parent> {
  title?: string;
  /** Names of values that the next new line takes over. */
  keptForNextLine?: string[];
}

export type { FieldDefinition };
