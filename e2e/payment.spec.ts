/*
 * Plays through the payment of cash invoices, from entering the goods to the payments that the
 * server is asked to save. The tests build on `enterCashInvoice` and `pay`, which have to run in
 * this order, and count or read the recorded saves through `saves`. Several make the server
 * refuse, hold or forget something between the steps, to check that an invoice isn't saved twice
 * and a card isn't charged twice. The expected amounts rest on an invoice of two products, 92.34
 * lira in total.
 */
import { type App, expect, test } from './app.ts';
import { chooseAccount, enterBarcodes, productBarcodes } from './commonSteps.ts';

/**
 * `tsifm_islem` can carry out different operations, told apart by `islem_tipi`; without the
 * filter, the counts below could include calls that save nothing. The list is built anew at each
 * call, which `expect.poll` relies on.
 */
const saves = ({ server }: App) =>
  server.calls('tsifm_islem').filter(call => call.args.islem_tipi === 'tsifm_save');

/** `plan`: the code of its payment plan, if it has one. */
async function enterCashInvoice(app: App, plan?: string) {
  const parameters = { sifTur: '3', sifType: 'FAT', isKasaFisi: true };
  await app.openScreen('Scf2201', { title: 'Fatura (Kasadan)', mod: 'New', parameters });
  await chooseAccount(app, '120.003', 'Dağserpen Turizm İşletmeleri A.Ş.');
  if (plan) {
    await app.page.getByRole('textbox', { name: 'Ödeme Planı' }).fill(plan);
    await app.page.keyboard.press('Enter');
  }
  await enterBarcodes(app, productBarcodes(2));
  // Waits for the second product's line, so that no payment starts from an incomplete total.
  await expect(app.page.getByRole('button', { name: /^2\. .*Yaprak$/ })).toBeVisible();
}
/**
 * `amounts` maps the start of a payment button's name to what is typed, in the order of entry. An
 * empty text leaves the amount as the app proposes it: after '60' by card, `'Nakit - TL': ''`
 * takes the remaining 32.34 of 92.34. The keys become part of a regular expression, so they
 * mustn't contain its special characters.
 */
async function pay(app: App, amounts: Record<string, string>) {
  const { page } = app;
  await app.press('Kaydet', 'Tamam');
  for (const [way, amount] of Object.entries(amounts)) {
    await page.getByRole('button', { name: new RegExp(`^${way}`) }).click();
    if (amount) await page.getByRole('textbox', { name: way }).fill(amount);
    await app.press('Tamam');
  }
  await app.press('Kaydet');
}

/** Returns today's dollar rate in lira, from the demo server. */
function fetchDollarRate({ server }: App): number {
  // Asks the server directly, in a session of its own, so the page and its login aren't involved.
  const { msg: session_id } = server.answerCall('login', { username: 'demo', password: 'demo' });
  const { result } = server.answerCall('sis_doviz_kuru_listele', {
    session_id,
    firma_kodu: 1,
    donem_kodu: 2,
  }) as any;
  return Number(result.find((row: any) => row.adi === 'USD').kur1);
}

test('an invoice is paid by card, in lira and in dollars, and the rest stays owed', async ({ app }) => {
  await app.login();
  await enterCashInvoice(app);
  await pay(app, { 'KREDİ KARTI': '20,5', 'Nakit - TL': '10', 'Nakit - USD': '1', 'AÇIK HESAP': '' });
  await expect(app.page.getByText(/Fatura kaydedildi/)).toBeVisible();
  const [{ args }] = saves(app) as [any];
  // Each payment is in its own currency: the dollar counts as 1 here, but is subtracted from the
  // rest at its rate in lira.
  const paid = args.params._odemeler.map((one: any) => one.tutar);
  // 92.34 less 20.50, 10, and a dollar at the day's rate
  const open = Number((61.84 - fetchDollarRate(app)).toFixed(2));
  // Both lists are sorted by the same rule, so the order in which the payments were saved doesn't
  // matter.
  expect(paid.sort()).toEqual([1, 10, 20.5, open].sort());

  await app.press('Vazgeç');
  await app.openScreen('Scf2220');
  await app.page.getByText('120.003 Dağserpen', { exact: false }).first().click({ button: 'right' });
  await app.page.getByText('Ödemeler', { exact: true }).click();
  await expect(app.page.getByText(/^Kalan:/).last()).toHaveText(
    `Kalan: ${open.toFixed(2).replace('.', ',')}`,
  );

  // The payment is among the cash slips. Deleting it there deletes the invoice, and the question says so.
  await app.openScreen('Scf3100');
  await app.page.getByTestId(/^FT/).filter({ visible: true }).first().click({ button: 'right' });
  await app.page.getByText('Sil', { exact: true }).last().click();
  await expect(app.page.getByRole('dialog')).toContainText('Tüm ödemeleriyle fatura: FT');
});

