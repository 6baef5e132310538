/*
 * Lets a foreman enter, restore and read timesheets, and checks the overtime limit, that a
 * timesheet is stored once, and that amounts stay hidden. `choose` fills in a code and `save`
 * stores the timesheet; the first two tests use both and then read the calls recorded by the
 * server. Their order of steps matters, because an answer is lost or the tab is closed halfway.
 */
import { type App, expect, test } from './app.ts';
import { pressButtonOrTab, waitForDraftAfter } from './commonSteps.ts';

/**
 * Takes the last field of that name, since a form opened on top of another may have one too. Enter
 * confirms the typed code.
 */
const choose = async ({ page }: App, field: string, code: string) => {
  await page.getByRole('textbox', { name: field }).last().fill(code);
  await page.keyboard.press('Enter');
};
const save = async (app: App) => {
  await pressButtonOrTab(app, 'Kaydet');
  await pressButtonOrTab(app, 'Tamam');
};

test('a timesheet with too much overtime is refused, and one whose save got no answer is stored once', async ({
  app,
}) => {
  const { page, server } = app;
  server.set({ clock: '2026-06-20 09:00', resetData: true });
  await app.login('sef');
  await page.getByText('Personel', { exact: true }).click();
  await page.getByText('Puantajlar').click();
  const sheets = page.getByTestId('Ümit Harmankuran');
  await expect(page.getByTestId('Ömer Tuzkavak').first()).toBeVisible();

  const enter = async () => {
    await page.getByTestId('action-button').last().click();
    await choose(app, 'Personel', '1006');
    await pressButtonOrTab(app, 'Evet');
    // The insured days are filled in by the app after the person is chosen, so this waits until
    // the new timesheet is ready.
    await expect(page.getByRole('textbox', { name: 'Sigortalı Gün' })).toHaveValue(/^30/);
  };
  await enter();
  await pressButtonOrTab(app, 'Diğer Ek Kazançlar');
  // Additional earnings are taken over from the personnel card, without amounts.
  await expect(page.getByText('İkramiye')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Diğer Ek Kazanç 1', exact: true })).not.toContainText(
    /\d,\d/,
  );
  await pressButtonOrTab(app, 'YENİ EKLE');
  await choose(app, 'Ek Kazanç', 'FM');
  await expect(page.getByText('Fazla Mesai', { exact: true }).last()).toBeVisible();
  // 95 hours exceed the limit of 90 for the total overtime, so saving is refused; the 12.5 entered
  // later stay below it.
  await page.getByRole('textbox', { name: 'Saat' }).fill('95');
  await pressButtonOrTab(app, 'Kaydet');
  await pressButtonOrTab(app, 'Kaydet');
  await expect(page.getByRole('alert')).toHaveText('Toplam fazla mesai saati 90 geçmemelidir');

  await page.getByRole('button', { name: 'Diğer Ek Kazanç 2', exact: true }).click();
  const hours = page.getByRole('textbox', { name: 'Saat' });
  // A focused number field shows its number without format.
  await hours.click();
  await expect(hours).toHaveValue('95');
  await hours.fill('12,5');
  await pressButtonOrTab(app, 'Kaydet');
  // The server stores the timesheet, but its answer is lost: the app searches it.
  server.set({ fault: { kind: 'cut', method: 'per_personel_puantaj_ekle' } });
  await save(app);
  await expect(page.getByText(/ama kayıt yapılmış/)).toBeVisible();
  await expect(sheets.first()).toContainText('Fazla Mesai: 12,50');
  expect(server.calls('per_personel_puantaj_ekle')).toHaveLength(1);
  // None of the steps may have called this method, not even the search for the timesheet whose
  // answer was lost.
  expect(server.calls('per_personel_getir')).toEqual([]);
});

test('a timesheet that is restored with a half-typed line gets its code when it is saved', async ({
  app,
}) => {
  const { page, server } = app;
  const begin = async () => {
    await app.login('sef');
    await app.openScreen('Per2000Functional');
    await page.getByTestId('action-button').last().click();
  };
  await begin();
  await choose(app, 'Personel', '1006');
  await pressButtonOrTab(app, 'Evet');
  await pressButtonOrTab(app, 'Diğer Ek Kazançlar');
  await pressButtonOrTab(app, 'YENİ EKLE');
  await choose(app, 'Ek Kazanç', 'FM');
  // The draft must be stored before the tab is closed, or there would be nothing to restore. The
  // line itself isn't confirmed with Kaydet, so it is still half-typed.
  await waitForDraftAfter(app, () => page.getByRole('textbox', { name: 'Saat' }).fill('10'));
  await app.closeTab();
  await begin();
  await pressButtonOrTab(app, 'Tamam');
  await expect(page.getByRole('textbox', { name: 'Saat' })).toHaveValue(/^10/);
  await pressButtonOrTab(app, 'Kaydet');
  await expect(page.getByText('FM Fazla Mesai')).toBeVisible();
  await save(app);
  await expect.poll(() => server.calls('per_personel_puantaj_ekle')).toHaveLength(1);
  const { kart } = server.calls('per_personel_puantaj_ekle')[0]!.args;
  expect(kart).toMatchObject({ kodu: expect.stringMatching(/\d/) });
});

test('a foreman sees the hours in a timesheet, but no amounts', async ({ app }) => {
  const { page } = app;
  await app.login('sef');
  await app.openScreen('Per2000Functional');
  // Picks a timesheet whose overtime doesn't start with 0, so that there are hours to look at.
  await page
    .getByText(/Fazla Mesai:\s+[1-9]/)
    .first()
    .click({ button: 'right' });
  await pressButtonOrTab(app, 'İncele');
  await pressButtonOrTab(app, 'Diğer Ek Kazançlar');
  const line = page.getByRole('button', { name: 'Diğer Ek Kazanç 1', exact: true });
  await expect(line).toContainText(/Saat:\s?\d/);
  // Three digits before the comma mark an amount: 250,00 would match, hours such as 12,50 don't.
  await expect(line).not.toContainText(/\d{3},\d\d/);
  await line.click();
  // The heading is awaited first, because a count of zero would also be met before the form has
  // opened.
  await expect(page.getByRole('heading', { name: 'Diğer Ek Kazanç', exact: true })).toBeVisible();
  await expect(page.getByText('Tutar', { exact: true }).filter({ visible: true })).toHaveCount(0);
});
