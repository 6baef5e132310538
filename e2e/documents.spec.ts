/*
 * Takes trade documents, mostly invoices, through their life in the app: they are opened, filled
 * with scanned barcodes and typed values, saved and looked up again. Many tests disturb this with
 * held, slow or missing answers, a lost login, or a second login in place of a killed app, and
 * then check that nothing is lost or sent twice. Results are read on both sides, from the page and
 * from the calls that the server recorded. A hold or fault has to be set right before the action
 * that it should meet, because earlier calls would meet it too.
 */
import { roles } from '../demo-server/system/rights.ts';
import { type App, expect, test, waitUntilTouchable } from './app.ts';
import {
  addInvoiceFromList,
  chooseAccount,
  enterBarcodes,
  openDocumentList,
  openNewInvoice,
  pressButtonOrTab,
  productBarcodes,
  saveDocument,
  selectOption,
  waitForDraftAfter,
} from './commonSteps.ts';

/**
 * `tsifm_islem` carries several operations, such as `tsifm_forget`, so only the calls whose
 * `islem_tipi` is `tsifm_save` tell how often a document was saved.
 */
const saves = ({ server }: App) =>
  server.calls('tsifm_islem').filter(call => call.args.islem_tipi === 'tsifm_save');

test('an invoice with ten scanned products and a changed price is saved with the total that was shown, and found in the list', async ({
  app,
}) => {
  const { page } = app;
  await app.login();
  await openNewInvoice(app);
  await chooseAccount(app, '120.003', 'Dağserpen Turizm İşletmeleri A.Ş.');
  await enterBarcodes(app, [...productBarcodes(9), productBarcodes(1)[0]!]);
  const first = page.getByRole('button', { name: /^1\. .*Yaprak$/ });
  await expect(first).toContainText('2,00');
  // On the smallest phone the button of the product list is still visible.
  const { width, height } = page.viewportSize()!;
  await page.setViewportSize({ width: 320, height: 568 });
  await expect(page.getByRole('button', { name: 'Stok Listesi' })).toBeInViewport({ ratio: 1 });
  await page.setViewportSize({ width, height });

  await first.click();
  const price = page.getByRole('textbox', { name: 'Birim Fiyatı', exact: true });
  await price.click();
  await price.fill('50');
  // The amount follows when the field is left: 2 pieces at 50 give 100,00.
  await price.press('Tab');
  await expect(page.getByRole('textbox', { name: 'Tutarı', exact: true })).toHaveValue('100,00');
  // While the line is open, its own "Kaydet" is in the page besides the document's, and the last
  // one is the line's. The document is saved further down, when there is only one again.
  await page.getByTestId('Kaydet').last().click();
  await expect(first).toContainText('100,00');

  await page.getByRole('tab', { name: 'Alt Toplamlar' }).click();
  const total = page.getByTestId('net-readonly');
  // `innerText` reads at once, without waiting for a final value. An empty or zero total means
  // that the sum isn't there yet, and the question would then be compared with a wrong one.
  await expect(total).not.toHaveText(/^(0,00)?$/);
  const net = await total.innerText();

  await page.getByTestId('Kaydet').click();
  const question = page.getByRole('dialog');
  await expect(question).toContainText('Dağserpen Turizm İşletmeleri A.Ş.');
  await expect(question).toContainText(net);
  await page.getByTestId('Tamam').click();
  await expect(page.getByText(/Fatura kaydedildi/)).toBeVisible();
  await page.getByTestId('Vazgeç').click();

  expect(saves(app)).toHaveLength(1);
  // Takes the number up to the next blank from the message, which must therefore still be shown
  // after its question was answered.
  const number = /Fiş No: (\S+)/.exec(await page.getByText(/Fatura kaydedildi/).innerText())![1]!;
  const search = page.getByRole('textbox', { name: 'Ara', exact: true });
  await search.fill(number);
  await search.press('Enter');
  await expect(page.getByText(net, { exact: false })).toBeVisible();
});

test('the layout that a user chose for document lines is there again after the next login', async ({
  app,
}) => {
  const { page } = app;
  const line = page.getByRole('button', { name: /^1\. / }).first();
  await app.login();
  await openNewInvoice(app);
  await enterBarcodes(app, productBarcodes(1));
  // Held down for 700 ms, the press opens the line's menu. A short click would open the line
  // itself.
  await line.click({ delay: 700 });
  await page.getByText('Liste Tasarımı').click();
  await selectOption(app, '2. Değer', 'Depo');
  await page.getByTestId('Kaydet').last().click();
  await page.getByTestId('Tamam').click();
  await expect(line).toContainText('KRT-001 Merkez Depo');

  await app.login();
  await openNewInvoice(app);
  // The first invoice was never saved, so its draft is offered here. It is declined, so that only
  // the layout comes from before and the line is a new one.
  await page.getByTestId('Vazgeç').click();
  await enterBarcodes(app, productBarcodes(1));
  await expect(line).toContainText('KRT-001 Merkez Depo');
});

