import type { ComponentType } from 'react';
import type { Cell } from '@/core/cell';
import type { Call, Outcome } from '@/core/webservice';
import type { Io, My } from '@/framework/io';
import type { BarcodeBar } from '../barcode/BarcodeBar';
import type { Mode } from '../barcode/modes';
import type { Traces } from '../delivery/deliver';
import type { Question } from '../question/consent';
import type { Rule as Says } from '../question/rules';
import type { RowDesign } from '../rows/design';
import type { Origins } from './origins';
import type { FieldDefinition, Page } from './template';

/** By value name. A name that begins with $ is remembered in the form and never sent. */
export type Values = Record<string, any>;

/** For functions that may end without an answer. */
// biome-ignore lint/suspicious/noConfusingVoidType: a rule without a return statement is a rule that changes nothing
export type Maybe<T> = T | undefined | void;

/** Who set a value: the user; the form (first values of a new record, another rule); the stored record. */
export type By = 'user' | 'form' | 'load';

/** All that looks, rules and checks may read. They never see a screen. */
export interface Form {
  /** A copy is 'Modify' with `copy`. */
  readonly mode: 'New' | 'Modify' | 'View';
  readonly copy: boolean;
  /** Name of the screen template: a form can have several. */
  readonly screen: string;
  /** Place of a line in its tab; the number of lines for a new one. */
  readonly index: number;
  /** The values now, the record as it was read, the row it was opened for, the opener's parameters. */
  readonly v: Values;
  readonly record: Values;
  readonly row: Values;
  readonly opener: Values;
  /** Leaving it now would lose what the user has done. */
  readonly isTouched: boolean;
  /** Every line of a tab as it stands now, whether it will be sent or not. */
  lines(tag: string): Values[];
  /** The form that a line belongs to. */
  readonly up?: Form;
  /** Which of these values the user has set last. A value that a rule has replaced since doesn't count. */
  typed(...names: string[]): string | undefined;
  may(right: string): boolean;
  /** A company parameter by its key, "scf.sif.lot.lotdepomiktari". */
  par(key: string): any;
  readonly my: My;
}

/** The form as its own parts have it: they write as the user does. Read it through `useForm`. */
export interface LiveForm extends Form {
  readonly revision: Cell<number>;
  /** Sets a value as if the user had chosen it; in a lookup with its row. */
  choose(field: string, value: unknown, row?: Values): void;
  /** 'press:<key>' */
  fire(event: string, value?: unknown): void;
}

/** Something to press. Rules hear it as 'press:<key>'. */
export interface Action {
  key: string;
  text: string;
  /** Spoken in place of a short text. */
  label?: string;
  /** Of a button: stands for its text where the screen is too narrow for words. */
  icon?: string;
  color?: string;
  when?(form: Form): boolean;
  /** Changes nothing, and so is also there when the record is only looked at. */
  views?: true;
  /** Of a button: saves as "Kaydet" does, and `after` is told which one it was. */
  saves?: true;
}

/** An entry in the menu of a line. Its rule gets the line as `value` and its place as `index`. */
interface LineAction extends Omit<Action, 'when'> {
  when?(line: Values, form: Form): boolean;
}

/** The outside as a form's checks have it. */
export interface FormIo extends Io {
  /** Opens the line form for a new line; true when a line was added. */
  add(tag: string): Promise<boolean>;
}

export interface Change {
  /** Value name. */
  field: string;
  value: any;
  by: By;
  /** The whole row that was picked in a lookup. */
  row?: Values;
  /** Place of the line whose menu was used. */
  index?: number;
}

