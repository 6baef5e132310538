import { data, defaultBranch, defaultWarehouse, type UserWarehouse } from '@/core/data';
import { formatDay } from '@/core/days';
import { isYes } from '@/core/flags';
import { keyOf, keyText, sameKey } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import { type Option, parseOptions } from '@/ui/fields/options';
import type { NumberSeries } from '@/ui/lookup/NuvKeyEdit';

/** A field of the server's screen template. */
export interface FieldDefinition extends Partial<Omit<NumberSeries, 'table_name' | 'column_name'>> {
  /** Whole name, such as "scf_kasaislemleri.borc". */
  fieldname: string;
  widgettype: string;
  title?: string;
  show?: boolean;
  mandatory?: boolean;
  /** A required number counts as missing while it is 0. */
  nonzero?: boolean;
  readonly?: boolean;
  default?: any;
  /** The choices, as a text. */
  widgetinit?: string;
  /** The choices if `widgetinit` is empty. */
  liste?: string;
  /** "subeler": the choices are the user's branches; "genel+subeler": these, and one for all branches. */
  specialwidgetinittype?: string;
  targetscreenid?: string;
  targetresultkey?: string;
  infofields?: string[];
  filter?: any[];
  fieldname_x?: string;
  fieldname_y?: string;
  /** How many decimals a number always shows. Further ones, up to `precision`, are only shown if they aren't 0. */
  leastprecision?: number;
  /** The button changes nothing, so it can be pressed in view mode, too. */
  views?: boolean;
  /** How many decimals a number takes at most. */
  precision?: number | string;
  /** Shown behind the number, such as "$". The form sets it. */
  unit?: string;
  /** The longest text or number that can be typed. */
  maxlen?: number | string;
  /** The same, and counts more than `maxlen`. */
  minMaxlen?: number | string;
  /** The highest number that can be entered. */
  limit?: number | string;
  /** What kind of text it takes, such as "phone", "email" or "numeric". */
  extrawidgettype?: string;
  /** 'none': the text isn't written in capitals. */
  autoCapitalize?: string;
  /** The cursor is here when the form opens. */
  autoFocus?: boolean;
  /** True, in one of several spellings, if there is no button that empties the field. */
  optional_delete?: unknown;
  /** Further parameters for the list in which the user picks a record. */
  optional_parameters?: unknown;
  /** True, in one of several spellings, if the document's type of operation has set the value: then it is locked. */
  ustIslem?: unknown;
  /** Label of a button beside the field. */
  press?: string;
  /** What the label's menu offers: screen or event, text and right of each entry. */
  helperscreen?: any[][];
  /** Icon of a button. */
  icon?: string;
  /** Pressing the button emits 'press:' and this text. */
  callbackMessage?: string;
  /** false: the record's number isn't fetched when the form opens. */
  getDataOnStart?: boolean;
  /** false: the record's number stays when its series changes, such as by another branch. */
  widgetUpdate?: boolean;
}

export interface Page {
  pagename: string;
  /** "Normal": a page with fields; "Liste" or "CardList": a page with lines. */
  pagetype: string;
  /** The record's field that holds the page's lines. */
  tagname?: string;
  modelname?: string;
  showbarcode?: number | boolean;
  alanlar: FieldDefinition[];
  subpages?: Page[];
}

/** Returns the page that describes lines within a line; undefined if there is none. */
export const subpageOf = (page: Page | undefined, tag: string): Page | undefined =>
  page?.subpages?.find(sub => sub.tagname === tag);

/** The choices are the user's branches, and one for what belongs to all branches. */
const ALL_BRANCHES = 'genel+subeler';

/** Returns a page for a form without a server template. */
export const page = (pagename: string, alanlar: FieldDefinition[]): Page => ({
  pagename,
  pagetype: 'Normal',
  alanlar,
});

/**
 * Returns a field for a form without a server template. It is shown, optional, and a text field if there is no
 * `widgettype`.
 */
export const field = (
  fieldname: string,
  title: string,
  widgettype = 'text',
  more: Partial<FieldDefinition> = {},
): FieldDefinition => ({ fieldname, title, widgettype, show: true, ...more });

/** Returns the name of the record's value that a field shows: "borc" for "scf_kasaislemleri.borc". */
export const valueName = (fieldname: string): string => fieldname.slice(fieldname.indexOf('.') + 1);

/** Whether the field holds a quantity, judging by its name. */
export const isQuantityField = ({ fieldname }: FieldDefinition): boolean =>
  valueName(fieldname).includes('miktar');

/**
 * Returns how many decimals a number field takes at most, and how many it always shows (`minDecimals`). Quantities take at
 * least as many as in lists. Undefined: not restricted.
 */
export function decimalsOfField(field: FieldDefinition): { decimals?: number; minDecimals?: number } {
  const own = field.precision === undefined ? undefined : Number(field.precision);
  const decimals = own && isQuantityField(field) ? Math.max(own, decimalsFor('miktar')) : own;
  return { decimals, minDecimals: field.leastprecision ?? own };
}

/** Returns the pages that have this field. */
export const pagesWithField = (pages: Page[], name: string): Page[] =>
  pages.filter(({ alanlar }) => alanlar.some(({ fieldname }) => valueName(fieldname) === name));

/** Whether nobody can type into the field, because its value is computed. */
export const isComputedField = (field: FieldDefinition | undefined): boolean => isYes(field?.readonly);

/** Key and text of a choice. Further entries describe it. */
type Choice = any[] & Option;

/**
 * Returns the choices of a field, as key and text: [['A', 'Aktif'], …]. They are the user's branches if the field asks
 * for a branch, else what the template lists. [] if it has none. Asks no server.
 */
