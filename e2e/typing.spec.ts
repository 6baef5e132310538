/*
 * Drives the app in a browser while something else interrupts the input: an answer that the server
 * holds back, a scanned barcode, a turned screen or an opening keyboard. Most tests start an
 * entry, cause the interruption, often go on typing without a new click, and then check the field,
 * the document line or the recorded calls. A test that needs a late answer calls `server.hold`
 * before the action that sends the request, and calls the returned function to let the answer
 * through. The tests about screen space change the window through `createScreenResizer` instead.
 * Pauses and key delays are part of what is tested, so shortening them changes the situation.
 */
import { type App, expect, test } from './app.ts';
import { chooseAccount, openNewInvoice, productBarcodes, waitForRender } from './commonSteps.ts';

/** Types key by key, as slowly as a person, so that answers arrive between two keys. */
const type = ({ page }: App, text: string, delay = 150) => page.keyboard.type(text, { delay });
/**
 * The locator is looked up anew at each use, so it may be created before the field exists. If
 * several visible fields have the name, the last one in the page counts.
 */
const field = ({ page }: App, name: string) =>
  page.getByRole('textbox', { name, exact: true }).filter({ visible: true }).last();

/** Scans a barcode, after the time that a person needs between typing and scanning. */
async function scanNext(app: App, code: string) {
  // Without this pause the scan would follow the last typed key at once, and the two inputs would
  // be harder to tell apart than in real use.
  await app.page.waitForTimeout(250);
  await app.scan(code);
}

/**
 * `said` is the text that proves that the interruption really happened. A row without `logins`
 * holds back the account search instead of the login; its unfinished code 120.00 is answered with
 * a message about several records.
 */
const meanwhile: [what: string, account: string, said: string, logins?: 'lost' | 'taken'][] = [
  ['a dropped login is renewed', '120.003', 'Dağserpen Turizm İşletmeleri A.Ş.', 'lost'],
  ['somebody else takes the login over', '120.003', 'Bağlantı yeniden sağlandı', 'taken'],
  ['the customer before it turns out to be one of several', '120.00', 'Birden çok kayıt bulundu.'],
];
for (const [what, account, said, logins] of meanwhile)
  test(`an amount is typed completely while ${what}`, async ({ app }) => {
    const { page, server } = app;
    await app.login();
    await page.getByText('Kasa', { exact: true }).click();
    await page.getByText('Kasa Fişleri', { exact: true }).click();
    await page.getByTestId('action-button').click();
    await page.getByText('(TAH) Cari Hesap Tahsilat').click();
    await field(app, 'Cari Kart').fill(account);
    // Both this and the hold have to be set before Tab leaves the account field, because that
    // starts the lookup. Otherwise the answer could be there before the first digit of the amount.
    server.set({ logins });
    const release = server.hold(logins ? 'login' : 'scf_carikart_listele');
    await field(app, 'Cari Kart').press('Tab');
    await field(app, 'Tutar').click();
    await type(app, '12519');
    // The answer arrives in the middle of the amount.
    release();
    // At 250 ms a key, these three characters take about 0.75 seconds, which leaves time for the
    // released answer to arrive between them.
    await type(app, ',97', 250);
    if (logins === 'taken') await app.press('Oturumu Geri Al');
    await expect(page.getByText(said, { exact: true })).toBeVisible();
    // The thousands separator is optional, but the anchors allow no missing, doubled or foreign
    // digit: 12519,97 and 12 519,97 pass, 1251,97 doesn't.
    await expect(field(app, 'Tutar')).toHaveValue(/^12\s?519,97$/);
  });