test('a draft with thirty lines is restored in a few calls after the app was killed', async ({ app }) => {
  const { page } = app;
  await app.login();
  await openNewInvoice(app);
  await chooseAccount(app, '120.003', 'Dağserpen Turizm İşletmeleri A.Ş.');
  await enterBarcodes(app, productBarcodes(30));
  // Both conditions are needed before the app is cut off: thirty calls have reached the server,
  // and none is still being sent. Otherwise the draft could lack the last lines.
  await expect.poll(() => app.server.calls('tsifm_barkod_islem').length).toBe(30);
  await expect(page.getByText('Gönderiliyor')).toBeHidden();

  // Logging in again without leaving the document stands for the killed app. The draft is what the
  // lines have to come back from.
  await app.login();
  await openNewInvoice(app);
  await expect(page.getByText('Kaydedilmemiş veriler getirilsin mi?')).toBeVisible();
  // Scan while the question is open.
  await app.scan(productBarcodes(31).at(-1)!);
  await page.getByTestId('Tamam').click();
  await expect(page.getByRole('button', { name: /^1\. / }).first()).toBeVisible();
  // The 31st product isn't among the thirty of the draft, so its name can only come from the
  // barcode that was scanned while the question was open.
  await expect(page.getByRole('status').filter({ hasText: 'Zeytin Yeşil' }).first()).toBeVisible();
  await page.getByRole('tab', { name: 'Genel Bilgiler' }).click();
  await expect(page.getByText('Dağserpen Turizm İşletmeleri A.Ş.', { exact: true })).toBeVisible();
  // The lines are sent again in two calls, not in thirty. The last barcode may need one more, if the draft
  // was written before its answer.
  expect(app.server.calls('tsifm_barkod_islem').length - 30).toBeLessThanOrEqual(4);
});

test('a return has the unit, discount and price of the sale, also if the list of sold products was closed at first', async ({
  app,
}) => {
  const { page } = app;
  const customer = 'Dağserpen Turizm İşletmeleri A.Ş.';
  const line = page.getByRole('button', { name: /^1\. / }).first();
  // Tab leaves the field, so that the app takes the value over before the next one is written.
  // `last()` aims at the form that was opened last.
  const write = async (name: string, text: string) => {
    await page.getByRole('textbox', { name, exact: true }).last().fill(text);
    await page.keyboard.press('Tab');
  };
  await app.login();
  await openNewInvoice(app);
  await chooseAccount(app, '120.003', customer);
  // `slice(3)` leaves just the fourth product, KRT-004, which is picked again for the return
  // below.
  await enterBarcodes(app, productBarcodes(4).slice(3));
  await line.click();
  await selectOption(app, 'Birim', 'Koli');
  await write('Miktar', '2');
  await write('İndirim 1 %', '12,5');
  await page.getByTestId('Kaydet').last().click();
  // 2 × 97,20 less 12,5 %, and 20 % VAT
  await expect(page.getByTestId('genel-toplam')).toHaveText('204,12 TL');
  // The line is without VAT: 2 × 97,20 = 194,40, less 24,30 discount, is 170,10. With 34,02 VAT
  // this gives the 204,12 above.
  await expect(line).toContainText('170,10 TL');
  await saveDocument(app);

  await addInvoiceFromList(app, 'Toptan Satış İade');
  await chooseAccount(app, '120.003', customer);
  // "Vazgeç" closes the list of sold products that appears after the customer was chosen. The menu
  // must then be able to open it a second time.
  await app.press('Vazgeç', 'İşlemler');
  await page.getByTestId('İade Ürünlerini Seç').click();
  await page
    .getByRole('checkbox', { name: /KRT-004/ })
    .first()
    .click();
  // Nothing was typed here: the 2,00 comes from the sale, as the unit, the discount and the price
  // must do too.
  await expect(page.getByRole('textbox', { name: 'Miktar', exact: true })).toHaveValue('2,00');
  await app.press('Tamam (1)');
  await page.getByRole('tab', { name: 'Kalemler' }).click();
  await expect(line).toContainText('2,00 Koli');
  await expect(page.getByTestId('genel-toplam')).toHaveText('204,12 TL');
  await saveDocument(app);
});

