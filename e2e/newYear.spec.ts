import { type App, expect, test } from './app.ts';
import { waitForDraftAfter } from './commonSteps.ts';

const QUESTION = '2026 dönemi bitti. 2027 dönemine geçilsin mi?';

/** The office has last year's books only; the user has ticked "Firma - Dönem Hatırla". */
async function loginIn2026(app: App, moment: string) {
  await app.setTime(moment);
  app.server.set({ resetData: true });
  await app.page.goto('/');
  await app.submitLogin();
  await app.page.getByText('Firma - Dönem Hatırla').click();
  await app.press('Bağlan');
  await expect(app.page.getByText('Favoriler')).toBeVisible();
}

async function loginAgain(app: App) {
  await app.closeTab();
  await app.page.goto('/');
  await app.submitLogin();
  await expect(app.page.getByText('Favoriler')).toBeVisible();
}

/** Where a new cash slip would be booked. */
async function readDayOfNewCashSlip(app: App) {
  await app.openScreen('Scf3101', { mod: 'New', parameters: { fisTuru: 'TAH' } });
  const day = await app.page.getByRole('combobox', { name: 'Tarih' }).first().innerText();
  await app.press('Geri');
  return day.match(/[\d.]{10}/)?.[0];
}

test('whoever has remembered last year’s books is asked once in January, and books in the new ones', async ({
  app,
}) => {
  const { page, server } = app;
  await loginIn2026(app, '2026-12-30 17:00');
  server.set({ openFiscalYear: 2027 });
  await app.setTime('2027-01-04 08:10');
  await loginAgain(app);
  await expect(page.getByText(QUESTION)).toBeVisible();
  await app.press('Evet');
  await expect(page.getByText(/^\[3\] 2027-01-01/)).toBeVisible();
  expect(await readDayOfNewCashSlip(app)).toBe('04.01.2027');
  await loginAgain(app);
  await expect(page.getByText(/^\[3\] 2027-01-01/)).toBeVisible();
  await expect(page.getByText(QUESTION)).toBeHidden();
});

test('an accountant who stays in last year’s books says so once', async ({ app }) => {
  const { page, server } = app;
  await loginIn2026(app, '2026-12-30 17:00');
  server.set({ openFiscalYear: 2027 });
  await app.setTime('2027-01-04 08:10');
  await loginAgain(app);
  await app.press('Hayır');
  expect(await readDayOfNewCashSlip(app)).toBe('31.12.2026');
  for (const day of ['2027-01-05 08:00', '2027-02-10 08:00']) {
    await app.setTime(day);
    await loginAgain(app);
    await page.getByText('Kasa', { exact: true }).click();
    expect(await readDayOfNewCashSlip(app)).toBe('31.12.2026');
    await expect(page.getByText(QUESTION)).toBeHidden();
  }
});

test('an app that stays open over New Year asks in the menu, never over an open screen', async ({ app }) => {
  const { page, server } = app;
  await app.setTime('2026-12-31 23:50');
  server.set({ resetData: true });
  await app.login();
  await app.openScreen('Scf3100');
  await expect(page.getByTestId('list-page')).toBeVisible();
  await app.setTime('2027-01-01 00:20');
  // Nothing to go on in yet.
  await app.press('Geri');
  await expect.poll(() => server.calls('*firma*donem*').length).toBeGreaterThan(1);
  await app.openScreen('Scf3100');
  server.set({ openFiscalYear: 2027 });
  await app.setTime('2027-01-03 08:00');
  await expect(page.getByTestId('list-page')).toBeVisible();
  await expect(page.getByText(QUESTION)).toBeHidden();
  await app.press('Geri');
  await expect(page.getByText(QUESTION)).toBeVisible();
  await app.press('Evet');
  await expect(page.getByText(/^\[3\] 2027-01-01/)).toBeVisible();
  expect(await readDayOfNewCashSlip(app)).toBe('03.01.2027');
});

