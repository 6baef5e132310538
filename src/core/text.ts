import { data } from './data';

const UPPER: Record<string, string> = { i: 'İ', ş: 'Ş', ç: 'Ç', ğ: 'Ğ', ö: 'Ö', ü: 'Ü' };
const toTurkishUpperCase = (text: string) =>
  text.replace(/[işçğöü]/g, letter => UPPER[letter]!).toUpperCase();

/** Returns a text in lower case; in Turkish "I" becomes "ı". */
const toLanguageLowerCase = (text: string) =>
  (data.lang === 'tr' ? text.replace(/I/g, 'ı') : text).replace(/İ/g, 'i').toLowerCase();

const isNumeric = (text: string) => text.trim() !== '' && !Number.isNaN(Number(text));

/**
 * Returns a text, or with "firstletter" only its first letter, in upper case as Turkish writes it: "i" becomes "İ".
 * Numbers stay as they are.
 */
export function turkishToUpperCase(text: string, mode: 'all' | 'firstletter' = 'all'): string {
  if (!text || isNumeric(text)) return text;
  return mode === 'all' ? toTurkishUpperCase(text) : toTurkishUpperCase(text[0]!) + text.slice(1);
}

/** Abbreviations with vowels. Those without are recognised. */
const ABBREVIATIONS = /^(İYS|ÖTV|ÖİV|EFT|IBAN|GTİP|POS|UPC|EAN|PLU|KGI|KCI|USD|EUR|NUV)$/;

/**
 * Returns "GENEL BİLGİLER" as "Genel Bilgiler", keeping abbreviations such as "KDV". A text that isn't all capitals is
 * returned unchanged.
 */
export function capitalsToTitleCase(text: string): string {
  if (text !== toTurkishUpperCase(text)) return text;
  return text.replace(/\p{L}+/gu, word =>
    ABBREVIATIONS.test(word) || !/[AEIİOÖUÜ]/.test(word)
      ? word
      : word[0] + toLanguageLowerCase(word.slice(1)),
  );
}

const SEARCH_LETTERS: Record<string, string> = {
  İ: 'i',
  I: 'i',
  ı: 'i',
  Ş: 's',
  ş: 's',
  Ğ: 'g',
  ğ: 'g',
  Ü: 'u',
  ü: 'u',
  Ö: 'o',
  ö: 'o',
  Ç: 'c',
  ç: 'c',
};

/** Returns a text in lower case and without Turkish letters, so that "Şişe" and "sise" are found alike. */
export const normalizeForSearch = (text: string): string =>
  text.replace(/[İIıŞşĞğÜüÖöÇç]/g, letter => SEARCH_LETTERS[letter]!).toLowerCase();

/** Letters that people type for each other. */
const OTHER_SPELLING = Object.fromEntries(
  ['cç', 'gğ', 'ıi', 'oö', 'sş', 'uü', 'CÇ', 'GĞ', 'Iİ', 'OÖ', 'SŞ', 'UÜ'].flatMap(([plain, dotted]) => [
    [plain!, dotted!],
    [dotted!, plain!],
  ]),
);

/**
 * Returns all ways to write a word with Turkish and plain letters: "şan" gives [["şan", "san"]]. A long word is split,
 * with a list for each piece. For servers that don't find "Taşılgaz" by "Tasilgaz".
 */
export function spellingVariants(word: string): string[][] {
  const pieces = [['']];
  for (const [at, letter] of [...word].entries()) {
    // No Turkish word begins with "ğ", so "g" is the only spelling there.
    const twin = at || !/g/i.test(letter) ? OTHER_SPELLING[letter] : undefined;
    if (twin && pieces.at(-1)!.length === 8) pieces.push(['']);
    const ways = pieces.pop()!;
    pieces.push(ways.flatMap(way => (twin ? [way + letter, way + twin] : way + letter)));
  }
  return pieces;
}

/** Returns a function that replaces letters as the table says. */
const createReplacer = (table: Record<string, string>) => {
  const pattern = new RegExp(`[${Object.keys(table).join('')}]`, 'g');
  return (text: string) => text.replace(pattern, letter => table[letter]!);
};

const ASCII = { İ: 'I', Ş: 'S', ş: 's', Ğ: 'G', ğ: 'g', Ü: 'U', ü: 'u', Ö: 'O', ö: 'o', Ç: 'C', ç: 'c' };

/** Returns a text with Turkish letters replaced by plain ones. "ı" stays. */
export const replaceTurkishCharacters = createReplacer(ASCII);

const toPrinter = createReplacer({ ...ASCII, ı: 'i', '─': '_' });
/** Returns a text with only the letters that every printer has; each line ends with a line break and a blank. */
export const changeTurkishCharacters = (text: string): string =>
  text
    .split('\n')
    .map(line => `${toPrinter(line)}\n `)
    .join('');

/** Returns a text with Turkish letters written as HTML entities. */
export const replaceTurkishCharactersUtf8 = createReplacer({
  İ: '&#304;',
  ı: '&#305;',
  Ş: '&#350;',
  ş: '&#351;',
  Ğ: '&#286;',
  ğ: '&#287;',
  Ü: '&Uuml;',
  ü: '&uuml;',
  Ö: '&Ouml;',
  ö: '&ouml;',
  Ç: '&Ccedil;',
  ç: '&ccedil;',
});

const LOCAL = /^(?:[^<>()[\]\\.,;:\s@"]+(?:\.[^<>()[\]\\.,;:\s@"]+)*|"[^"]+")$/;
const DOMAIN = /^(?:\[\d{1,3}(?:\.\d{1,3}){3}\]|(?:[a-zA-Z\d-]+\.)+[a-zA-Z]{2,})$/;

/** Returns whether all addresses in a list separated by commas look valid. */
export const isValidEmailFormat = (text: string): boolean =>
  text.split(',').every(part => {
    const address = part.trim();
    const at = address.lastIndexOf('@');
    return at > 0 && LOCAL.test(address.slice(0, at)) && DOMAIN.test(address.slice(at + 1));
  });

/** Returns a text in which &, < and > are escaped, to be put into HTML. */
export const escapeMarkup = (text: string): string =>
  text.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/>/g, '&gt;');
