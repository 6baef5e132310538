/*
 * Plays a waiter, a cashier and a courier, with the demo server holding, cutting or refusing
 * chosen calls. The main concern is money and food: an order or payment must count once, for the
 * right table and guest, even if its answer is late or lost. `createWaiter` supplies the taps, the
 * tables and the total, and `openTables` logs in and opens the table screen for it. A test sets
 * its fault or hold before the tap that sends the request, then compares the screen with the calls
 * that the server has logged. Amounts follow from the demo prices, for instance 30 for a tea and
 * 55 for an ayran.
 */
import { barcode } from '../demo-server/inventedNames.ts';
import { App, expect, test } from './app.ts';
import { selectOption } from './commonSteps.ts';

/** Returns what a waiter taps and sees in the restaurant's screens. */
function createWaiter({ page }: App) {
  // A string must be the whole name, so 'Hesap' doesn't also find 'Hesap 2'. Names that contain an
  // amount or state need a pattern. Covered screens are left out by the filter.
  const seen = (name: string | RegExp) =>
    page
      .getByRole('button', typeof name === 'string' ? { name, exact: true } : { name })
      .filter({ visible: true });
  return {
    async tap(...names: (string | RegExp)[]) {
      // One tap after the other: a click waits until its button is visible and enabled, so a list
      // of names can lead through several screens.
      for (const name of names) await seen(name).first().click();
    },
    // The comma ends the number. Without it, "Masa 1" would also match "Masa 10".
    table: (number: number) => seen(new RegExp(`^Masa ${number},`)),
    // Accepts both ways in which a total is written: "₺ 652,50" for a table's bill and "707,50 TL"
    // for an order. `\s` covers the space between thousands, as in "₺ 1 565,60".
    total: () =>
      page.getByRole('status').filter({ visible: true, hasText: /^(₺ [\d\s.]+,\d\d|[\d\s.]+,\d\d TL)$/ }),
    /** The notice that the app waits for an answer. */
    waitNotice: page.getByText(/(Yanıt bekleniyor|[Gg]önderiliyor) \.\.\.$/).filter({ visible: true }),
  };
}

async function openTables(app: App): Promise<ReturnType<typeof createWaiter>> {
  await app.login('garson');
  await app.openScreen('Rst1000');
  return createWaiter(app);
}

test('a restaurant order is sent to the kitchen, partly returned, and paid by card and in cash, which frees the table', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login('garson');
  const { tap, table, total } = createWaiter(app);
  await page.getByText('Restoran').first().click();
  await page.getByText('Masalar').first().click();

  // The second tap on the kebap goes to its line in the order, not to the menu, and halves the
  // portion.
  await tap(
    /^Masa 5, Boş/,
    'Mutfak',
    'Izgaralar',
    /^Adana Kebap/,
    /^Kuzu Şiş/,
    /1 X Adana Kebap/,
    'Yarım',
    'Kapat',
  );
  await tap('Diğer');
  // The last dish added, the şiş, goes to the second bill. The ayran that follows shows up on the
  // first one again.
  await page.getByLabel('Hesap', { exact: true }).click();
  await page.getByText('2', { exact: true }).last().click();
  await tap('Kapat', 'Bar', 'Soğuk İçecekler', /^Ayran/);
  // Half an Adana, a şiş on the second bill, and an ayran.
  await expect(total()).toHaveText('707,50 TL');
  await tap(/^Kaydet/);
  await expect(table(5)).toContainText('707,50');

  await tap(/^Masa 5,/, 'Ayran: İade', 'Tamam');
  await page.getByText('Çok bekledi').click();
  // The returned ayran takes 55 off: 707,50 becomes 652,50.
  await expect(total()).toHaveText('₺ 652,50');

  await tap('Hesap 2', 'Tahsilat', /^KREDİ KARTI/, 'Tamam', 'Tahsilat Yap');
  // The second bill held the şiş for 460, so 192,50 is left: half of a kebap that costs 385.
  await expect(total()).toHaveText('₺ 192,50');
  await tap('Tahsilat', /^NAKİT - TL/, '2', '0', '0', 'Tamam');
  // The guest gives 200 for 192,50, so 7,50 is change. A tip of 5 leaves 2,50 of it.
  await expect(page.getByText('7,50 TL')).toBeVisible();
  await tap(/^BAHŞİŞ/, '5', 'Tamam');
  await expect(page.getByText('2,50 TL', { exact: true })).toBeVisible();
  await tap('Tahsilat Yap');
  await expect(table(5)).toContainText('5');
  await expect(table(5)).toHaveAccessibleName('Masa 5, Boş');
  expect(server.calls('rst_masa_siparis_ekle')).toHaveLength(1);
  // One call for each of the two bills, while both dishes and the drink went to the kitchen in a
  // single order.
  expect(server.calls('rst_selfservis_ekle')).toHaveLength(2);
});

test('on a phone in landscape the payment screen shows all keys of its keypad', async ({ app }) => {
  const { page } = app;
  await page.setViewportSize({ width: 844, height: 390 });
  await app.login('garson');
  await app.openScreen('Rst1000');
  await createWaiter(app).tap(/^Masa 3,/, 'Tahsilat', /^KREDİ KARTI/);
  // A ratio of 1 demands that the whole key is in view, not just its edge. The three keys lie in
  // different parts of the keypad.
  for (const key of ['7', 'Sil', 'Tamam'])
    await expect(page.getByTestId(key).last()).toBeInViewport({ ratio: 1 });
});

test('dishes can be scanned with quantities, and an unknown barcode is reported without moving the buttons', async ({
  app,
}) => {
  const { page } = app;
  const { tap } = await openTables(app);
  await tap(/^Masa 5, Boş/, 'Diğer');
  await selectOption(app, 'Ürün Ara / Barkod Alanı Açılsın mı?', 'Barkod');
  await tap('Kapat');
  await expect(page.getByRole('dialog')).toBeHidden();
  // A number and a space before the code set the quantity, so the second scan adds three. The
  // first code comes twice and must raise its line to two instead of making a new one.
  await app.scan(barcode(19), `3 ${barcode(20)}`, barcode(19));
  await expect(page.getByText(/2 X Çay 500 gr/)).toBeVisible();
  await expect(page.getByText(/3 X Çay 1 kg/)).toBeVisible();
  // A quantity that was set counts for the next dish only.
  await tap('Miktar 4');
  // The four applies to the first code: 3 + 4 = 7. The next scan adds one again: 2 + 1 = 3.
  await app.scan(barcode(20), barcode(19));
  await expect(page.getByText(/3 X Çay 500 gr/)).toBeVisible();
  await expect(page.getByText(/7 X Çay 1 kg/)).toBeVisible();
  const placeOfBar = () => page.getByRole('button', { name: 'Bar', exact: true }).boundingBox();
  // The position is measured before the unknown code, as a message that pushed the buttons down
  // would make the waiter tap the wrong one.
  const before = await placeOfBar();
  await app.scan('999');
  await expect(page.getByRole('alert')).toContainText('Ürün bulunamadı.');
  expect(await placeOfBar()).toMatchObject({ y: before!.y });
});

