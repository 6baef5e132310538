/*
 * Plays the counting of stock by scanner and keypad, and compares the scans made with the lines
 * that the server was asked to add. A scan is counted at once, and a quantity typed afterwards is
 * sent as the difference to what was counted before, so the tests add up or list `sayimmiktari`.
 * Slow, lost and held answers, a lost network and restarts create the moments in which a scan
 * could be dropped, doubled or given to the wrong product. Most tests open the stocktake through
 * the shared helper, and draft steps wait until the entry is stored before the app is restarted.
 */
import { barcode } from '../demo-server/inventedNames.ts';
import { type App, expect, test, waitUntilTouchable } from './app.ts';
import { waitForDraftAfter } from './commonSteps.ts';

/** Returns the barcode of a scale's label for so many grams of figs. */
const figsBarcode = (grams: number) => `2700042${String(grams).padStart(5, '0')}0`;
/**
 * The kinds of barcodes scanned in turn. `amount`: the quantity that the barcode stands for, if it isn't
 * `many`.
 */
const GOODS: [code: (many: number) => string, amount?: number][] = [
  [() => barcode(1), 1],
  [() => barcode(4, 21), 1],
  [() => '10042', 1],
  [() => figsBarcode(1234), 1.234],
  [many => `${many} ${barcode(2)}`],
];
/**
 * Scans take these lots in turn, so neighbouring scans differ in their lot.
 */
const LOTS = ['240115', '240116', '240117'];

/**
 * More than the 20 different products that the test below goes through, so some products come up a
 * second time.
 */
const CODES = 25;

/** Logs in as the warehouse worker and opens a stocktake that has lines already. */
async function openStocktake(app: App): Promise<void> {
  await app.login('depo');
  await app.openScreen('Scf2350');
  await app.page.getByTestId('SY000002').click();
}

test('a stocktake counts every scanned barcode once and in order, and checks after a lost answer whether it was counted', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await page.getByText('Depo', { exact: true }).first().click();
  await page.getByText('Depo Sayımları').click();
  await page.getByRole('button', { name: 'Sayım Fişi Ekle' }).click();
  await expect(page.getByTestId('fisno')).toHaveValue('SY000004');
  await page.getByTestId('aciklama').fill('Koridor B');
  await page.getByTestId('Kaydet').click();
  await page.getByTestId('SY000004').click();
  await expect(page.getByTestId('barkod-input')).toBeFocused();

  // Quantities in the order in which the server received them, as the strings that were sent.
  const adds = () =>
    server.calls('scf_sayimfisi_kalemi_ekle').map(call => (call.args.kart as any).sayimmiktari);
  server.set({ fault: { method: 'scf_*', kind: 'slow', ms: 300, times: 0 } });
  for (let n = 1; n <= CODES; n++) {
    // The first scan is 1 of product 2, the twentieth 20 of product 1, and the next is product 2
    // again. Each scan has its own quantity, so a lost, doubled or misplaced one shows.
    await app.scan(`${n} ${barcode(1 + (n % 20))}`);
    // Five scans a second.
    await page.waitForTimeout(200);
  }
  // Sending takes longer than scanning, so the last barcodes arrive later. The limit is 25 × 400 +
  // 5000 = 15,000 ms.
  await expect.poll(() => adds().length, { timeout: CODES * 400 + 5000 }).toBe(CODES);
  expect(adds()).toEqual(Array.from({ length: CODES }, (_, at) => String(at + 1)));
  await expect(page.getByText('Gönderiliyor')).toBeHidden();

  // Ends the slowness and also empties the list of calls: the check further down sees 60 and 7
  // without the 25 before.
  server.set({ clearSettings: true });
  server.set({ fault: { method: 'scf_sayimfisi_kalemi_ekle', kind: 'cut' } });
  await app.scan(`60 ${barcode(29)}`);
  // The app finds the line in the stocktake.
  await expect(page.getByRole('button', { name: /^60\s*Adet/ })).toBeVisible();

  server.set({ fault: { method: 'scf_sayimfisi_kalemi_ekle', kind: 'cut' } });
  // The app now can't read the lines to find out by itself whether the 7 was counted, so it has to
  // leave the check to the user.
  server.set({ fault: { method: 'scf_sayimfisi_kalemi_listele', kind: 'failed', times: 0 } });
  await app.scan(`7 ${barcode(30)}`);
  const look = page.getByRole('button', { name: /Sayıldı mı, bak/ });
  await expect(look).toBeVisible();
  // Each barcode was sent once. Neither lost answer made the app send again on its own.
  expect(adds()).toEqual(['60', '7']);
  server.set({ clearSettings: true });
  await look.click();
  await expect(page.getByText('bu fişte şu an 7 sayılmış')).toBeVisible();
  await page.getByText('Eklenmiş', { exact: true }).click();
  await expect(page.getByRole('alert')).toHaveCount(0);
  // The calls were cleared before the button was pressed, so an empty list shows that "Eklenmiş"
  // settles the matter without adding the 7 again.
  expect(adds()).toEqual([]);
});

