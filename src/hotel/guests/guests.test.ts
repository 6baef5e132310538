import { keysIn, namedKeys } from './keys';
import { cardOf } from './Ote1101';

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

test('what the registry leaves out leaves no blanks behind', () => {
  const card = cardOf({ Adi: 'Işıl', CaddeSokak: 'Çınar Sk.', KapiNO: '4' });
  expect(card).toMatchObject({
    adi: 'Işıl',
    soyadi: '',
    adres1: 'Çınar Sk.',
    adres2: 'Kapı No:4 Daire No:yok',
  });
});
