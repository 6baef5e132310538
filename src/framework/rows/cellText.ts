import { formatDay, formatDayAndTime } from '@/core/days';
import { formatNumber, toBig, toBigOrZero } from '@/core/numbers';
import { priceDecimals } from '@/core/parameters';
import { translate } from '@/core/translate';
import { zxcommon } from '@/core/zxcommon';
import { choicesIn } from '@/framework/form/optionEntries';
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

/** Returns the value of a field, or of a field in a linked record: "stok.kod". */
function valueAt(row: Record<string, any>, path: string): unknown {
  return path.split('.').reduce<any>((value, name) => value?.[name], row);
}

/**
 * Returns the translated text of the chosen value of a form's field, "Aktif" for 'A'; "" if nothing is chosen, or
 * something that isn't among the choices.
 */
function choiceText(value: any, options: unknown): unknown {
  const list = Array.isArray(value);
  const choices: Choice[] = list ? choicesIn(value) : parseChoices(options);
  const key = list ? value.at(-1) : (value?._key ?? value);
  return translate._(choices.find(([choice]) => String(choice) === String(key))?.[1] ?? '');
}

/** How the server writes numbers, days and times. For fields whose type isn't known, or not yet. */
const TYPE_PATTERNS: [type: string, spelling: RegExp][] = [
  ['numeric', /^-?\d+\.\d{10}$/],
  ['date', /^\d{4}-\d\d-\d\d([ T]00:00:00(\.0+)?)?$/],
  ['time', /^\d\d:\d\d:\d\d$/],
];
/** Returns the type that a value seems to have; undefined for a text. */
const guessType = (value: unknown): string | undefined =>
  typeof value === 'string' ? TYPE_PATTERNS.find(([, spelling]) => spelling.test(value))?.[0] : undefined;

/**
 * Returns a value as the user reads it, such as "01.03.2026" or "1 234,50". `kind` only matters for numbers, and
 * decides on their decimals. "" for objects.
 */
function formatValue(value: unknown, type: string | undefined, kind: NumberKind): string {
  if (type === 'numeric') {
    // Days can have halves.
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

/** Signs that stand between two values. */
const SEPARATOR = /^[\s/·-]+$/;
/** Whether a part is a separator beside which a value is missing. */
const isNeedlessSeparator = (parts: string[], at: number) =>
  at > 0 &&
  at < parts.length - 1 &&
  SEPARATOR.test(parts[at]!) &&
  !(parts[at - 1]!.trim() && parts[at + 1]!.trim());

/** How a fixed text ends that only names the next value: "Bel.:" or "(". Without the value it isn't shown. */
const LABEL_END = /[:()]\s*$/;

const ZERO = /^\s*0([.,]0+)?\s*$/;

/** Some designs have "Fiş:", others "Fiş : ". Both are shown as the first. */
const COLON_AT_END = /\s*:\s*$/;

/** A unit isn't shown if its quantity is missing or hidden from the user. */
const UNIT_FIELD = /birim/;

/** Returns a fixed text translated, without its signs: "(Fat. No :" is found as "Fat. No". */
const translateLabel = (words: string): string =>
  words.replace(/[^\s:(/-].*?(?=[\s:()/-]*$)/s, said => translate._(said));

/** Fields that hold quantities, though the design treats them as money unless told otherwise. */
const QUANTITY_FIELD = /miktar|^(fiili|gercek)_stok$/;

/** Fields that hold the price of one unit, which may have more decimals. The price of a hotel room is an amount. */
const PRICE_FIELD = /^(?!.*(oda|odeme)fiyat).*fiyat(i|_?\d+|indirimli)?$/;

/** Fields that name a currency. */
const CURRENCY_FIELD = /^(_key_sis_)?doviz(turu|adi)?\d*$/;

export interface CellOptions {
  /** True for a line of a form: there a choice holds a key, which is shown as its text. */
  isFormLine?: boolean;
  /** Returns the currency to be shown after an amount, by column. Not used if the cell shows a currency itself. */
  currencyOf?: (column: string) => string;
}

/**
 * Returns the text of a cell as the user reads it, such as " Tutar: 1 234,50 $": its values and fixed texts, formatted
 * and translated, each with a space before it. "" if only the name of a missing value would be left.
 */
export function cellText(
  item: RowDesignCell,
  row: Record<string, any>,
  types: FieldTypeMap,
  { isFormLine, currencyOf }: CellOptions = {},
): string {
  const parts: string[] = [];
  let hasValue: boolean | undefined;
  let inBrackets = false;
  let hasLabel = false;
  const hasCurrencyField = SLOTS.some(slot => CURRENCY_FIELD.test(item.field[`label${slot}`]));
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
        hasLabel ||= LABEL_END.test(words);
        inBrackets ||= words.trim().endsWith('(');
      }
      parts.push(translateLabel(words));
      continue;
    }
    const type = types[label] ?? guessType(value);
    const shown = isFormLine && type === 'combo' ? choiceText(value, types[`${label}Combo`]) : value;
    // An amount of 0 needs no currency.
    const currency =
      type === 'numeric' && !toBigOrZero(value).eq(0) && !hasCurrencyField && currencyOf?.(label);
    const kind = item.numeric?.[`numericPicker${slot}`] ?? 'para';
    // The currency beside the amount takes the place of the sign that the design would add.
    const amountKind = currency && kind === 'yerelpara' ? 'para' : kind;
    const isPrice = type === 'numeric' && PRICE_FIELD.test(label) && amountKind.endsWith('para');
    const text = isPrice
      ? zxcommon.zxNumericEdit(value, amountKind as 'para', priceDecimals(value))
      : formatValue(shown, type, kind === 'para' && QUANTITY_FIELD.test(label) ? 'miktar' : amountKind);
    hasValue ||= Boolean(text.trim()) && !(inBrackets && ZERO.test(text));
    parts.push(currency ? `${text}\u00a0${currency}` : text);
  }
  if (hasLabel && hasValue === false) return '';
  return parts
    .filter((_, at) => !isNeedlessSeparator(parts, at))
    .map(part => ` ${part}`)
    .join('');
}

/** Returns a title for the row from the first texts of its first two lines, mostly code and name: "M001 · Masa". */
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

/** Returns the text with spaces that don't break within amounts: "10 600,00 ₺" stays on one line. */
export const keepNumbersTogether = (text: string): string =>
  text.replace(/(\d) (?=\d{3}(?!\d)|₺)/g, '$1\u00a0');
