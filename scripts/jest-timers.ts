/**
 * Runs before each test file, after Jest's own setup. Lets a test process end though the app still has timers running,
 * as it always has. While a test runs, Jest's own timers keep the process alive.
 */
for (const name of ['setTimeout', 'setInterval'] as const) {
  const start = globalThis[name] as unknown as (...given: unknown[]) => NodeJS.Timeout;
  Object.assign(globalThis, { [name]: (...given: unknown[]) => start(...given).unref() });
}
