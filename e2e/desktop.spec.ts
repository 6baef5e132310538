/*
 * Checks how the app works on a wide screen without touch: where the focus goes, which keys are
 * taken as an answer or ignored, and how lists and document lines are aligned. Each test logs in
 * by itself and then mostly sends plain key presses, which go to whatever has the focus. That is
 * why the focus is so often asserted between two keys: it tells where the next key lands. Tests
 * that need a certain moment of a save or of loading hold a server method and let it go with the
 * function that `server.hold` returns. Layout is checked by comparing measured positions.
 */
import type { Locator } from '@playwright/test';
import { type App, expect, test } from './app.ts';
import { openNewInvoice } from './commonSteps.ts';

test.use({ viewport: { width: 1280, height: 800 }, hasTouch: false });

/** Returns a list's rows, without the menu button of each row, which has no text. */
const rowsOf = ({ page }: App) => page.getByTestId('list-page').getByRole('button').filter({ hasText: /./ });

test('with the keyboard alone a record is found in a list, opened, changed and saved', async ({ app }) => {
  const { page } = app;
  await app.login();
  await app.openScreen('Scf2190');
  const search = page.getByTestId('list-page-search');
  await expect(search).toBeFocused();
  await expect(page.getByRole('button', { name: 'Filtreler' })).toBeVisible();
  // Each record has a line of its own.
  const rows = rowsOf(app);
  // `boundingBox` gives null for an element that isn't visible, so a missing row ends the test
  // here. Equal x with a larger y means that the second record is below the first and not beside
  // it.
  const [first, second] = [(await rows.nth(0).boundingBox())!, (await rows.nth(1).boundingBox())!];
  expect(second.x).toBe(first.x);
  expect(second.y).toBeGreaterThan(first.y);

  await page.keyboard.press('ArrowDown');
  await expect(rows.nth(0)).toBeFocused();
  await page.keyboard.press('ArrowDown');
  await expect(rows.nth(1)).toBeFocused();
  const code = await rows.nth(1).innerText();
  await page.keyboard.press('Enter');

  const brand = page.getByRole('textbox', { name: 'Marka', exact: true });
  await brand.fill('Masadan');
  await page.keyboard.press('Control+s');
  await page.getByRole('button', { name: 'Tamam' }).click();
  await expect(page.getByTestId('list-page').getByText('Masadan')).toBeVisible();
  // `rows` is looked up again at each use, so this finds the row by its new text. The focus on it
  // shows that the list came back to the record that was opened.
  await expect(rows.filter({ hasText: 'Masadan' })).toBeFocused();
  expect(code).not.toContain('Masadan');
});

test('Return answers a question also if it was first pressed too early, and Escape puts the focus back where it was', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await app.openScreen('Scf2190');
  await rowsOf(app).first().click();
  const brand = page.getByRole('textbox', { name: 'Marka', exact: true });
  const save = page.getByRole('button', { name: 'Kaydet' });
  await brand.fill('Masadan');
  // The question is opened once from the field and once from the button, because Escape has to
  // give the focus back to whichever had it. Both rounds end without saving, so the form is still
  // open for the held save below.
  for (const [place, key] of [
    [brand, 'Control+s'],
    [save, 'Enter'],
  ] as const) {
    await place.press(key);
    await expect(page.getByRole('dialog')).toBeFocused();
    await page.keyboard.press('Escape');
    await expect(place).toBeFocused();
  }
  // Keeps the save without an answer until `release()`, so that the form is still on the screen,
  // busy, when the next keys arrive.
  const release = server.hold('scf_marka_guncelle');
  await brand.press('Control+s');
  await expect(page.getByRole('dialog')).toBeFocused();
  // A Return that comes too early doesn't count as an answer, so it is pressed again until the
  // question is gone. The limit of eight lets a question that ignores Return fail at the next
  // assertion instead of looping forever.
  for (let n = 0; n < 8 && (await page.getByRole('dialog').isVisible()); n++)
    await page.keyboard.press('Enter', { delay: 150 });
  // While saving, keys must not change the form.
  await page.keyboard.type('x');
  await expect(page.getByText('Kaydediliyor ...')).toBeVisible();
  await expect(brand).toHaveValue('Masadan');
  release();
  await expect(page.getByTestId('list-page').getByText('Masadan')).toBeVisible();
});

