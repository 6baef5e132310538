/*
 * Drives the app in a browser through login, logout, lost sessions, lost connections and drafts,
 * against a test server whose behaviour the tests control. A test arranges a fault or holds a call
 * with `server.set` and `server.hold`, acts on the page through its Turkish labels, and then
 * checks what the page shows or which calls the server has recorded. The order matters: a fault
 * has to be in place before the action that should meet it, and a held call goes on when the
 * function returned by `hold` is called. Where a test moves the page's clock, the clock is
 * installed before the first page is loaded.
 */
import type { Locator } from '@playwright/test';
import { polyfills } from '@/platform/polyfills.ts';
import { type App, expect, test } from './app.ts';
import { waitForDraftAfter } from './commonSteps.ts';

/**
 * The same bar shows notices and, when clicked, opens the dialog from which `choose` picks a
 * setting.
 */
const infoBar = ({ page }: App): Locator => page.getByTestId('info-panel');
/**
 * The favourites button stands for the whole menu: once it is visible, the login has led there.
 */
const atMenu = ({ page }: App) =>
  expect(page.getByRole('button', { name: 'Favoriler', exact: true })).toBeVisible();
const atLogin = ({ page }: App) => expect(page.getByLabel('Üye Kodu')).toBeVisible();

/**
 * Opens the dialog from the info bar and clicks the entry inside it. The search is limited to the
 * dialog, so that equal text on the page beneath isn't hit.
 */
async function choose(app: App, setting: string) {
  await infoBar(app).click();
  await app.page.getByRole('dialog').getByText(setting, { exact: true }).click();
}

test('a failed login says why and keeps what was typed', async ({ app }) => {
  const { page, server } = app;
  await page.goto('/');
  await app.submitLogin('demo', 'wrong');
  const reason = page.getByRole('form').getByRole('alert');
  await expect(reason).toHaveText('Geçersiz kullanıcı ismi ya da şifre!');

  const login = page.getByRole('button', { name: 'Giriş Yap' });
  // The second attempt uses the same wrong password but meets a fault. The form has to report an
  // unreachable server now, not wrong credentials again.
  server.set({ fault: { kind: 'html', method: 'login' } });
  await login.click();
  await expect(reason).toHaveText('Sunucuya erişilemiyor!');

  // Port 1 of the own machine is not expected to answer, so this attempt fails before any server
  // is reached and has a message of its own.
  await page.getByLabel('Üye Kodu').fill('127.0.0.1:1');
  await login.click();
  await expect(reason).toHaveText('Yanlış Sunucu Adı veya Zaman Aşımı');
  // Three failures in a row must not empty the fields: the values are still those of the first
  // attempt.
  await expect(page.getByLabel('Kullanıcı Adı')).toHaveValue('demo');
  await expect(page.getByLabel('Parola', { exact: true })).toHaveValue('wrong');
});

test('the oldest supported browsers can log in with the polyfills of the app', async ({ app }) => {
  // An init script runs before the page's own scripts, so the app already starts without these
  // members and has to add them itself.
  await app.page.addInitScript(
    lacking => {
      // The list doesn't say where a member lives, so it is deleted from the global object, the
      // constructor and the prototype. For a name `Array` with a member `at` that would be
      // `globalThis.at`, `Array.at` and `Array.prototype.at`. A name must be a global with a
      // `prototype`, because deleting from undefined throws.
      const everything = globalThis as any;
      for (const [name, members] of lacking)
        for (const owner of [everything, everything[name], everything[name].prototype])
          for (const member of members) delete owner[member];
    },
    polyfills.map(({ name, members }) => [name, Object.keys(members)] as const),
  );
  await app.login();
});

test('a cancelled login leaves no session on the server', async ({ app }) => {
  const { page, server } = app;
  await page.goto('/');
  // Cancels once while the login itself is pending and once during a later call, when the server
  // may already have a session. `clearSettings` starts each round afresh: the check below expects
  // one logout per round, not a growing list.
  for (const method of ['login', 'sis_sunucu_id_getir']) {
    server.set({ clearSettings: true });
    const release = server.hold(method, 1);
    await app.submitLogin();
    // An empty list of faults is the sign that the held call has reached the server. Cancelling
    // earlier could test a request that was never sent.
    await expect.poll(server.faults, 'the server is at it').toEqual([]);
    await page.getByRole('button', { name: 'Vazgeç' }).click();
    // Released only after the cancelling, so the answer arrives for a login that the user has
    // already given up. The session that it brings has to be ended by the app.
    release();
    // A call without a code counts as successful. The result `[200]` therefore means exactly one
    // logout, and that it worked.
    await expect.poll(() => server.calls('*logout*').map(call => Number(call.code ?? 200))).toEqual([200]);
    await expect(page.getByRole('button', { name: 'Giriş Yap' })).toBeVisible();
  }
  // The form still works after both cancelled attempts, with the fields as they were filled.
  await page.getByRole('button', { name: 'Giriş Yap' }).click();
  await expect(page.getByRole('button', { name: 'Bağlan' })).toBeVisible();
});

