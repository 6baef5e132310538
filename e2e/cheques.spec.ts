/*
 * Checks the entry of cheques received from a customer and the list of a cheque's movements. A
 * slip is filled by adding cheques one by one, each in a form of its own that is saved before the
 * next is opened, and then saved as a whole. What a new cheque takes over from the one before,
 * such as its currency or the next serial number, therefore depends on that order.
 */
import { type App, expect, test } from './app.ts';
import { chooseAccount, selectDay, selectOption } from './commonSteps.ts';

/**
 * `.last()` takes the last such button in the page. The same helper thus saves a cheque from its
 * own form and, once that is closed, the whole slip.
 */
const save = ({ page }: App) => page.getByTestId('Kaydet').last().click();
const confirm = ({ page }: App) => page.getByRole('button', { name: 'Tamam', exact: true }).click();

/**
 * Leaves the form open, so that the caller can fill in more fields before `save`. It works only
 * while the new cheque is in lira: with dollars the field is called 'Tutar (USD)' and the exact
 * name finds nothing.
 */
async function addCheque(app: App, due: string, amount: string) {
  const { page } = app;
  await page.getByRole('button', { name: 'YENİ EKLE' }).click();
  await selectDay(app, 'Vade', due);
  await page.getByRole('textbox', { name: 'Tutar', exact: true }).fill(amount);
}

test('three cheques from a customer get consecutive numbers, and are saved once though the answer was lost', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await page.getByText('Banka', { exact: true }).click();
  await page.getByText('Çek ve Senetler').click();
  await page.getByTestId('action-button').click();
  await page.getByText('Çek (Müşteri)').click();
  await chooseAccount(app, '120.003', 'Dağserpen Turizm İşletmeleri A.Ş.');
  await page.getByRole('tab', { name: 'Çek-Senetler' }).click();

  await addCheque(app, '15.01.2027', '12500,55');
  await page.getByRole('textbox', { name: 'Seri No' }).fill('0100099');
  const bank = page.getByRole('textbox', { name: 'Banka Adı' });
  await bank.fill('0902');
  await bank.press('Enter');
  await page.getByRole('button', { name: /00108/ }).click();
  await expect(page.getByRole('textbox', { name: 'Şube Kodu' })).toHaveValue('00108');
  await save(app);
  // Serial number and bank are typed for the first cheque only; the following ones have to get
  // theirs from the cheque before.
  await addCheque(app, '15.02.2027', '12500,55');
  await save(app);
  await addCheque(app, '15.03.2027', '12500,5');
  await save(app);
  const last = page.getByRole('button', { name: 'Çek-Senet 3', exact: true });
  // Counting on from 0100099 gives 0100100 and 0100101, with the leading zero kept.
  await expect(last).toContainText('0100101');
  await expect(last).toContainText('Kavakönlü Yatırım Bankası');
  // Twice 12 500,55 and once 12 500,50.
  await expect(page.getByText('Toplam: 37 501,60 ₺')).toBeVisible();

  server.set({ fault: { method: 'bcs_cs_bordro_ekle', kind: 'cut' } });
  await save(app);
  await confirm(app);
  await expect(page.getByText(/ama kayıt yapılmış/)).toBeVisible();
  await expect(last).toBeHidden();
  await expect(page.getByText('Seri No: 0100101')).toBeVisible();
  // The lost answer must lead to a search for the saved slip, not to a second call, which could
  // store the cheques twice.
  expect(server.calls('bcs_cs_bordro_ekle')).toHaveLength(1);
});

test('a new cheque has the currency of the one before, and shows it beside its amount', async ({ app }) => {
  const { page } = app;
  const amount = (title: string) => page.getByRole('textbox', { name: title, exact: true });
  await app.login();
  await app.openScreen('Bcs2101', { mod: 'New', parameters: { turu: 'CG', kalemturu: 'CEK_MST' } });
  await chooseAccount(app, '120.003', 'Dağserpen Turizm İşletmeleri A.Ş.');
  await page.getByRole('tab', { name: 'Çek-Senetler' }).click();
  await addCheque(app, '15.01.2027', '1250,5');
  await page.getByRole('textbox', { name: 'Seri No' }).fill('0100099');
  await selectOption(app, 'Döviz', 'USD');
  await expect(amount('Tutar (USD)')).toHaveValue('1 250,50');
  await save(app);
  await page.getByRole('button', { name: 'YENİ EKLE' }).click();
  // The field's name shows that the currency was taken over; the amount must not be.
  await expect(amount('Tutar (USD)')).toHaveValue('');
  await selectOption(app, 'Döviz', 'TL');
  await expect(amount('Tutar')).toBeVisible();
});

test('a cheque’s movements show that it was received, handed to the bank, and bounced', async ({ app }) => {
  const { page } = app;
  await app.login();
  await app.openScreen('Bcs2000');
  await expect(page.getByTestId('0048212')).toContainText('Karşılıksız');
  await page.getByTestId('0048212').click();
  // Each key is the test id of a slip, each value a text its row must show: receipt, handing to
  // the bank, and the reason for the bounce.
  for (const [slip, text] of Object.entries({
    CS000001: 'Çek Giriş',
    CS000002: 'Bankaya Tahsile',
    CS000004: 'Hesap bakiyesi yetersiz',
  }))
    await expect(page.getByTestId(slip)).toContainText(text);
});