test('an order whose answer was lost reaches the kitchen once, and a refused one stays on the device', async ({
  app,
}) => {
  const { page, server } = app;
  const { tap, table } = await openTables(app);
  const order = async (place: RegExp) => tap(place, 'Bar', 'Sıcak İçecekler', /^Çay/);

  await order(/^Masa 1,/);
  // The server takes the order, but its answer is lost. The app has to find out that the order is
  // there instead of sending it again, hence the single call below.
  server.set({ fault: { kind: 'cut', method: 'rst_masa_siparis_ekle' } });
  await tap(/^Kaydet/);
  await expect(table(1)).toContainText('30,00');
  expect(server.calls('rst_masa_siparis_ekle')).toHaveLength(1);

  await order(/^Masa 2,/);
  // A refusal is an answer: the order was surely not taken, so it may be sent again later without
  // a question.
  server.set({ fault: { kind: 'refused', method: 'rst_masa_siparis_ekle', text: 'Mutfak kapandı.' } });
  await tap(/^Kaydet/);
  await expect(page.getByRole('alert')).toHaveText('Mutfak kapandı.');
  // The order stays on the device when the table is left.
  await tap('Geri', 'Sakla');
  await expect(table(2)).toContainText('Gönderilmedi');
  await tap(/^Masa 2,/);
  await expect(page.getByText('1 X Çay')).toBeVisible();
  // The refusal was used up by the first attempt, so this one succeeds.
  await tap(/^Kaydet/);
  await expect(table(2)).toContainText('30,00');
});

test('an order whose answer was lost isn’t sent again after a colleague has closed the table’s bill', async ({
  app,
  browser,
}) => {
  const { page, server } = app;
  const { tap, table } = await openTables(app);
  await tap(/^Masa 1,/, 'Bar', 'Sıcak İçecekler', /^Çay/);
  // With the asterisk the fault also hits the calls by which the app could look the order up, and
  // `times: 0` keeps it from ending after one call. So the app can't tell whether the order
  // arrived.
  server.set({ fault: { kind: 'cut', method: 'rst_ma*', times: 0 } });
  await tap('Kaydet');
  await expect(page.getByRole('alert')).toContainText('bilinmiyor');
  await expect(page.getByTestId('siparis-satirlari')).toContainText('Ulaştı mı?');
  // The waiter can leave, and the table shows that its order may not have arrived.
  await tap('Geri');
  await expect(table(1)).toContainText('Ulaştı mı?');
  expect(server.calls('rst_masa_siparis_ekle')).toHaveLength(1);

  // A colleague takes another order and the payment at the same table, also without getting the answers.
  const context = await browser.newContext();
  const other = new App(await context.newPage(), server);
  server.set({ clearSettings: true });
  // The colleague needs answers again, but this tab must not find out anything before the bill is
  // closed. So it goes offline before the other one starts.
  await page.context().setOffline(true);
  await other.login('demo');
  await other.openScreen('Rst1000');
  const colleague = createWaiter(other);
  // The tea has reached the server, which is why the colleague sees 30 at the table. With the
  // ayran it becomes 85.
  await colleague.tap(/^Masa 1, ₺ 30,00/, 'MENÜ', 'Bar', 'Soğuk İçecekler', /^Ayran/);
  server.set({ fault: { kind: 'cut', method: 'rst_masa_siparis_ekle' } });
  await colleague.tap('Kaydet', /^Masa 1, ₺ 85,00/, 'Tahsilat', /^KREDİ KARTI/, 'Tamam');
  server.set({ fault: { kind: 'cut', method: 'rst_selfservis_ekle' } });
  await colleague.tap('Tahsilat Yap');
  await expect(colleague.table(1)).toHaveAccessibleName('Masa 1, Boş');

  await page.context().setOffline(false);
  // Back online, the app finds the table free. The order isn't open any more, but that doesn't
  // mean it got lost: it was on the bill that was paid.
  await expect(table(1)).not.toContainText('Ulaştı mı?', { timeout: 30_000 });
  await expect(table(1)).toHaveAccessibleName('Masa 1, Boş');
  await tap(/^Masa 1,/);
  await expect(page.getByText('Henüz ürün seçilmedi.')).toBeVisible();
  // Only the colleague's order, and one payment.
  expect(server.calls('rst_masa_siparis_ekle')).toHaveLength(1);
  // A second order in the log would be the waiter's tea, sent again to a table whose guests have
  // left.
  expect(server.calls('rst_selfservis_ekle')).toHaveLength(1);
  await context.close();
});

test('a table that is opened right after its order was sent has that order, also on a slow connection', async ({
  app,
}) => {
  const { page, server } = app;
  const { tap } = await openTables(app);
  await tap(/^Masa 5, Boş/, 'Bar', 'Sıcak İçecekler', /^Çay/);
  // Held for one call. The test below can see from the list of faults when that call has reached
  // the server.
  const cook = server.hold('rst_masa_siparis_ekle', 1);
  await tap('Kaydet');
  await expect.poll(server.faults, 'the server is at it').toEqual([]);
  // The hold on reading starts after the order has arrived and before its answer goes out. So the
  // reading that follows the order is the slow one.
  const read = server.hold('rst_menu_getir');
  cook();
  await expect(page.getByText('Masa 5: Sipariş mutfağa iletildi.')).toBeVisible();
  await tap(/^Masa 5,/);
  read();
  // The waiter opened the table before the fresh data came. Tapping this button succeeds only when
  // the screen lets the order be paid.
  await tap('Tahsilat');
});

test('another drink is ordered with three taps, and a slow server doesn’t block the next table', async ({
  app,
}) => {
  const { page, server } = app;
  const { tap, table } = await openTables(app);
  const release = server.hold('rst_masa_siparis_ekle');
  // Three taps: the table, one more of a drink that is already on it, and send.
  await tap(/^Masa 3,/, 'Ayran: Bir Tane Daha', 'Gönder');
  await expect(page.getByText('Masa 3: Gönderiliyor ...')).toBeVisible();
  await tap('Geri');
  await expect(table(3)).toContainText('Gönderiliyor');
  release();
  await expect(table(3)).not.toContainText('Gönderiliyor');
  await expect(page.getByText('Masa 3: Sipariş mutfağa iletildi.')).toBeVisible();
  await tap(/^Masa 3,/);
  // The new ayran has a line of its own beside the earlier one, and it was sent once.
  await expect(page.getByText('Ayran', { exact: true })).toHaveCount(2);
  expect(server.calls('rst_masa_siparis_ekle')).toHaveLength(1);
  // The app offers to send the open order first: it would be missing on the bill.
  await tap('Mercimek Çorbası: Bir Tane Daha', 'Tahsilat');
  await page.getByRole('dialog').getByRole('button', { name: 'Gönder' }).click();
  // The table had 975. The ayran adds 55 and the soup 95, which makes 1 125. A bill without the
  // open order would show 1 030.
  await expect(page.getByText('1 125,00 TL').first()).toBeVisible();
});

