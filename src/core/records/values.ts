// How the server writes values. This folder holds only types: nothing of it is in the running app.
import type { Key, Row } from '../keys';

// Texts with a form of their own. `& { length: number }` adds nothing: it makes editors and messages of the compiler
// show the name. Any text can be assigned to them.

/** A number as text, "12.5000000000" or "". Compute with `toBig`: `+` and `<` would treat it as a text. */
export type Decimal = string & { readonly length: number };
/** A date, "2026-12-31", or "" for none. */
export type Day = string & { readonly length: number };
/** A time of day, "17:30:00", or "" for none. */
export type Time = string & { readonly length: number };
/** A date with a time, "2026-12-31 17:30:00", or "" for none. */
export type DayAndTime = string & { readonly length: number };

/** "E" for yes ("evet"), "H" for no ("hayır"). Read it with `isYes`. */
export type YesNo = 'E' | 'H';
/** "t" for true, "f" for false. Read it with `isYes`. */
export type TrueFalse = 't' | 'f';

/**
 * The key of a chosen record. Some answers have all choices before it: [[7, 'Adet', '1'], [9, 'Koli', '12'], 9] means 9.
 * `selectedKey` reads both, and `choicesIn` returns the choices.
 */
export type KeyWithChoices = Key | readonly unknown[];

/**
 * Another record, in one that was opened: the linked record with most of its fields. If there is none the server sends
 * 0, of which every field is undefined. In rows of lists there is only its key. `keyOf` returns the key of both.
 */
export type Linked<Record = Row> = Partial<Record> & { _key?: Key };

/** A record as it stands in a list: without its lines, and with keys in place of the records that it links to. */
export type Listed<Record> = {
  [Field in keyof Record as Field extends `m_${string}` ? never : Field]: Field extends `_key${string}`
    ? Record[Field] extends readonly unknown[] | undefined
      ? Record[Field]
      : Key
    : Record[Field];
};
