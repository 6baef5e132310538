import { connection } from '@/core/connection';
import { isHasNetwork } from '@/platform/network';

/** Between two tries, and between two looks whether the connection is back. */
const PAUSE_MS = 4000;

const isDisconnected = ({ connectionLostFlag, isTakenOver, missingCredential } = connection.get()): boolean =>
  connectionLostFlag || isTakenOver || !!missingCredential;

/** Until there is a connection, and for a moment at least. False: there is nothing to send any more. */
export async function waitForConnection(isStillNeeded: () => boolean): Promise<boolean> {
  do {
    await new Promise(resolve => setTimeout(resolve, PAUSE_MS));
    if (!isStillNeeded()) return false;
  } while (isDisconnected() || !(await isHasNetwork()));
  return true;
}
