import { connection } from '@/core/connection';
import { webservice } from '@/core/webservice';
import type { Caller } from './editingSession';

/** Somebody else holds the login: until the user has decided whether to take it back, nothing can be sent. */
async function loginDecided(): Promise<void> {
  if (!connection.get().takenOver) return;
  while (connection.get().takenOver || connection.get().autoLogin)
    await new Promise<void>(resolve => {
      const stop = connection.watch(() => {
        stop();
        resolve();
      });
    });
}

/** The road of all calls, for a record that can be built up again in a new login. */
export const patientCall: Caller = async (body, module, options) => {
  const outcome = await webservice.call(body, module, options);
  if (outcome.state !== 'done') await loginDecided();
  return outcome;
};

/** For a document of another period than the session's. */
export const callInPeriod = (call: Caller, donem_kodu?: number): Caller =>
  donem_kodu === undefined
    ? call
    : (body, module, options) => {
        const calls = Object.entries(body).map(([method, args]) => [
          method,
          'donem_kodu' in args ? { ...args, donem_kodu } : args,
        ]);
        return call(Object.fromEntries(calls), module, options);
      };
