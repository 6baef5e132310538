import type { ComponentType } from 'react';
import type { ListFilterEntry, ListSortEntry } from '@/core/data';
import type { Row } from '@/core/keys';
import type { Observable } from '@/core/observable';
import { translate } from '@/core/translate';
import type { Choice, FieldTypeMap } from '@/framework/rows/listFields';
import type { RowDesign } from '@/framework/rows/rowDesign';

export type { Choice } from '@/framework/rows/listFields';
/** Lists that know their fields say so: defineList<Brand>(...). */
export type { Row };

export type Params = Record<string, unknown>;

/** Field, operator, value; members that only this condition carries may follow. */
export type Condition = [
  field: string,
  operator: ListFilterEntry['operator'],
  value: unknown,
  extra?: Params,
];
/** A search tree: {OR: [...]}, {AND: [...]}, [field, text] or [field, operator, value]. */
export type SearchTree = { OR: SearchTree[] } | { AND: SearchTree[] } | unknown[];

/** What one owner adds to a request. The request is the sum of all parts; only its owner changes a part. */
export interface RequestPart {
  filters?: Condition[];
  searchTrees?: SearchTree[];
  params?: Params;
  sorts?: ListSortEntry[];
  /** Another period than the session's, or all of them. */
  fiscalPeriod?: number | 'all';
  /** Nothing can match: no request is made. */
  matchesNothing?: boolean;
}

/** A permission key, `true` for everybody, or left out for nobody. */
export type Right = string | true | undefined;
export interface Rights {
  list?: Right;
  view?: Right;
  add?: Right;
  change?: Right;
  remove?: Right;
}

/** How this list was opened, whoever opened it. */
export interface ListParams {
  mode: 'list' | 'pick' | 'pickMany';
  /** What the opener restricts the list to. */
  requestPart: RequestPart;
  /** The period of the list that this one was opened from, where it isn't the session's. */
  fiscalPeriod?: number;
  searchText: string;
  /** What was stored last comes first, whatever the list's own order and filter, with these fields on top of its row. */
  newestFirstWith?: readonly string[];
  /** The rows chosen before, in the order of choosing. */
  selectedRows: Row[];
  /** What is being picked, where the opener keeps it. */
  sharedSelection?: Observable<Row[]>;
  /** What a record added here starts with: the account, say, whose list this is. */
  newRecordParameters?: Params;
  /** The field definition's own parameters, as the field carries them. */
  parameters?: any;
  /** Everything that was handed over, for the few lists that look closer. */
  props: Record<string, any>;
}

export type OpenMode = 'New' | 'Modify' | 'View' | 'copy';

/** What the functions of a definition can see and do. */
export interface ListContext<L = any> {
  componentId: string;
  dialect: Dialect;
  screenParams: ListParams;
  rights: Record<keyof Rights, boolean>;
  /** What `load` brought; in a tab that borrows a list, what that list's own `load` brought as well. */
  loadedData: L;
  /** The options' values, by key. */
  optionValues: Record<string, any>;
  /** Label of the tab that asks. */
  tabLabel?: string;
  /** The period of the rows where it isn't the session's. Whatever is opened from here keeps it. */
  fiscalPeriod?: number;
  /** Grows each time the first page has been read: a header that reads something itself follows it. */
  readCount: number;
  hasRight(right: Right): boolean;
  /** Replaces the part of one owner; the list loads again when it made a difference. */
  setRequestPart(owner: string, part: RequestPart): void;
  /** Chooses among the options, as the user does. */
  setOptions(values: Record<string, unknown>): void;
  reload(): void;
  /**
   * Sends a change of a row to the server, shows its text and reads the list again; false when it isn't known to be done.
   * `is`: how the record, null when it is gone, shows that it was done. By default it has what was sent or, where that
   * was no record, it is gone.
   */
  sendRowChange(
    row: Row,
    method: string,
    args: Params,
    isDone?: (now: Row | null) => boolean,
    /** What has happened, for servers that only say that a record was stored. */
    successText?: string,
  ): Promise<boolean>;
  /** Whose a row is and what it comes to, for questions that name its number. */
  describeRow(row: Row): string;
  /** Asks, deletes and loads again. */
  confirmAndRemove(row: Row): Promise<void>;
  openRowDesigner(row: Row): void;
  /** Opens the record; `parameters` say which kind a new one is. */
  openRecord(mode: OpenMode, row?: Row, parameters?: Params): void;
  /** Whether there is a form for the record. */
  canOpenRecord(row?: Row): boolean;
  /** Opens the row's menu. */
  openRowMenu(row: Row): void;
}

