import { data } from '@/core/data';
import { hasKey } from '@/core/keys';
import type { Values } from './types';

/** Returns the company's country as a lookup value, for new addresses. Undefined if the server has named none. */
export function homeCountry(): Values | undefined {
  const [key, ulkeadi] = Array.isArray(data.ulkeler) ? data.ulkeler : [];
  return hasKey(key) ? { _key: String(key), ulkeadi: String(ulkeadi) } : undefined;
}
