import { connection } from '@/core/connection';
import { wait } from '@/core/timeout';
import { isHasNetwork } from '@/platform/network';

/** Time between two tries, and between two checks of the connection. */
const PAUSE_MS = 4000;

/** Returns whether the connection is lost, or the login is lost or taken over by somebody else. */
const isDisconnected = ({ connectionLostFlag, isTakenOver, missingCredential } = connection.get()): boolean =>
  connectionLostFlag || isTakenOver || !!missingCredential;

/**
 * Waits until there is a connection and a login, at least four seconds and without a limit, and returns true; shows
 * nothing. Returns false as soon as `isStillNeeded`, which is called every four seconds, does.
 */
export async function waitForConnection(isStillNeeded: () => boolean): Promise<boolean> {
  do {
    await wait(PAUSE_MS);
    if (!isStillNeeded()) return false;
  } while (isDisconnected() || !(await isHasNetwork()));
  return true;
}
