import { userRecord } from './backgroundData';
import { data, userKeys } from './data';
import { hasKey, type Key } from './keys';
import { type CallOptions, type CallOutcome, listArguments, webservice } from './webservice';

interface Preference {
  _key: Key;
  tercih?: unknown;
  /** The value alone, if it was stored as { its name: value }. */
  tercihData?: unknown;
}

/** Settings that the server stores for the user, each under a code. */
export const preferences = {
  /**
   * Fetches the user's setting with this code from the server. The outcome is "unknown" and `unsent`, without telling
   * him, if his own record couldn't be found.
   */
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

  /**
   * Stores a setting of the user on the server; `unsent` as for `fetch`. Needs `existingKey` if there is a record for
   * it already: a second one would never be found again.
   */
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
