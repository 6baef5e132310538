import type { ComponentType } from 'react';
import type { ListFilterEntry, ListSortEntry } from '@/core/data';
import type { Key } from '@/core/keys';
import type { RowDesign } from '../rows/design';
import type { Choice, FieldTypeMap } from '../rows/fields';

export type { Choice } from '../rows/fields';

/** A record as the server lists it. Lists that know their fields say so: defineList<Brand>(...). */
export type Row = { _key?: Key; [field: string]: any };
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
  search: string;
  /** The rows chosen before, in the order of choosing. */
  chosen: Row[];
  /** The field definition's own parameters, as the field carries them. */
  parameters?: any;
  /** Everything that was handed over, for the few lists that look closer. */
  props: Record<string, any>;
}

/** What the functions of a definition can see and do. */
export interface Ctx<L = any> {
  componentId: string;
  opening: Opening;
  rights: Record<keyof Rights, boolean>;
  /** What `load` brought. */
  loaded: L;
  /** The options' values, by key. */
  chosen: Record<string, any>;
  can(right: Right): boolean;
  /** Replaces the part of one owner; the list loads again when it made a difference. */
  set(owner: string, part: Part): void;
  reload(): void;
  /** Asks, deletes and loads again. */
  remove(row: Row): Promise<void>;
  designRows(row: Row): void;
  open(how: 'New' | 'Modify' | 'View' | 'copy', row?: Row): void;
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
  /** The option it takes turns with: choosing one rests the other. */
  or?: string;
  /** Remembered on the device. */
  kept?: boolean;
}

export interface Action<R = Row, L = any> {
  key: string;
  text: string;
  icon?: string;
  right?: Right | keyof Rights;
  /** The screen that it opens: without it there is no entry. */
  screen?: string;
  run(row: R, c: Ctx<L>): unknown;
}
export type Menu<R = Row, L = any> = Action<R, L>[] | ((row: R, c: Ctx<L>) => Action<R, L>[]);

export interface RowLook<R extends Row = Row> {
  design: RowDesign;
  /** Names a row to people: in the delete question and to tests. */
  name?: keyof R & string;
  /** Emptied when a page arrives, for users without the right. */
  hidden?: Record<string, (keyof R & string)[]>;
  /** Letters shown as words; the row itself keeps its letters. */
  words?: { [F in keyof R]?: Record<string, string> };
  ground?(row: R): string | undefined;
  /** A coloured letter at the row's edge. */
  mark?(row: R): string | undefined;
  /**
   * The kind of record under which photos are kept; a tap on a row's picture shows them. A function that names none
   * leaves the pictures out.
   */
  picture?: string | (() => string | undefined);
  /** Identity, where `_key` is not enough: rows of several tables. */
  same?(row: R): string;
  /** Under the row. */
  below?: ComponentType<{ row: R; list: Ctx }>;
}

/** The form behind a row. */
export interface RecordForm<R = Row, L = any> {
  screen: string;
  title: string;
  module?: string;
  template?: string;
  parameters?(row: R | undefined, c: Ctx<L>): Params;
  /** Rights to change approved and locked documents. */
  approve?: Right;
  locked?: Right;
  /** The record to hand over, where a listed row is not the record itself. */
  data?(row: R): Row;
}

/** What a tab or the functional twin may say differently. */
export interface ListBody<R extends Row = Row, L = any> {
  title: From<string, L>;
  /** The server's module; by default the first letters of the code. */
  module?: string;
  method: string;
  /** Code of the field list, where it isn't the list's own; `false` where the server has none. */
  template?: string | false;
  /** Names under which row design and saved filters are kept, where it isn't the code. */
  state?: string;
  designs?: string;
  rights: Rights;
  /** Conditions that always hold. */
  base?: From<Part, L>;
  options?: Option<L>[];
  /** The fields searched until the user chooses others, or a rule of the list's own. */
  search?: string[] | ((text: string, c: Ctx<L>) => Part);
  /** What a scanned code restricts the list to; a text says why nothing was found. */
  scan?: {
    modes?: string[];
    find(code: string, mode: string, c: Ctx<L>): Part | string | Promise<Part | string>;
  };
  row: RowLook<R>;
  /** Tap, edit button, copy, view and add lead here. */
  record?: RecordForm<R, L>;
  /** Instead of opening the record; `null`: a tap does nothing. */
  tap?: Action<R, L> | null;
  /** By default everything that the rights, the record and `remove` allow, and the row design. */
  menu?: Menu<R, L>;
  reports?: Menu<R, L>;
  /** By default a new record; several entries open a menu. */
  add?: Menu<void, L>;
  /** What the round button says and shows where its entries add nothing. */
  addButton?: { label: string; icon: string };
  remove?: {
    method: string;
    entity: string;
    /** A second question; `undefined` as answer gives up. */
    ask?(row: R, c: Ctx<L>): Promise<Params | '' | undefined>;
  };
  pick?: {
    /** Why this row can't be picked. */
    refuse?(row: R, c: Ctx<L>): string | undefined;
  };
  /** Above the rows; each may own a part. */
  top?: ComponentType<{ list: Ctx<L> }>[];
}

export type Tab = Partial<ListBody<any, any>> & {
  label: string;
  /** Screen name of the list whose source, rights and rows this tab takes. */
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

/** The two ways in which the server's lists want to be asked. */
export type Dialect = 'class' | 'functional';

export interface RowProps {
  row: Row;
  design: RowDesign;
  types: FieldTypeMap;
}