// The first company also takes cash by currency, the second one by payment plan only.
for (const [company, first, paid] of [
  [undefined, 'Nakit - USD', '1,00'],
  ['Yelduran Deneme Ltd. Şti.', 'KREDİ KARTI', '20,00'],
] as const)
  test(`a remark doesn’t change how an invoice was paid: by ${first} and NAKIT`, async ({ app }) => {
    const { page } = app;
    app.company = company;
    const payments = () => (saves(app).at(-1) as any).args.params._odemeler;
    await app.login();
    await enterCashInvoice(app, '03');
    await pay(app, { [first]: paid });
    await expect(page.getByText(/Fatura kaydedildi/)).toBeVisible();
    const before = payments();
    // Only `first` was entered by hand, but the rest of the total is saved as a second payment.
    expect(before).toHaveLength(2);

    await app.press('Vazgeç');
    await app.openScreen('Scf3100');
    await page.getByTestId(/^FT/).filter({ visible: true }).first().click();
    await page.getByRole('textbox', { name: 'Açıklama', exact: true }).fill('Paket');
    await app.press('Kaydet', 'Tamam');
    await expect(page.getByText(new RegExp(`Önceki dağılım: .*${paid}`))).toBeVisible();
    // Nothing is filled in, so the invoice can't be saved by accident.
    await app.press('Kaydet');
    await expect(page.getByRole('dialog')).toContainText('arasında fark var');
    await app.press('Tamam');
    // The same split is entered again by hand. `NAKIT` has no amount in its tuple, so `amount` is
    // undefined and the app's own figure for the rest is kept.
    for (const [way, amount] of [[first, paid], ['NAKIT']] as const) {
      await page.getByRole('button', { name: new RegExp(`^${way}`) }).click();
      if (amount) await page.getByRole('textbox', { name: way }).fill(amount);
      await app.press('Tamam');
    }
    await app.press('Kaydet');
    await expect.poll(() => saves(app)).toHaveLength(2);
    expect(payments()).toEqual(before);
  });

test('an invoice that waits for its payment is called unsaved, not on its way', async ({ app }) => {
  const { page } = app;
  await app.login();
  await enterCashInvoice(app);
  await app.press('Kaydet', 'Tamam');
  await page.getByRole('button', { name: /^AÇIK HESAP/ }).click();
  await app.press('Tamam');
  await page.getByTestId('info-panel').click();
  await app.press('Ana Menüye Dön');
  await expect(page.getByRole('dialog')).toContainText('Yaptığınız değişiklikler kaydedilmedi');
  // Vazgeç stays with the invoice, and the payment entered before is still there to be saved.
  await app.press('Vazgeç', 'Kaydet');
  await expect(page.getByText(/Fatura kaydedildi/)).toBeVisible();
});

test('a card payment whose invoice was given up is reported, and used for the next invoice instead of charging again', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login('satis');
  await enterCashInvoice(app);
  await pay(app, { 'KREDİ KARTI': '' });
  // The card is charged first and the invoice is updated after it; refusing this second call
  // leaves a payment that belongs to no invoice.
  server.set({ fault: { method: 'tsifm_degistir', kind: 'refused' } });
  await app.press('Ödemeyi Al');
  await expect(page.getByText(/Ödeme alındı, ancak faturaya yazılamadı/)).toBeVisible();
  await app.press('Tamam', 'Geri');
  await page.getByTestId('info-panel').click();
  await app.press('Ana Menüye Dön');
  const taken = page.getByText(/Bu faturanın ödemesi cihazda alındı: 92,34/);
  await expect(taken).toBeVisible();
  // Vazgeç keeps the invoice open, and leaving it by Geri must give the same warning. Only Tamam
  // gives the invoice up.
  await app.press('Vazgeç', 'Geri');
  await expect(taken).toBeVisible();
  await app.press('Tamam');

  await enterCashInvoice(app);
  await pay(app, { 'KREDİ KARTI': '' });
  await expect(page.getByText(/hiçbir faturaya yazılmamış/)).toBeVisible();
  await app.press('Evet');
  await expect(page.getByText(/Fatura kaydedildi/)).toBeVisible();
  // The invoice that was given up never got as far as a save, so the single one is that of the
  // second invoice.
  expect(saves(app)).toHaveLength(1);

  // Saving the invoice again must not charge the customer's card again.
  await app.press('Vazgeç');
  await app.openScreen('Scf3100');
  await page.getByTestId(/^FT/).filter({ visible: true }).first().click();
  await page.getByRole('textbox', { name: 'Açıklama', exact: true }).fill('Elden teslim');
  await pay(app, { 'KREDİ KARTI': '' });
  await expect(page.getByRole('dialog')).toContainText('Bu fatura zaten kayıtlı');
  await app.press('Yalnız Kaydet');
  await expect.poll(() => saves(app)).toHaveLength(2);
  await expect(page.getByRole('dialog')).toContainText('Rapor ekranına gidilsin mi?');
});

