/*
 * Tests entering, saving and viewing records in forms, with scanned barcodes, failed saves and
 * data that arrives late. The tests sign in, either through openFrom or directly, and open a form
 * by menu or screen name. Saving a nested form takes several presses on the same button, one for
 * each level, before a question is confirmed. The layout tests delay calls or scripts and compare
 * field positions before and after, since a field that moves makes a tap miss.
 */
import { type App, expect, test } from './app.ts';
import { waitForRender } from './commonSteps.ts';

/**
 * Signs in and clicks through the menu texts in order. It takes the last match because a text may
 * occur more than once in the page.
 */
async function openFrom(app: App, ...path: string[]) {
  await app.login();
  for (const name of path) await app.page.getByText(name, { exact: true }).last().click();
}
const saveButton = ({ page }: App) => page.getByTestId('Kaydet').last();
const confirm = ({ page }: App) => page.getByRole('button', { name: 'Tamam' }).click();

test('a slip with a new line keeps its input after a refused and a failed save, and can then be saved', async ({
  app,
}) => {
  const { page, server } = app;
  await openFrom(app, 'Cari Hesaplar', 'Cari Hesap Fişleri');
  await page.getByText('CH000002').click();
  await page.getByRole('tab', { name: 'Kalemler' }).click();
  await page.getByRole('button', { name: 'YENİ EKLE' }).click();
  const account = page.getByRole('textbox', { name: 'Cari Kart' });
  await account.fill('120.003');
  // Leaving the field makes the app look up the account, whose name is awaited before the amount
  // is entered.
  await account.press('Tab');
  await expect(page.getByText('Dağserpen Turizm')).toBeVisible();
  await page.getByRole('textbox', { name: 'Alacak', exact: true }).fill('1250,5');
  // With the line open, this press only takes it over into the list, where the input 1250,5
  // appears as 1 250,50. The next press saves the slip and asks for confirmation.
  await saveButton(app).click();
  await expect(page.getByRole('button', { name: 'Kalem 2', exact: true })).toContainText('1 250,50');

  server.set({ fault: { method: 'scf_carihesap_fisi_guncelle', kind: 'refused', text: 'Dönem kapalı.' } });
  await saveButton(app).click();
  // The question says whether money came in or went out.
  await expect(page.getByRole('dialog')).toContainText('Nakit Tahsilat');
  await confirm(app);
  await expect(page.getByRole('alert').filter({ hasText: 'Dönem kapalı.' })).toBeVisible();

  server.set({ fault: { method: 'scf_carihesap_fisi_guncelle', kind: 'html' } });
  await saveButton(app).click();
  await confirm(app);
  // The filter leaves out the alert of the refused save, which could otherwise satisfy this check
  // before the new failure is reported.
  await expect(page.getByRole('alert').filter({ hasNotText: 'Dönem kapalı.' })).toBeVisible();
  // Both failures must leave the new line in the form, because the third save sends it without any
  // new input.
  await expect(page.getByRole('button', { name: 'Kalem 2', exact: true })).toContainText('1 250,50');

  await saveButton(app).click();
  await confirm(app);
  await page.getByRole('button', { name: 'Vazgeç' }).click(); // No report.
  await expect(page.getByText('3 050,50')).toBeVisible();
});

test('unknown barcodes stay listed with their quantity, and are mentioned when the document is saved', async ({
  app,
}) => {
  const { page } = app;
  await openFrom(app, 'Belgeler', 'Faturalar');
  await page.getByTestId('action-button').click();
  await page.getByText('[1] Mal Alım').click();
  await page.getByRole('tab', { name: 'Kalemler' }).click();
  // The quantity is set before scanning and belongs to the first code, which is why the unknown
  // one is listed as '999777 × 3'.
  await page.getByRole('textbox', { name: 'Miktar' }).fill('3');
  await page.getByRole('textbox', { name: 'Barkod' }).click();
  // The question about the unknown code is answered only after all three scans. The two known
  // codes that follow it must still be added.
  await app.scan('999777', '2000042000011', '2000042000028');
  await page.getByRole('button', { name: 'Vazgeç' }).click(); // No new stock card for it.
  await expect(page.getByText('999777 × 3')).toBeVisible();
  await expect(page.getByText('KRT-001')).toBeVisible();
  await expect(page.getByText('KRT-002')).toBeVisible();
  await saveButton(app).click();
  await expect(page.getByText(/Belgeye eklenemeyen kodlar var:\s+999777/)).toBeVisible();
});