export interface Patch {
  /** null empties a value; undefined takes it out, so that it isn't sent. */
  set?: Values;
  /** These values only make sense together: if the user has set something newer for one of them, none is set. */
  whole?: true;
  /**
   * These values replace even what the user has typed since, because he typed it for something else, such as another
   * currency.
   */
  anew?: true;
  /**
   * The rest of the answer, when the server has given it. `set` has what is known at once. With `whole`, both must
   * have the same values.
   */
  later?: Promise<Maybe<Patch>>;
  /** Other lines, or a change to each: what the function answers is merged into the line. */
  lines?: Record<string, Values[] | ((line: Values, index: number) => Values | undefined)>;
  /** First values of the next new line. */
  next?: Record<string, Values>;
  /** The record as it is stored now: its lines are taken over, with the user's changes on top. */
  stored?: Values;
  /** Reads the record of this row in place of the present one, as soon as that isn't being saved any more. */
  load?: Values;
  /** Asked before that about a record that isn't stored: what it answers is put back, and the record stays. */
  stay?: () => Promise<Maybe<Values>>;
  /** From now on the form is only looked at. */
  view?: true;
  close?: true;
}

/**
 * What a form does after a change: it runs, and the patch that it answers is put into the form. If the same rule has
 * run again meanwhile, only the newer answer counts. What the user has changed since the rule began stays, unless the
 * patch says `anew`.
 */
export interface Rule {
  /**
   * Value names, a tab's tag for its lines, 'open', 'day' (a new one has begun), 'missing' (a save lacks something),
   * 'tab:<page>', 'press:<action or field>', 'scan'.
   */
  on: string | string[];
  /** For value names: 'user' if not given; 'form' hears the form too; 'load' hears all three. */
  by?: By;
  /** Lookups that its answer fills: their names have their place before they come. */
  fills?: string[];
  /** Values that its answer also follows from: it is as new as the newest of them. */
  uses?: string[];
  run(form: Form, io: Io, change: Change): Maybe<Patch> | Promise<Maybe<Patch>>;
}

/**
 * Values that follow from one another, such as an amount in two currencies: the one that was set last stays, and the
 * others are computed from it at once. Opening a record computes nothing.
 */
export interface Tie {
  /** Names of all these values, also of those that nobody can type. */
  of: string[];
  /** What they depend on besides: the rate. */
  by?: string[];
  /**
   * Which values stay if we don't know which was set last, as in a stored record: the first of these that isn't 0;
   * the others are computed from it.
   */
  base?: string[];
  /** Other ways to give a value: { yerelborc: 'borc' }. Where that one is locked, so are they. */
  faces?: Record<string, string>;
  /** Whether the tie holds; always, if not given. */
  when?(f: Form): boolean;
  /**
   * Computes the others. `given`: names of the values that the user or a rule has set, the latest first, then those
   * of a stored record. `origins`: who has set which value, for ties where what was typed counts more than the rest.
   */
  follow(f: Form, given: readonly string[], origins: Origins): Values | undefined;
  /** Why a value doesn't fit the others, where all of them were typed and none can give way. */
  misfit?(f: Form, name: string): string | undefined;
}

/** What a field looks like. Whatever isn't said stays as the server's template has it. */
export interface Look {
  /** 'drop': hidden, and taken out of what is sent. */
  show?: boolean | 'drop';
  lock?: boolean;
  /** 'amount': and 0 isn't one. */
  must?: boolean | 'amount';
  /** false: no clear button. */
  clear?: boolean;
  title?: string;
  /** Another widget type. */
  kind?: string;
  choices?: [key: any, label: string][];
  /** Other words for some of the choices, by key. */
  words?: Record<string, string | undefined>;
  /** Of a number. */
  decimals?: number;
  /** The list that a lookup opens, the field of its rows that is shown, and those that stand below. */
  list?: string;
  code?: string;
  info?: string[];
  filter?: [field: string, operator: string, value: any][];
  /** What that list is told besides, as its `opening.parameters`; the list of accounts offers prospects for `true`. */
  params?: Values | true;
  /** A button beside the field, by this name; rules hear it as 'press:<value name>'. */
  press?: string;
  /** What a document number is drawn by: filters, subekey, depokey, kategori, oneki. */
  series?: Values;
}
export type Looks = Record<string, Look | undefined>;

/** A text is said and stops the save, beside the mandatory field that is named; true stops it in silence. */
export type Stop = Maybe<string | true | { text: string; field: string }>;
export type Check = 'must' | `press:${string}` | ((form: Form, io: FormIo) => Stop | Promise<Stop>);