test('if the server doesn’t answer, each step can be tried again after some seconds', async ({ app }) => {
  const { page, server } = app;
  // The fake clock must be installed before the page loads, or the app's timers would run on the
  // real one and `fastForward` wouldn't reach them.
  await page.clock.install();
  await page.goto('/');
  // Runs `act` while the server is silent for `method`, lets the app's patience run out and
  // presses the button that it then offers. The action is expected to succeed after the retry, so
  // the silence must be over by then.
  const meets = async (method: string, act: () => Promise<unknown>, way = 'Tekrar Dene') => {
    server.set({ clearSettings: true, fault: { kind: 'silent', method } });
    await act();
    // The request has to be on its way before the clock jumps; otherwise the timer that should
    // expire might not have been started.
    await expect.poll(() => server.calls(method).length).toBe(1);
    await page.clock.fastForward(6000);
    await app.press(way);
  };
  await meets('login', () => app.submitLogin());
  await app.press('Bağlan');
  await atMenu(app);
  await meets('scf_marka_listele', () => app.openScreen('Scf2190'));
  await expect(page.getByTestId('list-page')).toBeVisible();
  await meets('sis_dinamik_ekran_getir', () => app.openScreen('Scf2191', { mod: 'New' }));
  const name = page.getByLabel('Marka', { exact: true });
  await page.getByRole('textbox', { name: 'Kod', exact: true }).fill('YENI');
  await name.fill('Yeni');
  // Saving has another way out than the reading calls: the user stops waiting and the form stays
  // as filled in, because the record may have been stored.
  await meets('scf_marka_ekle', () => app.press('Kaydet', 'Tamam'), 'Beklemeyi Bırak');
  await expect(name).toHaveValue('Yeni');
  // The first request may still arrive for a while. The app waits for that before it searches the record.
  await page.clock.fastForward(90_000);
  await app.press('Kaydet', 'Tamam');
  // The locator must match a single element, so a brand that appears twice in the list would fail
  // here too.
  await expect(page.getByTestId('list-page').getByText('YENI', { exact: true })).toBeVisible();
});

test('a user with two-factor login is asked again after a wrong code', async ({ app }) => {
  const { page } = app;
  await page.goto('/');
  await app.submitLogin('muhasebe');
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('textbox').fill('999');
  await dialog.getByRole('button', { name: 'Giriş Yap' }).click();
  await expect(dialog.getByText('2 adımlı güvenlik kodu hatalı!')).toBeVisible();
  // Counted on the whole page: the message may stand in the dialog but not a second time
  // elsewhere, such as in the info bar.
  await expect(page.getByText('2 adımlı güvenlik kodu hatalı!')).toHaveCount(1);
  // This time the code is entered with the buttons of the dialog. For it to be accepted as 123456,
  // the rejected 999 must be gone from the field.
  for (const digit of '123456') await dialog.getByRole('button', { name: digit, exact: true }).click();
  await dialog.getByRole('button', { name: 'Giriş Yap' }).click();
  await expect(page.getByRole('button', { name: 'Bağlan' })).toBeVisible();
});

test('if another company’s rights can’t be loaded, the present company stays open', async ({ app }) => {
  const { page, server } = app;
  await app.login();
  await choose(app, 'Firma-Dönem Değiştir');
  await page.getByRole('combobox', { name: 'Firma' }).click();
  await page.getByText('Yelduran Deneme Ltd. Şti.').click();
  // Set after the first login, which opens a company too and would otherwise run into the fault.
  server.set({ fault: { kind: 'html', method: 'sis_firma_yetki_listesi_getir' } });
  await page.getByRole('button', { name: 'Bağlan' }).click();
  // Hidden alerts can be in the page as well, so the check is limited to the visible one.
  await expect(page.getByRole('alert').filter({ visible: true })).toHaveText('Sunucuya erişilemiyor!');
  await page.keyboard.press('Escape');
  await expect(page.getByText('Yelduran Grup Ticaret ve Turizm A.Ş.')).toBeVisible();

  // The same choice again, now without the fault: the failed attempt must not block a later one.
  await choose(app, 'Firma-Dönem Değiştir');
  await page.getByRole('combobox', { name: 'Firma' }).click();
  await page.getByText('Yelduran Deneme Ltd. Şti.').click();
  await page.getByRole('button', { name: 'Bağlan' }).click();
  await atMenu(app);
  await expect(page.getByText('Yelduran Deneme Ltd. Şti.')).toBeVisible();
});

