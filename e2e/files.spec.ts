import { expect, test } from './app.ts';

test('a file whose upload had no answer is looked for among the files of its own record', async ({
  app,
  page,
  server,
}) => {
  await app.login();
  await app.open('Scf1100', { screenName: 'Scf1100' });
  await page.getByText('Kavakönlü Gıda').first().click({ delay: 900 });
  await app.press('Ek Dosyalar');
  await expect(page.getByText('Sözleşme.pdf')).toBeVisible();
  await app.press('Dosya Ekle');
  await app.press('Dosya Seç');
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('radio', { name: 'Kütüphaneden Seç' }).click();
  await (await chooser).setFiles('assets/icon.png');
  await expect(page.getByRole('textbox', { name: 'Dosya Adı' })).toHaveValue('icon.png');

  server.set({ fault: { method: 'sis_dosya_ekle', kind: 'cut' } });
  await app.press('Kaydet');
  await app.press('Tamam');
  await app.press('Listeyi Aç');
  await expect(page.getByText('icon.png').last()).toBeVisible();
  for (const { args } of server.calls('sis_dosya_listele'))
    expect(args.filters).toEqual([expect.objectContaining({ field: '_key_list' })]);
});