test('quantities typed after each scan are counted as typed on a slow connection, also the last one when the stocktake is closed', async ({
  app,
}) => {
  const { page, server } = app;
  await openStocktake(app);
  await expect(page.getByTestId('barkod-input')).toBeFocused();
  server.set({ fault: { method: 'scf_*', kind: 'slow', ms: 300, times: 0 } });
  const type = async (digits: string) => {
    for (const digit of digits) {
      await page.getByTestId(digit).click();
      // As fast as a person types on the keypad.
      await page.waitForTimeout(150);
    }
  };
  // Groups the added quantities by product, in the order in which the products first reached the
  // server. A product can have several entries, one for the scan and more for what was typed.
  const counted = () =>
    Map.groupBy(
      server.calls('scf_sayimfisi_kalemi_ekle').map(call => call.args.kart as any),
      kart => String(kart._key_scf_stokkart),
    );
  const typed = ['12', '34', '56', '78'];
  for (const [at, digits] of typed.entries()) {
    await app.scan(barcode(11 + at));
    // The second digit follows after the wait below, so an answer for the product before arrives
    // in the middle of the number. It must not end the entry.
    await type(digits[0]!);
    // The product before is counted between the two digits. After two seconds without a key they would be two numbers.
    await expect.poll(() => counted().size, { intervals: [50] }).toBeGreaterThanOrEqual(at);
    await type(digits[1]!);
  }
  // The typed quantity is sent after a pause. Then another number replaces it.
  await expect(page.getByRole('status').getByText('Adet')).toBeVisible({ timeout: 15_000 });
  await expect(page.getByText('Gönderiliyor')).toBeHidden({ timeout: 15_000 });
  // Long enough for the app to regard the number as finished. The next digits then start a new
  // number instead of continuing 78.
  await page.waitForTimeout(2000);
  await type('789');
  // Leaves right after the last key, before the pause that would send the number by itself.
  await page.getByRole('button', { name: 'Geri' }).first().click();
  await expect(page.getByTestId('SY000003')).toBeVisible();
  // Sums up each product's entries. For the last one, 1, 77 and 711 would make 789, for example:
  // the new number replaces the 78 instead of being added to it.
  expect(
    [...counted().values()].map(own => own.reduce((sum, kart) => sum + Number(kart.sayimmiktari), 0)),
  ).toEqual([12, 34, 56, 789]);
});

test('the keypad doesn’t move while a quantity is typed, a barcode is refused and the connection is lost', async ({
  app,
}) => {
  const { page, server } = app;
  await openStocktake(app);
  await app.scan(barcode(11));
  await expect(page.getByText('Fotokopi Kağıdı A3')).toBeVisible();
  await waitUntilTouchable(page);
  // The places of the keys are measured once, in the order 3, 4, 5. They are read after the page
  // has come to rest.
  const keys = await Promise.all(['3', '4', '5'].map(key => page.getByTestId(key).boundingBox()));
  // Clicks the place and not the element. If the keypad moved, the click would miss its key, while
  // a locator would simply follow it.
  const press = (at: number) => page.mouse.click(keys[at]!.x + 20, keys[at]!.y + 20);

  server.set({ fault: { method: 'scf_*', kind: 'slow', ms: 500, times: 0 } });
  // The unknown barcode is refused after 500 ms, which falls into the typing of the quantity for
  // product 12.
  await app.scan('8690000000017', barcode(12));
  await press(0);
  await expect(page.getByRole('alert')).toContainText('bulunamadı');
  // Together with the press before the refusal this makes 34 for product 12.
  await press(1);
  await page.context().setOffline(true);
  await app.scan(barcode(13));
  // The first digit for product 13 comes before the notice about the lost connection, the second
  // one after it.
  await press(0);
  await expect(page.getByText(/^Bağlantı yok/)).toBeVisible();
  await press(2);
  await expect(page.getByRole('status').getByText('35')).toBeVisible();
  await page.context().setOffline(false);
  // The 34 has to reach the line once the network is back, so the check gets more time.
  await expect(page.getByRole('button', { name: /A5.*34/ })).toBeVisible({ timeout: 20_000 });
});

for (const [width, height] of [
  [360, 568],
  [960, 600],
] as const)
  test(`${width} × ${height}: a refused barcode stays in view and doesn’t move the keypad, also when the stocktake is opened again`, async ({
    app,
  }) => {
    const { page, server } = app;
    await page.setViewportSize({ width, height });
    await openStocktake(app);
    await app.scan(barcode(11));
    // The place of the key before any refusal, to which the later ones are compared.
    const place = await page.getByTestId('1').boundingBox();
    // Scans a product, types 12 for it and checks that the keypad stands where it did and the
    // refused barcode is still wholly in view.
    const typeTwelve = async (code: string, name: string) => {
      await app.scan(code);
      await expect(page.getByRole('status').getByText(name)).toBeVisible();
      // Wait first: Playwright would scroll to reach a covered button.
      await waitUntilTouchable(page);
      await app.press('1', '2');
      expect(await page.getByTestId('1').boundingBox()).toEqual(place);
      await expect(page.getByText('8690000000017 × 1')).toBeInViewport({ ratio: 1 });
    };
    await app.scan('8690000000017');
    await typeTwelve(barcode(12), 'A5');
    await app.press('Geri');
    // Leaves although the refused barcode hasn't been dealt with. It has to be there again when
    // the stocktake is opened the next time.
    await page.getByText('Yine de Çık').click();
    await page.getByTestId('SY000002').click();
    await typeTwelve(barcode(13), 'Stick');
    const adds = () =>
      server.calls('scf_sayimfisi_kalemi_ekle').map(call => Number((call.args.kart as any).sayimmiktari));
    // The scan of product 11 adds 1. Products 12 and 13 each add 1 for the scan and 11 more for
    // the typed 12. The refused barcode adds nothing.
    await expect.poll(adds, { timeout: 15_000 }).toEqual([1, 1, 11, 1, 11]);
  });

