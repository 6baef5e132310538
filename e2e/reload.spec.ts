/*
 * Checks what a reload brings back: the login, the open screens and the draft of a form. The tests
 * differ in how the page comes back (reload, discarded tab, newly opened address) and in what the
 * server still knows, which `server.set` changes before the page asks. What counts as success is
 * the visible screen together with the number of login calls, as a login that was merely repeated
 * would look the same on the screen. Screens are recognised by a text on them, so a change of the
 * demo data or wording affects these tests.
 */
import { barcode } from '../demo-server/inventedNames.ts';
import { type App, expect, test } from './app.ts';
import { openFromMenu, pretendTabWasDiscarded, waitForDraftAfter } from './commonSteps.ts';

/**
 * Both helpers return the promise of the expectation, so callers must await them; otherwise the
 * test runs on without having checked.
 */
const atLogin = (app: App) => expect(app.page.getByLabel('Üye Kodu')).toBeVisible();
const atMenu = (app: App) => expect(app.page.getByText('Favoriler')).toBeVisible();

async function openBrands(app: App) {
  await openFromMenu(app, 'Stok', 'Stok Tanımları', 'Markalar');
  // Waiting for a row makes sure that the list has loaded before a test reloads the page or
  // disturbs the server.
  await expect(app.page.getByText('OVAKES').first()).toBeVisible();
}

test('a reloaded page continues the login, opens the same screens and offers the draft', async ({ app }) => {
  const { page, server } = app;
  await app.login();
  await openBrands(app);
  await page.reload();
  await expect(page.getByText('OVAKES').first()).toBeVisible();

  await app.press('Ekle');
  // The reload may follow only after the draft was stored, hence the helper that waits for it
  // instead of a plain `fill`.
  await waitForDraftAfter(app, () => page.getByLabel('Marka', { exact: true }).fill('Yeni'));
  await page.reload();
  await expect(page.getByRole('dialog')).toContainText('Kaydedilmemiş veriler getirilsin mi?');
  await app.press('Tamam');
  await expect(page.getByLabel('Marka', { exact: true })).toHaveValue('Yeni');
  await app.press('Kaydet', 'Tamam');
  await expect(page.getByText('Yeni', { exact: true }).filter({ visible: true })).toBeVisible();
  await page.keyboard.press('Escape');
  await atMenu(app);
  // The form was saved and closed by now, so this reload must end in the menu without offering a
  // draft.
  await page.reload();
  await atMenu(app);
  expect(server.calls('login')).toHaveLength(1);
  expect(server.calls('logout')).toHaveLength(0);
});

test('a reload reopens a form, but not the lookup list that was open above it', async ({ app }) => {
  const { page } = app;
  await app.login();
  await openFromMenu(app, 'Belgeler', 'Faturalar');
  await page.getByRole('button', { name: /FT/ }).first().click();
  // The filter makes a heading that is covered by another screen count as absent, so the same
  // locator can be expected hidden below and visible again after the reload.
  const invoice = page.getByRole('heading', { name: 'Fatura - Toptan Satış' }).filter({ visible: true });
  await expect(invoice).toBeVisible();
  await page.getByRole('button', { name: 'Satış Elemanı: Ara' }).click();
  await expect(invoice).toBeHidden();
  await page.reload();
  await expect(invoice).toBeVisible();
});

test('a tab that the browser has discarded continues where it was', async ({ app }) => {
  const { page, server } = app;
  await app.login();
  await openBrands(app);
  // An init script runs in documents that are loaded later, so it must be added before `goto`.
  // Without it, opening the address would not count as a return to the tab, as the test of a
  // closed tab shows.
  await page.addInitScript(pretendTabWasDiscarded);
  await page.goto('/');
  await expect(page.getByText('OVAKES').first()).toBeVisible();
  expect(server.calls('login')).toHaveLength(1);
});

test('a page that is reloaded before a company is chosen goes on with that choice', async ({ app }) => {
  const { page, server } = app;
  await page.goto('/');
  await app.submitLogin();
  await expect(page.getByRole('button', { name: 'Bağlan' })).toBeVisible();
  // At this point the password was accepted but no company chosen. The single login call at the
  // end shows that the reload didn't send the password again.
  await page.reload();
  await app.press('Bağlan');
  await atMenu(app);
  expect(server.calls('login')).toHaveLength(1);
});