test('an invoice that was being saved when the app was closed isn’t saved again', async ({ app }) => {
  const { page, server } = app;
  await app.login('satis');
  await enterCashInvoice(app);
  await pay(app, { 'KREDİ KARTI': '' });
  const release = server.hold('tsifm_islem', 1);
  await app.press('Ödemeyi Al');
  // Polls the server's list of faults until it is empty, which shows that the held save has
  // arrived. Closing the tab earlier could stop the save from being sent at all.
  await expect.poll(server.faults, 'the server is at it').toEqual([]);
  await app.closeTab();
  // The server finishes the save when the tab is gone, so the app never gets the answer and has to
  // find out when the invoice screen is opened again.
  release();
  await expect.poll(() => saves(app)).toHaveLength(1);

  await app.login('satis');
  const parameters = { sifTur: '3', sifType: 'FAT', isKasaFisi: true };
  await app.openScreen('Scf2201', { title: 'Fatura (Kasadan)', mod: 'New', parameters });
  await expect(page.getByText(/ama belge kaydedilmiş: FT/)).toBeVisible();
  await app.press('Tamam');
  // A new, empty invoice is open.
  await expect(page.getByRole('textbox', { name: 'Cari Kodu', exact: true })).toHaveValue('');
  expect(saves(app)).toHaveLength(1);
  // The new invoice has a draft until its number has arrived.
  await expect
    .poll(() => page.evaluate(() => Object.keys(localStorage).filter(name => /^(terminal|kept)/.test(name))))
    .toEqual([]);
});

test('a card payment is added to its invoice though the login was lost meanwhile', async ({ app }) => {
  const { page, server } = app;
  await app.login('satis');
  await enterCashInvoice(app);
  await pay(app, { 'KREDİ KARTI': '' });
  // The login may be lost only when the payment is ready to be taken; earlier, the loss would hit
  // another step.
  await expect(page.getByRole('button', { name: 'Ödemeyi Al' })).toBeVisible();
  server.set({ logins: 'lost' });
  await app.press('Ödemeyi Al');
  await expect(page.getByText(/Ödeme alındı, ancak faturaya yazılamadı/)).toBeVisible();
  await expect(page.getByText('Veriler getirildi')).toBeVisible();
  await app.press('Tamam', 'Kaydet', 'Evet');
  await expect(page.getByText(/Fatura kaydedildi/)).toBeVisible();
  expect(saves(app)).toHaveLength(1);
});

test('entered payments are restored with the draft of an invoice that couldn’t be saved', async ({ app }) => {
  const { page, server } = app;
  await app.login();
  await enterCashInvoice(app);
  // `field` narrows the fault to the saving operation, so that other operations of the same method
  // still work.
  server.set({ fault: { method: 'tsifm_islem', field: 'tsifm_save', kind: 'refused' } });
  await pay(app, { 'KREDİ KARTI': '60', 'Nakit - TL': '' });
  await expect(page.getByTestId('form-saving')).toBeHidden();
  await app.closeTab();
  await app.login();
  const parameters = { sifTur: '3', sifType: 'FAT', isKasaFisi: true };
  await app.openScreen('Scf2201', { title: 'Fatura (Kasadan)', mod: 'New', parameters });
  await app.press('Tamam', 'Kaydet', 'Tamam');
  await expect(page.getByRole('button', { name: /^KREDİ KARTI/ })).toContainText('60,00');
  await expect(page.getByRole('button', { name: /^Nakit - TL/ })).toContainText('32,34');
});