test('lines copied from another stocktake are shown at once, and copied a second time only after a question', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await page.getByText('Depo', { exact: true }).first().click();
  await page.getByText('Depo Sayımları').click();
  await page.getByTestId('SY000002').click();
  await page.getByRole('tab', { name: 'KALEMLER' }).click();
  await expect(page.getByTestId('KRT-009')).toBeVisible();
  // Copies the lines of SY000003 up to the confirmation that names the source. What follows
  // differs between the first and the second time, so it is checked outside.
  const takeOver = async () => {
    await page.getByRole('button', { name: 'Başka Sayımdan Aktar' }).click();
    await page.getByRole('checkbox', { name: /SY000003/ }).click();
    await page.getByRole('button', { name: /^Tamam/ }).click();
    await expect(page.getByRole('dialog')).toContainText('SY000003 · Mağaza');
    await page.getByText('Yine de Aktar', { exact: true }).click();
  };
  await takeOver();
  // The new line has to appear without the tab being opened again.
  await expect(page.getByTestId('KRT-011')).toBeVisible();
  // Copied a second time, the lines would be doubled.
  await takeOver();
  await expect(page.getByRole('dialog')).toContainText('Kalemler Zaten Var');
  await page.getByText('Vazgeç', { exact: true }).click();
  // The second attempt was cancelled at the extra question, so it never reached the server.
  expect(server.calls('scf_sayimfisi_depo_sayimi_aktar')).toHaveLength(1);
});

test('barcodes that were waiting when the app was killed are counted once when the stocktake is opened again', async ({
  app,
}) => {
  const { page, server } = app;
  const openStocktake = async () => {
    await app.login('depo');
    await page.getByText('Depo', { exact: true }).first().click();
    await page.getByText('Depo Sayımları').click();
    await page.getByTestId('SY000002').click();
    await expect(page.getByTestId('barkod-input')).toBeFocused();
  };
  await openStocktake();
  // The first barcode is sent but gets no answer, so the two others have to wait behind it.
  server.set({ fault: { method: 'scf_sayimfisi_kalemi_ekle', kind: 'silent' } });
  // Waits after each scan until it is stored. Otherwise the restart could come before the last
  // barcode is in the draft.
  for (const many of [2, 3, 4]) await waitForDraftAfter(app, () => app.scan(`${many} ${barcode(many)}`));
  // One call shows that the waiting barcodes aren't sent past the one without an answer.
  await expect.poll(() => server.calls('scf_sayimfisi_kalemi_ekle').length).toBe(1);
  await expect(page.getByText('+2')).toBeVisible();
  await openStocktake();
  // The first barcode was being sent when the app was killed. The app finds out that it wasn't counted, and
  // offers to send it again.
  await expect(page.getByRole('button', { name: /Tekrar gönder/ })).toBeVisible();
  // The 2 is the call from before the restart. The button for sending again isn't pressed, so the
  // 3 and the 4 are all that is added, and once each.
  await expect
    .poll(() => server.calls('scf_sayimfisi_kalemi_ekle').map(call => (call.args.kart as any).sayimmiktari))
    .toEqual(['2', '3', '4']);
});

test('collected barcodes and picked products are restored with their stocktake after the app was killed', async ({
  app,
}) => {
  const { page, server } = app;
  const openStocktake = async () => {
    await app.login('depo');
    await app.openScreen('Scf2350');
    await page.getByTestId('SY000002').click();
  };
  await openStocktake();
  await app.press('Diğer');
  // The entry is found by its test id or by its text, whichever the menu has. The last match is
  // taken if both exist.
  await page
    .getByTestId('Toplu Barkod')
    .or(page.getByText('Toplu Barkod', { exact: true }))
    .last()
    .click();
  await expect(page.getByTestId('toplu-input')).toBeFocused();
  // Each code has to be stored before the next step, because these barcodes are collected and not
  // sent yet.
  for (const code of [barcode(1), `5 ${barcode(2)}`]) await waitForDraftAfter(app, () => app.scan(code));
  await expect(page.getByText(barcode(2))).toBeVisible();
  await openStocktake();
  await page.getByText(barcode(2)).click();
  await page.getByText('Miktar', { exact: true }).last().click();
  // Changes the restored 5 of product 2 to 7. This shows that the restored list can still be
  // edited.
  await app.press('7', 'Tamam');
  await page.getByTestId('Kaydet').click();
  const added = () =>
    server.calls('scf_sayimfisi_kalemi_ekle').map(call => (call.args.kart as any).sayimmiktari);
  await expect.poll(added).toEqual(['1', '7']);

  await app.press('Stok Listesi');
  await page.getByText('KRT-005', { exact: true }).click();
  // The quantity is neither confirmed nor sent when the app is restarted.
  await waitForDraftAfter(app, () => page.getByRole('textbox', { name: 'Miktar' }).fill('77'));
  await openStocktake();
  await expect(page.getByRole('textbox', { name: 'Miktar' })).toHaveValue('77,00');
  // The number in the button is the count of picked products, so the choice was restored along
  // with its quantity.
  await app.press('Tamam (1)');
  await expect.poll(added).toEqual(['1', '7', '77']);
});

test('a barcode scanned on the tab of lines is counted, too, in the scan mode that was chosen before', async ({
  app,
}) => {
  const { page, server } = app;
  await openStocktake(app);
  await page.getByTestId('barkod-turu-degistir').click();
  await page.getByText('Seri-Lot').click();
  await page.getByTestId('seri-lot-selection').click();
  await app.scan('240115');
  await expect(page.getByText('Beyaz Peynir')).toBeVisible();
  // The next lot is scanned on this tab, where the choice of the scan mode was not made. It still
  // has to be read as a lot.
  await page.getByRole('tab', { name: 'KALEMLER' }).click();
  await expect(page.getByTestId('OZL-LOT')).toBeVisible();
  await app.scan('240116');
  await expect(page.getByText('Beyaz Peynir')).toHaveCount(2);
  // The name appears before the barcode is counted.
  const counted = () =>
    server
      .calls('scf_sayimfisi_kalemi_serilot_ekle')
      .map(({ args: { kart } }: any) => [kart.islemturu, kart.serino1]);
  // Both entries have to be of the kind LOT with the scanned text as their number. Read as plain
  // barcodes, they would not appear in these calls.
  await expect.poll(counted).toEqual([
    ['LOT', '240115'],
    ['LOT', '240116'],
  ]);
});

