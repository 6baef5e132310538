import type { ComponentType } from 'react';
import type { ListFilterEntry, ListSortEntry } from '@/core/data';
import type { Key, Row } from '@/core/keys';
import type { Observable } from '@/core/observable';
import type { Right } from '@/core/rights';
import { translate } from '@/core/translate';
import type { Choice, FieldTypeMap } from '@/framework/rows/listFields';
import type { RowDesign } from '@/framework/rows/rowDesign';
import type { IconName } from '@/utils/images/icons';

export type { Choice } from '@/framework/rows/listFields';
/** Any row of a list. `defineList<Brand>(…)` gives a list's rows a type of their own. */
export type { Row };

export type Params = Record<string, unknown>;

/** One condition of a request, such as `['durum', '=', 'A']`. Members of `extra` are sent along with it. */
export type Condition = [
  field: string,
  operator: ListFilterEntry['operator'],
  value: unknown,
  extra?: Params,
];
/**
 * One condition, or several of which any (`OR`) or all (`AND`) hold: `{ OR: [{ AND: [['kod', 'A1']] }, …] }`. `[field,
 * text]` finds the fields that contain the text.
 */
export type SearchTree = { OR: SearchTree[] } | { AND: SearchTree[] } | unknown[];

/**
 * What one part of the app adds to a list's request: its definition, an option, a header or the opening screen.
 * `mergeParts` joins them.
 */
export interface RequestPart {
  /** All of them have to hold. */
  filters?: Condition[];
  /** Alternatives, which `filters` can't express. All trees have to hold. */
  searchTrees?: SearchTree[];
  /** Sent as the `params` of the server's method. */
  params?: Params;
  sorts?: ListSortEntry[];
  /** A fiscal period other than the user's, or all of them. */
  fiscalPeriod?: number | 'all';
  /** True if no row can match: the list stays empty and the server isn't asked. */
  matchesNothing?: boolean;
}

/** The rights to a list and to its records, usually `standardRights('scf.scf2200')`. */
export interface Rights {
  list?: Right;
  view?: Right;
  add?: Right;
  change?: Right;
  remove?: Right;
}

/** What the list was opened with. `parseScreenParams` makes it from the properties of the screen. */
export interface ListParams {
  /**
   * `list`: a tap opens the record. `pick`: a tap hands the row to the opening screen. `pickMany`: all selected rows
   * are handed over together.
   */
  mode: 'list' | 'pick' | 'pickMany';
  /** The opening screen's own conditions and sorts. */
  requestPart: RequestPart;
  /** The opening screen's fiscal period, if it isn't the user's. */
  fiscalPeriod?: number;
  /** What the list searches for at first. */
  searchText: string;
  /**
   * Lists what was stored last first, for a user who looks for his record. Each row shows these fields on top: the time
   * and, if given, an amount.
   */
  newestFirstWith?: readonly string[];
  /** The rows that were selected before, in the order of selection. */
  selectedRows: Row[];
  /** Receives every change of the selection while the list is open, if the opening screen wants that. */
  sharedSelection?: Observable<Row[]>;
  /** Parameters for the form of a record that is added here, such as the account that the list is about. */
  newRecordParameters?: Params;
  /** The opening screen's `parameters`, such as `{ dataScreen: account }`. */
  parameters?: any;
  /** All properties of the screen, as they were given. */
  props: Record<string, any>;
}

/** Opens a form for a new record, to change one, to view one, or for a new record with the values of another. */
export type OpenMode = 'New' | 'Modify' | 'View' | 'copy';

export interface RowChangeOptions<R = Row> {
  /**
   * Tells from the present record, null if it is deleted, whether a call without an answer was carried out. By default
   * the record has to have the values of `args.kart` or, if there are none, to be deleted.
   */
  isDone?(now: R | null): boolean;
  /** Shown if the server only says that a record was stored. */
  successText?: string;
}