test('collected barcodes are restored after the app was killed, also if the document has nothing else', async ({
  app,
}) => {
  const { page } = app;
  await app.login();
  await openNewInvoice(app);
  await page.getByRole('tab', { name: 'Kalemler' }).click();
  await app.press('Diğer');
  await page.getByTestId('Toplu Barkod').click();
  const field = page.getByRole('textbox', { name: 'Barkod', exact: true }).last();
  for (const code of productBarcodes(3)) {
    await field.fill(code);
    // Waits for the draft after each code, because the login below cuts the app off without
    // warning, and a code that wasn't stored by then would be gone.
    await waitForDraftAfter(app, () => field.press('Enter'));
  }

  await app.login();
  await openNewInvoice(app);
  // Accepts the offer to restore, which has to come although the document has neither a customer
  // nor a line.
  await page.getByTestId('Tamam').click();
  for (const code of productBarcodes(3)) await expect(page.getByText(code, { exact: true })).toBeVisible();
  await page.getByTestId('Kaydet').last().click();
  await page.getByRole('tab', { name: 'Kalemler' }).click();
  // In the order in which they were scanned.
  for (const line of ['1. Defter Çizgili 60 Yaprak', '3. Defter Düz 100 Yaprak'])
    await expect(page.getByRole('button', { name: line, exact: true })).toBeVisible();
});

test('an unsaved document that is left for the menu is closed on the server and not offered again, and one that was only read is left without a question', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await openDocumentList(app, 'Faturalar');
  await page
    .getByText(/^Fiş:\s/)
    .first()
    .click();
  await expect(page.getByRole('tab', { name: 'Kalemler' })).toBeVisible();
  // Nothing was changed in this document, so "Ana Menüye Dön" has to lead straight to the menu.
  // The second time a question comes, which "Tamam" answers.
  await page.getByTestId('info-panel').click();
  await page.getByText('Ana Menüye Dön').click();
  await openNewInvoice(app);
  await enterBarcodes(app, productBarcodes(2));
  await expect(page.getByRole('button', { name: /^2\. / }).first()).toBeVisible();
  await page.getByTestId('info-panel').click();
  await page.getByText('Ana Menüye Dön').click();
  await page.getByTestId('Tamam').click();
  // One call is for the document that was only read and one for the unsaved one. Comparing the
  // whole list also shows that neither of them was saved.
  await expect
    .poll(() => server.calls('tsifm_islem').map(call => call.args.islem_tipi))
    .toEqual(['tsifm_forget', 'tsifm_forget']);
  await openNewInvoice(app);
  await expect(page.getByRole('textbox', { name: 'Cari Kodu' })).toBeVisible();
});

test('a document can be continued after its login was lost', async ({ app }) => {
  const { page } = app;
  await app.login();
  await openNewInvoice(app);
  await enterBarcodes(app, productBarcodes(3));
  await expect(page.getByRole('button', { name: /^3\. / }).first()).toBeVisible();
  // Set only when three lines exist, so that the fourth barcode is the first to meet the lost
  // login.
  app.server.set({ logins: 'lost' });
  await enterBarcodes(app, [productBarcodes(4)[3]!]);
  // The barcode that was sent with the lost login is added after the new login.
  await expect(page.getByRole('button', { name: /^4\. / }).first()).toBeVisible();
});

test('a line whose save got no answer still has its quantity after the login was lost', async ({ app }) => {
  const { page, server } = app;
  await app.login();
  await openNewInvoice(app);
  const [first, second] = productBarcodes(2) as [string, string];
  await enterBarcodes(app, [first]);
  await page.getByRole('button', { name: /^1\. / }).first().click();
  await page.getByRole('textbox', { name: 'Miktar', exact: true }).fill('5');
  await page.keyboard.press('Tab');
  // The new quantity has to be on the server before the fault is set, so that the cut answer
  // belongs to the save of the line.
  await expect.poll(() => server.calls('tsifm_kalem_degistir').length).toBeGreaterThan(0);
  // The server stores the line, but its answer is lost.
  server.set({ fault: { method: 'tsifm_kalem_islem', kind: 'cut', times: 1 } });
  await pressButtonOrTab(app, 'Kaydet');
  // The fault counts for one call. When no fault is left, the save of the line has met it.
  await expect.poll(server.faults).toEqual([]);
  const tabs = page.getByRole('tab', { name: 'Kalemler' });
  // The form of the line may still be open after the lost answer. Each button is pressed only
  // while the tabs are hidden, so nothing is pressed in a document that is already back.
  for (const name of ['Geri', 'Tamam']) if (!(await tabs.isVisible())) await pressButtonOrTab(app, name);
  await expect(tabs).toBeVisible();
  // The app never learned that the line was stored, and now its login is gone too. The next
  // barcode makes it set up the document again, and the 5 must survive that.
  server.set({ logins: 'lost' });
  await enterBarcodes(app, [second]);
  await expect(page.getByRole('button', { name: /^2\. / }).first()).toBeVisible();
  await expect(page.getByRole('button', { name: /^1\. / }).first()).toContainText('5');
  await expect(page.getByRole('dialog')).toHaveCount(0);
});