test('loading the translations again doesn’t open a company that nobody has chosen', async ({ app }) => {
  const { page, server } = app;
  await page.goto('/');
  // The translations stay unanswered in the middle of the login, so the user has to press the
  // retry button before he has seen the choice of companies.
  server.set({ fault: { kind: 'silent', method: 'sis_ceviri_getir' } });
  await app.submitLogin();
  await page.getByRole('button', { name: 'Tekrar Dene' }).click();
  await expect(page.getByRole('combobox', { name: 'Firma' })).toBeVisible();
  // Opening a company loads its rights, so an empty list shows that none was opened. The check
  // comes after the choice of companies is visible, when the repeated loading has got past the
  // critical point.
  expect(server.calls('sis_firma_yetki_listesi_getir')).toEqual([]);
});

test('a user whose login was taken over is led back to the login form, which says why', async ({ app }) => {
  await app.login();
  // Wait for the menu's last background call: it would notice the lost login first.
  await expect.poll(() => app.server.calls('sis_tumtakvim_girdi_listele').length).toBe(1);
  app.server.set({ logins: 'taken' });
  await choose(app, 'Firma-Dönem Değiştir');
  await atLogin(app);
  await expect(infoBar(app)).toHaveText('Aynı kullanıcı adıyla başka bir kişi sisteme giriş yaptı.');
  // Unlike after a failed login, the password is gone: whoever sits here has to enter it again.
  await expect(app.page.getByLabel('Parola', { exact: true })).toHaveValue('');
});

test('a save that fails because the login was taken over is done once the user has taken it back', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await page.getByTestId('homepage-search').click();
  await page.getByRole('searchbox').fill('marka');
  await page.getByRole('button', { name: 'Markalar', exact: true }).click();
  await page.getByRole('button', { name: 'Ekle' }).click();
  await page.getByRole('textbox', { name: 'Kod', exact: true }).fill('YENI');
  await page.getByLabel('Marka', { exact: true }).fill('Yeni');
  server.set({ logins: 'taken' });
  // The third button takes the login back. Nothing presses "Kaydet" again after it, so the app
  // itself has to repeat the save that was refused.
  await app.press('Kaydet', 'Tamam', 'Oturumu Geri Al');
  await expect(page.getByTestId('list-page').getByRole('button').filter({ hasText: 'YENI' })).toBeVisible();
  // The refused attempt is among the recorded calls too. Counting the calls with code 200 shows
  // that the record was stored exactly once.
  expect(server.calls('scf_marka_ekle').filter(call => Number(call.code) === 200)).toHaveLength(1);
});

test('a message that interrupts typing leaves focus, text and selection as they were', async ({ app }) => {
  const { page, server } = app;
  await page.clock.install();
  await app.login();
  await app.openScreen('Scf2191', { mod: 'New' });
  const name = page.getByLabel('Marka', { exact: true });
  // Typed key by key, which leaves the caret behind the last letter, as with a real user.
  await name.pressSequentially('Ova');
  server.set({ logins: 'taken' });
  // The user does nothing here. A minute on the page's clock is enough for the app to notice by
  // itself that the login is lost, and to interrupt with its message.
  await page.clock.fastForward(60_000);
  await app.press('Oturumu Geri Al');
  await expect(name).toBeFocused();
  // Goes to whatever has the focus, without touching the field first. "Ova" becomes "Ovakesen"
  // only if both the focus and the caret at the end were restored.
  await page.keyboard.type('kesen');
  await expect(name).toHaveValue('Ovakesen');

  // Selected text is still selected afterwards.
  await name.selectText();
  // The button above has taken the login back, so it must be lost once more for a second
  // interruption.
  server.set({ logins: 'taken' });
  await page.clock.fastForward(60_000);
  await app.press('Oturumu Geri Al');
  await expect(name).toBeFocused();
  await page.keyboard.type('Gök');
  // The typed text replaces the selection. If the selection had been lost, the old text would
  // still be part of the value.
  await expect(name).toHaveValue('Gök');
});

