/*
 * Tests how the app passes from the fiscal period of 2026 to that of 2027: when it offers the
 * change, how often it asks, and how slips and drafts are dated. A test sets the time and resets
 * the server's data before the login, then makes the new period available with `openFiscalYear`.
 * On the page, [2] marks the period that starts on 2026-01-01 and [3] that of 2027-01-01. The date
 * of a new cash slip also tells which one is in use. For the hotel desk, the hotel's own date
 * decides instead of the clock.
 */
import { type App, expect, test } from './app.ts';
import { waitForDraftAfter } from './commonSteps.ts';

/**
 * Asks whether to change to the period of 2027 because that of 2026 is over. The tests look for
 * this text both to answer it and to show that it doesn't appear.
 */
const QUESTION = '2026 dönemi bitti. 2027 dönemine geçilsin mi?';

/**
 * Logs in at this time, when only the fiscal period of 2026 exists, and ticks "Firma - Dönem Hatırla" (remember company
 * and period).
 */
async function loginIn2026(app: App, moment: string) {
  await app.setTime(moment);
  // Brings the data back to the start, so that a period of 2027 opened by an earlier test is gone.
  app.server.set({ resetData: true });
  await app.page.goto('/');
  await app.submitLogin();
  await app.page.getByText('Firma - Dönem Hatırla').click();
  await app.press('Bağlan');
  await expect(app.page.getByText('Favoriler')).toBeVisible();
}

/**
 * Closes the tab and logs in anew. The remembered company and period lead straight to the menu, so
 * "Bağlan" isn't pressed. If the question about the new period appears, the caller has to answer
 * it.
 */
async function loginAgain(app: App) {
  await app.closeTab();
  await app.page.goto('/');
  await app.submitLogin();
  await expect(app.page.getByText('Favoriler')).toBeVisible();
}

/** Opens a new cash slip and closes it again. Returns the date that it had, such as '04.01.2027'. */
async function readDayOfNewCashSlip(app: App) {
  await app.openScreen('Scf3101', { mod: 'New', parameters: { fisTuru: 'TAH' } });
  const day = await app.page.getByRole('combobox', { name: 'Tarih' }).first().innerText();
  await app.press('Geri');
  // Takes the first ten digits and dots in a row, whatever else the field shows. Without such a
  // date the result is undefined, and the comparison in the test fails.
  return day.match(/[\d.]{10}/)?.[0];
}

test('a user who has remembered last year’s fiscal period is asked once in January, and then works in the new one', async ({
  app,
}) => {
  const { page, server } = app;
  await loginIn2026(app, '2026-12-30 17:00');
  // The new period appears on the server only after the login in December, so what the app has
  // remembered is still the old one.
  server.set({ openFiscalYear: 2027 });
  await app.setTime('2027-01-04 08:10');
  await loginAgain(app);
  await expect(page.getByText(QUESTION)).toBeVisible();
  await app.press('Evet');
  await expect(page.getByText(/^\[3\] 2027-01-01/)).toBeVisible();
  expect(await readDayOfNewCashSlip(app)).toBe('04.01.2027');
  // The second login shows that the accepted period has been remembered in place of the old one.
  await loginAgain(app);
  await expect(page.getByText(/^\[3\] 2027-01-01/)).toBeVisible();
  await expect(page.getByText(QUESTION)).toBeHidden();
});

test('a user who stays in last year’s fiscal period is asked only once', async ({ app }) => {
  const { page, server } = app;
  await loginIn2026(app, '2026-12-30 17:00');
  server.set({ openFiscalYear: 2027 });
  await app.setTime('2027-01-04 08:10');
  await loginAgain(app);
  await app.press('Hayır');
  // In January, a slip in the old period is dated on that period's last day, since today lies
  // outside it.
  expect(await readDayOfNewCashSlip(app)).toBe('31.12.2026');
  // The answer has to hold on the next day and also a month later.
  for (const day of ['2027-01-05 08:00', '2027-02-10 08:00']) {
    await app.setTime(day);
    await loginAgain(app);
    await page.getByText('Kasa', { exact: true }).click();
    expect(await readDayOfNewCashSlip(app)).toBe('31.12.2026');
    // Checked after a slip has been opened and closed, so the app had an occasion to ask both at
    // the login and at the slip.
    await expect(page.getByText(QUESTION)).toBeHidden();
  }
});

