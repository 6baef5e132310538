/** Words that lose a vowel before an ending, or soften against the rule. */
const IRREGULAR_STEMS: Record<string, string> = { emir: 'emr', resim: 'resm', isim: 'ism', kayıt: 'kayd' };
const SOFTENED: Record<string, string> = { p: 'b', ç: 'c', k: 'ğ' };
const HARMONY: Record<string, string> = { a: 'ı', ı: 'ı', e: 'i', i: 'i', o: 'u', u: 'u', ö: 'ü', ü: 'ü' };
const VOWEL = /[aıeioöuü]/g;

/**
 * Returns the text with the ending that a Turkish noun has after its owner: "hareket" becomes "hareketi". Of several
 * words only the last one changes: "İş Emir" becomes "İş Emri".
 */
function withPossessiveEnding(text: string): string {
  const [word = ''] = /[^\s-]*$/.exec(text)!;
  const lowerCase = word.toLocaleLowerCase('tr');
  const vowels = lowerCase.match(VOWEL) ?? [];
  const ending = HARMONY[vowels.at(-1)!] ?? 'i';
  const last = lowerCase.at(-1)!;
  const soft = vowels.length > 1 && SOFTENED[last];
  const stem = IRREGULAR_STEMS[lowerCase] ?? (soft ? lowerCase.slice(0, -1) + soft : lowerCase);
  return text.slice(0, -word.length) + word.charAt(0) + stem.slice(1) + (HARMONY[last] ? 's' : '') + ending;
}

/** Returns the title of one line from that of its tab: "Adres" from "adresler", "İş Emri" from "İş Emirleri". */
export function lineTitle(tabTitle: string): string {
  const [, stem = tabTitle, possessive] = /^(.+)l[ea]r([iı])?$/.exec(tabTitle) ?? [];
  const one = possessive ? withPossessiveEnding(stem) : stem;
  return one.charAt(0).toLocaleUpperCase('tr') + one.slice(1);
}