export interface Tab {
  /** The record's name for the lines: "m_kalemler". */
  tag: string;
  /** Registered name of the line form. Without one the lines are only shown. */
  form?: string;
  /**
   * Which lines a change sends: the touched ones; the same with null for the others; all; all with everything that was
   * read of them, for servers that replace what they had.
   */
  send?: 'touched' | 'gaps' | 'all' | 'whole';
  /** Name of the list of removed keys; "m_silinecek_kalemler" if not given, false for none. */
  removed?: string | false;
  /** What is said after a line was removed. */
  gone?: string;
  add?: boolean | ((form: Form) => boolean);
  /** New lines that don't come from the line form: rows picked in another list, a scanned card. */
  take?(form: Form, io: Io): Promise<Maybe<Values[]>>;
  /** Further entries in a line's menu: what it belongs to, what can be done with it. */
  actions?: LineAction[];
  /** Key of the action that a tap does in place of opening the line form, and of the one that "YENİ EKLE" does. */
  tap?: string;
  adds?: string;
  /** Lines that a new record starts with. */
  first?(form: Form): Values[];
  /** A text keeps the line from being removed. */
  keep?(index: number, line: Values, form: Form): Maybe<string | true>;
  /**
   * By right: the values that a user without this right doesn't see in lines that others have entered. The line's
   * form hides them by its own looks.
   */
  hidden?: Record<string, string[]>;
  /** The server works its lines out: nobody has entered what stands there. */
  computed?: true;
  /** Lines that can be looked at and removed, but not changed. */
  fixed?(line: Values, form: Form): boolean;
  /** Lines that aren't sent. */
  skip?(line: Values): boolean;
  /** What a copied line has other than its source; `undefined` leaves a value behind. */
  copy?(line: Values, index: number, form: Form): Values;
  /** The lines of a copy name those of the source by their keys. */
  keepKeys?: true;
  /** More that its cards can show, in words. */
  tells?(line: Values): Values;
  /** The line's card until the user designs one, or just its fields in reading order; else the first ones shown. */
  card?: RowDesign | string[];
  /** Other words for choices on the cards: { oranlama: { CP: 'X' } }. */
  words?: Record<string, Record<string, string>>;
}

/** What forms and line forms share. */
export interface Sheet {
  code: string;
  /** Once, on the server's template, when the record is there: add, move or take out fields and pages. */
  pages?(pages: Page[], form: Form): void;
  /** First values of a new record or line, over the template's defaults. */
  first?(form: Form): Values;
  /** These begin in a copy as in a new record, whatever its source has. */
  anew?: string[];
  /** All that follows from the values, by value name, whole field name or 'tab:<page or tag>'. */
  look?(form: Form): Looks;
  ties?: Tie[];
  /**
   * Values that only make sense together, such as a currency and its rate, or an approval and what was approved; also
   * the tag of lines that are computed from them. If two people have changed any of them, all are taken from one of
   * the two. A tie's values belong together anyway.
   */
  whole?: string[];
  rules?: Rule[];
  tabs?: Tab[];
  /** In this order; ['must'] if not given. */
  checks?: Check[];
  /** The last word on what is sent. */
  send?(body: Values, form: Form): Values;
  /**
   * What people look the record up for, by value name: whoever only looks at it sees this first, and biggest. A tab's tag stands
   * for what its lines come to.
   */
  lead?: string[];
  /** What the record or line comes to, in a word and its title: it stands beside "Kaydet" while it is filled in. */
  beside?(form: Form): Maybe<[title: string, text: string]>;
  /** An own component above the fields ('bar') or in place of a page's fields ('<page>'). */
  parts?: Record<string, (props: { form: LiveForm }) => React.ReactNode>;
  /** Own controls by value name, drawn like those in controls.tsx. */
  controls?: Record<string, ComponentType<any>>;
  /** The page (or tab) that carries the barcode bar. Rules hear each code as 'scan', with the entry as value; a code
   * that changes nothing stays in view as not taken. */
  scan?: { page: string; bar: typeof BarcodeBar; modes?: (string | Mode)[]; quantity?: boolean };
  /** Entries of the form's menu. */
  actions?: Action[];
  /** Buttons beside "Kaydet", for what is done just before it. */
  buttons?: Action[];
  /** Only who holds this right moves days and hours: in vouchers they are facts for the books. */
  dateRight?: string;
}

