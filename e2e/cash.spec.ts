/*
 * Checks what the cash screens show to users with different rights, and what a cash slip in a
 * foreign currency saves. The rights come from the name given to the login: the same kind of list
 * is opened by users who may see all, no balances, or no invoice amounts. The last test holds back
 * the exchange rate, so that its answer arrives in the middle of typing, and compares the saved
 * amounts with the typed one.
 */
import { expect, test } from './app.ts';

test('a cash box’s row leads to its movements and its statement', async ({ app }) => {
  const { page, server } = app;
  await app.login();
  await page.getByText('Kasa', { exact: true }).click();
  await page.getByText('Kasa Kartları').click();
  const box = page.getByTestId('K01');
  await expect(box).toContainText('42 470,50 ₺ (B)');
  await box.click();
  await expect(page.getByText('Merkez Kasa', { exact: true })).toBeVisible();
  await expect(page.getByTestId('KS000001')).toContainText('Açılış (Borç)');
  const { params } = server.calls('scf_kasakart_hareket_listele').at(-1)!.args as any;
  // The movements start at the first of January. The year is left open because this test sets no
  // clock.
  expect(params).toMatchObject({ tarihbaslangic: expect.stringMatching(/-01-01$/), ceksenet: 'True' });

  await page.getByRole('button', { name: 'Yazdır' }).click();
  await page.getByText('Kasa Hesap Ekstresi', { exact: true }).click();
  await expect(page.getByRole('heading', { name: 'Kasa Hesap Ekstresi' })).toBeVisible();
});

test('a user without the right to see balances sees the movements of a cash box, but not its balance', async ({
  app,
}) => {
  const { page } = app;
  await app.login('satis');
  await app.openScreen('Scf3000');
  const box = page.getByTestId('K01');
  await expect(box).toContainText('Merkez Kasa');
  await expect(box).not.toContainText('₺');
  await box.click();
  // Amounts in and out, without the balance after them.
  await expect(page.getByTestId('KS000001')).toHaveText(/:\s25\s000,00\sTL.*:\s0,00\sTL[^,]*$/);
});

test('a user who sees no amounts of invoices sees none in their payments either', async ({ app }) => {
  const { page } = app;
  await app.login('depo');
  await app.openScreen('Scf2220');
  await page.getByText('Toptan Satış').first().click({ button: 'right' });
  await page.getByText('Ödemeler', { exact: true }).click();
  await expect(page.getByRole('heading', { name: 'Fatura Ödemeleri' })).toBeVisible();
  // Wait for a loaded payment first: on a list that is still empty, the check for missing amounts
  // would pass without proving anything.
  await expect(page.getByTestId('list-page').last()).toContainText('Vade:');
  await expect(page.getByTestId('list-page').last()).not.toContainText(/\d,\d\d/);
});

test('an amount typed in lira while the exchange rate is being fetched is saved in lira', async ({ app }) => {
  const { page, server } = app;
  const field = (name: string) => page.getByRole('textbox', { name, exact: true }).filter({ visible: true });
  await app.login();
  await page.getByText('Kasa', { exact: true }).click();
  await page.getByText('Kasa Fişleri', { exact: true }).click();
  await page.getByTestId('action-button').click();
  await page.getByText('(TAH) Cari Hesap Tahsilat').click();
  await field('Cari Kart').fill('120.003');
  await field('Cari Kart').press('Enter');
  // Held before the currency is chosen, since that choice is what asks for the rate.
  const release = server.hold('sis_doviz_kuru_getir');
  await page.getByRole('combobox', { name: 'Döviz', exact: true }).click();
  await page.getByText('USD', { exact: true }).last().click();
  // The exchange rate arrives between two keys.
  await field('Tutar (Cari)').pressSequentially('640');
  release();
  // Only once the rate is there does typing go on. The keys go to whatever has the focus, so '640'
  // and '0,00' join to 6400,00 only if the arriving rate leaves field, text and cursor alone.
  await expect(field('Döviz Kuru')).not.toHaveValue('');
  await page.keyboard.type('0,00');
  await app.press('Kaydet');
  const question = page.getByRole('dialog');
  // Any amount from 100,00 to 199,99 dollars matches, which allows rates from just over 32 up to
  // 64. The flag `s` lets `.*` run across line breaks.
  await expect(question).toContainText(
    /Dağserpen Turizm İşletmeleri A\.Ş\.\s*Tutar: 1\d\d,\d\d\s\$.*Fiş Türü: Cari Hesap Tahsilat/s,
  );
  await app.press('Tamam');
  await expect(page.getByRole('button', { name: 'Hızlı Yazdır' })).toBeVisible();
  const { kart } = server.calls('scf_kasaislemleri_ekle').at(-1)!.args as any;
  // The lira amount must be exactly the one typed; the dollars are derived from it, at a rate of
  // 40 for instance 160, and may differ by rounding.
  expect(Number(kart.borc_cari)).toBe(6400);
  expect(Number(kart.borc)).toBeCloseTo(6400 / Number(kart.dovizkuru), 2);
});
