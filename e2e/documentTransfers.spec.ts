/*
 * Passes one offer along the chain of sales documents. Each step makes the next document from the
 * row menu of an earlier one and needs the number that `saveDocument` returned for it, so the
 * steps can't change places.
 */
import { expect, test } from './app.ts';
import { chooseRowMenuEntry, openDocumentList, saveDocument } from './commonSteps.ts';

test('an offer becomes an order, a dispatch note and an invoice, each linked to the document before it', async ({
  app,
}) => {
  const { page } = app;
  const row = (text: string) => page.getByText(text).filter({ visible: true }).first();
  await app.login();
  await openDocumentList(app, 'Teklifler');
  await chooseRowMenuEntry(app, 'TK000004', 'Siparişe Aktar');
  const order = await saveDocument(app);

  await openDocumentList(app, 'Siparişler');
  await chooseRowMenuEntry(app, order, 'Sevket / Mal Kabul');
  await page.getByTestId('T. Satış').click();
  const note = await saveDocument(app);
  // The whole order has already gone into the dispatch note, so it can't be invoiced directly. The
  // invoice is made from the note instead.
  await chooseRowMenuEntry(app, order, 'Faturala');
  await expect(page.getByText('Siparişin tamamı sevk edilmiş.')).toBeVisible();

  await openDocumentList(app, 'İrsaliyeler');
  await chooseRowMenuEntry(app, note, 'Faturala');
  const invoice = await saveDocument(app);
  await chooseRowMenuEntry(app, note, 'Bağlı Sipariş Kalemleri');
  await expect(row(`${order} Alınan`)).toBeVisible();

  await openDocumentList(app, 'Faturalar');
  await chooseRowMenuEntry(app, invoice, 'Bağlı İrsaliye Kalemleri');
  await expect(row(`Fiş: ${note}`)).toBeVisible();
});
