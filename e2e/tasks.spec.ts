import { expect, test } from './app.ts';
import { slideRow } from './roads.ts';

test('a task is moved on from its row, the step wants a note, and a new task follows its type', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await app.open('Gts1000');
  await slideRow(app, 'GRV00002', 'right');
  await page.getByRole('button', { name: 'İşlemler' }).last().click();
  await page.getByText('Süreç Değiştir').click();
  // From "Başlandı" a task is completed or given up; it doesn't go back.
  await expect(page.getByText('Bekliyor', { exact: true }).last()).not.toBeInViewport();
  // The server does it, and its answer is lost: the note is wanted all the same.
  server.set({ fault: { kind: 'cut', method: 'gts_toplu_gorev_guncelle' } });
  await page.getByText('Tamamlandı', { exact: true }).last().click();
  await expect(page.getByText('Görüşme Notu Ekle')).toBeVisible();
  expect(server.calls('gts_toplu_gorev_guncelle')).toHaveLength(1);
  await page.goBack();

  await page.getByTestId('action-button').last().click();
  const type = page.getByRole('textbox', { name: 'Görev Tipi' });
  await type.fill('SAT');
  await type.press('Enter');
  await expect(page.getByLabel('Süreç').last()).toContainText('Bekliyor');
  await page.getByRole('textbox', { name: 'Not', exact: true }).fill('Vitrin için ölçü alınacak, 3,5 metre');
  await page.getByRole('button', { name: 'Kaydet' }).click();
  await page.getByRole('button', { name: 'Tamam' }).click();
  // What is missing is named, and nothing was sent.
  await expect(page.getByText('alanlarını doldurunuz!').first()).toBeVisible();
  expect(server.calls('gts_gorev_ekle')).toHaveLength(0);
});
