/**
 * Opens every screen of the app once, on the demo company, and checks that it comes up with rows or fields, without
 * errors, and accessible. New screens are included by themselves. If one can't be opened so, its area's examples.ts has
 * to say how.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ScreenExamples } from '@/core/screenRegistry.ts';
import { type App, expect, test } from './app.ts';
import { describeScreens, readExamples, ScreenOpener, type Step, screensByArea } from './screenOpener.ts';

const RULES = [
  'button-name',
  'label',
  'link-name',
  'image-alt',
  'aria-valid-attr-value',
  'aria-allowed-attr',
  'aria-required-attr',
  'color-contrast',
  'target-size',
];
const DRAFT_QUESTION = 'Kaydedilmemiş veriler getirilsin mi?';
const TABLET = { width: 1180, height: 820 };
const SCREENS_PER_TEST = 25;
/** The demo company's users, beginning with the fewest rights. */
const USERS = 'sef kat uretim bayi teknisyen garson personel depo satis muhasebe onburo'.split(' ');
/**
 * The user with few rights for areas that a salesperson ("satis") may not open. Accounting has none: its
 * screens refuse him.
 */
const USER_WITH_FEW_RIGHTS: Record<string, string> = {
  dealers: 'bayi',
  hotel: 'kat',
  payroll: 'sef',
  personnel: 'sef',
  production: 'uretim',
  restaurant: 'garson',
};

const axe = readFileSync(join(import.meta.dirname, '..', 'node_modules', 'axe-core', 'axe.min.js'), 'utf8');

/** Runs in the page. Adds `check`, with what the tests ask there, and counts the calls under way. */
function addPageHelpers(offer: string) {
  const app = globalThis as any;
  let calls = 0;
  const { fetch } = app;
  app.fetch = async (...args: unknown[]) => {
    calls++;
    try {
      return await fetch(...args);
    } finally {
      calls--;
    }
  };
  const frame = () => new Promise(resolve => requestAnimationFrame(resolve));
  const inSight = (element: Element) => {
    const { top, bottom } = element.getBoundingClientRect();
    return element.checkVisibility() && bottom > 0 && top < innerHeight;
  };
  const count = (selector: string) =>
    [...document.querySelectorAll(`[role=main] :is(${selector})`)].filter(element =>
      element.checkVisibility(),
    ).length;

  app.check = {
    /**
     * Waits until no call is under way and no progress is visible. Returns '' then, `offer` if a draft is
     * offered, or what is wrong after 10 s.
     */
    async settled(name?: string) {
      const end = performance.now() + 10_000;
      for (let calm = 0; calm < 4; ) {
        await frame();
        const there = !name || app.frontScreen()?.startsWith(`${name}#`);
        const waits = [...document.querySelectorAll('[role=progressbar]')].some(inSight);
        calm = there && !calls && !waits ? calm + 1 : 0;
        if (calm === 4 && document.body.textContent.includes(offer)) return offer;
        if (performance.now() > end)
          return there ? 'still waiting after 10 s' : `${app.frontScreen()} is on top`;
      }
      return '';
    },
    look: () => ({
      rows: count('[data-testid="list-page"] [role=button], [data-testid="list-page"] [role=checkbox]'),
      fields: count(
        'input, textarea, select, [role=combobox], [role=switch], [role=checkbox], [role=slider], [data-testid$="-readonly"]',
      ),
    }),
    async rules(wanted: string[]) {
      const { violations } = await app.axe.run(document, { runOnly: wanted, resultTypes: ['violations'] });
      return violations.map(
        ({ id, nodes }: any) =>
          `${id}: ${nodes
            .slice(0, 3)
            .map((node: any) => node.html.slice(0, 200))
            .join(' | ')}`,
      );
    },
  };
}

class ScreenChecker extends ScreenOpener {
  readonly app: App;

  constructor(app: App, examples: ScreenExamples) {
    super(app.server, examples);
    this.app = app;
  }

  async start(names: string[], user = 'demo') {
    const { page } = this.app;
    await page.addInitScript(addPageHelpers, DRAFT_QUESTION);
    await page.addInitScript(axe);
    await this.app.login(user);
    this.logInToServer('demo');
    this.screenInfo = await page.evaluate(describeScreens, names);
  }

  showScreen(name: string, props: object): Promise<void> {
    return this.app.openScreen(name, props);
  }

  async waitUntilSettled(name?: string): Promise<void> {
    const { page } = this.app;
    const why: string = await page.evaluate(one => (globalThis as any).check.settled(one), name);
    // The app offers the draft that the screen before has left: decline.
    if (why === DRAFT_QUESTION) {
      await page.getByRole('button', { name: 'Vazgeç' }).click();
      return this.waitUntilSettled(name);
    }
    if (why) throw new Error(why);
  }

  /**
   * Returns the entries of a user's main menu: their captions from the top ("Stok › Markalar"), and the
   * screen's props.
   */
  fetchMenu(user: string): { path: string; props: Record<string, any> }[] {
    this.logInToServer(user);
    const below = (items: any[], above: string): any[] =>
      items.flatMap(({ caption, prms, submenu }) => {
        const path = above + caption;
        if (submenu) return below(submenu, `${path} › `);
        const [screenName, templateType, , mod, pageType, title, parameters] = prms;
        return { path, props: { screenName, templateType, mod, pageType, title, parameters } };
      });
    return below(this.callServer('sis_mobile_menu_getir'), '');
  }