test('with a slow server a bill includes the drink still being ordered, but not what another guest has just paid', async ({
  app,
}) => {
  const { server } = app;
  const { tap, table, waitNotice } = await openTables(app);
  const cook = server.hold('rst_masa_siparis_ekle');
  // The payment is asked for while the extra ayran is still on its way, so the payment screen has
  // to wait for it.
  await tap(/^Masa 3,/, 'Hesap 1', 'Ayran: Bir Tane Daha', 'Gönder', 'Tahsilat');
  await expect(waitNotice).toBeVisible();
  cook();
  await tap(/^KREDİ KARTI/, 'Tamam');
  const pay = server.hold('rst_selfservis_ekle');
  // The first guest's payment is now the one under way. The second tap on "Hesap 1" gives up that
  // choice, so the next payment is for the rest of the table.
  await tap('Tahsilat Yap', 'Geri', 'Hesap 1', 'Tahsilat');
  await expect(waitNotice).toBeVisible();
  pay();
  await tap(/^KREDİ KARTI/, 'Tamam', 'Tahsilat Yap');
  await expect(table(3)).toHaveAccessibleName('Masa 3, Boş');
  const paid = server.calls('rst_selfservis_ekle').map(({ args }: any) => args.kart.__tahsilatlar._odemeler);
  // The first guest pays 205 and the new ayran, 260. The rest is 770. If the payment under way
  // were ignored, the second amount would be 1 030.
  expect(paid).toMatchObject([[{ tutar: 260 }], [{ tutar: 770 }]]);
});

test('at the counter the next guest is served while a payment is being sent, and a refused payment stays listed', async ({
  app,
}) => {
  const { page, server } = app;
  const { tap, total } = await openTables(app);
  await tap('İşlemler', 'Self Servis', 'Bar', 'Sıcak İçecekler', /^Çay/, 'Tahsilat', /^KREDİ KARTI/, 'Tamam');
  // Just the first payment is held, so the next guest's can overtake it.
  const release = server.hold('rst_selfservis_ekle', 1);
  await tap('Tahsilat Yap', 'Geri', /^Filtre Kahve/);
  const lines = page.getByTestId('siparis-satirlari');
  await expect(lines).toContainText(/1 X Çay.*Gönderiliyor/);
  // The coffee alone. With the tea, which is still being paid, it would be 125.
  await expect(total()).toHaveText('95,00 TL');
  server.set({ fault: { kind: 'refused', method: 'rst_selfservis_ekle', text: 'Kasa kapalı.' } });
  await tap('Hızlı Nakit');
  await expect(lines).toHaveText(/Henüz ürün seçilmedi.*1 X Çay.*1 X Filtre Kahve.*Kaydedilmedi/);
  // Tapping the listed order brings it back with the reason for the refusal, so it can be paid
  // again.
  await tap(/1 X Filtre Kahve/);
  await expect(page.getByRole('alert')).toHaveText('Kasa kapalı.');
  await tap('Hızlı Nakit');
  await expect(page.getByText('Self Servis: Tahsil edildi: 95,00 TL')).toBeVisible();
  await expect(lines).toHaveText(/Henüz ürün seçilmedi.*1 X Çay/);
  release();
  await expect(page.getByText('Self Servis: Tahsil edildi: 30,00 TL')).toBeVisible();
  // As a string this has to be the whole text: nothing is listed any more.
  await expect(lines).toHaveText('Henüz ürün seçilmedi.');
  const sold = server.calls('rst_selfservis_ekle').map(({ args }: any) => args.kart.__siparisler);
  const coffee = [{ stokaciklamasi: 'Filtre Kahve' }];
  // The demo server logs the slow call last.
  expect(sold).toMatchObject([coffee, coffee, [{ stokaciklamasi: 'Çay' }]]);
});

test('at the counter the next guest isn’t charged to the account of the last one, whose payment is still being sent', async ({
  app,
}) => {
  const { page, server } = app;
  // With this parameter the app asks for the account as soon as an order is begun.
  server.set({ parameters: { 'rst.restoran.yenimasaacilisindamasabilgidialogugoster': 'E' } });
  const { tap } = await openTables(app);
  await tap('İşlemler', 'Self Servis');
  const account = page.getByRole('textbox', { name: 'Kart No' });
  await account.fill('120.003');
  await account.press('Enter');
  const release = server.hold('rst_selfservis_ekle', 1);
  // The first guest has the account 120.003, and his payment is the one being held.
  await tap('Kaydet', 'Bar', 'Sıcak İçecekler', /^Filtre Kahve/, 'Hızlı Nakit', 'Geri');
  // The next guest's question is answered without entering anything. An account still in the field
  // would be charged for the tea.
  await tap('Kaydet', 'Bar', 'Sıcak İçecekler', /^Çay/, 'Hızlı Nakit');
  // Shows for each sale its first dish and whether an account was charged. `Number` comes first
  // because a key may be the text "0", which would count as true by itself; a missing key gives
  // NaN and so false.
  const sales = () =>
    server
      .calls('rst_selfservis_ekle')
      .map(({ args }: any) => [
        args.kart.__siparisler[0].stokaciklamasi,
        !!Number(args.kart.__tahsilatlar._key_scf_carikart),
      ]);
  await expect.poll(sales).toEqual([['Çay', false]]);
  release();
  await expect.poll(sales).toEqual([
    ['Çay', false],
    ['Filtre Kahve', true],
  ]);
});