test('barcodes scanned while several questions are open, one after the other, are not lost', async ({
  app,
}) => {
  const { page, server } = app;
  const [second, third] = productBarcodes(2) as [string, string];
  // "Daktilo Şeridi" is inactive, so the app asks whether to add it.
  const passive = productBarcodes(71).at(-1)!;
  // Must come before the app is loaded, so that the app's timers run on this clock and can be
  // moved forward below.
  await page.clock.install();
  await app.login();
  await openNewInvoice(app);
  await enterBarcodes(app, [passive]);
  const yes = page.getByRole('button', { name: 'Evet' });
  await expect(yes).toBeVisible();
  await app.scan(second);
  // The next ping finds that the login was taken over. The question about it waits until the first one is
  // answered.
  server.set({ logins: 'taken' });
  // Skips a minute, so that the ping becomes due without a real wait.
  await page.clock.fastForward(60_000);
  await expect.poll(() => server.calls('login').at(-1)?.code).toBe('401');
  await yes.click();
  const back = page.getByRole('button', { name: 'Oturumu Geri Al' });
  await expect(back).toBeVisible();
  // Answer the question in the middle of a scanned barcode.
  await back.evaluate(button => {
    // The click comes with the sixth key, so the barcode begins while the question is open and
    // ends after it was answered. Listening in the capture phase sees the keys before the elements
    // in the page can stop them.
    let keys = 0;
    window.addEventListener('keydown', () => ++keys === 6 && (button as HTMLElement).click(), true);
  });
  await app.scan(third);
  await expect(page.getByTestId('barkod-input')).toBeFocused();
  await expect(page.getByRole('button', { name: /^3\. / }).first()).toBeVisible();
});

test('a scanner that pastes its barcodes works after a button was pressed, also if that opened a menu', async ({
  app,
}) => {
  const { page } = app;
  await app.login();
  await openNewInvoice(app);
  await page.getByRole('tab', { name: 'Kalemler' }).click();
  // `at` counts from 0: the first code is pasted right away, the second after a menu was opened
  // and closed, and the third also after a press on the tab.
  for (const [at, code] of productBarcodes(3).entries()) {
    if (at) await app.press('Diğer', 'Kapat');
    if (at > 1) await page.getByRole('tab', { name: 'Kalemler' }).click();
    await waitUntilTouchable(page);
    // A press gives the focus back a moment later, and pasted text only goes where it is.
    await expect(page.getByTestId('barkod-input')).toBeFocused();
    // `insertText` sends the whole text as one input without any key events, which is how a
    // pasting scanner looks to the page.
    await page.keyboard.insertText(code);
    await page.keyboard.press('Enter');
    await expect(page.getByRole('button', { name: new RegExp(`^${at + 1}\\. `) }).first()).toBeVisible();
  }
});

test('barcodes scanned on any tab of a document become lines', async ({ app }) => {
  const { page } = app;
  const [first, second, third] = productBarcodes(3) as [string, string, string];
  const line = (at: number) => page.getByRole('button', { name: new RegExp(`^${at}\\. `) }).first();
  await app.login();
  await openNewInvoice(app);
  await chooseAccount(app, '120.003', 'Dağserpen Turizm İşletmeleri A.Ş.');
  // After choosing the customer, the next field has the focus.
  await app.scan(first);
  await expect(line(1)).toBeVisible();
  await page.getByRole('tab', { name: 'Genel Bilgiler' }).click();
  // The focus was in a field of this tab when the barcode came. The code must not have stayed
  // there as text.
  await expect(page.getByRole('textbox', { name: 'Sevk Adresi' }).first()).not.toHaveValue(first);
  await app.scan(second);
  await expect(line(2)).toBeVisible();
  await page.getByRole('tab', { name: 'Diğer Bilgiler' }).click();
  await page.getByRole('button', { name: 'İşlemler', exact: true }).click();
  // Scanned while the menu is open. The menu is closed only afterwards, so the barcode has to be
  // taken in spite of it.
  await app.scan(third);
  await page.getByRole('button', { name: 'Kapat' }).click();
  await expect(line(3)).toBeVisible();
});

