/*
 * Exercises the list screens: finding, filtering and sorting rows, loading further pages, and what
 * a list does when its data is late, refused or out of date. A test logs in, opens a screen by its
 * code or through the menu, and acts on it, often through the two shared locators. What the page
 * shows is often compared with the latest request recorded for the list's method. Faults, held
 * answers and a colleague's session are prepared before the action they are meant to hit, since a
 * request that has already been answered can't be affected any more.
 */
import { type App, expect, test } from './app.ts';
import { openDocumentList, selectOption, swipeRow } from './commonSteps.ts';

/**
 * Looks only inside the list, so the same text in a form or dialog doesn't count, and needs the
 * whole text to match. A locator is evaluated anew at each use, so it still works after the rows
 * were loaded again.
 */
const row = (app: App, text: string) => app.page.getByTestId('list-page').getByText(text, { exact: true });
const search = (app: App) => app.page.getByTestId('list-page-search');

test('a list can be searched, filtered and sorted at the same time', async ({ app }) => {
  const { page, server } = app;
  await app.login();
  await app.openScreen('Scf2190');
  await search(app).fill('ser');
  await search(app).press('Enter');
  await expect(row(app, 'GOKSER')).toBeVisible();
  await expect(row(app, 'ILGIN')).toBeHidden();

  await page.getByTestId('list-filter').click();
  // A leading "!" excludes a value. The request checked below carries it apart from the value, as
  // operator "!" and value "SERPEN".
  await page.getByRole('textbox', { name: 'Kod', exact: true }).fill('!SERPEN');
  await page.getByRole('button', { name: 'Uygula' }).click();
  await page.getByRole('button', { name: 'Sıralama' }).click();
  await page.getByRole('button', { name: 'Marka', exact: true }).click();
  await page.getByRole('button', { name: 'Uygula' }).click();
  await expect(row(app, 'SERPEN')).toBeHidden();
  // A function and not a value, so that polling looks at the newest request each time. Before the
  // first request there is none to read, and the access would throw.
  const last = () => server.calls('scf_marka_listele').at(-1)!.args as any;
  await expect.poll(() => last().sorts).toEqual([{ field: 'marka', sorttype: 'DESC' }]);
  expect(last().filters).toEqual([{ field: 'kod', operator: '!', value: 'SERPEN' }]);
  // The quick search travels in `params`, separately from the filters. Searching the JSON text
  // finds the pair at whatever depth it is nested.
  expect(JSON.stringify(last().params)).toContain('["marka","ser"]');

  await page.getByRole('button', { name: 'Kod: !SERPEN, filtreyi kaldır' }).click();
  await expect(row(app, 'SERPEN')).toBeVisible();
});