for (const address of ['a secure address', 'plain http'])
  test(`two browser tabs at one table, on ${address}: each sends its own order, once`, async ({ app }) => {
    const { page, server } = app;
    // Browsers have `navigator.locks` only on secure addresses.
    if (address === 'plain http')
      await page
        .context()
        .addInitScript(() => Object.defineProperty(navigator, 'locks', { value: undefined }));
    // Both tabs belong to one browser context and share its storage, so each could pick up the
    // order that the other has stored.
    const other = new App(await page.context().newPage(), server);
    // Both orders are entered before either is sent, so that they lie on the device at the same
    // time.
    for (const tab of [app, other]) {
      await tab.login('garson');
      await tab.openScreen('Rst1000');
      await createWaiter(tab).tap(
        /^Masa 1,/,
        'Bar',
        'Sıcak İçecekler',
        tab === app ? /^Çay/ : /^Filtre Kahve/,
      );
    }
    await createWaiter(app).tap('Kaydet');
    await createWaiter(other).tap('Kaydet');
    // The tables are read every 15 seconds.
    await expect(createWaiter(other).table(1)).toContainText('125,00', { timeout: 20_000 });
    // Dishes of one order are joined by commas, so an order that mixes both tabs would show up as
    // one text with two names.
    const sent = server
      .calls('rst_masa_siparis_ekle')
      .map(({ args }: any) => args.kart.__siparisler.map((line: any) => line.stokaciklamasi).join());
    // The order of arrival doesn't matter, hence the sorting. It goes by character code, which
    // puts "F" before "Ç".
    expect(sent.sort()).toEqual(['Filtre Kahve', 'Çay']);
  });

test('an unsent order is restored with guests and notes, and a new order after the bill takes the bill back', async ({
  app,
}) => {
  const { page } = app;
  // Used twice: the second call starts over with a new login, after which the unsent order has to
  // come back from the device.
  const open = async () => {
    await app.login('garson');
    await app.openScreen('Rst1000');
    await page.getByRole('tab', { name: 'Bahçe' }).click();
  };
  await open();
  const { tap, table, total } = createWaiter(app);
  await tap(/^Masa 1,/, 'Mutfak', 'Izgaralar', /^Adana Kebap/, /1 X Adana Kebap/, 'Not / Çeşni', 'Acısız');
  await page.getByText('Soğan').click();
  await tap('Kaydet', /^Kişi Sayısı/);
  await page.getByText('4', { exact: true }).last().click();
  await expect(page.getByText('Acısız, Soğan yok')).toBeVisible();

  await open();
  await expect(table(1)).toContainText('Gönderilmedi');
  await tap(/^Masa 1,/);
  await expect(page.getByText('4 kişi')).toBeVisible();
  await tap('Kaydet', /^Masa 1,/);
  await expect(page.getByText('Acısız, Soğan yok')).toBeVisible();
  // A kebap, and the cover of four.
  await expect(total()).toHaveText('₺ 465,00');

  await tap('Hesap');
  await expect(page.getByText(/^Hesap alındı \(Kişi: 1\)/)).toBeVisible();
  // The bill was already requested, so the button both takes it back and sends the tea: 465 + 30 =
  // 495.
  await tap('MENÜ', 'Bar', 'Sıcak İçecekler', /^Çay/, 'Hesabı Geri Al ve Gönder');
  await expect(table(1)).toContainText('495,00');
});

test('a request that the browser has sent twice is noticed: cover charges, returns, and items moved to another bill', async ({
  app,
}) => {
  const { page, server } = app;
  const { tap, table, total } = await openTables(app);
  const isTold = async (text: string) => {
    await expect(page.getByRole('dialog')).toContainText(text);
    await tap('Tamam');
  };
  await page.getByRole('tab', { name: 'Bahçe' }).click();
  // Five of the same drink, so that one too many in a return or move is still possible and has to
  // be noticed by its number.
  await tap(/^Masa 1, Boş/, 'Bar', 'Soğuk İçecekler', 'Miktar 5', /^Kola/);
  // The field limits the fault to the call that applies the cover charge. Other calls of the same
  // method go through.
  server.set({ fault: { kind: 'closed', method: 'rst_menu_getir', field: 'kuveruygula' } });
  await tap('Kaydet');
  await isTold('Küver masada iki kez görünüyor');
  await tap(/^Masa 1,/);
  // Five colas at 75 make 375, and the cover of 20 was charged twice: 415 instead of 395. The app
  // tells this and leaves the correction to the waiter.
  await expect(total()).toHaveText('₺ 415,00');

  server.set({ fault: { kind: 'closed', method: 'rst_satir_iade' } });
  await tap('Kola: İade', 'Tamam');
  await page.getByText('Çok bekledi').click();
  await isTold('Kola: hesapta beklenenden az kaldı');
  // One cola was to be returned, but two were: 415 − 150 = 265.
  await expect(total()).toHaveText('₺ 265,00');

  await tap('Hesabı Böl');
  await page.getByText('Kola', { exact: true }).click();
  await tap('Hesap 2', '1');
  // The same fault now hits the move of one cola to the second bill.
  server.set({ fault: { kind: 'closed', method: 'rst_menu_getir' } });
  await tap('Tamam');
  await isTold('Kola: hesapta beklenenden az kaldı');
  await tap('Geri');
  await page.getByRole('tab', { name: 'Salon' }).click();
  // The mouse button stays down for 800 ms, which the app takes as a long press and answers with
  // the table's menu.
  await table(3).click({ delay: 800 });
  await page.getByText('Küver', { exact: true }).click();
  await tap('9');
  // Here the cover is charged by hand from the table's menu, not with an order, and has to be
  // checked in the same way.
  server.set({ fault: { kind: 'closed', method: 'rst_menu_getir', field: 'kuveruygula' } });
  await tap('Tamam');
  await isTold('Küver masada iki kez görünüyor');
});

test('saving a table’s note keeps the account that a colleague has entered meanwhile', async ({ app }) => {
  const { page, server } = app;
  const { tap, table } = await openTables(app);
  await tap(/^Masa 3,/, 'Masa Bilgi');
  // The note is typed first, so that the form was filled from data without the colleague's
  // changes.
  await page.getByRole('textbox', { name: 'Masa Notu' }).fill('Pasta saat dokuzda');
  // The colleague's work is done directly on the demo server. The answer to the login carries the
  // session's id in `msg`.
  const { msg: session_id } = server.answerCall('login', { username: 'demo', password: 'demo' });
  const session = { session_id, firma_kodu: 1, donem_kodu: 2 };
  const [account] = server.answerCall('scf_carikart_listele', { ...session, limit: 1 }).result as any[];
  const open = server.answerCall('rst_siparis_listele', { ...session, limit: 50 }).result as any[];
  // The table number is a text in the server's answer, so it is compared with '3'.
  const { _key } = open.find(one => one.masano === '3');
  const params = { basitsiparisbilgisiekle: true, _key, _key_scf_carikart: account._key, kisisayisi: 5 };
  server.answerCall('rst_menu_getir', { ...session, params });
  // Saving must send the note without overwriting the account and the five guests, of which this
  // form knows nothing.
  await tap('Kaydet', 'Geri');
  await expect(table(3)).toContainText(account.unvan);
  await table(3).click({ delay: 800 });
  await page.getByRole('radio', { name: 'Masa Bilgi' }).click();
  await expect(page.getByRole('textbox', { name: 'Masa Notu' })).toHaveValue('Pasta saat dokuzda');
  await expect(page.getByRole('combobox', { name: 'Kişi Sayısı' })).toHaveText('5');
});

