/*
 * Playwright tests that keep a screen open while the clock jumps over midnight, then check which
 * date is shown or sent to the server. Apart from the timesheet test, they begin with `loginAt`,
 * open a screen, move the clock with `app.setTime` and look at the page or at the calls that the
 * server has recorded. The order matters: a screen opened after the jump would simply start with
 * the new day.
 */
import { type App, expect, test } from './app.ts';
import { openNewInvoice } from './commonSteps.ts';

/**
 * The clock is set first, so that the data is reset and the user logs in at `moment`. The
 * timesheet test can't use this function, because it resets the data in December and logs in in
 * January.
 */
async function loginAt(app: App, moment: string, user?: string) {
  await app.setTime(moment);
  app.server.set({ resetData: true });
  await app.login(user);
}
/**
 * Gives a locator, not a date: Playwright searches again at each check, so the same call works
 * before and after a change of day. Date fields of hidden screens are skipped.
 */
const dayIn = ({ page }: App) =>
  page.getByRole('combobox', { name: 'Tarih' }).filter({ visible: true }).first();

test('a payment entered from a guest list left open overnight has today’s date', async ({ app }) => {
  const { page } = app;
  await loginAt(app, '2026-12-29 22:00', 'onburo');
  await app.openScreen('Ote1000', { title: 'Konaklama Listesi' });
  await expect(page.getByTestId('10003')).toBeVisible();
  await app.setTime('2026-12-30 08:10');
  for (const entry of ['Odadan Tahsilat (Kasa)', 'Folyo İşlemi']) {
    await page.getByTestId('10003').filter({ visible: true }).click({ button: 'right' });
    await app.press(entry);
    await expect(dayIn(app)).toContainText('30.12.2026');
    await app.press('Geri');
  }
});

for (const [entry, method] of [
  ['Folyo İşlemi', 'ote_folyoislem_ekle'],
  ['Odadan Tahsilat (Kasa)', 'scf_kasaislemleri_ekle'],
])
  test(`"${entry}" left open overnight at the hotel desk is saved with the hotel’s new date`, async ({
    app,
  }) => {
    const { page, server } = app;
    // The route below reads this variable at each request, so assigning a new day changes the next
    // answer.
    let hotelDay = '2026-12-28';
    let asked = 0;
    await page.route('**/api/v3/ote/json', async road => {
      if (!road.request().postData()?.includes('"ote_programtarihi_getir"')) return road.continue();
      const headers = { 'access-control-allow-origin': '*' };
      await road.fulfill({ headers, json: { code: 200, result: hotelDay } });
      asked++;
    });
    await loginAt(app, '2026-12-28 22:10', 'onburo');
    await app.openScreen('Ote1000', { title: 'Konaklama Listesi' });
    await page.getByTestId('10003').click({ button: 'right' });
    await app.press(entry!);
    await expect(dayIn(app)).toContainText('28.12.2026');
    // Just after midnight the hotel still answers with the 28th. The test waits until the app has
    // asked once more and got that old day; only then does `hotelDay` change. So the app has to
    // ask again later, and can't treat its first question after midnight as the last.
    const before = asked;
    await app.setTime('2026-12-29 00:01');
    await expect.poll(() => asked).toBeGreaterThan(before);
    hotelDay = '2026-12-29';
    await app.setTime('2026-12-29 08:10');
    await page.getByRole('textbox', { name: 'Tutar', exact: true }).fill('350');
    await app.press('Kaydet', 'Tamam');
    await expect.poll(() => server.calls(method!).length).toBe(1);
    expect(server.calls(method!)[0]!.args.kart).toMatchObject({ tarih: hotelDay });
  });

test('a calendar left open overnight shows the new day and the appointments that colleagues have added', async ({
  app,
}) => {
  const { page, server } = app;
  await loginAt(app, '2026-12-28 18:00');
  await app.press(/^Takvim/);
  // A colleague's session, opened at the server without the browser, so the app can learn of the
  // new appointment only by loading the calendar's entries again.
  const session_id = server.answerCall('login', { username: 'satis', password: 'satis' }).msg;
  const [calendar] = server.answerCall('sis_takvim_listele', { session_id, firma_kodu: 1, donem_kodu: 2 })
    .result as any[];
  const kart = { tarih: '2026-12-29', baslangic: 660, sure: 60, metin: 'ACİL toplantı', durum: 'A' };
  server.answerCall('sis_takvim_girdi_ekle', {
    session_id,
    firma_kodu: 1,
    donem_kodu: 2,
    kart: { ...kart, _key_sis_takvim: calendar._key, _key_sis_kullanicilar: [] },
  });
  await app.setTime('2026-12-29 08:10');
  await app.press('Bugün');
  await expect(page.getByRole('button', { name: /ACİL toplantı/ }).first()).toBeVisible();
  await expect(page.getByRole('button', { name: /^29.12.2026/ })).toHaveAttribute('aria-pressed', 'true');
});

test('a sales route left open overnight shows the new day, which isn’t started yet', async ({ app }) => {
  const { page } = app;
  await loginAt(app, '2026-12-28 17:00');
  await app.openScreen('Dag1100');
  await app.press('Güne Başla', 'Tamam');
  await expect(page.getByText('Gün Başladı')).toBeVisible();
  await app.setTime('2026-12-29 08:20');
  // Nothing is pressed between the jump and this check: the open screen has to notice the new day
  // by itself.
  await expect(page.getByText('Gün Başladı')).toBeHidden();
  await expect(page.getByRole('button', { name: 'Güne Başla' })).toBeEnabled();
});