/** What the user enters beside a row that he selects. Part of the row that is handed to the opening screen. */
export interface SelectedQuantity {
  /** The quantity; "" if it isn't entered yet. */
  selectedMiktar?: string | number;
  /** Key of the unit in which the quantity is given. */
  selectedBirim?: Key;
}

/** An open list, as the functions of its definition see it: what they can read, and what they can do. */
export interface ListContext<L = any> {
  componentId: string;
  dialect: Dialect;
  screenParams: ListParams;
  /** Which of the list's rights the user has. */
  rights: Record<keyof Rights, boolean>;
  /** What the definition's `load` has returned. In a tab that shows another list, the data of both. */
  loadedData: L;
  /** The chosen value of each option, by its key. */
  optionValues: Record<string, any>;
  /** The label of the tab that the rows are in. */
  tabLabel?: string;
  /** The fiscal period of the rows, if it isn't the user's. Screens that the list opens get it, too. */
  fiscalPeriod?: number;
  /** Grows whenever the first page has been read. A header that shows data of its own reads it again then. */
  readCount: number;
  hasRight(right: Right): boolean;
  /**
   * Sets what a header adds to the request, in place of what the same `owner` has set before. Reads the rows again if
   * that makes a difference.
   */
  setRequestPart(owner: string, part: RequestPart): void;
  /** Chooses these values of options, by key, as if the user had done so. Reads the rows again. */
  setOptions(values: Record<string, unknown>): void;
  /** Reads the rows again from the first page, without waiting for them. */
  reload(): void;
  /**
   * Calls a method of the server that changes or deletes the row's record, shows the outcome and reads the rows again.
   * Returns false, after telling the user, unless the change surely was stored.
   */
  sendRowChange<R extends Row>(
    row: R,
    method: string,
    args: Params,
    options?: RowChangeOptions<R>,
  ): Promise<boolean>;
  /** Returns whose the row is, and its amount: "Yılmaz Ltd · 1.250,00". For questions that name only its number. */
  describeRow(row: Row): string;
  /** Asks the user and, if he agrees, deletes the record on the server and reads the rows again. */
  confirmAndRemove(row: Row): Promise<void>;
  /** Opens the screen in which the user designs the list's rows, with this row as the example. */
  openRowDesigner(row: Row): void;
  /**
   * Opens the record's form, or shows why it can't be opened. `parameters` are given to the form, such as the kind of a
   * new slip.
   */
  openRecord(mode: OpenMode, row?: Row, parameters?: Params): void;
  /** Returns whether the app has a form for the row's record or, without a row, for a new one. */
  canOpenRecord(row?: Row): boolean;
  /** Lets the user choose from the row's menu, and runs that action. */
  openRowMenu(row: Row): void;
}

/**
 * A value, or a function that returns it for the open list. Whatever depends on the login, the date, rights or the
 * language has to be a function: definitions are made once, when the app starts.
 */
export type ValueOrGetter<T, L = any> = T | ((list: ListContext<L>) => T);
/** Returns the value, or what the function returns for this list. */
export const resolveValue = <T, L>(value: ValueOrGetter<T, L>, list: ListContext<L>): T =>
  typeof value === 'function' ? (value as (list: ListContext<L>) => T)(list) : value;

/** The value of an option's choice "all", which adds no condition. */
export const NO_RESTRICTION = 'hepsi';

/**
 * Something that the user can choose for a list, such as active or passive records, one branch, or another fiscal
 * period.
 */
