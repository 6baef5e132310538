/**
 * An app always waits for something: whether the network has doubled a save, until a message has been read. A process whose
 * tests are over ends all the same. (Jest has its own timers by now: they keep it alive while a test runs.)
 */
for (const name of ['setTimeout', 'setInterval'] as const) {
  const start = globalThis[name] as unknown as (...given: unknown[]) => NodeJS.Timeout;
  Object.assign(globalThis, { [name]: (...given: unknown[]) => start(...given).unref() });
}