export function choicesOf({ widgetinit, liste, specialwidgetinittype: kind }: FieldDefinition): Choice[] {
  if (kind === 'subeler' || kind === ALL_BRANCHES)
    return [
      ...(kind === ALL_BRANCHES ? [[0, 'Genel'] as Choice] : []),
      ...data.subeler.map((one): Choice => [one._key, one.subeadi]),
    ];
  const own = parseOptions(widgetinit);
  return (own.length ? own : parseOptions(liste)) as Choice[];
}

/**
 * Returns the key that a combo of a new record starts with, without setting it: the user's own branch or warehouse if
 * the field asks for one, else the first choice. Undefined if there are no choices.
 */
export function initialChoice(field: FieldDefinition): unknown {
  if (field.specialwidgetinittype === 'subeler') return defaultBranch();
  const choices = choicesOf(field);
  const isOffered = ({ _key }: UserWarehouse) => choices.some(([key]) => sameKey(key, _key));
  const isPlace = valueName(field.fieldname).startsWith('_key_sis_depo');
  return (isPlace && defaultWarehouse(data.depoListIslem.filter(isOffered))?._key) || choices[0]?.[0];
}

/** Returns the name in a stored branch or warehouse that isn't among the user's choices. Undefined for other values. */
export const branchOrWarehouseName = (value: any): string | undefined => value?.depoadi ?? value?.subeadi;

/**
 * Returns what the server needs to know to give the next number for this field: its table and column, and what
 * restricts the series, such as the branch. Asks for no number itself.
 */
export function numberSeriesOf({ fieldname, ...field }: FieldDefinition): NumberSeries {
  const point = fieldname.indexOf('.');
  return {
    table_name: fieldname.slice(0, Math.max(0, point)),
    column_name: fieldname.slice(point + 1),
    templateType: field.templateType,
    statu: field.statu,
    oneki: field.oneki,
    filters: field.filters,
    subekey: field.subekey,
    depokey: field.depokey,
    kategori: field.kategori,
  };
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Returns a number as a text without exponent, which the server couldn't read. Other values stay as they are. */
const formatNumberForServer = (value: unknown) =>
  typeof value === 'number' || typeof value === 'bigint' ? toBigOrZero(value).toFixed() : value;

/**
 * Returns a field's value as the server expects it: for a lookup or combo the record's key, for a number a text without
 * exponent. Nothing is 0 for a lookup, null for a number or day, [] for several choices, and "" for a text. `widget`:
 * type of the field's control; without it, judges by the value.
 */
export function toServerValue(widget: string | undefined, value: any): any {
  switch (widget) {
    case 'lookup': {
      const key = keyOf(value);
      return keyText(key) ? key : 0;
    }
    case 'mlookup':
    case 'mcombo':
      return Array.isArray(value) ? value.map(keyOf) : hasContent(value) ? value : [];
    case 'numeric':
      return hasContent(value) ? formatNumberForServer(value) : null;
    case 'date':
    case 'time':
    case 'datetime':
      return hasContent(value) ? value : null;
    case 'check':
      return value === undefined ? false : value;
    case 'combo':
      return keyOf(value) ?? '';
    case undefined:
      if (Array.isArray(value) && value.every(isRecord)) return value.map(toServerLine);
      return isRecord(value) && '_key' in value ? value._key : value;
    case 'text':
    case 'telefon':
    case 'note':
    case 'txe':
    case 'keyedit':
      return value === undefined ? '' : value;
    // The app can't show this kind of field, so nobody has changed its value: it is sent back as it was read.
    default:
      return value;
  }
}

/** Returns a line with all its values as the server expects them. */
const toServerLine = (line: Record<string, unknown>) =>
  Object.fromEntries(Object.entries(line).map(([name, value]) => [name, toServerValue(undefined, value)]));

/** Whether there is any value. True for 0, false and []. */
const hasContent = (value: unknown): boolean => value !== undefined && value !== null && value !== '';

/**
 * Returns whether a field is empty. A number 0 and a check box that is off count as filled; a lookup without a key, no
 * ticked choices, and the server's "0000-00-00" for no date count as empty.
 */
export function isEmptyValue(widget: string | undefined, value: unknown): boolean {
  if (widget === 'lookup') return !keyText(keyOf(value));
  if (widget === 'date') return !formatDay(value as string);
  if (widget === 'coordinate' && isRecord(value)) return !hasContent(value.x) || !hasContent(value.y);
  return !hasContent(value) || (Array.isArray(value) && value.length === 0);
}

/** Whether the field is required and this value doesn't fill it. */
export const isMissingValue = (field: FieldDefinition, value: unknown): boolean =>
  isYes(field.mandatory) &&
  (isEmptyValue(field.widgettype, value) || (!!field.nonzero && toBigOrZero(value).eq(0)));

/**
 * Returns whether two values of a field are the same: 5 and "5" are, and so are null, undefined and "". 0 and ""
 * aren't, nor are "2.5" and "2.50". Records are compared by all their values, not only by their keys; lists also by
 * their order.
 */
export function isSameFieldValue(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (!hasContent(a) || !hasContent(b)) return !hasContent(a) && !hasContent(b);
  if (Array.isArray(a) && Array.isArray(b))
    return a.length === b.length && a.every((one, i) => isSameFieldValue(one, b[i]));
  if (isRecord(a) && isRecord(b)) {
    const names = new Set([...Object.keys(a), ...Object.keys(b)]);
    return [...names].every(name => isSameFieldValue(a[name], b[name]));
  }
  return !isRecord(a) && !isRecord(b) && String(a) === String(b);
}