/**
 * Gives the account 120.002 a discount of 10 %, and makes the app ask for the account when a table is opened.
 * Returns the account's key.
 */
function giveAccountDiscount({ server }: App) {
  // A session of its own lets the helper change the data before or beside the page's login.
  const { msg: session_id } = server.answerCall('login', { username: 'demo', password: 'demo' });
  const session = { session_id, firma_kodu: 1, donem_kodu: 2 };
  const filters = [{ field: 'carikartkodu', operator: '=', value: '120.002' }];
  const [{ _key }] = server.answerCall('scf_carikart_listele', { ...session, filters }).result as any[];
  server.answerCall('scf_carikart_guncelle', { ...session, kart: { _key, indirimorani: '10' } });
  const parameters = ['cariindirimiuygula', 'yenimasaacilisindamasabilgidialogugoster'];
  // Both settings get the value 'E' under their full name: one applies the account's discount, the
  // other asks for the account.
  server.set({ parameters: Object.fromEntries(parameters.map(name => [`rst.restoran.${name}`, 'E'])) });
  return _key;
}

test('the discount of an account that is entered with the first order applies at once', async ({ app }) => {
  const { page, server } = app;
  giveAccountDiscount(app);
  const { tap, waitNotice } = await openTables(app);
  await tap(/^Masa 5, Boş/);
  await page.getByLabel('Kart No', { exact: true }).fill('120.002');
  await tap('Kaydet', 'Mutfak', 'Izgaralar', /^Adana Kebap/);
  // Holds just the call that stores the account. The order itself gets through, so the table
  // already shows 385 without the discount.
  const release = server.hold('rst_menu_getir', 0, 'basitsiparisbilgisiekle');
  await tap('Kaydet', 'Geri', 'Geri', /^Masa 5, .*385,00/, 'Tahsilat');
  // The payment must wait until the account is stored, or it would ask for the full price.
  await expect(waitNotice).toBeVisible();
  release();
  await tap(/^NAKİT - TL/);
  // 385 less 10 % is 346,50.
  await expect(page.getByTestId('numarator')).toHaveText('346,50');
});

test('an account or number of guests just entered for a table applies at once to its payment and cover charge', async ({
  app,
}) => {
  const { page, server } = app;
  const _key = giveAccountDiscount(app);
  const { tap, table } = await openTables(app);
  // Each answer takes 800 ms, so the steps below overtake the saving of what was entered just
  // before.
  server.set({ fault: { kind: 'slow', ms: 800, times: 0 } });
  await tap(/^Masa 3,/, 'Masa Bilgi');
  await page.getByLabel('Kart No', { exact: true }).fill('120.002');
  await tap('Kaydet', 'Tahsilat', /^NAKİT - TL/);
  // 975 less 10 % is 877,50, though the account was entered a moment ago.
  await expect(page.getByTestId('numarator')).toHaveText('877,50');
  await tap('Tamam', 'Tahsilat Yap');
  await expect(table(3)).toHaveAccessibleName('Masa 3, Boş', { timeout: 15_000 });
  const [paid] = server.calls('rst_selfservis_ekle');
  // The payment must also name the account, not merely use its discount.
  expect(paid!.args).toMatchObject({ kart: { __tahsilatlar: { _key_scf_carikart: _key } } });

  await table(7).click({ delay: 800 });
  await page.getByText('Masa Bilgi').click();
  await selectOption(app, 'Kişi Sayısı', '5');
  await tap('Kaydet');
  // Opened again right after saving, while the new number of guests may still be on its way.
  await table(7).click({ delay: 800 });
  await page.getByText('Küver', { exact: true }).click();
  await page.getByText('Kişi Başı').click();
  await tap('2', '0', 'Tamam');
  // 1 570 and 5 × 20.
  await expect(table(7)).toContainText('1 670,00');
});

test('no table is shown as free before its hall was loaded', async ({ app }) => {
  const { page, server } = app;
  const { tap, table } = await openTables(app);
  await expect(table(5)).toBeVisible();
  // The hall's data is held before its tab is chosen, so the screen has to show something without
  // knowing the state of its tables.
  const release = server.hold('rst_menu_getir');
  await page.getByRole('tab', { name: 'Bahçe' }).click();
  // "Boş" at this point would be a guess, and a waiter might seat guests at a taken table.
  await expect(page.getByRole('button', { name: /, Boş$/ })).toHaveCount(0);
  release();
  await tap(/^Masa 1, Boş/);
});

test('an order entered without a network for an occupied table can be sent later, and is sent once', async ({
  app,
}) => {
  const { page, server } = app;
  const { tap, table } = await openTables(app);
  // Open both screens once: without a network they need what they have loaded.
  await tap(/^Masa 3,/, 'MENÜ', 'Geri', 'Geri');
  await page.context().setOffline(true);
  await tap(/^Masa 3,/, 'MENÜ', 'Bar', 'Sıcak İçecekler', /^Çay/, 'Kaydet');
  // Without a connection the order surely didn't leave the device, so it can simply be sent again.
  await expect(page.getByRole('alert')).toHaveText('Bağlantı yok, sipariş gönderilmedi.');
  await page.context().setOffline(false);
  await tap('Kaydet');
  // 975 and the tea of 30. The failed attempt must not have left a second order behind.
  await expect(table(3)).toContainText('1 005,00');
  expect(server.calls('rst_masa_siparis_ekle')).toHaveLength(1);
});

test('moving guests to a table that was taken meanwhile warns that the bills will be joined', async ({
  app,
}) => {
  const { page, server } = app;
  const { tap, table } = await openTables(app);
  await table(3).click({ delay: 800 });
  // The choice of tables is already open when the table below is taken, so it still shows table 5
  // as free.
  await page.getByText('Masa Taşı').click();
  const { msg: session_id } = server.answerCall('login', { username: 'demo', password: 'demo' });
  const session = { session_id, firma_kodu: 1, donem_kodu: 2 };
  const { result } = server.answerCall('rst_menu_getir', { ...session, params: {} }) as any;
  const [hall] = result.__salonlar;
  // The first group with dishes is used, as a group may be empty.
  const [dish] = result.__menugruplari.find((one: any) => one.__urunler.length).__urunler;
  const line = {
    _key_scf_stokkart: dish._key,
    miktar: 1,
    birimfiyati: 95,
    porsiyon: 1,
    dovizkuru: 1,
    kisino: '1',
  };
  // Index 4 is the fifth table of the first hall, the one that is chosen below.
  const kart = { _key_rst_masa: hall.__masalar[4]._key, _key_rst_salon: hall._key, __siparisler: [line] };
  server.answerCall('rst_masa_siparis_ekle', { ...session, kart });
  await tap('Masa 5, Boş');
  // The app has to look at the target table once more after the tap, as what it shows is out of
  // date. The text goes on with the amount there.
  await expect(page.getByRole('dialog')).toContainText('hesaplar birleşir. (₺ ');
});