test('favourites belong to the user, however he types his name', async ({ app }) => {
  const { page } = app;
  await app.login();
  await page.getByTestId('homepage-search').click();
  await page.getByRole('searchbox').fill('MARKA');
  await page.getByRole('button', { name: 'Markalar: Favori' }).click();
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: 'Favoriler', exact: true }).click();
  await expect(page.getByRole('button', { name: 'Markalar', exact: true })).toBeVisible();

  await choose(app, 'Çıkış');
  await atLogin(app);
  // The other user comes first and must see no favourite. Then the first user returns with his
  // name in capitals and must find the one that he marked.
  for (const [user, password, count] of [
    ['satis', 'satis', 0],
    ['DEMO', 'demo', 1],
  ] as const) {
    await app.submitLogin(user, password);
    await page.getByRole('button', { name: 'Bağlan' }).click();
    await page.getByRole('button', { name: 'Favoriler', exact: true }).click();
    await expect(page.getByRole('button', { name: 'Markalar', exact: true })).toHaveCount(count);
    await choose(app, 'Çıkış');
    await atLogin(app);
  }
});

test('with a remembered company and fiscal period the login leads directly to the menu', async ({ app }) => {
  const { page } = app;
  // A request for the root of the server is how the app looks whether the server is there.
  const found = () => page.waitForRequest(request => request.url() === `${app.server.url}/`);
  await page.goto('/');
  await page.getByText('Beni Hatırla').click();
  // The app looks for the server as soon as the member code is entered.
  await page.getByLabel('Üye Kodu').fill(app.server.memberCode);
  // The wait is started together with the key press. Started afterwards, it could miss a quick
  // request and run into its timeout.
  await Promise.all([found(), page.keyboard.press('Enter')]);
  await app.submitLogin();
  await page.getByText('Firma - Dönem Hatırla').click();
  await page.getByRole('button', { name: 'Bağlan' }).click();
  await atMenu(app);
  // With the member code remembered, loading the page is enough to make the app look for the
  // server.
  await Promise.all([found(), page.goto('/')]);
  await expect(page.getByLabel('Kullanıcı Adı')).toHaveValue('demo');
  await page.getByLabel('Parola', { exact: true }).fill('demo');
  await page.getByRole('button', { name: 'Giriş Yap' }).click();
  // Reached without pressing "Bağlan": company and period come from the remembered choice.
  await atMenu(app);
});

test('leaving an unsaved form through the settings or by closing the tab asks first', async ({ app }) => {
  const { page } = app;
  /** Returns the two marks by which a page makes new and old browsers ask before they close the tab. */
  const closing = () =>
    page.evaluate(() => {
      // `BeforeUnloadEvent` can't be constructed with `new`, so it is created the old way. It has
      // to be cancelable, or `preventDefault` would leave no mark. A dispatched event doesn't
      // close the tab.
      const event = document.createEvent('BeforeUnloadEvent');
      event.initEvent('beforeunload', false, true);
      window.dispatchEvent(event);
      return [event.defaultPrevented, event.returnValue];
    });
  await app.login();
  expect(await closing()).toEqual([false, '']);
  await page.getByTestId('homepage-search').click();
  await page.getByRole('searchbox').fill('marka');
  await page.getByRole('button', { name: 'Markalar', exact: true }).click();
  await page.getByRole('button', { name: 'Ekle' }).click();
  await page.getByLabel('Marka', { exact: true }).fill('Yeni');
  await choose(app, 'Ana Menüye Dön');
  await page.getByRole('dialog').getByRole('button', { name: 'Vazgeç' }).click();
  await expect(page.getByLabel('Marka', { exact: true })).toHaveValue('Yeni');
  // `returnValue` of this event is text, so a page that assigns true leaves 'true' there. Before
  // the form was changed the pair was false and the empty text.
  expect(await closing()).toEqual([true, 'true']);

  // A record that is being saved must not be called unsaved: the user would enter it again.
  await page.getByRole('textbox', { name: 'Kod', exact: true }).fill('YENI');
  // Keeps the save unanswered, so that the user chooses to log out in the middle of it.
  const release = app.server.hold('scf_marka_ekle');
  await app.press('Kaydet', 'Tamam');
  await choose(app, 'Çıkış');
  await expect(page.getByRole('dialog')).toContainText('Kayıt sürüyor ve tamamlanabilir.');
  await page.getByRole('dialog').getByRole('button', { name: 'Vazgeç' }).click();
  release();
  await expect(page.getByTestId('list-page').getByText('YENI', { exact: true })).toBeVisible();

  await app.press('Ekle');
  await page.getByLabel('Marka', { exact: true }).fill('Yeni');
  await choose(app, 'Ana Menüye Dön');
  await page.getByRole('dialog').getByRole('button', { name: 'Tamam' }).click();
  await atMenu(app);
});