test('a quantity typed while a document opens or on another of its tabs counts for the product scanned next', async ({
  app,
}) => {
  const { page, server } = app;
  const [first, second] = productBarcodes(2) as [string, string];
  const line = (at: number) => page.getByRole('button', { name: new RegExp(`^${at}\\. `) }).first();
  await app.login();
  await openDocumentList(app, 'Faturalar');
  await expect(page.getByRole('button', { name: /^Fiş: / }).first()).toBeVisible();
  // Holds each call from here on, so that the new document can't finish opening while the quantity
  // is typed. The list has to be complete before, because its own calls would be held as well.
  const release = server.hold('*');
  await addInvoiceFromList(app);
  await expect(page.getByText(/Fatura.* Yükleniyor/)).toBeVisible();
  // `\r` is typed as Return. With 150 ms for each key, the digits count as typed and not as
  // scanned.
  await page.keyboard.type('12\r', { delay: 150 });
  release();
  await expect(page.getByRole('textbox', { name: 'Miktar' })).toHaveValue('12');
  await app.scan(first);
  await expect(line(1)).toContainText('12,00 Adet');
  await page.getByRole('tab', { name: 'Genel Bilgiler' }).click();
  await page.keyboard.type('34\r', { delay: 150 });
  await app.scan(second);
  await expect(line(2)).toContainText('34,00 Adet');
});

test('a barcode scanned into the quantity field is added with the quantity typed before it, which a tap corrects', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await openNewInvoice(app);
  await page.getByRole('tab', { name: 'Kalemler' }).click();
  const quantity = page.getByRole('textbox', { name: 'Miktar', exact: true });
  const field = page.getByTestId('barkod-input');
  await expect(field).toBeFocused();
  await quantity.click();
  await app.scan('10042');
  // The focus is back in the barcode field, so the five digits were taken as a code although they
  // were scanned into the quantity field.
  await expect(field).toBeFocused();
  await quantity.click();
  await page.keyboard.type('4');
  // Wait as long as a person needs between typing and scanning.
  await page.waitForTimeout(250);
  await app.scan('10042');
  await page.getByRole('button', { name: '4 Sonraki kod' }).click();
  const codesOf = () =>
    server.calls('tsifm_barkod_islem').map(({ args }) => (args.barkod_seri_bilgisi as any)[0]);
  // The first scan had no typed quantity before it and counts as 1. In the second, the 4 must be
  // kept apart from the 10042 that followed it into the same field.
  await expect.poll(codesOf).toMatchObject([
    { no: '10042', miktar: '1' },
    { no: '10042', miktar: '4' },
  ]);
  await page.getByRole('button', { name: '4 Adet' }).click();
  await app.press('7', 'Tamam');
  // The correction replaces the 4: 1 + 7 = 8. If it were added instead, the line would have 12.
  await expect(page.getByText('8,00 Adet')).toBeVisible();
});

test('an invoice whose save got no answer is searched, not sent again, and can be printed', async ({
  app,
}) => {
  const { page } = app;
  // Init scripts only affect pages that are loaded later, so this has to come before the login.
  await page.addInitScript(() => Object.defineProperty(navigator, 'pdfViewerEnabled', { value: false }));
  await app.login();
  await openNewInvoice(app);
  await chooseAccount(app, '120.003', 'Dağserpen Turizm İşletmeleri A.Ş.');
  await enterBarcodes(app, productBarcodes(2));
  await expect(page.getByRole('button', { name: /^2\. / }).first()).toBeVisible();
  app.server.set({ fault: { kind: 'cut', method: 'tsifm_islem' } });
  await page.getByTestId('Kaydet').click();
  await page.getByTestId('Tamam').click();
  // The app got no answer to the save, so it can know this only by looking for the document on the
  // server.
  await expect(page.getByText(/ama belge kaydedilmiş: .*\sTL/)).toBeVisible();
  await page.getByTestId('Tamam').click();
  // Without an answer, printing can be cancelled and tried again.
  app.server.set({ fault: { kind: 'silent', method: 'tsifm_getir' } });
  await app.press('Hızlı Yazdır');
  await expect(page.getByText('Belge Yükleniyor')).toBeVisible();
  await app.press('Vazgeç');
  // This browser can't print a PDF by itself, so the app downloads it.
  const paper = page.waitForEvent('download');
  // The wait for the download was started before this press. Started afterwards, it could miss the
  // event.
  await app.press('Hızlı Yazdır');
  expect((await paper).suggestedFilename()).toMatch(/^FaturaFişi.*\.pdf$/);
  await expect(page.getByRole('heading', { name: 'Fatura Listesi' })).toBeVisible();
  // Neither the search nor the printing may have sent the save a second time.
  expect(saves(app)).toHaveLength(1);
});