test('an extra Return after saving opens nothing in the form that is being saved', async ({ app }) => {
  const { page, server } = app;
  await app.login();
  await app.openScreen('Gts1000');
  await rowsOf(app).first().click();
  await page.getByRole('textbox', { name: 'Konu' }).fill('Masadan');
  // The focus is put on a combobox on purpose: a Return that still reached it could open its
  // choices, which the last assertion would find as a dialog.
  await page.getByRole('combobox', { name: 'Süreç' }).focus();
  const release = server.hold('gts_gorev_guncelle');
  await page.keyboard.press('Control+s');
  await expect(page.getByRole('dialog')).toBeFocused();
  for (let n = 0; n < 8 && (await page.getByRole('dialog').isVisible()); n++)
    await page.keyboard.press('Enter', { delay: 150 });
  await expect(page.getByText('Kaydediliyor ...')).toBeVisible();
  // This is the extra Return. It comes while the save is held, when the question is gone but the
  // form is still there.
  await page.keyboard.press('Enter');
  release();
  await expect(page.getByTestId('list-page').getByText('Masadan')).toBeVisible();
  await expect(page.getByRole('dialog')).toBeHidden();
});

test('after a refused save that was started with the keyboard, the focus is on "Kaydet" again', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await app.openScreen('Scf2190');
  await rowsOf(app).first().click();
  await page.getByRole('textbox', { name: 'Marka', exact: true }).fill('Masadan');
  server.set({ fault: { kind: 'refused', method: 'scf_marka_guncelle' } });
  const save = page.getByRole('button', { name: 'Kaydet' });
  // `press` focuses the button before it sends the key, so the save starts from "Kaydet" and the
  // focus has to return there once the server has refused.
  await save.press('Enter');
  await expect(page.getByRole('dialog')).toBeFocused();
  await app.press('Tamam');
  await expect(page.getByRole('alert')).toBeVisible();
  await expect(save).toBeFocused();
});

test('with the keyboard alone a new document of any kind is opened from its list', async ({ app }) => {
  const { page } = app;
  // Not a fixed element: the selector is evaluated at each use and finds what has the focus at
  // that moment.
  const focused = page.locator(':focus');
  await app.login();
  await app.openScreen('Scf2220');
  await expect(page.getByTestId('list-page-search')).toBeFocused();
  await page.keyboard.press('Tab');
  await expect(focused).toHaveAccessibleName('Sıralama');

  await page.getByTestId('action-button').focus();
  await page.keyboard.press('Enter');
  await expect(page.getByRole('dialog')).toBeFocused();
  // The dialog itself has the focus at first, not one of its entries. Two steps down have to reach
  // the entry whose name is checked before Return chooses it.
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowDown');
  await expect(focused).toHaveAccessibleName('[4] Alınan Hizmet');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('heading', { name: 'Fatura - Alınan Hizmet' })).toBeVisible();
});

