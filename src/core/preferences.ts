import { ownUser } from './behind';
import { data, ownKeys } from './data';
import { hasKey, type Key } from './keys';
import { type CallOptions, listArgs, type Outcome, webservice } from './webservice';

interface Preference {
  _key: Key;
  tercih?: unknown;
  /** The value alone, where it was written as { its name: value }. */
  tercihData?: unknown;
}

/** What the server keeps for the user, each under a code of its own. */
export const preferences = {
  async read(tercihkodu: string, options?: CallOptions): Promise<Outcome<Preference[]>> {
    if (!(await ownUser.read()) || !ownKeys().length) return { state: 'unknown', unsent: true };
    return webservice.call(
      'sis_kullanici_tercihi_listele',
      listArgs({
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
  async write(
    tercihkodu: string,
    tercih: string | Record<string, Key>,
    key?: unknown,
    options?: CallOptions,
  ): Promise<Outcome<Key>> {
    if (!(await ownUser.read()) || !ownKeys().length) return { state: 'unknown', unsent: true };
    const kart = { _key_sis_kullanici: data.kullaniciKey, tercihkodu, tercih };
    return hasKey(key)
      ? webservice.call('sis_kullanici_tercihi_guncelle', { kart: { _key: key, ...kart } }, options)
      : webservice.call('sis_kullanici_tercihi_ekle', { kart }, options);
  },
};