test('a reload doesn’t continue a login that has ended on the server, or whose tab was closed', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  // The page still remembers its login, but the server no longer knows it.
  server.set({ logins: 'lost' });
  await page.reload();
  await atLogin(app);

  // A closed tab that is opened again still has its session storage, but is not a reload.
  await app.login();
  await page.goto('/');
  await atLogin(app);
  // The refused login must not come back either when the page is now really reloaded.
  await page.reload();
  await atLogin(app);
});

test('a reload without an answer can be tried again, and the password is asked for only once the login has ended', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await openBrands(app);
  // The connection breaks during the first question to the server. That says nothing about the
  // login, so the page must offer another try instead of asking for the password.
  server.set({ fault: { method: 'sis_ping', kind: 'cut' } });
  await page.reload();
  await expect(page.getByText('Sunucuya erişilemiyor!')).toBeVisible();
  await app.press('Tekrar Dene');
  await expect(page.getByText('OVAKES').first()).toBeVisible();

  server.set({ logins: 'lost' });
  // The search makes the open list ask the server, and so the page learns that its login has
  // ended.
  await page.getByTestId('list-page-search').filter({ visible: true }).fill('OVA');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('dialog')).toContainText('Oturumunuz kapandı');
  // No login was tried without the password: that would lock the account.
  expect(server.calls('login')).toHaveLength(1);
  await page.getByRole('dialog').getByRole('textbox').fill('demo');
  await page.getByRole('dialog').getByRole('button', { name: 'Tamam' }).click();
  await expect(page.getByText('OVAKES').first()).toBeVisible();
  await page.reload();
  await expect(page.getByText('OVAKES').first()).toBeVisible();
  // One login from the start and one from the question. The last reload continues the second one.
  expect(server.calls('login')).toHaveLength(2);
});

test('scanned codes that wait for a login ask for the password once, and none of them becomes a password', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  // After the reload the login is a continued one, which has to ask for the password once it ends.
  await page.reload();
  await atMenu(app);
  await app.openScreen('Scf2350');
  await page.getByTestId('SY000002').click();
  await expect(page.getByTestId('barkod-input')).toBeFocused();
  server.set({ logins: 'lost' });

  const question = page.getByRole('dialog', { name: 'Oturumunuz kapandı' });
  const notice = page.getByText(/^Oturum kapandı\. Okutmaya devam edin/);
  await app.scan(barcode(11));
  await expect(notice).toBeVisible();
  await expect(question).toBeVisible();
  await question.getByRole('button', { name: 'Vazgeç' }).click();
  // Who doesn't want to log in now goes on scanning in peace.
  await app.scan(barcode(12));
  // Five seconds leave time for a question that would come back by itself, for instance with
  // another try to send.
  await page.waitForTimeout(5000);
  await expect(question).toBeHidden();
  await expect(notice).toBeVisible();

  // Opening a tab is an action of the user, unlike a scan, and may therefore bring the question
  // back.
  await page.getByRole('tab', { name: 'KALEMLER' }).click();
  const password = question.getByRole('textbox');
  // Keys are 120 ms apart, like those of a person. The scan below arrives while the field has the
  // focus and must be told apart from typing.
  await password.pressSequentially('de', { delay: 120 });
  await page.waitForTimeout(500);
  await app.scan('KRT-013');
  await expect(password).toHaveValue('de');
  await password.pressSequentially('mo\n', { delay: 120 });
  await expect(question).toBeHidden();
  const counted = () =>
    server.calls('scf_sayimfisi_kalemi_ekle').filter(({ code }) => String(code) === '200');
  // The three are the two barcodes and the code scanned during the password. Counting answers with
  // code 200 leaves out the attempts that failed while the login was lost.
  await expect.poll(() => counted().length, { timeout: 15_000 }).toBe(3);
  // The first login, and the one after the question.
  expect(server.calls('login')).toHaveLength(2);
});
