import { parseDay } from '@/core/days';
import { Big } from '@/core/numbers';
import { normalizeForSearch, spellingVariants } from '@/core/text';
import { parseAmount } from '@/ui/fields/numberTyping';
import type { RequestPart, SearchTree } from './types';

/** A field that the server can search. */
interface SearchField {
  name: string;
  type?: string;
  /** What is shown in place of its values. */
  valueTexts?: Record<string, string>;
  /** Its values hold several keys. */
  hasSeveralKeys?: boolean;
}

/** "10 600,00 TL" and "10 600,00 (B)" are one amount, typed or copied from a row, where its spaces don't break. */
const AMOUNT_WITH_SPACES = /^-?\d{1,3}(\s\d{3})+([.,]\d+)?(\s?\D{1,5})?$/;
const AMOUNT = /^-?[\d.,]*\d[.,]?$/;

const splitWords = (text: string): string[] =>
  AMOUNT_WITH_SPACES.test(text) ? [text] : text.split(/\s+/).filter(word => /[\p{L}\p{N}]/u.test(word));

/** Whether a text can stand in a field and not be found there as it was typed. */
export const hasOtherSpellings = (text: string): boolean =>
  /\s/.test(text.trim()) || spellingVariants(text).some(ways => ways.length > 1);

/** Amounts are shown rounded, and typed without their last decimals. */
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

/** With Turkish letters or without them. */
function spellingConditions(field: string, word: string): SearchTree[] {
  const pieces = spellingVariants(word).map(ways => ways.map((way): SearchTree => ({ AND: [[field, way]] })));
  return pieces.length === 1 ? pieces[0]! : [{ AND: pieces.map(ways => ({ OR: ways })) }];
}

function fieldConditions(
  word: string,
  { name, type, valueTexts = {}, hasSeveralKeys }: SearchField,
): SearchTree[] {
  const letters = Object.keys(valueTexts).filter(letter =>
    normalizeForSearch(valueTexts[letter]!).includes(normalizeForSearch(word)),
  );
  const said = letters.map(
    (letter): SearchTree => ({ AND: [hasSeveralKeys ? [name, letter] : [name, '=', letter]] }),
  );
  const day = parseDay(word);
  if (type === 'date') return day ? [...said, { AND: [[name, day]] }] : said;
  if (type === 'numeric') return [...said, ...amountConditions(name, word)];
  if (type === 'time') return /^\d\d?:\d\d/.test(word) ? [{ AND: [[name, word.padStart(5, '0')]] }] : said;
  return [...said, ...spellingConditions(name, word)];
}

/** Every word stands in one of the fields, in whichever order. Nothing where that can't be. */
export function createWideSearch(text: string, fields: SearchField[]): RequestPart | undefined {
  const words = splitWords(text.trim()).map(word => fields.flatMap(field => fieldConditions(word, field)));
  // For the server an empty choice restricts nothing.
  if (!words.length || words.some(terms => !terms.length)) return undefined;
  return { searchTrees: words.map(terms => ({ OR: terms })) };
}
