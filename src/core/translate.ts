import { data } from './data';

type Entry = { en: string; fr?: string };

/** For the texts shown before the server's dictionary is there. Turkish is the source text itself. */
const builtIn: Record<string, Entry> = {
  Yükleniyor: { en: 'is Loading', fr: 'en cours de chargement' },
  'Uyarı!': { en: 'Warning!', fr: 'Avertissement!' },
  Tamam: { en: 'OK', fr: "D'ACCORD" },
  'Firma - Dönem': { en: 'Firm - Term', fr: 'Entreprise-Période' },
  'Firma - Dönem Ekranı': { en: 'Firm - Term Screen', fr: 'Entreprise-Période Afficher' },
  'Firma - Dönem Bilgisi': { en: 'Firm - Term Information', fr: 'Entreprise-Période Information' },
  Bağlan: { en: 'Connect', fr: 'Relier' },
  'Ana Menü': { en: 'Main Menu', fr: 'Menu Principal' },
  Demo: { en: 'Demo', fr: 'Démo' },
  'Dil Paketi': { en: 'Language package', fr: 'Pack de langue' },
  'kullanıcısı sistemden çıkış yaptı.': { en: 'has logged out.' },
  'kullanıcı adıyla sisteme giriş yapıldı.': { en: 'has logged in.' },
  'Gerekli alanları doldurun.': { en: 'Please, fill in the required fields.' },
  'Geçersiz kullanıcı ismi ya da şifre!': { en: 'Invalid user name or password!' },
  'Bu kullanıcı zaten sisteme bağlı.': { en: 'This user has already connected to the system.' },
  'alanlarını doldurunuz!': { en: 'are mandatory!', fr: ' !' },
};

export type Dictionary = Record<string, string>;
let dictionary: Dictionary = {};

interface TranslateOptions {
  /** Values for the "%s" of the text, in order. */
  r?: unknown[];
  /** Words to take out, such as markup. */
  d?: string[];
}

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

function getZxtransValue(text: string): string {
  const known = Object.hasOwn(dictionary, text) && dictionary[text];
  if (known) return known;
  const entry = Object.hasOwn(builtIn, text) ? builtIn[text] : undefined;
  return entry?.[data.lang as keyof Entry] || text;
}

export const translate = {
  _(text: string, options?: TranslateOptions): string {
    const found = getZxtransValue(text ?? '');
    return options ? replaceOrDeleteSpecificWords(found, options) : found;
  },
  getZxtransValue,
  replaceOrDeleteSpecificWords,
  setLangDictionary(next: Dictionary): void {
    dictionary = next;
  },
};
