import { appinfo } from '@/core/appinfo';
import { storage } from '@/platform/storage';
import { openWhenLoaded } from '@/shell/openWhenLoaded';

/** Its last number counts mended faults. */
const withoutPatchNumber = (version: string) => version.split('.').slice(0, 2).join('.');
const SHOWN_VERSION = withoutPatchNumber(appinfo.VERSION);
const SEEN_VERSION_NAME = 'appinfo';

const loadReleaseNotes = () => import('./releaseNotes');
export const openReleaseNotes = openWhenLoaded(loadReleaseNotes, notes =>
  notes.showReleaseNotes(SHOWN_VERSION),
);

/** After an update only: whoever installs the app has no older version to compare with. */
export async function showNewReleaseNotes(): Promise<void> {
  const seen = await storage.get(SEEN_VERSION_NAME);
  if (seen === appinfo.VERSION) return;
  if (seen && withoutPatchNumber(seen) !== SHOWN_VERSION)
    await (await loadReleaseNotes()).showReleaseNotes(SHOWN_VERSION);
  await storage.set(SEEN_VERSION_NAME, appinfo.VERSION).catch(() => {});
}