test('a dish gets another price, and is moved to another table', async ({ app }) => {
  const { page } = app;
  const { tap, table, total } = await openTables(app);
  await tap(/^Masa 7,/, 'Künefe: Fiyat Değiş');
  await selectOption(app, 'Fiyat Tipi', 'Fiyat 2');
  await tap('Tamam');
  await expect(total()).toHaveText('₺ 1 565,60');
  const hold = () => page.getByText('Künefe', { exact: true }).click({ delay: 800 });
  await hold();
  // Back cancels the move, and stays at the table.
  await tap('Geri');
  await hold();
  await tap('Masaya Taşı');
  await selectOption(app, 'Masa', '9');
  await tap('Tamam');
  await expect(total()).toHaveText('₺ 1 130,00');
  await tap('Geri');
  await expect(table(9)).toContainText('435,60');
});

test('a double tap moves a drink to another guest’s bill only once', async ({ app }) => {
  const { page, server } = app;
  const { tap, total } = await openTables(app);
  await tap(/^Masa 3,/, 'Hesabı Böl');
  await page.getByText('Ayran', { exact: true }).click();
  // The hold covers the calls of the first tap, and the second tap 300 ms later meets a move that
  // isn't finished.
  const release = server.hold('rst_m*');
  await tap('Hesap 2');
  await page.waitForTimeout(300);
  await tap('Hesap 2');
  release();
  await tap('1', 'Tamam');
  await expect(page.getByRole('dialog')).toBeHidden();
  await tap('Hesap 2');
  // Two Adanas, and one of the two drinks.
  await expect(total()).toHaveText('₺ 825,00');
});

test('a discount for a guest who has paid meanwhile isn’t given to the others', async ({ app }) => {
  const { page, server } = app;
  const { tap, total } = await openTables(app);
  await tap(/^Masa 3,/, 'Hesap 1', 'Tahsilat', /^KREDİ KARTI/, 'Tamam');
  // The first guest's payment is under way while a discount for that same guest is being entered.
  const release = server.hold('rst_selfservis_ekle');
  await tap('Tahsilat Yap', 'Geri', 'Hesap 1', 'İndirim %');
  await expect(page.getByRole('dialog')).toContainText('İndirim yalnız 1. hesaba uygulanacak');
  await tap('Uygula');
  release();
  await expect(page.getByText(/Tahsil edildi: 205,00 TL/)).toBeVisible();
  // The paid 205 are gone, and the total is that of the other guest. The discount still belongs to
  // the first bill.
  await expect(total()).toHaveText('₺ 770,00');
  await tap('1', '0', 'Tamam');
  // Nothing is left on that bill, so the app must say so instead of taking 10 % off the other
  // guest's items.
  await expect(page.getByText('İndirim yapılacak satır yok.')).toBeVisible();
});

test('if a guest’s bill is paid before its payment screen opens, the bill of the whole table isn’t opened instead', async ({
  app,
}) => {
  const { page, server } = app;
  const { tap, total } = await openTables(app);
  // "Hayır" declines to send the extra ayran, so it stays an open order and isn't part of the
  // amounts below.
  await tap(/^Masa 3,/, 'Ayran: Bir Tane Daha', 'Hesap 2', 'Tahsilat', 'Hayır', /^KREDİ KARTI/, 'Tamam');
  const release = server.hold('rst_selfservis_ekle');
  // The second tap on the payment button comes while the second guest's payment is still held.
  await tap('Tahsilat Yap', 'Geri', 'Tahsilat');
  release();
  await expect(page.getByText(/Tahsil edildi: 770,00 TL/)).toBeVisible();
  // The paid bill is gone and the first guest's 205 remain. The payment screen must not open for
  // them, as nobody asked for that.
  await expect(total()).toHaveText('₺ 205,00');
  // The question about the unsent ayran is declined again. Reaching the table's details shows that
  // no payment screen is in the way.
  await tap('Hayır', 'Masa Bilgi');
  await expect(page.getByText('Masa Bilgisi')).toBeVisible();
});

test('if a guest’s bill is paid while its payment screen opens, that screen doesn’t show the other guests’ items', async ({
  app,
}) => {
  const { page, server } = app;
  const { tap } = await openTables(app);
  await tap(/^Masa 3,/, 'Hesap 2', 'Tahsilat', /^KREDİ KARTI/, 'Tamam');
  const pay = server.hold('rst_selfservis_ekle', 1);
  await tap('Tahsilat Yap', 'Geri');
  // The third argument picks the call with that field, so that reading the guest's bill can be
  // held apart from the payment.
  const open = server.hold('rst_menu_getir', 1, 'masakisidegerleri');
  await tap('Tahsilat');
  // An empty list means that both held calls have arrived. Letting one go earlier would test
  // another order of events.
  await expect.poll(server.faults, 'the server is at both').toEqual([]);
  pay();
  await expect(page.getByText(/Tahsil edildi: 770,00 TL/)).toBeVisible();
  // The payment is finished first, and the reading of the bill is answered after it. The bill is
  // then empty, and the screen has to stay with it.
  open();
  await expect(page.getByText('Ödenen')).toBeVisible();
  await expect(page.getByText('Hesap 2')).toBeVisible();
  // 205 is the first guest's bill. It would appear if an empty choice were taken for the whole
  // table.
  await expect(page.getByText('205,00 TL', { exact: true })).toBeHidden();
});

test('a guest’s bill that is chosen before the payment screen opens is the one that it shows', async ({
  app,
}) => {
  const { tap, total } = await openTables(app);
  await tap(/^Masa 3,/);
  await expect(total()).toHaveText('₺ 975,00');
  // Refreshing and the way to the payment are held, so the bill can still be chosen after the
  // payment button was tapped.
  const release = app.server.hold('rst_m*');
  await tap('Yenile', 'Tahsilat', 'Hesap 2');
  release();
  // 770 is the second bill. The choice that was valid at the first tap would give 975.
  await expect(app.page.getByTestId('KREDİ KARTI')).toContainText('770,00');
});

test('a bill that is requested right after an order is made, though the waiter has left the table’s screen', async ({
  app,
}) => {
  const { page, server } = app;
  const { tap } = await openTables(app);
  const release = server.hold('rst_masa_siparis_ekle');
  // The bill is requested while the order is still held, and the waiter goes back at once. The
  // request has to survive the closing of its screen.
  await tap(/^Masa 3,/, 'Ayran: Bir Tane Daha', 'Gönder', 'Hesap', 'Geri');
  release();
  await expect(page.getByText('Salon salonunun 3 numaralı masasının hesabı alındı.')).toBeVisible();
});