test('an app left open over New Year offers the new fiscal period in the menu, not on an open screen', async ({
  app,
}) => {
  const { page, server } = app;
  await app.setTime('2026-12-31 23:50');
  server.set({ resetData: true });
  await app.login();
  await app.openScreen('Scf3100');
  await expect(page.getByTestId('list-page')).toBeVisible();
  await app.setTime('2027-01-01 00:20');
  // The new fiscal period doesn't exist yet.
  await app.press('Geri');
  // Back in the menu, the app asks for the periods again. Waiting for that makes sure that it has
  // received the list without 2027 before the new period is opened.
  await expect.poll(() => server.calls('*firma*donem*').length).toBeGreaterThan(1);
  await app.openScreen('Scf3100');
  server.set({ openFiscalYear: 2027 });
  await app.setTime('2027-01-03 08:00');
  // The list must stay usable although the new period now exists. The question waits until the
  // user returns to the menu.
  await expect(page.getByTestId('list-page')).toBeVisible();
  await expect(page.getByText(QUESTION)).toBeHidden();
  await app.press('Geri');
  await expect(page.getByText(QUESTION)).toBeVisible();
  await app.press('Evet');
  await expect(page.getByText(/^\[3\] 2027-01-01/)).toBeVisible();
  expect(await readDayOfNewCashSlip(app)).toBe('03.01.2027');
});

test('next year’s fiscal period isn’t proposed before New Year', async ({ app }) => {
  const { page, server } = app;
  await app.setTime('2026-12-29 10:00');
  // The new period exists already, so only the date can keep the app from proposing it.
  server.set({ resetData: true, openFiscalYear: 2027 });
  await app.login();
  await expect(page.getByText(/^\[2\] 2026-01-01/)).toBeVisible();
  expect(await readDayOfNewCashSlip(app)).toBe('29.12.2026');
});

test('the draft of a slip from December is offered in January’s fiscal period, and dated today', async ({
  app,
}) => {
  const { page, server } = app;
  await loginIn2026(app, '2026-12-30 17:00');
  await app.openScreen('Scf3101', { mod: 'New', parameters: { fisTuru: 'TAH' } });
  // The draft must be stored before the tab is closed by `loginAgain`.
  await waitForDraftAfter(app, () => page.getByRole('textbox', { name: 'Tutar', exact: true }).fill('250'));
  server.set({ openFiscalYear: 2027 });
  await app.setTime('2027-01-04 08:10');
  await loginAgain(app);
  // The period is changed first, so the draft from the old one has to be found from within the new
  // one.
  await app.press('Evet');
  await expect(page.getByText(/^\[3\] 2027-01-01/)).toBeVisible();
  await app.openScreen('Scf3101', { mod: 'New', parameters: { fisTuru: 'TAH' } });
  await expect(page.getByRole('dialog')).toContainText('250,00');
  // The offer names the time at which the draft was written, so the user can tell how old it is.
  await expect(page.getByRole('dialog')).toContainText('30.12.2026 17:00');
  await app.press('Tamam');
  await expect(page.getByRole('textbox', { name: 'Tutar', exact: true })).toHaveValue(/250/);
  // The amount is restored but not the date: 30.12.2026 would lie outside the new period.
  await expect(page.getByRole('combobox', { name: 'Tarih' }).first()).toContainText('04.01.2027');
});

