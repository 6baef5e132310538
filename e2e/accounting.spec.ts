/*
 * Takes one accounting slip through the browser, from entry to lookup. A debit line, partly
 * assigned to a cost centre, is followed by a credit line that is one hundredth short, so the slip
 * is refused until the amount is corrected. The slip number, read from the recorded server call,
 * links both halves: it has to turn up in the list of slips and among the movements of account
 * 770.03.
 */
import { type App, expect, test } from './app.ts';

async function addLine({ page }: App, account: string, side: string, amount: string) {
  await page.getByRole('button', { name: 'YENİ EKLE' }).click();
  const code = page.getByRole('textbox', { name: 'Muhasebe Hesabı' });
  await code.fill(account);
  await code.press('Enter');
  await page.getByRole('textbox', { name: side, exact: true }).fill(amount);
}
/**
 * Several open forms can each have this button, and the last visible one is taken. Two calls in a
 * row therefore finish the line first, then submit the slip.
 */
const save = ({ page }: App) => page.getByTestId('Kaydet').filter({ visible: true }).last().click();

test('an accounting slip is saved only if debit and credit are equal, and is found among its account’s movements', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await page.getByText('Muhasebe', { exact: true }).click();
  await page.getByText('Muhasebe Fişleri').click();
  await page.getByTestId('action-button').click();
  await page.getByText('Mahsup Fişi', { exact: true }).last().click();
  await page.getByRole('tab', { name: 'Kalemler' }).click();

  await addLine(app, '770.03', 'Borç', '1000');
  await page.getByRole('tab', { name: 'Masraf Dağılımı' }).click();
  await page.getByRole('button', { name: 'YENİ EKLE' }).last().click();
  const centre = page.getByRole('textbox', { name: 'Masraf Merkezi' });
  await centre.fill('MM005');
  await centre.press('Enter');
  await page.getByRole('textbox', { name: 'Oran (%)' }).fill('60');
  await save(app);
  await expect(page.getByRole('button', { name: 'Masraf Dağılımı 1', exact: true })).toContainText(
    'Oran: % 60,00',
  );
  await save(app);

  await addLine(app, '320.01', 'Alacak', '999,99');
  // Debit 1000 against credit 999,99 leaves 0,01, so submitting the whole slip must bring up the
  // alert.
  await save(app);
  await save(app);
  await expect(page.getByRole('alert')).toHaveText('Alacak ve borç miktarı eşit olmalıdır!');
  await page.getByRole('button', { name: 'Kalem 2', exact: true }).click();
  await page.getByRole('textbox', { name: 'Alacak', exact: true }).fill('1000');
  await save(app);
  await save(app);
  await page.getByRole('button', { name: 'Tamam' }).click();
  await page.getByRole('button', { name: 'Vazgeç' }).click();
  // The slip was submitted twice but may reach the server once: the unequal attempt has to be
  // stopped in the app.
  expect(server.calls('muh_muhasebefisi_ekle')).toHaveLength(1);
  const { fisno } = (server.calls('muh_muhasebefisi_ekle')[0]!.args as any).kart;
  await expect(page.getByTestId(fisno)).toContainText('1 000,00');

  await app.openScreen('Muh1000');
  const search = page.getByPlaceholder('Arama yap').filter({ visible: true });
  await search.fill('haberleşme');
  await search.press('Enter');
  await page.getByTestId('770.03').click();
  await expect(page.getByRole('heading', { name: 'Muhasebe Hesap Hareketleri' })).toBeVisible();
  await page.getByTestId(fisno).filter({ visible: true }).click();
  await page.getByRole('tab', { name: 'Kalemler' }).filter({ visible: true }).click();
  await expect(page.getByRole('button', { name: 'Kalem 2', exact: true })).toContainText('Yurtiçi Satıcılar');
});
