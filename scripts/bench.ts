/**
 * `npm run bench` measures how fast the app is: start, lists, forms, documents, memory. Each figure is compared with a
 * baseline that is measured in the same run, as machines differ. Nothing fails here: read the table at the end. `npm
 * run bench -- list document` measures only these sections, KEEP=1 uses the builds of the last run.
 */
import { type Browser, chromium, type Page } from '@playwright/test';
import { startServer } from '../demo-server/server.ts';
import { App } from '../e2e/app.ts';
import { chooseAccount, enterBarcodes, openNewInvoice, productBarcodes } from '../e2e/commonSteps.ts';
import { serveFolder } from '../e2e/serve.ts';
import { parseJson, toJson } from '../src/core/json.ts';
import { build, compressedSize, createScreens } from './bench/builds.ts';
import { measureInPage } from './bench/inPage.ts';
import { browsers, fetchBrowsers } from './tools.mjs';

/** A measured value beside its baseline: a row of the table. */
interface Figure {
  name: string;
  value: number;
  unit: string;
  comparedWith: string;
  baseline: number;
  /** The ratio or difference that we want, such as 'at most 1.4 times'. */
  aim?: string;
}
/**
 * Rows collect here in the order of measuring. The table is printed from them once, after the last
 * section.
 */
const figures: Figure[] = [];
const sorted = (all: number[]) => [...all].sort((a, b) => a - b);
/** Returns the value that this share of all values doesn't exceed: 0.95 for 95 of 100. */
const percentile = (all: number[], share: number) => sorted(all)[Math.ceil(all.length * share) - 1]!;
/**
 * Takes the value of rank ceil(n × share), never a mean of two: of 9 values the 5th smallest, of 2
 * the smaller one. The list must not be empty, as the index would then be -1.
 */
const median = (all: number[]) => percentile(all, 0.5);
/** For times: the slower ones were mostly disturbed by other programs. */
const lowerQuartile = (all: number[]) => percentile(all, 0.25);

/**
 * Prints the figure at once, besides keeping it for the table, so that a long run shows results
 * before its end.
 */
function addFigure(
  name: string,
  value: number,
  unit: string,
  comparedWith: string,
  baseline: number,
  aim?: string,
) {
  figures.push({ name, value, unit, comparedWith, baseline, aim });
  console.log(`${name}: ${value.toFixed(1)} ${unit}; ${comparedWith}: ${baseline.toFixed(1)} ${unit}`);
}

/** Measures two things alternately, so that other programs disturb both alike. Returns the lower quartile of each. */
async function measureInTurns(times: number, one: () => Promise<number>, other: () => Promise<number>) {
  // The number of turns decides which value counts, since the quartile is of rank ceil(times / 4):
  // with 3 turns the fastest, with 5 or 7 the second fastest, with 41 the 11th.
  const all: [number[], number[]] = [[], []];
  for (let at = 0; at < times; at++) {
    all[0].push(await one());
    all[1].push(await other());
  }
  return [lowerQuartile(all[0]), lowerQuartile(all[1])] as const;
}

/**
 * Set at the end of this module, after the builds and before the first section. Sections must
 * therefore not run earlier.
 */
let browser: Browser;
/**
 * Base address of each build's server, by build name. Only the builds that this run needs have an
 * entry.
 */
const addresses: Record<string, string> = {};
/** `bypassCSP`: the app's content policy forbids the code that measures. */
const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true, locale: 'tr-TR', bypassCSP: true };

/**
 * Opens a new page for a build ('app', 'more' or 'empty'), with the functions of bench/inPage.ts. Doesn't load it yet.
 */
