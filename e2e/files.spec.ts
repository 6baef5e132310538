import { type App, expect, test } from './app.ts';

async function openFiles(app: App): Promise<void> {
  await app.open('Scf1100', { screenName: 'Scf1100' });
  await app.page.getByText('Kavakönlü Gıda').first().click({ delay: 900 });
  await app.press('Ek Dosyalar');
  await app.page.getByText('Sözleşme.pdf').click();
}

test('who may not remove files only looks at them', async ({ app, page }) => {
  await app.login('depo');
  await openFiles(app);
  await expect(page.getByRole('button', { name: 'İncele' })).toBeVisible();
  await expect(page.getByRole('button', { name: 'Sil', exact: true })).toHaveCount(0);
});

test('a file whose upload had no answer is looked for among the files of its own record', async ({
  app,
  page,
  server,
}) => {
  await app.login();
  await openFiles(app);
  await page.getByText('Önizleme').click();
  await expect(page.getByRole('heading', { name: 'Sözleşme.pdf' })).toBeVisible();
  await page.goBack();
  await page.getByText('Fiyat listesi.xls').click();
  const download = page.waitForEvent('download');
  await page.getByText('Önizleme').click();
  expect((await download).suggestedFilename()).toBe('Fiyat listesi.xls');
  await app.press('Dosya Ekle');
  await app.press('Dosya Seç');
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('radio', { name: 'Kütüphaneden Seç' }).click();
  await (await chooser).setFiles('assets/icon.png');
  await expect(page.getByRole('textbox', { name: 'Dosya Adı' })).toHaveValue('icon.png');

  server.set({ fault: { method: 'sis_dosya_ekle', kind: 'cut' } });
  server.set({ fault: { method: 'sis_sistem_zamani_getir', kind: 'html' } });
  await app.press('Kaydet');
  await app.press('Tamam');
  await app.press('Listeyi Aç');
  await expect(page.getByText('icon.png').last()).toBeVisible();
  for (const { args } of server.calls('sis_dosya_listele'))
    expect(args.filters).toEqual([expect.objectContaining({ field: '_key_list' })]);
});