test('a product with a generated barcode is saved once though the answer was lost', async ({ app }) => {
  const { page, server } = app;
  await openFrom(app, 'Stok', 'Stok Kartları');
  await page.getByTestId('action-button').click();
  await page.getByText('Ticari Mal', { exact: true }).click();
  await page.getByRole('tab', { name: 'Birimler' }).click();
  await page.getByRole('button', { name: 'Birim 1', exact: true }).click();
  await page.getByRole('tab', { name: 'Barkodlar' }).click();
  await page.getByRole('button', { name: 'YENİ EKLE' }).last().click();
  const code = page.getByRole('textbox', { name: 'Barkod', exact: true });
  await expect(code).toBeVisible();
  await app.scan('8690000000017');
  await expect(code).toHaveValue('8690000000017');
  // Each scan ends with Return, which must not move the focus to the next field.
  await code.click();
  // The whole value is compared, so each scan has to replace the former code, not add to it. The
  // second code has letters and a hyphen, so the field can't be limited to digits.
  for (const next of ['8690000000024', 'KUPA-1']) {
    await app.scan(next);
    await expect(code).toHaveValue(next);
  }
  // Had a scan moved the focus, the next code could have ended up in another field such as this
  // one.
  await expect(page.getByRole('textbox', { name: 'Ondalık' })).toHaveValue('0');
  await page.getByRole('button', { name: 'Barkod üret' }).click();
  // A generated code has 13 digits and starts with 2.
  await expect(code).toHaveValue(/^2\d{12}$/);
  // Each press goes up one level: the first returns from the barcode to its unit, the second to
  // the product. Only then does a press try to save the product itself.
  await saveButton(app).click();
  await expect(page.getByRole('button', { name: 'Barkod 1', exact: true })).toBeVisible();
  await saveButton(app).click();
  await expect(page.getByRole('button', { name: 'YENİ EKLE' })).toBeVisible();

  // The app scrolls to the tab and field that is missing.
  await saveButton(app).click();
  await page.getByRole('textbox', { name: 'Açıklama' }).fill('Çini Kupa');
  server.set({ fault: { method: 'scf_stokkart_ekle', kind: 'cut' } });
  await saveButton(app).click();
  await confirm(app);
  await expect(page.getByText(/ama kayıt yapılmış: .*Çini Kupa/)).toBeVisible();
  await expect(page.getByRole('textbox', { name: 'Açıklama' })).toBeHidden();
  // The app must find the saved product by looking for it. Sending it again would create a second
  // card.
  expect(server.calls('scf_stokkart_ekle')).toHaveLength(1);
});

test('a document opened for viewing begins with customer and total, and has no empty fields', async ({
  app,
}) => {
  const { page } = app;
  await openFrom(app, 'Belgeler', 'Faturalar');
  await page.getByText('Fiş: FT000060').click({ button: 'right' });
  await app.press('İncele');
  const [whom, total, number] = ['_key_scf_carikart', 'net', 'fisno'].map(name =>
    page.getByTestId(`${name}-readonly`),
  );
  await expect(total!).toHaveText('847,50 TL');
  await expect(page.getByText('Kavakönlü Gıda Pazarlama A.Ş.', { exact: true })).toBeVisible();
  // Reads the vertical positions in the expected order. Heights of 120, 180 and 240 equal their
  // sorted copy, while 180, 120 and 240 don't. toSorted returns a new array; sorting in place
  // would compare the array with itself and pass in any case.
  const heights = await Promise.all([whom, total, number].map(async one => (await one!.boundingBox())!.y));
  expect(heights).toEqual(heights.toSorted((a, b) => a - b));
  // The amount and name checked above show that the document has loaded, so these counts of zero
  // aren't met by an empty page.
  await expect(page.getByRole('main').getByRole('textbox')).toHaveCount(0);
  await expect(page.getByText('Belge No', { exact: true })).toHaveCount(0);
});

test('a name that arrives late doesn’t move the fields of a form', async ({ app }) => {
  const { page, server } = app;
  await app.login();
  // Both holds must exist before the screen opens, or the name of the cash box could arrive before
  // the first position is measured.
  const tellBox = server.hold('scf_kasakart_getir');
  const tellAccount = server.hold('scf_carikart_listele');
  await app.openScreen('Scf3101', { mod: 'New' });
  const amount = page.getByRole('textbox', { name: 'Tutar', exact: true });
  const top = async () => (await amount.boundingBox())!.y;
  const account = page.getByRole('textbox', { name: 'Cari Kart' });
  await account.pressSequentially('120.046');
  const before = await top();
  // Confirms that the position was measured while the name was still missing.
  await expect(page.getByText('Merkez Kasa')).toBeHidden();
  tellBox();
  await expect(page.getByText('Merkez Kasa')).toBeVisible();
  // Demands exact equality, so even a shift by one pixel fails.
  expect(await top()).toBe(before);
  await account.press('Tab');
  tellAccount();
  await expect(page.getByText('Işıl Taşılgaz')).toBeVisible();
  expect(await top()).toBe(before);
});

test('the field after a name that is too long for its own field opens at the first tap', async ({ app }) => {
  const { page } = app;
  await app.login();
  await app.openScreen('Scf1101', { mod: 'New' });
  await page.getByRole('textbox', { name: 'Ünvanı' }).fill('Kavakönlü Gıda Pazarlama ve Dış Ticaret A.Ş.');
  // The position is read once, right after this wait. Measured before the long name was drawn, it
  // could be out of date.
  await waitForRender(app);
  const { x, y } = (await page.getByRole('combobox', { name: 'Kayıt Türü' }).boundingBox())!;
  // Taps the raw coordinates once. A locator's own tap would wait for the field to stop moving,
  // and so hide the shift that this test looks for.
  await page.touchscreen.tap(x + 60, y + 10);
  await expect(page.getByRole('radio', { name: 'Kuruluş' })).toBeVisible();
});

test('the fields of a production slip don’t move while the form is loading', async ({ app }) => {
  const { page } = app;
  await app.login();
  // Delays each script by 400 ms, so parts of the form that load later really appear later. It is
  // set after the login, which stays fast.
  await page.route('**/*.js', route => setTimeout(() => route.continue(), 400));
  await app.openScreen('Scf2751', { mode: 'New' });
  const number = page.getByRole('textbox', { name: 'Fiş No' });
  await expect(number).toBeVisible();
  const place = await number.boundingBox();
  // The barcode field shows that loading has gone on since the first measurement. The comparison
  // then covers position and size.
  await expect(page.getByTestId('barkod-input')).toBeVisible();
  expect(await number.boundingBox()).toEqual(place);
});