export interface ListOption<L = any> {
  /** Names the option, and the field that it filters unless there is a `requestPart`. */
  key: string;
  title: string;
  /** `one` of the choices, which is the default, `many` of them, or a `switch` that is on or off. */
  control?: 'one' | 'many' | 'switch';
  /** Value and text of each choice, such as `[['A', 'Aktif'], ['P', 'Pasif']]`. */
  choices?: ValueOrGetter<Choice[], L>;
  /** Asks the server for the choices, whenever the options are shown. */
  fetchChoices?(list: ListContext<L>): Promise<Choice[]>;
  /** The value until the user chooses another. */
  initialValue?: ValueOrGetter<unknown, L>;
  /** True if the user sees the option but can't change it. */
  isLocked?: ValueOrGetter<boolean, L>;
  /** Returns what the chosen value adds to the request. By default a condition on the field `key`. */
  requestPart?(value: any, list: ListContext<L>): RequestPart;
  /**
   * True for options that say what the user may see, such as his branches. Searching "everywhere" leaves them as they
   * are.
   */
  limitsAccess?: boolean;
  /**
   * Applies the initial value to codes that are typed in a form as well, so that they find no passive records either.
   */
  appliesToTypedCodes?: true;
  /** The key of an option that is emptied when this one is chosen: either a warehouse or a group of warehouses. */
  clearsOption?: string;
  /** True if the choice is stored on the device for the next time. */
  isRemembered?: boolean;
  /** Has no effect while the user has conditions of his own. */
  ignoredWhenFiltered?: true;
  /** Has no effect while the list shows what a scanned code stands for. */
  ignoredWhenScanned?: true;
}

/**
 * Something that the user can do with a row, or with the list: an entry of a row's menu, of the add button or of the
 * toolbar.
 */
export interface ListAction<R = Row, L = any> {
  /** Identifies the action in its menu. `duzenle`, `incele`, `kopyala` and `sil` become buttons above the others. */
  key: string;
  text: string;
  icon?: IconName;
  /**
   * Who may use the action: a key, or the name of one of the list's own rights, such as `change`. By default everybody.
   */
  right?: Right | keyof Rights;
  /** The screen that the action opens. Without that screen in the app, the action isn't shown. */
  screen?: string;
  /** True if the action opens the record's form. Without such a form, the action isn't shown. */
  opensRecord?: boolean;
  /** The report that the action opens. Who may not read it doesn't see the action. */
  reportCode?: string;
  /**
   * Which state of its row `run` gets. `listed`: as the list shows it. `now`: read again from the server. By default an
   * action with a `right` that opens nothing gets the row as it is now, after the user has agreed to what has changed
   * in it; all others get it as listed.
   */
  rowState?: 'now' | 'listed';
  run(row: R, list: ListContext<L>): unknown;
}
/** Actions, or a function that returns those for one row. */
export type ListMenu<R = Row, L = any> =
  ListAction<R, L>[] | ((row: R, list: ListContext<L>) => ListAction<R, L>[]);

/**
 * The texts for a field's values, such as `{ A: 'Aktif', P: 'Pasif' }`. A function returns names by key, for fields
 * that hold one or several keys: "12,15".
 */
export type ValueTexts = Record<string, string> | (() => Record<string, string>);
/** Returns the text for each value, translated unless it is a name. Undefined if there are no texts. */
export const textsByValue = (texts: ValueTexts | undefined): Record<string, string> | undefined =>
  typeof texts === 'function'
    ? texts()
    : texts && Object.fromEntries(Object.entries(texts).map(([letter, word]) => [letter, translate._(word)]));

/**
 * Returns the translated text for a value, "Aktif" for 'A', or the value itself if it has none. Where `texts` is a
 * function, returns the names of all keys in the value: "Ayşe, Mehmet" for "12,15". Keys without a name are left out.
 */
export function formatWithTexts(value: unknown, texts: ValueTexts | undefined): unknown {
  if (typeof texts !== 'function') {
    const word = texts?.[String(value)];
    return word === undefined ? value : translate._(word);
  }
  const names = texts();
  return String(value ?? '')
    .split(',')
    .map(key => names[key])
    .filter(Boolean)
    .join(', ');
}

/**
 * Returns a copy of the row to be shown: with texts in place of values ("Aktif" for 'A'), and with its `shownValues`.
 * What is opened or picked has to be the row itself.
 */