test('a document proposes the usual withholding tax only once', async ({ app }) => {
  const { page, server } = app;
  // The proposal sends a change of `stopajyuzde`, so the number of these calls tells how often it
  // was made.
  const asked = () =>
    server.calls('tsifm_degistir').filter(({ args }) => args.veri_key === 'stopajyuzde').length;
  await app.login();
  await app.openScreen('Scf2201', { mod: 'New', parameters: { sifType: 'FAT', sifTur: '1' } });
  const tab = (name: string) => page.getByRole('tab', { name }).click();
  await tab('Stopaj');
  await expect(page.getByText('Ön Tanımlı Stopaj Oranları uygulansın mı ?')).toBeVisible();
  await app.press('Vazgeç');
  await tab('Genel');
  await tab('Stopaj');
  await expect(page.getByRole('textbox', { name: /Stopaj/ }).first()).toBeVisible();
  // Declining is an answer too, so the second visit to the tab must not ask again. The calls are
  // counted only once the tab's fields are shown, when a second proposal would have had its
  // chance.
  expect(asked()).toBe(1);
});

test('the missing numbers of a serial range stay in view until they are dismissed', async ({ app }) => {
  const { page } = app;
  await app.login();
  await openNewInvoice(app);
  await chooseAccount(app, '120.003', 'Dağserpen Turizm İşletmeleri A.Ş.');
  await page.getByRole('tab', { name: 'Kalemler' }).click();
  await page.getByRole('button', { name: /^Barkod türü/ }).click();
  await page.getByText('Seri Aralık').click();
  await page.getByRole('textbox', { name: 'Seri Aralık İlk' }).fill('BO20261001');
  await page.getByRole('textbox', { name: 'Seri Aralık Son' }).fill('BO20261040');
  await app.press('Ekle');
  await expect(page.getByText('OZL-SERI')).toBeVisible();
  const missing = page.getByRole('alert').filter({ hasText: 'BO20261040' });
  await expect(missing).toBeVisible();
  // The range has 40 numbers, 1001 to 1040 at its end. They must be reported together with one
  // button, not number by number.
  await expect(missing.getByRole('button')).toHaveCount(1);
  await app.press('BO20261001 – BO20261040: Kaldır');
  await expect(missing).toBeHidden();
  await expect(page.getByText('OZL-SERI')).toBeInViewport();
});

test('a serial range that was scanned without the button is on the saved invoice, also after a reload', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await openNewInvoice(app);
  await chooseAccount(app, '120.003', 'Dağserpen Turizm İşletmeleri A.Ş.');
  await page.getByRole('tab', { name: 'Kalemler' }).click();
  await page.getByRole('button', { name: /^Barkod türü/ }).click();
  await page.getByText('Seri Aralık').click();
  await expect(page.getByRole('textbox', { name: 'Seri Aralık İlk' })).toBeFocused();
  // The first code goes into the focused field and the second into the next one. Both must be in
  // the draft before the page is reloaded.
  await waitForDraftAfter(app, () => app.scan('BO20261001', 'BO20261002'));
  await page.reload();
  await app.press('Tamam');
  await expect(page.getByRole('textbox', { name: 'Seri Aralık Son' })).toHaveValue('BO20261002');
  await expect(page.getByText('2 Adet')).toBeVisible();
  // "Ekle" wasn't pressed, so the range is still only in its two fields and the save has to send
  // it first. The delay of 700 ms would let a save that doesn't wait overtake it.
  server.set({ fault: { method: 'tsifm_barkod_islem', kind: 'slow', ms: 700 } });
  await page.getByTestId('Kaydet').click();
  await page.getByTestId('Tamam').click();
  await expect(page.getByText(/Fatura kaydedildi/)).toBeVisible();
  await page.getByTestId('Vazgeç').click();
  // The pattern matches both `tsifm_barkod_islem` and `tsifm_islem`, so their operations are in
  // one list whose order can be compared.
  const changes = server.calls('tsifm_*islem').map(({ args }) => args.islem_tipi);
  // `indexOf` gives -1 for a missing entry, so a range that was never sent would pass the next
  // comparison without this check.
  expect(changes.indexOf('serial_interval')).toBeGreaterThan(-1);
  expect(changes.indexOf('tsifm_save')).toBeGreaterThan(changes.indexOf('serial_interval'));
});

