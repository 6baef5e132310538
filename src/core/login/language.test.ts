/*
 * Checks when `loadLanguage` relies on the stored dictionary and when it needs the server, judged
 * by the number of entries that each request reports.
 */
import { storage } from '@/platform/storage';
import { parseJson, toJson } from '../json';
import { methods } from '../methods';
import { translate } from '../translate';
import { loadLanguage } from './language';

jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  isHasNetwork: async () => true,
}));

const dictionary = { sis00250: 'Çıkmak istiyor musunuz?', sis00264: 'Parola değişti.' };
const method = methods.ceviri;

/** Sends the dictionary to whoever has another number of entries. */
function serve(up: boolean) {
  const counts: number[] = [];
  global.fetch = jest.fn(async (_url: string, init: { body: string }) => {
    if (!up) throw new TypeError('Network request failed');
    const { adet } = (parseJson(init.body) as Record<string, { adet: number }>)[method]!;
    counts.push(adet);
    // Follows the server's rule: a count of 2 matches the dictionary and gets an empty result,
    // while 0 gets all entries.
    const result = adet === Object.keys(dictionary).length ? '' : dictionary;
    return { status: 200, text: async () => toJson({ code: 200, msg: '', result }) };
  }) as never;
  return counts;
}

test('messages are translated even if the stored dictionary is damaged or the server doesn’t answer', async () => {
  const load = async (up = true) => {
    // Empties the translations in memory, so that the check below can't pass with those of an
    // earlier load.
    translate.setLangDictionary({});
    const counts = serve(up);
    await loadLanguage();
    expect(translate._('sis00250')).toBe(dictionary.sis00250);
    return counts;
  };
  expect(await load()).toEqual([0]);
  expect(await load()).toEqual([2]);
  await load(false);
  // The stored length still says 2, but half of the entries are unreadable. Reporting 2 would
  // bring an empty result.
  await storage.set('@erp:Dictionary2', '{"sis0');
  expect(await load()).toEqual([0]);
});