test('a stocktake’s lines also show a quantity that was still being sent when they were opened', async ({
  app,
}) => {
  const { page, server } = app;
  await openStocktake(app);
  await expect(page.getByTestId('barkod-input')).toBeFocused();
  // The add is held back, so the tab of lines loads a state in which the new quantity is still
  // missing.
  const release = server.hold('scf_sayimfisi_kalemi_ekle');
  await app.scan(barcode(34));
  await app.press('5');
  await page.getByRole('tab', { name: 'KALEMLER' }).click();
  // The lines have to be loaded before the release. Loaded later, they would contain the quantity
  // anyway and the test would prove nothing.
  await expect(page.getByText('Yüklendi').last()).toBeVisible();
  release();
  // The tab of lines stays open when the quantity is sent: otherwise the next tap would hit the keypad.
  await expect(page.getByTestId('GDA-034')).toContainText('5,00');
});

test('a counted quantity can be corrected with the keyboard, and a scan ends it like "Tamam"', async ({
  app,
}) => {
  const { page, server } = app;
  await openStocktake(app);
  // Turned into numbers, since the entries here are differences such as 1.5 and are compared and
  // sorted.
  const adds = () =>
    server.calls('scf_sayimfisi_kalemi_ekle').map(call => Number((call.args.kart as any).sayimmiktari));
  const number = page.getByTestId('numarator');
  /** Types a quantity for the last product, which has the other one so far. */
  const correct = async (before: string, typed: string) => {
    // `before` is anchored at the start of the name, so 5 doesn't match a button that says 2,5 or
    // 15.
    await page.getByRole('button', { name: new RegExp(`^${before}\\s*Adet`) }).click();
    // Typed with pauses of 120 ms, as a person would. A scanner sends its characters much faster.
    await page.keyboard.type(typed, { delay: 120 });
    await expect(number).toHaveText(typed);
    // What follows is neither the rest of a scan nor typed by the same hand.
    await page.waitForTimeout(500);
  };
  await app.scan(barcode(11));
  await correct('1', '2,5');
  await page.keyboard.press('Enter');
  await expect(number).toBeHidden();
  // The product had 1 and is to have 2.5, so 1.5 more is sent.
  await expect.poll(adds).toEqual([1, 1.5]);

  await correct('2,5', '12');
  // The scan ends the open entry and is counted itself. Without that order its digits could end up
  // in the number.
  await app.scan(barcode(12));
  await expect(number).toBeHidden();
  // The correction, 12 − 2.5 = 9.5, and the scanned 1 may arrive in either order, so a sorted copy
  // is compared.
  await expect.poll(() => adds().toSorted((a, b) => a - b)).toEqual([1, 1, 1.5, 9.5]);
  // The next digit belongs to the scanned product.
  await page.getByTestId('5').click();
  // Product 12 has 1 from its scan, and 5 typed for it sends 4 more. If the digit went to product
  // 11, the difference would not be 4.
  await expect.poll(adds).toContain(4);

  // Two characters are no digits of the number either.
  await correct('5', '14');
  // A code this short could pass for two typed digits. It has to be treated as a barcode, which is
  // unknown and refused, while the 14 is stored as 14 − 5 = 9.
  await app.scan('17');
  await expect(number).toBeHidden();
  await expect.poll(adds).toContain(9);
  await expect(page.getByRole('alert')).toContainText('17');

  // Nobody has entered a number, so there is none to store.
  await page.getByRole('button', { name: /14\s*Adet/ }).click();
  await expect(number).toHaveText('14');
  await app.scan(barcode(13));
  await expect(number).toBeHidden();
  // The seven are 1, 1.5, 9.5, 1, 4, 9 and the 1 of this last scan. Storing the untouched 14 would
  // have made an eighth.
  await expect.poll(() => adds().length).toBe(7);
});

test('a double tap on "add" counts only the first of two scanned products', async ({ app }) => {
  const { page, server } = app;
  await openStocktake(app);
  // With the switch changed, scanned products are listed with a button each instead of being
  // counted at once.
  await page.getByRole('switch', { name: 'Hızlı Say' }).click();
  await app.scan(barcode(11), barcode(12));
  await expect(page.getByTestId('depo-sayim-ekle-btn')).toHaveCount(2);
  // When the first product leaves the list, the next one's button may come to lie under the
  // pointer, and the second tap must not count it.
  await page.getByTestId('depo-sayim-ekle-btn').first().dblclick();
  await expect(page.getByText('KRT-012', { exact: true })).toBeVisible();
  await expect(page.getByText('KRT-011 - Fotokopi Kağıdı A3')).toBeVisible();
  expect(server.calls('scf_sayimfisi_kalemi_ekle')).toHaveLength(1);
  // An unknown barcode is visible, however many products are listed.
  await app.scan(barcode(13), `8690000000017`);
  // The whole alert has to be in view even though the other products take up room.
  await expect(page.getByRole('alert')).toBeInViewport({ ratio: 1 });
});

