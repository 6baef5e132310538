import { data } from '@/core/data';
import { hasKey } from '@/core/keys';
import type { Values } from './types';

/** The company's own country: new addresses start there. */
export function homeCountry(): Values | undefined {
  const [key, ulkeadi] = Array.isArray(data.ulkeler) ? data.ulkeler : [];
  return hasKey(key) ? { _key: String(key), ulkeadi: String(ulkeadi) } : undefined;
}