test('a slip sent on 31 December without an answer is searched in last year’s fiscal period', async ({
  app,
}) => {
  const { page, server } = app;
  await loginIn2026(app, '2026-12-31 17:55');
  await app.openScreen('Scf3101', { mod: 'New', parameters: { fisTuru: 'TAH' } });
  await page.getByRole('textbox', { name: 'Cari Kart' }).fill('120.046');
  await page.keyboard.press('Enter');
  await expect(page.getByText('Işıl Taşılgaz')).toBeVisible();
  await page.getByRole('textbox', { name: 'Tutar', exact: true }).fill('250');
  // The slip is stored, but the app gets no answer to the save.
  server.set({ fault: { method: 'scf_kasaislemleri_ekle', kind: 'cut' } });
  // A further call also stays unanswered, so that the outcome is still open when the tab is
  // closed.
  server.set({ fault: { method: 'sis_sistem_zamani_getir', kind: 'silent', times: 0 } });
  await app.press('Kaydet', 'Tamam');
  await expect.poll(() => server.calls('scf_kasaislemleri_ekle').length).toBe(1);
  // Ends both faults, so the app can search the slip after the next login.
  server.set({ clearSettings: true, openFiscalYear: 2027 });
  await app.setTime('2027-01-04 08:10');
  await loginAgain(app);
  await app.press('Evet');
  await expect(page.getByText(/^\[3\] 2027-01-01/)).toBeVisible();
  await app.openScreen('Scf3101', { mod: 'New', parameters: { fisTuru: 'TAH' } });
  // The message says that the record was made although no answer came. The slip lies in the period
  // of 2026 while the app works in that of 2027, so a search in the present period alone wouldn't
  // find it.
  await expect(page.getByRole('dialog')).toContainText('Yanıt gelmemişti, ama kayıt yapılmış');
});

test('an empty form left open overnight is dated on the day when it is filled in', async ({ app }) => {
  const { page } = app;
  await app.setTime('2026-12-28 18:10');
  app.server.set({ resetData: true });
  await app.login();
  await app.openScreen('Scf3101', { mod: 'New', parameters: { fisTuru: 'TAH' } });
  const day = page.getByRole('combobox', { name: 'Tarih' }).first();
  await expect(day).toContainText('28.12.2026');
  // Nothing has been entered yet, so the date follows the new day.
  await app.setTime('2026-12-29 08:10');
  await expect(day).toContainText('29.12.2026');
  await page.getByRole('textbox', { name: 'Tutar', exact: true }).fill('250');
  await app.setTime('2026-12-30 00:05');
  // The date must not change, which would be true at once as well. Waiting for further calls for
  // the server's time gives the app the occasion to change it wrongly.
  await expect.poll(() => app.server.calls('sis_sistem_zamani_getir').length).toBeGreaterThan(2);
  await expect(day).toContainText('29.12.2026');
});

/**
 * From now on the server answers this as the hotel's own date, which changes only when the night has been booked. Set
 * `day` of the returned object to change it. Undefined: the call gets no answer.
 */
function replaceHotelDay({ page }: App, day?: string) {
  // The handler reads this object at each request. A test can therefore change the date in the
  // middle of its run without replacing the route.
  const now = { day };
  const asked = page.route('**/api/v3/ote/json', async road => {
    // Other calls use the same address, so they are told apart by the method name in the body and
    // passed on to the server.
    if (!road.request().postData()?.includes('"ote_programtarihi_getir"')) return road.continue();
    if (!now.day) return road.abort();
    // Without this header the browser would keep the answer from a page of another origin.
    const headers = { 'access-control-allow-origin': '*' };
    await road.fulfill({ headers, json: { code: 200, result: now.day } });
  });
  // Resolves when the route is in place. Callers await it before the login, so no request for the
  // date slips past.
  return asked.then(() => now);
}
/**
 * Screens that lie beneath can keep hidden date fields, so the first visible one is taken.
 */
const slipDay = ({ page }: App) =>
  page.getByRole('combobox', { name: 'Tarih' }).filter({ visible: true }).first();
/** Opens the form for a payment of the guest 10003, from his row. */
const openGuestPayment = async (app: App) => {
  await app.page.getByTestId('10003').filter({ visible: true }).click({ button: 'right' });
  await app.press('Odadan Tahsilat (Kasa)');
};

