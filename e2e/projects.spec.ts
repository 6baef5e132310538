import { expect, test } from './app.ts';

test('a project’s tabs load their records when they are first opened, and an invoice opens read-only', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await page.getByText('Projeler', { exact: true }).click();
  await page.getByText('Proje Kartları').click();
  await page.getByTestId('PRJ-001').click();
  await expect(page.getByText('[PRJ-001] - Sahil Otel oda donanımı')).toBeVisible();
  await expect(page.getByTestId(/^PF/).first()).toBeVisible();
  expect(server.calls('scf_fatura_listele')).toEqual([]);

  await page.getByRole('tab', { name: 'FATURA' }).click();
  const invoice = page.getByTestId(/^YLD/).first();
  await expect(invoice).toBeVisible();
  await page.getByRole('tab', { name: 'HAREKETLER' }).click();
  await page.getByRole('tab', { name: 'FATURA' }).click();
  await expect(invoice).toBeVisible();
  const asked = server.calls('scf_fatura_listele').map(call => call.args.offset);
  expect(new Set(asked).size).toBe(asked.length);

  await invoice.click();
  await expect(page.getByRole('heading', { name: 'Fatura' }).last()).toBeVisible();
  await expect(page.getByRole('button', { name: 'Kaydet' })).toBeHidden();
});