test('next year’s books are no default before New Year', async ({ app }) => {
  const { page, server } = app;
  await app.setTime('2026-12-29 10:00');
  server.set({ resetData: true, openFiscalYear: 2027 });
  await app.login();
  await expect(page.getByText(/^\[2\] 2026-01-01/)).toBeVisible();
  expect(await readDayOfNewCashSlip(app)).toBe('29.12.2026');
});

test('a slip that was begun in December is offered in January’s books, and is booked there', async ({
  app,
}) => {
  const { page, server } = app;
  await loginIn2026(app, '2026-12-30 17:00');
  await app.openScreen('Scf3101', { mod: 'New', parameters: { fisTuru: 'TAH' } });
  await waitForDraftAfter(app, () => page.getByRole('textbox', { name: 'Tutar', exact: true }).fill('250'));
  server.set({ openFiscalYear: 2027 });
  await app.setTime('2027-01-04 08:10');
  await loginAgain(app);
  await app.press('Evet');
  await expect(page.getByText(/^\[3\] 2027-01-01/)).toBeVisible();
  await app.openScreen('Scf3101', { mod: 'New', parameters: { fisTuru: 'TAH' } });
  await expect(page.getByRole('dialog')).toContainText('250,00');
  await expect(page.getByRole('dialog')).toContainText('30.12.2026 17:00');
  await app.press('Tamam');
  await expect(page.getByRole('textbox', { name: 'Tutar', exact: true })).toHaveValue(/250/);
  await expect(page.getByRole('combobox', { name: 'Tarih' }).first()).toContainText('04.01.2027');
});

test('money that was sent on 31 December without an answer is looked for in its own books', async ({
  app,
}) => {
  const { page, server } = app;
  await loginIn2026(app, '2026-12-31 17:55');
  await app.openScreen('Scf3101', { mod: 'New', parameters: { fisTuru: 'TAH' } });
  await page.getByRole('textbox', { name: 'Cari Kart' }).fill('120.046');
  await page.keyboard.press('Enter');
  await expect(page.getByText('Işıl Taşılgaz')).toBeVisible();
  await page.getByRole('textbox', { name: 'Tutar', exact: true }).fill('250');
  server.set({ fault: { method: 'scf_kasaislemleri_ekle', kind: 'cut' } });
  server.set({ fault: { method: 'sis_sistem_zamani_getir', kind: 'silent', times: 0 } });
  await app.press('Kaydet', 'Tamam');
  await expect.poll(() => server.calls('scf_kasaislemleri_ekle').length).toBe(1);
  server.set({ clearSettings: true, openFiscalYear: 2027 });
  await app.setTime('2027-01-04 08:10');
  await loginAgain(app);
  await app.press('Evet');
  await expect(page.getByText(/^\[3\] 2027-01-01/)).toBeVisible();
  await app.openScreen('Scf3101', { mod: 'New', parameters: { fisTuru: 'TAH' } });
  await expect(page.getByRole('dialog')).toContainText('Yanıt gelmemişti, ama kayıt yapılmış');
});

test('a form that is left ready overnight is of the day on which it is filled in', async ({ app }) => {
  const { page } = app;
  await app.setTime('2026-12-28 18:10');
  app.server.set({ resetData: true });
  await app.login();
  await app.openScreen('Scf3101', { mod: 'New', parameters: { fisTuru: 'TAH' } });
  const day = page.getByRole('combobox', { name: 'Tarih' }).first();
  await expect(day).toContainText('28.12.2026');
  await app.setTime('2026-12-29 08:10');
  await expect(day).toContainText('29.12.2026');
  await page.getByRole('textbox', { name: 'Tutar', exact: true }).fill('250');
  await app.setTime('2026-12-30 00:05');
  await expect.poll(() => app.server.calls('sis_sistem_zamani_getir').length).toBeGreaterThan(2);
  await expect(day).toContainText('29.12.2026');
});

