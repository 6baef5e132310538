import { formatDay, formatDayAndTime } from '@/core/days';
import { formatNumber, toBig, toBigOrZero } from '@/core/numbers';
import { priceDecimals } from '@/core/parameters';
import { translate } from '@/core/translate';
import { zxcommon } from '@/core/zxcommon';
import { optionsIn } from '@/framework/form/offered';
import { type Choice, type FieldTypeMap, parseChoices } from './listFields';
import {
  cellsByLine,
  FIXED_TEXT,
  NO_FIELD,
  type NumberKind,
  type RowDesign,
  type RowDesignCell,
  SLOTS,
} from './rowDesign';

/** "a.b" looks into the record behind a. */
function valueAt(row: Record<string, any>, path: string): unknown {
  return path.split('.').reduce<any>((value, name) => value?.[name], row);
}

function choiceText(value: any, options: unknown): unknown {
  const list = Array.isArray(value);
  const choices: Choice[] = list ? optionsIn(value) : parseChoices(options);
  const key = list ? value.at(-1) : (value?._key ?? value);
  return translate._(choices.find(([choice]) => String(choice) === String(key))?.[1] ?? '');
}

/** How the server spells what it hasn't described yet, or at all: on a slow line the rows come first. */
const TYPE_PATTERNS: [type: string, spelling: RegExp][] = [
  ['numeric', /^-?\d+\.\d{10}$/],
  ['date', /^\d{4}-\d\d-\d\d([ T]00:00:00(\.0+)?)?$/],
  ['time', /^\d\d:\d\d:\d\d$/],
];
const guessType = (value: unknown): string | undefined =>
  typeof value === 'string' ? TYPE_PATTERNS.find(([, spelling]) => spelling.test(value))?.[0] : undefined;

/** A value as people read it. `kind` counts for numbers only. */
function formatValue(value: unknown, type: string | undefined, kind: NumberKind): string {
  if (type === 'numeric') {
    // Half days count.
    if (kind === 'gün') return formatNumber(value);
    return kind === 'sayi'
      ? (toBig(value)?.round(0, 0).toFixed() ?? '')
      : zxcommon.zxNumericEdit(value, kind);
  }
  if (type === 'date') return formatDay(String(value));
  if (type === 'moment') return formatDayAndTime(String(value));
  if (type === 'time') return String(value).slice(0, 5);
  return typeof value === 'object' ? '' : String(value);
}

/** "/", "-" and "·" stand between two values: where one of them is missing there is nothing to keep apart. */
const SEPARATOR = /^[\s/·-]+$/;
const isNeedlessSeparator = (parts: string[], at: number) =>
  at > 0 &&
  at < parts.length - 1 &&
  SEPARATOR.test(parts[at]!) &&
  !(parts[at - 1]!.trim() && parts[at + 1]!.trim());

/** "Bel.:", "(A)" or "( 0 )" says nothing: words around a value go with it. */
const LABEL_END = /[:()]\s*$/;

const ZERO = /^\s*0([.,]0+)?\s*$/;

/** Designs are written "Fiş:" and "Fiş : "; people read one of them. */
const COLON_AT_END = /\s*:\s*$/;

/** "Adet" says nothing where the quantity is missing, or isn't for this user's eyes. */
const UNIT_FIELD = /birim/;

/** "(Fat. No :": the server's dictionary knows the words without their signs. */
const translateLabel = (words: string): string =>
  words.replace(/[^\s:(/-].*?(?=[\s:()/-]*$)/s, said => translate._(said));

/** A design says "money" of each number of which nobody has told it more. */
const QUANTITY_FIELD = /miktar|^(fiili|gercek)_stok$/;

/** What one of the goods costs. A night in a hotel is an amount. */
const PRICE_FIELD = /^(?!.*(oda|odeme)fiyat).*fiyat(i|_?\d+|indirimli)?$/;

const CURRENCY_FIELD = /^(_key_sis_)?doviz(turu|adi)?\d*$/;

export interface CellOptions {
  /** The row is a line of a form: its combo values are shown as words. */
  isFormLine?: boolean;
  /** What stands beside an amount, unless the cell names its currency itself. */
  currencyOf?: (column: string) => string;
}

/** The text of one cell: up to three values, each with a blank in front. */
export function cellText(
  item: RowDesignCell,
  row: Record<string, any>,
  types: FieldTypeMap,
  { isFormLine, currencyOf }: CellOptions = {},
): string {
  const parts: string[] = [];
  let hasValue: boolean | undefined;
  let inBrackets = false;
  let isNamed = false;
  const named = SLOTS.some(slot => CURRENCY_FIELD.test(item.field[`label${slot}`]));
  let lacksAmount = false;
  for (const slot of SLOTS) {
    const label = item.field[`label${slot}`];
    if (label === NO_FIELD) continue;
    const isField = Boolean(label) && label !== FIXED_TEXT;
    const value: unknown =
      isField && !(lacksAmount && UNIT_FIELD.test(label)) ? valueAt(row, label) : undefined;
    lacksAmount = isField && (value ?? '') === '';
    if (value === undefined || value === null) {
      const words = (item.field[`field${slot}`] ?? '').replace(COLON_AT_END, ':');
      if (isField) hasValue ??= false;
      else {
        isNamed ||= LABEL_END.test(words);
        inBrackets ||= words.trim().endsWith('(');
      }
      parts.push(translateLabel(words));
      continue;
    }
    const type = types[label] ?? guessType(value);
    const shown = isFormLine && type === 'combo' ? choiceText(value, types[`${label}Combo`]) : value;
    // Nothing is nothing in every currency.
    const beside = type === 'numeric' && !toBigOrZero(value).eq(0) && !named && currencyOf?.(label);
    const kind = item.numeric?.[`numericPicker${slot}`] ?? 'para';
    // An amount in another currency isn't in the company's own one as well, whatever the design says.
    const amountKind = beside && kind === 'yerelpara' ? 'para' : kind;
    const isPrice = type === 'numeric' && PRICE_FIELD.test(label) && amountKind.endsWith('para');
    const text = isPrice
      ? zxcommon.zxNumericEdit(value, amountKind as 'para', priceDecimals(value))
      : formatValue(shown, type, kind === 'para' && QUANTITY_FIELD.test(label) ? 'miktar' : amountKind);
    hasValue ||= Boolean(text.trim()) && !(inBrackets && ZERO.test(text));
    parts.push(beside ? `${text}\u00a0${beside}` : text);
  }
  if (isNamed && hasValue === false) return '';
  return parts
    .filter((_, at) => !isNeedlessSeparator(parts, at))
    .map(part => ` ${part}`)
    .join('');
}

/** What a row is called by: what its first two lines begin with, mostly a code and a name. */
export const titleOfRow = (
  design: RowDesign,
  row: Record<string, any>,
  types: FieldTypeMap,
  options?: CellOptions,
): string =>
  cellsByLine(design)
    .map(cells => cells.map(item => cellText(item, row, types, options).trim()).find(Boolean))
    .filter(Boolean)
    .slice(0, 2)
    .join(' · ');

/** "10 600,00 ₺" stands on one line: broken behind the 10 it would be read as another amount. */
export const keepNumbersTogether = (text: string): string =>
  text.replace(/(\d) (?=\d{3}(?!\d)|₺)/g, '$1\u00a0');
