import { barcode } from '../demo-server/inventedNames.ts';
import { expect, test } from './app.ts';
import { enterBarcodes, openNewInvoice, waitForRender } from './commonSteps.ts';

test('the price check shows the product scanned last, and a product’s movements lead to their document', async ({
  app,
}) => {
  const { page, server } = app;
  server.set({ parameters: { 'scf.fiyatgor.gorsel': 'fiyat3' } });
  await app.login();
  await page.getByText('Stok', { exact: true }).click();
  // Scan while the screen's code is still being loaded.
  await page.route('**/*.js', route => setTimeout(() => route.continue(), 400));
  await page.getByText('Fiyat Gör', { exact: true }).click();
  await page.keyboard.type('2000042000035\n', { delay: 60 });
  await expect(page.getByRole('heading', { name: 'Defter Düz 100 Yaprak (Adet)' })).toBeVisible();
  await page.unroute('**/*.js');

  const release = server.hold('scf_barkod_okut', 1);
  const slow = page.waitForResponse(one => !!one.request().postData()?.includes('2000042000011'));
  await app.scan('2000042000011', '2000042000042');
  await expect(page.getByRole('heading', { name: 'Kurşun Kalem HB (Adet)' })).toBeVisible();
  await expect(page.getByText('7,20 ₺', { exact: true })).toBeVisible();
  // The dealers' price is stored without VAT, but shown with it.
  await expect(page.getByText('Bayi: 10,80 ₺', { exact: true })).toBeVisible();
  release();
  await (await slow).finished();
  await waitForRender(app);
  await expect(page.getByRole('heading', { name: 'Kurşun Kalem HB (Adet)' })).toBeVisible();

  // The price is shown before the campaigns are known.
  server.set({ fault: { method: 'scf_fiyatkart_listele', kind: 'silent' } });
  await app.scan('2000042000011');
  await expect(page.getByText(/^Kampanyaya bakılıyor/)).toBeVisible();
  await expect(page.getByText(/₺$/).first()).toBeVisible();

  await page.getByRole('button', { name: 'Geri' }).click();
  await page.getByText('Stok Kartları', { exact: true }).click();
  // With a product group chosen, a scanned barcode still goes into the search, which says that only the group
  // was searched.
  await page.getByRole('button', { name: '▼ Kırtasiye' }).click();
  await expect(page.getByRole('button', { name: '▲ Kırtasiye' })).toBeVisible();
  await app.scan('2000042000196');
  await expect(page.getByText('Yalnız seçili grupta arandı.')).toBeVisible();
  await app.scan('2000042000011');
  await page.getByTestId('KRT-001').click();
  await page.getByRole('tab', { name: 'FATURA' }).click();
  await page.getByTestId('FT000016').click();
  await expect(page.getByRole('heading', { name: 'Fatura - Mal Alım' })).toBeVisible();
});

test('the price check shows the first price if the company has chosen none for it', async ({ app }) => {
  app.server.set({ replyVariants: ['parameters'] });
  await app.login();
  await app.openScreen('Scf2103');
  await app.scan(barcode(1));
  await expect(app.page.getByText('38,00 ₺', { exact: true })).toBeVisible();
});

test('a barcode scanned on a screen that takes none is reported', async ({ app }) => {
  const { page } = app;
  await app.login('depo');
  await app.openScreen('Scf2320');
  await expect(page.getByRole('heading', { name: 'Stok Depo Miktarları' })).toBeVisible();
  await app.scan('2000042000011');
  await expect(page.getByText(/^2000042000011: .*kod işlenmedi/)).toBeVisible({ timeout: 8000 });
});

test('a serial number scanned while its screen is opening is opened there', async ({ app }) => {
  const { page, server } = app;
  await app.login('depo');
  await page.getByText('Stok', { exact: true }).click();
  const release = server.hold('*');
  await page.getByText('Hızlı Seri Güncelleme').click();
  await expect(page.getByText(/Yükleniyor/)).toBeVisible();
  await app.scan('BO20261002');
  release();
  await expect(page.getByRole('textbox', { name: 'Numarası' })).toHaveValue('BO20261002');
});

test('a product scanned while the list of products is opening is found there', async ({ app }) => {
  const { page } = app;
  await app.login('depo');
  await page.getByText('Stok', { exact: true }).click();
  await page.route('**/*.js', route => setTimeout(() => route.continue(), 400));
  await page.getByText('Stok Kartları', { exact: true }).click();
  await app.scan(barcode(4));
  await expect(page.getByTestId('KRT-004')).toBeVisible();
  await expect(page.getByTestId('KRT-001')).toBeHidden();
});

test('a barcode scanned while the user is asked about another product’s warehouses is asked about next', async ({
  app,
}) => {
  const { page, server } = app;
  await page.addInitScript(() => localStorage.setItem('@erp:isDepoMiktarScreenDefaultEnabled', 'true'));
  await app.login();
  await openNewInvoice(app);
  await enterBarcodes(app, [barcode(1)]);
  await expect(page.getByRole('heading', { name: 'Stok Depo Miktarları' })).toBeVisible();
  await app.scan(barcode(2));
  for (const code of ['KRT-001', 'KRT-002']) {
    await expect(page.getByText(`${code} · Adet`)).toBeVisible();
    await app.press('Arttır', /^Tamam/);
  }
  await expect(page.getByRole('button', { name: /^2\. / }).first()).toBeVisible();
  expect(server.calls('tsifm_kalem_ekle')).toHaveLength(2);
});
