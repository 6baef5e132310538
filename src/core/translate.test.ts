/*
 * Fills the dictionary with the former wording only, then asks for the new one in both languages.
 */
import { data } from './data';
import { translate } from './translate';

test('a reworded text is translated by its old wording, and shown reworded in Turkish', () => {
  translate.setLangDictionary({ 'Direk Tahsilat': 'Direct Collection' });
  const inBoth = ['en', 'tr'].map(lang => {
    data.lang = lang;
    return translate._('Direkt Tahsilat');
  });
  // Emptied before the check, so a failure leaves no entries behind.
  translate.setLangDictionary({});
  expect(inBoth).toEqual(['Direct Collection', 'Direkt Tahsilat']);
});
