import { expect, test } from './app.ts';
import { chooseEntry, openDocuments, saveDocument } from './roads.ts';

test('an offer becomes an order, a dispatch note and an invoice, and each knows where it came from', async ({
  app,
}) => {
  const { page } = app;
  const row = (text: string) => page.getByText(text).filter({ visible: true }).first();
  await app.login();
  await openDocuments(app, 'Teklifler');
  await chooseEntry(app, 'TK000004', 'Siparişe Aktar');
  const order = await saveDocument(app);

  await openDocuments(app, 'Siparişler');
  await chooseEntry(app, order, 'Sevket / Mal Kabul');
  await page.getByTestId('T. Satış').click();
  const note = await saveDocument(app);
  await chooseEntry(app, order, 'Faturala');
  await expect(page.getByText('Siparişin tamamı sevk edilmiş.')).toBeVisible();

  await openDocuments(app, 'İrsaliyeler');
  await chooseEntry(app, note, 'Faturala');
  const invoice = await saveDocument(app);
  await chooseEntry(app, note, 'Bağlı Sipariş Kalemleri');
  await expect(row(`${order} Alınan`)).toBeVisible();

  await openDocuments(app, 'Faturalar');
  await chooseEntry(app, invoice, 'Bağlı İrsaliye Kalemleri');
  await expect(row(`Fiş: ${note}`)).toBeVisible();
});