test('a price typed into a line of variants as soon as the line is shown is saved', async ({ app }) => {
  const { page, server } = app;
  await app.login();
  await openNewInvoice(app);
  await chooseAccount(app, '120.003', 'Dağserpen Turizm İşletmeleri A.Ş.');
  // Slow answers leave a gap between the moment when the line is shown and the moment when the
  // server is done with it. The price is typed in that gap.
  server.set({ fault: { method: 'tsifm*', kind: 'slow', ms: 700, times: 0 } });
  await enterBarcodes(app, ['OZL-VARYANT']);
  await page.getByRole('textbox', { name: /Mavi/ }).first().fill('24');
  await app.press('Kaydet');
  const line = page.getByRole('button', { name: /Personel Tişörtü$/ });
  await line.click();
  await page.getByRole('textbox', { name: 'Birim Fiyatı', exact: true }).fill('150');
  await page.getByTestId('Kaydet').last().click();
  await expect(line).toContainText('24,00');
  await expect(line).toContainText('150,00');
});

test('a user who may not change prices can’t remove a charge from an order', async ({ app }) => {
  const { page, server } = app;
  // Prepares the order directly on the server, with a session of its own as another user, because
  // the user under test lacks the rights to do so.
  const { msg: session_id } = server.answerCall('login', { username: 'demo', password: 'demo' });
  const call = (method: string, args: object) =>
    server.answerCall(method, { session_id, firma_kodu: 1, donem_kodu: 2, ...args }).result as any;
  const [order] = call('scf_siparis_listele', {
    filters: [{ field: 'fisno', operator: '=', value: 'SP000028' }],
  });
  const { _key: tsifm_key } = call('tsifm_getir', { key: order._key, sifType: 'SIP', sifTur: '2' });
  // `alt_index` is null because the line doesn't exist yet. The answer contains the index that the
  // next call needs.
  const { alt_index } = call('tsifm_alt_islem', { tsifm_key, alt_index: null, islem_tipi: 'push_line' });
  call('tsifm_alt_islem', { tsifm_key, alt_index, islem_tipi: 'pop_n_forget_line' });
  call('tsifm_islem', { tsifm_key, islem_tipi: 'tsifm_save' });

  const usual = roles.satis!;
  // `roles` is shared with the server and outlives this test, so the reduced rights are there only
  // during the login. `finally` puts the usual ones back even if the login fails, or later tests
  // would run with them.
  roles.satis = { ...usual, removedRights: /^gen\.scf\.scf2000/ };
  try {
    await app.login('satis');
  } finally {
    roles.satis = usual;
  }
  await openDocumentList(app, 'Siparişler');
  await page.getByRole('button', { name: /SP000028/ }).click();
  await page.getByRole('tab', { name: 'İndirim ve Masraflar' }).click();
  await app.press(/: İşlemler$/);
  // The complete list is compared, so an entry for removing the charge would fail here wherever it
  // stood.
  await expect(page.getByRole('dialog').getByRole('button')).toHaveText([
    'İncele',
    'Liste Tasarımı',
    'Kapat',
  ]);
});

test('the VAT of a charge is kept if it is typed while the server is still turning a discount into that charge', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await openNewInvoice(app);
  await enterBarcodes(app, productBarcodes(1));
  await pressButtonOrTab(app, 'İndirim ve Masraflar');
  await app.press('YENİ EKLE');
  const write = async (name: string, text: string) => {
    await page.getByRole('textbox', { name, exact: true }).click();
    await page.keyboard.type(text);
  };
  // Leaves the change from discount to charge without an answer while VAT and amount are typed.
  // The late answer must not overwrite them.
  const release = server.hold('tsifm_alt_degistir');
  await selectOption(app, 'Kalem Türü', 'Masraf');
  await write('KDV %', '20');
  await write('Oran / Tutar', '100');
  await app.press('Kaydet');
  release();
  // 34,20 and 100, each with 20 % VAT
  await pressButtonOrTab(app, 'Alt Toplamlar');
  // 34,20 with VAT is 41,04, and 100 with VAT is 120,00, together 161,04. If the typed VAT were
  // lost, the total would be 141,04.
  await expect(page.getByTestId('net-readonly')).toHaveText('161,04 TL');
});

