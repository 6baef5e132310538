/*
 * Checks `findProblem` and `toMemberCode`. Changes are merged into the valid entry `good`, and the
 * text of the first broken rule is expected, so the order of the rules is tested too.
 */
import { findProblem, type NewMember, toMemberCode } from './newMember';

const good: NewMember = { uyekodu: 'acme1', firmaunvan: 'Acme', kind: 'kurulus', vergino: '1234567890' };

// '12345 7890' has ten characters, so only the digits rule can catch it; '123456789' passes that
// rule and fails on its length.
test.each<[change: Partial<NewMember>, problem: string | undefined]>([
  [{}, undefined],
  [{ kind: 'sahis', vergino: '12345678901' }, undefined],
  [{ uyekodu: 'acme' }, "Üye kodu 5'ten az, 15'ten fazla karakter olamaz"],
  // Of two problems the Turkish letter is shown.
  [{ uyekodu: '1şirket' }, 'Üye kodu Türkçe karakter içeremez.'],
  [{ uyekodu: '1sirket' }, 'Üye kodu sayıyla başlayamaz'],
  [{ firmaunvan: 'AŞ' }, "Firma Adı 3'ten az karakter olamaz"],
  [{ vergino: '12345 7890' }, 'Vergi No sadece sayılardan oluşmalıdır'],
  [{ vergino: '123456789' }, 'Vergi no 10 haneli olmalıdır.'],
  [{ kind: 'sahis' }, 'TCKN 11 haneli olmalıdır.'],
])('a new member with %o', (change, problem) => {
  expect(findProblem({ ...good, ...change }, false, 'a@b.example')).toBe(problem);
});

test('a code that is taken is shown as the first of several problems', () => {
  // 'acme' is also too short and the mail address is missing, yet the taken code wins.
  expect(findProblem({ ...good, uyekodu: 'acme' }, true, '')).toBe('Bu üye kodu sistemde mevcuttur.');
  expect(findProblem({ ...good, uyekodu: '' }, true, '')).toMatch(/^Üye kodu 5'ten az/);
  expect(toMemberCode('ICECEK1')).toBe('icecek1');
});
