import { test as base, type CDPSession, expect, type Page } from '@playwright/test';
import { startServer } from '../demo-server/server.ts';

export { expect, type Page };
export type DemoServer = Awaited<ReturnType<typeof startServer>>;

const MINUTE = 60_000;

/** The app as a person meets it, with a demo server of its own for each worker. */
export const test = base.extend<{ app: App }, { server: DemoServer }>({
  server: [
    // biome-ignore lint/correctness/noEmptyPattern: the runner reads the wanted names from the pattern
    async ({}, use) => {
      const server = await startServer();
      await use(server);
      await server.close();
    },
    { scope: 'worker' },
  ],
  app: async ({ page, server }, use) => {
    server.set({ clearSettings: true, resetData: true });
    const app = new App(page, server);
    const { pageErrors } = app;
    page.on('pageerror', error => pageErrors.push(error.stack ?? String(error)));
    page.on('console', message => {
      if (message.text().includes('Content Security Policy')) pageErrors.push(message.text());
    });
    await page.addInitScript(keepKeyTimestamps);
    await use(app);
    expect(pageErrors, 'errors of the page').toEqual([]);
  },
});

/** Where a test sets the clock, the runner tells of a key when it was heard: on a busy machine a scanner would pause like a hand. */
function keepKeyTimestamps() {
  const now = performance.now.bind(performance);
  const { get } = Object.getOwnPropertyDescriptor(Event.prototype, 'timeStamp')!;
  const times = new WeakMap<Event, number>();
  Object.defineProperty(KeyboardEvent.prototype, 'timeStamp', {
    get(this: Event) {
      const at = times.get(this) ?? performance.now() - now() + get!.call(this);
      times.set(this, at);
      return at;
    },
  });
}

/**
 * Whatever has just come to the front takes no touch in its first moments: something lies over the window that belongs to
 * no screen. The runner's clicks wait by themselves; what touches a place must not come earlier.
 */
export const waitUntilTouchable = (page: Page) =>
  page.waitForFunction(() =>
    document.elementFromPoint(innerWidth / 2, innerHeight / 2)?.closest('[role=main], [role=dialog]'),
  );

export class App {
  readonly page: Page;
  readonly server: DemoServer;
  /** Errors of the page. A test that provokes some takes them out. */
  readonly pageErrors: string[] = [];
  /** Which one is chosen after the login; the user's usual one, if it isn't named. */
  company?: string;
  private keyboardSession?: Promise<CDPSession>;
  private isClockInstalled = false;

  constructor(page: Page, server: DemoServer) {
    this.page = page;
    this.server = server;
  }

  async submitLogin(user = 'demo', password = user): Promise<void> {
    await this.page.getByLabel('Üye Kodu').fill(this.server.memberCode);
    await this.page.getByLabel('Kullanıcı Adı').fill(user);
    await this.page.getByLabel('Parola', { exact: true }).fill(password);
    await this.page.getByRole('button', { name: 'Giriş Yap' }).click();
  }

  /** To the main menu, through the choice of company and period. */
  async login(user = 'demo'): Promise<void> {
    await this.page.goto('/');
    await this.submitLogin(user);
    if (user === 'muhasebe') {
      const code = this.page.getByRole('dialog');
      await code.getByRole('textbox').fill('123456');
      await code.getByRole('button', { name: 'Giriş Yap' }).click();
    }
    if (this.company) {
      await this.page.getByRole('combobox', { name: 'Firma' }).click();
      await this.page.getByText(this.company).click();
    }
    await this.page.getByRole('button', { name: 'Bağlan' }).click();
    await expect(this.page.getByText('Favoriler')).toBeVisible();
    await waitUntilTouchable(this.page);
  }

  /** As if the tab, or the phone's app, were closed: the device keeps what it has stored, and the next start leads to the login. */
  async closeTab(): Promise<void> {
    await this.page.goto('about:blank');
  }

  /** Time begins for the app and its server there, or goes on to there: as for a phone that has slept until a minute before. */
  async setTime(moment: string): Promise<void> {
    const time = Date.parse(`${moment.replace(' ', 'T')}:00+03:00`);
    this.server.set({ clock: moment });
    if (!this.isClockInstalled) await this.page.clock.install({ time });
    else {
      await this.page.clock.setSystemTime(time - MINUTE);
      // Calls that begin now have all their time: only what was due by then happens.
      await this.page.clock.fastForward(MINUTE);
    }
    this.isClockInstalled = true;
  }

  /** One button after the other, by their names; of several with one name the one in front. */
  async press(...names: (string | RegExp)[]): Promise<void> {
    for (const name of names)
      await this.page.getByRole('button', { name, exact: true }).filter({ visible: true }).last().click();
  }

  /** As a scanner types, in a millisecond a key, however long this machine takes to pass the keys on. */
  async scan(...codes: string[]): Promise<void> {
    for (const code of codes) await this.scanCode(code);
  }
  /** `end`: not every scanner ends its codes with a return key. */
  async scanCode(code: string, lastKey = '\r'): Promise<void> {
    this.keyboardSession ??= this.page.context().newCDPSession(this.page);
    const keys = await this.keyboardSession;
    const began = Date.now() / 1000;
    await Promise.all(
      [...(code + lastKey)].flatMap((text, at) => {
        const key = text === '\r' ? 'Enter' : text;
        const pressed = { key, windowsVirtualKeyCode: text.charCodeAt(0), timestamp: began + at / 1000 };
        return [
          keys.send('Input.dispatchKeyEvent', { type: 'keyDown', text, ...pressed }),
          keys.send('Input.dispatchKeyEvent', { type: 'keyUp', ...pressed }),
        ];
      }),
    );
  }

  /** Without the way through the menu, until the screen takes touches. */
  async openScreen(screen: string, props: object = {}): Promise<void> {
    await this.page.evaluate(([name, given]) => (globalThis as any).openScreen(name, given), [
      screen,
      props,
    ] as const);
    await waitUntilTouchable(this.page);
  }
}
