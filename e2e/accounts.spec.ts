/*
 * Follows users with different rights from the list of accounts into what a customer's row offers.
 * The tests start with the same helper and work on customer 120.003. The default user checks
 * search, filtering, recovery from a lost network and the handover to a map service; the user
 * "satis" checks where amounts are hidden, then the account card and the notes. Checks that
 * something is absent come after a wait for something that must be present, since an unloaded page
 * would pass them too.
 */
import { type App, expect, test } from './app.ts';

/** Logs in and opens the list of accounts. */
async function openAccounts(app: App, user?: string) {
  // Without a user the argument is undefined, so `login` falls back to its own default, "demo".
  await app.login(user);
  await app.page.getByTestId('homepage-search').click();
  await app.page.getByRole('searchbox').fill('Cari Kartlar');
  await app.page.getByRole('button', { name: 'Cari Kartlar', exact: true }).click();
}

// The directions link at the end of the first test has this position rounded to six decimals:
// 41.0082376 becomes 41.008238 and 28.9783589 becomes 28.978359.
test.use({ permissions: ['geolocation'], geolocation: { latitude: 41.0082376, longitude: 28.9783589 } });

test('a salesperson searches a customer, reads balance and movements, and gets directions to the address', async ({
  app,
}, info) => {
  const { page } = app;
  const opened: string[] = [];
  // Set on the context, not the page, so that it also catches a map opened in a new tab. The empty
  // answer keeps the test off the real site.
  await page.context().route('https://www.google.com/**', route => {
    opened.push(route.request().url());
    return route.fulfill({ body: '' });
  });
  await openAccounts(app);
  await page.getByRole('textbox', { name: 'Ara' }).fill('dağserpen turizm');
  await page.keyboard.press('Enter');
  const customer = page.getByTestId('120.003');
  await expect(customer).toContainText(/\d,\d\d\s₺ \(B\)/);
  await expect(page.getByTestId('120.001')).toBeHidden();

  await customer.click();
  const invoice = page.getByTestId('FT000003');
  await expect(invoice).toContainText('915,35 ₺');
  await info.attach('movements', { body: await page.screenshot(), contentType: 'image/png' });
  await page.getByRole('button', { name: 'Filtreler' }).click();
  await page.getByLabel('Fiş No').fill('CH');
  await page.getByRole('button', { name: 'Uygula' }).click();
  await expect(page.getByTestId('CH000001')).toBeVisible();
  await expect(invoice).toBeHidden();

  // Without a network the rows stay, and loading can be tried again.
  await page.context().setOffline(true);
  await page.getByRole('button', { name: 'Fiş No: CH, filtreyi kaldır' }).click();
  const again = page.getByRole('button', { name: 'Tekrar Dene' });
  await expect(again).toBeVisible();
  await page.context().setOffline(false);
  // The filter had hidden this invoice, so its return proves that the rows were really loaded
  // anew.
  await again.click();
  await expect(invoice).toBeVisible();

  await page.keyboard.press('Escape');
  await customer.click({ button: 'right' });
  await page.getByRole('button', { name: 'Haritada Göster' }).click();
  await page.getByRole('button', { name: /Fatura Adresi.*Yol tarifi/ }).click();
  await page.getByRole('button', { name: 'Google Haritalar Uygulaması ile aç' }).click();
  // Polls because the request may come after the click has returned. The array has one element, so
  // a second request would fail the test.
  await expect
    .poll(() => opened)
    .toEqual([
      expect.stringMatching(/origin=41\.008238,28\.978359&destination=36\.\d+,30\.\d+&travelmode=driving/),
    ]);
});

test('a user without the right to see amounts finds them only inside a slip, not in lists', async ({
  app,
}) => {
  const { page } = app;
  await openAccounts(app, 'satis');
  // Exactly two decimals: exchange rates have four.
  const amount = page.getByText(/\d,\d\d(?!\d)/);
  const customer = page.getByTestId('120.003');
  await expect(customer).toBeVisible();
  // Counts hidden matches as well, so no amount may be anywhere in the page. The row must be
  // visible first, or an empty list would pass.
  await expect(amount).toHaveCount(0);
  await customer.click({ button: 'right' });
  await expect(page.getByRole('button', { name: 'Cari Hesap Hareketleri' })).toBeVisible();
  await expect(page.getByRole('button', { name: 'Cari Hesap Durumu' })).toHaveCount(0);
  await page.getByRole('button', { name: 'Cari Hesap Hareketleri' }).click();
  await expect(page.getByTestId('FT000003')).toBeVisible();
  await expect(amount).toHaveCount(0);
  await expect(page.getByRole('button', { name: 'Raporlar' })).toHaveCount(0);

  await page.getByTestId('CH000001').click();
  await page.getByRole('tab', { name: 'Kalemler' }).click();
  await page.getByRole('button', { name: 'Kalem 1', exact: true }).click();
  // Without `exact`, a heading "Kalemler" would match too.
  await expect(page.getByRole('heading', { name: 'Kalem', exact: true })).toBeVisible();
  await expect(amount.filter({ visible: true }).first()).toHaveText('12 500,00');
});

test('a customer’s row leads to the account card, and to conversation notes that are saved for that customer', async ({
  app,
}) => {
  const { page } = app;
  await openAccounts(app, 'satis');
  const customer = page.getByTestId('120.003');
  await customer.click({ button: 'right' });
  await page.getByRole('button', { name: 'Düzenle' }).click();
  await expect(page.getByRole('button', { name: 'Kaydet' })).toBeVisible();
  await page.getByRole('button', { name: 'Geri' }).click();

  await customer.click({ button: 'right' });
  await page.getByRole('button', { name: 'Görüşme Notları' }).click();
  await page.getByRole('button', { name: 'Ekle' }).click();
  await page.getByRole('textbox', { name: 'Görüşme Notu' }).fill('Yeni raf istiyor');
  await page.getByRole('button', { name: 'Kaydet' }).click();
  await page.getByRole('button', { name: 'Tamam' }).click();
  // The row's test id is the text of the note; the customer's code inside it shows whom the note
  // was saved for.
  await expect(page.getByTestId('Yeni raf istiyor')).toContainText('120.003');
});
