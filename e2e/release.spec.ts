/*
 * Drives the web build in a browser and checks what matters around a release: how a running page
 * moves on to a newer build, how it copes with a screen file that is missing or slow, what a
 * release build contains, and what the log keeps of an uncaught error. The page tests change
 * network answers with `page.route`, so a new version or a missing file needs no second build. The
 * test for test tools does export one, and compares the text of both. Routes and waiting promises
 * have to exist before the step that triggers them.
 */
import { globSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { env, output, testBuild } from '../scripts/tools.mjs';
import { expect, test } from './app.ts';
import { openFromMenu, pretendTabWasDiscarded, selectOption, waitForDraftAfter } from './commonSteps.ts';

/** The built file of the screen Prj2000, which is named after its source file: see src/projects/screens.ts. */
const SCREEN_FILE = /\/projectDistributionList-/;

test('a new version is offered once nothing unsaved is open, and by a screen whose file no longer exists', async ({
  app,
}) => {
  const { page, server } = app;
  // The clock is replaced before the login, so that the app's timers run on it and `runFor` can
  // advance them.
  await page.clock.install();
  await app.login();
  await openFromMenu(app, 'Stok', 'Stok Tanımları', 'Markalar');
  await app.press('Ekle');
  await page.getByLabel('Marka', { exact: true }).fill('Yeni');

  // The new version is the real start page with another name for its entry file. It is read before
  // the route for the same address exists.
  const now = await (await page.request.get('/')).text();
  await page.route('/', route => route.fulfill({ body: now.replace(/index-\w+\.js/, 'index-0a1b.js') }));
  await page.route(SCREEN_FILE, route => route.fulfill({ status: 404 }));
  // Waiting starts before the event is sent, as an answer that came earlier would be missed.
  const looked = page.waitForResponse('/');
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await looked;
  const renew = page.getByRole('button', { name: 'Yenile' });
  // The app checks every second whether it may offer the new version.
  await page.clock.runFor(2500);
  // The form still holds "Yeni" as unsaved input, so the offer must hold back even though two
  // checks have passed.
  await expect(renew).toBeHidden();
  await page.keyboard.press('Escape');
  await app.press('Tamam');
  await expect(renew).toBeVisible();

  await app.press('Ekle');
  await waitForDraftAfter(app, () => page.getByLabel('Marka', { exact: true }).fill('Yeni'));
  await app.openScreen('Prj2000');
  const failed = page.getByRole('main').filter({ hasText: 'Ekran açılamadı.' });
  // Another try would request the same file and get 404 again, so the screen must offer a reload
  // instead.
  await expect(failed.getByRole('button', { name: 'Tekrar Dene' })).toBeHidden();
  await page.getByTestId('info-panel').click();
  await page.getByRole('tab', { name: 'Log Kayıtları' }).click();
  await expect(page.getByText(/Prj2000 \d+\.\d+\.\d+: .*projectDistributionList-/)).toBeVisible();
  await app.press('KAPAT');
  await failed.getByRole('button', { name: 'Yenile' }).click();
  await expect(page.getByRole('dialog')).toContainText('Kaydedilmemiş belge ve formlar cihazda saklanır');
  // The reload has to get the real start page. Its entry file then matches the server's again,
  // which is why no new version is offered at the end.
  await page.unroute('/');
  // With the replaced clock the page can't tell that it was reloaded.
  await page.addInitScript(pretendTabWasDiscarded);
  const reloaded = page.waitForEvent('load');
  await app.press('Tamam');
  await reloaded;
  // The login continues, and the form's draft is offered.
  await expect(page.getByRole('dialog')).toContainText('Kaydedilmemiş veriler getirilsin mi?');
  await app.press('Tamam');
  await expect(page.getByLabel('Marka', { exact: true })).toHaveValue('Yeni');
  await expect(renew).toBeHidden();
  expect(server.calls('login')).toHaveLength(1);
});

test('an outdated app says so in the user’s language, and has a button that updates it', async ({ app }) => {
  const { page, server } = app;
  await page.route(`${server.url}/**`, async route => {
    const response = await route.fetch();
    // The `\b` restricts the change to the code 1: an answer with 12 would stay as it is.
    const body = (await response.text()).replace(/"versionCode": ?1\b/, '"versionCode":9999999');
    await route.fulfill({ response, body });
  });
  await page.goto('/');
  await selectOption(app, 'Dil', 'English');
  await expect(page.getByTestId('info-panel')).toHaveText('Welcome to NUV Mobile');
  await page.getByLabel('Member Code').fill(server.memberCode);
  await page.getByLabel('User Name').fill('demo');
  await page.getByLabel('Password', { exact: true }).fill('demo');
  await app.press('Log In');
  await expect(page.getByText('Please update the app!')).toBeVisible();
  const loaded = page.waitForEvent('load');
  await app.press('Reload');
  await loaded;
});

test('a screen whose code loads slowly says so, and can be closed and opened again meanwhile', async ({
  app,
}) => {
  const { page } = app;
  await app.login();
  let arrive = () => {};
  // A promise runs its function at once, so `arrive` is already the resolving one when the route
  // is set up. Calling it lets the held requests go on.
  const line = new Promise<void>(resolve => {
    arrive = resolve;
  });
  await page.route(SCREEN_FILE, route => line.then(() => route.continue()));
  const waits = page.getByText('Yükleniyor ...');
  await app.openScreen('Prj2000');
  await expect(waits).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.getByText('Favoriler')).toBeVisible();
  await app.openScreen('Prj2000');
  await expect(waits).toBeVisible();
  arrive();
  await expect(page.getByRole('heading', { name: 'Proje' })).toBeVisible();
  await expect(waits).toBeHidden();
});

