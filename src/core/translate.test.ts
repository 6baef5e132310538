import { data } from './data';
import { translate } from './translate';

test('a text whose spelling was put right is still found in other languages, and right in Turkish', () => {
  translate.setLangDictionary({ 'Direk Tahsilat': 'Direct Collection' });
  const inBoth = ['en', 'tr'].map(lang => {
    data.lang = lang;
    return translate._('Direkt Tahsilat');
  });
  translate.setLangDictionary({});
  expect(inBoth).toEqual(['Direct Collection', 'Direkt Tahsilat']);
});
