import { appinfo } from '@/core/appinfo';
import { storage } from '@/platform/storage';
import { openWhenLoaded } from '@/shell/openWhenLoaded';

/** Its last number counts mended faults. */
const shown = (version: string) => version.split('.').slice(0, 2).join('.');
const SHOWN_VERSION = shown(appinfo.VERSION);
const KEY = 'appinfo';

const fetchNotes = () => import('./releaseNotes');
export const openReleaseNotes = openWhenLoaded(fetchNotes, notes => notes.showReleaseNotes(SHOWN_VERSION));

/** After an update only: whoever installs the app has no older version to compare with. */
export async function showNewReleaseNotes(): Promise<void> {
  const seen = await storage.get(KEY);
  if (seen === appinfo.VERSION) return;
  if (seen && shown(seen) !== SHOWN_VERSION) await (await fetchNotes()).showReleaseNotes(SHOWN_VERSION);
  await storage.set(KEY, appinfo.VERSION).catch(() => {});
}