export function rowWithTexts(
  row: Row,
  textsByField: Record<string, ValueTexts | undefined>,
  { shownValues }: Pick<RowDisplay, 'shownValues'> = {},
): Row {
  const shown = Object.entries(textsByField).map(([field, texts]) => [
    field,
    formatWithTexts(row[field], texts),
  ]);
  return { ...row, ...Object.fromEntries(shown), ...shownValues?.(row) };
}

/** How the rows of a list look. */
interface RowDisplay<R extends Row = Row> {
  /**
   * The layout until the user designs his own: `rowDesign(['kod #FF6D00 14 left', 'tarih 12 right'], ['aciklama'])`.
   */
  design: RowDesign<keyof R & string>;
  /** The field that names a row for tests and, without a `titleField`, for the user. */
  nameField?: keyof R & string;
  /** The field by which users know the record. Its menu and the question before it is deleted show it. */
  titleField?: keyof R & string;
  /** Types of fields that the server's field list doesn't describe: `{ tutar: 'numeric', tarih: 'date' }`. */
  fieldTypes?: { [F in keyof R]?: string };
  /** Fields that are emptied for users without a right: `{ 'per.per1000.01': ['maas'] }`. */
  hiddenWithoutRight?: Record<string, (keyof R & string)[]>;
  /** Texts that are shown in place of values: `{ durum: { A: 'Aktif', P: 'Pasif' } }`. */
  valueTexts?: { [F in keyof R]?: ValueTexts };
  /** Returns values that are shown in place of the server's, such as a quantity in another unit. */
  shownValues?(row: R): Partial<R>;
  /** Columns whose texts are only found in the record's form. They are read from its template on the server. */
  valueTextsFromForm?: { columns: (keyof R & string)[]; template: [name: string, type: string] };
  /** Returns the row's background colour, undefined for the usual one. */
  backgroundColor?(row: R): string | undefined;
  /** Returns a letter for the coloured badge at the row's edge, undefined for no badge. */
  badge?(row: R): string | undefined;
  /**
   * The kind under which the server stores the record's photos, such as `scf_stokkart`. A tap on the row's picture
   * shows them. If a function returns undefined, rows have no pictures.
   */
  photoKind?: string | (() => string | undefined);
  /** Draws the picture at the row's start, where the server's rows have none. */
  thumbnail?: ComponentType<{ row: R }>;
  /** Returns what identifies a row, where `_key` isn't unique because rows come from several tables. */
  identityOf?(row: R): string;
  /** Drawn below the row's fields. */
  footer?: ComponentType<{ row: R; list: ListContext }>;
}

/**
 * The form that shows a row's record, and who may open it how. Forms that several areas open are in framework/records.
 */
export interface RecordForm<R = any, L = any> {
  screen: string;
  title: string;
  /** Returns a more exact title for a form that is opened with these parameters; undefined for `title`. */
  kindTitle?(parameters: Params): string | undefined;
  /** Name of the form's template on the server, if it isn't the screen's. */
  template?: string;
  /** Returns what the form is opened with. `row` is undefined for a new record. */
  parameters?(row: R | undefined, list: ListContext<L>): Params;
  /** Rights to view and to change the record, if they aren't the list's. */
  rights?: Pick<Rights, 'view' | 'change'>;
  /** Returns the right that copying this row needs, besides the list's right to add. */
  addRight?(row: R): Right;
  /** Reasons why a record can't be changed. Only the first that applies counts. */
  locks?: RecordLock<R>[];
  /** The right to change approved records. */
  changeApprovedRight?: Right;
  /** The right to change records that are marked as locked; `false` for nobody. */
  changeLockedRight?: Right | false;
  /** Returns the record to open, where a listed row isn't the record itself. */
  recordOfRow?(row: R): Row;
}

/**
 * Returns false or undefined for a record that can be changed. Otherwise the reason, "" for none, and what it forbids.
 * `look`: the form opens read-only. `change`: its fields can't be changed. `lines`: its lines can't be changed.
 */
