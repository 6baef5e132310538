import { type App, expect, test } from './app.ts';
import { selectDay } from './commonSteps.ts';

async function findColleague({ page }: App) {
  await page.getByText('Personel', { exact: true }).click();
  await page.getByText('Personel Kartları').click();
  await page.getByRole('textbox', { name: 'Ara' }).fill('çağla tuz');
  await page.keyboard.press('Enter');
  const row = page.getByTestId('1005');
  await expect(row).toContainText('Çağla Tuzkavak');
  return row;
}

test('an employee’s leave is entered and approved, and the days left can be looked up meanwhile', async ({
  app,
}) => {
  const { page, server } = app;
  server.set({ clock: '2026-03-02 09:00', resetData: true });
  await app.login('personel');
  const row = await findColleague(app);
  await row.click();
  await expect(page.getByRole('button', { name: 'Ara', exact: true }).last()).toBeVisible();
  await page.keyboard.press('Escape');

  await row.click({ button: 'right' });
  await page.getByRole('button', { name: 'Personel İzinleri' }).click();
  const leaves = page.getByTestId('Çağla Tuzkavak');
  await expect(leaves.first()).toBeVisible();
  const before = await leaves.count();
  await page.getByTestId('action-button').last().click();
  // Missing dates are marked at once, other missing fields when saving, before any question. The marks go
  // when the fields are filled in.
  const missing = page.getByText('Bu alanı doldurun.');
  await expect(missing).toHaveCount(2);
  await app.press('Kaydet');
  await expect(missing).toHaveCount(4);
  await expect(page.getByRole('dialog')).toHaveCount(0);
  const problem = page.getByRole('alert').filter({ hasText: 'İzin türü belirtilmelidir.' });
  await expect(problem).toBeVisible();
  await page.getByRole('textbox', { name: 'İzin Tanımı' }).fill('YIL');
  await page.keyboard.press('Enter');
  await expect(page.getByText('Yıllık İzin', { exact: true })).toBeVisible();
  await selectDay(app, 'Başlangıç Tarihi', '06.04.2026');
  await selectDay(app, 'Bitiş Tarihi', '09.04.2026');
  await expect(page.getByRole('textbox', { name: 'İzinli Gün Sayısı' })).toHaveValue('3,0');
  await expect(missing.or(problem)).toHaveCount(0);

  // Looking up the days left doesn't lose what was typed.
  await page.getByRole('button', { name: '* Personel' }).click();
  await page.getByRole('button', { name: 'Yıllık İzin Çizelgesi' }).click();
  await expect(leaves.last()).toContainText(/Kalan:\s+\d+/);
  await leaves.last().click();
  await expect(page.getByTestId('2026')).toContainText('Kullanılan');
  await expect(page.getByRole('main')).toContainText('Çağla Tuzkavak');
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');

  await page.getByRole('button', { name: 'Kaydet' }).click();
  await page.getByRole('button', { name: 'Tamam' }).click();
  await expect(leaves).toHaveCount(before + 1);
  await expect(page.getByText('Kaydedildi: Çağla Tuzkavak · Yıllık İzin')).toBeVisible();
  await expect(leaves.first()).toContainText('06.04.2026 - 09.04.2026');
  expect(server.calls('per_izinler_ekle')).toHaveLength(1);

  await leaves.first().click();
  await page.getByRole('combobox', { name: 'Onay Durumu' }).click();
  await page.getByRole('radio', { name: 'Onaylandı' }).click();
  server.set({ fault: { method: 'per_izinler_guncelle', kind: 'cut' } });
  await page.getByRole('button', { name: 'Kaydet' }).click();
  await page.getByRole('button', { name: 'Tamam' }).click();
  await expect(page.getByText('ama kayıt yapılmış: Çağla Tuzkavak · Onaylandı')).toBeVisible();
  await expect(leaves.first()).toContainText('Onay: Özge Ösünbey');
});

test('a user without rights for personnel sees and fetches no employee', async ({ app }) => {
  const { page, server } = app;
  await app.login('satis');
  await expect(page.getByText('Personel', { exact: true })).toBeHidden();
  for (const screen of ['Per1000', 'Per1060', 'Per1070', 'Per1030']) {
    await app.openScreen(screen);
    await expect(page.getByText(/Yetki/).last()).toBeVisible();
    await page.keyboard.press('Escape');
  }
  expect(server.calls('per_*')).toEqual([]);
});

test('a foreman sees who is on leave, but no personnel card, wage or family', async ({ app }) => {
  const { page, server } = app;
  await app.login('sef');
  const row = await findColleague(app);
  await row.click();
  await expect(page.getByText('Yetki ya da yetkileriniz yok, Personel Kart Bilgileri').last()).toBeVisible();
  await row.click({ button: 'right' });
  await expect(page.getByRole('button', { name: 'Personel İzinleri' })).toBeVisible();
  for (const name of ['Görüntüle', 'İncele', 'Personel Yakınları', 'Kıdem-İhbar Hesapla'])
    await expect(page.getByRole('button', { name })).toBeHidden();
  await page.getByRole('button', { name: 'Personel İzinleri' }).click();
  await expect(page.getByTestId('Çağla Tuzkavak').first()).toContainText('İzinli Gün');
  expect(server.calls('per_*').map(({ method }) => method)).not.toContain('per_personel_getir');
});

test('a wage that arrives in the focused field is replaced by what is typed', async ({ app }) => {
  const { page } = app;
  await app.login();
  await page.getByText('Personel', { exact: true }).click();
  await page.getByText('Kıdem-İhbar', { exact: true }).click();
  await page.getByTestId('action-button').click();
  await page.getByRole('textbox', { name: 'Personel' }).fill('1001');
  // Return moves the focus to the next field before the server has computed the wage.
  await page.keyboard.press('Enter');
  const wage = page.getByRole('textbox', { name: 'Maaş' });
  await expect(wage).toBeFocused();
  await expect(wage).toHaveValue('38000');
  await page.keyboard.type('41250,5');
  await expect(wage).toHaveValue('41250,5');
});