test('correcting a stocktake line asks first if a colleague has counted more of the product meanwhile', async ({
  app,
}) => {
  const { page, server } = app;
  await openStocktake(app);
  await page.getByRole('tab', { name: 'KALEMLER' }).click();
  await page.getByTestId('KRT-004').click();
  await app.press('Düzenle');
  await page.getByTestId('deposayim-kalem-miktar').click();
  await app.press('1', '5', '0', 'Tamam');

  // A second login straight at the server plays the colleague. The page knows nothing of it.
  const session_id = server.answerCall('login', { username: 'demo', password: 'demo' }).msg;
  const ask = (method: string, args: object) =>
    server.answerCall(method, { session_id, firma_kodu: 1, donem_kodu: 2, ...args }).result as any;
  const filters = [{ field: 'stokkodu', operator: '=', value: 'KRT-004' }];
  // Takes the last line of the product and reuses it as the card, so that the colleague's 3 go to
  // the same stocktake and product.
  const line = ask('scf_sayimfisi_kalemi_listele', { filters }).at(-1);
  // This comes after the line was opened for correction: the page still holds 140 while the server
  // has 143.
  ask('scf_sayimfisi_kalemi_ekle', { kart: { ...line, sayimmiktari: '3' } });

  await page.getByTestId('Kaydet').click();
  await expect(page.getByText('şu anki miktar: 143')).toBeVisible();
  await app.press('Düzenlemeye Dön');
  // The question comes before anything is written, so the colleague's 3 aren't overwritten by the
  // 150.
  expect(server.calls('scf_sayimfisi_kalemi_guncelle')).toEqual([]);
});

test('a quantity typed after its stocktake line was corrected by hand is the line’s new quantity', async ({
  app,
}) => {
  const { page, server } = app;
  await openStocktake(app);
  await app.scan(barcode(16));
  await app.press('2', '0', 'Düzelt');
  await page.getByRole('tab', { name: 'KALEMLER' }).click();
  const line = page.getByTestId('KRT-016');
  await expect(line).toContainText('20,00');
  await line.click();
  await app.press('Düzenle');
  // Three steps down make 17 from 20. This is stored as a change of the line and not as another
  // scan.
  for (let times = 0; times < 3; times++) await app.press('Miktar: Azalt');
  await page.getByTestId('Kaydet').click();
  await expect(line).toContainText('17,00');
  await page.getByRole('tab', { name: 'GENEL' }).click();
  // The last scan has to take over the corrected quantity, since the next typed number is measured
  // against it.
  await expect(page.getByRole('button', { name: /^17\s*Adet/ })).toBeVisible();
  await app.press('1', '8', 'Düzelt');
  // The three adds are the scan, the rest up to 20, and the 18.
  await expect.poll(() => server.calls('scf_sayimfisi_kalemi_ekle').length).toBe(3);
  await page.getByRole('tab', { name: 'KALEMLER' }).click();
  // Measured against 17, the 18 adds 1 and the line gets 18. Measured against the old 20 it would
  // take away 2 and leave 15.
  await expect(line).toContainText('18,00');
});

test('a scanned lot that was deleted from its stocktake line can’t be corrected any more', async ({
  app,
}) => {
  const { page } = app;
  await openStocktake(app);
  await page.getByTestId('barkod-turu-degistir').click();
  await page.getByText('Seri-Lot').click();
  await page.getByTestId('seri-lot-selection').click();
  await app.scan('240115');
  await app.press('2', '0', 'Düzelt');
  await page.getByRole('tab', { name: 'KALEMLER' }).click();
  await expect(page.getByTestId('OZL-LOT')).toContainText('20,00');
  await page.getByTestId('OZL-LOT').click();
  // The second "Sil" confirms the deletion of the lot.
  await app.press('Lotlar', '240115: Sil', 'Sil');
  await expect(page.getByText('Kayıt bulunamadı.')).toBeVisible();
  await app.press('Geri');
  await page.getByRole('tab', { name: 'GENEL' }).click();
  // The product is still shown as the last one scanned, but without a quantity and without the
  // keypad. A number typed now would refer to something that is no longer counted.
  await expect(page.getByRole('status').getByText('Beyaz Peynir')).toBeVisible();
  await expect(page.getByRole('status').getByText('20')).toBeHidden();
  await expect(page.getByTestId('5')).toBeHidden();
});

test('a product scanned while a corrected stocktake line is being saved is counted', async ({ app }) => {
  const { page, server } = app;
  await openStocktake(app);
  await page.getByRole('tab', { name: 'KALEMLER' }).click();
  await page.getByTestId('KRT-004').click();
  await app.press('Düzenle');
  await page.getByTestId('deposayim-kalem-miktar').click();
  await app.press('1', '5', '0', 'Tamam');
  // The save stays open until the scan has been made, so the scan meets the form while it is busy.
  const release = server.hold('scf_sayimfisi_kalemi_guncelle');
  await page.getByTestId('Kaydet').click();
  await expect(page.getByTestId('form-saving')).toBeVisible();
  await app.scan(`3 ${barcode(12)}`);
  release();
  // The scan is expected once and with its own quantity, separate from the 150 of the corrected
  // line.
  await expect
    .poll(() => server.calls('scf_sayimfisi_kalemi_ekle').map(call => (call.args.kart as any).sayimmiktari))
    .toEqual(['3']);
});