export type RecordLock<R = any> = (
  row: R,
  rights: { canChangeApproved: boolean; canChangeLocked: boolean },
) => [message: string | string[], ...closed: ('look' | 'change' | 'lines')[]] | false | undefined;

/** What a list shows and can do. A tab, or the functional version of a list, may replace any of it. */
export interface ListBody<R extends Row = Row, L = any> {
  title: ValueOrGetter<string, L>;
  /** The server's method that returns the rows, such as `scf_marka_listele`. */
  method: string;
  /**
   * Code of the server's list of fields to sort and filter by, if it isn't the list's own. `false` if the server has
   * none.
   */
  fieldListCode?: string | false;
  /** The name under which the row design, sorts and filter are kept, if it isn't the list's code. */
  storageName?: string | ((params: ListParams) => string);
  /** The name under which saved filters and the chosen search fields are kept, if it isn't the list's code. */
  filterStorageName?: string;
  rights: Rights;
  /** Sent as `params` when the server is asked for fields and saved filters. */
  fieldListParams?: Params;
  /** Conditions that always apply. */
  baseRequest?: ValueOrGetter<RequestPart, L>;
  /**
   * What the user can choose. The options of a list with tabs apply to all of them, and are shown before a tab's own.
   */
  options?: ListOption<L>[];
  /** `false` if there is nothing to choose, not even search fields: the button is left out. */
  hasOptionsPage?: false;
  /**
   * Fields in which a typed text is searched until the user chooses others. By default the text fields of the row's
   * design.
   */
  searchFields?: (keyof R & string)[];
  /** Returns the request for a typed text, where "one of the fields contains the text" isn't enough. */
  createSearch?(
    text: string,
    searched: { fields: string[]; types: FieldTypeMap },
    list: ListContext<L>,
  ): RequestPart;
  /**
   * Returns conditions for texts with a meaning of their own, such as a day; undefined for ordinary texts. If no row
   * matches, the text is searched for as usual. Not called once the user has chosen search fields.
   */
  interpretText?(text: string, list: ListContext<L>): Condition[] | undefined;
  /**
   * Returns a condition for the rows that a typed text names exactly, such as by their code. These rows come first,
   * wherever they would stand otherwise.
   */
  exactMatch?(text: string, list: ListContext<L>): Condition | undefined;
  /** What a scanned code means. Without it the list has no button for the camera. */
  scan?: {
    /** What the user can scan, such as `['Barkod', 'Seri']`; the first one until he chooses. */
    codeTypes?: string[];
    /** Typed texts that are treated as codes. Numbers with eight or more digits always are. */
    typedCodePattern?: RegExp;
    /**
     * Returns the conditions for the rows that a code stands for, or a text that says why there are none. May ask the
     * server.
     */
    interpretCode(
      code: string,
      codeType: string,
      list: ListContext<L>,
    ): RequestPart | string | Promise<RequestPart | string>;
    /**
     * Asks the server for the key, unit and quantity that a code stands for, such as a whole box. The row with this key
     * is then picked with that unit and quantity.
     */
    fetchQuantity?(code: string): Promise<Partial<R> | undefined>;
    /** Shown if no row matches the code. */
    notFoundText?: string;
  };
  row: RowDisplay<R>;
  /**
   * The form that opens when the user taps, changes, copies, views or adds. A function where rows are of several kinds.
   */
  record?: RecordForm<R, L> | ((row: R | undefined, list: ListContext<L>) => RecordForm<R, L> | undefined);
  /**
   * What a tap does instead of opening the record to change it: `viewOnTap`, `openMenuOnTap` or `screenAction(…)`.
   * `null`: nothing.
   */
  tapAction?: ListAction<R, L> | null;
  /** By default copy, view and delete, as far as the list has them, and the design of rows. */
  rowMenu?: ListMenu<R, L>;
  /** Reports about a row. */
  reports?: ListMenu<R, L>;
  /** Actions of the add button. By default it adds a record; several actions open a menu. */
  addMenu?: ListMenu<void, L>;
  /** Icons in the bar at the top, for what concerns the whole list. */
  toolbar?: ListMenu<void, L>;
  /** Label and icon of the add button, if its actions don't add anything. */
  addButton?: { label: string; icon: IconName };
  /** How a record is deleted. Without it the user can't. */
  remove?: {
    method: string;
    /** What the question calls the record, such as "Fatura". */
    entityName: string | ((row: R) => string);
    /** Returns the key that is sent, where a listed row isn't the record itself. Nothing is sent if it is undefined. */
    keyOf?(row: R): unknown;
    /** Returns what would be deleted along with the record, such as "Kalem: 3", to be shown in the question. */
    describeContents?(row: R): string | undefined | Promise<string | undefined>;
    /**
     * Asks a second question, after the user has agreed. Returns the `params` of the call; undefined if he gives up.
     */
    askParams?(row: R, list: ListContext<L>): Promise<Params | '' | undefined>;
  };
  /** How rows are picked for the screen that has opened the list. */
  pick?: {
    /** Returns why a row can't be picked; undefined if it can. */
    refusalReason?(row: R, list: ListContext<L>): string | undefined;
    /**
     * Returns the first quantity and the units (`selectedMiktar`, `birimList`) of a row that was just selected, where
     * it isn't a product or service, which get theirs anyway. Undefined: the row takes no quantity.
     */
    quantityWhenSelected?(row: R, list: ListContext<L>): Partial<Row> | undefined;
    /**
     * Returns the first quantity and the units of any row, for lists in which the user enters a quantity beside each
     * row instead of selecting rows.
     */
    quantityOfEveryRow?(row: R, list: ListContext<L>): Partial<Row>;
    /** Returns what is shown of the selected rows beside "Tamam", such as their total. '' shows nothing. */
    describeSelection?(rows: (R & SelectedQuantity)[], list: ListContext<L>): string;
    /**
     * Returns what is handed to the opening screen, if it isn't the rows. A text is shown to the user instead, and the
     * list stays open.
     */
    createAnswer?(rows: (R & SelectedQuantity)[], list: ListContext<L>): unknown;
  };
  /** Drawn above the rows. A header can restrict them with `list.setRequestPart`. */
  headers?: ComponentType<{ list: ListContext<L> }>[];
}

