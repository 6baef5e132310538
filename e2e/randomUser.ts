import { createRandom, type Random } from '../demo-server/random.ts';
import { type App, expect as atOnce, type Page, test, waitUntilTouchable } from './app.ts';

type Row = Record<string, any>;

/** How long an answer takes: at the desk, in the yard, in the cellar. */
const ANSWER_TIMES = [0, 500, 2000];

/**
 * A person's hands on the running app: one key after the other, with a wrong one now and then that they take back, and taps on
 * what can be seen. Around them answers become slow and quick again, and logins drop.
 */
export class RandomUser {
  readonly page: Page;
  /** What they did, for those who look for the reason. */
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

  pause = (least = 60, most = 250) =>
    this.page.waitForTimeout(least + this.random.integerBelow(most - least));

  /** Something changes while somebody works. */
  disturbServer(): void {
    const { server } = this.app;
    const ms = this.random.pick([...ANSWER_TIMES, undefined]);
    this.addToLog(ms === undefined ? '  the login drops' : `  answers take ${ms} ms`);
    if (ms === undefined) server.set({ logins: 'lost' });
    else server.set({ clearSettings: true });
    if (ms) server.set({ fault: { kind: 'slow', ms, times: 0 } });
  }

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

  /** The field in front with this name. */
  field = (name: string | RegExp) =>
    this.page.getByRole('textbox', { name, exact: true }).filter({ visible: true }).last();

  async fill(name: string | RegExp, text: string): Promise<void> {
    this.addToLog(`into ${name}`);
    await this.field(name).click();
    await this.type(text);
  }

  /** On the large keys of the screen. */
  async typeOnKeypad(number: string): Promise<void> {
    this.addToLog(`thumbs ${number}`);
    const key = (name: string) => this.app.press(name).then(() => this.pause());
    for (const digit of number) {
      if (this.random.chance(0.08)) await key(String(this.random.integerBelow(10))).then(() => key('Sil'));
      if (this.random.chance(0.05)) this.disturbServer();
      await key(digit);
    }
  }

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

  /** What the server has, as anybody else sees it. */
  callServer(method: string, args: object = {}): any {
    const { server } = this.app;
    const { msg: session_id } = server.answerCall('login', { username: 'demo', password: 'demo' });
    return server.answerCall(method, { session_id, firma_kodu: 1, donem_kodu: 2, ...args });
  }
  fetchRows = (table: string, field: string, value: unknown): Row[] =>
    this.callServer(`${table}_listele`, { filters: [{ field, operator: '=', value }], limit: 500 }).result;
}

/** Visits at random. DAYS=50 walks more of each, DAY=7 begins with that one. `usual` have shown faults before. */
export function testRandomTasks(
  name: string,
  defaultSeeds: number[],
  task: (hands: RandomUser) => Promise<void>,
): void {
  const { DAY, DAYS } = process.env;
  const seeds = Array.from({ length: Number(DAYS ?? 1) }, (_, at) => Number(DAY ?? 1) + at);
  for (const seed of DAY || DAYS ? seeds : defaultSeeds)
    test(`${name}, visit ${seed}`, async ({ app }) => {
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

/** A document whose login has dropped is built up anew, call by call: on a slow line that takes its time. */
export const expect = atOnce.configure({ timeout: 60_000 });