test('a waiter can take the next order while his request for a bill gets no answer', async ({ app }) => {
  const { tap, total } = await openTables(app);
  await tap(/^Masa 3,/);
  await expect(total()).toHaveText('₺ 975,00');
  // `times: 0` leaves the matching calls without an answer for the rest of the test.
  app.server.set({ fault: { kind: 'silent', times: 0, method: 'rst_m*' } });
  await tap('Yenile', 'Hesap');
  // The menu must stay usable although neither the refresh nor the bill has been answered.
  await expect(app.page.getByTestId('MENÜ')).toBeEnabled();
  await tap('MENÜ');
  await expect(app.page.getByText('Henüz ürün seçilmedi.')).toBeVisible();
});

test('dishes are found by name one after the other, and a free one is marked as such', async ({ app }) => {
  const { page } = app;
  const { tap, table, total } = await openTables(app);
  await tap(/^Masa 2,/, 'Ürün Ara');
  for (const [typed, dish] of [
    ['kün', /^Künefe/],
    ['ayr', /^Ayran/],
  ] as const) {
    // Typed without clicking the field again: the search must be empty and have the focus after a
    // dish was chosen.
    await page.keyboard.type(typed);
    await tap(dish);
  }
  await tap(/1 X Künefe/, 'İkram', 'Kapat', /^Kaydet/);
  // The free dessert would cost 220. The ayran's 55 are the whole bill.
  await expect(table(2)).toContainText('55,00');
  await tap(/^Masa 2,/);
  await expect(page.getByText('1,00 X 220,00 · İkram')).toBeVisible();
  await expect(total()).toHaveText('₺ 55,00');
});

test('dish notes that arrive late are asked for one dish after the other, and for none already sent', async ({
  app,
}) => {
  const { page, server } = app;
  server.set({ parameters: { 'rst.restoran.menusecimdesiparisnotugoster': 'E' } });
  const { tap, table } = await openTables(app);
  // Two holds for one call each, so the notes of the two dishes can be let go separately.
  const [first, next] = [1, 2].map(() => server.hold('rst_stok_siparisnotu_getir', 1));
  await tap(/^Masa 5, Boş/, 'Mutfak', 'Izgaralar', /^Adana Kebap/);
  // One hold left means that the kebap's request has taken the first. Without this wait the two
  // releases could be swapped.
  await expect.poll(() => server.faults().length).toBe(1);
  await tap(/^Kuzu Şiş/);
  first!();
  const notes = page.getByText('Not / Çeşni').locator('..').filter({ visible: true });
  await expect(notes).toContainText('Adana Kebap');
  // The second dish's notes arrive while the question for the first is open. They must wait and
  // not replace it.
  next!();
  await tap('Acısız', 'Kaydet');
  await expect(notes).toContainText('Kuzu Şiş');
  await tap('Az Pişmiş', 'Kaydet');
  const lines = page.getByTestId('siparis-satirlari');
  // Each line has the note that was chosen for it, so the answers weren't mixed up.
  await expect(lines).toContainText(/Kuzu Şiş.+Az Pişmiş.+Adana Kebap.+Acısız/);

  // Waits for the answer itself, as a question that fails to appear can't be waited for.
  const late = page.waitForResponse(async answer => (await answer.text()).includes('siparisnotulistesi'));
  const gone = server.hold('rst_stok_siparisnotu_getir');
  await tap(/1 X Kuzu Şiş/, 'Not / Çeşni', 'Kapat', 'Kaydet');
  // The kebap and the şiş: 385 + 460 = 845. The order was sent while the notes were still held.
  await expect(table(5)).toContainText('845,00');
  gone();
  await late;
  // The late notes belong to a dish that was already sent. A question for them would cover these
  // buttons.
  await tap(/^Masa 5,/, 'MENÜ');
});

test('a bill charged to a hotel room appears on the guest’s folio', async ({ app }) => {
  const { page, server } = app;
  const { tap, table } = await openTables(app);
  await tap(/^Masa 3,/, 'Tahsilat', /^ODA KREDİ/);
  // The guest is found by room number and by name.
  const search = page.getByRole('textbox', { name: 'Ara' }).filter({ visible: true });
  // The name is typed without its Turkish letter: "sule" has to find "Şule".
  for (const text of ['105', 'sule']) {
    await search.fill(text);
    await search.press('Enter');
    await expect(page.getByText('Nilay')).toBeHidden();
    await expect(page.getByText('Şule Ösünbey')).toBeVisible();
  }
  await page.getByText('Şule Ösünbey').click();
  await tap('Tamam', 'Tahsilat Yap');
  await expect(table(3)).toHaveAccessibleName('Masa 3, Boş');
  const [paid] = server.calls('rst_selfservis_ekle');
  expect(paid!.args).toMatchObject({ kart: { __tahsilatlar: { _odemeler: [{ turu: 'O', tutar: 975 }] } } });
  const { msg: session_id } = server.answerCall('login', { username: 'demo', password: 'demo' });
  // Sorted by falling key and limited to one, the query returns the latest entry, which has to be
  // the bill just charged.
  const query = { session_id, firma_kodu: 1, donem_kodu: 2, sorts: [{ field: '_key', sorttype: 'DESC' }] };
  const { result } = server.answerCall('ote_folyoislem_listele', { ...query, limit: 1 });
  expect(result).toMatchObject([
    { aciklama: 'Restoran RST000001', departmanadi: 'Restoran', borc: '975.0000000000' },
  ]);
});

test('an advance payment and a discount reduce the bill, and entered payments are given up only after a question', async ({
  app,
}) => {
  const { page, server } = app;
  const { tap, total } = await openTables(app);
  await tap(/^Masa 3,/, 'Ön Ödeme', /^KREDİ KARTI/, '1', '0', '0', 'Tamam', 'Tahsilat Yap');
  // The advance of 100 is taken off at once: 975 − 100 = 875.
  await expect(total()).toHaveText('₺ 875,00');
  // "İndirim T." sets what is left to pay: 150 of the second bill's 770.
  await tap('Hesap 2', 'İndirim T.', '1', '5', '0', 'Tamam');
  await expect(total()).toHaveText('₺ 150,00');
  await tap('Hesap 2', 'İndirim T.', 'Uygula');
  // The discount on the second bill took 620 off, so the table owes 255. Without that bill's 150
  // this leaves 105.
  await expect(page.getByTestId('numarator')).toHaveText('105,00');
  await tap('Vazgeç');
  // A double tap opens the payment screen once.
  const release = server.hold('rst_menu_getir');
  await page.getByTestId('Tahsilat').dblclick();
  release();
  await tap(/^NAKİT - TL/, '1', '0', '0', 'Tamam', 'Tahsilat Yap');
  // The open amount is that of the whole table: 255 less the 100 in cash.
  const rest = page.getByText('155,00 TL kaldı: ödeme türü seçin');
  await expect(rest).toBeVisible();
  await tap(/^KREDİ KARTI/, 'Tamam');
  await expect(rest).toBeHidden();
  // The first "Geri" asks whether the entered payments shall be given up. "Vazgeç" stays, and the
  // payments have to be there still.
  await tap('Geri', 'Vazgeç');
  await expect(page.getByText('Ödenen')).toBeVisible();
  await tap('Geri', 'Çık');
  // Leaving gives up the cash and the card payment, neither of which was sent. The advance and the
  // discount stay.
  await expect(total()).toHaveText('₺ 255,00');
});