/** One tab of a list: what it does differently from the list's definition. */
export type ListTab = Partial<ListBody<any, any>> & {
  label: string;
  /** Screen name of another list whose rows, options and search the tab shows. Its records open read-only. */
  listScreen?: string;
  /** Returns false to leave the tab out. Tabs without a right or without a screen are left out anyway. */
  isShown?(params: ListParams): boolean;
};

/** A complete list, for `defineList`. */
export interface ListDefinition<R extends Row = Row, L = any> extends ListBody<R, L> {
  /** The ERP's code for the list, such as `Scf2190`. */
  code: string;
  /**
   * Fetches or asks what is needed before the first page, and returns it for `list.loadedData`. Throws
   * `ListUnavailable` to close the list, `ListNotLoaded` to offer another try.
   */
  load?(list: ListContext<L>): Promise<L>;
  tabs?: ListTab[];
  /** What the list does differently when it is opened as `<code>Functional`, its second version. */
  functional?: Partial<ListBody<R, L>>;
}

/** Thrown by `load` if the list can't be used. Its text is shown, and the list closes. */
export class ListUnavailable extends Error {}
/** Thrown by `load` if something is missing because the server didn't answer. The user can try again. */
export class ListNotLoaded extends Error {}

/**
 * How a list writes its requests. The server has two kinds of lists, which expect filters, sorts and "all" differently.
 */
export type Dialect = 'class' | 'functional';
