import { data } from './data';

const UPPER: Record<string, string> = { i: 'İ', ş: 'Ş', ç: 'Ç', ğ: 'Ğ', ö: 'Ö', ü: 'Ü' };
const upper = (text: string) => text.replace(/[işçğöü]/g, letter => UPPER[letter]!).toUpperCase();

const lower = (text: string) =>
  (data.lang === 'tr' ? text.replace(/I/g, 'ı') : text).replace(/İ/g, 'i').toLowerCase();

const isNumeric = (text: string) => text.trim() !== '' && !Number.isNaN(Number(text));

/** Upper case as Turkish writes it (i becomes İ, ı becomes I); numbers stay as they are. */
export function turkishToUpperCase(text: string, mode: 'all' | 'firstletter' = 'all'): string {
  if (!text || isNumeric(text)) return text;
  return mode === 'all' ? upper(text) : upper(text[0]!) + text.slice(1);
}

/** Words that are short for others, and have vowels. */
const SHORT = /^(İYS|ÖTV|ÖİV|EFT|IBAN|GTİP|POS|UPC|EAN|PLU|KGI|KCI|USD|EUR|NUV)$/;

/** "GENEL BİLGİLER" as "Genel Bilgiler": some of the server's captions shout. "KDV" stays. */
export function capitalsToTitleCase(text: string): string {
  if (text !== upper(text)) return text;
  return text.replace(/\p{L}+/gu, word =>
    SHORT.test(word) || !/[AEIİOÖUÜ]/.test(word) ? word : word[0] + lower(word.slice(1)),
  );
}

const PLAIN: Record<string, string> = {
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

/** For searching: case and the dots of Turkish letters make no difference. */
export const normalizeForSearch = (text: string): string =>
  text.replace(/[İIıŞşĞğÜüÖöÇç]/g, letter => PLAIN[letter]!).toLowerCase();

const TWINS = Object.fromEntries(
  ['cç', 'gğ', 'ıi', 'oö', 'sş', 'uü', 'CÇ', 'GĞ', 'Iİ', 'OÖ', 'SŞ', 'UÜ'].flatMap(([plain, dotted]) => [
    [plain!, dotted!],
    [dotted!, plain!],
  ]),
);

/**
 * For a server that tells "Taşılgaz" from "Tasilgaz": the pieces of a word, each in all the ways that people write it. A
 * piece has three such letters at most, since every further one doubles the ways.
 */
export function spellingVariants(word: string): string[][] {
  const pieces = [['']];
  for (const [at, letter] of [...word].entries()) {
    // No word begins with "ğ".
    const twin = at || !/g/i.test(letter) ? TWINS[letter] : undefined;
    if (twin && pieces.at(-1)!.length === 8) pieces.push(['']);
    const ways = pieces.pop()!;
    pieces.push(ways.flatMap(way => (twin ? [way + letter, way + twin] : way + letter)));
  }
  return pieces;
}

const replaceBy = (table: Record<string, string>) => {
  const pattern = new RegExp(`[${Object.keys(table).join('')}]`, 'g');
  return (text: string) => text.replace(pattern, letter => table[letter]!);
};

const ASCII = { İ: 'I', Ş: 'S', ş: 's', Ğ: 'G', ğ: 'g', Ü: 'U', ü: 'u', Ö: 'O', ö: 'o', Ç: 'C', ç: 'c' };

export const replaceTurkishCharacters = replaceBy(ASCII);

const toPrinter = replaceBy({ ...ASCII, ı: 'i', '─': '_' });
export const changeTurkishCharacters = (text: string): string =>
  text
    .split('\n')
    .map(line => `${toPrinter(line)}\n `)
    .join('');

export const replaceTurkishCharactersUtf8 = replaceBy({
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

/** True when every address of a comma-separated list looks like one. */
export const isValidEmailFormat = (text: string): boolean =>
  text.split(',').every(part => {
    const address = part.trim();
    const at = address.lastIndexOf('@');
    return at > 0 && LOCAL.test(address.slice(0, at)) && DOMAIN.test(address.slice(at + 1));
  });

/** For places that take markup: what looks like a tag stays somebody's text. */
export const escapeMarkup = (text: string): string =>
  text.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/>/g, '&gt;');
