import { type App, expect, test } from './app.ts';

async function openList({ page }: App, title: string) {
  if (!(await page.getByText('Belgeler', { exact: true }).isVisible())) {
    await page.getByTestId('info-panel').click();
    await page.getByText('Ana Menüye Dön').click();
  }
  await page.getByText('Belgeler', { exact: true }).click();
  await page.getByText(title, { exact: true }).click();
}

const choose = async ({ page }: App, number: string, entry: string) => {
  await page.getByText(`Fiş: ${number}`).filter({ visible: true }).first().click({ button: 'right' });
  await page.getByTestId(entry).click();
};

/** Saves the open document and tells its number. */
async function save({ page }: App): Promise<string> {
  const saved = page.getByText('Rapor ekranına gidilsin mi?', { exact: true });
  await page.getByTestId('Kaydet').filter({ visible: true }).click();
  // An invoice asks twice, the others once.
  await expect(async () => {
    if (!(await saved.isVisible())) await page.getByTestId('Tamam').click({ timeout: 500 });
    await expect(saved).toBeVisible({ timeout: 500 });
  }).toPass();
  const said = await page.getByText(/kaydedildi. Fiş No: /).innerText();
  await page.getByTestId('Vazgeç').click();
  return /Fiş No: (\S+)/.exec(said)![1]!;
}

test('an offer becomes an order, a dispatch note and an invoice, and each knows where it came from', async ({
  app,
}) => {
  const { page } = app;
  const row = (text: string) => page.getByText(text).filter({ visible: true }).first();
  await app.login();
  await openList(app, 'Teklifler');
  await choose(app, 'TK000004', 'Siparişe Aktar');
  const order = await save(app);

  await openList(app, 'Siparişler');
  await choose(app, order, 'Sevket / Mal Kabul');
  await page.getByTestId('T. Satış').click();
  const note = await save(app);
  await choose(app, order, 'Faturala');
  await expect(page.getByText('Siparişin tamamı sevk edilmiş.')).toBeVisible();

  await openList(app, 'İrsaliyeler');
  await choose(app, note, 'Faturala');
  const invoice = await save(app);
  await choose(app, note, 'Bağlı Sipariş Kalemleri');
  await expect(row(`${order} Alınan`)).toBeVisible();

  await openList(app, 'Faturalar');
  await choose(app, invoice, 'Bağlı İrsaliye Kalemleri');
  await expect(row(`Fiş: ${note}`)).toBeVisible();
});
