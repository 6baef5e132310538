import type { Locator } from '@playwright/test';
import { type App, expect, test } from './app.ts';
import { openNewInvoice } from './commonSteps.ts';

test.use({ viewport: { width: 1280, height: 800 }, hasTouch: false });

/** Without the button of each row's menu, which holds no text. */
const rowsOf = ({ page }: App) => page.getByTestId('list-page').getByRole('button').filter({ hasText: /./ });

test('on a desk the keyboard leads through a list into a record and back, and saves it', async ({ app }) => {
  const { page } = app;
  await app.login();
  await app.openScreen('Scf2190');
  const search = page.getByTestId('list-page-search');
  await expect(search).toBeFocused();
  await expect(page.getByRole('button', { name: 'Filtreler' })).toBeVisible();
  // One record per row.
  const rows = rowsOf(app);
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
  await expect(rows.filter({ hasText: 'Masadan' })).toBeFocused();
  expect(code).not.toContain('Masadan');
});

test('Return pressed too early doesn’t keep a question open, and Escape leads back to where one was', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await app.openScreen('Scf2190');
  await rowsOf(app).first().click();
  const brand = page.getByRole('textbox', { name: 'Marka', exact: true });
  const save = page.getByRole('button', { name: 'Kaydet' });
  await brand.fill('Masadan');
  for (const [place, key] of [
    [brand, 'Control+s'],
    [save, 'Enter'],
  ] as const) {
    await place.press(key);
    await expect(page.getByRole('dialog')).toBeFocused();
    await page.keyboard.press('Escape');
    await expect(place).toBeFocused();
  }
  const go = server.hold('scf_marka_guncelle');
  await brand.press('Control+s');
  await expect(page.getByRole('dialog')).toBeFocused();
  for (let n = 0; n < 8 && (await page.getByRole('dialog').isVisible()); n++)
    await page.keyboard.press('Enter', { delay: 150 });
  // What is typed now would be lost with the form.
  await page.keyboard.type('x');
  await expect(page.getByText('Kaydediliyor ...')).toBeVisible();
  await expect(brand).toHaveValue('Masadan');
  go();
  await expect(page.getByTestId('list-page').getByText('Masadan')).toBeVisible();
});

test('Return pressed once too often after a save opens nothing of the form that is on its way', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await app.openScreen('Gts1000');
  await rowsOf(app).first().click();
  await page.getByRole('textbox', { name: 'Konu' }).fill('Masadan');
  await page.getByRole('combobox', { name: 'Süreç' }).focus();
  const go = server.hold('gts_gorev_guncelle');
  await page.keyboard.press('Control+s');
  await expect(page.getByRole('dialog')).toBeFocused();
  for (let n = 0; n < 8 && (await page.getByRole('dialog').isVisible()); n++)
    await page.keyboard.press('Enter', { delay: 150 });
  await expect(page.getByText('Kaydediliyor ...')).toBeVisible();
  await page.keyboard.press('Enter');
  go();
  await expect(page.getByTestId('list-page').getByText('Masadan')).toBeVisible();
  await expect(page.getByRole('dialog')).toBeHidden();
});

test('who is refused after pressing "Kaydet" with the keyboard is on it again', async ({ app }) => {
  const { page, server } = app;
  await app.login();
  await app.openScreen('Scf2190');
  await rowsOf(app).first().click();
  await page.getByRole('textbox', { name: 'Marka', exact: true }).fill('Masadan');
  server.set({ fault: { kind: 'refused', method: 'scf_marka_guncelle' } });
  const save = page.getByRole('button', { name: 'Kaydet' });
  await save.press('Enter');
  await expect(page.getByRole('dialog')).toBeFocused();
  await app.press('Tamam');
  await expect(page.getByRole('alert')).toBeVisible();
  await expect(save).toBeFocused();
});