async function openPage(build: string): Promise<Page> {
  // A context for each page keeps storage and cache apart, so every start begins cold. Closing the
  // context closes the page too, which is how callers clean up.
  const context = await browser.newContext({ ...PHONE, baseURL: addresses[build] });
  const page = await context.newPage();
  page.setDefaultTimeout(90_000);
  // Has to be registered before the first navigation: it then runs ahead of the app's own scripts,
  // and can see the first field appear.
  await page.addInitScript(measureInPage);
  return page;
}
/** Runs a function in the page, and returns its result. It gets the object `bench` of bench/inPage.ts and `given`. */
const inPage = <T>(
  page: Page,
  work: (bench: any, given: any) => T | Promise<T>,
  given?: unknown,
): Promise<T> => page.evaluate(`(${work})(globalThis.bench, ${JSON.stringify(given)})`);

/** Logs in with a demo server of its own, does the work, and closes both. */
async function withLogin(work: (app: App) => Promise<void>) {
  // The server comes first, as App needs it together with the page. `work` gets the app already
  // logged in, so the login is in none of its times.
  const server = await startServer();
  const page = await openPage('app');
  const app = new App(page, server);
  await app.login();
  await work(app);
  await page.context().close();
  await server.close();
}
/**
 * Opens a screen and returns the milliseconds until `shown` is painted. That text must not be in
 * the root element beforehand: the condition is tested right after the call, and would hold at
 * once. So close or leave a screen before opening it again.
 */
const open = (page: Page, name: string, props: object, shown: string) =>
  inPage(
    page,
    (bench, [screen, more, text]) =>
      bench.until(
        () => (globalThis as any).openScreen(screen, more),
        () => document.getElementById('root')!.textContent.includes(text),
      ),
    [name, props, shown],
  );
/**
 * The wait lets the closing finish outside the next measurement. With its text still there, the
 * next `open` would return too early.
 */
const close = async (page: Page) => {
  await page.evaluate(() => (globalThis as any).closeScreens());
  await page.waitForTimeout(1100);
};

/**
 * The keys are the names for the command line, and their order is the order of measuring. The
 * functions may use `dists`, declared further down, because none is called before that is filled.
 */