test('a quantity or price typed before a barcode is scanned into its field is kept', async ({ app }) => {
  const { page } = app;
  const [goods, next] = productBarcodes(2) as [string, string];
  // An init script only takes effect when a page is loaded afterwards, so it is registered before
  // the login. Local storage holds strings, hence 'true' in quotes.
  await page.addInitScript(() => localStorage.setItem('@erp:isStokBilgiGöstermeModu', 'true'));
  await app.login();
  await openNewInvoice(app);
  await chooseAccount(app, '120.003', 'Dağserpen Turizm İşletmeleri A.Ş.');
  await page.getByRole('tab', { name: 'Kalemler' }).click();
  const line = page.getByRole('button', { name: /^1\. [^:]*$/ });

  await app.scan(goods);
  await page.getByRole('dialog').getByRole('textbox', { name: 'Miktar' }).click();
  await type(app, '12');
  // The quantity still has the focus here, so the digits of the barcode could end up behind the
  // 12.
  await scanNext(app, next);
  await app.press('Ekle');
  await expect(line).toContainText('12,00 Adet');

  await line.click();
  await field(app, 'Miktar').click();
  await type(app, '35');
  await scanNext(app, next);
  // The second scan shows that the first one left the field and its focus in a state that can take
  // another.
  await scanNext(app, next);
  await expect(field(app, 'Miktar')).toBeFocused();
  await field(app, 'Birim Fiyatı').click();
  await type(app, '30');
  await scanNext(app, next);
  await page.getByTestId('Kaydet').last().click();
  // The total confirms both fields: 35 × 30 = 1 050. `\s` also matches a no-break space between
  // the thousands.
  await expect(line).toContainText(/35,00 Adet.*30,00 TL.*1\s050,00 TL/);
});

test('a lot’s quantity typed before a barcode is scanned into its field is kept', async ({ app }) => {
  const { page } = app;
  await app.login();
  await openNewInvoice(app);
  await chooseAccount(app, '120.003', 'Dağserpen Turizm İşletmeleri A.Ş.');
  await page.getByRole('tab', { name: 'Kalemler' }).click();
  // Scans are switched to lots before PEY-4 is scanned, as that is the code of a lot and not a
  // product's barcode.
  await app.press(/^Barkod/);
  await page.getByText('Lot', { exact: true }).click();
  await app.scan('PEY-4');
  const line = page.getByRole('button', { name: /^1\. [^:]*$/ });
  await line.click();
  await page.getByText('Düzenle', { exact: true }).click();
  await page.getByRole('tab', { name: /Lot/ }).click();
  // The quantity field of a lot has the lot's code in its name, so the exact name finds the field
  // of this lot only.
  await field(app, 'Miktar PEY-4').click();
  await type(app, '6');
  await scanNext(app, productBarcodes(1)[0]!);
  await page.getByTestId('Kaydet').last().click();
  await expect(line).toContainText('6,00 Adet');
});

/** Opens the line of a scanned product in a new invoice. */
async function openLineOf(app: App, barcode: string) {
  await app.login();
  await openNewInvoice(app);
  await app.page.getByRole('tab', { name: 'Kalemler' }).click();
  await app.scan(barcode);
  await app.page.getByRole('button', { name: /^1\. [^:]*$/ }).click();
}

test('a product scanned while a line is being saved is added to the document, too', async ({ app }) => {
  const { page, server } = app;
  const [goods, next] = productBarcodes(2) as [string, string];
  await openLineOf(app, goods);
  await field(app, 'Miktar').click();
  await type(app, '24');
  // Holding starts before the save is pressed, so the save is still unanswered when the next
  // product is scanned.
  const release = server.hold('*');
  await page.getByTestId('Kaydet').last().click();
  // The number before the code is a quantity: "3 " and a barcode have to give a second line of
  // 3,00 Adet.
  await scanNext(app, `3 ${next}`);
  release();
  await expect(page.getByRole('button', { name: /^1\. [^:]*$/ })).toContainText('24,00 Adet');
  await expect(page.getByRole('button', { name: /^2\. [^:]*$/ })).toContainText('3,00 Adet');
});

test('a product scanned on an open line, and the quantity typed after it, belong to the document once the line is saved', async ({
  app,
}) => {
  const { page, server } = app;
  const [goods, next] = productBarcodes(2) as [string, string];
  await openLineOf(app, goods);
  await expect(field(app, 'Miktar')).toBeVisible();
  await scanNext(app, next);
  // Separates the typed digits from the scan. They have to count as a quantity, although they
  // could also be read as a code.
  await page.waitForTimeout(900);
  // Also the code of a product.
  await type(app, '207');
  const release = server.hold('*');
  await page.getByTestId('Kaydet').last().click();
  // Keeps the save unanswered for another half second, so that the scanned product has to wait for
  // it.
  await page.waitForTimeout(500);
  release();
  await app.press(/Son okutulan/);
  // 207 has to be the quantity of the second line, which shows that the digits went neither into
  // the first line nor into a search for a product.
  await expect(page.getByRole('button', { name: /^2\. [^:]*$/ })).toContainText('207,00 Adet');
});

