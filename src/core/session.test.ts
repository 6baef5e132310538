import { storage } from '@/platform/storage';
import { parseJson, toJson } from './json';
import { methods } from './methods';
import { loadLanguage, rememberedLogin } from './session';
import { translate } from './translate';

jest.mock('@/platform/network', () => ({ isHasNetwork: async () => true }));
jest.mock('expo-notifications', () => ({}));

const dictionary = { sis00250: 'Çıkmak istiyor musunuz?', sis00264: 'Parola değişti.' };
const method = methods.ceviri;

/** Sends the dictionary to whoever has another number of entries. */
function serve(up: boolean) {
  const counts: number[] = [];
  global.fetch = jest.fn(async (_url: string, init: { body: string }) => {
    if (!up) throw new TypeError('Network request failed');
    const { adet } = (parseJson(init.body) as Record<string, { adet: number }>)[method]!;
    counts.push(adet);
    const result = adet === Object.keys(dictionary).length ? '' : dictionary;
    return { status: 200, text: async () => toJson({ code: 200, msg: '', result }) };
  }) as never;
  return counts;
}

test('messages are never left as codes: not by a device that lost the dictionary, nor by a silent server', async () => {
  const load = async (up = true) => {
    translate.setLangDictionary({});
    const counts = serve(up);
    await loadLanguage();
    expect(translate._('sis00250')).toBe(dictionary.sis00250);
    return counts;
  };
  expect(await load()).toEqual([0]);
  expect(await load()).toEqual([2]);
  await load(false);
  await storage.set('@erp:Dictionary2', '{"sis0');
  expect(await load()).toEqual([0]);
});

test('copies that the first release left readable are gone as soon as the login is there', async () => {
  await storage.set('cacheAsync.1FATdemoDemo A.Ş.2026', '{"unvan": "Dağserpen Turizm"}');
  await storage.set('unsaved.5f.1.0', 'sealed');
  await rememberedLogin();
  await new Promise(setImmediate);
  const names = await storage.keys();
  expect(names).toContain('unsaved.5f.1.0');
  expect(names.filter(name => name.startsWith('cacheAsync'))).toEqual([]);
});