/** The hotel's day, until somebody sets another one; undefined: the call gets no answer. */
function replaceHotelDay({ page }: App, day?: string) {
  const now = { day };
  const asked = page.route('**/api/v3/ote/json', async road => {
    if (!road.request().postData()?.includes('"ote_programtarihi_getir"')) return road.continue();
    if (!now.day) return road.abort();
    const headers = { 'access-control-allow-origin': '*' };
    await road.fulfill({ headers, json: { code: 200, result: now.day } });
  });
  return asked.then(() => now);
}
const slipDay = ({ page }: App) =>
  page.getByRole('combobox', { name: 'Tarih' }).filter({ visible: true }).first();
/** The guest pays at the desk. */
const openGuestPayment = async (app: App) => {
  await app.page.getByTestId('10003').filter({ visible: true }).click({ button: 'right' });
  await app.press('Odadan Tahsilat (Kasa)');
};

test('a reception that never leaves its list is asked when New Year’s Eve is booked, before anything is entered', async ({
  app,
}) => {
  const { page, server } = app;
  const night = await replaceHotelDay(app);
  await app.setTime('2026-12-31 23:50');
  server.set({ resetData: true, openFiscalYear: 2027 });
  await app.login('onburo');
  await app.openScreen('Ote1000', { title: 'Konaklama Listesi' });
  await expect(page.getByTestId('10003')).toBeVisible();
  await app.setTime('2027-01-01 01:10');
  // Without an answer nobody knows whether the night's audit is done.
  await openGuestPayment(app);
  await expect(slipDay(app)).toBeVisible();
  await app.press('Geri');
  night.day = '2026-12-31';
  await openGuestPayment(app);
  await expect(slipDay(app)).toContainText('31.12.2026');
  await app.press('Geri');
  night.day = '2027-01-01';
  await openGuestPayment(app);
  await expect(page.getByText(QUESTION)).toBeVisible();
  await app.press('Evet');
  await expect(page.getByText(/^\[3\] 2027-01-01/)).toBeVisible();
  await app.openScreen('Ote1000', { title: 'Konaklama Listesi' });
  await openGuestPayment(app);
  await expect(slipDay(app)).toContainText('01.01.2027');
  await app.press('Geri');
  // A folio goes to another room with what was charged before New Year.
  await page.getByTestId('10003').filter({ visible: true }).click({ button: 'right' });
  await app.press('Folyo Transfer');
  await expect(page.getByRole('combobox', { name: 'İşlem Tarihi Aralığı' })).toContainText('30.12.2026');
});

test('who relieves the reception after midnight goes on in the old books, and is asked once the night is booked', async ({
  app,
}) => {
  const { page, server } = app;
  const night = await replaceHotelDay(app, '2026-12-31');
  await app.setTime('2027-01-01 00:30');
  server.set({ resetData: true, openFiscalYear: 2027 });
  await app.login('onburo');
  await expect(page.getByText(/^\[2\] 2026-01-01/)).toBeVisible();
  await app.openScreen('Ote1000', { title: 'Konaklama Listesi' });
  await openGuestPayment(app);
  await expect(slipDay(app)).toContainText('31.12.2026');
  await app.press('Geri');
  night.day = '2027-01-01';
  await openGuestPayment(app);
  await expect(page.getByText(QUESTION)).toBeVisible();
  await app.press('Hayır');
  await expect(slipDay(app)).toBeVisible();
  await app.press('Geri');
  await openGuestPayment(app);
  await expect(slipDay(app)).toBeVisible();
});

test('who stays in last year’s books at the next slip isn’t asked again', async ({ app }) => {
  const { page, server } = app;
  await app.setTime('2026-12-31 17:00');
  server.set({ resetData: true, openFiscalYear: 2027 });
  await app.login();
  await app.openScreen('Scf3100');
  await app.setTime('2027-01-02 09:00');
  await expect.poll(() => server.calls('*firma*donem*').length).toBeGreaterThan(1);
  const slip = readDayOfNewCashSlip(app);
  await app.press('Hayır');
  expect([await slip, await readDayOfNewCashSlip(app)]).toEqual(['31.12.2026', '31.12.2026']);
  await app.press('Geri');
  await expect(page.getByText('Favoriler')).toBeVisible();
  expect(await readDayOfNewCashSlip(app)).toBe('31.12.2026');
});