test('the question before deleting a stocktake line states the quantity that the line has by now', async ({
  app,
}) => {
  const { page, server } = app;
  await openStocktake(app);
  await page.getByRole('tab', { name: 'KALEMLER' }).click();
  // The page has loaded 140 before the quantity changes behind its back.
  await expect(page.getByTestId('KRT-004')).toContainText('140');
  const session_id = server.answerCall('login', { username: 'demo', password: 'demo' }).msg;
  const ask = (method: string, args: object) =>
    server.answerCall(method, { session_id, firma_kodu: 1, donem_kodu: 2, ...args }).result as any;
  const filters = [{ field: 'stokkodu', operator: '=', value: 'KRT-004' }];
  const line = ask('scf_sayimfisi_kalemi_listele', { filters }).at(-1);
  // Adds 40 to the line from outside, which makes 180 on the server while the page still shows
  // 140.
  ask('scf_sayimfisi_kalemi_ekle', { kart: { ...line, sayimmiktari: '40' } });

  await page.getByTestId('KRT-004').click();
  await app.press('Sil');
  // The question has to state the current 180, so the quantity is asked for again before the
  // dialog is shown.
  await expect(page.getByRole('dialog')).toContainText('180');
  await app.press('Vazgeç');
  // After cancelling, the list has the new quantity too.
  await expect(page.getByTestId('KRT-004')).toContainText('180');
  expect(server.calls('scf_sayimfisi_kalemi_sil')).toEqual([]);
});

test('a barcode that a scanner pastes while a question is open is counted, and its Return doesn’t answer the question', async ({
  app,
}) => {
  const { page, server } = app;
  await openStocktake(app);
  await page.getByRole('tab', { name: 'KALEMLER' }).click();
  await page.getByTestId('KRT-004').click();
  await app.press('Sil');
  await expect(page.getByRole('dialog')).toContainText('140');
  // `insertText` puts in the whole code with an input event but no key presses, as a scanner that
  // pastes does. The Return after it is a real key, which would normally confirm the dialog.
  const insert = async (code: string) => {
    await page.keyboard.insertText(code);
    await page.keyboard.press('Enter');
  };
  await insert(barcode(12));
  await insert(barcode(13));
  await expect.poll(() => server.calls('scf_sayimfisi_kalemi_ekle').length).toBe(2);
  // The question is still open and unanswered after both scans.
  await expect(page.getByRole('dialog')).toContainText('140');
  expect(server.calls('scf_sayimfisi_kalemi_sil')).toEqual([]);
  // Return alone, after a moment, does answer the question.
  await page.waitForTimeout(700);
  await page.keyboard.press('Enter');
  await expect.poll(() => server.calls('scf_sayimfisi_kalemi_sil').length).toBe(1);
});

test('deleting a stocktake line also removes its scans from the list of scans', async ({ app }) => {
  const { page } = app;
  await openStocktake(app);
  await app.scan(barcode(12), barcode(11));
  await expect(page.getByText('Fotokopi Kağıdı A3')).toBeVisible();
  await page.getByRole('tab', { name: 'KALEMLER' }).click();
  await page.getByTestId('KRT-011').click();
  await app.press('Sil');
  await page.getByRole('dialog').getByText('Sil', { exact: true }).last().click();
  await expect(page.getByTestId('KRT-011')).toBeHidden();
  await page.getByRole('tab', { name: 'GENEL' }).click();
  // The other product's scan stays: just the scans of the deleted line are removed.
  await expect(page.getByText('Fotokopi Kağıdı A5')).toBeVisible();
  await expect(page.getByText('Fotokopi Kağıdı A3')).toBeHidden();
});

test('barcodes scanned while a stocktake is still opening are all counted', async ({ app }) => {
  const { page, server } = app;
  await app.login('depo');
  await app.openScreen('Scf2350');
  // The input is ready although the stocktake itself hasn't been loaded.
  const release = server.hold('scf_sayimfisi_getir');
  await page.getByTestId('SY000002').click();
  await expect(page.getByTestId('barkod-input')).toBeFocused();
  for (const many of [2, 3, 4]) await app.scan(`${many} ${barcode(many)}`);
  // The first barcode is shown as the current one and the two others as waiting.
  await expect(page.getByText('+2')).toBeVisible();
  // Nothing may be sent before the stocktake has arrived.
  expect(server.calls('scf_sayimfisi_kalemi_ekle')).toEqual([]);
  release();
  await expect
    .poll(() => server.calls('scf_sayimfisi_kalemi_ekle').map(call => (call.args.kart as any).sayimmiktari))
    .toEqual(['2', '3', '4']);
});

test('a range of serial numbers is counted by scanning its first and last number', async ({ app }) => {
  const { page, server } = app;
  await openStocktake(app);
  await page.getByTestId('barkod-turu-degistir').click();
  await page.getByText('Seri Aralık').click();
  await expect(page.getByRole('textbox', { name: 'Seri Aralık İlk' })).toBeFocused();
  // The first number is scanned twice by mistake.
  await app.scan('BO20261001', 'BO20261001', 'BO20261003');
  await app.press('Ekle');
  await expect(page.getByText('BO20261001 - BO20261003', { exact: true })).toBeVisible();
  // Matching ignores the other fields of the card, but the length has to fit: exactly one range
  // was sent.
  expect(server.calls('scf_sayimfisi_kalemi_serilot_ekle').map(call => call.args.kart)).toMatchObject([
    { serino1: 'BO20261001', serino2: 'BO20261003' },
  ]);
  await expect(page.getByRole('textbox', { name: 'Seri Aralık İlk' })).toBeFocused();
});

/** Returns the ranges of serials that were sent to the stocktake, each as "first-last". */
const countedRanges = ({ server }: App): string[] =>
  server
    .calls('scf_sayimfisi_kalemi_serilot_ekle')
    .map(({ args: { kart } }) => `${(kart as any).serino1}-${(kart as any).serino2}`);

