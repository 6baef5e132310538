/** Words that lose a vowel before an ending, or soften against the rule. */
const IRREGULAR_STEMS: Record<string, string> = { emir: 'emr', resim: 'resm', isim: 'ism', kayıt: 'kayd' };
const SOFTENED: Record<string, string> = { p: 'b', ç: 'c', k: 'ğ' };
const HARMONY: Record<string, string> = { a: 'ı', ı: 'ı', e: 'i', i: 'i', o: 'u', u: 'u', ö: 'ü', ü: 'ü' };
const VOWEL = /[aıeioöuü]/g;

/** "hareket" with the ending that belongs to another word before it: "(Operatör) Hareketi". */
function withPossessiveEnding(text: string): string {
  const [word = ''] = /[^\s-]*$/.exec(text)!;
  const own = word.toLocaleLowerCase('tr');
  const vowels = own.match(VOWEL) ?? [];
  const ending = HARMONY[vowels.at(-1)!] ?? 'i';
  const last = own.at(-1)!;
  const soft = vowels.length > 1 && SOFTENED[last];
  const stem = IRREGULAR_STEMS[own] ?? (soft ? own.slice(0, -1) + soft : own);
  return text.slice(0, -word.length) + word.charAt(0) + stem.slice(1) + (HARMONY[last] ? 's' : '') + ending;
}

/** "adresler" is the tab, "Adres" one of its lines; of "İş Emirleri" it is "İş Emri". */
export function lineTitle(tabTitle: string): string {
  const [, stem = tabTitle, possessive] = /^(.+)l[ea]r([iı])?$/.exec(tabTitle) ?? [];
  const one = possessive ? withPossessiveEnding(stem) : stem;
  return one.charAt(0).toLocaleUpperCase('tr') + one.slice(1);
}