test('a filter takes amounts and choices, can be saved and loaded, and is deleted only after a question', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await app.openScreen('Scf2500');
  const filters = page.getByTestId('list-filter');
  await filters.click();
  await page.getByRole('combobox', { name: 'Onay', exact: true }).click();
  await page.getByRole('radio', { name: 'Kabul Edildi' }).click();
  // Typed key by key as a user would, with a dot between the thousands. It has to reach the server
  // as 5000, not as 5.
  await page.getByRole('textbox', { name: 'Net Tutar (en az)' }).pressSequentially('5.000');
  await page.getByRole('textbox', { name: 'Net Tutar (en çok)' }).pressSequentially('20000', { delay: 100 });
  await app.press('Filtreyi Kaydet');
  await page.getByRole('textbox', { name: 'Tasarım Adı' }).fill('Büyükler');
  await app.press('Kaydet', 'Uygula');
  for (const name of ['Onay: Kabul Edildi', 'Net Tutar: 5 000,00 – 20 000,00'])
    await expect(page.getByRole('button', { name: `${name}, filtreyi kaldır` })).toBeVisible();
  const sent = () => server.calls('scf_teklif_listele').at(-1)!.args.filters as any[];
  // The upper limit includes the amount typed: 20000 is sent as "less than 20000.01", so a total
  // of exactly 20000,00 still matches while 20000,01 doesn't. The lower limit includes its amount
  // through ">=".
  await expect
    .poll(() => sent().filter(({ field }) => field === 'net'))
    .toEqual([
      { field: 'net', operator: '>=', value: '5000' },
      { field: 'net', operator: '<', value: '20000.01' },
    ]);
  await filters.click();
  await expect(page.getByRole('textbox', { name: 'Net Tutar (en az)' })).toBeInViewport();
  // The deletion is declined, so the saved filter must still be there and chosen.
  await app.press('Filtreyi Sil', 'Vazgeç');
  const saved = page.getByRole('combobox', { name: 'Kayıtlı Filtreler' });
  await expect(saved).toHaveText(/Büyükler/);

  // The saved filter arrives late, and must not replace what was typed meanwhile.
  await app.press('Ekranı Temizle');
  let release = server.hold('*');
  await saved.click();
  await page.getByRole('radio', { name: 'Büyükler' }).click();
  const least = page.getByRole('textbox', { name: 'Net Tutar (en az)' });
  await least.pressSequentially('70');
  release();
  // The arrival of this choice shows that the saved filter has been applied. Only then does typing
  // on prove anything about the amount.
  await expect(page.getByRole('combobox', { name: 'Onay', exact: true })).toHaveText('Kabul Edildi');
  // Continues the 70 typed before the answer came. The result is 7000 only if the late filter left
  // the field alone; its own lower limit of 5000 would have shown up otherwise.
  await least.pressSequentially('00');
  await expect(least).toHaveValue('7000');

  // "Uygula" can't be pressed before the saved filter has arrived.
  await app.press('Ekranı Temizle');
  release = server.hold('*');
  await saved.click();
  await page.getByRole('radio', { name: 'Büyükler' }).click();
  await expect(page.getByRole('button', { name: 'Uygula' })).toBeDisabled();
  release();
  await app.press('Uygula');
  await expect(page.getByRole('button', { name: 'Onay: Kabul Edildi, filtreyi kaldır' })).toBeVisible();
});

test('chosen sort fields can be reversed and removed', async ({ app }) => {
  const { server } = app;
  await app.login();
  await app.openScreen('Scf2190');
  // One tap on "Marka" sorts descending, and reversing it makes it ascending. "Kod" is added and
  // taken out again, so a single ascending field is left in the request.
  await app.press('Sıralama', 'Marka', 'Kod', 'Marka: yönü değiştir', 'Kod: sıralamadan çıkar', 'Uygula');
  await expect(row(app, 'GOKSER')).toBeVisible();
  await expect
    .poll(() => server.calls('scf_marka_listele').at(-1)!.args.sorts)
    .toEqual([{ field: 'marka', sorttype: 'ASC' }]);
});

test('a page of rows that failed to load can be loaded again', async ({ app }) => {
  const { page, server } = app;
  await app.login();
  // This fault hits the very first page, before there is a list. The second one below is planted
  // once rows are shown, and so hits a later page.
  server.set({ fault: { method: 'scf_carikart_listele', kind: 'failed', text: 'Sunucu meşgul' } });
  await app.openScreen('Scf1100');
  await page.getByRole('button', { name: 'Tekrar Dene' }).click();
  const list = page.getByTestId('list-page');
  await expect(list).toBeVisible();
  // Remembered for the end of the test, where the rows loaded before the fault must still be in
  // place.
  const first = await list.getByRole('button').first().innerText();

  server.set({ fault: { method: 'scf_carikart_listele', kind: 'failed', text: 'Sunucu meşgul' } });
  const again = list.getByRole('button', { name: 'Tekrar Dene' });
  // The wheel acts on whatever is under the pointer, so the pointer has to be over the list first.
  await list.hover();
  // The list grows with each page that arrives, so one turn of the wheel doesn't reach its end.
  await expect(async () => {
    await page.mouse.wheel(0, 2000);
    await expect(again).toBeVisible({ timeout: 300 });
  }).toPass();
  await again.click();
  // Each attempt waits only 300 ms for the text. `toPass` then turns the wheel again instead of
  // using up a long timeout after a single turn.
  await expect(async () => {
    await page.mouse.wheel(0, 2000);
    await expect(list.getByText('Yüklendi')).toBeVisible({ timeout: 300 });
  }).toPass();
  await page.mouse.wheel(0, -99999);
  // Only the first line of the remembered text is looked for, because `innerText` separates the
  // lines of a row with breaks.
  await expect(
    list
      .getByRole('button')
      .filter({ hasText: first.split('\n')[0]!.trim() })
      .first(),
  ).toBeVisible();
});

