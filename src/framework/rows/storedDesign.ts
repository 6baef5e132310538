import { MAY_NOT_LIST_USERS, userRecord } from '@/core/backgroundData';
import { data, userKeys } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { parseJson, toJson } from '@/core/json';
import type { Key } from '@/core/keys';
import { preferences } from '@/core/preferences';
import { SHORT_TIMEOUT_MS } from '@/core/webservice';
import type { RowDesign } from './rowDesign';

/** Returns the text as Base64 of its UTF-8 bytes, as the server stores preferences. */
export const encodeText = (text: string): string =>
  btoa(Array.from(new TextEncoder().encode(text), byte => String.fromCharCode(byte)).join(''));

/** Returns the text that `encodeText` has encoded. */
export const decodeText = (text: string): string =>
  decodeURIComponent(
    Array.from(atob(text), c => `%${c.charCodeAt(0).toString(16).padStart(2, '0')}`).join(''),
  );

/** Returns the code under which the server stores the user's design for a list or a line tab. */
const preferenceCode = (screenKey: string) => `mobil.${screenKey}${data.kullaniciKey ?? ''}.liste`;

/** Returns the design in a stored preference; null if it is damaged or none. Shows nothing. */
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
  /** Key of the preference, also if its design is damaged, so that the next one replaces it. Null if there is none. */
  key: Key | null;
}

/**
 * Asks the server for the user's design and its key. Both are null if he has none. Undefined without an answer; a
 * failed call is shown unless `silent`.
 */
async function fetchStoredDesign(screenKey: string, silent: boolean): Promise<StoredDesign | undefined> {
  // The user's key is part of the code.
  if (!(await userRecord.ensureLoaded())) return undefined;
  const answer = await preferences.fetch(preferenceCode(screenKey), { silent, ms: SHORT_TIMEOUT_MS });
  if (answer.state !== 'done') return undefined;
  const first = answer.reply.result?.[0];
  return { design: first ? parseStoredDesign(first.tercih) : null, key: first?._key ?? null };
}

/**
 * Asks the server for the user's own design of a list or a line tab. `design` is null if he has none or there is no
 * answer; the user isn't told.
 */
export const getListDesign = async (screenKey: string): Promise<StoredDesign> =>
  (await fetchStoredDesign(screenKey, true)) ?? { design: null, key: null };

/**
 * Stores the user's design of a list or a line tab on the server, in place of the one before. Returns false, after
 * telling him, if the server doesn't confirm it or the one before can't be read. Rows on the screen stay as they are.
 */
export async function saveListDesign(screenKey: string, design: RowDesign): Promise<boolean> {
  const isLoaded = await userRecord.ensureLoaded();
  if (!isLoaded || !userKeys().length) {
    infoPanel.updatePanel(isLoaded ? MAY_NOT_LIST_USERS : 'Sunucuya erişilemiyor!', 'Error');
    return false;
  }
  const stored = await fetchStoredDesign(screenKey, false);
  if (!stored) return false;
  const outcome = await preferences.save(preferenceCode(screenKey), encodeText(toJson(design)), stored.key);
  return outcome.state === 'done';
}
