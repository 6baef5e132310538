import { connection } from '@/core/connection';
import { type ServerCall, webservice } from '@/core/webservice';

/** Somebody else holds the login: until the user has decided whether to take it back, nothing can be sent. */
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
 * The same call. If it fails because somebody else has taken over the login, it answers only after the user has
 * decided.
 */
export const waitingForLoginDecision =
  (call: ServerCall): ServerCall =>
  async (method, args, options) => {
    const outcome = await call(method, args, options);
    if (outcome.state !== 'done') await waitForLoginDecision();
    return outcome;
  };

/** For records that can be built up again in a new login. */
export const callWaitingForLoginDecision = waitingForLoginDecision((method, args, options) =>
  webservice.call(method, args, options),
);
