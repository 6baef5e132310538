import type { ComponentType } from 'react';
import type { Cell } from '@/core/cell';
import type { ListFilterEntry, ListSortEntry } from '@/core/data';
import type { Row } from '@/core/keys';
import { translate } from '@/core/translate';
import type { RowDesign } from '../rows/design';
import type { Choice, FieldTypeMap } from '../rows/fields';

export type { Choice } from '../rows/fields';
/** Lists that know their fields say so: defineList<Brand>(...). */
export type { Row };

export type Params = Record<string, unknown>;

/** Field, operator, value; members that only this condition carries may follow. */
export type Cond = [field: string, operator: ListFilterEntry['operator'], value: unknown, extra?: Params];
/** A search tree: {OR: [...]}, {AND: [...]}, [field, text] or [field, operator, value]. */
export type Tree = { OR: Tree[] } | { AND: Tree[] } | unknown[];

/** What one owner adds to a request. The request is the sum of all parts; only its owner changes a part. */
export interface Part {
  filters?: Cond[];
  where?: Tree[];
  params?: Params;
  sorts?: ListSortEntry[];
  /** Another period than the session's, or all of them. */
  period?: number | 'all';
  /** Nothing can match: no request is made. */
  none?: boolean;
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
export interface Opening {
  mode: 'list' | 'pick' | 'pickMany';
  /** What the opener restricts the list to. */
  part: Part;
  /** The period of the list that this one was opened from, where it isn't the session's. */
  period?: number;
  search: string;
  /** What was stored last comes first, whatever the list's own order and filter, with these fields on top of its row. */
  newest?: readonly string[];
  /** The rows chosen before, in the order of choosing. */
  chosen: Row[];
  /** What is being picked, where the opener keeps it. */
  rows?: Cell<Row[]>;
  /** What a record added here starts with: the account, say, whose list this is. */
  newParameters?: Params;
  /** The field definition's own parameters, as the field carries them. */
  parameters?: any;
  /** Everything that was handed over, for the few lists that look closer. */
  props: Record<string, any>;
}

export type How = 'New' | 'Modify' | 'View' | 'copy';

/** What the functions of a definition can see and do. */
export interface Ctx<L = any> {
  componentId: string;
  dialect: Dialect;
  opening: Opening;
  rights: Record<keyof Rights, boolean>;
  /** What `load` brought; in a tab that borrows a list, what that list's own `load` brought as well. */
  loaded: L;
  /** The options' values, by key. */
  chosen: Record<string, any>;
  /** Label of the tab that asks. */
  tab?: string;
  /** The period of the rows where it isn't the session's. Whatever is opened from here keeps it. */
  period?: number;
  /** Grows each time the first page has been read: a header that reads something itself follows it. */
  reads: number;
  can(right: Right): boolean;
  /** Replaces the part of one owner; the list loads again when it made a difference. */
  set(owner: string, part: Part): void;
  /** Chooses among the options, as the user does. */
  choose(values: Record<string, unknown>): void;
  reload(): void;
  /**
   * Sends a change of a row to the server, shows its text and reads the list again; false when it isn't known to be done.
   * `is`: how the record, null when it is gone, shows that it was done. By default it has what was sent or, where that
   * was no record, it is gone.
   */
  send(
    row: Row,
    method: string,
    args: Params,
    is?: (now: Row | null) => boolean,
    /** What has happened, for servers that only say that a record was stored. */
    told?: string,
  ): Promise<boolean>;
  /** Whose a row is and what it comes to, for questions that name its number. */
  about(row: Row): string;
  /** Asks, deletes and loads again. */
  remove(row: Row): Promise<void>;
  designRows(row: Row): void;
  /** Opens the record; `parameters` say which kind a new one is. */
  open(how: How, row?: Row, parameters?: Params): void;
  /** Whether there is a form for the record. */
  opens(row?: Row): boolean;
  /** Opens the row's menu. */
  menu(row: Row): void;
}

/** A value, or a function asked at each opening: what reads login, date, rights or language must be one. */
export type From<T, L = any> = T | ((c: Ctx<L>) => T);
export const resolve = <T, L>(from: From<T, L>, c: Ctx<L>): T =>
  typeof from === 'function' ? (from as (c: Ctx<L>) => T)(c) : from;

/** The choice that restricts nothing. */
export const ALL = 'hepsi';

export interface Option<L = any> {
  key: string;
  title: string;
  as?: 'one' | 'many' | 'switch';
  choices?: From<Choice[], L>;
  /** Choices that the server knows: read when the options are shown. */
  read?(c: Ctx<L>): Promise<Choice[]>;
  start?: From<unknown, L>;
  /** Shown, but not to be changed. */
  fixed?: From<boolean, L>;
  /** Without it: a condition on the field `key`. */
  part?(value: any, c: Ctx<L>): Part;
  /** Limits what the user may see (a branch, a department): sent behind the user's own filter. */
  scope?: boolean;
  /** What the list begins with also says which records a typed code may mean: no passive ones, none of other branches. */
  offers?: true;
  /** The other one of two options of which only one holds: a choice in one clears the other. */
  or?: string;
  /** Remembered on the device. */
  kept?: boolean;
  /** Without effect while the user's own filter is in force. */
  untilFiltered?: true;
  /** The same for a code: its record is found in any case. */
  untilScanned?: true;
}

export interface Action<R = Row, L = any> {
  key: string;
  text: string;
  icon?: string;
  right?: Right | keyof Rights;
  /** The screen that it opens: without it there is no entry. */
  screen?: string;
  /** It opens the list's record: without that form there is no entry. */
  record?: boolean;
  /** The report that it comes to: whoever may not read that one has no entry. */
  report?: string;
  /**
   * Which state of the row the action gets. If not given, an action that changes the row at once gets it as the server
   * has it by then, after the user has agreed to what has changed. `now`: the same without that question, for actions
   * with rules of their own. `listed`: as the list shows it, for actions that read the record themselves or change
   * nothing.
   */
  row?: 'now' | 'listed';
  run(row: R, c: Ctx<L>): unknown;
}
export type Menu<R = Row, L = any> = Action<R, L>[] | ((row: R, c: Ctx<L>) => Action<R, L>[]);

/** Words for letters. A function has people's names and the like: a value holds several of their keys. */
export type Words = Record<string, string> | (() => Record<string, string>);
/** The letters that stand for words, as the user reads them. */
export const lettersOf = (words: Words | undefined): Record<string, string> | undefined =>
  typeof words === 'function'
    ? words()
    : words && Object.fromEntries(Object.entries(words).map(([letter, word]) => [letter, translate._(word)]));

/** A value as the user reads it. */
export function inWords(value: unknown, words: Words | undefined): unknown {
  if (typeof words !== 'function') {
    const word = words?.[String(value)];
    return word === undefined ? value : translate._(word);
  }
  const names = words();
  return String(value ?? '')
    .split(',')
    .map(key => names[key])
    .filter(Boolean)
    .join(', ');
}

/** A row's letters as words, for the eyes only: the row that is opened or picked keeps its letters. */
export function rowInWords(row: Row, words: Record<string, Words | undefined>): Row {
  const said = Object.entries(words).map(([field, texts]) => [field, inWords(row[field], texts)]);
  return { ...row, ...Object.fromEntries(said) };
}

interface RowLook<R extends Row = Row> {
  /** The row as it looks until the user lays it out anew. */
  design: RowDesign<keyof R & string>;
  /** Names a row: to tests, and to people where they don't call it something else. */
  name?: keyof R & string;
  /** What people call it: in its menu and in the delete question. */
  called?: keyof R & string;
  /** Numbers, days and hours among the columns, where the server has no field list that says so. */
  types?: FieldTypeMap;
  /** Emptied when a page arrives, for users without the right. */
  hidden?: Record<string, (keyof R & string)[]>;
  /** Letters and keys shown as words; the row itself keeps them. */
  words?: { [F in keyof R]?: Words };
  /** Columns whose letters only the form of a record explains: the name and type of its screen template. */
  formWords?: { columns: (keyof R & string)[]; template: [name: string, type: string] };
  /** The row's background, by its state. */
  ground?(row: R): string | undefined;
  /** A coloured letter at the row's edge. */
  mark?(row: R): string | undefined;
  /**
   * The kind of record under which photos are kept; a tap on a row's picture shows them. A function that names none
   * leaves the pictures out.
   */
  picture?: string | (() => string | undefined);
  /** A small picture at the row's start, where the server's rows name none. */
  thumb?: ComponentType<{ row: R }>;
  /** Identity, where `_key` is not enough: rows of several tables. */
  same?(row: R): string;
  /** Under the row. */
  below?: ComponentType<{ row: R; list: Ctx }>;
}

/** A kind of record: the form behind a row, and how it may be opened. Kinds that other areas link to: framework/records. */
export interface RecordForm<R = any, L = any> {
  screen: string;
  title: string;
  /** Its kind, where that names it better: from the parameters that the form is given. */
  kind?(parameters: Params): string | undefined;
  template?: string;
  parameters?(row: R | undefined, c: Ctx<L>): Params;
  /** Rights to look at it and to change it, where these aren't the list's. */
  rights?: Pick<Rights, 'view' | 'change'>;
  /** Right to add one of the row's kind: whoever copies it needs that, too. */
  add?(row: R): Right;
  /** Why it opens only to be looked at, or with fixed lines. The first rule that applies counts. */
  locks?: Lock<R>[];
  /** Right to change approved records. */
  approve?: Right;
  /** Right to change records marked as locked; `false` for nobody. */
  locked?: Right | false;
  /** The record to hand over, where a listed row is not the record itself. */
  data?(row: R): Row;
}

/** Why a record can't be changed as usual (texts, or "" for none), and what is closed for it. */
export type Lock<R = any> = (
  row: R,
  may: { approve: boolean; locked: boolean },
) => [message: string | string[], ...closed: ('look' | 'change' | 'lines')[]] | false | undefined;

/** What a tab or the functional twin may say differently. */
export interface ListBody<R extends Row = Row, L = any> {
  title: From<string, L>;
  method: string;
  /** Code of the field list, where it isn't the list's own; `false` where the server has none. */
  template?: string | false;
  /** Name under which the row design, the sorts and the filter in force are kept, where it isn't the code. */
  state?: string | ((opening: Opening) => string);
  /** The same for saved filters and the searched fields. */
  designs?: string;
  rights: Rights;
  /** What the server wants to know when it is asked for fields and saved filters. */
  templateParams?: Params;
  /** Conditions that always hold. */
  base?: From<Part, L>;
  /** What the user can choose. Those of a list with tabs hold for all its tabs, each tab's own come on top. */
  options?: Option<L>[];
  /** `false`: there is nothing to choose, not even where to search. */
  optionsPage?: false;
  /** The fields searched until the user chooses others. */
  search?: (keyof R & string)[];
  /** Instead of "any of these fields contains the text". */
  searchBy?(text: string, of: { fields: string[]; types: FieldTypeMap }, c: Ctx<L>): Part;
  /** What a text stands for until the user chooses fields, such as a day. Where there is no such row, it is looked for as usual. */
  standsFor?(text: string, c: Ctx<L>): Cond[] | undefined;
  /** Rows that a text means first of all: they are found too, wherever they stand, and come before all others. */
  meant?(text: string, c: Ctx<L>): Cond | undefined;
  /** What a scanned code restricts the list to; a text says why nothing was found. */
  scan?: {
    modes?: string[];
    /** What is a code here, too, when it is typed above the rows: else only long numbers are. */
    codes?: RegExp;
    find(code: string, mode: string, c: Ctx<L>): Part | string | Promise<Part | string>;
    /** Which row the code stands for, and what it is picked with: a box is no piece. */
    picks?(code: string): Promise<Partial<R> | undefined>;
    /** Said when no row fits the code. */
    none?: string;
  };
  row: RowLook<R>;
  /** Tap, edit button, copy, view and add lead here. A function where rows are of several kinds. */
  record?: RecordForm<R, L> | ((row: R | undefined, c: Ctx<L>) => RecordForm<R, L> | undefined);
  /** Instead of changing the record: `look`, `rowMenu`, `to(...)`; `null`: a tap does nothing. */
  tap?: Action<R, L> | null;
  /** By default everything that the rights, the record and `remove` allow, and the row design. */
  menu?: Menu<R, L>;
  reports?: Menu<R, L>;
  /** By default a new record; several entries open a menu. */
  add?: Menu<void, L>;
  /** Icons in the bar at the top: what concerns the list rather than a row. */
  bar?: Menu<void, L>;
  /** What the round button says and shows where its entries add nothing. */
  addButton?: { label: string; icon: string };
  remove?: {
    method: string;
    /** What is asked about; by its row where several kinds stand in one list. */
    entity: string | ((row: R) => string);
    /** Whose key is sent, where a listed row is not the record itself. */
    key?(row: R): unknown;
    /**
     * What the question names besides the record: what would be deleted along with it, such as its entries, or its days
     * or its sum where the row's name doesn't tell them.
     */
    holds?(row: R): string | undefined | Promise<string | undefined>;
    /** A second question; `undefined` as answer gives up. */
    ask?(row: R, c: Ctx<L>): Promise<Params | '' | undefined>;
  };
  pick?: {
    /** Why this row can't be picked. */
    refuse?(row: R, c: Ctx<L>): string | undefined;
    /** A ticked row takes a quantity: what it starts with, such as its units (`birimList`). Undefined: it takes none. */
    count?(row: R, c: Ctx<L>): Partial<Row> | undefined;
    /** Instead of ticks, every row takes a quantity: what it starts with, such as its units (`birimList`). */
    fill?(row: R, c: Ctx<L>): Partial<Row>;
    /** What is handed back, where it isn't the rows; a text says why that can't be yet. */
    answer?(rows: R[], c: Ctx<L>): unknown;
  };
  /** Above the rows; each may own a part. */
  top?: ComponentType<{ list: Ctx<L> }>[];
}

export type Tab = Partial<ListBody<any, any>> & {
  label: string;
  /** Screen name of the list that this tab borrows: its rows, options and search. A tap looks at the record. */
  of?: string;
  /** Tabs whose list right is missing, or whose list isn't there, are left out anyway. */
  shown?(opening: Opening): boolean;
};

export interface ListDef<R extends Row = Row, L = any> extends ListBody<R, L> {
  code: string;
  /** Reads or asks what is needed before the first page; `throw new Leave(text)` closes the list. */
  load?(c: Ctx<L>): Promise<L>;
  tabs?: Tab[];
  /** What the functional twin says differently. */
  functional?: Partial<ListBody<R, L>>;
}

/** Thrown by `load`: the list can't be used, and says why. */
export class Leave extends Error {}
/** Thrown by `load`: something the list needs wasn't read. The user can try again. */
export class Unread extends Error {}

/** The two ways in which the server's lists want to be asked. */
export type Dialect = 'class' | 'functional';

export interface RowProps {
  row: Row;
  design: RowDesign;
  types: FieldTypeMap;
}
