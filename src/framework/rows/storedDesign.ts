import { userRecord } from '@/core/backgroundData';
import { data } from '@/core/data';
import { parseJson, toJson } from '@/core/json';
import type { Key } from '@/core/keys';
import { preferences } from '@/core/preferences';
import { SHORT_TIMEOUT_MS } from '@/core/webservice';
import type { RowDesign } from './rowDesign';

/** Base64 of the text's UTF-8 bytes: the form in which the server keeps a preference. */
export const encodeText = (text: string): string =>
  btoa(Array.from(new TextEncoder().encode(text), byte => String.fromCharCode(byte)).join(''));

export const decodeText = (text: string): string =>
  decodeURIComponent(
    Array.from(atob(text), c => `%${c.charCodeAt(0).toString(16).padStart(2, '0')}`).join(''),
  );

const preferenceCode = (screenKey: string) => `mobil.${screenKey}${data.kullaniciKey ?? ''}.liste`;

export function parseStoredDesign(stored: unknown): RowDesign | null {
  try {
    const value = parseJson(decodeText(String(stored))) as RowDesign | null;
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

async function fetchStoredDesign(screenKey: string, silent: boolean): Promise<StoredDesign | undefined> {
  // Their key is part of the code.
  if (!(await userRecord.ensureLoaded())) return undefined;
  const answer = await preferences.fetch(preferenceCode(screenKey), { silent, ms: SHORT_TIMEOUT_MS });
  if (answer.state !== 'done') return undefined;
  const first = answer.reply.result?.[0];
  return { design: first ? parseStoredDesign(first.tercih) : null, key: first?._key ?? null };
}

/** The user's own design of a list or a line tab; none leaves the default one. */
export const getListDesign = async (screenKey: string): Promise<StoredDesign> =>
  (await fetchStoredDesign(screenKey, true)) ?? { design: null, key: null };

/** True only when the server has stored it. The key is read first: a second preference would never be found again. */
export async function saveListDesign(screenKey: string, design: RowDesign): Promise<boolean> {
  const stored = await fetchStoredDesign(screenKey, false);
  if (!stored) return false;
  const outcome = await preferences.save(preferenceCode(screenKey), encodeText(toJson(design)), stored.key);
  return outcome.state === 'done';
}