test('a payment with an unknown card code isn’t sent', async ({ app }) => {
  const { page, server } = app;
  const { tap } = await openTables(app);
  await tap(/^Masa 3,/, 'Tahsilat', /^ODA KREDİ/);
  await page.getByText('Oda No:').first().click();
  await tap('Tamam', 'Bilgiler');
  const code = page.getByLabel('Pos Kart', { exact: true });
  await code.fill('yokyok');
  // No record has this code, so the app opens the list of cards for a choice. Going back from it
  // leaves the text in the field without a record behind it.
  await code.press('Enter');
  await expect(page.getByRole('heading', { name: 'Pos Kartları' })).toBeVisible();
  await tap('Geri', 'Tahsilat Yap');
  await expect(page.getByText(/^Yazdığınız kod bir kayda dönüşmedi/)).toBeVisible();
  // The payment must not go out without the card that the user meant to give.
  expect(server.calls('rst_selfservis_ekle')).toEqual([]);
});

test('an account code typed right before saving is saved, though it is found late', async ({ app }) => {
  const { page, server } = app;
  const { tap, table } = await openTables(app);
  await tap(/^Masa 3,/, 'Masa Bilgi');
  const code = page.getByLabel('Kart No', { exact: true });
  await code.click();
  await code.pressSequentially('120.00');
  // The hold is set before the last digit, as the complete code is what the search has to find.
  const release = server.hold('scf_carikart_listele');
  await code.press('2');
  // Saving is tapped while the search is held, so it has to wait for the account instead of
  // storing the form without it.
  await tap(/^Kaydet/);
  release();
  await expect(page.getByText('Masa bilgisi kaydedildi.')).toBeVisible();
  await tap('Geri');
  await expect(table(3)).toContainText('Söğütpınarı');
});

test('a courier takes ten orders at once, one is paid and one cancelled, each stored once on a bad network', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login('garson');
  await page.getByText('Restoran').first().click();
  await page.getByText('Kurye İşlem').first().click();
  const { tap } = createWaiter(app);
  const choose = (text: string) => page.getByRole('radio', { name: text }).click();
  const cards = page.getByTestId(/^RST/).filter({ visible: true });
  await expect(cards.first()).toBeVisible();
  // The ids of the first ten cards are read now, because the cards leave this list as soon as they
  // are assigned.
  const slips = await cards.evaluateAll(all => all.slice(0, 10).map(one => one.getAttribute('data-testid')!));

  await tap('İşlemler', 'Barkod');
  await page.getByTestId('toplu-kurye-fisno-input').click();
  // The last number is typed, without Return.
  await app.scan(...slips.slice(0, -1));
  await page.keyboard.type(slips.at(-1)!);
  // After a refusal the list stays. After a lost answer the app finds out that it was done.
  server.set({ fault: { kind: 'refused', method: 'rst_menu_getir', text: 'Kurye molada.' } });
  await tap('Kaydet');
  await expect(page.getByText('Kurye molada.')).toBeVisible();
  await expect(page.getByText('Fiş No (10)')).toBeVisible();
  server.set({ fault: { kind: 'cut', method: 'rst_menu_getir' } });
  await tap('Kaydet');
  await expect(page.getByText('Kurye Atama Başarılı')).toBeVisible();
  // Twelve were waiting and ten were taken, in one step.
  await expect(cards).toHaveCount(2);

  await page.getByRole('tab', { name: 'Üzerimde' }).click();
  await tap(new RegExp(slips[0]!));
  await choose('Ödeme Al');
  // The payment screen names the customer.
  await expect(page.getByText(new RegExp(`^${slips[0]} · \\S+ \\S+`))).toBeVisible();
  // The answer to the payment is lost. The card disappears because the app finds out that it was
  // stored, and the single call shows that it wasn't sent again.
  server.set({ fault: { kind: 'cut', method: 'rst_selfservis_ekle' } });
  await tap(/^NAKİT - TL/, 'Tamam', 'Tahsilat Yap');
  await expect(page.getByTestId(slips[0]!)).toHaveCount(0);
  expect(server.calls('rst_selfservis_ekle')).toHaveLength(1);

  // The courier can leave while a payment is being sent.
  await tap(new RegExp(slips[1]!));
  await choose('Ödeme Al');
  const release = server.hold('rst_selfservis_ekle');
  await tap(/^KREDİ KARTI/, 'Tamam', 'Tahsilat Yap', 'Geri');
  // The order stays in the list, marked as being paid, until the held answer arrives.
  await expect(page.getByTestId(slips[1]!)).toContainText('Ödeniyor');
  release();
  await expect(page.getByTestId(slips[1]!)).toHaveCount(0);

  // The tenth order came from a delivery platform, which is told only of a cancellation that has succeeded.
  const cancel = async () => {
    await tap(new RegExp(slips[9]!));
    await choose('İptal Et');
    // The question states customer and amount.
    await expect(page.getByRole('dialog')).toContainText(/\p{L} · ₺ \d/u);
    await tap('Evet');
    await choose('Çok bekledi');
  };
  server.set({ fault: { kind: 'refused', method: 'rst_masa_iptal', text: 'Sipariş kilitli.' } });
  await cancel();
  await expect(page.getByText('Sipariş kilitli.')).toBeVisible();
  // The order still stands at the restaurant, so the platform must not hear of a cancellation.
  expect(server.calls('rst_yemeksepeti_durum_guncelle')).toHaveLength(0);
  await cancel();
  await expect(page.getByText('Yemeksepeti siparişi güncelledi.')).toBeVisible();
  // One message after the cancellation that succeeded, with the reason that the courier chose.
  expect(server.calls('rst_yemeksepeti_durum_guncelle')).toMatchObject([
    { args: { kart: { state: 'Cancelled', reason: 'Çok bekledi', password: '••••' } } },
  ]);
});
