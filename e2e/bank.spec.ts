import { expect, test } from './app.ts';

test('a transfer that came in is booked, and stands in the movements of its account', async ({ app }) => {
  const { page, server } = app;
  const field = (name: string) => page.getByRole('textbox', { name, exact: true }).filter({ visible: true });
  const press = (name: string) =>
    page.getByRole('button', { name, exact: true }).filter({ visible: true }).last().click();
  await app.login();
  await page.getByText('Banka', { exact: true }).click();
  await page.getByText('Banka Fişleri').click();
  await page.getByTestId('action-button').click();
  await page.getByTestId('Gelen Havale').click();
  await expect(page.getByRole('heading', { name: 'Gelen Havale' })).toBeVisible();
  await page.getByRole('tab', { name: 'Kalemler' }).click();
  await press('YENİ EKLE');
  await field('Banka Hesabı').fill('B03');
  await field('Banka Hesabı').press('Enter');
  await expect(page.getByText('Dolar Hesabı Çarşı Şubesi')).toBeVisible();
  await expect(field('Döviz Kuru')).not.toHaveValue('1,0000');
  await field('Cari Kart Kodu').fill('120.003');
  await field('Cari Kart Kodu').press('Enter');
  await field('Borç').fill('250');
  await field('Borç').press('Enter');
  await expect(field('Tutar (Cari)')).toHaveValue('250,00');
  await press('Kaydet');
  await expect(page.getByText('Dolar Hesabı / Çarşı Şubesi')).toBeVisible();

  server.set({ fault: { method: 'bcs_banka_fisi_ekle', kind: 'refused', text: 'Dönem kapalı.' } });
  await press('Kaydet');
  await press('Tamam');
  await expect(page.getByRole('alert').filter({ hasText: 'Dönem kapalı.' })).toBeVisible();
  await expect(page.getByText('Dolar Hesabı / Çarşı Şubesi')).toBeVisible();
  await press('Kaydet');
  await press('Tamam');
  await expect(page.getByTestId('BF000015')).toContainText('Gelen Havale');

  await app.open('Bcs1000');
  await page.getByTestId('B03').click();
  const movement = page.getByTestId('BF000015').last();
  await expect(movement).toContainText('250,00 (B)');
  await movement.click();
  await expect(page.getByRole('heading', { name: 'Banka Fişi Bilgileri' })).toBeVisible();
  await expect(field('Fiş No')).toHaveValue('BF000015');
});
