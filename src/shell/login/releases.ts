import { appinfo } from '@/core/appinfo';
import { storage } from '@/platform/storage';
import { openWhenLoaded } from '@/shell/openWhenLoaded';

/** Returns a version without its last number, which only counts corrections. */
const withoutPatchNumber = (version: string) => version.split('.').slice(0, 2).join('.');
const SHOWN_VERSION = withoutPatchNumber(appinfo.VERSION);
const SEEN_VERSION_NAME = 'appinfo';

const loadReleaseNotes = () => import('./releaseNotes');
/** Shows what is new in this version. */
export const openReleaseNotes = openWhenLoaded(loadReleaseNotes, notes =>
  notes.showReleaseNotes(SHOWN_VERSION),
);

/**
 * Shows what is new at the first start after an update, and waits until the user has closed it. Shows nothing after a
 * mere correction, such as 2.4.1 after 2.4.0, or after the first installation. Rejects if the notes can't be loaded.
 */
export async function showNewReleaseNotes(): Promise<void> {
  const seen = await storage.get(SEEN_VERSION_NAME);
  if (seen === appinfo.VERSION) return;
  if (seen && withoutPatchNumber(seen) !== SHOWN_VERSION)
    await (await loadReleaseNotes()).showReleaseNotes(SHOWN_VERSION);
  await storage.set(SEEN_VERSION_NAME, appinfo.VERSION).catch(() => {});
}