test('a waiter can change to the new fiscal period after midnight on New Year', async ({ app }) => {
  const { page, server } = app;
  await loginAt(app, '2026-12-31 23:50', 'garson');
  await app.openScreen('Rst1000');
  const table = page.getByRole('button', { name: /^Masa 5,/ });
  await expect(table).toBeVisible();
  await app.setTime('2027-01-01 00:20');
  await expect(table).toBeVisible();
  await app.openScreen('Rst1000');
  await expect(page.getByRole('button', { name: 'Dönemi Değiştir' })).toBeVisible();
  // Created only now: otherwise the app might already know the new fiscal period and offer it by itself.
  server.set({ openFiscalYear: 2027 });
  await app.press('Dönemi Değiştir', 'Bağlan');
  await expect(page.getByText(/^\[3\] 2027-01-01/)).toBeVisible();
  await app.openScreen('Rst1000');
  await expect(table).toBeVisible();
});

test('December’s timesheets are shown in January’s fiscal period', async ({ app }) => {
  const { page, server } = app;
  await app.setTime('2026-12-20 09:00');
  server.set({ resetData: true, openFiscalYear: 2027 });
  await app.setTime('2027-01-05 09:00');
  await app.login('personel');
  await app.openScreen('Per2000Functional');
  await expect(page.getByTestId('Ömer Tuzkavak').first()).toBeVisible();
});

test('a shelf slip whose creation got no answer is found the next morning, and isn’t created again', async ({
  app,
}) => {
  const { page, server } = app;
  const starts = async () => {
    await app.openScreen('Scf7100');
    await page.getByTestId('action-button').click();
    await page.getByTestId('Raf Giriş Fişi').click();
    await page.getByRole('combobox', { name: 'Belge Türü' }).click();
    await page.getByText('Belgesiz', { exact: true }).click();
    await page.getByTestId('baslat').click();
  };
  const made = () => server.calls('scf_rafyeri_fisi_ekle').length;
  await loginAt(app, '2026-12-28 17:50', 'depo');
  server.set({ fault: { method: 'scf_rafyeri_fisi_ekle', kind: 'cut' } });
  // The app can't search the slip either.
  server.set({ fault: { method: 'sis_sistem_zamani_getir', kind: 'silent', times: 0 } });
  await starts();
  // Until the app has asked for the time there is no last call, and the value is undefined. Once
  // it is `silent`, the app has tried to search the slip and got no answer to that either.
  await expect.poll(() => server.calls('sis_sistem_zamani_getir').at(-1)?.code).toBe('silent');
  expect(made()).toBe(1);
  server.set({ clearSettings: true });
  await app.setTime('2026-12-29 08:10');
  await app.login('depo');
  await starts();
  await expect(page.getByText('RF000003', { exact: true })).toBeVisible();
  // The record no longer holds yesterday's call, which was counted as 1 above, so 0 means that
  // this morning's start created nothing.
  expect(made()).toBe(0);
});

test('a new invoice left open for three days is dated today, also after its login was lost', async ({
  app,
}) => {
  await loginAt(app, '2026-12-27 09:00');
  await openNewInvoice(app);
  for (const day of ['28', '29', '30']) {
    // For '28' this expects 27.12.2026, the day on which the invoice was opened; in later rounds
    // it is the date that the previous round has reached.
    await expect(dayIn(app)).toContainText(`${Number(day) - 1}.12.2026`);
    app.server.set({ logins: 'lost' });
    await app.setTime(`2026-12-${day} 08:05`);
    // The app first renews the login and repeats the invoice's calls.
    await expect(dayIn(app)).toContainText(`${day}.12.2026`, { timeout: 15_000 });
  }
});

test('a slip filled in before the app has noticed the new day is saved with today’s date', async ({
  app,
}) => {
  const { page, server } = app;
  await loginAt(app, '2026-12-28 18:10');
  await app.openScreen('Scf3101', { mod: 'New', parameters: { fisTuru: 'TAH' } });
  await expect(dayIn(app)).toContainText('28.12.2026');
  // The server's time is withheld until Kaydet and Tamam have been pressed, so the slip is filled
  // in while the app still has the old day. The date must then be corrected between the press and
  // the call that saves.
  const release = server.hold('sis_sistem_zamani_getir');
  await app.setTime('2026-12-29 08:10');
  await page.getByRole('textbox', { name: 'Cari Kart' }).fill('120.046');
  await page.keyboard.press('Enter');
  await page.getByRole('textbox', { name: 'Tutar', exact: true }).fill('250');
  await app.press('Kaydet', 'Tamam');
  release();
  await expect.poll(() => server.calls('scf_kasaislemleri_ekle').length).toBe(1);
  const [{ kart }] = server.calls('scf_kasaislemleri_ekle').map(({ args }) => args as any);
  // The amount may be in either field; `expect.anything()` only demands that it is neither null
  // nor undefined.
  expect([kart.tarih, kart.borc ?? kart.tutar]).toEqual(['2026-12-29', expect.anything()]);
});