test('a discount that is changed into a charge loses its discount card', async ({ app, page }) => {
  await app.login();
  await openNewInvoice(app);
  await enterBarcodes(app, productBarcodes(1));
  await pressButtonOrTab(app, 'İndirim ve Masraflar');
  await app.press('YENİ EKLE');
  const card = page.getByRole('textbox', { name: 'İndirim Kartları' });
  await card.fill('IND02');
  await card.press('Enter');
  await selectOption(app, 'Kalem Türü', 'Masraf');
  const sum = page.getByRole('textbox', { name: 'Oran / Tutar' });
  await sum.fill('100');
  await app.press('Kaydet');
  await expect(sum).toBeHidden();
  // `getByText` also finds this as a part of a longer text, but `toHaveText` compares the whole.
  // The name of the card, if it were still there, would make the second one fail.
  await expect(page.getByText('G.Toplama Ekle')).toHaveText('G.Toplama Ekle');
});

test('on a tablet the list shows a saved sale, and the next one can be started', async ({ app }) => {
  const { page } = app;
  // Set before the login, so that the app starts with the width of a tablet.
  await page.setViewportSize({ width: 1180, height: 820 });
  await app.login();
  await openNewInvoice(app, 'Perakende Satış');
  await enterBarcodes(app, productBarcodes(1));
  await expect(page.getByRole('button', { name: /^1\. / }).first()).toBeVisible();
  const number = await saveDocument(app);
  await expect(page.getByRole('button', { name: new RegExp(number) })).toBeVisible();
  await addInvoiceFromList(app, 'Perakende Satış');
  await expect(page.getByRole('tab', { name: 'Kalemler' })).toBeVisible();
});

test('a supplier’s invoice number stays when the branch is changed, in a new and in a saved document', async ({
  app,
}) => {
  const { page } = app;
  const paper = page.getByRole('textbox', { name: 'Fatura No', exact: true }).filter({ visible: true });
  const depot = (name: string) => page.getByRole('combobox', { name: 'Depo', exact: true }).getByText(name);
  await app.login();
  await openNewInvoice(app, 'Mal Alım');
  await paper.fill('SFT-77');
  await selectOption(app, 'Şube', 'Sahil');
  // The warehouse follows the branch, so its new name shows that the change has been worked
  // through. Only then can the number be checked for having survived it.
  await expect(depot('Sahil Depo')).toBeVisible();
  await chooseAccount(app, '120.001', 'Kavakönlü Gıda Pazarlama A.Ş.');
  await expect(paper).toHaveValue('SFT-77');
  await enterBarcodes(app, productBarcodes(1));
  await expect(page.getByText('KRT-001')).toBeVisible();
  const number = await saveDocument(app);
  await page.getByText(`Fiş: ${number}`).click();
  await selectOption(app, 'Şube', 'Merkez');
  await pressButtonOrTab(app, 'Tamam');
  await expect(depot('Merkez Depo')).toBeVisible();
  await page.getByRole('textbox', { name: 'Cari Kodu' }).click();
  await expect(paper).toHaveValue('SFT-77');
  // The document has two numbers, the supplier's in "Fatura No" and its own in "Fiş No". Changing
  // the branch of the saved document must replace neither.
  await expect(page.getByRole('textbox', { name: 'Fiş No', exact: true })).toHaveValue(number);
});

test('after a saved sale and its report the main menu opens without a question', async ({ app }) => {
  const { page } = app;
  await app.login();
  await openNewInvoice(app, 'Perakende Satış');
  await enterBarcodes(app, productBarcodes(1));
  await expect(page.getByRole('button', { name: /^1\. / }).first()).toBeVisible();
  await app.press('Kaydet');
  // No customer was chosen, so the save asks about that first. "Tamam" goes on without one, and
  // the next "Tamam" opens the report.
  await expect(page.getByText('Cari hesap seçilmedi')).toBeVisible();
  await app.press('Tamam');
  await expect(page.getByText('Rapor ekranına gidilsin mi?', { exact: true })).toBeVisible();
  await app.press('Tamam');
  await expect(page.getByRole('button', { name: 'Önizle' })).toBeVisible();
  await page.getByTestId('info-panel').click();
  await app.press('Ana Menüye Dön');
  // No "Tamam" is pressed before this. If the saved sale still counted as unsaved, a question
  // would come before the menu.
  await expect(page.getByText('Favoriler')).toBeVisible();
});
