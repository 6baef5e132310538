import { expect, test } from './app.ts';

test('an operator records what was made; the order is completed with exactly that', async ({
  app,
  server,
}) => {
  const { page } = app;
  await app.login('uretim');
  await app.press('Üretim');
  await page.getByText('İş Emirleri').last().click();
  for (const digit of '102') await app.press(digit);
  await app.press('GİRİŞ');
  await page.getByText('IE-003').click();

  await app.press('Mamül Üretimi');
  await page.getByLabel('Şimdi Üretilen').fill('12');
  await app.press('Kaydet');
  await page.getByRole('tab', { name: 'Kalemler' }).click();
  await expect(page.getByText('Gerçek: 36,00')).toBeVisible();

  await app.press('İşlemler');
  await page.getByText('Tamamlandı').click();
  await page.getByRole('tab', { name: 'Sarf' }).click();
  await app.press('Miktarları Kopyala');
  await page.getByText('Miktarları Ana Gerçekleşene Kopyala').click();
  await expect(page.getByLabel(/Gerçekleşen Miktar/).first()).toHaveValue('108');

  // A save that is refused completes nothing.
  server.set({ fault: { method: 'ure_uretim_is_emri_tamamla', kind: 'refused', text: 'Dönem kapalı.' } });
  await app.press('Kaydet ve Tamamla');
  await expect(page.getByText('Dönem kapalı.').first()).toBeVisible();
  expect(server.calls('ure_is_emri_durum_degistir')).toHaveLength(0);

  await app.press('Kaydet ve Tamamla');
  await app.press('Tamam');
  await expect(page.getByText('IE-002')).toBeVisible();
  await expect(page.getByText('Ofis Başlangıç Seti (Okul açılışı)')).toBeHidden();
  expect(server.calls('ure_is_emri_durum_degistir')).toHaveLength(1);
});