test('a changed record is shown in its list, and one whose deletion was refused stays', async ({ app }) => {
  const { page, server } = app;
  await app.login();
  await app.openScreen('Scf2190');
  await row(app, 'OVAKES').click();
  await page.getByRole('textbox', { name: 'Marka', exact: true }).fill('Ovakesen Yeni');
  await page.getByRole('button', { name: 'Kaydet' }).click();
  await expect(page.getByRole('dialog')).toContainText('Marka: Ovakesen Yeni');
  // Set after the question has opened and before it is answered. It holds only the method that
  // reads the list, so the old rows stay in view while their replacements are awaited.
  const release = server.hold('scf_marka_listele');
  await page.getByRole('button', { name: 'Tamam' }).click();
  // Until the new rows arrive, a progress bar shows that the old ones are out of date.
  await expect(page.getByTestId('list-page').getByRole('progressbar', { name: 'Yükleniyor' })).toBeVisible();
  release();
  await expect(row(app, 'Ovakesen Yeni')).toBeVisible();

  // Opens the row's menu, checks that the question names the record with its new name, and
  // confirms. The result is left to the caller, as the server may refuse.
  const remove = async () => {
    await row(app, 'OVAKES').click({ button: 'right' });
    await page.getByTestId('list-sil-btn').click();
    await expect(page.getByText('Marka: OVAKES Ovakesen Yeni Silmek')).toBeVisible();
    await page.getByRole('button', { name: 'Sil', exact: true }).click();
  };
  // The server's own words have to be shown, and the row must not vanish ahead of the answer.
  server.set({ fault: { method: 'scf_marka_sil', kind: 'refused', text: 'Bu marka kullanılıyor' } });
  await remove();
  await expect(page.getByTestId('info-panel')).toHaveText('Bu marka kullanılıyor');
  await expect(row(app, 'OVAKES')).toBeVisible();
});

test('an invoice that a colleague has deleted disappears from the list after an attempt to open it', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await app.openScreen('Scf2220');
  const invoice = page.getByTestId('list-page').getByText('Fiş: FT000061');
  // The row has to be on screen before the colleague deletes it. Otherwise the list might be
  // loaded without it, and the test would show nothing.
  await expect(invoice).toBeVisible();
  const { msg: session_id } = server.answerCall('login', { username: 'demo', password: 'demo' });
  const books = { session_id, firma_kodu: 1, donem_kodu: 2 };
  const filters = [{ field: 'fisno', operator: '=', value: 'FT000061' }];
  // Deleting takes the record's `_key`, not the number shown in the row, so the key is looked up
  // by that number first.
  const [{ _key: key }] = server.answerCall('scf_fatura_listele', { ...books, filters }).result as any;
  server.answerCall('scf_fatura_sil', { ...books, key });
  await invoice.click();
  await expect(page.getByRole('button', { name: 'Tekrar Dene' })).toBeVisible();
  await app.press('Geri');
  // The failed attempt to open the invoice is what has to remove it: nothing in between reloads
  // the list by hand.
  await expect(invoice).toBeHidden();
});

test('the question before deleting a slip states its account and amount', async ({ app }) => {
  const { page } = app;
  await app.login();
  await app.openScreen('Scf3100');
  await row(app, 'KS000021').click({ button: 'right' });
  await page.getByTestId('list-sil-btn').click();
  // Playwright reduces line breaks and repeated spaces to one space when it compares texts, so one
  // string covers the lines of the question.
  const slip = 'Kasa Fişi: KS000021 Gökserpin Market Zinciri A.Ş. 730,50 Silmek';
  await expect(page.getByRole('dialog')).toContainText(slip);
});