/** A value, or a function asked at each opening: what reads login, date, rights or language must be one. */
export type ValueOrGetter<T, L = any> = T | ((list: ListContext<L>) => T);
export const resolveValue = <T, L>(value: ValueOrGetter<T, L>, list: ListContext<L>): T =>
  typeof value === 'function' ? (value as (list: ListContext<L>) => T)(list) : value;

/** The choice that restricts nothing. */
export const NO_RESTRICTION = 'hepsi';

export interface ListOption<L = any> {
  key: string;
  title: string;
  control?: 'one' | 'many' | 'switch';
  choices?: ValueOrGetter<Choice[], L>;
  /** Choices that the server knows: read when the options are shown. */
  fetchChoices?(list: ListContext<L>): Promise<Choice[]>;
  initialValue?: ValueOrGetter<unknown, L>;
  /** Shown, but not to be changed. */
  isLocked?: ValueOrGetter<boolean, L>;
  /** Without it: a condition on the field `key`. */
  requestPart?(value: any, list: ListContext<L>): RequestPart;
  /** Limits what the user may see (a branch, a department): sent behind the user's own filter. */
  limitsAccess?: boolean;
  /** What the list begins with also says which records a typed code may mean: no passive ones, none of other branches. */
  appliesToTypedCodes?: true;
  /** The other one of two options of which only one holds: a choice in one clears the other. */
  clearsOption?: string;
  /** Remembered on the device. */
  isRemembered?: boolean;
  /** Without effect while the user's own filter is in force. */
  ignoredWhenFiltered?: true;
  /** The same for a code: its record is found in any case. */
  ignoredWhenScanned?: true;
}

export interface ListAction<R = Row, L = any> {
  key: string;
  text: string;
  icon?: string;
  right?: Right | keyof Rights;
  /** The screen that it opens: without it there is no entry. */
  screen?: string;
  /** It opens the list's record: without that form there is no entry. */
  opensRecord?: boolean;
  /** The report that it comes to: whoever may not read that one has no entry. */
  reportCode?: string;
  /**
   * Which state of the row the action gets. If not given, an action that changes the row at once gets it as the server
   * has it by then, after the user has agreed to what has changed. `now`: the same without that question, for actions
   * with rules of their own. `listed`: as the list shows it, for actions that read the record themselves or change
   * nothing.
   */
  rowState?: 'now' | 'listed';
  run(row: R, list: ListContext<L>): unknown;
}
export type ListMenu<R = Row, L = any> =
  ListAction<R, L>[] | ((row: R, list: ListContext<L>) => ListAction<R, L>[]);

/** Words for letters. A function has people's names and the like: a value holds several of their keys. */
export type ValueTexts = Record<string, string> | (() => Record<string, string>);
/** The letters that stand for words, as the user reads them. */
export const textsByValue = (texts: ValueTexts | undefined): Record<string, string> | undefined =>
  typeof texts === 'function'
    ? texts()
    : texts && Object.fromEntries(Object.entries(texts).map(([letter, word]) => [letter, translate._(word)]));

/** A value as the user reads it. */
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

/** A row's letters as words, for the eyes only: the row that is opened or picked keeps its letters. */
export function rowWithTexts(row: Row, textsByField: Record<string, ValueTexts | undefined>): Row {
  const shown = Object.entries(textsByField).map(([field, texts]) => [
    field,
    formatWithTexts(row[field], texts),
  ]);
  return { ...row, ...Object.fromEntries(shown) };
}