  async doStep(step: Step): Promise<void> {
    const { page } = this.app;
    const timeout = 10_000;
    if (typeof step === 'string' || step instanceof RegExp) {
      const named = { name: step, exact: true };
      const button = page.getByRole('button', named).or(page.getByRole('tab', named));
      await (typeof step === 'string' ? button.last() : button.first()).click({ timeout });
    } else if ('hold' in step) await page.getByText(step.hold).first().click({ timeout, delay: 800 });
    else {
      await page.getByTestId(step.into).fill(step.type, { timeout });
      await page.keyboard.press('Enter');
    }
    await this.waitUntilSettled();
  }

  /**
   * Opens an entry of the main menu and closes it again. Returns what is wrong; [] if the screen shows
   * anything.
   */
  async checkMenuEntry({ screenName, ...more }: Record<string, any>): Promise<string[]> {
    const name = screenName === 'Nuv1000' ? 'Nuv1000Functional' : screenName;
    const { page } = this.app;
    await this.app.openScreen(name, { screenName, ...more });
    const why = await this.waitUntilSettled(name).catch(String);
    const { rows, fields } = await page.evaluate(() => (globalThis as any).check.look());
    const text = await page.getByRole('main').innerText();
    await page.evaluate(() => (globalThis as any).closeScreens());
    const isThere = rows || (fields && this.screenInfo[name]?.kind !== 'list');
    const { shows } = this.examples[name] ?? {};
    return [
      ...(why ? [why] : []),
      ...(isThere || (shows && text.includes(shows)) ? [] : [`shows nothing: ${text.slice(0, 100)}`]),
    ];
  }

  /**
   * Opens a screen and closes it again. Returns all that is wrong with it, accessibility included; [] if
   * nothing is.
   */
  async checkScreen(name: string, hasAllRights: boolean): Promise<string[]> {
    const { page, server } = this.app;
    const faults: string[] = [];
    const onError = (error: Error) => faults.push(`error: ${error.message.slice(0, 200)}`);
    page.on('pageerror', onError);
    try {
      await this.open(name);
    } catch (error) {
      faults.push(String(error).split('\n')[0]!);
    }
    const seen = await page.evaluate(() => (globalThis as any).check.look());
    const text = await page.getByRole('main').innerText();
    if (text.includes('Ekran açılamadı')) faults.push('failed to open');
    const { shows } = this.examples[name] ?? {};
    const isList = this.screenInfo[name]?.kind === 'list';
    if (shows ? !text.includes(shows) : !seen.rows && (isList || !seen.fields) && hasAllRights)
      faults.push(`shows no ${shows ?? (isList ? 'rows' : 'rows or fields')}: ${text.slice(0, 100)}`);
    faults.push(...(await page.evaluate(rules => (globalThis as any).check.rules(rules), RULES)));
    faults.push(...server.unknownNames().map(one => `the server doesn't know ${one}`));
    if (server.unknownNames().length) server.set({ clearSettings: true });
    page.off('pageerror', onError);
    // Close a question that this screen has left open.
    if (await page.getByRole('dialog').count()) await page.keyboard.press('Escape');
    await page.evaluate(() => (globalThis as any).closeScreens());
    return faults;
  }
}

for (const { area, names } of screensByArea)
  for (let i = 0; i < names.length; i += SCREENS_PER_TEST) {
    const part = names.slice(i, i + SCREENS_PER_TEST);
    const title = names.length > SCREENS_PER_TEST ? `${area} from ${part[0]}` : area;
    test(`${title}: every screen opens and shows its content`, async ({ app }) => {
      test.setTimeout(120_000 + part.length * 5000);
      const checker = new ScreenChecker(app, await readExamples());
      await checker.start(names);
      const faults: Record<string, string[]> = {};
      for (const name of part) {
        const found = await checker.checkScreen(name, true);
        if (found.length) faults[name] = found;
      }
      expect(faults).toEqual({});
    });

    // Every fifth screen is enough: they share their code for rights and wide screens.
    test(`${title}: some screens open on a tablet for a user with few rights`, async ({ app }) => {
      const examples = await readExamples();
      const checker = new ScreenChecker(app, examples);
      await app.page.setViewportSize(TABLET);
      await checker.start(names, USER_WITH_FEW_RIGHTS[area] ?? 'satis');
      const faults: Record<string, string[]> = {};
      const direct = part.filter(name => checker.screenInfo[name]?.kind !== 'line' && !examples[name]?.from);
      for (const name of direct.filter((_, at) => at % 5 === 0)) {
        const found = await checker.checkScreen(name, false);
        if (found.length) faults[name] = found;
      }
      expect(faults).toEqual({});
    });
  }

// Each entry is opened once, by the user with the fewest rights who has it in his menu.
for (const [at, user] of USERS.entries())
  test(`${user}: every entry of the main menu opens a screen with content`, async ({ app }) => {
    const checker = new ScreenChecker(app, await readExamples());
    const titles = (one: string) => checker.fetchMenu(one).map(({ path }) => path);
    const tried = new Set(USERS.slice(0, at).flatMap(titles));
    const entries = checker.fetchMenu(user).filter(({ path }) => !tried.has(path));
    test.setTimeout(120_000 + entries.length * 2000);
    await checker.start([...new Set(entries.map(({ props }) => props.screenName))], user);
    const faults: Record<string, string[]> = {};
    for (const { path, props } of entries) {
      const found = await checker.checkMenuEntry(props);
      if (found.length) faults[path] = found;
    }
    expect(faults).toEqual({});
  });