test('ranges of serial numbers are counted without the button, too: by the return key, the next scan, another mode and leaving', async ({
  app,
}) => {
  const { page } = app;
  await openStocktake(app);
  const chooseMode = async (name: string) => {
    await page.getByTestId('barkod-turu-degistir').click();
    await page.getByText(name, { exact: true }).click();
  };
  // The pause after each code lets the app finish with it, so that two scans aren't taken for one.
  const scan = async (...codes: string[]) => {
    for (const code of codes) {
      await app.scan(code);
      await page.waitForTimeout(400);
    }
  };
  const ranges = () => countedRanges(app);
  await chooseMode('Seri Aralık');
  await expect(page.getByRole('textbox', { name: 'Seri Aralık İlk' })).toBeFocused();
  for (const serial of ['NB770001', 'NB770003']) {
    await page.keyboard.type(serial, { delay: 120 });
    await page.keyboard.press('Enter');
  }
  // Grows with the test. Each check compares the whole list, so a range that was sent twice would
  // show as well.
  const counted = ['NB770001-NB770003'];
  await expect.poll(ranges).toEqual(counted);
  // The last number of the first range is scanned twice by mistake.
  await scan('NB770007', 'NB770010', 'NB770010', 'NB770021', 'NB770022');
  counted.push('NB770007-NB770010');
  // The repeated 10 is ignored. The 21 finds a complete range and sends it while it starts the
  // next one, which the 22 completes but doesn't send yet.
  await expect.poll(ranges).toEqual(counted);
  await chooseMode('Barkod');
  // Choosing another mode sends the complete range that was still open.
  counted.push('NB770021-NB770022');
  await expect.poll(ranges).toEqual(counted);
  await chooseMode('Seri Aralık');
  await scan('NB770031');
  // With half a range, leaving is stopped by a prompt for the other serial. Pressing that leads
  // back to the scanning.
  await app.press('Geri', 'NB770031 Diğer seriyi okut');
  await scan('NB770033');
  // Now the range is complete, and leaving sends it without another question.
  await app.press('Geri');
  counted.push('NB770031-NB770033');
  await expect.poll(ranges).toEqual(counted);
});

test('a serial range goes on after a reload', async ({ app }) => {
  const { page } = app;
  const first = page.getByRole('textbox', { name: 'Seri Aralık İlk' });
  const last = page.getByRole('textbox', { name: 'Seri Aralık Son' });
  await openStocktake(app);
  await page.getByTestId('barkod-turu-degistir').click();
  await page.getByText('Seri Aralık').click();
  await expect(first).toBeFocused();
  await waitForDraftAfter(app, () => app.scan('NB770005'));
  await page.reload();
  await openStocktake(app);
  await expect(first).toHaveValue('NB770005');
  // The first number is already there, so the next scan has to land in the field for the last one.
  await expect(last).toBeFocused();
  await app.scan('NB770007');
  await app.press('Ekle');
  await expect.poll(() => countedRanges(app)).toEqual(['NB770005-NB770007']);
});

test('serials of ranges are typed behind a scanned one, corrected, and read by a slow scanner', async ({
  app,
}) => {
  const { page } = app;
  const first = page.getByRole('textbox', { name: 'Seri Aralık İlk' });
  const type = (text: string, delay: number) => page.keyboard.type(text, { delay });
  await openStocktake(app);
  await page.getByTestId('barkod-turu-degistir').click();
  await page.getByText('Seri Aralık').click();
  await expect(first).toBeFocused();
  await app.scan('NB770005', 'NB770007');
  // With both numbers scanned, the focus goes back to the first field. What is typed there starts
  // a new range and doesn't change the one just scanned.
  await expect(first).toBeFocused();
  await type('NB770021', 120);
  await expect(first).toHaveValue('NB770021');
  await page.keyboard.press('Enter');
  const counted = ['NB770005-NB770007'];
  await expect.poll(() => countedRanges(app)).toEqual(counted);

  await app.scan('NB770025');
  await expect(first).toBeFocused();
  // Corrects the first number while the range is complete: NB770021 loses its last digit, "23"
  // makes it NB7700223, and the next Backspace leaves NB770022. Unlike the typing before, this
  // must not start a new range.
  await page.keyboard.press('Backspace');
  await type('23', 120);
  await page.keyboard.press('Backspace');
  await expect(first).toHaveValue('NB770022');
  await page.keyboard.press('Enter');
  counted.push('NB770022-NB770025');
  await expect.poll(() => countedRanges(app)).toEqual(counted);

  // The first number is scanned twice by mistake.
  for (const serial of ['NB770041', 'NB770041', 'NB770043']) await type(`${serial}\n`, 60);
  // The line break at the end of each text is typed as Return. At 60 ms a character, the input is
  // slower than a usual scan but must still be read as one, with the repeated number ignored.
  counted.push('NB770041-NB770043');
  await expect.poll(() => countedRanges(app)).toEqual(counted);
});

