import * as Updates from 'expo-updates';

/** Nobody waits longer than this for an update. One that arrives later is used from the next start on. */
const TIMEOUT_MS = { check: 5000, fetch: 30_000 };

/** Waits for a promise and returns its result. Rejects if it takes longer than `ms`; the step itself goes on. */
const withTimeout = <T>(ms: number, step: Promise<T>): Promise<T> =>
  Promise.race([
    step,
    new Promise<never>((_, reject) => {
      setTimeout(() => reject(new Error('Too late')), ms);
    }),
  ]);

/**
 * Downloads a newer bundle of the app, if there is one, and restarts with it, without asking. Calls `onDownload` as the
 * download begins, and waits for `beforeRestart`. Without a `channel`, or if the download fails or takes too long, the
 * app goes on with the installed bundle.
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
    // The installed bundle stays in use.
  }
}

/** Does nothing on a device, which gets newer bundles at the login. Returns a function that ends the watch. */
export const watchForNewBuild =
  (_onNewBuild: () => void): (() => void) =>
  () => {};
/** Does nothing on a device. */
export const reloadPage = (): void => {};
