import { findBuiltInTranslation } from './builtInTranslations';
import { data } from './data';
import { FORMER_TEXTS } from './formerTexts';

export type Dictionary = Record<string, string>;
let dictionary: Dictionary = {};

interface TranslateOptions {
  /** Values for each "%s" in the text, in order. */
  r?: unknown[];
  /** Words to take out, such as markup. */
  d?: string[];
}

/**
 * Returns the text with the values `r` in place of each "%s", in order, and without the words `d`: "%s kayıt" with `{
 * r: [3] }` gives "3 kayıt". Translates nothing.
 */
function replaceOrDeleteSpecificWords(text: string, { r = [], d = [] }: TranslateOptions): string {
  let rest = text;
  let filled = '';
  for (const value of r) {
    const at = rest.indexOf('%s');
    if (at < 0) break;
    filled += rest.slice(0, at) + String(value);
    rest = rest.slice(at + 2);
  }
  return d.reduce((result, word) => result.replaceAll(word, ''), filled + rest).trim();
}

/** Returns the translation of a Turkish text into the user's language, or the text itself if there is none. */
function getZxtransValue(text: string): string {
  const before = data.lang !== 'tr' && FORMER_TEXTS[text];
  const known = [text, before].find(one => one && Object.hasOwn(dictionary, one) && dictionary[one]);
  if (known) return dictionary[known]!;
  return findBuiltInTranslation(text, data.lang) || text;
}

export const translate = {
  /** Returns the translation of a Turkish text, or the text itself if there is none. Options put in values for "%s". */
  _(text: string, options?: TranslateOptions): string {
    const found = getZxtransValue(text ?? '');
    return options ? replaceOrDeleteSpecificWords(found, options) : found;
  },
  getZxtransValue,
  replaceOrDeleteSpecificWords,
  /** Replaces all translations. */
  setLangDictionary(next: Dictionary): void {
    dictionary = next;
  },
};
