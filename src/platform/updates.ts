import * as Updates from 'expo-updates';

/** Longer than this nobody waits for an update: what has come by then, or comes later, is used from the next start. */
const TIMEOUT_MS = { check: 5000, fetch: 30_000 };

const withTimeout = <T>(ms: number, step: Promise<T>): Promise<T> =>
  Promise.race([
    step,
    new Promise<never>((_, reject) => {
      setTimeout(() => reject(new Error('Too late')), ms);
    }),
  ]);

/**
 * Fetches a newer bundle of the app and restarts with it. The build names the server and the certificate
 * that every package must be signed with; without them there are no updates.
 */
export async function installUpdate(
  channel: string | undefined,
  onDownload: () => void,
  beforeRestart: () => Promise<unknown>,
): Promise<void> {
  if (!channel || !Updates.isEnabled) return;
  try {
    Updates.setUpdateRequestHeadersOverride({ 'expo-channel-name': channel });
    if (!(await withTimeout(TIMEOUT_MS.check, Updates.checkForUpdateAsync())).isAvailable) return;
    onDownload();
    await withTimeout(TIMEOUT_MS.fetch, Updates.fetchUpdateAsync());
    await beforeRestart();
    await Updates.reloadAsync();
  } catch {
    // No update today; the installed bundle goes on.
  }
}

/** Newer bundles come with the login. */
export const watchForNewBuild =
  (_onNewBuild: () => void): (() => void) =>
  () => {};
export const reloadPage = (): void => {};
