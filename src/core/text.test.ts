/*
 * Runs captions through the conversion with `data.lang` set before each one, since the lower case
 * of "I" depends on the language.
 */
import { data } from './data';
import { capitalsToTitleCase } from './text';

test.each([
  ['tr', 'GİDEN KUTUSU', 'Giden Kutusu'],
  ['tr', 'ALINAN CEVAPLAR', 'Alınan Cevaplar'],
  ['tr', 'KDV HARİÇ', 'KDV Hariç'],
  ['tr', 'İYS KODU', 'İYS Kodu'],
  ['tr', 'KGI', 'KGI'],
  ['tr', 'Satış KDV Oranı', 'Satış KDV Oranı'],
  ['en', 'INCOMING', 'Incoming'],
])('captions don’t shout (%s): %s', (lang, text, shown) => {
  data.lang = lang;
  expect(capitalsToTitleCase(text)).toBe(shown);
});
