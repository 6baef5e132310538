/**
 * Opens every registered screen once, quickly, and looks whether it is there: on top, with its rows or fields, without
 * an error, fit for everybody's eyes and fingers.
 *
 * How a screen is opened follows from its declaration: a list as from the menu, a form with the first row of its list, a
 * line form from the form that names it. What doesn't follow stands in the area's examples.ts.
 */
import { globSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Example, Examples } from '../src/core/registry.ts';
import { type App, expect, test } from './app.ts';

/** What a screen is, as the running app knows it. */
interface Known {
  kind: 'list' | 'form' | 'line' | 'own';
  api?: string;
  template?: string;
  tabs: { tag: string; form?: string }[];
}

/** The way into the session, walked by every test that logs in, and a part that other screens place. */
const LEFT_OUT = ['Sis2102', 'Sis2101', 'NuvSpinnerWithoutModal'];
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
const OFFER = 'Kaydedilmemiş veriler getirilsin mi?';
const TABLET = { width: 1180, height: 820 };
const AT_ONCE = 25;
/** The demo company's users, those with the fewest rights first. */
const PEOPLE = 'sef kat uretim bayi teknisyen garson personel depo satis muhasebe onburo'.split(' ');
/** Who works with few rights in areas that are closed to a salesperson. Nobody does in accounting: there it refuses. */
const WORKERS: Record<string, string> = {
  dealers: 'bayi',
  hotel: 'kat',
  payroll: 'sef',
  personnel: 'sef',
  production: 'uretim',
  restaurant: 'garson',
};

const source = join(import.meta.dirname, '..', 'src');
const axe = readFileSync(join(import.meta.dirname, '..', 'node_modules', 'axe-core', 'axe.min.js'), 'utf8');

async function readExamples(): Promise<Examples> {
  const files = globSync('**/examples.ts', { cwd: source });
  const modules = await Promise.all(files.map(file => import(pathToFileURL(join(source, file)).href)));
  return Object.assign({}, ...modules.map(module => module.examples));
}

