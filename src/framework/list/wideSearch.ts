import { parseDay } from '@/core/days';
import { Big } from '@/core/numbers';
import { normalizeForSearch, spellingVariants } from '@/core/text';
import { parseAmount } from '@/ui/fields/numberTyping';
import type { RequestPart, SearchTree } from './types';

/** A field in which the server can search. */
interface SearchField {
  name: string;
  type?: string;
  /** Texts that are shown in place of the field's values. */
  valueTexts?: Record<string, string>;
  /** True if a value can hold several keys. */
  hasSeveralKeys?: boolean;
}

/** An amount such as "10 600,00 TL", which must not be split into words. */
const AMOUNT_WITH_SPACES = /^-?\d{1,3}(\s\d{3})+([.,]\d+)?(\s?\D{1,5})?$/;
const AMOUNT = /^-?[\d.,]*\d[.,]?$/;

/** Returns the words of a text, without those that have no letter or digit. An amount is one word. */
const splitWords = (text: string): string[] =>
  AMOUNT_WITH_SPACES.test(text) ? [text] : text.split(/\s+/).filter(word => /[\p{L}\p{N}]/u.test(word));

/**
 * Whether the text can be in a field that the usual search for it doesn't find: it has several words, or Turkish
 * letters that may be written otherwise.
 */
export const hasOtherSpellings = (text: string): boolean =>
  /\s/.test(text.trim()) || spellingVariants(text).some(ways => ways.length > 1);

/**
 * Returns the condition that a field's amount becomes the typed one if it is rounded or cut off: "12,5" finds 12.45 to
 * 12.59. `[]` if the word is no amount.
 */
function amountConditions(field: string, word: string): SearchTree[] {
  if (!AMOUNT_WITH_SPACES.test(word) && !AMOUNT.test(word)) return [];
  const value = parseAmount(word);
  if (!value) return [];
  const unit = new Big(10).pow(-(value.split('.')[1]?.length ?? 0));
  const [down, up] = value.startsWith('-') ? [unit, unit.div(2)] : [unit.div(2), unit];
  return [
    {
      AND: [
        [field, '>=', new Big(value).minus(down).toFixed()],
        [field, '<', new Big(value).plus(up).toFixed()],
      ],
    },
  ];
}

/** Returns conditions for the word with Turkish letters and without them. */
function spellingConditions(field: string, word: string): SearchTree[] {
  const pieces = spellingVariants(word).map(ways => ways.map((way): SearchTree => ({ AND: [[field, way]] })));
  return pieces.length === 1 ? pieces[0]! : [{ AND: pieces.map(ways => ({ OR: ways })) }];
}

/**
 * Returns the conditions of which one has to hold if the word is in this field, either in its value or in the text
 * shown for it ("Aktif"). `[]` if it can't be there, such as a name in a date field.
 */
function fieldConditions(
  word: string,
  { name, type, valueTexts = {}, hasSeveralKeys }: SearchField,
): SearchTree[] {
  const matchingValues = Object.keys(valueTexts).filter(value =>
    normalizeForSearch(valueTexts[value]!).includes(normalizeForSearch(word)),
  );
  const byText = matchingValues.map(
    (value): SearchTree => ({ AND: [hasSeveralKeys ? [name, value] : [name, '=', value]] }),
  );
  const day = parseDay(word);
  if (type === 'date') return day ? [...byText, { AND: [[name, day]] }] : byText;
  if (type === 'numeric') return [...byText, ...amountConditions(name, word)];
  if (type === 'time') return /^\d\d?:\d\d/.test(word) ? [{ AND: [[name, word.padStart(5, '0')]] }] : byText;
  return [...byText, ...spellingConditions(name, word)];
}

/**
 * Returns conditions for rows that have every word of the text, in any order and each in any of the fields. An amount
 * such as "10 600,00" is one word. Undefined for an empty text, or if a word can't be in any field.
 */
export function createWideSearch(text: string, fields: SearchField[]): RequestPart | undefined {
  const words = splitWords(text.trim()).map(word => fields.flatMap(field => fieldConditions(word, field)));
  // The server ignores an empty list of alternatives, and would return all rows.
  if (!words.length || words.some(terms => !terms.length)) return undefined;
  return { searchTrees: words.map(terms => ({ OR: terms })) };
}