test('a phone explains how to open a row’s menu until it was opened once, and a tablet has a button for it', async ({
  app,
}) => {
  const { page } = app;
  const hint = page.getByText('Diğer işlemler için satıra basılı tutun.');
  await app.login();
  await app.openScreen('Scf2190');
  await expect(hint).toBeVisible();
  // A press held for 700 ms, which opens the row's menu just as a long touch does. Having opened
  // it once is enough for the hint to go.
  await row(app, 'OVAKES').click({ delay: 700 });
  await page.getByRole('button', { name: 'Kapat' }).click();
  await expect(hint).toBeHidden();
  await app.closeTab();
  await app.login();
  // Wide enough for the tablet layout, in which the row has a button for its menu. The size is
  // changed before the screen is opened.
  await page.setViewportSize({ width: 820, height: 1180 });
  await app.openScreen('Scf2190');
  await page.getByRole('button', { name: /^OVAKES .*: İşlemler$/ }).click();
  await expect(page.getByTestId('list-sil-btn')).toBeVisible();
  await page.getByRole('button', { name: 'Kapat' }).click();
  // A free room has less text than an occupied one beside it, but the same height.
  await app.openScreen('Ote9000');
  // The test id sits inside the room's button, so the button that contains it is measured.
  // `boundingBox` gives null for an element that isn't visible, and the test then fails.
  const heightOf = async (room: string) =>
    (await page
      .getByRole('button')
      .filter({ has: page.getByTestId(room) })
      .boundingBox())!.height;
  expect(await heightOf('102')).toBe(await heightOf('101'));
  await page.keyboard.press('Escape');
  // Back at the width of a phone, the hint would have room to appear again. It must not, although
  // the tab was closed and the user logged in anew since the menu was opened.
  await page.setViewportSize({ width: 390, height: 844 });
  await expect(row(app, 'OVAKES')).toBeVisible();
  await expect(hint).toBeHidden();
});

test('a list keeps its place when the phone is turned', async ({ app }) => {
  const { page } = app;
  await app.login();
  await openDocumentList(app, 'Faturalar');
  // Tells which row lies at a fixed point near the top of the page: it takes the element there and
  // climbs to the nearest one with a test id.
  const atTop = () =>
    page.evaluate(
      () => document.elementFromPoint(100, 200)!.closest<HTMLElement>('[data-testid]')!.dataset.testid!,
    );
  await page.getByTestId(/^YLD/).first().hover();
  const first = await atTop();
  await page.mouse.wheel(0, 1500);
  // Waits until scrolling has brought another row to the point. "list-page" is ruled out too,
  // because between two rows the climb ends at the list itself, which is no row to look for later.
  await expect.poll(atTop).not.toMatch(new RegExp(`${first}|list-page`));
  const seen = page.getByTestId(await atTop());
  await page.setViewportSize({ width: 844, height: 390 });
  await expect(seen).toBeInViewport();
  await page.setViewportSize({ width: 390, height: 844 });
  await expect(seen).toBeInViewport();
});

test('the row design of a user is there again after the next login', async ({ app }) => {
  const { page, server } = app;
  await app.login();
  await app.openScreen('Scf2190');
  await row(app, 'OVAKES').click({ delay: 700 });
  await page.getByText('Liste Tasarımı').click();
  await page.getByRole('combobox', { name: '2. Değer' }).click();
  await page.getByText('Yazı Ekle').click();
  await page.getByRole('textbox', { name: 'Yazı' }).fill('markası');

  server.set({ fault: { method: 'sis_kullanici_tercihi_*', kind: 'failed', text: 'Sunucu meşgul' } });
  const save = async () => {
    await page.getByRole('button', { name: 'Kaydet' }).click();
    await page.getByRole('button', { name: 'Tamam' }).click();
  };
  // The first save meets the fault and the second goes through. The design isn't entered again in
  // between, so the form has to keep it after the failure.
  await save();
  await expect(page.getByTestId('info-panel')).toHaveText('Sunucu meşgul');
  await save();
  await expect(row(app, 'OVAKES markası')).toBeVisible();

  await app.closeTab();
  await app.login();
  await app.openScreen('Scf2190');
  await expect(row(app, 'OVAKES markası')).toBeVisible();
});