test('the keyboard leads from the search to a new document of any kind', async ({ app }) => {
  const { page } = app;
  const focused = page.locator(':focus');
  await app.login();
  await app.openScreen('Scf2220');
  await expect(page.getByTestId('list-page-search')).toBeFocused();
  await page.keyboard.press('Tab');
  await expect(focused).toHaveAccessibleName('Sıralama');

  await page.getByTestId('action-button').focus();
  await page.keyboard.press('Enter');
  await expect(page.getByRole('dialog')).toBeFocused();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowDown');
  await expect(focused).toHaveAccessibleName('[4] Alınan Hizmet');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('heading', { name: 'Fatura - Alınan Hizmet' })).toBeVisible();
});

test('a table keeps its columns whatever its rows hold, and says once what stands in them', async ({
  app,
}) => {
  const { page } = app;
  await app.login();
  await app.openScreen('Gts1000');
  const days = page.getByTestId('list-page').getByText(/^\d\d\.\d\d\.\d{4} - 11:30$/);
  await expect(days.nth(5)).toBeVisible();
  const places = await days.evaluateAll(all => all.map(one => Math.round(one.getBoundingClientRect().left)));
  expect(new Set(places).size).toBe(1);
  await expect(page.getByText('Gecikme')).toHaveText(['Gecikme']);
  await app.openScreen('Scf2190');
  const leftOf = async (text: string) =>
    Math.round((await page.getByText(text, { exact: true }).last().boundingBox())!.x);
  await expect(page.getByText('Kod', { exact: true })).toBeVisible();
  expect(await leftOf('Kod')).toBe(await leftOf('OVAKES'));
});

test('a document’s lines are a table, its totals end at one edge, and "+" leaves the rows’ menus free', async ({
  app,
}) => {
  const { page } = app;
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
  expect((await page.getByTestId('action-button').boundingBox())!.y).toBeGreaterThanOrEqual(y + height);

  await rowsOf(app).filter({ hasText: 'FT000060' }).click();
  await page.getByRole('tab', { name: 'Kalemler' }).click();
  const line = page.getByRole('button', { name: '1. Fotokopi Kağıdı A3', exact: true });
  // Each cell in its own column, in this order.
  await expect(line.getByText(/./)).toHaveText([
    'KRT-011',
    'Fotokopi Kağıdı A3',
    '3,00 Adet',
    '181,25 TL',
    '% 0,00',
    '543,75 TL',
  ]);
  expect((await line.boundingBox())!.height).toBeLessThan(60);
  for (const column of [/^Miktar$| Adet$/, /^Birim Fiyatı$|^(181,25|27,50|38,75) TL$/])
    expect((await rightEdges(page.getByText(column))).size).toBe(1);

  await page.getByRole('tab', { name: 'Alt Toplamlar' }).click();
  const totals = page.getByTestId(/^(net|aratoplam|toplam\w*)-readonly$/);
  await expect(totals).toHaveCount(6);
  expect((await rightEdges(totals)).size).toBe(1);
});

test('the keyboard leads from the menu to the beginning of a record', async ({ app }) => {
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
  // Not to the star between them.
  await page.keyboard.press('ArrowRight');
  await expect(page.getByRole('button', { name: 'Cari Hesap Fişleri', exact: true })).toBeFocused();
  await page.getByRole('button', { name: 'Ara', exact: true }).click();
  await page.keyboard.type('cari');
  await expect(page.getByRole('button', { name: 'Cari Hesap Ekstresi', exact: true })).toBeVisible();
  await page.keyboard.press('ArrowDown');
  await expect(page.getByRole('button', { name: 'Cari Kartlar', exact: true })).toBeFocused();

  // Its first empty field stands below the window's edge.
  await app.openScreen('Gts1000');
  await expect(page.getByTestId('list-page-search').last()).toBeFocused();
  await page.keyboard.type('GRV00002');
  await page.keyboard.press('Enter');
  const rows = rowsOf(app);
  await expect(rows).toHaveCount(1);
  await page.keyboard.press('ArrowDown');
  await expect(rows).toBeFocused();
  await page.keyboard.press('Enter');
  const first = page.getByRole('textbox', { name: 'Görev No' });
  await expect(first).toBeInViewport();
  // As long as a place for the focus is looked for. What is typed or scanned now must not land in a field.
  await page.waitForTimeout(1000);
  await expect(first).toBeInViewport();
  await expect(page.locator('input:focus')).toHaveCount(0);
  await page.keyboard.press('Tab');
  await expect(page.locator('input:focus, [role=combobox]:focus')).toBeInViewport();
  await page.keyboard.press('Escape');
  await expect(rows).toBeFocused();
  await page.keyboard.press('Tab');
  await page.keyboard.press('Tab');
  await expect(page.getByTestId('info-panel')).toBeFocused();
});