test('on a wide screen a list has aligned columns, whose titles are shown once', async ({ app }) => {
  const { page } = app;
  await app.login();
  await app.openScreen('Gts1000');
  const days = page.getByTestId('list-page').getByText(/^\d\d\.\d\d\.\d{4} - 11:30$/);
  // `evaluateAll` takes the elements that exist at that moment and doesn't wait. Waiting for the
  // sixth one makes sure that there are enough cells to compare.
  await expect(days.nth(5)).toBeVisible();
  // Left edges are rounded to whole pixels, so 411.8 and 412.2 both count as 412. The set has one
  // member only if the cells start at the same place.
  const places = await days.evaluateAll(all => all.map(one => Math.round(one.getBoundingClientRect().left)));
  expect(new Set(places).size).toBe(1);
  // Given an array, `toHaveText` also checks the number of matches, so a title repeated in the
  // rows would fail here.
  await expect(page.getByText('Gecikme')).toHaveText(['Gecikme']);
  await app.openScreen('Scf2190');
  // `last()` picks one element where a text occurs several times, since `boundingBox` fails on a
  // locator with more than one match.
  const leftOf = async (text: string) =>
    Math.round((await page.getByText(text, { exact: true }).last().boundingBox())!.x);
  await expect(page.getByText('Kod', { exact: true })).toBeVisible();
  expect(await leftOf('Kod')).toBe(await leftOf('OVAKES'));
});

test('on a wide screen a document’s lines are a table, its totals are aligned right, and "+" covers no row', async ({
  app,
}) => {
  const { page } = app;
  // Returns the different right edges of the texts, so a size of 1 means aligned. A range around
  // the content is measured instead of the element, because a cell can be wider than its text and
  // equal boxes wouldn't prove that the numbers line up.
  const rightEdges = async (cells: Locator) => {
    await expect(cells.first()).toBeVisible();
    const edges = await cells.evaluateAll(all =>
      all.map(one => {
        const text = document.createRange();
        text.selectNodeContents(one);
        return Math.round(text.getBoundingClientRect().right);
      }),
    );
    return new Set(edges);
  };
  await app.login();
  await app.openScreen('Scf2220');
  const rows = page.getByTestId('list-page');
  await expect(rowsOf(app).first()).toBeVisible();
  const { y, height } = (await rows.boundingBox())!;
  // The button has to begin at or below the lower edge of the list: with a list at y 100 and a
  // height of 600, its top must be at 700 or more.
  expect((await page.getByTestId('action-button').boundingBox())!.y).toBeGreaterThanOrEqual(y + height);

  await rowsOf(app).filter({ hasText: 'FT000060' }).click();
  await page.getByRole('tab', { name: 'Kalemler' }).click();
  const line = page.getByRole('button', { name: '1. Fotokopi Kağıdı A3', exact: true });
  // The cells, in the order of their columns.
  await expect(line.getByText(/./)).toHaveText([
    'KRT-011',
    'Fotokopi Kağıdı A3',
    '3,00 Adet',
    '181,25 TL',
    '% 0,00',
    '543,75 TL',
  ]);
  expect((await line.boundingBox())!.height).toBeLessThan(60);
  // Each pattern takes a column's title together with its cells, for example "Miktar" and "3,00
  // Adet", so title and values must end at the same right edge.
  for (const column of [/^Miktar$| Adet$/, /^Birim Fiyatı$|^(181,25|27,50|38,75) TL$/])
    expect((await rightEdges(page.getByText(column))).size).toBe(1);

  await page.getByRole('tab', { name: 'Alt Toplamlar' }).click();
  const totals = page.getByTestId(/^(net|aratoplam|toplam\w*)-readonly$/);
  // The number is checked first, because a single total found by mistake would also give just one
  // right edge.
  await expect(totals).toHaveCount(6);
  expect((await rightEdges(totals)).size).toBe(1);
});

