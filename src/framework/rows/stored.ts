import { WebServiceBody } from '@/core/bodies';
import { data } from '@/core/data';
import { infoPanel } from '@/core/info';
import { parseJson, toJson } from '@/core/json';
import { hasKey, type Key } from '@/core/keys';
import { isCode, webservice } from '@/core/webservice';
import type { RowDesign } from './design';

/** Base64 of the text's UTF-8 bytes: the form in which the server keeps a preference. */
export const encodeText = (text: string): string =>
  btoa(Array.from(new TextEncoder().encode(text), byte => String.fromCharCode(byte)).join(''));

export const decodeText = (text: string): string =>
  decodeURIComponent(
    Array.from(atob(text), c => `%${c.charCodeAt(0).toString(16).padStart(2, '0')}`).join(''),
  );

const codeOf = (screenKey: string) => `mobil.${screenKey}${data.kullaniciKey ?? ''}.liste`;

export function readDesign(tercih: unknown): RowDesign | null {
  try {
    const value = parseJson(decodeText(String(tercih))) as RowDesign | null;
    return value && Array.isArray(value.items) ? value : null;
  } catch {
    return null;
  }
}

interface StoredDesign {
  design: RowDesign | null;
  /** Of the preference: a broken design keeps its key, so that the next save mends it. */
  key: Key | null;
}

async function lookUp(screenKey: string, silent: boolean): Promise<StoredDesign | undefined> {
  const filters = [
    { field: '_key_sis_kullanici', operator: '=', value: data.kullaniciKey },
    { field: 'tercihkodu', operator: '=', value: codeOf(screenKey) },
  ];
  const body = WebServiceBody.body('sis_kullanici_tercihi_listele', {
    filters,
    sorts: '',
    params: '',
    limit: 0,
    offset: 0,
  });
  const answer = await webservice.call<{ _key: Key; tercih: string }[]>(body, 'sis', { silent });
  if (answer.state !== 'done') return undefined;
  const first = answer.reply.result?.[0];
  return { design: first ? readDesign(first.tercih) : null, key: first?._key ?? null };
}

/** The user's own design of a list or a line tab; none leaves the default one. */
export const getListDesign = async (screenKey: string): Promise<StoredDesign> =>
  (await lookUp(screenKey, true)) ?? { design: null, key: null };

/** True only when the server has stored it. The key is read first: a second preference would never be found again. */
export async function saveListDesign(screenKey: string, design: RowDesign): Promise<boolean> {
  const stored = await lookUp(screenKey, false);
  if (!stored) return false;
  const kart = {
    ...(hasKey(stored.key) && { _key: stored.key }),
    _key_sis_kullanici: data.kullaniciKey,
    tercihkodu: codeOf(screenKey),
    tercih: encodeText(toJson(design)),
  };
  const method = hasKey(stored.key) ? 'sis_kullanici_tercihi_guncelle' : 'sis_kullanici_tercihi_ekle';
  const outcome = await webservice.call(WebServiceBody.body(method, { kart }), 'sis');
  // Other refusals have been reported on the way.
  if (outcome.state === 'refused' && isCode(outcome.reply, 202))
    infoPanel.updatePanel(outcome.reasons, 'Error');
  return outcome.state === 'done';
}