const sections: Record<string, () => Promise<void>> = {
  /** Size and time until the login form is there. */
  async start() {
    const login = async (build: string) => {
      const page = await openPage(build);
      const paths: string[] = [];
      // Listens before the navigation, or the first scripts would be missed. Only paths are kept:
      // the size comes from the built files, not from what the server sent.
      page.on('response', answer => {
        if (answer.url().endsWith('.js')) paths.push(new URL(answer.url()).pathname);
      });
      // Makes the processor four times slower for this page, to come near a slow phone. It must be
      // set before loading.
      const session = await page.context().newCDPSession(page);
      await session.send('Emulation.setCPUThrottlingRate', { rate: 4 });
      await page.goto('/');
      // `firstField` is 0 until the field is there, and 0 counts as false, so this waits for the
      // real time.
      await page.waitForFunction('bench.firstField');
      const time: number = await page.evaluate('bench.firstField');
      await page.context().close();
      // Each script is compressed by itself and the sizes are added up, in kB of 1000 bytes.
      const size = paths.reduce((all, path) => all + compressedSize(dists[build]!, path), 0) / 1000;
      return { time, size };
    };
    // The builds load one after another, not at once, so that they don't slow each other. One load
    // each is enough for sizes. The times are measured again below, in turns.
    const [app, more, empty] = [await login('app'), await login('more'), await login('empty')];
    addFigure('Before the login, compressed', app.size, 'kB', 'empty app', empty.size, 'at most 1.4 times');
    addFigure('The same with 400 more screens', more.size, 'kB', 'without', app.size, 'no growth');
    const [time, base] = await measureInTurns(
      7,
      async () => (await login('app')).time,
      async () => (await login('empty')).time,
    );
    addFigure('Time to the login, slow phone', time, 'ms', 'empty app', base, 'at most 1.2 times');
  },

  /** From the touch to the first rows. The first time includes loading the screen's code. */
  async opening() {
    await withLogin(async ({ page }) => {
      const first: number[] = [];
      const again: number[] = [];
      // Each screen with a text that its rows show, by which `open` knows that they have arrived.
      const lists = { Scf1100: '120.003', Scf2100: 'KRT-001', Scf2220: 'FT0000' };
      for (const [name, shown] of Object.entries(lists))
        for (const times of [first, again]) {
          times.push(await open(page, name, {}, shown));
          await close(page);
        }
      addFigure(
        'Opening a list, first time',
        median(first),
        'ms',
        'second time',
        median(again),
        'at most 100 ms more',
      );
    });
  },

  async json() {
    // The keys are above 2^53, where JSON.parse would round them. That is the work `parseJson`
    // does in addition, so the comparison needs such numbers.
    const rows = Array.from({ length: 20_000 }, (_, at) => ({
      _key: 9223365439785000000n + BigInt(at),
      stokkartkodu: `STK.${at}`,
      aciklama: `Işıklı "çağrı" malzemesi ${at}`,
      miktar: '12.0000000000',
      fiyat: at * 1.25,
      durum: 'A',
      _key_scf_marka: at % 50,
      grup: null,
    }));
    // JSON.stringify throws on a bigint, so the text comes from the app's own writer.
    const text = toJson({ code: 200, result: rows });
    // Wraps a reader as a function for `measureInTurns`. Passing only the text also makes sure
    // that neither reader gets a second argument.
    const timed = (read: (text: string) => unknown) => async () => {
      const began = performance.now();
      read(text);
      return performance.now() - began;
    };
    const [exact, plain] = await measureInTurns(41, timed(parseJson), timed(JSON.parse));
    addFigure('Reading 20,000 rows with exact keys', exact, 'ms', 'JSON.parse', plain, 'at most 4 times');
  },

  async typing() {
    // Returns the time within which 95 of 100 key presses are laid out, in the last of so many
    // fields. No login is needed: `openKit` is called as soon as the login form is there.
    const press = async (fields: number) => {
      const page = await openPage('app');
      await page.goto('/');
      await page.getByLabel('Üye Kodu').waitFor();
      await page.evaluate(count => (globalThis as any).openKit({ fields: count }), fields);
      await page.getByRole('textbox', { name: `Alan ${fields - 1}`, exact: true }).click();
      // Typed to warm up. `takeKeys` then discards these times, so that only the longer text below
      // is counted.
      await page.keyboard.type('ısınma', { delay: 20 });
      await inPage(page, bench => bench.takeKeys());
      // The 50 ms between keys let the page finish one before the next comes. A press that takes
      // longer delays its successors.
      await page.keyboard.type('Işıklı çağrı merkezi, üçüncü kat '.repeat(2), { delay: 50 });
      const keys = await inPage<number[]>(page, bench => bench.takeKeys());
      await page.context().close();
      return percentile(keys, 0.95);
    };
    // With three turns the quartile is the best turn, but within it the slow key presses still
    // count.
    const [many, few] = await measureInTurns(
      3,
      () => press(200),
      () => press(5),
    );
    addFigure('Key press among 200 fields, 95 of 100', many, 'ms', '5 fields', few, 'at most 16 ms');
  },

  async list() {
    await withLogin(async app => {
      const { page, server } = app;
      // More products than the 10,000 rows to be shown, so that the loop below doesn't run out of
      // pages.
      server.set({ productCount: 11_000 });
      // Times an empty screen put over whatever is open, then goes back, so that it can be
      // repeated on the same screen.
      const cover = async () => {
        const time = await open(page, 'BenchEmpty', {}, 'Boş ekran');
        await page.evaluate(() => history.back());
        await page.waitForTimeout(1100);
        return time;
      };
      // Not counted: the first opening also loads the code of the measuring screens.
      await cover();
      const covers = async () =>
        lowerQuartile([await cover(), await cover(), await cover(), await cover(), await cover()]);
      // Must be taken before a list is open, as it stands for covering the menu alone.
      const alone = await covers();

      await open(page, 'BenchRows', { count: 10_000 }, 'STK.1');
      const plain: number[] = [];
      // A run has 240 frames, 120 down and 120 back, at 160 pixels each: 19,200 pixels. The 99th
      // percentile is the 238th value, so the two slowest frames are left out.
      for (let at = 0; at < 3; at++)
        plain.push(percentile(await inPage(page, bench => bench.scroll()), 0.99));
      // Both lists have the test id by which `bench` finds what to scroll, so the plain one has to
      // go first.
      await close(page);

      await open(page, 'Scf2100', {}, 'KRT-001');
      await page.getByTestId('list-page').waitFor();
      // Thirty frames down and back, 4800 pixels, so that the first count includes the rows drawn
      // while scrolling.
      await inPage(page, bench => bench.scroll(60));
      const few = await inPage<number>(page, bench => bench.elements());
      const calls = () => server.calls('scf_stokkart_listele').length;
      // Each jump to the end makes the list ask for its next page. The rows must suffice for 400
      // calls, as nothing else ends the loop: 11,000 do so up to 27 rows a call.
      while (calls() < 400) {
        await inPage(page, bench => bench.toEnd());
        await page.waitForTimeout(10);
      }
      const own: number[] = [];
      for (let at = 0; at < 3; at++) own.push(percentile(await inPage(page, bench => bench.scroll()), 0.99));
      const frames = 'Frame while scrolling 10,000 rows, 99 of 100';
      addFigure(frames, median(own), 'ms', 'plain virtual list', median(plain), 'at most 50 ms');
      const many = await inPage<number>(page, bench => bench.elements());
      addFigure('Elements drawn for 10,000 rows', many, '', 'a few pages of rows', few, 'no growth');
      // The same measurement as `alone`, now with all loaded rows beneath the empty screen.
      const covered = await covers();
      addFigure('Covering this list with another screen', covered, 'ms', 'over the menu', alone, 'no more');
    });
  },

  /**
   * Memory must not grow with each opened screen: a waiter opens a thousand a day. Includes the code that the engine
   * has compiled.
   */
  async memory() {
    await withLogin(async ({ page }) => {
      const session = await page.context().newCDPSession(page);
      // Collects garbage before reading, so that only what is still referenced counts. Without it
      // the figure would depend on when the engine last cleaned up.
      const used = async () => {
        await page.waitForTimeout(1100);
        await session.send('HeapProfiler.collectGarbage');
        return (await session.send('Runtime.getHeapUsage')).usedSize / 1e6;
      };
      const visit = async (times: number) => {
        for (let at = 0; at < times; at++) {
          await open(page, 'Scf1100', {}, '120.003');
          await page.evaluate(() => history.back());
          // Waits until the list's text is gone. Otherwise the next `open` would find it at once,
          // and not wait for the new screen.
          await page.waitForFunction(() => !document.getElementById('root')!.textContent.includes('120.003'));
        }
        return used();
      };
      // The baseline is taken after ten openings, not before the first, which still loads the
      // screen's code. The next 90 make it 100, and what they add is growth.
      const ten = await visit(10);
      addFigure('Memory after 100 openings of a list', await visit(90), 'MB', 'after 10', ten, 'the same');
    });
  },

  async form() {
    await withLogin(async ({ page }) => {
      // The title of the last field, counted from 0: 'Alan 199' of 200. When it is there, the
      // fields before it are too.
      const last = (fields: number) => `Alan ${fields - 1}`;
      const show = async (fields: number, lines: number) => {
        await open(page, 'BenchForm', { fields, lines }, last(fields));
        // Counts from the moment BenchForm gave its last answer, and so leaves out its waiting
        // time and the loading of code. The time that `open` returns is ignored. The call into the
        // page is included, alike for both sizes.
        const time = await page.evaluate(() => performance.now() - (globalThis as any).benchAnswered);
        return time;
      };
      const once = (fields: number, lines: number) => async () => {
        const time = await show(fields, lines);
        await close(page);
        return time;
      };
      // Not counted: it loads the code of the form, which would otherwise burden the first turn.
      await once(10, 5)();
      const [big, small] = await measureInTurns(5, once(200, 100), once(10, 5));
      const what = 'Form of 200 fields and 5 x 100 lines, from the answer on';
      addFigure(what, big, 'ms', '10 fields, 5 x 5 lines', small, 'at most 300 ms');

      const press = (fields: number, lines: number) => async () => {
        await show(fields, lines);
        // `exact` is needed, as 'Alan 3' is also the beginning of 'Alan 30' and others. Field 3 is
        // one of the text fields.
        const field = page.getByRole('textbox', { name: 'Alan 3', exact: true });
        await field.click();
        await page.keyboard.type('ısınma', { delay: 20 });
        await inPage(page, bench => bench.takeKeys());
        await page.keyboard.type('Işıklı çağrı merkezi '.repeat(3), { delay: 50 });
        const keys = await inPage<number[]>(page, bench => bench.takeKeys());
        await close(page);
        return percentile(keys, 0.95);
      };
      const [many, few] = await measureInTurns(3, press(200, 100), press(10, 5));
      addFigure('Key press in this form, 95 of 100', many, 'ms', 'in the small one', few, 'at most 16 ms');
    });
  },

  async document() {
    await withLogin(async app => {
      const { page, server } = app;
      server.set({ productCount: 1000 });
      // The first products are special cases, for which the app asks questions.
      const all = productBarcodes(700).slice(140);
      const place = (at: number) => `[aria-label^="${at}. "]:not([aria-label$=": İşlemler"])`;
      /**
       * Scans a barcode and returns the milliseconds from the server's answer to the new line on the screen. Not from
       * the scan: the answer of the 501st line is 1 MB, which Playwright copies first.
       */
      const toLine = async (at: number) => {
        await page.getByTestId('barkod-input').fill(all[at - 1]!);
        return inPage<number>(
          page,
          async (bench, line) => {
            const began = performance.now();
            const field = document.querySelector('[data-testid="barkod-input"]')!;
            // The key is sent from within the page, so that pressing, answer and drawing are read
            // from one clock.
            const enter = { key: 'Enter', code: 'Enter', keyCode: 13, bubbles: true, cancelable: true };
            const whole = await bench.until(
              () => field.dispatchEvent(new KeyboardEvent('keydown', enter as KeyboardEventInit)),
              () => document.querySelector(line),
            );
            // Begin plus duration is the time of drawing, from which the answer's time is taken.
            // Begun at 1000, drawn after 250 and answered at 1200 gives 50 ms.
            return began + whole - bench.answered;
          },
          place(at),
        );
      };
      // Adds nine lines, each after the one before is on the screen, and returns the 5th of the
      // sorted times. `lines(6)` leaves the document with 14 lines, on which the numbers below
      // build.
      const lines = async (from: number) => {
        const times = [];
        for (let at = from; at < from + 9; at++) times.push(await toLine(at));
        return median(times);
      };
      // A shorter way than in the lists: 60 frames of 60 pixels down, 3600 in all, and back.
      const scrolled = async () => {
        const times = [];
        for (let at = 0; at < 3; at++)
          times.push(percentile(await inPage(page, bench => bench.scroll(120, 60)), 0.99));
        return median(times);
      };

      await openNewInvoice(app);
      await chooseAccount(app, '120.003', 'Dağserpen Turizm İşletmeleri A.Ş.');
      await enterBarcodes(app, all.slice(0, 5));
      await page.locator(place(5)).waitFor();
      const few = await lines(6);
      const fewScrolled = await scrolled();

      // Each call now takes 300 ms, but a code comes every 200 ms, so they pile up. 200 calls one
      // after another take 60 s, which is the baseline below.
      server.set({ fault: { kind: 'slow', ms: 300, times: 0, method: 'tsifm_barkod_islem' } });
      const began = performance.now();
      for (let at = 15; at <= 214; at++) {
        await page.getByTestId('barkod-input').fill(all[at - 1]!);
        await page.keyboard.press('Enter');
        await page.waitForTimeout(Math.max(0, began + (at - 14) * 200 - performance.now()));
      }
      await page.locator(place(214)).waitFor({ timeout: 120_000 });
      const whole = (performance.now() - began) / 1000;
      // All calls since the server began: 5 codes at first, 9 from `lines(6)` and these 200 make
      // 214. A lost or repeated one changes the count, and a swapped one no longer holds the code
      // of its place.
      const sent = server.calls('tsifm_barkod_islem').map(call => toJson(call.args));
      const inOrder = sent.length === 214 && sent.every((call, at) => call.includes(all[at]!));
      const what = `200 codes at five a second, ${inOrder ? 'each once and in order' : 'NOT once and in order'}`;
      addFigure(what, whole, 's', 'the server alone', 60, 'all of them');
      server.set({ clearSettings: true });

      await enterBarcodes(app, all.slice(214, 500));
      await page.locator(place(500)).waitFor({ timeout: 120_000 });
      const many = await lines(501);
      addFigure(
        'From the answer to the 501st line on screen',
        many,
        'ms',
        'to the 6th',
        few,
        'at most 50 ms',
      );
      const frames = 'Frame while scrolling 500 lines, 99 of 100';
      addFigure(frames, await scrolled(), 'ms', '14 lines', fewScrolled, 'the same');
    });
  },
};

