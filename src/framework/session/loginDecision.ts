import { connection } from '@/core/connection';
import { type ServerCall, webservice } from '@/core/webservice';

/**
 * If somebody else has taken over the login, waits until the user has decided whether to take it back, and until that
 * is done. Returns at once otherwise. Shows nothing itself: the app's own notice asks him.
 */
async function waitForLoginDecision(): Promise<void> {
  if (!connection.get().isTakenOver) return;
  while (connection.get().isTakenOver || connection.get().autoLogin)
    await new Promise<void>(resolve => {
      const stop = connection.watch(() => {
        stop();
        resolve();
      });
    });
}

/**
 * Returns a function that calls the server as `call` does. If the call fails because somebody else has taken over the
 * login, it answers only after the user has decided whether to take it back.
 */
export const waitingForLoginDecision =
  (call: ServerCall): ServerCall =>
  async (method, args, options) => {
    const outcome = await call(method, args, options);
    if (outcome.state !== 'done') await waitForLoginDecision();
    return outcome;
  };

/**
 * Calls the server. If somebody else has taken over the login, answers only after the user has decided. For records
 * that can be rebuilt in a new login.
 */
export const callWaitingForLoginDecision = waitingForLoginDecision((method, args, options) =>
  webservice.call(method, args, options),
);