test('serial numbers can be scanned one after the other, also while the last one is being saved', async ({
  app,
}) => {
  const { page } = app;
  await app.login();
  await app.openScreen('Scf2401', { mod: 'New', parameters: { hizliSeriGuncelleme: true } });
  const number = field(app, 'Numarası');
  await expect(field(app, 'Seri No')).toBeFocused();
  // Nothing is pressed between the two scans. As the whole value is compared, the second number
  // has to replace the first and not be appended to it.
  for (const serial of ['BO20261001', 'BO20261002']) {
    await app.scan(serial);
    await expect(number).toHaveValue(serial);
  }
  // Opening and closing the list takes the focus away from the serial number, and the next scan
  // has to arrive nonetheless.
  await page.getByRole('combobox', { name: 'Durum' }).click();
  await page.keyboard.press('Escape');
  await app.scan('BO20261003');
  await expect(number).toHaveValue('BO20261003');
  // Scan the next number while this one is being saved.
  await field(app, 'Açıklama').fill('çizik');
  const release = app.server.hold('*');
  await page.getByTestId('Kaydet').click();
  // Only once the form shows that it is saving does the scan surely fall into that time.
  await expect(page.getByTestId('form-saving')).toBeVisible();
  await app.scan('BO20261001');
  release();
  await expect(number).toHaveValue('BO20261001');
  await expect(page.getByRole('dialog')).toBeHidden();
  // Exactly one update may have been sent, with the text of the card that was saved. The number
  // scanned meanwhile must not cause a second one.
  expect(app.server.calls('scf_serilot_guncelle').map(({ args }: any) => args.kart.aciklama)).toEqual([
    'çizik',
  ]);
});

test('a quantity can be typed on while the phone is turned', async ({ app }) => {
  const { page } = app;
  await app.login();
  await openNewInvoice(app);
  await page.getByRole('tab', { name: 'Kalemler' }).click();
  await app.press('Stok Listesi');
  await page.getByText('KRT-006').click();
  await field(app, 'Miktar').click();
  await type(app, '1');
  // The field isn't clicked again after turning. 1 and 32 only become 132 if the same field keeps
  // both its content and the focus.
  await page.setViewportSize({ width: 844, height: 390 });
  await type(app, '32');
  await expect(field(app, 'Miktar')).toHaveValue('132');
  // In landscape the list has two columns.
  await page.getByText('KRT-005').click();
  const [left, right] = await Promise.all(
    ['KRT-005', 'KRT-006'].map(code => page.getByText(code, { exact: true }).boundingBox()),
  );
  // Equal upper edges mean that both products are in one row, so the list did change its layout
  // while the quantity was being typed.
  expect(left!.y).toBe(right!.y);
});

/**
 * Returns a function that sets the screen's size and the height of the keyboard, by which a browser makes the
 * window lower.
 */
async function createScreenResizer(app: App) {
  const { page } = app;
  // Such a session exists only in Chromium. It is needed because `setViewportSize` changes the
  // size of the screen together with that of the window.
  const device = await page.context().newCDPSession(page);
  return async (width: number, height: number, keyboard = 0) => {
    const screen = { screenWidth: width, screenHeight: height };
    // Only the window loses the height of the keyboard: 960 × 600 with a keyboard of 300 gives a
    // window of 960 × 300 on a screen that is still 600 high. A scale factor of 0 leaves the
    // device's own in force.
    const window = { width, height: height - keyboard, deviceScaleFactor: 0, mobile: false };
    await device.send('Emulation.setDeviceMetricsOverride', { ...window, ...screen });
    // The page may learn of its new size later than the command returns. Callers click and measure
    // right afterwards, so wait for the size and then for the rendering.
    await expect.poll(() => page.evaluate(() => [innerWidth, innerHeight])).toEqual([width, window.height]);
    await waitForRender(app);
  };
}

test('above the keyboard of a small tablet an amount is visible with its account and currency', async ({
  app,
}) => {
  const { page } = app;
  const hold = await createScreenResizer(app);
  await app.login();
  await hold(960, 600);
  await page.getByText('Kasa', { exact: true }).click();
  await page.getByText('Kasa Fişleri', { exact: true }).click();
  await page.getByTestId('action-button').click();
  await page.getByText('(TAH) Cari Hesap Tahsilat').click();
  await field(app, 'Tutar').click();
  // The keyboard comes after the click, as on a device, so the app has to bring the focused field
  // back into view by itself.
  await hold(960, 600, 300);
  await type(app, '1250');
  for (const name of ['Cari Kart', 'Tutar']) await expect(field(app, name)).toBeInViewport({ ratio: 1 });
  await expect(page.getByRole('combobox', { name: 'Döviz', exact: true })).toBeInViewport({ ratio: 1 });
});