interface RowDisplay<R extends Row = Row> {
  /** The row as it looks until the user lays it out anew. */
  design: RowDesign<keyof R & string>;
  /** Names a row: to tests, and to people where they don't call it something else. */
  nameField?: keyof R & string;
  /** What people call it: in its menu and in the delete question. */
  titleField?: keyof R & string;
  /** Numbers, days and hours among the columns, where the server has no field list that says so. */
  fieldTypes?: FieldTypeMap;
  /** Emptied when a page arrives, for users without the right. */
  hiddenWithoutRight?: Record<string, (keyof R & string)[]>;
  /** Letters and keys shown as words; the row itself keeps them. */
  valueTexts?: { [F in keyof R]?: ValueTexts };
  /** Columns whose letters only the form of a record explains: the name and type of its screen template. */
  valueTextsFromForm?: { columns: (keyof R & string)[]; template: [name: string, type: string] };
  /** The row's background, by its state. */
  backgroundColor?(row: R): string | undefined;
  /** A coloured letter at the row's edge. */
  badge?(row: R): string | undefined;
  /**
   * The kind of record under which photos are kept; a tap on a row's picture shows them. A function that names none
   * leaves the pictures out.
   */
  photoKind?: string | (() => string | undefined);
  /** A small picture at the row's start, where the server's rows name none. */
  thumbnail?: ComponentType<{ row: R }>;
  /** Identity, where `_key` is not enough: rows of several tables. */
  identityOf?(row: R): string;
  /** Under the row. */
  footer?: ComponentType<{ row: R; list: ListContext }>;
}

/** A kind of record: the form behind a row, and how it may be opened. Kinds that other areas link to: framework/records. */
export interface RecordForm<R = any, L = any> {
  screen: string;
  title: string;
  /** Its kind, where that names it better: from the parameters that the form is given. */
  kindTitle?(parameters: Params): string | undefined;
  template?: string;
  parameters?(row: R | undefined, list: ListContext<L>): Params;
  /** Rights to look at it and to change it, where these aren't the list's. */
  rights?: Pick<Rights, 'view' | 'change'>;
  /** Right to add one of the row's kind: whoever copies it needs that, too. */
  addRight?(row: R): Right;
  /** Why it opens only to be looked at, or with fixed lines. The first rule that applies counts. */
  locks?: RecordLock<R>[];
  /** Right to change approved records. */
  changeApprovedRight?: Right;
  /** Right to change records marked as locked; `false` for nobody. */
  changeLockedRight?: Right | false;
  /** The record to hand over, where a listed row is not the record itself. */
  recordOfRow?(row: R): Row;
}

/** Why a record can't be changed as usual (texts, or "" for none), and what is closed for it. */
export type RecordLock<R = any> = (
  row: R,
  rights: { canChangeApproved: boolean; canChangeLocked: boolean },
) => [message: string | string[], ...closed: ('look' | 'change' | 'lines')[]] | false | undefined;

