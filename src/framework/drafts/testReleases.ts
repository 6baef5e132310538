/**
 * People update the app with work in it: what a release has left on their devices has to come back in every later one.
 * `testReleases` plays that: something is begun, the app is killed, and a later release finds it. What each release has
 * left stands in `releases/`, a file for each thing. `KEEP=1 npx jest src/releases` stores what this release leaves: run it
 * once, when a release is made. It names records of the demo company by their keys, so what is new there is seeded after them.
 */

import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import * as SecureStore from 'expo-secure-store';
import { chat } from '@/core/chat';
import { data } from '@/core/data';
import { navigation } from '@/core/navigation';
import { grantRights } from '@/core/testing';
import { type ServerCall, webservice } from '@/core/webservice';
import { storage } from '@/platform/storage';
import { version } from '../../../config/version';
import { createDemoCompany, keepClockRunning } from '../../../demo-server/testing.ts';

const FOLDER = join(__dirname, 'releases');

/** The demo company that the app works with. */
export const demoCompany = createDemoCompany();
let isOffline = false;
/** Cuts the app off from its server until it is started again. */
export const goOffline = (): void => {
  isOffline = true;
};
/** Calls the demo company; unsent while the app is offline. */
export const call: ServerCall = async (method, args) =>
  isOffline ? { state: 'unknown', unsent: true } : (demoCompany.callServer(method, args) as any);

const machine = Date.now.bind(Date);
/** Everything is stored in the first seconds of one minute, and found in the next ones. */
const START_TIME = Date.parse('2026-12-15T08:00:00+03:00');
/** Sets the clock of the tests, which goes on from there. */
const clockAt = (time: number, now = machine()) =>
  jest.spyOn(Date, 'now').mockImplementation(() => time + machine() - now);

/**
 * Plays a start of the app at this time, logged in as the same user on the same device. Replaces everything that is
 * stored on the device by `stored`, and resets the demo company.
 */
async function startApp(time: number, stored: Record<string, string> = {}): Promise<void> {
  clockAt(time);
  demoCompany.resetData();
  demoCompany.setLoggedInUser();
  data.loginNumber++;
  Object.assign(data, { session_id: 'in', firma_kodu: 1, donem_kodu: 2 });
  chat.clear();
  isOffline = false;
  for (const name of await storage.keys()) await storage.remove(name);
  for (const [name, text] of Object.entries(stored)) await storage.set(name, text);
}

/**
 * One thing that has to survive an update: `leave` begins it in the app, `find` returns what a later release finds of
 * it, `expected` says what that must be.
 */
export type ReleaseCase = [
  what: string,
  leave: () => Promise<unknown>,
  find: () => Promise<unknown>,
  expected: unknown,
];

/**
 * Declares a test for each case and each release: what that release has stored on the device must be found by the
 * present one. With `KEEP=1` first stores what the present one leaves. The test file has to mock
 * `@/platform/nameLocks`.
 */
export function testReleases(cases: ReleaseCase[]): void {
  keepClockRunning();
  beforeAll(() => SecureStore.setItemAsync('nuv.device', 'the device of all releases'));
  beforeEach(() => {
    jest.spyOn(webservice, 'call').mockImplementation(call);
    jest.spyOn(navigation, 'pop').mockReturnValue();
    grantRights();
  });
  globalThis.requestIdleCallback = run => setTimeout(run as () => void) as unknown as number;

  const fileOf = (release: string, what: string) => join(FOLDER, release, `${what}.json`);
  if (process.env.KEEP) {
    mkdirSync(join(FOLDER, version), { recursive: true });
    test.each(cases)('%s is stored as this release leaves it', async (what, leave) => {
      await startApp(START_TIME);
      await leave();
      const names = [...(await storage.keys())].sort();
      const left = await Promise.all(names.map(async name => [name, await storage.get(name)]));
      writeFileSync(fileOf(version, what), `${JSON.stringify(Object.fromEntries(left), null, 2)}\n`);
    });
  }

  describe.each(readdirSync(FOLDER))('%s has left', release => {
    const left = cases.filter(([what]) => process.env.KEEP || existsSync(fileOf(release, what)));
    test.each(left)('%s', async (what, _, find, expected) => {
      await startApp(START_TIME + 15_000, JSON.parse(readFileSync(fileOf(release, what), 'utf8')));
      expect(await find()).toEqual(expected);
    });
  });
}
