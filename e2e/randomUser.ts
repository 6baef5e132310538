/**
 * A simulated user for random tests: types key by key, makes typing errors and corrects them, while the server's
 * answers become slow or the login is lost. See randomUser.spec.ts.
 */
import { createRandom, type Random } from '../demo-server/random.ts';
import { type App, type Page, expect as playwrightExpect, test, waitUntilTouchable } from './app.ts';

type Row = Record<string, any>;

/** How many milliseconds the server's answers may take. */
const ANSWER_TIMES = [0, 500, 2000];

/**
 * Works in the app as a person does. All random numbers come from `random`, so that the same seed does the same again.
 */
export class RandomUser {
  readonly page: Page;
  /** What was done, with seconds. Printed if the test fails. */
  readonly log: string[] = [];

  constructor(
    readonly app: App,
    readonly random: Random,
  ) {
    this.page = app.page;
  }

  private readonly startTime = Date.now();
  addToLog(line: string): void {
    this.log.push(`${((Date.now() - this.startTime) / 1000).toFixed(1)} ${line}`);
  }

  /** Waits for a random time between two keys or taps, in milliseconds. */
  pause = (least = 60, most = 250) =>
    this.page.waitForTimeout(least + this.random.integerBelow(most - least));

  /** Changes how long the server's answers take from now on, or ends the login on the server. */
  disturbServer(): void {
    const { server } = this.app;
    const ms = this.random.pick([...ANSWER_TIMES, undefined]);
    this.addToLog(ms === undefined ? '  the login drops' : `  answers take ${ms} ms`);
    if (ms === undefined) server.set({ logins: 'lost' });
    else server.set({ clearSettings: true });
    if (ms) server.set({ fault: { kind: 'slow', ms, times: 0 } });
  }

  /** Types into the focused field, key by key. Sometimes types a wrong digit first and deletes it. */
  async type(text: string): Promise<void> {
    this.addToLog(`types ${text}`);
    const { keyboard } = this.page;
    for (const key of text) {
      if (this.random.chance(0.08)) {
        await keyboard.type(String(this.random.integerBelow(10)));
        await this.pause();
        await keyboard.press('Backspace');
        await this.pause();
      }
      if (this.random.chance(0.05)) this.disturbServer();
      await keyboard.type(key);
      await this.pause();
    }
  }

  /** Returns the last visible text field with this name. */
  field = (name: string | RegExp) =>
    this.page.getByRole('textbox', { name, exact: true }).filter({ visible: true }).last();

  async fill(name: string | RegExp, text: string): Promise<void> {
    this.addToLog(`into ${name}`);
    await this.field(name).click();
    await this.type(text);
  }

  /** Taps a number on the keys that the app shows on the screen. */
  async typeOnKeypad(number: string): Promise<void> {
    this.addToLog(`thumbs ${number}`);
    const key = (name: string) => this.app.press(name).then(() => this.pause());
    for (const digit of number) {
      if (this.random.chance(0.08)) await key(String(this.random.integerBelow(10))).then(() => key('Sil'));
      if (this.random.chance(0.05)) this.disturbServer();
      await key(digit);
    }
  }

  /** Taps these buttons one after the other, each after a pause. */
  async tap(...names: (string | RegExp)[]): Promise<void> {
    for (const name of names) {
      await this.pause();
      await waitUntilTouchable(this.page);
      this.addToLog(`taps ${name}`);
      await this.app.press(name);
    }
  }

  async scan(code: string): Promise<void> {
    this.addToLog(`scans ${code}`);
    await this.app.scan(code);
  }

  /** Calls the demo server past the app, as the user "demo". Returns its whole answer. */
  callServer(method: string, args: object = {}): any {
    const { server } = this.app;
    const { msg: session_id } = server.answerCall('login', { username: 'demo', password: 'demo' });
    return server.answerCall(method, { session_id, firma_kodu: 1, donem_kodu: 2, ...args });
  }
  /** Returns the server's rows of a table, such as 'scf_fatura', in which a field has this value. */
  fetchRows = (table: string, field: string, value: unknown): Row[] =>
    this.callServer(`${table}_listele`, { filters: [{ field, operator: '=', value }], limit: 500 }).result;
}

/**
 * Adds a test for each seed, in which `task` is done by a random user. Usually these are `defaultSeeds`, which have
 * found faults before. DAYS=50 tries 50 seeds instead, DAY=7 begins with seed 7.
 */
export function testRandomTasks(
  name: string,
  defaultSeeds: number[],
  task: (user: RandomUser) => Promise<void>,
): void {
  const { DAY, DAYS } = process.env;
  const seeds = Array.from({ length: Number(DAYS ?? 1) }, (_, at) => Number(DAY ?? 1) + at);
  for (const seed of DAY || DAYS ? seeds : defaultSeeds)
    test(`${name}, seed ${seed}`, async ({ app }) => {
      test.slow();
      const user = new RandomUser(app, createRandom(seed));
      try {
        await task(user);
      } catch (error) {
        console.log(user.log.join('\n'));
        throw error;
      }
    });
}

/**
 * Playwright's `expect`, but waits for up to a minute: after a lost login the app repeats all calls of a document,
 * which takes long if answers are slow.
 */
export const expect = playwrightExpect.configure({ timeout: 60_000 });