test('a lot that is scanned right behind the typed quantity of its product gets that, and a waiting number survives a restart', async ({
  app,
}) => {
  const { page, server } = app;
  await openStocktake(app);
  await expect(page.getByTestId('barkod-input')).toBeFocused();
  // Cheese, which has lots.
  await app.scan(barcode(70));
  await expect(page.getByText('Lot numarasını okutun').first()).toBeVisible();
  await page.keyboard.type('20', { delay: 150 });
  // The pause separates the typed number from the scan, whose first characters would otherwise
  // follow it directly.
  await page.waitForTimeout(400);
  await app.scan('PEY-3');
  const lots = () =>
    server.calls('scf_sayimfisi_kalemi_serilot_ekle').map(({ args }) => (args.kart as any).sayimmiktari);
  // One entry with 20 shows that the number waited for the lot. It was neither sent without one
  // nor added after a first 1.
  await expect.poll(lots).toEqual(['20']);
  // With the last lot counted nobody knows whose the next number is.
  await page.keyboard.type('7', { delay: 150 });
  // The app keeps the 7 for the next code, because it can't tell which lot or product it is meant
  // for. Pressing it opens the number for editing.
  await app.press('7 Sonraki kod');
  const quantity = page.getByRole('textbox', { name: 'Miktar' });
  await expect(quantity).toHaveValue('7');
  // The change to 8 has to be in the draft before the reload. Finding 7 afterwards would mean that
  // an older state was restored.
  await waitForDraftAfter(app, () => quantity.fill('8'));
  await page.reload();
  await app.login('depo');
  await app.openScreen('Scf2350');
  await page.getByTestId('SY000002').click();
  await expect(quantity).toHaveValue('8');
});

test('300 scans of all kinds at five a second, with two network failures, are each counted once with their quantity', async ({
  app,
}) => {
  // The scans alone take 300 × 200 ms = 60 seconds, and the queue has to empty after each network
  // failure.
  test.setTimeout(300_000);
  const { page, server } = app;
  await app.login('depo');
  await app.openScreen('Scf2350');
  await page.getByTestId('SY000003').click();
  await expect(page.getByTestId('barkod-input')).toBeFocused();
  server.set({ fault: { method: 'scf_*', kind: 'slow', ms: 300, times: 0 } });

  const plan: string[] = [];
  async function scan(text: string, amount: number, lot = '') {
    // Five scans a second.
    const next = page.waitForTimeout(200);
    // The expected entry is the lot and the quantity, such as " 1.234" for figs without a lot or
    // "240117 200" for a lot.
    plan.push(`${lot} ${amount}`);
    await app.scan(text);
    // The timer was started before the scan, so the time that the scan takes counts towards the
    // 200 ms.
    await next;
  }
  // Runs a stretch of scans with a network failure in it. From 0 the scans 40 to 59 are made
  // offline, from 200 the scans 240 to 259.
  async function walk(from: number, to: number, one: (n: number) => Promise<void>) {
    for (let n = from; n < to; n++) {
      // Twenty of these scans happen without a network.
      if (n === from + 40) await page.context().setOffline(true);
      if (n === from + 60) await page.context().setOffline(false);
      await one(n);
    }
  }
  await walk(0, 200, async n => {
    // The five kinds take turns. For n = 3 the label stands for 1234 grams and the amount is
    // 1.234. For n = 4 there is no fixed amount, so `many`, which is 6 then, is both scanned and
    // expected.
    const [code, amount] = GOODS[n % GOODS.length]!;
    const many = (n % 80) + 2;
    await scan(code(many), amount ?? many);
  });
  /** Waits until all is sent. Barcodes that were cut off on their way have to be sent again by a tap. */
  async function idle() {
    const again = page.getByRole('button', { name: /Tekrar gönder/ });
    // A barcode that is sent again joins the queue and may uncover the next one, so each round
    // waits for the queue to empty before it taps again.
    do {
      await expect(page.getByText(/^(Gönderiliyor|Bekliyor)/)).toHaveCount(0, { timeout: 120_000 });
      if (await again.count()) await again.first().click();
    } while (await again.count());
  }
  await idle();
  // The mode is changed after the queue is empty, so the first 200 scans can't be affected by it.
  await page.getByTestId('barkod-turu-degistir').click();
  await page.getByText('Seri-Lot').click();
  await page.getByTestId('seri-lot-selection').click();
  await walk(200, 300, async n => {
    const lot = LOTS[n % LOTS.length]!;
    // Every fourth scan has a quantity in front: n = 200 gives 200 of lot 240117. The scan after
    // it is the bare lot 240115 and stands for 1.
    const many = n % 4 ? 1 : n;
    await scan(many === 1 ? lot : `${many} ${lot}`, many, lot);
  });
  await idle();

  // Barcodes without an answer were found by the app: no question is left.
  await expect(page.getByRole('alert')).toHaveCount(0);
  // The wildcard covers both calls that add lines, the one for plain barcodes and the one for
  // lots. `??` gives the plain ones an empty lot, so their text has the form used in the plan.
  const sent = server
    .calls('scf_sayimfisi_kalemi_*ekle')
    .map(({ args }) => args.kart as any)
    .map(kart => `${kart.serino1 ?? ''} ${Number(kart.sayimmiktari)}`);
  // Both lists are sorted, since this test is about completeness and not order. A scan that was
  // lost, doubled or given another quantity makes them differ.
  expect(sent.sort()).toEqual(plan.sort());
});

test('a stocktake line and the choice of scan modes open at once, also if the server doesn’t answer', async ({
  app,
}) => {
  const { page, server } = app;
  await openStocktake(app);
  await page.getByRole('tab', { name: 'KALEMLER' }).click();
  await expect(page.getByTestId('KRT-004')).toBeVisible();
  // Set after the lines are loaded: from here on the page has to manage with what it already has.
  server.set({ fault: { kind: 'silent', times: 0 } });
  await page.getByTestId('KRT-004').click();
  await app.press('Düzenle');
  // The quantity comes from the loaded line. If the form waited for the server, it would stay
  // empty.
  await expect(page.getByTestId('deposayim-kalem-miktar')).toContainText('140');
  await page.keyboard.press('Escape');
  await page.getByRole('tab', { name: 'GENEL' }).click();
  await page.getByTestId('barkod-turu-degistir').click();
  await expect(page.getByText('Seri Aralık')).toBeVisible();
});