/**
 * Unknown names are dropped. If no known one is left, every section runs.
 */
const wanted = process.argv.slice(2).filter(name => name in sections);
const dists: Record<string, string> = {};
const servers = [];
console.log('Building …');
/**
 * The path starts in the folder of the generated index.ts, build/bench/app, which is three levels
 * below the project's root.
 */
const own = "import '../../../scripts/bench/app';";
/**
 * Functions, so that a build is made only when the loop below calls it.
 */
const entries: Record<string, () => Promise<string>> = {
  empty: () => build('empty', "import '../../../scripts/bench/empty';"),
  app: () => build('app', own),
  more: () =>
    build(
      'more',
      `import { registerMore } from '../../../scripts/bench/app';
registerMore(() => import('./more').then(m => m.more));`,
      createScreens(400),
    ),
};
for (const [name, make] of Object.entries(entries)) {
  // Every section needs 'app', but only 'start' uses the other two, so their builds are saved when
  // it isn't wanted.
  if (name !== 'app' && wanted.length && !wanted.includes('start')) continue;
  dists[name] = await make();
  const server = await serveFolder(dists[name], 0, true);
  // The server was given port 0, for which the system picks a free one. It is known only now.
  addresses[name] = `http://127.0.0.1:${(server.address() as { port: number }).port}`;
  servers.push(server);
}
await fetchBrowsers();
browser = await chromium.launch({ executablePath: browsers()?.quick });
// One after another, as sections running at once would disturb each other's times.
for (const [name, measure] of Object.entries(sections))
  if (!wanted.length || wanted.includes(name)) await measure();
await browser.close();
// A server that still listens would keep the process from ending.
for (const server of servers) server.close();

/**
 * One decimal below 100, none from there on: 12.34 becomes 12.3, and 1234.6 becomes 1,235.
 */
const number = (value: number) => value.toLocaleString('en', { maximumFractionDigits: value < 100 ? 1 : 0 });
/**
 * `trim` is for figures without a unit, which would end in a space. The ratio is measured by
 * baseline: 42 beside 30 gives 1.40 x.
 */
const cells = figures.map(one => [
  one.name,
  `${number(one.value)} ${one.unit}`.trim(),
  `${one.comparedWith}: ${number(one.baseline)} ${one.unit}`.trim(),
  `${(one.value / one.baseline).toFixed(2)} x`,
  one.aim ?? '',
]);
const head = ['', 'measured', 'beside', 'ratio', 'hoped for'];
/**
 * Each column is as wide as its longest cell, title included.
 */
const widths = head.map((title, at) => Math.max(title.length, ...cells.map(row => row[at]!.length)));
console.log(
  `\n${[head, ...cells].map(row => row.map((cell, at) => cell.padEnd(widths[at]!)).join('  ')).join('\n')}`,
);
