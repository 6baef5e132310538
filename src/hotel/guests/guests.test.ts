import { keysIn, namedKeys } from './keys';
import { guestOf, payerOf } from './Ote1101';

test.each([
  ['{12,7}', ['12', '7']],
  ['{}', []],
  ['', []],
  [undefined, []],
])('the set %s holds %o', (text, keys) => expect(keysIn(text)).toEqual(keys));

test('a record of the set that cannot be read is shown by its key, in its place', async () => {
  const read = async (key: string) => (key === '12' ? undefined : { odano: '107' });
  expect(await namedKeys('{12,7}', 'odano', read)).toEqual([
    { _key: '12', odano: '12' },
    { _key: '7', odano: '107' },
  ]);
});

test('what the registry leaves out stays as it was typed, and leaves no blanks behind', () => {
  expect(guestOf({ Adi: 'Işıl', CaddeSokak: 'Çınar Sk.', KapiNO: '4' })).toEqual({
    adi: 'Işıl',
    adres1: 'Çınar Sk.',
    adres2: 'Kapı No:4 Daire No:yok',
  });
});

test('a company that pays changes the invoice, not the guest', () => {
  const company = {
    Unvan: 'Söğütpınarı Ltd. Şti.',
    CaddeSokak: 'Çınar Sk.',
    IlceAdi: 'Üsküdar',
    SehirAdi: 'İstanbul',
  };
  expect(payerOf(company)).toEqual({
    faturaunvani: 'Söğütpınarı Ltd. Şti.',
    faturaadres1: 'Çınar Sk.',
    faturaadres2: 'Üsküdar İstanbul',
  });
});