test('a draft is deleted when the user gives it up at logout, and kept when his login was taken over', async ({
  app,
}) => {
  const { page, server } = app;
  // The drafts are found by the beginning of their names in the local storage.
  const kept = () => page.evaluate(() => Object.keys(localStorage).filter(name => name.startsWith('kept')));
  const startBrand = async () => {
    await app.openScreen('Scf2191', { mod: 'New' });
    return page.getByLabel('Marka', { exact: true });
  };
  await app.login();
  const name = await startBrand();
  // The draft has to be stored before the logout, or the empty list below would prove nothing.
  await waitForDraftAfter(app, () => name.fill('Yeni'));
  await choose(app, 'Çıkış');
  await page.getByRole('dialog').getByRole('button', { name: 'Tamam' }).click();
  await atLogin(app);
  await expect.poll(kept).toEqual([]);

  await app.login();
  await waitForDraftAfter(app, async () => (await startBrand()).fill('Yeni'));
  server.set({ logins: 'taken' });
  await page.getByTestId('Kaydet').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Tamam' }).click();
  // Of the ways out of the lost login this is the logout, not taking it back. The user hasn't
  // given up his input here, so the draft must survive.
  await page.getByRole('dialog').getByRole('button', { name: 'Çıkış' }).click();
  await atLogin(app);
  // The name is written with a capital this time, and the draft still has to be found.
  await app.submitLogin('Demo', 'demo');
  await page.getByRole('button', { name: 'Bağlan' }).click();
  await atMenu(app);
  await startBrand();
  await expect(page.getByRole('dialog')).toContainText('Kaydedilmemiş veriler getirilsin mi?');
});

test('a logout without a network ends the session in the tab at once, and on the server later', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  const stored = () => page.evaluate(() => Object.values(sessionStorage).join());
  const session = (await page.evaluate(() => sessionStorage.session)).split(' ').at(-1);
  // Makes the final check meaningful: without a stored session, an empty storage after the logout
  // would say nothing.
  expect(session).toBeTruthy();
  await page.context().setOffline(true);
  await choose(app, 'Çıkış');
  await atLogin(app);
  expect(await stored()).toBe('');
  await page.context().setOffline(false);
  // The logout could not be sent while offline, so it follows once the network is back. The longer
  // timeout leaves the app time for that.
  await expect.poll(() => server.calls('logout').length, { timeout: 10_000 }).toBe(1);
});

test('the notice that there is no network is shown until there is one', async ({ app }) => {
  const { page } = app;
  await app.login();
  await app.openScreen('Scf2190');
  await expect(page.getByTestId('list-page')).toBeVisible();
  await page.context().setOffline(true);
  // The search needs the server, which makes the app notice that the network is missing.
  await page.getByTestId('list-page-search').fill('A');
  await page.keyboard.press('Enter');
  const bar = page.getByTestId('info-panel').getByText('İnternet bağlantısı yok.');
  await expect(bar).toBeVisible();
  await page.context().setOffline(false);
  await expect(bar).toBeHidden();
});

test('a double tap on the login button logs in once', async ({ app }) => {
  const { page, server } = app;
  await page.goto('/');
  // The login stays unanswered during both taps, so the second one falls into a login that is
  // still running.
  const release = server.hold('login');
  await page.getByLabel('Üye Kodu').fill(server.memberCode);
  await page.getByLabel('Kullanıcı Adı').fill('demo');
  await page.getByLabel('Parola', { exact: true }).fill('demo');
  const button = page.getByRole('button', { name: 'Giriş Yap' });
  // Waits until the button takes touches.
  await button.click({ trial: true });
  const { x, y, width } = (await button.boundingBox())!;
  // Raw touches, because `click` would first wait until the button can be used again and so hide
  // the problem. They land at four fifths of the button's width, 20 pixels below its upper edge.
  for (let tap = 0; tap < 2; tap++) await page.touchscreen.tap(x + width * 0.8, y + 20);
  release();
  await expect(page.getByRole('button', { name: 'Bağlan' })).toBeVisible();
  expect(server.calls('login')).toHaveLength(1);
});

test('an opened section of the menu scrolls its entries into view, also after a double tap', async ({
  app,
}) => {
  const { page } = app;
  await app.login();
  const section = page.getByRole('button', { name: 'Restoran', exact: true });
  await section.click({ trial: true });
  const { x, y } = (await section.boundingBox())!;
  // The second touch must not close the section that the first has opened.
  for (let tap = 0; tap < 2; tap++) await page.touchscreen.tap(x + 60, y + 20);
  await expect(page.getByRole('button', { name: 'Masalar', exact: true })).toBeInViewport();
  await expect(page.getByRole('button', { name: 'Ödenmez Kartları', exact: true })).toBeInViewport();
  await expect(section).toBeInViewport();
});