test('barcodes can be scanned into the search one after the other, and Back asks before ticked rows are lost', async ({
  app,
}) => {
  const { page } = app;
  await app.login();
  await app.openScreen('Scf2300', { isMultiLookup: true, isRowChange: true, TSIFSifType: 'FAT' });
  const scan = async (code: string) => {
    // After the tap on a row, the search has to get the focus back by itself.
    await expect(search(app)).toBeFocused();
    await app.scan(code);
  };
  for (const [code, name] of [
    ['2000042000011', 'KRT-001'],
    ['2000042000028', 'KRT-002'],
  ] as const) {
    await scan(code);
    // Only these two rows are ticked. The codes scanned afterwards are found but not tapped, hence
    // the (2) in the heading later on.
    await row(app, name).click();
  }
  // Not every scanner ends its codes with a return key.
  for (const [code, name] of [
    ['2000042000035', 'KRT-003'],
    ['2000042000042', 'KRT-004'],
  ] as const) {
    await expect(search(app)).toBeFocused();
    await app.scanCode(code, '');
    await expect(row(app, name)).toBeVisible();
    // The field must hold the last code alone. If the next scan were added to the one before, the
    // two codes would stand there in a row.
    await expect(search(app)).toHaveValue(code);
  }
  await expect(search(app)).toBeFocused();
  await page.keyboard.press('Escape');
  // Declines to leave, so the screen stays open with its ticked rows and is ready for another
  // scan.
  await page.getByRole('button', { name: 'Vazgeç' }).click();
  await expect(page.getByRole('heading', { name: /\(2\)/ })).toBeVisible();
  await scan('2000042999999');
  await expect(page.getByTestId('info-panel')).toHaveText('Barkod bulunamadı !');
});

test('a row that is tapped while a search is being typed opens, and the search runs afterwards', async ({
  app,
}) => {
  await app.login();
  await app.openScreen('Scf2190');
  // Both ways of pressing a row are tried, as a touch and as a mouse click, since they raise
  // different events in the browser.
  for (const [text, tap] of [
    ['ser', 'tap'],
    ['ilg', 'click'],
  ] as const) {
    // On the second pass the list still shows the result for "ser", which contains GOKSER, so the
    // row can be used again.
    await expect(row(app, 'GOKSER')).toBeVisible();
    await search(app).click();
    await app.page.keyboard.type(text);
    // No return key is pressed and no wait is made, so the row is hit while the search is still
    // pending. The row has to open, and the typed text must still be there after going back.
    await row(app, 'GOKSER')[tap]();
    await expect(app.page.getByRole('textbox', { name: 'Kod', exact: true })).toHaveValue('GOKSER');
    await app.press('Geri');
    await expect(search(app)).toHaveValue(text);
  }
  await expect(row(app, 'ILGIN')).toBeVisible();
});

test('an active filter is shown above the list and can be removed there', async ({ app }) => {
  const { page } = app;
  await app.login();
  await app.openScreen('Scf1100');
  await page.getByRole('button', { name: 'Diğer' }).click();
  await page.getByRole('combobox', { name: 'Aktif Carileri Getir' }).click();
  await page.getByText('Pasif', { exact: true }).click();
  await page.getByRole('button', { name: 'Tamam' }).click();
  await expect(row(app, '120.001')).toBeHidden();
  await page.getByRole('button', { name: 'Aktif Carileri Getir: Pasif, filtreyi kaldır' }).click();
  await expect(row(app, '120.001')).toBeVisible();
});

