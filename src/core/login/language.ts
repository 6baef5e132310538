import { storage } from '@/platform/storage';
import { data } from '../data';
import { infoPanel } from '../infoPanel';
import { parseStored, toJson } from '../json';
import { methods } from '../methods';
import { type Dictionary, translate } from '../translate';
import { SHORT_TIMEOUT_MS, webservice } from '../webservice';

const WORDS_PER_PART = 20_000;

/**
 * Loads the translations for the user's language. Uses those stored on the device at once and newer ones later; waits
 * for the server only if none are stored. Without an answer the texts stay Turkish.
 */
export async function loadLanguage(): Promise<void> {
  const [length, lang, ...texts] = await Promise.all(
    ['@erp:DictionaryLength', '@erp:DictionaryLang', '@erp:Dictionary1', '@erp:Dictionary2'].map(storage.get),
  );
  const halves = texts.map(text => parseStored<Dictionary>(text));
  const isStored = lang === data.lang && halves.every(Boolean);
  // Without translations some messages are only codes, so the stored ones are used until the server answers.
  if (isStored) translate.setLangDictionary(Object.assign({}, ...halves));
  const newer = fetchDictionary(isStored ? Number(length) || 0 : 0);
  if (!isStored) await newer;
}

/**
 * Fetches the translations if the server has others than the `knownCount` on the device, uses them and stores them. If
 * the server refuses the language, changes to Turkish and tells the user.
 */
async function fetchDictionary(knownCount: number): Promise<void> {
  const outcome = await webservice.call<Dictionary | ''>(
    methods.ceviri,
    { adet: knownCount },
    { silent: true, ms: SHORT_TIMEOUT_MS },
  );
  if (outcome.state !== 'done') return;
  const { result, msg } = outcome.reply;
  if (result && typeof result === 'object') {
    translate.setLangDictionary(result);
    await saveDictionary(result).catch(() => storage.set('@erp:DictionaryLength', '0').catch(() => {}));
  }
  if (msg) {
    data.lang = 'tr';
    await Promise.all([storage.set('@erp:DictionaryLength', '0'), storage.set('lang', 'tr')]).catch(() => {});
    infoPanel.updatePanel(msg, 'Warning');
  }
}

/** Stores the translations on the device, in two parts. Rejects if that fails. */
async function saveDictionary(dictionary: Dictionary): Promise<void> {
  const entries = Object.entries(dictionary);
  await storage.set('@erp:Dictionary1', toJson(Object.fromEntries(entries.slice(0, WORDS_PER_PART))));
  await storage.set('@erp:Dictionary2', toJson(Object.fromEntries(entries.slice(WORDS_PER_PART))));
  await storage.set('@erp:DictionaryLang', data.lang);
  await storage.set('@erp:DictionaryLength', String(entries.length));
}
