/**
 * What every browser test imports: `test`, which gives it the running app and a demo server of its own, and `expect`.
 *
 *   test('a brand is stored once though the answer was lost', async ({ app }) => {
 *     const { page, server } = app;
 *     await app.login();                                  // as the user "demo", up to the main menu
 *     await app.openScreen('Scf2191', { mod: 'New' });    // or through the menu: see commonSteps.ts
 *     await page.getByRole('textbox', { name: 'Kod', exact: true }).fill('YENI');
 *     await page.getByLabel('Marka', { exact: true }).fill('Yeni');
 *     // The next call of this method is carried out, but not answered.
 *     server.set({ fault: { method: 'scf_marka_ekle', kind: 'cut' } });
 *     await app.press('Kaydet', 'Tamam');
 *     await expect(page.getByText(/ama kayıt yapılmış/)).toBeVisible();
 *     expect(server.calls('scf_marka_ekle')).toHaveLength(1);
 *   });
 *
 * `const release = server.hold('scf_marka_ekle')` delays the answers to such calls until `release()`.
 * `server.answerCall(method, args)` calls the server past the app, as a colleague's device would.
 * All that the demo server can do: demo-server/serverSettings.ts.
 */
import { test as base, type CDPSession, expect, type Page } from '@playwright/test';
import { startServer } from '../demo-server/server.ts';

export { expect, type Page };
export type DemoServer = Awaited<ReturnType<typeof startServer>>;

const MINUTE = 60_000;

/**
 * Before each test the demo company is as on its first day and no fault is set. After the test, uncaught errors of the
 * page make it fail. `app` isn't opened yet: begin with `app.login()` or `app.page.goto('/')`.
 */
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

/**
 * Runs in the page. Makes each key event tell when the key was pressed, also where a test has replaced the clock:
 * Playwright's clock would tell when the event arrived, and on a busy machine a scanner would then look like a person
 * who types.
 */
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
 * Waits until the screen or dialog in front takes touches: a new one takes none in its first moments. Call it before
 * touching a point of the page (`page.mouse`, `page.touchscreen`) or scanning; `click()` and `tap()` of a locator wait
 * by themselves.
 */
export const waitUntilTouchable = (page: Page) =>
  page.waitForFunction(() =>
    document.elementFromPoint(innerWidth / 2, innerHeight / 2)?.closest('[role=main], [role=dialog]'),
  );

/** The running app in one browser page, and the demo server that it uses. */
export class App {
  readonly page: Page;
  readonly server: DemoServer;
  /**
   * Uncaught errors of the page. The test fails if any are left at its end: one that provokes errors empties the list.
   */
  readonly pageErrors: string[] = [];
  /** The name of the company that `login` chooses. Undefined: the one that the app proposes. */
  company?: string;
  private keyboardSession?: Promise<CDPSession>;
  private isClockInstalled = false;

  constructor(page: Page, server: DemoServer) {
    this.page = page;
    this.server = server;
  }

  /** Fills in the login form and presses its button. Doesn't open the page, and doesn't wait for an answer. */
  async submitLogin(user = 'demo', password = user): Promise<void> {
    await this.page.getByLabel('Üye Kodu').fill(this.server.memberCode);
    await this.page.getByLabel('Kullanıcı Adı').fill(user);
    await this.page.getByLabel('Parola', { exact: true }).fill(password);
    await this.page.getByRole('button', { name: 'Giriş Yap' }).click();
  }

  /**
   * Loads the page, logs in, accepts the proposed company and fiscal period, and waits for the main menu. A second call
   * starts the app anew, as after it was killed. Users: "demo" may do everything; others ("satis", "depo", "garson" …)
   * have fewer rights.
   */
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

  /** Leaves the app as if its tab was closed. What it has stored on the device stays; it needs a new `login`. */
  async closeTab(): Promise<void> {
    await this.page.goto('about:blank');
  }

  /**
   * Sets the time of app and server, such as "2026-12-31 23:50" (Turkish time). Called before `login`, it replaces the
   * page's clock, which then goes on by itself. Later calls only go forward: the page sleeps until a minute before,
   * then that minute passes.
   */
  async setTime(moment: string): Promise<void> {
    const time = Date.parse(`${moment.replace(' ', 'T')}:00+03:00`);
    this.server.set({ clock: moment });
    if (!this.isClockInstalled) await this.page.clock.install({ time });
    else {
      await this.page.clock.setSystemTime(time - MINUTE);
      // Fires only the timers that are due by then: calls that begin now keep their whole timeout.
      await this.page.clock.fastForward(MINUTE);
    }
    this.isClockInstalled = true;
  }

  /**
   * Clicks these buttons one after the other, by their full names. Of several visible ones with the same name, the
   * last.
   */
  async press(...names: (string | RegExp)[]): Promise<void> {
    for (const name of names)
      await this.page.getByRole('button', { name, exact: true }).filter({ visible: true }).last().click();
  }

  /**
   * Types these barcodes as a hand scanner does, a millisecond for each key, each followed by Return. Types wherever
   * the focus is. "3 8690…": a hand has typed the quantity and a blank before.
   */
  async scan(...codes: string[]): Promise<void> {
    for (const code of codes) await this.scanCode(code);
  }
  /** Like `scan`, for one barcode. `lastKey` '' is for a scanner that sends no Return. */
  async scanCode(code: string, lastKey = '\r'): Promise<void> {
    this.keyboardSession ??= this.page.context().newCDPSession(this.page);
    const keys = await this.keyboardSession;
    const began = Date.now() / 1000;
    const typedKeys = /^[\d,]+ /.exec(code)?.[0].length ?? 0;
    await Promise.all(
      [...(code + lastKey)].flatMap((text, at) => {
        const key = text === '\r' ? 'Enter' : text;
        const timestamp = began + (at < typedKeys ? at / 5 - typedKeys : at / 1000);
        const pressed = { key, windowsVirtualKeyCode: text.charCodeAt(0), timestamp };
        return [
          keys.send('Input.dispatchKeyEvent', { type: 'keyDown', text, ...pressed }),
          keys.send('Input.dispatchKeyEvent', { type: 'keyUp', ...pressed }),
        ];
      }),
    );
  }

  /**
   * Opens a screen by its code, such as 'Scf2220', without the menu. Waits until it takes touches, not until it has its
   * rows.
   */
  async openScreen(screen: string, props: object = {}): Promise<void> {
    await this.page.evaluate(([name, given]) => (globalThis as any).openScreen(name, given), [
      screen,
      props,
    ] as const);
    await waitUntilTouchable(this.page);
  }
}
