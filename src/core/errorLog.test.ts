/*
 * Checks that uncaught errors outlive a restart. The app's modules are loaded twice over one
 * shared storage: the first run receives a failed promise and a fatal error, the second must show
 * both in its log.
 */
import { storage } from '@/platform/storage';

type Report = (error: unknown, isFatal?: boolean) => void;

/** Starts the app's log as a phone does. Returns it, and what the phone calls for an error and for a failed promise. */
async function startApp(endApp: Report = () => {}) {
  // Gives each start fresh modules with an empty log in memory, so old entries can only come from
  // storage.
  jest.resetModules();
  // Unlike `jest.mock`, `doMock` isn't hoisted, so it can pass on the `storage` imported above,
  // which stays the same across starts.
  jest.doMock('@/platform/storage', () => ({ storage }));
  let onError = endApp;
  let onUnhandled = (_id: number, _error: unknown) => {};
  Object.assign(globalThis, {
    ErrorUtils: {
      getGlobalHandler: () => onError,
      setGlobalHandler: (next: Report) => {
        onError = next;
      },
    },
    HermesInternal: {
      enablePromiseRejectionTracker: (options: { onUnhandled: typeof onUnhandled }) => {
        ({ onUnhandled } = options);
      },
    },
  });
  // Loaded only now, after the reset and with the globals in place; an import at the top would
  // give the modules from before the reset.
  const { startErrorLog } = require('./errorLog') as typeof import('./errorLog');
  const { infoPanel } = require('./infoPanel') as typeof import('./infoPanel');
  (require('./navigation') as typeof import('./navigation')).route.set('Scf2201');
  await startErrorLog();
  return { infoPanel, onError, onUnhandled };
}

test('errors on a phone are in the log of its next start, also after the login, without what was typed', async () => {
  jest.spyOn(console, 'error').mockImplementation(() => {});
  const ended = Promise.withResolvers<unknown>();
  const { onError, onUnhandled } = await startApp(ended.resolve);
  const nativeStackAndroid = [{ class: 'tr.nuv.A', methodName: 'print', file: 'A.kt', lineNumber: 7 }];
  onUnhandled(1, Object.assign(new Error('gizli'), { code: 'ERR_PRINTER', nativeStackAndroid }));
  // This code doesn't have the form of ERR_PRINTER, so the entry must read just "TypeError",
  // directly followed by its place.
  onError(Object.assign(new TypeError('gizli'), { code: 'gizli' }), true);
  await ended.promise;

  const { infoPanel } = await startApp();
  infoPanel.removeLogs();
  const log = infoPanel.state.get().logList.map(({ msg }) => msg);
  const place = String.raw`\n\s*at .*errorLog\.test\.ts:\d+:\d+`;
  expect(log).toEqual([
    expect.stringMatching(
      new RegExp(
        String.raw`^\[ [\d.]{10} \d\d:\d\d \] Scf2201 .*: Error ERR_PRINTER\nat tr\.nuv\.A\.print \(A\.kt:7\)${place}`,
      ),
    ),
    expect.stringMatching(new RegExp(`Scf2201 .*: TypeError${place}`)),
  ]);
  expect(log.join()).not.toContain('gizli');
});