test('with the keyboard alone the menu leads to a list and to a record’s first field', async ({ app }) => {
  const { page } = app;
  await page.goto('/');
  await app.submitLogin();
  await expect(page.getByRole('button', { name: 'Bağlan' })).toBeFocused();
  await page.keyboard.press('Enter');
  await expect(page.getByRole('button', { name: 'Favoriler' })).toBeFocused();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await page.keyboard.press('ArrowDown');
  await expect(page.getByRole('button', { name: 'Cari Kartlar', exact: true })).toBeFocused();
  // ArrowRight skips the star that adds a favourite.
  await page.keyboard.press('ArrowRight');
  await expect(page.getByRole('button', { name: 'Cari Hesap Fişleri', exact: true })).toBeFocused();
  await page.getByRole('button', { name: 'Ara', exact: true }).click();
  // No field is clicked before typing, so "Ara" must have put the focus into its search field by
  // itself.
  await page.keyboard.type('cari');
  await expect(page.getByRole('button', { name: 'Cari Hesap Ekstresi', exact: true })).toBeVisible();
  await page.keyboard.press('ArrowDown');
  await expect(page.getByRole('button', { name: 'Cari Kartlar', exact: true })).toBeFocused();

  // This form's first empty field is below the visible part of the page.
  await app.openScreen('Gts1000');
  await expect(page.getByTestId('list-page-search').last()).toBeFocused();
  await page.keyboard.type('GRV00002');
  await page.keyboard.press('Enter');
  const rows = rowsOf(app);
  // Waits for the search to take effect. ArrowDown could otherwise lead to a row of the unfiltered
  // list, and a different record would be opened.
  await expect(rows).toHaveCount(1);
  await page.keyboard.press('ArrowDown');
  await expect(rows).toBeFocused();
  await page.keyboard.press('Enter');
  const first = page.getByRole('textbox', { name: 'Görev No' });
  await expect(first).toBeInViewport();
  // The app looks for a place for the focus for up to a second. No field may get it: a scanned barcode would
  // land there.
  await page.waitForTimeout(1000);
  // Still in view after the wait, so the page hasn't been scrolled down to the empty field.
  await expect(first).toBeInViewport();
  await expect(page.locator('input:focus')).toHaveCount(0);
  // Although no field has the focus, Tab must go on to one that can be seen and not to one outside
  // the visible part.
  await page.keyboard.press('Tab');
  await expect(page.locator('input:focus, [role=combobox]:focus')).toBeInViewport();
  await page.keyboard.press('Escape');
  await expect(rows).toBeFocused();
  await page.keyboard.press('Tab');
  await page.keyboard.press('Tab');
  await expect(page.getByTestId('info-panel')).toBeFocused();
});

test('Enter sends a chat message, and Shift+Enter begins a new line', async ({ app }) => {
  const { page, server } = app;
  await app.login();
  await app.press('Sohbet');
  await page.getByText('Mağaza').click();
  await page.getByRole('textbox', { name: 'Mesaj' }).click();
  await page.keyboard.type('Koliler geldi.');
  await page.keyboard.press('Shift+Enter');
  await page.keyboard.type('Üçü eksik.');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('textbox', { name: 'Mesaj' })).toHaveValue('');
  const sent = () => server.calls('sis_mesaj_gonder').map(({ args }: any) => args.params.mesaj);
  // The request can reach the server after the field was emptied, so the calls are polled. A
  // single entry with a line break in it shows that Shift+Enter didn't send the first line alone.
  await expect.poll(sent).toEqual(['Koliler geldi.\nÜçü eksik.']);
});

test('in a new document the focus is on the customer, and stays there when the document’s number arrives', async ({
  app,
}) => {
  const { page } = app;
  await app.login();
  // Held before the document is opened, so that the number can't arrive before the focus has been
  // checked for the first time.
  const release = app.server.hold('sis_numara_getir');
  await openNewInvoice(app);
  const customer = page.getByRole('textbox', { name: 'Cari Kodu' });
  await expect(customer).toBeFocused();
  release();
  await expect(page.getByRole('textbox', { name: 'Fiş No' })).not.toHaveValue('');
  await expect(customer).toBeFocused();
});