test('if the default filter hides all matches, the list says so and offers to search without it', async ({
  app,
}) => {
  const { page } = app;
  await app.login();
  await page.getByText('Müşteri İlişkileri', { exact: true }).click();
  await page.getByText('Görevler', { exact: true }).click();
  await app.press('Filtreler');
  // "Kapalı" contradicts the default filter "Açık", so no row can satisfy both. The message names
  // the default one, and "Hepsinde ara" drops it.
  await selectOption(app, 'Durum', 'Kapalı');
  await app.press('Uygula');
  await expect(page.getByText('Yalnız şunlarda arandı: Durum: Açık')).toBeVisible();
  await app.press('Hepsinde ara');
  await expect(page.getByText('GRV00004')).toBeVisible();
});

test('a list under another screen loads no more rows until it is shown again', async ({ app }) => {
  const { page, server } = app;
  const read = () => server.calls('scf_stokkart_listele').length;
  // Set before the list is read, so that there are plenty of pages left to load.
  server.set({ productCount: 2000 });
  await app.login();
  await app.openScreen('Scf2100');
  const list = page.getByTestId('list-page');
  await expect(row(app, 'KRT-001')).toBeVisible();
  const release = server.hold('scf_stokkart_listele');
  await list.hover();
  // Waiting starts before the wheel is turned, or a quick request could be missed. Offset 25 marks
  // the second page: the first holds rows 0 to 24.
  const second = page.waitForRequest(request => Boolean(request.postData()?.includes('"offset":25')));
  await page.mouse.wheel(0, 3000);
  await second;
  await app.openScreen('Scf2190');
  await expect(row(app, 'SERPEN')).toBeVisible();
  release();
  // The first page and the held one make two reads. The second is answered only now, while another
  // screen covers the list.
  await expect.poll(read).toBe(2);
  // A covered list has no height, and would believe that it is scrolled to its end.
  await app.openScreen('Scf1100');
  await expect(row(app, '120.001')).toBeVisible();
  // Opening one more screen and waiting for its row gives the covered list time to ask for a third
  // page, which it must not do.
  expect(read()).toBe(2);
  // Each press closes one of the two screens above the list. Once it is in view again, scrolling
  // loads the third page.
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  await list.hover();
  await page.mouse.wheel(0, 5000);
  await expect.poll(read).toBe(3);
});

test('a search ignores Turkish letters and word order, and names the searched fields if nothing is found', async ({
  app,
}) => {
  const { page } = app;
  await app.login();
  await app.openScreen('Scf2220');
  // Differs from the name in two ways: the words are swapped, and plain letters stand for the
  // Turkish ones, as in "sogutpinari" for "Söğütpınarı".
  await search(app).fill('hirdavat sogutpinari');
  await search(app).press('Enter');
  await expect(page.getByText('Söğütpınarı Hırdavat ve Yapı Ltd. Şti.').first()).toBeVisible();
  await search(app).fill('Böyle Biri Yok');
  await search(app).press('Enter');
  await expect(page.getByRole('status').filter({ hasText: '“Böyle Biri Yok” bulunamadı.' })).toBeVisible();
  await expect(page.getByText(/^Aranan alanlar: .*Fiş No/)).toBeVisible();
});

test('option lists open completely after a row was swiped aside', async ({ app }) => {
  const { page } = app;
  await app.login();
  await page.getByText('Cari Hesaplar', { exact: true }).click();
  await page.getByText('Cari Kartlar', { exact: true }).click();
  await swipeRow(app, '120.003', 'right');
  // A tap closes the swiped row.
  await page.getByTestId('120.003').click();
  await page.getByTestId('120.003').click({ button: 'right' });
  await app.press('Liste Tasarımı');
  // Opened and closed five times, so that a list which opens incompletely only now and then is
  // noticed too.
  for (let times = 0; times < 5; times++) {
    await page.getByLabel('Boyut').click();
    await expect(page.getByText('8', { exact: true })).toBeVisible();
    await page.keyboard.press('Escape');
  }
});
