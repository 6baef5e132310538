import { parseDay } from '@/core/days';
import { Big } from '@/core/numbers';
import { normalizeForSearch, spellingVariants } from '@/core/text';
import { readAmount } from '@/ui/fields/numberTyping';
import type { RequestPart, SearchTree } from './types';

/** A field that the server can search. */
interface Searchable {
  name: string;
  type?: string;
  /** What is shown in place of its values. */
  words?: Record<string, string>;
  /** Its values hold several keys. */
  several?: boolean;
}

/** "10 600,00 TL" and "10 600,00 (B)" are one amount, typed or copied from a row, where its spaces don't break. */
const GROUPED = /^-?\d{1,3}(\s\d{3})+([.,]\d+)?(\s?\D{1,5})?$/;
const AMOUNT = /^-?[\d.,]*\d[.,]?$/;

const wordsOf = (text: string): string[] =>
  GROUPED.test(text) ? [text] : text.split(/\s+/).filter(word => /[\p{L}\p{N}]/u.test(word));

/** Whether a text can stand in a field and not be found there as it was typed. */
export const hasOtherWays = (text: string): boolean =>
  /\s/.test(text.trim()) || spellingVariants(text).some(ways => ways.length > 1);

/** Amounts are shown rounded, and typed without their last decimals. */
function near(field: string, word: string): SearchTree[] {
  if (!GROUPED.test(word) && !AMOUNT.test(word)) return [];
  const value = readAmount(word);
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
function spelled(field: string, word: string): SearchTree[] {
  const pieces = spellingVariants(word).map(ways => ways.map((way): SearchTree => ({ AND: [[field, way]] })));
  return pieces.length === 1 ? pieces[0]! : [{ AND: pieces.map(ways => ({ OR: ways })) }];
}

function inField(word: string, { name, type, words = {}, several }: Searchable): SearchTree[] {
  const letters = Object.keys(words).filter(letter =>
    normalizeForSearch(words[letter]!).includes(normalizeForSearch(word)),
  );
  const said = letters.map(
    (letter): SearchTree => ({ AND: [several ? [name, letter] : [name, '=', letter]] }),
  );
  const day = parseDay(word);
  if (type === 'date') return day ? [...said, { AND: [[name, day]] }] : said;
  if (type === 'numeric') return [...said, ...near(name, word)];
  if (type === 'time') return /^\d\d?:\d\d/.test(word) ? [{ AND: [[name, word.padStart(5, '0')]] }] : said;
  return [...said, ...spelled(name, word)];
}

/** Every word stands in one of the fields, in whichever order. Nothing where that can't be. */
export function wideSearch(text: string, fields: Searchable[]): RequestPart | undefined {
  const words = wordsOf(text.trim()).map(word => fields.flatMap(field => inField(word, field)));
  // For the server an empty choice restricts nothing.
  if (!words.length || words.some(terms => !terms.length)) return undefined;
  return { searches: words.map(terms => ({ OR: terms })) };
}
