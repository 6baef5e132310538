/*
 * Checks the pure functions that prepare a report mail: sender choices, the HTML body, the default
 * template and address lists. Each test passes literal input and compares the result, so no server
 * or shared state is involved. Only the recipient check also runs `isValidEmailFormat`, because
 * gaps are kept just for it to refuse.
 */
import type { MailTemplateRow } from '@/core/records/system';
import { isValidEmailFormat } from '@/core/text';
import {
  addAddresses,
  createSenderChoices,
  defaultTemplate,
  formatAddresses,
  formatRecipients,
  messageAsHtml,
} from './mailContents';

const who = { company: 'Yelduran', user: 'nilay' };

test.each([
  [['a@x.com', 'b@x.com'], false, [['b@x.com', 'b@x.com (nilay)']]],
  [
    ['a@x.com', 'b@x.com'],
    true,
    [
      ['a@x.com', 'a@x.com (Yelduran)'],
      ['b@x.com', 'b@x.com (nilay)'],
    ],
  ],
  [['b@x.com'], false, [['b@x.com', 'b@x.com (nilay)']]],
  [[''], true, []],
])(
  'of the addresses %j, a user who may use all (%s) can send from %j',
  (addresses, mayUseAllAddresses, senders) => {
    expect(createSenderChoices(addresses, { ...who, mayUseAllAddresses })).toEqual(senders);
  },
);

test('a typed message is sent completely, whatever characters are in it', () => {
  // Markup is escaped before Turkish letters become numeric entities; the other way round, the "&"
  // of "&#351;" would be escaped too. The empty line gives no paragraph.
  expect(messageAsHtml('Fiyat < 100 & "KDV"\n\n<b>Işık</b>')).toContain(
    '<p>Fiyat &lt; 100 &amp; "KDV"</p><p>&lt;b&gt;I&#351;&#305;k&lt;/b&gt;</p>',
  );
});

test('the document’s own default template wins over the general ones', () => {
  const [general, own, last] = [
    ['0', 't'],
    ['5', 't'],
    ['0', 't'],
  ].map(
    ([turu, ontanimli], at) => ({ _key: at + 1, baslik: '', turu, ontanimli, durum: 'A' }) as MailTemplateRow,
  );
  expect(defaultTemplate([general!, own!, last!], '5')).toBe(own);
  // No template has kind "3", so the last default wins, not the first.
  expect(defaultTemplate([general!, own!, last!], '3')).toBe(last);
  expect(defaultTemplate([{ ...general!, ontanimli: 'f' }], '0')).toBeUndefined();
});

test('addresses are sent without blanks and gaps', () => {
  expect(formatAddresses(' a@x.com , ,b@x.com, ')).toBe('a@x.com,b@x.com');
  // Nobody is left out in silence of those whom the mail is for.
  const isComplete = (text: string) => isValidEmailFormat(formatRecipients(text));
  expect(['a@x.com, b@x.com', 'a@x.com,', 'a@x.com, ,b@x.com', ''].map(isComplete)).toEqual([
    true,
    false,
    false,
    false,
  ]);
});

test.each([
  ['cari@x.com', ['depo@x.com', 'cari@x.com'], 'cari@x.com, depo@x.com'],
  ['', ['depo@x.com'], 'depo@x.com'],
  ['cari@x.com', [], 'cari@x.com'],
])('typed addresses %j stay when others are added from the address book', (text, picked, all) => {
  // The typed address comes first and stays there; picking it again adds nothing.
  expect(addAddresses(text, picked)).toBe(all);
});
