import { type App, expect, test } from './app.ts';
import { waitForDraftAfter } from './commonSteps.ts';

async function enterCode(app: App, code: string) {
  for (const digit of code) await app.press(digit);
  await app.press('GİRİŞ');
}

test('an operator records the quantity produced, and the work order is completed with it', async ({
  app,
  server,
}) => {
  const { page } = app;
  await app.login('uretim');
  await app.press('Üretim');
  await page.getByText('İş Emirleri').last().click();
  await enterCode(app, '109');
  await expect(page.getByText(/operatör kodu pasif/)).toBeVisible();
  // The next operator scans his badge. The device's keyboard must not cover the keypad.
  await expect(page.getByLabel('OPERATÖR KODU')).toHaveAttribute('inputmode', 'none');
  await app.scan('101');
  await expect(page.getByRole('heading', { name: 'Çağla Gülbükmez · İş Emirleri' })).toBeVisible();
  await app.press('Operatörü Değiştir');
  await enterCode(app, '102');
  await page.getByText('IE-003').click();
  await expect(page.getByRole('heading', { name: 'Ümit Çınarsezen · İş Emri' })).toBeVisible();

  await app.press('Mamül Üretimi');
  await page.getByLabel('Şimdi Üretilen').fill('12');
  // Start and end can't be cleared.
  await expect(page.getByRole('button', { name: 'Temizle' }).filter({ visible: true })).toHaveCount(0);
  // The form shows how many minutes the operator has worked.
  await expect(page.getByText(/^\d dk$/)).toBeVisible();
  await app.press('Kaydet', 'Tamam');
  await page.getByRole('tab', { name: 'Operatör Hareketleri' }).click();
  const movement = page.getByRole('button', { name: 'Operatör Hareketi 2', exact: true });
  for (const text of ['Mamül Üretimi', 'Ofis Başlangıç Seti', '12,00 Adet', 'Ümit Çınarsezen'])
    await expect(movement).toContainText(text);
  await page.getByRole('tab', { name: 'Kalemler' }).click();
  await expect(page.getByText('Gerçek: 36,00')).toBeVisible();

  await app.press('İşlemler');
  await page.getByText('Tamamlandı').click();
  await expect(page.getByLabel('İş Emri Kodu').last()).toHaveValue('IE-003');
  await expect(page.getByLabel('Üretim Emri Kodu')).toHaveValue('UE-002');
  await page.getByRole('tab', { name: 'Sarf' }).click();
  await app.press('Miktarları Kopyala');
  await page.getByText('Miktarları Ana Gerçekleşene Kopyala').click();
  await expect(page.getByLabel(/Gerçekleşen Miktar/).first()).toHaveValue('108');

  // A refused save doesn't complete the order.
  server.set({ fault: { method: 'ure_uretim_is_emri_tamamla', kind: 'refused', text: 'Dönem kapalı.' } });
  await app.press('Kaydet ve Tamamla');
  await expect(page.getByText('Dönem kapalı.').first()).toBeVisible();
  expect(server.calls('ure_is_emri_durum_degistir')).toHaveLength(0);

  await app.press('Kaydet ve Tamamla');
  await expect(page.getByText('IE-002')).toBeVisible();
  await expect(page.getByText('Ofis Başlangıç Seti (Okul açılışı)')).toBeHidden();
  expect(server.calls('ure_is_emri_durum_degistir')).toHaveLength(1);
});

test('an operator’s input is restored after the app was closed', async ({ app }) => {
  const { page } = app;
  const made = page.getByLabel('Şimdi Üretilen');
  const open = async () => {
    await app.login('uretim');
    await app.press('Üretim');
    await page.getByText('İş Emirleri').last().click();
    await enterCode(app, '102');
    await page.getByText('IE-003').click();
    await app.press('Mamül Üretimi');
  };
  await open();
  await made.fill('12');
  await app.press('Kaydet', 'Tamam');
  await app.press('Mamül Üretimi');
  await waitForDraftAfter(app, () => made.fill('7'));
  await open();
  await app.press('Tamam');
  await expect(made).toHaveValue('7');
});

test('a production order is completed once all used lots are entered, and not with an unknown one', async ({
  app,
  server,
}) => {
  const { page } = app;
  await app.login('uretim');
  await app.press('Üretim');
  await page.getByText('Üretim Emirleri').last().click();
  await page.getByText('UE-003').click();
  await app.press('İşlemler');
  await page.getByText('Tamamlandı').click();
  await app.press('Kaydet ve Tamamla');
  const quantity = page.getByRole('textbox', { name: 'Miktar', exact: true });
  const number = page.getByPlaceholder('Seri-Lot Numarası');
  const type = async (count: string, lot: string) => {
    await quantity.click();
    await page.keyboard.type(count);
    await number.fill(lot);
  };
  await type('4', 'PEY-3');
  await number.press('Enter');
  await expect(page.getByText('4 / 10')).toBeVisible();

  // A serial number counts as one piece, also if it is scanned twice.
  await type('1', 'BO20261001');
  await number.press('Enter');
  await number.fill('BO20261001');
  await number.press('Enter');
  await expect(page.getByText('BO20261001: zaten okutuldu.')).toBeVisible();
  await app.press('BO20261001: Kaldır');
  await expect(page.getByText('BO20261001', { exact: true })).toBeHidden();

  await type('6', 'PEY-9');
  await app.press('Bitti');
  await expect(page.getByText('Önce eklenemeyen numarayı', { exact: false })).toBeVisible();
  await app.press('PEY-9: Kaldır');
  await type('6', 'PEY-4');
  await app.press('Bitti');
  await expect(page.getByText('Beyaz Peynir')).toBeHidden();
  await expect.poll(() => server.calls('ure_uretim_emri_durum_degistir').length).toBe(1);
  const [completed] = server.calls('ure_uretim_emri_durum_degistir');
  expect(completed?.args.kart).toMatchObject({
    __serilotlar: [
      { numarasi: 'PEY-3', miktar: '4' },
      { numarasi: 'PEY-4', miktar: '6' },
    ],
  });
  expect(Number(completed?.code)).toBe(200);
});
