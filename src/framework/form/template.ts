import { type Depo, data, defaultBranch, defaultWarehouse } from '@/core/data';
import { formatDay } from '@/core/days';
import { isYes } from '@/core/flags';
import { keyOf, keyText, sameKey } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import { type Option, parseOptions } from '@/ui/fields/options';
import type { NumberSeries } from '@/ui/lookup/NuvKeyEdit';

/** A field as the server's screen template describes it. */
export interface FieldDefinition {
  fieldname: string;
  widgettype: string;
  title?: string;
  show?: boolean;
  mandatory?: boolean;
  /** A mandatory number counts as missing while it is 0. */
  nonzero?: boolean;
  readonly?: boolean;
  default?: any;
  widgetinit?: string;
  /** Choices in place of an empty `widgetinit`. */
  liste?: string;
  /** "subeler": the user's branches; "genel+subeler": or none of them. */
  specialwidgetinittype?: string;
  targetscreenid?: string;
  targetresultkey?: string;
  infofields?: string[];
  filter?: any[];
  fieldname_x?: string;
  fieldname_y?: string;
  /** How many decimals a number always shows. Further ones, up to `precision`, are shown where they aren't 0. */
  leastprecision?: number;
  /** The button changes nothing, so it also works while the record is only looked at. */
  views?: boolean;
  [more: string]: any;
}

export interface Page {
  pagename: string;
  /** A "Normal" page shows fields, a "Liste" or "CardList" page shows lines. */
  pagetype: string;
  tagname?: string;
  modelname?: string;
  showbarcode?: number | boolean;
  alanlar: FieldDefinition[];
  subpages?: Page[];
}

/** The page of the lines that a line has itself. */
export const subpageOf = (page: Page | undefined, tag: string): Page | undefined =>
  page?.subpages?.find(sub => sub.tagname === tag);

/** Branches, or what belongs to all of them. */
const ALL_BRANCHES = 'genel+subeler';

/** Makes a page for a form that the server doesn't describe. */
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

/** The field "scf_kasaislemleri.borc" holds the record's value "borc". */
export const valueName = (fieldname: string): string => fieldname.slice(fieldname.indexOf('.') + 1);

export const isQuantityField = ({ fieldname }: FieldDefinition): boolean =>
  valueName(fieldname).includes('miktar');

/**
 * The decimals that a number takes, and how many of them are always shown. A quantity takes as many as in any list, also where its
 * description says fewer; whole pieces stay whole.
 */
export function decimalsOfField(field: FieldDefinition): { decimals?: number; least?: number } {
  const own = field.precision === undefined ? undefined : Number(field.precision);
  const decimals = own && isQuantityField(field) ? Math.max(own, decimalsFor('miktar')) : own;
  return { decimals, least: field.leastprecision ?? own };
}

/** Those that have this field, whatever the company calls them. */
export const pagesWithField = (pages: Page[], name: string): Page[] =>
  pages.filter(({ alanlar }) => alanlar.some(({ fieldname }) => valueName(fieldname) === name));

/** Nobody types into such a field: what stands there is computed from what people type. */
export const isComputedField = (field: FieldDefinition | undefined): boolean => isYes(field?.readonly);

/** Lists to be ticked say more about an entry behind its first two places. */
type Choice = any[] & Option;

/**
 * What a combo offers. Branches are the user's own ones, whatever the description lists; other choices that it leaves open stand
 * beside them.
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

/** What a combo of a new record starts with: the user's own branch or warehouse goes before the first one. */
export function initialChoice(field: FieldDefinition): unknown {
  if (field.specialwidgetinittype === 'subeler') return defaultBranch();
  const choices = choicesOf(field);
  const isOffered = ({ _key }: Depo) => choices.some(([key]) => sameKey(key, _key));
  const isPlace = valueName(field.fieldname).startsWith('_key_sis_depo');
  return (isPlace && defaultWarehouse(data.depoListIslem.filter(isOffered))?._key) || choices[0]?.[0];
}

/** Who works in one branch isn't offered the others, but reads their names: where the goods of a slip go. */
export const branchOrWarehouseName = (value: any): string | undefined => value?.depoadi ?? value?.subeadi;

/** What a number field is filled by. */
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

/** The server reads no exponents. */
const formatNumberForServer = (value: unknown) =>
  typeof value === 'number' || typeof value === 'bigint' ? toBigOrZero(value).toFixed() : value;

/** Writes a field's value as the server expects it when the form is saved. */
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
    // The app can't show this kind of field, so nobody has changed it: it goes back as it was read.
    default:
      return value;
  }
}

const toServerLine = (line: Record<string, unknown>) =>
  Object.fromEntries(Object.entries(line).map(([name, value]) => [name, toServerValue(undefined, value)]));

const hasContent = (value: unknown): boolean => value !== undefined && value !== null && value !== '';

/** Whether the user has still to fill the field. A number of 0 is filled, a lookup without a key isn't. */
export function isEmptyValue(widget: string | undefined, value: unknown): boolean {
  if (widget === 'lookup') return !keyText(keyOf(value));
  if (widget === 'date') return !formatDay(value as string);
  if (widget === 'coordinate' && isRecord(value)) return !hasContent(value.x) || !hasContent(value.y);
  return !hasContent(value) || (Array.isArray(value) && value.length === 0);
}

/** Whether the form can't be saved until the user has filled this field. */
export const isMissingValue = (field: FieldDefinition, value: unknown): boolean =>
  isYes(field.mandatory) &&
  (isEmptyValue(field.widgettype, value) || (!!field.nonzero && toBigOrZero(value).eq(0)));

/** Whether two values of a field mean the same: 5 and "5" do, and so do null and "". */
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