test('a release contains no test tools', async () => {
  // Expo writes the values of EXPO_PUBLIC_ variables into the code while exporting, so another
  // setting needs an export of its own, in a folder beside the test build.
  const release = `${testBuild}-release`;
  const args = ['export', '--platform', 'web', '--output-dir', release];
  await output('expo', args, { env: { ...env, EXPO_PUBLIC_TEST_TOOLS: '' } });
  /** Returns the test tools that a build contains. Its files have Turkish letters as escapes. */
  const toolsIn = (folder: string) => {
    const code = globSync('_expo/static/js/web/*.js', { cwd: folder })
      .map(file => readFileSync(join(folder, file), 'utf8'))
      .join('')
      .replace(/\\u([\da-f]{4})|\\x([\da-f]{2})/gi, (_, long, short) =>
        String.fromCharCode(parseInt(long ?? short, 16)),
      );
    return ['Deneme Ödeme Cihazı', 'Tarayıcı Yazıcısı', 'openKit', 'kitDraws'].filter(tool =>
      code.includes(tool),
    );
  };
  // Proves that the search works at all. If a name changed, the check of the release would pass
  // without looking for anything real.
  expect(toolsIn(testBuild)).toHaveLength(4);
  expect(toolsIn(release)).toEqual([]);
});

test('an uncaught error is logged with version, screen and stack, but without user input, also after a reload', async ({
  app,
}) => {
  const { page } = app;
  await app.login();
  await app.openScreen('Scf2190');
  await page.evaluate(() => {
    // The functions have names because the log is searched for them in the stack.
    setTimeout(function inThePage() {
      throw new TypeError("Cannot use 'in' operator to search for 'a' in gizli");
    });
    setTimeout(async function inAPromise() {
      // The message imitates a stack line. Whoever cuts the message off at the first "at" would
      // let this part of it into the log.
      throw new RangeError('Invalid date: gizli\n    at gizli');
    });
  });
  await expect.poll(() => app.pageErrors.length).toBe(2);
  // Both errors were intended. Setting the length empties the same array, so other holders of it
  // see it empty, too.
  app.pageErrors.length = 0;

  const readLog = async () => {
    await page.getByTestId('info-panel').click();
    await page.getByRole('tab', { name: 'Log Kayıtları' }).click();
    const log = page.getByRole('dialog');
    await expect(log).toContainText(/Scf2190 \d+\.\d+\.\d+: TypeError\s+at inThePage \(.*:\d+:\d+\)/);
    await expect(log).toContainText(/Scf2190 \d+\.\d+\.\d+: RangeError\s+at inAPromise \(.*:\d+:\d+\)/);
    await expect(log).not.toContainText('gizli');
    await page.getByRole('button', { name: 'Kapat' }).click();
  };
  await readLog();
  await page.reload();
  await readLog();
});