/** What a tab or the functional twin may say differently. */
export interface ListBody<R extends Row = Row, L = any> {
  title: ValueOrGetter<string, L>;
  method: string;
  /** Code of the field list, where it isn't the list's own; `false` where the server has none. */
  fieldListCode?: string | false;
  /** Name under which the row design, the sorts and the filter in force are kept, where it isn't the code. */
  storageName?: string | ((params: ListParams) => string);
  /** The same for saved filters and the searched fields. */
  filterStorageName?: string;
  rights: Rights;
  /** What the server wants to know when it is asked for fields and saved filters. */
  fieldListParams?: Params;
  /** Conditions that always hold. */
  baseRequest?: ValueOrGetter<RequestPart, L>;
  /** What the user can choose. Those of a list with tabs hold for all its tabs, each tab's own come on top. */
  options?: ListOption<L>[];
  /** `false`: there is nothing to choose, not even where to search. */
  hasOptionsPage?: false;
  /** The fields searched until the user chooses others. */
  searchFields?: (keyof R & string)[];
  /** Instead of "any of these fields contains the text". */
  createSearch?(
    text: string,
    searched: { fields: string[]; types: FieldTypeMap },
    list: ListContext<L>,
  ): RequestPart;
  /** What a text stands for until the user chooses fields, such as a day. Where there is no such row, it is looked for as usual. */
  interpretText?(text: string, list: ListContext<L>): Condition[] | undefined;
  /** Rows that a text means first of all: they are found too, wherever they stand, and come before all others. */
  exactMatch?(text: string, list: ListContext<L>): Condition | undefined;
  /** What a scanned code restricts the list to; a text says why nothing was found. */
  scan?: {
    codeTypes?: string[];
    /** What is a code here, too, when it is typed above the rows: else only long numbers are. */
    typedCodePattern?: RegExp;
    interpretCode(
      code: string,
      codeType: string,
      list: ListContext<L>,
    ): RequestPart | string | Promise<RequestPart | string>;
    /** Which row the code stands for, and what it is picked with: a box is no piece. */
    fetchQuantity?(code: string): Promise<Partial<R> | undefined>;
    /** Said when no row fits the code. */
    notFoundText?: string;
  };
  row: RowDisplay<R>;
  /** Tap, edit button, copy, view and add lead here. A function where rows are of several kinds. */
  record?: RecordForm<R, L> | ((row: R | undefined, list: ListContext<L>) => RecordForm<R, L> | undefined);
  /** Instead of changing the record: `look`, `rowMenu`, `to(...)`; `null`: a tap does nothing. */
  tapAction?: ListAction<R, L> | null;
  /** By default everything that the rights, the record and `remove` allow, and the row design. */
  rowMenu?: ListMenu<R, L>;
  reports?: ListMenu<R, L>;
  /** By default a new record; several entries open a menu. */
  addMenu?: ListMenu<void, L>;
  /** Icons in the bar at the top: what concerns the list rather than a row. */
  toolbar?: ListMenu<void, L>;
  /** What the round button says and shows where its entries add nothing. */
  addButton?: { label: string; icon: string };
  remove?: {
    method: string;
    /** What is asked about; by its row where several kinds stand in one list. */
    entityName: string | ((row: R) => string);
    /** Whose key is sent, where a listed row is not the record itself. */
    keyOf?(row: R): unknown;
    /**
     * What the question names besides the record: what would be deleted along with it, such as its entries, or its days
     * or its sum where the row's name doesn't tell them.
     */
    describeContents?(row: R): string | undefined | Promise<string | undefined>;
    /** A second question; `undefined` as answer gives up. */
    askParams?(row: R, list: ListContext<L>): Promise<Params | '' | undefined>;
  };
  pick?: {
    /** Why this row can't be picked. */
    refusalReason?(row: R, list: ListContext<L>): string | undefined;
    /** A ticked row takes a quantity: what it starts with, such as its units (`birimList`). Undefined: it takes none. */
    quantityWhenSelected?(row: R, list: ListContext<L>): Partial<Row> | undefined;
    /** Instead of ticks, every row takes a quantity: what it starts with, such as its units (`birimList`). */
    quantityOfEveryRow?(row: R, list: ListContext<L>): Partial<Row>;
    /** What is handed back, where it isn't the rows; a text says why that can't be yet. */
    createAnswer?(rows: R[], list: ListContext<L>): unknown;
  };
  /** Above the rows; each may own a part. */
  headers?: ComponentType<{ list: ListContext<L> }>[];
}

export type ListTab = Partial<ListBody<any, any>> & {
  label: string;
  /** Screen name of the list that this tab borrows: its rows, options and search. A tap looks at the record. */
  listScreen?: string;
  /** Tabs whose list right is missing, or whose list isn't there, are left out anyway. */
  isShown?(params: ListParams): boolean;
};

export interface ListDefinition<R extends Row = Row, L = any> extends ListBody<R, L> {
  code: string;
  /** Reads or asks what is needed before the first page; `throw new Leave(text)` closes the list. */
  load?(list: ListContext<L>): Promise<L>;
  tabs?: ListTab[];
  /** What the functional twin says differently. */
  functional?: Partial<ListBody<R, L>>;
}

/** Thrown by `load`: the list can't be used, and says why. */
export class ListUnavailable extends Error {}
/** Thrown by `load`: something the list needs wasn't read. The user can try again. */
export class ListNotLoaded extends Error {}

/** The two ways in which the server's lists want to be asked. */
export type Dialect = 'class' | 'functional';

export interface RowProps {
  row: Row;
  design: RowDesign;
  types: FieldTypeMap;
}
