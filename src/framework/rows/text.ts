import { formatDay, formatDayAndTime } from '@/core/days';
import { formatNumber, toBig, toBigOrZero } from '@/core/numbers';
import { priceDecimals } from '@/core/parameters';
import { translate } from '@/core/translate';
import { zxcommon } from '@/core/zxcommon';
import { optionsIn } from '../form/offered';
import { LITERAL, linesOf, NONE, type NumberKind, type RowDesign, type RowDesignCell, SLOTS } from './design';
import { type Choice, type FieldTypeMap, readChoices } from './fields';

/** "a.b" looks into the record behind a. */
function valueAt(row: Record<string, any>, path: string): unknown {
  return path.split('.').reduce<any>((value, name) => value?.[name], row);
}

function comboText(value: any, options: unknown): unknown {
  const list = Array.isArray(value);
  const choices: Choice[] = list ? optionsIn(value) : readChoices(options);
  const key = list ? value.at(-1) : (value?._key ?? value);
  return translate._(choices.find(([choice]) => String(choice) === String(key))?.[1] ?? '');
}

/** How the server spells what it hasn't described yet, or at all: on a slow line the rows come first. */
const SPELLINGS: [type: string, spelling: RegExp][] = [
  ['numeric', /^-?\d+\.\d{10}$/],
  ['date', /^\d{4}-\d\d-\d\d([ T]00:00:00(\.0+)?)?$/],
  ['time', /^\d\d:\d\d:\d\d$/],
];
const typeBy = (value: unknown): string | undefined =>
  typeof value === 'string' ? SPELLINGS.find(([, spelling]) => spelling.test(value))?.[0] : undefined;

/** A value as people read it. `kind` counts for numbers only. */
function showValue(value: unknown, type: string | undefined, kind: NumberKind): string {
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
const isIdle = (parts: string[], at: number) =>
  at > 0 &&
  at < parts.length - 1 &&
  SEPARATOR.test(parts[at]!) &&
  !(parts[at - 1]!.trim() && parts[at + 1]!.trim());

/** "Bel.:", "(A)" or "( 0 )" says nothing: words around a value go with it. */
const NAMES = /[:()]\s*$/;

const ZERO = /^\s*0([.,]0+)?\s*$/;

/** Designs are written "Fiş:" and "Fiş : "; people read one of them. */
const COLON = /\s*:\s*$/;

/** "Adet" says nothing where the quantity is missing, or isn't for this user's eyes. */
const UNIT = /birim/;

/** "(Fat. No :": the server's dictionary knows the words without their signs. */
const inLanguage = (words: string): string =>
  words.replace(/[^\s:(/-].*?(?=[\s:()/-]*$)/s, said => translate._(said));

/** A design says "money" of each number of which nobody has told it more. */
const QUANTITY = /miktar|^(fiili|gercek)_stok$/;

/** What one of the goods costs. A night in a hotel is an amount. */
const PRICE = /^(?!.*(oda|odeme)fiyat).*fiyat(i|_?\d+|indirimli)?$/;

const SAYS_CURRENCY = /^(_key_sis_)?doviz(turu|adi)?\d*$/;

export interface CellOptions {
  /** The row is a line of a form: its combo values are shown as words. */
  line?: boolean;
  /** What stands beside an amount, unless the cell names its currency itself. */
  currency?: (column: string) => string;
}

/** The text of one cell: up to three values, each with a blank in front. */
export function cellText(
  item: RowDesignCell,
  row: Record<string, any>,
  types: FieldTypeMap,
  { line, currency }: CellOptions = {},
): string {
  const parts: string[] = [];
  let hasValue: boolean | undefined;
  let inBrackets = false;
  let isNamed = false;
  const named = SLOTS.some(slot => SAYS_CURRENCY.test(item.field[`label${slot}`]));
  let lacksAmount = false;
  for (const slot of SLOTS) {
    const label = item.field[`label${slot}`];
    if (label === NONE) continue;
    const isField = Boolean(label) && label !== LITERAL;
    const value: unknown = isField && !(lacksAmount && UNIT.test(label)) ? valueAt(row, label) : undefined;
    lacksAmount = isField && (value ?? '') === '';
    if (value === undefined || value === null) {
      const words = (item.field[`field${slot}`] ?? '').replace(COLON, ':');
      if (isField) hasValue ??= false;
      else {
        isNamed ||= NAMES.test(words);
        inBrackets ||= words.trim().endsWith('(');
      }
      parts.push(inLanguage(words));
      continue;
    }
    const type = types[label] ?? typeBy(value);
    const shown = line && type === 'combo' ? comboText(value, types[`${label}Combo`]) : value;
    // Nothing is nothing in every currency.
    const beside = type === 'numeric' && !toBigOrZero(value).eq(0) && !named && currency?.(label);
    const kind = item.numeric?.[`numericPicker${slot}`] ?? 'para';
    // An amount in another currency isn't in the company's own one as well, whatever the design says.
    const amountKind = beside && kind === 'yerelpara' ? 'para' : kind;
    const isPrice = type === 'numeric' && PRICE.test(label) && amountKind.endsWith('para');
    const text = isPrice
      ? zxcommon.zxNumericEdit(value, amountKind as 'para', priceDecimals(value))
      : showValue(shown, type, kind === 'para' && QUANTITY.test(label) ? 'miktar' : amountKind);
    hasValue ||= Boolean(text.trim()) && !(inBrackets && ZERO.test(text));
    parts.push(beside ? `${text}\u00a0${beside}` : text);
  }
  if (isNamed && hasValue === false) return '';
  return parts
    .filter((_, at) => !isIdle(parts, at))
    .map(part => ` ${part}`)
    .join('');
}

/** What a row is called by: what its first two lines begin with, mostly a code and a name. */
export const firstTexts = (
  design: RowDesign,
  row: Record<string, any>,
  types: FieldTypeMap,
  options?: CellOptions,
): string =>
  linesOf(design)
    .map(cells => cells.map(item => cellText(item, row, types, options).trim()).find(Boolean))
    .filter(Boolean)
    .slice(0, 2)
    .join(' · ');

/** "10 600,00 ₺" stands on one line: broken behind the 10 it would be read as another amount. */
export const unbroken = (text: string): string => text.replace(/(\d) (?=\d{3}(?!\d)|₺)/g, '$1\u00a0');