test('above the keyboard of a small tablet a quantity is visible with its product', async ({ app }) => {
  const { page } = app;
  const hold = await createScreenResizer(app);
  await app.login();
  await openNewInvoice(app);
  await page.getByRole('tab', { name: 'Kalemler' }).click();
  await app.press('Stok Listesi');
  await hold(960, 600);
  await page.getByText('KRT-003').click();
  await field(app, 'Miktar').click();
  await hold(960, 600, 300);
  await type(app, '20');
  // Without a ratio, a visible part of the field is enough here, while the name of the product has
  // to be visible completely.
  await expect(field(app, 'Miktar')).toBeInViewport();
  await expect(page.getByText('Defter Düz 100 Yaprak')).toBeInViewport({ ratio: 1 });
});

for (const [device, width, height, keyboard] of [
  ['phone', 320, 568, 260],
  ['tablet', 960, 600, 300],
] as const)
  test(`above the keyboard of a small ${device} a field is completely visible, and so is the reason of a refused save`, async ({
    app,
  }) => {
    const hold = await createScreenResizer(app);
    await app.login();
    await hold(width, height);
    await app.openScreen('Scf2751', { mod: 'New' });
    // Saving the empty form provokes the refusal. Its message has to stay in view when the window
    // then shrinks to 320 × 308 on the phone or 960 × 300 on the tablet.
    await app.press('Kaydet');
    const refusal = app.page.getByText(/alanlarını doldurunuz!$/);
    await expect(refusal).toBeVisible();
    await field(app, 'Açıklama').click();
    await hold(width, height, keyboard);
    await type(app, '3');
    for (const seen of [field(app, 'Açıklama'), refusal]) await expect(seen).toBeInViewport({ ratio: 1 });
  });

test('the keyboard and turning the device leave the field open that is being typed into', async ({ app }) => {
  const { page } = app;
  const hold = await createScreenResizer(app);
  // Before noon: the app would ask about more than twelve hours of work.
  await app.setTime(`${new Date().toLocaleDateString('sv-SE')} 09:05`);
  await app.login('uretim');
  await app.press('Üretim');
  await page.getByText('İş Emirleri').last().click();
  await app.press('1', '0', '2', 'GİRİŞ');
  await page.getByText('IE-003').click();
  await app.press('Mamül Üretimi');
  const start = page.getByRole('combobox', { name: 'Hareket Baş.Saati' });
  // With the keyboard open, a small phone's window is wider than high, as if it was turned.
  for (const [width, height, keyboard, time] of [
    [360, 520, 260, '06:48'],
    [1024, 768, 350, '07:37'],
  ] as const) {
    await hold(width, height);
    await start.click();
    // Empties the field first, so that the time checked below can only come from the four digits
    // typed here.
    await field(app, 'Zaman').fill('');
    await hold(width, height, keyboard);
    await type(app, time.slice(0, 2));
    // Swaps width and height between hours and minutes and halves the keyboard: the phone goes
    // from 360 × 260 to 520 × 230, the tablet from 1024 × 418 to 768 × 849.
    await hold(height, width, keyboard / 2);
    // Skips the colon: for 06:48 the keys are 06 and then 48.
    await type(app, time.slice(3));
    await app.press('Tamam');
    await expect(start).toContainText(time);
  }
  await hold(1024, 768);
  await field(app, 'Şimdi Üretilen').fill('12');
  await app.press('Kaydet', 'İşlemler');
  await page.getByText('Tamamlandı').click();
  const made = page.getByLabel(/Gerçekleşen Miktar/).first();
  await made.fill('');
  await hold(1024, 768, 350);
  await expect(made).toBeInViewport({ ratio: 1 });
  await type(app, '3');
  // From here on the keyboard is closed and the screen is turned twice. 357 needs each of the
  // three digits to reach the same field without another click.
  await hold(600, 960);
  await type(app, '5');
  await hold(960, 600);
  await type(app, '7');
  await expect(made).toHaveValue('357');
});
