/** Words that lose a vowel before an ending, or soften against the rule. */
const BENT: Record<string, string> = { emir: 'emr', resim: 'resm', isim: 'ism', kayıt: 'kayd' };
const SOFT: Record<string, string> = { p: 'b', ç: 'c', k: 'ğ' };
const HARMONY: Record<string, string> = { a: 'ı', ı: 'ı', e: 'i', i: 'i', o: 'u', u: 'u', ö: 'ü', ü: 'ü' };
const VOWEL = /[aıeioöuü]/g;

/** "hareket" with the ending that belongs to another word before it: "(Operatör) Hareketi". */
function owned(text: string): string {
  const [word = ''] = /[^\s-]*$/.exec(text)!;
  const own = word.toLocaleLowerCase('tr');
  const vowels = own.match(VOWEL) ?? [];
  const ending = HARMONY[vowels.at(-1)!] ?? 'i';
  const last = own.at(-1)!;
  const soft = vowels.length > 1 && SOFT[last];
  const stem = BENT[own] ?? (soft ? own.slice(0, -1) + soft : own);
  return text.slice(0, -word.length) + word.charAt(0) + stem.slice(1) + (HARMONY[last] ? 's' : '') + ending;
}

/** "adresler" is the tab, "Adres" one of its lines; of "İş Emirleri" it is "İş Emri". */
export function lineTitle(pagename: string): string {
  const [, stem = pagename, ofOther] = /^(.+)l[ea]r([iı])?$/.exec(pagename) ?? [];
  const one = ofOther ? owned(stem) : stem;
  return one.charAt(0).toLocaleUpperCase('tr') + one.slice(1);
}