/** Runs in the page: everything that is asked of the app there. */
function helpers(offer: string) {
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
    async describe(names: string[]) {
      const known = await Promise.all(
        names.map(async name => {
          const { def, line } = (await app.definitionOf(name)) ?? {};
          const kind = def?.method ? 'list' : def?.template ? 'form' : line ? 'line' : 'own';
          const get = def?.api?.get ?? def?.api;
          const api = typeof get === 'string' ? get.replace(/_getir$/, '') : undefined;
          const tabs = ((def?.method ? [] : (def ?? line)?.tabs) ?? []).map(({ tag, form }: any) => ({
            tag,
            form,
          }));
          return [name, { kind, api, template: def?.template?.[0], tabs }];
        }),
      );
      return Object.fromEntries(known);
    },
    /** Nothing is on its way any more, and nobody in sight is waiting. */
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

class Look {
  readonly app: App;
  readonly examples: Examples;
  known: Record<string, Known> = {};
  session = '';

  constructor(app: App, examples: Examples) {
    this.app = app;
    this.examples = examples;
  }

  async start(names: string[], user = 'demo') {
    const { page, server } = this.app;
    await page.addInitScript(helpers, OFFER);
    await page.addInitScript(axe);
    await this.app.login(user);
    this.session = String(server.answer('login', { username: 'demo', password: 'demo' }).msg);
    this.known = await page.evaluate(all => (globalThis as any).check.describe(all), names);
  }

  ask = (method: string, args: object = {}): any => {
    const call = { session_id: this.session, firma_kodu: 1, donem_kodu: 2, ...args };
    return this.app.server.answer(method, call).result;
  };
  firstRow(table: string, fits: Example['where'] = () => true) {
    const row = this.ask(`${table}_listele`, { params: { __tumdonemler: true } })?.find(fits);
    if (!row) throw new Error(`${table} has no row to open: say in examples.ts how this is opened`);
    return row;
  }

  /** The form that names a line form, and the server's page for it. */
  ownerOf(name: string): { from: string; page: any } {
    for (const [from, { tabs }] of Object.entries(this.known))
      for (const { tag, form } of tabs)
        if (form === name)
          return { from, page: this.pagesOf(from).find((page: any) => page.tagname === tag) };
    throw new Error('no form names this line form: say in examples.ts how it is opened');
  }
  pagesOf(name: string): any[] {
    const { template } = this.known[name]!;
    if (!template) return this.ownerOf(name).page?.subpages ?? [];
    return this.ask('sis_dinamik_ekran_getir', { screen_name: template, params: {} }) ?? [];
  }
  wayTo(name: string): Pick<Example, 'from' | 'steps'> {
    const { from, page } = this.ownerOf(name);
    return { from, steps: [page?.pagename ?? 'its page', 'YENİ EKLE'] };
  }

  async settled(name?: string): Promise<void> {
    const { page } = this.app;
    const why: string = await page.evaluate(one => (globalThis as any).check.settled(one), name);
    // The document that the screen before left open is offered back, as it should be.
    if (why === OFFER) {
      await page.getByRole('button', { name: 'Vazgeç' }).click();
      return this.settled(name);
    }
    if (why) throw new Error(why);
  }

  /** What stands in this user's main menu: the words that lead there, and what the screen is given. */
  menuOf(user: string): { path: string; props: Record<string, any> }[] {
    const login = { username: user, password: user, params: { twoFactorCode: '123456' } };
    this.session = String(this.app.server.answer('login', login).msg);
    const below = (items: any[], above: string): any[] =>
      items.flatMap(({ caption, prms, submenu }) => {
        const path = above + caption;
        if (submenu) return below(submenu, `${path} › `);
        const [screenName, templateType, , mod, pageType, title, parameters] = prms;
        return { path, props: { screenName, templateType, mod, pageType, title, parameters } };
      });
    return below(this.ask('sis_mobile_menu_getir'), '');
  }

  async open(name: string, fresh = false): Promise<void> {
    const { kind, api } = this.known[name] ?? { kind: 'own' };
    const example = {
      ...(kind === 'line' && !this.examples[name]?.from && this.wayTo(name)),
      ...this.examples[name],
    };
    if (example.from) {
      await this.open(example.from, true);
      for (const step of example.steps ?? []) await this.take(step);
      return this.settled(name);
    }
    const table = example.row ?? (kind === 'form' && !fresh ? api : undefined);
    const data = table && this.firstRow(table, example.where);
    const props = {
      screenName: name,
      templateType: name.toLowerCase().replace('functional', ''),
      mod: data ? 'Modify' : 'New',
      pageType: 'Normal',
      title: name,
      parameters: {},
      isAuthChange: true,
      ...(data && { data }),
      ...(typeof example.props === 'function' ? example.props(data) : example.props),
    };
    await this.app.open(name, props);
    await this.settled(name);
  }

  async take(step: NonNullable<Example['steps']>[number]): Promise<void> {
    const { page } = this.app;
    const timeout = 3000;
    if (typeof step === 'string' || step instanceof RegExp) {
      const named = { name: step, exact: true };
      const button = page.getByRole('button', named).or(page.getByRole('tab', named));
      await (typeof step === 'string' ? button.last() : button.first()).click({ timeout });
    } else if ('hold' in step) await page.getByText(step.hold).first().click({ timeout, delay: 800 });
    else {
      await page.getByTestId(step.into).fill(step.type, { timeout });
      await page.keyboard.press('Enter');
    }
    await this.settled();
  }

  /** The same for an entry of the main menu: it has to lead to something for whoever sees it there. */
  async behind({ screenName, ...more }: Record<string, any>): Promise<string[]> {
    const name = screenName === 'Nuv1000' ? 'Nuv1000Functional' : screenName;
    const { page } = this.app;
    await this.app.open(name, { screenName, ...more });
    const why = await this.settled(name).catch(String);
    const { rows, fields } = await page.evaluate(() => (globalThis as any).check.look());
    const text = await page.getByRole('main').innerText();
    await page.evaluate(() => (globalThis as any).closeScreens());
    const isThere = rows || (fields && this.known[name]?.kind !== 'list');
    const { shows } = this.examples[name] ?? {};
    return [
      ...(why ? [why] : []),
      ...(isThere || (shows && text.includes(shows)) ? [] : [`shows nothing: ${text.slice(0, 100)}`]),
    ];
  }

  /** Everything that is wrong with one screen, in words. */
  async at(name: string, mayAll: boolean): Promise<string[]> {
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
    const isList = this.known[name]?.kind === 'list';
    if (shows ? !text.includes(shows) : !seen.rows && (isList || !seen.fields) && mayAll)
      faults.push(`shows no ${shows ?? (isList ? 'rows' : 'rows or fields')}: ${text.slice(0, 100)}`);
    faults.push(...(await page.evaluate(rules => (globalThis as any).check.rules(rules), RULES)));
    faults.push(...server.unknown().map(one => `the server doesn't know ${one}`));
    if (server.unknown().length) server.set({ clear: true });
    page.off('pageerror', onError);
    // A question that this screen leaves open isn't the next one's fault.
    if (await page.getByRole('dialog').count()) await page.keyboard.press('Escape');
    await page.evaluate(() => (globalThis as any).closeScreens());
    return faults;
  }
}

// The areas' tables of contents say what there is: screens that are added later are taken in by themselves, and
// one that isn't joined to the app doesn't come up.
const areas = globSync('**/screens.ts', { cwd: source })
  .filter(file => file.includes('/'))
  .map(file => ({
    area: dirname(file),
    names: [...readFileSync(join(source, file), 'utf8').matchAll(/^ {2}(\w+): \(\) =>/gm)]
      .map(([, name]) => name!)
      .filter(name => !LEFT_OUT.includes(name)),
  }));

for (const { area, names } of areas)
  for (let i = 0; i < names.length; i += AT_ONCE) {
    const part = names.slice(i, i + AT_ONCE);
    const title = names.length > AT_ONCE ? `${area} from ${part[0]}` : area;
    test(`${title}: every screen opens and shows what it is for`, async ({ app }) => {
      test.setTimeout(30_000 + part.length * 5000);
      const look = new Look(app, await readExamples());
      await look.start(names);
      const faults: Record<string, string[]> = {};
      for (const name of part) {
        const found = await look.at(name, true);
        if (found.length) faults[name] = found;
      }
      expect(faults).toEqual({});
    });

    // A few of each area are enough to see that an engine holds with few rights, and on a wide screen.
    test(`${title}: some open on a tablet for a user with few rights`, async ({ app }) => {
      const examples = await readExamples();
      const look = new Look(app, examples);
      await app.page.setViewportSize(TABLET);
      await look.start(names, WORKERS[area] ?? 'satis');
      const faults: Record<string, string[]> = {};
      const direct = part.filter(name => look.known[name]?.kind !== 'line' && !examples[name]?.from);
      for (const name of direct.filter((_, at) => at % 5 === 0)) {
        const found = await look.at(name, false);
        if (found.length) faults[name] = found;
      }
      expect(faults).toEqual({});
    });
  }

// Each screen once, for the one who has the fewest rights of those who see it in their menu.
for (const [at, user] of PEOPLE.entries())
  test(`${user}: the entries of the main menu lead to something`, async ({ app }) => {
    const look = new Look(app, await readExamples());
    const titles = (one: string) => look.menuOf(one).map(({ path }) => path);
    const tried = new Set(PEOPLE.slice(0, at).flatMap(titles));
    const entries = look.menuOf(user).filter(({ path }) => !tried.has(path));
    test.setTimeout(30_000 + entries.length * 2000);
    await look.start([...new Set(entries.map(({ props }) => props.screenName))], user);
    const faults: Record<string, string[]> = {};
    for (const { path, props } of entries) {
      const found = await look.behind(props);
      if (found.length) faults[path] = found;
    }
    expect(faults).toEqual({});
  });