test('Enter sends what was written to a colleague, and with Shift it begins a new line', async ({ app }) => {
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
  await expect.poll(sent).toEqual(['Koliler geldi.\nÜçü eksik.']);
});

test('a new document begins with its customer, whatever number it is given meanwhile', async ({ app }) => {
  const { page } = app;
  await app.login();
  const go = app.server.hold('sis_numara_getir');
  await openNewInvoice(app);
  const customer = page.getByRole('textbox', { name: 'Cari Kodu' });
  await expect(customer).toBeFocused();
  go();
  await expect(page.getByRole('textbox', { name: 'Fiş No' })).not.toHaveValue('');
  await expect(customer).toBeFocused();
});

test('a voucher is entered without the mouse: days, lines, and codes from their list', async ({ app }) => {
  const { page } = app;
  const field = (name: string) => page.getByRole('textbox', { name, exact: true }).filter({ visible: true });
  await app.login();
  await app.openScreen('Muh1201', { mod: 'New', parameters: { fisTurNoSend: '1' } });
  await expect(field('Açıklama')).toBeFocused();
  const day = page.getByRole('combobox', { name: 'Tarih', exact: true });
  await day.press('Enter');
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
  await page.keyboard.type('1500');
  await expect(field('Borç')).toHaveValue('1500');
  await expect(page.getByText('Kargo ve Nakliye', { exact: true })).toBeVisible();
  await field('Cari Hesap').focus();
  await page.keyboard.press('ArrowDown');
  await expect(page.getByRole('heading', { name: 'Muhasebe Hesap Planı' })).toBeVisible();
});

test('what somebody types by hand is no code, also beside a field or in a menu: his page stays', async ({
  app,
}) => {
  const { page } = app;
  const general = page.getByRole('tab', { name: 'Genel Bilgiler' });
  await app.login();
  await openNewInvoice(app);
  await page.getByRole('combobox', { name: 'Tarih' }).focus();
  await page.keyboard.type('24122026', { delay: 70 });
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Vazgeç' }).click();
  // A mistyped customer, though its last digit fits as that of a code for goods does.
  await page.getByRole('textbox', { name: 'Cari Kodu' }).click();
  await page.keyboard.type('12000036', { delay: 70 });
  await page.keyboard.press('Enter');
  await expect(page.getByRole('heading', { name: 'Cari Kart Listesi' })).toBeVisible();
  await page.goBack();
  await page.getByRole('button', { name: 'İşlemler', exact: true }).click();
  await expect(page.locator('[role=dialog]:focus-within')).toBeVisible();
  await page.keyboard.type('sip', { delay: 70 });
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Kapat' }).click();
  await expect(general).toHaveAttribute('aria-selected', 'true');
  expect(app.server.calls('tsifm_barkod_islem')).toEqual([]);
});

test('at a desk icons have their words beside them, or as a tooltip', async ({ app }) => {
  const { page } = app;
  await app.login('garson');
  await app.openScreen('Rst1000');
  await expect(page.getByTestId('action-button')).toHaveText('İşlemler');
  await app.press('Masa 5, Boş', 'Mutfak', 'Izgaralar');
  await page.getByRole('button', { name: /^Adana Kebap/ }).click();
  for (const word of ['Ürün Ara', 'Sil', 'Azalt', 'Artır'])
    await expect(page.getByRole('button').getByText(word, { exact: true })).toBeVisible();
  const back = page.getByRole('button', { name: 'Geri' }).filter({ visible: true });
  await back.hover();
  await expect(back).toHaveAttribute('title', 'Geri');
});