test('a hotel desk is offered the new fiscal period once the hotel’s own date has reached it, before anything is entered', async ({
  app,
}) => {
  const { page, server } = app;
  // No date is given yet, so the calls for it are aborted at first.
  const night = await replaceHotelDay(app);
  await app.setTime('2026-12-31 23:50');
  server.set({ resetData: true, openFiscalYear: 2027 });
  await app.login('onburo');
  await app.openScreen('Ote1000', { title: 'Konaklama Listesi' });
  await expect(page.getByTestId('10003')).toBeVisible();
  await app.setTime('2027-01-01 01:10');
  // Without an answer the hotel's date is unknown: the app doesn't ask.
  await openGuestPayment(app);
  await expect(slipDay(app)).toBeVisible();
  await app.press('Geri');
  night.day = '2026-12-31';
  await openGuestPayment(app);
  // By the clock it is already January, but the hotel's night isn't booked yet. The slip gets the
  // hotel's date, and no question comes up.
  await expect(slipDay(app)).toContainText('31.12.2026');
  await app.press('Geri');
  night.day = '2027-01-01';
  await openGuestPayment(app);
  await expect(page.getByText(QUESTION)).toBeVisible();
  await app.press('Evet');
  await expect(page.getByText(/^\[3\] 2027-01-01/)).toBeVisible();
  // After the change of period the list of guests is opened anew, because the payment starts from
  // a row in it.
  await app.openScreen('Ote1000', { title: 'Konaklama Listesi' });
  await openGuestPayment(app);
  await expect(slipDay(app)).toContainText('01.01.2027');
  await app.press('Geri');
  // The range of a folio transfer also includes charges from before New Year.
  await page.getByTestId('10003').filter({ visible: true }).click({ button: 'right' });
  await app.press('Folyo Transfer');
  await expect(page.getByRole('combobox', { name: 'İşlem Tarihi Aralığı' })).toContainText('30.12.2026');
});

test('a hotel desk works in the old fiscal period after midnight until the hotel’s own date changes, and is then asked once', async ({
  app,
}) => {
  const { page, server } = app;
  const night = await replaceHotelDay(app, '2026-12-31');
  await app.setTime('2027-01-01 00:30');
  server.set({ resetData: true, openFiscalYear: 2027 });
  await app.login('onburo');
  // Half an hour after midnight the login still leads to the old period without a question,
  // because the hotel's date is 31 December.
  await expect(page.getByText(/^\[2\] 2026-01-01/)).toBeVisible();
  await app.openScreen('Ote1000', { title: 'Konaklama Listesi' });
  await openGuestPayment(app);
  await expect(slipDay(app)).toContainText('31.12.2026');
  await app.press('Geri');
  night.day = '2027-01-01';
  await openGuestPayment(app);
  await expect(page.getByText(QUESTION)).toBeVisible();
  await app.press('Hayır');
  // Declining doesn't throw the user out: the payment form that he wanted opens after the answer.
  await expect(slipDay(app)).toBeVisible();
  await app.press('Geri');
  // The same step again with the same hotel date. The form has to open directly, as the first
  // answer still counts.
  await openGuestPayment(app);
  await expect(slipDay(app)).toBeVisible();
});

test('a user who declines the new fiscal period when he opens a slip isn’t asked again', async ({ app }) => {
  const { page, server } = app;
  await app.setTime('2026-12-31 17:00');
  server.set({ resetData: true, openFiscalYear: 2027 });
  await app.login();
  await app.openScreen('Scf3100');
  await app.setTime('2027-01-02 09:00');
  // The app must have learnt of the new year and its periods before the slip is opened, or there
  // would be no question to decline.
  await expect.poll(() => server.calls('*firma*donem*').length).toBeGreaterThan(1);
  // Not awaited here: the function waits for the date field, which appears after the question is
  // answered. Awaiting it before "Hayır" is pressed would block the test.
  const slip = readDayOfNewCashSlip(app);
  await app.press('Hayır');
  expect([await slip, await readDayOfNewCashSlip(app)]).toEqual(['31.12.2026', '31.12.2026']);
  await app.press('Geri');
  await expect(page.getByText('Favoriler')).toBeVisible();
  // The menu is another place where the app could ask. The date shows once more that the old
  // period is still in use.
  expect(await readDayOfNewCashSlip(app)).toBe('31.12.2026');
});