test('an accounting slip is entered with the keyboard alone: date, lines, and accounts chosen from a list', async ({
  app,
}) => {
  const { page } = app;
  // Hidden fields with the same name are left out, because they would make the locator ambiguous
  // and its actions fail.
  const field = (name: string) => page.getByRole('textbox', { name, exact: true }).filter({ visible: true });
  await app.login();
  await app.openScreen('Muh1201', { mod: 'New', parameters: { fisTurNoSend: '1' } });
  await expect(field('Açıklama')).toBeFocused();
  const day = page.getByRole('combobox', { name: 'Tarih', exact: true });
  await day.press('Enter');
  // From the 15th to the 23rd are 8 days, a week and a day. One ArrowDown therefore only leads
  // into the calendar, the other goes on to the 22nd, and ArrowRight to the 23rd.
  await page.keyboard.type('15.12.2026');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('Enter');
  await expect(day).toHaveText('23.12.2026');
  await expect(day).toBeFocused();
  await page.getByRole('tab', { name: 'Kalemler' }).press('Enter');
  await page.getByTestId('YENİ EKLE').press('Enter');
  await expect(field('Muhasebe Hesabı')).toBeFocused();
  await page.keyboard.type('770.01');
  await page.keyboard.press('Tab');
  // Typed right after Tab, while the account may still be looked up. The digits must land in
  // "Borç" and stay there when the account's name arrives.
  await page.keyboard.type('1500');
  await expect(field('Borç')).toHaveValue('1500');
  await expect(page.getByText('Kargo ve Nakliye', { exact: true })).toBeVisible();
  await field('Cari Hesap').focus();
  await page.keyboard.press('ArrowDown');
  await expect(page.getByRole('heading', { name: 'Muhasebe Hesap Planı' })).toBeVisible();
});

test('digits typed by hand into a date, a customer’s code or a menu aren’t taken for a barcode', async ({
  app,
}) => {
  const { page } = app;
  const general = page.getByRole('tab', { name: 'Genel Bilgiler' });
  await app.login();
  await openNewInvoice(app);
  await page.getByRole('combobox', { name: 'Tarih' }).focus();
  // Eight digits and a Return could also come from a scanner. The pause of 70 ms after each key is
  // what makes them typed by hand.
  await page.keyboard.type('24122026', { delay: 70 });
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Vazgeç' }).click();
  // A mistyped customer code whose last digit would be right for a barcode.
  await page.getByRole('textbox', { name: 'Cari Kodu' }).click();
  // Read as an EAN-8 code, the first seven digits give 3·1 + 2 + 3·3 = 14, and the last digit, 6,
  // fills that up to 20. The check digit alone can't tell this from a barcode.
  await page.keyboard.type('12000036', { delay: 70 });
  await page.keyboard.press('Enter');
  await expect(page.getByRole('heading', { name: 'Cari Kart Listesi' })).toBeVisible();
  await page.goBack();
  await page.getByRole('button', { name: 'İşlemler', exact: true }).click();
  await expect(page.locator('[role=dialog]:focus-within')).toBeVisible();
  await page.keyboard.type('sip', { delay: 70 });
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Kapat' }).click();
  // A scanned barcode brings the document's lines into view, so staying on this tab, together with
  // no barcode call on the server, shows that nothing was taken for a scan.
  await expect(general).toHaveAttribute('aria-selected', 'true');
  expect(app.server.calls('tsifm_barkod_islem')).toEqual([]);
});

test('on a wide screen icon buttons have a caption or a tooltip', async ({ app }) => {
  const { page } = app;
  await app.login('garson');
  await app.openScreen('Rst1000');
  await expect(page.getByTestId('action-button')).toHaveText('İşlemler');
  await app.press('Masa 5, Boş', 'Mutfak', 'Izgaralar');
  await page.getByRole('button', { name: /^Adana Kebap/ }).click();
  // `getByText` needs text in the page, so these four must have a caption. The back button below
  // may have a title instead, which the browser shows as a tooltip.
  for (const word of ['Ürün Ara', 'Sil', 'Azalt', 'Artır'])
    await expect(page.getByRole('button').getByText(word, { exact: true })).toBeVisible();
  const back = page.getByRole('button', { name: 'Geri' }).filter({ visible: true });
  await back.hover();
  await expect(back).toHaveAttribute('title', 'Geri');
});