/** What a form was opened for. */
export interface Opening {
  key: unknown;
  row: Values;
  opener: Values;
  copy: boolean;
}

export type Read = string | ((opening: Opening, call: Call) => Promise<Outcome>);
export type Write = string | ((body: Values, form: Form, call: Call) => Promise<Outcome>);

/** How a record is read and written: names of methods, or functions where a name doesn't do. */
export interface Api {
  /** Without it the opened row is the record. */
  get?: Read;
  /**
   * Reads the stored record just before a change is saved, to find what colleagues have changed. Needed where `get`
   * isn't the server's usual call.
   */
  latest?: Read;
  add: Write;
  /** `add` if not given. */
  change?: Write;
  copy?: Write;
  /** Looks for what an earlier try has stored, if that isn't a record of this form's own table. */
  find?(opening: Opening, call: Call): Promise<Traces | undefined>;
}

/** Pages that a form makes itself, or why there are none. */
type Made = Maybe<Page[] | Outcome<Page[]>>;

export interface FormDef extends Sheet {
  title: string;
  /** Name and type of the server's screen template, or pages of one's own: see `page` and `field` in template.ts. */
  template: [name: string, type: string] | Page[] | ((opening: Opening, io: Io) => Made | Promise<Made>);
  /** Other templates that an opener may name as its `templateType`. */
  variants?: string[];
  /** Stem of _getir, _ekle and _guncelle, or what stands in their place. */
  api: string | Api;
  /** The record's key, from the row that was opened or what the opener handed over. */
  key?(row: Values, opener: Values): unknown;
  /** Nobody changes what the server computes. */
  viewOnly?: true;
  /** Puts right what the server sends in another way than the form needs it. */
  fit?(record: Values, io: Io): Values | Promise<Values>;
  /** Emptied in a copy. */
  clears?: string[];
  /** The first that holds makes the form view only and says why; in copies only where said. */
  locks?: [when: (form: Form) => unknown, title: string, text: string, copies?: true][];
  /**
   * Says what else was to be stored after this record, when the app was closed before the answer and the record is
   * found later.
   */
  left?(kept: Values): Maybe<string>;
  /** The first values of a new record go with the clock, but for what the user has set. */
  ticks?: true;
  /** 'free' closes without a question. 'asks': also where nothing was typed, as what it records has happened. */
  leave?: 'free' | 'asks';
  /** What it does can be done once only: an earlier try without an answer isn't forgotten with what was typed. */
  isOnce?: true;
  /** Before the save; false asks nothing, 'unusual' only where something is. */
  question?:
    | false
    | 'unusual'
    | ((form: Form, io: Io) => Maybe<false | Question> | Promise<Maybe<false | Question>>);
  /**
   * Looks at what the record rests on, right before it goes: a colleague can change that while the user is being asked.
   * False: he thinks better of it.
   */
  lastLook?(form: Form, io: FormIo): Promise<boolean>;
  /** What is said there beside what people look the record up for, or in its place: see framework/question/rules.ts. */
  facts?: readonly Says<LiveForm>[];
  /** In place of "Kaydet". */
  saveText?: string;
  /** The list that shows the record; if not given the one whose code ends in 0 where the form's ends in 1. */
  list?: string | ((form: Form) => string);
  /** What that list is opened with, to show the record among those that it belongs to. */
  listProps?(form: Form): Record<string, unknown> | undefined;
  /**
   * What comes after a save, such as the question whether to print. 'next': the form stays open for another new
   * record. Values: one more record is stored at once, the same but for these values. `refused`: why the server refused
   * the call, although the record is there.
   */
  after?(
    reply: { key?: unknown; result?: any; msg?: string; refused?: readonly string[] },
    form: Form,
    io: Io,
    pressed?: string,
  ): Promise<Maybe<'next' | Values>>;
}

export interface LineDef extends Sheet {
  title?: string;
  /** Values that the next new line starts with. */
  remember?: string[];
}

export type { FieldDefinition };
