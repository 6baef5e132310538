import { keyOf, keyText } from '@/core/keys';
import { amount } from '@/core/numbers';
import { readOptions } from '@/ui/fields/options';
import type { NumberSeries } from '@/ui/lookup/NuvKeyEdit';

/** A field as the server's screen template describes it. */
export interface FieldDefinition {
  fieldname: string;
  widgettype: string;
  title?: string;
  show?: boolean;
  mandatory?: boolean;
  /** Of a mandatory number: 0 isn't one. */
  nonzero?: boolean;
  readonly?: boolean;
  default?: any;
  widgetinit?: string;
  targetscreenid?: string;
  targetresultkey?: string;
  infofields?: string[];
  filter?: any[];
  fieldname_x?: string;
  fieldname_y?: string;
  /** Of a number: decimals that are always shown; those from there to its precision only where they aren't 0. */
  leastprecision?: number;
  /** Of a button: changes nothing, and so is also there when the record is only looked at. */
  views?: boolean;
  [more: string]: any;
}

export interface Page {
  pagename: string;
  /** "Normal": fields. "Liste", "CardList": lines. */
  pagetype: string;
  tagname?: string;
  modelname?: string;
  showbarcode?: number | boolean;
  alanlar: FieldDefinition[];
  subpages?: Page[];
}

/** A page of one's own, for a form that the server doesn't describe. */
export const page = (pagename: string, alanlar: FieldDefinition[]): Page => ({
  pagename,
  pagetype: 'Normal',
  alanlar,
});

export const field = (
  fieldname: string,
  title: string,
  widgettype = 'text',
  more: Partial<FieldDefinition> = {},
): FieldDefinition => ({ fieldname, title, widgettype, show: true, ...more });

/** A value's name is what follows the first point of the field's name. */
export const valueName = (fieldname: string): string => fieldname.slice(fieldname.indexOf('.') + 1);

/** The server writes flags as booleans, numbers and letters. */
export const isSet = (flag: unknown): boolean =>
  flag === true || flag === 1 || flag === '1' || flag === 't' || flag === 'true' || flag === 'E';

const FLAGS: [on: unknown, off: unknown][] = [
  [true, false],
  [1, 0],
  ['1', '0'],
  ['t', 'f'],
  ['E', 'H'],
  ['true', 'false'],
];

/** A flag turned on or off in the spelling that its record uses. */
export const flagLike = (value: unknown, on: boolean): unknown =>
  (FLAGS.find(pair => pair.includes(value)) ?? FLAGS[0]!)[on ? 0 : 1];

export const choicesOf = ({ widgetinit }: FieldDefinition): any[][] =>
  readOptions(widgetinit) as unknown as any[][];

/** What a number field is filled by. */
export function seriesOf({ fieldname, ...field }: FieldDefinition): NumberSeries {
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

const numberText = (value: unknown) =>
  typeof value === 'number' || typeof value === 'bigint' ? String(value) : value;

/** A value as the server wants it back. What was read and not touched keeps its value. */
export function outgoing(widget: string | undefined, value: any): any {
  switch (widget) {
    case 'lookup': {
      const key = keyOf(value);
      return keyText(key) ? key : 0;
    }
    case 'mlookup':
    case 'mcombo':
      return Array.isArray(value) ? value.map(keyOf) : hasContent(value) ? value : [];
    case 'numeric':
      return hasContent(value) ? numberText(value) : null;
    case 'date':
    case 'time':
    case 'datetime':
      return hasContent(value) ? value : null;
    case 'check':
      return value === undefined ? false : value;
    case 'combo':
      return keyOf(value) ?? '';
    case undefined:
      if (Array.isArray(value) && value.every(isRecord)) return value.map(plainLine);
      return isRecord(value) && '_key' in value ? value._key : value;
    case 'text':
    case 'telefon':
    case 'note':
    case 'txe':
    case 'keyedit':
      return value === undefined ? '' : value;
    // A kind that this app doesn't know can't have been changed: what was read goes back, and nothing in place of nothing.
    default:
      return value;
  }
}

const plainLine = (line: Record<string, unknown>) =>
  Object.fromEntries(Object.entries(line).map(([name, value]) => [name, outgoing(undefined, value)]));

const hasContent = (value: unknown): boolean => value !== undefined && value !== null && value !== '';

/** Nothing, "", an empty list and a lookup without key are empty; 0 isn't. */
export function isEmpty(widget: string | undefined, value: unknown): boolean {
  if (widget === 'lookup') return !keyText(keyOf(value));
  if (widget === 'coordinate' && isRecord(value)) return !hasContent(value.x) || !hasContent(value.y);
  return !hasContent(value) || (Array.isArray(value) && value.length === 0);
}

/** Nothing can be saved before it is filled. */
export const isMissing = (field: FieldDefinition, value: unknown): boolean =>
  isSet(field.mandatory) && (isEmpty(field.widgettype, value) || (!!field.nonzero && amount(value).eq(0)));

/** Whether a value that is set differs from the one that stands there. */
export function isSame(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (!hasContent(a) || !hasContent(b)) return !hasContent(a) && !hasContent(b);
  if (Array.isArray(a) && Array.isArray(b))
    return a.length === b.length && a.every((one, i) => isSame(one, b[i]));
  if (isRecord(a) && isRecord(b)) {
    const names = new Set([...Object.keys(a), ...Object.keys(b)]);
    return [...names].every(name => isSame(a[name], b[name]));
  }
  return !isRecord(a) && !isRecord(b) && String(a) === String(b);
}
