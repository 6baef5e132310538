import { userRecord } from './backgroundData';
import { data, userKeys } from './data';
import { hasKey, type Key } from './keys';
import { type CallOptions, type CallOutcome, listArguments, webservice } from './webservice';

interface Preference {
  _key: Key;
  tercih?: unknown;
  /** The value alone, where it was written as { its name: value }. */
  tercihData?: unknown;
}

/** What the server keeps for the user, each under a code of its own. */
export const preferences = {
  async fetch(tercihkodu: string, options?: CallOptions): Promise<CallOutcome<Preference[]>> {
    if (!(await userRecord.ensureLoaded()) || !userKeys().length) return { state: 'unknown', unsent: true };
    return webservice.call(
      'sis_kullanici_tercihi_listele',
      listArguments({
        filters: [
          { field: '_key_sis_kullanici', operator: '=', value: data.kullaniciKey },
          { field: 'tercihkodu', operator: '=', value: tercihkodu },
        ],
        limit: 0,
        offset: 0,
      }),
      options,
    );
  },

  /** `key`: of the record that holds it already. A second one would never be found again. */
  async save(
    tercihkodu: string,
    tercih: string | Record<string, Key>,
    existingKey?: unknown,
    options?: CallOptions,
  ): Promise<CallOutcome<Key>> {
    if (!(await userRecord.ensureLoaded()) || !userKeys().length) return { state: 'unknown', unsent: true };
    const kart = { _key_sis_kullanici: data.kullaniciKey, tercihkodu, tercih };
    return hasKey(existingKey)
      ? webservice.call('sis_kullanici_tercihi_guncelle', { kart: { _key: existingKey, ...kart } }, options)
      : webservice.call('sis_kullanici_tercihi_ekle', { kart }, options);
  },
};
