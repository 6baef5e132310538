/*
 * Checks how a row's fields and the user's rights together decide the access to its record. Each
 * case passes a row, title, kind and user to `accessTo`, then compares the flags that are true,
 * and the messages, with plain texts.
 */
import { accessTo } from './open';

const FREE = 'change tabs';
const clerk = { approve: false, locked: false };
const chief = { approve: true, locked: true };

// The same row often comes twice: with `onay: 'KABUL'` the clerk only gets `view`, while the chief
// keeps `FREE`.
test.each<[title: string, row: object, kind: string, who: typeof clerk, access: string, message: string]>([
  ['Sipariş', { siparisdurum: '+ Bekleyen Miktarlar Var' }, 'SIP', clerk, FREE, ''],
  ['Sipariş', { siparisdurum: '+ Bekleyen Miktarlar Var', onay: 'KABUL' }, 'SIP', clerk, 'view', 'scf02125'],
  ['Sipariş', { siparisdurum: '+ Bekleyen Miktarlar Var', onay: 'KABUL' }, 'SIP', chief, FREE, ''],
  ['Sipariş', { siparisdurum: '- Tamamı Sevk Edilmiş' }, 'SIP', chief, 'view', ''],
  ['Teklif', { siparisdurum: '+ Siparis Tamam.' }, 'TEK', chief, 'view', 'scf00770'],
  ['Fatura', { iptal: 'X', muhasebelesme: 'M' }, 'FAT', chief, 'view tabs', 'scf02124'],
  ['Fatura', { muhasebelesme: 'M' }, 'FAT', chief, 'view', 'scf02126'],
  ['İrsaliye', { __fatura: 'F' }, 'IRS', chief, 'change', 'scf02127'],
  ['İrsaliye', { _key_shy_servisformu_bagli: '0' }, 'IRS', chief, FREE, ''],
  ['Fatura', { kilitli: 't' }, 'FAT', clerk, 'view', 'scf02123'],
  ['Fatura', { kilitli: 't' }, 'FAT', chief, FREE, ''],
  ['Marka Bilgileri', { kilitli: 't' }, '', clerk, FREE, ''],
])('%s %o (%s)', (title, row, kind, who, access, message) => {
  const { messages, ...found } = accessTo(row, title, kind, who);
  // Names of true flags in property order, so one flag too many fails as well.
  expect(
    Object.entries(found)
      .flatMap(([name, is]) => (is ? [name] : []))
      .join(' '),
  ).toBe(access);
  expect(messages.join()).toBe(message);
});
